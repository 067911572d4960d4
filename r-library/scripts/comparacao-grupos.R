#' id: comparacao-grupos
#' title: Comparação entre grupos
#' summary: Compara uma medida contínua entre dois ou mais grupos pelo teste adequado (teste t de
#'   Student ou de Welch, teste t pareado, Mann-Whitney ou Wilcoxon, ANOVA, Kruskal-Wallis) e
#'   informa o tamanho do efeito com seu intervalo de confiança.
#' description: A tabela traz uma linha por participante, uma coluna com a medida e outra com o grupo. Linhas sem um dos dois valores ficam de fora, e o resultado diz quantas são.
#' No modo automático, dois grupos são comparados pelo t de Student, pelo t de Welch quando as variâncias diferem ou pelo teste de Mann-Whitney quando a medida não é normal; três ou mais, pela ANOVA, pela ANOVA de Welch ou pelo teste de Kruskal-Wallis. Se a medida não é normal e os grupos menores variam mais, os postos são comparados pelo teste de Welch. Os pares de grupos são então comparados com a mesma família de testes.
#' Os testes de postos (Mann-Whitney, Wilcoxon e Kruskal-Wallis) dizem se um grupo costuma ter valores maiores que outro, e não se as médias ou as medianas diferem.
#' category: estatistica
#' inputs: table | 1 | 1 | Tabela CSV ou TSV com uma linha por participante
#' param: variavel | Medida | column |  | required=true, help=Coluna numérica comparada entre os
#'   grupos.
#' param: grupo | Grupo | column |  | required=true, help=Coluna categórica que separa os
#'   participantes, por exemplo o diagnóstico.
#' param: teste | Teste | select | automatico | options=automatico:Automático (recomendado), t_student:t
#'   de Student (variâncias iguais), welch:Welch (variâncias diferentes), mann_whitney:Mann-Whitney
#'   ou Wilcoxon, anova:ANOVA de um fator, kruskal:Kruskal-Wallis, help=O modo automático olha a
#'   normalidade (Shapiro-Wilk) e a igualdade das variâncias (Brown-Forsythe) a 5%, e se grupos de
#'   tamanhos diferentes variam de modo diferente. Em um estudo confirmatório, escolha o teste
#'   antes de ver os dados.
#' param: pareado | Amostras pareadas | boolean | false | help=Ligue só quando os dois grupos são
#'   medidas repetidas dos mesmos participantes. A coluna do participante junta os pares; sem ela,
#'   as linhas precisam estar na mesma ordem.
#' param: correcao | Correção das comparações entre pares | select | holm | options=holm:Holm, bonferroni:Bonferroni, bh:Benjamini-Hochberg
#'   (FDR), nenhuma:Nenhuma, help=Usada quando há três ou mais grupos. Holm controla a chance de
#'   qualquer falso positivo; Benjamini-Hochberg, a proporção deles.
#' tags: grupos, teste t, ANOVA, Mann-Whitney, Kruskal-Wallis, tamanho de efeito, tabela
#' estimatedTime: poucos segundos
#' references: Delaney HD, Vargha A. Comparing several robust tests of stochastic equality with ordinally scaled variables and small to moderate sized samples. Psychol Methods. 2002;7(4):485-503.
#' references: Cohen J. Statistical power analysis for the behavioral sciences. 2. ed. Hillsdale: Erlbaum; 1988.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  data <- tv_read_measures(tv_file())
  variable <- tv_columns(data, "variavel", numeric = TRUE)
  group <- tv_columns(data, "grupo")
  data <- tv_without_codes(data, c(variable, group))
  paired <- tv_param("pareado")
  groups <- if (paired) pairs_of(data, variable, group) else tv_groups(data, variable, group)
  if (all(vapply(groups, stats::sd, 0) == 0)) {
    tv_fail(
      "“", variable,
      "” não varia dentro de nenhum grupo, então não há o que testar. Confira a coluna escolhida."
    )
  }
  if (paired && stats::sd(signif(groups[[1]] - groups[[2]], 9)) == 0) {
    tv_fail("A diferença entre ", tv_enumeration(names(groups)), " é a mesma em todos os pares, então não há o que testar. Confira a coluna escolhida.")
  }

  chosen <- tv_param("teste")
  choice <- if (chosen == "automatico") suitable_test(groups, paired) else list(test = chosen)
  # Ranks are not turned round by a single value.
  if (choice$test %in% c("t_student", "welch", "anova")) {
    if (paired) tell_deciding_pair(data, variable, group, groups) else tv_tell_deciding_value(data, variable, group, groups)
  }
  tv_log("Comparando “", variable, "” entre ", paste(names(groups), collapse = ", "), ".")
  result <- compare(groups, choice$test, paired)
  if (!paired) warn_of_people(data, variable, group)

  if (!is.null(result$difference)) {
    tv_metric(
      result$difference_name, result$difference[["estimate"]],
      description = paste(c(paste(names(groups), collapse = " \u2212 "), tv_interval(result$difference)), collapse = "; ")
    )
  }
  tv_metric(result$effect_name, result$effect[["estimate"]], description = tv_interval(result$effect))
  tv_metric("Valor de p", result$p, description = result$name)
  used <- sum(lengths(groups)) / if (paired) 2 else 1
  tv_tell_participants(used, if (paired) attr(groups, "pairs") else nrow(data))
  tv_text("Resultado", report(groups, variable, result, choice$reason, paired))

  tv_plot_groups(paste(variable, "por", group), groups, variable)
  if (paired) {
    differences <- stats::setNames(list(groups[[1]] - groups[[2]]), paste(names(groups), collapse = " \u2212 "))
    tv_plot_groups("Diferença em cada par", differences, paste("Diferença de", variable), reference = 0)
  }
  tv_table("Teste", tv_test_row(result))
  tv_table("Resumo por grupo", summary_of(groups))
  if (length(groups) > 2) {
    tv_table("Comparações entre pares", pairwise(groups, choice$test, tv_param("correcao")))
  }
}

warn_of_people <- function(data, variable, group) {
  used <- stats::complete.cases(data[c(variable, group)])
  in_both <- function() {
    rows <- tv_split_groups(which(used), data[[group]][used], group)
    length(rows) == 2 && !is.null(pairs_by_person(data[intersect(names(data), tv_person_column(data))], rows))
  }
  # Only asked where somebody returns.
  tv_warn_repeated(data, used, then = if (in_both()) ", que estão nos dois grupos. Ligue “Amostras pareadas” e execute de novo.")
}

# Repeated measures: a person's in one group belongs to that in the other. Where no column tells the people, the n-th row of one
# group belongs to the n-th of the other.
pairs_of <- function(data, variable, group) {
  rows <- tv_split_groups(seq_len(nrow(data)), data[[group]], group)
  ordered <- if (length(rows) == 2) pairs_by_person(data[setdiff(names(data), c(variable, group))], rows)
  if (is.null(ordered) && (length(rows) != 2 || length(rows[[1]]) != length(rows[[2]]))) {
    tv_fail(
      "Amostras pareadas pedem dois grupos com o mesmo número de linhas; “", group, "” tem ",
      paste0(names(rows), " (", lengths(rows), ")", collapse = ", "),
      ". Deixe uma linha por participante e momento, com o valor em uma coluna e o momento em outra, que é a do grupo, e não antes e depois em duas ",
      "colunas. Se os grupos são de pessoas diferentes, desligue “Amostras pareadas”."
    )
  }
  if (is.null(ordered)) warn_of_order(data, variable, rows) else rows[] <- ordered
  groups <- lapply(rows, function(own) data[[variable]][own])
  complete <- !is.na(groups[[1]]) & !is.na(groups[[2]])
  if (!all(complete)) tv_warn(sum(!complete), " pares ficaram de fora por não terem as duas medidas.")
  if (sum(complete) < 3) {
    tv_fail("Só ", sum(complete), " pares têm as duas medidas; são precisos pelo menos 3.")
  }
  structure(lapply(groups, `[`, complete), rows = lapply(rows, `[`, complete), pairs = length(complete))
}

# Of the pair that alone decides the mean difference, the value that lies further from the others of its group is named.
tell_deciding_pair <- function(data, variable, group, groups) {
  found <- tv_deciding_row(groups[[1]] - groups[[2]], matrix(1, length(groups[[1]])))
  if (is.null(found)) return(invisible())
  far <- vapply(groups, function(values) abs(values[found$row] - stats::median(values)), 0)
  difference <- tv_number(found$slope)
  tv_tell_deciding_row(data, attr(groups, "rows")[[which.max(far)]][found$row], c(group, variable), paste0(
    "a diferença de médias (", paste(names(groups), collapse = " \u2212 "), ") seria de ", difference[2], ", e não de ",
    difference[1]
  ))
}

# The rows of both groups in one order of the people, NA where somebody lacks one, or NULL where no column tells them: it has
# nobody twice in a group, and most people in both.
pairs_by_person <- function(data, rows) {
  person <- tv_person_column(data)
  whole <- vapply(data, function(values) !is.numeric(values) || all(values == trunc(values), na.rm = TRUE), NA)
  keys <- lapply(c(person, setdiff(names(data)[whole], person)), function(name) tv_people(data, name))
  for (key in keys) {
    first <- key[rows[[1]]]
    second <- key[rows[[2]]]
    if (anyDuplicated(first) || anyDuplicated(second) || mean(first %in% second) <= 0.5) next
    people <- union(first, second)
    return(list(rows[[1]][match(people, first)], rows[[2]][match(people, second)]))
  }
}

# A table that is sorted by the measure joins the lowest of one group to the lowest of the other.
warn_of_order <- function(data, variable, rows) {
  sorted <- vapply(rows, function(own) {
    values <- data[[variable]][own]
    values <- values[!is.na(values)]
    length(values) > 4 && (!is.unsorted(values) || !is.unsorted(-values))
  }, NA)
  if (any(sorted)) {
    tv_warn_first(
      "Os pares estão trocados: eles seguem a ordem das linhas, e a tabela está na ordem de “", variable, "”. Deixe cada ",
      "participante uma vez em cada grupo, com a coluna “participant_id”, ou ordene a tabela por eles, e execute de novo."
    )
  } else {
    column <- tv_person_column(data)
    tv_warn_first(
      "Os pares foram formados pela ordem das linhas, porque ",
      if (is.null(column)) "nenhuma coluna diz de quem é cada linha" else paste0("nem todos estão uma vez em cada grupo na coluna “", column, "”"),
      ". Confira se a ordem é a mesma nos dois",
      if (is.null(column)) ", ou ponha o código de cada participante na coluna “participant_id” e execute de novo", "."
    )
  }
}

# The test that suits the groups, and the reason.
suitable_test <- function(groups, paired) {
  samples <- if (paired) list(groups[[1]] - groups[[2]]) else groups
  normal <- all(vapply(samples, normality, 0) >= 0.05, na.rm = TRUE)
  if (paired) {
    if (normal) return(list(test = "t_student", reason = "não se mostrou que as diferenças se afastem da normal"))
    return(list(test = "mann_whitney", reason = "as diferenças não seguem a normal"))
  }
  two <- length(groups) == 2
  # Welch's analysis of variance can't weigh a group whose values are all the same.
  constant <- !two && any(vapply(groups, stats::sd, 0) == 0)
  if (!normal || constant) {
    reason <- if (normal) "em um dos grupos os valores são todos iguais" else "em pelo menos um dos grupos a medida não segue a normal"
    if (constant || error_ratio(ranks_of(groups)) < 1.2) return(list(test = if (two) "mann_whitney" else "kruskal", reason = reason))
    return(list(test = "welch_ranks", reason = paste0(reason, ", e os postos ", if (two) "do grupo menor" else "dos grupos menores", " variam mais")))
  }
  reason <- "não se mostrou que a medida se afaste da normal"
  if (isTRUE(tv_equal_variances(groups) < 0.05)) return(list(test = "welch", reason = paste0(reason, ", e as variâncias diferem")))
  if (abs(log(error_ratio(groups))) > log(1.2)) {
    return(list(test = "welch", reason = paste0(reason, ", e os grupos têm tamanhos diferentes: é mais seguro não supor variâncias iguais")))
  }
  list(test = if (two) "t_student" else "anova", reason = paste(reason, "nem que as variâncias difiram"))
}

# How much larger the variance between means of groups is by chance than tests for equal variances take it to be. Where small groups
# vary more than large ones, these tests find a difference in up to a quarter of the studies without one; where large groups do, they
# miss up to a third of the true ones. Among few values the Brown-Forsythe test seldom notices.
error_ratio <- function(groups) {
  n <- lengths(groups)
  variance <- vapply(groups, stats::var, 0)
  between <- sum((1 - n / sum(n)) * variance) / (length(n) - 1)
  between / (sum((n - 1) * variance) / (sum(n) - length(n)))
}

ranks_of <- function(groups) split(rank(unlist(groups)), labels_of(groups))

# Shapiro-Wilk needs 3 to 5000 values that differ.
normality <- function(values) {
  if (length(values) < 3 || length(values) > 5000 || stats::sd(values) == 0) {
    NA_real_
  } else {
    stats::shapiro.test(values)$p.value
  }
}

compare <- function(groups, test, paired = FALSE) {
  two <- length(groups) == 2
  if (!two && test %in% c("t_student", "mann_whitney")) {
    tv_fail(
      "O teste escolhido compara dois grupos, e há ", length(groups),
      ". Escolha ANOVA, Welch ou Kruskal-Wallis."
    )
  }
  if (paired && test %in% c("anova", "kruskal")) {
    tv_fail("Para amostras pareadas escolha o teste t ou o de Wilcoxon.")
  }
  if (two && test %in% c("t_student", "welch")) {
    return(compare_means(groups[[1]], groups[[2]], test == "t_student", paired))
  }
  if (test == "mann_whitney") return(compare_ranks(groups[[1]], groups[[2]], paired))
  if (two && test == "welch_ranks") return(compare_uneven_ranks(groups))

  values <- unlist(groups)
  group <- labels_of(groups)
  if (test %in% c("kruskal", "welch_ranks")) {
    found <- stats::kruskal.test(values, group)
    result <- list(
      name = "Kruskal-Wallis", symbol = "H", statistic = found$statistic[[1]], df = found$parameter[[1]], p = found$p.value,
      effect_name = "Épsilon ao quadrado", effect = c(estimate = found$statistic[[1]] / (length(values) - 1), low = NA, high = NA),
      ranks = TRUE
    )
    if (test == "kruskal") return(result)
    found <- stats::oneway.test(rank(values) ~ group)
    return(utils::modifyList(result, list(
      name = "ANOVA de Welch dos postos", symbol = "F", statistic = found$statistic[[1]], df = unname(found$parameter), p = found$p.value
    )))
  }
  found <- stats::oneway.test(values ~ group, var.equal = test == "anova")
  classic <- stats::oneway.test(values ~ group, var.equal = TRUE)
  eta <- tv_eta_squared(classic$statistic[[1]], classic$parameter[[1]], classic$parameter[[2]])
  if (test == "welch") eta[c("low", "high")] <- NA
  list(
    name = if (test == "anova") "ANOVA de um fator" else "ANOVA de Welch", symbol = "F",
    statistic = found$statistic[[1]], df = unname(found$parameter), p = found$p.value,
    effect_name = "Eta ao quadrado", effect = eta
  )
}

compare_means <- function(a, b, equal, paired) {
  found <- stats::t.test(a, b, paired = paired, var.equal = equal)
  list(
    name = if (paired) "t pareado" else if (equal) "t de Student" else "t de Welch",
    symbol = "t", statistic = found$statistic[[1]], df = found$parameter[[1]], p = found$p.value,
    difference_name = "Diferença de médias",
    difference = c(estimate = mean(a) - mean(b), low = found$conf.int[1], high = found$conf.int[2]),
    effect_name = if (paired) "d de Cohen das diferenças" else "g de Hedges",
    effect = if (paired) tv_cohen_dz(a - b) else tv_hedges_g(a, b, equal)
  )
}

compare_ranks <- function(a, b, paired) {
  # R takes the exact p in the same cases, and warns in the others.
  ranked <- if (paired) c(0, abs(a - b)) else c(a, b)
  exact <- !anyDuplicated(ranked) && max(length(a), length(b)) < 50
  # R stops at the interval where neither group varies.
  varies <- stats::sd(a) > 0 || stats::sd(b) > 0
  # R finds the typical difference only to within 0.0001, whatever the unit: diffusivities in mm²/s lie below 0.001.
  digits <- 8 - floor(log10(diff(range(a, b))))
  found <- stats::wilcox.test(a, b, paired = paired, exact = exact, conf.int = varies, tol.root = 10^-digits / 10)
  # Among so few values no order of the ranks has a p below 0.05, and an interval of 95 % would have no end.
  orders <- if (paired) 2^length(a) else choose(length(a) + length(b), length(a))
  interval <- if (2 / orders > 0.05) c(NA, NA) else found$conf.int
  list(
    name = if (paired) "Wilcoxon pareado" else "Mann-Whitney",
    symbol = if (paired) "V" else "U", statistic = found$statistic[[1]], p = found$p.value,
    difference_name = "Diferença típica (Hodges-Lehmann)",
    difference = if (varies) {
      # R rounds to "-0", too.
      round(c(estimate = found$estimate[[1]], low = interval[1], high = interval[2]), digits) + 0
    } else {
      c(estimate = a[1] - b[1], low = NA, high = NA)
    },
    effect_name = "Correlação rank-bisserial",
    effect = if (paired) signed_ranks(a - b) else tv_rank_biserial(a, b), ranks = TRUE
  )
}

# The interval of the typical difference holds only for groups that vary alike.
compare_uneven_ranks <- function(groups) {
  result <- compare_ranks(groups[[1]], groups[[2]], FALSE)
  ranks <- ranks_of(groups)
  found <- stats::t.test(ranks[[1]], ranks[[2]])
  result$difference[c("low", "high")] <- NA
  utils::modifyList(result, list(
    name = "t de Welch dos postos", symbol = "t", statistic = found$statistic[[1]], df = found$parameter[[1]], p = found$p.value
  ))
}

signed_ranks <- function(differences) {
  differences <- differences[differences != 0]
  ranks <- rank(abs(differences))
  c(estimate = sum(ranks * sign(differences)) / sum(ranks), low = NA, high = NA)
}

# After an analysis of variance the pairs share its error, which all groups estimate.
share_error <- function(result, a, b, groups) {
  df <- sum(lengths(groups)) - length(groups)
  variance <- sum((lengths(groups) - 1) * vapply(groups, stats::var, 0)) / df
  error <- sqrt(variance * (1 / length(a) + 1 / length(b)))
  difference <- result$difference[["estimate"]]
  reach <- stats::qt(0.975, df) * error
  utils::modifyList(result, list(
    statistic = difference / error, df = df, p = 2 * stats::pt(-abs(difference / error), df),
    difference = c(estimate = difference, low = difference - reach, high = difference + reach)
  ))
}

pairwise <- function(groups, test, correction) {
  family <- c(anova = "t_student", welch = "welch", kruskal = "mann_whitney", welch_ranks = "welch_ranks")[[test]]
  pairs <- utils::combn(length(groups), 2, simplify = FALSE)
  results <- lapply(pairs, function(pair) {
    result <- compare(groups[pair], family)
    if (test == "anova") share_error(result, groups[[pair[1]]], groups[[pair[2]]], groups) else result
  })
  p <- vapply(results, `[[`, 0, "p")
  part <- function(field, which) vapply(results, function(result) result[[field]][[which]], 0)
  table <- data.frame(
    vapply(pairs, function(pair) paste(names(groups)[pair], collapse = " \u2212 "), ""),
    part("difference", "estimate"), part("difference", "low"), part("difference", "high"),
    part("effect", "estimate"), vapply(results, `[[`, 0, "statistic"),
    vapply(results, function(result) c(result$df, NA)[1], 0), p,
    stats::p.adjust(p, c(holm = "holm", bonferroni = "bonferroni", bh = "BH", nenhuma = "none")[[correction]])
  )
  names(table) <- c(
    "Par", results[[1]]$difference_name, "IC 95% de", "IC 95% até", results[[1]]$effect_name, results[[1]]$symbol,
    "Graus de liberdade", "p", "p corrigido"
  )
  if (family == "mann_whitney") table$`Graus de liberdade` <- NULL
  if (correction == "nenhuma") table$`p corrigido` <- NULL
  table
}

summary_of <- function(groups) {
  column <- function(f) vapply(groups, f, 0)
  data.frame(
    Grupo = names(groups), n = lengths(groups), Média = column(mean), `Desvio-padrão` = column(stats::sd),
    Mediana = column(stats::median), Mínimo = column(min), Máximo = column(max),
    `p de normalidade (Shapiro-Wilk)` = column(normality), check.names = FALSE
  )
}

report <- function(groups, variable, result, reason, paired) {
  counts <- result$symbol %in% c("U", "V")
  ranks <- isTRUE(result$ranks)
  centres <- vapply(groups, function(values) {
    if (!ranks) return(paste0(tv_number(mean(values)), " (DP ", tv_number(stats::sd(values)), ")"))
    quartiles <- tv_number(stats::quantile(values, c(0.25, 0.5, 0.75)))
    paste0(quartiles[2], " (quartis ", quartiles[1], " e ", quartiles[3], ")")
  }, "")
  freedom <- if (!is.null(result$df)) paste0("(", paste(tv_number(result$df), collapse = "; "), ")")
  c(
    if (ranks && result$p < 0.05) finding_of_ranks(names(groups), result$effect[["estimate"]], paired),
    paste0(
      if (ranks) "Medianas" else "Médias", " de “", variable, "”: ", paste0(names(groups), ": ", centres, collapse = "; "),
      "."
    ),
    paste0(
      result$name, ": ", result$symbol, freedom, " = ", tv_number(result$statistic, if (counts) 6 else 3), ", ",
      tv_p(result$p), "; ", result$effect_name, " = ",
      tv_number(result$effect[["estimate"]]),
      if (is.finite(result$effect[["low"]])) paste0(" (", tv_interval(result$effect), ")"), "."
    ),
    # As simulated with 2 to 8 groups, from 3 values on, where the smallest vary two or three times as much: 8 to 20 %, and less beyond.
    if (!is.null(reason) && result$p < 0.05 && min(lengths(groups)) < min(length(groups) + 2, max(lengths(groups)) / 2)) paste0(
      "Com ", length(groups), " grupos, o menor com ", min(lengths(groups)), " valores, o acaso pode dar um p abaixo de 0,05 em 10% dos ",
      "estudos ou mais, e não em 5%: isso ocorre quando os grupos menores variam mais."
    ),
    if (!is.null(reason)) paste0("Teste escolhido automaticamente porque ", reason, "."),
    if (result$p >= 0.05) "Um valor de p alto não mostra que os grupos são iguais."
  )
}

# Ranks tell that one group tends to have larger values. That is easily read as a difference of means or of medians, which may well be
# the same where groups are skewed in unlike ways.
finding_of_ranks <- function(names, effect, paired) {
  if (effect < 0) names <- rev(names)
  found <- if (length(names) > 2) {
    "Pelo menos um dos grupos costuma ter valores maiores ou menores que os outros"
  } else if (paired) {
    paste0("Nos pares, as diferenças em que “", names[1], "” supera “", names[2], "” são mais numerosas ou maiores que as contrárias")
  } else {
    paste0("Os valores de “", names[1], "” costumam ser maiores que os de “", names[2], "”")
  }
  paste0(found, ". O teste compara isso, e não ", if (paired) "a média nem a mediana das diferenças." else "as médias nem as medianas.")
}

labels_of <- function(groups) factor(rep(names(groups), lengths(groups)), names(groups))

tv_run(analysis())
