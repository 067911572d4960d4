source("support/run.R")
card <- function(table = "tratamento.tsv", ...) run_card("glmm-e-sobrevida", table, ...)
everything <- c("tratamento", "idade (anos)", "gravidade (pontos)")
ratios <- function(results) {
  Filter(function(each) grepl("de cada preditor$", each$title), results$artifacts)[[1]]$data[[2]]
}

# Values from the R packages lme4 1.1 (ten quadrature points) and MASS 7.3.
mixed <- card(desfecho = "melhora", preditores = everything, grupo_aleatorio = "centro")
expect_near(ratios(mixed), c(2.01674058719, 1.00970137672, 0.764877622917), 1e-5)
counts <- card(
  analise = "glmm_contagem", desfecho = "quedas", exposicao = "seguimento (meses)", preditores = everything
)
expect_near(ratios(counts), c(0.625828950264, 1.0652276941, 1.19813247893), 1e-4)
expect_near(counts$metrics$`Dispersão de Pearson`, 1.98448559, 1e-6)

# Twelve centres tell of twelve values, whatever the rows: p is near that of an analysis of variance of the centres' means. In a Cox regression the
# error is that of leaving out each centre, here by the package survival.
set.seed(2)
centres <- data.frame(centro = paste0("c", rep(1:12, each = 40)), grupo = rep(rep(c("a", "b"), 6), each = 40))
level <- rep(stats::rnorm(12, 0, 0.4), each = 40)
centres$y <- stats::rpois(480, exp(1 + level))
centres$t <- stats::rexp(480, exp(level))
centres$e <- stats::rbinom(480, 1, 0.7)
clustered <- function(...) card(as_csv(centres), preditores = "grupo", grupo_aleatorio = "centro", ...)$metrics$`Valor de p`
# Whether centres differ is said with its p.
told <- function(y, ...) text_named(card(as_csv(cbind(centres, y2 = y)), analise = "glmm_contagem", desfecho = "y2", preditores = "grupo", grupo_aleatorio = "centro", ...))
stopifnot(grepl("Os conjuntos de “centro” diferem .*p < 0,001", told(centres$y)), grepl("Não se mostrou que os conjuntos", told(stats::rpois(480, 3))))
# Where rows vary more than the distribution allows, that would pass for a difference between centres.
uneven <- stats::rnbinom(480, size = 0.5, mu = 3)
stopifnot(!grepl("“centro” diferem (", told(uneven, familia_contagem = "poisson"), fixed = TRUE))
means <- log(tapply(centres$y, rep(1:12, each = 40), mean))
for (groups in 3:2) {
  groups <- rep(letters[1:groups], length.out = 12)
  centres$grupo <- rep(groups, each = 40)
  expect_near(clustered(analise = "glmm_contagem", desfecho = "y"), stats::oneway.test(means ~ groups, var.equal = TRUE)$p.value, 0.05)
}
hazard <- function(rows) stats::coef(survival::coxph(survival::Surv(t, e) ~ grupo, centres[rows, ]))
moved <- vapply(unique(centres$centro), function(one) hazard(centres$centro != one), 0) - hazard(TRUE)
expect_near(
  clustered(analise = "sobrevida", desfecho = "e", tempo = "t"), 2 * stats::pt(-abs(hazard(TRUE)) / sqrt(sum(moved^2) * 11 / 12), 11)
)

# A rough fit would give these counts, which know of no groups, an interval without width. Large centres beside small ones tell as fewer.
set.seed(12)
small <- data.frame(centro = rep(1:20, each = 3), grupo = rep(c("a", "b"), each = 30), y = stats::rpois(60, exp(0.7 + rep(stats::rnorm(20, 0, 0.7), each = 3))))
unlike <- small[rep(1:60, rep(c(1, 1, 1, 6), 15)), ]
freedom <- vapply(list(small, unlike), function(rows) {
  found <- card(as_csv(rows), analise = "glmm_contagem", desfecho = "y", preditores = "grupo", grupo_aleatorio = "centro")
  limits <- table_named(found, "Razão de taxas de cada preditor")
  stopifnot(limits[[4]] / limits[[3]] > 2)
  table_named(found, "Teste de cada preditor")$`Graus de liberdade do erro`
}, 0)
expect_near(freedom[1], 18)
stopifnot(freedom[2] > 5, freedom[2] < 17.9)

# Centres of three rows follow their own counts, which hides how much these vary.
set.seed(12)
varied <- data.frame(centro = rep(1:20, each = 3), y = stats::rnbinom(60, size = 1.5, mu = exp(1.2 + rep(stats::rnorm(20, 0, 0.5), each = 3))), x = round(stats::rnorm(60), 2))
found <- card(as_csv(varied), analise = "glmm_contagem", desfecho = "y", preditores = "x", grupo_aleatorio = "centro")
stopifnot(any(grepl("o modelo é o binomial negativo", text_named(found))))

# A cubic millimetre more changes the odds by millionths, which the sentence still tells from nothing; a whole mm²/s has no finite ratio.
d <- data.frame(volume = 1.4e6 + 1e3 * 1:80, difusividade = 8e-4 + 1e-6 * 1:80, y = c(rep(0, 30), rep(0:1, 10), rep(1, 30)))
for (case in list(c("volume", "volume, por unidade: multiplica as chances por 1,000[0-9]+ \\(IC"), c("difusividade", "difusividade \\(por 0,00001\\): multiplica as chances por [0-9,]+ \\(IC"))) {
  stopifnot(grepl(case[2], text_named(card(as_csv(d), desfecho = "y", preditores = case[1]))))
}

# Two numbers are two groups, however far they lie apart. The first ratio shown is one that there is.
d <- data.frame(y = c(rep(0, 4), rep(0:1, 58)), cor = rep(c("Amarela", "Branca", "Parda"), c(4, 66, 50)), um = c(0, 0, 1), tres = c(1, 1, 3))
steps <- lapply(c("um", "tres"), function(name) card(as_csv(d), desfecho = "y", preditores = name))
expect_near(ratios(steps[[1]]), ratios(steps[[2]]))
stopifnot(grepl("tres: 3 contra 1: multiplica", text_named(steps[[2]])), is.numeric(card(as_csv(d), desfecho = "y", preditores = "cor")$metrics[[1]]))

# The event is the second level, or the chosen one: the odds turn round.
plain <- function(...) ratios(card(desfecho = "melhora", preditores = everything, ...))
expect_near(plain(), c(1.96743457104, 1.01116427184, 0.762862759714))
expect_near(plain(nivel_positivo = "não"), 1 / plain())

# The dead are the event, whatever the order of the labels; of mere numbers the card says which it took.
died <- "t,e,f,x\n1,morto,2,a\n2,morto,2,a\n3,vivo,1,b\n4,morto,2,a\n5,morto,2,b\n6,vivo,1,b\n7,vivo,1,a\n8,vivo,1,b\n"
for (column in c("e", "f")) {
  survival <- card(died, analise = "sobrevida", tempo = "t", desfecho = column)
  stopifnot(
    survival$metrics$Eventos == 4, grepl(paste0("O evento é “", column, " = (morto|2)”"), text_named(survival)),
    grepl("^Em “f”, “2” contou como o evento", text_named(survival)) == (column == "f")
  )
}

# Published tables, as the package survival analyses them. With the event chosen, all other values are censored.
chosen <- card(
  as_csv(survival::transplant), analise = "sobrevida", tempo = "futime", desfecho = "event", nivel_positivo = "Death"
)
curve <- table_named(chosen, "Curvas de Kaplan-Meier")
expect_near(curve$Sobrevida[findInterval(365, curve$futime)], 0.868943667)
stopifnot(grepl("contam como censurados: “ltx” (636), “censored” (76), “withdraw” (37)", text_named(chosen), fixed = TRUE))
coded <- card(as_csv(survival::lung), analise = "sobrevida", tempo = "time", desfecho = "status", preditores = "sex")
expect_near(table_named(coded, "Teste de log-rank")$`Qui-quadrado`, 10.3267427)
stopifnot(unique(table_named(coded, "Curvas de Kaplan-Meier")$Curva) == c("sex = 1", "sex = 2"))

# Matched sets, named or not.
for (sets in list(NULL, "stratum")) {
  matched <- card(as_csv(datasets::infert), desfecho = "case", preditores = c("spontaneous", "induced"), grupo_aleatorio = sets)
  stopifnot(grepl("^Os conjuntos de “stratum” são pareados", text_named(matched)))
}

# In a column of the censored neither "sim" nor 1 is an event.
censored <- survival::leukemia
for (labels in list(c("sim", "não"), c(1, 0))) {
  censored$censurado <- labels[censored$status + 1]
  found <- card(as_csv(censored), analise = "sobrevida", tempo = "time", desfecho = "censurado", preditores = "x")
  stopifnot(found$metrics$Eventos == 18, grepl("^Em “censurado”, “(não|0)” contou", text_named(found)))
}

# Nor does a lost one count as dead; and where only the events are marked, the others are censored.
censored$status <- ifelse(censored$status == 1, "óbito", rep_len(c("vivo", "perda"), 23))
censored$marca <- ifelse(censored$status == "óbito", "X", NA)
for (column in c("status", "marca")) {
  found <- card(as_csv(censored), analise = "sobrevida", tempo = "time", desfecho = column, preditores = "x")
  stopifnot(found$metrics$Eventos == 18, found$metrics[["Observações"]] == 23, grepl("“marca” só tem “X”, e 5 linhas sem valor", text_named(found)) == (column == "marca"))
}

# Visits count as people until their column is chosen.
seen <- data.frame(id = rep(sprintf("%03d", 1:30), 3), y = (1:90 * 7) %% 4 %/% 2, x = (1:90 * 37) %% 11, always = rep(0:1, 45))
seen$id[1:30] <- 1:30
first <- function(...) text_named(card(as_csv(seen), desfecho = "y", preditores = "x", ...))
stopifnot(grepl("^90 linhas são de 30 pessoas \\(coluna “id”\\), e cada linha conta.*Escolha “id”", first()), !grepl("30 pessoas", first(grupo_aleatorio = "id")))
# An outcome that never changes within a person makes people differ without end.
expect_refusal("“always” não muda dentro de nenhum", "glmm-e-sobrevida", as_csv(seen), desfecho = "always", preditores = "x", grupo_aleatorio = "id")
stopifnot(tv_interval(c(low = 1.42, high = 201), ratios = TRUE) == "IC 95% de 1,42 a 201")

# Two predictors that together tell all outcomes apart have no ratio, neither of them.
apart <- card("y,a,b\n0,1,3\n0,2,1\n0,3,2\n0,4,5\n1,6,1\n1,7,4\n1,8,2\n1,9,3\n", desfecho = "y", preditores = c("b", "a"))
stopifnot(is.na(ratios(apart)))

# Everybody in one category had the event: no ratio, a warning, and a p value all the same.
separated <- card(
  "y,g,x\n1,a,1\n1,a,2\n1,a,3\n1,a,4\n0,b,1\n1,b,2\n0,b,3\n0,b,2.5\n1,b,4\n0,b,1.5\n", desfecho = "y",
  preditores = c("g", "x")
)
stopifnot(separated$metrics$`Razão de chances` == "sem estimativa", any(grepl("separam por completo.*", tv_warnings())))
expect_near(separated$metrics$`Valor de p`, 0.0124113842)

# Treated people are worse off from the start; the treatment itself does nothing.
set.seed(5)
n <- 4000
severity <- round(stats::rnorm(n), 3)
treated <- stats::runif(n) < stats::plogis(severity)
died <- stats::runif(n) < stats::plogis(severity - 1)
table <- paste(c("grave,tratado,obito", paste(severity, treated + 0, died + 0, sep = ",")), collapse = "\n")
effect <- function(...) {
  card(table, analise = "escore_propensao", tratamento = "tratado", preditores = "grave", desfecho = "obito", ...)
}
for (result in list(effect(), effect(estimando = "att"), effect(pareamento = "vizinho", calibre = 0.02))) {
  ends <- unlist(table_named(result, "Efeito do tratamento")[3:4])
  stopifnot(ends[1] < 1, ends[2] > 1, ends[2] / ends[1] < 1.6, result$metrics[[3]] < 0.1)
  stopifnot(grepl("Tratados são os de “tratado = 1”", text_named(result)))
}

# Marks for the dead alone say the same as 1 and 0.
marked <- as_csv(data.frame(grave = severity, tratado = treated + 0, obito = ifelse(died, "X", "")))
found <- card(marked, analise = "escore_propensao", tratamento = "tratado", preditores = "grave", desfecho = "obito")
expect_near(found$metrics[[1]], effect()$metrics[[1]])

# The same pairs as by a plain search, none beyond the caliper.
score <- stats::plogis(severity[1:200])
group <- treated[1:200]
pair <- tv_match_pairs(score, group, 0.2)
free <- !group
for (person in order(-score)) {
  if (!group[person]) next
  distance <- ifelse(free, abs(severity[1:200] - severity[person]), Inf)
  partner <- which(distance == min(distance))[1]
  if (distance[partner] > 0.2 * stats::sd(severity[1:200])) {
    stopifnot(is.na(pair[person]))
  } else {
    stopifnot(which(pair == pair[person]) == sort(c(person, partner)))
    free[partner] <- FALSE
  }
}

refuses <- function(pattern, table = "tratamento.tsv", ...) expect_refusal(pattern, "glmm-e-sobrevida", table, ...)
refuses("precisa do parâmetro “Desfecho”", preditores = "centro")
refuses("precisa do parâmetro “Tempo de seguimento”", analise = "sobrevida", desfecho = "converteu")
refuses("precisa ter dois níveis.*e tem 12", desfecho = "centro", preditores = "tratamento")
refuses(
  "não tem o valor “talvez”. Escolha entre: não, sim", desfecho = "melhora", nivel_positivo = "talvez",
  preditores = "centro"
)
refuses("só inteiros a partir de 0", analise = "glmm_contagem", desfecho = "gravidade (pontos)", preditores = "centro")
refuses("“melhora” já tem outro papel", desfecho = "melhora", preditores = "melhora")
refuses("240 valores diferentes", desfecho = "melhora", preditores = "participant_id")
refuses(
  "valor diferente em cada linha", desfecho = "melhora", preditores = "tratamento", grupo_aleatorio = "participant_id"
)
refuses(
  "repete o que os outros", "y,a,b\n1,1,2\n0,2,4\n1,3,6\n0,4,8\n1,5,10\n", desfecho = "y", preditores = c("a", "b")
)
refuses("3 coeficientes, e só há 3 linhas", "y,a,b\n1,1,2\n0,2,3\n1,3,6\n", desfecho = "y", preditores = c("a", "b"))
refuses("um valor só nas linhas completas", "y,a\n1,1\n0,1\n1,1\n0,1\n", desfecho = "y", preditores = "a")
refuses("Nenhuma linha tem valor", "y,a\n1,\n0,\n,1\n,2\n", desfecho = "y", preditores = "a")
refuses("Ninguém teve o evento", "t,e\n1,0\n2,0\n3,NA\n", analise = "sobrevida", tempo = "t", desfecho = "e")
refuses(
  "dizem por si quem foi tratado", "t,x\n1,5\n1,6\n1,7\n0,1\n0,2\n0,3\n", analise = "escore_propensao",
  tratamento = "t",
  preditores = "x"
)
