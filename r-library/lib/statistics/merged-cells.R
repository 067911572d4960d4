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
  many <- mean(gap) >= 0.25
  groups <- Filter(tv_names_group, names(traits))
  visits <- tv_is_heading_of("visits", names(data))
  # Patients have a record, and the controls beside them none. Where each has one control, only the heading tells these from two visits.
  told <- any(vapply(if (length(groups)) data[groups] else data[!visits], tells_gaps, NA, gap))
  if (told && (length(groups) || sum(gap) > 1.2 * blocks)) return(apart)
  # What is called as visits are needs less proof.
  least <- ifelse(visits & many, 0.4, 0.01 / length(data))
  if (!told && any(vapply(data, chance_of_order, 0, gap) < least)) {
    return(list(text = text[!gap][person], below = sum(gap), unsure = 0))
  }
  if (many) apart$unsure <- sum(gap)
  apart
}

# Whether one of two values stands in the rows with a code, and the other one in those without, but they aren't "pré" and "pós".
tells_gaps <- function(values, gap) {
  kinds <- unique(values[!is.na(values)])
  if (length(kinds) != 2 || is.character(kinds) && tv_names_moments(kinds)) return(FALSE)
  share <- tapply(values == kinds[1], gap, mean, na.rm = TRUE)
  isTRUE(min(share) <= 0.1 && max(share) >= 0.9)
}

# How probable it is by chance that a column stays or counts on, forth or back, in nearly all rows without a code, where it does so as
# often as in those with one.
chance_of_order <- function(values, gap) {
  step <- diff(in_order(values))
  below <- step[gap[-1] & !is.na(step)]
  above <- step[!gap[-1] & !is.na(step)]
  min(1, vapply(c(1, -1), function(way) {
    on <- sum(way * below >= 0)
    if (on < 0.9 * length(below)) return(1)
    2 * stats::pbinom(on - 1, length(below), (sum(way * above >= 0) + 1) / (length(above) + 2), lower.tail = FALSE)
  }, 0))
}

# Numbers and dates as they are, and a few texts by when they were, or else by where they stand first; NA for others.
in_order <- function(values) {
  if (is.numeric(values)) return(values)
  known <- unique(values[!is.na(values)])
  if (length(known) <= 20) return(as.numeric(tv_ordered_moments(known))[match(values, known)])
  # Reports show with the first few that they are none.
  if (anyNA(tv_dates(utils::head(known, 5)))) rep(NA_real_, length(values)) else tv_dates(known)[match(values, known)]
}
