#' id: qualidade-eeg
#' title: Qualidade do sinal de EEG
#' summary: Encontra os canais ruins (parados, saturados, com amplitude fora da faixa, sem relação
#'   com os outros, ruidosos ou cheios de zumbido da rede) e diz por quê.
#' description: Use antes de filtrar, para saber quais canais repor. O cartão mede e não muda o registro. A tabela por canal que ele grava entra no cartão “Higiene de M/EEG” como segundo arquivo.
#' Os canais são medidos em janelas de 1 s e comparados só com os do mesmo tipo. São graves: canal parado, saturado, com amplitude fora da faixa ou sem correlação com os outros. Ruído rápido e zumbido da rede pedem atenção. Uma amplitude alta que outro canal acompanha, como a do ritmo alfa com os olhos fechados, não é falha.
#' category: qualidade
#' inputs: eeg, json, table | 1 | 1 | Registro de M/EEG (EDF, BDF ou BrainVision .vhdr), sinal
#'   convertido (sinal.json) ou tabela com um canal por coluna
#' param: canais | Canais | columns |  | help=Canais avaliados, separados por vírgula. Vazio avalia
#'   todos os de sinal cerebral.
#' param: limite_correlacao | Correlação mínima | number | 0.4 | min=0, max=1, step=0.05, help=Um
#'   canal acompanha os vizinhos. Uma janela conta como ruim quando a maior correlação com outro
#'   canal fica abaixo deste valor. Com poucos eletrodos, distantes entre si, use um valor menor. Fonte:
#'   Bigdely-Shamlo (2015).
#' param: limite_janelas | Janelas ruins toleradas (%) | number | 1 | min=0, max=100, step=0.5,
#'   help=Um canal é marcado quando está parado, saturado ou sem correlação em mais do que esta
#'   parte das janelas de 1 s. Uma janela só nunca basta. Com 19 eletrodos ou menos, distantes
#'   entre si, até 10% de janelas sem correlação só pedem atenção. Fonte: Bigdely-Shamlo (2015).
#' param: limite_z | Limite do desvio (z robusto) | number | 5 | min=2, max=20, step=0.5, help=A
#'   quantos desvios-padrão robustos da mediana dos canais a amplitude está fora da faixa, e o
#'   ruído rápido é demais. Fonte: Bigdely-Shamlo (2015).
#' param: limite_rede | Limite do zumbido da rede (% do sinal) | number | 50 | min=1, max=1000,
#'   step=5, help=O zumbido de 50 ou 60 Hz pede atenção quando passa desta parte do sinal cerebral
#'   do mesmo canal. O valor é uma convenção deste cartão: o filtro notch tira o zumbido, mas muito
#'   zumbido denuncia um eletrodo mal apoiado.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number | 0 | min=0, help=Só para tabelas sem
#'   coluna do tempo; 0 usa a taxa do próprio registro.
#' param: coluna_tempo | Coluna do tempo | column |  | help=Só para tabelas: a coluna com o tempo
#'   de cada amostra, em segundos. Fica fora dos canais.
#' tags: eeg, meg, ieeg, sinais, qualidade, canais ruins, artefato
#' estimatedTime: poucos segundos
#' tempoLimiteMin: 60
#' references: Bigdely-Shamlo N, Mullen T, Kothe C, Su KM, Robbins KA. The PREP pipeline: standardized preprocessing for large-scale EEG analysis. Front Neuroinform. 2015;9:16.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  recording <- tv_in_microvolts(tv_brain_channels(tv_chosen_signal()))
  channels <- recording$channels
  windows <- measure_windows(recording, function(share) tv_progress(85 * share, "Medindo os canais"))
  kinds <- split(seq_len(nrow(channels)), tv_types_of(channels))
  likeness <- windows$likeness
  windows$likeness <- NULL
  table <- do.call(rbind, lapply(kinds, function(own) {
    judge(lapply(windows, function(values) values[, own, drop = FALSE]), channels[own, ], likeness[own, own, drop = FALSE])
  }))
  table <- table[match(channels$label, table$canal), ]
  severe <- table$classe == "grave"
  attention <- table$classe == "atencao"
  if (mean(table$unrelated) > 0.5) {
    tv_warn(
      "Mais da metade dos canais parece sem relação com os outros. Com poucos eletrodos isso é comum: diminua a ",
      "correlação mínima antes de repor canais por este motivo."
    )
  }

  alive <- table$`parado (% das janelas)` <= 50
  few <- unlist(lapply(kinds, function(own) if (sum(alive[own]) < LEAST_COMPARED) own[alive[own]]))
  if (length(few)) {
    tv_warn(
      "Com menos de ", LEAST_COMPARED, " canais do mesmo tipo não há com que comparar a amplitude e o ruído rápido, que não foram ",
      "julgados em: ", tv_listed(channels$label[sort(few)]), ". Veja o registro desses canais antes de confiar neles."
    )
  }

  tv_metric("Canais graves", sum(severe), description = if (any(severe)) tv_listed(table$canal[severe]))
  tv_metric("Canais que pedem atenção", sum(attention), description = if (any(attention)) tv_listed(table$canal[attention]))
  tv_metric("Canais avaliados", nrow(table))
  tv_text("Resultado", report(table, severe, attention, windows))

  tv_progress(90, "Desenhando")
  tv_plot_rows("Canais ao longo do registro", severe + attention / 2, "os canais marcados", row = 0.22, function(shown) {
    draw_windows(windows, table, shown)
  })
  shown <- setdiff(names(table), "unrelated")
  tv_table("Qualidade por canal", table[shown], paste(
    "Junte esta tabela ao registro no cartão “Higiene de M/EEG”. A amplitude é o desvio-padrão mediano das janelas de 1 s",
    "entre 1 e 45 Hz, na unidade do canal; z é a distância à mediana dos canais do mesmo tipo, em logaritmos para as amplitudes abaixo dela."
  ), tv_companion_name(tv_recording_name(recording), "qualidade"))
}

HUM <- c(50, 60)
# Among fewer none can stand out from the quartiles.
LEAST_COMPARED <- 4
# The classic cap: so few electrodes lie far apart, and now and then each of them is on its own for a second.
SPARSE <- 19
# In percent of the windows; what is more often on its own has a fault.
OFTEN_ALONE <- 10
# Times the amplitude of the others, which is a fault however much these differ among themselves.
FAR_ABOVE <- 10
FAR_BELOW <- 1 / 20

# How many seconds on end the filters below need.
REACH <- 7

# What each second of each channel shows, as matrices with a row for each window: still and clipped (TRUE or FALSE),
# spread (of the signal from 1 to 45 Hz), related (the highest correlation with another channel of its type), noise
# (above 50 Hz) and hum, both as parts of the spread. "likeness" is how each two channels of a type correlate on average, and
# "zero" tells which never leave 0. In a pause all is missing: what all channels share is no channel's fault.
measure_windows <- function(recording, told) {
  rate <- recording$rate
  size <- round(rate)
  tv_check_length(recording, REACH, "o julgamento dos canais")
  parts <- tv_cut_at_breaks(data.frame(from = 0, to = recording$samples / rate), recording)
  # Where each window begins: none goes across a break.
  first <- unlist(Map(function(from, to) seq(from, by = size, length.out = (to - from) %/% size), round(parts$from * rate), round(parts$to * rate)))
  count <- length(first)
  channels <- recording$channels
  if (count < 10) tv_fail("O registro tem menos de 10 s, e isso não basta para julgar os canais.")
  at_once <- max(10, floor(4e6 / (nrow(channels) * size)))
  starts <- seq(0, count - 1, by = at_once)
  good <- tv_good_samples(recording)
  # The samples of some windows, one after the other.
  samples_of <- function(start, number) rep(first[start + seq_len(number)], each = size) + seq_len(size)
  kept <- colSums(!matrix(good[samples_of(0, count)], size)) == 0
  if (sum(kept) < 10) {
    tv_fail("Sem as pausas e os trechos marcados como ruins, o registro tem menos de 10 s, e isso não basta para julgar os canais.")
  }
  # Clipped samples lie at the highest or lowest value of the whole recording.
  ends <- do.call(rbind, lapply(starts, function(start) {
    rows <- samples_of(start, min(at_once, count - start))
    from <- rows[1] - 1
    data <- recording$read(channels$column, from, rows[length(rows)] - from)[rows[good[rows]] - from, , drop = FALSE]
    apply(data, 2, range, Inf, -Inf, na.rm = TRUE, finite = TRUE)
  }))
  low <- apply(ends, 2, min)
  high <- apply(ends, 2, max)
  kinds <- split(seq_len(nrow(channels)), tv_types_of(channels))

  likeness <- matrix(0, nrow(channels), nrow(channels))
  blocks <- lapply(starts, function(start) {
    told(start / count)
    number <- min(at_once, count - start)
    # Filters need something on both sides.
    rows <- samples_of(start, number)
    from <- max(0, rows[1] - 1 - 4 * size)
    to <- min(recording$samples, rows[length(rows)] + 4 * size)
    raw <- recording$read(channels$column, from, to - from)
    raw[!is.finite(raw)] <- 0
    inside <- rows - from
    hums <- HUM[HUM < rate / 2 - 2]
    edges <- tv_pause_edges(recording, from)
    slow <- tv_filter(raw, rate, 1, if (rate > 100) 45, hums, edges)[inside, , drop = FALSE]
    fast <- if (rate >= 150) tv_filter(raw, rate, 50, notch = hums, edges = edges)[inside, , drop = FALSE]
    raw <- raw[inside, , drop = FALSE]
    each <- function(data) matrix(data, size)
    by_window <- function(values) matrix(values, number)
    spread <- function(data) by_window(sqrt(colMeans(each(data)^2)))
    edge <- raw == rep(low, each = nrow(raw)) | raw == rep(high, each = nrow(raw))
    still <- by_window(colSums(abs(each(rbind(raw[-1, , drop = FALSE], raw[nrow(raw), ]) - raw)[-size, ])) == 0)
    own <- spread(slow)
    safe <- pmax(own, 1e-300)
    relation <- relation(slow, still, size, kinds, kept[start + seq_len(number)])
    likeness <<- likeness + relation$sums / sum(kept)
    list(
      still = still, clipped = by_window(colMeans(each(edge)) > 0.05) & !still, spread = own,
      related = relation$highest, noise = if (is.null(fast)) own * NA else spread(fast) / safe,
      hum = hum_of(each(raw), hums, rate, by_window) / safe
    )
  })
  windows <- lapply(stats::setNames(names(blocks[[1]]), names(blocks[[1]])), function(name) {
    values <- do.call(rbind, lapply(blocks, `[[`, name))
    values[!kept, ] <- NA
    values
  })
  c(windows, list(zero = t(low == 0 & high == 0), likeness = likeness))
}

# The highest correlation of each channel with another of its kind, window by window, and the sums of all. Where there are
# many channels, the highest 2 % don't count: bridged electrodes would vouch for each other.
relation <- function(data, still, size, kinds, kept) {
  found <- matrix(NA_real_, nrow(still), ncol(still))
  sums <- matrix(0, ncol(still), ncol(still))
  for (own in kinds[lengths(kinds) > 1]) {
    rank <- ceiling(0.02 * (length(own) - 1))
    for (window in which(kept)) {
      alive <- own[!still[window, own]]
      if (length(alive) < 2) next
      likeness <- abs(suppressWarnings(stats::cor(data[(window - 1) * size + seq_len(size), alive])))
      diag(likeness) <- -1
      likeness[is.na(likeness)] <- 0
      sums[alive, alive] <- sums[alive, alive] + likeness
      found[window, alive] <- if (rank == 1 || length(alive) <= rank) {
        likeness[cbind(seq_along(alive), max.col(likeness, "first"))]
      } else {
        apply(likeness, 2, function(values) sort(values, decreasing = TRUE)[rank])
      }
    }
  }
  list(highest = found, sums = sums)
}

# The standard deviation of the mains hum, at the stronger of its two frequencies, above what lies beside it.
hum_of <- function(pieces, hums, rate, by_window) {
  time <- (seq_len(nrow(pieces)) - 1) / rate
  taper <- 0.5 - 0.5 * cos(2 * pi * (seq_along(time) - 0.5) / length(time))
  height <- function(frequency) {
    colSums(crossprod(taper * cbind(cos(2 * pi * frequency * time), sin(2 * pi * frequency * time)), pieces)^2)
  }
  power <- lapply(hums, function(hum) pmax(0, height(hum) - (height(hum - 3) + height(hum + 3)) / 2))
  if (length(power) == 0) return(by_window(rep(NA_real_, ncol(pieces))))
  by_window(sqrt(2 * do.call(pmax, power)) / sum(taper))
}

# The table of channels of one type.
judge <- function(windows, channels, likeness) {
  share <- function(bad) 100 * colMeans(bad, na.rm = TRUE)
  # One window alone never condemns a channel.
  often <- function(bad) colSums(bad, na.rm = TRUE) > 1 & share(bad) > tv_param("limite_janelas")
  middle <- function(values) apply(values, 2, stats::median, na.rm = TRUE)
  still <- share(windows$still)
  clipped <- share(windows$clipped)
  dead <- still > 50
  typical <- function(values) {
    values[dead] <- NA
    (values - stats::median(values, na.rm = TRUE)) / (stats::IQR(values, na.rm = TRUE) / 1.349)
  }
  spread <- middle(windows$spread)
  noise <- middle(windows$noise)
  hum <- 100 * middle(windows$hum)
  unrelated <- windows$related < tv_param("limite_correlacao")
  # Amplitudes end at 0, so that in plain numbers none lies far below the others.
  z <- typical(spread)
  z <- ifelse(z < 0, typical(log(spread)), z)
  z_noise <- typical(noise)
  over <- function(values, limit) !is.na(values) & is.finite(values) & values > limit
  # A strong rhythm reaches several electrodes, a fault only its own.
  sharing <- colSums(likeness >= tv_param("limite_correlacao") & outer(spread, spread / 2, ">="), na.rm = TRUE)
  usual <- if (sum(!dead) >= LEAST_COMPARED) spread / stats::median(spread[!dead]) else 1
  # Two may have the same wrong gain.
  shared <- sharing > ifelse(usual >= FAR_ABOVE, 1, 0)
  beyond <- !dead & ((usual >= FAR_ABOVE & !shared) | usual <= FAR_BELOW)
  reference <- dead & sum(dead) == 1 & drop(windows$zero)
  # Of two that differ, such as Fpz-Cz and Pz-Oz, nothing tells that one is bad.
  alone <- !dead & sum(!dead) > 2 & often(unrelated)
  scalp <- sum(!dead & !tv_electrode(channels$label) %in% c("A1", "A2", "M1", "M2"))
  rarely <- scalp <= SPARSE & share(unrelated) <= max(OFTEN_ALONE, tv_param("limite_janelas"))
  severe <- cbind(
    parado = often(windows$still), saturado = often(windows$clipped),
    `amplitude fora da faixa` = beyond | (over(abs(z), tv_param("limite_z")) & !(z > 0 & shared)),
    `sem correlação com os outros` = alone & !rarely
  )
  mild <- cbind(
    `às vezes sem correlação com os outros` = alone & rarely,
    `ruído rápido` = !dead & over(z_noise, tv_param("limite_z")),
    `zumbido da rede` = !dead & over(hum, tv_param("limite_rede"))
  )
  all <- cbind(severe, mild)
  data.frame(
    canal = channels$label, classe = ifelse(rowSums(severe) > 0, "grave", ifelse(rowSums(mild) > 0, "atencao", "")),
    motivos = paste0(
      apply(all, 1, function(found) paste(colnames(all)[found], collapse = ", ")),
      ifelse(reference, ", pode ser a referência do registro", "")
    ),
    `parado (% das janelas)` = still, `saturado (% das janelas)` = clipped, amplitude = spread, unidade = channels$unit,
    `amplitude (z)` = z, `sem correlação (% das janelas)` = share(unrelated), `correlação mediana` = middle(windows$related),
    `ruído rápido (% do sinal)` = 100 * noise, `ruído rápido (z)` = z_noise, `zumbido da rede (% do sinal)` = hum,
    unrelated = severe[, 4], check.names = FALSE
  )
}

report <- function(table, severe, attention, windows) {
  reasons <- function(rows) paste0("• ", table$canal[rows], ": ", table$motivos[rows])
  number <- sum(severe)
  c(
    if (nrow(table) == 1) {
      paste0(
        "O canal ", table$canal, if (number) " tem falha grave:" else " não está parado nem saturado.",
        if (!number) " Sem outros do mesmo tipo, além disso só se julga o zumbido da rede."
      )
    } else if (number == 0) {
      paste0("Nenhum dos ", nrow(table), " canais está ruim a ponto de precisar ser reposto.")
    } else {
      paste0(number, " de ", nrow(table), if (number == 1) " canais tem falha grave:" else " canais têm falhas graves:")
    },
    if (number) reasons(severe),
    if (any(attention)) c("Pedem atenção, mas em geral não precisam ser repostos:", reasons(attention)),
    if (nrow(table) == 1) {
      if (number) "Sem outros canais ele não pode ser reposto."
    } else if (number > 0.2 * nrow(table)) {
      "Com tantos canais marcados, a reposição inventaria boa parte do mapa: veja o registro antes de continuar."
    } else if (number) {
      paste("Reponha", tv_enumeration(table$canal[severe]), "no cartão de higiene antes de calcular uma referência média.")
    },
    paste0("Foram avaliados ", sum(!is.na(windows$still[, 1])), " s, em janelas de 1 s.")
  )
}

# A row for each channel and a cell for each second, coloured where something is wrong.
draw_windows <- function(windows, table, shown) {
  colours <- c(tv_palette(5)[c(2, 3, 5)])
  state <- matrix(0, nrow(windows$still), length(shown))
  state[windows$related[, shown] < tv_param("limite_correlacao")] <- 1
  state[windows$clipped[, shown]] <- 2
  state[windows$still[, shown]] <- 3
  tv_legend(
    c("sem correlação", "saturado", "parado", "canal grave"), c(colours, graphics::par("fg")), pch = c(15, 15, 15, 17)
  )
  tv_frame_rows(table$canal[shown], c(0, nrow(state)), "Tempo (s)")
  fill <- t(matrix(c("#00000012", colours)[state + 1], nrow(state)))
  heights <- rev(seq_along(shown))
  for (i in seq_along(shown)) {
    graphics::rasterImage(fill[i, , drop = FALSE], 0, heights[i] - 0.4, nrow(state), heights[i] + 0.4, interpolate = FALSE)
  }
  flagged <- table$classe[shown] == "grave"
  graphics::points(rep(nrow(state) * 1.012, sum(flagged)), heights[flagged], pch = 17, xpd = NA, cex = 0.7)
}

tv_run(analysis())
