#' id: correlacao-multivariada
#' title: Matriz de correlação e associações
#' summary: Calcula a matriz de correlação entre várias medidas (Pearson, Spearman ou Kendall),
#'   corrige os valores de p pelas múltiplas comparações e destaca os pares mais associados.
#' description: Cada par usa os participantes que têm as duas medidas, e a tabela diz quantos são. Colunas que não variam ficam de fora.
#' Uma correlação não diz qual medida influencia a outra, e um valor extremo pode criá-la ou escondê-la: olhe os gráficos dos pares em destaque.
#' category: estatistica
#' inputs: table | 1 | 1 | Tabela CSV ou TSV com uma linha por participante
#' param: variaveis | Medidas | columns |  | help=Duas ou mais colunas numéricas. Em branco, entram
#'   todas as colunas numéricas da tabela.
#' param: metodo | Coeficiente | select | pearson | options=pearson:Pearson (relação linear), spearman:Spearman
#'   (postos, resiste a valores extremos), kendall:Kendall (postos, para amostras pequenas),
#'   help=Pearson mede a relação linear. Spearman e Kendall usam postos: resistem a valores
#'   extremos e medem qualquer relação crescente ou decrescente.
#' param: correcao | Correção para múltiplas comparações | select | bh |
#'   options=bh:Benjamini-Hochberg (FDR), holm:Holm, bonferroni:Bonferroni, nenhuma:Nenhuma,
#'   help=Benjamini-Hochberg limita a proporção de falsos positivos entre os pares apontados e é a
#'   recomendada para matrizes exploratórias. Holm e Bonferroni limitam a chance de haver qualquer
#'   falso positivo. Fonte: Benjamini & Hochberg (1995).
#' param: limiar_destaque | Correlação mínima para destaque | number | 0.3 | min=0, max=1,
#'   step=0.05, help=Pares cuja correlação, com qualquer sinal, chega a este valor entram na tabela
#'   de destaques. Por convenção 0,1 é pequena, 0,3 média e 0,5 grande. Fonte: Cohen (1988).
#' tags: correlação, Pearson, Spearman, Kendall, FDR, tabela
#' estimatedTime: poucos segundos
#' references: Benjamini Y, Hochberg Y. Controlling the false discovery rate: a practical and powerful approach to multiple testing. J R Stat Soc B. 1995;57(1):289-300.
#' references: Bonett DG, Wright TA. Sample size requirements for estimating Pearson, Kendall and Spearman correlations. Psychometrika. 2000;65(1):23-28.
#' references: Cohen J. Statistical power analysis for the behavioral sciences. 2. ed. Hillsdale: Erlbaum; 1988.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  measures <- measures_of(tv_read_measures(tv_file()))
  method <- tv_param("metodo")
  correction <- tv_param("correcao")
  least <- tv_param("limiar_destaque")
  tv_log("Correlacionando ", ncol(measures), " medidas de ", nrow(measures), " participantes.")

  pairs <- correlate(measures, method)
  pairs$corrected <- stats::p.adjust(
    pairs$p, c(bh = "BH", holm = "holm", bonferroni = "bonferroni", nenhuma = "none")[[correction]]
  )
  pairs <- pairs[order(-abs(pairs$r)), ]
  highlights <- pairs[which(abs(pairs$r) >= least), ]
  if (method == "pearson") tell_deciding_row(measures, pairs)

  strongest <- pairs[1, ]
  left_out <- tv_out_of(strongest$n, nrow(measures))
  tv_metric("Correlação mais forte", strongest$r, description = paste0(
    pair_names(measures, strongest), if (!is.null(left_out)) paste0("; ", strongest$n, " ", left_out, " participantes")
  ))
  tv_metric(
    paste0("Pares com p ", if (correction != "nenhuma") "corrigido ", "abaixo de 0,05"), sum(pairs$corrected < 0.05, na.rm = TRUE),
    description = paste("de", sum(!is.na(pairs$p)), "pares")
  )
  tv_metric("Pares em destaque", nrow(highlights), description = paste("|r| a partir de", tv_number(least)))
  tv_text("Resultado", report(measures, pairs, highlights, method, correction, least))

  r <- square(measures, pairs, pairs$r, 0)
  tv_plot_rows(
    "Matriz de correlação", apply(abs(r), 1, max, na.rm = TRUE), "as medidas com as correlações mais fortes",
    function(i) draw_matrix(r[i, i], square(measures, pairs, pairs$corrected < 0.05, FALSE)[i, i]), row = 0.6,
    square = TRUE
  )
  if (nrow(highlights)) {
    tv_table("Pares em destaque", table_of(measures, highlights, method))
    tv_plot("Pares mais associados", width = 9, height = if (nrow(highlights) > 2) 7.5 else 4, {
      draw_pairs(measures, utils::head(highlights, 4))
    })
  }
  tv_table("Todos os pares", table_of(measures, pairs, method))
}

measures_of <- function(data) {
  chosen <- unique(tv_columns(data, "variaveis", numeric = TRUE))
  if (length(chosen) == 0) chosen <- tv_measures(data)
  data <- tv_without_codes(data, chosen)
  varies <- vapply(data[chosen], function(values) isTRUE(stats::sd(values, na.rm = TRUE) > 0), NA)
  if (!all(varies)) {
    tv_warn("Ficaram de fora as colunas que não variam: ", paste(chosen[!varies], collapse = ", "), ".")
  }
  if (sum(varies) < 2) {
    tv_fail(
      "São precisas pelo menos duas colunas numéricas que variem, e há ", sum(varies),
      ". Escolha outras colunas ou complete a tabela."
    )
  }
  measures <- data[chosen[varies]]
  tv_warn_repeated(data, rowSums(!is.na(measures)) > 1)
  measures
}

# Every pair with its coefficient, 95% interval (Bonett and Wright), number of participants and p.
correlate <- function(measures, method) {
  values <- as.matrix(measures)
  pairs <- which(upper.tri(diag(ncol(values))), arr.ind = TRUE)
  found <- crossprod(!is.na(values))[pairs]
  # A column may be the same for all who have the other one.
  r <- suppressWarnings(stats::cor(values, use = "pairwise.complete.obs", method = method))[pairs]
  r[found < 5] <- NA
  n <- replace(found, is.na(r), NA)
  t <- r * sqrt((n - 2) / (1 - r^2))
  p <- 2 * stats::pt(-abs(t), n - 2)
  # Ranks follow the t distribution only from ten participants on, and Kendall's tau never does.
  alone <- which(!is.na(r) & (method == "kendall" | method == "spearman" & n < 10))
  for (i in alone) {
    if (i %% 500 == 0) tv_progress(90 * i / length(r), "Correlacionando")
    # With ties R takes the approximate p and says so every time.
    p[i] <- suppressWarnings(stats::cor.test(values[, pairs[i, 1]], values[, pairs[i, 2]], method = method))$p.value
  }
  error <- switch(method,
    pearson = sqrt(1 / (n - 3)),
    spearman = sqrt((1 + r^2 / 2) / (n - 3)),
    kendall = sqrt(0.437 / (n - 4))
  )
  reach <- stats::qnorm(0.975) * error
  few <- sum(is.na(r))
  if (few == length(r)) {
    tv_fail(
      "Nenhum par de colunas tem 5 participantes com as duas medidas. Complete a tabela ou escolha outras."
    )
  }
  if (few) tv_warn(few, " pares ficaram sem resultado: menos de 5 participantes têm as duas medidas.")
  data.frame(
    a = pairs[, 1], b = pairs[, 2], r = r, low = tanh(atanh(r) - reach), high = tanh(atanh(r) + reach), n = found,
    p = p
  )
}

# The row that changes a correlation most, among the strongest thousand pairs: ranks resist such rows.
tell_deciding_row <- function(measures, pairs) {
  values <- unname(as.matrix(measures))
  found <- lapply(seq_len(min(nrow(pairs), 1000)), function(i) {
    rows <- which(!is.na(values[, pairs$a[i]] + values[, pairs$b[i]]))
    deciding <- if (!is.na(pairs$r[i])) {
      tv_deciding_row(values[rows, pairs$a[i]], cbind(1, values[rows, pairs$b[i]]), together = TRUE)
    }
    if (!is.null(deciding)) c(deciding, list(both = measures[rows, c(pairs$a[i], pairs$b[i])]))
  })
  # A slope that another row would change says nothing of how close the measures go together.
  found <- Filter(function(one) !is.null(one) && !anyNA(one$r) && abs(diff(one$r)) > max(abs(one$r)) / 3, found)
  if (length(found) == 0) return(invisible())
  most <- found[[which.max(vapply(found, function(one) abs(diff(one$r)), 0))]]
  tv_tell_deciding_row(most$both, most$row, names(most$both), paste0(
    "a correlação entre as duas medidas seria de ", two_decimals(most$r[["without"]]), ", e não de ", two_decimals(most$r[["all"]])
  ))
}

table_of <- function(measures, pairs, method) {
  table <- data.frame(
    names(measures)[pairs$a], names(measures)[pairs$b], pairs$r, pairs$low, pairs$high, pairs$n, pairs$p,
    pairs$corrected
  )
  names(table) <- c(
    "Medida 1", "Medida 2", coefficient(method), "IC 95% de", "IC 95% até", "Participantes", "p",
    "p corrigido"
  )
  if (tv_param("correcao") == "nenhuma") table$`p corrigido` <- NULL
  table
}

# A value of each pair as a matrix with a row and a column for each measure.
square <- function(measures, pairs, values, diagonal) {
  found <- matrix(diagonal, ncol(measures), ncol(measures), dimnames = list(names(measures), names(measures)))
  found[cbind(pairs$a, pairs$b)] <- found[cbind(pairs$b, pairs$a)] <- values
  found
}

draw_matrix <- function(r, sure) {
  text <- array(two_decimals(r), dim(r))
  text[is.na(r) | row(r) == col(r)] <- ""
  numbers <- ncol(r) <= 25
  if (!numbers) text[] <- ""
  note <- if (numbers) paste0("Em negrito: p ", if (tv_param("correcao") != "nenhuma") "corrigido ", "< 0,05") else "Azul: correlação positiva; laranja: negativa"
  tv_draw_cells(tv_two_sided_colours(r), text, note, strong = sure & !is.na(sure))
}

draw_pairs <- function(measures, pairs) {
  graphics::par(mfrow = if (nrow(pairs) > 2) c(2, 2) else c(1, nrow(pairs)), cex = 0.9)
  for (i in seq_len(nrow(pairs))) {
    both <- stats::na.omit(measures[c(pairs$a[i], pairs$b[i])])
    tv_frame(range(both[[1]]), range(both[[2]]), names(both)[1], names(both)[2])
    graphics::points(both, pch = 16, col = grDevices::adjustcolor(tv_palette(1), 0.5))
  }
}

report <- function(measures, pairs, highlights, method, correction, least) {
  shown <- utils::head(highlights, 5)
  compared <- sum(!is.na(pairs$p))
  c(
    if (nrow(highlights) == 0) {
      paste0("Nenhum par chega à correlação de ", tv_number(least), " pedida para os destaques.")
    } else {
      c(
        "Pares mais associados:",
        vapply(seq_len(nrow(shown)), function(i) {
          pair <- shown[i, ]
          paste0(
            "• ", pair_names(measures, pair), ": ", two_decimals(pair$r), " (", tv_interval(pair), "), ",
            tv_p(pair$corrected), if (correction != "nenhuma") " corrigido"
          )
        }, "")
      )
    },
    paste0(
      "Coeficiente: ", coefficient(method), ". ",
      if (correction == "nenhuma") {
        paste0(
          "Sem correção, entre ", tv_counted(compared, "par", "pares"), " se esperam cerca de ", tv_number(0.05 * compared, 2),
          " com p abaixo de 0,05 por puro acaso."
        )
      } else {
        paste0("Os valores de p estão corrigidos para ", tv_counted(compared, "comparação", "comparações"), ".")
      }
    )
  )
}

coefficient <- function(method) {
  c(pearson = "r de Pearson", spearman = "rô de Spearman", kendall = "tau de Kendall")[[method]]
}

two_decimals <- function(r) {
  sub("-", "\u2212", formatC(round(r, 2) + 0, 2, format = "f", decimal.mark = ","), fixed = TRUE)
}

pair_names <- function(measures, pair) paste(names(measures)[c(pair$a, pair$b)], collapse = " e ")

tv_run(analysis())
