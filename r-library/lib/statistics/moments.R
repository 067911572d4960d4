# When people were seen, from what tables and folders call it. The application's cohorts read it alike: main/cohorts/moments.ts.

# Labels as a factor whose levels stand in their order, with the attribute "by" that says where it comes from: "data" (day first, unless
# only the month can be), "duração" ("3 meses" before "1 ano"), "significado" ("pré" before "pós"), "número" (T2 before T10) or "tabela",
# the order of the rows, where a baseline comes first all the same.
tv_ordered_moments <- function(label) {
  label <- tv_one_moment(label)
  levels <- unique(label)
  found <- order_in_time(levels)
  structure(factor(label, levels[order(found$place)]), by = found$by)
}

# The labels' places in time, from 1 on; NULL where nothing tells them all apart.
tv_places_in_time <- function(labels) {
  label <- tv_one_moment(labels)
  levels <- unique(label)
  found <- order_in_time(levels)
  if (found$by != "tabela") rank(found$place)[match(label, levels)]
}

# By their dates, else by their times, then their words, then their numbers. A label that says nothing comes after the entry.
order_in_time <- function(labels) {
  date <- tv_dates(labels)
  if (length(labels) && !anyNA(date)) return(list(by = "data", place = date))
  moment <- tv_read_moments(labels)
  is_word <- is.na(moment$span) & !is.na(moment$phase)
  is_bare <- is.na(moment$span) & is.na(moment$phase)
  is_timed <- any(moment$span != 0, na.rm = TRUE)
  is_unclear <- anyNA(moment$number[is_bare]) && (sum(is_bare) > 1 || any(moment$phase[is_word] > tv_entry)) ||
    is_timed && (any(moment$phase[is_word] %in% ANYWHERE) || sum(is_bare) > 1)
  or <- function(values, other) ifelse(is.na(values), other, values)
  time <- or(moment$span, 0)
  word <- or(moment$phase, tv_entry + 0.5)
  number <- or(moment$number, 0)
  # "Sessão 1 pós" comes before "sessão 2 pré", but "pré 2" before "pós 1".
  is_numbered <- !any(is_bare) && all(grepl("\\d.*\\p{L}", labels, perl = TRUE))
  keys <- if (is_numbered) data.frame(time, number, word) else data.frame(time, word, number)
  if (is_unclear || anyDuplicated(keys)) return(list(by = "tabela", place = ifelse(moment$phase %in% 1:tv_entry, 0, seq_along(labels))))
  by <- if (is_timed) "duração" else if (is_numbered || anyDuplicated(word)) "número" else "significado"
  list(by = by, place = order(do.call(order, unname(keys))))
}

# Moments as each is first written: "Basal" and "basal" are one, and so are "12 meses", "12 m" and "1 ano".
tv_one_moment <- function(label) {
  levels <- unique(label)
  found <- spans_in(plain(levels))
  words <- tv_without_accents(found$rest)
  key <- ifelse(is.na(found$span), words, paste(gsub("[^\\p{L}\\p{N}#]+", " ", words, perl = TRUE), signif(found$span, 6)))
  levels[match(key, key)][match(label, levels)]
}

# Whether each of these labels says when something was: "pré", "6 meses", "12/03/2024".
tv_names_moments <- function(labels) {
  all_do <- function(labels) {
    if (!anyNA(tv_dates(labels))) return(TRUE)
    moment <- tv_read_moments(labels)
    !any(is.na(moment$span) & is.na(moment$phase))
  }
  # Thousands of people's codes show with the first few that they don't.
  (length(labels) <= 5 || all_do(labels[1:5])) && all_do(labels)
}

# Words by which texts tell of a moment, which the application's cohorts know, too: before, during and after whatever was done to
# people, in their order, what counts visits, units of time and months.
tv_moment_words <- utils::read.delim(file.path(Sys.getenv("TV_LIB_DIR"), "data", "moment-words.tsv"), quote = "", encoding = "UTF-8")

tv_entry <- 2
tv_follow_up <- 7
# "Durante", "final" and "retorno" may be before or after "3 meses".
ANYWHERE <- c(3, 5, tv_follow_up)

# What labels tell of the moments that they stand for, each NA where one tells nothing: the same "date" for "28/04/2024" and
# "ses-20240428"; "span" in days for "6 meses" and "M06", below 0 before something; "phase" for "pré" and "antes"; and "number" for what
# else they count: 2 in "V2", "segunda" and "V2 - 12 meses".
tv_read_moments <- function(labels) {
  text <- plain(labels)
  phase <- rep(NA, length(text))
  for (i in which(tv_moment_words$kind == "phase")) phase[grepl(paste0("(?<!\\p{L})(", tv_moment_words$pattern[i], ")"), text, perl = TRUE)] <- tv_moment_words$value[i]
  found <- spans_in(text)
  list(date = tv_dates(labels), span = found$span, phase = phase, number = numbers_in(found$rest))
}

# A registry's "baseline_arm_1" and "baseline_arm_2" are one moment, and its "pr_arm_1" is "pré", without the accent.
plain <- function(labels) {
  text <- gsub("_", " ", trimws(tolower(labels)), fixed = TRUE)
  text <- sub("^ps(?= arm \\d)", "pós", sub("^pr(?= arm \\d)", "pré", text, perl = TRUE), perl = TRUE)
  sub(" arm \\d+$", "", text)
}

UNITS <- tv_moment_words[tv_moment_words$kind == "seconds", ]
UNIT <- paste0("(", paste(UNITS$pattern, collapse = "|"), ")")
NUMBER <- "((?<![^ (])[-\u2212])?\\d+([.,]\\d+)?"
# "2a semana" and "3-month", but "V2-M12" and "visita 2 - dia 14" have the unit before its number.
TO_UNIT <- "((st|nd|rd|th|er|[oaªº°]) +)?\\s*(-\\s*(?!\\p{L}+\\s*\\d))?"
BEHIND <- paste0(NUMBER, TO_UNIT, UNIT, "(?!\\p{L})")
IN_FRONT <- paste0("(?<!\\p{L})", UNIT, "\\s*", NUMBER, "(?![\\d.,])")

# "1 ano e 6 meses", "2a semana" and "Mês 18" in days as "span", NA for none, and as "rest" the texts with "#" for them.
spans_in <- function(text) {
  span <- rep(NA_real_, length(text))
  for (form in c(BEHIND, IN_FRONT)) {
    at <- which(is.na(span) & grepl(form, text, perl = TRUE))
    if (length(at) == 0) next
    span[at] <- vapply(regmatches(text[at], gregexpr(form, text[at], perl = TRUE)), function(found) sum(days_of(found)), 0)
    text[at] <- gsub(form, "#", text[at], perl = TRUE)
    if (form == BEHIND) span <- ifelse(grepl("# (antes|before|prior|pr[eé])(?!\\p{L})", text, perl = TRUE), -span, span)
  }
  list(span = span, rest = text)
}

# Of "6 meses" and "mês -6".
days_of <- function(found) {
  number <- sub("^.*?([-\u2212]?\\d+([.,]\\d+)?).*$", "\\1", found, perl = TRUE)
  number <- as.numeric(chartr("\u2212,", "-.", number))
  unit <- sub("^.*?(\\p{L}+)\\P{L}*$", "\\1", found, perl = TRUE)
  is_unit <- vapply(UNITS$pattern, function(words) grepl(paste0("^(", words, ")$"), unit, perl = TRUE), logical(length(unit)))
  number * UNITS$value[max.col(matrix(is_unit, length(unit)), "first")] / 86400
}

# The first one, or what "segunda" counts, "b" among letters and "III" among numerals.
numbers_in <- function(text) {
  last <- sub("^.*?(\\p{L}*)[^\\p{L}#]*$", "\\1", text, perl = TRUE)
  number <- ifelse(last %in% ROMAN, match(last, ROMAN), match(last, letters[1:4]))
  for (i in which(tv_moment_words$kind == "ordinal")) {
    number[grepl(paste0("(?<!\\p{L})(", tv_moment_words$pattern[i], ")(?!\\p{L})"), text, perl = TRUE)] <- tv_moment_words$value[i]
  }
  form <- "^(-(?=\\d))?\\D*(\\d+([.,]\\d+)?)(?![\\d/]|[.,]\\d).*$"
  digits <- ifelse(grepl(form, text, perl = TRUE), sub(form, "\\1\\2", text, perl = TRUE), NA)
  ifelse(grepl("\\d", text), as.numeric(sub(",", ".", digits, fixed = TRUE)), number)
}

ROMAN <- c("i", "ii", "iii", "iv", "v", "vi")
MONTHS <- tv_moment_words$pattern[tv_moment_words$kind == "month"]

# Numbers that grow with the dates, also of "ses-20240428"; NA for all where a label is none.
tv_dates <- function(labels) {
  none <- rep(NA_real_, length(labels))
  # Thousands of other texts show with the first few.
  if (!all(grepl("[0-9]", utils::head(labels, 5))) || length(labels) > 5 && anyNA(tv_dates(labels[1:5]))) return(none)
  text <- sub("[t ]+\\d+:\\d\\d.*$", "", plain(labels))
  text <- sub("^(?:.*\\D)?((?:19|20)\\d\\d)(\\d\\d)(\\d\\d)$", "\\1-\\2-\\3", text, perl = TRUE)
  for (i in 1:12) text <- sub(paste0("(?<!\\p{L})(", MONTHS[i], ")\\p{L}*"), paste0("m", i), text, perl = TRUE)
  text <- gsub("( del? |[-/., ])+", "-", text)
  # A month without a day is its first, and "Mar 5, 2024" begins with the month.
  text <- sub("^m(\\d+)-(\\d+)-(\\d{4})$", "\\2-\\1-\\3", sub("^(m(?=\\d+-\\d\\d$)|m?(?=\\d+-\\d{4}$))", "1-", text, perl = TRUE))
  text <- sub("-m", "-", sub("^(\\d{4}-m?\\d+)$", "\\1-1", text))
  forms <- c("^\\d{4}-\\d\\d?-\\d\\d?$" = "%Y-%m-%d", "^\\d\\d?-\\d\\d?-\\d{4}$" = "%d-%m-%Y", "^\\d\\d?-\\d\\d?-\\d\\d$" = "%d-%m-%y")
  form <- forms[vapply(names(forms), function(form) all(grepl(form, text)), NA)][1]
  # The day comes first in "04/05/2024", unless somewhere only the month can.
  for (order in c(form, sub("%d-%m", "%m-%d", form, fixed = TRUE))) {
    date <- as.numeric(as.Date(text, order))
    if (!anyNA(date)) return(date)
  }
  none
}
