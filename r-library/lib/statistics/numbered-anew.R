# People who are numbered anew at each centre or in each group, so that patient 1 and control 1 are two.

# People seldom change hospitals: where numbers begin with 1 at each centre, centre and number together name a person. In each group they do
# so where people of one number differ in sex, birth or age, or one group has more than another; else it may be one person's. Who has the
# same sex, birth and age everywhere, or comes once at each visit, is one person.
#
# "person" is a key for each row, NA for nobody, and "data" holds the other columns. Gives NULL where the numbers alone are enough, or
#
#   place the column that names people together with the numbers; else NULL
#   doubt the column where only what it is called tells of this: people may also have been to each "centro", or in each "grupo"
tv_numbered_anew <- function(person, data) {
  data <- data[!is.na(person), , drop = FALSE]
  person <- person[!is.na(person)]
  number <- suppressWarnings(as.numeric(gsub("\\D", "", person)))
  begin_with_one <- function(last, people) !anyNA(last) && all(last <= 1.5 * people)
  if (!anyDuplicated(person) || !begin_with_one(max(number), length(unique(person)))) return(NULL)
  is_centre <- tv_names_any(names(data), "centre")
  is_group <- !is_centre & (tv_names_site(names(data)) | tv_names_group(names(data)) & !tv_names_condition(names(data)))
  # Where people of one number differ, a column of any name may tell the places, but for what differs.
  is_other <- !is_centre & !is_group & !tv_demographic(names(data)) %in% c("idade", "sexo", "nascimento")
  delayedAssign("differ_somewhere", tv_are_others(data, person))
  if (tv_stand_once(person, data[tv_is_heading_of("visits", names(data))])) return(NULL)
  for (i in c(which(is_centre), which(is_group), which(is_other))) {
    if (is_other[i] && !differ_somewhere) return(NULL)
    place <- match(data[[i]], unique(data[[i]]))
    both <- match(person, person) + place / (max(place) + 1)
    first <- !duplicated(both)
    last <- tapply(number, place, max)
    people <- tabulate(place[first])
    # Where two centres share one count, each has half of its numbers.
    if (!begin_with_one(last, people) || !anyDuplicated(person[first]) || tv_names_moments(unique(data[[i]]))) next
    one_each <- data[first, , drop = FALSE]
    differ <- tv_are_others(one_each, person[first])
    if (differ && tv_are_others(data, both) || !differ && (is_other[i] || tv_are_same(one_each, person[first]))) next
    is_proven <- differ || length(unique(last)) > 1 && (is_centre[i] || all(first) && all(last == people))
    return(list(place = if (is_proven || is_centre[i]) names(data)[i], doubt = if (!is_proven) names(data)[i]))
  }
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
