# What the cards that look for sources in the brain have in common: the electrodes and the stretch that they take, and what they
# leave for the bench of sources and for the person.

# What a map of sources is called: after its recording, so that a group's table finds its person.
tv_source_map_name <- function(recording) {
  name <- tv_recording_name(recording)
  if (is.null(name)) "mapa-fonte.nii.gz" else tv_derived_name(sub("\\.[^.]*$", "", name), "fonte")
}

# The electrodes of a recording, opened without its samples, that a model of the scalp can explain: EEG channels of one electrode
# each, whose place is known. "path" is a table of positions. Gives the recording with these channels, their "head" (see
# tv_head()) and "template": whether their places come from their names alone.
tv_scalp_electrodes <- function(recording, path = NULL) {
  channels <- recording$channels
  leave_out <- function(which, why) {
    if (any(which)) tv_warn("Ficaram de fora ", why, ": ", tv_listed(channels$label[which]), ".")
    channels <<- channels[!which, ]
  }
  types <- tv_types_of(channels)
  # Nobody expects a source of the heart's or the eyes' channels. What a table calls E1 may be an electrode: its place will tell.
  expected <- types %in% "MISC" | tv_is_brain(channels)
  channels <- channels[expected, ]
  types <- types[expected]
  leave_out(!types %in% c("EEG", "MISC"), "os canais que não são de eletrodos no escalpo, que o modelo de esferas não descreve")
  leave_out(is_pair(channels$label), "os pares de eletrodos, porque o modelo precisa de uma só posição por canal")
  if (!is.null(path)) {
    montage <- tv_read_montage(path)
    row <- tv_find_channels(channels$label, montage$label)
    if (all(is.na(row))) {
      tv_fail(
        "Nenhum canal do registro está em “", basename(path), "”. Os canais são ", tv_listed(channels$label, 5), "; a tabela tem ",
        tv_listed(montage$label, 5), ". Use os mesmos nomes nos dois."
      )
    }
    channels[c("x", "y", "z")] <- montage[row, c("x", "y", "z")]
  }
  channels <- turned_back(channels)
  head <- tv_head(channels)
  template <- !any(head$source %in% "arquivo")
  # A place guessed by name doesn't fit beside measured ones.
  lost <- if (template) is.na(head$source) else !head$source %in% "arquivo"
  head$places <- head$places[!lost, , drop = FALSE]
  leave_out(lost, "os canais sem posição")
  if (nrow(channels) < 7) {
    tv_fail(
      "Restam ", tv_counted(nrow(channels), "eletrodo", "eletrodos"), " com posição no escalpo, e um só dipolo já tem seis incógnitas. São ",
      "precisos pelo menos 7, e para um mapa que se possa interpretar, 32 ou mais."
    )
  }
  recording$channels <- channels
  recording$head <- head[c("places", "radius", "centre")]
  recording$template <- template
  recording
}

# Some programs count x to the front and y to the left. Where the names tell the places, they tell how the axes run.
turned_back <- function(channels) {
  named <- tv_standard_positions(channels$label)
  own <- as.matrix(channels[c("x", "y", "z")])
  known <- which(!is.na(named[, 1]) & !is.na(own[, 1]))
  if (length(known) < 7) return(channels)
  unit <- function(places) places[known, ] / sqrt(rowSums(places[known, ]^2))
  # How much each axis of the file (a row) runs along each of ours.
  along <- crossprod(unit(tv_head(channels)$places), unit(named)) / length(known)
  orders <- rbind(1:3, c(1, 3, 2), c(2, 1, 3), c(2, 3, 1), c(3, 1, 2), 3:1)
  alike <- apply(orders, 1, function(order) sum(abs(along[cbind(order, 1:3)])))
  order <- orders[which.max(alike), ]
  if (max(alike) < 0.8 || max(alike) - sum(diag(along)) < 0.25) return(channels)
  towards <- sign(along[cbind(order, 1:3)])
  channels[c("x", "y", "z")] <- sweep(own[, order], 2, towards, "*")
  directions <- ifelse(towards > 0, c("a direita", "a frente", "cima"), c("a esquerda", "trás", "baixo"))
  tv_warn(
    "Pelos nomes dos eletrodos, as posições contam ", tv_enumeration(paste(c("x", "y", "z"), "para", directions[order(order)])),
    ". Elas foram viradas, para contar x para a direita, y para a frente e z para cima."
  )
  channels
}

# Between two electrodes of the 10-20 system there is no place: Fp1-F7.
is_pair <- function(labels) {
  ends <- strsplit(sub("^eeg[ _-]+", "", trimws(labels), ignore.case = TRUE), "[-–/]")
  vapply(ends, function(names) {
    length(names) == 2 && !anyNA(tv_standard_positions(trimws(names))[, 1]) &&
      # A reference at the ears or mastoids says what all channels were measured against.
      !grepl("^[am][12]$", trimws(names[2]), ignore.case = TRUE)
  }, NA)
}

# The stretch in which sources are sought and the baseline (from and to, in seconds; NULL for none), in µV and without the
# baseline's mean. Gives data and noise (matrices with a row for each sample), time (s) and unit, the signal around both as
# "sensors" (data, and the time at which it begins), and the recording without its silent channels.
tv_source_data <- function(recording, window, base) {
  seconds <- recording$samples / recording$rate
  check <- function(stretch, name) {
    if (stretch[2] - stretch[1] < 1.5 / recording$rate || stretch[1] < 0 || stretch[1] >= seconds) {
      tv_fail(
        "A ", name, " vai de ", tv_number(stretch[1]), " a ", tv_number(stretch[2]), " s, e o registro de 0 a ", tv_number(seconds, 5),
        " s. Escolha um início e, depois dele, um fim dentro do registro."
      )
    }
    breaks <- (tv_pause_edges(recording) - 1) / recording$rate
    if (any(breaks > stretch[1] + 1e-6 & breaks < min(stretch[2], seconds) - 1e-6)) {
      tv_fail("A ", name, " passa por cima de uma interrupção do registro. Escolha-a de um lado só.")
    }
    c(stretch[1], min(stretch[2], seconds))
  }
  window <- check(window, "janela de interesse")
  if (!is.null(base)) {
    base <- check(base, "linha de base")
    joint <- recording$breaks[recording$breaks > min(window[1], base[1]) + 1e-6 & recording$breaks < max(window[2], base[2]) - 1e-6]
    if (length(joint)) {
      tv_fail(
        "Entre a linha de base e a janela de interesse o registro foi interrompido, em ", tv_number(joint[1], 6), " s. Escolha as duas na ",
        "mesma parte, ou na mesma época."
      )
    }
  }
  if (diff(window) * recording$rate * nrow(recording$channels) > 3e7) {
    tv_fail("A janela de interesse é longa demais para um mapa de fonte. Escolha o trecho em que a atividade aparece.")
  }
  columns <- recording$channels$column
  read <- function(stretch) {
    first <- round(stretch[1] * recording$rate)
    recording$read(columns, first, max(1, round(stretch[2] * recording$rate) - first))
  }
  data <- read(window)
  noise <- if (!is.null(base)) read(base)
  if (anyNA(data) || anyNA(noise)) tv_fail("Faltam valores no trecho escolhido. Escolha outro, em que todos os canais tenham sinal.")
  spread <- apply(rbind(data, noise), 2, stats::sd)
  alive <- spread > 0
  if (!all(alive)) tv_warn("Ficaram de fora os canais sem sinal: ", tv_listed(recording$channels$label[!alive]), ".")
  if (sum(alive) < 7) tv_fail("Menos de 7 eletrodos têm sinal no trecho escolhido. Confira o registro e as janelas.")
  recording$channels <- recording$channels[alive, ]
  recording$head$places <- recording$head$places[alive, , drop = FALSE]
  unit <- tv_voltage_unit(recording$channels$unit, typical_size(recording), "auto")
  if (is.na(unit$name)) {
    tv_fail("A amplitude do registro não é a de um EEG em nenhuma unidade de tensão. Declare a unidade no arquivo ou confira os dados.")
  }
  level <- if (is.null(noise)) colMeans(data) else colMeans(noise)
  ready <- function(values) {
    if (is.null(values)) return(NULL)
    values <- sweep(sweep(values[, alive, drop = FALSE], 2, level[alive]), 2, unit$factors, "*")
    colnames(values) <- recording$channels$label
    values
  }
  # The bench shows the signal around both, unless they lie far apart.
  around <- range(window, base)
  if (diff(around) > 10 * diff(window) + 10) around <- window
  list(
    data = ready(data), noise = ready(noise), time = window[1] + (seq_len(nrow(data)) - 1) / recording$rate, window = window,
    base = base, unit = unit, recording = recording,
    sensors = list(data = ready(read(around)), time = around[1])
  )
}

# How large the channels are in the file's numbers, so that one unit makes sense (see tv_voltage_unit()). The mean of many epochs
# may be so small that only its peak tells µV from mV.
typical_size <- function(recording) {
  data <- recording$read(recording$channels$column, 0, min(recording$samples, ceiling(3e6 / nrow(recording$channels))))
  apply(data, 2, function(values) {
    spread <- stats::sd(values, na.rm = TRUE)
    peak <- stats::quantile(abs(values - stats::median(values, na.rm = TRUE)), 0.99, na.rm = TRUE)
    if (isTRUE(spread < 0.5)) max(spread, peak / 1.6) else spread
  })
}

# Whether the window rises above the noise of the baseline, whitened as for the map: else there is nothing to localise. "share" is
# that of tv_whitener(). Without a baseline nobody can tell.
tv_rises_above_noise <- function(noise, data, share = 0.1) {
  if (is.null(noise)) return(TRUE)
  # What all directions show together at each moment. By its third root it spreads nearly like the normal curve.
  height <- function(noise, data) {
    white <- tv_whitener(rbind(noise, data), noise, share)$whitener
    rowSums(tcrossprod(sweep(data, 2, colMeans(noise)), white)^2)^(1 / 3)
  }
  # Each part of the baseline is white by the others, as the window is by all of it: by itself it would seem quieter.
  part <- ceiling(5 * seq_len(nrow(noise)) / nrow(noise))
  quiet <- unlist(lapply(unique(part), function(k) height(noise[part != k, , drop = FALSE], noise[part == k, , drop = FALSE])))
  free <- max(2, tv_independent_samples(noise))
  moments <- max(1, nrow(data) * free / nrow(noise))
  limit <- mean(quiet) + stats::sd(quiet) * sqrt(1 + 1 / free) * stats::qt(1 - 0.01 / moments, free - 1)
  max(height(noise, data)) > limit
}

# Says first that there is only noise, where the window doesn't "rise" above it.
tv_tell_rise <- function(rises) {
  if (!rises) {
    tv_warn_first(
      "Não há nada a localizar: na janela de interesse, o sinal não passa do ruído da linha de base. O mapa mostra só ruído. Confira se ",
      "as duas janelas estão onde deveriam."
    )
  }
}

# What the text says of the data: their unit, and where the windows lie when the file has times of its own.
tv_tell_data <- function(stretch) {
  zero <- stretch$recording$zero
  span <- function(window) paste(tv_number(window[1] + zero, 4), "a", tv_number(window[2] + zero, 4), "s")
  c(
    paste0("Unidade do registro: ", stretch$unit$name, ", ", stretch$unit$source, "."),
    if (!is.null(zero) && abs(zero) > 0.5 / stretch$recording$rate) {
      paste0(
        "As janelas contam do começo do arquivo. Nos tempos do próprio arquivo, que começam em ", tv_number(zero, 4), " s, a janela de ",
        "interesse vai de ", span(stretch$window), if (!is.null(stretch$base)) paste0(", e a linha de base de ", span(stretch$base)), "."
      )
    }
  )
}

# Warns of a baseline that is too short for the covariance of its noise.
tv_tell_baseline <- function(noise, white) {
  if (is.null(noise) || nrow(noise) > 2 * white$rank) return(invisible())
  tv_warn(
    "A linha de base tem ", nrow(noise), " amostras para ", white$rank, " medidas independentes, e a covariância do ruído fica incerta; ",
    tv_number(100 * white$share), "% dela são uma diagonal. Uma base mais longa dá um mapa mais confiável."
  )
}

# Up to "most" peaks of a map (a value for each place, a row each), none within "apart" mm of a higher one.
tv_source_peaks <- function(places, values, most, apart) {
  found <- integer(0)
  for (i in order(values, decreasing = TRUE)) {
    near <- rowSums(sweep(places[found, , drop = FALSE], 2, places[i, ])^2) <= apart^2
    if (!any(near)) found <- c(found, i)
    if (length(found) == most) break
  }
  found
}

# Writes what the bench of sources opens. "surface" is the brain's edge (vertices in mm and faces) around a centre; each vertex
# shows the largest value that lies in its direction. "map" has a value for each of the "places", "series" (or NULL) also a
# column for each of the "times". "peaks" are rows of places, "sensors" a list of data and time, and "about" what else the bench
# reads, by its names there.
tv_save_sources <- function(surface, centre, places, map, series, times, peaks, sensors, about) {
  folder <- file.path(tv_out_dir(), "superficie-fonte")
  dir.create(folder, FALSE, TRUE)
  towards <- function(points) {
    away <- sweep(points, 2, centre)
    away / pmax(sqrt(rowSums(away^2)), 1e-9)
  }
  nearness <- tcrossprod(towards(surface$vertices), towards(places))
  project <- projection(nearness, places, about$espacamento_mm, centre)
  path <- tv_write_mesh(list(
    vertices = surface$vertices, faces = surface$faces, maps = list(list(name = "Fonte no pico", values = project(cbind(map))[, 1])),
    hemisphere = "ambos", structure = "Limite do compartimento cerebral do modelo", format = "trevalion"
  ), folder)

  shown <- apply(nearness[, peaks, drop = FALSE], 2, which.max)
  peaks <- peaks[!duplicated(shown)]
  height <- if (is.null(series)) map else apply(series, 1, max)
  about$posicoes <- data.frame(
    indice = unique(shown) - 1, x_mm = round(places[peaks, 1], 1), y_mm = round(places[peaks, 2], 1), z_mm = round(places[peaks, 3], 1),
    maximo = signif(height[peaks], 5)
  )
  if (!is.null(series)) {
    tv_write_file(file.path(folder, "serie-fonte.f32"), function(put) put(as.vector(project(series)), 4))
    about <- c(about, list(
      serie = "serie-fonte.f32", n_pos = nrow(surface$vertices), n_instantes = ncol(series), tempos = I(round(times, 6))
    ))
  }
  # The bench reads so much text, and draws no more samples than there are pixels.
  every <- ceiling(length(sensors$data) / 3e5)
  some <- seq(1, nrow(sensors$data), by = every)
  about$sensores_t0 <- sensors$time
  about$sensores_fs <- about$taxa_amostragem / every
  about$sensores <- unname(lapply(colnames(sensors$data), function(label) {
    list(rotulo = label, valores = I(signif(sensors$data[some, label], 4)))
  }))
  tv_write_file(file.path(folder, "serie-fonte.json"), tv_to_json(Filter(Negate(is.null), about)))
  tv_save_file("Superfície da fonte", path, paste0(
    "Abre na bancada de fonte", if (!is.null(series)) ", com o mapa em cada instante", ". Cada ponto da superfície mostra o maior ",
    "valor na sua direção: é uma projeção, não uma reconstrução do córtex."
  ))
}

# A function that brings values of places (a row each) to the surface. Every place shows in at least one vertex.
projection <- function(nearness, places, spacing, centre) {
  far <- max(sqrt(rowSums(sweep(places, 2, centre)^2)))
  within <- nearness >= cos(min(0.5, max(0.1, 0.9 * spacing / far)))
  within[cbind(seq_len(nrow(nearness)), max.col(nearness, "first"))] <- TRUE
  within[cbind(max.col(t(nearness), "first"), seq_len(ncol(nearness)))] <- TRUE
  pairs <- which(within, arr.ind = TRUE)
  pairs <- pairs[order(pairs[, 1]), ]
  count <- tabulate(pairs[, 1], nrow(nearness))
  # The places that each vertex shows, side by side; who has fewer repeats the first.
  members <- matrix(pairs[!duplicated(pairs[, 1]), 2], nrow(nearness), max(count))
  members[cbind(pairs[, 1], sequence(count))] <- pairs[, 2]
  function(values) {
    found <- values[members[, 1], , drop = FALSE]
    for (i in seq_len(ncol(members))[-1]) found <- pmax(found, values[members[, i], , drop = FALSE])
    found
  }
}

# The whole curve by which λ² was chosen: see tv_choose_lambda().
tv_draw_lambda <- function(choice) {
  colours <- stats::setNames(tv_palette(3), names(LAMBDA_RULES))
  graphics::par(mfrow = c(1, 2))
  curve <- choice$curve
  decades <- function(x) log10(pmax(x, 1e-300))
  marks <- function(x, y) {
    graphics::points(x, y, pch = ifelse(choice$found == choice$chosen, 19, 1), cex = 1.6, lwd = 2, col = colours)
  }
  tv_frame(range(decades(curve$misfit)), range(decades(curve$size)), "Resíduo (log10)", "Tamanho das fontes (log10)")
  graphics::lines(decades(curve$misfit), decades(curve$size), lwd = 1.8)
  marks(decades(choice$at$misfit), decades(choice$at$size))
  tv_frame(range(decades(curve$lambda2)), range(decades(curve$gcv)), "λ² (log10)", "Validação cruzada (log10)")
  graphics::lines(decades(curve$lambda2), decades(curve$gcv), lwd = 1.8)
  marks(decades(choice$found), decades(choice$at$gcv))
  graphics::legend("topleft", unname(LAMBDA_RULES), pch = 19, col = colours, bty = "n", cex = 0.8)
}

LAMBDA_RULES <- c(curva_l = "canto da curva-L", gcv = "validação cruzada", snr = "SNR declarada")

# The three choices of λ² in a sentence, and a warning where the two that look at the data disagree.
tv_tell_lambda <- function(choice, rule) {
  found <- choice$found
  if (is.na(found[["curva_l"]])) {
    if (rule == "curva_l") tv_warn("A curva-L destes dados não tem canto. A regularização foi escolhida pela validação cruzada.")
  } else if (abs(log10(found[["curva_l"]] / found[["gcv"]])) > 1) {
    tv_warn(
      "A curva-L (λ² = ", tv_number(found[["curva_l"]], 2), ") e a validação cruzada (λ² = ", tv_number(found[["gcv"]], 2), ") diferem por ",
      "mais de uma ordem de grandeza: a regularização não está bem determinada pelos dados, e o mapa depende dela."
    )
  }
  paste0(
    "Regularização: λ² = ", tv_number(choice$chosen, 3), ". As regras dão ", tv_enumeration(paste0(
      ifelse(is.na(found), "nenhum valor", vapply(found, tv_number, "", digits = 2)), " (", LAMBDA_RULES[names(found)], ")"
    )), "."
  )
}

# What limits every map of sources, in the order in which it matters.
tv_source_limits <- function(electrodes, rank, positions, method, template) {
  if (electrodes < 32) {
    tv_warn(
      "São só ", electrodes, " eletrodos. Com os 19 da montagem clínica 10-20 há mais de mil incógnitas para cada medida: o mapa sai ",
      "suave e plausível, mas diz pouco sobre a anatomia. Recomendam-se 64 ou mais."
    )
  }
  if (template) {
    tv_warn(
      "As posições dos eletrodos são de molde, supostas pelos nomes sobre uma esfera padrão, e não medidas neste participante. Isso ",
      "desloca o pico tipicamente de 5 a 15 mm."
    )
  }
  c(
    paste0(
      "Há ", 3 * positions, " incógnitas para ", rank, " medidas independentes, ", round(3 * positions / rank), " para cada uma: entre ",
      "infinitas soluções que explicam os dados igualmente bem, a regularização escolhe uma. A resolução é da ordem de centímetros."
    ),
    if (method == "sloreta") "O sLORETA só acerta o lugar exato sem ruído e com uma única fonte pontual.",
    "Não use este mapa para localizar um foco epileptogênico com fim cirúrgico."
  )
}

METHOD_NAMES <- c(mne = "norma mínima", dspm = "dSPM", sloreta = "sLORETA", eloreta = "eLORETA", lcmv = "LCMV")

# The name of an inverse method, and the unit of what it gives.
tv_inverse_name <- function(method) METHOD_NAMES[[method]]
tv_inverse_unit <- function(method) if (method %in% c("mne", "eloreta")) "nAm" else ""

# What the bench of sources reads about a result, by its names there.
tv_source_record <- function(stretch, recording, white, choice, method, found, positions, spacing) {
  regularised <- method != "lcmv"
  list(
    metodo = method, unidade = tv_inverse_unit(method), n_eletrodos = nrow(recording$channels), n_medidas = white$rank,
    n_fontes = positions, razao_subdeterminacao = 3 * positions / white$rank, espacamento_mm = spacing,
    taxa_amostragem = recording$rate, janela = stretch$window, base = stretch$base, instante_pico = found$instant,
    molde = recording$template, regularizacao = if (regularised) choice$rule, regra_regularizacao = if (regularised) choice$rule,
    lambda2 = if (regularised) choice$chosen, snr = if (regularised) tv_param("snr")
  )
}

# The map at its highest instant ("map"), the highest value of each position ("height") and, but for LCMV, the map at each of the
# "times" ("series").
tv_source_map <- function(method, problem, lambda2, gain, data, stretch) {
  if (method == "lcmv") {
    index <- tv_activity_index(gain, data)
    # The moment at which the scalp has most to show.
    return(list(map = index, height = index, instant = stretch$time[which.max(rowSums(data^2))]))
  }
  kernel <- tv_inverse_kernel(problem, lambda2, method)
  # Some 80 MB of maps are enough to watch.
  some <- seq(1, nrow(data), by = ceiling(nrow(data) * nrow(kernel) / 3 / 1e7))
  series <- tv_source_strength(kernel, data[some, , drop = FALSE])
  best <- arrayInd(which.max(series), dim(series))[2]
  times <- stretch$time[some]
  list(map = series[, best], height = apply(series, 1, max), instant = times[best], series = series, times = times)
}

# A place as "−35, −15, 45".
tv_place_text <- function(place) paste(sub("-", "\u2212", round(place)), collapse = ", ")

# How strong the "peaks" (rows of the grid) of what tv_source_map() found are over time.
tv_draw_source_courses <- function(grid, found, peaks, unit) {
  colours <- rep(tv_palette(5), length.out = length(peaks))
  names <- paste0("(", apply(grid[peaks, , drop = FALSE], 1, tv_place_text), ")")
  tv_plot("Curso dos picos no tempo", {
    tv_legend(names, colours, lty = 1)
    strength <- paste0("Força da fonte", if (nzchar(unit)) paste0(" (", unit, ")"))
    tv_frame(range(found$times), c(0, max(found$series)), "Tempo no registro (s)", strength)
    graphics::matlines(found$times, t(found$series[peaks, , drop = FALSE]), lty = 1, lwd = 1.8, col = colours)
    graphics::abline(v = found$instant, lty = 3)
  }, "A linha pontilhada é o instante do mapa.")
}

# The same peaks as a table.
tv_source_table <- function(grid, found, peaks, unit) {
  table <- data.frame(round(grid[peaks, , drop = FALSE], 1), found$height[peaks])
  names(table) <- c("x (mm)", "y (mm)", "z (mm)", paste0("Força", if (nzchar(unit)) paste0(" (", unit, ")")))
  if (!is.null(found$series)) {
    table$`Instante (s)` <- found$times[max.col(found$series[peaks, , drop = FALSE], "first")]
  }
  table
}
