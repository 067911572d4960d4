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

# From each voxel of the surface of a mask to the surface of another one, and back: two vectors of mm. Neither mask may be
# empty.
tv_surface_distances <- function(a, b, spacing) {
  around <- tv_bounds(a | b)
  masks <- lapply(list(a, b), function(mask) tv_crop(list(data = mask, affine = diag(4)), around)$data)
  surfaces <- lapply(masks, tv_surface)
  lapply(1:2, function(i) {
    other <- array(FALSE, dim(masks[[i]]))
    other[surfaces[[3 - i]]] <- TRUE
    tv_distance(other, spacing)[surfaces[[i]]]
  })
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
