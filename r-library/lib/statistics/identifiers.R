# Whom a table's identifiers mean, among people who are known by other names, such as those of their folders. The application's
# cohorts judge alike (main/cohorts/identifiers.ts).

# An identifier fits with or without letters and zeros in front: "LMC 017", "P17" and "17" are sub-017, but C04 isn't sub-P04. Who has
# the same letters comes before who fits without them. One that fits two people means neither, and of several that may mean one person
# none counts. Gives
#
#   person the number of each text's person, NA for nobody
#   alike  for each person whom several may mean, what these are
#   exact  the number of people who are written as they are known, and not as a mere number, which may be anything
tv_meant_people <- function(texts, people) {
  known <- tv_spelling(people)
  spelling <- spelled_among(known, tv_spelling(texts))
  forms <- forms_of(texts)
  forms_known <- forms_of(people)
  whole <- spelled_among(forms_known[[1]], forms[[1]])
  times <- tabulate(match(forms_known[[1]], whole), length(texts))[match(whole, whole)]
  has_same_letters <- times > 0
  person <- match(spelling, known)
  # Where numbers lost their zeros, 7 may be sub-07 as well as sub-7.
  if (!any(grepl("^0[0-9]", texts))) person[times > 1 & grepl("^[0-9]+$", texts)] <- NA
  exact <- length(unique(person[!is.na(person) & !grepl("^[1-9][0-9]*$", texts)]))
  fitting <- merge_forms(forms, forms_known)
  only <- fitting[!fitting$text %in% fitting$text[duplicated(fitting$text)], ]
  fits <- ifelse(has_same_letters, ifelse(times == 1, match(whole, forms_known[[1]]), NA), only$person[match(seq_along(texts), only$text)])
  person <- ifelse(is.na(person), fits, person)
  person[!has_same_letters & person %in% person[has_same_letters]] <- NA
  claims <- tapply(spelling, person, function(some) length(unique(some)))
  doubtful <- person %in% names(claims)[claims > 1]
  alike <- split(texts[doubtful], people[person[doubtful]])
  list(person = replace(person, doubtful, NA), alike = lapply(alike, unique), exact = exact)
}

# "SubP4" is sub-P4.
spelled_among <- function(people, spelling) {
  bare <- sub("^sub", "", spelling)
  ifelse(!spelling %in% people & bare %in% people, bare, spelling)
}

# "sub-P_017" and "p017" are written alike.
tv_spelling <- function(texts) gsub(" ", "", tv_bare_words(texts), fixed = TRUE)

# "sub-P_017" is "p 017".
tv_bare_words <- function(texts) {
  texts <- sub("^\\s*sub([-_ ]|(?=[0-9]))", "", tv_without_accents(texts), perl = TRUE)
  trimws(gsub("[^\\p{L}\\p{N}]+", " ", texts, perl = TRUE))
}

# What is left of each text without the letters in front, word by word, and without zeros: "LMC-P017" is lmcp17, p17 and 17. A list of
# a vector for each step.
forms_of <- function(texts) {
  rest <- gsub("(?<![^ ])(\\p{L}+)(?=[0-9])", "\\1 ", tv_bare_words(texts), perl = TRUE)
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
    found <- split(seq_along(person), person)[text]
    cbind(text = rep(seq_along(text), lengths(found)), person = unlist(found, use.names = FALSE))
  }
  pairs <- c(lapply(people, pair, text = texts[[1]]), lapply(texts, pair, person = people[[1]]))
  as.data.frame(unique(do.call(rbind, pairs)))
}
