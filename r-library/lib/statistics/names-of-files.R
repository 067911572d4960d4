# Whose each file is, and of which session, by its name and its folders'.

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
tv_people_in_names <- function(files) {
  own <- tv_named_people(files)
  named <- !is.na(own)
  people <- unique(own[named])
  words <- lapply(telling_words(files), `[`, !named)
  whole_in <- texts_standing_whole(lapply(telling_words(files, folders = 6, zeros = TRUE), `[`, !named))
  # In "paciente 07/visita 3" the 3 is nobody, unless nothing else names people.
  surest <- lapply(telling_words(files, tv_without_numbered_visits), `[`, !named)
  function(texts) {
    meant <- tv_meant_people(texts, people)
    file <- match(match(own, people), meant$person, incomparables = NA)
    if (!all(named)) file[!named] <- texts_in(surest, words, texts, whole_in(texts))
    loose <- texts[file[!named]]
    codes <- sum(!is.na(loose) & !grepl("^[1-9][0-9]*$", loose))
    first <- match(tv_spelling(texts), tv_spelling(texts))
    list(text = first, file = first[file], alike = meant$alike, exact = meant$exact + codes >= (length(people) + sum(!named)) / 2)
  }
}

# What each file says of its session: in the manner of "ses-01", or by the word that tells the files of each person apart, such as
# "antes" in "P01_antes_T1". "person" tells whose each file is. NA where nothing does.
tv_sessions_in_names <- function(files, person) {
  session <- entity_of(files, "ses")
  if (any(!is.na(session)) || !anyDuplicated(person[!is.na(person)])) return(session)
  telling <- Filter(function(word) !anyNA(word) && !anyDuplicated(paste(person, word)), places_in(telling_words(files)))
  if (length(telling) == 0) return(session)
  telling[[which.min(vapply(telling, function(word) length(unique(word)), 0))]]
}

# The words of each file's name, then of so many of its folders'. A name that all files have, such as "con_0001.nii", tells
# nobody apart, and the 2 of "run-2" is nobody's. "without" takes more out of the names. With "zeros" numbers
# keep those in front.
telling_words <- function(files, without = identity, folders = 3, zeros = FALSE) {
  parts <- lapply(strsplit(files, "[/\\\\]+"), rev)
  lapply(seq_len(folders + 1), function(level) {
    name <- vapply(parts, function(part) part[level], "")
    name[is.na(name) | length(unique(name)) == 1 & (level > 1 | length(files) > 1)] <- ""
    name <- gsub("(?<![[:alnum:]])(ses|task|acq|run|echo|dir|rec|space|res|desc)-[[:alnum:]]+", " ", name, perl = TRUE)
    strsplit(words_of(without(name), zeros), " ")
  })
}

# The words at each place of the names, counted from the beginning and from the end.
places_in <- function(levels) {
  unlist(lapply(levels, function(words) {
    most <- seq_len(min(10, max(0, lengths(words))))
    at <- function(words) lapply(most, function(place) vapply(words, `[`, "", place))
    c(at(words), at(lapply(words, rev)))
  }), recursive = FALSE)
}

# Finds texts of letters or several words that stand whole in the names: "002_S_0295" in "ADNI_002_S_0295_MR". The function that it gives
# tells which of some texts is each name's, the longest in the nearest level; NA for none. In "01-02-01" both 01-02 and 02-01 stand: there
# it is the one at the place where most names have one.
texts_standing_whole <- function(levels) {
  runs <- list()
  function(texts) {
    codes <- tv_person_keys(texts)
    keys <- replace(codes, grepl("^[0-9]+$", texts), NA)
    # "002S0295" is written in three words, too.
    counts <- paste(union(2:5, setdiff(lengths(strsplit(words_of(texts), " ")), 0:1)))
    for (count in setdiff(counts, names(runs))) runs[[count]] <<- list(runs_of(levels, as.integer(count)))
    of_names <- do.call(rbind, unlist(unname(runs[counts]), recursive = FALSE))
    # The table may lack the marks: "ABC01001" is ABC-01-001, and 1001 is 01-001 where most names hold such a number.
    if (!any(of_names$key %in% keys)) {
      long <- replace(codes, grepl("^[0-9]{1,3}$", codes), NA)
      if (length(unique(of_names$file[of_names$unmarked %in% long])) > length(levels[[1]]) / 2) keys <- long
      if (any(of_names$unmarked %in% keys)) of_names$key <- of_names$unmarked
    }
    # Files may lack the project's letters: "01-001" is ABC-01-001, unless XYZ-01-001 is somebody, too.
    if (!any(of_names$key %in% keys)) {
      keys <- sub("^[^0-9]+", "", keys)
      keys[!grepl("-", keys, fixed = TRUE) | keys %in% keys[duplicated(keys)]] <- NA
    }
    hits <- of_names[of_names$key %in% keys[!is.na(keys)], ]
    if (NROW(hits) == 0) return(rep(NA_integer_, length(levels[[1]])))
    often <- stats::ave(hits$file, hits$level, hits$count, hits$place, FUN = length)
    hits <- hits[order(hits$level, -hits$count, -often), ]
    match(hits$key[match(seq_along(levels[[1]]), hits$file)], keys, incomparables = NA)
  }
}

# The runs of so many words in each name, by the key of a person who is called so. At the first word programs put letters in front, as in
# "mwp1ABC-01-001": of what all names begin with, any part may be theirs.
runs_of <- function(levels, count) {
  run_at <- function(from, level, without = 0) {
    words <- levels[[level]]
    file <- which(lengths(words) >= from + count - 1)
    text <- vapply(words[file], function(own) substring(paste(own[from + seq_len(count) - 1], collapse = " "), without + 1), "")
    if (length(file)) {
      unmarked <- tv_person_keys(gsub(" ", "", text, fixed = TRUE))
      data.frame(file, level, count, place = paste(from, without), key = tv_person_keys(text), unmarked)
    }
  }
  own <- lapply(seq_along(levels), function(level) {
    lapply(seq_len(max(0, lengths(levels[[level]]) - count + 1)), run_at, level)
  })
  shared <- nchar(shared_beginning(vapply(levels[[1]], `[`, "", 1)))
  do.call(rbind, c(unlist(own, recursive = FALSE), lapply(seq_len(shared), run_at, from = 1, level = 1)))
}

# Which of the texts each name holds as words; NA for none, and where it holds several. "P17" doesn't hold 17: where that tells more
# people apart, they are sought at one place of all names. The "surest" words count before all others, and what stands "whole" before
# these.
texts_in <- function(surest, levels, texts, whole) {
  if (!anyNA(whole)) return(whole)
  found <- held_by(surest, texts)
  if (all(is.na(found))) found <- held_by(levels, texts)
  # One name alone shows no places, and the 1 of everybody's "T1" is nobody.
  places <- Filter(function(words) length(unique(words)) > 1, if (length(found) > 1) places_in(c(surest, levels)))
  at_place <- lapply(c(places, lapply(places, without_beginning), lapply(places, without_tissue)), function(words) {
    people <- unique(words[!is.na(words)])
    match(match(words, people), tv_meant_people(texts, people)$person, incomparables = NA)
  })
  ways <- lapply(c(list(found), at_place), function(text) ifelse(is.na(whole), text, whole))
  ways[[which.max(vapply(ways, function(text) length(unique(text[!is.na(text)])), 0))]]
}

# The text that each name holds in the nearest of some levels.
held_by <- function(levels, texts) {
  wanted <- words_of(texts)
  longest <- max(1, lengths(strsplit(wanted, " ")))
  found <- rep(NA, length(levels[[1]]))
  for (words in levels) {
    common <- if (length(found) > 1) Reduce(intersect, words)
    # "01-01" is two words that are alike.
    words <- lapply(words, function(own) own[!own %in% common])
    for (i in which(is.na(found) & lengths(words) > 0)) found[i] <- text_in(words[[i]], wanted, longest)
  }
  replace(found, found %in% 0, NA)
}

# Words without the letters with which all begin: "001" of "smwc1LMC001".
without_beginning <- function(words) {
  some <- unique(words[!is.na(words)])
  if (length(some) < 2) return(rep(NA_character_, length(words)))
  beginning <- shared_beginning(some)
  # The 1 of "smwc1P01" and "smwc1C01" is no part of the code.
  if (any(grepl("^([0-9]|$)", substring(some, nchar(beginning) + 1)))) beginning <- sub("[0-9]+$", "", beginning)
  substring(words, nchar(beginning) + 1)
}

# Segmented scans have the tissue's number right before the name: "mwp101" is person 01.
without_tissue <- function(words) sub("^(s\\d*)?(m0?)?[rw][cp][1-6](?=\\d)", "", words, perl = TRUE)

shared_beginning <- function(words) {
  some <- unique(words[!is.na(words)])
  if (length(some) == 0) return("")
  letters <- strsplit(some, "")
  same <- vapply(seq_len(min(lengths(letters))), function(at) length(unique(vapply(letters, `[`, "", at))) == 1, NA)
  substr(some[1], 1, match(FALSE, same, length(same) + 1) - 1)
}

# The longest run of words that is one of the wanted: "A 1" holds "1" too. 0 where several are there.
text_in <- function(words, wanted, longest) {
  runs <- expand.grid(from = seq_along(words), length = seq_len(min(longest, length(words))))
  runs <- runs[runs$from + runs$length - 1 <= length(words), ]
  text <- mapply(function(from, length) paste(words[from + seq_len(length) - 1], collapse = " "), runs$from, runs$length)
  hits <- unique(wanted[match(text, wanted, nomatch = 0)])
  within <- function(part, text) grepl(paste0(" ", part, " "), paste0(" ", text, " "), fixed = TRUE)
  hits <- hits[vapply(hits, function(one) sum(within(one, hits)) == 1, NA)]
  if (length(hits) > 1) 0 else match(hits, wanted)[1]
}

# A text as words, so that "P_007" is found in "p-7-T1": without case, marks between words and zeros in front. A date is one word.
words_of <- function(text, zeros = FALSE) {
  text <- gsub("(?<!\\d)((?:19|20)\\d\\d)([-_.])(0[1-9]|1[0-2])\\2([0-3]\\d)(?!\\d)", "\\1\\3\\4", text, perl = TRUE)
  text <- gsub("(?<!\\d)([0-3]\\d)([-_./])(0[1-9]|1[0-2])\\2((?:19|20)\\d\\d)(?!\\d)", "\\4\\3\\1", text, perl = TRUE)
  words <- trimws(gsub("[^[:alnum:]]+", " ", tolower(text)))
  if (zeros) words else gsub("\\b0+(?=[0-9]+\\b)", "", words, perl = TRUE)
}
