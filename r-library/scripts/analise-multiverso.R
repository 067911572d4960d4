#' id: analise-multiverso
#' title: Análise multiverso (curva de especificação)
#' summary: Compara dois grupos por regressão linear (ANCOVA, quando há covariáveis) com todas as
#'   escolhas analíticas declaradas antes de ver o resultado, e devolve a distribuição dos efeitos.
#'   Ramos que falham ficam à vista, e nenhuma especificação é eleita.
#' description: A mesma pergunta pode ser analisada de muitas formas defensáveis: com ou sem covariáveis, com ou sem valores extremos, em outra escala. Este cartão faz todas as que você declarar e mostra se a conclusão depende delas.
#' O efeito de cada especificação é o coeficiente do segundo grupo contra o primeiro em uma regressão linear. Quando há mais de um desfecho ou transformação, as unidades diferem, e os efeitos são mostrados em desvios-padrão do desfecho.
#' Junto da tabela pode entrar o plano selado que o aplicativo exporta. Dele vem a especificação confirmatória.
#' category: estatistica
#' inputs: table, json | 1 | 2 | Tabela CSV ou TSV com uma linha por participante e, se houver, o
#'   plano selado de pré-registro exportado pelo aplicativo
#' param: desfechos | Desfechos | columns |  | required=true, help=Cada coluna é um valor do eixo
#'   da medida: duas colunas dobram o número de especificações. Escolha medidas da mesma coisa, que
#'   mudem no mesmo sentido: a mediana junta todas.
#' param: grupo | Grupo | column |  | required=true, help=Coluna com duas categorias. O efeito é o
#'   da segunda contra a primeira; um grupo que se chama controle vem primeiro.
#' param: covariaveis | Covariáveis | columns |  | help=Candidatas a ajuste, como idade e
#'   escolaridade. Quais entram em cada especificação depende do eixo do ajuste. Vazio, nada é
#'   ajustado.
#' param: ajustes | Eixo do ajuste | select | incrementais | options=incrementais:Sem ajuste, cada
#'   covariável sozinha e todas juntas, nenhum_e_todas:Sem ajuste e com todas, todas:Só com todas, nenhum:Só
#'   sem ajuste, help=Com quais covariáveis a análise é repetida. Sem covariáveis declaradas este
#'   eixo tem um valor só.
#' param: transformacoes | Eixo da transformação | select | identidade | options=identidade:Só a
#'   escala original, identidade_log:Escala original e logaritmo, identidade_log_posto:Escala
#'   original, logaritmo e posto, help=Em que escalas o desfecho é analisado. O logaritmo pede
#'   valores positivos em todas as linhas usadas; onde isso falha, o ramo fica na tabela com o
#'   motivo.
#' param: extremos | Eixo dos valores extremos | select | nenhuma_3dp | options=nenhuma:Nenhuma
#'   regra, nenhuma_3dp:Nenhuma e 3 desvios-padrão, nenhuma_2dp_3dp:Nenhuma, 2 e 3 desvios-padrão, nenhuma_2dp_3dp_iqr:As
#'   mesmas e 1,5 vez o intervalo interquartil, help=Regras que retiram valores extremos do
#'   desfecho original, antes da transformação. Cada regra é um valor do eixo.
#' param: subamostra | Subamostras | column |  | help=Opcional: uma coluna de categorias, como o
#'   sexo ou o sítio. A análise é feita na amostra inteira e em cada categoria.
#' param: n_permutacoes | Permutações | integer | 1000 | min=0, max=20000, help=Quantas vezes os
#'   grupos são embaralhados entre os participantes e a curva inteira é recalculada, para dizer
#'   onde a mediana cairia sem nenhum efeito. O que as covariáveis dizem dos grupos não é
#'   embaralhado. Com 0 o teste não é feito, e isso fica registrado. Fonte: Simonsohn, Simmons &
#'   Nelson (2020).
#' param: confirmatoria | Especificação confirmatória | string |  | help=Só sem plano selado: pares
#'   eixo=valor separados por vírgula, como “ajuste=nenhum, extremos=3dp”. Os eixos são desfecho,
#'   ajuste, transformacao, extremos e subamostra, com os valores que a tabela mostra. Outro texto
#'   não marca nenhuma linha.
#' param: alfa | Alfa | number | 0.05 | min=0.0001, max=0.5, help=Serve só para contar as
#'   especificações com p abaixo dele. Nenhuma é destacada por isso.
#' param: seed | Semente | integer | 1 | min=0, max=1000000000, help=Fixa as permutações: a mesma
#'   tabela com a mesma semente dá os mesmos números.
#' tags: multiverso, curva de especificação, robustez, permutação, pré-registro, tabela
#' estimatedTime: poucos segundos
#' references: Steegen S, Tuerlinckx F, Gelman A, Vanpaemel W. Increasing transparency through a multiverse analysis. Perspect Psychol Sci. 2016;11(5):702-712.
#' references: Simonsohn U, Simmons JP, Nelson LD. Specification curve analysis. Nat Hum Behav. 2020;4(11):1208-1214.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

AXES <- c("desfecho", "ajuste", "transformacao", "extremos", "subamostra")

analysis <- function() {
  files <- tv_files()
  plans <- grepl("\\.json$", files, ignore.case = TRUE)
  if (sum(!plans) != 1) {
    tv_fail("Escolha uma tabela e, se houver, um plano selado (.json), e execute de novo.")
  }
  plan <- if (any(plans)) read_plan(files[plans])
  study <- read_study(tv_read_measures(files[!plans]))
  axes <- axes_of(study)
  count <- prod(lengths(axes))
  if (count > 10000) {
    tv_fail("As escolhas formam ", count, " especificações, e o limite é 10000. Escolha menos desfechos ou eixos.")
  }
  tv_log("Executando ", count, " especificações.")
  # The first axis changes most slowly.
  choices <- rev(do.call(expand.grid, c(rev(axes), stringsAsFactors = FALSE)))
  sets <- split(seq_len(count), choices[AXES != "transformacao"], drop = TRUE, sep = "\r")
  found <- do.call(rbind, lapply(sets, function(rows) fit_set(study, choices[rows, ])))
  found <- found[order(unlist(sets)), ]
  if (all(nzchar(found$failure))) {
    tv_fail("Nenhuma especificação pôde ser calculada. A primeira: ", found$failure[1], ". Mude as colunas escolhidas.")
  }
  # Effects in the outcome's own unit can be compared as long as it is the same one.
  study$own_unit <- length(axes$desfecho) == 1 && length(axes$transformacao) == 1
  found$effect <- found$coefficient / if (study$own_unit) 1 else found$spread
  done <- !nzchar(found$failure)
  tell_deciding(study, choices, sets, done)
  tv_warn_repeated(study$table)
  shuffled <- shuffle(study, choices, sets, done)
  confirmatory <- confirmatory_rows(choices, axes, plan)
  tell(study, axes, choices, found, shuffled, confirmatory, plan)
}

# --- Reading ---

# The people with a group: whether each is of the second one (case), the outcomes, the covariates as columns of a model,
# and the category of the subsamples.
read_study <- function(data) {
  outcomes <- unique(tv_columns(data, "desfechos", numeric = TRUE))
  group <- tv_columns(data, "grupo")
  covariates <- unique(tv_columns(data, "covariaveis"))
  part <- tv_columns(data, "subamostra")
  columns <- c(outcomes, group, covariates)
  again <- c(columns[duplicated(columns)], intersect(part, c(outcomes, group)))
  if (length(again)) {
    tv_fail("A coluna “", again[1], "” foi escolhida para dois papéis. Deixe-a em um só e execute de novo.")
  }
  data <- tv_with_categories(tv_without_codes(data, c(columns, part)), covariates)
  classes <- tv_two_classes(data, group)
  if (length(classes$no) == 0 || length(classes$yes) == 0) {
    tv_fail("A coluna “", group, "” tem um grupo só, e não há o que comparar. Escolha outra coluna.")
  }
  grouped <- !is.na(classes$is)
  if (!all(grouped)) {
    tv_warn("Linhas que ficaram de fora por não terem “", group, "”: ", sum(!grouped), " de ", length(grouped), ".")
  }
  data <- data[grouped, , drop = FALSE]
  label <- if (!is.null(part)) tv_labels(data[[part]])
  if (length(unique(label)) > 30) {
    tv_fail("“", part, "” tem ", length(unique(label)), " valores diferentes. Escolha uma com poucas categorias.")
  }
  gaps <- covariates[vapply(data[covariates], anyNA, NA)]
  if (length(gaps) && tv_param("ajustes") != "nenhum") {
    tv_warn(
      "Falta ", tv_enumeration(paste0("“", gaps, "”")), " a algumas pessoas. As especificações que ajustam por isso ",
      "usam menos gente; a tabela diz quantas."
    )
  }
  names <- c(classes$no, classes$yes)
  if (is.numeric(data[[group]])) names <- paste(group, "=", names)
  list(
    case = classes$is[grouped] + 0, groups = names, outcomes = data[outcomes], part = label,
    covariates = sapply(covariates, function(name) scale(tv_design(data, name), scale = FALSE), simplify = FALSE),
    people = nrow(data), rows = length(grouped), table = data, group = group
  )
}

# The values of each axis. The whole sample is called "todos", as all covariates are "todas".
axes_of <- function(study) {
  covariates <- names(study$covariates)
  each <- if (length(covariates) > 1) covariates
  all <- if (length(covariates)) "todas"
  rules <- strsplit(tv_param("extremos"), "_")[[1]]
  list(
    desfecho = names(study$outcomes),
    ajuste = if (is.null(all)) "nenhum" else switch(tv_param("ajustes"),
      nenhum = "nenhum", nenhum_e_todas = c("nenhum", all), todas = all, incrementais = c("nenhum", each, all)
    ),
    transformacao = strsplit(tv_param("transformacoes"), "_")[[1]],
    extremos = rules,
    subamostra = unique(c("todos", sort(unique(study$part))))
  )
}

# --- The curve ---

# What specifications that differ only in the transformation have in common: the people, an orthonormal basis of the
# covariates (basis), and a column for each transformed outcome (values) and for what the covariates leave of it (rest).
prepare <- function(study, choices) {
  choice <- choices[1, ]
  outcome <- study$outcomes[[choice$desfecho]]
  used <- switch(choice$ajuste, nenhum = NULL, todas = study$covariates, study$covariates[choice$ajuste])
  x <- do.call(cbind, c(list(rep(1, study$people)), unname(used)))
  inside <- !is.na(outcome) & stats::complete.cases(x)
  if (choice$subamostra != "todos") inside <- inside & study$part %in% choice$subamostra
  people <- which(inside)
  extreme <- is_extreme(outcome[people], choice$extremos)
  people <- people[!extreme]
  set <- list(people = people, extreme = sum(extreme))
  if (length(people) == 0) return(set)
  outcome <- outcome[people]
  found <- qr(x[people, , drop = FALSE])
  set$basis <- qr.Q(found)[, seq_len(found$rank), drop = FALSE]
  set$values <- vapply(choices$transformacao, function(name) {
    switch(name,
      identidade = outcome, log = if (all(outcome > 0)) log(outcome) else outcome * NA, posto = rank(outcome)
    )
  }, outcome)
  set$values <- matrix(set$values, length(people))
  set$rest <- set$values - set$basis %*% crossprod(set$basis, set$values)
  set
}

is_extreme <- function(values, rule) {
  if (rule == "nenhuma" || length(values) < 2) return(rep(FALSE, length(values)))
  if (rule == "iqr") {
    quartiles <- stats::quantile(values, c(0.25, 0.75), names = FALSE)
    reach <- 1.5 * diff(quartiles)
    return(values < quartiles[1] - reach | values > quartiles[2] + reach)
  }
  abs(values - mean(values)) > c(`2dp` = 2, `3dp` = 3)[[rule]] * stats::sd(values)
}

# For each column of "groups" (1 for the people of the second group) what the covariates leave of it, squared and
# summed. Where that is nothing, groups and covariates cannot be told apart.
left_of <- function(set, groups) {
  left <- colSums(groups^2) - colSums(crossprod(set$basis, groups)^2)
  replace(left, left < 1e-9 * length(set$people), NA)
}

fit_set <- function(study, choices) {
  set <- prepare(study, choices)
  group <- study$case[set$people]
  size <- length(group)
  terms <- if (size) ncol(set$basis) + 1 else 2
  result <- data.frame(
    coefficient = NA_real_, error = NA_real_, df = size - terms, t = NA_real_, p = NA_real_, spread = NA_real_,
    used = size, extreme = set$extreme, failure = rep("", nrow(choices))
  )
  failure <- if (size == 0) {
    "ninguém tem todos os dados"
  } else if (length(unique(group)) < 2) {
    paste0("só há pessoas de “", study$groups[group[1] + 1], "”")
  } else if (size <= terms) {
    paste(size, "pessoas para", terms, "coeficientes")
  } else if (is.na(left <- left_of(set, matrix(group)))) {
    "as covariáveis já dizem o grupo, e os efeitos não se separam"
  }
  if (!is.null(failure)) {
    result$failure <- failure
    return(result)
  }
  result$spread <- apply(set$values, 2, stats::sd)
  result$coefficient <- drop(crossprod(set$rest, group)) / left
  own <- group - drop(set$basis %*% crossprod(set$basis, group))
  unexplained <- colSums((set$rest - outer(own, result$coefficient))^2)
  result$error <- sqrt(unexplained / result$df / left)
  result$t <- result$coefficient / result$error
  result$p <- 2 * stats::pt(-abs(result$t), result$df)
  outcome <- study$outcomes[[choices$desfecho[1]]][set$people]
  result$failure <- ifelse(
    is.na(result$spread), paste("o logaritmo pede valores positivos, e", sum(outcome <= 0), "não são"),
    ifelse(
      result$spread <= 1e-12 * max(abs(outcome)), "o desfecho não varia",
      ifelse(unexplained < 1e-18 * size * result$spread^2, "o modelo explica o desfecho por inteiro", "")
    )
  )
  result[nzchar(result$failure), c("coefficient", "error", "t", "p", "spread")] <- NA
  result
}

# Names a row that alone decides half of the specifications or more, and so their median.
tell_deciding <- function(study, choices, sets, done) {
  deciding <- unlist(lapply(sets, function(rows) {
    rows <- rows[done[rows]]
    if (length(rows) == 0) return(NULL)
    set <- prepare(study, choices[rows, ])
    design <- cbind(set$basis, study$case[set$people])
    lapply(seq_along(rows), function(i) set$people[tv_deciding_row(set$values[, i], design)$row])
  }))
  counts <- tabulate(deciding, study$people)
  if (max(counts) < sum(done) / 2) return(invisible())
  tv_tell_deciding_row(study$table, which.max(counts), c(study$group, names(study$outcomes)), paste0(
    max(counts), " de ", sum(done), " especificações dariam outro efeito"
  ))
}

# The median of the whole curve each time the groups are shuffled among the people: of the effects (effect), and of the effects
# in their standard errors (t), with that of the groups as they are (observed). Everybody keeps outcomes and covariates, and
# groups that differ in these go on doing so: only what they leave of the groups is shuffled, within each subsample.
shuffle <- function(study, choices, sets, done) {
  n <- tv_param("n_permutacoes")
  if (n == 0) return(NULL)
  x <- cbind(rep(1, study$people), if (any(choices$ajuste != "nenhum")) do.call(cbind, unname(study$covariates)))
  # Who lacks a covariate counts as the average, which is 0.
  left <- qr.resid(qr(replace(x, is.na(x), 0)), study$case)
  part <- if (is.null(study$part)) rep(1, study$people) else match(study$part, unique(study$part))
  place <- order(part)
  # As many at once as fit into some hundred megabytes.
  at_once <- max(1, min(n, 2e6 %/% max(study$people, nrow(choices))))
  set.seed(tv_param("seed"))
  medians <- lapply(split(seq_len(n), (seq_len(n) - 1) %/% at_once), function(turns) {
    groups <- vapply(turns, function(turn) {
      study$case - left + replace(left, place, left[order(part, stats::runif(study$people))])
    }, study$case)
    curve_medians(study, choices, sets, done, groups, function(share) {
      tv_progress(90 * (turns[1] - 1 + length(turns) * share) / n, "Embaralhando os grupos")
    })
  })
  of <- function(name) unlist(lapply(medians, `[[`, name), use.names = FALSE)
  observed <- curve_medians(study, choices, sets, done, matrix(study$case), function(share) NULL)
  list(effect = of("effect"), t = of("t"), observed = observed$t)
}

# Both medians for each column of "groups".
curve_medians <- function(study, choices, sets, done, groups, told) {
  effect <- t <- matrix(NA_real_, nrow(choices), ncol(groups))
  for (i in seq_along(sets)) {
    rows <- sets[[i]][done[sets[[i]]]]
    if (length(rows) == 0) next
    set <- prepare(study, choices[rows, ])
    found <- robust_effects(set, groups[set$people, , drop = FALSE])
    effect[rows, ] <- found$coefficient / if (study$own_unit) 1 else apply(set$values, 2, stats::sd)
    t[rows, ] <- found$coefficient / found$error
    if (i %% 20 == 0) told(i / length(sets))
  }
  # Where the shuffled groups leave a subsample with a single one, its specifications don't count.
  medians <- function(values) apply(values[done, , drop = FALSE], 2, stats::median, na.rm = TRUE)
  list(effect = medians(effect), t = medians(t))
}

# The effect of each column of "groups" on each outcome of a set, with a standard error that holds where the groups vary
# differently (HC0; shuffled curves are too narrow by as much): without it few people who vary more would pass for an effect.
robust_effects <- function(set, groups) {
  own <- groups - set$basis %*% crossprod(set$basis, groups)
  squared <- own * own
  left <- colSums(squared)
  left <- rep(replace(left, left < 1e-9 * nrow(own), NA), each = ncol(set$rest))
  coefficient <- crossprod(set$rest, own) / left
  # The sum of own² · (rest − coefficient · own)².
  squares <- crossprod(set$rest^2, squared) - 2 * coefficient * crossprod(set$rest, squared * own) +
    coefficient^2 * rep(colSums(squared * squared), each = ncol(set$rest))
  list(coefficient = coefficient, error = sqrt(pmax(squares, 0)) / left)
}

# --- The confirmatory specification ---

# What the application exports of a sealed plan: the content that counts is that of the last amendment.
read_plan <- function(path) {
  plan <- tv_read_json(path)
  name <- basename(path)
  if (!is.list(plan) || !identical(plan[["formato"]], "trevalion-pre-registro")) {
    tv_fail("“", name, "” não é um plano selado exportado pelo aplicativo. Exporte o plano de novo ou deixe-o de fora.")
  }
  last <- if (length(plan[["emendas"]])) plan[["emendas"]][[length(plan[["emendas"]])]] else plan
  seal <- if (is.list(last)) last[["selo"]]
  sealed <- is.list(seal) && is.character(seal[["hash"]]) && is.character(seal[["seladoEm"]])
  if (!sealed || !is.list(last[["conteudo"]])) {
    tv_fail("“", name, "” não tem o selo ou o conteúdo do plano. Exporte o plano de novo ou deixe-o de fora.")
  }
  declared <- last[["conteudo"]][["multiverso"]]
  list(
    title = last[["conteudo"]][["titulo"]], hash = seal[["hash"]], time = seal[["seladoEm"]],
    amendments = length(plan[["emendas"]]),
    confirmatory = if (is.list(declared)) unlist(lapply(as.list(declared[["confirmatoria"]]), as.character))
  )
}

# Which rows the declared values mark (is), and why there are none (why).
confirmatory_rows <- function(choices, axes, plan) {
  none <- rep(FALSE, nrow(choices))
  typed <- tv_param("confirmatoria")
  if (!is.null(plan)) {
    if (!is.null(typed)) tv_warn("Vale a especificação confirmatória do plano selado, e não a escrita no parâmetro.")
    declared <- plan$confirmatory
    if (length(declared) == 0) {
      return(list(is = none, why = "O plano selado não declara uma especificação confirmatória."))
    }
  } else {
    if (is.null(typed)) return(list(is = none))
    # A comma within a column's name divides nothing.
    pairs <- strsplit(typed, paste0("\\s*,\\s*(?=(", paste(AXES, collapse = "|"), ")\\s*=)"), perl = TRUE)[[1]]
    if (!all(grepl("=", pairs, fixed = TRUE))) {
      return(list(is = none, why = "O texto da especificação confirmatória não tem a forma eixo=valor."))
    }
    declared <- stats::setNames(sub("^[^=]*=", "", pairs), sub("=.*", "", pairs))
  }
  names <- trimws(names(declared))
  unknown <- setdiff(names, AXES)
  if (length(unknown)) {
    return(list(is = none, why = paste0(
      "A especificação confirmatória nomeia “", unknown[1], "”, que não é um eixo desta análise. Os eixos são ",
      tv_enumeration(AXES), "."
    )))
  }
  fold <- function(text) tolower(trimws(text))
  is <- !none
  for (i in seq_along(declared)) {
    if (!fold(declared[[i]]) %in% fold(axes[[names[i]]])) {
      return(list(is = none, why = paste0(
        "A especificação confirmatória pede ", names[i], " = “", declared[[i]], "”, que não está entre as escolhas ",
        "executadas: ", paste(axes[[names[i]]], collapse = ", "), "."
      )))
    }
    is <- is & fold(choices[[names[i]]]) == fold(declared[[i]])
  }
  if (!any(is)) return(list(is = none, why = "A especificação confirmatória pede dois valores para o mesmo eixo."))
  list(is = is)
}

# --- What people see ---

tell <- function(study, axes, choices, found, shuffled, confirmatory, plan) {
  done <- !nzchar(found$failure)
  effect <- found$effect[done]
  middle <- stats::median(effect)
  below <- found$p[done] < tv_param("alfa")
  unit <- if (study$own_unit) axes$desfecho else "desvios-padrão do desfecho"
  contrast <- paste(rev(study$groups), collapse = " \u2212 ")
  usual <- mean(c(middle, shuffled$effect), na.rm = TRUE)
  # A median as far from the usual one, on either side; the groups as they are count as one of the orders.
  p <- if (!is.null(shuffled)) {
    away <- abs(c(shuffled$observed, shuffled$t) - mean(c(shuffled$observed, shuffled$t), na.rm = TRUE))
    sum(away >= away[1] * (1 - 1e-9), na.rm = TRUE) / length(away)
  }
  same <- mean(sign(effect) == sign(middle))
  used <- range(found$used[done])
  people <- paste(unique(used), collapse = " a ")
  told <- paste0("Especificações: ", nrow(choices), "; falharam: ", sum(!done), "; participantes: ", people)

  tv_metric("Efeito mediano", middle, description = paste(c(
    contrast, unit, if (used[1] < study$rows) paste(people, "de", study$rows, "participantes")
  ), collapse = "; "))
  if (!is.null(p)) tv_metric("Valor de p da curva", p, description = paste(length(shuffled$t), "permutações"))
  counted <- paste("especificações calculadas:", sum(done))
  tv_metric("Mesmo sinal (%)", 100 * same, description = counted)
  tv_metric(paste0("p < ", tv_number(tv_param("alfa")), " (%)"), 100 * mean(below), description = counted)
  tv_metric("Total de especificações", nrow(choices), description = paste("falharam:", sum(!done)))

  by_choice <- choice_table(axes, choices, found)
  tv_text("Resultado", report(found, by_choice, confirmatory, middle, same, usual, p, contrast, unit))
  if (!is.null(plan)) tv_text("Plano selado", plan_text(plan))
  varying <- axes[lengths(axes) > 1]
  rows <- sum(lengths(varying)) + length(varying)
  tv_plot(
    "Curva de especificação", draw_curve(found, choices, confirmatory$is, varying, contrast, unit), paste0(
      "Cada coluna é uma especificação, com o intervalo de 95%; embaixo, as escolhas dela. ", told,
      if (any(confirmatory$is & done)) ". Losango: confirmatória"
    ), width = 10, height = 4.3 + 0.24 * rows
  )
  if (!is.null(shuffled)) {
    tv_plot("Medianas com os grupos embaralhados", {
      tv_draw_histogram(shuffled$effect, paste("Efeito mediano em", unit), 30, c(observada = middle))
    }, paste(length(shuffled$t), "permutações; semente", tv_param("seed")), height = 4)
  }
  tv_table("Especificações", specification_table(study, choices, found, confirmatory), told)
  tv_table("Efeito por escolha", by_choice, paste0(told, "; efeitos em ", unit))
  tv_text("Para a seção de métodos", methods_text(study, axes, choices, done, shuffled))
}

# The effects with each choice, over all others.
choice_table <- function(axes, choices, found) {
  done <- !nzchar(found$failure)
  do.call(rbind, unlist(lapply(names(axes), function(axis) lapply(axes[[axis]], function(value) {
    here <- choices[[axis]] == value
    effect <- found$effect[here & done]
    if (length(effect) == 0) effect <- NA_real_
    data.frame(
      Eixo = axis, Escolha = value, Especificações = sum(here), Falharam = sum(here & !done),
      `Efeito mediano` = stats::median(effect), `Menor efeito` = min(effect), `Maior efeito` = max(effect),
      `p abaixo de alfa (%)` = 100 * mean(found$p[here & done] < tv_param("alfa")), check.names = FALSE
    )
  })), recursive = FALSE))
}

report <- function(found, by_choice, confirmatory, middle, same, usual, p, contrast, unit) {
  done <- !nzchar(found$failure)
  effect <- found$effect[done]
  quartiles <- tv_number(stats::quantile(effect, c(0.25, 0.75), names = FALSE))
  below <- sum(found$p[done] < tv_param("alfa"))
  spans <- vapply(split(by_choice$`Efeito mediano`, by_choice$Eixo), function(medians) {
    if (sum(is.finite(medians)) > 1) diff(range(medians, na.rm = TRUE)) else 0
  }, 0)
  most <- names(which.max(spans))
  ends <- by_choice[by_choice$Eixo == most, ]
  ends <- ends[order(ends$`Efeito mediano`), ]
  ends <- ends[c(1, sum(is.finite(ends$`Efeito mediano`))), ]
  c(
    paste0(
      contrast, ": efeito mediano de ", tv_number(middle), ", em ", unit, ". Especificações calculadas: ", sum(done),
      ".",
      if (length(effect) > 1) {
        paste0(
          " Metade delas fica entre ", quartiles[1], " e ", quartiles[2], ", e todas entre ", tv_number(min(effect)),
          " e ", tv_number(max(effect)), "."
        )
      }
    ),
    if (length(effect) == 1) {
      "Declare mais escolhas para ver se a conclusão depende delas."
    } else if (same == 1) {
      paste0("O efeito é ", if (middle < 0) "negativo" else "positivo", " em todas.")
    } else {
      paste0(
        "O sinal depende das escolhas: ", sum(effect > 0), " efeitos são positivos e ", sum(effect < 0), " negativos."
      )
    },
    paste0("Têm p < ", tv_number(tv_param("alfa")), ": ", below, " de ", sum(done), "."),
    if (spans[[most]] > 0) {
      paste0(
        "A escolha que mais muda o efeito é a de ", most, ": a mediana vai de ",
        paste0(tv_number(ends$`Efeito mediano`), " (", ends$Escolha, ")", collapse = " a "), "."
      )
    },
    if (any(!done)) {
      paste0("Falharam ", sum(!done), " especificações, que não contam entre as outras. A tabela diz por quê.")
    },
    if (is.null(p)) {
      "O teste por permutação estava desligado."
    } else {
      paste0(
        "Sem nenhum efeito do grupo a mediana ficaria em torno de ", tv_number(usual), "; uma tão afastada disso tem ",
        tv_p(p), "."
      )
    },
    confirmatory_text(found, confirmatory),
    "Nenhuma especificação foi escolhida pelo resultado."
  )
}

confirmatory_text <- function(found, confirmatory) {
  if (!is.null(confirmatory$why)) return(paste(confirmatory$why, "Nenhuma linha foi marcada."))
  marked <- found[confirmatory$is, ]
  if (nrow(marked) == 0) return(NULL)
  if (nrow(marked) > 1) {
    return(paste0(
      "A declaração confirmatória serve a ", nrow(marked), " especificações, todas marcadas. Para haver uma só, ela ",
      "precisa dizer um valor para cada eixo que varia."
    ))
  }
  if (nzchar(marked$failure)) return(paste0("A especificação confirmatória falhou: ", marked$failure, "."))
  paste0("A especificação confirmatória dá ", tv_number(marked$effect), " (", tv_p(marked$p), ").")
}

plan_text <- function(plan) {
  time <- format(as.POSIXct(plan$time, "UTC", format = "%Y-%m-%dT%H:%M"), "%d/%m/%Y, %H:%M")
  c(
    paste0(
      "“", plan$title, "”", if (plan$amendments > 0) paste0(", na versão da emenda ", plan$amendments), ", selado em ",
      time, " (UTC)."
    ),
    paste0("Selo (SHA-256): ", plan$hash),
    "Esta análise lê o plano e não confere o selo."
  )
}

specification_table <- function(study, choices, found, confirmatory) {
  reach <- stats::qt(0.975, pmax(found$df, 1)) * found$error
  table <- data.frame(
    Especificação = seq_len(nrow(choices)), choices,
    Situação = ifelse(nzchar(found$failure), paste("falhou:", found$failure), "calculada"),
    Confirmatória = ifelse(confirmatory$is, "sim", ""), Coeficiente = found$coefficient,
    `IC 95% de` = found$coefficient - reach, `IC 95% até` = found$coefficient + reach, check.names = FALSE
  )
  if (!study$own_unit) table$`Efeito (desvios-padrão)` <- found$effect
  cbind(table, data.frame(
    t = found$t, `Graus de liberdade` = ifelse(nzchar(found$failure), NA, found$df), p = found$p, Usados = found$used,
    `Ficaram de fora` = study$people - found$used, `Extremos retirados` = found$extreme, check.names = FALSE
  ))
}

methods_text <- function(study, axes, choices, done, shuffled) {
  combined <- paste0(names(axes), " (", vapply(axes, paste, "", collapse = ", "), ")")
  paste0(
    "O efeito de “", study$groups[2], "” contra “", study$groups[1], "” foi estimado por regressão linear em ",
    "todas as combinações (", nrow(choices), ") de ", tv_enumeration(combined), ". ",
    if (any(!done)) paste0(sum(!done), " não puderam ser calculadas. "),
    if (!is.null(shuffled)) {
      paste0(
        "A mediana dos efeitos, cada um dividido por seu erro-padrão robusto (HC0), foi comparada com a de ", length(shuffled$t), " curvas recalculadas com os grupos ",
        "embaralhados entre os participantes", if (length(axes$subamostra) > 1) " de cada subamostra",
        if (any(axes$ajuste != "nenhum")) ", sem mudar o que as covariáveis dizem deles",
        " (semente ", tv_param("seed"), ")."
      )
    } else {
      "Não foi feito teste por permutação."
    }
  )
}

# The effects from the lowest to the highest, and below them which choices each was made with.
draw_curve <- function(found, choices, confirmatory, varying, contrast, unit) {
  order <- order(found$effect, na.last = NA)
  x <- seq_along(order)
  effect <- found$effect[order]
  reach <- stats::qt(0.975, found$df[order]) * found$error[order] * effect / found$coefficient[order]
  reach[!is.finite(reach)] <- 0
  marked <- confirmatory[order]
  labels <- unlist(lapply(names(varying), function(axis) c(axis, paste0("  ", varying[[axis]]))))
  if (length(varying)) graphics::layout(matrix(1:2), heights = c(3.2, 0.7 + 0.24 * length(labels)))
  graphics::par(cex = 0.9)
  graphics::plot.new()
  room <- if (length(varying)) max(graphics::strwidth(labels, "inches", cex = 0.8)) + 0.2 else 0.2
  graphics::par(new = TRUE, mai = replace(graphics::par("mai"), c(1, 4), c(if (length(varying)) 0.1 else 0.6, room)))
  limits <- c(0.5, length(x) + 0.5)
  heights <- range(effect - abs(reach), effect + abs(reach), 0)
  tv_frame(limits, heights, ylab = paste("Efeito em", unit), at = 1, labels = "")
  graphics::abline(h = 0, lty = 2)
  width <- max(0.7, min(4, 300 / length(x)))
  pale <- grDevices::adjustcolor(tv_palette()[1], 0.35)
  graphics::segments(x, effect - reach, x, effect + reach, col = pale, lwd = width)
  graphics::points(x, effect, pch = 16, cex = max(0.4, min(1, 80 / length(x))), col = tv_palette()[1])
  graphics::points(x[marked], effect[marked], pch = 23, cex = 1.5, bg = tv_palette()[2], col = "white")
  graphics::mtext(contrast, 3, -0.2, adj = 0, cex = 0.8 * graphics::par("cex"))
  if (length(varying) == 0) return(invisible())

  graphics::par(mai = replace(graphics::par("mai"), c(1, 3), c(0.15, 0.05)))
  graphics::plot.new()
  graphics::plot.window(limits, c(length(labels) + 0.5, 0.5))
  row <- 0
  for (axis in names(varying)) {
    row <- row + 1
    graphics::mtext(axis, 4, 0.3, at = row, font = 2, cex = 0.8 * graphics::par("cex"))
    for (value in varying[[axis]]) {
      row <- row + 1
      here <- x[choices[[axis]][order] == value]
      graphics::rect(limits[1], row - 0.4, limits[2], row + 0.4, col = "#f1f4f8", border = NA)
      # A choice with which everything failed leaves its row empty.
      if (length(here)) graphics::rect(here - 0.5, row - 0.4, here + 0.5, row + 0.4, col = tv_palette()[4], border = NA)
      graphics::mtext(value, 4, 0.8, at = row, cex = 0.8 * graphics::par("cex"))
    }
  }
}

tv_run(analysis())
