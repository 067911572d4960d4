# Breaths in the trace of a belt or an air-flow sensor, whatever its unit.

# Prepares a respiration channel, opened without its samples: 25 samples a second, without what is slower than a mean over
# "drift" seconds, in standard deviations. A list of values, NA in pauses, and rate.
tv_read_breathing <- function(recording, drift = 8) {
  slow <- tv_read_slowly(recording, 25)
  # Half a second hides no breath, and takes the noise from its top.
  values <- tv_moving_mean(slow$values, 0.5 * slow$rate) - tv_moving_mean(slow$values, drift * slow$rate, balanced = FALSE)
  values[!slow$present] <- NA
  spread <- stats::sd(values, na.rm = TRUE)
  list(values = if (spread > 0) values / spread else values, rate = slow$rate)
}

# The seconds at which the breaths that tv_read_breathing() prepared are highest, "least" seconds apart. A breath has to
# leave the middle on both sides, so that noise there makes none.
tv_find_breaths <- function(breathing, least = 1.5) {
  values <- breathing$values
  beyond <- 0.25 * stats::median(abs(values), na.rm = TRUE)
  side <- (values > beyond) - (values < -beyond)
  where <- which(side != 0)
  if (length(where) == 0) return(numeric(0))
  run <- cumsum(c(TRUE, diff(side[where]) != 0))
  above <- side[where] > 0
  tops <- vapply(split(where[above], run[above]), function(places) places[which.max(values[places])], 0, USE.NAMES = FALSE)
  # A run that the recording or a pause cuts has its highest point at the cut.
  tops <- tops[tops > 1 & tops < length(values)]
  tops <- tops[!is.na(values[tops - 1] + values[tops + 1])]
  tops <- tops[tv_keep_apart(tops / breathing$rate, values[tops], least)]
  (tops - 1) / breathing$rate
}

# The breaths by their tops (s): "time", the "period" until the next one (s) and the "volume" per time (Birn 2006), the way
# from the lowest point between the two up to the first, by the period; in standard deviations a second. A pause of the
# recorder ends no breath.
tv_breath_volumes <- function(breathing, tops, breaks = numeric(0)) {
  tops <- sort(tops)
  if (length(tops) < 2) return(data.frame(time = numeric(0), period = numeric(0), volume = numeric(0)))
  place <- pmin(length(breathing$values), round(tops * breathing$rate) + 1)
  lowest <- vapply(seq_along(place)[-1], function(i) min(breathing$values[place[i - 1]:place[i]]), 0)
  period <- diff(tops)
  breaths <- data.frame(time = tops[-length(tops)], period, volume = (breathing$values[place[-length(place)]] - lowest) / period)
  breaths[diff(findInterval(tops, sort(breaks))) == 0, ]
}
