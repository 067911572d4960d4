# Tables of texts and numbers. A file gives here the same columns and values as in the application's own table
# view, because people choose columns there by name.

# Reads a TSV, CSV or semicolon-separated table as a data frame. Names stay as they are written ("idade
# (anos)"). Empty cells, n/a, NA, NaN, null and nil become NA.
tv_read_table <- function(path) {
  name <- basename(path)
  if (!file.exists(path)) {
    tv_fail("Não encontrei a tabela “", name, "”. Confira se ela foi movida ou renomeada.")
  }
  bytes <- readBin(path, "raw", file.size(path))
  if (length(bytes) > 2 && all(bytes[1:3] == c(0xef, 0xbb, 0xbf))) bytes <- bytes[-(1:3)]
  if (any(utils::head(bytes, 8192) == 0)) {
    tv_fail("“", name, "” não é uma tabela de texto. Exporte os dados como CSV ou TSV e execute de novo.")
  }
  if (!any(bytes > 0x20)) tv_fail("A tabela “", name, "” está vazia.")

  separator <- find_separator(bytes)
  lines <- split_lines(bytes, separator, name)
  lines <- lines[nzchar(trim(lines)) | grepl(separator, lines, fixed = TRUE)]
  if (length(lines) == 0) tv_fail("A tabela “", name, "” não tem cabeçalho.")

  header <- trim(restore(strsplit(paste0(lines[1], separator, "."), separator, fixed = TRUE)[[1]], separator))
  header <- header[-length(header)]
  header[!nzchar(header)] <- paste0("coluna_", which(!nzchar(header)))
  cells <- split_cells(lines[-1], separator, length(header))
  columns <- lapply(seq_along(header), function(j) typed(trim(restore(cells[, j], separator)), separator))
  repeated <- duplicated(header)
  if (any(repeated)) {
    tv_warn(
      "“", name, "” tem mais de uma coluna “", header[repeated][1], "”, e só a primeira entra na análise. Dê a ",
      "cada coluna um nome próprio."
    )
  }
  structure(
    columns[!repeated], names = header[!repeated], row.names = .set_row_names(nrow(cells)),
    class = "data.frame"
  )
}

# The names of a table's numeric columns.
tv_numeric_cols <- function(data) names(data)[vapply(data, is.numeric, NA)]

# The column or columns that the person chose in a parameter, checked against the table. NULL when none was
# chosen.
tv_columns <- function(data, parameter, numeric = FALSE) {
  chosen <- tv_param(parameter)
  unknown <- setdiff(chosen, names(data))
  if (length(unknown)) {
    tv_fail(
      "A tabela não tem a coluna “", unknown[1], "”. Escolha uma destas e execute de novo: ",
      paste(utils::head(names(data), 20), collapse = ", "), if (ncol(data) > 20) "…", "."
    )
  }
  if (numeric) {
    for (name in setdiff(chosen, tv_numeric_cols(data))) {
      column <- data[[name]]
      if (all(is.na(column))) tv_fail("A coluna “", name, "” não tem nenhum valor.")
      odd <- column[!is_number(column) & !is.na(column)]
      tv_fail(
        "A coluna “", name, "” precisa ter só números, mas tem “", c(odd, column)[1],
        "”. Corrija a tabela ou escolha outra coluna."
      )
    }
  }
  for (name in intersect(chosen, tv_numeric_cols(data))) {
    huge <- which(abs(data[[name]]) > 1e100)[1]
    if (!is.na(huge)) {
      tv_fail(
        "A coluna “", name, "” tem o valor ", signif(data[[name]][huge], 3), ", que alguns programas escrevem ",
        "onde falta um dado. Apague-o da tabela e execute de novo."
      )
    }
  }
  chosen
}

# Tab wins a tie with comma, and comma one with semicolon, in the first line outside quotes.
find_separator <- function(bytes) {
  size <- 65536
  repeat {
    start <- utils::head(bytes, size)
    start <- start[cumsum(start == 0x22) %% 2 == 0]
    end <- which(start == 0x0a | start == 0x0d)[1]
    if (!is.na(end) || size >= length(bytes)) break
    size <- size * 16
  }
  first <- if (is.na(end)) start else start[seq_len(end)]
  counts <- vapply(c("\t", ",", ";"), function(mark) sum(first == charToRaw(mark)), 0)
  if (any(counts > 0)) names(which.max(counts)) else "\t"
}

# Inside quotes separators and line ends are text: they travel as these control characters until the cells are
# cut.
HIDDEN <- c("\x1c", "\x1d", "\x1e")

split_lines <- function(bytes, separator, name) {
  quotes <- which(bytes == 0x22)
  if (length(quotes)) bytes <- hide_quoted(bytes, quotes, charToRaw(separator))
  text <- rawToChar(bytes[bytes != 0])
  Encoding(text) <- "UTF-8"
  if (!validUTF8(text)) {
    text <- iconv(text, "UTF-8", "UTF-8", sub = "\ufffd")
    tv_warn(
      "“", name,
      "” não está em UTF-8: letras acentuadas aparecem como “\ufffd”. Salve a tabela em UTF-8 para corrigir."
    )
  }
  strsplit(gsub("\r\n?", "\n", text), "\n", fixed = TRUE)[[1]]
}

hide_quoted <- function(bytes, quotes, separator) {
  marks <- c(separator, charToRaw("\r\n"))
  begins_cell <- quotes == 1 | bytes[pmax(quotes - 1, 1)] %in% marks
  doubled <- c(diff(quotes) == 1, FALSE)
  opens <- closes <- escapes <- logical(length(quotes))
  open <- skip <- FALSE
  for (i in seq_along(quotes)) {
    if (skip) {
      skip <- FALSE
    } else if (!open) {
      open <- opens[i] <- begins_cell[i]
    } else if (doubled[i]) {
      skip <- escapes[i] <- TRUE
    } else {
      open <- FALSE
      closes[i] <- TRUE
    }
  }
  starts <- quotes[opens]
  ends <- c(quotes[closes], length(bytes) + 1)
  for (i in 1:3) {
    at <- which(bytes == marks[i])
    section <- findInterval(at, starts)
    bytes[at[section > 0 & at < ends[pmax(section, 1)]]] <- charToRaw(HIDDEN[i])
  }
  removed <- quotes[opens | closes | escapes]
  if (length(removed)) bytes[-removed] else bytes
}

restore <- function(cells, separator) {
  hidden <- grepl("[\x1c-\x1e]", cells)
  cells[hidden] <- chartr(paste(HIDDEN, collapse = ""), paste0(separator, "\r\n"), cells[hidden])
  cells
}

split_cells <- function(lines, separator, width) {
  pieces <- strsplit(lines, separator, fixed = TRUE)
  found <- cbind(rep(seq_along(pieces), lengths(pieces)), sequence(lengths(pieces)))
  inside <- found[, 2] <= width
  cells <- matrix("", length(lines), width)
  cells[found[inside, , drop = FALSE]] <- unlist(pieces)[inside]
  cells
}

typed <- function(cells, separator) {
  short <- which(nchar(cells, "bytes") <= 4)
  cells[short[tolower(cells[short]) %in% c("", "n/a", "na", "nan", "null", "nil")]] <- NA
  present <- cells[!is.na(cells)]
  if (length(present) == 0) return(cells)
  # Where the semicolon separates, the comma is the decimal mark.
  if (separator == ";" && all(is_number(present) | grepl("^[+-]?[0-9]+,[0-9]+$", present))) {
    return(as.numeric(sub(",", ".", cells, fixed = TRUE)))
  }
  if (all(is_number(present))) as.numeric(cells) else cells
}

# A number with leading zeros is a code, such as a participant's 007.
is_number <- function(cells) {
  grepl("^[+-]?(?!0[0-9])([0-9]+(\\.[0-9]+)?|\\.[0-9]+)([eE][+-]?[0-9]+)?$", cells, perl = TRUE)
}

trim <- function(text) {
  blank <- grepl("^[\\h\\v\ufeff]|[\\h\\v\ufeff]$", text, perl = TRUE)
  text[blank] <- trimws(text[blank], whitespace = "[\\h\\v\ufeff]")
  text
}
