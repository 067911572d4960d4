# Numbers in binary files.

# The next "count" numbers of a type such as "uint16", "float32" or "raw", from an open file or from the start
# of a raw vector. What ends before them is damaged, and "name" is the file that the person is told of.
tv_read_numbers <- function(from, type, count = 1, endian = "big", name = name_of(from)) {
  kind <- TYPES[[type]]
  size <- count * kind$size
  if (!isTRUE(count >= 0) || (size > 1e6 && size > most_in(from))) tv_damaged(name)
  if (size > 2^30 && swells(from, size)) {
    tv_fail(
      "“", name, "” é pequeno e ocuparia ", tv_number(size / 2^30), " GB descomprimido, o que quase sempre é um erro. Se estiver certo, ",
      "descomprima o arquivo e escolha o que resultar."
    )
  }
  if (size > 1e9 && !is.raw(from)) {
    half <- floor(count / 2)
    first <- tv_read_numbers(from, type, half, endian, name)
    return(c(first, tv_read_numbers(from, type, count - half, endian, name)))
  }
  numbers <- tryCatch(
    {
      # From a file R would take short numbers one by one.
      if (!is.raw(from) && !type %in% c("raw", "float64")) from <- readBin(from, "raw", size)
      readBin(from, kind$what, count * kind$words, kind$size / kind$words, kind$signed, endian)
    },
    warning = function(w) NULL
  )
  if (length(numbers) < count * kind$words) tv_damaged(name)
  switch(type,
    uint32 = unsigned(numbers),
    int64 = ,
    uint64 = {
      words <- matrix(numbers, 2)
      if (endian == "big") words <- words[2:1, , drop = FALSE]
      high <- if (type == "int64") words[2, ] else unsigned(words[2, ])
      high * 2^32 + unsigned(words[1, ])
    },
    numbers
  )
}

# Gives a function that reads numbers at places in a raw vector, which count from 0.
tv_numbers_in <- function(bytes, name, endian = "big") {
  force(endian)
  function(at, type, count = 1) {
    size <- count * tv_size_of(type)
    if (!isTRUE(at >= 0 && at + size <= length(bytes))) tv_damaged(name)
    tv_read_numbers(bytes[at + seq_len(size)], type, count, endian, name)
  }
}

# Reads on to the end of an open file, where gzip keeps the checksum of what was read, and stops for a damaged
# one. "expected" is how many bytes there should still be: what goes on far beyond them is left alone. Gives the
# first bytes.
tv_read_on <- function(con, expected = 0, name = name_of(con)) {
  first <- NULL
  left <- expected + 2^20
  while (left > 0) {
    part <- tryCatch(readBin(con, "raw", min(left, 2^24)), warning = function(w) tv_damaged(name))
    if (is.null(first)) first <- part
    if (length(part) == 0) break
    left <- left - length(part)
  }
  invisible(first)
}

# Bytes of a number of a type such as "uint16".
tv_size_of <- function(type) ifelse(type == "raw", 1, suppressWarnings(as.numeric(sub("\\D+", "", type))) / 8)

# Stops for a file that ends too soon, or whose numbers cannot be right.
tv_damaged <- function(name) {
  tv_fail("“", name, "” está truncado ou danificado. Copie ou baixe o arquivo de novo.")
}

# Inflates a zlib stream to "size" bytes, or to as many as there are; gives fewer when it is damaged.
# memDecompress() takes all memory for a stream that was cut, so it is read as the gzip file that it nearly
# is. A "bare" stream has neither zlib's header nor its checksum. Nothing comes of one that swells as only those do that were made
# to take all memory.
tv_inflate <- function(stream, size = NULL, bare = FALSE) {
  path <- tempfile()
  on.exit(unlink(path))
  tv_write_file(path, c(as.raw(c(0x1f, 0x8b, 8, 0, 0, 0, 0, 0, 0, 3)), if (bare) stream else stream[-(1:2)]))
  con <- gzfile(path, "rb")
  most <- tv_most_unpacked(length(stream))
  # R makes room for all bytes that are asked for.
  if (!is.null(size)) size <- min(size, 1100 * length(stream) + 1100)
  # A gzip file would end in another kind of checksum, which R misses.
  bytes <- suppressWarnings(
    if (is.null(size)) read_rest(con, most) else if (size <= most) readBin(con, "raw", size)
  )
  close(con)
  if (is.null(bytes)) return(raw(0))
  if (bare) return(bytes)
  # Writers may leave bytes after the checksum.
  sound <- length(grepRaw(adler32(bytes), utils::tail(stream, 64), fixed = TRUE)) > 0
  if (sound || length(bytes) < max(size, 0)) bytes else raw(0)
}

# To how many bytes so many may unpack: a mask as large as a thousand slices of CT shrinks to some kilobytes, but no file of a few
# megabytes holds gigabytes.
tv_most_unpacked <- function(packed) max(2^29, 100 * packed)

# R makes room for all numbers before it reads them, and a damaged count would take all memory.
most_in <- function(from) {
  if (is.raw(from)) return(length(from))
  con <- summary(from)
  # gzip packs at most about 1,000 bytes into one.
  file.size(con$description) * if (con$class == "file") 1 else 1100
}

swells <- function(from, size) !is.raw(from) && size > 100 * file.size(summary(from)$description)

name_of <- function(con) basename(summary(con)$description)

read_rest <- function(con, most) {
  parts <- list()
  repeat {
    part <- tryCatch(readBin(con, "raw", 2^26), error = function(e) raw(0))
    if (length(part) == 0) return(unlist(parts))
    parts <- c(parts, list(part))
    if (sum(lengths(parts)) > most) return(NULL)
  }
}

TYPES <- list(
  raw = list(what = "raw", size = 1, words = 1, signed = TRUE),
  int8 = list(what = "integer", size = 1, words = 1, signed = TRUE),
  uint8 = list(what = "integer", size = 1, words = 1, signed = FALSE),
  int16 = list(what = "integer", size = 2, words = 1, signed = TRUE),
  uint16 = list(what = "integer", size = 2, words = 1, signed = FALSE),
  int32 = list(what = "integer", size = 4, words = 1, signed = TRUE),
  uint32 = list(what = "integer", size = 4, words = 1, signed = TRUE),
  int64 = list(what = "integer", size = 8, words = 2, signed = TRUE),
  uint64 = list(what = "integer", size = 8, words = 2, signed = TRUE),
  float32 = list(what = "numeric", size = 4, words = 1, signed = TRUE),
  float64 = list(what = "numeric", size = 8, words = 1, signed = TRUE)
)

unsigned <- function(words) {
  numbers <- as.numeric(words)
  # R takes 2^31 for its own mark of a missing whole number.
  numbers[is.na(numbers)] <- 2^31
  negative <- numbers < 0
  numbers[negative] <- numbers[negative] + 2^32
  numbers
}

adler32 <- function(bytes) {
  low <- 1
  high <- 0
  # Within 2^20 bytes the sums stay exact in R's numbers.
  for (from in seq(0, max(length(bytes) - 1, 0), 2^20)) {
    part <- as.integer(bytes[seq(from + 1, length.out = min(2^20, length(bytes) - from))])
    count <- length(part)
    high <- (high + count * low + sum(part * as.numeric(count:1))) %% 65521
    low <- (low + sum(part)) %% 65521
  }
  as.raw(c(high %/% 256, high %% 256, low %/% 256, low %% 256))
}

# The decimal number at the beginning of a header's field, or NA. Some writers have a decimal comma: "-1,5", "1.234,5".
tv_leading_number <- function(text) {
  number <- "^([+-]?([0-9]+\\.?[0-9]*|\\.[0-9]+)([eE][+-]?[0-9]+)?).*"
  text <- sub(",", ".", sub("[.,](?=[0-9]{3}[.,][0-9])", "", text, perl = TRUE), fixed = TRUE)
  as.numeric(ifelse(grepl(number, text), sub(number, "\\1", text), NA))
}
