# An EEG with stimuli, blinks and a dead electrode.
set.seed(35)
rate <- 200
time <- seq_len(90 * rate) / rate
stimuli <- data.frame(onset = round(seq(1.5, 88, by = 0.9) + runif(97, 0, 0.1), 2), duration = 0)
stimuli$trial_type <- ifelse(seq_len(97) %% 4 == 3, "alvo", "padrao")
bumps <- function(at, width, height = 1) {
  rowSums(vapply(seq_along(at), function(i) height * exp(-0.5 * ((time - at[i]) / width)^2), time))
}
blinks <- 160 * bumps(cumsum(c(2.2, runif(21, 3, 4.9))), 0.06)
# The eyes look to one side and back.
looks <- 60 * rowSums(vapply(seq(5.3, 85, by = 8), function(from) (time > from & time < from + 1.1) + 0, time))
evoked <- -6 * bumps(stimuli$onset + 0.1, 0.02)
target <- stimuli$trial_type == "alvo"
late <- 12 * bumps(stimuli$onset[target] + 0.38, 0.06) + 3 * bumps(stimuli$onset[!target] + 0.38, 0.06)
upwards <- near("Fp1") + near("Fp2")
upwards <- 0.6 * upwards / max(upwards)
sideways <- 0.4 * (near("F8") - near("F7"))
background <- t(vapply(channels, function(name) {
  as.numeric(stats::filter(rnorm(length(time)), 0.95, "recursive"))
}, time))
evoked_eeg <- 2.2 * (shared / sqrt(rowSums(shared^2))) %*% background + outer(near("Cz"), evoked) +
  outer(near("Pz"), late) + outer(upwards, blinks) + outer(sideways, looks) +
  matrix(rnorm(length(background), 0, 0.7), nrow(background))
rownames(evoked_eeg) <- channels
evoked_eeg["T5", ] <- 0
eyes <- rbind(VEOG = blinks, HEOG = looks) + rnorm(2 * length(time), 0, 1.5)
write_edf(path("estimulos.edf"), rbind(evoked_eeg, eyes), rate, stimuli)
write_tsv(stimuli, "estimulos_events.tsv")
