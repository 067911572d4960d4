#' id: fmri-aprender-diagnostico
#' title: Aprender o diagnóstico a partir da fMRI de repouso
#' summary: Mede a conectividade funcional de cada participante, treina um classificador com os
#'   diagnósticos e diz, por um teste de permutação, se o achado se sustenta.
#' description: Cada participante é classificado por um modelo que não o viu. Padronização e escolha das conexões usam só os participantes de treino de cada dobra, e o teste de permutação refaz tudo com os diagnósticos embaralhados.
#' Prepare as séries antes: se um grupo se mexe mais do que o outro no aparelho, o classificador aprende o movimento. O mesmo vale para grupos de aparelhos diferentes. O cartão compara os grupos em tudo isso, e o resultado começa pelo que difere.
#' O resultado vale para pessoas como as do estudo, e não é um exame.
#' category: machine-learning
#' optionalPackages: e1071
#' inputs: nifti | 10 | * | Uma série funcional 4D por participante, todas no mesmo espaço e na
#'   mesma grade
#' param: coluna_rotulo | Coluna do diagnóstico | column |  | required=true, help=Duas ou mais
#'   categorias. Com mais de duas, cada uma é aprendida contra as outras.
#' param: arquivo_tabela | Tabela dos participantes | string |  | help=Caminho da tabela CSV ou TSV
#'   com o diagnóstico de cada participante. Vazio: procura um participants.tsv na pasta do
#'   primeiro volume e em até três pastas acima dela.
#' param: coluna_id | Coluna da identificação | column | participant_id | help=O valor dela aparece
#'   no nome do arquivo ou na pasta do participante, como sub-01.
#' param: via | De onde vêm as características | select | conectividade |
#'   options=conectividade:Conectividade funcional, extrator:Extrator pré-treinado, help=A
#'   conectividade é o caminho clássico: não baixa nenhum modelo e serve de régua para os outros. O
#'   catálogo de modelos ainda não tem um extrator treinado para fMRI.
#' param: tipo | Medida da conectividade | select | pearson | options=pearson:Correlação de Pearson
#'   com z de Fisher, parcial:Correlação parcial, help=Calculada em cada participante sem nada do
#'   grupo. A parcial tira a influência das outras regiões e é estabilizada pelo método de
#'   Ledoit-Wolf.
#' param: arquivo_atlas | Atlas de regiões | string |  | help=Caminho de um atlas com o número da
#'   região em cada voxel, na mesma grade das séries. Vazio: o encéfalo é dividido por uma grade
#'   regular, comparável entre participantes só num espaço comum.
#' param: n_parcelas | Regiões sem atlas | integer | 32 | min=4, max=300, help=Cada par de regiões
#'   é uma característica: 32 regiões dão 496, e 64 dão 2.016.
#' param: modelo | Classificador | select | ridge | options=ridge:Ridge (L2), lasso:Lasso (L1), elastic_net:Elastic
#'   net (L1 + L2), svm_linear:SVM linear, help=O ridge é o recomendado: não precisa de pacote e
#'   torna o teste de permutação imediato. O SVM usa o pacote e1071; sem ele o cartão usa o ridge e
#'   avisa.
#' param: selecionar | Conexões mantidas | integer | 0 | min=0, max=5000, help=Acima de zero, só
#'   tantas conexões, as mais associadas ao diagnóstico, entram no modelo. São escolhidas só entre
#'   os participantes de treino de cada dobra, e de novo em cada permutação. 0 mantém todas.
#' param: n_folds | Dobras | integer | 5 | min=2, max=20, help=Partes em que os participantes são
#'   divididos, cada uma com a mesma proporção de cada diagnóstico. Todas as séries de uma pessoa
#'   ficam na mesma.
#' param: n_permutacoes | Permutações | integer | 1000 | min=0, max=20000, help=Quantas vezes os
#'   diagnósticos são embaralhados e todo o treino é refeito. Menos de 200 dão um p grosseiro
#'   demais; 0 desliga o teste.
#' param: remover_global | Tirar o sinal global | boolean | false | help=Tira da série a média do
#'   encéfalo em cada volume.
#' param: banda_min | Início da banda (Hz) | number | 0.01 | min=0, max=10, step=0.001,
#'   help=Frequências abaixo desta saem da série.
#' param: banda_max | Fim da banda (Hz) | number | 0.1 | min=0.001, max=10, step=0.01, help=Precisa
#'   ficar abaixo de 1 / (2 × TR).
#' param: tr | Tempo de repetição, TR (s) | number | 0 | min=0, max=60, step=0.001, help=O tempo
#'   entre dois volumes. 0 usa o do cabeçalho de cada arquivo.
#' param: motor | Quem calcula a conectividade | select | auto | options=auto:Automático, nilearn:nilearn
#'   (Python), r:R, help=Esta versão calcula em R: tira a deriva, filtra e, na correlação parcial,
#'   estabiliza pelo método de Ledoit-Wolf. O pacote nilearn, do Python, ainda não pode ser usado.
#'   O resultado registra quem calculou.
#' param: seed | Semente | integer | 1 | min=0, help=O mesmo grupo dá sempre as mesmas dobras e
#'   permutações.
#' tags: fmri, bold, repouso, conectividade, diagnóstico
#' estimatedTime: de 1 minuto a 1 hora
#' tempoLimiteMin: 360
#' references: Varoquaux G, Raamana PR, Engemann DA, Hoyos-Idrobo A, Schwartz Y, Thirion B. Assessing and tuning brain decoders: cross-validation, caveats, and guidelines. NeuroImage. 2017;145:166-179.
#' references: Ojala M, Garriga GC. Permutation tests for studying classifier performance. J Mach Learn Res. 2010;11:1833-1863.
#' references: Ledoit O, Wolf M. A well-conditioned estimator for large-dimensional covariance matrices. J Multivar Anal. 2004;88(2):365-411.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  refuse_missing_ways()
  people <- tv_diagnosed_files(tv_param("coluna_rotulo"), tv_param("coluna_id"))
  person <- people$person
  class <- people$class
  fold <- tv_diagnosis_folds(class)
  method <- list(model = tv_available_learner(tv_param("modelo")), keep = tv_param("selecionar"), classes = length(people$names))

  tv_progress(2, "Procurando o encéfalo")
  regions <- common_regions(people$files)
  measured <- connectivity_of(people$files, regions)
  repetition <- paste(tv_number(measured$tr[match(levels(person), person)]), "s")
  unlike <- tv_warn_of_scanners(people, motion_of(measured, person), list(TR = repetition))
  # A person's series count once, as their mean.
  connections <- rowsum(measured$connections, as.integer(person)) / tabulate(person)
  if (method$keep >= ncol(connections)) method$keep <- 0

  tv_progress(70, "Treinando e testando")
  scores <- matrix(tv_cross_validate(matrix(class), connections, fold, method), length(class))
  found <- tv_measure_predictions(scores, people)
  observed <- found$accuracy
  shuffled <- tv_shuffled_accuracies(
    class, connections, fold, method, tv_param("n_permutacoes"), tv_param("seed"),
    told = function(share) tv_progress(72 + 23 * share, "Embaralhando os diagnósticos")
  )
  p <- tv_shuffled_p(observed, shuffled)

  if (!is.null(p)) tv_metric("p do teste de permutação", p)
  tv_metric("Participantes", length(class))
  tv_metric("Conexões", ncol(connections))
  tv_text("Resultado", verdict(found, people, method, shuffled, regions, unlike))

  tv_progress(95, "Desenhando")
  tv_draw_predictions(scores, people, observed, shuffled)
  pairs <- which(upper.tri(diag(nrow(regions$table))), arr.ind = TRUE)
  strongest <- most_associated(connections, class, people$names)
  top <- utils::head(strongest$order, 40)
  places <- as.matrix(regions$table[c("x (mm)", "y (mm)", "z (mm)")])
  edges <- data.frame(from = pairs[top, 1], to = pairs[top, 2], value = strongest$effect[top])
  tv_plot(
    "Conexões que mais mudam com o diagnóstico", tv_draw_network(places, edges, tabulate(unlist(edges[1:2]), nrow(places))),
    if (method$classes == 2) {
      paste0("As 40 maiores diferenças: azul, mais forte em ", people$names[2], "; laranja, em ", people$names[1], ".")
    }
  )

  names <- regions$table$Região
  tv_list_predictions(scores, people, fold, "Escore", "Séries")
  tv_table(
    "Conexões e diagnóstico",
    data.frame(
      `Região A` = names[pairs[, 1]], `Região B` = names[pairs[, 2]], strongest$table, check.names = FALSE
    )[strongest$order, ],
    "Com todos os participantes, para olhar: as maiores diferenças entre tantas conexões são em parte acaso."
  )
  colnames(connections) <- paste(regions$table$Número[pairs[, 1]], regions$table$Número[pairs[, 2]], sep = "-")
  tv_table("Conectividade por participante", data.frame(
    Participante = levels(person), Diagnóstico = people$names[class], connections, check.names = FALSE
  ), rows = 20)
  tv_save_learning_record(c(
    "particionar", "normalizar@dobra_de_treino", if (method$keep > 0) "selecionar_atributos@dobra_de_treino",
    "treinar@dobra_de_treino", "avaliar"
  ))
  if (is.null(tv_param("arquivo_atlas"))) {
    tv_save_nifti(
      "Mapa das regiões", regions$map * (regions$map <= nrow(regions$table)), "regioes.nii.gz", regions$volume, type = "int16"
    )
  }
}

refuse_missing_ways <- function() {
  if (tv_param("via") == "extrator") {
    tv_fail(
      "O catálogo de modelos ainda não tem um extrator treinado para fMRI, de que esta via precisa. Escolha a via da ",
      "conectividade funcional, que não baixa nenhum modelo."
    )
  }
  if (tv_param("motor") == "nilearn") {
    tv_fail(
      "Esta versão não calcula a conectividade com o nilearn. Escolha “Automático” ou “R” em “Quem calcula a conectividade”."
    )
  }
}

# The regions that all series share, as labels 1, 2… The last label is the rest of the brain, for the global signal.
common_regions <- function(files) {
  headers <- lapply(files, tv_read_nifti, data = FALSE)
  short <- which(vapply(headers, `[[`, 0, "volumes") < 10)
  if (length(short)) tv_fail("“", basename(files[short[1]]), "” não é uma série funcional 4D. Escolha só séries.")
  lacking <- which(vapply(headers, tv_lacks_volumes, NA))
  if (length(lacking)) {
    tv_fail(
      "De “", basename(files[lacking[1]]), "” foram retirados volumes, e sem eles a série não pode ser filtrada: o modelo aprenderia ",
      "quem se moveu. Prepare-a de novo sem retirar os volumes censurados."
    )
  }
  tv_warn_of_bridged(headers)
  tv_same_grid(headers)
  volume <- headers[[1]]
  seen <- 0
  for (i in seq_along(files)) {
    seen <- seen + in_brain(tv_read_nifti(files[i], volume = 1)$data)
    tv_progress(2 + 18 * i / length(files), "Procurando o encéfalo")
  }
  # A voxel that one head just misses may stay.
  brain <- seen >= 0.8 * length(files)
  if (is.null(tv_param("arquivo_atlas"))) {
    atlas <- list(map = tv_parcels(brain, volume, tv_param("n_parcelas")), names = character(0))
  } else {
    atlas <- tv_read_atlas(tv_param("arquivo_atlas"), volume)
    if (atlas$moved) tv_warn("O atlas estava em outra grade e foi trazido para a das séries. Confira se está no mesmo espaço.")
  }
  map <- atlas$map * brain
  table <- tv_region_table(map, volume, atlas$names)
  if (nrow(table) < 3) {
    tv_fail("Menos de três regiões do atlas caem dentro do encéfalo das séries. Traga-o para o espaço delas.")
  }
  map[] <- match(map, table$Número, 0L)
  map[brain & map == 0] <- nrow(table) + 1L
  list(map = map, table = table, volume = volume)
}

# In a series without its means, the brain is what changes.
in_brain <- function(data) {
  centred <- mean(data < 0, na.rm = TRUE) > 0.1 * mean(data != 0, na.rm = TRUE)
  if (centred) !is.na(data) & data != 0 else tv_bright(data, 0.3)
}

# The connections of each series in a row, and beside them the time between volumes ("tr") and what tells of movement: the mean
# displacement ("moved", NA where no table tells it), the share of volumes that count as censored ("odd") and what jumps_in() gives.
connectivity_of <- function(files, regions) {
  settings <- list(
    band = c(tv_param("banda_min"), tv_param("banda_max")), kind = tv_param("tipo"),
    global = tv_param("remover_global"), count = nrow(regions$table), size = tabulate(regions$map[regions$map > 0])
  )
  headers <- lapply(files, tv_read_nifti, data = FALSE)
  tr <- vapply(headers, function(volume) {
    tr <- tv_repetition_time(volume)
    if (is.null(tr)) {
      tv_fail(
        "O cabeçalho de “", basename(volume$path), "” não diz o tempo entre volumes. Escreva-o no parâmetro TR e execute de novo."
      )
    }
    tr
  }, 0)
  # Few volumes draw partial correlations towards 0, and the model would learn who lay longer in the scanner.
  volumes <- vapply(headers, `[[`, 0, "volumes")
  most <- if (settings$kind == "parcial") min(volumes) else Inf
  if (any(volumes > most)) {
    tv_warn_first(
      "As séries têm de ", most, " a ", max(volumes), " volumes, e a correlação parcial depende disso. De cada uma contam os ",
      "primeiros ", most, ", tantos quantos tem “", basename(files[which.min(volumes)]), "”."
    )
  }
  found <- tv_parallel(
    Map(list, path = files, tr = tr, volumes = volumes, most = pmin(volumes, most)), connections_in, map = regions$map, settings = settings,
    told = function(share) tv_progress(20 + 50 * share, "Medindo a conectividade")
  )
  odd <- vapply(found, `[[`, 0, "odd")
  if (any(odd > 0)) {
    tv_warn_first(
      "Volumes longe do nível de sinal da própria série, como os primeiros, mais claros, contam como censurados: ", sum(odd),
      " em ", sum(odd > 0), " de ", length(files), " séries."
    )
  }
  each <- function(name) vapply(found, `[[`, 0, name)
  list(
    connections = do.call(rbind, lapply(found, `[[`, "connections")), moved = each("moved"), jumps = each("jumps"),
    tr = tr, odd = 100 * odd / pmin(volumes, most), unsteady = each("unsteady"), centred = each("centred") == 1
  )
}

connections_in <- function(series, map, settings) {
  inside <- which(map > 0)
  some <- inside[unique(round(seq(1, length(inside), length.out = 2000)))]
  regions <- seq_len(max(map))
  read <- tv_read_regions(series$path, map, some)[seq_len(series$most), ]
  courses <- read[, regions]
  odd <- tv_odd_volumes(courses)
  confounds <- cbind(tv_trend(nrow(courses), 1), if (settings$global) courses %*% settings$size)
  rest <- tv_without_confounds(courses[, seq_len(settings$count)], confounds, odd, series$tr, settings$band)
  if (any(colSums(rest$data^2) < 1e-12)) {
    tv_fail(
      "Em “", basename(series$path), "” uma região não tem sinal. Confira se a série cobre todo o encéfalo e está no espaço das outras."
    )
  }
  matrix <- tv_connectivity(rest$data[!odd, ], settings$kind, rest$left)
  connections <- matrix[upper.tri(matrix)]
  if (settings$kind == "pearson") connections <- atanh(pmax(-0.999999, pmin(0.999999, connections)))
  c(list(connections = connections, odd = sum(odd), moved = moved_in(series)), jumps_in(read[, -regions], courses[, map[some]], odd))
}

# How much the signal changes from a volume to the next, and how unsteadily, which tells more of movement; both in percent, the
# first of the mean signal or, where the series has none, of its own variation. Volumes that count as censored are left out.
# "courses" holds for each voxel that of its region: jumps that all of it shares come and go with the connections themselves.
jumps_in <- function(voxels, courses, odd) {
  centred <- abs(mean(voxels)) < 0.5 * mean(abs(voxels))
  jumps_of <- function(data) {
    jumps <- tv_dvars(if (centred) data - mean(data) + stats::sd(data) else data)
    jumps[!odd & !c(TRUE, odd[-length(odd)])]
  }
  within <- jumps_of(voxels - sweep(courses, 2, colMeans(courses)))
  list(jumps = mean(jumps_of(voxels)), unsteady = 100 * stats::sd(within) / mean(within), centred = as.numeric(centred))
}

# The mean displacement that the preparation's table beside a series tells.
moved_in <- function(series) {
  path <- tv_volume_table_beside(series$path, series$volumes, c("framewise_displacement", tv_motion_names()))
  table <- if (!is.null(path)) tv_read_table(path)
  if (is.numeric(table$framewise_displacement)) return(mean(table$framewise_displacement, na.rm = TRUE))
  if (all(tv_motion_names() %in% names(table))) mean(tv_displacement(table[tv_motion_names()])$power) else NA_real_
}

motion_of <- function(measured, person) {
  amount <- function(name, what, unit) {
    list(
      values = as.vector(tapply(measured[[name]], person, mean)), what = what, unit = unit,
      why = "Isso pode explicar o acerto, sem nenhuma diferença no cérebro: compare pessoas que se moveram igualmente."
    )
  }
  jumps <- "em quanto o sinal salta de um volume para o outro, por movimento ou ruído"
  c(
    if (any(is.finite(measured$moved))) list(amount("moved", "em quanto a cabeça se moveu de um volume para o outro", "mm")),
    if (length(unique(measured$centred)) == 1) {
      list(amount("jumps", jumps, if (measured$centred[1]) "% da variação da série" else "% do sinal"))
    },
    # Jerks count here only: what follows leaves them out.
    if (any(measured$odd > 0)) list(amount("odd", "em quantos volumes ficam longe do nível de sinal da série", "% dos volumes")),
    list(amount("unsteady", "em quão desiguais são os saltos do sinal, que crescem quando a cabeça se mexe", "% do salto médio"))
  )
}

# --- What is shown ---

# Each connection's mean in each diagnosis and how far they differ: between two in standard deviations, else as the share of
# the variance.
most_associated <- function(connections, class, names) {
  means <- t(rowsum(connections, class) / tabulate(class))
  colnames(means) <- paste("Média em", names)
  within <- sqrt(colSums((connections - t(means)[class, ])^2) / (length(class) - length(names)))
  if (length(names) == 2) {
    effect <- (means[, 2] - means[, 1]) / pmax(within, 1e-12)
    table <- data.frame(means, `Diferença (desvios-padrão)` = effect, check.names = FALSE)
  } else {
    effect <- tv_share_between(scale(connections), class)
    table <- data.frame(means, `Variância explicada (%)` = 100 * effect, check.names = FALSE)
  }
  list(effect = effect, order = order(-abs(effect)), table = table)
}

verdict <- function(found, people, method, shuffled, regions, unlike) {
  paste0(
    tv_told_predictions(
      found, people, method$model, shuffled, "estas séries não mostram que a conectividade separa os diagnósticos", unlike
    ),
    " A conectividade entre ", nrow(regions$table), " regiões foi calculada em R",
    if (tv_param("tipo") == "parcial") ", por correlação parcial com Ledoit-Wolf" else ", por correlação de Pearson",
    if (method$keep > 0) paste0("; em cada dobra entraram as ", method$keep, " conexões mais associadas ao diagnóstico no treino"), "."
  )
}

tv_run(analysis())
