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

table_of <- function(text) {
  path <- tempfile("tabela-", fileext = ".csv")
  writeBin(if (is.raw(text)) text else charToRaw(enc2utf8(text)), path)
  tv_read_table(path)
}

# Of columns that are called alike the first counts: a card would take it for the others too.
twice <- table_of("a;b;a\n1;2;3\n")
stopifnot(identical(names(twice), c("a", "b")), twice$a == 1, grepl("mais de uma", tv_warnings()))

refusal <- function(text) tryCatch(table_of(text), error = conditionMessage)
stopifnot(
  grepl("vazia", refusal(" \n\n")), grepl("cabe\u00e7alho", refusal('""')),
  grepl("CSV ou TSV", refusal(as.raw(c(65, 0, 66))))
)
