source("support/run.R")

# The published values lie on a line of their own: R² is 1, and nothing agrees.
table <- data.frame(caso = c("a", "b", "c", "d", "e"), medido = c(1, 1.5, 2, 2.4, NA))
units <- c(-25, 37.5, 100, 150)
table$publicado <- c((units - 10) / 0.5, 7)
declared <- list(
  col_suvr = "medido", col_id = "caso", ancora_0 = 1.2, ancora_100 = 2, fonte_equacao = "Autora (2020), doi:10.1/x",
  regiao_referencia = "Cerebelo", pipeline = "Cartões A e B", voi_alvo = "padrao"
)
convert <- function(...) do.call(run_card, c(list("centiloid-centaur", as_csv(table)), utils::modifyList(declared, list(...))))

results <- convert(col_referencia_publicada = "publicado", criterio_estudo = "Viés abaixo de 2")
found <- table_named(results, "Valores convertidos")
expect_near(found$Centiloid[1:4], units)
stopifnot(is.na(found$Centiloid[5]), found$caso == table$caso)
expect_near(
  table_named(results, "Comparação com os valores publicados"),
  c(4, mean(units - table$publicado[1:4]), 150 - 280, 0.5, 10, 1)
)
record <- table_named(results, "Registro da conversão")
stopifnot(c("Autora (2020), doi:10.1/x", "Cerebelo", "Cartões A e B", "Viés abaixo de 2") %in% record$Valor)

# The same line in its other form, for tau.
linear <- convert(forma = "linear", coef_a = 125, coef_b = -150, escala = "centaur", voi_alvo = "equivalente")
expect_near(table_named(linear, "Valores convertidos")$CenTauR[1:4], units)
stopifnot("CenTauR = 100 × (SUVR − 1,2) / (2 − 1,2)" %in% table_named(linear, "Registro da conversão")$Valor)

# A region of one's own never bears the scale's name.
for (scale in c("centiloid", "centaur")) {
  local <- convert(voi_alvo = "outra", escala = scale, col_referencia_publicada = "publicado")
  stopifnot(!grepl("centiloid|centaur", tv_to_json(local), ignore.case = TRUE), grepl("unidade local", text_named(local)))
}

refused <- function(pattern, ..., data = table) {
  do.call(expect_refusal, c(list(pattern, "centiloid-centaur", as_csv(data)), utils::modifyList(declared, list(...))))
}
refused("Preencha o parâmetro “Fonte da equação”", fonte_equacao = "")
refused("preencha “SUVR que vale 0”", ancora_0 = "")
refused("preencha “Inclinação a”", forma = "linear")
refused("são iguais", ancora_100 = 1.2)
refused("maior que 0", col_suvr = "publicado")
refused("precisa ter só números", col_suvr = "caso")
refused("nenhum valor", data = table[5, ])
