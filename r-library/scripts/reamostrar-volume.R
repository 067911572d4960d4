#' id: reamostrar-volume
#' title: Reamostrar volume
#' summary: Leva um volume à grade de outro, ou dá a um volume outro tamanho de voxel ou outra
#'   matriz, sem mudar o lugar de nada no espaço.
#' description: Com dois volumes, o segundo é levado à grade do primeiro pelo lugar que os cabeçalhos declaram. Se a pessoa se moveu entre os dois exames, faça antes o registro rígido.
#' Com um só volume, ele recebe o tamanho de voxel ou a matriz pedida, no mesmo campo de visão.
#' category: preparacao
#' inputs: nifti | 1 | 2 | O volume de base e depois o volume a levar à grade dele; ou um só
#'   volume, para mudar a resolução
#' param: tamanho_voxel | Tamanho do voxel (mm) | string | 1 | help=Um número, ou três para os
#'   eixos do volume. Só vale com um volume.
#' param: matriz | Matriz (voxels) | string |  | help=Quantos voxels em cada eixo, como 96 x 96 x
#'   96. Preenchida, vale no lugar do tamanho do voxel, que passa a ser o campo de visão dividido
#'   por ela. Só vale com um volume.
#' param: interpolacao | Interpolação | select | auto | options=auto:Automática, trilinear:Trilinear
#'   (imagens), vizinho:Vizinho mais próximo (máscaras e rótulos), media:Média (voxels bem
#'   maiores), help=A automática usa o vizinho mais próximo em máscaras e rótulos, reconhecidos
#'   pelos valores inteiros e iguais aos dos vizinhos, e a trilinear em imagens. A média junta os
#'   voxels originais antes, e perde menos quando os novos são bem maiores.
#' param: preencher | Valor fora do campo de visão | number | 0 | help=O que recebem os voxels da
#'   grade de base que o outro volume não cobre: 0 em ressonância e máscaras, cerca de −1000 (ar)
#'   em CT.
#' tags: reamostragem, resolução, volume
#' estimatedTime: alguns segundos

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(5, "Lendo")
  alone <- length(tv_files()) == 1
  volume <- tv_read_nifti(tv_file(if (alone) 1 else 2))
  grid <- if (alone) wanted_grid(volume) else tv_read_nifti(tv_file(1), data = FALSE)
  covered <- tv_coverage(volume, grid)
  if (covered == 0) {
    tv_fail(
      "“", basename(volume$path), "” e “", basename(grid$path),
      "” não ocupam o mesmo lugar no espaço. Alinhe-os antes com o cartão “Registro rígido entre volumes”."
    )
  }

  method <- tv_param("interpolacao")
  labelled <- tv_is_labelled(volume)
  if (labelled) volume <- tv_whole_labels(volume)
  if (method == "auto") method <- if (labelled) "vizinho" else "trilinear"
  if (method == "trilinear" && any(grid$spacing >= 2 * max(volume$spacing))) {
    tv_warn(
      "Os voxels novos são bem maiores que os originais, e a interpolação trilinear deixa de fora parte ",
      "deles. Para aproveitar todos, execute de novo com a interpolação “Média”."
    )
  }
  tv_progress(20, "Reamostrando")
  result <- tv_resample(
    volume, grid, method = method, fill = tv_param("preencher"),
    told = function(share) tv_progress(20 + 50 * share)
  )

  if (!alone) tv_metric("Grade de base coberta", 100 * covered, "%")
  tv_table("Grade", grid_table(volume, grid), c(
    trilinear = "Interpolação trilinear.",
    vizinho = "Interpolação pelo vizinho mais próximo: os valores são os mesmos do original.",
    media = "Interpolação pela média dos voxels originais, depois trilinear."
  )[[method]])
  tv_progress(70, "Gravando")
  tv_save_moved(
    "Volume reamostrado", result$data, tv_derived_name(volume$path, "reamostrado"), result, volume,
    type = if (is.double(result$data)) "float32", over = if (alone) NA else grid$path
  )

  tv_progress(90, "Desenhando")
  result <- tv_first(result)
  if (alone) {
    tv_plot("Volume reamostrado em cortes", height = 6, {
      if (labelled && method == "vizinho") tv_draw_each_label(result) else tv_draw_slices(result)
    })
  } else {
    tv_plot("Base e volume reamostrado em xadrez", height = 6, {
      tv_draw_checkerboard(tv_read_volume(tv_file(1)), result)
    })
  }
}

wanted_grid <- function(volume) {
  size <- tv_param_numbers("matriz", 3)
  if (is.null(size)) {
    spacing <- tv_param_numbers("tamanho_voxel", c(1, 3))
    if (any(spacing <= 0)) {
      tv_fail("O tamanho do voxel precisa ser maior que zero. Corrija o valor e execute de novo.")
    }
    grid <- tv_grid(volume, spacing = spacing)
  } else {
    if (any(size < 1 | size != trunc(size))) {
      tv_fail("A matriz precisa de três números inteiros, como 96 x 96 x 96. Corrija e execute de novo.")
    }
    grid <- tv_grid(volume, size = size)
  }
  if (prod(grid$dim) > 2^30) {
    tv_fail(
      "A grade pedida teria ", paste(grid$dim, collapse = " × "), " voxels, demais para a memória. ",
      "Escolha voxels maiores."
    )
  }
  grid
}

grid_table <- function(before, after) {
  numbers <- function(x) paste(tv_number(x, 4), collapse = " × ")
  data.frame(
    ` ` = c("Antes", "Depois"), `Dimensões (voxels)` = c(numbers(before$dim), numbers(after$dim)),
    `Voxel (mm)` = c(numbers(before$spacing), numbers(after$spacing)), check.names = FALSE
  )
}

tv_run(analysis())
