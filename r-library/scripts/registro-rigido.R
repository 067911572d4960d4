#' id: registro-rigido
#' title: Registro rígido entre volumes
#' summary: Alinha um volume a outro da mesma pessoa (corregistro) só com rotação e translação,
#'   mesmo que tenham contrastes diferentes, e grava a transformação e o volume alinhado.
#' description: Use para exames da mesma pessoa: T2 sobre T1, CT sobre ressonância, retorno sobre primeira visita. Para levar uma pessoa ao espaço de outra ou de um molde, use o registro afim.
#' O alinhamento procura a posição em que as intensidades de um volume mais dizem sobre as do outro (informação mútua normalizada), de uma resolução grossa para uma fina. O mesmo par dá sempre os mesmos números.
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

tv_run(tv_align("rigido"))
