source("support/python.R")
source("support/run.R")
example <- normalizePath("../../examples/respostas.csv")
stacked <- utils::read.csv(example)
test <- function(files = example, ...) run_card("meg-eeg-grupo", files, ...)
# The neighbours of each sensor, as the card lists them, in pairs of numbers.
pairs_of <- function(results) {
  sensors <- table_named(results, "Sensores e vizinhos")
  near <- strsplit(sensors$Vizinhos, ", ")
  pairs <- cbind(rep(seq_along(near), lengths(near)), match(unlist(near), sensors$Canal))
  pairs[pairs[, 1] < pairs[, 2], , drop = FALSE]
}

# With eight people all sign changes are tried, here and in MNE, which leaves out one of the 128 that differ.
for (threshold in c(1.5, 3)) {
  mine <- test(limiar_cluster = threshold)
  neighbours <- tempfile()
  utils::write.table(pairs_of(mine), neighbours, row.names = FALSE, col.names = FALSE)
  judge <- vapply(strsplit(ask_python("cards/meg-eeg-grupo.py", example, neighbours, threshold), " "), as.numeric, numeric(3))
  clusters <- table_named(mine, "Clusters")
  found <- rbind(clusters$`p da massa`, ifelse(clusters$Sentido == "positivo", 1, -1) * clusters$Massa, clusters$Pontos)
  stopifnot(ncol(found) > 1)
  found <- found[, order(found[2, ])]
  judge <- judge[, order(judge[2, ])]
  expect_near(found[-1, ], judge[-1, ], 1e-9)
  stopifnot(abs(found[1, ] - judge[1, ]) < 1 / 127)
}

# What is printed of a cluster, and a table of which some rows were pasted twice.
again <- table_named(test(as_csv(rbind(stacked[1:9, ], stacked)), limiar_cluster = 3), "Clusters")
stopifnot(
  any(grepl("repetidas \\(9\\)", tv_warnings())), identical(again, clusters),
  clusters$`De (s)`[1] == 0.3, clusters$`Até (s)`[1] == 0.4
)

# "alvo" raises Pz by 5 µV more. The same condition twice is tested alone.
strongest <- function(results) {
  table <- table_named(results, "Contraste em cada ponto")
  table[which.max(abs(table$t)), ]
}
alone <- table_named(test(condicao_a = "padrao", condicao_b = "padrao", metodo = "maxt"), "Contraste em cada ponto")
stopifnot(
  strongest(mine)$canal == "Pz", abs(strongest(mine)$efeito - 5) < 1.5, mine$metrics$Participantes == 8,
  abs(alone$efeito[alone$canal == "Pz" & abs(alone$tempo - 0.35) < 1e-9] - 3) < 1
)

# A centre in mV among others in µV is refused, and one that tells no unit is named.
units <- function(some) as_csv(transform(stacked, unidade = ifelse(participante == participante[1], some, "µV")))
expect_refusal("mistura unidades: mV \\(1 participante\\) e µV \\(7 participantes\\)", "meg-eeg-grupo", units("mV"))
stopifnot(startsWith(text_named(test(units(""), metodo = "maxt")), "Parte da tabela não diz a unidade"))
stopifnot(test(units("uV"), metodo = "maxt")$metrics$Participantes == 8)

# Between groups, with people who came in pairs, t is that of a linear model.
people <- unique(stacked$participante)
number <- match(stacked$participante, people)
grouped <- transform(
  stacked, grupo = ifelse(number %% 2 == 1, "controle", "paciente"), par = paste0("p", (number + 1) %/% 2),
  valor = valor + 4 * (number %% 2 == 0 & condicao == "alvo" & canal == "O1" & tempo > 0.3)
)
between <- test(
  as_csv(grouped), desenho = "entre", coluna_grupo = "grupo", coluna_bloco = "par", metodo = "tfce", janela_min = 0.3
)
place <- strongest(between)
own <- grouped[grouped$canal == place$canal & abs(grouped$tempo - place$tempo) < 1e-9, ]
model <- lm(valor[condicao == "alvo"] - valor[condicao == "padrao"] ~ par[condicao == "alvo"] + grupo[condicao == "alvo"], own)
expect_near(place$t, utils::tail(summary(model)$coefficients[, 3], 1))
stopifnot(
  grepl("em paciente menos em controle", between$artifacts[[1]]$description),
  min(table_named(between, "Médias gerais")$tempo) == 0.3
)

# Frequencies are one more direction in which clusters grow.
doubled <- rbind(transform(stacked, hz = 10), transform(stacked, hz = 20))
planes <- table_named(test(as_csv(doubled), coluna_frequencia = "hz", limiar_cluster = 3), "Clusters")
stopifnot(planes$Pontos[1] == 2 * clusters$Pontos[1])

# A montage of one's own: gradiometers lie in pairs at one place, and a name that it lacks is told.
labels <- unique(stacked$canal)
places <- tv_standard_positions(labels)
places[2, ] <- places[1, ]
colnames(places) <- c("x", "y", "z")
montage <- as_csv(data.frame(canal = labels, places)[-19, ])
helmet <- test(c(example, montage))
near <- table_named(helmet, "Sensores e vizinhos")
stopifnot(
  any(grepl("não terem posição na montagem: O2", tv_warnings())), nrow(near) == 18, grepl("Fp2", near$Vizinhos[1]),
  identical(sub("Fp2, ", "", near$Vizinhos[1]), sub("Fp1, ", "", near$Vizinhos[2]))
)
few <- pairs_of(test(adjacencia = "distancia", fator_distancia = 1.1))
stopifnot(nrow(few) > 5, nrow(few) < nrow(pairs_of(mine)))

# Three people are described, not tested; a table stacked by hand names them otherwise.
three <- subset(stacked, participante %in% people[1:3])
names(three)[1] <- "participant_id"
described <- test(as_csv(three))
stopifnot(
  identical(names(described$metrics), c("Efeito mais forte", "Participantes")), described$metrics$Participantes == 3,
  sum(grepl("nada poderia ser achado|lido de “participant_id”", tv_warnings())) == 2
)

# Whatever a participant lacks stops the test: the rows of a cut table, a channel, a condition.
refuses <- function(pattern, table, ...) {
  expect_refusal(pattern, "meg-eeg-grupo", if (is.character(table)) table else as_csv(table), ...)
}
refuses("não tem 18 dos", subset(stacked, ave(valor, participante, FUN = seq_along) <= 400))
refuses("“sub-03” não tem o canal Pz", subset(stacked, participante != "sub-03" | canal != "Pz"))
refuses("“sub-08” não tem a condição padrao", subset(stacked, participante != "sub-08" | condicao != "padrao"))
refuses("“sub-01” não tem 1 dos .* Fp1, 0,1 s", transform(stacked, valor = replace(valor, 1, NA)))
refuses("mais de um valor", rbind(stacked, transform(stacked[1, ], valor = 99)))
refuses("precisa da coluna do grupo", example, desenho = "entre")
refuses("mais de um valor na coluna “condicao”", example, desenho = "entre", coluna_grupo = "condicao")
refuses("Não sei onde ficam", transform(stacked, canal = paste0("MEG", canal)))

# A threshold that nothing reaches leaves no cluster.
stopifnot(test(limiar_cluster = 20)$metrics$`Menor p corrigido, massa do cluster` == 1)

# An effect at one electrode for one instant makes no large cluster, but the highest t. Half the people come from a laboratory
# that writes electrodes otherwise.
set.seed(8)
sharp <- expand.grid(tempo = seq(0, 0.5, 0.02), canal = c("Fp1", "Fp2", "T7", "T8", "Cz", "Pz", "O1", "O2"), participante = 1:16)
sharp <- transform(sharp, condicao = "som", valor = rnorm(nrow(sharp)) + 2.2 * (canal == "T7" & tempo == 0.3))
elsewhere <- sharp$participante > 8
sharp$canal <- as.character(sharp$canal)
sharp$canal[elsewhere] <- c(Fp1 = "FP1", Fp2 = "FP2", T7 = "T3", T8 = "T4", Cz = "CZ", Pz = "PZ", O1 = "O1", O2 = "O2")[sharp$canal[elsewhere]]
results <- test(as_csv(sharp), limiar_cluster = 1.5)
stopifnot(
  startsWith(text_named(results), "Pela estatística massa do cluster, nenhum efeito"),
  grepl("A estatística max-T acha efeito em 0,3 s, em T7, mais forte em T7, 0,3 s", text_named(results)),
  results$metrics$`Menor p corrigido, max-T` < 0.05, results$metrics$`Clusters significativos` == 0
)

# Few people who vary more than many: their differences by chance carry no promise. People alike get no such warning.
for (spread in c(2, 1)) {
  set.seed(5)
  uneven <- expand.grid(tempo = seq(0, 0.5, 0.02), canal = c("Fz", "Cz", "Pz", "O1"), participante = 1:32, condicao = "som")
  uneven$grupo <- ifelse(uneven$participante <= 8, "paciente", "controle")
  uneven$valor <- rnorm(nrow(uneven)) * ifelse(uneven$grupo == "paciente", spread, 1) + 3 * (uneven$grupo == "paciente" & uneven$canal == "Pz")
  said <- text_named(test(as_csv(uneven), desenho = "entre", coluna_grupo = "grupo", n_rearranjos = 200, metodo = "maxt"))
  stopifnot(startsWith(said, "O grupo “paciente” (8) varia") == (spread == 2), grepl("com no máximo 5%", said) == (spread == 1))
}
