# An EEG that falls silent.
# Activity, then bursts of 3 s with 7 s of silence between them, then activity again; at the end C4 comes off.
set.seed(32)
rate <- 64
time <- (seq_len(10 * 60 * rate) - 1) / rate
active <- time < 180 | time >= 420 | (time - 180) %% 10 < 3
silent <- t(vapply(c("C3", "C4"), function(channel) {
  activity <- noise_of(length(time), rate, function(frequency) 10 / (1 + (frequency / 5)^2) * (frequency > 0.5))
  ifelse(active, activity, 0) + rnorm(length(time), 0, 0.5)
}, time))
silent["C4", time >= 540] <- 0
phases <- data.frame(onset = c(0, 180, 420), duration = c(180, 240, 180), trial_type = c("ativo", "surto-supressao", "ativo"))
write_edf(path("supressao.edf"), silent, rate, phases)
