source("support/run.R")
card <- function(table, ...) run_card("normativo-centis", table, reamostras = 200, ...)
example <- function(...) {
  card("referencia.tsv", col_medida = "hipocampo (mL)", col_idade = "idade (anos)", col_referencia = "grupo", ...)
}
people <- function(results) {
  table <- table_named(results, "Centis por participante")
  table[order(table$Participante), ]
}
written_as <- function(data) {
  paste0(paste(names(data), collapse = ";"), "\n", paste0(do.call(paste, c(data, sep = ";")), "\n", collapse = ""))
}

# Lines for mean and dispersion; the value comes from gls() of the R package nlme.
lines <- example(
  valor_referencia = " controle ", col_sexo = "sexo", col_sitio = "scanner", col_id = "participant_id",
  flexibilidade_idade = 1
)
expect_near(people(lines)[157, "w (desvio ajustado)"], -4.28411725388)

# Whoever comes back is one control, also where nobody chose the column.
back <- tv_read_table("../../examples/referencia.tsv")
names(back) <- c("ficha", "grupo", "sexo", "idade", "sitio", "x")
back <- rbind(back, transform(back, idade = idade + 1, x = x - 0.01))
found <- card(written_as(back), col_medida = "x", col_idade = "idade", modo_dos_controles = "dentro_da_amostra")
stopifnot(grepl(paste(nrow(back), "linhas são de", nrow(back) / 2, "pessoas (coluna “ficha”)"), text_named(found), fixed = TRUE))

stopifnot(!grepl("[0-9] controles", text_named(found, "Para a seção de métodos")), grepl("pessoas deste projeto, contadas todas", text_named(found)))

# A control is compared with curves that never saw them, exponent included: the same as if they were no control.
data <- tv_read_table("../../examples/referencia.tsv")
names(data) <- c("id", "grupo", "sexo", "idade", "sitio", "x")
as_patient <- data
as_patient$grupo[2] <- "Paciente"
place_of_second <- function(data) {
  found <- people(card(
    written_as(data), col_medida = "x", col_idade = "idade", col_referencia = "grupo", valor_referencia = "Controle",
    col_id = "id", flexibilidade_idade = 1, transformacao = "box_cox"
  ))
  unlist(found[2, c("Centil", "z (desvio bruto)")])
}
expect_near(place_of_second(data), place_of_second(as_patient), 1e-5)

# 5,000 people from known curves: what is said to be a centile is one, also with the measure squared.
set.seed(5)
age <- runif(5000, 20, 85)
sex <- sample(c("F", "M"), 5000, TRUE)
mean_at <- function(age, sex) 3 + 0.6 * sin(age / 30) + 0.2 * (sex == "M")
sd_at <- function(age) 0.2 + 0.0001 * (age - 40)^2
many <- data.frame(idade = age, sexo = sex, x = (mean_at(age, sex) + sd_at(age) * rnorm(5000))^2)
curves <- table_named(
  card(written_as(many), col_medida = "x", col_idade = "idade", col_sexo = "sexo", transformacao = "box_cox"),
  "Valores de referência por idade"
)
real <- 100 * pnorm((sqrt(as.matrix(curves[3:7])) - mean_at(curves[[2]], curves$Sexo)) / sd_at(curves[[2]]))
stopifnot(abs(colMeans(real) - c(5, 25, 50, 75, 95)) < 1.5, mean(abs(t(real) - c(5, 25, 50, 75, 95))) < 1.5)

# Six visits of a person tell no more than one: the intervals stay as wide.
few <- data[data$grupo == "Controle", ][1:60, ]
width <- function(data) {
  found <- table_named(card(
    written_as(data), col_medida = "x", col_idade = "idade", col_id = "id", flexibilidade_idade = 1,
    dispersao = "constante", centil_referencia = "dentro_da_amostra"
  ), "Centis por participante")
  mean(found$`IC 95% até` - found$`IC 95% de`)
}
expect_near(width(few[rep(1:60, 6), ]), width(few), 0.05)

# Who has nobody to be compared with gets no centile, and is told why.
odd <- transform(
  data[1:3, ], id = paste0("z", 1:3), grupo = "Paciente", idade = c(90, 50, 50), sitio = c("A", "D", "A")
)
odd <- people(card(
  written_as(rbind(data, odd)), col_medida = "x", col_idade = "idade", col_referencia = "grupo",
  valor_referencia = "Controle", col_sitio = "sitio", col_id = "id", janela_densidade = 0.5
))[281:283, ]
stopifnot(
  is.na(odd$Centil) == c(TRUE, TRUE, FALSE), is.na(odd$`IC 95% de`) == is.na(odd$Centil),
  startsWith(odd$Observação, c("idade fora da referência", "sítio sem controles", "só "))
)

# Volumes of lesions have a long tail: the first words say that the centiles mislead, and what to do. One mistyped control is named.
set.seed(6)
lesions <- data.frame(idade = round(runif(100, 50, 85)), x = exp(rnorm(100)))
first_words <- function(data, ...) text_named(card(written_as(data), col_medida = "x", col_idade = "idade", ...))
stopifnot(
  grepl("^As curvas não descrevem bem.*centil 5 estão 0%.*negativo.*“Logaritmo”", first_words(lesions)),
  grepl("^Referência local", first_words(lesions, transformacao = "log")),
  grepl("^A linha 7 da tabela.*x = 500", first_words(transform(lesions, x = replace(50 + 3 * log(x), 7, 500))))
)

# An estimated brain age that leans to the mean: what remains has nothing to do with age.
brain <- data.frame(idade = age, x = 20 + 0.6 * age + rnorm(5000, 0, 4))[1:300, ]
gap <- people(card(written_as(brain), col_medida = "x", col_idade = "idade", corrigir_vies_idade_cerebral = TRUE))
stopifnot(abs(cor(gap$`Idade (anos)`, gap[[3]])) < 1e-6, abs(sd(gap[[3]]) - 4) < 0.5)

refuses <- function(pattern, ..., table = "referencia.tsv") {
  expect_refusal(pattern, "normativo-centis", table, col_medida = "hipocampo (mL)", col_idade = "idade (anos)", ...)
}
typed <- card("referencia.tsv", col_medida = "hipocampo (mL)", col_idade = "idade (anos)", centis = "2,5; 50; 97,5")
stopifnot(table_named(typed, "Conferência dos centis")$Centil == c(2.5, 50, 97.5))

refuses("Rótulos da referência.*Controle, Paciente", col_referencia = "grupo")
refuses("Ninguém em “grupo” tem o rótulo “HC”", col_referencia = "grupo", valor_referencia = "HC")
refuses("ainda não tem o motor gamlss", motor = "gamlss")
refuses("números entre 0 e 100", centis = "5, 50, 100")
refuses("Escolha a coluna do sexo", dispersao = "idade_e_sexo")
refuses("a partir de 200", reamostras = 0)
small <- function(data) {
  names(data)[match(c("idade", "x"), names(data))] <- c("idade (anos)", "hipocampo (mL)")
  written_as(data)
}
refuses("só 8 controles", table = small(few[1:8, ]))
refuses("não varia entre os controles", table = small(transform(few, x = 3)))
refuses("segue exatamente a idade", table = small(transform(few, x = 2 * idade)))
refuses("pede valores positivos", table = small(transform(few, x = x - 4)), transformacao = "log")
refuses("andam juntos", table = small(transform(few, sitio = sexo)), col_sexo = "sexo", col_sitio = "sitio")
refuses("modelo de 2[0-9] parâmetros", table = small(transform(few, sitio = rep(1:20, 3))), col_sitio = "sitio")
