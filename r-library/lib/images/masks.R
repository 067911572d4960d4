# Masks and label maps: what touches, what surrounds, what is near. A mask is a logical array x, y, z without
# missing values; radii are in voxels.

# Reads a mask: the same volume with data TRUE where the file holds "label", or anything but 0 when that is 0.
# "labels" are the labels that the file holds.
tv_read_mask <- function(path, label = 0) {
  volume <- tv_read_labels(path)
  volume$data <- if (label == 0) volume$data != 0 else volume$data == label
  volume
}

# Reads a label map: a volume of whole numbers, 0 where there is none. "labels" are those that it holds.
tv_read_labels <- function(path) {
  volume <- tv_read_volume(path)
  data <- volume$data
  if (is.double(data)) {
    data[!is.finite(data)] <- 0
    # Labels stored with a scale come back with small errors.
    volume$data <- round(data)
    if (any(abs(data - volume$data) > 1e-3)) {
      tv_fail(
        "“", basename(path), "” tem valores quebrados, e uma máscara tem números inteiros. Confira se é o ",
        "arquivo certo ou binarize-o na “Calculadora de volumes”."
      )
    }
  }
  volume$labels <- sort(unique(volume$data[volume$data != 0]))
  if (length(volume$labels) > 100 && !tv_are_regions(volume$data)) {
    tv_fail(
      "“", basename(path), "” parece uma imagem, não uma máscara: tem ", length(volume$labels),
      " valores diferentes. Escolha a máscara."
    )
  }
  volume
}

# Whether an array of whole numbers holds regions rather than an image, whose numbers may be whole too. The voxels of a region
# lie together, on one side of the head or on both; those of a grey value lie anywhere. Up to a hundred numbers are regions.
tv_are_regions <- function(labels) {
  inside <- which(labels > 0)
  # Labels stored with a scale come back with small errors.
  label <- round(labels[inside])
  if (length(unique(label)) <= 100) return(TRUE)
  size <- as.vector(rowsum(rep(1, length(label)), label))
  place <- scale(arrayInd(inside, dim(labels)), scale = FALSE)
  # The share of the places' spread, along an axis, that lies between regions: in heads at most 0.3, in atlases mostly 0.9.
  max(colSums(rowsum(place, label)^2 / size) / colSums(place^2), na.rm = TRUE) > 0.4
}

# The names of a label map's labels, by label, from the table beside it, as BIDS keeps them; none when there is
# no such table.
tv_label_names <- function(path) {
  table <- sub("\\.nii(\\.gz)?$", ".tsv", path, ignore.case = TRUE)
  if (table == path || !tv_is_filled(table)) return(character(0))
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
  labels <- integer(length(mask))
  dim(labels) <- dim(mask)
  if (!any(mask)) return(labels)
  runs <- runs_of(mask, connectivity)
  voxels <- rowsum(as.numeric(runs$lengths), runs$part)
  number <- order(order(-voxels))
  labels[sequence(runs$lengths, runs$first)] <- rep(number[runs$part], runs$lengths)
  labels
}

# The mask's runs of voxels along x, which are far fewer than its voxels: the place of the first one (from 1, along the
# array), their number, x, y and z of the first one (from 0), and to which part of the mask they belong.
runs_of <- function(mask, connectivity) {
  size <- dim(mask)
  packed <- pack(mask)
  start <- places(packed$bits & !forwards(packed$bits))
  lengths <- places(packed$bits & !backwards(packed$bits)) - start + 1
  row <- start %/% packed$size[1]
  x <- start %% packed$size[1]
  # Each gets a place on one line, where the runs of neighbouring rows lie a fixed distance apart, with a gap between
  # rows and a row between slices.
  begin <- x + (size[1] + 1) * (row + row %/% size[2])
  end <- begin + lengths - 1

  touching <- function(y, z, reach) {
    away <- (size[1] + 1) * (y + (size[2] + 1) * z)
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
  part <- tv_join(length(start), pairs[, 1], pairs[, 2])
  list(
    first = x + size[1] * row + 1, lengths = lengths, x = x, y = row %% size[2], z = row %/% size[2],
    part = match(part, unique(part))
  )
}

# The mask grown by a ball.
tv_dilate <- function(mask, radius) {
  if (radius < 1 || !any(mask)) return(mask)
  around <- tv_bounds(mask, floor(radius))
  part <- take(mask, around)
  put(mask, around, unpack(grow(pack(part, radius), radius)))
}

# The mask without what lies within a ball's radius of the outside. The end of the volume takes nothing away.
tv_erode <- function(mask, radius) {
  if (radius < 1 || !any(mask)) return(mask)
  around <- tv_bounds(mask, 1)
  outside <- !take(mask, around)
  put(mask, around, !unpack(grow(pack(outside, radius), radius)))
}

# With the gaps filled that are thinner than the ball.
tv_close <- function(mask, radius) {
  if (radius < 1 || !any(mask)) return(mask)
  around <- tv_bounds(mask)
  # With room on all sides, else the gap between the mask and the end of the volume would be filled too.
  grown <- grow(pack(take(mask, around), radius, before = floor(radius)), radius)
  grown$bits <- !grown$bits
  put(mask, around, !unpack(grow(grown, radius)))
}

# The mask with everything that it encloses on all sides.
tv_fill_holes <- function(mask) {
  if (!any(mask) || all(mask)) return(mask)
  size <- dim(mask)
  runs <- runs_of(!mask, 6)
  at_end <- runs$x == 0 | runs$x + runs$lengths == size[1] | runs$y %in% c(0, size[2] - 1) |
    runs$z %in% c(0, size[3] - 1)
  enclosed <- !runs$part %in% runs$part[at_end]
  mask[sequence(runs$lengths[enclosed], runs$first[enclosed])] <- TRUE
  mask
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

# A mask in little room: each column holds a row of voxels along x, eight in a byte. For grow(), room for "radius" lies
# behind each slice, so that what leaves it never arrives in the next one; with "before", as much lies on all sides.
pack <- function(mask, radius = 0, before = 0) {
  size <- dim(mask)
  rows <- c(8 * ceiling((size[1] + 2 * before) / 8), size[2] + before + floor(radius), size[3] + 2 * before)
  inside <- rbind(before + 1, before + size)
  if (any(rows != size)) {
    roomy <- logical(prod(rows))
    dim(roomy) <- rows
    mask <- put(roomy, inside, mask)
  }
  list(bits = matrix(packBits(mask, "raw"), rows[1] / 8), size = rows, inside = inside)
}

unpack <- function(packed) {
  bits <- rawToBits(packed$bits)
  dim(bits) <- packed$size
  take(bits, packed$inside) == as.raw(1)
}

# A packed mask moved by one voxel along x.
forwards <- function(bits) {
  rawShift(bits, 1) | rbind(as.raw(0), rawShift(bits, -7)[-nrow(bits), , drop = FALSE])
}
backwards <- function(bits) {
  rawShift(bits, -1) | rbind(rawShift(bits, 7)[-1, , drop = FALSE], as.raw(0))
}

# Where the voxels of a packed mask are, from 0. Few bytes hold any when the voxels are few.
places <- function(bits) {
  bytes <- which(bits != as.raw(0))
  set <- which(rawToBits(bits[bytes]) == as.raw(1)) - 1
  8 * (bytes[set %/% 8 + 1] - 1) + set %% 8
}

# The packed mask grown by a ball: whole volumes, moved by each of the ball's rows, are laid over one another. In 256³
# that takes a third to a half of the time of painting balls around the surface.
grow <- function(packed, radius) {
  slice <- packed$size[2]
  # The n-th is the mask grown by n - 1 voxels along x.
  longer <- list(packed$bits)
  for (n in seq_len(radius)) {
    longer[[n + 1]] <- longer[[n]] | forwards(longer[[n]]) | backwards(longer[[n]])
  }
  reach <- function(squared) floor(sqrt(squared + 1e-9))
  grown <- packed$bits
  for (z in 0:reach(radius^2)) {
    disc <- longer[[1 + reach(radius^2 - z^2)]]
    for (y in seq_len(reach(radius^2 - z^2))) {
      bits <- longer[[1 + reach(radius^2 - z^2 - y^2)]]
      disc <- disc | move(bits, y) | move(bits, -y)
    }
    grown <- grown | move(disc, z * slice) | move(disc, -z * slice)
  }
  replace(packed, "bits", list(grown))
}

# The columns moved to higher places, or to lower ones; what passes the end is lost.
move <- function(bits, by) {
  kept <- max(0, ncol(bits) - abs(by))
  lost <- raw(length(bits) - kept * nrow(bits))
  moved <- if (by >= 0) c(lost, bits[, seq_len(kept)]) else c(bits[, seq_len(kept) - by], lost)
  dim(moved) <- dim(bits)
  moved
}

span <- function(bounds, axis) bounds[1, axis]:bounds[2, axis]

take <- function(data, bounds) data[span(bounds, 1), span(bounds, 2), span(bounds, 3), drop = FALSE]

put <- function(data, bounds, part) {
  data[span(bounds, 1), span(bounds, 2), span(bounds, 3)] <- part
  data
}

# For each of "count" things the first one that it hangs together with through the pairs "from", "to".
tv_join <- function(count, from, to) {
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
