# Which numbers of a column may be codes by their place: those that stand apart from all others and look like codes.

# The different numbers among these, from the smallest to the largest, and how often each is there.
tv_answers <- function(values) {
  runs <- rle(sort(values[is.finite(values)]))
  list(value = runs$values, count = runs$lengths)
}

# 7 to 9; 77, 88 and 95 to 99, and so on with more digits, also as 99.9; 555; below 0 every digit.
tv_looks_like_code <- function(value) {
  digits <- gsub("[^0-9]", "", written(abs(value)))
  whole <- value == trunc(value)
  ifelse(whole, grepl("^(5{3,}|7+|8+|9+|9+[5-8])$", digits) | value < 0 & nchar(digits) == 1, grepl("^(7{3,}|8{3,}|9{3,}[5-8]?)$", digits))
}

written <- function(values) sprintf("%.15g", values)
only_nines <- function(values) all(grepl("^9+([.]9+)?$", written(values)))

# The numbers at either end that look like codes and that the others have less chance than "limit" to reach.
tv_codes_apart <- function(answers, limit) {
  codes <- numeric(0)
  repeat {
    below <- list(value = -rev(answers$value), count = rev(answers$count))
    found <- c(codes_above(answers, 1, limit), codes_above(below, -1, limit))
    if (length(found) == 0) return(codes)
    codes <- c(codes, found)
    answers <- lapply(answers, `[`, !answers$value %in% found)
  }
}

# Of the largest numbers the few that are codes: those that the others have least chance to reach. With "side" -1 all numbers have
# changed their sign, and only those that were below 0 count: where there are but three, -10 may be a code, and so may what several have.
codes_above <- function(answers, side, limit) {
  ends <- rev(utils::tail(answers$value, max(0, min(10, length(answers$value) - 2))))
  three <- side < 0 && sum(answers$value > 0) <= 3
  whole <- ends == trunc(ends) & (ends <= 10 | answers$count[match(ends, answers$value)] > 1)
  ends <- ends[cumsum(ends <= 0 | !(tv_looks_like_code(side * ends) | three & whole)) == 0]
  chance <- vapply(ends, function(from) {
    far <- lapply(answers, `[`, answers$value >= from)
    others <- lapply(answers, `[`, answers$value < from)
    if (goes_on(others, far)) return(1)
    if (side < 0 && max(others$value) <= 0) chance_below_zero(others, far) else chance_beyond(others, far)
  }, 0)
  if (any(chance < limit)) side * ends[seq_len(which.min(chance))]
}

# Whether the far numbers go on as the others do: -1 and -2 below 0; 7 or 8 with at most one place left out before it; 7 as the last of
# planned days, which as many have as the others; or a plan gives every place the same number.
goes_on <- function(others, far) {
  steps <- diff(c(max(others$value), far$value))
  counts <- c(others$count, far$count)
  first <- far$value[1]
  first == 1 && length(steps) > 1 && all(steps == 1) || first %in% 7:8 && sum(steps) <= length(steps) + 1 ||
    first == 7 && steps[1] <= 1 + diff(range(others$value)) && far$count[1] > mean(others$count) / 2 ||
    length(counts) > 3 && counts[1] > 1 && all(counts == counts[1])
}

# The chance that the others reach these few numbers by themselves.
chance_beyond <- function(others, far) {
  gap <- far$value[1] - max(others$value)
  # Codes are put where no value can be. A question that wasn't for all has more of them than answers; next to the others lies the
  # best mark, which most may well have.
  outside <- gap >= max(2, diff(range(others$value)))
  most <- sum(far$count) > sum(others$count)
  if (outside && most && (length(far$value) == 1 || far$value[1] > 100)) return(0)
  if (most || gap <= max(widest_gap(others), 0.03 * max(others$value))) return(1)
  # Somebody may well be 88 or 97 where others are 70.
  if (far$value[1] %in% 11:98 && far$value[1] < 1.5 * max(others$value)) return(1)
  usual <- if (!outside) 1 else if (far$value[1] > 10 && only_nines(far$value)) 0.02 else if (others$value[1] >= 0 && far$value[1] < 10) 0.1 else 1
  chance_of_tail(others, far) * min(1, 7 / (far$value[1] - median_of(others))) * usual
}

# The same below 0 where no other number is. All numbers have changed their sign.
chance_below_zero <- function(others, far) {
  gap <- far$value[1] - max(others$value)
  if (gap >= 2 && (only_nines(far$value) || far$value[1] > 10 && only_nines(max(far$value)))) return(0)
  places <- length(others$value)
  two <- length(far$value) <= 2
  # Measures thin out below 0: a heap there, of one number or two, is a code, unless a short scale begins with it.
  next_to <- sum(utils::tail(others$count, length(far$value)))
  heap <- if (two && places > 4) stats::pbinom(sum(far$count) - 1, sum(far$count) + next_to, 0.5, lower.tail = FALSE) / 20 else 1
  few <- sum(far$count) <= sum(others$count) / 6
  if (sum(far$count) > sum(others$count) || !few && gap <= widest_gap(others)) return(heap)
  # Answers of yes and no don't go below 0.
  if (few && two && places == 2 && !2 %in% far$value) return(0)
  reach <- max(others$value) - min(median_of(others), max(others$value) - step_of(others))
  chance_of_tail(others, far) * min(1, 7 / reach) * (if (few && two && places > 5 && far$value[1] == 1) 0.01 else 0.1)
}

# Among the higher half.
widest_gap <- function(answers) max(0, diff(answers$value)[answers$value[-1] >= median_of(answers)])

# The chance that nobody is between the others and the far ones, nor further away, if so many fewer are left from one place to the next
# as between the middle and the edge; of skewed measures the logarithms tell it.
chance_of_tail <- function(others, far) {
  edge <- max(others$value)
  lowest <- others$value[1]
  middle <- median_of(others)
  n_far <- sum(far$count)
  step <- step_of(others)
  skewed <- length(others$value) > 4 && edge - middle > 2 * (middle - lowest)
  scale <- if (skewed) function(value) log1p(pmax(0, value - lowest)) else identity
  reach <- scale(edge) - scale(min(middle, edge - step))
  left <- function(from, to) (1 + sum(others$count) / 2 / n_far)^(-max(0, scale(to) - scale(from)) / reach)
  nobody_further <- if (length(far$value) == 1) (1 - left(far$value, far$value + max(1, step)))^(n_far - 1) else 1
  left(edge, far$value[1] - step)^n_far * nobody_further
}

step_of <- function(answers) stats::median(diff(answers$value))

median_of <- function(answers) {
  below <- cumsum(answers$count)
  half <- sum(answers$count) / 2
  mean(answers$value[c(which(below >= half)[1], which(below > half)[1])])
}
