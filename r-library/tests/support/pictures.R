# For the cards of networks that find lesions in a head.

# Pictures of 64 mm for networks that call lesion whatever is brighter than the mean, which is half of the voxels: on a grid of
# 1 mm with turned axes, on one of 2 mm, and on an oblique one with unequal voxels. "drawn" makes them of a smooth function that
# is 0 at the border.
pictures <- function(drawn = function(values) values + sign(values) / 2) {
  turn <- function(angle) rbind(c(cos(angle), -sin(angle), 0), c(sin(angle), cos(angle), 0), c(0, 0, 1))
  grids <- list(
    list(size = c(64, 64, 64), axes = rbind(c(0, -1, 0), c(0, 0, 1), c(-1, 0, 0))),
    list(size = c(32, 32, 32), axes = diag(c(-2, 2, 2))),
    list(size = c(80, 58, 21), axes = turn(0.2) %*% diag(c(0.8, -1.1, 3)))
  )
  lapply(grids, function(grid) {
    from_middle <- t(arrayInd(seq_len(prod(grid$size)), grid$size)) - (grid$size + 1) / 2
    world <- grid$axes %*% from_middle
    values <- array(sin(world[1, ] / 14 + 0.4) + 0.8 * sin(world[2, ] / 11 - 1) + world[3, ] / 40, grid$size)
    values <- values - stats::median(values)
    affine <- rbind(cbind(grid$axes, c(5, -9, 20) - grid$axes %*% ((grid$size - 1) / 2)), c(0, 0, 0, 1))
    path <- tv_write_nifti(500 + 100 * drawn(values), tempfile("figura-", fileext = ".nii.gz"), affine = affine)
    list(path = path, lesion = values > 0)
  })
}

# Some slices from the middle of a head of examples/: as telling as all of it, and sooner done.
slab_of <- function(file) {
  volume <- tv_read_volume(file.path("../../examples", file))
  middle <- round(volume$dim[3] / 2)
  slab <- tv_crop(volume, rbind(c(1, 1, middle - 5), c(volume$dim[1:2], middle + 5)))
  tv_write_nifti(slab$data, tempfile("corte-", fileext = ".nii.gz"), affine = slab$affine)
}

# Stops unless a head that a card prepared is what prepared_head.py makes of the same image, but for values between two bins.
expect_prepared <- function(head, file, kind) {
  data <- array(head$data, dim(head$data)[1:3])
  path <- tv_write_nifti(data, tempfile(fileext = ".nii"), affine = head$affine, type = "float64")
  stopifnot(as.numeric(ask_python("prepared_head.py", file, path, kind)) < 1e-3)
}
