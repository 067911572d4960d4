source("support/run.R")

read <- function(results, title) {
  tv_read_table(file_named(results, title))
}
long <- list(acao = "conferir", col_unidade = "unidade", col_avaliador = "avaliador", col_item = "item", col_valor = "valor")
checked <- function(file, ...) do.call(run_card, c(list("escore-visual", file), utils::modifyList(long, list(...))))

# A form that the card issues comes back filled, with one fault of each kind.
issued <- run_card(
  "escore-visual", "id,ses\na,1\na,2\nb,1\n,1\n", col_unidade = "id", col_sessao = "ses", avaliadores = "R1; R2",
  escala = "mta"
)
form <- table_named(issued, "Formulário em branco")
stopifnot(nrow(form) == 3 * 2 * 2, form$valor == "", !grepl("[0-9]-[0-9]", form$valores_admitidos))
form$valor <- rep(c("1", "2.0"), 6)
faults <- c(`2` = "01/fev", `3` = "5", `4` = "", `5` = "1-2", `9` = "2.5")
form$valor[as.integer(names(faults))] <- faults
form$item[7] <- "fazekas"
form <- rbind(form, form[10, ])
results <- checked(as_csv(form), escala = "mta", col_sessao = "sessao")
refused <- table_named(results, "Valores recusados")
stopifnot(
  refused$Linha == c(2, 3, 5, 7, 9, 10, 13), refused$Coluna == "valor",
  grepl("data", refused$Motivo) == c(TRUE, FALSE, TRUE, FALSE, FALSE, FALSE, FALSE),
  grepl("duas linhas", refused$Motivo) == rep(c(FALSE, TRUE), c(5, 2)),
  table_named(results, "Lacunas")$Linha == 4
)
# Only a reading with both sides has a mean.
scores <- read(results, "Avaliações: MTA, média dos lados")
stopifnot(nrow(scores) == 1, scores$valor == 1.5)

# The same values in one row for each reading, and items of one's own. A spreadsheet leaves an empty row at the end.
wide <- checked(
  "unidade,avaliador,Mov,les\na,R1,0,12\na,R2,B,\nb,r1,b,1.5\n,,,\n", formato = "largo", escala = "personalizada",
  itens_personalizados = "mov:Movimento:0,B; les:Lesões:contagem"
)
stopifnot(
  wide$metrics$`Valores aceitos` == 4, wide$metrics$Lacunas == 1, table_named(wide, "Valores recusados")$Coluna == "les",
  read(wide, "Avaliações: Movimento")$avaliador == c("R1", "R2", "R1")
)
# A code for missing data is a gap, and "001" is "1".
coded <- checked("unidade,avaliador,les\n1,R1,3\n1,R2,999\n001,R1,2\n2,R1,4\n", formato = "largo", escala = "personalizada", itens_personalizados = "les:Lesões:contagem")
stopifnot(coded$metrics$Lacunas == 1, coded$metrics$`Valores recusados` == 2)

# One such mistake in a long form is no gap either.
stopifnot(table_named(checked("escores.csv"), "Valores recusados")$Encontrado == c("01/fev", "4"))
# What comes out goes on into the agreement card.
totals <- Filter(function(each) grepl("total", each$title), checked("escores.csv")$artifacts)[[1]]$path
agreement <- run_card(
  "concordancia-e-erro-de-medida", totals, col_unidade = "unidade", col_avaliador = "avaliador", col_valor = "valor"
)
stopifnot(length(agreement$metrics) > 0)

do.call(expect_refusal, c(
  list("Nenhum item do formulário é desta escala", "escore-visual", "escores.csv", escala = "mta"), long
))
expect_refusal("códigos dos avaliadores", "escore-visual", "escores.csv", col_unidade = "unidade")
expect_refusal(
  "Não entendi o item", "escore-visual", "escores.csv", col_unidade = "unidade", escala = "personalizada",
  itens_personalizados = "mov"
)
