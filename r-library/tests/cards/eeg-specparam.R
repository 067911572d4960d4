source("support/run.R")

# Spectra of known parts, with the scatter of a quarter of an hour of recording.
set.seed(31)
power_of <- function(frequency, exponent, bend, peaks) {
  values <- 1.2 - log10(if (bend > 0) bend^exponent + frequency^exponent else frequency^exponent)
  for (peak in peaks) values <- values + peak[2] * exp(-(frequency - peak[1])^2 / 2 / peak[3]^2)
  10^(values + rnorm(length(frequency), 0, 0.02))
}
alpha <- c(10, 0.8, 1.2)
beta <- c(21, 0.3, 2)
cases <- list(
  list(to = 40, exponent = 0.7, bend = 0, peaks = list()),
  list(to = 40, exponent = 1.5, bend = 0, peaks = list(alpha, beta)),
  list(to = 40, exponent = 2.4, bend = 0, peaks = list(c(6, 0.5, 1), alpha)),
  list(to = 100, exponent = 1.3, bend = 6, peaks = list(beta)),
  list(to = 100, exponent = 2, bend = 12, peaks = list(alpha, beta))
)
for (case in cases) {
  frequency <- seq(2, case$to, 0.25)
  found <- tv_aperiodic(frequency, power_of(frequency, case$exponent, case$bend, case$peaks), case$bend > 0)
  clear <- found$peaks[found$peaks$clear, ]
  stopifnot(
    abs(found$exponent - case$exponent) < 0.02, abs(found$bend - case$bend) < 0.3, found$r2 > 0.99,
    nrow(clear) == length(case$peaks), abs(found$error - 0.02 * sqrt(2 / pi)) < 0.004
  )
  for (i in seq_along(case$peaks)) stopifnot(abs(unlist(clear[i, 1:3]) - case$peaks[[i]]) < c(0.2, 0.05, 0.3))
}

# What still rises at an end of the range is no peak, nor does it change the exponent. One rhythm is one peak.
frequency <- seq(2, 40, 0.25)
for (edge in list(c(41, 0.6, 2), c(39, 0.5, 2), c(2.5, 0.5, 1), c(1.5, 0.8, 1))) {
  for (i in 1:5) {
    found <- tv_aperiodic(frequency, power_of(frequency, 1, 0, list(edge, alpha)))
    expect_near(found$peaks$frequency, 10, 0.01)
    expect_near(found$exponent, 1, 0.03)
  }
}

card <- function(file, ...) run_card("eeg-specparam", file, ...)
channels <- function(results) table_named(results, "Parte aperiódica por canal")
warnings_of <- function(results) {
  texts <- Filter(function(artifact) artifact$title == "Avisos", results$artifacts)
  if (length(texts)) texts[[1]]$content else ""
}

# The sample was made with an exponent of 1.4; T4 has noise alone. 0 Hz has no place on a logarithmic axis.
sample <- card("ritmos.edf")
used <- channels(sample)[1:4, ]
stopifnot(
  abs(sample$metrics$`Expoente aperiódico` - 1.4) < 0.02, used$`Situação` == "usado",
  identical(channels(sample)$`Situação`[5], "ajuste ruim"), warnings_of(sample) == ""
)
whole <- card("ritmos.edf", canais = "Pz", faixa_min_hz = 0, modo_aperiodico = "joelho", refino_conjunto = FALSE)
stopifnot(abs(channels(whole)$Expoente - 1.4) < 0.1)

# A notch within the range, mains hum, and a channel that was never connected.
rate <- 200
noise <- as.numeric(stats::filter(rnorm(120 * rate), 0.9, "recursive"))
time <- seq_along(noise) / rate
told <- function(signal, ...) {
  results <- card(as_csv(data.frame(Cz = signal, Pz = 3)), taxa_amostragem = rate, faixa_max_hz = 70, ...)
  stopifnot(identical(channels(results)$`Situação`[2], "sem sinal"))
  warnings_of(results)
}
stopifnot(
  grepl("Em 50 Hz.*É o que um filtro deixa", told(drop(tv_filter(noise, rate, notch = 50)))),
  grepl("60 Hz é da rede", told(noise + sin(2 * pi * 60 * time)))
)

refuses <- function(pattern, ...) expect_refusal(pattern, "eeg-specparam", "ritmos.edf", ...)
refuses("termina em 50 Hz", faixa_max_hz = 60)
refuses("poucas frequências", faixa_min_hz = 38)
refuses("separam 0,5 Hz, e a largura mínima", janela_seg = 2)
