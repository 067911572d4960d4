#' id: registro-afim
#' title: Registro afim entre volumes
#' summary: Alinha um volume a outro (corregistro) com rotação, translação, escala e cisalhamento,
#'   mesmo que tenham contrastes diferentes, e grava a transformação e o volume alinhado.
#' description: Use para levar uma pessoa ao espaço de um molde ou de outra pessoa. Entre exames da mesma pessoa, prefira o registro rígido, que não muda o tamanho de nada.
#' O alinhamento procura a posição em que as intensidades de um volume mais dizem sobre as do outro (informação mútua normalizada), primeiro só girando e deslocando, depois também esticando. O mesmo par dá sempre os mesmos números.
#' category: preparacao
#' inputs: nifti | 2 | 2 | A referência, que fica parada, e depois o volume a alinhar
#' param: salvar | Salvar o volume alinhado | boolean | true | help=Grava o volume já na grade da
#'   referência, como NIfTI comprimido. A transformação é gravada sempre.
#' param: interpolacao | Interpolação | select | trilinear | options=trilinear:Trilinear (imagens), vizinho:Vizinho
#'   mais próximo (máscaras e rótulos), help=Como se calcula a intensidade entre os voxels
#'   originais. Máscaras e atlas pedem o vizinho mais próximo.
#' param: preencher | Valor fora do campo de visão | number | 0 | help=O que recebem os voxels da
#'   referência que o outro volume não cobre: 0 em ressonância, cerca de −1000 (ar) em CT.
#' param: n_cortes | Número de cortes | integer | 12 | min=1, max=60, help=Quantos cortes axiais
#'   entram nos mosaicos em xadrez que mostram o alinhamento.
#' tags: registro, alinhamento, volume
#' estimatedTime: menos de 1 minuto
#' references: Studholme C, Hill DLG, Hawkes DJ. An overlap invariant entropy measure of 3D medical image alignment. Pattern Recognition 1999;32(1):71-86.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

tv_run(tv_align("afim"))
