source("support/python.R")
source("support/run.R")
example <- normalizePath("../../examples/estimulos.edf")
average <- function(files = example, ...) run_card("meg-eeg-potenciais-evocados", files, ...)
responses <- function(results) table_named(results, "Respostas evocadas")

# The averages, the rejected epochs and the corrected p are those of MNE and scipy.
for (limit in c(60, 0)) {
  mine <- average(condicao_a = "alvo", condicao_b = "padrao", limiar_rejeicao = limit)
  judge <- lapply(strsplit(
    ask_python("cards/meg-eeg-potenciais-evocados.py", example, "alvo", "padrao", if (limit) limit else 1e9), " "
  ), as.numeric)
  long <- responses(mine)
  stopifnot(
    mine$metrics$`Épocas usadas` == sum(judge[[1]]), identical(names(long), c("condicao", "canal", "tempo", "valor", "unidade")),
    max(abs(long$valor - c(judge[[2]], judge[[3]]))) < 1e-9
  )
  found <- table_named(mine, "Trechos com diferença")
  q <- matrix(judge[[4]], 201)
  expect_near(min(found$q), min(q))
  stopifnot(mine$metrics$`Canais com diferença` == sum(colSums(q <= 0.05) > 0))
}

# The averages follow one another as a recording, with a mark at each event and the name of the one that they come from.
written <- tv_read_signal(file.path(tv_out_dir(), "sinal.json"))
marks <- written$events[!tv_is_remark(written$events$label), ]
pz <- written$data[, "EEG Pz"]
stopifnot(
  identical(marks$label, c("alvo", "padrao")), nrow(written$data) == 402, length(tv_marked_pauses(written$events)) == 1,
  max(abs(pz - long$valor[long$canal == "EEG Pz"])) < 1e-5, endsWith(tv_recording_name(written), "estimulos.edf")
)

# A target raises Pz by 12 µV after 0.38 s, all else by 3. The dead electrode stays out, and says so.
peaks <- table_named(mine, "Picos")
at <- function(condition) peaks[peaks$Canal == "EEG Pz" & peaks$`Condição` == condition, ]
stopifnot(
  abs(at("alvo")$`Latência (s)` - 0.38) < 0.03, abs(at("alvo")[[3]] - at("padrao")[[3]] - 9) < 3.5,
  !"EEG T5" %in% long$canal, any(grepl("EEG T5", tv_warnings()))
)

# The most frequent condition is A; a window in which the response still grows has no peak.
usual <- average(limiar_rejeicao = 0, canais = "Pz", janela_pico_min = 0.2, janela_pico_max = 0.33)
stopifnot(responses(usual)$condicao[1] == "padrao", is.na(table_named(usual, "Picos")$`Latência (s)`[2]))

# Few epochs of noise against many don't differ. The events come from the trigger channel of the table.
set.seed(5)
codes <- rep(0, 16000)
codes[seq(150, 15900, 100)] <- 9
codes[c(750, 5050, 9950)] <- 7
noise <- data.frame(tempo = (0:15999) / 100, Cz = rnorm(16000), Pz = rnorm(16000), O1 = rnorm(16000), trigger = codes)
uneven <- average(as_csv(noise), condicao_a = "9", condicao_b = "7")
stopifnot(
  uneven$metrics$`Canais com diferença` == 0, grepl("de 9 e 3 de 7$", uneven$artifacts[[3]]$description),
  any(grepl("canal de marcadores “trigger”", unlist(uneven$artifacts)))
)

# Fields recorded in tesla are told in fT, and a limit meant for microvolts is no limit there.
names(noise)[2:4] <- c("MEG 1 [T]", "MEG 2 [T]", "MEG 3 [T]")
noise[2:4] <- noise[2:4] * 1e-13
noisy <- as_csv(noise)
fields <- average(noisy, canais = names(noise)[2:4])
stopifnot(
  sd(responses(fields)$valor) > 5, any(grepl("100 T, está muito acima.*escreva 1e-12", tv_warnings())),
  average(noisy, canais = names(noise)[2:4], limiar_rejeicao = 4e-13)$metrics$`Épocas rejeitadas` > 0
)

# One condition alone is averaged without a comparison. Channels in another unit are left out.
set.seed(2)
table <- data.frame((0:1999) / 100, rnorm(2000), rnorm(2000), rnorm(2000))
names(table) <- c("tempo", "Cz [µV]", "Pz [µV]", "C3 [passos]")
signal <- as_csv(table)
events <- tempfile(fileext = ".tsv")
# The marks of pauses and of bad stretches are no condition.
writeLines(c("onset\tduration\ttrial_type", "0\t0\tNew Segment", "3\t1\tBAD_blink", "5\t1\tBAD_blink", paste0(1:18, "\t0\tsom")), events)
alone <- average(signal, arquivo_eventos = events)
stopifnot(
  unique(responses(alone)$condicao) == "som", identical(unique(responses(alone)$canal), c("Cz [µV]", "Pz [µV]")),
  !"Canais com diferença" %in% names(alone$metrics), sum(grepl("C3|Só “som” conta", tv_warnings())) == 2
)

# A recording without marks takes those of the table that BIDS puts beside it, and says so first; one with marks or a trigger channel
# keeps its own.
beside <- function(name, events) {
  file <- file.path(tempdir(), paste0("sub-01_task-", name))
  writeLines(c("onset\tduration\ttrial_type\tvalue", events), paste0(file, "_events.tsv"))
  file
}
marked <- beside("alvo", "1\t0\toutro")
coded <- beside("codigo", "1\t0\toutro")
bids <- beside("som", paste0(1:18, "\tn/a\tn/a\tsom"))
invisible(file.copy(c(signal, example, noisy), c(paste0(bids, "_eeg.csv"), paste0(marked, "_eeg.edf"), paste0(coded, "_eeg.csv"))))
found <- average(paste0(bids, "_eeg.csv"))
stopifnot(
  identical(responses(found), responses(average(signal, arquivo_eventos = paste0(bids, "_events.tsv")))),
  grepl("^O registro não tem marcas próprias.*sub-01_task-som_events.tsv", text_named(found, "Resultado")),
  setequal(responses(average(paste0(marked, "_eeg.edf")))$condicao, c("alvo", "padrao")),
  setequal(responses(average(paste0(coded, "_eeg.csv"), canais = names(noise)[2:4]))$condicao, "9")
)
# The mark of a recorder is no condition beside those that repeat, and a recording that has no other takes the events beside it.
starts <- file.path(tempdir(), "sub-02_task-som_eeg")
writeBin(as.vector(rnorm(6000)), paste0(starts, ".eeg"), size = 4)
writeLines(c(
  "[Common Infos]", "NumberOfChannels=1", "SamplingInterval=10000", "[Binary Infos]", "BinaryFormat=IEEE_FLOAT_32", "[Channel Infos]", "Ch1=Cz,,1,µV"
), paste0(starts, ".vhdr"))
writeLines(c("[Marker Infos]", "Mk1=Comment,Recording starts,1,1,0", "Mk2=Comment,som,300,1,0"), paste0(starts, ".vmrk"))
writeLines(c("onset\tduration\ttrial_type", paste0(1:40, "\t0\tsom")), sub("_eeg$", "_events.tsv", starts))
found <- average(paste0(starts, ".vhdr"))
stopifnot(
  unique(responses(found)$condicao) == "som", found$metrics$`Épocas usadas` == 40,
  grepl("^Não contaram como condição.*Recording starts.*O registro quase não tem marcas próprias", paste(text_named(found, "Resultado"), collapse = " "))
)
invisible(run_card("eeg-tempo-frequencia", paste0(starts, ".vhdr"), freq_min = 8, n_frequencias = 4, calcular_pac = FALSE))
stopifnot(any(grepl("Recording starts", tv_warnings())))

# Only who needs events hears of a table that can't be read.
writeLines("outra\tcoisa", paste0(bids, "_events.tsv"))
told <- function() any(grepl("ao lado do registro ficaram de fora.*onset", tv_warnings()))
expect_refusal("não tem eventos", "meg-eeg-potenciais-evocados", paste0(bids, "_eeg.csv"))
stopifnot(told())
invisible(run_card("eeg-espectro-bandas", paste0(bids, "_eeg.csv")))
stopifnot(!told())

# Whoever records in mV, with or without saying so, gets the same averages in µV, and the same epochs are dropped.
in_unit <- function(scale, unit) {
  recording <- tv_read_signal(example, c("Pz", "Cz", "Fz"))
  table <- data.frame((seq_len(nrow(recording$data)) - 1) / recording$rate, recording$data * scale, check.names = FALSE)
  names(table) <- c("tempo", paste0(colnames(recording$data), unit))
  events <- tempfile(fileext = ".csv")
  utils::write.csv(data.frame(recording$events[1:2], trial_type = recording$events$label), events, row.names = FALSE)
  responses(average(as_csv(table), arquivo_eventos = events, limiar_rejeicao = 60))
}
usual <- in_unit(1, " [µV]")
for (table in list(in_unit(1e-3, " [Millivol]"), in_unit(1e-3, ""), in_unit(1e-6, " [V]"))) {
  expect_near(table$valor, usual$valor)
  stopifnot(table$unidade == "µV", !grepl("V\\]", table$canal) | table$canal == usual$canal)
}

# A few false discoveries before the event, which many true ones allow, are no alarm; the sentence names what is large.
card <- functions_of("meg-eeg-potenciais-evocados")
set.seed(3)
early <- rep(c(TRUE, FALSE), c(100, 400))
p <- matrix(c(runif(100), rep(1e-6, 300), runif(100)), 500, 8)
differs <- function(p) card$differs_before(list(p = p, found = matrix(p.adjust(p, "BH") <= 0.05, 500)), early)
stopifnot(!differs(replace(p, 5:8, 0.01)), differs(rbind(matrix(1e-6, 50, 8), p[-(1:50), ])))
runs <- card$main_stretches(c(0, 1, 0, 0, 0, 0, 4, 5, 0, 5, 0, 0, 0, 0, 6), 3)
stopifnot(identical(runs$first, c(7L, 15L)), identical(runs$last, c(10L, 15L)))

refuses <- function(pattern, files = example, ...) expect_refusal(pattern, "meg-eeg-potenciais-evocados", files, ...)
refuses("não tem eventos", signal)
# A table of presentation programs may count otherwise.
milliseconds <- tempfile(fileext = ".tsv")
writeLines(c("onset\tduration\ttrial_type", paste0(1000 * 0:18, "\t100\tsom")), milliseconds)
refuses("vão até 18000, e o registro dura 20 s: eles parecem estar em milissegundos", signal, arquivo_eventos = milliseconds)
refuses("Não há a condição “alvos”.*padrao, alvo", condicao_a = "alvos")
refuses("são a mesma", condicao_a = "alvo", condicao_b = "Alvo")
refuses("linha de base é mais longa", linha_base = 0.5)
refuses("caber na época", janela_pico_max = 0.9)
refuses("passaram do limite de 5 µV", limiar_rejeicao = 5)
