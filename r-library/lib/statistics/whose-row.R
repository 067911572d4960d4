# Whose each row of a table is, where the people are known already, by the names of their files. The application's cohorts know it
# by the same rule (main/cohorts/whose-row.ts), and both are tried with the cases of tests/whose-row.tsv.

# The column that names the people is the one whose values fit most of them, whatever it is called. "find" tells for some identifiers
# whose files they name, as tv_people_in_names() does. "column" is the one that somebody chose. Gives NULL when none fits, or
#
#   column its name
#   row    for each row the number of its person's first file, NA for nobody of them
#   file   the same for each file
#   name   the person of each row as the table first writes it
#   visit  what the identifiers themselves say of the rows' visits, NA for nothing
#   below  so many rows without an identifier are of the person above them, as merged cells leave it
#   alike  identifiers of which several may mean one person, by that person
#   doubted a column that is called as people are but names none of these, where the one that does may count something else; else NULL
tv_row_owners <- function(data, find, column = NULL) {
  traits <- tv_traits(data)
  if (!is.null(column)) return(candidate_in(column, data, traits, find, is_chosen = TRUE))
  found <- Filter(Negate(is.null), lapply(names(data), candidate_in, data, traits, find))
  is_surest <- names(data)[tv_column_key(names(data)) == SUREST]
  if (length(is_surest)) found <- Filter(function(one) !one$counts || one$column %in% is_surest, found)
  if (length(found) == 0) return(NULL)
  chosen <- choose_owners(found)
  fitting <- vapply(found, function(one) if (one$named > 0) one$column else "", "")
  others <- setdiff(names(data)[tv_names_people(names(data)) & tv_called_as_people(data) > 0], fitting)
  may_count <- chosen$counts || !chosen$exact && !called_as_people(chosen$column)
  if (may_count && !chosen$column %in% is_surest && length(others)) chosen$doubted <- others[1]
  with_people(chosen, found)
}

# Where the number of an exam or image finds the rows, another column may say whose they are.
with_people <- function(chosen, found) {
  people <- function(one) length(unique(one$name))
  of_people <- Filter(function(one) {
    called_as_people(one$column) && people(one) < people(chosen) && all(same(one$file[chosen$row], one$row) | is.na(chosen$row))
  }, found)
  if (length(of_people)) chosen[c("column", "name")] <- of_people[[1]][c("column", "name")]
  chosen
}

same <- function(one, other) !is.na(one) & !is.na(other) & one == other

SUREST <- "participant_id"

# Dates name exams, and give way to any column of people, and mere numbers to what is written as the files are. Of columns that name
# about as many people, a number of each exam gives way to one of people who have several, a count of the rows to one that is called as
# people are or names them several times, whatever isn't called so to what is, such as the order of the scans, then what only some rows
# hold, such as somebody's brother. Those that are left have to agree.
choose_owners <- function(found) {
  of <- function(what, some = found) vapply(some, `[[`, found[[1]][[what]], what)
  dated <- of("dated")
  if (!all(dated)) found <- found[!dated]
  most <- max(of("named"))
  found <- found[of("named") >= 0.5 * most]
  surest <- which(tv_column_key(of("column")) == SUREST)
  if (length(surest)) return(found[[surest[1]]])
  # The folders "antes" and "depois" of three people are exact, too.
  exact <- of("exact") & !of("counts") & of("named") > 0.75 * most & of("filled") >= 0.9 * max(of("filled"))
  if (any(exact)) found <- found[exact]
  rivals <- found[of("named") >= 0.9 * max(of("named"))]
  prefer <- function(test) if (any(test)) rivals[test] else rivals
  rivals <- prefer(of("proven", rivals))
  called <- called_as_people(of("column", rivals))
  counts <- of("counts", rivals)
  if (any((called | of("repeats", rivals)) & !counts)) rivals <- prefer(!counts)
  rivals <- prefer(called_as_people(of("column", rivals)))
  sure <- of("proven", rivals) | !of("repeats", rivals)
  filled <- of("filled", rivals)
  rivals <- prefer(filled >= 0.9 * max(filled[sure], -Inf))
  first <- rivals[[which.max(of("named", rivals))]]
  for (other in rivals) {
    # An image's number and its person's agree.
    within <- same(first$file[other$row], first$row) | same(other$file[first$row], other$row)
    apart <- which(first$row != other$row & !within)
    if (length(apart) == 0) next
    tv_fail(
      "As colunas “", first$column, "” e “", other$column, "” da tabela levam a pessoas diferentes, como na linha ", apart[1], " (“",
      first$name[apart[1]], "” e “", other$name[apart[1]], "”). Dê o nome participant_id à que diz de quem é cada linha."
    )
  }
  first
}

# Also as in "Nº do participante" and "patient number".
called_as_people <- function(names) {
  number <- "n|no|nr|num|numero|number|id|cod|codigo|code"
  number_of <- paste0("^(", number, ")_((d[aeo]|del|of)_)?|_(", number, ")$")
  tv_names_people(names) | tv_names_people(gsub(number_of, "", tv_column_key(names), perl = TRUE))
}

# A column that may name the people, with what choose_owners() asks of it. NULL for one that names nobody, or that fits people as
# ages, scores and sites may.
candidate_in <- function(column, data, traits, find, is_chosen = FALSE) {
  cells <- data[[column]]
  identifiers <- identifiers_in(cells)
  if (sum(!is.na(identifiers)) < max(1, sum(!is.na(cells)) / 2)) return(NULL)
  # "ABC-01-002" holds its centre, too.
  if (!is_chosen && tv_names_site(column)) return(NULL)
  if (!is_chosen && numbers_rows(column) && all(grepl("^[0-9]+$", identifiers[!is.na(identifiers)]))) return(NULL)
  traits <- traits[setdiff(names(traits), column)]
  merged <- tv_with_merged(identifiers, data[names(data) != column])
  read <- best_reading(merged$text, find)
  is_called <- tv_names_people(column)
  dated <- are_dates(identifiers)
  if (read$named == 0 && !(is_called && length(read$alike))) return(NULL)

  known <- read$name[!is.na(read$name)]
  fitting <- max(mean(!is.na(read$file)), if (is_called) read$named / length(unique(known)))
  is_exact <- read$exact || read$named == 0
  # Ages, scores and dates fit a few people by chance.
  if (!is_chosen && fitting < 0.5 && (is.numeric(cells) && !is_exact || dated)) return(NULL)
  repeats <- length(unique(known)) < 0.9 * length(known)
  kept <- tv_kept_within(traits, read$name)
  if (!is_chosen && repeats && any(kept$differs & !kept$in_turn)) return(NULL)
  proven <- repeats && tv_proven(c(kept$chance, tv_visits_apart(data, read$name)))
  # Codes of sites and visits, such as S1 and V2, fit many.
  if (!is_chosen && !is_exact && fitting < 0.9 && repeats && !proven && !is_called) return(NULL)
  read$exact <- is_exact
  c(read, list(
    column = column, below = merged$below, filled = length(known), repeats = repeats, proven = proven, counts = counts_rows(cells),
    dated = dated
  ))
}

# As texts; NA for what is no identifier, such as 1.5 and a whole report.
identifiers_in <- function(cells) {
  if (is.numeric(cells)) cells[which(cells != trunc(cells) | cells < 0)] <- NA
  text <- trimws(tv_as_text(cells))
  replace(text, which(!nzchar(text) | nchar(text) > 128), NA)
}

are_dates <- function(identifiers) !anyNA(tv_read_moments(unique(identifiers[!is.na(identifiers)]))$date)

# The identifiers as they are, or without the visits that they hold, whichever fits more people.
best_reading <- function(identifiers, find) {
  texts <- unique(identifiers[!is.na(identifiers)])
  best <- whom_named(texts, find)
  for (parts in if (!all(grepl("^[0-9]+$", texts))) tv_without_visits(texts)) {
    if (all(is.na(parts$visit)) || best$named > 0 && !anyDuplicated(parts$name)) next
    read <- whom_named(parts$name, find, parts$visit)
    if (read$named > best$named) best <- read
  }
  of_rows <- c("name", "visit", "row")
  replace(best, of_rows, lapply(best[of_rows], `[`, match(identifiers, texts)))
}

# Whom some names mean, and how many people are "named" by them.
whom_named <- function(names, find, visit = rep(NA_character_, length(names))) {
  texts <- unique(names)
  found <- find(texts)
  text <- found$text[match(names, texts)]
  # Files of nobody in the table aren't those of a name that means nobody.
  first_file <- function(text) match(text, found$file, incomparables = NA)
  file <- first_file(found$file)
  list(
    name = texts[text], visit = visit, row = first_file(text), file = file, named = length(unique(file[!is.na(file)])),
    exact = found$exact, alike = found$alike
  )
}

# Whether each row's number is the one after that of the row before.
counts_rows <- function(cells) {
  numbers <- suppressWarnings(as.numeric(cells[!is.na(cells)]))
  !anyNA(numbers) && all(numbers == trunc(numbers)) && all(diff(numbers) == 1)
}

# Whether a column is called as one of numbers of rows is, by people or by programs that leave it without a name.
numbers_rows <- function(column) grepl("^(coluna_\\d+|unnamed.*|linha|row|index|[ií]ndice)$", column, ignore.case = TRUE)
