# Free water beside tissue: a voxel's signal as that of water that nothing hinders, whose diffusivity is known,
# and that of tissue, with a tensor of its own (Pasternak 2009; with several shells Hoy 2014).

# With several shells the data tell both apart. For each amount of water the tissue's tensor follows by weighted
# least squares; the amount whose signals lie nearest to the measured ones is taken. Gives fraction (0 to 1, of
# the signal without diffusion) and tensor, which is 0 where all is water. "diffusivity" is in mm²/s.
tv_fit_free_water <- function(signals, b, directions, diffusivity = 3e-3, told = function(share) NULL) {
  groups <- split(seq_len(nrow(signals)), (seq_len(nrow(signals)) - 1) %/% 10000)
  parts <- lapply(unname(groups), function(rows) signals[rows, , drop = FALSE])
  answers <- tv_parallel(
    parts, split_water, b = b, directions = directions, diffusivity = diffusivity, told = told
  )
  list(
    fraction = unlist(lapply(answers, `[[`, "fraction")), tensor = do.call(rbind, lapply(answers, `[[`, "tensor"))
  )
}

split_water <- function(signals, b, directions, diffusivity) {
  design <- cbind(1, -b / 1000 * tv_tensor_terms(directions))
  water <- exp(-b * diffusivity)
  # The largest amount that the signals without diffusion leave room for.
  most <- rowMeans(signals[, b == min(b), drop = FALSE])
  try_amount <- function(share) {
    tissue <- signals - outer(share * most, water)
    known <- pmax(tissue, 1e-3 * most)
    fit <- tv_weighted_fits(log(known), (known / most)^2, design)
    expected <- exp(tcrossprod(fit, design))
    error <- rowSums((tissue - expected)^2)
    # Where little tissue is left, noise makes many of its signals negative, and their logarithms mislead. From the first
    # fit on, the signals themselves are followed.
    for (round in 1:2) {
      apart <- pmin(pmax(tissue / expected - 1, -3), 3)
      new <- tv_weighted_fits(log(expected) + apart, (expected / most)^2, design)
      expected <- exp(tcrossprod(new, design))
      new_error <- rowSums((tissue - expected)^2)
      better <- which(new_error < error)
      fit[better, ] <- new[better, ]
      error[better] <- new_error[better]
    }
    list(fit = fit, error = error)
  }
  grid <- seq(0, 0.95, 0.05)
  errors <- vapply(grid, function(share) {
    tried <- try_amount(share)
    # Nearly all water with noise looks like a tensor nearly as fast as water. That is no tissue.
    ifelse(rowMeans(tried$fit[, 2:4, drop = FALSE]) / 1000 < 0.6 * diffusivity, tried$error, Inf)
  }, numeric(nrow(signals)))
  # The most water where nothing else is as slow as tissue.
  errors[, length(grid)] <- pmin(errors[, length(grid)], .Machine$double.xmax)
  best <- grid[max.col(-matrix(errors, nrow(signals)), "first")]
  low <- pmax(0, best - 0.05)
  high <- pmin(0.99, best + 0.05)
  # The golden section narrows each voxel's range.
  golden <- (sqrt(5) - 1) / 2
  left <- high - golden * (high - low)
  right <- low + golden * (high - low)
  at_left <- try_amount(left)$error
  at_right <- try_amount(right)$error
  for (round in 1:9) {
    lower <- at_left < at_right
    high[lower] <- right[lower]
    low[!lower] <- left[!lower]
    new <- ifelse(lower, high - golden * (high - low), low + golden * (high - low))
    error <- try_amount(new)$error
    moved <- list(left = left, right = right, at_left = at_left, at_right = at_right)
    left <- ifelse(lower, new, moved$right)
    at_left <- ifelse(lower, error, moved$at_right)
    right <- ifelse(lower, moved$left, new)
    at_right <- ifelse(lower, moved$at_left, error)
  }
  share <- (low + high) / 2
  fit <- try_amount(share)$fit
  fraction <- share * most / (share * most + exp(fit[, 1]))
  # Water alone is described as well by a tensor as fast as water, without any water beside it.
  plain <- tv_weighted_fits(log(pmax(signals, 1e-3 * most)), (signals / most)^2, design)
  all_water <- rowMeans(plain[, 2:4, drop = FALSE]) / 1000 > 0.9 * diffusivity
  fraction[all_water] <- 1
  fit[all_water, ] <- 0
  list(fraction = fraction, tensor = fit[, -1, drop = FALSE] / 1000)
}

# With a single shell the data can't tell water from faster tissue. What does is assumed: a first guess takes
# "tissue" (mm²/s) as the tissue's mean diffusivity everywhere, and then each voxel's water is what makes its
# tissue most like the mean of its neighbours, up to "radius" voxels away. "inside" are the voxels' places in an
# array of "size".
tv_guess_free_water <- function(signals, b, directions, inside, size, tissue, radius = 1, diffusivity = 3e-3) {
  weighted <- b > min(b)
  share <- signals[, weighted, drop = FALSE] / pmax(rowMeans(signals[, !weighted, drop = FALSE]), 1e-9)
  share <- pmax(share, 1e-3)
  b <- b[weighted]
  terms <- tv_tensor_terms(directions[weighted, , drop = FALSE])
  water <- exp(-b * diffusivity)
  middle <- mean(b)
  mean <- exp(rowMeans(log(share)))
  fraction <- 1 - (mean - exp(-middle * diffusivity)) / (exp(-middle * tissue) - exp(-middle * diffusivity))
  guess <- fraction <- pmin(pmax(fraction, 0), 0.95)
  solve_tensor <- solve(crossprod(b * terms), t(b * terms))
  tissue_tensor <- function() {
    alone <- pmax((share - outer(fraction, water)) / (1 - fraction), 1e-3)
    tcrossprod(-log(alone), solve_tensor)
  }
  around <- function(values) {
    map <- array(0, size)
    map[inside] <- values
    box_sums(map, radius)[inside]
  }
  for (round in 1:20) {
    tensor <- tissue_tensor()
    smooth <- apply(tensor * (1 - fraction), 2, around) / around(1 - fraction)
    expected <- exp(-tcrossprod(smooth, b * terms))
    apart <- rep(water, each = nrow(share)) - expected
    fitting <- rowSums((share - expected) * apart) / rowSums(apart^2)
    fraction <- pmin(pmax((fitting + guess) / 2, 0), 0.95)
  }
  list(fraction = fraction, tensor = tissue_tensor())
}

# Sums over a cube around each voxel.
box_sums <- function(map, radius) {
  size <- dim(map)
  for (axis in 1:3) {
    # Each voxel's neighbours along the axis as a matrix of zeros and ones.
    near <- outer(seq_len(size[axis]), seq_len(size[axis]), function(i, j) abs(i - j) <= radius) + 0
    order <- c(axis, setdiff(1:3, axis))
    turned <- aperm(map, order)
    turned <- array(near %*% matrix(turned, size[axis]), dim(turned))
    map <- aperm(turned, order(order))
  }
  map
}
