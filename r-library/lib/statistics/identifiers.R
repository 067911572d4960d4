# Whom a table's identifiers mean, among people who are known by other names, such as those of their folders. The application's
# cohorts judge alike (main/cohorts/identifiers.ts).

# An identifier fits with or without letters and zeros in front: "LMC 017", "P17" and "17" are sub-017, but C04 isn't sub-P04. One
# that fits two people means neither, and of several that may mean one person none counts. Gives
#
#   person the number of each text's person, NA for nobody
#   alike  for each person whom several may mean, what these are
#   exact  the number of people who are written as they are known, and not as a mere number, which may be anything
tv_meant_people <- function(texts, people) {
  spelling <- tv_spelling(texts)
  person <- match(spelling, tv_spelling(people))
  exact <- length(unique(person[!is.na(person) & !grepl("^[1-9][0-9]*$", texts)]))
  fitting <- merge_forms(forms_of(texts), forms_of(people))
  only <- fitting[!fitting$text %in% fitting$text[duplicated(fitting$text)], ]
  person <- ifelse(is.na(person), only$person[match(seq_along(texts), only$text)], person)
  claims <- tapply(spelling, person, function(some) length(unique(some)))
  doubtful <- person %in% names(claims)[claims > 1]
  alike <- split(texts[doubtful], people[person[doubtful]])
  list(person = replace(person, doubtful, NA), alike = lapply(alike, unique), exact = exact)
}

# "sub-P_017" and "p017" are written alike.
tv_spelling <- function(texts) gsub(" ", "", words_of(texts), fixed = TRUE)

words_of <- function(texts) {
  texts <- sub("^\\s*sub([-_ ]|(?=[0-9]))", "", tv_without_accents(texts), perl = TRUE)
  trimws(gsub("[^\\p{L}\\p{N}]+", " ", texts, perl = TRUE))
}

# What is left of each text without the letters in front, word by word, and without zeros: "LMC-P017" is lmcp17, p17 and 17. A list of
# a vector for each step.
forms_of <- function(texts) {
  rest <- gsub("(?<![^ ])(\\p{L}+)(?=[0-9])", "\\1 ", words_of(texts), perl = TRUE)
  rest <- sub("^([\\p{L} ]*)0+(?=[0-9])", "\\1", rest, perl = TRUE)
  forms <- list()
  repeat {
    forms[[length(forms) + 1]] <- gsub(" ", "", rest, fixed = TRUE)
    shorter <- sub("^\\p{L}+ (?=.*[0-9])", "", rest, perl = TRUE)
    if (identical(shorter, rest)) return(forms)
    rest <- shorter
  }
}

# The pairs of a text and a person of which one is a form of the other.
merge_forms <- function(texts, people) {
  pair <- function(text, person) {
    merge(data.frame(text = seq_along(text), key = text), data.frame(person = seq_along(person), key = person))
  }
  pairs <- c(lapply(people, pair, text = texts[[1]]), lapply(texts, pair, person = people[[1]]))
  pairs <- do.call(rbind, pairs)
  unique(pairs[nzchar(pairs$key), c("text", "person")])
}
