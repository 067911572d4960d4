# DICOM files written anew: their header with other elements, their pixels byte for byte.

# Writes what tv_dicom_elements() gave of a file to "path". Of each element, "keep" tells whether it stays, and "values" may have
# the bytes of another value. What a sequence holds goes with it, and may go alone where its value is to be raw(0). "added" are
# elements outside sequences, each a list of tag, type and value. "name" is what people are told of a damaged file.
tv_write_dicom <- function(set, path, keep, values, added = list(), name = basename(set$path)) {
  for (i in which(!keep & set$last > seq_along(keep))) keep[i:set$last[i]] <- FALSE
  # Where a sequence ends was told by its length, which changes: a mark tells it now.
  closing <- which(set$end < set$start & set$tags == CLOSED & keep)
  opening <- match(closing, set$last)
  for (i in opening) values[[i]] <- header_of(set, i, UNDEFINED)
  for (k in seq_along(closing)) {
    mark <- if (set$tags[opening[k]] == ITEM) CLOSED else ENDED
    values[[closing[k]]] <- c(tag_bytes(mark, set$endian), raw(4))
  }
  own <- which(keep & vapply(values, is.raw, NA))
  for (i in setdiff(own, c(opening, closing))) values[[i]] <- c(header_of(set, i, length(values[[i]])), values[[i]])
  if (!is.na(set$pixels)) set$end[set$pixels] <- set$from[set$pixels] - 1

  meta <- set$tags < 3 * 65536
  keep[set$tags == META_LENGTH] <- FALSE
  head <- bytes_of(set, keep & meta, values, own)
  size <- writeBin(length(head), raw(), 4, endian = "little")
  if (any(meta)) head <- c(as.raw(c(2, 0, 0, 0, 0x55, 0x4c, 4, 0)), size, head)
  if (set$marked) head <- c(raw(128), charToRaw("DICM"), head)
  explicit <- any(nzchar(set$types[!meta]))
  for (element in added[order(-vapply(added, `[[`, 0, "tag"))]) {
    # It goes in front of what follows, whether that stays or not.
    at <- which(!meta & set$depth == 0 & set$tags > element$tag)[1]
    if (is.na(at)) {
      at <- length(keep) + 1
      for (part in c("start", "end", "depth")) set[[part]][at] <- 0
      set$tags[at] <- element$tag
      keep[at] <- meta[at] <- FALSE
    }
    following <- if (keep[at]) bytes_of(set, seq_along(keep) == at, values, own)
    values[[at]] <- c(element_bytes(element, explicit, set$endian), following)
    keep[at] <- TRUE
    own <- union(own, at)
  }
  body <- bytes_of(set, keep & !meta, values, own)
  deflated <- set$syntax == "1.2.840.10008.1.2.1.99"
  if (deflated) {
    if (!is.na(set$pixels)) body <- c(body, set$bytes[set$from[set$pixels]:length(set$bytes)])
    packed <- memCompress(body, "gzip")
    body <- packed[3:(length(packed) - 4)]
    if (length(body) %% 2 == 1) body <- c(body, raw(1))
  }
  tv_write_file(path, packed = FALSE, function(put) {
    put(c(head, body))
    if (!deflated && !is.na(set$pixels)) copy_pixels(set, put, name)
  })
}

ITEM <- 0xfffee000
CLOSED <- 0xfffee00d
ENDED <- 0xfffee0dd
META_LENGTH <- 0x00020000
UNDEFINED <- 2^32 - 1
BLOCK <- 2^22
LONG <- c("OB", "OW", "OF", "OD", "OL", "OV", "UN", "UT", "UC", "UR", "SQ", "SV", "UV")

# The chosen elements: in one piece what stood together, and the "own" ones as "values" has them.
bytes_of <- function(set, chosen, values, own) {
  chosen <- which(chosen)
  if (length(chosen) == 0) return(raw(0))
  is_own <- chosen %in% own
  first <- which(c(TRUE, diff(chosen) != 1 | is_own[-1] | utils::head(is_own, -1)))
  start <- set$start[chosen[first]]
  end <- set$end[chosen[c(first[-1] - 1, length(chosen))]]
  # With a thousand images in a file there are tens of thousands of pieces.
  pieces <- vector("list", length(first))
  pieces[is_own[first]] <- values[chosen[first[is_own[first]]]]
  for (i in which(!is_own[first])) if (end[i] >= start[i]) pieces[[i]] <- set$bytes[start[i]:end[i]]
  unlist(pieces)
}

# An element's bytes before its value, with another length.
header_of <- function(set, i, size) {
  bytes <- set$bytes[set$start[i]:(set$from[i] - 1)]
  short <- length(bytes) == 8 && nzchar(set$types[i])
  endian <- if (set$tags[i] < 3 * 65536) "little" else set$endian
  c(utils::head(bytes, if (short) -2 else -4), if (short) number_bytes(size, 2, endian) else long_bytes(size, endian))
}

element_bytes <- function(element, explicit, endian) {
  size <- length(element$value)
  long <- element$type %in% LONG
  c(
    tag_bytes(element$tag, endian), if (explicit) charToRaw(element$type), if (explicit && long) raw(2),
    if (explicit && !long) number_bytes(size, 2, endian) else long_bytes(size, endian), element$value
  )
}

tag_bytes <- function(tag, endian) number_bytes(c(tag %/% 65536, tag %% 65536), 2, endian)
number_bytes <- function(numbers, size, endian) writeBin(as.integer(numbers), raw(), size, endian)
long_bytes <- function(size, endian) if (size == UNDEFINED) as.raw(rep(255, 4)) else number_bytes(size, 4, endian)

copy_pixels <- function(set, put, name) {
  con <- file(set$path, "rb", raw = TRUE)
  on.exit(close(con))
  seek(con, set$from[set$pixels] - 1)
  take <- function(size) {
    while (size > 0) {
      bytes <- readBin(con, "raw", min(size, BLOCK))
      if (length(bytes) == 0) tv_damaged(name)
      put(bytes)
      size <- size - length(bytes)
    }
  }
  header <- set$bytes[seq(to = set$from[set$pixels] - 1, length.out = 4)]
  if (!all(header == 255)) {
    short <- nzchar(set$types[set$pixels]) && !set$types[set$pixels] %in% LONG
    return(take(tv_read_numbers(if (short) header[3:4] else header, if (short) "uint16" else "uint32", 1, set$endian, name)))
  }
  # Packed images come in fragments, each with its length.
  repeat {
    header <- readBin(con, "raw", 8)
    if (length(header) < 8) tv_damaged(name)
    put(header)
    if (header[3] == 0xdd) break
    take(tv_read_numbers(header[5:8], "uint32", 1, "little", name))
  }
}
