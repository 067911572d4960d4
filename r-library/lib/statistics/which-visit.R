# Which visit each row of a table is of, where the people are known already, and with them their sessions, by the names of their files.
# The application's cohorts know it by the same rule (main/cohorts/which-visit.ts), and both are tried with the same cases.

# The column that tells the visits is the one whose values are the sessions, however they are written. "owners" is what
# tv_row_owners() gives, and "session" what each file says of its session, NA for nothing; "others" are sessions of which no file was
# chosen. Gives NULL when none does, or
#
#   column   its name
#   row      for each row the number of its session in "sessions", NA for a visit without one
#   sessions the files' sessions
#   doubt    how visits and sessions were paired, in words, where more than their names decided; else NULL
tv_row_visits <- function(data, owners, session, others = NULL) {
  sessions <- unique(c(session[!is.na(session)], others))
  known <- !is.na(owners$row)
  if (length(sessions) == 0 || !any(known)) return(NULL)
  back <- unique(owners$row[known & duplicated(owners$row)])
  often_back <- length(back) > 0.1 * length(unique(owners$row[known]))
  # Whoever has one row can't show what tells visits apart.
  told <- if (often_back) back else unique(owners$row[known])
  scans <- unique(data.frame(person = owners$file, session = match(session, sessions)))
  of_told <- scans[!is.na(scans$session) & scans$person %in% told, ]
  needed <- max(if (often_back) 2 else 1, min(nrow(of_told), sum(owners$row %in% told)) / 2)
  found <- unknown <- list()
  for (column in names(data)) {
    is_identifier <- column == owners$column
    if (is_identifier && all(is.na(owners$visit))) next
    cells <- if (is_identifier) owners$visit else data[[column]]
    is_time <- tv_is_heading_of("times", column)
    # Of numbers with decimals only ages and the like tell visits.
    if (is.numeric(cells) && !is_time && any(cells != trunc(cells), na.rm = TRUE)) next
    labels <- trimws(tv_as_text(replace(cells, !known, NA)))
    labels[nchar(labels) > LONGEST] <- NA
    # What is told once of each person, such as their sex as 1 or 2, is no visit.
    if (!is_identifier && mean(!is.na(labels[owners$row %in% told])) <= 0.5) next
    # Where nobody comes back, the sessions' own names tell a visit, and numbers may be anything.
    only_names <- !often_back && !is_identifier && tv_column_key(column) != SUREST
    # Whether the heading speaks of times or of visits, or of treatments, which people get in turn.
    heading <- list(time = is_time, called = is_identifier || tv_is_heading_of("visits", column), group = tv_names_group(column))
    readings <- as_sessions(labels, sessions, owners$row, scans, heading, only_names)
    placed <- vapply(readings, function(reading) placed_by(reading$row, owners$row, of_told), 0)
    # Each label is one session, unless each person's own order places far more.
    best <- which.max(placed * c(1, 0.9)[seq_along(placed)])
    if (length(best) == 0) next
    reading <- c(readings[[best]], list(column = column, sessions = sessions, placed = placed[best]))
    if (placed[best] >= needed) {
      found <- c(found, list(reading))
    } else if (often_back && tells_apart(labels[known], owners$row[known])) {
      unknown <- c(unknown, list(reading))
    }
  }
  if (length(found)) return(choose_visits(found))
  # Where most visits are no sessions that anybody could tell, those scans have no row rather than any, but for somebody's only one.
  if (length(unknown) == 0) return(NULL)
  if (!all(seq_along(sessions) %in% scans$session)) return(unknown[[1]])
  once <- function(person) setdiff(person, c(NA, person[duplicated(person)]))
  only <- which(owners$row %in% intersect(once(owners$row), once(scans$person)))
  unknown[[1]]$row[only] <- scans$session[match(owners$row[only], scans$person)]
  unknown[[1]]
}

# Whether these labels are visits, whatever they mean: each person has each of them once, and there are no more than somebody has rows.
tells_apart <- function(labels, person) {
  !anyNA(labels) && (length(unique(labels)) <= max(table(person)) || tv_names_moments(unique(labels))) &&
    !anyDuplicated(data.frame(person, labels))
}

# The sessions in the folders of these files, also those of which no file was chosen: "ses-02" alone doesn't tell that it is the last one.
tv_sessions_beside <- function(files) {
  folder <- ifelse(grepl("[/\\\\]ses-", files), sub("[/\\\\]ses-.*$", "", files), dirname(files))
  session <- tv_bids_entities(list.files(unique(folder), "ses-"))$ses
  unique(session[!is.na(session)])
}

SUREST <- "session_id"
# Longer texts are reports.
LONGEST <- 80

# The surest reading of the column that gives most scans a row. Others that do as well have to agree, unless only the former is called as
# visits are.
choose_visits <- function(found) {
  by_order <- vapply(found, `[[`, 0, "step") >= ORDER
  if (!all(by_order)) found <- found[!by_order]
  placed <- vapply(found, `[[`, 0, "placed")
  found <- found[placed >= 0.9 * max(placed)]
  surest <- which(tv_column_key(vapply(found, `[[`, "", "column")) == SUREST)
  if (length(surest)) return(found[[surest[1]]])
  step <- vapply(found, `[[`, 0, "step")
  rivals <- found[step == min(step)]
  called <- tv_is_heading_of("visits", vapply(rivals, `[[`, "", "column"))
  if (any(called)) rivals <- rivals[called]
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

# How the labels of a column may mean sessions: each label one, or for each person the first date the first session.
as_sessions <- function(labels, sessions, person, scans, heading, only_names) {
  if (length(unique(labels)) <= MANY) labels <- tv_one_moment(labels)
  visits <- unique(labels[!is.na(labels)])
  if (length(visits) == 0) return(NULL)
  if (only_names) {
    session <- match(names_of_sessions(visits), names_of_sessions(paste0("ses-", sessions)), incomparables = NA)
    return(list(list(row = session[match(labels, visits)], step = 1)))
  }
  is_count <- sum(!is.na(labels)) == length(visits) && length(unique(person[!is.na(person)])) > 1
  is_code <- is_count || heading$group && !tv_names_moments(visits)
  paired <- pair_visits(visits, sessions, heading, is_code)
  by_label <- list(row = paired$session[match(labels, visits)], step = paired$step, doubt = paired$doubt)
  c(list(by_label), in_own_order(labels, visits, sessions, person, scans, heading))
}

# Nobody plans so many visits: more labels than these are dates, or each person's own.
MANY <- 200

# From this step of pair_visits() on, mere numbers tell, and from the next one on the order.
NUMBERS <- 5
ORDER <- 6

# For each visit the number of its "session". "step" is the first of these below that found any, and "doubt" says how they were paired
# where that is no matter of course. "V3 - 12 meses" has two names, and the one that tells more sessions counts, or tells them more surely.
pair_visits <- function(visits, sessions, heading, is_code) {
  named <- if (length(visits) <= MANY) two_names_of(visits)
  found <- lapply(if (is.null(named)) list(visits) else named, pair_names, sessions, heading, is_code)
  met <- vapply(found, function(one) sum(!is.na(one$session)), 0)
  best <- found[[order(-met, vapply(found, `[[`, 0, "step"))[1]]]
  list(session = best$session, step = best$step, doubt = if (best$doubtful) told_pairs(visits, sessions, best$session))
}

# "V3" and "12 meses" of "V3 - 12 meses", "T1" and "pré" of "T1 (pré)", where each tells all visits apart; else NULL.
two_names_of <- function(visits) {
  pattern <- "^(\\p{L}*\\d+)(?: +[-–] | *\\(|: )(.*?)\\)?$"
  names <- lapply(c("\\1", "\\2"), function(part) sub(pattern, part, visits, perl = TRUE))
  if (all(grepl(pattern, visits, perl = TRUE)) && !any(vapply(names, anyDuplicated, 0L))) names
}

# What is written alike meets first, then what means the same, then equal numbers, and what is left meets in the order of time.
pair_names <- function(visits, sessions, heading, is_code) {
  are_many <- length(visits) > MANY
  visit <- if (!are_many) read_visits(visits, heading$time)
  scan <- read_visits(sessions)
  last_word <- function(labels) names_of_sessions(sub("^.*[-_ ./]", "", labels))
  steps <- list(
    list(names_of_sessions(visits), names_of_sessions(paste0("ses-", sessions))), list(last_word(visits), last_word(sessions)),
    list(tv_dates(visits), scan$date), if (!are_many) list(meaning_of(visit), meaning_of(scan)),
    if (!are_many && !is_code) equal_numbers(visit, scan)
  )
  session <- rep(NA_integer_, length(visits))
  found <- NULL
  for (step in which(lengths(steps) > 0)) {
    theirs <- steps[[step]][[2]]
    theirs[theirs %in% theirs[duplicated(theirs)] | seq_along(sessions) %in% session] <- NA
    met <- match(steps[[step]][[1]], theirs, incomparables = NA)
    if (any(is.na(session) & !is.na(met))) found <- c(found, step)
    session <- ifelse(is.na(session), met, session)
  }
  first <- c(found, ORDER)[1]
  if (are_many) return(list(session = session, step = first, doubtful = FALSE))
  known <- session
  if (!is_code) session <- with_rest_in_order(known, visits, sessions, visit, scan)
  guessed <- is.na(known) & !is.na(session) & !(visit$number == scan$number[session]) %in% TRUE
  # Of four visits two scans needn't be the first two, and T3 needn't be after 3 months.
  may_count <- is_counted(scan) || any(visit$time) && !any(scan$time | scan$number >= length(visits), na.rm = TRUE)
  picked <- NUMBERS %in% found && may_count && length(visits) > length(sessions) && !all(scan$number %in% 1)
  # Doses and drugs may have been given in any order.
  anything <- first == NUMBERS && !heading$called && !heading$time
  list(session = session, step = first, doubtful = any(guessed) || picked || anything || !all(seq_along(sessions) %in% session))
}

# As tv_read_moments() does, with what is a "time" since something. Under a heading such as "meses" mere numbers are.
read_visits <- function(labels, is_time = FALSE) {
  moment <- tv_read_moments(labels)
  # The 12 of "12/03/2024" counts nothing.
  moment$number[!is.na(moment$date)] <- NA
  c(moment, list(time = is_time & grepl("^[0-9]+$", labels) | !moment$span %in% c(NA, 0)))
}

# Words, but no mere numbers: "ses-01" and "baseline".
names_of_sessions <- function(labels) {
  words <- gsub("(?<![0-9])0+(?=[0-9])", "", tv_spelling(labels), perl = TRUE)
  ifelse(grepl("^[0-9]*$", words), NA, paste0("ses", sub("^ses(?=.)", "", words, perl = TRUE)))
}

# Times since the baseline, or what was before, during and after.
meaning_of <- function(moment) {
  span <- ifelse(is.na(moment$span) & moment$number %in% 0, 0, moment$span)
  number <- ifelse(is.na(moment$number), 0, moment$number)
  ifelse(is.na(span), ifelse(is.na(moment$phase), NA, paste("phase", moment$phase, number)), paste("span", signif(span, 6)))
}

# The numbers of visits and of sessions, where they may meet. Sessions that are only counted do so where the visits are counted from the
# same number on. Others, such as 0, 6 and 12, are months or the like, which "1 ano" tells, too.
equal_numbers <- function(visit, scan) {
  count <- length(visit$number)
  if (is_counted(scan) && (min(scan$number) <= 1 || max(scan$number) <= count)) {
    from <- min(1, scan$number)
    number <- ifelse(visit$time, NA, visit$number)
    are_all <- setequal(number, from - 1 + seq_len(count))
    are_some <- count < length(scan$number) && all(number >= from) %in% TRUE
    # The first follow-up is no first session.
    is_first <- from == 0 || all(is.na(visit$phase))
    return(if (is_first && (are_all || are_some)) list(number, scan$number))
  }
  has_entry <- 0 %in% visit$number
  apart <- has_entry != 0 %in% scan$number
  # The first, second and third visits may have been after any months.
  if (is_counted(visit) && (apart || any(scan$time))) return(NULL)
  # Beside an entry, ses-01 is no first follow-up.
  if (has_entry && apart && any(scan$number %in% 1 & !scan$time)) return(NULL)
  ways <- lapply(DAYS, function(days) {
    lapply(list(visit, scan), function(all) ifelse(all$span %in% c(NA, 0), all$number, round(all$span / days, 2)))
  })
  meeting <- vapply(ways, function(numbers) sum(numbers[[2]] %in% setdiff(numbers[[1]], NA)), 0)
  # One may be equal by chance, such as a third follow-up beside the months 0, 3, 6 and 12.
  if (2 * max(meeting) > min(count, length(scan$number))) ways[[which.max(meeting)]]
}

# Of a month, a week, a day and a year.
DAYS <- c(30.4375, 7, 1, 365.25)

# 1, 2 and 3, but neither 0, 6 and 12 nor months.
is_counted <- function(moment) {
  !anyNA(moment$number) && !any(moment$time) && setequal(moment$number, min(moment$number) - 1 + seq_along(moment$number))
}

# As many visits as sessions are left: one belongs to the other, and several meet in the order of time, unless their numbers tell otherwise.
with_rest_in_order <- function(session, visits, sessions, visit, scan) {
  left <- is.na(session)
  free <- !seq_along(sessions) %in% session
  # Who was scanned once was so at the first visit, unless the session is a later one by its name.
  if (all(left) && length(sessions) == 1 && scan$number %in% c(NA, 0, 1) && scan$phase %in% c(NA, 1, 2) && !scan$time) {
    return(replace(session, tv_places_in_time(visits) == 1, 1))
  }
  if (!any(left) || sum(left) != sum(free)) return(session)
  numbers_tell <- any(visit$number == scan$number[session] & visit$number > 0, na.rm = TRUE) || any(visit$time[left]) && !is_counted(scan)
  if (numbers_tell && any(visit$number[left] > 0, na.rm = TRUE) && any(scan$number[free] > 0, na.rm = TRUE)) return(session)
  place <- tv_places_in_time(sessions)
  found <- match(tv_places_in_time(visits), place)
  if (length(place) && length(found)) return(if (isTRUE(all(found[!left] == session[!left]))) found else session)
  if (sum(left) == 1 && length(visits) > 1) replace(session, left, which(free)) else session
}

told_pairs <- function(visits, sessions, session) {
  met <- !is.na(session)
  left <- sessions[!seq_along(sessions) %in% session]
  paste0(
    tv_listed(paste0("“", visits[met], "” é a sessão ", sessions[session[met]])[order(sessions[session[met]])]),
    if (!all(met)) paste0("; sem imagem: ", tv_listed(paste0("“", visits[!met], "”"))),
    if (length(left)) paste0("; sem linha: ", tv_listed(paste("sessão", left)))
  )
}

# For each person as many dates, ages or days as there are sessions, or as the person has: the first is the first. Where sessions are
# called by their days, any visits in time do.
in_own_order <- function(labels, visits, sessions, person, scans, heading) {
  place <- tv_places_in_time(sessions)
  time <- if (heading$time) suppressWarnings(as.numeric(visits))
  if (is.null(time) || anyNA(time)) time <- tv_dates(visits)
  only_ordered <- anyNA(time) && heading$called && !anyNA(tv_dates(sessions))
  if (only_ordered) time <- tv_places_in_time(visits)
  if (length(sessions) < 2 || is.null(place) || is.null(time) || anyNA(time)) return(NULL)
  rows <- data.frame(row = seq_along(labels), person, time = time[match(labels, visits)])
  rows <- rows[!is.na(rows$person) & !is.na(rows$time), ]
  # A day of birth tells no visits apart.
  rows <- rows[!rows$person %in% rows$person[duplicated(rows[-1])], ]
  rows <- rows[order(rows$person, rows$time), ]
  scans <- unique(scans[!is.na(scans$session), ])
  scans <- scans[order(scans$person, place[scans$session]), ]
  nth <- function(person) sequence(rle(person)$lengths)
  count <- tabulate(rows$person)[rows$person]
  own <- scans$session[match(paste(rows$person, nth(rows$person)), paste(scans$person, nth(scans$person)))]
  row <- rep(NA_integer_, length(labels))
  is_own <- all(seq_along(sessions) %in% scans$session) & count == tabulate(scans$person, max(rows$person, 0))[rows$person]
  # Who missed the second visit needn't have missed the second scan.
  if (only_ordered) is_own <- is_own & count %in% c(1, length(visits))
  row[rows$row] <- ifelse(count == length(sessions), match(nth(rows$person), place), ifelse(is_own, own, NA))
  list(list(row = row, step = ORDER, doubt = "em cada pessoa, a primeira visita no tempo é a primeira sessão"))
}

# How many scans have exactly one row; 0 where many have several, as by a column that doesn't tell a person's visits apart.
placed_by <- function(session, person, scans) {
  told <- !is.na(session) & !is.na(person)
  rows <- table(factor(paste(person, session)[told], unique(paste(scans$person, scans$session))))
  if (sum(rows > 1) > 0.1 * sum(rows == 1)) 0 else sum(rows == 1)
}
