#' id: eeg-ica-rotulada
#' title: Componentes independentes do EEG, rotulados por regra
#' summary: Separa o EEG em componentes independentes (ICA) e diz quais parecem piscada, coração,
#'   músculo, rede elétrica ou eletrodo ruim. Os escores vêm de uma regra, não são probabilidades aprendidas:
#'   a decisão fica para a sua revisão, em Resultados.
#' description: Use depois da higiene, com o preparo “ICA com rotulagem automática”. Com canais de EOG e de ECG no registro, piscadas e batimentos se reconhecem melhor; sem ECG, o coração não é procurado.
#' Nada sai do sinal na primeira execução. Revise os componentes em Resultados, a começar pelos duvidosos, e peça ali o sinal limpo: a segunda execução usa a mesma decomposição com as suas decisões.
#' Cada classe recebe um escore de medidas declaradas: semelhança com os canais dos olhos e do coração, peso frontal em baixas frequências, pico na rede elétrica, subida para as altas frequências, peso em um só eletrodo e pico alfa sobre um espectro que cai. Os escores de um componente somam 1.
#' category: preparacao
#' inputs: eeg, json, table | 1 | 1 | Registro contínuo de EEG (sinal.json, EDF, BDF, BrainVision
#'   .vhdr ou tabela com um canal por coluna)
#' param: n_componentes | Número de componentes | integer | 0 | min=0, help=0 usa tantos quantos o
#'   sinal permite: o seu posto, que cai com a referência média e com cada canal reposto.
#' param: aplicar_sugestao | Sugestão do que tirar | select | acima_do_limiar |
#'   options=acima_do_limiar:Artefatos com escore acima do limiar, nenhuma:Nenhuma, help=Só
#'   preenche a coluna “decisao” da tabela de componentes, que você revisa. Nenhum sinal muda por
#'   isso.
#' param: limiar_sugestao | Limiar da sugestão | number | 0.7 | min=0, max=1, step=0.05,
#'   help=Escore a partir do qual um componente de artefato é sugerido para sair. É um ponto de
#'   partida, não um valor publicado.
#' param: salvar_sinal_limpo | Gravar o sinal limpo | boolean | false | help=Tira do registro os
#'   componentes decididos como removidos e grava o resultado. Tirar um componente apaga também o
#'   que houver de cérebro nele: revise antes.
#' param: componentes_recusados | Componentes a tirar | string |  | help=Números separados por
#'   vírgula, como “1, 3”. A revisão em Resultados os preenche.
#' param: componentes_mantidos | Componentes a manter | string |  | help=Da mesma forma; ficam,
#'   diga o que disser a sugestão.
#' param: arquivo_ica | Decomposição já calculada | string |  | help=Caminho de um arquivo
#'   “-ica.fif” deste mesmo registro. Nada é decomposto de novo, e os componentes mantêm os seus
#'   números.
#' param: canais_decompostos | Canais a decompor | columns |  | help=Vazio usa os canais de EEG. Em
#'   uma tabela com outros nomes, escolha as colunas.
#' param: passa_alta_hz | Passa-alta para decompor (Hz) | number | 1 | min=0, max=5, step=0.5,
#'   help=Derivas lentas estragam a decomposição. O filtro serve só para achar os componentes; o
#'   sinal limpo não passa por ele. 0 não filtra.
#' param: rede_hz | Rede elétrica | select | 60 | options=60:60 Hz, 50:50 Hz, help=Onde o zumbido
#'   da rede é procurado: 60 Hz no Brasil, 50 Hz na maior parte da Europa.
#' param: semente | Semente | integer | 1 | min=0, max=1000000000, help=Fixa o ponto de partida: os
#'   mesmos dados dão os mesmos componentes em toda execução.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number | 0 | min=0, help=0 usa a do próprio
#'   registro. Necessária para uma tabela sem coluna do tempo.
#' param: coluna_tempo | Coluna do tempo | column |  | help=Só para tabelas, em segundos. Fica fora
#'   da análise e serve para conferir a taxa de amostragem.
#' tags: eeg, sinais, ICA, componentes, artefato, piscada, preparo
#' estimatedTime: de segundos a poucos minutos
#' tempoLimiteMin: 120
#' references: Hyvärinen A. Fast and robust fixed-point algorithms for independent component analysis. IEEE Trans Neural Netw. 1999;10(3):626-634.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  recording <- tv_chosen_signal(used = tv_is_electrode)
  low <- tv_param("passa_alta_hz")
  if (low > 0) tv_check_filter(recording, tv_design_filter(recording$rate, low))
  lists <- list(out = read_list("componentes_recusados"), kept = read_list("componentes_mantidos"))
  both <- intersect(lists$out, lists$kept)
  if (length(both)) tv_fail("Tire de uma das duas listas, a dos que saem ou a dos que ficam: ", tv_enumeration(both), ".")
  path <- tv_param_path("arquivo_ica")
  solution <- if (!is.null(path)) tv_read_components(path)
  channels <- recording$channels
  own <- if (is.null(solution)) channels_to_separate(channels) else channels_of(solution, channels, path)
  # So few samples at least for each pair of components; a third of them tells as much as all.
  step <- min(3, max(1, floor(sum(tv_good_samples(recording)) / (8 * length(own)^2))))
  step <- max(step, ceiling(recording$samples * length(own) / 3e7))
  signals <- read_signals(recording, own, step, c(2, 15))

  if (is.null(solution)) {
    alive <- with_signal(signals$data, channels$label[own])
    own <- own[alive]
    signals <- list(data = signals$data[, alive, drop = FALSE], means = signals$means[alive])
  }
  # A table may tell no unit, and only other programs need to know it.
  unit <- tv_voltage_unit(channels$unit[own], apply(signals$data, 2, stats::sd), "auto")$factors
  volts <- ifelse(is.na(unit), 1, unit) * 1e-6
  rank <- rank_of(signals$data, recording$preprocessamento$postoNumericoDepois)
  if (is.null(solution)) solution <- separate(signals, volts, rank, recording)
  weights <- tv_component_weights(solution, volts)
  count <- nrow(weights$maps)
  beyond <- setdiff(unlist(lists), seq_len(count))
  if (length(beyond)) {
    tv_fail("Não há componente ", tv_enumeration(beyond), ": a decomposição tem ", count, ". Corrija a lista e execute de novo.")
  }

  sources <- (signals$data - rep(colMeans(signals$data), each = nrow(signals$data))) %*% weights$unmixing
  spectrum <- spectrum_of(recording, own, weights)
  head <- tv_head(channels[own, ])
  unsought <- unsought_artefacts(recording, own, weights, head$places[, 2] / head$radius)
  scores <- score(list(
    spectrum = spectrum, maps = weights$maps, places = head$places / head$radius, reach = highest(recording),
    eyes = likeness(recording, "EOG", sources, step), heart = likeness(recording, "ECG", sources, step),
    unnamed = seq_len(count) %in% unlist(lapply(unsought, `[[`, "components"))
  ), recording)
  variance <- apply(sources, 2, stats::var) * rowSums(weights$maps^2)
  total <- sum(apply(signals$data, 2, stats::var))
  table <- decide(scores, 100 * variance / total, lists)
  removed <- which(table$decisao == "removido")
  # MNE takes out what the file lists: a suggestion alone is nothing taken out.
  solution$removed <- if (tv_param("salvar_sinal_limpo")) removed else lists$out

  tell(table, rank, length(own), solution, path, unsought)
  draw_components(weights$maps, spectrum, head$places, highest(recording), channels$label[own])
  name <- tools::file_path_sans_ext(c(tv_recording_name(recording), basename(tv_file()))[1])
  tv_save_tsv("Componentes para revisar", table, paste0(name, "-componentes.tsv"), paste(
    "Um por linha, com o escore de cada classe. São escores de uma regra, não probabilidades aprendidas."
  ), over = NA)
  tv_write_components(solution, file.path(tv_out_dir(), paste0(name, "-ica.fif")))
  tv_save_file("Decomposição", paste0(name, "-ica.fif"), "Para usar de novo neste cartão ou no MNE-Python.", over = NA)
  if (tv_param("salvar_sinal_limpo")) {
    if (length(removed) == 0) tv_warn("Nenhum componente foi decidido como removido: o sinal gravado é igual ao de entrada.")
    clean <- without(recording, own, weights, removed)
    # What other programs count on: how many components a further decomposition could find.
    clean$preprocessamento$postoNumericoDepois <- rank - length(removed)
    tv_save_signal("Sinal limpo", clean)
  }
}

CLASSES <- c(
  cerebro = "cérebro", musculo = "músculo", olho = "olho", coracao = "coração", linha = "rede elétrica",
  canal = "canal ruim", outro = "outro"
)

read_list <- function(name) {
  text <- tv_param(name)
  if (is.null(text)) return(integer(0))
  numbers <- tv_listed_numbers(gsub("[,;]+", " ", text))
  if (anyNA(numbers) || any(numbers %% 1 != 0)) {
    tv_fail("Escreva os componentes como números separados por vírgula, por exemplo “1, 3”, e não “", text, "”.")
  }
  sort(unique(numbers))
}

channels_to_separate <- function(channels) {
  named <- tv_param("canais_decompostos")
  own <- if (!is.null(named)) tv_find_channels(named, channels$label) else which(tv_types_of(channels) == "EEG")
  if (anyNA(own)) {
    tv_fail("O registro não tem o canal “", named[is.na(own)][1], "”. Os canais são: ", tv_listed(channels$label), ".")
  }
  if (length(own) < 2) {
    tv_fail(
      "São precisos pelo menos dois canais de EEG para separar componentes. Escolha os canais a decompor; o registro tem: ",
      tv_listed(channels$label), "."
    )
  }
  own
}

channels_of <- function(solution, channels, path) {
  own <- match(solution$labels, channels$label)
  if (anyNA(own)) {
    tv_fail(
      "A decomposição “", basename(path), "” é de outro registro: este não tem ", tv_listed(solution$labels[is.na(own)]),
      ". Escolha o registro de que ela veio, ou deixe o campo vazio para decompor este."
    )
  }
  own
}

# Every step-th sample of some channels without drifts, and the means that they had. Pauses are left out.
read_signals <- function(recording, which, step, progress) {
  rows <- seq(1, recording$samples, by = step)
  good <- tv_good_samples(recording)
  rows <- rows[good[rows]]
  data <- matrix(0, length(rows), length(which), dimnames = list(NULL, recording$channels$label[which]))
  means <- numeric(length(which))
  low <- tv_param("passa_alta_hz")
  for (some in tv_channel_groups(length(which), recording$samples)) {
    tv_progress(progress[1] + diff(progress) * some[1] / length(which), "Lendo o registro")
    read <- recording$read(recording$channels$column[which[some]], 0, recording$samples)
    if (!all(is.finite(read))) {
      tv_fail("Faltam valores no registro. Passe-o antes pelo cartão de higiene, que liga as falhas.")
    }
    means[some] <- colMeans(read[good, , drop = FALSE])
    data[, some] <- tv_filter(read, recording$rate, low = if (low > 0) low, edges = tv_pause_edges(recording))[rows, ]
  }
  list(data = data, means = means)
}

with_signal <- function(data, labels) {
  spread <- apply(data, 2, stats::sd)
  alive <- spread > 1e-3 * stats::median(spread[spread > 0])
  if (sum(alive %in% TRUE) < 2) tv_fail("Menos de dois canais têm sinal. Confira o registro no visualizador.")
  if (!all(alive)) tv_warn("Sem sinal, e por isso fora da decomposição: ", tv_enumeration(labels[!alive]), ".")
  alive
}

# How many independent signals there are, as measured here and as the card that prepared the recording tells.
rank_of <- function(data, told) {
  min(tv_independent_signals(crossprod(data)), suppressWarnings(as.numeric(told)), na.rm = TRUE)
}

separate <- function(signals, volts, rank, recording) {
  asked <- tv_param("n_componentes")
  if (asked > rank) {
    tv_warn("O sinal só permite ", rank, " componentes, e não ", asked, ": os outros canais são somas destes.")
  }
  count <- if (asked > 0) min(asked, rank) else rank
  # Published advice is 20 samples or more for each pair of channels.
  enough <- 20 * count^2 / recording$rate
  samples <- sum(tv_good_samples(recording))
  if (samples / recording$rate < enough) {
    tv_warn(
      "O registro é curto para ", count, " componentes, e parte deles pode ser acaso. Use pelo menos ",
      tv_number(ceiling(enough)), " s, ou peça no máximo ", max(2, floor(sqrt(samples / 20))), " componentes."
    )
  }
  tv_progress(15, "Separando os componentes")
  solution <- tv_find_components(
    signals$data * rep(volts, each = nrow(signals$data)), count, tv_param("semente"), signals$means * volts,
    function(share) tv_progress(15 + 45 * share, "Separando os componentes")
  )
  if (!solution$settled) {
    tv_warn("A separação não se estabilizou. Peça menos componentes, use um trecho mais longo ou confira outra semente.")
  }
  solution
}

# The spectra of the components, over up to five minutes.
spectrum_of <- function(recording, own, weights) {
  columns <- recording$channels$column[own]
  raw <- recording$read
  names <- paste0("C", seq_len(ncol(weights$unmixing)))
  recording$read <- function(which, from, count) raw(columns, from, count) %*% weights$unmixing[, which, drop = FALSE]
  recording$channels <- data.frame(label = names, column = seq_along(names))
  stretches <- tv_middle_stretches(recording)
  tv_recording_spectrum(recording, stretches, min(4, max(stretches$to - stretches$from)), progress = c(60, 70))
}

# How far up (Hz) the recording tells anything.
highest <- function(recording) {
  cut <- recording$preprocessamento$filtro$passaBaixaHz
  min(0.8 * recording$rate / 2, 90, if (!is.null(cut)) 0.9 * as.numeric(cut))
}

# How much each component is like a channel of some type, from 0 to 1; 0 without such channels.
likeness <- function(recording, type, sources, step) {
  which <- which(tv_types_of(recording$channels) == type)
  if (length(which) == 0) return(0)
  data <- read_signals(recording, which, step, c(70, 75))$data
  data <- data[, apply(data, 2, stats::sd) > 0, drop = FALSE]
  if (ncol(data)) apply(abs(stats::cor(sources, data)), 1, max) else 0
}

# What can't be told from the brain here, for want of a channel or of places: why, and the "components" that have its course.
unsought_artefacts <- function(recording, own, weights, forward) {
  types <- tv_types_of(recording$channels)
  lacks <- function(type, name) {
    if (type %in% tv_types_of(recording$all)) paste("o canal", name, "tem outra taxa de amostragem") else paste("o registro não tem um canal", name)
  }
  reasons <- list(
    piscadas = if (!"EOG" %in% types && !any(is_frontal(forward))) {
      paste0(lacks("EOG", "dos olhos (EOG)"), ", nem se sabe que eletrodos ficam na testa")
    },
    batimentos = if (!"ECG" %in% types) lacks("ECG", "de ECG")
  )
  reasons <- Filter(Negate(is.null), reasons)
  if (length(reasons) == 0) return(list())
  # Up to five minutes from the middle tell the course.
  rate <- recording$rate
  stretches <- tv_stretches(recording)
  longest <- stretches[which.max(stretches$to - stretches$from), ]
  # An epoch is too short for a course.
  if (length(recording$breaks) && longest$to - longest$from < 30) {
    return(lapply(reasons, function(why) list(why = why, components = integer(0))))
  }
  from <- max(longest$from, (longest$from + longest$to) / 2 - 150)
  first <- round(from * rate)
  data <- recording$read(recording$channels$column[own], first, round(min(longest$to, from + 300) * rate) - first)
  courses <- tv_apply_filter(tv_design_filter(rate, 1), data %*% weights$unmixing)
  shows <- list(piscadas = has_blinks, batimentos = has_beats)
  sapply(names(reasons), function(name) {
    list(why = reasons[[name]], components = which(apply(courses, 2, shows[[name]], rate)))
  }, simplify = FALSE)
}

is_frontal <- function(forward) forward > 0.55 & !is.na(forward)

# Blinks are rare, last some tenths of a second and all point the same way.
has_blinks <- function(signal, rate) {
  signal <- tv_moving_mean(signal, 0.04 * rate)
  away <- (signal - stats::median(signal)) / stats::mad(signal)
  # The filter lets each of them swing back a little.
  runs <- tv_true_runs(abs(away) > max(5, 0.4 * stats::quantile(abs(away), 0.995)))
  up <- away[runs$first] > 0
  seconds <- (runs$last - runs$first + 1) / rate
  alike <- seconds > 0.06 & seconds < 0.6 & up == (mean(up) > 0.5)
  a_minute <- sum(alike) / length(signal) * rate * 60
  a_minute >= 2 && a_minute <= 60 && mean(alike) >= 0.8
}

has_beats <- function(signal, rate) {
  # The middle two minutes hold a hundred of them, which tell as much as more do.
  spare <- max(0, (length(signal) - 120 * rate) %/% 2)
  signal <- signal[(spare + 1):(length(signal) - spare)]
  beats <- tv_find_beats(list(
    rate = rate, samples = length(signal), channels = data.frame(label = "", column = 1),
    read = function(column, from, count) matrix(signal[from + seq_len(count)])
  ))
  !is.na(tv_heart_pace(beats$time))
}

# A row for each component and a column for each class; a row sums to 1.
score <- function(seen, recording) {
  frequency <- seen$spectrum$frequency
  power <- pmax(seen$spectrum$power, 1e-300)
  hum <- as.numeric(tv_param("rede_hz"))
  if (hum + 2 > recording$rate / 2) {
    tv_warn(
      "Com ", tv_number(recording$rate, 5), " amostras por segundo, o registro não alcança a rede elétrica, de ", hum,
      " Hz: ela não foi procurada."
    )
  }
  near_hum <- abs(frequency - hum) < 3
  plain <- frequency >= 2 & frequency <= seen$reach & !near_hum
  alpha <- frequency >= 7 & frequency <= 13.5
  decibels <- 10 * log10(power)
  line <- stats::lm.fit(cbind(1, log10(frequency[plain & !alpha])), decibels[plain & !alpha, , drop = FALSE])
  slope <- matrix(line$coefficients, 2)
  expected <- cbind(1, log10(frequency[alpha])) %*% slope
  level <- function(rows) if (any(rows)) apply(decibels[rows, , drop = FALSE], 2, stats::median) else NA
  share <- function(rows, of) colSums(power[rows, , drop = FALSE]) / colSums(power[of, , drop = FALSE])
  # From 0, where a measure says nothing, to 1, where it is plain.
  between <- function(value, none, all) {
    value <- pmin(1, pmax(0, (value - none) / (all - none)))
    ifelse(is.na(value), 0, value)
  }

  weight <- seen$maps^2 / rowSums(seen$maps^2)
  frontal <- between(rowSums(weight[, is_frontal(seen$places[, 2]), drop = FALSE]), 0.6, 0.9)
  slow <- between(share(tv_in_band(frequency, 1, 4), tv_in_band(frequency, 1, 30)), 0.5, 0.8)
  peak <- level(abs(frequency - hum) <= 0.5) - level(abs(frequency - hum) > 3 & abs(frequency - hum) < 8)
  humming <- share(near_hum, tv_in_band(frequency, 1, Inf))
  rise <- level(plain & frequency > 25) - level(plain & frequency < 18 & !alpha)
  artefact <- cbind(
    musculo = between(rise, 0, 6), olho = pmax(frontal * slow, between(seen$eyes, 0.3, 0.7)),
    coracao = between(seen$heart, 0.3, 0.7),
    linha = between(peak, 10, 20) * between(humming, 0.1, 0.5), canal = between(apply(weight, 1, max), 0.6, 0.9)
  )
  most <- apply(artefact, 1, max)
  rhythm <- between(apply(decibels[alpha, , drop = FALSE] - expected, 2, max), 3, 10)
  # The root keeps apart what falls much and what falls more.
  brain <- sqrt(between(-slope[2, ], 0, 30)) * (0.75 + 0.25 * rhythm) * (1 - most) * ifelse(seen$unnamed, 0.35, 1)
  scores <- cbind(cerebro = brain, artefact, outro = pmax(0.05, 0.8 - pmax(brain, most)))
  round(scores / rowSums(scores), 8)
}

# The table that is reviewed.
decide <- function(scores, variance, lists) {
  best <- max.col(scores, "first")
  label <- colnames(scores)[best]
  certain <- scores[cbind(seq_along(best), best)]
  limit <- tv_param("limiar_sugestao")
  suggests <- tv_param("aplicar_sugestao") == "acima_do_limiar"
  artefact <- !label %in% c("cerebro", "outro")
  out <- suggests & artefact & certain >= limit
  reason <- if (!suggests) {
    rep("sem sugestão", length(best))
  } else {
    ifelse(!artefact, "regra: não parece artefato", paste0(
      "regra: escore ", ifelse(out, "a partir do", "abaixo do"), " limiar de ", tv_number(limit)
    ))
  }
  number <- seq_along(best)
  reviewed <- number %in% unlist(lists)
  out[reviewed] <- number[reviewed] %in% lists$out
  reason[reviewed] <- "lista revisada"
  colnames(scores) <- paste0("escore_", colnames(scores))
  data.frame(
    componente = number, rotulo_sugerido = label, escore_do_rotulo = certain, scores,
    decisao = ifelse(out, "removido", "mantido"), origem_da_decisao = reason, variancia_pct = round(variance, 4),
    stringsAsFactors = FALSE
  )
}

tell <- function(table, rank, channels, solution, path, unsought) {
  artefact <- !table$rotulo_sugerido %in% c("cerebro", "outro")
  out <- table$decisao == "removido"
  found <- vapply(setdiff(names(CLASSES), c("cerebro", "outro")), function(class) {
    own <- table$componente[table$rotulo_sugerido == class]
    if (length(own)) paste0(CLASSES[[class]], " (", tv_listed(paste0("C", own)), ")") else ""
  }, "")
  found <- found[nzchar(found)]
  tv_metric("Componentes que parecem artefato", sum(artefact), description = paste("de", nrow(table), "componentes"))
  tv_metric("Variância dos marcados para sair", sum(table$variancia_pct[out]), "%", tv_counted(sum(out), "componente", "componentes"))
  tv_metric("Posto do sinal", rank, description = paste("de", channels, "canais decompostos"))
  tv_text("Resultado", c(
    if (length(found)) {
      paste0("Parecem artefato: ", tv_enumeration(found), ".")
    } else {
      "Nenhum componente parece artefato."
    },
    vapply(names(unsought), function(name) {
      own <- unsought[[name]]$components
      own <- own[table$rotulo_sugerido[own] == "outro"]
      paste0(
        "Não foram procurados os componentes de ", name, ", porque ", unsought[[name]]$why, ".", if (length(own)) {
          one <- length(own) == 1
          paste0(
            if (one) " Tem" else " Têm", " esse andamento no tempo, e por isso ", if (one) "conta" else "contam", " como “outro”: ",
            tv_listed(paste0("C", own)), "."
          )
        }
      )
    }, "", USE.NAMES = FALSE),
    "Os escores vêm de uma regra com medidas declaradas, não de uma rede treinada. Eles ordenam a revisão e não a substituem.",
    if (!is.null(path)) {
      paste0("Nada foi decomposto de novo: os componentes são os de “", basename(path), "”.")
    } else {
      paste0("Separados por FastICA em ", tv_counted(solution$rounds, "volta", "voltas"), ".")
    },
    if (tv_param("salvar_sinal_limpo")) {
      paste0("O sinal limpo ficou sem ", if (any(out)) tv_listed(paste0("C", which(out)), 100) else "nenhum componente a menos", ".")
    } else {
      "Nada foi tirado do sinal. Revise os componentes em Resultados e peça ali o sinal limpo."
    }
  ))
  tv_table("Rótulos", data.frame(
    Componente = table$componente, `Rótulo` = CLASSES[table$rotulo_sugerido], Escore = table$escore_do_rotulo,
    `Variância (%)` = table$variancia_pct, `Decisão` = table$decisao, Origem = table$origem_da_decisao, check.names = FALSE
  ), "O escore vem de uma regra e vai de 0 a 1.")
}

# Twenty components a figure: the map of each, and its spectrum below.
draw_components <- function(maps, spectrum, places, reach, labels) {
  across <- 5
  count <- nrow(maps)
  shown <- spectrum$frequency >= 1 & spectrum$frequency <= max(reach, 65)
  frequency <- spectrum$frequency[shown]
  marks <- c(10, 30, 60)
  marks <- marks[marks < max(frequency)]
  mapped <- sum(!is.na(places[, 1])) >= 4
  for (first in seq(1, count, by = 20)) {
    last <- min(count, first + 19)
    tv_progress(75 + 15 * first / count, "Desenhando")
    rows <- ceiling((last - first + 1) / across)
    places_of <- matrix(seq_len(rows * across), rows, byrow = TRUE)
    panels <- matrix(0, 2 * rows, across)
    panels[2 * seq_len(rows) - 1, ] <- 2 * places_of - 1
    panels[2 * seq_len(rows), ] <- 2 * places_of
    tv_plot(paste0("Componentes ", first, "–", last), height = 2.05 * rows, {
      graphics::layout(panels, heights = rep(c(1.35, 0.7), rows))
      graphics::par(cex = 0.85)
      for (i in first:last) {
        if (mapped) {
          tv_draw_head(places, maps[i, ], paste0("C", i))
        } else {
          graphics::par(mar = c(0.6, 0.6, 1.6, 0.6))
          graphics::plot(maps[i, ], type = "h", axes = FALSE, ann = FALSE, lwd = 3, lend = 1, col = tv_palette(1))
          graphics::abline(h = 0)
          tv_name_part(paste0("C", i))
        }
        graphics::par(mar = c(1.5, 0.6, 0.1, 0.6), mgp = c(1, 0.2, 0))
        decibels <- 10 * log10(pmax(spectrum$power[shown, i], 1e-300))
        graphics::plot(frequency, decibels, type = "l", axes = FALSE, ann = FALSE, col = tv_palette(1))
        graphics::axis(1, marks, marks, lwd = 0, lwd.ticks = 1, cex.axis = 0.8)
      }
    }, paste0(
      if (mapped) "Mapa na cabeça, nariz para cima" else paste0("Peso em cada canal (", tv_listed(labels), "), sem posições conhecidas"),
      ", e espectro abaixo (Hz, em decibéis). O sinal do mapa é arbitrário."
    ))
  }
}

# The recording with some components taken from the channels as they are read.
without <- function(recording, own, weights, removed) {
  columns_of <- recording$channels$column
  recording$channels$type <- tv_types_of(recording$channels)
  raw <- recording$read
  change <- weights$unmixing[, removed, drop = FALSE] %*% weights$maps[removed, , drop = FALSE]
  recording$read <- function(columns, from, count) {
    data <- raw(columns, from, count)
    place <- match(match(columns, columns_of), own)
    touched <- which(!is.na(place))
    if (length(touched) == 0 || length(removed) == 0) return(data)
    for (start in seq(0, max(0, count - 1), by = 5e4)) {
      rows <- min(5e4, count - start)
      all <- raw(columns_of[own], from + start, rows)
      taken <- (all - rep(weights$centre, each = rows)) %*% change[, place[touched], drop = FALSE]
      data[start + seq_len(rows), touched] <- data[start + seq_len(rows), touched] - taken
    }
    data
  }
  recording
}

tv_run(analysis())
