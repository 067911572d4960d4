# Tables whose cells were merged: only the first row of each person holds the code.

# "text" with each person's code in all of their rows. Rows without a code are of the person above where that makes people of them: each has
# a visit once, or beyond chance sex and group stay, other values differ, or dates go on. "below" counts these rows, "unsure" those that stay
# people of their own though nothing tells that they are, as it does where patients have a code and controls none. "data" are the other
# columns.
tv_with_merged <- function(text, data) {
  gap <- is.na(text)
  apart <- list(text = text, below = 0, unsure = 0)
  # One block of gaps is of people without a code.
  if (sum(diff(gap) > 0) < 2 || gap[1] || anyDuplicated(tv_person_keys(text[!gap]))) return(apart)
  person <- cumsum(!gap)
  kept <- tv_kept_within(tv_traits(data), person)
  is_visit <- tv_is_heading_of("visits", names(data)) | tv_is_heading_of("times", names(data))
  # Where each patient has one control, only the heading tells these from two visits.
  told <- vapply(data[!is_visit], tells_gaps, NA, gap)
  is_sure <- told & (tv_names_group(names(told)) | sum(gap) > 1.2 * sum(diff(gap) > 0))
  if (any(kept$differs & !kept$in_turn) || any(is_sure)) return(apart)
  visits <- lapply(data[is_visit], function(visit) if (is.character(visit)) tv_one_moment(visit) else visit)
  once <- vapply(visits, function(visit) length(unique(visit)) <= max(table(person)) && !anyDuplicated(data.frame(person, visit)), NA)
  going_on <- vapply(data, chance_of_dates, 0, gap)
  is_person <- any(once) || tv_proven(c(kept$chance, tv_visits_apart(data, person))) || tv_proven(min(going_on) * length(data))
  if (is_person && !any(told)) {
    return(list(text = text[!gap][person], below = sum(gap), unsure = 0))
  }
  replace(apart, "unsure", if (mean(gap) >= 0.25) sum(gap) else 0)
}

# Whether one of two values stands in the rows with a code, and the other one in those without, but they aren't "pré" and "pós".
tells_gaps <- function(values, gap) {
  kinds <- unique(values[!is.na(values)])
  if (length(kinds) != 2 || is.character(kinds) && tv_names_moments(kinds)) return(FALSE)
  share <- tapply(values == kinds[1], gap, mean, na.rm = TRUE)
  isTRUE(min(share) <= 0.1 && max(share) >= 0.9)
}

# How probable it is by chance that dates go on in so many rows without a code, where they do so as often as in those with one.
chance_of_dates <- function(values, gap) {
  if (!is.character(values) || anyNA(tv_dates(utils::head(values[!is.na(values)], 5)))) return(1)
  on <- diff(as.numeric(tv_dates(values))) >= 0
  below <- on[gap[-1] & !is.na(on)]
  above <- on[!gap[-1] & !is.na(on)]
  stats::pbinom(sum(below) - 1, length(below), (sum(above) + 1) / (length(above) + 2), lower.tail = FALSE)
}
