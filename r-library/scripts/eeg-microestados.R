#' id: eeg-microestados
#' title: Microestados de EEG com o número de classes justificado
#' summary: Agrupa as topografias dos picos do campo global (GFP) em poucas classes, sem distinguir
#'   a polaridade, e mostra quanto cada número de classes explica. Dá os mapas, a duração e a
#'   frequência de cada classe.
#' description: Use um registro limpo: piscadas, músculo e eletrodos ruins criam classes próprias. O cartão de higiene filtra e troca os canais ruins antes.
#' Nenhum critério decide sozinho o número de classes. A curva inteira está no resultado, e a escolha é sua; para comparar grupos, use o mesmo número em todos os participantes.
#' category: sinais
#' inputs: eeg, json, table | 1 | 1 | Registro de EEG (EDF, BDF ou BrainVision .vhdr), sinal
#'   convertido (sinal.json) ou tabela com um canal por coluna
#' param: classes | Número de classes | select | joelho | options=joelho:O joelho da curva, 2:2
#'   classes, 3:3 classes, 4:4 classes (o mais usado na literatura), 5:5 classes, 6:6 classes, 7:7
#'   classes, 8:8 classes, 9:9 classes, 10:10 classes, 11:11 classes, 12:12 classes, help=O joelho
#'   é o ponto em que a curva da variância explicada mais se afasta da reta entre as suas pontas:
#'   dali em diante, cada classe a mais acrescenta pouco.
#' param: k_min | Menor número na curva | integer | 2 | min=2, max=12, help=A curva e o critério de
#'   validação cruzada são calculados deste número até o maior.
#' param: k_max | Maior número na curva | integer | 10 | min=3, max=20, help=Precisa ficar abaixo
#'   do número de canais menos um; se for maior, é reduzido, e o resultado avisa.
#' param: canais | Canais | columns |  | help=Separados por vírgula; pelo menos 4, para que haja
#'   uma topografia. Vazio usa todos; em uma tabela, todas as colunas numéricas menos a do tempo.
#' param: canais_incluidos | Canais incluídos | select | cerebrais | options=cerebrais:Só os canais
#'   de sinal cerebral, todos:Todos os canais do arquivo, help=Vale para registros, quando nenhum
#'   canal foi escolhido. Um ECG ou um marcador entraria na referência média e, por ela, em todos
#'   os mapas.
#' param: referencia_media | Aplicar a referência média | boolean | true | help=O GFP e a
#'   semelhança entre mapas pressupõem mapas de soma zero. Desligue só se o registro já vem com a
#'   referência média do cartão de higiene.
#' param: faixa_min_hz | Início da faixa (Hz) | number | 2 | min=0, step=0.5, help=O usual é de 2 a
#'   20 Hz. 0 não filtra embaixo. Para um filtro com tipo, ordem e resposta medida, use antes o
#'   cartão de higiene.
#' param: faixa_max_hz | Fim da faixa (Hz) | number | 20 | min=0, step=0.5, help=0 não filtra em
#'   cima. Precisa ficar abaixo da metade da taxa de amostragem.
#' param: evento_rotulo | Evento analisado | string |  | help=Usa o trecho contínuo mais longo
#'   marcado com este evento, por exemplo “olhos_fechados”. Emendar trechos criaria passagens entre
#'   classes que o registro não tem. Vazio usa o registro inteiro.
#' param: arquivo_eventos | Arquivo de eventos | string |  | help=Caminho de um arquivo que
#'   substitui os eventos do registro: events.tsv do BIDS, .vmrk do BrainVision ou CSV com as
#'   mesmas colunas.
#' param: pico_gfp | Agrupar só os picos do GFP | boolean | true | help=É o procedimento clássico:
#'   nos picos o mapa é mais nítido. Desligado, todas as amostras entram, o que demora muito mais e
#'   deixa as passagens puxarem os mapas.
#' param: rejeitar_gfp_dp | Rejeitar picos fortes (desvios) | number | 0 | min=0, max=20, step=0.5,
#'   help=Picos com GFP acima da média mais estes desvios-padrão ficam fora do agrupamento, mas
#'   recebem uma classe no fim. 0 não rejeita nenhum.
#' param: reinicios | Reinícios | integer | 20 | min=1, max=500, help=O agrupamento pode parar em
#'   uma solução pior que a melhor. Por isso ele recomeça tantas vezes, de mapas sorteados, para
#'   cada número de classes. O tempo cresce na mesma proporção.
#' param: duracao_minima_ms | Duração mínima (ms) | number | 0 | min=0, max=500, step=5,
#'   help=Segmentos mais curtos passam para as classes vizinhas; 30 ms é comum. 0 não muda nada, já
#'   que a duração média é um dos resultados.
#' param: semente | Semente | integer | 1 | min=0, max=1000000000, help=Fixa os sorteios: os mesmos
#'   dados dão o mesmo resultado em toda execução.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number |  | min=1, help=Só para tabelas sem
#'   coluna do tempo. Uma taxa errada não muda os mapas, mas muda todas as durações e frequências.
#' param: coluna_tempo | Coluna do tempo | column |  | help=Só para tabelas: a coluna com o tempo
#'   de cada amostra, em segundos. Fica fora dos canais e serve para conferir a taxa de amostragem.
#' tags: eeg, sinais, microestados, GFP, topografia
#' estimatedTime: de segundos a poucos minutos
#' references: Pascual-Marqui RD, Michel CM, Lehmann D. Segmentation of brain electrical activity into microstates: model estimation and validation. IEEE Trans Biomed Eng. 1995;42(7):658-665.
#' references: Michel CM, Koenig T. EEG microstates as a tool for studying the temporal dynamics of whole-brain neuronal networks: a review. Neuroimage. 2018;180:577-593.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  recording <- check_channels(tv_in_microvolts(tv_chosen_signal()))
  stretches <- choose_stretches(recording)
  read <- zero_sum_reader(recording, stretches)
  peaks <- gather_peaks(read, stretches)
  freedom <- freedom_of(peaks$maps)
  counts <- counts_to_try(freedom, nrow(peaks$maps))

  found <- lapply(seq_along(counts), function(i) {
    tv_progress(30 + 50 * (i - 1) / length(counts), paste("Agrupando em", counts[i], "classes"))
    tv_microstates(peaks$maps, counts[i], tv_param("reinicios"), tv_param("semente"), freedom)
  })
  curve <- data.frame(
    count = counts, explained = 100 * vapply(found, `[[`, 0, "explained"), criterion = vapply(found, `[[`, 0, "criterion")
  )
  curve$range <- counts >= tv_param("k_min") & counts <= tv_param("k_max")
  chosen <- choose_count(curve)
  at <- match(chosen$count, counts)
  beyond <- 100 * tv_classes_beyond_noise(peaks$maps, chosen$count, tv_param("semente"), freedom)
  none <- beyond[["found"]] < 1.1 * beyond[["noise"]]
  states <- follow(read, stretches, found[[at]]$maps, recording$rate)

  tv_metric(
    "Número de classes", if (none) 0 else chosen$count,
    description = if (none) paste(chosen$count, "não explicam mais do que explicariam de um ruído") else chosen$because
  )
  tv_metric("Variância explicada", states$explained, "%", "Em todas as amostras analisadas")
  tv_metric("Duração média", if (none) NA else mean_duration(states$segments, recording$rate), "ms")
  tv_metric("Mudanças de classe por segundo", if (none) NA else sum(states$segments$begins) / states$seconds)
  if (none) {
    tv_warn_first(
      "Não há classes de que se possa falar: ", chosen$count, " mapas achados em metade do trecho explicam ",
      tv_number(beyond[["found"]]), "% da outra, e de um ruído sem nenhuma relação entre os canais explicariam ",
      tv_number(beyond[["noise"]]), "%. Os números abaixo só descrevem a divisão do ruído."
    )
  }
  tv_text("Resultado", report(recording, stretches, peaks, curve, chosen, states))

  tv_progress(95, "Desenhando")
  draw_maps(recording$channels, states)
  if (nrow(curve) > 1) {
    tv_plot("Curva do número de classes", draw_curve(curve, chosen$count), "O círculo marca o número usado.", height = 4.2)
  }
  tv_table("Classes", states$table, paste(
    "A duração não conta os segmentos que o começo ou o fim do trecho corta. A semelhança é a correlação espacial média, sem o",
    "sinal, entre as amostras e o mapa da classe."
  ))
  tv_table("Números de classes", data.frame(
    Classes = curve$count, `Variância explicada (%)` = curve$explained, `Critério de validação cruzada` = curve$criterion,
    check.names = FALSE
  ), "Nos mapas agrupados. Do critério, o menor valor é o melhor.")
  maps <- as.data.frame(states$maps)
  names(maps) <- paste("Classe", seq_along(maps))
  tv_table("Mapas", cbind(Canal = recording$channels$label, maps), "Sem unidade: cada mapa tem comprimento 1, e a polaridade não conta.")
}

# The recording without dead channels. A topography needs four channels in one unit.
check_channels <- function(recording) {
  sizes <- tv_active_amplitude(recording, seq_len(nrow(recording$channels)))
  dead <- is.na(sizes) | sizes == 0
  if (any(dead)) {
    tv_warn("Ficaram de fora os canais sem sinal: ", tv_enumeration(recording$channels$label[dead]), ".")
    recording$channels <- recording$channels[!dead, ]
  }
  channels <- recording$channels
  pairs <- tv_is_pair(channels$label)
  if (any(pairs)) {
    tv_fail(
      "São diferenças entre dois eletrodos, que não cabem em uma topografia: ", tv_listed(channels$label[pairs], 5), ". Exporte o ",
      "registro com uma referência comum, ou escolha canais de um só eletrodo."
    )
  }
  if (nrow(channels) < 4) {
    tv_fail("Uma topografia precisa de pelo menos 4 canais com sinal, e há ", nrow(channels), ". Inclua mais canais.")
  }
  if (length(unique(channels$unit)) > 1) {
    tv_fail(
      "Os canais têm unidades diferentes (", tv_enumeration(unique(channels$unit)), "), que não cabem em um só mapa. Escolha canais ",
      "de um só tipo."
    )
  }
  recording
}

# What is analysed: a data frame of first sample (from 0) and count.
choose_stretches <- function(recording) {
  stretches <- tv_chosen_stretches(recording)
  first <- round(stretches$from * recording$rate)
  stretches <- data.frame(first = first, count = round(stretches$to * recording$rate) - first)
  stretches <- stretches[stretches$count >= 3, ]
  if (nrow(stretches) == 0) tv_fail("O trecho escolhido é curto demais. Escolha outro evento ou o registro inteiro.")
  stretches
}

# Gives a function that reads samples of a stretch as maps: in the band, with zero sum. What lies around is read too, so that
# the pieces of a long recording are filtered as the whole would be.
zero_sum_reader <- function(recording, stretches) {
  low <- tv_param("faixa_min_hz")
  high <- tv_param("faixa_max_hz")
  filter <- if (low > 0 || high > 0) tv_design_filter(recording$rate, if (low > 0) low, if (high > 0) high)
  if (!is.null(filter)) tv_check_filter(recording, filter)
  margin <- (max(1, length(filter$kernel)) - 1) / 2
  if (max(stretches$count) <= 2 * margin) {
    tv_warn("O trecho é mais curto que o filtro, de ", tv_number(2 * margin / recording$rate), " s: as bordas pesam no resultado.")
  }
  reference <- tv_param("referencia_media")
  function(stretch, from, count) {
    whole <- stretches[stretch, ]
    begin <- max(0, from - margin)
    end <- min(whole$count, from + count + margin)
    data <- recording$read(recording$channels$column, whole$first + begin, end - begin)
    if (!all(is.finite(data))) tv_fail("Faltam valores no registro. Passe-o antes pelo cartão de higiene, que liga as falhas.")
    if (!is.null(filter)) data <- tv_apply_filter(filter, data)
    data <- data[from - begin + seq_len(count), , drop = FALSE]
    if (reference) data - rowMeans(data) else data
  }
}

# The pieces in which stretches are read, of some 2 million values.
pieces_of <- function(stretches, channels) {
  size <- ceiling(2e6 / channels)
  pieces <- lapply(seq_len(nrow(stretches)), function(stretch) {
    from <- seq(0, stretches$count[stretch] - 1, by = size)
    data.frame(stretch = stretch, from = from, count = pmin(size, stretches$count[stretch] - from))
  })
  do.call(rbind, pieces)
}

# The maps to group: maps, of (how many peaks or samples there were), strong (how many were rejected), and offset, the
# largest departure from zero sum as a share of the mean GFP.
gather_peaks <- function(read, stretches) {
  only_peaks <- tv_param("pico_gfp")
  channels <- ncol(read(1, 0, 1))
  if (!only_peaks && sum(stretches$count) * channels > 5e7) {
    tv_fail("O registro é longo demais para agrupar todas as amostras. Agrupe só os picos do GFP ou escolha um trecho por evento.")
  }
  pieces <- pieces_of(stretches, channels)
  offset <- 0
  maps <- lapply(seq_len(nrow(pieces)), function(i) {
    tv_progress(30 * i / nrow(pieces), "Procurando os picos do GFP")
    piece <- pieces[i, ]
    # One sample more on each side tells whether the outermost ones are peaks.
    begin <- max(0, piece$from - 1)
    end <- min(stretches$count[piece$stretch], piece$from + piece$count + 1)
    data <- read(piece$stretch, begin, end - begin)
    power <- tv_field_power(data)
    offset <<- max(offset, abs(rowMeans(data)) / mean(power))
    if (!only_peaks) return(data[piece$from - begin + seq_len(piece$count), , drop = FALSE])
    inner <- seq(2, length.out = max(0, length(power) - 2))
    data[inner[power[inner] > power[inner - 1] & power[inner] >= power[inner + 1]], , drop = FALSE]
  })
  maps <- do.call(rbind, maps)
  of <- nrow(maps)
  limit <- tv_param("rejeitar_gfp_dp")
  if (limit > 0 && of > 1) {
    power <- tv_field_power(maps)
    maps <- maps[power <= mean(power) + limit * stats::sd(power), , drop = FALSE]
  }
  if (!tv_param("referencia_media") && offset > 0.01) {
    tv_warn(
      "O registro não traz a referência média: a soma dos canais se afasta de zero em até ", tv_number(100 * offset, 2),
      "% do GFP médio. Ligue a referência média."
    )
  }
  list(maps = maps, of = of, strong = of - nrow(maps), offset = offset)
}

# How many dimensions maps have. A channel that was interpolated from the others adds none.
freedom_of <- function(maps) {
  freedom <- min(ncol(maps) - 1, tv_independent_signals(crossprod(maps)))
  if (freedom < ncol(maps) - 1) {
    tv_warn(
      "Os ", ncol(maps), " canais trazem só ", freedom, " sinais independentes, como depois de uma interpolação ou da retirada de ",
      "componentes. O critério de validação cruzada conta com isso."
    )
  }
  freedom
}

# The numbers of classes to try: those of the curve, and the one that the person chose.
counts_to_try <- function(freedom, maps) {
  low <- tv_param("k_min")
  high <- tv_param("k_max")
  if (low > high) tv_fail("O menor número de classes da curva está acima do maior. Troque os dois.")
  most <- freedom - 1
  chosen <- suppressWarnings(as.integer(tv_param("classes")))
  if (max(low, chosen, na.rm = TRUE) > most) {
    if (most < 2) {
      tv_fail("Estes canais trazem só ", freedom, " sinais independentes, e microestados pedem pelo menos 3. Inclua mais canais.")
    }
    tv_fail("Com estes canais cabem no máximo ", most, " classes. Escolha menos classes ou inclua mais canais.")
  }
  if (high > most) {
    tv_warn("Com estes canais a curva vai só até ", most, " classes.")
    high <- most
  }
  counts <- sort(unique(c(low:high, stats::na.omit(chosen))))
  if (maps < 10 * max(counts)) {
    tv_fail(
      "Há só ", maps, " mapas para agrupar, e ", max(counts), " classes pedem pelo menos ", 10 * max(counts),
      ". Use um trecho mais longo ou menos classes."
    )
  }
  counts
}

# The number of classes to use, the knee of the curve, and why.
choose_count <- function(curve) {
  own <- curve[curve$range, ]
  ends <- c(1, nrow(own))
  # How far a point lies above the line decides, whatever the scales of the axes.
  above <- if (nrow(own) > 2) own$explained - stats::approx(own$count[ends], own$explained[ends], own$count)$y
  knee <- if (!is.null(above)) own$count[which.max(above)]
  lowest <- own$count[which.min(own$criterion)]
  asked <- tv_param("classes")
  if (asked != "joelho") return(list(count = as.integer(asked), knee = knee, lowest = lowest, because = "Como você escolheu"))
  if (is.null(knee)) {
    tv_warn("Uma curva de menos de três pontos não tem joelho. Foi usado o número com o menor critério de validação cruzada.")
    return(list(count = lowest, lowest = lowest, because = "O menor critério de validação cruzada"))
  }
  if (max(above) < 1) tv_warn("A curva quase não dobra, e por isso o joelho diz pouco. Escolha o número de classes pela sua pergunta.")
  list(count = knee, knee = knee, lowest = lowest, because = "O joelho da curva da variância explicada")
}

# The class of every sample, and what follows from it. Classes come in the order of what they explain.
follow <- function(read, stretches, maps, rate) {
  pieces <- pieces_of(stretches, nrow(maps))
  parts <- lapply(seq_len(nrow(pieces)), function(i) {
    tv_progress(80 + 15 * i / nrow(pieces), "Atribuindo as classes")
    data <- read(pieces$stretch[i], pieces$from[i], pieces$count[i])
    c(tv_assign_microstates(data, maps), list(power = rowSums(data^2)))
  })
  least <- tv_param("duracao_minima_ms") / 1000 * rate
  by_stretch <- lapply(split(parts, pieces$stretch), function(parts) {
    label <- unlist(lapply(parts, `[[`, "label"))
    fit <- do.call(rbind, lapply(parts, `[[`, "fit"))
    if (least > 1) label <- tv_without_short(label, fit, least)
    list(label = label, fit = fit[cbind(seq_along(label), label)], power = unlist(lapply(parts, `[[`, "power")))
  })
  label <- factor(unlist(lapply(by_stretch, `[[`, "label")), seq_len(ncol(maps)))
  fit <- unlist(lapply(by_stretch, `[[`, "fit"))
  power <- unlist(lapply(by_stretch, `[[`, "power"))
  segments <- do.call(rbind, lapply(by_stretch, function(part) tv_microstate_segments(part$label)))

  of <- function(values, summary) as.vector(tapply(values, label, summary))
  explained <- 100 * of(fit, sum) / sum(power)
  likeness <- of(sqrt(fit / pmax(power, 1e-300)), mean)
  seconds <- length(label) / rate
  order <- order(explained, decreasing = TRUE)
  maps <- maps[, order, drop = FALSE]
  # The polarity means nothing; the strongest place becomes positive.
  maps <- maps * rep(sign(maps[cbind(apply(abs(maps), 2, which.max), seq_along(order))]), each = nrow(maps))
  table <- data.frame(
    Classe = seq_along(order), `Variância explicada (%)` = explained[order],
    `Duração média (ms)` = vapply(order, function(class) mean_duration(segments[segments$class == class, ], rate), 0),
    `Ocorrências por segundo` = vapply(order, function(class) sum(segments$begins[segments$class == class]) / seconds, 0),
    `Parte do tempo (%)` = 100 * as.vector(table(label))[order] / length(label), `Semelhança média` = likeness[order],
    check.names = FALSE
  )
  list(
    maps = maps, table = table, segments = segments, explained = sum(explained, na.rm = TRUE), seconds = seconds,
    short = 100 * mean(segments$length < 0.03 * rate)
  )
}

mean_duration <- function(segments, rate) {
  whole <- segments$begins & segments$ends
  if (any(whole)) 1000 * mean(segments$length[whole]) / rate else NA_real_
}

report <- function(recording, stretches, peaks, curve, chosen, states) {
  band <- c(tv_param("faixa_min_hz"), tv_param("faixa_max_hz"))
  least <- tv_param("duracao_minima_ms")
  c(
    paste0(
      chosen$count, " classes explicam ", tv_number(states$explained), "% da variância. Em média, uma classe dura ",
      tv_number(mean_duration(states$segments, recording$rate)), " ms antes de dar lugar a outra."
    ),
    if (!is.null(chosen$knee)) {
      paste0(
        "O joelho da curva fica em ", chosen$knee, " classes, e o critério de validação cruzada é menor com ", chosen$lowest, ". ",
        if (chosen$knee == chosen$lowest) {
          "Os dois concordam."
        } else {
          "Cada um pesa outra coisa: confira se os mapas a mais têm forma própria ou só repetem os outros."
        }
      )
    },
    paste0(
      nrow(recording$channels), " canais a ", tv_number(recording$rate, 6), " Hz, ", tv_number(states$seconds), " s em ",
      if (nrow(stretches) == 1) "um trecho contínuo" else paste(nrow(stretches), "trechos contínuos"), ". ",
      if (all(band == 0)) {
        "Nenhum filtro foi aplicado. "
      } else {
        paste0(
          "Filtro sem atraso: ", if (band[1] > 0) paste0("de ", tv_number(band[1]), " Hz "),
          if (band[2] > 0) paste0("até ", tv_number(band[2]), " Hz. ") else "para cima. "
        )
      },
      if (tv_param("referencia_media")) {
        "A referência média foi aplicada."
      } else if (peaks$offset < 1e-4) {
        "O registro já traz a referência média."
      } else {
        paste0("A referência é a do registro; a soma dos canais se afasta de zero em até ", tv_number(100 * peaks$offset, 2), "% do GFP médio.")
      }
    ),
    paste0(
      "Foram agrupados ", nrow(peaks$maps), if (tv_param("pico_gfp")) " picos do GFP" else " mapas, um por amostra",
      if (peaks$strong > 0) paste0("; deixados de fora por serem fortes demais: ", peaks$strong), ". Reinícios: ", tv_param("reinicios"),
      "; semente: ", tv_param("semente"), "."
    ),
    if (least > 0) {
      paste0("Segmentos de menos de ", tv_number(least), " ms passaram para as classes vizinhas.")
    } else if (states$short > 10) {
      paste0(
        tv_number(states$short, 2), "% dos segmentos duram menos de 30 ms, muitos deles entre dois picos do GFP, onde o mapa é incerto. ",
        "Eles baixam a duração média; uma duração mínima os junta aos vizinhos."
      )
    },
    "Os números das classes seguem a variância que explicam neste registro. Para chamá-las de A, B, C e D, compare os mapas com os da literatura."
  )
}

draw_maps <- function(channels, states) {
  places <- tv_head(channels)$places
  if (sum(!is.na(places[, 1])) < 4) {
    tv_warn(
      "Não se sabe onde ficam os eletrodos, e por isso os mapas não foram desenhados. Dê aos canais os nomes do sistema 10-20, como ",
      "Fz e O1. Os valores estão na tabela “Mapas”."
    )
    return(invisible())
  }
  count <- ncol(states$maps)
  columns <- min(4, count)
  rows <- ceiling(count / columns)
  tv_plot("Mapas das classes", width = 8, height = 0.6 + rows * 8 / columns, {
    graphics::par(mfrow = c(rows, columns), cex = 1)
    for (class in seq_len(count)) {
      title <- paste0(class, ": ", tv_number(states$table$`Variância explicada (%)`[class], 2), "%")
      tv_draw_head(places, states$maps[, class], title)
    }
  }, paste(
    "Com a parte da variância que cada classe explica. As cores e os traços mostram a forma, contínuos de um lado do zero e",
    "tracejados do outro; a polaridade não conta. Nariz para cima."
  ))
}

draw_curve <- function(curve, chosen) {
  graphics::par(mfrow = c(1, 2))
  for (part in list(list("explained", "Variância explicada (%)"), list("criterion", "Critério de validação cruzada"))) {
    values <- curve[[part[[1]]]]
    tv_frame(grDevices::extendrange(curve$count), grDevices::extendrange(values), "Número de classes", part[[2]])
    graphics::lines(curve$count, values, type = "o", pch = 16, col = tv_palette(1))
    graphics::points(chosen, values[curve$count == chosen], cex = 2.5, lwd = 2, col = tv_palette(2)[2])
  }
}

tv_run(analysis())
