# What sites, scanners and batches do to measures, and taking it away: the ComBat family.
#
# Measures are a matrix with a column each, where cells may be missing; sites are a factor. What has to survive
# ("preserved": age, sex, the effect under study) is a numeric matrix with as many rows.

# How much of the effect of interest the site explains: list(share, name). For numbers it is R², for categories the
# bias-corrected Cramér's V². This one definition decides in every card whether sites may be harmonised.
tv_confounding <- function(site, effect) {
  known <- !is.na(site) & !is.na(effect)
  site <- factor(site[known])
  effect <- effect[known]
  if (is.numeric(effect) && length(unique(effect)) > 2) {
    share <- 1 - sum((effect - stats::ave(effect, site))^2) / sum((effect - mean(effect))^2)
    return(list(share = share, name = "R²"))
  }
  counts <- table(site, effect)
  n <- sum(counts)
  expected <- outer(rowSums(counts), colSums(counts)) / n
  excess <- dim(counts) - 1
  association <- max(0, sum((counts - expected)^2 / expected) / n - prod(excess) / (n - 1))
  share <- min(1, association / min(excess - excess^2 / (n - 1)))
  list(share = share, name = "V² de Cramér corrigido")
}

# Whether the site moves each measure, after what is preserved: a data frame with a row for each measure. "eta",
# "f", "df", "df_error" and "p" tell of its level (partial eta squared), "p_spread" and "spread" of its dispersion
# (Brown-Forsythe on the residuals, and the largest standard deviation of a site over the smallest). NA where the
# preserved columns leave nothing of the site, and for dispersion where fewer than two sites have tv_least_for_spread rows.
tv_site_tests <- function(measures, site, preserved = NULL) {
  site <- factor(site)
  before <- cbind(rep(1, length(site)), preserved)
  with_site <- cbind(before, indicators(site))
  residuals <- measures
  level <- each_pattern(measures, function(rows, columns) {
    values <- measures[rows, columns, drop = FALSE]
    without <- stats::.lm.fit(before[rows, , drop = FALSE], values)
    found <- stats::.lm.fit(with_site[rows, , drop = FALSE], values)
    residuals[rows, columns] <<- found$residuals
    error <- colSums(found$residuals^2)
    shift <- colSums(without$residuals^2) - error
    cbind(shift, error, df = found$rank - without$rank, df_error = length(rows) - found$rank)
  })
  level <- as.data.frame(level)
  level[level$df < 1 | level$df_error < 1, c("shift", "error")] <- NA
  f <- level$shift / level$df / (level$error / level$df_error)
  data.frame(
    eta = level$shift / (level$shift + level$error), f, level[c("df", "df_error")],
    p = stats::pf(f, level$df, level$df_error, lower.tail = FALSE), spread_tests(residuals, site)
  )
}

# Learns from these rows what each site does to each measure, for tv_remove_site_effects().
#
# "combat" takes the shift and the dispersion of each measure; "covbat" also those of the principal components that
# hold the share "variance" of what remains; "longcombat" keeps a level of its own for each person. "shrink" draws a
# site's numbers towards what it does to the other measures (empirical Bayes).
tv_fit_site_effects <- function(measures, site, preserved = NULL, method = "combat", shrink = TRUE, person = NULL,
                                variance = 0.95) {
  site <- factor(site)
  if (is.null(preserved)) preserved <- matrix(0, nrow(measures), 0)
  centre <- colMeans(preserved)
  preserved <- t(t(preserved) - centre)
  weights <- tabulate(site) / length(site)
  blank <- matrix(NA_real_, nlevels(site), ncol(measures))
  fit <- list(
    sites = levels(site), centre = centre, level = numeric(ncol(measures)), scale = numeric(ncol(measures)),
    slopes = matrix(0, ncol(preserved), ncol(measures)), shift = blank, spread = blank, ratio = NULL
  )
  if (method == "longcombat") fit$ratio <- numeric(ncol(measures))
  each_pattern(measures, function(rows, columns) {
    values <- measures[rows, columns, drop = FALSE]
    design <- cbind(indicators(site[rows]), preserved[rows, , drop = FALSE])
    found <- if (method == "longcombat") person_levels(values, design, person[rows]) else least_squares(values, design)
    by_site <- found$coefficients[seq_along(weights), , drop = FALSE]
    fit$level[columns] <<- colSums(by_site * weights)
    fit$scale[columns] <<- found$scale
    fit$slopes[, columns] <<- found$coefficients[-seq_along(weights), , drop = FALSE]
    if (method == "longcombat") fit$ratio[columns] <<- found$ratio
    # The mean and variance of a site's standardised values.
    shift <- t((t(by_site) - fit$level[columns]) / found$scale)
    spread <- t(t(rowsum(found$residuals^2, as.integer(site[rows]))) / found$scale^2) / free_by_site(found, site[rows])
    fit$shift[, columns] <<- shift
    fit$spread[, columns] <<- spread
    NULL
  })
  if (shrink) {
    n <- rowsum(0 + !is.na(measures), as.integer(site))
    for (i in seq_along(weights)) {
      drawn <- towards_the_others(fit$shift[i, ], fit$spread[i, ], n[i, ])
      fit$shift[i, ] <- drawn$shift
      fit$spread[i, ] <- drawn$spread
    }
  }
  if (method == "covbat") {
    standard <- standardised(fit, measures, site, preserved)$values
    fit$middle <- colMeans(standard)
    parts <- svd(t(t(standard) - fit$middle), nu = 0)
    held <- cumsum(parts$d^2) / sum(parts$d^2)
    fit$components <- parts$v[, seq_len(which(held >= variance - 1e-12)[1]), drop = FALSE]
    scores <- t(t(standard) - fit$middle) %*% fit$components
    fit$scores <- tv_fit_site_effects(scores, site, shrink = FALSE)
  }
  fit
}

# Measures without what tv_fit_site_effects() learnt, also for rows that it hasn't seen. A value missing in
# "preserved" counts as the average of the rows learnt from: so a row to be predicted hides the effect under study.
tv_remove_site_effects <- function(fit, measures, site, preserved = NULL, person = NULL) {
  if (is.null(preserved)) preserved <- matrix(0, nrow(measures), 0)
  preserved <- t(t(preserved) - fit$centre)
  preserved[is.na(preserved)] <- 0
  site <- factor(site, fit$sites)
  found <- standardised(fit, measures, site, preserved, person)
  values <- found$values
  if (!is.null(fit$components)) {
    scores <- t(t(values) - fit$middle) %*% fit$components
    values <- values + tcrossprod(tv_remove_site_effects(fit$scores, scores, site) - scores, fit$components)
  }
  found$expected + t(t(values) * fit$scale)
}

# What each value should be wherever it was measured, and how far it lies from there on the scale of all sites.
standardised <- function(fit, measures, site, preserved, person = NULL) {
  expected <- preserved %*% fit$slopes + rep(fit$level, each = nrow(measures))
  at <- as.integer(site)
  distance <- t(t(measures - expected) / fit$scale) - fit$shift[at, , drop = FALSE]
  if (!is.null(fit$ratio)) {
    own <- match(person, unique(person))
    sums <- rowsum(replace(distance, is.na(distance), 0), own, reorder = FALSE)
    n <- rowsum(0 + !is.na(measures), own, reorder = FALSE)
    level <- (t(t(sums) * fit$ratio) / (1 + t(t(n) * fit$ratio)))[own, , drop = FALSE]
    distance <- distance - level
    expected <- expected + t(t(level) * fit$scale)
  }
  list(expected = expected, values = distance / sqrt(fit$spread[at, , drop = FALSE]))
}

# Johnson's empirical Bayes estimates for one site, from the mean and variance of its n standardised values.
towards_the_others <- function(shift, spread, n) {
  centre <- mean(shift)
  width <- stats::var(shift)
  middle <- mean(spread)
  varies <- stats::var(spread)
  old <- list(shift = shift, spread = spread)
  for (round in 1:1000) {
    new <- list(shift = (width * n * shift + old$spread * centre) / (width * n + old$spread))
    squares <- (n - 1) * spread + n * (shift - new$shift)^2
    new$spread <- (varies * squares / 2 + middle * varies + middle^3) / (varies * (n / 2 + 1) + middle^2)
    # The published program's rule, signs included: a lab gets the same digits from both.
    change <- max(abs(new$shift - old$shift) / old$shift, abs(new$spread - old$spread) / old$spread)
    if (is.na(change) || change <= 1e-4) break
    old <- new
  }
  new
}

# How many free values a site's residuals hold. They add up to nothing, which takes one; where people have levels of their own,
# these take up a part of each, or changes within people would pass for too small and be stretched.
free_by_site <- function(found, site) {
  if (is.null(found$free)) tabulate(site, nlevels(site)) - 1 else rowsum(found$free, as.integer(site))
}

# ComBat divides the pooled variance by n. A column that the ones before it determine gets no slope.
least_squares <- function(values, design) {
  found <- qr(design)
  real <- seq_len(found$rank)
  q <- qr.Q(found)[, real, drop = FALSE]
  onto <- crossprod(q, values)
  residuals <- values - q %*% onto
  coefficients <- matrix(0, ncol(design), ncol(values))
  coefficients[found$pivot[real], ] <- backsolve(qr.R(found)[real, real, drop = FALSE], onto)
  list(coefficients = coefficients, residuals = residuals, scale = sqrt(colMeans(residuals^2)))
}

# A mixed model with a random intercept for each person, by restricted maximum likelihood. Seen along the directions
# in which persons differ once the design is taken out, only the ratio of the two variances remains to be found, and
# all measures are searched at once.
person_levels <- function(values, design, person) {
  own <- outer(person, unique(person), "==") + 0
  q <- basis(design)
  without <- function(x) x - q %*% crossprod(q, x)
  parts <- svd(without(own), nv = 0)
  real <- parts$d > 1e-7 * parts$d[1]
  u <- parts$u[, real, drop = FALSE]
  size <- parts$d[real]^2
  rest <- without(values)
  along <- crossprod(u, rest)
  df <- nrow(q) - ncol(q)
  beside <- pmax(0, colSums(rest^2) - colSums(along^2))

  error <- function(ratio) beside + colSums(along^2 / (1 + outer(size, ratio)))
  slope <- function(ratio) {
    weight <- 1 / (1 + outer(size, ratio))
    colSums(size * weight) - df * colSums(size * (along * weight)^2) / error(ratio)
  }
  ratio <- root_of(slope, ncol(values), function(ratio) colSums(log1p(outer(size, ratio))) + df * log(error(ratio)))

  taken <- 1 - 1 / (1 + outer(size, ratio))
  residuals <- rest - u %*% (along * taken)
  levels <- t(t(crossprod(own, residuals)) * ratio)
  list(
    coefficients = least_squares(values - own %*% levels - residuals, design)$coefficients, residuals = residuals,
    scale = sqrt(error(ratio) / df), ratio = ratio, free = 1 - rowSums(q^2) - u^2 %*% taken
  )
}

# Where "slope" crosses zero next to the lowest point of "height", for many functions of one positive number at once.
root_of <- function(slope, count, height) {
  places <- c(0, 10^seq(-4, 6, 0.5))
  heights <- vapply(places, function(place) height(rep(place, count)), numeric(count))
  best <- max.col(-matrix(heights, count), "first")
  low <- places[pmax(best - 1, 1)]
  high <- places[pmin(best + 1, length(places))]
  for (round in 1:60) {
    middle <- (low + high) / 2
    rises <- slope(middle) > 0
    high <- ifelse(rises, middle, high)
    low <- ifelse(rises, low, middle)
  }
  ifelse(high < 1e-12, 0, (low + high) / 2)
}

# Among fewer, the distances from the median are so alike by arithmetic that sites without any difference seem to differ: in a fifth
# of studies with 20 sites of 4.
tv_least_for_spread <- 7

# Brown-Forsythe: whether the distances from each site's median differ between sites. Within a site residuals add up to nothing.
spread_tests <- function(residuals, site) {
  at <- as.integer(site)
  count <- function(values) rowsum(0 + !is.na(values), at)
  sum_of <- function(values) rowsum(values, at, na.rm = TRUE)
  residuals[count(residuals)[at, ] < tv_least_for_spread] <- NA
  n <- count(residuals)
  distances <- abs(residuals - medians(residuals, at)[at, ])
  means <- sum_of(distances) / n
  within <- colSums((distances - means[at, ])^2, na.rm = TRUE)
  between <- colSums(n * means^2, na.rm = TRUE) - colSums(distances, na.rm = TRUE)^2 / colSums(n)
  sites <- colSums(n > 0)
  df <- replace(sites - 1, sites < 2, NA)
  deviations <- replace(sqrt(sum_of(residuals^2) / pmax(1, n - 1)), n == 0, NA)
  ratio <- apply(deviations, 2, function(own) max(0, own, na.rm = TRUE) / min(Inf, own, na.rm = TRUE))
  f <- between / df / (within / (colSums(n) - sites))
  data.frame(spread = replace(ratio, sites < 2, NA), p_spread = stats::pf(f, df, colSums(n) - sites, lower.tail = FALSE))
}

# The median of each site's values in each column: sorted by column, site and size, it stands in the middle of its part.
medians <- function(values, at) {
  sorted <- matrix(values[order(col(values), at[row(values)], values)], nrow(values))
  n <- rowsum(0 + !is.na(values), at)
  first <- cumsum(tabulate(at)) - tabulate(at)
  ranked <- function(rank) sorted[cbind(c(first + pmax(1, rank)), c(col(n)))]
  matrix((ranked(floor((n + 1) / 2)) + ranked(ceiling((n + 1) / 2))) / 2, nrow(n))
}

# Work on all measures that miss the same cells at once: "work" gets their rows and columns, and gives a data frame
# with a row for each, or nothing.
each_pattern <- function(measures, work) {
  missing <- is.na(measures)
  gaps <- which(colSums(missing) > 0)
  pattern <- rep("", ncol(measures))
  pattern[gaps] <- vapply(gaps, function(j) paste(which(missing[, j]), collapse = " "), "")
  groups <- split(seq_along(pattern), pattern)
  found <- do.call(rbind, lapply(groups, function(columns) work(which(!missing[, columns[1]]), columns)))
  if (!is.null(found)) found <- found[order(unlist(groups)), , drop = FALSE]
  if (!is.null(found)) rownames(found) <- NULL
  found
}

# An orthogonal basis of what the columns span.
basis <- function(columns) {
  found <- qr(columns)
  qr.Q(found)[, seq_len(found$rank), drop = FALSE]
}

indicators <- function(site) outer(as.integer(site), seq_len(nlevels(site)), "==") + 0
