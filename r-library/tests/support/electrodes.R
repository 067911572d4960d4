# The recording that electrodes.py writes into a folder, and what MNE and scipy make of it: numbers by name.

source("support/python.R")
source("support/run.R")

folder <- tempfile("eletrodos-")
dir.create(folder)

at <- function(name) file.path(folder, name)

ask <- function(...) {
  lines <- strsplit(ask_python("electrodes.py", folder, ...), " ")
  stats::setNames(lapply(lines, function(line) as.numeric(line[-1])), vapply(lines, `[`, "", 1))
}

# Stops unless all numbers are as near as that.
close_to <- function(found, expected, tolerance) {
  found <- as.vector(found)
  stopifnot(length(found) == length(expected), max(abs(found - expected)) <= tolerance)
}
