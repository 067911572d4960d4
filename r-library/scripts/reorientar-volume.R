#' id: reorientar-volume
#' title: Reorientar volume
#' summary: Põe os eixos de um volume na ordem e no sentido (RAS, LAS ou LPS) que um programa ou
#'   modelo espera, sem interpolar e sem mudar nada de lugar no espaço.
#' description: Os valores dos voxels são os mesmos; muda a ordem em que o arquivo os guarda, e o cabeçalho acompanha. A tabela de gradientes (.bval e .bvec) que está ao lado de uma série de difusão vem junto, virada com os eixos. Um volume inclinado continua inclinado: para endireitá-lo, registre-o a um volume reto.
#' category: preparacao
#' inputs: nifti | 1 | 1 | O volume a reorientar
#' param: orientacao | Orientação | select | ras | options=ras:RAS, las:LAS, lps:LPS, help=Para
#'   onde correm os eixos x, y e z: direita (R) ou esquerda (L), frente (A) ou trás (P), e para
#'   cima (S). RAS é a dos moldes MNI e a da maioria dos modelos.
#' tags: orientação, eixos, volume
#' estimatedTime: alguns segundos

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(5, "Lendo")
  volume <- tv_read_nifti(tv_file())
  if (volume$header$sform <= 0 && volume$header$qform <= 0) {
    tv_warn(
      "O arquivo não diz como o volume está orientado, e o cartão supôs RAS: esquerda e direita podem ",
      "estar trocadas. Confira na origem."
    )
  }
  wanted <- toupper(tv_param("orientacao"))
  tv_progress(40, "Reorientando")
  result <- tv_to_ras(volume, ifelse(strsplit(wanted, "")[[1]] %in% c("R", "A", "S"), 1, -1))

  tv_table("Eixos dos voxels", axes_table(volume, result))
  tv_progress(60, "Gravando")
  # Every value as it was: the same kind of number as in the file.
  exact <- if (volume$header$datatype == 64) "float64"
  tv_save_moved("Volume reorientado", result$data, tv_derived_name(volume$path, tolower(wanted)), result, volume, type = exact, over = NA)
  tv_progress(90, "Desenhando")
  tv_plot("Volume reorientado em cortes", tv_draw_slices(tv_first(result)), height = 6)
}

axes_table <- function(before, after) {
  volumes <- list(before, after)
  numbers <- function(x) paste(tv_number(x, 4), collapse = " × ")
  data.frame(
    ` ` = c("Antes", "Depois"), Eixos = vapply(volumes, tv_axis_letters, ""),
    `Dimensões (voxels)` = vapply(volumes, function(volume) numbers(volume$dim), ""), check.names = FALSE
  )
}

tv_run(analysis())
