source("support/run.R")
correlate <- function(table, ...) run_card("correlacao-multivariada", table, ...)

# Values from scipy 1.10, corrected with statsmodels 0.13 over all 21 pairs.
cases <- list(
  pearson = c(0.434779264, 8.67182614e-7, 3.64216698e-6),
  spearman = c(0.446223815, 4.09768269e-7, 2.15128341e-6),
  kendall = c(0.304721863, 1.14475587e-6, 6.00996833e-6)
)
for (method in names(cases)) {
  pairs <- table_named(correlate("clinica.tsv", metodo = method), "Todos os pares")
  pair <- pairs[pairs$`Medida 1` == "memoria (pontos)" & pairs$`Medida 2` == "hipocampo (mL)", ]
  expect_near(pair[c(3, 7, 8)], cases[[method]])
}

# A column that doesn't vary stays out; a pair that hardly anybody has counts in no correction.
table <- "a,b,c,fixa\n1,2,,5\n2,1,,5\n3,4,,5\n4,3,1,5\n5,6,2,5\n6,5,4,5\n"
results <- correlate(table, variaveis = c("a", "b", "c", "fixa"))
found <- table_named(results, "Todos os pares")
stopifnot(grepl("corrigidos para 1 comparação\\.", text_named(results)), nrow(found) == 3, sum(!is.na(found$p)) == 1, found$p[1] == found$`p corrigido`[1])

refuses <- function(pattern, table, ...) expect_refusal(pattern, "correlacao-multivariada", table, ...)
refuses("duas colunas numéricas que variem, e há 1", "a,b,c\n1,x,2\n5,y,2\n3,z,2\n")
refuses("precisa ter só números", "clinica.tsv", variaveis = c("sexo", "idade (anos)"))
refuses("Nenhum par de colunas", "a,b\n1,\n5,\n3,\n,1\n,2\n,4\n")
