# EEGLAB's datasets (.set with .fdt).

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

tv_reader("leitor de EEGLAB", function(path, options) {
  list(kind = "signal", file = tv_write_signal(tv_open_eeglab(path)), format = "EEGLAB")
})
