source("../lib/trevalion.R", encoding = "UTF-8")

# Which of two labels is the case, and whether they tell so themselves.
cases <- list(
  c("Caso", "Controle", TRUE), c("morto", "vivo", TRUE), c("Morto(a)", "Vivo(a)", TRUE),
  c("Óbito", "Censurado", TRUE), c("dead", "alive", TRUE),
  c("Fallecido", "Vivo", TRUE), c("Fumante", "Não fumante", TRUE), c("Recidiva", "Sem recidiva", TRUE),
  c("Alzheimer", "Healthy control", TRUE), c("Enfermos", "Sanos", TRUE), c("Eventos", "Censurados", TRUE),
  c("Tratado", "Placebo", TRUE), c("Alzheimer", "Controle", TRUE), c("1", "0", TRUE), c("2", "1", FALSE),
  c("B", "A", FALSE), c("vivo", "censurado", FALSE), c("Não sobrevivente", "Sobrevivente", TRUE), c("Non-survivor", "Survivor", TRUE),
  c("AD", "Ctrl", TRUE), c("AVC", "Cont", TRUE), c("AD", "CU", TRUE), c("ASD", "TD", TRUE), c("mild", "none", TRUE),
  c("CCL", "Cognitivamente normal", TRUE), c("Paciente", "Voluntário", TRUE), c("Voluntário", "Controle", TRUE)
)
for (case in cases) {
  found <- tv_two_classes(list(x = case[1:2]), "x")
  if (!identical(c(found$yes, found$no, found$sure), case)) stop(toString(case), ": found ", toString(unlist(found[-1])))
}

# Labels that differ only in case are one, but not genotypes.
stopifnot(tv_diagnoses(data.frame(x = rep(c("Controle", "AD", "controle"), c(4, 5, 1))), "x")$class == rep(c(1, 2, 1), c(4, 5, 1)))
stopifnot(tv_two_classes(list(x = c("controle", "Controle", "AD")), "x")$is == c(FALSE, FALSE, TRUE))

stopifnot(
  tv_reference_level(c("Não fluente", "Saudável", "Semântica")) == "Saudável",
  tv_reference_level(c("Ex-fumante", "Fumante", "Não fumante")) == "Não fumante"
)
# A handful of people are no reference for all others, unless they are surely the control.
for (case in list(
  list(c(Amarela = 4, Branca = 140, Parda = 120), "Branca"), list(c(Amarela = 70, Branca = 140, Parda = 120), "Amarela"), list(c(A = 1, B = 99), "A"),
  list(c(Homem = 90, Mulher = 110, `Não binário` = 3), "Mulher"), list(c(`Fumante atual` = 90, `Ex-fumante` = 110, `Não fumante` = 3), "Não fumante"),
  list(c(`Droga A` = 90, `Droga B` = 110, `Sem tratamento` = 3), "Sem tratamento"), list(c(Controle = 3, AD = 90, CCL = 110), "Controle")
)) stopifnot(tv_reference_level(names(case[[1]]), case[[1]]) == case[[2]])

# Features without any effect are found as often as chance has it, also where each person has three rows much alike.
method <- list(model = "ridge", keep = 0, classes = 2)
class <- rep(1:2, c(25, 15))
for (rows in c(1, 3)) {
  person <- rep(1:40, rows)
  p <- vapply(1:500, function(seed) {
    fold <- tv_folds(class[person], 4, seed, person)
    noise <- matrix(rnorm(40 * 30), 40)[person, ] + rnorm(length(person) * 30, sd = 0.1)
    observed <- tv_cross_validated_accuracy(matrix(class[person]), noise, fold, method)
    tv_shuffled_p(observed, tv_shuffled_accuracies(class[person], noise, fold, method, 200, seed, identity, person))
  }, 0)
  stopifnot(mean(p <= 0.05) > 0.02, mean(p <= 0.05) < 0.07)
}

# Every column counts, whatever its unit; equal values become 0, also where their mean is rounded.
columns <- cbind(0.1, 1e-12 * 1:7, 1e9 + 1:7)
stopifnot(abs(tv_standard(columns)(columns) - cbind(0, scale(1:7), scale(1:7))) < 1e-9)

# Were the features chosen with the test participants, noise would be learned.
method$keep <- 10
accuracy <- vapply(1:40, function(seed) {
  tv_cross_validated_accuracy(matrix(class), matrix(rnorm(40 * 1000), 40), tv_folds(class, 4, seed), method)
}, 0)
stopifnot(abs(mean(accuracy) - 0.5) < 0.05)

# Where five features tell the classes, every model finds them, also of three classes.
for (labels in list(class, rep(1:3, length.out = 40))) {
  features <- matrix(rnorm(40 * 100), 40)
  for (k in unique(labels)) features[labels == k, 5 * k + 1:5] <- features[labels == k, 5 * k + 1:5] + 2
  for (model in c("ridge", "lasso", "elastic_net", "svm_linear", "floresta_aleatoria")) {
    method <- list(model = model, keep = 20, classes = max(labels), pca = model == "lasso", seed = 1)
    stopifnot(tv_cross_validated_accuracy(matrix(labels), features, tv_folds(labels, 4, 1), method) > 0.8)
  }
}

# The coefficients are those of glmnet.
is <- class == 1
weight <- ifelse(is, 0.5 / mean(is), 0.5 / mean(!is))
features <- scale(matrix(rnorm(40 * 100), 40) + is * rep(c(1, 0), c(400, 3600)))
for (alpha in c(1, 0.5)) {
  found <- glmnet::glmnet(features, is + 0, "binomial", weight, alpha = alpha, standardize = FALSE, nlambda = 5, lambda.min.ratio = 0.2)
  scores <- stats::predict(found, features, s = min(found$lambda))[, 1]
  stopifnot(abs(tv_elastic_net(features, is, weight, alpha, 0.2)(features) - scores) < 1e-3)
}

# Files with the diagnoses of a table whose first column with categories is not the visit's. Somebody without one stays out.
folder <- tempfile("pessoas-")
dir.create(folder)
table <- data.frame(
  participant_id = paste0("sub-", 1:13), session_id = c("ses-1", rep("ses-2", 12)), idade = 1:13,
  grupo = c(rep(c("Controle", "Alzheimer"), 6), NA), sexo = "F"
)
files <- file.path(folder, paste0(table$participant_id, "_T1w.nii"))
invisible(file.create(files))
utils::write.table(table, file.path(folder, "participants.tsv"), sep = "\t", row.names = FALSE, na = "n/a")
tv_init(list(script = "../scripts/fmri-aprender-diagnostico.R"))
invisible(utils::capture.output(found <- tv_diagnosed_files(NULL, files = files)))
stopifnot(
  found$column == "grupo", found$names == c("Controle", "Alzheimer"), found$class == rep(1:2, 6), length(found$files) == 12,
  length(tv_warnings()) == 1
)
