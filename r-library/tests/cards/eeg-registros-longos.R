source("support/run.R")

# Forty minutes of noise between 4 and 12 Hz, on an offset, a drift and hum that the filters have to take away. Its last 20 s
# of each tenth minute are silent, and so are minutes 27 to 33, across which the recording is read in two pieces.
set.seed(32)
rate <- 100
time <- (seq_len(40 * 60 * rate) - 1) / rate
frequency <- (seq_along(time) - 1) * rate / length(time)
inside <- pmin(frequency, rate - frequency) > 4 & pmin(frequency, rate - frequency) < 12
noise <- Re(fft(fft(rnorm(length(time))) * inside, inverse = TRUE))
noise <- 12 * noise / sd(noise)
silent <- time %% 600 >= 580 | (time >= 1620 & time < 1980)
signal <- ifelse(silent, 0, noise) + rnorm(length(time), 0, 0.3) + 200 + 100 * sin(2 * pi * 0.1 * time) + 4 * sin(2 * pi * 45 * time)

measure <- function(data, breaks = numeric(0)) {
  tv_trends(
    function(from, count) data[from + seq_len(count), , drop = FALSE], nrow(data), rate, 60, breaks,
    list(band = c(2, 15), window = 0.5, percentile = 5), list(band = c(0.5, 30), threshold = 5, least = 0.5),
    list(window = 4, highest = 30)
  )
}
found <- measure(cbind(signal))
epochs <- found$epochs
heights <- apply(matrix(noise, rate / 2), 2, function(piece) diff(range(piece)))
expected <- apply(matrix(heights, 120), 2, quantile, c(0.05, 0.95))
active <- colSums(matrix(silent, 60 * rate)) == 0
expect_near(epochs$lower[active], expected[1, active], 0.05)
expect_near(epochs$upper[active], expected[2, active], 0.05)
stopifnot(
  abs(epochs$ratio - 100 * colMeans(matrix(silent, 60 * rate))) < 1, nrow(found$suppressed) == 4,
  abs(found$suppressed$to - found$suppressed$from - rate * c(20, 20, 360, 20)) < rate / 10,
  epochs$bursts == 0
)
band <- found$frequency > 3 & found$frequency < 13
expect_near(mean(0.25 * colSums(found$power[band, active])), mean(noise[rep(active, each = 60 * rate)]^2), 0.02)

# What is lost is not suppressed, in either electrode, and a pause of the recorder ends a silence.
pair <- cbind(signal + 500 * (time >= 1800), 50 * sin(time / 3))
pair[time >= 60 & time < 150, 1] <- -3276.8 + 1e-4 * noise[1:9000]
pair[time >= 200 & time < 210, 2] <- NA
lost <- measure(pair, 1800 * rate)
stopifnot(
  identical(lost$lost$from / rate, c(60, 200, 1800)), abs(lost$epochs$present / rate - c(60, 0, 30, 50, rep(60, 36))) < 0.02,
  is.na(lost$epochs$ratio[2]), lost$epochs$ratio[c(1, 3, 4)] == 0, nrow(lost$suppressed) == 5,
  lost$suppressed$to[3] == 1800 * rate, lost$suppressed$from[4] <= 1800 * rate + 1
)
# Two electrodes that touch show no silence.
stopifnot(measure(cbind(signal, signal)[time < 60, ])$epochs$present == 0)

# The same signal in any unit gives the same; the result says how the unit was known.
card <- function(file, ...) run_card("eeg-registros-longos", file, ...)
part <- time >= 570 & time < 630
cases <- list(
  list("Cz [mV]", 1e-3, "auto", "mV, declarada no arquivo"), list("Cz", 1e-6, "auto", "V, decidida pela amplitude"),
  list("Cz", 1, "auto", "µV, decidida pela amplitude"), list("Cz", 1e-3, "mv", "mV, escolhida por você")
)
for (case in cases) {
  table <- as_csv(stats::setNames(data.frame(signal[part] * case[[2]]), case[[1]]))
  results <- card(table, taxa_amostragem = rate, unidade = case[[3]], medidas = "supressao")
  expect_near(results$metrics$`Razão de supressão (%)`, 100 / 3, 0.01)
  stopifnot(grepl(paste0("Unidade do sinal: ", case[[4]]), text_named(results), fixed = TRUE))
}

# A channel without a unit is like the first that has one.
stopifnot(tv_voltage_unit(c("", "mV", "uV"), NULL, "auto")$factors == c(1000, 1000, 1))

# In the sample C4 comes off after 9 minutes. The marks count from the beginning of the recording.
sample <- card("supressao.edf", canal_a = "C3", canal_b = "C4", inicio_min = 5, epoca_s = 20)
marks <- tv_read_events(file.path(tv_out_dir(), "marcacoes_events.tsv"))
stopifnot(
  abs(marks$onset - c(seq(303, 413, 10), 540)) < 0.1, abs(marks$duration - rep(c(7, 60), c(12, 1))) < 0.1,
  identical(unique(marks$label), c("supressão", "sem sinal")),
  table_named(sample, "Medidas por época")$Surtos[1:7] == c(1, 2, 2, 2, 2, 2, 0)
)
expect_near(sample$metrics$`Tempo sem sinal (%)`, 20)

# Less than an epoch is one.
brief <- table_named(card("supressao.edf", canal_a = "C3", duracao_min = 0.3), "Medidas por época")
stopifnot(nrow(brief) == 1, brief$`Tempo com sinal (s)` == 18, brief$`aEEG, margem superior (µV)` > 0)

refuses <- function(pattern, ...) expect_refusal(pattern, "eeg-registros-longos", "supressao.edf", ...)
refuses("são o mesmo", canal_a = "C3", canal_b = "C3")
refuses("tem 10 min", inicio_min = 10)
refuses("não tem sinal no trecho", canal_a = "C4", inicio_min = 9)
refuses("não alcança 40 Hz", bs_banda_max = 40)
