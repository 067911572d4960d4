# How a head moved while a series was acquired: measured, not undone.

# Compares each volume of a series with what it would be had nothing moved: "expected" has a row for each voxel
# "inside" (places from 1, along the array) and a column for each volume. Around them the mean of the volumes of
# the same "kind" is expected. Gives a data frame with a row for each volume: x, y, z (mm) and turns about those
# axes (degrees) from the mean position, and how far the tissue moved on average since the volume before (step,
# mm).
tv_series_motion <- function(series, volume, inside, expected, kind, told = function(share) NULL) {
  series <- matrix(series, ncol = length(kind))
  means <- lapply(unique(kind), function(one) rowMeans(series[, kind == one, drop = FALSE]))
  mask <- array(FALSE, volume$dim)
  mask[inside] <- TRUE
  # With the head's outline, but not where the volume itself ends: nothing can move in from there.
  inner <- lapply(volume$dim, function(n) if (n > 4) 2:(n - 1) else seq_len(n))
  within <- array(FALSE, volume$dim)
  within[inner[[1]], inner[[2]], inner[[3]]] <- TRUE
  points <- which(tv_dilate(mask, 2) & within)
  points <- points[unique(round(seq(1, length(points), length.out = min(length(points), 20000))))]
  voxels <- arrayInd(points, volume$dim) - 1
  to_world <- volume$affine[1:3, 1:3]
  from_middle <- tcrossprod(sweep(voxels, 2, colMeans(voxels)), to_world)
  groups <- split(seq_along(kind), (seq_along(kind) - 1) %/% ceiling(length(kind) / 20))
  parts <- lapply(unname(groups), function(some) {
    list(
      mean = match(kind[some], unique(kind)), expected = expected[, some, drop = FALSE],
      values = series[points, some, drop = FALSE]
    )
  })
  shifts <- do.call(rbind, tv_parallel(
    parts, shifts_of, means = means, size = volume$dim, inside = inside, voxels = voxels, from_middle = from_middle,
    to_world = to_world, told = told
  ))
  displaced <- lapply(seq_len(nrow(shifts)), function(k) displacement(shifts[k, ], from_middle))
  step <- c(0, vapply(seq_along(displaced)[-1], function(k) {
    mean(sqrt(rowSums((displaced[[k]] - displaced[[k - 1]])^2)))
  }, 0))
  motion <- data.frame(shifts[, 1:3, drop = FALSE], shifts[, 4:6, drop = FALSE] * 180 / pi, step)
  names(motion) <- c("x", "y", "z", "turn_x", "turn_y", "turn_z", "step")
  motion
}

# The shifts and turns of some volumes, a row for each.
shifts_of <- function(part, means, size, inside, voxels, from_middle, to_world) {
  do.call(rbind, lapply(seq_along(part$mean), function(k) {
    map <- array(means[[part$mean[k]]], size)
    map[inside] <- part$expected[, k]
    moved(map, part$values[, k], voxels, from_middle, to_world)
  }))
}

# Where small shifts and turns take points.
displacement <- function(shift, points) {
  turn <- matrix(c(0, shift[6], -shift[5], -shift[6], 0, shift[4], shift[5], -shift[4], 0), 3)
  tcrossprod(points, turn) + rep(shift[1:3], each = nrow(points))
}

# The shift (mm) and turn (radians) that best lead from the map to the values, by Gauss and Newton's method.
moved <- function(map, values, voxels, from_middle, to_world) {
  maps <- c(list(map), tv_slopes(map))
  shift <- numeric(6)
  for (round in 1:6) {
    places <- voxels - tcrossprod(displacement(shift, from_middle), solve(to_world))
    read <- vapply(maps, tv_between, numeric(nrow(voxels)), places[, 1], places[, 2], places[, 3])
    slope <- read[, 2:4] %*% solve(to_world)
    x <- from_middle[, 1]
    y <- from_middle[, 2]
    z <- from_middle[, 3]
    design <- cbind(
      read[, 1], -slope, z * slope[, 2] - y * slope[, 3], x * slope[, 3] - z * slope[, 1],
      y * slope[, 1] - x * slope[, 2]
    )
    # A movement that changes nothing, as along an even object, can't be seen: rounding errors would make it huge.
    size <- sqrt(colSums(design^2))
    design[, size < 1e-6 * size[1]] <- 0
    change <- qr.coef(qr(design), values)[-1]
    change[is.na(change)] <- 0
    shift <- shift + change
    if (max(abs(change) * c(1, 1, 1, 50, 50, 50)) < 0.005) break
  }
  shift
}
