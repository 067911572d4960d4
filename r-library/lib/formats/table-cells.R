# The cells of a table's file, as texts.

# list(header, cells, rows, separator): the names of the columns, a matrix of texts with a row for each line below them, the numbers
# of these lines, and what parts the columns.
#
# Columns without a heading are called coluna_1, coluna_2 and so on, in files without any headings too. "whole" as in tv_read_table().
tv_table_cells <- function(path, whole = FALSE) {
  name <- basename(path)
  text <- tv_table_text(path)
  table <- table_lines(text, name)
  lines <- table$lines
  separator <- table$separator
  first <- cells_of(lines[1], separator)
  # Few tables need it.
  delayedAssign("below", lapply(lines[seq_along(lines) %in% 2:1001], cells_of, separator))
  has_headings <- !is_row(first, in_columns(below, length(first)), whole)
  if (has_headings) {
    more <- length(cells_of(lines[2], separator)) > length(first)
    header <- c(if (more && has_row_names(below, separator, length(first))) "", first)
    lines <- lines[-1]
  } else {
    header <- character(length(first))
  }
  rows <- strsplit(lines, separator, fixed = TRUE)
  unnamed <- if (whole || !has_headings) max(0, lengths(rows) - length(header)) else 0
  if (unnamed > 0 || !has_headings) {
    tv_warn("A primeira linha de “", name, "” não dá nome a todas as colunas: as que faltavam se chamam coluna_1, coluna_2…")
  }
  header <- c(header, character(unnamed))
  header[!nzchar(header)] <- paste0("coluna_", which(!nzchar(header)))
  tell_cut_numbers(rows, length(header), name)
  cells <- in_columns(rows, length(header))
  if (text$hides) cells[] <- tv_shown(cells)
  again <- duplicated(header)
  if (any(again)) {
    tv_warn(
      "“", name, "” tem mais de uma coluna “", header[again][1], "”, e só a primeira entra na análise. Dê a ",
      "cada coluna um nome próprio."
    )
  }
  list(header = header[!again], cells = cells[, !again, drop = FALSE], rows = seq_len(nrow(cells)), separator = separator)
}

# The lines of a table from its headings on, without empty ones, and the separator of their cells.
table_lines <- function(text, name) {
  marks <- text$separators
  lines <- strsplit(gsub("\r\n?", "\n", text$text), "\n", fixed = TRUE)[[1]]
  full <- utils::head(grep("[^\\h\\v\ufeff,;]", lines, perl = TRUE), 20)
  if (length(full) == 0) tv_fail("A tabela “", name, "” não tem cabeçalho.")
  full <- full[seq_along(full) > lines_above(lines[full], marks)]
  separator <- separator_of(lines[full], marks)
  lines <- lines[full[1]:length(lines)]
  # Between separators all cells may be empty.
  lines <- lines[grepl(paste0("[^\\h\\v\ufeff]|\\Q", separator, "\\E"), lines, perl = TRUE)]
  list(lines = parted_by_blanks(lines, separator), separator = separator)
}

# Texts without the blanks around them, of which spreadsheets know many.
tv_trim <- function(text) {
  blank <- grepl("^[\\h\\v\ufeff]|[\\h\\v\ufeff]$", text, perl = TRUE)
  replace(text, blank, gsub("^[\\h\\v\ufeff]+|[\\h\\v\ufeff]+$", "", text[blank], perl = TRUE))
}

# strsplit() leaves out an empty last cell.
cells_of <- function(line, separator) tv_trim(tv_shown(strsplit(paste0(line, separator), separator, fixed = TRUE)[[1]]))

# How tables write that a value is missing.
tv_is_missing <- function(texts) {
  # Most cells are longer.
  short <- nchar(texts, "bytes") <= max(nchar(MISSING, "bytes"))
  replace(short, short, tolower(texts[short]) %in% MISSING)
}

MISSING <- c(readLines(file.path(Sys.getenv("TV_LIB_DIR"), "data", "missing-words.txt"), encoding = "UTF-8", warn = FALSE), "")

# How many of the lines that aren't empty stand above the headings, as titles. Headings have more cells than a title, and are words above
# rows that are written in another way and hold numbers. "Patient:;P03" is one cell.
lines_above <- function(lines, marks) {
  first <- 1
  # Where one mark parts all lines alike, the others are part of the texts.
  common <- separator_of(lines, marks)
  found <- marks_in(lines, common)
  if (found[1] > 0 && all(found == found[1])) marks <- common
  for (line in seq_along(lines)[-1]) {
    rows <- lapply(lines, cells_of, separator_of(lines[line:length(lines)], marks))
    headings <- rows[[line]]
    filled <- filled_in(headings)
    if (filled < 2) next
    if (filled_in(rows[[first]]) >= filled || any(tv_is_some_number(headings))) {
      # Two cells may be a title's, as in "Age;45".
      if (filled > 2) break else next
    }
    below <- in_columns(rows[-seq_len(line)], length(headings))
    if (any(tv_is_some_number(below)) && !any(are_alike(headings, below, nzchar(headings)))) first <- line
  }
  first - 1
}

filled_in <- function(cells) {
  filled <- cells[nzchar(cells)]
  if (length(filled) == 2 && identical(endsWith(filled, ":"), c(TRUE, FALSE))) 1 else length(filled)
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
  rows <- utils::head(rows, 1000)
  more <- vapply(rows[lengths(rows) > headings], function(row) any(nzchar(tv_trim(row[-seq_len(headings)]))), NA)
  if (sum(more) > length(rows) / 2) {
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

# A matrix of the cells of rows that may be longer or shorter.
in_columns <- function(rows, width) {
  other <- lengths(rows) != width
  rows[other] <- lapply(rows[other], function(row) c(row, character(width))[seq_len(width)])
  matrix(as.character(unlist(rows)), ncol = width, byrow = TRUE)
}
