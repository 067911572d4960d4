# Recordings of EEG and other biosignals.
#
# A recording is a list: data (a matrix with a row for each sample and a named column for each channel), rate
# (samples a second), units and types (texts named by channel), events (a data frame of onset and duration in
# seconds and label), breaks (seconds at which the recorder had paused), samples (the length of the whole
# recording), start (the second of the first row of data), path and native (false for a table). Its channels also
# have x, y and z, where the electrode lies in mm (right, front, up), or NA.

# Reads EDF, EDF+, BDF, BrainVision, the formats of recordings.R, a converted sinal.json or a table. "channels"
# are names and "types" kinds such as "EEG"; a table needs the name of its time column, or its rate. A long
# recording is opened with data = FALSE and then read piece by piece: tv_read_signal(recording, from = 60,
# to = 120).
tv_read_signal <- function(path, channels = NULL, types = NULL, from = 0, to = Inf, data = TRUE, time = NULL,
                           rate = NULL) {
  recording <- if (is.list(path)) path else tv_open_signal(path, time, rate)
  recording <- with_channels(recording, channels, types, function(channels) !logical(nrow(channels)))
  if (!data) return(recording)
  first <- min(max(0, round(from * recording$rate)), recording$samples)
  end <- min(round(to * recording$rate), recording$samples)
  data <- recording$read(recording$channels$column, first, max(0, end - first))
  colnames(data) <- recording$channels$label
  recording$data <- data
  recording$start <- first / recording$rate
  recording
}

# Reads segments of "size" samples, "step" apart, some 32 MB at a time, and gives the list of what "work" makes of each piece
# (a matrix with a row for each sample). "first" (from 0) and "number" tell where the segments of each stretch begin and how
# many it has.
tv_read_segments <- function(recording, first, number, size, step, work, told) {
  at_once <- max(1, floor((4e6 / nrow(recording$channels) - size) / step))
  pieces <- list()
  for (i in which(number > 0)) {
    for (before in seq(0, number[i] - 1, by = at_once)) {
      count <- min(at_once, number[i] - before)
      data <- recording$read(recording$channels$column, first[i] + before * step, (count - 1) * step + size)
      colnames(data) <- recording$channels$label
      pieces[[length(pieces) + 1]] <- work(data)
      told((sum(number[seq_len(i - 1)]) + before + count) / sum(number))
    }
  }
  pieces
}

# The recording that a card's parameters ask for, opened without its samples: canais, canais_incluidos,
# coluna_tempo, taxa_amostragem and arquivo_eventos. Where the file has no marks, those of its trigger channel are its
# events, and "triggers" names the channel; without these, the events are those of the table beside it, and "beside" is what
# tv_tell_events() says of them. With "pauses", those during which the recorder went on writing are marked among the events, and
# the person hears that the card leaves them out: tv_stretches(), tv_epochs() and tv_pause_edges() tell where. "all" are the
# channels of the whole file. "used" tells which channels the card takes when none are typed, and the person hears which of them
# have another rate.
tv_chosen_signal <- function(path = tv_file(), pauses = TRUE, used = tv_is_brain) {
  declared <- tv_param("taxa_amostragem")
  if (identical(as.numeric(declared), 0)) declared <- NULL
  channels <- tv_param("canais")
  brain <- is.null(channels) && identical(tv_param("canais_incluidos"), "cerebrais")
  recording <- tv_open_signal(path, tv_param("coluna_tempo"), declared)
  events <- tv_param("arquivo_eventos")
  own <- table(recording$events$label[!tv_is_remark(recording$events$label)])
  if (is.null(events) && length(own) == 0) {
    triggers <- tv_trigger_events(recording)
    recording$events <- rbind(recording$events, triggers$events)
    recording$triggers <- triggers$channel
    if (is.null(triggers)) recording <- with_events_beside(recording)
  } else if (is.null(events) && max(own) < 5) {
    # Recorders mark where they start.
    beside <- with_events_beside(recording)
    labels <- beside$events$label
    if (max(table(labels[!tv_is_remark(labels)])) >= 20) recording <- beside
  }
  recording$all <- recording$channels
  if (!is.null(channels) || identical(tv_param("canais_incluidos"), "todos") || !any(tv_is_brain(recording$channels))) {
    used <- function(channels) !logical(nrow(channels))
  }
  recording <- with_channels(recording, channels, if (brain) BRAIN, used)
  if (recording$native && !is.null(declared) && abs(declared / recording$rate - 1) > 0.001) {
    tv_warn(
      "O arquivo foi gravado a ", tv_number(recording$rate, 6), " Hz, e o parâmetro diz ",
      tv_number(declared, 6), " Hz. A análise usa a taxa do arquivo."
    )
  }
  if (!is.null(events)) {
    bad <- recording$events[tv_is_remark(recording$events$label), c("onset", "duration", "label")]
    read <- tv_read_events(events, recording)
    refuse_other_units(read$onset, basename(events), recording)
    recording$events <- rbind(read, bad)
    if (length(recording$breaks)) tv_warn(without_breaks(recording))
  }
  if (pauses) {
    recording <- tv_mark_pauses(recording)
    tv_warn_of_pauses(recording)
  }
  recording
}

without_breaks <- function(recording) {
  paste0(
    "O registro foi interrompido depois de ", tv_number(recording$breaks[1], 5), " s. Os eventos são lidos no tempo gravado, sem as ",
    "pausas: confira se os do arquivo que vêm depois estão assim."
  )
}

# A recording with the events that BIDS keeps in a table of their own beside it, where all parts of one count from the first.
with_events_beside <- function(recording) {
  path <- sub("(_split-0*1)?_(i?eeg|meg|nirs)(\\.[^./]+)?$", "_events.tsv", recording$path)
  if (path == recording$path || !tv_is_filled(path)) return(recording)
  read <- tryCatch(
    {
      events <- tv_read_events(path)
      refuse_other_units(events$onset, basename(path), recording$channels[1, ])
      events
    },
    error = function(e) paste("Os eventos ao lado do registro ficaram de fora.", conditionMessage(e))
  )
  if (is.character(read)) {
    recording$beside <- read
  } else if (nrow(read)) {
    own <- recording$events[names(read)]
    unmarked <- all(tv_is_remark(own$label))
    # The table may repeat what the recording marks.
    for (label in unique(read$label)) own <- own[tv_is_remark(own$label) | !tv_same_label(own$label, label), ]
    recording$events <- rbind(own, read)
    recording$beside <- paste0(
      "O registro ", if (unmarked) "não" else "quase não", " tem marcas próprias: os eventos são os de “",
      basename(path), "”, que está ao lado dele.",
      if (length(recording$breaks)) paste0(" ", without_breaks(recording))
    )
  }
  recording
}

# Events in milliseconds or samples lie beyond the end, but for a few.
refuse_other_units <- function(onset, file, recording) {
  seconds <- recording$samples / recording$rate
  last <- max(onset, 0)
  if (length(onset) < 2 || mean(onset > seconds) <= 0.5 || last / max(1000, recording$rate) > seconds) return(invisible())
  tv_fail(
    "Os eventos de “", file, "” vão até ", tv_number(last, 7), ", e o registro dura ", tv_number(seconds, 6), " s: eles parecem estar em ",
    "milissegundos ou em amostras. Passe a coluna do início, e a da duração, para segundos."
  )
}

# The part of a recording that the parameters inicio_min and duracao_min ask for: its first sample, from 0, and the number of
# samples. It lasts "least" seconds or more.
tv_chosen_span <- function(recording, least) {
  tv_check_length(recording, least, "esta análise")
  rate <- recording$rate
  first <- round(60 * tv_param("inicio_min") * rate)
  samples <- recording$samples - first
  if (samples <= 0) {
    tv_fail("O registro tem ", tv_number(recording$samples / rate / 60), " min. Comece a análise antes disso.")
  }
  if (tv_param("duracao_min") > 0) samples <- min(samples, round(60 * tv_param("duracao_min") * rate))
  if (samples < least * rate) {
    tv_fail("O trecho tem ", tv_number(samples / rate), " s, e esta análise precisa de pelo menos ", least, " s. Escolha um trecho mais longo.")
  }
  list(first = first, samples = samples)
}

# Warns of what a network that was trained at a rate doesn't know: slower recordings, and pauses of the recorder, whether it went
# on writing or not.
tv_warn_of_unknown <- function(recording, span, rate) {
  tv_warn_of_pauses(recording, TRUE, span$first / recording$rate, (span$first + span$samples) / recording$rate)
  if (recording$rate < 0.999 * rate) {
    tv_warn(
      "O registro foi gravado a ", tv_number(recording$rate, 5), " Hz, e o modelo foi treinado a ", rate, " Hz. Faltam nele as frequências ",
      "mais altas que o modelo conhece."
    )
  }
  pauses <- sum(findInterval(recording$breaks * recording$rate, span$first + c(1, span$samples)) == 1)
  if (pauses > 0) {
    tv_warn(
      "O aparelho fez ", tv_counted(pauses, "pausa", "pausas"), " no trecho analisado. Os tempos contam só o que foi gravado, e perto de ",
      "uma pausa o modelo pode errar."
    )
  }
}

# The derivation that the parameters canal_a and canal_b ask for, one channel or the difference between two: the channels'
# numbers and its name. Without them it is "usual".
tv_chosen_derivation <- function(channels, usual = which(tv_is_brain(channels))[1]) {
  labels <- channels$label
  first <- tv_param("canal_a")
  second <- tv_param("canal_b")
  chosen <- if (!is.null(first)) tv_listed_channels(first, labels) else if (is.null(second)) usual else usual[1]
  if (anyNA(chosen)) {
    tv_fail(
      "Nenhum canal foi reconhecido como sinal cerebral. Escreva o nome do canal. Os canais são: ",
      tv_listed(labels), "."
    )
  }
  if (!is.null(second)) chosen <- c(chosen, tv_listed_channels(second, labels))
  if (length(chosen) > 2) {
    tv_fail("Escolha um canal em cada campo. O cartão analisa um canal ou a diferença entre dois.")
  }
  if (anyDuplicated(chosen)) {
    tv_fail("Os dois canais do par são o mesmo, e a diferença entre eles é zero. Escolha outro.")
  }
  list(channels = chosen, name = paste(labels[chosen], collapse = " − "))
}

# The first seconds of a recording opened without its samples; 0 keeps all of it.
tv_first_seconds <- function(recording, seconds) {
  if (seconds == 0) return(recording)
  recording$samples <- min(recording$samples, round(seconds * recording$rate))
  recording$channels$samples <- recording$samples
  recording$events <- recording$events[recording$events$onset < recording$samples / recording$rate, ]
  recording
}

# What each channel of a recording measures, as far as their names tell; "unknown" where they don't. The signal viewer goes
# by the same list: the first pattern that a name fits tells its type, unless another channel's name shows that it means
# another thing.
tv_channel_type <- function(labels, unknown = "MISC") {
  names <- gsub("['`\u2019]", "", trimws(tolower(labels)))
  rules <- utils::read.delim(file.path(Sys.getenv("TV_LIB_DIR"), "data", "channel-types.tsv"), quote = "")
  types <- rep(NA_character_, length(names))
  for (i in seq_len(nrow(rules))) {
    unless <- rules$unless[i]
    if (nzchar(unless) && any(grepl(unless, names, perl = TRUE))) next
    types[is.na(types) & grepl(rules$pattern[i], names, perl = TRUE)] <- rules$type[i]
  }
  ifelse(is.na(types), unknown, types)
}

# Which channels (a recording's "channels") carry brain signals, by their types or, in a table, by their names.
tv_is_brain <- function(channels) tv_types_of(channels) %in% BRAIN

# The recording with its channels of brain signal alone, unless the parameter canais names others.
tv_brain_channels <- function(recording) {
  if (!is.null(tv_param("canais"))) return(recording)
  brain <- tv_is_brain(recording$channels)
  if (!any(brain)) {
    tv_fail("Nenhum canal foi reconhecido como sinal cerebral. Escreva os nomes dos canais que quer analisar.")
  }
  recording$channels <- recording$channels[brain, ]
  recording
}

# How many independent signals channels carry, by the products of each two of them (crossprod). A channel that was computed
# from others adds none.
tv_independent_signals <- function(products) {
  # In the channels' own scales, so that a weak one counts too.
  size <- sqrt(pmax(diag(products), 1e-300))
  strengths <- eigen(products / outer(size, size), TRUE, TRUE)$values
  sum(strengths > 1e-9 * max(strengths))
}

# The numbers of "count" channels in groups that take some 80 MB at most, with so many samples in each channel.
tv_channel_groups <- function(count, samples) {
  unname(split(seq_len(count), (seq_len(count) - 1) %/% max(1, floor(1e7 / samples))))
}

# The channels' types; a table doesn't tell them, but its names do.
tv_types_of <- function(channels) ifelse(is.na(channels$type), tv_channel_type(channels$label), channels$type)

# Which channels come from electrodes or sensors, whose rhythms filters are meant for. Recorders call electrodes EXG that may
# lie anywhere: on the eyes, the mastoids or the chest.
tv_is_electrode <- function(channels) {
  types <- tv_types_of(channels)
  external <- grepl("\\bexg", channels$label, ignore.case = TRUE) & !in_other_unit(channels$unit)
  types %in% c(BRAIN, "EOG", "ECG", "EMG") | (types == "MISC" & external)
}

BRAIN <- c("EEG", "SEEG", "ECOG", "MEG_MAG", "MEG_GRAD")

# The channels' types, but what is measured in percent, beats a minute or the like comes from no electrode. A unit that
# nobody knows decides nothing.
types_by_unit <- function(channels) {
  units <- plain_units(channels$unit)
  wrong <- in_other_unit(channels$unit) & tv_types_of(channels) %in% c("EEG", "SEEG", "ECOG", "EOG", "ECG", "EMG")
  channels$type[wrong] <- ifelse(grepl("^[fpn]?t(/c?m)?$", units[wrong]), "MEG_MAG", "MISC")
  channels$type
}

plain_units <- function(units) sub("\u03bc|\u00b5", "u", gsub("\\s", "", tolower(units)))

in_other_unit <- function(units) {
  plain_units(units) %in% tv_read_lines(file.path(Sys.getenv("TV_LIB_DIR"), "data", "other-units.txt"), encoding = "UTF-8")
}

# Opens a recording with all its channels, also where their rates differ; tv_read_signal() takes from it those that it is
# told. Each format's module opens a file as a list of path, events, breaks, channels (a data frame of label, unit,
# type, rate and samples) and read, a function of channel numbers, first sample (from 0) and sample count.
tv_open_signal <- function(path, time = NULL, rate = NULL) {
  name <- basename(path)
  if (!file.exists(path)) {
    tv_fail("Não encontrei o registro “", name, "”. Confira se ele foi movido ou renomeado.")
  }
  extension <- tolower(tools::file_ext(path))
  table <- extension %in% c("csv", "tsv", "txt")
  converted <- file.path(if (dir.exists(path)) path else dirname(path), "sinal.json")
  of_conversion <- dir.exists(path) || tolower(name) %in% c("sinal.json", "sinal.f32", "conversao.json")
  opened <- if (grepl("^(edf|rec|bdf.*)$", extension)) {
    tv_open_edf(path)
  } else if (extension %in% c("vhdr", "vmrk", "eeg", "dat", "seg", "avg")) {
    tv_open_brainvision(path)
  } else if (!is.null(foreign <- tv_open_foreign(path))) {
    foreign
  } else if (table) {
    tv_open_signal_table(path, time, rate)
  } else if (of_conversion && file.exists(converted)) {
    tv_open_converted(converted)
  } else if (extension == "json") {
    tv_fail("“", name, "” não é um registro. De um registro convertido, escolha o arquivo “sinal.json”.")
  } else {
    tv_fail(
      "Esta análise não lê “", name, "” diretamente. Abra o arquivo no visualizador, que o converte, e ",
      "envie-o de lá para o Laboratório."
    )
  }
  opened$channels$label <- make.unique(opened$channels$label, "-")
  # Programs that only read names declare heart and skin as EEG, too.
  declared <- opened$channels$type %in% "EEG"
  opened$channels$type[declared] <- tv_channel_type(opened$channels$label, "EEG")[declared]
  opened$channels$type <- types_by_unit(opened$channels)
  opened$channels$column <- seq_len(nrow(opened$channels))
  # Headers in ASCII write uV and uS.
  opened$channels$unit <- sub("^u(?=[A-Z])", "µ", opened$channels$unit, perl = TRUE)
  if (is.null(opened$channels$x)) opened$channels[c("x", "y", "z")] <- NA_real_
  opened$native <- !table
  opened
}

# One matrix has one rate: that of the channels asked for, of those typed in any of the card's fields, or of the brain's. All
# others of that rate stay.
with_channels <- function(recording, names, types, used) {
  name <- basename(recording$path)
  channels <- recording$channels
  if (!is.null(names)) channels <- channels[find_channels(names, channels$label, name), ]
  if (!is.null(types)) {
    channels <- channels[is.na(channels$type) | channels$type %in% types, ]
    if (nrow(channels) == 0) {
      tv_fail(
        "Nenhum canal de “", name, "” foi reconhecido como sinal cerebral. Escreva os nomes dos canais ou ",
        "inclua todos. Os canais são: ", tv_listed(recording$channels$label), "."
      )
    }
  }
  leading <- if (is.null(names)) typed_channels(channels)
  if (is.null(names) && length(leading) == 0) leading <- which(tv_is_brain(channels))
  counts <- table(if (length(leading)) channels$rate[leading] else channels$rate)
  rate <- max(as.numeric(names(counts))[counts == max(counts)])
  same <- abs(channels$rate - rate) < 1e-6 * rate
  lost <- !same & used(channels)
  if (any(lost)) {
    tv_warn(
      "Ficaram de fora os canais com taxa diferente de ", tv_number(rate, 6), " Hz: ",
      tv_listed(channels$label[lost]), "."
    )
  }
  recording$channels <- channels[same, ]
  recording$rate <- recording$channels$rate[1]
  recording$samples <- recording$channels$samples[1]
  recording$units <- stats::setNames(recording$channels$unit, recording$channels$label)
  recording$types <- stats::setNames(recording$channels$type, recording$channels$label)
  recording
}

# The numbers of the channels that are typed in the card's fields, alone or in pairs. Those to be left out don't count.
typed_channels <- function(channels) {
  labels <- channels$label
  fields <- grep("^(canal|canais|eog|pares)_", names(tv_input("params")), value = TRUE)
  fields <- fields[!grepl("_(ruins|ignorados)$", fields)]
  typed <- paste(unlist(lapply(fields, tv_param)), collapse = ",")
  names <- strsplit(typed, "[,;]")[[1]]
  ends <- unlist(strsplit(names, "-", fixed = TRUE))
  found <- tv_find_channels(names, labels)
  typed <- unique(stats::na.omit(if (anyNA(found)) c(found, tv_find_channels(ends, labels)) else found))
  rates <- channels$rate[typed]
  if (length(typed) && max(rates) - min(rates) > 1e-6 * max(rates)) {
    tv_fail(
      "Os canais escolhidos têm taxas de amostragem diferentes: ", tv_enumeration(paste0(
        labels[typed], " (", tv_number(rates, 6), " Hz)"
      )),
      ". Escolha canais da mesma taxa."
    )
  }
  typed
}

# People write O1 for the channel "EEG O1-Ref".
find_channels <- function(names, labels, file) {
  found <- tv_find_channels(names, labels)
  if (anyNA(found)) {
    tv_fail(
      "“", file, "” não tem o canal “", names[is.na(found)][1], "”. Corrija o nome e execute de novo. Os ",
      "canais são: ", tv_listed(labels), "."
    )
  }
  unique(found)
}
