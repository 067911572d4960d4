#' id: inferencia-espacial-permutacao
#' title: Inferência espacial por permutação (max-T, cluster e TFCE)
#' summary: Faz um teste de permutação em mapas (VBM, fMRI): ajusta um modelo linear em cada voxel,
#'   obtém a distribuição nula do máximo por rearranjo dos dados e entrega o p corrigido para todos
#'   os voxels, o mapa do efeito e o da incerteza.
#' description: O que o modelo não explica sem o efeito é embaralhado muitas vezes, e a cada vez anota-se o maior valor do mapa inteiro. O p de um voxel é a fração dos rearranjos cujo máximo chega ao valor dele: assim a chance de haver algum achado falso no mapa todo fica no nível escolhido, sem supor uma distribuição. Os testes são bilaterais.
#' A linha de cada volume na tabela é achada pelo identificador no nome do arquivo ou da pasta; só quando os nomes não trazem nenhum vale a ordem, e o resultado avisa. Quem tem vários volumes entra com a média deles, a não ser que cada bloco seja uma pessoa.
#' category: estatistica
#' inputs: nifti | 4 | * | Os volumes dos participantes, todos na mesma grade e no mesmo espaço
#' param: arquivo_tabela | Tabela de participantes | string |  | help=Caminho completo do
#'   participants.tsv ou de um CSV. Vazio: procura um participants.tsv na pasta dos volumes e até
#'   três níveis acima.
#' param: coluna_grupo | Grupo ou preditor de interesse | string |  | help=Coluna da tabela com o
#'   grupo, em texto, ou com um número, como a idade. Vazio: testa só a média de todos contra zero,
#'   e então o esquema certo é a troca de sinal.
#' param: covariaveis | Covariáveis | string |  | help=Colunas de controle separadas por vírgula,
#'   como idade, sexo, volume intracraniano. São retiradas antes de embaralhar (Freedman-Lane). Fonte:
#'   Freedman & Lane (1983); Winkler et al. (2014).
#' param: contraste | Contraste | string |  | help=O coeficiente a testar, que é o nome da coluna
#'   seguido do grupo, como grupoPaciente, ou um número para cada coeficiente, separados por
#'   vírgula. Vazio: o primeiro coeficiente depois do intercepto.
#' param: coluna_blocos | Blocos de permutabilidade | string |  | help=Coluna que diz quais volumes
#'   podem trocar de lugar: o participante em medidas repetidas, o sítio, o par. Só se embaralha
#'   dentro do bloco, cada bloco tem a própria média, e os sinais de um bloco mudam juntos. Vazio:
#'   pessoas independentes.
#' param: metodo | Estatística espacial | select | tfce | options=maxt:Só max-T, voxel a voxel (o
#'   mais rápido), cluster:Max-T, extensão e massa de clusters, tfce:Max-T e TFCE, todos:Max-T,
#'   clusters e TFCE, help=O max-T sempre aparece. Ele diz qual voxel tem efeito; um cluster só diz
#'   que há efeito em algum lugar dele.
#' param: esquema | Esquema de rearranjo | select | auto | options=auto:Conforme o desenho, permutacao:Permutação, sinal:Troca
#'   de sinal, ambos:Os dois, help=Trocar os volumes de lugar pede que, sem efeito, eles sejam
#'   intercambiáveis; trocar o sinal pede erros simétricos em torno de zero, e é o certo para uma
#'   só amostra e para diferenças de pares.
#' param: n_rearranjos | Rearranjos | integer | 1000 | min=20, max=100000, help=Quantos, contando
#'   os dados observados. O menor p possível é 1 dividido por este número: com 1000, nenhum voxel
#'   fica abaixo de 0,001. Se o desenho admite menos, todos são usados, e o resultado diz quantos
#'   são.
#' param: alfa | Nível de significância | number | 0.05 | min=0.0001, max=0.5, step=0.01,
#'   help=Aplicado ao p corrigido para todos os voxels e ao intervalo de confiança de cada voxel.
#' param: limiar_cluster | Limiar dos clusters (t) | number | 3.1 | min=0.5, max=20, step=0.1,
#'   help=Valor de t acima do qual um voxel entra em um cluster. Escolha-o antes de ver os mapas.
#' param: conectividade | Conectividade | select | 26 | options=6:Só faces, 18:Faces e arestas,
#'   26:Faces, arestas e vértices, help=Quais voxels vizinhos formam um cluster. Muda o número de
#'   clusters e, com ele, o p; o resultado a informa.
#' param: tfce_e | Expoente da extensão no TFCE (E) | number | 0.5 | min=0.1, max=3, step=0.1,
#'   help=O valor da publicação do método. E e H aparecem no resultado. Fonte: Smith & Nichols
#'   (2009).
#' param: tfce_h | Expoente da altura no TFCE (H) | number | 2 | min=0.1, max=5, step=0.1, help=O
#'   valor da publicação do método. Maior, dá mais peso à altura dos picos e menos à extensão. Fonte:
#'   Smith & Nichols (2009).
#' param: tfce_passos | Passos de altura do TFCE | integer | 100 | min=10, max=1000, help=Em
#'   quantas alturas a soma é feita, de zero ao máximo de cada mapa. O resultado informa o passo
#'   usado.
#' param: seed | Semente | integer | 42 | min=0, max=2147483647, help=A mesma análise com a mesma
#'   semente dá os mesmos números.
#' param: simular_erro_tipo_i | Medir o erro tipo I | boolean | false | help=Repete o mesmo desenho
#'   em dados sem nenhum efeito e conta em quantos algo foi achado. Os dados têm a dispersão de
#'   cada volume verdadeiro, e a grade é mais grossa, para caber no tempo.
#' param: n_simulacoes | Simulações | integer | 200 | min=20, max=10000, help=Repetições da medida
#'   do erro tipo I. A incerteza dela cai com a raiz quadrada deste número.
#' param: n_cortes | Cortes nas figuras | integer | 12 | min=1, max=40, help=Quantos cortes axiais
#'   mostram o mapa do efeito.
#' tags: fmri, vbm, grupos, permutação, tfce, cluster
#' estimatedTime: de segundos a 30 minutos
#' tempoLimiteMin: 360
#' references: Winkler AM, Ridgway GR, Webster MA, Smith SM, Nichols TE. Permutation inference for the general linear model. NeuroImage. 2014;92:381-397.
#' references: Freedman D, Lane D. A nonstochastic interpretation of reported significance levels. Journal of Business & Economic Statistics. 1983;1(4):292-298.
#' references: Smith SM, Nichols TE. Threshold-free cluster enhancement: addressing problems of smoothing, threshold dependence and localisation in cluster inference. NeuroImage. 2009;44(1):83-98.
#' references: Nichols TE, Holmes AP. Nonparametric permutation tests for functional neuroimaging: a primer with examples. Human Brain Mapping. 2002;15(1):1-25.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  group <- tv_group(blocked = TRUE)
  contrast <- tv_contrast(group)
  chosen <- list(
    methods = switch(tv_param("metodo"), todos = c("cluster", "tfce"), tv_param("metodo")),
    threshold = tv_param("limiar_cluster"), e = tv_param("tfce_e"), h = tv_param("tfce_h"), steps = tv_param("tfce_passos")
  )
  alpha <- tv_param("alfa")
  scheme <- suitable_scheme(group, contrast)
  rearrangements <- tv_rearrangements(group$design, tv_param("n_rearranjos"), tv_param("seed"), scheme, group$blocks)
  count <- ncol(rearrangements$order)
  if (1 / count > alpha) {
    tv_fail(
      "Com ", count, if (count == 1) " rearranjo" else " rearranjos", " o menor p possível é ", tv_number(1 / count),
      ", acima do nível de ", tv_number(alpha), ": nada poderia ser achado. ",
      if (rearrangements$possible > count) {
        "Aumente o número de rearranjos."
      } else {
        "O desenho não admite mais; inclua participantes."
      }
    )
  }

  if (!is.null(group$blocks) && !any(is.na(group$terms))) {
    tv_warn(
      "Cada bloco tem vários volumes, e só a média é testada: o p vale, mas os intervalos de confiança tratam os ",
      "volumes como independentes e saem estreitos demais. Para eles, use a média de cada bloco."
    )
  }

  maps <- tv_read_maps(group$files, function(share) tv_progress(2 + 13 * share, "Lendo os volumes"), group$row)
  tv_check_question(maps, contrast)
  uneven <- tv_check_spreads(group, contrast, maps$data)
  fit <- tv_fit_places(maps$data, group$design, contrast$weights)
  maps$data <- NULL
  connectivity <- as.numeric(tv_param("conectividade"))
  pairs <- tv_neighbours(tv_map_volume(maps, TRUE, FALSE)$data, connectivity)
  simulated <- tv_param("simular_erro_tipo_i")
  maxima <- do.call(tv_rearranged_scores, c(
    list(fit, rearrangements, tv_map_maxima, pairs = pairs), chosen,
    told = function(share) tv_progress(15 + (if (simulated) 45 else 70) * share, "Rearranjando")
  ))
  # Some rearrangements mirror each other, and a test of both signs can't tell them apart.
  least <- tv_corrected_p(max(maxima[, "maxt"]), maxima[, "maxt"])
  if (least > alpha) {
    tv_warn(
      "Este desenho admite só ", count, " rearranjos, e metade deles espelha a outra: o menor p possível é ",
      tv_number(least), ", acima do nível de ", tv_number(alpha), ". Nada pode ser achado; inclua participantes."
    )
  }
  tests <- corrected_maps(fit$t, maxima, pairs, chosen)
  level <- tv_joint_level(maxima, alpha)
  found <- lapply(tests, function(test) test$p <= level)
  rates <- if (simulated) measure_error(maps, fit, group, contrast, scheme, count, alpha, connectivity, chosen)

  tv_progress(85, "Desenhando")
  main <- length(tests)
  peak <- which.min(tests[[main]]$p - 1e-9 * abs(fit$t))
  half <- stats::qt(1 - alpha / 2, fit$df) * fit$error
  tv_metric(
    "Efeito no voxel mais forte", fit$estimate[peak],
    description = paste0(contrast$meaning, ". O mais forte de ", length(fit$t), " voxels sai exagerado.")
  )
  for (test in tests) tv_metric(paste("Menor p corrigido,", test$name), min(test$p))
  for (i in seq_along(tests)) {
    volume <- sum(found[[i]]) * prod(maps$volume$spacing) / 1000
    tv_metric(paste("Volume significativo,", tests[[i]]$name), volume, "mL")
  }
  if (simulated) {
    tv_metric("Erro tipo I medido, max-T", rates[["Erro tipo I (%)"]][1], "%")
    if (length(tests) > 1) tv_metric("Erro tipo I medido, todos os testes juntos", rates[["Erro tipo I (%)"]][nrow(rates)], "%")
  }
  tv_metric("Rearranjos", count)
  tv_metric("Volumes analisados", length(group$files))
  tv_text("Resultado", verdict(
    group, contrast, fit, rearrangements, scheme, least, tests, found, alpha, level, chosen, rates, uneven
  ))

  n <- tv_param("n_cortes")
  tv_plot("Cortes do mapa do efeito", tv_draw_two_sided(tv_map_volume(maps, fit$estimate), n), contrast$meaning)
  for (i in which(vapply(found, any, NA))) {
    tv_plot(paste("Voxels significativos,", tests[[i]]$name), tv_draw_found(maps, found[[i]], fit$t, n))
  }
  tv_plot("Distribuição nula do máximo", tv_draw_histogram(
    maxima[, "maxt"], "Maior |t| do mapa em cada rearranjo", 40, c(observado = maxima[[1, "maxt"]]), "Rearranjos"
  ))
  values <- data.frame(Efeito = fit$estimate, t = fit$t, lapply(tests, `[[`, "p"))
  names(values)[-(1:2)] <- paste("p,", vapply(tests, `[[`, "", "name"))
  some <- Reduce(`|`, found)
  if (any(some)) {
    tv_table(
      "Picos", tv_map_peaks(maps, some, fit$t, pairs, values),
      "Um por região de voxels significativos em algum dos testes."
    )
  }
  if ("cluster" %in% chosen$methods && any(abs(fit$t) > chosen$threshold)) {
    clusters <- tv_map_peaks(maps, abs(fit$t) > chosen$threshold, fit$t, pairs, values)
    tv_table("Clusters", clusters, paste0("Voxels com |t| acima de ", tv_number(chosen$threshold), "."))
  }
  if (simulated) tv_table("Erro tipo I medido", rates)

  tv_progress(92, "Gravando os mapas")
  tv_save_map("Mapa do efeito", maps, fit$estimate, "efeito.nii.gz", description = contrast$meaning)
  tv_save_map(
    "Mapa da incerteza", maps, half, "incerteza.nii.gz",
    description = paste0("Meia largura do IC ", tv_number(100 * (1 - alpha)), "% de cada voxel.")
  )
  tv_save_map("Mapa de t", maps, fit$t, "t.nii.gz")
  for (i in seq_along(tests)) {
    name <- tests[[i]]$name
    file <- paste0(tests[[i]]$file, ".nii.gz")
    tv_save_p_map(paste("Mapa de p corrigido,", name), maps, tests[[i]]$p, paste0("p-", file))
    if (any(found[[i]])) {
      tv_save_found(paste("Máscara dos achados,", name), maps, found[[i]], fit$t, paste0("achados-", file))
    }
  }
}

# Volumes may change places when the model also holds a mean that the question leaves alone; a question about the mean
# itself needs signs.
suitable_scheme <- function(group, contrast) {
  asked <- tv_param("esquema")
  effect <- tv_fit_places(matrix(stats::rnorm(nrow(group$design))), group$design, contrast$weights)$effect
  of_mean <- abs(sum(effect)) > 1e-8
  if (asked == "permutacao" && of_mean) {
    tv_fail(
      "A pergunta é se uma média difere de zero, e trocar os volumes de lugar não muda essa média. Use a troca de sinal ",
      "ou escolha um grupo ou preditor."
    )
  }
  if (asked == "auto") if (of_mean) "sinal" else "permutacao" else asked
}

# The p of each voxel by each statistic; voxels of a cluster share the cluster's.
corrected_maps <- function(t, maxima, pairs, chosen) {
  tests <- list(list(name = "max-T", p = tv_corrected_p(abs(t), maxima[, "maxt"]), file = "max-t"))
  if ("cluster" %in% chosen$methods) {
    clusters <- tv_clusters(t, chosen$threshold, pairs)
    shared <- function(values, column) c(1, tv_corrected_p(values, maxima[, column]))[clusters$label + 1]
    tests <- c(tests, list(
      list(name = "extensão do cluster", p = shared(clusters$extent, "extent"), file = "extensao"),
      list(name = "massa do cluster", p = shared(clusters$mass, "mass"), file = "massa")
    ))
  }
  if ("tfce" %in% chosen$methods) {
    enhanced <- abs(tv_enhance(t, pairs, chosen$e, chosen$h, chosen$steps))
    tests <- c(tests, list(list(name = "TFCE", p = tv_corrected_p(enhanced, maxima[, "tfce"]), file = "tfce")))
  }
  tests
}

# The same design on noise, again and again: how often anything is found. The noise of each volume has the size of what the
# model leaves of the true one, so that groups of different spread show what they do to the test.
measure_error <- function(maps, fit, group, contrast, scheme, count, alpha, connectivity, chosen) {
  mask <- tv_map_volume(maps, TRUE, FALSE)$data
  apart <- ceiling((sum(mask) / 2000)^(1 / 3))
  mask <- mask[
    seq(1, dim(mask)[1], apart), seq(1, dim(mask)[2], apart), seq(1, dim(mask)[3], apart), drop = FALSE
  ]
  spread <- tv_row_spreads(fit, group$design)
  # More rearrangements would tell smaller p apart, not change how often one passes.
  count <- min(count, max(100, ceiling(5 / alpha)))
  tries <- tv_param("n_simulacoes")
  parts <- split(seq_len(tries), ceiling(seq_len(tries) / 5))
  found <- tv_parallel(
    unname(parts), false_finds, seed = tv_param("seed"), mask = mask, spread = spread, design = group$design,
    weights = contrast$weights, scheme = scheme, blocks = group$blocks, count = count, alpha = alpha,
    connectivity = connectivity, chosen = chosen,
    told = function(share) tv_progress(60 + 25 * share, "Medindo o erro tipo I")
  )
  found <- do.call(rbind, found)
  names <- c(
    maxt = "max-T", extent = "extensão do cluster", mass = "massa do cluster", tfce = "TFCE", any = "todos os testes juntos"
  )
  intervals <- apply(found, 2, function(hit) stats::binom.test(sum(hit), length(hit))$conf.int)
  data.frame(
    Estatística = names[colnames(found)], `Erro tipo I (%)` = 100 * colMeans(found), `IC 95% de` = 100 * intervals[1, ],
    `IC 95% até` = 100 * intervals[2, ], Simulações = tries, check.names = FALSE
  )
}

false_finds <- function(numbers, seed, mask, spread, design, weights, scheme, blocks, count, alpha, connectivity, chosen) {
  pairs <- tv_neighbours(mask, connectivity)
  do.call(rbind, lapply(numbers, function(number) {
    set.seed((seed + number) %% 2147483647)
    noise <- vapply(spread, function(size) {
      size * tv_smooth_voxels(array(stats::rnorm(length(mask)), dim(mask)), c(1, 1, 1))[mask]
    }, numeric(sum(mask)))
    fit <- tv_fit_places(t(noise), design, weights)
    ways <- tv_rearrangements(design, count, stats::runif(1, 0, 1e9), scheme, blocks)
    maxima <- do.call(tv_rearranged_scores, c(list(fit, ways, tv_map_maxima, pairs = pairs), chosen))
    level <- tv_joint_level(maxima, alpha)
    # A map without any cluster has found none.
    found <- apply(maxima, 2, function(values) values[1] > 0 && tv_corrected_p(values[1], values) <= level)
    c(found, if (length(found) > 1) c(any = any(found)))
  }))
}

verdict <- function(group, contrast, fit, rearrangements, scheme, least, tests, found, alpha, level, chosen, rates, uneven) {
  count <- ncol(rearrangements$order)
  kind <- switch(scheme,
    permutacao = "trocando os volumes de lugar", sinal = "trocando o sinal",
    ambos = "trocando os volumes de lugar e o sinal"
  )
  results <- vapply(seq_along(tests), function(i) {
    some <- sum(found[[i]])
    paste0(
      tests[[i]]$name, " ", if (some) paste0(some, if (some == 1) " voxel" else " voxels") else "nenhum", " (menor p ",
      tv_number(min(tests[[i]]$p)), ")"
    )
  }, "")
  c(
    paste0(
      "Foi testado “", contrast$name, "” (", contrast$meaning, ") em ", ncol(fit$rest), " voxels de ", group$said,
      ", com ", fit$df, " graus de liberdade, nos dois sentidos."
    ),
    paste0(
      if (any(unlist(found)) && uneven) {
        paste0(
          "Algo foi achado, mas os grupos variam de modo desigual, e a chance de um achado falso é maior do que ",
          tv_number(100 * alpha), "%."
        )
      } else if (any(unlist(found))) {
        paste0(
          "Há efeito, com no máximo ", tv_number(100 * alpha), "% de chance de haver algum achado falso no mapa todo",
          if (length(tests) > 1) {
            paste0(", contados os ", length(tests), " testes juntos: para isso, o p de cada um precisou chegar a ", tv_number(level, 2))
          }, "."
        )
      } else {
        "Nenhum efeito foi achado. Isso não prova que não há: ele pode ser pequeno para este número de participantes."
      },
      " Passaram por ", paste(results, collapse = "; por "), "."
    ),
    if (any(unlist(found[-1]))) {
      "Um cluster ou uma região do TFCE diz que há efeito em algum lugar dela, não em cada voxel."
    },
    paste0(
      "A distribuição nula vem de ", count, " rearranjos, ", kind, if (!is.null(group$blocks)) " dentro de cada bloco",
      if (rearrangements$possible <= count) {
        ": todos os que o desenho admite. "
      } else if (rearrangements$possible < 1e6) {
        paste0(", sorteados entre os ", rearrangements$possible, " que o desenho admite. ")
      } else {
        ", sorteados entre mais de um milhão. "
      },
      "O menor p que ela pode dar é ", tv_number(least), "."
    ),
    if (length(tests) > 1) {
      paste0(
        "Vizinhos: ",
        switch(tv_param("conectividade"), "6" = "faces", "18" = "faces e arestas", "26" = "faces, arestas e vértices"), ".",
        if ("cluster" %in% chosen$methods) {
          paste0(" Clusters: |t| acima de ", tv_number(chosen$threshold), "; a massa é a soma de |t|.")
        },
        if ("tfce" %in% chosen$methods) {
          paste0(
            " TFCE: E = ", tv_number(chosen$e), ", H = ", tv_number(chosen$h), ", passos de ",
            tv_number(max(abs(fit$t)) / chosen$steps), " em t."
          )
        }
      )
    },
    if (!is.null(rates)) {
      low <- rates[["IC 95% de"]] > 100 * alpha
      paste0(
        "Em ", rates[["Simulações"]][1], " conjuntos de dados sem efeito, algo foi achado em ",
        paste0(tv_number(rates[["Erro tipo I (%)"]], 2), "% (", rates[["Estatística"]], ")", collapse = ", "), ": ",
        if (any(low)) {
          "mais do que o nível pedido. Os grupos podem ter dispersões diferentes; não confie em um p perto do limite."
        } else {
          "não se mostrou que seja mais do que o nível pedido."
        }
      )
    }
  )
}

tv_run(analysis())
