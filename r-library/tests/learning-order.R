source("support/run.R")

# What a card declares comes back, also from a text that people typed.
tv_init(list(params = list()))
tv_save_learning_record(c("particionar", "normalizar@dobra_de_treino", "avaliar"))
steps <- data.frame(operation = c("particionar", "normalizar", "avaliar"), scope = c(NA, "dobra_de_treino", NA))
stopifnot(
  identical(tv_read_learning_record(file_named(tv_results(), "Registro do aprendizado")), steps),
  identical(tv_learning_steps("Particionar ; normalizar @ dobra de treino,\navaliar,"), steps)
)

# Where the order leaks, where it doesn't, and where it can't be told.
verdicts <- function(text) tv_judge_steps(tv_learning_steps(text))$state
good <- "sem vazamento"
leaks <- "vazou"
open <- "em aberto"
cases <- list(
  list("particionar, normalizar@dobra_de_treino, treinar, avaliar", c(good, good, good, good)),
  list("normalizar, particionar, treinar, avaliar", c(leaks, good, good, good)),
  list("particionar, selecionar_atributos@tabela_inteira, treinar, avaliar", c(good, leaks, good, good)),
  list("particionar, imputar, treinar, avaliar@dobra_de_treino", c(good, open, good, leaks)),
  list("harmonizar@dobra_de_treino, particionar, treinar", c(open, good, good)),
  list("reduzir_dimensao, treinar, avaliar", c(open, open, open)),
  list("treinar, particionar, avaliar", c(leaks, good, good)),
  # A division within the training fold leaves the test fold unknown.
  list("particionar@dobra_de_treino, balancear", c(good, open))
)
for (case in cases) {
  found <- verdicts(case[[1]])
  if (!identical(found, case[[2]])) stop(case[[1]], ": found ", toString(found))
}
