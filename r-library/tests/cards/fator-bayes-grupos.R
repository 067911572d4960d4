source("support/run.R")
compare <- function(table, ...) run_card("fator-bayes-grupos", table, ..., usar_pacote = FALSE)

# Values from the R package BayesFactor, and from scipy 1.10 by integrating the noncentral t distribution.
found <- compare("clinica.tsv", variavel = "depressao (pontos)", grupo = "sexo")
expect_near(found$metrics$`Fator de Bayes (BF10)`, 1.12491876426)
expect_near(table_named(found, "Fator de Bayes por escala do prior")$BF10[3], 0.66792252063)

# Evidence beyond the largest number is told by its logarithm, here as BayesFactor gives it.
values <- seq(0, 1, length.out = 300)
table <- paste(c("x,g", paste0(c(values, values + 8), rep(c(",a", ",b"), each = 300))), collapse = "\n")
huge <- compare(table, variavel = "x", grupo = "g")
expect_near(huge$metrics$`log10 do fator de Bayes (BF10)`, 679.444529377)
expect_near(table_named(huge, "Fator de Bayes por escala do prior")$`log10 de BF10`[1], 679.444529377)

# The factor supposes equal variances.
spread <- data.frame(g = rep(c("Paciente", "Controle"), c(12, 60)), x = stats::qnorm(c(1:12 / 13, 1:60 / 61)))
says <- function(data) grepl("^O fator de Bayes supõe variâncias iguais", text_named(compare(as_csv(data), variavel = "x", grupo = "g")))
stopifnot(!says(spread), says(transform(spread, x = ifelse(g == "Paciente", 3, 1) * x)))

refuses <- function(pattern, table, ...) expect_refusal(pattern, "fator-bayes-grupos", table, ...)
refuses(
  "tem 3: Alzheimer, CCL, Controle. Filtre", "clinica.tsv", variavel = "idade (anos)", grupo = "diagnostico"
)
refuses("não varia dentro dos grupos", "x,g\n1,a\n1,a\n2,b\n2,b\n", variavel = "x", grupo = "g")
