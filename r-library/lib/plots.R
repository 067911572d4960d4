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
    mar = c(4.2, 4.6, 2.6, 1.2), mgp = c(2.9, 0.6, 0), tcl = -0.25, adj = 0.5
  )
}

INK <- "#16202e"
DIM <- "#55657c"
LINE <- "#d9e0e9"
