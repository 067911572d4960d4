# Numbers that stand for a missing value, as questionnaires, registers and databases write them: 9, 99, −1, −999.

# The table without such codes in these columns. The result begins with the columns and how many there were, and with what
# tv_read_measures() found in them that is no number. Columns that say whose a row is keep what they have.
tv_without_codes <- function(data, columns) {
  delayedAssign("known", unlist(lapply(data[vapply(data, is.numeric, NA)], codes_apart, 0.0003)))
  columns <- intersect(columns, names(data))
  codes <- lapply(stats::setNames(columns, columns), function(name) {
    values <- data[[name]]
    if (is.numeric(values)) intersect(codes_among_numbers(unlist(items_like(data, name)), known), values) else codes_among_texts(values)
  })
  codes <- Filter(length, codes)
  if (length(codes)) codes <- codes[setdiff(names(codes), tv_row_columns(data))]
  found <- character(0)
  for (name in names(codes)) {
    code <- data[[name]] %in% codes[[name]]
    told <- gsub(".", ",", sub("-", "\u2212", tv_as_text(sort(codes[[name]]))), fixed = TRUE)
    found <- c(found, paste0(sum(code), " em “", name, "” (", tv_enumeration(told), ")"))
    data[[name]][code] <- NA
  }
  if (length(found)) {
    tv_warn_first(
      "Contaram como dados ausentes, por parecerem códigos: ", tv_enumeration(found), ". Se são valores de verdade, confira a tabela."
    )
  }
  unread <- Filter(length, attr(data, "unread")[columns])
  if (length(unread)) {
    told <- vapply(unread, function(texts) tv_listed(paste0("“", unique(texts), "”"), 5), "")
    tv_warn_first(
      "Contaram como dados ausentes, por não serem números: ",
      tv_enumeration(paste0(lengths(unread), " em “", names(unread), "” (", told, ")")), "."
    )
  }
  data
}

codes_among_texts <- function(values) {
  numbers <- suppressWarnings(as.numeric(values))
  codes <- unique(values[!is.na(numbers)])
  few <- length(codes) > 0 && sum(!is.na(numbers)) < sum(is.na(numbers) & !is.na(values))
  if (few && all(vapply(as.numeric(codes), looks_like_code, NA))) codes
}

# This column and the others of its questionnaire: those called alike but for a number, with few answers that reach about as far,
# codes aside. Together they show which answers there are.
items_like <- function(data, name) {
  alike <- data[gsub("[0-9]+", "", names(data)) == gsub("[0-9]+", "", name)]
  reach <- vapply(alike, function(values) {
    kinds <- unique(values[!is.na(values)])
    if (is.numeric(values) && length(kinds) <= 15) max(0, kinds[!vapply(kinds, looks_like_code, NA)]) else NA_real_
  }, 0)
  if (is.na(reach[[name]])) data[name] else alike[which(reach < 2 * reach[[name]] & reach > reach[[name]] / 2)]
}

# Codes that stand apart, and those that hardly do where the table has such ones elsewhere: who writes 99 in one column writes 9 in
# another, and -1 beside -8.
codes_among_numbers <- function(values, known) {
  codes <- codes_apart(values, ALONE)
  likely <- setdiff(codes_apart(values, IN_COMPANY), codes)
  if (length(likely)) likely <- likely[last_digit(likely) %in% last_digit(known) | likely < 0 & any(codes %in% -9:-1)]
  c(codes, likely)
}

ALONE <- 0.001
IN_COMPANY <- 0.12

last_digit <- function(codes) sign(codes) * (abs(codes) %% 10)

# The numbers at either end of a column that look like codes and that its others have less chance than "limit" to reach.
codes_apart <- function(values, limit) {
  values <- values[is.finite(values)]
  codes <- numeric(0)
  repeat {
    found <- c(codes_above(values, 1, limit), codes_above(values, -1, limit))
    if (length(found) == 0) return(codes)
    codes <- c(codes, found)
    values <- values[!values %in% found]
  }
}

# Of the largest numbers (with "side" -1 of those below 0, the furthest first) the few that are codes: those that the others have least
# chance to reach.
codes_above <- function(values, side, limit) {
  ends <- sort(unique(side * values), decreasing = TRUE)
  ends <- utils::head(ends, max(0, min(10, length(ends) - 2)))
  ends <- ends[cumsum(ends <= 0 | !vapply(side * ends, looks_like_code, NA)) == 0]
  chance <- vapply(ends, function(from) chance_of(side * values, from, side), 0)
  if (any(chance < limit)) side * ends[seq_len(which.min(chance))]
}

# 7 to 9; 77, 88 and 95 to 99, and so on with more digits, also as 99.9; below 0 every digit.
looks_like_code <- function(value) {
  digits <- gsub("[^0-9]", "", format(abs(value), digits = 15, scientific = FALSE))
  if (value != trunc(value)) return(grepl("^(7{3,}|8{3,}|9{3,})$", digits))
  grepl("^(7+|8+|9+|9+[5-8])$", digits) || value < 0 && nchar(digits) == 1
}

# The chance that a measure reaches these few values "from" on by itself.
chance_of <- function(values, from, side) {
  far <- values[values >= from]
  others <- values[values < from]
  places <- sort(unique(others))
  edge <- places[length(places)]
  middle <- stats::median(others)
  below_zero <- side < 0 && edge <= 0
  one <- length(unique(far)) == 1

  # Databases write nines where no value can be, and a question that wasn't for all has more codes than answers.
  most <- length(far) > length(others)
  beyond <- from - edge >= if (below_zero) 2 else edge - places[1]
  if (beyond && (grepl("^(-9+|999+)$", side * from) || most && one)) return(0)
  if (most) return(1)

  # Answers of yes and no, and what rises so far from 0 on as counts do, don't go below it by so little.
  few <- length(far) <= length(others) / 6
  centre <- stats::median(values)
  if (below_zero && few && (length(places) == 2 || max(far) - centre < (centre - places[1]) / 4)) return(0)
  # A gap like others tells nothing, but a few need none below 0.
  apart <- from - edge > max(0, diff(places)[places[-1] >= middle], diff(sort(unique(far))))
  if (!apart && !(below_zero && few)) return(1)

  # So many fewer are left from one place to the next as between the middle and here; of skewed measures the logarithms tell it.
  skewed <- edge - middle > 2 * (middle - places[1])
  scale <- function(value) if (skewed) log1p(pmax(0, value - places[1])) else value
  step <- stats::median(diff(places))
  reach <- scale(edge) - scale(min(middle, edge - step))
  left <- function(from, to) (1 + length(others) / 2 / length(far))^(-max(0, scale(to) - scale(from)) / reach)
  nobody_between <- left(edge, from - step)^length(far)
  nobody_further <- if (one) (1 - left(from, from + max(1, step)))^(length(far) - 1) else 1
  looks <- if (below_zero) min(1, 7 / reach) / 10 else min(1, 7 / (from - middle))
  nobody_between * nobody_further * looks
}
