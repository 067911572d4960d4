# The diffusion tensor: how fast water spreads in each direction, as a symmetric matrix of which the six numbers
# xx, yy, zz, xy, xz, yz are kept, in mm²/s and along the voxel axes.

# Fits tensors by least squares on the signals' logarithms; a row of "signals" for each voxel. Gives tensor (a
# row for each voxel), log_s0, and floored: how many signals were zero or less and were raised to the least
# positive one.
tv_fit_tensor <- function(signals, b, directions) {
  low <- signals <= 0
  floored <- sum(low)
  if (floored) signals[low] <- min(signals[!low])
  # In ms/µm² the columns are of one size.
  design <- cbind(1, -b / 1000 * tv_tensor_terms(directions))
  if (qr(design)$rank < 7) {
    tv_fail(
      "As direções da aquisição não bastam para um tensor: estão quase todas num plano ou num cone. Confira o ",
      "arquivo .bvec."
    )
  }
  fit <- tcrossprod(log(signals), solve(crossprod(design), t(design)))
  list(tensor = fit[, -1, drop = FALSE] / 1000, log_s0 = fit[, 1], floored = floored)
}

# The signals that tensors predict, from what tv_fit_tensor() gives.
tv_tensor_signals <- function(fit, b, directions) {
  exp(fit$log_s0 - tcrossprod(fit$tensor, b * tv_tensor_terms(directions)))
}

# What leads from a tensor's six numbers to its diffusivity along directions, a row for each.
tv_tensor_terms <- function(directions) {
  x <- directions[, 1]
  y <- directions[, 2]
  z <- directions[, 3]
  cbind(x^2, y^2, z^2, 2 * x * y, 2 * x * z, 2 * y * z, deparse.level = 0)
}

# What tensors say: values (the three diffusivities, the largest first), direction (the main one, a unit
# vector), fa, md, ad, rd, and implausible, where noise made a diffusivity negative; it counts as 0.
tv_tensor_measures <- function(tensor) {
  values <- eigenvalues(tensor)
  direction <- main_direction(tensor, values)
  implausible <- values[, 3] < 0
  values[values < 0] <- 0
  mean <- rowMeans(values)
  spread <- rowSums((values - mean)^2)
  size <- rowSums(values^2)
  list(
    values = values, direction = direction, fa = sqrt(1.5 * spread / ifelse(size > 0, size, 1)), md = mean,
    ad = values[, 1], rd = (values[, 2] + values[, 3]) / 2, implausible = implausible
  )
}

# How likely a fibre is to run in each direction, as the "spread" of tv_fibre_field().
tv_tensor_spread <- function(tensor, directions) {
  # Noise may have made a diffusivity negative: such tensors are made rounder.
  values <- eigenvalues(tensor)
  m <- tensor
  m[, 1:3] <- m[, 1:3] + pmax(0, 0.05 * abs(values[, 1]) + 1e-9 - values[, 3])
  # Inverse tensors, of such a size that their least value is 1.
  inverse <- cbind(
    m[, 2] * m[, 3] - m[, 6]^2, m[, 1] * m[, 3] - m[, 5]^2, m[, 1] * m[, 2] - m[, 4]^2,
    m[, 5] * m[, 6] - m[, 4] * m[, 3], m[, 4] * m[, 6] - m[, 5] * m[, 2], m[, 4] * m[, 5] - m[, 6] * m[, 1]
  )
  # Water leaves with a power of -1.5, but that is far broader than the fibres are: hardly a line would stay in a straight
  # bundle of 7 cm. With this one nine of ten do.
  list(
    directions = directions, basis = tv_tensor_terms(directions), values = inverse / eigenvalues(inverse)[, 3],
    power = -18
  )
}

# In closed form, for all matrices at once.
eigenvalues <- function(m) {
  middle <- (m[, 1] + m[, 2] + m[, 3]) / 3
  a <- m[, 1] - middle
  b <- m[, 2] - middle
  c <- m[, 3] - middle
  size <- sqrt((a^2 + b^2 + c^2 + 2 * (m[, 4]^2 + m[, 5]^2 + m[, 6]^2)) / 6)
  determinant <- a * b * c + 2 * m[, 4] * m[, 5] * m[, 6] - a * m[, 6]^2 - b * m[, 5]^2 - c * m[, 4]^2
  angle <- acos(pmax(-1, pmin(1, determinant / ifelse(size > 0, 2 * size^3, 1)))) / 3
  first <- middle + 2 * size * cos(angle)
  last <- middle + 2 * size * cos(angle + 2 * pi / 3)
  cbind(first, 3 * middle - first - last, last, deparse.level = 0)
}

# Every column of (m − second)(m − third) points along the first direction; the longest one is the surest.
main_direction <- function(m, values) {
  less <- function(value) {
    list(
      cbind(m[, 1] - value, m[, 4], m[, 5]), cbind(m[, 4], m[, 2] - value, m[, 6]),
      cbind(m[, 5], m[, 6], m[, 3] - value)
    )
  }
  second <- less(values[, 2])
  third <- less(values[, 3])
  longest <- 0
  direction <- matrix(rep(c(1, 0, 0), each = nrow(m)), ncol = 3)
  for (k in 1:3) {
    column <- third[[k]]
    column <- cbind(
      rowSums(second[[1]] * column), rowSums(second[[2]] * column), rowSums(second[[3]] * column)
    )
    length <- sqrt(rowSums(column^2))
    longer <- which(length > longest)
    direction[longer, ] <- column[longer, ] / length[longer]
    longest <- pmax(longest, length)
  }
  direction
}
