source("../lib/trevalion.R", encoding = "UTF-8")

# The application judges by the same cases whose the files are.
cases <- utils::read.delim("same-person.tsv", colClasses = "character", quote = "", encoding = "UTF-8", na.strings = NULL)
for (files in split(cases, cases$folder)) {
  people <- Map(tv_dicom_person, files$name, files$number, files$birth, files$sex)
  for (first in seq_along(people)) {
    order <- c(first, seq_along(people)[-first])
    expected <- files$person == files$person[first] & files$person != "?"
    expected[first] <- TRUE
    wrong <- tv_same_as_first(people[order]) != expected[order]
    if (any(wrong)) stop(files$folder[1], ": ", files$name[first], " and ", files$name[order][wrong][1], call. = FALSE)
  }
}
