#' id: confiabilidade-teste-reteste
#' title: Confiabilidade teste-reteste (ICC, SEM e SDC95)
#' summary: Mede o erro do próprio método a partir de medidas repetidas: a correlação intraclasse
#'   (ICC) com o modelo declarado, o erro-padrão da medida (SEM) e o SDC95, a menor diferença que
#'   se distingue do ruído.
#' description: O ICC compara o erro com a diferença entre as pessoas e por isso depende de quem foi medido. O SEM e o SDC95 estão na unidade da medida e dizem o que esperar de uma medida só.
#' Entram só os participantes com todas as medidas.
#' category: estatistica
#' inputs: table | 1 | 1 | Tabela CSV ou TSV com uma linha por participante e uma coluna por medida
#'   repetida
#' param: colunas | Medidas repetidas | columns |  | required=true, help=Duas ou mais colunas
#'   numéricas com a mesma medida: sessão 1 e sessão 2, ou avaliador A e avaliador B.
#' param: modelo | Modelo do ICC | select | 2_1 | options=2_1:ICC(2,1), concordância absoluta,
#'   3_1:ICC(3,1), consistência, help=A concordância absoluta conta também a diferença sistemática
#'   entre as sessões como erro, e é o modelo para acompanhar pessoas ao longo do tempo. A
#'   consistência a ignora. O SEM e o SDC95 seguem a mesma escolha. Fonte: Shrout & Fleiss (1979);
#'   de Vet et al. (2006).
#' param: unidade | Unidade da medida | string |  | help=Aparece ao lado do SEM e do SDC95, por
#'   exemplo mL. Nada é convertido.
#' param: diferenca | Diferença a examinar | number | 0 | min=0, help=Opcional, na unidade da
#'   medida. O cartão responde só se ela passa do SDC95, o que fala do método e não de um
#'   participante. Com 0 a pergunta fica desligada.
#' param: criterio_estudo | Critério do seu estudo | string |  | help=Opcional: o que o seu estudo
#'   considera confiabilidade suficiente, com a fonte. Fica registrado ao lado dos números; o
#'   cartão não julga por ele.
#' param: col_id | Identificador do participante | column |  | help=Opcional. Serve só para dar
#'   nome aos pontos do gráfico e às linhas que ficam de fora por falta de medida.
#' param: reamostras | Reamostras | integer | 2000 | min=200, max=20000, step=100, help=Sorteios de
#'   participantes de que saem os intervalos de 95%. O do ICC vai até onde chega também o da
#'   distribuição F, que conta com outros avaliadores. Eles são calculados a partir de 5
#'   participantes. Fonte: Efron (1987).
#' tags: confiabilidade, ICC, SEM, SDC95, teste-reteste, tabela
#' estimatedTime: poucos segundos
#' references: Shrout PE, Fleiss JL. Intraclass correlations: uses in assessing rater reliability. Psychol Bull. 1979;86(2):420-428.
#' references: McGraw KO, Wong SP. Forming inferences about some intraclass correlation coefficients. Psychol Methods. 1996;1(1):30-46.
#' references: de Vet HCW, Terwee CB, Knol DL, Bouter LM. When to use agreement versus reliability measures. J Clin Epidemiol. 2006;59(10):1033-1039.
#' references: Efron B. Better bootstrap confidence intervals. J Am Stat Assoc. 1987;82(397):171-185.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  data <- tv_read_measures(tv_file())
  measures <- repeated_measures(data)
  absolute <- tv_param("modelo") == "2_1"
  unit <- tv_param("unidade")
  n <- nrow(measures)
  tv_log("Comparando ", ncol(measures), " medidas de ", n, " participantes.")

  found <- tv_measurement_error(measures, tv_param("modelo"), tv_param("reamostras"), seed = 1)
  if (n < 5) {
    tv_warn(
      "Com menos de 5 participantes não há intervalos de confiança, e o resultado é só uma primeira ideia."
    )
  }
  if (n >= 5 && n < 30) {
    tv_warn(
      "Com ", n, " participantes a confiabilidade é imprecisa, e os intervalos saem estreitos demais. Planeje pelo ",
      "menos 30."
    )
  }
  icc <- if (absolute) "ICC(2,1)" else "ICC(3,1)"
  deciding <- tv_deciding_measures(measures, tv_param("modelo"))
  if (!is.null(deciding)) {
    values <- tv_number(deciding$icc)
    used <- data[stats::complete.cases(data[colnames(measures)]), , drop = FALSE]
    tv_tell_deciding_row(used, deciding$row, colnames(measures), paste0("o ", icc, " seria de ", values[2], ", e não de ", values[1]))
  }
  sdc <- found["sdc", "estimate"]

  tv_metric(icc, found["icc", "estimate"], description = tv_interval(found["icc", ]))
  interval <- paste0("IC 95%", if (absolute) " para estas medidas")
  tv_metric("SEM", found["sem", "estimate"], unit, description = tv_interval(found["sem", ], interval))
  tv_metric("SDC95", sdc, unit, description = tv_interval(found["sdc", ], interval))
  tv_tell_participants(n, nrow(data))
  tv_text("Resultado", report(found, icc, absolute, ncol(measures), unit))
  tv_plot("Diferenças entre as medidas", draw(measures, sdc, unit))
  tv_table("Erro da medida", data.frame(
    Grandeza = c(icc, "SEM", "SDC95"), Unidade = c("", rep(if (is.null(unit)) "a da medida" else unit, 2)),
    Estimativa = found[, "estimate"], `IC 95% de` = found[, "low"], `IC 95% até` = found[, "high"],
    check.names = FALSE
  ))
  tv_table("Resumo por medida", data.frame(
    Medida = colnames(measures), Participantes = n, Média = colMeans(measures),
    `Desvio-padrão` = apply(measures, 2, stats::sd), check.names = FALSE
  ))
}

# A matrix of the participants with all measures, named by their identifier.
repeated_measures <- function(data) {
  columns <- unique(tv_columns(data, "colunas", numeric = TRUE))
  if (length(columns) < 2) {
    tv_fail(
      "Escolha pelo menos duas colunas com a mesma medida, uma por sessão ou avaliador, e execute de novo."
    )
  }
  id <- tv_columns(data, "col_id")
  data <- tv_without_codes(data, columns)
  measures <- as.matrix(data[columns])
  rownames(measures) <- if (is.null(id)) paste("linha", seq_len(nrow(data))) else tv_as_text(data[[id]])
  complete <- stats::complete.cases(measures)
  tv_warn_repeated(data, complete, if (is.null(id)) tv_person_column(data) else id)
  if (!all(complete)) {
    left_out <- rownames(measures)[!complete]
    tv_warn(
      "Linhas que ficaram de fora por falta de alguma medida: ", length(left_out), " (",
      paste(utils::head(left_out, 10), collapse = ", "), if (length(left_out) > 10) "…", ")."
    )
  }
  measures <- measures[complete, , drop = FALSE]
  if (nrow(measures) < 3) {
    tv_fail(
      "São precisos pelo menos 3 participantes com todas as medidas escolhidas, e a tabela tem ",
      nrow(measures),
      ". Complete a tabela ou escolha outras colunas."
    )
  }
  if (all(apply(measures, 2, stats::sd) == 0)) {
    tv_fail(
      "As medidas não variam entre os participantes, e assim não há confiabilidade a medir. ",
      "Confira as colunas."
    )
  }
  measures
}

report <- function(found, icc, absolute, raters, unit) {
  with_unit <- function(value) paste0(tv_number(value), if (!is.null(unit)) paste0(" ", unit))
  sdc <- found[["sdc", "estimate"]]
  asked <- tv_param("diferenca")
  criterion <- tv_param("criterio_estudo")
  c(
    paste0(
      icc, " = ", tv_number(found["icc", "estimate"]), ": ",
      tv_number(100 * max(0, found["icc", "estimate"]), 2),
      "% da variação vem de diferenças entre os participantes, e o resto é erro",
      if (absolute) ", contando a diferença sistemática entre as medidas", "."
    ),
    paste0("Uma medida erra tipicamente ", with_unit(found["sem", "estimate"]), " (SEM)."),
    paste0(
      "Duas medidas da mesma pessoa só se distinguem do ruído quando diferem mais de ", with_unit(sdc),
      " (SDC95)."
    ),
    if (absolute && is.finite(found[["sem", "low"]])) {
      tv_other_raters("estas sessões ou avaliadores", raters)
    },
    if (asked > 0) {
      paste0(
        "Uma diferença de ", with_unit(asked), if (asked > sdc) " passa" else " não passa",
        " do SDC95. Isso fala do método, e não de um participante."
      )
    },
    if (!is.null(criterion)) paste0("Critério declarado pelo estudo: ", criterion)
  )
}

# Each later measure minus the first, against the participant's mean.
draw <- function(measures, sdc, unit) {
  differences <- measures[, -1, drop = FALSE] - measures[, 1]
  mean <- rowMeans(measures)
  label <- function(text) paste0(text, if (!is.null(unit)) paste0(" (", unit, ")"))
  several <- ncol(differences) > 1
  graphics::par(mar = replace(graphics::par("mar"), 4, 6))
  colours <- tv_palette(ncol(differences))
  if (several) tv_legend(colnames(differences), colours, pch = 16)
  tv_frame(
    range(mean), range(differences, -sdc, sdc) * 1.05, label("Média do participante"),
    label(if (several) "Diferença para a primeira medida" else "Segunda medida − primeira")
  )
  graphics::abline(h = c(-sdc, sdc), lty = 2, col = tv_palette()[5])
  graphics::points(
    rep(mean, ncol(differences)), differences, pch = 16,
    col = grDevices::adjustcolor(colours[col(differences)], 0.5)
  )
  beyond <- which(abs(differences) > sdc, arr.ind = TRUE)
  beyond <- utils::head(beyond[order(-abs(differences[beyond])), , drop = FALSE], 10)
  tv_name_points(
    mean[beyond[, 1]], differences[beyond], rownames(measures)[beyond[, 1]], above = differences[beyond] > 0
  )
  side <- function(text, at, colour) {
    graphics::mtext(text, 4, 0.3, at = at, col = colour, cex = 0.8 * graphics::par("cex"))
  }
  side(c("+SDC95", "−SDC95"), c(sdc, -sdc), tv_palette()[5])
  shift <- colMeans(differences)
  graphics::abline(h = shift, col = colours, lwd = 1)
  if (!several) side("média", shift, colours)
}

tv_run(analysis())
