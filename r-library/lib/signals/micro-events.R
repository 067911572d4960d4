# Brief events of the EEG: interictal spikes, high-frequency oscillations (HFO), and slow waves with the spindles that
# ride on them.
#
# The detectors take continuous signals, a column each, and give a data frame with a row for each event: channel (the
# column's number), peak, onset and duration in seconds from the first sample, how many times its own limit the event
# reached (ratio), and its height from the lowest to the highest value. Every limit follows the signal's own background,
# without the hum of the mains and its harmonics, so its unit changes nothing. Missing values stand where a channel recorded
# nothing; they count neither as background nor as events.

# Spikes and sharp waves: the envelope between "low" and "high" Hz rises beyond "factor" times the background of a sliding
# "window" (s). "background" is "fundo", the envelope's median, or "moda", the mode and the median of a log-normal
# distribution fitted to it, added up (Janca 2015). The duration is measured at half the envelope's peak.
tv_find_spikes <- function(signals, rate, low = 10, high = 60, factor = 4.5, window = 5, background = "fundo") {
  every <- max(1, floor(rate / (4 * high)))
  envelope <- Mod(analytic(signals, rate, low, high, every, hum = FALSE))
  rate <- rate / every
  level <- if (background == "moda") log_normal_level else function(values) stats::median(values)
  each_channel(envelope, function(own, channel) {
    limit <- factor * sliding_level(own, round(window * rate), level)
    # What rises again so soon belongs to the same event.
    runs <- tv_true_runs(own > limit, 0.12 * rate)
    if (nrow(runs) == 0) return(NULL)
    found <- vapply(seq_len(nrow(runs)), function(i) {
      inside <- runs$first[i]:runs$last[i]
      peak <- inside[which.max(own[inside])]
      around <- max(1, runs$first[i] - round(0.25 * rate)):min(length(own), runs$last[i] + round(0.25 * rate))
      wide <- tv_true_runs(own[around] >= own[peak] / 2, 0.12 * rate)
      wide <- around[1] - 1 + unlist(wide[which(wide$last >= peak - around[1] + 1)[1], ])
      c(peak, wide)
    }, numeric(3))
    # What lies within 0.1 s of a gap or of the signal's ends may be only the cut edge of an oscillation.
    apart <- round(0.1 * rate)
    known <- !is.na(c(rep(NA, apart), own, rep(NA, apart)))
    found <- found[, known[found[2, ]] & known[found[3, ] + 2 * apart], drop = FALSE]
    if (ncol(found) == 0) return(NULL)
    data.frame(
      peak = (found[1, ] - 1) / rate, onset = (found[2, ] - 1) / rate, duration = (found[3, ] - found[2, ] + 1) / rate,
      ratio = own[found[1, ]] / limit[found[1, ]],
      height = apply(found, 2, function(event) {
        span(signals[((event[2] - 1) * every + 1):min(nrow(signals), event[3] * every), channel])
      })
    )
  })
}

# High-frequency oscillations (Staba 2002): the root mean square in 3 ms between "low" and "high" Hz lies more than
# "deviations" standard deviations above its mean for at least "shortest" seconds, with at least "peaks" successive peaks
# of the rectified signal three standard deviations above its mean. Mean and deviation are those of the signals as given.
# Also tells the frequency (Hz).
tv_find_fast_oscillations <- function(signals, rate, low = 80, high = 250, deviations = 5, shortest = 0.006, peaks = 6) {
  filtered <- Re(analytic(signals, rate, low, high, 1, hum = FALSE))
  size <- max(1, round(0.003 * rate))
  finer <- ceiling(8 * high / rate)
  each_channel(filtered, function(own, channel) {
    known <- !is.na(own)
    power <- c(0, cumsum(ifelse(known, own, 0)^2))
    before <- size %/% 2
    places <- seq_len(length(own) - size + 1)
    strength <- rep(NA_real_, length(own))
    strength[places + before] <- sqrt(pmax(0, power[places + size] - power[places]) / size)
    strength[!known] <- NA
    limit <- above_mean(strength, deviations)
    height <- above_mean(abs(own), 3)
    runs <- tv_true_runs(strength > limit, 0.01 * rate)
    runs <- runs[(runs$last - runs$first + 1) / rate >= shortest, ]
    if (nrow(runs) == 0) return(NULL)
    found <- vapply(seq_len(nrow(runs)), function(i) {
      inside <- runs$first[i]:runs$last[i]
      waves <- half_waves(own, runs$first[i], runs$last[i], round(0.015 * rate), finer)
      high_ones <- rle(waves$height > height)
      c(
        inside[which.max(strength[inside])], max(0, high_ones$lengths[high_ones$values]),
        rate * finer / 2 / mean(waves$length), span(own[inside])
      )
    }, numeric(4))
    events <- data.frame(
      peak = (found[1, ] - 1) / rate, onset = (runs$first - 1) / rate, duration = (runs$last - runs$first + 1) / rate,
      ratio = strength[found[1, ]] / limit, height = found[4, ], frequency = found[3, ]
    )
    events[found[2, ] >= peaks, ]
  })
}

# Slow waves from 0.16 to 1.25 Hz that last 0.8 to 2 s, from one fall through zero to the next, and where the spindle
# amplitude ("low" to "high" Hz) is largest within "reach" seconds of each trough: its delay (s) and the slow wave's phase
# there (0 at the positive peak, pi at the trough). "peak" is the trough and "height" the way from trough to peak. The
# columns chance_* hold what the phase's cosine and sine would be on average at any moment of that window.
tv_find_slow_waves <- function(signals, rate, low = 12, high = 16, reach = 1.2) {
  every <- max(1, floor(rate / (6 * high)))
  slow <- analytic(signals, rate, 0.16, 1.25, every, c(0.16, 0.5))
  spindles <- Mod(analytic(signals, rate, low, high, every, c(2, 2)))
  rate <- rate / every
  half <- round(reach * rate)
  found <- lapply(seq_len(ncol(slow)), function(channel) {
    wave <- Re(slow[, channel])
    falls <- which(wave[-length(wave)] >= 0 & wave[-1] < 0)
    length <- diff(falls) / rate
    kept <- which(length >= 0.8 & length <= 2)
    if (!length(kept)) return(NULL)
    ends <- vapply(kept, function(i) {
      inside <- (falls[i] + 1):falls[i + 1]
      c(inside[which.min(wave[inside])], max(wave[inside]))
    }, numeric(2))
    trough <- ends[1, ]
    whole <- trough > half & trough <= length(wave) - half
    places <- outer(trough[whole], -half:half, "+")
    around <- matrix(crests(spindles[, channel])[places], nrow(places))
    complete <- !is.na(rowSums(around)) & rowSums(around) > 0
    if (!any(complete)) return(NULL)
    whole[whole] <- complete
    places <- places[complete, , drop = FALSE]
    strongest <- cbind(seq_len(nrow(places)), max.col(around[complete, , drop = FALSE], "first"))
    phase <- matrix(Arg(slow[places, channel]), nrow(places))
    trough <- trough[whole]
    data.frame(
      channel = channel, peak = (trough - 1) / rate, onset = falls[kept[whole]] / rate, duration = length[kept[whole]],
      height = ends[2, whole] - wave[trough], delay = (strongest[, 2] - half - 1) / rate, phase = phase[strongest],
      chance_cos = rowMeans(cos(phase)), chance_sin = rowMeans(sin(phase)), chance_cos2 = rowMeans(cos(phase)^2),
      chance_cross = rowMeans(cos(phase) * sin(phase))
    )
  })
  do.call(rbind, found)
}

# How firmly spindles keep to a phase of the slow waves that tv_find_slow_waves() found: the mean phase, the strength
# from 0 to 1 (length of the mean vector), what strength chance alone would give, and the p against spindles that fall
# anywhere within the window around each trough.
tv_phase_coupling <- function(waves) {
  count <- nrow(waves)
  average <- c(mean(cos(waves$phase)), mean(sin(waves$phase)))
  chance <- c(mean(waves$chance_cos), mean(waves$chance_sin))
  cross <- mean(waves$chance_cross - waves$chance_cos * waves$chance_sin)
  spread <- matrix(c(
    mean(waves$chance_cos2 - waves$chance_cos^2), cross, cross, mean(1 - waves$chance_cos2 - waves$chance_sin^2)
  ), 2) / count
  away <- average - chance
  list(
    phase = atan2(average[2], average[1]), strength = sqrt(sum(average^2)),
    chance = sqrt(sum(chance^2) + sum(diag(spread))), p = exp(-sum(away * solve(spread, away)) / 2)
  )
}

# An amplitude where it is higher than on both sides, and 0 elsewhere. The highest value of a window may lie on its edge,
# on the slope of a spindle outside.
crests <- function(amplitude) {
  rises <- diff(amplitude) > 0
  amplitude * c(FALSE, rises[-length(rises)] & !rises[-1], FALSE)
}

# The analytic signal between two frequencies, whose modulus is the envelope, at every so many samples. The band's edges
# fall over "width" Hz; without "hum", mains hum and its harmonics are gone too. Few frequencies make a short transform
# back, which is most of the speed.
analytic <- function(signals, rate, low, high, every, width = pmax(2, c(low, high) / 4), hum = TRUE) {
  lost <- is.na(signals)
  count <- nrow(signals)
  # Before its first and after its last sample a signal goes on as in a mirror. A reflection through the end point, as in
  # tv_filter(), would change its level there, which looks like a spike.
  margin <- min(count - 1, ceiling(3 * rate / min(width, low))) %/% every * every
  before <- 1 + rev(seq_len(margin))
  after <- count - seq_len(margin)
  size <- every * stats::nextn(ceiling((count + 2 * margin) / every))
  frequency <- seq(0, min(rate / 2, high + width[2]), by = rate / size)
  rise <- pmin(1, pmax(0, 1 - (low - frequency) / min(width[1], low)))
  fall <- pmin(1, pmax(0, 1 - (frequency - high) / width[2]))
  response <- (1 - cos(pi * rise)) * (1 - cos(pi * fall)) / 2 / size
  if (!hum) {
    # Wider gaps would take something from every event.
    away <- pmin(abs(frequency - 50 * round(frequency / 50)), abs(frequency - 60 * round(frequency / 60)))
    response <- response * (1 - cos(pi * pmin(1, away / 0.5))) / 2
  }
  own <- seq_along(frequency)
  kept <- seq(1, count, by = every)
  found <- matrix(0i, length(kept), ncol(signals))
  for (i in seq_len(ncol(signals))) {
    signal <- tv_fill_gaps(signals[, i])
    # Beyond the mirror lies 0, and an amplifier's offset would ring there.
    signal <- signal - mean(signal)
    signal <- c(signal[before], signal, signal[after])
    spectrum <- stats::fft(c(signal, numeric(size - length(signal))))[own] * response
    found[, i] <- stats::fft(c(spectrum, complex(size / every - length(own))), inverse = TRUE)[margin / every + seq_along(kept)]
  }
  found[lost[kept, ]] <- NA
  found
}

each_channel <- function(data, find) {
  found <- lapply(seq_len(ncol(data)), function(channel) {
    events <- find(data[, channel], channel)
    if (NROW(events)) cbind(channel = channel, events)
  })
  do.call(rbind, found)
}

span <- function(values) diff(range(values, na.rm = TRUE))

above_mean <- function(values, deviations) {
  mean(values, na.rm = TRUE) + deviations * stats::sd(values, na.rm = TRUE)
}

# The level of windows that overlap by half, on straight lines between their middles. A window that is mostly missing
# has none.
sliding_level <- function(values, size, level) {
  count <- length(values)
  size <- min(size, count)
  starts <- unique(c(seq(0, count - size, by = max(1, size %/% 2)), count - size))
  # An envelope changes slowly: some hundreds of its values tell the level.
  some <- seq(1, size, by = max(1, size %/% 500))
  windows <- matrix(values[outer(some, starts, "+")], length(some))
  levels <- apply(windows, 2, function(window) {
    if (anyNA(window)) window <- window[!is.na(window)]
    if (length(window) < length(some) / 2) NA else level(window)
  })
  known <- !is.na(levels) & levels > 0
  if (!any(known)) return(rep(Inf, count))
  middles <- starts + (size + 1) / 2
  if (sum(known) == 1) return(rep(levels[known], count))
  stats::approx(middles[known], levels[known], seq_len(count), rule = 2)$y
}

log_normal_level <- function(values) {
  logs <- log(values[values > 0])
  exp(mean(logs) - stats::var(logs)) + exp(mean(logs))
}

# The half waves of an oscillation between two places: the height of each, and its length in samples that are "finer"
# times as close. A wave with few samples shows its peaks only between them.
half_waves <- function(signal, first, last, margin, finer) {
  from <- max(1, first - margin)
  to <- min(length(signal), last + margin)
  piece <- replace(signal[from:to], is.na(signal[from:to]), 0)
  if (finer > 1) {
    size <- length(piece)
    half <- (size + 1) %/% 2
    spectrum <- stats::fft(piece)
    spectrum <- c(spectrum[seq_len(half)], complex(size * finer - 2 * half + 1), rev(Conj(spectrum[seq_len(half)[-1]])))
    piece <- Re(stats::fft(spectrum, inverse = TRUE)) / size
  }
  inside <- piece[((first - from) * finer + 1):((last - from + 1) * finer)]
  signs <- rle(inside > 0)
  owner <- rep(seq_along(signs$lengths), signs$lengths)
  # The first and the last are cut.
  whole <- if (length(signs$lengths) > 2) signs$lengths[-c(1, length(signs$lengths))] else signs$lengths
  list(height = as.vector(tapply(abs(inside), owner, max)), length = whole)
}
