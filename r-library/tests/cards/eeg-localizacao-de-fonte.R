source("support/run.R")
example <- normalizePath("../../examples/fonte/sinal.json")
locate <- function(files = example, ...) {
  own <- list(...)
  usual <- list(janela_inicio = 0.82, janela_fim = 1, base_inicio = 0, base_fim = 0.78, espacamento_mm = 10)
  do.call(run_card, c(list("eeg-localizacao-de-fonte", files), utils::modifyList(usual, own)))
}
place_of <- function(results, title = "Pico da fonte (mm)") {
  tv_listed_numbers(gsub(",", ";", gsub("\u2212", "-", results$metrics[[title]])))
}
true <- c(-35, -15, 45)
apart <- function(a, b) sqrt(sum((a - b)^2))

# The example's dipole. What the bench reads agrees with itself, by the names that it knows.
found <- locate(ajuste_dipolo = "um")
folder <- file.path(tv_out_dir(), "superficie-fonte")
about <- tv_read_json(file.path(folder, "serie-fonte.json"))
mesh <- tv_read_mesh(file.path(folder, "malha.json"))
series <- matrix(readBin(file.path(folder, about$serie), "numeric", 1e7, 4, endian = "little"), about$n_pos)
best <- arrayInd(which.max(series), dim(series))
stopifnot(
  apart(place_of(found), true) < 15, apart(place_of(found, "Dipolo (mm)"), true) < 8, length(tv_warnings()) == 0,
  nrow(mesh$vertices) == about$n_pos, ncol(series) == about$n_instantes, length(about$tempos) == about$n_instantes,
  about$tempos[best[2]] == about$instante_pico, abs(about$instante_pico - 0.9) < 0.02,
  max(abs(mesh$maps[[1]]$values - series[, best[2]])) < 1e-6,
  # The peaks' curves are those of the vertices that show them.
  abs(series[about$posicoes$indice[1] + 1, best[2]] - about$posicoes$maximo[1]) < 1e-3 * max(series),
  about$metodo == "sloreta", about$n_eletrodos == 32, about$n_medidas == 31, !about$molde, about$regularizacao == "gcv",
  length(about$sensores) == 32, length(about$sensores[[1]]$valores) == 250, about$sensores_t0 == 0, about$sensores_fs == 250
)
volume <- tv_read_nifti(file_named(found, "Mapa da fonte em volume"))
top <- volume$affine %*% c(arrayInd(which.max(volume$data), volume$dim) - 1, 1)
stopifnot(apart(top[1:3], place_of(found)) < 1)

# Volts give the same dipole as microvolts; so do positions from a table in metres with decimal commas. Without any, a template is
# assumed and told.
recording <- tv_read_signal(example)
rewritten <- function(change) {
  folder <- tempfile("registro-")
  dir.create(folder)
  tv_write_signal(change(recording), folder)
}
dipole <- function(results) table_named(results, "Dipolos ajustados")
same <- function(results) max(abs(as.matrix(dipole(results)) - as.matrix(dipole(found)))) < 0.05
volts <- rewritten(function(recording) {
  recording$data <- recording$data / 1e6
  recording$units[] <- "V"
  recording$channels[c("x", "y", "z")] <- NA_real_
  recording
})
montage <- recording$channels[c("label", "x", "y", "z")]
table <- tempfile(fileext = ".csv")
utils::write.csv2(cbind(nome = montage$label, montage[-1] / 1000), table, row.names = FALSE, quote = FALSE)
stopifnot(same(locate(volts, ajuste_dipolo = "um", posicoes_eletrodos = table)))
# Electrodes may have any names that the table of positions knows.
numbered <- paste0("E", 1:32)
utils::write.csv(cbind(nome = numbered, montage[-1]), table, row.names = FALSE)
plain <- as_csv(stats::setNames(as.data.frame(recording$data), numbered))
stopifnot(same(locate(plain, ajuste_dipolo = "um", posicoes_eletrodos = table, taxa_amostragem = 250)))
# An average of 2 µV without a unit, with times and axes of its own: x to the front, y to the left.
utils::write.csv(data.frame(nome = montage$label, x = montage$y, y = -montage$x, z = montage$z), table, row.names = FALSE)
average <- 2 * recording$data / max(abs(recording$data))
average <- as_csv(data.frame(tempo = seq_len(nrow(average)) / 250 - 0.804, average, check.names = FALSE))
turned <- locate(average, posicoes_eletrodos = table)
stopifnot(
  place_of(turned) == place_of(found), any(grepl("x para a frente, y para a esquerda e z para cima", tv_warnings())),
  grepl("registro: µV.*janela de interesse vai de 0,02 a 0,2 s, e a linha de base de −0,8 a −0,02 s", text_named(turned))
)
# Before the stimulus there is only noise, and no place in it.
noise <- locate(average, posicoes_eletrodos = table, janela_inicio = 0.4, janela_fim = 0.6, base_fim = 0.4)
stopifnot(grepl("^Não há nada a localizar", text_named(noise)), is.null(noise$metrics[["Pico da fonte (mm)"]]))

template <- locate(volts, inverso = "lcmv")
about <- tv_read_json(file.path(tv_out_dir(), "superficie-fonte", "serie-fonte.json"))
stopifnot(
  about$molde, is.null(about$serie), about$metodo == "lcmv", any(grepl("molde", tv_warnings())), apart(place_of(template), true) < 30
)

# Sensors that the spheres don't describe stay out, and silent ones, and few samples of noise are told.
mixed <- rewritten(function(recording) {
  colnames(recording$data)[1:3] <- recording$channels$label[1:3] <- names(recording$units)[1:3] <-
    names(recording$types)[1:3] <- c("MEG 0111", "LA1", "Fp1-F7")
  recording$types[1:2] <- c("MEG_MAG", "SEEG")
  recording$data[, 10] <- 0
  recording
})
stopifnot(locate(mixed, base_fim = 0.05)$metrics$`Medidas independentes` == 27)
warned <- tv_warnings()
stopifnot(any(grepl("MEG 0111, LA1", warned)), any(grepl("Fp1-F7", warned)), any(grepl("sem sinal: FC2", warned)), any(grepl("12 amostras para 27", warned)))

refuses <- function(pattern, ...) {
  sentence <- tryCatch({ locate(...); "" }, error = conditionMessage)
  if (!grepl(pattern, sentence)) stop("expected ", pattern, "\n   found ", sentence)
}
refuses("seis incógnitas", canais = "Cz")
refuses("linha de base vai de 0,2 a 0,1 s", base_inicio = 0.2, base_fim = 0.1)
refuses("janela de interesse vai de 5 a 6 s", janela_inicio = 5, janela_fim = 6)
refuses("Use os mesmos nomes", posicoes_eletrodos = written("nome,x,y,z\nE1,1,2,3\nE2,3,4,5\n"))
cut <- rewritten(function(recording) {
  recording$breaks <- 0.8
  recording
})
refuses("interrompido, em 0,8 s", cut)
