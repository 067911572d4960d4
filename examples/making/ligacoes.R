# An EEG with a rhythm that two electrodes share and one that travels.
set.seed(36)
rate <- 100
time <- seq_len(60 * rate) / rate
alpha <- function() drop(scale(tv_filter(rnorm(length(time)), rate, 9, 11)))
shared <- alpha()
travelling <- alpha()
# 3 samples are 30 ms, nearly a third of a cycle.
later <- c(travelling[1:3], travelling[seq_len(length(time) - 3)])
linked <- t(vapply(c("F3", "F4", "C3", "C4", "P3", "P4", "O1", "O2"), function(name) {
  as.numeric(stats::filter(rnorm(length(time), 0, 1.5), 0.95, "recursive")) + rnorm(length(time), 0, 2)
}, time))
linked[c("O1", "O2"), ] <- linked[c("O1", "O2"), ] + outer(c(12, 10), shared)
linked[c("F3", "P3"), ] <- linked[c("F3", "P3"), ] + 8 * rbind(travelling, later)
write_edf(path("ligacoes.edf"), linked, rate, data.frame(onset = 0, duration = 60, trial_type = "repouso"))
