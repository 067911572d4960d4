# The cells of a table's file, as texts.

# list(header, cells, separator): the names of the columns, a matrix of texts with a row for each line below them, and what parts
# the columns.
#
# Columns without a heading are called coluna_1, coluna_2 and so on, in files without any headings too. "whole" as in tv_read_table().
tv_table_cells <- function(path, whole = FALSE) {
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
  separator <- if (told) rawToChar(bytes[5])
  if (told) bytes <- bytes[-(1:5)]
  start <- start_of(bytes)
  above <- lines_above(start$lines, separator)
  if (!told) separator <- separator_of(start$lines[seq_along(start$lines) > above])
  if (above > 0) bytes <- bytes[-seq_len(start$ends[above])]
  lines <- split_lines(bytes, separator)
  lines <- lines[grepl(paste0("[^\\h\\v\ufeff]|\\Q", separator, "\\E"), lines, perl = TRUE)]
  if (length(lines) == 0) tv_fail("A tabela “", name, "” não tem cabeçalho.")
  lines <- parted_by_blanks(lines, separator)

  first <- cells_of(lines[1], separator)
  below <- utils::head(lines[-1], 1000)
  no_headings <- is_row(first, split_cells(below, separator, length(first)), whole)
  header <- if (!no_headings) c(if (has_row_names(below, separator, length(first))) "", first)
  if (no_headings || whole) {
    width <- max(length(first), lengths(strsplit(lines, separator, fixed = TRUE)))
    header <- c(header, character(max(0, width - length(header))))
  }
  if (no_headings || length(header) > length(first)) {
    tv_warn("A primeira linha de “", name, "” não dá nome a todas as colunas: as que faltavam se chamam coluna_1, coluna_2…")
  }
  header[!nzchar(header)] <- paste0("coluna_", which(!nzchar(header)))
  if (!no_headings) lines <- lines[-1]
  tell_cut_numbers(lines, separator, length(header), name)
  cells <- split_cells(lines, separator, length(header))
  if (any(grepl("[\x1c-\x1e]", lines))) cells[] <- restore(cells, separator)
  again <- duplicated(header)
  if (any(again)) {
    tv_warn(
      "“", name, "” tem mais de uma coluna “", header[again][1], "”, e só a primeira entra na análise. Dê a ",
      "cada coluna um nome próprio."
    )
  }
  list(header = header[!again], cells = cells[, !again, drop = FALSE], separator = separator)
}

# Texts without the blanks around them, of which spreadsheets know many.
tv_trim <- function(text) {
  blank <- grepl("^[\\h\\v\ufeff]|[\\h\\v\ufeff]$", text, perl = TRUE)
  text[blank] <- trimws(text[blank], whitespace = "[\\h\\v\ufeff]")
  text
}

cells_of <- function(line, separator) {
  cells <- strsplit(paste0(line, separator, "."), separator, fixed = TRUE)[[1]]
  tv_trim(restore(cells[-length(cells)], separator))
}

NUMBER <- "^[+-]?([0-9]{1,3}([.,][0-9]{3})+|[0-9]*)[.,]?[0-9]+([eE][+-]?[0-9]+)?$"

# The first lines of a file, with points for the separators and line ends inside quotes, so that "1,5" remains a number, and the places
# where they end.
start_of <- function(bytes) {
  size <- 65536
  repeat {
    start <- utils::head(bytes, size)
    quoted <- cumsum(start == 0x22) %% 2 == 1
    end <- if (any(start == 0x0a & !quoted)) 0x0a else 0x0d
    ends <- which(start == end & !quoted)
    # A quote that nothing closes would take the whole file.
    if (length(ends) > 3 || size > 1e6 && length(ends) > 0 || size >= length(bytes)) break
    size <- size * 16
  }
  start[start == 0 | quoted & start %in% charToRaw("\t,;\r\n")] <- charToRaw(".")
  lines <- strsplit(iconv(rawToChar(start), "UTF-8", "UTF-8", sub = "?"), if (end == 0x0a) "\r?\n" else "\r")[[1]]
  list(lines = utils::head(lines, min(20, length(ends) + (size >= length(bytes)))), ends = ends)
}

# How many lines stand above the headings: empty ones, and titles. Headings have more cells than a title, and are words above rows that
# are written in another way and hold numbers.
lines_above <- function(lines, separator) {
  full <- which(grepl("[^\t,; \u00a0]", lines))
  if (length(full) == 0) return(0)
  told <- separator
  first <- full[1]
  cells <- function(line) tv_trim(gsub("\"", "", strsplit(lines[line], separator, fixed = TRUE)[[1]], fixed = TRUE))
  for (line in full[-1]) {
    separator <- c(told, separator_of(lines[line:length(lines)]))[1]
    headings <- cells(line)
    filled <- sum(nzchar(headings))
    if (filled < 2) next
    if (sum(nzchar(cells(first))) >= filled || any(grepl(NUMBER, headings))) break
    rows <- lapply(full[full > line], function(row) cells(row)[seq_along(headings)])
    shape <- function(texts) gsub("[0-9]", "0", texts)
    alike <- vapply(rows, function(row) any(shape(row) == shape(headings) & nzchar(headings), na.rm = TRUE), NA)
    if (!any(alike) && any(grepl(NUMBER, unlist(rows)))) first <- line
  }
  first - 1
}

# What parts the cells of the first line and of those below it. Tab wins a tie with comma, and comma one with semicolon. R itself
# writes "a" "b", and where only blanks part the cells parted_by_blanks() makes tabs of them.
separator_of <- function(lines) {
  # In "1,5;2" a comma is part of the number.
  among <- grepl("[^\t; ][\t; ]", lines)
  lines[among] <- gsub("(?<![^\t; ])([-+0-9.]*),([-+0-9eE]+)(?![^\t; ])", "\\1.\\2", lines[among], perl = TRUE)
  counts <- vapply(c("\t", ",", ";"), function(mark) {
    found <- nchar(lines) - nchar(gsub(mark, "", lines, fixed = TRUE))
    sum(pmin(found, found[1]))
  }, 0)
  if (any(counts > 0)) names(which.max(counts)) else if (grepl("\" \"", lines[1], fixed = TRUE)) " " else "\t"
}

# Lines that only blanks part, with separators instead: each has as many cells, and some are numbers.
parted_by_blanks <- function(lines, separator) {
  if (any(grepl(separator, lines, fixed = TRUE))) return(lines)
  parted <- gsub("[ \u00a0]+", separator, tv_trim(lines))
  widths <- lengths(strsplit(parted, separator, fixed = TRUE))
  usual <- widths[length(widths)]
  numbers <- grepl(NUMBER, cells_of(parted[length(parted)], separator))
  if (widths[1] > 1 && widths[1] %in% (usual - 0:1) && all(widths[-1] == usual) && any(numbers)) parted else lines
}

# Whether the rows begin with a cell more than there are headings: R itself writes the names of the rows so, and numbers with points.
# Where most have nothing in the last one, it is the last that has no heading.
has_row_names <- function(below, separator, headings) {
  cells <- strsplit(paste0(below, "."), separator, fixed = TRUE)
  length(cells) > 0 && all(lengths(cells) == headings + 1) && mean(endsWith(below, separator)) <= 0.5 &&
    (separator != "," || any(grepl("(^|,)-?[0-9]*[.][0-9]+(,|$)", below)))
}

# Programs that write decimal commas without quotes between commas cut their own numbers.
tell_cut_numbers <- function(lines, separator, headings, name) {
  cells <- strsplit(utils::head(lines, 1000), separator, fixed = TRUE)
  more <- vapply(cells, function(line) length(line) > headings && any(nzchar(tv_trim(line[-seq_len(headings)]))), NA)
  if (length(more) && mean(more) > 0.5) {
    tv_warn_first(
      "As linhas de “", name, "” têm mais células do que a primeira tem títulos, e o que sobra não foi lido. Se os números têm vírgula ",
      "decimal, eles saíram cortados: exporte a tabela com ponto e vírgula entre as colunas e execute de novo."
    )
  }
}

# Whether the first line is one of the rows: it has numbers, and all else in it is written as in the rows below. Whole numbers alone may
# be headings, such as years.
is_row <- function(first, below, whole) {
  number <- grepl(NUMBER, first)
  words <- which(!number & !tolower(first) %in% c("", ".", "na", "n/a", "nan", "null", "nil"))
  alike <- function(j) gsub("[0-9]", "0", first[j]) %in% gsub("[0-9]", "0", tv_trim(below[, j]))
  any(number) && all(vapply(words, alike, NA)) && (whole || length(words) > 0 || any(grepl("[.,]", first[number])))
}

# The text of a file as UTF-8, without the mark at its start. Excel's "Unicode text" is UTF-16.
without_mark <- function(bytes) {
  begins <- function(mark) length(bytes) >= length(mark) && all(bytes[seq_along(mark)] == mark)
  if (begins(c(0xef, 0xbb, 0xbf))) return(bytes[-(1:3)])
  from <- if (begins(c(0xff, 0xfe))) "UTF-16LE" else if (begins(c(0xfe, 0xff))) "UTF-16BE"
  if (is.null(from)) return(bytes)
  iconv(list(bytes[-(1:2)]), from, "UTF-8", sub = "", toRaw = TRUE)[[1]]
}

# Inside quotes separators and line ends are text: they travel as these control characters until the cells are
# cut.
HIDDEN <- c("\x1c", "\x1d", "\x1e")

split_lines <- function(bytes, separator) {
  if (length(grepRaw(as.raw(0), bytes, fixed = TRUE))) bytes <- bytes[bytes != 0]
  text <- without_quotes(rawToChar(bytes), separator)
  Encoding(text) <- "UTF-8"
  # Text of spreadsheets saved in Brazil is often Windows-1252, which is never valid UTF-8 by chance.
  if (!validUTF8(text)) text <- iconv(text, "CP1252", "UTF-8", sub = "\ufffd")
  strsplit(gsub("\r\n?", "\n", text), "\n", fixed = TRUE)[[1]]
}

# A quote that nothing closes is a plain character, or it would swallow all other rows.
without_quotes <- function(text, separator) {
  marks <- paste0("\\Q", separator, "\\E\\r\\n")
  begins <- paste0("(?:\\A|(?<=[", marks, "]))\"")
  quoted <- paste0(begins, "[^\"]*+(?:\"\"[^\"]*+)*+\"")
  # Most cells hold nothing that needs a second look: R writes millions of them.
  plain <- paste0(begins, "([^\"", marks, "]*+)\"(?!\")")
  text <- gsub(paste0(plain, "|", quoted, "(*SKIP)(*FAIL)"), "\\1", text, perl = TRUE, useBytes = TRUE)
  found <- gregexpr(quoted, text, perl = TRUE, useBytes = TRUE)
  cells <- regmatches(text, found)[[1]]
  cells <- gsub("\"\"", "\"", substring(cells, 2, nchar(cells, "bytes") - 1), fixed = TRUE, useBytes = TRUE)
  for (i in 1:3) cells <- gsub(c(separator, "\r", "\n")[i], HIDDEN[i], cells, fixed = TRUE, useBytes = TRUE)
  regmatches(text, found) <- list(cells)
  text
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
