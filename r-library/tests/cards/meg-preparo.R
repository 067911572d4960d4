source("support/python.R")
source("support/run.R")
folder <- tempfile("meg-")
dir.create(folder)
at <- function(name) file.path(folder, name)

# MNE takes longer to load than to do its work here.
python <- warm_python("maxwell")
inside <- as.numeric(ask_python("support/helmet.py", folder))

prepare <- function(files, ...) run_card("meg-preparo", files, ...)
filter_only <- function(files, ...) prepare(files, detectar_canais_ruins = FALSE, prova_operador = "nenhuma", ...)
warned <- function(pattern) any(grepl(pattern, tv_warnings()))

# How strong a wave is in each sensor, from one second to another.
wave <- function(recording, frequency, from = 0, to = Inf) {
  recording <- tv_read_signal(recording, from = from, to = to)
  data <- recording$data[, startsWith(recording$channels$label, "MEG")]
  2 * colMeans(data * sin(2 * pi * frequency * (seq_len(nrow(data)) - 1) / recording$rate))
}
size <- function(field) sqrt(mean((field * c(1, 1, 100))^2))
filtered <- function() tv_read_signal(at_out("sinal.json"), data = FALSE)
at_out <- function(name) file.path(tv_out_dir(), name)
first <- at("sub-01_meg.fif")
raw <- tv_read_signal(first, data = FALSE)

# A source in the brain stays, a uniform field from outside goes, and what comes from near goes with tSSS alone. The bad
# channels are found first, and rebuilt.
results <- prepare(
  c(first, at("sala_raw.fif")), metodo = "tsss", janela_tsss_s = 4, duracao_bloco_s = 2, origem = "0, 0, 40"
)
clean <- filtered()
bad <- raw$channels$label[c(8, 21)]
stopifnot(
  results$artifacts[[1]]$title == "Sistemas de aquisição e etapas testadas", results$metrics$`Canais ruins` == 2,
  setequal(clean$preprocessamento$canaisRepostos, bad), identical(clean$events$onset, 5),
  results$metrics$`Atenuação da interferência de fora (dB)` == 100, results$metrics$`Campo de dentro que fica (%)` == 100,
  size(wave(clean, 10) - inside) < 0.05 * size(inside), size(wave(clean, 17)) < 0.01 * size(wave(raw, 17)),
  results$metrics$`Posto do registro filtrado` < 80,
  results$metrics$`Posto da covariância do ruído` == results$metrics$`Posto do registro filtrado`,
  file.exists(at_out("sub-01_proc-tsss_meg.fif"))
)
near <- size(wave(clean, 23))
filter_only(first, canais_ruins = paste(bad, collapse = ", "), origem = "0, 0, 40")
stopifnot(size(wave(filtered(), 10) - inside) < 0.05 * size(inside), near < 0.1 * size(wave(filtered(), 23)))

# What stands out for a moment makes no bad channel, but the filter would spread it; a pause is no sensor's fault.
results <- prepare(at("sala_raw.fif"), metodo = "so_medir", prova_operador = "nenhuma", duracao_bloco_s = 2, origem = "0, 0, 40")
stopifnot(
  results$metrics$`Canais ruins` == 0, grepl("^Destoa dos outros em poucas janelas.*: MEG0112 \\(1 de 4\\)", text_named(results)),
  warned("parados ao mesmo tempo por 2 s")
)

# Places and cross-talk that a recording tells wrongly are put right by the machine's files.
left <- function(...) {
  filter_only(at("torto_raw.fif"), origem = "0, 0, 40", ...)
  size(wave(filtered(), 17)) / size(wave(at("torto_raw.fif"), 17))
}
with <- left(arquivo_calibracao = at("sss_cal.dat"), arquivo_crosstalk = at("ct_sparse.fif"))
without <- c(left(arquivo_calibracao = at("sss_cal.dat")), left(arquivo_crosstalk = at("ct_sparse.fif")))
stopifnot(with < 0.01, without > 3 * with)

# A head that moves is followed by its coils, and its source stays where it was.
moving <- at("movido_raw.fif")
results <- filter_only(moving, movimento = "estimar", remover_hpi = TRUE)
change <- function(recording) {
  before <- wave(recording, 10, 1, 4)
  size(wave(recording, 10, 6, 9) - before) / size(before)
}
stopifnot(
  abs(results$metrics$`Maior deslocamento da cabeça (mm)` - 8) < 0.2, change(filtered()) < change(moving) / 3
)

# The probe tells sensors that can't separate inside from outside.
results <- prepare(at("pontual_raw.fif"), metodo = "so_medir", origem = "0, 0, 40", confirmo_nao_homologado = TRUE)
stopifnot(results$metrics$`Campo de dentro que fica (%)` < 50, warned("Não use o registro filtrado"))

refuses <- function(pattern, files, ...) expect_refusal(pattern, "meg-preparo", files, origem = "0, 0, 40", ...)
writeBin(readBin(first, "raw", file.size(first) - 1e5), at("cortado_raw.fif"))
refuses("sinal convertido", at_out("sinal.json"))
refuses("Não consegui ler “cortado_raw.fif”", at("cortado_raw.fif"))
refuses("já passou pelo filtro", at_out("movido_sss_raw.fif"))
refuses("não foi testado aqui com o sistema", at("pontual_raw.fif"))
refuses("as bobinas do registro são de Neuromag", first, sistema = "ctf")
for (file in c(first, at("desligado_raw.fif"))) {
  refuses("bobinas HPI não ficaram", file, movimento = "estimar", detectar_canais_ruins = FALSE, prova_operador = "nenhuma")
}
refuses("é maior do que o registro", first, metodo = "tsss", janela_tsss_s = 60)
refuses("Baixe a ordem .* para 8", at("pontual_raw.fif"), ordem_interna = 9, confirmo_nao_homologado = TRUE)
refuses("não se distinguem", at("pontual_raw.fif"), regularizacao = "nenhuma", confirmo_nao_homologado = TRUE)
refuses("O filtro não aceita “sss_cal.dat”", first, arquivo_crosstalk = at("sss_cal.dat"))
refuses("é parte do primeiro registro", c(first, first))
refuses("não tem os mesmos canais", c(first, at("pontual_raw.fif")))
refuses("parecem trocados", c(first, moving))
expect_refusal("pontos digitalizados", "meg-preparo", first)
