#' id: glmm-e-sobrevida
#' title: Desfechos binários, de contagem e de tempo até o evento
#' summary: Modela desfechos que não são médias: proporções (regressão logística), contagens
#'   (Poisson) e tempo até o evento (análise de sobrevivência: sobrevida de Kaplan-Meier, regressão
#'   de Cox). O escore de propensão torna comparáveis dois grupos que não foram sorteados.
#' description: Desfecho binário: razões de chances, por regressão logística. Contagem: razões de taxas, por regressão de Poisson ou binomial negativa. Tempo até o evento: curvas de Kaplan-Meier, teste de log-rank e regressão de Cox.
#' O escore de propensão é a probabilidade de tratamento que as covariáveis dão a cada pessoa. Com ele o cartão pondera ou pareia os grupos, mostra se ficaram parecidos e, se houver um desfecho, estima o efeito do tratamento. Ele só equilibra o que foi medido.
#' Quando as observações vêm em conjuntos (sessões, centros), proporções e contagens ganham um efeito aleatório, o que pede o pacote lme4; no tempo até o evento e no escore de propensão, os erros contam com a dependência dentro de cada conjunto.
#' category: estatistica
#' optionalPackages: lme4
#' inputs: table | 1 | 1 | Tabela CSV ou TSV com uma linha por participante ou observação
#' param: analise | Análise | select | glmm_binario | options=glmm_binario:Desfecho binário
#'   (chances e razões de chances), glmm_contagem:Contagem com exposição (taxas e razões de taxas), sobrevida:Tempo
#'   até o evento (Kaplan-Meier, log-rank, Cox), escore_propensao:Escore de propensão (equilíbrio,
#'   ponderação, pareamento), help=Define que colunas são necessárias.
#' param: desfecho | Desfecho | column |  | help=Binário: 0/1 ou dois níveis quaisquer. Contagem:
#'   inteiros a partir de 0. Tempo até o evento: o indicador do evento (1 ocorreu, 0 censurado). No
#'   escore de propensão é opcional: com ele sai também o efeito do tratamento.
#' param: nivel_positivo | Valor que conta como evento | string |  | help=Valor do desfecho que
#'   conta como evento. Vazio, vale o que se diz por si, como “sim”, “caso” ou “óbito”; sem nenhum,
#'   o segundo em ordem alfabética, com um aviso. No tempo até o evento o nome da coluna também conta:
#'   em “vivo”, é o “não”. O resultado diz qual foi. Os outros valores contam como sem o evento ou,
#'   no tempo até o evento, como censurados.
#' param: preditores | Preditores | columns |  | help=Uma ou mais colunas; textos entram como
#'   categorias. O resultado começa pelo primeiro. No escore de propensão, as covariáveis a
#'   equilibrar.
#' param: grupo_aleatorio | Conjunto das observações | column |  | help=Para observações que não
#'   são independentes: participante com várias sessões, centro, aparelho, ninhada. Vazio, todas
#'   contam como independentes.
#' param: exposicao | Exposição | column |  | help=Só para contagens: o tempo ou a quantidade
#'   observada em cada linha. Entra como log(exposição), e as contagens viram taxas. Sem ela são
#'   comparadas as contagens brutas.
#' param: familia_contagem | Distribuição das contagens | select | auto | options=auto:Automática, poisson:Poisson, binomial_negativa:Binomial
#'   negativa, help=A binomial negativa serve quando as contagens variam mais do que a de Poisson
#'   permite (sobredispersão). A dispersão é sempre medida e mostrada.
#' param: tempo | Tempo de seguimento | column |  | help=Só para tempo até o evento, em qualquer unidade:
#'   ela aparece apenas nos rótulos.
#' param: empates | Eventos no mesmo tempo | select | efron | options=efron:Efron, breslow:Breslow, exact:Exato,
#'   help=Como o modelo de Cox trata empates. Efron serve quase sempre. O teste de escore do método
#'   exato reproduz a estatística do log-rank.
#' param: tratamento | Tratamento | column |  | help=Só para o escore de propensão: coluna com os
#'   dois grupos que se comparam, como “sim” e “não” ou “tratado” e “controle”. O resultado diz
#'   qual contou como tratado.
#' param: estimando | Efeito estimado | select | ate | options=ate:Efeito médio na população
#'   inteira (ATE), att:Efeito médio nos tratados (ATT), help=Só para o escore de propensão. Nos
#'   tratados, só os controles recebem novos pesos.
#' param: pareamento | Pareamento | select | nenhum | options=nenhum:Nenhum, só ponderação, vizinho:Vizinho
#'   mais próximo, um para um, sem reposição, help=Só para o escore de propensão. Cada tratado
#'   recebe o controle mais próximo ainda livre; quem não tem par dentro do calibre fica de fora, e
#'   o resultado conta quantos.
#' param: calibre | Calibre do pareamento | number | 0.2 | min=0.01, max=2, step=0.05, help=Maior
#'   distância aceita em um par, em desvios-padrão do logit do escore. Só para o escore de
#'   propensão com pareamento. Fonte: Austin (2011).
#' param: alfa | Alfa | number | 0.05 | min=0.001, max=0.2, step=0.005, help=Os intervalos são os
#'   de 1 − α: com 0,05, de 95%.
#' tags: regressão logística, contagens, sobrevida, Kaplan-Meier, Cox, escore de propensão, tabela
#' estimatedTime: poucos segundos
#' references: Cox DR. Regression models and life-tables. J R Stat Soc B. 1972;34(2):187-220.
#' references: Grambsch PM, Therneau TM. Proportional hazards tests and diagnostics based on weighted residuals. Biometrika. 1994;81(3):515-526.
#' references: Austin PC. An introduction to propensity score methods for reducing the effects of confounding in observational studies. Multivariate Behav Res. 2011;46(3):399-424.
#' references: Austin PC. Optimal caliper widths for propensity-score matching when estimating differences in means and differences in proportions in observational studies. Pharm Stat. 2011;10(2):150-161.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  data <- tv_read_measures(tv_file())
  predictors <- tv_columns(data, "preditores")
  used <- unlist(lapply(c("desfecho", "tempo", "exposicao", "tratamento"), function(name) tv_columns(data, name)))
  data <- tv_with_categories(tv_without_codes(data, c(used, predictors)), predictors)
  outcome <- tv_columns(data, "desfecho")
  if (length(outcome) && tv_param("analise") != "glmm_contagem") {
    time <- if (tv_param("analise") != "glmm_binario") tv_columns(data, "tempo")
    data <- tv_marked_events(data, outcome, time, tv_read_table(tv_file())[[outcome]][as.integer(rownames(data))])
  }
  switch(tv_param("analise"),
    glmm_binario = regress(data, "binomial"), glmm_contagem = regress(data, "poisson"),
    sobrevida = regress(data, "cox"), escore_propensao = compare_treatments(data)
  )
}

# What people call the three kinds of outcome, and the ratio that compares them.
RATIOS <- c(binomial = "Razão de chances", poisson = "Razão de taxas", cox = "Hazard ratio")
MULTIPLIED <- c(binomial = "as chances", poisson = "a taxa", cox = "o risco a cada instante")

# --- Input ---

# The column chosen in a parameter that this analysis can't do without.
needed <- function(data, parameter, label, ...) {
  column <- tv_columns(data, parameter, ...)
  if (is.null(column)) tv_fail("Esta análise precisa do parâmetro “", label, "”. Preencha-o e execute de novo.")
  column
}

# An outcome: list(kind, column, y, time, exposure, event), with a value for each row of the table, and the columns that
# it needs.
read_outcome <- function(data, kind) {
  column <- needed(data, "desfecho", "Desfecho", numeric = kind == "poisson")
  outcome <- list(kind = kind, column = column, columns = column)
  if (kind == "poisson") {
    outcome$y <- data[[column]]
    odd <- outcome$y[!is.na(outcome$y) & (outcome$y < 0 | outcome$y != round(outcome$y))]
    if (length(odd)) {
      tv_fail(
        "Uma contagem tem só inteiros a partir de 0, e “", column, "” tem ", tv_number(odd[1]),
        ". Escolha outra coluna."
      )
    }
    exposure <- tv_columns(data, "exposicao", numeric = TRUE)
    if (is.null(exposure)) {
      tv_warn(
        "Sem a coluna de exposição são comparadas as contagens brutas: isso só vale se todos foram observados por ",
        "igual."
      )
      outcome$exposure <- rep(1, nrow(data))
    } else {
      outcome$exposure <- data[[exposure]]
      if (any(outcome$exposure <= 0, na.rm = TRUE)) {
        tv_fail(
          "A exposição precisa ser maior que 0 em todas as linhas. Corrija “", exposure, "” ou tire essas linhas."
        )
      }
      outcome$columns <- c(column, exposure)
    }
    return(outcome)
  }
  if (kind == "cox") {
    time <- needed(data, "tempo", "Tempo de seguimento", numeric = TRUE)
    if (any(data[[time]] < 0, na.rm = TRUE)) {
      tv_fail("“", time, "” tem tempos negativos. Corrija a tabela e execute de novo.")
    }
    outcome$time <- data[[time]]
    outcome$time_name <- time
    outcome$columns <- c(column, time)
  }
  complete <- stats::complete.cases(data[outcome$columns])
  labels <- tv_labels(data[[column]])
  outcome$event <- event_level(data[complete, , drop = FALSE], column, kind == "cox")
  outcome$y <- labels == outcome$event
  others <- sort(table(labels[complete & !outcome$y]), decreasing = TRUE)
  if (length(others) > 1) {
    outcome$others <- paste0(
      "Os outros valores contam como ", if (kind == "cox") "censurados" else "sem o evento", ": ",
      tv_listed(paste0("“", names(others), "” (", others, ")"), 10), "."
    )
  }
  outcome
}

# The value that counts as the event: the chosen one, or the one that tells itself, or the second of the two.
event_level <- function(data, column, censored) {
  levels <- unique(tv_labels(sort(data[[column]])))
  if (length(levels) == 0) tv_fail("Nenhuma linha tem valor em “", column, "”. Confira a coluna escolhida.")
  chosen <- tv_param("nivel_positivo")
  if (!is.null(chosen)) {
    found <- c(levels[levels == chosen], levels[tolower(levels) == tolower(chosen)])
    if (length(found)) return(found[1])
    tv_fail("“", column, "” não tem o valor “", chosen, "”. Escolha entre: ", tv_listed(levels, 10), ".")
  }
  # Everybody may have had the event before anybody was lost, or nobody; and some may have been lost beside the living.
  found <- if (censored) tv_event_level(data, column)
  if (length(levels) != 2 && is.null(found)) {
    tv_fail(
      "“", column, "” precisa ter dois níveis, com e sem o evento, e tem ", length(levels), ": ", tv_listed(levels, 6),
      if (length(levels) > 2) {
        paste0(
          ". Escreva em “Valor que conta como evento” qual deles é o evento, e os outros contam como ",
          if (censored) "censurados" else "sem ele", "; ou escolha outra coluna."
        )
      } else {
        ". Escolha outra coluna."
      }
    )
  }
  if (!censored) {
    classes <- tv_two_classes(data, column)
    if (!classes$sure) {
      tv_warn(
        "Os valores de “", column, "” não dizem qual deles é o evento. Contei “", classes$yes, "”; se for “", classes$no,
        "”, escreva-o em “Valor que conta como evento”."
      )
    }
    return(classes$yes)
  }
  if (!found$sure && length(levels) == 1 && found$event == "1") {
    tv_warn_first(
      "“", column, "” tem 1 em todas as linhas, e contei isso como o evento. Se nesta tabela 1 quer dizer censurado, ",
      "ninguém teve o evento e o resultado não vale."
    )
  } else if (!found$sure && length(levels) == 2) {
    tv_warn_first(
      "Em “", column, "”, “", found$event, "” contou como o evento e “", found$other, "” como censurado. Se aqui “", found$other,
      "” é o evento, escreva-o em “Valor que conta como evento” e execute de novo."
    )
  }
  found$event
}

event_sentence <- function(outcome) {
  if (!is.null(outcome$event)) c(paste0("O evento é “", outcome$column, " = ", outcome$event, "”."), outcome$others)
}

only <- function(outcome, rows) {
  for (part in intersect(c("y", "time", "exposure"), names(outcome))) outcome[[part]] <- outcome[[part]][rows]
  outcome
}

# The rows with a value in all columns.
complete_rows <- function(data, columns) {
  complete <- stats::complete.cases(data[unique(columns)])
  if (!all(complete)) {
    tv_warn(sum(!complete), " de ", length(complete), " linhas ficaram de fora por falta de algum valor.")
  }
  if (!any(complete)) tv_fail("Nenhuma linha tem valor em todas estas colunas: ", tv_enumeration(unique(columns)), ".")
  which(complete)
}

# The clusters of the rows, or NULL.
clusters_of <- function(data) {
  column <- tv_columns(data, "grupo_aleatorio")
  if (is.null(column)) return(NULL)
  cluster <- tv_people(data, column)
  count <- length(unique(cluster))
  if (count < 2 || count == length(cluster)) {
    tv_fail(
      "“", column, "” ", if (count < 2) "tem um valor só" else "tem um valor diferente em cada linha",
      ", e não forma conjuntos de observações. Deixe o parâmetro vazio ou escolha outra coluna."
    )
  }
  if (count < 5) {
    tv_warn(
      "Com só ", count, " conjuntos em “", column, "” mal se sabe quanto eles diferem. Leia os intervalos com cautela."
    )
  }
  cluster
}

# Rows of one person must be a cluster, or lie within one where the errors allow for all that happens there ("robust").
warn_of_people <- function(data, cluster, robust) {
  column <- tv_person_column(data)
  if (!is.null(cluster) && !is.null(column)) {
    person <- tv_people(data, column)
    within <- !anyDuplicated(unique(cbind(person, cluster))[, 1])
    if (within && (robust || length(unique(person)) == length(unique(cluster)))) return(invisible())
  }
  if (!is.null(cluster) && is.null(column)) return(invisible())
  tv_warn_repeated(data, column = column, then = paste0(
    ", e cada linha conta como se fosse de outra: o acaso passa por achado bem mais vezes do que deveria. Escolha “", column,
    "” em “Conjunto das observações” e execute de novo."
  ))
}

# Cases who were matched to their controls: a column names the sets, and nearly each set has one case.
warn_of_matched_sets <- function(data, outcome, predictors) {
  sets <- Filter(function(name) {
    set <- factor(data[[name]])
    size <- tabulate(set, nlevels(set))
    nlevels(set) >= 10 && mean(size > 1 & tapply(outcome$y, set, sum) == 1) >= 0.9
  }, setdiff(names(data), c(outcome$columns, predictors)))
  if (length(sets) == 0) return(invisible())
  tv_warn_first(
    "Os conjuntos de “", sets[1], "” são pareados: cada um tem um caso e os controles dele. Esta regressão não conta com o ",
    "pareamento e subestima o efeito, às vezes pela metade. Use uma regressão logística condicional, como a função clogit do pacote ",
    "survival do R."
  )
}

# --- Regression ---

fit_outcome <- function(outcome, x, weights = NULL, cluster = NULL, family = outcome$kind) {
  if (outcome$kind == "cox") {
    ties <- tv_param("empates")
    if (ties == "exact" && (!is.null(weights) || !is.null(cluster))) ties <- "efron"
    return(tv_cox(outcome$time, outcome$y, x, ties, weights, cluster))
  }
  tv_fit_outcome(outcome$y, x, family, if (!is.null(outcome$exposure)) log(outcome$exposure), weights, cluster)
}

# Such a fit, with errors that allow for few clusters: "rows" tells which rows it has, and "again" fits some of them.
allow_for_few <- function(fit, cluster, again) {
  count <- length(unique(cluster))
  # Beyond, robust errors do, and so many fits would take long.
  if (count > 100 || any(fit$infinite)) return(fit)
  variance <- tv_left_out_variance(fit$coefficients, cluster, again)
  if (is.null(variance)) {
    tv_warn_first(
      "Há um efeito que só um dos conjuntos de “", tv_param("grupo_aleatorio"), "” deixa estimar: os intervalos e os valores de p saem ",
      "pequenos demais. Junte categorias raras ou tire esse preditor."
    )
    return(fit)
  }
  utils::modifyList(fit, list(variance = variance, df = rep(count - 1, length(fit$coefficients)), left_out = TRUE))
}

regress <- function(data, kind) {
  outcome <- read_outcome(data, kind)
  predictors <- unique(if (kind == "cox") tv_columns(data, "preditores") else needed(data, "preditores", "Preditores"))
  again <- intersect(predictors, c(outcome$columns, tv_param("grupo_aleatorio")))
  if (length(again)) tv_fail("“", again[1], "” já tem outro papel nesta análise. Tire-a dos preditores.")
  total <- nrow(data)
  rows <- complete_rows(data, c(outcome$columns, predictors, tv_columns(data, "grupo_aleatorio")))
  data <- data[rows, , drop = FALSE]
  outcome <- only(outcome, rows)
  cluster <- clusters_of(data)
  check_outcome(outcome)
  warn_of_people(data, cluster, kind == "cox")
  if (kind == "binomial") warn_of_matched_sets(data, outcome, predictors)
  tv_log("Analisando “", outcome$column, "” em ", nrow(data), " linhas.")

  if (is.null(predictors)) return(show_all_together(outcome, total))
  design <- tv_predictors(data, predictors)
  unit <- tv_telling_units(design$x)
  design$x <- sweep(design$x, 2, unit, "/")
  design$label <- tv_with_unit(design$label, unit)
  few <- if (kind == "poisson") Inf else min(sum(outcome$y), if (kind == "binomial") sum(!outcome$y) else Inf)
  if (few / ncol(design$x) < 10) {
    tv_warn(
      if (kind == "cox") "Eventos: " else "Linhas no desfecho mais raro: ", few, "; coeficientes: ", ncol(design$x),
      ". Com menos de 10 para cada coeficiente as estimativas são instáveis: prefira menos preditores."
    )
  }
  model <- choose_model(outcome, design, cluster, length(grouping(data, predictors)) > 0)
  tell_deciding_row(data, outcome, design, cluster, model)
  told <- told_of(model$name, nrow(data), total)
  ratios <- ratios_of(model$fit, design$label)
  tests <- do.call(rbind, lapply(predictors, function(name) test_of(name, model, design)))
  warn_of_infinite(ratios, model$fit$infinite, kind)

  # A category of few people may have none.
  own <- ratios[design$of == predictors[1], ]
  show_ratio(own[order(is.na(own$estimate))[1], ], RATIOS[[kind]])
  if (!is.na(tests$p[1])) tv_metric("Valor de p", tests$p[1], description = paste0(predictors[1], "; ", tests$Teste[1]))
  if (kind == "poisson") {
    tv_metric("Dispersão de Pearson", model$dispersion, description = "1 é o que a distribuição de Poisson espera")
  }
  if (kind == "cox") tv_metric("Eventos", sum(outcome$y))
  tv_metric("Observações", nrow(data), description = tv_out_of(nrow(data), total))
  sentences <- c(
    event_sentence(outcome), sentences_of(ratios, kind, design),
    paste0(
      "Testes de cada preditor (", tests$Teste[1], "): ", paste0(tests$Preditor, ", ", p_of(tests$p), collapse = "; "),
      "."
    ),
    model$sentences
  )
  curves <- NULL
  if (kind == "cox") {
    curves <- curves_by(data, outcome, predictors)
    sentences <- c(sentences, vapply(curves, `[[`, "", "sentence"))
    if (length(curves) && !is.null(cluster)) {
      sentences <- c(
        sentences, "O log-rank conta as observações como independentes; com conjuntos, prefira os testes da regressão."
      )
    }
    moved <- which(model$fit$proportional < 0.05 & !model$fit$infinite)
    if (length(moved)) {
      tv_warn(
        "O efeito muda ao longo do tempo (riscos não proporcionais) em: ", paste(design$label[moved], collapse = "; "),
        ". O hazard ratio é uma média desse efeito; olhe também as curvas."
      )
    }
  }
  tv_text("Resultado", sentences)
  tv_text("Para a seção de métodos", c(model$methods, told))
  draw_ratios(RATIOS[[kind]], ratios, told)
  of_curves <- told_of("Kaplan-Meier e log-rank", nrow(data), total)
  for (each in curves) plot_curves(paste("Sobrevida por", each$name), each$curves, outcome, of_curves)
  table <- ratio_table(ratios, RATIOS[[kind]])
  if (kind == "cox") table$`p de riscos proporcionais` <- model$fit$proportional
  tv_table(paste0(RATIOS[[kind]], " de cada preditor"), table, told)
  tv_table("Teste de cada preditor", tests, told)
  if (kind != "cox") tv_table("Desfecho por categoria", observed(data, outcome, predictors), told)
  if (length(curves)) {
    tv_table("Teste de log-rank", do.call(rbind, lapply(curves, `[[`, "test")), of_curves)
    tv_table("Curvas de Kaplan-Meier", do.call(rbind, lapply(curves, function(each) {
      coded <- startsWith(names(each$curves), paste(each$name, "= "))
      curve_table(stats::setNames(each$curves, paste0(if (!all(coded)) paste0(each$name, ": "), names(each$curves))), outcome)
    })), of_curves)
  }
}

tell_deciding_row <- function(data, outcome, design, cluster, model) {
  family <- if (is.finite(c(model$fit$theta, Inf)[1])) "negative" else outcome$kind
  ratio <- RATIOS[[outcome$kind]]
  tv_tell_deciding_case(data, design$x, outcome$columns, function(rows) {
    x <- design$x[rows, , drop = FALSE]
    part <- only(outcome, rows)
    if (is.null(cluster) || outcome$kind == "cox") return(fit_outcome(part, x, cluster = cluster[rows], family = family))
    tv_fit_clustered_outcome(part$y, x, family, cluster[rows], if (!is.null(part$exposure)) log(part$exposure))
  }, if (outcome$kind == "cox") "o hazard ratio" else paste("a", tolower(ratio)), exp)
}

check_outcome <- function(outcome) {
  if (outcome$kind == "cox" && !any(outcome$y)) {
    tv_fail("Ninguém teve o evento, então não há o que analisar. Confira “", outcome$column, "”.")
  }
  if (outcome$kind != "cox" && length(unique(outcome$y)) < 2) {
    tv_fail("“", outcome$column, "” tem um valor só nas linhas completas, então não há o que analisar.")
  }
}

told_of <- function(model, used, total) {
  paste0(model, "; ", used, " linhas; de fora: ", total - used, " de ", total, ".")
}

# The model that suits the outcome: list(fit, name, methods, sentences, likelihood). "likelihood" refits without some
# columns; it is missing where the fit allows only Wald's test. "curves" says whether there are some beside a Cox regression.
choose_model <- function(outcome, design, cluster, curves) {
  column <- tv_param("grupo_aleatorio")
  if (outcome$kind == "cox") {
    fit <- fit_outcome(outcome, design$x, cluster = cluster)
    if (!is.null(cluster)) {
      fit <- allow_for_few(fit, cluster, function(rows) {
        fit_outcome(only(outcome, rows), design$x[rows, , drop = FALSE], cluster = cluster[rows])
      })
    }
    ties <- tv_param("empates")
    if (ties == "exact" && !is.null(cluster)) {
      tv_warn("O método exato não aceita conjuntos de observações, e os empates foram tratados pelo de Efron.")
      ties <- "efron"
    }
    return(list(
      fit = fit, name = "Regressão de Cox",
      likelihood = if (is.null(cluster)) {
        function(x) if (ncol(x)) fit_outcome(outcome, x)$loglik[2] else fit$loglik[1]
      },
      methods = paste0(
        "O tempo até “", outcome$column, " = ", outcome$event,
        "” foi analisado com ", if (curves) "curvas de Kaplan-Meier, o teste de log-rank e ", "uma regressão de Cox (R ",
        getRversion(), ", empates pelo método ",
        c(efron = "de Efron", breslow = "de Breslow", exact = "exato")[[ties]], ")",
        if (!is.null(cluster)) paste0(", com erros robustos à dependência dentro de “", column, "”", few_told(fit)), "."
      )
    ))
  }

  offset <- if (!is.null(outcome$exposure)) log(outcome$exposure)
  if (!is.null(cluster)) {
    same <- apply(design$x, 2, function(column) all(column == stats::ave(column, cluster)))
    if (length(unique(cluster)) < 2 + sum(same)) {
      tv_fail(
        "Os conjuntos de “", column, "” são poucos (", length(unique(cluster)), ") para separar o que os distingue do efeito de quem não varia ",
        "dentro deles: ", paste(design$label[same], collapse = "; "), ". Tire esses preditores ou inclua mais conjuntos."
      )
    }
    # Then clusters seem to differ without end, and everything else is told in their terms.
    if (outcome$kind == "binomial" && all(outcome$y == stats::ave(outcome$y + 0, cluster))) {
      tv_fail(
        "“", outcome$column, "” não muda dentro de nenhum conjunto de “", column, "”, e assim as linhas de um conjunto valem por uma. ",
        "Deixe uma linha de cada conjunto, sem esse parâmetro, e execute de novo."
      )
    }
    endless <- fit_outcome(outcome, design$x)$infinite
    if (any(endless)) {
      tv_fail(
        "Estes preditores separam por completo o desfecho, e com conjuntos de observações o modelo não se ajusta: ",
        paste(design$label[endless], collapse = "; "), ". Junte categorias ou tire-os."
      )
    }
    tv_require("lme4")
  }
  fit <- function(x, family) {
    if (is.null(cluster)) return(fit_outcome(outcome, x, family = family))
    tv_fit_clustered_outcome(outcome$y, x, family, cluster, offset)
  }
  family <- outcome$kind
  found <- fit(design$x, family)
  dispersion <- found$dispersion
  sentences <- NULL
  too_wide <- FALSE
  if (family == "poisson") {
    too_wide <- stats::pchisq(dispersion * found$free, found$free, lower.tail = FALSE) < 0.05
    chosen <- tv_param("familia_contagem")
    if (chosen == "binomial_negativa" || (chosen == "auto" && too_wide)) {
      family <- "negative"
      found <- fit(design$x, family)
    } else if (too_wide) {
      tv_warn(
        "As contagens variam mais do que a distribuição de Poisson permite, e os intervalos saem estreitos demais. ",
        "Prefira a binomial negativa."
      )
    }
    sentences <- paste0(
      "As contagens variam ", tv_number(dispersion), " vezes o que a distribuição de Poisson espera, e o modelo é ",
      if (family == "negative") "o binomial negativo." else "o de Poisson."
    )
  }
  if (!is.null(cluster)) {
    if (!found$converged) {
      tv_warn("O ajuste não convergiu bem, e as estimativas são incertas. Use menos preditores ou junte categorias raras.")
    }
    gain <- 2 * (found$loglik - fit_outcome(outcome, design$x, family = family)$loglik)
    # A standard deviation can't lie below 0, and chance alone puts it there in half of the studies.
    p <- if (gain < 1e-6) 1 else stats::pchisq(gain, 1, lower.tail = FALSE) / 2
    spread <- paste0("desvio-padrão de ", tv_number(round(found$spread, 3)), " em escala logarítmica, ", tv_p(p))
    sentences <- c(sentences, if (too_wide && family == "poisson") {
      # What varies from row to row would pass for a difference between clusters.
      paste0("Com a distribuição de Poisson não se sabe se os conjuntos de “", column, "” diferem: isso pede a binomial negativa.")
    } else if (p < 0.05) {
      paste0(
        "Os conjuntos de “", column, "” diferem (", spread, "): um conjunto típico multiplica ou divide ",
        MULTIPLIED[[outcome$kind]], " por ", tv_number(exp(found$spread)), "."
      )
    } else {
      paste0("Não se mostrou que os conjuntos de “", column, "” difiram (", spread, ").")
    })
  }
  name <- c(binomial = "logística", poisson = "de Poisson", negative = "binomial negativa")[[family]]
  list(
    fit = found, dispersion = dispersion, sentences = sentences,
    name = paste0("Regressão ", name, if (!is.null(cluster)) " com efeito aleatório"),
    likelihood = if (is.null(cluster)) function(x) fit(x, family)$loglik,
    methods = paste0(
      "“", outcome$column, "”", if (!is.null(outcome$event)) paste0(" (evento: “", outcome$event, "”)"),
      " foi analisado com uma regressão ", name, " (R ", getRversion(),
      if (!is.null(cluster)) paste0(", lme4 ", utils::packageVersion("lme4")), ")",
      if (length(outcome$columns) > 1) paste0(", com o logaritmo de “", outcome$columns[2], "” como offset"),
      if (!is.null(cluster)) paste0(", com intercepto aleatório por “", column, "”"), few_told(found), "."
    )
  )
}

# Ratios with their intervals; those that have no end keep neither.
ratios_of <- function(fit, label) {
  error <- sqrt(diag(fit$variance))
  df <- if (is.null(fit$df)) Inf else fit$df
  reach <- stats::qt(1 - tv_param("alfa") / 2, df) * error
  estimate <- ifelse(fit$infinite, NA, fit$coefficients)
  data.frame(
    label, estimate = exp(estimate), low = exp(estimate - reach), high = exp(estimate + reach),
    p = 2 * stats::pt(-abs(estimate / error), df), row.names = NULL
  )
}

# Whether a predictor matters, all its categories together: by the likelihood without it, else by Wald's test.
test_of <- function(name, model, design) {
  own <- design$of == name
  df <- sum(own)
  if (!is.null(model$likelihood)) {
    full <- utils::tail(model$fit$loglik, 1)
    statistic <- 2 * max(0, full - model$likelihood(design$x[, !own, drop = FALSE]))
  } else {
    coefficients <- model$fit$coefficients[own]
    statistic <- if (any(model$fit$infinite[own])) {
      NA
    } else {
      sum(coefficients * solve(model$fit$variance[own, own, drop = FALSE], coefficients))
    }
  }
  table <- data.frame(
    Preditor = name, Teste = if (is.null(model$likelihood)) "Wald" else "razão de verossimilhança",
    `Qui-quadrado` = statistic, `Graus de liberdade` = df, p = stats::pchisq(statistic, df, lower.tail = FALSE),
    check.names = FALSE
  )
  if (is.null(model$fit$df)) return(table)
  error <- min(model$fit$df[own])
  table$`Graus de liberdade do erro` <- if (is.finite(error)) error else NA
  if (is.finite(error)) {
    # Variances from leaving out clusters are uncertain each for itself (Hotelling), those of a mixed model all alike.
    left <- if (isTRUE(model$fit$left_out)) error - df + 1 else error
    table$p <- if (left > 0) stats::pf(statistic / df * left / error, df, left, lower.tail = FALSE) else NA
  }
  table[c(1:4, 6, 5)]
}

warn_of_infinite <- function(ratios, infinite, kind) {
  if (!any(infinite)) return(invisible())
  tv_warn(
    "Não há estimativa de ", tolower(RATIOS[[kind]]), " para: ", paste(ratios$label[infinite], collapse = "; "),
    ". Esses preditores separam por completo o desfecho (uma categoria em que ninguém, ou todos, tiveram o evento), e ",
    "a razão cresceria sem fim. Junte categorias ou descreva essa diferença com a tabela."
  )
}

# How the errors allow for few clusters, for the methods section.
few_told <- function(fit) {
  if (!is.null(fit$df) && min(fit$df) < 200) {
    paste0(
      "; para contar com os poucos conjuntos, ", if (isTRUE(fit$left_out)) "os erros vêm de deixar de fora um por vez, e ",
      "os valores de p e os intervalos vêm da distribuição t (", tv_number(min(fit$df)), " graus de liberdade",
      if (max(fit$df) > min(fit$df)) " ou mais", ")"
    )
  }
}

interval_name <- function() paste0("IC ", tv_number(100 * (1 - tv_param("alfa"))), "%")

show_ratio <- function(ratio, title) {
  value <- if (is.na(ratio$estimate)) "sem estimativa" else ratio$estimate
  tv_metric(title, value, description = paste(c(ratio$label, tv_interval(ratio, interval_name(), TRUE)), collapse = "; "))
}

sentences_of <- function(ratios, kind, design = NULL) {
  shown <- utils::head(ratios[!is.na(ratios$estimate), ], 8)
  sentences <- vapply(seq_len(nrow(shown)), function(i) {
    category <- grepl(" contra ", shown$label[i], fixed = TRUE)
    values <- sort(unique(design$x[, match(shown$label[i], design$label)]))
    # Of 0 and 1 nobody thinks as of units.
    step <- if (length(values) == 2 && diff(values) == 1) paste0(": ", values[2], " contra ", values[1]) else if (shown$label[i] %in% design$of) ", por unidade"
    # Of volumes in mm³ a unit changes little: the ratio has the digits that its interval tells.
    digits <- min(12, max(3, 1 - floor(log10(log(shown$high[i] / shown$low[i]))), na.rm = TRUE))
    paste0(
      shown$label[i], if (!category) step, ": multiplica ", MULTIPLIED[[kind]], " por ",
      tv_number(shown$estimate[i], digits), " (", tv_interval(shown[i, ], interval_name(), TRUE), ")."
    )
  }, "")
  c(sentences, if (nrow(ratios) > 8) "Os outros preditores estão na tabela.")
}

ratio_table <- function(ratios, name) {
  table <- data.frame(ratios$label, ratios$estimate, ratios$low, ratios$high, ratios$p)
  stats::setNames(table, c("Preditor", name, paste(interval_name(), c("de", "até")), "p (Wald)"))
}

p_of <- function(p) ifelse(is.na(p), "sem teste", tv_p(p))

draw_ratios <- function(name, ratios, told) {
  known <- ratios[is.finite(ratios$high) & ratios$low > 0, ]
  if (nrow(known) == 0) return(invisible())
  tv_plot_rows(
    paste0(name, " com intervalo"), abs(log(known$estimate)), "as razões mais distantes de 1",
    function(shown) {
      tv_draw_intervals(
        known$label[shown], known$estimate[shown], known$low[shown], known$high[shown],
        paste0(name, " (", interval_name(), ")"), 1, ratios = TRUE
      )
    },
    0.4, description = told
  )
}

# Odds or rates as they were seen, in all rows and in each category.
observed <- function(data, outcome, predictors) {
  categories <- predictors[!predictors %in% tv_numeric_cols(data)]
  parts <- c(list(todos = seq_len(nrow(data))), unlist(lapply(categories, function(name) {
    rows <- split(seq_len(nrow(data)), tv_labels(data[[name]]))
    stats::setNames(rows, paste0(name, ": ", names(rows)))
  }), recursive = FALSE))
  sum_of <- function(values) vapply(parts, function(rows) sum(values[rows]), 0, USE.NAMES = FALSE)
  table <- data.frame(Categoria = names(parts), Linhas = lengths(parts, FALSE))
  if (outcome$kind == "binomial") {
    table$Eventos <- sum_of(outcome$y)
    table$Proporção <- table$Eventos / table$Linhas
    table$Chances <- table$Eventos / (table$Linhas - table$Eventos)
  } else {
    table$Contagem <- sum_of(outcome$y)
    table$Exposição <- sum_of(outcome$exposure)
    table$Taxa <- table$Contagem / table$Exposição
  }
  table
}

# --- Survival curves ---

# Without predictors there is one curve.
show_all_together <- function(outcome, total) {
  told <- told_of("Kaplan-Meier", length(outcome$y), total)
  curves <- list(todos = tv_survival_curve(outcome$time, outcome$y, 1 - tv_param("alfa")))
  median <- tv_median_time(curves$todos)
  reached <- !is.na(median[["estimate"]])
  tv_metric(
    "Tempo mediano", if (reached) median[["estimate"]] else "não alcançado",
    description = paste(c(outcome$time_name, tv_interval(median, interval_name())), collapse = "; ")
  )
  tv_metric("Eventos", sum(outcome$y))
  tv_metric("Observações", length(outcome$y), description = tv_out_of(length(outcome$y), total))
  tv_text("Resultado", c(event_sentence(outcome), if (reached) {
    paste0("Estima-se que metade tenha o evento até ", tv_number(median[["estimate"]]), ", na unidade de “", outcome$time_name, "”.")
  } else {
    "Mais da metade não teve o evento durante o seguimento, e por isso não há tempo mediano."
  }))
  tv_text("Para a seção de métodos", c(
    paste0(
      "O tempo até “", outcome$column, " = ", outcome$event, "” foi descrito com a curva de Kaplan-Meier (R ",
      getRversion(), ")."
    ),
    told
  ))
  plot_curves("Curva de sobrevida", curves, outcome, told)
  tv_table("Curvas de Kaplan-Meier", curve_table(curves, outcome), told)
}

# The predictors that sort people into groups: texts, and codes such as 1 and 2.
grouping <- function(data, predictors) {
  Filter(function(name) !is.numeric(data[[name]]) || length(unique(data[[name]])) == 2, predictors)
}

# The curves of each group of these predictors (three of them at most), with their log-rank test.
curves_by <- function(data, outcome, predictors) {
  lapply(utils::head(grouping(data, predictors), 3), function(name) {
    group <- tv_labels(data[[name]])
    curves <- lapply(tv_split_groups(seq_along(group), group, name), function(rows) {
      tv_survival_curve(outcome$time[rows], outcome$y[rows], 1 - tv_param("alfa"))
    })
    medians <- vapply(curves, function(curve) tv_median_time(curve)[["estimate"]], 0)
    test <- tv_log_rank(outcome$time, outcome$y, group)
    list(
      name = name, curves = curves,
      sentence = paste0(
        name, ": o tempo mediano até o evento é ",
        paste0(
          ifelse(is.na(medians), "maior que o seguimento", tv_number(medians)), " em “", names(curves), "”",
          collapse = ", "
        ),
        " (log-rank, χ²(", test$df, ") = ", tv_number(test$statistic), ", ", p_of(test$p), ")."
      ),
      test = data.frame(
        Preditor = name, `Qui-quadrado` = test$statistic, `Graus de liberdade` = test$df, p = test$p,
        check.names = FALSE
      )
    )
  })
}

curve_table <- function(curves, outcome) {
  table <- do.call(rbind, Map(function(name, curve) data.frame(name, curve), names(curves), curves))
  rownames(table) <- NULL
  stats::setNames(
    table, c("Curva", outcome$time_name, "Em risco", "Eventos", "Sobrevida", paste(interval_name(), c("de", "até")))
  )
}

# The taller, the more curves there are: each has a line of numbers below the axis.
plot_curves <- function(title, curves, outcome, told) {
  tv_plot(title, tv_draw_survival(curves, outcome$time_name), told, height = 5 + 0.25 * length(curves))
}

# --- Propensity score ---

compare_treatments <- function(data) {
  column <- needed(data, "tratamento", "Tratamento")
  predictors <- unique(needed(data, "preditores", "Preditores"))
  outcome <- treated_outcome(data)
  again <- intersect(predictors, c(column, outcome$columns))
  if (length(again)) tv_fail("“", again[1], "” já tem outro papel nesta análise. Tire-a dos preditores.")
  rows <- complete_rows(data, c(column, predictors, outcome$columns, tv_columns(data, "grupo_aleatorio")))
  used <- data[rows, , drop = FALSE]
  classes <- tv_two_classes(used, column)
  treated <- classes$is
  if (min(sum(treated), sum(!treated)) < 2) {
    tv_fail(
      "Para comparar são precisas pelo menos 2 pessoas em cada grupo de “", column, "”. Confira a coluna ou complete ",
      "a tabela."
    )
  }
  if (!classes$sure) {
    tv_warn(
      "Os valores de “", column, "” não dizem quem foi tratado. Contei “", classes$yes, "”; se foi “", classes$no,
      "”, escreva na tabela “sim” e “não” e execute de novo."
    )
  }
  names <- paste0(column, ": ", c(classes$yes, classes$no))
  design <- tv_predictors(used, predictors)
  cluster <- clusters_of(used)
  warn_of_people(used, cluster, TRUE)
  score <- tv_fit_outcome(treated, design$x, "binomial")
  if (any(score$infinite)) {
    tv_fail(
      "As covariáveis dizem por si quem foi tratado (", paste(design$label[score$infinite], collapse = "; "),
      "), e não há pessoas comparáveis nos dois grupos. Tire essa covariável ou restrinja a tabela a quem poderia ",
      "estar nos dois."
    )
  }

  matching <- tv_param("pareamento") == "vizinho"
  target <- if (matching) "att" else tv_param("estimando")
  pair <- if (matching) tv_match_pairs(score$fitted, treated, tv_param("calibre"))
  weights <- if (matching) as.numeric(!is.na(pair)) else tv_propensity_weights(score$fitted, treated, target)
  if (matching && sum(weights) < 6) {
    tv_fail("Só ", sum(weights) / 2, " pares couberam no calibre. Aumente o calibre, ou pondere em vez de parear.")
  }
  balance <- data.frame(
    label = design$label, before = tv_standardised_differences(design$x, treated),
    after = tv_standardised_differences(design$x, treated, weights), row.names = NULL
  )
  sizes <- sample_sizes(treated, weights, names)
  name <- if (matching) {
    paste0("Pareamento 1:1 pelo escore de propensão (", sum(weights) / 2, " pares)")
  } else {
    paste0("Ponderação pelo escore de propensão (", toupper(target), ")")
  }
  told <- told_of(name, sum(weights > 0), nrow(data))
  warn_of_balance(balance, sizes, matching)

  fit <- effect <- NULL
  if (!is.null(outcome)) {
    outcome <- only(outcome, rows)
    kept <- weights > 0
    check_outcome(only(outcome, kept))
    label <- sprintf("%s: %s contra %s", column, classes$yes, classes$no)
    units <- if (!is.null(cluster)) cluster else if (matching) pair else seq_along(treated)
    within <- function(rows) {
      rows <- which(kept)[rows]
      fit_outcome(only(outcome, rows), matrix(treated[rows] + 0, dimnames = list(NULL, label)), if (!matching) weights[rows], units[rows])
    }
    fit <- within(TRUE)
    if (!is.null(cluster)) fit <- allow_for_few(fit, cluster[kept], within)
    effect <- ratios_of(fit, label)
    warn_of_infinite(effect, fit$infinite, outcome$kind)
    show_ratio(effect, RATIOS[[outcome$kind]])
    if (!is.na(effect$p)) tv_metric("Valor de p", effect$p, description = "teste de Wald com erros robustos")
  }
  worst <- which.max(abs(balance$after))
  tv_metric(
    "Maior desequilíbrio depois", abs(balance$after[worst]), "desvios-padrão", description = balance$label[worst]
  )
  if (matching) tv_metric("Pares", sum(weights) / 2)
  tv_metric("Observações", sum(weights > 0), description = tv_out_of(sum(weights > 0), nrow(data)))
  tv_text("Resultado", c(
    event_sentence(outcome),
    paste0("Tratados são os de “", column, " = ", classes$yes, "”; a comparação é com “", classes$no, "”."),
    if (!is.null(effect)) sentences_of(effect, outcome$kind),
    paste0(
      "Antes, os grupos diferiam em até ", tv_number(max(abs(balance$before))), " desvios-padrão; depois, em até ",
      tv_number(abs(balance$after[worst])), "."
    ),
    if (matching) {
      paste0(
        sum(treated & is.na(pair)), " tratados e ", sum(!treated & is.na(pair)),
        " controles ficaram sem par. O efeito vale para os tratados que acharam par."
      )
    },
    "O escore só equilibra as covariáveis escolhidas: diferenças que não foram medidas continuam lá."
  ))
  tv_text(
    "Para a seção de métodos", c(methods_of(column, predictors, matching, target, outcome, !is.null(cluster), few_told(fit)), told)
  )

  draw_balance(balance, told)
  groups <- stats::setNames(list(score$fitted[treated], score$fitted[!treated]), names)
  tv_plot_groups("Escore de propensão por grupo", groups, "Probabilidade de tratamento")
  if (!is.null(effect)) tv_table("Efeito do tratamento", ratio_table(effect, RATIOS[[outcome$kind]]), told)
  tv_table("Equilíbrio das covariáveis", data.frame(
    Covariável = balance$label, `Diferença antes (desvios-padrão)` = balance$before,
    `Diferença depois (desvios-padrão)` = balance$after, check.names = FALSE
  ), told)
  tv_table("Tamanho dos grupos", sizes, told)
  everybody <- function(values) replace(rep(NA_real_, nrow(data)), rows, values)
  data$escore_propensao <- everybody(score$fitted)
  data$peso <- everybody(weights)
  if (matching) data$par <- everybody(pair)
  tv_table(
    "Tabela com escore e peso", data,
    "A tabela de entrada, para usar os pesos em outra análise. Linhas sem escore ficaram de fora."
  )
}

# The outcome that the treatment may change, if one was chosen: its columns tell its kind.
treated_outcome <- function(data) {
  column <- tv_columns(data, "desfecho")
  if (is.null(column)) return(NULL)
  if (!is.null(tv_param("tempo"))) return(read_outcome(data, "cox"))
  counts <- is.null(tv_param("nivel_positivo")) && is.numeric(data[[column]]) && length(unique(stats::na.omit(data[[column]]))) > 2
  read_outcome(data, if (counts || !is.null(tv_param("exposicao"))) "poisson" else "binomial")
}

# Of unequal weights few people carry most: they tell as much as so many with equal ones.
sample_sizes <- function(treated, weights, names) {
  parts <- list(weights[treated], weights[!treated])
  data.frame(
    Grupo = names, Linhas = lengths(parts), `Linhas usadas` = vapply(parts, function(w) sum(w > 0), 0),
    `Tamanho efetivo` = vapply(parts, function(w) sum(w)^2 / sum(w^2), 0), `Maior peso` = vapply(parts, max, 0),
    check.names = FALSE
  )
}

warn_of_balance <- function(balance, sizes, matching) {
  left <- abs(balance$after) > 0.1
  if (any(left)) {
    tv_warn(
      "Os grupos ainda diferem em mais de 0,1 desvio-padrão em: ", paste(balance$label[left], collapse = "; "),
      ". O efeito pode vir daí: reveja as covariáveis, ou ",
      if (matching) "diminua o calibre." else "tente o pareamento."
    )
  }
  thin <- sizes$`Tamanho efetivo` < 0.5 * sizes$`Linhas usadas`
  if (any(thin)) {
    tv_warn(
      "Poucas linhas carregam quase todo o peso em “", sizes$Grupo[thin][1], "”: valem como ",
      tv_number(sizes$`Tamanho efetivo`[thin][1], 2), " das ", sizes$`Linhas usadas`[thin][1],
      ". Os grupos se sobrepõem pouco."
    )
  }
}

methods_of <- function(column, predictors, matching, target, outcome, clustered, few) {
  paste0(
    "O escore de propensão de “", column, "” veio de uma regressão logística com ", tv_enumeration(predictors), " (R ",
    getRversion(), "). ",
    if (matching) {
      paste0(
        "Cada tratado, do maior escore ao menor, foi pareado 1:1 sem reposição ao controle mais próximo, com calibre ",
        "de ", tv_number(tv_param("calibre")), " desvios-padrão do logit do escore."
      )
    } else if (target == "ate") {
      "Cada pessoa pesou o inverso da probabilidade do tratamento que recebeu (ATE)."
    } else {
      "Os tratados pesaram 1, e os controles a chance de tratamento que o escore lhes dá (ATT)."
    },
    " O equilíbrio foi julgado por diferenças padronizadas, e não por valores de p.",
    if (!is.null(outcome)) {
      paste0(
        " O efeito em “", outcome$column, "” foi estimado por regressão ",
        c(binomial = "logística", poisson = "de Poisson", cox = "de Cox")[[outcome$kind]], ", com erros robustos",
        if (clustered) paste0(" à dependência dentro dos conjuntos", few) else if (matching) " à dependência dentro dos pares", "."
      )
    }
  )
}

draw_balance <- function(balance, told) {
  tv_plot_rows(
    "Equilíbrio antes e depois", abs(balance$before), "as covariáveis que mais diferiam",
    function(shown) {
      part <- balance[shown, ]
      rows <- rev(seq_len(nrow(part)))
      values <- abs(c(part$before, part$after))
      tv_frame_rows(part$label, c(0, max(values, 0.2)), "Diferença entre os grupos (desvios-padrão)")
      graphics::abline(v = 0.1, lty = 2, col = tv_palette()[5])
      graphics::segments(abs(part$before), rows, abs(part$after), rows, col = "#9aa7b8")
      graphics::points(abs(part$before), rows, pch = 1, cex = 1.3, lwd = 2, col = tv_palette()[2])
      graphics::points(abs(part$after), rows, pch = 16, cex = 1.3, col = tv_palette()[1])
      graphics::mtext("\u25cb antes   \u25cf depois", 3, 0.2, adj = 1, cex = 0.8 * graphics::par("cex"))
    },
    0.4, description = told
  )
}

tv_run(analysis())
