#' id: glioma-subregioes
#' title: Glioma — núcleo, edema e realce
#' summary: Faz a segmentação de um tumor cerebral do tipo glioma em núcleo, edema em volta e área
#'   que realça, com o volume de cada parte, por uma rede aplicada às quatro sequências do exame.
#' description: As quatro sequências precisam estar alinhadas entre si e sem crânio; o cartão “Preparo de exames para modelos de tumor (BraTS)” faz isso.
#' O resultado é uma proposta para revisar na tela de segmentação, não um laudo.
#' category: imagem
#' pythonPackages: torch, numpy
#' models: brats-glioma
#' inputs: nifti | 4 | 4 | As quatro sequências alinhadas e sem crânio: T1 com contraste, T1, T2 e
#'   FLAIR
#' param: mapa_t1c | Arquivo da sequência T1 com contraste | select | auto | options=auto:Pelo nome
#'   do arquivo, 1:Primeiro arquivo, 2:Segundo arquivo, 3:Terceiro arquivo, 4:Quarto arquivo,
#'   help=Automático procura t1c, t1ce, t1gd, ce-gad ou pos-contraste no nome do arquivo.
#' param: mapa_t1 | Arquivo da sequência T1 | select | auto | options=auto:Pelo nome do arquivo,
#'   1:Primeiro arquivo, 2:Segundo arquivo, 3:Terceiro arquivo, 4:Quarto arquivo, help=Automático
#'   procura t1 no nome do arquivo.
#' param: mapa_t2 | Arquivo da sequência T2 | select | auto | options=auto:Pelo nome do arquivo,
#'   1:Primeiro arquivo, 2:Segundo arquivo, 3:Terceiro arquivo, 4:Quarto arquivo, help=Automático
#'   procura t2 no nome do arquivo.
#' param: mapa_flair | Arquivo da sequência FLAIR | select | auto | options=auto:Pelo nome do
#'   arquivo, 1:Primeiro arquivo, 2:Segundo arquivo, 3:Terceiro arquivo, 4:Quarto arquivo,
#'   help=Automático procura flair no nome do arquivo.
#' param: limiar | Limiar da probabilidade | number | 0.5 | min=0.05, max=0.95, step=0.05,
#'   help=Vale para cada uma das três regiões, que saem como probabilidades independentes.
#' param: tamanho_janela | Tamanho da janela | select | modelo | options=modelo:240 × 240 × 160 (do
#'   modelo), 192:192 voxels, 160:160 voxels, 128:128 voxels, help=Janelas menores usam menos
#'   memória e passam mais vezes. A do modelo costuma cobrir a cabeça de uma vez.
#' param: sobreposicao | Sobreposição das janelas | number | 0.5 | min=0, max=0.9, step=0.05,
#'   help=Fração em que cada janela cobre a anterior. Não muda nada quando uma janela cobre a
#'   cabeça inteira.
#' param: limite_memoria_gb | Limite de memória (GB) | number | 12 | min=1, max=512, help=O cartão
#'   estima a memória que a rede vai usar e não começa acima deste limite.
#' param: margem_recorte | Margem em volta da cabeça (mm) | number | 5 | min=0, max=50, help=Quanto
#'   de fundo fica em volta do tecido antes da rede.
#' param: salvar_mascara | Salvar as máscaras | boolean | true | help=Grava o mapa de rótulos (1
#'   núcleo, 2 edema, 4 realce), as máscaras das três regiões e as probabilidades, na grade das
#'   imagens.
#' param: n_cortes | Número de cortes | integer | 12 | min=1, max=60, help=Quantos cortes axiais
#'   entram no mosaico.
#' tags: glioma, tumor, segmentação, IA
#' estimatedTime: alguns minutos
#' tempoLimiteMin: 180
#' references: Myronenko A. 3D MRI brain tumor segmentation using autoencoder regularization. BrainLes, 2018.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

# As the network gives them, and what they are called.
REGIONS <- c(nucleo = "Núcleo do tumor", `tumor-inteiro` = "Tumor inteiro", realce = "Área que realça")

analysis <- function() {
  tv_progress(2, "Lendo")
  files <- tv_sequences()
  missing <- setdiff(c("t1c", "t1", "t2", "flair"), names(files))
  if (length(missing)) {
    tv_fail("Falta a sequência ", tv_sequence_label(missing[1]), ". O modelo precisa das quatro; diga nos parâmetros qual arquivo é cada uma.")
  }
  # In the order in which the network was trained.
  volumes <- tv_read_exam(files[c("t1c", "t1", "t2", "flair")])
  tv_warn_of_skull(volumes)
  model <- tv_modelo_arquivo("brats-glioma")

  tv_progress(10, "Preparando as imagens")
  channels <- tv_model_channels(volumes, tv_param("margem_recorte"), tv_standard_scores)
  window <- switch(tv_param("tamanho_janela"), modelo = c(240, 240, 160), rep(as.numeric(tv_param("tamanho_janela")), 3))
  found <- tv_model_probabilities(
    names(REGIONS), model, channels, volumes[[1]], window, tv_param("sobreposicao"), tv_param("limite_memoria_gb")
  )
  masks <- lapply(found, function(map) map >= tv_param("limiar"))
  # Each region holds the next one, as their names say, also where the network's answers don't.
  masks$nucleo <- masks$nucleo | masks$realce
  masks$`tumor-inteiro` <- masks$`tumor-inteiro` | masks$nucleo
  labels <- array(0L, volumes[[1]]$dim)
  labels[masks$`tumor-inteiro`] <- 2L
  labels[masks$nucleo] <- 1L
  labels[masks$realce] <- 4L

  report(masks, labels, volumes, model)
  if (tv_param("salvar_mascara")) save_maps(found, masks, labels, volumes$flair)
}

report <- function(masks, labels, volumes, model) {
  voxel <- prod(volumes[[1]]$spacing)
  size <- vapply(masks, sum, 0) * voxel
  oedema <- sum(labels == 2L) * voxel
  tv_metric("Tumor inteiro", size[["tumor-inteiro"]], "mm³")
  tv_metric("Núcleo do tumor", size[["nucleo"]], "mm³")
  tv_metric("Área que realça", size[["realce"]], "mm³")
  tv_metric("Edema", oedema, "mm³")
  tv_text("Resultado", c(
    if (any(labels > 0)) {
      paste0("O modelo encontrou um tumor de ", tv_number(size[["tumor-inteiro"]] / 1000), " mL, com limiar de ", tv_number(tv_param("limiar")), ".")
    } else {
      "O modelo não encontrou tumor nestas imagens."
    },
    "É uma proposta: revise-a na tela de segmentação. O modelo foi treinado em gliomas de adultos antes de operar; em outros casos, ele erra mais.",
    tv_weights_told("brats-glioma", model)
  ))
  tv_table("Volume de cada parte", data.frame(
    Parte = c(unname(REGIONS), "Edema"), `Volume (mm³)` = c(size, oedema), Voxels = c(size, oedema) / voxel, check.names = FALSE,
    row.names = NULL
  ))
  if (any(labels > 0)) {
    tv_plot("Proposta sobre a FLAIR", height = 6, {
      tv_draw_slices(
        volumes$flair, n = tv_param("n_cortes"), overlay = ifelse(labels == 4L, 3L, labels) + 0L, colours = tv_palette(3),
        legend = c("Núcleo", "Edema", "Realce"), marked = TRUE
      )
    })
  }
}

save_maps <- function(found, masks, labels, like) {
  name <- function(what) tv_proposal_name(like$path, "glioma", what)
  tv_save_nifti("Rótulos do glioma", labels, name("rotulos"), like)
  for (region in names(REGIONS)) {
    tv_save_nifti(paste0(REGIONS[[region]], ", máscara"), masks[[region]], name(paste0("mascara-", region)), like)
    tv_save_nifti(paste0(REGIONS[[region]], ", probabilidade"), found[[region]], name(paste0("probabilidade-", region)), like, type = "float32")
  }
}

tv_run(analysis())
