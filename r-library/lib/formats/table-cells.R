# The cells of a table's file, as texts.

# list(header, cells, rows, separator): the names of the columns, a matrix of texts with a row for each line below them, the numbers
# of these lines, and what parts the columns.
#
# Columns without a heading are called coluna_1, coluna_2 and so on, in files without any headings too. "whole" as in tv_read_table().
tv_table_cells <- function(path, whole = FALSE) {
  name <- basename(path)
  if (!file.exists(path)) {
    tv_fail("Não encontrei a tabela “", name, "”. Confira se ela foi movida ou renomeada.")
  }
  bytes <- readBin(path, "raw", file.size(path))
  # Excel's "Unicode text" is UTF-16.
  is_wide <- paste(utils::head(bytes, 2), collapse = "") %in% c("fffe", "feff")
  if (is_wide) bytes <- iconv(list(bytes), "UTF-16", "UTF-8", sub = "", toRaw = TRUE)[[1]]
  if (any(utils::head(bytes, 8192) == 0)) {
    tv_fail("“", name, "” não é uma tabela de texto. Exporte os dados como CSV ou TSV e execute de novo.")
  }
  if (length(grepRaw("[^\x01-\x20]", bytes)) == 0) tv_fail("A tabela “", name, "” está vazia.")

  text <- text_of(bytes)
  # A first line may tell Excel the separator. R itself writes "a" "b".
  told <- grepl("^sep=[^\r\n]([\r\n]|$)", text, ignore.case = TRUE, perl = TRUE, useBytes = TRUE)
  blanks <- grepl("^\"[^\"]*\" \"", text, perl = TRUE, useBytes = TRUE)
  marks <- if (told) substr(text, 5, 5) else if (blanks) " " else "\t,;"
  text <- without_quotes(if (told) substring(text, 6) else text, marks)
  lines <- strsplit(gsub("\r\n?", "\n", text), "\n", fixed = TRUE)[[1]]
  full <- utils::head(grep("[^\\h\\v\ufeff,;]", lines, perl = TRUE), 20)
  if (length(full) == 0) tv_fail("A tabela “", name, "” não tem cabeçalho.")
  full <- full[seq_along(full) > lines_above(lines[full], marks)]
  separator <- separator_of(lines[full], marks)
  lines <- lines[full[1]:length(lines)]
  lines <- parted_by_blanks(lines[grepl(paste0("[^\\h\\v\ufeff]|\\Q", separator, "\\E"), lines, perl = TRUE)], separator)
  rows <- strsplit(lines, separator, fixed = TRUE)

  first <- cells_of(lines[1], separator)
  # Few tables need it.
  delayedAssign("below", lapply(lines[seq_along(lines) %in% 2:1001], cells_of, separator))
  no_headings <- is_row(first, in_columns(below, length(first)), whole)
  # R itself writes no heading above the names of the rows.
  more <- length(cells_of(lines[2], separator)) > length(first)
  header <- if (!no_headings) c(if (more && has_row_names(below, separator, length(first))) "", first)
  unnamed <- if (no_headings || whole) max(length(first), lengths(rows)) - length(header) else 0
  header <- c(header, character(max(0, unnamed)))
  if (unnamed > 0) {
    tv_warn("A primeira linha de “", name, "” não dá nome a todas as colunas: as que faltavam se chamam coluna_1, coluna_2…")
  }
  header[!nzchar(header)] <- paste0("coluna_", which(!nzchar(header)))
  if (!no_headings) rows <- rows[-1]
  tell_cut_numbers(rows, length(header), name)
  cells <- in_columns(rows, length(header))
  if (any(grepl(paste0("[", HIDDEN, "]"), lines, perl = TRUE))) cells[] <- shown(cells)
  again <- duplicated(header)
  if (any(again)) {
    tv_warn(
      "“", name, "” tem mais de uma coluna “", header[again][1], "”, e só a primeira entra na análise. Dê a ",
      "cada coluna um nome próprio."
    )
  }
  list(header = header[!again], cells = cells[, !again, drop = FALSE], rows = seq_len(nrow(cells)), separator = separator)
}

# Texts without the blanks around them, of which spreadsheets know many.
tv_trim <- function(text) {
  blank <- grepl("^[\\h\\v\ufeff]|[\\h\\v\ufeff]$", text, perl = TRUE)
  replace(text, blank, gsub("^[\\h\\v\ufeff]+|[\\h\\v\ufeff]+$", "", text[blank], perl = TRUE))
}

# strsplit() leaves out an empty last cell.
cells_of <- function(line, separator) tv_trim(shown(strsplit(paste0(line, separator), separator, fixed = TRUE)[[1]]))

# How tables write that a value is missing.
tv_is_missing <- function(texts) {
  # Most cells are longer.
  short <- nchar(texts, "bytes") <= 4
  replace(short, short, tolower(texts[short]) %in% MISSING)
}

MISSING <- c(readLines(file.path(Sys.getenv("TV_LIB_DIR"), "data", "missing-words.txt")), "")

# How many of the lines that aren't empty stand above the headings, as titles. Headings have more cells than a title, and are words above
# rows that are written in another way and hold numbers.
lines_above <- function(lines, marks) {
  first <- 1
  # Where one mark parts all lines alike, the others are part of the texts.
  common <- separator_of(lines, marks)
  found <- marks_in(lines, common)
  if (found[1] > 0 && all(found == found[1])) marks <- common
  for (line in seq_along(lines)[-1]) {
    rows <- lapply(lines, cells_of, separator_of(lines[line:length(lines)], marks))
    headings <- rows[[line]]
    filled <- sum(nzchar(headings))
    if (filled < 2) next
    if (sum(nzchar(rows[[first]])) >= filled || any(tv_is_some_number(headings))) break
    below <- in_columns(rows[-seq_len(line)], length(headings))
    if (any(tv_is_some_number(below)) && !any(are_alike(headings, below, nzchar(headings)))) first <- line
  }
  first - 1
}

# What parts the cells of the first line and of those below it. Tab wins a tie with comma, and comma one with semicolon. Where
# only blanks part the cells, parted_by_blanks() makes tabs of them.
separator_of <- function(lines, marks) {
  counts <- vapply(strsplit(marks, "")[[1]], function(mark) {
    found <- marks_in(lines, mark)
    sum(pmin(found, found[1]))
  }, 0)
  names(which.max(counts))
}

# How often a mark stands in each line. In "1,5;2" a comma is part of the number.
marks_in <- function(lines, mark) {
  if (mark == ",") {
    among <- grepl("[^\t; ][\t; ]", lines)
    lines[among] <- gsub("(?<![^\t; ])([-+0-9.]*),([-+0-9eE]+)(?![^\t; ])", "\\1.\\2", lines[among], perl = TRUE)
  }
  nchar(lines) - nchar(gsub(mark, "", lines, fixed = TRUE))
}

# Lines that only blanks part, with separators instead: each has as many cells, and some are numbers.
parted_by_blanks <- function(lines, separator) {
  if (any(grepl(separator, lines, fixed = TRUE))) return(lines)
  parted <- gsub("[ \u00a0]+", separator, tv_trim(lines))
  widths <- lengths(strsplit(parted, separator, fixed = TRUE))
  usual <- widths[length(widths)]
  numbers <- tv_is_some_number(cells_of(parted[length(parted)], separator))
  if (widths[1] > 1 && widths[1] %in% (usual - 0:1) && all(widths[-1] == usual) && any(numbers)) parted else lines
}

# Whether the rows begin with a cell more than there are headings: R itself writes the names of the rows so, and numbers with points.
# Where most have nothing in the last one, it is the last that has no heading.
has_row_names <- function(rows, separator, headings) {
  length(rows) > 0 && all(lengths(rows) == headings + 1) && mean(vapply(rows, `[`, "", headings + 1) == "") <= 0.5 &&
    (separator != "," || any(grepl("^-?[0-9]*[.][0-9]+$", unlist(rows))))
}

# Programs that write decimal commas without quotes between commas cut their own numbers.
tell_cut_numbers <- function(rows, headings, name) {
  more <- vapply(utils::head(rows, 1000), function(row) length(row) > headings && any(nzchar(tv_trim(row[-seq_len(headings)]))), NA)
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
  number <- tv_is_some_number(first)
  words <- !number & !tv_is_missing(first)
  any(number) && all(are_alike(first, below, words)) && (whole || any(words) || any(grepl("[^0-9+-]", first[number])))
}

# Whether each of some cells is written as one below it, but for the digits.
are_alike <- function(line, below, some) {
  vapply(which(some), function(j) gsub("[0-9]", "0", line[j]) %in% gsub("[0-9]", "0", below[, j]), NA)
}

# Bytes as UTF-8, without the mark at their start.
text_of <- function(bytes) {
  text <- rawToChar(if (length(grepRaw(as.raw(0), bytes, fixed = TRUE))) bytes[bytes != 0] else bytes)
  Encoding(text) <- "UTF-8"
  # Text of spreadsheets saved in Brazil is often Windows-1252, which is never valid UTF-8 by chance.
  if (!validUTF8(text)) text <- iconv(text, "CP1252", "UTF-8", sub = "\ufffd")
  marked <- startsWith(text, c("\ufeff", "ï»¿"))
  if (any(marked)) substring(text, c(2, 4)[marked]) else text
}

# Inside quotes separators and line ends are text: they travel as control characters until the cells are cut. Those from \x10 on are left
# over from dashes and quotes in some texts.
PARTING <- "\t,;|:^~ \r\n"
HIDDEN <- "\x01\x02\x03\x04\x05\x06\x07\x08\x0e\x0f"

# A quote that nothing closes is a plain character, or it would swallow all other rows.
without_quotes <- function(text, marks) {
  if (!grepl("\"", text, fixed = TRUE, useBytes = TRUE)) return(text)
  others <- paste0("[^\"\\Q", marks, "\\E\r\n]")
  # R writes \" for a quotation mark inside quotes, where others double it. What stands before the next one tells these from the end of
  # "C:\data\", behind which the next one begins a cell.
  goes_on <- paste0("[^\"]*", others, "\"")
  text <- gsub(paste0("\\\\\"(?=", goes_on, "|\"(?!", goes_on, "|\"))"), "\"\"", text, perl = TRUE, useBytes = TRUE)
  begins <- paste0("(?<!", others, "|\")")
  quoted <- paste0(begins, "(?:\"[^\"]*+\")++(?!\")")
  # Most cells hold nothing that needs a second look: R writes millions of them.
  plain <- paste0(begins, "\"(", others, "*+)\"(?!\")")
  text <- gsub(paste0(plain, "|", quoted, "(*SKIP)(*FAIL)"), "\\1", text, perl = TRUE, useBytes = TRUE)
  found <- gregexpr(quoted, text, perl = TRUE, useBytes = TRUE)
  cells <- regmatches(text, found)[[1]]
  cells <- gsub("\"\"", "\"", substring(cells, 2, nchar(cells, "bytes") - 1), fixed = TRUE, useBytes = TRUE)
  Encoding(cells) <- "UTF-8"
  regmatches(text, found) <- list(chartr(PARTING, HIDDEN, cells))
  Encoding(text) <- "UTF-8"
  text
}

shown <- function(cells) chartr(HIDDEN, PARTING, cells)

# A matrix of the cells of rows that may be longer or shorter.
in_columns <- function(rows, width) {
  cells <- matrix(as.character(unlist(lapply(rows, `[`, seq_len(width)))), ncol = width, byrow = TRUE)
  replace(cells, is.na(cells), "")
}
