# Who each row of a table is about, where a person may have several rows and be written in several ways.

# Whom and which visit each row is about, as a column names them. Give the whole table: of a part of its rows nobody could tell that.
#
#   person a key for each row, NA for nobody: "sub-001", "SUB_1" and 1 have the same one, as tv_person_keys() gives it for any other text
#   name   the person of each row as the table first writes it, without the visit
#   visit  what each row's identifier itself says of the visit: "1" of "sub-01_ses-1", "a" of "P01a" where there is a "P01b"; else NA
#   below  the number of rows without a code that are of the person above them, as merged cells leave it
#   unsure the number of those that are people of their own, but may be that person's
#   place, doubt  the column of centres or groups that number their people anew, as tv_numbered_anew() gives it; else NULL
tv_named_rows <- function(data, column) {
  text <- tv_as_text(data[[column]])
  if (is.numeric(data[[column]]) && !anyNA(text) && !anyDuplicated(text)) {
    return(list(person = text, name = text, visit = rep(NA_character_, nrow(data)), below = 0, unsure = 0))
  }
  text <- trimws(text)
  text[!nzchar(text)] <- NA
  others <- data[setdiff(names(data), column)]
  delayedAssign("facts", tv_facts(others))
  merged <- tv_with_merged(text, others)
  parts <- tv_parted_codes(merged$text, facts)
  person <- tv_person_keys(parts$name)
  named <- list(person = person, name = parts$name[match(person, person)], visit = parts$visit, below = merged$below, unsure = merged$unsure)
  c(named, tv_numbered_anew(person, others, facts))
}

# Identifiers parted into the person's name and the visit: what BIDS says, else the end without which people come back.
tv_parted_codes <- function(text, facts) {
  whole <- list(name = text, visit = rep(NA_character_, length(text)))
  found <- unique(text[!is.na(text)])
  # "P012" has no part that may be a visit.
  if (length(found) < 2 || !any(grepl("[^\\p{L}0-9]|[0-9]\\p{L}", found, perl = TRUE))) return(whole)
  bids <- if (mean(grepl("sub-", found, ignore.case = TRUE)) >= 0.9) tv_bids_entities(found)
  if (!is.null(bids) && mean(!is.na(bids$sub)) >= 0.9) {
    name <- ifelse(is.na(bids$sub), found, paste0("sub-", bids$sub))
    return(list(name = name[match(text, found)], visit = bids$ses[match(text, found)]))
  }
  # Where visits are in the identifiers, these hardly repeat. "Ana Lima_pré" holds one, "Maria José da Silva" doesn't.
  may_hold <- any(grepl("[0-9]", found)) || tv_names_moments(sub("^.*[-_ ./]", "", found))
  if (length(found) < 0.9 * sum(!is.na(text)) || !may_hold) return(whole)
  for (parts in tv_without_visits(text)) if (are_visits(parts, facts)) return(parts)
  whole
}

# Identifiers without the visits that they may hold behind the person, in each way in which they may: the "name" that is left, and the
# "visit", NA where there is none. First comes the way that parts most of them, so that "Q6K7_antes" and "Q7GM_depois" are parted alike.
tv_without_visits <- function(text) {
  ways <- lapply(paste0("(?i)", WITH_VISIT$pattern), function(form) {
    visit <- sub(form, "\\2", text, perl = TRUE)
    list(name = sub(form, "\\1", text, perl = TRUE), visit = replace(visit, !grepl(form, text, perl = TRUE), NA))
  })
  ways[order(vapply(ways, function(parts) sum(is.na(parts$visit)), 0))]
}

WITH_VISIT <- utils::read.delim(file.path(Sys.getenv("TV_LIB_DIR"), "data", "visits-in-identifiers.tsv"), quote = "", encoding = "UTF-8")

# Several people have the same few visits, or dates. Behind numbers mere numbers from 2 on, as in "14/21", are rather years in which people
# were numbered anew, unless sex, birth or age show one person, and in "site-number" hardly anybody comes back.
are_visits <- function(parts, facts) {
  person <- tv_person_keys(parts$name)
  people <- length(unique(person))
  visits <- unique(tolower(parts$visit))
  again <- length(unique(person[duplicated(person)]))
  dated <- all(grepl("^d[0-9]{4}$|(19|20)[0-9]{2}", visits))
  if (length(visits) < 2 || again < max(3, people / 10) || !dated && length(visits) > people / 2) return(FALSE)
  are_numbers <- !anyNA(visits) && all(grepl("^[0-9]{1,4}$", visits)) && any(grepl("[0-9]", parts$name))
  if (are_numbers && min(as.numeric(visits)) > 1 && !tv_are_same(facts, person)) return(FALSE)
  !tv_are_others(facts, person, by_group = TRUE)
}

# A key for the person of each row, NA where nobody is named: "sub-001", "SUB_1" and "1" have the same one, "1-12" and "11-2" don't.
tv_person_keys <- function(identifiers) {
  found <- unique(identifiers)
  text <- trimws(tv_as_text(found))
  if (all(grepl("^[1-9][0-9]*$", text))) return(text[match(identifiers, found)])
  key <- gsub("[^\\p{L}\\p{N}]+", "-", tv_without_accents(text), perl = TRUE)
  key <- sub("^sub(-|(?=[0-9]))(?=.)", "", key, perl = TRUE)
  key <- gsub("(?<![0-9])(0+(?=[0-9])|-)|-(?![0-9])", "", key, perl = TRUE)
  ifelse(is.na(text) | !nzchar(text), NA, ifelse(nzchar(key), key, text))[match(identifiers, found)]
}

# Identifiers as texts, each person's as it is first written.
tv_one_spelling <- function(identifiers) {
  key <- tv_person_keys(identifiers)
  tv_as_text(identifiers)[match(key, key)]
}

# A table of people as a card needs it before it leaves out any row: where only each person's first row holds the code, as merged
# cells leave it, the rows below get it too, and the result says so.
tv_with_people <- function(data, column = tv_person_column(data)) {
  attr(data, "person") <- list(column)
  if (is.null(column) || !anyNA(data[[column]])) return(data)
  named <- tv_named_rows(data, column)
  if (named$unsure > 0) {
    tv_warn_first(
      named$unsure, " linhas sem código em “", column, "” contaram cada uma como uma pessoa própria. Se forem da pessoa da linha acima, ",
      "repita o código dela em cada linha e execute de novo."
    )
  }
  if (named$below == 0) return(data)
  tv_warn_first(
    named$below, " linhas sem código em “", column, "” contaram como da pessoa da linha acima, como células mescladas as deixam."
  )
  above <- match(named$person, named$person)
  below <- is.na(data[[column]]) & !is.na(above)
  # Sex, birth and group were merged, too, where these rows leave them empty.
  merged <- Filter(function(name) all(is.na(data[[name]][below])), c(column, names(tv_traits(data))))
  data[below, merged] <- data[above[below], merged]
  data
}

# A number for the person of each row. Rows that name nobody, and all without such a column, are each a person's own.
tv_people <- function(data, column = tv_person_column(data), named = tv_named_rows(data, column)) {
  if (is.null(column)) return(seq_len(nrow(data)))
  key <- if (is.null(named$place)) named$person else paste(named$person, tv_labels(data[[named$place]]))
  key <- ifelse(is.na(named$person), paste("\r", seq_along(key)), key)
  match(key, unique(key))
}

# The person of each row as a text, each as first written; NA for nobody.
tv_people_names <- function(data, column) {
  named <- tv_named_rows(data, column)
  if (is.null(named$place)) return(named$name)
  paste0(named$name, " (", tv_labels(data[[named$place]]), ")")
}

# The numeric columns that may be measures, where nobody chose any: all but "besides" and what numbers or names people, rows and sites.
tv_measures <- function(data, besides = NULL) {
  names <- setdiff(tv_numeric_cols(data), besides)
  codes <- vapply(data[names], tv_counts_rows, NA) | tv_names_site(names) | names %in% tv_person_column(data) |
    tv_called_as_people(data[names]) > 0 | tv_names_any(names, "row")
  if (any(codes)) tv_log("Não entraram por parecerem códigos: ", tv_listed(paste0("“", names[codes], "”")), ".")
  names[!codes]
}

# Values as people read them: R would write the participant 100000 as 1e+05.
tv_as_text <- function(values) {
  if (!is.numeric(values)) return(as.character(values))
  some <- unique(values[!is.na(values)])
  whole <- all(some == trunc(some) & abs(some) < 1e15)
  text <- if (whole) sprintf("%.0f", some) else format(some, digits = 15, scientific = FALSE, trim = TRUE, drop0trailing = TRUE)
  text[match(values, some)]
}
