# Numbers that stand for a missing value, as questionnaires, registers and databases write them: 9, 99, −1, −999.

# The table without such codes in these columns. The result begins with the columns and how many there were, and with what
# tv_read_measures() found in them that is no number. Columns that say whose a row is keep what they have, and so does the time of
# "visits" what many rows have: a planned visit may lie before the start.
tv_without_codes <- function(data, columns, visits = NULL) {
  columns <- intersect(columns, names(data))
  found <- lapply(stats::setNames(nm = columns), function(name) {
    values <- data[[name]]
    if (!is.numeric(values)) return(list(codes = codes_among_texts(values)))
    found <- tv_codes_apart(values)
    if (!name %in% visits) return(found)
    count <- table(values)
    lapply(found, function(numbers) numbers[count[as.character(numbers)] < max(count) / 2])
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
    # As the cells have them, so that people find them.
    values <- gsub(".", ",", tv_as_text(sort(codes[[name]])), fixed = TRUE)
    paste0(sum(data[[name]] %in% codes[[name]]), " em “", name, "” (", tv_enumeration(values), ")")
  })
  if (length(told)) tv_warn_first(what, ": ", tv_enumeration(unlist(told)), ". ", advice)
}

# Beside "6a" and "6b" a 7 is a label, too.
codes_among_texts <- function(values) {
  if (any(grepl("^[0-9]+\\p{L}$", values, perl = TRUE))) return(NULL)
  numbers <- suppressWarnings(as.numeric(values))
  codes <- unique(values[!is.na(numbers)])
  few <- length(codes) > 0 && sum(!is.na(numbers)) < sum(is.na(numbers) & !is.na(values))
  if (few && all(tv_written_as_code(as.numeric(codes)))) codes
}
