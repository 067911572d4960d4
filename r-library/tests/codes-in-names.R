source("../lib/trevalion.R", encoding = "UTF-8")

# The application is held to the same table.
cases <- utils::read.delim("codes-in-names.tsv", quote = "")
found <- tv_name_others(cases$one, cases$other)
wrong <- found != (cases$names == "another")
if (any(wrong)) stop(paste(cases$one, cases$other)[wrong][1])
