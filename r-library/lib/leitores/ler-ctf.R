# CTF's MEG recordings: a folder .ds, or a file of it.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

tv_reader("leitor de CTF", function(path, options) {
  recording <- tv_open_ctf(path)
  tv_warn("Este leitor foi conferido só com arquivos de teste. Confira as amplitudes antes de medir.")
  list(kind = "signal", file = tv_write_signal(recording), format = "CTF")
})
