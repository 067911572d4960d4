source("../lib/trevalion.R", encoding = "UTF-8")

# Labels in their order, after where it comes from: in that of the table where nothing tells it. The application's cohorts put visits in
# order by the same cases.
cases <- utils::read.delim("moments.tsv", colClasses = "character", quote = "", encoding = "UTF-8")
for (i in seq_len(nrow(cases))) {
  labels <- strsplit(cases$moments[i], "|", fixed = TRUE)[[1]]
  is_told <- cases$by[i] != "tabela"
  found <- tv_ordered_moments(if (is_told) rev(labels) else labels)
  found <- c(attr(found, "by"), levels(found))
  if (!identical(found, c(cases$by[i], labels))) stop("found ", toString(found), "\nexpected ", toString(cases[i, ]))
  stopifnot(identical(tv_places_in_time(rev(labels)), if (is_told) rev(seq_along(labels) + 0)))
}

# One moment in several spellings.
found <- tv_ordered_moments(c("Basal", "basal", "12 meses", "12 m", "1 ano", "6 meses", "6 meses após 2 doses", "6 meses após 3 doses"))
stopifnot(levels(found) == c("Basal", "6 meses", "6 meses após 2 doses", "6 meses após 3 doses", "12 meses"))
