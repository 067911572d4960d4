source("support/run.R")

example <- tv_read_nifti(existing("difusao.nii.gz"))
example_table <- tv_read_gradients(example)

# The example on another grid: its voxel axes in another order, some backwards. Nothing moves in the world.
on_grid <- function(order, backwards) {
  turn <- diag(4)[, c(order, 4)]
  data <- aperm(example$data, c(order, 4))
  affine <- example$affine %*% turn
  for (axis in backwards) {
    last <- dim(data)[axis] - 1
    index <- rep(list(TRUE), 4)
    index[[axis]] <- last:0 + 1
    data <- do.call(`[`, c(list(data), index))
    flip <- diag(4)
    flip[axis, c(axis, 4)] <- c(-1, last)
    affine <- affine %*% flip
  }
  path <- tempfile(fileext = ".nii")
  tv_write_nifti(data, path, affine = affine)
  world <- example_table$directions %*% t(tv_axes(example$affine))
  tv_write_gradients(example_table$b, world %*% tv_axes(affine), sub(".nii", "", path, fixed = TRUE), affine)
  path
}
positive <- on_grid(1:3, 1)
grids <- c(existing("difusao.nii.gz"), positive, on_grid(c(3, 1, 2), c(2, 3)))
stopifnot(identical(
  vapply(grids, function(path) det(tv_read_nifti(path, data = FALSE)$affine) > 0, NA, USE.NAMES = FALSE),
  c(FALSE, TRUE, FALSE)
))

# MRtrix fits the same tensors, and its directions in the world are the same.
mrtrix <- function(program, ...) {
  arguments <- c(shQuote(c(...)), "-quiet", "-nthreads", "1")
  if (system2(program, arguments) != 0) stop(program, " failed")
}
for (path in grids) {
  results <- run_card("dwi-metricas-dti", path)
  fa <- tv_read_nifti(Filter(function(a) a$title == "FA", results$artifacts)[[1]]$path)
  stem <- sub("\\.nii(\\.gz)?$", "", path)
  judge <- tempfile(c("tensor-", "fa-", "direction-"), fileext = ".nii")
  mrtrix("dwi2tensor", path, judge[1], "-fslgrad", paste0(stem, ".bvec"), paste0(stem, ".bval"), "-ols", "-iter", "0")
  mrtrix("tensor2metric", judge[1], "-fa", judge[2], "-vector", judge[3], "-modulate", "none")
  volume <- tv_read_nifti(path)
  signals <- matrix(volume$data, ncol = volume$volumes)
  # Signals of zero have no logarithm, and MRtrix raises them to another floor.
  inside <- which(fa$data > 0.3 & rowSums(signals <= 0) == 0)
  stopifnot(length(inside) > 500, abs(fa$data - tv_read_nifti(judge[2])$data)[inside] < 1e-4)

  table <- tv_read_gradients(volume)
  found <- tv_tensor_measures(tv_fit_tensor(signals[inside, ], table$b, table$directions)$tensor)$direction
  expected <- matrix(tv_read_nifti(judge[3])$data, ncol = 3)[inside, ]
  stopifnot(abs(rowSums(tcrossprod(found, tv_axes(volume$affine)) * expected)) > cos(0.1 * pi / 180))
}
