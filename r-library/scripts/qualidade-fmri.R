#' id: qualidade-fmri
#' title: Qualidade da série funcional (fMRI)
#' summary: Mede numa série funcional o movimento da cabeça (FD), os saltos do sinal (DVARS), os
#'   cortes com falhas e a relação sinal-ruído no tempo (tSNR), e marca os volumes a censurar.
#' description: Use antes de preparar a série, para decidir se ela serve e quais volumes pesar com cuidado. O cartão mede e não muda a série. Além do que passa dos limites, marca os volumes longe do nível de sinal da série, como os primeiros, mais claros em muitos aparelhos.
#' O movimento vem de um realinhamento rápido. As outras medidas usam a série como foi adquirida: parte do que elas mostram some depois do realinhamento, feito pelo cartão “Preparo da série funcional”. Ele também lê a tabela por volume que este cartão grava.
#' category: qualidade
#' inputs: nifti | 1 | 1 | A série funcional 4D
#' param: limiar_fd | Limite do deslocamento (mm) | number | 0.5 | min=0.05, max=10, step=0.05,
#'   help=Volumes que se deslocam mais do que isto em relação ao anterior são marcados. Use 0,5 mm
#'   em análises usuais e 0,2 mm em conectividade. Fonte: Power et al. (2014).
#' param: limiar_dvars | Limite do salto do sinal (DVARS) | number | 1.5 | min=1, max=20, step=0.1,
#'   help=Quantas vezes o salto entre dois volumes precisa passar do que o ruído da própria série
#'   explica para o volume ser marcado.
#' param: limiar_corte | Limite dos cortes com falhas (%) | number | 5 | min=0.5, max=100,
#'   step=0.5, help=Um corte conta como falho quando seu sinal médio difere dos volumes e dos
#'   cortes vizinhos em mais do que isto.
#' param: limiar_mascara | Limiar da máscara | number | 0.2 | min=0.02, max=0.9, step=0.01,
#'   help=Fração da faixa de intensidades da imagem média (do percentil 2 ao 98) acima da qual um
#'   voxel conta como cabeça.
#' tags: fmri, bold, movimento, qualidade
#' estimatedTime: 1 minuto
#' tempoLimiteMin: 60
#' references: Power JD, Mitra A, Laumann TO, Snyder AZ, Schlaggar BL, Petersen SE. Methods to detect, characterize, and remove motion artifact in resting state fMRI. NeuroImage. 2014;84:320-341.
#' references: Nichols TE. Notes on creating a standardized version of DVARS. arXiv:1704.01469. 2017.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(2, "Lendo")
  threshold <- tv_param("limiar_mascara")
  series <- tv_read_series(
    threshold = threshold, grow = 2, told = function(share) tv_progress(2 + 18 * share, "Lendo")
  )
  tv_warn_of_bridged(list(series$volume))
  count <- nrow(series$data)
  motion <- tv_follow_motion(
    function(i) tv_series_map(series, series$data[i, ]), count, series$volume, tv_series_map(series, 1) > 0,
    places = 1e4, told = function(share) tv_progress(20 + 50 * share, "Medindo o movimento")
  )
  series <- tv_series_part(series, tv_bright(series$mean, threshold)[series$inside])

  tv_progress(70, "Medindo o sinal")
  moved <- tv_displacement(motion)$power
  dvars <- tv_dvars(series$data)
  limit <- tv_param("limiar_dvars") * tv_expected_dvars(series$data)
  faults <- slice_faults(series)
  faulty <- which(abs(faults) > tv_param("limiar_corte"), arr.ind = TRUE)
  global <- rowMeans(series$data)
  global <- 100 * (global / mean(global) - 1)
  tsnr <- steadiness(series$data)

  reasons <- cbind(
    odd = tv_odd_volumes(series$data), moved = moved > tv_param("limiar_fd"), jumped = !is.na(dvars) & dvars > limit,
    faulty = seq_len(count) %in% faulty[, 1]
  )
  marked <- rowSums(reasons) > 0

  tv_metric("Volumes marcados", 100 * mean(marked), "%")
  tv_metric("Deslocamento médio entre volumes", mean(moved[-1]), "mm")
  tv_metric("Maior deslocamento entre volumes", max(moved), "mm")
  tv_metric("Relação sinal-ruído no tempo, mediana", stats::median(tsnr), NULL, "Média dividida pelo desvio-padrão.")
  tv_metric("Salto médio do sinal, DVARS", mean(dvars, na.rm = TRUE), "% do sinal")
  tv_metric("Cortes com falhas", nrow(faulty))
  tv_metric("Variação do sinal global", stats::sd(global), "%")
  tv_metric("Volumes", count)
  tv_text("Resultado", verdict(reasons, marked, moved, tsnr))

  tv_progress(80, "Desenhando")
  tv_plot("Movimento e sinal ao longo da série", height = 8, {
    graphics::par(mfrow = c(3, 1))
    tv_draw_course(moved, "Deslocamento (mm)", marked, tv_param("limiar_fd"))
    tv_draw_course(dvars, "DVARS (%)", marked, limit)
    tv_draw_course(global, "Sinal global (%)", marked)
  }, "Faixas claras são os volumes marcados; linhas tracejadas, os limites.")
  tv_plot("Posição da cabeça", tv_draw_motion(motion), height = 6)
  tv_plot("Falhas do sinal por corte", draw_faults(faults))
  tv_plot("Relação sinal-ruído no tempo", height = 6, {
    tv_draw_amounts(replace(series$volume, "data", list(series$mean)), replace(series$mean + NA, series$inside, tsnr))
  })

  tv_table(
    "Movimento e censura por volume", tv_volume_table(motion, moved, dvars, marked),
    file = tv_companion_name(series$volume$path, "movimento")
  )
  if (nrow(faulty)) {
    tv_table("Lista dos cortes com falhas", data.frame(
      Volume = faulty[, 1], Corte = faulty[, 2], `Diferença do sinal (%)` = faults[faulty], check.names = FALSE
    ))
  }
  tv_save_nifti(
    "Mapa da relação sinal-ruído no tempo", tv_series_map(series, tsnr), tv_derived_name(series$volume$path, "tsnr"),
    series$volume, type = "float32"
  )
}

# How far each slice's mean signal leaves its course over the neighbouring volumes, in %. When the head moves up or down,
# slices change together: so only what sets a slice apart from those on both sides counts. These are two slices away,
# since a fault may hit two at once. Slices at the edge of the head have too few voxels to tell.
slice_faults <- function(series) {
  size <- series$volume$dim
  slice <- (series$inside - 1) %/% (size[1] * size[2]) + 1
  voxels <- tabulate(slice, size[3])
  enough <- which(voxels >= max(voxels) / 10)
  faults <- matrix(0, nrow(series$data), size[3])
  if (length(enough) < 5) return(faults)
  signal <- vapply(enough, function(k) rowMeans(series$data[, slice == k, drop = FALSE]), numeric(nrow(faults)))
  away <- 100 * (signal / apply(signal, 2, stats::runmed, k = 7) - 1)
  last <- ncol(away)
  below <- away - away[, c(3, 4, seq_len(last - 2))]
  above <- away - away[, c(3:last, last - 3, last - 2)]
  faults[, enough] <- ifelse(below * above > 0, sign(below) * pmin(abs(below), abs(above)), 0)
  faults
}

# Each voxel's mean over its standard deviation, once a slow bend is taken away.
steadiness <- function(data) {
  count <- nrow(data)
  bend <- cbind(1, stats::poly(seq_len(count), 2))
  unlist(lapply(tv_column_blocks(data), function(some) {
    part <- data[, some, drop = FALSE]
    spread <- sqrt(colSums(tv_project_out(part, bend)$data^2) / (count - 3))
    ifelse(spread > 0, colMeans(part) / spread, 0)
  }))
}

verdict <- function(reasons, marked, moved, tsnr) {
  count <- length(marked)
  volumes <- function(n) paste(n, if (n == 1) "volume" else "volumes")
  told <- c(
    odd = "pelo nível do sinal", moved = "pelo deslocamento", jumped = "pelo salto do sinal", faulty = "por cortes com falhas"
  )
  each <- colSums(reasons)
  paste0(
    if (!any(marked)) {
      paste0("Nenhum dos ", count, " volumes passa dos limites. ")
    } else {
      paste0(
        sum(marked), " de ", volumes(count), " (", tv_number(100 * mean(marked), 2), "%) ",
        if (sum(marked) == 1) "passa" else "passam", " dos limites: ",
        paste(each[each > 0], told[each > 0], collapse = ", "),
        if (sum(each) > sum(marked)) " (alguns por mais de um motivo)", ". "
      )
    },
    "Entre um volume e o seguinte a cabeça se deslocou ", tv_number(mean(moved[-1]), 2), " mm em média e ",
    tv_number(max(moved), 2), " mm no máximo. A metade dos voxels tem relação sinal-ruído no tempo acima de ",
    tv_number(stats::median(tsnr), 2), "; compare-a só entre séries do mesmo protocolo. ",
    if (mean(marked) > 0.5) {
      "Mais da metade da série está marcada: considere repetir a aquisição ou deixá-la fora do estudo."
    } else {
      "Para realinhar a série e tratar os volumes marcados, siga com o cartão “Preparo da série funcional” e junte a tabela por volume."
    }
  )
}

draw_faults <- function(faults) {
  ends <- dim(faults) + 0.5
  tv_frame(c(0.5, ends[1]), c(0.5, ends[2]), "Volume", "Corte")
  limit <- tv_param("limiar_corte")
  colours <- t(tv_two_sided_colours(faults / limit))
  graphics::rasterImage(colours[rev(seq_len(nrow(colours))), , drop = FALSE], 0.5, 0.5, ends[1], ends[2], interpolate = FALSE)
  note <- paste0("laranja: menos sinal, azul: mais; cor cheia a ", tv_number(limit), "%")
  graphics::mtext(note, 3, 0.4, outer = TRUE, adj = 0.98, cex = 0.8 * graphics::par("cex"))
}

tv_run(analysis())
