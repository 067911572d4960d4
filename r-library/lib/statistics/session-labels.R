# Which session each of some visits is, by what both are called. The application's cohorts go through the same steps under the same names
# (main/cohorts/session-labels.ts), and both are tried with the cases of tests/which-visit.tsv.
#
# Both functions give for each visit the number of its "session", NA for none; "by" what these were found: "name", "number", "order" or
# "nothing"; and whether it "is_clear", so that nobody needs to be told.

# A visit is the session that is called alike, or as the visit's last word: "d0129" in "S30001_MR_d0129".
tv_pair_names <- function(visits, sessions) {
  names <- names_of(paste0("ses-", sessions))
  last_word <- sub("^.*[-_ ./]", "", visits)
  by_name(meet(meet(rep(NA_integer_, length(visits)), names_of(visits), names), names_of(last_word), names), sessions)
}

# Visits that were planned for everybody may also be a session in other words: "1 ano" is M12, "pré" is baseline. Where that finds nothing
# but the first visit, equal numbers meet, or else as many visits as sessions in the order of time.
tv_pair_planned <- function(visits, sessions) {
  visit <- tv_read_moments(visits)
  scan <- tv_read_moments(sessions)
  session <- tv_pair_names(visits, sessions)$session
  # "Pós" may be the only one without a time, and "follow-up 3 meses" the only follow-up.
  for (key in list(times_of, untimed_words_of, words_of)) session <- meet(session, only_once(key(visit)), key(scan))
  named <- by_name(session, sessions)
  is_later <- !is.na(session) & !times_of(visit) %in% 0
  if (named$is_clear) return(named)
  if (any(is_later)) return(with_last(named, scan))
  found <- meet_by_number(session, visit, scan)
  if (is.null(found)) found <- meet_in_order(visits, sessions, scan)
  if (is.null(found)) named else found
}

# The only visit that is left is the last session, where the name of that one says nothing.
with_last <- function(named, scan) {
  visit <- which(is.na(named$session))
  last <- setdiff(seq_along(scan$number), named$session)
  if (length(visit) == 1 && length(last) == 1 && all(is.na(c(scan$span[last], scan$phase[last], scan$number[last])))) {
    named$session[visit] <- last
  }
  named
}

# Gives visits without a session the free one that has their key alone.
meet <- function(session, visits, sessions) {
  found <- match(visits, only_once(sessions), incomparables = NA)
  ifelse(is.na(session) & !found %in% session, found, session)
}

only_once <- function(keys) replace(keys, keys %in% keys[duplicated(keys)], NA)

by_name <- function(session, sessions) {
  list(session = session, by = if (all(is.na(session))) "nothing" else "name", is_clear = all(seq_along(sessions) %in% session))
}

# "ses-V01" and "v1" are called alike, but mere numbers may count anything.
names_of <- function(labels) {
  name <- gsub("(?<![0-9])0+(?=[0-9])", "", tv_spelling(labels), perl = TRUE)
  ifelse(grepl("^[0-9]*$", name), NA, paste0("ses", sub("^ses(?=.)", "", name, perl = TRUE)))
}

# Days since the first visit, which may be called "pré" or 0.
times_of <- function(moment) {
  is_first <- moment$phase %in% tv_entry | is.na(moment$phase) & moment$number %in% 0
  signif(ifelse(is.na(moment$span) & is_first, 0, moment$span), 6)
}

words_of <- function(moment) moment$phase

untimed_words_of <- function(moment) replace(moment$phase, !is.na(moment$span), NA)

# Equal numbers, where all visits or all sessions have one: "V2" is 02, and "1 ano" is 12 where sessions are called by their months.
meet_by_number <- function(named, visit, scan) {
  # T1 follows T0, and 01 may be the first of all.
  if (has_zero(visit) != has_zero(scan) && (may_count(visit) || may_count(scan))) return(NULL)
  for (unit in c(NA, DAYS)) {
    session <- meet(replace(named, TRUE, NA), only_once(numbers_of(visit, unit)), numbers_of(scan, unit))
    are_all_met <- all(seq_along(scan$number) %in% session)
    # Beside "V0 (triagem)" and "V1 (basal)", baseline isn't the one with the 0.
    if (anyNA(session) && !are_all_met || !identical(session[!is.na(named)], named[!is.na(named)])) next
    # Two scans of four visits needn't be of the first two, and T3 may be the fourth of these or after three months.
    is_choice <- length(session) > length(scan$number) && length(scan$number) > 1 &&
      (if (is.na(unit)) may_count(scan) else !any(numbers_of(scan, unit) > length(session), na.rm = TRUE))
    return(list(session = session, by = "number", is_clear = are_all_met && !is_choice))
  }
}

# Of a month, a week, a day and a year.
DAYS <- c(30.4375, 7, 1, 365.25)

# What each counts, 0 for a first visit without a number; or in a unit of so many days the time that it says.
numbers_of <- function(moment, unit = NA) {
  count <- ifelse(is.na(moment$number) & times_of(moment) %in% 0, 0, moment$number)
  ifelse(is.na(unit) | is.na(moment$span), count, round(moment$span / unit, 2))
}

# Follow-ups are counted from a visit 0 on, also where it is missing.
has_zero <- function(moment) any(numbers_of(moment) %in% 0 | moment$phase %in% tv_follow_up)

# Whether these may merely count moments, as 1, 2 and 3 do and 0, 6 and 12 don't.
may_count <- function(moment) isTRUE(all(numbers_of(moment) <= length(moment$number) - has_zero(moment)))

# As many visits as sessions. Who was scanned once was so at the first visit, unless the session is called as a later one.
meet_in_order <- function(visits, sessions, scan) {
  is_late <- any(scan$span > 0 | scan$phase > tv_entry | scan$number > 1, na.rm = TRUE)
  is_first <- length(sessions) == 1 && !is_late
  place <- tv_places_in_time(visits)
  place_of_session <- tv_places_in_time(sessions)
  if (is.null(place) || is.null(place_of_session) || !is_first && length(visits) != length(sessions)) return(NULL)
  list(session = match(place, place_of_session), by = "order", is_clear = FALSE)
}
