# A body at rest.
# The heart beats faster while the chest fills; two beats come too early. Sweat glands answer six times, and a muscle
# contracts three times.
set.seed(32)
seconds <- 180
clock <- function(rate) (seq_len(seconds * rate) - 1) / rate
breath <- function(time) 2 * pi * (0.25 * time + 0.4 * sin(2 * pi * time / 60))
beats <- 0.5
while (max(beats) < seconds - 1.2) {
  last <- max(beats)
  beats <- c(beats, last + 0.86 - 0.04 * sin(breath(last)) + 0.03 * sin(2 * pi * 0.1 * last) + rnorm(1, 0, 0.008))
}
early <- c(71, 150)
beats[early] <- beats[early] - 0.33
beats <- round(beats, 4)
time <- clock(200)
wave <- function(at, width, height) {
  rowSums(vapply(at, function(at) height * exp(-0.5 * ((time - at) / width)^2), time))
}
regular <- beats[-early]
ecg <- wave(regular - 0.16, 0.02, 0.12) + wave(regular, 0.011, 1.1) + wave(regular + 0.036, 0.01, -0.2) +
  wave(regular + 0.28, 0.045, 0.28) + wave(beats[early], 0.028, 1.5) + wave(beats[early] + 0.3, 0.06, -0.5) +
  0.3 * sin(breath(time)) + 0.4 * sin(2 * pi * time / 37) + rnorm(length(time), 0, 0.02)
tension <- rowSums(vapply(c(30, 80, 130), function(from) (time > from & time < from + 5) + 0, time))
emg <- rnorm(length(time)) * (5 + 75 * tension)
belt <- sin(breath(clock(20))) * (1 + 0.2 * sin(2 * pi * clock(20) / 45)) + rnorm(seconds * 20, 0, 0.03)
sweat <- 5 + 0.4 * sin(2 * pi * clock(10) / 200) + rnorm(seconds * 10, 0, 0.001)
for (i in 1:6) {
  since <- pmax(0, clock(10) - 27 * i)
  sweat <- sweat + 0.1 * i * (exp(-since / 4) - exp(-since / 0.8)) / 0.535
}
write_edf(
  path("fisiologia.edf"), list(ECG = ecg, Resp = belt, EDA = sweat, `EMG antebraco` = emg), c(200, 20, 10, 200),
  data.frame(onset = 4, duration = 0, trial_type = "gatilho"), unit = c("mV", "a.u.", "uS", "uV"), limit = c(5, 3, 20, 1000)
)
write_tsv(data.frame(onset = beats, duration = 0, trial_type = "batimento"), "fisiologia_batimentos.tsv")
