source("support/python.R")
source("support/run.R")

# Two minutes of EEG made of sources that are known.
set.seed(3)
rate <- 250
samples <- 120 * rate
time <- (seq_len(samples) - 1) / rate
names <- c("Fp1", "Fp2", "F7", "F3", "Fz", "F4", "F8", "T7", "C3", "Cz", "C4", "T8", "P7", "P3", "Pz", "P4", "P8", "O1", "O2")
places <- tv_standard_positions(names)
pulses <- function(at, width) rowSums(vapply(at, function(second) exp(-0.5 * ((time - second) / width)^2), time))
# How a source on the head's surface reaches the electrodes.
map <- function(name, width) {
  from <- places[names == name, ]
  exp(-rowSums((places - rep(from, each = nrow(places)))^2) / (2 * (width * 85)^2))
}
drifting <- function() {
  noise <- stats::filter(rnorm(samples), 0.97, "recursive")
  as.numeric(noise) * (1 + 0.8 * sin(2 * pi * runif(1, 0.05, 0.3) * time + runif(1, 0, 6)))
}
blink <- pulses(seq(2, 118, by = 4.3) + runif(27), 0.08)
heart <- pulses(seq(0.5, 119, by = 0.83), 0.012)
jaw <- as.numeric(tv_filter(rnorm(samples), rate, low = 30)) * (sin(2 * pi * 0.11 * time) > 0.2)
alpha <- sin(2 * pi * 10 * time + cumsum(rnorm(samples, 0, 0.03))) * pmax(0, sin(2 * pi * 0.17 * time))^2
sources <- cbind(
  olho = 150 * blink, cerebro = 40 * alpha + 0.4 * drifting(), coracao = 30 * heart, musculo = 25 * jaw, linha = 10 * sin(2 * pi * 60 * time),
  canal = 60 * as.numeric(stats::filter(rexp(samples) - 1, 0.5, "recursive"))
)
maps <- cbind(
  map("Fp1", 0.5) + map("Fp2", 0.5), map("O1", 0.6) + map("O2", 0.6), places[, 1] / 85 + 0.3 * places[, 3] / 85, map("T7", 0.5),
  runif(19, 0.5, 1), names == "P4"
)
brain <- vapply(c("F3", "F4", "C3", "C4", "Pz", "Fz", "T8"), function(name) outer(drifting(), map(name, 0.7)), matrix(0, samples, 19))
data <- sources %*% t(maps) + apply(brain, 1:2, sum) + matrix(rnorm(samples * 19, 0, 0.3), samples)
data <- cbind(data, 150 * blink + rnorm(samples), 900 * heart + rnorm(samples, 0, 5))
colnames(data) <- c(names, "VEOG", "ECG")
# Electrodes have offsets, which cleaning must leave as they are.
data <- data + rep(seq(-300, 300, length.out = 21), each = samples)
path <- as_recording(
  data, rate, preprocessamento = list(canaisRepostos = "Cz", postoNumericoDepois = 19),
  correcaoOcular = list(piscadasDetectadas = 27)
)
run <- function(file = path, ...) {
  results <- run_card("eeg-ica-rotulada", file, ...)
  written <- Filter(function(artifact) artifact$type == "file", results$artifacts)
  written <- vapply(written, function(artifact) artifact$path, "")
  table <- utils::read.delim(grep("-componentes[.]tsv$", written, value = TRUE))
  list(
    results = results, table = table, solution = grep("-ica[.]fif$", written, value = TRUE), written = basename(written),
    warnings = paste(tv_warnings(), collapse = "\n")
  )
}

# Each source has a component of its own, under its name.
first <- run()
solution <- tv_read_components(first$solution)
kept <- tempfile(fileext = "-ica.fif")
invisible(file.copy(first$solution, kept))
volts <- rep(1e-6, 19)
weights <- tv_component_weights(solution, volts)
found <- abs(stats::cor(sources, tv_filter(data[, 1:19], rate, low = 1) %*% weights$unmixing))
best <- max.col(found)
scores <- first$table[grep("^escore_(?!do_)", names(first$table), perl = TRUE)]
stopifnot(
  nrow(first$table) == 19, apply(found, 1, max) > 0.9, first$table$rotulo_sugerido[best] == colnames(sources),
  abs(rowSums(scores) - 1) < 1e-6, !"sinal.json" %in% first$written,
  # Suggestions alone take nothing out.
  length(solution$removed) == 0,
  abs(sum(first$table$variancia_pct) - 100) < 0.01
)

# Blinks are known by where they lie, too; a heart is not, nor blinks on electrodes without a place: they are no brain's.
alone <- run(as_recording(data[, 1:19], rate), arquivo_ica = kept)
stopifnot(
  alone$table$rotulo_sugerido[best] == replace(colnames(sources), 3, "outro"),
  grepl(paste0("de batimentos, .* conta como “outro”: C", best[3], "[.]"), text_named(alone$results))
)
nameless <- data[, 1:19]
colnames(nameless) <- paste0("E", 1:19)
nameless <- run(as_recording(nameless, rate))
stopifnot(nameless$table$rotulo_sugerido[best[c(1, 3)]] == "outro", grepl("de piscadas, .* conta como", text_named(nameless$results)))

# The second pass fits nothing again and takes out what people decided, and MNE gives the same with the same solution.
eye <- best[1]
second <- run(
  path, arquivo_ica = kept, componentes_recusados = paste0(eye, ", ", best[5]),
  componentes_mantidos = as.character(best[4]), aplicar_sugestao = "nenhuma", salvar_sinal_limpo = TRUE
)
judge <- ask_python("cards/eeg-ica-rotulada.py", second$solution, dirname(path), dirname(second$solution))
clean <- tv_read_signal(file.path(dirname(second$solution), "sinal.json"))
stopifnot(
  as.numeric(judge[1]) < 1e-3, judge[2] == paste(sort(c(eye, best[5])) - 1, collapse = " "),
  identical(second$table$escore_do_rotulo, first$table$escore_do_rotulo),
  which(second$table$decisao == "removido") == sort(c(eye, best[5])),
  clean$preprocessamento$postoNumericoDepois == 17, clean$preprocessamento$canaisRepostos == "Cz",
  clean$correcaoOcular$piscadasDetectadas == 27, abs(colMeans(clean$data) - colMeans(data)) < 0.01,
  abs(stats::cor(clean$data[, "Fp1"], blink)) < 0.1, abs(clean$data[, "VEOG"] - data[, "VEOG"]) < 1e-3
)

# What doesn't fit a decomposition ends in a result with a warning, or in a sentence.
short <- data[seq_len(15 * rate), ]
dead <- run(as_recording(cbind(short[, 1:6], Pz = 7), rate))
stopifnot(nrow(dead$table) == 6, grepl("fora da decomposição: Pz", dead$warnings), grepl("registro é curto|^Sem", dead$warnings))
three <- run(as_recording(short[, c("Fp1", "Cz", "O1")], rate))
unknown <- short[, 1:5]
colnames(unknown) <- paste0("E", 1:5)
nowhere <- run(as_recording(unknown, rate))
stopifnot(nrow(three$table) == 3, nrow(nowhere$table) == 5)
table <- as_csv(data.frame(tempo = time[seq_len(5000)], short[c(seq_len(3750), seq_len(1250)), c("Fp1", "Fp2", "Cz", "Pz")]))
stopifnot(nrow(run(table)$table) == 4)
many <- matrix(rnorm(2500 * 64), 2500, dimnames = list(NULL, paste0("E", 1:64)))
crowded <- run(as_recording(many, rate))
stopifnot(nrow(crowded$table) == 64, grepl("curto para 64 componentes", crowded$warnings))
plots <- Filter(function(artifact) artifact$type == "plot", crowded$results$artifacts)
stopifnot(vapply(plots, `[[`, "", "title") == paste("Componentes", c("1–20", "21–40", "41–60", "61–64")))
slow <- run(as_recording(short[, 1:6], 100))
stopifnot(grepl("não alcança a rede elétrica", slow$warnings), slow$table$escore_linha == 0)
# Without a filter epochs may be as short as they are.
joints <- data.frame(onset = seq_len(40) * 91 / rate, duration = 0, label = "boundary")
stopifnot(nrow(run(as_recording(short[seq_len(41 * 91), 1:6], rate, joints), passa_alta_hz = 0)$table) == 6)

refuses <- function(pattern, file = path, ...) expect_refusal(pattern, "eeg-ica-rotulada", file, ...)
refuses("pelo menos dois canais", as_recording(short[, c("Cz", "ECG")], rate))
refuses("Não há componente 40", componentes_recusados = "1, 40", n_componentes = 5)
refuses("como números separados por vírgula", componentes_recusados = "C1")
refuses("uma das duas listas", componentes_recusados = "1 2", componentes_mantidos = "2")
refuses("é de outro registro", "repouso.edf", arquivo_ica = kept)
refuses("não traz uma solução", arquivo_ica = path)
gap <- short
gap[10, 1] <- NaN
refuses("Faltam valores", as_recording(gap, rate))
