# BrainVision recordings: a text header (.vhdr), a file of samples and a file of markers (.vmrk).

tv_open_brainvision <- function(path) {
  path <- header_of(path)
  name <- basename(path)
  header <- read_ini(path)
  info <- function(key, absent = NA_character_) value_of(header, "common infos", key, absent)
  kind <- toupper(c(info("dataformat", "BINARY"), info("datatype", "TIMEDOMAIN")))
  if (!identical(kind, c("BINARY", "TIMEDOMAIN"))) {
    tv_fail("“", name, "” guarda texto ou frequências. Exporte o registro como binário, no domínio do tempo.")
  }
  number <- tv_leading_number(info("numberofchannels"))
  interval <- tv_leading_number(info("samplinginterval"))
  if (!isTRUE(number >= 1 && interval > 0)) {
    tv_fail("“", name, "” não diz quantos canais tem ou a que taxa foi gravado. Exporte o registro de novo.")
  }
  written <- value_of(header, "binary infos", "binaryformat", info("binaryformat", "INT_16"))
  format <- FORMATS[[gsub("[^A-Z0-9]", "", toupper(written))]]
  if (is.null(format)) {
    tv_fail(
      "“", name, "” guarda amostras no formato “", written, "”, que não é lido. Exporte-o como INT_16 ou ",
      "IEEE_FLOAT_32."
    )
  }
  data <- companion(path, info("datafile"), c("eeg", "EEG", "dat", "DAT", "seg", "avg"))
  if (is.null(data)) {
    tv_fail("Falta o arquivo de dados de “", name, "”. Copie também o arquivo .eeg para a mesma pasta.")
  }

  size <- file.size(data) / (number * format$size)
  declared <- tv_leading_number(info("datapoints"))
  if (size < 1 || size %% 1 > 0 || isTRUE(declared > size)) {
    tv_fail(
      "“", basename(data), "” está truncado: termina antes do que o cabeçalho anuncia. Copie-o de novo da ",
      "origem."
    )
  }
  samples <- if (isTRUE(declared > 0)) declared else size
  rate <- 1e6 / interval
  channels <- describe_channels(header, number)
  markers <- companion(path, info("markerfile"), c("vmrk", "VMRK"))
  events <- if (is.null(markers)) no_events() else tv_read_markers(markers, rate)
  by_channel <- toupper(info("dataorientation", "")) == "VECTORIZED"
  list(
    path = path, events = events,
    breaks = tv_marked_pauses(events),
    channels = data.frame(
      label = channels$label, unit = channels$unit, type = tv_channel_type(channels$label), rate = rate,
      samples = samples, describe_places(header, number)
    ),
    read = function(columns, from, count) {
      values <- if (by_channel) {
        read_bands(data, format, columns, samples, from, count)
      } else {
        read_frames(data, format, columns, number, from, count)
      }
      values * rep(channels$resolution[columns], each = count)
    }
  )
}

# The markers of a .vmrk file as events.
tv_read_markers <- function(path, rate) {
  markers <- read_ini(path)
  markers <- markers[markers$section == "marker infos" & grepl("^mk[0-9]+$", markers$key), ]
  parts <- strsplit(paste0(markers$value, ","), ",", fixed = TRUE)
  part <- function(k) trimws(comma(vapply(parts, function(fields) c(fields, rep("", k))[k], "")))
  position <- tv_leading_number(part(3))
  length <- tv_leading_number(part(4)) / rate
  label <- paste0(part(1), ifelse(nzchar(part(1)) & nzchar(part(2)), "/", ""), part(2))
  kept <- which(position >= 1 & nzchar(label))
  events <- data.frame(
    onset = (position[kept] - 1) / rate,
    # An instant is written with a length of one sample.
    duration = ifelse(!is.na(length[kept]) & length[kept] * rate > 1, length[kept], 0),
    label = label[kept]
  )
  # Epochs mark the place that they were cut around.
  zeros <- sort(position[kept][events$label == "Time 0"]) - 1
  events <- events[tv_counts_in_epochs(events$label, position[kept] - 1, zeros, c(diff(zeros), Inf)[1]), ]
  events[order(events$onset), ]
}

FORMATS <- list(
  INT16 = list(what = "integer", size = 2, signed = TRUE),
  UINT16 = list(what = "integer", size = 2, signed = FALSE),
  INT32 = list(what = "integer", size = 4, signed = TRUE),
  IEEEFLOAT32 = list(what = "numeric", size = 4, signed = TRUE),
  FLOAT32 = list(what = "numeric", size = 4, signed = TRUE)
)

no_events <- function() data.frame(onset = numeric(0), duration = numeric(0), label = character(0))

header_of <- function(path) {
  if (tolower(tools::file_ext(path)) == "vhdr") return(path)
  header <- sibling(path, c("vhdr", "VHDR", "Vhdr"))
  if (is.null(header)) {
    tv_fail("Falta o cabeçalho de “", basename(path), "”. Copie também o arquivo .vhdr para a mesma pasta.")
  }
  header
}

# The file that the header names, if it lies in the header's folder, else the one with the header's name.
companion <- function(path, declared, extensions) {
  if (is.na(declared)) return(sibling(path, extensions))
  declared <- gsub("\\", "/", comma(declared), fixed = TRUE)
  folder <- normalizePath(dirname(path), "/")
  # Recorded on another machine, it may name a folder of there.
  named <- c(if (grepl("^(/|[A-Za-z]:)", declared)) declared else file.path(folder, declared), file.path(folder, basename(declared)))
  inside <- startsWith(normalizePath(named, "/", FALSE), paste0(sub("/$", "", folder), "/"))
  named <- named[inside & tv_is_filled(named) & !dir.exists(named)]
  if (length(named)) named[1] else sibling(path, extensions)
}

sibling <- function(path, extensions) {
  found <- paste0(tools::file_path_sans_ext(path), ".", extensions)
  found <- found[tv_is_filled(found)]
  if (length(found)) found[1]
}

read_ini <- function(path) {
  text <- rawToChar(readBin(path, "raw", file.size(path)))
  Encoding(text) <- if (validUTF8(text)) "UTF-8" else "latin1"
  lines <- trimws(strsplit(sub("^\ufeff", "", enc2utf8(text)), "\r\n?|\n")[[1]])
  opens <- grepl("^\\[.*\\]$", lines)
  sections <- c("", trimws(tolower(gsub("^\\[|\\]$", "", lines[opens]))))[cumsum(opens) + 1]
  pairs <- !opens & grepl("^[^;=][^=]*=", lines)
  data.frame(
    section = sections[pairs], key = trimws(tolower(sub("=.*", "", lines[pairs]))),
    value = trimws(sub("^[^=]*=", "", lines[pairs]))
  )
}

value_of <- function(ini, section, key, absent = NA_character_) {
  found <- ini$value[ini$section == section & ini$key == key]
  if (length(found) && nzchar(found[length(found)])) found[length(found)] else absent
}

# "Ch1=Fp1,,0.1,µV": name, reference, resolution, unit.
describe_channels <- function(header, number) {
  lines <- vapply(paste0("ch", seq_len(number)), function(key) value_of(header, "channel infos", key, ""), "")
  parts <- strsplit(paste0(lines, ",,,,"), ",", fixed = TRUE)
  part <- function(k) trimws(comma(vapply(parts, `[`, "", k)))
  resolution <- tv_leading_number(part(3))
  # No unit is a number: a decimal comma has parted the resolution.
  parted <- grepl("^[0-9]+(e[-+]?[0-9]+)?$", part(4), ignore.case = TRUE)
  if (any(parted)) {
    tv_fail(
      "A linha de canal “", lines[parted][1], "” do arquivo .vhdr tem uma vírgula decimal, e a vírgula separa os campos. Troque-a por um ",
      "ponto, ou exporte o registro de novo."
    )
  }
  data.frame(
    label = ifelse(nzchar(part(1)), part(1), paste0("Ch", seq_len(number))),
    resolution = ifelse(is.na(resolution) | resolution == 0, 1, resolution),
    unit = ifelse(nzchar(part(4)), part(4), "µV")
  )
}

# "Ch1=1,-90,-72": radius (1 on a model head, 0 where nothing is known), the angle from the vertex, and the angle
# around it.
describe_places <- function(header, number) {
  lines <- vapply(paste0("ch", seq_len(number)), function(key) value_of(header, "coordinates", key, ""), "")
  parts <- strsplit(paste0(lines, ",,,,"), ",", fixed = TRUE)
  part <- function(k) tv_leading_number(trimws(vapply(parts, `[`, "", k)))
  # Decimal commas have parted the numbers: names tell more than wrong places.
  radius <- ifelse(is.na(part(4)), part(1), NA)
  down <- part(2) * pi / 180
  around <- part(3) * pi / 180
  tv_positions(radius * sin(down) * cos(around), radius * sin(down) * sin(around), radius * cos(down))
}

# A frame holds one sample of each channel.
read_frames <- function(path, format, columns, number, from, count) {
  out <- matrix(0, count, length(columns))
  file <- file(path, "rb")
  on.exit(close(file))
  seek(file, from * number * format$size)
  at_once <- max(1, floor(4e6 / number))
  for (start in seq(0, max(0, count - 1), by = at_once)) {
    frames <- min(at_once, count - start)
    values <- next_samples(file, format, frames * number)
    dim(values) <- c(number, frames)
    out[start + seq_len(frames), ] <- t(values[columns, , drop = FALSE])
  }
  out
}

# All samples of one channel stand together.
read_bands <- function(path, format, columns, samples, from, count) {
  file <- file(path, "rb")
  on.exit(close(file))
  values <- vapply(columns, function(column) {
    seek(file, ((column - 1) * samples + from) * format$size)
    as.numeric(next_samples(file, format, count))
  }, numeric(count))
  matrix(values, count)
}

# From a file R would take the numbers one by one.
next_samples <- function(file, format, count) {
  readBin(readBin(file, "raw", count * format$size), format$what, count, format$size, format$signed, "little")
}

comma <- function(text) gsub("\\1", ",", text, fixed = TRUE)
