#' id: aplicar-transformacao
#' title: Aplicar transformação a um volume
#' summary: Aplica a um volume uma transformação espacial já estimada, lida do arquivo do registro,
#'   de doze números da matriz afim ou de translação, rotação e escala digitadas, com inversão e
#'   composição opcionais.
#' description: Serve para levar ao mesmo lugar tudo o que acompanha um exame já registrado: máscaras, mapas, outras sequências.
#' As transformações são reunidas numa só antes de calcular, e o volume é reamostrado uma única vez.
#' category: preparacao
#' inputs: nifti | 1 | 2 | O volume a transformar e, se houver, a referência que define a grade de
#'   destino
#' param: fonte | De onde vem a transformação | select | arquivo | options=arquivo:Arquivo do
#'   registro (.json), matriz:Doze números da matriz, parametros:Translação, rotação e escala,
#'   help=O arquivo do registro rígido ou afim, doze números da matriz, ou translação, rotação e
#'   escala digitadas.
#' param: arquivo_transformacao | Arquivo da transformação | string |  | help=Caminho do
#'   transformacao-rigida.json gravado pelo cartão de registro rígido, ou do
#'   transformacao-afim.json do registro afim. Só vale quando a transformação vem de um arquivo.
#' param: matriz | Doze números da matriz | string |  | help=As três primeiras linhas da matriz 4 ×
#'   4, da esquerda para a direita e de cima para baixo: em cada linha, três coeficientes e uma
#'   translação em mm. A quarta linha é sempre 0 0 0 1 e não se digita.
#' param: translacao | Translação (mm) | string | 0, 0, 0 | help=Três números separados por
#'   vírgula, ao longo dos eixos x, y e z do cabeçalho: para a direita, para a frente e para cima
#'   num arquivo RAS. Só vale para a transformação digitada.
#' param: rotacao | Rotação (graus) | string | 0, 0, 0 | help=Três ângulos em torno de x, y e z, no
#'   sentido anti-horário para quem olha da ponta do eixo. A rotação em z age primeiro e a em x por
#'   último (Rx·Ry·Rz). Só vale para a transformação digitada.
#' param: escala | Escala | string | 1 | help=Um número, ou três para x, y e z. 1 mantém o tamanho;
#'   qualquer outro valor deixa de ser uma transformação rígida. Só vale para a transformação
#'   digitada, e age antes da rotação.
#' param: centro_rotacao | Centro da rotação e da escala | select | volume | options=volume:Centro
#'   do campo de visão do volume, origem:Origem das coordenadas do mundo, help=O ponto que fica
#'   parado quando só se gira ou se muda o tamanho. Só vale para a transformação digitada.
#' param: inverter | Inverter | select | nao | options=nao:Não inverter, primeira:A transformação
#'   principal, segunda:A segunda transformação, total:O resultado final, help=Inverter a principal
#'   desfaz o registro dela. Inverter a segunda leva de um volume ao outro quando os dois foram
#'   registrados à mesma referência. Inverter o resultado leva do espaço de destino de volta ao de
#'   origem.
#' param: compor_com | Segunda transformação | string |  | help=Caminho de outro arquivo .json de
#'   registro, aplicada depois da principal. As duas são reunidas e o volume é reamostrado uma vez
#'   só. Vazio aplica apenas a principal.
#' param: interpolacao | Interpolação | select | trilinear | options=trilinear:Trilinear
#'   (intensidades contínuas), vizinho:Vizinho mais próximo (máscaras e rótulos), help=Como se
#'   calcula a intensidade entre os voxels originais. Máscaras, segmentações e atlas pedem o
#'   vizinho mais próximo.
#' param: preencher | Valor fora do campo de visão | number | 0 | help=O que recebem os voxels de
#'   destino que o volume não cobre: 0 em ressonância e máscaras, cerca de −1000 (ar) em CT.
#' param: salvar | Salvar o volume transformado | boolean | true | help=Grava o resultado como
#'   NIfTI comprimido na pasta da execução.
#' param: n_cortes | Número de cortes | integer | 12 | min=1, max=60, help=Quantos cortes axiais
#'   entram no mosaico em xadrez que mostra o alinhamento.
#' tags: registro, transformação, volume
#' estimatedTime: alguns segundos

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  transform <- whole_transform(tv_read_nifti(tv_file(1), data = FALSE))
  tv_progress(5, "Lendo o volume")
  volume <- tv_read_nifti(tv_file(1))
  alone <- length(tv_files()) == 1
  reference <- if (alone) volume else tv_read_volume(tv_file(2))
  covered <- tv_coverage(volume, reference, transform)
  if (covered == 0) {
    tv_fail(
      "A transformação leva “", basename(volume$path), "” para fora da grade de destino. ",
      if (alone) {
        "Escolha também o volume de referência do registro, que define a grade."
      } else {
        "Confira a ordem dos arquivos; se o registro foi feito no outro sentido, inverta a transformação."
      }
    )
  }
  method <- tv_param("interpolacao")
  labelled <- tv_is_labelled(tv_first(volume))
  if (labelled) volume <- tv_whole_labels(volume)
  if (method == "trilinear" && labelled) {
    tv_warn(
      "“", basename(volume$path), "” parece uma máscara ou um mapa de rótulos, e a interpolação trilinear ",
      "cria valores que não existem nele. Execute de novo com o vizinho mais próximo."
    )
  }

  tv_progress(20, "Transformando")
  result <- tv_resample(
    volume, reference, transform, method, tv_param("preencher"), function(share) tv_progress(20 + 50 * share)
  )
  tv_metric(
    "Grade de destino coberta", 100 * covered, "%",
    "Quanto da grade de destino o volume alcança; o resto recebe o valor de fora do campo de visão."
  )
  tv_table("Matriz aplicada", matrix_table(transform), "Do mundo do volume ao mundo de destino, em mm.")
  if (tv_param("salvar")) {
    tv_progress(70, "Gravando")
    tv_save_moved(
      "Volume transformado", result$data,
      tv_derived_name(volume$path, "transformado", if (alone) "" else reference$path), result, volume, transform,
      type = if (is.double(result$data)) "float32", over = reference$path
    )
  }

  tv_progress(90, "Desenhando")
  if (alone) {
    tv_plot("Volume transformado em cortes", height = 6, {
      if (labelled && method == "vizinho") {
        tv_draw_each_label(tv_first(result), tv_param("n_cortes"))
      } else {
        tv_draw_slices(tv_first(result), n = tv_param("n_cortes"))
      }
    })
  } else {
    tv_plot("Referência e volume transformado em xadrez", height = 6, {
      tv_draw_checkerboard(reference, tv_first(volume), transform, tv_param("n_cortes"))
    })
  }
}

# The chosen transform with its inversion and the second one, as one matrix.
whole_transform <- function(volume) {
  first <- switch(tv_param("fonte"),
    arquivo = tv_read_transform(asked("arquivo_transformacao", "o caminho do arquivo da transformação")),
    matriz = {
      asked("matriz", "os doze números da matriz")
      tv_check_transform(rbind(matrix(tv_param_numbers("matriz", 12), 3, byrow = TRUE), c(0, 0, 0, 1)))
    },
    parametros = typed_transform(volume)
  )
  check_direction(volume)
  second <- tv_param("compor_com")
  invert <- tv_param("inverter")
  if (invert == "segunda" && is.null(second)) {
    tv_fail("Não há segunda transformação para inverter. Escreva o caminho dela ou escolha outra inversão.")
  }
  second <- if (is.null(second)) diag(4) else tv_read_transform(second)
  if (invert == "primeira") first <- solve(first)
  if (invert == "segunda") second <- solve(second)
  whole <- second %*% first
  if (invert == "total") solve(whole) else whole
}

# A transform moves the volume that was registered. Its reference is moved by the inverse.
check_direction <- function(volume) {
  path <- tv_param("arquivo_transformacao")
  is_plain <- tv_param("fonte") == "arquivo" && !is.null(path) && tv_param("inverter") %in% c("nao", "segunda")
  if (!is_plain || !identical(tv_end_of(path, volume$path), "referencia")) return()
  tv_fail(
    "“", basename(volume$path), "” é a referência da transformação “", basename(path), "”, que leva outro volume até ele. Para levá-lo ",
    "ao espaço do outro, escolha a inversão da transformação; para levar o outro, troque a ordem dos arquivos."
  )
}

asked <- function(name, what) {
  value <- tv_param(name)
  if (is.null(value)) tv_fail("Escreva ", what, " ou escolha outra origem para a transformação.")
  value
}

typed_transform <- function(volume) {
  centre <- if (tv_param("centro_rotacao") == "origem") {
    c(0, 0, 0)
  } else {
    (volume$affine %*% c((volume$dim - 1) / 2, 1))[1:3]
  }
  turn <- Reduce(`%*%`, Map(turn_about, 1:3, tv_param_numbers("rotacao", 3)))
  linear <- turn %*% diag(rep_len(tv_param_numbers("escala", c(1, 3)), 3))
  shift <- tv_param_numbers("translacao", 3) + centre - linear %*% centre
  tv_check_transform(rbind(cbind(linear, shift), c(0, 0, 0, 1)), "A transformação digitada")
}

# Counter-clockwise for who looks from the tip of the axis.
turn_about <- function(axis, degrees) {
  angle <- degrees * pi / 180
  others <- c(axis %% 3 + 1, (axis + 1) %% 3 + 1)
  turn <- diag(3)
  turn[others, others] <- c(cos(angle), sin(angle), -sin(angle), cos(angle))
  turn
}

matrix_table <- function(matrix) {
  stats::setNames(as.data.frame(matrix[1:3, ]), c("x", "y", "z", "Translação (mm)"))
}

tv_run(analysis())
