# What tells whether rows are one person's: they agree in what hardly changes in people, and differ in the visit.

# The columns of what hardly changes, known by their names, each as numbers from 1 on: sex, birth, and a group other than "pré" and
# "pós".
tv_traits <- function(data) {
  group <- tv_names_group(names(data))
  group[group] <- !vapply(data[group], function(values) tv_names_moments(unique(values[!is.na(values)])), NA)
  traits <- lapply(data[tv_names_any(names(data), c("sex", "birth")) | group], function(values) {
    found <- unique(values[!is.na(values)])
    text <- tolower(found)
    match(text, unique(text))[match(values, found)]
  })
  Filter(function(trait) max(trait, 0, na.rm = TRUE) > 1, traits)
}

# What a table tells of its people, found once for all questions about them: their "traits"; the columns of their "ages" and of "visits"; and
# "moments", all that tell when rows were measured, but for ages, or in which condition. Dates are numbers that grow with them.
tv_facts <- function(data) {
  names <- names(data)
  days <- lapply(data, function(values) if (is.character(values) && !anyNA(days <- tv_dates(values))) days)
  is_day <- lengths(days) > 0
  data[is_day] <- days[is_day]
  is_visit <- tv_is_heading_of("visits", names)
  is_time <- (is_visit | is_day | tv_is_heading_of("times", names)) & !tv_demographic(names) %in% c("idade", "nascimento")
  list(
    traits = tv_traits(data), ages = Filter(is.numeric, data[tv_names_any(names, "age")]), visits = data[is_visit],
    moments = data[is_time | tv_names_condition(names)]
  )
}

# The same but for what one column tells.
tv_facts_beside <- function(facts, column) lapply(facts, function(columns) columns[names(columns) != column])

# How well the rows of one key agree in each trait, a row for each that several rows of a key have. "kept" is 0 where they agree as by
# chance and 1 where (nearly) all rows of each key are the same, and "chance" how probable so much agreement were among rows that fall
# together by chance. "differs" says that no single people can have so many values, and "in_turn" that everybody has one group after the
# other, as of treatments.
tv_kept_within <- function(traits, key) {
  found <- lapply(names(traits), function(name) {
    known <- which(!is.na(traits[[name]]) & !is.na(key))
    trait <- traits[[name]][known]
    first <- match(key[known], key[known])
    later <- which(first != seq_along(first))
    if (length(later) == 0) return(NULL)
    of_each <- rowsum(cbind(trait[later] == trait[first[later]], 1), first[later])
    several <- nrow(of_each)
    same <- sum(of_each[, 1] >= 0.9 * of_each[, 2])
    alike <- sum((tabulate(trait) / length(trait))^2)
    kept <- if (alike < 1) (same / several - alike) / (1 - alike) else 1
    is_group <- tv_names_group(name)
    # A diagnosis may change with the years; two of three twins have one sex.
    least <- if (is_group) 0.5 else 0.8
    data.frame(
      kept = kept, chance = stats::pbinom(same - 1, several, alike, lower.tail = FALSE),
      differs = kept < least && stats::pbinom(same, several, 0.95) < 0.05, in_turn = is_group && same / several < alike / 2, row.names = name
    )
  })
  do.call(rbind, c(list(data.frame(kept = 0, chance = 0, differs = NA, in_turn = NA)[0, ]), found))
}

# How probable it is by chance that some column tells the rows of each key apart, as visits do. Of many keys the first ones tell.
tv_visits_apart <- function(columns, key) {
  rows <- which(key %in% utils::head(unique(key[!is.na(key)]), 300))
  key <- match(key[rows], key[rows])
  pairs_of <- function(values) sum(choose(tabulate(match(values, values)), 2))
  chance <- vapply(columns, function(values) {
    value <- match(values[rows], values[rows])
    told <- !is.na(values[rows])
    # A measure of which each row has its own value tells no keys apart.
    expected <- pairs_of(key[told]) * pairs_of(value[told]) / max(1, choose(sum(told), 2))
    # A few rows may be written twice.
    alike <- pairs_of((key * length(key) + value)[told])
    if (alike < expected / 2) stats::ppois(alike, expected) else 1
  }, 0)
  min(1, length(columns) * chance)
}

# Whether the rows of one key are surely one person's, by how probable each kind of likeness between them were by chance, where something
# else speaks for the key, too, such as people who are known already.
tv_proven <- function(chances) prod(chances) < 0.01

# Whether the rows of one key are of several people: they differ in sex or birth, or their ages go up and down as anybody's do. With "by_group"
# people don't change their group or diagnosis either, though they may get each treatment.
tv_are_others <- function(facts, key, by_group = FALSE) {
  is_group <- tv_names_group(names(facts$traits))
  stays <- !is_group | by_group & !tv_names_condition(names(facts$traits))
  if (any(tv_kept_within(facts$traits[stays], key)$differs)) return(TRUE)
  any(vapply(changes_of_age(facts$ages, key), function(change) {
    sum(change != 0) > 7 && abs(mean(change[change != 0] > 0) - 0.5) < 0.3 && mean(change^2) > 1
  }, NA))
}

# Whether they are surely one person's: sex, birth or age stays as it hardly would by chance. Two people may be of one age.
tv_are_same <- function(facts, key) {
  near <- vapply(changes_of_age(facts$ages, key), function(change) if (length(change) > 2) stats::pchisq(sum(change^2) / 2, length(change)) else 1, 0)
  any(c(tv_kept_within(facts$traits[!tv_names_group(names(facts$traits))], key)$chance, near) < 0.01)
}

# For each column of ages how far the last one of each key is from the first, in standard deviations of all.
changes_of_age <- function(ages, key) {
  first <- match(key, key, incomparables = NA)
  last <- which(duplicated(key) & !duplicated(key, fromLast = TRUE) & !is.na(key))
  lapply(ages, function(age) stats::na.omit(age[last] - age[first[last]]) / stats::sd(age, na.rm = TRUE))
}

# Whether each key stands once at each of some moments, or in each condition.
tv_stand_once <- function(key, moments) {
  known <- !is.na(key)
  key <- key[known]
  for (moment in moments) {
    moment <- moment[known]
    # At days and ages of which each row has its own, the rows of each key stand in their order.
    tells <- length(unique(moment)) <= length(moment) / 2 || !is.unsorted(order(match(key, key), moment))
    if (tells && !anyDuplicated(data.frame(key, moment))) return(TRUE)
  }
  FALSE
}

# Whether columns are called as what each person may get in turn.
tv_names_condition <- function(names) tv_names_any(names, c("condition", "task"))
