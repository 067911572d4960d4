# Digitised places brought to the head that they were measured on: by landmarks, then by the head's surface. Places are
# matrices with the columns x, y, z; transforms are 4 × 4 matrices.

# The movement that brings places "from" nearest to places "to", pair by pair (Umeyama 1991), with one scale for all axes if
# "scale" is TRUE. Pairs may count more or less by their "weight".
tv_fit_points <- function(from, to, scale = FALSE, weight = rep(1, nrow(from))) {
  weight <- weight / sum(weight)
  middle <- list(colSums(from * weight), colSums(to * weight))
  a <- sweep(from, 2, middle[[1]])
  b <- sweep(to, 2, middle[[2]])
  parts <- svd(crossprod(b * weight, a))
  # A reflection is no movement.
  signs <- c(1, 1, sign(det(parts$u %*% t(parts$v))))
  turn <- parts$u %*% diag(signs) %*% t(parts$v)
  factor <- if (scale) sum(parts$d * signs) / sum(a^2 * weight) else 1
  transform <- diag(4)
  transform[1:3, 1:3] <- factor * turn
  transform[1:3, 4] <- middle[[2]] - factor * turn %*% middle[[1]]
  transform
}

tv_move_points <- function(places, transform) {
  (cbind(places, rep(1, nrow(places))) %*% t(transform))[, 1:3, drop = FALSE]
}

# The voxel faces between a mask and what lies outside: list(middles (a matrix), axis (along which of the voxels' axes each
# looks), sides (the voxels' axes, a column each, as long as half a voxel)).
tv_faces_outside <- function(mask, affine) {
  size <- dim(mask)
  padded <- array(FALSE, size + 2)
  padded[1 + seq_len(size[1]), 1 + seq_len(size[2]), 1 + seq_len(size[3])] <- mask
  inside <- which(padded)
  step <- c(1, cumprod(dim(padded)))[1:3]
  place <- arrayInd(inside, dim(padded)) - 2
  open <- lapply(rep(1:3, 2) * rep(c(-1, 1), each = 3), function(side) {
    axis <- abs(side)
    rows <- which(!padded[inside + sign(side) * step[axis]])
    cbind(sweep(place[rows, , drop = FALSE], 2, replace(numeric(3), axis, sign(side) / 2), "+"), rep(axis, length(rows)))
  })
  open <- do.call(rbind, open)
  list(middles = tv_move_points(open[, 1:3, drop = FALSE], affine), axis = open[, 4], sides = affine[1:3, 1:3] / 2)
}

# At most "most" faces, always the same ones.
tv_some_faces <- function(faces, most, seed = 1) {
  count <- length(faces$axis)
  if (count <= most) return(faces)
  set.seed(seed)
  rows <- sort(sample.int(count, most))
  list(middles = faces$middles[rows, ], axis = faces$axis[rows], sides = faces$sides)
}

# For each place the point of the faces that is nearest to it, and how far that is.
tv_nearest_on_faces <- function(places, faces) {
  row <- tv_nearest_row(places, faces$middles)
  middle <- faces$middles[row, , drop = FALSE]
  half <- sqrt(colSums(faces$sides^2))
  along <- (places - middle) %*% sweep(faces$sides, 2, half, "/")
  # Within the face, and not off it.
  along <- t(pmin(pmax(t(along), -half), half))
  along[cbind(seq_along(row), faces$axis[row])] <- 0
  points <- middle + along %*% t(sweep(faces$sides, 2, half, "/"))
  list(points = points, distance = sqrt(rowSums((places - points)^2)))
}

# For each place the row of "cloud" that is nearest.
tv_nearest_row <- function(places, cloud) {
  length <- rowSums(cloud^2)
  # In pieces, since each holds a number for each pair.
  found <- lapply(split(seq_len(nrow(places)), (seq_len(nrow(places)) - 1) %/% 64), function(rows) {
    apply(length - 2 * tcrossprod(cloud, places[rows, , drop = FALSE]), 2, which.min)
  })
  unlist(found, use.names = FALSE)
}

# Moves places onto faces: each time towards the nearest points, without the share "dropped" that lies farthest off. On a head,
# which is nearly round, they would slide; so the landmarks "held" are drawn a little towards where they belong ("targets").
# Gives the transform and how many turns it took; it ends when places move by less than 0.01 mm.
tv_fit_to_faces <- function(places, faces, held, targets, most, dropped = 0, scale = FALSE) {
  transform <- diag(4)
  for (turns in seq_len(most)) {
    moved <- tv_move_points(places, transform)
    near <- tv_nearest_on_faces(moved, faces)
    kept <- which(rank(near$distance, ties.method = "first") <= max(3, ceiling((1 - dropped) * nrow(places))))
    further <- tv_fit_points(
      rbind(moved[kept, ], tv_move_points(held, transform)), rbind(near$points[kept, ], targets), scale,
      rep(c(1, 0.05 * length(kept)), c(length(kept), nrow(held)))
    )
    transform <- further %*% transform
    if (mean(sqrt(rowSums((tv_move_points(moved, further) - moved)^2))) < 0.01) break
  }
  list(transform = transform, turns = turns)
}
