source("support/run.R")
classify <- function(table, ...) run_card("classificacao-diagnostico", table, ...)
written_table <- function(data) {
  paste(c(paste(names(data), collapse = ","), do.call(paste, c(data, sep = ","))), collapse = "\n")
}

# Pure noise stays at chance, also where picking predictors on all participants would seem to find a
# diagnosis.
set.seed(1)
noise <- data.frame(grupo = rep(c("controle", "caso"), c(35, 25)), matrix(round(rnorm(60 * 80), 3), 60))
few <- names(noise)[2:9]
settings <- list(
  list(preditores = few), list(preditores = few, balancear = "pesos"),
  list(preditores = few, balancear = "subamostragem"),
  list(preditores = names(noise)[-1], modelo = "lasso", n_repeticoes = 1, n_folds = 5),
  list(preditores = few, modelo = "floresta_aleatoria", n_repeticoes = 1),
  list(preditores = few, modelo = "svm")
)
for (setting in settings) {
  auc <- do.call(classify, c(written_table(noise), desfecho = "grupo", setting))$metrics$AUC
  if (abs(auc - 0.5) > 0.15) stop("noise was told apart: ", auc, " ", setting$modelo, setting$balancear)
}

# A person's visits stay on one side of the partition, however their id is written, and so do those of codes that may be people's: else a
# model knows them again.
areas <- vapply(1:6, function(seed) {
  set.seed(seed)
  person <- rep(1:24, 3)
  people <- matrix(rnorm(24 * 8), 24)
  visits <- data.frame(
    id = paste0(rep(c("sub-00", "SUB_", ""), each = 24), person), grupo = rep(c("Ctrl", "AD"), 12)[person],
    round(people[person, ] + rnorm(72 * 8, sd = 0.3), 3)
  )
  found <- classify(written_table(visits), desfecho = "grupo", preditores = names(visits)[3:10], modelo = "svm", n_repeticoes = 1)
  stopifnot(found$metrics$Participantes == 24, grepl("^72 linhas são de 24 pessoas", text_named(found)))
  visits <- cbind(xyz = 500 + 3 * person, visita = rep(1:3, each = 24), visits[-1])
  perhaps <- classify(written_table(visits), desfecho = "grupo", preditores = names(visits)[4:11], modelo = "svm", n_repeticoes = 1)
  c(found$metrics$AUC, perhaps$metrics$AUC)
}, c(0, 0))
if (any(rowMeans(areas) > 0.62)) stop("the model knew people again: ", toString(round(areas, 2)))

# Four boxes in each group are no people.
boxes <- data.frame(animal = paste0("R", 1:40), caixa = rep(1:8, each = 5), sexo = rep(c("F", "M"), each = 5), grupo = rep(c("salina", "droga"), each = 20), peso = rnorm(40))
stopifnot(identical(classify(written_table(boxes), desfecho = "grupo", preditores = "peso", n_repeticoes = 1)$metrics$Participantes, 40L))

# Values from scikit-learn, with the same participants in each fold.
clinic <- function(...) {
  predictors <- c("memoria (pontos)", "hipocampo (mL)", "idade (anos)", "sexo")
  found <- classify("clinica.tsv", desfecho = "converteu", preditores = predictors, ...)
  table_named(found, "Desempenho")$Estimativa[c(1, 3, 4, 7)]
}
expect_near(clinic(), c(0.775863161, 0.565853659, 0.875324675, 0.177404405))
expect_near(clinic(balancear = "pesos"), c(0.776369971, 0.765853659, 0.753246753, 0.189520611))

refuses <- function(pattern, table, ...) expect_refusal(pattern, "classificacao-diagnostico", table, ...)
refuses(
  "não pode prever a si mesmo", "clinica.tsv", desfecho = "sexo", preditores = c("sexo", "idade (anos)")
)
refuses("duas categorias e tem 3", "clinica.tsv", desfecho = "diagnostico", preditores = "idade (anos)")
refuses("Nenhum dos preditores serve", "clinica.tsv", desfecho = "sexo", preditores = "participant_id")
refuses("a menor tem 0", "x,g\n1,sim\n2,sim\n3,sim\n", desfecho = "g", preditores = "x")
