#' id: aplicar-campo-deformacao
#' title: Aplicar campo de deformação a um volume
#' summary: Leva um volume através de um campo de deformação (warp) já estimado, do exame ao espaço
#'   comum ou de volta, com a parte afim e a não linear reunidas numa só reamostragem.
#' description: Serve para levar ao espaço comum o que acompanha um exame já normalizado (lesões, PET, mapas de tecido) e para trazer um atlas do espaço comum ao exame.
#' Os campos são os que o cartão “Normalização para o espaço comum” grava: campo-direto.nii.gz para a ida, campo-inverso.nii.gz para a volta, e a ficha campo-deformacao.json com a parte afim.
#' category: preparacao
#' inputs: nifti | 1 | 2 | O volume a transformar e o volume que define a grade de destino
#'   (obrigatório no sentido inverso)
#' param: arquivo_campo | Arquivo do campo | string |  | required=true, help=Caminho do campo (.nii
#'   ou .nii.gz): campo-direto.nii.gz para levar ao espaço comum, campo-inverso.nii.gz para trazer
#'   de volta ao exame.
#' param: sentido | Sentido | select | para_referencia | options=para_referencia:Do exame ao espaço
#'   comum, para_movel:Do espaço comum ao exame, help=Do exame ao espaço comum, com o campo direto,
#'   para lesões, PET e mapas; ou do espaço comum ao exame, com o campo inverso, para um atlas.
#'   Neste caso o resultado fica na grade do segundo arquivo.
#' param: interpolacao | Interpolação | select | auto | options=auto:Automática, trilinear:Trilinear
#'   (imagens), vizinho:Vizinho mais próximo (máscaras e rótulos), help=A automática reconhece
#'   mapas de rótulos, com poucos valores inteiros, e usa neles o vizinho mais próximo. A trilinear
#'   criaria rótulos que não existem e é recusada neles.
#' param: modular | Modular pelo jacobiano | boolean | false | help=Multiplica o resultado pelo
#'   determinante jacobiano, para que a quantidade total de tecido se conserve. Só faz sentido do
#'   exame ao espaço comum e em mapas de densidade de tecido, nunca em rótulos.
#' param: arquivo_afim | Arquivo da transformação afim | string |  | help=Caminho do
#'   transformacao-afim.json ou transformacao-rigida.json, do mundo do exame ao da referência. Só
#'   vale quando não há ficha do campo.
#' param: inverter_afim | Inverter a parte afim | boolean | false | help=Inverte a matriz lida do
#'   arquivo, para quando ela leva da referência ao exame. O resultado mostra a matriz usada.
#' param: compor_com | Segundo campo | string |  | help=Caminho de outro campo na mesma grade,
#'   aplicado depois do primeiro. O direto composto com o inverso não move nada: o que resta é o
#'   erro acumulado dos dois, e o resultado o mostra em mm.
#' param: ficha_campo | Ficha do campo | string |  | help=Caminho do campo-deformacao.json gravado
#'   junto com o campo, com a matriz afim e a convenção. Use sempre que existir: sem ela, a parte
#'   afim e o sentido dela ficam por sua conta.
#' param: preencher | Valor fora do campo de visão | number | 0 | help=O que recebem os voxels de
#'   destino que o volume não cobre: 0 em ressonância e máscaras, cerca de −1000 (ar) em CT.
#' param: salvar | Salvar o volume transformado | boolean | true | help=Grava o resultado como
#'   NIfTI comprimido na pasta da execução.
#' param: salvar_jacobiano | Salvar o jacobiano | boolean | false | help=Grava o determinante
#'   jacobiano do campo aplicado, na grade dele: quantas vezes cada voxel cresce. Acima de 1 há
#'   expansão, abaixo de 1 compressão; zero ou menos é uma dobra.
#' param: n_cortes | Número de cortes | integer | 12 | min=1, max=60, help=Quantos cortes axiais
#'   entram no mosaico que mostra o alinhamento.
#' tags: registro, normalização, deformação, volume
#' estimatedTime: alguns segundos
#' references: Ashburner J, Friston KJ. Voxel-based morphometry: the methods. NeuroImage 2000;11(6):805-821.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  to_reference <- tv_param("sentido") == "para_referencia"
  alone <- length(tv_files()) == 1
  if (alone && !to_reference) {
    tv_fail(
      "Para trazer do espaço comum ao exame, escolha também o exame como segundo arquivo: ele define a grade do ",
      "resultado."
    )
  }
  matrix <- affine_part(to_reference)
  tv_progress(3, "Lendo o campo")
  field <- whole_field()
  tv_progress(15, "Lendo o volume")
  volume <- tv_read_nifti(tv_file(1))
  target <- if (alone) field else tv_read_volume(tv_file(2))
  covered <- tv_coverage(volume, target, if (to_reference) matrix else solve(matrix))
  if (covered == 0) {
    tv_fail(
      "Com esta matriz “", basename(volume$path), "” cai fora da grade de destino. Confira o sentido e a ordem dos ",
      "arquivos; se a matriz leva da referência ao exame, marque “Inverter a parte afim”."
    )
  }
  labelled <- tv_is_labelled(tv_first(volume)) && min(volume$data, na.rm = TRUE) >= 0
  if (labelled) volume <- tv_whole_labels(volume)
  method <- chosen_method(labelled, volume$path)
  modulated <- tv_param("modular")
  if (modulated) check_density(volume, labelled, to_reference)

  tv_progress(20, "Transformando")
  before <- if (to_reference) diag(4) else matrix
  after <- if (to_reference) solve(matrix) else diag(4)
  result <- tv_warp(
    volume, target, field, before, after, method, tv_param("preencher"),
    function(share) tv_progress(20 + 40 * share)
  )
  tv_metric(
    "Grade de destino coberta", 100 * covered, "%",
    "Quanto da grade de destino o volume alcança; o resto recebe o valor de fora do campo de visão."
  )
  if (modulated || tv_param("salvar_jacobiano")) {
    field$data <- tv_jacobian(field)
    tell_growth(field$data, after %*% before)
  }
  if (modulated) result <- modulate(result, volume, field, abs(det(after)))
  tv_table(
    "Matriz afim usada", stats::setNames(as.data.frame(matrix[1:3, ]), c("x", "y", "z", "Translação (mm)")),
    "Do mundo do exame ao mundo da referência, em mm."
  )

  tv_progress(65, "Gravando")
  if (tv_param("salvar")) {
    tv_save_moved(
      "Volume transformado", result$data,
      tv_derived_name(volume$path, if (modulated) "modulado" else "transformado", target$path), result, volume, NULL,
      type = if (is.double(result$data)) "float32", over = if (!alone) target$path
    )
  }
  if (tv_param("salvar_jacobiano")) {
    tv_save_nifti(
      "Determinante jacobiano", field$data, tv_derived_name(scan_of_field(volume$path), "jacobiano"), field, type = "float32", over = NULL,
      description = "Do campo aplicado, sem a parte afim: acima de 1 expansão, abaixo de 1 compressão."
    )
  }
  tv_progress(90, "Desenhando")
  draw_result(tv_first(result), if (!alone) target, labelled)
}

# The matrix from the scan's world to the reference's.
affine_part <- function(to_reference) {
  record <- tv_param("ficha_campo")
  path <- if (is.null(record)) tv_param("arquivo_afim") else record
  if (is.null(path)) {
    tv_fail(
      "Escreva o caminho da ficha do campo (campo-deformacao.json, gravada ao lado dele) ou, se ela não existe, o do ",
      "arquivo da transformação afim."
    )
  }
  matrix <- tv_read_transform(path, part = !is.null(record))
  if (!is.null(record)) check_direction(record, to_reference)
  if (tv_param("inverter_afim")) solve(matrix) else matrix
}

# The record knows which of its fields leads where; a wrong one would give a plausible picture.
check_direction <- function(record, to_reference) {
  known <- tv_read_json(gsub("^\"|\"$", "", record))
  wanted <- if (to_reference) known$campo_direto else known$campo_inverso
  other <- if (to_reference) known$campo_inverso else known$campo_direto
  if (identical(basename(gsub("^\"|\"$", "", tv_param("arquivo_campo"))), other)) {
    tv_fail("“", other, "” leva no outro sentido. Escolha “", wanted, "” ou troque o sentido.")
  }
}

# The scan that the field was made for, as its record names it. Else it is the one that goes through the field.
scan_of_field <- function(moved) {
  path <- gsub("^\"|\"$", "", c(tv_param("ficha_campo"), file.path(dirname(tv_param("arquivo_campo")), "campo-deformacao.json")))
  path <- path[tv_is_filled(path)]
  scan <- if (length(path)) tv_read_json(path[1])$movel
  if (is.null(scan)) moved else scan
}

# The field, with the second one if there is one. An image that goes through one field and then through another is
# read at places that the second displaces first.
whole_field <- function() {
  field <- tv_read_field(tv_param("arquivo_campo"))
  if (is.null(tv_param("compor_com"))) return(field)
  second <- tv_read_field(tv_param("compor_com"))
  tv_same_grid(list(field, second))
  whole <- tv_compose_fields(second, field)
  left <- sqrt(rowSums(matrix(whole$data, ncol = 3)^2))
  tv_metric(
    "Deslocamento médio que resta depois de compor", mean(left), "mm",
    "De um campo composto com o seu inverso, é o erro acumulado dos dois; o certo é quase 0."
  )
  tv_metric(
    "Deslocamento que resta em 99% dos voxels, no máximo", stats::quantile(left, 0.99, names = FALSE), "mm"
  )
  whole
}

chosen_method <- function(labelled, path) {
  method <- tv_param("interpolacao")
  if (!labelled) return(if (method == "auto") "trilinear" else method)
  if (method == "trilinear") {
    tv_fail(
      "“", basename(path), "” é um mapa de rótulos ou uma máscara, e a interpolação trilinear criaria rótulos que não ",
      "existem. Escolha a automática ou o vizinho mais próximo."
    )
  }
  if (method == "auto") {
    tv_warn("“", basename(path), "” é um mapa de rótulos ou uma máscara: foi usado o vizinho mais próximo.")
  }
  "vizinho"
}

check_density <- function(volume, labelled, to_reference) {
  if (!to_reference) {
    tv_fail("A modulação só vale do exame ao espaço comum. Desmarque-a ou troque o sentido.")
  }
  if (labelled) {
    tv_fail(
      "“", basename(volume$path), "” é um mapa de rótulos ou uma máscara, e a modulação só vale para a densidade de um ",
      "tecido. Desmarque-a ou escolha o mapa de densidade."
    )
  }
  if (min(volume$data, na.rm = TRUE) < 0 || max(volume$data, na.rm = TRUE) > 1.01) {
    tv_warn(
      "“", basename(volume$path), "” tem valores fora de 0 a 1 e talvez não seja um mapa de densidade de tecido. Em ",
      "intensidades comuns a modulação não tem sentido."
    )
  }
}

tell_growth <- function(growth, matrix) {
  folded <- 100 * mean(growth <= 0)
  tv_metric("Voxels dobrados", folded, "%")
  tv_metric(
    "Fator de volume da parte afim", abs(det(matrix)),
    description = paste(
      "Quantas vezes a parte afim aumenta um volume no caminho do destino à origem. O jacobiano salvo não a",
      "contém; a modulação, sim."
    )
  )
  if (folded > 0) {
    tv_warn("O campo dobra em ", tv_number(folded), "% dos voxels; ali o resultado não vale. Refaça o registro.")
  }
}

# Each voxel of the target stands for as much tissue as the part of the scan that it was read from.
modulate <- function(result, volume, growth, factor) {
  result$data <- result$data * c(tv_resample(growth, result, fill = 1)$data) * factor
  amount <- function(volume) sum(volume$data, na.rm = TRUE) * prod(volume$spacing)
  tv_metric(
    "Tecido conservado", 100 * amount(result) / amount(volume), "%",
    paste(
      "Quantidade de tecido depois da modulação em relação à do volume original. O que fica fora da grade de",
      "destino falta aqui."
    )
  )
  result
}

draw_result <- function(result, target, labelled) {
  slices <- tv_param("n_cortes")
  if (is.null(target)) {
    tv_plot("Volume transformado em cortes", height = 6, {
      if (labelled) tv_draw_each_label(result, slices) else tv_draw_slices(result, n = slices)
    })
  } else if (labelled) {
    tv_plot("Rótulos transformados sobre o destino", height = 6, {
      tv_draw_slices(target, n = slices, overlay = result$data, outline = TRUE)
    })
  } else {
    tv_plot("Destino e volume transformado em xadrez", height = 6, {
      tv_draw_checkerboard(target, result, n = slices)
    })
  }
}

tv_run(analysis())
