# Which rows of a table of people are nobody: lines of units below the headings, totals, and notes and figures below the people.

# Marks lines of units or explanations below the headings.
tv_explaining_rows <- function(data) {
  first <- seq_len(min(3, max(0, nrow(data) - 3)))
  seq_len(nrow(data)) < Position(function(row) !explains(data, row), first, nomatch = length(first) + 1)
}

# Whether a row holds a text where the others below have numbers, and nothing as the others have it.
explains <- function(data, row) {
  filled <- !vapply(data[row, , drop = FALSE], is.na, NA)
  if (!all(vapply(data[filled], is.character, NA))) return(FALSE)
  below <- seq(row + 1, min(nrow(data), row + 1000))
  strange <- FALSE
  for (values in data[filled]) {
    if (tv_said(values[below])$numeric) {
      if (!tv_said(values[c(row, below)])$other[1]) return(FALSE)
      strange <- TRUE
    } else if (gsub("[0-9]", "0", values[row]) %in% gsub("[0-9]", "0", values[below])) {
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
    # Behind somebody's code "total" and "média" are said of them.
    rows <- which(values %in% found & !before)
    rest <- trimws(sub(TOTAL, "", tv_without_accents(values[rows]), perl = TRUE))
    rows <- rows[grepl(ALONE, rest, perl = TRUE) | are_of_group(data, rows, rest)]
    # Among few kinds "total" is one of them, as beside "parcial", unless it stands once, in a row with a gap.
    once <- length(rows) == 1 && anyNA(data[rows, ])
    if (once || length(unique(values)) > length(found) + nrow(data) / 4) total[rows] <- TRUE
  }
  total
}

# What follows in "Média geral ± DP", but not in "Total hip replacement".
ALONE <- "^(\\P{L}|(?<!\\p{L})(e|y|and|geral|general|gral|global|overall|n|d[ep]|s[de]|e[ep]|desvio|padrao|estandar|standard|deviation)(?!\\p{L}))*$"

# "Total Controle", where "Controle" is a group, in the last rows or where a cell is empty that (nearly) everybody has, and there also
# "Média dos casos".
are_of_group <- function(data, rows, rest) {
  always <- which(colMeans(is.na(data[-rows, , drop = FALSE])) < 0.1)
  open <- rowSums(is.na(data[rows, always, drop = FALSE])) > 0
  last <- rows > nrow(data) - rev(seq_along(rows))
  rest %in% tv_without_accents(unlist(lapply(data[vapply(data, is.character, NA)], unique))) & (open | last) | grepl("^(d[aeo]l?s?|of) ", rest) & open
}

TOTAL <- paste0(
  "^([Σσ∑]|((sub-? ?)?total|totais|totales|gesamt|insgesamt|summe|soma|suma|medias?|mean|average|promedio|mittelwert|durchschnitt|mediana|",
  "median|desvio[ -]padrao|moyenne|ecart[ -]type)\\b)"
)

tell_totals <- function(data, total) {
  what <- if (sum(total) == 1) "Ficou de fora 1 linha de total" else paste("Ficaram de fora", sum(total), "linhas de totais")
  if (any(total)) tv_warn_first(what, " (", tv_enumeration(utils::head(rownames(data)[total], 5)), " da tabela).")
  total
}

# Marks the last row where its numbers are the sums of those above, or where it is nameless and they are means, and says so first.
tv_sum_row <- function(data) {
  last <- nrow(data)
  if (last < 6) return(logical(last))
  filled <- !vapply(data, function(values) is.na(values[last]), NA)
  numbers <- data[filled & vapply(data, is.numeric, NA)]
  nameless <- !all(filled) && length(numbers) == sum(filled)
  # A single number may be somebody's by chance.
  if (length(numbers) < 2 - nameless) return(logical(last))
  own <- unlist(numbers[last, ])
  above <- numbers[-last, , drop = FALSE]
  are <- function(figures) own != 0 & abs(figures - own) <= 1e-6 * abs(own)
  # A lone 1 above makes no sum of the 1 below.
  sums <- all(are(colSums(above, na.rm = TRUE))) && any(own > vapply(above, max, 0, na.rm = TRUE))
  means <- nameless && length(own) > 1 && any(own %% 1 != 0) && all(rowSums(are(outer(colMeans(above, na.rm = TRUE), 0:4, round))) > 0)
  tell_totals(data, seq_len(last) == last & isTRUE(sums || means))
}
