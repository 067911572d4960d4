# Hours of EEG in a few numbers for each epoch: amplitude-integrated EEG, spectrum and suppression.

# Measures a derivation epoch by epoch. "read" gives the samples from a place (from 0) on as a matrix in µV, a column for
# each electrode: with two, the second is taken from the first. "breaks" are samples before which the recorder had
# paused. What isn't asked for is NULL:
#   aeeg: band (Hz), window (s) in which the amplitude from peak to peak is taken, and percentile of the lower margin;
#   suppression: band, threshold (µV), and least, how many seconds below it count;
#   spectrum: window (s) and highest frequency.
# Gives epochs (a data frame of from, to and present, the number with signal, all in samples, and the measures), frequency
# and power (µV²/Hz, a column for each epoch), and the stretches "suppressed" and "lost", in samples. An epoch without
# signal for more than half of its time has no measures.
tv_trends <- function(read, samples, rate, epoch, breaks = numeric(0), aeeg = NULL, suppression = NULL, spectrum = NULL,
                      told = function(share) NULL) {
  size <- round(epoch * rate)
  count <- ceiling(samples / size)
  if (!is.null(aeeg)) aeeg$filter <- tv_design_filter(rate, aeeg$band[1], aeeg$band[2], width = 1)
  # A short memory, so that a burst doesn't ring on into the silence after it.
  if (!is.null(suppression)) {
    suppression$filter <- tv_design_filter(rate, suppression$band[1], suppression$band[2], type = "butterworth", order = 2)
  }
  measures <- list(aeeg = aeeg, suppression = suppression, spectrum = spectrum)
  margin <- ceiling(rate * (2 + 3 / min(1, aeeg$band, suppression$band)))
  # About half an hour at a time, in whole epochs.
  at_once <- max(1, floor(1800 * rate / size)) * size
  blocks <- lapply(seq(0, samples - 1, by = at_once), function(start) {
    told(start / samples)
    end <- min(samples, start + at_once)
    from <- max(0, start - margin)
    data <- read(from, min(samples, end + margin) - from)
    pauses <- breaks[breaks > from & breaks < from + nrow(data)] - from + 1
    measure_block(data, start - from + seq_len(end - start), start, pauses, size, rate, measures)
  })
  gather <- function(name, bind) do.call(bind, lapply(blocks, `[[`, name))
  from <- (seq_len(count) - 1) * size
  epochs <- data.frame(from = from, to = pmin(samples, from + size), present = gather("present", c))
  enough <- epochs$present >= size / 2
  found <- list(lost = joined_stretches(gather("lost", rbind)))
  if (!is.null(aeeg)) epochs[c("lower", "upper")] <- t(gather("margins", cbind))
  if (!is.null(suppression)) {
    runs <- joined_stretches(gather("quiet", rbind))
    found$suppressed <- runs[runs$to - runs$from >= suppression$least * rate, ]
    epochs <- cbind(epochs, suppression_by_epoch(epochs, found, suppression$least * rate, size, rate))
  }
  epochs[!enough, -(1:3)] <- NA
  if (!is.null(spectrum)) {
    found$power <- gather("power", cbind)
    found$power[, !enough] <- NA
    found$frequency <- blocks[[1]]$frequency
  }
  c(list(epochs = epochs), found)
}

# The measures of some whole epochs of "size" samples: the rows "own" of the data, which begin at the sample "start" of the
# recording. The rows around them are for the filters, which don't reach across pauses.
measure_block <- function(data, own, start, pauses, size, rate, measures) {
  signal <- if (ncol(data) > 1) data[, 1] - data[, 2] else data[, 1]
  # Two electrodes that touch through the gel show the same: their difference is no silence either.
  lost <- is_lost_signal(cbind(data, if (ncol(data) > 1) signal), rate)
  filtered <- function(design) filter_between_pauses(signal, lost, pauses, design)[own]
  gone <- replace(lost, pauses, TRUE)[own]
  by_epoch <- function(values) matrix(c(values, rep(NA, -length(values) %% size)), size)
  found <- list(present = colSums(!by_epoch(gone), na.rm = TRUE), lost = flagged_stretches(gone, start))

  aeeg <- measures$aeeg
  if (!is.null(aeeg)) {
    shown <- by_epoch(replace(filtered(aeeg$filter), gone, NA))
    found$margins <- amplitude_margins(shown, round(aeeg$window * rate), aeeg$percentile)
  }
  suppression <- measures$suppression
  if (!is.null(suppression)) {
    runs <- flagged_stretches(abs(filtered(suppression$filter)) < suppression$threshold & !gone, start)
    # Short ones only matter where the next block may go on with them.
    found$quiet <- runs[
      runs$to - runs$from >= suppression$least * rate | runs$from == start | runs$to == start + length(own),
    ]
  }
  spectrum <- measures$spectrum
  if (!is.null(spectrum)) {
    density <- tv_spectrum(by_epoch(replace(signal[own], gone, NA)), rate, spectrum$window)
    shown <- tv_in_band(density$frequency, 0, spectrum$highest, through = TRUE)
    found$frequency <- density$frequency[shown]
    found$power <- density$power[shown, , drop = FALSE]
  }
  found
}

# A signal that stands still for a second comes from no head: an electrode is off, or the recorder is at its limit. Filters
# may have left a trace there, far below the noise of any amplifier.
is_lost_signal <- function(data, rate) {
  lost <- logical(nrow(data))
  for (k in seq_len(ncol(data))) {
    signal <- data[, k]
    missing <- !is.finite(signal)
    still <- flagged_stretches(!missing[-1] & !missing[-length(signal)] & abs(diff(signal)) < 0.01, 0)
    still <- still[still$to - still$from >= rate - 1, ]
    lost <- lost | missing
    for (i in seq_len(nrow(still))) lost[(still$from[i] + 1):(still$to[i] + 1)] <- TRUE
  }
  lost
}

# Each part between pauses by itself, with straight lines where the signal is lost.
filter_between_pauses <- function(signal, lost, pauses, design) {
  parts <- split(replace(signal, lost, NA), findInterval(seq_along(signal), pauses))
  unlist(lapply(parts, function(part) tv_apply_filter(design, tv_fill_gaps(part))), use.names = FALSE)
}

# The stretches in which flags are TRUE: from (counted on from "start") up to, but not including, to.
flagged_stretches <- function(flags, start) {
  runs <- tv_true_runs(flags)
  data.frame(from = start + runs$first - 1, to = start + runs$last)
}

# Stretches that were cut where one block ends and the next begins.
joined_stretches <- function(runs) {
  goes_on <- runs$from[-1] == runs$to[-nrow(runs)]
  if (nrow(runs) < 2) return(runs)
  data.frame(from = runs$from[c(TRUE, !goes_on)], to = runs$to[c(!goes_on, TRUE)])
}

# The lower and the upper margin of each epoch, in two rows.
amplitude_margins <- function(data, window, percentile) {
  per_epoch <- nrow(data) %/% window
  pieces <- matrix(data[seq_len(per_epoch * window), ], window)
  high <- low <- pieces[1, ]
  for (i in seq_len(window)) {
    high <- pmax(high, pieces[i, ])
    low <- pmin(low, pieces[i, ])
  }
  apply(
    matrix(high - low, per_epoch), 2, stats::quantile, c(percentile, 100 - percentile) / 100, na.rm = TRUE, names = FALSE
  )
}

# The suppressed share of each epoch (%), and the bursts that begin in it: activity between two suppressions, at least as
# long as a suppression has to be and no longer than an epoch.
suppression_by_epoch <- function(epochs, found, least, size, rate) {
  runs <- found$suppressed
  within <- function(runs, from, to) samples_covered(runs, to) - samples_covered(runs, from)
  bursts <- data.frame(from = runs$to[-nrow(runs)], to = runs$from[-1])
  length <- bursts$to - bursts$from
  bursts <- bursts[length >= least & length <= size & within(found$lost, bursts$from, bursts$to) == 0, ]
  epoch <- factor(bursts$from %/% size + 1, seq_len(nrow(epochs)))
  data.frame(
    ratio = 100 * within(runs, epochs$from, epochs$to) / epochs$present, bursts = as.vector(table(epoch)),
    burst_length = as.vector(tapply((bursts$to - bursts$from) / rate, epoch, mean))
  )
}

# How many samples before each place lie in stretches.
samples_covered <- function(runs, places) {
  if (nrow(runs) == 0) return(numeric(length(places)))
  before <- findInterval(places, runs$from)
  whole <- c(0, cumsum(runs$to - runs$from))
  last <- pmax(before, 1)
  ifelse(before == 0, 0, whole[last] + pmin(places, runs$to[last]) - runs$from[last])
}
