# The review in the window is held to the same table.

source("../lib/trevalion.R", encoding = "UTF-8")

cases <- utils::read.delim("identifying-names.tsv", quote = "", encoding = "UTF-8", na.strings = NULL)
stopifnot(
  identical(tv_column_key(cases$name), cases$key),
  identical(tv_identifying(cases$name), cases$identifying == "yes")
)
