# Which numbers of a column are codes for missing data: those that are written as one, and out of reach of all others. In doubt a number stays
# and is named.
#
#                    where several rows have a code    where each is in one row
#   it is left out   4 steps away from the others      4 times as far away as the others span
#   it is named      2 steps                           as far as they span
#
# A step is the widest gap between two neighbours of the others: 9 is four away from a scale that ends at 5, and two from one that ends at 7. One
# person may be 99 years old, but not 999.

CODES <- c(7:9, 77, 88, 101, 555, 777, 888, 7777, 8888, outer(10^(2:12), 1:5, "-"), 9.99, 99.9, 99.98, 99.99, 999.9, 999.99)
# Biobanks write these, too, but they are also what people have who got a little worse.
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

  gap <- gap_to(others, value)
  step <- max(diff(others))
  span <- diff(range(others))
  away <- written & gap >= 2 * step
  several <- any(rows[away] > 1)
  # Nobody is -9 where all others are at least 0. -1 may be true, and is beside -2.
  below <- written & value < 0 & min(others) >= 0
  small <- value[value %in% SMALL]
  out <- away & gap >= 4 * (if (several) step else span) | below & length(small) == 0
  doubtful <- away & (several | gap >= span) | below & all(diff(small) > 1) | slip
  # What a quarter of the rows have is a value, and 9 may be one where most came to all nine sessions.
  usual <- value > 0 & rows > length(values) / 2
  codes <- out & !usual
  list(codes = value[codes], doubtful = value[!codes & (out | doubtful & rows < length(values) / 4)])
}

# Which numbers are written as codes. 7, 8 and -7 are some only beside 9 or -9: plans have a day -7. Neighbours that most rows have are values, as
# saturations from 95 to 99.
is_code <- function(value, rows) {
  written <- tv_written_as_code(value) & (!value %in% c(-7, 7, 8) | (9 * sign(value)) %in% value)
  neighbours <- written & ((value - 1) %in% value[written] | (value + 1) %in% value[written])
  written & !(neighbours & sum(rows[neighbours]) > sum(rows) / 2)
}

# Which numbers are slips, however they are written: 490 among ages, 172 among heights in metres, a weight of 0, -43 among ages. The others lie
# within a power of ten, and these are four times as high as all of them or a tenth as low, and ten of their usual steps away. Fewer than a tenth of
# the rows have them. Of numbers below 0 only a single one is a slip, at least as far from 0 as the others.
is_slip <- function(value, rows) {
  before <- value[-length(value)]
  after <- value[-1]
  few <- sum(rows) / 10
  first <- max(0, which(before <= after / 10 & cumsum(rows)[-length(rows)] < few)) + 1
  last <- min(length(value), which(after >= before * 4 & rev(cumsum(rev(rows)))[-1] < few))
  others <- value[first:last]
  goes_below_0 <- value[1] < 0 && (value[2] < 0 || -value[1] < others[1])
  if (last <= first || goes_below_0 || others[1] <= 0 || value[last] >= 10 * others[1]) return(logical(length(value)))
  away <- 10 * stats::median(diff(others))
  value <= others[1] - away | value >= value[last] + away
}

# How wide the widest gap is between the others and each number. 99 is a code below heights in centimetres, but a value below saturations.
gap_to <- function(others, value) {
  above <- function(value, last) cummax(c(0, diff(value)) * (value > last))
  below <- rev(above(-rev(value), -min(others)))
  pmax(above(value, max(others)), ifelse(value > 0 & min(others) < 100, 0, below))
}
