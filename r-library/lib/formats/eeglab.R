# EEGLAB's datasets: a .set file, with the samples inside or in a .fdt file beside it.

# Opens a dataset for tv_read_signal() and tv_write_signal(). Epochs stand one after the other.
tv_open_eeglab <- function(path) {
  if (grepl("\\.fdt$", path, ignore.case = TRUE)) path <- described_by(path)
  name <- basename(path)
  eeg <- tv_read_matlab(path, c(
    "EEG", "data", "nbchan", "pnts", "trials", "srate", "xmin", "chanlocs", "labels", "type", "X", "Y", "Z", "event",
    "latency", "duration", "subject", "setname"
  ))
  # Newer versions save the fields without the structure around them.
  if (!is.null(eeg$EEG)) eeg <- eeg$EEG
  # A dataset without events or channel places has an empty matrix where their lists would be.
  for (field in c("chanlocs", "event")) if (!is.list(eeg[[field]])) eeg[[field]] <- list()
  if (is.null(eeg$data) || is.null(eeg$srate) || is.null(eeg$nbchan)) {
    tv_fail("“", name, "” não traz um registro do EEGLAB. Abra-o no EEGLAB e salve-o de novo.")
  }
  trials <- max(1, eeg$trials)
  samples <- eeg$pnts * trials
  if (trials > 1) tv_warn("“", name, "” tem ", trials, " épocas; elas aparecem uma após a outra.")
  labels <- texts_of(eeg$chanlocs$labels, eeg$nbchan)
  labels[labels == ""] <- paste("Canal", which(labels == ""))
  events <- events_of(eeg, trials, path)
  list(
    path = path, events = events,
    breaks = sort(unique(c(tv_marked_pauses(events), (seq_len(trials)[-1] - 1) * eeg$pnts / eeg$srate))),
    channels = data.frame(
      label = labels, unit = "µV", type = types_of(labels, texts_of(eeg$chanlocs$type, eeg$nbchan)),
      rate = eeg$srate, samples = samples, places_of(eeg)
    ),
    read = reader_of(eeg, samples, path), patient = eeg$subject, description = eeg$setname
  )
}

described_by <- function(path) {
  set <- sub("fdt$", "set", path, ignore.case = TRUE)
  if (tv_is_filled(set)) return(set)
  tv_fail(
    "“", basename(path), "” traz só as amostras; os canais e a taxa ficam em “", basename(set),
    "”, que não está na mesma pasta. Coloque os dois arquivos juntos."
  )
}

# Reads some channels, from the dataset itself or from the file that it names.
reader_of <- function(eeg, samples, path) {
  if (!is.character(eeg$data)) {
    data <- matrix(eeg$data, eeg$nbchan)
    if (ncol(data) != samples) tv_fail("“", basename(path), "” está incompleto: faltam amostras.")
    return(function(columns, from, count) t(data[columns, from + seq_len(count), drop = FALSE]))
  }
  # A renamed dataset still names its old file.
  own <- sub("set$", "fdt", path, ignore.case = TRUE)
  files <- c(file.path(dirname(path), basename(gsub("\\\\", "/", eeg$data))), own)
  file <- files[tv_is_filled(files)][1]
  if (is.na(file)) {
    tv_fail(
      "As amostras de “", basename(path), "” ficam em “", basename(files[1]),
      "”, que não está na mesma pasta. Coloque os dois arquivos juntos."
    )
  }
  if (file.size(file) < 4 * eeg$nbchan * samples) {
    tv_damaged(basename(file))
  }
  # The older .dat files hold one channel after the other.
  stride <- if (grepl("\\.dat$", file)) 4 * samples else NA
  piece <- data.frame(path = file, at = 0, type = "float32", samples = samples, stride = stride)
  tv_read_pieces(piece, rep(1, eeg$nbchan), "little")
}

# Many datasets declare every channel as EEG, and some none at all: then the label tells more.
types_of <- function(labels, declared) {
  known <- c(
    EOG = "EOG", VEOG = "EOG", HEOG = "EOG", ECG = "ECG", EKG = "ECG", EMG = "EMG", SEEG = "SEEG",
    DBS = "SEEG", ECOG = "ECOG", MEG = "MEG_MAG", TRIG = "TRIG", STIM = "TRIG", MISC = "MISC", GSR = "MISC",
    RESP = "MISC"
  )[toupper(declared)]
  told <- tv_channel_type(labels, ifelse(toupper(declared) == "EEG", "EEG", "MISC"))
  unname(ifelse(is.na(known), told, known))
}

# One text a channel or event, whatever the file has in its place.
texts_of <- function(values, count) {
  texts <- vapply(as.list(values), function(value) {
    if (length(value) == 0) "" else as.character(value)[1]
  }, "")
  if (length(texts) == count) unname(texts) else rep("", count)
}

# The first axis leads to the nose, the second to the left.
places_of <- function(eeg) {
  axis <- function(name) {
    values <- numbers(eeg$chanlocs[[name]])
    if (length(values) == eeg$nbchan) values else rep(NA_real_, eeg$nbchan)
  }
  tv_positions(-axis("Y"), axis("X"), axis("Z"))
}

numbers <- function(values) vapply(as.list(values), function(value) c(as.numeric(value), NA)[1], 0)

events_of <- function(eeg, trials, path) {
  latency <- numbers(eeg$event$latency)
  duration <- numbers(eeg$event$duration)
  if (length(duration) != length(latency)) duration <- rep(0, length(latency))
  duration[is.na(duration)] <- 0
  events <- data.frame(
    onset = (latency - 1) / eeg$srate, duration = duration / eeg$srate,
    label = texts_of(eeg$event$type, length(latency))
  )
  if (trials > 1) {
    zeros <- (seq_len(trials) - 1) * eeg$pnts - c(eeg$xmin, 0)[1] * eeg$srate
    events <- events[tv_counts_in_epochs(events$label, latency - 1, zeros, eeg$pnts, originals_of(path)), ]
    starts <- data.frame(
      onset = (seq_len(trials) - 1) * eeg$pnts / eeg$srate, duration = 0,
      label = paste("Época", seq_len(trials))
    )
    events <- rbind(starts, events)
  }
  events[!is.na(events$onset), ]
}

# The number that each event has in the whole recording. It is read by itself, because the list of that recording's events has
# the same name and would take as long as all the rest.
originals_of <- function(path) {
  eeg <- tv_read_matlab(path, c("EEG", "event", "urevent"))
  if (!is.null(eeg$EEG)) eeg <- eeg$EEG
  if (is.list(eeg$event)) numbers(eeg$event$urevent) else numeric(0)
}
