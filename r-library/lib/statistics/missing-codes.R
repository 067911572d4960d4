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
  found <- Filter(function(numbers) length(unlist(numbers)) > 0, found)
  if (length(found)) {
    found <- found[setdiff(names(found), tv_row_columns(data))]
    codes <- lapply(found, `[[`, "codes")
    what <- "Contaram como valores, mas talvez sejam códigos de dado ausente ou erros de digitação"
    tell_codes(data, lapply(found, `[[`, "doubtful"), what, "Se forem, corrija-os na tabela ou deixe essas células vazias, e execute de novo.")
    what <- "Contaram como dados ausentes, por parecerem códigos"
    tell_codes(data, codes, what, "Confira-os na tabela: se forem valores de verdade, este resultado não os inclui.")
    for (name in names(codes)) data[[name]][data[[name]] %in% codes[[name]]] <- NA
  }
  unread <- Filter(length, attr(data, "unread")[columns])
  told <- vapply(unread, function(texts) tv_listed(paste0("“", unique(texts), "”"), 5), "")
  what <- "Contaram como dados ausentes, por não serem números"
  tell(lengths(unread), told, what, "Se algum for um número, corrija-o na tabela e execute de novo.")
  unsure <- attr(data, "unsure")[columns]
  unsure <- unsure[!is.na(unsure)]
  if (length(unsure)) {
    tv_warn_first(
      "Contaram com casas decimais, mas talvez a vírgula ou o ponto separe milhares: ", tv_enumeration(paste0("“", unsure, "” em “", names(unsure), "”")),
      ". Se for assim, tire da tabela a vírgula ou o ponto desses números e execute de novo."
    )
  }
  data
}

# Columns that say whose a row is, from where, or which visit: what looks like a code in them is one of theirs.
tv_row_columns <- function(data, person = tv_person_column(data)) {
  names <- names(data)
  unique(c(person, tv_visit_column(data), names[tv_names_site(names) | grepl("(^|_)ids?(_|$)", tv_column_key(names))]))
}

tell_codes <- function(data, codes, what, advice) {
  codes <- Filter(length, codes)
  count <- vapply(names(codes), function(name) sum(data[[name]] %in% codes[[name]]), 0L)
  # As the cells have them, so that people find them.
  told <- vapply(codes, function(values) {
    texts <- gsub(".", ",", tv_as_text(sort(values)), fixed = TRUE)
    if (length(texts) > 6) tv_listed(texts, 5) else tv_enumeration(texts)
  }, "")
  tell(count, told, what, advice)
}

tell <- function(count, told, what, advice) {
  if (length(told)) tv_warn_first(what, ": ", tv_enumeration(paste0(count, " em “", names(told), "” (", told, ")")), ". ", advice)
}

# What a quarter of the rows have is a label, and so is 7 beside "6a" and "6b".
codes_among_texts <- function(values) {
  values <- values[!is.na(values)]
  texts <- unique(values)
  codes <- texts[!is.na(suppressWarnings(as.numeric(texts)))]
  labels <- any(grepl("^[0-9]+\\p{L}$", texts, perl = TRUE))
  if (!labels && sum(values %in% codes) <= max(1, length(values) / 4) && all(tv_written_as_code(as.numeric(codes)))) codes
}
