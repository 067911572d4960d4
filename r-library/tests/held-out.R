source("../lib/trevalion.R", encoding = "UTF-8")

# Everybody counts once for each of their labels.
stopifnot(tv_counted_once(c(1, 2, 2, 1, 2), c("b", "a", "b", "b", "c")) == c(1, 2, 3, 1, 4))

# Labels go from one person to another of the same stratum, together.
person <- rep(1:40, rep(1:2, 20))
label <- rep(c(1, 1, 2, 2, 2, 2), 10)
stratum <- rep(1:2, 20)[person]
shuffled <- tv_shuffle_people(label, person, stratum, 50, 1)
once <- shuffled[stratum == 1, ]
twice <- shuffled[stratum == 2, ]
stopifnot(
  identical(shuffled, tv_shuffle_people(label, person, stratum, 50, 1)), !anyDuplicated(t(shuffled)),
  colSums(once == 1) == 10, twice[c(FALSE, TRUE), ] + twice[c(TRUE, FALSE), ] > 2, colSums(twice == 1) == 10
)

# Three classes of which one is told, from people with two rows.
class <- rep(1:3, each = 20)
person <- rep(1:30, each = 2)
set.seed(1)
features <- matrix(stats::rnorm(60 * 5), 60)
features[class == 3, 1] <- features[class == 3, 1] + 9
method <- list(model = "ridge", keep = 0, classes = 3)
fold <- tv_folds(class, 5, 1, person)
scores <- tv_cross_validate(matrix(class), features, fold, method)
unit <- tv_counted_once(class, person)
each <- vapply(1:3, function(one) {
  tv_auc(tv_means_of(scores[, 1, ], unit)[, one], class[!duplicated(unit)] == one)[["estimate"]]
}, 0)
stopifnot(
  each[3] == 1, abs(tv_held_out_areas(matrix(class), features, fold, method, person) - mean(each)) < 1e-12
)

# With shuffled labels even telling features stay at chance.
class <- rep(1:2, c(20, 40))
features[, 2] <- features[, 2] + 2 * class
method$classes <- 2
fold <- tv_people_folds(class, person, 5, 1)
areas <- tv_held_out_areas(tv_shuffle_people(class, person, fold, 500, 1), features, fold, method, person)
stopifnot(tapply(fold, person, function(all) length(unique(all))) == 1, abs(mean(areas) - 0.5) < 0.05)
