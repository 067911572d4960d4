source("support/run.R")

# The fits with and without each row, as lm() gives them: the row that changes most is found, and what would be without it.
set.seed(1)
age <- rnorm(40, 60, 8)
x <- rnorm(40)
y <- 2 * x + 0.1 * age + rnorm(40)
x[9] <- 30
found <- tv_deciding_row(y, cbind(1, age, x))
expect_near(found$slope, c(coef(lm(y ~ age + x))[[3]], coef(lm(y ~ age + x, subset = -9))[[3]]))
r <- function(keep) cor(resid(lm(x[keep] ~ age[keep])), resid(lm(y[keep] ~ age[keep])))
expect_near(found$r, c(r(1:40), r(-9)))
stopifnot(found$row == 9)

# Few clean tables have one.
alarms <- vapply(1:300, function(seed) {
  set.seed(seed)
  !is.null(tv_deciding_row(rnorm(20), cbind(1, rnorm(20)))) || !is.null(tv_deciding_row(rnorm(20), cbind(1, rep(0:1, 10))))
}, NA)
stopifnot(mean(alarms) < 0.03)
# All that is known of a rare group comes from its only member.
stopifnot(tv_deciding_row(rnorm(20), cbind(1, 1:20 == 5))$row == 5)

# Equal values far from all others hide one another: they are found together.
score <- c(rep(0:10, 5), rep(50, 4))
other <- c(sample(0:10, 55, TRUE), 60, 61, 58, 63)
together <- tv_deciding_row(other, cbind(1, score), together = TRUE)
stopifnot(is.null(tv_deciding_row(other, cbind(1, score))), together$row == 56:59)
expect_near(together$r, c(cor(score, other), cor(score[1:55], other[1:55])))
