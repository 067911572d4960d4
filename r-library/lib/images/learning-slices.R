# Volumes as small networks learn from them: slices resized to squares, in the volume's own scale, since else a network
# would learn to tell the scanners apart.

AXES <- list(sagital = c(2, 3, 1), coronal = c(1, 3, 2), axial = c(1, 2, 3))

# A volume's slices as squares of "size" pixels that cover the whole field of view without distorting it. 0 is the
# background and 1 the brightest tissue. Gives a volume whose last axis counts the slices: all of them or, with "count", at
# most so many around the centre of mass.
tv_learning_slices <- function(volume, size, plane = "axial", count = NULL) {
  values <- tv_finite(volume)
  volume$data[!is.finite(volume$data)] <- min(values)
  window <- tv_usual_window(values)
  volume$data <- (volume$data - window[1]) / diff(window)
  slices <- towards(plane, volume)
  if (!is.null(count)) slices <- central(slices, count)
  pixel <- max((slices$dim * slices$spacing)[1:2]) / size
  tv_resample(slices, tv_grid(slices, c(pixel, pixel, slices$spacing[3]), c(size, size, slices$dim[3])), method = "media")
}

# A mask on such squares: which share of each pixel it covers.
tv_learning_marks <- function(mask, squares) {
  mask$data <- mask$data + 0
  tv_resample(mask, squares, method = "media")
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
