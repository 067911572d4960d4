# Spectra by Welch's method and the power in their bands.

# The power spectral density of signals, a column each: a list of frequency (Hz), power (unit² a Hz, a column
# for each signal) and segments (how many were averaged for each). The segments last "window" seconds, overlap
# by a fraction and are faded by a Hann window; "detrend" takes mean and linear drift from each. Segments with
# missing values are left out.
tv_spectrum <- function(data, rate, window = 4, overlap = 0.5, detrend = TRUE) {
  data <- as.matrix(data)
  size <- segment_size(window, rate, nrow(data))
  starts <- (seq_len(segments_in(nrow(data), size, overlap)) - 1) * segment_step(size, overlap)
  place <- outer(seq_len(size), as.integer(starts), "+")
  taper <- 0.5 - 0.5 * cos(2 * pi * (seq_len(size) - 1) / size)
  time <- seq_len(size) - (size + 1) / 2
  # Mean and slope, as directions of length one.
  drift <- cbind(rep(1 / sqrt(size), size), time / sqrt(sum(time^2)))
  kept <- seq_len(size %/% 2 + 1)
  sided <- rep(2, length(kept))
  sided[c(1, if (size %% 2 == 0) length(kept))] <- 1

  segments <- stats::setNames(numeric(ncol(data)), colnames(data))
  power <- matrix(NA_real_, length(kept), ncol(data), dimnames = list(NULL, colnames(data)))
  for (k in seq_len(ncol(data))) {
    pieces <- data[, k][place]
    dim(pieces) <- dim(place)
    found <- crossprod(drift, pieces)
    complete <- is.finite(colSums(found))
    if (!any(complete)) next
    if (detrend) pieces <- pieces - drift %*% found
    if (!all(complete)) pieces <- pieces[, complete, drop = FALSE]
    waves <- stats::mvfft(pieces * taper)[kept, , drop = FALSE]
    segments[k] <- ncol(pieces)
    # Rounding would leave the constant of an unplugged electrode some power.
    constant <- diff(range(data[, k], na.rm = TRUE)) == 0
    power[, k] <- if (constant) 0 else rowMeans(Re(waves)^2 + Im(waves)^2) * sided / (rate * sum(taper^2))
  }
  list(frequency = (kept - 1) * rate / size, power = power, segments = segments)
}

# The same of a recording opened without its samples, read piece by piece. No segment crosses from one stretch
# (see tv_stretches) to another. "progress" is the part of the run's progress that this takes.
tv_recording_spectrum <- function(recording, stretches = tv_stretches(recording), window = 4, overlap = 0.5,
                                  detrend = TRUE, progress = c(0, 100)) {
  rate <- recording$rate
  first <- round(stretches$from * rate)
  samples <- round(stretches$to * rate) - first
  size <- segment_size(window, rate, max(samples, 0))
  step <- segment_step(size, overlap)
  number <- segments_in(samples, size, overlap)
  if (sum(number) == 0) {
    longest <- max(stretches$to - stretches$from)
    tv_fail(
      "O trecho contínuo mais longo tem ", tv_number(longest), " s, menos que um segmento de ",
      tv_number(window), " s. Escolha segmentos mais curtos."
    )
  }
  Reduce(add_spectra, tv_read_segments(recording, first, number, size, step, function(data) {
    tv_spectrum(data, rate, size / rate, overlap, detrend)
  }, function(share) tv_progress(progress[1] + diff(progress) * share, "Calculando os espectros")))
}

# The power of each signal from one frequency up to, but not including, another.
tv_band_power <- function(spectrum, low, high) {
  inside <- tv_in_band(spectrum$frequency, low, high)
  colSums(spectrum$power[inside, , drop = FALSE]) * spectrum$frequency[2]
}

# Which of evenly spaced frequencies lie from one up to another, which with "through" belongs to them. Rounded times make
# 199.9999 Hz of 200, so that what lies within a hundredth of a step of an edge lies on it.
tv_in_band <- function(frequency, low, high, through = FALSE) {
  near <- (frequency[2] - frequency[1]) / 100
  frequency >= low - near & frequency < high + if (through) near else -near
}

# The usual bands of the EEG, in Hz.
tv_eeg_bands <- function() {
  data.frame(
    name = c("Delta", "Teta", "Alfa", "Beta", "Gama"), low = c(0.5, 4, 8, 13, 30), high = c(4, 8, 13, 30, 45)
  )
}

# A length with small prime factors, which the Fourier transform needs to be fast: with the usual rates it is
# the one that was asked for. It is never longer than the longest stretch, where that has room for what was asked for, give or
# take a sample.
segment_size <- function(window, rate, longest) {
  asked <- max(8, round(window * rate))
  factors <- c(2, 3, 5, 7, 11, 13)
  size <- stats::nextn(asked, factors)
  if (size <= longest || asked > longest + 1) return(size)
  shorter <- seq(longest, 8)
  shorter[stats::nextn(shorter, factors) == shorter][1]
}

segment_step <- function(size, overlap) size - floor(size * overlap)

segments_in <- function(samples, size, overlap) {
  pmax(0, floor((samples - size) / segment_step(size, overlap)) + 1)
}

add_spectra <- function(a, b) {
  if (is.null(a)) return(b)
  segments <- a$segments + b$segments
  part <- function(spectrum) {
    share <- ifelse(segments > 0, spectrum$segments / segments, 0)
    replace(spectrum$power, is.na(spectrum$power), 0) * rep(share, each = nrow(spectrum$power))
  }
  power <- part(a) + part(b)
  power[, segments == 0] <- NA
  list(frequency = a$frequency, power = power, segments = segments)
}
