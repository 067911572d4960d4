# Tables of texts and numbers.

# Reads a TSV, CSV or semicolon-separated table as a data frame, with the columns and values of the application's own table view,
# because people choose columns there by name. Names stay as they are written ("idade (anos)"). Empty cells, n/a, NA, NaN, null, nil
# and a mere point become NA. A column is one of numbers when all its other cells are.
#
# "whole" is for the interactive session, where nobody has chosen columns by name: columns that the first line doesn't name are read
# too, and a first line of whole numbers is a row.
tv_read_table <- function(path, whole = FALSE) written(tv_table_cells(path, whole))$data

# The same for a table of people and what was measured in them, as spreadsheets and registers write it: "ND" and "?" are missing,
# "11 anos" is 11, and a column stays one of numbers where one in ten cells at most holds something else. Rows of units or totals are
# left out, and merged cells resolved. What was no number is kept, with its row, for tv_without_codes(), which names it. Columns that say whose a row is, from where and
# which visit stay as tv_read_table() gives them.
tv_read_measures <- function(path) {
  table <- tv_table_cells(path)
  read <- written(table)
  for (remarks in list(tv_explaining_rows, tv_rows_below, tv_total_rows)) {
    found <- remarks(read$data)
    if (!any(found)) next
    table$cells <- table$cells[!found, , drop = FALSE]
    rows <- attr(read$data, "row.names")[!found]
    read <- written(table)
    attr(read$data, "row.names") <- rows
  }
  data <- read$data
  person <- tv_person_column(data)
  unread <- list()
  for (name in setdiff(names(data)[vapply(data, is.character, NA)], tv_row_columns(data, person))) {
    said <- tv_said(data[[name]], name)
    numbers <- if (said$numeric) with_point(said$number[!is.na(said$number)], table$separator, read$mark)
    if (is.null(numbers)) {
      data[[name]][said$nothing] <- NA
    } else {
      unread[[name]] <- stats::setNames(data[[name]], rownames(data))[said$other]
      data[[name]] <- replace(rep(NA_real_, nrow(data)), which(!is.na(said$number)), as.numeric(numbers))
    }
  }
  sum <- tv_sum_row(data)
  structure(tv_with_people(if (any(sum)) data[!sum, , drop = FALSE] else data, person), unread = unread)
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
      said <- tv_said(odd, name)
      unclear <- grepl("^[+-]?[1-9][0-9.]*,?[0-9]+$", said$number) & grepl("[.,]", said$number)
      if (said$numeric && all(unclear | is.na(said$number))) {
        tv_fail(
          "Na coluna “", name, "” não dá para saber se “", odd[unclear][1], "” tem separador de milhar ou decimal. Escreva ",
          "os números sem separador de milhar e execute de novo."
        )
      }
      tv_fail(
        "A coluna “", name, "” precisa ter só números, mas tem “", c(odd[said$other], odd, column)[1],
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

# The data frame of a table's cells, and the decimal "mark" of all its columns.
written <- function(table) {
  # Long tables repeat themselves: each value is looked at once.
  columns <- lapply(seq_along(table$header), function(j) {
    cells <- table$cells[, j]
    values <- unique(cells)
    text <- tv_trim(values)
    short <- which(nchar(text, "bytes") <= 4)
    text[short[tolower(text[short]) %in% MISSING]] <- NA
    list(text = text, number = tv_join_thousands(text), place = match(cells, values))
  })
  mark <- decimal_mark(lapply(columns, `[[`, "number"), table$separator)
  data <- lapply(columns, function(column) typed(column, table$separator, mark)[column$place])
  data <- structure(data, names = table$header, row.names = .set_row_names(nrow(table$cells)), class = "data.frame")
  list(data = data, mark = mark)
}

typed <- function(column, separator, mark) {
  text <- column$text
  present <- which(!is.na(text))
  if (length(present) == 0) return(text)
  numbers <- with_point(column$number[present], separator, mark, function() sum(!is.na(text[column$place])))
  if (is.null(numbers)) return(text)
  replace(rep(NA_real_, length(text)), present, as.numeric(numbers))
}

# "1 485" and "8'158" without what parts their thousands.
tv_join_thousands <- function(cells) {
  parted <- grepl("^\\D*[1-9][0-9]{0,2}([ \u00a0\u202f'\u2019][0-9]{3})+(\\D|$)", cells, perl = TRUE)
  cells[parted] <- gsub("(?<=\\d)[ \u00a0\u202f'\u2019](?=\\d{3}(\\D|$))", "", cells[parted], perl = TRUE)
  cells
}

# A column's numbers with a decimal point, or NULL when it holds texts. Excel in Portuguese and Spanish writes
# 1480.58 as 1480,58 or 1.480,58. "mark" is the decimal mark of the table, if known, and "count" tells how many cells there are.
with_point <- function(cells, separator, mark, count = function() length(cells)) {
  numbers <- is_number(cells)
  # Most columns need no second look.
  if (all(numbers) && (!any(grepl(".", cells, fixed = TRUE)) || !all(parts_thousands(utils::head(cells, 20))))) return(cells)
  if (are_thousands(cells, separator, mark, count)) {
    return(sub(",", ".", gsub(".", "", cells, fixed = TRUE), fixed = TRUE))
  }
  # English programs write 1,480.58. Between semicolons the cells have to show it as clearly as between tabs.
  parted <- if (mark == "") "\t" else separator
  if ((separator != ";" || mark != ",") && are_thousands(chartr(".,", ",.", cells), parted, chartr(".,", ",.", mark), count)) {
    return(gsub(",", "", cells, fixed = TRUE))
  }
  comma <- has_comma(cells)
  thousands <- has_thousands(cells)
  if (all(numbers)) return(cells)
  if (!all(numbers | comma | thousands)) return(NULL)
  if (any(thousands & grepl(",", cells, fixed = TRUE))) {
    agree <- all(thousands | !grepl(".", cells, fixed = TRUE))
    return(if (agree) sub(",", ".", gsub(".", "", cells, fixed = TRUE), fixed = TRUE))
  }
  # Beside "1,512", "2.310" may be either, and so may "1,512" itself where neither semicolons part the columns nor others have decimal
  # commas: better a text than a number a thousand times too large.
  clear <- separator == ";" || mark == "," || any(grepl(",(?![0-9]{3}$)", cells, perl = TRUE))
  if (clear && !any(thousands)) sub(",", ".", cells, fixed = TRUE)
}

# SPSS writes 0,47 as ",47".
has_comma <- function(cells) grepl("^[+-]?(?!0[0-9])[0-9]*,[0-9]+([eE][+-]?[0-9]+)?$", cells, perl = TRUE)

has_thousands <- function(cells) grepl("^[+-]?[1-9][0-9]{0,2}(\\.[0-9]{3})+(,[0-9]+)?$", cells)

# Whether the points of a column part thousands. They do where the table is known to have decimal commas, and no number has two decimal
# marks. Beside 812 and 3520 "1.480" would be far too small, but not beside 999, which may stand for a missing value. Elsewhere many cells
# have to look so: a few do by chance, and 0 always does. Where semicolons part the columns "850" is enough, or a last 0, which programs
# leave out behind a decimal point.
are_thousands <- function(cells, separator, mark, count) {
  thousands <- has_thousands(cells)
  if (!any(thousands) || !all(parts_thousands(cells))) return(FALSE)
  if (mark == "," || any(grepl("\\..*[.,]", cells))) return(TRUE)
  many <- function(least) count() >= least && length(unique(cells)) >= least / 2
  digits <- function(cells) mean(log10(abs(as.numeric(sub(",", ".", cells, fixed = TRUE)))))
  others <- cells[!thousands & !grepl("^(-[0-9]+|7+|8+|9+[5-8]?)$", cells)]
  whole <- others[others != "0"]
  # Which reading brings them nearer to the others?
  if (length(whole) && digits(whole) > digits(cells[thousands]) + 1.5) return(separator == ";" || many(8))
  if (any(grepl("^[+-]?[0-9]{4}", whole))) return(FALSE)
  if (separator == ";" && length(others)) return(TRUE)
  (length(whole) > 0 || separator == ";" && mark == "" && any(grepl("0$", cells))) && many(20)
}

# Whether each cell may stand in a column whose points part thousands. People leave out some.
parts_thousands <- function(cells) {
  has_thousands(cells) | grepl("^[+-]?([1-9][0-9]*|0)$", cells) | has_comma(cells) & grepl(",(?![0-9]{3}$)", cells, perl = TRUE)
}

# The decimal mark that most columns show, where it may be the comma. "1,512" shows none: it may be a thousand and a half. Commas count
# beside units, too, but a point may well be part of a code ("G40.2") or of a device's name ("1.5T").
decimal_mark <- function(columns, separator) {
  if (separator != ";" && !any(vapply(columns, function(cells) any(grepl(",", cells, fixed = TRUE)), NA))) return("")
  commas <- function(cells) sum(grepl("^[+-]?([0-9]+,([0-9]{1,2}|[0-9]{4,})|0?,[0-9]+|[0-9]{1,3}([.][0-9]{3})+,[0-9]+)$", cells))
  points <- function(cells) commas(chartr(".,", ",.", cells))
  votes <- vapply(columns, function(cells) {
    plain <- gsub("^[A-Z]{0,3}\\p{Sc}\\s*|(?<=[0-9])[^0-9]+$", "", cells[!is.na(cells)], perl = TRUE)
    if (sum(is_some_number(plain)) <= length(plain) / 2) return(0)
    (commas(plain) > points(plain)) - (commas(plain) < points(cells))
  }, 0)
  if (all(votes == 0)) "" else if (sum(votes) >= 0) "," else "."
}

is_some_number <- function(cells) is_number(cells) | has_comma(cells) | has_thousands(cells) | has_thousands(chartr(".,", ",.", cells))

# A number with leading zeros is a code, such as a participant's 007. So is a whole number that R can't hold exactly:
# rounding would merge people.
is_number <- function(cells) {
  numbers <- grepl("^[+-]?(?!0[0-9])([0-9]+(\\.[0-9]+)?|\\.[0-9]+)([eE][+-]?[0-9]+)?$", cells, perl = TRUE)
  long <- which(numbers & nchar(cells, "bytes") > 15)
  long <- long[!grepl("[.eE]", cells[long])]
  replace(numbers, long, abs(as.numeric(cells[long])) < 2^53)
}
