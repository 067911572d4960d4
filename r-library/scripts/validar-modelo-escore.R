#' id: validar-modelo-escore
#' title: Validar um modelo de escore
#' summary: Compara o que um modelo prevê com o que se sabe de cada caso. Com duas categorias dá
#'   AUC, calibração e acertos num limiar; com números, o erro e a concordância.
#' description: A tabela tem uma linha por caso, com a predição do modelo e a referência. Linhas sem uma das duas ficam de fora, e o resultado diz quantas são.
#' Quando a referência tem dois valores, o escore precisa subir com o que se prevê. Brier e calibração pedem probabilidades de 0 a 1. A inclinação da calibração é a da regressão logística da referência sobre o logito da probabilidade; o intercepto é o que sobra com a inclinação fixa em 1. Idealmente são 1 e 0.
#' Quando a referência é numérica, o viés é a predição menos a referência. ICC, SEM e SDC95 tratam modelo e referência como dois avaliadores, e a diferença sistemática entre eles conta como erro: ICC(2,1).
#' Os intervalos de 95% vêm da reamostragem dos casos, a partir de cinco.
#' category: qualidade
#' inputs: table | 1 | 1 | Tabela CSV ou TSV com uma linha por caso
#' param: modelo | Modelo | string |  | required=true, help=O identificador do modelo medido, como
#'   está na tela Modelos de IA. Com ele o cartão acha, na pasta da execução que fez as predições,
#'   com que pesos elas foram feitas.
#' param: coluna_referencia | Coluna da referência | column |  | required=true, help=O que se sabe
#'   de cada caso: duas categorias ou números.
#' param: coluna_predicao | Coluna da predição | column |  | required=true, help=O que o modelo deu
#'   para cada caso, em números.
#' param: limiar | Limiar | number |  | help=A partir deste valor a predição conta como positiva.
#'   Declare-o antes de medir. Sem ele vale 0,5 para probabilidades, e outros escores ficam sem
#'   sensibilidade, precisão, F1 e kappa.
#' param: origem_referencia | De onde vem a referência | select | manual | options=manual:Feita por
#'   uma pessoa, sem ver a saída do modelo, revisada:Saída de um modelo, corrigida por uma pessoa, externa:De
#'   um conjunto público ou de outro grupo, help=Fica registrado com o resultado. Uma referência
#'   que partiu da saída do modelo deixa o resultado melhor do que é.
#' param: criterio_estudo | Critério do seu estudo | string |  | help=Opcional: o que o seu estudo
#'   considera suficiente, escrito antes de medir. Fica ao lado dos números; o cartão não julga por
#'   ele.
#' tags: validação, escore, AUC, calibração, ICC, inteligência artificial, tabela
#' estimatedTime: alguns segundos
#' references: Van Calster B, McLernon DJ, van Smeden M, Wynants L, Steyerberg EW. Calibration: the Achilles heel of predictive analytics. BMC Medicine. 2019;17:230.
#' references: Shrout PE, Fleiss JL. Intraclass correlations: uses in assessing rater reliability. Psychol Bull. 1979;86(2):420-428.
#' references: Efron B. Better bootstrap confidence intervals. J Am Stat Assoc. 1987;82(397):171-185.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  data <- tv_read_measures(tv_file())
  reference <- tv_columns(data, "coluna_referencia")
  prediction <- tv_columns(data, "coluna_predicao", numeric = TRUE)
  data <- tv_without_codes(data, c(reference, prediction))
  names <- names_of_cases(data, c(reference, prediction))
  complete <- !is.na(data[[reference]]) & !is.na(data[[prediction]])
  if (!any(complete)) tv_fail("Nenhuma linha tem as duas colunas, “", reference, "” e “", prediction, "”. Confira a tabela.")
  if (!all(complete)) {
    tv_warn("Linhas que ficaram de fora por falta da referência ou da predição: ", sum(!complete), " de ", nrow(data), ".")
  }
  data <- data[complete, ]
  person <- tv_people(data)
  tv_warn_repeated(data, then = paste(
    ". Os intervalos contam pessoas, mas quem tem mais linhas pesa mais nas medidas: para que todos pesem igual, deixe uma linha de",
    "cada um."
  ))
  values <- unique(data[[reference]])
  if (length(values) == 1) {
    tv_fail("“", reference, "” tem sempre o mesmo valor, ", values, ", e assim não há o que medir. Confira a coluna.")
  }
  score <- data[[prediction]]
  found <- if (length(values) == 2) {
    classes <- tv_two_classes(data, reference)
    if (!classes$sure) {
      tv_warn("“", classes$yes, "” conta como o que o modelo prevê, e “", classes$no, "” como o contrário.")
    }
    measure_classes(data.frame(case = classes$is, score), classes$yes, person)
  } else {
    tv_columns(data, "coluna_referencia", numeric = TRUE)
    tell_deciding_row(data, c(reference, prediction))
    measure_numbers(data.frame(known = data[[reference]], score), person)
  }

  for (i in seq_along(found$shown)) {
    name <- found$shown[[i]]
    measure <- found$summary[[name]]
    if (!is.null(measure)) tv_metric(MEASURES[[name]], measure$media, description = interval_of(measure))
  }
  tv_metric("Casos", nrow(data), description = tv_out_of(nrow(data), length(complete)))
  names <- names[complete]
  worst <- order(-found$distance)
  tv_text("Resultado", c(found$report, paste0(
    "O caso em que a predição mais se afasta da referência é “", names[worst[1]], "”."
  )))
  tv_plot_rows("Casos em que o modelo mais erra", found$distance[worst], "os que mais se afastam", function(i) {
    rows <- worst[i]
    tv_draw_change(names[rows], found$from[rows], found$to[rows], found$axis, range(found$from, found$to))
  }, description = "De cada referência (aberta) à predição (cheia); o pior caso em cima.")
  tv_table("Medidas", measures_table(found$summary))
  tv_table("Casos", data.frame(
    Caso = names, Referência = data[[reference]], Predição = score, Distância = found$distance
  )[worst, ], found$axis)
  if (!all(complete)) found$summary$taxa_falha <- list(media = mean(!complete))
  tv_save_validation(found$summary, length(unique(person)), tv_param("modelo"), tv_file())
}

MEASURES <- c(
  auc = "AUC", brier = "Brier", calibracao_intercepto = "Intercepto da calibração",
  calibracao_inclinacao = "Inclinação da calibração", sensibilidade = "Sensibilidade", precisao = "Precisão", f1 = "F1",
  kappa = "Kappa", mae = "Erro absoluto médio", vies = "Viés", icc = "ICC(2,1)", sem = "SEM", sdc95 = "SDC95"
)

# Names for the cases: the first column of texts that tells all rows apart, else the rows' numbers.
names_of_cases <- function(data, others) {
  tells <- vapply(data, function(column) is.character(column) && !anyNA(column) && !anyDuplicated(column), NA)
  column <- setdiff(names(data)[tells], others)
  if (length(column)) data[[column[1]]] else paste("linha", seq_len(nrow(data)))
}

tell_deciding_row <- function(data, columns) {
  found <- tv_deciding_measures(as.matrix(data[columns]), "2_1")
  if (is.null(found)) return(invisible())
  icc <- tv_number(found$icc)
  tv_tell_deciding_row(data, found$row, columns, paste0("o ICC(2,1) seria de ", icc[2], ", e não de ", icc[1]))
}

# --- Two categories ---

measure_classes <- function(cases, yes, person) {
  probable <- all(cases$score >= 0 & cases$score <= 1)
  threshold <- tv_param("limiar")
  if (is.null(threshold) && probable) threshold <- 0.5
  certain <- probable && any(cases$score %in% 0:1)
  if (!probable) {
    tv_warn("Os escores não são probabilidades de 0 a 1. Por isso Brier e calibração não foram medidos.")
  } else if (certain) {
    tv_warn("Há probabilidades iguais a 0 ou a 1, e com elas a calibração não existe.")
  }
  if (is.null(threshold)) tv_warn("Sem um limiar não há sensibilidade, precisão, F1 nem kappa. Declare-o e execute de novo.")

  # What each of the thousands of resamples would find again.
  cases$place <- match(cases$score, sort(unique(cases$score)))
  cases$odds <- if (probable) stats::qlogis(cases$score) else NA
  found <- tv_bootstrap_of_cases(function(cases, ...) {
    case <- cases$case
    score <- cases$score
    mixed <- any(case) && !all(case)
    positive <- if (is.null(threshold)) NA else score >= threshold
    hits <- sum(positive & case)
    c(
      auc = if (mixed) auc_of(cases$place, case) else NA,
      brier = if (probable) mean((score - case)^2) else NA,
      if (probable && !certain && mixed) true_to_life(score, case, cases$odds) else c(calibracao_intercepto = NA, calibracao_inclinacao = NA),
      sensibilidade = hits / sum(case), precisao = hits / sum(positive), f1 = 2 * hits / (sum(positive) + sum(case)),
      kappa = if (is.null(threshold)) NA else tv_kappa(positive, case)
    )
  }, cases, person)
  summary <- lapply(split(found, row(found))[seq_len(nrow(found))], function(row) {
    tv_over_sample(stats::setNames(row, colnames(found)))
  })
  names(summary) <- rownames(found)

  # A score on another scale is shown by its rank.
  place <- if (probable) cases$score else (rank(cases$score) - 1) / max(1, nrow(cases) - 1)
  list(
    summary = summary, shown = c("auc", "brier", "sensibilidade", "precisao"),
    from = cases$case + 0, to = place, distance = abs(place - cases$case),
    axis = if (probable) paste0("Probabilidade de “", yes, "”") else "Posição do escore entre os casos (0 a 1)",
    report = c(
      paste0(
        "De dois casos, um “", yes, "” e o outro não, o primeiro recebe o escore mais alto em ",
        tv_number(100 * found["auc", "estimate"]), "% das vezes (AUC)."
      ),
      if (!is.null(threshold)) {
        paste0(
          "Com o limiar de ", tv_number(threshold), ", o modelo acha ", tv_number(100 * found["sensibilidade", "estimate"]),
          "% dos casos “", yes, "”, e ", if (is.finite(found["precisao", "estimate"])) {
            paste0(tv_number(100 * found["precisao", "estimate"]), "% do que ele marca está certo.")
          } else {
            "não marca ninguém."
          }
        )
      }
    )
  )
}

# How often a case has the higher score, by the scores' places from 1 on.
auc_of <- function(place, case) {
  cases <- tabulate(place[case], max(place))
  others <- tabulate(place[!case], max(place))
  sum(cases * (cumsum(others) - others / 2)) / sum(cases) / sum(others)
}

# tv_calibration()'s intercept and slope, which takes four times as long.
true_to_life <- function(score, case, odds) {
  intercept <- logistic(case, odds)
  slope <- if (max(score[!case]) > min(score[case])) logistic(case, 0, odds)
  if (is.null(intercept) || is.null(slope)) {
    found <- tv_calibration(score, case)
    return(c(calibracao_intercepto = found$intercept, calibracao_inclinacao = found$slope[["estimate"]]))
  }
  c(calibracao_intercepto = intercept[1], calibracao_inclinacao = slope[2])
}

# The intercept and slope that are likeliest, by Newton's steps from 0 and 1. Without "x" there is no slope. NULL where the steps lead
# nowhere.
logistic <- function(case, offset, x = 0) {
  at <- c(0, 1)
  for (step in 1:12) {
    probability <- stats::plogis(offset + at[1] + at[2] * x)
    weight <- probability * (1 - probability)
    rest <- case - probability
    known <- c(sum(weight), sum(weight * x), sum(weight * x^2))
    spread <- if (length(x) > 1) known[1] * known[3] - known[2]^2 else known[1]
    if (!is.finite(spread) || spread < 1e-8 * known[1]) return(NULL)
    slope <- c(sum(rest), sum(rest * x))
    change <- if (length(x) > 1) c(known[3] * slope[1] - known[2] * slope[2], known[1] * slope[2] - known[2] * slope[1]) else c(slope[1], 0)
    at <- at + change / spread
    if (max(abs(change / spread)) < 1e-9) return(at)
  }
}

# --- Numbers ---

measure_numbers <- function(cases, person) {
  error <- cases$score - cases$known
  summary <- list(mae = tv_over_cases(abs(error), person), vies = tv_over_cases(error, person), icc = NULL, sem = NULL, sdc95 = NULL)
  if (length(unique(person)) >= 3) {
    agreement <- tv_measurement_error(as.matrix(cases), "2_1", 2000, 1, person)
    for (name in c("icc", "sem", "sdc")) {
      measure <- tv_over_sample(agreement[name, ])
      if (!is.null(measure)) summary[[if (name == "sdc") "sdc95" else name]] <- measure
    }
  }
  list(
    summary = summary, shown = c("mae", "vies", "icc", "sdc95"), from = cases$known, to = cases$score,
    distance = abs(error), axis = "Na unidade da medida",
    report = c(
      paste0("O modelo erra em média ", tv_number(summary$mae$media), ", na unidade da medida."),
      paste0(
        "Ele dá em média ", tv_number(abs(summary$vies$media)), if (summary$vies$media < 0) " a menos" else " a mais",
        " que a referência."
      )
    )
  )
}

interval_of <- function(measure) {
  if (!is.null(measure$ic95)) tv_interval(c(low = measure$ic95[1], high = measure$ic95[2]))
}

measures_table <- function(summary) {
  ends <- function(end) vapply(summary, function(measure) if (is.null(measure$ic95)) NA else measure$ic95[end], 0)
  data.frame(
    Medida = MEASURES[names(summary)], Valor = vapply(summary, function(measure) c(measure$media, NA)[1], 0),
    `IC 95% de` = ends(1), `IC 95% até` = ends(2), check.names = FALSE
  )
}

tv_run(analysis())
