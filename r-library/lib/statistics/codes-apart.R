# Which numbers of a column are codes for missing data: those that are written as one, and out of reach of all others. In doubt a number stays
# and is named.
#
#                                    several rows have it   a single one has
#   ten times as far as these span   left out               left out
#   four steps beyond them           left out               named
#   two steps                        named                  stays
#
# A step is as far as any of the others is from the next: 9 is four beyond a scale that ends at 5, and two beyond one that ends at 7.

CODES <- c(7:9, 77, 88, 101, 555, 777, 888, 7777, 8888, outer(10^(2:12), 1:5, "-"), 9.99, 99.9, 99.98, 99.99, 999.9, 999.99)

# Biobanks also have -1 to -4 and -10.
tv_written_as_code <- function(values) abs(values) %in% CODES | values %in% -c(1:4, 10)

# The codes among these numbers, and the doubtful ones.
tv_codes_apart <- function(values) {
  values <- values[is.finite(values)]
  value <- sort(unique(values))
  rows <- tabulate(match(values, value))
  # 7 and 8 are codes only beside 9.
  written <- tv_written_as_code(value) & (!abs(value) %in% 7:8 | (9 * sign(value)) %in% value)
  others <- value[!written & value != 0]
  if (length(others) < 2) others <- value[!written]
  if (length(others) < 2) return(list())

  gap <- widest_gap(value, others)
  steps <- gap / max(diff(others))
  # What a quarter of the rows have is a value.
  rare <- rows < sum(rows) / 4
  # Who is never below 0 may be -1 to -4 after all, as those are who got a little worse. One may have lost 10 kg, but nobody is -99.
  below <- value < 0 & min(others) >= 0 & !any(diff(value[value %in% -4:-1]) == 1)
  far <- written & (steps >= 4 | below & value < -4)
  near <- written & (steps >= 2 | below & rare)
  codes <- far & (any(rows[far] > 1) | gap >= 10 * diff(range(others)) | below & value < -10)
  # Several people who weigh 0 hardly do, where the heaviest weighs no more than three times as much as the lightest.
  zero <- value == 0 & steps > 1 & max(others) <= 3 * min(others) & rows > 1 & rare
  doubtful <- far | near & sum(rows[near]) > 1 | zero
  list(codes = value[codes], doubtful = value[doubtful & !codes])
}

# How wide the widest gap is between each number and the others.
widest_gap <- function(value, others) {
  above <- function(value, last) cummax(c(0, diff(value)) * (value > last))
  pmax(above(value, max(others)), rev(above(-rev(value), -min(others))))
}
