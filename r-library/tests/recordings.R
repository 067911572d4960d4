source("support/convert.R")
source("support/python.R")

# MNE is the judge: it writes or reads the files, and tells what is in them.
folder <- tempfile("registros-")
dir.create(folder)
judged <- strsplit(ask_python("recordings.py", folder), " ")
stopifnot(length(judged) == 14)
at <- function(name) file.path(folder, name)

reader_of <- function(name) {
  switch(tools::file_ext(name),
    fif = "ler-fif", nirs = , snirf = , wl1 = "ler-snirf", ds = "ler-ctf", set = , fdt = "ler-eeglab",
    "ler-kit-bti"
  )
}
recording <- function(name) {
  result <- convert(reader_of(name), at(name))
  header <- tv_read_json(file.path(result$folder, result$files$principal))
  header$data <- matrix(read_floats(result$folder, "sinal.f32"), header$nSamples)
  header$notes <- result$notes
  header
}
of <- function(list, field) vapply(list, `[[`, list[[1]][[field]], field)

for (line in judged) {
  found <- recording(line[1])
  scale <- colMeans(abs(found$data)) + 1e-30
  marks <- if (grepl("-", line[1])) list() else found$annotations
  numbers <- c(
    found$samplingRate, found$nChannels, found$nSamples, length(marks),
    if (length(marks)) c(sum(of(marks, "onset")), sum(of(marks, "duration"))) else c(0, 0),
    scale, colSums(sweep(found$data, 2, scale, "/") * ((seq_len(found$nSamples) - 1) %% 97 + 1))
  )
  expect_numbers(line[1], numbers, as.numeric(line[-1]), relative = 1e-5, absolute = 1e-2)
  if (line[1] != "run.ds") {
    # A part of a recording that comes alone is told too.
    why <- "truncado|danificado|falta o arquivo “config”|Falta “NIRS.hdr”"
    expect_unreadable(why, reader_of(line[1]), cut_copy(at(line[1]), 0.7))
  }
}

raw <- recording("single_raw.fif")
stopifnot(
  of(raw$channels, "type")[1:7] == c("MEG_GRAD", "MEG_MAG", "EEG", "EOG", "TRIG", "MEG_REF", "MISC"),
  of(raw$channels, "unit")[1:5] == c("T/m", "T", "µV", "µV", ""), grepl("ruins: eeg 2", raw$notes),
  of(raw$annotations, "label") == c("a: b", "BAD", "BAD_ACQ_SKIP"), startsWith(raw$startDateTime, "2023-11-1"), endsWith(raw$startDateTime, ":23")
)
# What a recording passes through leaves its name, and a map of its sources bears it.
passed <- tv_read_signal(tv_write_signal(tv_read_signal(convert("ler-fif", at("single_raw.fif"))$folder), tempdir()), data = FALSE)
stopifnot(
  tv_recording_name(passed) == "single_raw.fif", tv_source_map_name(list(path = "P05/rest.edf")) == "P05_rest-fonte.nii.gz",
  tv_source_map_name(list(origin = "sub-01_task-rest_eeg.fif")) == "sub-01_task-rest_desc-fonte_eeg.nii.gz"
)
averages <- recording("some-ave.fif")
stopifnot(
  of(averages$channels, "label")[1] == "a name of more than fifteen letters",
  of(averages$annotations, "onset")[2:3] == 2, of(averages$annotations, "label")[3] == "boundary"
)
cut <- recording("some-epo.fif")
labels <- of(cut$annotations, "label")
count <- sum(startsWith(labels, "Época"))
stopifnot(count > 10, sum(labels == "1") == count, sum(labels == "boundary") == count - 1)
transform <- "/usr/lib/python3/dist-packages/mne/data/fsaverage/fsaverage-trans.fif"
expect_unreadable("sem sinais", "ler-fif", transform)
unlink(at("int_raw-1.fif"))
stopifnot(any(grepl("int_raw-1.fif", recording("int_raw.fif")$notes)))

# Epochs stand one after the other, and the samples alone lead to their dataset.
epochs <- recording("epochs.set")
inside <- recording("inside.set")
stopifnot(
  all.equal(epochs$data, inside$data[1:600, ]), of(epochs$annotations, "onset")[c(1, 3)] == c(0, 0.8),
  of(inside$annotations, "label") == c("início", "boundary", "7"),
  identical(recording("beside.fdt")$data, inside$data)
)
# Where they overlap, a condition counts at time 0 and any other event once, where it has room.
overlapping <- recording("overlapping.set")$annotations
onsets <- function(name) of(overlapping, "onset")[of(overlapping, "label") == name]
stopifnot(
  all.equal(onsets("tone"), c(0.2, 1, 1.8)), all.equal(onsets("answer"), c(0.448, 1.248, 2.048)),
  all.equal(onsets("picture"), c(0.18, 0.98, 1.78))
)
bare <- recording("bare.set")
stopifnot(of(bare$channels, "label")[1:2] == c("Canal 1", "Canal 2"), length(bare$annotations) == 0)
expect_unreadable("an old name.fdt", "ler-eeglab", cut_copy(at("beside.set"), 1))
expect_unreadable("beside.set", "ler-eeglab", cut_copy(at("beside.fdt"), 1))

# MATLAB 7.3: structures are groups, and lists are references.
if (tv_has("hdf5r")) {
  file <- hdf5r::H5File$new(at("v73.set"), "w")
  put <- function(group, name, value) {
    text <- is.character(value)
    group[[name]] <- as.matrix(if (text) utf8ToInt(value) else value)
    hdf5r::h5attr(group[[name]], "MATLAB_class") <- if (text) "char" else "double"
  }
  eeg <- file$create_group("EEG")
  references <- file$create_group("#refs#")
  list_of <- function(group, name, values) {
    paths <- vapply(values, function(value) {
      own <- paste0("r", length(names(references)))
      put(references, own, value)
      paste0("#refs#/", own)
    }, "")
    group$create_dataset(name, do.call(c, lapply(paths, function(path) file$create_reference(path))))
  }
  fields <- list(srate = 250, nbchan = 2, pnts = 5, trials = 1, data = matrix(1:10 + 0, 2))
  for (name in names(fields)) put(eeg, name, fields[[name]])
  list_of(eeg$create_group("chanlocs"), "labels", c("Fz", "Çz"))
  events <- eeg$create_group("event")
  list_of(events, "latency", list(1, 3))
  list_of(events, "type", c("a", "b"))
  file$close_all()
  v73 <- recording("v73.set")
  stopifnot(
    v73$data == t(matrix(1:10, 2)), of(v73$channels, "label") == c("Fz", "Çz"),
    of(v73$annotations, "onset") == c(0, 0.008)
  )
}

# Analyses read them without a conversion.
stretch <- tv_read_signal(at("short_raw.fif"), "eeg 2", from = 2, to = 3)
whole <- recording("short_raw.fif")$data
stopifnot(all.equal(unname(stretch$data[, 1]), whole[1000 + 1:500, 3], tolerance = 1e-6))

# What an analysis has changed is written like any other recording.
stretch$data <- stretch$data[1:250 * 2, , drop = FALSE]
stretch$rate <- 250
again <- tv_read_signal(tv_write_signal(stretch, dirname(cut_copy(at("beside.fdt"), 1))))
stopifnot(
  all.equal(again$data, stretch$data, tolerance = 1e-6), again$rate == 250, again$types == "EEG",
  again$units == "µV"
)

ctf <- recording("run.ds")
stopifnot(of(ctf$channels, "type")[6:8] == c("MEG_MAG", "EEG", "TRIG"), of(ctf$annotations, "label") == "bip")
for (part in c("meg4", "res4")) {
  whole <- cut_copy(at(paste0("run.ds/run.", part)), 1)
  expect_unreadable("falta", "ler-ctf", dirname(whole))
  other <- paste0("run.", setdiff(c("meg4", "res4"), part))
  writeBin(readBin(at(file.path("run.ds", other)), "raw", 3000), file.path(dirname(whole), other))
  expect_unreadable("truncado", "ler-ctf", whole)
}

light <- recording("exam/NIRS.wl1")
stopifnot(
  of(light$channels, "label") == c("S1_D1 760nm", "S1_D1 850nm", "S1_D3 760nm", "S1_D3 850nm"),
  identical(light$data, recording("homer.nirs")$data), of(light$annotations, "label") == c("4", "2")
)
rest <- recording("repouso.nirs")
stopifnot(identical(rest$data, light$data), length(rest$annotations) == 0)
if (tv_has("hdf5r")) {
  file <- hdf5r::H5File$new(at("light.snirf"), "w")
  nirs <- file$create_group("nirs")
  series <- nirs$create_group("data1")
  series[["dataTimeSeries"]] <- t(light$data)
  series[["time"]] <- c(0, 1 / 12.5)
  for (i in 1:4) {
    one <- series$create_group(paste0("measurementList", i))
    one[["sourceIndex"]] <- 1L
    one[["detectorIndex"]] <- c(1L, 1L, 3L, 3L)[i]
    one[["wavelengthIndex"]] <- c(2L, 1L)[i %% 2 + 1]
  }
  probe <- nirs$create_group("probe")
  probe[["wavelengths"]] <- c(760, 850)
  stim <- nirs$create_group("stim1")
  stim[["name"]] <- "4"
  stim[["data"]] <- rbind(0.8, 0, 1)
  file$close_all()
  snirf <- recording("light.snirf")
  stopifnot(
    identical(snirf$data, light$data), identical(snirf$channels, light$channels), snirf$samplingRate == 12.5,
    identical(snirf$annotations[[1]], light$annotations[[1]])
  )


  # Times that begin late, in milliseconds, with a pause of a minute: stimuli are in seconds of the same clock.
  file <- hdf5r::H5File$new(at("light.snirf"), "a")
  series <- file[["nirs/data1"]]
  series$link_delete("time")
  series[["time"]] <- 1000 * (37.5 + (0:49) / 12.5 + 60 * (0:49 >= 8))
  tags <- file$create_group("nirs/metaDataTags")
  tags[["TimeUnit"]] <- "ms"
  stim <- file[["nirs/stim1"]]
  stim$link_delete("data")
  stim[["data"]] <- rbind(98.3, 0, 1)
  file$close_all()
  late <- tv_read_signal(at("light.snirf"), data = FALSE)
  stopifnot(all.equal(c(late$rate, late$breaks, late$events$onset), c(12.5, 0.64, 0.8)))
  # Times that are rounded until most neighbours are equal.
  for (times in list(floor((0:49) / 12.5 * 5 + 1e-9) / 5, 0.16 * round((0:49) / 2))) {
    file <- hdf5r::H5File$new(at("light.snirf"), "a")
    file[["nirs/data1/time"]][] <- 1000 * (38 + times)
    file$close_all()
    rounded <- tv_read_signal(at("light.snirf"), data = FALSE)
    stopifnot(abs(rounded$rate - 12.5) < 0.3, length(rounded$breaks) == 0)
  }

  # The same recording of HOMER's, as MATLAB stores it today.
  old <- tv_read_matlab(at("homer.nirs"))
  file <- hdf5r::H5File$new(at("homer73.nirs"), "w")
  for (name in c("d", "t", "s")) file[[name]] <- as.matrix(old[[name]])
  SD <- file$create_group("SD")
  for (name in c("MeasList", "Lambda")) SD[[name]] <- as.matrix(old$SD[[name]])
  file$close_all()
  homer <- recording("homer73.nirs")
  stopifnot(identical(homer$data, light$data), identical(homer$channels, light$channels))
}
