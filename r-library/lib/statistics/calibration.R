# Probabilities that a person is a case: made from a classifier's scores, and measured against what they turned out to be.

# A function that makes probabilities of scores by a logistic curve (Platt 1999), learnt from scores that were given to
# people whom the classifier hadn't seen.
tv_platt <- function(score, case) {
  # Aims that stop short of 0 and 1 keep the curve from becoming a step where the score tells all apart.
  aim <- ifelse(case, (sum(case) + 1) / (sum(case) + 2), 1 / (sum(!case) + 2))
  middle <- mean(score)
  spread <- max(stats::sd(score), 1e-300)
  found <- stats::glm.fit(cbind(1, (score - middle) / spread), aim, family = stats::quasibinomial())$coefficients
  found[is.na(found)] <- 0
  function(score) stats::plogis(found[[1]] + found[[2]] * (score - middle) / spread)
}

# The same by a curve that only has to rise, straight between the people it was learnt from.
tv_isotonic <- function(score, case) {
  # Among equal scores cases come first, which gives them all one height.
  order <- order(score, !case)
  places <- score[order]
  heights <- stats::isoreg(case[order] + 0)$yf
  if (places[1] == places[length(places)]) return(function(score) rep(heights[1], length(score)))
  function(score) stats::approx(places, heights, score, rule = 2, ties = mean)$y
}

# The slope of the cases' log odds over those that the probabilities give, with its interval, and the intercept, which is
# what these lack on average. Ideally they are 1 and 0. Probabilities must lie between 0 and 1.
tv_calibration <- function(probability, case) {
  odds <- stats::qlogis(probability)
  fit <- function(x, offset) suppressWarnings(stats::glm.fit(x, case + 0, family = stats::binomial(), offset = offset))
  found <- fit(cbind(1, odds), rep(0, length(case)))
  # Classes that a threshold tells apart fully have no finite slope.
  apart <- max(probability[!case]) <= min(probability[case]) || max(probability[case]) <= min(probability[!case])
  slope <- if (apart || found$rank < 2) NA else found$coefficients[[2]]
  error <- if (is.na(slope)) NA else sqrt(chol2inv(found$qr$qr[1:2, 1:2])[2, 2])
  reach <- stats::qnorm(0.975) * error
  list(
    slope = c(estimate = slope, low = slope - reach, high = slope + reach),
    intercept = fit(cbind(rep(1, length(case))), odds)$coefficients[[1]]
  )
}

# People in so many groups of equal size, from the lowest to the highest probability: how many they are (n), the mean that was
# predicted, and the share that are cases (observed), with its interval.
tv_calibration_curve <- function(probability, case, groups) {
  edges <- stats::quantile(probability, seq_len(groups - 1) / groups, names = FALSE)
  group <- findInterval(probability, edges, left.open = TRUE)
  n <- as.vector(table(group))
  observed <- as.vector(tapply(case, group, mean))
  data.frame(n, predicted = as.vector(tapply(probability, group, mean)), observed, tv_share_limits(observed, n))
}

# How far the groups of such a curve lie from where they should, on average over people.
tv_calibration_error <- function(curve) sum(curve$n * abs(curve$observed - curve$predicted)) / sum(curve$n)

# Wilson's 95% limits of shares among n people.
tv_share_limits <- function(share, n) {
  z <- stats::qnorm(0.975)
  centre <- (share + z^2 / 2 / n) / (1 + z^2 / n)
  reach <- z / (1 + z^2 / n) * sqrt(share * (1 - share) / n + z^2 / 4 / n^2)
  data.frame(low = centre - reach, high = centre + reach)
}

# How improbable a class may be and still belong to a person's conformal set, so that the sets miss the true class in a share
# "alpha" of people at most. "missed" is 1 minus the probability that each calibration person's true class was given. NULL
# when they are too few for this level.
tv_conformal_limit <- function(missed, alpha) {
  # Rounding must not take the next one.
  place <- ceiling((length(missed) + 1) * (1 - alpha) - 1e-9)
  if (place <= length(missed)) sort(missed)[place]
}
