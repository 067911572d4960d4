# Numbers that stand for a missing value, as many databases export them.

CODES <- c(-9, -99, -999, -9999, 999, 9999)

# The table without such codes in these columns: where they lie further from every other value than those span, or are the only
# ones below 0, or the only numbers among texts. The result begins with the columns and how many there were.
tv_without_codes <- function(data, columns) {
  found <- character(0)
  for (name in intersect(columns, names(data))) {
    code <- missing_codes(data[[name]])
    if (!any(code)) next
    told <- tv_enumeration(sub("-", "\u2212", sort(unique(tv_as_text(data[[name]][code])))))
    found <- c(found, paste0(sum(code), " em “", name, "” (", told, ")"))
    data[[name]][code] <- NA
  }
  if (length(found)) {
    tv_warn_first(
      "Contaram como dados ausentes, por parecerem códigos: ", tv_enumeration(found), ". Se são valores de verdade, confira a tabela."
    )
  }
  data
}

missing_codes <- function(values) {
  if (!is.numeric(values)) {
    numbers <- suppressWarnings(as.numeric(values))
    return(numbers %in% CODES & all(is.na(numbers) | numbers %in% CODES) & !all(is.na(values) | !is.na(numbers)))
  }
  code <- values %in% CODES
  others <- values[!code & !is.na(values)]
  if (!any(code) || length(others) == 0) return(logical(length(values)))
  span <- range(others)
  away <- pmax(span[1] - values, values - span[2])
  code & (away > diff(span) | values < 0 & span[1] >= 0)
}
