# Which visit each row of a table is of, where the people are known already, and with them their sessions, by the names of their files.
# The application's cohorts know it by the same rules (main/cohorts/which-visit.ts), and both are tried with the same cases.

# Visits stand in "session_id", or else in the column that tells each person's rows apart (REDCap's events needn't) and is called as visits
# or times are, says when something was, or names the sessions. They are the sessions called alike; else as many in the order of time;
# else each person's dates, by the nearest day where sessions are called by theirs, or else in turn. What doesn't pair is no session. Where
# hardly anybody has two rows, somebody's only row is of all their sessions, unless "session_id" tells one: "last_visit" may be any.
# "owners" is what tv_row_owners() gives, and "session" what each file says of its session, NA for nothing; "others" are sessions of which
# no file was chosen. Gives NULL when no column tells visits, or
#
#   column   its name
#   row      for each row the number of its session in "sessions", 0 for all of a person's, NA for a visit without one
#   sessions the files' sessions
#   doubt    how visits and sessions were paired, in words, where more than their names decided; else NULL
tv_row_visits <- function(data, owners, session, others = NULL) {
  sessions <- unique(c(session[!is.na(session)], others))
  if (length(sessions) == 0 || all(is.na(owners$row))) return(NULL)
  place <- tv_places_in_time(sessions)
  if (!is.null(place)) sessions <- sessions[order(place)]
  scans <- stats::na.omit(unique(data.frame(person = owners$file, session = match(session, sessions))))
  found <- lapply(telling_columns(data, owners), read_sessions, sessions, owners$row, scans)
  if (length(found) == 0) return(NULL)
  way <- match(vapply(found, `[[`, "", "by"), WAYS)
  best <- found[way == min(way)]
  is_surest <- vapply(best, function(one) tv_column_key(one$column) == SUREST, NA)
  is_called <- vapply(best, `[[`, NA, "is_called")
  rivals <- if (any(is_surest)) best[is_surest] else if (any(is_called)) best[is_called] else best
  if (min(way) <= match("number", WAYS)) refuse_disagreement(rivals)
  found <- rivals[[1]]
  rows <- table(owners$row)
  only <- names(rows)[rows == 1]
  if (!found$is_sure && length(only) >= 0.9 * length(rows)) {
    found$row[owners$row %in% only] <- 0
    if (!any(found$row > 0, na.rm = TRUE)) return(NULL)
  }
  c(found[c("column", "row", "doubt")], list(sessions = sessions))
}

SUREST <- "session_id"
# REDCap repeats an event for each form that was filled in several times.
EVENTS <- "redcap_event_name"
# How visits are told, the surest way first.
WAYS <- c("name", "number", "order", "day", "turn", "nothing")

refuse_disagreement <- function(rivals) {
  for (other in rivals[-1]) {
    apart <- which(rivals[[1]]$row != other$row)
    if (length(apart) == 0) next
    tv_fail(
      "As colunas “", rivals[[1]]$column, "” e “", other$column, "” da tabela levam a sessões diferentes, como na linha ", apart[1],
      ". Dê o nome session_id à que diz de que sessão é cada linha."
    )
  }
}

# The sessions in the folders of these files, also those of which no file was chosen: "ses-02" alone doesn't tell that it is the last one.
tv_sessions_beside <- function(files) {
  folder <- ifelse(grepl("[/\\\\]ses-", files), sub("[/\\\\]ses-.*$", "", files), dirname(files))
  session <- tv_bids_entities(list.files(unique(folder), "ses-"))$ses
  unique(session[!is.na(session)])
}

# The columns that tell each person's rows apart, each with its "labels" in the rows; whether it "is_sure" to tell visits, or at least
# "is_called" as visits or times are, or says when something was; and whether these may have been planned for everybody ("is_plan"): they
# are few.
telling_columns <- function(data, owners) {
  known <- !is.na(owners$row)
  rows <- table(owners$row)
  several <- sum(rows > 1)
  found <- lapply(names(data), function(column) {
    is_identifier <- column == owners$column
    cells <- if (is_identifier) owners$visit else data[[column]]
    is_sure <- if (is_identifier) !all(is.na(cells)) else tv_column_key(column) == SUREST
    if (!is_sure && (is_identifier || several == 0)) return(NULL)
    kinds <- unique(cells[known])
    # A column that is called otherwise tells visits where everybody may have had each of a few.
    is_few <- !anyNA(kinds) && length(kinds) %in% 2:max(rows)
    is_called <- is_sure || tv_is_heading_of("visits", column) || tv_is_heading_of("times", column) || says_when(kinds, is_few)
    if (!is_called && !is_few) return(NULL)
    labels <- trimws(tv_as_text(replace(cells, !known, NA)))
    # Longer texts are reports.
    labels <- tv_one_moment(replace(labels, which(nchar(labels) > 80), NA))
    again <- owners$row[known][duplicated(data.frame(owners$row, labels)[known, ])]
    are_apart <- is_sure || tv_column_key(column) == EVENTS || length(unique(again)) <= 0.1 * several
    if (all(is.na(labels)) || !are_apart) return(NULL)
    list(column = column, labels = labels, is_sure = is_sure, is_called = is_called, is_plan = length(unique(labels)) <= 2 * max(rows))
  })
  found[lengths(found) > 0]
}

# Whether these cells tell of moments; of a few, one does.
says_when <- function(cells, are_few) {
  if (!is.character(cells)) return(FALSE)
  if (are_few) any(vapply(cells, tv_names_moments, NA)) else tv_names_moments(cells[!is.na(cells)])
}

# Adds to a column the session in each "row", "by" which way it was found, and the "doubt" in words.
read_sessions <- function(column, sessions, person, scans) {
  labels <- column$labels
  visits <- unique(labels[!is.na(labels)])
  near <- meet_nearest(tv_dates(visits)[match(labels, visits)], tv_dates(sessions), person, scans)
  if (!is.null(near)) return(c(column, near))
  pairs <- if (column$is_called && column$is_plan) pair_planned(visits, sessions) else pair_names(visits, sessions)
  in_turn <- if (pairs$by == "nothing" && column$is_called) read_in_turn(labels, visits, sessions, person, scans)
  if (!is.null(in_turn)) {
    return(c(column, list(row = in_turn, by = "turn", doubt = "em cada pessoa, a primeira visita no tempo é a primeira sessão")))
  }
  is_clear <- pairs$is_clear || pairs$by == "name" && !column$is_plan
  doubt <- if (!is_clear) told_pairs(visits, sessions, pairs$session)
  c(column, list(row = pairs$session[match(labels, visits)], by = pairs$by, doubt = doubt))
}

# Dates beside sessions that are called by their days: the visit and the session of a person that are nearest to each other, unless the
# next visit would usually lie nearer. NULL where there are none.
meet_nearest <- function(day, scan_day, person, scans) {
  if (anyNA(scan_day)) return(NULL)
  rows <- split(which(!is.na(day)), person[!is.na(day)])
  between <- sort(unlist(lapply(rows, function(own) diff(sort(day[own])))))
  farthest <- between[length(between) %/% 2 + 1] / 2
  row <- rep(NA_integer_, length(day))
  for (one in intersect(names(rows), scans$person)) {
    own <- rows[[one]]
    scanned <- scans$session[scans$person %in% one]
    apart <- abs(outer(day[own], scan_day[scanned], "-"))
    is_near <- apart == apply(apart, 1, min) & t(t(apart) == apply(apart, 2, min)) & apart <= farthest
    at <- which(is_near, arr.ind = TRUE)
    row[own[at[, 1]]] <- scanned[at[, 2]]
  }
  if (all(is.na(row))) return(NULL)
  is_same <- all(day == scan_day[row], na.rm = TRUE)
  doubt <- if (!is_same) "cada sessão ficou com a visita da mesma pessoa que está mais próxima no tempo"
  list(row = row, by = if (is_same) "name" else "day", doubt = doubt)
}

# Each person's dates, ages or days in turn, where they have as many as there are sessions, or as they were scanned. So it is with any
# visits where the sessions are called by their days. NULL where these labels are no such times.
read_in_turn <- function(labels, visits, sessions, person, scans) {
  are_times <- !anyNA(tv_dates(visits)) || !anyNA(tv_dates(sessions)) || !anyNA(suppressWarnings(as.numeric(visits)))
  # Of placebo and drug nobody knows which came first.
  place <- if (are_times && !is.null(tv_places_in_time(sessions))) tv_places_in_time(visits)
  if (is.null(place)) return(NULL)
  time <- place[match(labels, visits)]
  row <- rep(NA_integer_, length(labels))
  scanned <- split(scans$session, scans$person)
  for (own in split(seq_along(time), replace(person, is.na(time), NA))) {
    of <- if (length(own) == length(sessions)) seq_along(sessions) else sort(scanned[[paste(person[own[1]])]])
    if (length(of) == length(own) && !anyDuplicated(time[own])) row[own[order(time[own])]] <- of
  }
  row
}

# For each visit the number of its "session", "by" which way, and whether that "is_clear", so that nobody needs to be told. A visit is
# the session that is called alike, or as the visit's last word.
pair_names <- function(visits, sessions) {
  names <- names_of(paste0("ses-", sessions))
  last_word <- names_of(sub("^.*[-_ ./]", "", visits))
  named(meet(meet(rep(NA_integer_, length(visits)), names_of(visits), names), last_word, names), sessions)
}

named <- function(session, sessions) {
  list(session = session, by = if (all(is.na(session))) "nothing" else "name", is_clear = all(seq_along(sessions) %in% session))
}

# The same of visits that were planned for everybody, which may also be a session in other words: "pré" is "baseline", and "1 ano" M12.
# Where that finds nothing but the first visit, equal numbers meet, or else as many visits as sessions in the order of time.
pair_planned <- function(visits, sessions) {
  visit <- tv_read_moments(visits)
  scan <- tv_read_moments(sessions)
  session <- meet(pair_names(visits, sessions)$session, meanings_of(visit), meanings_of(scan))
  # "Follow-up 3 meses" may be the only follow-up.
  session <- meet(session, only_once(visit$phase), scan$phase)
  if (any(!is.na(session) & !counts_of(visit) %in% 0)) return(named(session, sessions))
  numbered <- meet_by_number(visit, scan)
  if (!is.null(numbered)) return(numbered)
  ordered <- meet_in_order(visits, sessions, scan)
  if (is.null(ordered)) named(session, sessions) else list(session = ordered, by = "order", is_clear = FALSE)
}

# Gives visits without a session the free one that has their key alone.
meet <- function(session, visits, sessions) {
  found <- match(visits, only_once(sessions), incomparables = NA)
  ifelse(is.na(session) & !found %in% session, found, session)
}

only_once <- function(keys) replace(keys, keys %in% keys[duplicated(keys)], NA)

# "ses-V01" and "v1" are called alike, but mere numbers may count anything.
names_of <- function(labels) {
  name <- gsub("(?<![0-9])0+(?=[0-9])", "", tv_spelling(labels), perl = TRUE)
  ifelse(grepl("^[0-9]*$", name), NA, paste0("ses", sub("^ses(?=.)", "", name, perl = TRUE)))
}

# The first visit is counted 0 where it has no number.
counts_of <- function(moment) {
  is_first <- ifelse(is.na(moment$span), moment$phase %in% 2, moment$span == 0)
  ifelse(is.na(moment$number) & is_first, 0, moment$number)
}

# When each was, or the word that it alone has.
meanings_of <- function(moment) {
  word <- only_once(replace(moment$phase, !is.na(moment$span), NA))
  named <- ifelse(word %in% 2 | counts_of(moment) %in% 0, "time 0", ifelse(is.na(word), NA, paste("word", word)))
  ifelse(is.na(moment$span), named, paste("time", signif(moment$span, 6)))
}

# Equal numbers, where all visits or all sessions have one; else NULL. The months 0, 6 and 12 may also be "basal", "6 meses" and "1 ano".
# What is counted from 0 on is nothing that is counted from 1 on.
meet_by_number <- function(visit, scan) {
  if ((is_counted(visit) || is_counted(scan)) && start_of(visit) != start_of(scan)) return(NULL)
  in_unit <- function(moment, days) ifelse(is.na(moment$span), counts_of(moment), round(moment$span / days, 2))
  none <- rep(NA_integer_, length(visit$number))
  found <- c(
    list(meet(none, only_once(counts_of(visit)), counts_of(scan))),
    lapply(DAYS, function(days) meet(none, only_once(in_unit(visit, days)), in_unit(scan, days)))
  )
  count <- length(scan$number)
  way <- which(vapply(found, function(session) !anyNA(session) || all(seq_len(count) %in% session), NA))[1]
  if (is.na(way)) return(NULL)
  # Two scans of four visits needn't be of the first two, and T3 may be the fourth of these or after three months.
  may_count <- (is_counted(scan) || way > 1) && all(counts_of(scan) <= length(none), na.rm = TRUE)
  is_picked <- length(none) > count && count > 1 && may_count
  list(session = found[[way]], by = "number", is_clear = all(seq_len(count) %in% found[[way]]) && !is_picked)
}

# Of a month, a week, a day and a year.
DAYS <- c(30.4375, 7, 1, 365.25)

# Whether they are 1, 2 and 3 or the like, but neither 0, 6 and 12 nor months.
is_counted <- function(moment) all((start_of(moment) - 1 + seq_along(moment$number)) %in% counts_of(moment))

# Follow-ups are counted from an entry on, also where it is missing.
start_of <- function(moment) if (any(counts_of(moment) %in% 0 | moment$phase %in% 7)) 0 else 1

# As many visits as sessions; else NULL. Who was scanned once was so at the first visit, unless the session is called as a later one.
meet_in_order <- function(visits, sessions, scan) {
  order <- tv_places_in_time(visits)
  if (length(sessions) == 1 && scan$span %in% c(NA, 0) && scan$phase %in% c(NA, 1, 2) && scan$number %in% c(NA, 0, 1)) {
    return(if (!is.null(order)) ifelse(order == 1, 1L, NA))
  }
  place <- tv_places_in_time(sessions)
  if (length(visits) == length(sessions) && !is.null(order) && !is.null(place)) match(order, place)
}

told_pairs <- function(visits, sessions, session) {
  met <- !is.na(session)
  left <- sessions[!seq_along(sessions) %in% session]
  paste(c(
    if (any(met)) tv_listed(paste0("“", visits[met], "” é a sessão ", sessions[session[met]])[order(session[met])]),
    if (!all(met)) paste0("sem imagem: ", tv_listed(paste0("“", visits[!met], "”"))),
    if (length(left)) paste0("sem linha: ", tv_listed(paste("sessão", left)))
  ), collapse = "; ")
}
