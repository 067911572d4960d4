# Which column of a table names its people. What the columns hold decides, because each source calls them otherwise.

# The column that names people, or NULL. Where people come back, the rows of one value are as alike as only one person's are. What
# columns are called decides between several such, and where nothing repeats.
tv_person_column <- function(data) {
  called <- tv_called_as_people(data)
  traits <- tv_traits(data)
  may <- vapply(data, may_name_people, NA, USE.NAMES = FALSE) & !names(data) %in% names(traits) | called == 3
  names <- names(data)[may]
  if (length(names) == 0) return(NULL)
  called <- called[may]
  found <- lapply(names, function(name) likeness_within(data, name, traits))
  told <- function(what) vapply(found, `[[`, NA, what)
  several <- told("several")
  against <- told("against")
  proven <- told("proven")
  counts <- vapply(data[names], tv_counts_rows, NA)

  # From the surest on.
  order <- c(
    which(several & !against & called == 3), which(!several & called == 3 & !counts), which(proven)[order(-called[proven])],
    which(several & !against & called == 2), which(!several & !counts & called > 1), which(!several & called > 1)
  )
  if (length(order)) names[order[1]]
}

# Whether a column is one of people by its name or by values such as "sub-01", and doesn't only count the rows.
tv_surely_people <- function(data, column) tv_called_as_people(data[column]) == 3 && !tv_counts_rows(data[[column]])

# How surely each column's name speaks of people: 3 like "paciente" or where the values are such as "sub-01", 2 like the codes of
# many registers, 1 where it is an identifier of anything.
tv_called_as_people <- function(data) {
  keys <- tv_column_key(names(data))
  known <- setdiff(readLines(file.path(Sys.getenv("TV_LIB_DIR"), "data", "person-columns.txt")), CODES)
  sure <- keys %in% known | tv_called(names(data), PEOPLE) | vapply(data, looks_like_people, NA, USE.NAMES = FALSE)
  # Of two values a column called "paciente" tells who is one.
  sure <- sure & vapply(data, function(values) length(unique(values)) != 2 || nrow(data) < 5, NA, USE.NAMES = FALSE)
  ifelse(sure, 3, ifelse(keys %in% CODES, 2, ifelse(grepl("(^|_)id(_|$)", keys), 1, 0)))
}

PEOPLE <- c(
  "participante", "participant", "sujeito", "sujeto", "subject", "paciente", "patient", "voluntario", "volunteer", "individuo",
  "individual", "pessoa", "persona", "person", "prontuario", "nome"
)
CODES <- c(
  "id", "ids", "sub", "record_id", "codigo", "cod", "code", "registro", "matricula", "iniciais", "iniciales", "initials", "mrn",
  "nhc", "rid", "ptid", "patno", "eid", "src_subject_id", "subjectkey"
)

looks_like_people <- function(values) {
  if (is.numeric(values)) return(FALSE)
  values <- values[!is.na(values)]
  length(values) > 0 && mean(grepl("^sub-[a-z0-9]+(_|$)", values, ignore.case = TRUE)) >= 0.9
}

# Codes and whole numbers, but no dates and moments, and no few categories.
may_name_people <- function(values) {
  some <- values[unique(round(seq(1, length(values), length.out = min(1000, length(values)))))]
  some <- unique(some[!is.na(some)])
  if (length(some) < 3) return(FALSE)
  if (is.numeric(values)) all(some == trunc(some)) else !tv_names_moments(some)
}

# Whether several rows have one value ("several"), whether these can't be one person's ("against"), and whether they surely are
# ("proven"): two kinds of likeness together that chance doesn't give. Ages, scores, sites, families and teams have one at most.
likeness_within <- function(data, name, traits) {
  key <- tv_people(data, name)
  rows <- rows_of_some(key)
  key <- key[rows]
  if (!anyDuplicated(key)) return(list(several = FALSE, against = FALSE, proven = FALSE))
  traits <- lapply(traits, `[`, rows)
  others <- data[rows, setdiff(names(data), c(name, names(traits))), drop = FALSE]
  kept <- tv_kept_within(traits, key)
  against <- any(kept$differs & !kept$changes)
  if (nrow(kept) == 0) {
    # Where no name tells of sex or group, another column of a few categories may be the same in each person.
    categories <- tv_kept_within(categories_of(others), key)
    kept <- categories[which.min(categories$chance), ]
  }
  chance <- c(kept$chance[kept$kept > 0.8], visits_apart(others, key), measures_alike(others, key, traits, data[[name]][rows]))
  list(
    several = TRUE, against = against,
    proven = !any(kept$differs) && sum(chance < 1e-3 / ncol(data)) > 1
  )
}

# The rows of at most 300 people, spread over the table: enough to tell, and quick in a large one.
rows_of_some <- function(key) {
  some <- key[unique(round(seq(1, length(key), length.out = min(300, length(key)))))]
  utils::head(which(key %in% some), 20000)
}

categories_of <- function(data) {
  categories <- lapply(data, function(values) match(values, unique(values[!is.na(values)])))
  Filter(function(values) max(values, 1, na.rm = TRUE) %in% 2:8, categories)
}

# How probable it were by chance that so few have the same visit twice, in the column of a few categories that tells best.
visits_apart <- function(data, key) {
  pairs_of <- function(values) sum(choose(tabulate(values), 2))
  categories <- categories_of(data)
  person <- match(key, key)
  chance <- vapply(categories, function(visit) {
    known <- !is.na(visit)
    alike <- sum((tabulate(visit) / sum(known))^2)
    together <- paste(person, visit)[known]
    stats::ppois(pairs_of(match(together, together)), pairs_of(person[known]) * alike)
  }, 0)
  min(1, length(categories) * chance)
}

are_other_codes <- function(values) !anyDuplicated(values[!is.na(values)]) && all(values == trunc(values), na.rm = TRUE)

# How probable it were by chance that measures lie so close together: half of all pairs of rows lie closer than 0.293 of the ranks. Of
# many measures the middle one tells. Ranks within sex and group leave out what these explain. What goes with the code itself, as
# one score with another, tells nothing.
measures_alike <- function(data, key, traits, code) {
  first <- match(key, key)
  later <- which(first != seq_along(first))
  few <- Filter(function(trait) max(trait, na.rm = TRUE) < 6, traits)
  group <- if (length(few)) do.call(paste, few) else rep("", length(key))
  measures <- Filter(function(values) is.numeric(values) && length(unique(values)) > 10 && !are_other_codes(values), as.list(data))
  if (is.numeric(code)) {
    measures <- Filter(function(values) abs(stats::cor(rank(values), rank(code))) < 0.3, utils::head(measures, 40))
  }
  close <- vapply(utils::head(measures, 20), function(values) {
    rank <- stats::ave(values, group, FUN = function(own) rank(own, na.last = "keep") / sum(!is.na(own)))
    mean(abs(rank[later] - rank[first[later]]) < 0.293, na.rm = TRUE)
  }, 0)
  close <- stats::median(close, na.rm = TRUE)
  if (isTRUE(close > 0.7)) stats::pbinom(close * length(later) - 1, length(later), 0.5, lower.tail = FALSE) else 1
}
