# The order of the moments at which people were seen, from what a table calls them.

# Labels as a factor whose levels stand in their order, with the attribute "by" that says where it comes from: "data" (day
# first, unless only the month can be), "duração" ("3 meses" before "1 ano"), "número" (T2 before T10) or "tabela", the
# order of the rows. A baseline comes first, but for what was before it.
tv_ordered_moments <- function(label) {
  levels <- unique(label)
  text <- tolower(levels)
  span <- spans_of(text)
  first <- is.na(span) & grepl(BASELINE, text, perl = TRUE)
  if (any(span < 0, na.rm = TRUE)) {
    span[first] <- 0
    first[] <- FALSE
  }
  rest <- which(!first)
  found <- list(data = dates_of(text[rest]), duração = span[rest], número = numbers_of(text[rest]))
  by <- c(names(found)[!vapply(found, anyNA, NA)], "tabela")[1]
  if (by != "tabela") rest <- rest[order(found[[by]])]
  structure(factor(label, levels[c(which(first), rest)]), by = by)
}

BASELINE <- "(?<!\\p{L})(bl|basal|baseline|início|inicio|inicial|linha de base|línea (de )?base)(?!\\p{L})"

# Their parts once blanks and marks are hyphens and months by name are m1 to m12. "dmy" may also be read as "mdy".
DATES <- c(
  `^(\\d{4})-m?(\\d+)-(\\d+)$` = "ymd", `^(\\d+)-m?(\\d+)-(\\d{4}|\\d\\d)$` = "dmy",
  `^m(\\d+)-(\\d+)-(\\d{4})$` = "mdy", `^(\\d{4})-m?(\\d+)$` = "ym", `^m?(\\d+)-(\\d{4})$` = "my", `^m(\\d+)-(\\d\\d)$` = "my"
)
MONTHS <- c(
  "jan|ene", "fev|feb", "mar", "abr|apr", "mai|may", "jun", "jul", "ago|aug", "set|sep", "out|oct", "nov", "dez|dec|dic"
)

# A number that grows with the date; NA for all when one of them is none.
dates_of <- function(text) {
  text <- sub("[t ]+\\d+:\\d\\d.*$", "", text)
  for (i in 1:12) text <- sub(paste0("(?<!\\p{L})(", MONTHS[i], ")\\p{L}*"), paste0("m", i), text, perl = TRUE)
  text <- gsub("( del? |[-/., ])+", "-", text)
  for (form in names(DATES)) {
    if (!all(grepl(form, text, perl = TRUE))) next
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
UNITS <- c(
  `seg|segundos?|secs?|seconds?` = 1 / 86400, `min|mins|minutos?|minutes?` = 1 / 1440,
  `h|hs|hrs?|horas?|hours?` = 1 / 24, `d|dias?|días?|days?` = 1, `sem|semanas?|w|wks?|weeks?` = 7, `m|mes|mês|meses|mos?|months?` = 365.25 / 12,
  `a|anos?|años?|y|yrs?|years?` = 365.25
)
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
  earlier <- grepl("(^|[ (])[-\u2212]\\d|(?<!\\p{L})(antes|before|prior)(?!\\p{L})", text, perl = TRUE)
  ifelse(span > 0 | grepl("(?<![\\d.,])0(?![\\d.,])", text, perl = TRUE), ifelse(earlier, -span, span), NA)
}

# The number in which alone the labels differ.
numbers_of <- function(text) {
  same <- length(unique(sub(NUMBER, "#", text, perl = TRUE))) == 1
  number <- sub(paste0("^\\D*", NUMBER, ".*$"), "\\1", text, perl = TRUE)
  if (same && all(grepl("\\d", text))) as.numeric(sub(",", ".", number)) else rep(NA, length(text))
}
