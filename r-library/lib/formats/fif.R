# FIF, the format of Neuromag and MEGIN recordings: a row of tagged values, in blocks within blocks.

# Opens a recording for tv_read_signal() and tv_write_signal(): continuous data, also when they go on in
# further files, or the epochs or averages of a processed file, one after the other.
tv_open_fif <- function(path) {
  parts <- read_parts(path)
  tags <- parts[[1]]$tags
  channels <- channels_of(tags)
  pieces <- do.call(rbind, lapply(parts, function(part) pieces_of(part, NROW(channels))))
  if (is.null(channels) || is.null(pieces)) {
    tv_fail(
      "“", basename(path), "” é um arquivo FIF sem sinais: traz outra coisa, como posições, transformações ",
      "ou um modelo da cabeça. Abra o arquivo do registro."
    )
  }
  # A gap before the first samples only moves their start.
  before <- if (is.na(pieces$path[1])) pieces$samples[1] else 0
  if (before > 0) pieces <- pieces[-1, ]
  pieces$start <- cumsum(pieces$samples) - pieces$samples
  # Epochs and averages are in volts already.
  factors <- channels$calibration * if (is.na(pieces$stride[1])) channels$range else 1
  rate <- value(tags, 101, 201)
  bad <- value(tags, 359, 3507)
  if (!is.null(bad)) tv_warn("Canais marcados como ruins: ", gsub(":", ", ", bad), ".")
  date <- seconds_of(value(tags, 101, 204))
  # How many samples the measurement had before the first one: those of epochs and averages come from all over it.
  first <- if (is.na(pieces$stride[1])) c(value(tags, CONTINUOUS, 208), 0)[1] + before else 0
  events <- events_of(tags, pieces, rate, date, first)
  list(
    path = path, events = events,
    breaks = if (is.na(pieces$stride[1])) unique(tv_marked_pauses(events)) else pieces$start[-1] / rate,
    channels = data.frame(
      channels[c("label", "unit", "type", "x", "y", "z")], rate = rate, samples = sum(pieces$samples)
    ),
    read = tv_read_pieces(pieces, factors),
    patient = trimws(paste(c(value(tags, 106, 401), value(tags, 106, 403)), collapse = " ")),
    date = if (!is.null(date)) format(as.POSIXct(date + first / rate, origin = "1970-01-01"), "%Y-%m-%dT%H:%M:%S"),
    description = "FIF"
  )
}

CONTINUOUS <- c(102, 112, 119)
AVERAGES <- c(104, 105)
EPOCHS <- 373
TYPES <- c(
  "2" = "int16", "3" = "int32", "4" = "float32", "5" = "float64", "7" = "uint16", "8" = "uint32",
  "16" = "int16"
)

# A large recording goes on in other files, each naming the next.
read_parts <- function(path) {
  parts <- list()
  repeat {
    tags <- read_tags(path)
    parts <- c(parts, list(list(path = path, tags = tags)))
    # The middle ones name the previous file too.
    neighbours <- unlist(value(tags, 118, 118, all = TRUE))
    following <- neighbours[unlist(value(tags, 118, 115, all = TRUE)) == 2]
    if (length(following) == 0) return(parts)
    path <- file.path(dirname(path), following)
    if (!tv_is_filled(path) || path %in% vapply(parts, `[[`, "", "path")) {
      tv_warn("O registro continua em “", following, "”, que não está na pasta; só este começo foi lido.")
      return(parts)
    }
  }
}

# All tags as a list of vectors: kind, type, size, block (the innermost), at (where the content begins) and
# the content itself, unless it is data.
read_tags <- function(path) {
  name <- basename(path)
  con <- file(path, "rb")
  on.exit(close(con))
  tags <- list()
  blocks <- 0
  at <- 0
  while (length(tag <- readBin(con, "integer", 4, 4, endian = "big")) == 4) {
    if (at == 0 && tag[1] != 100) tv_fail("“", name, "” não é um arquivo FIF ou está danificado.")
    end <- at + 16 + tag[3]
    if (end > file.size(path)) tv_damaged(name)
    own <- list(kind = tag[1], type = tag[2], size = tag[3], block = blocks[1], at = at + 16)
    if (!is_data(own) && tag[3] < 1e6) own$content <- tv_read_numbers(con, "raw", tag[3], name = name)
    if (tag[1] == 104) {
      blocks <- c(readBin(own$content, "integer", 1, 4, endian = "big"), blocks)
    } else if (tag[1] == 105) {
      blocks <- blocks[-1]
    }
    tags[[length(tags) + 1]] <- own
    if (tag[4] < 0) break
    at <- max(end, tag[4])
    seek(con, at)
  }
  numbers <- function(field) vapply(tags, function(tag) as.numeric(tag[[field]]), 0)
  fields <- c("kind", "type", "size", "block", "at")
  c(sapply(fields, numbers, simplify = FALSE), list(content = lapply(tags, `[[`, "content")))
}

is_data <- function(tag) {
  (tag$kind == 300 & tag$block %in% CONTINUOUS) | (tag$kind == 302 & tag$block %in% c(AVERAGES, EPOCHS))
}

# The value of the first tag of a kind in some kind of block; "all" gives that of each.
value <- function(tags, block, kind, all = FALSE) {
  at <- which(tags$kind == kind & tags$block %in% block)
  values <- lapply(at, function(at) {
    bytes <- tags$content[[at]]
    if (tags$type[at] == 10) return(latin1(bytes))
    type <- TYPES[[as.character(tags$type[at])]]
    tv_read_numbers(bytes, type, length(bytes) / tv_size_of(type), name = "O arquivo")
  })
  if (all) values else if (length(values)) values[[1]]
}

latin1 <- function(bytes) {
  text <- rawToChar(bytes[cumsum(bytes == 0) == 0])
  Encoding(text) <- "latin1"
  enc2utf8(text)
}

# The bits above tell how an array is stored.
type_of <- function(type) unname(TYPES[as.character(type %% 65536)])

# What each channel is, and what its numbers have to be multiplied with.
channels_of <- function(tags) {
  own <- tags$kind == 203 & tags$block == 101
  if (!any(own)) return(NULL)
  records <- do.call(cbind, tags$content[own])
  field <- function(rows, type) tv_read_numbers(as.vector(records[rows, ]), type, ncol(records), name = "FIF")
  what <- field(9:12, "int32")
  coil <- field(21:24, "int32")
  unit <- field(73:76, "int32")
  kind <- CHANNEL_KINDS[as.character(what)]
  kind[is.na(kind)] <- "MISC"
  kind[what == 1 & unit == 201] <- "MEG_GRAD"
  kind[what == 1100 & coil == 300] <- "NIRS_HBO"
  kind[what == 1100 & coil == 301] <- "NIRS_HBR"
  # Electrodes are shown in microvolts, haemoglobin in micromoles; trigger codes have no unit.
  small <- (unit == 107 & kind %in% c("EEG", "EOG", "EMG", "ECG", "SEEG", "ECOG")) | unit == 6
  units <- UNITS[as.character(unit)]
  units[small] <- paste0("µ", units[small])
  units[is.na(units) | kind == "TRIG"] <- ""
  # Names of more than 15 letters stand apart.
  names <- unlist(value(tags, 113, 258, all = TRUE))
  if (length(names) != ncol(records)) names <- apply(records[81:96, , drop = FALSE], 2, latin1)
  data.frame(
    label = names, type = kind, unit = units, range = field(13:16, "float32"),
    calibration = field(17:20, "float32") * ifelse(small, 1e6, 1),
    # In metres: of an electrode in the head's axes, of an MEG sensor in the machine's.
    tv_positions(1000 * field(25:28, "float32"), 1000 * field(29:32, "float32"), 1000 * field(33:36, "float32"))
  )
}

CHANNEL_KINDS <- c(
  "1" = "MEG_MAG", "2" = "EEG", "3" = "TRIG", "202" = "EOG", "301" = "MEG_REF", "302" = "EMG", "402" = "ECG",
  "802" = "SEEG", "803" = "SEEG", "902" = "ECOG", "1100" = "NIRS_OD"
)
UNITS <- c("6" = "M", "107" = "V", "112" = "T", "201" = "T/m")

# The stretches of data in their order. In a buffer all channels of a moment stand together; in epochs and
# averages one channel stands behind the other, "stride" bytes apart.
pieces_of <- function(part, channels) {
  tags <- part$tags
  stretches <- function(at, type, samples, stride = NA, gap = FALSE, label = NA_character_, condition = NA_character_, before = NA) {
    path <- ifelse(gap, NA, part$path)
    data.frame(
      path = path, at = at, type = type, samples = samples, stride = stride, label = label, condition = condition, before = before
    )
  }
  raw <- which(tags$block %in% CONTINUOUS & tags$kind %in% c(300, 301))
  if (any(tags$kind[raw] == 300)) {
    type <- type_of(tags$type[raw])
    samples <- tags$size[raw] / tv_size_of(type) / channels
    gap <- tags$kind[raw] == 301
    # A gap is as long as some of the buffers that follow.
    samples[gap] <- unlist(value(tags, CONTINUOUS, 301, all = TRUE)) * c(samples[-1], 0)[gap]
    return(stretches(tags$at[raw], type, samples, gap = gap))
  }

  data <- which(is_data(tags))
  if (length(data) == 0) return(NULL)
  type <- type_of(tags$type[data])
  samples <- value(tags, c(AVERAGES, EPOCHS), 209) - value(tags, c(AVERAGES, EPOCHS), 208) + 1
  # An array holds many traces, and behind them its dimensions. Old files have a tag for each trace.
  length <- samples * tv_size_of(type)
  traces <- function(at, size, length) seq(at, at + size - length, by = length)
  starts <- unlist(Map(traces, tags$at[data], tags$size[data], length))
  count <- length(starts) %/% channels
  names <- unlist(value(tags, AVERAGES, 206, all = TRUE))
  if (length(names) != count) names <- NA_character_
  stride <- if (channels > 1) starts[2] - starts[1] else 0
  stretches(
    starts[(seq_len(count) - 1) * channels + 1], type[1], samples, stride, label = names, condition = conditions_of(tags, count),
    before = -value(tags, c(AVERAGES, EPOCHS), 208)
  )
}

# What was marked, in seconds from the first sample.
events_of <- function(tags, pieces, rate, date, first) {
  gap <- is.na(pieces$path)
  label <- ifelse(gap, "BAD_ACQ_SKIP", pieces$label)
  unnamed <- is.na(label) & !is.na(pieces$stride)
  label[unnamed] <- paste("Época", which(unnamed))
  duration <- ifelse(gap, pieces$samples, 0) / rate
  own <- data.frame(onset = pieces$start / rate, duration = duration, label = label)[!is.na(label), ]
  # Time 0 may lie outside the epochs.
  placed <- which(!is.na(pieces$condition) & pieces$before >= 0 & pieces$before < pieces$samples)
  cut_around <- pieces[placed, ]
  own <- rbind(own, data.frame(
    onset = (cut_around$start + cut_around$before) / rate, duration = rep(0, length(placed)), label = cut_around$condition
  ))
  onset <- value(tags, 3810, 3568)
  # The marks of epochs and averages belong to the recording that they come from.
  if (length(onset) == 0 || !is.na(pieces$stride[1])) return(own)
  names <- gsub("{COLON}", ":", strsplit(value(tags, 3810, 206), ":", fixed = TRUE)[[1]], fixed = TRUE)
  # Marks count from the measurement's date, samples from its start.
  from <- seconds_of(value(tags, 3810, 204))
  shift <- if (is.null(from) || is.null(date)) 0 else from - date
  marks <- data.frame(
    onset = onset + shift - first / rate, duration = value(tags, 3810, 3569) - onset,
    label = rep_len(names, length(onset))
  )
  # Newer files mark their gaps themselves.
  rbind(own[!own$label %in% marks$label, ], marks)
}

# The condition of each epoch: the events around which they were cut are triples of a sample, the code before and the code,
# and the codes' names stand beside them.
conditions_of <- function(tags, count) {
  events <- value(tags, 361, 3561)
  if (length(events) != 3 * count) return(NA_character_)
  codes <- matrix(events, 3)[3, ]
  names <- c(value(tags, 361, 206), "")[1]
  names <- regmatches(names, gregexpr("[^;].*?:-?[0-9]+(?=;|$)", names, perl = TRUE))[[1]]
  known <- match(codes, as.numeric(sub(".*:", "", names)))
  ifelse(is.na(known), as.character(codes), sub(":-?[0-9]+$", "", names)[known])
}

# Seconds since 1970; old files keep the microseconds apart.
seconds_of <- function(date) if (!is.null(date)) date[1] + c(date[-1], 0)[1] / 1e6

