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
  recording <- tv_chosen_signal()
  channels <- nineteen(recording$channels$label)
  labels <- recording$channels$label[channels]
  span <- tv_chosen_span(recording, WINDOW_S)
  weights <- tv_modelo_arquivo("seizure-transformer")

  signals <- write_samples(recording, channels, span)
  answer <- tempfile("probabilidades-")
  on.exit(unlink(c(signals, answer)))
  tv_python(
    "seizure.probabilities",
    list(weights = weights, signals = signals, labels = I(labels), rate = recording$rate, out = answer), c(10, 85)
  )
  probability <- readBin(answer, "numeric", file.size(answer) / 4, 4, endian = "little")
  start <- span$first / recording$rate
  events <- find_events(probability, start)

  tv_progress(88, "Desenhando")
  hours <- length(probability) / RATE / 3600
  tv_metric("Trechos propostos", nrow(events))
  tv_metric("Tempo em crise", sum(events$duration), "s")
  tv_metric("Trecho analisado", hours * 60, "min")
  tv_metric("Maior probabilidade", max(probability))
  tv_text("Resultado", c(
    paste0(
      if (nrow(events)) tv_counted(nrow(events), "trecho parece", "trechos parecem") else "Nenhum trecho parece", " uma crise em ",
      tv_number(hours * 60), " min de registro, com limiar de ", tv_number(tv_param("limiar")), " e duração mínima de ",
      tv_number(tv_param("duracao_minima")), " s."
    ),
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
  draw_channel(recording, channels, span, events)
}

# The numbers of the electrodes that the network was trained with, in its order.
nineteen <- function(labels) {
  if (!is.null(tv_param("canais"))) {
    if (length(labels) != length(ELECTRODES)) {
      tv_fail("O modelo pede dezenove canais, e foram escolhidos ", length(labels), ". A ordem é: ", paste(ELECTRODES, collapse = ", "), ".")
    }
    return(seq_along(labels))
  }
  found <- tv_find_channels(ELECTRODES, labels)
  if (anyNA(found)) {
    tv_fail(
      if (tv_is_bipolar(labels)) "O registro está em montagem bipolar, e o modelo foi treinado com eletrodos referenciais. ",
      "Faltam os eletrodos ", tv_listed(ELECTRODES[is.na(found)]), ". O modelo precisa dos dezenove do sistema 10-20."
    )
  }
  found
}

# The samples of each channel, one channel after the other, in a file.
write_samples <- function(recording, channels, span) {
  path <- tempfile("sinal-")
  tv_write_file(path, function(put) {
    for (i in seq_along(channels)) {
      put(tv_gapless_samples(recording, channels[i], span), 4)
      tv_progress(2 + 8 * i / length(channels), "Lendo o sinal")
    }
  })
  path
}

# Stretches above the threshold, without isolated peaks and with short gaps closed.
find_events <- function(probability, start) {
  least <- tv_param("suavizacao")
  above <- probability > tv_param("limiar")
  above <- without_short(above, TRUE, least)
  above <- without_short(above, FALSE, least)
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
  highest <- vapply(split(probability, groups), max, 0)
  minutes <- (start + (seq_along(highest) - 0.5) * size / RATE) / 60
  tv_plot("Probabilidade de crise ao longo do registro", {
    plot(minutes, highest, type = "n", ylim = c(0, 1), xlab = "Tempo (min)", ylab = "Probabilidade")
    shade(events)
    graphics::lines(minutes, highest, col = tv_palette(1))
    graphics::abline(h = tv_param("limiar"), lty = 2)
  }, "A linha tracejada é o limiar.")
}

shade <- function(events) {
  if (nrow(events) == 0) return()
  range <- graphics::par("usr")
  graphics::rect(events$onset / 60, range[3], (events$onset + events$duration) / 60, range[4], col = "#e0487a40", border = NA)
}

draw_channel <- function(recording, channels, span, events) {
  chosen <- tv_param("canal_grafico")
  label <- if (is.null(chosen)) recording$channels$label[channels[1]] else recording$channels$label[tv_find_channels(chosen, recording$channels$label)]
  if (is.na(label)) {
    tv_warn("O registro não tem o canal “", chosen, "” do gráfico. Ficou o primeiro dado ao modelo.")
    label <- recording$channels$label[channels[1]]
  }
  rate <- recording$rate
  values <- tv_read_signal(recording, label, from = span$first / rate, to = (span$first + span$samples) / rate)$data[, 1]
  size <- max(1, ceiling(length(values) / 2000))
  groups <- split(values, (seq_along(values) - 1) %/% size)
  low <- vapply(groups, min, 0, na.rm = TRUE)
  high <- vapply(groups, max, 0, na.rm = TRUE)
  minutes <- (span$first + (seq_along(low) - 0.5) * size) / rate / 60
  # One artefact would flatten all the rest.
  limits <- stats::quantile(c(low, high), c(0.01, 0.99))
  tv_plot(paste("Canal", label, "com os trechos encontrados"), {
    plot(range(minutes), limits, type = "n", xlab = "Tempo (min)", ylab = "Amplitude")
    shade(events)
    graphics::segments(minutes, low, minutes, high, col = "grey35")
  })
}

tv_run(analysis())
