#' id: cnn-2d-classificacao
#' title: Classificação por CNN 2D em fatias
#' summary: Treina uma rede convolucional 2D (aprendizado profundo, deep learning) em fatias
#'   centrais dos volumes e mede, por validação cruzada, se ela distingue dois diagnósticos em
#'   participantes que não viu.
#' description: Todas as fatias de um participante ficam na mesma dobra, e a rede aprende a julgá-las juntas: o que distingue os diagnósticos pode estar em poucas delas. A probabilidade é ajustada em cada dobra só com os participantes de treino, por redes que não viram cada um.
#' Cada volume entra na sua própria escala de intensidade, para que a rede não aprenda a reconhecer o aparelho. Isso não basta quando um grupo foi examinado num aparelho e o outro em outro: compare grupos dos mesmos aparelhos.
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
#' param: plano | Plano das fatias | select | axial | options=axial:Axial, coronal:Coronal, sagital:Sagital,
#'   help=O axial é o usual em estudos estruturais.
#' param: n_fatias | Fatias por volume | integer | 10 | min=1, max=64, help=Espalhadas em volta do
#'   centro de massa do volume. Mais fatias dão mais dados de treino e levam mais tempo.
#' param: tamanho | Lado da fatia (pixels) | integer | 64 | min=16, max=256, help=Cada fatia é
#'   redimensionada para um quadrado deste lado. 64 costuma bastar; acima de 128 o treino é lento
#'   sem placa de vídeo.
#' param: n_folds | Dobras | integer | 5 | min=2, max=20, help=Partes em que os participantes são
#'   divididos, cada uma com a mesma proporção de cada diagnóstico. São menos quando um diagnóstico
#'   tem poucos participantes.
#' param: epocas | Épocas | integer | 24 | min=1, max=1000, help=Quantas vezes a rede passa pelas
#'   fatias de treino em cada dobra. A curva do erro mostra se mais ajudariam.
#' param: lote | Fatias por passo | integer | 16 | min=1, max=256, help=Quantas fatias a rede vê
#'   antes de cada ajuste, arredondadas para volumes inteiros.
#' param: taxa_aprendizado | Taxa de aprendizado | number | 0.003 | min=0.000001, max=0.1, help=O
#'   passo do otimizador Adam, que diminui no último terço das épocas. Acima de 0,01 o treino
#'   costuma divergir; abaixo de 0,0001 é lento demais.
#' param: seed | Semente | integer | 1 | min=0, help=Fixa os primeiros pesos da rede, a ordem dos
#'   lotes e as dobras: os mesmos volumes dão sempre o mesmo resultado.
#' tags: classificação, diagnóstico, rede neural, CNN, volume
#' estimatedTime: de 1 minuto a 1 hora
#' tempoLimiteMin: 720
#' references: Kingma DP, Ba J. Adam: a method for stochastic optimization. International Conference on Learning Representations. 2015.
#' references: Wen J, Thibeau-Sutre E, Diaz-Melo M, et al. Convolutional neural networks for classification of Alzheimer's disease: overview and reproducible evaluation. Med Image Anal. 2020;63:101694.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_show_volume_classifier(tv_validate_network(2), "rede convolucional 2D")
}

tv_run(analysis())
