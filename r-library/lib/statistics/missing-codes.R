# Numbers that stand for a missing value, as questionnaires, registers and databases write them: 9, 99, −1, −999.

# The table without such codes in these columns. The result begins with the columns and how many there were, and with what
# tv_read_measures() found in them that is no number. Columns that say whose a row is keep what they have.
tv_without_codes <- function(data, columns) {
  codes <- lapply(data[intersect(columns, names(data))], function(values) {
    if (is.numeric(values)) codes_among_numbers(values, data) else codes_among_texts(values)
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

codes_among_numbers <- function(values, data) {
  codes <- codes_apart(values)
  near <- unique(values[!is.na(values) & values < 0 & !values %in% codes])
  if (length(near) == 0 || length(near) > 3 || !all(vapply(near, looks_like_code, NA))) return(codes)
  # Just below 0 company tells codes from values: others further below, or the same ones in another column. Besides, values that
  # reach there hardly all stop at one, nor do a few reach further down than all others up and leave one out on the way.
  few <- sum(values %in% near) < sum(!is.na(values)) / 10
  apart <- -min(near) > max(length(near), setdiff(values, codes), na.rm = TRUE)
  alone <- length(near) == 1 && (any(codes < 0) || chance_of_one(values, near) < 0.01)
  if (few && (apart || alone)) return(c(codes, near))
  others <- Filter(function(other) is.numeric(other) && any(other %in% near), data)
  if (all(near %in% unlist(lapply(others, codes_apart)))) c(codes, near) else codes
}

# The chance that of a column's values all below 0 are this one, when as many fewer are left from one number to the next as between
# their middle and 0.
chance_of_one <- function(values, near) {
  below <- sum(values %in% near)
  others <- values[!is.na(values) & values >= 0]
  (1 - (1 + length(others) / 2 / below)^(-1 / stats::median(others)))^(below - 1)
}

# The numbers at either end of a column that look like codes and lie where its others hardly reach.
codes_apart <- function(values) {
  values <- values[is.finite(values)]
  codes <- numeric(0)
  repeat {
    found <- c(codes_above(values, 1), codes_above(values, -1))
    if (length(found) == 0) return(codes)
    codes <- c(codes, found)
    values <- values[!values %in% found]
  }
}

# Of the largest numbers (with "side" -1 of the smallest) the few that are codes: those that the others have least chance to reach.
codes_above <- function(values, side) {
  ends <- sort(unique(side * values), decreasing = TRUE)
  ends <- utils::head(ends, max(0, min(10, length(ends) - 2)))
  ends <- ends[cumsum(!vapply(side * ends, looks_like_code, NA)) == 0]
  chance <- vapply(ends, function(from) chance_of(side * values, from, side), 0)
  if (any(chance < 0.001)) side * ends[seq_len(which.min(chance))]
}

# 7 to 9; 77, 88 and 95 to 99, and so on with more digits, also as 99.9; below 0 every digit.
looks_like_code <- function(value) {
  digits <- gsub("[^0-9]", "", format(abs(value), digits = 15, scientific = FALSE))
  if (value != trunc(value)) return(grepl("^(7{3,}|8{3,}|9{3,})$", digits))
  grepl("^(7+|8+|9+|9+[5-8])$", digits) || value < 0 && nchar(digits) == 1
}

# The chance that numbers like those below "from" reach there, look like codes and equal one another. Their upper half tells how far
# they reach: from one such stretch to the next, so many fewer are left as it holds. Where they are skewed, as incomes are, their
# logarithms tell it.
chance_of <- function(values, from, side) {
  far <- values[values >= from]
  others <- values[values < from]
  if (length(far) > length(others)) return(1)
  middle <- stats::median(others)
  lowest <- min(others)
  edge <- max(others)
  below_zero <- side < 0 && from > 0 && edge <= 0
  # Databases write nines where no value can be.
  if (grepl("^(-9+|999+)$", side * from) && (below_zero || from - edge > edge - lowest)) return(0)

  step <- stats::median(diff(sort(unique(others))))
  skewed <- side > 0 && lowest >= 0 && edge - middle > 2 * (middle - lowest)
  scale <- if (skewed) log1p else identity
  reach <- max(scale(edge) - scale(middle), (scale(edge) - scale(lowest)) / 4, scale(edge) - scale(edge - step))
  empty <- scale(from - step) - scale(edge)
  there <- (1 + length(others) / 2 / length(far))^(-min(length(far), 10) * empty / reach)
  if (there > 0.1) return(1)
  looks <- min(1, 7 / (from - middle))
  equal <- if (anyDuplicated(far)) 1 / max(1, from - edge) else 1
  there * looks * equal * (if (below_zero) 0.2 else 1)
}
