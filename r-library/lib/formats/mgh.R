# FreeSurfer's volumes: MGH, and MGZ, which is the same in gzip.

tv_read_mgh <- function(path) {
  con <- gzfile(path, "rb")
  on.exit(close(con))
  whole <- tv_read_numbers(con, "int32", 7)
  type <- MGH_TYPES[as.character(whole[6])]
  if (whole[1] != 1 || is.na(type) || any(whole[2:5] < 1)) {
    tv_fail("“", basename(path), "” não é um volume MGH ou está danificado. Copie o arquivo de novo.")
  }
  sizes <- whole[2:5]
  known <- tv_read_numbers(con, "int16") > 0
  place <- tv_read_numbers(con, "float32", 15)
  # Without a place of its own, a volume is coronal, with millimetre voxels.
  if (!known) place <- c(1, 1, 1, -1, 0, 0, 0, 0, -1, 0, 1, 0, 0, 0, 0)
  tv_read_numbers(con, "raw", 284 - 90)
  data <- array(tv_read_numbers(con, type, prod(sizes)), sizes)
  # Milliseconds; the file may end without it.
  tr <- readBin(tv_read_on(con), "numeric", 1, 4, endian = "big")

  axes <- matrix(place[4:12], 3) %*% diag(place[1:3])
  origin <- place[13:15] - axes %*% sizes[1:3] / 2
  tv_as_volume(data, rbind(cbind(axes, origin), c(0, 0, 0, 1)), path, if (isTRUE(tr > 0)) tr / 1000)
}

MGH_TYPES <- c("0" = "uint8", "1" = "int32", "3" = "float32", "4" = "int16", "10" = "uint16")
