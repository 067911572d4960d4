#' id: histograma-segmentacao
#' title: Histograma e segmentação por limiar
#' summary: Desenha o histograma das intensidades de um volume e o segmenta: pelo limiar automático
#'   de Otsu, em classes por k-means ou por um corte digitado.
#' description: O fundo fica fora do histograma e das classes: são os voxels abaixo de um décimo do percentil 98. Para separar liquor, substância cinzenta e substância branca, retire antes o crânio.
#' category: imagem
#' inputs: nifti | 1 | 1 | O volume NIfTI a segmentar
#' param: metodo | Método | select | otsu | options=otsu:Otsu, kmeans:k-means, manual:Limiar
#'   manual, help=Otsu separa o volume em duas partes; k-means, em tantas classes quantas forem
#'   pedidas; o manual usa o seu corte. Fonte: Otsu (1979).
#' param: k | Número de classes | integer | 3 | min=2, max=10, help=Só para k-means. Três costumam
#'   corresponder a liquor, substância cinzenta e substância branca.
#' param: limiar_manual | Limiar manual | number | 0 | help=Intensidade do corte: entram na
#'   segmentação os voxels acima dela. Só para o método manual.
#' param: bins | Barras do histograma | integer | 100 | min=10, max=500, help=Número aproximado de
#'   barras. Muda o desenho, não a segmentação.
#' param: n_cortes | Número de cortes | integer | 12 | min=1, max=60, help=Quantos cortes axiais
#'   entram no mosaico de conferência.
#' param: seed | Semente | integer | 1 | min=0, help=Com a mesma semente, o k-means repete o mesmo
#'   resultado nos mesmos dados.
#' tags: volume, histograma, segmentação, Otsu, k-means
#' estimatedTime: alguns segundos
#' references: Otsu N. A threshold selection method from gray-level histograms. IEEE Transactions on Systems, Man, and Cybernetics. 1979;9(1):62-66.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  volume <- tv_read_volume(tv_file())
  values <- tv_finite(volume)
  if (tv_in_hounsfield(values)) {
    tv_warn_first(
      "“", basename(volume$path), "” é uma tomografia, em unidades Hounsfield: o osso é o mais claro, e as classes separam ar, partes moles ",
      "e osso, não os tecidos do encéfalo."
    )
  }
  background <- tv_background_limit(values)
  tv_progress(30, "Segmentando")
  cuts <- find_cuts(values, background)
  classes <- array(findInterval(volume$data, cuts$at, left.open = TRUE), volume$dim)
  classes[is.na(classes)] <- 0L

  names <- if (length(cuts$at) == 1) "Acima do limiar" else paste("Classe", seq_along(cuts$at))
  voxels <- tabulate(classes, length(names))
  if (any(voxels == 0) || sum(voxels) == length(classes)) {
    tv_fail(
      "Com este corte, todos os voxels ficam do mesmo lado: as intensidades vão de ", tv_number(min(values)),
      " a ", tv_number(max(values)), ". Escolha um limiar entre elas."
    )
  }
  millilitres <- voxels * prod(volume$spacing) / 1000
  for (i in seq_along(names)) tv_metric(paste("Volume:", tolower(names[i])), millilitres[i], "mL")
  if (length(cuts$at) == 1) tv_metric("Limiar", cuts$at)

  tv_save_nifti("Segmentação", classes, tv_mask_name(volume$path, "limiar"), volume)
  means <- vapply(seq_along(names), function(i) mean(volume$data[classes == i]), 0)
  tv_table("Classes", data.frame(
    Classe = names, `Intensidade a partir de` = cuts$at, `Intensidade média` = means, Voxels = voxels,
    `Volume (mL)` = millilitres,
    check.names = FALSE
  ))

  tv_progress(70, "Desenhando")
  inside <- values[values > background]
  marks <- stats::setNames(cuts$at, if (length(cuts$at) == 1) "Limiar" else seq_along(cuts$at))
  tv_plot("Histograma das intensidades", {
    tv_draw_histogram(inside, "Intensidade", tv_param("bins"), marks, "Voxels, sem o fundo")
  })
  tv_plot("Segmentação em cortes axiais", height = 6, {
    tv_draw_slices(
      volume, n = tv_param("n_cortes"), overlay = classes, colours = tv_label_colours(length(names)), legend = names
    )
  })
}

# The intensities at which the classes begin; what lies below the first is left out.
find_cuts <- function(values, background) {
  method <- tv_param("metodo")
  if (method == "manual") return(list(at = tv_param("limiar_manual")))
  if (method == "otsu") return(list(at = tv_otsu(values)))
  k <- tv_param("k")
  set.seed(tv_param("seed"))
  inside <- values[values > background]
  chosen <- if (length(inside) > 50000) sample(inside, 50000) else inside
  if (length(unique(chosen)) < k) {
    tv_fail("O volume tem menos de ", k, " intensidades diferentes fora do fundo. Peça menos classes.")
  }
  centres <- sort(stats::kmeans(chosen, k, iter.max = 100, nstart = 10)$centers)
  list(at = c(background, (centres[-1] + centres[-k]) / 2))
}

tv_run(analysis())
