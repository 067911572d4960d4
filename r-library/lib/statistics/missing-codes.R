# Numbers that stand for a missing value, as questionnaires, registers and databases write them: 9, 99, −1, −999.

# The table without such codes in these columns. The result begins with the columns and how many there were, and with what
# tv_read_measures() found in them that is no number. Columns that say whose a row is keep what they have, and so does the time of
# "visits" what many rows have: a planned visit may lie before the start.
tv_without_codes <- function(data, columns, visits = NULL) {
  # Most tables have no codes, and need no look at their other columns.
  delayedAssign("known", unlist(lapply(data[vapply(data, is.numeric, NA)], function(values) codes_apart(answers_of(values), SURE))))
  columns <- intersect(columns, names(data))
  codes <- lapply(stats::setNames(columns, columns), function(name) {
    values <- data[[name]]
    if (!is.numeric(values)) return(codes_among_texts(values))
    among <- intersect(codes_among_numbers(answers_like(data, name), known), values)
    found <- unique(c(below_amounts(values, name), among, in_company(beside_answers(values, name), known)))
    # A change may well be a few points below 0.
    if (grepl(CHANGES, tv_column_key(name))) found <- found[found < -9 | found > 0]
    found <- found[!vapply(found, is_step, NA, setdiff(values, c(found, NA)))]
    count <- if (name %in% visits) table(values)
    if (length(count)) found[count[as.character(found)] < max(count) / 2] else found
  })
  # Alone, those below 0 may be either, and so may 7 and 9 beside 1 to 5. Somebody may well have fallen 7 times.
  doubtful <- lapply(stats::setNames(nm = setdiff(columns, visits)), function(name) {
    beside <- sort(beside_answers(data[[name]], name))
    parted <- length(beside) > 1 && all(diff(c(max(setdiff(data[[name]], c(beside, NA))), beside)) > 1)
    setdiff(if (parted) beside else beside[beside < 0], codes[[name]])
  })
  found <- lapply(list(doubtful = doubtful, codes = codes), Filter, f = length)
  if (length(unlist(found))) {
    of_rows <- tv_row_columns(data)
    found <- lapply(found, function(codes) codes[setdiff(names(codes), of_rows)])
    tell_codes(data, found$doubtful, "Contaram como valores, mas talvez sejam códigos de dado ausente", "Se forem, apague-os da tabela e execute de novo.")
    tell_codes(data, found$codes, "Contaram como dados ausentes, por parecerem códigos", "Se são valores de verdade, confira a tabela.")
    for (name in names(found$codes)) data[[name]][data[[name]] %in% found$codes[[name]]] <- NA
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

# Whether a number goes on where the others go in steps: -7 beside the days 0, 7, 14 and 28.
is_step <- function(number, others) abs(number) > 1 && length(others) > 2 && all(others %% number == 0)

tell_codes <- function(data, codes, what, advice) {
  told <- lapply(names(codes), function(name) {
    values <- gsub(".", ",", sub("-", "\u2212", tv_as_text(sort(codes[[name]]))), fixed = TRUE)
    paste0(sum(data[[name]] %in% codes[[name]]), " em “", name, "” (", tv_enumeration(values), ")")
  })
  if (length(told)) tv_warn_first(what, ": ", tv_enumeration(unlist(told)), ". ", advice)
}

# Nobody has less than no days, children or kilos, unless the heading tells of a change in them: a few such numbers are codes. The day of
# a study may lie before its first.
below_amounts <- function(values, name) {
  key <- tv_column_key(name)
  if (!grepl(AMOUNTS, key) || grepl(CHANGES, key)) return(NULL)
  below <- unique(values[which(values < 0)])
  if (length(below) %in% 1:4 && all(looks_like_code(below))) below
}

CHANGES <- "mudan|cambi|change|ganh|ganan|gain|perd|loss|dif|delta|vari|desvi|devia|resid|relat|gap|lag|(^|_)(z|ate|hasta|until|to|from|para|for)(_|$)"
AMOUNTS <- paste0(
  "(^|_)(num|qtde?|idade|edad|age|anos|years|meses|months|semanas|weeks|dias|days|horas|hours|vezes|veces|times|peso|weight|",
  "altura|height|renda|income|ingresos?|salario|salary|wage)(_|$)|numero|number|quantidade|cantidad|quant[ao]s|cuant[ao]s|count|",
  "filh[ao]s|hij[ao]s|children|irmaos|hermanos|sibling|cigar|drinks|doses|visit[as]|consultas|interna(co|ci)|admissions|cirurgias|surgeries|",
  "quedas|caidas|falls|crises|seizures|surtos|relapses|escolaridad|schooling"
)

# A few numbers outside a short scale that look like codes.
beside_answers <- function(values, name) {
  if (!is.numeric(values) || grepl(paste0(AMOUNTS, "|", CHANGES), tv_column_key(name))) return(numeric(0))
  values <- values[is.finite(values)]
  for (last in c(5, 10)) {
    far <- values[!values %in% 0:last]
    if (length(far) == 0 || length(far) > length(values) / 6 || !all(looks_like_code(far))) next
    return(unique(far))
  }
  numeric(0)
}

# Where another column surely has codes, these are codes too: any below 0, and 9 where 99 is one.
in_company <- function(beside, known) {
  if (length(beside)) beside[length(known) > 0 & beside < 0 | last_digit(beside) %in% last_digit(known)]
}

codes_among_texts <- function(values) {
  numbers <- suppressWarnings(as.numeric(values))
  codes <- unique(values[!is.na(numbers)])
  few <- length(codes) > 0 && sum(!is.na(numbers)) < sum(is.na(numbers) & !is.na(values))
  if (few && all(looks_like_code(as.numeric(codes)))) codes
}

# The different numbers among these, from the smallest to the largest, and how often each is there.
answers_of <- function(values) {
  runs <- rle(sort(values[is.finite(values)]))
  list(value = runs$values, count = runs$lengths)
}

# Those of a column and the others of its questionnaire: columns called alike but for a number below 100, with few answers that reach
# about as far, codes aside. Together they show which answers there are.
answers_like <- function(data, name) {
  unnumbered <- gsub("(?<![0-9])[0-9]{1,2}(?![0-9])", "", c(name, names(data)), perl = TRUE)
  alike <- data[unnumbered[-1] == unnumbered[1] & vapply(data, is.numeric, NA)]
  answers <- lapply(alike, answers_of)
  own <- answers[[name]]
  if (length(answers) == 1 || length(own$value) > 15) return(own)
  reach <- vapply(answers, function(one) if (length(one$value) <= 15) max(0, one$value[!looks_like_code(one$value)]) else Inf, 0)
  answers <- answers[reach <= 2 * reach[[name]] & reach >= reach[[name]] / 2]
  count <- tapply(unlist(lapply(answers, `[[`, "count")), unlist(lapply(answers, `[[`, "value")), sum)
  list(value = as.numeric(names(count)), count = as.vector(count))
}

# Codes that stand apart, and those that hardly do where the table surely has such ones: who writes 99 in one column writes 9 in
# another, but in the same one 98 and not 998, and -1 beside -8.
codes_among_numbers <- function(answers, known) {
  codes <- codes_apart(answers, ALONE)
  likely <- setdiff(codes_apart(answers, IN_COMPANY), codes)
  # Somebody may well be 99 where others are 90.
  likely <- likely[likely < 0 | likely > 1.15 * max(setdiff(answers$value, c(codes, likely)))]
  width <- function(codes) ifelse(codes < 0, 0, nchar(trunc(codes)))
  codes <- c(codes, likely[!sign(likely) %in% sign(codes) & last_digit(likely) %in% last_digit(known)])
  union(codes, likely[sign(likely) %in% sign(codes) & width(likely) %in% width(codes)])
}

# The chance below which a number is no value but a code.
SURE <- 0.0002
ALONE <- 0.0005
IN_COMPANY <- 0.12

last_digit <- function(codes) sign(codes) * (abs(codes) %% 10)

# The numbers at either end that look like codes and that the others have less chance than "limit" to reach.
codes_apart <- function(answers, limit) {
  codes <- numeric(0)
  repeat {
    below <- list(value = -rev(answers$value), count = rev(answers$count))
    found <- c(codes_above(answers, 1, limit), codes_above(below, -1, limit))
    if (length(found) == 0) return(codes)
    codes <- c(codes, found)
    answers <- lapply(answers, `[`, !answers$value %in% found)
  }
}

# Of the largest numbers the few that are codes: those that the others have least chance to reach. With "side" -1 all numbers have
# changed their sign, and only those that were below 0 count: where there are but three, -10 may be a code, and so may what several have.
codes_above <- function(answers, side, limit) {
  ends <- rev(utils::tail(answers$value, max(0, min(10, length(answers$value) - 2))))
  few <- side < 0 && sum(answers$value > 0) <= 3
  whole <- ends == trunc(ends) & (ends <= 10 | answers$count[match(ends, answers$value)] > 1)
  ends <- ends[cumsum(ends <= 0 | !(looks_like_code(side * ends) | few & whole)) == 0]
  chance <- vapply(ends, function(from) chance_of(answers, from, side), 0)
  if (any(chance < limit)) side * ends[seq_len(which.min(chance))]
}

# 7 to 9; 77, 88 and 95 to 99, and so on with more digits, also as 99.9; three or more of any digit; below 0 every digit.
looks_like_code <- function(value) {
  digits <- gsub("[^0-9]", "", vapply(abs(value), format, "", digits = 15, scientific = FALSE))
  whole <- value == trunc(value)
  ifelse(whole, grepl("^(7+|8+|9+|9+[5-8]|(.)\\2\\2+)$", digits) | value < 0 & nchar(digits) == 1, grepl("^(7{3,}|8{3,}|9{3,}[5-8]?)$", digits))
}

# The chance that a measure reaches these few values "from" on by itself.
chance_of <- function(answers, from, side) {
  is_far <- answers$value >= from
  far <- answers$value[is_far]
  places <- answers$value[!is_far]
  counts <- answers$count[!is_far]
  n_far <- sum(answers$count[is_far])
  n <- sum(counts)
  lowest <- places[1]
  edge <- places[length(places)]
  below_zero <- side < 0 && edge <= 0

  # Databases write nines where no value can be, and a question that wasn't for all has more codes than answers. Next to the others
  # lies the best mark, which most may well have.
  beyond <- from - edge >= if (below_zero) 2 else max(2, edge - lowest)
  nines <- grepl("^(-9+|999+)$", side * from) && all(looks_like_code(side * far))
  if (beyond && (nines || n_far > n && length(far) == 1)) return(0)
  # Measures thin out below 0: a heap there, of one number or two, is a code, unless a short scale begins with it.
  may_heap <- below_zero && length(far) <= 2 && length(places) > 4
  heap <- if (may_heap) stats::pbinom(n_far - 1, n_far + sum(utils::tail(counts, length(far))), 0.5, lower.tail = FALSE) else 1
  if (n_far > n) return(heap)

  # Answers of yes and no, and what rises so far from 0 on as counts do, don't go below it by so little.
  few <- n_far <= n / 6
  centre <- median_of(answers$value, answers$count)
  if (below_zero && few && (length(places) == 2 || max(far) - centre < (centre - lowest) / 4)) return(0)
  # A gap like others tells nothing, but a few need none below 0.
  middle <- median_of(places, counts)
  apart <- from - edge > max(0, diff(places)[places[-1] >= middle]) && from - edge >= max(0, diff(far))
  if (!apart && !(below_zero && few)) return(heap)

  # So many fewer are left from one place to the next as between the middle and here; of skewed measures the logarithms tell it.
  skewed <- length(places) > 4 && edge - middle > 2 * (middle - lowest)
  scale <- if (skewed) function(value) log1p(pmax(0, value - lowest)) else identity
  step <- stats::median(diff(places))
  reach <- scale(edge) - scale(min(middle, edge - step))
  left <- function(from, to) (1 + n / 2 / n_far)^(-max(0, scale(to) - scale(from)) / reach)
  nobody_between <- left(edge, from - step)^n_far
  nobody_further <- if (length(far) == 1) (1 - left(from, from + max(1, step)))^(n_far - 1) else 1
  looks <- if (below_zero) min(1, 7 / reach) / 10 else min(1, 7 / (from - middle))
  nobody_between * nobody_further * looks
}

median_of <- function(value, count) {
  below <- cumsum(count)
  half <- sum(count) / 2
  mean(value[c(which(below >= half)[1], which(below > half)[1])])
}
