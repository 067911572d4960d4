# Sliding means, gaps, runs and peaks: what slow and fast channels of one recording need alike.

# The mean of "width" samples around each sample. Near the ends there are fewer. A "balanced" window then shrinks on both
# sides, so that a steady rise stays one; the other loses only what is missing, so that waves still average out.
tv_moving_mean <- function(values, width, balanced = TRUE) {
  count <- length(values)
  place <- seq_len(count)
  half <- max(0, round((width - 1) / 2))
  before <- pmin(half, place - 1)
  after <- pmin(half, count - place)
  if (balanced) before <- after <- pmin(before, after)
  # Sums of values far from zero would lose digits.
  level <- mean(values)
  sums <- c(0, cumsum(values - level))
  (sums[place + after + 1] - sums[place - before]) / (before + after + 1) + level
}

# Works through a recording of one channel, opened without its samples, ten minutes at a time, and gives the list of
# answers. "work" gets the samples, with "margin" seconds more on either side for filters to settle, then the numbers of
# those that are its own, and the second of the first. Pieces begin at multiples of "step" samples. What is missing, or
# lies in a pause, is on a straight line between its neighbours.
tv_by_pieces <- function(recording, margin, work, told = function(share) NULL, step = 1) {
  rate <- recording$rate
  size <- ceiling(600 * rate / step) * step
  margin <- round(margin * rate)
  missing <- 0
  answers <- lapply(seq(0, recording$samples - 1, by = size), function(start) {
    told(start / recording$samples)
    from <- max(0, start - margin)
    end <- min(recording$samples, start + size)
    signal <- drop(recording$read(recording$channels$column, from, min(recording$samples, end + margin) - from))
    own <- start - from + seq_len(end - start)
    missing <<- missing + sum(!is.finite(signal[own]))
    signal[tv_in_pause(recording, (from + seq_along(signal) - 1) / rate)] <- NA
    work(tv_fill_gaps(signal), own, from / rate)
  })
  if (missing > 0) {
    tv_warn(
      "Em ", recording$channels$label, " faltam valores, ", tv_number(missing / rate), " s ao todo. Esses trechos foram ligados em ",
      "linha reta, e o que se mede neles não vale."
    )
  }
  answers
}

# A signal whose missing values lie on a straight line between their neighbours; 0 when all are missing.
tv_fill_gaps <- function(signal) {
  known <- which(is.finite(signal))
  if (length(known) == length(signal)) return(signal)
  if (length(known) < 2) return(rep(if (length(known)) signal[known] else 0, length(signal)))
  stats::approx(known, signal[known], seq_along(signal), rule = 2)$y
}

# A channel at about "rate" samples a second, each the mean around it: a list of values, rate and present, which is FALSE in
# pauses.
tv_read_slowly <- function(recording, rate) {
  step <- max(1, round(recording$rate / rate))
  values <- tv_by_pieces(recording, 1, function(signal, own, from) {
    tv_moving_mean(signal, step)[own[seq(1, length(own), by = step)]]
  }, step = step)
  values <- unlist(values)
  rate <- recording$rate / step
  list(values = values, rate = rate, present = !tv_in_pause(recording, (seq_along(values) - 1) / rate))
}

# The runs of what is TRUE, by their first and last places; those at most "gap" places apart are one.
tv_true_runs <- function(flags, gap = 1) {
  places <- which(flags)
  new <- diff(places) > max(1, gap)
  data.frame(first = places[c(TRUE, new)[seq_along(places)]], last = places[c(new, TRUE)[seq_along(places)]])
}

# The places of the local maxima.
tv_local_maxima <- function(values) {
  steps <- diff(values)
  which(steps[-length(steps)] > 0 & steps[-1] <= 0) + 1
}

# Which peaks remain when each must be "least" apart from the next: the higher one stays.
tv_keep_apart <- function(time, height, least) {
  kept <- seq_along(time)
  repeat {
    close <- diff(time[kept]) < least
    if (!any(close)) return(kept)
    rises <- diff(height[kept]) > 0
    by_next <- c(close & rises, FALSE)
    by_previous <- c(FALSE, close & !rises)
    beaten <- by_next | by_previous
    # Only what stays itself drives others out.
    out <- (by_next & !c(beaten[-1], FALSE)) | (by_previous & !c(FALSE, beaten[-length(beaten)]))
    kept <- kept[!out]
  }
}
