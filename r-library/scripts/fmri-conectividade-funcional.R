#' id: fmri-conectividade-funcional
#' title: Conectividade funcional em repouso
#' summary: Extrai o sinal de cada região de uma série funcional, filtra a banda do repouso e mede
#'   a conectividade entre as regiões e a rede que elas formam.
#' description: Antes de medir, o cartão tira do sinal a deriva linear e, se pedidos, o movimento e o sinal global, no mesmo filtro. Volumes que a tabela marca na coluna Censurado não contam, nem os que ficam longe do nível de sinal da série, como os primeiros de muitos aparelhos.
#' Para tirar também o liquor e a substância branca, passe antes a série pelo cartão “Regressão de confundidores”. Os graus de liberdade gastos lá entram na conta daqui.
#' category: imagem
#' inputs: nifti | 1 | 2 | A série funcional 4D e, se houver, o atlas de regiões
#' param: tipo | Medida da conectividade | select | pearson | options=pearson:Correlação de
#'   Pearson, parcial:Correlação parcial, help=A correlação parcial tira a influência de todas as
#'   outras regiões; sobram as ligações diretas, mais fracas e menos seguras.
#' param: n_parcelas | Regiões sem atlas | integer | 64 | min=4, max=500, help=Sem atlas, o
#'   encéfalo é dividido por uma grade regular, refinada até dar estas regiões com voxels
#'   suficientes. Elas não seguem a anatomia.
#' param: limiar_grafo | Limiar da rede | number | 0.3 | min=0, max=0.99, step=0.05, help=Só pares
#'   cuja correlação, em módulo, passa deste valor viram ligações e entram nas medidas da rede.
#' param: arquivo_movimento | Tabela do movimento | string |  | help=Caminho de uma tabela CSV ou
#'   TSV com uma linha por volume e os parâmetros de movimento em colunas, como a do cartão
#'   “Preparo da série funcional”. Vazio: o movimento não é tirado.
#' param: remover_global | Tirar o sinal global | boolean | false | help=Tira a média do encéfalo
#'   em cada volume. Isso reduz efeitos da respiração e do movimento, mas força o aparecimento de
#'   correlações negativas.
#' param: banda_min | Início da banda (Hz) | number | 0.01 | min=0, max=10, step=0.001, help=Abaixo
#'   de 0,01 Hz dominam a deriva do aparelho e efeitos lentos da respiração.
#' param: banda_max | Fim da banda (Hz) | number | 0.1 | min=0.001, max=10, step=0.01, help=Precisa
#'   ficar abaixo de 1 / (2 × TR).
#' param: tr | Tempo de repetição, TR (s) | number | 0 | min=0, max=60, step=0.001, help=O tempo
#'   entre dois volumes. 0 usa o do cabeçalho do arquivo.
#' tags: fmri, bold, repouso, conectividade
#' estimatedTime: 1 minuto
#' tempoLimiteMin: 60
#' references: Biswal B, Yetkin FZ, Haughton VM, Hyde JS. Functional connectivity in the motor cortex of resting human brain using echo-planar MRI. Magn Reson Med. 1995;34(4):537-541.
#' references: Ledoit O, Wolf M. A well-conditioned estimator for large-dimensional covariance matrices. J Multivar Anal. 2004;88(2):365-411.
#' references: Rubinov M, Sporns O. Complex network measures of brain connectivity: uses and interpretations. NeuroImage. 2010;52(3):1059-1069.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  files <- chosen_files()
  tv_progress(2, "Lendo")
  series <- tv_read_series(files$series, 0.3, told = function(share) tv_progress(2 + 48 * share, "Lendo"))
  count <- nrow(series$data)
  table <- movement_table(count)
  tv_warn_of_bridged(list(series$volume), table)
  censored <- if (is.null(table)) logical(count) else tv_censored(table)
  censored <- tv_censor_odd(censored, tv_odd_volumes(series$data), basename(files$series))
  tr <- tv_repetition_time(series$volume)
  if (is.null(tr)) tv_fail("O cabeçalho do arquivo não diz o tempo entre volumes. Escreva-o no parâmetro TR e execute de novo.")

  tv_progress(50, "Dividindo o encéfalo")
  atlas <- if (is.null(files$atlas)) {
    list(map = tv_parcels(tv_series_map(series, 1) > 0, series$volume, tv_param("n_parcelas")), names = character(0))
  } else {
    tv_read_atlas(files$atlas, series$volume)
  }
  # Only what lies within the brain counts.
  map <- replace(array(0L, dim(atlas$map)), series$inside, atlas$map[series$inside])
  regions <- tv_region_table(map, series$volume, atlas$names)
  lost <- setdiff(unique(atlas$map[atlas$map > 0]), regions$Número)
  if (nrow(regions) < 3) {
    tv_fail(
      "Só ", nrow(regions), " regiões do atlas caem dentro do encéfalo da série, e são precisas três. Traga o atlas para o ",
      "espaço da série."
    )
  }
  if (length(lost)) {
    tv_warn("Regiões do atlas que ficaram de fora por não terem voxels dentro do encéfalo da série: ", length(lost), ".")
  }

  tv_progress(60, "Medindo a conectividade")
  confounds <- cbind(
    tv_trend(count, 1), if (!is.null(table)) tv_motion_columns(table), if (tv_param("remover_global")) rowMeans(series$data)
  )
  # Averaging and filtering can change places, so only the regions' means need to be filtered.
  band <- tv_possible_band(series$volume, c(tv_param("banda_min"), tv_param("banda_max")))
  rest <- tv_without_confounds(tv_region_courses(series, map), confounds, censored, tr, band)
  courses <- rest$data[!censored, , drop = FALSE]
  silent <- colSums(courses^2) < 1e-12 * max(colSums(courses^2))
  if (any(silent)) {
    tv_fail(
      "Sem sinal que varie: ", tv_enumeration(utils::head(regions$Região[silent], 5)), ". Confira se a série cobre todo o ",
      "encéfalo, ou use um atlas sem essas regiões."
    )
  }
  left <- tv_truly_left(series, rest)
  matrix <- tv_connectivity(courses, tv_param("tipo"), if (is.na(left)) rest$left else left)
  names <- regions$Região
  dimnames(matrix) <- list(names, names)
  edges <- abs(matrix) > tv_param("limiar_grafo") & !diag(nrow(matrix))
  network <- tv_network(edges)
  pairs <- strongest(matrix)

  tv_metric(paste(measure(), "média entre regiões"), mean(pairs$value))
  threshold <- tv_number(tv_param("limiar_grafo"))
  tv_metric("Densidade da rede", 100 * network$density, "%", paste0("Pares acima de ", threshold, " em módulo."))
  tv_metric("Eficiência global da rede", network$efficiency, NULL, "1 quando todas as regiões se ligam diretamente.")
  tv_metric("Agrupamento médio", network$clustering, NULL, "Com que frequência dois vizinhos de uma região também se ligam.")
  if (any(edges)) tv_metric("Caminho médio", network$path, "ligações")
  if (!is.na(left)) tv_metric("Graus de liberdade", left)
  tv_metric("Regiões", nrow(matrix))
  tv_text("Resultado", verdict(matrix, pairs, network, rest, left, atlas, tr))

  tv_progress(70, "Desenhando")
  short <- if (length(atlas$names)) names else regions$Número
  tv_plot("Matriz de conectividade", height = 7, tv_draw_connectivity(matrix, short))
  strong <- utils::head(pairs[abs(pairs$value) > tv_param("limiar_grafo"), ], 200)
  places <- as.matrix(regions[c("x (mm)", "y (mm)", "z (mm)")])
  tv_plot(
    "Rede", tv_draw_network(places, strong, network$nodes$grau),
    paste0("As ", nrow(strong), " ligações mais fortes: azul positivas, laranja negativas. Círculos maiores têm mais ligações.")
  )
  tv_plot("Lugar das regiões", height = 6, tv_draw_slices(
    replace(series$volume, "data", list(series$mean)), overlay = ifelse(map > 0, (map - 1) %% 10 + 1, 0),
    colours = tv_label_colours(10)
  ))
  tv_table("Conexões mais fortes", data.frame(
    `Região A` = names[pairs$from], `Região B` = names[pairs$to], Correlação = pairs$value, check.names = FALSE
  ))
  tv_table("Medidas por região", data.frame(
    regions, Ligações = network$nodes$grau, Força = rowSums(abs(matrix) * edges),
    Agrupamento = network$nodes$agrupamento, Eficiência = network$nodes$eficiencia, check.names = FALSE
  ))
  tv_table("Valores da matriz de conectividade", data.frame(Região = names, matrix, check.names = FALSE))
  colnames(courses) <- names
  tv_table("Sinal das regiões", data.frame(Volume = which(!censored), courses, check.names = FALSE))
  if (is.null(files$atlas)) {
    tv_save_nifti("Mapa das regiões", map, tv_derived_name(series$volume$path, "regioes"), series$volume, type = "int16")
  }
}

# The series has several volumes, the atlas one.
chosen_files <- function() {
  files <- tv_files()
  long <- vapply(files, function(path) tv_read_nifti(path, data = FALSE)$volumes > 1, NA)
  if (sum(long) != 1) {
    tv_fail("Escolha uma série funcional 4D e, se houver, um atlas de um só volume. Rode o cartão em uma série de cada vez.")
  }
  list(series = files[long], atlas = if (any(!long)) files[!long])
}

movement_table <- function(count) {
  path <- tv_param("arquivo_movimento")
  # Some systems copy a path with quotes around it.
  if (!is.null(path)) tv_read_volume_table(gsub("^\"|\"$", "", path), count)
}

measure <- function() if (tv_param("tipo") == "pearson") "Correlação" else "Correlação parcial"

# All pairs of regions, the strongest first.
strongest <- function(matrix) {
  above <- which(upper.tri(matrix), arr.ind = TRUE)
  pairs <- data.frame(from = above[, 1], to = above[, 2], value = matrix[above])
  pairs[order(-abs(pairs$value)), ]
}

verdict <- function(matrix, pairs, network, rest, left, atlas, tr) {
  names <- rownames(matrix)
  partial <- tv_param("tipo") == "parcial"
  degrees <- left - 1
  least <- stats::qt(0.975, degrees)
  least <- least / sqrt(least^2 + degrees)
  paste0(
    "A ligação mais forte é entre ", names[pairs$from[1]], " e ", names[pairs$to[1]], " (", tv_number(pairs$value[1], 2), "). ",
    "Em média a ", tolower(measure()), " entre duas regiões é ", tv_number(mean(pairs$value), 2), ". Com o limiar de ",
    tv_number(tv_param("limiar_grafo")), ", ", tv_number(100 * network$density, 2), "% dos pares formam a rede",
    if (network$density > 0 && network$parts > 1) {
      paste0(", que se parte em ", network$parts, " pedaços sem ligação entre si")
    }, ". ",
    "Dos ", nrow(rest$data), " volumes restam ", if (is.na(left)) "no máximo ", if (is.na(left)) rest$left else left,
    " graus de liberdade: a censura gastou ", rest$spent[["censura"]],
    if (rest$spent[["filtro"]] > 0) {
      paste0(
        ", o filtro de ", tv_number(tv_param("banda_min")), " a ", tv_number(tv_param("banda_max")), " Hz (TR de ", tv_number(tr), " s) ",
        rest$spent[["filtro"]]
      )
    }, ", e ", tv_enumeration(c(
      "a deriva", if (!is.null(tv_param("arquivo_movimento"))) "o movimento", if (tv_param("remover_global")) "o sinal global"
    )), " ", rest$spent[["confundidores"]],
    if (isTRUE(left < rest$left)) paste0(", e a limpeza por que a série já passou, ", rest$left - left), ". ",
    if (partial) {
      paste0(
        "As correlações parciais vêm de uma covariância encolhida em ", tv_number(100 * attr(matrix, "shrinkage"), 2),
        "% rumo à independência (Ledoit-Wolf)",
        if (isTRUE(left <= nrow(matrix))) ", sem o que tão poucos pontos para tantas regiões não dariam resultado", "."
      )
    } else if (is.na(left)) {
      paste0(
        "A série já passou por uma limpeza que não diz quantos gastou: a partir de que correlação uma ligação se distingue do ",
        "acaso, não se sabe."
      )
    } else {
      paste0("Assim, uma correlação isolada abaixo de ", tv_number(least, 2), " em módulo não se distingue do acaso (p > 0,05).")
    },
    if (is.null(tv_param("arquivo_movimento"))) {
      " O movimento não foi tirado: se a série ainda o tem, regiões vizinhas parecem ligadas."
    },
    if (isTRUE(atlas$moved)) " O atlas estava em outra grade e foi trazido para a da série; confira o lugar dele na figura.",
    if (tv_param("remover_global")) {
      " Sem o sinal global, correlações negativas aparecem por construção e não mostram inibição."
    }
  )
}

tv_run(analysis())
