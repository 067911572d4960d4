source("support/run.R")

# Small weights of our own run through the very same code.
install_model("seizure-transformer", "seizure.py", "model.safetensors")
python <- warm_python("seizure")

electrodes <- c("Fp1", "F3", "C3", "P3", "O1", "F7", "T7", "P7", "Fz", "Cz", "Pz", "Fp2", "F4", "C4", "P4", "O2", "F8", "T8", "P8")
set.seed(1)
signal <- matrix(rnorm(19 * 150 * 100), ncol = 19, dimnames = list(NULL, electrodes))
# Electrodes by their newer names, in any order, at another rate; the recorder had paused, and the last window is cut.
recording <- as_recording(replace(signal, cbind(rep(4001:6000, 19), rep(1:19, each = 2000)), NA)[, sample(19)], 100)
results <- run_card("crise-deteccao-modelo", recording, limiar = 0.01)
expect_near(results$metrics$`Trecho analisado (min)`, 130 / 60, 1e-3)
stopifnot(results$metrics$`Maior probabilidade` > 0, results$metrics$`Maior probabilidade` < 1)
events <- tv_read_table(file_named(results, "Crises propostas"))
stopifnot(events$duration >= 2, events$onset >= 60 | events$onset + events$duration <= 40, events$onset + events$duration <= 150)
stopifnot(grepl("SHA-256 [0-9a-f]{64}", text_named(results)), length(tv_warnings()) == 2, grepl("100 Hz|por 20 s", tv_warnings()))

# Peaks go, gaps close, and what is short is left out.
steps <- functions_of("crise-deteccao-modelo")
above <- rep(c(0, 1, 0, 1, 0, 1, 0, 1), c(100, 3, 97, 600, 4, 300, 500, 200))
found <- steps$find_events(above, 10)
expect_near(found[c("onset", "duration")], c(10 + 200 / 256, 904 / 256))

# The network is given the same of a moment, however much is analysed around it.
opened <- tv_read_signal(as_recording(signal * rep(1:15, each = 1000), 100), electrodes, data = FALSE)
given <- function(first, samples) {
  matrix(readBin(steps$write_samples(opened, list(first = first, samples = samples)), "numeric", 19 * samples, 4), samples)
}
whole <- given(0, 15000)
stopifnot(identical(given(2000, 700), whole[2001:2700, ]), abs(colMeans(whole)) < 1e-6, abs(apply(whole, 2, sd) - 1) < 1e-3)
# A pause doesn't change the scale of the rest.
opened <- tv_mark_pauses(tv_read_signal(as_recording(rbind(signal, 500 + 0 * signal), 100), electrodes, data = FALSE))
stopifnot(abs(apply(given(0, 15000), 2, sd) - 1) < 1e-3)
# One electrode that falls off is named.
opened <- tv_read_signal(as_recording(replace(signal, 5000 + seq_len(2000), 0), 100), electrodes, data = FALSE)
invisible(given(0, 15000))
stopifnot(grepl("parados por até 20 s .* caíram: Fp1\\.", utils::tail(tv_warnings(), 1)))

refused <- function(pattern, data, ...) expect_refusal(pattern, "crise-deteccao-modelo", as_recording(data, 100), ...)
refused("Eletrodos que faltam: Cz", signal[, electrodes != "Cz"])
refused("pelo menos 60 s", signal[1:5000, ])
refused("“Fz” está plano", replace(signal, cbind(seq_len(nrow(signal)), 9), 3))
refused("montagem bipolar", matrix(signal[, 1:3], ncol = 3, dimnames = list(NULL, c("Fp1-F7", "F7-T7", "T7-P7"))))
refused("em outra ordem", signal, canais = rev(electrodes))
