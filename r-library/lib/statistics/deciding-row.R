# One row that turns a result round, as a mistyped value does.

# The row that alone decides how the outcome "y" goes with a column of the design "x" (which holds the constant too). Without
# it the slope or the correlation, after the other columns, would be another by a third, and beyond what the 95 % interval of
# the other rows allows. NULL when there is none, else list(row, slope, r): slope and correlation with it ("all") and
# without, where nothing may be left to estimate (NA).
tv_deciding_row <- function(y, x, column = ncol(x)) {
  others <- qr(x[, -column, drop = FALSE])
  df <- length(y) - others$rank - 2
  if (df < 3) return(NULL)
  outcome <- qr.resid(others, y)
  own <- qr.resid(others, x[, column])
  lost <- 1 - rowSums(qr.Q(others)[, seq_len(others$rank), drop = FALSE]^2)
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
