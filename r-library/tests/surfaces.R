source("support/convert.R")
source("support/python.R")

# nibabel is the judge: it writes or brings the files, and tells what is in them.
folder <- tempfile("superficies-")
dir.create(folder)
judged <- strsplit(ask_python("surfaces.py", folder), " ")
stopifnot(length(judged) == 14)

numbers_of <- function(result) {
  mesh <- tv_read_json(file.path(result$folder, result$files$principal))
  block <- function(file, what) {
    path <- file.path(result$folder, file)
    if (file.exists(path)) readBin(path, what, 1e8, 4, endian = "little")
  }
  vertices <- block("vertices.f32", "numeric")
  c(
    length(vertices) / 3, mesh$faceCount, checksum(vertices), checksum(block("faces.u32", "integer")),
    vapply(mesh$overlays, function(overlay) checksum(block(overlay$file, "numeric")), 0)
  )
}
for (line in judged) {
  expected <- as.numeric(line[-1])
  shown_over <- if (expected[1] == 0) 60
  found <- numbers_of(convert("ler-superficie", file.path(folder, line[1]), vertices_esperados = shown_over))
  expect_numbers(line[1], found, expected, absolute = 1e-2)
}

# A map opened by itself lies on the surface of its folder; a label lists only its own vertices.
at <- function(name) file.path(folder, name)
writeLines(c("#!ascii label", "2", "4 0 0 0 0.5", "7 0 0 0 0.5"), at("lh.V1.label"))
for (name in c("lh.thickness", "lh.V1.label")) {
  alone <- convert("ler-superficie", at(name))
  mesh <- tv_read_json(file.path(alone$folder, "malha.json"))
  stopifnot(grepl("lh.inflated", alone$notes), mesh$vertexCount == 60, mesh$hemisphere == "esquerdo")
}
region <- mesh$overlays[[1]]
stopifnot(
  region$name == "V1", which(read_floats(alone$folder, region$file) == 1) == c(5, 8),
  region$labels[[1]]$name == "lh.V1", length(region$labels[[1]]$color) == 3
)
writeLines(c("#!ascii from a test", "3 1", "0 0 0 0", "1 0 0 0", "0 1 0 0", "0 1 2 0"), at("lh.white.asc"))
stopifnot(numbers_of(convert("ler-superficie", at("lh.white.asc")))[1:4] == c(3, 1, 4 + 8, 2 + 2 * 3))

# Other programs write a map as its values alone.
writeLines(c("# mm", "1.5", "nan", "-2"), at("espessura.txt"))
values <- read_floats(convert("ler-superficie", at("espessura.txt"), vertices_esperados = 3)$folder, "espessura.txt.f32")
stopifnot(is.na(values[2]), values[-2] == c(1.5, -2))

for (line in judged[-4]) {
  cut <- cut_copy(at(line[1]), 0.6)
  expect_unreadable("truncado|danificado", "ler-superficie", cut, vertices_esperados = 60)
}
# Counts that no file could hold
counts <- as.raw(c(127, 255, 255, 255, 0, 0, 0, 9))
writeBin(c(as.raw(c(255, 255, 254)), charToRaw("x\n\n"), counts, raw(99)), at("lh.smoothwm"))
expect_unreadable("danificado", "ler-superficie", at("lh.smoothwm"))

# Away from their companions
expect_unreadable("Abra primeiro a superfície", "ler-superficie", cut_copy(at("lh.thickness"), 1))
expect_unreadable("external.dat", "ler-superficie", cut_copy(at("external.gii"), 1))
