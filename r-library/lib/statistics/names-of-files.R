# Whose each file is, and of which session, by its name and its folders'.
#
# An identifier is a file's when it stands whole in the file's name or a folder's, whichever tells most people apart: P01 in "P01_1.nii",
# 002_S_0295 in "ADNI_002_S_0295_MR.nii", and S08 in "S08/s8wT1.nii". Of several the longest counts. Only where no code stands whole do
# mere numbers count, those at the one place of all names that tells most people apart.

# Where the name or else the nearest folder's says it in the manner of "sub-01". NA: none does.
tv_named_people <- function(files) {
  person <- entity_of(files, "sub")
  ifelse(is.na(person), NA, paste0("sub-", person))
}

entity_of <- function(files, entity) {
  found <- rep(NA_character_, length(files))
  for (level in 1:6) {
    found <- ifelse(is.na(found), tv_bids_entities(files)[[entity]], found)
    files <- dirname(files)
  }
  found
}

# Which of some people each file belongs to; NA where the names tell of none.
tv_whose <- function(files, people) {
  people <- unique(people[!is.na(people)])
  people[tv_people_in_names(files)(people)$file]
}

# Finds whom identifiers mean among the people of some files. The function that it gives takes identifiers and gives
#
#   text  for each of them the first that is written alike
#   file  for each file the number of the identifier that names its person, NA for none
#   exact whether most are written as the files have them, and aren't mere numbers
#   alike those of which several may mean one person, by that person
#   sure  whether "sub-" names all people, so that each is one
tv_people_in_names <- function(files) {
  own <- tv_named_people(files)
  people <- unique(own[!is.na(own)])
  loose <- which(is.na(own))
  names <- lapply(texts_of(files), `[`, loose)
  codes <- codes_in(names)
  numbers <- numbers_in(names)
  function(texts) {
    meant <- tv_meant_people(texts, people)
    file <- match(match(own, people), meant$person, incomparables = NA)
    if (length(loose)) {
      found <- whose_code(texts, codes)
      # Beside codes that stand whole, "P30_1" isn't person 1.
      others <- if (all(is.na(found))) seq_along(texts) else which(grepl("^[0-9]+$", texts))
      file[loose] <- ifelse(is.na(found), others[whose_number(texts[others], numbers, length(loose))], found)
    }
    written <- sum(grepl("[^0-9]|^0", texts[file[loose][!is.na(file[loose])]]))
    first <- match(tv_spelling(texts), tv_spelling(texts))
    is_exact <- meant$exact + written >= (length(people) + length(loose)) / 2
    list(text = first, file = first[file], alike = meant$alike, exact = is_exact, sure = length(loose) == 0)
  }
}

# What each file says of its session: in the manner of "ses-01", or by the word that tells the files of each person apart, such as
# "antes" in "P01_antes_T1", or else the day. "person" tells whose each file is. NA where nothing does.
tv_sessions_in_names <- function(files, person) {
  session <- entity_of(files, "ses")
  if (any(!is.na(session)) || !anyDuplicated(person[!is.na(person)])) return(session)
  words <- lapply(utils::head(texts_of(files), 4), function(texts) {
    # "01pre" and "01V2" hold a visit, but "01A" is a twin. A scanner's "20210304101530" is a day and an hour.
    apart <- gsub("(?<=[0-9])(?=\\p{L}[\\p{L}0-9])|(?<=\\b(19|20)\\d{6})(?=(\\d\\d){2,3}\\b)", " ", texts, perl = TRUE)
    strsplit(gsub("\\b0+(?=[0-9]+\\b)", "", apart, perl = TRUE), " ")
  })
  telling <- Filter(function(word) !anyNA(word) && !anyDuplicated(paste(person, word)), unlist(places_in(words), FALSE))
  if (length(telling) == 0) return(session)
  kinds <- vapply(telling, function(word) length(unique(word)), 0)
  # Visits are few, since everybody has the same ones, and numbers of visits begin with 0 or 1. Beside a day, all else is an hour, or the number
  # of a series or an image, such as 17, S17 and IM0017.
  is_day <- vapply(telling, function(word) !anyNA(tv_dates(word)), NA)
  begins <- vapply(telling, function(word) min(suppressWarnings(as.numeric(sub("^(ser?|im?)(?=[0-9])", "", word, perl = TRUE)))), 0)
  may_tell <- is_day | !any(is_day) | is.na(begins) | begins <= 1
  telling[may_tell][[which.min(kinds[may_tell])]]
}

# Each file's name, then those of its folders, in small letters and with blanks for marks. What all files share, such as "con_0001.nii",
# tells nobody apart, the 2 of "run-2" is nobody's, and a date is one word.
texts_of <- function(files) {
  parts <- lapply(strsplit(files, "[/\\\\]+"), rev)
  lapply(1:7, function(level) {
    name <- vapply(parts, function(part) part[level], "")
    name[is.na(name) | length(unique(name)) == 1 & (level > 1 | length(files) > 1)] <- ""
    name <- gsub("(?<![[:alnum:]])(ses|task|acq|run|echo|dir|rec|space|res|desc)-[[:alnum:]]+", " ", name, perl = TRUE)
    name <- gsub("(?<!\\d)((?:19|20)\\d\\d)([-_.])(0[1-9]|1[0-2])\\2([0-3]\\d)(?!\\d)", "\\1\\3\\4", name, perl = TRUE)
    name <- gsub("(?<!\\d)([0-3]\\d)([-_./])(0[1-9]|1[0-2])\\2((?:19|20)\\d\\d)(?!\\d)", "\\4\\3\\1", name, perl = TRUE)
    name <- trimws(gsub("[^\\p{L}\\p{N}]+", " ", tv_without_accents(name), perl = TRUE))
    # The names of segmented scans begin with what was done to them and the tissue's number: "mwp101" is person 01.
    if (length(name) > 1 && all(grepl(TISSUE, name, perl = TRUE))) sub(TISSUE, "", name, perl = TRUE) else name
  })
}

TISSUE <- "^(s\\d*)?(m0?)?[rw]+[cp][1-6](?=\\w)"

# Words end at marks and where letters follow a number: "P01T1" are two.
words_of <- function(texts) strsplit(gsub("(?<=[0-9])(?=\\p{L})", " ", texts, perl = TRUE), " ")

# All that may be a code: up to six words that follow each other, with a row for each name and a column for each place where they may stand. Of
# "HC/01_T1.nii" these are hc, 1, t-1, 1-t-1 and hc-1. P01 stands in "wP01.nii", too, as programs put letters in front of all names.
codes_in <- function(names) {
  in_front <- if (length(names[[1]]) > 1) nchar(shared_beginning(sub(" .*", "", names[[1]]))) else 0
  with_folders <- trimws(gsub(" +", " ", do.call(paste, rev(names))))
  without_letters <- lapply(seq_len(in_front), function(letters) substring(names[[1]], letters + 1))
  found <- lapply(c(names, list(with_folders), without_letters), function(texts) {
    words <- words_of(texts)
    runs <- expand.grid(first = seq_len(max(0, lengths(words))), count = 1:6)
    # Behind a name's last word stands "NA", which no code holds, since these are in small letters.
    Map(function(first, count) keys_of(lapply(words, `[`, first + seq_len(count) - 1)), runs$first, runs$count)
  })
  matrix(as.character(unlist(found)), length(names[[1]]))
}

shared_beginning <- function(words) {
  letters <- strsplit(unique(words), "")
  same <- vapply(seq_len(min(lengths(letters))), function(at) length(unique(vapply(letters, `[`, "", at))) == 1, NA)
  substr(words[1], 1, match(FALSE, same, length(same) + 1) - 1)
}

# "S-001" and "s1" are written alike: s-1.
keys_of <- function(words) {
  text <- gsub("(?<=\\p{L})(?=[0-9])", "-", vapply(words, paste, "", collapse = "-"), perl = TRUE)
  gsub("(?<![0-9])0+(?=[0-9])", "", text, perl = TRUE)
}

# Which of some texts is the code that stands in each name; NA for none. Of several it is the one at the place that tells most people apart,
# then the one of most parts. Two people in one name are nobody, and mere numbers are no codes.
whose_code <- function(texts, codes) {
  keys <- keys_of(words_of(tv_bare_words(texts)))
  parts <- lengths(strsplit(keys, "-"))
  # The names may lack the marks between letters: "ID-KF7K2M9Q" is IDKF7K2M9Q.
  keys <- ifelse(keys %in% codes, keys, gsub("(?<=\\p{L})-(?=\\p{L})", "", keys, perl = TRUE))
  text <- matrix(match(codes, replace(keys, grepl("^[0-9]*$", keys), NA)), nrow(codes))
  text <- text[, colSums(!is.na(text)) > 0, drop = FALSE]
  people <- apply(text, 2, function(own) length(unique(own[!is.na(own)])))
  # Everybody's "mprage_p2" is nobody's, unless all are of one person.
  if (any(people > 1)) text[, people == 1 & colSums(is.na(text)) == 0] <- NA
  apply(text, 1, function(own) {
    # No code has a hundred parts.
    rank <- 100 * people + parts[own]
    best <- unique(own[which(rank == max(0, rank, na.rm = TRUE))])
    if (length(best) == 1) best else NA_integer_
  })
}

# The places where a person's number may stand, each with its word of every name: the 07 of "ana_07" and the 08 of "bia_maria_08" are both the last
# word. They come in groups: the words but for visits such as "V2", from the beginning and from the end; then all of them.
numbers_in <- function(names) {
  words <- lapply(names, words_of)
  without_visits <- lapply(names, function(texts) words_of(trimws(gsub(" +", " ", tv_without_numbered_visits(texts)))))
  pairs <- lapply(words, lapply, function(own) paste(own[-length(own)], own[-1]))
  list(single = c(places_in(without_visits), places_in(words)), pairs = places_in(pairs))
}

# The words at each place, counted from the beginning of each name, and then from its end.
places_in <- function(levels) {
  at_each <- function(words) lapply(seq_len(min(10, max(0, lengths(words)))), function(place) vapply(words, `[`, "", place))
  first <- unique(unlist(lapply(levels, at_each), recursive = FALSE))
  last <- unlist(lapply(levels, function(words) at_each(lapply(words, rev))), recursive = FALSE)
  list(first, setdiff(last, first))
}

# Which of some texts is the number of each name's person; NA for none. It stands at the one place that tells most people apart; where several
# of one group tell as many, only what all of them say counts. Of such groups the one counts that tells most files.
whose_number <- function(texts, numbers, count) {
  # First single words, then pairs: the table may lack the mark between two numbers, as 1001 does for "01-001".
  for (groups in numbers) {
    found <- lapply(groups, lapply, whose_word, texts)
    people <- lapply(found, vapply, function(text) length(unique(text[!is.na(text)])), 0)
    most <- max(0, unlist(people))
    if (most == 0) next
    told <- Map(function(places, people) {
      Reduce(function(one, other) replace(one, which(one != other), NA), places[people == most])
    }, found, people)
    return(told[[which.max(vapply(told, function(text) sum(!is.na(text)), 0))]])
  }
  rep(NA_integer_, count)
}

# Which of some texts means the person whom each of these words may name. Everybody's "T1" is nobody.
whose_word <- function(words, texts) {
  people <- unique(words[!is.na(words)])
  if (length(people) == 1 && length(words) > 1) return(rep(NA_integer_, length(words)))
  match(match(words, people), tv_meant_people(texts, people)$person, incomparables = NA)
}
