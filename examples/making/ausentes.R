# A table with gaps.
# Who does badly on the telephone doesn't come to the visit.
set.seed(27)
n <- 200
age <- round(rnorm(n, 70, 6))
school <- pmax(2, round(rnorm(n, 11, 4)))
activity <- round(pmax(0, 4 - 0.1 * (age - 70) + rnorm(n, 0, 2)), 1)
memory <- 25 + 0.5 * (activity - 4) - 0.2 * (age - 70) + 0.3 * (school - 11) + rnorm(n, 0, 3)
telephone <- round(memory + rnorm(n, 0, 2), 1)
gaps <- data.frame(
  participant_id = sprintf("sub-%03d", seq_len(n)), `idade (anos)` = age, `escolaridade (anos)` = school,
  `atividade (h/semana)` = replace(activity, runif(n) < 0.12, NA),
  `memoria por telefone (pontos)` = telephone,
  `memoria (pontos)` = replace(round(memory, 1), runif(n) < plogis(-1.5 - 0.5 * (telephone - 25)), NA),
  check.names = FALSE
)
write_tsv(gaps, "ausentes.tsv")
