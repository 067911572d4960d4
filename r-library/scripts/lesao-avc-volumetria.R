#' id: lesao-avc-volumetria
#' title: Lesão de AVC e volumetria
#' summary: Contorna a lesão de um AVC com uma rede treinada e mede, no mesmo exame, a substância
#'   cinzenta, a substância branca e o liquor.
#' description: A imagem entra com o crânio, em qualquer orientação e tamanho de voxel. Uma tomografia precisa estar em unidades Hounsfield, como o aparelho a grava.
#' O resultado é uma proposta para revisar na tela de segmentação, não um laudo.
#' category: imagem
#' pythonPackages: torch, numpy
#' models: synthstroke
#' inputs: nifti | 1 | 1 | Um volume estrutural da cabeça: T1, T2, FLAIR ou tomografia
#' param: modalidade | Tipo de imagem | select | mr | options=mr:Ressonância magnética, ct:Tomografia
#'   computadorizada, help=Na tomografia, a rede vê só o intervalo de 0 a 80 HU, em que fica o
#'   encéfalo.
#' param: limiar_lesao | Limiar da lesão | number | 0 | min=0, max=1, step=0.05, help=Com 0, cada
#'   voxel fica com o tecido mais provável, como a rede decide. Um valor maior marca como lesão
#'   todo voxel cuja probabilidade de lesão chega a ele.
#' param: volume_minimo_lesao | Menor lesão (mm³) | number | 50 | min=0, help=Partes menores são
#'   descartadas. Abaixo de 50 mm³, um cubo de menos de 4 mm de lado, quase tudo é ruído da
#'   segmentação. Com 0, nada é descartado.
#' param: tamanho_janela | Tamanho da janela | select | 128 | options=128:128 voxels (do modelo),
#'   160:160 voxels, 96:96 voxels, help=A rede vê a cabeça por partes. Janelas maiores mostram mais
#'   anatomia de uma vez; menores usam menos memória.
#' param: sobreposicao | Sobreposição das janelas | number | 0.5 | min=0, max=0.9, step=0.05,
#'   help=Fração em que cada janela cobre a anterior. Com 0 é mais rápido, mas aparecem emendas
#'   entre as janelas.
#' param: margem_recorte | Margem em volta da cabeça (mm) | number | 10 | min=0, max=50,
#'   help=Quanto de ar fica em volta da cabeça antes da rede. Com menos, há menos janelas.
#' param: volume_4d | Volume da série | integer | 1 | min=1, help=De uma série 4D, qual volume no
#'   tempo é analisado, a partir de 1. Em imagens 3D não muda nada.
#' param: salvar_mascara | Salvar as máscaras | boolean | true | help=Grava a máscara da lesão, os
#'   tecidos e o mapa de probabilidade da lesão, na grade da imagem.
#' param: n_cortes | Número de cortes | integer | 12 | min=1, max=60, help=Quantos cortes axiais
#'   entram em cada mosaico.
#' tags: AVC, lesão, volumetria, segmentação, IA
#' estimatedTime: alguns minutos
#' tempoLimiteMin: 180
#' references: Chalcroft L, et al. Synthetic data for robust stroke segmentation. arXiv:2404.01946, 2024.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

# As the network counts them.
TISSUES <- c(
  "Substância cinzenta", "Substância branca", "Cinzenta e branca no mesmo voxel", "Liquor", "Lesão"
)
LESION <- 5

analysis <- function() {
  tv_require_python("torch", "numpy")
  tv_progress(2, "Lendo")
  volume <- tv_read_volume(tv_file(), tv_param("volume_4d"))
  ct <- tv_param("modalidade") == "ct"
  check_kind(tv_finite(volume), ct)
  weights <- tv_modelo_arquivo("synthstroke")

  tv_progress(8, "Preparando a imagem")
  head <- prepared(volume, ct)
  found <- tv_model_lesions(
    "stroke.lesions",
    list(weights = weights, window = as.numeric(tv_param("tamanho_janela")), overlap = tv_param("sobreposicao")),
    head, volume, LESION, tv_param("limiar_lesao"), tv_param("volume_minimo_lesao")
  )
  report(found, volume, weights)
  tv_progress(80, "Gravando")
  if (ct) volume$data <- parenchyma(volume$data)
  tv_show_lesions(found, volume, "avc", "Tecidos")
  tv_plot("Tecidos em cortes axiais", height = 6, {
    tv_draw_slices(
      volume, n = tv_param("n_cortes"), overlay = found$tissues, colours = tv_label_colours(5), legend = TISSUES
    )
  })
}

# A CT that is taken for something else, and the other way round, gives a mask of nothing.
check_kind <- function(values, ct) {
  air <- mean(values < -500) > 0.02
  # Scanners count from -1024, so where that was left out the brain lies just above 1024, and air may look like a brain.
  shifted <- mean(values > 1024 & values < 1104) > 0.05
  if (ct && !air && (shifted || !any(values > 20) || stats::median(values[values > 20]) > 80)) {
    tv_fail(
      "A imagem não parece uma tomografia em unidades Hounsfield, em que o encéfalo fica entre 0 e 80. Converta-a de novo a partir ",
      "do DICOM ou escolha o tipo “Ressonância magnética”."
    )
  }
  if (!ct && air) {
    tv_fail("A imagem parece uma tomografia: o ar tem valores abaixo de -500. Escolha o tipo “Tomografia computadorizada”.")
  }
}

# The head as the network knows it.
prepared <- function(volume, ct) {
  seen <- if (ct) parenchyma else identity
  tv_model_channels(
    list(volume), tv_param("margem_recorte"), function(data) standard_scores(equalised(seen(data))),
    filled = function(data) tv_model_head(seen(data))
  )
}

parenchyma <- function(data) pmin(pmax(data, 0), 80)

# Each value as the share of voxels up to it, from 256 bins.
equalised <- function(data) {
  ends <- range(data)
  width <- diff(ends) / 256
  counts <- tabulate(pmin(256L, 1L + as.integer((data - ends[1]) / width)), 256)
  middles <- ends[1] + (seq_len(256) - 0.5) * width
  array(stats::approx(middles, cumsum(counts) / length(data), data, rule = 2)$y, dim(data))
}

standard_scores <- function(data) (data - mean(data)) / stats::sd(data)

report <- function(found, volume, weights) {
  size <- tabulate(found$tissues, length(TISSUES)) * prod(volume$spacing)
  tv_metric("Volume da lesão", size[LESION] / 1000, "mL")
  for (tissue in c(1, 2, 4)) tv_metric(TISSUES[tissue], size[tissue] / 1000, "mL")
  count <- nrow(found$table)
  threshold <- tv_param("limiar_lesao")
  tv_text("Resultado", c(
    if (count > 0) {
      paste0(
        "O modelo encontrou ", tv_number(size[LESION] / 1000), " mL de lesão, em ", tv_counted(count, "parte", "partes"),
        if (threshold > 0) paste0(", com limiar de ", tv_number(threshold)), "."
      )
    } else {
      "O modelo não encontrou lesão nesta imagem."
    },
    if (found$removed > 0) paste0("Partes menores que ", tv_number(tv_param("volume_minimo_lesao")), " mm³ descartadas: ", found$removed, "."),
    paste(
      "É uma proposta: revise-a na tela de segmentação. Voxels em que a rede viu cinzenta e branca juntas têm uma linha própria na",
      "tabela e não entram em nenhuma das duas."
    ),
    tv_weights_told("synthstroke", weights)
  ))
  tv_table("Volume de cada tecido", data.frame(Tecido = TISSUES, `Volume (mm³)` = size, check.names = FALSE))
}

tv_run(analysis())
