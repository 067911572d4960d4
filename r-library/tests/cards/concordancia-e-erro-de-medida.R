source("support/run.R")
agreement <- function(table, ...) {
  run_card("concordancia-e-erro-de-medida", table, col_unidade = "quem", col_avaliador = "por", col_valor = "x", ...)
}
# A matrix with a row for each unit and a column for each rater, as the long table that the card takes.
long <- function(x, session = 1) {
  table <- data.frame(quem = paste0("p", row(x)), por = letters[col(x)], x = as.vector(x))
  table <- do.call(rbind, lapply(session, function(s) cbind(table, sessao = s)))
  paste0(paste(names(table), collapse = ";"), "\n", paste0(do.call(paste, c(table, sep = ";")), "\n", collapse = ""))
}
example <- function(...) {
  run_card(
    "concordancia-e-erro-de-medida", "avaliadores.tsv", col_unidade = "participant_id", col_avaliador = "avaliador",
    col_sessao = "sessao", ...
  )
}

# Four raters of six people; values from the R package psych.
raters <- matrix(c(9, 6, 8, 7, 10, 6, 2, 1, 4, 1, 5, 2, 5, 3, 6, 2, 6, 4, 8, 2, 8, 6, 9, 7), 6)
expect_near(agreement(long(raters))$metrics$`ICC(2,1)`, 0.289763779528)
expect_near(agreement(long(raters), efeito = "consistencia")$metrics$`ICC(3,1)`, 0.714840714841)
expect_near(agreement(long(raters), desenho = "proprios")$metrics$`ICC(1,1)`, 0.165741768405)
nameless <- run_card(
  "concordancia-e-erro-de-medida", long(raters), col_unidade = "quem", col_valor = "x", desenho = "proprios"
)
expect_near(nameless$metrics$`ICC(1,1)`, 0.165741768405)

# Raters who differ by as much as they err: the interval allows for others, as the R package psych has it.
set.seed(8)
differing <- round(stats::rnorm(40, 0, 2) + rep(c(0, 1, 2), each = 40) + stats::rnorm(120), 2)
absolute <- agreement(long(matrix(differing, 40)))
expect_near(table_named(absolute, "Concordância")[1, 5:6], c(0.327055552979, 0.839844948757))
stopifnot(grepl("valem para estes avaliadores", text_named(absolute)))

# Who always sees more agrees least, however steadily.
steady <- matrix(rep(1:30, 3), 30) + cbind(stats::rnorm(30), stats::rnorm(30), 9 + stats::rnorm(30, 0, 0.1))
stopifnot(grepl("O par que menos concorda: c − ", text_named(agreement(long(steady))), fixed = TRUE))

# The limits hold what varies between people and within them; values from nlme. Two equal sessions
# tell no more than one.
differences <- function(results) table_named(results, "Diferenças entre avaliadores")
expect_near(differences(example(col_valor = "lesao (mL)"))[5:6], c(-1.00661488279, 2.30661488279))
once <- differences(agreement(long(raters)))
stopifnot(all.equal(differences(agreement(long(raters, 1:2), col_sessao = "sessao"))[1:4], once[1:4]))

# Values from the R package vcd. Nobody used the last category, which makes the others lie nearer.
order <- "ausente, leve, moderada, grave, gravissima"
kappa <- example(col_valor = "gravidade", escala = "ordinal", ordem_categorias = order)$metrics
expect_near(kappa[c("Kappa ponderado", "Kappa simples")], c(0.869524697111, 0.640872167593))
# Only one of the two used the 3.
uneven <- matrix(c(1, 1, 2, 2, 2, 1, 2, 1, 1, 2, 3, 3, 2, 1, 2, 2), 8)
expect_near(agreement(long(uneven), escala = "ordinal")$metrics[1:2], c(0.500000000000, 0.200000000000))

# Fourteen raters of their own for each of ten units, as Fleiss's kappa is often explained: 0.210.
counts <- rbind(
  c(0, 0, 0, 0, 14), c(0, 2, 6, 4, 2), c(0, 0, 3, 5, 6), c(0, 3, 9, 2, 0), c(2, 2, 8, 1, 1), c(7, 7, 0, 0, 0),
  c(3, 2, 6, 3, 0), c(2, 5, 3, 2, 2), c(6, 5, 2, 1, 0), c(0, 2, 2, 3, 7)
)
own <- t(apply(counts, 1, function(row) rep(1:5, row)))
expect_near(agreement(long(own), escala = "nominal", desenho = "proprios")$metrics$`Kappa simples`, 0.210, 0.002)

# A unit that not all have rated falls out, and the table says so.
gap <- agreement(sub("p2;c;3;1\n", "", long(raters), fixed = TRUE))
stopifnot(
  table_named(gap, "Concordância")$`Ficaram de fora` == 1, grepl("não terem sido avaliadas.*p2", tv_warnings()[1])
)

# Raters may write a unit each in their way.
spelled <- gsub("p([0-9]+);a;", "P-0\\1;a;", long(raters))
stopifnot(identical(agreement(spelled)$metrics, agreement(long(raters))$metrics))

# The methods section counts the sessions that were used, and knows raters who aren't a unit's own.
sessions <- sub("p2;c;3;2\n", "", long(raters, 1:2), fixed = TRUE)
methods <- function(...) text_named(agreement(...), "Para a seção de métodos")
stopifnot(
  grepl("em 6 unidades (11 de 12 sessões)", methods(sessions, col_sessao = "sessao"), fixed = TRUE),
  grepl("avaliadas ao todo por 4 avaliadores", methods(long(raters), desenho = "proprios")),
  grepl("^Os mesmos 4 avaliadores", text_named(agreement(long(raters), desenho = "proprios")))
)

refuses <- function(pattern, table, ...) {
  expect_refusal(
    pattern, "concordancia-e-erro-de-medida", table, col_unidade = "quem", col_valor = "x", ...
  )
}
refuses("Escolha a coluna do avaliador", long(raters))
refuses("“p1” tem mais de uma linha de “a”.*coluna da sessão", long(raters, 1:2), col_avaliador = "por")
refuses("pelo menos dois avaliadores", long(raters[, 1, drop = FALSE]), col_avaliador = "por")
refuses("pelo menos 3 unidades.*tem 2", long(raters[1:2, ]), col_avaliador = "por")
refuses("sempre o mesmo valor", long(raters * 0), col_avaliador = "por")
refuses("Todas as avaliações são “0”", long(raters * 0), col_avaliador = "por", escala = "nominal")
refuses("não tem “10”", long(raters), col_avaliador = "por", escala = "ordinal", ordem_categorias = "1,2,3,4,5,6,7,8,9")
