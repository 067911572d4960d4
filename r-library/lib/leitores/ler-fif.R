# MEG and EEG recordings in FIF.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

tv_reader("leitor de FIF", function(path, options) {
  list(kind = "signal", file = tv_write_signal(tv_open_fif(path)), format = "FIF (Neuromag/MEGIN)")
})
