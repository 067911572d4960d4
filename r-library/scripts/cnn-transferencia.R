#' id: cnn-transferencia
#' title: Transferência de aprendizado com rede pré-treinada
#' summary: Transfer learning: classifica participantes por cortes das suas imagens com uma
#'   ResNet-18 que já aprendeu a ver em fotografias, e a compara com uma rede que aprende a mesma
#'   tarefa do zero.
#' description: Os pesos da ResNet-18 não vêm com o aplicativo, que também não os baixa. Quem os tem põe o arquivo publicado, resnet18-f37072fd.pth, na pasta “resnet18-imagenet” da pasta dos modelos; sem ele, o cartão diz onde ela fica. O resultado traz o SHA-256 do arquivo usado.
#' Cada participante é classificado por redes que não o viram, com todos os seus cortes na mesma dobra. A probabilidade dele é a média das dos cortes.
#' Cada volume entra na sua própria escala de intensidade. Isso não basta quando um grupo foi examinado num aparelho e o outro em outro: compare grupos dos mesmos aparelhos.
#' A rede treinada com todos fica num arquivo .pt. O cartão “Explicabilidade” mostra para onde ela olha.
#' category: aprendizado-profundo
#' pythonPackages: torch, numpy
#' inputs: nifti | 10 | * | Os volumes dos participantes, um arquivo de cada um
#' param: coluna_rotulo | Coluna do diagnóstico | column |  | help=Vazio: a primeira coluna da
#'   tabela com 2 a 6 categorias.
#' param: arquivo_tabela | Tabela dos participantes | string |  | help=Caminho da tabela CSV ou TSV
#'   com o diagnóstico de cada participante. Vazio: procura um participants.tsv na pasta do
#'   primeiro volume e em até três pastas acima dela.
#' param: comparar | Comparar com uma rede do zero | boolean | true | help=Repete a mesma validação
#'   com uma rede pequena que não sabe nada no começo.
#' param: ajuste_fino | Ajuste fino | boolean | false | help=Desligado, só a camada final aprende:
#'   o mais seguro com poucos participantes. Ligado, também os últimos blocos da rede.
#' param: camadas_descongeladas | Blocos que aprendem | integer | 1 | min=1, max=4, help=Quantos
#'   dos quatro blocos da rede aprendem no ajuste fino, a partir do último.
#' param: n_cortes | Cortes por participante | integer | 8 | min=1, max=64, help=Cortes axiais em
#'   volta do centro da cabeça, todos com o diagnóstico do participante.
#' param: tamanho | Lado do corte (pixels) | integer | 128 | min=32, max=448, help=A rede foi
#'   treinada com 224. Lados menores treinam mais rápido e costumam bastar.
#' param: n_folds | Dobras | integer | 5 | min=2, max=20, help=Partes em que os participantes são
#'   divididos, cada uma com a mesma proporção de cada diagnóstico. São menos quando um diagnóstico
#'   tem poucos participantes.
#' param: epocas | Épocas | integer | 20 | min=1, max=1000, help=Quantas vezes a rede passa pelos
#'   cortes de treino em cada dobra.
#' param: lote | Cortes por passo | integer | 16 | min=1, max=256, help=Quantos cortes a rede vê
#'   antes de cada ajuste.
#' param: taxa_aprendizado | Taxa de aprendizado | number | 0.0003 | min=0.000001, max=0.1, help=O
#'   passo do otimizador Adam, que diminui no último terço das épocas. A taxa é baixa para não
#'   destruir o que a rede já sabe.
#' param: seed | Semente | integer | 1 | min=0, help=Fixa as dobras, o início das redes e a ordem
#'   dos cortes: os mesmos volumes dão sempre o mesmo resultado.
#' tags: classificação, diagnóstico, rede neural, transferência, ResNet
#' estimatedTime: de minutos a horas
#' tempoLimiteMin: 720
#' references: He K, Zhang X, Ren S, Sun J. Deep residual learning for image recognition. CVPR. 2016:770-778.
#' references: Deng J, Dong W, Socher R, et al. ImageNet: a large-scale hierarchical image database. CVPR. 2009:248-255.
#' references: DeLong ER, DeLong DM, Clarke-Pearson DL. Comparing the areas under two or more correlated receiver operating characteristic curves: a nonparametric approach. Biometrics. 1988;44(3):837-845.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

# The published weights have the first digits of their SHA-256 in their name.
PUBLISHED <- c(name = "resnet18-f37072fd.pth", digest = "f37072fd")

analysis <- function() {
  weights <- weights_file()
  tv_require_python("torch", "numpy")
  people <- tv_diagnosed_files(tv_param("coluna_rotulo"))
  tv_warn_of_scanners(people)
  fold <- tv_diagnosis_folds(people$class)
  size <- tv_param("tamanho")
  files <- tempfile(c("cortes-", "vistos-"))
  on.exit(unlink(files))
  side <- tv_learning_side(people$files)
  counts <- tv_write_learned(people$files, files[1], "tv_learning_slices", size, side, count = tv_param("n_cortes"))

  blocks <- if (tv_param("ajuste_fino")) tv_param("camadas_descongeladas") else 0
  seen <- tv_python("transfer.look", list(pictures = files[1], size = size, known = weights, blocks = blocks, out = files[2]), c(20, 40))
  network <- file.path(tv_out_dir(), "resnet18.pt")
  found <- tv_python("transfer.learn", list(
    pictures = files[1], size = size, seen = files[2], shape = seen$shape, known = weights, blocks = blocks,
    person = rep(as.integer(people$person), counts) - 1, labels = people$class - 1, fold = fold, classes = people$names,
    compare = tv_param("comparar"), epochs = tv_param("epocas"), batch = tv_param("lote"), rate = tv_param("taxa_aprendizado"),
    seed = tv_param("seed"), side = side, count = tv_param("n_cortes"), out = network
  ), c(40, 95))
  found <- lapply(found, function(rows) do.call(rbind, rows))
  report(found, people, fold, weights, seen$digest)
  tv_save_file("Rede treinada", network, "Com todos os participantes. O cartão “Explicabilidade” mostra para onde ela olha.")
  tv_save_learning_record(c("particionar", "treinar@dobra_de_treino", "avaliar"))
}

weights_file <- function() {
  folder <- file.path(Sys.getenv("TV_MODELOS_DIR"), "resnet18-imagenet")
  files <- list.files(folder, "\\.(pth|pt|safetensors)$", ignore.case = TRUE)
  if (length(files) > 1) files <- intersect(files, PUBLISHED[["name"]])
  if (length(files) != 1) {
    tv_fail(
      "Esta análise precisa dos pesos da ResNet-18, que o aplicativo não baixa. Ponha só o arquivo ", PUBLISHED[["name"]],
      " na pasta “", folder, "” e execute de novo."
    )
  }
  file.path(folder, files)
}

# "found" has each participant's probabilities from the network that knew pictures and, if asked for, from a new one.
report <- function(found, people, fold, weights, digest) {
  known <- tv_measure_predictions(found$known, people)
  published <- startsWith(digest, PUBLISHED[["digest"]])
  comparison <- if (!is.null(found$new)) compare(found, people)
  if (!is.null(comparison)) {
    tv_metric("Acurácia balanceada da rede do zero", comparison[["new"]], "%")
    tv_metric("Diferença entre as redes", comparison[["estimate"]], "pontos", tv_interval(comparison))
  }
  tv_metric("Participantes", length(people$class))
  if (!published) {
    tv_warn(
      "“", basename(weights), "” não é o arquivo publicado da ResNet-18 treinada no ImageNet. O cartão não sabe em que esta rede foi ",
      "treinada, nem se foi."
    )
  }
  tv_text("Resultado", c(
    paste0(
      "Com o que já sabia, a rede acertou o diagnóstico de ", tv_number(100 * known$accuracy), "% dos participantes que não viu, na média ",
      "dos diagnósticos de “", people$column, "”; o acaso dá ", tv_number(100 / length(people$names)), "%."
    ),
    if (!is.null(comparison)) {
      paste0(
        "Uma rede pequena que começou do zero acertou ", tv_number(comparison[["new"]]), "%. ",
        if (isTRUE(comparison[["low"]] > 0)) {
          "O que a primeira já sabia ajudou."
        } else if (isTRUE(comparison[["high"]] < 0)) {
          "O que a primeira já sabia não ajudou."
        } else {
          "Estes participantes não mostram qual das duas é melhor."
        }
      )
    },
    "Os intervalos contam o acaso de quem foi testado, e não o do treino: outra semente dá outras redes.",
    paste0(
      "Pesos de partida: ", basename(weights), ", SHA-256 ", digest,
      if (published) " (ResNet-18 treinada no ImageNet)." else ", de origem que o cartão não conhece."
    )
  ))
  if (length(people$names) == 2) {
    tv_plot_groups(
      "Probabilidade dada a quem a rede não viu", split(found$known[, 2], factor(people$names[people$class], people$names)),
      paste("Probabilidade de", people$names[2]), 0.5
    )
  }
  tv_list_predictions(found$known, people, fold, "Probabilidade", "Volumes")
}

# How much more the first network gets right, in percent, with the chance of who was tested.
compare <- function(found, people) {
  right <- function(scores) max.col(scores, "first") == people$class
  data <- data.frame(class = people$class, new = right(found$new), more = right(found$known) - right(found$new))
  share <- function(some, column) 100 * mean(tapply(some[[column]], some$class, mean))
  both <- tv_bootstrap(function(some) share(some, "more"), data, 2000, tv_param("seed"))
  c(both[1, ], new = share(data, "new"))
}

tv_run(analysis())
