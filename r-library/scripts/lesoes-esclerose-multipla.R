#' id: lesoes-esclerose-multipla
#' title: Lesões de esclerose múltipla (LST-AI)
#' summary: Marca as lesões de esclerose múltipla na FLAIR e na T1 de um exame, com o volume de
#'   cada uma, pela média de três redes.
#' description: A FLAIR e a T1 precisam estar alinhadas entre si, sem crânio e na grade do atlas MNI que vem com o modelo. O cartão “Preparo de exames para modelos de tumor (BraTS)” faz isso com o atlas como molde. Se a grade for outra, este cartão diz onde o atlas está.
#' O resultado é uma proposta para revisar na tela de segmentação, não um laudo.
#' category: imagem
#' pythonPackages: numpy, onnxruntime
#' optionalPythonPackages: torch
#' models: lst-ai
#' inputs: nifti | 2 | 2 | A FLAIR e a T1 do mesmo exame, sem crânio e na grade do atlas do modelo
#' param: mapa_flair | Arquivo da sequência FLAIR | select | auto | options=auto:Pelo nome do
#'   arquivo, 1:Primeiro arquivo, 2:Segundo arquivo, help=Automático procura flair no nome do
#'   arquivo.
#' param: mapa_t1 | Arquivo da sequência T1 | select | auto | options=auto:Pelo nome do arquivo,
#'   1:Primeiro arquivo, 2:Segundo arquivo, help=Automático procura t1 no nome do outro arquivo.
#' param: limiar | Limiar da probabilidade | number | 0.5 | min=0.05, max=0.95, step=0.05,
#'   help=Corte na média das três redes. Valores maiores marcam menos voxels, com mais certeza.
#' param: tamanho_minimo_mm3 | Tamanho mínimo de uma lesão (mm³) | number | 0 | min=0, help=Lesões
#'   menores saem da máscara e da contagem. O valor fica escrito na tabela, porque muda o número de
#'   lesões. Com 0, nada sai.
#' param: conectividade | Vizinhança | select | 18 | options=18:18 (faces e arestas), 26:26 (faces,
#'   arestas e vértices), 6:6 (só faces), help=Quando dois voxels contam como a mesma lesão. O
#'   LST-AI usa 18 para descartar lesões pequenas e 6 na sua tabela de lesões.
#' param: clip_min | Percentil mais baixo da intensidade | number | 0.5 | min=0, max=49,
#'   help=Medido dentro do encéfalo. Valores até este percentil valem 0 para as redes.
#' param: clip_max | Percentil mais alto da intensidade | number | 99.5 | min=51, max=100,
#'   help=Medido dentro do encéfalo. Valores a partir deste percentil valem 1 para as redes.
#'   Aumentá-lo costuma marcar mais lesões.
#' param: grade | Se a grade não for a do atlas | select | recusar | options=recusar:Parar e dizer
#'   o que falta, seguir:Seguir assim mesmo, help=Seguir leva as imagens a voxels de 1 mm e centra
#'   as redes no encéfalo; o desvio fica escrito no resultado.
#' param: registro | Como o exame chegou ao atlas | select | nao-declarado |
#'   options=nao-declarado:Não declarado, registro-rigido:Cartão “Registro rígido entre volumes”, registro-afim:Cartão
#'   “Registro afim entre volumes”, greedy:greedy, rígido, como no LST-AI, ja-em-mni:Já estava no
#'   espaço MNI, help=Só fica anotado ao lado do resultado; não muda nenhuma conta.
#' param: extrator | Como o crânio foi retirado | select | nao-declarado |
#'   options=nao-declarado:Não declarado, hd-bet:HD-BET, como no LST-AI, synthstrip:SynthStrip, bet:BET
#'   (FSL), outro:Outro, help=Só fica anotado ao lado do resultado; não muda nenhuma conta.
#' param: motor | Formato das redes | select | auto | options=auto:Automático, onnx:ONNX, torchscript:TorchScript,
#'   help=Automático usa as redes em TorchScript se estiverem na pasta do modelo, e senão as ONNX,
#'   que são as publicadas. As TorchScript têm os mesmos nomes, com final .ts, e recebem as imagens
#'   como as ONNX: os canais por último.
#' param: salvar_mascara | Salvar a máscara | boolean | true | help=Grava a máscara das lesões na
#'   grade das imagens.
#' param: salvar_probabilidade | Salvar a probabilidade | boolean | true | help=Grava a média das
#'   três redes, de 0 a 1, para escolher outro limiar sem aplicá-las de novo.
#' param: n_cortes | Número de cortes | integer | 12 | min=1, max=60, help=Quantos cortes axiais
#'   entram no mosaico.
#' tags: esclerose múltipla, lesão, segmentação, IA
#' estimatedTime: alguns minutos
#' tempoLimiteMin: 180
#' references: Wiltgen T, et al. LST-AI: a deep learning ensemble for accurate MS lesion segmentation. NeuroImage: Clinical, 2024.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

NETWORKS <- paste0("UNet3D_MS_final_mdl", c("A", "B", "C"))
ATLAS <- "sub-mni152_space-mni_t1bet.nii.gz"
# The networks' field of view, in voxels of 1 mm.
SIDE <- 192

analysis <- function() {
  tv_progress(2, "Lendo")
  files <- tv_sequences()
  missing <- setdiff(c("flair", "t1"), names(files))
  if (length(missing)) {
    tv_fail("Falta a sequência ", tv_sequence_label(missing[1]), ". O modelo precisa das duas; diga nos parâmetros qual arquivo é cada uma.")
  }
  # In the order in which the networks were trained.
  volumes <- tv_read_exam(files[c("flair", "t1")])
  tv_warn_of_skull(volumes)
  networks <- find_networks()
  atlas <- tv_read_volume(tv_modelo_arquivo("lst-ai", ATLAS))
  at_home <- on_grid(volumes$flair, atlas)
  if (!at_home) {
    if (tv_param("grade") == "recusar") refuse_grid(volumes$flair, atlas)
    tv_warn("As imagens não estão na grade do atlas em que o modelo foi treinado: ele pode errar mais.")
  }

  tv_progress(10, "Preparando as imagens")
  view <- field_of_view(volumes, atlas, at_home)
  channels <- lapply(volumes, function(volume) scaled(tv_resample(volume, view)$data, volume$path))
  paths <- tempfile(c("canais-", "probabilidade-"))
  on.exit(unlink(paths))
  tv_write_file(paths[1], function(put) for (channel in channels) put(as.vector(channel), 4))
  tv_python("ensemble.mean_probability", list(
    networks = networks, volume = paths[1], channels = length(channels), size = view$dim, out = paths[2]
  ), c(15, 80))
  view$data <- array(readBin(paths[2], "numeric", SIDE^3, 4, endian = "little"), view$dim)
  probability <- tv_resample(view, volumes$flair)$data

  tv_progress(85, "Medindo as lesões")
  found <- tv_lesions(
    probability >= tv_param("limiar"), volumes$flair, tv_param("tamanho_minimo_mm3"), as.numeric(tv_param("conectividade"))
  )
  report(found, volumes$flair, networks, at_home)
  name <- function(what) tv_proposal_name(files[["flair"]], "em", what)
  if (tv_param("salvar_mascara")) tv_save_nifti("Lesões, máscara", found$mask, name("lesoes"), volumes$flair)
  if (tv_param("salvar_probabilidade")) {
    tv_save_nifti("Lesões, probabilidade", probability, name("probabilidade"), volumes$flair, type = "float32")
  }
}

find_networks <- function() {
  scripted <- paste0(NETWORKS, ".ts")
  there <- file.exists(file.path(tv_modelo("lst-ai"), scripted))
  engine <- tv_param("motor")
  if (engine == "torchscript" && !all(there)) {
    tv_fail(
      "A pasta do modelo não tem “", scripted[!there][1], "”: o modelo é publicado em ONNX. Escolha o formato automático ou coloque lá as ",
      "três redes em TorchScript."
    )
  }
  files <- if (engine != "onnx" && all(there)) scripted else paste0(NETWORKS, ".onnx")
  vapply(files, function(file) tv_modelo_arquivo("lst-ai", file), "", USE.NAMES = FALSE)
}

# Whether two volumes have the same voxels, whatever their order in the files.
on_grid <- function(volume, atlas) {
  grids <- lapply(list(volume, atlas), function(each) tv_to_ras(replace(each, "data", list(NULL))))
  all(grids[[1]]$dim == grids[[2]]$dim) && max(abs(grids[[1]]$affine - grids[[2]]$affine)) < 1e-2
}

refuse_grid <- function(volume, atlas) {
  told <- function(each) paste0(paste(each$dim, collapse = " × "), " voxels de ", paste(tv_number(each$spacing), collapse = " × "), " mm")
  tv_fail(
    "As imagens (", told(volume), ") não estão na grade do atlas do modelo (", told(atlas), "). O cartão “Preparo de exames para modelos ",
    "de tumor (BraTS)” leva o exame até lá, com o molde “", atlas$path, "” e o nome de espaço MNI152. Para seguir assim mesmo, mude o parâmetro ",
    "sobre a grade."
  )
}

# The middle of the atlas, or of a brain that lies elsewhere, with axes that run as the atlas's do.
field_of_view <- function(volumes, atlas, at_home) {
  volume <- volumes[[1]]
  if (!at_home) {
    tissue <- volumes$flair$data != 0 | volumes$t1$data != 0
    if (any(tissue)) volume <- tv_crop(volume, tv_bounds(tissue))
  }
  grid <- tv_model_grid(volume)
  axes <- round(atlas$affine[1:3, 1:3] %*% diag(1 / atlas$spacing))
  size <- as.vector(abs(t(axes)) %*% grid$dim)
  first <- ifelse(rowSums(axes) < 0, grid$dim - 1, 0) + axes %*% ceiling((size - SIDE) / 2)
  grid$affine <- grid$affine %*% rbind(cbind(axes, first), c(0, 0, 0, 1))
  grid$dim <- rep(SIDE, 3)
  grid
}

# The brain between two percentiles, from 0 to 1; what lies around it stays 0.
scaled <- function(data, path) {
  inside <- data != 0
  limits <- if (any(inside)) stats::quantile(data[inside], c(tv_param("clip_min"), tv_param("clip_max")) / 100, names = FALSE)
  if (!any(inside) || limits[1] == limits[2]) tv_fail("Em “", basename(path), "” todos os valores do encéfalo são iguais. Confira se o arquivo é mesmo uma imagem.")
  data[inside] <- pmin(1, pmax(0, (data[inside] - limits[1]) / diff(limits)))
  data
}

report <- function(found, flair, networks, at_home) {
  lesions <- found$table
  count <- nrow(lesions)
  smallest <- tv_param("tamanho_minimo_mm3")
  tv_metric("Volume das lesões", sum(lesions$`Volume (mm³)`), "mm³")
  tv_metric("Número de lesões", count)
  if (count) tv_metric("Volume da maior lesão", lesions$`Volume (mm³)`[1], "mm³")
  tv_text("Resultado", c(
    tv_lesions_told(found, "lesão", "lesões", smallest),
    "É uma proposta: revise-a na tela de segmentação. Lesões de outras doenças podem ser marcadas também."
  ))
  if (count) {
    tv_plot("Lesões sobre a FLAIR", height = 6, {
      tv_draw_slices(flair, n = tv_param("n_cortes"), overlay = found$mask + 0L, outline = TRUE, marked = TRUE)
    })
    lesions$Vizinhança <- tv_param("conectividade")
    lesions$`Tamanho mínimo (mm³)` <- smallest
    tv_table("Lesões", lesions)
  } else {
    tv_plot("A FLAIR em cortes", tv_draw_slices(flair, n = tv_param("n_cortes")), height = 6)
  }
  tv_table("Preparo e modelo", data.frame(Etapa = c(
    "Registro ao atlas", "Retirada do crânio", "Grade", "Intensidade", "Redes"
  ), Como = c(
    REGISTRATIONS[[tv_param("registro")]], EXTRACTORS[[tv_param("extrator")]],
    if (at_home) "a do atlas" else "outra que a do atlas: as redes viram voxels de 1 mm, com o encéfalo no centro",
    paste0("percentis ", tv_number(tv_param("clip_min")), " a ", tv_number(tv_param("clip_max")), " do encéfalo"),
    if (all(endsWith(networks, ".ts"))) "TorchScript" else "ONNX"
  )))
  tv_text("Pesos", vapply(networks, function(path) tv_weights_told("lst-ai", path), ""))
}

REGISTRATIONS <- c(
  `nao-declarado` = "não declarado", `registro-rigido` = "rígido, por cartão deste aplicativo",
  `registro-afim` = "afim, por cartão deste aplicativo", greedy = "greedy, rígido", `ja-em-mni` = "já estava no espaço MNI"
)
EXTRACTORS <- c(`nao-declarado` = "não declarado", `hd-bet` = "HD-BET", synthstrip = "SynthStrip", bet = "BET (FSL)", outro = "outro programa")

tv_run(analysis())
