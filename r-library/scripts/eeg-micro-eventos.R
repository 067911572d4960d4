#' id: eeg-micro-eventos
#' title: Micro-eventos no traçado: espícula, HFO e acoplamento onda lenta-fuso
#' summary: Marca no tempo, canal por canal, as espículas e as oscilações de alta frequência (HFO)
#'   de um registro contínuo, com a taxa de cada uma por estágio do sono, e mede em que ponto da
#'   onda lenta os fusos são mais fortes.
#' description: As marcas são candidatas, não diagnóstico: abra-as sobre o traçado, em Resultados, e confira-as. Movimentos dos olhos, músculo, eletrodos que estalam e ondas normais do sono também têm bordas abruptas.
#' Todos os limites são relativos ao fundo do próprio canal, então o ganho do aparelho não muda as marcas. A borda de uma espícula ressoa na banda das HFO e parece uma oscilação: as HFO que coincidem com uma espícula ficam assinaladas.
#' Os estágios vêm de um segundo arquivo ou das anotações do próprio registro, com os nomes W, N1, N2, N3 e R ou os do EDF+, como “Sleep stage 2”. As ondas lentas do acoplamento são as 25% maiores de cada canal, em N2 e N3 quando há estágios. Uma espícula também tem energia na banda do fuso, e por isso as ondas lentas que a têm na sua janela ficam de fora.
#' category: sinais
#' inputs: eeg, json, table | 1 | 2 | Registro contínuo (EDF, BDF, BrainVision .vhdr, sinal.json ou
#'   tabela com um canal por coluna) e, se houver, o arquivo dos estágios do sono (tabela com
#'   onset…
#' param: eventos | O que procurar | select | tudo | options=tudo:Tudo, espicula:Só espículas, hfo:Só
#'   HFO, espicula_hfo:Espículas e HFO, acoplamento:Só o acoplamento onda lenta-fuso, help=Os
#'   detectores são independentes. As HFO precisam de uma taxa de amostragem alta: 556 Hz para
#'   ripples.
#' param: canais | Canais | columns |  | help=Canais analisados, separados por vírgula. Vazio
#'   analisa todos os de sinal cerebral.
#' param: estagios | Estágios percorridos | select | todos | options=todos:O registro inteiro, vigilia:Só
#'   a vigília, nrem:NREM (N1 a N3), n2n3:N2 e N3, rem:Só REM, help=Só vale quando há estágios do
#'   sono. A taxa é sempre dada estágio por estágio, pelos minutos analisados de cada um.
#' param: espicula_k | Limiar da espícula (vezes o fundo) | number | 4.5 | min=1, max=50,
#'   step=0.05, help=Quanto maior, menos marcas. O fundo é medido só na banda da espícula: com 4,5
#'   sobre a mediana são achadas quase todas as que têm o dobro da altura das ondas em volta, mas
#'   com um ritmo alfa forte cerca de um quarto delas se perde. Um fundo sem espículas dá no máximo
#'   cerca de uma marca por hora e canal. O autoteste de cada execução mede essa taxa.
#' param: espicula_limiar_modo | Fundo da espícula | select | fundo | options=fundo:A mediana da
#'   envoltória, moda:O ajuste log-normal da envoltória, help=De que o limiar é múltiplo. O ajuste
#'   log-normal soma a moda e a mediana da distribuição, como no detector publicado para eletrodos
#'   intracranianos. Fonte: Janca (2015).
#' param: espicula_janela_s | Janela do fundo (s) | number | 5 | min=1, max=120, step=1, help=O
#'   fundo é estimado de novo em cada janela deslizante. Uma janela curta segue as mudanças do
#'   traçado; uma curta demais passa a contar as próprias espículas como fundo. Fonte: Janca
#'   (2015).
#' param: espicula_banda_min | Banda da espícula: de (Hz) | number | 10 | min=1, step=1, help=Banda
#'   em que a envoltória é medida; 10 a 60 Hz no detector publicado. Ondas agudas de mais de 100 ms
#'   quase não têm energia acima de 10 Hz: para achá-las, comece em 4 Hz. A rede elétrica, a 50 e
#'   60 Hz, fica sempre de fora. Fonte: Janca (2015).
#' param: espicula_banda_max | Banda da espícula: até (Hz) | number | 60 | min=2, step=1, help=Se
#'   não couber na taxa de amostragem, é reduzida, e o resultado avisa.
#' param: espicula_dur_min_ms | Duração mínima da espícula (ms) | number | 20 | min=0, step=5,
#'   help=Medida à metade da altura da envoltória. Fonte: IFCN (2017).
#' param: espicula_dur_max_ms | Duração máxima da espícula (ms) | number | 200 | min=1, step=10,
#'   help=Até 70 ms é espícula, até 200 ms onda aguda; o que dura mais é um ritmo, como um fuso, e
#'   não é marcado. Fonte: IFCN (2017).
#' param: hfo_banda | Banda das HFO | select | ripple | options=ripple:Ripple (80 a 250 Hz), rapido:Ripple
#'   rápido (250 a 500 Hz), ambos:As duas bandas, help=O fim da banda não pode passar de 45% da
#'   taxa de amostragem: 556 Hz para ripples, 1112 Hz para ripples rápidos.
#' param: hfo_controle | HFO que coincidem com uma espícula | select | marcar |
#'   options=marcar:Assinalar e contar, excluir:Assinalar e não contar, nao:Não examinar, help=Uma
#'   borda abrupta ressoa no filtro e parece uma oscilação. Só o olhar sobre o traçado separa as
#'   duas.
#' param: hfo_desvios | Limiar das HFO (desvios-padrão) | number | 5 | min=1, max=20, step=0.5,
#'   help=Quanto a amplitude em janelas de 3 ms precisa passar da média do trecho, de uns dez
#'   minutos. Fonte: Staba (2002).
#' param: hfo_dur_min_ms | Duração mínima da HFO (ms) | number | 6 | min=0, max=1000, step=1,
#'   help=Por quanto tempo a amplitude fica acima do limiar. Fonte: Staba (2002).
#' param: hfo_picos_min | Picos seguidos na HFO | integer | 6 | min=1, max=50, help=Quantos picos
#'   seguidos do sinal retificado, dois por ciclo, precisam passar de três desvios-padrão. Fonte:
#'   Staba (2002).
#' param: acopl_sigma_min | Banda do fuso: de (Hz) | number | 12 | min=1, step=0.5, help=Os fusos
#'   lentos, frontais, ficam entre 9 e 12 Hz; os rápidos, centrais, entre 12 e 16 Hz.
#' param: acopl_sigma_max | Banda do fuso: até (Hz) | number | 16 | min=2, step=0.5, help=A
#'   amplitude nesta banda é o que se acompanha ao longo da onda lenta.
#' param: acopl_janela_s | Janela em torno da onda lenta (s) | number | 1.2 | min=0.2, max=5,
#'   step=0.1, help=Para cada lado do vale da onda lenta, onde se procura o ponto em que o fuso é
#'   mais forte.
#' param: inicio_min | Início (min) | number | 0 | min=0, step=1, help=Minuto do registro em que a
#'   análise começa.
#' param: duracao_min | Duração (min) | number | 0 | min=0, step=1, help=Minutos analisados a
#'   partir do início; 0 vai até o fim.
#' param: salvar_marcacoes | Gravar as marcações | boolean | true | help=Uma tabela no formato de
#'   eventos do BIDS, que Resultados abre sobre o traçado.
#' param: exportar_szcore | Gravar também com as colunas do SzCORE | boolean | false |
#'   help=Confiança e data ficam como n/a: os detectores não dão probabilidade, e datas de
#'   aquisição identificam pessoas.
#' param: unidade | Unidade do sinal | select | auto | options=auto:A do arquivo; sem ela, pela
#'   amplitude, v:Volts, mv:Milivolts, uv:Microvolts, help=Só muda as amplitudes das tabelas, nunca
#'   as marcas. O resultado diz de onde a unidade veio.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number | 0 | min=0, help=0 usa a do próprio
#'   registro. Necessária para uma tabela sem coluna do tempo.
#' tags: eeg, ieeg, sinais, sono, epilepsia, espícula, HFO, fuso
#' estimatedTime: poucos segundos; minutos para uma noite
#' tempoLimiteMin: 240
#' references: Janca R, Jezdik P, Cmejla R, Tomasek M, Worrell GA, Stead M, et al. Detection of interictal epileptiform discharges using signal envelope distribution modelling: application to epileptic and non-epileptic intracranial recordings. Brain Topogr. 2015;28(1):172-183.
#' references: Staba RJ, Wilson CL, Bragin A, Fried I, Engel J Jr. Quantitative analysis of high-frequency oscillations (80-500 Hz) recorded in human epileptic hippocampus and entorhinal cortex. J Neurophysiol. 2002;88(4):1743-1752.
#' references: Kane N, Acharya J, Benickzy S, Caboclo L, Finnigan S, Kaplan PW, et al. A revised glossary of terms most commonly used by clinical electroencephalographers and updated proposal for the report format of the EEG findings. Clin Neurophysiol Pract. 2017;2:170-185.
#' references: Staresina BP, Bergmann TO, Bonnefond M, van der Meij R, Jensen O, Deuker L, et al. Hierarchical nesting of slow oscillations, spindles and ripples in the human hippocampus during sleep. Nat Neurosci. 2015;18(11):1679-1686.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  inputs <- sort_inputs(tv_files())
  recording <- tv_brain_channels(tv_chosen_signal(inputs$recording))
  tv_check_length(recording, 10, "o fundo com que os eventos são comparados")
  stages <- if (is.null(inputs$stages)) own_stages(recording) else tv_sleep_stages(inputs$stages)
  plan <- plan_of(recording, stages)
  blocks <- blocks_of(recording, plan)

  found <- tv_parallel(blocks, find_events, recording, plan, told = function(share) {
    tv_progress(2 + 78 * share, "Procurando os eventos")
  })
  gather <- function(name) do.call(rbind, lapply(found, `[[`, name))
  time <- analysed_minutes(plan$pieces, gather("lost"), recording$channels$label)
  if (sum(time) == 0) {
    tv_fail("Os canais escolhidos não têm sinal no trecho analisado. Escolha outros canais ou outro trecho.")
  }
  unit <- amplitude_unit(recording)
  events <- gather("events")
  heart <- heart_of(recording)
  coupling <- if (plan$coupling) measure_coupling(gather("waves"), events, plan, recording, unit)
  events <- judge(events, plan, recording, unit, heart)

  tv_progress(82, "Fazendo o autoteste")
  chance <- if ("espícula" %in% plan$kinds) self_test(plan)
  rates <- count_rates(events, time, plan)
  tell_metrics(rates, events, coupling)
  tv_text("Resultado", c(
    describe_run(recording, plan, stages, time), describe_spikes(events, rates, chance, plan), describe_heart(events, heart),
    describe_oscillations(events, rates, plan), describe_coupling(coupling, stages), unit$sentence
  ))

  tv_progress(90, "Desenhando")
  if (length(plan$kinds)) {
    draw_rates(rates, plan)
    draw_course(events, plan, stages)
    tv_table("Taxa por canal e estágio", rates$table, paste(
      "As taxas contam só os minutos analisados de cada estágio, sem os trechos em que o canal ficou sem sinal."
    ))
    tv_table("Eventos", events_table(events, plan$control != "nao"), paste(
      "A razão diz quantas vezes o evento passou do seu limiar. A amplitude vai do ponto mais baixo ao mais alto, nas HFO",
      "dentro da sua banda."
    ))
  }
  if (!is.null(coupling)) {
    draw_coupling(coupling)
    tv_table("Acoplamento por canal", coupling$table, paste(
      "Fase da onda lenta em que o fuso é mais forte: 0° é o pico positivo, ±180° o vale. A força vai de 0, qualquer fase, a",
      "1, sempre a mesma. O p compara com fusos em qualquer ponto da janela e tem a correção de Holm para os canais. Um fuso",
      "entre duas ondas lentas conta uma vez só."
    ))
  }
  save_marks(events, coupling, recording, inputs$recording)
}

OSCILLATIONS <- list(ripple = c(80, 250), `ripple rápido` = c(250, 500))
WHOLE <- "todo o trecho"
UNSCORED <- "sem estágio"

# The stages may come first or second.
sort_inputs <- function(paths) {
  if (length(paths) < 2) return(list(recording = tv_file()))
  marks <- lapply(paths, function(path) {
    if (!tolower(tools::file_ext(path)) %in% c("csv", "tsv", "txt", "edf", "bdf")) return(NULL)
    tryCatch(tv_read_events(path), error = function(e) NULL)
  })
  staged <- which(vapply(marks, function(events) !is.null(events) && nrow(tv_sleep_stages(events)) > 0, NA))
  # A recording may have stages of its own, and the other file none that can be read.
  if (length(staged) == 1 && is_recording(paths[staged]) && !is_recording(paths[-staged])) staged <- NULL
  if (length(staged) == 0) {
    tv_fail(
      "Não encontrei estágios do sono no segundo arquivo. Chame-os W, N1, N2, N3 e R, ou como no EDF+ (“Sleep stage 2”), numa ",
      "tabela com as colunas onset, duration e trial_type."
    )
  }
  staged <- max(staged)
  list(recording = paths[-staged], stages = marks[[staged]])
}

is_recording <- function(path) {
  rate <- tv_param("taxa_amostragem")
  is.list(tryCatch(tv_open_signal(path, rate = if (rate > 0) rate), error = function(e) NULL))
}

# A mark "R" alone may also be a right hand.
own_stages <- function(recording) {
  stages <- tv_sleep_stages(recording$events)
  sure <- any(startsWith(stages$stage, "N")) || any(grepl("sleep stage", recording$events$label, ignore.case = TRUE))
  if (!sure) return(stages[0, ])
  tv_tell_events(recording)
  stages
}

# What is searched, where, and with which limits. "kinds" are the events to report, "pieces" the time that counts.
plan_of <- function(recording, stages) {
  rate <- recording$rate
  wanted <- tv_param("eventos")
  spikes <- wanted %in% c("tudo", "espicula", "espicula_hfo")
  bands <- if (wanted %in% c("tudo", "hfo", "espicula_hfo")) bands_within(rate, alone = wanted == "hfo")
  plan <- list(
    rate = rate, bands = bands, kinds = c(if (spikes) "espícula", names(bands)), coupling = wanted %in% c("tudo", "acoplamento"),
    control = tv_param("hfo_controle"), spike = spike_limits(rate), shortest = tv_param("espicula_dur_min_ms") / 1000,
    longest = tv_param("espicula_dur_max_ms") / 1000, deviations = tv_param("hfo_desvios"),
    brief = tv_param("hfo_dur_min_ms") / 1000, peaks = tv_param("hfo_picos_min"), reach = tv_param("acopl_janela_s"),
    sigma = c(tv_param("acopl_sigma_min"), tv_param("acopl_sigma_max"))
  )
  if (plan$shortest >= plan$longest) tv_fail("A duração mínima da espícula precisa ser menor do que a máxima. Troque as duas.")
  if (plan$sigma[1] >= plan$sigma[2]) tv_fail("A banda do fuso precisa começar abaixo de onde termina. Troque as duas frequências.")
  # Spikes are also searched to tell what is only their edge, in the bands of the oscillations and of the spindles.
  plan$search_spikes <- spikes || plan$coupling || (length(bands) > 0 && plan$control != "nao")
  plan$pieces <- pieces_of(recording, stages)
  if (plan$coupling && nrow(stages) > 0 && !any(plan$pieces$stage %in% c("N2", "N3"))) {
    sentence <- "O acoplamento se mede em N2 e N3, e o trecho analisado não tem nenhum dos dois."
    if (length(plan$kinds) == 0) tv_fail(sentence, " Escolha outros estágios ou outro trecho.")
    tv_warn(sentence)
    plan$coupling <- FALSE
  }
  plan
}

spike_limits <- function(rate) {
  low <- tv_param("espicula_banda_min")
  high <- tv_param("espicula_banda_max")
  reached <- floor(0.45 * rate)
  if (high > reached) {
    tv_warn(
      "A ", tv_number(rate, 6), " Hz a banda da espícula vai só até ", reached, " Hz, e não até ", tv_number(high), " Hz."
    )
    high <- reached
  }
  if (low >= high) {
    tv_fail("A banda da espícula iria de ", tv_number(low), " a ", tv_number(high), " Hz. Escolha um começo mais baixo.")
  }
  list(
    low = low, high = high, factor = tv_param("espicula_k"), window = tv_param("espicula_janela_s"),
    background = tv_param("espicula_limiar_modo")
  )
}

# The bands of oscillations that the recording is fast enough for.
bands_within <- function(rate, alone) {
  chosen <- OSCILLATIONS[switch(tv_param("hfo_banda"), ripple = 1, rapido = 2, ambos = 1:2)]
  reached <- vapply(chosen, function(band) band[2] <= 0.45 * rate, NA)
  if (!all(reached)) {
    lost <- chosen[!reached]
    sentence <- paste0(
      "O registro tem ", tv_number(rate, 6), " amostras por segundo; para ", tv_enumeration(paste0(
        names(lost), " (", vapply(lost, `[`, 0, 1), " a ", vapply(lost, `[`, 0, 2), " Hz)"
      )), " são precisas pelo menos ", ceiling(max(vapply(lost, `[`, 0, 2)) / 0.45), "."
    )
    if (alone && !any(reached)) tv_fail(sentence, " Use um registro mais rápido ou procure outros eventos.")
    tv_warn(sentence, " Essas HFO não foram procuradas.")
  }
  chosen[reached]
}

# The time that is analysed, cut by stage: from, to (s) and stage.
pieces_of <- function(recording, stages) {
  end <- recording$samples / recording$rate
  from <- 60 * tv_param("inicio_min")
  to <- if (tv_param("duracao_min") > 0) min(end, from + 60 * tv_param("duracao_min")) else end
  if (from >= end) {
    tv_fail("O registro dura ", tv_number(end / 60), " min, e a análise começaria depois. Escolha um início mais cedo.")
  }
  if (to - from < 10) tv_fail("O trecho analisado tem menos de 10 s, e isso não basta para conhecer o fundo. Escolha um mais longo.")
  wanted <- tv_param("estagios")
  if (nrow(stages) == 0) {
    if (wanted != "todos") {
      tv_warn(
        "Não há estágios do sono nem no registro nem num segundo arquivo: o trecho inteiro foi analisado, e não só os ",
        "estágios escolhidos."
      )
    }
    return(tv_cut_out(data.frame(from = from, to = to, stage = WHOLE), tv_bad_stretches(recording)))
  }
  gaps <- data.frame(from = c(from, stages$to), to = c(stages$from, to), stage = UNSCORED)
  pieces <- rbind(stages, gaps)
  pieces$from <- pmax(from, pieces$from)
  pieces$to <- pmin(to, pieces$to)
  kept <- switch(wanted,
    todos = c(tv_stage_names(), UNSCORED), vigilia = "W", nrem = c("N1", "N2", "N3"), n2n3 = c("N2", "N3"), rem = "R"
  )
  pieces <- tv_cut_out(pieces[pieces$to > pieces$from & pieces$stage %in% kept, ], tv_bad_stretches(recording))
  if (nrow(pieces) == 0) {
    tv_fail("O trecho analisado não tem os estágios escolhidos. Escolha outros, ou confira se os estágios são deste registro.")
  }
  pieces[order(pieces$from), ]
}

# What one process searches at a time: some ten minutes between two pauses of the recorder, of a few channels, which is
# faster than many at once. Blocks always begin at the same places, so that the chosen stages don't change the marks.
blocks_of <- function(recording, plan) {
  pieces <- plan$pieces
  stretches <- tv_stretches(recording)
  size <- ceiling(600 / plan$spike$window) * plan$spike$window
  count <- nrow(recording$channels)
  at_once <- max(4, floor(1.5e6 / (size * recording$rate)))
  groups <- split(seq_len(count), (seq_len(count) - 1) %/% at_once)
  blocks <- lapply(seq_len(nrow(stretches)), function(i) {
    least <- stretches$from[i]
    most <- stretches$to[i]
    starts <- least + size * seq(0, max(0, round((most - least) / size) - 1))
    ends <- c(starts[-1], most)
    used <- which(vapply(seq_along(starts), function(k) any(pieces$from < ends[k] & pieces$to > starts[k]), NA))
    unlist(lapply(used, function(k) {
      lapply(groups, function(channels) {
        list(channels = channels, from = starts[k], to = ends[k], least = least, most = most)
      })
    }), recursive = FALSE)
  })
  unname(unlist(blocks, recursive = FALSE))
}

# The events of a block, and where its channels had no signal. Times count from the recording's start.
find_events <- function(block, recording, plan) {
  rate <- plan$rate
  # Filters and backgrounds need something on both sides.
  margin <- ceiling(20 / plan$spike$window) * plan$spike$window
  from <- max(block$least, block$from - margin)
  first <- round(from * rate)
  count <- round(min(block$most, block$to + margin) * rate) - first
  signals <- without_silence(recording$read(recording$channels$column[block$channels], first, count), rate)
  own <- function(events, kind = NULL) {
    if (NROW(events) == 0) return(NULL)
    events$channel <- block$channels[events$channel]
    events$peak <- events$peak + from
    events$onset <- events$onset + from
    if (!is.null(kind)) events$kind <- kind
    events[events$peak >= block$from & events$peak < block$to, ]
  }
  spikes <- if (plan$search_spikes) own(do.call(tv_find_spikes, c(list(signals, rate), plan$spike)), "espícula")
  if (!is.null(spikes)) {
    # What lasts longer is a rhythm.
    spikes <- spikes[spikes$duration <= plan$longest, ]
    spikes$frequency <- rep(NA_real_, nrow(spikes))
  }
  oscillations <- lapply(names(plan$bands), function(kind) {
    band <- plan$bands[[kind]]
    own(tv_find_fast_oscillations(signals, rate, band[1], band[2], plan$deviations, plan$brief, plan$peaks), kind)
  })
  silence <- do.call(rbind, lapply(seq_along(block$channels), function(k) {
    runs <- rle(is.na(signals[, k]))
    to <- from + cumsum(runs$lengths) / rate
    lost <- data.frame(
      channel = block$channels[k], from = pmax(block$from, to - runs$lengths / rate), to = pmin(block$to, to)
    )
    lost[runs$values & lost$to > lost$from, ]
  }))
  list(
    events = do.call(rbind, c(list(spikes), oscillations)), lost = silence,
    waves = if (plan$coupling) own(tv_find_slow_waves(signals, rate, plan$sigma[1], plan$sigma[2], plan$reach))
  )
}

# An unplugged electrode repeats one value.
without_silence <- function(signals, rate) {
  signals[!is.finite(signals)] <- NA
  for (k in seq_len(ncol(signals))) {
    still <- diff(signals[, k]) == 0
    if (sum(still, na.rm = TRUE) < 0.5 * rate) next
    runs <- rle(still)
    runs$values <- !is.na(runs$values) & runs$values & runs$lengths >= 0.5 * rate
    still <- inverse.rle(runs)
    signals[c(still, FALSE) | c(FALSE, still), k] <- NA
  }
  signals
}

# A row for each channel and a column for each stage.
analysed_minutes <- function(pieces, lost, channels) {
  stages <- intersect(c(WHOLE, tv_stage_names(), UNSCORED), pieces$stage)
  minutes <- vapply(stages, function(stage) {
    own <- pieces[pieces$stage == stage, ]
    seconds <- own$to - own$from
    missing <- numeric(length(channels))
    if (NROW(lost)) {
      # How much of the stage lies before a time.
      before <- function(time) {
        ends <- cumsum(seconds)
        stats::approx(c(rbind(own$from, own$to)), c(rbind(ends - seconds, ends)), time, rule = 2, ties = mean)$y
      }
      missing <- tapply(before(lost$to) - before(lost$from), factor(lost$channel, seq_along(channels)), sum, default = 0)
    }
    pmax(0, sum(seconds) - as.vector(missing)) / 60
  }, numeric(length(channels)))
  matrix(minutes, length(channels), dimnames = list(channels, stages))
}

# The beats (s) that a channel of the file shows, whichever channels are analysed; NULL without such a channel.
heart_of <- function(recording) {
  channels <- recording$all
  own <- which(tv_types_of(channels) == "ECG")
  if (length(own) == 0) return(NULL)
  own <- channels[own[1], ]
  heart <- list(rate = own$rate, samples = own$samples, channels = own, read = recording$read, breaks = recording$breaks)
  tv_find_beats(heart)$time
}

# Which marks of a kind lie on beats, on the channels where more do than chance would put there.
on_beats <- function(events, heart) {
  found <- logical(nrow(events))
  if (length(heart) < 10) return(found)
  middles <- (heart[-1] + heart[-length(heart)]) / 2
  away <- abs(events$peak - heart[findInterval(events$peak, middles) + 1])
  near <- away <= BEAT_REACH
  chance <- min(1, 2 * BEAT_REACH / stats::median(diff(heart)))
  groups <- split(seq_len(nrow(events)), list(events$channel, events$kind), drop = TRUE)
  for (own in groups) {
    p <- stats::pbinom(sum(near[own]) - 1, length(own), chance, lower.tail = FALSE)
    if (p < 0.001 / length(groups)) found[own] <- near[own]
  }
  found
}

# How far (s) the mark of a beat may lie from its peak in the ECG.
BEAT_REACH <- 0.06

# The events to report, with their stage and amplitude, and which coincide with a beat or, of oscillations, with a spike.
judge <- function(events, plan, recording, unit, heart) {
  if (NROW(events) == 0) return(NULL)
  spike <- events$kind == "espícula"
  events$with_spike <- !spike & plan$control != "nao" & on_spike(events$channel, events$onset, events$duration, events[spike, ])
  events$stage <- tv_stage_at(plan$pieces, events$peak)
  fits <- !spike | events$duration >= plan$shortest
  events <- events[events$kind %in% plan$kinds & fits & !is.na(events$stage), ]
  if (nrow(events) == 0) return(NULL)
  events$amplitude <- events$height * unit$factor[events$channel]
  events$unit <- unit$unit[events$channel]
  events$label <- recording$channels$label[events$channel]
  events$with_beat <- on_beats(events, heart)
  events$counted <- !events$with_beat & !(events$with_spike & plan$control == "excluir")
  events[order(events$onset, events$channel), ]
}

# Whether things on channels, from "onset" on for "duration" seconds, fall on a spike there; 50 ms apart still counts.
on_spike <- function(channel, onset, duration, spikes) {
  found <- logical(length(channel))
  if (NROW(spikes) == 0) return(found)
  for (one in unique(channel)) {
    own <- which(channel == one)
    sharp <- spikes[spikes$channel == one, ]
    sharp <- sharp[order(sharp$onset), ]
    # The last spike that begins before the thing ends.
    before <- findInterval(onset[own] + duration[own] + 0.05, sharp$onset)
    ends <- c(-Inf, cummax(sharp$onset + sharp$duration))
    found[own] <- ends[before + 1] >= onset[own] - 0.05
  }
  found
}

# Where spindles lie on the highest quarter of each channel's slow waves, in N2 and N3 where stages are known. A spike
# with its slow wave would look like a spindle that keeps to its place.
measure_coupling <- function(waves, events, plan, recording, unit) {
  near <- logical(0)
  if (NROW(waves)) {
    waves <- waves[tv_stage_at(plan$pieces, waves$peak) %in% c("N2", "N3", WHOLE), ]
    # In the narrow band of the spindles a spike lasts half a second to each side.
    reach <- rep(plan$reach + 0.5, nrow(waves))
    near <- on_spike(waves$channel, waves$peak - reach, 2 * reach, events[events$kind == "espícula", ])
    waves <- waves[!near, ]
  }
  labels <- recording$channels$label
  waves <- do.call(rbind, lapply(seq_along(labels), function(channel) {
    own <- waves[waves$channel == channel, ]
    if (!NROW(own)) return(NULL)
    own <- own[own$height >= stats::quantile(own$height, 0.75), ]
    # One spindle may be the strongest around two waves, but it has chosen its place only once.
    own <- own[order(abs(own$delay)), ]
    own <- own[!duplicated(round(own$peak + own$delay, 3)), ]
    own[order(own$peak), ]
  }))
  count <- tabulate(waves$channel, length(labels))
  enough <- which(count >= LEAST_WAVES)
  found <- lapply(enough, function(channel) tv_phase_coupling(waves[waves$channel == channel, ]))
  values <- function(name) replace(rep(NA_real_, length(labels)), enough, vapply(found, `[[`, 0, name))
  height <- vapply(seq_along(labels), function(i) stats::median(waves$height[waves$channel == i]), 0)
  table <- data.frame(
    Canal = labels, `Ondas lentas` = count, `Fase do fuso (°)` = round(180 / pi * values("phase"), 1),
    `Força` = values("strength"), `Força por acaso` = values("chance"), p = stats::p.adjust(values("p"), "holm"),
    `Altura da onda lenta` = if (NROW(waves)) height * unit$factor else NA, Unidade = unit$unit, check.names = FALSE
  )
  # The strongest of those that chance doesn't explain: few waves easily seem to agree.
  list(
    table = table, waves = waves, with_spike = sum(near), best = if (length(enough)) which.max(table$`Força` + (table$p < 0.05))
  )
}

LEAST_WAVES <- 15

# How often the detector marks noise that has nothing but its own band: marks an hour and channel.
self_test <- function(plan) {
  set.seed(1)
  rate <- min(plan$rate, 4 * plan$spike$high)
  # Ten minutes at a time, without the ends, which the noise's own filter changes.
  kept <- round(rate) + seq_len(round(600 * rate))
  marks <- vapply(seq_len(SELF_TEST_HOURS), function(hour) {
    noise <- matrix(stats::rnorm(6 * (length(kept) + 2 * round(rate))), ncol = 6)
    noise <- tv_filter(noise, rate, plan$spike$low, plan$spike$high)[kept, ]
    events <- do.call(tv_find_spikes, c(list(noise, rate), plan$spike))
    sum(events$duration >= plan$shortest & events$duration <= plan$longest)
  }, 0)
  mean(marks)
}

SELF_TEST_HOURS <- 6

# The table of rates, and for each kind the rate of each channel over all its minutes and the channels' numbers, "ranked" with the
# most active first: of equally active ones that whose events are strongest.
count_rates <- function(events, time, plan) {
  grid <- expand.grid(stage = colnames(time), channel = rownames(time), stringsAsFactors = FALSE)
  minutes <- time[cbind(grid$channel, grid$stage)]
  table <- data.frame(Canal = grid$channel, `Estágio` = grid$stage, `Minutos analisados` = minutes, check.names = FALSE)
  rates <- ranked <- list()
  for (kind in plan$kinds) {
    own <- events[events$kind == kind & events$counted, ]
    count <- if (NROW(own)) {
      as.vector(table(factor(own$stage, colnames(time)), factor(own$label, rownames(time))))
    } else {
      numeric(nrow(grid))
    }
    name <- PLURALS[[kind]]
    table[[name]] <- count
    table[[paste(name, "por minuto")]] <- ifelse(minutes > 0, count / minutes, NA)
    rates[[kind]] <- colSums(matrix(count, ncol(time))) / rowSums(time)
    strength <- vapply(rownames(time), function(label) {
      max(0, stats::median(as.numeric(own$amplitude[own$label == label])), na.rm = TRUE)
    }, 0)
    ranked[[kind]] <- order(-rates[[kind]], -strength)
  }
  rates <- lapply(rates, function(values) stats::setNames(ifelse(is.finite(values), values, NA), rownames(time)))
  list(table = table[minutes > 0, ], by_channel = rates, ranked = ranked)
}

PLURALS <- c(`espícula` = "Espículas", ripple = "Ripples", `ripple rápido` = "Ripples rápidos")

tell_metrics <- function(rates, events, coupling) {
  for (kind in names(rates$by_channel)) {
    own <- rates$by_channel[[kind]]
    most <- rates$ranked[[kind]][1]
    tv_metric(
      paste(PLURALS[[kind]], "no canal mais ativo"), own[most], "por minuto",
      if (own[most] > 0) paste0(names(own)[most], "; a mediana dos canais é ", tv_number(stats::median(own, na.rm = TRUE)))
    )
  }
  if (!is.null(coupling$best)) {
    best <- coupling$table[coupling$best, ]
    tv_metric("Acoplamento onda lenta-fuso", round(best$`Força`, 3), description = paste0(
      best$Canal, ", de 0 a 1; ",
      if (best$p < 0.05) {
        paste("o fuso é mais forte", where_on_wave(best$`Fase do fuso (°)`), "da onda lenta")
      } else {
        "não mais do que o acaso daria"
      }
    ))
  }
}

describe_run <- function(recording, plan, stages, time) {
  silent <- rowSums(time) == 0
  time <- time[!silent, , drop = FALSE]
  minutes <- colSums(time) / nrow(time)
  c(
    paste0(
      tv_counted(nrow(time), "canal", "canais"), " a ", tv_number(recording$rate, 6), " Hz, ",
      tv_number(sum(minutes)), " min analisados", if (diff(range(rowSums(time))) > 0.01) " por canal, em média",
      if (nrow(stages)) paste0(": ", tv_enumeration(paste(tv_number(minutes), "min", names(minutes)))), "."
    ),
    if (any(silent)) paste0("Sem nenhum sinal: ", tv_enumeration(names(silent)[silent]), "."),
    if (nrow(stages) == 0) "Sem estágios do sono, há uma taxa só para o trecho inteiro."
  )
}

describe_spikes <- function(events, rates, chance, plan) {
  if (!"espícula" %in% plan$kinds) return(NULL)
  if (chance > 3) {
    tv_warn(
      "Com este limiar, um fundo sem nenhuma espícula já dá ", tv_number(chance), " marcas por hora e canal. Aumente-o, ou ",
      "desconte essa taxa."
    )
  }
  highest <- 60 * max(0, rates$by_channel$`espícula`, na.rm = TRUE)
  c(
    describe_kind("espícula", events, rates),
    paste0(
      "Autoteste: em ", SELF_TEST_HOURS, " h de ruído gaussiano de ", tv_number(plan$spike$low), " a ",
      tv_number(plan$spike$high), " Hz, sem nenhuma espícula, o detector marcou ", tv_number(chance, 2), " por hora (",
      tv_number(chance / 60, 2), " por minuto). ",
      if (highest > 0 && highest <= 3 * max(1, chance)) {
        "Nenhum canal passa claramente disso: todas as marcas podem ser do acaso."
      } else {
        "Um canal com taxa parecida não se distingue do acaso."
      }
    )
  )
}

# What may be the heart's among the marks.
describe_heart <- function(events, heart) {
  if (is.null(events)) return(NULL)
  by_channel <- split(events, factor(events$label, unique(events$label)))
  if (!is.null(heart)) {
    number <- vapply(by_channel, function(own) sum(own$with_beat), 0)
    number <- sort(number[number > 0], decreasing = TRUE)
    if (length(number) == 0) return(NULL)
    return(paste0(
      "Caem em batimentos do coração, mais do que o acaso poria ali, e por isso não contam: ",
      tv_listed(paste(number, "marcas em", names(number))), "."
    ))
  }
  pace <- vapply(by_channel, function(own) tv_heart_pace(own$peak[own$kind == "espícula"]), 0)
  pace <- pace[!is.na(pace)]
  if (length(pace) == 0) return(NULL)
  sentence <- paste0(
    "São suspeitas as espículas em ", tv_enumeration(names(pace)), ": vêm no ritmo de um coração, a uns ", tv_number(stats::median(pace), 2),
    " por minuto, e o registro não tem um canal de ECG para conferir."
  )
  tv_warn(sentence)
  sentence
}

describe_oscillations <- function(events, rates, plan) {
  unlist(lapply(names(plan$bands), function(kind) {
    own <- events[events$kind == kind, ]
    with_spike <- sum(own$with_spike)
    c(describe_kind(kind, events, rates), if (with_spike) {
      paste0(
        PLURALS[[kind]], " que coincidem com uma espícula: ", with_spike, " de ", nrow(own),
        if (plan$control == "excluir") ", fora da contagem", ". Podem ser só a sua borda, que ressoa no filtro: ",
        "confira-os no traçado."
      )
    })
  }))
}

describe_kind <- function(kind, events, rates) {
  own <- rates$by_channel[[kind]]
  name <- PLURALS[[kind]]
  if (!any(own > 0, na.rm = TRUE)) return(paste0(name, ": nenhum evento em nenhum canal."))
  most <- rates$ranked[[kind]][seq_len(min(3, sum(own > 0, na.rm = TRUE)))]
  paste0(
    name, ": ", sum(events$kind == kind & events$counted), " em ", sum(own > 0, na.rm = TRUE), " de ",
    tv_counted(sum(!is.na(own)), "canal", "canais"), ". Por minuto: ",
    tv_enumeration(paste(names(own)[most], tv_number(own[most]))), "."
  )
}

describe_coupling <- function(coupling, stages) {
  if (is.null(coupling)) return(NULL)
  if (is.null(coupling$best)) {
    return(paste0(
      "Acoplamento: nenhum canal tem ", LEAST_WAVES, " ondas lentas grandes", if (coupling$with_spike) " sem uma espícula perto",
      ", e com menos a fase não diz nada. Analise um trecho mais longo de sono."
    ))
  }
  table <- coupling$table
  sure <- which(table$p < 0.05)
  best <- table[coupling$best, ]
  c(
    if (length(sure)) {
      paste0(
        "Acoplamento: os fusos preferem uma fase da onda lenta em ", length(sure), " de ",
        tv_counted(sum(!is.na(table$p)), "canal", "canais"), " com ondas lentas suficientes. É mais firme em ", best$Canal,
        " (força ", tv_number(best$`Força`, 2), ", ", tv_p(best$p), "), a ", tv_number(best$`Fase do fuso (°)`), "°, ",
        where_on_wave(best$`Fase do fuso (°)`), "."
      )
    } else {
      "Acoplamento: em nenhum canal os fusos preferem uma fase da onda lenta mais do que o acaso daria."
    },
    if (coupling$with_spike) {
      paste0("Ondas lentas deixadas de fora, por terem perto uma espícula, que se parece com um fuso: ", coupling$with_spike, ".")
    },
    if (nrow(stages) == 0) {
      "Sem estágios, as ondas lentas vêm do trecho inteiro. Fora do sono N2 e N3 este acoplamento não tem sentido."
    }
  )
}

where_on_wave <- function(degrees) {
  if (abs(degrees) <= 30) return("perto do pico positivo")
  if (abs(degrees) >= 150) return("perto do vale")
  if (degrees < 0) "na subida do vale ao pico" else "na descida do pico ao vale"
}

# What makes microvolts of each channel; MEG and the like keep their own unit.
amplitude_unit <- function(recording) {
  declared <- recording$channels$unit
  electric <- which(!nzchar(declared) | !is.na(tv_microvolts(declared)))
  unit <- declared
  factor <- rep(1, length(declared))
  if (length(electric) == 0) return(list(unit = unit, factor = factor))
  found <- tv_voltage_unit(declared[electric], tv_active_amplitude(recording, electric), tv_param("unidade"))
  if (is.na(found$name)) {
    return(list(unit = unit, factor = factor, sentence =
      "O arquivo não declara a unidade do sinal, e a amplitude não parece de EEG em nenhuma: as amplitudes ficaram como estão."
    ))
  }
  unit[electric] <- "µV"
  factor[electric] <- found$factors
  list(unit = unit, factor = factor, sentence = paste0(
    "Unidade do sinal: ", found$name, ", ", found$source, ". Só as amplitudes dependem dela."
  ))
}

events_table <- function(events, examined) {
  if (is.null(events)) return(data.frame(Canal = character(0)))
  data.frame(
    `Início (s)` = round(events$onset, 4), `Duração (ms)` = round(1000 * events$duration, 1), Evento = events$kind,
    Canal = events$label, `Estágio` = events$stage, `Razão ao limiar` = events$ratio, Amplitude = events$amplitude,
    Unidade = events$unit, `Frequência (Hz)` = events$frequency,
    `Coincide com espícula` = ifelse(
      events$kind == "espícula" | !examined, NA, ifelse(events$with_spike, "sim", "não")
    ),
    `Coincide com batimento` = ifelse(events$with_beat, "sim", "não"), Contado = ifelse(events$counted, "sim", "não"), check.names = FALSE
  )
}

# A point for each kind of event on each channel's row.
draw_rates <- function(rates, plan) {
  values <- do.call(cbind, rates$by_channel)
  colours <- tv_palette(length(plan$kinds))
  tv_plot_rows("Taxa por canal", rowSums(values, na.rm = TRUE), "os canais com mais eventos", row = 0.15 + 0.1 * length(plan$kinds), function(shown) {
    values <- values[shown, , drop = FALSE]
    tv_legend(PLURALS[plan$kinds], colours, pch = 14 + seq_along(plan$kinds))
    tv_frame_rows(rownames(values), c(0, max(values, 0.1, na.rm = TRUE)), "Eventos por minuto")
    for (k in seq_along(plan$kinds)) {
      heights <- rev(seq_len(nrow(values))) + 0.22 * ((length(plan$kinds) + 1) / 2 - k)
      graphics::segments(0, heights, values[, k], heights, col = colours[k], lwd = 2)
      graphics::points(values[, k], heights, col = colours[k], pch = 14 + k, cex = 0.9)
    }
  })
}

# How often events come along the recording, under a strip of the stages.
draw_course <- function(events, plan, stages) {
  from <- min(plan$pieces$from)
  to <- max(plan$pieces$to)
  hours <- to - from > 7200
  unit <- if (hours) 3600 else 60
  widths <- c(10, 20, 30, 60, 120, 300, 600, 900, 1800, 3600)
  width <- widths[min(length(widths), findInterval((to - from) / 30, widths) + 1)]
  edges <- seq(from, to + width, by = width)
  edges <- edges[edges < to + width]
  # Only the chosen stages count; where there are none the lines break off.
  minutes <- vapply(seq_along(edges[-1]), function(i) {
    sum(pmax(0, pmin(plan$pieces$to, edges[i + 1]) - pmax(plan$pieces$from, edges[i]))) / 60
  }, 0)
  minutes[minutes < width / 600] <- NA
  counts <- vapply(plan$kinds, function(kind) {
    own <- events$peak[events$kind == kind & events$counted]
    tabulate(findInterval(own, edges), length(edges) - 1) / minutes
  }, numeric(length(edges) - 1))
  counts <- matrix(counts, ncol = length(plan$kinds))
  colours <- tv_palette(length(plan$kinds))
  tv_plot("Eventos ao longo do registro", {
    # The stages stand above, but are drawn last, with the margins that the rates needed.
    if (nrow(stages)) graphics::layout(matrix(2:1), heights = c(1, 2.2))
    tv_legend(PLURALS[plan$kinds], colours, lty = seq_along(plan$kinds))
    tv_frame(c(from, to) / unit, c(0, max(counts, 1, na.rm = TRUE)), if (hours) "Tempo (h)" else "Tempo (min)", "Eventos por minuto")
    for (k in seq_along(plan$kinds)) {
      graphics::lines(
        rep(pmin(edges, to) / unit, each = 2)[-c(1, 2 * length(edges))], rep(counts[, k], each = 2), col = colours[k], lwd = 2,
        lty = k
      )
    }
    if (nrow(stages)) {
      graphics::par(mar = replace(graphics::par("mar"), c(1, 3), c(0.3, 0.5)))
      tv_draw_stages(plan$pieces, c(from, to), unit)
    }
  }, paste0("Soma dos canais, em intervalos de ", if (width < 60) paste(width, "s") else paste(width / 60, "min"), "."))
}

# How often the strongest spindle falls on each part of the slow wave, on the channel that keeps to it most.
draw_coupling <- function(coupling) {
  if (is.null(coupling$best)) return(invisible())
  phase <- 180 / pi * coupling$waves$phase[coupling$waves$channel == coupling$best]
  edges <- seq(-180, 180, by = 20)
  share <- 100 * tabulate(findInterval(phase, edges, rightmost.closed = TRUE), length(edges) - 1) / length(phase)
  tv_plot("Onde o fuso é mais forte na onda lenta", {
    top <- max(share)
    tv_frame(
      c(-180, 180), c(0, 1.05 * top), "Fase da onda lenta", "Ondas lentas (%)", c(-180, -90, 0, 90, 180),
      c("vale", "subida", "pico", "descida", "vale")
    )
    graphics::rect(edges[-length(edges)] + 1, 0, edges[-1] - 1, share, col = tv_palette(1), border = NA)
    degrees <- -180:180
    graphics::lines(degrees, top * (0.5 + 0.45 * cos(degrees * pi / 180)), lwd = 2, col = tv_palette(2)[2])
  }, paste0("Canal ", coupling$table$Canal[coupling$best], ", ", length(phase), " ondas lentas; a curva é a forma da onda lenta."))
}

# Marks for the signal viewer, which groups them by what stands before the slash.
save_marks <- function(events, coupling, recording, path) {
  if (tv_param("salvar_marcacoes") && !is.null(events)) {
    kind <- ifelse(events$with_spike, paste(events$kind, "com espícula"), events$kind)
    kind <- ifelse(events$with_beat, paste(events$kind, "em batimento"), kind)
    tv_save_events("Marcações dos eventos", data.frame(
      onset = round(events$onset, 4), duration = round(events$duration, 4), label = paste0(kind, "/", events$label),
      canal = events$label, estagio = events$stage, razao_ao_limiar = signif(events$ratio, 4)
    ), path, paste0("Abra-as sobre o traçado para conferi-las.", if (nrow(events) > 20000) {
      paste0(" São ", nrow(events), ", e o visualizador mostra as 20000 primeiras: para ver todas, analise menos canais por vez.")
    }))
  }
  if (tv_param("salvar_marcacoes") && !is.null(coupling$best)) {
    waves <- coupling$waves[coupling$waves$channel == coupling$best, ]
    label <- recording$channels$label[coupling$best]
    tv_save_events("Marcações das ondas lentas", data.frame(
      onset = round(waves$onset, 4), duration = round(waves$duration, 4), label = paste0("onda lenta/", label),
      atraso_do_fuso = round(waves$delay, 3)
    ), path, paste0("As de ", label, ", onde o acoplamento é mais firme."), "ondas-lentas_events.tsv")
  }
  if (tv_param("exportar_szcore") && !is.null(events)) save_szcore(events, recording)
}

save_szcore <- function(events, recording) {
  events <- events[!events$with_beat, ]
  names <- c(`espícula` = "spike", ripple = "ripple", `ripple rápido` = "fast ripple")
  table <- data.frame(
    onset = round(events$onset, 4), duration = round(events$duration, 4), eventType = names[events$kind], confidence = "n/a",
    channels = events$label, dateTime = "n/a", recordingDuration = recording$samples / recording$rate
  )
  tv_save_tsv("Eventos com as colunas do SzCORE", table[order(table$onset), ], "eventos-szcore.tsv")
}

tv_run(analysis())
