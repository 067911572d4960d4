# Electrodermal activity: the level of skin conductance and its responses.

# Prepares a conductance channel, opened without its samples, at 20 samples a second: a list of values, tonic (the mean over
# "window" seconds around), rate and present, which is FALSE in pauses.
tv_read_conductance <- function(recording, window) {
  slow <- tv_read_slowly(recording, 20)
  values <- tv_moving_mean(slow$values, 0.5 * slow$rate)
  list(values = values, tonic = tv_moving_mean(values, window * slow$rate), rate = slow$rate, present = slow$present)
}

# The responses: "onset" (s), "duration" until the top (s) and "amplitude" (µS) of each rise of at least "threshold". The
# phasic part tells where they are, since slow rises of the level are none. It also rises when an earlier response leaves
# the window of the mean: so the amplitude is that of the conductance itself, and none takes longer than five seconds.
tv_skin_responses <- function(conductance, threshold) {
  rises <- find_rises(conductance$values - conductance$tonic, threshold)
  responses <- tv_measure_responses(conductance, (rises$from - 1) / conductance$rate, (rises$to - rises$from) / conductance$rate)
  responses[responses$amplitude >= threshold & responses$duration <= 5, ]
}

# Responses whose onset and duration are known, with their amplitudes. Where a person wrote no duration, the top is the
# highest point of the next five seconds.
tv_measure_responses <- function(conductance, onset, duration) {
  values <- conductance$values
  place <- function(time) pmin(length(values), pmax(1, round(time * conductance$rate) + 1))
  for (i in which(duration == 0)) {
    duration[i] <- (which.max(values[place(onset[i]):place(onset[i] + 5)]) - 1) / conductance$rate
  }
  data.frame(onset, duration, amplitude = values[place(onset + duration)] - values[place(onset)])
}

# From each lowest point to the next highest one, where turns smaller than "least" don't count.
find_rises <- function(values, least) {
  turns <- sort(c(1, tv_local_maxima(values), tv_local_maxima(-values), length(values)))
  from <- to <- integer(0)
  rising <- FALSE
  low <- high <- 1
  for (here in turns) {
    if (rising) {
      if (values[here] > values[high]) high <- here
      if (values[high] - values[here] >= least) {
        from[length(from) + 1] <- low
        to[length(to) + 1] <- high
        rising <- FALSE
        low <- here
      }
    } else {
      if (values[here] < values[low]) low <- here
      if (values[here] - values[low] >= least) {
        rising <- TRUE
        high <- here
      }
    }
  }
  list(from = from, to = to)
}
