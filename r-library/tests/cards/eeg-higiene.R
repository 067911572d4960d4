source("support/electrodes.R")
invisible(ask())
whole <- tv_read_signal(at("cap_raw.fif"))
sphere <- tv_head(whole$channels)
judge <- ask(sphere$centre, sphere$radius)
prepare <- function(files, ...) {
  results <- run_card("eeg-higiene", files, ...)
  list(results = results, signal = tv_read_signal(file.path(tv_out_dir(), "sinal.json")))
}

# The whole road against MNE: filter, then replace, then the mean of the intact channels.
quality <- "canal,classe\nC3,grave\nOz,grave\nFp1,atencao\nCz,\n"
prepared <- prepare(c(quality, at("cap_raw.fif")))$signal
close_to(prepared$data[seq(1, 4000, 500), ], judge$prepared, 1e-4)
stopifnot(
  setequal(prepared$preprocessamento$canaisRepostos, c("C3", "Oz")), prepared$preprocessamento$postoNumericoDepois == 27,
  prepared$preprocessamento$referencia$tipo == "media", nrow(prepared$events) == 6,
  max(abs(prepared$channels$x - whole$channels$x)) < 1e-3
)

# What each reference does to a signal whose filter is off.
raw <- whole$data
plain <- function(...) prepare(at("cap_raw.fif"), tipo_filtro = "nenhum", interpolar = "nenhum", ...)$signal$data
expected <- list(
  vertice = raw - raw[, "Cz"], mastoides = raw - (raw[, "T7"] + raw[, "T8"]) / 2,
  laplaciano_hjorth = raw[, "Cz"] - rowMeans(raw[, c("FC1", "FC2", "CP1", "CP2")])
)
close_to(plain(referencia = "vertice"), expected$vertice, 1e-4)
close_to(plain(referencia = "mastoides", canais_referencia = "T7, T4"), expected$mastoides, 1e-4)
close_to(plain(referencia = "laplaciano_hjorth")[, "Cz"], expected$laplaciano_hjorth, 1e-4)
pairs <- plain(referencia = "bipolar", pares_bipolares = "Fp1-F7, T3-T5, Fp1-X1")
close_to(pairs, c(raw[, "Fp1"] - raw[, "F7"], raw[, "T7"] - raw[, "P7"]), 1e-4)
# Volts a square metre are microvolts a square millimetre.
density <- plain(referencia = "laplaciano_esferico")[101, ]
close_to(density / 100, judge$density, 1e-5 * max(abs(judge$density)))

# Eyes are filtered with the rest, but keep their reference, also when only a box's number names them; triggers and
# breathing stay as they are; holes are bridged.
time <- seq_len(2000) / 200
table <- data.frame(Fz = sin(time), Cz = cos(9 * time), Pz = sin(7 * time), VEOG = 3 + sin(60 * time), TRIG = time > 5)
table$TRIG <- table$TRIG + 0
table$EXG1 <- table$VEOG
table$Resp <- 3 + sin(time / 3)
table$Fz[700:702] <- NA
path <- as_csv(table)
found <- prepare(path, taxa_amostragem = 200, passa_alta_hz = 1, duracao_maxima_s = 8, referencia = "media")
stopifnot(
  nrow(found$signal$data) == 1600, all(is.finite(found$signal$data)), max(abs(found$signal$data[, 5] - table$TRIG[1:1600])) == 0,
  max(abs(found$signal$data[400:1200, c("VEOG", "EXG1")] - sin(60 * time)[400:1200])) < 0.02,
  max(abs(found$signal$data[, "Resp"] - table$Resp[1:1600])) < 1e-6,
  max(abs(rowSums(found$signal$data[, 1:3]))) < 1e-5, any(grepl("Faltavam 3 valores", tv_warnings()))
)

# A difference between two electrodes stays one: no average is taken from it, and none holds it.
labels <- c("EEG FP1-F7", "F7-T7", "T7-P7", "T7-P7-1", "Fz-Cz", "ECG-II")
pairs <- matrix(rnorm(6000), 1000, dimnames = list(NULL, labels))
prepared <- prepare(as_recording(pairs, 100), tipo_filtro = "nenhum")
stopifnot(
  max(abs(prepared$signal$data - pairs)) < 1e-6, prepared$results$metrics$Referência == "a do registro",
  grepl("^Já são diferenças", text_named(prepared$results)[1])
)
# Against Cz alone, channels are no pairs.
colnames(pairs) <- c("Fp1-Cz", "C3-Cz", "C4-Cz", "O1-Cz", "O2-Cz", "F7-T7")
found <- prepare(as_recording(pairs, 100), tipo_filtro = "nenhum", referencia = "media")$signal$data
stopifnot(max(abs(found[, 1:5] - pairs[, 1:5] + rowMeans(pairs[, 1:5]))) < 1e-5, max(abs(found[, 6] - pairs[, 6])) < 1e-6)
expect_refusal("diferenças entre dois eletrodos.*F7-T7", "eeg-microestados", as_recording(pairs, 100))

# The mean of few electrodes would wipe out what all of them see, such as the slow waves of sleep.
labels <- c("F3", "F4", "C3", "C4", "O1", "O2", "Fz", "Cz", "Pz", "Fp1", "Fp2", "T7")
waves <- outer(100 * sin(2 * pi * 0.8 * (0:5999) / 100), seq(1, 0.7, length.out = 12))
colnames(waves) <- labels
for (case in list(
  list(count = 2, kept = 100, says = "^Ficou a referência do registro, que tem 2 eletrodos"),
  list(count = 11, kept = 100, says = "^Ficou a referência do registro", preparo = "espectro_repouso"),
  list(count = 12, kept = 15, says = "^12 canais"),
  list(count = 6, kept = 6.8, says = "^A referência é a média de só 6 eletrodos", referencia = "media"),
  list(count = 3, kept = 2.7, says = "^A referência é a média de só 3 eletrodos", preparo = "ica_iclabel", tipo_filtro = "nenhum")
)) {
  found <- do.call(prepare, c(list(as_recording(waves[, seq_len(case$count)], 100)), case[-(1:3)]))
  stopifnot(abs(max(found$signal$data[2000:4000, 1]) - case$kept) < 0.5, grepl(case$says, text_named(found$results)[1]))
}
colnames(waves)[5:12] <- c("Queixo", "Perna E", "Perna D", "Ronco", "Fluxo", "Tórax", "PTAF", "Posição")
stopifnot(grepl("que tem 4 eletrodos", text_named(prepare(as_recording(waves, 100))$results)[1]))

# A preset may ask for more than the recording holds.
ready <- prepare(at("cap_raw.fif"), preparo = "ica_iclabel", referencia = "vertice")$signal$preprocessamento
stopifnot(ready$referencia$tipo == "media", ready$filtro$passaAltaHz == 1, is.null(ready$filtro$passaBaixaHz))

refuses <- function(pattern, ...) expect_refusal(pattern, "eeg-higiene", ...)
refuses("o limite é 100 Hz", at("cap_raw.fif"), passa_baixa_hz = 120)
refuses("M1 e M2, nem A1 e A2", at("cap_raw.fif"), referencia = "mastoides")
refuses("não tem o canal “X9”", at("cap_raw.fif"), interpolar = "lista", canais_ruins = "Fp1, X9")
refuses("de outro registro", c(at("cap_raw.fif"), "canal,classe\nE1,grave\n"))
refuses("Troque os arquivos", c(at("cap_raw.fif"), "a,b\n1,2\n"))
