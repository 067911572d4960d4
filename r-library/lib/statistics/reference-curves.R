# How a measure is spread among people of some age, sex and the like: its mean and its standard deviation depend on
# them, and a transformation makes what remains normal.

# Fits the curves to a reference: a list of values (the measure), location and dispersion (matrices with a row for each
# value and the terms of the mean and of the standard deviation's logarithm, each with a constant among them) and
# transform: "nenhuma", "log", "raiz_cubica" or "box_cox", whose exponent is estimated as well. "times" says how often
# each value counts, 0 to leave it out; from "start", an earlier answer for nearly the same people, it is faster. NULL
# when these people cannot tell the terms apart.
tv_fit_reference <- function(reference, times = rep(1, length(reference$values)), start = NULL) {
  tells <- function(terms) rcond(crossprod(terms * sqrt(times))) > 1e-10
  if (!tells(reference$location) || !tells(reference$dispersion)) return(NULL)
  fit <- list(transform = reference$transform, exponent = 1, scale = 1, spread = start$spread)
  if (reference$transform != "box_cox") return(fit_curves(reference, times, fit))

  # With the geometric mean as unit the exponents can be compared: the best one leaves the least misfit.
  fit$scale <- exp(sum(times * log(reference$values)) / sum(times))
  if (is.null(start)) {
    beside <- fit_curves(reference, times, replace(fit, "exponent", 1.1))
    fit <- fit_curves(reference, times, fit)
    fit$bend <- (beside$slope - fit$slope) / 0.1
  } else {
    fit[c("exponent", "bend")] <- start[c("exponent", "bend")]
    fit <- fit_curves(reference, times, fit)
  }
  for (round in 1:30) {
    step <- min(max(-fit$slope / max(abs(fit$bend), 1e-9), -0.5), 0.5)
    exponent <- min(max(fit$exponent + step, -2), 3)
    moved <- exponent - fit$exponent
    if (abs(moved) < 1e-6) break
    after <- fit_curves(reference, times, replace(fit, "exponent", exponent))
    if (abs(moved) > 1e-4) after$bend <- (after$slope - fit$slope) / moved
    fit <- after
  }
  fit
}

# How far values lie from what is expected of such people, in their expected standard deviations.
tv_reference_w <- function(fit, values, location, dispersion) {
  (transformed(values, fit) - drop(location %*% fit$mean)) / exp(drop(dispersion %*% fit$spread))
}

# The values that lie so many standard deviations from what is expected.
tv_reference_value <- function(fit, w, location, dispersion) {
  z <- drop(location %*% fit$mean) + w * exp(drop(dispersion %*% fit$spread))
  switch(fit$transform,
    nenhuma = z, log = exp(z), raiz_cubica = z^3,
    box_cox = fit$scale * if (abs(fit$exponent) < 1e-8) exp(z) else pmax(0, 1 + fit$exponent * z)^(1 / fit$exponent)
  )
}

# NA where a logarithm would be needed of a value that is not positive.
transformed <- function(values, fit, exponent = fit$exponent) {
  if (fit$transform == "nenhuma") return(values)
  if (fit$transform == "raiz_cubica") return(sign(values) * abs(values)^(1 / 3))
  logarithm <- log(replace(values, values <= 0, NA) / fit$scale)
  if (fit$transform == "log" || abs(exponent) < 1e-8) logarithm else expm1(exponent * logarithm) / exponent
}

# Mean and spread in turns, by restricted maximum likelihood: each person's own pull on the mean is allowed for, so that
# the spread does not come out too small with few people. "slope" is how the misfit changes with the exponent.
fit_curves <- function(reference, times, fit) {
  location <- reference$location
  dispersion <- reference$dispersion
  values <- transformed(reference$values, fit)
  if (is.null(fit$spread)) {
    fit$spread <- qr.coef(qr(dispersion), rep(log(stats::sd(values)), length(values)))
  }
  for (round in 1:200) {
    precision <- exp(-2 * drop(dispersion %*% fit$spread))
    inverse <- chol2inv(chol(crossprod(location * sqrt(times * precision))))
    fit$mean <- drop(inverse %*% crossprod(location, times * precision * values))
    rest <- values - drop(location %*% fit$mean)
    free <- pmax(1e-6, 1 - precision * rowSums((location %*% inverse) * location))
    step <- solve(
      2 * crossprod(dispersion * sqrt(times * free)), crossprod(dispersion, times * (rest^2 * precision - free))
    )
    change <- max(abs(dispersion %*% step))
    fit$spread <- fit$spread + drop(step) / max(1, change)
    if (change < 1e-7) break
  }
  fit$converged <- change < 1e-7
  if (fit$transform == "box_cox") {
    leads <- (transformed(reference$values, fit, fit$exponent + 1e-4) -
      transformed(reference$values, fit, fit$exponent - 1e-4)) / 2e-4
    fit$slope <- sum(times * rest * leads * precision)
  }
  fit
}
