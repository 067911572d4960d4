# JSON in base R.

# A value as JSON text in pure ASCII, so that no locale can damage it. A vector of one element becomes a plain
# value (wrap it in I() to keep a list of one) and a list with names an object. A data frame becomes a list of
# objects, one a row, or of lists when its columns have no names. NA, NaN and infinities become null.
tv_to_json <- function(x) {
  if (is.null(x)) return("null")
  if (is.data.frame(x)) {
    if (nrow(x) == 0) return("[]")
    cells <- lapply(x, json_scalars)
    if (is.null(names(x))) {
      return(paste0("[", paste0("[", do.call(paste, c(cells, sep = ",")), "]", collapse = ","), "]"))
    }
    members <- Map(function(name, cells) paste0(json_text(name), ":", cells), names(x), cells)
    return(paste0("[", paste0("{", do.call(paste, c(unname(members), sep = ",")), "}", collapse = ","), "]"))
  }
  if (is.list(x) && !is.null(names(x))) {
    if (length(x) == 0) return("{}")
    members <- vapply(x, tv_to_json, "", USE.NAMES = FALSE)
    return(paste0("{", paste0(json_text(names(x)), ":", members, collapse = ","), "}"))
  }
  values <- if (is.list(x)) vapply(x, tv_to_json, "") else json_scalars(x)
  if (length(x) == 1 && !is.list(x) && !inherits(x, "AsIs")) {
    values
  } else {
    paste0("[", paste(values, collapse = ","), "]")
  }
}

# JSON text as R values: an object becomes a named list, a list of plain values of one kind a vector (null:
# NA). What is not JSON is an error; only line breaks and tabs inside of texts pass, as people leave them there, and NaN
# and infinities, which Python writes and which count as null.
tv_from_json <- function(text) {
  text <- sub("^\ufeff", "", paste(enc2utf8(text), collapse = "\n"))
  tokens <- regmatches(text, gregexpr(JSON_TOKEN, text, perl = TRUE, useBytes = TRUE))[[1]]
  Encoding(tokens) <- "UTF-8"
  read <- sum(nchar(tokens, "bytes"))
  if (read == 0 || read != nchar(sub("[ \t\r\n]+$", "", text), "bytes")) stop("Isto não é JSON.")
  tokens <- trimws(tokens, "left")

  # Each token has a harmless counterpart in R's grammar, so R's own parser does the work: {"a": [1]} is read as
  # object("a" = array[1]).
  first <- substr(tokens, 1, 1)
  code <- tokens
  code[first == "{"] <- "object("
  code[first == "}"] <- ")"
  code[first == "["] <- "array["
  code[first == ":"] <- "="
  code[tokens == "true"] <- "TRUE"
  code[tokens == "false"] <- "FALSE"
  code[tokens %in% c("null", "NaN", "Infinity", "-Infinity")] <- "NULL"
  code[first == '"'] <- r_text(tokens[first == '"'])
  keys <- which(first == ":") - 1
  if (!all(first[keys] == '"')) stop("Isto não é JSON.") # R would take null for a name
  code[keys[code[keys] == '""']] <- '" "'
  marked <- any(grepl(paste0("[", DIRECTIONS, "]"), code))
  if (marked) code <- chartr(DIRECTIONS, STAND_INS, code)
  parsed <- tryCatch(parse(text = code, keep.source = FALSE, encoding = "UTF-8"), error = function(e) NULL)
  # The text may come from anybody: nothing is evaluated but these few words, and no other can be reached.
  if (length(parsed) != 1 || !all(all.names(parsed, unique = TRUE) %in% c("object", "array", "[", "-"))) {
    stop("Isto não é JSON.")
  }
  value <- tryCatch(eval(parsed[[1]], JSON_GRAMMAR), error = function(e) stop("Isto não é JSON."))
  if (marked) with_directions(value) else value
}

# R's parser refuses the marks that texts in Hebrew or Arabic turn their direction with, since they can hide what code
# does. Characters that no text has stand for them meanwhile.
DIRECTIONS <- intToUtf8(c(0x202A:0x202E, 0x2066:0x2069))
STAND_INS <- intToUtf8(0xFDD0 + 0:8)

with_directions <- function(value) {
  if (is.list(value)) value[] <- lapply(value, with_directions)
  if (is.character(value)) value[] <- chartr(STAND_INS, DIRECTIONS, value)
  if (!is.null(names(value))) names(value) <- chartr(STAND_INS, DIRECTIONS, names(value))
  value
}

tv_read_json <- function(path) {
  tryCatch(
    tv_from_json(tv_read_lines(path, encoding = "UTF-8", warn = FALSE)),
    error = function(e) tv_fail(
      "Não consegui ler “", basename(path), "” como JSON. Confira se o arquivo está completo."
    )
  )
}

# After a value comes what may follow one: else R would take 1 -2 for a difference.
JSON_TOKEN <- paste0(
  '[ \t\r\n]*+(?:[[{:,]|(?:"(?:[^"\\\\]++|\\\\(?:["\\\\/bfnrt]|u[0-9a-fA-F]{4}))*+"',
  '|-?(?:0|[1-9][0-9]*+)(?:\\.[0-9]++)?(?:[eE][-+]?[0-9]++)?|true|false|null|NaN|-?Infinity|[]}])(?=[ \t\r\n]*+(?:[]},:]|\\z)))'
)

JSON_GRAMMAR <- list2env(parent = emptyenv(), list(
  object = function(...) {
    members <- list(...)
    if (sum(nzchar(names(members))) != length(members)) stop("a member without a name")
    members
  },
  "[" = function(array, ...) {
    if (nargs() == 2 && missing(..1)) return(list())
    values <- list(...)
    if (!is.null(names(values))) stop("a name in a list")
    simplify(values)
  },
  "-" = `-`
))

json_scalars <- function(x) {
  if (is.factor(x)) x <- as.character(x)
  if (is.logical(x)) return(ifelse(is.na(x), "null", ifelse(x, "true", "false")))
  if (is.numeric(x)) {
    text <- sprintf("%.15g", x)
    text[!is.finite(x)] <- "null"
    return(text)
  }
  text <- json_text(as.character(x))
  text[is.na(x)] <- "null"
  text
}

json_text <- function(x) {
  if (length(x) == 0) return(character(0))
  x <- enc2utf8(x)
  x[!validUTF8(x)] <- iconv(x[!validUTF8(x)], "latin1", "UTF-8")
  plain <- !grepl('[^ !#-[^-~]|\\]', x, perl = TRUE) & !grepl("\\", x, fixed = TRUE)
  x[!plain] <- vapply(x[!plain], escape_text, "")
  paste0('"', x, '"')
}

escape_text <- function(text) {
  codes <- utf8ToInt(text)
  if (anyNA(codes)) return("")
  special <- codes < 32 | codes > 126 | codes == 34 | codes == 92
  characters <- character(length(codes))
  characters[!special] <- intToUtf8(codes[!special], multiple = TRUE)
  high <- codes > 0xFFFF
  characters[special & !high] <- sprintf("\\u%04x", codes[special & !high])
  above <- codes[high] - 0x10000
  characters[high] <- sprintf("\\u%04x\\u%04x", 0xD800 + above %/% 1024, 0xDC00 + above %% 1024)
  paste(characters, collapse = "")
}

# JSON texts as R literals. R shares every escape of JSON but two: "\/", and "\u", which it refuses in long texts.
r_text <- function(tokens) {
  escaped <- unique(tokens[grepl("\\", tokens, fixed = TRUE)])
  found <- gregexpr("\\\\(?:u[dD][89abAB]..\\\\u[dD][c-fC-F]..|u....|.)", escaped, perl = TRUE)
  escapes <- regmatches(escaped, found)
  known <- unique(unlist(escapes))
  characters <- vapply(known, unescaped, "")
  plain <- escaped
  regmatches(plain, found) <- lapply(escapes, function(some) characters[match(some, known)])
  place <- match(tokens, escaped)
  tokens[!is.na(place)] <- plain[place[!is.na(place)]]
  gsub("\n", "\\n", tokens, fixed = TRUE)
}

# What an R literal has for an escape. It can hold neither NUL nor half a surrogate pair.
unescaped <- function(escape) {
  if (escape == "\\/") return("/")
  if (nchar(escape) == 2) return(escape)
  code <- strtoi(substring(escape, c(3, 9), c(6, 12)), 16)
  if (nchar(escape) == 12) return(intToUtf8(0x10000 + (code[1] - 0xD800) * 1024 + code[2] - 0xDC00))
  if (code[1] == 0 || code[1] %in% 0xD800:0xDFFF) return("")
  if (code[1] < 128) sprintf("\\%03o", code[1]) else intToUtf8(code[1])
}

simplify <- function(values) {
  if (length(values) == 0 || !all(lengths(values) <= 1)) return(values)
  present <- Filter(Negate(is.null), values)
  kinds <- unique(vapply(present, function(value) if (is.numeric(value)) "number" else class(value)[1], ""))
  if (length(kinds) != 1 || !kinds %in% c("number", "character", "logical")) return(values)
  values[lengths(values) == 0] <- NA
  unlist(values)
}
