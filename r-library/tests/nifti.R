source("support/convert.R")
source("support/python.R")

# nibabel is the judge: it writes what we read, and reads what we write.
judge <- function(mode, folder) {
  lines <- ask_python("nifti.py", mode, folder)
  parts <- strsplit(lines, " ")
  stats::setNames(
    lapply(parts, function(part) as.numeric(part[-1])), sub("\\..*", "", vapply(parts, `[`, "", 1))
  )
}
numbers_of <- function(volume) {
  data <- as.numeric(volume$data)
  c(dim(volume$data), sum(data * ((seq_along(data) - 1) %% 97)), volume$affine, volume$affine)
}
close <- function(a, b) length(a) == length(b) && all(abs(a - b) <= 1e-4 + 1e-6 * abs(b))

given <- tempfile("dados-")
written <- tempfile("escritos-")
dir.create(given)
dir.create(written)
expected <- judge("write", given)
turned <- judge("canonical", given)
stopifnot(length(expected) == 25)
for (file in list.files(given, "nii|img$")) {
  name <- sub("\\..*", "", file)
  volume <- tv_read_nifti(file.path(given, file))
  if (!close(numbers_of(volume), expected[[name]])) stop("reads wrongly: ", file)
  tv_write_nifti(tv_to_ras(volume)$data, file.path(written, paste0(name, ".nii.gz")), tv_to_ras(volume))
}
found <- judge("read", written)
versions <- vapply(list.files(written, full.names = TRUE), function(path) {
  tv_read_nifti(path, data = FALSE)$header$version
}, 0)
stopifnot(all((versions == 2) == grepl("long", names(versions))))
for (name in names(turned)) if (!close(found[[name]], turned[[name]])) stop("writes wrongly: ", name)

one <- tv_read_nifti(file.path(given, "i2.nii.gz"), volume = 2)
stopifnot(identical(one$data, tv_read_nifti(file.path(given, "i2.nii.gz"))$data[, , , 2]), one$volumes == 3)

# Some pairs say that voxels begin where they would in a single file, but they begin at once.
pair <- tv_read_nifti(file.path(given, "pair.img"))$data
header <- readBin(file.path(given, "pair.hdr"), "raw", 348)
header[109:112] <- writeBin(352, raw(), 4)
image <- readBin(file.path(given, "pair.img"), "raw", 1e5)
moved <- list(at.img = image, at.img.gz = image, after.img = c(raw(352), image))
for (name in names(moved)) {
  folder <- tempfile("par-")
  dir.create(folder)
  tv_write_file(file.path(folder, sub("img.*", "hdr", name)), header)
  tv_write_file(file.path(folder, name), moved[[name]], packed = grepl("gz", name))
  volume <- tv_read_nifti(file.path(folder, name))
  stopifnot(identical(volume$data, pair))
  tv_each_volume(volume, function(values, i) stopifnot(identical(values, c(pair))))
}

# Cut files and files of other kinds end in a sentence.
refusal <- function(bytes) {
  path <- tempfile(fileext = ".nii")
  writeBin(bytes, path)
  tryCatch(tv_read_nifti(path), error = conditionMessage)
}
whole <- readBin(file.path(given, "i2-2.nii"), "raw", 1e5)
stopifnot(
  grepl("truncado", refusal(whole[1:900])), grepl("danificado", refusal(whole[1:100])),
  grepl("danificado", refusal(charToRaw(strrep("x", 600)))),
  grepl("Converter com R", refusal(c(raw(128), charToRaw("DICM"), raw(500))))
)

expect_damage_seen(file.path(given, "i2.nii.gz"), function(path) tv_read_nifti(path)$data)

plain <- tempfile(fileext = ".nii")
tv_write_nifti(array(1:24, 4:2), plain, affine = diag(4))
# A full disk leaves no volume behind that looks whole.
if (file.exists("/dev/full")) {
  full <- tempfile(fileext = ".nii.gz")
  file.symlink("/dev/full", paste0(full, ".part"))
  sentence <- tryCatch(tv_write_nifti(array(1:24, 4:2), full, affine = diag(4)), error = conditionMessage)
  stopifnot(grepl("espaço no disco", sentence), !file.exists(full))
}
# What comes from a volume that doesn't say how the body lies in it claims no more. A part of it has a place in it,
# which only a matrix can hold.
unplaced <- tempfile(fileext = ".nii")
tv_write_nifti(array(1:24, 4:2), unplaced, affine = diag(c(0.7, 2, 3, 1)))
bytes <- readBin(unplaced, "raw", 1e5)
bytes[253:256] <- as.raw(0)
writeBin(bytes, unplaced)
unplaced <- tv_read_nifti(unplaced)
shifted <- unplaced$affine
shifted[1:3, 4] <- unplaced$spacing
for (case in list(list(unplaced$affine, 0), list(shifted, 2))) {
  result <- tv_read_nifti(tv_write_nifti(unplaced$data, tempfile(fileext = ".nii"), unplaced, case[[1]]))
  stopifnot(close(result$affine, case[[1]]), c(result$header$qform, result$header$sform) == case[[2]])
}
with_size <- function(axis, size) {
  bytes <- readBin(plain, "raw", 1e5)
  bytes[40 + 2 * axis + 1:2] <- writeBin(as.integer(size), raw(), 2, endian = "little")
  bytes
}
stopifnot(
  grepl("danificado", refusal(with_size(2, -3))), grepl("danificado", refusal(with_size(1, -1))),
  identical(refusal(with_size(3, 0))$dim, c(4, 3, 1)), identical(refusal(with_size(5, -3))$dim, c(4, 3, 2))
)
samples <- ask_python("-c", "import nibabel; print(nibabel.__path__[0] + '/tests/data')")
stopifnot(grepl("CIFTI", refusal(readBin(file.path(samples, "row_major.dconn.nii"), "raw", 1e5))))
