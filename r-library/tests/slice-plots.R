source("../lib/trevalion.R", encoding = "UTF-8")
source("support/python.R")

# A spot at the person's left, in front, however the volume is stored: the picture shows it left and above, where
# tv_on_slice() says.
spot <- c(-30, 20, 12)
tilt <- function(degrees) {
  angle <- degrees * pi / 180
  rbind(c(1, 0, 0), c(0, cos(angle), -sin(angle)), c(0, sin(angle), cos(angle)))
}
grids <- list(diag(c(2, 2, 4)), diag(c(-2, -2, 4)), rbind(c(0, 0, -4), c(-2, 0, 0), c(0, 2, 0)), tilt(20) %*% diag(c(2, 2, 4)))
volume_on <- function(axes, centre = spot, radius = 6) {
  size <- pmax(40, round(160 / sqrt(colSums(axes^2))))
  affine <- rbind(cbind(axes, -axes %*% ((size - 1) / 2)), c(0, 0, 0, 1))
  world <- affine %*% rbind(t(arrayInd(seq_len(prod(size)), size) - 1), 1)
  data <- array((colSums((world[1:3, ] - centre)^2) <= radius^2) + 0, size)
  list(data = data, affine = affine, spacing = tv_spacing(affine), dim = size)
}
for (axes in grids) {
  volume <- volume_on(axes)
  place <- which.max(colSums(tv_to_ras(volume)$data, dims = 2))
  path <- tempfile(fileext = ".png")
  grDevices::png(path, 800, 800, type = "cairo")
  # Letters and captions are white, too.
  tv_draw_slices(volume, places = place, overlay = volume$data, colours = "#ff0000", opacity = 1)
  at <- tv_on_slice(volume, place, rbind(spot))
  expected <- c(graphics::grconvertX(at[1], to = "ndc"), 1 - graphics::grconvertY(at[2], to = "ndc"))
  invisible(grDevices::dev.off())
  found <- as.numeric(strsplit(ask_python("slice-plots.py", path), " ")[[1]])
  stopifnot(found < 0.5, abs(found - expected) < 0.02, abs(at[3]) < 2)
}

# What a slice shows lies at its caption's height, or between the caption's ends.
captions <- vapply(list(grids[[1]], tilt(0.3) %*% diag(c(2, 2, 4)), tilt(20) %*% diag(c(2, 2, 4)), diag(c(2, 2, 0.25))), function(axes) {
  volume <- volume_on(axes)
  environment(tv_draw_slices)$slice_caption(volume, 3, volume$dim[3] / 2 + 1)
}, "")
stopifnot(captions == c("z = 2 mm", "z = 2 mm", "z de \u221225 a 29 mm", "z = 0,1 mm"))

# Slices that are shifted against each other: the distance between two spots is that of the world.
sheared <- rbind(c(1, 0, 0), c(0, 1, 0.8), c(0, 0, 1.6))
for (gap in c(4, 40)) {
  balls <- lapply(c(0, gap), function(z) volume_on(sheared, c(0, 0, z), 3))
  distances <- tv_surface_distances(balls[[1]]$data > 0, balls[[2]]$data > 0, balls[[1]]$affine)
  world <- lapply(balls, function(ball) {
    tv_move_points(arrayInd(tv_surface(ball$data > 0), ball$dim) - 1, ball$affine)
  })
  first <- seq_len(nrow(world[[1]]))
  apart <- as.matrix(stats::dist(do.call(rbind, world)))[first, -first]
  stopifnot(all.equal(distances[[1]], unname(apply(apart, 1, min))))
}
