source("support/run.R")
reliability <- function(table, ...) run_card("confiabilidade-teste-reteste", table, ...)

# Four raters of six people, with a large difference between raters; values from the R package psych.
raters <- "a,b,c,d\n9,2,5,8\n6,1,3,2\n8,4,6,8\n7,1,2,6\n10,5,6,9\n6,2,4,7\n"
columns <- c("a", "b", "c", "d")
expect_near(reliability(raters, colunas = columns)$metrics$`ICC(2,1)`, 0.2897637795)
consistent <- reliability(raters, colunas = columns, modelo = "3_1", unidade = "pontos")$metrics
expect_near(consistent[c("ICC(3,1)", "SEM (pontos)")], c(0.7148407148, sqrt(1.0194444444)))

# The error has a standard deviation of 1. The F distribution gives 0.934 to 0.968 for this ICC.
found <- table_named(
  reliability(
    "clinica.tsv", colunas = c("memoria (pontos)", "memoria_reteste (pontos)"), col_id = "participant_id"
  ),
  "Erro da medida"
)
expect_near(found$Estimativa, c(0.9537067669, 0.99252882523, 2.7510989893))
expect_near(found[1, 4:5], c(0.934, 0.968), tolerance = 0.005)
stopifnot(found$`IC 95% de`[2] < 1, found$`IC 95% até`[2] > 1)

refuses <- function(pattern, table, ...) expect_refusal(pattern, "confiabilidade-teste-reteste", table, ...)
refuses("pelo menos duas colunas", "clinica.tsv", colunas = "memoria (pontos)")
refuses("pelo menos 3 participantes.*tem 1", "a,b\n1,2\n3,\n,4\n", colunas = c("a", "b"))
refuses("não variam entre os participantes", "a,b\n1,2\n1,2\n1,2\n", colunas = c("a", "b"))
