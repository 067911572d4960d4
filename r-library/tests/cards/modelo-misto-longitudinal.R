source("support/run.R")
model <- function(table, ...) {
  run_card("modelo-misto-longitudinal", table, desfecho = "y", tempo = "t", sujeito = "id", ...)
}
as_csv <- function(data) {
  paste0(
    paste(c(paste(names(data), collapse = ","), do.call(paste, c(unname(data), sep = ","))), collapse = "\n"), "\n"
  )
}

# Where nobody misses a visit the mixed model says what each person's own line says.
set.seed(3)
people <- 40
visits <- expand.grid(t = c(0, 6, 12, 24), id = seq_len(people))
visits$g <- ifelse(visits$id <= 20, "Controle", "CCL")
slope <- stats::rnorm(people, 0.1, 0.08)[visits$id] + 0.05 * (visits$g == "CCL")
visits$y <- round(10 + stats::rnorm(people)[visits$id] + slope * visits$t + stats::rnorm(4 * people, 0, 0.3), 4)
slopes <- vapply(split(visits, visits$id), function(own) stats::coef(stats::lm(y ~ t, own))[[2]], 0)
judge <- stats::t.test(slopes[21:40], slopes[1:20], var.equal = TRUE)
found <- table_named(model(as_csv(visits), grupo = "g"), "Mudanças")
stopifnot(found$Grupo == c("Controle", "CCL", "CCL \u2212 Controle"))
expect_near(found[3, 3:5], c(-diff(judge$estimate[1:2]), judge$conf.int), 1e-4)

# Of two visits, the likelihoods with and without the interaction differ only in the changes.
two <- visits[visits$t %in% c(0, 24), ]
two$t <- ifelse(two$t == 0, "T2", "T10")
change <- two$y[two$t == "T10"] - two$y[two$t == "T2"]
group <- two$g[two$t == "T2"]
statistic <- people * log(sum((change - mean(change))^2) / sum(stats::resid(stats::lm(change ~ group))^2))
result <- model(as_csv(two), grupo = "g")
expect_near(result$metrics$`Valor de p (tempo × grupo)`, stats::pchisq(statistic, 1, lower.tail = FALSE), 1e-4)
stopifnot(table_named(result, "Mudanças")$Mudança == "de T2 a T10")

# People who lose don't gain because of how their visits are called.
two$t <- ifelse(two$t == "T2", "15/03/2023", "02/04/2024")
dated <- model(as_csv(two[order(two$t), ]))
stopifnot(
  table_named(dated, "Mudanças")$Mudança == "de 15/03/2023 a 02/04/2024",
  grepl("Ordem dos momentos: 15/03/2023, 02/04/2024 (por data)", text_named(dated), fixed = TRUE)
)

# People who differ in their change, seen twice, after 6 to 36 months: the distances tell how much they differ, and p counts with it.
set.seed(9)
later <- round(stats::runif(people, 6, 36))
apart <- data.frame(id = rep(seq_len(people), 2), t = c(0 * later, later), g = rep(c("a", "b"), people))
apart$y <- round(
  c(0 * later, stats::rnorm(people, 0, 0.1) * later) + stats::rnorm(people)[apart$id] + stats::rnorm(2 * people, 0, 0.5), 4
)
likelihood <- function(fixed) {
  apart$t <- apart$t / max(apart$t)
  as.numeric(stats::logLik(nlme::lme(fixed, apart, ~ t | id, method = "ML", control = nlme::lmeControl(opt = "optim"))))
}
statistic <- 2 * (likelihood(y ~ t * g) - likelihood(y ~ t + g))
p <- stats::pf((exp(statistic / people) - 1) * (people - 2), 1, people - 2, lower.tail = FALSE)
result <- model(as_csv(apart), grupo = "g")
expect_near(result$metrics$`Valor de p (tempo × grupo)`, p, 1e-3)
# The table shows the statistic that its p comes from.
tests <- table_named(result, "Testes")
expect_near(stats::pf(tests$F, tests$`Graus de liberdade`, tests$`Graus de liberdade do erro`, lower.tail = FALSE), tests$p, 1e-3)

# Chicks grow, though a first search for the likeliest model ends where they seem not to.
chicks <- stats::setNames(as.data.frame(datasets::ChickWeight)[1:3], c("y", "t", "id"))
judge <- function(fixed) {
  as.numeric(stats::logLik(nlme::lme(fixed, transform(chicks, t = t / 21, id = as.character(id)), ~ t | id, method = "ML", control = nlme::lmeControl(opt = "optim"))))
}
expect_near(table_named(model(as_csv(chicks)), "Testes")$`Qui-quadrado`, 2 * (judge(y ~ t) - judge(y ~ 1)), 1e-3)

# Only those seen again tell of change; "1" and "001" are one person, and in two groups at one moment perhaps two.
again <- visits[visits$t == 0 | (visits$t == 12 & visits$id %% 2), ]
again$id <- ifelse(again$t == 0, again$id, sprintf("%03d", again$id))
missed <- model(as_csv(again))
stopifnot(
  missed$metrics$Participantes == people, any(grepl("Com 20 participantes vistos em mais de um momento", tv_warnings())),
  grepl(
    "mais de uma medida da mesma pessoa no mesmo momento, como as de “1” em “0”.*Se cada “grupo” numera",
    text_named(model(as_csv(rbind(transform(again, grupo = "a"), transform(again, grupo = "b")))))
  )
)

# Merged cells and visits in several spellings change nothing; a group that was merged, too, is asked for.
spelled <- transform(visits, t = c("Basal", "6 meses", "12 meses", "18 meses")[match(t, sort(unique(t)))])
merged <- transform(spelled, id = ifelse(t == "Basal", id, NA), t = ifelse(id %in% 1:9, sub("meses", "m", tolower(t)), t))
stopifnot(identical(model(as_csv(merged), grupo = "g")$metrics, model(as_csv(spelled), grupo = "g")$metrics))
expect_refusal(
  "Falta “g” em .* linhas, e as outras são todas de um só momento", "modelo-misto-longitudinal",
  as_csv(transform(merged, g = ifelse(is.na(id), NA, g))), desfecho = "y", tempo = "t", sujeito = "id", grupo = "g"
)

# The classical analysis of variance, and Greenhouse and Geisser's correction as R has it.
anova <- table_named(model(as_csv(visits), grupo = "g", metodo = "anova_medidas_repetidas"), "Testes")
factors <- transform(visits, t = factor(t), id = factor(id))
judge <- summary(stats::aov(y ~ g * t + Error(id / t), factors))
expect_near(anova$F, c(judge[[1]][[1]]$`F value`[1], judge[[2]][[1]]$`F value`[1:2]))
wide <- matrix(visits$y, people, byrow = TRUE)
corrected <- utils::capture.output(
  stats::anova(stats::lm(wide ~ factors$g[factors$t == 0]), X = ~1, test = "Spherical")
)
epsilon <- as.numeric(sub(".*: *", "", grep("Greenhouse-Geisser", corrected, value = TRUE)))
expect_near(anova$`Épsilon de Greenhouse-Geisser`[2], epsilon, 1e-3)

# People who all change alike: a slope of their own is too much for the data, and the card says so.
alike <- transform(visits, y = round(10 + stats::rnorm(people)[id] + 0.1 * t + stats::rnorm(4 * people), 3))
alike <- model(as_csv(alike))
stopifnot(any(grepl("O modelo foi simplificado", tv_warnings())))

# Of two visits, some of them missed, nobody can tell how people differ in their change.
twice <- visits[visits$t %in% sort(unique(visits$t))[1:2], ][-3, ]
# Nor where the second one came some weeks sooner or later.
dated <- transform(twice, t = t * stats::runif(nrow(twice), 0.9, 1.1))
for (each in list(twice, dated)) {
  stopifnot(grepl("e intercepto aleatório por participante", text_named(model(as_csv(each)), "Para a seção de métodos")))
}

refuses <- function(pattern, data, ...) {
  table <- if (is.data.frame(data)) as_csv(data) else data
  expect_refusal(pattern, "modelo-misto-longitudinal", table, desfecho = "y", tempo = "t", sujeito = "id", ...)
}
refuses("uma vez só", transform(visits[visits$t == 0, ], t = id))
refuses("um momento só", rbind(visits[visits$t == 0, ], visits[visits$t == 0, ]))
refuses("“y” não varia", transform(visits, y = 1))
refuses("Nenhuma linha tem valor", "id,t,y\n1,0,\n1,1,\n2,,1\n2,,2\n")
refuses("“1” muda de grupo", transform(visits, g = ifelse(t > 6, "a", "b")), grupo = "g")
refuses("tem um grupo só", transform(visits, g = "a"), grupo = "g")
refuses(
  "ninguém foi medido em “T24”", transform(visits, t = paste0("T", t))[!(visits$t == 24 & visits$g == "CCL"), ],
  grupo = "g"
)
refuses(
  "estima 8 médias, e há só 6 participantes", transform(visits, t = paste0("T", t))[visits$id %in% c(1:3, 21:23), ],
  grupo = "g"
)
refuses("mais de uma medida em “0”", rbind(visits, visits[1, ]), metodo = "anova_medidas_repetidas")
