# Which numbers of a column are codes for missing data: those that are written as codes are, and out of reach of all others. Where only one of
# both is sure, or a single row has it, a number is doubtful: it may be a value.

# 9, 99 and 999, 95 to 98 before them, 77, 888 and 555, 9.99 and 99.9. Below 0 also -1 to -4 and -10, as biobanks have them.
WRITTEN <- "^-?(7+|8+|9+[5-8]?|555+|99+[.]9*[5-9]|9[.]99)$|^-([1-4]|10)$"

tv_written_as_code <- function(values) grepl(WRITTEN, sprintf("%.15g", values))

# The codes among these numbers, and the doubtful ones.
tv_codes_apart <- function(values) {
  values <- values[is.finite(values)]
  value <- sort(unique(values))
  count <- tabulate(match(values, value))
  written <- value %in% codes_at_the_ends(value)
  odd <- c(odd_ends(value[!written], count[!written]), heap_among(value, count))
  others <- value[!written & !value %in% odd]
  if (!any(written) || length(others) < 2) return(list(codes = numeric(0), doubtful = odd))

  gap <- widest_gap(value, others)
  step <- max(diff(others))
  below <- value < 0 & min(others) >= 0
  # 9 is two steps beyond a scale that ends at 7, and four beyond one that ends at 5. Who never is below 0 may be -1 after all, but hardly -9.
  near <- written & (gap >= 2 * step | below & !goes_on_below(value, others))
  out_of_reach <- written & (gap >= 4 * step | below & value < -4)
  # One person may be 99 years old, but not 999, and nobody is -99.
  far_out <- written & (gap >= 10 * diff(range(others)) | below & value < -10)

  codes <- far_out | out_of_reach & any(count[out_of_reach] > 1)
  doubtful <- value %in% odd | out_of_reach | near & sum(count[near]) > 1
  list(codes = value[codes], doubtful = value[doubtful & !codes])
}

# To look at thousands of numbers takes long. 7 and 8 are codes only beside 9.
codes_at_the_ends <- function(value) {
  ends <- c(utils::head(value, 20), utils::tail(value, 20))
  codes <- ends[tv_written_as_code(ends)]
  codes[!abs(codes) %in% 7:8 | (9 * sign(codes)) %in% codes]
}

# Several people with a height of 0, or with 101 beside 0 to 4, hardly have that value, however it is written. But doses grow tenfold, and
# what a quarter of the rows have is a value.
odd_ends <- function(value, count) {
  last <- length(value)
  if (last < 4) return(NULL)
  step <- diff(value)
  odd <- c(value[1] == 0 && step[1] >= 4 * max(step[-1]), step[last - 1] >= 10 * (value[last - 1] - value[1]))
  ends <- c(1, last)[odd]
  value[ends[count[ends] > 1 & count[ends] < sum(count) / 4]]
}

# Measures hardly repeat: among thousands, 999 shows by how many have it.
heap_among <- function(value, count) {
  most <- which.max(count)
  if (length(value) > 2 && value[most] > 99 && count[most] > 2 * max(count[-most]) && tv_written_as_code(value[most])) value[most]
}

# How wide the widest gap is between each number and the others.
widest_gap <- function(value, others) {
  above <- function(value, last) cummax(c(0, diff(value)) * (value > last))
  pmax(above(value, max(others)), rev(above(-rev(value), -min(others))))
}

# Changes have neighbours there, and scales may lie around 0.
goes_on_below <- function(value, others) any(diff(value[value > -5 & value < 0]) == 1) || max(others) <= 2
