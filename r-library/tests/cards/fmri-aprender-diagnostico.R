source("support/run.R")
source("support/python.R")
options(mc.cores = 1)

folder <- tempfile("aprender-")
dir.create(folder)

# The example: in patients the right front leaves the left one.
people <- tv_read_table(existing("coorte/participants.tsv"))
files <- file.path("coorte", paste0(people$participant_id, "_task-repouso_bold.nii.gz"))
learn <- function(files, ...) run_card("fmri-aprender-diagnostico", files, ...)
results <- learn(files, coluna_rotulo = "diagnostico")
metrics <- results$metrics
stopifnot(
  metrics[["Acurácia balanceada (%)"]] >= 75, metrics[["p do teste de permutação"]] < 0.05, metrics[["Conexões"]] == 496
)
strongest <- table_named(results, "Conexões e diagnóstico")[1:20, ]
at <- function(names, i) as.numeric(sub("\u2212", "-", vapply(strsplit(names, "[(,)] ?"), `[`, "", i + 1)))
in_front <- at(strongest[["Região A"]], 2) > 0 & at(strongest[["Região B"]], 2) > 0
across <- at(strongest[["Região A"]], 1) * at(strongest[["Região B"]], 1) < 0
stopifnot(in_front, across, strongest[["Diferença (desvios-padrão)"]] < 0)

# Nobody moved more there. Where the patients' series have more noise, that may be what the model found; so may a few jerks, though
# these volumes are left out.
stopifnot(grepl("O achado se sustenta", text_named(results)), !grepl("diferem", text_named(results)))
set.seed(1)
patients <- people$diagnostico == "paciente"
told_with <- function(change, slower = 1) {
  changed <- vapply(seq_along(files), function(i) {
    series <- tv_read_nifti(existing(files[i]))
    inside <- series$data > 0.3 * max(series$data)
    if (patients[i]) series$data <- series$data + inside * change(series$data, mean(series$data[inside]))
    if (patients[i]) series$tr <- slower * series$tr
    tv_write_nifti(series$data, file.path(folder, basename(files[i])), series, type = "float32")
  }, "")
  text_named(learn(changed, coluna_rotulo = "diagnostico", arquivo_tabela = existing("coorte/participants.tsv")))
}
noisy <- told_with(function(data, level) stats::rnorm(length(data), 0, 0.02 * level))
jerky <- told_with(function(data, level) (slice.index(data, 4) %in% c(9, 30)) * 0.1 * level)
other <- told_with(function(data, level) 0, slower = 1.2)
stopifnot(
  grepl("^Os grupos foram medidos de modos diferentes \\(TR\\): “3 s” vale para 10 de 10 em controle e 0 de 10", other),
  grepl("^Os grupos já diferem em quanto o sinal salta.*compare pessoas que se moveram", noisy),
  grepl("^Os grupos já diferem em quantos volumes ficam longe", jerky), !grepl("se sustenta", c(noisy, jerky, other))
)
# Regions that swing together more are what is sought, and no movement.
jumps_in <- functions_of("fmri-aprender-diagnostico")$jumps_in
own <- matrix(stats::rnorm(2e4), 100)
unsteady <- vapply(c(0, 1), function(shared) {
  course <- matrix(shared * stats::rnorm(100), 100, 200)
  jumps_in(1000 + own + course, 1000 + course, logical(100))$unsteady
}, 0)
stopifnot(abs(diff(unsteady)) < 0.1)

# scikit-learn comes to the same scores from the same connections, also for three unequal diagnoses and when a person has
# two series.
keep <- function(results, name) {
  tables <- c(people = "Previsão por participante", features = "Conectividade por participante")
  for (i in 1:2) {
    utils::write.csv(
      format(table_named(results, tables[i]), digits = 16, trim = TRUE), file.path(folder, paste0(name, "-", names(tables)[i], ".csv")),
      row.names = FALSE, fileEncoding = "UTF-8"
    )
  }
}
keep(results, "two")
people$grupo <- rep(c("a", "b", "b", "c"), 5)
people$grupo[18] <- NA
table <- as_csv(people)
results <- learn(c(files, files[3]), coluna_rotulo = "grupo", arquivo_tabela = table, n_permutacoes = 0, n_folds = 4)
stopifnot(table_named(results, "Previsão por participante")[["Séries"]] == replace(rep(1, 19), 3, 2))
keep(results, "three")
differences <- ask_python("cards/fmri-aprender-diagnostico.py", folder)
if (!identical(differences, "compared")) stop("differs: ", paste(differences, collapse = "\n"))

expect_refusal("ainda não tem um extrator", "fmri-aprender-diagnostico", files, coluna_rotulo = "diagnostico", via = "extrator")
expect_refusal("não calcula", "fmri-aprender-diagnostico", files, coluna_rotulo = "diagnostico", motor = "nilearn")
expect_refusal("5 participantes cada", "fmri-aprender-diagnostico", files, coluna_rotulo = "idade")
expect_refusal("não tem a coluna", "fmri-aprender-diagnostico", files, coluna_rotulo = "grupo")
expect_refusal("Não achei em", "fmri-aprender-diagnostico", c(files, "tarefa_bold.nii.gz"), coluna_rotulo = "diagnostico")
