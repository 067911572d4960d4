# Numbers that stand for a missing value, as questionnaires, registers and databases write them: 9, 99, −1, −999.

# The table without such codes in these columns. The result begins with the columns and how many there were, and with what
# tv_read_measures() found in them that is no number. Columns that say whose a row is keep what they have.
tv_without_codes <- function(data, columns) {
  numbers <- Filter(is.numeric, data)
  # Most tables have no codes, and need no look at their other columns.
  delayedAssign("known", unlist(Map(codes_apart, numbers, names(numbers), SURE)))
  # Who writes 99 in one column writes 9 in another.
  in_company <- function(codes) codes[if (length(codes)) codes < 0 & length(known) > 0 | codes %% 10 %in% (known[known > 0] %% 10)]
  # Where one question has the answer -2, -1 may be one of another.
  signed <- any(vapply(numbers, function(values) all(-2:-1 %in% values), NA))
  columns <- intersect(columns, names(data))
  codes <- lapply(stats::setNames(columns, columns), function(name) {
    values <- data[[name]]
    if (!is.numeric(values)) return(codes_among_texts(values))
    codes <- codes_apart(values, name, ALONE, signed)
    c(codes, in_company(setdiff(codes_apart(values, name, IN_COMPANY), codes)))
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
  if (few && all(looks_like_code(as.numeric(codes)))) codes
}

# How far codes lie from all others, in widths of these: beyond doubt, on their own, and where other columns have some.
SURE <- 2
ALONE <- 1.2
IN_COMPANY <- 0.7

# The numbers of a column that are codes. "signed" tells that -1 may be an answer.
codes_apart <- function(values, name, limit, signed = TRUE) {
  runs <- rle(sort(values[is.finite(values)]))
  value <- runs$values
  count <- runs$lengths
  key <- tv_column_key(name)
  around_zero <- grepl(AROUND_ZERO, paste(key, name))
  amount <- grepl(AMOUNTS, key)
  codes <- numeric(0)
  repeat {
    found <- unique(c(
      codes_above(value, count, limit, amount), -codes_above(-rev(value), rev(count), limit),
      if (!around_zero) codes_below_zero(value, count, limit, signed, amount)
    ))
    if (length(found) == 0) return(codes)
    codes <- c(codes, found)
    count <- count[!value %in% found]
    value <- value[!value %in% found]
  }
}

# Headings of changes and other measures that go below zero, and of what nobody has less of than nothing.
AROUND_ZERO <- paste0(
  "mudan|cambi|change|ganh|ganan|gain|perd|loss|dif|delta|\u0394|vari|desvi|devia|resid|relat|gap|lag|temp|exce|",
  "^(day|dia)_|study_day|(^|_)(z|ate|hasta|until|to|from|para|for)(_| )|[ (][-\u2212\u2013][1-9]"
)
AMOUNTS <- paste0(
  "(^|_)(num|qtde?|idade|edad|age|anos|years|meses|months|semanas|weeks|dias|days|horas|hours|vezes|veces|times|peso|weight|",
  "altura|height|renda|income|ingresos?|salario|salary|wage)(_|$)|numero|number|quantidade|cantidad|quant[ao]s|cuant[ao]s|count|",
  "filh[ao]s|hij[ao]s|children|irmaos|hermanos|sibling|cigar|drinks|doses|visit[as]|consultas|interna(co|ci)|admissions|cirurgias|surgeries|",
  "quedas|caidas|falls|crises|seizures|surtos|relapses|escolaridad|schooling"
)

# The largest numbers that look like codes and lie apart. A single digit is none where values go below zero, and seldom among amounts:
# some people have 7 children. Where many have 8 or 9 on a scale, 7 may just be missing.
codes_above <- function(value, count, limit, amount = FALSE) {
  n <- length(value)
  coded <- looks_like_code(value) & value > if (any(value < 0)) 10 else 0
  for (far in rev(seq_len(min(6, sum(cumprod(rev(coded))), floor(n / 2))))) {
    found <- seq_len(n) > n - far
    gap <- diff(value[n - far + 0:1])
    scale <- far > 1 && gap == 2 && sum(count[found]) > sum(count) / 6
    digits <- value[found][1] < 10
    if (!scale && apart(value, count, found) > limit * if (amount && digits) 2 else 1) return(value[found])
  }
  numeric(0)
}

# One to three numbers below zero, where nothing else is. Amounts have none there, and few answers hardly any. Of other measures some
# may lie just below it, but not apart from the rest, and not more than there are just above.
codes_below_zero <- function(value, count, limit, signed, amount) {
  far <- value < 0
  others <- value[!far]
  n <- sum(count[far])
  if (!sum(far) %in% 1:3 || length(others) < 2) return()
  distance <- apart(value, count, far)
  # Databases write their smallest number, as -32768.
  if (n > 1 && distance > SURE) return(value[far])
  if (!all(looks_like_code(value[far]) | value[far] == -10)) return()
  few <- n <= sum(count) / 6
  answers <- all(others %in% 0:(if (sum(far) == 1) 6 else 1))
  heap <- length(others) > 4 && n / sum(far) >= max(5, 2 * count[!far][1])
  told <- few && (limit < ALONE || any(value[far] <= -10) || answers && !signed)
  if (amount || told || heap || distance > limit / min(n, 2)) value[far]
}

# How far these lie from the others, in widths of the others. It tells more where many have the same number or the last one before the
# gap, for measures thin out towards their ends.
apart <- function(value, count, far) {
  others <- value[!far]
  if (length(others) < 2) return(0)
  gap <- min(abs(outer(value[far], range(others), "-")))
  if (gap < 1.5 * min(diff(others))) return(0)
  edge <- if (value[far][1] > others[1]) length(others) else 1
  gap * sqrt(max(count[!far][edge], mean(count[far]))) / diff(range(others))
}

# 7 to 9; 77, 88 and 95 to 99, and so on with more digits, also as 99.9; three or more of any digit; below 0 every digit.
looks_like_code <- function(value) {
  digits <- gsub("[^0-9]", "", vapply(abs(value), format, "", digits = 15, scientific = FALSE))
  whole <- value == trunc(value)
  ifelse(whole, grepl("^(7+|8+|9+|9+[5-8]|(.)\\2\\2+)$", digits) | value < 0 & nchar(digits) == 1, grepl("^(7{3,}|8{3,}|9{3,}[5-8]?)$", digits))
}
