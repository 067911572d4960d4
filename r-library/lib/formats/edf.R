# European Data Format: EDF with 16-bit and BDF with 24-bit samples, and the annotations of EDF+ and BDF+.

tv_open_edf <- function(path) {
  name <- basename(path)
  file <- open_file(path, name)
  header <- file$header
  signals <- header$signals
  record <- file$record
  first <- file$first
  notes <- file$notes

  shown <- which(!signals$noted & signals$count > 0)
  if (length(shown) == 0) {
    tv_fail("“", name, "” só tem anotações, sem nenhum canal de sinal. Escolha o arquivo do registro.")
  }
  channels <- signals[shown, ]
  unnamed <- !nzchar(channels$label)
  channels$label[unnamed] <- paste("Canal", shown[unnamed])
  list(
    path = path, events = notes$events, breaks = notes$breaks,
    channels = data.frame(
      label = channels$label, unit = channels$unit, type = tv_channel_type(channels$label),
      rate = channels$count / header$seconds, samples = channels$count * record$number
    ),
    read = function(columns, from, count) {
      read_samples(path, record, channels[columns, ], first[shown[columns]], from, count)
    }
  )
}

# The annotations alone, also of a file without signals, such as the sleep stages of a night.
tv_read_edf_notes <- function(path) open_file(path, basename(path))$notes$events

# The header, how the records lie in the file, where each signal begins in a record, and the annotations.
open_file <- function(path, name) {
  header <- read_header(path, name)
  signals <- header$signals
  record <- list(
    offset = header$offset, bytes = sum(signals$count) * header$width, width = header$width,
    seconds = header$seconds, number = header$records
  )
  record$number <- whole_records(record, file.size(path), name)
  first <- cumsum(c(0, signals$count))[seq_along(signals$count)]
  own <- signals$noted
  notes <- read_notes(path, record, first[own], signals$count[own], header$interrupted)
  list(header = header, record = record, first = first, notes = notes)
}

FIELDS <- c(
  label = 16, transducer = 80, unit = 8, low = 8, high = 8, digital_low = 8, digital_high = 8, filter = 80,
  count = 8, reserved = 32
)

read_header <- function(path, name) {
  file <- file(path, "rb")
  on.exit(close(file))
  fixed <- readBin(file, "raw", 256)
  if (length(fixed) < 256) {
    tv_fail("“", name, "” está truncado: falta até o cabeçalho. Copie o arquivo de novo da origem.")
  }
  start <- latin1(fixed)
  field <- function(from, width) trimws(substr(start, from + 1, from + width))
  bdf <- fixed[1] == 0xff && field(1, 7) == "BIOSEMI"
  number <- leading_integer(field(252, 4))
  seconds <- tv_leading_number(field(244, 8))
  if (!isTRUE(number >= 1 && number <= 4096 && seconds >= 0)) no_recording(name)

  described <- readBin(file, "raw", number * 256)
  if (length(described) < number * 256) {
    tv_fail("“", name, "” está truncado: falta parte do cabeçalho. Copie o arquivo de novo da origem.")
  }
  rest <- latin1(described)
  places <- cumsum(c(0, FIELDS)) * number
  signals <- lapply(seq_along(FIELDS), function(k) {
    from <- places[k] + (seq_len(number) - 1) * FIELDS[k]
    trimws(substring(rest, from + 1, from + FIELDS[k]))
  })
  names(signals) <- names(FIELDS)
  limits <- lapply(signals[c("low", "high", "digital_low", "digital_high")], function(values) {
    values <- tv_leading_number(values)
    replace(values, is.na(values), 0)
  })
  span <- limits$digital_high - limits$digital_low
  gain <- ifelse(span == 0, 1, (limits$high - limits$low) / span)
  count <- leading_integer(signals$count)
  # Records last no time only where there is nothing but annotations.
  noted <- grepl("annotation", signals$label, ignore.case = TRUE)
  if (anyNA(count) || (seconds == 0 && !all(noted))) no_recording(name)

  declared <- leading_integer(field(184, 8))
  offset <- 256 * (number + 1)
  if (isTRUE(declared > offset && declared < file.size(path))) offset <- declared
  list(
    signals = data.frame(
      label = signals$label, unit = signals$unit, gain = gain,
      shift = ifelse(span == 0, 0, limits$low - limits$digital_low * gain),
      count = pmax(0, count), noted = noted
    ),
    width = if (bdf) 3 else 2, seconds = seconds, records = leading_integer(field(236, 8)), offset = offset,
    interrupted = grepl("^.DF\\+D", field(192, 44))
  )
}

no_recording <- function(name) {
  tv_fail("“", name, "” não é um registro EDF ou BDF, ou está danificado. Exporte-o de novo do aparelho.")
}

# Recorders write -1 until the recording is closed, and one that was never closed may hold fewer records than
# planned. A copy that broke off ends within a record.
whole_records <- function(record, size, name) {
  if (record$bytes == 0) no_recording(name)
  available <- max(0, size - record$offset) / record$bytes
  declared <- isTRUE(record$number > 0)
  if (available < 1 || (declared && available < record$number && available %% 1 > 0)) {
    tv_fail(
      "“", name, "” está truncado: tem ", tv_number(floor(available) * record$seconds, 6), " s",
      if (declared) paste0(" dos ", tv_number(record$number * record$seconds, 6), " s que anuncia"),
      ". Copie o arquivo de novo da origem."
    )
  }
  if (declared && available < record$number) {
    tv_warn(
      "“", name, "” anuncia ", tv_number(record$number * record$seconds, 6), " s e tem ",
      tv_number(available * record$seconds, 6), " s: a gravação parece ter sido interrompida. A análise usa ",
      "o que há."
    )
  }
  floor(if (declared) min(available, record$number) else available)
}

# Whole records are read at once, about 16 MB of them, and each channel is a band of their rows.
read_samples <- function(path, record, channels, first, from, count) {
  out <- matrix(0, count, nrow(channels))
  if (count == 0) return(out)
  each <- channels$count[1]
  file <- file(path, "rb")
  on.exit(close(file))
  last <- (from + count - 1) %/% each
  at_once <- max(1, floor(16e6 / record$bytes))
  for (start in seq(from %/% each, last, by = at_once)) {
    records <- min(at_once, last - start + 1)
    seek(file, record$offset + start * record$bytes)
    values <- read_numbers(file, records * record$bytes / record$width, record$width)
    dim(values) <- c(record$bytes / record$width, records)
    wanted <- seq(max(0, from - start * each), min(records * each, from + count - start * each) - 1) + 1
    rows <- start * each - from + wanted
    for (k in seq_len(nrow(channels))) {
      band <- values[first[k] + seq_len(each), ]
      out[rows, k] <- band[wanted] * channels$gain[k] + channels$shift[k]
    }
  }
  out
}

# Numbers are read from bytes in memory: from a file R takes them one by one.
read_numbers <- function(file, count, width) {
  bytes <- readBin(file, "raw", width * count)
  if (width == 2) return(readBin(bytes, "integer", count, size = 2, endian = "little"))
  # Three bytes above an empty one are a whole number 256 times as large, with its sign.
  wide <- raw(4 * count)
  wide[c(FALSE, TRUE, TRUE, TRUE)] <- bytes
  readBin(wide, "integer", count, size = 4, endian = "little") / 256
}

# The annotation signals of each record hold lists of a time, a duration and texts. The first list has no text
# and gives the time of the record itself; after a pause it jumps, while the samples go on.
read_notes <- function(path, record, first, count, interrupted) {
  none <- list(
    events = data.frame(onset = numeric(0), duration = numeric(0), label = character(0)), breaks = numeric(0)
  )
  if (length(first) == 0) return(none)
  file <- file(path, "rb")
  on.exit(close(file))
  places <- outer(first * record$width, (seq_len(record$number) - 1) * record$bytes, "+") + record$offset
  blocks <- vapply(seq_along(places), function(i) {
    seek(file, places[i])
    bytes <- readBin(file, "raw", count[(i - 1) %% length(first) + 1] * record$width)
    rawToChar(replace(bytes, bytes == 0, as.raw(1)))
  }, "")
  lists <- strsplit(blocks, "\x01+", useBytes = TRUE)
  owner <- rep((seq_along(places) - 1) %/% length(first) + 1, lengths(lists))
  lists <- unlist(lists)
  valid <- grepl("^[+-][0-9.,]+(\x15[0-9.,]*)?\x14", lists, useBytes = TRUE)
  if (!any(valid)) return(none)
  owner <- owner[valid]
  lists <- lists[valid]
  Encoding(lists) <- "UTF-8"
  # Older recorders write Latin-1 where UTF-8 belongs.
  Encoding(lists[!validUTF8(lists)]) <- "latin1"
  lists <- enc2utf8(lists)

  timing <- sub("\x14.*", "", lists)
  onset <- tv_leading_number(sub("\x15.*", "", timing))
  duration <- tv_leading_number(ifelse(grepl("\x15[0-9]", timing), sub(".*\x15", "", timing), "0"))
  clock <- grepl("^[^\x14\x15]+\x14\x14", lists)
  own <- onset[clock][match(seq_len(record$number), owner[clock])]
  regular <- (seq_len(record$number) - 1) * record$seconds
  starts <- if (interrupted && !anyNA(own)) own else regular + if (is.na(own[1])) 0 else own[1]
  in_samples <- function(time) {
    at <- pmax(1, findInterval(time, starts))
    regular[at] + if (interrupted) pmin(time - starts[at], record$seconds) else time - starts[at]
  }
  texts <- strsplit(sub("^[^\x14]*\x14", "", lists), "\x14")
  index <- rep(seq_along(texts), lengths(texts))
  label <- trimws(unlist(texts))
  index <- index[nzchar(label)]
  from <- in_samples(onset[index])
  to <- in_samples(onset[index] + duration[index])
  events <- data.frame(onset = from, duration = to - from, label = label[nzchar(label)])
  list(
    events = events[order(events$onset), ],
    breaks = regular[-1][diff(starts) - record$seconds > 1e-3]
  )
}

latin1 <- function(bytes) {
  text <- rawToChar(replace(bytes, bytes == 0, charToRaw(" ")))
  Encoding(text) <- "latin1"
  enc2utf8(text)
}

leading_integer <- function(text) {
  as.numeric(ifelse(grepl("^[+-]?[0-9]", text), sub("^([+-]?[0-9]+).*", "\\1", text), NA))
}
