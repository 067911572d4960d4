# PNG pictures, written sample by sample: R's own devices draw, which changes the numbers.

# "picture" is an array samples x width x height of whole numbers, with 1 (grey), 2 (grey and opacity), 3
# (RGB) or 4 samples (RGB and opacity) of 8 or 16 bits.
tv_write_png <- function(picture, path, bits = 8) {
  size <- dim(picture)
  values <- as.integer(picture)
  bytes <- if (bits == 16) rbind(values %/% 256L, values %% 256L) else values
  rows <- matrix(bytes, ncol = size[3])
  # Each row is stored as its difference from the one above, which packs better.
  rows <- (rows - cbind(0L, rows[, -size[3], drop = FALSE])) %% 256L
  packed <- memCompress(as.raw(rbind(2L, rows)), "gzip")

  whole <- function(number) writeBin(as.integer(number), raw(), 4, endian = "big")
  chunk <- function(name, content) {
    content <- c(charToRaw(name), content)
    c(whole(length(content) - 4), content, crc32(content))
  }
  colour <- c(0, 4, 2, 6)[size[1]]
  tv_write_file(path, c(
    as.raw(c(0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a)),
    chunk("IHDR", c(whole(size[2]), whole(size[3]), as.raw(c(bits, colour, 0, 0, 0)))),
    chunk("IDAT", packed),
    chunk("IEND", raw(0))
  ))
}

# R has no such checksum, but a gzip file ends with that of its content.
crc32 <- function(bytes) {
  path <- tempfile()
  on.exit(unlink(path))
  tv_write_file(path, bytes, packed = TRUE)
  stored <- readBin(path, "raw", file.size(path))
  rev(utils::tail(stored, 8)[1:4])
}
