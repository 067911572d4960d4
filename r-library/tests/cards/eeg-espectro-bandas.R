source("support/run.R")
spectrum <- function(file, ...) run_card("eeg-espectro-bandas", file, ...)
bands <- function(results, channel) {
  table <- table_named(results, "Potência por banda")
  unlist(table[table$Canal == channel, 2:6])
}

# Values from scipy 1.10's welch.
whole <- spectrum("repouso.edf")
expect_near(bands(whole, "EEG O1"), c(16.3763518, 2.17373857, 134.568748, 1.36413561, 0.819228405))
closed <- spectrum(
  "repouso.edf", evento_rotulo = "olhos_fechados", canais = c("O1", "Fz"), janela_seg = 2.5,
  sobreposicao = 0.3, remover_tendencia = FALSE
)
expect_near(bands(closed, "EEG O1"), c(12.6661885, 2.22175708, 201.429871, 1.3192771, 0.795803475))

# The recording was made with a 10 Hz rhythm at the back of the head, weaker with open eyes.
curve <- table_named(closed, "Espectro por canal")
expect_near(curve[which.max(curve$`EEG O1`), 1], 10)
open <- spectrum("repouso.edf", evento_rotulo = "olhos_abertos", arquivo_eventos = "repouso_events.tsv")
expect_near(bands(whole, "EEG O1")[3] / bands(open, "EEG O1")[3], 134.5 / 8, 0.1)

# A long recording is read in pieces, which changes nothing. Segments with missing values fall out, and so
# does a channel without signal.
samples <- 250 * 1400
signal <- sin(2 * pi * 6 * seq_len(samples) / 250) + (seq_len(samples)^2 %% 101) / 50
many <- matrix(signal, samples, 12, dimnames = list(NULL, letters[1:12]))
recording <- list(
  rate = 250, samples = samples, breaks = numeric(0), start = 0, path = "x", channels = data.frame(
    label = letters[1:12], unit = "", type = "EEG", rate = 250, samples = samples, column = 1:12
  ),
  read = function(columns, from, count) many[from + seq_len(count), columns]
)
pieces <- tv_recording_spectrum(recording)
expect_near(pieces$power[, 5], tv_spectrum(signal, 250)$power)
expect_near(pieces$segments[[1]], 699)
table <- data.frame(Cz = replace(signal[1:5000], 2200, NA), Oz = signal[1:5000], solto = 7)
path <- as_csv(table)
holes <- table_named(spectrum(path, taxa_amostragem = 250), "Potência por banda")
stopifnot(identical(holes$Canal, c("Cz", "Oz")), identical(holes$Segmentos, c(7, 9)))

# Rounded times make 199.9999 or 200.0001 Hz of 200: the line at 0.5 Hz stays in delta and that at 4 Hz in theta.
slow <- data.frame(tempo = (0:11999) / 200, Cz = 40 * sin(pi * (0:11999) / 200) + 10 * sin(8 * pi * (0:11999) / 200) + signal[1:12000])
exact <- bands(spectrum(as_csv(slow)), "Cz")
for (rate in c(199.9999, 200.0001)) {
  slow$tempo <- (0:11999) / rate
  expect_near(bands(spectrum(as_csv(slow)), "Cz"), exact)
}
# No segment is longer than the epochs, whatever their number of samples.
recording$breaks <- seq(257, samples, by = 257) / 250
expect_near(tv_recording_spectrum(recording, window = 257 / 250)$segments[[1]], samples %/% 257)

# Values from MNE 1.3's filter_data.
uneven <- (0:1499)^2 %% 101
expect_near(tv_filter(uneven, 250, 1, 40)[c(6, 701, 1491)], c(18.1917253, 5.80288257, -13.7675533))
expect_near(tv_filter(uneven, 250, high = 30)[c(6, 701, 1491)], c(28.4615966, 54.5706036, 43.9658669))
time <- seq_len(5000) / 250
for (high in list(NULL, 45)) {
  hum <- tv_filter(sin(2 * pi * 10 * time) + sin(2 * pi * 60 * time), 250, high = high, notch = 60)
  stopifnot(max(abs(hum - sin(2 * pi * 10 * time))[1000:4000]) < 0.01)
}
# A notch knows where something new begins, too.
stopifnot(max(abs(tv_filter(rep(c(0, 300), each = 2000), 250, 1, notch = 60, edges = 2001))) < 1e-9)

refuses <- function(pattern, file, ...) expect_refusal(pattern, "eeg-espectro-bandas", file, ...)
refuses("não tem o canal “O9”.*EEG O1", "repouso.edf", canais = "O9")
refuses("Não há evento “sono”.*olhos_fechados", "repouso.edf", evento_rotulo = "sono")
refuses("tem 20 s, menos que um", "repouso.edf", evento_rotulo = "olhos_abertos", janela_seg = 30)
refuses("Escolha a coluna do tempo", "clinica.tsv")
refuses("não tem a coluna “onset”", "repouso.edf", arquivo_eventos = "clinica.tsv")
refuses("sem sinal", paste0("Cz,Oz\n", strrep("1,2\n", 200)), taxa_amostragem = 100, janela_seg = 1)
