# Heartbeats in an ECG, and how much the intervals between them vary.

# Finds the beats of a recording of one channel, opened without its samples, as Pan and Tompkins (1985) do: the energy of
# steep slopes within a band (Hz), summed over a window, and a height that tells beats from noise. "window" and
# "refractory" are in seconds. Filters shift peaks, so each is sought in the raw trace. Gives "time" (s, between the
# samples) and "height" (above the trace beside the beat; below zero where the beat points down).
tv_find_beats <- function(recording, band = c(5, 15), window = 0.15, refractory = 0.2, told = function(share) NULL) {
  rate <- recording$rate
  design <- tv_design_filter(rate, band[1], band[2], type = "butterworth", order = 2)
  # The five points of the published difference span 20 ms.
  reach <- max(1, round(0.01 * rate))
  near <- max(1, round(0.008 * rate))
  # Without the mains, whose waves are all alike.
  plain <- tv_design_filter(rate, 2, min(35, 0.4 * rate), type = "butterworth")
  pieces <- tv_by_pieces(recording, 3, function(signal, own, from) {
    if (length(signal) < rate) return(NULL)
    slope <- diff(drop(tv_apply_filter(design, signal)), 2 * reach)
    energy <- tv_moving_mean(c(numeric(reach), slope^2, numeric(reach)), window * rate)
    place <- tv_local_maxima(energy)
    place <- place[tv_keep_apart(place / rate, energy[place], refractory)]
    place <- place[place >= own[1] & place <= own[length(own)]]
    if (length(place) == 0) return(NULL)
    up <- raw_peaks(signal, place, round(window / 2 * rate), near)
    down <- raw_peaks(-signal, place, round(window / 2 * rate), near)
    found <- data.frame(
      centre = from + (place - 1) / rate, energy = energy[place], up = from + (up$place - 1) / rate, height = up$height,
      down = from + (down$place - 1) / rate, depth = down$height
    )
    top <- ifelse(up$height >= down$height, up$place, down$place)
    found$shape <- shapes_at(drop(tv_apply_filter(plain, signal)), top, rate)
    found
  }, told)
  found <- do.call(rbind, pieces)
  none <- data.frame(time = numeric(0), height = numeric(0))
  if (is.null(found)) return(none)
  # Where the recorder paused the trace jumps, which looks like a beat.
  for (pause in recording$breaks) found <- found[abs(found$centre - pause) > window, ]
  # Where it stands still there is nothing but rounding.
  found <- found[!tv_in_pause(recording, found$centre) & pmax(found$height, found$depth) > 0, ]
  found <- found[are_beats(found$centre, found$energy), ]
  found <- found[are_of_a_heart(found$shape), ]
  if (nrow(found) == 0) return(none)

  # All beats are taken at the same wave, except those that clearly point the other way.
  upwards <- stats::median(found$height) >= stats::median(found$depth)
  up <- if (upwards) found$depth < 2 * found$height else found$height > 2 * found$depth
  beats <- data.frame(time = ifelse(up, found$up, found$down), height = ifelse(up, found$height, -found$depth))
  beats <- beats[tv_keep_apart(beats$time, abs(beats$height), refractory), ]
  rownames(beats) <- NULL
  beats
}

# The intervals that end at each beat but the first: "time" (s) of that beat, "interval" (ms) and whether it is "suspect",
# by departing more than "tolerance" % from the median of the five around it. There is none over a pause of the recorder, nor
# where it would be three times as long as usual: there beats were lost with the signal.
tv_beat_intervals <- function(beats, tolerance = 20, breaks = numeric(0)) {
  beats <- sort(beats)
  whole <- diff(findInterval(beats, sort(breaks))) == 0
  intervals <- data.frame(time = beats[-1], interval = 1000 * diff(beats))[whole, ]
  usual <- running_median(intervals$interval, 5)
  intervals$suspect <- abs(intervals$interval / usual - 1) > tolerance / 100
  intervals[intervals$interval < 3 * usual, ]
}

# The pace (a minute) at which moments follow one another as heartbeats do, some of which may be missing: most intervals last
# one, two or three times something between 0.45 and 1.5 s. NA for all others.
tv_heart_pace <- function(time) {
  steps <- diff(sort(time))
  periods <- seq(0.45, 1.5, by = 0.02)
  found <- vapply(periods, function(period) {
    times <- round(steps / period)
    told <- times >= 1 & times <= 3
    fits <- told & abs(steps / period - times) < 0.15
    c(sum(told), sum(fits), sum(fits & times == 1))
  }, numeric(3))
  # By chance three in ten fit.
  p <- stats::pbinom(found[2, ] - 1, found[1, ], 0.3, lower.tail = FALSE) * length(periods)
  fits <- p < 0.001 & found[2, ] >= 0.6 * length(steps) & found[3, ] >= 0.25 * found[2, ]
  if (any(fits)) 60 / periods[fits][which.max(found[2, fits])] else NA
}

# What the intervals tell in time (Task Force 1996): the mean rate (a minute), the mean interval, sdnn and rmssd (ms), and
# pnn50 (%), the share of neighbours more than 50 ms apart. Differences are only taken between intervals that follow one
# another.
tv_heart_variability <- function(intervals) {
  interval <- intervals$interval
  follows <- abs(diff(intervals$time) - interval[-1] / 1000) < 1e-6
  steps <- diff(interval)[follows]
  list(
    rate = 60000 / mean(interval), mean = mean(interval), sdnn = stats::sd(interval), rmssd = sqrt(mean(steps^2)),
    pnn50 = 100 * mean(abs(steps) > 50)
  )
}

# The spectrum of intervals, as they are and without being resampled: frequency (Hz) up to 0.4, and power (ms²/Hz).
tv_interval_spectrum <- function(intervals) {
  span <- diff(range(intervals$time))
  first <- ceiling(HEART_BANDS$low[1] * span - 0.01)
  frequency <- seq(first, max(first, ceiling(HEART_BANDS$high[3] * span) - 1)) / span
  power <- tv_lomb_scargle(intervals$time, intervals$interval - mean(intervals$interval), frequency)
  # Where beats were lost, neighbouring frequencies tell the same once more.
  gaps <- diff(intervals$time) - intervals$interval[-1] / 1000
  lost <- sum(gaps[gaps > 2 * stats::median(intervals$interval) / 1000])
  data.frame(frequency, power = 2 * power * (span - lost) / nrow(intervals))
}

# The power (ms²) of a spectrum of intervals in each band of heart-rate variability.
tv_heart_bands <- function(spectrum) {
  power <- vapply(seq_len(nrow(HEART_BANDS)), function(i) {
    inside <- tv_in_band(spectrum$frequency, HEART_BANDS$low[i], HEART_BANDS$high[i])
    sum(spectrum$power[inside]) * diff(spectrum$frequency[1:2])
  }, 0)
  cbind(HEART_BANDS, power)
}

HEART_BANDS <- data.frame(name = c("VLF", "LF", "HF"), low = c(0.003, 0.04, 0.15), high = c(0.04, 0.15, 0.4))

# The periodogram of Lomb and Scargle for values at uneven times, at evenly spaced frequencies.
tv_lomb_scargle <- function(time, values, frequency) {
  time <- time - time[1]
  waves <- sum_waves(time, values, frequency)
  double <- sum_waves(2 * time, rep(1, length(time)), frequency)
  # Seen from here sines and cosines are independent.
  turned <- waves * exp(-0.5i * Arg(double))
  Re(turned)^2 / (length(time) + Mod(double)) + Im(turned)^2 / (length(time) - Mod(double))
}

# The sum of values · exp(2πi · frequency · time) for each frequency. Each is reached by a long step and a short one, so
# that a few sines give all: a day has 100,000 beats and 34,000 frequencies.
sum_waves <- function(time, values, frequency) {
  count <- length(frequency)
  short <- ceiling(sqrt(count))
  step <- if (count > 1) frequency[2] - frequency[1] else 0
  total <- 0
  for (some in split(seq_along(time), seq_along(time) %/% 10000)) {
    turn <- 2i * pi * time[some]
    near <- exp(outer(turn, step * (seq_len(short) - 1)))
    far <- values[some] * exp(outer(turn, frequency[seq(1, count, by = short)]))
    total <- total + crossprod(near, far)
  }
  total[seq_len(count)]
}

# The highest point of the trace within "half" samples of each place, and its height above the window's ends. A parabola
# through the samples "near" it puts it between them, and keeps noise from choosing one.
raw_peaks <- function(signal, place, half, near) {
  half <- max(near + 1, half)
  samples <- function(place, reach) {
    matrix(signal[pmin(length(signal), pmax(1, outer(place, -reach:reach, "+")))], length(place))
  }
  around <- samples(place, half)
  at <- max.col(around, "first")
  top <- place + at - half - 1
  shift <- vertex(samples(top, near))
  list(place = top + shift, height = around[cbind(seq_along(at), at)] - (around[, 1] + around[, 2 * half + 1]) / 2)
}

# How far from the middle of each row the parabola that fits it best has its top.
vertex <- function(rows) {
  reach <- (ncol(rows) - 1) / 2
  place <- -reach:reach
  slope <- drop(rows %*% place) / sum(place^2)
  square <- place^2 - mean(place^2)
  bend <- drop(rows %*% square) / sum(square^2)
  ifelse(bend < 0, pmin(reach, pmax(-reach, -slope / 2 / pmin(bend, -1e-300))), 0)
}

# Which peaks of energy are beats. The whole recording is here, so the level of the beats is what is usual around: unlike a
# level carried from beat to beat, a burst of movement doesn't raise it.
are_beats <- function(time, energy) {
  block <- time %/% 2
  blocks <- unique(block)
  around <- function(values, of) running_median(vapply(split(values, factor(of, blocks)), max, 0), 15)[match(block, blocks)]
  signal <- around(energy, block)
  # Where the electrode is off there are only small peaks, and none is a beat.
  signal <- pmax(signal, 0.05 * stats::median(signal))
  threshold <- 0.25 * signal
  beat <- energy > threshold
  # In a pause as long as 1.66 intervals a lower peak will do.
  found <- time[beat]
  if (length(found) > 2) {
    pauses <- diff(found) > 1.66 * running_median(diff(found), 9)
    beat <- beat | (c(FALSE, pauses, FALSE)[findInterval(time, found) + 1] & energy > threshold / 2)
  }
  # So soon after a beat a peak of less than half its slope is the T wave.
  which <- which(beat)
  soon <- c(Inf, diff(time[which])) < 0.36
  beat[which[soon & energy[which] < 0.25 * c(0, energy[which[-length(which)]])]] <- FALSE
  beat
}

# The trace from 60 ms before each top to 60 ms after it, a row each of length one.
shapes_at <- function(signal, top, rate) {
  places <- outer(top, seq(-0.06, 0.06, by = 0.01) * rate, "+")
  shapes <- matrix(stats::approx(seq_along(signal), signal, places, rule = 2)$y, length(top))
  shapes / pmax(sqrt(rowSums(shapes^2)), 1e-300)
}

# Which beats are a heart's, and not the noise of an electrode that has fallen off, which has peaks too: of the thirty around,
# each looks like the next or, where every other one is an extra beat, like the one after that.
are_of_a_heart <- function(shape) {
  count <- nrow(shape)
  if (count < 5) return(!logical(count))
  place <- seq_len(count)
  like <- function(step) {
    other <- ifelse(place + step > count, place - step, place + step)
    rowSums(shape * shape[other, , drop = FALSE])
  }
  tv_moving_mean(pmax(like(1), like(2)), 31, balanced = FALSE) > 0.6
}

running_median <- function(values, width) {
  width <- min(width, length(values) - 1 + length(values) %% 2)
  if (width < 3) values else as.numeric(stats::runmed(values, width))
}
