# What the cells of a measure say where people, programs and registers wrote more than numbers.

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
  limit <- grepl(LIMIT, tv_without_accents(values), perl = TRUE)
  number <- if (!are_labels(values, count, heading)) without_unit(values, count, heading) else rep(NA_character_, length(values))
  nothing <- says_nothing(values, count, sum(count[!is.na(number)]) > sum(count) / 2)
  number[nothing | limit] <- NA
  is <- !is.na(number)
  most <- sum(count[is]) >= 0.9 * sum(count[!nothing & !limit])
  # "007" is a code. A few kinds are classes, as "3+" is beside 0, 1 and 2, "1/2" beside 1, or "1.5T" beside "3T".
  kinds <- length(unique(number[is]))
  classes <- kinds < 2 || kinds <= 5 && (any(limit | grepl("^[0-9]/[0-9]$", values)) || all(values[is] != number[is]))
  numeric <- most && !classes && !any(grepl("^0[0-9]", number))
  list(numeric = numeric, number = number[place], nothing = place %in% which(nothing), other = place %in% which(!is & !nothing))
}

# "< 0,5", "<LOD", "OOR >", "89+", "inferior a 5", "indetectável" and "undetermined".
LIMIT <- paste0(
  "^[^<>]*[<>≤≥][^<>]*$|^[0-9][0-9.,]*\\s*(\\+|ou mais|o mas|or more)$|detect|determin|",
  "^((por )?(debajo|encima)|abaixo|acima|below|above|under|over|(inf|sup)erior|menor|mayor|maior|menos|mas|mais|less|more|lower|greater) .*[0-9]"
)

# Whether letters behind small whole numbers are part of a label, as in 2 and 2F, or 4A to 4C: unless most have the same, as in 7h, 8h and
# 6, or the heading names an age or a time. "1,3" is a label where "1,2,4" is another.
are_labels <- function(values, count, heading) {
  if (tv_holds_lists(values)) return(any(grepl("^[0-9],[0-9]$", values)))
  # Larger numbers are few then, and none stands alone: 10 and 10N, but not 45 and "46A".
  digits <- if (length(values) <= 12 && all(count > 1)) "^[0-9]{1,3}" else "^[0-9]"
  # "7h" are hours, "5 H" and "3 L" high and low, and "1O" is a slip.
  letter <- sub(paste0(digits, " ?(?![hHoO]$|(?<= )L$)(\\p{L})[1-3]?$"), "\\1", values, perl = TRUE)
  lettered <- letter != values
  if (!any(lettered) || any(grepl("^[+-]?[0-9.,]*[0-9]", values) & !lettered & !grepl(paste0(digits, "$"), values))) return(FALSE)
  max(table(letter[lettered])) <= sum(grepl("^[0-9]", values)) / 2 && !grepl(TIME, tv_column_key(heading))
}

TIME <- "(^|_)(idade|edad|age|alter|tiempo|tempo|time|dura[a-z]*|(dia|day|hora|hour|semana|week|mes|month|ano|year)(e?s)?)(_|$)"

# Marks without a word, what spreadsheets write where they failed ("#N/D"), "s/d", and texts that nobody knew, answered or wrote down what
# is asked. That something wasn't done, given or found is a result, though no number.
says_nothing <- function(values, count, among_numbers) {
  text <- tv_without_accents(values)
  mark <- !grepl("[[:alnum:]]", text) & !grepl("[+<>=%]", text)
  # "-" is a result where "+" or "(+)" is another, "-/-" beside "+/-", and so are marks that most have, as "*" and "**".
  if (any(grepl("^[^[:alnum:]]*\\+[^[:alnum:]]*$", text)) || sum(count[mark]) > sum(count) / 2) mark[] <- FALSE
  # "9 - Ignorado" and "[not stated]" say the same as the word, but only spreadsheets write "(blank)" and "(vazio)".
  text <- gsub("^[0-9]+ ?[=:.)-]+ ?(?=\\p{L})|^[(<[](?!blank|vazio)|(?<!blank|vazio)[)>\\]]$", "", text, perl = TRUE)
  # "ND" may also be a group's name, and "sem resposta" or "não conhecida" a result: then many have it. "I" and "U" are one but beside M and
  # F, or yes and no.
  many <- !among_numbers & count >= 0.2 * sum(count)
  few <- grepl("^(n\\.?[di]\\.?|nsp|n\\. ?a\\.|[ko]\\. ?a\\.|dk|unk)$", text) |
    grepl("^[iu]$", text) & paste(sort(setdiff(text, c("i", "u"))), collapse = "") %in% c("fm", "ns", "ny")
  # "DK" is Denmark where others are "BR" and "PT".
  few <- few & !many & !(all(grepl("^[a-z]{2}$", text)) & length(text) > ifelse(text == "dk", 2, 5))
  told <- paste0("(", TOLD, if (among_numbers) paste0("|", DONE), ")(\\.? ?$| (?=[a-z])| ?(?=/))")
  denied <- grepl(paste0("^", DENIED, "(", told, ")+( ?/.*)?$"), text, perl = TRUE)
  # Who refused a treatment is a group. Only a refused answer is missing.
  refused <- grepl("^(declin|refus|recus|rehus|verweiger)[a-z-]*( (to answer|(a )?(responder|contestar)))?$", text)
  refused <- refused & (among_numbers | grepl(" ", text))
  nothing <- mark | few | denied | refused | among_numbers & grepl("^(n\\.?[a-z]\\.?|s/[a-z]|ausente|absent|faltou?|vazi[oa]|vaci[oa])$", text) |
    grepl("^(#[a-z/!?¡¿0-9]+|[nk]/[a-z]|s/[dinr]|ns/n[cr]|dk/[a-z]+)$", text) |
    grepl(NOTHING, text, perl = TRUE) & (among_numbers | values != "Na")
  # Beside "registrado" or "resposta parcial" what wasn't is a result.
  others <- paste("", gsub("[^a-z]+", " ", text[!nothing]))
  known <- sub("(?<=.{4}).$", "", sub(paste0("^", DENIED), "", text[denied], perl = TRUE), perl = TRUE)
  nothing[denied] <- !vapply(known, function(word) any(grepl(paste("", word), others, fixed = TRUE)), NA)
  answer <- denied & grepl("^(?!prefer|prefi).*( con(he|o)c| known| connu| bekannt|respo|respue|repon|answer|antwort)", text, perl = TRUE)
  nothing[answer] <- !many[answer] & !any(grepl(" (respo|respue|repon|answer|antwort|complet|parcia|partia|partie)", others))
  nothing
}

NOTHING <- paste0(
  "^(na|\\((blank|vazio)\\)|ign\\.?|ignorad[oa]|(em|en) (branco|blanco)|inconnue?|fehlt|wei(ss|ß) nicht|",
  "no se|ne (sait|repond) pas|((dados?|datos?|data|donnees?) )?(missing|faltantes?|manquante?s?|fehlende?r?)( (data|values?|wert|angabe))?|",
  "(dados?|datos?) (ausentes?|perdidos?))( ?/.*)?$"
)

# "não foi", "ñ", "prefer not to", "keine", "s/", and the words for what is known, answered or written down, and for what is done.
DENIED <- paste0(
  "((do|does|did|prefer[a-z]*|prefi[a-z]+|informa[a-z]+|da[dt][ao]s?) )?((n(ao|ot?|on)?|nicht|keine?|sem|sin|sans|ohne|without|(do|does|did)n.?t) |[ns]/ ?|un(?=[a-z]{4})|",
  "(se )?des(?=con[ho]))((to|se|foi|fue|quis|quiso) )?"
)
TOLD <- paste0(
  "dad[oa]s?|dat[ao]s?|daten|donnees?|info?|sa(y|id)|stated?|asked|dizer|decir(lo)?|sei|sure|consta|",
  "(inform|angabe|regist|record|do[ck]ument|respost|respond|response|respuest|repons|antwort|answer|contest|declar|preench|especific|specifie|precis|",
  "know|bekannt|connu|con(he|o)c|sab[ei]|soube|lembr|recuerd|remember|dispon|availab|disclos|verfugb|reporte?[ad]|relatad|renseign)[a-z]*"
)
DONE <- paste0(
  "done|fez|feit[oa]|fait|(aplica|applicab|zutreff|defin|avalia|evalu|assess|beurteil|test|colet|colhid|collect|erhob|erfass|medid|measur|gemess|mesur|",
  "realizad|solicit|classifi|clasifi|result|complet)[a-z]*"
)

# Numbers without their unit, and without a currency before them: "57,1 kg", "11 anos", "R$ 1.200". What has another unit than the
# others, or is no such number, as "1 h 30", is NA.
without_unit <- function(values, count, heading) {
  # Word processors have a minus of their own, and keyboards an "\u00ba" for degrees.
  plain <- tv_join_thousands(sub("\u00ba(?=[CF]$)", "°", sub("^[\u2212\u2013](?=.)", "-", values, perl = TRUE), perl = TRUE))
  plain <- sub("^0+(?=[0-9]+ \\p{L})", "", plain, perl = TRUE)
  # Laboratories mark what is high and low: "5,3*", "↑ 1,8", "151 (H)", "151 H".
  plain <- trimws(sub("(?<=[0-9])\\s*\\((\\p{L}+)\\)$", "\\1", plain, perl = TRUE), whitespace = "[ *\u2020\u2021\u2190-\u21ff\u25b2-\u25bf]")
  parts <- regmatches(plain, regexec(WITH_UNIT, plain, perl = TRUE))
  number <- vapply(parts, `[`, "", 2)
  unit <- vapply(parts, `[`, "", 3)
  if (all(c("H", "L") %in% unit)) unit[unit %in% c("H", "L")] <- ""
  # Money has no three decimals: "R$ 3.097" are three thousand.
  if (any(grepl("\\p{Sc}", values, perl = TRUE))) number <- gsub("(?<!^0)[.,](?=[0-9]{3}([.,]|$))", "", number, perl = TRUE)
  # "ano" and "anos" are one, and so are "mg/dL" and "mg / dL", "mm³" and "mm3".
  unit <- tv_without_accents(chartr("²³", "23", gsub(" ", "", unit, fixed = TRUE)))
  unit <- sub("(?<=\\w{2})s$", "", sub("\\.$", "", unit), perl = TRUE)
  bare <- unit %in% ""
  if (all(bare | is.na(unit))) return(number)
  units <- tapply(count[!bare], unit[!bare], sum)
  usual <- if (sum(count[bare]) <= sum(units)) names(units)[which.max(units)] else ""
  same <- unit %in% c("", usual)
  # "a" is short for "anos", but "1/2" isn't 1.
  alike <- startsWith(unit, usual) | startsWith(usual, unit)
  if (usual == "") alike <- !grepl("^/[0-9]", unit) & !months_among_years(number, unit, heading)
  replace(number, !(same | alike & are_near(number, number[same])), NA)
}

# Ages are in years, and so are others where some say so or nobody has 12 months, unless the heading says months.
months_among_years <- function(number, unit, heading) {
  key <- tv_column_key(heading)
  age <- grepl("(^|_)(idade|edad|age|alter)(_|$)", key)
  months <- grepl("^(mes|mon|sem|wee)", unit) | age & unit == "m"
  years <- age || any(grepl("^(a$|an|y|jahr)", unit)) || all(size_of(number[months]) < 12)
  months & years & !vapply(paste0("(^|_)", substr(unit, 1, 3)), grepl, NA, key)
}

# Whether numbers may be of the same kind as others: "1,72" is not beside 150 to 190. The point of "1.720" may part thousands.
are_near <- function(numbers, others) {
  smaller <- function(texts) size_of(texts) / ifelse(grepl("[.,][0-9]{3}$", texts), 1000, 1)
  among <- function(sizes) sizes >= min(smaller(others)) / 3 & sizes <= max(size_of(others)) * 3
  among(size_of(numbers)) | among(smaller(numbers))
}

size_of <- function(texts) abs(as.numeric(sub(",", ".", gsub("[.,](?=[0-9]{3}(\\D|$))", "", texts, perl = TRUE), fixed = TRUE)))

# Laboratories count by "x10³/µL" and "10^9/L", and filter "mL/min/1,73 m²". "2 anos e meio" are more than two,
# and "02/jan" is what spreadsheets make of 2.1. "24/30" are 24 points.
WITH_UNIT <- paste0(
  "^(?:[A-Z]{0,3}\\p{Sc}\\s*)?([+-]?(?:[0-9]{1,3}(?:[.,][0-9]{3})+(?:[.,][0-9]+)?|[0-9]*[.,]?[0-9]+)(?:[eE][+-]?[0-9]+)?)",
  "\\s*(/[1-9][0-9]+|(?![\u00aa\u00ba]|[OoKk]$|.* (?:e|y|and|und) |/(?:jan|fev|mar|abr|mai|jun|jul|ago|set|out|nov|dez)$)(?:(?:[x×]? ?10(?:\\^[0-9]+|[³⁴-⁹]))?/)?",
  "(?:[\\p{L}\\p{Sc}%‰°]++(?:[23](?!\\p{L})|[²³])?(?:[ ./·*]*(?:1[.,]73 ?)?(?=[\\p{L}%]|$))?)*+)$"
)

# Columns that say whose a row is, from where, or which visit: what looks like a code in them is one of theirs.
tv_row_columns <- function(data, person = tv_person_column(data)) {
  names <- names(data)
  unique(c(person, tv_visit_column(data), names[tv_names_site(names) | grepl("(^|_)ids?(_|$)", tv_column_key(names))]))
}
