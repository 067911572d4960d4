# Numbers as people and programs write them. The application's table view reads them alike, in main/workspace/written-numbers.ts.

# "1 485" and "8'158" without what parts their thousands.
tv_join_thousands <- function(cells) {
  parted <- grepl("^\\D*[1-9][0-9]{0,2}([ \u00a0\u202f'\u2019][0-9]{3})+(\\D|$)", cells, perl = TRUE)
  cells[parted] <- gsub("(?<=\\d)[ \u00a0\u202f'\u2019](?=\\d{3}(\\D|$))", "", cells[parted], perl = TRUE)
  cells
}

# What has leading zeros is a code, such as a participant's 007, and so is a whole number that R can't hold exactly: rounding would merge
# people.
tv_is_number <- function(cells) {
  numbers <- grepl("^[+-]?(?!0[0-9])([0-9]+([.][0-9]+)?|[.][0-9]+)([eE][+-]?[0-9]+)?$", cells, perl = TRUE)
  long <- which(numbers & nchar(cells, "bytes") > 15)
  long <- long[!grepl("[.eE]", cells[long])]
  replace(numbers, long, abs(as.numeric(cells[long])) < 2^53)
}

# A column's numbers with a decimal point, or NULL when it holds texts. The decimal mark is the one with which all cells are numbers, or each
# cell's own where people typed "2,5" beside "2.5". Where both will do, as for "1.480", parts_thousands() tells. What nothing tells stands as
# it is written, with an attribute "unsure" that holds an example. Semicolons part the columns because the comma is the decimal mark.
tv_with_point <- function(cells, separator, mark) {
  # Most columns end here, and long ones would take a while.
  pointed <- utils::head(cells[grepl(".", cells, fixed = TRUE)], 20)
  if (all(tv_is_number(cells)) && (length(pointed) == 0 || !all(with_comma(pointed)))) return(cells)
  point <- with_point(cells)
  comma <- with_comma(cells)
  if (!all(point | comma) || tv_holds_lists(cells)) return(NULL)
  unclear <- cells[point & comma & grepl("[.,]", cells)]
  before <- unique(gsub("[^.,]", "", unclear))
  # Beside "1,512", "2.310" may be either, unless one has two marks, such as "3.412,5".
  if (length(before) > 1 && !any(grepl("[.,].*[.,]", cells)) || length(before) && !all(point) && !all(comma)) return(NULL)
  if (all(point) != all(comma)) return(if (all(point)) from_point(cells) else from_comma(cells))
  if (length(before) == 0) return(ifelse(point, from_point(cells), from_comma(cells)))
  thousands <- parts_thousands(before, cells, mark)
  numbers <- if ((before == ",") == isTRUE(thousands)) from_point(cells) else from_comma(cells)
  if (is.na(thousands) && (before == "." || separator != ";")) structure(numbers, unsure = unclear[1]) else numbers
}

from_point <- function(cells) gsub(",", "", cells, fixed = TRUE)
from_comma <- function(cells) sub(",", ".", gsub(".", "", cells, fixed = TRUE), fixed = TRUE)

# Whatever its decimal mark.
tv_is_some_number <- function(cells) with_point(cells) | with_comma(cells)

# 1480.58 and 1,480.58, and the same as others write it.
with_point <- function(cells) tv_is_number(cells) | grepl("^[+-]?[1-9][0-9]{0,2}(,[0-9]{3})+([.][0-9]+)?$", cells)
with_comma <- function(cells) with_point(chartr(".,", ",.", cells))

# Whether the mark in "1.480" parts thousands: it does where these begin as the whole numbers beside them end, up to three times as high. Else
# it does if the table has the other decimal mark, and is NA if "13.125" lies among scores from 1 to 27 there. If no decimal mark is known, it does
# where all end in 0, as counts such as "7.480" and "221.000" do, doesn't among such scores, and else is NA.
parts_thousands <- function(before, cells, mark) {
  size <- abs(as.numeric(sub(before, "", cells, fixed = TRUE)))
  parted <- range(size[grepl(before, cells, fixed = TRUE)])
  # 999 may stand for a missing value.
  whole <- size[!grepl(before, cells, fixed = TRUE) & !grepl("^[+-]?([0789])\\1*$", cells)]
  if (length(whole) && parted[1] <= 3 * max(whole)) return(TRUE)
  lie_among <- length(whole) > 0 && parted[1] >= 1000 * min(whole) && parted[2] <= 1000 * max(whole)
  if (mark == before) return(FALSE)
  if (mark != "") return(if (lie_among && parted[1] > 20 * max(whole)) NA else TRUE)
  ends <- endsWith(cells[grepl(before, cells, fixed = TRUE)], "0")
  if (length(ends) > 2 && all(ends)) TRUE else if (lie_among) FALSE else NA
}

# Whether "1,3" lists the choices 1 and 3. It does where "1,2,4" is another list, and where a column has only single digits and several
# ascending pairs of these: "least" says how many. Halves such as "2,5" are numbers.
tv_holds_lists <- function(cells, least = 3) {
  if (any(grepl("^[0-9]+(,[0-9]{1,2}){2,}$", cells))) return(TRUE)
  if (!all(grepl("^[1-9](,[1-9])?$", cells))) return(FALSE)
  pairs <- unique(cells[nchar(cells) == 3])
  first <- substr(pairs, 1, 1)
  second <- substr(pairs, 3, 3)
  length(pairs) >= least && any(second != "5") && all(first < second & first %in% cells & second %in% cells)
}

# The decimal mark that most columns show. Where as many show either, it is the comma, and where none does, "" for none; but where commas part
# the columns it is the point.
tv_decimal_mark <- function(columns, separator) {
  votes <- vapply(columns, function(cells) {
    point <- with_point(cells)
    comma <- with_comma(cells)
    if (sum(point | comma) <= length(cells) / 2 || tv_holds_lists(cells, 1)) 0 else sign(sum(point) - sum(comma))
  }, 0)
  if (all(votes == 0) && separator != ",") "" else if (sum(votes) <= -(separator == ",")) "," else "."
}
