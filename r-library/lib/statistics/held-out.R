# How well a classifier tells a label in people whom it did not see, where a person may have several rows: they lie in one
# fold, and whoever has the same label in all of them counts once, with the mean of the scores.

# Whom each row counts for, as a number from 1: its participant; or itself, when somebody's label changes between rows.
tv_counted_once <- function(label, person) {
  person <- match(person, unique(person))
  if (anyDuplicated(unique(cbind(person, match(label, unique(label))))[, 1])) seq_along(person) else person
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

# The area under the ROC curve for each labelling (a column of "labels", classes 1, 2…): of more than two classes the mean of
# each against the others.
tv_held_out_areas <- function(labels, features, fold, method, unit) {
  scores <- tv_cross_validate(labels, features, fold, method)
  tv_areas(scores, labels, unit)
}

# The same from the scores of tv_cross_validate(). Classes that no row has, or all, don't count.
tv_areas <- function(scores, labels, unit) {
  classes <- dim(scores)[3]
  labels <- labels[!duplicated(unit), , drop = FALSE]
  areas <- vapply(if (classes == 2) 2 else seq_len(classes), function(class) {
    ranks <- apply(tv_means_of(matrix(scores[, , class], length(unit)), unit), 2, rank)
    is <- labels == class
    n <- colSums(is)
    (colSums(ranks * is) - n * (n + 1) / 2) / n / (nrow(labels) - n)
  }, numeric(ncol(labels)))
  rowMeans(matrix(areas, ncol(labels)), na.rm = TRUE)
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
    visit[order(person, stats::runif(length(person)))] <- sequence(rows) - 1L
    label[by_person[start[from] + visit %% rows[from]]]
  }, label), length(person))
}
