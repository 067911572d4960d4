# Which numbers of a column are codes for missing data. A code is written as codes are, and lies at least as far from all others as these
# span. One that lies half as far is doubtful, and so are several equal numbers, however written, that lie further than the others span.

# 9, 99 and 999, 95 to 98 before them, 77 and 888, 99.9. Below 0 every digit is used, and -10.
WRITTEN <- "^-?(7+|8+|9+[5-8]?|555+|99+[.]9*[5-9])$|^-([1-6]|10)$"

tv_written_as_code <- function(values) grepl(WRITTEN, sprintf("%.15g", values))

# The codes among these numbers, and the doubtful ones.
tv_codes_apart <- function(values) {
  runs <- rle(sort(values[is.finite(values)]))
  value <- runs$values
  count <- runs$lengths
  found <- list(codes = numeric(0), doubtful = numeric(0))
  if (length(value) < 3) return(found)
  repeat {
    ends <- c(far_numbers(value, count), far_numbers(rev(value), rev(count)))
    if (length(ends) == 0) break
    furthest <- ends[[which.max(vapply(ends, `[[`, 0, "distance"))]]
    found[[furthest$kind]] <- c(found[[furthest$kind]], furthest$numbers)
    left <- !value %in% furthest$numbers
    value <- value[left]
    count <- count[left]
  }
  # Measures hardly repeat: among thousands, 999 and -1 show by how many have them.
  most <- which.max(count)
  heap <- value[most]
  if (count[most] > 2 * max(count[-most]) && tv_written_as_code(heap) && (heap > 99 || heap < 0 && all(value[-most] > 0))) {
    found$doubtful <- c(found$doubtful, heap)
  }
  found
}

# What lies before a gap, from this end of the column on, and is a code or doubtful.
far_numbers <- function(value, count) {
  first <- utils::head(value, 10)
  # 7 and 8 are codes only beside 9.
  written <- tv_written_as_code(first) & (9 %in% value | !first %in% 7:8)
  if (!written[1] && count[1] == 1) return(NULL)
  found <- lapply(seq_len(min(max(1, sum(cumsum(!written) == 0)), length(value) - 2)), function(last) {
    far <- value[seq_len(last)]
    others <- value[-seq_len(last)]
    gap <- abs(others[1] - value[last])
    # Few different answers may come from a scale of five.
    distance <- gap / max(4, abs(others[1] - others[length(others)]))
    apart <- gap > max(abs(diff(others)))
    cells <- count[seq_len(last)]
    kind <- if (written[1] && all(far < 0)) kind_below_zero(far, others, distance, apart, any(cells > 1))
    else if (apart && written[1]) kind_above_zero(far, others, distance, cells, sum(cells) / sum(count))
    # A plan has such numbers, too, but for as many people as the others.
    else if (apart && far >= 0 && distance > 1 && sum(cells) <= sum(count) / 10) "doubtful"
    if (length(kind)) list(numbers = far, distance = distance, kind = kind)
  })
  Filter(length, found)
}

# What one or two people have has to lie further away: it may be an outlier.
kind_of <- function(distance, few = FALSE) {
  if (distance >= (if (few) 4 else 1)) "codes" else if (distance >= (if (few) 1 else 0.5)) "doubtful"
}

kind_above_zero <- function(far, others, distance, cells, share) {
  yes_and_no <- length(others) == 2 && all(others %in% 0:2)
  if (yes_and_no) return("codes")
  # What many have may be the best mark or a planned month.
  many <- all(far < 100) && share >= 1 / 3
  kind_of(if (many) distance / 4 else distance, all(far < 100) && all(cells == 1) && length(far) < 3)
}

# Neighbours are values there, and so is -1 next to 0.
kind_below_zero <- function(far, others, distance, apart, repeated) {
  alone <- all(others >= 0)
  nine <- -9 %in% far
  if (any(abs(diff(far[far >= -10])) == 1)) return(if (nine && apart && alone) "doubtful")
  if (alone && all(far < -10 | far == -9 & repeated)) return("codes")
  kind <- if (apart && (alone || any(far <= -7))) kind_of(distance, !(repeated || nine || any(far < -10)))
  if (is.null(kind) && alone && (nine || apart && (repeated && distance >= 0.25 || min(others) >= 10))) "doubtful" else kind
}
