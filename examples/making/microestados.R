# Four maps that take turns.
# A 10 Hz rhythm whose map changes every 60 to 200 ms: up to the right front, up to the left front, to the front, and from the
# middle outwards.
set.seed(31)
rate <- 100
places <- tv_standard_positions(channels) / 95
maps <- cbind(places[, 1] + 0.5 * places[, 2], 0.5 * places[, 2] - places[, 1], places[, 2], places[, 3])
maps <- scale(maps) / sqrt(nrow(maps) - 1)
lengths <- sample(6:20, 400, TRUE)
state <- 1 + cumsum(c(0, sample(1:3, 399, TRUE))) %% 4
state <- rep(state, lengths)[seq_len(40 * rate)]
swing <- 60 * sin(2 * pi * cumsum(rnorm(length(state), 10, 2)) / rate)
recording <- maps[, state] * rep(swing, each = nrow(maps)) + rnorm(length(channels) * length(state), 0, 2.5)
rownames(recording) <- channels
write_edf(path("microestados.edf"), recording, rate, data.frame(onset = 0, duration = 0, trial_type = "")[0, ])
