# Volumes as small networks learn from them: slices resized to squares, or cubes, in the volume's own scale, since else a
# network would learn to tell the scanners apart.

AXES <- list(sagital = c(2, 3, 1), coronal = c(1, 3, 2), axial = c(1, 2, 3))

# A volume's slices as squares of "size" pixels that are "side" mm wide, with the tissue in their middle: so heads keep their
# size, whatever was in view. 0 is the background and 1 the brightest tissue. Gives a volume whose last axis counts the slices:
# all of them or, with "count", at most so many around the centre of mass.
tv_learning_slices <- function(volume, size, side, plane = "axial", count = NULL) {
  through <- which.max(abs(volume$affine[AXES[[plane]][3], 1:3]) / volume$spacing)
  pixel <- side / size
  volume <- in_own_scale(volume, replace(pixel / volume$spacing, through, 1))
  slices <- towards(plane, volume)
  if (!is.null(count)) slices <- central(slices, count)
  grid <- tv_grid(slices, c(pixel, pixel, slices$spacing[3]), c(size, size, slices$dim[3]))
  aside <- (middle_of_tissue(slices) - (slices$dim - 1) / 2)[1:2]
  grid$affine[1:3, 4] <- grid$affine[1:3, 4] + slices$affine[1:3, 1:2] %*% aside
  tv_resample(slices, grid, fill = volume$around)
}

# The same for a cube of "size" voxels that is "side" mm wide. It stands upright in the world, however the slices were tilted.
tv_learning_cube <- function(volume, size, side) {
  spacing <- side / size
  volume <- in_own_scale(volume, spacing / volume$spacing)
  first <- (volume$affine %*% c(middle_of_tissue(volume), 1))[1:3] - spacing * (size - 1) / 2
  cube <- list(affine = rbind(cbind(diag(spacing, 3), first), c(0, 0, 0, 1)), spacing = rep(spacing, 3), dim = rep(size, 3))
  tv_resample(volume, cube, fill = volume$around)
}

# How wide squares or cubes must be, in mm, for all of each volume.
tv_learning_side <- function(files) {
  max(vapply(files, function(file) {
    header <- tv_read_nifti(file, data = FALSE)
    max(header$dim * header$spacing)
  }, 0))
}

# Puts what a network sees of each volume into a file of 32-bit numbers, one after the other, and gives how many slices each has
# there. "prepare" is the name of the function that makes it, tv_learning_slices or tv_learning_cube, and its arguments
# follow. It takes the first 20% of the run's progress.
tv_write_learned <- function(files, path, prepare, ...) {
  voxels <- vapply(files, function(file) with(tv_read_nifti(file, data = FALSE), prod(dim) * volumes), 0)
  # Each process holds some copies of a whole volume, and a few small volumes are read sooner than it has started.
  most <- if (sum(voxels) < 3e7) 1 else max(1, 4e9 %/% (60 * max(voxels)))
  before <- options(mc.cores = min(getOption("mc.cores", most), most))
  on.exit(options(before))
  parts <- lapply(seq_along(files), function(i) list(file = files[i], to = paste0(path, "-", i)))
  on.exit(unlink(paste0(path, "-", seq_along(files))), add = TRUE)
  tv_progress(0, "Lendo os volumes")
  found <- tv_parallel(parts, write_one, prepare, list(...), told = function(share) tv_progress(20 * share, "Lendo os volumes"))
  for (warning in setdiff(unlist(lapply(found, `[[`, "warnings")), tv_warnings())) tv_warn(warning)
  tv_write_file(path, function(put) {
    for (part in parts) put(readBin(part$to, "raw", file.size(part$to)))
  })
  vapply(found, `[[`, 0, "count")
}

write_one <- function(part, prepare, given) {
  one <- do.call(prepare, c(list(tv_read_volume(part$file)), given))
  tv_write_file(part$to, function(put) put(as.vector(one$data), 4))
  list(count = one$dim[3], warnings = tv_warnings())
}

# With so many voxels of each axis as one, where they are more than one.
in_own_scale <- function(volume, voxels) {
  # Maps often have no number around the head.
  known <- is.finite(volume$data)
  if (any(known) && !all(known)) volume$data[!known] <- max(0, min(volume$data[known]))
  window <- tv_usual_window(tv_finite(volume))
  volume <- tv_coarser(volume, pmax(1, floor(voxels + 0.01)))
  volume$data <- (volume$data - window[1]) / diff(window)
  # What lies around the volume looks like its faces: a network would notice an edge.
  ends <- lapply(volume$dim, function(count) unique(c(1, count)))
  volume$around <- stats::median(c(volume$data[ends[[1]], , ], volume$data[, ends[[2]], ], volume$data[, , ends[[3]]]))
  volume
}

# Where the tissue has its middle, in voxels from 0.
middle_of_tissue <- function(volume) {
  weight <- array(pmin(1, pmax(0, volume$data - 0.1)), volume$dim)
  if (!any(weight > 0)) return((volume$dim - 1) / 2)
  vapply(1:3, function(axis) {
    along <- rowSums(aperm(weight, c(axis, setdiff(1:3, axis))))
    sum((seq_along(along) - 1) * along) / sum(along)
  }, 0)
}

# The volume with its slices along the last axis.
towards <- function(plane, volume) {
  turned <- tv_to_ras(volume)
  axes <- AXES[[plane]]
  turned$data <- aperm(turned$data, axes)
  turned$affine <- turned$affine[, c(axes, 4)]
  turned$dim <- turned$dim[axes]
  turned$spacing <- turned$spacing[axes]
  turned
}

# Slices spread evenly over the middle third of the tissue, or next to each other where that has fewer.
central <- function(slices, count) {
  tissue <- colSums(slices$data > 0.1, dims = 2)
  if (!any(tissue > 0)) tissue[] <- 1
  last <- slices$dim[3]
  count <- min(count, last)
  extent <- diff(findInterval(c(0.01, 0.99), cumsum(tissue) / sum(tissue)))
  step <- max(1, min(extent %/% (3 * count), last %/% count))
  middle <- sum(seq_len(last) * tissue) / sum(tissue)
  first <- round(middle - step * (count - 1) / 2)
  chosen <- max(1, min(first, last - step * (count - 1))) + step * (seq_len(count) - 1)
  slices$data <- slices$data[, , chosen, drop = FALSE]
  slices$affine <- slices$affine %*% rbind(c(1, 0, 0, 0), c(0, 1, 0, 0), c(0, 0, step, chosen[1] - 1), c(0, 0, 0, 1))
  slices$spacing[3] <- slices$spacing[3] * step
  slices$dim[3] <- count
  slices
}
