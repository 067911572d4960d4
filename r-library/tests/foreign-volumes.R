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
