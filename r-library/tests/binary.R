# Small files whose counts were damaged, or made so: no reader makes room for more than the file can hold.
source("support/convert.R")
source("../lib/trevalion.R", encoding = "UTF-8")

folder <- tempfile("contagens-")
dir.create(folder)
made <- function(name, content) {
  path <- file.path(folder, name)
  if (is.character(content)) writeLines(content, path) else writeBin(content, path)
  path
}
whole <- function(..., endian = "big") writeBin(as.integer(c(...)), raw(), endian = endian)
huge <- .Machine$integer.max

# An array of a MATLAB file: a structure of as many elements as the disk has bytes.
element <- function(type, content) c(whole(type, length(content), endian = "little"), content, raw(-length(content) %% 8))
structure <- c(
  element(6, whole(2, 0, endian = "little")), element(5, whole(1, huge, endian = "little")), element(1, charToRaw("EEG")),
  element(5, whole(8, endian = "little")), element(1, c(charToRaw("data"), raw(4)))
)
matlab <- c(charToRaw(formatC("MATLAB 5.0 MAT-file", width = -124)), as.raw(c(0, 1)), charToRaw("IM"), element(14, structure))

files <- list(
  `lh.a.annot` = whole(2, 0, 1, huge - 1, 2, 1, -2, 3, 1, 0, 1, 0, 1, 0),
  `lh.cores.annot` = c(whole(1, 0, 1, 1, -2, 3, 1), raw(1), whole(huge)),
  `lh.a.label` = c("#!ascii label", "1", paste(huge, "0 0 0 0")),
  `a.nhdr` = c(
    "NRRD0004", "type: float", "dimension: 3", "sizes: 1 1 1", "encoding: raw", paste("data file: a%d.raw 1", huge, "1")
  ),
  `texto.nrrd` = c("NRRD0004", "type: float", "dimension: 1", paste("sizes:", huge), "encoding: text", "", "1 2 3"),
  `a.set` = matlab
)
invisible(mem.maxVSize(1000))
for (name in names(files)) {
  path <- made(name, files[[name]])
  reader <- switch(sub(".*\\.", "", name), annot = , label = "ler-superficie", set = "ler-eeglab", "converter-volume")
  expect_unreadable("truncado ou danificado", reader, path, vertices_esperados = 10)
}
