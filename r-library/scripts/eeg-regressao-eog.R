#' id: eeg-regressao-eog
#' title: Regressão de EOG (Gratton-Coles): tirar o artefato ocular sem decompor nada
#' summary: Mede quanto do eletro-oculograma vaza em cada canal e subtrai essa parte do registro
#'   contínuo, com fatores próprios para piscadas e para movimentos dos olhos. A redução é medida
#'   na média das piscadas, antes e depois.
#' description: Use depois da higiene, que passa o mesmo filtro pelos canais do cérebro e dos olhos: com filtros diferentes os fatores saem errados. Eles valem só para a referência em que foram medidos; para mudar a referência, faça-o antes.
#' É o passo barato a tentar antes de uma decomposição em componentes independentes. Os olhos também captam um pouco do cérebro, e essa parte é subtraída junto, sobretudo nos canais frontais.
#' category: preparacao
#' inputs: eeg, json, table | 1 | 1 | Registro contínuo de EEG ou MEG com pelo menos um canal
#'   ocular (sinal.json, EDF, BDF, BrainVision .vhdr ou tabela com um canal por coluna)
#' param: arranjo_eog | Canais dos olhos | select | automatico | options=automatico:Achados pelo
#'   tipo e pelo nome, par:Pares bipolares escritos abaixo, canal:Canais isolados escritos abaixo,
#'   help=Um par, acima menos abaixo do olho, é o que menos leva sinal do cérebro para a regressão.
#' param: eog_vertical | Derivação vertical | string |  | help=Um par como “Fp1-IO1” (o primeiro
#'   menos o segundo) ou um só canal, conforme a escolha acima. Vazio, no automático, procura um
#'   canal do tipo EOG e depois os nomes VEOG, EOGV, IO e SO.
#' param: eog_horizontal | Derivação horizontal | string |  | help=Da mesma forma, como “F7-F8”.
#'   Sem ela só piscadas e movimentos verticais são corrigidos, e o resultado diz isso.
#' param: separar_piscada | Fatores próprios para as piscadas | boolean | true | help=A pálpebra e
#'   o globo ocular espalham a tensão de formas diferentes. Ligado, há um conjunto de fatores
#'   dentro das piscadas e outro fora delas.
#' param: limiar_piscada | Limite da piscada (desvios) | number | 4 | min=1, max=20, step=0.5,
#'   help=Há uma piscada quando a derivação vertical se afasta da mediana mais do que estes
#'   desvios-padrão robustos, para cima ou para baixo. Abaixo de 3, pequenos movimentos começam a
#'   contar.
#' param: janela_piscada_ms | Duração da piscada (ms) | number | 400 | min=50, max=2000, step=10,
#'   help=Largura da janela em torno do pico de cada piscada. Uma piscada dura de 100 a 400 ms, e a
#'   janela precisa cobrir toda a subida e toda a descida.
#' param: modo | Onde os fatores são medidos | select | continuo | options=continuo:No registro
#'   inteiro, por_epoca:Por época, sem a resposta evocada, help=Por época, a média de cada condição
#'   é retirada antes, para que a resposta evocada não entre nos fatores. Isso precisa de eventos
#'   no registro; sem eles o cartão avisa e usa o registro inteiro.
#' param: epoca_inicio_ms | Início da época (ms) | number | -200 | step=10, help=Em relação ao
#'   evento; só no modo por época.
#' param: epoca_fim_ms | Fim da época (ms) | number | 800 | step=10, help=Em relação ao evento; só
#'   no modo por época.
#' param: canais_ignorados | Canais que não se corrigem | string |  | help=Separados por vírgula.
#'   Marcadores, ECG e os próprios canais dos olhos já ficam de fora.
#' param: salvar_sinal | Gravar o sinal corrigido | boolean | true | help=Como sinal.json, que os
#'   outros cartões de M/EEG leem, e também em CSV quando o tamanho permite. Os canais dos olhos
#'   vão junto, sem correção, para que o passo seguinte possa conferir.
#' param: duracao_maxima_s | Duração processada (s) | number | 0 | min=0, help=Desde o começo do
#'   registro; 0 processa tudo.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number | 0 | min=0, help=0 usa a do próprio
#'   registro. Necessária para uma tabela sem coluna do tempo.
#' param: coluna_tempo | Coluna do tempo | column |  | help=Só para tabelas, em segundos. Fica fora
#'   da análise e serve para conferir a taxa de amostragem.
#' tags: eeg, meg, sinais, piscada, EOG, artefato, preparo
#' estimatedTime: poucos segundos
#' tempoLimiteMin: 60
#' references: Gratton G, Coles MGH, Donchin E. A new method for off-line removal of ocular artifact. Electroencephalogr Clin Neurophysiol. 1983;55(4):468-484.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  recording <- tv_first_seconds(tv_in_microvolts(tv_chosen_signal(used = tv_is_electrode)), tv_param("duracao_maxima_s"))
  warn_of_history(recording)
  channels <- recording$channels
  eyes <- find_eyes(recording)
  corrected <- channels_to_correct(recording, eyes)

  tv_progress(5, "Lendo os olhos")
  ocular <- ocular_signals(recording, eyes)
  good <- tv_good_samples(recording)
  blinks <- find_blinks(ocular[, 1], recording$rate, good)
  blinking <- near_blinks(blinks, recording)
  if (length(blinks) == 0) {
    tv_warn(
      "Nenhuma piscada foi encontrada, e por isso a redução não pôde ser medida. Confira a derivação vertical ou diminua o ",
      "limite da piscada."
    )
  }
  model <- estimate(recording, eyes, ocular, blinking, corrected, good)
  clean <- correct(recording, ocular, blinking, corrected, model)
  check <- compare_blinks(recording, clean, blinks, corrected)
  failed <- length(blinks) > 0 && check$reduction < 0
  clean$correcaoOcular <- list(
    piscadasDetectadas = length(blinks), reducaoMedianaPct = if (length(blinks)) round(check$reduction, 2)
  )
  clean$correcaoOcular <- Filter(Negate(is.null), clean$correcaoOcular)

  if (length(blinks)) {
    tv_metric("Redução mediana da piscada", check$reduction, "%", paste0(
      "Na média das piscadas, nos ", sum(check$reached), " canais em que ela aparece"
    ))
  }
  tv_metric("Piscadas detectadas", length(blinks))
  tv_metric("Canais corrigidos", length(corrected))
  tv_text("Resultado", report(recording, eyes, model, check, blinks))

  tv_progress(80, "Desenhando")
  if (length(blinks)) draw_blinks(check)
  draw_factors(channels[corrected, ], model, eyes)
  tv_table("Fatores de propagação", table_of(channels$label[corrected], model, eyes, check), paste(
    "Parte da derivação ocular que aparece em cada canal. A piscada é a raiz do valor quadrático médio, dentro da janela da",
    "piscada, da média de todas elas, na unidade do canal."
  ))
  if (length(blinks)) {
    labels <- channels$label[corrected]
    tv_table("Média das piscadas", data.frame(
      `Tempo (s)` = check$time, stats::setNames(as.data.frame(check$before), paste(labels, "antes")),
      stats::setNames(as.data.frame(check$after), paste(labels, "depois")), check.names = FALSE
    ))
  }
  if (tv_param("salvar_sinal") && !failed) tv_save_signal("Sinal corrigido", clean)
}

warn_of_history <- function(recording) {
  if (!is.null(recording$correcaoOcular)) {
    tv_warn("Este registro já passou por uma regressão ocular. Uma segunda tira também sinal do cérebro.")
  }
  if (is.null(recording$preprocessamento$filtro)) {
    tv_warn(
      "Este registro não veio do cartão de higiene. Se os canais dos olhos e do cérebro foram filtrados de formas ",
      "diferentes, ou se têm derivas, os fatores saem errados."
    )
  }
}

# The ocular derivations: a data frame of name, direction, first and second (the numbers of channels; the second is NA
# for a single channel).
find_eyes <- function(recording) {
  channels <- recording$channels
  arrangement <- tv_param("arranjo_eog")
  written <- list(vertical = tv_param("eog_vertical"), horizontal = tv_param("eog_horizontal"))
  if (arrangement != "automatico" && is.null(written$vertical)) {
    tv_fail("Escreva a derivação vertical, ou deixe que o cartão ache os canais dos olhos.")
  }
  found <- lapply(written, function(text) if (!is.null(text)) written_derivation(text, channels$label, arrangement))
  if (arrangement == "automatico") {
    taken <- unlist(lapply(found, function(derivation) c(derivation$first, derivation$second)))
    free <- setdiff(ocular_channels(channels), taken)
    sideways <- grepl("heog|eogh|hor", channels$label[free], ignore.case = TRUE)
    upright <- grepl("veog|eogv|ver|^(eog )?(io|so)", channels$label[free], ignore.case = TRUE)
    if (is.null(found$vertical)) {
      vertical <- c(free[upright], free[!upright & !sideways])[1]
      if (!is.na(vertical)) found$vertical <- single(vertical, channels$label)
      sideways <- sideways[free != vertical]
      free <- setdiff(free, vertical)
    }
    if (is.null(found$horizontal)) {
      horizontal <- c(free[sideways], free[!grepl("veog|eogv", channels$label[free], ignore.case = TRUE)])[1]
      if (!is.na(horizontal)) found$horizontal <- single(horizontal, channels$label)
    }
  }
  if (is.null(found$vertical)) {
    elsewhere <- recording$all[setdiff(ocular_channels(recording$all), which(recording$all$label %in% channels$label)), ]
    if (nrow(elsewhere)) {
      tv_fail(
        "Os canais dos olhos têm outra taxa de amostragem que o EEG, de ", tv_number(recording$rate, 6), " Hz: ",
        tv_enumeration(paste0(elsewhere$label, " (", tv_number(elsewhere$rate, 6), " Hz)")),
        ". Exporte o registro com uma só taxa, ou escreva como derivação vertical um canal frontal, como Fp1."
      )
    }
    tv_fail(
      "O registro não tem um canal dos olhos que se reconheça. Escreva a derivação vertical; sem eletrodos nos olhos, um ",
      "frontal como Fp1 serve como canal isolado. Os canais são: ", tv_listed(channels$label), "."
    )
  }
  eyes <- do.call(rbind, c(list(found$vertical), if (!is.null(found$horizontal)) list(found$horizontal)))
  eyes$direction <- c("vertical", "horizontal")[seq_len(nrow(eyes))]
  eyes
}

single <- function(channel, labels) {
  data.frame(name = labels[channel], first = channel, second = NA_integer_, stringsAsFactors = FALSE)
}

written_derivation <- function(text, labels, arrangement) {
  alone <- tv_find_channels(text, labels)
  if (arrangement != "par" && !is.na(alone)) return(single(alone, labels))
  if (arrangement == "canal" || !grepl("-", text, fixed = TRUE)) {
    tv_fail(
      if (arrangement == "par") "Escreva a derivação como um par, por exemplo “Fp1-IO1”, e não como “" else "O registro não tem o canal “",
      text, "”. Os canais são: ", tv_listed(labels), "."
    )
  }
  pair <- tv_bipolar_pairs(text, labels)
  if (nrow(pair) != 1 || is.na(pair$first)) {
    tv_fail("O registro não tem os dois canais do par “", text, "”. Os canais são: ", tv_listed(labels), ".")
  }
  pair
}

ocular_channels <- function(channels) {
  typed <- which(tv_types_of(channels) == "EOG")
  if (length(typed)) typed else which(grepl("^(veog|eogv|io|so)[0-9]?$", channels$label, ignore.case = TRUE))
}

channels_to_correct <- function(recording, eyes) {
  channels <- recording$channels
  ignored <- tv_param("canais_ignorados")
  out <- if (!is.null(ignored)) tv_unwanted_channels(ignored, recording)
  # A single electrode explains itself wholly: nothing would be left of it.
  own <- c(eyes$first[is.na(eyes$second)], ocular_channels(channels), out)
  corrected <- setdiff(which(tv_is_brain(channels)), own)
  if (length(corrected) == 0) tv_fail("Não sobra nenhum canal de sinal cerebral para corrigir.")
  pairs <- stats::na.omit(unlist(eyes[!is.na(eyes$second), c("first", "second")]))
  both <- channels$label[intersect(pairs, corrected)]
  if (length(both)) {
    tv_warn("Fazem parte da derivação ocular e por isso perdem também sinal do cérebro: ", tv_enumeration(both), ".")
  }
  corrected
}

# A column for each derivation, around its median: between blinks it is near zero, so that the change from one set of
# factors to the other leaves no step.
ocular_signals <- function(recording, eyes) {
  signals <- derive(recording$read(recording$channels$column[needed(eyes)], 0, recording$samples), eyes)
  if (!all(is.finite(signals))) {
    tv_fail("Faltam valores nos canais dos olhos. Passe antes o registro pelo cartão de higiene, que liga as falhas.")
  }
  still <- apply(signals, 2, function(signal) diff(range(signal)) == 0)
  if (any(still)) tv_fail("A derivação ", eyes$direction[still][1], " (", eyes$name[still][1], ") está sem sinal. Escolha outra.")
  good <- tv_good_samples(recording)
  less_level(signals, part_of(recording, seq_len(nrow(signals))), function(rows) {
    apply(signals[if (any(good[rows])) rows[good[rows]] else rows, , drop = FALSE], 2, stats::median)
  })
}

# In which unbroken part of the recording samples lie.
part_of <- function(recording, samples) findInterval(samples, round(sort(recording$breaks) * recording$rate) + 1)

# Signals less the level that each part has by itself: after a break, as between epochs, it is another. "level" gives that of some
# rows, a number for each column.
less_level <- function(signals, part, level) {
  every <- seq_len(nrow(signals))
  # A long recording mostly has one part, and splitting takes a while.
  for (rows in if (min(part) == max(part)) list(every) else split(every, part)) {
    signals[rows, ] <- signals[rows, , drop = FALSE] - rep(level(rows), each = length(rows))
  }
  signals
}

needed <- function(eyes) unique(stats::na.omit(c(eyes$first, eyes$second)))

# The derivations of samples that have a column for each channel of needed().
derive <- function(data, eyes) {
  columns <- needed(eyes)
  weights <- outer(columns, eyes$first, "==") - (outer(columns, eyes$second, "==") %in% TRUE)
  data %*% weights
}

# The samples at which blinks are highest.
find_blinks <- function(vertical, rate, good) {
  away <- abs(vertical - stats::median(vertical[good])) / stats::mad(vertical[good])
  beyond <- which(away > tv_param("limiar_piscada") & good)
  if (length(beyond) == 0) return(integer(0))
  # What lies within one blink's length belongs together.
  length <- tv_param("janela_piscada_ms") / 1000 * rate
  group <- cumsum(c(TRUE, diff(beyond) > length / 2))
  vapply(split(beyond, group), function(samples) samples[which.max(away[samples])], 0L, USE.NAMES = FALSE)
}

# Which samples lie in the window of a blink.
near_blinks <- function(blinks, recording) {
  inside <- logical(recording$samples)
  half <- round(tv_param("janela_piscada_ms") / 2000 * recording$rate)
  places <- outer(-half:half, blinks, "+")
  together <- part_of(recording, places) == rep(part_of(recording, blinks), each = 2 * half + 1)
  inside[places[together & places >= 1 & places <= recording$samples]] <- TRUE
  inside
}

# The factors: a row for each derivation and a column for each corrected channel, inside blinks and outside.
estimate <- function(recording, eyes, ocular, blinking, corrected, good) {
  by_epoch <- tv_param("modo") == "por_epoca"
  labels <- recording$events$label
  repeated <- names(which(table(labels[!tv_is_remark(labels)]) >= 5))
  if (by_epoch && length(repeated) == 0) {
    tv_warn("O registro não tem eventos que se repitam. Os fatores foram medidos no registro inteiro, e não por época.")
    by_epoch <- FALSE
  }
  pick <- if (by_epoch) {
    epoch_picker(recording, repeated)
  } else {
    list(read = function(channels) recording$read(recording$channels$column[channels], 0, recording$samples), at = seq_len(recording$samples))
  }
  regressors <- if (by_epoch) derive(pick$read(needed(eyes)), eyes) else ocular
  inside <- blinking[pick$at]
  good <- good[pick$at]
  part <- part_of(recording, pick$at)
  separate <- tv_param("separar_piscada") && min(sum(inside & good), sum(!inside & good)) > 100
  sets <- if (separate) list(blink = inside & good, rest = !inside & good) else list(all = good)

  factors <- lapply(sets, function(set) matrix(0, nrow(eyes), length(corrected)))
  for (some in tv_channel_groups(length(corrected), nrow(regressors))) {
    tv_progress(10 + 40 * some[1] / length(corrected), "Medindo os fatores")
    data <- pick$read(corrected[some])
    if (!all(is.finite(data))) {
      tv_fail("Faltam valores no registro. Passe-o antes pelo cartão de higiene, que liga as falhas.")
    }
    for (set in names(sets)) factors[[set]][, some] <- regress(regressors, data, sets[[set]], part)
  }
  list(
    blink = if (separate) factors$blink else factors$all, rest = if (separate) factors$rest else factors$all,
    separate = separate, by_epoch = by_epoch, conditions = if (by_epoch) repeated
  )
}

regress <- function(regressors, data, rows, part) {
  e <- regressors[rows, , drop = FALSE]
  e <- less_level(e, part[rows], function(rows) colMeans(e[rows, , drop = FALSE]))
  tryCatch(solve(crossprod(e), crossprod(e, data[rows, , drop = FALSE])), error = function(error) {
    tv_fail("As duas derivações dos olhos trazem o mesmo sinal. Deixe a horizontal vazia ou escolha outro canal.")
  })
}

# Reads the epochs of all conditions, less the evoked response of each, one after the other.
epoch_picker <- function(recording, conditions) {
  from <- tv_param("epoca_inicio_ms") / 1000
  to <- tv_param("epoca_fim_ms") / 1000
  if (from >= to) tv_fail("A época precisa começar antes de terminar. Troque o início e o fim.")
  epochs_of <- function(channels) {
    recording$channels <- recording$channels[channels, ]
    tv_epochs(recording, conditions, from, to)
  }
  first <- epochs_of(1)
  at <- outer(round(first$time * recording$rate), round(first$onset * recording$rate), "+") + 1
  list(at = as.vector(at), read = function(channels) {
    data <- aperm(tv_without_evoked(epochs_of(channels))$data, c(1, 3, 2))
    matrix(data, ncol = length(channels))
  })
}

# The recording with the ocular part taken from the channels as they are read.
correct <- function(recording, ocular, blinking, corrected, model) {
  columns_of <- recording$channels$column
  recording$channels$type <- tv_types_of(recording$channels)
  raw <- recording$read
  recording$read <- function(columns, from, count) {
    data <- raw(columns, from, count)
    place <- match(match(columns, columns_of), corrected)
    own <- which(!is.na(place))
    if (length(own) == 0 || count == 0) return(data)
    rows <- from + seq_len(count)
    for (set in c("blink", "rest")) {
      inside <- which(blinking[rows] == (set == "blink"))
      eyes <- ocular[from + inside, , drop = FALSE]
      # One by one: all at once would need the memory of a long recording several times.
      for (k in own) data[inside, k] <- data[inside, k] - eyes %*% model[[set]][, place[k]]
    }
    data
  }
  recording
}

# The average blink of each channel before and after, from half a second before its peak to half a second after.
compare_blinks <- function(recording, clean, blinks, corrected) {
  if (length(blinks) == 0) return(NULL)
  tv_progress(55, "Conferindo as piscadas")
  average <- function(recording) {
    bad <- recording$events[tv_is_remark(recording$events$label), ]
    recording$events <- rbind(data.frame(onset = (blinks - 1) / recording$rate, duration = 0, label = "piscada"), bad)
    recording$beside <- NULL
    recording$channels <- recording$channels[corrected, ]
    epochs <- tv_epochs(recording, NULL, -0.5, 0.5)
    found <- matrix(tv_average(epochs), length(epochs$time))
    far <- abs(epochs$time) > min(0.4, tv_param("janela_piscada_ms") / 2000)
    list(time = epochs$time, data = found - rep(colMeans(found[far, , drop = FALSE]), each = nrow(found)))
  }
  before <- average(recording)
  after <- average(clean)
  inside <- abs(before$time) <= tv_param("janela_piscada_ms") / 2000
  size <- function(data) sqrt(colMeans(data[inside, , drop = FALSE]^2))
  sizes <- list(before = size(before$data), after = size(after$data))
  reduction <- 100 * (1 - sizes$after / pmax(sizes$before, 1e-300))
  # Where a blink hardly arrives, the average shows the brain's own activity.
  reached <- sizes$before >= 0.2 * max(sizes$before)
  list(
    time = before$time, before = before$data, after = after$data, sizes = sizes, each = reduction, reached = reached,
    reduction = stats::median(reduction[reached])
  )
}

report <- function(recording, eyes, model, check, blinks) {
  c(
    if (length(blinks) && check$reduction < 0) {
      paste0(
        "A correção falhou: depois dela a piscada média fica ", tv_number(-check$reduction), "% maior, e por isso nenhum sinal ",
        "corrigido foi gravado. Filtre antes todos os canais, também os dos olhos, no cartão de higiene, e confira as derivações."
      )
    } else if (length(blinks)) {
      paste0(
        "A correção tirou ", tv_number(check$reduction), "% da piscada média. ",
        if (check$reduction >= 90) {
          "Ela praticamente some dos canais."
        } else if (check$reduction >= 70) {
          "Sobra uma parte: veja no gráfico se ela atrapalha a sua análise."
        } else {
          "Sobra bastante: confira as derivações dos olhos, ou use uma decomposição em componentes independentes."
        }
      )
    },
    paste0("Derivações: ", tv_enumeration(paste0(eyes$direction, " ", eyes$name)), "."),
    if (any(is.na(eyes$second) & !grepl("eog", eyes$name, ignore.case = TRUE))) {
      "Um canal isolado leva mais sinal do cérebro para a regressão do que um par."
    },
    if (nrow(eyes) == 1) "Sem derivação horizontal, os movimentos para os lados não foram corrigidos.",
    if (model$separate) {
      "Há fatores próprios para as piscadas e para o resto do tempo."
    } else {
      "Um só conjunto de fatores vale para piscadas e movimentos."
    },
    if (model$by_epoch) {
      paste0("Os fatores foram medidos nas épocas de ", tv_enumeration(model$conditions), ", sem a resposta evocada de cada condição.")
    } else {
      "Os fatores foram medidos no registro inteiro."
    },
    "Eles valem só para a referência deste registro."
  )
}

table_of <- function(labels, model, eyes, check) {
  table <- data.frame(Canal = labels)
  for (set in if (model$separate) c("blink", "rest") else "rest") {
    when <- if (!model$separate) "" else if (set == "blink") ", na piscada" else ", fora da piscada"
    for (i in seq_len(nrow(eyes))) table[[paste0("Fator ", eyes$direction[i], when)]] <- model[[set]][i, ]
  }
  if (!is.null(check)) {
    table$`Piscada antes` <- check$sizes$before
    table$`Piscada depois` <- check$sizes$after
    table$`Redução (%)` <- ifelse(check$reached, check$each, NA)
  }
  table
}

draw_blinks <- function(check) {
  tv_plot("Piscada média antes e depois", height = 4.5, {
    graphics::par(mfrow = c(1, 2))
    limits <- range(check$before, check$after)
    for (part in list(list("Antes", check$before), list("Depois", check$after))) {
      tv_frame(range(check$time), limits, "Tempo desde o pico (s)", "Média (unidade do canal)")
      graphics::matlines(check$time, part[[2]], lty = 1, col = grDevices::adjustcolor(tv_palette(1), 0.6))
      graphics::mtext(part[[1]], 3, 0.2, cex = 0.9 * graphics::par("cex"))
    }
  }, "Uma linha para cada canal corrigido.")
}

draw_factors <- function(channels, model, eyes) {
  places <- tv_head(channels)$places
  if (sum(!is.na(places[, 1])) < 4) return(invisible())
  sets <- if (model$separate) list(`na piscada` = model$blink, `fora da piscada` = model$rest) else list(model$rest)
  maps <- expand.grid(i = seq_len(nrow(eyes)), set = seq_along(sets))
  # One scale for all, so that weak factors look weak.
  limit <- max(abs(unlist(sets)))
  tv_plot("Fatores no couro cabeludo", height = if (nrow(maps) > 2) 7 else 4.2, {
    graphics::par(mfrow = c(ceiling(nrow(maps) / 2), min(2, nrow(maps))))
    for (k in seq_len(nrow(maps))) {
      values <- sets[[maps$set[k]]][maps$i[k], ]
      title <- paste0(eyes$direction[maps$i[k]], if (model$separate) paste0(", ", names(sets)[maps$set[k]]))
      tv_draw_head(places, values, title, limit)
    }
  }, paste0(
    "Azul: o canal recebe a derivação ocular com o mesmo sinal; laranja, com o sinal trocado. A cor é cheia em ±",
    tv_number(limit, 2), ". Nariz para cima."
  ))
}

tv_run(analysis())
