# CTF's MEG recordings: a folder "name.ds" with a header (.res4), the samples (.meg4) and the marks.

# Opens a recording by its folder or a file of it, for tv_read_signal() and tv_write_signal().
tv_open_ctf <- function(path) {
  folder <- if (dir.exists(path)) path else dirname(path)
  header <- list.files(folder, "\\.res4$", full.names = TRUE)[1]
  if (is.na(header)) {
    tv_fail("Em “", basename(folder), "” falta o cabeçalho (.res4) do registro. Copie a pasta inteira.")
  }
  res4 <- read_res4(header)
  pieces <- trials_of(sub("\\.res4$", "", header), res4)
  if (is.null(pieces)) {
    tv_fail("Em “", basename(folder), "” faltam as amostras (.meg4) do registro. Copie a pasta inteira.")
  }
  bad <- file.path(folder, "BadChannels")
  bad <- if (tv_is_filled(bad)) trimws(tv_read_lines(bad, warn = FALSE))
  if (any(nzchar(bad))) tv_warn("Canais marcados como ruins: ", paste(bad[nzchar(bad)], collapse = ", "), ".")
  list(
    path = path, events = marks_in(file.path(folder, "MarkerFile.mrk"), res4), breaks = numeric(0),
    channels = data.frame(
      res4$channels[c("label", "unit", "type")], rate = res4$rate, samples = sum(pieces$samples)
    ),
    read = tv_read_pieces(pieces, res4$channels$factor), patient = res4$subject, description = "CTF"
  )
}

read_res4 <- function(path) {
  name <- basename(path)
  bytes <- readBin(path, "raw", file.size(path))
  number <- tv_numbers_in(bytes, name)
  if (!startsWith(text_of(bytes[1:8]), "MEG4")) tv_damaged(name)
  count <- number(1292, "int16")
  # Behind the description stand the filters, each with some parameters.
  at <- 1844 + number(1836, "int32")
  filters <- number(at, "int16")
  at <- at + 2
  for (i in seq_len(filters)) at <- at + 18 + 8 * number(at + 16, "int16")

  if (count < 1 || at + count * (32 + RECORD) > length(bytes)) tv_damaged(name)
  names <- matrix(bytes[at + seq_len(32 * count)], 32)
  records <- matrix(bytes[at + 32 * count + seq_len(RECORD * count)], RECORD)
  field <- function(rows, type) tv_read_numbers(as.vector(records[rows, ]), type, count, name = name)
  sensor <- field(1:2, "int16")
  type <- c("MEG_REF", "MEG_REF", "MEG_MAG", "EEG", "TRIG")[match(sensor, c(0, 1, 5, 9, 11))]
  type[is.na(type)] <- "MISC"
  gain <- field(9:16, "float64") * field(17:24, "float64")
  gain[gain == 0] <- 1
  list(
    samples = number(1288, "int32"), rate = number(1296, "float64"), before = number(1316, "int32"),
    subject = text_of(bytes[1712 + 1:32]),
    channels = data.frame(
      label = apply(names, 2, text_of), type = type, factor = ifelse(type == "EEG", 1e6, 1) / gain,
      unit = ifelse(startsWith(type, "MEG"), "T", ifelse(type == "EEG", "µV", ""))
    )
  )
}

# A channel's record, with the places of its coils.
RECORD <- 1328

text_of <- function(bytes) {
  text <- rawToChar(bytes[cumsum(bytes == 0) == 0])
  Encoding(text) <- "latin1"
  enc2utf8(text)
}

# Each trial holds one channel after the other. Large recordings go on in "name.1_meg4" and so on.
trials_of <- function(base, res4) {
  files <- paste0(base, ".", c("meg4", sprintf("%d_meg4", 1:99)))
  files <- files[cumsum(!tv_is_filled(files)) == 0]
  channels <- nrow(res4$channels)
  trial <- 4 * channels * res4$samples
  pieces <- lapply(files, function(file) {
    count <- (file.size(file) - 8) / trial
    if (count %% 1 > 0) tv_damaged(basename(file))
    data.frame(
      path = file, at = 8 + (seq_len(count) - 1) * trial, type = "int32", samples = res4$samples,
      stride = 4 * res4$samples
    )
  })
  pieces <- do.call(rbind, pieces)
  # A recording that was stopped ends in zeros; the system's clock tells where.
  clock <- match("SCLK01-177", res4$channels$label)
  if (is.null(pieces) || is.na(clock)) return(pieces)
  read <- tv_read_pieces(pieces, rep(1, channels))
  last <- nrow(pieces)
  while (last > 0 && read(clock, (last - 1) * res4$samples, 1) == 0) last <- last - 1
  if (last == 0) return(pieces)
  stopped <- which(read(clock, (last - 1) * res4$samples, res4$samples) == 0)
  pieces <- pieces[seq_len(last), ]
  if (length(stopped)) pieces$samples[last] <- stopped[1] - 1
  pieces
}

# Marks by name, each with its trial, from 0, and the seconds within it.
marks_in <- function(path, res4) {
  lines <- if (tv_is_filled(path)) trimws(tv_read_lines(path, warn = FALSE)) else character(0)
  labels <- lines[which(lines == "NAME:") + 1]
  starts <- which(lines == "LIST OF SAMPLES:") + 2
  counts <- as.numeric(lines[which(lines == "NUMBER OF SAMPLES:") + 1])
  rows <- unlist(Map(function(start, count) start + seq_len(count) - 1, starts, counts))
  places <- matrix(as.numeric(unlist(strsplit(lines[rows], "[ \t]+"))), 2)
  data.frame(
    onset = places[1, ] * res4$samples / res4$rate + places[2, ] + res4$before / res4$rate,
    duration = rep(0, length(rows)), label = as.character(rep(labels, counts))
  )
}
