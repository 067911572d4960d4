#' id: dwi-fodf-csd
#' title: fODF por deconvolução esférica restrita (CSD)
#' summary: Estima em cada voxel a distribuição das orientações das fibras por deconvolução
#'   esférica restrita, com os picos refinados e um mapa de quantas orientações há (NuFO).
#' description: Onde fibras se cruzam, o tensor mostra uma direção que não é de nenhuma delas. A deconvolução parte do sinal que uma fibra sozinha dá nesta aquisição e pergunta que fibras, somadas, explicam o sinal de cada voxel.
#' Usa a casca de maior b que tem direções bastantes. Funciona melhor com b a partir de 2000 s/mm² e 45 direções ou mais.
#' O visualizador desenha a fODF gravada sobre os cortes, e o cartão de tractografia segue os picos.
#' category: imagem
#' inputs: nifti | 1 | 1 | Uma aquisição de difusão 4D, com os arquivos .bval e .bvec ao lado
#' param: arquivo_bval | Arquivo .bval | string |  | help=Caminho do arquivo com os valores de b. Vazio:
#'   o arquivo com o nome do volume e essa extensão, na mesma pasta.
#' param: arquivo_bvec | Arquivo .bvec | string |  | help=Caminho do arquivo com as direções dos
#'   gradientes, procurado do mesmo jeito quando vazio.
#' param: b0_max | Maior b que conta como b0 (s/mm²) | number | 50 | min=0, max=500, help=Volumes
#'   com b até este valor contam como sem difusão. Use 50 em protocolos clínicos e 0 quando o b0
#'   está gravado como exatamente zero.
#' param: limiar_mascara | Limiar da máscara | number | 0.1 | min=0, max=0.9, step=0.01,
#'   help=Fração do máximo robusto do b0 acima da qual um voxel entra na deconvolução. Use 0,15 ou
#'   0,2 com muito ruído de fundo.
#' param: lmax_teto | Teto da ordem dos harmônicos | integer | 8 | min=4, max=12, help=A ordem
#'   usada é a maior que o número de direções diferentes permite, sem passar deste teto. Use 6 em
#'   aquisições com muito ruído. Fonte: Tournier (2007).
#' param: fa_resposta | FA mínima da resposta inicial | number | 0.7 | min=0.2, max=0.95,
#'   step=0.05, help=Anisotropia fracionada mínima dos voxels que dão a primeira resposta de uma
#'   fibra sozinha. Baixa por si quando restam voxels de menos.
#' param: iter_resposta | Iterações da calibração da resposta | integer | 8 | min=0, max=20,
#'   help=Máximo de rodadas em que a resposta é refeita só com os voxels que mostram um pico. Com
#'   0, vale a resposta do tensor nos voxels de FA alta. Fonte: Tax (2014).
#' param: limiar_pico | Limiar dos picos secundários | number | 0.5 | min=0.05, max=1, step=0.05,
#'   help=Fração da amplitude do pico principal que um pico secundário precisa alcançar para
#'   contar.
#' param: separacao_min | Separação mínima dos picos (graus) | number | 25 | min=5, max=90,
#'   help=Máximos mais próximos que este ângulo contam como um pico. Abaixo de 20° uma fODF de
#'   ordem 8 não separa fibras reais, e o NuFO conta ruído.
#' param: salvar_mapas | Gravar os mapas | boolean | true | help=Grava as direções dos picos, o
#'   mapa NuFO e o mapa direcional de cores do pico principal como NIfTI de 32 bits.
#' param: salvar_coeficientes | Gravar a fODF inteira | boolean | true | help=Grava um NIfTI 4D com
#'   um volume por coeficiente, para o visualizador e a tractografia. É a saída mais pesada: cerca
#'   de 200 MB com voxels de 1,5 mm.
#' tags: difusão, dwi, fodf, csd, cruzamentos
#' estimatedTime: alguns minutos
#' references: Tournier JD, Calamante F, Connelly A. Robust determination of the fibre orientation distribution in diffusion MRI: non-negativity constrained super-resolved spherical deconvolution. NeuroImage. 2007;35(4):1459-1472.
#' references: Tax CMW, Jeurissen B, Vos SB, Viergever MA, Leemans A. Recursive calibration of the fiber response function for spherical deconvolution of diffusion MRI data. NeuroImage. 2014;86:67-80.
#' references: Dell'Acqua F, Simmons A, Williams SCR, Catani M. Can spherical deconvolution provide more information than fiber orientations? Human Brain Mapping. 2013;34(10):2464-2483.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(3, "Lendo")
  diffusion <- tv_read_diffusion(15)
  table <- diffusion$table
  # The highest b value tells fibres apart best, unless its shell has far fewer directions than another.
  counts <- tv_directions_of_shells(table)
  shell <- max(which(counts >= min(45, 0.8 * max(counts))))
  count <- counts[shell]
  if (count < 15) {
    tv_fail(
      "Nenhuma casca tem 15 direções diferentes, de que a deconvolução precisa; a melhor, com b = ",
      tv_number(round(table$shells[shell]), 5), " s/mm², tem ", count, ". Use o cartão “Métricas do tensor de ",
      "difusão (DTI)”."
    )
  }
  used <- table$shell == shell
  directions <- table$directions[used, ]
  lmax <- tv_largest_order(count, tv_param("lmax_teto"))

  tv_progress(10, "Calibrando a resposta de uma fibra")
  tensor <- tv_tensor_measures(tv_fit_tensor(diffusion$signals, table$b, table$directions)$tensor)
  signals <- diffusion$signals[, used]
  response <- calibrated(signals, directions, tensor, lmax)

  tv_progress(25, "Deconvoluindo")
  fodf <- tv_deconvolve(signals, tv_fibre_design(directions, response$shape), told = function(share) {
    tv_progress(25 + 45 * share)
  })

  tv_progress(70, "Procurando os picos")
  peaks <- tv_peaks(fodf, tv_param("limiar_pico"), tv_param("separacao_min"))
  # Without fibres noise has peaks too, all of them low.
  fibre <- peaks$heights[, 1] >= LEAST * response$peak &
    (tensor$fa >= 0.2 | exceeds_tensor(signals, directions))
  peaks$count[!fibre] <- 0
  if (!any(fibre)) tv_fail("Nenhum voxel mostra fibras. Confira a tabela de gradientes e o limiar da máscara.")
  relative <- peaks$heights / ifelse(fibre, peaks$heights[, 1], Inf)
  world <- peaks$directions
  axes <- tv_axes(diffusion$volume$affine)
  for (k in 1:3) world[, , k] <- tcrossprod(peaks$directions[, , k], axes)
  colours <- tv_fibre_colours(world[, , 1], fibre * peaks$heights[, 1] / response$peak)

  tv_metric(
    "Cruzamentos de fibras", 100 * mean(peaks$count[fibre] > 1), "%",
    "Dos voxels com fibras, os que têm duas orientações ou mais."
  )
  tv_metric("Voxels com fibras", sum(fibre))
  tv_metric("Ordem dos harmônicos", lmax)
  tv_metric("Voxels da resposta", response$voxels)
  tv_text("Resultado", verdict(table, shell, count, lmax, response, peaks$count[fibre]))

  tv_progress(80, "Gravando")
  save <- function(title, values, word) {
    tv_save_nifti(
      title, tv_diffusion_map(diffusion, values), tv_derived_name(diffusion$volume$path, word), diffusion$volume,
      type = "float32"
    )
  }
  # The viewer knows the coefficients by the name of their convention.
  if (tv_param("salvar_coeficientes")) save("fODF, coeficientes descoteaux07", fodf, "fodf")
  if (tv_param("salvar_mapas")) {
    scaled <- matrix(peaks$directions, nrow(fodf)) * relative[, rep(1:3, each = 3)]
    save("Direções dos picos, ao longo dos eixos dos voxels", scaled, "picos")
    save("Número de orientações (NuFO)", peaks$count, "nufo")
    save("Mapa de cores do pico principal", colours, "cores")
  }

  tv_progress(90, "Desenhando")
  tv_plot("Fibras no corte com mais cruzamentos", width = 8, height = 8, {
    tv_draw_fibres(diffusion, world, relative, tensor$fa)
  })
  tv_plot("Direção do pico principal", tv_draw_fibre_colours(diffusion, colours), height = 6)
  tv_plot("Número de orientações das fibras", height = 6, {
    b0 <- replace(diffusion$volume, "data", list(diffusion$b0))
    tv_draw_slices(
      b0, overlay = tv_diffusion_map(diffusion, peaks$count), colours = tv_label_colours(3),
      legend = c("1 orientação", "2", "3"), opacity = 0.8
    )
  })
  orientations <- tabulate(peaks$count, 3)
  tv_table("Voxels por número de orientações", data.frame(
    Orientações = 1:3, Voxels = orientations, `% dos voxels com fibras` = 100 * orientations / sum(fibre),
    check.names = FALSE
  ))
  tv_table("Resposta de uma fibra", data.frame(
    `Ordem do harmônico` = seq(0, lmax, 2), Coeficiente = response$shape, check.names = FALSE
  ), "O sinal de uma fibra ao longo de z, em unidades do volume.")
}

# The least peak that counts as a fibre, as a part of what a fibre alone gives.
LEAST <- 0.25

# What one fibre alone gives: first from the most anisotropic voxels, then again and again from those whose fODF
# shows a single peak (Tax 2014). Gives shape (a coefficient for each order), peak (how high the fODF of such a
# voxel gets), voxels and rounds.
calibrated <- function(signals, directions, tensor, lmax) {
  limits <- seq(tv_param("fa_resposta"), 0.2, by = -0.05)
  counts <- vapply(limits, function(limit) sum(tensor$fa >= limit), 0)
  limit <- limits[c(which(counts >= ENOUGH), length(limits))[1]]
  first <- which(tensor$fa >= limit)
  if (length(first) < 10) {
    tv_fail(
      "Só ", length(first), " voxels têm anisotropia acima de ", tv_number(limit), ": não há fibras com que ",
      "calibrar a resposta. Confira a tabela de gradientes e o limiar da máscara."
    )
  }
  if (limit < limits[1]) {
    tv_warn(
      "Poucos voxels têm FA acima de ", tv_number(limits[1]), ": a resposta partiu dos que passam de ",
      tv_number(limit), "."
    )
  }
  shape <- tv_single_response(signals[first, , drop = FALSE], tensor$direction[first, ], directions, lmax)

  # So many voxels tell the response as well as all would.
  candidates <- which(tensor$fa > 0.2)
  candidates <- candidates[unique(round(seq(1, length(candidates), length.out = min(length(candidates), 3000))))]
  own <- signals[candidates, , drop = FALSE]
  rounds <- 0
  repeat {
    peaks <- tv_peaks(tv_deconvolve(own, tv_fibre_design(directions, shape)), 0.01, tv_param("separacao_min"), 2)
    second <- peaks$heights[, 2] / pmax(peaks$heights[, 1], 1e-9)
    single <- which(second < 0.01)
    if (length(single) < ENOUGH) single <- utils::head(order(second), ENOUGH)
    peak <- stats::median(peaks$heights[single, 1])
    if (rounds == tv_param("iter_resposta")) break
    rounds <- rounds + 1
    before <- shape
    shape <- tv_single_response(
      own[single, , drop = FALSE], matrix(peaks$directions[single, , 1], ncol = 3), directions, lmax
    )
    if (max(abs(shape - before)) < 0.01 * abs(before[1])) break
  }
  list(shape = shape, peak = peak, voxels = length(if (rounds) single else first), rounds = rounds)
}

ENOUGH <- 100

# Whether signals (a row for each voxel) vary between directions as no tensor does: with harmonics of order 4, beyond
# the noise. Fibres that cross evenly do so, though the tensor sees no direction in them; grey matter doesn't, but for
# one voxel of a hundred.
exceeds_tensor <- function(signals, directions) {
  left <- nrow(directions) - tv_count_harmonics(4)
  if (left < 1) return(logical(nrow(signals)))
  harmonics <- tv_harmonics(directions, 4)
  rest <- function(columns) {
    basis <- qr.Q(qr(harmonics[, columns]))
    rowSums((signals - tcrossprod(signals %*% basis, basis))^2)
  }
  noise <- rest(1:15)
  (rest(1:6) - noise) / 9 > stats::qf(0.99, 9, left) * noise / left
}

verdict <- function(table, shell, count, lmax, response, orientations) {
  b <- round(table$shells[shell])
  weak <- c(if (b < 2000) "b abaixo de 2000 s/mm²", if (lmax < 8) "ordem abaixo de 8")
  rounds <- response$rounds
  paste0(
    tv_number(100 * mean(orientations > 1), 2), "% dos ", length(orientations), " voxels com fibras têm duas ",
    "orientações ou mais. Entraram a casca de b = ", tv_number(b, 5), " s/mm², com ", count, " direções ",
    "diferentes, e harmônicos até a ordem ", lmax,
    if (length(table$shells) > 1) "; as outras cascas só ajudaram a encontrar a resposta",
    ". A resposta de uma fibra vem de ", response$voxels, " voxels",
    if (rounds) paste0(" em ", rounds, if (rounds == 1) " rodada" else " rodadas", " de calibração"),
    ". Picos abaixo de ", 100 * LEAST, "% do pico de uma fibra sozinha ficaram fora, como ruído, e voxels com ",
    "FA abaixo de 0,2 só contam onde o sinal mostra um cruzamento acima do ruído.",
    if (length(weak)) {
      paste0(
        " Com ", paste(weak, collapse = " e "), ", fibras que se cruzam em ângulo fechado aparecem como uma só",
        if (b < 2000) ", e parte dos cruzamentos é ruído", "."
      )
    }
  )
}

tv_run(analysis())
