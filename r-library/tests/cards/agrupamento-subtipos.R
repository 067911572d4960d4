source("support/run.R")
cluster <- function(table, ...) run_card("agrupamento-subtipos", table, ...)
measures <- c("memoria (pontos)", "memoria_reteste (pontos)", "hipocampo (mL)")
clinic <- function(...) cluster("clinica.tsv", variaveis = measures, ...)

# Mean silhouettes and sizes from scipy and scikit-learn; for PAM from the R package cluster.
cases <- list(
  list(ligacao = "ward.d2", silhouette = 0.2892997203, sizes = c(62, 34, 21)),
  list(ligacao = "average", silhouette = 0.3352525264, sizes = c(66, 48, 3)),
  list(ligacao = "complete", silhouette = 0.2790143638, sizes = c(55, 38, 24)),
  list(metodo = "kmeans", silhouette = 0.3365464578, sizes = c(49, 48, 20)),
  list(metodo = "pam", silhouette = 0.2900477, sizes = c(44, 41, 32))
)
for (case in cases) {
  found <- do.call(clinic, c(list(k = 3), case[1]))
  expect_near(found$metrics$`Silhueta média`, case$silhouette)
  expect_near(table_named(found, "Médias por subtipo")$Participantes, case$sizes)
}

# Three groups far apart are found and named by size; a variable from outside confirms them.
set.seed(2)
centre <- rep(c(0, 10, 20), c(20, 15, 10))
made <- data.frame(
  id = paste0("p", seq_along(centre)), x = centre + rnorm(45), y = rnorm(45) - centre,
  z = centre + rnorm(45, 0, 3),
  classe = letters[centre / 10 + 1], acaso = rnorm(45)
)
table <- paste(c(paste(names(made), collapse = ","), do.call(paste, c(made, sep = ","))), collapse = "\n")
apart <- function(...) cluster(table, variaveis = c("x", "y"), ...)
found <- apart(variavel_validacao = "classe")
stopifnot(
  found$metrics$Subtipos == 3, table_named(found, "Subtipo de cada participante")$Subtipo == centre / 10 + 1,
  found$metrics$`Valor de p da validação` == 1e-4
)
expect_near(found$metrics$`Efeito na validação`, 1)
expect_near(
  apart(variavel_validacao = "z")$metrics$`Valor de p da validação`, kruskal.test(made$z, centre)$p.value
)
stopifnot(apart(variavel_validacao = "acaso")$metrics$`Valor de p da validação` > 0.05)

# Every search finds groups; whether they are more than those of a single group stands first.
set.seed(2)
recruited <- data.frame(idade = rep(20:59, 3))
recruited$volume <- round(rnorm(120, 0, 6) - recruited$idade, 1)
set.seed(3)
swapped <- data.frame(altura = rnorm(200, 170, 9))
swapped$peso <- 65 + 0.9 * (swapped$altura - 170) + rnorm(200, 0, 9)
swapped[12, ] <- c(57, 166)
for (case in list(
  list(data = data.frame(volume = exp(rnorm(120))), first = "^Estes dados não mostram subtipos"),
  list(data = data.frame(escore = pmin(30, round(rnorm(120, 28, 2)))), first = "^Estes dados não mostram subtipos"),
  list(data = recruited, first = "^2 subtipos.*\nPodem ser só pedaços de uma faixa contínua"),
  list(data = data.frame(x = rnorm(120, rep(c(0, 4), 60))), first = "^2 subtipos, com 6[0-9] e 5[0-9] participantes"),
  list(data = swapped, first = "^A linha 12 da tabela \\(altura = 57; peso = 166\\) decide sozinha")
)) {
  said <- text_named(cluster(as_csv(case$data), variaveis = names(case$data)))
  if (!grepl(case$first, said)) stop("expected ", case$first, "\n   found ", said)
}

refuses <- function(pattern, table, ...) expect_refusal(pattern, "agrupamento-subtipos", table, ...)
refuses("não pode validá-lo", "clinica.tsv", variaveis = measures, variavel_validacao = measures[1])
refuses("Com um só grupo", "clinica.tsv", variaveis = measures, k = 1)
refuses("pelo menos 10 participantes", "x,y\n1,2\n2,3\n", variaveis = c("x", "y"))
refuses("“y” não varia", paste0("x,y\n", paste0(1:12, ",1\n", collapse = "")), variaveis = c("x", "y"))
refuses("2 participantes diferentes", paste0("x\n", strrep("1\n2\n", 10)), variaveis = "x")
