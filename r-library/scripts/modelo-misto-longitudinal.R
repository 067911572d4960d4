#' id: modelo-misto-longitudinal
#' title: Modelo para medidas repetidas / longitudinal
#' summary: Analisa uma medida coletada várias vezes em cada participante, por modelo linear misto
#'   ou ANOVA de medidas repetidas: como ela muda com o tempo e se a mudança difere entre os
#'   grupos.
#' description: A tabela traz uma linha por participante e momento. Um tempo em números (meses desde a primeira visita) dá uma inclinação: quanto a medida muda por unidade de tempo. Um tempo em categorias (T0, T1, T2) dá a mudança desde o primeiro momento, sem supor que ela siga uma reta.
#' O modelo misto aproveita também quem faltou a alguma visita. A ANOVA de medidas repetidas só usa quem tem todos os momentos, e corrige o p quando as mudanças variam mais entre uns momentos do que entre outros (Greenhouse-Geisser).
#' category: estatistica
#' optionalPackages: lme4
#' inputs: table | 1 | 1 | Tabela CSV ou TSV com uma linha por participante e momento
#' param: desfecho | Medida repetida | column |  | required=true, help=Coluna numérica medida em
#'   cada visita, como o volume do hipocampo ou um escore cognitivo.
#' param: tempo | Tempo | column |  | required=true, help=Numérico (meses desde a primeira visita)
#'   ou em categorias, que são postas em ordem: T0 e T1, “3 meses” e “1 ano”, “pré” e “pós”, datas.
#'   Outros nomes ficam na ordem da tabela. O resultado diz a ordem.
#' param: sujeito | Participante | column |  | required=true, help=Coluna com o identificador do
#'   participante, que se repete em todas as visitas dele.
#' param: grupo | Grupo | column |  | help=Opcional: grupo fixo do participante, como controle e
#'   paciente. Vazio, analisa só a mudança com o tempo.
#' param: metodo | Método | select | auto | options=auto:Automático (modelo misto, se o lme4
#'   estiver instalado), modelo_misto:Modelo linear misto, anova_medidas_repetidas:ANOVA de medidas
#'   repetidas, help=O modelo misto tolera visitas que faltam e tempos irregulares, e precisa do
#'   pacote lme4 do R. A ANOVA de medidas repetidas precisa de participantes com todos os momentos.
#' tags: longitudinal, medidas repetidas, modelo misto, ANOVA, visitas, tabela
#' estimatedTime: poucos segundos
#' references: Laird NM, Ware JH. Random-effects models for longitudinal data. Biometrics. 1982;38(4):963-974.
#' references: Greenhouse SW, Geisser S. On methods in the analysis of profile data. Psychometrika. 1959;24(2):95-112.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  visits <- read_visits(tv_read_measures(tv_file()))
  method <- tv_param("metodo")
  if (method == "auto") {
    method <- if (tv_has("lme4")) "modelo_misto" else "anova_medidas_repetidas"
    if (method != "modelo_misto") {
      tv_warn(
        "O pacote lme4 não está instalado, e a análise é a ANOVA de medidas repetidas, só com quem tem todos os ",
        "momentos."
      )
    }
  }
  tv_log("Acompanhando “", visits$outcome, "” em ", length(unique(visits$data$subject)), " participantes.")
  result <- if (method == "modelo_misto") mixed_model(visits) else repeated_anova(visits)
  told <- paste0(
    result$name, "; ", result$people, " participantes, ", result$rows, " medidas; de fora: ",
    visits$rows - result$rows, " de ", visits$rows, " linhas."
  )

  headline <- headline_of(result$changes, visits)
  for (i in seq_len(nrow(headline))) {
    change <- trimws(paste(headline$who[i], headline$when[i]))
    tv_metric(
      headline$title[i], headline$estimate[i], description = paste(c(change, tv_interval(headline[i, ])), collapse = "; ")
    )
  }
  main <- utils::tail(result$tests, 1)
  tv_metric(if (visits$grouped) "Valor de p (tempo × grupo)" else "Valor de p (tempo)", main$p, description = main$told)
  tv_metric("Participantes", result$people, description = tv_out_of(result$people, visits$people))
  tv_text("Resultado", report(visits, result, headline, main))
  tv_text("Para a seção de métodos", c(result$methods, told))

  tv_plot("Evolução de cada participante", draw_courses(visits, result), told)
  forest <- result$changes
  label <- forest$who
  if (!visits$numeric) label <- paste0(label, ifelse(nzchar(label), ": ", ""), forest$time)
  if (nrow(forest) > 1) {
    tv_plot_rows(
      "Mudanças com IC 95%", abs(forest$estimate), "as maiores mudanças",
      function(shown) {
        tv_draw_intervals(
          label[shown], forest$estimate[shown], forest$low[shown], forest$high[shown],
          paste(
            "Mudança de", visits$outcome, if (visits$numeric) forest$when[1] else paste("desde", levels(visits$data$time)[1])
          ), 0,
          tv_palette()[1 + forest$difference[shown]]
        )
      },
      0.4, description = told
    )
  }
  tv_table("Testes", result$tests[names(result$tests) != "told"], told)
  tv_table("Mudanças", data.frame(
    Grupo = if (visits$grouped) forest$who else "todos", Mudança = forest$when, Estimativa = forest$estimate,
    `IC 95% de` = forest$low, `IC 95% até` = forest$high, check.names = FALSE
  ), told)
  if (!is.null(result$variation)) tv_table("Variação", result$variation, told)
  tv_table(
    "Medidas por momento", summary_of(visits), "Todas as medidas da tabela, também as que ficaram fora do modelo."
  )
}

# One row for each measure: value, subject, time (a number, or a factor in the order of the visits), and group.
read_visits <- function(data) {
  outcome <- tv_columns(data, "desfecho", numeric = TRUE)
  time <- tv_columns(data, "tempo")
  subject <- tv_columns(data, "sujeito")
  group <- tv_columns(data, "grupo")
  chosen <- c(outcome, time, subject, group)
  if (anyDuplicated(chosen)) {
    tv_fail("A coluna “", chosen[duplicated(chosen)][1], "” foi escolhida duas vezes. Escolha uma para cada parâmetro.")
  }
  data <- tv_with_people(tv_without_codes(data, c(outcome, time, group), time), subject)
  names <- tv_people_names(data, subject)
  named <- tv_named_rows(data, subject)
  places <- if (is.null(named$place)) named$doubt
  if (!is.numeric(data[[time]])) data[[time]] <- tv_one_moment(data[[time]])
  complete <- stats::complete.cases(data[chosen])
  if (!all(complete)) {
    tv_warn(sum(!complete), " de ", length(complete), " linhas ficaram de fora por falta de algum valor.")
  }
  rows <- nrow(data)
  people <- length(unique(names[!is.na(names)]))
  if (!any(complete)) tv_fail("Nenhuma linha tem valor em todas estas colunas: ", tv_enumeration(chosen), ".")
  refuse_one_moment(data, complete, time)
  data <- data[complete, ]
  found <- data.frame(value = data[[outcome]], subject = names[complete], row.names = rownames(data))
  found$time <- if (is.numeric(data[[time]])) data[[time]] else ordered_times(data[[time]], time)
  if (!is.null(group)) found$group <- group_of(data[[group]], found$subject, group)
  visits <- list(
    data = found, rows = rows, people = people, outcome = outcome, time = time, group = group, grouped = !is.null(group),
    numeric = is.numeric(found$time)
  )
  check_visits(visits)
  warn_of_moments(found, places)
  visits
}

# The other moments may be there, in rows that lack something else.
refuse_one_moment <- function(data, complete, time) {
  moments <- function(rows) length(unique(stats::na.omit(data[[time]][rows])))
  if (moments(complete) > 1 || moments(TRUE) < 2) return(invisible())
  lacking <- colSums(is.na(data[!complete, ]))
  columns <- unlist(lapply(c("desfecho", "sujeito", "grupo"), function(name) tv_columns(data, name)))
  column <- columns[which.max(lacking[columns])]
  tv_fail(
    "Falta “", column, "” em ", lacking[[column]], " linhas, e as outras são todas de um só momento. Preencha essa coluna em cada ",
    "linha, também abaixo de células mescladas, e execute de novo."
  )
}

# A person is measured once at a moment. "places" is a column that may number its people anew, or NULL.
warn_of_moments <- function(found, places) {
  again <- which(duplicated(found[c("subject", "time")]))
  if (length(again) == 0) return(invisible())
  tv_warn_first(
    "Há mais de uma medida da mesma pessoa no mesmo momento, como as de “", found$subject[again[1]], "” em “",
    tv_as_text(found$time)[again[1]], "” (linhas a mais: ", length(again), "). Deixe uma linha por participante e momento.",
    if (!is.null(places)) paste0(" Se cada “", places, "” numera as suas pessoas, dê a cada uma um código que seja só dela.")
  )
}

ordered_times <- function(label, column) {
  label <- trimws(as.character(label))
  count <- length(unique(label))
  if (count > 30) {
    tv_fail(
      "A coluna “", column, "” tem ", count, " textos diferentes, demais para comparar um momento com o outro. Escreva o ",
      "tempo em números, como meses desde a primeira visita, ou escolha outra coluna."
    )
  }
  tv_ordered_moments(label)
}

group_of <- function(label, subject, column) {
  parts <- tv_split_groups(seq_along(label), as.character(label), column)
  reference <- tv_reference_level(names(parts))
  group <- factor(
    rep(names(parts), lengths(parts))[order(unlist(parts))], c(reference, setdiff(names(parts), reference))
  )
  people <- unique(data.frame(subject, group))
  changed <- people$subject[duplicated(people$subject)]
  if (length(changed)) {
    tv_fail(
      "O grupo precisa ser o mesmo em todas as visitas, e o participante “", changed[1], "” muda de grupo em “", column,
      "”. Corrija a tabela ou escolha outra coluna. Se cada centro numera as suas pessoas, dê a cada uma um identificador próprio."
    )
  }
  sizes <- table(people$group)
  if (length(sizes) < 2) {
    tv_fail("A coluna “", column, "” tem um grupo só. Deixe o parâmetro “Grupo” vazio ou escolha outra coluna.")
  }
  if (any(sizes < 2)) {
    tv_fail(
      "O grupo “", names(sizes)[sizes < 2][1],
      "” tem um participante só. Junte-o a outro ou tire-o da tabela e execute de novo."
    )
  }
  group
}

check_visits <- function(visits) {
  data <- visits$data
  people <- length(unique(data$subject))
  if (stats::var(data$value) %in% c(0, NA)) {
    tv_fail("“", visits$outcome, "” não varia, então não há o que analisar. Confira a coluna escolhida.")
  }
  if (length(unique(data$time)) < 2) {
    tv_fail("A coluna “", visits$time, "” tem um momento só. Confira a coluna escolhida.")
  }
  again <- seen_again(data)
  if (again == 0) {
    tv_fail(
      "Cada participante aparece uma vez só, e a análise pede medidas repetidas. Deixe na tabela uma linha por ",
      "visita, ou confira a coluna do participante."
    )
  }
  group <- if (visits$grouped) data$group else rep("todos", nrow(data))
  for (name in unique(group)) {
    times <- data$time[group == name]
    missing <- if (visits$numeric) length(unique(times)) < 2 else any(table(times) == 0)
    if (missing) {
      tv_fail(
        "No grupo “", name, "” ",
        if (visits$numeric) "há medidas de um momento só" else "ninguém foi medido em “",
        if (!visits$numeric) paste0(names(which(table(times) == 0))[1], "”"),
        ", e assim não se vê como ele muda. Complete a tabela ou tire dela esse grupo ou momento."
      )
    }
  }
  cells <- (if (visits$numeric) 2 else nlevels(data$time)) * length(unique(group))
  if (people <= cells) {
    tv_fail(
      "O modelo estima ", cells, " médias, e há só ", people,
      " participantes. Inclua mais participantes ou junte grupos ou momentos."
    )
  }
  if (again < 30) {
    tv_warn_first(
      "Com ", again, " participantes vistos em mais de um momento, os valores de p e os intervalos são aproximados. Planeje pelo ",
      "menos 30."
    )
  }
}

# How many people have measures of several moments: only they tell of change.
seen_again <- function(data) sum(tapply(data$time, data$subject, function(own) length(unique(own))) > 1)

# --- Mixed model ---

mixed_model <- function(visits) {
  tv_require("lme4")
  data <- visits$data
  # Time runs from 0 to 1 within the model, whatever its unit: the search for the best fit needs numbers of one size.
  first <- if (visits$numeric) min(data$time) else 1
  unit <- if (visits$numeric) diff(range(data$time)) else nlevels(data$time) - 1
  data$trend <- (as.numeric(data$time) - first) / unit
  if (visits$numeric) data$time <- data$trend
  fixed <- if (visits$grouped) "time * group" else "time"
  people <- length(unique(data$subject))
  pairs <- length(unique(data$trend)) == 2 && nrow(data) == 2 * people
  random <- random_part(data, fixed)
  fit <- fit_mixed(data, fixed, random$formula, TRUE)
  spread <- stats::sigma(fit)
  if (spread < 1e-6 * stats::sd(data$value)) {
    tv_fail(
      "“", visits$outcome,
      "” segue o tempo sem nenhum erro, como um valor calculado e não medido. Confira a coluna escolhida."
    )
  }
  far <- which(abs(stats::resid(fit)) > 5 * spread)
  if (length(far)) {
    worst <- far[which.max(abs(stats::resid(fit)[far]))]
    tv_warn_first(
      "Medidas a mais de 5 desvios-padrão do que o modelo espera: ", length(far), ". A mais distante é a de “",
      data$subject[worst], "” (linha ", rownames(data)[worst], ": ", tv_number(data$value[worst]),
      "). Confira se não há erro de digitação ou de segmentação."
    )
  }

  # Where hardly anybody has more than two visits, at unequal distances or with some missed, the chi-squared distribution finds an
  # effect in 9% of studies of 40 people without one. F counts with how few tell of change.
  few <- nrow(data) <= 2.5 * people && !pairs
  error_df <- max(1, seen_again(data) - groups_in(visits))
  compare <- function(effect, with, without) {
    found <- lapply(c(with, without), function(fixed) fit_mixed(data, fixed, random$formula, FALSE))
    # A search may end before the top. From where the other model's ended, the one with more effects can't stay below it.
    again <- Map(function(fixed, other) {
      fit_mixed(data, fixed, random$formula, FALSE, lme4::getME(other, "theta"))
    }, c(with, without), rev(found))
    likelihood <- pmax(vapply(found, stats::logLik, 0), vapply(again, stats::logLik, 0))
    df <- length(lme4::fixef(found[[1]])) - length(lme4::fixef(found[[2]]))
    # Equal ones may differ in their last digits.
    statistic <- max(0, 2 * (likelihood[[1]] - likelihood[[2]]))
    f <- expm1(statistic / seen_again(data)) * error_df / df
    told <- if (few) paste0("F(", df, "; ", error_df, ") = ", tv_number(f)) else paste0("χ²(", df, ") = ", tv_number(statistic))
    test <- if (few) {
      data.frame(F = f, `Graus de liberdade` = df, `Graus de liberdade do erro` = error_df, check.names = FALSE)
    } else {
      data.frame(`Qui-quadrado` = statistic, `Graus de liberdade` = df, check.names = FALSE)
    }
    p <- if (few) stats::pf(f, df, error_df, lower.tail = FALSE) else stats::pchisq(statistic, df, lower.tail = FALSE)
    cbind(Efeito = effect, test, p = p, told = paste("razão de verossimilhança,", told))
  }
  tests <- if (visits$grouped) {
    rbind(
      compare("grupo", "time + group", "time"), compare("tempo", "time + group", "group"),
      compare("tempo × grupo", "time * group", "time + group")
    )
  } else {
    compare("tempo", "time", "1")
  }

  list(
    name = "Modelo linear misto", people = people, rows = nrow(data), tests = tests,
    changes = model_changes(visits, fit, fixed, unit, error_df),
    means = model_means(visits, fit, fixed, first, unit, people - groups_in(visits)),
    variation = variation_of(fit, unit, visits),
    methods = paste0(
      "“", visits$outcome, "” foi analisado com um modelo linear misto (R ", getRversion(), ", lme4 ",
      utils::packageVersion("lme4"), "), com ",
      if (visits$grouped) "tempo, grupo e sua interação como efeitos fixos" else "o tempo como efeito fixo",
      " e ", random$told, " por participante. Os efeitos fixos foram testados por razão de ",
      "verossimilhança entre modelos ajustados por máxima verossimilhança",
      if (few) ", com a distribuição F por serem poucas as visitas de cada um", "; as estimativas são do ajuste por REML, com ",
      "intervalos de 95% pela distribuição t com ", error_df, " graus de liberdade."
    )
  )
}

# People differ in where they start and in how they change; without the latter, p would be too small. Where it can't be told from the
# noise, p is right without. What the data don't bear is taken out.
random_part <- function(data, fixed) {
  parts <- list(
    list(formula = "(1 + trend | subject)", told = "intercepto e inclinação aleatórios correlacionados"),
    list(formula = "(1 | subject) + (0 + trend | subject)", told = "intercepto e inclinação aleatórios sem correlação"),
    list(formula = "(1 | subject)", told = "intercepto aleatório")
  )
  if (!slopes_show(data)) parts <- parts[3]
  for (part in parts) {
    fit <- fit_mixed(data, fixed, part$formula, TRUE)
    sound <- is_sound(fit)
    if (sound) break
  }
  if (!sound) {
    tv_warn(
      "O ajuste é singular: não se mostrou que os participantes difiram entre si além do ruído, e o modelo vale como uma regressão ",
      "comum."
    )
  } else if (!identical(part, parts[[1]])) {
    tv_warn(
      "O modelo foi simplificado, porque com ", parts[[1]]$told,
      " o ajuste é singular ou não converge nestes dados: ficou com ", part$told, " por participante."
    )
  }
  part
}

# Whether the visits tell how people differ in their change from the noise: some have a third one, or two lie at unequal distances.
# Tried on 40 people with visits after 11 to 13 months, the noise came out anywhere between 3 and 110 % of what it was.
slopes_show <- function(data) {
  visits <- lapply(split(data$trend, data$subject), unique)
  apart <- vapply(visits[lengths(visits) > 1], function(own) diff(range(own)), 0)
  mean(lengths(visits) > 2) >= 0.1 || isTRUE(stats::sd(apart) > 0.2 * mean(apart))
}

# What lme4 warns of is looked at in random_part(), after a second search by another way. It would refuse two visits each, also where
# their distances tell how people differ in their change.
fit_mixed <- function(data, fixed, random, reml, start = NULL) {
  formula <- stats::as.formula(paste("value ~", fixed, "+", random))
  search <- function(optimizer) {
    control <- lme4::lmerControl(optimizer, check.nobs.vs.nRE = "ignore")
    suppressMessages(suppressWarnings(lme4::lmer(formula, data, REML = reml, control = control, start = start)))
  }
  fit <- search("nloptwrap")
  if (is_sound(fit)) return(fit)
  other <- search("bobyqa")
  if (stats::logLik(other) > stats::logLik(fit) + 1e-4) other else fit
}

is_sound <- function(fit) !lme4::isSingular(fit) && length(fit@optinfo$conv$lme4$messages) == 0

groups_in <- function(visits) if (visits$grouped) nlevels(visits$data$group) else 1

# Sums of coefficients (a row of "sums" for each) with their intervals.
estimates_of <- function(fit, sums, df) {
  estimate <- as.vector(sums %*% lme4::fixef(fit))
  error <- sqrt(rowSums((sums %*% as.matrix(stats::vcov(fit))) * sums))
  reach <- stats::qt(0.975, df) * error
  data.frame(estimate, low = estimate - reach, high = estimate + reach)
}

# The model's columns for each moment and group, with time from 0 to 1 where it is a number.
design_at <- function(visits, fixed, times) {
  groups <- if (visits$grouped) levels(visits$data$group) else "todos"
  places <- expand.grid(time = times, group = factor(groups, groups))
  list(places = places, columns = stats::model.matrix(stats::as.formula(paste("~", fixed)), places))
}

model_changes <- function(visits, fit, fixed, unit, df) {
  times <- if (visits$numeric) c(0, 1) else factor(levels(visits$data$time), levels(visits$data$time))
  at <- design_at(visits, fixed, times)
  first <- at$places$time == times[1]
  own <- match(at$places$group, at$places$group[first])
  sums <- (at$columns - at$columns[first, , drop = FALSE][own, , drop = FALSE])[!first, , drop = FALSE]
  if (visits$numeric) sums <- sums / unit
  place <- at$places[!first, ]
  when <- if (visits$numeric) {
    rep(paste0("por unidade de “", visits$time, "”"), nrow(place))
  } else {
    paste("de", times[1], "a", place$time)
  }
  changes <- cbind(
    data.frame(
      who = if (visits$grouped) as.character(place$group) else "", when, difference = FALSE, time = place$time
    ),
    estimates_of(fit, sums, df)
  )
  if (!visits$grouped) return(changes)
  reference <- levels(place$group)[1]
  others <- place$group != reference
  base <- match(place$time[others], place$time[!others])
  between <- sums[others, , drop = FALSE] - sums[!others, , drop = FALSE][base, , drop = FALSE]
  rbind(changes, cbind(
    data.frame(
      who = paste(place$group[others], "\u2212", reference), when = when[others], difference = TRUE,
      time = place$time[others]
    ),
    estimates_of(fit, between, df)
  ))
}

model_means <- function(visits, fit, fixed, first, unit, df) {
  times <- if (visits$numeric) c(0, 1) else factor(levels(visits$data$time), levels(visits$data$time))
  at <- design_at(visits, fixed, times)
  place <- if (visits$numeric) first + unit * at$places$time else as.integer(at$places$time)
  cbind(data.frame(place, group = at$places$group), estimates_of(fit, at$columns, df))
}

variation_of <- function(fit, unit, visits) {
  parts <- as.data.frame(lme4::VarCorr(fit))
  parts <- parts[is.na(parts$var2), ]
  slope <- parts$var1 %in% "trend"
  data.frame(
    `O que varia` = ifelse(
      slope, paste0(
        "mudança entre participantes, por ", if (visits$numeric) paste0("unidade de “", visits$time, "”") else "momento"
      ),
      ifelse(is.na(parts$var1), "resíduo", "início entre participantes")
    ),
    `Desvio-padrão` = ifelse(slope, parts$sdcor / unit, parts$sdcor), check.names = FALSE
  )
}

# --- Repeated-measures analysis of variance ---

repeated_anova <- function(visits) {
  data <- visits$data
  time <- factor(data$time)
  if (nlevels(time) > 30) {
    tv_fail(
      "A ANOVA de medidas repetidas pede os mesmos momentos para todos, e “", visits$time, "” tem ", nlevels(time),
      " valores diferentes. Escolha o modelo misto, ou uma coluna com as visitas (T0, T1, T2)."
    )
  }
  twice <- which(duplicated(data.frame(data$subject, time)))
  if (length(twice)) {
    tv_fail(
      "O participante “", data$subject[twice[1]], "” tem mais de uma medida em “", time[twice[1]],
      "”. Deixe uma linha por participante e momento, ou escolha o modelo misto."
    )
  }
  people <- unique(data$subject)
  wide <- matrix(NA_real_, length(people), nlevels(time), dimnames = list(people, levels(time)))
  wide[cbind(match(data$subject, people), as.integer(time))] <- data$value
  complete <- stats::complete.cases(wide)
  if (!all(complete)) {
    tv_warn(
      "Participantes que ficaram de fora por não terem todos os momentos: ", sum(!complete), " (",
      paste(utils::head(people[!complete], 10), collapse = ", "), if (sum(!complete) > 10) "…", "). O modelo misto os ",
      "aproveitaria."
    )
  }
  wide <- wide[complete, , drop = FALSE]
  group <- if (visits$grouped) data$group[match(rownames(wide), data$subject)] else factor(rep("todos", nrow(wide)))
  if (nrow(wide) < 3 || any(table(group) < 2)) {
    tv_fail(
      "Só ", nrow(wide), " participantes têm todos os ", ncol(wide),
      " momentos, e são precisos pelo menos 3, com 2 em cada grupo. Escolha o modelo misto, que aproveita também os ",
      "outros."
    )
  }
  if (all(abs(wide - rowMeans(wide)) < 1e-12 * max(abs(wide)))) {
    tv_fail("“", visits$outcome, "” não muda em nenhum participante, então não há o que testar. Confira as colunas.")
  }

  list(
    name = "ANOVA de medidas repetidas", people = nrow(wide), rows = length(wide),
    tests = anova_tests(wide, group, visits),
    changes = paired_changes(wide, group, visits), means = observed_means(wide, group, visits),
    methods = paste0(
      "“", visits$outcome, "” foi analisado com uma ANOVA de medidas repetidas (R ", getRversion(), "), com o tempo (",
      ncol(wide), " momentos) como fator dentro dos participantes",
      if (visits$grouped) " e o grupo entre eles",
      ". Os graus de liberdade dos efeitos do tempo foram corrigidos pelo épsilon de Greenhouse-Geisser. ",
      "Entraram só os participantes com todos os momentos."
    )
  )
}

anova_tests <- function(wide, group, visits) {
  model <- if (visits$grouped) stats::lm(wide ~ group) else stats::lm(wide ~ 1)
  within <- stats::anova(model, X = ~1, test = "Spherical")
  effects <- if (visits$grouped) c("tempo", "tempo × grupo") else "tempo"
  # Greenhouse and Geisser's epsilon, of the variances of the changes.
  changes <- stats::SSD(model)$SSD
  changes <- changes - outer(rowMeans(changes), colMeans(changes), "+") + mean(changes)
  epsilon <- sum(diag(changes))^2 / ((ncol(wide) - 1) * sum(changes^2))
  rows <- seq_along(effects)
  tests <- data.frame(
    Efeito = effects, F = within$F[rows], df = within[["num Df"]][rows], error = within[["den Df"]][rows],
    epsilon = epsilon, p = within[["G-G Pr"]][rows]
  )
  if (visits$grouped) {
    between <- stats::anova(stats::lm(rowMeans(wide) ~ group))
    tests <- rbind(data.frame(
      Efeito = "grupo", F = between$F[1], df = between$Df[1], error = between$Df[2], epsilon = NA,
      p = between$`Pr(>F)`[1]
    ), tests)
  }
  corrected <- ifelse(is.na(tests$epsilon), 1, tests$epsilon)
  data.frame(
    Efeito = tests$Efeito, F = tests$F, `Graus de liberdade` = tests$df, `Graus de liberdade do erro` = tests$error,
    `Épsilon de Greenhouse-Geisser` = tests$epsilon, p = tests$p,
    `Eta ao quadrado parcial` = tests$F * tests$df / (tests$F * tests$df + tests$error),
    told = paste0(
      "F(", tv_number(tests$df * corrected), "; ", tv_number(tests$error * corrected), ") = ", tv_number(tests$F)
    ),
    check.names = FALSE
  )
}

# Each participant's change since the first moment, by group, and how much more each group changes than the reference.
paired_changes <- function(wide, group, visits) {
  changes <- wide[, -1, drop = FALSE] - wide[, 1]
  parts <- split(seq_len(nrow(wide)), group)
  # Changes that are all alike leave no variance for an interval.
  interval <- function(...) tryCatch(stats::t.test(...)$conf.int, error = function(e) c(NA_real_, NA_real_))
  row <- function(who, i, estimate, ends, difference) {
    data.frame(
      who, when = paste("de", colnames(wide)[1], "a", colnames(changes)[i]), difference, time = colnames(changes)[i],
      estimate, low = ends[1], high = ends[2]
    )
  }
  rows <- list()
  for (name in names(parts)) {
    for (i in seq_len(ncol(changes))) {
      own <- changes[parts[[name]], i]
      rows <- c(rows, list(row(if (visits$grouped) name else "", i, mean(own), interval(own), FALSE)))
    }
  }
  for (name in names(parts)[-1]) {
    for (i in seq_len(ncol(changes))) {
      own <- changes[parts[[name]], i]
      first <- changes[parts[[1]], i]
      who <- paste(name, "\u2212", names(parts)[1])
      rows <- c(rows, list(row(who, i, mean(own) - mean(first), interval(own, first), TRUE)))
    }
  }
  do.call(rbind, rows)
}

observed_means <- function(wide, group, visits) {
  place <- if (visits$numeric) as.numeric(colnames(wide)) else seq_len(ncol(wide))
  do.call(rbind, lapply(split(seq_len(nrow(wide)), group), function(rows) {
    own <- wide[rows, , drop = FALSE]
    reach <- stats::qt(0.975, length(rows) - 1) * apply(own, 2, stats::sd) / sqrt(length(rows))
    data.frame(
      place, group = group[rows[1]], estimate = colMeans(own), low = colMeans(own) - reach, high = colMeans(own) + reach
    )
  }))
}

# --- What people read ---

# The answer: how much more one group changes than the other, or else each group's change, up to the last moment.
headline_of <- function(changes, visits) {
  last <- changes[changes$time == utils::tail(changes$time, 1), ]
  two <- sum(last$difference) == 1
  shown <- last[if (two) last$difference else !last$difference, ]
  shown$title <- if (two) "Diferença de mudança" else if (visits$grouped) paste("Mudança em", shown$who) else "Mudança"
  shown
}

report <- function(visits, result, headline, main) {
  last <- result$changes[result$changes$time == headline$time[1], ]
  own <- last[!last$difference, ]
  found <- main$p < 0.05
  c(
    vapply(seq_len(nrow(own)), function(i) {
      paste0(
        if (visits$grouped) paste0(own$who[i], ": "), "“", visits$outcome, "” muda ", tv_number(own$estimate[i]), " ",
        own$when[i], " (", c(tv_interval(own[i, ]), "sem intervalo")[1], ")."
      )
    }, ""),
    if (visits$grouped) {
      paste0(
        if (found) "A mudança difere entre os grupos" else "Os dados não mostram que a mudança difira entre os grupos",
        " (", main$told, ", ", tv_p(main$p), ").",
        if (!found) " Isso não prova que ela seja igual: veja até onde vai o intervalo da diferença."
      )
    } else {
      paste0(
        if (found) "A medida muda com o tempo" else "Os dados não mostram mudança com o tempo", " (", main$told, ", ",
        tv_p(main$p), ")."
      )
    },
    if (!visits$numeric) {
      by <- attr(visits$data$time, "by")
      paste0(
        "Ordem dos momentos: ", paste(levels(visits$data$time), collapse = ", "),
        if (by == "tabela") ", como aparecem na tabela. Se não for essa, numere-os: 1, 2, 3." else paste0(" (por ", by, ").")
      )
    }
  )
}

summary_of <- function(visits) {
  data <- visits$data
  time <- data$time
  if (visits$numeric && length(unique(time)) > 12) {
    time <- cut(time, pretty(time, 8), include.lowest = TRUE, dig.lab = 6)
  }
  by <- list(Momento = time)
  if (visits$grouped) by <- c(list(Grupo = data$group), by)
  measures <- function(statistic) stats::aggregate(data$value, by, statistic)
  table <- measures(length)
  names(table)[ncol(table)] <- "Medidas"
  table$Média <- measures(mean)$x
  table$`Desvio-padrão` <- measures(stats::sd)$x
  table[do.call(order, unname(table[names(by)])), ]
}

# Thin lines are participants, thick ones the groups' means with their intervals.
draw_courses <- function(visits, result) {
  data <- visits$data
  place <- if (visits$numeric) data$time else as.integer(data$time)
  group <- if (visits$grouped) data$group else factor(rep("todos", nrow(data)))
  at <- if (!visits$numeric) seq_len(nlevels(data$time))
  margin <- if (visits$numeric) 0 else 0.2
  colours <- tv_palette(nlevels(group))
  # Groups are told apart without colour too: by their lines and points.
  marks <- rep(c(16, 17, 15, 18, 8), length.out = nlevels(group))
  if (visits$grouped) tv_legend(levels(group), colours, lty = seq_along(colours), pch = marks)
  tv_frame(
    range(place) + c(-margin, margin), range(data$value, result$means$low, result$means$high, na.rm = TRUE),
    visits$time, visits$outcome, at, if (!visits$numeric) levels(data$time)
  )
  for (rows in split(seq_along(place), data$subject)) {
    rows <- rows[order(place[rows])]
    graphics::lines(
      place[rows], data$value[rows], col = grDevices::adjustcolor(colours[group[rows[1]]], 0.3), lwd = 0.8
    )
  }
  width <- diff(range(place)) * 0.008
  for (i in seq_len(nlevels(group))) {
    means <- result$means[result$means$group == levels(group)[i], ]
    x <- means$place + (i - (nlevels(group) + 1) / 2) * width
    graphics::segments(x, means$low, x, means$high, col = colours[i], lwd = 2)
    graphics::lines(x, means$estimate, col = colours[i], lwd = 3, lty = i)
    graphics::points(x, means$estimate, col = colours[i], pch = marks[i], cex = 1.4)
  }
}

tv_run(analysis())
