# Recordings: where electrodes lie, what they pick up, and the files that hold it.

channels <- c(
  "Fp1", "Fp2", "F7", "F3", "Fz", "F4", "F8", "T3", "C3", "Cz", "C4", "T4", "T5", "P3", "Pz", "P4", "T6",
  "O1", "O2"
)
places <- tv_standard_positions(channels) / 95
near <- function(electrode) exp(-rowSums(sweep(places, 2, places[electrode, ])^2) / 0.8)
# Neighbours share their background.
shared <- exp(-as.matrix(dist(places))^2 / 0.5)

# Noise whose power density (µV²/Hz) is a function of the frequency.
noise_of <- function(count, rate, density) {
  frequency <- (seq_len(count) - 1) * rate / count
  frequency <- pmin(frequency, rate - frequency)
  waves <- stats::fft(rnorm(count)) * sqrt(density(frequency) * rate / 2)
  Re(stats::fft(waves, inverse = TRUE)) / count
}

# Rest with eyes closed, open, closed: the 10 Hz rhythm at the back of the head comes and goes.
record_rest <- function() {
  set.seed(22)
  rate <- 200
  blocks <- data.frame(
    onset = c(0, 20, 40), duration = 20, trial_type = c("olhos_fechados", "olhos_abertos", "olhos_fechados")
  )
  time <- seq_len(60 * rate) / rate
  closed <- time <= 20 | time > 40
  back <- c(
    O1 = 1, O2 = 1, P3 = 0.6, Pz = 0.7, P4 = 0.6, T5 = 0.4, T6 = 0.4, C3 = 0.2, Cz = 0.2, C4 = 0.2
  )[channels]
  back[is.na(back)] <- 0.05
  recording <- t(vapply(seq_along(channels), function(i) {
    drift <- as.numeric(stats::filter(rnorm(length(time), 0, 1.2), 0.97, "recursive"))
    rhythm <- 20 * back[i] * ifelse(closed, 1, 0.2) * sin(2 * pi * 10 * time)
    drift + rhythm + rnorm(length(time), 0, 2) + 3 * sin(2 * pi * 60 * time)
  }, time))
  rownames(recording) <- channels
  list(signals = recording, rate = rate, events = blocks)
}

# EDF+ with one second a record; the last signal carries the events. The signals are rows of a matrix, or a list when
# their rates differ.
write_edf <- function(file, signals, rate, events, patient = "X X X X", unit = "uV", limit = 400) {
  if (is.matrix(signals)) signals <- stats::setNames(split(signals, row(signals)), rownames(signals))
  rate <- rep_len(rate, length(signals))
  limit <- rep_len(limit, length(signals))
  seconds <- length(signals[[1]]) / rate[1]
  digital <- Map(function(signal, limit) as.integer(round(signal / limit * 32767)), signals, limit)
  field <- function(values, width) formatC(as.character(values), width = -width)
  notes <- vapply(seq_len(seconds) - 1, function(second) {
    here <- events[floor(events$onset) == second, ]
    paste0(
      "+", second, "\x14\x14\x01",
      paste0(
        "+", here$onset, "\x15", here$duration, "\x14", here$trial_type, "\x14\x01", recycle0 = TRUE,
        collapse = ""
      )
    )
  }, "")
  note_size <- 60
  count <- length(signals) + 1
  kind <- ifelse(grepl("EOG|ECG|EMG|EDA|Resp", names(signals)), "", "EEG ")
  labels <- c(paste0(kind, names(signals)), "EDF Annotations")
  each <- function(signal, note, width) field(c(rep_len(signal, count - 1), note), width)
  header <- c(
    field("0", 8), field(patient, 80), field("Startdate 02-JAN-2024 X X X", 80), "02.01.24", "10.00.00",
    field(256 * (count + 1), 8), field("EDF+C", 44), field(seconds, 8), field(1, 8), field(count, 4),
    field(labels, 16), each(ifelse(names(signals) == "Resp", "belt", "AgAgCl electrode"), "", 80), each(unit, "", 8),
    each(-limit, -1, 8), each(limit, 1, 8),
    each(-32767, -32768, 8), each(32767, 32767, 8), each("", "", 80), each(rate, note_size, 8),
    each("", "", 32)
  )
  out <- file(file, "wb")
  on.exit(close(out))
  writeBin(charToRaw(paste(header, collapse = "")), out)
  for (second in seq_len(seconds)) {
    samples <- Map(function(signal, rate) signal[(second - 1) * rate + seq_len(rate)], digital, rate)
    writeBin(unlist(samples, use.names = FALSE), out, size = 2, endian = "little")
    note <- charToRaw(notes[second])
    note[note == 1] <- as.raw(0)
    writeBin(c(note, raw(2 * note_size - length(note))), out)
  }
}
