# A recording in which each fault was put into one channel.
source("support/run.R")
set.seed(4)
rate <- 250
time <- seq_len(40 * rate) / rate
common <- as.numeric(stats::filter(rnorm(length(time)), 0.95, "recursive")) * 3
channels <- lapply(1:14, function(i) common * (0.7 + i / 14) + rnorm(length(time), 0, 1))
names(channels) <- c(
  "Fp1", "Fp2", "F3", "F4", "C3", "C4", "P3", "P4", "O1", "O2", "F7", "F8", "T7", "T8"
)
alone <- as.numeric(stats::filter(rnorm(length(time)), 0.95, "recursive")) * 3
channels$F3[time > 20 & time < 23] <- 5
channels$F4 <- pmin(channels$F4, 6)
channels$C3 <- 8 * channels$C3
channels$C4 <- alone
# Amplitudes differ between people's electrodes: a weak channel is far below them only in logarithms.
channels$F8 <- channels$F8 / 20
channels$P3 <- channels$P3 + 12 * c(-1, 1)
channels$P4 <- channels$P4 + 20 * sin(2 * pi * 60 * time)
# With closed eyes the back of the head has a rhythm of its own. The reference is 0 to itself.
alpha <- 90 * sin(2 * pi * 10 * time) * (1 + sin(time / 3) / 2)
channels$PO3 <- common + alpha + rnorm(length(time))
channels$PO4 <- common + 0.7 * alpha + rnorm(length(time))
channels$Cz <- 0
# Now and then a lone electrode is on its own for a second.
channels$Fz <- ifelse(time %% 20 < 1, rev(alone), common) + rnorm(length(time))
# One bad second is no bad channel, and an eye is none of the brain's.
channels$O1[time > 5 & time < 6.002] <- 0
channels$VEOG <- 100 * alone
path <- as_csv(as.data.frame(channels))
found <- table_named(run_card("qualidade-eeg", path, taxa_amostragem = rate), "Qualidade por canal")
expected <- c(
  F3 = "grave: parado", F4 = "grave: saturado", C3 = "grave: amplitude fora da faixa",
  C4 = "grave: sem correlação com os outros", P3 = "atencao: ruído rápido", P4 = "atencao: zumbido da rede",
  F8 = "grave: amplitude fora da faixa", Cz = "grave: parado, pode ser a referência do registro",
  Fz = "atencao: às vezes sem correlação com os outros"
)
flagged <- found[found$classe != "", ]
stopifnot(
  identical(stats::setNames(paste0(flagged$classe, ": ", flagged$motivos), flagged$canal), expected),
  nrow(found) == 18
)
# Hum of amplitude 20 has a standard deviation of 14.1.
p4 <- found[found$canal == "P4", ]
expect_near(p4$`zumbido da rede (% do sinal)`, 1414 / p4$amplitude, 0.03)

# Beside no other, little can be said of a channel.
alone <- run_card("qualidade-eeg", as_csv(as.data.frame(channels["T7"])), taxa_amostragem = rate)
stopifnot(grepl("não está parado nem saturado", text_named(alone)), grepl("não foram julgados em: T7", tv_warnings()))
# Two electrodes far apart may have nothing in common, and both be good.
apart <- run_card("qualidade-eeg", as_csv(data.frame(`Fpz-Cz` = channels$C4, `Pz-Oz` = common, check.names = FALSE)), taxa_amostragem = rate)
stopifnot(grepl("^Nenhum dos 2 canais está ruim", text_named(apart)[1]))

expect_refusal("menos de 10 s", "qualidade-eeg", paste0("Cz,Pz\n", strrep("1,2\n", 200)), taxa_amostragem = 100)
expect_refusal("sinal cerebral", "qualidade-eeg", paste0("VEOG,ECG\n", strrep("1,2\n3,1\n", 700)), taxa_amostragem = 100)
