# MEG recordings of KIT, Yokogawa and Ricoh machines (.sqd, .con).

# Opens a recording for tv_read_signal() and tv_write_signal().
tv_open_kit <- function(path) {
  name <- basename(path)
  con <- file(path, "rb")
  on.exit(close(con))
  number <- function(at, type, count = 1) {
    seek(con, at)
    tv_read_numbers(con, type, count, "little", name)
  }
  text <- function(at, length) {
    bytes <- number(at, "raw", length)
    rawToChar(bytes[cumsum(bytes == 0) == 0])
  }
  # The file begins with a table of its parts: where each begins, and the size and number of its entries.
  if (number(12, "int32") < 10) tv_damaged(name)
  parts <- matrix(number(0, "int32", 4 * 10), 4)
  part <- function(index) parts[1, index + 1]

  system <- part(1)
  version <- number(system, "int32", 2)
  if (version[1] < 2 || (version[1] == 2 && version[2] < 3)) {
    tv_fail(
      "“", name, "” foi gravado por uma versão antiga do programa da máquina. Abra-o no programa atual e ",
      "salve-o de novo."
    )
  }
  count <- number(system + 268, "int32")
  old <- version[1] == 2 && version[2] == 3
  range <- number(system + 716, if (old) "int32" else "float64")
  bits <- number(system + if (old) 724 else 728, "int32", 2)
  volts <- range / 2^bits[2]

  channels <- do.call(rbind, lapply(seq_len(count) - 1, function(i) {
    at <- part(4) + i * parts[2, 5]
    kind <- number(at, "int32")
    # EEG and ECG channels have an amplifier of their own.
    gain <- if (kind == -2) number(at + 26, "float64") else if (kind == -3) number(at + 52, "float64") else 0
    label <- switch(as.character(kind),
      "1" = , "2" = text(at + 60, 6), "-2" = text(at + 12, 8), "-1" = , "-3" = , "-4" = text(at + 12, 32), ""
    )
    data.frame(kind = kind, label = label, gain = gain / 2^(bits[2] - 14))
  }))
  meg <- channels$kind > 0
  type <- ifelse(channels$kind > 256, "MEG_REF", ifelse(meg, "MEG_MAG", "MISC"))
  type[channels$kind == -1] <- "TRIG"
  type[channels$kind == -2] <- "EEG"
  type[channels$kind == -3] <- "ECG"
  factor <- ifelse(channels$gain > 0, channels$gain, volts)
  sensitivity <- matrix(number(part(5), "float64", 2 * count), 2)[2, ]
  gain <- amplifier_gain(number(system + 564, "int32"), number(part(7), "int32"))
  factor[meg] <- volts / gain * sensitivity[meg]
  micro <- type %in% c("EEG", "ECG")
  unnamed <- channels$label %in% c("", "EEG")
  names <- sprintf("%s %03d", ifelse(meg, "MEG", type), seq_len(count))
  channels$label[unnamed] <- names[unnamed]

  mode <- number(part(8), "int32")
  rate <- number(part(8) + 4, "float64")
  if (mode == 2) tv_fail("“", name, "” traz médias. Abra o registro contínuo de que elas vêm.")
  frame <- number(part(8) + 12, "int32", 4)
  samples <- if (mode == 1) frame[2] else frame[1] * frame[4]
  size <- bits[1] / 8
  if (part(9) + samples * count * size > file.size(path)) tv_damaged(name)
  epochs <- if (mode == 3) seq_len(frame[4]) else integer(0)
  events <- data.frame(
    onset = (epochs - 1) * frame[1] / rate, duration = rep(0, length(epochs)),
    label = sprintf("Época %d", epochs)
  )
  type_stored <- paste0("int", bits[1])
  piece <- data.frame(path = path, at = part(9), type = type_stored, samples = samples, stride = NA)
  list(
    path = path, events = events, breaks = events$onset[-1],
    channels = data.frame(
      label = channels$label, unit = ifelse(meg, "T", ifelse(micro, "µV", "")), type = type, rate = rate,
      samples = samples
    ),
    read = tv_read_pieces(piece, factor * ifelse(micro, 1e6, 1), "little"), description = "KIT/Yokogawa"
  )
}

# Two or three stages, each of them set by three bits.
amplifier_gain <- function(type, settings) {
  stages <- if (type >= 100) c(12, 24, 28) else c(11, 0)
  steps <- settings %% 2^32 %/% 2^stages %% if (type >= 100) 8 else c(4, 8)
  prod(c(1, 2, 5, 10, 20, 50, 100, 200)[steps + 1])
}
