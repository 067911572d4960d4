# One row that turns a result round, as a mistyped value does, or a few with one value far from all others.

# The row that alone decides how the outcome "y" goes with a column of the design "x" (which holds the constant too). Without
# it the slope or the correlation, after the other columns, would be another by a third, and beyond what the 95 % interval of
# the other rows allows. NULL when there is none, else list(row, slope, r): slope and correlation with it ("all") and
# without, where nothing may be left to estimate (NA).
#
# With "together" several rows may be the answer: equal ones apart from all others hide one another.
tv_deciding_row <- function(y, x, column = ncol(x), together = FALSE) {
  others <- qr(x[, -column, drop = FALSE])
  df <- length(y) - others$rank - 2
  if (df < 3) return(NULL)
  basis <- qr.Q(others)[, seq_len(others$rank), drop = FALSE]
  outcome <- drop(y - basis %*% crossprod(basis, y))
  own <- drop(x[, column] - basis %*% crossprod(basis, x[, column]))
  lost <- 1 - rowSums(basis^2)
  # Who is alone in a category says nothing of the rest.
  lost <- replace(1 / lost, lost <= 1e-9, 0)
  without <- function(a, b) sum(a * b) - a * b * lost
  xx <- c(sum(own^2), without(own, own))
  xy <- c(sum(own * outcome), without(own, outcome))
  yy <- c(sum(outcome^2), without(outcome, outcome))
  constant <- xx < 1e-9 * xx[1] | yy < 1e-9 * yy[1]
  slope <- replace(xy / xx, constant, NA)
  r <- replace(pmin(pmax(xy / sqrt(xx * yy), -1 + 1e-9), 1 - 1e-9), constant, NA)

  pull <- function(estimate, error) {
    moved <- abs(estimate[1] - estimate[-1])
    replace(moved / error, moved <= pmax(abs(estimate[1]), abs(estimate[-1])) / 3, 0)
  }
  error <- sqrt(pmax(0, yy / xx - slope^2) / df)[-1]
  pulls <- pmax(
    pull(slope, stats::qt(0.975, df) * error), pull(atanh(r), stats::qnorm(0.975) / sqrt(df - 1))
  )
  pulls[constant[-1]] <- Inf
  row <- which.max(pulls)
  if (length(row) && pulls[row] > 1) {
    return(list(row = row, slope = c(all = slope[1], without = slope[row + 1]), r = c(all = r[1], without = r[row + 1])))
  }
  for (rows in if (together) list(tv_rows_apart(x[, column]), tv_rows_apart(y))) {
    found <- if (length(rows)) without_rows(y, x, column, rows)
    if (is.null(found)) next
    moved <- max(
      pull(c(slope[1], found$slope), stats::qt(0.975, df) * found$error),
      pull(atanh(c(r[1], found$r)), stats::qnorm(0.975) / sqrt(df - 1))
    )
    if (moved > 1) return(list(row = rows, slope = c(all = slope[1], without = found$slope), r = c(all = r[1], without = found$r)))
  }
}

# Slope, its error and correlation of the other rows; NULL when nothing is left to estimate.
without_rows <- function(y, x, column, rows) {
  others <- qr(x[-rows, -column, drop = FALSE])
  outcome <- qr.resid(others, y[-rows])
  own <- qr.resid(others, x[-rows, column])
  df <- length(outcome) - others$rank - 1
  if (df < 3 || sum(own^2) < 1e-9 * sum(x[, column]^2) || sum(outcome^2) == 0) return(NULL)
  slope <- sum(own * outcome) / sum(own^2)
  error <- sqrt(max(0, sum(outcome^2) / sum(own^2) - slope^2) / df)
  list(slope = slope, error = error, r = sum(own * outcome) / sqrt(sum(own^2) * sum(outcome^2)))
}

# The few rows, two or more, with one value at an end that stands apart: alone below 0, or with a wider gap to the others than any
# between these. None where there are no such.
tv_rows_apart <- function(values) {
  for (end in range(values, na.rm = TRUE)) {
    rows <- which(values == end)
    if (length(rows) < 2 || length(rows) > length(values) / 10) next
    others <- sort(unique(values[-rows]))
    if (length(others) < 2) next
    if (end < 0 && others[1] >= 0 || min(abs(end - others)) > max(diff(others))) return(rows)
  }
  integer(0)
}

# The same for means of groups, as tv_groups() took them from these columns: says first which row decides how two of them differ.
tv_tell_deciding_value <- function(data, variable, group, groups) {
  label <- tv_labels(data[[group]])
  place <- match(label, names(groups))
  if (all(is.na(place))) place <- match(paste(group, "=", label), names(groups))
  for (pair in utils::combn(length(groups), 2, simplify = FALSE)) {
    used <- data[place %in% pair & !is.na(data[[variable]]), , drop = FALSE]
    second <- place[place %in% pair & !is.na(data[[variable]])] == pair[2]
    found <- tv_deciding_row(used[[variable]], cbind(1, second), together = TRUE)
    if (is.null(found)) next
    difference <- tv_number(found$slope)
    return(tv_tell_deciding_row(used, found$row, c(group, variable), paste0(
      "a diferença de médias (", paste(rev(names(groups)[pair]), collapse = " \u2212 "), ") seria de ", difference[2],
      ", e não de ", difference[1]
    )))
  }
}

# The same for a regression whose every fit takes time: says first which row decides how a predictor counts. "fit" gives
# coefficients and variance of the model on some rows of the predictors "x", whose columns are called like those of "data" where
# they are numbers. "outcome" names the outcome's columns, "effect" and "scale" tell how people read a coefficient. In
# "measured" gaps are still open that somebody's value may have filled in "data".
tv_tell_deciding_case <- function(data, x, outcome, fit, effect, scale = identity, measured = data) {
  suspects <- function(distance) if (max(distance) > 0.1 * sum(distance)) which.max(distance)
  together <- function(name) Filter(length, list(tv_rows_apart(measured[[name]])))
  numbers <- Filter(function(name) is.numeric(data[[name]]) && length(unique(data[[name]])) > 2, c(colnames(x), outcome))
  far <- unlist(lapply(intersect(outcome, numbers), function(name) suspects((data[[name]] - mean(data[[name]]))^2)))
  all <- NULL
  for (name in intersect(colnames(x), numbers)) {
    own <- qr.resid(qr(cbind(1, x[, colnames(x) != name])), x[, name])
    for (row in unique(c(suspects(own^2), far, together(name), unlist(lapply(intersect(outcome, numbers), together), FALSE)))) {
      if (is.null(all)) all <- fit(seq_len(nrow(x)))
      # Without this row the model may have no end.
      rest <- tryCatch(fit(-row), error = function(e) NULL)
      if (is.null(rest)) next
      place <- match(name, colnames(x))
      found <- c(all$coefficients[[place]], rest$coefficients[[place]])
      moved <- abs(diff(found)) / max(stats::qnorm(0.975) * sqrt(diag(as.matrix(rest$variance))[place]), max(abs(found)) / 3)
      if (!isTRUE(moved > 1)) next
      told <- tv_number(scale(found))
      return(tv_tell_deciding_row(data, row, c(intersect(colnames(x), numbers), outcome), paste0(
        effect, " de “", name, "” seria de ", told[2], ", e não de ", told[1]
      )))
    }
  }
}

# Says so first, by the row's number in the table: "data" are the rows in use, "columns" those whose values may be mistyped,
# and "changed" is what would be otherwise, as in "a correlação seria de 0,77, e não de 0,19". Several rows are told by the values
# that they have in common.
tv_tell_deciding_row <- function(data, row, columns, changed) {
  values <- unlist(lapply(columns, function(name) {
    value <- unique(data[[name]][row])
    if (length(value) == 1) paste(name, "=", if (is.numeric(value)) tv_number(value, 6) else value)
  }))
  values <- paste0(" (", paste(values, collapse = "; "), ")")
  if (length(row) > 1) {
    return(tv_warn_first(
      length(row), " linhas da tabela", values, " decidem juntas: sem elas, ", changed, ". Confira se não é um código de dado ausente. ",
      "São as linhas ", tv_listed(rownames(data)[row], 10), "."
    ))
  }
  tv_warn_first(
    "A linha ", rownames(data)[row], " da tabela", values, " decide sozinha: sem ela, ", changed,
    ". Confira se não há nela um erro de digitação."
  )
}
