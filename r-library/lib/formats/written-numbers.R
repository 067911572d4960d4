# Numbers as people and programs write them, with decimal commas and with thousands parted. The application's table view reads them
# alike, in main/workspace/written-numbers.ts.

# "1 485" and "8'158" without what parts their thousands.
tv_join_thousands <- function(cells) {
  parted <- grepl("^\\D*[1-9][0-9]{0,2}([ \u00a0\u202f'\u2019][0-9]{3})+(\\D|$)", cells, perl = TRUE)
  cells[parted] <- gsub("(?<=\\d)[ \u00a0\u202f'\u2019](?=\\d{3}(\\D|$))", "", cells[parted], perl = TRUE)
  cells
}

# A column's numbers with a decimal point, or NULL when it holds texts. Excel in Portuguese and Spanish writes
# 1480.58 as 1480,58 or 1.480,58. "mark" is the decimal mark of the table, if known, and "count" tells how many cells there are.
tv_with_point <- function(cells, separator, mark, count = function() length(cells)) {
  numbers <- tv_is_number(cells)
  # Most columns need no second look.
  if (all(numbers) && (!any(grepl(".", cells, fixed = TRUE)) || !all(parts_thousands(utils::head(cells, 20))))) return(cells)
  if (are_thousands(cells, separator, mark, count)) {
    return(sub(",", ".", gsub(".", "", cells, fixed = TRUE), fixed = TRUE))
  }
  # English programs write 1,480.58. Between semicolons the cells have to show it as clearly as between tabs.
  parted <- if (mark == "") "\t" else separator
  if ((separator != ";" || mark != ",") && are_thousands(chartr(".,", ",.", cells), parted, chartr(".,", ",.", mark), count)) {
    return(gsub(",", "", cells, fixed = TRUE))
  }
  comma <- has_comma(cells)
  thousands <- has_thousands(cells)
  if (all(numbers)) return(cells)
  if (!all(numbers | comma | thousands)) return(NULL)
  if (any(thousands & grepl(",", cells, fixed = TRUE))) {
    agree <- all(thousands | !grepl(".", cells, fixed = TRUE))
    return(if (agree) sub(",", ".", gsub(".", "", cells, fixed = TRUE), fixed = TRUE))
  }
  # Beside "1,512", "2.310" may be either, and so may "1,512" itself where neither semicolons part the columns nor others have decimal
  # commas: better a text than a number a thousand times too large.
  clear <- separator == ";" || mark == "," || any(grepl(",(?![0-9]{3}$)", cells, perl = TRUE))
  if (clear && !any(thousands)) sub(",", ".", cells, fixed = TRUE)
}

# SPSS writes 0,47 as ",47".
has_comma <- function(cells) grepl("^[+-]?(?!0[0-9])[0-9]*,[0-9]+([eE][+-]?[0-9]+)?$", cells, perl = TRUE)

has_thousands <- function(cells) grepl("^[+-]?[1-9][0-9]{0,2}(\\.[0-9]{3})+(,[0-9]+)?$", cells)

# Whether the points of a column part thousands. They do where the table is known to have decimal commas, and no number has two decimal
# marks. Beside 812 and 3520 "1.480" would be far too small, but not beside 999, which may stand for a missing value. Elsewhere many cells
# have to look so: a few do by chance, and 0 always does, and means of three marks are "2.667", 3 and "3.333". Where semicolons part the
# columns "850" is enough, or a last 0, which programs leave out behind a decimal point.
are_thousands <- function(cells, separator, mark, count) {
  thousands <- has_thousands(cells)
  if (!any(thousands) || !all(parts_thousands(cells))) return(FALSE)
  if (mark == "," || any(grepl("\\..*[.,]", cells))) return(TRUE)
  many <- function(least) count() >= least && length(unique(cells)) >= least / 2
  size <- function(cells) abs(as.numeric(sub(",", ".", cells, fixed = TRUE)))
  digits <- function(cells) mean(log10(size(cells)))
  semicolons <- separator == ";" && mark != "."
  others <- cells[!thousands & !grepl("^(-[0-9]+|7+|8+|9+[5-8]?)$", cells)]
  whole <- others[others != "0"]
  # Which reading brings them nearer to the others?
  if (length(whole) && digits(whole) > digits(cells[thousands]) + 1.5) return(semicolons || many(8))
  if (any(grepl("^[+-]?[0-9]{4}", whole))) return(FALSE)
  decimals <- range(size(cells[thousands]))
  if (length(whole) && mean(size(whole) >= floor(decimals[1]) & size(whole) <= ceiling(decimals[2])) > 0.5) return(FALSE)
  if (semicolons && length(others)) return(TRUE)
  (length(whole) > 0 || separator == ";" && mark == "" && any(grepl("0$", cells))) && many(20)
}

# Whether each cell may stand in a column whose points part thousands. People leave out some.
parts_thousands <- function(cells) {
  has_thousands(cells) | grepl("^[+-]?([1-9][0-9]*|0)$", cells) | has_comma(cells) & grepl(",(?![0-9]{3}$)", cells, perl = TRUE)
}

# The decimal mark that most columns show, where it may be the comma. "1,512" shows none: it may be a thousand and a half. Commas count
# beside units, too, but a point may well be part of a code ("G40.2") or of a device's name ("1.5T").
tv_decimal_mark <- function(columns, separator) {
  if (separator != ";" && !any(vapply(columns, function(cells) any(grepl(",", cells, fixed = TRUE)), NA))) return("")
  commas <- function(cells) sum(grepl("^[+-]?([0-9]+,([0-9]{1,2}|[0-9]{4,})|0?,[0-9]+|[0-9]{1,3}([.][0-9]{3})+,[0-9]+)$", cells))
  points <- function(cells) commas(chartr(".,", ",.", cells))
  votes <- vapply(columns, function(cells) {
    plain <- gsub("^[A-Z]{0,3}\\p{Sc}\\s*|(?<=[0-9])[^0-9]+$", "", cells[!is.na(cells)], perl = TRUE)
    if (sum(is_some_number(plain)) <= length(plain) / 2) return(0)
    (commas(plain) > points(plain)) - (commas(plain) < points(cells))
  }, 0)
  if (all(votes == 0)) "" else if (sum(votes) >= 0) "," else "."
}

is_some_number <- function(cells) tv_is_number(cells) | has_comma(cells) | has_thousands(cells) | has_thousands(chartr(".,", ",.", cells))

# A number with leading zeros is a code, such as a participant's 007. So is a whole number that R can't hold exactly:
# rounding would merge people.
tv_is_number <- function(cells) {
  numbers <- grepl("^[+-]?(?!0[0-9])([0-9]+(\\.[0-9]+)?|\\.[0-9]+)([eE][+-]?[0-9]+)?$", cells, perl = TRUE)
  long <- which(numbers & nchar(cells, "bytes") > 15)
  long <- long[!grepl("[.eE]", cells[long])]
  replace(numbers, long, abs(as.numeric(cells[long])) < 2^53)
}
