# Maps of the head from above, nose up.

# One map in the current panel: the values of electrodes, whose "places" tv_head() gives, in colours from -limit (amber)
# over 0 (white) to limit (blue). Between electrodes the colours follow spherical splines. "marks" are drawn larger.
tv_draw_head <- function(places, values, title = "", limit = max(abs(values), na.rm = TRUE), marks = FALSE) {
  known <- !is.na(places[, 1]) & !is.na(values)
  at <- tv_flat_places(places)
  graphics::par(mar = c(0.3, 0.3, 1.6, 0.3))
  graphics::plot.new()
  graphics::plot.window(c(-1.3, 1.3), c(-1.25, 1.35), asp = 1)
  if (sum(known) >= 4) {
    side <- seq(-REACH, REACH, length.out = 120)
    grid <- expand.grid(x = side, y = rev(side))
    far <- sqrt(grid$x^2 + grid$y^2)
    inside <- far <= REACH
    down <- far[inside] * pi / 2
    around <- atan2(grid$x[inside], grid$y[inside])
    to <- cbind(sin(down) * sin(around), sin(down) * cos(around), cos(down))
    colours <- rep("#FFFFFF00", nrow(grid))
    between <- weights_between(places[known, , drop = FALSE], to) %*% values[known]
    colours[inside] <- tv_two_sided_colours(between / max(limit, 1e-300))
    picture <- matrix(colours, length(side), byrow = TRUE)
    graphics::rasterImage(picture, -REACH, -REACH, REACH, REACH)
    # In grey both ends of the colours are the same: lines at half the limit tell them apart, dashed below zero.
    heights <- replace(rep(NA_real_, nrow(grid)), inside, between)
    heights <- matrix(heights, length(side))[, rev(seq_along(side))]
    for (sign in c(1, -1)) {
      graphics::contour(side, side, heights, levels = sign * limit / 2, lty = if (sign > 0) 1 else 2, drawlabels = FALSE, add = TRUE)
    }
  }
  ink <- graphics::par("fg")
  turn <- seq(0, 2 * pi, length.out = 200)
  graphics::lines(REACH * cos(turn), REACH * sin(turn), col = ink, lwd = 1.5)
  graphics::lines(c(-0.12, 0, 0.12), REACH * c(0.995, 1.1, 0.995), col = ink, lwd = 1.5)
  # Many would hide the colours.
  graphics::points(at[, 1], at[, 2], pch = 16, cex = ifelse(marks, 1, 0.35 * min(1, 5 / sqrt(sum(known)))), col = ink)
  tv_name_part(title)
}

# A figure may hold many maps of the same electrodes: their weights are worked out once.
weights_between <- local({
  latest <- NULL
  function(from, to) {
    if (!identical(latest$from, from)) latest <<- list(from = from, weights = tv_spline_weights(from, to))
    latest$weights
  }
})

# The head with a line between neighbours ("pairs" of rows of "places"), to see whether they make sense.
tv_draw_neighbours <- function(places, pairs) {
  tv_draw_head(places, rep(NA_real_, nrow(places)), limit = 1, marks = TRUE)
  at <- tv_flat_places(places)
  graphics::segments(at[pairs[, 1], 1], at[pairs[, 1], 2], at[pairs[, 2], 1], at[pairs[, 2], 2], col = tv_palette(1))
  if (nrow(places) > 80) return(invisible())
  names <- rownames(places)
  width <- graphics::strwidth(names, cex = 0.7) / 2
  height <- graphics::strheight("0", cex = 0.7)
  above <- at[, 2] + 1.4 * height
  graphics::rect(at[, 1] - width, above - 0.7 * height, at[, 1] + width, above + 0.7 * height, col = "white", border = NA)
  graphics::text(at[, 1], above, names, cex = 0.7)
}

# The edge of the map: a little below the ring through Fpz and Oz, where the distance from the vertex is 1.
REACH <- 1.12

# Where places lie on the map, x and y: each at its angle from the vertex, so that the map keeps distances from there.
tv_flat_places <- function(places) {
  down <- acos(places[, 3] / sqrt(rowSums(places^2))) / (pi / 2)
  across <- pmax(sqrt(places[, 1]^2 + places[, 2]^2), 1e-9)
  cbind(down * places[, 1] / across, down * places[, 2] / across)
}
