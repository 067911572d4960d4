#' id: inspecao-nifti
#' title: Inspeção de volume NIfTI
#' summary: Mostra o cabeçalho, as estatísticas, o histograma e um mosaico de cortes de um volume,
#'   com uma estimativa do volume do encéfalo.
#' description: Uma primeira olhada antes de qualquer análise: o arquivo abre, a orientação está declarada, os voxels têm o tamanho esperado, não há valores inválidos.
#' A estimativa do volume conta os voxels acima do limiar. Ela só vale como volume do encéfalo quando o crânio já foi retirado.
#' category: qualidade
#' inputs: nifti | 1 | 1 | Um volume NIfTI (.nii ou .nii.gz)
#' param: limiar_fundo | Limiar do fundo | number | 0.1 | min=0, max=1, step=0.01, help=Fração da
#'   intensidade máxima acima da qual um voxel conta como tecido. Use 0,1 para T1 e 0,2 para
#'   volumes com muito ruído de fundo.
#' param: plano | Plano dos cortes | select | axial | options=axial:Axial, coronal:Coronal, sagital:Sagital,
#'   help=Direção em que o mosaico corta o volume.
#' param: n_cortes | Número de cortes | integer | 12 | min=1, max=60, help=Quantos cortes,
#'   igualmente espaçados, entram no mosaico.
#' param: volume_4d | Volume da série | integer | 1 | min=1, help=Em uma série 4D, qual volume no
#'   tempo é examinado, a partir de 1. Em imagens 3D não muda nada.
#' tags: volume, cabeçalho, histograma, controle de qualidade
#' estimatedTime: alguns segundos

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  volume <- tv_read_nifti(tv_file(), data = FALSE)
  which <- if (volume$volumes > 1) tv_param("volume_4d") else 1
  volume <- tv_read_nifti(tv_file(), volume = which)
  tv_progress(30, "Calculando as estatísticas")

  values <- tv_finite(volume)
  if (tv_in_hounsfield(values)) {
    tv_warn_first(
      "“", basename(volume$path), "” é uma tomografia, em unidades Hounsfield: ar perto de \u22121000, água em 0, osso acima de 300. O que fica ",
      "acima do limiar é sobretudo osso, não o encéfalo."
    )
  }
  warn_about_place(volume$header)
  everything <- tv_describe(values)
  tissue <- values[values > tv_param("limiar_fundo") * everything[["max"]]]
  if (length(tissue) < 2) tv_fail("Nenhum voxel fica acima do limiar. Escolha um limiar do fundo menor.")
  inside <- tv_describe(tissue)
  millilitres <- length(tissue) * prod(volume$spacing) / 1000
  tv_metric(
    "Volume acima do limiar", millilitres, "mL",
    "Vale como volume do encéfalo só quando o crânio já foi retirado."
  )
  tv_metric("Intensidade média do tecido", inside[["mean"]])
  tv_metric("Desvio-padrão do tecido", inside[["sd"]])
  if (millilitres > 2000) {
    tv_warn(
      "O volume acima do limiar, ", tv_number(millilitres),
      " mL, é maior que um encéfalo: inclui crânio e couro cabeludo, ",
      "ou o limiar está baixo."
    )
  }

  tv_table("Cabeçalho", header_table(volume))
  tv_table("Estatísticas", statistics(everything, inside))

  tv_progress(60, "Desenhando")
  tv_plot("Histograma das intensidades", {
    tv_draw_histogram(
      tissue, "Intensidade", ylab = "Voxels acima do limiar", marks = c(Mediana = inside[["q50"]])
    )
  })
  tv_plot("Mosaico de cortes", tv_draw_slices(volume, tv_param("plano"), tv_param("n_cortes")), height = 6)
}

warn_about_place <- function(header) {
  if (header$sform <= 0 && header$qform <= 0) {
    tv_warn(
      "O arquivo não diz como o volume está orientado: esquerda e direita podem estar trocadas. Confira na origem."
    )
  }
}

header_table <- function(volume) {
  header <- volume$header
  kinds <- c(
    "2" = "uint8", "4" = "int16", "8" = "int32", "16" = "float32", "64" = "float64", "256" = "int8",
    "512" = "uint16",
    "768" = "uint32", "1024" = "int64", "1280" = "uint64"
  )
  scaled <- is.finite(header$slope) && header$slope != 0 && (header$slope != 1 || header$inter != 0)
  numbers <- function(x) paste(tv_number(x, 5), collapse = " × ")
  rows <- c(
    "Dimensões (voxels)" = numbers(volume$dim),
    "Voxel (mm)" = numbers(volume$spacing),
    "Campo de visão (mm)" = numbers(volume$dim * volume$spacing),
    "Volumes na série" = volume$volumes,
    "Tempo de repetição (s)" = if (!is.null(volume$tr)) tv_number(volume$tr),
    "Eixos dos voxels" = tv_axis_letters(volume),
    "Origem da orientação" = if (header$sform > 0) "sform" else if (header$qform > 0) "qform" else "não declarada",
    "Tipo dos dados" = kinds[[as.character(header$datatype)]],
    "Escala" = if (scaled) paste0(tv_number(header$slope, 6), " × valor + ", tv_number(header$inter, 6)) else "nenhuma",
    "Descrição" = if (nzchar(header$description)) header$description,
    "Formato" = paste0("NIfTI-", header$version)
  )
  data.frame(Campo = names(rows), Valor = unname(rows))
}

statistics <- function(everything, tissue) {
  table <- data.frame(Região = c("Todos os voxels", "Acima do limiar"), rbind(everything, tissue))
  names(table)[-1] <- c(
    "Voxels", "Média", "Desvio-padrão", "Mínimo", "Máximo", "Percentil 2", "Mediana", "Percentil 98"
  )
  table
}

tv_run(analysis())
