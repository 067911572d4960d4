source("support/python.R")
source("support/run.R")
example <- normalizePath("../../examples/ligacoes.edf")
connect <- function(files, ...) run_card("eeg-conectividade", files, ...)
matrix_of <- function(results) as.matrix(table_named(results, "Valores da matriz de conectividade")[-1])
linked <- function(results) {
  pairs <- table_named(results, "Pares de canais")
  pairs <- pairs[pairs$`Na rede` == "sim", ]
  sort(gsub("EEG ", "", paste(pairs$`Canal A`, pairs$`Canal B`)))
}

# F3 and P3 have a lag, O1 and O2 have none. Envelopes keep fewer samples than the judge's.
judge <- strsplit(ask_python("cards/eeg-conectividade.py", example), " ")
stopifnot(length(judge) == 8)
for (line in judge) {
  measure <- line[1]
  found <- connect(example, metrica = measure)
  values <- matrix_of(found)
  envelopes <- measure %in% c("correlacao", "envelope_ortho")
  away <- max(abs(values[upper.tri(values)] - as.numeric(line[-1])))
  if (away > if (envelopes) 0.025 else 1e-8) stop(measure, " is ", away, " away from the judge's")
  zero_phase <- measure %in% c("coerencia", "plv", "correlacao")
  stopifnot(identical(linked(found), c("F3 P3", if (zero_phase) "O1 O2")), zero_phase || values[7, 8] < 0.2)
}

# Made-up channels as a converted recording: what it went through is known.
set.seed(31)
marks <- data.frame(onset = c(0, 20), duration = c(12, 30), label = "calmo")
converted <- function(data, ...) as_recording(data, 100, marks, ...)
noise <- matrix(rnorm(6000 * 6), 6000, dimnames = list(NULL, c("F3", "F4", "C3", "C4", "O1", "O2")))

# A copy of a channel, turned and in another size, is no link where zero phase must vanish, not even by rounding.
copied <- converted(cbind(noise[, 1:3], copia = -0.3 * noise[, 1]))
for (measure in c("icoh", "pli", "wpli", "wpli_dc", "envelope_ortho")) {
  stopifnot(abs(matrix_of(connect(copied, metrica = measure, surrogatas = 0))[4, "F3"]) < 0.02)
}

# Two channels are enough.
stopifnot(identical(linked(connect(example, canais = c("P3", "F3"))), "P3 F3"))

# Only the longest stretch of an event counts. Without surrogates nothing but the person's threshold makes a network.
calm <- connect(copied, evento_rotulo = "calmo", surrogatas = 0, limiar_grafo = 0.9, metrica = "plv")
stopifnot(calm$metrics$`Épocas` == 15, identical(linked(calm), "F3 copia"))

# Replaced channels stay out, and an average reference is told, also when only the signal itself shows it.
average <- noise - rowMeans(noise)
history <- list(canaisRepostos = "C4", referencia = list(tipo = "media"))
found <- connect(converted(average, preprocessamento = history), surrogatas = 0)
stopifnot(any(grepl("interpolação.*: C4\\.", tv_warnings())), any(grepl("referência média", tv_warnings())))
found <- connect(converted(average), surrogatas = 0)
stopifnot(any(grepl("referência média", tv_warnings())))
found <- connect(converted(noise), metrica = "wpli_dc")
stopifnot(!any(grepl("referência média", tv_warnings())), length(linked(found)) == 0, min(matrix_of(found)) < 0)

# Dead channels and epochs with missing values fall out.
holes <- data.frame(noise[, 1:3], solto = 7)
holes$F4[c(250, 1990)] <- NA
path <- as_csv(holes)
found <- connect(path, taxa_amostragem = 100)
stopifnot(found$metrics$`Épocas` == 28, ncol(matrix_of(found)) == 3)

# A long recording is read in pieces, which changes nothing.
long <- matrix(rnorm(2e6), ncol = 8)
recording <- function(data) {
  list(
    rate = 100, samples = nrow(data), breaks = numeric(0), path = "x", channels = data.frame(label = letters[1:8], column = 1:8),
    read = function(columns, from, count) data[from + seq_len(count), columns]
  )
}
waves_of <- function(data) tv_epoch_waves(recording(data), tv_stretches(recording(data)), 25, 8, 8.1)$waves
whole <- waves_of(rbind(long, long, long))
expect_near(Mod(whole[[2]]), Mod(do.call(rbind, rep(waves_of(long)[2], 3))))

# Where there is nothing, few recordings may pass the level of chance, also with few epochs.
passes <- vapply(1:100, function(i) {
  set.seed(1000 + i)
  waves <- replicate(5, matrix(complex(real = rnorm(48), imaginary = rnorm(48)), 6), simplify = FALSE)
  max(tv_coupling(waves, "icoh")) > stats::quantile(tv_chance_coupling(waves, "icoh", 6, 50)$highest, 0.95, type = 6)
}, NA)
stopifnot(mean(passes) < 0.1)

# A channel that is there twice is told, and one that was computed from others.
found <- connect(converted(noise[, c(1, 2, 2)]), surrogatas = 0)
stopifnot(any(grepl("mesmo sinal: F4 com F4-1\\.", tv_warnings())), !any(grepl("independentes", tv_warnings())))
found <- connect(converted(cbind(noise, Cz = noise[, "C3"] / 2 + noise[, "C4"] / 3)), surrogatas = 0)
stopifnot(any(grepl("7 canais trazem só 6 sinais", tv_warnings())))

refuses <- function(pattern, ...) expect_refusal(pattern, "eeg-conectividade", ...)
refuses("pelo menos dois canais", example, canais = "O1")
refuses("pelo menos duas épocas.*60 s", example, janela_seg = 40)
refuses("vai até 45 Hz.*só alcança 40 Hz", path, banda = "gama", taxa_amostragem = 80)
refuses("Faltam valores no canal F4", path, metrica = "correlacao", taxa_amostragem = 100)
