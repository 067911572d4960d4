# Which numbers of a column are codes for missing data: those that are written as codes are, and lie as far from all others as these span.
# Doubtful is what only one row has, unless it is ten times as far, and what several have beyond a gap twice as wide as any other.

# 9, 99 and 999, 95 to 98 before them, 77 and 888, 9.99 and 99.9, and below 0 also -1 to -4 and -10.
WRITTEN <- "^-?(7+|8+|9+[5-8]?|555+|99+[.]9*[5-9]|9[.]99)$|^-([1-4]|10)$"

tv_written_as_code <- function(values) grepl(WRITTEN, sprintf("%.15g", values))

# The codes among these numbers, and the doubtful ones.
tv_codes_apart <- function(values) {
  values <- values[is.finite(values)]
  value <- sort(unique(values))
  n <- length(value)
  none <- list(codes = numeric(0), doubtful = numeric(0))
  if (n < 3) return(none)
  count <- tabulate(match(values, value), n)
  # Codes stand at the ends, and to look at thousands of numbers takes long. 7 and 8 are codes only beside 9.
  written <- pmin(seq_len(n), n:1) <= 20
  written[written] <- tv_written_as_code(value[written])
  written <- written & (!abs(value) %in% 7:8 | 9 %in% abs(value))
  # Who answers 1, 2 and 4 may have been asked from 1 to 5, and week 96 follows week 48.
  span <- function(others) max(diff(range(others)), 4 * max(diff(others)))
  # Nobody is 0 cm tall, and several people with 101 beside 0 to 4 hardly have that value either.
  far <- outside(value, written | value == 0, span)
  odd <- count > 1 & value %in% value[c(1, n)]
  very_far <- outside(value, written | odd, function(others) 10 * span(others))
  # One person may be 99 years old, but nobody is -9.
  codes <- far & written & (sum(count[far]) > 1 | very_far | value < -4)
  rest <- which(!far & value >= 0)
  # The weeks or doses of a plan have about as many people each, and unlike answers they aren't neighbours.
  if (min(count) > max(2, max(count) / 2) && any(diff(value[rest]) != 1)) return(none)
  wide <- rest[outside(value[rest], written[rest], function(others) 2 * max(diff(others)))]
  if (sum(count[wide]) == 1) wide <- NULL
  below <- below_zero(value[!far], count[!far], written[!far])
  # Measures hardly repeat: among thousands, 999 shows by how many have it.
  most <- which.max(count)
  heap <- if (value[most] > 99 && count[most] > 2 * max(count[-most]) && tv_written_as_code(value[most])) most
  codes <- c(value[codes], below$codes)
  list(codes = codes, doubtful = setdiff(c(value[far | very_far], value[c(wide, heap)], below$doubtful), codes))
}

# Marks the numbers around the fewest others that are so far away from these.
outside <- function(value, may_be, reach) {
  n <- length(value)
  if (n < 3 || !any(may_be[c(1, n)])) return(logical(n))
  below <- 0:sum(cumprod(may_be))
  above <- 0:sum(cumprod(rev(may_be)))
  from <- rep(below + 1, length(above))
  to <- rep(n - above, each = length(below))
  gap <- c(Inf, diff(value), Inf)
  gap <- pmin(gap[from], gap[to + 1])
  for (i in order(to - from)) if (from[i] < to[i] && gap[i] >= reach(value[from[i]:to[i]])) break
  seq_len(n) < from[i] | seq_len(n) > to[i]
}

# Below measures that are never below 0 codes need not be as far. But -1 to -4 are values where the others go on there without a gap: several of
# them, or one that ends a tail, which no more people have than the next number, and that is no common one.
below_zero <- function(value, count, written) {
  below <- value < 0
  others <- value[!below]
  if (!any(below) || length(others) < 2 || !all(written[below])) return(NULL)
  near <- below & value > -5
  ends <- c(count[near][1], count[!below][1], max(count) / 2)
  goes_on <- any(near) && others[1] - max(value[near]) <= 2 * max(diff(others)) && (sum(near) > 1 || !is.unsorted(ends))
  found <- below & !(goes_on & near)
  several <- count[found] > 1
  if (!goes_on && any(value[found] < -10 | value[found] < -4 & several)) return(list(codes = value[found]))
  if (any(several) || !goes_on && any(value[found] < -4)) list(doubtful = value[found])
}
