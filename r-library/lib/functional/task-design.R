# What a task makes a voxel's signal expect: a column for each way in which the events may answer.

# The response to a brief event as it falls into the volumes at "times" (s), a row for each. "events" has onset, duration
# (s; 0 is an impulse of area 1) and weight. "basis" is dupla_gama, dupla_gama_td (with the derivative in time) or
# dupla_gama_td_dd (with that of the dispersion too). "step" is how finely (s) the course is built between volumes.
tv_response_columns <- function(events, times, basis, step) {
  first <- floor(min(0, events$onset) / step)
  grid <- (first:ceiling(max(times) / step)) * step
  stimulus <- numeric(length(grid))
  for (i in seq_len(nrow(events))) {
    stimulus <- stimulus + events$weight[i] * stimulus_of(events$onset[i], events$duration[i], grid, step)
  }
  answer <- response(seq(0, LONGEST, step), basis) * step
  courses <- apply(answer, 2, function(shape) {
    stats::filter(c(numeric(length(shape) - 1), stimulus), shape, sides = 1)[-seq_len(length(shape) - 1)]
  })
  columns <- apply(courses, 2, function(course) stats::approx(grid, course, times)$y)
  matrix(columns, length(times), dimnames = list(NULL, colnames(answer)))
}

# No assumed shape: a column for each part of the "window" (s) after an event, with the weight of the events that are then
# so long ago. Durations don't count.
tv_bin_columns <- function(events, times, window, bins) {
  passed <- outer(times, events$onset, "-")
  # A volume just at an edge belongs to the later part, whatever the rounding errors.
  bin <- floor(passed / (window / bins) + 1e-9) + 1
  vapply(seq_len(bins), function(k) drop((bin == k) %*% events$weight), times)
}

# Slow cosines that take out what is slower than "cutoff" (s), for volumes at "places" (from 1) of "count".
tv_slow_cosines <- function(places, count, tr, cutoff) {
  number <- floor(2 * count * tr / cutoff)
  columns <- cos(pi * outer(places - 0.5, seq_len(number)) / count)
  colnames(columns) <- sprintf("cosseno_%d", seq_len(number))
  columns
}

# How long the response to an event lasts, in seconds.
tv_response_length <- function() LONGEST

LONGEST <- 32

# The difference of two gamma densities, with an area of 1: a long stimulus of height 1 leads to a plateau of 1.
# The derivatives are differences, over 1 s and over a hundredth of the dispersion (Friston 1998).
response <- function(time, basis) {
  shape <- function(time, spread = 1) {
    (stats::dgamma(time, 6 / spread, scale = spread) - stats::dgamma(time, 16) / 6) / (1 - 1 / 6)
  }
  columns <- cbind(
    resposta = shape(time), derivada_temporal = shape(time) - shape(time - 1),
    derivada_dispersao = (shape(time) - shape(time, 1.01)) / 0.01
  )
  columns[, seq_len(switch(basis, dupla_gama = 1, dupla_gama_td = 2, dupla_gama_td_dd = 3)), drop = FALSE]
}

# How much of each step an event covers; an impulse is shared by the two places around it.
stimulus_of <- function(onset, duration, grid, step) {
  if (duration == 0) return(pmax(0, 1 - abs(grid - onset) / step) / step)
  reach <- function(time) pmin(1, pmax(0, (time - grid) / step + 0.5))
  reach(onset + duration) - reach(onset)
}
