# Noise in a series of volumes, found and taken out by principal components (MP-PCA, Veraart 2016): in a small
# window, the signals of all volumes need few components, and what is left behaves as the eigenvalues of pure
# noise do (Marchenko and Pastur).

# Denoises a series x, y, z, volume. Windows reach "radius" voxels to each side and stand "step" voxels apart;
# where they overlap, those that needed fewer components count more. Gives data, sigma (the noise's standard
# deviation in each voxel) and kept (how many components the windows over it kept).
tv_denoise <- function(series, radius = 2, step = 2, told = function(share) NULL) {
  size <- dim(series)
  side <- pmin(size[1:3], 2 * radius + 1)
  starts <- lapply(1:3, function(axis) {
    last <- size[axis] - side[axis] + 1
    unique(c(seq(1, last, by = min(step, side[axis])), last))
  })
  # Two layers of windows at a time, and so few rows of them that each process needs little memory.
  blocks <- expand.grid(
    rows = stretches(starts[[2]], max(1, 5e6 %/% (size[1] * size[4] * (side[3] + step) * step))),
    slices = stretches(starts[[3]], 2)
  )
  reach <- function(starts, axis) starts[1]:(starts[length(starts)] + side[axis] - 1)
  rows <- lapply(blocks$rows, reach, 2)
  slices <- lapply(blocks$slices, reach, 3)
  parts <- lapply(seq_along(rows), function(i) {
    own <- lapply(list(blocks$rows[[i]], blocks$slices[[i]]), function(starts) starts - starts[1] + 1)
    list(data = series[, rows[[i]], slices[[i]], , drop = FALSE], starts = c(starts[1], own))
  })
  answers <- tv_parallel(parts, denoise_part, side = side, told = told)
  data <- array(0, size)
  maps <- array(0, c(size[1:3], 3))
  for (i in seq_along(answers)) {
    y <- rows[[i]]
    z <- slices[[i]]
    data[, y, z, ] <- data[, y, z, , drop = FALSE] + answers[[i]]$data
    maps[, y, z, ] <- maps[, y, z, , drop = FALSE] + answers[[i]]$maps
    answers[i] <- list(NULL)
  }
  weight <- as.vector(maps[, , , 3])
  map <- function(k) array(maps[, , , k] / weight, size[1:3])
  list(data = data / weight, sigma = map(1), kept = map(2))
}

stretches <- function(starts, count) unname(split(starts, (seq_along(starts) - 1) %/% count))

# One part of tv_denoise(): sums over its windows, still to be divided by their weights.
denoise_part <- function(part, side) {
  size <- dim(part$data)
  data <- matrix(part$data, ncol = size[4])
  sum <- data * 0
  # Noise, components and weights.
  maps <- matrix(0, nrow(data), 3)
  window <- as.matrix(expand.grid(lapply(side, function(n) seq_len(n) - 1)))
  window <- as.vector(window %*% c(1, size[1], size[1] * size[2]))
  for (z in part$starts[[3]]) for (y in part$starts[[2]]) for (x in part$starts[[1]]) {
    voxels <- window + x + size[1] * (y - 1 + size[2] * (z - 1))
    found <- denoise_window(data[voxels, ])
    weight <- 1 / (1 + found$kept)
    sum[voxels, ] <- sum[voxels, ] + weight * found$data
    maps[voxels, ] <- maps[voxels, ] + rep(weight * c(found$sigma, found$kept, 1), each = length(voxels))
  }
  list(data = array(sum, size), maps = array(maps, c(size[1:3], 3)))
}

# A window without its noise: a row for each voxel, a column for each volume.
denoise_window <- function(data) {
  wide <- ncol(data) > nrow(data)
  parts <- eigen(if (wide) tcrossprod(data) else crossprod(data), symmetric = TRUE)
  count <- length(parts$values)
  other <- max(dim(data))
  values <- pmax(parts$values, 0)
  kept <- seq_len(count) - 1
  # If the first components are signal, the noise has so many numbers less.
  sigma <- rev(cumsum(rev(values))) / (count - kept) / (other - kept)
  range <- (values - values[count]) / (other - kept)
  noise <- range <= 4 * sigma * sqrt((count - kept) / (other - kept))
  first <- which(noise)[1]
  signal <- parts$vectors[, seq_len(first - 1), drop = FALSE]
  list(
    data = if (wide) signal %*% crossprod(signal, data) else tcrossprod(data %*% signal, signal),
    sigma = sqrt(sigma[first]), kept = first - 1
  )
}
