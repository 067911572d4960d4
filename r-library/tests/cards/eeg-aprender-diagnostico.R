source("support/run.R")
options(mc.cores = 1)

# A dataset in which the patients' alpha rhythm is weaker; sub-01 has two recordings, sub-21 no diagnosis.
electrodes <- strsplit(paste(
  "Fp1 Fpz Fp2 AF7 AF3 AF4 AF8 F7 F5 F3 F1 Fz F2 F4 F6 F8 FT7 FC5 FC3 FC1 FCz FC2 FC4 FC6 FT8 T7 C5 C3 C1 Cz C2 C4 C6 T8 TP7",
  "CP5 CP3 CP1 CPz CP2 CP4 CP6 TP8 P7 P5 P3 P1 Pz P2 P4 P6 P8 PO7 PO5 PO3 POz PO4 PO6 PO8 O1 Oz O2 A1 A2"
), " ")[[1]]
root <- tempfile("estudo-")
people <- data.frame(
  participant_id = sprintf("%02d", 1:21), diagnostico = c(rep(c("controle", "paciente"), 10), "Não informado"), sorteio = rep(c("a", "b"), c(10, 11)),
  site = c(rep(c("Norte", "Sul"), 10), "Sul")
)
record <- function(person, name, alpha, seconds = 31, channels = electrodes, rate = 128, still = NULL) {
  time <- seq_len(seconds * rate) / rate
  data <- vapply(channels, function(channel) 10 * rnorm(length(time)) + alpha * sin(2 * pi * 10.3 * time + runif(1, 0, 6)), time)
  data[time %in% still, ] <- 0
  place <- file.path(root, paste0("sub-", people$participant_id[person]), "eeg", name)
  dir.create(place, recursive = TRUE)
  file.copy(list.files(dirname(as_recording(data, rate)), full.names = TRUE), place)
  invisible(file.path(place, "sinal.json"))
}
set.seed(1)
for (person in 1:21) last <- record(person, "repouso", if (person %% 2) 20 else 12)
record(1, "tarde", 20)
table <- file.path(root, "participants.tsv")
# Rows that name nobody are no person with two diagnoses.
nameless <- replace(people[1:2, ], "participant_id", NA)
utils::write.table(rbind(people, nameless), table, sep = "\t", quote = FALSE, row.names = FALSE, na = "n/a")
learn <- function(file = table, ..., grupo = "diagnostico") run_card("eeg-aprender-diagnostico", file, grupo = grupo, ...)
refused <- function(pattern, ...) expect_refusal(pattern, "eeg-aprender-diagnostico", table, grupo = "diagnostico", ...)

refused("não está neste computador")
install_model(paste0(c("cbramod", "eegdino", "labram", "biot", "eegpt"), "-eeg"), "eeg-networks.py", "model.safetensors")
python <- warm_python("eeg_features")
results <- learn()
stopifnot(
  results$metrics$`Acurácia balanceada (%)` >= 80, results$metrics$`p do teste de permutação` < 0.05,
  results$metrics$Participantes == 20, results$metrics$Registros == 21,
  any(grepl("modos diferentes (site): “Norte” vale para 10 de 10 em controle e 0 de 10 em paciente", tv_warnings(), fixed = TRUE)),
  # A weaker rhythm is a smaller signal, as another gain would make it.
  any(grepl("diferem no tamanho do sinal", tv_warnings())), grepl("leia os avisos", text_named(results)), !grepl("se sustenta", text_named(results)),
  sum(table_named(results, "Previsão por participante")$Registros) == 21
)
# Groups without a difference are not told apart, also from a recording on; a person's stay in one fold.
results <- learn(last, grupo = "sorteio", unidade = "registro")
folds <- table_named(results, "Previsão por participante")
folds$whose <- substr(folds$Participante, 1, 6)
stopifnot(results$metrics$`p do teste de permutação` > 0.05, nrow(folds) == 22, nrow(unique(folds[c("whose", "Dobra")])) == 21)

# The mains tell one country's recordings from another's, also through an amplifier of the same make.
time <- seq_len(30 * 200) / 200
hums <- vapply(c(0, 50, 60), function(hum) {
  functions_of("eeg-aprender-diagnostico")$hum_of(list(matrix(rnorm(6000 * 3, 0, 5), 6000) + 2 * sin(2 * pi * hum * time)), 200)
}, "")
stopifnot(hums == c("nenhuma", "50 Hz", "60 Hz"))

# What the recordings lack is named.
record(21, "curto", 20, seconds = 20)
record(21, "poucos", 20, channels = setdiff(electrodes, "Cz"))
record(21, "nanovolts", 20000)
# Three windows of 30 s would fit, but for the pause.
record(21, "pausa", 20, seconds = 100, still = seq(32, 65, by = 1 / 128))
used <- table_named(learn(grupo = "sorteio", n_permutacoes = 0), "Registros encontrados")
reasons <- stats::setNames(used$`Ficou de fora`, basename(dirname(used$Registro)))
stopifnot(
  grepl("janelas de 30 s", reasons["curto"]), grepl("lê: Cz", reasons["poucos"]), grepl("Corrija a unidade", reasons["nanovolts"]),
  sum(nzchar(reasons)) == 3, used$Janelas[names(reasons) == "pausa"] == 2,
  sum(grepl("com trechos marcados como ruins (“BAD”): 1 de 23. São 33 s ao todo", tv_warnings(), fixed = TRUE)) == 1
)
refused("com “tarefa” no nome", filtro = "tarefa")

# Weights that changed since they were installed.
record_of <- file.path(Sys.getenv("TV_MODELOS_DIR"), "cbramod-eeg", "provenance.json")
writeLines('{"arquivos": [{"arquivo": "model.safetensors", "sha256": "00"}]}', record_of)
refused("mudou desde que foi instalado")

for (network in c("eegdino", "labram", "biot", "eegpt")) {
  results <- learn(extrator = network, max_janelas = 2, classificador = "lasso", reducao = "pca", n_permutacoes = 0)
  stopifnot(results$metrics$AUC > 0.7)
}
