# Propensity scores: comparing treated and untreated people who were not assigned by chance, as if they were alike.
# "treated" is TRUE and FALSE, "score" each person's probability of treatment.

# Weights that make both groups alike: like everybody ("ate") or like the treated ("att").
tv_propensity_weights <- function(score, treated, target) {
  if (target == "att") ifelse(treated, 1, score / (1 - score)) else ifelse(treated, 1 / score, 1 / (1 - score))
}

# Pairs: each treated person, from the highest score down, takes the nearest untreated one who is still free and no
# farther than "caliper" standard deviations of the score's logit. Gives the pair's number for each person, NA without.
tv_match_pairs <- function(score, treated, caliper) {
  place <- stats::qlogis(score)
  reach <- caliper * stats::sd(place)
  free <- which(!treated)
  pair <- rep(NA_integer_, length(score))
  for (person in which(treated)[order(-place[treated])]) {
    if (length(free) == 0) break
    distance <- abs(place[free] - place[person])
    nearest <- which.min(distance)
    if (distance[nearest] <= reach) {
      pair[c(person, free[nearest])] <- sum(!is.na(pair)) / 2 + 1
      free <- free[-nearest]
    }
  }
  pair
}

# How far the treated lie above the others in each column of a matrix, in standard deviations (the groups' variances
# averaged, before any weighting, so that before and after have one measure).
tv_standardised_differences <- function(x, treated, weights = rep(1, length(treated))) {
  variance <- function(rows) apply(x[rows, , drop = FALSE], 2, stats::var)
  spread <- sqrt((variance(treated) + variance(!treated)) / 2)
  mean <- function(rows) colSums(weights[rows] * x[rows, , drop = FALSE]) / sum(weights[rows])
  (mean(treated) - mean(!treated)) / spread
}
