# Exact distances to a mask, all rows at once.

# How far each voxel of an array is from the nearest voxel of the mask; 0 inside, Inf when the mask is empty.
# "spacing" is the voxel's size: in mm it gives mm, left out it gives voxels.
tv_distance <- function(mask, spacing = c(1, 1, 1)) {
  squared <- (steps_along_last(mask) * spacing[3])^2
  for (axis in 2:1) {
    # Turned so that the axis comes last; the third turn leads back.
    squared <- aperm(squared, c(3, 1, 2))
    size <- dim(squared)
    dim(squared) <- c(size[1] * size[2], size[3])
    # A thousand rows at a time stay in the processor's cache.
    for (from in seq(1, nrow(squared), by = 1024)) {
      rows <- from:min(nrow(squared), from + 1023)
      squared[rows, ] <- nearest(squared[rows, , drop = FALSE], spacing[axis])
    }
    dim(squared) <- size
  }
  sqrt(aperm(squared, c(3, 1, 2)))
}

# The voxel axes in mm, a column each, turned so that x runs along the first one: places between which the distances are
# those of the world, also where slices are shifted against each other.
tv_axes_in_mm <- function(affine) chol(crossprod(affine[1:3, 1:3]))

# From each voxel of the surface of a mask to the surface of another one, and back: two vectors of mm. Neither mask may be
# empty. Both lie in the world as "affine" says.
tv_surface_distances <- function(a, b, affine) {
  axes <- tv_axes_in_mm(affine)
  # With room on all sides, so that a step from one voxel to another never leaves the array.
  around <- tv_bounds(a | b)
  size <- around[2, ] - around[1, ] + 1 + 2 * REACH
  inside <- lapply(size, function(n) (REACH + 1):(n - REACH))
  surfaces <- lapply(list(a, b), function(mask) {
    roomy <- array(FALSE, size)
    roomy[inside[[1]], inside[[2]], inside[[3]]] <- tv_crop(list(data = mask, affine = diag(4)), around)$data
    tv_surface(roomy)
  })
  lapply(1:2, function(i) {
    other <- array(FALSE, size)
    other[surfaces[[3 - i]]] <- TRUE
    far <- rep(Inf, length(surfaces[[i]]))
    left <- seq_along(far)
    # Surfaces of the same thing lie near each other: most voxels have found the other one after a few steps.
    steps <- steps_by_length(size, axes)
    for (k in seq_along(steps$by)) {
      met <- other[surfaces[[i]][left] + steps$by[k]]
      far[left[met]] <- steps$mm[k]
      left <- left[!met]
      if (length(left) == 0) break
    }
    if (length(left)) far[left] <- distances_far(surfaces[[i]][left], other, surfaces[[3 - i]], axes)
    far
  })
}

# How many voxels a step leads away at most.
REACH <- 5

# The steps from a voxel to those around it, the shortest first: how far along the array each leads, and its length. All
# that are as short as the longest are there.
steps_by_length <- function(size, axes) {
  steps <- as.matrix(expand.grid(rep(list(-REACH:REACH), 3)))
  mm <- sqrt(rowSums((steps %*% t(axes))^2))
  order <- order(mm)
  # How far apart the planes of voxels are.
  nearest <- min(1 / sqrt(rowSums(solve(axes)^2)))
  order <- order[mm[order] <= REACH * nearest * (1 + 1e-9)]
  list(by = drop(steps %*% c(1, size[1], size[1] * size[2]))[order], mm = mm[order])
}

# From places of an array to the nearest of others, which are also those that are TRUE in a mask.
distances_far <- function(places, mask, others, axes) {
  # Trying each with each is quicker than the distances of all voxels only when they are few. These need upright axes.
  many <- length(places) * length(others) > 100 * length(mask)
  if (many && prod(diag(axes)) > 0.9999 * prod(sqrt(colSums(axes^2)))) return(tv_distance(mask, diag(axes))[places])
  at <- function(places) axes %*% t(arrayInd(places, dim(mask)) - 1)
  from <- at(places)
  to <- at(others)
  vapply(seq_along(places), function(i) {
    sqrt(min((to[1, ] - from[1, i])^2 + (to[2, ] - from[2, i])^2 + (to[3, ] - from[3, i])^2))
  }, 0)
}

# How many voxels it is to the mask along the last axis.
steps_along_last <- function(mask) {
  size <- dim(mask)
  steps <- matrix(Inf, size[1] * size[2], size[3])
  dim(mask) <- dim(steps)
  places <- seq_len(size[3])
  for (order in list(places, rev(places))) {
    away <- rep(Inf, nrow(steps))
    for (place in order) {
      away <- away + 1
      away[mask[, place]] <- 0
      steps[, place] <- pmin(steps[, place], away)
    }
  }
  dim(steps) <- size
  steps
}

# For each place of each row the least of (height at another place + squared distance to it). Each place
# carries a parabola; the lowest ones are kept with the point from which they are the lowest (Felzenszwalb and
# Huttenlocher's method).
nearest <- function(height, spacing) {
  rows <- nrow(height)
  places <- ncol(height)
  scaled <- height / spacing^2
  centre <- matrix(0L, rows, places)
  start <- matrix(-Inf, rows, places)
  kept <- integer(rows)
  for (place in seq_len(places)) {
    row <- which(scaled[, place] < Inf)
    begin <- rep(-Inf, length(row))
    open <- which(kept[row] > 0L)
    while (length(open)) {
      at <- row[open]
      top <- at + (kept[at] - 1L) * rows
      other <- centre[top]
      higher <- scaled[at, place] - scaled[at + (other - 1L) * rows]
      cross <- higher / (2 * (place - other)) + (place + other) / 2
      begin[open] <- cross
      hidden <- cross <= start[top]
      kept[at[hidden]] <- kept[at[hidden]] - 1L
      open <- open[hidden]
      ended <- kept[row[open]] == 0L
      begin[open[ended]] <- -Inf
      open <- open[!ended]
    }
    kept[row] <- kept[row] + 1L
    top <- row + (kept[row] - 1L) * rows
    centre[top] <- place
    start[top] <- begin
  }

  found <- which(kept > 0L)
  current <- rep(1L, length(found))
  last <- kept[found]
  for (place in seq_len(places)) {
    repeat {
      on <- which(current < last)
      on <- on[start[found[on] + current[on] * rows] < place]
      if (length(on) == 0) break
      current[on] <- current[on] + 1L
    }
    other <- centre[found + (current - 1L) * rows]
    height[found, place] <- (scaled[found + (other - 1L) * rows] + (place - other)^2) * spacing^2
  }
  height
}
