source("support/run.R")

# Rubin's rules; values from pool.scalar() of the R package mice.
pooled <- tv_pool(cbind(c(1.2, 0.7, 1.9, 1.1, 1.4)), cbind(c(0.3, 0.25, 0.4, 0.35, 0.3)), 40)
expect_near(
  pooled[c("estimate", "error", "df", "missing")], c(1.26, 0.742697785105, 11.2021626327, 0.501565553738), 1e-8
)

# A mean of 20 known and 80 missing values is as uncertain as that of the 20: the draws must differ in their mean too.
set.seed(2)
mostly_missing <- data.frame(x = rnorm(100), y = replace(rnorm(100), 21:100, NA))
drawn <- vapply(tv_impute(mostly_missing, 2000, 1, 1, "norm")$versions, function(version) {
  c(mean(version$y), var(version$y) / 100)
}, c(0, 0))
expect_near(
  tv_pool(cbind(drawn[1, ]), cbind(drawn[2, ]), 99)$error, sd(mostly_missing$y, na.rm = TRUE) / sqrt(20), 0.15
)

# Half of the people with a high y miss x: 200 tables whose truth is known. Without the outcome in the models the
# intervals would miss it.
covers <- vapply(1:200, function(seed) {
  set.seed(seed)
  table <- data.frame(x = rnorm(80), b = rbinom(80, 1, 0.5))
  table$y <- table$x + table$b + rnorm(80)
  table$x[table$y > 0.5 & runif(80) < 0.5] <- NA
  table$b[runif(80) < 0.15] <- NA
  fits <- lapply(tv_impute(table, 5, 3, seed, c("norm", "pmm")[seed %% 2 + 1])$versions, function(version) {
    summary(lm(y ~ x + b, version))$coefficients
  })
  found <- tv_pool(t(sapply(fits, function(fit) fit[, 1])), t(sapply(fits, function(fit) fit[, 2]^2)), 77)
  found$low < c(0, 1, 1) & c(0, 1, 1) < found$high
}, c(NA, NA, NA))
stopifnot(abs(mean(covers) - 0.95) < 0.03, abs(rowMeans(covers) - 0.95) < 0.05)

# What is observed stays, what is drawn comes from the column, and categories come back as they were written.
set.seed(3)
mixed <- data.frame(n = round(rnorm(90), 2), two = rep(c(1, 2), 45), three = rep(c("a", "b", "c"), 30))
mixed$three[mixed$n > 1] <- "c"
gaps <- mixed
gaps[1:20, "n"] <- gaps[15:40, "two"] <- gaps[c(30:50, 90), "three"] <- NA
drawn <- tv_impute(gaps, 3, 2, 1)$versions[[2]]
stopifnot(
  !anyNA(drawn), unlist(Map(`==`, drawn, gaps)) | is.na(unlist(gaps)), drawn$n %in% gaps$n, drawn$two %in% 1:2,
  drawn$three %in% mixed$three
)

# The shift moves the values drawn for the outcome, by its observed standard deviation, and nothing else.
data <- tv_read_table("../../examples/ausentes.tsv")
complete <- function(...) {
  results <- run_card(
    "imputacao-multipla", "ausentes.tsv", desfecho = "memoria (pontos)", preditores = "idade (anos)", m = 5, ...
  )
  table_named(results, "Modelo final")$Coeficiente
}
moved <- ifelse(is.na(data$`memoria (pontos)`), -0.5 * sd(data$`memoria (pontos)`, na.rm = TRUE), 0)
expect_near(complete(delta = -0.5) - complete(), coef(lm(moved ~ data$`idade (anos)`)))

# Without gaps it is the plain regression.
data$late <- as.numeric(data$`memoria por telefone (pontos)` > 25)
names(data) <- c("id", "idade", "escola", "atividade", "telefone", "memoria", "bom")
written_as <- function(data) {
  paste0(paste(names(data), collapse = ";"), "\n", paste0(do.call(paste, c(data, sep = ";")), "\n", collapse = ""))
}
plain <- table_named(run_card(
  "imputacao-multipla", written_as(data), desfecho = "bom", preditores = c("idade", "escola"), modelo = "logistico",
  m = 3
), "Modelo final")
judge <- summary(glm(bom ~ idade + escola, binomial, data))$coefficients
expect_near(plain[c("Coeficiente", "Erro-padrão")], judge[, 1:2], 1e-5)

# People without an outcome are moved, not those who lack a predictor. All versions of a table compare with one category, and two numbers are
# two groups.
set.seed(4)
study <- data.frame(y = round(rnorm(90), 2), cor = c("Amarela", rep(c("Branca", "Parda"), c(49, 40))), sexo = c(1, 3))
study$cor[3:30] <- NA
found <- run_card("imputacao-multipla", as_csv(study), desfecho = "y", preditores = c("cor", "sexo"), m = 5, delta = 1)
stopifnot(
  table_named(found, "Modelo final")$Termo == c("Constante", "cor: Amarela contra Parda", "cor: Branca contra Parda", "sexo: 3 contra 1"),
  !grepl("sensibilidade", text_named(found)), !grepl("sensibilidade", text_named(found, "Para a seção de métodos"))
)
# A category in which nobody is ill has no ratio, but the others have theirs.
study$doente <- c("não", rep(c("sim", "não"), length.out = 89))
found <- run_card("imputacao-multipla", as_csv(study[-(3:30), ]), desfecho = "doente", preditores = "cor", m = 2, modelo = "logistico")
stopifnot(
  is.na(table_named(found, "Modelo final")$`Razão de chances`) == c(TRUE, TRUE, FALSE), found$metrics$`Razão de chances` > 0,
  any(grepl("razão de chances para: cor: Amarela contra Parda. Ali todos", tv_warnings()))
)

refuses <- function(pattern, table, desfecho = "memoria", preditores = "idade", ...) {
  expect_refusal(
    pattern, "imputacao-multipla", written_as(table), desfecho = desfecho, preditores = preditores, m = 3, ...
  )
}
refuses("“idade” foi escolhida para dois papéis", data, auxiliares = "idade")
refuses("“idade” não tem nenhum valor", transform(data, idade = NA))
refuses("“idade” tem sempre o mesmo valor", transform(data, idade = 70))
refuses("“id” tem 200 valores diferentes", data, preditores = "id")
refuses("Só [0-9]+ participantes têm “memoria”", data[1:7, ], preditores = c("idade", "escola", "telefone"))
refuses("repete o que os outros já dizem", transform(data, dobro = 2 * idade), preditores = c("idade", "dobro"))
refuses("duas categorias. Deixe-o em 0", data, "bom", modelo = "logistico", delta = 1)
refuses("separam por inteiro", data, "bom", "telefone", modelo = "logistico")
