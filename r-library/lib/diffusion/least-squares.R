# Least squares with weights, for many voxels at once.

# The coefficients of "design" (a row for each volume) that fit each voxel's values best. Values and weights have
# a row for each voxel and a column for each volume.
tv_weighted_fits <- function(values, weights, design) {
  count <- ncol(design)
  pairs <- which(lower.tri(diag(count), TRUE), arr.ind = TRUE)
  products <- design[, pairs[, 1]] * design[, pairs[, 2]]
  fits <- matrix(0, nrow(values), count)
  # So few voxels at a time that they stay in the processor's cache.
  for (first in seq(1, nrow(values), by = 2000)) {
    rows <- first:min(first + 1999, nrow(values))
    some <- weights[rows, , drop = FALSE]
    fits[rows, ] <- solve_all(some %*% products, (some * values[rows, , drop = FALSE]) %*% design, pairs)
  }
  fits
}

# Solves symmetric systems by Cholesky's method, each step for all of them. A row of "sums" holds the lower
# triangle of a system, whose places are "pairs".
solve_all <- function(sums, right, pairs) {
  count <- ncol(right)
  place <- matrix(0, count, count)
  place[pairs] <- seq_len(nrow(pairs))
  root <- lapply(seq_len(ncol(sums)), function(k) sums[, k])
  for (j in seq_len(count)) {
    own <- root[[place[j, j]]]
    least <- 1e-12 * own + 1e-300
    for (k in seq_len(j - 1)) own <- own - root[[place[j, k]]]^2
    own <- sqrt(pmax(own, least))
    root[[place[j, j]]] <- own
    for (i in seq_len(count)[-seq_len(j)]) {
      below <- root[[place[i, j]]]
      for (k in seq_len(j - 1)) below <- below - root[[place[i, k]]] * root[[place[j, k]]]
      root[[place[i, j]]] <- below / own
    }
  }
  for (i in seq_len(count)) {
    for (k in seq_len(i - 1)) right[, i] <- right[, i] - root[[place[i, k]]] * right[, k]
    right[, i] <- right[, i] / root[[place[i, i]]]
  }
  for (i in rev(seq_len(count))) {
    for (k in seq_len(count)[-seq_len(i)]) right[, i] <- right[, i] - root[[place[k, i]]] * right[, k]
    right[, i] <- right[, i] / root[[place[i, i]]]
  }
  right
}
