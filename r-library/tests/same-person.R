source("../lib/trevalion.R", encoding = "UTF-8")

# The application judges by the same cases whether two files are of one person.
card <- new.env()
lines <- parse("../scripts/desidentificar-dicom.R", encoding = "UTF-8", keep.source = FALSE)
for (line in as.list(lines)) if (identical(line[[1]], as.name("<-"))) eval(line, card)

cases <- utils::read.delim("same-person.tsv", colClasses = "character", quote = "", encoding = "UTF-8", na.strings = NULL)
found <- vapply(seq_len(nrow(cases)), function(i) {
  case <- cases[i, ]
  card$is_same_person(list(name = case$name, number = case$number), list(name = case$other_name, number = case$other_number))
}, NA)
wrong <- found != (cases$same == "yes")
if (any(wrong)) stop("judges wrongly: ", paste(cases$name[wrong], cases$other_name[wrong], sep = " / ", collapse = "; "))
