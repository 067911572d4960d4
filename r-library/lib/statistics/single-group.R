# Data as a single group would give them: what a search for groups has to surpass.

# A function that draws data like "measures", a matrix with a row for each person: as skewed, as heavy in the tails, cut off
# and rounded in each column and as correlated, but with one peak, or "flat" on top where that fits them better. From three
# people on.
tv_single_group <- function(measures, flat = FALSE) {
  n <- nrow(measures)
  bends <- c(BENDS, if (flat) stats::pnorm)
  shapes <- lapply(seq_len(ncol(measures)), function(j) shape_of(measures[, j], bends))
  # Flat measures that depend on each other do so less by their normal scores.
  scores <- scale(if (flat) measures else apply(measures, 2, function(values) stats::qnorm((rank(values) - 0.5) / n)))
  function() {
    # Everybody's scores, summed with chance weights, keep their correlations.
    drawn <- matrix(stats::rnorm(n * n), n) %*% scores / sqrt(n - 1)
    array(vapply(seq_along(shapes), function(j) shapes[[j]](drawn[, j]), numeric(n)), dim(measures), dimnames(measures))
  }
}

# What a peak may be bent by: each grows, and none has lighter tails than the normal distribution.
BENDS <- list(
  identity, function(z) exp(z / 2), exp, function(z) exp(2 * z), function(z) -exp(-z / 2), function(z) -exp(-z),
  function(z) -exp(-2 * z)
)

# A function that turns normal scores into values with the shape of these.
shape_of <- function(values, bends) {
  sorted <- sort(values)
  n <- length(sorted)
  ends <- sorted[c(1, n)]
  # Many at the end of a scale would have gone on beyond it.
  held <- c(sum(sorted == ends[1]), sum(sorted == ends[2]))
  cut <- held >= max(3, n / 50)
  inside <- !sorted %in% ends[cut]
  if (sum(inside) < 10) inside[] <- TRUE
  limits <- ifelse(cut, ends, c(-Inf, Inf))
  step <- min(diff(unique(sorted)))
  as_measured <- function(x) pmin(pmax(ends[1] + round((x - ends[1]) / step) * step, limits[1]), limits[2])
  # Of ages in whole years each has a few people, the first and the last too.
  few <- max(3, n / 50, 3 * n / length(unique(sorted)))
  if (all(held < few) && is_flat(sorted)) return(function(z) as_measured(ends[1] + stats::pnorm(z) * diff(ends)))

  score <- stats::qnorm((seq_len(n) - 0.5) / n)
  bent <- vapply(bends, function(bend) bend(score), score)
  best <- list(misfit = Inf)
  # Up to three together, none of them backwards.
  for (count in 1:3) {
    for (used in utils::combn(length(bends), count, simplify = FALSE)) {
      fit <- stats::.lm.fit(cbind(1, bent[inside, used, drop = FALSE]), sorted[inside])
      misfit <- sum(fit$residuals^2)
      if (misfit < best$misfit && all(fit$coefficients[-1] >= 0)) {
        best <- list(misfit = misfit, used = used, weights = fit$coefficients)
      }
    }
  }
  function(z) {
    parts <- vapply(bends[best$used], function(bend) bend(z), z)
    as_measured(best$weights[1] + drop(parts %*% best$weights[-1]))
  }
}

# Whether values end as abruptly as the ages of a study for people from 20 to 60: the outer fifths have no tails.
is_flat <- function(sorted) {
  fifth <- length(sorted) %/% 5
  if (fifth < 4) return(FALSE)
  spread <- function(distance) stats::var(distance) / mean(distance)^2
  low <- sorted[fifth + 1] - utils::head(sorted, fifth)
  high <- utils::tail(sorted, fifth) - sorted[length(sorted) - fifth]
  # A third each when flat, two thirds when normal, which more people tell apart more surely.
  isTRUE(spread(low) + spread(high) < if (length(sorted) < 100) 0.8 else 0.9)
}
