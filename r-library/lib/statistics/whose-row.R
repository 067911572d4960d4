# Whose each row of a table is, where the people are known already, by the names of their files. The application's cohorts know it
# by the same rule (main/cohorts/whose-row.ts), and both are tried with the cases of tests/whose-row.tsv.

# The column that names the people is the one whose values fit most of them, whatever it is called. "find" tells for some identifiers
# whose files they name, as tv_people_in_names() does. "column" is the one that somebody chose. Gives NULL when none fits, or
#
#   column its name
#   row    for each row the number of its person's first file, NA for nobody of them
#   file   the same for each file
#   name   the person of each row as the table writes it
#   visit  what the identifiers themselves say of the rows' visits, NA for nothing
#   below  so many rows without an identifier are of the person above them, as merged cells leave it
tv_row_owners <- function(data, find, column = NULL) {
  traits <- tv_traits(data)
  found <- lapply(if (is.null(column)) names(data) else column, owners_by, data, traits, find, chosen = !is.null(column))
  found <- Filter(Negate(is.null), found)
  # Numbers of rows fit people by chance: those without a name, and any beside a column that is called as people are.
  called <- any(is_called(names(data)))
  found <- Filter(function(one) !one$counts || !is_unnamed(one$column) && (!called || is_called(one$column)), found)
  if (length(found)) choose_owners(found)
}

SUREST <- "participant_id"

# Of columns that name about as many people, a count of the rows gives way, then a number of each exam to one of people who have
# several, then what only some rows hold, such as somebody's brother. Those that are left have to agree.
choose_owners <- function(found) {
  of <- function(what, some = found) vapply(some, `[[`, found[[1]][[what]], what)
  most <- max(of("named"))
  surest <- which(tv_column_key(of("column")) == SUREST & of("named") >= most / 2)
  if (length(surest)) return(found[[surest[1]]])
  rivals <- found[of("named") >= 0.9 * most]
  prefer <- function(test) if (any(test)) rivals[test] else rivals
  rivals <- prefer(!of("counts", rivals))
  rivals <- prefer(of("proven", rivals))
  sure <- of("proven", rivals) | !of("repeats", rivals)
  filled <- of("filled", rivals)
  rivals <- prefer(filled >= 0.9 * max(filled[sure], -Inf))
  first <- rivals[[1]]
  for (other in rivals[-1]) {
    apart <- which(first$row != other$row)
    if (length(apart) == 0) next
    tv_fail(
      "As colunas “", first$column, "” e “", other$column, "” da tabela levam a pessoas diferentes, como na linha ", apart[1], " (“",
      first$name[apart[1]], "” e “", other$name[apart[1]], "”). Dê o nome participant_id à que diz de quem é cada linha."
    )
  }
  first
}

# NULL for a column that names nobody, or that fits people as ages, scores and sites may.
owners_by <- function(column, data, traits, find, chosen) {
  values <- data[[column]]
  is_number <- is.numeric(values)
  # 1.5 is nobody.
  if (is_number) values[which(values != trunc(values) | values < 0)] <- NA
  if (all(is.na(values))) return(NULL)
  traits <- traits[setdiff(names(traits), column)]
  read <- best_reading(values, data[setdiff(names(data), column)], find)
  named <- length(unique(read$file[!is.na(read$file)]))
  if (named == 0 && !(is_called(column) && length(read$alike))) return(NULL)

  known <- read$name[!is.na(read$name)]
  repeats <- length(unique(known)) < 0.9 * length(known)
  kept <- tv_kept_within(traits, read$name)
  # Below -0.7 nobody keeps the value, as of treatments that take turns.
  if (repeats && any(kept$differs & kept$kept > -0.7) && !chosen) return(NULL)
  proven <- repeats && prod(kept$chance) * chance_of_visits(data, read$name) < 0.01
  fitting <- max(mean(!is.na(read$file)), if (is_called(column)) named / length(unique(known)))
  if (named > 0 && !chosen && !read$exact) {
    # Ages and scores are numbers, too, and sites and visits codes, such as S1 and V2.
    if (is_number && fitting < 0.5 || repeats && !proven && !is_called(column) && fitting < 0.9) return(NULL)
  }
  c(read[c("row", "file", "name", "visit", "below", "alike")], list(
    column = column, named = named, filled = length(known), repeats = repeats, proven = proven, counts = counts_rows(data[[column]], column)
  ))
}

# How probable it is by chance that some column tells the rows of each key apart, as visits do. Of many keys the first ones tell.
chance_of_visits <- function(data, key) {
  rows <- which(key %in% utils::head(unique(key[!is.na(key)]), 300))
  chance <- vapply(data, function(values) {
    told <- rows[!is.na(values[rows])]
    value <- match(values[told], unique(values[told]))
    if (anyDuplicated(data.frame(key[told], value))) return(1)
    exp(-sum((tabulate(value) / length(value))^2) * sum(choose(table(key[told]), 2)))
  }, 0)
  min(1, length(chance) * chance)
}

# Whether columns are called as those that name people.
is_called <- function(names) {
  tv_column_key(names) %in% tv_read_lines(file.path(Sys.getenv("TV_LIB_DIR"), "data", "person-columns.txt"))
}

# The identifiers as they are, or without the visits that they hold, whichever fits more files.
best_reading <- function(values, others, find) {
  named <- tv_named_rows(data.frame(.identifier = values, others, check.names = FALSE), ".identifier")
  text <- trimws(tv_as_text(values))
  gap <- is.na(text) | !nzchar(text)
  text[gap] <- NA
  if (named$below) text <- text[!gap][cumsum(!gap)]
  readings <- list(list(name = text, visit = rep(NA_character_, length(text))))
  if (!all(is.na(named$visit))) readings[[2]] <- named[c("name", "visit")]
  readings <- lapply(readings, function(reading) {
    texts <- unique(reading$name[!is.na(reading$name)])
    found <- find(texts)
    first <- match(found$file, found$file)
    # A row that names nobody is not that of a file whose person the table lacks.
    row <- match(found$text[match(reading$name, texts)], found$file, incomparables = NA)
    # Each person as first written.
    reading$name <- texts[found$text[match(reading$name, texts)]]
    c(reading, list(row = row, file = ifelse(first %in% row, first, NA), exact = found$exact, alike = found$alike, below = named$below))
  })
  readings[[which.max(vapply(readings, function(reading) sum(!is.na(reading$file)), 0))]]
}

# Each row's number is the one after that of the row before; in a column without a name they may have been put in another order.
counts_rows <- function(values, name) {
  values <- suppressWarnings(as.numeric(values[!is.na(values)]))
  if (anyNA(values) || any(values != trunc(values))) return(FALSE)
  if (is_unnamed(name)) return(!anyDuplicated(values))
  all(diff(values) == 1)
}

# As tables are read, and as R and Python write them.
is_unnamed <- function(name) grepl("^(coluna_\\d+|unnamed.*)$", name, ignore.case = TRUE)
