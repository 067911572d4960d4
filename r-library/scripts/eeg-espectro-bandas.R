#' id: eeg-espectro-bandas
#' title: Espectro de potência e bandas do EEG
#' summary: Calcula a densidade espectral de potência (PSD) de cada canal pelo método de Welch e a
#'   potência absoluta e relativa nas bandas delta, teta, alfa, beta e gama, com os eventos e a
#'   unidade do registro.
#' description: As bandas vão de 0,5 a 4 Hz (delta), 4 a 8 (teta), 8 a 13 (alfa), 13 a 30 (beta) e 30 a 45 (gama). A potência relativa é a parte de cada banda na soma das cinco, então artefatos lentos ou musculares mudam a parte de todas.
#' O cartão não filtra nem limpa o registro. Trechos com piscadas, movimento ou eletrodos soltos devem ser retirados antes, ou deixados fora pelos eventos.
#' category: sinais
#' inputs: eeg, json, table | 1 | 1 | Registro de EEG (EDF, BDF ou BrainVision .vhdr), sinal
#'   convertido (sinal.json) ou tabela com um canal por coluna
#' param: canais | Canais | columns |  | help=Canais analisados, separados por vírgula, como “O1,
#'   O2”. Vazio analisa todos; em uma tabela, todas as colunas numéricas menos a do tempo.
#' param: canais_incluidos | Canais incluídos | select | cerebrais | options=cerebrais:Só os canais
#'   de sinal cerebral, todos:Todos os canais do arquivo, help=Vale para registros, quando nenhum
#'   canal foi escolhido. Oximetria, marcadores e cintas respiratórias não têm bandas de EEG e
#'   ficam de fora do espectro, a não ser que você inclua todos.
#' param: evento_rotulo | Evento analisado | string |  | help=Analisa só os trechos marcados com
#'   este evento, por exemplo “olhos_fechados”. Cada trecho contínuo entra por si, e os espectros
#'   são combinados pelo número de segmentos de cada um, sem emendas. Vazio analisa o registro
#'   inteiro.
#' param: arquivo_eventos | Arquivo de eventos | string |  | help=Caminho de um arquivo que
#'   substitui os eventos do registro: events.tsv do BIDS (onset em segundos, duration,
#'   trial_type), .vmrk do BrainVision ou CSV com as mesmas colunas. Vazio usa os eventos do
#'   próprio registro.
#' param: janela_seg | Duração de cada segmento (s) | number | 4 | min=0.5, max=60, step=0.5,
#'   help=Segmentos longos separam frequências próximas (4 s separam 0,25 Hz); os curtos são mais
#'   numerosos e dão médias mais estáveis.
#' param: sobreposicao | Sobreposição dos segmentos | number | 0.5 | min=0, max=0.9, step=0.05,
#'   help=Fração de um segmento repetida no seguinte. Com 0,5, cada amostra pesa quase igual no
#'   resultado.
#' param: remover_tendencia | Remover a tendência | boolean | true | help=Retira de cada segmento o
#'   nível médio e a deriva linear, para que artefatos lentos não aumentem a banda delta.
#' param: escala | Escala dos gráficos do espectro | select | log | options=log:Logarítmica, linear:Linear,
#'   help=Na escala logarítmica, usual no EEG, ritmos fracos continuam visíveis ao lado das
#'   frequências lentas, que têm muito mais potência.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number |  | min=1, help=Só para tabelas sem
#'   coluna do tempo. Registros trazem a própria taxa; se for diferente da informada aqui, o
#'   resultado avisa.
#' param: coluna_tempo | Coluna do tempo | column |  | help=Só para tabelas: a coluna com o tempo
#'   de cada amostra, em segundos. Fica fora dos canais e serve para conferir a taxa de amostragem.
#' tags: eeg, ieeg, meg, espectro, sinais, Welch, bandas de frequência
#' estimatedTime: poucos segundos
#' references: Welch PD. The use of fast Fourier transform for the estimation of power spectra: a method based on time averaging over short, modified periodograms. IEEE Trans Audio Electroacoust. 1967;15(2):70-73.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  recording <- tv_in_microvolts(tv_chosen_signal())
  label <- tv_param("evento_rotulo")
  window <- tv_param("janela_seg")
  stretches <- tv_stretches(recording, label)
  bands <- bands_within(recording$rate)
  if (window * min(bands$low) < 1) {
    tv_warn(
      "Um segmento de ", tv_number(window), " s não contém um ciclo inteiro das ondas mais lentas: a banda ",
      "delta fica incompleta. Para medi-la, use segmentos de 2 s ou mais."
    )
  }
  spectrum <- tv_recording_spectrum(
    recording, stretches, window, tv_param("sobreposicao"), tv_param("remover_tendencia"), c(5, 85)
  )
  spectrum <- without_flat(spectrum)

  # Channels in different units have nothing in common but the frequencies.
  units <- recording$units[colnames(spectrum$power)]
  units[!nzchar(units)] <- "unidade"
  powers <- vapply(seq_len(nrow(bands)), function(i) {
    tv_band_power(spectrum, bands$low[i], bands$high[i])
  }, numeric(ncol(spectrum$power)))
  powers <- matrix(powers, ncol = nrow(bands), dimnames = list(colnames(spectrum$power), bands$name))
  shares <- 100 * powers / rowSums(powers)

  for (band in bands$name) {
    strongest <- which.max(shares[, band])
    tv_metric(
      paste(band, "relativa"), mean(shares[, band]), "%",
      paste0(
        "Média dos canais; a maior é de ", rownames(shares)[strongest], ", com ",
        percent(shares[strongest, band])
      )
    )
  }
  tv_text("Resultado", report(recording, spectrum, stretches, label, shares))

  tv_progress(90, "Desenhando")
  for (unit in unique(units)) {
    own <- units == unit
    which <- if (length(unique(units)) > 1) paste0(" (", unit, ")")
    tv_plot(paste0("Espectro de potência", which), tv_draw_spectra(
      spectrum$frequency, spectrum$power[, own, drop = FALSE], paste0("Potência (", unit, "²/Hz)"),
      tv_param("escala") == "log", bands
    ))
  }
  unusual <- rowSums(abs(sweep(shares, 2, apply(shares, 2, stats::median))))
  tv_plot_rows("Potência relativa por canal", unusual, "os canais que mais diferem da mediana", row = 0.2, function(i) {
    draw_shares(shares[i, , drop = FALSE])
  })
  tv_table("Potência por banda", table_of(powers, shares, units, spectrum$segments))
  tv_table(
    "Espectro por canal",
    data.frame(`Frequência (Hz)` = spectrum$frequency, spectrum$power, check.names = FALSE),
    "Densidade espectral de potência, na unidade de cada canal ao quadrado por Hz."
  )
}

bands_within <- function(rate) {
  bands <- tv_eeg_bands()
  reached <- bands$high <= rate / 2
  if (!any(reached)) {
    tv_fail(
      "Com ", tv_number(rate), " amostras por segundo não se mede nenhuma banda do EEG. Confira a taxa de ",
      "amostragem."
    )
  }
  if (!all(reached)) {
    tv_warn(
      "A ", tv_number(rate), " Hz o registro só alcança ", tv_number(rate / 2), " Hz. Ficou de fora: ",
      paste(bands$name[!reached], collapse = ", "), "."
    )
  }
  bands[reached, ]
}

# A loose electrode or an unused input gives a constant.
without_flat <- function(spectrum) {
  alive <- colSums(spectrum$power) > 0 & spectrum$segments > 0
  alive[is.na(alive)] <- FALSE
  if (!any(alive)) tv_fail("Todos os canais estão sem sinal. Confira o registro e os canais escolhidos.")
  if (!all(alive)) {
    flat <- colnames(spectrum$power)[!alive]
    tv_warn("Ficaram de fora os canais sem sinal: ", paste(flat, collapse = ", "), ".")
  }
  spectrum$power <- spectrum$power[, alive, drop = FALSE]
  spectrum$segments <- spectrum$segments[alive]
  spectrum
}

report <- function(recording, spectrum, stretches, label, shares) {
  strongest <- apply(shares, 2, which.max)
  c(
    paste0(
      nrow(shares), if (nrow(shares) == 1) " canal" else " canais", " a ", tv_number(recording$rate, 6),
      " Hz; ", tv_number(sum(stretches$to - stretches$from), 6), " s ",
      if (is.null(label)) "de registro" else paste0("marcados com “", label, "”"), ", em ", nrow(stretches),
      if (nrow(stretches) == 1) " trecho contínuo" else " trechos contínuos", " e ", max(spectrum$segments),
      " segmentos por canal."
    ),
    "Parte da potência em cada banda, na média dos canais e no canal em que é maior:",
    paste0(
      "• ", colnames(shares), ": ", percent(colMeans(shares)), "; ", percent(apply(shares, 2, max)), " em ",
      rownames(shares)[strongest]
    )
  )
}

table_of <- function(powers, shares, units, segments) {
  same <- length(unique(units)) == 1
  colnames(powers) <- paste0(colnames(powers), if (same) paste0(" (", units[1], "²)"))
  colnames(shares) <- paste(colnames(shares), "(%)")
  table <- data.frame(Canal = rownames(powers), powers, shares, Segmentos = segments, check.names = FALSE)
  if (same) table else cbind(table, Unidade = paste0(units, "²"))
}

# A bar for each channel, cut into its bands.
draw_shares <- function(shares) {
  rows <- rev(seq_len(nrow(shares)))
  colours <- tv_palette(ncol(shares))
  tv_legend(colnames(shares), colours)
  tv_frame_rows(rownames(shares), c(0, 100), "Parte da potência (%)")
  ends <- t(apply(cbind(0, shares), 1, cumsum))
  for (band in seq_len(ncol(shares))) {
    graphics::rect(ends[, band], rows - 0.42, ends[, band + 1], rows + 0.42, col = colours[band], border = NA)
  }
}

percent <- function(x) paste0(tv_number(x, 2), "%")

tv_run(analysis())
