# Chance, always from a seed: the same data and seed give the same answer.

# What a statistic gives on the data, with its interval from n resamples of the rows (bias-corrected and
# accelerated). "statistic" takes a matrix or data frame like "data" and gives named numbers; the answer has a
# row for each, with its estimate, low and high. When several rows belong to one person, "participant" names each
# row's: whole participants are drawn with all their rows, and "statistic" gets as its second argument a number for
# each row's participant, in which somebody drawn twice is two people.
tv_bootstrap <- function(statistic, data, n, seed, level = 0.95, participant = NULL) {
  rows <- if (!is.null(participant)) split(seq_len(nrow(data)), match(participant, unique(participant)))
  count <- if (is.null(rows)) nrow(data) else length(rows)
  of <- function(people) {
    if (is.null(rows)) return(statistic(data[people, , drop = FALSE]))
    drawn <- rows[people]
    statistic(data[unlist(drawn), , drop = FALSE], rep(seq_along(drawn), lengths(drawn)))
  }
  estimate <- of(seq_len(count))
  set.seed(seed)
  resampled <- vapply(seq_len(n), function(i) of(sample.int(count, replace = TRUE)), estimate)
  without_one <- vapply(seq_len(count), function(i) of(seq_len(count)[-i]), estimate)
  each <- length(estimate)
  limits <- vapply(seq_len(each), function(i) {
    accelerated(estimate[i], matrix(resampled, each)[i, ], matrix(without_one, each)[i, ], level)
  }, c(low = 0, high = 0))
  cbind(estimate = estimate, t(limits))
}

# How often data shuffled by "shuffle" give a statistic as great as the data as they are. These count as one
# of the orders, so p is never 0.
tv_permutation_test <- function(statistic, data, shuffle, n, seed) {
  observed <- statistic(data)
  set.seed(seed)
  shuffled <- vapply(seq_len(n), function(i) statistic(shuffle(data)), 0)
  # The same order may give a number that differs in its last digits.
  as_great <- sum(shuffled >= observed - 1e-9 * abs(observed))
  list(observed = observed, p = (1 + as_great) / (n + 1), shuffled = shuffled)
}

# A fold from 1 to k for each row, each fold with its share of every class of the outcome. "participant" names each
# row's person, who lies in one fold with all their rows and counts with the class of the first; with "site" the folds
# also share out the people of each site.
tv_folds <- function(outcome, k, seed, participant = seq_along(outcome), site = NULL) {
  person <- match(participant, unique(participant))
  first <- which(!duplicated(person))
  classes <- list(outcome[first])
  # The site changes fastest, so that the classes stay as even as without it.
  if (!is.null(site)) classes <- c(list(site[first]), classes)
  set.seed(seed)
  order <- unlist(lapply(split(seq_along(first), classes, drop = TRUE), function(people) {
    people[sample.int(length(people))]
  }))
  folds <- integer(length(first))
  folds[order] <- rep_len(sample.int(k), length(first))
  folds[person]
}

accelerated <- function(estimate, resampled, without_one, level) {
  resampled <- resampled[is.finite(resampled)]
  influence <- mean(without_one) - without_one
  if (length(resampled) == 0 || !isTRUE(sum(influence^2) > 0)) return(c(low = NA, high = NA))
  acceleration <- sum(influence^3) / (6 * sum(influence^2)^1.5)
  bias <- stats::qnorm(mean(resampled < estimate) + mean(resampled == estimate) / 2)
  places <- bias + stats::qnorm((1 + c(-level, level)) / 2)
  places <- stats::pnorm(bias + places / (1 - acceleration * places))
  if (anyNA(places)) return(c(low = NA, high = NA))
  stats::setNames(stats::quantile(resampled, places, names = FALSE), c("low", "high"))
}
