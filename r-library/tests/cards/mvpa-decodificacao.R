source("support/run.R")
source("support/python.R")

# Patterns of six runs, in which three conditions differ a little and runs a lot.
set.seed(6)
run <- rep(1:6, each = 9)
class <- rep(1:3, 18)
patterns <- matrix(rnorm(54 * 40), 54) + 0.5 * matrix(rnorm(120), 3)[class, ] + 2 * matrix(rnorm(240), 6)[run, ]
folder <- tempfile("padroes-")
dir.create(folder)
told <- vapply(c("media_proxima", "correlacao", "ridge"), function(classifier) {
  tv_decode(patterns, cbind(class), run, classifier, TRUE)[, 1]
}, numeric(54))
first <- run == 1
ridge <- tv_ridge(patterns[!first, ], patterns[first, ])
target <- ifelse(class == 2, 1, -1)[!first]
utils::write.csv(cbind(run, class, told, patterns), file.path(folder, "patterns.csv"), row.names = FALSE)
utils::write.csv(
  data.frame(new = c(tv_ridge_predict(ridge, target, 7), rep(NA, 36)), left = tv_ridge_left_out(ridge, target, 7, run[!first])),
  file.path(folder, "ridge.csv"), row.names = FALSE
)
differences <- ask_python("cards/decoding.py", folder)
if (!identical(differences, "compared")) stop("differs from scikit-learn: ", paste(differences, collapse = ", "))

# Many labellings at once are told as each alone.
labels <- cbind(class, class[c(2, 1, 3:54)], class[c(1:50, 54, 52, 53, 51)])
for (classifier in c("correlacao", "ridge")) {
  alone <- vapply(1:3, function(i) tv_decode(patterns, labels[, i, drop = FALSE], run, classifier)[, 1], numeric(54))
  stopifnot(tv_decode(patterns, labels, run, classifier) == alone)
}

# A searchlight tells what the classifier tells on each sphere, also in flat voxels and with a ragged mask.
volume <- list(dim = c(9, 8, 7), spacing = c(2, 3, 4))
inside <- sort(sample(504, 300))
brain <- matrix(rnorm(54 * 300), 54) + 0.3 * matrix(rnorm(900), 3)[class, ]
places <- sweep(arrayInd(inside, volume$dim), 2, volume$spacing, "*")
for (classifier in c("media_proxima", "correlacao")) {
  map <- tv_searchlight(brain, class, run, classifier, TRUE, volume, inside, 6)
  expected <- vapply(1:300, function(k) {
    near <- colSums((t(places) - places[k, ])^2) <= 36
    tv_balanced_accuracy(tv_decode(brain[, near, drop = FALSE], cbind(class), run, classifier, TRUE), cbind(class))
  }, 0)
  stopifnot(abs(map - expected) < 1e-9)
}

# The functions of the card itself: without any effect, and with classes of unequal size, 5 % of the data sets pass at 5 %.
card <- functions_of("mvpa-decodificacao")
run <- rep(1:4, each = 9)
class <- rep(c(1, 2, 1, 1, 2, 1, 2, 1, 1), 4)
found <- vapply(1:500, function(seed) {
  set.seed(seed)
  noise <- matrix(rnorm(36 * 20), 36) + matrix(rnorm(80), 4)[run, ]
  labels <- cbind(class, card$shuffled(class, run, 99, seed))
  accuracy <- tv_balanced_accuracy(tv_decode(noise, labels, run, "ridge"), labels)
  mean(accuracy >= accuracy[1] - 1e-9) <= 0.05
}, NA)
if (mean(found) < 0.03 || mean(found) > 0.07) stop("finds something in ", 100 * mean(found), " % of data without effect")

# The example: both conditions are told, and best where they differ.
results <- run_card("mvpa-decodificacao", c("padroes.nii.gz", "padroes.tsv"), searchlight = TRUE, raio_searchlight = 16)
stopifnot(results$metrics[["p do teste de permutação"]] < 0.01, results$metrics[["Acurácia balanceada (%)"]] > 70)
map <- tv_read_nifti(Filter(function(a) a$type == "file", results$artifacts)[[1]]$path)
best <- map$affine %*% rbind(t(which(map$data > 97, arr.ind = TRUE)) - 1, 1)
stopifnot(ncol(best) > 5, sqrt(colSums((best[1:3, ] - c(0, -58, 4))^2)) < 36)
controls <- table_named(results, "Controles")
stopifnot(controls[[2]][4] > controls[[2]][3] + 10, controls[[2]][2] > 30)

# With ridge and a mask, every second voxel has a sphere.
mask <- tempfile(fileext = ".nii")
tv_write_nifti((map$data > 75) + 0L, mask, map, type = "uint8")
results <- run_card(
  "mvpa-decodificacao", c("padroes.nii.gz", "padroes.tsv", mask), searchlight = TRUE, raio_searchlight = 12,
  passo_searchlight = 2, classificador = "ridge", min_voxels_esfera = 5
)
map <- tv_read_nifti(Filter(function(a) a$type == "file", results$artifacts)[[1]]$path)$data
filled <- which(map > 0, arr.ind = TRUE)
stopifnot(nrow(filled) > 5, filled %% 2 == 1)
text <- Filter(function(a) a$title == "Resultado", results$artifacts)[[1]]$content
stopifnot(grepl("Pendência: falta dizer de onde veio a máscara", text))

examples <- function(run, condition) paste0("run,trial_type\n", paste0(run, ",", rep_len(condition, 36), "\n", collapse = ""))
cases <- list(
  list("divisão ao acaso", "padroes.tsv", validacao = "aleatoria"),
  list("tabela com a corrida", character(0)),
  list("120 linhas", "clinica.tsv"),
  list("mesma corrida", examples(1, c("a", "b"))),
  list("só tem “a”", examples(rep(1:6, 6), "a")),
  list("uma só condição", examples(rep(1:6, each = 6), rep(c("a", "b"), each = 6))),
  list("três corridas", examples(rep(1:2, 18), c("a", "a", "b", "b")), classificador = "ridge"),
  list("só aparece numa corrida", examples(rep(1:6, each = 6), c(rep(c("a", "b"), 17), "c", "c"))),
  list("condição “c”", "padroes.tsv", condicoes = "casa, c"),
  list("coluna “run”", sub("run", "vez", examples(rep(1:6, 6), "a"))),
  list("grades diferentes", c("padroes.tsv", "cabeca-rotulos.nii.gz"))
)
for (case in cases) {
  do.call(expect_refusal, c(list(case[[1]], "mvpa-decodificacao", c("padroes.nii.gz", case[[2]])), case[-(1:2)]))
}
