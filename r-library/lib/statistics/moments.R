# The order of the moments at which people were seen, from what a table calls them.

# Labels as a factor whose levels stand in their order, with the attribute "by" that says where it comes from: "data" (day
# first, unless only the month can be), "duração" ("3 meses" before "1 ano"), "número" (T2 before T10), "significado" ("pré"
# before "pós") or "tabela", the order of the rows. A baseline comes first, but for what was before it.
tv_ordered_moments <- function(label) {
  label <- tv_one_moment(label)
  levels <- unique(label)
  text <- tolower(levels)
  span <- spans_of(text)
  phase <- phases_of(text)
  first <- is.na(span) & phase %in% 1:2
  # Of "sessão 1 pré" and "sessão 2 pré" the latter isn't before "sessão 1 pós".
  if (sum(first) > 1 && !anyNA(phase)) first[] <- FALSE
  if (any(span < 0, na.rm = TRUE)) {
    span[first] <- 0
    first[] <- FALSE
  }
  rest <- which(!first)
  found <- list(data = dates_of(text[rest]), duração = span[rest], número = numbers_of(text[rest]))
  found$significado <- meanings_of(text[rest], phase[rest], span[rest])
  by <- c(names(found)[!vapply(found, anyNA, NA)], "tabela")[1]
  if (by != "tabela") rest <- rest[order(found[[by]], phase[rest])]
  structure(factor(label, levels[c(which(first)[order(phase[first])], rest)]), by = by)
}

# Moments as each is first written: "Basal" and "basal" are one, and so are "12 meses", "12 m" and "1 ano".
tv_one_moment <- function(label) {
  levels <- unique(label)
  text <- trimws(tolower(levels))
  span <- spans_of(text)
  rest <- text
  for (unit in names(UNITS)) {
    rest <- gsub(paste0(NUMBER, "\\s*(", unit, ")(?!\\p{L})|(?<!\\p{L})(", unit, ")\\s*", NUMBER), "#", rest, perl = TRUE)
  }
  key <- ifelse(is.na(span), text, paste(gsub("[^\\p{L}\\p{N}#]+", " ", rest, perl = TRUE), signif(span, 6)))
  key <- tv_without_accents(key)
  levels[match(key, key)][match(label, levels)]
}

# Whether each of these labels says when something was: "pré", "6 meses", "12/03/2024".
tv_names_moments <- function(labels) {
  all_do <- function(text) !anyNA(phases_of(text)) || !anyNA(dates_of(text)) || !anyNA(spans_of(text))
  text <- tolower(labels)
  # Thousands of people's codes show with the first few that they don't.
  all_do(utils::head(text, 5)) && all_do(text)
}

# The column that tells at which visit each row was, by its name and values; NULL where none does.
tv_visit_column <- function(data) {
  named <- tv_called(names(data), VISITS)
  found <- vapply(seq_along(data), function(i) {
    if (!named[i] && !is.character(data[[i]])) return(FALSE)
    size <- tabulate(match(data[[i]], unique(data[[i]][!is.na(data[[i]])])))
    if (!length(size) %in% 2:20 || min(size) < 2) return(FALSE)
    labels <- unique(data[[i]][!is.na(data[[i]])])
    if (named[i]) return(attr(tv_ordered_moments(tv_as_text(labels)), "by") != "tabela")
    is.character(labels) && tv_names_moments(labels) && any(grepl("^(bl|basal|baseline|linha de base|l[ií]nea (de )?base)$", tolower(labels)))
  }, NA)
  if (any(found)) names(data)[found][1]
}

VISITS <- c(
  "visitas?", "visits?", "sessao", "sesion", "session", "ses", "consulta", "retorno", "momento", "moment", "time_?point", "onda", "wave",
  "event_?name", "viscode", "avaliacao", "evaluacion", "coleta", "follow_?up", "seguimento", "seguimiento"
)

# Words by which texts tell of a moment, which the application's cohorts know, too: before, during and after whatever was done to
# people, in their order, units of time and months. "Pré" and "pós" also stand before another word.
WORDS <- utils::read.delim(file.path(Sys.getenv("TV_LIB_DIR"), "data", "moment-words.tsv"), quote = "", encoding = "UTF-8")
PHASES <- paste0("(?<!\\p{L})(", WORDS$pattern[WORDS$kind == "phase"], ")")

# Which of these each text speaks of, the last one where it names several; NA where none.
phases_of <- function(text) {
  phase <- rep(NA, length(text))
  for (i in seq_along(PHASES)) phase[grepl(PHASES[i], text, perl = TRUE)] <- i
  phase
}

# A number that grows from "pré 1" over "pré 2" to "pós 1", or from "sessão 1 pré" over "sessão 1 pós" to "sessão 2 pré"; NA for all
# where a text doesn't say its place.
meanings_of <- function(text, phase, span) {
  number <- ifelse(grepl("\\d", text), first_number(text), 0)
  number <- ifelse(is.na(span), number, span)
  numbered <- all(is.na(span) & grepl("^[^\\d]*\\d.*\\p{L}", text, perl = TRUE))
  place <- if (numbered) 10 * number + phase else 1e6 * phase + number
  if (anyNA(place) || anyDuplicated(place)) rep(NA, length(text)) else place
}

# Their parts once blanks and marks are hyphens and months by name are m1 to m12. "dmy" may also be read as "mdy".
DATES <- c(
  `^(\\d{4})-m?(\\d+)-(\\d+)$` = "ymd", `^(\\d+)-m?(\\d+)-(\\d{4}|\\d\\d)$` = "dmy",
  `^m(\\d+)-(\\d+)-(\\d{4})$` = "mdy", `^(\\d{4})-m?(\\d+)$` = "ym", `^m?(\\d+)-(\\d{4})$` = "my", `^m(\\d+)-(\\d\\d)$` = "my"
)
MONTHS <- WORDS$pattern[WORDS$kind == "month"]

# A number that grows with the date; NA for all when one of them is none.
dates_of <- function(text) {
  text <- sub("[t ]+\\d+:\\d\\d.*$", "", text)
  for (i in 1:12) text <- sub(paste0("(?<!\\p{L})(", MONTHS[i], ")\\p{L}*"), paste0("m", i), text, perl = TRUE)
  text <- gsub("( del? |[-/., ])+", "-", text)
  for (form in names(DATES)) {
    if (length(text) == 0 || !all(grepl(form, text, perl = TRUE))) next
    order <- strsplit(DATES[[form]], "")[[1]]
    parts <- sapply(seq_along(order), function(i) as.numeric(sub(form, paste0("\\", i), text, perl = TRUE)))
    parts <- matrix(parts, length(text), dimnames = list(NULL, order))
    if (DATES[[form]] == "dmy" && any(parts[, "m"] > 12)) colnames(parts)[1:2] <- c("m", "d")
    day <- if ("d" %in% colnames(parts)) parts[, "d"] else 1
    if (any(parts[, "m"] > 12 | day > 31)) break
    year <- parts[, "y"]
    return(372 * (year + ifelse(year < 69, 2000, ifelse(year < 100, 1900, 0))) + 31 * parts[, "m"] + day)
  }
  rep(NA, length(text))
}

# In days. A bare "s" may be a second, a week or a session.
UNITS <- with(WORDS[WORDS$kind == "seconds", ], stats::setNames(value / 86400, pattern))
NUMBER <- "(\\d+(?:[.,]\\d+)?)"

# "1 ano e 6 meses", "2a semana" and "Mês 18" in days, and "-1 mês" or "1 mês antes" below 0. 0 needs no unit.
spans_of <- function(text) {
  text <- gsub("(?<=\\d)(st|nd|rd|th|er|[oaºª°]) +(?=sem|we|m[eê]s|mo|d[ií]a|da|a[nñ]o|y|h)", " ", text, perl = TRUE)
  sum_of <- function(pattern, own) {
    at <- regmatches(text, gregexpr(pattern, text, perl = TRUE))
    vapply(at, function(parts) sum(as.numeric(sub(",", ".", gsub("[^0-9.,]", "", parts)))), 0) * own
  }
  after <- before <- 0
  for (unit in names(UNITS)) {
    after <- after + sum_of(paste0(NUMBER, "\\s*(", unit, ")(?!\\p{L})"), UNITS[[unit]])
    before <- before + sum_of(paste0("(?<!\\p{L})(", unit, ")\\s*", NUMBER, "(?![\\d.,])"), UNITS[[unit]])
  }
  span <- ifelse(after > 0, after, before)
  earlier <- grepl("(^|[ (])[-\u2212]\\d|(?<!\\p{L})(antes|before|prior)(?!\\p{L})|\\d\\s*\\p{L}+ pr[eé](?!\\p{L})", text, perl = TRUE)
  ifelse(span > 0 | grepl("(?<![\\d.,])0(?![\\d.,])", text, perl = TRUE), ifelse(earlier, -span, span), NA)
}

# The number in which alone the labels differ.
numbers_of <- function(text) {
  same <- length(unique(sub(NUMBER, "#", text, perl = TRUE))) == 1
  if (same && all(grepl("\\d", text))) first_number(text) else rep(NA, length(text))
}

first_number <- function(text) {
  number <- ifelse(grepl("\\d", text), sub(paste0("^\\D*", NUMBER, ".*$"), "\\1", text, perl = TRUE), NA)
  as.numeric(sub(",", ".", number))
}

# --- One moment in other words ---

# What labels tell of the moments that they stand for, in several readings: numbers that are the same for "28/04/2024" and
# "ses-20240428", "6 meses" and "M06", "pré" and "antes", "v1_arm_1" and "ses-01". NA where a label tells nothing. A list, from the
# reading that can hardly be mistaken to the one that sees a number in anything.
tv_read_moments <- function(labels) {
  text <- gsub("_", " ", tolower(labels), fixed = TRUE)
  date <- dates_of(sub("^(?:.*\\D)?((?:19|20)\\d\\d)\\D?(\\d\\d)\\D?(\\d\\d)$", "\\1-\\2-\\3", text, perl = TRUE))
  phase <- phases_of(text)
  span <- spans_of(gsub("(?<=\\p{L}) (?=\\d)", "", text, perl = TRUE))
  span[grepl("(?<![\\p{L}\\d.,])m?0+(?![\\d.,])", text, perl = TRUE)] <- 0
  number <- ifelse(grepl("\\d[.,]\\d", text), NA, whole_number(text))
  baseline <- phase %in% 2
  list(
    date = date, span = ifelse(is.na(span) & baseline, 0, span), phase = 1000 * phase + ifelse(is.na(number), 0, number),
    number = ifelse(is.na(number) & baseline, 0, number)
  )
}

# The labels' places in time, from 1 on; NULL where no reading tells all of them apart.
tv_places_in_time <- function(labels) {
  for (values in tv_read_moments(labels)) if (!anyNA(values) && !anyDuplicated(values)) return(rank(values))
}

# The first one in each text, or the place of "b" among letters and of "III" among numerals.
whole_number <- function(text) {
  last <- sub("^.*?(\\p{L}*)\\W*$", "\\1", text, perl = TRUE)
  word <- ifelse(last %in% ROMAN, match(last, ROMAN), match(last, letters))
  digits <- grepl("\\d", text)
  replace(word, digits, as.numeric(sub("^\\D*(\\d+).*$", "\\1", text[digits], perl = TRUE)))
}

ROMAN <- c("i", "ii", "iii", "iv", "v", "vi")
