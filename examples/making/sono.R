# A short sleep.
# Spikes and ripples at T3, slow waves with spindles at Cz. Ripples need a fast recorder.
set.seed(32)
rate <- 600
time <- seq_len(120 * rate) / rate
rise <- function(at, width) exp(-0.5 * ((time - at) / width)^2)
slow_noise <- function() 6 * as.numeric(stats::filter(rnorm(length(time)), 0.98, "recursive")) / 5
asleep <- time > 30
spikes <- seq(6, 114, by = 9) + 0.4
ripples <- c(spikes[spikes > 30][1:4], seq(35, 115, by = 10))
temporal <- slow_noise()
for (at in spikes) temporal <- temporal - 90 * rise(at, 0.012) + 35 * rise(at + 0.13, 0.05)
for (at in ripples) temporal <- temporal + 9 * rise(at, 0.02) * sin(2 * pi * 140 * time)
# The spindles are strongest 45 degrees before the slow wave's peak.
turn <- cumsum(2 * pi * (0.8 + 0.08 * sin(2 * pi * time / 17)) / rate)
vertex <- slow_noise() + asleep * (55 * cos(turn) + 7 * (1 + cos(turn + pi / 4)) * sin(2 * pi * 13.5 * time))
sleep <- rbind(T3 = temporal, Cz = vertex) + rnorm(2 * length(time), 0, 0.8)
night <- data.frame(onset = seq(0, 90, by = 30), duration = 30, trial_type = paste("Sleep stage", c("W", "N2", "N3", "N3")))
write_edf(path("sono.edf"), sleep, rate, night)
