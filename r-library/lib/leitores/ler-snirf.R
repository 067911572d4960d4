# fNIRS recordings: HOMER's .nirs, the .wl1 and .wl2 files of NIRx, and SNIRF when R is asked to read it.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

tv_reader("leitor de fNIRS", function(path, options) {
  recording <- tv_open_fnirs(path)
  format <- c(HOMER = "HOMER (.nirs)", NIRx = "NIRx (.wl1 e .wl2)", SNIRF = "SNIRF")[[recording$description]]
  list(kind = "signal", file = tv_write_signal(recording), format = format)
})
