#' id: fnirs-hemodinamica
#' title: fNIRS: densidade óptica para HbO e HbR
#' summary: Transforma a luz da espectroscopia no infravermelho próximo em densidade óptica e
#'   depois em hemoglobina com e sem oxigênio, pela lei de Beer-Lambert modificada, com correção de
#'   movimento, filtro e a resposta média a cada evento.
#' description: Cada par de fonte e detector precisa de dois comprimentos de onda, que estão nos nomes dos canais, como “S1_D2 760nm” e “S1_D2 850nm”. As concentrações são mudanças em relação à média do registro, e não valores absolutos.
#' Uma ativação típica aumenta HbO e diminui HbR. Quando os dois sobem ou descem juntos, a causa costuma ser a pele, a pressão ou um movimento.
#' category: sinais
#' inputs: fnirs, json, table | 1 | 1 | Registro de fNIRS (SNIRF ou sinal.json convertido) ou
#'   tabela CSV ou TSV com um canal por coluna
#' param: tipo_dado | O que o registro contém | select | auto | options=auto:Reconhecer pelo
#'   arquivo, intensidade:Intensidade da luz, densidade_optica:Densidade óptica, hemoglobina:HbO e
#'   HbR já calculadas, help=No automático vale o que o arquivo declara de cada canal. Se ele não
#'   diz, decide o sinal dos valores: a intensidade é sempre positiva, a densidade óptica oscila em
#'   torno de zero.
#' param: distancia_cm | Distância entre fonte e detector (cm) | number | 3 | min=0.5, max=10,
#'   step=0.1, help=É o que mais pesa na escala: com o dobro da distância, a mesma luz dá metade da
#'   concentração. Vale para todos os pares.
#' param: idade_anos | Idade do participante (anos) | number | 30 | min=0, max=120, step=1,
#'   help=Com a idade e o comprimento de onda se calcula quanto o caminho da luz é mais longo que a
#'   distância. Uma idade errada muda a escala das curvas, não a forma. Fonte: Scholkmann & Wolf
#'   (2013).
#' param: correcao | Correção de movimento | select | spline | options=spline:Subtrair a forma do
#'   artefato (spline), interpolacao:Substituir o trecho por uma linha reta, nenhuma:Só marcar, sem
#'   corrigir, help=A spline tira a forma do artefato e desfaz mudanças de nível. A linha reta
#'   apaga o trecho, mas deixa a mudança de nível. Sem correção, as épocas com artefato ficam fora
#'   da média.
#' param: limiar_artefato | Limite do movimento (desvios) | number | 6 | min=0, max=100, step=0.5,
#'   help=Uma mudança brusca conta como movimento quando passa destes desvios robustos das mudanças
#'   usuais do canal. 0 desliga a detecção.
#' param: banda_min | Frequência mínima (Hz) | number | 0.01 | min=0, max=5, step=0.005, help=Tira
#'   a deriva e as ondas muito lentas dos vasos. 0 não tira nada. Deve ficar abaixo do ritmo com
#'   que a tarefa se repete.
#' param: banda_max | Frequência máxima (Hz) | number | 0.2 | min=0, max=20, step=0.05, help=Tira o
#'   pulso do coração (perto de 1 Hz) e a respiração (perto de 0,3 Hz). 0 não tira nada.
#' param: arquivo_eventos | Arquivo de eventos | string |  | help=Caminho de uma tabela CSV ou TSV
#'   com onset (s), duration e trial_type, como no BIDS. Vazio usa os eventos do registro.
#' param: janela_pre | Antes do evento (s) | number | 5 | min=1, max=60, step=1, help=A média deste
#'   trecho é o zero de cada época.
#' param: janela_pos | Depois do evento (s) | number | 20 | min=8, max=300, step=1, help=A resposta
#'   a um estímulo breve chega ao máximo entre 4 e 8 s e volta à linha de base entre 15 e 20 s.
#'   Para blocos, some a duração do bloco.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number | 0 | min=0, help=0 usa a do próprio
#'   registro. Necessária para uma tabela sem coluna do tempo.
#' tags: nirs, fnirs, hemoglobina, HbO, HbR, sinais
#' estimatedTime: poucos segundos
#' references: Delpy DT, Cope M, van der Zee P, Arridge S, Wray S, Wyatt J. Estimation of optical pathlength through tissue from direct time of flight measurement. Phys Med Biol. 1988;33(12):1433-1442.
#' references: Scholkmann F, Wolf M. General equation for the differential pathlength factor of the frontal human head depending on wavelength and age. J Biomed Opt. 2013;18(10):105004.
#' references: Scholkmann F, Spichtig S, Muehlemann T, Wolf M. How to detect and reduce movement artifacts in near-infrared imaging using moving standard deviation and spline interpolation. Physiol Meas. 2010;31(5):649-662.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  recording <- tv_chosen_signal(pauses = FALSE)
  # Whatever else was recorded may go on.
  light <- parse_labels(recording$all)
  recording$all <- recording$all[!is.na(light$colour) | !is.na(light$blood), ]
  # In a table S1 looks like an electrode, and a dark second, which is mended, would be a pause.
  recording$all$type <- rep("NIRS", nrow(recording$all))
  recording <- tv_mark_pauses(recording)
  tv_warn_of_pauses(recording)
  channels <- parse_labels(recording$channels)
  kind <- kind_of(recording, channels)
  pairs <- find_pairs(channels, kind$is)
  if (kind$is != "hemoglobina") check_distances(recording$channels, pairs)

  blood <- convert(recording, pairs, kind$is)
  responses <- measure_responses(blood)

  for (response in responses) {
    highest <- which.max(response$HbO$mean)
    tv_metric(paste0("HbO, ", response$condition), mean(response$HbO$mean, na.rm = TRUE), "µM", paste0(
      "Média dos pares; a maior é de ", blood$names[highest], ", com ", tv_number(response$HbO$mean[highest]), " µM"
    ))
  }
  tv_metric("Pares convertidos", length(blood$names))
  tv_metric("Tempo com movimento", 100 * mean((rowSums(blood$moved) > 0)[!blood$still]), "%", "Em pelo menos um par")
  tv_text("Resultado", c(explain_conversion(blood, kind), explain_motion(blood), explain_responses(responses, blood$names)))

  tv_progress(85, "Desenhando")
  if (length(responses)) draw_courses(responses)
  for (response in responses) draw_pairs(response, blood$names)
  tv_plot("Hemoglobina ao longo do registro", draw_recording(blood), paste(
    "Média dos pares, depois da correção e do filtro. Os traços embaixo marcam os eventos; as faixas cinza, o movimento."
  ))
  if (length(responses)) {
    tv_table("Resposta por par", do.call(rbind, lapply(responses, table_of, blood$names)), paste(
      "Médias de 4 s depois do começo do evento até 4 s depois do fim, pelo menos até 8 s, com intervalo de confiança de 95%",
      "entre as épocas. O pico é o da curva média."
    ))
    tv_table("Curvas médias", do.call(rbind, lapply(responses, curves_of, blood$names)))
  }
  tv_table("Pares", blood$table)
  if (any(blood$moved)) {
    tv_save_events(
      "Trechos com movimento", motion_marks(blood), tv_file(), "Abre sobre o registro. A coluna “pares” diz onde houve movimento."
    )
  }
  tv_save_signal("Hemoglobina", blood)
}

HAEMOGLOBIN <- c("HbO", "HbR")

# What the channels' names tell: the pair of source and detector, and the wavelength in nm ("colour") or the kind of
# haemoglobin ("blood").
parse_labels <- function(channels) {
  label <- sub("\\s*\\[[^]]*\\]$", "", channels$label)
  light <- "^(.*?)[ _-]*([6-9][0-9]{2}([.][0-9]+)?) ?(nm)?$"
  # Total haemoglobin ("tHb") is neither.
  blood <- "^(.*?)[ _-]*(o2hb|hbo2?|hbr|hhb|(de)?oxy[ _-]?hb|(?<![a-z])hb)$"
  is_light <- grepl(light, label, ignore.case = TRUE, perl = TRUE)
  is_blood <- grepl(blood, label, ignore.case = TRUE, perl = TRUE)
  part <- function(pattern, number, which) {
    ifelse(which, sub(pattern, paste0("\\", number), label, ignore.case = TRUE, perl = TRUE), NA)
  }
  name <- ifelse(is_light, part(light, 1, is_light), part(blood, 1, is_blood))
  oxygen <- grepl("^(o2|hbo|oxy)", part(blood, 2, is_blood), ignore.case = TRUE)
  data.frame(
    label = channels$label, column = channels$column, unit = channels$unit, name = ifelse(name %in% "", "par", name),
    colour = as.numeric(part(light, 2, is_light)), blood = ifelse(oxygen, "HbO", ifelse(is_blood, "HbR", NA))
  )
}

# What the channels hold, and how that is known.
kind_of <- function(recording, channels) {
  asked <- tv_param("tipo_dado")
  if (asked != "auto") return(list(is = asked, because = "como você escolheu"))
  light <- channels[!is.na(channels$colour), ]
  if (nrow(light) == 0) {
    if (any(!is.na(channels$blood))) return(list(is = "hemoglobina", because = "pelos nomes dos canais"))
    tv_fail(
      "Os nomes dos canais não dizem o comprimento de onda. Renomeie-os como “S1_D2 760nm” e “S1_D2 850nm”, ou como “S1_D2 HbO” ",
      "e “S1_D2 HbR”. Os canais são: ", tv_listed(channels$label), "."
    )
  }
  if (all(tolower(light$unit) %in% c("do", "od"))) return(list(is = "densidade_optica", because = "pela unidade do arquivo"))
  # Half of such values are below zero. The median, since a few channels in the dark also swing around it.
  values <- recording$read(utils::head(light$column, 50), 0, min(recording$samples, 20000))
  if (stats::median(colMeans(values <= 0, na.rm = TRUE)) > 0.2) {
    return(list(is = "densidade_optica", because = "porque os valores oscilam em torno de zero"))
  }
  list(is = "intensidade", because = "porque os valores são positivos")
}

# The channels of each pair: a list of data frames, by the pairs' names.
find_pairs <- function(channels, kind) {
  blood <- kind == "hemoglobina"
  own <- channels[!is.na(if (blood) channels$blood else channels$colour), ]
  pairs <- split(own, factor(own$name, unique(own$name)))
  whole <- vapply(pairs, function(pair) if (blood) setequal(pair$blood, HAEMOGLOBIN) else length(unique(pair$colour)) > 1, NA)
  needs <- if (blood) "precisa de HbO e HbR" else "precisa de dois comprimentos de onda"
  if (!any(whole)) {
    tv_fail(
      "Cada par de fonte e detector ", needs, ", em canais como ",
      if (blood) "“S1_D2 HbO” e “S1_D2 HbR”" else "“S1_D2 760nm” e “S1_D2 850nm”", ". Os canais são: ",
      tv_listed(channels$label), "."
    )
  }
  unknown <- if (blood) own$unit[is.na(micromolar(own$unit))]
  if (length(unknown)) {
    tv_warn(
      if (nzchar(unknown[1])) paste0("A unidade “", unknown[1], "” não é de concentração") else "O arquivo não diz a unidade de HbO e HbR",
      ". Os valores foram tomados como µM."
    )
  }
  if (!all(whole)) tv_warn("Ficaram de fora, porque cada par ", needs, ": ", tv_enumeration(names(pairs)[!whole]), ".")
  pairs[whole]
}

# A SNIRF file knows where sources and detectors are.
check_distances <- function(channels, pairs) {
  if (is.null(channels$distance)) return(invisible())
  declared <- tv_param("distancia_cm")
  first <- vapply(pairs, function(pair) match(pair$label[1], channels$label), 0L)
  known <- channels$distance[first]
  other <- which(abs(known / declared - 1) > 0.1)
  if (length(other) == 0) return(invisible())
  shown <- utils::head(other, 8)
  tv_warn(
    "Pelas posições no arquivo, a distância não é de ", tv_number(declared), " cm em ", length(other), " de ", length(pairs),
    " pares: ", tv_enumeration(paste0(names(pairs)[shown], " (", tv_number(known[shown], 2), " cm)")),
    if (length(other) > 8) " e outros", ". As concentrações deles estão na escala errada. Corrija a distância ou ignore esses pares."
  )
}

# The recording as haemoglobin in µM: columns HbO and HbR for each pair, 0 in pauses; "moved" tells for each sample and pair
# whether the head moved, "still" for each sample whether it lies in a pause.
convert <- function(recording, pairs, kind) {
  rate <- recording$rate
  low <- tv_param("banda_min")
  high <- tv_param("banda_max")
  filter <- if (low > 0 || high > 0) {
    tv_design_filter(rate, if (low > 0) low, if (high > 0) high, type = "butterworth", order = 3)
  }
  if (low > 0 && recording$samples / rate < 1 / low) {
    tv_warn(
      "O registro dura só ", tv_number(recording$samples / rate), " s, e um filtro a partir de ", tv_number(low), " Hz pede pelo menos ",
      tv_number(1 / low), " s: o começo e o fim pesam no resultado. Aumente a frequência mínima."
    )
  }
  # What lies before and after a pause doesn't belong together.
  edges <- unique(c(1, tv_pause_edges(recording), recording$samples + 1))
  still <- tv_in_pause(recording, (seq_len(recording$samples) - 1) / rate)
  stretches <- Filter(function(rows) !still[rows[1]], Map(seq, edges[-length(edges)], edges[-1] - 1))
  found <- lapply(seq_along(pairs), function(i) {
    tv_progress(5 + 75 * i / length(pairs), "Convertendo")
    pair <- pairs[[i]]
    data <- recording$read(pair$column, 0, recording$samples)
    data[still, ] <- NA
    if (kind == "intensidade") data <- without_darkness(data)
    missing <- rowSums(!is.finite(data)) > 0 & !still
    problem <- problem_of(data[!still, , drop = FALSE], missing[!still], kind)
    if (!is.null(problem)) return(problem)
    convert_pair(apply(data, 2, tv_fill_gaps), missing, pair, kind, rate, stretches, filter)
  })
  sound <- vapply(found, is.list, NA)
  problems <- stats::setNames(as.character(unlist(found[!sound])), names(pairs)[!sound])
  if (!any(sound)) tv_fail("Nenhum par tem um sinal que se possa converter: ", problems[1], ". Confira o registro e o que ele contém.")
  for (problem in unique(problems)) {
    tv_warn("Ficaram de fora pares em que ", problem, ": ", tv_enumeration(names(problems)[problems == problem]), ".")
  }

  found <- found[sound]
  names <- names(pairs)[sound]
  gaps <- vapply(found, `[[`, 0, "missing")
  if (any(gaps > 0)) {
    tv_warn(
      "Faltam valores em ", tv_enumeration(paste0(names, " (", tv_number(gaps / rate, 2), " s)")[gaps > 0]), ". Esses trechos contam ",
      "como movimento."
    )
  }
  data <- do.call(cbind, lapply(found, `[[`, "blood"))
  data[still, ] <- 0
  colnames(data) <- paste(rep(names, each = 2), HAEMOGLOBIN)
  moved <- vapply(found, `[[`, logical(recording$samples), "moved")
  channels <- data.frame(
    label = colnames(data), unit = "µM", type = c("NIRS_HBO", "NIRS_HBR"), x = NA_real_, y = NA_real_, z = NA_real_,
    rate = rate, samples = recording$samples, column = seq_len(ncol(data))
  )
  table <- data.frame(Par = names, check.names = FALSE)
  if (kind != "hemoglobina") {
    own <- pairs[sound]
    table$`Comprimentos de onda (nm)` <- vapply(own, function(pair) paste(pair$colour, collapse = " e "), "")
    table$`Fator do caminho (DPF)` <- vapply(own, function(pair) paste(tv_number(path_of(pair$colour)), collapse = " e "), "")
  }
  table$`Trechos com movimento` <- apply(moved, 2, function(moved) sum(diff(c(FALSE, moved)) == 1))
  table$`Tempo com movimento (s)` <- colSums(moved) / rate
  list(
    data = data, rate = rate, samples = recording$samples, start = 0, events = recording$events, beside = recording$beside,
    breaks = recording$breaks,
    channels = channels, units = stats::setNames(channels$unit, channels$label), path = recording$path,
    types = stats::setNames(channels$type, channels$label), names = names, table = table,
    moved = moved, still = still, colours = sort(unique(unlist(lapply(pairs[sound], `[[`, "colour"))))
  )
}

problem_of <- function(data, missing, kind) {
  if (mean(missing) > 0.1) {
    return(if (kind == "intensidade") "a luz falta em mais de 10% do tempo" else "faltam mais de 10% dos valores")
  }
  if (any(apply(data, 2, stats::mad, na.rm = TRUE) == 0)) return("um canal está sem sinal")
}

# Where hardly any light arrives nothing is measured, and the logarithm of its noise would be huge.
without_darkness <- function(data) {
  usual <- apply(data, 2, stats::median, na.rm = TRUE)
  dark <- data <= rep(pmax(0, 0.01 * usual), each = nrow(data))
  replace(data, which(dark), NA)
}

# "missing" are the samples that a straight line replaces: nobody knows what was there, as in a movement.
convert_pair <- function(data, missing, pair, kind, rate, stretches, filter) {
  if (kind == "intensidade") data <- tv_optical_density(data)
  if (kind == "hemoglobina") {
    order <- match(HAEMOGLOBIN, pair$blood)
    factors <- micromolar(pair$unit[order])
    data <- data[, order] * rep(ifelse(is.na(factors), 1, factors), each = nrow(data))
  }
  moved <- logical(nrow(data))
  for (rows in stretches) {
    part <- data[rows, , drop = FALSE]
    moved[rows] <- missing[rows] | tv_find_motion(part, rate, tv_param("limiar_artefato"))
    if (tv_param("correcao") != "nenhuma") data[rows, ] <- tv_mend_motion(part, moved[rows], rate, tv_param("correcao"))
  }
  if (kind != "hemoglobina") data <- tv_haemoglobin(data, pair$colour, tv_param("distancia_cm") * path_of(pair$colour))
  if (!is.null(filter)) for (rows in stretches) data[rows, ] <- tv_apply_filter(filter, data[rows, , drop = FALSE])
  list(blood = data, moved = moved, missing = sum(missing))
}

path_of <- function(colours) {
  path <- tv_light_path(colours, tv_param("idade_anos"))
  if (any(path < 1)) {
    tv_fail("Para luz de ", tv_number(max(colours), 4), " nm não se conhece o caminho na cabeça. Confira os nomes dos canais.")
  }
  path
}

# The factors that turn units into µM, or NA for what is no unit of concentration.
micromolar <- function(units) {
  plain <- sub("mol/l", "m", sub("^[\u00b5\u03bc]", "u", tolower(units)))
  unname(c(m = 1e6, mm = 1e3, um = 1, nm = 1e-3)[plain])
}

# The mean response to each kind of event, a list for each: condition, count, duration (s), time, curves (HbO and HbR, a column
# for each pair) and, for HbO and HbR, a data frame of mean, low, high and count with a row for each pair.
measure_responses <- function(blood) {
  before <- tv_param("janela_pre")
  after <- tv_param("janela_pos")
  tv_tell_events(blood)
  remark <- tv_is_remark(blood$events$label)
  events <- blood$events[!remark, ]
  events$label[!nzchar(events$label)] <- "evento"
  inside <- events$onset >= before & events$onset + after < blood$samples / blood$rate
  bad <- tv_bad_stretches(blood)
  for (i in seq_len(nrow(bad))) inside <- inside & (events$onset + after < bad$from[i] | events$onset - before > bad$to[i])
  if (!any(inside)) {
    tv_warn(
      if (nrow(events)) "Nenhum evento tem em volta o tempo que a época pede" else "O registro não tem eventos",
      ", e por isso não há resposta média. ",
      if (nrow(events)) "Encurte as janelas antes e depois do evento." else "Para tê-la, informe um arquivo de eventos."
    )
    return(list())
  }
  common <- sort(table(events$label[inside]), decreasing = TRUE)
  if (length(common) > MOST) {
    tv_warn("O registro tem ", length(common), " tipos de evento. As respostas são dos ", MOST, " mais frequentes.")
  }
  conditions <- intersect(unique(events$label), names(utils::head(common, MOST)))
  chosen <- events[events$label %in% conditions, ]
  warn_of_pace(chosen)
  longest <- max(chosen$duration)
  if (longest + 4 > after) {
    tv_warn(
      "Há eventos de ", tv_number(longest), " s, e a época termina ", tv_number(after), " s depois do começo: falta parte da resposta. ",
      "Aumente o tempo depois do evento."
    )
  }

  blood$events <- rbind(chosen, blood$events[remark, ])
  epochs <- tv_baseline(tv_epochs(blood, NULL, -before, after), -before, 0)
  lost <- epochs$lost + sum(!events$label %in% names(common))
  if (lost > 0) {
    tv_warn(
      tv_counted(lost, "evento ficou", "eventos ficaram"), " de fora, por não ter em volta os ", tv_number(before + after),
      " s de registro que a época pede. Janelas mais curtas aproveitam mais eventos."
    )
  }
  conditions <- intersect(conditions, epochs$condition)
  if (tv_param("correcao") == "nenhuma") epochs <- without_moved(epochs, blood)
  lapply(conditions, function(condition) {
    duration <- stats::median(chosen$duration[chosen$label == condition])
    data <- epochs$data[, , epochs$condition == condition, drop = FALSE]
    late <- epochs$time >= 4 & epochs$time <= max(8, duration + 4)
    levels <- colMeans(data[late, , , drop = FALSE])
    curves <- rowMeans(data, na.rm = TRUE, dims = 2)
    of <- function(kind) seq(match(kind, HAEMOGLOBIN), ncol(curves), 2)
    list(
      condition = condition, count = dim(data)[3], duration = duration, time = epochs$time,
      curves = list(HbO = curves[, of("HbO"), drop = FALSE], HbR = curves[, of("HbR"), drop = FALSE]),
      HbO = mean_of(levels[of("HbO"), , drop = FALSE]), HbR = mean_of(levels[of("HbR"), , drop = FALSE])
    )
  })
}

MOST <- 6

# An epoch in which a pair moved is lost to this pair alone.
without_moved <- function(epochs, blood) {
  sums <- rbind(0, apply(blood$moved, 2, cumsum))
  first <- round(epochs$onset * blood$rate) + round(epochs$time[1] * blood$rate)
  moved <- sums[first + length(epochs$time) + 1, , drop = FALSE] > sums[first + 1, , drop = FALSE]
  for (epoch in seq_along(first)) epochs$data[, rep(moved[epoch, ], each = 2), epoch] <- NA
  epochs
}

# The filter takes away a response that comes back more slowly than its lowest frequency.
warn_of_pace <- function(events) {
  pace <- min(unlist(lapply(split(events$onset, events$label), function(onset) if (length(onset) > 1) stats::median(diff(onset)))), Inf)
  low <- tv_param("banda_min")
  # Brief responses far apart are no slow wave.
  brief <- all(events$duration > 0) && 2 * (max(events$duration) + 10) * low < 1
  if (is.finite(pace) && pace * low > 1 && !brief) {
    tv_warn(
      "Cada tipo de evento volta só a cada ", tv_number(pace), " s, e o filtro tira o que é mais lento que ", tv_number(1 / low),
      " s: parte da resposta se perde. Diminua a frequência mínima."
    )
  }
}

# The mean of each row with its interval of confidence.
mean_of <- function(levels) {
  count <- rowSums(!is.na(levels))
  mean <- rowMeans(levels, na.rm = TRUE)
  spread <- sqrt(rowSums((levels - mean)^2, na.rm = TRUE) / pmax(count - 1, 1) / pmax(count, 1))
  reach <- ifelse(count > 1, stats::qt(0.975, pmax(count - 1, 1)) * spread, NA)
  data.frame(mean = ifelse(count > 0, mean, NA), low = mean - reach, high = mean + reach, count = count)
}

explain_conversion <- function(blood, kind) {
  is <- c(intensidade = "intensidade da luz", densidade_optica = "densidade óptica", hemoglobina = "HbO e HbR")[[kind$is]]
  band <- c(tv_param("banda_min"), tv_param("banda_max"))
  c(
    paste0(
      tv_counted(length(blood$names), "par, lido", "pares, lidos"), " como ", is, " ", kind$because, ".",
      if (kind$is != "hemoglobina") {
        paste0(
          " Escala: ", tv_number(tv_param("distancia_cm")), " cm entre fonte e detector e ", tv_number(tv_param("idade_anos")),
          " anos, o que dá um caminho da luz ", tv_enumeration(paste0(
            tv_number(path_of(blood$colours)), " vezes mais longo em ", tv_number(blood$colours, 4), " nm"
          )), "."
        )
      }
    ),
    if (any(band > 0)) {
      paste0(
        "Filtro Butterworth de ordem 3 nos dois sentidos, sem atraso: ", if (band[1] > 0) paste("de", tv_number(band[1])),
        if (band[2] > 0) paste0(if (band[1] > 0) " ", "até ", tv_number(band[2])), " Hz, com metade da amplitude nessas frequências."
      )
    }
  )
}

explain_motion <- function(blood) {
  if (tv_param("limiar_artefato") == 0) return("A detecção de movimento estava desligada.")
  pairs <- sum(colSums(blood$moved) > 0)
  if (pairs == 0) return("Nenhum movimento brusco foi encontrado.")
  paste0(
    "Houve movimento em ", pairs, " de ", ncol(blood$moved), " pares, por ", tv_number(sum(rowSums(blood$moved) > 0) / blood$rate),
    " s ao todo. ", switch(tv_param("correcao"),
      spline = "A forma do artefato foi subtraída, e o nível de depois foi ligado ao de antes.",
      interpolacao = "Esses trechos viraram linhas retas; mudanças de nível continuam nos dados.",
      "Nada foi corrigido: as épocas com movimento ficaram fora da média do par."
    )
  )
}

explain_responses <- function(responses, names) {
  lines <- vapply(responses, function(response) {
    typical <- which(response$HbO$low > 0 & response$HbR$high < 0)
    together <- which((response$HbO$low > 0 & response$HbR$low > 0) | (response$HbO$high < 0 & response$HbR$high < 0))
    paste0(
      "• ", response$condition, " (", tv_counted(response$count, "época", "épocas"), "): ",
      if (response$count < 2) {
        "com uma só época não se sabe o que é acaso."
      } else if (length(typical)) {
        paste0(
          "HbO sobe e HbR desce, como em uma ativação, em ", length(typical), " de ", length(names), " pares: ",
          tv_enumeration(names[typical[order(-response$HbO$mean[typical])]]), "."
        )
      } else {
        "em nenhum par HbO sobe e HbR desce além da variação entre as épocas."
      },
      if (length(together)) paste0(" HbO e HbR mudam juntos, o que sugere pele ou movimento, em ", tv_enumeration(names[together]), ".")
    )
  }, "")
  if (length(lines)) c(lines, "Os intervalos são de cada par; não há correção para o número de pares.")
}

table_of <- function(response, names) {
  peak <- apply(response$curves$HbO, 2, function(curve) if (anyNA(curve)) NA else which.max(replace(curve, response$time < 0, -Inf)))
  data.frame(
    Evento = response$condition, Par = names, `Épocas` = response$HbO$count, `HbO (µM)` = response$HbO$mean,
    `HbO, de` = response$HbO$low, `HbO, até` = response$HbO$high, `HbR (µM)` = response$HbR$mean,
    `HbR, de` = response$HbR$low, `HbR, até` = response$HbR$high,
    `Pico de HbO (µM)` = response$curves$HbO[cbind(peak, seq_along(peak))], `Tempo do pico (s)` = response$time[peak],
    check.names = FALSE
  )
}

curves_of <- function(response, names) {
  data.frame(
    Evento = response$condition, Par = rep(names, each = length(response$time)), `Tempo (s)` = response$time,
    `HbO (µM)` = c(response$curves$HbO), `HbR (µM)` = c(response$curves$HbR), check.names = FALSE
  )
}

motion_marks <- function(blood) {
  runs <- rle(rowSums(blood$moved) > 0)
  to <- cumsum(runs$lengths)
  from <- to - runs$lengths
  which <- which(runs$values)
  data.frame(
    onset = from[which] / blood$rate, duration = runs$lengths[which] / blood$rate, label = "movimento",
    pares = vapply(which, function(i) {
      paste(blood$names[colSums(blood$moved[(from[i] + 1):to[i], , drop = FALSE]) > 0], collapse = ", ")
    }, "")
  )
}

# By custom red and blue; the dashes tell them apart in grey.
COLOURS <- c(HbO = "#e0487a", HbR = "#0b7fab")
DASHES <- c(HbO = 1, HbR = 2)

# A legend beside the figure's title.
name_kinds <- function(...) {
  graphics::legend(
    graphics::grconvertX(0.99, "ndc"), graphics::grconvertY(1, "ndc"), HAEMOGLOBIN, col = COLOURS, ..., horiz = TRUE,
    bty = "n", cex = 0.85, xjust = 1, yjust = 1, xpd = NA
  )
}

draw_courses <- function(responses) {
  columns <- min(3, length(responses))
  rows <- ceiling(length(responses) / columns)
  limits <- range(lapply(responses, `[[`, "curves"), na.rm = TRUE)
  tv_plot("Resposta média", height = 1 + 3.6 * rows, {
    graphics::par(mfrow = c(rows, columns))
    for (response in responses) {
      tv_frame(range(response$time), limits, "Tempo desde o evento (s)", "Mudança (µM)")
      graphics::rect(0, limits[1], response$duration, limits[2], col = grDevices::adjustcolor("grey50", 0.15), border = NA)
      for (kind in HAEMOGLOBIN) {
        curves <- response$curves[[kind]]
        graphics::matlines(response$time, curves, lty = DASHES[[kind]], lwd = 0.8, col = grDevices::adjustcolor(COLOURS[[kind]], 0.4))
        graphics::lines(response$time, rowMeans(curves, na.rm = TRUE), lty = DASHES[[kind]], lwd = 3, col = COLOURS[[kind]])
      }
      graphics::mtext(paste0(response$condition, " (", response$count, ")"), 3, 0, cex = 0.9 * graphics::par("cex"))
    }
    name_kinds(lty = DASHES, lwd = 3, seg.len = 3)
  }, "Uma linha fina para cada par, a média dos pares em linha grossa. A área cinza é a duração do evento.")
}

draw_pairs <- function(response, names) {
  title <- paste0("Resposta por par, ", response$condition)
  tv_plot_rows(title, abs(response$HbO$mean), "os pares com a maior mudança de HbO", row = 0.34, function(shown) {
    of <- lapply(response[HAEMOGLOBIN], function(found) found[shown, ])
    tv_frame_rows(names[shown], range(0, unlist(lapply(of, `[`, 1:3)), na.rm = TRUE), "Mudança média (µM), com IC 95%")
    graphics::abline(v = 0, lty = 3)
    for (kind in HAEMOGLOBIN) {
      rows <- rev(seq_along(shown)) + if (kind == "HbO") 0.15 else -0.15
      graphics::segments(of[[kind]]$low, rows, of[[kind]]$high, rows, col = COLOURS[[kind]], lwd = 2)
      graphics::points(of[[kind]]$mean, rows, pch = if (kind == "HbO") 16 else 17, col = COLOURS[[kind]], cex = 1.1)
    }
    name_kinds(pch = 16:17)
  })
}

draw_recording <- function(blood) {
  # More points than the picture has columns would only take time.
  shown <- unique(round(seq(1, blood$samples, length.out = min(blood$samples, 4000))))
  time <- (shown - 1) / blood$rate
  means <- vapply(1:2, function(kind) rowMeans(blood$data[shown, seq(kind, ncol(blood$data), 2), drop = FALSE]), numeric(length(shown)))
  limits <- range(means)
  means[blood$still[shown], ] <- NA
  tv_frame(range(time), limits, "Tempo (s)", "Mudança (µM)")
  if (any(blood$moved)) {
    marks <- motion_marks(blood)
    graphics::rect(marks$onset, limits[1], marks$onset + marks$duration, limits[2], col = "#00000022", border = NA)
  }
  graphics::rug(blood$events$onset[!tv_is_remark(blood$events$label)], 0.03, lwd = 1.5)
  for (kind in 1:2) graphics::lines(time, means[, kind], col = COLOURS[kind], lty = DASHES[kind])
  name_kinds(lty = DASHES, lwd = 2, seg.len = 3)
}

tv_run(analysis())
