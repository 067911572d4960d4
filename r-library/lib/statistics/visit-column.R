# Which columns of a table tell its visits: those that tell each person's rows apart and are called as visits or times are, or say when something
# was. The application's cohorts find them by the same rule (main/cohorts/visit-column.ts).

# Each such column with its "labels" in the rows; whether it "is_surest", as "session_id", or at least "is_sure", as what the people's codes
# say themselves; whether it "is_called" so, or says when; and whether these visits may have been planned for everybody ("is_plan"): they are
# few. Below the name of visits these may have several rows each, and below a name that says nothing each of a few is a visit if everybody may
# have had it. "owners" is what tv_row_owners() gives.
tv_visit_columns <- function(data, owners) {
  known <- !is.na(owners$row)
  rows <- table(owners$row)
  are_visits <- tv_is_heading_of("visits", names(data))
  are_times <- tv_is_heading_of("times", names(data))
  found <- lapply(seq_along(data), function(i) {
    is_identifier <- names(data)[i] == owners$column
    cells <- if (is_identifier) owners$visit else data[[i]]
    is_surest <- !is_identifier && tv_column_key(names(data)[i]) == "session_id"
    is_sure <- is_surest || is_identifier && !all(is.na(cells))
    if (!is_sure && (is_identifier || all(rows == 1))) return(NULL)
    kinds <- unique(cells[known])
    is_few <- !anyNA(kinds) && length(kinds) %in% 2:max(rows)
    is_called <- is_sure || are_visits[i] || are_times[i] || says_when(kinds, is_few)
    if (!is_called && !is_few) return(NULL)
    labels <- trimws(tv_as_text(replace(cells, !known, NA)))
    # Longer texts are reports.
    labels <- tv_one_moment(replace(labels, which(nchar(labels) > 80), NA))
    told <- unique(data.frame(person = owners$row, labels)[known & !is.na(labels), ])
    visits <- table(factor(told$person, names(rows)))[rows > 1]
    alike <- sum(visits < rows[rows > 1])
    # Somebody may have been entered twice.
    are_apart <- mean(visits > 1) > 0.5 && (are_visits[i] || alike <= max(1, length(visits) / 10))
    if (all(is.na(labels)) || !is_sure && !are_apart) return(NULL)
    is_plan <- length(unique(labels)) <= 2 * max(rows)
    list(column = names(data)[i], labels = labels, is_surest = is_surest, is_sure = is_sure, is_called = is_called, is_plan = is_plan)
  })
  found[lengths(found) > 0]
}

# Whether these cells tell of moments; of a few, one does.
says_when <- function(cells, are_few) {
  if (!is.character(cells)) return(FALSE)
  if (are_few) any(vapply(cells, tv_names_moments, NA)) else tv_names_moments(cells[!is.na(cells)])
}

# Where nobody knows whose the rows are, only what is surely called so, or texts of which one is an entry such as "pré". NULL for none.
tv_visit_column <- function(data) {
  named <- tv_called(names(data), headings_of("visits")[1])
  found <- vapply(seq_along(data), function(i) {
    if (!named[i] && !is.character(data[[i]])) return(FALSE)
    labels <- unique(data[[i]][!is.na(data[[i]])])
    if (!length(labels) %in% 2:20 || min(tabulate(match(data[[i]], labels))) < 2) return(FALSE)
    if (named[i]) !is.null(tv_places_in_time(tv_as_text(labels))) else tv_names_moments(labels) && tv_entry %in% tv_read_moments(labels)$phase
  }, NA)
  if (any(found)) names(data)[found][1]
}

# Whether columns are called as "visits" are, and not as their number "n_visits", or as "times" since something, whose mere numbers grow.
tv_is_heading_of <- function(what, columns) {
  grepl(paste0("^(", paste(headings_of(what), collapse = "|"), ")$"), tv_column_key(columns), perl = TRUE)
}

# As patterns; the first of those for visits is of what surely is one.
headings_of <- function(what) tv_moment_words$pattern[tv_moment_words$kind == what]
