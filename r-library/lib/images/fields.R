# Fields of displacement, which lead from one anatomy to another: at each voxel of a grid three numbers, in mm
# of the world, say how far away the same place lies in the other. A field is a volume whose data are an array
# x, y, z, 3. Beside them what they are made with: smoothing, and values between voxels.

# A volume, a series or a field smoothed with a Gaussian. "fwhm" is its full width at half maximum in mm, one
# number or one for each axis of the volume; 0 leaves an axis as it is. What is even stays even up to the
# volume's end. Voxels without a number (NaN) stay so and take no part in their neighbours' means: so a volume
# that is NaN outside a mask is smoothed within it.
tv_smooth <- function(volume, fwhm) {
  widths <- rep_len(fwhm, 3) / volume$spacing / sqrt(8 * log(2))
  data <- volume$data
  known <- if (is.double(data) || anyNA(data)) is.finite(data) else TRUE
  if (all(known)) {
    volume$data <- tv_smooth_voxels(data, widths)
    return(volume)
  }
  data[!known] <- 0
  size <- dim(data)
  data <- tv_smooth_voxels(data, widths) / tv_smooth_voxels(array(as.numeric(known), size), widths)
  data[!known] <- NaN
  volume$data <- data
  volume
}

# The same for an array alone, of three or four dimensions: "widths" are the Gaussian's standard deviations in
# voxels, one for each axis. For loops that smooth often.
tv_smooth_voxels <- function(data, widths) {
  size <- dim(data)
  weights <- Map(gaussian, size[1:3], widths)
  count <- prod(size[1:3])
  volumes <- lapply(seq_len(length(data) / count), function(i) {
    one <- if (length(data) == count) data else data[(i - 1) * count + seq_len(count)]
    # Three times: smooth along the first axis, and make the next one the first.
    for (weight in weights) one <- turned_product(one, weight)
    one
  })
  array(unlist(volumes), size)
}

# The values of an array x, y, z at places between its voxels, which count from zero. Places outside take the
# value of the nearest end. Of an array with a fourth dimension, a column for each of its volumes. Methods:
# trilinear; vizinho, the nearest voxel.
tv_between <- function(data, x, y, z, method = "trilinear") {
  size <- dim(data)
  # A single slice stands for itself on both sides.
  step <- as.integer(ifelse(size[1:3] > 1, cumprod(c(1, size[1:2])), 0))
  volumes <- if (length(size) > 3) prod(size[-(1:3)]) else 1
  start <- (seq_len(volumes) - 1) * prod(size[1:3])
  if (method == "vizinho") {
    # Halfway between two voxels rounding errors must not choose: the upper one is taken.
    index <- function(at, n) as.integer(pmax.int(pmin.int(at + 0.500001, n - 0.5), 0))
    at <- index(x, size[1]) * step[1] + index(y, size[2]) * step[2] + index(z, size[3]) * step[3] + 1L
    return(if (volumes == 1) data[at] else matrix(data[outer(at, start, `+`)], length(at)))
  }
  x <- pmax.int(pmin.int(x, size[1] - 1 - 1e-9), 0)
  y <- pmax.int(pmin.int(y, size[2] - 1 - 1e-9), 0)
  z <- pmax.int(pmin.int(z, size[3] - 1 - 1e-9), 0)
  column <- as.integer(x)
  row <- as.integer(y)
  slice <- as.integer(z)
  x <- x - column
  y <- y - row
  z <- z - slice
  corner <- column * step[1] + row * step[2] + slice * step[3] + 1L
  plane <- function(at) {
    near <- data[at]
    near <- near + x * (data[at + step[1]] - near)
    at <- at + step[2]
    far <- data[at]
    far <- far + x * (data[at + step[1]] - far)
    near + y * (far - near)
  }
  one <- function(start) {
    if (start > 0) corner <- corner + start
    low <- plane(corner)
    low + z * (plane(corner + step[3]) - low)
  }
  if (volumes == 1) one(0) else matrix(vapply(start, one, as.numeric(x)), length(x))
}

# What "work" makes of an array by mixing neighbours, also where some hold no number, as beside a brain that was cut out: there
# the others' mix counts as long as they have half of the weight. "work" is given the array and what stands for places outside.
# The method vizinho mixes nothing.
tv_mix <- function(data, fill, method, work) {
  if (method == "vizinho" || !is.double(data) || all(is.finite(range(data)))) return(work(data, fill))
  known <- is.finite(data)
  share <- work(known + 0, -1)
  mixed <- work(replace(data, !known, 0), 0) / share
  mixed[share < 0.5 - 1e-9] <- NaN
  mixed[share < 0] <- fill
  mixed
}

# The values of a volume at places of the world (a matrix with a row x, y, z in mm for each), with a column for
# each volume of a series. What lies outside the volume's field of view becomes "fill".
tv_values_at <- function(volume, places, method = "trilinear", fill = NA) {
  voxels <- moved(solve(volume$affine), places)
  values <- tv_between(volume$data, voxels[, 1], voxels[, 2], voxels[, 3], method)
  last <- rep(volume$dim - 0.5, each = nrow(voxels))
  outside <- rowSums(voxels < -0.5 | voxels > last) > 0
  if (is.matrix(values)) values[outside, ] <- fill else values[outside] <- fill
  values
}

# Reads a field as the registration to a common space writes it.
tv_read_field <- function(path) {
  path <- gsub("^\"|\"$", "", path)
  field <- tv_read_nifti(path)
  if (field$volumes != 3 || field$header$dim[1] != 4) {
    tv_fail(
      "“", basename(path), "” não é um campo de deformação deste aplicativo: precisa ter quatro dimensões e ",
      "três componentes por voxel. Escolha o campo-direto.nii.gz ou o campo-inverso.nii.gz do registro."
    )
  }
  if (!all(is.finite(field$data))) {
    tv_fail("“", basename(path), "” tem voxels sem número. Refaça o registro que o gravou.")
  }
  field
}

# A volume brought onto the grid of another ("like") through a field, in one interpolation: a place of that grid
# goes through the matrix "before", is displaced by the field, goes through the matrix "after", and there the
# volume is read. Methods and "fill" as in tv_resample(). Beyond its grid the field goes on as at its end.
tv_warp <- function(volume, like, field, before = diag(4), after = diag(4), method = "trilinear", fill = 0,
                    told = function(share) NULL) {
  data <- tv_mix(volume$data, fill, method, function(data, fill) {
    warped(replace(volume, "data", list(data)), like, field, before, after, method, fill, told)
  })
  volume[c("affine", "spacing", "dim", "header")] <- like[c("affine", "spacing", "dim", "header")]
  volume$data <- data
  volume
}

warped <- function(volume, like, field, before, after, method, fill, told) {
  volumes <- length(volume$data) / prod(volume$dim)
  if (method == "vizinho" && is.integer(volume$data) && fill == trunc(fill)) fill <- as.integer(fill)
  result <- array(fill, c(prod(like$dim[1:2]), like$dim[3], volumes))
  for (slice in seq_len(like$dim[3])) {
    places <- moved(before, places_of(like, slice))
    places <- moved(after, places + displacement(field, places))
    result[, slice, ] <- tv_values_at(volume, places, method, fill)
    told(slice / like$dim[3])
  }
  dim(result) <- c(like$dim, if (volumes > 1) volumes)
  result
}

# A field brought onto the grid of another volume. Beyond its own grid it goes on as at its end.
tv_field_on <- function(field, like) {
  data <- array(0, c(prod(like$dim[1:2]), like$dim[3], 3))
  for (slice in seq_len(like$dim[3])) data[, slice, ] <- displacement(field, places_of(like, slice))
  field[c("affine", "spacing", "dim", "header")] <- like[c("affine", "spacing", "dim", "header")]
  field$data <- array(data, c(like$dim, 3))
  field
}

# Two fields as one: what "first" leads to is displaced by "second". The result lies on the first one's grid.
tv_compose_fields <- function(first, second) {
  size <- dim(first$data)
  for (slice in seq_len(size[3])) {
    here <- first$data[, , slice, ]
    dim(here) <- c(size[1] * size[2], 3)
    first$data[, , slice, ] <- here + displacement(second, places_of(first, slice) + here)
  }
  first
}

# The field that leads back, on the same grid: each place is sought until the field leads from it to the voxel
# within "tolerance" (mm). Where a field folds there is no way back, and the nearest one found stays.
tv_invert_field <- function(field, tolerance = min(field$spacing) / 200) {
  count <- prod(field$dim)
  places <- do.call(rbind, lapply(seq_len(field$dim[3]), function(slice) places_of(field, slice)))
  back <- -matrix(field$data, count)
  open <- seq_len(count)
  rate <- rep(1, count)
  last <- rep(Inf, count)
  for (round in 1:60) {
    here <- back[open, , drop = FALSE]
    missed <- here + displacement(field, places[open, , drop = FALSE] + here)
    far <- sqrt(rowSums(missed^2))
    # Where the field stretches much, whole steps would swing ever wider.
    worse <- far > 0.9 * last[open]
    rate[open[worse]] <- pmax(rate[open[worse]] / 2, 1 / 16)
    last[open] <- far
    back[open, ] <- here - rate[open] * missed
    open <- open[far > tolerance]
    if (length(open) == 0) break
  }
  field$data <- array(back, c(field$dim, 3))
  field
}

# How many times larger the surroundings of each voxel are where the field leads to (the Jacobian determinant):
# above 1 they grow, below 1 they shrink, and from 0 down the field folds. An array x, y, z.
tv_jacobian <- function(field) {
  to_voxels <- solve(field$affine[1:3, 1:3])
  slopes <- lapply(1:3, function(component) {
    one <- array(field$data[, , , component], field$dim)
    along <- tv_slopes(one)
    lapply(1:3, function(axis) {
      along[[1]] * to_voxels[1, axis] + along[[2]] * to_voxels[2, axis] + along[[3]] * to_voxels[3, axis] +
        (axis == component)
    })
  })
  x <- slopes[[1]]
  y <- slopes[[2]]
  z <- slopes[[3]]
  x[[1]] * (y[[2]] * z[[3]] - y[[3]] * z[[2]]) - x[[2]] * (y[[1]] * z[[3]] - y[[3]] * z[[1]]) +
    x[[3]] * (y[[1]] * z[[2]] - y[[2]] * z[[1]])
}

# How an array x, y, z rises from voxel to voxel along each of its axes, as a list of three arrays.
tv_slopes <- function(data) {
  size <- dim(data)
  lapply(1:3, function(axis) {
    after <- pmin(seq_len(size[axis]) + 1, size[axis])
    before <- pmax(seq_len(size[axis]) - 1, 1)
    rise <- switch(axis,
      data[after, , , drop = FALSE] - data[before, , , drop = FALSE],
      data[, after, , drop = FALSE] - data[, before, , drop = FALSE],
      data[, , after, drop = FALSE] - data[, , before, drop = FALSE]
    )
    rise / rep(pmax(after - before, 1), each = prod(size[seq_len(axis - 1)]))
  })
}

# --- Steps ---

# What each of n voxels in a row receives from each other one, a column for each.
gaussian <- function(n, width) {
  if (width <= 0 || n == 1) return(diag(n))
  weights <- exp(-0.5 * (outer(seq_len(n), seq_len(n), "-") / width)^2)
  weights[weights < 1e-6] <- 0
  t(weights / rowSums(weights))
}

# The product of weights and the data's first axis, which becomes the last. In pieces so small that a fast BLAS
# doesn't divide them among threads: waiting for each other, eight took twenty times as long as one.
turned_product <- function(data, weights) {
  n <- nrow(weights)
  dim(data) <- c(n, length(data) / n)
  result <- matrix(0, ncol(data), n)
  by <- max(1, 2^18 %/% n^2)
  for (from in seq(1, ncol(data), by)) {
    some <- from:min(ncol(data), from + by - 1)
    result[some, ] <- crossprod(data[, some, drop = FALSE], weights)
  }
  result
}

# The world's places of a grid's slice, a row x, y, z for each voxel.
places_of <- function(grid, slice) {
  moved(grid$affine, cbind(
    rep(seq_len(grid$dim[1]) - 1, grid$dim[2]), rep(seq_len(grid$dim[2]) - 1, each = grid$dim[1]), slice - 1
  ))
}

moved <- function(matrix, places) {
  x <- places[, 1]
  y <- places[, 2]
  z <- places[, 3]
  row <- function(m) m[1] * x + m[2] * y + m[3] * z + m[4]
  cbind(row(matrix[1, ]), row(matrix[2, ]), row(matrix[3, ]))
}

# What a field says at places of the world, a row for each; outside its grid, as at the nearest end.
displacement <- function(field, places) {
  voxels <- moved(solve(field$affine), places)
  tv_between(field$data, voxels[, 1], voxels[, 2], voxels[, 3])
}
