# An EEG of a hand that moves.
set.seed(36)
rate <- 200
time <- seq_len(90 * rate) / rate
moves <- data.frame(onset = round(seq(2, 86, by = 2.9) + runif(29, 0, 0.3), 2), duration = 0, trial_type = "mao")
# A rhythm whose frequency wanders a little, so that nothing but a reset ties its phase to the movements.
turning <- function(frequency) {
  cumsum(2 * pi * (frequency + stats::filter(rnorm(length(time), 0, 0.1), 0.99, "recursive")) / rate)
}
since <- time - c(-10, moves$onset)[findInterval(time, moves$onset) + 1]
moving <- plogis((since - 0.25) / 0.03) * plogis((1.2 - since) / 0.05)
hand <- cos(turning(10))
slow <- turning(6)
reset <- ifelse(since < 0.8, 12 * sin(2 * pi * 6 * since) * exp(-0.5 * ((since - 0.25) / 0.1)^2), 0)
background <- t(replicate(3, as.numeric(stats::filter(rnorm(length(time), 0, 1.5), 0.93, "recursive"))))
signals <- background + rbind(
  C3 = 12 * (1 - 0.6 * moving) * hand, C4 = 12 * (1 - 0.2 * moving) * hand,
  Fz = 8 * cos(slow) + reset + 2 * (1 + cos(slow)) * cos(turning(50))
)
write_edf(path("mao.edf"), signals, rate, moves)
write_tsv(moves, "mao_events.tsv")
