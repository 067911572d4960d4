#' id: cnn-mapa-saliencia
#' title: Explicabilidade - onde a rede olhou
#' summary: Desenha sobre o volume de um participante mapas de Grad-CAM e de saliência por
#'   gradiente, que mostram as regiões que mais pesaram na decisão da rede.
#' description: O modelo vem do cartão de transferência de aprendizado ou do de segmentação por U-Net, que gravam a rede treinada num arquivo .pt. Sem modelo, o cartão treina uma rede rápida com outros volumes, e o mapa é só uma ilustração.
#' O mapa mostra o que pesou na conta da rede, e não onde está a doença. Uma rede que aprendeu o aparelho ou a idade também tem um mapa bonito: veja antes se ela acerta em participantes que não viu.
#' category: aprendizado-profundo
#' pythonPackages: torch, numpy
#' inputs: nifti | 1 | 1 | O volume do participante a explicar
#' param: arquivo_modelo | Modelo treinado | string |  | help=Caminho completo do arquivo .pt
#'   gravado pelo cartão de transferência de aprendizado ou pelo de segmentação por U-Net. Vazio:
#'   treina uma rede rápida com a tabela abaixo, e o mapa é só uma ilustração.
#' param: classe_alvo | Diagnóstico a explicar | integer | 1 | min=1, max=20, help=1 é o primeiro
#'   em ordem alfabética, 2 o segundo, e assim por diante. O resultado diz o nome dele. A rede de
#'   segmentação só tem o 1, a lesão.
#' param: metodo | Método | select | ambos | options=gradcam:Grad-CAM, saliencia:Saliência por
#'   gradiente, ambos:Os dois, lado a lado, help=O Grad-CAM é grosseiro e estável. A saliência por
#'   gradiente é fina e ruidosa; por isso é a média de oito cópias da imagem com um pouco de ruído.
#' param: n_fatias | Fatias mostradas | integer | 6 | min=1, max=60, help=As axiais em que o mapa
#'   soma mais.
#' param: percentil_corte | Percentil de corte | number | 95 | min=0, max=99.9, step=0.5, help=Só o
#'   que fica acima deste percentil do mapa aparece sobre a imagem: 95 mostra os 5% de pixels que
#'   mais pesaram.
#' param: suavizar | Suavizar o mapa | boolean | true | help=Passa um filtro gaussiano de 5 × 5
#'   pixels antes de mostrar.
#' param: arquivo_tabela | Tabela para a rede rápida | string |  | help=Só vale sem modelo. Tabela
#'   CSV ou TSV com o diagnóstico e, em outra coluna, o caminho de cada volume ou identificadores
#'   que aparecem nos nomes dos arquivos que estão na pasta deste volume. Vazio: procura um
#'   participants.tsv nesta pasta e em até três acima dela.
#' param: coluna_rotulo | Coluna do diagnóstico | column |  | help=Só vale sem modelo. Vazio: a
#'   primeira coluna da tabela com 2 a 6 categorias.
#' param: seed | Semente | integer | 1 | min=0, help=Fixa o ruído das cópias da saliência por
#'   gradiente e, sem modelo, os primeiros pesos da rede rápida e a ordem dos lotes.
#' tags: rede neural, explicabilidade, Grad-CAM, saliência, volume
#' estimatedTime: de segundos a 5 minutos
#' tempoLimiteMin: 240
#' references: Selvaraju RR, Cogswell M, Das A, Vedantam R, Parikh D, Batra D. Grad-CAM: visual explanations from deep networks via gradient-based localization. Proc IEEE Int Conf Comput Vis. 2017:618-626.
#' references: Simonyan K, Vedaldi A, Zisserman A. Deep inside convolutional networks: visualising image classification models and saliency maps. arXiv:1312.6034. 2013.
#' references: Smilkov D, Thorat N, Kim B, Viégas F, Wattenberg M. SmoothGrad: removing noise by adding noise. arXiv:1706.03825. 2017.
#' references: Adebayo J, Gilmer J, Muelly M, Goodfellow I, Hardt M, Kim B. Sanity checks for saliency maps. Adv Neural Inf Process Syst. 2018;31.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

METHODS <- c(gradcam = "Grad-CAM", saliencia = "Saliência por gradiente")

# Without a model: pixels on a slice's side, and slices of each volume.
QUICK <- list(size = 64, count = 10)

analysis <- function() {
  tv_require_python("torch", "numpy")
  volume <- tv_read_volume(tv_file())
  files <- tempfile(c("cortes-", "mapas-", "rede-"))
  on.exit(unlink(files))
  quick <- is.null(tv_param("arquivo_modelo"))
  model <- if (quick) quick_model(files[3]) else model_file(tv_param("arquivo_modelo"))
  about <- tv_python("saliency.describe", list(model = model), c(60, 62))
  class <- chosen_class(unlist(about$classes))
  slices <- tv_learning_slices(volume, about$size, about$side, count = about$count)
  tv_write_file(files[1], function(put) put(as.vector(slices$data), 4))
  told <- tv_python("saliency.explain", list(
    model = model, pictures = files[1], target = match(class, about$classes) - 1, smooth = tv_param("suavizar"),
    seed = tv_param("seed"), out = files[2]
  ), c(62, 90))
  count <- prod(slices$dim)
  found <- matrix(readBin(files[2], "numeric", 2 * count, 4, endian = "little"), count)
  maps <- list(gradcam = array(found[, 1], slices$dim), saliencia = array(found[, 2], slices$dim))
  if (tv_param("metodo") != "ambos") maps <- maps[tv_param("metodo")]
  empty <- vapply(maps, max, 0) <= 0
  if (all(empty)) {
    tv_fail("Nada nesta imagem falou a favor de “", class, "”: o mapa está vazio. Explique outro diagnóstico, ou confira se a imagem é como as do treino.")
  }
  if (identical(told$marked, FALSE)) {
    tv_warn("A rede não marcou nenhuma lesão nesta imagem. Os mapas mostram só o que chegou mais perto de uma.")
  }
  for (method in names(maps)[empty]) tv_warn("O mapa de ", METHODS[[method]], " está vazio: nada falou a favor de “", class, "”.")
  maps <- lapply(maps[!empty], function(map) map / max(map))
  report(maps, slices, class, unlist(told$probability)[match(class, about$classes)], told$cells, quick)
  for (method in names(maps)) {
    saved <- tv_resample(replace(slices, "data", maps[method]), volume)
    tv_save_nifti(paste("Mapa de", METHODS[[method]]), saved$data, tv_derived_name(volume$path, method), volume, type = "float32")
  }
}

# --- The network ---

model_file <- function(path) {
  path <- gsub("^\"|\"$", "", path)
  if (grepl("\\.rds$", path, ignore.case = TRUE)) {
    tv_fail(
      "“", basename(path), "” é um modelo do torch do R, que este cartão não lê. Escolha o arquivo .pt que o cartão de transferência ",
      "de aprendizado ou o de segmentação por U-Net gravou."
    )
  }
  if (!file.exists(path)) tv_fail("Não encontrei o modelo “", basename(path), "”. Confira o caminho: ", path)
  path
}

# Classes are counted in alphabetical order, whatever their order in the network.
chosen_class <- function(classes) {
  number <- tv_param("classe_alvo")
  if (number > length(classes)) {
    tv_fail("A rede só conhece ", tv_enumeration(paste0(seq_along(classes), " (", sort(classes), ")")), ". Escolha um destes números.")
  }
  sort(classes)[number]
}

# Trains a small network on the volumes that the table tells of, without the one to explain, and leaves it in a file.
quick_model <- function(out) {
  path <- tv_participants_path(tv_file())
  data <- tv_read_measures(path)
  known <- volumes_of(data, path)
  known <- known[normalizePath(known$path) != normalizePath(tv_file()), ]
  if (nrow(known) == 0) {
    tv_fail(
      "Não achei outros volumes para treinar uma rede: “", basename(path), "” precisa de uma coluna com os caminhos deles, ou de ",
      "identificadores que estão nos nomes dos arquivos da pasta de “", basename(tv_file()), "”. Ou escolha um modelo treinado."
    )
  }
  data <- data[known$row, , drop = FALSE]
  column <- tv_param("coluna_rotulo")
  column <- if (is.null(column)) tv_first_categories(list(data = data, path = path)) else tv_columns(data, chosen = column)
  told <- !is.na(data[[column]])
  groups <- tv_diagnoses(data[told, , drop = FALSE], column)
  file <- tempfile("treino-")
  on.exit(unlink(file))
  side <- tv_learning_side(known$path[told])
  counts <- tv_write_learned(known$path[told], file, "tv_learning_slices", QUICK$size, side, count = QUICK$count)
  tv_python("saliency.teach", list(
    pictures = file, size = QUICK$size, side = side, count = QUICK$count, labels = rep(groups$class, counts) - 1, classes = groups$names,
    seed = tv_param("seed"), out = out
  ), c(20, 60))
  tv_warn("Sem um modelo treinado, o mapa é de uma rede rápida que ninguém validou. É só uma ilustração.")
  out
}

# The volumes that a table tells of, with their rows: by a column of paths, or by names of files beside the one to explain.
volumes_of <- function(data, table_path) {
  for (values in Filter(is.character, data)) {
    for (folder in c("", paste0(c(dirname(table_path), dirname(tv_file())), "/"))) {
      paths <- paste0(folder, values)
      there <- !is.na(values) & file.exists(paths) & !dir.exists(paths)
      if (any(there)) return(data.frame(path = paths[there], row = which(there)))
    }
  }
  files <- list.files(dirname(tv_file()), "\\.nii(\\.gz)?$", full.names = TRUE, ignore.case = TRUE)
  identifier <- tv_row_names(data, files)
  person <- tv_whose(files, identifier)
  # What is left of a name without the person tells what the file shows.
  own <- tv_named_people(basename(files))
  label <- ifelse(is.na(own), person, sub("^sub-", "", own))
  kind <- mapply(function(name, person) sub(paste0("0*\\Q", person, "\\E"), "", name, perl = TRUE), basename(files), label)
  own <- kind[basename(files) == basename(tv_file()) & !is.na(person)]
  if (length(own) == 0) own <- names(which.max(table(kind[!is.na(person)])))
  alike <- which(!is.na(person) & kind %in% own)
  data.frame(path = files[alike], row = match(person[alike], identifier))
}

# --- What is shown ---

report <- function(maps, slices, class, probability, cells, quick) {
  peaks <- vapply(maps, function(map) {
    place <- slices$affine %*% c(arrayInd(which.max(map), slices$dim) - 1, 1)
    paste(tv_number(round(place[1:3])), collapse = "; ")
  }, "")
  for (method in names(maps)) {
    tv_metric(paste0("Ponto mais forte, ", METHODS[[method]]), peaks[[method]], "mm", "À direita, à frente e acima da origem do volume.")
  }
  if (length(probability)) tv_metric(paste("Probabilidade de", class), probability)
  tv_text("Resultado", c(
    if (quick) "Ilustração: a rede foi treinada agora, em poucos volumes, e ninguém sabe se ela acerta.",
    paste0(
      "Os mapas mostram o que, nesta imagem, falou a favor de “", class, "”",
      if (length(probability)) paste0(", a que a rede dá uma probabilidade de ", tv_number(100 * probability, 2), "%"), "."
    ),
    if ("gradcam" %in% names(maps) && cells < slices$dim[1]) paste0(
      "O Grad-CAM vê cada fatia em ", cells, " × ", cells, " células de ", tv_number(slices$dim[1] / cells * slices$spacing[1]),
      " mm de lado. Ele não aponta nada menor do que uma célula."
    ),
    "O que pesou na conta da rede não é necessariamente a doença."
  ))
  total <- Reduce(`+`, lapply(maps, function(map) colSums(map, dims = 2) / sum(map)))
  places <- sort(utils::head(order(total, decreasing = TRUE), tv_param("n_fatias")))
  title <- if (quick) "Onde a rede olhou (ilustração)" else "Onde a rede olhou"
  tv_plot(title, draw_maps(maps, slices, places), paste0("A favor de “", class, "”; 1 é o ponto que mais pesou."), width = 5 + 4 * (length(maps) - 1), height = 6)
}

draw_maps <- function(maps, slices, places) {
  graphics::par(mfrow = c(1, length(maps)))
  colours <- grDevices::hcl.colors(120, "inferno")[21:120]
  for (method in names(maps)) {
    map <- maps[[method]]
    # Of what is shown: most other slices may be empty.
    cut <- stats::quantile(map[, , places], tv_param("percentil_corte") / 100, names = FALSE)
    level <- array(0L, dim(map))
    shown <- map > cut
    level[shown] <- 1L + as.integer(99 * (map[shown] - cut) / (1 - cut))
    tv_draw_slices(
      slices, overlay = level, colours = colours, legend = METHODS[[method]], window = c(0, 1), places = places, opacity = 0.6,
      scale = c(cut, 1)
    )
  }
}

tv_run(analysis())
