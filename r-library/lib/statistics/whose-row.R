# Whose each row of a table is, where the people are known already, by the names of their files. The application's cohorts know it
# by the same rule (main/cohorts/whose-row.ts), and both are tried with the cases of tests/whose-row.tsv.

# Of the columns that name people of these files participant_id tells whose the rows are; else one that is written as the files are, then one
# that is called as people are, then the one that names more people and rows. Others that are as good have to agree. What is neither written nor
# called so, such as an order, an age or a date, has to fit (nearly) everybody, and sites, groups and treatments name nobody. Where no
# column does, numbers in the first one do if they name at least half of the people, and no other column's do: numbers of five digits and more,
# which are nobody's by chance, or a list with gaps, such as 1, 2, 4.
#
# "find" tells for some identifiers whose files they name, as tv_people_in_names() does. "column" is the one that somebody chose, and "table"
# what the file is called. Gives NULL when none fits, or
#
#   column its name
#   row    for each row the number of its person's first file, NA for nobody of them
#   file   the same for each file
#   name   the person of each row as the table first writes it
#   visit  what the identifiers themselves say of the rows' visits, NA for nothing
#   below  so many rows without an identifier are of the person above them, as merged cells leave it
#   alike  identifiers of which several may mean one person, by that person
#   unlike a column that shows that rows of one identifier are of several people; else NULL
#   doubted a column that is called as people are but names none of these, where the one that does may count something else; else NULL
tv_row_owners <- function(data, find, column = NULL, table = "tabela") {
  names <- names(data)
  places <- data[tv_names_site(names) | tv_names_group(names)]
  facts <- tv_facts(data)
  # Beside participant_id mere numbers mean nobody, nor do numbers of rows, which programs leave without a name.
  is_surest <- tv_column_key(names) == SUREST
  numbers <- names[if (any(is_surest)) is_surest else !tv_names_any(names, "row")]
  found <- Filter(Negate(is.null), lapply(if (is.null(column)) names else column, named_by, data, places, facts, find, numbers, !is.null(column)))
  half <- Filter(function(one) one$is_half, found)
  found <- Filter(function(one) !one$is_half, found)
  if (length(found) == 0 && length(half) == 1 && half[[1]]$column == numbers[1] && may_lack(half[[1]])) found <- half
  if (length(found) == 0) return(NULL)
  best <- surest_of(found)
  tv_stop_at_rivals(best, "name", data, table, "pessoas", "participant_id à que diz de quem é")
  first <- best[[1]]
  if (!is.null(first$unlike)) stop_at_numbers(first, data, table)
  if (is.null(column) && !first$exact && !first$surest && first$called < 2) {
    called <- names(data)[tv_names_people(names(data)) & tv_called_as_people(data) > 0]
    first$doubted <- c(setdiff(called, vapply(found, `[[`, "", "column")), list(NULL))[[1]]
  }
  with_people(first, found)
}

# The best of several columns, with those that are as good. What holds dates, is called as visits are, or names less than half as many people, comes last.
surest_of <- function(found) {
  of <- function(what) vapply(found, function(one) as.numeric(one[[what]]), 0)
  fewer <- function(what, share = 0.9) of(what) < share * max(of(what))
  rank <- data.frame(of("tells_when"), fewer("people", 0.5), -of("surest"), -of("exact"), -of("called"), fewer("people"), fewer("rows"))
  key <- do.call(paste, rank)
  found[key == key[do.call(order, rank)[1]]]
}

# Stops where the first of some columns that are as good leads to other people or sessions ("what") than the next: each has the number of these for
# every "row", and under "told" what stands there. "name" says what to call the right column.
tv_stop_at_rivals <- function(columns, told, data, table, what, name) {
  first <- columns[[1]]
  for (other in columns[-1]) {
    apart <- which(first$row != other$row)[1]
    if (is.na(apart)) next
    tv_fail(
      "Em “", table, "”, as colunas “", first$column, "” e “", other$column, "” levam a ", what, " diferentes, como “", first[[told]][apart], "” e “",
      other[[told]][apart], "” na linha ", rownames(data)[apart], ", sem contar a dos títulos. Dê o nome ", name, " cada linha."
    )
  }
}

SUREST <- "participant_id"

# Where the number of an exam or image finds the rows, another column may say whose they are.
with_people <- function(first, found) {
  for (other in found) {
    is_coarser <- other$called > 1 && other$people < first$people && !any(other$file[first$row] != other$row, na.rm = TRUE)
    if (is_coarser) return(replace(first, c("column", "name"), other[c("column", "name")]))
  }
  first
}

# Whom the identifiers of one column name, and how well. NULL for nobody. "numbers" are the columns in which mere numbers may be people.
named_by <- function(column, data, places, facts, find, numbers, is_chosen) {
  called <- tv_names_people(column)
  # Files of the controls may lie in a folder of their own.
  if (!is_chosen && !called && (tv_names_site(column) || tv_names_group(column))) return(NULL)
  cells <- data[[column]]
  identifiers <- identifiers_in(cells)
  if (sum(!is.na(identifiers)) < max(1, sum(!is.na(cells)) / 2)) return(NULL)
  merged <- tv_with_merged(identifiers, data[names(data) != column])
  read <- best_reading(merged$text, find)
  facts <- tv_facts_beside(facts, column)
  # "sub-01" is one person.
  anew <- if (!(read$sure && fits(read))) read_with_places(merged$text, places[names(places) != column], facts, find)
  shared <- anew$shared
  if (!is.null(anew$read)) read <- anew$read
  if (read$people == 0 && !(called && (length(read$alike) || !is.null(shared)))) return(NULL)
  are_dates <- !called && !anyNA(tv_dates(unique(identifiers[!is.na(identifiers)])))
  read$exact <- read$exact && !are_dates
  is_half <- !is_chosen && !read$exact && !called && !fits(read)
  if (!is_chosen && !read$exact && !column %in% numbers || is_half && !(fits(read, 0.5) && tv_are_apart(read$name, facts))) return(NULL)
  kept <- tv_kept_within(facts$traits, read$name)
  unlike <- c(shared, rownames(kept)[kept$differs & !kept$in_turn])
  # Scores, cages and sites are nobody.
  if (!called && length(unlike) && is.null(shared)) return(NULL)
  c(read, list(
    column = column, below = merged$below, rows = sum(!is.na(read$row)),
    # A mere count of the rows, or initials, which two people may share, give way to what else is called so.
    called = called * (2 - (counts_rows(cells) || tv_names_any(column, "name"))), surest = tv_column_key(column) == SUREST,
    # "Scan" may name everybody as "sub-01" does.
    tells_when = are_dates || !called && tv_is_heading_of("visits", column) && !(read$sure && read$exact && fits(read)),
    unlike = if (length(unlike)) unlike[1], is_half = is_half
  ))
}

fits <- function(read, least = 0.9) mean(!is.na(read$file)) >= least

# Where groups or sites number their people anew: how the identifiers "read" together with the first of these that the files' names have; else
# the column by which one number is "shared" by several people.
read_with_places <- function(identifiers, places, facts, find) {
  shared <- NULL
  while (!is.null(anew <- tv_numbered_anew(tv_person_keys(identifiers), places, facts))) {
    place <- unlist(anew)[1]
    read <- read_together(identifiers, places[place], find)
    if (!is.null(read)) return(list(read = read))
    shared <- c(shared, anew$place, anew$doubt)[1]
    places <- places[names(places) != place]
  }
  list(shared = shared)
}

# The identifiers together with the group or site that numbers them anew, where the files' names have both: side by side, as in "HC01", or
# apart, as in "HC/T1_01". Else NULL.
read_together <- function(identifiers, place, find) {
  group <- tv_as_text(place[[1]])
  known <- !is.na(identifiers) & !is.na(group)
  are_words <- all(grepl("\\D", group[known]))
  # In "HC_01_1" the 1 is no diagnosis, but in "01-001" the first 01 is the centre.
  if (!are_words && !tv_names_site(names(place))) return(NULL)
  # "Controle" is in "controles/01.nii".
  for (written in if (are_words) list(group, paste0(group, "s"), sub("s$", "", group)) else list(group)) {
    read <- best_reading(ifelse(known, paste(written, identifiers), NA), find, may_hold_visits = FALSE)
    if (!fits(read) && are_words) read <- read_apart(identifiers, written, find)
    if (!fits(read)) next
    read$name <- ifelse(known, paste0(identifiers, " (", tv_labels(place[[1]]), ")"), NA)
    return(read)
  }
}

read_apart <- function(identifiers, groups, find) {
  numbers <- unique(identifiers)
  kinds <- unique(groups)
  own <- paste(match(identifiers, numbers), match(groups, kinds))
  file <- paste(find(numbers)$file, find(kinds)$file)
  file[!file %in% own] <- NA
  list(
    visit = rep(NA_character_, length(own)), row = match(own, file), file = match(file, file, incomparables = NA),
    people = length(unique(file[!is.na(file)])), exact = FALSE, alike = list(), sure = FALSE
  )
}

stop_at_numbers <- function(found, data, table) {
  kinds <- split(tv_as_text(data[[found$unlike]]), found$name)
  again <- Filter(function(own) length(unique(own[!is.na(own)])) > 1, kinds)[1]
  tv_fail(
    "Em “", table, "”, “", found$column, "” dá o mesmo número a pessoas diferentes, como ", names(again), " em ",
    tv_enumeration(paste0("“", utils::head(unique(again[[1]]), 3), "”")), " (coluna “", found$unlike, "”). Inclua ",
    "nela uma coluna participant_id com um código que seja só de cada pessoa, como está no nome dos arquivos ou da pasta dela."
  )
}

# As texts; NA for what is no identifier, such as 1.5 and a whole report.
identifiers_in <- function(cells) {
  if (is.numeric(cells)) cells[which(cells != trunc(cells) | cells < 0)] <- NA
  text <- trimws(tv_as_text(cells))
  replace(text, which(!nzchar(text) | nchar(text) > 128), NA)
}

# The identifiers as they are, or without the visits that they hold, whichever fits more people. Where both fit all files, as "P01_pré" fits
# "P01/pré/T1.nii", they hold visits if they end as moments are called.
best_reading <- function(identifiers, find, may_hold_visits = !all(grepl("^[0-9]+$", identifiers[!is.na(identifiers)]))) {
  texts <- unique(identifiers[!is.na(identifiers)])
  best <- whom_named(texts, find)
  for (parts in if (may_hold_visits) tv_without_visits(texts)) {
    if (all(is.na(parts$visit)) || best$people > 0 && !anyDuplicated(parts$name)) next
    read <- whom_named(parts$name, find, parts$visit)
    are_moments <- all(!is.na(parts$visit)) && tv_names_moments(parts$visit) && fits(read) && anyDuplicated(read$file) > 0
    if (read$people > best$people || are_moments) best <- read
  }
  of_rows <- c("name", "visit", "row")
  replace(best, of_rows, lapply(best[of_rows], `[`, match(identifiers, texts)))
}

# Whom some names mean, and how many people these are.
whom_named <- function(names, find, visit = rep(NA_character_, length(names))) {
  texts <- unique(names)
  found <- find(texts)
  text <- found$text[match(names, texts)]
  # Files of nobody in the table aren't those of a name that means nobody.
  first_file <- function(text) match(text, found$file, incomparables = NA)
  file <- first_file(found$file)
  list(
    name = texts[text], visit = visit, row = first_file(text), file = file, people = length(unique(file[!is.na(file)])),
    exact = found$exact, alike = found$alike, sure = found$sure
  )
}

# Whether each row's number is the one after that of the row before.
counts_rows <- function(cells) {
  numbers <- suppressWarnings(as.numeric(cells[!is.na(cells)]))
  !anyNA(numbers) && all(numbers == trunc(numbers)) && all(diff(numbers) == 1)
}

# Whether all people are known by numbers of five digits and more, or the numbers only grow, and leave some out: 1, 2, 4 or 3, 4, 5.
may_lack <- function(found) {
  numbers <- suppressWarnings(as.numeric(unique(found$name[!is.na(found$name)])))
  are_long <- all(grepl("^[0-9]{5,}$", found$name[!is.na(found$row)]))
  are_long || !anyNA(numbers) && all(diff(numbers) > 0) && max(numbers) > length(numbers)
}
