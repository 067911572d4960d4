#' id: meg-eeg-grupo
#' title: Nível de grupo em M/EEG por cluster-permutação
#' summary: Junta as médias de vários participantes, calcula a média geral de cada condição e testa
#'   o contraste em todos os canais e instantes de uma vez, por permutação, com a vizinhança dos
#'   sensores tirada das posições deles.
#' description: Rode antes, em lote, o cartão “Potenciais e campos evocados” nos participantes: a tabela “Respostas evocadas”, que o lote empilha, é a entrada deste. Todos precisam ter os mesmos canais, instantes e condições; se a um faltar algo, o cartão diz o quê e não testa.
#' O contraste de cada participante muda de sinal, ou os participantes mudam de grupo, muitas vezes, e a cada vez anota-se o maior valor de todo o plano. Assim a chance de haver algum achado falso fica no nível escolhido.
#' category: sinais
#' inputs: table, eeg, json | 1 | 2 | A tabela empilhada pelo lote e a montagem: CSV ou TSV com
#'   canal, x, y e z, ou um registro que traga as posições.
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
#' param: coluna_participante | Coluna do participante | column | participante | help=A que o lote
#'   acrescenta quando empilha os resultados. Quem tem o mesmo valor é a mesma pessoa.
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
  inputs <- sort_inputs(tv_files())
  table <- read_responses(inputs$table)
  sensors <- find_sensors(unique(table$channel), inputs$montage)
  plane <- arrange(table[table$channel %in% sensors$names, ], sensors$names)
  question <- ask(table, plane)
  pairs <- plane_pairs(dim(plane$data)[1:3], sensors$pairs)

  people <- dim(plane$data)[4]
  contrast <- plane$data[, , , , 1, drop = FALSE]
  if (dim(plane$data)[5] == 2) contrast <- contrast - plane$data[, , , , 2, drop = FALSE]
  contrast <- t(matrix(contrast, ncol = people))
  fit <- tv_fit_places(contrast, question$design, question$weights)
  rearrangements <- tv_rearrangements(
    question$design, tv_param("n_rearranjos"), tv_param("semente"), if (question$between) "permutacao" else "sinal", question$blocks
  )
  maxima <- tv_rearranged_scores(
    fit, rearrangements, tv_map_maxima, methods = tv_param("metodo"), pairs = pairs, threshold = tv_param("limiar_cluster"),
    e = 0.5, h = 2, steps = 100, told = function(share) tv_progress(20 + 60 * share, "Rearranjando")
  )
  tests <- judge(fit$t, maxima, pairs)
  alpha <- tv_param("alfa")
  main <- tests[[length(tests)]]
  found <- main$p <= alpha
  # Half of the rearrangements may mirror the others, and a test of both signs can't tell them apart.
  least <- tv_corrected_p(max(maxima[, "maxt"]), maxima[, "maxt"])
  if (least > alpha) {
    tv_warn(
      "Com ", people, " participantes e este desenho, o menor p possível é ", tv_number(least), ", acima do nível de ",
      tv_number(alpha), ": nada poderia ser achado. ",
      if (rearrangements$possible > ncol(rearrangements$order)) {
        "Aumente o número de rearranjos."
      } else {
        "As médias abaixo valem como descrição; para um teste, inclua participantes."
      }
    )
  }
  peak <- which.max(abs(fit$t) + if (any(found)) 1e6 * found else 0)
  at <- arrayInd(peak, dim(plane$data)[1:3])

  tv_progress(85, "Desenhando")
  half <- stats::qt(1 - alpha / 2, fit$df) * fit$error[peak]
  tv_metric("Efeito mais forte", fit$estimate[peak], description = paste0(
    question$meaning, " em ", place_name(plane, at), "; ",
    tv_interval(c(low = fit$estimate[peak] - half, high = fit$estimate[peak] + half), paste0("IC ", tv_number(100 * (1 - alpha)), "%"))
  ))
  for (test in rev(tests)) tv_metric(paste("Menor p corrigido,", test$name), min(test$p))
  clusters <- describe_clusters(fit, tests, plane, pairs)
  if (!is.null(clusters)) tv_metric("Clusters significativos", sum(clusters$found))
  tv_metric("Participantes", people)
  tv_text("Resultado", report(plane, question, rearrangements, tests, found, clusters, least, alpha))

  draw(plane, question, fit, found, at, clusters, sensors, main$name)
  if (!is.null(clusters)) {
    tv_table("Clusters", clusters$table, paste0(
      "Pontos vizinhos com |t| acima de ", tv_number(tv_param("limiar_cluster")), ". A massa é a soma de |t|. O começo, o fim e os ",
      "canais descrevem o cluster; não são limites testados do efeito."
    ))
  }
  places <- expand_places(plane)
  tv_table("Contraste em cada ponto", data.frame(
    places, efeito = fit$estimate, erro_padrao = fit$error, t = fit$t, lapply(stats::setNames(tests, vapply(tests, `[[`, "", "column")), `[[`, "p")
  ), paste0(question$meaning, ". Os p são corrigidos para todos os pontos; os pontos de um cluster têm o p dele."))
  tv_table("Médias gerais", grand_averages(plane, places), "A média dos participantes em cada condição, com o erro-padrão.")
  tv_table("Sensores e vizinhos", data.frame(
    Canal = sensors$names, `x (mm)` = sensors$places[, 1], `y (mm)` = sensors$places[, 2], `z (mm)` = sensors$places[, 3],
    Vizinhos = vapply(seq_along(sensors$names), function(i) {
      near <- sensors$pairs[sensors$pairs[, 1] == i | sensors$pairs[, 2] == i, ]
      paste(sensors$names[sort(setdiff(near, i))], collapse = ", ")
    }, ""), check.names = FALSE
  ), "Do centro da esfera que melhor acompanha os sensores: direita, frente, alto.")
}

# The stacked table is the one with the column of values; the other file, if any, is the montage.
sort_inputs <- function(paths) {
  is_table <- tolower(tools::file_ext(paths)) %in% c("csv", "tsv", "txt")
  if (!any(is_table)) tv_fail("Escolha como primeiro arquivo a tabela empilhada pelo lote, em CSV ou TSV.")
  tables <- lapply(seq_along(paths), function(i) if (is_table[i]) tv_read_table(paths[i]))
  long <- which(vapply(tables, function(table) tv_param("coluna_valor") %in% names(table), NA))
  # Without such a column the first table is asked for it, in words.
  long <- c(long, which(is_table))[1]
  montage <- setdiff(seq_along(paths), long)
  list(table = tables[[long]], montage = if (length(montage)) list(path = paths[montage], table = tables[[montage]]))
}

# The columns that the parameters name, under names of our own, in the window of time.
read_responses <- function(table) {
  asked <- c(
    condition = "coluna_condicao", channel = "coluna_canal", time = "coluna_tempo", value = "coluna_valor",
    frequency = "coluna_frequencia", group = "coluna_grupo", block = "coluna_bloco"
  )
  numeric <- c("time", "value", "frequency")
  columns <- lapply(stats::setNames(names(asked), names(asked)), function(name) tv_columns(table, asked[[name]], name %in% numeric))
  columns <- c(person = participant_column(table), Filter(Negate(is.null), columns))
  data <- stats::setNames(table[unlist(columns)], names(columns))
  for (name in setdiff(names(data), numeric)) data[[name]] <- as.character(data[[name]])
  for (name in setdiff(names(data), "value")) {
    empty <- sum(is.na(data[[name]]))
    if (empty) tv_fail("A coluna “", columns[[name]], "” está vazia em ", empty, " de ", nrow(data), " linhas. Complete a tabela.")
  }
  if (is.null(data$frequency)) data$frequency <- 0
  from <- tv_param("janela_min")
  to <- tv_param("janela_max")
  inside <- data$time >= (if (is.null(from)) -Inf else from - 1e-9) & data$time <= (if (is.null(to)) Inf else to + 1e-9)
  if (!any(inside)) {
    tv_fail(
      "A janela não tem nenhum instante da tabela, que vai de ", tv_number(min(data$time)), " a ", tv_number(max(data$time)), " s."
    )
  }
  data[inside, ]
}

# Tables stacked by hand often name people otherwise than a batch does.
participant_column <- function(table) {
  asked <- tv_param("coluna_participante")
  if (asked %in% names(table) && !all(is.na(table[[asked]]))) return(asked)
  known <- c("participante", "participant_id", "participant", "participante_id", "sujeito", "subject", "sub", "execucao")
  found <- names(table)[match(known, tolower(names(table)))]
  found <- found[!is.na(found) & !vapply(found, function(name) all(is.na(table[[name]])), NA)]
  if (asked != "participante" || length(found) == 0) return(tv_columns(table, "coluna_participante"))
  tv_warn("A tabela não traz a coluna “participante”; quem é quem foi lido de “", found[1], "”.")
  found[1]
}

# The sensors of the table that have a place on the head: names, places and the pairs of neighbours.
find_sensors <- function(names, montage) {
  channels <- if (is.null(montage)) {
    data.frame(label = names, x = NA_real_, y = NA_real_, z = NA_real_)
  } else if (is.null(montage$table)) {
    tv_read_signal(montage$path, data = FALSE)$channels
  } else {
    montage_of(montage$table, basename(montage$path))
  }
  head <- tv_head(channels)
  row <- tv_find_channels(names, channels$label)
  places <- head$places[row, , drop = FALSE]
  lost <- is.na(places[, 1])
  if (sum(!lost) < 2) {
    tv_fail(
      "Não sei onde ficam os sensores ", some_of(names), ". ",
      if (is.null(montage)) {
        "Junte como segundo arquivo a montagem: uma tabela com canal, x, y e z, ou um registro que traga as posições."
      } else {
        paste0("Os nomes precisam ser os da montagem, que são: ", some_of(channels$label), ".")
      }
    )
  }
  if (any(lost)) {
    tv_warn(
      "Ficaram de fora do teste, por não terem posição", if (!is.null(montage)) " na montagem", ": ", paste(names[lost], collapse = ", "),
      ". Corrija os nomes ou complete a montagem."
    )
  }
  if (any(head$source[row[!lost]] == "nome")) {
    tv_warn("A posição dos eletrodos foi suposta pelos nomes do sistema 10-20. Para as medidas, junte a montagem.")
  }
  places <- places[!lost, , drop = FALSE]
  rownames(places) <- names[!lost]
  pairs <- neighbours(places)
  alone <- setdiff(seq_len(nrow(places)), pairs)
  if (length(alone)) tv_warn("Sem nenhum vizinho: ", paste(names[!lost][alone], collapse = ", "), ". Aumente o fator da distância.")
  list(names = names[!lost], places = places, pairs = pairs)
}

montage_of <- function(table, file) {
  column <- function(names) match(names, tolower(names(table)))
  name <- stats::na.omit(column(c("canal", "channel", "name", "nome", "label", "electrode", "eletrodo", "sensor")))[1]
  places <- column(c("x", "y", "z"))
  numeric <- !anyNA(places) && all(vapply(table[places], is.numeric, NA))
  if (is.na(name) || !numeric) {
    tv_fail("A montagem “", file, "” precisa das colunas canal, x, y e z, com números nas três últimas.")
  }
  data.frame(label = as.character(table[[name]]), tv_positions(table[[places[1]]], table[[places[2]]], table[[places[3]]]))
}

# Planar gradiometers share their place in pairs: these are neighbours of each other, and of whoever neighbours one.
neighbours <- function(places) {
  spot <- apply(round(places, 1), 1, paste, collapse = " ")
  spot <- match(spot, unique(spot))
  single <- places[!duplicated(spot), , drop = FALSE]
  if (tv_param("adjacencia") == "triangulacao") {
    pairs <- tv_electrode_pairs(single)
  } else {
    distance <- as.matrix(stats::dist(single))
    nearest <- apply(distance + diag(Inf, nrow(distance)), 1, min)
    near <- distance <= tv_param("fator_distancia") * stats::median(nearest)
    pairs <- unname(which(near & upper.tri(near), arr.ind = TRUE))
  }
  touching <- diag(nrow(single)) > 0
  touching[rbind(pairs, pairs[, 2:1, drop = FALSE])] <- TRUE
  touching <- touching[spot, spot, drop = FALSE]
  unname(which(touching & upper.tri(touching), arr.ind = TRUE))
}

# The values as an array of times, channels, frequencies, people and conditions. It must be full: a table that lost rows
# would pass as a result.
arrange <- function(table, channels) {
  conditions <- unique(unlist(tv_two_conditions(table$condition), use.names = FALSE))
  conditions <- vapply(conditions, function(one) table$condition[tv_same_label(table$condition, one)][1], "", USE.NAMES = FALSE)
  conditions <- unique(conditions)
  table <- table[table$condition %in% conditions, ]
  # Times are kept as decimals, which needn't be the same to the last digit.
  table$time <- round(table$time, 6)
  names <- list(
    time = sort(unique(table$time)), channel = channels, frequency = sort(unique(table$frequency)), person = unique(table$person),
    condition = conditions
  )
  size <- lengths(names)
  place <- rep(1, nrow(table))
  for (i in seq_along(names)) {
    place <- place + (match(table[[names(names)[i]]], names[[i]]) - 1) * prod(size[seq_len(i - 1)])
  }
  twice <- anyDuplicated(place)
  if (twice) {
    tv_fail(
      "“", table$person[twice], "” tem mais de um valor para ", table$condition[twice], ", ", table$channel[twice], ", ",
      tv_number(table$time[twice]), " s. Deixe na tabela uma só sessão de cada participante, ou escolha a coluna da frequência."
    )
  }
  data <- array(NA_real_, size)
  data[place] <- table$value
  if (anyNA(data)) refuse_gaps(is.na(data), names)
  if (size[["person"]] < 2) tv_fail("A tabela só tem o participante “", names$person, "”. Empilhe as tabelas de todos.")
  list(data = data, names = names)
}

refuse_gaps <- function(missing, names) {
  by_person <- apply(missing, 4, sum)
  worst <- which.max(by_person)
  own <- missing[, , , worst, , drop = FALSE]
  whole <- function(axis) names[[axis]][apply(own, axis, all)]
  what <- if (length(lost <- whole(5))) {
    paste0("não tem a condição ", tv_enumeration(lost))
  } else if (length(lost <- whole(2))) {
    paste0("não tem ", if (length(lost) == 1) "o canal " else "os canais ", some_of(lost))
  } else if (length(lost <- whole(1))) {
    paste0("não tem ", length(lost), " dos ", length(names$time), " instantes, como ", tv_number(lost[1]), " s")
  } else {
    first <- arrayInd(which(own)[1], dim(own))
    paste0(
      "não tem ", by_person[worst], " dos ", length(own), " valores, o primeiro em ", names$condition[first[5]], ", ",
      names$channel[first[2]], ", ", tv_number(names$time[first[1]]), " s"
    )
  }
  others <- sum(by_person > 0) - 1
  tv_fail(
    "A tabela está incompleta: “", names$person[worst], "” ", what, if (others) paste0(", e a mais ", others, " também falta algo"),
    ". Todos os participantes precisam das mesmas condições, canais e instantes. Use os arquivos CSV inteiros, reponha antes os canais ",
    "ruins e faça todas as médias com a mesma época."
  )
}

# The design, which of its columns is asked about, and what that means in words.
ask <- function(table, plane) {
  people <- plane$names$person
  row <- match(people, table$person)
  for (name in intersect(c("group", "block"), names(table))) {
    changes <- table[[name]] != table[[name]][row][match(table$person, people)]
    if (any(changes, na.rm = TRUE)) {
      tv_fail(
        "“", table$person[which(changes)[1]], "” tem mais de um valor na coluna “",
        tv_param(c(group = "coluna_grupo", block = "coluna_bloco")[[name]]), "”. Cada participante precisa de um só."
      )
    }
  }
  blocks <- table$block[row]
  meaning <- paste(plane$names$condition, collapse = " menos ")
  if (tv_param("desenho") == "intra") {
    if (!is.null(table$group)) tv_warn("A coluna do grupo só vale para o desenho entre grupos, e não foi usada.")
    return(list(design = matrix(1, length(people)), weights = 1, blocks = blocks, meaning = meaning, between = FALSE))
  }
  if (is.null(table$group)) tv_fail("O desenho entre grupos precisa da coluna do grupo. Escolha-a, ou use o desenho dentro do participante.")
  group <- table$group[row]
  levels <- sort(unique(group), method = "radix")
  if (length(levels) != 2) {
    tv_fail("A coluna do grupo precisa de exatamente dois valores, e tem ", length(levels), ": ", some_of(levels), ".")
  }
  if (min(table(group)) < 2) tv_fail("Cada grupo precisa de pelo menos dois participantes.")
  first <- tv_reference_level(levels)
  levels <- c(setdiff(levels, first), first)
  others <- unique(blocks)[-1]
  design <- cbind(1, outer(blocks, others, `==`) + 0, group == levels[1])
  if (is.null(blocks)) design <- cbind(1, group == levels[1])
  if (qr(design)$rank < ncol(design) || ncol(design) > length(people) - 2) {
    tv_fail("Dentro dos blocos o grupo não muda, ou sobra pouca gente em cada um. Deixe a coluna do bloco vazia.")
  }
  list(
    design = design, weights = replace(numeric(ncol(design)), ncol(design), 1), blocks = blocks, group = group, levels = levels,
    meaning = paste0("(", meaning, ") em ", levels[1], " menos em ", levels[2]), between = TRUE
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
  method <- tv_param("metodo")
  if (method == "cluster") {
    clusters <- tv_clusters(t, tv_param("limiar_cluster"), pairs)
    of_cluster <- function(name, column, values, key) {
      list(name = name, column = column, p = c(1, tv_corrected_p(values, maxima[, key]))[clusters$label + 1], clusters = clusters)
    }
    tests <- c(tests, list(
      of_cluster("extensão do cluster", "p_extensao", clusters$extent, "extent"),
      of_cluster("massa do cluster", "p_massa", clusters$mass, "mass")
    ))
  }
  if (method == "tfce") {
    p <- tv_corrected_p(abs(tv_enhance(t, pairs)), maxima[, "tfce"])
    tests <- c(tests, list(list(name = "TFCE", column = "p_tfce", p = p)))
  }
  tests
}

describe_clusters <- function(fit, tests, plane, pairs) {
  main <- tests[[length(tests)]]
  clusters <- main$clusters
  if (is.null(clusters)) return(NULL)
  size <- dim(plane$data)[1:3]
  where <- arrayInd(seq_along(fit$t), size)
  each <- tv_response_clusters(clusters$label, fit$t, plane$names$time[where[, 1]])
  each <- each[order(main$p[each$peak], -clusters$mass[each$number]), ]
  channels <- lapply(each$number, function(number) unique(where[clusters$label == number, 2]))
  at <- where[each$peak, , drop = FALSE]
  table <- data.frame(
    `p da massa` = main$p[each$peak], `p da extensão` = tests[[length(tests) - 1]]$p[each$peak],
    Sentido = ifelse(fit$t[each$peak] > 0, "positivo", "negativo"), `De (s)` = each$from, `Até (s)` = each$to,
    Canais = vapply(channels, function(some) paste(plane$names$channel[some], collapse = ", "), ""),
    Pontos = clusters$extent[each$number], Massa = clusters$mass[each$number], `Canal do pico` = plane$names$channel[at[, 2]],
    `Pico (s)` = plane$names$time[at[, 1]], `Efeito no pico` = fit$estimate[each$peak], `t no pico` = fit$t[each$peak],
    check.names = FALSE
  )
  if (size[3] > 1) table$`Frequência do pico` <- plane$names$frequency[at[, 3]]
  list(table = table, found = table$`p da massa` <= tv_param("alfa"), channels = channels, number = each$number)
}

expand_places <- function(plane) {
  names <- plane$names
  places <- expand.grid(tempo = names$time, canal = names$channel, frequencia = names$frequency, stringsAsFactors = FALSE)
  places[c("canal", "tempo", if (length(names$frequency) > 1) "frequencia")]
}

grand_averages <- function(plane, places) {
  people <- dim(plane$data)[4]
  do.call(rbind, lapply(seq_along(plane$names$condition), function(i) {
    values <- matrix(plane$data[, , , , i], ncol = people)
    mean <- rowMeans(values)
    data.frame(
      condicao = plane$names$condition[i], places, media = mean, erro_padrao = sqrt(rowSums((values - mean)^2) / (people - 1) / people)
    )
  }))
}

report <- function(plane, question, rearrangements, tests, found, clusters, least, alpha) {
  count <- ncol(rearrangements$order)
  names <- plane$names
  main <- tests[[length(tests)]]
  c(
    if (least > alpha) {
      "Não há teste: os participantes são poucos para qualquer p abaixo do nível escolhido. As médias e os mapas só descrevem estas pessoas."
    } else if (any(found)) {
      paste0(
        "Há efeito de ", question$meaning, ", pela estatística ", main$name, " (", tv_p(min(main$p)), "), com no máximo ",
        tv_number(100 * alpha), "% de chance de um achado falso em todo o plano."
      )
    } else {
      paste0(
        "Nenhum efeito de ", question$meaning, " foi achado (menor p: ", tv_number(min(main$p)), "). Isso não prova que não há: ele pode ser ",
        "pequeno para este número de participantes."
      )
    },
    if (any(clusters$found)) {
      table <- clusters$table[clusters$found, ]
      c(
        paste0(
          "• de ", tv_number(table$`De (s)`), " a ", tv_number(table$`Até (s)`), " s, em ", lengths(clusters$channels[clusters$found]),
          " canais, ", ifelse(table$Sentido == "positivo", "para cima", "para baixo"), ", mais forte em ", table$`Canal do pico`, " (",
          tv_p(table$`p da massa`), ")"
        ),
        "Um cluster diz que há efeito em algum lugar dele; não diz em qual canal, nem quando o efeito começa ou termina."
      )
    },
    paste0(
      length(names$person), " participantes, ", length(names$channel), " canais e ", length(names$time), " instantes de ",
      tv_number(min(names$time)), " a ", tv_number(max(names$time)), " s",
      if (length(names$frequency) > 1) paste0(", em ", length(names$frequency), " frequências"),
      ". Os valores estão na unidade da coluna “", tv_param("coluna_valor"), "”."
    ),
    paste0(
      "A distribuição nula vem de ", count, " rearranjos, ", if (question$between) "trocando as pessoas de grupo" else "trocando o sinal",
      if (!is.null(question$blocks)) if (question$between) " dentro de cada bloco" else " de cada bloco",
      if (rearrangements$possible <= count) ": todos os que o desenho admite" else paste0(", com a semente ", tv_param("semente")),
      ". O menor p que ela pode dar é ", tv_number(least), "."
    ),
    if (main$name == "TFCE") "TFCE com E = 0,5, H = 2 e 100 passos de altura."
  )
}

place_name <- function(plane, at) {
  names <- plane$names
  paste0(
    names$channel[at[2]], ", ", tv_number(names$time[at[1]]), " s", if (length(names$frequency) > 1) paste0(", ", tv_number(names$frequency[at[3]]), " Hz")
  )
}

draw <- function(plane, question, fit, found, at, clusters, sensors, statistic) {
  names <- plane$names
  size <- dim(plane$data)[1:3]
  found <- array(found, size)
  curves <- curves_of(plane, question, at)
  if (size[1] > 1) {
    tv_plot("Médias gerais onde o efeito é mais forte", {
      graphics::par(mar = replace(graphics::par("mar"), 3, 2))
      tv_draw_responses(names$time, curves$mean, curves$half, "Média dos participantes", found[, at[2], at[3]])
    }, paste0(
      place_name(plane, at), if (question$between) paste0(". As curvas são de ", paste(names$condition, collapse = " menos ")),
      ". Faixa: intervalo de confiança de 95% entre participantes.",
      if (any(found[, at[2], at[3]])) paste0(" Traço embaixo: instantes significativos por ", statistic, ".")
    ))
    # Of several frequencies, the one with the strongest effect.
    t <- array(fit$t, size)[, , at[3]]
    dim(t) <- size[1:2]
    colnames(t) <- names$channel
    marked <- matrix(found[, , at[3]], size[1])
    limit <- max(abs(t))
    tv_plot_rows(
      "t em cada canal", apply(abs(t), 2, max), "os canais com os maiores t", row = 0.24, description = paste0(
        if (size[3] > 1) paste0("Em ", tv_number(names$frequency[at[3]]), " Hz. "), "Azul: ", question$meaning, " acima de zero; laranja: abaixo. ",
        "A cor é cheia em t = ±", tv_number(limit, 2), ". Traço escuro: significativo por ", statistic, "."
      ),
      drawing = function(shown) tv_draw_channel_times(names$time, t[, shown, drop = FALSE], marked[, shown, drop = FALSE], limit)
    )
  }
  draw_maps(plane, fit, found, at, clusters, sensors)
  tv_plot("Vizinhança dos sensores", tv_draw_neighbours(sensors$places, sensors$pairs), paste(
    "Uma linha liga os sensores que podem pertencer ao mesmo cluster. Nariz para cima. Se faltam ligações ou há longas demais, mude a",
    "vizinhança."
  ), width = 6.5, height = 6.5)
}

# What the curves show: the conditions, or the contrast in each group.
curves_of <- function(plane, question, at) {
  people <- dim(plane$data)[4]
  values <- lapply(seq_along(plane$names$condition), function(i) matrix(plane$data[, at[2], at[3], , i], ncol = people))
  names(values) <- plane$names$condition
  if (question$between) {
    contrast <- if (length(values) == 2) values[[1]] - values[[2]] else values[[1]]
    values <- lapply(stats::setNames(question$levels, question$levels), function(level) contrast[, question$group == level, drop = FALSE])
  }
  half <- function(values) {
    count <- ncol(values)
    stats::qt(0.975, count - 1) * sqrt(rowSums((values - rowMeans(values))^2) / (count - 1) / count)
  }
  rows <- length(plane$names$time)
  list(
    mean = matrix(vapply(values, rowMeans, numeric(rows)), rows, dimnames = list(NULL, names(values))),
    half = matrix(vapply(values, half, numeric(rows)), rows)
  )
}

# The contrast over the head during each significant cluster, or at the instant of the strongest effect.
draw_maps <- function(plane, fit, found, at, clusters, sensors) {
  if (length(sensors$names) < 4) return(invisible())
  size <- dim(plane$data)[1:3]
  effect <- array(fit$estimate, size)
  some <- utils::head(which(clusters$found %in% TRUE), 4)
  times <- plane$names$time
  maps <- lapply(some, function(i) {
    row <- clusters$table[i, ]
    inside <- times >= row$`De (s)` & times <= row$`Até (s)`
    list(
      values = apply(effect[inside, , at[3], drop = FALSE], 2, mean), marks = seq_len(size[2]) %in% clusters$channels[[i]],
      title = paste0(tv_number(row$`De (s)`), " a ", tv_number(row$`Até (s)`), " s")
    )
  })
  if (length(maps) == 0) {
    maps <- list(list(values = effect[at[1], , at[3]], marks = found[at[1], , at[3]], title = paste(tv_number(times[at[1]]), "s")))
  }
  limit <- max(abs(unlist(lapply(maps, `[[`, "values"))))
  tv_plot("Contraste no couro cabeludo", height = if (length(maps) > 2) 7 else 4, {
    graphics::par(mfrow = c(ceiling(length(maps) / 2), min(2, length(maps))), cex = 1)
    for (map in maps) tv_draw_head(sensors$places, map$values, map$title, limit, map$marks)
  }, paste0(
    if (length(some)) "A média durante cada cluster significativo. " else "No instante do efeito mais forte. ",
    "Azul: acima de zero; laranja: abaixo. A cor é cheia em ±", tv_number(limit, 2), ". Pontos grandes: canais do achado. Nariz para cima."
  ))
}

some_of <- function(names) paste0(paste(utils::head(names, 20), collapse = ", "), if (length(names) > 20) "…")

tv_run(analysis())
