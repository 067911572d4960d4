# Constrained spherical deconvolution: which distribution of fibres (fODF) explains a voxel's signals, when one
# fibre alone gives a known response.

# The signals of fibres: a row for each direction, a column for each harmonic coefficient of the fODF.
# "response" is what a single fibre along z gives, one coefficient for each even order.
tv_fibre_design <- function(directions, response) {
  lmax <- 2 * (length(response) - 1)
  orders <- tv_harmonic_orders(lmax)
  gain <- sqrt(4 * pi / (2 * orders + 1)) * response[orders / 2 + 1]
  tv_harmonics(directions, lmax) * rep(gain, each = nrow(directions))
}

# The response of single fibres: signals (a row for each voxel), each voxel's fibre and the gradients'
# directions.
tv_single_response <- function(signals, fibres, directions, lmax) {
  orders <- seq(0, lmax, 2)
  height <- as.vector(abs(tcrossprod(fibres, directions)))
  # Harmonics that are the same all around the fibre.
  harmonics <- tv_harmonics(cbind(sqrt(pmax(0, 1 - height^2)), 0, height), lmax)
  qr.coef(qr(harmonics[, (orders^2 + orders) / 2 + 1, drop = FALSE]), as.vector(signals))
}

# The fODF of each voxel (a row of "signals") as harmonic coefficients: the best fit of "design" whose
# amplitudes are not negative. Those that fall below a tenth of the mean are drawn to zero, round after round,
# until the same ones remain (Tournier 2007).
#
# The last columns of "design" may be "isotropic" tissues, signals that are the same in all directions. Their
# amounts follow the coefficients, and then nothing at all may be negative (Jeurissen 2014).
tv_deconvolve <- function(signals, design, isotropic = 0, told = function(share) NULL) {
  # Parts of a few seconds.
  parts <- split(seq_len(nrow(signals)), (seq_len(nrow(signals)) - 1) %/% 4000)
  parts <- lapply(parts, function(rows) signals[rows, , drop = FALSE])
  do.call(rbind, tv_parallel(unname(parts), deconvolve_part, design = design, isotropic = isotropic, told = told))
}

deconvolve_part <- function(signals, design, isotropic) {
  count <- ncol(design)
  harmonics <- count - isotropic
  lmax <- (sqrt(1 + 8 * harmonics) - 3) / 2
  around <- tv_harmonics(tv_even_directions(300, 20), lmax)
  # Drawing all directions to zero would weigh as much as the signals do.
  weight <- sum(design[, 1]^2) / sum(around[, 1]^2)
  mean <- around[1, 1]
  if (isotropic) {
    # Amounts of tissue are held above zero more firmly.
    size <- sqrt(100 * colSums(design[, harmonics + seq_len(isotropic), drop = FALSE]^2) / weight)
    own <- cbind(matrix(0, isotropic, harmonics), diag(size, isotropic))
    around <- rbind(cbind(around, matrix(0, nrow(around), isotropic)), own)
  }
  upper <- which(upper.tri(diag(count), TRUE))
  pairs <- arrayInd(upper, c(count, count))
  products <- weight * around[, pairs[, 1]] * around[, pairs[, 2]]
  normal <- crossprod(design)
  aims <- signals %*% design

  # The first guess has no fine detail.
  coarse <- setdiff(seq_len(count), seq_len(harmonics)[-(1:15)])
  fodf <- matrix(0, nrow(signals), count)
  fodf[, coarse] <- aims[, coarse] %*% solve(normal[coarse, coarse])
  limit <- (if (isotropic) 0 else 0.1) * fodf[, 1] * mean
  low <- matrix(FALSE, nrow(signals), nrow(around))
  going <- seq_len(nrow(signals))
  for (round in 1:50) {
    now <- tcrossprod(fodf[going, , drop = FALSE], around) < limit[going]
    changed <- rowSums(now != low[going, , drop = FALSE]) > 0
    going <- going[changed]
    if (length(going) == 0) break
    low[going, ] <- now[changed, ]
    for (some in split(going, (seq_along(going) - 1) %/% 500)) {
      sums <- (low[some, , drop = FALSE] + 0) %*% products
      matrix <- normal
      for (i in seq_along(some)) {
        matrix[upper] <- normal[upper] + sums[i, ]
        root <- chol.default(matrix)
        fodf[some[i], ] <- backsolve(root, backsolve(root, aims[some[i], ], transpose = TRUE))
      }
    }
  }
  fodf
}
