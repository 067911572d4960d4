# Numbers that stand for a missing value, as questionnaires, registers and databases write them: 9, 99, −1, −999.

# The table without such codes in these columns. The result begins with the columns and how many there were, and with what
# tv_read_measures() found in them that is no number. Columns that say whose a row is keep what they have, and so does the time of
# "visits" what many rows have: a planned visit may lie before the start.
tv_without_codes <- function(data, columns, visits = NULL) {
  # Most tables have no codes, and need no look at their other columns.
  delayedAssign("known", unlist(lapply(data[vapply(data, is.numeric, NA)], function(values) tv_codes_apart(tv_answers(values), ALONE))))
  columns <- intersect(columns, names(data))
  found <- lapply(stats::setNames(nm = columns), function(name) {
    values <- data[[name]]
    if (!is.numeric(values)) return(list(codes = codes_among_texts(values)))
    goes_on <- function(codes) vapply(codes, is_step, NA, setdiff(values, c(codes, NA)))
    maybe <- maybe_codes(values, name)
    maybe <- maybe[!goes_on(maybe)]
    likely <- worth_a_word(maybe, values)
    # Questions have their number in the heading: "q3", "PHQ9_2".
    answer <- if (grepl("[0-9]", name) && 9 %in% likely) likely[likely > 0]
    codes <- union(codes_by_place(data, name, known), c(in_company(maybe, known), answer))
    codes <- codes[!goes_on(codes)]
    if (!name %in% visits) return(list(codes = codes, doubtful = setdiff(likely, codes)))
    count <- table(values)
    list(codes = codes[count[as.character(codes)] < max(count) / 2])
  })
  codes <- Filter(length, lapply(found, `[[`, "codes"))
  doubtful <- Filter(length, lapply(found, `[[`, "doubtful"))
  if (length(codes) + length(doubtful)) {
    of_rows <- tv_row_columns(data)
    codes <- codes[setdiff(names(codes), of_rows)]
    tell_codes(data, doubtful[setdiff(names(doubtful), of_rows)], "Contaram como valores, mas talvez sejam códigos de dado ausente", "Se forem, apague-os da tabela e execute de novo.")
    tell_codes(data, codes, "Contaram como dados ausentes, por parecerem códigos", "Se são valores de verdade, confira a tabela.")
    for (name in names(codes)) data[[name]][data[[name]] %in% codes[[name]]] <- NA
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

tell_codes <- function(data, codes, what, advice) {
  told <- lapply(names(codes), function(name) {
    values <- gsub(".", ",", sub("-", "\u2212", tv_as_text(sort(codes[[name]]))), fixed = TRUE)
    paste0(sum(data[[name]] %in% codes[[name]]), " em “", name, "” (", tv_enumeration(values), ")")
  })
  if (length(told)) tv_warn_first(what, ": ", tv_enumeration(unlist(told)), ". ", advice)
}

# Whether a number goes on where the others go in steps: -7 beside the days 0, 7, 14 and 28, but not -8 beside 120000 and 136000.
is_step <- function(number, others) {
  abs(number) > 1 && length(others) > 2 && all(others %% number == 0) && min(abs(others[others != 0])) < 10 * abs(number)
}

codes_among_texts <- function(values) {
  numbers <- suppressWarnings(as.numeric(values))
  codes <- unique(values[!is.na(numbers)])
  few <- length(codes) > 0 && sum(!is.na(numbers)) < sum(is.na(numbers) & !is.na(values))
  if (few && all(tv_looks_like_code(as.numeric(codes)))) codes
}

# What headings tell: changes and temperatures may go below 0; days, children and kilos don't, but may well be 7 or 9.
CHANGES <- paste0(
  "temperat|exces|mudanca|cambio|change|ganho|ganancia|perda|perdida|delta|difer|variac|variation|desvi|devia|residu|relativ|",
  "(^|_)(temp|gain|loss|diff?|gap|lag|z|(dia|day|mes|month|semana|week|ano|year|time|tempo|tiempo)[a-z]*_(.*_)?",
  "(ate|hasta|until|to|from|para|for|desde|since|apos|after))(_|$)"
)
AMOUNTS <- paste0(
  "(^|_)(num|qtde?|idade|edad|age|anos|years|meses|months|semanas|weeks|dias|days|horas|hours|vezes|veces|times|peso|weight|",
  "altura|height|renda|income|ingresos?|salario|salary|wage)(_|$)|numero|number|quantidade|cantidad|quant[ao]s|cuant[ao]s|count|",
  "filh[ao]s|hij[ao]s|children|irmaos|hermanos|sibling|cigar|drinks|doses|visit(a?s)|consultas|interna(co|ci)|admissions|cirurgias|surgeries|",
  "quedas|caidas|falls|crises|seizures|surtos|relapses|escolaridad|schooling"
)

# The codes that their place among the other numbers tells. What the heading lets expect has to stand far apart.
codes_by_place <- function(data, name, known) {
  key <- tv_column_key(name)
  values <- data[[name]]
  found <- intersect(codes_among_numbers(answers_like(data, name), known), values)
  change <- grepl(CHANGES, key)
  amount <- !change && grepl(AMOUNTS, key)
  expected <- found[change & found < 0 & found >= -9 | amount & found > 0 & found <= 9]
  if (length(expected)) found <- setdiff(found, setdiff(expected, tv_codes_apart(tv_answers(values), EXPECTED)))
  below <- unique(values[which(values < 0)])
  union(found, if (amount && length(below) <= 4 && all(tv_looks_like_code(below))) below)
}

# A few numbers that look like codes, but may be values: those below 0, and 7 to 9 above answers up to 5.
maybe_codes <- function(values, name) {
  if (grepl(paste0(AMOUNTS, "|", CHANGES), tv_column_key(name))) return(numeric(0))
  values <- values[is.finite(values)]
  outside <- list(values[values < 0], values[values > 5 & all(values == trunc(values))])
  few <- vapply(outside, function(far) length(far) <= length(values) / 6 && all(tv_looks_like_code(far)), NA) &
    # Answers that go on below 0.
    c(!all(-2:0 %in% values), TRUE)
  sort(unique(unlist(outside[few])))
}

# Where another column surely has codes, these are codes too: any below 0, and 9 where 99 is one.
in_company <- function(maybe, known) {
  if (length(maybe)) maybe[length(known) > 0 & maybe < 0 | last_digit(maybe) %in% last_digit(known)]
}

# Of these the ones to be named where nothing proves them: one or two below answers up to 10, and those well above answers that don't
# thin out.
worth_a_word <- function(maybe, values) {
  if (length(maybe) == 0) return(maybe)
  others <- tv_answers(values[!values %in% maybe])
  above <- maybe[maybe > 0]
  gaps <- diff(c(max(others$value), above))
  parted <- length(above) > 0 && (gaps[1] > 2 || length(gaps) > 1 && all(gaps > 1))
  c(if (sum(maybe < 0) <= 2 && max(others$value) <= 10) maybe[maybe < 0], if (parted && min(others$value) >= 0 && which.max(others$count) > 1) above)
}

# Those of a column and the others of its questionnaire: columns called alike but for a number below 100, with few answers that reach
# about as far, codes aside. Together they show which answers there are.
answers_like <- function(data, name) {
  unnumbered <- gsub("(?<![0-9])[0-9]{1,2}(?![0-9])", "", c(name, names(data)), perl = TRUE)
  alike <- data[unnumbered[-1] == unnumbered[1] & vapply(data, is.numeric, NA)]
  answers <- lapply(alike, tv_answers)
  own <- answers[[name]]
  if (length(answers) == 1 || length(own$value) > 15) return(own)
  reach <- vapply(answers, function(one) if (length(one$value) <= 15) max(0, one$value[!tv_looks_like_code(one$value)]) else Inf, 0)
  answers <- answers[reach <= 2 * reach[[name]] & reach >= reach[[name]] / 2]
  count <- tapply(unlist(lapply(answers, `[[`, "count")), unlist(lapply(answers, `[[`, "value")), sum)
  list(value = as.numeric(names(count)), count = as.vector(count))
}

# Codes that stand apart, and those that hardly do where the table surely has such ones: who writes 99 in one column writes 9 in
# another, but in the same one 98 and not 998, and -1 beside -8.
codes_among_numbers <- function(answers, known) {
  codes <- tv_codes_apart(answers, ALONE)
  likely <- setdiff(tv_codes_apart(answers, IN_COMPANY), codes)
  # Somebody may well be 99 where others are 90.
  likely <- likely[likely < 0 | likely > 1.15 * max(setdiff(answers$value, c(codes, likely)))]
  width <- function(codes) ifelse(codes < 0, 0, nchar(trunc(codes)))
  codes <- c(codes, likely[!sign(likely) %in% sign(codes) & last_digit(likely) %in% last_digit(known)])
  union(codes, likely[sign(likely) %in% sign(codes) & width(likely) %in% width(codes)])
}

# The chance below which a number is a code: one that the heading lets expect, one that stands alone, one in company.
EXPECTED <- 1e-6
ALONE <- 0.0005
IN_COMPANY <- 0.12

last_digit <- function(codes) sign(codes) * (abs(codes) %% 10)
