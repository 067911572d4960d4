#' id: estimacao-bayesiana-proporcoes
#' title: Estimação bayesiana de proporções e taxas
#' summary: Estima proporções (prevalência, taxa de acerto, taxa de conversão) com o modelo
#'   conjugado Beta-Binomial e o intervalo de credibilidade de maior densidade.
#' description: O intervalo diz onde a proporção está com a probabilidade escolhida, dados os participantes e o prior. Com amostras pequenas o prior pesa: declare-o no texto do estudo.
#' category: bayesiana
#' inputs: table | 1 | 1 | Tabela CSV ou TSV com uma coluna de desfecho binário
#' param: sucesso | Desfecho | column |  | required=true, help=Coluna com dois valores: 0/1,
#'   TRUE/FALSE ou dois rótulos. O nível contado como sucesso é reconhecido, e o resultado diz qual
#'   foi.
#' param: grupo | Grupo | column |  | help=Opcional. Cada nível recebe sua própria estimativa, e as
#'   proporções são comparadas. Em branco, sai uma proporção só.
#' param: prior_a | Prior: a (sucessos) | number | 1 | min=0.01, max=1000, step=0.5, help=Com a = b
#'   = 1 o prior é uniforme; com 0,5 é o de Jeffreys. Acima de 1, a − 1 equivale a sucessos já
#'   observados antes do estudo. Fonte: Gelman et al. (2013).
#' param: prior_b | Prior: b (fracassos) | number | 1 | min=0.01, max=1000, step=0.5, help=O mesmo
#'   para os fracassos: acima de 1, b − 1 equivale a fracassos já observados antes do estudo. Fonte:
#'   Gelman et al. (2013).
#' param: nivel_credibilidade | Nível de credibilidade | number | 0.95 | min=0.5, max=0.999,
#'   step=0.01, help=Probabilidade de que a proporção esteja dentro do intervalo (0,95 = 95%).
#' param: amostras | Amostras de Monte Carlo | integer | 100000 | min=1000, max=1000000, step=1000,
#'   help=Sorteios usados para comparar os grupos. Com 100 mil, a probabilidade de um grupo superar
#'   o outro erra menos de meio ponto percentual.
#' param: seed | Semente | integer | 1 | min=0, help=Fixa os sorteios: os mesmos dados e a mesma
#'   semente dão exatamente o mesmo resultado.
#' tags: proporção, prevalência, Beta-Binomial, HDI, tabela
#' estimatedTime: poucos segundos
#' references: Gelman A, Carlin JB, Stern HS, Dunson DB, Vehtari A, Rubin DB. Bayesian data analysis. 3. ed. Boca Raton: CRC Press; 2013.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  data <- tv_read_measures(tv_file())
  column <- tv_columns(data, "sucesso")
  data <- tv_without_codes(data, c(column, tv_columns(data, "grupo")))
  outcome <- tv_two_classes(data, column)
  if (!outcome$sure) {
    tv_warn(
      "Os rótulos de “", column, "” não dizem qual é o sucesso. Contei “", outcome$yes, "”; a proporção de “",
      outcome$no, "” é o que falta para 1."
    )
  }
  groups <- groups_of(replace(data, column, list(as.numeric(outcome$is))), column)
  tv_warn_repeated(data, stats::complete.cases(data[c(column, tv_param("grupo"))]))
  level <- tv_param("nivel_credibilidade")
  counted <- if (length(outcome$yes)) paste(column, "=", outcome$yes) else paste("sucessos em", column)
  tv_log("Estimando a proporção de ", counted, " em ", sum(lengths(groups)), " participantes.")

  posterior <- posterior_of(groups, tv_param("prior_a"), tv_param("prior_b"), level)
  percent <- tv_number(100 * level)
  spans <- vapply(seq_len(nrow(posterior)), function(i) {
    tv_interval(posterior[i, ], paste0("HDI ", percent, "%"))
  }, "")
  for (i in seq_len(min(nrow(posterior), 6))) {
    row <- posterior[i, ]
    title <- if (length(groups) > 1) paste("Proporção em", row$group) else "Proporção"
    tv_metric(title, row$mean, description = spans[i])
  }
  pairs <- if (length(groups) > 1) compare(posterior, level)
  tv_tell_participants(sum(posterior$n), nrow(data))
  tv_text("Resultado", c(
    paste0("Proporção de ", counted, ":"),
    paste0(
      "• ", if (length(groups) > 1) paste0(posterior$group, ": "), posterior$successes, " de ", posterior$n,
      "; proporção estimada em ", tv_number(posterior$mean), " (", spans, ")."
    ),
    if (!is.null(pairs)) {
      surest <- utils::head(pairs[order(-pairs$p), ], 3)
      paste0(
        "A proporção é maior em ", surest$higher, " do que em ", surest$lower, " com probabilidade de ",
        certainty(surest$p), "."
      )
    },
    paste0("Prior: Beta(", tv_number(tv_param("prior_a")), "; ", tv_number(tv_param("prior_b")), ").")
  ))
  tv_plot_rows(
    "Onde a proporção pode estar", posterior$n, "os maiores grupos", row = 0.8,
    function(i) draw(posterior[i, ], paste("Proporção de", counted)),
    description = paste0("Faixa escura: HDI ", percent, "%.")
  )
  limits <- paste0("HDI ", percent, "% ", c("de", "até"))
  tv_table("Proporções", stats::setNames(
    posterior[c("group", "successes", "n", "observed", "mean", "low", "high")],
    c("Grupo", "Sucessos", "Participantes", "Proporção observada", "Proporção estimada", limits)
  ))
  if (!is.null(pairs)) {
    tv_table("Comparações entre grupos", stats::setNames(
      pairs[c("higher", "lower", "difference", "low", "high", "p")],
      c("Grupo com a maior", "Grupo com a menor", "Diferença", limits, "Probabilidade de ser mesmo maior")
    ))
  }
}

groups_of <- function(data, column) {
  group <- tv_columns(data, "grupo")
  if (!is.null(group)) {
    if (group == column) {
      tv_fail("O grupo e o desfecho são a mesma coluna. Escolha outro grupo e execute de novo.")
    }
    return(tv_groups(data, column, group, least = 1))
  }
  known <- data[[column]][!is.na(data[[column]])]
  if (length(known) < nrow(data)) {
    tv_warn(
      "Linhas que ficaram de fora por não terem “", column, "”: ", nrow(data) - length(known), " de ",
      nrow(data), "."
    )
  }
  list(Todos = known)
}

posterior_of <- function(groups, prior_a, prior_b, level) {
  successes <- vapply(groups, sum, 0)
  n <- lengths(groups)
  a <- prior_a + successes
  b <- prior_b + n - successes
  limits <- mapply(densest, a, b, level)
  data.frame(
    group = names(groups), successes, n, observed = successes / n, mean = a / (a + b), low = limits[1, ],
    high = limits[2, ], a, b, row.names = NULL
  )
}

# The shortest interval that holds the share "level" of a Beta distribution: the density is the same at both
# ends.
densest <- function(a, b, level) {
  if (a <= 1) return(c(0, stats::qbeta(level, a, b)))
  if (b <= 1) return(c(stats::qbeta(1 - level, a, b), 1))
  ends <- function(below) stats::qbeta(c(below, below + level), a, b)
  uneven <- function(below) diff(stats::dbeta(ends(below), a, b))
  ends(stats::uniroot(uneven, c(0, 1 - level), tol = 1e-12)$root)
}

# Each pair of groups, the one with the higher proportion first, from draws of both posteriors.
compare <- function(posterior, level) {
  set.seed(tv_param("seed"))
  draws <- mapply(stats::rbeta, tv_param("amostras"), posterior$a, posterior$b)
  pairs <- utils::combn(nrow(posterior), 2, simplify = FALSE)
  do.call(rbind, lapply(pairs, function(pair) {
    pair <- pair[order(-posterior$mean[pair])]
    difference <- sort(draws[, pair[1]] - draws[, pair[2]])
    inside <- floor(level * length(difference))
    first <- which.min(difference[-seq_len(inside)] - utils::head(difference, -inside))
    data.frame(
      higher = posterior$group[pair[1]], lower = posterior$group[pair[2]],
      difference = -diff(posterior$mean[pair]),
      low = difference[first], high = difference[first + inside], p = mean(difference > 0)
    )
  }))
}

certainty <- function(p) ifelse(p > 0.999, "mais de 99,9%", paste0(tv_number(100 * p), "%"))

draw <- function(posterior, xlab) {
  rows <- nrow(posterior)
  wide <- range(posterior$low, posterior$high)
  xlim <- pmin(1, pmax(0, wide + c(-0.25, 0.25) * diff(wide)))
  labels <- paste0(posterior$group, "\n", posterior$successes, " de ", posterior$n)
  graphics::par(mar = replace(graphics::par("mar"), 2, 2 + 0.5 * min(30, max(nchar(posterior$group), 8))))
  graphics::plot.new()
  graphics::plot.window(xlim, c(0, rows))
  marks <- pretty(xlim)
  graphics::axis(1, marks, format(marks, decimal.mark = ",", trim = TRUE), lwd = 0, lwd.ticks = 1)
  tv_axis_titles(xlab)
  place <- seq(xlim[1], xlim[2], length.out = 602)[2:601]
  for (i in seq_len(rows)) {
    base <- rows - i
    density <- stats::dbeta(place, posterior$a[i], posterior$b[i])
    height <- base + 0.85 * density / max(density)
    colour <- tv_palette(rows)[i]
    area <- function(inside, strength) {
      if (!any(inside)) return()
      graphics::polygon(
        c(place[inside], rev(range(place[inside]))), c(height[inside], base, base),
        col = grDevices::adjustcolor(colour, strength), border = NA
      )
    }
    area(rep(TRUE, length(place)), 0.25)
    area(place >= posterior$low[i] & place <= posterior$high[i], 0.6)
    graphics::segments(posterior$mean[i], base, y1 = base + 0.85, col = "white", lwd = 2)
    graphics::segments(xlim[1], base, xlim[2], col = "#d9e0e9", lwd = 1)
    graphics::mtext(labels[i], 2, 0.5, at = base + 0.35, cex = 0.85 * graphics::par("cex"))
  }
}

tv_run(analysis())
