# How well a classifier tells a label in people whom it did not see, where a person may have several rows: they lie in one
# fold and count once for each label, with the mean of the scores.

# Whom each row counts for, as a number from 1: its participant, who counts once for each label that they have.
tv_counted_once <- function(label, person) {
  pair <- match(person, person) + match(label, label) / (1 + length(label))
  match(pair, unique(pair))
}

# tv_folds() for people: each fold has its share of those with every label, and of those whose label changes.
tv_people_folds <- function(label, person, k, seed) {
  labels <- tapply(label, person, function(all) paste(sort(unique(all)), collapse = " "))
  tv_folds(labels[as.character(person)], k, seed, person)
}

# How many people have each label, in the order of the labels.
tv_count_people <- function(label, person) c(table(unique(data.frame(label, person))$label))

# The mean of a matrix' rows for each of these.
tv_means_of <- function(values, unit) rowsum(values, unit) / tabulate(unit)

# The area under the ROC curve for each labelling (a column of "labels", classes 1, 2…), as tv_mean_area() gives it.
tv_held_out_areas <- function(labels, features, fold, method, person) {
  scores <- tv_cross_validate(labels, features, fold, method)
  vapply(seq_len(ncol(labels)), function(i) {
    unit <- tv_counted_once(labels[, i], person)
    tv_mean_area(tv_means_of(matrix(scores[, i, ], length(unit)), unit), labels[!duplicated(unit), i])
  }, 0)
}

# The same from scores with a column for each class: of more than two the mean of each against the others. Classes that nobody
# has, or everybody, don't count.
tv_mean_area <- function(scores, class) {
  areas <- vapply(if (ncol(scores) == 2) 2 else seq_len(ncol(scores)), function(one) {
    is <- class == one
    n <- as.numeric(sum(is))
    (sum(rank(scores[, one])[is]) - n * (n + 1) / 2) / n / (length(is) - n)
  }, 0)
  mean(areas, na.rm = TRUE)
}

# So many shuffles of the rows' labels, a column each: people of one stratum, such as a fold, hand theirs to each other, in any
# order where they change between rows. Whoever has more rows than the giver gets the same labels again.
tv_shuffle_people <- function(label, person, stratum, count, seed) {
  person <- match(person, unique(person))
  by_person <- order(person)
  rows <- tabulate(person)
  start <- cumsum(c(1, rows))[seq_along(rows)]
  strata <- split(seq_along(rows), stratum[by_person[start]])
  set.seed(seed)
  matrix(vapply(seq_len(count), function(i) {
    giver <- integer(length(rows))
    for (some in strata) giver[some] <- some[sample.int(length(some))]
    from <- giver[person]
    visit <- integer(length(person))
    visit[order(person + stats::runif(length(person)))] <- sequence(rows) - 1L
    label[by_person[start[from] + visit %% rows[from]]]
  }, label), length(person))
}
