# Which column of a table names its people: the one that is called so and in which somebody comes back, else the one that is called so and tells
# all rows apart. Headings that may also call a measure or a kind count where their codes come back as people do; below any other heading such codes
# name nobody, and a line asks. Two people may share a name or initials, which come last: beside a code of each row only where most come back, or
# surely are one person's. Never one whose rows differ in sex, birth or age.

# The column's name, or NULL. A table that tv_with_people() gave keeps its answer, also where rows were left out.
tv_person_column <- function(data) {
  known <- attr(data, "person")
  if (!is.null(known) && all(known[[1]] %in% names(data))) return(known[[1]])
  called <- tv_called_as_people(data)
  delayedAssign("facts", tv_facts(data))
  may_return <- tv_names_any(words_in(names(data)), "perhaps")
  is_name <- tv_names_any(names(data), "name")
  own <- NULL
  for (i in intersect(order(-called), which(called > 1 & !is_name))) {
    person <- tv_people(data, names(data)[i])
    if (anyDuplicated(person)) {
      if (!tv_are_others(tv_facts_beside(facts, names(data)[i]), person)) return(names(data)[i])
    } else {
      # Where rows are merely numbered, another column may still tell that they are of few people.
      if (called[i] == 3 && !tv_counts_rows(data[[i]])) return(names(data)[i])
      own <- c(own, names(data)[i])
    }
  }
  for (i in intersect(order(is_name), which(called == 1 | may_return))) {
    person <- tv_people(data, names(data)[i])
    others <- tv_facts_beside(facts, names(data)[i])
    # Codes that stand once may be of several rows: in merged cells, or with the visit in them, as in "scan_id".
    several <- !anyDuplicated(data[[i]], incomparables = NA) && anyDuplicated(person)
    # People who are numbered anew in each group come back only as numbers.
    back <- several || come_back(data[[i]], others, may_return[i]) || come_back(data[[i]], others, may_return[i], person)
    if (back && !tv_are_others(others, person, by_group = TRUE)) return(names(data)[i])
  }
  has_code <- length(own) || any(vapply(data[(called == 1 | may_return) & !is_name], function(codes) !anyNA(codes) && !anyDuplicated(codes), NA))
  for (i in which(called > 1 & is_name)) {
    person <- tv_people(data, names(data)[i])
    others <- tv_facts_beside(facts, names(data)[i])
    back <- !has_code || mean(tabulate(person) > 1) > 0.5 || tv_are_same(others, person)
    if (back && !tv_are_others(others, person)) return(names(data)[i])
  }
  own[1]
}

# The column of any other name whose codes may be people's; NULL for none.
tv_perhaps_people <- function(data) {
  columns <- names(data)
  facts <- tv_facts(data)
  tell_of_people <- tv_names_site(columns) | tv_names_group(columns) | !is.na(tv_demographic(columns)) | columns %in% unlist(lapply(facts, names))
  may_name <- columns[!tell_of_people & !tv_names_any(columns, "shared")]
  # In a table that follows its days the rows of plates and blocks do so, too.
  facts$moments <- Filter(function(days) length(unique(days)) <= length(days) / 2 || is.unsorted(days, na.rm = TRUE), facts$moments)
  # People's codes stand in front of hundreds of measures.
  for (name in utils::head(may_name, 100)) {
    codes <- data[[name]]
    if (is.character(codes)) codes <- tv_parted_codes(codes, facts)$name
    if (come_back(codes, facts) && !tv_are_others(facts, codes)) return(name)
  }
}

# Whether codes come back as people do: most have several rows, which have one sex, birth and age, or stand once at each visit or condition.
# Where the column "is_called" so they may also have as many rows each, as in experiments. "person" tells whose the codes are.
come_back <- function(codes, facts, is_called = FALSE, person = codes) {
  known <- !is.na(codes)
  found <- unique(codes[known])
  if (length(found) < 5 || is.numeric(found) && any(found != trunc(found))) return(FALSE)
  # Nobody has the number 0, as doses do.
  are_numbered <- if (is.numeric(found)) all(found > 0) else all(grepl("[0-9]", found))
  person[!known] <- NA
  rows <- tabulate(match(person, unique(person[known])))
  if (mean(rows > 1) <= 0.5) return(FALSE)
  are_once <- tv_stand_once(person, facts$moments)
  # Other words are kinds, unless both moments and sex, birth or age tell of people.
  if (!is_called && !are_numbered) return(are_once && is.character(found) && tv_are_same(facts, person))
  # By chance far more differ in how many rows they have.
  are_even <- is_called && are_numbered && stats::pchisq(sum((rows - mean(rows))^2) / mean(rows), length(rows) - 1) < 0.001
  are_even || are_once || tv_are_same(facts, person)
}

# How surely each column speaks of people: 3 like "paciente" or where the values are such as "sub-01", 2 like the codes of many registers
# in data/person-columns.txt or "animal_id", 1 where it is an identifier of anything.
tv_called_as_people <- function(data) {
  words <- words_in(names(data))
  are_subjects <- function(values) is.character(values) && isTRUE(mean(grepl("^sub-[a-z0-9]+(_|$)", setdiff(values, NA), TRUE)) >= 0.9)
  called <- ifelse((grepl("(^|_)id(_|$)", tv_column_key(words)) | grepl("^[A-Z]+ID$", names(data))) & !tv_names_any(words, "shared"), 1, 0)
  called[tv_names_people(names(data)) | called == 1 & tv_names_any(words, "perhaps")] <- 2
  called[tv_names_any(words, "person")] <- 3
  # A "hospital number" or "study ID" is a patient's where it comes back as people do.
  may_be_shared <- tv_names_site(names(data)) | tv_column_key(names(data)) %in% c("study_id", "study_number")
  called[may_be_shared] <- as.numeric(called == 2 & tv_names_people(names(data)))[may_be_shared]
  called[vapply(data, are_subjects, NA)] <- 3
  # Of two values a column called "paciente" tells who is one.
  for (i in which(called > 0)) if (nrow(data) > 4 && length(setdiff(data[[i]], NA)) <= 2) called[i] <- 0
  called
}

# "PatientID" as "Patient_ID".
words_in <- function(names) gsub("(\\p{Ll})(\\p{Lu})", "\\1_\\2", names, perl = TRUE)

# Whether columns are called as those that name people are in many sources, also as in "Nº do participante" and "patient number".
tv_names_people <- function(names) {
  number <- "(n|no|nr|num|numero|number|id|cod|codigo|code)"
  key <- tv_column_key(names)
  bare <- gsub(paste0("^", number, "_((d[aeo]|del|of)_)?|_", number, "$"), "", key, perl = TRUE)
  known <- tv_read_lines(file.path(Sys.getenv("TV_LIB_DIR"), "data", "person-columns.txt"))
  key %in% known | bare %in% known
}
