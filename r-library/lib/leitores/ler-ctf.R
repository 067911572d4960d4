# CTF's MEG recordings: a folder .ds, or a file of it.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

tv_reader("leitor de CTF", function(path, options) {
  list(kind = "signal", file = tv_write_signal(tv_open_ctf(path)), format = "CTF")
})
