# Tables whose cells were merged: only the first row of each person holds the code.

# "text" with each person's code in all of their rows. "below" counts those that got it from above; "unsure" those that stay without one,
# as people of their own, though nothing tells that they are. Merged cells leave gaps below several people: there visits count on, sex and
# group stay, and both may be others only where the next code stands. "data" are the other columns.
tv_with_merged <- function(text, data) {
  gap <- is.na(text)
  blocks <- sum(diff(gap) > 0)
  apart <- list(text = text, below = 0, unsure = 0)
  if (blocks < 2 || gap[1] || anyDuplicated(tv_person_keys(text[!gap]))) return(apart)
  person <- cumsum(!gap)
  traits <- tv_traits(data)
  kept <- tv_kept_within(traits, person)
  if (any(kept$differs & !kept$in_turn)) return(apart)
  merged <- list(text = text[!gap][person], below = sum(gap), unsure = 0)
  many <- mean(gap) >= 0.25
  visit <- tv_visit_column(data)
  if (many && !is.null(visit) && mean(duplicated(data.frame(person, data[[visit]]))) < 0.02) return(merged)
  # Patients have a record, and the controls beside them none. Where each has one control, only the heading tells these from two visits.
  tells <- vapply(data, tells_gaps, NA, gap)
  groups <- names(data) %in% names(traits) & tv_names_group(names(data))
  if (any(tells[groups]) || any(tells) && sum(gap) > 1.2 * blocks) return(apart)
  if ((any(groups) || !any(tells)) && any(vapply(data, chance_of_order, 0, gap) < 0.01 / length(data))) return(merged)
  if (many) apart$unsure <- sum(gap)
  apart
}

# Whether one of two values stands in the rows with a code, and the other one in those without, but they aren't "pré" and "pós".
tells_gaps <- function(values, gap) {
  kinds <- unique(values[!is.na(values)])
  if (length(kinds) != 2 || is.character(kinds) && tv_names_moments(kinds)) return(FALSE)
  first <- values == kinds[1]
  share <- c(mean(first[gap], na.rm = TRUE), mean(first[!gap], na.rm = TRUE))
  isTRUE(min(share) <= 0.1 && max(share) >= 0.9)
}

# How probable it is by chance that a column stays or counts on, forth or back, in all rows without a code but for a slip in twenty, and
# not where the codes stand.
chance_of_order <- function(values, gap) {
  step <- diff(in_order(values))
  gap <- gap[-1][!is.na(step)]
  step <- step[!is.na(step)]
  min(1, vapply(list(step == 0, step >= 0, step <= 0), function(on) {
    if (sum(!on[gap]) > sum(gap) / 20) return(1)
    3 * stats::phyper(sum(on[gap]) - 1, sum(on), sum(!on), sum(gap), lower.tail = FALSE)
  }, 0))
}

# Numbers and dates as they are, and a few texts by where they stand first; NA for others.
in_order <- function(values) {
  if (is.numeric(values)) return(values)
  known <- unique(values[!is.na(values)])
  # Reports show with the first few that they are none.
  day <- if (anyNA(tv_dates(utils::head(known, 5)))) NA else tv_dates(known)
  if (!anyNA(day)) return(day[match(values, known)])
  if (length(known) <= 20) match(values, known) else rep(NA_real_, length(values))
}
