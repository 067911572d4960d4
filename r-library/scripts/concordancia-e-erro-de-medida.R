#' id: concordancia-e-erro-de-medida
#' title: Concordância entre avaliadores e erro de medida
#' summary: Diz quanto avaliadores, sessões, aparelhos ou métodos concordam: correlação intraclasse
#'   (ICC) com o modelo escolhido pelo desenho, kappa de Cohen simples e ponderado, Bland-Altman
#'   com limites corrigidos para medidas repetidas, erro-padrão da medida e menor diferença
#'   detectável.
#' description: A tabela é longa: uma linha por avaliação, com a unidade avaliada, quem avaliou e o valor. Serve para qualquer medida do aplicativo, contínua ou em categorias.
#' Quando os mesmos avaliadores avaliam todas as unidades, só entram as que todos avaliaram. O resultado diz quantas ficaram de fora.
#' O kappa ponderado usa pesos quadráticos. Com eles ele responde à mesma pergunta que o ICC nas posições das categorias, e os dois ficam próximos. Com mais de dois avaliadores o kappa é a média dos pares; quando cada unidade tem avaliadores próprios, é o kappa de Fleiss.
#' category: estatistica
#' inputs: table | 1 | 1 | Tabela CSV ou TSV longa, com uma linha por avaliação: unidade, avaliador
#'   e valor
#' param: col_unidade | Unidade avaliada | column |  | required=true, help=O que foi avaliado:
#'   participante, exame, imagem, época ou região. O ICC separa a variação entre as unidades da
#'   variação dentro de cada uma.
#' param: col_avaliador | Avaliador | column |  | help=Quem ou o que mediu: avaliador, sessão,
#'   execução, aparelho ou método. É necessária quando os mesmos avaliadores avaliaram todas as
#'   unidades. Quando cada unidade teve avaliadores próprios, ela só fica registrada, e vale a
#'   ordem das linhas.
#' param: col_valor | Valor | column |  | required=true, help=A medida. Numérica na escala
#'   contínua; texto ou número nas escalas ordinal e nominal.
#' param: col_sessao | Sessão | column |  | help=Opcional. Com ela cada participante pode ter
#'   várias sessões: os limites de Bland-Altman são corrigidos para medidas repetidas, e os
#'   sorteios levam participantes inteiros. Sem ela, duas linhas com a mesma unidade e o mesmo
#'   avaliador são recusadas, e não tiradas pela média.
#' param: escala | Escala da medida | select | continua | options=continua:Contínua, ordinal:Ordinal
#'   (categorias com ordem), nominal:Nominal (categorias sem ordem), help=A contínua dá ICC,
#'   Bland-Altman, SEM e SDC95; a ordinal, kappa simples e ponderado e o ICC das posições; a
#'   nominal, só o kappa simples.
#' param: ordem_categorias | Ordem das categorias | string |  | help=Só na escala ordinal: todas as
#'   categorias, da menor para a maior, separadas por vírgula, como em “ausente, leve, grave”. Sem
#'   a ordem sai só o kappa simples. Categorias que são números já vêm ordenadas pelo valor.
#' param: desenho | Quem avaliou cada unidade | select | mesmos | options=mesmos:Os mesmos
#'   avaliadores, todas as unidades: ICC(2,1) ou ICC(3,1), proprios:Cada unidade teve avaliadores
#'   próprios: ICC(1,1), help=Escolhe o modelo do ICC. Quando cada unidade tem avaliadores
#'   próprios, a diferença entre avaliadores não se separa do erro. Fonte: Shrout & Fleiss (1979).
#' param: efeito | Diferença sistemática entre avaliadores | select | absoluto |
#'   options=absoluto:Conta como erro: concordância absoluta, ICC(2,1), consistencia:Não conta:
#'   consistência, ICC(3,1), help=Só quando os avaliadores são os mesmos. Na concordância absoluta
#'   ela conta como erro, também no SEM e no SDC95; na consistência ela é perdoada. Fonte: Shrout &
#'   Fleiss (1979); de Vet et al. (2006).
#' param: unidade | Unidade da medida | string |  | help=Aparece ao lado do SEM, do SDC95 e dos
#'   limites de concordância, por exemplo mL. Nada é convertido.
#' param: criterio_estudo | Critério do seu estudo | string |  | help=Opcional: o que o seu estudo
#'   considera concordância suficiente, com a fonte. Fica registrado com a data ao lado dos
#'   números; o cartão não julga por ele nem dá selo.
#' param: reamostras | Reamostras | integer | 2000 | min=200, max=20000, step=100, help=Sorteios de
#'   que saem os intervalos de 95%, sempre de participantes inteiros, com todas as suas sessões. O
#'   do ICC vai até onde chega também o da distribuição F, que conta com outros avaliadores. Eles
#'   são calculados a partir de 5 participantes. Fonte: Efron (1987).
#' param: semente | Semente | integer | 1 | min=0, max=1000000000, help=Fixa os sorteios: os mesmos
#'   dados com a mesma semente dão os mesmos intervalos. Fica registrada na tabela.
#' tags: concordância, avaliadores, ICC, kappa, Bland-Altman, SEM, SDC95, tabela
#' estimatedTime: poucos segundos
#' references: Shrout PE, Fleiss JL. Intraclass correlations: uses in assessing rater reliability. Psychol Bull. 1979;86(2):420-428.
#' references: McGraw KO, Wong SP. Forming inferences about some intraclass correlation coefficients. Psychol Methods. 1996;1(1):30-46.
#' references: Bland JM, Altman DG. Agreement between methods of measurement with multiple observations per individual. J Biopharm Stat. 2007;17(4):571-582.
#' references: de Vet HCW, Terwee CB, Knol DL, Bouter LM. When to use agreement versus reliability measures. J Clin Epidemiol. 2006;59(10):1033-1039.
#' references: Cohen J. Weighted kappa: nominal scale agreement with provision for scaled disagreement or partial credit. Psychol Bull. 1968;70(4):213-220.
#' references: Fleiss JL, Cohen J. The equivalence of weighted kappa and the intraclass correlation coefficient as measures of reliability. Educ Psychol Meas. 1973;33(3):613-619.
#' references: Fleiss JL. Measuring nominal scale agreement among many raters. Psychol Bull. 1971;76(5):378-382.
#' references: Efron B. Better bootstrap confidence intervals. J Am Stat Assoc. 1987;82(397):171-185.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  ratings <- read_ratings(tv_read_measures(tv_file()))
  people <- length(unique(ratings$participant))
  tv_log("Comparando as avaliações de ", people, " unidades.")
  if (people < 5) {
    tv_warn("Com menos de 5 unidades não há intervalos de confiança, e o resultado é só uma primeira ideia.")
  } else if (people < 30) {
    tv_warn(
      "Com ", people, " unidades a concordância é imprecisa, e os intervalos por reamostragem saem estreitos demais. ",
      "Planeje pelo menos 30."
    )
  }
  if (tv_param("escala") == "continua") agreement_of_numbers(ratings) else agreement_of_categories(ratings)
  criterion <- tv_param("criterio_estudo")
  if (!is.null(criterion)) {
    tv_text("Critério do estudo", paste0("Declarado pelo estudo em ", format(Sys.Date(), "%d/%m/%Y"), ": ", criterion))
  }
}

# --- Reading ---

# The ratings as a matrix with a row for each unit, or for each session of one, and a column for each rater; with the
# row's participant and name, and how many rows are used and left out. Ratings of a unit's own raters stand in the order
# of the table, and NA where there are fewer.
read_ratings <- function(data) {
  own <- tv_param("desenho") == "proprios"
  value <- tv_columns(data, "col_valor", numeric = tv_param("escala") == "continua")
  unit <- tv_columns(data, "col_unidade")
  rater <- tv_columns(data, "col_avaliador")
  session <- tv_columns(data, "col_sessao")
  if (is.null(rater) && !own) {
    tv_fail(
      "Escolha a coluna do avaliador, ou diga que cada unidade teve avaliadores próprios, e execute de novo."
    )
  }
  data <- tv_without_codes(data, value)
  data[[unit]] <- one_spelling(tv_with_people(data, unit)[[unit]], data[c(rater, session)])
  units <- length(unique(stats::na.omit(data[[unit]])))
  all <- nrow(unique(stats::na.omit(data[c(unit, session)])))
  complete <- stats::complete.cases(data[c(unit, rater, session, value)])
  if (!all(complete)) {
    tv_warn("Linhas que ficaram de fora por falta de algum dado: ", sum(!complete), " de ", nrow(data), ".")
  }
  data <- data[complete, ]
  if (!is.null(rater)) data[[rater]] <- tv_labels(data[[rater]])
  participant <- data[[unit]]
  occasion <- if (is.null(session)) participant else paste0(participant, ", ", session, " ", data[[session]])
  if (!is.null(rater)) refuse_repeated(occasion, data[[rater]], session)

  place <- if (own) {
    stats::ave(seq_along(occasion), match(occasion, occasion), FUN = seq_along)
  } else {
    raters <- tv_split_groups(seq_along(occasion), as.character(data[[rater]]), rater)
    rep(seq_along(raters), lengths(raters))[order(unlist(raters))]
  }
  needed <- if (own) 2 else length(raters)
  if (needed < 2) {
    tv_fail("A coluna “", rater, "” precisa ter pelo menos dois avaliadores diferentes. Escolha outra coluna.")
  }
  occasions <- unique(occasion)
  enough <- tabulate(match(occasion, occasions)) >= needed
  if (sum(enough) < 3) too_few(sum(enough), own, needed)
  used <- occasions[enough]
  if (!all(enough)) {
    left <- occasions[!enough]
    tv_warn(
      if (is.null(session)) "Unidades" else "Sessões", " que ficaram de fora por ", if (own) "terem uma só avaliação" else "não terem sido avaliadas por todos",
      ": ", length(left), " (", paste(utils::head(left, 10), collapse = "; "), if (length(left) > 10) "…", ")."
    )
  }
  inside <- occasion %in% used
  values <- data[[value]][inside]
  place <- place[inside]
  matrix <- matrix(values[NA_integer_], length(used), max(place), dimnames = list(used, if (!own) names(raters)))
  matrix[cbind(match(occasion[inside], used), place)] <- values
  list(
    values = matrix, participant = participant[match(used, occasion)], own = own, used = length(used),
    units = units, all = all, value = value, sessions = !is.null(session),
    raters = if (!is.null(rater)) raters_of(occasion[inside], data[[rater]][inside], own)
  )
}

# Who rated: list(count, shared), where "shared" tells whether units that are said to have raters of their own have some in common.
raters_of <- function(occasion, rater, own) {
  shared <- own && anyDuplicated(unique(cbind(occasion, rater))[, 2]) > 0
  same <- shared && all(tapply(rater, occasion, function(own) length(unique(own))) == length(unique(rater)))
  if (same) {
    tv_warn_first(
      "Os mesmos ", length(unique(rater)), " avaliadores avaliaram todas as unidades, e esta análise conta a diferença entre eles como erro. ",
      "Em “Quem avaliou cada unidade”, escolha os mesmos avaliadores e execute de novo."
    )
  }
  list(count = length(unique(rater)), shared = shared)
}

# Each rater may write a unit in another way: "P-01" and "p01" are one, unless somebody rated both.
one_spelling <- function(units, rating) {
  text <- trimws(tv_as_text(units))
  one <- tv_one_spelling(text)
  again <- function(names) sum(duplicated(data.frame(names, rating)))
  if (length(rating) && again(one) > again(text)) text else one
}

refuse_repeated <- function(occasion, rater, session) {
  again <- which(duplicated(paste(occasion, rater, sep = "\r")))[1]
  if (is.na(again)) return(invisible())
  tv_fail(
    "“", occasion[again], "” tem mais de uma linha de “", rater[again], "”. ",
    if (is.null(session)) "Se são sessões diferentes, escolha a coluna da sessão. ",
    "Se são unidades diferentes, como as que cada centro numera de novo, dê a cada uma um nome próprio. Se não, deixe uma só e ",
    "execute de novo."
  )
}

too_few <- function(count, own, raters) {
  tv_fail(
    "São precisas pelo menos 3 unidades com ", if (own) "duas avaliações" else paste("avaliações de todos os", raters),
    if (!own) " avaliadores", ", e a tabela tem ", count, ". Confira as colunas da unidade e do avaliador",
    if (!own) ", ou diga que cada unidade teve avaliadores próprios", "."
  )
}

# Which ICC the design asks for, as tv_measurement_error() names it.
icc_model <- function(ratings) {
  if (ratings$own) "1_1" else if (tv_param("efeito") == "absoluto") "2_1" else "3_1"
}

ICC <- c(`1_1` = "ICC(1,1)", `2_1` = "ICC(2,1)", `3_1` = "ICC(3,1)")
MEANING <- c(
  `1_1` = "um fator, sem separar os avaliadores", `2_1` = "dois fatores, concordância absoluta",
  `3_1` = "dois fatores, consistência"
)

# --- Numbers ---

agreement_of_numbers <- function(ratings) {
  values <- ratings$values
  if (isTRUE(max(values, na.rm = TRUE) == min(values, na.rm = TRUE))) {
    tv_fail("“", ratings$value, "” tem sempre o mesmo valor, e assim não há concordância a medir. Confira a coluna.")
  }
  model <- icc_model(ratings)
  unit <- tv_param("unidade")
  found <- tv_measurement_error(values, model, tv_param("reamostras"), tv_param("semente"), ratings$participant)
  pairs <- if (!ratings$own) differences_of(ratings)
  deciding <- tv_deciding_measures(values, model)
  if (!is.null(deciding)) {
    without <- tv_number(deciding$icc)
    tv_warn_first(
      "“", rownames(values)[deciding$row], "” (", tv_enumeration(tv_number(stats::na.omit(values[deciding$row, ]), 6)), ") decide ",
      "sozinho: sem ele, o ", ICC[[model]], " seria de ", without[2], ", e não de ", without[1], ". Confira se não há um erro de ",
      "digitação."
    )
  }

  tv_metric(ICC[[model]], found["icc", "estimate"], description = with_interval(MEANING[[model]], found["icc", ]))
  interval <- paste0("IC 95%", if (model == "2_1") " para estes avaliadores")
  tv_metric("SEM", found["sem", "estimate"], unit, description = tv_interval(found["sem", ], interval))
  tv_metric("SDC95", found["sdc", "estimate"], unit, description = tv_interval(found["sdc", ], interval))
  if (isTRUE(nrow(pairs) == 1)) {
    tv_metric("Viés", pairs$bias, unit, description = with_interval(pairs$name, pairs))
  }
  tell_size(ratings)
  tv_text("Resultado", report_numbers(found, model, ncol(values), pairs, unit))

  shown <- if (ratings$own) {
    "As duas primeiras avaliações de cada unidade"
  } else if (nrow(pairs) > 1) {
    "O par de avaliadores que menos concorda"
  }
  tv_plot("Bland-Altman", draw_differences(ratings, if (!is.null(pairs)) least_alike(pairs), found["sdc", "estimate"], unit), shown)
  units <- c("", rep(if (is.null(unit)) "a da medida" else unit, 2))
  tv_table("Concordância", result_table(ratings, c(ICC[[model]], "SEM", "SDC95"), MEANING[[model]], found, units))
  if (!is.null(pairs)) {
    if (nrow(pairs) > 1) {
      tv_plot_rows(
        "Limites de concordância por par", pairs$upper - pairs$lower, "os pares com os limites mais largos",
        function(i) {
          pair <- pairs[i, ]
          tv_draw_intervals(pair$name, pair$bias, pair$lower, pair$upper, with_unit("Diferença", unit), reference = 0)
        }
      )
    }
    tv_table("Diferenças entre avaliadores", data.frame(
      Diferença = pairs$name, Viés = pairs$bias, `IC 95% de` = pairs$low, `IC 95% até` = pairs$high,
      `Limite inferior de 95%` = pairs$lower, `Limite superior de 95%` = pairs$upper, check.names = FALSE
    ), size_of(ratings))
    tv_table("Resumo por avaliador", data.frame(
      Avaliador = colnames(values), Média = colMeans(values), `Desvio-padrão` = apply(values, 2, stats::sd),
      check.names = FALSE
    ), size_of(ratings))
  }
  tv_text("Para a seção de métodos", methods_text(ratings, paste0(
    "pelo ", ICC[[model]], " (", MEANING[[model]], "), pelo erro-padrão da medida (SEM) e pela menor diferença ",
    "detectável (SDC95)", if (!ratings$own) {
      paste0(
        ", com os limites de concordância de 95% de Bland e Altman", if (ratings$sessions) " para medidas repetidas"
      )
    }
  )))
}

# For each pair of raters the mean difference with its interval, and the limits between which 95% of the differences
# lie.
differences_of <- function(ratings) {
  pairs <- utils::combn(ncol(ratings$values), 2)
  names <- colnames(ratings$values)
  d <- ratings$values[, pairs[2, ], drop = FALSE] - ratings$values[, pairs[1, ], drop = FALSE]
  sums <- rowsum(cbind(1, d), ratings$participant, reorder = FALSE)
  bias <- tv_bootstrap_sums(function(sums) sums[-1] / sums[1], sums, tv_param("reamostras"), tv_param("semente"))
  reach <- stats::qnorm(0.975) * spread_of(t(t(d) - bias[, "estimate"]), ratings$participant)
  data.frame(
    first = pairs[1, ], second = pairs[2, ], name = paste(names[pairs[2, ]], "\u2212", names[pairs[1, ]]),
    bias = bias[, "estimate"], low = bias[, "low"], high = bias[, "high"], lower = bias[, "estimate"] - reach,
    upper = bias[, "estimate"] + reach, row.names = NULL
  )
}

# The pair whose ratings may lie farthest apart: by their errors or by what one of the two always adds.
least_alike <- function(pairs) pairs[which.max(pmax(abs(pairs$lower), abs(pairs$upper))), ]

# The standard deviation of a difference in a person taken at random: with several sessions a person's differences
# resemble each other, so their variance between and within people is estimated apart and added.
spread_of <- function(d, participant) {
  sizes <- rowsum(rep(1, nrow(d)), participant, reorder = FALSE)[, 1]
  all <- nrow(d)
  people <- length(sizes)
  if (all == people) return(apply(d, 2, stats::sd))
  explained <- colSums(rowsum(d, participant, reorder = FALSE)^2 / sizes)
  within <- (colSums(d^2) - explained) / (all - people)
  between <- ((explained - colSums(d)^2 / all) / (people - 1) - within) / ((all - sum(sizes^2) / all) / (people - 1))
  sqrt(pmax(between, 0) + within)
}

report_numbers <- function(found, model, raters, pairs, unit) {
  amount <- function(value) paste0(tv_number(value), if (!is.null(unit)) paste0(" ", unit))
  icc <- found[["icc", "estimate"]]
  worst <- if (!is.null(pairs)) least_alike(pairs)
  c(
    paste0(
      ICC[[model]], " = ", tv_number(icc), ": ", tv_number(100 * max(0, icc), 2),
      "% da variação vem de diferenças entre as unidades, e o resto é erro",
      switch(model,
        `1_1` = ", que inclui as diferenças entre avaliadores",
        `2_1` = ", contando a diferença sistemática entre avaliadores",
        `3_1` = ", sem contar a diferença sistemática entre avaliadores"
      ), "."
    ),
    paste0("Uma avaliação erra tipicamente ", amount(found[["sem", "estimate"]]), " (SEM)."),
    paste0(
      "Duas avaliações da mesma unidade só se distinguem do ruído quando diferem mais de ",
      amount(found[["sdc", "estimate"]]), " (SDC95)."
    ),
    if (model == "2_1" && is.finite(found[["sem", "low"]])) {
      tv_other_raters("estes avaliadores", raters)
    },
    if (!is.null(pairs)) {
      paste0(
        if (nrow(pairs) > 1) "O par que menos concorda: ", worst$name, " = ", amount(worst$bias), " em média",
        if (is.finite(worst$low)) paste0(" (", tv_interval(worst), ")"), "; em 95% das unidades, de ",
        amount(worst$lower), " a ", amount(worst$upper), "."
      )
    }
  )
}

# The differences of a pair of raters, or of the first two ratings, over the mean of both.
draw_differences <- function(ratings, pair, sdc, unit) {
  two <- ratings$values[, if (ratings$own) 1:2 else c(pair$first, pair$second)]
  mean <- rowMeans(two)
  difference <- two[, 2] - two[, 1]
  lines <- if (ratings$own) c(-sdc, 0, sdc) else c(pair$lower, pair$bias, pair$upper)
  graphics::par(mar = replace(graphics::par("mar"), 4, 7))
  tv_frame(
    range(mean), range(difference, lines) + c(-0.05, 0.05) * diff(range(difference, lines)),
    with_unit("Média das duas avaliações", unit),
    with_unit(if (ratings$own) "Segunda avaliação \u2212 primeira" else pair$name, unit)
  )
  colour <- tv_palette()[5]
  graphics::abline(h = lines, lty = c(2, 1, 2), col = colour)
  graphics::points(mean, difference, pch = 16, col = grDevices::adjustcolor(tv_palette(1), 0.5))
  labels <- if (ratings$own) c("\u2212SDC95", "", "+SDC95") else paste(c("limite", "viés", "limite"), tv_number(lines))
  graphics::mtext(labels, 4, 0.3, at = lines, col = colour, cex = 0.8 * graphics::par("cex"))
  beyond <- which(difference < lines[1] | difference > lines[3])
  beyond <- utils::head(beyond[order(-abs(difference[beyond] - lines[2]))], 10)
  tv_name_points(mean[beyond], difference[beyond], rownames(two)[beyond], above = difference[beyond] > lines[2])
}

with_unit <- function(text, unit) paste0(text, if (!is.null(unit)) paste0(" (", unit, ")"))

# --- Categories ---

agreement_of_categories <- function(ratings) {
  categories <- categories_of(ratings)
  places <- array(match(fold(ratings$values), fold(categories$names)), dim(ratings$values), dimnames(ratings$values))
  sums <- kappa_sums(places, length(categories$names), ratings$own)
  kappa <- tv_bootstrap_sums(
    function(all) {
      each <- kappas(all, sums)
      c(rowMeans(each, na.rm = TRUE), shared = 1 - mean(each["observed", ]))[c("weighted", "simple", "shared")]
    },
    rowsum(sums$rows, ratings$participant, reorder = FALSE), tv_param("reamostras"), tv_param("semente")
  )
  kind <- if (ratings$own) "de Fleiss" else if (ncol(places) == 2) "de Cohen" else "de Cohen, média dos pares"
  rows <- c(weighted = "Kappa ponderado", simple = "Kappa simples", shared = "Concordância observada")
  models <- c(paste0(kind, ", pesos quadráticos"), kind, "fração de avaliações iguais")
  if (categories$ordered) {
    model <- icc_model(ratings)
    icc <- tv_measurement_error(places, model, tv_param("reamostras"), tv_param("semente"), ratings$participant)
    kappa <- rbind(kappa, icc = icc["icc", ])
    rows <- c(rows, icc = ICC[[model]])
    models <- c(models, paste("nas posições das categorias;", MEANING[[model]]))
  } else {
    kappa <- kappa[-1, ]
    rows <- rows[-1]
    models <- models[-1]
  }
  for (i in seq_along(rows)) {
    tv_metric(rows[[i]], kappa[i, "estimate"], description = with_interval(models[i], kappa[i, ]))
  }
  tell_size(ratings)
  tv_text("Resultado", report_categories(kappa, categories$ordered))
  draw_shared(places, categories$names, ratings$own, kappas(colSums(sums$rows), sums)["simple", ])
  tv_table("Concordância", result_table(ratings, rows, models, kappa))
  if (!ratings$own) {
    counts <- apply(places, 2, tabulate, length(categories$names))
    counts <- data.frame(Categoria = categories$names, counts, check.names = FALSE)
    tv_table("Categorias por avaliador", counts, size_of(ratings))
    if (ncol(places) > 2) {
      each <- kappas(colSums(sums$rows), sums)
      table <- data.frame(Par = apply(sums$pairs, 2, function(pair) paste(colnames(places)[pair], collapse = " e ")))
      if (categories$ordered) table$`Kappa ponderado` <- each["weighted", ]
      table$`Kappa simples` <- each["simple", ]
      table$`Concordância observada` <- 1 - each["observed", ]
      tv_table("Kappa por par", table, size_of(ratings))
    }
  }
  tv_text("Para a seção de métodos", methods_text(ratings, paste0(
    "pelo kappa ", kind, if (categories$ordered) {
      paste0(", simples e com pesos quadráticos, e pelo ", ICC[[model]], " das posições das categorias")
    }
  )))
}

# The categories in their order, and whether they have one.
categories_of <- function(ratings) {
  used <- sort(unique(as.vector(ratings$values)))
  if (length(used) == 1) {
    tv_fail("Todas as avaliações são “", used, "”, e assim não há concordância a medir. Confira a coluna do valor.")
  }
  if (length(used) > 30) {
    tv_fail(
      "“", ratings$value, "” tem ", length(used), " valores diferentes e não parece uma lista de categorias. Escolha ",
      "a escala contínua ou outra coluna."
    )
  }
  if (tv_param("escala") == "nominal") return(list(names = as.character(used), ordered = FALSE))
  order <- tv_param("ordem_categorias")
  if (is.null(order)) {
    if (is.numeric(used)) {
      gaps <- if (all(used == round(used))) setdiff(seq(used[1], used[length(used)]), used)
      if (length(gaps) && length(gaps) < 10) {
        tv_warn(
          "Categorias que ninguém usou não contam: ", tv_enumeration(gaps), ". Se a escala as tem, escreva a ordem ",
          "das categorias com elas."
        )
      }
      return(list(names = as.character(used), ordered = TRUE))
    }
    tv_warn(
      "Sem a ordem das categorias só o kappa simples pode ser calculado. Escreva-a em “Ordem das categorias”: ",
      paste(used, collapse = ", "), "."
    )
    return(list(names = used, ordered = FALSE))
  }
  names <- trimws(strsplit(order, ",", fixed = TRUE)[[1]])
  names <- names[nzchar(names) & !duplicated(fold(names))]
  missing <- used[!fold(used) %in% fold(names)]
  if (length(missing)) {
    tv_fail(
      "A ordem das categorias não tem “", missing[1], "”, que está na tabela. Escreva todas, da menor para a maior, ",
      "separadas por vírgula."
    )
  }
  list(names = names, ordered = TRUE)
}

fold <- function(names) tolower(trimws(as.character(names)))

# What kappa needs of each row, so that adding rows up is all that a resample takes: the disagreement of each pair of
# raters, simple and weighted, and how often each rater used each category. A unit's own raters are all alike: they
# count as one pair, whose two have the same habits.
kappa_sums <- function(places, categories, own) {
  apart <- abs(outer(seq_len(categories), seq_len(categories), "-"))
  weights <- list(simple = (apart > 0) + 0, weighted = apart^2 / max(apart)^2)
  if (own) {
    counts <- vapply(seq_len(categories), function(i) rowSums(places == i, na.rm = TRUE), places[, 1] + 0)
    size <- rowSums(counts)
    disagreement <- lapply(weights, function(weight) rowSums((counts %*% weight) * counts) / (size * (size - 1)))
    pairs <- matrix(1, 2, 1)
  } else {
    used_by <- function(rater) outer(places[, rater], seq_len(categories), "==") + 0
    counts <- do.call(cbind, lapply(seq_len(ncol(places)), used_by))
    pairs <- utils::combn(ncol(places), 2)
    disagreement <- lapply(weights, function(weight) {
      matrix(weight[cbind(as.vector(places[, pairs[1, ]]), as.vector(places[, pairs[2, ]]))], nrow(places))
    })
  }
  list(rows = cbind(1, do.call(cbind, disagreement), counts), weights = weights, pairs = pairs)
}

# For each pair of raters the simple and the weighted kappa and the share of ratings that differ.
kappas <- function(all, sums) {
  pairs <- ncol(sums$pairs)
  observed <- matrix(all[1 + seq_len(2 * pairs)] / all[1], 2, byrow = TRUE)
  shares <- matrix(all[-seq_len(1 + 2 * pairs)], nrow(sums$weights$simple))
  shares <- t(t(shares) / colSums(shares))
  by_chance <- function(weight) {
    colSums(shares[, sums$pairs[1, ], drop = FALSE] * (weight %*% shares[, sums$pairs[2, ], drop = FALSE]))
  }
  rbind(
    simple = 1 - observed[1, ] / by_chance(sums$weights$simple),
    weighted = 1 - observed[2, ] / by_chance(sums$weights$weighted), observed = observed[1, ]
  )
}

report_categories <- function(kappa, ordered) {
  percent <- function(value) paste0(tv_number(100 * value), "%")
  c(
    paste0(
      "As avaliações são iguais em ", percent(kappa[["shared", "estimate"]]), " dos casos. Descontado o acaso, a ",
      "concordância é ", tv_number(kappa["simple", "estimate"]), " (kappa simples; 0 é o acaso, 1 é perfeita)."
    ),
    if (ordered) {
      paste0(
        "O kappa ponderado, ", tv_number(kappa["weighted", "estimate"]), ", conta menos um erro entre categorias ",
        "vizinhas. Seus pesos são quadráticos, e por isso ele corresponde ao ICC (",
        tv_number(kappa["icc", "estimate"]), ")."
      )
    }
  )
}

# How often two raters gave each pair of categories: of more than two raters, the pair that agrees least.
draw_shared <- function(places, categories, own, kappa) {
  if (own) {
    counts <- vapply(seq_along(categories), function(i) rowSums(places == i, na.rm = TRUE), places[, 1] + 0)
    shared <- crossprod(counts)
    diag(shared) <- colSums(counts * (counts - 1)) / 2
    shared[lower.tri(shared)] <- 0
    note <- "Pares de avaliações da mesma unidade"
  } else {
    pair <- utils::combn(ncol(places), 2)[, c(which.min(kappa), 1)[1]]
    shared <- table(factor(places[, pair[1]], seq_along(categories)), factor(places[, pair[2]], seq_along(categories)))
    note <- paste0("Linhas: ", colnames(places)[pair[1]], "; colunas: ", colnames(places)[pair[2]])
  }
  shared <- matrix(shared, length(categories), dimnames = list(categories, categories))
  text <- replace(shared, own & lower.tri(shared), "")
  tv_plot_rows("Avaliações cruzadas", rep(1, length(categories)), "", row = 0.6, square = TRUE, function(i) {
    tv_draw_cells(tv_two_sided_colours(shared / max(shared)), text, note)
  }, description = if (!own && ncol(places) > 2) "O par de avaliadores que menos concorda")
}

# --- What both have in common ---

tell_size <- function(ratings) {
  people <- length(unique(ratings$participant))
  told <- c(tv_out_of(people, ratings$units), if (ratings$sessions) paste("em", sessions_of(ratings)))
  tv_metric("Unidades avaliadas", people, description = if (length(told)) paste(told, collapse = ", "))
}

with_interval <- function(text, estimate) paste(c(text, tv_interval(estimate)), collapse = "; ")

sessions_of <- function(ratings) paste(c(ratings$used, tv_out_of(ratings$used, ratings$all), "sessões"), collapse = " ")

size_of <- function(ratings) {
  paste0(if (ratings$sessions) "Sessões" else "Unidades", " usadas: ", ratings$used, "; de fora: ", ratings$all - ratings$used)
}

result_table <- function(ratings, names, model, found, unit = NULL) {
  table <- data.frame(
    Grandeza = unname(names), Modelo = model, Estimativa = found[, "estimate"], `IC 95% de` = found[, "low"],
    `IC 95% até` = found[, "high"], Usadas = ratings$used, `Ficaram de fora` = ratings$all - ratings$used,
    Semente = tv_param("semente"), check.names = FALSE, row.names = NULL
  )
  if (is.null(unit)) table else cbind(table[1:2], Unidade = unit, table[-(1:2)])
}

methods_text <- function(ratings, by) {
  people <- length(unique(ratings$participant))
  paste0(
    "A concordância em “", ratings$value, "” foi medida em ", paste(c(people, tv_out_of(people, ratings$units)), collapse = " "), " unidades",
    if (ratings$sessions) paste0(" (", sessions_of(ratings), ")"),
    if (isTRUE(ratings$raters$shared)) {
      paste0(", avaliadas ao todo por ", ratings$raters$count, " avaliadores")
    } else if (ratings$own) {
      paste0(", cada uma com avaliadores próprios", if (!is.null(ratings$raters)) paste(", ao todo", ratings$raters$count))
    } else {
      paste0(", todas avaliadas pelos mesmos ", ncol(ratings$values), " avaliadores")
    },
    ", ", by, ".", if (people >= 5) {
      paste0(
        " Os intervalos de 95% vêm de ", tv_param("reamostras"), " reamostras de unidades inteiras (bootstrap BCa, ",
        "semente ", tv_param("semente"), ")", if (grepl("ICC", by)) {
          "; o do ICC vai até onde chega também o da distribuição F (McGraw e Wong)"
        }, "."
      )
    }
  )
}

tv_run(analysis())
