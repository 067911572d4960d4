# Drawing spectra, and what explains the colours of plots.

# The spectrum of each signal over its frequencies. Up to five have a colour each; more are thin lines under
# their median.
tv_draw_spectra <- function(frequency, power, ylab, log = TRUE, bands = tv_eeg_bands()) {
  ink <- graphics::par("fg")
  dim <- graphics::par("col.axis")
  grid <- grDevices::adjustcolor(ink, 0.13)
  shown <- frequency > 0 & frequency <= 1.7 * max(bands$high)
  if (log) shown <- shown & frequency >= min(bands$low)
  frequency <- frequency[shown]
  power <- power[shown, , drop = FALSE]
  power[power <= 0] <- NA
  limits <- range(power, na.rm = TRUE)
  limits <- if (log) 10^c(floor(log10(limits[1])), ceiling(log10(limits[2]))) else c(0, limits[2])
  graphics::plot.new()
  graphics::plot.window(range(frequency), limits, log = if (log) "xy" else "")
  axis_of <- function(side, at, labels) graphics::axis(side, at, labels, lwd = 0, lwd.ticks = side %% 2)

  if (log) {
    tens <- seq(log10(limits[1]), log10(limits[2]))
    graphics::abline(h = 10^tens, col = grid, lwd = 1)
    axis_of(2, 10^tens, parse(text = paste0("10^", tens)))
    axis_of(1, c(0.5, 1, 2, 4, 8, 13, 30, 45), c("0,5", 1, 2, 4, 8, 13, 30, 45))
  } else {
    marks <- pretty(limits)
    graphics::abline(h = marks, col = grid, lwd = 1)
    axis_of(2, marks, format(marks, decimal.mark = ",", trim = TRUE))
    axis_of(1, c(0, 4, 8, 13, 30, 45), c(0, 4, 8, 13, 30, 45))
  }
  inside <- bands$low < max(frequency)
  graphics::abline(v = c(bands$low[inside], max(bands$high)), col = grid, lwd = 1)
  middle <- if (log) sqrt(bands$low * bands$high) else (bands$low + bands$high) / 2
  graphics::mtext(bands$name[inside], 3, 0, at = middle[inside], col = dim, cex = 0.8 * graphics::par("cex"))

  few <- ncol(power) <= 5
  colours <- if (few) tv_palette(ncol(power)) else grDevices::adjustcolor(tv_palette(1), 0.4)
  graphics::matlines(frequency, power, lty = 1, lwd = if (few) 1.8 else 1, col = colours)
  if (!few) graphics::lines(frequency, apply(power, 1, stats::median, na.rm = TRUE), lwd = 2.5, col = ink)
  graphics::legend(
    "topright", if (few) colnames(power) else c("Cada canal", "Mediana dos canais"),
    col = if (few) colours else c(colours, ink), lwd = if (few) 2 else c(1, 2.5), cex = 0.85,
    bg = grDevices::adjustcolor("white", 0.8), box.col = NA
  )
  graphics::title(xlab = "Frequência (Hz)", ylab = ylab)
}

# A bar to the right of a plot that tells which values its colours stand for, from the lowest to the highest. The plot
# leaves room for it: par(mar) of 5 on that side.
tv_draw_colour_bar <- function(colours, ends, unit) {
  frame <- graphics::par("usr")
  inch <- diff(frame[1:2]) / graphics::par("pin")[1]
  left <- frame[2] + 0.15 * inch
  graphics::rasterImage(as.matrix(rev(colours)), left, frame[3], left + 0.15 * inch, frame[4], xpd = NA)
  marks <- pretty(ends, 4)
  marks <- marks[marks >= ends[1] & marks <= ends[2]]
  heights <- frame[3] + (marks - ends[1]) / diff(ends) * diff(frame[3:4])
  graphics::text(left + 0.2 * inch, heights, tv_number(marks), adj = 0, cex = 0.8, xpd = NA)
  graphics::text(left, frame[4], unit, adj = c(0, -1), cex = 0.8, xpd = NA)
}
