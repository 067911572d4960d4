# Which numbers of a column are codes for missing data: those that are written as one, and out of reach of all others. In doubt a number stays
# and is named.
#
#                  several rows have it       a single one has
#   is left out    four steps beyond these    ten times as far beyond them as they span
#   is named       two steps                  as far as they span
#
# A step is as far as any of the others is from the next: 9 is four beyond a scale that ends at 5, and two beyond one that ends at 7. One person
# may be 99 years old, but not 999.

CODES <- c(7:9, 77, 88, 555, 777, 888, 7777, 8888, outer(10^(2:12), 1:5, "-"), 9.99, 99.9, 99.98, 99.99, 999.9, 999.99)

# Biobanks also have -1 to -4 and -10.
tv_written_as_code <- function(values) abs(values) %in% CODES | values %in% -c(1:4, 10)

# The codes among these numbers, and the doubtful ones.
tv_codes_apart <- function(values) {
  values <- values[is.finite(values)]
  value <- sort(unique(values))
  rows <- tabulate(match(values, value))
  written <- is_code(value, rows)
  odd <- far_above(value, rows) & !written
  others <- value[!written & !odd & value != 0]
  if (length(others) < 2) others <- value[!written]
  if (length(others) < 2) return(list())

  gap <- widest_gap(value, others)
  # 99 is a code below heights of three digits, but 88 is a value below saturations of two.
  digits <- function(numbers) floor(log10(abs(numbers)))
  gap[value > 0 & value < min(others) & digits(value) == digits(min(others))] <- 0
  step <- max(diff(others))
  span <- diff(range(others))
  several <- function(some) any(rows[some] > 1)
  # What a quarter of the rows have is a value.
  rare <- rows < sum(rows) / 4
  # Who is never below 0 may be -1 to -4 after all, as those are who got a little worse, and good ears hear -10 dB. Nobody is -99.
  below <- value < 0 & value != -10 & min(others) >= 0 & !any(diff(value[value %in% -4:-1]) == 1)
  far <- written & (gap >= 4 * step | below & value < -4)
  near <- written & rare & (gap >= 2 * step | below)
  codes <- far & (several(far) | gap >= 10 * span | below & value < -10)
  # Several people who weigh 0 hardly do: it is as far from all weights as any two of these, and as ten usually are.
  zero <- value == 0 & rare & rows > 1 & gap >= max(step, 10 * stats::median(diff(others)))
  doubtful <- near & several(near) | far & (gap >= span | below) | zero | odd & sum(rows[odd]) > 1
  list(codes = value[codes], doubtful = value[doubtful & !codes])
}

# Which numbers are written as codes. 7 and 8 are some only beside 9, and neighbours that most rows have are values, as saturations from 95 to 99.
is_code <- function(value, rows) {
  written <- tv_written_as_code(value) & (!abs(value) %in% 7:8 | (9 * sign(value)) %in% value)
  high <- written & value > max(-Inf, value[!written])
  written & !(high & any(diff(value[high]) == 1) & sum(rows[high]) > sum(rows) / 2)
}

# Which few numbers are ten times as far above all others as these span, however they are written: heights in centimetres among some in metres.
far_above <- function(value, rows) {
  out <- c(FALSE, diff(value) >= 10 * (value[-length(value)] - value[1])) & rev(cumsum(rev(rows))) < sum(rows) / 10
  # Doses grow tenfold, too.
  cumsum(out & seq_along(value) > 3) > 0
}

# How wide the widest gap is between each number and the others.
widest_gap <- function(value, others) {
  above <- function(value, last) cummax(c(0, diff(value)) * (value > last))
  pmax(above(value, max(others)), rev(above(-rev(value), -min(others))))
}
