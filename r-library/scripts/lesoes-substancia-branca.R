#' id: lesoes-substancia-branca
#' title: Lesões de substância branca
#' summary: Marca as hiperintensidades da substância branca (WMH) e faz a volumetria das estruturas
#'   do encéfalo, como o hipocampo, a partir de uma só imagem, de qualquer contraste, com uma rede
#'   treinada.
#' description: A imagem entra com o crânio, em qualquer orientação e tamanho de voxel. A rede vê a cabeça inteira de uma vez e precisa de vários GB de memória.
#' O resultado é uma proposta para revisar na tela de segmentação, não um laudo.
#' category: imagem
#' pythonPackages: torch, numpy
#' models: wmh-synthseg
#' inputs: nifti | 1 | 1 | Um volume estrutural da cabeça, de qualquer contraste
#' param: limiar_wmh | Limiar da lesão | number | 0 | min=0, max=1, step=0.05, help=Com 0, cada
#'   voxel fica com a estrutura mais provável, como a rede decide. Um valor maior marca como lesão
#'   todo voxel cuja probabilidade de lesão chega a ele: valores altos marcam menos.
#' param: volume_minimo_lesao | Menor lesão (mm³) | number | 0 | min=0, help=Partes menores saem da
#'   máscara e da contagem. É comum usar de 5 a 15 mm³; com 0, nada é descartado.
#' param: normalizacao | Escala das intensidades | select | minmax | options=minmax:Mínimo e máximo
#'   (do modelo), robusta:Percentis 0,5 e 99,5, help=O modelo foi treinado com o mínimo e o máximo.
#'   Se poucos voxels brilham muito mais que o resto, use a outra.
#' param: limite_memoria_gb | Limite de memória (GB) | number | 12 | min=1, max=512, help=O cartão
#'   estima a memória que a rede vai usar e não começa acima deste limite.
#' param: margem_recorte | Margem em volta da cabeça (mm) | number | 5 | min=0, max=50, help=Quanto
#'   de ar fica em volta da cabeça antes da rede. Com menos, a rede usa menos memória.
#' param: volume_4d | Volume da série | integer | 1 | min=1, help=De uma série 4D, qual volume no
#'   tempo é analisado, a partir de 1. Em imagens 3D não muda nada.
#' param: salvar_mascara | Salvar as máscaras | boolean | true | help=Grava as estruturas, a
#'   máscara das lesões e o mapa de probabilidade delas, na grade da imagem.
#' param: n_cortes | Número de cortes | integer | 12 | min=1, max=60, help=Quantos cortes axiais
#'   entram em cada mosaico.
#' tags: substância branca, hiperintensidades, lesão, volumetria, segmentação, IA
#' estimatedTime: 5 a 20 minutos
#' tempoLimiteMin: 180
#' references: Laso P, et al. Quantifying white matter hyperintensity and brain volumes in heterogeneous clinical and low-field portable MRI. IEEE ISBI, 2024.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

# The network's labels, numbered as in FreeSurfer's colour table: in the middle, and on the left and the right side.
MIDDLE <- c(
  `77` = "Lesões de substância branca", `14` = "Terceiro ventrículo", `15` = "Quarto ventrículo", `16` = "Tronco encefálico",
  `24` = "Liquor", `85` = "Quiasma óptico"
)
SIDES <- data.frame(
  region = c(
    "Substância branca", "Córtex", "Ventrículo lateral", "Substância branca do cerebelo", "Córtex do cerebelo", "Tálamo", "Caudado",
    "Putâmen", "Globo pálido", "Hipocampo", "Amígdala", "Accumbens", "Diencéfalo ventral"
  ),
  left = c(2, 3, 4, 7, 8, 10, 11, 12, 13, 17, 18, 26, 28), right = c(41, 42, 43, 46, 47, 49, 50, 51, 52, 53, 54, 58, 60)
)
LESION <- 77

analysis <- function() {
  tv_require_python("torch", "numpy")
  tv_progress(2, "Lendo")
  volume <- tv_read_volume(tv_file(), tv_param("volume_4d"))
  values <- tv_finite(volume)
  weights <- tv_modelo_arquivo("wmh-synthseg")

  tv_progress(8, "Preparando a imagem")
  head <- prepared(volume, values)
  found <- tv_model_lesions(
    "white_matter.lesions", list(weights = weights, memory = tv_param("limite_memoria_gb")), head, volume, LESION,
    tv_param("limiar_wmh"), tv_param("volume_minimo_lesao")
  )
  report(found, volume, weights)
  tv_progress(80, "Gravando")
  tv_show_lesions(found, volume, "wmh", "Estruturas")
  draw(found$tissues, volume)
}

# The head as the network knows it.
prepared <- function(volume, values) {
  ends <- if (tv_param("normalizacao") == "minmax") range(values) else stats::quantile(values, c(0.005, 0.995), names = FALSE)
  if (diff(ends) == 0) tv_fail("Entre os percentis 0,5 e 99,5 a imagem não varia. Escolha a escala “Mínimo e máximo”.")
  volume$data <- pmin(pmax((volume$data - ends[1]) / diff(ends), 0), 1)
  tv_model_channels(list(volume), tv_param("margem_recorte"), identity, filled = tv_model_head)
}

report <- function(found, volume, weights) {
  regions <- rbind(
    data.frame(label = as.numeric(names(MIDDLE)), region = unname(MIDDLE), side = "—"),
    data.frame(label = SIDES$left, region = SIDES$region, side = "esquerdo"),
    data.frame(label = SIDES$right, region = SIDES$region, side = "direito")
  )
  size <- tabulate(found$tissues, 85)[regions$label] * prod(volume$spacing)
  tv_metric("Volume das lesões", size[1] / 1000, "mL")
  count <- nrow(found$table)
  tv_metric("Lesões", count)
  threshold <- tv_param("limiar_wmh")
  tv_text("Resultado", c(
    if (count > 0) {
      paste0(
        "O modelo marcou ", tv_counted(count, "lesão", "lesões"), " de substância branca, com ",
        tv_number(size[1] / 1000), " mL", if (threshold > 0) paste0(" e limiar de ", tv_number(threshold)), "."
      )
    } else {
      "O modelo não encontrou lesões de substância branca nesta imagem."
    },
    if (found$removed > 0) paste0("Partes menores que ", tv_number(tv_param("volume_minimo_lesao")), " mm³ descartadas: ", found$removed, "."),
    "É uma proposta: revise-a na tela de segmentação. A rede vê a cabeça com voxels de 1 mm: estruturas pequenas variam mais.",
    tv_weights_told("wmh-synthseg", weights)
  ))
  tv_table("Volume de cada estrutura", data.frame(
    Estrutura = regions$region, Lado = regions$side, `Volume (mm³)` = size, Rótulo = regions$label, check.names = FALSE
  ))
}

draw <- function(labels, volume) {
  names <- c(unname(MIDDLE), SIDES$region)
  # Both sides of a structure share a colour.
  place <- integer(85)
  place[c(as.numeric(names(MIDDLE)), SIDES$left)] <- seq_along(names)
  place[SIDES$right] <- place[SIDES$left]
  # The lesions stand out, and neighbours in the list differ in lightness too.
  colours <- c("#ff2020", grDevices::hcl(30 + 300 * seq_along(names[-1]) / length(names), 60, c(70, 88, 55)))
  tv_plot("Estruturas em cortes axiais", height = 7, {
    tv_draw_slices(
      volume, n = tv_param("n_cortes"), overlay = array(c(0L, place)[labels + 1L], volume$dim), colours = colours, legend = names
    )
  })
}

tv_run(analysis())
