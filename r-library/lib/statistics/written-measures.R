# What the cells of a measure say where people, programs and registers wrote more than numbers.

# For texts of a column: "numeric" says whether it is one of numbers, which nine in ten cells have to be, gaps and limits such as "<1"
# aside. "number" are the texts of the numbers without their unit (NA elsewhere), "nothing" marks the cells that say there is no value,
# "other" those that hold something else.
tv_said <- function(cells, heading = "") {
  # Web pages write blanks of their own.
  cells <- gsub("\\h+", " ", cells, perl = TRUE)
  values <- unique(cells[!is.na(cells)])
  place <- match(cells, values)
  count <- tabulate(place, length(values))
  limit <- is_limit(values)
  number <- without_unit(values, count, heading)
  nothing <- says_nothing(values, count, sum(count[!is.na(number)]) > sum(count) / 2)
  number[nothing | limit] <- NA
  is <- !is.na(number)
  most <- sum(count[is]) >= 0.9 * sum(count[!nothing & !limit])
  # "007" is a code. A few kinds are classes, as "3+" is beside 0, 1 and 2, or "1.5T" beside "3T".
  kinds <- length(unique(number[is]))
  classes <- kinds < 2 || kinds <= 5 && (any(limit) || all(values[is] != number[is]))
  numeric <- most && !classes && !any(grepl("^0[0-9]", number))
  list(
    numeric = numeric, number = number[place], nothing = place %in% which(nothing), other = place %in% which(!is & !nothing)
  )
}

# "< 0,5", "<LOD", "OOR >", "89+", "inferior a 5", "indetect\u00e1vel" and "undetermined".
is_limit <- function(values) grepl(LIMIT, tv_without_accents(values), perl = TRUE)

LIMIT <- paste0(
  "^[^<>]*[<>\u2264\u2265][^<>]*$|^[0-9][0-9.,]*\\s*(\\+|ou mais|o mas|or more)$|detect|determin|",
  "^((por )?(debajo|encima)|abaixo|acima|below|above|under|over|(inf|sup)erior|menor|mayor|maior|menos|mas|mais|less|more|lower|greater) .*[0-9]"
)

# Marks without a word, what spreadsheets write where they failed ("#N/D"), "s/d", and texts that nothing was said, known or measured.
says_nothing <- function(values, count, among_numbers) {
  text <- tv_without_accents(values)
  mark <- !grepl("[[:alnum:]]", text) & !grepl("[+<>=]", text)
  # "-" is a result where "+" or "(+)" is another, and so are marks that most have, as "*" and "**".
  if (any(grepl("^\\(?\\++\\)?$", text)) || sum(count[mark]) > sum(count) / 2) mark[] <- FALSE
  # "9 - Ignorado" and "(em branco)" say the same as the word.
  text <- gsub("^[0-9]+ ?[=:.)-]+ ?(?=\\p{L})|^[(<[]|[)>\\]]$", "", text, perl = TRUE)
  # "ND" may also be a group's name, and "recusou" a result: then many have it. "I" is one but beside M and F, or yes and no.
  few <- grepl("^(n\\.?[di]\\.?|nsp|n\\. ?a\\.|[ko]\\. ?a\\.|dk|unk|(refus|recus|rehus|declin|verweiger)[a-z]*( to answer)?)$", text) |
    text == "i" & all(text %in% c("i", "m", "f", "s", "n"))
  few <- few & (among_numbers | count < 0.2 * sum(count)) | among_numbers & grepl("^(n\\.?[a-z]\\.?|ausente|absent|faltou?)$", text)
  denied <- grepl(paste0("^", DENIED, KNOWN, "+( ?/.*)?$"), text, perl = TRUE)
  nothing <- mark | few | denied | grepl("^(#[a-z/!?\u00a1\u00bf0-9]+|[nsk]/[a-z]|ns/n[cr]|dk/[a-z]+)$", text) | grepl(NOTHING, text, perl = TRUE)
  # Beside "realizado" or "resposta parcial" what wasn't is a result.
  known <- sub("(?<=.{4}).$", "", sub(paste0("^", DENIED), "", text[denied], perl = TRUE), perl = TRUE)
  others <- paste("", gsub("[^a-z]+", " ", text[!nothing]))
  nothing[denied] <- !vapply(known, function(word) any(grepl(paste("", word), others, fixed = TRUE)), NA)
  nothing
}

NOTHING <- paste0(
  "^(na|blank|ign\\.?|ignorad[oa]|(em|en) (branco|blanco)|vazio|vacio|(se )?descon(hec|oc)[a-z]+|inconnue?|fehlt|wei(ss|\u00df) nicht|",
  "ne (sait|repond) pas|((dados?|datos?|data|donnees?) )?(missing|faltantes?|manquante?s?|fehlende?r?)( (data|values?|wert|angabe))?|",
  "(dados?|datos?) (ausentes?|perdidos?))( ?/.*)?$"
)

# "n\u00e3o foi", "prefer not to", "keine", "s/", and the words for what is asked, written down, known or measured.
DENIED <- paste0(
  "((do|does|did|prefer[a-z]*|prefi[a-z]+) )?((nao|not?|non|nicht|keine?|sem|sin|sans|ohne|without|(do|does|did)n.?t) |[ns]/ ?|un(?=[a-z]{4}))",
  "((to|se|foi|fue|quis|quiso) )?"
)
KNOWN <- paste0(
  "((dad[oa]s?|dat[ao]s?|daten|donnees?|info?|done|sa(y|id)|stated?|asked|dizer|decir|fez|feit[oa]|fait|sei|sure|consta|aplica|",
  "(inform|angabe|regist|record|do[ck]ument|respost|respond|response|respuest|repons|antwort|answer|contest|declar|preench|especific|specifie|precis|definid|defined|",
  "know|bekannt|connu|conhecid|conocid|sab[ei]|soube|lembr|recuerd|remember|avalia|evalu|assess|beurteil|testad|tested|applicab|aplica[bv]|zutreff|",
  "dispon|availab|verfugb|colet|colhid|collect|erhob|erfass|medid|measur|gemess|mesur|realizad|solicit|reporte?[ad]|relatad|renseign|classifi|clasifi|result|complet)[a-z]*)",
  "(\\.? ?$| (?=[a-z])| ?(?=/)))"
)

# Numbers without their unit, and without a currency before them: "57,1 kg", "11 anos", "R$ 1.200". What has another unit than the
# others, or is no such number, as "1 h 30", is NA.
without_unit <- function(values, count, heading) {
  parts <- number_and_unit(values)
  number <- parts$number
  unit <- parts$unit
  has_unit <- !is.na(number) & nzchar(unit)
  bare <- !is.na(number) & !has_unit
  if (!any(has_unit)) return(number)
  if (sum(count[bare]) > sum(count[has_unit])) {
    # Ages are in years, and so are others where some say so or nobody has 12 months, unless the heading says months.
    key <- tv_column_key(heading)
    age <- grepl("(^|_)(idade|edad|age|alter)(_|$)", key)
    months <- grepl("^(mes|mon|sem|wee)", unit) | age & unit == "m"
    years <- age || any(grepl("^(an|ye|jahr)", unit)) || all(size_of(number[months]) < 12)
    told <- vapply(paste0("(^|_)", substr(unit, 1, 3)), grepl, NA, key)
    other <- months & years & !told
    # "1/2" isn't 1.
    same <- bare | has_unit & !other & !grepl("^/[0-9]", unit) & are_near(number, number[bare])
  } else {
    units <- tapply(count[has_unit], unit[has_unit], sum)
    usual <- names(units)[which.max(units)]
    same <- bare | has_unit & unit == usual
    # "a" is short for "anos".
    short <- has_unit & (startsWith(unit, usual) | startsWith(usual, unit))
    same <- same | short & are_near(number, number[same])
  }
  replace(number, !same, NA)
}

# The numbers as they are written, NA where there is none, and their units, "" where they have none.
number_and_unit <- function(values) {
  # Word processors have a minus of their own, and keyboards an "\u00ba" for degrees.
  plain <- tv_join_thousands(sub("\u00ba(?=[CF]$)", "\u00b0", sub("^[\u2212\u2013](?=.)", "-", values, perl = TRUE), perl = TRUE))
  plain <- sub("^0+(?=[0-9]+ \\p{L})", "", plain, perl = TRUE)
  # Laboratories mark what is high and low: "5,3*", "1,8 \u2191", "151 H", "151 (H)".
  plain <- sub("(?<=[0-9])\\s*\\((\\p{L}+)\\)$", "\\1", plain, perl = TRUE)
  plain <- gsub(paste0("^", MARKS, "\\s*(?=[0-9])|(?<=[0-9])\\s*", MARKS, "$"), "", plain, perl = TRUE)
  parts <- regmatches(plain, regexec(WITH_UNIT, plain, perl = TRUE))
  number <- vapply(parts, `[`, "", 2)
  unit <- vapply(parts, `[`, "", 3)
  unit[is.na(unit)] <- ""
  if (all(c("H", "L") %in% unit)) unit[unit %in% c("H", "L")] <- ""
  # Money has no three decimals: "R$ 3.097" are three thousand.
  if (any(grepl("\\p{Sc}", values, perl = TRUE))) number <- gsub("(?<!^0)[.,](?=[0-9]{3}([.,]|$))", "", number, perl = TRUE)
  # "ano" and "anos" are one, and so are "mg/dL" and "mg / dL", "mm\u00b3" and "mm3".
  unit <- tv_without_accents(chartr("\u00b2\u00b3", "23", gsub(" ", "", unit, fixed = TRUE)))
  list(number = number, unit = sub("(?<=\\w{2})s$", "", sub("\\.$", "", unit), perl = TRUE))
}

# Footnotes, arrows and triangles.
MARKS <- "[*\u2020\u2021\u2190-\u21ff\u25b2-\u25bf]+"

# Whether numbers may be of the same kind as others: "1,72" is not beside 150 to 190. The point of "1.720" may part thousands.
are_near <- function(numbers, others) {
  smaller <- function(texts) size_of(texts) / ifelse(grepl("[.,][0-9]{3}$", texts), 1000, 1)
  least <- min(smaller(others)) / 3
  most <- max(size_of(others)) * 3
  size_of(numbers) >= least & size_of(numbers) <= most | smaller(numbers) >= least & smaller(numbers) <= most
}

size_of <- function(texts) abs(as.numeric(sub(",", ".", gsub("[.,](?=[0-9]{3}(\\D|$))", "", texts, perl = TRUE), fixed = TRUE)))

# Laboratories count by "x10\u00b3/\u00b5L" and "10^9/L", and filter "mL/min/1,73 m\u00b2". "2 anos e meio" are more than two,
# and "02/jan" is what spreadsheets make of 2.1. "24/30" are 24 points.
WITH_UNIT <- paste0(
  "^(?:[A-Z]{0,3}\\p{Sc}\\s*)?([+-]?(?:[0-9]{1,3}(?:[.,][0-9]{3})+(?:[.,][0-9]+)?|[0-9]*[.,]?[0-9]+)(?:[eE][+-]?[0-9]+)?)",
  "\\s*(/[1-9][0-9]+|(?![\u00aa\u00ba]|[Oo]$|.* (?:e|y|and|und) |/(?:jan|fev|mar|abr|mai|jun|jul|ago|set|out|nov|dez)$)(?:(?:[x\u00d7]? ?10(?:\\^[0-9]+|[\u00b3\u2074-\u2079]))?/)?",
  "(?:[\\p{L}\\p{Sc}%\u2030\u00b0]+(?:[23](?!\\p{L})|[\u00b2\u00b3])?(?:[ ./\u00b7*]*(?:1[.,]73 ?)?(?=[\\p{L}%]|$))?)*)$"
)

# Columns that say whose a row is, from where, or which visit: what looks like a code in them is one of theirs.
tv_row_columns <- function(data, person = tv_person_column(data)) {
  names <- names(data)
  unique(c(person, tv_visit_column(data), names[tv_names_site(names) | grepl("(^|_)ids?(_|$)", tv_column_key(names))]))
}

# Marks lines of units or explanations below the headings.
tv_explaining_rows <- function(data) {
  found <- logical(nrow(data))
  for (row in seq_len(min(3, max(0, nrow(data) - 3)))) {
    if (!explains(data, row)) break
    found[row] <- TRUE
  }
  found
}

# Whether a row holds a text where the others below have numbers, and nothing as the others have it.
explains <- function(data, row) {
  texts <- vapply(data, is.character, NA)
  if (!any(texts) || !all(vapply(data[row, !texts, drop = FALSE], is.na, NA))) return(FALSE)
  below <- seq(row + 1, min(nrow(data), row + 1000))
  strange <- FALSE
  for (values in data[texts]) {
    cell <- values[row]
    if (is.na(cell)) next
    if (tv_said(values[below])$numeric) {
      if (!tv_said(values[c(row, below)])$other[1] || is_limit(cell)) return(FALSE)
      strange <- TRUE
    } else if (gsub("[0-9]", "0", cell) %in% gsub("[0-9]", "0", values[below])) {
      return(FALSE)
    }
  }
  strange
}

# Marks empty rows, and notes and further figures below the people, which leave open what each of these has, and write the rest in
# another shape.
tv_rows_below <- function(data) {
  below <- Reduce(`&`, lapply(data, is.na))
  rows <- which(!below)
  last <- utils::tail(rows, min(10, length(rows) %/% 3))
  people <- data[setdiff(rows, last), , drop = FALSE]
  always <- !vapply(people, anyNA, NA)
  # Below an empty row, or one of means, other figures may fill every column.
  parted <- cumsum((below | called_totals(data)) & seq_along(below) >= min(last, Inf)) > 0
  figures <- logical(nrow(data))
  for (row in rev(last)) {
    filled <- !vapply(data[row, , drop = FALSE], is.na, NA)
    if (all(filled[always]) && !parted[row] || is_somebody(data[row, filled, drop = FALSE], utils::head(people, 1000), parted[row])) break
    below[row] <- TRUE
    figures[row] <- sum(filled) > 1
  }
  tell_totals(data, figures)
  below
}

# Whether a text of a row is written as people have it, or its first cell, which numbers them or names the figures.
is_somebody <- function(row, people, parted) {
  # Words with digits are codes, or measures.
  shape <- function(text) {
    text <- gsub("[\\p{L}0-9]*[0-9][\\p{L}0-9]*", "0", text, perl = TRUE)
    gsub("\\p{L}+([ '.-]+\\p{L}+)*", "a", text, perl = TRUE)
  }
  for (name in names(row)) {
    cell <- row[[name]]
    others <- people[[name]]
    if (name != names(row)[1] && (is.numeric(cell) || tv_said(others)$numeric)) next
    if (is.numeric(cell) || shape(cell) %in% shape(others) && !(parted && grepl(FIGURE, tv_without_accents(cell)))) return(TRUE)
  }
  FALSE
}

# What stands below means, and might be somebody's initials elsewhere.
FIGURE <- "^(n|d[eps]|e[ep]|s[de]|(min|max|desv|std)[a-z]*)\\b"

# Marks rows that are called totals or means, and says so first.
tv_total_rows <- function(data) tell_totals(data, called_totals(data))

called_totals <- function(data) {
  total <- named <- logical(nrow(data))
  for (values in data) {
    before <- named
    named <- named | !is.na(values)
    if (!is.character(values)) next
    found <- unique(values)
    found <- found[grepl(TOTAL, tv_without_accents(found), perl = TRUE)]
    if (length(found) == 0) next
    # Behind somebody's code "total" and "m\u00e9dia" are said of them.
    rows <- which(values %in% found & !before)
    # Among few kinds "total" is one of them, as beside "parcial", unless it stands once, in a row with a gap.
    once <- length(rows) == 1 && anyNA(data[rows, ])
    if (once || length(unique(values)) > length(found) + nrow(data) / 4) total[rows] <- TRUE
  }
  total
}

TOTAL <- paste0(
  "^([\u03a3\u03c3\u2211]|((sub-? ?)?total|totais|totales|gesamt|insgesamt|summe|soma|suma|medias?|mean|average|promedio|mittelwert|durchschnitt|mediana|",
  "median|desvio[ -]padrao|moyenne|ecart[ -]type)\\b)"
)

tell_totals <- function(data, total) {
  if (any(total)) {
    tv_warn_first(
      if (sum(total) == 1) "Ficou de fora 1 linha de total" else paste("Ficaram de fora", sum(total), "linhas de totais"), " (",
      tv_enumeration(utils::head(rownames(data)[total], 5)), " da tabela)."
    )
  }
  total
}

# Marks the last row where its numbers are the sums of those above, or where it is nameless and they are means, and says so first.
tv_sum_row <- function(data) {
  last <- nrow(data)
  total <- logical(last)
  if (last < 6) return(total)
  filled <- !vapply(data[last, , drop = FALSE], is.na, NA)
  numbers <- filled & vapply(data, is.numeric, NA)
  nameless <- !all(filled) && !any(filled & !numbers)
  # A single number may be somebody's by chance.
  several <- sum(numbers) > 1
  if (!several && !(nameless && any(numbers))) return(total)
  own <- unlist(data[last, numbers])
  above <- data[-last, numbers, drop = FALSE]
  are <- function(figures) own != 0 & abs(own - figures) <= 1e-6 * abs(figures)
  are_means <- function() {
    means <- colMeans(above, na.rm = TRUE)
    any(own %% 1 != 0) && all(Reduce(`|`, lapply(0:4, function(places) are(round(means, places)))))
  }
  # A lone 1 above makes no sum of the 1 below.
  are_sums <- function() all(are(colSums(above, na.rm = TRUE))) && any(own > vapply(above, max, 0, na.rm = TRUE))
  total[last] <- isTRUE(are_sums() || nameless && several && are_means())
  tell_totals(data, total)
}
