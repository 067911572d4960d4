#' id: sono-estagiamento
#' title: Estágios do sono no traçado
#' summary: Faz o estagiamento do sono: dá um estágio (W, N1, N2, N3 ou R) a cada 30 s de um EEG,
#'   com o hipnograma, quanto durou cada estágio e quando começou.
#' description: Os estágios são propostas do modelo de IA sleepfm-stager, que lê uma só derivação. Eles não são um laudo do sono: confira-os sobre o traçado. O arquivo dos estágios também serve ao cartão de micro-eventos, que conta espículas e HFO em cada um.
#' category: sinais
#' pythonPackages: torch, numpy
#' models: sleepfm-stager
#' inputs:  | 1 | 1 | Um registro de EEG de uma noite (EDF, BDF, BrainVision, EEGLAB, FIF), um
#'   sinal convertido ou uma tabela com uma coluna por canal
#' param: canal_a | Canal | column |  | help=O canal analisado, ou o primeiro do par. Vazio procura
#'   C4, C3, F4, F3, O2 e O1, nesta ordem, contra a mastoide do outro lado; sem eles, usa o
#'   primeiro canal de EEG.
#' param: canal_b | Segundo canal do par | column |  | help=Opcional: com ele, o cartão analisa a
#'   diferença entre os dois canais, como C4 e M1.
#' param: inicio_min | Início da análise (min) | number | 0 | min=0, step=1, help=Minuto do
#'   registro em que as luzes se apagaram. Dele contam as latências.
#' param: duracao_min | Duração analisada (min) | number | 0 | min=0, step=1, help=Minutos
#'   analisados a partir do início escolhido; 0 vai até o fim do registro.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number | 0 | min=0, help=Só para tabelas CSV
#'   sem coluna do tempo; 0 usa a taxa do próprio registro.
#' tags: eeg, sono, estágio, hipnograma, IA
#' estimatedTime: menos de um minuto para uma noite
#' tempoLimiteMin: 60
#' references: Thapa R, et al. SleepFM: multi-modal representation learning for sleep across brain activity, ECG and respiratory signals. Proc ICML, 2024.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

EPOCH_S <- 30

analysis <- function() {
  declared <- tv_param("taxa_amostragem")
  opened <- tv_open_signal(tv_file(), rate = if (declared > 0) declared)
  derivation <- tv_chosen_derivation(opened$channels, usual_derivation(opened$channels))
  if (length(unique(opened$channels$rate[derivation$channels])) > 1) {
    tv_fail("Os canais ", derivation$name, " têm taxas de amostragem diferentes, e a diferença entre eles não pode ser feita. Escolha outro par.")
  }
  # In sleep recordings most channels are no EEG and have another rate: only these count.
  recording <- tv_read_signal(opened, opened$channels$label[derivation$channels], data = FALSE)
  recording$all <- opened$channels
  recording <- tv_mark_pauses(recording)
  span <- tv_chosen_span(recording, EPOCH_S)
  tv_warn_of_unknown(recording, span, 128)
  weights <- tv_modelo_arquivo("sleepfm-stager", "model.safetensors")
  encoder <- tv_modelo_arquivo("sleepfm-stager", "base.safetensors")

  signal <- read_derivation(recording, span, derivation$name)
  probabilities <- read_night(signal, recording$rate, derivation$name, encoder, weights)
  best <- max.col(probabilities, "first")
  epochs <- data.frame(
    onset = span$first / recording$rate + EPOCH_S * (seq_along(best) - 1), duration = EPOCH_S, label = tv_stage_names()[best],
    probabilidade = round(probabilities[cbind(seq_along(best), best)], 3)
  )
  staged <- !is.na(best)

  tv_progress(92, "Desenhando")
  # Latencies go by the clock, everything else by the time with signal.
  clock <- function(count) count * EPOCH_S / 60
  present <- ifelse(staged, seconds_with_signal(signal, recording$rate, nrow(epochs)), 0)
  minutes <- function(which) sum(present[which]) / 60
  asleep <- staged & epochs$label != "W"
  onset <- match(TRUE, asleep)
  rem <- match("R", epochs$label)
  analysed <- minutes(staged)
  lost <- clock(nrow(epochs)) - analysed
  tv_metric("Tempo de sono", minutes(asleep), "min")
  tv_metric("Eficiência do sono", 100 * (minutes(asleep) / analysed), "%", "Parte do trecho analisado passada dormindo.")
  if (any(asleep)) tv_metric("Latência do sono", clock(onset - 1), "min", "Do começo do trecho à primeira época de sono.")
  if (!is.na(rem)) tv_metric("Latência do REM", clock(rem - onset), "min", "Da primeira época de sono à primeira de REM.")
  tv_metric("Trecho analisado", analysed, "min")
  if (lost > 0) tv_metric("Tempo sem sinal", lost, "min", "Não tem estágio, e só as latências o contam.")
  tv_text("Resultado", c(
    paste0(
      "Dos ", tv_number(analysed), " min analisados, ", tv_number(minutes(asleep)), " foram de sono",
      if (any(asleep) && onset > 1) paste0(", que começou depois de ", tv_number(clock(onset - 1)), " min"), ". ",
      if (is.na(rem)) "Não houve sono REM."
      else if (rem == onset) "O sono começou em REM."
      else paste0("O primeiro REM veio ", tv_number(clock(rem - onset)), " min depois de adormecer.")
    ),
    if (lost > 0) {
      paste0(
        "Outros ", tv_duration(60 * lost), " não têm sinal que conte, e perto deles o modelo pode errar.",
        if (!all(staged)) " Uma época que perdeu mais da metade do sinal não tem estágio: ninguém sabe o que houve nela.",
        if (!all(staged[seq_len(max(0, onset, rem, na.rm = TRUE))])) {
          " O sono ou o REM pode ter começado em uma delas, antes do que dizem as latências."
        }
      )
    },
    "Os estágios são propostas de um modelo de IA. Confira-os sobre o traçado: eles não são um laudo do sono.",
    paste0("Derivação dada ao modelo: ", derivation$name, "."),
    tv_weights_told("sleepfm-stager", weights), tv_weights_told("sleepfm-stager", encoder)
  ))
  draw_hypnogram(epochs, all(staged))
  durations <- vapply(tv_stage_names(), function(stage) minutes(epochs$label %in% stage), 0, USE.NAMES = FALSE)
  tv_table("Estágios", data.frame(
    `Estágio` = tv_stage_names(), `Duração (min)` = durations, `Parte do trecho (%)` = 100 * durations / analysed,
    `Parte do sono (%)` = c(NA, 100 * durations[-1] / max(1 / 60, minutes(asleep))),
    `Latência (min)` = clock(match(tv_stage_names(), epochs$label) - 1), check.names = FALSE
  ), "A latência vai do começo do trecho à primeira época do estágio.")
  tv_save_events(
    "Estágios do sono", epochs[staged, ], recording$path,
    "Abre sobre o traçado. A probabilidade diz quão certo o modelo estava de cada época.", "sono_events.tsv"
  )
}

# A central channel against the opposite mastoid, or what comes closest to it.
usual_derivation <- function(channels) {
  opposite <- list(C4 = c("M1", "A1"), C3 = c("M2", "A2"), F4 = c("M1", "A1"), F3 = c("M2", "A2"), O2 = c("M1", "A1"), O1 = c("M2", "A2"))
  for (name in names(opposite)) {
    found <- tv_find_channels(name, channels$label)
    if (is.na(found)) next
    if (grepl("[-/ _][AM][12]$", trimws(channels$label[found]), ignore.case = TRUE)) return(found)
    mastoid <- stats::na.omit(tv_find_channels(opposite[[name]], channels$label))
    return(c(found, utils::head(mastoid, 1)))
  }
  which(tv_types_of(channels) == "EEG")[1]
}

# The samples of the derivation, NA where it has no signal.
read_derivation <- function(recording, span, name) {
  tv_progress(2, "Lendo o sinal")
  data <- recording$read(recording$channels$column, span$first, span$samples)
  good <- tv_good_samples(recording)[span$first + seq_len(nrow(data))]
  fallen <- good & Reduce(`|`, lapply(seq_len(ncol(data)), function(i) tv_stands_still(data[, i], recording$rate)))
  if (any(fallen)) {
    tv_warn(
      if (ncol(data) == 2) "Um canal de ", name, " ficou parado por ", tv_duration(sum(fallen) / recording$rate), " enquanto outros seguiam, como um eletrodo que ",
      "caiu. Esse tempo não conta. Outra derivação pode ter sinal nele."
    )
  }
  signal <- if (ncol(data) == 2) data[, 1] - data[, 2] else data[, 1]
  replace(signal, !is.finite(signal) | !good | fallen, NA)
}

# The probabilities of the stages, a row for each epoch; NA in one without signal for more than half of its time.
read_night <- function(signal, rate, name, encoder, weights) {
  files <- tempfile(c("sinal-", "probabilidades-"))
  on.exit(unlink(files))
  tv_write_file(files[1], function(put) put(signal, 4))
  tv_python("sleep.stages", list(
    encoder = encoder, head = weights, signal = files[1], name = name, rate = rate, out = files[2]
  ), c(5, 90))
  found <- readBin(files[2], "numeric", file.size(files[2]) / 4, 4, endian = "little")
  matrix(found, ncol = length(tv_stage_names()), byrow = TRUE)
}

# For each epoch.
seconds_with_signal <- function(signal, rate, count) {
  ends <- pmin(round(EPOCH_S * rate * 0:count), length(signal))
  EPOCH_S * diff(c(0, cumsum(!is.na(signal)))[ends + 1]) / diff(ends)
}

draw_hypnogram <- function(epochs, whole) {
  stages <- tv_sleep_stages(epochs[!is.na(epochs$label), ])
  ends <- range(epochs$onset, epochs$onset + EPOCH_S)
  hours <- diff(ends) > 7200
  unit <- if (hours) 3600 else 60
  tv_plot("Hipnograma", {
    tv_draw_stages(stages, ends, unit)
    times <- pretty(ends / unit)
    times <- times[times >= ends[1] / unit & times <= ends[2] / unit]
    graphics::axis(1, times, tv_number(times), lwd = 0, lwd.ticks = 1)
    tv_axis_titles(paste0("Tempo desde o início do registro (", if (hours) "h" else "min", ")"))
  }, if (!whole) "Onde falta a linha não há sinal.")
}

tv_run(analysis())
