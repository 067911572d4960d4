# Makes the example data, all invented, with answers that are known beforehand (README.md tells them):
#
#   Rscript examples/make.R              all of it
#   Rscript examples/make.R sono luz     what these files of making/ make
#
# The same R gives the same data again.

folder <- dirname(sub("^--file=", "", grep("^--file=", commandArgs(), value = TRUE)))
Sys.setenv(TV_LIB_DIR = file.path(folder, "../r-library/lib"))
source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")
path <- function(...) {
  full <- file.path(folder, ...)
  dir.create(dirname(full), recursive = TRUE, showWarnings = FALSE)
  full
}
write_tsv <- function(data, ...) {
  utils::write.table(
    data, path(...), sep = "\t", quote = FALSE, row.names = FALSE, na = "n/a", fileEncoding = "UTF-8"
  )
}
write_json <- function(value, ...) writeLines(tv_to_json(value), path(...))

making <- file.path(folder, "making")
tools <- new.env(parent = globalenv())
run <- function(file, within) eval(parse(file, encoding = "UTF-8"), within)
for (file in list.files(file.path(making, "shared"), full.names = TRUE)) run(file, tools)

asked <- commandArgs(trailingOnly = TRUE)
for (name in if (length(asked)) asked else sub("\\.R$", "", list.files(making, "\\.R$"))) {
  run(file.path(making, paste0(name, ".R")), new.env(parent = tools))
}
