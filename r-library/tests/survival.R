source("support/run.R")
people <- tv_read_table("../../examples/tratamento.tsv")
x <- cbind(people$tratamento == "sim", people$`idade (anos)`, people$`gravidade (pontos)`) + 0
# In quarters many events share a time.
time <- ceiling(people$`seguimento (meses)` / 3)
event <- people$converteu == 1

# Values from the R package survival 3.5: coefficients, then the likelihood without and with them.
judged <- list(
  efron = c(-0.648205245301, 0.0619699170937, 0.33445647371, -593.870840983, -556.486891486),
  breslow = c(-0.614507846844, 0.057870492709, 0.316951980311, -597.851069505, -563.696567482),
  exact = c(-0.679055695358, 0.0637869068518, 0.351084781786, -402.117144271, -364.983192907)
)
for (ties in names(judged)) {
  fit <- tv_cox(time, event, x, ties)
  expect_near(c(fit$coefficients, fit$loglik), judged[[ties]])
}
fit <- tv_cox(time, event, x)
expect_near(sqrt(diag(fit$variance)), c(0.191815140087, 0.0148550496412, 0.0507776656863))
expect_near(fit$proportional, c(0.796727230912, 0.412426102867, 0.121080840595))
robust <- tv_cox(time, event, x, weights = 1 + x[, 1], cluster = people$centro)
expect_near(
  c(robust$coefficients, sqrt(diag(robust$variance))),
  c(-0.636347457394, 0.0653761285026, 0.322376941701, 0.180903525725, 0.00792181234828, 0.0498788571314)
)

# A category without any event sends its coefficient to infinity, and leaves the others alone.
spared <- tv_cox(time, event & x[, 1] == 0, x)
stopifnot(spared$infinite == c(TRUE, FALSE, FALSE))

# The score test of the exact method is the log-rank test, ties or not.
expect_near(tv_log_rank(time, event, people$centro)$statistic, 5.56766650546)
expect_near(
  tv_cox(time, event, x[, 1, drop = FALSE], "exact")$score$statistic, tv_log_rank(time, event, x[, 1])$statistic
)

curve <- tv_survival_curve(time, event)
expect_near(
  unlist(curve[curve$time == 5, c("survival", "low", "high")]), c(0.695833333333, 0.633354849267, 0.749802895396)
)
expect_near(tv_median_time(curve), c(10, 8, 15))
