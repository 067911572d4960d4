#' id: extrair-encefalo
#' title: Extrair o encéfalo (retirar o crânio)
#' summary: Faz a extração do encéfalo (extração cerebral, brain extraction, skull stripping) num
#'   volume da cabeça, e grava o volume sem crânio, olhos e couro cabeludo, com a máscara.
#' description: Uma superfície cresce a partir do centro da cabeça e para onde o tecido escurece, na borda do encéfalo. Funciona melhor em T1. Em T2 e FLAIR, o liquor em volta do encéfalo fica dentro da máscara.
#' Confira sempre o contorno no mosaico. Se sobrar tecido de fora, aumente o limiar da borda; se faltar encéfalo, diminua.
#' category: preparacao
#' inputs: nifti | 1 | 1 | Um volume da cabeça, de preferência T1 (.nii ou .nii.gz)
#' param: limiar_borda | Limiar da borda | number | 0.5 | min=0.1, max=0.9, step=0.05, help=Onde a
#'   superfície para, entre o fundo (0) e o tecido (1). Valores maiores dão um encéfalo menor. Fonte:
#'   Smith (2002).
#' param: n_cortes | Número de cortes | integer | 12 | min=1, max=60, help=Quantos cortes axiais,
#'   com o contorno do encéfalo, entram no mosaico.
#' tags: volume, encéfalo, crânio, máscara
#' estimatedTime: alguns segundos
#' references: Smith SM. Fast robust automated brain extraction. Human Brain Mapping. 2002;17(3):143-155.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(5, "Lendo")
  volume <- tv_read_volume(tv_file())
  if (tv_in_hounsfield(tv_finite(volume))) {
    tv_fail(
      "“", basename(volume$path), "” é uma tomografia, em unidades Hounsfield. Este cartão acha o encéfalo pelo escuro do crânio, que na ",
      "tomografia é claro: use o cartão “Extrair o encéfalo com IA (SynthStrip)”."
    )
  }
  tv_progress(20, "Procurando o encéfalo")
  mask <- tv_find_brain(volume, tv_param("limiar_borda"))
  if (sum(mask) * prod(volume$spacing) < 1000) {
    tv_fail(
      "Não encontrei um encéfalo em “", basename(volume$path), "”. Confira se é um volume da cabeça inteira; ",
      "se for, diminua o limiar da borda."
    )
  }
  tv_save_brain(volume, mask, c(low = "diminua o limiar da borda", high = "aumente o limiar da borda"))
}

tv_run(analysis())
