source("support/convert.R")
source("support/python.R")

# Small files that claim or unpack to gigabytes are refused before they take memory.
folder <- tempfile("cheio-")
dir.create(folder)
ask_python("swelling.py", folder)
expect_unreadable("danificado", "converter-dicom", file.path(folder, "imagem.dcm"))
expect_unreadable("truncado ou danificado", "ler-superficie", file.path(folder, "superficie.gii"))

volume <- file.path(folder, "volume.mgz")
con <- gzfile(volume, "wb")
writeBin(c(1L, 1024L, 1024L, 1030L, 1L, 0L, 0L), con, endian = "big")
writeBin(as.raw(sample(0:255, 1e6, TRUE)), con)
close(con)
expect_unreadable("pequeno e ocuparia 1,01 GB descomprimido", "converter-volume", volume)

sample <- "/usr/lib/python3/dist-packages/pydicom/data/test_files/CT_small.dcm"
bytes <- readBin(sample, "raw", file.size(sample))
# Its elements for rows and columns follow each other.
at <- grepRaw(as.raw(c(0x28, 0, 0x10, 0)), bytes, fixed = TRUE)
before <- bytes[seq_len(at - 1)]
side <- as.raw(c(0x60, 0xea))
claims <- list(
  `60000 × 60000` = c(before, bytes[at + 0:7], side, bytes[at + 10:17], side, bytes[-seq_len(at + 19)]),
  `99999 images` = c(before, as.raw(c(0x28, 0, 8, 0)), charToRaw("IS"), as.raw(c(6, 0)), charToRaw("99999 "), bytes[-seq_len(at - 1)])
)
for (claim in names(claims)) {
  path <- file.path(folder, paste0(claim, ".dcm"))
  writeBin(claims[[claim]], path)
  expect_unreadable("truncado ou danificado", "converter-dicom", path)
  unlink(path)
}

# Who opened a pipe would wait for ever.
together <- file.path(folder, "pasta")
dir.create(together)
file.copy(sample, together)
system2("mkfifo", shQuote(file.path(together, c("fila", "voxels.raw", "rotulos.tsv"))))
file.symlink("/dev/zero", file.path(together, "zeros.dcm"))
stopifnot(convert("converter-dicom", file.path(together, "CT_small.dcm"))$meta$nImagens == 1)
parted <- file.path(together, "volume.nhdr")
writeLines(c("NRRD0004", "type: short", "dimension: 3", "sizes: 2 2 2", "encoding: raw", "data file: voxels.raw"), parted)
expect_unreadable("ficam em “voxels.raw”, que não está", "converter-volume", parted)
stopifnot(length(tv_read_lines(file.path(together, "fila"))) == 0, length(tv_label_names(file.path(together, "rotulos.nii"))) == 0)
