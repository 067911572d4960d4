# Pictures of fibres: in colours that tell their direction in the person, and as lines over a slice.

# Red, green and blue for directions in the world (a row for each): side to side, back to front, upwards.
# "strength", from 0 to 1, is how bright each is.
tv_fibre_colours <- function(directions, strength = 1) abs(directions) * pmin(1, pmax(0, strength))

# Slices coloured by direction. "colours" are the red, green and blue of the voxels inside; the rest stays
# black.
tv_draw_fibre_colours <- function(diffusion, colours, plane = "axial", n = 12, places = NULL) {
  # A palette of 16 shades each, with the pure colours first for the legend.
  shades <- as.matrix(expand.grid(0:15, 0:15, 0:15)) / 15
  palette <- c("#ff0000", "#00ff00", "#0000ff", grDevices::rgb(shades))
  shade <- round(pmin(colours, 1) * 15)
  volume <- diffusion$volume
  volume$data <- tv_diffusion_map(diffusion, rowSums(colours))
  tv_draw_slices(
    volume, plane, n, overlay = tv_diffusion_map(diffusion, 4 + shade[, 1] + 16 * shade[, 2] + 256 * shade[, 3]),
    colours = palette, legend = c("de lado a lado", "de trás para a frente", "de baixo para cima"),
    window = c(0, 1), places = places, opacity = 1
  )
}

# The fibres of each voxel of one axial slice as short lines over a map of the voxels inside. "directions" holds
# (voxel, world axis, fibre), "lengths" (voxel, fibre) from 0 for none to 1.
tv_draw_fibres <- function(diffusion, directions, lengths, background, place = fullest_slice(diffusion, lengths)) {
  volume <- diffusion$volume
  volume$data <- tv_diffusion_map(diffusion, background)
  tv_draw_slices(volume, places = place, window = c(0, 1.5 * max(background)))
  world <- t(arrayInd(diffusion$inside, volume$dim) - 1)
  world <- t((volume$affine %*% rbind(world, 1))[1:3, ])
  half <- min(volume$spacing) * 0.45
  here <- abs(tv_on_slice(volume, place, world)[, 3]) < 0.5
  for (k in seq_len(ncol(lengths))) {
    some <- here & lengths[, k] > 0
    along <- matrix(directions[some, , k], ncol = 3)
    reach <- along * lengths[some, k] * half
    from <- tv_on_slice(volume, place, world[some, , drop = FALSE] - reach)
    to <- tv_on_slice(volume, place, world[some, , drop = FALSE] + reach)
    graphics::segments(from[, 1], from[, 2], to[, 1], to[, 2], lwd = 2, col = grDevices::rgb(bright(abs(along))))
  }
}

# Streamlines over one axial slice of a map of the voxels inside: the parts that run within a voxel of it.
tv_draw_lines <- function(diffusion, lines, background) {
  volume <- diffusion$volume
  volume$data <- tv_diffusion_map(diffusion, background)
  # The slice that most points lie in.
  turned <- tv_to_ras(volume)
  slice <- round((solve(turned$affine) %*% rbind(t(lines$points), 1))[3, ]) + 1
  place <- which.max(tabulate(slice, turned$dim[3]))
  tv_draw_slices(volume, places = place, window = c(0, 1.5 * max(background)))
  pieces <- pieces_of(lines)
  from <- tv_on_slice(volume, place, pieces$from)
  to <- tv_on_slice(volume, place, pieces$to)
  near <- abs(from[, 3]) < 1
  colours <- grDevices::rgb(bright(pieces$along[near, , drop = FALSE]))
  graphics::segments(from[near, 1], from[near, 2], to[near, 1], to[near, 2], col = colours)
}

# Streamlines seen from three sides.
tv_draw_lines_around <- function(lines) {
  pieces <- pieces_of(lines)
  colours <- grDevices::rgb(pieces$along / apply(pieces$along, 1, max) * 0.85)
  before <- graphics::par(mfrow = c(1, 3), mar = c(1, 1, 2, 1))
  on.exit(graphics::par(before))
  for (view in c("de cima", "de trás", "da direita")) {
    axes <- tv_frame_body(view, lines$points)
    from <- pieces$from[, axes, drop = FALSE]
    to <- pieces$to[, axes, drop = FALSE]
    graphics::segments(from[, 1], from[, 2], to[, 1], to[, 2], col = colours, lwd = 0.7)
  }
}

# The steps of streamlines, with how far each goes along the axes of the world.
pieces_of <- function(lines) {
  last <- cumsum(lines$counts)
  from <- lines$points[-last, , drop = FALSE]
  to <- lines$points[-(c(0, last[-length(last)]) + 1), , drop = FALSE]
  list(from = from, to = to, along = abs(to - from) / sqrt(rowSums((to - from)^2)))
}

# The axial slice, counted as tv_draw_slices() does, with the most voxels that hold several fibres.
fullest_slice <- function(diffusion, lengths) {
  volume <- diffusion$volume
  fibres <- rowSums(lengths > 0)
  volume$data <- tv_diffusion_map(diffusion, fibres + 10 * (fibres > 1))
  which.max(colSums(tv_to_ras(volume)$data, dims = 2))
}

# Blue lines are hard to see on dark ground.
bright <- function(colours) 0.25 + 0.75 * colours / apply(colours, 1, max)
