# Where in the brain the potentials on the scalp come from: the inverse problem, by methods that share one gain and one
# covariance of the noise.
#
# There are far more possible sources than electrodes. Of all that explain the data, each method takes the one that its prior
# makes most likely: with the gain G, the data m and the sources' covariance R, J = R Gᵀ (G R Gᵀ + λ² I)⁻¹ m. Here data and gain
# are white already: the noise has the variance 1 in each of as many directions as the signals are independent. A gain has
# three columns for each position, in three blocks, as tv_sphere_gain() gives them.

# What makes signals white (a row for each direction that is left, a column for each channel), after the average reference:
# "data" are signals that span all that the channels tell (a column each), "noise" those of the baseline, or nothing where all
# channels count as equally noisy. At least "share" of the noise's covariance is replaced by a diagonal of the same trace, and the
# more of it the fewer samples there are for each channel: else what many channels happened not to show in a short baseline
# would count most. 0 keeps the covariance as it is, if it can be inverted. Gives whitener, rank, and the share that was used.
tv_whitener <- function(data, noise = NULL, share = 0.1) {
  count <- ncol(data)
  reference <- diag(count) - 1 / count
  products <- reference %*% crossprod(data) %*% reference
  # Channels that were computed from others tell nothing new; few samples would make all seem so.
  rank <- if (nrow(data) > 2 * count) min(count - 1, tv_independent_signals(products)) else count - 1
  basis <- if (rank < count - 1) eigen(products, TRUE)$vectors[, seq_len(rank), drop = FALSE]
  # All directions but the one that the reference takes away.
  if (is.null(basis)) basis <- eigen(reference, TRUE)$vectors[, seq_len(rank), drop = FALSE]
  covariance <- if (is.null(noise)) {
    diag(rank)
  } else {
    noise <- sweep(noise, 2, colMeans(noise)) %*% basis
    crossprod(noise) / max(1, nrow(noise) - 1)
  }
  if (!is.null(noise) && (share > 0 || nrow(noise) <= rank)) share <- max(share, rank / (rank + tv_independent_samples(noise)))
  covariance <- (1 - share) * covariance + diag(share * mean(diag(covariance)), rank)
  parts <- eigen(covariance, TRUE)
  if (parts$values[rank] <= 1e-12 * parts$values[1]) {
    tv_fail(
      "O ruído da linha de base não dá uma covariância que se possa inverter. Escolha uma base mais longa, onde todos os canais ",
      "tenham sinal, ou aumente a regularização da covariância."
    )
  }
  list(whitener = t(basis %*% parts$vectors) / sqrt(parts$values), rank = rank, share = share)
}

# How many samples without a likeness to their neighbours would tell as much of a covariance: a filtered signal says the same
# several times. Up to 20 columns are looked at.
tv_independent_samples <- function(signals) {
  some <- signals[, unique(round(seq(1, ncol(signals), length.out = 20))), drop = FALSE]
  count <- nrow(some)
  padded <- rbind(some, matrix(0, stats::nextn(2 * count) - count, ncol(some)))
  likeness <- Re(stats::fft(rowSums(Mod(stats::mvfft(padded))^2)))[seq_len(count)]
  count / (2 * sum((likeness / likeness[1])^2) - 1)
}

# The problem, taken apart once for all values of λ: the gain of white data, with R so large that the sources alone give as much
# as the noise. "depth" is the exponent with which positions that electrodes hardly see get more of it; with R of one's own
# ("prior": the six different elements of each position's 3 × 3 block, see blocks_of()) it doesn't count.
tv_inverse_problem <- function(gain, depth = 0, prior = NULL) {
  count <- ncol(gain) / 3
  if (is.null(prior)) {
    seen <- rowSums(matrix(colSums(gain^2), count))
    prior <- outer(seen^-depth, c(1, 1, 1, 0, 0, 0))
  }
  spread <- times_blocks(gain, prior)
  products <- tcrossprod(spread, gain)
  size <- nrow(gain) / sum(diag(products))
  parts <- eigen(products * size, TRUE)
  list(
    gain = crossprod(parts$vectors, gain), spread = crossprod(parts$vectors, spread) * size, strengths = pmax(parts$values, 0),
    directions = parts$vectors, white = gain
  )
}

# The choice of λ² for white data (a row for each moment): by "curva_l", the corner of the L-curve, where less regularisation
# begins to add more to the sources than it takes from the misfit; by "gcv", generalised cross-validation; or by "snr", 1/SNR².
# Gives all three ("found"), the "rule" that held, "chosen", and the "curve": lambda2, misfit, size (of the sources) and gcv. "steps" is how many values
# are tried before the best of them is refined. Strong data may have an L-curve without a corner: then cross-validation chooses.
tv_choose_lambda <- function(problem, data, rule = "curva_l", snr = 3, steps = 60) {
  energy <- colSums((data %*% problem$directions)^2)
  s <- problem$strengths
  measure <- function(exponent) {
    lambda2 <- 10^exponent
    left <- lambda2 / (s + lambda2)
    c(misfit = sum(left^2 * energy), size = sum(s * energy / (s + lambda2)^2), gcv = sum(left^2 * energy) / sum(left)^2)
  }
  bend <- function(exponent) {
    width <- 0.02
    around <- log(vapply(exponent + c(-width, 0, width), measure, numeric(3))[1:2, ])
    slope <- (around[, 3] - around[, 1]) / (2 * width)
    turn <- (around[, 3] - 2 * around[, 2] + around[, 1]) / width^2
    (slope[1] * turn[2] - turn[1] * slope[2]) / sum(slope^2)^1.5
  }
  exponents <- seq(log10(max(min(s[s > 1e-9 * s[1]]), 1e-5 * s[1])) - 1, log10(s[1]) + 1.5, length.out = steps)
  refined <- function(values, work, largest) {
    best <- if (largest) which.max(values) else which.min(values)
    around <- exponents[pmin(pmax(best + c(-1, 1), 1), steps)]
    10^stats::optimize(work, around, maximum = largest)[[1]]
  }
  curve <- t(vapply(exponents, measure, numeric(3)))
  bends <- vapply(exponents, bend, 0)
  corner <- bends > 0 & bends >= c(Inf, bends[-steps]) & bends >= c(bends[-1], Inf)
  found <- c(
    curva_l = if (any(corner)) refined(ifelse(corner, bends, -Inf), bend, TRUE) else NA,
    gcv = refined(curve[, "gcv"], function(exponent) measure(exponent)[["gcv"]], FALSE), snr = 1 / snr^2
  )
  at <- vapply(log10(found), measure, numeric(3))
  if (is.na(found[[rule]])) rule <- "gcv"
  list(rule = rule, chosen = found[[rule]], found = found, at = data.frame(t(at)), curve = data.frame(lambda2 = 10^exponents, curve))
}

# What makes sources of white data, by "mne", "dspm", "sloreta" or "eloreta": a row for each position along x, then y and z, and
# a column for each direction of the data. dSPM counts in standard deviations of what noise alone gives at a position, sLORETA in
# those of all that is expected there, so that a single source without noise is always largest at its own place.
tv_inverse_kernel <- function(problem, lambda2, method) {
  if (method == "eloreta") problem <- exact_weights(problem, lambda2)
  inverted <- 1 / (problem$strengths + lambda2)
  if (method == "sloreta") {
    return(standardised(problem$gain, inverted) %*% t(problem$directions))
  }
  kernel <- t(problem$spread * inverted)
  if (method == "dspm") kernel <- kernel / sqrt(rep(rowSums(matrix(rowSums(kernel^2), ncol = 3)), 3))
  tcrossprod(kernel, problem$directions)
}

# How strong each position is (a row) at each moment (a row of the white data), whatever the direction.
tv_source_strength <- function(kernel, data) {
  count <- nrow(kernel) / 3
  squares <- 0
  for (axis in 0:2) squares <- squares + tcrossprod(kernel[axis * count + seq_len(count), , drop = FALSE], data)^2
  sqrt(squares)
}

# The neural activity index of an LCMV beamformer (Van Veen 1997) at each position: the power that comes from there over the one
# that noise alone would give.
# "share" of the data's mean variance is added to each direction, so that few samples do.
tv_activity_index <- function(gain, data, share = 0.05) {
  covariance <- crossprod(data) / nrow(data)
  parts <- eigen(covariance + diag(share * mean(diag(covariance)), ncol(data)), TRUE)
  trace <- function(blocks) rowSums(inverse_blocks(blocks)[, 1:3, drop = FALSE])
  trace(blocks_of(crossprod(parts$vectors, gain), 1 / parts$values)) / trace(blocks_of(gain))
}

# The share of white data (a row for each moment) that a dipole explains at best, for each position (a row) and moment.
tv_explained <- function(gain, data) {
  found <- tv_source_strength(standardised(gain, rep(1, nrow(gain))), data)^2
  found / rep(rowSums(data^2), each = nrow(found))
}

# Fits one dipole or two to a moment of white data, from the best positions of a grid on ("start", where it is known).
# "gain_at" gives the white gain of places, "reach" is how far from the "centre" they may lie. Gives places and moments (nAm), a
# row for each dipole, and the share explained.
tv_fit_dipoles <- function(data, grid, gain, gain_at, centre, reach, count = 1, start = which.max(tv_explained(gain, t(data)))) {
  if (count == 2) {
    # In turn each one moves to where it explains most of what the other leaves.
    for (round in 1:10) {
      other <- start[length(start)]
      own <- qr.Q(qr(gain[, other + c(0, 1, 2) * nrow(grid)]))
      # A dipole that the other one mimics would explain its rounding errors.
      left <- gain - own %*% crossprod(own, gain)
      clear <- colSums(left^2) > 1e-6 * colSums(gain^2)
      clear <- rowSums(matrix(clear, nrow(grid))) == 3
      explained <- tv_explained(left, t(data - own %*% crossprod(own, data)))
      start <- c(other, which.max(ifelse(clear, explained, -1)))
      if (round > 2 && setequal(start, before)) break
      before <- start
    }
  }
  # Places beyond the reach are drawn back onto its edge, and cost the more the further they lie. Two dipoles in one place would
  # cancel each other with endless moments.
  within <- function(free) {
    away <- sweep(matrix(free, ncol = 3), 2, centre)
    far <- sqrt(rowSums(away^2))
    places <- sweep(away * pmin(1, reach / pmax(far, 1e-9)), 2, centre, "+")
    list(places = places, cost = sum(pmax(0, far / reach - 1)) + sum(pmax(0, 1 - stats::dist(places) / 15)))
  }
  missed <- function(free) {
    at <- within(free)
    sum(qr.resid(qr(gain_at(at$places)), data)^2) / sum(data^2) + at$cost
  }
  found <- list(par = grid[start, , drop = FALSE])
  for (round in 1:3) {
    found <- stats::optim(found$par, missed, control = list(maxit = 1500, reltol = 1e-12, parscale = rep(10, 3 * count)))
  }
  places <- within(found$par)$places
  list(places = places, moments = matrix(qr.coef(qr(gain_at(places)), data), ncol = 3), explained = 1 - missed(places))
}

# How white data become one series for each region, all of them orthogonal: a row for each direction of the data, a column for
# each region. "region" is the number of each position's region (NA for none), and its series the first principal component of all
# its currents. Of all orthogonal series these lie nearest to the regions' own (Colclough 2015), so that what one source spreads
# over several regions at the same moment doesn't link them.
tv_region_mixing <- function(data, kernel, region) {
  products <- crossprod(data)
  parts <- eigen(products, TRUE)
  kept <- parts$values > 1e-10 * parts$values[1]
  root <- parts$vectors[, kept, drop = FALSE] %*% diag(sqrt(parts$values[kept]), sum(kept))
  back <- parts$vectors[, kept, drop = FALSE] %*% diag(1 / sqrt(parts$values[kept]), sum(kept))
  mixing <- vapply(seq_len(max(region, na.rm = TRUE)), function(number) {
    own <- kernel[rep(region, 3) %in% number, , drop = FALSE] %*% root
    found <- eigen(crossprod(own), TRUE)
    back %*% found$vectors[, 1] * sqrt(found$values[1])
  }, numeric(nrow(products)))
  among <- crossprod(mixing, products %*% mixing)
  scale <- sqrt(diag(among))
  for (i in 1:200) {
    parts <- eigen(among * outer(scale, scale), TRUE)
    apart <- scale * parts$vectors %*% (t(parts$vectors) / sqrt(pmax(parts$values, 1e-12 * parts$values[1])))
    last <- scale
    scale <- colSums(among * apart)
    if (max(abs(scale - last)) < 1e-9 * max(scale)) break
  }
  mixing %*% sweep(apart, 2, scale, "*")
}

# eLORETA (Pascual-Marqui 2007): the prior that makes each position's own resolution even, found by repeating.
exact_weights <- function(problem, lambda2) {
  gain <- problem$white
  count <- ncol(gain) / 3
  last <- 0
  for (i in 1:40) {
    prior <- inverse_blocks(root_blocks(blocks_of(problem$gain, 1 / (problem$strengths + lambda2))))
    prior <- prior / mean(prior[, 1:3])
    problem <- tv_inverse_problem(gain, prior = prior)
    if (max(abs(prior - last)) < 1e-6 * max(abs(prior))) break
    last <- prior
  }
  problem
}

# Each position's gain, weighted by "weights" for each row, such that its own resolution becomes the unit matrix: what L⁻¹ Gᵀ
# W does with L Lᵀ = Gᵀ W G. A row for each column of the gain.
standardised <- function(gain, weights) {
  block <- blocks_of(gain, weights)
  count <- nrow(block)
  weighted <- t(gain * weights)
  x <- weighted[seq_len(count), , drop = FALSE]
  y <- weighted[count + seq_len(count), , drop = FALSE]
  z <- weighted[2 * count + seq_len(count), , drop = FALSE]
  least <- 1e-12 * rowSums(block[, 1:3, drop = FALSE]) + 1e-300
  first <- sqrt(pmax(block[, 1], least))
  x <- x / first
  yx <- block[, 4] / first
  zx <- block[, 5] / first
  second <- sqrt(pmax(block[, 2] - yx^2, least))
  y <- (y - yx * x) / second
  zy <- (block[, 6] - zx * yx) / second
  third <- sqrt(pmax(block[, 3] - zx^2 - zy^2, least))
  rbind(x, y, (z - zx * x - zy * y) / third)
}

# The 3 × 3 blocks Gᵀ W G of all positions, a row for each: xx, yy, zz, xy, xz, yz.
blocks_of <- function(gain, weights = rep(1, nrow(gain))) {
  count <- ncol(gain) / 3
  part <- function(axis) gain[, axis * count + seq_len(count), drop = FALSE]
  x <- part(0)
  y <- part(1)
  z <- part(2)
  cbind(
    colSums(x^2 * weights), colSums(y^2 * weights), colSums(z^2 * weights), colSums(x * y * weights), colSums(x * z * weights),
    colSums(y * z * weights)
  )
}

# A gain times the block of each position.
times_blocks <- function(gain, blocks) {
  count <- nrow(blocks)
  part <- function(axis, element) gain[, axis * count + seq_len(count), drop = FALSE] * rep(blocks[, element], each = nrow(gain))
  if (all(blocks[, 4:6] == 0)) return(cbind(part(0, 1), part(1, 2), part(2, 3)))
  cbind(part(0, 1) + part(1, 4) + part(2, 5), part(0, 4) + part(1, 2) + part(2, 6), part(0, 5) + part(1, 6) + part(2, 3))
}

inverse_blocks <- function(blocks) {
  xx <- blocks[, 1]
  yy <- blocks[, 2]
  zz <- blocks[, 3]
  xy <- blocks[, 4]
  xz <- blocks[, 5]
  yz <- blocks[, 6]
  adjugate <- cbind(yy * zz - yz^2, xx * zz - xz^2, xx * yy - xy^2, xz * yz - xy * zz, xy * yz - xz * yy, xy * xz - yz * xx)
  adjugate / (xx * adjugate[, 1] + xy * adjugate[, 4] + xz * adjugate[, 5])
}

# The square roots of symmetric positive blocks, by their eigenvalues (Hoger and Carlson 1984).
root_blocks <- function(blocks) {
  middle <- rowMeans(blocks[, 1:3, drop = FALSE])
  off <- blocks - cbind(middle, middle, middle, 0, 0, 0)
  spread <- sqrt(pmax((rowSums(off[, 1:3, drop = FALSE]^2) + 2 * rowSums(off[, 4:6, drop = FALSE]^2)) / 6, 1e-300))
  unit <- off / spread
  determinant <- unit[, 1] * unit[, 2] * unit[, 3] + 2 * unit[, 4] * unit[, 5] * unit[, 6] - unit[, 1] * unit[, 6]^2 -
    unit[, 2] * unit[, 5]^2 - unit[, 3] * unit[, 4]^2
  angle <- acos(pmin(pmax(determinant / 2, -1), 1)) / 3
  roots <- sqrt(pmax(middle + 2 * spread * cos(outer(angle, c(0, 2, 4) * pi / 3, "+")), 1e-300))
  sum <- rowSums(roots)
  pairs <- roots[, 1] * roots[, 2] + roots[, 1] * roots[, 3] + roots[, 2] * roots[, 3]
  product <- roots[, 1] * roots[, 2] * roots[, 3]
  square <- cbind(
    blocks[, 1]^2 + blocks[, 4]^2 + blocks[, 5]^2, blocks[, 4]^2 + blocks[, 2]^2 + blocks[, 6]^2,
    blocks[, 5]^2 + blocks[, 6]^2 + blocks[, 3]^2, blocks[, 4] * (blocks[, 1] + blocks[, 2]) + blocks[, 5] * blocks[, 6],
    blocks[, 5] * (blocks[, 1] + blocks[, 3]) + blocks[, 4] * blocks[, 6],
    blocks[, 6] * (blocks[, 2] + blocks[, 3]) + blocks[, 4] * blocks[, 5]
  )
  unity <- rep(c(1, 0), each = 3)
  (outer(product * sum, unity) + (sum^2 - pairs) * blocks - square) / (sum * pairs - product)
}
