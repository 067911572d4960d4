# Logistic regression that holds its coefficients small, by coordinate descent (Friedman, Hastie and Tibshirani 2010).

# Learns who "is" a case. With alpha = 1 (lasso) few features get a coefficient; with less (elastic net) related ones share
# it. The penalty is a part ("share") of the least that lets no feature in. Each example has a weight. Gives the score of
# new examples as a function.
tv_elastic_net <- function(features, is, weight, alpha, share) {
  weight <- weight / sum(weight)
  intercept <- stats::qlogis(sum(weight * is))
  coefficients <- numeric(ncol(features))
  penalty <- share * max(abs(crossprod(features, weight * (is - stats::plogis(intercept))))) / alpha
  score <- rep(intercept, nrow(features))
  for (step in 1:100) {
    # Around the present coefficients the likelihood is nearly a sum of weighted squares.
    chance <- stats::plogis(score)
    rest <- weight * (is - chance)
    curvature <- weight * pmax(chance * (1 - chance), 1e-5)
    wanted <- score + rest / curvature
    # Few will stay in: the strongest are tried first.
    pull <- abs(drop(crossprod(features, rest))) * (coefficients == 0)
    some <- sort(c(which(coefficients != 0), utils::head(order(-pull), min(10, sum(pull > penalty * alpha * (1 + 1e-6))))))
    middle <- colSums(features[, some, drop = FALSE] * curvature) / sum(curvature)
    centred <- sweep(features[, some, drop = FALSE], 2, middle)
    products <- crossprod(centred, centred * curvature)
    found <- descend(products, drop(crossprod(centred, wanted * curvature)), coefficients[some], penalty, alpha)
    change <- max(0, abs(found - coefficients[some]))
    coefficients[some] <- found
    intercept <- sum(curvature * wanted) / sum(curvature) - sum(middle * found)
    score <- intercept + drop(features[, some, drop = FALSE] %*% found)
    if (change < 1e-6) break
  }
  function(new) intercept + drop(new %*% coefficients)
}

# One coefficient after the other takes its best value beside the others, until they stay as they are. Most stay 0, so that
# those that don't are settled among themselves before all are tried again.
descend <- function(products, gains, coefficients, penalty, alpha) {
  own <- diag(products)
  least <- penalty * alpha
  below <- own + penalty * (1 - alpha)
  all <- some <- seq_along(coefficients)
  rest <- gains - drop(products %*% coefficients)
  repeat {
    change <- 0
    for (i in some) {
      before <- coefficients[i]
      gain <- rest[i] + own[i] * before
      now <- if (gain > least) (gain - least) / below[i] else if (gain < -least) (gain + least) / below[i] else 0
      if (now == before) next
      coefficients[i] <- now
      rest <- rest - products[, i] * (now - before)
      change <- max(change, abs(now - before))
    }
    settled <- change < 1e-5
    if (settled && length(some) == length(all)) return(coefficients)
    some <- if (settled) all else which(coefficients != 0)
  }
}
