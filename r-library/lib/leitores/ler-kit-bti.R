# MEG recordings of KIT and Yokogawa (.sqd, .con) and of 4D Neuroimaging (c,rfDC).

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

tv_reader("leitor de KIT e 4D", function(path, options) {
  recording <- if (startsWith(basename(path), "c,rf")) tv_open_bti(path) else tv_open_kit(path)
  tv_warn("Este leitor foi conferido só com arquivos de teste. Confira as amplitudes antes de medir.")
  list(kind = "signal", file = tv_write_signal(recording), format = recording$description)
})
