# A clinic's table.
set.seed(20)
each <- 40
diagnosis <- rep(c("Controle", "CCL", "Alzheimer"), each = each)
stage <- rep(0:2, each = each)
n <- length(stage)
age <- round(rnorm(n, 70, 6))
school <- pmax(2, round(rnorm(n, 11, 4)))
ability <- rnorm(n, 28 - 4 * stage, 3)
hippocampus <- round(rnorm(n, 3.6 - 0.4 * stage - 0.02 * (age - 70), 0.3), 2)
clinic <- data.frame(
  participant_id = sprintf("sub-%03d", seq_len(n)),
  diagnostico = diagnosis,
  sexo = sample(c("F", "M"), n, TRUE),
  `idade (anos)` = age,
  `escolaridade (anos)` = school,
  `memoria (pontos)` = round(ability + rnorm(n, 0, 1), 1),
  `memoria_reteste (pontos)` = round(ability + rnorm(n, 0, 1), 1),
  `hipocampo (mL)` = hippocampus,
  `depressao (pontos)` = rpois(n, 5),
  converteu = as.integer(runif(n) < c(0.05, 0.3, 0.6)[stage + 1]),
  check.names = FALSE
)
clinic <- clinic[sample(n), ]
clinic[c(7, 61), "memoria (pontos)"] <- NA
clinic[33, "memoria_reteste (pontos)"] <- NA
write_tsv(clinic, "clinica.tsv")
