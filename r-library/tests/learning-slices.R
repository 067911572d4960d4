source("../lib/trevalion.R", encoding = "UTF-8")

# A ramp through the world, on axes that run to the back, to the left and up, with voxels of three sizes.
size <- c(40, 24, 30)
affine <- rbind(c(0, -2, 0, 23), c(-1, 0, 0, 20), c(0, 0, 1.5, -22), c(0, 0, 0, 1))
ramp <- function(affine, size) array(200 + (cbind(arrayInd(seq_len(prod(size)), size) - 1, 1) %*% t(affine))[, 1:3] %*% c(1, 2, 3), size)
volume <- tv_as_volume(ramp(affine, size), affine, "head.nii")
for (plane in c("axial", "coronal", "sagital")) {
  for (count in list(NULL, 4)) {
    slices <- tv_learning_slices(volume, 80, 80, plane, count)
    axis <- c(sagital = 1, coronal = 2, axial = 3)[[plane]]
    expected <- ramp(slices$affine, slices$dim)
    # The first corner lies outside the volume.
    inner <- slices$data > 0.1 & slices$data < 0.9 & slices$data != slices$data[1]
    stopifnot(
      slices$dim[1:2] == 80, slices$spacing[1] == slices$spacing[2], sum(inner) > 1000,
      which(slices$affine[1:3, 3] != 0) == axis, is.null(count) || slices$dim[3] == 4,
      # At the edge of the field of view, half a voxel repeats the last one.
      stats::mad(stats::lm.fit(cbind(1, expected[inner]), slices$data[inner])$residuals) < 1e-3
    )
  }
}
# A scanner's gain and offset change nothing.
louder <- replace(volume, "data", list(7 * volume$data + 100))
stopifnot(all.equal(tv_learning_slices(louder, 48, 48)$data, tv_learning_slices(volume, 48, 48)$data))

# A ball in a head fills the same place in the cube, whatever scanner tilted, shifted and cropped its view.
seen <- lapply(c(0, 0.4), function(tilt) {
  turn <- rbind(c(1, 0, 0), c(0, cos(tilt), -sin(tilt)), c(0, sin(tilt), cos(tilt)))
  size <- if (tilt) c(50, 60, 50) else c(64, 64, 64)
  affine <- rbind(cbind(turn * 4, 50 * tilt - turn %*% (4 * (size - 1) / 2)), c(0, 0, 0, 1))
  place <- (affine %*% t(cbind(arrayInd(seq_len(prod(size)), size) - 1, 1)))[1:3, ] - 50 * tilt
  head <- (colSums(place^2) < 80^2) + (colSums((place - c(10, 40, 30))^2) < 20^2)
  tv_learning_cube(tv_as_volume(array(head, size), affine, "head.nii"), 32, 256)$data
})
stopifnot(stats::cor(as.vector(seen[[1]]), as.vector(seen[[2]])) > 0.99)
