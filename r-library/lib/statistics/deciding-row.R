# One row that turns a result round, as a mistyped value does.

# The row that alone decides how the outcome "y" goes with a column of the design "x" (which holds the constant too). Without
# it the slope or the correlation, after the other columns, would be another by a third, and beyond what the 95 % interval of
# the other rows allows. NULL when there is none, else list(row, slope, r): slope and correlation with it ("all") and
# without, where nothing may be left to estimate (NA).
tv_deciding_row <- function(y, x, column = ncol(x)) {
  others <- qr(x[, -column, drop = FALSE])
  df <- length(y) - others$rank - 2
  if (df < 3) return(NULL)
  basis <- qr.Q(others)[, seq_len(others$rank), drop = FALSE]
  outcome <- drop(y - basis %*% crossprod(basis, y))
  own <- drop(x[, column] - basis %*% crossprod(basis, x[, column]))
  lost <- 1 - rowSums(basis^2)
  # Who is alone in a category says nothing of the rest.
  lost <- ifelse(lost > 1e-9, 1 / lost, 0)
  without <- function(a, b) sum(a * b) - a * b * lost
  xx <- c(sum(own^2), without(own, own))
  xy <- c(sum(own * outcome), without(own, outcome))
  yy <- c(sum(outcome^2), without(outcome, outcome))
  constant <- xx < 1e-9 * xx[1] | yy < 1e-9 * yy[1]
  slope <- ifelse(constant, NA, xy / xx)
  r <- ifelse(constant, NA, pmin(pmax(xy / sqrt(xx * yy), -1 + 1e-9), 1 - 1e-9))

  pull <- function(estimate, error) {
    moved <- abs(estimate[1] - estimate[-1])
    ifelse(moved > pmax(abs(estimate[1]), abs(estimate[-1])) / 3, moved / error, 0)
  }
  error <- sqrt(pmax(0, yy / xx - slope^2) / df)[-1]
  pulls <- pmax(
    pull(slope, stats::qt(0.975, df) * error), pull(atanh(r), stats::qnorm(0.975) / sqrt(df - 1))
  )
  pulls[constant[-1]] <- Inf
  row <- which.max(pulls)
  if (length(row) == 0 || pulls[row] <= 1) return(NULL)
  list(row = row, slope = c(all = slope[1], without = slope[row + 1]), r = c(all = r[1], without = r[row + 1]))
}

# The same for means of groups, as tv_groups() took them from these columns: says first which row decides how two of them differ.
tv_tell_deciding_value <- function(data, variable, group, groups) {
  label <- tv_labels(data[[group]])
  place <- match(label, names(groups))
  if (all(is.na(place))) place <- match(paste(group, "=", label), names(groups))
  for (pair in utils::combn(length(groups), 2, simplify = FALSE)) {
    used <- data[place %in% pair & !is.na(data[[variable]]), , drop = FALSE]
    second <- place[place %in% pair & !is.na(data[[variable]])] == pair[2]
    found <- tv_deciding_row(used[[variable]], cbind(1, second))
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
# they are numbers. "outcome" names the outcome's columns, "effect" and "scale" tell how people read a coefficient.
tv_tell_deciding_case <- function(data, x, outcome, fit, effect, scale = identity) {
  suspects <- function(distance) if (max(distance) > 0.1 * sum(distance)) which.max(distance)
  numbers <- Filter(function(name) is.numeric(data[[name]]) && length(unique(data[[name]])) > 2, c(colnames(x), outcome))
  far <- unlist(lapply(intersect(outcome, numbers), function(name) suspects((data[[name]] - mean(data[[name]]))^2)))
  all <- NULL
  for (name in intersect(colnames(x), numbers)) {
    own <- qr.resid(qr(cbind(1, x[, colnames(x) != name])), x[, name])
    for (row in unique(c(suspects(own^2), far))) {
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
# and "changed" is what would be otherwise, as in "a correlação seria de 0,77, e não de 0,19".
tv_tell_deciding_row <- function(data, row, columns, changed) {
  values <- vapply(columns, function(name) {
    value <- data[[name]][row]
    paste(name, "=", if (is.numeric(value)) tv_number(value, 6) else value)
  }, "")
  tv_warn_first(
    "A linha ", rownames(data)[row], " da tabela (", paste(values, collapse = "; "), ") decide sozinha: sem ela, ", changed,
    ". Confira se não há nela um erro de digitação."
  )
}
