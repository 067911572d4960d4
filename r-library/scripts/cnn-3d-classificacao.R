#' id: cnn-3d-classificacao
#' title: Classificação por CNN 3D volumétrica
#' summary: Treina uma rede convolucional 3D (aprendizado profundo, deep learning) no volume
#'   inteiro e compara o que ela acerta em participantes que não viu com um modelo nulo, que não
#'   olha para as imagens.
#' description: Cada volume é reamostrado para um cubo e entra na sua própria escala de intensidade, para que a rede não aprenda a reconhecer o aparelho. Isso não basta quando um grupo foi examinado num aparelho e o outro em outro: compare grupos dos mesmos aparelhos.
#' O modelo nulo dá a todos o diagnóstico mais comum. Uma rede que não acerta mais do que ele não aprendeu nada que sirva.
#' Uma rede treinada com poucas dezenas de pessoas serve para ver se há algo a aprender, e não para diagnosticar.
#' category: aprendizado-profundo
#' pythonPackages: torch, numpy
#' inputs: nifti | 10 | * | Os volumes dos participantes
#' param: coluna_desfecho | Coluna do diagnóstico | column |  | required=true, help=Exatamente duas
#'   categorias. O resultado diz qual delas foi tomada como caso.
#' param: arquivo_tabela | Tabela dos participantes | string |  | help=Caminho da tabela CSV ou TSV
#'   com o diagnóstico de cada participante. Vazio: procura um participants.tsv na pasta do
#'   primeiro volume e em até três pastas acima dela.
#' param: coluna_id | Coluna da identificação | column | participant_id | help=O valor dela aparece
#'   no nome do arquivo ou na pasta do participante, como sub-01.
#' param: tamanho | Lado do cubo (voxels) | integer | 32 | min=16, max=128, help=32 leva de
#'   segundos a minutos; 64 leva oito vezes a memória e o tempo, e mostra detalhes menores.
#' param: aumento | Variar os volumes de treino | boolean | true | help=Em cada passagem, os
#'   volumes de treino são espelhados entre esquerda e direita ou não, ao acaso, e deslocados em
#'   até 2 voxels. Desligue se a hipótese do estudo é sobre a lateralidade.
#' param: n_folds | Dobras | integer | 5 | min=2, max=20, help=Partes em que os participantes são
#'   divididos, cada uma com a mesma proporção de cada diagnóstico. São menos quando um diagnóstico
#'   tem poucos participantes.
#' param: epocas | Épocas | integer | 30 | min=1, max=1000, help=Quantas vezes a rede passa pelos
#'   volumes de treino em cada dobra. A curva do erro mostra se mais ajudariam.
#' param: lote | Volumes por passo | integer | 4 | min=1, max=64, help=Quantos volumes a rede vê
#'   antes de cada ajuste. São poucos porque volumes ocupam muita memória.
#' param: taxa_aprendizado | Taxa de aprendizado | number | 0.001 | min=0.000001, max=0.1, help=O
#'   passo do otimizador Adam, que diminui no último terço das épocas. Redes 3D costumam pedir
#'   passos menores do que as 2D.
#' param: seed | Semente | integer | 1 | min=0, help=Fixa os primeiros pesos da rede, a ordem dos
#'   lotes, a variação dos volumes e as dobras: os mesmos volumes dão sempre o mesmo resultado.
#' tags: classificação, diagnóstico, rede neural, CNN, volume
#' estimatedTime: de 1 minuto a horas
#' tempoLimiteMin: 720
#' references: Kingma DP, Ba J. Adam: a method for stochastic optimization. International Conference on Learning Representations. 2015.
#' references: Wen J, Thibeau-Sutre E, Diaz-Melo M, et al. Convolutional neural networks for classification of Alzheimer's disease: overview and reproducible evaluation. Med Image Anal. 2020;63:101694.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  found <- tv_validate_network(3, tv_param("aumento"))
  compared <- beside_null(found)
  gain <- compared$gain
  tv_metric("Acerto acima do modelo nulo", gain[["estimate"]], "pontos percentuais", tv_interval(gain))
  tv_show_volume_classifier(found, "rede convolucional 3D", paste0(
    "A rede acerta ", tv_number(100 * compared$table$Rede[1]), "% dos participantes, e o modelo nulo, que dá a todos o diagnóstico ",
    "mais comum, ", tv_number(100 * compared$table$`Modelo nulo`[1]), "%. A diferença é de ", tv_number(gain[["estimate"]]),
    " pontos percentuais", if (is.finite(gain[["low"]])) paste0(" (", tv_interval(gain), ")"),
    if (isTRUE(gain[["low"]] > 0)) "." else ": a rede não mostra que aprendeu algo que sirva."
  ))
  tv_table("Rede e modelo nulo", compared$table)
}

# The network and a model that gives everybody the more common diagnosis, on the same participants.
beside_null <- function(found) {
  case <- found$case
  right <- (found$probability >= 0.5) == case
  share <- mean(case)
  common <- case == (share >= 0.5)
  gain <- tv_bootstrap(function(people) 100 * mean(people[, 1] - people[, 2]), cbind(right, common), 2000, tv_param("seed"))
  list(gain = gain[1, ], table = data.frame(
    Medida = c("Acurácia", "Acurácia balanceada", "AUC", "Escore de Brier"),
    Rede = c(
      mean(right), mean(tapply(right, case, mean)), tv_auc(found$probability, case)[["estimate"]],
      mean((found$probability - case)^2)
    ),
    `Modelo nulo` = c(mean(common), 0.5, 0.5, share * (1 - share)), check.names = FALSE
  ))
}

tv_run(analysis())
