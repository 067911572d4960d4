# Takes power spectra apart: what falls steadily with frequency, and the rhythms that rise above it as peaks
# (Donoghue 2020).

# The parts of one spectrum, whose frequencies (Hz) are all above 0. Power is taken in decimal logarithms: without
# "knee" the aperiodic part is offset - exponent * log10(f), with one it is offset - log10(knee + f^exponent), where
# knee is "bend" (Hz) to the exponent. Peaks are Gaussians: at most "most" of them, with standard deviations within
# "widths" (Hz), higher than "least" and than "beyond" standard deviations of what is left.
#
# With "joint" all is fitted once more at the same time, and needless peaks go. The first steps alone leave exponents a few
# hundredths too steep, two tenths where a rhythm stands at an end of the range, and may tell one rhythm as several peaks.
#
# Gives offset, knee, bend, exponent, lower_exponent (over the lower two thirds of the frequencies), peaks (a data frame of
# frequency, height, width and clear: too high for chance), aperiodic and model (both at each frequency), r2 and error (the
# mean distance). What still rises at an end of the range belongs to the model, but is no peak: "cut" tells where.
tv_aperiodic <- function(frequency, power, knee = FALSE, widths = c(0.5, 4), most = 6, least = 0.05, beyond = 2.5,
                         joint = TRUE) {
  values <- log10(power)
  rest <- values - aperiodic_at(frequency, robust_aperiodic(frequency, values, knee))
  peaks <- find_spectral_peaks(frequency, rest, widths, most, least, beyond)
  if (!joint) peaks <- peaks[is_within_range(frequency, peaks), , drop = FALSE]
  peaks <- without_overlapping_peaks(peaks)
  if (nrow(peaks)) peaks <- fit_spectral_peaks(frequency, rest, peaks, widths)
  found <- fit_whole_spectrum(frequency, values, peaks, knee, if (joint) widths)
  if (joint) found <- without_needless_peaks(frequency, values, found, knee, widths, least, beyond)
  base <- found$base
  peaks <- found$peaks
  # A bend so far below the range changes nothing within it.
  if (base[2] < min(frequency) / 100) base[2] <- 0
  aperiodic <- aperiodic_at(frequency, base)
  model <- aperiodic + spectral_peaks_at(frequency, peaks)
  lower <- frequency <= min(frequency) + 2 / 3 * diff(range(frequency))
  list(
    offset = base[[1]], knee = if (base[2] > 0) base[[2]]^base[[3]] else 0, bend = base[[2]], exponent = base[[3]],
    lower_exponent = fit_aperiodic(frequency[lower], (values - model + aperiodic)[lower], knee)[[3]],
    peaks = describe_spectral_peaks(frequency, peaks, values - model, widths),
    cut = peaks[!is_within_range(frequency, peaks), 1], aperiodic = aperiodic, model = model,
    r2 = stats::cor(model, values)^2, error = mean(abs(model - values))
  )
}

# The peaks that have their summit within the range. A clear one is six times as high as what the scatter around the model
# makes of a Gaussian as wide. One that is as wide as it may be rather follows a bend of the background.
describe_spectral_peaks <- function(frequency, peaks, rest, widths) {
  peaks <- peaks[is_within_range(frequency, peaks), , drop = FALSE]
  peaks <- peaks[order(peaks[, 1]), , drop = FALSE]
  weight <- vapply(seq_len(nrow(peaks)), function(i) sqrt(sum(exp(-((frequency - peaks[i, 1]) / peaks[i, 3])^2))), 0)
  clear <- peaks[, 2] * weight > 6 * stats::sd(rest) & peaks[, 3] < 0.99 * widths[2]
  data.frame(frequency = peaks[, 1], height = peaks[, 2], width = peaks[, 3], clear = clear)
}

# The aperiodic part is three numbers: offset, bend (0 without a knee) and exponent.
aperiodic_at <- function(frequency, base) {
  base[1] - if (base[2] > 0) log10(base[2]^base[3] + frequency^base[3]) else base[3] * log10(frequency)
}

# Peaks stand only upwards, so that the lower points tell where the aperiodic part runs.
robust_aperiodic <- function(frequency, values, knee) {
  above <- pmax(0, values - aperiodic_at(frequency, fit_aperiodic(frequency, values, knee)))
  low <- above <= stats::quantile(above, 0.025, names = FALSE)
  fit_aperiodic(frequency[low], values[low], knee)
}

fit_aperiodic <- function(frequency, values, knee) {
  x <- log10(frequency)
  slope <- stats::cov(x, values) / stats::var(x)
  straight <- c(mean(values) - slope * mean(x), 0, -slope)
  if (!knee) return(straight)
  # From several bends, since the way to the best one may lead over a hill.
  ends <- range(frequency)
  bends <- exp(seq(log(ends[1]), log(ends[2]), length.out = 5)[-5])
  fits <- lapply(bends, function(bend) {
    steep <- max(0.5, -slope * 1.5)
    offset <- mean(values - aperiodic_at(frequency, c(0, bend, steep)))
    fit_within_limits(
      c(offset, log(bend), steep), values, function(p) bent_line(frequency, p), c(-Inf, log(ends[1] / 1000), 0.01),
      c(Inf, log(ends[2]), 10)
    )
  })
  best <- fits[[which.min(vapply(fits, `[[`, 0, "objective"))]]$par
  c(best[1], exp(best[2]), best[3])
}

# The aperiodic part with a knee and its derivatives by offset, the bend's logarithm and exponent.
bent_line <- function(frequency, p) {
  low <- exp(p[2] * p[3])
  high <- frequency^p[3]
  share <- low / (low + high)
  list(
    value = p[1] - log10(low + high),
    slopes = cbind(1, -share * p[3] / log(10), -(share * p[2] + (1 - share) * log(frequency)) / log(10))
  )
}

# Peaks one after the other, the highest first, each taken away before the next is sought: a row of centre, height and
# standard deviation for each.
find_spectral_peaks <- function(frequency, rest, widths, most, least, beyond) {
  peaks <- matrix(0, 0, 3)
  for (i in seq_len(most)) {
    top <- which.max(rest)
    height <- rest[top]
    if (height <= max(least, beyond * stats::sd(rest))) break
    # The width at half the height, by the side that falls sooner: the other may run into a neighbour.
    low <- which(rest <= height / 2)
    half <- if (length(low)) min(abs(frequency[low] - frequency[top])) else mean(widths)
    peaks <- rbind(peaks, c(frequency[top], height, min(max(half / sqrt(2 * log(2)), widths[1]), widths[2])))
    rest <- rest - spectral_peaks_at(frequency, peaks[i, , drop = FALSE])
  }
  peaks
}

# What rises towards an end of the range has its summit beyond it, or none.
is_within_range <- function(frequency, peaks) {
  pmin(peaks[, 1] - min(frequency), max(frequency) - peaks[, 1]) > peaks[, 3]
}

# Of two peaks in the same place the lower one is dropped.
without_overlapping_peaks <- function(peaks) {
  peaks <- peaks[order(peaks[, 1]), , drop = FALSE]
  repeat {
    last <- nrow(peaks)
    if (last < 2) return(peaks)
    close <- which(diff(peaks[, 1]) < 0.75 * (peaks[-1, 3] + peaks[-last, 3]))
    if (length(close) == 0) return(peaks)
    pair <- close[1] + 0:1
    peaks <- peaks[-pair[which.min(peaks[pair, 2])], , drop = FALSE]
  }
}

spectral_peaks_at <- function(frequency, peaks) {
  heights <- numeric(length(frequency))
  for (i in seq_len(nrow(peaks))) {
    heights <- heights + peaks[i, 2] * exp(-(frequency - peaks[i, 1])^2 / (2 * peaks[i, 3]^2))
  }
  heights
}

# The sum of Gaussians and its derivatives by each centre, height and standard deviation.
sum_of_gaussians <- function(frequency, p) {
  peaks <- matrix(p, ncol = 3)
  slopes <- matrix(0, length(frequency), length(p))
  count <- nrow(peaks)
  for (i in seq_len(count)) {
    away <- (frequency - peaks[i, 1]) / peaks[i, 3]
    bell <- exp(-away^2 / 2)
    slopes[, i] <- peaks[i, 2] * bell * away / peaks[i, 3]
    slopes[, count + i] <- bell
    slopes[, 2 * count + i] <- peaks[i, 2] * bell * away^2 / peaks[i, 3]
  }
  list(value = spectral_peaks_at(frequency, peaks), slopes = slopes)
}

# How far each peak may go from where it was found.
spectral_peak_limits <- function(peaks, widths, ends = c(-Inf, Inf)) {
  count <- nrow(peaks)
  list(
    low = c(pmax(peaks[, 1] - 3 * peaks[, 3], ends[1]), rep(0, count), rep(widths[1], count)),
    high = c(pmin(peaks[, 1] + 3 * peaks[, 3], ends[2]), rep(Inf, count), rep(widths[2], count))
  )
}

fit_spectral_peaks <- function(frequency, rest, peaks, widths) {
  limits <- spectral_peak_limits(peaks, widths, range(frequency))
  fit <- fit_within_limits(as.vector(peaks), rest, function(p) sum_of_gaussians(frequency, p), limits$low, limits$high)
  matrix(fit$par, ncol = 3)
}

# The aperiodic part that goes with peaks and, with "widths", both of them fitted anew together. "cost" says whether more
# peaks are worth having: what they leave unexplained and their number weigh as in Bayes's information criterion.
fit_whole_spectrum <- function(frequency, values, peaks, knee, widths = NULL) {
  base <- fit_aperiodic(frequency, values - spectral_peaks_at(frequency, peaks), knee)
  if (nrow(peaks) && !is.null(widths)) {
    # A summit may turn out to lie beyond the range.
    limits <- spectral_peak_limits(peaks, widths)
    ends <- range(frequency)
    own <- if (knee) 3 else 2
    line <- function(p) {
      if (knee) return(bent_line(frequency, p))
      list(value = p[1] - p[2] * log10(frequency), slopes = cbind(1, -log10(frequency)))
    }
    p <- fit_within_limits(
      c(if (knee) c(base[1], log(base[2]), base[3]) else base[-2], as.vector(peaks)), values,
      function(p) {
        below <- line(p[seq_len(own)])
        above <- sum_of_gaussians(frequency, p[-seq_len(own)])
        list(value = below$value + above$value, slopes = cbind(below$slopes, above$slopes))
      },
      c(if (knee) c(-Inf, log(ends[1] / 1000), 0.01) else c(-Inf, -Inf), limits$low),
      c(if (knee) c(Inf, log(ends[2]), 10) else c(Inf, Inf), limits$high)
    )$par
    base <- if (knee) c(p[1], exp(p[2]), p[3]) else c(p[1], 0, p[2])
    peaks <- matrix(p[-seq_len(own)], ncol = 3)
  }
  rest <- values - aperiodic_at(frequency, base) - spectral_peaks_at(frequency, peaks)
  cost <- length(values) * log(sum(rest^2)) + length(peaks) * log(length(values))
  list(base = base, peaks = peaks, rest = rest, cost = cost)
}

# The steps before find too many peaks: some only make up for a poor first guess, or stand beside another for one rhythm.
without_needless_peaks <- function(frequency, values, found, knee, widths, least, beyond) {
  heights <- found$peaks[, 2]
  limit <- max(least, beyond * stats::sd(found$rest))
  # The lowest first: it is the likeliest to go, and each try takes a fit.
  for (i in order(heights)) {
    fewer <- fit_whole_spectrum(frequency, values, found$peaks[-i, , drop = FALSE], knee, widths)
    if (heights[i] <= limit || fewer$cost < found$cost) {
      return(without_needless_peaks(frequency, values, fewer, knee, widths, least, beyond))
    }
  }
  found
}

# Least squares of a curve that gives its value and slopes (a column for each parameter), within limits.
fit_within_limits <- function(start, values, curve, low, high) {
  stats::nlminb(
    pmin(pmax(start, low), high), function(p) sum((curve(p)$value - values)^2) / 2,
    function(p) {
      now <- curve(p)
      drop(crossprod(now$slopes, now$value - values))
    },
    function(p) crossprod(curve(p)$slopes), lower = low, upper = high
  )
}
