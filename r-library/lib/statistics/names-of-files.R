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
  loose <- is.na(own)
  people <- unique(own[!loose])
  levels <- lapply(texts_of(files), `[`, loose)
  # "HC 1" stands in "HC/01.nii", too.
  whole <- whole_in(c(levels, list(trimws(gsub(" +", " ", do.call(paste, rev(levels)))))))
  numbers <- numbers_in(levels)
  function(texts) {
    meant <- tv_meant_people(texts, people)
    file <- match(match(own, people), meant$person, incomparables = NA)
    if (any(loose)) {
      found <- whole(texts)
      # Beside codes that stand whole, "P30_1" isn't person 1.
      others <- if (all(is.na(found))) seq_along(texts) else which(grepl("^[0-9]+$", texts))
      file[loose] <- ifelse(is.na(found), others[numbers(texts[others])], found)
    }
    codes <- sum(grepl("[^0-9]|^0", texts[file[loose & !is.na(file)]]))
    first <- match(tv_spelling(texts), tv_spelling(texts))
    is_exact <- meant$exact + codes >= (length(people) + sum(loose)) / 2
    list(text = first, file = first[file], alike = meant$alike, exact = is_exact, sure = !any(loose))
  }
}

# What each file says of its session: in the manner of "ses-01", or by the word that tells the files of each person apart, such as
# "antes" in "P01_antes_T1". "person" tells whose each file is. NA where nothing does.
tv_sessions_in_names <- function(files, person) {
  session <- entity_of(files, "ses")
  if (any(!is.na(session)) || !anyDuplicated(person[!is.na(person)])) return(session)
  words <- lapply(utils::head(texts_of(files), 4), function(texts) strsplit(gsub("\\b0+(?=[0-9]+\\b)", "", texts, perl = TRUE), " "))
  telling <- Filter(function(word) !anyNA(word) && !anyDuplicated(paste(person, word)), unlist(places_in(words), FALSE))
  if (length(telling) == 0) return(session)
  telling[[which.min(vapply(telling, function(word) length(unique(word)), 0))]]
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

# The words at each place of the names, counted from the beginning, and then those counted from the end.
places_in <- function(levels) {
  at <- function(words) lapply(seq_len(min(10, max(0, lengths(words)))), function(place) vapply(words, `[`, "", place))
  first <- unique(unlist(lapply(levels, at), recursive = FALSE))
  list(first, setdiff(unlist(lapply(levels, function(words) at(lapply(words, rev))), recursive = FALSE), first))
}

# Finds codes of letters or several words that stand whole in the names. The function that it gives tells which of some texts is each
# name's; NA for none. Programs may have put letters in front of all names: "wP01.nii" is P01's where nobody else tells them apart.
whole_in <- function(levels) {
  names <- levels[[1]]
  in_front <- if (length(names) > 1) nchar(shared_beginning(sub(" .*", "", names))) else 0
  runs <- list()
  runs_without <- function(letters, count) {
    key <- paste(letters, count)
    if (is.null(runs[[key]])) runs[[key]] <<- runs_of(if (letters) list(substring(names, letters + 1)) else levels, count)
    runs[[key]]
  }
  function(texts) {
    keys <- keys_of(words_of(marks_as_blanks(texts)))
    keys[!grepl("[^0-9]", keys)] <- NA
    longest <- min(6, max(0, lengths(strsplit(keys[!is.na(keys)], "-"))))
    hits <- NULL
    for (letters in if (longest) 0:in_front) {
      found <- do.call(rbind, lapply(seq_len(longest), runs_without, letters = letters))
      found <- found[found$key %in% keys, ]
      if (length(unique(found$key)) > length(unique(hits$key))) hits <- found
      # The 8 of "s8wS01" is everybody's.
      if (length(unique(hits$key)) > 1) break
    }
    if (is.null(hits)) return(rep(NA_integer_, length(names)))
    # In "01-02-01" both 01-02 and 02-01 stand, but "P02_P03" is nobody's.
    people_at <- function(...) stats::ave(match(hits$key, keys), ..., FUN = function(key) length(unique(key)))
    telling <- people_at(hits$level, hits$place, hits$count)
    rank <- order(hits$file, -people_at(hits$level), hits$level, -nchar(hits$key), -telling)
    hits <- cbind(hits, telling)[rank, ]
    first <- hits[match(hits$file, hits$file), ]
    is_rival <- hits$level == first$level & nchar(hits$key) == nchar(first$key) & hits$telling == first$telling & hits$key != first$key
    hits <- hits[!hits$file %in% hits$file[is_rival], ]
    match(hits$key[match(seq_along(names), hits$file)], keys, incomparables = NA)
  }
}

marks_as_blanks <- function(texts) {
  trimws(gsub("[^\\p{L}\\p{N}]+", " ", sub("^\\s*sub([-_ ]|(?=[0-9]))", "", tv_without_accents(texts), perl = TRUE), perl = TRUE))
}

shared_beginning <- function(words) {
  letters <- strsplit(unique(words), "")
  same <- vapply(seq_len(min(lengths(letters))), function(at) length(unique(vapply(letters, `[`, "", at))) == 1, NA)
  substr(words[1], 1, match(FALSE, same, length(same) + 1) - 1)
}

runs_of <- function(levels, count) {
  found <- lapply(seq_along(levels), function(level) {
    words <- words_of(levels[[level]])
    lapply(seq_len(max(0, lengths(words) - count + 1)), function(place) {
      file <- which(lengths(words) >= place + count - 1)
      data.frame(file, level, place, count, key = keys_of(lapply(words[file], `[`, place + seq_len(count) - 1)))
    })
  })
  do.call(rbind, unlist(found, recursive = FALSE))
}

# "S-001" and "s1" are written alike: s-1.
keys_of <- function(words) {
  text <- gsub("(?<=\\p{L})(?=[0-9])", "-", vapply(words, paste, "", collapse = "-"), perl = TRUE)
  gsub("(?<![0-9])0+(?=[0-9])", "", text, perl = TRUE)
}

# Finds people by their numbers, as tv_meant_people() compares them: at the one place of all names that tells most people apart. The table
# may lack the marks between two numbers: 1001 is "01-001". Of places that tell as many, what "V2" and "visita 2" say of visits counts last,
# and then what is counted from the end; among the others only what all of them say counts.
numbers_in <- function(levels) {
  words <- lapply(levels, words_of)
  without_visits <- lapply(levels, function(texts) words_of(trimws(gsub(" +", " ", tv_without_numbered_visits(texts)))))
  singles <- c(places_in(without_visits), places_in(words))
  delayedAssign("pairs", places_in(lapply(words, lapply, function(own) paste(own[-length(own)], own[-1]))))
  told_at <- function(words, texts) {
    people <- unique(words[!is.na(words)])
    # Everybody's "T1" is nobody.
    if (length(people) == 1 && length(words) > 1) return(rep(NA_integer_, length(words)))
    match(match(words, people), tv_meant_people(texts, people)$person, incomparables = NA)
  }
  function(texts) {
    found <- lapply(singles, lapply, told_at, texts)
    if (all(is.na(unlist(found)))) found <- lapply(pairs, lapply, told_at, texts)
    named <- lapply(found, vapply, function(text) length(unique(text[!is.na(text)])), 0)
    most <- max(unlist(named), 0)
    if (most == 0) return(rep(NA_integer_, length(levels[[1]])))
    first <- which(vapply(named, function(people) most %in% people, NA))[1]
    Reduce(function(one, other) replace(one, which(one != other), NA), found[[first]][named[[first]] == most])
  }
}
