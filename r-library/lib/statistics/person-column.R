# Which column of a table names its people. What the columns hold decides, because each source calls them otherwise.

# The column that names people, or NULL. Where people come back, the rows of one value are as alike as only one person's are. What
# columns are called decides between several such, and where nothing repeats.
tv_person_column <- function(data) {
  called <- tv_called_as_people(data)
  others <- list(traits = tv_traits(data), categories = categories_of(data), measures = measures_of(data))
  # A few people may each have an age of their own.
  no_people <- names(data) %in% names(others$traits) | tv_names_site(names(data)) | grepl("(^|_)(idade|edad|age)(_|$)", tv_column_key(names(data)))
  codes <- vapply(data, may_name_people, NA, USE.NAMES = FALSE)
  found <- surest_of(which(called > 1 | !no_people & codes), data, called, others)
  if (!is.null(found) || nrow(data) > MOST_WITH_PLACES) return(found)
  # Small numbers may name people together with their family or cage.
  surest_of(which(!no_people & !codes & vapply(data, counts_from_one, NA)), data, called, others)
}

# In larger tables it would take too long to try each column as the places of each other.
MOST_WITH_PLACES <- 5000

# Of some columns, by their places, the one that surely names people; NULL for none.
surest_of <- function(places, data, called, others) {
  names <- names(data)[places]
  called <- called[places]
  counts <- vapply(data[names], tv_counts_rows, NA)
  likeness <- rep("", length(names))
  # In long tables each look takes time, and nothing is surer than a column that is called so.
  for (some in split(seq_along(names), called < 3)) {
    likeness[some] <- vapply(some, function(i) likeness_within(data, names[i], called[i], others), "")
    surest <- c(which(likeness == "proven" & called == 3), which(likeness == "unique" & called == 3 & !counts))
    if (length(surest)) return(names[surest[1]])
  }

  # From the surest on.
  order <- c(
    which(likeness == "proven" & called == 2), which(likeness == "proven" & called == 1), which(likeness == "proven"),
    which(likeness == "possible" & called == 3), which(likeness == "possible" & called == 2),
    which(likeness == "unique" & called > 1 & !counts), which(likeness == "unique" & called > 1)
  )
  if (length(order)) names[order[1]]
}

# Whether a column is one of people by its name or by values such as "sub-01", and doesn't only count the rows.
tv_surely_people <- function(data, column) tv_called_as_people(data[column]) == 3 && !tv_counts_rows(data[[column]])

# How surely each column's name speaks of people: 3 like "paciente" or where the values are such as "sub-01", 2 like the codes of
# many registers in data/person-columns.txt, 1 where it is an identifier of anything.
tv_called_as_people <- function(data) {
  keys <- tv_column_key(names(data))
  known <- tv_read_lines(file.path(Sys.getenv("TV_LIB_DIR"), "data", "person-columns.txt"))
  sure <- tv_called(names(data), PEOPLE) | vapply(data, looks_like_people, NA, USE.NAMES = FALSE)
  called <- ifelse(sure, 3, ifelse(keys %in% known, 2, ifelse(grepl("(^|_)id(_|$)", keys), 1, 0)))
  # Of two values a column called "paciente" tells who is one.
  for (i in which(called > 0)) if (nrow(data) > 4 && length(unique(data[[i]])) == 2) called[i] <- 0
  called
}

PEOPLE <- c(
  "participante", "participant", "sujeito", "sujeto", "subject", "paciente", "patient", "voluntario", "volunteer", "individuo",
  "individual", "pessoa", "persona", "person", "prontuario", "nome"
)

looks_like_people <- function(values) {
  if (is.numeric(values)) return(FALSE)
  values <- values[!is.na(values)]
  length(values) > 0 && mean(grepl("^sub-[a-z0-9]+(_|$)", values, ignore.case = TRUE)) >= 0.9
}

# Codes and whole numbers, but no dates and moments, and no few categories.
may_name_people <- function(values) {
  some <- unique(stats::na.omit(values[spread_over(values)]))
  if (length(some) < 9) return(FALSE)
  if (is.numeric(values)) all(some == trunc(some)) else !tv_names_moments(some)
}

counts_from_one <- function(values) is.numeric(values) && !anyNA(values) && 1 %in% values && all(values %in% 1:8)

# Whether the rows of one value are one person's: "unique" where no two rows have one, "refused" where they can't be, "proven" with two
# kinds of likeness that chance doesn't give, else "possible". Ages, scores, sites, families and teams have one kind at most.
likeness_within <- function(data, name, called, others) {
  values <- data[[name]]
  # Numbers hold no visits, and merged cells only where none comes back; places number their own from 1 on. Without a code each row is
  # its own.
  gap <- is.na(values)
  plain <- is.numeric(values) && called < 2 && (!any(gap) || anyDuplicated(values[!gap])) &&
    (min(values[!gap], Inf) != 1 || length(values) > MOST_WITH_PLACES)
  key <- if (plain) replace(values, gap, max(values[!gap]) + seq_len(sum(gap))) else tv_people(data, name)
  rows <- rows_of_some(key)
  key <- match(key[rows], key[rows])
  if (!anyDuplicated(key)) return("unique")
  at <- function(columns) lapply(columns[setdiff(names(columns), name)], `[`, rows)
  traits <- at(others$traits)
  kept <- tv_kept_within(traits, key)
  # A column called "paciente" names people even where their group is another at each visit.
  if (any(kept$differs & !kept$changes & !(called == 3 & tv_names_group(rownames(kept))))) return("refused")
  if (any(kept$differs)) return("possible")
  categories <- at(others$categories[setdiff(names(others$categories), names(traits))])
  if (nrow(kept) == 0) {
    # Where no name tells of sex or group, another column of a few categories may be the same in each person.
    kept <- tv_kept_within(categories, key)
    kept <- kept[which.min(kept$chance), ]
  }
  # Teams and classes are of one sex and age, but hardly two people were born on the same day.
  own <- vapply(traits[rownames(kept)], function(trait) length(unique(trait)) > 0.8 * length(unique(key)), NA)
  chance <- c(
    kept$chance[kept$kept > 0.8], kept$chance[kept$kept > 0.8 & own], visits_apart(categories, key), measures_alike(at(others$measures), key, traits, values[rows])
  )
  if (sum(chance < 1e-3 / ncol(data)) > 1) "proven" else "possible"
}

# The rows of at most 300 people, spread over the table: enough to tell, and quick in a large one.
rows_of_some <- function(key) {
  some <- key[spread_over(key)]
  if (length(key) > 1000) some <- some[unique(round(seq(1, length(some), length.out = 300)))]
  utils::head(which(key %in% some), 20000)
}

spread_over <- function(values) unique(round(seq(1, length(values), length.out = min(1000, length(values)))))

# The first columns that hold a few categories, as numbers from 1 on.
categories_of <- function(data) {
  few <- vapply(data, function(values) length(unique(stats::na.omit(values[spread_over(values)]))) %in% 2:20, NA)
  lapply(data[utils::head(which(few), 40)], function(values) match(values, unique(values[!is.na(values)])))
}

# The first columns of numbers that are neither categories nor codes.
measures_of <- function(data) {
  measures <- vapply(data, function(values) {
    if (!is.numeric(values)) return(FALSE)
    some <- stats::na.omit(values[spread_over(values)])
    length(unique(some)) > 6 && (anyDuplicated(some) > 0 || any(some != trunc(some)))
  }, NA)
  as.list(data[utils::head(which(measures), 20)])
}

# How probable it were by chance that so few have the same visit twice, in the column of a few categories that tells best.
visits_apart <- function(categories, key) {
  pairs_of <- function(values) sum(choose(tabulate(values), 2))
  chance <- vapply(categories, function(visit) {
    known <- !is.na(visit)
    alike <- sum((tabulate(visit) / sum(known))^2)
    both <- paste(key, visit)[known]
    together <- pairs_of(match(both, both))
    expected <- pairs_of(key[known]) * alike
    if (together < expected / 2) stats::ppois(together, expected) else 1
  }, 0)
  min(1, length(categories) * chance)
}

# How probable it were by chance that measures lie so close together: half of all pairs of rows lie closer than 0.293 of the ranks. Of
# many measures one of the closer tells, because others say more of a visit. Ranks within sex and group leave out what these explain. What goes with the code itself, as
# one score with another, tells nothing.
measures_alike <- function(measures, key, traits, code) {
  later <- which(key != seq_along(key))
  few <- Filter(function(trait) max(trait, 0, na.rm = TRUE) < 6, traits)
  group <- if (length(few)) do.call(paste, unname(few)) else rep("", length(key))
  if (is.numeric(code)) measures <- Filter(function(values) abs(stats::cor(rank(values), rank(code))) < 0.5, measures)
  close <- vapply(measures, function(values) {
    rank <- stats::ave(values, group, FUN = function(own) rank(own, na.last = "keep") / sum(!is.na(own)))
    mean(abs(rank[later] - rank[key[later]]) < 0.293, na.rm = TRUE)
  }, 0)
  close <- stats::quantile(close, 0.75, na.rm = TRUE, names = FALSE)
  if (isTRUE(close > 0.7)) stats::pbinom(close * length(later) - 1, length(later), 0.5, lower.tail = FALSE) else 1
}
