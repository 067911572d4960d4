# How the values of a volume are distributed. Scanners store whole numbers, and millions of those are counted
# once instead of being sorted again and again.

# Number, mean, standard deviation, extremes and quantiles (as R's own quantile()) of finite values.
tv_describe <- function(values, quantiles = c(0.02, 0.5, 0.98)) {
  counts <- whole_counts(values)
  if (is.null(counts)) {
    found <- c(
      length(values), mean(values), stats::sd(values), range(values),
      stats::quantile(values, quantiles, names = FALSE)
    )
  } else {
    n <- sum(counts$n)
    mean <- sum(counts$value * counts$n) / n
    place <- (n - 1) * quantiles + 1
    at <- function(place) counts$value[findInterval(place - 1, cumsum(counts$n)) + 1]
    low <- at(floor(place))
    between <- low + (place - floor(place)) * (at(ceiling(place)) - low)
    spread <- sqrt(sum((counts$value - mean)^2 * counts$n) / (n - 1))
    found <- c(n, mean, spread, range(counts$value[counts$n > 0]), between)
  }
  stats::setNames(found, c("n", "mean", "sd", "min", "max", paste0("q", 100 * quantiles)))
}

# Counts of values in bars of equal width: edges and n. Whole numbers get bars of a whole width, else some
# bars would hold more numbers than their neighbours.
tv_count_bins <- function(values, bars) {
  counts <- whole_counts(values)
  if (is.null(counts)) {
    limits <- range(values, finite = TRUE)
    if (limits[1] == limits[2]) limits <- limits + c(-0.5, 0.5)
    edges <- seq(limits[1], limits[2], length.out = bars + 1)
    return(list(edges = edges, n = tabulate(.bincode(values, edges, FALSE, TRUE), bars)))
  }
  width <- ceiling(length(counts$n) / bars)
  bar <- (seq_along(counts$n) - 1) %/% width + 1
  list(edges = counts$value[1] - 0.5 + width * 0:max(bar), n = as.vector(rowsum(as.numeric(counts$n), bar)))
}

# Otsu's threshold: the cut that leaves the least variance within the two sides.
tv_otsu <- function(values, bars = 512) {
  counts <- tv_count_bins(values, bars)
  middle <- (utils::head(counts$edges, -1) + counts$edges[-1]) / 2
  below <- cumsum(counts$n) / sum(counts$n)
  sum_below <- cumsum(counts$n * middle) / sum(counts$n)
  total <- sum_below[length(sum_below)]
  between <- (total * below - sum_below)^2 / (below * (1 - below))
  between[!is.finite(between)] <- 0
  # Over an empty stretch every cut is as good: take its middle.
  best <- which(between >= max(between) * (1 - 1e-12))
  mean(counts$edges[best + 1])
}

# Whether finite values are Hounsfield units, as in CT: much air about -1000, much soft tissue about 0, and little between both.
tv_in_hounsfield <- function(values) {
  # No air, as in nearly all other images.
  if (min(values) >= -900) return(FALSE)
  # Outside a mask there may be nothing but zeros.
  values <- values[values != 0]
  share <- function(from, to) mean(values > from & values < to)
  # Phases are spread over all numbers where there is only noise.
  min(share(-1100, -900), share(-150, 150)) > max(0.02, 2 * share(-800, -200))
}

# The intensity below which a voxel counts as background: a tenth of the 98th percentile of what is not empty.
tv_background_limit <- function(values) {
  tv_describe(values[values > 0], 0.98)[["q98"]] / 10
}

# Every whole number from the least to the greatest with its count; NULL for other values.
whole_counts <- function(values) {
  if (!is.integer(values) || length(values) == 0 || anyNA(values)) return(NULL)
  limits <- as.numeric(c(min(values), max(values))) # range() would copy them
  if (diff(limits) > 2^20) return(NULL)
  value <- seq(limits[1], limits[2])
  list(value = value, n = tabulate(values - as.integer(limits[1] - 1), length(value)))
}
