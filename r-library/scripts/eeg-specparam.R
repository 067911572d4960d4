#' id: eeg-specparam
#' title: Separação aperiódica e periódica do espectro (specparam)
#' summary: Separa, à maneira do FOOOF, o espectro de cada canal em um fundo que cai com a
#'   frequência (nível, joelho e expoente 1/f) e em picos, os ritmos, e deixa fora dos resumos os
#'   canais em que o modelo não serve.
#' description: A potência de uma banda, como alfa, soma o ritmo e o fundo. Se o fundo muda, a banda parece mudar sem que o ritmo mude. Este cartão mede os dois em separado: o desfecho de cada canal é o expoente aperiódico, e os picos dizem onde há ritmos.
#' Um expoente só se compara com outro medido na mesma faixa de frequências e com o mesmo modo. O cartão não limpa o registro: músculo achata o espectro nas frequências altas, e piscadas o levantam nas baixas.
#' category: sinais
#' inputs: eeg, json, table | 1 | 1 | Registro de M/EEG (EDF, BDF ou BrainVision .vhdr), sinal
#'   convertido (sinal.json) ou tabela com um canal por coluna
#' param: faixa_min_hz | Início da faixa (Hz) | number | 2 | min=0, max=500, step=0.5, help=O
#'   ajuste começa aqui. Fique acima da região em que o filtro passa-alta do registro age. A faixa
#'   faz parte do resultado: expoentes de faixas diferentes não se comparam.
#' param: faixa_max_hz | Fim da faixa (Hz) | number | 40 | min=1, max=1000, step=1, help=Fique
#'   abaixo da metade da taxa de amostragem e, de preferência, abaixo da rede elétrica (50 ou 60
#'   Hz) e de qualquer notch: o buraco que um notch deixa mudaria o expoente.
#' param: modo_aperiodico | Forma do fundo | select | fixo | options=fixo:Sem joelho: nível e
#'   expoente, joelho:Com joelho: nível, joelho e expoente, help=Sem joelho, o fundo é uma reta
#'   quando potência e frequência estão em logaritmos, e o expoente é a sua inclinação com o sinal
#'   trocado. O joelho serve para faixas largas, como 1 a 100 Hz, em que o espectro se curva.
#' param: canais | Canais | columns |  | help=Canais analisados, separados por vírgula, como “O1,
#'   O2”. Vazio analisa todos; em uma tabela, todas as colunas numéricas menos a do tempo.
#' param: canais_incluidos | Canais incluídos | select | cerebrais | options=cerebrais:Só os canais
#'   de sinal cerebral, todos:Todos os canais do arquivo, help=Vale para registros, quando nenhum
#'   canal foi escolhido. Oximetria, marcadores e cintas respiratórias teriam um expoente sem
#'   sentido.
#' param: evento_rotulo | Evento analisado | string |  | help=Analisa só os trechos marcados com
#'   este evento, por exemplo “olhos_fechados”. Cada trecho contínuo entra por si, e os espectros
#'   são combinados pelo número de segmentos de cada um. Vazio analisa o registro inteiro.
#' param: arquivo_eventos | Arquivo de eventos | string |  | help=Caminho de um arquivo que
#'   substitui os eventos do registro: events.tsv do BIDS (onset em segundos, duration,
#'   trial_type), .vmrk do BrainVision ou CSV com as mesmas colunas. Vazio usa os eventos do
#'   próprio registro.
#' param: r2_minimo | R² mínimo | number | 0.9 | min=0, max=1, step=0.01, help=Abaixo dele o canal
#'   é marcado como inutilizável, sai das medianas e aparece pelo nome no resultado.
#' param: max_picos | Máximo de picos por canal | integer | 6 | min=0, max=20, help=Um ritmo real
#'   raramente pede mais do que alguns. Muitos picos começam a descrever o ruído.
#' param: altura_min_pico | Altura mínima de um pico | number | 0.05 | min=0, max=5, step=0.05,
#'   help=Acima do fundo, em log10 da potência: 0,05 é cerca de 12% a mais de potência, e 0,3 cerca
#'   do dobro.
#' param: limiar_pico_dp | Limiar de um pico (desvios-padrão) | number | 2.5 | min=0, max=10,
#'   step=0.1, help=Um pico só é aceito se for mais alto que este múltiplo do desvio-padrão do que
#'   resta do espectro sem o fundo. Com 2 entram mais picos do acaso; com 3 perdem-se ritmos largos
#'   e baixos.
#' param: largura_min_hz | Largura mínima de um pico (Hz) | number | 0.5 | min=0.05, max=50,
#'   step=0.1, help=Desvio-padrão da curva de Gauss. Precisa ser maior que a resolução do espectro,
#'   que é 1 dividido pela duração do segmento.
#' param: largura_max_hz | Largura máxima de um pico (Hz) | number | 4 | min=0.1, max=100,
#'   step=0.5, help=Desvio-padrão da curva de Gauss. Se for alta demais, um pico largo toma para si
#'   parte da inclinação do fundo.
#' param: refino_conjunto | Refinar tudo em conjunto | boolean | true | help=Depois do ajuste por
#'   etapas, ajusta o fundo e os picos ao mesmo tempo. Em espectros simulados, só assim o expoente
#'   saiu certo até a segunda casa decimal. Desligado, vale exatamente o procedimento por etapas de
#'   referência.
#' param: janela_seg | Duração de cada segmento (s) | number | 4 | min=0.5, max=60, step=0.5,
#'   help=Segmentos longos separam frequências próximas (4 s separam 0,25 Hz); os curtos são mais
#'   numerosos e dão médias mais estáveis.
#' param: sobreposicao | Sobreposição dos segmentos | number | 0.5 | min=0, max=0.9, step=0.05,
#'   help=Fração de um segmento repetida no seguinte. Com 0,5, cada amostra pesa quase igual no
#'   resultado.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number |  | min=1, help=Só para tabelas sem
#'   coluna do tempo. Registros trazem a própria taxa; se for diferente da informada aqui, o
#'   resultado avisa.
#' param: coluna_tempo | Coluna do tempo | column |  | help=Só para tabelas: a coluna com o tempo
#'   de cada amostra, em segundos. Fica fora dos canais e serve para conferir a taxa de amostragem.
#' tags: eeg, ieeg, meg, espectro, sinais, aperiódico, expoente 1/f
#' estimatedTime: poucos segundos
#' references: Donoghue T, Haller M, Peterson EJ, et al. Parameterizing neural power spectra into periodic and aperiodic components. Nat Neurosci. 2020;23(12):1655-1665.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  recording <- tv_in_microvolts(tv_chosen_signal())
  range <- checked_range(recording$rate)
  stretches <- tv_stretches(recording, tv_param("evento_rotulo"))
  spectrum <- tv_recording_spectrum(
    recording, stretches, tv_param("janela_seg"), tv_param("sobreposicao"), progress = c(5, 70)
  )
  # The power at 0 Hz is the mean, which has no logarithm to speak of.
  fitted <- tv_in_band(spectrum$frequency, range[1], range[2], through = TRUE) & spectrum$frequency > 0
  frequency <- spectrum$frequency[fitted]
  power <- spectrum$power[fitted, , drop = FALSE]
  alive <- spectrum$segments > 0 & colSums(power > 0) %in% length(frequency)
  if (!any(alive)) tv_fail("Todos os canais estão sem sinal. Confira o registro e os canais escolhidos.")
  if (max(spectrum$segments) < 10) {
    tv_warn(
      "O espectro é a média de só ", tv_counted(max(spectrum$segments), "segmento", "segmentos"), ", e por isso é irregular. ",
      "Para um expoente mais estável, use um trecho mais longo ou segmentos mais curtos."
    )
  }

  fits <- lapply(which(alive), function(channel) {
    tv_progress(70 + 20 * channel / length(alive), "Separando os espectros")
    tv_aperiodic(
      frequency, power[, channel], tv_param("modo_aperiodico") == "joelho",
      c(tv_param("largura_min_hz"), tv_param("largura_max_hz")), tv_param("max_picos"), tv_param("altura_min_pico"),
      tv_param("limiar_pico_dp"), tv_param("refino_conjunto")
    )
  })
  table <- describe_channels(recording, spectrum$segments, alive, fits)
  used <- table$`Situação` == "usado"
  warn_of_misfits(frequency, log10(power[, alive, drop = FALSE]), fits, table[used, ])

  tv_metric(
    "Expoente aperiódico", stats::median(table$Expoente[used]),
    description = paste0("Mediana dos canais, de ", tv_number(range[1]), " a ", tv_number(range[2]), " Hz")
  )
  tv_metric("Canais inutilizáveis", sum(!used), description = if (!all(used)) paste(table$Canal[!used], collapse = ", "))
  tv_metric("R² mediano", stats::median(table$`R²`, na.rm = TRUE))
  peaks <- list_peaks(table, alive, fits)
  tv_text("Resultado", report(recording, stretches, range, table, peaks))

  tv_progress(92, "Desenhando")
  draw_fits(frequency, log10(power[, alive, drop = FALSE]), fits, table[alive, ])
  if (any(used)) draw_exponents(table[used, ])
  tv_table("Parte aperiódica por canal", table, paste0(
    "Nível e erro em log10 da potência. Faixa de ", tv_number(range[1]), " a ", tv_number(range[2]),
    " Hz. O segundo expoente é o dos dois terços mais baixos dela."
  ))
  tv_table("Picos por canal", peaks, paste0(
    "A altura é a diferença para o fundo em log10 da potência, e a largura o desvio-padrão da curva de Gauss. Um pico que não é ",
    "claro pode vir da irregularidade do espectro ou, se tem a largura máxima, de uma curva do fundo. O que ainda sobe na borda ",
    "da faixa não conta como pico.",
    if (!tv_param("refino_conjunto")) " Sem o refino em conjunto, um só ritmo pode aparecer como vários picos que se tocam."
  ))
}

# The range of the fit, once the parameters go with each other and with the recording.
checked_range <- function(rate) {
  range <- c(tv_param("faixa_min_hz"), tv_param("faixa_max_hz"))
  widths <- c(tv_param("largura_min_hz"), tv_param("largura_max_hz"))
  resolution <- 1 / tv_param("janela_seg")
  if (range[2] >= rate / 2) {
    tv_fail(
      "Com ", tv_number(rate, 6), " amostras por segundo, o espectro termina em ", tv_number(rate / 2, 6), " Hz. Termine a ",
      "faixa antes disso."
    )
  }
  if (diff(range) < 20 * resolution) {
    tv_fail(
      "De ", tv_number(range[1]), " a ", tv_number(range[2]), " Hz há poucas frequências para separar o espectro. Escolha ",
      "uma faixa de pelo menos ", tv_number(20 * resolution), " Hz, ou segmentos mais longos."
    )
  }
  if (widths[1] <= resolution) {
    tv_fail(
      "Segmentos de ", tv_number(tv_param("janela_seg")), " s separam ", tv_number(resolution), " Hz, e a largura mínima de ",
      "um pico precisa ser maior que isso. Aumente a largura mínima, ou use segmentos mais longos."
    )
  }
  if (widths[1] >= widths[2]) tv_fail("A largura mínima de um pico precisa ser menor que a máxima. Corrija uma das duas.")
  range
}

describe_channels <- function(recording, segments, alive, fits) {
  of <- function(value) replace(rep(NA_real_, length(alive)), alive, vapply(fits, value, 0))
  r2 <- of(function(fit) fit$r2)
  units <- recording$units
  units[!nzchar(units)] <- "unidade"
  same <- length(unique(units)) == 1
  table <- data.frame(
    Canal = recording$channels$label,
    `Situação` = ifelse(!alive, "sem sinal", ifelse(r2 >= tv_param("r2_minimo"), "usado", "ajuste ruim")),
    Expoente = of(function(fit) fit$exponent), `Expoente em 2/3 da faixa` = of(function(fit) fit$lower_exponent),
    `Nível` = of(function(fit) fit$offset), check.names = FALSE
  )
  if (same) names(table)[5] <- paste0("Nível (log10 de ", units[1], "²/Hz)") else table$Unidade <- paste0(units, "²/Hz")
  if (tv_param("modo_aperiodico") == "joelho") {
    table$Joelho <- of(function(fit) fit$knee)
    table$`Joelho (Hz)` <- of(function(fit) fit$bend)
  }
  table$`R²` <- r2
  table$Erro <- of(function(fit) fit$error)
  table$Picos <- of(function(fit) nrow(fit$peaks))
  table$Segmentos <- segments
  table
}

list_peaks <- function(table, alive, fits) {
  peaks <- lapply(fits, `[[`, "peaks")
  all <- do.call(rbind, peaks)
  data.frame(
    Canal = rep(table$Canal[alive], vapply(peaks, nrow, 0)), `Frequência (Hz)` = all$frequency, Altura = all$height,
    `Largura (Hz)` = all$width, Claro = ifelse(all$clear, "sim", "não"), check.names = FALSE
  )
}

# What the range holds that is neither background nor rhythm, and a background that the mode doesn't describe.
warn_of_misfits <- function(frequency, values, fits, table) {
  rest <- vapply(seq_along(fits), function(i) {
    # Beside a peak the model may only have its shape wrong.
    ifelse(fits[[i]]$model > fits[[i]]$aperiodic + 0.05, 0, values[, i] - fits[[i]]$model)
  }, frequency)
  rest <- apply(rest, 1, stats::median)
  # Half the power is missing, and not by the scatter of a short recording.
  if (min(rest) < -max(0.3, 5 * stats::mad(rest))) {
    place <- frequency[which.min(rest)]
    tv_warn(
      "Em ", tv_number(place), " Hz há menos da metade da potência que o modelo prevê. ",
      if (place < 1.5 * frequency[1]) {
        "Ou o filtro passa-alta do registro age ali, ou o fundo se curva: comece a faixa mais acima, ou use o modo com joelho."
      } else {
        "É o que um filtro deixa: escolha uma faixa em que nenhum age, ou o expoente mede o filtro."
      }
    )
  }
  hum <- Filter(function(mains) {
    mean(vapply(fits, function(fit) any(abs(fit$peaks$frequency - mains) < 1), NA)) >= 0.5
  }, c(50, 60))
  if (length(hum)) {
    tv_warn("O pico em ", hum[1], " Hz é da rede elétrica, e não um ritmo. Termine a faixa antes dele.")
  }
  for (end in range(frequency)) {
    rising <- vapply(fits, function(fit) any(abs(fit$cut - end) < diff(range(frequency)) / 2), NA)
    if (mean(rising) >= 0.5) {
      tv_warn(
        "Na borda da faixa, em ", tv_number(end), " Hz, o espectro ainda sobe, como na encosta de um ritmo. O expoente é menos ",
        "seguro: ", if (end == frequency[1]) "comece" else "termine", " a faixa onde não há ritmo."
      )
    }
  }
  change <- stats::median(table$`Expoente em 2/3 da faixa` - table$Expoente)
  if (nrow(table) && abs(change) > 0.15) {
    straight <- tv_param("modo_aperiodico") == "fixo"
    tv_warn(
      "Nos dois terços mais baixos da faixa o expoente é ", tv_number(abs(change), 2), if (change > 0) " maior" else " menor",
      ": o fundo se curva, e o expoente depende da faixa. ",
      if (straight) "Experimente o modo com joelho, ou uma faixa mais curta." else "Use uma faixa mais curta.",
      if (change > 0) " Músculo e ruído do aparelho também achatam as frequências altas."
    )
  }
}

report <- function(recording, stretches, range, table, peaks) {
  used <- table$`Situação` == "usado"
  span <- paste0("de ", tv_number(range[1]), " a ", tv_number(range[2]), " Hz")
  own <- table$Expoente[used]
  clear <- peaks[peaks$Claro == "sim" & peaks$Canal %in% table$Canal[used], ]
  c(
    if (any(used)) {
      paste0(
        "O expoente aperiódico é ", tv_number(stats::median(own)),
        if (sum(used) > 1) {
          paste0(" (mediana de ", sum(used), " canais; de ", tv_number(min(own)), " a ", tv_number(max(own)), ")")
        },
        ", ", span, ". Quanto maior, mais depressa a potência cai com a frequência."
      )
    } else {
      paste0("Em nenhum canal o modelo descreve o espectro ", span, ": não há expoente que se possa usar.")
    },
    if (any(used) && !is.null(table$Joelho)) {
      bend <- stats::median(table$`Joelho (Hz)`[used])
      if (bend > 0) {
        paste0("O fundo se dobra perto de ", tv_number(bend), " Hz (mediana) e só cai com esse expoente acima disso.")
      } else {
        "Na maioria dos canais o fundo não tem joelho nesta faixa. O modo sem joelho os descreve e é mais estável."
      }
    },
    if (nrow(clear)) {
      highest <- clear[which.max(clear$Altura), ]
      paste0(
        "Canais com ritmos acima do fundo: ", length(unique(clear$Canal)), " de ", sum(used), ". O ritmo mais forte é o de ",
        highest$Canal, ", em ", tv_number(highest$`Frequência (Hz)`), " Hz, com ", tv_number(10^highest$Altura, 2),
        " vezes a potência do fundo."
      )
    } else if (any(used)) {
      "Nenhum ritmo se levanta claramente acima do fundo."
    },
    left_out(table, "ajuste ruim", paste0("por ajuste ruim (R² abaixo de ", tv_number(tv_param("r2_minimo")), ")")),
    left_out(table, "sem sinal", "por não terem sinal"),
    paste0(
      "Foram analisados ", tv_number(sum(stretches$to - stretches$from), 6), " s a ", tv_number(recording$rate, 6),
      " Hz. Compare este expoente só com outros da mesma faixa e do mesmo modo."
    )
  )
}

left_out <- function(table, state, why) {
  names <- table$Canal[table$`Situação` == state]
  if (length(names)) paste0("Ficaram fora dos resumos, ", why, ": ", tv_enumeration(names), ".")
}

# The spectra of some channels with their models, from the worst fit to the best.
draw_fits <- function(frequency, values, fits, table) {
  ranked <- order(table$`R²`)
  shown <- ranked[unique(round(seq(1, length(ranked), length.out = 4)))]
  columns <- min(2, length(shown))
  rows <- ceiling(length(shown) / columns)
  marks <- c(0.1, 0.2, 0.5, 1, 2, 5, 10, 20, 50, 100, 200, 500)
  marks <- marks[marks >= min(frequency) & marks <= max(frequency)]
  colours <- tv_palette(2)
  # Panels of one height, so that slopes can be compared by eye.
  spans <- vapply(shown, function(i) range(values[, i], fits[[i]]$aperiodic), c(0, 0))
  reach <- max(spans[2, ] - spans[1, ]) / 2
  tv_plot("Espectros e modelos", {
    graphics::par(mfrow = c(rows, columns), mar = c(4.2, 4.6, 1.8, 0.6))
    for (k in seq_along(shown)) {
      i <- shown[k]
      limits <- mean(spans[, k]) + c(-reach, reach)
      tv_frame(log10(range(frequency)), limits, "Frequência (Hz)", "log10 da potência", log10(marks), tv_number(marks))
      x <- log10(frequency)
      graphics::lines(x, values[, i], col = grDevices::adjustcolor(graphics::par("fg"), 0.45), lwd = 3)
      graphics::lines(x, fits[[i]]$model, col = colours[1], lwd = 1.6)
      graphics::lines(x, fits[[i]]$aperiodic, col = colours[2], lwd = 1.6, lty = 2)
      title <- paste0(table$Canal[i], ", R² ", tv_number(round(table$`R²`[i], 2)))
      graphics::mtext(title, 3, 0.3, cex = 0.85 * graphics::par("cex"), font = 2)
    }
  }, paste0(
    "Cinza: o espectro medido; azul: o modelo inteiro; laranja tracejado: só o fundo.",
    if (length(fits) > length(shown)) " De todos os canais, do pior ajuste ao melhor."
  ), height = 1 + 3 * rows)
}

draw_exponents <- function(table) {
  middle <- stats::median(table$Expoente)
  far <- abs(table$Expoente - middle)
  tv_plot_rows("Expoente por canal", far, "os canais mais distantes da mediana", row = 0.22, function(shown) {
    own <- table$Expoente[shown]
    lower <- table$`Expoente em 2/3 da faixa`[shown]
    heights <- rev(seq_along(shown))
    tv_legend(c("faixa inteira", "dois terços mais baixos"), tv_palette(2), pch = c(16, 1))
    # Small differences stay small.
    tv_frame_rows(table$Canal[shown], range(own, lower, middle - 0.3, middle + 0.3), "Expoente")
    graphics::abline(v = middle, lty = 2, col = graphics::par("col.axis"))
    graphics::segments(own, heights, lower, heights, col = grDevices::adjustcolor(tv_palette(2)[2], 0.5))
    graphics::points(lower, heights, pch = 1, col = tv_palette(2)[2])
    graphics::points(own, heights, pch = 16, col = tv_palette(1))
  }, description = "A linha tracejada é a mediana. Pontos afastados do seu círculo dizem que o expoente depende da faixa.")
}

tv_run(analysis())
