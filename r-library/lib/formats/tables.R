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
# left out, merged cells resolved, and labels that differ in case by a slip are one. What was no number is kept, with its row, for
# tv_without_codes(), which names it. Columns that say whose a row is, from where and which visit stay as tv_read_table() gives them.
tv_read_measures <- function(path) tv_uncompiled({
  read <- without_remarks(tv_table_cells(path))
  data <- read$data
  person <- tv_person_column(data)
  if (!is.null(person)) data[[person]][names_nobody(data[[person]])] <- NA
  worded <- setdiff(names(data)[vapply(data, is.character, NA)], tv_row_columns(data, person))
  all_said <- lapply(stats::setNames(nm = worded), function(name) tv_said(data[[name]], name))
  measures <- lapply(Filter(function(said) said$numeric, all_said), function(said) said$number[!is.na(said$number)])
  delayedAssign("mark", tv_decimal_mark(c(read$numbers, measures), read$separator))
  unread <- list()
  unsure <- read$unsure
  for (name in worded) {
    said <- all_said[[name]]
    numbers <- if (said$numeric) tv_with_point(measures[[name]], read$separator, mark)
    if (is.null(numbers)) {
      texts <- replace(data[[name]], said$nothing, NA)
      data[[name]] <- if (length(unique(texts)) <= length(texts) / 2) tv_labels(texts, whole = TRUE) else texts
    } else {
      unread[[name]] <- stats::setNames(data[[name]], rownames(data))[said$other]
      data[[name]] <- replace(rep(NA_real_, nrow(data)), which(!is.na(said$number)), as.numeric(numbers))
      unsure[[name]] <- attr(numbers, "unsure")
    }
  }
  unsure <- unlist(unsure)
  # Programs write these, with decimal points.
  if (grepl("[.]tsv$", path, ignore.case = TRUE)) unsure <- unsure[grepl(",", unsure, fixed = TRUE)]
  sum <- tv_sum_row(data)
  structure(tv_with_people(if (any(sum)) data[!sum, , drop = FALSE] else data, person), unread = unread, unsure = unsure)
})

# What is written in a table, but for the rows that are nobody's. A column of measures may only show as one without them.
without_remarks <- function(table) {
  read <- written(table)
  for (remarks in list(headings_again, tv_explaining_rows, tv_total_rows, tv_rows_below)) {
    found <- remarks(read$data)
    if (!any(found)) next
    table$cells <- table$cells[!found, , drop = FALSE]
    table$rows <- table$rows[!found]
    read <- written(table)
  }
  read
}

# Printed lists and joined files repeat their headings, which makes texts of all columns.
headings_again <- function(data) {
  if (all(vapply(data, is.character, NA))) Reduce(`&`, Map(`==`, data, names(data))) %in% TRUE else logical(nrow(data))
}

# R compiles what it runs twice, which takes longer than looking at most tables.
tv_uncompiled <- function(expr) {
  compiled <- compiler::enableJIT(0)
  on.exit(compiler::enableJIT(compiled))
  expr
}

# Marks what many rows hold instead of a person's code, as controls have "-", "s/n", 0 or 99999 for a record's number: no digit from 1 to 8,
# as all other codes have, and in more than five times as many rows as any of these.
names_nobody <- function(codes) {
  found <- unique(codes[!is.na(codes)])
  rows <- tabulate(match(codes, found), length(found))
  most <- which.max(rows)
  if (length(found) < 3 || rows[most] <= 5 * max(rows[-most])) return(logical(length(codes)))
  told <- grepl("[1-8]", tv_as_text(found))
  !told[most] && all(told[-most]) & codes %in% found[most]
}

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
  for (name in chosen) {
    column <- data[[name]]
    huge <- if (is.numeric(column)) column[which(abs(column) > 1e100)]
    if (length(huge)) {
      tv_fail(
        "A coluna “", name, "” tem o valor ", signif(huge[1], 3), ", que alguns programas escrevem onde falta um dado. Apague-o da ",
        "tabela e execute de novo."
      )
    }
    if (!numeric || is.numeric(column)) next
    if (all(is.na(column))) tv_fail("A coluna “", name, "” não tem nenhum valor.")
    odd <- column[!tv_is_number(column) & !is.na(column)]
    said <- tv_said(odd, name)
    text <- c(odd[said$other], odd, column)[1]
    if (said$numeric && grepl("^[+-]?[1-9][0-9.]*[.,][0-9]+$", text)) {
      tv_fail(
        "Na coluna “", name, "” não dá para saber se “", text, "” tem separador de milhar ou decimal. Escreva os números sem ",
        "separador de milhar e execute de novo."
      )
    }
    tv_fail("A coluna “", name, "” precisa ter só números, mas tem “", text, "”. Corrija a tabela ou escolha outra coluna.")
  }
  chosen
}

# A table's cells as a data frame. With it the texts of each column's "numbers", from which the decimal mark is told, and for columns where
# nothing tells it an example that is "unsure".
written <- function(table) {
  columns <- lapply(seq_along(table$header), function(j) present_cells(table$cells[, j]))
  numbers <- lapply(columns, `[[`, "number")
  # Few tables need it.
  delayedAssign("mark", tv_decimal_mark(numbers, table$separator))
  pointed <- lapply(numbers, function(cells) if (length(cells)) tv_with_point(cells, table$separator, mark))
  data <- Map(function(column, numbers) {
    if (!is.null(numbers)) return(as.numeric(replace(rep(NA, length(column$text)), column$present, numbers))[column$place])
    # Laboratories call a test "Na", beside "K" and "TSH", and a gene "Null". Clinicians write "nil" for none.
    said <- column$present | any(column$present) & column$text %in% c("Na", "Null", "nil", "Nil", "NIL")
    replace(column$text, !said, NA)[column$place]
  }, columns, pointed)
  list(
    data = structure(data, names = table$header, row.names = table$rows, class = "data.frame"), numbers = numbers,
    unsure = stats::setNames(lapply(pointed, attr, "unsure"), table$header), separator = table$separator
  )
}

# Long columns repeat themselves: each text is looked at once, and "place" says where it stands.
present_cells <- function(cells) {
  values <- unique(cells)
  # Excel's thousands button writes 0 as " -   ".
  text <- replace(tv_trim(values), grepl("^ ([A-Z]*\\p{Sc} ?)?- {2,}$", values, perl = TRUE), "0")
  present <- !tv_is_missing(text)
  list(text = text, present = present, number = tv_join_thousands(text[present]), place = match(cells, values))
}
