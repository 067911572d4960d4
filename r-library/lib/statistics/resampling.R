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
    if (is.null(rows)) return(statistic(rows_of(data, people)))
    drawn <- rows[people]
    statistic(rows_of(data, unlist(drawn)), rep(seq_along(drawn), lengths(drawn)))
  }
  set.seed(seed)
  with_limits(
    of(seq_len(count)), function() of(sample.int(count, replace = TRUE)), function(i) of(seq_len(count)[-i]), count,
    n, level
  )
}

# As data[rows, ], which would take most of the time to give each row a name of its own.
rows_of <- function(data, rows) {
  if (!is.data.frame(data)) return(data[rows, , drop = FALSE])
  structure(lapply(data, `[`, rows), class = "data.frame", row.names = .set_row_names(length(rows)))
}

# The same, much faster, for a statistic that needs only sums over the participants: "sums" has a row for each of them,
# and "statistic" takes its column sums. Below 5 participants there is no interval.
tv_bootstrap_sums <- function(statistic, sums, n, seed, level = 0.95) {
  count <- nrow(sums)
  all <- colSums(sums)
  if (count < 5) return(cbind(estimate = statistic(all), low = NA, high = NA))
  drawn <- function() statistic(drop(tabulate(sample.int(count, replace = TRUE), count) %*% sums))
  set.seed(seed)
  with_limits(statistic(all), drawn, function(i) statistic(all - colSums(sums[i, , drop = FALSE])), count, n, level)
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
# row's person, who lies in one fold with all their rows and counts with the class of the first (NA: a person of its own);
# with "site" the folds also share out the people of each site.
tv_folds <- function(outcome, k, seed, participant = seq_along(outcome), site = NULL) {
  person <- match(participant, participant)
  person[is.na(participant)] <- which(is.na(participant))
  person <- match(person, unique(person))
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

# The estimates with the limits that n resamples and leaving out each of "count" participants give them. Very many are left out in 200
# parts made by chance, which show the same skewness.
with_limits <- function(estimate, drawn, without, count, n, level) {
  each <- length(estimate)
  resampled <- matrix(vapply(seq_len(n), function(i) drawn(), estimate), each)
  left_out <- if (count <= 1000) seq_len(count) else split(sample.int(count), rep_len(1:200, count))
  without_one <- matrix(vapply(left_out, without, estimate), each)
  limits <- vapply(seq_len(each), function(i) {
    accelerated(estimate[i], resampled[i, ], without_one[i, ], level)
  }, c(low = 0, high = 0))
  cbind(estimate = estimate, t(limits))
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
