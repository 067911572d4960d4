source("support/run.R")
estimate <- function(table, ...) run_card("estimacao-bayesiana-proporcoes", table, ...)

# Values from scipy 1.10: the shortest interval by minimising its width, the comparison by integration.
found <- estimate("clinica.tsv", sucesso = "converteu", grupo = "diagnostico")
proportions <- table_named(found, "Proporções")
expect_near(proportions[1, 5:7], c(30 / 42, 0.5780653579, 0.8448405456))
expect_near(proportions[3, 5:7], c(3 / 42, 0.0081808776, 0.1485321996))
expect_near(table_named(found, "Comparações entre grupos")[3, 6], 0.9934270879, tolerance = 0.001)

# Nobody with the outcome is a result too. Labels that say which is which are recognised.
cases <- list(
  list("x\n0\n0\n0\n", c(0, 3, 0.2, 0, 1 - 0.05^(1 / 4))),
  list("x\nnão\nSim\nSim\n\n", c(2, 3, 0.6)),
  list("x\nControle\nCCL\nCCL\n", c(2, 3, 0.6))
)
for (case in cases) {
  row <- unlist(table_named(estimate(case[[1]], sucesso = "x"), "Proporções")[1, c(2, 3, 5, 6, 7)])
  stopifnot(abs(row[seq_along(case[[2]])] - case[[2]]) < 1e-9)
}

refuses <- function(pattern, table, ...) expect_refusal(pattern, "estimacao-bayesiana-proporcoes", table, ...)
refuses("duas categorias e tem 3: Alzheimer, CCL, Controle", "clinica.tsv", sucesso = "diagnostico")
refuses("duas categorias e tem 1: azul", "x\nazul\nazul\n", sucesso = "x")
refuses("não tem nenhum valor", "x,y\n,1\n,2\n", sucesso = "x")
refuses("são a mesma coluna", "clinica.tsv", sucesso = "sexo", grupo = "sexo")
