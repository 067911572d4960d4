source("../lib/trevalion.R", encoding = "UTF-8")
source("support/python.R")

# MNE is the judge of the recordings that signals.py writes.
folder <- tempfile("registros-")
dir.create(folder)
given <- function(name) file.path(folder, name)
sums <- function(data) colSums(data * ((seq_len(nrow(data)) - 1) %% 97))
lines <- strsplit(ask_python("signals.py", folder), " ")
stopifnot(length(lines) == 8)
for (line in lines) {
  recording <- tv_read_signal(given(line[1]))
  volts <- c("\u00b5V" = 1e-6, mV = 1e-3, V = 1)[recording$units]
  # To MNE an instant lasts one sample.
  duration <- recording$events$duration
  if (endsWith(line[1], "vhdr")) duration <- pmax(duration, 1 / recording$rate)
  found <- c(
    recording$rate, nrow(recording$data), sums(recording$data) * volts, recording$events$onset, duration
  )
  expected <- as.numeric(line[-1])
  if (length(found) != length(expected) || any(abs(found - expected) > 1e-6 * abs(expected) + 1e-9)) {
    stop(line[1], " reads as ", paste(signif(found, 8), collapse = " "))
  }
}

# A piece of some channels is what the whole has there, across the borders of records.
for (name in c("plain.edf", "whole.vhdr", "bands.vhdr", "converted")) {
  opened <- tv_read_signal(given(name), data = FALSE)
  wanted <- rev(names(opened$units))[1:2]
  piece <- tv_read_signal(opened, wanted, from = 0.5, to = 1.75)
  rows <- seq(round(0.5 * opened$rate) + 1, round(1.75 * opened$rate))
  stopifnot(identical(piece$data, tv_read_signal(opened)$data[rows, wanted]))
}

stopifnot(
  identical(tv_read_signal(given("comma.edf"))$data, tv_read_signal(given("plain.edf"))$data),
  tv_read_signal(given("below.vhdr"))$data[1, ] == c(0.1, 0.5, 2)
)

# After a pause the samples go on and the clock has jumped.
paused <- tv_read_signal(given("paused.edf"), data = FALSE)
stopifnot(
  all.equal(paused$events$onset, 3.75),
  identical(tv_stretches(paused), data.frame(from = c(0, 3), to = c(3, 6)))
)
stopifnot(identical(names(tv_read_signal(given("mixed.edf"), data = FALSE)$units), c("EEG Fz", "EEG Pz")))
stopifnot(identical(
  unname(tv_read_signal(given("whole.vhdr"), c("fp1", "ECG"), data = FALSE)$types), c("EEG", "ECG")
))

# The signal viewer is held to the same table.
kinds <- utils::read.delim("channel-types.tsv", quote = "", encoding = "UTF-8")
for (i in seq_len(nrow(kinds))) {
  labels <- strsplit(paste0(kinds$labels[i], "|"), "|", fixed = TRUE)[[1]]
  types <- tv_channel_type(labels)
  if (any(types != kinds$type[i])) stop(paste(labels, types, collapse = ", "))
}

# A table as the signal viewer exports it; a column of milliseconds needs the rate.
written <- function(...) {
  path <- tempfile("sinal-", fileext = ".csv")
  writeLines(c(...), path)
  path
}
table <- tv_read_signal(
  written("# Exportado", "tempo_s;Cz [\u00b5V];Oz [\u00b5V]", "0;1,5;2", "0,5;2;3", "1;4;5", "3;5;6")
)
stopifnot(table$rate == 2, table$units == "\u00b5V", table$data[, 1] == c(1.5, 2, 4, 5), table$breaks == 1.5)
# Pauses survive in our own form.
stopifnot(tv_read_signal(tv_write_signal(table, tempdir()))$breaks == 1.5)
# Oxygen and a heart rate are no electrodes, whatever they are called; a unit that nobody knows decides nothing.
mixed <- tv_read_signal(written("tempo_s,O2 [%],ECG [bpm],Cz [\u00b5V],C3 [passos]", "0,97,60,1,1", "0.5,96,61,2,2"), data = FALSE)
stopifnot(identical(tv_types_of(mixed$channels), c("MISC", "MISC", "EEG", "EEG")))
# Eyes and heart are no brain in a table either; of what has another name nobody knows it.
brain <- tv_read_signal(written("tempo,EOG L [\u00b5V],ECG,olho_d,Heart,Cz,sonda", "0,9,9,9,9,1,1", "0.5,8,8,8,8,2,2"), types = "EEG")
stopifnot(colnames(brain$data) == c("Cz", "sonda"))
milliseconds <- written("ms,Cz", "0,1", "4,2", "8,3")
stopifnot(tv_read_signal(milliseconds, time = "ms", rate = 250)$rate == 250)

# The brain's channels decide on the rate, unless the person types others; what the card would have used is named.
labels <- c("EEG Fpz-Cz", "EEG Pz-Oz", "EOG horizontal", "Resp", "EMG submental", "Temp", "Marker", "C3..")
night <- list(path = "noite.edf", channels = data.frame(
  label = labels, unit = "", type = tv_channel_type(labels), rate = c(100, 100, 100, 1, 1, 1, 1, 200), samples = 1000, column = 1:8
))
for (case in list(
  list(params = list(), rate = 100, count = 3), list(params = list(canal_a = "EMG submental"), rate = 1, count = 4),
  list(params = list(eog_vertical = "C3-EMG submental", canal_b = ""), rate = NA),
  list(params = list(canais_ignorados = "Resp", canal_a = "C3"), rate = 200, count = 1)
)) {
  tv_init(list(params = case$params))
  found <- tryCatch(tv_read_signal(night, data = FALSE), error = conditionMessage)
  if (is.na(case$rate)) stopifnot(grepl("C3.. (200 Hz) e EMG submental (1 Hz)", found, fixed = TRUE) || grepl("EMG submental (1 Hz) e C3.. (200 Hz)", found, fixed = TRUE))
  else stopifnot(found$rate == case$rate, nrow(found$channels) == case$count)
}
tv_init(list())

refuses <- function(pattern, path, ...) {
  sentence <- tryCatch(
    {
      tv_read_signal(path, ...)
      "it was read"
    },
    error = conditionMessage
  )
  if (!grepl(pattern, sentence)) stop("expected ", pattern, "\n   found ", sentence)
}
cut <- function(name, bytes) {
  path <- file.path(tempdir(), paste0("cortado-", name))
  writeBin(readBin(given(name), "raw", bytes), path)
  path
}
refuses("Fp1,,0,1,.*vírgula decimal", given("comma.vhdr"))
refuses("ritmo", written("Cz,Oz", "1,2", "3,4"))
refuses("1000 amostras.*200 Hz", written("t,Cz", "0,1", "0.001,2", "0.002,3"), rate = 200)
refuses("informe a taxa de amostragem, 250 Hz", milliseconds, time = "ms")
refuses("sempre crescente", written("t,Cz", "0,1", "0,2", "1,3"))
refuses("truncado: tem 4 s dos 9 s", cut("plain.edf", 7000))
refuses("truncado", cut("wide.bdf", 700))
refuses("n\u00e3o \u00e9 um registro EDF", {
  file.copy("signals.py", file.path(folder, "texto.edf"))
  given("texto.edf")
})
unlink(given("float.eeg"))
refuses("Falta o arquivo de dados", given("float.vhdr"))
writeBin(raw(100), given("converted/sinal.f32"))
refuses("truncado. Converta", given("converted/sinal.json"))
