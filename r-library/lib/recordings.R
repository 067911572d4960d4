# Writes recordings in the application's own form: "sinal.json" with "sinal.f32" beside it.

# Takes what tv_read_signal() gives, changed or not, or what a format's module opened (see signals.R). The
# latter may also know date (as "2024-05-31T14:00:00"), patient and description, and may be larger than the
# memory.
tv_write_signal <- function(recording, folder = tv_out_dir()) {
  data <- recording$data
  channels <- recording$channels
  if (!is.null(data)) {
    labels <- colnames(data)
    of <- function(texts) unname(texts[labels])
    channels <- data.frame(label = labels, unit = of(recording$units), type = of(recording$types))
  }
  number <- nrow(channels)
  samples <- if (is.null(data)) recording$channels$samples[1] else nrow(data)
  con <- file(file.path(folder, "sinal.f32"), "wb")
  on.exit(close(con))
  # Up to 800 MB at a time.
  for (columns in split(seq_len(number), (seq_len(number) - 1) %/% max(1, floor(1e8 / samples)))) {
    tv_progress(5 + 90 * (columns[1] - 1) / number, "Gravando o sinal")
    block <- if (is.null(data)) recording$read(columns, 0, samples) else data[, columns]
    dim(block) <- NULL
    writeBin(as.numeric(block), con, 4, endian = "little")
  }

  events <- recording$events
  header <- list(
    samplingRate = recording$channels$rate[1], nChannels = number, nSamples = samples,
    channels = channels[c("label", "unit", "type")],
    annotations = events[order(events$onset), c("onset", "duration", "label")],
    patient = recording$patient, recording = recording$description, startDateTime = recording$date
  )
  path <- file.path(folder, "sinal.json")
  writeLines(tv_to_json(Filter(Negate(is.null), header)), path, useBytes = TRUE)
  invisible(path)
}

# Some channels of a file in which all channels of one moment stand together, then those of the next: a matrix
# with a column a channel. "from" counts samples from 0; "start" is where in the file the first one stands.
tv_read_frames <- function(path, type, endian, number, columns, from, count, start = 0) {
  data <- matrix(0, count, length(columns))
  con <- file(path, "rb")
  on.exit(close(con))
  seek(con, start + from * number * as.numeric(sub("\\D+", "", type)) / 8)
  done <- 0
  while (done < count) {
    frames <- min(count - done, ceiling(1e7 / number))
    block <- matrix(tv_read_numbers(con, type, frames * number, endian), number)
    data[done + seq_len(frames), ] <- t(block[columns, , drop = FALSE])
    done <- done + frames
  }
  data
}
