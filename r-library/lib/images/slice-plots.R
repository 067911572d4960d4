# Pictures of volumes: slices side by side, with labels, outlines or values in colour over them.

# Slices of a volume side by side, evenly spaced through what is not empty, with the sides and letters of the viewer: the
# person's left (L) on the left. "overlay" is an array of labels on the same grid, drawn in "colours" and
# explained by "legend", the name of each label; with "outline" only their edges are drawn. "places" are the
# slices to show instead of n; with "marked", n are taken from those where the overlay marks something. "scale" holds the
# values of the first and the last colour, for a bar with numbers. "name" stands above, where several volumes share a figure.
tv_draw_slices <- function(volume, plane = "axial", n = 12, overlay = NULL, colours = tv_label_colours(),
                           legend = NULL, window = NULL, places = NULL, outline = FALSE, opacity = 0.5,
                           scale = NULL, marked = FALSE, name = NULL) {
  turned <- tv_to_ras(volume)
  axis <- c(sagital = 1, coronal = 2, axial = 3)[[plane]]
  data <- turned$data
  if (is.null(window)) window <- tv_usual_window(data)
  if (!is.null(overlay)) overlay <- tv_to_ras(replace(volume, "data", list(overlay)))$data

  if (is.null(places)) {
    places <- if (marked) filled_slices(overlay > 0, axis, n, c(0, 1)) else filled_slices(data, axis, n, window)
  }
  sides <- setdiff(1:3, axis)
  size <- (dim(data) * turned$spacing)[sides]

  graphics::par(mar = c(if (!is.null(scale)) 2.5 else 0.5, 0.5, if (!is.null(name)) 1.6 else 0.3, 0.5))
  if (!is.null(legend)) tv_legend(legend, rep(colours, length.out = length(legend)))
  space <- graphics::par("pin")
  columns <- which.max(vapply(seq_along(places), function(k) {
    min(space[1] / (k * size[1]), space[2] / (ceiling(length(places) / k) * size[2]))
  }, 0))
  rows <- ceiling(length(places) / columns)
  graphics::plot.new()
  graphics::plot.window(c(0, columns * size[1]), c(0, rows * size[2]), asp = 1, xaxs = "i", yaxs = "i")
  gap <- 0.01 * size[1]
  for (i in seq_along(places)) {
    labels <- if (!is.null(overlay)) slice_of(overlay, axis, places[i])
    picture <- slice_colours(slice_of(data, axis, places[i]), window, if (!outline) labels, colours, opacity)
    left <- ((i - 1) %% columns) * size[1]
    low <- (rows - 1 - (i - 1) %/% columns) * size[2]
    frame <- c(left + gap, low + gap, left + size[1] - gap, low + size[2] - gap)
    graphics::rasterImage(picture, frame[1], frame[2], frame[3], frame[4])
    if (outline) draw_outlines(labels, frame, colours)
    write_on_slice(frame, axis, slice_caption(turned, axis, places[i]))
  }
  if (!is.null(scale)) draw_scale(colours, scale, columns * size[1])
  if (!is.null(name)) tv_name_part(name)
}

# Where places of the world (a row each, in mm) lie in a picture that tv_draw_slices() made of one axial slice, and how
# many slices above it.
tv_on_slice <- function(volume, slice, world) {
  volume["data"] <- list(NULL)
  turned <- tv_to_ras(volume)
  voxels <- t((solve(turned$affine) %*% rbind(t(world), rep(1, nrow(world))))[1:3, , drop = FALSE])
  size <- (turned$dim * turned$spacing)[1:2]
  gap <- 0.01 * size[1]
  across <- (voxels[, 1:2, drop = FALSE] + 0.5) / rep(turned$dim[1:2], each = nrow(voxels))
  cbind(
    gap + across[, 1] * (size[1] - 2 * gap), gap + across[, 2] * (size[2] - 2 * gap),
    voxels[, 3] - (slice - 1)
  )
}

# The letters at the ends of the world's axes.
SIDES <- list(c("L", "R"), c("P", "A"), c("I", "S"))

# An empty plot for places of the body (a row each, in mm) with the sides and letters of the slices, seen "de cima", "de trás" or
# "da direita". Gives the axes of the world that run to the right and upwards.
tv_frame_body <- function(view, places) {
  axes <- list(`de cima` = c(1, 2), `de trás` = c(1, 3), `da direita` = c(2, 3))[[view]]
  ends <- apply(places, 2, range)
  half <- max(ends[2, ] - ends[1, ]) / 2 + 8
  centre <- colMeans(ends)[axes]
  graphics::plot.new()
  graphics::plot.window(centre[1] + c(-half, half), centre[2] + c(-half, half), asp = 1)
  graphics::mtext(view, 3, 0.2, font = 2, cex = 0.8)
  edges <- rbind(c(-half, 0), c(half, 0), c(0, -half), c(0, half))
  graphics::text(centre[1] + edges[, 1], centre[2] + edges[, 2], unlist(SIDES[axes]), cex = 0.9, xpd = NA)
  axes
}

# A volume of differences or z-scores, on slices: blue above 0, orange below, dark where there is nothing to tell. A
# bar gives the numbers; it ends where only one voxel in 200 lies beyond.
tv_draw_two_sided <- function(volume, n = 12, unit = NULL) {
  known <- abs(volume$data[is.finite(volume$data) & volume$data != 0])
  reach <- if (length(known)) signif(stats::quantile(known, 0.995, names = FALSE), 2) else 1
  colours <- grDevices::colorRampPalette(c("#ffb054", "#b45309", "#141c28", "#0b7fab", "#7fd6ff"))(101)
  place <- pmin(1, pmax(-1, volume$data / reach))
  place[is.na(place)] <- 0
  overlay <- array(as.integer(51 + round(50 * place)), dim(volume$data))
  # The slices to show are those that hold something.
  strength <- replace(volume, "data", list(array(abs(place), dim(volume$data))))
  tv_draw_slices(
    strength, n = n, overlay = overlay, colours = colours, opacity = 1, window = c(0, 1), scale = c(-reach, reach)
  )
  if (!is.null(unit)) name_unit(unit)
}

# Amounts from 0 upwards, on slices of a volume: an array with NA where there is none. A bar gives the numbers; it ends
# where only one voxel in 50 lies beyond.
tv_draw_amounts <- function(volume, amounts, n = 12, unit = NULL) {
  top <- max(signif(stats::quantile(amounts, 0.98, names = FALSE, na.rm = TRUE), 2), 1e-9)
  overlay <- pmax(1, pmin(100, round(100 * amounts / top)))
  overlay[is.na(overlay)] <- 0
  colours <- grDevices::hcl.colors(100, "viridis")
  tv_draw_slices(volume, n = n, overlay = array(overlay, volume$dim), colours = colours, opacity = 1, scale = c(0, top))
  if (!is.null(unit)) name_unit(unit)
}

name_unit <- function(unit) {
  graphics::mtext(unit, 3, 0.4, outer = TRUE, adj = 0.98, cex = 0.8 * graphics::par("cex"))
}

# A map of labels (1, 2…) alone, as slices of the part of the volume where they lie.
tv_draw_labels <- function(map, colours = tv_label_colours(), legend = NULL) {
  part <- tv_crop(map, tv_bounds(map$data > 0, 5))
  grey <- replace(part, "data", list((part$data > 0) + 0))
  tv_draw_slices(
    grey, overlay = part$data, colours = colours, legend = legend, window = c(0, 1), opacity = 1
  )
}

# A volume of any labels, each in a colour of its own, and named by its number while they are few.
tv_draw_each_label <- function(volume, n = 12) {
  labels <- sort(setdiff(volume$data[is.finite(volume$data)], 0))
  place <- match(volume$data, labels, 0L)
  dim(place) <- volume$dim
  tv_draw_slices(
    replace(volume, "data", list((place > 0) + 0)), n = n, overlay = place, opacity = 1, window = c(0, 1),
    colours = tv_label_colours(10), legend = if (length(labels) %in% 1:10) labels
  )
}

# A bar of colours below the slices, with the values that they stand for.
draw_scale <- function(colours, ends, width) {
  line <- graphics::strheight("0") * 1.3
  x <- width * c(0.25, 0.75)
  graphics::rasterImage(t(colours), x[1], -1.5 * line, x[2], -0.5 * line, xpd = NA)
  marks <- pretty(ends, 5)
  marks <- marks[marks >= ends[1] & marks <= ends[2]]
  at <- x[1] + (marks - ends[1]) / diff(ends) * diff(x)
  graphics::text(at, -2.3 * line, tv_number(marks), cex = 0.8, xpd = NA)
}

# Up to n slices, evenly spaced through those that hold more than background.
filled_slices <- function(data, axis, n, window) {
  bright <- data > window[1] + 0.1 * diff(window)
  count <- switch(axis,
    rowSums(bright, na.rm = TRUE), rowSums(colSums(bright, na.rm = TRUE)),
    colSums(bright, na.rm = TRUE, dims = 2)
  )
  filled <- which(count > 0)
  if (length(filled) == 0) filled <- seq_len(dim(data)[axis])
  n <- min(n, length(filled))
  filled[unique(round(seq(1, length(filled), length.out = n + 2)[2:(n + 1)]))]
}

# A slice as a picture, whose first row is the uppermost.
slice_of <- function(data, axis, place) {
  slice <- array(switch(axis, data[place, , ], data[, place, ], data[, , place]), dim(data)[-axis])
  t(slice)[rev(seq_len(ncol(slice))), , drop = FALSE]
}

# At what height a slice lies in the world, or from where to where it reaches in a volume that was tilted.
slice_caption <- function(volume, axis, place) {
  ends <- lapply(volume$dim, function(n) c(0, n - 1))
  ends[[axis]] <- place - 1
  at <- range((volume$affine %*% rbind(t(expand.grid(ends)), 1))[axis, ])
  voxel <- min(volume$spacing)
  if (diff(at) <= voxel) at <- mean(at)
  at <- tv_number(round(at, max(0, ceiling(-log10(voxel)))))
  paste0(c("x", "y", "z")[axis], if (length(at) > 1) " de " else " = ", paste(at, collapse = " a "), " mm")
}

# A slice's caption in its corner, and the sides of the body at its edges.
write_on_slice <- function(frame, axis, caption) {
  letters <- unlist(SIDES[-axis])
  gap <- 0.02 * (frame[3] - frame[1])
  middle <- c(frame[1] + frame[3], frame[2] + frame[4]) / 2
  # Long captions become smaller, and the letter beside them makes room.
  size <- min(0.6, 0.6 * 0.8 * (frame[3] - frame[1]) / graphics::strwidth(caption, cex = 0.6))
  end <- frame[1] + 3 * gap + graphics::strwidth(caption, cex = size) + graphics::strwidth("I", cex = 0.6)
  around <- expand.grid(x = -1:1, y = -1:1) * graphics::strwidth("I", cex = 0.15)
  put <- function(x, y, text, adj, size) {
    # Readable on bright tissue, too.
    for (i in seq_len(nrow(around))) graphics::text(x + around$x[i], y + around$y[i], text, adj = adj, col = "black", cex = size)
    graphics::text(x, y, text, adj = adj, col = "white", cex = size)
  }
  put(frame[1] + gap, frame[2] + gap, caption, c(0, 0), size)
  put(frame[1] + gap, middle[2], letters[1], c(0, 0.5), 0.6)
  put(frame[3] - gap, middle[2], letters[2], c(1, 0.5), 0.6)
  put(max(middle[1], end), frame[2] + gap, letters[3], c(0.5, 0), 0.6)
  put(middle[1], frame[4] - gap, letters[4], c(0.5, 1), 0.6)
}

# A line around each label, as thick in large volumes as in small ones.
draw_outlines <- function(labels, frame, colours) {
  # Across a single slice there is no room for one.
  if (min(dim(labels)) < 2) return(invisible())
  upwards <- t(labels)[, rev(seq_len(nrow(labels)))]
  middles <- function(from, to, n) from + (seq_len(n) - 0.5) / n * (to - from)
  x <- middles(frame[1], frame[3], nrow(upwards))
  y <- middles(frame[2], frame[4], ncol(upwards))
  for (label in setdiff(unique(as.vector(labels)), 0)) {
    if (all(upwards == label)) next
    graphics::contour(
      x, y, (upwards == label) + 0, levels = 0.5, drawlabels = FALSE, add = TRUE, lwd = 2,
      col = colours[(label - 1) %% length(colours) + 1]
    )
  }
}

slice_colours <- function(slice, window, labels, colours, opacity) {
  grey <- pmin(1, pmax(0, (slice - window[1]) / diff(window)))
  grey[!is.finite(grey)] <- 0
  picture <- grDevices::grey(grey)
  marked <- which(labels > 0)
  if (length(marked)) {
    tint <- grDevices::col2rgb(colours[(labels[marked] - 1) %% length(colours) + 1]) / 255
    mixed <- opacity * tint + (1 - opacity) * rep(grey[marked], each = 3)
    picture[marked] <- grDevices::rgb(mixed[1, ], mixed[2, ], mixed[3, ])
  }
  matrix(picture, nrow(slice))
}

# From the background to the brightest tissue, without the few extreme voxels.
tv_usual_window <- function(data) {
  values <- data[seq(1, length(data), length.out = min(length(data), 2e5))]
  values <- values[is.finite(values)]
  if (length(values) == 0) return(c(0, 1))
  window <- stats::quantile(values, c(0.01, 0.995), names = FALSE)
  if (window[1] == window[2]) range(data, finite = TRUE) + c(0, 1e-9) else window
}
