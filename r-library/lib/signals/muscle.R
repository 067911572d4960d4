# The activity of muscles in an EMG.

# The envelope of a channel, opened without its samples: the root mean square over "window" seconds of what lies within a
# band (Hz). A list of values and rate.
tv_muscle_envelope <- function(recording, band, window, told = function(share) NULL) {
  design <- tv_design_filter(recording$rate, band[1], band[2], type = "butterworth", order = 2)
  # Five values a window are enough for what is left.
  step <- max(1, floor(window / 5 * recording$rate))
  pieces <- tv_by_pieces(recording, 2, function(signal, own, from) {
    power <- tv_moving_mean(drop(tv_apply_filter(design, signal))^2, window * recording$rate)
    sqrt(pmax(0, power[own[seq(1, length(own), by = step)]]))
  }, told, step)
  list(values = unlist(pieces), rate = recording$rate / step)
}

# Where an envelope lies above a threshold: onset and duration (s). Gaps shorter than "window" seconds don't end an
# activation, and none is shorter than that.
tv_activations <- function(envelope, threshold, window) {
  runs <- tv_true_runs(envelope$values > threshold, window * envelope$rate)
  found <- data.frame(onset = (runs$first - 1) / envelope$rate, duration = (runs$last - runs$first + 1) / envelope$rate)
  found[found$duration >= window, ]
}
