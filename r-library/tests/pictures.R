source("support/convert.R")
source("support/python.R")

# Pillow is the judge: it writes what we read, and reads what we write.
given <- tempfile("pictures-in-tiff-")
written <- tempfile("pictures-in-png-")
dir.create(given)
dir.create(written)
judge <- function(folder, mode) {
  lines <- strsplit(ask_python("pictures.py", folder, mode), " ")
  stats::setNames(lapply(lines, function(line) as.numeric(line[-1])), vapply(lines, `[`, "", 1))
}
expected <- judge(given, "write")
for (name in names(expected)) {
  path <- file.path(given, paste0(name, ".tif"))
  result <- convert("converter-raster", path)
  stopifnot(result$kind == "raster", result$files$principal == paste0(name, ".png"))
  invisible(file.copy(file.path(result$folder, result$files$principal), written))
  expect_unreadable("truncado|danificado", "converter-raster", cut_copy(path, 0.5))
}
found <- judge(written, "read")
stopifnot(length(expected) == 22, setequal(names(found), names(expected)))
for (name in names(expected)) expect_numbers(name, found[[name]], expected[[name]], absolute = 0.5)
expect_unreadable("código 4", "converter-raster", file.path(given, "fax.tif"))

# Grey pages are a volume, upright in the viewer; others stay pictures.
stack <- convert("converter-raster", file.path(given, "stack.tif"))
volume <- tv_read_nifti(file.path(stack$folder, "stack.nii.gz"))
first <- tv_open_tiff(file.path(given, "deep-differences.tif"))[[1]]$read()[1, , ]
stopifnot(
  stack$kind == "nifti", dim(volume$data) == c(231, 200, 4), volume$data[, 200:1, 3] == first[, 2 + 1:200]
)
album <- convert("converter-raster", file.path(given, "album.tif"))
stopifnot(album$kind == "raster", file.exists(file.path(album$folder, c("album.png", "album.002.png"))))
