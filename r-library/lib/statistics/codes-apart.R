# Which numbers of a column are codes for missing data: those that are written as one, and out of reach of all others. In doubt a number stays
# and is named.
#
#                  several rows have one      single rows have them
#   is left out    four steps beyond these    four times as far beyond them as they span
#   is named       two steps                  as far as they span
#
# A step is as far as any of the others is from the next: 9 is four beyond a scale that ends at 5, and two beyond one that ends at 7. One person
# may be 99 years old, but not 999. What a quarter of the rows have is not in doubt.

CODES <- c(7:9, 77, 88, 101, 555, 777, 888, 7777, 8888, outer(10^(2:12), 1:5, "-"), 9.99, 99.9, 99.98, 99.99, 999.9, 999.99)
# Biobanks have these, too, but who got a little worse is among them as well.
SMALL <- -(1:4)

tv_written_as_code <- function(values) abs(values) %in% CODES | values %in% SMALL

# The codes among these numbers, and the doubtful ones.
tv_codes_apart <- function(values) {
  values <- values[is.finite(values)]
  value <- sort(unique(values))
  rows <- tabulate(match(values, value))
  written <- is_code(value, rows)
  slip <- replace(!written, !written, is_slip(value[!written], rows[!written]))
  others <- value[!written & !slip]
  if (length(others) < 2) return(list())

  gap <- widest_gap(value, others)
  step <- max(diff(others))
  span <- diff(range(others))
  apart <- written & gap >= 2 * step
  several <- any(rows[apart] > 1)
  # Nobody is -9 where all others are at least 0. -1 may be true, and is beside -2.
  below <- written & value < 0 & min(others) >= 0
  small <- value[value %in% SMALL]
  codes <- apart & gap >= 4 * (if (several) step else span) | below & length(small) == 0
  doubtful <- apart & (several | gap >= span) | below & all(diff(small) > 1) | slip
  list(codes = value[codes], doubtful = value[doubtful & !codes & rows < length(values) / 4])
}

# Which numbers are written as codes. 7 and 8 are some only beside 9, and neighbours that most rows have are values, as saturations from 95 to 99.
is_code <- function(value, rows) {
  written <- tv_written_as_code(value) & (!abs(value) %in% 7:8 | (9 * sign(value)) %in% value)
  neighbours <- written & ((value - 1) %in% value[written] | (value + 1) %in% value[written])
  written & !(neighbours & sum(rows[neighbours]) > sum(rows) / 2)
}

# Which numbers are slips, however they are written: a 0 of several people who weigh something, at least ten of the usual steps below all others,
# and 172 among heights in metres, ten times as high as all others where these lie within a power of ten.
is_slip <- function(value, rows) {
  if (length(value) < 3) return(logical(length(value)))
  zero <- value == 0 & rows > 1 & value[2] >= 10 * stats::median(diff(value[-1]))
  before <- c(Inf, value[-length(value)])
  higher <- value[1] > 0 & value >= 10 * before & before < 10 * value[1] & rev(cumsum(rev(rows))) < sum(rows) / 4
  zero | cumsum(higher) > 0
}

# How wide the widest gap is between each number and the others. 99 is a code below heights in centimetres, but not below saturations.
widest_gap <- function(value, others) {
  above <- function(value, last) cummax(c(0, diff(value)) * (value > last))
  below <- rev(above(-rev(value), -min(others)))
  pmax(above(value, max(others)), ifelse(value > 0 & min(others) < 100, 0, below))
}
