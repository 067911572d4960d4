# Texts of DICOM files in UTF-8, whatever characters they are written in.

# Texts as they are stored, byte by byte. "declared" is what the file says in (0008,0005): the first set that it names counts
# until an escape sequence changes to another.
tv_dicom_texts <- function(stored, declared = "") {
  special <- grepl("[\x1b\x80-\xff]", stored, useBytes = TRUE)
  if (!any(special)) return(stored)
  named <- sub(".*[^0-9A-Z]", "", trimws(strsplit(declared, "\\", fixed = TRUE)[[1]]))
  high <- c(SETS[intersect(named, names(SETS))], "")[[1]]
  changing <- grepl("\x1b", stored, fixed = TRUE, useBytes = TRUE)
  stored[special & !changing] <- in_utf8(stored[special & !changing], high)
  stored[changing] <- vapply(stored[changing], decoded, "", high, USE.NAMES = FALSE)
  stored
}

# A text in the characters in which "like" is stored; NULL where those change within it.
tv_dicom_written <- function(text, like, declared = "") {
  if (grepl("\x1b", like, fixed = TRUE, useBytes = TRUE)) return(NULL)
  readable <- tv_dicom_texts(like, declared)
  for (set in unique(c("UTF-8", SETS))) {
    same <- tryCatch(iconv(readable, "UTF-8", set, toRaw = TRUE)[[1]], error = function(e) NULL)
    if (identical(same, charToRaw(like))) return(iconv(text, "UTF-8", set))
  }
}

# By the end of their names in DICOM.
SETS <- c(
  "100" = "latin1", "101" = "ISO-8859-2", "109" = "ISO-8859-3", "110" = "ISO-8859-4", "144" = "ISO-8859-5", "127" = "ISO-8859-6",
  "126" = "ISO-8859-7", "138" = "ISO-8859-8", "148" = "ISO-8859-9", "203" = "ISO-8859-15", "13" = "SHIFT_JIS", "166" = "TIS-620",
  "149" = "EUC-KR", "58" = "GBK", "192" = "UTF-8", "GB18030" = "GB18030", "GBK" = "GB18030"
)

# Sets that files may mean, whatever they declare.
tv_dicom_characters <- names(SETS)[!duplicated(SETS)]

# What follows the escape character, and the set that it changes to.
ESCAPES <- c(
  "-A" = "latin1", "-B" = "ISO-8859-2", "-C" = "ISO-8859-3", "-D" = "ISO-8859-4", "-L" = "ISO-8859-5", "-G" = "ISO-8859-6",
  "-F" = "ISO-8859-7", "-H" = "ISO-8859-8", "-M" = "ISO-8859-9", "-b" = "ISO-8859-15", ")I" = "SHIFT_JIS", "-T" = "TIS-620",
  "$)C" = "EUC-KR", "$)A" = "GBK"
)
# Japanese characters of two bytes each, and what EUC-JP has before them.
PAIRED <- list("$B" = raw(0), "$@" = raw(0), "$(D" = as.raw(0x8f))

decoded <- function(text, high) {
  pieces <- strsplit(text, "\x1b", fixed = TRUE, useBytes = TRUE)[[1]]
  marks <- sub("(?s)^([$()-]+.).*", "\\1", pieces[-1], perl = TRUE, useBytes = TRUE)
  pieces[-1] <- sub("(?s)^[$()-]+.", "", pieces[-1], perl = TRUE, useBytes = TRUE)
  texts <- character(0)
  for (i in seq_along(pieces)) {
    mark <- c("", marks)[i]
    if (mark %in% names(ESCAPES)) high <- ESCAPES[[mark]]
    pair <- PAIRED[[mark]]
    texts[i] <- if (is.null(pair)) in_utf8(pieces[i], high) else in_utf8(in_upper_half(pieces[i], pair), "EUC-JP")
  }
  paste(texts, collapse = "")
}

in_upper_half <- function(text, mark) {
  bytes <- charToRaw(text)
  own <- which(bytes > 0x20)
  bytes[own] <- bytes[own] | as.raw(0x80)
  first <- own[c(TRUE, FALSE)]
  parts <- as.list(bytes)
  parts[first] <- lapply(parts[first], function(byte) c(mark, byte))
  rawToChar(as.raw(unlist(parts)))
}

# What reads as UTF-8 is hardly ever Latin 1, whatever the file declares.
in_utf8 <- function(texts, set) {
  known <- texts
  read <- set %in% c("", "latin1", "UTF-8") & validUTF8(texts)
  # Not every system knows all.
  known[!read] <- tryCatch(
    iconv(texts[!read], if (set %in% c("", "UTF-8")) "latin1" else set, "UTF-8", sub = "?"),
    error = function(e) iconv(texts[!read], "latin1", "UTF-8")
  )
  Encoding(known) <- "UTF-8"
  known
}
