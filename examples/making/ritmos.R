# Rhythms over a background that falls with frequency.
set.seed(31)
rate <- 100
# Height of the peak at 10 Hz, in decimal logarithms of power; the muscle at T4 covers everything.
heights <- c(Fz = 0.3, Cz = 0.5, Pz = 0.8, Oz = 1.1, T4 = NA)
rhythms <- t(vapply(heights, function(height) {
  noise_of(120 * rate, rate, function(frequency) {
    if (is.na(height)) return(2 + 0 * frequency)
    10^(1.5 - 1.4 * log10(pmax(frequency, 0.5)) + height * exp(-(frequency - 10)^2 / 2 / 1.2^2))
  })
}, numeric(120 * rate)))
write_edf(path("ritmos.edf"), rhythms, rate, data.frame(onset = 0, duration = 120, trial_type = "olhos_fechados"))
