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

# People with several rows are drawn whole: the mean of six visits each is no surer than that of one.
visits <- sample[rep(1:10, 6), , drop = FALSE]
person <- rep(letters[1:10], 6)
mean_of <- function(x, person) c(mean = mean(x), people = max(person))
whole <- tv_bootstrap(mean_of, visits, 2000, seed = 1, participant = person)
stopifnot(
  abs(whole["mean", ] / tv_bootstrap(function(x) c(mean = mean(x)), sample, 2000, seed = 1) - 1) < 1e-12,
  whole["people", "estimate"] == 10, is.na(whole["people", "low"]) # never another number of people
)

# They lie in one fold, and each fold has its share of every class and site.
person <- rep(1:60, each = 3)
outcome <- rep(c("a", "b"), c(120, 60))
site <- paste("site", person %% 4)
folds <- tv_folds(outcome, 5, seed = 1, participant = person, site = site)
stopifnot(
  tapply(folds, person, function(own) length(unique(own))) == 1,
  table(folds, outcome) == rep(c(24, 12), each = 5), table(folds, site) == 9
)
