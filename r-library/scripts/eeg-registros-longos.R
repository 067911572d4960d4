#' id: eeg-registros-longos
#' title: Registros longos: aEEG, densidade espectral e razão de supressão
#' summary: Resume horas de registro em três medidas por época: as margens do EEG integrado em
#'   amplitude (aEEG), o espectro ao longo do tempo e a razão de supressão (surto-supressão), com
#'   os surtos contados e os trechos suprimidos marcados no registro.
#' description: O cartão analisa uma derivação: um canal, ou a diferença entre dois. A supressão é definida por uma amplitude em µV, e por isso a unidade do sinal decide tudo: o resultado diz de onde ela veio. Confira-a antes de interpretar os números.
#' Trechos sem nenhum sinal, como um eletrodo solto que grava um valor parado, contam como perdidos, e não como suprimidos. Artefatos não são retirados: abra as marcações sobre o registro e confira os trechos que importam.
#' category: sinais
#' inputs: eeg, json, table | 1 | 1 | Registro contínuo (EDF/EDF+, BDF, BrainVision .vhdr,
#'   sinal.json convertido ou tabela CSV com um canal por coluna)
#' param: canal_a | Canal | column |  | help=O canal analisado, ou o primeiro do par. Vazio usa o
#'   primeiro canal de sinal cerebral do registro.
#' param: canal_b | Segundo canal do par | column |  | help=Opcional: com ele, o cartão analisa a
#'   diferença entre os dois canais. O traçado clássico do aEEG vem de um par que atravessa os dois
#'   hemisférios, como C3 e C4 ou P3 e P4.
#' param: unidade | Unidade do sinal | select | auto | options=auto:A declarada no arquivo; se não
#'   houver, decidida pela amplitude, v:Volts, mv:Milivolts, uv:Microvolts, help=A supressão e o
#'   aEEG são medidos em µV. O resultado sempre diz qual unidade foi usada e de onde ela veio.
#' param: medidas | Medidas | select | tudo | options=tudo:As três medidas, aeeg:Só o aEEG, dsa:Só
#'   a densidade espectral, supressao:Só a razão de supressão, help=O que calcular. A densidade
#'   espectral é a mais demorada, com um espectro por época.
#' param: epoca_s | Duração de cada época (s) | number | 60 | min=5, max=3600, step=5, help=O tempo
#'   que cada linha da tabela resume. 60 s é um meio-termo comum; épocas mais longas mantêm legível
#'   a tabela de um registro de muitas horas.
#' param: inicio_min | Início da análise (min) | number | 0 | min=0, step=1, help=Minuto do
#'   registro em que a análise começa.
#' param: duracao_min | Duração analisada (min) | number | 0 | min=0, step=1, help=Minutos
#'   analisados a partir do início escolhido; 0 vai até o fim do registro.
#' param: bs_limiar_uv | Limiar da supressão (µV) | number | 5 | min=0.1, max=100, step=0.5,
#'   help=Uma amostra do sinal filtrado conta como suprimida abaixo deste valor, para cima e para
#'   baixo de zero. 5 µV é o usual. Por ser absoluto, depende de a unidade do sinal estar certa.
#' param: bs_dur_min_s | Duração mínima da supressão (s) | number | 0.5 | min=0.1, max=60,
#'   step=0.1, help=O menor tempo seguido abaixo do limiar que conta como supressão; meio segundo é
#'   o usual. Um surto, entre duas supressões, precisa durar o mesmo. O EEG de baixa voltagem de
#'   alguém acordado também tem supressões e surtos por esta regra.
#' param: bs_banda_min | Passa-alta da supressão (Hz) | number | 0.5 | min=0.1, max=20, step=0.1,
#'   help=Sem ele, um desvio da linha de base de poucos µV manteria o sinal sempre acima do limiar,
#'   e a razão sairia zero.
#' param: bs_banda_max | Passa-baixa da supressão (Hz) | number | 30 | min=5, max=200, step=1,
#'   help=30 Hz deixam de fora o ruído dos músculos, que esconderia a supressão.
#' param: aeeg_banda_min | Início da banda do aEEG (Hz) | number | 2 | min=0.5, max=20, step=0.5,
#'   help=2 Hz é a borda de baixo do monitor clássico de função cerebral: abaixo dela entram suor,
#'   movimento e deriva dos eletrodos.
#' param: aeeg_banda_max | Fim da banda do aEEG (Hz) | number | 15 | min=5, max=100, step=1,
#'   help=15 Hz é a borda de cima do monitor clássico.
#' param: aeeg_percentil | Percentil das margens do aEEG | number | 5 | min=0, max=45, step=1,
#'   help=A margem inferior é este percentil das amplitudes da época, e a superior o seu complemento:
#'   5 dá os percentis 5 e 95. Com 0 as margens são o mínimo e o máximo, como no traçado clássico,
#'   e um só artefato decide a margem de uma época inteira.
#' param: aeeg_sub_s | Janela da amplitude do aEEG (s) | number | 0.5 | min=0.1, max=10, step=0.1,
#'   help=Em cada janela mede-se a amplitude de pico a pico; as margens da época são percentis
#'   dessas medidas. 0,5 s contém um ciclo inteiro da onda mais lenta da banda, de 2 Hz.
#' param: dsa_fmax | Frequência máxima do espectro (Hz) | number | 30 | min=5, max=500, step=5,
#'   help=O topo do eixo da figura e da tabela. Não passa de 45% da taxa de amostragem.
#' param: dsa_janela_s | Janela do espectro (s) | number | 4 | min=0.5, max=60, step=0.5,
#'   help=Duração de cada janela de Hann do espectro de Welch, que é a média das janelas da época,
#'   com meia sobreposição. 4 s separam 0,25 Hz.
#' param: salvar_tabela | Gravar a tabela completa | boolean | true | help=Um arquivo TSV com uma
#'   linha por época e todas as medidas calculadas, também o espectro, para outros programas ou
#'   para os lotes.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number | 0 | min=0, help=Só para tabelas CSV
#'   sem coluna do tempo; 0 usa a taxa do próprio registro.
#' tags: eeg, sinais, aEEG, registro longo, surto-supressão, monitorização
#' estimatedTime: menos de um minuto
#' tempoLimiteMin: 60
#' references: Maynard D, Prior PF, Scott DF. Device for continuous monitoring of cerebral activity in resuscitated patients. Br Med J. 1969;4(5682):545-546.
#' references: Rampil IJ. A primer for EEG signal processing in anesthesia. Anesthesiology. 1998;89(4):980-1002.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  recording <- tv_chosen_signal()
  rate <- recording$rate
  derivation <- tv_chosen_derivation(recording$channels)
  derivation$lost <- paste0("um canal fica parado ou falta", if (length(derivation$channels) == 2) ", ou os dois mostram o mesmo")
  span <- tv_chosen_span(recording, 10)
  unit <- decide_unit(recording, derivation, span)
  wanted <- function(measure) tv_param("medidas") %in% c("tudo", measure)
  # A recording shorter than an epoch is one.
  epoch <- min(tv_param("epoca_s"), span$samples / rate)
  settings <- list(
    epoch = epoch,
    aeeg = if (wanted("aeeg")) {
      list(
        band = c(tv_param("aeeg_banda_min"), tv_param("aeeg_banda_max")), window = tv_param("aeeg_sub_s"),
        percentile = tv_param("aeeg_percentil")
      )
    },
    suppression = if (wanted("supressao")) {
      list(
        band = c(tv_param("bs_banda_min"), tv_param("bs_banda_max")), threshold = tv_param("bs_limiar_uv"),
        least = tv_param("bs_dur_min_s")
      )
    },
    spectrum = if (wanted("dsa")) {
      list(window = tv_param("dsa_janela_s"), highest = min(tv_param("dsa_fmax"), 0.45 * rate))
    }
  )
  longest <- max(settings$aeeg$window, settings$spectrum$window, 0)
  if (longest > epoch) {
    tv_fail(
      "Uma janela de ", tv_number(longest), " s não cabe em uma época de ", tv_number(epoch), " s. Use épocas mais longas."
    )
  }
  if (wanted("aeeg") && settings$aeeg$window * settings$aeeg$band[1] < 1) {
    tv_warn(
      "A janela da amplitude do aEEG não contém um ciclo inteiro da onda mais lenta da banda, e as margens saem baixas. Use ",
      "janelas de ", tv_number(1 / settings$aeeg$band[1]), " s ou mais."
    )
  }

  columns <- recording$channels$column[derivation$channels]
  good <- tv_good_samples(recording)
  trends <- tv_trends(
    function(from, count) {
      data <- recording$read(columns, span$first + from, count) * rep(unit$factors, each = count)
      data[!good[span$first + from + seq_len(count)], ] <- NA
      data
    },
    span$samples, rate, epoch, tv_pause_edges(recording, span$first) - 1, settings$aeeg, settings$suppression,
    settings$spectrum, function(share) tv_progress(5 + 80 * share, "Medindo as épocas")
  )
  epochs <- trends$epochs
  if (all(epochs$present < epoch * rate / 2)) {
    tv_fail(
      "Em nenhuma época a derivação ", derivation$name, " tem sinal por metade do tempo: ", derivation$lost, ". Escolha outros ",
      "canais, ou épocas mais curtas."
    )
  }
  epochs$edge <- if (wanted("dsa")) edge_frequency(trends)
  table <- describe_epochs(epochs, span$first, rate)

  write_metrics(trends, epochs)
  tv_text("Resultado", report(derivation, unit, trends, epochs, settings, span$first, rate))

  tv_progress(88, "Desenhando")
  axis <- time_axis(epochs, span$first, rate)
  if (wanted("aeeg")) draw_aeeg(epochs, axis, settings$aeeg)
  if (wanted("dsa")) draw_spectra(trends, epochs, axis)
  if (wanted("supressao")) draw_suppression(epochs, axis)
  tv_table("Medidas por época", table, paste0(
    "Épocas com menos da metade do tempo com sinal ficam sem medidas.",
    if (wanted("dsa")) " Abaixo da frequência de borda estão 95% da potência a partir de 0,5 Hz."
  ))
  save_marks(trends, span$first, rate)
  if (tv_param("salvar_tabela")) save_table(table, trends)
}

# What leads from each channel's unit to µV, and a sentence that says how it was decided.
decide_unit <- function(recording, derivation, span) {
  declared <- recording$channels$unit[derivation$channels]
  typical <- tv_active_amplitude(recording, derivation$channels, span$first, span$samples)
  if (!any(typical > 0, na.rm = TRUE)) {
    tv_fail("A derivação ", derivation$name, " não tem sinal no trecho escolhido. Escolha outros canais ou outro trecho.")
  }
  unit <- tv_voltage_unit(declared, typical, tv_param("unidade"))
  if (is.na(unit$name)) {
    tv_fail(
      "O arquivo não declara uma unidade de tensão, e a amplitude não parece de EEG em nenhuma. Escolha a unidade do sinal."
    )
  }
  told <- tv_microvolts(declared)
  if (tv_param("unidade") != "auto" && any(told != unit$factors, na.rm = TRUE)) {
    tv_warn("O arquivo declara ", tv_enumeration(unique(declared)), ", e a análise usou ", unit$name, ", como você escolheu.")
  }
  if (tv_param("unidade") == "auto" && all(is.na(told))) {
    tv_warn(
      "A unidade do sinal foi decidida pela amplitude. Se estiver errada, o aEEG e a supressão também estão: confira-a."
    )
  }
  size <- max(typical * unit$factors, na.rm = TRUE)
  if (size < 0.5 || size > 500) {
    tv_warn(
      "Com esta unidade, a amplitude do sinal seria de ", tv_number(size), " µV, o que não parece EEG. Confira a unidade: o ",
      "aEEG e a supressão dependem dela."
    )
  }
  list(factors = unit$factors, sentence = paste0("Unidade do sinal: ", unit$name, ", ", unit$source, "."))
}

# The frequency below which 95 % of each epoch's power lies.
edge_frequency <- function(trends) {
  counted <- tv_in_band(trends$frequency, 0.5, Inf)
  frequency <- trends$frequency[counted]
  apply(trends$power[counted, , drop = FALSE], 2, function(power) {
    if (anyNA(power)) NA else frequency[which(cumsum(power) >= 0.95 * sum(power))[1]]
  })
}

describe_epochs <- function(epochs, first, rate) {
  columns <- c(
    present = "Tempo com sinal (s)", lower = "aEEG, margem inferior (µV)", upper = "aEEG, margem superior (µV)",
    edge = "Frequência de borda (Hz)", ratio = "Razão de supressão (%)", bursts = "Surtos",
    burst_length = "Duração média dos surtos (s)"
  )
  epochs$present <- epochs$present / rate
  table <- epochs[intersect(names(columns), names(epochs))]
  names(table) <- columns[names(table)]
  data.frame(`Início (s)` = (first + epochs$from) / rate, table, check.names = FALSE)
}

write_metrics <- function(trends, epochs) {
  middle <- function(values) stats::median(values, na.rm = TRUE)
  if (!is.null(epochs$ratio)) tv_metric("Razão de supressão", suppressed_share(trends), "%", "De todo o tempo com sinal")
  if (!is.null(epochs$lower)) {
    tv_metric("Margem inferior do aEEG", middle(epochs$lower), "µV", "Mediana das épocas")
    tv_metric("Margem superior do aEEG", middle(epochs$upper), "µV", "Mediana das épocas")
  }
  if (!is.null(epochs$edge)) tv_metric("Frequência de borda", middle(epochs$edge), "Hz", "Mediana das épocas")
  tv_metric("Tempo sem sinal", lost_share(epochs), "%")
}

suppressed_share <- function(trends) {
  100 * sum(trends$suppressed$to - trends$suppressed$from) / sum(trends$epochs$present)
}

lost_share <- function(epochs) 100 * (1 - sum(epochs$present) / max(epochs$to))

report <- function(derivation, unit, trends, epochs, settings, first, rate) {
  middle <- function(values) tv_number(stats::median(values, na.rm = TRUE))
  percentile <- settings$aeeg$percentile
  lost <- sum(trends$lost$to - trends$lost$from) / rate
  c(
    paste0(
      "Derivação ", derivation$name, ", ", tv_duration(max(epochs$to) / rate), " em ", tv_counted(nrow(epochs), "época", "épocas"),
      " de ", tv_number(settings$epoch, 4), " s. ", unit$sentence
    ),
    if (!is.null(settings$suppression)) describe_suppression(trends, epochs, settings$suppression, first, rate),
    if (!is.null(settings$aeeg)) {
      paste0(
        "aEEG: a margem inferior é de ", middle(epochs$lower), " µV e a superior de ", middle(epochs$upper),
        " µV (medianas das épocas), ",
        if (percentile > 0) {
          paste0("nos percentis ", tv_number(percentile), " e ", tv_number(100 - percentile))
        } else {
          "no mínimo e no máximo"
        },
        " da amplitude de pico a pico."
      )
    },
    if (!is.null(settings$spectrum)) {
      paste0(
        "Espectro: 95% da potência entre 0,5 e ", tv_number(settings$spectrum$highest), " Hz está abaixo de ",
        middle(epochs$edge), " Hz (mediana das épocas)."
      )
    },
    if (lost > 1) {
      paste0(
        "Sem sinal: ", tv_duration(lost), ". São trechos em que ", derivation$lost, "; contam como perdidos, e não como suprimidos."
      )
    }
  )
}

describe_suppression <- function(trends, epochs, settings, first, rate) {
  share <- suppressed_share(trends)
  rule <- paste0("abaixo de ", tv_number(settings$threshold), " µV por pelo menos ", tv_number(settings$least), " s.")
  if (share == 0) return(paste("Supressão: nenhuma. A amplitude nunca fica", rule))
  worst <- which.max(epochs$ratio)
  with_bursts <- epochs[which(epochs$bursts > 0), ]
  paste0(
    "Supressão: ", tv_number(share), "% do tempo com sinal fica ", rule, " O máximo é de ", tv_number(epochs$ratio[worst]),
    "%, na época que começa ", tv_duration((first + epochs$from[worst]) / rate), " depois do início do registro.",
    if (nrow(with_bursts)) {
      paste0(
        " Entre as supressões há ", tv_counted(sum(with_bursts$bursts), "surto", "surtos"), ", de ",
        tv_number(stats::weighted.mean(with_bursts$burst_length, with_bursts$bursts)), " s em média. Um EEG de baixa voltagem ",
        "de alguém acordado também tem surtos assim: veja no traçado se são de surto-supressão."
      )
    }
  )
}

# Where epochs begin and end on the time axis, which counts from the beginning of the recording.
time_axis <- function(epochs, first, rate) {
  hours <- (first + max(epochs$to)) / rate > 3 * 3600
  scale <- rate * if (hours) 3600 else 60
  list(
    from = (first + epochs$from) / scale, to = (first + epochs$to) / scale,
    title = paste0("Tempo desde o início do registro (", if (hours) "h" else "min", ")")
  )
}

# An empty plot over time, with grey where an epoch has no measures.
frame_over_time <- function(axis, missing, ylim, ylab, marks = pretty(ylim), labels = tv_number(marks), right = 1.2) {
  graphics::par(mar = replace(graphics::par("mar"), 4, right))
  graphics::plot.new()
  graphics::plot.window(c(axis$from[1], max(axis$to)), ylim, xaxs = "i", yaxs = "i")
  grid <- grDevices::adjustcolor(graphics::par("fg"), 0.13)
  graphics::abline(h = marks, col = grid, lwd = 1)
  if (any(missing)) graphics::rect(axis$from[missing], ylim[1], axis$to[missing], ylim[2], col = grid, border = NA)
  graphics::axis(2, marks, labels, lwd = 0)
  times <- pretty(c(axis$from[1], max(axis$to)))
  graphics::axis(1, times, tv_number(times), lwd = 0, lwd.ticks = 1)
  tv_axis_titles(axis$title, ylab)
}

GREY <- "Em cinza, épocas sem sinal por mais da metade do tempo."

draw_aeeg <- function(epochs, axis, settings) {
  # Linear up to 10 µV, so that a low margin can be read, and logarithmic above.
  height <- function(amplitude) ifelse(amplitude <= 10, amplitude / 10, 1 + log10(pmax(amplitude, 10) / 10))
  missing <- is.na(epochs$upper)
  top <- max(100, epochs$upper, na.rm = TRUE)
  marks <- c(0, 5, 10, 25, 50, 100, 250, 500, 1000, 2500, 5000)
  marks <- marks[marks <= top]
  tv_plot("aEEG", {
    frame_over_time(
      axis, missing, c(0, height(top)), "µV, linear até 10 e log acima", height(marks), tv_number(marks, 4)
    )
    graphics::rect(
      axis$from, height(epochs$lower), axis$to, height(epochs$upper), border = NA,
      col = grDevices::adjustcolor(tv_palette(1), 0.55)
    )
    for (margin in list(epochs$lower, epochs$upper)) {
      graphics::segments(axis$from, height(margin), axis$to, height(margin), col = tv_palette(1), lwd = 1.5, lend = 1)
    }
  }, paste0(
    "A faixa vai da margem inferior à superior da amplitude de pico a pico, de ", tv_number(settings$band[1]), " a ",
    tv_number(settings$band[2]), " Hz. O eixo é linear até 10 µV e logarítmico acima.", if (any(missing)) paste0(" ", GREY)
  ), height = 4)
}

draw_spectra <- function(trends, epochs, axis) {
  shown <- trends$frequency > 0
  decibels <- 10 * log10(pmax(trends$power[shown, , drop = FALSE], 1e-12))
  frequency <- trends$frequency[shown]
  reach <- stats::quantile(decibels, c(0.02, 0.99), na.rm = TRUE, names = FALSE)
  if (diff(reach) < 1) reach <- mean(reach) + c(-0.5, 0.5)
  colours <- grDevices::hcl.colors(100, "viridis")
  place <- 1 + floor(99.99 * pmin(pmax((decibels - reach[1]) / diff(reach), 0), 1))
  picture <- matrix(colours[place], length(frequency))[rev(seq_along(frequency)), , drop = FALSE]
  top <- max(frequency)
  tv_plot("Densidade espectral ao longo do tempo", {
    frame_over_time(axis, is.na(epochs$edge), c(0, top), "Frequência (Hz)", right = 5)
    width <- axis$to[1] - axis$from[1]
    # The last epoch may be shorter than its column.
    graphics::clip(axis$from[1], max(axis$to), 0, top)
    graphics::rasterImage(picture, axis$from[1], 0, axis$from[1] + width * ncol(picture), top, interpolate = FALSE)
    steps <- list(x = c(rbind(axis$from, axis$to)), y = rep(epochs$edge, each = 2))
    graphics::lines(steps, col = graphics::par("fg"), lwd = 4)
    graphics::lines(steps, col = "white", lwd = 1.8)
    tv_draw_colour_bar(colours, reach, "dB")
  }, paste0(
    "Potência em dB (µV²/Hz). A linha branca é a frequência de borda, com 95% da potência abaixo dela.",
    if (any(epochs$ratio > 50, na.rm = TRUE)) " Em épocas quase todas suprimidas ela só mede o ruído.",
    if (anyNA(epochs$edge)) paste0(" ", GREY)
  ), height = 4)
}

draw_suppression <- function(epochs, axis) {
  missing <- is.na(epochs$ratio)
  tv_plot("Razão de supressão", {
    frame_over_time(axis, missing, c(0, 100), "Tempo suprimido (%)", seq(0, 100, 25))
    graphics::rect(axis$from, 0, axis$to, epochs$ratio, col = tv_palette(1), border = NA)
  }, if (any(missing)) GREY, height = 3.4)
}

# Suppressed and lost stretches, in seconds of the whole recording.
save_marks <- function(trends, first, rate) {
  lost <- trends$lost[trends$lost$to - trends$lost$from > 1, ]
  runs <- rbind(trends$suppressed, lost)
  if (nrow(runs) == 0) return(invisible())
  marks <- data.frame(
    onset = round((first + runs$from) / rate, 4), duration = round((runs$to - runs$from) / rate, 4),
    label = rep(c("supressão", "sem sinal"), c(nrow(runs) - nrow(lost), nrow(lost)))
  )
  tv_save_events(
    "Supressões marcadas", marks, tv_file(), "Abra sobre o registro para conferir os trechos suprimidos e os sem sinal."
  )
}

save_table <- function(table, trends) {
  if (!is.null(trends$power)) {
    power <- t(trends$power[-1, , drop = FALSE])
    colnames(power) <- paste0("Potência em ", tv_number(trends$frequency[-1], 5), " Hz (µV²/Hz)")
    table <- cbind(table, power)
  }
  about <- "Uma linha por época com todas as medidas, também o espectro."
  tv_save_tsv("Tabela completa", table, "medidas-por-epoca.tsv", about, over = NA)
}

tv_run(analysis())
