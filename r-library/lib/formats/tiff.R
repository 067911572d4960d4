# TIFF pictures: strips and tiles, plain or packed by LZW, deflate or PackBits.

# The pages of a file, without the small previews that some programs add. Each is a list: width, height,
# samples (a pixel), bits, number ("whole", "signed" or "real"), colour ("white" when zero is white, "black",
# "rgb", "palette", "cmyk" and others), palette, opacity (which samples tell it), and read(), which gives the numbers
# as an array samples x width x height.
tv_open_tiff <- function(path) {
  name <- basename(path)
  bytes <- readBin(path, "raw", file.size(path))
  endian <- if (identical(bytes[1:2], charToRaw("II"))) "little" else "big"
  number <- tv_numbers_in(bytes, name, endian)
  # Files beyond 4 GB have wider fields.
  wide <- number(2, "uint16") == 43
  form <- if (wide) {
    list(first = 8, position = "uint64", counter = "uint64", entry = 20, room = 8)
  } else {
    list(first = 4, position = "uint32", counter = "uint16", entry = 12, room = 4)
  }
  read_field <- function(at) {
    type <- FIELD_TYPES[as.character(number(at + 2, "uint16"))]
    count <- number(at + 4, form$position)
    value <- at + 4 + form$room
    if (is.na(type)) return(NULL)
    if (count * tv_size_of(type) > form$room) value <- number(value, form$position)
    number(value, type, count)
  }
  pages <- list()
  visited <- numeric(0)
  at <- number(form$first, form$position)
  while (at > 0 && !at %in% visited) {
    visited <- c(visited, at)
    count <- number(at, form$counter)
    if (count * form$entry > length(bytes)) tv_damaged(name)
    entries <- at + tv_size_of(form$counter) + (seq_len(count) - 1) * form$entry
    tags <- vapply(entries, number, 0, "uint16")
    pages <- c(pages, list(page_of(stats::setNames(lapply(entries, read_field), tags), bytes, endian, name)))
    at <- number(max(entries) + form$entry, form$position)
  }
  previews <- vapply(pages, `[[`, NA, "preview")
  if (all(previews)) pages else pages[!previews]
}

FIELD_TYPES <- c(
  "1" = "uint8", "2" = "raw", "3" = "uint16", "4" = "uint32", "6" = "int8", "7" = "raw", "8" = "int16",
  "9" = "int32", "11" = "float32", "12" = "float64", "13" = "uint32", "16" = "uint64", "17" = "int64"
)

page_of <- function(fields, bytes, endian, name) {
  field <- function(tag, default = NULL) {
    value <- fields[[as.character(tag)]]
    if (length(value)) value else default
  }
  colours <- c("white", "black", "rgb", "palette", "mask", "cmyk", "ycbcr")
  page <- list(
    width = field(256), height = field(257), samples = field(277, 1), bits = field(258, 1)[1],
    number = c("whole", "signed", "real", "whole")[field(339, 1)[1]],
    colour = c(colours[field(262, 1) + 1], "?")[1], palette = field(320), preview = field(254, 0) %% 2 == 1
  )
  tiled <- !is.null(field(324))
  further <- field(338, numeric(0))
  page$opacity <- page$samples - length(further) + which(further %in% 1:2)
  # The picture is stored in pieces: tiles, or strips of its full width.
  pieces <- list(
    width = if (tiled) field(322) else page$width,
    height = if (tiled) field(323) else min(field(278, Inf), page$height), tiled = tiled,
    starts = field(if (tiled) 324 else 273), sizes = field(if (tiled) 325 else 279),
    packing = as.character(field(259, 1)), differences = field(317, 1), apart = field(284, 1) == 2
  )
  if (is.null(page$width) || is.null(page$height) || length(pieces$starts) != length(pieces$sizes)) {
    tv_damaged(name)
  }
  page$read <- function() read_page(page, pieces, bytes, endian, name)
  page
}

read_page <- function(page, pieces, bytes, endian, name) {
  unpack <- UNPACK[[pieces$packing]]
  known <- if (page$number == "real") page$bits %in% c(32, 64) else page$bits %in% c(1, 2, 4, 8, 16, 32)
  if (is.null(unpack) || !known || !pieces$differences %in% 1:2) {
    tv_fail(
      "“", name, "” está comprimido ou codificado de um modo que não é lido (código ", pieces$packing, ", ",
      page$bits, " bits). Abra-o no programa que o gravou e salve-o sem compressão."
    )
  }
  type <- paste0(switch(page$number, real = "float", signed = "int", "uint"), max(8, page$bits))
  together <- if (pieces$apart) 1 else page$samples
  across <- ceiling(page$width / pieces$width)
  down <- ceiling(page$height / pieces$height)
  if (length(pieces$starts) < across * down * page$samples / together) tv_damaged(name)
  # Deflate packs at most about 1,000 bytes into one.
  size <- page$samples * page$width * page$height * page$bits / 8
  if (size > min(1100 * length(bytes), tv_most_unpacked(length(bytes)))) tv_damaged(name)
  picture <- array(if (page$number == "real") 0 else 0L, c(page$samples, page$width, page$height))
  for (i in seq_len(across * down * page$samples / together)) {
    column <- (i - 1) %% across
    row <- ((i - 1) %/% across) %% down
    plane <- (i - 1) %/% (across * down)
    left <- column * pieces$width
    top <- row * pieces$height
    # Tiles are whole even at the edge; the last strip may be short.
    height <- if (pieces$tiled) pieces$height else min(pieces$height, page$height - top)
    length <- ceiling(pieces$width * together * page$bits / 8) * height
    if (pieces$starts[i] + pieces$sizes[i] > length(bytes)) tv_damaged(name)
    plain <- unpack(bytes[pieces$starts[i] + seq_len(pieces$sizes[i])], length)
    if (length(plain) < length) tv_damaged(name)
    values <- if (page$bits < 8) {
      split_bits(plain[seq_len(length)], page$bits, pieces$width * together)
    } else {
      tv_read_numbers(plain, type, length * 8 / page$bits, endian, name)
    }
    values <- array(values, c(together, pieces$width, height))
    if (pieces$differences == 2) values <- add_up(values, page$bits, page$number == "signed")
    columns <- seq_len(min(pieces$width, page$width - left))
    rows <- seq_len(min(height, page$height - top))
    planes <- if (pieces$apart) plane + 1 else seq_len(page$samples)
    picture[planes, left + columns, top + rows] <- values[, columns, rows]
  }
  picture
}

# Samples of less than a byte; each row begins with a new one.
split_bits <- function(bytes, bits, row) {
  shifts <- 2^(seq(8 - bits, 0, by = -bits))
  samples <- outer(shifts, as.integer(bytes), function(shift, byte) byte %/% shift) %% 2^bits
  width <- ceiling(row * bits / 8) * 8 / bits
  as.integer(matrix(samples, width)[seq_len(row), ])
}

# Each sample but the first of a row is stored as the difference from the one before.
add_up <- function(values, bits, signed) {
  size <- dim(values)
  for (sample in seq_len(size[1])) {
    sums <- matrix(cumsum(as.numeric(values[sample, , ])), size[2])
    before <- c(0, sums[size[2], -size[3]])
    values[sample, , ] <- (sums - rep(before, each = size[2])) %% 2^bits
  }
  if (signed) values - 2^bits * (values >= 2^(bits - 1)) else values
}

UNPACK <- list(
  "1" = function(bytes, length) bytes,
  "5" = function(bytes, length) unpack_lzw(bytes, length),
  "8" = function(bytes, length) tv_inflate(bytes, length),
  "32946" = function(bytes, length) tv_inflate(bytes, length),
  "32773" = function(bytes, length) unpack_runs(bytes)
)

# LZW: codes of 9 to 12 bits. A code below 256 is a byte; 256 starts anew, 257 ends; each other code repeats
# an earlier code's bytes and the byte after them. So every code but the plain bytes is a copy of earlier
# output, which makes it possible to unpack thousands of codes at a time.
unpack_lzw <- function(bytes, length) {
  bytes <- c(as.integer(bytes), 0L, 0L, 0L)
  bits <- 8 * (length(bytes) - 3)
  # The longer the table, the wider the codes, until the packer starts anew.
  widths <- rep(9:12, c(254, 512, 1024, 2400))
  offsets <- cumsum(widths) - widths
  parts <- list()
  at <- 0
  done <- 0
  while (done < length && at + 9 <= bits) {
    inside <- at + offsets + widths <= bits
    from <- at + offsets[inside]
    first <- from %/% 8
    window <- bytes[first + 1] * 65536 + bytes[first + 2] * 256 + bytes[first + 3]
    codes <- window %/% 2^(24 - from %% 8 - widths[inside]) %% 2^widths[inside]
    end <- c(which(codes == 256 | codes == 257), length(codes) + 1)[1]
    part <- copies_of(codes[seq_len(end - 1)])
    if (is.null(part)) return(raw(0))
    parts <- c(parts, list(part))
    done <- done + length(part)
    if (end > length(codes) || codes[end] == 257) break
    at <- from[end] + widths[end]
  }
  unlist(parts)
}

# The bytes that the codes between two new starts stand for; nothing when they cannot be right.
copies_of <- function(codes) {
  count <- length(codes)
  if (count == 0) return(raw(0))
  plain <- codes < 256
  source <- ifelse(plain, seq_len(count), codes - 257)
  if (any(source > seq_len(count) - !plain)) return(NULL)
  # A copy is one byte longer than its source: count the steps back to a plain byte, doubling them.
  steps <- as.integer(!plain)
  back <- source
  while (any(steps[back] > 0)) {
    steps <- steps + steps[back]
    back <- back[back]
  }
  lengths <- steps + 1
  starts <- cumsum(lengths) - lengths
  # For each byte, where it is copied from, followed back to a plain one.
  from <- seq_len(sum(lengths)) - rep(starts - starts[source], lengths)
  while (any(from[from] != from)) from <- from[from]
  values <- integer(length(from))
  values[starts[plain] + 1] <- as.integer(codes[plain])
  as.raw(values[from])
}

# PackBits: a byte below 128 precedes so many bytes and one more, one above 128 a byte to be repeated.
unpack_runs <- function(bytes) {
  bytes <- as.integer(bytes)
  count <- length(bytes)
  if (count == 0) return(raw(0))
  following <- pmin(seq_len(count) + ifelse(bytes < 128, bytes + 2L, ifelse(bytes > 128, 2L, 1L)), count + 1L)
  following <- c(following, count + 1L)
  # Follow the steps from the first byte on, doubling them.
  control <- 1L
  while (max(control) <= count) {
    control <- c(control, following[control])
    following <- following[following]
  }
  control <- sort(unique(control[control <= count]))
  control <- control[control < count & bytes[control] != 128]
  literal <- bytes[control] < 128
  lengths <- ifelse(literal, bytes[control] + 1, 257 - bytes[control])
  from <- rep(control + 1, lengths) + (sequence(lengths) - 1) * rep(literal, lengths)
  as.raw(bytes[from[from <= count]])
}
