#' id: agrupamento-subtipos
#' title: Agrupamento para identificação de subtipos
#' summary: Faz uma análise de cluster dos participantes (hierárquica, k-means ou PAM) para achar
#'   subtipos da doença que não se observam diretamente, mostra-os nos componentes principais (PCA)
#'   e os testa contra uma variável clínica que ficou de fora.
#' description: Todo método de agrupamento devolve grupos, mesmo onde eles não existem. A silhueta diz quanto os grupos se separam, e é comparada com a que a mesma busca acha em dados de um grupo só. A variável de validação diz se eles querem dizer algo fora dos dados que os formaram.
#' As variáveis do agrupamento diferem entre os subtipos por construção; testá-las entre eles não prova nada.
#' category: machine-learning
#' inputs: table | 1 | 1 | Tabela CSV ou TSV de participantes por variáveis
#' param: variaveis | Variáveis | columns |  | required=true, help=Colunas numéricas que definem os
#'   subtipos. A variável de validação não pode estar entre elas.
#' param: variavel_validacao | Variável de validação | column |  | help=Opcional: uma escala
#'   clínica ou um desfecho que não entrou no agrupamento. O cartão testa se ela difere entre os
#'   subtipos.
#' param: metodo | Método | select | hierarquico | options=hierarquico:Hierárquico aglomerativo, kmeans:k-means, pam:PAM
#'   (k-medoides), help=O hierárquico também desenha o dendrograma. O k-means é rápido e supõe
#'   grupos esféricos. O PAM usa participantes reais como centros e resiste a valores extremos.
#' param: ligacao | Ligação | select | ward.d2 | options=ward.d2:Ward (grupos compactos), average:Média
#'   (UPGMA), complete:Completa, help=Só para o método hierárquico: como se mede a distância entre
#'   dois grupos que podem se unir. Fonte: Murtagh & Legendre (2014).
#' param: k | Número de subtipos | integer | 0 | min=0, max=20, help=Com 0 o cartão escolhe o
#'   número de maior silhueta média. Fonte: Rousseeuw (1987).
#' param: k_max | Maior número na busca automática | integer | 6 | min=2, max=20, help=Até quantos
#'   subtipos a busca automática experimenta.
#' param: padronizar | Padronizar as variáveis | boolean | true | help=Transforma cada variável em
#'   escore z. Deixe ligado quando elas têm escalas diferentes; sem isso, a de números maiores
#'   decide os grupos.
#' param: seed | Semente | integer | 1 | min=0, help=Fixa os sorteios: os mesmos dados dão o mesmo
#'   resultado em toda execução.
#' tags: agrupamento, subtipos, k-means, PAM, silhueta, tabela
#' estimatedTime: alguns segundos
#' references: Rousseeuw PJ. Silhouettes: a graphical aid to the interpretation and validation of cluster analysis. J Comput Appl Math. 1987;20:53-65.
#' references: Kaufman L, Rousseeuw PJ. Finding groups in data: an introduction to cluster analysis. New York: Wiley; 1990.
#' references: Murtagh F, Legendre P. Ward's hierarchical agglomerative clustering method: which algorithms implement Ward's criterion? J Classif. 2014;31:274-295.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  data <- tv_read_measures(tv_file())
  columns <- unique(tv_columns(data, "variaveis", numeric = TRUE))
  outside <- tv_columns(data, "variavel_validacao")
  if (!is.null(outside) && outside %in% columns) {
    tv_fail(
      "“", outside,
      "” está entre as variáveis do agrupamento e por isso não pode validá-lo. Tire-a de um dos dois."
    )
  }
  rows <- nrow(data)
  data <- complete_rows(tv_without_codes(data, c(columns, outside)), columns)
  measures <- as.matrix(data[columns])
  tv_log("Agrupando ", nrow(measures), " participantes por ", length(columns), " variáveis.")

  numbers <- numbers_asked(measures)
  found <- groupings(measures, numbers, function(share, k) tv_progress(50 * share, paste("Experimentando", k, "subtipos")))
  searched <- found$searched
  best <- best_of(searched)
  subtype <- best$subtype
  k <- max(subtype)
  # A subtype of one person is more often a mistyped value, and tells nothing of the others.
  alone <- tabulate(subtype)[subtype] == 1
  chance <- compare_with_one_group(measures[if (sum(!alone) > 2 * k) !alone else TRUE, , drop = FALSE], numbers)
  measures <- found$measures

  tv_progress(90, "Descrevendo os subtipos")
  if (!chance$more) {
    tv_warn_first(
      if (any(alone)) "Fora quem ficou sozinho, estes" else "Estes", " dados não mostram subtipos: os grupos não se separam mais do que os de dados com um grupo só, de mesma assimetria e ",
      "correlação (silhueta média de ", tv_number(chance$observed), "; com um grupo só ela chega a ", tv_number(chance$reached), ")."
    )
  } else if (chance$even) {
    tv_warn(SLICES)
  } else if (best$mean < 0.25) {
    tv_warn(
      "Os grupos quase não se separam (silhueta média de ", tv_number(best$mean), "): muita gente fica entre um e outro."
    )
  }
  for (row in which(alone)) {
    tv_tell_deciding_row(data, row, columns, paste0("não haveria o subtipo ", subtype[row], ", de uma pessoa só"))
  }
  tv_warn_repeated(data, then = paste(
    ", e cada linha contou como uma pessoa: a mesma pode estar em dois subtipos, e as visitas dela passam por um grupo.",
    "Deixe uma linha por pessoa, como a da primeira visita ou a média delas."
  ))

  tv_metric("Subtipos", k, description = paste(c(
    if (!chance$more) "os dados não mostram subtipos", if (chance$even) "talvez só pedaços de uma faixa contínua", if (length(searched) > 1) "o número de maior silhueta média"
  ), collapse = "; "))
  tv_metric(
    "Silhueta média", best$mean, description = if (chance$more) structure_found(best$mean) else "não mais do que com um grupo só"
  )
  validation <- if (!is.null(outside)) validate(data[[outside]], subtype, outside)
  if (!is.null(validation)) {
    tv_metric("Efeito na validação", validation$effect, description = validation$effect_name)
    tv_metric("Valor de p da validação", validation$p, description = validation$name)
  }
  tv_tell_participants(nrow(data), rows)
  tv_text("Resultado", report(subtype, best$mean, chance, validation, outside))

  apart <- apply(distances_from_mean(data[columns], subtype), 1, function(row) diff(range(row)))
  tv_plot_rows(
    "Perfil dos subtipos", apart, "as variáveis que mais separam os subtipos", row = 0.45, width = max(8, 3.5 + 1.2 * k),
    function(i) draw_profile(data[columns[i]], subtype)
  )
  if (ncol(measures) == 1) {
    tv_plot_groups("Participantes por subtipo", split(measures[, 1], paste("Subtipo", subtype)), columns)
  } else {
    tv_plot("Participantes por subtipo", draw_participants(measures, subtype))
  }
  if (!is.null(found$tree)) tv_plot("Dendrograma", draw_tree(found$tree, subtype), width = 10)
  if (length(searched) > 1) {
    tv_plot("Silhueta média por número de subtipos", draw_search(searched), height = 3.5)
  }
  if (!is.null(validation) && validation$name == "Kruskal-Wallis") {
    values <- lapply(split(data[[outside]], paste("Subtipo", subtype)), stats::na.omit)
    tv_plot_groups(paste(outside, "por subtipo"), values, outside)
  }
  if (!is.null(validation)) {
    validation$effect <- c(estimate = validation$effect, low = NA, high = NA)
    tv_table("Teste da validação", tv_test_row(validation))
  }
  tv_table("Médias por subtipo", profile_table(data[columns], subtype))
  tv_table("Subtipo de cada participante", data.frame(
    Participante = names_of(data), Subtipo = subtype, Silhueta = best$widths
  ))
}

complete_rows <- function(data, columns) {
  complete <- stats::complete.cases(data[columns])
  if (!all(complete)) {
    tv_warn(
      "Linhas que ficaram de fora por falta de alguma das variáveis: ", sum(!complete), " de ",
      nrow(data), "."
    )
  }
  data <- data[complete, , drop = FALSE]
  if (nrow(data) < 10) {
    tv_fail(
      "São precisos pelo menos 10 participantes com todas as variáveis escolhidas, e a tabela tem ",
      nrow(data),
      ". Complete a tabela ou escolha menos variáveis."
    )
  }
  if (nrow(data) > 5000) {
    tv_fail(
      "O agrupamento compara todos os pares de participantes e vai até 5000; a tabela tem ", nrow(data),
      ". Use uma amostra sorteada dela."
    )
  }
  still <- columns[vapply(data[columns], stats::sd, 0) == 0]
  if (length(still)) {
    tv_fail("“", still[1], "” não varia entre os participantes. Tire-a das variáveis e execute de novo.")
  }
  data
}

# The chosen method as a function of the number of groups, with the tree when it has one.
clustering <- function(measures, distances) {
  method <- tv_param("metodo")
  if (method == "hierarquico") {
    tree <- stats::hclust(distances, sub("d2", "D2", tv_param("ligacao")))
    return(list(cut = function(k) stats::cutree(tree, k), tree = tree))
  }
  if (method == "pam") {
    distances <- as.matrix(distances)
    return(list(cut = function(k) around_medoids(distances, k)))
  }
  list(cut = function(k) {
    set.seed(tv_param("seed"))
    # R reports each start that does not settle; the best of fifty counts.
    suppressWarnings(stats::kmeans(measures, k, iter.max = 100, nstart = 50))$cluster
  })
}

# Into how many subtypes to divide these people.
numbers_asked <- function(measures) {
  k <- tv_param("k")
  different <- nrow(unique(measures))
  if (k == 1) tv_fail("Com um só grupo não há subtipos. Peça 2 ou mais, ou 0 para o cartão escolher.")
  if (max(k, 2) >= different) {
    tv_fail("Há só ", different, " participantes diferentes entre si, poucos para ", max(k, 2), " subtipos.")
  }
  if (k > 0) k else 2:min(tv_param("k_max"), different - 1)
}

# The groupings of people into so many subtypes, each with its silhouettes, the measures as they were compared, and the tree
# when the method has one. Subtype 1 is the largest.
groupings <- function(measures, numbers, told = function(share, k) NULL) {
  if (tv_param("padronizar")) measures <- scale(measures)
  # Data drawn like these may lack a rare value, and with it all that varies in a column.
  measures[is.nan(measures)] <- 0
  distances <- stats::dist(measures)
  cluster <- clustering(measures, distances)
  distances <- as.matrix(distances)
  searched <- lapply(numbers, function(k) {
    told((k - numbers[1]) / length(numbers), k)
    found <- cluster$cut(k)
    subtype <- match(found, order(-tabulate(found, k)))
    widths <- silhouettes(distances, subtype)
    list(subtype = subtype, widths = widths, mean = mean(widths))
  })
  list(searched = searched, measures = measures, tree = cluster$tree)
}

best_of <- function(searched) searched[[which.max(vapply(searched, `[[`, 0, "mean"))]]

# Whether the groups lie further apart than those that the same search finds in data of a single group (more), with the mean
# silhouette of these, what is usual with one group and what it reaches; and whether slices of an even spread lie as far apart
# (even). Of many people a sample is compared, for time.
compare_with_one_group <- function(measures, numbers, most = 200, draws = 99) {
  set.seed(tv_param("seed"))
  if (nrow(measures) > most) measures <- measures[sample(nrow(measures), most), , drop = FALSE]
  separation <- function(measures) {
    # Few different values leave nothing between the groups.
    numbers <- numbers[numbers < nrow(unique(measures))]
    if (length(numbers)) best_of(groupings(measures, numbers)$searched)$mean else 1
  }
  observed <- separation(measures)
  search <- function(draw, from) {
    # All at once: the search for groups has a seed of its own.
    drawn <- replicate(draws, draw(), simplify = FALSE)
    found <- numeric(0)
    # Once five of a hundred are as far apart the others change nothing.
    while (length(found) < draws && sum(found >= observed) < 5) {
      tv_progress(from + 20 * length(found) / draws, "Comparando com dados de um grupo só")
      found <- c(found, separation(drawn[[length(found) + 1]]))
    }
    list(found = found, more = sum(found >= observed) < 5)
  }
  peak <- search(tv_single_group(measures), 50)
  list(
    more = peak$more, observed = observed, expected = mean(peak$found), reached = max(peak$found),
    even = peak$more && !search(tv_single_group(measures, flat = TRUE), 70)$more
  )
}

# How much nearer each participant is to the own group than to the next one, from -1 to 1.
silhouettes <- function(distances, subtype) {
  sizes <- tabulate(subtype)
  sums <- distances %*% outer(subtype, seq_along(sizes), "==")
  own <- cbind(seq_along(subtype), subtype)
  within <- sums[own] / (sizes[subtype] - 1)
  others <- sweep(sums, 2, sizes, "/")
  others[own] <- Inf
  next_group <- apply(others, 1, min)
  ifelse(sizes[subtype] == 1, 0, (next_group - within) / pmax(next_group, within))
}

# Partitioning around medoids: builds k centres one by one, then makes the best swap of a centre for another
# participant while that brings the participants nearer.
around_medoids <- function(distances, k) {
  medoids <- which.min(colSums(distances))
  while (length(medoids) < k) {
    nearest <- apply(distances[, medoids, drop = FALSE], 1, min)
    medoids <- c(medoids, which.max(colSums(pmax(nearest - distances, 0))))
  }
  repeat {
    now <- two_nearest(distances[, medoids])
    swaps <- vapply(seq_len(nrow(distances)), function(candidate) {
      to <- distances[, candidate]
      near <- which(to < now$second)
      to <- to[near]
      first <- now$first[near]
      # Without a centre its participants go to their second nearest, or to the candidate when that is nearer.
      change <- now$loss + sum(pmin(to - first, 0)) +
        crossprod(now$own[near, , drop = FALSE], pmax(to, first) - now$second[near])
      c(min(change), which.min(change))
    }, c(0, 0))
    best <- which.min(swaps[1, ])
    if (swaps[1, best] > -1e-9 * sum(now$first)) return(max.col(now$own))
    medoids[swaps[2, best]] <- best
  }
}

# How far each participant is from the nearest and the second nearest centre, whose each one is, and what is
# lost with each centre.
two_nearest <- function(distances) {
  own <- cbind(seq_len(nrow(distances)), max.col(-distances, "first"))
  first <- distances[own]
  second <- apply(replace(distances, own, Inf), 1, min)
  indicator <- replace(array(0, dim(distances)), own, 1)
  list(first = first, second = second, own = indicator, loss = crossprod(indicator, second - first))
}

# Whether a variable that took no part differs between the subtypes.
validate <- function(values, subtype, name) {
  known <- !is.na(values)
  if (length(unique(values[known])) < 2 || length(unique(subtype[known])) < 2) {
    tv_fail(
      "“", name,
      "” não varia ou falta em quase todos, e assim não valida os subtipos. Escolha outra variável."
    )
  }
  values <- values[known]
  subtype <- subtype[known]
  if (is.numeric(values) && length(unique(values)) > 2) {
    test <- stats::kruskal.test(values, subtype)
    return(list(
      name = "Kruskal-Wallis", symbol = "H", statistic = test$statistic[[1]], df = test$parameter[[1]], p = test$p.value,
      effect_name = "épsilon ao quadrado", effect = test$statistic[[1]] / (length(values) - 1)
    ))
  }
  label <- match(values, unique(values))
  size <- c(max(subtype), max(label))
  if (size[2] > 30) {
    tv_fail(
      "“", name, "” tem ", size[2], " categorias, demais para validar os subtipos. Escolha outra variável."
    )
  }
  expected <- outer(tabulate(subtype, size[1]), tabulate(label, size[2])) / length(label)
  filled <- expected > 0
  chi_squared <- function(label) {
    counts <- tabulate(subtype + size[1] * (label - 1), prod(size))
    sum(((counts - expected)^2 / expected)[filled])
  }
  test <- tv_permutation_test(chi_squared, label, sample, 9999, tv_param("seed"))
  list(
    name = "qui-quadrado com 9999 permutações", symbol = "χ²", statistic = test$observed, p = test$p,
    effect_name = "V de Cramér",
    effect = sqrt(test$observed / length(label) / (min(length(unique(subtype)), size[2]) - 1))
  )
}

# Kaufman and Rousseeuw's reading.
structure_found <- function(silhouette) {
  c("sem estrutura clara", "estrutura fraca", "estrutura razoável", "estrutura forte")[
    findInterval(silhouette, c(0.25, 0.5, 0.7)) + 1
  ]
}

SLICES <- paste(
  "Podem ser só pedaços de uma faixa contínua, e não subtipos: medidas distribuídas por igual, como a idade de quem foi recrutado",
  "em todas as faixas, dão grupos tão separados quanto estes."
)

report <- function(subtype, silhouette, chance, validation, outside) {
  name <- if (chance$more) "subtipos" else "grupos formados"
  c(
    paste0(
      max(subtype), " ", name, ", com ", tv_enumeration(tabulate(subtype)), " participantes; silhueta média de ",
      tv_number(silhouette), if (chance$more) paste0(" (", structure_found(silhouette), ")"), "."
    ),
    if (chance$even) SLICES else if (chance$more) paste0("Em dados com um grupo só ela seria de cerca de ", tv_number(chance$expected), "."),
    if (is.null(validation)) {
      if (chance$more) "Sem variável de validação não se sabe se os subtipos têm sentido clínico."
    } else {
      paste0(
        "“", outside, "”, que não entrou no agrupamento, ",
        if (validation$p < 0.05) "difere entre os " else "não mostra diferença entre os ", name, " (", validation$name, ", ",
        tv_p(validation$p), "; ", validation$effect_name, " = ", tv_number(validation$effect), ")."
      )
    }
  )
}

means_of <- function(data, subtype) {
  means <- vapply(data, function(values) tapply(values, subtype, mean), numeric(max(subtype)))
  t(matrix(means, max(subtype), dimnames = list(paste("Subtipo", seq_len(max(subtype))), names(data))))
}

profile_table <- function(data, subtype) {
  data.frame(
    Subtipo = seq_len(max(subtype)), Participantes = tabulate(subtype), t(means_of(data, subtype)),
    check.names = FALSE,
    row.names = NULL
  )
}

# How far each subtype's mean lies from that of all, in standard deviations.
distances_from_mean <- function(data, subtype) {
  (means_of(data, subtype) - colMeans(data)) / vapply(data, stats::sd, 0)
}

draw_profile <- function(data, subtype) {
  means <- means_of(data, subtype)
  distance <- distances_from_mean(data, subtype)
  text <- array(tv_number(means), dim(means))
  colnames(distance) <- paste0(colnames(means), "\nn = ", tabulate(subtype))
  tv_draw_cells(tv_two_sided_colours(distance / 1.5), text, "Azul: acima da média geral; laranja: abaixo")
}

# The participants on the two directions in which they differ most.
draw_participants <- function(measures, subtype) {
  colours <- tv_palette(max(subtype))
  parts <- stats::prcomp(measures)
  share <- paste0(
    "Componente ", 1:2, " (", round(100 * parts$sdev[1:2]^2 / sum(parts$sdev^2)), "% da variação)"
  )
  tv_legend(paste("Subtipo", seq_along(colours)), colours, pch = 16)
  tv_frame(range(parts$x[, 1]), range(parts$x[, 2]), share[1], share[2])
  graphics::points(parts$x[, 1:2], pch = 16, col = grDevices::adjustcolor(colours[subtype], 0.6))
}

draw_tree <- function(tree, subtype) {
  graphics::par(mar = c(1, 4.6, 1, 1.2))
  plot(tree, labels = FALSE, hang = -1, main = "", xlab = "", sub = "", ylab = "Distância", axes = FALSE)
  graphics::axis(2, lwd = 0)
  from_left <- unique(subtype[tree$order])
  stats::rect.hclust(tree, max(subtype), border = tv_palette(max(subtype))[from_left])
  middle <- tapply(seq_along(subtype), factor(subtype[tree$order], from_left), mean)
  graphics::mtext(paste("Subtipo", from_left), 1, 0, at = middle, cex = 0.8 * graphics::par("cex"))
}

draw_search <- function(searched) {
  k <- vapply(searched, function(found) max(found$subtype), 0)
  means <- vapply(searched, `[[`, 0, "mean")
  tv_frame(
    range(k), c(min(0, means), max(means) * 1.1), "Número de subtipos", "Silhueta média", at = k, labels = k
  )
  graphics::lines(k, means, type = "b", pch = 16, col = tv_palette(1))
  graphics::points(k[which.max(means)], max(means), pch = 16, cex = 1.8, col = tv_palette()[5])
}

# The first column that names each participant, else the row.
names_of <- function(data) {
  naming <- vapply(
    data, function(values) is.character(values) && !anyNA(values) && !anyDuplicated(values), NA
  )
  if (any(naming)) data[[which(naming)[1]]] else paste("linha", rownames(data))
}

tv_run(analysis())
