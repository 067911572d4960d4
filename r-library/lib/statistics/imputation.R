# Missing cells of a table, filled several times by chained equations (van Buuren 2011): each column's gaps are drawn
# from a model of that column on all others, in turn, until the draws no longer depend on where they began. The versions
# differ by as much as nobody can know, and Rubin's rules carry that into the result.

# Fills the gaps of a data frame of numbers and texts "times" times, after "rounds" rounds through its columns. "method"
# is how numbers are drawn: "pmm" takes the value of one of the "donors" people who are expected to be nearest, "norm"
# adds noise to what is expected. Categories, and numbers with two values, are drawn by logistic regression. "shift" is
# added to each number drawn for the column of its name.
# Gives the completed tables (versions) and, for each column with gaps, the mean and the spread of what was drawn, a row
# for each round and a column for each version (trace).
tv_impute <- function(data, times, rounds, seed, method = "pmm", donors = 5, shift = NULL,
                      told = function(share) NULL) {
  columns <- lapply(data, impute_column)
  own <- rep(seq_along(columns), vapply(columns, function(column) ncol(column$terms(column$start)), 0L))
  gaps <- which(vapply(columns, function(column) any(column$gap), NA))
  trace <- lapply(columns[gaps], function(column) {
    list(mean = matrix(NA_real_, rounds, times), spread = matrix(NA_real_, rounds, times))
  })
  set.seed(seed)
  versions <- lapply(seq_len(times), function(version) {
    values <- lapply(columns, function(column) {
      known <- column$start[!column$gap]
      replace(column$start, column$gap, known[sample.int(length(known), sum(column$gap), replace = TRUE)])
    })
    terms <- do.call(cbind, Map(function(column, values) column$terms(values), columns, values))
    for (round in seq_len(rounds)) {
      for (i in gaps) {
        column <- columns[[i]]
        gap <- column$gap
        x <- cbind(1, terms[, own != i, drop = FALSE])
        y <- column$start[!gap]
        known <- x[!gap, , drop = FALSE]
        unknown <- x[gap, , drop = FALSE]
        drawn <- if (!is.null(column$levels)) {
          draw_category(y, known, unknown, length(column$levels))
        } else {
          draw_number(y, known, unknown, method, donors) + sum(shift[names(data)[i]], na.rm = TRUE)
        }
        values[[i]][gap] <- drawn
        terms[, own == i] <- column$terms(values[[i]])
        # Of categories the share of the last is followed.
        if (!is.null(column$levels)) drawn <- drawn == length(column$levels)
        trace[[names(data)[i]]]$mean[round, version] <<- mean(drawn)
        trace[[names(data)[i]]]$spread[round, version] <<- stats::sd(drawn)
      }
    }
    told(version / times)
    for (i in gaps) {
      data[[i]] <- if (is.null(columns[[i]]$levels)) values[[i]] else columns[[i]]$levels[values[[i]]]
    }
    data
  })
  list(versions = versions, trace = trace)
}

# Rubin's rules: one result from the estimates of all versions and their variances, a row for each version and a column
# for each coefficient. "df" are the degrees of freedom that complete data would have; with gaps there are fewer
# (Barnard and Rubin 1999). "missing" is the share of information that is missing, and "chance" how far another seed
# would typically move the estimate.
tv_pool <- function(estimates, variances, df, level = 0.95) {
  times <- nrow(estimates)
  between <- apply(estimates, 2, stats::var)
  within <- colMeans(variances)
  total <- within + (1 + 1 / times) * between
  share <- (1 + 1 / times) * between / total
  freedom <- 1 / (share^2 / (times - 1) + (df + 3) / ((df + 1) * df * (1 - share)))
  ratio <- share / (1 - share)
  estimate <- colMeans(estimates)
  error <- sqrt(total)
  reach <- stats::qt((1 + level) / 2, freedom) * error
  data.frame(
    estimate = estimate, low = estimate - reach, high = estimate + reach, error = error, df = freedom,
    t = estimate / error, p = 2 * stats::pt(-abs(estimate / error), freedom),
    missing = (ratio + 2 / (freedom + 3)) / (ratio + 1), chance = sqrt(between / times)
  )
}

# A column as it takes part: "start" holds its numbers, or the places of its "levels", "gap" says where it has none, and
# terms() gives what it brings to the models of the others.
impute_column <- function(values) {
  gap <- is.na(values)
  levels <- sort(unique(values))
  if (is.numeric(values) && length(levels) > 2) {
    centre <- mean(values, na.rm = TRUE)
    spread <- stats::sd(values, na.rm = TRUE)
    return(list(start = values, gap = gap, terms = function(values) matrix((values - centre) / spread)))
  }
  list(start = match(values, levels), gap = gap, levels = levels, terms = function(places) {
    outer(places, seq_along(levels)[-1], "==") + 0
  })
}

# Coefficients as likely as what the known rows leave open (drawn), with the noise around their line, and what the
# likeliest ones expect of these rows (expected).
draw_line <- function(y, x) {
  found <- qr(x)
  used <- found$pivot[seq_len(found$rank)]
  rest <- qr.resid(found, y)
  noise <- sqrt(sum(rest^2) / stats::rchisq(1, length(y) - found$rank))
  estimate <- replace(numeric(ncol(x)), used, qr.coef(found, y)[used])
  list(expected = y - rest, noise = noise, drawn = estimate + noise * draw_error(found$qr, used, ncol(x)))
}

draw_error <- function(triangle, used, count) {
  replace(numeric(count), used, backsolve(triangle, stats::rnorm(length(used)), length(used)))
}

draw_number <- function(y, known, unknown, method, donors) {
  line <- draw_line(y, known)
  expected <- drop(unknown %*% line$drawn)
  if (method == "norm") return(expected + line$noise * stats::rnorm(length(expected)))
  y[nearest(line$expected, expected, donors)]
}

# For each of "wanted" the place of one of the "count" nearest numbers, drawn.
nearest <- function(numbers, wanted, count) {
  count <- min(count, length(numbers))
  # Equal numbers in an order of chance, so that each of them may be drawn.
  order <- order(numbers, stats::runif(length(numbers)))
  around <- outer(findInterval(wanted, numbers[order]), seq(1 - count, count), "+")
  inside <- around >= 1 & around <= length(numbers)
  distance <- array(Inf, dim(around))
  distance[inside] <- abs(numbers[order][around[inside]] - wanted[row(around)[inside]])
  by_row <- order(row(distance), distance)
  chosen <- by_row[(seq_along(wanted) - 1) * 2 * count + sample.int(count, length(wanted), replace = TRUE)]
  order[around[chosen]]
}

# The first category against all others, then the second against those that remain, and so on.
draw_category <- function(y, known, unknown, count) {
  drawn <- rep(count, nrow(unknown))
  open <- seq_len(nrow(unknown))
  for (level in seq_len(count - 1)) {
    among <- y >= level
    chance <- draw_chance(y[among] == level, known[among, , drop = FALSE], unknown[open, , drop = FALSE])
    taken <- stats::runif(length(open)) < chance
    drawn[open[taken]] <- level
    open <- open[!taken]
  }
  drawn
}

draw_chance <- function(y, known, unknown) {
  # A few imagined people with both outcomes at each end of each column, who weigh little, keep coefficients finite when
  # a column tells the outcomes apart (White, Daniel and Royston 2010).
  count <- ncol(known) - 1
  spread <- apply(known, 2, stats::sd)[-1]
  middle <- matrix(colMeans(known), count, count + 1, byrow = TRUE)
  ends <- cbind(rep(0, count), diag(spread, count))
  imagined <- rbind(middle + ends, middle - ends)
  weight <- if (count > 0) (count + 1) / (4 * count)
  fit <- suppressWarnings(stats::glm.fit(
    rbind(known, imagined, imagined), c(y, rep(0:1, each = 2 * count)), c(rep(1, length(y)), rep(weight, 4 * count)),
    family = stats::quasibinomial()
  ))
  used <- fit$qr$pivot[seq_len(fit$rank)]
  estimate <- replace(fit$coefficients, is.na(fit$coefficients), 0)
  stats::plogis(drop(unknown %*% (estimate + draw_error(fit$qr$qr, used, ncol(known)))))
}
