# Tests by rearrangement for many places at once, such as voxels: what a linear model leaves unexplained under the null
# hypothesis is shuffled, or changes its sign, and the effect is estimated anew (Freedman and Lane 1983, Winkler 2014).

# The ways to rearrange the rows of a design, at most "n" and the observed order first: "order", a column of row numbers
# for each, and "sign", 1 and -1 in the same places. Schemes are "permutacao", "sinal" and "ambos". With "blocks" (a value
# for each row) rows stay within their block, and a block's signs change together.
#
# "possible" tells how many there are that give the design something else; when that is at most "n", each comes once.
tv_rearrangements <- function(design, n, seed, scheme = "permutacao", blocks = NULL) {
  count <- nrow(design)
  block <- if (is.null(blocks)) rep(1L, count) else match(blocks, unique(blocks))
  unit <- if (is.null(blocks)) seq_len(count) else block
  rows <- apply(signif(design, 10), 1, paste, collapse = " ")
  alike <- match(rows, unique(rows))
  orders <- if (scheme == "sinal") 1 else exp(sum(lfactorial(table(block))) - sum(lfactorial(table(block, alike))))
  signs <- if (scheme == "permutacao") 1 else 2^max(unit)
  possible <- round(orders * signs)

  order <- matrix(seq_len(count), count, min(n, possible))
  sign <- matrix(1, count, ncol(order))
  if (possible <= n) {
    parts <- if (orders > 1) lapply(split(seq_len(count), block), all_orders, alike)
    turns <- if (signs > 1) lapply(split(seq_len(count), unit), function(rows) cbind(rows, -rows))
    parts <- c(parts, turns)
    choice <- expand.grid(lapply(parts, function(part) seq_len(ncol(part))))
    for (i in seq_along(parts)) {
      rows <- sort(abs(parts[[i]][, 1]))
      chosen <- parts[[i]][, choice[[i]], drop = FALSE]
      if (i > length(parts) - length(turns)) sign[rows, ] <- sign(chosen) else order[rows, ] <- chosen
    }
  } else {
    set.seed(seed)
    for (i in seq_len(n)[-1]) {
      if (orders > 1) order[order(block), i] <- order(block, stats::runif(count))
      if (signs > 1) sign[, i] <- sample(c(-1, 1), max(unit), TRUE)[unit]
    }
  }
  list(order = order, sign = sign, possible = possible)
}

# Each order of some rows that differs, the given one first, when those that are "alike" may change places.
all_orders <- function(rows, alike) {
  label <- alike[rows]
  arrange <- function(labels) {
    if (length(labels) == 1) return(matrix(labels))
    do.call(cbind, lapply(unique(labels), function(first) {
      rbind(first, arrange(labels[-match(first, labels)]), deparse.level = 0)
    }))
  }
  found <- arrange(label)
  found <- found[, order(colSums(found != label) > 0), drop = FALSE]
  array(apply(found, 2, function(labels) rows[order(label)][order(order(labels))]), dim(found))
}

# A linear model at many places: "data" has a row for each observation and a column for each place, "contrast" a number for
# each column of the design. Gives for each place the estimate, its standard error ("error") and t, with "df"; and what
# tv_rearranged_t() needs.
tv_fit_places <- function(data, design, contrast) {
  parts <- qr(design)
  df <- nrow(design) - parts$rank
  # The estimate is the data times these weights, which stand at right angles to all that the contrast leaves out.
  weights <- qr.Q(parts) %*% backsolve(qr.R(parts), contrast[parts$pivot], transpose = TRUE)
  size <- sqrt(sum(weights^2))
  # What the design can do while the contrast is 0. Columns that the contrast doesn't name stay as they are.
  one <- which.max(abs(contrast))
  others <- design[, -one, drop = FALSE] - design[, one] %o% (contrast[-one] / contrast[one])
  nuisance <- if (ncol(others)) qr.Q(qr(others)) else others
  rest <- data - nuisance %*% crossprod(nuisance, data)
  length <- sqrt(colSums(rest^2))
  rest <- rest / rep(pmax(length, 1e-300), each = nrow(rest))
  along <- as.vector(weights) / size
  effect <- as.vector(crossprod(rest, along))
  error <- length * sqrt(pmax(1 - effect^2, 0) / df) * size
  list(
    estimate = effect * length * size, error = error, t = t_of(effect, 0, df), df = df,
    rest = rest, effect = along, nuisance = nuisance
  )
}

# The t that rearrangements give at each place: a column for each of the numbers "which".
tv_rearranged_t <- function(fit, rearrangements, which) {
  order <- rearrangements$order[, which, drop = FALSE]
  sign <- rearrangements$sign[, which, drop = FALSE]
  moved <- function(column) array(column[order], dim(order)) * sign
  effect <- crossprod(fit$rest, moved(fit$effect))
  explained <- 0
  for (i in seq_len(ncol(fit$nuisance))) {
    column <- moved(fit$nuisance[, i])
    # A column that the rearrangement leaves as it is, such as a constant, explains nothing more.
    if (any(abs(column - fit$nuisance[, i]) > 1e-12)) explained <- explained + crossprod(fit$rest, column)^2
  }
  t_of(effect, explained, fit$df)
}

t_of <- function(effect, explained, df) effect * sqrt(df / pmax(1 - explained - effect^2, 1e-300))

# What "score" (a function of a map of t, and of what follows) gives for each rearrangement: a matrix with a column for each
# of its numbers, such as the map's maximum, and a row for each rearrangement, the observed order first.
tv_rearranged_scores <- function(fit, rearrangements, score, ..., told = function(share) NULL) {
  n <- ncol(rearrangements$order)
  at_once <- max(1, min(50, 2e6 %/% ncol(fit$rest)))
  work <- function(part, model, ways, size, ...) scores_of(part, model, ways, size, score, ...)
  # R compiles what it meets again.
  for (i in 1:3) {
    started <- proc.time()[["elapsed"]]
    work(1, fit, rearrangements, at_once, ...)
  }
  # Other processes are worth their start only for work of some seconds.
  long <- n * (proc.time()[["elapsed"]] - started) > 8
  parts <- if (long) unname(split(seq_len(n), ceiling(seq_len(n) * 40 / n))) else list(seq_len(n))
  do.call(rbind, tv_parallel(parts, work, fit, rearrangements, at_once, ..., told = told))
}

scores_of <- function(which, fit, rearrangements, at_once, score, ...) {
  blocks <- split(which, ceiling(seq_along(which) / at_once))
  do.call(rbind, lapply(blocks, function(some) {
    maps <- tv_rearranged_t(fit, rearrangements, some)
    do.call(rbind, lapply(seq_along(some), function(i) score(maps[, i], ...)))
  }))
}

# The p of each value, corrected for all places: the share of rearrangements whose maximum is as great.
tv_corrected_p <- function(values, maxima) {
  # The same arrangement may give a number that differs in its last digits.
  below <- findInterval(values * (1 - 1e-9), sort(maxima), left.open = TRUE)
  (length(maxima) - below) / length(maxima)
}

# How small the p of any of several tests must be, so that all together find something by chance in no more than "alpha" of
# cases. "maxima" has a row for each rearrangement and a column for each test.
tv_joint_level <- function(maxima, alpha) {
  p <- apply(maxima, 2, function(values) tv_corrected_p(values, values))
  least <- sort(apply(p, 1, min))
  passing <- findInterval(least * (1 + 1e-9), least) / length(least)
  max(0, least[passing <= alpha * (1 + 1e-9)])
}
