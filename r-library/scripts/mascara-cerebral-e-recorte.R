#' id: mascara-cerebral-e-recorte
#' title: Máscara do encéfalo e recorte
#' summary: Separa o tecido do fundo por um limiar, fica com a maior peça, fecha sulcos e buracos e
#'   recorta o volume em volta dela.
#' description: Um limiar separa tecido de ar, não encéfalo de crânio. Num volume que ainda tem o crânio, a máscara é a da cabeça inteira; para retirar o crânio, use antes “Extrair o encéfalo”.
#' O volume recortado continua no mesmo lugar do espaço e abre alinhado ao original.
#' category: preparacao
#' inputs: nifti | 1 | 1 | O volume NIfTI a mascarar (.nii ou .nii.gz)
#' param: metodo | Método do limiar | select | otsu | options=otsu:Otsu, percentil:Percentil, manual:Limiar
#'   manual, help=Otsu encontra sozinho o corte entre fundo e tecido. O percentil serve quando o
#'   fundo ocupa uma fração conhecida da imagem. O manual usa a intensidade que você digitar. Fonte:
#'   Otsu (1979).
#' param: percentil | Percentil do corte (%) | number | 30 | min=0, max=100, step=1, help=Os voxels
#'   abaixo dele são fundo. De 20 a 40 costuma servir para um T1 com muito ar em volta da cabeça.
#'   Só para o método do percentil.
#' param: limiar_manual | Limiar manual | number | 0 | help=Intensidade do corte: entram na máscara
#'   os voxels acima dela. Só para o método manual.
#' param: raio_fechamento | Raio do fechamento (voxels) | integer | 2 | min=0, max=15, help=Fecha
#'   sulcos e falhas mais estreitos que o dobro do raio. Com 0, nada é fechado.
#' param: preencher_buracos | Preencher buracos | boolean | true | help=Inclui na máscara todo
#'   fundo cercado de tecido por todos os lados, como ventrículos escuros e falhas de sinal.
#'   Desligado, eles ficam fora.
#' param: margem_voxels | Margem do recorte (voxels) | integer | 5 | min=0, help=Quantos voxels
#'   sobram em volta da máscara, de cada lado, no volume recortado.
#' param: salvar_mascara | Salvar a máscara e o recorte | boolean | true | help=Grava na pasta da
#'   execução a máscara, na grade do original, e o volume recortado, que continua no mesmo lugar do
#'   espaço.
#' param: n_cortes | Número de cortes | integer | 12 | min=1, max=60, help=Quantos cortes axiais,
#'   com o contorno da máscara, entram no mosaico.
#' param: volume_4d | Volume da série | integer | 1 | min=1, help=Em uma série 4D, de qual volume
#'   no tempo sai a máscara, a partir de 1. O recorte vale para a série inteira. Em imagens 3D não
#'   muda nada.
#' tags: volume, máscara, recorte, morfologia
#' estimatedTime: alguns segundos
#' references: Otsu N. A threshold selection method from gray-level histograms. IEEE Transactions on Systems, Man, and Cybernetics. 1979;9(1):62-66.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(5, "Lendo")
  header <- tv_read_nifti(tv_file(), data = FALSE)
  volume <- tv_read_nifti(tv_file(), volume = if (header$volumes > 1) tv_param("volume_4d") else 1)
  tv_progress(20, "Separando o tecido")
  threshold <- find_threshold(tv_finite(volume))
  mask <- volume$data > threshold
  if (anyNA(mask)) mask[is.na(mask)] <- FALSE
  if (!any(mask)) {
    tv_fail(
      "Nenhum voxel fica acima do limiar ", tv_number(threshold), ". O valor mais alto do volume é ",
      tv_number(max(volume$data, na.rm = TRUE)), ": escolha um limiar menor."
    )
  }
  mask <- tv_components(mask, 6) == 1L
  tv_progress(40, "Fechando sulcos e buracos")
  mask <- tv_close(mask, tv_param("raio_fechamento"))
  if (tv_param("preencher_buracos")) mask <- tv_fill_holes(mask)
  bounds <- tv_bounds(mask, tv_param("margem_voxels"))
  report(volume, mask, threshold, bounds)

  if (tv_param("salvar_mascara")) {
    tv_progress(60, "Gravando")
    tv_save_nifti("Máscara", mask, tv_mask_name(volume$path, "tecido"), volume)
    cropped <- tv_crop(if (header$volumes > 1) tv_read_nifti(tv_file()) else volume, bounds)
    tv_save_nifti(
      "Volume recortado", cropped$data, tv_derived_name(volume$path, "recortado"), cropped, over = NA
    )
  }

  tv_progress(80, "Desenhando")
  tv_plot("Contorno da máscara em cortes axiais", height = 6, {
    tv_draw_slices(
      volume, n = tv_param("n_cortes"), overlay = mask + 0L, outline = TRUE, colours = tv_palette(2)[2]
    )
  })
}

find_threshold <- function(values) {
  switch(tv_param("metodo"),
    otsu = tv_otsu(values),
    percentil = tv_describe(values, tv_param("percentil") / 100)[[6]],
    manual = tv_param("limiar_manual")
  )
}

report <- function(volume, mask, threshold, bounds) {
  millilitres <- sum(mask) * prod(volume$spacing) / 1000
  size <- bounds[2, ] - bounds[1, ] + 1
  tv_metric("Volume da máscara", millilitres, "mL")
  tv_metric("Limiar", threshold)
  tv_metric("Voxels que o recorte retira", 100 * (1 - prod(size) / prod(volume$dim)), "%")
  if (millilitres > 2000) {
    tv_warn(
      "A máscara tem ", tv_number(millilitres), " mL, mais que um encéfalo: inclui crânio e couro cabeludo. ",
      "Para retirá-los, use antes o cartão “Extrair o encéfalo”."
    )
  }
  if (all(size == volume$dim)) {
    tv_warn("A máscara chega às bordas da imagem, e o recorte não tira nada. Um limiar maior pode ajudar.")
  }
  tv_table("Recorte", data.frame(
    Eixo = c("1", "2", "3"), `Voxels antes` = volume$dim, `Voxels depois` = size,
    `Primeiro voxel` = bounds[1, ] - 1, `Último voxel` = bounds[2, ] - 1,
    `Tamanho depois (mm)` = size * volume$spacing, check.names = FALSE
  ), "Os voxels são contados a partir de 0.")
}

tv_run(analysis())
