source("support/run.R")
source("support/python.R")
options(mc.cores = 1)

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

# scikit-learn comes to the same scores from the same connections, also for three unequal diagnoses and when a person has
# two series.
folder <- tempfile("aprender-")
dir.create(folder)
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

# The card's own functions, on features without any effect.
card <- new.env(parent = globalenv())
for (step in utils::head(parse("../scripts/fmri-aprender-diagnostico.R", encoding = "UTF-8")[-1], -1)) eval(step, card)
method <- list(model = "ridge", keep = 0, classes = 2)
class <- rep(1:2, c(25, 15))
p <- vapply(1:500, function(seed) {
  tv_init(list(params = list(n_permutacoes = 200, seed = seed), script = "../scripts/fmri-aprender-diagnostico.R"))
  fold <- tv_folds(class, 4, seed)
  noise <- matrix(rnorm(40 * 30), 40)
  observed <- card$accuracies(matrix(class), noise, fold, method)
  mean(c(TRUE, card$shuffled_accuracies(class, noise, fold, method) >= observed - 1e-9))
}, 0)
stopifnot(mean(p <= 0.05) > 0.02, mean(p <= 0.05) < 0.07)

# Were the connections chosen with the test participants, noise would be learned.
method$keep <- 10
accuracy <- vapply(1:40, function(seed) {
  card$accuracies(matrix(class), matrix(rnorm(40 * 1000), 40), tv_folds(class, 4, seed), method)
}, 0)
stopifnot(abs(mean(accuracy) - 0.5) < 0.05)

# Where five features tell the classes, every model finds them, also of three classes.
for (labels in list(class, rep(1:3, length.out = 40))) {
  features <- matrix(rnorm(40 * 100), 40)
  for (k in unique(labels)) features[labels == k, 5 * k + 1:5] <- features[labels == k, 5 * k + 1:5] + 2
  for (model in c("ridge", "lasso", "elastic_net", "svm_linear")) {
    method <- list(model = model, keep = 20, classes = max(labels))
    stopifnot(card$accuracies(matrix(labels), features, tv_folds(labels, 4, 1), method) > 0.8)
  }
}

expect_refusal("ainda não tem um extrator", "fmri-aprender-diagnostico", files, coluna_rotulo = "diagnostico", via = "extrator")
expect_refusal("não calcula", "fmri-aprender-diagnostico", files, coluna_rotulo = "diagnostico", motor = "nilearn")
expect_refusal("5 participantes cada", "fmri-aprender-diagnostico", files, coluna_rotulo = "idade")
expect_refusal("não tem a coluna", "fmri-aprender-diagnostico", files, coluna_rotulo = "grupo")
expect_refusal("Não achei em", "fmri-aprender-diagnostico", c(files, "tarefa_bold.nii.gz"), coluna_rotulo = "diagnostico")
