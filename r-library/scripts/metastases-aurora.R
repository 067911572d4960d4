#' id: metastases-aurora
#' title: Metástases cerebrais — contagem e volume
#' summary: Conta as metástases de um exame, mede cada uma e o edema em volta, por uma rede própria
#'   para as sequências que houver.
#' description: As sequências precisam estar alinhadas entre si, sem crânio e no espaço do atlas SRI24; o cartão “Preparo de exames para modelos de tumor (BraTS)” faz isso. Há redes para sete combinações: as quatro sequências; T1 com contraste, T1 e FLAIR; T1 com contraste e FLAIR; T1 com contraste e T1; só T1 com contraste; só FLAIR; só T1.
#' Serve para descrever uma coorte, não para laudar um exame. Compare só exames com a mesma combinação de sequências.
#' category: imagem
#' pythonPackages: torch, numpy
#' models: aurora
#' inputs: nifti | 1 | 4 | As sequências de um exame, alinhadas, sem crânio e no espaço SRI24: T1
#'   com contraste, T1, T2 e FLAIR, as que houver
#' param: mapa_t1c | Arquivo da sequência T1 com contraste | select | auto | options=auto:Pelo nome
#'   do arquivo, 1:Primeiro arquivo, 2:Segundo arquivo, 3:Terceiro arquivo, 4:Quarto arquivo, nenhum:Não
#'   há, help=É a que mostra as metástases. Automático procura t1c, t1ce, t1gd, ce-gad ou
#'   pos-contraste no nome do arquivo.
#' param: mapa_t1 | Arquivo da sequência T1 | select | auto | options=auto:Pelo nome do arquivo,
#'   1:Primeiro arquivo, 2:Segundo arquivo, 3:Terceiro arquivo, 4:Quarto arquivo, nenhum:Não há,
#'   help=Automático procura t1 no nome do arquivo.
#' param: mapa_t2 | Arquivo da sequência T2 | select | auto | options=auto:Pelo nome do arquivo,
#'   1:Primeiro arquivo, 2:Segundo arquivo, 3:Terceiro arquivo, 4:Quarto arquivo, nenhum:Não há,
#'   help=Só entra junto com as outras três. Automático procura t2 no nome do arquivo.
#' param: mapa_flair | Arquivo da sequência FLAIR | select | auto | options=auto:Pelo nome do
#'   arquivo, 1:Primeiro arquivo, 2:Segundo arquivo, 3:Terceiro arquivo, 4:Quarto arquivo, nenhum:Não
#'   há, help=É a que mostra o edema. Automático procura flair no nome do arquivo.
#' param: limiar | Limiar da probabilidade | number | 0.5 | min=0.05, max=0.95, step=0.05,
#'   help=Vale para a metástase e para o tumor com edema, que saem como probabilidades
#'   independentes. Valores maiores marcam menos voxels e contam menos metástases.
#' param: volume_minimo_mm3 | Volume mínimo de uma metástase (mm³) | number | 0 | min=0,
#'   help=Metástases menores saem da contagem e da máscara, e o resultado diz quantas foram. Com 0,
#'   nenhuma sai.
#' param: conectividade | Vizinhança | select | 26 | options=26:26 (faces, arestas e vértices),
#'   18:18 (faces e arestas), 6:6 (só faces), help=Quando dois voxels contam como a mesma
#'   metástase. Duas que se tocam só num vértice são uma com 26 e duas com 6.
#' param: tta | Repetir com variações da imagem | boolean | false | help=Aplica a rede também a
#'   cópias com um pouco de ruído e espelhadas, e usa a média. Leva umas dez vezes mais tempo.
#' param: tamanho_janela | Tamanho da janela | select | modelo | options=modelo:192 × 192 × 32 (do
#'   modelo), 160:160 × 160 × 32, 128:128 × 128 × 32, help=Janelas menores usam menos memória e
#'   passam mais vezes.
#' param: sobreposicao | Sobreposição das janelas | number | 0.5 | min=0, max=0.9, step=0.05,
#'   help=Fração em que cada janela cobre a anterior.
#' param: limite_memoria_gb | Limite de memória (GB) | number | 12 | min=1, max=512, help=O cartão
#'   estima a memória que a rede vai usar e não começa acima deste limite.
#' param: salvar_mascara | Salvar as máscaras | boolean | true | help=Grava o mapa de rótulos (1
#'   edema, 2 metástase), as duas máscaras e as duas probabilidades, na grade das imagens.
#' param: n_cortes | Número de cortes | integer | 12 | min=1, max=60, help=Quantos cortes axiais
#'   entram no mosaico.
#' tags: metástase, tumor, lesão, segmentação, IA
#' estimatedTime: alguns minutos
#' tempoLimiteMin: 180
#' references: Buchner JA, et al. Identifying core MRI sequences for reliable automatic brain metastasis segmentation. Radiotherapy and Oncology, 2023.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

# For each combination of sequences a network, whose channels have this order.
NETWORKS <- list(
  `t1-t1c-t2-fla.ts` = c("t1", "t1c", "t2", "flair"), `t1-t1c-fla.ts` = c("t1", "t1c", "flair"), `t1c-fla.ts` = c("t1c", "flair"),
  `t1-t1c.ts` = c("t1", "t1c"), `t1c-o.ts` = "t1c", `fla-o.ts` = "flair", `t1-o.ts` = "t1"
)
# How the atlas SRI24, in whose space the networks were trained, holds its voxels: to the left, the back and the top.
SRI24_AXES <- c(-1, -1, 1)
SRI24_SIZE <- c(240, 240, 155)
# Background around the head, which the networks know too, in mm.
MARGIN <- 5

analysis <- function() {
  tv_progress(2, "Lendo")
  files <- tv_sequences()
  network <- names(Filter(function(sequences) setequal(sequences, names(files)), NETWORKS))
  if (!length(network)) refuse_combination(names(files))
  volumes <- tv_read_exam(files[NETWORKS[[network]]])
  shown <- volumes[[intersect(c("t1c", "flair", "t1"), names(volumes))[1]]]
  warn(volumes)
  model <- tv_modelo_arquivo("aurora", network)

  tv_progress(10, "Preparando as imagens")
  channels <- tv_model_channels(volumes, MARGIN, scaled, SRI24_AXES)
  window <- c(rep(if (tv_param("tamanho_janela") == "modelo") 192 else as.numeric(tv_param("tamanho_janela")), 2), 32)
  found <- tv_model_probabilities(
    c("tumour", "metastasis"), model, channels, shown, window, tv_param("sobreposicao"), tv_param("limite_memoria_gb"),
    multiple = NULL, varied = tv_param("tta")
  )

  tv_progress(80, "Medindo as metástases")
  metastases <- tv_lesions(
    found$metastasis >= tv_param("limiar"), shown, tv_param("volume_minimo_mm3"), as.numeric(tv_param("conectividade"))
  )
  labels <- array(0L, shown$dim)
  labels[found$tumour >= tv_param("limiar")] <- 1L
  labels[metastases$mask] <- 2L
  report(metastases, labels, shown, names(volumes), model)
  if (tv_param("salvar_mascara")) save_maps(found, labels, shown)
}

refuse_combination <- function(sequences) {
  told <- function(names) paste(tv_sequence_label(names), collapse = " + ")
  tv_fail(
    "Não há rede para ", told(sequences), ". As combinações são: ", paste(vapply(NETWORKS, told, ""), collapse = "; "),
    ". Tire da lista os arquivos que sobram e execute de novo."
  )
}

warn <- function(volumes) {
  tv_warn_of_skull(volumes)
  volume <- volumes[[1]]
  if (any(tv_to_ras(replace(volume, "data", list(NULL)))$dim != SRI24_SIZE) || any(abs(volume$spacing - 1) > 1e-3)) {
    tv_warn(
      "As imagens não têm a grade do SRI24 (240 × 240 × 155 voxels de 1 mm), em que o modelo foi treinado: ele pode errar mais. O cartão ",
      "“Preparo de exames para modelos de tumor (BraTS)” leva o exame até lá."
    )
  }
  if (!"t1c" %in% names(volumes)) {
    tv_warn("Sem a T1 com contraste não se vê o realce das metástases: a rede o adivinha. Não use a contagem como resultado.")
  }
}

# Between two percentiles of the whole image, from 0 to 1.
scaled <- function(data) {
  limits <- stats::quantile(data, c(0.005, 0.995), names = FALSE)
  if (limits[1] == limits[2]) tv_fail("Uma das sequências não tem imagem: quase todos os seus valores são iguais.")
  pmin(pmax((data - limits[1]) / diff(limits), 0), 1)
}

report <- function(metastases, labels, volume, sequences, model) {
  table <- metastases$table
  count <- nrow(table)
  tv_metric("Número de metástases", count)
  tv_metric("Volume das metástases", sum(table$`Volume (mm³)`), "mm³")
  if (count) tv_metric("Volume da maior metástase", table$`Volume (mm³)`[1], "mm³")
  tv_metric("Volume do edema", sum(labels == 1L) * prod(volume$spacing), "mm³")
  tv_text("Resultado", c(
    tv_lesions_told(metastases, "metástase", "metástases", tv_param("volume_minimo_mm3")),
    "Serve para descrever uma coorte, não para laudar um exame. Revise a proposta na tela de segmentação."
  ))
  if (any(labels > 0)) {
    tv_plot("Proposta em cortes axiais", height = 6, {
      tv_draw_slices(
        volume, n = tv_param("n_cortes"), overlay = labels, colours = tv_palette(2), legend = c("Edema", "Metástase"), marked = TRUE
      )
    })
  }
  if (count) tv_table("Metástases", table)
  tv_text("Modelo", c(
    paste0("Sequências usadas: ", paste(tv_sequence_label(sequences), collapse = ", "), ". Compare só exames com a mesma combinação."),
    "A rede recebe cada imagem de 0 a 1, entre os percentis 0,5 e 99,5, e os voxels na ordem dos arquivos do SRI24: para a esquerda, para trás e para cima.",
    if (tv_param("tta")) {
      "O resultado é a média de 13 aplicações: à imagem e a quatro cópias com ruído de desvio padrão 0,001, cada cópia também espelhada em dois eixos."
    },
    tv_weights_told("aurora", model)
  ))
}

save_maps <- function(found, labels, like) {
  save <- function(title, data, what, ...) tv_save_nifti(title, data, tv_proposal_name(like$path, "aurora", what), like, ...)
  save("Rótulos das metástases", labels, "rotulos")
  save("Metástases, máscara", labels == 2L, "mascara-metastases")
  save("Tumor com edema, máscara", labels > 0L, "mascara-tumor-inteiro")
  save("Metástases, probabilidade", found$metastasis, "probabilidade", type = "float32")
  save("Tumor com edema, probabilidade", found$tumour, "probabilidade-tumor-inteiro", type = "float32")
}

tv_run(analysis())
