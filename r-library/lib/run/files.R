# How files are written. R goes on when a write fails: on a full disk a table would end in the middle and look whole.

# Writes a file whole, or stops with a sentence and leaves what was there before. "content" is bytes, lines of text, or
# a function for what comes in pieces: it gets another one that writes a piece, bytes, lines or numbers with their size
# in bytes, as in   tv_write_file(path, function(put) for (block in blocks) put(block, 4)).
# A name that ends in .gz is packed.
tv_write_file <- function(path, content, packed = grepl("\\.gz$", path, ignore.case = TRUE)) {
  part <- paste0(path, ".part")
  out <- tryCatch(
    suppressWarnings(if (packed) gzfile(part, "wb", compression = 1) else file(part, "wb")),
    error = function(e) tv_not_written(path)
  )
  # A run that is stopped here leaves no half a file.
  on.exit({
    if (!is.null(out)) close(out)
    unlink(part)
  })
  bytes <- 0
  put <- function(piece, size = 1) {
    if (is.character(piece)) piece <- charToRaw(paste(c(enc2utf8(piece), ""), collapse = "\n"))
    # Where R does notice, it only warns.
    write <- function(some) {
      tryCatch(
        if (is.raw(some)) writeBin(some, out) else writeBin(some, out, size, endian = "little"),
        warning = function(w) tv_not_written(path)
      )
    }
    # R writes no more than 2 GB at once.
    if (length(piece) <= 2e8) {
      write(piece)
    } else {
      for (from in seq(1, length(piece), 2e8)) write(piece[from:min(length(piece), from + 2e8 - 1)])
    }
    bytes <<- bytes + length(piece) * size
  }
  if (is.function(content)) content(put) else put(content)
  close(out)
  out <- NULL
  arrived <- if (packed) unpacked_size(part) else file.size(part)
  if (arrived != (if (packed) bytes %% 2^32 else bytes) || !file.rename(part, path)) tv_not_written(path)
  invisible(path)
}

# Stops for a file that the disk did not take.
tv_not_written <- function(path) {
  tv_fail(
    "Não consegui gravar “", basename(path), "” por inteiro. Confira se há espaço no disco e se a pasta aceita ",
    "arquivos, e execute de novo."
  )
}

tv_write_csv <- function(data, path) tv_write_table(data, path, sep = ",", qmethod = "double", na = "")

# Writes a data frame as text with a line of names; "..." is for write.table().
tv_write_table <- function(data, path, ...) {
  # Some rows at a time take less memory. Dates are written alike only when R sees all of them.
  most <- max(1, if (any(vapply(data, is.object, NA))) nrow(data) else 2e6 %/% max(1, ncol(data)))
  tv_write_file(path, function(put) {
    for (from in seq(1, max(1, nrow(data)), most)) {
      rows <- seq(from, length.out = min(most, nrow(data) - from + 1))
      some <- data[rows, , drop = FALSE]
      names(some) <- names(data) # R has changed those that are there twice
      put(table_text(some, ..., col.names = from == 1))
    }
  })
}

table_text <- function(data, ...) {
  text <- rawConnection(raw(0), "wb")
  on.exit(close(text))
  utils::write.table(data, text, ..., row.names = FALSE)
  bytes <- rawConnectionValue(text)
  # R writes in the system's encoding, which on older Windows is another one.
  if (l10n_info()[["UTF-8"]]) bytes else iconv(list(bytes), "", "UTF-8", toRaw = TRUE)[[1]]
}

# The lines of a text. A person's profile may say that their own files are in another encoding, which R's functions then expect
# of all. Nothing without content is opened: who opened a pipe would wait for ever.
tv_read_lines <- function(path, ...) {
  if (file.size(path) %in% 0) return(character(0))
  con <- file(path, "rt", encoding = "native.enc")
  on.exit(close(con))
  readLines(con, ...)
}

# Whether files that belong to another one are there, with something in them. A pipe has nothing.
tv_is_filled <- function(paths) file.size(paths) > 0 & !is.na(file.size(paths))

# Whether there is a file that this account may read: on some systems nobody can tell before it is opened.
tv_can_open <- function(path) {
  tv_is_filled(path) && tryCatch(
    {
      close(file(path, "rb", raw = TRUE))
      TRUE
    },
    error = function(e) FALSE, warning = function(w) FALSE
  )
}

# A gzip file ends with the size of its content, in 32 bits.
unpacked_size <- function(path) {
  size <- file.size(path)
  if (size < 20) return(-1)
  con <- file(path, "rb", raw = TRUE)
  on.exit(close(con))
  seek(con, size - 4)
  tv_read_numbers(con, "uint32", 1, "little")
}
