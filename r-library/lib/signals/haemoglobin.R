# From near-infrared light that went through the head to haemoglobin with oxygen (HbO) and without (HbR).

# How much light a channel lost (a column each), as the natural logarithm and against the channel's own mean.
tv_optical_density <- function(light) -log(light / rep(colMeans(light), each = nrow(light)))

# How strongly haemoglobin absorbs light: a row for each wavelength (nm), HbO and HbR in 1/(cm·M), by decimal logarithms.
tv_extinction <- function(wavelengths) {
  table <- utils::read.csv(file.path(Sys.getenv("TV_LIB_DIR"), "data", "haemoglobin.csv"))
  cbind(
    HbO = stats::approx(table$nm, table$HbO, wavelengths)$y, HbR = stats::approx(table$nm, table$HbR, wavelengths)$y
  )
}

# How many times longer than the distance from source to detector the way of light is, by wavelength (nm) and age (years):
# the differential pathlength factor of the forehead (Scholkmann and Wolf 2013).
tv_light_path <- function(wavelengths, age) {
  223.3 + 0.05624 * age^0.8493 - 5.723e-7 * wavelengths^3 + 0.001245 * wavelengths^2 - 0.9025 * wavelengths
}

# Changes of concentration in µM, columns HbO and HbR, from optical densities with a column for each wavelength.
# "paths" is how far each wavelength's light travels, in cm.
tv_haemoglobin <- function(density, wavelengths, paths) {
  found <- qr.solve(log(10) * tv_extinction(wavelengths) * paths, t(density))
  1e6 * t(found)
}

# The samples at which the head moved, as TRUE and FALSE: from one second to the next the mean of some signal (a column each)
# changes by more than "limit" robust standard deviations of such changes. Means of a second hide the steep rise of each
# heartbeat. Half a second around belongs to it.
tv_find_motion <- function(signals, rate, limit) {
  samples <- nrow(signals)
  second <- max(1, round(rate))
  moved <- logical(samples)
  if (limit == 0 || samples <= 2 * second) return(moved)
  means <- diff(apply(rbind(0, signals), 2, cumsum), second) / second
  change <- diff(means, second)
  usual <- apply(change, 2, stats::median)
  away <- abs(change - rep(usual, each = nrow(change)))
  jumps <- second + which(rowSums(away > rep(limit * apply(change, 2, stats::mad), each = nrow(change))) > 0)
  around <- round(rate / 2)
  places <- outer(jumps, -around:around, "+")
  moved[places[places >= 1 & places <= samples]] <- TRUE
  # What is still for less than a second between two movements belongs to them.
  runs <- rle(moved)
  short <- !runs$values & runs$lengths < rate
  short[c(1, length(short))] <- FALSE
  runs$values[short] <- TRUE
  inverse.rle(runs)
}

# Signals, a column each, without what movement did in the stretches that tv_find_motion() marks: "spline" takes the
# movement's smooth shape away and brings what follows back to the level before (Scholkmann 2010); "interpolacao" draws a
# straight line.
tv_mend_motion <- function(signals, moved, rate, method) {
  runs <- rle(moved)
  to <- cumsum(runs$lengths)
  from <- to - runs$lengths + 1
  # The level of a second does not depend on where in the pulse it begins.
  second <- max(1, round(rate))
  level <- function(rows) colMeans(signals[rows, , drop = FALSE])
  for (i in seq_along(to)) {
    rows <- from[i]:to[i]
    before <- if (i > 1) level(max(from[i - 1], from[i] - second):(from[i] - 1))
    if (method == "spline") {
      if (runs$values[i]) signals[rows, ] <- signals[rows, ] - apply(signals[rows, , drop = FALSE], 2, smooth_shape, rate)
      if (i > 1) {
        step <- level(from[i]:min(to[i], from[i] + second - 1)) - before
        signals[rows, ] <- signals[rows, ] - rep(step, each = length(rows))
      }
    } else if (runs$values[i]) {
      after <- if (i < length(to)) level(to[i] + 1:min(second, runs$lengths[i + 1])) else before
      if (is.null(before)) before <- after
      if (is.null(before)) next
      signals[rows, ] <- outer(rep(1, length(rows)), before) + outer(seq_along(rows) / (length(rows) + 1), after - before)
    }
  }
  signals
}

# The smoothing spline that weighs closeness with 0.99 and smoothness with 0.01, over seconds.
smooth_shape <- function(signal, rate) {
  count <- length(signal)
  if (count < 4) return(rep(mean(signal), count))
  time <- seq_len(count) / rate
  stats::smooth.spline(time, signal, lambda = 0.01 / 0.99 / (time[count] - time[1])^3, all.knots = TRUE)$y
}
