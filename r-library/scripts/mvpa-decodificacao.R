#' id: mvpa-decodificacao
#' title: Decodificação multivariada de condições dentro do participante
#' summary: Testa se os padrões espaciais de um participante (MVPA, também em searchlight) dizem
#'   qual condição ele via, sempre em corridas que o classificador não conheceu, com permutação,
#'   controle negativo e auditoria de vazamento.
#' description: A série tem um volume por exemplo: de preferência um mapa de efeito por bloco ou por corrida, em vez de volumes seguidos de um mesmo bloco, que se parecem por si. A tabela tem uma linha por volume, com as colunas run (a corrida) e trial_type (a condição).
#' A máscara da região de interesse precisa vir de outros dados: um atlas, coordenadas publicadas ou uma corrida que não entra aqui. Uma região escolhida com estes mesmos dados acerta sempre.
#' category: machine-learning
#' inputs: nifti, table | 2 | 3 | A série 4D de padrões, a tabela com a corrida e a condição de
#'   cada volume e, se houver, a máscara 3D da região de interesse
#' param: condicoes | Condições | string |  | help=Valores da coluna trial_type a distinguir,
#'   separados por vírgula. Vazio usa todos, em ordem alfabética. As condições que ficam de fora
#'   aparecem no resultado.
#' param: classificador | Classificador | select | media_proxima | options=media_proxima:Média mais
#'   próxima, correlacao:Maior correlação com a média, ridge:Regressão ridge (L2), help=Os dois
#'   primeiros não têm nada a ajustar. A força da penalização do ridge é escolhida só com as
#'   corridas de treino.
#' param: normalizacao | Normalização | select | corrida | options=corrida:Dentro de cada corrida, dobra_de_treino:Pelas
#'   corridas de treino, nenhuma:Nenhuma, help=Por corrida, cada voxel fica com média 0 e
#'   desvio-padrão 1 dentro dela, o que tira as diferenças entre corridas. Pelo treino, a média e o
#'   desvio-padrão vêm só das corridas de treino.
#' param: validacao | Validação cruzada | select | corrida | options=corrida:Deixar uma corrida de
#'   fora, aleatoria:Ao acaso entre volumes (recusada), help=Só a divisão por corrida é aceita:
#'   volumes da mesma corrida se parecem, e com eles no treino e no teste o acerto sai inflado.
#' param: n_permutacoes | Permutações | integer | 200 | min=50, max=10000, help=Quantas vezes as
#'   condições são embaralhadas dentro de cada corrida, com toda a validação refeita. O menor p
#'   possível é 1 dividido por este número mais 1. Este controle não pode ser desligado.
#' param: origem_da_roi | Origem da região de interesse | string |  | help=De onde veio a máscara:
#'   atlas e versão, coordenadas publicadas, um contraste de outros dados. Vazio fica registrado
#'   como pendência.
#' param: limiar_mascara | Limiar da máscara | number | 0.1 | min=0.02, max=0.9, step=0.01, help=Só
#'   vale sem máscara: fração da faixa de intensidades da imagem média (do percentil 2 ao 98) acima
#'   da qual um voxel entra.
#' param: voxels_controle | Voxels dos controles | integer | 1000 | min=50, max=100000, help=Em
#'   quantos voxels da máscara, sorteados, rodam o controle negativo e a auditoria de vazamento.
#' param: searchlight | Mapa searchlight | boolean | false | help=Repete a decodificação numa
#'   esfera em volta de cada voxel e grava o acerto no centro. O mapa não tem limiar nem correção.
#'   Com ridge pode levar muitos minutos.
#' param: raio_searchlight | Raio da esfera (mm) | number | 8 | min=1, max=50, step=0.5,
#'   help=Esferas maiores acertam mais e localizam menos.
#' param: passo_searchlight | Passo entre centros (voxels) | integer | 1 | min=1, max=10, help=1
#'   põe uma esfera em cada voxel da máscara. Passos maiores saltam voxels, que ficam sem valor, e
#'   poupam tempo com ridge.
#' param: min_voxels_esfera | Mínimo de voxels na esfera | integer | 10 | min=1, max=1000,
#'   help=Esferas com menos voxels da máscara do que isto ficam sem valor.
#' param: seed | Semente | integer | 1 | min=0, help=Fixa todos os sorteios: os mesmos dados dão o
#'   mesmo resultado em toda execução.
#' tags: fmri, bold, tarefa, decodificação, mvpa
#' estimatedTime: de segundos a 30 minutos
#' tempoLimiteMin: 240
#' references: Haxby JV, Gobbini MI, Furey ML, Ishai A, Schouten JL, Pietrini P. Distributed and overlapping representations of faces and objects in ventral temporal cortex. Science. 2001;293(5539):2425-2430.
#' references: Kriegeskorte N, Goebel R, Bandettini P. Information-based functional brain mapping. PNAS. 2006;103(10):3863-3868.
#' references: Varoquaux G, Raamana PR, Engemann DA, Hoyos-Idrobo A, Schwartz Y, Thirion B. Assessing and tuning brain decoders: cross-validation, caveats, and guidelines. NeuroImage. 2017;145:166-179.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  if (tv_param("validacao") == "aleatoria") {
    tv_fail(
      "A divisão ao acaso entre volumes não é aceita: volumes da mesma corrida se parecem por estarem perto no tempo, e com eles ",
      "no treino e no teste o classificador acerta mesmo sem que a condição mude nada. Escolha a divisão por corrida."
    )
  }
  files <- chosen_files()
  examples <- read_examples(files)
  tv_progress(2, "Lendo")
  series <- read_patterns(files, examples)
  patterns <- series$data
  run <- match(examples$run, unique(examples$run))
  names <- sort(unique(examples$condition))
  class <- match(examples$condition, names)
  method <- list(classifier = tv_param("classificador"), normalise = tv_param("normalizacao") == "dobra_de_treino")
  if (tv_param("normalizacao") == "corrida") {
    for (one in unique(run)) patterns[run == one, ] <- tv_standard(patterns[run == one, , drop = FALSE])(patterns[run == one, , drop = FALSE])
  }

  tv_progress(15, "Decodificando")
  labels <- cbind(class, shuffled(class, run, tv_param("n_permutacoes"), tv_param("seed")))
  predicted <- decode(patterns, labels, run, method)
  accuracy <- tv_balanced_accuracy(predicted, labels)
  observed <- accuracy[[1]]
  chance <- 1 / length(names)
  p <- mean(accuracy >= observed - 1e-9)
  least <- least_p(class, run)
  tv_progress(35, "Conferindo os controles")
  controls <- checks(patterns, series$data, class, run, method, accuracy[-1], chance)
  light <- if (tv_param("searchlight")) searchlight(patterns, class, run, method, series)

  tv_metric("Acurácia balanceada", 100 * observed, "%", paste0("O acaso dá ", tv_number(100 * chance), "%."))
  tv_metric("p do teste de permutação", p)
  tv_metric("Exemplos", length(class))
  tv_metric("Corridas", max(run))
  tv_metric("Voxels", ncol(patterns))
  tv_text("Resultado", verdict(observed, chance, p, least, predicted[, 1], class, names, examples, files, series, controls, light))

  tv_progress(92, "Desenhando")
  tv_plot(
    "Acerto com as condições embaralhadas",
    tv_draw_histogram(100 * accuracy[-1], "Acurácia balanceada (%)", 15, c(observada = 100 * observed), "Permutações")
  )
  each <- vapply(seq_len(max(run)), function(one) mean(predicted[run == one, 1] == class[run == one]), 0)
  run_names <- paste("Corrida", unique(examples$run))
  tv_plot_rows(
    "Acerto em cada corrida deixada de fora", each, "as corridas com mais acerto",
    function(shown) tv_draw_intervals(run_names[shown], 100 * each[shown], xlab = "Acerto (%)", reference = 100 * chance)
  )
  if (!is.null(light)) {
    map <- replace(series$volume, "data", list(tv_series_map(series, ifelse(is.na(light), 0, 100 * (light - chance)))))
    tv_plot("Mapa searchlight", tv_draw_two_sided(map, unit = "acerto acima do acaso (pontos percentuais), sem limiar"))
  }

  tv_table("Controles", controls)
  confusion <- table(factor(names[class], names), factor(names[predicted[, 1]], names))
  tv_table("Condições previstas", data.frame(
    Condição = names, unclass(confusion), check.names = FALSE, row.names = NULL
  ), "Uma linha por condição verdadeira, uma coluna por condição prevista.")
  tv_table("Exemplos previstos", data.frame(
    Volume = examples$volume, Corrida = examples$run, Condição = names[class], Prevista = names[predicted[, 1]]
  ))
  if (!is.null(light)) {
    tv_save_nifti(
      "Mapa de acerto do searchlight", tv_series_map(series, ifelse(is.na(light), 0, 100 * light)),
      tv_derived_name(files$series, "searchlight"), series$volume, type = "float32",
      description = "Acurácia balanceada em %; 0 onde não há valor."
    )
  }
}

# --- What comes in ---

# The 4-D series, the table and, if there is one, the 3-D mask.
chosen_files <- function() {
  files <- tv_files()
  is_volume <- grepl("\\.(nii|hdr|img)(\\.gz)?$", files, ignore.case = TRUE)
  long <- vapply(files[is_volume], function(path) tv_read_nifti(path, data = FALSE)$volumes > 1, NA)
  series <- files[is_volume][long]
  mask <- files[is_volume][!long]
  if (length(series) != 1 || length(mask) > 1 || sum(!is_volume) != 1) {
    tv_fail(
      "Escolha uma série 4D de padrões, uma tabela com a corrida e a condição de cada volume e, se quiser, uma máscara 3D. ",
      "Vieram: séries 4D, ", length(series), "; tabelas, ", sum(!is_volume), "; volumes 3D, ", length(mask), "."
    )
  }
  list(series = series, table = files[!is_volume], mask = if (length(mask)) mask)
}

RUN <- c("run", "corrida", "run_id", "chunk", "chunks")
CONDITION <- c("trial_type", "condition", "condicao", "condição", "condición", "label", "rotulo", "rótulo")

# The volumes to use: a data frame of volume, run and condition. Its attribute "left" names the conditions left out.
read_examples <- function(files) {
  count <- tv_read_nifti(files$series, data = FALSE)$volumes
  table <- tv_read_volume_table(files$table, count)
  column <- function(names, what) {
    found <- match(names, tolower(names(table)))
    if (all(is.na(found))) {
      tv_fail("“", basename(files$table), "” não tem a coluna “", names[1], "”, com ", what, " de cada volume. Acrescente-a.")
    }
    trimws(as.character(table[[found[!is.na(found)][1]]]))
  }
  examples <- data.frame(volume = seq_len(count), run = column(RUN, "a corrida"), condition = column(CONDITION, "a condição"))
  examples <- examples[!is.na(examples$run) & !is.na(examples$condition), ]
  found <- sort(unique(examples$condition))
  asked <- tv_param("condicoes")
  if (!is.null(asked)) {
    asked <- unique(trimws(strsplit(asked, ",", fixed = TRUE)[[1]]))
    unknown <- setdiff(asked[nzchar(asked)], found)
    if (length(unknown)) {
      tv_fail("Nenhum volume tem a condição “", unknown[1], "”. As condições são: ", paste(utils::head(found, 20), collapse = ", "), ".")
    }
    examples <- structure(examples[examples$condition %in% asked, ], left = setdiff(found, asked))
  }
  check_design(examples)
  examples
}

check_design <- function(examples) {
  counts <- table(examples$run, examples$condition)
  if (ncol(counts) < 2) tv_fail("São precisas pelo menos duas condições para distinguir. A tabela só tem “", colnames(counts), "”.")
  if (nrow(counts) < 2) {
    tv_fail(
      "Todos os volumes são da mesma corrida, e o classificador precisa de corridas que não viu. Junte os padrões de pelo menos ",
      "duas corridas."
    )
  }
  if (nrow(counts) < 3 && tv_param("classificador") == "ridge") {
    tv_fail("O ridge precisa de pelo menos três corridas, para escolher a penalização sem a de teste. Use a média mais próxima.")
  }
  runs <- colSums(counts > 0)
  if (any(runs < 2)) {
    tv_fail(
      "A condição “", names(which.min(runs)), "” só aparece numa corrida e não pode ser testada em outra. Deixe-a de fora em ",
      "“Condições”."
    )
  }
  single <- rowSums(counts > 0) == 1
  if (all(single)) {
    tv_fail("Cada corrida tem uma só condição: não dá para separar a condição da corrida. Use corridas com todas as condições.")
  }
  if (any(counts == 0)) {
    tv_warn("Nem toda corrida tem todas as condições: parte do acerto pode vir das diferenças entre corridas.")
  }
  if (tv_param("normalizacao") == "corrida" && any(rowSums(counts) < 2)) {
    tv_fail("Uma corrida tem um só volume e não pode ser normalizada por si. Escolha a normalização pelas corridas de treino.")
  }
  neighbours <- diff(examples$volume) == 1 & examples$run[-1] == utils::head(examples$run, -1)
  same <- examples$condition[-1] == utils::head(examples$condition, -1)
  if (sum(neighbours) > 0 && mean(same[neighbours]) > 0.6) {
    tv_warn(
      "Quase todo volume tem a condição do anterior. Se são volumes seguidos de um mesmo bloco, eles se parecem por si, e o p sai ",
      "pequeno demais: use um padrão por bloco."
    )
  }
}

# The voxels of the mask, or without one those of the brain, for the volumes to use.
read_patterns <- function(files, examples) {
  if (is.null(files$mask)) {
    series <- tv_read_series(files$series, tv_param("limiar_mascara"), least = 4, told = function(share) tv_progress(2 + 13 * share, "Lendo"))
  } else {
    volume <- tv_read_nifti(files$series, data = FALSE)
    mask <- tv_read_mask(files$mask)
    tv_same_grid(list(volume, mask))
    inside <- which(mask$data)
    data <- matrix(0, volume$volumes, length(inside))
    tv_each_volume(volume, function(values, i) data[i, ] <<- values[inside])
    series <- list(volume = volume, inside = inside, data = data)
  }
  tv_warn_of_bridged(list(series$volume))
  series$data <- series$data[examples$volume, , drop = FALSE]
  # A comparison with NaN is NA.
  varies <- colSums(series$data != rep(series$data[1, ], each = nrow(series$data))) > 0
  useful <- varies %in% TRUE & is.finite(colSums(series$data))
  if (sum(useful) < 2) tv_fail("Na máscara não há voxels com sinal que mude de um volume para o outro. Confira se ela é desta série.")
  if (!all(useful)) tv_warn("Voxels da máscara sem sinal em algum volume ou sempre iguais, que ficaram de fora: ", sum(!useful), ".")
  tv_series_part(series, useful)
}

# --- Decoding ---

decode <- function(patterns, labels, groups, method) {
  tv_decode(patterns, labels, groups, method$classifier, method$normalise)
}

# The labels in other orders, a column for each; they change places only within their group.
shuffled <- function(labels, groups, count, seed) {
  set.seed(seed)
  places <- split(seq_along(labels), groups)
  vapply(seq_len(count), function(i) {
    for (some in places) labels[some] <- labels[some[sample.int(length(some))]]
    labels
  }, labels)
}

# The smallest p that a design allows: one over the number of its different orders.
least_p <- function(class, run) {
  counts <- table(run, class)
  exp(-sum(lfactorial(rowSums(counts))) + sum(lfactorial(counts)))
}

# What would betray an accuracy that doesn't come from the condition, on some voxels. "raw" holds the patterns before
# normalisation.
checks <- function(patterns, raw, class, run, method, null, chance) {
  set.seed(tv_param("seed"))
  some <- sort(sample.int(ncol(patterns), min(ncol(patterns), tv_param("voxels_controle"))))
  patterns <- patterns[, some, drop = FALSE]
  raw <- raw[, some, drop = FALSE]
  by_run <- tv_balanced_accuracy(decode(patterns, cbind(class), run, method), cbind(class))
  at_random <- mean(vapply(seq_len(10), function(i) {
    folds <- tv_folds(class, min(max(run), min(table(class))), tv_param("seed") + i)
    tv_balanced_accuracy(decode(patterns, cbind(class), folds, method), cbind(class))
  }, 0))

  # Which run a pattern comes from. Normalised within its run it could not tell.
  folds <- min(5, min(table(run)))
  told <- NULL
  if (folds > 1) {
    fold <- tv_folds(run, folds, tv_param("seed"))
    labels <- cbind(run, shuffled(run, fold, 200, tv_param("seed")))
    # The nearest mean does for this, also where ridge decodes.
    told <- tv_balanced_accuracy(tv_decode(raw, labels, fold, "media_proxima", TRUE), labels)
  }
  twins <- duplicated(raw) | duplicated(raw, fromLast = TRUE)
  if (any(twins)) {
    tv_warn("Há volumes iguais entre si (", sum(twins), "): se estão em corridas diferentes, o teste já foi visto no treino. Confira a série.")
  }
  rows <- list(
    c("Condições embaralhadas (média das permutações)", 100 * mean(null), 100 * chance, if (abs(mean(null) - chance) < 0.05) {
      "Perto do acaso, como deve ser."
    } else {
      "Longe do acaso: o desenho favorece alguma condição."
    }),
    if (!is.null(told)) {
      c("Controle negativo: prever a corrida", 100 * told[1], 100 / max(run), if (mean(told >= told[1] - 1e-9) < 0.05) {
        "Os padrões trazem algo próprio de cada corrida: só a divisão por corrida é válida."
      } else {
        "Não se mostrou que os padrões digam de que corrida vêm."
      })
    },
    c("Auditoria: divisão por corrida", 100 * by_run, 100 * chance, "O que vale, nestes voxels."),
    c("Auditoria: divisão ao acaso, só para comparar", 100 * at_random, 100 * chance, if (at_random - by_run > 0.05) {
      paste0("Sairia inflada em ", tv_number(100 * (at_random - by_run), 2), " pontos: é o vazamento que a divisão por corrida evita.")
    } else {
      "Não sairia muito maior."
    }),
    c("Volumes iguais entre si", sum(twins), 0, if (any(twins)) "Confira a série." else "Nenhum.")
  )
  rows <- do.call(rbind, rows)
  structure(
    data.frame(
      Controle = rows[, 1], `Resultado (% ou número)` = as.numeric(rows[, 2]), Esperado = as.numeric(rows[, 3]), Leitura = rows[, 4],
      check.names = FALSE
    ),
    voxels = length(some)
  )
}

# The balanced accuracy around each voxel; NA where there is no sphere or too little in it.
searchlight <- function(patterns, class, run, method, series) {
  radius <- tv_param("raio_searchlight")
  told <- function(share) tv_progress(45 + 45 * share, "Percorrendo o encéfalo")
  place <- arrayInd(series$inside, series$volume$dim)
  step <- tv_param("passo_searchlight")
  centre <- rowSums((place - 1) %% step != 0) == 0
  size <- drop(tv_sphere_sums(series$volume, series$inside, radius)(matrix(1, 1, length(series$inside))))
  centre <- centre & round(size) >= tv_param("min_voxels_esfera")
  if (!any(centre)) {
    tv_warn("Nenhuma esfera tem ", tv_param("min_voxels_esfera"), " voxels, e o mapa ficou vazio. Use um raio maior.")
    return(NULL)
  }
  accuracy <- rep(NA_real_, length(series$inside))
  if (method$classifier != "ridge") {
    found <- tv_searchlight(
      patterns, class, run, method$classifier, method$normalise, series$volume, series$inside, radius, told
    )
    accuracy[centre] <- found[centre]
    return(accuracy)
  }
  places <- sweep(place, 2, series$volume$spacing, "*")
  parts <- split(which(centre), ceiling(seq_len(sum(centre)) / 250))
  accuracy[centre] <- unlist(tv_parallel(
    parts, around_each, patterns = patterns, labels = cbind(class), run = run, method = method, places = places, radius = radius,
    told = told
  ))
  accuracy
}

around_each <- function(centres, patterns, labels, run, method, places, radius) {
  vapply(centres, function(centre) {
    near <- colSums((t(places) - places[centre, ])^2) <= radius^2 + 1e-9
    tv_balanced_accuracy(decode(patterns[, near, drop = FALSE], labels, run, method), labels)
  }, 0)
}

# --- What is shown ---

verdict <- function(observed, chance, p, least, predicted, class, names, examples, files, series, controls, light) {
  right <- tapply(predicted == class, class, mean)
  origin <- tv_param("origem_da_roi")
  paste0(
    "Em corridas que não viu, o classificador acertou ", tv_enumeration(paste0(tv_number(100 * right, 2), "% de ", names)),
    ": acurácia balanceada de ", tv_number(100 * observed), "%, quando o acaso dá ", tv_number(100 * chance), "% (", tv_p(p),
    ", com ", tv_param("n_permutacoes"), " permutações dentro das corridas). ",
    if (p <= 0.05) {
      "Os padrões desta região dizem algo da condição."
    } else {
      "Isso não se distingue do acaso: estes dados não mostram que a região distingue as condições."
    },
    if (least > 0.01) {
      paste0(" Com tão poucos exemplos por corrida, o p não poderia ser menor do que ", tv_number(least, 2), ".")
    },
    "\n\nForam ", length(class), " volumes de ", length(unique(examples$run)), " corridas, em ", ncol(series$data), " voxels. ",
    if (length(attr(examples, "left"))) paste0("Condições que ficaram de fora: ", tv_enumeration(attr(examples, "left")), ". "),
    if (is.null(files$mask)) {
      "Sem máscara, entrou todo o encéfalo acima do limiar."
    } else if (is.null(origin)) {
      paste0("Pendência: falta dizer de onde veio a máscara “", basename(files$mask), "”. Se veio destes mesmos dados, o resultado não vale.")
    } else {
      paste0("Origem da região de interesse: ", origin, ".")
    },
    " Os controles rodaram em ", attr(controls, "voxels"), " de ", ncol(series$data), " voxels.",
    if (!is.null(light)) {
      place <- series$volume$affine %*% c(arrayInd(series$inside[which.max(light)], series$volume$dim) - 1, 1)
      paste0(
        "\n\nNo mapa searchlight o maior acerto é ", tv_number(100 * max(light, na.rm = TRUE)), "%, em volta de (",
        paste(tv_number(round(place[1:3])), collapse = ", "), ") mm. O mapa não tem limiar nem correção: o maior entre milhares de ",
        "valores é alto também por acaso."
      )
    }
  )
}

tv_run(analysis())
