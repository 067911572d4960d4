source("support/run.R")

# Everything is done again with lm(), place by place.
set.seed(3)
count <- 12
design <- cbind(1, rep(0:1, 6), rnorm(count), rep(0:1, each = 6))
data <- matrix(rnorm(count * 5, 10), count)
by_lm <- function(data, contrast) {
  apply(data, 2, function(y) {
    fit <- stats::lm(y ~ design - 1)
    estimate <- sum(contrast * stats::coef(fit))
    error <- sqrt(sum(contrast * stats::vcov(fit) %*% contrast))
    c(estimate, error, estimate / error)
  })
}
for (contrast in list(c(0, 1, 0, 0), c(0, 1, -2, 0.5), c(1, 0, 0, 0))) {
  fit <- tv_fit_places(data, design, contrast)
  expect_near(rbind(fit$estimate, fit$error, fit$t), by_lm(data, contrast), 1e-10)
  # Freedman and Lane: what the model without the effect leaves is rearranged, and the whole model fitted anew.
  others <- design %*% qr.Q(qr(contrast), complete = TRUE)[, -1]
  rest <- qr.resid(qr(others), data)
  pairs <- rep(1:6, each = 2)
  for (scheme in c("permutacao", "sinal", "ambos")) {
    for (blocks in list(NULL, pairs)) {
      ways <- tv_rearrangements(design, 15, 1, scheme, blocks)
      moved <- rest
      moved[ways$order[, 9], ] <- ways$sign[, 9] * rest
      found <- tv_rearranged_t(fit, ways, c(1, 9))
      expect_near(found, c(fit$t, by_lm(data - rest + moved, contrast)[3, ]), 1e-9)
    }
  }
}

# How many ways there are, and each of them once. The observed order comes first.
two <- cbind(1, rep(0:1, c(3, 5)))
crossed <- cbind(1, rep(0:1, 4))
cases <- list(
  list(two, "permutacao", NULL, choose(8, 3)), list(cbind(rep(1, 6)), "sinal", NULL, 2^6),
  list(crossed, "permutacao", rep(1:4, each = 2), 2^4), list(crossed, "sinal", rep(1:4, each = 2), 2^4),
  list(crossed, "permutacao", rep(1:2, each = 4), 6^2), list(two[1:5, ], "ambos", NULL, 10 * 2^5),
  list(cbind(1, 1:5), "permutacao", NULL, 120), list(cbind(1, 1:5), "permutacao", c(1, 1, 2, 3, 3), 4)
)
for (case in cases) {
  ways <- tv_rearrangements(case[[1]], 400, 1, case[[2]], case[[3]])
  effect <- case[[1]][, ncol(case[[1]])]
  shown <- rbind(array(effect[ways$order], dim(ways$order)), ways$sign)
  stopifnot(
    ways$possible == case[[4]], ncol(ways$order) == case[[4]], anyDuplicated(shown, MARGIN = 2) == 0,
    ways$order[, 1] == seq_along(effect), ways$sign[, 1] == 1, apply(ways$order, 2, sort) == seq_along(effect),
    is.null(case[[3]]) || all(case[[3]][ways$order] == case[[3]])
  )
}

# Spread over processes or not, the numbers are the same; ties count against the effect.
stopifnot(tv_corrected_p(c(3, 5, 2.5), c(5, 3, 2, 1)) == c(0.5, 0.25, 0.5))

# In 500 data sets without effect, something is found in about 5 %. With 20 rearrangements only the highest of them counts.
mask <- array(TRUE, c(7, 7, 5))
pairs <- tv_neighbours(mask, 18)
found <- 0
for (i in 1:500) {
  set.seed(i)
  one_sample <- i %% 2 == 0
  rows <- if (one_sample) 8 else 12
  noise <- vapply(seq_len(rows), function(row) {
    c(tv_smooth_voxels(array(rnorm(length(mask)), dim(mask)), c(0.7, 0.7, 0.7)))
  }, numeric(length(mask)))
  design <- if (one_sample) cbind(rep(1, rows)) else cbind(1, rep(0:1, 6), rnorm(rows))
  fit <- tv_fit_places(t(noise), design, if (one_sample) 1 else c(0, 1, 0))
  ways <- tv_rearrangements(design, 20, i, if (one_sample) "sinal" else "permutacao")
  maxima <- tv_rearranged_scores(fit, ways, tv_map_maxima, c("cluster", "tfce"), pairs, 1.3, 0.5, 2, 20)
  found <- found + apply(maxima, 2, function(values) tv_corrected_p(values[1], values) <= 0.05)
}
rates <- found / 500
if (any(rates < 0.03 | rates > 0.07)) stop("finds too much or too little: ", paste(names(rates), rates, collapse = ", "))
