#' id: crise-deteccao-modelo
#' title: Detecção de crises epilépticas no traçado
#' summary: Marca no tempo os trechos de um EEG que parecem uma crise epiléptica, com início, fim e
#'   duração, para você conferir sobre o traçado.
#' description: As marcas são propostas do modelo de IA seizure-transformer, que lê dezenove eletrodos a 256 Hz. Nenhuma é um diagnóstico: cada uma precisa ser conferida por quem lê EEG.
#' category: sinais
#' pythonPackages: torch, numpy
#' models: seizure-transformer
#' inputs:  | 1 | 1 | Um registro de EEG (EDF, BDF, BrainVision, EEGLAB, FIF), um sinal convertido
#'   ou uma tabela com uma coluna por canal
#' param: canais | Canais | columns |  | help=Vazio encontra os dezenove eletrodos que o modelo
#'   pede. Preenchido, precisa ter exatamente dezenove, nesta ordem: Fp1, F3, C3, P3, O1, F7, T3,
#'   T5, Fz, Cz, Pz, Fp2, F4, C4, P4, O2, F8, T4, T6.
#' param: inicio_min | Início da análise (min) | number | 0 | min=0, step=1, help=Minuto do
#'   registro em que a análise começa.
#' param: duracao_min | Duração analisada (min) | number | 0 | min=0, step=1, help=Minutos
#'   analisados a partir do início escolhido; 0 vai até o fim do registro.
#' param: limiar | Limiar da probabilidade | number | 0.8 | min=0.01, max=0.99, help=A partir dela,
#'   um instante conta como crise. Um valor menor encontra mais crises e dá mais alarmes falsos; o
#'   gráfico da probabilidade mostra o efeito. Fonte: Wu et al. (2025).
#' param: suavizacao | Suavização (amostras) | integer | 5 | min=0, max=1000, help=Apaga picos
#'   isolados e fecha falhas mais curtas que isso dentro de um evento. Cinco amostras a 256 Hz são
#'   uns 20 ms; 0 desliga.
#' param: duracao_minima | Duração mínima de uma crise (s) | number | 2 | min=0, max=600,
#'   help=Eventos mais curtos são descartados. Fonte: Wu et al. (2025).
#' param: canal_grafico | Canal do gráfico | string |  | help=O canal desenhado com os trechos
#'   encontrados. Vazio usa o primeiro dos dezenove.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number | 0 | min=0, help=Só para tabelas CSV
#'   sem coluna do tempo; 0 usa a taxa do próprio registro.
#' tags: eeg, epilepsia, crise, IA
#' estimatedTime: alguns minutos
#' tempoLimiteMin: 180
#' references: Wu K, et al. SeizureTransformer: scaling U-Net with Transformer for simultaneous time-step level seizure detection from long EEG recordings. arXiv, 2025.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

ELECTRODES <- c(
  "Fp1", "F3", "C3", "P3", "O1", "F7", "T3", "T5", "Fz", "Cz", "Pz", "Fp2", "F4", "C4", "P4", "O2", "F8", "T4", "T6"
)
# The network's own.
RATE <- 256
WINDOW_S <- 60

analysis <- function() {
  declared <- tv_param("taxa_amostragem")
  opened <- tv_open_signal(tv_file(), rate = if (declared > 0) declared)
  recording <- tv_read_signal(opened, nineteen(opened$channels$label), data = FALSE)
  labels <- recording$channels$label
  if (length(labels) < length(ELECTRODES)) tv_fail("Os dezenove canais precisam ser diferentes e ter a mesma taxa de amostragem.")
  recording$all <- opened$channels
  recording <- tv_mark_pauses(recording)
  span <- tv_chosen_span(recording, WINDOW_S)
  tv_warn_of_unknown(recording, span, RATE)
  weights <- tv_modelo_arquivo("seizure-transformer")

  signals <- write_samples(recording, span)
  answer <- tempfile("probabilidades-")
  on.exit(unlink(c(signals, answer)))
  tv_python(
    "seizure.probabilities",
    list(weights = weights, signals = signals, rate = recording$rate, out = answer), c(10, 85)
  )
  probability <- readBin(answer, "numeric", file.size(answer) / 4, 4, endian = "little")
  start <- span$first / recording$rate
  moments <- span$first + floor((seq_along(probability) - 1) * recording$rate / RATE) + 1
  probability[!tv_good_samples(recording)[moments]] <- NA
  events <- find_events(probability, start)

  tv_progress(88, "Desenhando")
  hours <- sum(!is.na(probability)) / RATE / 3600
  lost <- sum(is.na(probability)) / RATE
  tv_metric("Trechos propostos", nrow(events))
  tv_metric("Tempo marcado", sum(events$duration), "s")
  tv_metric("Trecho analisado", hours * 60, "min")
  if (lost > 0) tv_metric("Tempo sem sinal", lost / 60, "min", "Não foi analisado.")
  tv_metric("Maior probabilidade", max(probability, na.rm = TRUE))
  tv_text("Resultado", c(
    paste0(
      if (nrow(events)) tv_counted(nrow(events), "trecho parece", "trechos parecem") else "Nenhum trecho parece", " uma crise em ",
      tv_number(hours * 60), " min de registro, com limiar de ", tv_number(tv_param("limiar")), " e duração mínima de ",
      tv_number(tv_param("duracao_minima")), " s."
    ),
    if (lost > 0) {
      paste0(
        "Outros ", tv_duration(lost), " não têm sinal que conte. Ninguém sabe se houve uma crise neles, e perto deles o modelo pode errar."
      )
    },
    "As marcas são propostas de um modelo de IA. Confira cada uma sobre o traçado: elas não são um diagnóstico, e uma crise pode ter passado sem marca.",
    paste0("Canais dados ao modelo: ", paste(labels, collapse = ", "), "."),
    tv_weights_told("seizure-transformer", weights)
  ))
  if (nrow(events)) {
    tv_save_events("Crises propostas", events, recording$path, "Abre sobre o traçado.", "crises_events.tsv")
    tv_table("Crises propostas, em tabela", data.frame(
      `Início (s)` = events$onset, `Fim (s)` = events$onset + events$duration, `Duração (s)` = events$duration,
      `Maior probabilidade` = events$probabilidade, check.names = FALSE
    ))
  }
  draw_probability(probability, start, events)
  draw_channel(opened, labels[1], span, recording$rate, events)
}

# The names of the electrodes that the network was trained with, in its order.
nineteen <- function(labels) {
  chosen <- tv_param("canais")
  names <- if (is.null(chosen)) labels else chosen
  found <- tv_find_channels(ELECTRODES, names)
  if (anyNA(found) && tv_is_bipolar(names)) {
    tv_fail(
      "O registro está em montagem bipolar, e o modelo precisa de cada eletrodo sozinho. Exporte-o com uma referência comum e execute ",
      "de novo."
    )
  }
  if (is.null(chosen)) {
    if (anyNA(found)) {
      tv_fail("Eletrodos que faltam: ", tv_listed(ELECTRODES[is.na(found)]), ". O modelo precisa dos dezenove do sistema 10-20.")
    }
    return(labels[found])
  }
  order <- paste0(" A ordem é: ", paste(ELECTRODES, collapse = ", "), ".")
  if (length(chosen) != length(ELECTRODES)) tv_fail("O modelo pede dezenove canais, e foram escolhidos ", length(chosen), ".", order)
  if (any(found != seq_along(found), na.rm = TRUE)) {
    tv_fail("Os canais foram escolhidos em outra ordem que a do modelo. Deixe o campo vazio, e o cartão os põe em ordem.", order)
  }
  chosen
}

# The samples of each channel, one channel after the other, in a file. They are scaled by the whole recording, as in training: so
# a seizure is as strong in a stretch of it.
write_samples <- function(recording, span) {
  scales <- channel_scales(recording)
  good <- tv_good_samples(recording)[span$first + seq_len(span$samples)]
  labels <- recording$channels$label
  fallen <- numeric(length(ELECTRODES))
  path <- tempfile("sinal-")
  tv_write_file(path, function(put) {
    for (i in seq_along(ELECTRODES)) {
      values <- recording$read(recording$channels$column[i], span$first, span$samples)[, 1]
      fallen[i] <<- sum(good & tv_stands_still(values, recording$rate)) / recording$rate
      values <- without_gaps(values, good, labels[i], recording$rate)
      if (min(values) == max(values)) {
        tv_fail("O canal “", labels[i], "” está plano no trecho analisado. O modelo precisa dos dezenove com sinal.")
      }
      put((values - scales$mean[i]) / scales$spread[i], 4)
      tv_progress(5 + 5 * i / length(ELECTRODES), "Lendo o sinal")
    }
  })
  if (any(fallen > 0)) {
    tv_warn(
      "Canais que ficaram parados por até ", tv_duration(max(fallen)), " enquanto outros seguiam, como eletrodos que caíram: ",
      tv_listed(labels[fallen > 0]), ". O modelo precisa dos dezenove com sinal, e ali ele pode errar."
    )
  }
  path
}

# The samples of one channel; what isn't good and gaps lie on a straight line.
without_gaps <- function(values, good, label, rate) {
  known <- good & is.finite(values)
  if (sum(known) < 2) tv_fail("O canal “", label, "” não tem sinal no trecho analisado.")
  if (all(known)) return(values)
  if (sum(good & !known) > rate) {
    tv_warn("Falta sinal em parte do trecho analisado. O modelo leu ali uma linha reta, e o que ele diz dessa parte não vale.")
  }
  stats::approx(which(known), values[known], seq_along(values), rule = 2)$y
}

# The mean and the standard deviation of each channel while it has signal.
channel_scales <- function(recording) {
  size <- ceiling(recording$rate)
  stretches <- round(tv_stretches(recording) * recording$rate)
  sums <- Reduce(`+`, tv_read_segments(
    recording, stretches$from, (stretches$to - stretches$from) %/% size, size, size,
    function(data) rbind(colSums(!is.na(data)), colSums(data, na.rm = TRUE), colSums(data^2, na.rm = TRUE)),
    function(share) tv_progress(5 * share, "Lendo o sinal")
  ))
  mean <- sums[2, ] / sums[1, ]
  list(mean = mean, spread = sqrt(sums[3, ] / sums[1, ] - mean^2))
}

# Stretches above the threshold, without isolated peaks and with short gaps closed, but never across a pause.
find_events <- function(probability, start) {
  least <- tv_param("suavizacao")
  known <- !is.na(probability)
  above <- known & probability >= tv_param("limiar")
  above <- without_short(above, TRUE, least)
  above <- without_short(above, FALSE, least) & known
  runs <- rle(above)
  last <- cumsum(runs$lengths)
  first <- last - runs$lengths + 1
  kept <- which(runs$values & runs$lengths / RATE >= tv_param("duracao_minima"))
  data.frame(
    onset = start + (first[kept] - 1) / RATE, duration = runs$lengths[kept] / RATE, label = rep("crise proposta", length(kept)),
    probabilidade = vapply(kept, function(i) max(probability[first[i]:last[i]]), 0)
  )
}

# Turns runs of "value" shorter than "least" samples over; a gap at an end of the recording is none.
without_short <- function(above, value, least) {
  runs <- rle(above)
  short <- runs$values == value & runs$lengths < least
  if (!value) short[c(1, length(short))] <- FALSE
  runs$values[short] <- !value
  inverse.rle(runs)
}

# More points than pixels show nothing more: of each group the highest.
draw_probability <- function(probability, start, events) {
  size <- max(1, ceiling(length(probability) / 2000))
  groups <- (seq_along(probability) - 1) %/% size
  highest <- vapply(split(probability, groups), max, 0, -Inf, na.rm = TRUE)
  minutes <- (start + (seq_along(highest) - 0.5) * size / RATE) / 60
  tv_plot("Probabilidade de crise ao longo do registro", {
    plot(minutes, highest, type = "n", ylim = c(0, 1), xlab = "Tempo (min)", ylab = "Probabilidade")
    shade(events)
    graphics::lines(minutes, highest, col = tv_palette(1))
    graphics::abline(h = tv_param("limiar"), lty = 2)
  }, paste0("A linha tracejada é o limiar.", if (anyNA(probability)) " Onde falta a curva não há sinal."))
}

# The border shows what is narrower than a pixel, too.
shade <- function(events) {
  if (nrow(events) == 0) return()
  range <- graphics::par("usr")
  graphics::rect(events$onset / 60, range[3], (events$onset + events$duration) / 60, range[4], col = "#e0487a40", border = "#e0487a")
}

draw_channel <- function(opened, label, span, rate, events) {
  chosen <- tv_param("canal_grafico")
  found <- if (!is.null(chosen)) tv_find_channels(chosen, opened$channels$label)
  if (anyNA(found)) tv_warn("O registro não tem o canal “", chosen, "” do gráfico. Ficou o primeiro dado ao modelo.")
  else if (!is.null(found)) label <- opened$channels$label[found]
  drawn <- tv_read_signal(opened, label, from = span$first / rate, to = (span$first + span$samples) / rate)
  values <- drawn$data[, 1]
  size <- max(1, ceiling(length(values) / 2000))
  groups <- split(values, (seq_along(values) - 1) %/% size)
  low <- vapply(groups, min, 0, Inf, na.rm = TRUE)
  high <- vapply(groups, max, 0, -Inf, na.rm = TRUE)
  minutes <- (drawn$start + (seq_along(low) - 0.5) * size / drawn$rate) / 60
  known <- low <= high
  # One artefact would flatten all the rest.
  limits <- stats::quantile(c(low[known], high[known]), c(0.01, 0.99))
  unit <- drawn$units[[1]]
  tv_plot(paste("Canal", label, "com os trechos encontrados"), {
    plot(range(minutes), limits, type = "n", xlab = "Tempo (min)", ylab = if (nzchar(unit)) paste0("Amplitude (", unit, ")") else "Amplitude")
    graphics::segments(minutes[known], low[known], minutes[known], high[known], col = "grey60")
    shade(events)
  })
}

tv_run(analysis())
