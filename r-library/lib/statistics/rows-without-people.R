# Which rows of a table of people are nobody's: texts below the headings where all others have numbers; rows that begin with “total” or
# “média”, and a nameless last one of sums or means; and notes below the people, which leave open what each of these has.

# Marks lines of units or explanations below the headings.
tv_explaining_rows <- function(data) {
  first <- seq_len(min(3, max(0, nrow(data) - 3)))
  seq_len(nrow(data)) < Position(function(row) !explains(data, row), first, nomatch = length(first) + 1)
}

# Such a line has texts, as "g/dL" and "0 = não", where the rows below have numbers, and elsewhere nothing that is written as there.
explains <- function(data, row) {
  filled <- data[!is.na(unlist(data[row, ]))]
  below <- utils::head(seq_len(nrow(data))[-seq_len(row)], 1000)
  has_numbers <- vapply(filled, function(values) is.numeric(values) || tv_said(values[below])$numeric, NA)
  is_text <- vapply(filled[has_numbers], function(values) is.character(values) && tv_said(values[c(row, below)])$other[1], NA)
  is_alike <- vapply(filled[!has_numbers], function(values) gsub("[0-9]", "0", values[row]) %in% gsub("[0-9]", "0", values[below]), NA)
  length(is_text) > 0 && all(is_text) && !any(is_alike)
}

# Marks empty rows, and last ones that are written unlike the people and leave open what all of these have, or stand below an empty row.
tv_rows_below <- function(data) {
  below <- empty <- Reduce(`&`, lapply(data, is.na))
  last <- utils::tail(which(!empty), min(10, sum(!empty) %/% 3))
  people <- data[utils::head(setdiff(which(!empty), last), 1000), , drop = FALSE]
  always <- !vapply(people, anyNA, NA)
  for (row in rev(last)) {
    filled <- !is.na(unlist(data[row, ]))
    is_complete <- all(filled[always]) && !any(empty[min(last):row])
    is_alike <- vapply(names(data)[filled & vapply(data, is.character, NA)], function(name) shape(data[row, name]) %in% shape(people[[name]]), NA)
    if (is_complete || length(is_alike) == 0 || any(is_alike)) break
    below[row] <- TRUE
  }
  tell_totals(data, below & rowSums(!is.na(data)) > 1)
  below
}

# How a text is written: "a1" as "b22", and "Ana Sá" as "Rui Lima".
shape <- function(text) gsub("\\p{L}+([ '.-]+\\p{L}+)*", "a", gsub("[\\p{L}0-9]*[0-9][\\p{L}0-9]*", "0", text, perl = TRUE), perl = TRUE)

# Marks rows that begin with a word for totals or means, and deviations below these, and says so first.
tv_total_rows <- function(data) {
  # Most tables begin with the people's numbers, which are no such word.
  if (is.numeric(data[[1]]) && !anyNA(data[[1]])) return(logical(nrow(data)))
  begins <- rep(NA_character_, nrow(data))
  for (values in data) {
    empty <- is.na(begins)
    if (any(empty)) begins[empty] <- as.character(values[empty])
  }
  text <- tv_without_accents(begins)
  total <- grepl(TOTAL, text, perl = TRUE)
  # What follows may be a group, as in "Total controle" and "Média dos casos". Surgeons write "Total hip replacement".
  groups <- tv_without_accents(unlist(lapply(data[vapply(data, is.character, NA)], unique)))
  rest <- trimws(sub(TOTAL, "", text[total], perl = TRUE))
  total[total] <- grepl(ALONE, rest, perl = TRUE) | rest %in% groups | grepl("^(d[aeo]l?s?|of) ", rest)
  # A word that comes back among few kinds is one of them: "total" beside "parcial", "média" beside "baixa".
  if (anyDuplicated(begins[total]) && length(unique(begins)) <= nrow(data) / 2) total[] <- FALSE
  for (row in which(grepl("^(n|d[eps]|e[ep]|s[de]|(min|max|desv|std)[a-z]*)\\b", text))) total[row] <- total[row] || row > 1 && total[row - 1]
  tell_totals(data, total)
}

TOTAL <- "^([Σσ∑]|((sub-? ?|grand )?total|totais|totales|gesamt|summe|soma|suma|medias?|mean|average|promedio|mittelwert|mediana|median|moyenne)\\b)"
ALONE <- "^(\\P{L}|\\b(e|and|geral|general|gral|global|overall|d[ep]|s[de]|desvio|padrao)\\b)*$"

tell_totals <- function(data, total) {
  what <- if (sum(total) == 1) "Ficou de fora 1 linha de total" else paste("Ficaram de fora", sum(total), "linhas de totais")
  if (any(total)) tv_warn_first(what, " (", tv_enumeration(utils::head(rownames(data)[total], 5)), " da tabela).")
  total
}

# Marks the last row where it is nameless and its numbers are the sums or the means of those above, and says so first.
tv_sum_row <- function(data) {
  last <- nrow(data)
  own <- unlist(data[last, ][!is.na(unlist(data[last, ]))])
  if (last < 6 || !is.numeric(own) || length(own) < 2 && length(own) == length(data)) return(logical(last))
  above <- data[-last, names(own), drop = FALSE]
  # Means may be rounded.
  are <- function(figures) all(own != 0 & abs(figures - own) <= 1e-6 * abs(own))
  means <- length(own) > 1 && any(own %% 1 != 0) && any(vapply(0:4, function(digits) are(round(colMeans(above, na.rm = TRUE), digits)), NA))
  tell_totals(data, seq_len(last) == last & (means || are(colSums(above, na.rm = TRUE)) && any(own > vapply(above, max, 0, na.rm = TRUE))))
}
