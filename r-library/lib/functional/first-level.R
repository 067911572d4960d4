# The linear model of a functional series, voxel by voxel, with noise that remembers the volume before (AR(1)).

# Fits "design" (a row for each volume, a named column for each regressor) to a series' data. "contrasts" is a matrix with
# a column of weights for each question; those that the design can't answer give NA. "places" are the volumes' numbers,
# with gaps where some were removed. "rho" is the noise's memory from one volume to the next, or "ar1" to estimate it over
# all voxels. Gives
#
#   effect, error   matrices with a row for each contrast and a column for each voxel
#   left            the degrees of freedom that remain
#   rho             the memory used
tv_fit_series <- function(data, design, contrasts, places = seq_len(nrow(design)), rho = "ar1",
                          told = function(share) NULL) {
  blocks <- tv_column_blocks(data)
  if (identical(rho, "ar1")) {
    basis <- solved(design)$basis
    alike <- 0
    for (some in blocks) {
      alike <- alike + sum(likeness(data[, some, drop = FALSE], basis, places))
      told(0.4 * max(some) / ncol(data))
    }
    rho <- memory_behind(alike / ncol(data), basis, places)
  }
  parts <- solved(without_memory(design, rho, places))
  left <- nrow(design) - ncol(parts$basis)
  # What each contrast takes from the volumes: the effect is a weighted sum of the series.
  weights <- parts$basis %*% crossprod(parts$back, contrasts)
  weights[, !tv_answerable(design, contrasts)] <- NA
  size <- sqrt(colSums(weights^2))
  effect <- error <- matrix(0, ncol(contrasts), ncol(data), dimnames = list(colnames(contrasts), NULL))
  for (some in blocks) {
    part <- without_memory(data[, some, drop = FALSE], rho, places)
    effect[, some] <- crossprod(weights, part)
    rest <- colSums((part - parts$basis %*% crossprod(parts$basis, part))^2)
    error[, some] <- outer(size, sqrt(rest / left))
    told(0.4 + 0.6 * max(some) / ncol(data))
  }
  list(effect = effect, error = error, left = left, rho = rho)
}

# Which contrasts a design can answer. One that can't asks for the difference between columns that say the same.
tv_answerable <- function(design, contrasts) {
  parts <- solved(design)
  length <- sqrt(colSums(design^2))
  scaled <- contrasts / pmax(length, 1e-300)
  inside <- parts$rows %*% crossprod(parts$rows, scaled)
  empty <- colSums(abs(contrasts[length == 0, , drop = FALSE])) > 0
  !empty & colSums((scaled - inside)^2) < 1e-12 * colSums(scaled^2)
}

# A design's independent directions: "basis" over the volumes, "rows" over its columns at equal length, and what leads from
# the basis back to the coefficients.
solved <- function(design) {
  length <- pmax(sqrt(colSums(design^2)), 1e-300)
  parts <- svd(sweep(design, 2, length, "/"))
  kept <- parts$d > 1e-7 * parts$d[1]
  rows <- parts$v[, kept, drop = FALSE]
  list(basis = parts$u[, kept, drop = FALSE], rows = rows, back = sweep(rows, 2, parts$d[kept], "/") / length)
}

# Takes from each volume what the one before leaves in it; the result has independent noise of the same size.
without_memory <- function(data, rho, places) {
  if (rho == 0) return(data)
  left <- rho^diff(places)
  count <- nrow(data)
  data[-1, ] <- (data[-1, , drop = FALSE] - left * data[-count, , drop = FALSE]) / sqrt(1 - left^2)
  data
}

# How alike neighbouring volumes are in what the design doesn't explain, for each voxel.
likeness <- function(data, basis, places) {
  rest <- data - basis %*% crossprod(basis, data)
  pairs <- which(diff(places) == 1)
  total <- colSums(rest^2)
  ifelse(total > 0, colSums(rest[pairs, , drop = FALSE] * rest[pairs + 1, , drop = FALSE]) / pmax(total, 1e-300), 0)
}

# The memory whose noise would leave residuals that are so alike. The fit itself makes them less alike than the noise was,
# the more the more columns it has (Worsley 2002).
memory_behind <- function(alike, basis, places) {
  pairs <- which(diff(places) == 1)
  apart <- abs(outer(places, places, "-"))
  expected <- function(rho) {
    noise <- rho^apart
    across <- noise %*% basis
    inner <- crossprod(basis, across)
    beside <- function(a, b) sum(a[pairs, ] * b[pairs + 1, ])
    lagged <- length(pairs) * rho - beside(basis, across) - beside(across, basis) + beside(basis %*% inner, basis)
    lagged / (length(places) - sum(diag(inner)))
  }
  ends <- c(-0.5, 0.95)
  if (alike <= expected(ends[1])) return(ends[1])
  if (alike >= expected(ends[2])) return(ends[2])
  stats::uniroot(function(rho) expected(rho) - alike, ends, tol = 1e-6)$root
}
