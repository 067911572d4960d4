source("support/python.R")
source("support/run.R")
set.seed(31)
rate <- 200
trials <- 24
time <- seq(-2 * rate, 2 * rate) / rate
noise <- function() as.numeric(stats::filter(rnorm(length(time)), 0.9, "recursive"))
epochs_of <- function(signals, condition = rep("a", ncol(signals))) {
  data <- array(signals, c(length(time), 1, ncol(signals)), list(NULL, "Cz", NULL))
  list(data = data, time = time, condition = condition, onset = seq_along(condition), rate = rate)
}
layer <- function(plane) plane[, , 1]

# Against MNE, with and without the shorter way to every fourth sample. Phases wander, so that they are partly alike.
alike <- vapply(seq_len(trials), function(i) noise() + 2 * cos(2 * pi * 10 * time + rnorm(1, 0, 0.8)), time)
epochs <- epochs_of(alike)
frequencies <- c(5, 10, 20, 40)
path <- tempfile()
writeBin(as.vector(alike), path)
judge <- lapply(strsplit(ask_python("cards/eeg-tempo-frequencia.py", path, trials, rate, 8, frequencies), " "), function(values) {
  matrix(as.numeric(values), length(time))
})
for (step in c(0, 0.02)) {
  plane <- function(method) {
    tv_time_frequency(epochs, tv_frequency_kernels(rate, frequencies, method, 8), -0.885, 0.9, step, c(-0.5, -0.1))
  }
  morlet <- plane("morlet")
  rows <- match(round(morlet$time * rate), round(time * rate))
  lengths <- judge[[1]][rows, ]
  stopifnot(
    max(abs(layer(morlet$consistency) - (trials * lengths^2 - 1) / (trials - 1))) < 1e-3,
    max(abs(layer(morlet$total) / judge[[2]][rows, ] - 1)) < 1e-3,
    max(abs(layer(plane("multitaper")$total) / judge[[3]][rows, ] - 1)) < 1e-9
  )
}

# Morlet and Hilbert show a rhythm's amplitude, and nothing where the epoch's edge would spoil it.
rhythm <- epochs_of(outer(time, 1:2, function(time, i) 3 * cos(2 * pi * 10 * time + i) + 500))
for (method in c("morlet", "hilbert")) {
  kernels <- tv_frequency_kernels(rate, 10, method, 5)
  power <- tv_time_frequency(rhythm, kernels, -2, 2)$total[, 1, 1]
  reach <- kernels[[1]]$reach
  stopifnot(max(abs(power / 9 - 1), na.rm = TRUE) < 0.01, identical(is.na(power), 2 - abs(time) < reach - 1e-9))
}

# What is induced is what the trials hold without the average of their own condition.
opposite <- rep(c("a", "b"), trials / 2)
mixed <- epochs_of(alike + outer(20 * cos(2 * pi * 10 * time), ifelse(opposite == "a", 1, -1)), opposite)
kernels <- tv_frequency_kernels(rate, c(10, 20), "morlet", 5)
whole <- tv_time_frequency(mixed, kernels, -0.5, 0.5)
expect_near(whole$induced, as.vector(tv_time_frequency(tv_without_evoked(mixed), kernels, -0.5, 0.5)$total), 1e-6)

# The spread at rest is that of the trials, each by itself.
each <- vapply(seq_len(trials), function(i) {
  mean(tv_time_frequency(epochs_of(mixed$data[, 1, i, drop = FALSE]), kernels[1], -0.5, 0)$total)
}, 0)
expect_near(whole$spread[1], sd(each))

# Random phases have no consistency on average, however few the trials.
few <- vapply(1:200, function(i) {
  found <- tv_time_frequency(epochs_of(replicate(5, noise())), kernels, 0, 0, baseline = c(0, 0))
  found$consistency[1, 1, 1]
}, 0)
stopifnot(abs(mean(few)) < 4 * sd(few) / sqrt(200), mean((4 * few + 1) / 5) > 0.15)

# The trials are averaged before the baseline divides: a trial that is nearly silent at rest doesn't decide.
planes <- list(time = c(-1, 1), total = array(c(2, 6), c(2, 1, 1)), induced = array(c(1, 3), c(2, 1, 1)), spread = matrix(2))
planes$evoked <- planes$total - planes$induced
change <- function(which, how) tv_over_baseline(planes, which, how, c(-1, -1))[2]
expect_near(
  c(change("total", "percentual"), change("total", "db"), change("total", "z"), change("induced", "percentual"), change("evoked", "percentual")),
  c(200, 10 * log10(3), 2, 200, 150)
)

# Tort's index of a profile that is known, and surrogates that are what turning each trial gives.
phase <- matrix((2 * pi * 6 * seq_len(900) / 300 + rep(runif(20, 0, 6), each = 900)) %% (2 * pi) - pi, 900)
shifts <- matrix(sample(899, 60, TRUE), 3)
coupled <- tv_modulation_index(phase, 1 + 0.5 * cos(phase), shifts)
turned <- vapply(1:20, function(i) 1 + 0.5 * cos(phase[(seq_len(900) - 1 + shifts[2, i]) %% 900 + 1, i]), numeric(900))
shares <- coupled$profile / sum(coupled$profile)
expect_near(coupled$index, 1 + sum(shares * log(shares)) / log(18), 1e-9)
expect_near(coupled$surrogates[2], tv_modulation_index(phase, turned)$index, 1e-6)
two <- tv_modulation_index(phase[, 1:2], turned[, 1:2], shifts[, 1:2] * 0)
expect_near(two$surrogates, rep(two$index, 3), 1e-6)

# The example: a rhythm that falls to 40 % at C3 and 80 % at C4, a wave and a coupling at Fz alone.
card <- function(...) run_card("eeg-tempo-frequencia", ...)
hand <- card("mao.edf")
bands <- table_named(hand, "Mudança por banda")
alpha <- bands[bands$Banda == "Alfa", 5]
coupling <- table_named(hand, "Acoplamento por canal")
plane <- table_named(hand, "Plano do canal das figuras")
stopifnot(
  abs(alpha[1] + 7.5) < 0.6, abs(alpha[2] + 1.9) < 0.6, hand$metrics$`Maior consistência da fase` > 0.6,
  coupling$`p corrigido`[3] < 0.01, all(coupling$`p corrigido`[1:2] > 0.05), abs(coupling[3, 7]) < 10,
  plane$`Tempo (s)`[which.max(plane$`Potência evocada (dB)`)] > 0.1, !anyNA(plane)
)

# Where phases only repeat by chance, the figures' channel is chance too, and another one has what the event changed.
set.seed(5)
quiet <- matrix(rnorm(240 * 100 * 3), ncol = 3, dimnames = list(NULL, c("Fz", "C3", "Pz")))
onsets <- seq(4, 232, by = 4) + runif(58)
late <- findInterval(seq_len(24000) / 100, c(rbind(onsets + 0.2, onsets + 1.3))) %% 2 == 1
quiet[, "C3"] <- quiet[, "C3"] * ifelse(late, 0.4, 1)
# Two waves that meet the events in step, but too faintly to be more than chance.
quiet[, "Fz"] <- quiet[, "Fz"] + 0.15 * rowSums(vapply(onsets, function(at) {
  away <- seq_len(24000) / 100 - at
  ifelse(away > 0 & away < 1, sin(2 * pi * 8 * away) + sin(2 * pi * 20 * away), 0)
}, numeric(24000)))
shown <- text_named(card(
  as_recording(quiet, 100, data.frame(onset = onsets, duration = 0, label = "mao")), calcular_pac = FALSE, comodulograma = FALSE
))
stopifnot(grepl("As figuras mostram Fz, .* está em C3 .* escolha C3 em “Canal das figuras”", shown))

# Parameters that change what is measured.
percent <- card("mao.edf", normalizacao = "percentual", canais = "C3", metodo = "hilbert", calcular_pac = FALSE, escala_frequencia = "linear")
stopifnot(abs(table_named(percent, "Mudança por banda")[2, 5] + 82) < 5, grepl("A fase não se repete", text_named(percent)))
short <- card("mao.edf", preenchimento = 0.1, limiar_rejeicao = 25, pac_amp_hi = 40)
warned <- tv_warnings()
stopifnot(
  short$metrics$Tentativas == 21, any(grepl("acoplamento não foi medido", warned)), any(grepl("preenchimento é curto", warned)),
  anyNA(table_named(short, "Plano do canal das figuras"))
)

# Epochs that overlap hold the same stretches twice, which is no coupling.
close <- table_named(card("estimulos.edf", janela_pre = 0.6, janela_pos = 0.8, erd_fim = 0.6), "Acoplamento por canal")
stopifnot(nrow(close) == 18, all(close$`p corrigido` > 0.05))

refuses <- function(pattern, ...) expect_refusal(pattern, "eeg-tempo-frequencia", ...)
refuses("linha de base precisa", "mao.edf", base_fim = 0)
refuses("janela de ERD/ERS", "mao.edf", erd_fim = 2)
refuses("Aumente o passo do tempo, diminua o número de frequências ou escolha menos canais", "mao.edf", memoria_max_mb = 1, n_frequencias = 100)
refuses("Não há evento “pe”", "mao.edf", condicao = "pe")
refuses("pelo menos duas tentativas", "mao.edf", limiar_rejeicao = 1)
