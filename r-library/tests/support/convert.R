# Runs readers within a test, many in one R session.

source("../lib/trevalion.R", encoding = "UTF-8")

# What a reader makes of a file: its manifest, with the folder of the result.
convert <- function(reader, path, ...) {
  folder <- tempfile("convertido-")
  tv_init(list(arquivo = path, saida_dir = folder, opcoes = list(...)))
  # The library is here already: the reader's first line would load a second one.
  script <- file.path("../lib/leitores", paste0(reader, ".R"))
  code <- parse(script, encoding = "UTF-8", keep.source = FALSE)[-1]
  utils::capture.output(eval(code, new.env(parent = globalenv())), type = "output")
  c(tv_read_json(file.path(folder, "conversao.json")), folder = folder)
}

# Stops unless the reader ends with a sentence that matches.
expect_unreadable <- function(pattern, reader, path, ...) {
  sentence <- tryCatch(
    {
      convert(reader, path, ...)
      "the file was read"
    },
    error = conditionMessage
  )
  if (!grepl(pattern, sentence)) {
    stop(basename(path), ": expected ", dQuote(pattern, FALSE), "\n   found ", sentence, call. = FALSE)
  }
}

# Stops unless the numbers found in a file are those that the judge tells.
expect_numbers <- function(name, found, expected, relative = 1e-6, absolute = 1e-4) {
  near <- function() all(abs(found - expected) <= absolute + relative * abs(expected))
  if (length(found) == length(expected) && isTRUE(near())) return(invisible())
  few <- function(numbers) paste(signif(utils::head(numbers, 12), 7), collapse = " ")
  stop("reads ", name, " wrongly\nexpected ", few(expected), "\n   found ", few(found), call. = FALSE)
}

# A copy of a file that ends after a part of its bytes.
cut_copy <- function(path, part) {
  copy <- file.path(tempfile("cortado-"), basename(path))
  dir.create(dirname(copy))
  writeBin(readBin(path, "raw", file.size(path) * part), copy)
  copy
}

# Stops when a copy of a packed file with one bit changed is read as something else than the file itself.
expect_damage_seen <- function(path, read) {
  sound <- read(path)
  bytes <- readBin(path, "raw", file.size(path))
  for (at in round(seq(20, length(bytes) - 10, length.out = 40))) {
    copy <- cut_copy(path, 1)
    writeBin(replace(bytes, at, xor(bytes[at], as.raw(4))), copy)
    found <- tryCatch(read(copy), error = identity)
    if (!inherits(found, "error") && !identical(found, sound)) {
      stop(basename(path), " is read wrongly when byte ", at, " is damaged", call. = FALSE)
    }
  }
}

read_floats <- function(folder, file) {
  readBin(file.path(folder, file), "numeric", 1e8, 4, endian = "little")
}

# A sum that changes when two values change places.
checksum <- function(values) sum(as.numeric(values) * ((seq_along(values) - 1) %% 97 + 1))
