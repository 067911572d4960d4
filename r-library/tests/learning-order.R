source("support/run.R")

# What a card declares comes back, also from a text that people typed.
tv_init(list(params = list()))
tv_save_learning_record(c("particionar", "normalizar@dobra_de_treino", "avaliar"))
steps <- data.frame(operation = c("particionar", "normalizar", "avaliar"), scope = c(NA, "dobra_de_treino", NA))
stopifnot(
  identical(tv_read_learning_record(file_named(tv_results(), "Registro do aprendizado")), steps),
  identical(tv_learning_steps("Particionar ; normalizar @ dobra de treino,\navaliar,"), steps)
)
