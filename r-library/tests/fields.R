source("support/run.R")

# A turned grid of uneven voxels, and a field on it from a function of the world.
turn <- qr.Q(qr(matrix(c(4, 1, -1, 0.5, 5, 1, 1, -0.3, 6), 3)))
grid <- list(dim = c(30, 26, 20), spacing = c(2, 2.5, 3))
grid$affine <- rbind(cbind(turn %*% diag(grid$spacing), c(-20, 15, 8)), c(0, 0, 0, 1))
places <- t(grid$affine %*% rbind(t(as.matrix(expand.grid(lapply(grid$dim, seq_len)))) - 1, 1))[, 1:3]
centre <- colMeans(places)
field_of <- function(f) replace(grid, "data", list(array(f(sweep(places, 2, centre)), c(grid$dim, 3))))

# A point becomes a bell of the width asked for, in mm along each axis, and loses nothing.
point <- replace(grid, "data", list(replace(array(0, grid$dim), cbind(15, 13, 10), 1)))
bell <- tv_smooth(point, c(8, 10, 12))$data
index <- arrayInd(seq_along(bell), dim(bell))
for (axis in 1:3) {
  spread <- sqrt(sum(bell * ((index[, axis] - c(15, 13, 10)[axis]) * grid$spacing[axis])^2))
  expect_near(spread * sqrt(8 * log(2)), c(8, 10, 12)[axis], 1e-3)
}
expect_near(sum(bell), 1, 1e-3)
# Within a mask only what lies within it counts, and even values stay even up to the end.
half <- array(rep(c(7, NaN), each = 15), grid$dim)
smoothed <- tv_smooth(replace(grid, "data", list(half)), 12)$data
stopifnot(identical(is.nan(smoothed), is.nan(half)))
expect_near(range(smoothed, na.rm = TRUE), c(7, 7))

# A field that stretches, shears and shrinks by known factors everywhere.
linear <- matrix(c(0.3, 0.1, 0, -0.1, -0.2, 0.05, 0, 0.1, 1.4), 3)
determinants <- tv_jacobian(field_of(function(x) x %*% t(linear)))
expect_near(range(determinants), rep(det(diag(3) + linear), 2))

# The way back: both ways together move nothing, except near the end, where the field is not known.
bend <- function(x) cbind(6 * sin(x[, 2] / 9), 5 * cos(x[, 3] / 8), 4 * sin(x[, 1] / 7 + 1))
field <- field_of(bend)
round_trip <- tv_compose_fields(tv_invert_field(field), field)$data
stopifnot(max(abs(round_trip[5:26, 5:22, 5:16, ])) < 0.02)
