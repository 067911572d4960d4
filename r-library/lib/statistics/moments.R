# The order of the moments at which people were seen, from what a table calls them.

# Labels as a factor whose levels stand in their order, with the attribute "by" that says where it comes from: "data" (day
# first, unless only the month can be), "duração" ("3 meses" before "1 ano"), "número" (T2 before T10), "significado" ("pré"
# before "pós") or "tabela", the order of the rows. A baseline comes first, but for what was before it.
tv_ordered_moments <- function(label) {
  label <- tv_one_moment(label)
  levels <- unique(label)
  found <- order_in_time(tolower(levels))
  structure(factor(label, levels[order(found$place)]), by = found$by)
}

# The labels' places in time, from 1 on; NULL where nothing tells them.
tv_places_in_time <- function(labels) {
  label <- tv_one_moment(labels)
  levels <- unique(label)
  found <- order_in_time(tolower(levels))
  place <- found$place
  if (found$by == "tabela") place <- ifelse(grepl("\\d.*\\D\\d", levels), NA, whole_number(tolower(levels)))
  if (!anyNA(place) && !anyDuplicated(place)) rank(place)[match(label, levels)]
}

# Where each text stands, the same for what nothing tells apart, and "by" what.
order_in_time <- function(text) {
  text <- gsub("_", " ", text, fixed = TRUE)
  span <- spans_of(text)
  phase <- phases_of(text)
  first <- is.na(span) & phase %in% c(SCREENING, ENTRY)
  # Beside times and follow-ups, the one visit that is neither comes first, and so do "pós" and a discharge after an entry.
  others <- which(!first & is.na(span) & !phase %in% FOLLOW_UP)
  if (length(others) && length(others) < sum(!first) && anyNA(phase) && !any(span %in% 0)) {
    is_one <- length(others) == 1 && is.na(phase[others]) && !any(phase %in% ENTRY)
    if (is_one) phase[others] <- ENTRY
    if (is_one || all(phase[others] %in% c(AFTER, DISCHARGE))) first[others] <- TRUE
  }
  # Of "sessão 1 pré" and "sessão 2 pré" the latter isn't before "sessão 1 pós".
  if (sum(first) > 1 && !anyNA(phase)) first[] <- FALSE
  if (any(span < 0, na.rm = TRUE)) {
    span[first] <- 0
    first[] <- FALSE
  }
  rest <- which(!first)
  found <- list(data = dates_of(text[rest]), duração = span[rest], número = numbers_of(text[rest]))
  found$significado <- meanings_of(text[rest], phase[rest], span[rest])
  # Beside a baseline, one visit needs no order.
  if (length(rest) == 1 && length(text) > 1 && is.na(found$significado)) found$significado <- 0
  found$tabela <- seq_along(rest)
  by <- names(found)[!vapply(found, anyNA, NA)][1]
  place <- data.frame(!first, replace(phase, rest, found[[by]]), ifelse(is.na(phase), 0, phase))
  key <- do.call(paste, place)
  list(by = by, place = match(key, unique(key[do.call(order, unname(place))])))
}

# Moments as each is first written: "Basal" and "basal" are one, and so are "12 meses", "12 m" and "1 ano".
tv_one_moment <- function(label) {
  levels <- unique(label)
  text <- trimws(tolower(levels))
  span <- spans_of(text)
  rest <- text
  for (unit in names(UNITS)) {
    rest <- gsub(paste0(NUMBER, HYPHEN, "(", unit, ")(?!\\p{L})|(?<!\\p{L})(", unit, ")(?:\\s*|\\s+[-\u2212])", NUMBER), "#", rest, perl = TRUE)
  }
  key <- ifelse(is.na(span), text, paste(gsub("[^\\p{L}\\p{N}#]+", " ", rest, perl = TRUE), signif(span, 6)))
  key <- tv_without_accents(key)
  levels[match(key, key)][match(label, levels)]
}

# Whether each of these labels says when something was: "pré", "6 meses", "12/03/2024".
tv_names_moments <- function(labels) {
  all_do <- function(text) !anyNA(dates_of(text)) || !anyNA(phases_of(text)) || !anyNA(spans_of(text))
  text <- tolower(labels)
  # Thousands of people's codes show with the first few that they don't.
  all_do(utils::head(text, 5)) && all_do(text)
}

# The column that tells at which visit each row was, by its name and values; NULL where none does.
tv_visit_column <- function(data, words = VISITS) {
  named <- tv_called(names(data), words)
  is_time <- tv_called(names(data), c("tempo", "tiempo", "time"))
  found <- vapply(seq_along(data), function(i) {
    if (!named[i] && !is.character(data[[i]])) return(FALSE)
    size <- tabulate(match(data[[i]], unique(data[[i]][!is.na(data[[i]])])))
    if (!length(size) %in% 2:20 || min(size) < 2) return(FALSE)
    labels <- unique(data[[i]][!is.na(data[[i]])])
    if (named[i]) return(attr(tv_ordered_moments(tv_as_text(labels)), "by") != "tabela")
    if (!is.character(labels) || !tv_names_moments(labels)) return(FALSE)
    # Below "tempo" may also stand how long somebody has been ill.
    any(grepl("^(bl|basal|baseline|linha de base|l[ií]nea (de )?base)$", tolower(labels))) || is_time[i] && !anyNA(phases_of(tolower(labels)))
  }, NA)
  if (any(found)) names(data)[found][1]
}

VISITS <- c(
  "visita", "visit", "sessao", "sesion", "session", "ses", "consulta", "retorno", "momento", "moment", "time_?point", "onda", "wave",
  "event_?name", "viscode", "avaliacao", "evaluacion", "coleta", "follow_?up", "seguimento", "seguimiento"
)

# Words by which texts tell of a moment, which the application's cohorts know, too: before, during and after whatever was done to
# people, in their order, units of time and months. "Pré" and "pós" also stand before another word.
WORDS <- utils::read.delim(file.path(Sys.getenv("TV_LIB_DIR"), "data", "moment-words.tsv"), quote = "", encoding = "UTF-8")

# Whether columns are called as "visits" are, or as "times" since something, whose mere numbers grow.
tv_is_heading_of <- function(what, columns) grepl(WORDS$pattern[WORDS$kind == what], tv_column_key(columns))

PHASES <- paste0("(?<!\\p{L})(", WORDS$pattern[WORDS$kind == "phase"], ")")
SCREENING <- 1
ENTRY <- 2
AFTER <- 4
DISCHARGE <- 6
FOLLOW_UP <- 7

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
  # Thousands of other texts show with the first few.
  if (length(text) > 5 && anyNA(dates_of(text[1:5]))) return(rep(NA, length(text)))
  text <- sub("[t ]+\\d+:\\d\\d.*$", "", text)
  named <- any(grepl("\\p{L}", text, perl = TRUE))
  if (named) for (i in 1:12) text <- sub(paste0("(?<!\\p{L})(", MONTHS[i], ")\\p{L}*"), paste0("m", i), text, perl = TRUE)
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
# "3-month", but "V2-M12" and "visita 2 - dia 14" have the unit before its number.
HYPHEN <- "\\s*(?:-\\s*(?!\\p{L}+\\s*\\d))?"
# Of days, -7 comes before 0.
SIGNED <- "((?:^-)?\\d+(?:[.,]\\d+)?)"

# "1 ano e 6 meses", "2a semana" and "Mês 18" in days, and "-1 mês" or "1 mês antes" below 0. 0 needs no unit.
spans_of <- function(text) {
  text <- gsub("(?<=\\d)(st|nd|rd|th|er|[oaºª°]) +(?=sem|we|m[eê]s|mo|d[ií]a|da|a[nñ]o|y|h)", " ", text, perl = TRUE)
  sum_of <- function(pattern, own) {
    at <- regmatches(text, gregexpr(pattern, text, perl = TRUE))
    vapply(at, function(parts) sum(as.numeric(sub(",", ".", gsub("[^0-9.,]", "", parts)))), 0) * own
  }
  after <- before <- 0
  for (unit in names(UNITS)) {
    after <- after + sum_of(paste0(NUMBER, HYPHEN, "(", unit, ")(?!\\p{L})"), UNITS[[unit]])
    before <- before + sum_of(paste0("(?<!\\p{L})(", unit, ")(?:\\s*|\\s+[-\u2212])", NUMBER, "(?![\\d.,])"), UNITS[[unit]])
  }
  span <- ifelse(after > 0, after, before)
  earlier <- grepl("(^|[ (])[-\u2212]\\d|(?<!\\p{L})(antes|before|prior)(?!\\p{L})|\\d\\s*\\p{L}+ pr[eé](?!\\p{L})", text, perl = TRUE)
  ifelse(span > 0 | grepl("(?<![\\d.,])0+(?![\\d.,])", text, perl = TRUE), ifelse(earlier, -span, span), NA)
}

# The number in which alone the labels differ.
numbers_of <- function(text) {
  same <- length(unique(sub(SIGNED, "#", text, perl = TRUE))) == 1
  if (same && all(grepl("\\d", text))) first_number(text) else rep(NA, length(text))
}

first_number <- function(text) {
  number <- ifelse(grepl("\\d", text), sub(paste0("^\\D*?", SIGNED, ".*$"), "\\1", text, perl = TRUE), NA)
  as.numeric(sub(",", ".", number))
}

# --- One moment in other words ---

# What labels tell of the moments that they stand for, each NA where one tells nothing: the same "date" for "28/04/2024" and
# "ses-20240428", "span" for "6 meses" and "M06", "phase" for "pré" and "antes", "number" for "v1_arm_1" and "ses-01".
tv_read_moments <- function(labels) {
  text <- sub(" arm \\d+$", "", gsub("_", " ", tolower(labels), fixed = TRUE))
  phase <- phases_of(text)
  number <- ifelse(grepl("\\d[.,]\\d", text), NA, whole_number(text))
  list(
    date = tv_dates(labels), span = spans_of(text), phase = phase, number = ifelse(is.na(number) & phase %in% ENTRY, 0, number)
  )
}

# Numbers that grow with the dates, also of "ses-20240428"; NA for all where a label is none.
tv_dates <- function(labels) {
  text <- gsub("_", " ", tolower(labels), fixed = TRUE)
  dates_of(sub("^(?:.*\\D)?((?:19|20)\\d\\d)\\D?(\\d\\d)\\D?(\\d\\d)$", "\\1-\\2-\\3", text, perl = TRUE))
}

# The first one in each text, or what "segunda" counts, "b" among letters and "III" among numerals.
whole_number <- function(text) {
  last <- sub("^.*?(\\p{L}*)\\W*$", "\\1", text, perl = TRUE)
  word <- ifelse(last %in% ROMAN, match(last, ROMAN), match(last, letters))
  for (i in seq_along(ORDINALS)) word[grepl(ORDINALS[i], text, perl = TRUE)] <- i
  digits <- grepl("\\d", text)
  replace(word, digits, as.numeric(sub("^\\D*(\\d+).*$", "\\1", text[digits], perl = TRUE)))
}

ORDINALS <- paste0("(?<!\\p{L})(", WORDS$pattern[WORDS$kind == "ordinal"], ")(?!\\p{L})")
ROMAN <- c("i", "ii", "iii", "iv", "v", "vi")
