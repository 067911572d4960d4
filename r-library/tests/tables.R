source("../lib/trevalion.R", encoding = "UTF-8")

# The application's table view reads the same files to the same cells: people choose columns there by name.
for (case in tv_read_json("tables/cases.json")) {
  data <- tv_read_table(file.path("tables", case$file))
  cells <- tv_from_json(tv_to_json(unname(data)))
  if (!identical(names(data), case$columns) || !identical(cells, case$rows)) {
    cat(case$file, "reads as\n")
    str(data)
    stop("unexpected cells")
  }
}

table_of <- function(text, ...) {
  path <- tempfile("tabela-", fileext = ".csv")
  writeBin(if (is.raw(text)) text else charToRaw(enc2utf8(text)), path)
  tv_read_table(path, ...)
}

# Of columns that are called alike the first counts: a card would take it for the others too.
twice <- table_of("a;b;a\n1;2;3\n")
stopifnot(identical(names(twice), c("a", "b")), twice$a == 1, any(grepl("mais de uma", tv_warnings())))

# Decimal commas without quotes between commas cut numbers, and are no names of rows.
cut <- table_of("id,data,peso\nP1,1.2.2020,70,5\nP2,3.2.2020,66,1\n")
stopifnot(identical(cut$id, c("P1", "P2")), any(grepl("saíram cortados", tv_warnings())))

# A few lists of choices tell no decimal mark of the columns beside them.
stopifnot(table_of("densidade\tareas\n2.345\t1\n2.340\t2,3\n2.261\t3\n2.402\t2\n")$densidade == c(2.345, 2.34, 2.261, 2.402))

# Many empty lines above a table stop nobody.
stopifnot(identical(names(table_of(paste0(strrep(";;\n", 25), "a;b;c\n1;2;3\n"))), c("a", "b", "c")))

refusal <- function(text) tryCatch(table_of(text), error = conditionMessage)
stopifnot(
  grepl("vazia", refusal(" \n\n")), grepl("cabe\u00e7alho", refusal('""')),
  grepl("CSV ou TSV", refusal(as.raw(c(65, 0, 66))))
)

# The interactive session also reads tables without headings, whatever parts their columns.
cases <- list(
  list("1,5\t2\n3\t4,5\n", list(c(1.5, 3), c(2, 4.5))), list("1,5 2,5\n3 4,5\n", list(c(1.5, 3), c(2.5, 4.5))),
  list("1,5;2\n3;4,5\n", list(c(1.5, 3), c(2, 4.5))), list("1, 2\n3, 4\n", list(c(1, 3), c(2, 4))),
  list("F 23\nM 31\nF 44\n", list(c("F", "M", "F"), c(23, 31, 44))), list("id\t2019\na\t5\n", list(id = "a", `2019` = 5)),
  list("peso altura\n57,5 1,7\n", list(peso = 57.5, altura = 1.7)),
  list(c(charToRaw("\ufeffnome\tx\nJos"), as.raw(c(0xe9, 9, 49))), list(nome = "José", x = 1))
)
for (case in cases) {
  data <- as.list(table_of(case[[1]], whole = TRUE))
  names <- if (is.null(names(case[[2]]))) paste0("coluna_", seq_along(case[[2]])) else names(case[[2]])
  if (!identical(data, stats::setNames(case[[2]], names))) {
    str(data)
    stop("unexpected table for ", encodeString(case[[1]]))
  }
}

# A laboratory may add longer words for what is missing.
is_missing <- tv_is_missing
environment(is_missing) <- list2env(list(MISSING = c("n/a", "não veio", "")), parent = environment(tv_is_missing))
stopifnot(is_missing(c("N/A", "Não veio", "")), !is_missing("veio"))

# Where nothing else tells whether "1.250" has thousands, people are asked, but not of "13.125" among scores.
path <- tempfile(fileext = ".txt")
writeLines(c("a\tb", "0\t0", "12\t1", "1.250\t13.125", "9\t27"), path)
stopifnot(identical(attr(tv_read_measures(path), "unsure"), c(a = "1.250")))
# Decimal commas in other columns make thousands of "1.250", but not of the score.
writeLines(c("a\tb\tc", "0\t0\t72,5", "12\t1\t65,3", "1.250\t13.125\t80,1", "9\t27\t59,4"), path)
measures <- tv_read_measures(path)
stopifnot(measures$a == c(0, 12, 1250, 9), measures$b == c(0, 1, 13.125, 27), identical(attr(measures, "unsure"), c(b = "13.125")))
