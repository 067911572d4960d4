source("support/run.R")

# How many rows without a code are of the person above, as merged cells leave them. The application's cohorts are tried with the same cases.
cases <- utils::read.delim("merged-cells.tsv", colClasses = "character", quote = "", encoding = "UTF-8")
for (i in seq_len(nrow(cases))) {
  data <- table_of_case(cases$table[i])
  found <- tv_with_merged(tv_as_text(data$registro), data[-1])$below
  if (found != cases$below[i]) stop(cases$what[i], ": expected ", cases$below[i], ", found ", found)
}

set.seed(4)
patients <- replace(as.character(sample(1000:9999, 40)), c(FALSE, TRUE), NA)
of <- function(values) rep(sample(values, 20, TRUE), each = 2)
# Nothing tells.
for (others in list(data.frame(peso = rnorm(40)), data.frame(tem_dor = c("sim", "não"), idade = of(40:70)))) {
  stopifnot(tv_with_merged(patients, others)[c("below", "unsure")] == c(0, 20))
}
table <- data.frame(registro = c(7, NA, NA, 3, NA, 5), peso = c(61, 72, 58, 66, 80, 59))
stopifnot(identical(tv_with_people(table, "registro")$registro, table$registro), grepl("^3 linhas sem código em “registro” contaram cada uma como uma pessoa", tv_warnings()))

# What hardly changes in people was merged with their codes, but not what was measured once.
table <- data.frame(registro = patients, visita = 1:2, grupo = replace(of(c("a", "b")), c(FALSE, TRUE), NA), qi = c(100, NA))
filled <- tv_with_people(table, "registro")
stopifnot(!anyNA(filled$registro), filled$grupo == rep(table$grupo[c(TRUE, FALSE)], each = 2), is.na(filled$qi) == c(FALSE, TRUE))

# Where controls have a mark for the record's number, each is somebody.
for (mark in c("-", "s/n", "99999")) {
  path <- tempfile(fileext = ".csv")
  utils::write.csv(data.frame(registro = c(231:242, rep(mark, 12)), grupo = rep(c("caso", "controle"), each = 12), peso = rnorm(24)), path, row.names = FALSE)
  stopifnot(tv_people(tv_read_measures(path)) == 1:24)
}
