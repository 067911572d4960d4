# How well repeated measures of the same things agree.

# What repeated measures tell of a method's own error: the intraclass correlation (icc), the standard error of
# measurement (sem) and the smallest difference between two measures that can be told from noise (sdc), each with its
# estimate, low and high. "measures" has a row for each thing measured and a column for each session or rater. "model"
# is Shrout and Fleiss's: "1_1" when each row has raters of its own (then some may be missing), "2_1" when a systematic
# difference between the columns counts as error, "3_1" when it doesn't. The intervals are those of
# tv_bootstrap_sums(); "participant" names each row's when several belong to one.
tv_measurement_error <- function(measures, model, n, seed, participant = seq_len(nrow(measures))) {
  found <- if (model == "1_1") own_raters(measures) else same_raters(measures, absolute = model == "2_1")
  tv_bootstrap_sums(found$errors, rowsum(found$sums, participant, reorder = FALSE), n, seed)
}

same_raters <- function(measures, absolute) {
  # Small numbers, so that the differences between sums keep their digits.
  usual <- colMeans(measures)
  measures <- t(t(measures) - usual)
  mean <- rowMeans(measures)
  k <- ncol(measures)
  errors <- function(sums) {
    n <- sums[1]
    columns <- sums[-(1:4)] / n
    people <- k * (sums[3] - sums[2]^2 / n) / (n - 1)
    rest <- max(0, sums[4] - n * sum((columns - mean(columns))^2)) / ((n - 1) * (k - 1))
    shift <- if (absolute) stats::var(columns + usual) - rest / n else 0
    # Columns that differ less than chance would have them do not make the error smaller.
    errors_from((people - rest) / (people + (k - 1) * rest + k * shift), sqrt(rest + max(shift, 0)))
  }
  list(sums = cbind(1, mean, mean^2, rowSums((measures - mean)^2), measures), errors = errors)
}

# A one-way analysis of variance, also for rows with different numbers of measures.
own_raters <- function(measures) {
  measures <- measures - mean(measures, na.rm = TRUE)
  count <- rowSums(!is.na(measures))
  mean <- rowMeans(measures, na.rm = TRUE)
  errors <- function(sums) {
    n <- sums[1]
    all <- sums[2]
    people <- (sums[5] - sums[4]^2 / all) / (n - 1)
    rest <- sums[6] / (all - n)
    k <- (all - sums[3] / all) / (n - 1)
    errors_from((people - rest) / (people + (k - 1) * rest), sqrt(rest))
  }
  within <- rowSums((measures - mean)^2, na.rm = TRUE)
  list(sums = cbind(1, count, count^2, count * mean, count * mean^2, within), errors = errors)
}

errors_from <- function(icc, sem) {
  c(icc = icc[[1]], sem = sem[[1]], sdc = stats::qnorm(0.975) * sqrt(2) * sem[[1]])
}
