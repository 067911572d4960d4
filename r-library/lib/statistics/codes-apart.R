# Which numbers of a column are codes for missing data. A code is written as codes are, and lies at least as far from all others as these
# span. One that lies half as far is doubtful, and so are several 0, or several equal whole numbers, however written, that lie more than
# four times as far, since dilutions and doses double.

# 9, 99 and 999, 95 to 98 before them, 77 and 888, 9.99 and 99.9. Below 0 every digit is used, and -10.
WRITTEN <- "^-?(7+|8+|9+[5-8]?|555+|99+[.]9*[5-9]|9[.]99)$|^-([1-6]|10)$"

tv_written_as_code <- function(values) grepl(WRITTEN, sprintf("%.15g", values))

# The codes among these numbers, and the doubtful ones.
tv_codes_apart <- function(values) {
  value <- sort(unique(values[is.finite(values)]))
  count <- tabulate(match(values, value))
  found <- list(codes = numeric(0), doubtful = numeric(0))
  if (length(value) < 3) return(found)
  repeat {
    ends <- c(far_numbers(value, count), far_numbers(rev(value), rev(count)))
    if (length(ends) == 0) break
    furthest <- ends[[which.max(vapply(ends, `[[`, 0, "distance"))]]
    found[[furthest$kind]] <- c(found[[furthest$kind]], furthest$numbers)
    count <- count[!value %in% furthest$numbers]
    value <- setdiff(value, furthest$numbers)
  }
  # Measures hardly repeat: among thousands, 999 shows by how many have it.
  heap <- value[which.max(count)]
  if (heap > 99 && tv_written_as_code(heap) && max(count) > 2 * max(count[value != heap])) found$doubtful <- c(found$doubtful, heap)
  found
}

# What lies before a gap, from this end of the column on, and is a code or doubtful.
far_numbers <- function(value, count) {
  first <- utils::head(value, 10)
  # 7 and 8 are codes only beside 9.
  written <- tv_written_as_code(first) & (9 %in% value | !first %in% 7:8)
  if (!written[1] && count[1] == 1) return(NULL)
  # Answers are neighbours. The weeks or doses of a plan aren't, and have about as many people each.
  is_plan <- min(count) > max(2, max(count) / 2) && any(abs(diff(value[-1])) > 1)
  Filter(length, lapply(seq_len(min(max(1, sum(cumsum(!written) == 0)), length(value) - 2)), function(last) {
    far <- value[seq_len(last)]
    others <- value[-seq_len(last)]
    gap <- abs(others[1] - value[last])
    steps <- abs(diff(others))
    # Few different answers may come from a scale of five.
    distance <- gap / max(4 * min(1, steps), sum(steps))
    # The weeks of a plan may double.
    apart <- gap > max(steps) && !all(c(far[1], others[1]) == 2 * others[1:2])
    cells <- count[seq_len(last)]
    is_common <- is_plan || sum(cells) >= sum(count) / 3
    kind <- if (written[1] && all(far < 0)) kind_below_zero(far, others, distance, apart, cells)
    # Nor are children of 7 where another is 9.
    else if (apart && written[1] && (9 %in% far || !far[1] %in% 7:8)) kind_above_zero(far, others, distance, cells, is_common)
    # A plan has such numbers, too, but for as many people as the others.
    else if (apart && far >= 0 && far %% 1 == 0 && distance > (if (far == 0) 0.5 else 4) && sum(cells) <= sum(count) / 10) "doubtful"
    if (length(kind)) list(numbers = far, distance = distance, kind = kind)
  }))
}

# One person's may be a value.
kind_of <- function(distance, lone = FALSE) {
  if (distance >= 1) { if (lone) "doubtful" else "codes" } else if (distance >= 0.5 && !lone) "doubtful"
}

kind_above_zero <- function(far, others, distance, cells, is_common) {
  # Beside yes and no.
  if (length(others) == 2 && all(others %in% 0:2)) return("codes")
  if (any(far > 99)) return(kind_of(distance))
  # One or two people may be that old or stay that long, but not six times as old or long as all others.
  if (all(cells == 1) && length(far) < 3) return(if (min(far) >= 6 * max(abs(others))) "codes" else kind_of(distance, TRUE))
  # What many have may be the best mark or a planned month.
  kind_of(if (is_common) distance / 4 else distance)
}

# Neighbours are values there, and so is -1 next to 0. Nothing in the column lies closer than neighbours, as in -3, -1, 1 and 3.
kind_below_zero <- function(far, others, distance, apart, cells) {
  alone <- all(others >= 0)
  repeated <- any(cells > 1)
  steps <- abs(diff(c(far, others)))
  if (any(steps[seq_along(far[-1])] <= max(1, min(steps)))) return(if (apart && alone && distance >= 1) "doubtful")
  if (alone && all(far < -10 | far == -9 & repeated)) return("codes")
  if (!alone && all(abs(far) < 7)) return(NULL)
  kind <- if (apart) kind_of(distance, !repeated && distance < 4 && all(far >= -10 & far != -9))
  if (!is.null(kind)) return(kind)
  # Several -1 are near to 1 where all whole numbers are there, but not where these are decimals.
  apart <- others[1] > 0 && (apart || steps[length(far)] > 4 * min(steps))
  if (alone && (-9 %in% far || length(far) > 1 && all(cells > 1) || repeated && apart || others[1] >= 10)) "doubtful"
}
