# Responses to events in two conditions, as the evoked cards choose, describe and draw them.

# The conditions that condicao_a and condicao_b name among "labels", of which there is one for each event or row. An
# empty parameter takes the most frequent one that is left, and of equally frequent ones the first; NULL when none is.
tv_two_conditions <- function(labels) {
  known <- unique(labels)
  known <- known[order(-tabulate(match(labels, known)))]
  asked <- list(a = tv_param("condicao_a"), b = tv_param("condicao_b"))
  for (label in unlist(asked)) {
    if (any(tv_same_label(known, label))) next
    tv_fail(
      "Não há a condição “", label, "”. Corrija o rótulo. As condições são: ", tv_listed(known), "."
    )
  }
  for (one in c("a", "b")) {
    if (!is.null(asked[[one]])) next
    taken <- unlist(asked)
    left <- known[!vapply(known, function(label) any(vapply(taken, tv_same_label, NA, labels = label)), NA)]
    if (length(left)) asked[[one]] <- left[1]
  }
  asked
}

# The clusters of tv_clusters() on a plane of times and channels, the one with the strongest peak first: its "number",
# the place of its "peak", and when it begins and ends ("from", "to"). "time" is that of each place.
tv_response_clusters <- function(label, statistic, time) {
  peak <- order(-abs(statistic))
  peak <- peak[label[peak] > 0]
  peak <- peak[!duplicated(label[peak])]
  inside <- label > 0
  ends <- function(find) as.vector(tapply(time[inside], label[inside], find))[label[peak]]
  data.frame(number = label[peak], peak = peak, from = ends(min), to = ends(max))
}

# The average responses of two conditions, or of one: "means" has a column for each, "half" the half width of its
# interval. A bar below marks the instants that were "found" to differ, a grey ground the "window" of interest.
tv_draw_responses <- function(time, means, half, ylab, found = FALSE, window = NULL) {
  limits <- range(means - half, means + half, 0)
  limits[1] <- limits[1] - 0.08 * diff(limits)
  colours <- tv_palette(ncol(means))
  tv_legend(colnames(means), colours, lty = c(1, 5)[seq_len(ncol(means))])
  # A hair wider, or the last mark falls off by a rounding error.
  tv_frame(range(time) + c(-1e-6, 1e-6), limits, "Tempo desde o evento (s)", ylab)
  ink <- graphics::par("fg")
  ends <- graphics::par("usr")[3:4]
  bar <- function(from, to, low, high, colour) graphics::rect(from, low, to, high, col = colour, border = NA)
  if (!is.null(window)) bar(window[1], window[2], ends[1], ends[2], grDevices::adjustcolor(ink, 0.06))
  graphics::abline(v = 0, h = 0, col = graphics::par("col.axis"), lwd = 1)
  for (i in seq_len(ncol(means))) {
    band <- c(means[, i] + half[, i], rev(means[, i] - half[, i]))
    graphics::polygon(c(time, rev(time)), band, col = grDevices::adjustcolor(colours[i], 0.2), border = NA)
    # In grey the second line still differs.
    graphics::lines(time, means[, i], col = colours[i], lwd = 2.2, lty = c(1, 5)[i])
  }
  if (any(found)) {
    half_step <- stats::median(diff(time)) / 2
    bar(time[found] - half_step, time[found] + half_step, limits[1], limits[1] + 0.025 * diff(limits), ink)
  }
}

# A row for each channel with its values over time in colours, from -limit (amber) over 0 (white) to limit (blue). A dark
# line marks what was "found", above the row where values are positive and below it where they are negative, since in grey
# both colours look the same. Both have a row for each time and a column for each channel.
tv_draw_channel_times <- function(time, values, found, limit = max(abs(values))) {
  step <- stats::median(diff(time))
  ends <- range(time) + c(-0.5, 0.5) * step
  tv_frame_rows(colnames(values), ends, "Tempo desde o evento (s)")
  colours <- t(tv_two_sided_colours(values / max(limit, 1e-300)))
  heights <- rev(seq_len(ncol(values)))
  for (i in seq_along(heights)) {
    row <- heights[i]
    graphics::rasterImage(colours[i, , drop = FALSE], ends[1], row - 0.33, ends[2], row + 0.33, interpolate = FALSE)
    marked <- time[found[, i]]
    if (length(marked) == 0) next
    at <- row + 0.39 * sign(values[found[, i], i])
    graphics::rect(marked - step / 2, at - 0.06, marked + step / 2, at + 0.06, col = graphics::par("fg"), border = NA)
  }
  graphics::abline(v = 0, col = graphics::par("fg"), lwd = 1)
}
