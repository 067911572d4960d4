# What the cells of a measure say where people, programs and registers wrote more than numbers: a number, perhaps with a unit, that there is no
# value, or something else.

# For texts of a column: "numeric" says whether it is one of numbers, which nine in ten cells have to be, gaps and limits such as "<1"
# aside. "number" are the texts of the numbers without their unit (NA elsewhere), "nothing" marks the cells that say there is no value,
# "other" those that hold something else, as limits do.
tv_said <- function(cells, heading = "") {
  # Web pages write blanks of their own.
  cells <- gsub("\\h+", " ", cells, perl = TRUE)
  values <- unique(cells[!is.na(cells)])
  # Some tables hold dozens of dates, which take long to look at.
  if (all(grepl("^[0-9]+([-/])[0-9]+\\1[0-9]+$", values))) {
    return(list(numeric = FALSE, number = rep(NA_character_, length(cells)), nothing = logical(length(cells)), other = !is.na(cells)))
  }
  place <- match(cells, values)
  count <- tabulate(place, length(values))
  number <- without_unit(values, count, heading)
  limit <- grepl(LIMIT, tv_without_accents(values), perl = TRUE)
  number[limit] <- NA
  is <- !is.na(number)
  nothing <- !is & says_nothing(values, count, sum(count[is]) > sum(count) / 2)
  most <- sum(count[is]) >= 0.9 * sum(count[!nothing & !limit])
  # "007" is a code. A few kinds are classes, as "3+" is beside 0, 1 and 2, or "1.5T" beside "3T".
  kinds <- length(unique(number[is]))
  classes <- kinds < 2 || kinds <= 5 && (any(limit) || all(values[is] != number[is]))
  numeric <- most && !classes && !any(grepl("^0[0-9]", number))
  list(numeric = numeric, number = number[place], nothing = place %in% which(nothing), other = place %in% which(!is & !nothing))
}

# "< 0,5", "<LOD", "89+", "inferior a 5", "indetectável" and "undetermined".
LIMIT <- paste0(
  "[<>\u2264\u2265]|^[0-9.,]+ ?(\\+|(ou|o|or) (mais|mas|more))$|detect|determin|",
  "^(abaixo|acima|below|above|(inf|sup)erior|menor|mayor|maior|less|more|under|over) .*[0-9]"
)

# Numbers without their unit, and without a currency before them: "57,1 kg", "11 anos", "R$ 1.200". One with another unit than most is no such
# number, but where most have none it counts if it lies near them.
without_unit <- function(values, count, heading) {
  # Word processors have a minus of their own. Laboratories mark what is high and low: "5,3*", "1,8 (H)".
  plain <- tv_join_thousands(sub("^[\u2212\u2013](?=.)", "-", values, perl = TRUE))
  plain <- sub("^0+(?=[0-9]+ ?\\p{L}{2})| ?\\([HL]\\)$| [HL]$", "", plain, perl = TRUE)
  plain <- trimws(plain, whitespace = "[ *\u2020\u2021\u2190-\u21ff\u25b2-\u25bf]")
  plain[!grepl(WITH_UNIT, plain, perl = TRUE)] <- NA
  number <- sub(WITH_UNIT, "\\1", plain, perl = TRUE)
  # "ano" and "anos" are one, and so are "mg/dL" and "mg / dL".
  unit <- sub("(?<=\\w{2})s$|\\.$", "", tv_without_accents(gsub(" ", "", sub(WITH_UNIT, "\\2", plain, perl = TRUE))), perl = TRUE)
  # Money has no three decimals: "R$ 3.097" are three thousand.
  if (any(grepl("\\p{Sc}", values, perl = TRUE))) number <- gsub("(?<!^0)[.,](?=[0-9]{3}([.,]|$))", "", number, perl = TRUE)
  if (all(unit %in% c("", NA))) return(number)
  rows <- tapply(count, factor(unit), sum)
  usual <- names(rows)[which.max(rows)]
  if (are_labels(values[!is.na(unit)]) && max(rows[names(rows) != ""]) <= sum(rows) / 2) return(replace(number, TRUE, NA))
  # Beside 24, "6 months" are no 6 unless the heading says months, and "1/2" is no 1.
  key <- tv_column_key(heading)
  months <- usual == "" & (grepl(MONTHS, unit) & !grepl(MONTHS, key) | unit == "m" & grepl("idade|edad|age", key))
  # "a" is short for "anos".
  alike <- (startsWith(unit, usual) | startsWith(usual, unit)) & !months & !grepl("^/[0-9]", unit)
  replace(number, !unit %in% c("", usual) & !(alike & are_near(number, number[unit %in% usual])), NA)
}

MONTHS <- "(^|_)(mes|mon|sem|wee)"

# Few small numbers, some of them with a letter behind: 2 and 2F, 4A and 4B. "7h" are hours.
are_labels <- function(values) length(values) <= 12 && all(grepl("^[0-9]{1,3}( ?(?![hHoO])\\p{L}[0-9]?)?$", values, perl = TRUE))

# Whether numbers may be of the same kind as others: "1,72" is not beside 150 to 190.
are_near <- function(numbers, others) {
  size <- function(texts) abs(as.numeric(sub(",", ".", gsub("[.,](?=[0-9]{3}(\\D|$))", "", texts, perl = TRUE), fixed = TRUE)))
  size(numbers) >= min(size(others)) / 3 & size(numbers) <= max(size(others)) * 3
}

# Laboratories count by "x10³/µL", and filter "mL/min/1,73 m²". "24/30" are 24 points. But "2 anos e meio" are more than two, "02/jan" is what
# spreadsheets make of 2.1, and "1k" is a thousand.
WITH_UNIT <- paste0(
  "^(?:[A-Z]{0,3}\\p{Sc} ?)?([+-]?(?:[0-9]{1,3}(?:[.,][0-9]{3})+(?:[.,][0-9]+)?|[0-9]*[.,]?[0-9]+)(?:[eE][+-]?[0-9]+)?) ?(|/[1-9][0-9]+|",
  "(?!.* (?:e|y|and) |[OoKk]$|[\u00aa\u00ba](?!C)|/(?:jan|fev|feb|mar|abr|apr|ma[iy]|ju[nl]|ago|aug|set|sep|out|oct|nov|de[zc])$)",
  "(?:x ?10\\S*|/?[\\p{L}\\p{Sc}%\u00b0])(?:(?! [0-9]).)*)$"
)

# Marks without a word, what spreadsheets write where they failed ("#N/D"), and texts that nobody knew, answered or wrote down what is asked.
# That something wasn't done is a result, though no number.
says_nothing <- function(values, count, among_numbers) {
  # "9 - Ignorado" and "[not stated]" say the same as the words, but only spreadsheets write "(blank)" and "(vazio)".
  text <- gsub("^[0-9]+ ?[=:.)-]+ ?(?=\\p{L})|^[(<[](?!blank|vaz|na>)|(?<!blank|vazio|<na)[)>\\]]$", "", tv_without_accents(values), perl = TRUE)
  many <- !among_numbers & count >= 0.2 * sum(count)
  # "-" is a result where "+" is another.
  mark <- !grepl("[[:alnum:]+<>=%]", text) & !any(grepl("^[^[:alnum:]]*\\+[^[:alnum:]]*$", text))
  # "ND" may also be a group's name, or a state's. "I" and "U" are unknown beside M and F, or yes and no.
  short <- grepl("^n\\.?[adi]\\.?$", text) & !many & !(all(grepl("^[a-z]{2}$", text)) & length(text) > 5)
  short <- short | text %in% c("i", "u") & paste(sort(setdiff(text, c("i", "u"))), collapse = "") %in% c("fm", "ns", "ny")
  undone <- among_numbers & grepl(paste0("^", DENIED, DONE, "|", ABSENT), text, perl = TRUE)
  mark | short | undone | grepl(NOTHING, text) | denies(text, many)
}

NOTHING <- paste0(
  "^(#.*|[ns]/[acdinr]|ns/n[cr]|<na>|\\((blank|vazio)\\)|ign\\.?|ignorad[oa]|missing|unk|(em|en) (branco|blanco)|",
  "dados? (perdid|ausent|falt).*)$"
)
ABSENT <- "^(recus|refus|declin|ausente|absent|falt|vazi|vaci)|^(dk|n\\.?[a-z]\\.?|s/[a-z])$"

# Whether texts deny that something is known, answered or written down. Who doesn't respond to a treatment is a group, and so are those without
# known allergies: then many say so, or others say the contrary.
denies <- function(text, many) {
  found <- grepl(paste0("^", DENIED, "(?:", TOLD, "[a-z]*(?: |/|$)(?:not? |nao )?)+$"), text, perl = TRUE)
  word <- sub(paste0("^(?=n|s[ei])", DENIED, "(", TOLD, ").*|.*"), "\\1", text, perl = TRUE)
  word <- sub("respo|answer", "respo|answer|complet|parcia|partial", word)
  contrary <- vapply(word, function(word) nchar(word) > 3 && any(grepl(word, text[!found])), NA)
  found & !contrary & !(many & grepl("respo|conhec|conoc", word))
}

DENIED <- paste0(
  "(?:(?:dado|dato|data|informa)[a-z]* )?(?:nao|not?|n|s/|sem|sin|un|des|(?:do|did|does)(?: not|n.?t)|(?:pref|recus|refus|declin)[a-z]*) ?",
  "(?:(?:se|to|foi|nao|no|not) )*"
)
TOLD <- paste0(
  "(?:sa[bpy]|soub|sei?$|know|con(?:he|o)c|inform|respo|answer|contest|regist|record|report|declar|stat|e?specif|preench|dad[oa]|dat[oa]|",
  "di[zc]|decir|disp|avail|const|disclos|sure|refus)"
)
DONE <- "(?:fez|feit|hecho|done|realiz|colet|colh|collect|med|meas|test|apli|appli|aval|eval|assess|afer)"

# Columns that say whose a row is, from where, or which visit: what looks like a code in them is one of theirs.
tv_row_columns <- function(data, person = tv_person_column(data)) {
  names <- names(data)
  unique(c(person, tv_visit_column(data), names[tv_names_site(names) | grepl("(^|_)ids?(_|$)", tv_column_key(names))]))
}
