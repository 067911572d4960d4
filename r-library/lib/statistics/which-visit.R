# Which visit each row of a table is of, where the people are known already, and with them their sessions, by the names of their files.
# The application's cohorts know it by the same rule (main/cohorts/which-visit.ts), and both are tried with the same cases.

# The column that tells the visits is the one whose values are the sessions, however they are written. "owners" is what
# tv_row_owners() gives, and "session" what each file says of its session, NA for nothing. Gives NULL when none does, or
#
#   column   its name
#   row      for each row the number of its session in "sessions", NA for a visit without one
#   sessions the files' sessions
#   by_order whether only the order in time tells that "pré" is ses-01 and "pós" ses-02
tv_row_visits <- function(data, owners, session) {
  sessions <- unique(session[!is.na(session)])
  known <- !is.na(owners$row)
  if (length(sessions) == 0 || !any(known)) return(NULL)
  back <- unique(owners$row[known & duplicated(owners$row)])
  often_back <- length(back) > 0.1 * length(unique(owners$row[known]))
  # Whoever has one row can't show what tells visits apart.
  told <- if (often_back) back else unique(owners$row[known])
  scans <- unique(data.frame(person = owners$file, session = match(session, sessions)))
  scans <- scans[!is.na(scans$session) & scans$person %in% told, ]
  needed <- max(if (often_back) 2 else 1, min(nrow(scans), sum(owners$row %in% told)) / 2)
  found <- list()
  for (column in names(data)) {
    is_identifier <- column == owners$column
    # Where nobody comes back, only its name tells a visit from a group.
    if (!(if (is_identifier) !all(is.na(owners$visit)) else often_back || grepl(VISITS, tv_column_key(column)))) next
    cells <- if (is_identifier) owners$visit else data[[column]]
    is_time <- grepl(TIMES, tv_column_key(column))
    # Of numbers with decimals only ages and the like tell visits.
    if (is.numeric(cells) && !is_time && any(cells != trunc(cells), na.rm = TRUE)) next
    labels <- trimws(tv_as_text(replace(cells, !known, NA)))
    # What is told once of each person, such as their sex as 1 or 2, is no visit.
    if (!is_identifier && mean(!is.na(labels[owners$row %in% told])) <= 0.5) next
    for (reading in as_sessions(labels, sessions, owners$row, is_time)) {
      placed <- placed_by(reading$row, owners$row, scans)
      if (placed >= needed) found <- c(found, list(c(reading, list(column = column, sessions = sessions, placed = placed))))
    }
  }
  if (length(found)) choose_visits(found)
}

SUREST <- "session_id"
# From this reading of as_sessions() on, mere numbers tell.
NUMBERS <- 6
# Numbers under such a heading grow with time.
TIMES <- "(^|_)(dias?|days?|semanas?|weeks?|mes(es)?|months?|anos?|years?|idade|edad|age)(_|$)"
VISITS <- "^(sess|ses_|ses$|visit|moment|event|wave|onda|time_?point|redcap_event)"

# The surest reading of the column that gives most scans a row. Others that do as well have to agree. Treatments 1 and 2, which people
# get in turn, give way to any visits.
choose_visits <- function(found) {
  coded <- vapply(found, function(one) tv_names_group(one$column) && one$reading >= NUMBERS, NA)
  if (!all(coded)) found <- found[!coded]
  by_order <- vapply(found, `[[`, NA, "by_order")
  if (!all(by_order)) found <- found[!by_order]
  placed <- vapply(found, `[[`, 0, "placed")
  found <- found[placed >= 0.9 * max(placed)]
  surest <- which(tv_column_key(vapply(found, `[[`, "", "column")) == SUREST)
  if (length(surest)) return(found[[surest[1]]])
  reading <- vapply(found, `[[`, 0, "reading")
  rivals <- found[reading == min(reading)]
  first <- rivals[[1]]
  for (other in rivals[-1]) {
    apart <- which(first$row != other$row)
    if (length(apart) == 0) next
    tv_fail(
      "As colunas “", first$column, "” e “", other$column, "” da tabela levam a sessões diferentes, como na linha ", apart[1],
      ". Dê o nome session_id à que diz de que sessão é cada linha."
    )
  }
  first
}

# How the labels of a column may mean sessions, from the surest reading on: as they are written, by what they tell of time, or else by
# their order alone.
as_sessions <- function(labels, sessions, person, is_time) {
  distinct <- unique(labels[!is.na(labels)])
  if (length(distinct) == 0) return(NULL)
  is_count <- sum(!is.na(labels)) == length(distinct) && length(unique(person[!is.na(person)])) > 1
  read <- function(labels) c(list(words = words_of(labels), last = words_of(sub("^.*[-_ ./]", "", labels))), tv_read_moments(labels))
  means <- read(distinct)
  of <- read(sessions)
  found <- lapply(names(of), function(reading) {
    if (anyNA(of[[reading]]) || anyDuplicated(of[[reading]])) return(NULL)
    # Visits that are counted from 0 aren't sessions that are counted from 1, and a count of the rows isn't one of visits.
    if (reading == "number" && (is_count || 0 %in% means$number && min(of$number) == 1)) return(NULL)
    list(row = match(means[[reading]], of[[reading]])[match(labels, distinct)], reading = match(reading, names(of)), by_order = FALSE)
  })
  Filter(Negate(is.null), c(found, list(in_order(labels, distinct, sessions, person, is_time))))
}

# As they are written, but for mere numbers: those are read as such.
words_of <- function(labels) {
  words <- sub("^ses(?=.)", "", tv_spelling(labels), perl = TRUE)
  ifelse(grepl("^[0-9]*$", words), NA, words)
}

# As many moments as sessions, or for each person as many dates, ages or days: the first is the first.
in_order <- function(labels, distinct, sessions, person, is_time) {
  place <- tv_places_in_time(sessions)
  if (length(sessions) < 2 || is.null(place)) return(NULL)
  moment <- if (length(distinct) == length(sessions)) tv_places_in_time(distinct)
  if (!is.null(moment)) return(list(row = match(moment, place)[match(labels, distinct)], reading = Inf, by_order = TRUE))
  time <- if (is_time) suppressWarnings(as.numeric(distinct)) else tv_read_moments(distinct)$date
  if (anyNA(time)) return(NULL)
  time <- ifelse(is.na(person), NA, time[match(labels, distinct)])
  # A day of birth tells no visits apart.
  row <- stats::ave(time, person, FUN = function(own) {
    if (length(unique(own[!is.na(own)])) == length(sessions) && sum(!is.na(own)) == length(sessions)) rank(own, na.last = "keep") else NA
  })
  list(row = match(row, place), reading = Inf, by_order = TRUE)
}

# How many scans have exactly one row; 0 where many have several, as by a column that doesn't tell a person's visits apart.
placed_by <- function(session, person, scans) {
  told <- !is.na(session) & !is.na(person)
  rows <- table(factor(paste(person, session)[told], unique(paste(scans$person, scans$session))))
  if (sum(rows > 1) > 0.1 * sum(rows == 1)) 0 else sum(rows == 1)
}
