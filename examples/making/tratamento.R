# A treatment that was not given by chance.
set.seed(34)
n <- 240
centre <- sample(12, n, TRUE)
age <- round(rnorm(n, 70, 7))
severity <- round(pmin(10, pmax(0, rnorm(n, 5, 2))), 1)
treated <- runif(n) < plogis(-0.06 * (age - 70) - 0.35 * (severity - 5))
risk <- 0.04 * (age - 70) + 0.2 * (severity - 5)
conversion <- rexp(n, 0.03 * exp(risk - 0.7 * treated))
seen <- runif(n, 12, 48)
years <- pmin(conversion, seen) / 12
write_tsv(data.frame(
  participant_id = sprintf("sub-%03d", seq_len(n)), centro = sprintf("C%02d", centre), `idade (anos)` = age,
  `gravidade (pontos)` = severity, tratamento = ifelse(treated, "sim", "não"),
  melhora = ifelse(runif(n) < plogis(-0.8 * risk + 1.1 * treated - 0.5 + rnorm(12, 0, 0.7)[centre]), "sim", "não"),
  quedas = rnbinom(n, size = 1.5, mu = years * 0.8 * exp(risk - 0.5 * treated)),
  `seguimento (meses)` = round(pmin(conversion, seen), 1), converteu = as.integer(conversion <= seen),
  check.names = FALSE
), "tratamento.tsv")
