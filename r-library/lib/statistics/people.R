# Who each row of a table is about, where a person may have several rows and be written in several ways.

# The column that names people, or NULL: one called as in data/person-columns.txt, else one of values such as "sub-01", else
# one called such as "ID do paciente". A mere count of the rows gives way to any other.
tv_person_column <- function(data) {
  known <- tv_read_lines(file.path(Sys.getenv("TV_LIB_DIR"), "data", "person-columns.txt"))
  keys <- tv_column_key(names(data))
  found <- match(known, keys)
  found <- c(found[!is.na(found)], which(vapply(data, looks_like_people, NA)), which(tv_called(names(data), PEOPLE) | keys %in% RECORDS))
  # Of two values a column called "paciente" tells who is one.
  found <- names(data)[unique(found[vapply(data[found], function(values) length(unique(values)) != 2 || nrow(data) < 5, NA)])]
  count <- vapply(data[found], tv_counts_rows, NA)
  if (length(found)) c(found[!count], found)[1]
}

PEOPLE <- c(
  "participante", "participant", "sujeito", "sujeto", "subject", "paciente", "patient", "voluntario", "volunteer", "individuo",
  "individual", "pessoa", "persona", "person", "prontuario"
)
RECORDS <- c("record_id", "ids", "nome")

looks_like_people <- function(values) {
  if (is.numeric(values)) return(FALSE)
  values <- values[!is.na(values)]
  length(values) > 0 && mean(grepl("^sub-[a-z0-9]+$", values, ignore.case = TRUE)) >= 0.9
}

# A key for the person of each row, NA where nobody is named: "sub-001", "SUB_1" and "1" have the same one, "1-12" and "11-2"
# don't.
tv_person_keys <- function(identifiers) {
  text <- trimws(tv_as_text(identifiers))
  key <- gsub("[^\\p{L}\\p{N}]+", "-", tv_without_accents(text), perl = TRUE)
  key <- sub("^sub(-|(?=[0-9]))(?=.)", "", key, perl = TRUE)
  key <- gsub("(?<![0-9])0+(?=[0-9])", "", key, perl = TRUE)
  key <- gsub("(?<![0-9])-|-(?![0-9])", "", key, perl = TRUE)
  ifelse(is.na(text) | !nzchar(text), NA, ifelse(nzchar(key), key, text))
}

# Identifiers as texts, each person's as it is first written.
tv_one_spelling <- function(identifiers) {
  key <- tv_person_keys(identifiers)
  tv_as_text(identifiers)[match(key, key)]
}

# A number for the person of each row. Rows that name nobody, and all without such a column, are each a person's own.
tv_people <- function(data, column = tv_person_column(data)) {
  key <- if (is.null(column)) rep(NA, nrow(data)) else tv_person_keys(data[[column]])
  key <- ifelse(is.na(key), paste("\r", seq_along(key)), key)
  match(key, unique(key))
}

# For a card that takes one row a person: where somebody has several of the used rows (numbers, or TRUE and FALSE), the result
# begins with how many people they are of, and with "then": what follows from it and what to do. Gives the sentence, or NULL.
tv_warn_repeated <- function(data, used = seq_len(nrow(data)), column = tv_person_column(data), then = ONE_ROW) {
  if (is.null(column)) return(invisible())
  data <- data[used, , drop = FALSE]
  person <- tv_people(data, column)
  people <- length(unique(person))
  if (people == nrow(data)) return(invisible())
  site <- setdiff(tv_site_column(data), column)
  again <- if (length(site)) {
    places <- unique(data.frame(person, site = tv_labels(data[[site]]))[!is.na(data[[site]]), ])
    places$person[duplicated(places$person)]
  }
  several <- length(again) > 0
  repeated$told <- paste0("linhas, de ", if (several) paste(people, "a "), tv_counted(people + length(again), "pessoa", "pessoas"))
  tv_warn_first(
    nrow(data), " linhas são de ", tv_counted(people, "pessoa", "pessoas"), " (coluna “", column, "”)",
    if (several) paste0(", ou de ", people + length(again), " se cada lugar (coluna “", site, "”) numera as suas"), then,
    if (several) {
      paste0(
        " “", tv_as_text(data[[column]])[match(again[1], person)], "” tem linhas de mais de um lugar: se são pessoas diferentes, dê a ",
        "cada uma um identificador próprio."
      )
    }
  )
}

repeated <- new.env()

# The metric "Participantes" of such a card, after tv_warn_repeated(): where rows aren't people it says so.
tv_tell_participants <- function(used, all) {
  told <- c(repeated$told, tv_out_of(used, all))
  tv_metric("Participantes", used, description = if (length(told)) paste(told, collapse = "; "))
}

ONE_ROW <- paste(
  ", e esta análise conta cada linha como uma pessoa: os intervalos saem estreitos demais, e o acaso passa por achado bem mais",
  "vezes do que ela promete.",
  "Deixe uma linha por pessoa, como a da primeira visita ou a média delas, ou use o cartão “Modelo para medidas repetidas”."
)

# The numeric columns that may be measures, where nobody chose any: all but those in "besides" and what only numbers or names
# people, rows and sites.
tv_measures <- function(data, besides = NULL) {
  names <- setdiff(tv_numeric_cols(data), besides)
  codes <- vapply(data[names], tv_counts_rows, NA) | tv_names_site(names) | tv_called(names, c(PEOPLE, RECORDS, ROWS)) |
    grepl("(^|_)id(_|$)", tv_column_key(names))
  if (any(codes)) tv_log("Não entraram por parecerem códigos: ", tv_listed(paste0("“", names[codes], "”")), ".")
  names[!codes]
}

ROWS <- c("registro", "linha", "row", "index", "indice")

# Values as people read them: R would write the participant 100000 as 1e+05.
tv_as_text <- function(values) {
  if (!is.numeric(values)) return(as.character(values))
  ifelse(is.na(values), NA, format(values, digits = 15, scientific = FALSE, trim = TRUE, drop0trailing = TRUE))
}
