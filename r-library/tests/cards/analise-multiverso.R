source("support/run.R")
written_as <- function(data) {
  paste0(paste(names(data), collapse = ";"), "\n", paste0(do.call(paste, c(data, sep = ";")), "\n", collapse = ""))
}
card <- function(data, ..., plan = NULL) run_card("analise-multiverso", c(written_as(data), plan), grupo = "g", ...)
specifications <- function(results) table_named(results, "Especificações")
text_named <- function(results, title) Filter(function(output) output$title == title, results$artifacts)[[1]]$content

# Each row against lm(). Nobody of the site C is of the second group, the site D has a single person, and z has values
# that have no logarithm.
set.seed(4)
people <- data.frame(
  g = rep(c("Controle", "Alzheimer"), 40), y = round(exp(rnorm(80)), 3), z = round(rnorm(80, 1), 3),
  idade = round(rnorm(80, 2000, 6)), sexo = rep(c("F", "F", "M"), length.out = 80), site = rep(c("A", "B"), each = 40)
)
people$site[people$g == "Controle" & seq_len(80) < 20] <- "C"
people$site[80] <- "D"
people$idade[c(5, 50)] <- NA
all <- card(
  people, desfechos = c("y", "z"), covariaveis = c("idade", "sexo"), transformacoes = "identidade_log_posto",
  extremos = "nenhuma_2dp_3dp_iqr", subamostra = "site", n_permutacoes = 0
)
rows <- specifications(all)
expected <- t(vapply(seq_len(nrow(rows)), function(i) {
  row <- rows[i, ]
  terms <- switch(row$ajuste, nenhum = NULL, todas = c("idade", "sexo"), row$ajuste)
  part <- people[row$subamostra == "todos" | people$site == row$subamostra, ]
  part <- part[complete.cases(part[terms]), ]
  x <- part[[row$desfecho]]
  box <- quantile(x, c(0.25, 0.75))
  part <- part[switch(row$extremos,
    nenhuma = TRUE, `2dp` = abs(x - mean(x)) <= 2 * sd(x), `3dp` = abs(x - mean(x)) <= 3 * sd(x),
    iqr = x >= box[1] - 1.5 * diff(box) & x <= box[2] + 1.5 * diff(box)
  ), ]
  x <- part[[row$desfecho]]
  part$out <- switch(row$transformacao,
    identidade = x, log = if (isTRUE(all(x > 0))) log(x) else x * NA, posto = rank(x)
  )
  part$g <- part$g == "Alzheimer"
  part <- part[vapply(part, function(column) length(unique(column)) > 1, NA) | names(part) == "g"]
  fit <- tryCatch(
    summary(lm(reformulate(c("g", intersect(terms, names(part))), "out"), part))$coefficients["gTRUE", ],
    error = function(e) rep(NA, 4), warning = function(w) rep(NA, 4)
  )
  c(fit, nrow(part))
}, numeric(5)))
found <- as.matrix(rows[c("Coeficiente", "t", "p", "Usados")])
stopifnot(
  nrow(rows) == 2 * 4 * 3 * 4 * 5, all.equal(unname(found), unname(expected[, c(1, 3:5)]), tolerance = 1e-10),
  # What failed says why, and counts as failed.
  startsWith(rows$Situação, "falhou: ") == is.na(rows$p), any(is.na(rows$p)),
  grepl("só há pessoas de “Controle”", rows$Situação[rows$subamostra == "C"]),
  grepl("só há pessoas de “Alzheimer”", rows$Situação[rows$subamostra == "D" & rows$ajuste == "nenhum"]),
  grepl("positivos", rows$Situação[rows$desfecho == "z" & rows$transformacao == "log" & rows$subamostra == "todos"])
)
expect_near(all$metrics$`p < 0,05 (%)`, 100 * mean(rows$p < 0.05, na.rm = TRUE))
used <- range(rows$Usados[!is.na(rows$p)])
stopifnot(endsWith(all$artifacts[[1]]$description, paste(used[1], "a", used[2], "de 80 participantes")))

# Without an effect p is uniform, although the specifications resemble each other and the groups differ in a covariate
# that matters.
p <- vapply(1:100, function(seed) {
  set.seed(seed)
  age <- rnorm(40)
  data <- data.frame(g = 1 + (age + rnorm(40) > 0), y = age + rnorm(40), z = rexp(40), idade = age)
  results <- card(data, desfechos = c("y", "z"), covariaveis = "idade", n_permutacoes = 99, seed = seed)
  results$metrics$`Valor de p da curva`
}, 0)
stopifnot(abs(mean(p) - 0.5) < 0.07, abs(mean(p <= 0.1) - 0.1) < 0.07)

# Nor do few patients who vary more pass for an effect.
p <- vapply(1:100, function(seed) {
  set.seed(seed)
  data <- data.frame(g = rep(c("Paciente", "Controle"), c(12, 60)), y = rnorm(72, 0, rep(c(2, 1), c(12, 60))))
  card(data, desfechos = "y", n_permutacoes = 99, seed = seed)$metrics$`Valor de p da curva`
}, 0)
stopifnot(mean(p <= 0.05) < 0.12)

# Which rows are confirmatory, and what the text says of them: by a typed declaration, or by a sealed plan, whose last
# amendment counts.
marked <- function(...) {
  results <- card(people, desfechos = c("y", "z"), covariaveis = c("idade", "sexo"), n_permutacoes = 0, ...)
  rows <- specifications(results)
  which <- rows$Especificação[rows$Confirmatória == "sim"]
  list(which = which, text = text_named(results, "Resultado"), results = results)
}
sealed <- function(declared, amended = NULL) {
  content <- function(declared) {
    list(titulo = "Plano", multiverso = list(scriptId = "analise-multiverso", eixos = list(), confirmatoria = declared))
  }
  seal <- function(letter) list(hash = strrep(letter, 64), seladoEm = "2026-01-02T03:04:05.678Z")
  path <- tempfile(fileext = ".json")
  writeLines(tv_to_json(list(
    formato = "trevalion-pre-registro", versao = 1, conteudo = content(declared), selo = seal("a"),
    emendas = if (is.null(amended)) list() else list(list(indice = 1, conteudo = content(amended), selo = seal("b")))
  )), path)
  path
}
one <- marked(confirmatoria = "desfecho=z, ajuste = idade,extremos=3DP")
stopifnot(one$which == 12, grepl("A especificação confirmatória dá ", one$text))
stopifnot(length(marked(confirmatoria = "ajuste=nenhum")$which) == 4)
for (case in list(
  c("a principal", "não tem a forma eixo=valor"), c("idade=sim", "“idade”, que não é um eixo"),
  c("ajuste=site", "“site”, que não está entre as escolhas executadas: nenhum, idade, sexo, todas")
)) {
  none <- marked(confirmatoria = case[1])
  stopifnot(length(none$which) == 0, grepl(case[2], none$text))
}
first <- list(desfecho = "y", ajuste = "nenhum", extremos = "nenhuma")
plan <- marked(plan = sealed(list(ajuste = "todas"), first), confirmatoria = "ajuste=todas")
stopifnot(plan$which == 1, grepl(strrep("b", 64), text_named(plan$results, "Plano selado")))
stopifnot(grepl("“limiar”, que não é um eixo", marked(plan = sealed(list(limiar = 0.5)))$text))

refuses <- function(pattern, data = people, ..., plan = NULL) {
  expect_refusal(pattern, "analise-multiverso", c(written_as(data), plan), desfechos = "y", ...)
}
refuses("precisa ter duas categorias e tem 4", grupo = "site")
refuses("tem um grupo só", transform(people, g = "Controle"), grupo = "g")
refuses("foi escolhida para dois papéis", grupo = "g", covariaveis = "y")
refuses("Nenhuma especificação.*o desfecho não varia", transform(people, y = 3), grupo = "g")
refuses(
  "as covariáveis já dizem o grupo", transform(people, sexo = g), grupo = "g", covariaveis = "sexo", ajustes = "todas"
)
refuses("não é um plano selado", grupo = "g", plan = "../../examples/cabeca-t2-para-t1.json")
