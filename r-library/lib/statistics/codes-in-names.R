# Whom the names of single files tell, where no table says which people there are. The application judges alike
# (shared/people-in-names.ts), and both are tried with the cases of tests/codes-in-names.tsv.

# Whether each file names the "same" person as the one beside it, or "another". NA where a name tells nobody, or in a way that the
# other's can't be compared with. "alike" compares only codes of one kind, "P05" with "P06": among files of all sorts "thr25" and
# "cal_3101" are nobody.
tv_people_beside <- function(files, beside, alike = FALSE) {
  one <- named_in(files)
  other <- named_in(rep_len(beside, length(files)))
  # "exame07" and "lesao07" name one person: there the letters tell what the file is.
  may_differ <- if (alike) pmax(nchar(one$letters), nchar(other$letters)) < 2 else !one$word & !other$word
  comparable <- one$letters == other$letters | one$subject & other$subject | may_differ
  vapply(seq_along(files), function(i) {
    if (is.na(one$code[i]) || is.na(other$code[i])) return(NA_character_)
    if (!is.na(tv_meant_people(one$code[i], other$code[i])$person)) return("same")
    if (comparable[i]) "another" else NA_character_
  }, "")
}

# The code that names each file's person, such as "sub-01", "P05" and "LMC 017", in its own name or else in its folders', with its
# letters, and whether these may be any word.
named_in <- function(files) {
  subject <- tv_named_people(files)
  own <- ifelse(is.na(subject), own_code(files), subject)
  code <- ifelse(is.na(own), tv_folder_code(files), own)
  # "Paciente 07" is person 07.
  is_person <- is.na(subject) & tells("person", code)
  code <- ifelse(is_person, sub("^\\D+", "", code), code)
  data.frame(
    code, letters = gsub("[-_ ]*[0-9-]+$", "", tolower(sub("^sub-", "", code))),
    subject = !is.na(subject), word = is.na(subject) & !is_person & (is.na(own) | tells("file", code))
  )
}

# Whether letters and a number tell something "other" than a person, such as a "session", or by the letters what the "file" is, or
# surely a "person", or perhaps what lies "within" a person's folder, such as a "visit".
tells <- function(what, codes) {
  pattern <- paste0("^(", paste(NUMBERED$pattern[NUMBERED$tells %in% what], collapse = "|"), ")$")
  grepl(pattern, gsub("[-_ ]", "", tolower(codes)), perl = TRUE)
}

NUMBERED <- utils::read.delim(file.path(Sys.getenv("TV_LIB_DIR"), "data", "numbered-words.tsv"), quote = "")

# Each file's name with the codes of its person's folder and of the visit's within that, as far as it doesn't have them itself: what
# is made from it lies elsewhere.
tv_name_with_person <- function(files) {
  name <- basename(files)
  subject <- tv_bids_entities(name)$sub
  own <- ifelse(is.na(subject), own_code(files), paste0("sub-", subject))
  folder <- gsub(" ", "", tv_folder_code(files))
  person <- ifelse(is.na(own), folder, own)
  named <- ifelse(is.na(own) & !is.na(folder), paste0(folder, "_", name), name)
  visit <- visit_folder(files)
  for (i in which(!is.na(visit))) {
    words <- strsplit(name[i], "[_. ]+")[[1]]
    if (!any(tells(VISIT, words) | words == visit[i])) named[i] <- sub(person[i], paste0(person[i], "_", visit[i]), named[i], fixed = TRUE)
  }
  named
}

# The same without any visit, as earlier results name their files.
tv_name_without_visit <- function(files) {
  vapply(strsplit(tv_name_with_person(files), "_"), function(words) {
    last <- length(words)
    paste(c(words[-last][!is_visit(words[-last])], words[last]), collapse = "_")
  }, "")
}

# The codes of the folders that tell whose a file is and of which visit, "P05_V01"; NA where none tells the person.
tv_folder_codes <- function(files) {
  person <- gsub(" ", "", tv_folder_code(files))
  visit <- visit_folder(files)
  ifelse(is.na(visit), person, paste0(person, "_", visit))
}

# The nearest folder within the person's that tells a visit, by a number or a word such as "antes". NA where none does: above the
# person "v2" may be any version, and a date says more about somebody than a name should.
visit_folder <- function(files) {
  files <- disc_of(files)
  person <- tv_folder_code(files)
  folders <- lapply(Reduce(function(path, level) dirname(path), 1:4, files, accumulate = TRUE)[-1], basename)
  visit <- rep(NA_character_, length(files))
  within <- logical(length(files))
  for (folder in rev(folders)) {
    visit <- ifelse(within & is_visit(folder), gsub(" ", "", folder), visit)
    within <- within | (!is.na(person) & folder == person)
  }
  visit
}

# Texts without the words that tell by a number what lies within a person's folder, such as "V01" and "visita 2". A single letter that
# stands apart, as in "002_S_0295", belongs to a code.
tv_without_numbered_visits <- function(texts) {
  apart <- "(?:(?<=\\p{L}{2})[-_ ])?\\d"
  numbered <- sub("\\d", apart, NUMBERED$pattern[NUMBERED$tells %in% c(VISIT, "within")], fixed = TRUE)
  gsub(paste0("(?i)(?<![\\p{L}\\p{N}])(", paste(numbered, collapse = "|"), ")(?![\\p{L}\\p{N}])"), " ", texts, perl = TRUE)
}

is_visit <- function(texts) tells(VISIT, texts) | !is.na(tv_read_moments(texts)$phase)

VISIT <- c("visit", "session")

# The code in each file's own name. In P05/V01_T1.nii there is only the visit's.
own_code <- function(files) {
  code <- code_in(basename(files))
  ifelse(tells("visit", code) & !is.na(tv_folder_code(files)), NA, code)
}

# The code of the folder that tells whose each file is. On a copied disc that stands above "DICOM"; only where several patients lie there is
# it both.
tv_folder_code <- function(files) {
  disc <- disc_of(files)
  nearest <- nearest_code(files)
  owner <- nearest_code(disc)
  copied <- which(disc != files & !is.na(owner))
  for (one in unique(disc[copied])) {
    if (length(list.files(one, "^PA[0-9]+$")) < 2) next
    some <- copied[disc[copied] == one]
    owner[some] <- paste0(owner[some], "_", sub("/.*", "", substring(files[some], nchar(one) + 2)))
  }
  ifelse(is.na(owner), nearest, owner)
}

# The folder "DICOM" of a copied disc for each file in it, P05/DICOM/PA000001/ST000001/SE000003/IM000001, and all other files themselves.
disc_of <- function(files) sub("(?i)(/dicom)/(PA|ST|SE)[0-9]+/.*$", "\\1", files, perl = TRUE)

# The nearest folder that is called by a code and can't be a visit, a series or a scan of the person above it. Whose computer it is says
# nothing.
nearest_code <- function(files) {
  code <- tv_named_people(dirname(files))
  doubtful <- NA
  for (level in 1:4) {
    files <- dirname(files)
    folder <- basename(files)
    is_person <- tells("person", folder)
    is_account <- tolower(basename(dirname(files))) %in% c("home", "users")
    is_code <- (is_person | grepl("^\\p{L}{1,4}[-_ ]?\\d{2,}$", folder, perl = TRUE)) & !is.na(code_in(folder)) & !is_account
    is_sure <- is_person | !tells("within", folder) & !tells("file", folder)
    code <- ifelse(is.na(code) & is_code & is_sure, folder, code)
    doubtful <- ifelse(is_code & !is_sure, folder, doubtful)
  }
  ifelse(is.na(code), doubtful, code)
}

# The first number of each name that may be a person's, with the letters before it: no date, visit, sequence or the like.
code_in <- function(names) {
  names <- gsub("(19|20)\\d\\d([-_.]?)\\d\\d\\2\\d\\d(?!\\d)|\\d+(\\.\\d+){2,}", " ", names, perl = TRUE)
  found <- regmatches(names, gregexpr("(?<![\\p{L}\\p{N}])(\\p{L}+[-_ ]?)?\\d+(-\\d{2,})*(?![\\p{L}\\p{N}])", names, perl = TRUE))
  name <- rep(seq_along(names), lengths(found))
  codes <- as.character(unlist(found))
  # A single digit counts things, unless the name begins with it.
  may <- !tells(c("other", "session"), codes) & (!grepl("^\\d$", codes) | startsWith(names[name], codes))
  codes[may][match(seq_along(names), name[may])]
}
