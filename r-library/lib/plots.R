# The look of figures: white paper, dark ink, few lines. Drawing functions that several cards need.

# The colours for data, in their order. More than five repeat them, lighter.
tv_palette <- function(n = 5) {
  colours <- c("#0e7490", "#b45309", "#6d4fd8", "#0f766e", "#be3455")
  lighter <- grDevices::rgb(t((grDevices::col2rgb(colours) + 255) / 2), maxColorValue = 255)
  rep(c(colours, lighter), length.out = n)
}

# Sets base graphics to the workbench's look; tv_plot() calls it for every plot. Gives back the earlier settings.
tv_theme <- function() {
  grDevices::palette(tv_palette())
  graphics::par(
    bg = "white", fg = INK, col.axis = DIM, col.lab = INK, col.main = INK, family = "sans",
    cex.main = 1.1, font.main = 2, cex.axis = 0.85, las = 1, bty = "n", lwd = 1.5,
    mar = c(4.2, 4.6, 1, 1.2), mgp = c(2.9, 0.6, 0), tcl = -0.25, adj = 0.5
  )
}

# An empty plot with light lines at the axis marks, to draw into with points(), lines() and the like. Labels carry
# their units. "at" and "labels" name the places of a categorical axis.
tv_frame <- function(xlim, ylim, xlab = "", ylab = "", at = NULL, labels = NULL) {
  graphics::plot.new()
  graphics::plot.window(xlim, ylim)
  marks <- pretty(ylim)
  marks <- marks[marks >= min(ylim) & marks <= max(ylim)]
  graphics::abline(h = marks, col = LINE, lwd = 1)
  graphics::axis(2, marks, decimal_comma(marks), lwd = 0)
  if (is.null(at)) {
    at <- pretty(xlim)
    at <- at[at >= min(xlim) & at <= max(xlim)]
    labels <- decimal_comma(at)
  }
  graphics::axis(1, at, labels, lwd = 0, lwd.ticks = if (is.numeric(labels)) 1 else 0)
  graphics::title(xlab = xlab, ylab = ylab)
}

# Every value of each group as a point, with its quartiles and median.
tv_draw_groups <- function(groups, ylab) {
  values <- unlist(groups)
  labels <- paste0(names(groups), "\nn = ", lengths(groups))
  graphics::par(mgp = c(2.9, 1.4, 0))
  tv_frame(c(0.5, length(groups) + 0.5), range(values), ylab = ylab, at = seq_along(groups), labels = labels)
  colours <- tv_palette(length(groups))
  for (i in seq_along(groups)) {
    value <- groups[[i]]
    # Neighbours in height stand apart without chance, so the same data give the same picture.
    place <- ((rank(value, ties.method = "first") * 0.618) %% 1 - 0.5) * 0.3
    graphics::points(i + place, value, pch = 16, cex = 0.8, col = grDevices::adjustcolor(colours[i], 0.45))
    quartiles <- stats::quantile(value, c(0.25, 0.5, 0.75))
    graphics::rect(i - 0.22, quartiles[1], i + 0.22, quartiles[3], border = colours[i], lwd = 1.5)
    graphics::segments(i - 0.22, quartiles[2], i + 0.22, lwd = 3, col = colours[i])
  }
}

decimal_comma <- function(x) format(x, decimal.mark = ",", trim = TRUE, scientific = FALSE, drop0trailing = TRUE)

INK <- "#16202e"
DIM <- "#55657c"
LINE <- "#d9e0e9"
