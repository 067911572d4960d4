# Masks and label maps: what touches, what surrounds, what is near. A mask is a logical array x, y, z without
# missing values; radii are in voxels.

# Reads a mask: the same volume with data TRUE where the file holds "label", or anything but 0 when that is 0.
# "labels" are the labels that the file holds.
tv_read_mask <- function(path, label = 0) {
  volume <- tv_read_volume(path)
  data <- volume$data
  inside <- data != 0 & is.finite(data)
  filled <- data[inside]
  # Labels stored with a scale come back with small errors.
  if (is.double(filled) && any(abs(filled - round(filled)) > 1e-3)) {
    tv_fail(
      "“", basename(path), "” tem valores quebrados, e uma máscara tem números inteiros. Confira se é o ",
      "arquivo certo ou binarize-o na “Calculadora de volumes”."
    )
  }
  volume$labels <- sort(unique(round(filled)))
  if (length(volume$labels) > 100 && !tv_is_labelled(volume)) {
    tv_fail(
      "“", basename(path), "” parece uma imagem, não uma máscara: tem ", length(volume$labels),
      " valores diferentes. Escolha a máscara."
    )
  }
  if (label != 0) inside[inside] <- round(filled) == label
  volume$data <- inside
  volume
}

# The names of a label map's labels, by label, from the table beside it, as BIDS keeps them; none when there is
# no such table.
tv_label_names <- function(path) {
  table <- sub("\\.nii(\\.gz)?$", ".tsv", path, ignore.case = TRUE)
  if (table == path || !file.exists(table)) return(character(0))
  data <- tv_read_table(table)
  if (all(c("index", "name") %in% names(data))) {
    stats::setNames(as.character(data$name), data$index)
  } else {
    character(0)
  }
}

# The parts of a mask that don't touch each other, as an array of labels: 1 for the largest, 0 outside. Voxels
# touch by their faces (connectivity 6), also by their edges (18) or also by their corners (26).
tv_components <- function(mask, connectivity = 26) {
  size <- dim(mask)
  inside <- which(mask)
  labels <- array(0L, size)
  if (length(inside) == 0) return(labels)

  # Runs of voxels along x are far fewer than voxels. Each gets a place on one line, where the runs of
  # neighbouring rows lie a fixed distance apart, with a gap between rows and a row between slices.
  first <- which(c(TRUE, diff(inside) != 1L) | (inside - 1L) %% size[1] == 0L)
  lengths <- diff(c(first, length(inside) + 1L))
  row <- (inside[first] - 1L) %/% size[1]
  stride <- size[1] + 1
  begin <- (inside[first] - 1L) %% size[1] + stride * (row + row %/% size[2])
  end <- begin + lengths - 1

  touching <- function(y, z, reach) {
    away <- stride * (y + (size[2] + 1) * z)
    from <- findInterval(begin + away - reach - 1, end) + 1L
    count <- findInterval(end + away + reach, begin) - from + 1L
    some <- which(count > 0L)
    cbind(rep(some, count[some]), sequence(count[some], from[some]))
  }
  corners <- connectivity == 26
  edges <- connectivity >= 18
  pairs <- rbind(
    touching(1, 0, edges), touching(0, 1, edges), if (edges) touching(1, 1, corners),
    if (edges) touching(-1, 1, corners)
  )
  group <- join(length(first), pairs[, 1], pairs[, 2])
  group <- match(group, unique(group))
  voxels <- rowsum(as.numeric(lengths), group)
  number <- order(order(-voxels))
  labels[inside] <- rep(number[group], lengths)
  labels
}

# The mask grown by a ball.
tv_dilate <- function(mask, radius) {
  if (radius < 1 || !any(mask)) return(mask)
  if (radius <= BALL) return(paint(mask, tv_surface(mask, edge = FALSE), radius, TRUE))
  around <- tv_bounds(mask, floor(radius))
  put(mask, around, tv_distance(take(mask, around)) <= radius)
}

# The mask without what lies within a ball's radius of the outside. The end of the volume takes nothing away.
tv_erode <- function(mask, radius) {
  if (radius < 1 || !any(mask)) return(mask)
  if (radius <= BALL) return(paint(mask, beside(mask), radius, FALSE))
  around <- tv_bounds(mask, 1)
  put(mask, around, tv_distance(!take(mask, around)) > radius)
}

# Without what is thinner than the ball; with the gaps filled that are thinner than the ball.
tv_open <- function(mask, radius) tv_dilate(tv_erode(mask, radius), radius)
tv_close <- function(mask, radius) {
  if (radius < 1 || !any(mask)) return(mask)
  around <- tv_bounds(mask)
  part <- take(mask, around)
  # Room on all sides, else the gap between the mask and the end of the volume would be filled too.
  room <- floor(radius)
  middle <- rbind(room + 1, room + dim(part))
  wide <- put(array(FALSE, dim(part) + 2 * room), middle, part)
  put(mask, around, take(tv_erode(tv_dilate(wide, radius), radius), middle))
}

# The mask with everything that it encloses on all sides.
tv_fill_holes <- function(mask) {
  if (!any(mask)) return(mask)
  around <- tv_bounds(mask)
  outside <- tv_components(!take(mask, around), 6)
  size <- dim(outside)
  open <- unique(c(
    outside[c(1, size[1]), , ], outside[, c(1, size[2]), ], outside[, , c(1, size[3])]
  ))
  put(mask, around, !(outside %in% setdiff(open, 0L)))
}

# The places (from 1, along the array) of the mask's voxels that have a face to the outside. "edge" says
# whether the end of the volume counts as outside.
tv_surface <- function(mask, edge = TRUE) {
  size <- dim(mask)
  step <- as.integer(c(1, cumprod(size)))
  at <- which(mask)
  covered <- rep(TRUE, length(at))
  for (axis in which(size > 1)) {
    place <- ((at - 1L) %/% step[axis]) %% size[axis]
    for (side in c(-1L, 1L)) {
      last <- place == if (side < 0) 0L else size[axis] - 1L
      if (edge) covered <- covered & !last
      near <- which(covered & !last)
      covered[near] <- mask[at[near] + side * step[axis]]
    }
  }
  at[!covered]
}

# The first and last voxel of the mask along each axis (2 rows, 3 columns), with "margin" voxels more on each
# side as far as the volume goes.
tv_bounds <- function(mask, margin = 0) {
  slices <- colSums(mask, dims = 1) > 0
  dim(slices) <- dim(mask)[-1]
  used <- list(rowSums(mask, dims = 1) > 0, rowSums(slices) > 0, colSums(slices) > 0)
  vapply(1:3, function(axis) {
    range <- range(which(used[[axis]]))
    c(max(1, range[1] - margin), min(dim(mask)[axis], range[2] + margin))
  }, c(0, 0))
}

# The part of a volume within bounds; it stays where it was in the world.
tv_crop <- function(volume, bounds) {
  data <- volume$data
  volume$data <- if (length(dim(data)) > 3) {
    data[span(bounds, 1), span(bounds, 2), span(bounds, 3), , drop = FALSE]
  } else {
    take(data, bounds)
  }
  volume$dim <- bounds[2, ] - bounds[1, ] + 1
  volume$affine[, 4] <- volume$affine %*% c(bounds[1, ] - 1, 1)
  volume
}

# Up to this radius painting balls is faster than measuring distances.
BALL <- 6

# Sets all voxels within balls around some places (from 1, along the array).
paint <- function(mask, places, radius, value) {
  size <- dim(mask)
  step <- c(1, cumprod(size))
  shifts <- -floor(radius):floor(radius)
  # Each place's part of the index along an axis after each shift, kept within the volume: there it is still
  # in reach.
  moved <- lapply(1:3, function(axis) {
    place <- ((places - 1L) %/% step[axis]) %% size[axis]
    lapply(shifts, function(shift) pmin(pmax(place + shift, 0), size[axis] - 1) * step[axis])
  })
  ball <- which(outer(outer(shifts^2, shifts^2, `+`), shifts^2, `+`) <= radius^2, arr.ind = TRUE)
  for (i in seq_len(nrow(ball))) {
    mask[moved[[1]][[ball[i, 1]]] + moved[[2]][[ball[i, 2]]] + moved[[3]][[ball[i, 3]]] + 1] <- value
  }
  mask
}

# The places outside the mask that share a face with it.
beside <- function(mask) {
  size <- dim(mask)
  step <- c(1, cumprod(size))
  at <- tv_surface(mask, edge = FALSE)
  near <- unique(unlist(lapply(1:3, function(axis) {
    place <- ((at - 1L) %/% step[axis]) %% size[axis]
    c(at[place > 0] - step[axis], at[place < size[axis] - 1] + step[axis])
  })))
  near[!mask[near]]
}

span <- function(bounds, axis) bounds[1, axis]:bounds[2, axis]

take <- function(data, bounds) data[span(bounds, 1), span(bounds, 2), span(bounds, 3), drop = FALSE]

put <- function(data, bounds, part) {
  data[span(bounds, 1), span(bounds, 2), span(bounds, 3)] <- part
  data
}

# For each of "count" things the first one that it hangs together with through the pairs "from", "to".
join <- function(count, from, to) {
  root <- seq_len(count)
  repeat {
    from <- root[from]
    to <- root[to]
    apart <- which(from != to)
    if (length(apart) == 0) return(root)
    low <- pmin(from[apart], to[apart])
    high <- pmax(from[apart], to[apart])
    # Of several pairs the last one counts: the one with the lowest partner.
    order <- order(low, decreasing = TRUE, method = "radix")
    from <- high[order]
    to <- low[order]
    root[from] <- to
    repeat {
      further <- root[root]
      if (identical(further, root)) break
      root <- further
    }
  }
}
