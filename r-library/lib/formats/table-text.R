# The text of a table's file, without the quotes around cells.

# list(text, separators, hides): the marks that may part its cells, and whether quoted ones hide some, which tv_shown() gives back.
tv_table_text <- function(path) {
  name <- basename(path)
  if (!file.exists(path)) tv_fail("Não encontrei a tabela “", name, "”. Confira se ela foi movida ou renomeada.")
  bytes <- readBin(path, "raw", file.size(path))
  # Excel's "Unicode text" is UTF-16.
  is_wide <- paste(utils::head(bytes, 2), collapse = "") %in% c("fffe", "feff")
  if (is_wide) bytes <- iconv(list(bytes), "UTF-16", "UTF-8", sub = "", toRaw = TRUE)[[1]]
  if (any(utils::head(bytes, 8192) == 0)) {
    tv_fail("“", name, "” não é uma tabela de texto. Exporte os dados como CSV ou TSV e execute de novo.")
  }
  if (length(grepRaw("[^\x01-\x20]", bytes)) == 0) tv_fail("A tabela “", name, "” está vazia.")
  text <- text_of(bytes)
  # A first line may tell Excel the separator. R itself writes "a" "b".
  told <- grepl("^sep=[^\r\n]([\r\n]|$)", text, ignore.case = TRUE, perl = TRUE, useBytes = TRUE)
  blanks <- grepl("^\"[^\"]*\" \"", text, perl = TRUE, useBytes = TRUE)
  separators <- if (told) substr(text, 5, 5) else if (blanks) " " else "\t,;"
  text <- without_quotes(if (told) substring(text, 6) else text, separators)
  list(text = text, separators = separators, hides = grepl(paste0("[", HIDDEN, "]"), text, perl = TRUE))
}

tv_shown <- function(cells) chartr(HIDDEN, PARTING, cells)

# Bytes as UTF-8, without the mark at their start.
text_of <- function(bytes) {
  text <- rawToChar(if (length(grepRaw(as.raw(0), bytes, fixed = TRUE))) bytes[bytes != 0] else bytes)
  Encoding(text) <- "UTF-8"
  # Text of spreadsheets saved in Brazil is often Windows-1252, which is never valid UTF-8 by chance.
  if (!validUTF8(text)) text <- iconv(text, "CP1252", "UTF-8", sub = "\ufffd")
  marked <- startsWith(text, c("\ufeff", "ï»¿"))
  if (any(marked)) substring(text, c(2, 4)[marked]) else text
}

# Inside quotes separators and line ends are text: they travel as control characters until the cells are cut. Those from \x10 on are left
# over from dashes and quotes in some texts.
PARTING <- "\t,;|:^~ \r\n"
HIDDEN <- "\x01\x02\x03\x04\x05\x06\x07\x08\x0e\x0f"

# Cells begin with a quote behind a separator or a line's end. One that nothing closes is a plain character, or it would swallow all other rows.
without_quotes <- function(text, separators) {
  if (!grepl("\"", text, fixed = TRUE, useBytes = TRUE)) return(text)
  others <- paste0("[^\"\\Q", separators, "\\E\r\n]")
  # R writes \" for a quotation mark inside quotes, where others double it. What stands before the next one tells these from the end of
  # "C:\data\", behind which the next one begins a cell.
  goes_on <- paste0("[^\"]*", others, "\"")
  text <- gsub(paste0("\\\\\"(?=", goes_on, "|\"(?!", goes_on, "|\"))"), "\"\"", text, perl = TRUE, useBytes = TRUE)
  begins <- paste0("(?<!", others, "|\")")
  quoted <- paste0(begins, "(?:\"[^\"]*+\")++(?!\")")
  # Most cells hold nothing that needs a second look: R writes millions of them.
  plain <- paste0(begins, "\"(", others, "*+)\"(?!\")")
  text <- gsub(paste0(plain, "|", quoted, "(*SKIP)(*FAIL)"), "\\1", text, perl = TRUE, useBytes = TRUE)
  found <- gregexpr(quoted, text, perl = TRUE, useBytes = TRUE)
  cells <- regmatches(text, found)[[1]]
  cells <- gsub("\"\"", "\"", substring(cells, 2, nchar(cells, "bytes") - 1), fixed = TRUE, useBytes = TRUE)
  Encoding(cells) <- "UTF-8"
  regmatches(text, found) <- list(chartr(PARTING, HIDDEN, cells))
  Encoding(text) <- "UTF-8"
  text
}
