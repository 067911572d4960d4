#' id: correcao-campo-vies
#' title: Corrigir o campo de viés de intensidade
#' summary: Estima e retira de um volume estrutural a variação lenta de brilho que a antena do
#'   aparelho deixa, à maneira do N3 e do N4, e devolve o volume corrigido e o campo estimado.
#' description: O mesmo tecido fica mais claro de um lado da cabeça que do outro. O olho quase não nota, mas limiares e segmentações erram. O cartão procura o campo suave que, retirado, deixa o histograma do tecido mais nítido.
#' O campo tem média 1 dentro da máscara, e por isso a correção não muda o brilho médio do exame. Uma máscara só do encéfalo dá um campo mais exato que a da cabeça inteira.
#' category: preparacao
#' inputs: nifti | 1 | 2 | O volume estrutural e, se houver, a máscara do tecido
#' param: mascara | Máscara do tecido | select | otsu | options=otsu:Limiar de Otsu, percentil:Percentil
#'   da imagem, arquivo:O segundo arquivo, help=Onde o campo é estimado e medido. Otsu e o
#'   percentil separam a cabeça do ar; uma máscara do encéfalo, feita antes, dá o melhor resultado.
#' param: percentil | Percentil do fundo (%) | number | 50 | min=0, max=99, step=1, help=Os voxels
#'   abaixo deste percentil do volume inteiro contam como fundo. Só para a máscara por percentil.
#' param: espacamento | Espaçamento inicial (mm) | number | 200 | min=10, max=1000, step=10,
#'   help=Distância entre os pontos de controle do campo no primeiro nível. Maior é mais rígido e
#'   mais seguro; abaixo de 50 mm o campo disputa com a anatomia.
#' param: niveis | Níveis | integer | 4 | min=1, max=8, help=A cada nível a distância entre os
#'   pontos de controle cai à metade: quatro níveis a partir de 200 mm acabam em 25 mm. Fonte:
#'   Tustison et al. (2010).
#' param: iteracoes | Iterações por nível | integer | 50 | min=1, max=500, help=O máximo de voltas
#'   em cada nível. Um nível acaba antes quando o campo para de mudar: entre duas voltas, um
#'   coeficiente de variação abaixo de 0,001, ou de 0,0002 com a máscara do segundo arquivo.
#' param: shrink | Redução | integer | 4 | min=1, max=8, help=Em quantas vezes se reduz a cópia em
#'   que o campo é estimado. Diminui sozinha para que os voxels da cópia não passem de 4 mm. O
#'   campo final é sempre calculado na grade do volume.
#' param: motor | Motor | select | automatico | options=automatico:Automático, ants:ANTs (N4), r:R,
#'   help=Com o que o campo é calculado. Esta versão traz o motor em R; pedido o ANTs, o cartão
#'   avisa e corrige com o motor em R.
#' param: gravar_campo | Salvar o campo | boolean | true | help=Grava o campo estimado como NIfTI
#'   na grade do volume, para ver se ele é suave ou para corrigir outra imagem alinhada a esta:
#'   basta dividi-la por ele.
#' tags: volume, intensidade, campo de viés, N4
#' estimatedTime: alguns segundos
#' references: Sled JG, Zijdenbos AP, Evans AC. A nonparametric method for automatic correction of intensity nonuniformity in MRI data. IEEE Transactions on Medical Imaging. 1998;17(1):87-97.
#' references: Tustison NJ, Avants BB, Cook PA, et al. N4ITK: improved N3 bias correction. IEEE Transactions on Medical Imaging. 2010;29(6):1310-1320.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(5, "Lendo")
  volume <- tv_read_volume(tv_file())
  volume$data[!is.finite(volume$data)] <- NA
  mask <- tissue_of(volume)
  if (tv_param("motor") == "ants") {
    tv_warn("Esta versão não traz o motor ANTs: o campo foi calculado pelo motor em R.")
  }
  if (tv_param("espacamento") < 50) {
    tv_warn(
      "Com pontos de controle a menos de 50 mm já no primeiro nível, o campo pode levar consigo diferenças ",
      "verdadeiras entre tecidos. Compare o campo com a anatomia antes de usar o resultado."
    )
  }

  tv_progress(15, "Estimando o campo")
  found <- estimate_field(volume, mask)
  field <- found$field
  corrected <- volume$data / field
  report(volume$data[mask], corrected[mask], field[mask], found$levels)

  tv_progress(70, "Gravando")
  tv_save_nifti(
    "Volume corrigido", corrected, tv_derived_name(volume$path, "corrigido"), volume, type = "float32",
    over = NA
  )
  if (tv_param("gravar_campo")) tv_save_nifti(
    "Campo de viés", field, tv_derived_name(volume$path, "campo"), volume, type = "float32"
  )

  tv_progress(85, "Desenhando")
  tv_plot("Intensidade do tecido antes e depois", draw_tissue(volume$data[mask], corrected[mask]))
  window <- stats::quantile(volume$data[mask], c(0, 0.995), names = FALSE) * c(0, 1)
  shown <- function(data) replace(volume, "data", list(data))
  tv_plot("Volume antes da correção", tv_draw_slices(volume, n = 8, window = window), height = 4.5)
  tv_plot("Volume depois da correção", height = 4.5, {
    tv_draw_slices(shown(corrected), n = 8, window = window)
  })
  range <- range(field[mask])
  tv_plot("Campo dentro da máscara", height = 4.5, {
    tv_draw_slices(shown(replace(field, !mask, NA)), n = 8, window = range + c(-1e-6, 1e-6))
  }, description = paste0("De ", tv_number(range[1]), " (preto) a ", tv_number(range[2]), " (branco)."))
}

# Where there is tissue. Only there is the field known; what has no logarithm stays out.
tissue_of <- function(volume) {
  values <- tv_finite(volume)
  kind <- tv_param("mascara")
  if (kind != "arquivo" && length(tv_files()) > 1) {
    tv_warn("O segundo arquivo não foi usado. Para usá-lo como máscara, escolha “O segundo arquivo”.")
  }
  if (kind == "arquivo") {
    if (length(tv_files()) < 2) {
      tv_fail("Falta a máscara do tecido: escolha-a como segundo arquivo, ou use a máscara de Otsu.")
    }
    mask <- tv_read_mask(tv_file(2))
    tv_same_grid(list(volume, mask))
    mask <- mask$data
  } else {
    mask <- volume$data > if (kind == "otsu") {
      tv_otsu(values)
    } else {
      tv_describe(values, tv_param("percentil") / 100)[[6]]
    }
  }
  mask <- mask & !is.na(volume$data) & volume$data > 0
  if (sum(mask) < 1000) {
    tv_fail(
      "A máscara do tecido tem só ", sum(mask), " voxels com intensidade acima de zero, pouco para estimar ",
      "um campo. Confira o volume ou escolha outra máscara."
    )
  }
  mask
}

report <- function(before, after, field, levels) {
  spread <- function(values) 100 * stats::sd(values) / mean(values)
  varied <- spread(field)
  tv_metric(
    "Variação do campo", varied, "%", "Coeficiente de variação do campo dentro da máscara; 0 é um campo plano."
  )
  tv_metric("Coeficiente de variação do tecido antes", spread(before), "%")
  tv_metric("Coeficiente de variação do tecido depois", spread(after), "%")
  range <- tv_number(range(field))
  tv_text("Resultado", c(
    paste0(
      "Dentro da máscara, o campo ia de ", range[1], " a ", range[2], " vezes o brilho médio. ",
      if (varied < 2) {
        "Ele é quase plano: neste volume havia pouco a corrigir."
      } else {
        "O volume corrigido foi dividido por ele."
      }
    ),
    paste0(
      "Máscara: ", c(otsu = "limiar de Otsu", percentil = "percentil da imagem", arquivo = "segundo arquivo")[[
        tv_param("mascara")
      ]], ", com ", length(field), " voxels. Motor: R, à maneira do N3 e do N4."
    )
  ))
  going <- levels$moved >= STILL
  if (any(going)) {
    tv_warn(
      "O campo ainda mudava quando acabaram as iterações do nível ", paste(which(going), collapse = ", "),
      ". Com mais iterações o resultado pode mudar um pouco."
    )
  }
  names(levels) <- c("Espaçamento (mm)", "Iterações", "Última mudança (coeficiente de variação)")
  tv_table("Níveis do ajuste", data.frame(Nível = seq_len(nrow(levels)), levels, check.names = FALSE))
}

draw_tissue <- function(before, after) {
  both <- list(Antes = before, Depois = after)
  edges <- do.call(seq, c(as.list(range(lapply(both, stats::quantile, c(0.001, 0.999)))), length.out = 101))
  share <- vapply(both, function(x) 100 * tabulate(findInterval(x, edges), 101)[-101] / length(x), edges[-1])
  tv_frame(range(edges), c(0, max(share)), "Intensidade", "Voxels da máscara (%)")
  colours <- tv_palette(2)
  graphics::matlines((edges[-1] + edges[-101]) / 2, share, lty = 1, lwd = 2, col = colours)
  graphics::legend("topleft", names(both), col = colours, lwd = 2, bty = "n", cex = 0.85)
}

# --- The field ---

# The field on the volume's grid, with mean 1 in the mask, and what each level did. The logarithms of the
# intensities are those of a sharper histogram plus the field's. Each round finds what the sharper histogram
# expects in each voxel, and fits the difference by a smooth surface.
estimate_field <- function(volume, mask) {
  copy <- reduced(volume, mask)
  corrected <- copy$values
  surfaces <- list()
  levels <- NULL
  # Within a brain the small steps lead nearer to the field; in a whole head they would follow the anatomy.
  enough <- if (tv_param("mascara") == "arquivo") STILL / 5 else STILL
  for (level in seq_len(tv_param("niveis"))) {
    step <- tv_param("espacamento") / 2^(level - 1)
    weights <- Map(spline_weights, copy$places, volume$dim, volume$spacing, step)
    if (prod(vapply(weights, ncol, 0)) > MOST_POINTS) {
      if (level == 1) {
        tv_fail(
          "Pontos de controle a cada ", tv_number(step), " mm são demais para este volume: o campo seguiria a ",
          "anatomia. Escolha um espaçamento maior."
        )
      }
      tv_warn(
        "O campo parou no nível ", level - 1, ": com pontos de controle a cada ", tv_number(step),
        " mm ele seguiria a anatomia. Use menos níveis ou um espaçamento maior."
      )
      break
    }
    fit <- surface_through(weights, copy$inside)
    points <- 0
    for (round in seq_len(tv_param("iteracoes"))) {
      added <- fit(corrected - expected_of(corrected))
      change <- along_axes(added, weights)[copy$inside]
      points <- points + added
      corrected <- corrected - change
      moved <- stats::sd(exp(change)) / mean(exp(change))
      if (moved < enough) break
    }
    surfaces[[level]] <- list(points = points, step = step)
    levels <- rbind(levels, data.frame(step, round, moved))
    tv_progress(15 + 50 * level / tv_param("niveis"))
  }
  field <- evaluate(surfaces, volume)
  # Outside the mask nothing holds the surfaces.
  known <- range(field[mask])
  field <- array(exp(pmin(pmax(field, known[1]), known[2])), volume$dim)
  list(field = field / mean(field[mask]), levels = levels)
}

# The sum of the surfaces on the volume's own grid: an enlarged copy of them would have steps. All join in the
# product along the last axis, the only large one.
evaluate <- function(surfaces, volume) {
  everywhere <- lapply(volume$dim, function(n) seq_len(n) - 1)
  weights <- lapply(surfaces, function(one) {
    Map(spline_weights, everywhere, volume$dim, volume$spacing, one$step)
  })
  planes <- Map(function(one, w) {
    points <- dim(one$points)[3]
    matrix(along_axes(one$points, list(w[[1]], w[[2]], diag(points))), ncol = points)
  }, surfaces, weights)
  tcrossprod(do.call(cbind, planes), do.call(cbind, lapply(weights, `[[`, 3)))
}

# A field with more points than this would follow the anatomy, and take minutes.
MOST_POINTS <- 4000
STILL <- 0.001

# A smaller copy of the tissue: the logarithms of its values, where they lie ("inside") and where the copy's
# voxels have their middles, in voxels of the volume from zero.
reduced <- function(volume, mask) {
  # At most 4 mm, and not too few along any axis.
  factor <- pmax(1, pmin(tv_param("shrink"), floor(4 / volume$spacing), volume$dim %/% 8))
  if (tv_param("mascara") == "arquivo") {
    # Picked voxels stay pure tissue, where means would blend neighbours. In a head with its skull and skin the means do
    # better.
    places <- Map(function(n, by) seq((by - 1) %/% 2, n - 1, by), volume$dim, factor)
    pick <- function(data) data[places[[1]] + 1, places[[2]] + 1, places[[3]] + 1, drop = FALSE]
    inside <- pick(mask)
    return(list(values = log(pick(volume$data)[inside]), inside = inside, places = places))
  }
  coarser <- function(data) tv_coarser(replace(volume, "data", list(data)), factor)$data
  share <- coarser(mask + 0)
  # Only tissue counts for the mean of a voxel at its border.
  tissue <- coarser(replace(volume$data, !mask, 0)) / share
  inside <- share >= 0.5
  if (sum(inside) < 100) {
    tv_fail(
      "A máscara do tecido é fina ou esburacada demais para estimar um campo. Escolha outra, ou uma redução ",
      "menor."
    )
  }
  middles <- function(n, by, last) pmin((seq_len(n) - 1) * by + (by - 1) / 2, last - 1)
  list(
    values = log(tissue[inside]), inside = inside, places = Map(middles, dim(share), factor, volume$dim)
  )
}

# What each value would be without a field: its mean under the histogram that, blurred by a Gaussian, gives
# the one found (Sled et al. 1998).
expected_of <- function(values, bars = 200, width = 0.15, noise = 0.01) {
  low <- min(values)
  step <- max(diff(range(values)), 1e-6) / (bars - 1)
  # Each value counts for the two bars between which it lies.
  bar <- pmin(floor((values - low) / step), bars - 2) + 1
  part <- (values - low) / step - (bar - 1)
  counts <- numeric(bars)
  shares <- rowsum(c(1 - part, part), c(bar, bar + 1))
  counts[as.integer(rownames(shares))] <- shares

  # Room on both sides, since the transform joins the ends.
  size <- 512
  room <- (size - bars) %/% 2
  found <- replace(numeric(size), room + seq_len(bars), counts)
  away <- pmin(seq_len(size) - 1, size + 1 - seq_len(size)) * step
  blur <- exp(-away^2 * 4 * log(2) / width^2)
  blur <- stats::fft(blur / sum(blur))
  back <- function(spectrum) Re(stats::fft(spectrum, inverse = TRUE)) / size
  sharp <- pmax(0, back(stats::fft(found) * Conj(blur) / (Mod(blur)^2 + noise)))
  intensity <- low + (seq_len(size) - 1 - room) * step
  weight <- back(stats::fft(sharp) * blur)
  mean <- ifelse(weight > 1e-9 * max(weight), back(stats::fft(sharp * intensity) * blur) / weight, intensity)
  mean <- mean[room + seq_len(bars)]
  mean[bar] + part * (mean[bar + 1] - mean[bar])
}

# How much each control point of a cubic B-spline counts at each place along an axis of n voxels.
spline_weights <- function(places, n, spacing, step) {
  length <- max(n - 1, 1)
  spans <- max(1, ceiling(length * spacing / step - 1e-9))
  at <- places / length * spans
  first <- pmin(floor(at), spans - 1)
  t <- at - first
  four <- cbind((1 - t)^3, 3 * t^3 - 6 * t^2 + 4, -3 * t^3 + 3 * t^2 + 3 * t + 1, t^3) / 6
  weights <- matrix(0, length(places), spans + 3)
  weights[cbind(rep(seq_along(places), 4), rep(first, 4) + rep(1:4, each = length(places)))] <- four
  weights
}

# An array with a matrix applied along each axis.
along_axes <- function(data, matrices) {
  for (matrix in matrices) {
    size <- dim(data)
    dim(data) <- c(size[1], size[2] * size[3])
    data <- matrix %*% data
    dim(data) <- c(nrow(matrix), size[-1])
    data <- aperm(data, c(2, 3, 1))
  }
  data
}

# A function that gives the control points whose surface lies nearest to values inside the mask. Bending has
# its price: without it the fine levels take up the folds of the cortex.
surface_through <- function(weights, inside, price = 30) {
  count <- vapply(weights, ncol, 0L)
  # Two points meet only when they are near: the products of their weights, added up over the mask.
  near <- lapply(count, function(n) which(abs(outer(seq_len(n), seq_len(n), `-`)) <= 3, arr.ind = TRUE))
  products <- Map(function(w, pair) t(w[, pair[, 1], drop = FALSE] * w[, pair[, 2], drop = FALSE]), weights, near)
  sums <- along_axes(inside + 0, products)
  place <- function(side) {
    one <- Map(function(pair, by) (pair[, side] - 1) * by, near, cumprod(c(1, count))[1:3])
    as.vector(outer(outer(one[[1]], one[[2]], `+`), one[[3]], `+`)) + 1
  }
  system <- matrix(0, prod(count), prod(count))
  system[cbind(place(1), place(2))] <- sums
  for (axis in 1:3) {
    parts <- lapply(count, diag)
    parts[[axis]] <- crossprod(diff(parts[[axis]], differences = 2))
    system <- system + price * sum(inside) / prod(count) *
      kronecker(parts[[3]], kronecker(parts[[2]], parts[[1]]))
  }
  diag(system) <- diag(system) + 1e-6 * mean(diag(system))
  triangle <- chol(system)
  down <- lapply(weights, t)
  function(values) {
    sums <- as.vector(along_axes(replace(inside + 0, inside, values), down))
    array(backsolve(triangle, backsolve(triangle, sums, transpose = TRUE)), count)
  }
}

tv_run(analysis())
