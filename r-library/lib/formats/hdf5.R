# HDF5 files, through the package hdf5r.

# Opens a file for reading; close it with $close_all(). R without the package ends in a sentence.
tv_open_hdf5 <- function(path) {
  name <- basename(path)
  if (!tv_has("hdf5r")) {
    tv_fail(
      "“", name, "” é um arquivo HDF5, e para lê-lo o R precisa do pacote hdf5r. Instale-o em ",
      "Configurações › Pacotes e abra o arquivo de novo."
    )
  }
  tryCatch(
    hdf5r::H5File$new(path, "r"),
    error = function(e) tv_damaged(name)
  )
}

# The group or dataset at a path within a group; nothing when there is none.
tv_hdf5_at <- function(group, path) {
  for (name in strsplit(path, "/")[[1]]) group <- if (!is.null(group) && group$exists(name)) group[[name]]
  group
}

# All values of a dataset. What was never written counts as zeros, so a small file can declare more than any memory holds.
tv_hdf5_values <- function(dataset) {
  path <- dataset$get_filename()
  if (prod(dataset$dims) > 1e6 + 1100 * file.size(path)) tv_damaged(basename(path))
  dataset$read()
}

# HDF5 may begin behind a block of the program that wrote it, as MATLAB leaves one of 512 bytes.
tv_is_hdf5 <- function(path) {
  start <- readBin(path, "raw", 520)
  signature <- as.raw(c(0x89, 0x48, 0x44, 0x46, 0x0d, 0x0a, 0x1a, 0x0a))
  any(grepRaw(signature, start, fixed = TRUE, all = TRUE) %in% c(1, 513))
}
