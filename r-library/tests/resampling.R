source("../lib/trevalion.R", encoding = "UTF-8")

# A skewed sample, whose interval lies far to one side. Limits from scipy 1.10.
sample <- matrix(c(1.2, 1.9, 2.4, 3.1, 3.3, 4.8, 5.2, 7.9, 12.5, 21))
found <- tv_bootstrap(function(x) c(spread = stats::sd(x), mean = mean(x)), sample, 20000, seed = 1)
stopifnot(abs(found["spread", ] / c(6.1496, 3.10, 9.61) - 1) < 0.03)

# Of the 20 ways to split six values, one gives a difference as great: p is 0.05.
values <- c(1, 2, 3, 7, 8, 9)
difference <- function(values) sum(values[4:6]) - sum(values[1:3])
stopifnot(abs(tv_permutation_test(difference, values, base::sample, 20000, seed = 1)$p - 0.05) < 0.005)

# Each fold has its share of each class, and as many rows as the others.
outcome <- rep(c("a", "b"), c(23, 12))
folds <- tv_folds(outcome, 5, seed = 1)
stopifnot(table(folds) == 7, table(folds, outcome)[, "b"] %in% 2:3, folds == tv_folds(outcome, 5, seed = 1))
