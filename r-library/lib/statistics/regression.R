# Regression of outcomes that are not means: events that happen or not, and counts. Gives what tv_cox() gives, so that
# cards show all of them alike.

# Fits the log odds of an event ("binomial", y is TRUE and FALSE) or the log of a count's mean ("poisson", and
# "negative" for counts that vary more) on the columns of a matrix. "offset" is the log of each count's exposure. With
# "weights" or a "cluster" of rows that are not independent the variance is robust.
# Gives coefficients and variance (without the intercept), loglik, infinite (which coefficients have no end, because the
# columns tell outcomes apart wholly), intercept, dispersion (Pearson's, 1 when the family fits), free (its degrees of
# freedom) and theta (of "negative").
tv_fit_outcome <- function(y, x, family, offset = NULL, weights = NULL, cluster = NULL) {
  robust <- !is.null(weights) || !is.null(cluster)
  if (is.null(weights)) weights <- rep(1, length(y))
  if (is.null(offset)) offset <- rep(0, length(y))
  y <- as.numeric(y)
  centre <- colMeans(x)
  scale <- apply(x, 2, stats::sd)
  design <- cbind(rep(1, length(y)), scale(x, centre, scale))
  fit <- function(family, start = NULL, rounds = 15) {
    # R warns of fitted values of 0 and 1; "infinite" says so to people.
    suppressWarnings(stats::glm.fit(
      design, y, weights, start, offset = offset, family = family, control = list(epsilon = 1e-14, maxit = rounds)
    ))
  }
  kind <- if (family == "binomial") stats::quasibinomial() else stats::quasipoisson()
  found <- fit(kind)
  # An estimate without end grows by as much in each round; any other stands still by now.
  later <- fit(kind, found$coefficients, 5)
  infinite <- abs(later$coefficients - found$coefficients) > 0.01
  # Once all outcomes are told apart, nothing is left to estimate any coefficient from.
  if (family == "binomial" && all(abs(y - later$fitted.values) < 1e-4)) infinite[] <- TRUE
  theta <- Inf
  if (family == "negative") {
    spread <- alternate(y, found, function(theta, start) fit(negative_binomial(theta), start, 50))
    found <- spread$found
    theta <- spread$theta
  }

  mean <- found$fitted.values
  slope <- if (family == "binomial") mean * (1 - mean) else mean / (1 + mean / theta)
  information <- crossprod(design, weights * slope * design)
  # What is added lets the others' variances be computed, and leaves them as they are.
  if (any(infinite)) information <- information + diag(1e-9 * max(diag(information)), ncol(design))
  variance <- solve(information)
  if (robust) {
    moved <- weights * (y - mean) * (slope / found$family$variance(mean)) * design
    variance <- variance %*% crossprod(if (is.null(cluster)) moved else rowsum(moved, cluster)) %*% variance
  }
  expected <- if (family == "binomial") mean * (1 - mean) else mean + mean^2 / theta
  coefficients <- found$coefficients[-1] / scale
  free <- length(y) - ncol(design)
  list(
    coefficients = stats::setNames(coefficients, colnames(x)),
    variance = variance[-1, -1, drop = FALSE] / outer(scale, scale), infinite = unname(infinite[-1]),
    intercept = found$coefficients[[1]] - sum(coefficients * centre), theta = theta,
    loglik = sum(weights * log_density(y, mean, family, theta)), fitted = mean,
    dispersion = sum(weights * (y - mean)^2 / expected) / free, free = free
  )
}

# Theta, the smaller the more counts vary, and the coefficients, each in turn with the other held.
alternate <- function(y, found, fit) {
  theta <- Inf
  for (round in 1:100) {
    before <- theta
    likelihood <- function(log_theta) sum(log_density(y, found$fitted.values, "negative", exp(log_theta)))
    # Beyond e^12 the counts are Poisson's for all that can be seen.
    theta <- exp(stats::optimize(likelihood, c(-8, 12), maximum = TRUE, tol = 1e-9)$maximum)
    found <- fit(theta, found$coefficients)
    if (abs(1 / theta - 1 / before) < 1e-7) break
  }
  list(found = found, theta = theta)
}

negative_binomial <- function(theta) {
  family <- stats::quasipoisson()
  family$variance <- function(mu) mu + mu^2 / theta
  family$dev.resids <- function(y, mu, wt) {
    2 * wt * (y * log(pmax(1, y) / mu) - (y + theta) * log((y + theta) / (mu + theta)))
  }
  family
}

log_density <- function(y, mean, family, theta) {
  switch(family,
    binomial = stats::dbinom(y, 1, mean, log = TRUE), poisson = stats::dpois(y, mean, log = TRUE),
    negative = stats::dnbinom(y, size = theta, mu = mean, log = TRUE)
  )
}

# The same with a random intercept for each cluster, by the package lme4, for predictors whose coefficients have an end.
# "spread" is the clusters' standard deviation on the log scale, and "converged" whether the best fit was found. "df" has the
# degrees of freedom of each coefficient.
tv_fit_clustered_outcome <- function(y, x, family, cluster, offset = NULL) {
  if (is.null(offset)) offset <- rep(0, length(y))
  centre <- colMeans(x)
  scale <- apply(x, 2, stats::sd)
  data <- list(y = as.numeric(y), x = scale(x, centre, scale), cluster = factor(cluster), offset = offset)
  formula <- stats::as.formula("y ~ x + offset(offset) + (1 | cluster)", list2env(data, parent = globalenv()))
  # What lme4 warns of is told in "converged".
  fit <- suppressMessages(suppressWarnings(switch(family,
    binomial = lme4::glmer(formula, family = stats::binomial(), nAGQ = 10),
    # Laplace, as glmer.nb() has it: their likelihoods are compared.
    poisson = lme4::glmer(formula, family = stats::poisson()),
    # One extreme count may keep it from its usual precision.
    negative = tryCatch(lme4::glmer.nb(formula), error = function(e) {
      lme4::glmer.nb(formula, control = lme4::glmerControl(tolPwrss = 1e-5))
    })
  )))
  coefficients <- lme4::fixef(fit)[-1] / scale
  mean <- stats::fitted(fit)
  theta <- if (family == "negative") lme4::getME(fit, "glmer.nb.theta") else Inf
  expected <- if (family == "binomial") mean * (1 - mean) else mean + mean^2 / theta
  weight <- if (family == "binomial") mean * (1 - mean) else mean / (1 + mean / theta)
  spread <- attr(lme4::VarCorr(fit)$cluster, "stddev")[[1]]
  # Of counts the likelihood is known so roughly that errors from its curvature were fifty times too small in up to one of seven studies.
  errors <- as.matrix(suppressWarnings(stats::vcov(fit, use.hessian = family == "binomial")))
  few <- few_clusters(data$x, data$cluster, weight, errors[-1, -1, drop = FALSE], spread)
  # Each cluster's own level follows its rows, and takes up to one degree of freedom from them.
  told <- rowsum(weight, data$cluster) * spread^2
  free <- length(y) - ncol(x) - 1 - sum(told / (1 + told))
  list(
    coefficients = stats::setNames(coefficients, colnames(x)),
    variance = few$variance / outer(scale, scale), df = few$df, infinite = rep(FALSE, ncol(x)),
    theta = theta, loglik = as.numeric(stats::logLik(fit)), fitted = mean,
    dispersion = sum((data$y - mean)^2 / expected) / free, free = free,
    spread = spread,
    converged = !any(grepl("failed to converge", unlist(fit@optinfo$conv$lme4$messages)))
  )
}

# What is the same within each cluster is known from as many values as there are clusters, however many the rows: taken from the normal
# distribution, its p finds an effect in 8 to 13 % of studies of 12 to 20 clusters without one. Gives the degrees of freedom of each
# column, those between clusters or more, the more of what is known of it comes from within (Schluchter and Elashoff 1990), and the
# variance as restricted likelihood would have it.
few_clusters <- function(x, cluster, weight, variance, spread) {
  within <- apply(x, 2, function(column) column - stats::ave(column, cluster))
  constant <- colSums(within^2) < 1e-9 * colSums(x^2)
  told_within <- vapply(seq_along(constant), function(j) {
    if (constant[j]) return(0)
    others <- within[, -j, drop = FALSE]
    sum(weight * stats::lm.wfit(cbind(others, 0), within[, j], weight)$residuals^2)
  }, 0)
  share <- 1 - pmin(1, told_within * diag(variance))
  between <- nlevels(cluster) - 1 - sum(constant)
  # Where clusters don't seem to differ, the variance is that of the rows, which the likelihood doesn't take for less.
  wider <- sqrt(1 + (spread > 0.001) * share * (1 + sum(constant)) / between)
  # Clusters of unlike size tell as much as a smaller number of equal ones (Kish 1965), though no test is lost by it.
  size <- tabulate(cluster) / (1 + tabulate(cluster) * mean(weight) * spread^2)
  even <- max(between * mean(size)^2 / mean(size^2), min(between, sum(constant)))
  list(df = even / share^2, variance = variance * outer(wider, wider))
}

# The variance of coefficients from leaving out each cluster in turn, since errors that are robust to clusters are too small where
# these are few. "refit" fits some of the rows (TRUE and FALSE). NULL where a coefficient hangs on one cluster alone.
tv_left_out_variance <- function(coefficients, cluster, refit) {
  clusters <- unique(cluster)
  moved <- vapply(clusters, function(one) {
    fit <- tryCatch(refit(cluster != one), error = function(e) NULL)
    if (is.null(fit) || any(fit$infinite)) return(NA * coefficients)
    fit$coefficients - coefficients
  }, coefficients)
  moved <- matrix(moved, length(coefficients))
  if (all(is.finite(moved))) tcrossprod(moved) * (length(clusters) - 1) / length(clusters)
}
