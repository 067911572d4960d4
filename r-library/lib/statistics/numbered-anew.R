# People who are numbered anew at each centre or in each group, so that patient 1 and control 1 are two.

# People seldom change hospitals: where numbers begin with 1 at each centre, centre and number together name a person. In each group they do so
# where people of one number differ in sex, birth or age, or one group has more than another; else it may be one person's. Who has the
# same sex, birth or age everywhere, or comes once at each visit, is one person. Cohorts go by the same rule (main/cohorts/numbered-anew.ts),
# and both are tried with the cases of tests/numbered-anew.tsv.
#
# "person" is a key for each row, NA for nobody; "data" holds the other columns that may tell places, and "facts" what tv_facts() finds in all.
# Gives NULL where the numbers alone are enough, or
#
#   place the column that names people together with the numbers; else NULL
#   doubt the column where only what it is called tells of this: people may also have been to each "centro", or in each "grupo"
#   alike the column of groups where people of one number are as alike as one person, or as patients and the controls chosen for them
tv_numbered_anew <- function(person, data, facts = tv_facts(data)) {
  if (!anyDuplicated(person, incomparables = NA) || !begin_with_one(person) || tv_stand_once(person, facts$visits)) return(NULL)
  names <- names(data)
  centres <- names[tv_names_any(names, "centre")]
  groups <- setdiff(names[tv_names_site(names) | tv_names_group(names) & !tv_names_condition(names)], centres)
  alike <- NULL
  # First those with which each row, or each at one visit, is of a person of its own.
  are_whole <- vapply(c(centres, groups), function(name) tv_are_apart(at_place(person, data[[name]]), facts), NA)
  for (name in c(centres, groups)[order(!are_whole)]) {
    likeness <- likeness_across(data[[name]], person, facts)
    if (likeness == "none") next
    if (likeness == "same") {
      if (name %in% groups) alike <- c(alike, name)
      next
    }
    is_centre <- name %in% centres
    is_proven <- likeness == "others" || have_more(data[[name]], person, facts, is_centre)
    return(list(place = if (is_proven || is_centre) name, doubt = if (!is_proven) name))
  }
  # Where people of one number differ, a column of any name may tell the places, but for what differs.
  others <- names[!names %in% c(centres, groups) & !tv_names_any(names, c("sex", "birth", "age"))]
  for (name in if (length(others) && tv_are_others(facts, person)) others) {
    if (likeness_across(data[[name]], person, facts) == "others") return(list(place = name))
  }
  if (length(alike)) list(alike = alike[1])
}

# Where two centres share one count, each has half of its numbers.
begin_with_one <- function(person) {
  last <- last_number(person)
  !is.na(last) && last <= 1.5 * length(unique(person[!is.na(person)]))
}

last_number <- function(person) max(0, suppressWarnings(as.numeric(gsub("\\D", "", unique(person[!is.na(person)])))))

# Whether each has one row, or one at each visit.
tv_are_apart <- function(key, facts) !anyDuplicated(key, incomparables = NA) || tv_stand_once(key, facts$visits)

at_place <- function(person, place) ifelse(is.na(person), NA, paste(person, match(place, place)))

# Whether rows of one number in several places are of the "same" person, or of "others", or that is "unknown". "none" where no number comes
# back or not all places begin with 1, and where the places are "pré" and "pós" or don't tell these people apart.
likeness_across <- function(place, person, facts) {
  both <- at_place(person, place)
  one_each <- replace(person, duplicated(both), NA)
  if (!anyDuplicated(one_each, incomparables = NA) || !all(tapply(person, match(place, place), begin_with_one)) || tv_names_moments(unique(place))) return("none")
  if (tv_are_others(facts, one_each)) return(if (tv_are_others(facts, both)) "none" else "others")
  if (tv_are_same(facts, one_each)) "same" else "unknown"
}
# Whether one place has more people than another. Groups may lack some of one count, unless their numbers have no gaps and each person in them
# has one row, or one a visit.
have_more <- function(place, person, facts, is_centre) {
  both <- at_place(person, place)
  last <- tapply(person, match(place, place), last_number)
  count <- tapply(both, match(place, place), function(people) length(unique(people[!is.na(people)])))
  are_whole <- all(last == count) && tv_are_apart(both, facts)
  length(unique(last)) > 1 && (is_centre || are_whole)
}

# Stops where files of one person lie in folders of controls and of others, as "controles/01.nii" and "pacientes/01.nii" may. "person" tells
# whose each file is.
tv_stop_at_controls <- function(files, person) {
  folders <- files
  for (level in 1:3) {
    folders <- dirname(folders)
    is_control <- tv_called(basename(folders), CONTROLS)
    both <- intersect(person[is_control], setdiff(person[!is_control], NA))
    if (length(both) == 0) next
    same <- c(which(is_control & person %in% both[1])[1], which(!is_control & person %in% both[1])[1])
    tv_fail(
      tv_enumeration(paste0("“", basename(folders)[same], "/", sub("^.*[/\\\\]", "", substring(files[same], nchar(folders[same]) + 2)), "”")),
      " podem ser de duas pessoas, e a tabela não diz que linha é de qual. Dê a cada arquivo um nome que seja só de uma pessoa, como ",
      "sub-C01 e sub-P01, e escreva-o também na tabela."
    )
  }
}

CONTROLS <- c("controles?", "controls?", "saudaveis", "saludables", "sanos", "healthy", "hc")
