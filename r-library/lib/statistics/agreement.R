# How well repeated measures of the same things agree.

# Cohen's kappa of two vectors of categories: how much more often they agree than chance would have it, from 0 to 1. NaN
# when both name one and the same category throughout.
tv_kappa <- function(first, second) {
  categories <- unique(c(first, second))
  count <- length(categories)
  pairs <- match(first, categories) + count * (match(second, categories) - 1)
  shares <- matrix(tabulate(pairs, count^2), count) / length(first)
  chance <- sum(rowSums(shares) * colSums(shares))
  (sum(diag(shares)) - chance) / (1 - chance)
}

# What repeated measures tell of a method's own error: the intraclass correlation (icc), the standard error of
# measurement (sem) and the smallest difference between two measures that can be told from noise (sdc), each with its
# estimate, low and high. "measures" has a row for each thing measured and a column for each session or rater. "model"
# is Shrout and Fleiss's: "1_1" when each row has raters of its own (then some may be missing), "2_1" when a systematic
# difference between the columns counts as error, "3_1" when it doesn't. "participant" names each row's when several
# belong to one.
#
# Resampled participants give the intervals. They say nothing of other raters: with "2_1" those of sem and sdc hold for
# these raters only. That of icc reaches as far as the F distribution has it too.
tv_measurement_error <- function(measures, model, n, seed, participant = seq_len(nrow(measures))) {
  found <- if (model == "1_1") own_raters(measures) else same_raters(measures, absolute = model == "2_1")
  errors <- tv_bootstrap_sums(
    function(sums) errors_from(found$variation(sums)), rowsum(found$sums, participant, reorder = FALSE), n, seed
  )
  people <- length(unique(participant))
  limits <- f_limits(found$variation(colSums(found$sums)), errors[["icc", "estimate"]], people, model)
  errors["icc", "low"] <- min(errors["icc", "low"], limits[1])
  errors["icc", "high"] <- max(errors["icc", "high"], limits[2])
  errors
}

# The row of "measures" that alone decides the intraclass correlation, as tv_deciding_row() has it: NULL or list(row, icc), with
# the correlation of all rows and without it.
tv_deciding_measures <- function(measures, model) {
  if (nrow(measures) < 6) return(NULL)
  found <- if (model == "1_1") own_raters(measures) else same_raters(measures, absolute = model == "2_1")
  total <- colSums(found$sums)
  icc <- c(errors_from(found$variation(total))[["icc"]], apply(found$sums, 1, function(own) {
    errors_from(found$variation(total - own))[["icc"]]
  }))
  z <- atanh(pmin(pmax(icc, -1 + 1e-9), 1 - 1e-9))
  moved <- abs(z[1] - z[-1])
  pull <- ifelse(moved > pmax(abs(z[1]), abs(z[-1])) / 3, moved * sqrt(nrow(measures) - 4) / stats::qnorm(0.975), 0)
  row <- which.max(pull)
  if (length(row) && pull[row] > 1) list(row = row, icc = icc[c(1, row + 1)])
}

# What the intervals of "2_1" say of other raters than "these", who are so many. Made-up raters who differed by as much as
# they erred: with 3 of them and 100 rows the F distribution's interval held the truth in 82%, with 10 in 92%.
tv_other_raters <- function(these, count) {
  paste0(
    "Os intervalos do SEM e do SDC95 valem para ", these, "; outros podem diferir mais entre si. O do ICC conta com isso",
    if (count < 10) {
      paste0(
        ", mas ", count, sub("^est.s", "", these), " dizem pouco de quanto outros difeririam: se diferem muito entre si, ",
        "ele sai estreito demais"
      )
    }, "."
  )
}

# The mean squares between rows (rows) and of what is left (rest), the variance between raters that counts as error
# (raters), and how many rate each row (count).
same_raters <- function(measures, absolute) {
  # Small numbers, so that the differences between sums keep their digits.
  usual <- colMeans(measures)
  measures <- t(t(measures) - usual)
  mean <- rowMeans(measures)
  k <- ncol(measures)
  variation <- function(sums) {
    n <- sums[1]
    columns <- sums[-(1:4)] / n
    rest <- max(0, sums[4] - n * sum((columns - mean(columns))^2)) / ((n - 1) * (k - 1))
    list(
      rows = k * (sums[3] - sums[2]^2 / n) / (n - 1), rest = rest,
      raters = if (absolute) stats::var(columns + usual) - rest / n else 0, count = k
    )
  }
  list(sums = cbind(1, mean, mean^2, rowSums((measures - mean)^2), measures), variation = variation)
}

# A one-way analysis of variance, also for rows with different numbers of measures.
own_raters <- function(measures) {
  measures <- measures - mean(measures, na.rm = TRUE)
  count <- rowSums(!is.na(measures))
  mean <- rowMeans(measures, na.rm = TRUE)
  variation <- function(sums) {
    n <- sums[1]
    all <- sums[2]
    list(
      rows = (sums[5] - sums[4]^2 / all) / (n - 1), rest = sums[6] / (all - n), raters = 0,
      count = (all - sums[3] / all) / (n - 1)
    )
  }
  within <- rowSums((measures - mean)^2, na.rm = TRUE)
  list(sums = cbind(1, count, count^2, count * mean, count * mean^2, within), variation = variation)
}

errors_from <- function(of) {
  # Raters who differ less than chance would have them do not make the error smaller.
  sem <- sqrt(of$rest + max(of$raters, 0))[[1]]
  c(icc = correlation(of), sem = sem, sdc = stats::qnorm(0.975) * sqrt(2) * sem)
}

correlation <- function(of, rows = of$rows) {
  ((rows - of$rest) / (rows + (of$count - 1) * of$rest + of$count * of$raters))[[1]]
}

# McGraw and Wong (1996), whose limits also allow for raters who differ. Several rows of a person count as one.
f_limits <- function(of, icc, people, model) {
  k <- of$count
  if (icc >= 1) return(c(NA, NA))
  free <- (people - (model != "1_1")) * (k - 1)
  if (model == "2_1") {
    share <- k * icc / (1 - icc)
    raters <- share * (of$raters + of$rest / people)
    rest <- of$rest * (1 + share * (people - 1) / people)
    # Below no agreement the two parts could cancel out.
    free <- max(k - 1, (raters + rest)^2 / (raters^2 / (k - 1) + rest^2 / free))
  }
  reach <- stats::qf(0.975, c(people - 1, free), c(free, people - 1))
  c(correlation(of, of$rows / reach[1]), correlation(of, of$rows * reach[2]))
}
