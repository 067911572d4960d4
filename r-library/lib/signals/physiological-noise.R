# What heartbeats and breaths add to the signal of functional MRI, as a function of where in its cycle each was when a
# volume was acquired (RETROICOR, Glover 2000).

# The phase of the heart at some times (s): it grows by 2π from each beat to the next. Beyond the first and the last beat it
# goes on at the pace of the nearest interval, for one beat at most. Further out it is NA, and where beats were lost.
tv_heart_phase <- function(beats, times) {
  beats <- sort(beats)
  count <- length(beats)
  if (count < 2) return(rep(NA_real_, length(times)))
  beats <- c(2 * beats[1] - beats[2], beats, 2 * beats[count] - beats[count - 1])
  phase <- 2 * pi * (stats::approx(beats, seq_along(beats), times)$y %% 1)
  pace <- diff(beats)
  replace(phase, which(pace[findInterval(times, beats, all.inside = TRUE)] > 3 * stats::median(pace)), NA)
}

# The phase of the breathing that tv_read_breathing() prepared: π times the share of the recording in which the chest was
# emptier, below zero while it empties; NA in pauses.
tv_breath_phase <- function(breathing, times) {
  values <- breathing$values
  share <- (rank(values, "keep", "min") - 1) / sum(!is.na(values))
  slope <- sign(c(diff(values), 0) + c(0, diff(values)))
  place <- round(times * breathing$rate) + 1
  place[place < 1 | place > length(values)] <- NA
  pi * share[place] * slope[place]
}

# The regressors of a phase: a cosine and a sine for each of so many harmonics, named after "name".
tv_retroicor <- function(phase, harmonics, name) {
  do.call(cbind, lapply(seq_len(harmonics), function(m) {
    columns <- cbind(cos(m * phase), sin(m * phase))
    colnames(columns) <- paste0(name, c("_cos", "_sen"), m)
    columns
  }))
}
