#' id: meg-eeg-grupo
#' title: Nível de grupo em M/EEG por cluster-permutação
#' summary: Junta as médias de vários participantes, calcula a média geral de cada condição e testa
#'   o contraste em todos os canais e instantes de uma vez, por permutação, com a vizinhança dos
#'   sensores tirada das posições deles.
#' description: Rode antes o cartão “Potenciais e campos evocados” em cada participante, com as mesmas condições e a mesma época. Copie as tabelas “Respostas evocadas” uma embaixo da outra em um só arquivo, com uma linha de títulos, e acrescente a coluna “participante”, que diz de quem é cada linha: esse arquivo é a entrada deste cartão. Todos precisam ter os mesmos canais, instantes e condições; se a um faltar algo, o cartão diz o quê e não testa.
#' O contraste de cada participante muda de sinal, ou os participantes mudam de grupo, muitas vezes, e a cada vez anota-se o maior valor de todo o plano. Assim a chance de haver algum achado falso fica no nível escolhido.
#' category: sinais
#' inputs: table, eeg, json | 1 | 2 | A tabela com todos os participantes e a montagem: CSV ou TSV
#'   com canal, x, y e z, ou um registro que traga as posições.
#' param: desenho | Desenho | select | intra | options=intra:Dentro do participante: A menos B
#'   contra zero, entre:Entre grupos: A menos B em dois grupos, help=Dentro do participante, cada
#'   um tem as duas condições. Entre grupos, a diferença A menos B é comparada entre dois grupos de
#'   pessoas.
#' param: condicao_a | Condição A | string |  | help=O rótulo exato, como está na tabela. Vazio usa
#'   a mais frequente. O contraste é sempre A menos B.
#' param: condicao_b | Condição B | string |  | help=O rótulo exato. Vazio usa a segunda mais
#'   frequente. A mesma condição de A testa só ela, contra zero.
#' param: coluna_grupo | Coluna do grupo | column |  | help=Só para o desenho entre grupos. Precisa
#'   ter exatamente dois valores, e cada participante, um só.
#' param: metodo | Estatística | select | cluster | options=cluster:Clusters: massa e extensão, maxt:Só
#'   max-T, ponto a ponto, tfce:TFCE, sem limiar, help=O max-T sempre aparece: só ele diz em qual
#'   canal e instante há efeito. Os outros acham melhor efeitos extensos.
#' param: limiar_cluster | Limiar dos clusters (t) | number | 2 | min=0.5, max=20, step=0.1,
#'   help=Valor de t acima do qual um ponto entra em um cluster. Com 20 participantes, 2,1
#'   corresponde a p = 0,05 em um só ponto. Escolha-o antes de ver os dados.
#' param: janela_min | Início da janela (s) | number |  | step=0.01, help=Vazio usa todos os
#'   instantes da tabela. Escolha a janela antes de ver os dados, pelo componente que procura.
#' param: janela_max | Fim da janela (s) | number |  | step=0.01, help=Vazio usa todos os instantes
#'   da tabela.
#' param: n_rearranjos | Rearranjos | integer | 1000 | min=20, max=100000, help=Quantos, contando
#'   os dados observados. O menor p possível é 1 dividido por este número, e com menos de 1000 um p
#'   perto de 0,05 é impreciso. Se o desenho admite menos, todos são usados.
#' param: alfa | Nível de significância | number | 0.05 | min=0.0001, max=0.5, step=0.01,
#'   help=Probabilidade tolerada de declarar algum efeito quando não há nenhum em todo o plano.
#' param: adjacencia | Vizinhança dos sensores | select | triangulacao |
#'   options=triangulacao:Triangulação de Gabriel, sem parâmetro, distancia:Distância máxima,
#'   help=Vem sempre das posições, nunca da ordem dos canais. Confira-a na figura.
#' param: fator_distancia | Fator da distância | number | 1.5 | min=0.5, max=10, step=0.1, help=Só
#'   para a distância máxima. Dois sensores são vizinhos quando a distância entre eles não passa
#'   deste múltiplo da distância mediana ao sensor mais próximo.
#' param: coluna_participante | Coluna do participante | column | participante | help=A que diz de
#'   quem é cada linha. Quem tem o mesmo valor é a mesma pessoa.
#' param: coluna_condicao | Coluna da condição | column | condicao | help=A condição de cada linha.
#' param: coluna_canal | Coluna do canal | column | canal | help=O nome do sensor, como na
#'   montagem. O cartão lista os que não achar nela.
#' param: coluna_tempo | Coluna do tempo | column | tempo | help=O instante de cada linha, em
#'   segundos desde o evento.
#' param: coluna_valor | Coluna do valor | column | valor | help=O que se testa: amplitude,
#'   potência em decibéis, coerência de fase… Os resultados saem na unidade dela.
#' param: coluna_frequencia | Coluna da frequência | column |  | help=Para planos de tempo e
#'   frequência; frequências seguidas são vizinhas. Vazio testa canais e instantes.
#' param: coluna_bloco | Coluna do bloco | column |  | help=Quem pode trocar de grupo com quem: o
#'   centro, o laboratório, o par de irmãos. Dentro do participante, os sinais de um bloco mudam
#'   juntos. Vazio quando os participantes são independentes.
#' param: semente | Semente | integer | 42 | min=0, max=2147483647, help=A mesma tabela com a mesma
#'   semente dá os mesmos p.
#' tags: eeg, meg, sinais, grupos, permutação, cluster, tfce, ERP
#' estimatedTime: de segundos a 20 minutos
#' tempoLimiteMin: 360
#' references: Maris E, Oostenveld R. Nonparametric statistical testing of EEG- and MEG-data. J Neurosci Methods. 2007;164(1):177-190.
#' references: Sassenhagen J, Draschkow D. Cluster-based permutation tests of MEG/EEG data do not establish significance of effect latency or location. Psychophysiology. 2019;56(6):e13335.
#' references: Smith SM, Nichols TE. Threshold-free cluster enhancement: addressing problems of smoothing, threshold dependence and localisation in cluster inference. NeuroImage. 2009;44(1):83-98.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(1, "Lendo a tabela")
  inputs <- sort_inputs(tv_files())
  table <- tv_stacked_responses(inputs$table)
  sensors <- tv_place_sensors(unique(table$channel), inputs$montage)
  plane <- tv_response_plane(table[table$channel %in% sensors$names, ])
  question <- ask(table, plane)
  alpha <- tv_param("alfa")

  people <- length(plane$names$person)
  contrast <- plane$data[, , , , 1]
  if (length(plane$names$condition) == 2) contrast <- contrast - plane$data[, , , , 2]
  fit <- tv_fit_places(t(matrix(contrast, ncol = people)), question$design, question$weights)
  pairs <- plane_pairs(dim(plane$data)[1:3], sensors$pairs)
  ways <- tv_rearrangements(
    question$design, tv_param("n_rearranjos"), tv_param("semente"), if (question$between) "permutacao" else "sinal",
    question$blocks
  )
  maxima <- tv_rearranged_scores(
    fit, ways, tv_map_maxima, methods = tv_param("metodo"), pairs = pairs, threshold = tv_param("limiar_cluster"),
    e = 0.5, h = 2, steps = 100, told = function(share) tv_progress(20 + 60 * share, "Rearranjando")
  )
  tests <- judge(fit$t, maxima, pairs)
  main <- tests[[length(tests)]]
  # Where the chosen statistic finds nothing, the pictures show what another one does.
  shown <- c(list(main), Filter(function(test) min(test$p) <= alpha, tests))
  shown <- shown[[if (min(main$p) > alpha && length(shown) > 1) 2 else 1]]
  found <- shown$p <= alpha
  # Half of the rearrangements may mirror the others, and a test of both signs can't tell them apart.
  least <- tv_corrected_p(max(maxima[, "maxt"]), maxima[, "maxt"])
  if (least > alpha) {
    tv_warn(
      "Com ", people, " participantes e este desenho, o menor p possível é ", tv_number(least), ", acima do nível de ",
      tv_number(alpha), ": nada poderia ser achado. ",
      if (ways$possible > ncol(ways$order)) "Aumente o número de rearranjos." else "Para um teste, inclua participantes."
    )
  }
  uneven <- least <= alpha && question$between && varies_unevenly(fit, question, ways)
  # By its size: among few people a high t often means that they happen to agree.
  peak <- which.max(abs(fit$estimate) * (found | !any(found)))
  at <- arrayInd(peak, dim(plane$data)[1:3])
  clusters <- if (!is.null(main$clusters)) describe_clusters(fit, tests, plane)

  tv_progress(85, "Desenhando")
  half <- stats::qt(1 - alpha / 2, fit$df) * fit$error[peak]
  ends <- c(low = fit$estimate[peak] - half, high = fit$estimate[peak] + half)
  tv_metric("Efeito mais forte", fit$estimate[peak], description = paste0(
    question$meaning, " em ", place_name(plane, at), "; ", tv_interval(ends, paste0("IC ", tv_number(100 * (1 - alpha)), "%"))
  ))
  if (least <= alpha) {
    for (test in rev(tests)) tv_metric(paste("Menor p corrigido,", test$name), min(test$p))
    if (!is.null(clusters)) tv_metric("Clusters significativos", sum(clusters$found))
  }
  tv_metric("Participantes", people)
  tv_text("Resultado", c(
    if (least > alpha) {
      paste(
        "Não há teste: os participantes são poucos para qualquer p abaixo do nível escolhido. As médias e os mapas só",
        "descrevem estas pessoas."
      )
    } else {
      c(verdict(question, main, clusters, uneven), other_findings(tests, fit, plane))
    },
    method(plane, question, ways, main, least)
  ))

  draw_courses(plane, question, fit, found, at, shown$name)
  draw_maps(plane, fit, found, at, clusters, sensors)
  tv_plot("Vizinhança dos sensores", tv_draw_neighbours(sensors$places, sensors$pairs), paste(
    "Uma linha liga os sensores que podem pertencer ao mesmo cluster. Nariz para cima. Se faltam ligações ou há longas",
    "demais, mude a vizinhança."
  ), width = 6.5, height = 6.5)
  write_tables(plane, question, fit, tests, clusters, sensors)
}

# The stacked table is the one with the column of values; the other file, if any, is the montage.
sort_inputs <- function(paths) {
  tables <- lapply(paths, function(path) {
    if (tolower(tools::file_ext(path)) %in% c("csv", "tsv", "txt")) tv_read_table(path)
  })
  stacked <- which(vapply(tables, function(table) tv_param("coluna_valor") %in% names(table), NA))
  # Where no table has that column, the first one is asked for it.
  stacked <- c(stacked, which(lengths(tables) > 0))[1]
  if (is.na(stacked)) tv_fail("Escolha como primeiro arquivo a tabela com todos os participantes, em CSV ou TSV.")
  list(table = tables[[stacked]], montage = if (length(paths) > 1) paths[-stacked][1])
}

# The design, which of its columns is asked about, and what that means in words.
ask <- function(table, plane) {
  people <- plane$names$person
  first <- match(people, table$person)
  for (name in intersect(c("group", "block"), names(table))) {
    changes <- which(table[[name]] != table[[name]][first][match(table$person, people)])
    if (length(changes) == 0) next
    column <- tv_param(c(group = "coluna_grupo", block = "coluna_bloco")[[name]])
    tv_fail("“", table$person[changes[1]], "” tem mais de um valor na coluna “", column, "”. Cada participante precisa de um só.")
  }
  blocks <- table$block[first]
  meaning <- paste(plane$names$condition, collapse = " menos ")
  if (tv_param("desenho") == "intra") {
    if (!is.null(table$group)) tv_warn("A coluna do grupo só vale para o desenho entre grupos, e não foi usada.")
    return(list(design = matrix(1, length(people)), weights = 1, blocks = blocks, meaning = meaning, between = FALSE))
  }

  if (is.null(table$group)) {
    tv_fail("O desenho entre grupos precisa da coluna do grupo. Escolha-a, ou use o desenho dentro do participante.")
  }
  group <- table$group[first]
  levels <- sort(unique(group), method = "radix")
  if (length(levels) != 2) {
    tv_fail(
      "A coluna do grupo precisa de exatamente dois valores, e tem ", length(levels), ": ",
      tv_listed(levels, 10), "."
    )
  }
  if (min(table(group)) < 2) tv_fail("Cada grupo precisa de pelo menos dois participantes.")
  if (length(plane$names$condition) == 2) meaning <- paste0("(", meaning, ")")
  levels <- c(setdiff(levels, tv_reference_level(levels)), tv_reference_level(levels))
  of_blocks <- vapply(unique(blocks)[-1], function(block) (blocks == block) + 0, numeric(length(people)))
  design <- cbind(rep(1, length(people)), if (length(of_blocks)) of_blocks, group == levels[1])
  if (qr(design)$rank < ncol(design) || ncol(design) > length(people) - 2) {
    tv_fail("Dentro dos blocos o grupo não muda, ou sobra pouca gente em cada um. Deixe a coluna do bloco vazia.")
  }
  list(
    design = design, weights = replace(numeric(ncol(design)), ncol(design), 1), blocks = blocks, group = group,
    levels = levels, meaning = paste(meaning, "em", levels[1], "menos em", levels[2]), between = TRUE
  )
}

# The neighbours in the plane: one sensor at consecutive times or frequencies, and neighbouring sensors at the same.
plane_pairs <- function(size, sensors) {
  places <- array(seq_len(prod(size)), size)
  joined <- function(from, to) cbind(as.vector(from), as.vector(to))
  rbind(
    joined(places[-size[1], , ], places[-1, , ]), joined(places[, sensors[, 1], ], places[, sensors[, 2], ]),
    joined(places[, , -size[3]], places[, , -1])
  )
}

# The p of each place by each statistic, the chosen one last; the places of a cluster share the cluster's.
judge <- function(t, maxima, pairs) {
  tests <- list(list(name = "max-T", column = "p_max_t", p = tv_corrected_p(abs(t), maxima[, "maxt"])))
  if (tv_param("metodo") == "cluster") {
    clusters <- tv_clusters(t, tv_param("limiar_cluster"), pairs)
    shared <- function(kind) c(1, tv_corrected_p(clusters[[kind]], maxima[, kind]))[clusters$label + 1]
    tests[[2]] <- list(name = "extensão do cluster", column = "p_extensao", p = shared("extent"))
    tests[[3]] <- list(name = "massa do cluster", column = "p_massa", p = shared("mass"), clusters = clusters)
  }
  if (tv_param("metodo") == "tfce") {
    p <- tv_corrected_p(abs(tv_enhance(t, pairs)), maxima[, "tfce"])
    tests[[2]] <- list(name = "TFCE", column = "p_tfce", p = p)
  }
  tests
}

# The clusters as a table, the lowest p first, with the numbers of their channels and which are significant ("found").
describe_clusters <- function(fit, tests, plane) {
  clusters <- tests[[3]]$clusters
  names <- plane$names
  where <- arrayInd(seq_along(fit$t), dim(plane$data)[1:3])
  each <- tv_response_clusters(clusters$label, fit$estimate, names$time[where[, 1]])
  each <- each[order(tests[[3]]$p[each$peak], -clusters$mass[each$number]), ]
  channels <- lapply(each$number, function(number) sort(unique(where[clusters$label == number, 2])))
  at <- where[each$peak, , drop = FALSE]
  table <- data.frame(
    `p da massa` = tests[[3]]$p[each$peak], `p da extensão` = tests[[2]]$p[each$peak],
    Sentido = ifelse(fit$t[each$peak] > 0, "positivo", "negativo"), `De (s)` = each$from, `Até (s)` = each$to,
    Canais = vapply(channels, function(some) paste(names$channel[some], collapse = ", "), ""),
    Pontos = clusters$extent[each$number], Massa = clusters$mass[each$number], `Canal do pico` = names$channel[at[, 2]],
    `Pico (s)` = names$time[at[, 1]], `Efeito no pico` = fit$estimate[each$peak], `t no pico` = fit$t[each$peak],
    check.names = FALSE
  )
  if (length(names$frequency) > 1) table$`Frequência do pico` <- names$frequency[at[, 3]]
  list(table = table, found = table$`p da massa` <= tv_param("alfa"), channels = channels)
}

# Whether the smaller group varies more than chance would have it: then a test finds differences that aren't there, also by
# rearranging. The person hears of it first.
varies_unevenly <- function(fit, question, ways) {
  group <- question$group
  variance <- tv_row_spreads(fit, question$design)^2
  by_group <- tapply(variance, group, mean)
  # The estimate's true variance against the one that a common spread would give.
  if (sum(fit$effect^2 * by_group[group]) / mean(variance) < 1.1) return(FALSE)
  most <- names(which.max(by_group))
  logs <- log(pmax(variance, 1e-300))
  by_chance <- apply(ways$order, 2, function(order) mean(logs[order][group == most]) - mean(logs[order][group != most]))
  if (mean(by_chance >= by_chance[1] - 1e-9) > 0.05) return(FALSE)
  tv_warn_first(
    "O grupo “", most, "” (", sum(group == most), ") varia ", tv_number(sqrt(max(by_group) / min(by_group)), 2), " vezes o que varia o outro (",
    sum(group != most), "). Entre grupos de tamanhos tão diferentes, isso faz aparecer diferenças que não existem, mais vezes do que o ",
    "nível pedido. Confira os registros desse grupo ou compare grupos do mesmo tamanho."
  )
  TRUE
}

verdict <- function(question, main, clusters, uneven) {
  alpha <- tv_param("alfa")
  if (min(main$p) > alpha) {
    return(paste0(
      "Pela estatística ", main$name, ", nenhum efeito de ", question$meaning, " foi achado (menor p: ", tv_number(min(main$p)),
      "). Isso não prova que não há: ele pode ser pequeno para este número de participantes."
    ))
  }
  table <- clusters$table[clusters$found, ]
  c(
    paste0(
      "Há efeito de ", question$meaning, ", pela estatística ", main$name, " (", tv_p(min(main$p)), "), ",
      if (uneven) "mas um achado falso é mais provável do que " else "com no máximo ", tv_number(100 * alpha),
      if (uneven) "%, porque os grupos variam de modo desigual." else "% de chance de um achado falso em todo o plano."
    ),
    if (!is.null(table)) {
      c(
        paste0(
          "• ", time_span(table$`De (s)`, table$`Até (s)`), ", em ",
          tv_counted(lengths(clusters$channels[clusters$found]), "canal", "canais"), ", ",
          ifelse(table$Sentido == "positivo", "para cima", "para baixo"), ", mais forte em ", table$`Canal do pico`, " (", tv_p(table$`p da massa`), ")"
        ),
        "Um cluster diz que há efeito em algum lugar dele; não diz em qual canal, nem quando o efeito começa ou termina."
      )
    }
  )
}

# What the other statistics find where the chosen one, the last, finds nothing.
other_findings <- function(tests, fit, plane) {
  alpha <- tv_param("alfa")
  chosen <- tests[[length(tests)]]$p <= alpha
  sentences <- lapply(tests[-length(tests)], function(test) {
    own <- which(test$p <= alpha & !chosen)
    if (length(own) == 0) return(NULL)
    where <- arrayInd(own, dim(plane$data)[1:3])
    times <- plane$names$time[where[, 1]]
    peak <- which.max(abs(fit$t[own]))
    paste0(
      "A estatística ", test$name, " acha efeito ", if (any(chosen)) "também " else "", time_span(min(times), max(times)), ", em ",
      tv_listed(plane$names$channel[sort(unique(where[, 2]))], 10), ", mais forte em ", place_name(plane, where[peak, ]), " (",
      tv_p(min(test$p[own])), ")."
    )
  })
  sentences <- unlist(sentences)
  if (length(sentences)) c(sentences, "Decida-se por uma estatística antes de ver os dados: procurar em várias aumenta os achados falsos.")
}

time_span <- function(from, to) {
  ifelse(from == to, paste("em", tv_number(from), "s"), paste("de", tv_number(from), "a", tv_number(to), "s"))
}

method <- function(plane, question, ways, main, least) {
  names <- plane$names
  c(
    paste0(
      length(names$person), " participantes, ", tv_counted(length(names$channel), "canal", "canais"), " e ",
      tv_counted(length(names$time), "instante", "instantes"), ", ",
      time_span(min(names$time), max(names$time)),
      if (length(names$frequency) > 1) paste0(", em ", length(names$frequency), " frequências"),
      ". Os valores estão na unidade da coluna “", tv_param("coluna_valor"), "”."
    ),
    paste0(
      "A distribuição nula vem de ", ncol(ways$order), " rearranjos, ",
      if (question$between) "trocando as pessoas de grupo" else "trocando o sinal",
      if (!is.null(question$blocks)) if (question$between) " dentro de cada bloco" else " de cada bloco",
      if (ways$possible <= ncol(ways$order)) ": todos os que o desenho admite",
      ". O menor p que ela pode dar é ", tv_number(least), "."
    ),
    if (main$name == "TFCE") "TFCE com E = 0,5, H = 2 e 100 passos de altura."
  )
}

place_name <- function(plane, at) {
  names <- plane$names
  hertz <- if (length(names$frequency) > 1) paste0(", ", tv_number(names$frequency[at[3]]), " Hz")
  paste0(names$channel[at[2]], ", ", tv_number(names$time[at[1]]), " s", hertz)
}

# The grand averages at the strongest effect, and the contrast at each channel and instant.
draw_courses <- function(plane, question, fit, found, at, statistic) {
  names <- plane$names
  size <- dim(plane$data)[1:3]
  if (size[1] == 1) return(invisible())
  # Of several frequencies, that of the strongest effect.
  slice <- function(values) matrix(array(values, size)[, , at[3]], size[1], dimnames = list(NULL, names$channel))
  found <- slice(found)
  effect <- slice(fit$estimate)
  curves <- curves_of(plane, question, at)
  tv_plot("Médias gerais onde o efeito é mais forte", {
    tv_draw_responses(names$time, curves$mean, curves$half, "Média dos participantes", found[, at[2]])
  }, paste0(
    place_name(plane, at), if (question$between) paste0(". As curvas são de ", paste(names$condition, collapse = " menos ")),
    ". Faixa: intervalo de confiança de 95% entre participantes.",
    if (any(found[, at[2]])) paste0(" Traço embaixo: instantes significativos por ", statistic, ".")
  ))
  limit <- max(abs(effect))
  tv_plot_rows(
    "Contraste em cada canal", apply(abs(effect), 2, max), "os canais com os maiores efeitos", row = 0.24,
    description = paste0(
      if (size[3] > 1) paste0("Em ", tv_number(names$frequency[at[3]]), " Hz. "), "Azul: ", question$meaning,
      " acima de zero; laranja: abaixo. A cor é cheia em ±", tv_number(limit, 2), ".",
      if (any(found)) {
        paste0(" Traço escuro: significativo por ", statistic, ", em cima da faixa quando positivo e embaixo quando negativo.")
      }
    ),
    drawing = function(shown) {
      tv_draw_channel_times(names$time, effect[, shown, drop = FALSE], found[, shown, drop = FALSE], limit)
    }
  )
}

# What the curves show: the conditions, or the contrast in each group.
curves_of <- function(plane, question, at) {
  rows <- length(plane$names$time)
  values <- lapply(seq_along(plane$names$condition), function(i) matrix(plane$data[, at[2], at[3], , i], rows))
  names(values) <- plane$names$condition
  if (question$between) {
    contrast <- if (length(values) == 2) values[[1]] - values[[2]] else values[[1]]
    values <- lapply(question$levels, function(level) contrast[, question$group == level, drop = FALSE])
    names(values) <- question$levels
  }
  half <- function(values) stats::qt(0.975, ncol(values) - 1) * standard_error(values)
  list(
    mean = matrix(vapply(values, rowMeans, numeric(rows)), rows, dimnames = list(NULL, names(values))),
    half = matrix(vapply(values, half, numeric(rows)), rows)
  )
}

# That of each row's mean.
standard_error <- function(values) sqrt(rowSums((values - rowMeans(values))^2) / (ncol(values) - 1) / ncol(values))

# The contrast over the head during each significant cluster, or at the instant of the strongest effect.
draw_maps <- function(plane, fit, found, at, clusters, sensors) {
  if (length(sensors$names) < 4) return(invisible())
  size <- dim(plane$data)[1:3]
  effect <- array(fit$estimate, size)
  times <- plane$names$time
  some <- utils::head(which(clusters$found %in% TRUE), 4)
  maps <- lapply(some, function(i) {
    row <- clusters$table[i, ]
    inside <- times >= row$`De (s)` & times <= row$`Até (s)`
    list(
      values = colMeans(matrix(effect[inside, , at[3]], sum(inside))), marks = seq_len(size[2]) %in% clusters$channels[[i]],
      title = time_span(row$`De (s)`, row$`Até (s)`)
    )
  })
  if (length(maps) == 0) {
    marks <- array(found, size)[at[1], , at[3]]
    maps <- list(list(values = effect[at[1], , at[3]], marks = marks, title = paste(tv_number(times[at[1]]), "s")))
  }
  limit <- max(abs(unlist(lapply(maps, `[[`, "values"))))
  tv_plot("Contraste no couro cabeludo", height = if (length(maps) > 2) 7 else 4, {
    graphics::par(mfrow = c(ceiling(length(maps) / 2), min(2, length(maps))), cex = 1)
    for (map in maps) tv_draw_head(sensors$places, map$values, map$title, limit, map$marks)
  }, paste0(
    if (length(some)) "A média durante cada cluster significativo" else "No instante do efeito mais forte",
    ". Azul: acima de zero; laranja: abaixo. A cor é cheia em ±", tv_number(limit, 2),
    ". Linha: metade disso, tracejada abaixo de zero. Nariz para cima.",
    if (any(found)) " Pontos grandes: canais do achado."
  ))
}

write_tables <- function(plane, question, fit, tests, clusters, sensors) {
  if (!is.null(clusters)) {
    tv_table("Clusters", clusters$table, paste0(
      "Pontos vizinhos com |t| acima de ", tv_number(tv_param("limiar_cluster")), ". A massa é a soma de |t|. O começo, o fim e ",
      "os canais descrevem o cluster; não são limites testados do efeito."
    ))
  }
  names <- plane$names
  places <- expand.grid(tempo = names$time, canal = names$channel, frequencia = names$frequency, stringsAsFactors = FALSE)
  places <- places[c("canal", "tempo", if (length(names$frequency) > 1) "frequencia")]
  contrast <- data.frame(places, efeito = fit$estimate, erro_padrao = fit$error, t = fit$t)
  for (test in tests) contrast[[test$column]] <- test$p
  tv_table("Contraste em cada ponto", contrast, paste0(
    question$meaning, ". Os p são corrigidos para todos os pontos; os pontos de um cluster têm o p dele."
  ))
  averages <- lapply(seq_along(names$condition), function(i) {
    values <- matrix(plane$data[, , , , i], nrow(places))
    data.frame(condicao = names$condition[i], places, media = rowMeans(values), erro_padrao = standard_error(values))
  })
  tv_table("Médias gerais", do.call(rbind, averages), "A média dos participantes em cada condição, com o erro-padrão.")
  near <- vapply(seq_along(sensors$names), function(i) {
    own <- sensors$pairs[sensors$pairs[, 1] == i | sensors$pairs[, 2] == i, ]
    paste(sensors$names[sort(setdiff(own, i))], collapse = ", ")
  }, "")
  tv_table("Sensores e vizinhos", data.frame(
    Canal = sensors$names, `x (mm)` = round(sensors$places[, 1], 1), `y (mm)` = round(sensors$places[, 2], 1),
    `z (mm)` = round(sensors$places[, 3], 1), Vizinhos = near, check.names = FALSE
  ), "Do centro da esfera que melhor acompanha os sensores: direita, frente, alto.")
}

tv_run(analysis())
