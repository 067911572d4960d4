# fNIRS recordings: SNIRF, HOMER's .nirs, and the .wl1 and .wl2 files of NIRx.

# Opens a recording for tv_read_signal() and tv_write_signal().
tv_open_fnirs <- function(path) {
  if (grepl("\\.wl[0-9]$", path, ignore.case = TRUE)) return(open_nirx(path))
  if (!tv_is_hdf5(path)) return(open_homer(path, tv_read_matlab(path)))
  file <- tv_open_hdf5(path)
  on.exit(file$close_all())
  groups <- grep("^nirs[0-9]*$", names(file), value = TRUE)
  if (length(groups)) return(open_snirf(path, file[[sort(groups)[1]]]))
  # MATLAB's newest format is opened once more; closing either closes both.
  file$close_all()
  on.exit()
  open_homer(path, tv_read_matlab(path))
}

# One channel for each pair of source and detector and each colour of light: "S1_D2 850nm".
light_channels <- function(source, detector, wavelength) {
  data.frame(
    label = paste0("S", source, "_D", detector, ifelse(is.na(wavelength), "", paste0(" ", wavelength, "nm"))),
    unit = "u.a.", type = "NIRS_OD"
  )
}

# "data" has a column a channel.
opened <- function(path, data, channels, rate, events, breaks = numeric(0), ...) {
  if (!isTRUE(is.finite(rate) && rate > 0)) {
    tv_fail("“", basename(path), "” não diz a que taxa foi gravado. Exporte o registro de novo.")
  }
  if (ncol(data) != nrow(channels)) {
    tv_fail(
      "“", basename(path), "” tem ", ncol(data), " colunas de dados, e descreve ", nrow(channels),
      " canais. Exporte o registro de novo."
    )
  }
  list(
    path = path, events = events, breaks = breaks,
    channels = data.frame(channels, rate = rate, samples = nrow(data)),
    read = function(columns, from, count) data[from + seq_len(count), columns, drop = FALSE], ...
  )
}

# What the times of all samples tell: how many samples there are a second, before which of them the recorder had paused
# (steps several times the usual one), and how many seconds of samples there are before a moment. Where times are rounded,
# neighbours may be equal: they follow one another from there.
clock_of <- function(time) {
  steps <- diff(time)
  paused <- steps > 2.5 * stats::median(steps[steps > 0])
  changes <- which(steps != 0)
  # Of rounded times only those that change are near the true ones.
  known <- if (length(changes) < length(steps)) seq_along(steps) > changes[1] & seq_along(steps) <= max(changes, 0) else TRUE
  step <- mean(steps[!paused & known])
  # So many may be equal that they reach the next time.
  time <- cummax(time + (sequence(rle(time)$lengths) - 1) * step)
  list(
    rate = 1 / step, breaks = which(paused) * step,
    in_samples = function(moments) {
      last <- pmax(1, findInterval(moments, time))
      since <- moments - time[last]
      (last - 1) * step + ifelse(last < length(time), pmin(since, step), since)
    }
  )
}

no_marks <- data.frame(onset = numeric(0), duration = numeric(0), label = character(0))

open_homer <- function(path, file) {
  if (is.null(file$d) || is.null(file$t) || is.null(file$SD$MeasList)) {
    tv_fail("“", basename(path), "” não traz um registro de fNIRS do HOMER: faltam “d”, “t” ou “SD”.")
  }
  time <- as.vector(file$t)
  pairs <- matrix(file$SD$MeasList, ncol = 4)
  channels <- light_channels(pairs[, 1], pairs[, 2], as.vector(file$SD$Lambda)[pairs[, 4]])
  data <- matrix(file$d, length(time))
  if (length(file$aux)) {
    other <- matrix(file$aux, length(time))
    data <- cbind(data, other)
    labels <- paste("aux", seq_len(ncol(other)))
    channels <- rbind(channels, data.frame(label = labels, unit = "", type = "MISC"))
  }
  clock <- clock_of(time)
  events <- no_marks
  if (length(file$s)) {
    # A column for each condition, 1 where it begins.
    marks <- which(matrix(file$s, length(time)) == 1, arr.ind = TRUE)
    names <- as.character(unlist(file$CondNames))
    events <- data.frame(
      onset = (marks[, 1] - 1) / clock$rate, duration = rep(0, nrow(marks)),
      label = if (length(names) >= max(0, marks[, 2])) names[marks[, 2]] else as.character(marks[, 2])
    )
  }
  opened(path, data, channels, clock$rate, events, clock$breaks, description = "HOMER")
}

# A text file of numbers for each colour of light; the header tells which pairs of source and detector its
# columns are, and which of them were measured.
open_nirx <- function(path) {
  base <- sub("\\.wl[0-9]$", "", path, ignore.case = TRUE)
  files <- paste0(base, c(".hdr", ".wl1", ".wl2"))
  missing <- files[!tv_is_filled(files)]
  if (length(missing)) {
    tv_fail("Falta “", basename(missing[1]), "”, que faz parte do registro. Coloque os dois na mesma pasta.")
  }
  lines <- tv_read_lines(files[1], warn = FALSE, encoding = "latin1")
  header <- paste(lines, collapse = "\n")
  rate <- numbers_in(grep("^Sampling ?Rate=", lines, ignore.case = TRUE, value = TRUE)[1])
  wavelengths <- c(numbers_in(grep("^Wavelengths=", lines, value = TRUE)[1]), 760, 850)[1:2]
  pairs <- all_of("[0-9]+-[0-9]+(?=:[0-9])", header)
  # Newer recorders count from 0, in the last line.
  newer <- length(pairs) == 0
  if (newer) pairs <- all_of("[0-9]+-[0-9]+", utils::tail(lines[nzchar(lines)], 1))
  pairs <- matrix(as.integer(unlist(strsplit(pairs, "-"))), 2) + newer
  measured <- numbers_in(sub("(?s).*S-D-Mask=\"#(.*?)#.*", "\\1", header, perl = TRUE)) == 1
  if (length(measured) != ncol(pairs)) measured <- rep(TRUE, ncol(pairs))

  colours <- lapply(files[2:3], function(file) {
    values <- scan(file, quiet = TRUE)
    if (length(values) %% ncol(pairs) > 0) tv_damaged(basename(file))
    matrix(values, ncol = ncol(pairs), byrow = TRUE)[, measured, drop = FALSE]
  })
  samples <- min(vapply(colours, nrow, 0L))
  number <- sum(measured)
  both <- order(rep(seq_len(number), 2))
  data <- cbind(colours[[1]][seq_len(samples), ], colours[[2]][seq_len(samples), ])[, both, drop = FALSE]
  of <- function(row) rep(pairs[row, measured], each = 2)
  channels <- light_channels(of(1), of(2), rep(wavelengths, number))
  opened(path, data, channels, rate, marks_of(base, header, rate), description = "NIRx")
}

# Marks stand in the header as seconds, code and frame; newer recorders write them apart.
marks_of <- function(base, header, rate) {
  marks <- if (tv_is_filled(paste0(base, ".tri"))) {
    rows <- lapply(all_of("[0-9]+", tv_read_lines(paste0(base, ".tri"), warn = FALSE)), as.numeric)
    # Seven numbers are the date.
    do.call(rbind, lapply(rows, function(row) row[c(8, if (length(row) == 12) 11 else 9)]))
  } else if (grepl("Events=\"#", header)) {
    rows <- numbers_in(sub("(?s).*Events=\"#(.*?)#.*", "\\1", header, perl = TRUE))
    matrix(rows, ncol = 3, byrow = TRUE)[, 3:2, drop = FALSE]
  }
  if (length(marks) == 0) return(no_marks)
  data.frame(onset = marks[, 1] / rate, duration = 0, label = as.character(marks[, 2]))
}

all_of <- function(pattern, text) {
  found <- regmatches(text, gregexpr(pattern, text, perl = TRUE))
  if (length(text) == 1) found[[1]] else found
}

numbers_in <- function(text) as.numeric(all_of("[0-9]+\\.?[0-9]*", c(text, "")[1]))

open_snirf <- function(path, group) {
  own <- function(parent, pattern) {
    names <- grep(pattern, names(parent), value = TRUE)
    names[order(as.numeric(sub("\\D+", "0", names)))]
  }
  name <- own(group, "^data[0-9]*$")[1]
  data <- if (!is.na(name)) group[[name]]
  if (is.null(data) || !data$exists("dataTimeSeries") || !data$exists("time")) {
    tv_fail("“", basename(path), "” não traz séries de dados de fNIRS.")
  }
  read <- function(parent, name, default = NA) {
    found <- tv_hdf5_at(parent, name)
    if (is.null(found)) default else as.vector(tv_hdf5_values(found))
  }
  lists <- lapply(own(data, "^measurementList[0-9]+$"), function(name) data[[name]])
  of <- function(name, default = NA) {
    vapply(lists, function(list) as.character(read(list, name, default)[1]), "")
  }
  wavelengths <- read(group, "probe/wavelengths")[as.numeric(of("wavelengthIndex"))]
  source <- as.numeric(of("sourceIndex"))
  detector <- as.numeric(of("detectorIndex"))
  channels <- light_channels(source, detector, wavelengths)
  channels$distance <- distances(group, source, detector)
  # Processed data name what they are.
  # Averaged responses are of what their names end in.
  what <- sub("^hrf", "", gsub("[ _-]", "", tolower(of("dataTypeLabel", ""))))
  unit <- of("dataUnit", "")
  channels$unit[unit != ""] <- unit[unit != ""]
  channels$unit[what %in% c("dod", "od")] <- "DO"
  scale <- rep(1, length(what))
  for (kind in names(HAEMOGLOBIN)) {
    found <- what %in% HAEMOGLOBIN[[kind]]
    # Total haemoglobin has no type of its own.
    channels$type[found] <- if (kind == "HbR") "NIRS_HBR" else "NIRS_HBO"
    channels$label[found] <- sub("( .*)?$", paste0(" ", kind), channels$label[found])
    # Writers that leave the unit out store moles a litre.
    stored <- match(unit[found], c("", "M", "mM"), 4)
    scale[found] <- c(1e6, 1e6, 1e3, 1)[stored]
    channels$unit[found] <- ifelse(stored == 4, unit[found], "µM")
  }

  # HDF5 counts its dimensions the other way round.
  series <- t(tv_hdf5_values(data[["dataTimeSeries"]]))
  if (ncol(series) != length(lists)) series <- t(series)
  if (any(scale != 1)) series <- series * rep(scale, each = nrow(series))
  seconds <- c(ms = 1e-3, us = 1e-6, min = 60)[as.character(read(group, "metaDataTags/TimeUnit"))]
  time <- read(data, "time") * if (is.na(seconds)) 1 else seconds[[1]]
  # Two numbers are the start and the step.
  if (length(time) == 2 && nrow(series) > 2) time <- time[1] + (seq_len(nrow(series)) - 1) * time[2]
  clock <- clock_of(time)
  # Stimuli are in seconds, whatever unit the times of the samples have.
  events <- do.call(rbind, lapply(own(group, "^stim[0-9]*$"), function(name) {
    rows <- tv_hdf5_at(group[[name]], "data")
    if (is.null(rows) || length(rows <- as.matrix(tv_hdf5_values(rows))) == 0) return(NULL)
    onset <- clock$in_samples(rows[1, ])
    duration <- clock$in_samples(rows[1, ] + rows[2, ]) - onset
    data.frame(onset = onset, duration = duration, label = read(group[[name]], "name", name))
  }))
  opened(
    path, series, channels, clock$rate, if (is.null(events)) no_marks else events, clock$breaks,
    patient = read(group, "metaDataTags/SubjectID", NULL), description = "SNIRF"
  )
}

HAEMOGLOBIN <- list(HbO = c("hbo", "hbo2", "oxyhb"), HbR = c("hbr", "hb", "hhb", "deoxyhb"), HbT = c("hbt", "totalhb"))

# How far each channel's source and detector are from each other, in cm, or NA.
distances <- function(group, source, detector) {
  places <- function(kind, indices) {
    for (name in paste0("probe/", kind, c("Pos3D", "Pos2D"))) {
      found <- tv_hdf5_at(group, name)
      if (is.null(found)) next
      found <- as.matrix(tv_hdf5_values(found))
      return(found[, match(indices, seq_len(ncol(found))), drop = FALSE])
    }
  }
  from <- places("source", source)
  to <- places("detector", detector)
  unit <- tv_hdf5_at(group, "metaDataTags/LengthUnit")
  centimetres <- c(m = 100, cm = 1, mm = 0.1)[if (is.null(unit)) "" else as.character(tv_hdf5_values(unit))[1]]
  if (is.null(from) || is.null(to) || nrow(from) != nrow(to)) return(rep(NA_real_, length(source)))
  unname(sqrt(colSums((from - to)^2)) * centimetres)
}
