source("support/python.R")
source("support/run.R")

folder <- tempfile("luz-")
dir.create(folder)
lines <- strsplit(ask_python("cards/fnirs-hemodinamica.py", folder), ";")
judge <- vapply(lines, function(line) as.numeric(line[-1]), numeric(90))
at <- function(name) file.path(folder, paste0(name, ".snirf"))
near <- function(found, expected, tolerance) max(abs(found - expected)) <= tolerance * max(abs(expected))

# MNE takes one factor for all wavelengths, and 2.303 for the logarithm of 10.
light <- tv_read_signal(at("light"))
stopifnot(identical(unname(light$units), rep("u.a.", 4)), all.equal(light$channels$distance, rep(3, 4)))
density <- tv_optical_density(light$data)
for (pair in 1:2) {
  own <- 2 * pair - 1:0
  stopifnot(near(tv_haemoglobin(density[, own], c(760, 850), 3 * 6)[1 + 0:89 * 10, ], judge[, own], 3e-4))
}

# Duncan's equation of 1996 holds for 807 nm.
ages <- c(5, 30, 50)
stopifnot(abs(tv_light_path(807, ages) - (4.99 + 0.067 * ages^0.814)) < 0.1)

haemoglobin <- function(file, ...) {
  results <- run_card("fnirs-hemodinamica", file, ...)
  list(results = results, data = tv_read_signal(file.path(tv_out_dir(), "sinal.json"))$data, warnings = tv_warnings())
}
plain <- function(name, ...) haemoglobin(at(name), banda_min = 0, banda_max = 0, limiar_artefato = 0, ...)

# Light and optical density of the same head give the same; finished haemoglobin stays as it is.
from_light <- plain("light")
stopifnot(
  near(plain("density")$data, from_light$data, 1e-6), near(plain("blood")$data[1 + 0:89 * 10, ], judge, 1e-6),
  identical(colnames(from_light$data), c("S1_D1 HbO", "S1_D1 HbR", "S2_D1 HbO", "S2_D1 HbR")),
  near(2 * plain("light", distancia_cm = 6)$data, from_light$data, 1e-6),
  any(grepl("S1_D1 \\(3 cm\\)", plain("light", distancia_cm = 6)$warnings))
)

# The example's hands answer on the opposite side, and only there.
example <- normalizePath("../../examples/luz/sinal.json")
usual <- haemoglobin(example, idade_anos = 25)
responses <- table_named(usual$results, "Resposta por par")
peak <- function(hand, pair) responses$`Pico de HbO (µM)`[responses$Evento == hand & responses$Par == pair]
typical <- responses$`HbO, de` > 0 & responses$`HbR, até` < 0
stopifnot(
  abs(peak("mao_direita", "S1_D1") - 1.1) < 0.15, abs(peak("mao_esquerda", "S3_D3") - 0.95) < 0.15,
  typical[responses$Par == "S1_D1"] == (responses$Evento == "mao_direita")[responses$Par == "S1_D1"],
  table_named(usual$results, "Pares")$`Trechos com movimento` == c(2, 2, 2, 0, 0, 0)
)

# A cap that is knocked and then slips changes little of what is left after the correction.
recording <- tv_read_signal(example)
time <- seq_len(nrow(recording$data)) / recording$rate
right <- grep("S3_D3", colnames(recording$data))
recording$data[, right] <- recording$data[, right] * exp(-0.5 * exp(-abs(time - 62) / 0.5) - 0.3 * (time > 130.1))
other <- tempfile("mexido-")
dir.create(other)
shaken <- tv_write_signal(recording, other)
error_of <- function(...) {
  found <- haemoglobin(shaken, idade_anos = 25, ...)$data[, "S3_D3 HbO"]
  stats::sd(found - usual$data[, "S3_D3 HbO"]) / stats::sd(usual$data[, "S3_D3 HbO"])
}
stopifnot(error_of() < 0.5, error_of(limiar_artefato = 0) > 2, error_of(correcao = "interpolacao") > 2)

# The steep rise of each heartbeat is no movement; a step three times as high is one.
seconds <- seq_len(3000) / 10
beat <- (1.2 * seconds) %% 1
pulse <- 0.01 * pmin(beat / 0.18, (1 - beat) / 0.82) + 0.004 * sin(2 * pi * 0.1 * seconds)
slipped <- which(tv_find_motion(cbind(pulse + 0.03 * (seconds > 150)), 10, 6)) / 10
stopifnot(!any(tv_find_motion(cbind(pulse), 10, 6)), min(slipped) > 148, max(slipped) < 152, 150 %in% round(slipped, 1))

# What is still for less than a second between two movements belongs to them.
twice <- tv_find_motion(cbind(pulse + 0.03 * (seconds > 150) + 0.03 * (seconds > 152.5)), 10, 6)
stopifnot(sum(diff(twice) == 1) == 1)

# Without a correction, only the pairs that moved lose epochs.
marked <- table_named(haemoglobin(shaken, correcao = "nenhuma")$results, "Resposta por par")
lost <- tapply(12 / 2 - marked$`Épocas`, marked$Par, sum)
stopifnot(lost[c("S1_D1", "S3_D3")] > 0, lost[c("S3_D4", "S4_D4")] == 0)

# The recorder stands still: no epoch reaches into the pause, and it is no pair's fault, however long it lasts.
still <- tv_read_signal(example)
rows <- time > 95 & time < 240
still$data[rows, ] <- rep(still$data[which(rows)[1], ], each = sum(rows))
other <- tempfile("parado-")
dir.create(other)
paused <- haemoglobin(tv_write_signal(still, other), idade_anos = 25)
counts <- table_named(paused$results, "Resposta por par")$`Épocas`
stopifnot(
  nrow(table_named(paused$results, "Pares")) == 6, counts == 2, all(paused$data[rows, ] == 0),
  any(grepl("parados ao mesmo tempo por 2,41 min", paused$warnings))
)

# A table, whose values alone tell what they are; a recording without events is converted all the same, and what was
# marked as bad is none.
table <- function(data, ...) {
  invisible(run_card("fnirs-hemodinamica", as_csv(data), taxa_amostragem = 10, ...))
}
remarks <- tempfile(fileext = ".tsv")
writeLines(c("onset\tduration\ttrial_type", "30\t40\tBAD_motion"), remarks)
alone <- table(as.data.frame(light$data), arquivo_eventos = remarks)
stopifnot(any(grepl("não tem eventos", tv_warnings())), !any(grepl("^HbO", names(alone$metrics))))
stopifnot(
  grepl("intensidade da luz", text_named(alone)), grepl("densidade óptica", text_named(table(as.data.frame(density))))
)
# Haemoglobin in moles a litre, with the names that others use.
finished <- tv_read_signal(at("blood"))$data / 1e6
colnames(finished) <- paste(rep(c("S1-D1", "S2-D1"), each = 2), c("oxy_Hb [M]", "deoxy_Hb [M]", "O2Hb [M]", "HHb [M]"))
table(data.frame(finished, `S2-D1 tHb [M]` = 1, check.names = FALSE), banda_min = 0, banda_max = 0, limiar_artefato = 0)
stopifnot(near(tv_read_signal(file.path(tv_out_dir(), "sinal.json"))$data[1 + 0:89 * 10, ], judge, 1e-6))

# A dark second is mended in all pairs; who is in the dark for longer is left out.
blood <- function() tv_read_signal(file.path(tv_out_dir(), "sinal.json"))$data
table(light$data)
before <- blood()
dark <- light$data
dark[401:410, ] <- 0
mended <- table(dark)
stopifnot(identical(table_named(mended, "Pares")$Par, c("S1_D1", "S2_D1")), grepl("intensidade da luz", text_named(mended)))
stopifnot(near(blood(), before, 0.3))
dark[seq_len(nrow(dark) * 0.15), 3] <- 1e-6
stopifnot(identical(table_named(table(dark), "Pares")$Par, "S1_D1"), any(grepl("a luz falta em mais de 10%.*S2_D1", tv_warnings())))

gap <- replace(light$data, cbind(300:310, 3), NA)
found <- table_named(table(gap), "Pares")
stopifnot(found$Par == c("S1_D1", "S2_D1"), found$`Trechos com movimento` == 0:1, any(grepl("valores em S2_D1 .1,1 s", tv_warnings())))

refuses <- function(pattern, data, ...) expect_refusal(pattern, "fnirs-hemodinamica", as_csv(data), taxa_amostragem = 10, ...)
refuses("precisa de dois comprimentos de onda", light$data[, c(1, 3)])
refuses("não dizem o comprimento de onda", data.frame(a = 1:9 + 0, b = 1:9))
refuses("precisa de HbO e HbR", light$data, tipo_dado = "hemoglobina")
