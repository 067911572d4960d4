source("support/run.R")
microstates <- function(file, ...) run_card("eeg-microestados", file, ...)
maps_of <- function(results) as.matrix(table_named(results, "Mapas")[-1])
# How well each true map is found, whatever the polarity and the order.
found <- function(truth, results) apply(abs(stats::cor(truth, maps_of(results))), 1, max)

# Four maps that take turns at known times, under noise; long enough to be read in two pieces.
set.seed(8)
rate <- 249.3
names <- c(
  "Fp1", "Fp2", "F7", "F3", "Fz", "F4", "F8", "FC5", "FC1", "FC2", "FC6", "T7", "C3", "Cz", "C4", "T8", "CP5", "CP1", "CP2",
  "CP6", "P7", "P3", "Pz", "P4", "P8", "O1", "Oz", "O2"
)
place <- scale(tv_standard_positions(names))
truth <- scale(cbind(place[, 1] + 0.5 * place[, 2], 0.5 * place[, 2] - place[, 1], place[, 2], place[, 3]))
lengths <- sample(12:45, 3600, TRUE)
order <- 1 + cumsum(c(0, sample(3, 3599, TRUE))) %% 4
state <- rep(order, lengths)[seq_len(300 * rate)]
swing <- 10 * sin(2 * pi * cumsum(rnorm(length(state), 10, 3)) / rate)
# An electrode's own drift and what all share through the reference are no part of the maps.
data <- t(truth[, state]) * swing + rnorm(length(state) * length(names), 0, 6) + 50 * sin(seq_along(state) / 90)
colnames(data) <- names
path <- as_recording(data, rate, data.frame(onset = c(10, 100), duration = c(20, 60), label = "calmo"))
known <- microstates(path, k_max = 7, duracao_minima_ms = 30, reinicios = 10)
classes <- table_named(known, "Classes")
stopifnot(
  known$metrics$`Número de classes` == 4, found(truth, known) > 0.98,
  abs(known$metrics$`Duração média (ms)` / (1000 * mean(lengths) / rate) - 1) < 0.1,
  abs(known$metrics$`Mudanças de classe por segundo` / (rate / mean(lengths)) - 1) < 0.1,
  abs(classes$`Parte do tempo (%)` - 25) < 3, diff(classes$`Variância explicada (%)`) <= 0
)
curve <- table_named(known, "Números de classes")
stopifnot(curve$Classes == 2:7, diff(curve$`Variância explicada (%)`) > 0, which.min(curve$`Critério de validação cruzada`) == 3)

# The longest stretch with an event alone; a chosen number joins the curve; the same seed gives the same.
calm <- function() microstates(path, evento_rotulo = "calmo", classes = "4", k_min = 5, k_max = 6, reinicios = 3)
first <- calm()
stopifnot(
  found(truth, first) > 0.98, identical(maps_of(first), maps_of(calm())), table_named(first, "Números de classes")$Classes == 4:6,
  any(grepl("60 s em um trecho contínuo", vapply(first$artifacts, function(artifact) paste(artifact$content, ""), "")))
)

# An interpolated channel adds no dimension, and the reference is missed where nobody applied it.
data[, "Cz"] <- rowMeans(data[, c("C3", "C4", "Fz", "Pz")])
table <- as_csv(data[1:5000, ])
warnings_of <- function(...) {
  microstates(table, taxa_amostragem = 250, k_max = 4, reinicios = 2, ...)
  tv_warnings()
}
stopifnot(
  grepl("28 canais trazem só 26 sinais", warnings_of()), grepl("não traz a referência média", warnings_of(referencia_media = FALSE))
)

# Noise has no classes, also where channels differ in strength.
noise <- matrix(rnorm(40 * 250 * 19), ncol = 19, dimnames = list(NULL, names[1:19])) * rep(seq(1, 3, length.out = 19), each = 40 * 250)
noise <- microstates(as_recording(noise, 250), reinicios = 5)
stopifnot(noise$metrics$`Número de classes` == 0, startsWith(text_named(noise), "Não há classes de que se possa falar"))

# Short segments go to the neighbour that explains them better; the ends stay.
label <- c(1, 2, 2, 2, 2, 3, 3, 1, 1, 1, 1, 1, 2, 3)
fit <- matrix(0, 14, 3)
fit[6:7, ] <- rep(c(2, 1, 9), each = 2)
stopifnot(tv_without_short(label, fit, 3) == c(1, 2, 2, 2, 2, 1, 1, 1, 1, 1, 1, 1, 1, 3))

refuses <- function(pattern, ...) expect_refusal(pattern, "eeg-microestados", ...)
refuses("pelo menos 4 canais com sinal, e há 3", "estimulos.edf", canais = c("Fz", "Cz", "Pz", "T5"))
refuses("cabem no máximo 3 classes", path, canais = names[1:5], classes = "7")
refuses("Há só .* mapas para agrupar", as_csv(data[1:500, ]), taxa_amostragem = 250)
refuses("limite é 50 Hz", "microestados.edf", faixa_max_hz = 60)
