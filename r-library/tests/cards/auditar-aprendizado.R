source("support/run.R")
source("support/python.R")

audit <- function(data, ...) run_card("auditar-aprendizado", as_csv(data), desfecho = "grupo", ...)
states <- function(results) {
  table <- table_named(results, "Auditoria")
  stats::setNames(table[["Situação"]], c("order", "marks", "chance", "site", "outside"))
}

# 120 people of three sites; four of twelve measures tell the groups, which are shared out unevenly among the sites.
set.seed(3)
people <- data.frame(participant_id = sprintf("sub-%03d", sample(120)), sitio = rep(c("Norte", "Sul", "Leste"), 40))
case <- stats::rbinom(120, 1, c(Norte = 0.4, Sul = 0.5, Leste = 0.6)[people$sitio]) == 1
people$grupo <- ifelse(case, "caso", "controle")
measures <- matrix(stats::rnorm(120 * 12, 50, 8), 120)
measures[, 1:4] <- measures[, 1:4] + 6 * case
with_measures <- function(measures) data.frame(people, round(measures, 3))
honest <- "particionar, normalizar@dobra_de_treino, treinar, avaliar"

# Neither leak nor scanner: no alarm. Scikit-learn trains, calibrates and leaves sites out alike.
clean <- with_measures(measures)
results <- audit(clean, sitio = "sitio", ordem = honest, recalibracao = "ambas")
# That sites aren't told apart is never shown.
stopifnot(
  states(results) == c("passou", "passou", "passou", "em aberto", "em aberto"), results$metrics[["Exames que acusaram problema"]] == 0,
  grepl("Não se mostrou.*só se destacaria uma AUC de 0,[56]", table_named(results, "Auditoria")[4, 3])
)
folder <- tempfile("auditoria-")
dir.create(folder)
keep <- function(data, name) {
  utils::write.csv(
    format(data, digits = 16, trim = TRUE), file.path(folder, paste0(name, ".csv")), row.names = FALSE, fileEncoding = "UTF-8"
  )
}
keep(clean[-(1:3)], "features")
keep(clean["sitio"], "site")
keep(table_named(results, "Previsão por participante"), "people")
keep(table_named(results, "Calibração por faixa"), "groups")
keep(table_named(results, "Recalibração"), "again")
keep(table_named(results, "Um sítio de fora"), "sites")
differences <- ask_python("cards/auditar-aprendizado.py", folder)
if (!identical(differences, "compared")) stop("differs: ", paste(differences, collapse = "\n"))

# The same run again, to the last digit.
same <- audit(clean, sitio = "sitio", ordem = honest, recalibracao = "ambas")
stopifnot(identical(same$metrics, results$metrics))

# A scanner that shifts half of the measures is named, and nothing else.
scanner <- measures
scanner[, 5:10] <- scanner[, 5:10] + 8 * (people$sitio == "Sul")
stopifnot(states(audit(with_measures(scanner), sitio = "sitio", ordem = honest)) == c("passou", "passou", "passou", "acusou", "em aberto"))

# Groups that go with a measure in one direction here and the other there: the model is worth nothing elsewhere.
opposite <- matrix(stats::rnorm(120 * 3, 50, 8), 120)
opposite[, 1] <- opposite[, 1] + 30 * case * (people$sitio == "Sul")
opposite[, 2] <- opposite[, 2] + 30 * case * (people$sitio == "Norte")
opposite[, 3] <- opposite[, 3] + 30 * case * (people$sitio == "Leste")
stopifnot(states(audit(with_measures(opposite), sitio = "sitio"))[["outside"]] == "acusou")
# Measures that only know the site, where it has more or fewer cases.
uneven <- data.frame(people, scale(matrix(stats::rnorm(120 * 5), 120) + 3 * (people$sitio == "Sul")))
uneven$grupo <- ifelse(stats::runif(120) < ifelse(people$sitio == "Sul", 0.9, 0.2), "caso", "controle")
found <- table_named(audit(uneven, sitio = "sitio"), "Auditoria")[5, ]
stopifnot(found[["Situação"]] == "acusou", grepl("reconhecer o sítio, e não o grupo", found[["O que se viu"]]))

# A model that knows nothing can't lose it at another site, however large the study.
noise <- table_named(audit(data.frame(people, matrix(stats::rnorm(120 * 5), 120)), sitio = "sitio", n_embaralhamentos = 0), "Auditoria")
stopifnot(grepl("não há acerto que ele pudesse perder", noise[5, 3]))

# Leaks in the declared order, and the marks that each leaves in the table.
accuses <- function(exam, pattern, data, ...) {
  table <- table_named(audit(data, n_embaralhamentos = 20, ...), "Auditoria")
  seen <- table[table$Exame == exam, ]
  if (seen[["Situação"]] != "acusou" || !grepl(pattern, seen[["O que se viu"]])) {
    stop("expected ", pattern, "\n   found ", paste(seen, collapse = ", "))
  }
}
accuses("Ordem das operações", "Normalização", clean, ordem = "normalizar@tabela_inteira, particionar, treinar, avaliar")
marks <- function(pattern, measures, ...) accuses("Marcas na tabela", pattern, with_measures(measures), ...)
marks("desvio-padrão 1", scale(measures))
marks("de 0 a 1", apply(measures, 2, function(values) (values - min(values)) / diff(range(values))))
by_site <- apply(scanner, 2, function(values) values - stats::ave(values, people$sitio) + mean(values))
marks("a mesma média em todos os sítios", by_site, sitio = "sitio")
filled <- measures
filled[1:9, 2] <- mean(filled[-(1:9), 2])
marks("9 valores são iguais, e são a média", filled)
twice <- clean[c(1:120, which(case)[1:15]), ]
twice$participant_id <- seq_len(135)
accuses("Marcas na tabela", "15 linhas repetem", twice)
noise <- matrix(stats::rnorm(120 * 600), 120)
found <- abs(stats::cor(noise, case))
marks("ruído que foi escolhido", noise[, order(-found)[1:20]])
marks("confira se não repete", cbind(measures, 3 * case + stats::runif(120)))

harmonised <- run_card(
  "harmonizar-combat", as_csv(with_measures(scanner)), col_sitio = "sitio", col_efeito = "grupo", escopo_ajuste = "tabela_inteira"
)
accuses("Marcas na tabela", "diz que os sítios", table_named(harmonised, "Tabela harmonizada (com vazamento)"))

# The record of another card's run tells the order.
record <- file_named(
  run_card("classificacao-diagnostico", as_csv(clean), desfecho = "grupo", preditores = "X1", balancear = "pesos"), "Registro do aprendizado"
)
results <- run_card("auditar-aprendizado", c(as_csv(clean), record), desfecho = "grupo", n_embaralhamentos = 0)
stopifnot(
  table_named(results, "Ordem das operações")[["Operação"]] == c("particionar", "balancear", "normalizar", "treinar", "avaliar"),
  # What was not examined stays open.
  states(results) == c("passou", "passou", "em aberto", "em aberto", "em aberto")
)

# The sheet says the same in three languages, and fills all its places.
sheets <- lapply(c("português", "inglês", "espanhol"), function(language) {
  readLines(file_named(results, paste0("Ficha TRIPOD+AI (", language, ")")), encoding = "UTF-8")
})
pending <- lapply(sheets, grep, pattern = "(PENDENTE|PENDING|PENDIENTE)")
stopifnot(
  sum(startsWith(sheets[[1]], "- ")) == 30, length(unique(lengths(sheets))) == 1, length(unique(pending)) == 1,
  length(pending[[1]]) > 10, !grepl("[{}]|\\bNA\\b", unlist(sheets))
)

# Without a column of people the sheet vouches neither for how many they are nor for the folds, and what rests on people whom the
# model hasn't seen is neither shown nor refuted.
nobody <- audit(with_measures(scanner)[-1], sitio = "sitio", n_embaralhamentos = 20)
told <- vapply(c("português", "inglês", "espanhol"), function(language) {
  lines <- readLines(file_named(nobody, paste0("Ficha TRIPOD+AI (", language, ")")), encoding = "UTF-8")
  any(grepl("120 (linhas|rows|filas)\\. ", lines)) && any(grepl("(mesma dobra|same fold|mismo pliegue): (se|if|si)", lines)) &&
    !any(grepl("120 particip", lines))
}, NA)
stopifnot(names(table_named(nobody, "Um sítio de fora"))[2] == "Linhas")
stopifnot(told, states(nobody)[3:5] == "em aberto", startsWith(text_named(nobody), "Nenhuma coluna diz de quem é cada linha"))

# Measures of very different units count alike.
units <- measures
units[, 1:4] <- units[, 1:4] * 1e-12
expect_near(audit(with_measures(measures), n_embaralhamentos = 0)$metrics$AUC, audit(data.frame(people, units), n_embaralhamentos = 0)$metrics$AUC, 1e-3)

# Somebody whose second visit writes the identifier in another way would train the model and test it.
again <- transform(clean, participant_id = sub("sub-0*", "SUB_", participant_id), X1 = X1 + 1)
found <- audit(rbind(clean, again), n_embaralhamentos = 0)
stopifnot(
  found$metrics$Participantes == 120, any(grepl("contaram como a mesma pessoa", tv_warnings())),
  grepl("^[^.]*ordem das operações não foi declarada", text_named(found))
)

# Awkward tables: visits of one person whose group changes, sites with one group alone or with everybody, few people, more
# columns than people, three groups.
visits <- data.frame(clean[names(clean) != "sitio"], centro = "A")
visits$participant_id <- rep(1:40, 3)
visits$centro[!case] <- rep(c("A", "B"), length.out = sum(!case))
results <- audit(visits, sitio = "centro", recalibracao = "isotonica", n_embaralhamentos = 20)
stopifnot(results$metrics$Participantes == 40, nrow(table_named(results, "Previsão por participante")) == nrow(unique(visits[c("participant_id", "grupo")])))
one_group <- clean[!(case & people$sitio == "Sul"), ]
sites <- table_named(audit(one_group, sitio = "sitio", n_embaralhamentos = 20), "Um sítio de fora")
stopifnot(is.na(sites$AUC) == (sites[["Sítio"]] == "Sul"), sites[["Por que não foi medido"]][3] == "só tem controle")
results <- audit(data.frame(people[1:40, ], matrix(stats::rnorm(40 * 500), 40), constante = 1), n_embaralhamentos = 20)
stopifnot(table_named(results, "Auditoria")[["Situação"]][2] == "passou")
results <- audit(data.frame(people, clean[4:8])[c(which(case)[1:5], which(!case)[1:5]), ], n_embaralhamentos = 20)
stopifnot(is.null(results$metrics[["Cobertura dos conjuntos conformes (%)"]]), grepl("menor erro alcançável é 0,17", tv_warnings()))
clean$grupo[1:30] <- "outro"
stopifnot(is.null(audit(clean, sitio = "sitio", n_embaralhamentos = 20)$metrics[["Inclinação da calibração"]]))
confounded <- data.frame(with_measures(measures), aparelho = ifelse(case, "novo", "antigo"))
stopifnot(states(audit(confounded, sitio = "aparelho"))[["site"]] == "acusou")

refuses <- function(pattern, data, ...) expect_refusal(pattern, "auditar-aprendizado", as_csv(data), ...)
refuses("5 participantes cada", clean[1:6, ], desfecho = "grupo")
refuses("para dois papéis", clean, desfecho = "grupo", sitio = "grupo")
refuses("não pode ser preditor", clean, desfecho = "grupo", preditores = c("X1", "grupo"))
refuses("não conheço “dividir”", clean, desfecho = "grupo", ordem = "dividir, treinar")
expect_refusal("não é um registro", "auditar-aprendizado", c(as_csv(clean), "bids/dataset_description.json"), desfecho = "grupo")
