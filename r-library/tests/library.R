source("../lib/trevalion.R", encoding = "UTF-8")

# A script may choose a locale without accents before it first asks for modules that have them in their code.
Sys.setlocale("LC_ALL", "C")
path <- tempfile(fileext = ".csv")
writeLines(c("id;x", "A;1,5", "B;2,5"), path)
stopifnot(tv_read_measures(path)$x == c(1.5, 2.5), Sys.getlocale("LC_CTYPE") == "C")
