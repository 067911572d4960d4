# Tables of texts and numbers. A file gives here the same columns and values as in the application's own table
# view, because people choose columns there by name.

# Reads a TSV, CSV or semicolon-separated table as a data frame. Names stay as they are written ("idade
# (anos)"). Empty cells, n/a, NA, NaN, null, nil and a mere point become NA.
#
# "whole" is for the interactive session, where nobody has chosen columns by name: every row and column is read, also of
# files without a header, or whose columns only blanks part.
tv_read_table <- function(path, whole = FALSE) {
  name <- basename(path)
  if (!file.exists(path)) {
    tv_fail("Não encontrei a tabela “", name, "”. Confira se ela foi movida ou renomeada.")
  }
  bytes <- readBin(path, "raw", file.size(path))
  bytes <- without_mark(bytes)
  if (any(utils::head(bytes, 8192) == 0)) {
    tv_fail("“", name, "” não é uma tabela de texto. Exporte os dados como CSV ou TSV e execute de novo.")
  }
  if (length(grepRaw("[^\x01-\x20]", bytes)) == 0) tv_fail("A tabela “", name, "” está vazia.")

  # A first line that tells Excel the separator is no part of the table.
  told <- grepl("^sep=[^\r\n]([\r\n]|$)", rawToChar(utils::head(bytes, 6)), ignore.case = TRUE, useBytes = TRUE)
  separator <- if (told) rawToChar(bytes[5]) else find_separator(bytes)
  # In "1,5;2" the comma is part of a number.
  if (whole && grepl("^[0-9eE+.,; -]*;[0-9eE+.,; -]*[\r\n]", rawToChar(utils::head(bytes, 65536)), useBytes = TRUE)) separator <- ";"
  if (told) bytes <- bytes[-(1:5)]
  lines <- split_lines(bytes, separator)
  lines <- lines[nzchar(trim(lines)) | grepl(separator, lines, fixed = TRUE)]
  if (length(lines) == 0) tv_fail("A tabela “", name, "” não tem cabeçalho.")
  if (whole) lines <- with_header(lines, separator, name)

  header <- cells_of(lines[1], separator)
  header[!nzchar(header)] <- paste0("coluna_", which(!nzchar(header)))
  cells <- split_cells(lines[-1], separator, length(header))
  # Long tables repeat themselves: each value is looked at once.
  columns <- lapply(seq_along(header), function(j) {
    values <- unique(cells[, j])
    typed(trim(restore(values, separator)), separator)[match(cells[, j], values)]
  })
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

cells_of <- function(line, separator) {
  cells <- strsplit(paste0(line, separator, "."), separator, fixed = TRUE)[[1]]
  trim(restore(cells[-length(cells)], separator))
}

# The lines of any table with a first one that names every column.
with_header <- function(lines, separator, name) {
  if (!any(grepl(separator, lines, fixed = TRUE))) {
    parted <- gsub("[ \u00a0]+", separator, trim(lines))
    widths <- lengths(strsplit(parted, separator, fixed = TRUE))
    if (widths[1] > 1 && all(widths == widths[1])) lines <- parted
  }
  first <- cells_of(lines[1], separator)
  widths <- vapply(strsplit(lines, separator, fixed = TRUE), length, 0L)
  width <- max(length(first), widths)
  known <- first[!tolower(first) %in% MISSING]
  made <- paste0("coluna_", seq_len(width))
  if (length(known) && all(is_number(known) | has_comma(known))) {
    lines <- c(paste(made, collapse = separator), lines)
  } else if (width > length(first)) {
    # R itself writes the names of the rows first, and no name above them.
    names <- if (width == length(first) + 1 && all(widths[-1] == width)) c(made[1], first) else c(first, made[-seq_along(first)])
    lines[1] <- paste(names, collapse = separator)
  } else {
    return(lines)
  }
  tv_warn("A primeira linha de “", name, "” não dá nome a todas as colunas: as que faltavam se chamam coluna_1, coluna_2…")
  lines
}

# How tables write that a value is missing.
MISSING <- c("", ".", "n/a", "na", "nan", "null", "nil")

# The names of a table's numeric columns.
tv_numeric_cols <- function(data) names(data)[vapply(data, is.numeric, NA)]

# The column or columns that the person chose in a parameter, checked against the table. NULL when none was
# chosen. "chosen" are the names, where a parameter holds them in one text.
tv_columns <- function(data, parameter, numeric = FALSE, chosen = tv_param(parameter)) {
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
      if (all(grepl("^[+-]?[1-9][0-9.]*,?[0-9]+$", odd) & grepl("[.,]", odd))) {
        tv_fail(
          "Na coluna “", name, "” não dá para saber se “", odd[1], "” tem separador de milhar ou decimal. Escreva ",
          "os números sem separador de milhar e execute de novo."
        )
      }
      odd <- odd[!has_comma(odd)]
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

# The text of a file as UTF-8, without the mark at its start. Excel's "Unicode text" is UTF-16.
without_mark <- function(bytes) {
  begins <- function(mark) length(bytes) >= length(mark) && all(bytes[seq_along(mark)] == mark)
  if (begins(c(0xef, 0xbb, 0xbf))) return(bytes[-(1:3)])
  from <- if (begins(c(0xff, 0xfe))) "UTF-16LE" else if (begins(c(0xfe, 0xff))) "UTF-16BE"
  if (is.null(from)) return(bytes)
  iconv(list(bytes[-(1:2)]), from, "UTF-8", sub = "", toRaw = TRUE)[[1]]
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

split_lines <- function(bytes, separator) {
  if (length(grepRaw(as.raw(0), bytes, fixed = TRUE))) bytes <- bytes[bytes != 0]
  text <- rawToChar(bytes)
  if (grepl("\"", text, fixed = TRUE, useBytes = TRUE)) {
    text <- if (only_around(text, separator)) {
      gsub("\"", "", text, fixed = TRUE, useBytes = TRUE)
    } else {
      rawToChar(hide_quoted(bytes, which(bytes == 0x22), charToRaw(separator)))
    }
  }
  Encoding(text) <- "UTF-8"
  # Text of spreadsheets saved in Brazil is often Windows-1252, which is never valid UTF-8 by chance.
  if (!validUTF8(text)) text <- iconv(text, "CP1252", "UTF-8", sub = "\ufffd")
  strsplit(gsub("\r\n?", "\n", text), "\n", fixed = TRUE)[[1]]
}

# Whether quotes only stand around whole cells without quotes, separators or line ends. So R writes a million rows, for
# which hide_quoted() would take half a minute.
only_around <- function(text, separator) {
  end <- paste0("[\\Q", separator, "\\E\\r\\n]")
  inside <- paste0("[^\"\\Q", separator, "\\E\\r\\n]*+")
  cell <- paste0("(?:", inside, "|\"", inside, "\")(?:", end, "|\\z)")
  !grepl(paste0("(?:\\A|", end, ")(?!", cell, ")"), text, perl = TRUE, useBytes = TRUE)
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
  if (open) {
    # Nothing closes this quote: it and those behind it are plain characters, or they would swallow all other rows.
    plain <- max(which(opens)):length(quotes)
    opens[plain] <- escapes[plain] <- FALSE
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
  cells[short[tolower(cells[short]) %in% MISSING]] <- NA
  present <- which(!is.na(cells))
  if (length(present) == 0) return(cells)
  numbers <- with_point(cells[present], separator)
  if (is.null(numbers)) return(cells)
  replace(rep(NA_real_, length(cells)), present, as.numeric(numbers))
}

# A column's numbers with a decimal point, or NULL when it holds texts. Excel in Portuguese and Spanish writes
# 1480.58 as 1480,58 or 1.480,58.
with_point <- function(cells, separator) {
  numbers <- is_number(cells)
  if (all(numbers) && separator != ";") return(cells)
  comma <- has_comma(cells)
  thousands <- grepl("^[+-]?[1-9][0-9]{0,2}(\\.[0-9]{3})+(,[0-9]+)?$", cells)
  # Beside "850" or "12,5" the point of "1.480" parts thousands.
  telling <- numbers & grepl("^[+-]?[0-9]{1,3}$", cells) | comma & grepl(",(?![0-9]{3}$)", cells, perl = TRUE)
  if (separator == ";" && any(thousands) && any(telling) && all(thousands | telling)) {
    return(sub(",", ".", gsub(".", "", cells, fixed = TRUE), fixed = TRUE))
  }
  if (all(numbers)) return(cells)
  if (!all(numbers | comma | thousands)) return(NULL)
  if (any(thousands & grepl(",", cells, fixed = TRUE))) {
    agree <- all(thousands | !grepl(".", cells, fixed = TRUE))
    return(if (agree) sub(",", ".", gsub(".", "", cells, fixed = TRUE), fixed = TRUE))
  }
  # Beside "1,512", "2.310" may be either, and so may "1,512" itself where the semicolon doesn't separate: better a
  # text than a number a thousand times too large.
  clear <- separator == ";" || any(grepl(",(?![0-9]{3}$)", cells, perl = TRUE))
  if (clear && !any(thousands)) sub(",", ".", cells, fixed = TRUE)
}

has_comma <- function(cells) grepl("^[+-]?(?!0[0-9])[0-9]+,[0-9]+([eE][+-]?[0-9]+)?$", cells, perl = TRUE)

# A number with leading zeros is a code, such as a participant's 007. So is a whole number that R can't hold exactly:
# rounding would merge people.
is_number <- function(cells) {
  numbers <- grepl("^[+-]?(?!0[0-9])([0-9]+(\\.[0-9]+)?|\\.[0-9]+)([eE][+-]?[0-9]+)?$", cells, perl = TRUE)
  long <- which(numbers & nchar(cells, "bytes") > 15)
  long <- long[!grepl("[.eE]", cells[long])]
  replace(numbers, long, abs(as.numeric(cells[long])) < 2^53)
}

trim <- function(text) {
  blank <- grepl("^[\\h\\v\ufeff]|[\\h\\v\ufeff]$", text, perl = TRUE)
  text[blank] <- trimws(text[blank], whitespace = "[\\h\\v\ufeff]")
  text
}
