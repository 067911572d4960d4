source("support/run.R")

# What one's own analyses start from runs as it is.
expect_near(run_card("../template", "clinica.tsv")$metrics$Média, 70.025)
expect_near(run_card("../template", "clinica.tsv", coluna = "hipocampo (mL)")$metrics$Média, 3.175916667)
expect_refusal("nenhuma coluna numérica", "../template", "x\na\nb\n")
