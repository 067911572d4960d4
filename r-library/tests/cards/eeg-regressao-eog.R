source("support/python.R")
source("support/run.R")
example <- normalizePath("../../examples/estimulos.edf")
clean <- function(files, ...) {
  results <- run_card("eeg-regressao-eog", files, ...)
  list(results = results, factors = table_named(results, "Fatores de propagação"), warnings = tv_warnings())
}
signal <- function() tv_read_signal(file.path(tv_out_dir(), "sinal.json"))

# One set of factors for all is MNE's model.
together <- clean(example, separar_piscada = FALSE)
judge <- as.numeric(unlist(strsplit(ask_python("cards/eeg-regressao-eog.py", example), " ")))
stopifnot(max(abs(as.vector(t(together$factors[2:3])) - judge)) < 1e-9)

# The example's blinks reach Fp1 with 0.6 and its looks F8 with 0.38. What the brain does after a target stays.
apart <- clean(example)
corrected <- signal()
fp1 <- apart$factors[1, ]
stopifnot(
  abs(fp1$`Fator vertical, na piscada` - 0.6) < 0.01, abs(apart$factors$`Fator horizontal, fora da piscada`[7] - 0.385) < 0.02,
  apart$results$metrics$`Redução mediana da piscada (%)` > 90, apart$results$metrics$`Piscadas detectadas` == 22,
  corrected$correcaoOcular$piscadasDetectadas == 22, corrected$correcaoOcular$reducaoMedianaPct > 90
)
raw <- tv_read_signal(example)
late <- function(recording) {
  epochs <- tv_baseline(tv_epochs(recording, "alvo"), -0.2, 0)
  mean(tv_average(epochs)[abs(epochs$time - 0.38) < 0.03, "EEG Pz", 1])
}
stopifnot(
  max(abs(corrected$data[, "VEOG"] - raw$data[, "VEOG"])) < 1e-4, abs(late(corrected) - late(raw)) < 1
)

# A response locked to the stimuli that the eyes share enters the factors, unless it is taken out first.
set.seed(6)
time <- seq_len(200 * 100) / 100
onsets <- seq(1, 198, by = 1)
response <- 40 * rowSums(vapply(onsets, function(onset) exp(-0.5 * ((time - onset - 0.3) / 0.05)^2), time))
eye <- as.numeric(stats::filter(rnorm(length(time), 0, 4), 0.9, "recursive"))
table <- data.frame(VEOG = eye + response, Cz = 0.2 * eye + 2 * response + rnorm(length(time)))
path <- as_csv(table)
folder <- dirname(tv_write_signal(local({
  recording <- tv_read_signal(path, rate = 100)
  recording$events <- data.frame(onset = onsets, duration = 0, label = "som")
  recording
}), tempdir()))
factor_of <- function(...) clean(file.path(folder, "sinal.json"), separar_piscada = FALSE, ...)$factors[1, 2]
stopifnot(factor_of() > 1, abs(factor_of(modo = "por_epoca") - 0.2) < 0.01)

# Where the eyes drift otherwise than the brain's channels, the factors may add to the blink: that is no corrected signal.
drift <- 60 * sin(time / 9)
blink <- 200 * rowSums(vapply(seq(3, 190, by = 8), function(at) exp(-0.5 * ((time - at) / 0.07)^2), time))
drifting <- data.frame(EXG1 = blink + drift, Cz = 0.2 * blink - drift + rnorm(length(time)))
failed <- clean(
  as_csv(drifting), taxa_amostragem = 100, eog_vertical = "EXG1", arranjo_eog = "canal", limiar_piscada = 3, separar_piscada = FALSE
)
stopifnot(
  startsWith(text_named(failed$results), "A correção falhou"),
  !any(vapply(failed$results$artifacts, `[[`, "", "title") == "Sinal corrigido")
)

# Each epoch of a recording that was cut has a level of its own: the eyes' signal counts from that of its epoch.
parted <- tv_read_signal(as_csv(data.frame(VEOG = blink + rnorm(length(time)), Cz = 0.2 * blink + rnorm(length(time)))), rate = 100)
parted$data <- parted$data + matrix(rnorm(200, 0, 300), 100)[rep(seq_len(100), each = 200), ]
parted$breaks <- seq(2, 198, by = 2)
cut <- clean(tv_write_signal(parted, tempdir()))
stopifnot(abs(cut$factors[1, 2] - 0.2) < 0.01, cut$results$metrics$`Piscadas detectadas` == 24)

# Derivations as people write them.
pairs <- clean(example, arranjo_eog = "par", eog_vertical = "Fp1-F3", eog_horizontal = "F7-F8", canais_ignorados = "O1, O2")
stopifnot(nrow(pairs$factors) == 17, any(grepl("EEG Fp1, EEG F7, EEG F3 e EEG F8", pairs$warnings)))
only <- clean(example, arranjo_eog = "canal", eog_vertical = "Fp1")
stopifnot(nrow(only$factors) == 18, !"EEG Fp1" %in% only$factors$Canal)

refuses <- function(pattern, ...) expect_refusal(pattern, "eeg-regressao-eog", ...)
refuses("não tem um canal dos olhos", "repouso.edf")
refuses("os dois canais do par “Fp1-IO1”", example, arranjo_eog = "par", eog_vertical = "Fp1-IO1")
refuses("está sem sinal", example, arranjo_eog = "canal", eog_vertical = "T5")
refuses("mesmo sinal", example, eog_vertical = "VEOG", eog_horizontal = "VEOG")
