# Which visit each row of a table is of, where the people are known already, and with them their sessions, by the names of their files.
# The application's cohorts know it by the same rules (main/cohorts/which-visit.ts), and both are tried with the same cases.

# Of the columns that tell visits the one counts that does so most surely. A visit is the session that is called alike, or has the same number
# or place in time; dates, ages and the like are each person's own. What doesn't pair is no session. Where hardly anybody has two rows,
# somebody's only row is of all their sessions, unless "session_id" tells one: "last_visit" may be any.
# "owners" is what tv_row_owners() gives, and "session" what each file says of its session, NA for nothing; "others" are sessions of which
# no file was chosen. "table" is what the file is called. Gives NULL when no column tells visits, or
#
#   column   its name
#   row      for each row the number of its session in "sessions", 0 for all of a person's, NA for a visit without one
#   sessions the files' sessions
#   doubt    how visits and sessions were paired, in words, where more than their names decided; else NULL
tv_row_visits <- function(data, owners, session, others = NULL, table = "tabela") {
  sessions <- unique(c(session[!is.na(session)], others))
  if (length(sessions) == 0 || all(is.na(owners$row))) return(NULL)
  place <- tv_places_in_time(sessions)
  if (!is.null(place)) sessions <- sessions[order(place)]
  scans <- stats::na.omit(unique(data.frame(person = owners$file, session = match(session, sessions))))
  found <- lapply(tv_visit_columns(data, owners), read_sessions, sessions, owners$row, scans)
  if (length(found) == 0) return(NULL)
  way <- match(vapply(found, `[[`, "", "by"), WAYS)
  best <- found[way == min(way)]
  is_surest <- vapply(best, `[[`, NA, "is_surest")
  is_called <- vapply(best, `[[`, NA, "is_called")
  rivals <- if (any(is_surest)) best[is_surest] else if (any(is_called)) best[is_called] else best
  if (min(way) <= match("number", WAYS)) tv_stop_at_rivals(rivals, "labels", data, table, "sessões", "session_id à que diz de que sessão é")
  found <- rivals[[1]]
  rows <- table(owners$row)
  only <- names(rows)[rows == 1]
  if (!found$is_sure && length(only) >= 0.9 * length(rows)) {
    found$row[owners$row %in% only] <- 0
    if (!any(found$row > 0, na.rm = TRUE)) return(NULL)
  }
  c(found[c("column", "row", "doubt")], list(sessions = sessions))
}

# How visits are told, the surest way first.
WAYS <- c("name", "number", "order", "day", "turn", "nothing")

# The sessions in the folders of these files, also those of which no file was chosen: "ses-02" alone doesn't tell that it is the last one.
tv_sessions_beside <- function(files) {
  folder <- ifelse(grepl("[/\\\\]ses-", files), sub("[/\\\\]ses-.*$", "", files), dirname(files))
  session <- tv_bids_entities(list.files(unique(folder), "ses-"))$ses
  unique(session[!is.na(session)])
}

# Adds to a column the session in each "row", "by" which way it was found, and the "doubt" in words.
read_sessions <- function(column, sessions, person, scans) {
  labels <- column$labels
  visits <- unique(labels[!is.na(labels)])
  # Beside "ses-d0322" mere numbers are days, too, if most sessions are near one of them: months and ages are not.
  if (!anyNA(days_since_entry(sessions)) && all(grepl("^[0-9]+$", visits))) {
    near <- meet_own(ifelse(is.na(labels), NA, paste0("d", labels)), paste0("d", visits), sessions, person, scans, days_since_entry)
    met <- paste(scans$person, scans$session) %in% paste(person, near$row)
    if (sum(met) > 0 && sum(met) >= 0.75 * sum(scans$person %in% person)) return(c(column, near))
  }
  read_days <- Find(function(read) !anyNA(read(visits)) && !anyNA(read(sessions)), c(tv_dates, days_since_entry))
  pairs <- if (column$is_called && column$is_plan) tv_pair_planned(visits, sessions) else tv_pair_names(visits, sessions)
  own <- if (!is.null(read_days) || pairs$by == "nothing" && column$is_called) meet_own(labels, visits, sessions, person, scans, read_days)
  if (!is.null(own)) return(c(column, own))
  is_clear <- pairs$is_clear || pairs$by == "name" && !column$is_plan
  doubt <- if (!is_clear) told_pairs(visits, sessions, pairs$session)
  c(column, list(row = pairs$session[match(labels, visits)], by = pairs$by, doubt = doubt))
}

# The 339 of "S30001_MR_d0339"; NA for what isn't called so.
days_since_entry <- function(labels) {
  is_day <- grepl("(?<![\\p{L}\\p{N}])d\\d+$", labels, perl = TRUE)
  as.numeric(ifelse(is_day, sub("^.*d", "", labels), NA))
}

# Dates, ages and the like are each person's own: in the order of time, a person's visits are that person's sessions. Where "read_days" finds
# days in both, these are the nearest ones; else each visit has its turn, if the person has as many as there are sessions, or as many as
# scans. NULL where the labels are no times.
meet_own <- function(labels, visits, sessions, person, scans, read_days) {
  have_days <- !is.null(read_days)
  day <- if (have_days) read_days(sessions) else tv_dates(sessions)
  are_times <- !anyNA(day) || !anyNA(tv_dates(visits)) || !anyNA(suppressWarnings(as.numeric(visits)))
  # Of placebo and drug nobody knows which came first.
  place <- if (have_days) read_days(visits) else if (are_times && !is.null(tv_places_in_time(sessions))) tv_places_in_time(visits)
  if (is.null(place)) return(NULL)
  time <- place[match(labels, visits)]
  rows <- split(seq_along(time), person)
  times <- lapply(rows, function(own) sort(unique(time[own])))
  between <- sort(unlist(lapply(times, diff)))
  usual <- if (length(between)) between[length(between) %/% 2 + 1] else 1
  session <- rep(NA_integer_, length(labels))
  for (one in intersect(names(rows), scans$person)) {
    own <- times[[one]]
    scanned <- sort(scans$session[scans$person %in% one])
    of <- if (have_days) {
      scanned[nearest_of(own, day[scanned], usual)]
    } else {
      if (length(own) == length(sessions)) seq_along(sessions) else scanned
    }
    if (length(of) == length(own)) session[rows[[one]]] <- of[match(time[rows[[one]]], own)]
  }
  if (!have_days) return(list(row = session, by = "turn", doubt = "em cada pessoa, a primeira visita no tempo é a primeira sessão"))
  is_same <- all(time == day[session], na.rm = TRUE)
  doubt <- if (!is_same) "cada sessão ficou com a visita da mesma pessoa que está mais próxima no tempo"
  list(row = session, by = if (is_same) "name" else "day", doubt = doubt)
}

# For each visit the scan, where these are nearest to each other and the next visit would usually lie farther away; else NA.
nearest_of <- function(visits, scans, usual) {
  vapply(seq_along(visits), function(i) {
    scan <- which.min(abs(scans - visits[i]))
    if (abs(scans[scan] - visits[i]) < usual / 2 && which.min(abs(visits - scans[scan])) == i) scan else NA_integer_
  }, 0L)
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
