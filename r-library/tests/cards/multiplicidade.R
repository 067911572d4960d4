source("support/run.R")
adjust <- function(text, ...) {
  table_named(
    run_card("multiplicidade", character(0), fonte = "lista", lista_p = text, ...), "P-valores ajustados"
  )
}

# Values from statsmodels 0.13; Storey's by hand: 2 p values above 0.5, so (2 + 1) / (12 × 0.5) are taken as
# null.
found <- adjust("0.001 0.008 0.012 0.021 0.035 0.041 0.09 0.21 0.35 0.48 0.62 0.87")
expect_near(found[4, -1], c(0.021, 0.252, 0.189, 0.189, 0.164, 0.063, 0.195502272727, 0.0315))
expect_near(found[9, -1], c(0.35, 1, 1, 0.87, 0.87, 0.466666666667, 1, 0.233333333333))

# However people write a list of numbers.
ways <- c("0,03;0,5;1e-4", "0,03; 0,5; <0,0001", "p=.03 .5 p < .0001", "0.03,.5,1e-4", "0,03, 0,5, 1E-4", "3e-2,0,5,1e-4", " 0.03\t0.5; 0.0001;")
for (text in ways) {
  expect_near(adjust(text, ordenar = FALSE)$`p original`, c(0.03, 0.5, 1e-4))
}

# The table's order and names stay; rows without a p value are left out and counted.
table <- "regiao,p\nhipocampo,0.2\namigdala,0.01\ncortex,\nputamen,1.7\n"
results <- run_card("multiplicidade", table, coluna_p = "p", coluna_rotulo = "regiao", ordenar = FALSE)
stopifnot(
  table_named(results, "P-valores ajustados")$Teste == c("hipocampo", "amigdala"),
  grepl("Linhas descartadas.*: 2 de 4", results$artifacts[[length(results$artifacts)]]$content)
)

# What published tables hold.
published <- run_card("multiplicidade", "teste;p\na;<0,001\nb;0,04*\nc;p = 0,2\nd;\n", coluna_p = "p")
stopifnot(
  table_named(published, "P-valores ajustados")$`p original` == c(0.001, 0.04, 0.2),
  grepl("^P-valores dados só como limite, como “<0,001”, contaram como o próprio limite: 1\\.", text_named(published))
)

refuses <- function(pattern, files, ...) expect_refusal(pattern, "multiplicidade", files, ...)
refuses("A lista tem “ns”", character(0), fonte = "lista", lista_p = "ns; 0,2")
refuses("A lista tem “12”", character(0), fonte = "lista", lista_p = "0,2; 12")
refuses("Escolha a tabela com os p-valores", character(0))
refuses("nenhum valor entre 0 e 1", "clinica.tsv", coluna_p = "idade (anos)")
