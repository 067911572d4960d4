# MEG recordings of 4D Neuroimaging, earlier BTi: the samples ("c,rfDC" and the like) with their header at the
# end, and the machine's settings in the file "config" beside them.

# Opens a recording for tv_read_signal() and tv_write_signal().
tv_open_bti <- function(path) {
  settings <- file.path(dirname(path), "config")
  if (!tv_is_filled(settings)) {
    tv_fail("Ao lado de “", basename(path), "” falta o arquivo “config”. Copie a pasta inteira do registro.")
  }
  header <- read_end(path)
  machine <- read_config(settings)
  own <- match(header$channels$number, machine$number)
  if (anyNA(own)) tv_fail("O arquivo “config” não é o deste registro. Copie a pasta inteira do registro.")
  machine <- machine[own, ]

  type <- c("MEG_MAG", "EEG", "MEG_REF", "MISC", "TRIG")[machine$kind]
  type[is.na(type)] <- "MISC"
  type[grepl("EOG", header$channels$label)] <- "EOG"
  type[grepl("ECG", header$channels$label)] <- "ECG"
  micro <- type %in% c("EEG", "EOG", "ECG")
  # Whole numbers are what the converter gave, real ones already in units.
  whole <- startsWith(header$type, "int")
  factor <- header$channels$scale * if (whole) machine$unit / machine$gain else machine$gain
  label <- ifelse(startsWith(machine$name, "A"), machine$name, header$channels$label)
  piece <- data.frame(path = path, at = 0, type = header$type, samples = header$samples, stride = NA)
  list(
    path = path, events = data.frame(onset = numeric(0), duration = numeric(0), label = character(0)),
    breaks = numeric(0),
    channels = data.frame(
      label = label, unit = ifelse(startsWith(type, "MEG"), "T", ifelse(micro, "µV", "")), type = type,
      rate = header$rate, samples = header$samples
    ),
    read = tv_read_pieces(piece, factor * ifelse(micro, 1e6, 1)), description = "4D/BTi"
  )
}

text_of <- function(bytes) rawToChar(bytes[cumsum(bytes == 0) == 0])

even <- function(at) 8 * ceiling(at / 8)

# The last eight bytes tell where the header begins.
read_end <- function(path) {
  name <- basename(path)
  size <- file.size(path)
  con <- file(path, "rb")
  on.exit(close(con))
  if (size < 200) tv_damaged(name)
  seek(con, size - 8)
  start <- even(tv_read_numbers(con, "int64") %% 2^31)
  if (start < 1 || start > size - 100) tv_damaged(name)
  seek(con, start)
  bytes <- tv_read_numbers(con, "raw", size - start)
  number <- tv_numbers_in(bytes, name)
  epochs <- number(12, "int32")
  count <- number(52, "int16")
  type <- c("int16", "int32", "float32", "float64")[number(8, "int16")]
  if (is.na(type) || epochs < 1 || count < 1) tv_damaged(name)
  samples <- sum(vapply(seq_len(epochs) - 1, function(i) number(96 + 56 * i, "int32"), 0L))
  channels <- do.call(rbind, lapply(seq_len(count) - 1, function(i) {
    at <- 96 + 56 * epochs + 104 * i
    data.frame(
      label = text_of(bytes[at + 1:16]), number = number(at + 16, "int16"),
      scale = number(at + 20, "float32"), column = number(at + 64, "int32")
    )
  }))
  channels <- channels[order(channels$column), ]
  list(type = type, samples = samples, rate = 1 / number(28, "float32"), channels = channels)
}

# The machine's channels, behind blocks of other settings.
read_config <- function(path) {
  bytes <- readBin(path, "raw", file.size(path))
  number <- tv_numbers_in(bytes, basename(path))
  count <- number(58, "int16")
  at <- 112 + 128 * number(68, "int16")
  for (i in seq_len(number(70, "int16"))) at <- even(even(at + 100) + number(at + 64, "int32"))
  channels <- list()
  for (i in seq_len(count)) {
    kind <- number(at + 18, "int16")
    channels[[i]] <- data.frame(
      name = text_of(bytes[at + 1:16]), number = number(at + 16, "int16"), kind = kind,
      gain = number(at + 24, "float32"), unit = number(at + 28, "float32")
    )
    # Then comes what is known of the sensor, with its coils.
    at <- even(at + 92)
    coils <- if (kind %in% c(1, 3)) number(at + 178, "int16") else 0
    at <- even(at + c(216, 208, 216, 76, 78, 76, 76, 72)[kind] + 104 * coils)
  }
  do.call(rbind, channels)
}
