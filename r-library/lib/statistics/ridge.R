# Ridge regression for few examples with many features, or the other way round. One decomposition of the training examples
# serves any penalty and any number of targets, such as thousands of shuffled labels.

# Prepares training and test examples, a row for each, with the same columns.
tv_ridge <- function(train, test) {
  middle <- colMeans(train)
  train <- sweep(train, 2, middle)
  test <- sweep(test, 2, middle)
  if (ncol(train) >= nrow(train)) {
    parts <- eigen(tcrossprod(train), symmetric = TRUE)
    return(list(
      basis = parts$vectors, values = pmax(parts$values, 0), across = tcrossprod(test, train) %*% parts$vectors
    ))
  }
  parts <- eigen(crossprod(train), symmetric = TRUE)
  real <- parts$values > 1e-12 * max(parts$values, 1e-300)
  size <- sqrt(parts$values[real])
  directions <- parts$vectors[, real, drop = FALSE]
  list(
    basis = sweep(train %*% directions, 2, size, "/"), values = size^2, across = sweep(test %*% directions, 2, size, "*")
  )
}

# What the model predicts for the test examples, a column for each column of "targets", which has a row for each training
# example. The intercept is not penalised.
tv_ridge_predict <- function(ridge, targets, penalty) {
  targets <- as.matrix(targets)
  middle <- colMeans(targets)
  inner <- crossprod(ridge$basis, sweep(targets, 2, middle)) / (ridge$values + penalty)
  sweep(ridge$across %*% inner, 2, middle, "+")
}

# The same for the training examples, each predicted by a model that saw nothing of its group, such as the run of an
# exam: so the penalty is chosen without the test examples. No model needs to be trained again.
tv_ridge_left_out <- function(ridge, targets, penalty, groups) {
  targets <- as.matrix(targets)
  count <- nrow(targets)
  hat <- ridge$basis %*% (t(ridge$basis) * (ridge$values / (ridge$values + penalty))) + 1 / count
  rest <- targets - hat %*% targets
  for (group in unique(groups)) {
    some <- which(groups == group)
    rest[some, ] <- solve(diag(length(some)) - hat[some, some], rest[some, , drop = FALSE])
  }
  targets - rest
}
