# Recordings in the application's own form (sinal.json beside sinal.f32) and in tables.

tv_open_converted <- function(path) {
  header <- tv_read_json(path)
  rate <- as.numeric(header$samplingRate)
  number <- as.numeric(header$nChannels)
  samples <- as.numeric(header$nSamples)
  data <- file.path(dirname(path), "sinal.f32")
  channels <- lapply(header$channels, as.list)
  if (!isTRUE(rate > 0 && number >= 1 && samples >= 1 && length(channels) == number)) {
    tv_fail("“sinal.json” está incompleto. Converta o registro de novo.")
  }
  if (!file.exists(data) || file.size(data) < number * samples * 4) {
    tv_fail("“sinal.f32” falta ou está truncado. Converta o registro de novo.")
  }
  member <- function(objects, name, absent) {
    vapply(objects, function(object) {
      value <- object[[name]]
      if (length(value) == 1 && !is.na(value)) as.character(value) else absent
    }, "")
  }
  label <- member(channels, "label", "")
  events <- lapply(header$annotations, as.list)
  onset <- as.numeric(member(events, "onset", NA_character_))
  events <- data.frame(
    onset = onset, duration = as.numeric(member(events, "duration", "0")), label = member(events, "label", "")
  )
  places <- vapply(channels, function(channel) {
    place <- suppressWarnings(as.numeric(channel$position))
    if (length(place) == 3) place else rep(NA_real_, 3)
  }, numeric(3))
  events <- events[is.finite(onset), ]
  list(
    path = path, events = events, breaks = tv_marked_pauses(events), origin = origin_of(header, path),
    preprocessamento = header$preprocessamento, correcaoOcular = header$correcaoOcular,
    channels = data.frame(
      label = ifelse(nzchar(label), label, paste("Canal", seq_along(label))),
      unit = member(channels, "unit", ""), type = member(channels, "type", "MISC"), rate = rate,
      samples = samples, tv_positions(places[1, ], places[2, ], places[3, ])
    ),
    read = function(columns, from, count) {
      file <- file(data, "rb")
      on.exit(close(file))
      values <- vapply(columns, function(column) {
        seek(file, ((column - 1) * samples + from) * 4)
        # From a file R would take the numbers one by one.
        readBin(readBin(file, "raw", 4 * count), "numeric", count, size = 4, endian = "little")
      }, numeric(count))
      matrix(values, count)
    }
  )
}

# The recording that a converted one was made from. Beside a conversion stands its source, and in its own header where it passed
# through a card.
origin_of <- function(header, path) {
  beside <- file.path(dirname(path), "origem.json")
  if (!is.null(header$origem) || !tv_is_filled(beside)) return(header$origem)
  tv_name_with_person(unlist(tv_read_json(beside))[1])
}

# The name of the recording that all began with, with its person's code. NULL where nobody knows it any more.
tv_recording_name <- function(recording) {
  if (!is.null(recording$origin)) return(recording$origin)
  if (!is.null(recording$path) && tolower(basename(recording$path)) != "sinal.json") tv_name_with_person(recording$path)
}

# A row for each sample and a column for each channel. "time" names the column of seconds; without one, "rate"
# tells how fast the rows follow one another.
tv_open_signal_table <- function(path, time = NULL, rate = NULL) {
  name <- basename(path)
  table <- tv_read_table(without_comments(path))
  if (!is.null(time) && !time %in% names(table)) {
    tv_fail(
      "“", name, "” não tem a coluna “", time, "”. Escolha a coluna do tempo ou informe a taxa de amostragem."
    )
  }
  if (is.null(time)) time <- names(table)[grepl(TIME, names(table), ignore.case = TRUE)][1]
  clock <- if (!is.na(time)) table[[time]]
  if (is.null(clock) && is.null(rate)) {
    tv_fail(
      "“", name, "” não diz a que ritmo as amostras foram gravadas. Escolha a coluna do tempo, em segundos, ",
      "ou informe a taxa de amostragem."
    )
  }
  timing <- if (is.null(clock)) list(rate = rate) else read_clock(clock, time, rate, name)
  table <- table[setdiff(tv_numeric_cols(table), time)]
  if (length(table) == 0 || nrow(table) < 2) {
    tv_fail("“", name, "” não tem colunas de números com um canal cada. Confira a tabela.")
  }
  # The signal viewer writes "Cz [µV]".
  unit <- "^(.*\\S)\\s*\\[([^]]*)\\]$"
  has_unit <- grepl(unit, names(table))
  list(
    path = path, events = data.frame(onset = numeric(0), duration = numeric(0), label = character(0)),
    breaks = timing$breaks, zero = timing$zero,
    channels = data.frame(
      label = names(table), unit = ifelse(has_unit, sub(unit, "\\2", names(table)), ""), type = tv_channel_type(names(table), NA),
      rate = timing$rate, samples = nrow(table)
    ),
    read = function(columns, from, count) {
      matrix(unlist(lapply(columns, function(column) table[[column]][from + seq_len(count)])), count)
    }
  )
}

TIME <- "^(t|time|tempo|tiempo|tempo_s|time_s|tempo \\(s\\)|time \\(s\\))$"

# The rate by the time column. Rows missing in between are breaks.
read_clock <- function(clock, column, declared, name) {
  steps <- diff(clock)
  if (!is.numeric(clock) || anyNA(clock) || any(steps <= 0)) {
    tv_fail(
      "A coluna “", column, "” de “", name, "” precisa ter o tempo de cada amostra, sempre crescente e sem ",
      "células vazias. Escolha outra coluna ou informe só a taxa de amostragem."
    )
  }
  step <- stats::median(steps)
  gaps <- which(steps > 1.5 * step)
  rate <- (length(steps) - length(gaps)) / sum(steps[steps <= 1.5 * step])
  if (is.null(declared) && rate < 1.0001) {
    tv_fail(
      "A coluna “", column, "” de “", name, "” dá só ", tv_number(rate), " amostras por segundo. Se ela está em milissegundos, ",
      "informe a taxa de amostragem, ", tv_number(1000 * rate, 6), " Hz; se está mesmo em segundos, informe ", tv_number(rate, 6), " Hz."
    )
  }
  if (!is.null(declared)) {
    # A column in milliseconds is taken at the declared rate.
    if (min(abs(c(rate, 1000 * rate) / declared - 1)) > 0.01) {
      tv_fail(
        "A coluna “", column, "” dá ", tv_number(rate, 6), " amostras por segundo, e a taxa informada é ",
        tv_number(declared, 6), " Hz. Corrija uma das duas."
      )
    }
    rate <- declared
  }
  # Epochs count from their event: the first sample may lie at -0.2 s.
  list(rate = rate, breaks = gaps / rate, zero = clock[1] * stats::median(1 / steps) / rate)
}

# The signal viewer's exports begin with comments.
without_comments <- function(path) {
  if (!identical(readBin(path, "raw", 1), charToRaw("#"))) return(path)
  lines <- tv_read_lines(path, encoding = "UTF-8", warn = FALSE)
  part <- file.path(tempfile("tabela-"), basename(path))
  dir.create(dirname(part))
  tv_write_file(part, lines[cumsum(!startsWith(lines, "#")) > 0])
  part
}
