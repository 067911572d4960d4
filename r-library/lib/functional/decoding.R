# Which condition a pattern belongs to, told by a classifier that saw only other runs.

# Predicts the class of each example from those of the other groups, such as runs. "patterns" has a row for each example,
# "labels" a column for each labelling (classes 1, 2…), such as the true one and shuffles of it: they cost little more
# than one. "normalise" standardises each voxel by the training examples. The classifier is correlacao, media_proxima or
# ridge. Gives a matrix like "labels".
tv_decode <- function(patterns, labels, groups, classifier, normalise = FALSE) {
  predicted <- array(0L, dim(labels))
  for (group in unique(groups)) {
    test <- groups == group
    train <- patterns[!test, , drop = FALSE]
    new <- patterns[test, , drop = FALSE]
    if (normalise) {
      scale <- tv_standard(train)
      train <- scale(train)
      new <- scale(new)
    }
    learn <- if (classifier == "ridge") by_ridge else by_mean
    predicted[test, ] <- learn(train, new, labels[!test, , drop = FALSE], groups[!test], classifier)
  }
  predicted
}

# A function that gives patterns the mean 0 and the standard deviation 1 that the examples here would have, and 0 where these
# don't vary. Each column may have its own unit.
tv_standard <- function(examples) {
  middle <- colMeans(examples)
  spread <- sqrt(colSums(sweep(examples, 2, middle)^2) / max(1, nrow(examples) - 1))
  # The mean of equal values may differ from them in its last digit.
  spread[spread <= 1e-14 * abs(middle)] <- Inf
  function(patterns) sweep(sweep(patterns, 2, middle), 2, spread, "/")
}

# How often each labelling is told right, as the mean over its classes: a frequent class counts no more than a rare one.
tv_balanced_accuracy <- function(predicted, labels) {
  right <- predicted == labels
  classes <- unique(labels[, 1])
  shares <- lapply(classes, function(class) colSums(right & labels == class) / colSums(labels == class))
  Reduce(`+`, shares) / length(classes)
}

# The balanced accuracy in a sphere of "radius" mm around each voxel, for the classifiers by class means: the distances in
# all spheres come from sums over the whole brain at once. "labels" holds the classes, "inside" the places of the patterns'
# voxels in "volume".
tv_searchlight <- function(patterns, labels, groups, classifier, normalise, volume, inside, radius,
                           told = function(share) NULL) {
  classes <- sort(unique(labels))
  sums <- tv_sphere_sums(volume, inside, radius)
  size <- drop(sums(matrix(1, 1, length(inside))))
  right <- matrix(0, length(classes), length(inside))
  done <- 0
  for (group in unique(groups)) {
    test <- which(groups == group)
    current <- if (normalise) tv_standard(patterns[-test, , drop = FALSE])(patterns) else patterns
    means <- rowsum(current[-test, , drop = FALSE], labels[-test])
    means <- means / as.vector(table(labels[-test]))
    # Of the squared distance only what differs between classes.
    squares <- sums(means^2)
    if (classifier == "correlacao") {
      totals <- sums(means)
      spread <- sqrt(pmax(squares - sweep(totals^2, 2, size, "/"), 1e-300))
    }
    for (i in test) {
      example <- current[i, ]
      products <- sums(sweep(means, 2, example, "*"))
      likeness <- if (classifier == "correlacao") {
        (products - sweep(totals, 2, drop(sums(matrix(example, 1))) / size, "*")) / spread
      } else {
        2 * products - squares
      }
      class <- match(labels[i], classes)
      right[class, ] <- right[class, ] + (max.col(t(likeness), "first") == class)
      done <- done + 1
      told(done / length(labels))
    }
  }
  colMeans(right / as.vector(table(labels)))
}

# A function that adds up values over the sphere around each voxel; they have a column for each voxel "inside".
tv_sphere_sums <- function(volume, inside, radius) {
  place <- arrayInd(inside, volume$dim)
  low <- apply(place, 2, min)
  reach <- floor(radius / volume$spacing + 1e-9)
  # With room behind each row and slice, so that what leaves one never arrives in the next.
  size <- apply(place, 2, max) - low + 1 + reach
  step <- c(1, size[1], size[1] * size[2])
  at <- drop(sweep(place, 2, low) %*% step) + 1
  # Plain vectors, whose stretches R adds several times faster than columns of a matrix.
  add <- function(total, values, by) {
    to <- max(1, 1 - by):min(length(total), length(total) - by)
    total[to] <- total[to] + values[to + by]
    total
  }
  rows <- expand.grid(y = -reach[2]:reach[2], z = -reach[3]:reach[3])
  left <- radius^2 - (rows$y * volume$spacing[2])^2 - (rows$z * volume$spacing[3])^2
  rows <- rows[left >= -1e-9, ]
  along <- floor(sqrt(pmax(left[left >= -1e-9], 0)) / volume$spacing[1] + 1e-9)
  function(values) {
    each <- nrow(values)
    single <- matrix(0, each, prod(size))
    single[, at] <- values
    single <- line <- as.vector(single)
    total <- numeric(length(line))
    for (n in 0:reach[1]) {
      if (n > 0) line <- add(add(line, single, n * each), single, -n * each)
      for (i in which(along == n)) total <- add(total, line, (rows$y[i] * step[2] + rows$z[i] * step[3]) * each)
    }
    matrix(total, each)[, at, drop = FALSE]
  }
}

# The class whose mean is nearest, or most alike. Means are sums of examples, so their distances come from the examples'
# products.
by_mean <- function(train, new, labels, groups, classifier) {
  if (classifier == "correlacao") {
    train <- train - rowMeans(train)
    new <- new - rowMeans(new)
  }
  inner <- tcrossprod(train)
  across <- tcrossprod(new, train)
  likeness <- lapply(sort(unique(labels[, 1])), function(class) {
    weights <- (labels == class) + 0
    weights <- sweep(weights, 2, colSums(weights), "/")
    square <- colSums(weights * (inner %*% weights))
    if (classifier == "correlacao") {
      sweep(across %*% weights, 2, sqrt(pmax(square, 1e-300)), "/")
    } else {
      sweep(2 * across %*% weights, 2, square)
    }
  })
  best(do.call(cbind, likeness), labels)
}

# For each labelling the penalty that tells most of the training examples right when their group is left out; of equal
# ones the strongest. Scores count from the mean target, so that a rare class has the same chance.
by_ridge <- function(train, new, labels, groups, classifier) {
  ridge <- tv_ridge(train, new)
  targets <- do.call(cbind, lapply(sort(unique(labels[, 1])), function(class) ifelse(labels == class, 1, -1)))
  middle <- colMeans(targets)
  tell <- function(scores) best(scores - rep(middle, each = nrow(scores)), labels)
  penalties <- mean(ridge$values) * 10^(3:-3)
  inner <- lapply(penalties, function(penalty) {
    tv_balanced_accuracy(tell(tv_ridge_left_out(ridge, targets, penalty, groups)), labels)
  })
  chosen <- max.col(do.call(cbind, inner), "first")
  predicted <- matrix(0L, nrow(new), ncol(labels))
  for (k in unique(chosen)) {
    some <- chosen == k
    predicted[, some] <- tell(tv_ridge_predict(ridge, targets, penalties[k]))[, some]
  }
  predicted
}

# The class with the highest score. "scores" holds the labellings' columns of the first class, then those of the second…
best <- function(scores, labels) {
  winner <- max.col(matrix(scores, ncol = ncol(scores) / ncol(labels)), "first")
  matrix(sort(unique(labels[, 1]))[winner], nrow(scores))
}
