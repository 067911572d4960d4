#' id: equivalencia-tost
#' title: Equivalência e não inferioridade (TOST)
#' summary: Testa se a diferença entre duas medidas é pequena o bastante para ser irrelevante, com
#'   dois testes unilaterais contra uma margem declarada antes da conta. A margem e a fonte que a
#'   justifica saem junto do resultado.
#' description: Um teste comum com p alto não mostra que duas medidas são iguais: pode só faltar amostra. Este cartão inverte a pergunta e exige que os dados mostrem que a diferença cabe na margem.
#' A margem é uma decisão clínica ou metodológica, tomada antes de ver os dados. Escolhida depois, ela faz o teste dizer o que se quiser.
#' category: estatistica
#' inputs: table | 1 | 1 | Tabela CSV ou TSV com uma linha por participante
#' param: variavel | Medida | column |  | required=true, help=Coluna numérica analisada. No desenho
#'   pareado, a primeira das duas medidas.
#' param: desenho | Desenho | select | duas_amostras | options=duas_amostras:Dois grupos
#'   independentes, pareado:Duas medidas do mesmo participante, uma_amostra:Uma média contra um
#'   valor de referência, help=Define o erro-padrão da diferença e os graus de liberdade. Trate
#'   como pareadas só duas medidas do mesmo participante, em duas colunas da mesma linha.
#' param: grupo | Grupo | column |  | help=Só para dois grupos. A coluna precisa ter exatamente
#'   dois níveis; a diferença é o segundo menos o primeiro, que é o controle, o placebo ou o
#'   tratamento padrão. O resultado mostra a ordem.
#' param: variavel2 | Segunda medida | column |  | help=Só para o desenho pareado. A diferença é a
#'   segunda medida menos a primeira.
#' param: referencia | Valor de referência | number | 0 | help=Só para uma amostra. A diferença
#'   testada é a média menos este valor.
#' param: hipotese | O que se quer mostrar | select | equivalencia |
#'   options=equivalencia:Equivalência (dentro da margem nos dois sentidos), nao_inferioridade:Não
#'   inferioridade (não fica abaixo da margem inferior), nao_superioridade:Não superioridade (não
#'   passa da margem superior), help=Na equivalência os dois testes unilaterais precisam rejeitar.
#'   Não inferioridade e não superioridade testam um lado só, e usam só a margem desse lado.
#' param: margem_inferior | Margem inferior | number |  | help=Menor diferença ainda irrelevante.
#'   Na equivalência é um número negativo. Não há valor de partida: a margem é uma decisão do
#'   estudo.
#' param: margem_superior | Margem superior | number |  | help=Maior diferença ainda irrelevante.
#'   Na equivalência é um número positivo. Não há valor de partida: a margem é uma decisão do
#'   estudo.
#' param: margem_escala | Unidade da margem | select | bruta | options=bruta:Unidade da própria
#'   medida, d_cohen:Desvios-padrão (d de Cohen), help=Prefira a unidade da medida. A margem em
#'   desvios-padrão é convertida com o desvio-padrão combinado desta amostra, e por isso muda de
#'   uma amostra para outra; o resultado registra o valor usado. Fonte: Lakens (2017).
#' param: margem_origem | De onde vem a margem | string |  | required=true, help=Referência com
#'   DOI, exigência do protocolo, consenso de um comitê ou menor diferença de interesse acordada.
#'   Sem essa justificativa o cartão não executa.
#' param: alfa | Alfa de cada teste unilateral | number | 0.05 | min=0.001, max=0.2, step=0.005,
#'   help=O intervalo mostrado é o de 1 − 2α (90% para α = 0,05): há equivalência quando ele cabe
#'   inteiro na margem. Fonte: Schuirmann (1987).
#' param: variancias | Variâncias dos grupos | select | welch | options=welch:Não supor iguais
#'   (Welch), iguais:Iguais (t de Student), help=Só para dois grupos. Welch não supõe variâncias
#'   iguais e perde pouco quando elas são.
#' tags: equivalência, não inferioridade, TOST, margem, tabela
#' estimatedTime: poucos segundos
#' references: Schuirmann DJ. A comparison of the two one-sided tests procedure and the power approach for assessing the equivalence of average bioavailability. J Pharmacokinet Biopharm. 1987;15(6):657-680.
#' references: Lakens D. Equivalence tests: a practical primer for t tests, correlations, and meta-analyses. Soc Psychol Personal Sci. 2017;8(4):355-362.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  data <- tv_read_measures(tv_file())
  variable <- tv_columns(data, "variavel", numeric = TRUE)
  data <- tv_without_codes(data, c(variable, tv_param("variavel2"), tv_param("grupo")))
  sample <- switch(tv_param("desenho"),
    uma_amostra = one_mean(data, variable),
    duas_amostras = two_groups(data, variable),
    pareado = two_measures(data, variable)
  )
  if (sample$error == 0) {
    tv_fail("“", variable, "” não varia, então não há o que testar. Confira a coluna escolhida.")
  }
  hypothesis <- tv_param("hipotese")
  declared <- declared_margin(hypothesis)
  margin <- if (tv_param("margem_escala") == "d_cohen") declared * sample$sd else declared
  alpha <- tv_param("alfa")
  if (isFALSE(sample$sure) && !(hypothesis == "equivalencia" && sum(declared) == 0)) {
    tv_warn_first(
      "Os rótulos não dizem qual grupo é o de comparação, e contou como tal “", sample$sides[1], "”. Se for “", sample$sides[2],
      "”, a conclusão não vale: troque os rótulos por “Controle” e “Tratamento” e execute de novo."
    )
  }
  tv_warn_repeated(data, sample$used)
  tv_log("Testando ", sample$difference, " contra a margem de ", span(margin), ".")

  tests <- one_sided(sample, margin)
  p <- max(tests$p)
  shown <- p < alpha
  level <- tv_number(100 * (1 - 2 * alpha))
  interval <- sample$estimate + c(low = -1, high = 1) * stats::qt(1 - alpha, sample$df) * sample$error
  between <- tv_interval(interval, paste0("IC ", level, "%"))
  # That interval leaves alfa on each side; a difference from 0 may lie on either.
  differs <- 2 * stats::pt(-abs(sample$estimate / sample$error), sample$df) < alpha

  tv_metric(
    capitalised(GOALS[[hypothesis]], " demonstrada"), shown,
    description = paste0("com alfa de ", tv_number(alpha))
  )
  tv_metric("Diferença", sample$estimate, description = paste0(sample$difference, "; ", between))
  tv_metric("Valor de p", p, description = if (nrow(tests) == 2) "o maior dos dois testes unilaterais")
  tv_tell_participants(sample$n, nrow(data))
  tv_text("Resultado", c(
    verdict(hypothesis, sample$sides, shown, differs, interval, margin, level),
    paste0(
      "Diferença: ", sample$difference, " = ", tv_number(sample$estimate), "; ", between, "."
    ),
    paste0("Margem declarada: ", span(margin), ". Origem: ", tv_param("margem_origem")),
    if (tv_param("margem_escala") == "d_cohen") {
      paste0(
        "A margem foi declarada em desvios-padrão (", span(declared),
        ") e convertida com o desvio-padrão combinado ",
        "desta amostra, ", tv_number(sample$sd), ". Em outra amostra ela seria outra."
      )
    }
  ))
  tv_plot("Diferença e margem", draw(sample, interval, margin, level), height = 3)
  tv_table("Testes unilaterais", data.frame(
    `Hipótese rejeitada quando p < alfa` = tests$null, t = tests$t, `Graus de liberdade` = sample$df,
    p = tests$p,
    check.names = FALSE
  ))
}

GOALS <- c(
  equivalencia = "equivalência", nao_inferioridade = "não inferioridade",
  nao_superioridade = "não superioridade"
)

# Each design gives the difference with its standard error and degrees of freedom, and the measure's standard
# deviation, pooled when there are two.
one_mean <- function(data, variable) {
  used <- !is.na(data[[variable]])
  values <- data[[variable]][used]
  enough(length(values))
  reference <- tv_param("referencia")
  tell_deciding(data[used, , drop = FALSE], variable, values - reference)
  list(
    estimate = mean(values) - reference, error = stats::sd(values) / sqrt(length(values)),
    df = length(values) - 1,
    sd = stats::sd(values), n = length(values), used = used,
    difference = paste("média de", variable, "−", tv_number(reference, 6))
  )
}

two_groups <- function(data, variable) {
  group <- tv_columns(data, "grupo")
  if (is.null(group)) tv_fail("Escolha a coluna do grupo, ou outro desenho, e execute de novo.")
  groups <- tv_two_groups(data, variable, group)
  # What is new is compared with the control, placebo or standard.
  classes <- tv_two_classes(data.frame(label = sub(paste(group, "= "), "", names(groups), fixed = TRUE)), "label")
  groups <- groups[order(classes$is)]
  tv_tell_deciding_value(data, variable, group, groups)
  n <- lengths(groups)
  variance <- vapply(groups, stats::var, 0)
  pooled <- sum((n - 1) * variance) / (sum(n) - 2)
  if (tv_param("variancias") == "iguais") {
    error <- sqrt(pooled * sum(1 / n))
    df <- sum(n) - 2
  } else {
    error <- sqrt(sum(variance / n))
    df <- sum(variance / n)^2 / sum((variance / n)^2 / (n - 1))
  }
  list(
    estimate = mean(groups[[2]]) - mean(groups[[1]]), error = error, df = df, sd = sqrt(pooled), n = sum(n),
    difference = paste0(variable, ", ", names(groups)[2], " − ", names(groups)[1]), sides = names(groups),
    sure = classes$sure, used = !is.na(data[[variable]]) & !is.na(data[[group]])
  )
}

two_measures <- function(data, variable) {
  second <- tv_columns(data, "variavel2", numeric = TRUE)
  if (is.null(second) || second == variable) {
    tv_fail("O desenho pareado compara duas colunas. Escolha a segunda medida e execute de novo.")
  }
  used <- stats::complete.cases(data[c(variable, second)])
  both <- data[used, c(variable, second)]
  if (nrow(both) < nrow(data)) {
    tv_warn("Linhas que ficaram de fora por não terem as duas medidas: ", nrow(data) - nrow(both), ".")
  }
  enough(nrow(both))
  differences <- both[[2]] - both[[1]]
  tell_deciding(both, names(both), differences)
  list(
    estimate = mean(differences), error = stats::sd(differences) / sqrt(nrow(both)), df = nrow(both) - 1,
    sd = sqrt(mean(c(stats::var(both[[1]]), stats::var(both[[2]])))), n = nrow(both),
    difference = paste(second, "−", variable), sides = names(both), used = used
  )
}

# Names a row that alone decides the mean of these differences.
tell_deciding <- function(data, columns, differences) {
  found <- tv_deciding_row(differences, matrix(1, length(differences)))
  if (is.null(found)) return(invisible())
  means <- tv_number(found$slope)
  tv_tell_deciding_row(data, found$row, columns, paste0("a diferença seria de ", means[2], ", e não de ", means[1]))
}

enough <- function(n) {
  if (n < 3) {
    tv_fail(
      "São precisos pelo menos 3 participantes com a medida, e a tabela tem ", n, ". Complete a tabela."
    )
  }
}

# The bounds that the hypothesis uses, named low and high.
declared_margin <- function(hypothesis) {
  low <- if (hypothesis != "nao_superioridade") bound("margem_inferior", "margem inferior")
  high <- if (hypothesis != "nao_inferioridade") bound("margem_superior", "margem superior")
  if (hypothesis == "equivalencia" && (low >= 0 || high <= 0)) {
    tv_fail(
      "Na equivalência a margem inferior é negativa e a superior é positiva; vieram ", tv_number(low), " e ",
      tv_number(high), ". Corrija as margens e execute de novo."
    )
  }
  if (hypothesis == "nao_inferioridade" && low > 0 || hypothesis == "nao_superioridade" && high < 0) {
    tv_warn(
      "A margem está do outro lado do zero: assim o teste exige uma diferença, e não só que ela seja ",
      "irrelevante."
    )
  }
  c(low = low, high = high)
}

bound <- function(parameter, name) {
  value <- tv_param(parameter)
  if (is.null(value)) {
    tv_fail("Declare a ", name, ", isto é, até onde uma diferença ainda é irrelevante, e execute de novo.")
  }
  value
}

one_sided <- function(sample, margin) {
  t <- (sample$estimate - margin) / sample$error
  is_low <- names(margin) == "low"
  data.frame(
    null = paste0("diferença ", ifelse(is_low, "≤ ", "≥ "), tv_number(margin)), t = t,
    p = ifelse(is_low, stats::pt(t, sample$df, lower.tail = FALSE), stats::pt(t, sample$df))
  )
}

verdict <- function(hypothesis, sides, shown, differs, interval, margin, level) {
  goal <- GOALS[[hypothesis]]
  if (length(sides)) {
    sides <- paste0("“", sides, "”")
    goal <- paste(goal, if (hypothesis == "equivalencia") {
      paste("entre", tv_enumeration(sides))
    } else {
      paste("de", sides[2], "em relação a", sides[1])
    })
  }
  if (shown) {
    return(paste0(
      "Os dados demonstram ", goal, ": o intervalo de ", level, "% da diferença ",
      if (length(margin) == 2) "cabe inteiro na margem." else "não passa da margem.",
      if (hypothesis == "equivalencia" && differs) {
        " Há uma diferença, mas irrelevante por essa margem."
      }
    ))
  }
  if (isTRUE(interval[2] < margin["low"]) || isTRUE(interval[1] > margin["high"])) {
    return(paste0("Os dados não demonstram ", goal, ": a diferença fica inteira fora da margem."))
  }
  paste0(
    "Os dados não demonstram ", goal, ": o intervalo de ", level, "% da diferença passa da margem. ",
    "Isso não prova que a diferença importa; uma amostra maior pode decidir."
  )
}

draw <- function(sample, interval, margin, level) {
  space <- range(interval, margin, 0)
  graphics::par(mar = replace(graphics::par("mar"), 2, 1.2))
  graphics::plot.new()
  graphics::plot.window(space + c(-0.12, 0.12) * diff(space), c(0, 1))
  inside <- graphics::par("usr")[1:2]
  if ("low" %in% names(margin)) inside[1] <- margin[["low"]]
  if ("high" %in% names(margin)) inside[2] <- margin[["high"]]
  edge <- tv_palette()[4]
  graphics::rect(inside[1], 0, inside[2], 1, col = grDevices::adjustcolor(edge, 0.12), border = NA)
  graphics::segments(margin, 0, y1 = 1, col = edge, lty = 2)
  graphics::segments(0, 0, y1 = 0.82, col = "grey70", lwd = 1)
  graphics::segments(interval[1], 0.45, interval[2], lwd = 4, col = tv_palette()[1])
  graphics::points(sample$estimate, 0.45, pch = 16, cex = 1.6, col = tv_palette()[1])
  graphics::text(mean(inside), 0.91, "dentro da margem", col = edge, cex = 0.85)
  marks <- pretty(space)
  graphics::axis(1, marks, format(marks, decimal.mark = ",", trim = TRUE, drop0trailing = TRUE), lwd = 0)
  tv_axis_titles(paste0("Diferença: ", sample$difference, ", com IC ", level, "%"))
}

span <- function(limits) {
  if (length(limits) == 2) return(paste(tv_number(limits), collapse = " a "))
  paste(if (names(limits) == "low") "a partir de" else "até", tv_number(limits))
}

capitalised <- function(...) {
  text <- paste0(...)
  paste0(toupper(substr(text, 1, 1)), substring(text, 2))
}

tv_run(analysis())
