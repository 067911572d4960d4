#' id: fator-bayes-grupos
#' title: Fator de Bayes para comparação de grupos
#' summary: Faz um teste t bayesiano: quantifica a evidência de que há, ou de que não há, diferença
#'   entre dois grupos, e mostra quanto a resposta depende do prior.
#' description: O fator de Bayes compara duas explicações dos mesmos dados: médias iguais, ou médias que diferem por um efeito de tamanho desconhecido, com prior de Cauchy (JZS). Ao contrário de um valor de p, ele também pode apoiar a igualdade.
#' O modelo supõe medidas próximas da normal e variâncias parecidas nos dois grupos.
#' category: bayesiana
#' optionalPackages: BayesFactor
#' inputs: table | 1 | 1 | Tabela CSV ou TSV com uma coluna numérica e uma de grupo
#' param: variavel | Medida | column |  | required=true, help=Coluna numérica comparada entre os
#'   grupos.
#' param: grupo | Grupo | column |  | required=true, help=Coluna com exatamente dois níveis. Se ela
#'   tiver mais, filtre a tabela antes.
#' param: escala_prior | Escala do prior (r) | number | 0.707 | min=0.1, max=3, step=0.001,
#'   help=Largura do prior de Cauchy sobre o tamanho do efeito: 0,707 “média”, 1 “larga”, 1,414
#'   “ultralarga”. Valores maiores supõem efeitos maiores. O resultado mostra o fator para todas. Fonte:
#'   Rouder et al. (2009).
#' param: usar_pacote | Usar o pacote BayesFactor | boolean | true | help=Quando ele está
#'   instalado, faz a conta. Desmarcado, ou sem o pacote, a conta é a do próprio cartão, que dá o
#'   mesmo resultado.
#' tags: fator de Bayes, JZS, teste t, grupos, tabela
#' estimatedTime: poucos segundos
#' references: Rouder JN, Speckman PL, Sun D, Morey RD, Iverson G. Bayesian t tests for accepting and rejecting the null hypothesis. Psychon Bull Rev. 2009;16(2):225-237.
#' references: Jeffreys H. Theory of probability. 3. ed. Oxford: Clarendon Press; 1961.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  data <- tv_read_measures(tv_file())
  variable <- tv_columns(data, "variavel", numeric = TRUE)
  group <- tv_columns(data, "grupo")
  data <- tv_without_codes(data, c(variable, group))
  groups <- tv_two_groups(data, variable, group)
  if (all(vapply(groups, stats::sd, 0) == 0)) {
    tv_fail(
      "“", variable, "” não varia dentro dos grupos, então não há o que comparar. Confira a coluna escolhida."
    )
  }
  spread <- vapply(groups, stats::sd, 0)
  # The factor finds what isn't there where the smaller group varies more.
  misleading <- diff(spread) * diff(lengths(groups)) < 0
  if (isTRUE(tv_equal_variances(groups) < if (misleading) 0.1 else 0.05)) {
    tv_warn_first(
      "O fator de Bayes supõe variâncias iguais, e aqui elas diferem (desvio-padrão: ",
      paste0(names(groups), ": ", tv_number(spread), collapse = "; "), "). ",
      if (misleading) "Como varia mais o grupo menor, ele aponta diferenças que não existem. ",
      "Confira com o teste de Welch, no cartão “Comparação entre grupos”."
    )
  }
  tv_tell_deciding_value(data, variable, group, groups)
  tv_warn_repeated(data, !is.na(data[[variable]]) & !is.na(data[[group]]))
  scale <- tv_param("escala_prior")
  packaged <- tv_param("usar_pacote") && tv_has("BayesFactor")
  tv_log("Comparando “", variable, "” entre ", paste(names(groups), collapse = " e "), ".")

  factor <- if (packaged) with_package(groups, scale) else log_bayes_factor(groups, scale)
  effect <- tv_hedges_g(groups[[1]], groups[[2]])
  scales <- sort(unique(c(0.707, 1, 1.414, scale)))
  robust <- vapply(scales, function(r) log_bayes_factor(groups, r), 0)

  if (is.na(as_number(factor))) {
    tv_metric("log10 do fator de Bayes (BF10)", factor / log(10), description = strength(factor))
  } else {
    tv_metric("Fator de Bayes (BF10)", as_number(factor), description = strength(factor))
  }
  tv_metric("g de Hedges", effect[["estimate"]], description = tv_interval(effect))
  tv_tell_participants(sum(lengths(groups)), nrow(data))
  tv_text("Resultado", c(
    paste0("Os dados são ", times(abs(factor)), " vezes mais prováveis ", if (factor >= 0) {
      "se os grupos diferem do que se são iguais"
    } else {
      "se os grupos são iguais do que se diferem"
    }, ": ", strength(factor), "."),
    paste0(
      "Médias de “", variable, "”: ",
      paste0(names(groups), ": ", tv_number(vapply(groups, mean, 0)), collapse = "; "),
      "; g de Hedges = ", tv_number(effect[["estimate"]]), "."
    ),
    if (length(unique(vapply(robust, strength, ""))) == 1) {
      "A conclusão é a mesma com as escalas média, larga e ultralarga do prior."
    } else {
      "A força da evidência muda com a escala do prior: relate o fator para mais de uma."
    },
    paste0(
      "Escala do prior: r = ", tv_number(scale), ". Conta feita ",
      if (packaged) "pelo pacote BayesFactor." else "pelo próprio cartão."
    )
  ))
  tv_plot("Fator de Bayes conforme a escala do prior", draw(groups, scale))
  tv_plot_groups(paste(variable, "por", group), groups, variable)
  tv_table("Fator de Bayes por escala do prior", data.frame(
    `Escala do prior (r)` = scales, BF10 = vapply(robust, as_number, 0), `log10 de BF10` = robust / log(10),
    Evidência = vapply(robust, strength, ""), check.names = FALSE
  ))
}

with_package <- function(groups, scale) {
  found <- suppressMessages(BayesFactor::ttestBF(groups[[1]], groups[[2]], rscale = scale))
  found@bayesFactor$bf
}

# The natural logarithm of the JZS factor: the likelihood of t, weighed over the variance g of the effect
# size, against its likelihood without effect. In logarithms, because large samples pass the largest number.
log_bayes_factor <- function(groups, scale) {
  n <- lengths(groups)
  df <- sum(n) - 2
  size <- prod(n) / sum(n)
  pooled <- sum((n - 1) * vapply(groups, stats::var, 0)) / df
  t2 <- size * diff(vapply(groups, mean, 0))^2 / pooled
  weighed <- function(log_g) {
    widened <- 1 + size * exp(log_g)
    log(scale) - (log(2 * pi) + log_g + scale^2 * exp(-log_g)) / 2 - log(widened) / 2 -
      (df + 1) / 2 * (log1p(t2 / (df * widened)) - log1p(t2 / df))
  }
  peak <- stats::optimize(weighed, c(-30, 30), maximum = TRUE)
  area <- stats::integrate(
    function(log_g) exp(weighed(log_g) - peak$objective), peak$maximum - 40, peak$maximum + 60,
    subdivisions = 1000,
    rel.tol = 1e-9
  )
  peak$objective + log(area$value)
}

# Jeffreys' steps.
strength <- function(log_factor) {
  step <- findInterval(exp(abs(log_factor)), c(3, 10, 30, 100))
  if (step == 0) return("evidência inconclusiva")
  paste(
    "evidência", c("moderada", "forte", "muito forte", "extrema")[step],
    if (log_factor > 0) "de diferença" else "de igualdade"
  )
}

times <- function(log_factor) {
  if (log_factor > log(1e6)) "mais de um milhão de" else tv_number(exp(log_factor))
}

# NA for a factor beyond the numbers that a computer writes: then its logarithm tells it.
as_number <- function(log_factor) if (abs(log_factor) < 700) exp(log_factor) else NA_real_

draw <- function(groups, scale) {
  scales <- seq(0.1, 2, 0.05)
  factors <- vapply(scales, function(r) log_bayes_factor(groups, r), 0) / log(10)
  ylim <- range(factors, -0.5, 0.5)
  graphics::par(mar = replace(graphics::par("mar"), 4, 7))
  graphics::plot.new()
  graphics::plot.window(c(0, 2), ylim)
  steps <- log10(c(3, 10, 30, 100, 300, 1000, 3000, 1e4, 3e4, 1e5))
  marks <- if (diff(ylim) > 5) pretty(ylim) else c(-rev(steps), 0, steps)
  marks <- marks[marks >= ylim[1] & marks <= ylim[2]]
  graphics::abline(h = marks, col = "#d9e0e9", lwd = 1)
  graphics::abline(h = 0, col = "grey50", lwd = 1.5)
  labels <- paste0(
    ifelse(marks < 0, "1/", ""), format(signif(10^abs(marks), 2), trim = TRUE, drop0trailing = TRUE)
  )
  graphics::axis(2, marks, labels, lwd = 0)
  graphics::axis(
    1, c(0, 0.5, 0.707, 1, 1.414, 2), c("0", "0,5", "0,707", "1", "1,414", "2"), lwd = 0, lwd.ticks = 1
  )
  graphics::lines(scales, factors, lwd = 2.5, col = tv_palette(1))
  if (scale <= 2) {
    graphics::points(
      scale, log_bayes_factor(groups, scale) / log(10), pch = 16, cex = 1.5, col = tv_palette(1)
    )
  }
  graphics::mtext(
    c("a favor da\ndiferença", "a favor da\nigualdade"), 4, 0.5, at = 0.08 * c(1, -1) * diff(ylim),
    cex = 0.8 * graphics::par("cex")
  )
  graphics::title(xlab = "Escala do prior (r)", ylab = "BF10")
}

tv_run(analysis())
