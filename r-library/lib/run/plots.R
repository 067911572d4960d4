# The look of figures: white paper, dark ink, few lines. Drawing functions that several cards need.

# The colours for data, in their order. More than five repeat them, lighter.
tv_palette <- function(n = 5) {
  colours <- c("#0b7fab", "#b45309", "#5b3fd0", "#1f2937", "#e0487a")
  rep(c(colours, pale(colours)), length.out = n)
}

# The colours for labels on slices, whose ground is dark: the palette's violet and ink would vanish there.
tv_label_colours <- function(n = 5) {
  colours <- replace(tv_palette(5), 3:4, c("#a78bfa", "#facc15"))
  rep(c(colours, pale(colours)), length.out = n)
}

# Sets base graphics to the workbench's look; tv_plot() calls it for every plot. Gives back the earlier
# settings.
tv_theme <- function() {
  grDevices::palette(tv_palette())
  graphics::par(
    bg = "white", fg = INK, col.axis = DIM, col.lab = INK, col.main = INK, family = "sans",
    cex.main = 1.1, font.main = 2, cex.axis = 0.85, las = 1, bty = "n", lwd = 1.5,
    mar = c(4.2, 4.6, 1, 1.2), mgp = c(2.9, 0.6, 0), oma = c(0, 0, 0, 0), tcl = -0.25, adj = 0.5
  )
}

# An empty plot with light lines at the axis marks, to draw into with points(), lines() and the like. Labels
# carry their units. "at" and "labels" name the places of a categorical axis.
tv_frame <- function(xlim, ylim, xlab = "", ylab = "", at = NULL, labels = NULL) {
  # All in one place: nothing else to put on the axis.
  apart <- function(ends) if (diff(range(ends)) == 0) ends[1] + c(-0.5, 0.5) else ends
  xlim <- apart(xlim)
  ylim <- apart(ylim)
  marks <- pretty(ylim)
  marks <- marks[marks >= min(ylim) & marks <= max(ylim)]
  heights <- decimal_comma(marks)
  # The axis title stands clear of long numbers.
  left <- max(2.9, 1.5 + 0.5 * nchar(heights))
  graphics::par(mar = replace(graphics::par("mar"), 2, left + 1.7))
  graphics::plot.new()
  graphics::plot.window(xlim, ylim)
  graphics::abline(h = marks, col = LINE, lwd = 1)
  graphics::axis(2, marks, heights, lwd = 0)
  if (is.null(at)) {
    at <- pretty(xlim)
    at <- at[at >= min(xlim) & at <= max(xlim)]
    labels <- decimal_comma(at)
  }
  graphics::axis(1, at, labels, lwd = 0, lwd.ticks = if (is.numeric(labels)) 1 else 0)
  tv_axis_titles(xlab, ylab, left)
}

# The titles of the axes. Long ones, such as a column's name, become smaller and lose their middle.
tv_axis_titles <- function(xlab = "", ylab = "", line = 2.9) {
  x <- tv_fit_text(xlab, graphics::par("pin")[1])
  graphics::title(xlab = x$text, cex.lab = x$size)
  y <- tv_fit_text(ylab, graphics::par("pin")[2])
  graphics::title(ylab = y$text, cex.lab = y$size, line = line)
}

# A legend above the plot that is drawn next, in as many lines as its names need. Their marks are lines ("lty"), points
# ("pch") or both; without either, squares of the colours.
tv_legend <- function(names, colours, lty = NULL, pch = if (is.null(lty)) 15 else NA) {
  graphics::plot.new()
  size <- 0.85
  figure <- graphics::par("fin")
  line <- 1.5 * graphics::strheight("0", "inches", cex = size) + 0.06
  mark <- if (is.null(lty)) 0.2 else 0.45
  room <- figure[1] - 0.2
  letter <- max(graphics::strwidth(names, "inches", cex = size) / pmax(nchar(names), 1))
  names <- short_names(names, floor((room - mark) / letter))
  width <- mark + graphics::strwidth(names, "inches", cex = size)
  row <- integer(length(names))
  left <- numeric(length(names))
  end <- 0
  for (i in seq_along(names)) {
    fits <- i > 1 && end + width[i] <= room
    row[i] <- if (i == 1) 1 else row[i - 1] + !fits
    left[i] <- if (fits) end else 0
    end <- left[i] + width[i] + 0.25
  }
  widest <- tapply(left + width, row, max)
  left <- left + (figure[1] - widest[row]) / 2
  x <- function(inches) graphics::grconvertX(inches / figure[1], "nfc")
  y <- graphics::grconvertY(1 - (row - 0.5) * line / figure[2], "nfc")
  if (!is.null(lty)) graphics::segments(x(left), y, x(left + mark - 0.08), y, col = colours, lty = lty, lwd = 2.5, xpd = NA)
  graphics::points(x(left + (mark - 0.08) / 2), y, pch = pch, col = colours, xpd = NA)
  graphics::text(x(left + mark), y, names, adj = c(0, 0.5), cex = size, xpd = NA)
  graphics::par(mai = replace(graphics::par("mai"), 3, max(row) * line + 0.08), new = TRUE)
}

# The name of one of several plots that stand beside one another, above it.
tv_name_part <- function(name) {
  fitted <- tv_fit_text(name, graphics::par("fin")[1] - 0.2, cex = 0.9)
  middle <- graphics::grconvertX(0.5, "nfc")
  graphics::mtext(fitted$text, 3, 0.2, at = middle, cex = 0.9 * fitted$size * graphics::par("cex"))
}

# A figure's height in inches: what surrounds its rows, the least for one row, and the most for all.
AROUND_ROWS <- 1.9
LEAST_ROW <- 0.18
TALLEST <- 14

# A plot whose rows are things of the data, such as regions, channels or variables, as tall as they need; "row" is
# the height of one where there is room. Of more than fit, only those with the highest "telling" (a number for each)
# are drawn, in their order, and the plot says so: "by" tells which they are, as in "as regiões mais espessas".
# "drawing" is a function of the places to draw. With "square" the figure is as wide as it is tall.
tv_plot_rows <- function(title, telling, by, drawing, row = 0.28, width = 8, square = FALSE, description = NULL) {
  most <- floor((TALLEST - AROUND_ROWS) / LEAST_ROW)
  shown <- seq_along(telling)
  if (length(telling) > most) {
    shown <- sort(order(telling, decreasing = TRUE)[seq_len(most)])
    cut <- paste0("Mostra ", most, " de ", length(telling), ": ", by, ". O resto está na tabela.")
    description <- paste(c(description, cut), collapse = " ")
  }
  height <- max(2.6, min(TALLEST, AROUND_ROWS + row * length(shown)))
  tv_plot(title, drawing(shown), description, if (square) max(5, height) + 1 else min(width, TALLEST), height)
}

# A plot of groups (see tv_draw_groups), taller when they stand below one another.
tv_plot_groups <- function(title, groups, ylab, reference = NULL) {
  height <- if (length(groups) > SIDE_BY_SIDE) AROUND_ROWS + 0.4 * length(groups) else 5
  tv_plot(title, tv_draw_groups(groups, ylab, reference), height = height)
}

SIDE_BY_SIDE <- 8

# Every value of each group as a point, with its quartiles and median. Groups stand side by side, or below one
# another when they or their names need the room. "reference" is a value to compare with, such as a threshold.
tv_draw_groups <- function(groups, ylab, reference = NULL) {
  limits <- range(unlist(groups), reference)
  colours <- tv_palette(length(groups))
  graphics::plot.new()
  slot <- graphics::par("pin")[1] / length(groups)
  upright <- length(groups) <= SIDE_BY_SIDE &&
    max(graphics::strwidth(names(groups), "inches", cex = 0.85)) < 0.95 * slot
  graphics::par(new = TRUE)
  if (upright) {
    graphics::par(mgp = c(2.9, 1.4, 0))
    labels <- paste0(names(groups), "\nn = ", lengths(groups))
    tv_frame(c(0.5, length(groups) + 0.5), limits, "", ylab, seq_along(groups), labels)
  } else {
    longest <- if (graphics::par("pin")[2] / length(groups) < TWO_LINES) 32 else 64
    tv_frame_rows(paste0(short_names(names(groups), longest), " (", lengths(groups), ")"), limits, ylab)
  }
  if (!is.null(reference)) {
    line <- if (upright) list(h = reference) else list(v = reference)
    do.call(graphics::abline, c(line, lty = 2, col = tv_palette()[5]))
  }
  for (i in seq_along(groups)) {
    value <- groups[[i]]
    at <- if (upright) i else length(groups) + 1 - i
    # Neighbours in height stand apart without chance, so the same data give the same picture.
    beside <- at + ((rank(value, ties.method = "first") * 0.618) %% 1 - 0.5) * 0.3
    points <- if (upright) cbind(beside, value) else cbind(value, beside)
    # Of many thousands, most lie under others: one for each fiftieth of an inch looks the same.
    if (length(value) > 5000) points <- points[!duplicated(round(50 * inches(points))), ]
    graphics::points(points, pch = 16, cex = 0.8, col = grDevices::adjustcolor(colours[i], 0.45))
    across <- function(shape, from, to, ...) {
      ends <- c(at - 0.22, from, at + 0.22, to)
      if (!upright) ends <- ends[c(2, 1, 4, 3)]
      shape(ends[1], ends[2], ends[3], ends[4], ...)
    }
    quartiles <- stats::quantile(value, c(0.25, 0.5, 0.75))
    across(graphics::rect, quartiles[1], quartiles[3], border = colours[i], lwd = 1.5)
    across(graphics::segments, quartiles[2], quartiles[2], lwd = 3, col = colours[i])
  }
}

# Places of the plot as complex numbers.
inches <- function(points) {
  complex(real = graphics::grconvertX(points[, 1], "user", "inches"), imaginary = graphics::grconvertY(points[, 2], "user", "inches"))
}

# A row for each label with its estimate as a point and, when given, its interval as a line; the first row on
# top. "reference" is a vertical line such as no effect. With "ratios" all are ratios above 0: half lies as far from one
# as twice.
tv_draw_intervals <- function(labels, estimates, low = NULL, high = NULL, xlab, reference = NULL,
                              colours = tv_palette(1), ratios = FALSE) {
  rows <- rev(seq_along(labels))
  if (ratios) {
    estimates <- log10(estimates)
    low <- if (!is.null(low)) log10(low)
    high <- if (!is.null(high)) log10(high)
    reference <- if (!is.null(reference)) log10(reference)
  }
  tv_frame_rows(labels, range(estimates, low, high, reference, finite = TRUE), xlab, ratios)
  if (!is.null(reference)) graphics::abline(v = reference, col = DIM, lwd = 1.5, lty = 2)
  if (!is.null(low)) graphics::segments(low, rows, high, rows, col = colours, lwd = 2)
  graphics::points(estimates, rows, pch = 16, col = colours, cex = 1.2)
}

# A row for each label with two values, before (an open point) and after something was done.
tv_draw_change <- function(labels, before, after, xlab, xlim = range(0, before, after, finite = TRUE)) {
  rows <- rev(seq_along(labels))
  tv_frame_rows(labels, xlim, xlab)
  graphics::segments(before, rows, after, rows, col = "grey60", lwd = 2)
  graphics::points(before, rows, pch = 21, bg = "white", col = tv_palette(1), cex = 1.3)
  graphics::points(after, rows, pch = 16, col = tv_palette(1), cex = 1.3)
}

# Small names above or below points, the most important first: one that would lie on an earlier one is left out.
tv_name_points <- function(x, y, names, above) {
  width <- graphics::strwidth(names, cex = 0.7)
  height <- graphics::strheight("0", cex = 0.7)
  written <- integer(0)
  for (i in seq_along(names)) {
    same_side <- written[above[written] == above[i]]
    covered <- abs(x[same_side] - x[i]) < (width[same_side] + width[i]) / 2 & abs(y[same_side] - y[i]) < 1.3 * height
    if (!any(covered)) written <- c(written, i)
  }
  if (length(written) == 0) return(invisible())
  graphics::text(
    x[written], y[written], names[written], pos = ifelse(above[written], 3, 1), offset = 0.4, cex = 0.7, xpd = NA
  )
}

# A matrix as coloured cells with a text in each. Row and column names stand beside them, and a note that says
# what the colours mean beside the title.
tv_draw_cells <- function(colours, text, note, strong = FALSE) {
  graphics::plot.new()
  rows <- short_names(rownames(colours), 32)
  columns <- short_names(colnames(colours), 32)
  room <- (graphics::par("fin") - c(1.5, 1.2)) / dim(t(colours))
  size <- min(0.85, 6 * room)
  width <- function(labels, ...) max(graphics::strwidth(labels, "inches", ...), 0.01)
  slanted <- width(columns, cex = size) > 0.9 * room[1]
  height <- if (slanted) 0.75 * width(columns, cex = size) else max(graphics::strheight(columns, "inches"))
  graphics::par(mai = c(height + 0.2, width(rows, cex = size) + 0.2, 0.1, 0.2), new = TRUE)
  graphics::plot.new()
  graphics::plot.window(c(0, ncol(colours)), c(nrow(colours), 0), xaxs = "i", yaxs = "i")
  x <- col(colours)
  y <- row(colours)
  graphics::rect(x - 1, y - 1, x, y, col = colours, border = if (min(room) > 0.15) "white" else NA, lwd = 1.5)
  cell <- graphics::par("pin") / dim(t(colours))
  graphics::text(
    x - 0.5, y - 0.5, text, col = ifelse(is_light(colours), INK, "white"), font = ifelse(strong, 2, 1),
    cex = min(0.9, 0.8 * cell[1] / width(text, font = 2))
  )
  graphics::text(-0.08 / cell[1], seq_along(rows) - 0.5, rows, adj = c(1, 0.5), xpd = NA, cex = size)
  graphics::text(
    seq_along(columns) - 0.5, nrow(colours) + 0.1 / cell[2], columns,
    adj = if (slanted) c(1, 1) else c(0.5, 1),
    srt = if (slanted) 45 else 0, xpd = NA, cex = size
  )
  graphics::mtext(note, 3, 0.4, outer = TRUE, adj = 0.98, cex = 0.8 * graphics::par("cex"))
}

# A colour for each number from -1 (amber) over 0 (white) to 1 (blue).
tv_two_sided_colours <- function(values) {
  ramp <- grDevices::colorRamp(c(tv_palette()[2], "white", tv_palette()[1]))
  colours <- grDevices::rgb(
    ramp(pmin(1, pmax(0, (replace(values, is.na(values), 0) + 1) / 2))), maxColorValue = 255
  )
  array(colours, dim(values), dimnames(values))
}

# How many values lie at each height, fast for millions of values. "marks" are named places, such as a
# threshold.
tv_draw_histogram <- function(values, xlab, bars = 80, marks = NULL, ylab = "Contagem", colour = tv_palette(1)) {
  counts <- tv_count_bins(values, bars)
  ends <- range(counts$edges, marks)
  tv_frame(ends, c(0, max(counts$n) * 1.08), xlab, ylab)
  graphics::rect(
    utils::head(counts$edges, -1), 0, counts$edges[-1], counts$n, col = pale(colour), border = NA
  )
  if (length(marks)) {
    graphics::abline(v = marks, col = tv_palette(5)[5], lwd = 1.5, lty = 2)
    labels <- paste0(" ", names(marks))
    # To the left of the line where there is no room on its right.
    side <- ifelse(marks + graphics::strwidth(labels, cex = 0.8) > graphics::par("usr")[2], 2, 4)
    graphics::text(
      marks, max(counts$n) * 1.06, labels, pos = side, offset = 0.1, col = tv_palette(5)[5], cex = 0.8, xpd = NA
    )
  }
}

# An empty plot with a labelled row for each thing, the first on top: the i-th of n rows lies at the height n + 1 - i.
# With "ratios" it is drawn in decimal logarithms, and the axis names the ratios.
tv_frame_rows <- function(labels, xlim, xlab, ratios = FALSE) {
  graphics::plot.new()
  height <- graphics::par("pin")[2] / length(labels)
  labels <- row_names(labels, height)
  # Two lines in a low row are smaller.
  size <- if (any(grepl("\n", labels))) min(0.85, 1.75 * height) else 0.85
  room <- max(graphics::strwidth(labels, "inches", cex = size)) + 0.3
  graphics::par(mai = replace(graphics::par("mai"), 2, room), new = TRUE)
  graphics::plot.new()
  graphics::plot.window(xlim, c(0.5, length(labels) + 0.5))
  ends <- graphics::par("usr")[1:2]
  marks <- if (ratios) ratio_marks(10^ends) else pretty(ends)
  places <- if (ratios) log10(marks) else marks
  graphics::abline(v = places, col = LINE, lwd = 1)
  graphics::axis(1, places, if (ratios) vapply(marks, decimal_comma, "") else decimal_comma(marks), lwd = 0)
  gap <- 0.12 * diff(ends) / graphics::par("pin")[1]
  graphics::text(ends[1] - gap, rev(seq_along(labels)), labels, adj = c(1, 0.5), cex = size, xpd = NA)
  tv_axis_titles(xlab)
}

# Ratios to name on an axis between two others: round ones, about evenly far from each other.
ratio_marks <- function(ends) {
  for (round in list(1, c(1, 3), c(1, 2, 5), c(1, 1.5, 2, 3, 5, 7))) {
    marks <- as.vector(outer(round, 10^(-9:9)))
    marks <- marks[marks >= ends[1] & marks <= ends[2]]
    if (length(marks) >= 4) return(marks)
  }
  pretty(ends)
}

# Names of which none is longer than so many characters: where one is, they lose the words that all have in common at their
# ends, and then their middle. Those that would look alike without it lose instead what they share.
short_names <- function(names, length) {
  if (!any(nchar(names) > length, na.rm = TRUE)) return(names)
  names <- without_shared(names)
  short <- cut_text(names, length)
  for (own in split(seq_along(names), short)) short[own] <- cut_text(without_shared(names[own]), length)
  short
}

without_shared <- function(names) {
  if (length(unique(names)) < 2) return(names)
  words <- regmatches(names, gregexpr("[^ _/]*[ _/]+|[^ _/]+$", names))
  # Of the shortest one word is left.
  most <- min(lengths(words)) - 1
  if (most < 1) return(names)
  shared <- function(end) {
    parts <- matrix(vapply(words, end, character(most), most), most)
    apply(parts == parts[, 1], 1, all)
  }
  first <- sum(cumprod(shared(utils::head)))
  last <- min(sum(cumprod(rev(shared(utils::tail)))), most - first)
  vapply(words, function(each) {
    kept <- sub("[ _/]+$", "", paste(each[seq(first + 1, length(each) - last)], collapse = ""))
    paste0(if (first) "…", kept, if (last) "…")
  }, "")
}

# The names of rows so many inches high, in two lines where one is too short and there is room for two, if need be without
# what all share.
row_names <- function(names, height) {
  for (whole in if (height >= TWO_LINES) list(names, without_shared(names))) {
    lines <- lapply(whole, strwrap, LONGEST_NAME + 1)
    if (all(lengths(lines) <= 2) && all(nchar(unlist(lines)) <= LONGEST_NAME)) return(vapply(lines, paste, "", collapse = "\n"))
  }
  short_names(names, LONGEST_NAME)
}

LONGEST_NAME <- 40
# The height of a row in which two lines find room.
TWO_LINES <- 0.3

# Without its middle: names of one kind often differ at the end, where their units stand too.
cut_text <- function(text, length) {
  end <- length %/% 2
  ifelse(
    nchar(text) > length,
    paste0(substr(text, 1, length - 1 - end), "…", substring(text, nchar(text) - end + 1)), text
  )
}

# A line of text that fits into so many inches, with the size at which it does.
tv_fit_text <- function(text, room, ...) {
  width <- graphics::strwidth(text, "inches", ...)
  size <- max(0.75, min(1, room / width))
  list(text = cut_text(text, floor(nchar(text) * room / (size * width) + 1e-6)), size = size)
}

is_light <- function(colours) colSums(grDevices::col2rgb(colours) * c(0.3, 0.59, 0.11)) > 140

pale <- function(colours) grDevices::rgb(t((grDevices::col2rgb(colours) + 255) / 2), maxColorValue = 255)

decimal_comma <- function(x) {
  tiny <- isTRUE(max(abs(x)) < 1e-9)
  format(x, decimal.mark = ",", trim = TRUE, scientific = tiny, drop0trailing = TRUE)
}

INK <- "#16202e"
DIM <- "#55657c"
LINE <- "#d9e0e9"
