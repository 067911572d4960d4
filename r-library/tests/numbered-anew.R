source("support/run.R")

# The column that names people together with their numbers, "-" for none. The application's cohorts are tried with the same cases.
cases <- utils::read.delim("numbered-anew.tsv", colClasses = "character", quote = "", encoding = "UTF-8")
for (i in seq_len(nrow(cases))) {
  data <- table_of_case(cases$table[i])
  found <- c(unlist(tv_numbered_anew(tv_person_keys(data$id), data[-1])), "-")[1]
  if (found != cases$place[i]) stop(cases$what[i], ": expected ", cases$place[i], ", found ", found)
}
