# Time until an event, with people in whom it was not seen to happen (censored). "time" is each person's follow-up and
# "event" says whether it ended with the event.

# The Kaplan-Meier curve: a row for each time at which something happens, with the number at risk just before it, the
# events, the survival from there on and its interval (log-log, so that it stays between 0 and 1).
tv_survival_curve <- function(time, event, level = 0.95) {
  times <- sort(unique(time))
  place <- match(time, times)
  leaving <- tabulate(place, length(times))
  events <- tabulate(place[event], length(times))
  at_risk <- rev(cumsum(rev(leaving)))
  survival <- cumprod(1 - events / at_risk)
  error <- sqrt(cumsum(events / (at_risk * (at_risk - events)))) / abs(log(survival))
  reach <- stats::qnorm((1 + level) / 2) * error
  certain <- survival == 1 | survival == 0
  data.frame(
    time = times, at_risk = at_risk, events = events, survival = survival,
    low = ifelse(certain, NA, survival^exp(reach)), high = ifelse(certain, NA, survival^exp(-reach))
  )
}

# Such curves, by their names, with a mark where somebody was lost to follow-up. Below the axis stands how many are at
# risk, in a row for each curve that begins with a piece of its line.
tv_draw_survival <- function(curves, xlab) {
  end <- max(vapply(curves, function(curve) max(curve$time), 0))
  count <- length(curves)
  graphics::par(mar = replace(graphics::par("mar"), 1, 5.4 + count))
  colours <- tv_palette(count)
  if (count > 1) tv_legend(names(curves), colours, lty = seq_len(count))
  tv_frame(c(0, end), c(0, 1), xlab, "Proporção sem o evento")
  marks <- pretty(c(0, end))
  marks <- marks[marks <= end]
  small <- 0.75 * graphics::par("cex")
  graphics::mtext("em risco", 1, 4.2, at = 0, adj = 1.1, cex = small)
  frame <- graphics::par("usr")
  line <- diff(frame[3:4]) / graphics::par("pin")[2] * graphics::par("mai")[1] / graphics::par("mar")[1]
  left <- frame[1] - c(0.09, 0.03) * diff(frame[1:2])
  for (i in seq_len(count)) {
    curve <- curves[[i]]
    graphics::lines(c(0, curve$time), c(1, curve$survival), type = "s", col = colours[i], lty = i, lwd = 2.5)
    lost <- curve$at_risk - curve$events > c(curve$at_risk[-1], 0)
    graphics::points(curve$time[lost], curve$survival[lost], pch = 3, cex = 0.5, col = colours[i])
    at_risk <- c(curve$at_risk, 0)[findInterval(marks, curve$time, left.open = TRUE) + 1]
    graphics::mtext(at_risk, 1, 4.2 + i, at = marks, cex = small, col = colours[i])
    height <- frame[3] - (4.7 + i) * line
    if (count > 1) graphics::segments(left[1], height, left[2], height, lty = i, lwd = 2.5, col = colours[i], xpd = NA)
  }
}

# When half of the people have had the event, with the interval; NA where a curve does not come down so far.
tv_median_time <- function(curve) {
  # A curve of thirds and sevenths may stand at a half but for its last digits.
  first <- function(values) curve$time[which(values <= 0.5 + 1e-12)[1]]
  c(estimate = first(curve$survival), low = first(curve$low), high = first(curve$high))
}

# The log-rank test: whether groups have the event at the same rate. Also how many events each had, and how many it
# would have had at the rate of all.
tv_log_rank <- function(time, event, group) {
  group <- factor(group)
  times <- sort(unique(time[event]))
  at_risk <- vapply(levels(group), function(name) {
    rev(cumsum(rev(tabulate(findInterval(time[group == name], times), length(times)))))
  }, numeric(length(times)))
  at_risk <- matrix(at_risk, length(times))
  events <- tabulate(match(time[event], times), length(times))
  all <- rowSums(at_risk)
  share <- at_risk / all
  observed <- tabulate(group[event], nlevels(group))
  expected <- colSums(events * share)
  spread <- events * (all - events) / pmax(all - 1, 1)
  variance <- diag(colSums(spread * share), nlevels(group)) - crossprod(share, spread * share)
  # A group that nobody of was left at the first event says nothing; the last one follows from the others.
  told <- which(expected > 0)[-1]
  df <- length(told)
  difference <- (observed - expected)[told]
  statistic <- if (df) sum(difference * solve(variance[told, told, drop = FALSE], difference)) else NA
  list(
    statistic = statistic, df = df, p = stats::pchisq(statistic, df, lower.tail = FALSE),
    observed = observed, expected = expected
  )
}

# Cox's regression of the hazard on the columns of a matrix. "ties" is how events at the same time count: "efron",
# "breslow" or "exact" (the conditional likelihood, whose score test is the log-rank test also with ties). With
# "weights" or with a "cluster" of people who are not independent the variance is robust; "exact" takes neither. Gives
# coefficients, variance, loglik, score (the test that no column matters) and infinite: which coefficients have no end,
# because the events tell a column apart wholly. "proportional" has a test for each column: whether its effect stays the
# same over time (Grambsch and Therneau, on the scale of the survival curve).
tv_cox <- function(time, event, x, ties = "efron", weights = NULL, cluster = NULL) {
  robust <- !is.null(weights) || !is.null(cluster)
  if (is.null(weights)) weights <- rep(1, length(time))
  order <- order(-time)
  centre <- colMeans(x)
  scale <- apply(x, 2, stats::sd)
  risk <- risk_sets(time[order], event[order], scale(x, centre, scale)[order, , drop = FALSE], weights[order])
  likelihood <- if (ties == "exact") exact_likelihood else tied_likelihood
  at <- function(beta) likelihood(risk, beta, if (ties == "efron") 1 else 0)

  count <- ncol(x)
  beta <- numeric(count)
  found <- null <- at(beta)
  sums <- totals(null)
  if (rcond(sums$information) < 1e-10) {
    tv_fail(
      "Entre as pessoas ainda em risco quando houve eventos, os preditores não variam ou repetem uns aos outros. Tire ",
      "um deles ou junte categorias raras."
    )
  }
  score <- sum(sums$score * solve(sums$information, sums$score))
  for (round in 1:20) {
    sums <- totals(found)
    # Along a coefficient without end the likelihood grows flat.
    if (rcond(sums$information) < 1e-10) break
    step <- solve(sums$information, sums$score)
    # A step that leads down, far from the top, is halved.
    while ((trial <- at(beta + step))$loglik < found$loglik - 1e-9 && max(abs(step)) > 1e-10) step <- step / 2
    beta <- beta + step
    found <- trial
    if (max(abs(step)) < 1e-9) break
  }
  infinite <- abs(step) > 0.01
  information <- totals(found)$information
  # What is added lets the others' variances be computed, and leaves them as they are.
  if (any(infinite)) information <- information + diag(1e-9 * max(diag(information)), count)
  variance <- solve(information)
  if (robust) {
    moved <- weights[order] * residuals_of(risk, beta, found) %*% variance
    variance <- crossprod(if (is.null(cluster)) moved else rowsum(moved, cluster[order]))
  }
  list(
    coefficients = stats::setNames(beta / scale, colnames(x)), variance = variance / outer(scale, scale),
    loglik = c(null$loglik, found$loglik), infinite = infinite,
    score = list(statistic = score, df = count, p = stats::pchisq(score, count, lower.tail = FALSE)),
    proportional = proportional(found, information, tv_survival_curve(time, event), risk$times)
  )
}

# Those at risk at a time are all rows up to "last", since the rows come by falling time. "squares" holds the products
# of each two columns.
risk_sets <- function(time, event, x, weights) {
  times <- unique(time[event])
  list(
    x = x, squares = products(x), time = time, event = event, weights = weights, times = times,
    last = findInterval(-times, -time),
    own = match(time[event], times), deaths = tabulate(match(time[event], times), length(times))
  )
}

# The likelihood with its slope and curvature, a row for each time with events. Of d events at one time each next one
# finds the others less at risk by 1/d (Efron), or not at all (Breslow).
tied_likelihood <- function(risk, beta, efron) {
  line <- as.vector(risk$x %*% beta)
  hazard <- risk$weights * exp(line)
  terms <- hazard * cbind(1, risk$x, risk$squares)
  at_risk <- apply(terms, 2, cumsum)[risk$last, , drop = FALSE]
  dying <- rowsum(terms[risk$event, , drop = FALSE], risk$own)
  each <- rep(seq_along(risk$times), risk$deaths)
  gone <- efron * (sequence(risk$deaths) - 1) / risk$deaths[each]
  sums <- at_risk[each, , drop = FALSE] - gone * dying[each, , drop = FALSE]

  columns <- seq_len(ncol(risk$x))
  mean <- sums[, 1 + columns, drop = FALSE] / sums[, 1]
  weight <- as.vector(rowsum(risk$weights[risk$event], risk$own) / risk$deaths)[each]
  spread <- sums[, -c(1, 1 + columns), drop = FALSE] / sums[, 1] - products(mean)
  own <- risk$weights[risk$event]
  list(
    loglik = sum(own * line[risk$event]) - sum(weight * log(sums[, 1])),
    score = rowsum(own * risk$x[risk$event, , drop = FALSE], risk$own) - rowsum(weight * mean, each),
    information = rowsum(weight * spread, each),
    each = each, gone = gone, mean = mean, rise = weight / sums[, 1]
  )
}

# The same for the probability that, of all sets of d people at risk, just these had the event. Its sums over all sets
# grow person by person; they are kept as means over the sets, which neither overflow nor vanish.
exact_likelihood <- function(risk, beta, ...) {
  line <- as.vector(risk$x %*% beta)
  hazard <- exp(line)
  columns <- seq_len(ncol(risk$x))
  first <- rep(columns, length(columns))
  second <- rep(columns, each = length(columns))
  size <- 0:max(risk$deaths)
  all <- cbind(size == 0, matrix(0, length(size), length(columns) + length(first)))
  means <- matrix(0, length(risk$times), ncol(all))
  person <- 0
  for (k in seq_along(risk$times)) {
    while (person < risk$last[k]) {
      person <- person + 1
      x <- risk$x[person, ]
      smaller <- rbind(0, all[-length(size), , drop = FALSE])
      slope <- smaller[, 1 + columns, drop = FALSE]
      joined <- cbind(
        smaller[, 1], slope + outer(smaller[, 1], x),
        smaller[, -c(1, 1 + columns)] + slope[, first] * rep(x[second], each = length(size)) +
          slope[, second] * rep(x[first], each = length(size)) + outer(smaller[, 1], risk$squares[person, ])
      )
      all <- (1 - size / person) * all + size / person * hazard[person] * joined
    }
    means[k, ] <- all[risk$deaths[k] + 1, ]
  }
  mean <- means[, 1 + columns, drop = FALSE] / means[, 1]
  list(
    loglik = sum(line[risk$event]) - sum(log(means[, 1]) + lchoose(risk$last, risk$deaths)),
    score = rowsum(risk$x[risk$event, , drop = FALSE], risk$own) - mean,
    information = means[, -c(1, 1 + columns), drop = FALSE] / means[, 1] - products(mean)
  )
}

products <- function(x) {
  columns <- seq_len(ncol(x))
  x[, rep(columns, length(columns)), drop = FALSE] * x[, rep(columns, each = length(columns)), drop = FALSE]
}

totals <- function(likelihood) {
  score <- colSums(likelihood$score)
  list(score = score, information = matrix(colSums(likelihood$information), length(score)))
}

# How much each person pulls at the coefficients: the event that they had, less what was expected while they were at
# risk.
residuals_of <- function(risk, beta, found) {
  rise <- cbind(found$rise, found$rise * found$mean)
  by_time <- rowsum(rise, found$each)
  # Times fall, and a person was at risk at the event times up to their own.
  so_far <- rbind(apply(by_time[rev(seq_len(nrow(by_time))), , drop = FALSE], 2, cumsum), 0)
  so_far <- matrix(so_far, ncol = ncol(rise))
  before <- findInterval(risk$time, rev(risk$times))
  expected <- so_far[ifelse(before == 0, nrow(so_far), before), , drop = FALSE]
  expected[risk$event, ] <- expected[risk$event, ] - rowsum(found$gone * rise, found$each)[risk$own, ]
  residual <- -exp(as.vector(risk$x %*% beta)) * (risk$x * expected[, 1] - expected[, -1])
  own_mean <- rowsum(found$mean, found$each) / risk$deaths
  residual[risk$event, ] <- residual[risk$event, ] + risk$x[risk$event, ] - own_mean[risk$own, ]
  residual
}

# A score test for each column: would it help to let its effect change as the survival curve falls?
proportional <- function(found, information, curve, times) {
  height <- c(1, curve$survival)[match(times, curve$time)]
  height <- mean(height) - height
  count <- ncol(found$score)
  score <- colSums(height * found$score)
  once <- matrix(colSums(height * found$information), count)
  twice <- matrix(colSums(height^2 * found$information), count)
  vapply(seq_len(count), function(j) {
    statistic <- score[j]^2 / (twice[j, j] - sum(once[, j] * solve(information, once[, j])))
    stats::pchisq(statistic, 1, lower.tail = FALSE)
  }, 0)
}
