# Recordings of other programs and machines, and our own form for them: "sinal.json" with "sinal.f32" beside
# it.

# Opens a recording as signals.R wants it; gives nothing when its name is of no format known here.
tv_open_foreign <- function(path) {
  name <- basename(path)
  open <- if (startsWith(name, "c,rf")) {
    tv_open_bti
  } else {
    switch(tolower(tools::file_ext(name)),
      set = , fdt = tv_open_eeglab,
      fif = tv_open_fif,
      ds = , res4 = , meg4 = tv_open_ctf,
      sqd = , con = tv_open_kit,
      snirf = , nirs = , wl1 = , wl2 = tv_open_fnirs
    )
  }
  if (!is.null(open)) open(path)
}

# Takes what tv_read_signal() gives, changed or not, or what a format's module opened (see signals.R). The
# latter may also know date (as "2024-05-31T14:00:00"), patient and description, and may be larger than the
# memory. What a recording went through is kept in its lists preprocessamento (canaisRepostos, postoNumericoDepois,
# referencia with tipo) and correcaoOcular (piscadasDetectadas, reducaoMedianaPct).
tv_write_signal <- function(recording, folder = tv_out_dir(), progress = c(5, 95)) {
  data <- recording$data
  channels <- recording$channels
  rate <- channels$rate[1]
  if (!is.null(data)) {
    rate <- recording$rate
    labels <- colnames(data)
    of <- function(texts) unname(texts[labels])
    places <- channels[match(labels, channels$label), c("x", "y", "z")]
    channels <- data.frame(label = labels, unit = of(recording$units), type = of(recording$types), places)
  }
  number <- nrow(channels)
  channels$type <- tv_types_of(channels)
  # Of a recording opened with only some channels, "column" tells which they are.
  numbers <- if (is.null(channels$column)) seq_len(number) else channels$column
  samples <- if (is.null(data)) recording$channels$samples[1] else nrow(data)
  tv_write_file(file.path(folder, "sinal.f32"), function(put) {
    # Up to 320 MB at a time.
    for (columns in split(seq_len(number), (seq_len(number) - 1) %/% max(1, floor(4e7 / samples)))) {
      tv_progress(progress[1] + diff(progress) * (columns[1] - 1) / number, "Gravando o sinal")
      block <- if (is.null(data)) recording$read(numbers[columns], 0, samples) else data[, columns]
      dim(block) <- NULL
      put(as.numeric(block), 4)
    }
  })

  # The file has no other place for pauses.
  pauses <- as.numeric(setdiff(recording$breaks, tv_marked_pauses(recording$events)))
  events <- rbind(
    recording$events[c("onset", "duration", "label")],
    data.frame(onset = pauses, duration = rep(0, length(pauses)), label = rep("boundary", length(pauses)))
  )
  # What was read from the middle of a recording begins at 0 in its own file.
  if (!is.null(data)) {
    events$onset <- events$onset - recording$start
    events <- events[events$onset >= 0 & events$onset < samples / rate, ]
  }
  history <- recording$preprocessamento
  # A list also when it names only one.
  if (!is.null(history)) history$canaisRepostos <- I(as.character(history$canaisRepostos))
  header <- list(
    samplingRate = rate, nChannels = number, nSamples = samples,
    channels = lapply(seq_len(number), function(i) describe_channel(channels[i, ])),
    annotations = events[order(events$onset), c("onset", "duration", "label")],
    patient = recording$patient, recording = recording$description, startDateTime = recording$date,
    preprocessamento = history, correcaoOcular = recording$correcaoOcular, origem = tv_recording_name(recording)
  )
  path <- file.path(folder, "sinal.json")
  tv_write_file(path, tv_to_json(Filter(Negate(is.null), header)))
}

# Writes a recording as an output of the run, for the signal viewer and the other cards; a short one also as CSV.
tv_save_signal <- function(title, recording, description = NULL) {
  tv_save_file(title, tv_write_signal(recording, progress = c(95, 99)), description)
  tv_save_file(paste0(title, ", amostras"), "sinal.f32", "Os valores que sinal.json descreve: guarde os dois juntos.")
  channels <- recording$channels
  if (nrow(channels) * recording$samples > 2e6) return(invisible())
  data <- if (is.null(recording$data)) recording$read(channels$column, 0, recording$samples) else recording$data
  table <- data.frame(round((seq_len(nrow(data)) - 1) / recording$rate, 6), signif(data, 7))
  # Channels of a table have their unit in their name already.
  unit <- ifelse(nzchar(channels$unit) & !grepl("]$", channels$label), paste0(" [", channels$unit, "]"), "")
  names(table) <- c("tempo", paste0(channels$label, unit))
  path <- file.path(tv_out_dir(), "sinal.csv")
  tv_write_csv(table, path)
  tv_save_file(paste(title, "em tabela"), path)
}

describe_channel <- function(channel) {
  described <- list(label = channel$label, unit = channel$unit, type = channel$type)
  place <- c(channel$x, channel$y, channel$z)
  if (length(place) == 3 && all(is.finite(place))) described$position <- round(place, 4)
  described
}

# Makes the read() of a recording whose samples lie in stretches, one after the other. "pieces" has a row for
# each: path, at (the byte where it begins), type, samples, and stride, the bytes from one channel to the
# next. Without a stride all channels of a moment stand together; without a path it is a gap. "factors" has a
# number for each channel, with which its samples are multiplied.
tv_read_pieces <- function(pieces, factors, endian = "big") {
  force(pieces)
  starts <- cumsum(pieces$samples) - pieces$samples
  sizes <- tv_size_of(pieces$type)
  function(columns, from, count) {
    data <- matrix(0, count, length(columns))
    own <- which(starts < from + count & starts + pieces$samples > from & !is.na(pieces$path))
    for (path in unique(pieces$path[own])) {
      con <- file(path, "rb")
      for (i in own[pieces$path[own] == path]) {
        read <- function(at, count) {
          seek(con, at)
          tv_read_numbers(con, pieces$type[i], count, endian, basename(path))
        }
        done <- max(from, starts[i])
        end <- min(from + count, starts[i] + pieces$samples[i])
        while (done < end) {
          length <- min(end - done, ceiling(1e7 / length(factors)))
          rows <- done - from + seq_len(length)
          before <- (done - starts[i]) * sizes[i]
          if (is.na(pieces$stride[i])) {
            all <- read(pieces$at[i] + before * length(factors), length * length(factors))
            data[rows, ] <- t(matrix(all, length(factors))[columns, , drop = FALSE] * factors[columns])
          } else {
            for (column in seq_along(columns)) {
              at <- pieces$at[i] + (columns[column] - 1) * pieces$stride[i] + before
              data[rows, column] <- read(at, length) * factors[columns[column]]
            }
          }
          done <- done + length
        }
      }
      close(con)
    }
    data
  }
}
