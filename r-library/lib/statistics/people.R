# Who each row of a table is about, where a person may have several rows and be written in several ways.

# Whom and which visit each row is about, as a column names them. Gives, with an element for each row,
#
#   person a key, NA for nobody: "sub-001", "SUB_1" and 1 have the same one, as tv_person_keys() gives it for any other text
#   name   the person as the table first writes it, without the visit
#   visit  what the identifier itself says of the visit, as it is written: "1" of "sub-01_ses-1", "a" of "P01a" where there is
#          a "P01b"; NA where it says nothing
#
# and "below", the number of rows without a code that are of the person above them, as merged cells leave it. Give the whole
# table: of a part of its rows nobody could tell that.
tv_named_rows <- function(data, column) {
  traits <- traits_of(data[setdiff(names(data), column)])
  text <- trimws(tv_as_text(data[[column]]))
  text[!nzchar(text)] <- NA
  below <- merged_below(text, traits)
  if (any(below)) text <- text[!is.na(text)][cumsum(!is.na(text))]
  parts <- parts_of(text, traits)
  person <- tv_person_keys(parts$name)
  list(person = person, name = parts$name[match(person, person)], visit = parts$visit, below = sum(below))
}

# Which rows without a code are of the person above them: each person's first row holds the code, and the others were merged with
# it. A few gaps are somebody unknown, unless what hardly changes in a person tells otherwise.
merged_below <- function(text, traits) {
  gap <- is.na(text)
  if (sum(gap) < 2 || gap[1] || anyDuplicated(text[!gap])) return(logical(length(text)))
  kept <- kept_within(traits, cumsum(!gap))
  merged <- kept$differ == 0 && (mean(gap) >= 0.25 || kept$chance < 0.01)
  gap & merged
}

# Identifiers parted into the person's name and the visit.
parts_of <- function(text, traits) {
  whole <- list(name = text, visit = rep(NA_character_, length(text)))
  found <- unique(text[!is.na(text)])
  bids <- tv_bids_entities(found)
  if (length(found) && mean(!is.na(bids$sub)) >= 0.9) {
    name <- ifelse(is.na(bids$sub), found, paste0("sub-", bids$sub))
    return(list(name = name[match(text, found)], visit = bids$ses[match(text, found)]))
  }
  # Where visits are in the identifiers, these hardly repeat.
  if (length(found) < 0.9 * sum(!is.na(text))) return(whole)
  for (form in WITH_VISIT) {
    fits <- grepl(form, text, perl = TRUE)
    if (mean(fits[!is.na(text)]) < 0.3) next
    part <- function(name) sub(form, c(name = "\\1", visit = "\\2")[[name]], text[fits], perl = TRUE)
    parts <- whole
    parts$name[fits] <- part("name")
    parts$visit[fits] <- part("visit")
    if (are_visits(parts, traits)) return(parts)
  }
  whole
}

# A date, letters with or without a number after one, as in "P01a", "P01_T2" and "P01 visita 2", and any last part.
WITH_VISIT <- c(
  "^(.+?)[-_ ./]+((?:19|20)\\d{6}|\\d{4}-\\d\\d-\\d\\d|\\d\\d[-./]\\d\\d[-./]\\d{4})$",
  "^(.*\\d)[-_ ./]*(\\p{L}+[-_ .]*\\d*)$",
  "^(.+)[-_ ./]+([^-_ ./]+)$"
)

# Many people have a few visits each, nobody one twice, and none changes sex or group. In "site-number" a few sites have many people.
are_visits <- function(parts, traits) {
  person <- tv_person_keys(parts$name)
  visits <- length(unique(tolower(parts$visit)))
  people <- length(unique(person))
  again <- length(unique(person[duplicated(person)]))
  dated <- all(grepl("\\d{4}", parts$visit))
  again >= max(3, people / 10) && (dated || visits <= people / 2) && visits > 1 && kept_within(traits, person)$differ == 0
}

# --- What hardly changes in a person ---

# Sex, birth and group, each as a number from 1 on. A group such as "pré" and "pós" tells of visits.
traits_of <- function(data) {
  keys <- tv_column_key(names(data))
  found <- grepl("(^|_)(sexo?|genero)(_|$)|gender|nasc|nacim|birth|dob", keys) | tv_names_group(names(data))
  traits <- lapply(data[found], function(values) {
    levels <- unique(values[!is.na(values)])
    if (length(levels) > 1 && !tv_names_moments(levels)) match(tolower(values), unique(tolower(levels)))
  })
  Filter(Negate(is.null), traits)
}

# How well rows with the same key agree in each of these: "differ", how many traits aren't the same within nearly each value that
# several rows have, and "chance", how probable such an agreement were if rows fell together at random.
kept_within <- function(traits, key) {
  differ <- 0
  chance <- 1
  for (trait in traits) {
    known <- !is.na(trait) & !is.na(key)
    first <- match(key[known], key[known])
    later <- which(first != seq_along(first))
    if (length(later) == 0) next
    same <- trait[known][later] == trait[known][first[later]]
    of_each <- rowsum(cbind(same, 1), first[later])
    kept <- sum(of_each[, 1] >= 0.9 * of_each[, 2])
    alike <- sum((tabulate(trait[known]) / sum(known))^2)
    if (kept < 0.9 * nrow(of_each)) differ <- differ + 1
    chance <- chance * stats::pbinom(kept - 1, nrow(of_each), alike, lower.tail = FALSE)
  }
  list(differ = differ, chance = chance)
}

# The column that names people, or NULL: one called as in data/person-columns.txt, else one of values such as "sub-01", else
# one called such as "ID do paciente". A mere count of the rows gives way to any other.
tv_person_column <- function(data) {
  known <- readLines(file.path(Sys.getenv("TV_LIB_DIR"), "data", "person-columns.txt"))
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
  key <- if (is.null(column)) rep(NA, nrow(data)) else tv_named_rows(data, column)$person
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
