source("support/convert.R")
source("support/python.R")

# nibabel is the judge.
folder <- tempfile("volumes-")
dir.create(folder)
judged <- strsplit(ask_python("foreign-volumes.py", folder), " ")
stopifnot(length(judged) == 17)
at <- function(name) file.path(folder, name)

numbers_of <- function(name) {
  result <- convert("converter-volume", at(name))
  stopifnot(result$kind == "nifti", result$files$principal == paste0(sub("\\..*", "", name), ".nii.gz"))
  volume <- tv_to_ras(tv_read_nifti(file.path(result$folder, result$files$principal)))
  c(dim(volume$data), checksum(volume$data), volume$affine)
}
for (line in judged) {
  expect_numbers(line[1], numbers_of(line[1]), as.numeric(line[-1]))
  if (!grepl("nhdr", line[1])) {
    expect_unreadable("truncado|danificado", "converter-volume", cut_copy(at(line[1]), 0.5))
  }
}
# A damaged count must not ask for all memory.
tiny <- cut_copy(at("tiny.mnc"), 1)
writeBin(replace(readBin(tiny, "raw", 1e5), 156, as.raw(0x7f)), tiny)
invisible(gc(reset = TRUE))
expect_unreadable("danificado", "converter-volume", tiny)
stopifnot(sum(gc()[, 6]) < 500)

expect_damage_seen(at("i2.mgz"), function(path) tv_read_mgh(path)$data)
packed <- readBin(at("gzip.nrrd"), "raw", 1e5)
header <- grepRaw("\n\n", packed) + 1
expect_damage_seen(at("gzip.nrrd"), function(path) {
  # Damage in the text changes other things.
  bytes <- readBin(path, "raw", 1e5)
  bytes[seq_len(header)] <- packed[seq_len(header)]
  writeBin(bytes, path)
  tv_read_nrrd(path)$data
})
# A matrix in a space that isn't the body's tells the voxel sizes, but no side.
bytes <- readBin(at("raw.nrrd"), "raw", 1e5)
place <- grepRaw("left-posterior-superior", bytes)
writeBin(c(bytes[seq_len(place - 1)], charToRaw("3D-right-handed"), bytes[-seq_len(place + 22)]), at("nowhere.nrrd"))
result <- convert("converter-volume", at("nowhere.nrrd"))
volume <- tv_read_nifti(file.path(result$folder, result$files$principal))
stopifnot(
  grepl("lados", result$notes), c(volume$header$qform, volume$header$sform) == 0,
  all.equal(volume$affine, diag(c(1.5, 2, 2.5, 1)), tolerance = 1e-6), identical(volume$data, tv_read_nrrd(at("raw.nrrd"))$data)
)

# FreeSurfer keeps maps of surfaces in volumes too.
map <- convert("converter-volume", at("f4.mgz"), vertices_esperados = 210)
stopifnot(map$kind == "surface", length(read_floats(map$folder, "overlay-0.f32")) == 210)
expect_unreadable("slice0.gz", "converter-volume", cut_copy(at("list.nhdr"), 1))

# The samples of the second version of MINC hold the same as those of the first.
if (tv_has("hdf5r")) {
  for (name in c("minc%d_4d.mnc", "minc%d_1_scale.mnc", "minc%d-no-att.mnc")) {
    stopifnot(all.equal(numbers_of(sprintf(name, 2)), numbers_of(sprintf(name, 1))))
  }
}
