source("support/run.R")
source("support/python.R")

# Scikit-learn makes the same curves of the same scores, among them equal ones.
set.seed(1)
case <- rbinom(90, 1, 0.4) == 1
score <- round(rnorm(90) + case, 1)
folder <- tempfile("calibracao-")
dir.create(folder)
utils::write.csv(data.frame(score, case = case + 0), file.path(folder, "scores.csv"), row.names = FALSE)
stopifnot(length(ask_python("calibration.py", folder)) == 0)
curves <- utils::read.csv(file.path(folder, "curves.csv"))
groups <- utils::read.csv(file.path(folder, "groups.csv"))
found <- tv_calibration_curve(curves$platt, case, 7)
stopifnot(
  # Its search stops at 1e-5.
  max(abs(tv_platt(score, case)(score) - curves$platt)) < 1e-5,
  max(abs(tv_isotonic(score, case)(curves$new) - curves$isotonic)) < 1e-9,
  max(abs(found[c("observed", "predicted")] - groups)) < 1e-9, sum(found$n) == 90
)

# Slope and interval are those of a logistic regression.
odds <- stats::qlogis(curves$platt)
fit <- summary(stats::glm(case ~ odds, stats::binomial()))$coefficients["odds", ]
expect_near(tv_calibration(curves$platt, case)$slope, fit[[1]] + c(0, -1, 1) * stats::qnorm(0.975) * fit[[2]])

# Conformal limits keep their level among new people, and say when too few were there to set them.
stopifnot(is.null(tv_conformal_limit(runif(8), 0.1)), tv_conformal_limit(1:9, 0.1) == 9, tv_conformal_limit(1:19, 0.05) == 19)
for (alpha in c(0.05, 0.1, 0.2)) {
  held <- replicate(2000, mean(rexp(50) <= tv_conformal_limit(rexp(100), alpha)))
  if (abs(mean(held) - (1 - alpha)) > 0.015) stop("covers ", mean(held), " instead of ", 1 - alpha)
}
