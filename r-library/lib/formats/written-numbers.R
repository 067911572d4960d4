# Numbers as people and programs write them, with decimal commas and with thousands parted. The application's table view reads them
# alike, in main/workspace/written-numbers.ts.

# "1 485" and "8'158" without what parts their thousands.
tv_join_thousands <- function(cells) {
  parted <- grepl("^\\D*[1-9][0-9]{0,2}([ \u00a0\u202f'\u2019][0-9]{3})+(\\D|$)", cells, perl = TRUE)
  cells[parted] <- gsub("(?<=\\d)[ \u00a0\u202f'\u2019](?=\\d{3}(\\D|$))", "", cells[parted], perl = TRUE)
  cells
}

# A column's numbers with a decimal point, or NULL when it holds texts. Excel in Portuguese and Spanish writes 1480.58 as 1480,58 or
# 1.480,58. "mark" is the decimal mark of the table, if known.
tv_with_point <- function(cells, separator, mark) {
  if (are_thousands(cells, mark)) return(sub(",", ".", gsub(".", "", cells, fixed = TRUE), fixed = TRUE))
  numbers <- tv_is_number(cells)
  if (all(numbers)) return(cells)
  if (tv_holds_lists(cells)) return(NULL)
  # English programs write 1,480.58.
  if (are_thousands(swap_marks(cells), swap_marks(mark))) return(gsub(",", "", cells, fixed = TRUE))
  # Beside "1,512", "2.310" may be either, and so may "1,512" itself where commas part the columns: better a text than a number a thousand
  # times too small.
  if (!all(numbers | has_comma(cells)) || any(has_thousands(cells))) return(NULL)
  if (separator != "," || any(shows_comma(cells)) || mark == ",") sub(",", ".", cells, fixed = TRUE)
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

# SPSS writes 0,47 as ",47".
has_comma <- function(cells) grepl("^[+-]?(?!0[0-9])[0-9]*,[0-9]+([eE][+-]?[0-9]+)?$", cells, perl = TRUE)

has_thousands <- function(cells) grepl("^[+-]?[1-9][0-9]{0,2}(\\.[0-9]{3})+(,[0-9]+)?$", cells, perl = TRUE)

swap_marks <- function(texts) chartr(".,", ",.", texts)

# Whether the points of a column part thousands, of which people leave out some. They do where a number has two marks, or the table has
# decimal commas, unless the numbers lie among the column's other whole numbers as they stand. Elsewhere they do only if that brings them
# near to most of these: to 812, but not to 12, nor to the 290 of another test in a laboratory's list.
are_thousands <- function(cells, mark) {
  # Most columns end here.
  pointed <- utils::head(cells[grepl(".", cells, fixed = TRUE)], 20)
  if (length(pointed) == 0 || !all(has_thousands(pointed))) return(FALSE)
  thousands <- has_thousands(cells)
  two <- any(grepl("[.].*[.,]", cells[thousands]))
  whole <- grepl("^[+-]?([1-9][0-9]*|0)$", cells)
  if (!all(thousands | whole | has_comma(cells) & (two | !grepl(",[0-9]{3}$", cells)))) return(FALSE)
  if (two) return(TRUE)
  # 0 is near to all numbers, and 999 may stand for a missing value.
  others <- abs(as.numeric(cells[whole & !grepl("^(0|-[0-9]+|7+|8+|9+[5-8]?)$", cells)]))
  standing <- abs(as.numeric(cells[thousands]))
  if (length(others) == 0) return(mark == ",")
  # Thousands begin where the numbers below 1000 end. Where none is, programs have left out each last 0 behind a decimal point.
  below <- others[others < 1000]
  go_on <- if (length(below)) 1000 * min(standing) <= 4 * max(below) else any(grepl("0$", cells[thousands]))
  if (mark == ",") return(go_on || min(standing) < min(others) || max(standing) > max(others))
  go_on && 1000 * min(standing) <= 4 * stats::median(others)
}

# The decimal mark that most columns show, "" where none does. Where as many show either, it is the comma, unless commas part the
# columns. Measures with a unit show it, too, but texts of a few kinds don't: "1,5T" and "2,5 mg" are names, and so are lists such as
# "1,2,4".
tv_decimal_mark <- function(columns, separator) {
  votes <- vapply(columns, function(cells) {
    plain <- gsub("^[A-Z]{0,3}\\p{Sc}\\s*|(?<=[0-9])[^0-9]+$", "", cells, perl = TRUE)
    numbers <- tv_is_number(plain) | has_comma(plain) | has_thousands(plain) | has_thousands(swap_marks(plain))
    names <- length(cells) <= 5 && all(plain != cells) || tv_holds_lists(cells, 1)
    if (names || sum(numbers) <= length(plain) / 2) return(0)
    sign(sum(shows_comma(plain)) - sum(shows_comma(swap_marks(plain))))
  }, 0)
  if (all(votes == 0)) "" else if (sum(votes) >= (separator == ",")) "," else "."
}

# Whether numbers can only have a decimal comma. "1,512" may be a thousand and a half, but "1148,231" and "1.246.529" show it.
shows_comma <- function(cells) {
  has_comma(cells) & !has_thousands(swap_marks(cells)) | has_thousands(cells) & grepl("[.].*[.,]", cells)
}

# A number with leading zeros is a code, such as a participant's 007. So is a whole number that R can't hold exactly:
# rounding would merge people.
tv_is_number <- function(cells) {
  numbers <- grepl("^[+-]?(?!0[0-9])([0-9]+(\\.[0-9]+)?|\\.[0-9]+)([eE][+-]?[0-9]+)?$", cells, perl = TRUE)
  long <- which(numbers & nchar(cells, "bytes") > 15)
  long <- long[!grepl("[.eE]", cells[long])]
  replace(numbers, long, abs(as.numeric(cells[long])) < 2^53)
}
