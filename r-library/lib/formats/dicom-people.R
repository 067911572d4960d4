# Whose images DICOM files hold. The application goes by the same rule where it makes a BIDS dataset of them.

# What a file tells of the person, from its texts: number, birth date, sex and the words of the name, each empty when it isn't
# known.
tv_dicom_person <- function(name, number, birth, sex) {
  known <- function(text) if (names_nobody(text)) "" else trimws(tolower(text))
  number <- known(number)
  list(
    number = number, birth = known(gsub("[^0-9]", "", birth)),
    # Scanners also write "O" where nobody typed it.
    sex = sub("^o.*", "", known(sex)),
    # A name that repeats the number tells no more.
    words = if (known(name) != number) compared_words(name)
  )
}

# Which of several such persons are surely the first one.
tv_same_as_first <- function(told) {
  alike <- function(ones) vapply(told, function(one) any(vapply(ones, is_same_person, NA, one)), NA)
  # Who can't be the first one may still be who another one is.
  near <- which(alike(told[alike(told[1])]))
  who <- tell_apart(told[near])
  seq_along(told) %in% c(1, near[who %in% who[1] & !is.na(who)])
}

# Who is who: a number for each, and NA for who may be one of several. "Ana Souza" and "Ana Lima" are one where a third file knows
# "Ana Souza Lima".
tell_apart <- function(told) {
  people <- list()
  found <- rep(NA_integer_, length(told))
  known <- vapply(told, function(one) sum(nzchar(unlist(one[c("number", "birth", "sex")]))) + length(one$words), 0)
  for (i in order(-known)) {
    own <- which(vapply(people, is_same_person, NA, told[[i]]))
    if (length(own) > 1) next
    new <- length(own) == 0
    if (new) own <- length(people) + 1
    people[[own]] <- if (new) told[[i]] else combined(people[[own]], told[[i]])
    found[i] <- own
  }
  found
}

# Another number, birth date or sex is another person, and so is a name where each has a word that the other lacks. Who bears
# no name is known by the number.
is_same_person <- function(one, other) {
  for (part in c("number", "birth", "sex")) {
    if (nzchar(one[[part]]) && nzchar(other[[part]]) && one[[part]] != other[[part]]) return(FALSE)
  }
  comparable <- FALSE
  # Nobody can compare "Wang" with "王".
  for (latin in c(TRUE, FALSE)) {
    ones <- Filter(function(word) word$latin == latin, one$words)
    others <- Filter(function(word) word$latin == latin, other$words)
    if (length(ones) == 0 || length(others) == 0) next
    if (lacks(ones, others) && lacks(others, ones)) return(FALSE)
    comparable <- TRUE
  }
  if (comparable) return(TRUE)
  if (nzchar(one$number)) one$number == other$number else !nzchar(other$number) && length(c(one$words, other$words)) == 0
}

# Whether some of the words aren't among the others.
lacks <- function(others, words) !all(vapply(words, function(word) any(vapply(others, fit, NA, word)), NA))

fit <- function(one, other) any(one$forms %in% c(other$forms, other$initial)) || one$initial %in% other$forms

combined <- function(one, other) {
  for (part in c("number", "birth", "sex")) if (!nzchar(one[[part]])) one[[part]] <- other[[part]]
  forms <- unlist(lapply(other$words, `[[`, "forms"))
  one$words <- c(other$words, Filter(function(word) !any(word$forms %in% forms), one$words))
  one
}

# The words of a name as DICOM writes it, "Yamada^Tarou=山田^太郎". Each has its "forms", also those joined with its neighbours,
# since "Xiao Ming" and "Xiaoming" are one name; "initial", when it is written out; and whether it is "latin".
compared_words <- function(name) {
  unlist(lapply(strsplit(name, "=", fixed = TRUE)[[1]], words_of_writing), recursive = FALSE)
}

words_of_writing <- function(writing) {
  if (names_nobody(writing)) return(NULL)
  # Some hold a whole text where the name should be.
  parts <- strsplit(tolower(substr(writing, 1, 256)), "^", fixed = TRUE)[[1]]
  parts <- regmatches(parts, gregexpr("[\\p{L}\\p{M}\\p{N}]+", parts, perl = TRUE))
  words <- unlist(parts)
  # "de Souza" is called Souza, and "Le" is called Le; so are "Dr. Souza", and who is "MS" for short.
  particle <- unlist(lapply(parts, function(some) some %in% LISTS$particle & !all(some %in% LISTS$particle)))
  telling <- !particle & !(nchar(words) > 3 & vapply(words, names_nobody, NA))
  untitled <- telling & !words %in% LISTS$title
  lapply(which(if (any(untitled)) untitled else telling), word_at, words)
}

word_at <- function(at, words) {
  word <- tv_dicom_plain(words[at])
  latin <- grepl("^[a-z0-9]", word)
  # "II" is a twin's number.
  written_out <- latin && nchar(word) > 1 && !grepl("[0-9]|^[ivx]+$", word)
  runs <- mapply(function(before, after) {
    paste(words[max(1, at - before):min(length(words), at + after)], collapse = " ")
  }, c(0, 0, 1, 0, 1, 2), c(0, 1, 0, 2, 1, 0))
  # "S1 2" isn't "S12".
  runs <- tv_dicom_plain(gsub("(?<![0-9]) | (?![0-9])", "", runs, perl = TRUE))
  list(forms = unique(loosely_spelt(runs)), initial = if (written_out) substr(word, 1, 1) else "", latin = latin)
}

# One spelling for "Müller", "Mueller" and "Muller", and for "S01" and "S1".
loosely_spelt <- function(words) {
  words <- gsub("(?<=[ou])e(?=[a-z])|(?<=a)[ae](?=[a-z])", "", words, perl = TRUE)
  gsub("(?<![0-9])0+(?=[0-9])", "", words, perl = TRUE)
}

# In small letters without accents, and in one of several writings: "ﾔﾏﾀﾞ", "ヤマダ" and "やまだ" are alike.
tv_dicom_plain <- function(text) {
  text <- tv_without_accents(text)
  for (letter in names(LETTERS_OF_TWO)) text <- gsub(letter, LETTERS_OF_TWO[[letter]], text, fixed = TRUE)
  chartr(ALIKE[["these"]], ALIKE[["so"]], gsub("[ﾞﾟ]", "", text))
}

LETTERS_OF_TWO <- c("ß" = "ss", "æ" = "ae", "œ" = "oe", "þ" = "th")
# Where a letter is here twice, the last counts.
ALIKE <- c(
  these = paste0(
    "øłđðıａ-ｚ０-９άέήίόύώϊϋΐΰςёйأإآىةぁ-んゔがぎぐげござじずぜぞだぢづでどばびぶべぼぱぴぷぺぽ",
    "ヴガギグゲゴザジズゼゾダヂヅデドバビブベボパピプペポｦ-ｯｰｱ-ﾝ"
  ),
  so = paste0(
    "olddia-z0-9αεηιουωιυιυσеиااايهァ-ンウカキクケコサシスセソタチツテトハヒフヘホハヒフヘホ",
    "ウカキクケコサシスセソタチツテトハヒフヘホハヒフヘホヲァィゥェォャュョッー",
    "アイウエオカキクケコサシスセソタチツテトナニヌネノハヒフヘホマミムメモヤユヨラリルレロワン"
  )
)

# What scanners and archives write where a name or a number should be.
names_nobody <- function(text) {
  text <- gsub("[^\\p{L}\\p{N}]", "", tv_dicom_plain(text), perl = TRUE)
  text %in% LISTS$placeholder || grepl("^(0*|x+)$", text)
}

# Words that stand where names do, by kind.
LISTS <- local({
  lines <- strsplit(readLines(file.path(Sys.getenv("TV_LIB_DIR"), "data", "name-words.txt"), encoding = "UTF-8"), " ")
  lapply(split(lines, vapply(lines, `[`, "", 1)), function(some) unlist(lapply(some, `[`, -1)))
})
