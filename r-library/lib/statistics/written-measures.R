# What the cells of a measure say where people, programs and registers wrote more than bare numbers. A cell is a number, perhaps with a unit;
# a limit such as "<0,01"; a gap; or another text. Nine in ten make a column of numbers, gaps and limits aside.

# For texts of a column: "numeric" says whether it is one of numbers. "number" are the texts of the numbers without their unit (NA elsewhere),
# "nothing" marks the gaps, "other" the limits and texts.
tv_said <- function(cells, heading = "") {
  # Web pages write blanks of their own.
  cells <- gsub("\\h+", " ", cells, perl = TRUE)
  values <- unique(cells[!is.na(cells)])
  # Some tables hold dozens of dates, which take long to look at.
  if (all(grepl("^[0-9]+([-/])[0-9]+\\1[0-9]+$", values))) {
    return(list(numeric = FALSE, number = rep(NA_character_, length(cells)), nothing = logical(length(cells)), other = !is.na(cells)))
  }
  place <- match(cells, values)
  rows <- tabulate(place, length(values))

  kind <- rep("text", length(values))
  rows_of <- function(some) sum(rows[kind == some])
  measure <- with_unit(values)
  kind[has_usual_unit(measure, rows, heading)] <- "number"
  kind[is_limit(values)] <- "limit"
  number <- kind == "number"
  if (are_labels(measure[number, ], rows[number], any(kind == "limit")) || are_choices(values)) kind[number] <- "text"
  gap <- if (rows_of("number") > sum(rows) / 2) tv_is_gap_among_numbers(values) else tv_is_gap_among_texts(values, rows, heading)
  kind[gap & kind != "number"] <- "gap"

  # "007" is a code, and so is "05.650.635".
  numeric <- rows_of("number") > 0 && rows_of("number") >= 9 * rows_of("text") && !any(grepl("^0[0-9][0-9.,]*$", values))
  list(
    numeric = numeric, number = replace(measure$number, kind != "number", NA)[place], nothing = place %in% which(kind == "gap"),
    other = place %in% which(kind %in% c("limit", "text"))
  )
}

# "< 0,5", "<LOD", "89+", "inferior a 5", "indetectável" and "undetermined".
is_limit <- function(values) {
  text <- tv_without_accents(values)
  grepl(paste0("[<>\u2264\u2265]|^[0-9.,]+ ?[+]$|detect|determin|^", tv_any_of(BEYOND), " .*[0-9]"), text, perl = TRUE)
}

BEYOND <- "abaixo acima below above under over inferior superior menor maior mayor less more"

# The numbers of values such as "57,1 kg", "R$ 1.200" and "24/30", and their units; NA where a value is none.
with_unit <- function(values) {
  # Word processors have a minus of their own.
  plain <- tv_join_thousands(sub("^[\u2212\u2013](?=.)", "-", values, perl = TRUE))
  # Laboratories mark what is high and low: "5,3*", "1,8 (H)" and, where most cells have no unit, "129 L".
  high_or_low <- if (mean(grepl("[0-9]$", plain)) > 0.5) " ?\\([HL]\\)$| [HL]$" else " ?\\([HL]\\)$"
  plain <- trimws(sub(high_or_low, "", plain), whitespace = "[ *\u2020\u2021\u2190-\u21ff\u25b2-\u25bf]")
  parts <- "^(?:[A-Z]{0,3}\\p{Sc} ?)?([+-]?[0-9.,]*[0-9](?:[eE][+-]?[0-9]+)?) ?(\\D.*)?$"
  plain[!grepl(parts, plain, perl = TRUE)] <- NA
  number <- sub(parts, "\\1", plain, perl = TRUE)
  unit <- tv_without_accents(sub(parts, "\\2", plain, perl = TRUE))
  # "07 anos" are 7, though "07" is a code.
  number <- ifelse(unit == "", number, sub("^0+(?=[0-9])", "", number, perl = TRUE))
  # Money has no three decimals: "R$ 3.097" are three thousand.
  if (any(grepl("\\p{Sc}", values, perl = TRUE))) number <- gsub("(?<!^0)[.,](?=[0-9]{3}([.,]|$))", "", number, perl = TRUE)
  number[!tv_is_some_number(number) | !is_unit(unit)] <- NA
  # "ano" and "anos" are one, and so are "mg/dL" and "mg / dL".
  unit <- sub("(?<=\\w{2})s$|[.]$", "", gsub(" ", "", unit, fixed = TRUE), perl = TRUE)
  data.frame(number, unit = replace(unit, is.na(number), NA))
}

# A unit begins with a letter or a sign, and neither a second number nor "e meio" follows. "24/30" are points of thirty.
is_unit <- function(text) {
  begins <- grepl("^($|/?[\\p{L}\\p{Sc}%\u00b0]|/[1-9][0-9]+$)", text, perl = TRUE)
  # Numbers of a unit's own: "kg/m2", "x 10^3/µL", "mL/min/1,73 m²".
  text <- gsub("(?<=m)[23]\\b|^x ?10[^ /]*|1[.,]73|^/[0-9]+$", "", text, perl = TRUE)
  goes_on <- grepl("[0-9]|(^| )(e|y|and|o|ou|or) ", text)
  begins & !goes_on & !grepl(paste0("^", tv_any_of(NO_UNITS), "$|^[\u00aa\u00ba](?!c)"), text, perl = TRUE)
}

# "1k" and "2 mil" are thousands, "7O" is a slip, and "02/jan" is what spreadsheets make of 2.1.
NO_UNITS <- paste(
  "k mil o /jan* /ene /gen /fev* /feb /mar* /mrz /abr /apr /avr* /mai /may /mag /jun /juin /giu /jul /juil* /lug /ago /aug /aou* /set /sep* /out /oct*",
  "/okt /ott /nov* /dez /dec* /dic"
)

# Whether numbers have no unit or the usual one: that of most or, where most have none, the one that the heading has in brackets. One that begins
# alike will do, as "a" for "anos", where the number lies near the others.
has_usual_unit <- function(measure, rows, heading) {
  unit <- measure$unit
  is <- !is.na(unit)
  if (all(unit[is] == "")) return(is)
  count <- tapply(rows, unit, sum)
  usual <- names(count)[which.max(count)]
  near <- are_near(measure$number, measure$number[unit %in% usual])
  if (usual == "") {
    near <- near & may_go_unsaid(unit, heading)
    usual <- gsub(" ", "", sub("^.*[(\\[](\\D+)[])].*$|.*", "\\1", tv_without_accents(heading)), fixed = TRUE)
  }
  is & (unit %in% c("", usual) | near & (startsWith(unit, usual) | startsWith(usual, unit)))
}

# Which units bare numbers below a heading may have: any but "/2", but months and weeks only where it names them. "5 m" of age are months.
may_go_unsaid <- function(unit, heading) {
  key <- tv_column_key(heading)
  is_time <- grepl(MONTHS, unit) | unit == "m" & grepl("idade|edad|age", key)
  !grepl("^/[0-9]", unit) & (!is_time | grepl(MONTHS, key))
}

MONTHS <- "(^|_)(mes|mon|sem|wee)"

# Whether numbers may be of the same kind as others: "1,72" is not beside 150 to 190.
are_near <- function(numbers, others) {
  size <- function(texts) abs(as.numeric(sub(",", ".", gsub("[.,](?=[0-9]{3}(\\D|$))", "", texts, perl = TRUE), fixed = TRUE)))
  size(numbers) >= min(size(others)) / 3 & size(numbers) <= max(size(others)) * 3
}

# Whether a few numbers are labels. Up to four are where each has a unit, as "1.5T" and "3T". Up to six are beside a limit, as the strength of a
# muscle from 0 to 5 with "4+", and where some have letters, as "2F", "4A" and "4B". A letter that most have is a unit, as in "7h".
are_labels <- function(measure, rows, limits) {
  kinds <- length(unique(measure$number))
  letter <- grepl("^[a-fi-z][0-9]?$", measure$unit)
  letters <- any(letter) && max(tapply(rows[letter], measure$unit[letter], sum)) <= sum(rows) / 2
  kinds <= 6 && (limits || letters) || kinds <= 4 && all(measure$unit != "")
}

# "2,5,1" alone is a slip, but beside "2,5" it lists choices.
are_choices <- function(values) any(grepl("^[0-9],[0-9]$", values)) && tv_holds_lists(values)
