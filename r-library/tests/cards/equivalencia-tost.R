source("support/run.R")
tost <- function(...) {
  defaults <- list(
    variavel = "idade (anos)", margem_inferior = -2, margem_superior = 2, margem_origem = "protocolo"
  )
  do.call(run_card, c("equivalencia-tost", "clinica.tsv", utils::modifyList(defaults, list(...))))$metrics
}

# Values from statsmodels 0.13.
expect_near(tost(grupo = "sexo")[c("Valor de p", "Diferença")], c(0.0876596809, 0.515572859))
expect_near(tost(grupo = "sexo", variancias = "iguais")$`Valor de p`, 0.0875545593)
expect_near(tost(grupo = "sexo", hipotese = "nao_inferioridade")$`Valor de p`, 0.0112975409)
paired <- tost(
  variavel = "memoria (pontos)", variavel2 = "memoria_reteste (pontos)", desenho = "pareado",
  margem_inferior = -0.3,
  margem_superior = 0.3
)
expect_near(paired$`Valor de p`, 0.0217203486)
stopifnot(paired$`Equivalência demonstrada` == "sim")
one <- tost(desenho = "uma_amostra", referencia = 70, margem_inferior = -1, margem_superior = 1)
expect_near(one$`Valor de p`, 0.0372846763)
# Margins of half a standard deviation are those of 0.5 times the pooled one.
d <- utils::read.delim("../../examples/clinica.tsv", check.names = FALSE)
half <- summary(stats::lm(`idade (anos)` ~ sexo, d))$sigma / 2
expect_near(
  tost(grupo = "sexo", margem_escala = "d_cohen", margem_inferior = -0.5, margem_superior = 0.5)$`Valor de p`,
  tost(grupo = "sexo", margem_inferior = -half, margem_superior = half)$`Valor de p`
)

# The new treatment is worse by 6, however the groups are called; the result says so where it cannot know which is new.
for (labels in list(c("Placebo", "Intervenção"), c("Tratamento padrão", "Exercício"), c(0, 1), c("Sul", "Norte"))) {
  arms <- data.frame(braco = rep(labels, each = 20), escore = rep(c(50, 44), each = 20) + sin(1:40))
  found <- run_card(
    "equivalencia-tost", as_csv(arms), variavel = "escore", grupo = "braco", hipotese = "nao_inferioridade",
    margem_inferior = -2, margem_origem = "protocolo"
  )
  unknown <- labels[1] == "Sul"
  stopifnot(
    found$metrics$`Não inferioridade demonstrada` == if (unknown) "sim" else "não",
    grepl("^Os rótulos não dizem", text_named(found)) == unknown
  )
}

# The interval of 90 % lies beside 0 where a difference isn't shown yet.
for (t in c(1.8, 2.5)) {
  table <- as_csv(data.frame(x = drop(scale(sin(1:30))) + t / sqrt(30)))
  told <- text_named(run_card(
    "equivalencia-tost", table, variavel = "x", desenho = "uma_amostra", margem_inferior = -1, margem_superior = 1, margem_origem = "a"
  ))
  stopifnot(grepl("Há uma diferença, mas irrelevante", told) == (t > 2))
}

refuses <- function(pattern, ...) {
  defaults <- list(
    variavel = "idade (anos)", grupo = "sexo", margem_superior = 2, margem_origem = "protocolo"
  )
  do.call(
    expect_refusal, c(pattern, "equivalencia-tost", "clinica.tsv", utils::modifyList(defaults, list(...)))
  )
}
refuses("Declare a margem inferior")
refuses("inferior é negativa", margem_inferior = 1)
refuses("Preencha o parâmetro “De onde vem a margem”", margem_inferior = -2, margem_origem = " ")
stopifnot(length(tv_results()$artifacts) == 0)
refuses("compara dois grupos, e “diagnostico” tem 3", margem_inferior = -2, grupo = "diagnostico")
refuses("Escolha a coluna do grupo", margem_inferior = -2, grupo = "")
refuses("Escolha a segunda medida", margem_inferior = -2, desenho = "pareado")
