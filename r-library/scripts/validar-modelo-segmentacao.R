#' id: validar-modelo-segmentacao
#' title: Validar um modelo de segmentação
#' summary: Compara as máscaras de um modelo com as de referência, exame a exame: Dice, IoU,
#'   distâncias entre as superfícies, erro de volume, lesões achadas e lesões falsas.
#' description: A tabela tem uma linha por exame, com o caminho da máscara de referência e o da máscara do modelo. A tela Modelos de IA escreve essa tabela sozinha. Caminhos relativos partem da pasta da tabela.
#' Uma lesão é um grupo de voxels que se tocam, também pelos cantos. Ela conta como achada quando o modelo marca pelo menos um voxel dela; é falsa quando não toca em nenhum voxel da referência. Duas máscaras vazias concordam: Dice 1, sem distância. HD95 é o maior dos percentis 95 dos dois sentidos, e ASSD a média das distâncias dos dois, juntas.
#' Mapas com os mesmos rótulos são medidos rótulo a rótulo: o exame recebe a média deles, e regiões não contam como lesões.
#' Um par que não pode ser lido, que está em duas grades ou que é de duas pessoas, pelos nomes e pastas, é nomeado e fica de fora. Os intervalos de 95% são os da média, por reamostragem dos exames, a partir de cinco.
#' category: qualidade
#' inputs: table | 1 | 1 | Tabela de pares, com uma linha por exame
#' param: modelo_id | Modelo | string |  | required=true, help=O identificador do modelo medido,
#'   como está na tela Modelos de IA. Com ele o cartão acha, na pasta da execução que fez as
#'   predições, com que pesos elas foram feitas.
#' param: col_id | Coluna do exame | column |  | help=O nome de cada exame no gráfico e nas
#'   tabelas. Sem ela vale o nome do arquivo de referência.
#' param: col_referencia | Coluna da referência | column |  | required=true, help=O caminho da
#'   máscara de referência.
#' param: col_predicao | Coluna da predição | column |  | required=true, help=O caminho da máscara
#'   que o modelo fez.
#' param: origem_referencia | De onde vem a referência | select | manual | options=manual:Feita por
#'   uma pessoa, sem ver a saída do modelo, revisada:Saída de um modelo, corrigida por uma pessoa, externa:De
#'   um conjunto público ou de outro grupo, help=Fica registrado com o resultado. Uma referência
#'   que partiu da saída do modelo deixa o resultado melhor do que é.
#' param: criterio_estudo | Critério do seu estudo | string |  | help=Opcional: o que o seu estudo
#'   considera suficiente, escrito antes de medir. Fica ao lado dos números; o cartão não julga por
#'   ele.
#' tags: validação, segmentação, máscara, Dice, inteligência artificial
#' estimatedTime: segundos por exame
#' references: Maier-Hein L, Reinke A, Godau P, et al. Metrics reloaded: recommendations for image analysis validation. Nature Methods. 2024;21:195-212.
#' references: Efron B. Better bootstrap confidence intervals. J Am Stat Assoc. 1987;82(397):171-185.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  pairs <- read_pairs()
  cases <- measure_all(pairs)
  failed <- vapply(cases, function(case) is.character(case$problem), NA)
  for (problem in unlist(lapply(cases[failed], `[[`, "problem"))) tv_warn("Par que ficou de fora: ", problem)
  if (all(failed)) tv_fail("Nenhum par pôde ser medido. ", cases[[1]]$problem)

  structures <- do.call(rbind, lapply(which(!failed), function(i) cbind(case = i, cases[[i]]$measures)))
  several <- length(unique(structures$label)) > 1
  measures <- if (several) over_structures(structures) else structures
  summary <- lapply(stats::setNames(names(MEASURES), names(MEASURES)), function(name) tv_over_cases(measures[[name]]))
  if (any(failed)) summary$taxa_falha <- list(media = mean(failed))
  # Two empty masks agree, but tell nothing of how well lesions are outlined.
  empty <- sum(is.na(measures$dice))
  if (empty == nrow(measures)) tv_fail("Em todos os pares as duas máscaras estão vazias, e não há contorno a comparar. Inclua exames com lesão.")
  if (empty) summary$pares_vazios <- list(media = empty)

  dice <- summary$dice
  tv_metric("Dice mediano", dice$mediana, description = "1: iguais; 0: nada em comum.")
  if (!is.null(summary$hd95)) tv_metric("HD95 mediano", summary$hd95$mediana, "mm")
  if (!is.null(summary$sensibilidade_lesao)) tv_metric("Lesões achadas", 100 * summary$sensibilidade_lesao$media, "%")
  if (!is.null(summary$falsos_positivos)) tv_metric("Lesões falsas por exame", summary$falsos_positivos$media)
  tv_metric("Exames medidos", sum(!failed), description = if (empty) paste("em", empty, "deles as duas máscaras estão vazias"))
  tv_text("Resultado", report(summary, pairs$name[measures$case], measures, several))
  worst <- order(measures$dice, na.last = NA)
  tv_plot_rows("Dice de cada exame", -measures$dice[worst], "os exames com o pior Dice", function(i) {
    rows <- worst[i]
    tv_draw_intervals(pairs$name[measures$case[rows]], measures$dice[rows], xlab = "Dice", reference = dice$mediana)
  }, description = "O pior em cima; a linha tracejada é a mediana.")

  tv_table("Exames", cbind(
    data.frame(Exame = pairs$name), renamed(measures[match(seq_along(cases), measures$case), ], several),
    data.frame(`Ficou de fora porque` = vapply(cases, function(case) c(case$problem, "")[1], ""), check.names = FALSE)
  ))
  if (several) {
    label_names <- tv_label_names(pairs$reference[!failed][1])
    typical <- stats::aggregate(
      structures[names(MEASURES)], structures["label"], function(values) stats::median(values, na.rm = TRUE)
    )
    tv_table("Mediana de cada rótulo", cbind(
      data.frame(Rótulo = typical$label, Nome = unname(label_names[as.character(typical$label)])),
      renamed(typical, several)
    ))
  }
  tv_save_validation(summary, sum(!failed) - empty, tv_param("modelo_id"), pairs$prediction[!failed])
}

MEASURES <- c(
  dice = "Dice", iou = "IoU", hd95 = "HD95 (mm)", assd = "ASSD (mm)", erro_volume = "Erro de volume (%)",
  sensibilidade_lesao = "Lesões achadas", falsos_positivos = "Lesões falsas"
)

# The columns under the names that people read; structures are no lesions.
renamed <- function(measures, several) {
  shown <- measures[names(MEASURES)[if (several) 1:5 else 1:7]]
  stats::setNames(shown, MEASURES[names(shown)])
}

read_pairs <- function() {
  table <- tv_read_table(tv_file())
  path_in <- function(parameter) {
    path <- as.character(table[[tv_columns(table, parameter)]])
    relative <- !is.na(path) & !grepl("^(/|\\\\|[A-Za-z]:)", path)
    replace(path, relative, file.path(dirname(tv_file()), path[relative]))
  }
  reference <- path_in("col_referencia")
  prediction <- path_in("col_predicao")
  complete <- !is.na(reference) & !is.na(prediction)
  if (!any(complete)) tv_fail("A tabela não tem nenhum par de máscaras. Confira as colunas da referência e da predição.")
  column <- tv_columns(table, "col_id")
  file <- basename(ifelse(is.na(reference), prediction, reference))
  name <- if (is.null(column)) sub("\\.nii(\\.gz)?$", "", file) else as.character(table[[column]])
  name <- ifelse(is.na(name), file, name)
  if (!all(complete)) {
    lacking <- ifelse(is.na(name), paste("linha", seq_along(name)), paste0("“", name, "”"))[!complete]
    tv_warn("Ficaram de fora, por falta de uma das duas máscaras: ", tv_listed(lacking, 10), ".")
  }
  pairs <- data.frame(name = make.unique(name, " "), reference, prediction)[complete, ]
  warn_of_order(pairs$name[table$par_feito_por[complete] %in% "ordem"], nrow(pairs))
  pairs$strangers <- tv_people_beside(pairs$reference, pairs$prediction) %in% "another" | are_others(pairs$reference, pairs$prediction)
  pairs
}

# Whether numbers and folders tell that the masks of a pair are of two people: "001/pred.nii" and "002/gt.nii", "controles/01.nii" and
# "pacientes/01.nii". They do where most pairs have the same, or where another row has what this one lacks.
are_others <- function(reference, prediction) {
  one <- telling_words(reference)
  other <- telling_words(prediction)
  has <- function(words, some) mapply(function(words, some) grepl(paste0(" ", some, " "), paste0(" ", words, " "), fixed = TRUE), words, some)
  same <- has(one, other) | has(other, one)
  is_told <- mean(same) >= 0.5 | one %in% other | other %in% one
  unname(is_told & nzchar(one) & nzchar(other) & !same)
}

# The numbers in each file's name but those that all have, after the folders that it takes to tell all files apart. Visits are nobody.
telling_words <- function(files) {
  words_in <- function(names, pattern) {
    names <- gsub("(19|20)\\d\\d([-_.]?)\\d\\d\\2\\d\\d", " ", tolower(names), perl = TRUE)
    # The "S_0295" of "002_S_0295" is no visit, as "S1" may be.
    names <- vapply(strsplit(names, "[_. ]+"), function(parts) {
      paste(parts[grepl("\\S", tv_without_numbered_visits(parts))], collapse = " ")
    }, "")
    words <- regmatches(names, gregexpr(pattern, names, perl = TRUE))
    common <- if (length(words) > 1) Reduce(intersect, words)
    vapply(words, function(own) paste(sub("^0+(?=\\d)", "", own[!own %in% common], perl = TRUE), collapse = " "), "")
  }
  told <- words_in(sub("\\..*$", "", basename(files)), "(?<![0-9])[0-9]+(?![\\p{L}0-9])")
  for (level in 1:4) {
    files <- dirname(files)
    folder <- basename(files)
    if (tv_names_moments(unique(folder))) next
    more <- trimws(paste(words_in(folder, "\\p{L}+|[0-9]+"), told))
    if (length(unique(more)) > length(unique(told))) told <- more
  }
  told
}

# The application says of each pair that it makes whether the names or only the order of the files told it.
warn_of_order <- function(names, count) {
  if (length(names) == 0) return(invisible())
  tv_warn_first(
    length(names), " de ", tv_counted(count, "par foi feito", "pares foram feitos"), " pela ordem dos arquivos, porque os nomes não bastam: ",
    tv_listed(paste0("“", names, "”"), 10), ". Um par trocado mede duas pessoas diferentes: confira antes de usar os números."
  )
}

# What each pair gives, or why it could not be measured.
measure_all <- function(pairs) {
  parts <- split(pairs, seq_len(nrow(pairs)))
  # Starting further processes takes longer than a few small masks.
  size <- tryCatch(prod(tv_read_nifti(pairs$reference[1], data = FALSE)$dim), error = function(e) 0)
  if (size * nrow(pairs) < 1e7) {
    before <- options(mc.cores = 1)
    on.exit(options(before))
  }
  told <- function(share) tv_progress(90 * share, "Medindo os exames")
  cases <- tv_parallel(parts, measure_pair, told = told)
  # Only all exams together tell whether these are label maps: a single one may lack a label.
  labels <- lapply(c(reference = "reference", prediction = "prediction"), function(side) {
    sort(unique(unlist(lapply(cases, function(case) case$labels[[side]]))))
  })
  if (max(lengths(labels)) < 2) return(cases)
  # Some programs write a mask's voxels as 1, others as 255.
  if (max(lengths(unlist(lapply(cases, `[[`, "labels"), recursive = FALSE))) < 2) {
    tv_warn("Cada arquivo tem um só valor além de 0, mas nem sempre o mesmo (", tv_enumeration(sort(unique(unlist(labels)))), "). Todos foram lidos como máscaras da mesma estrutura.")
    return(cases)
  }
  labels <- labels_to_measure(labels)
  tv_parallel(parts, measure_pair, labels, told = told)
}

labels_to_measure <- function(labels) {
  count <- lengths(labels)
  if (min(count) == 1) {
    by_model <- count[["prediction"]] > 1
    tv_fail(
      if (by_model) "As máscaras do modelo" else "As referências", " têm ", max(count), " rótulos, e as outras um só. ",
      if (by_model) {
        "Regiões não são lesões: escolha como predição a máscara de lesão que o modelo grava à parte."
      } else {
        "Escolha referências que tenham só o que o modelo marca."
      }
    )
  }
  if (min(count) == 0) return(unlist(labels, use.names = FALSE))
  only <- list(reference = setdiff(labels$reference, labels$prediction), prediction = setdiff(labels$prediction, labels$reference))
  if (all(lengths(only) > 0)) {
    tv_fail(
      "Os rótulos não são os mesmos: só as referências têm ", tv_listed(only$reference), ", e só as máscaras do modelo ",
      tv_listed(only$prediction), ". Dê às duas os mesmos números e execute de novo."
    )
  }
  if (length(only$prediction)) {
    tv_warn("Rótulos do modelo que as referências não têm, e que não foram medidos: ", tv_listed(only$prediction), ".")
  }
  labels$reference
}

in_folder <- function(files) file.path(basename(dirname(files)), basename(files))

# The measures of a pair of masks, or of each of these labels in a pair of maps. Without labels, maps are only looked at.
measure_pair <- function(pair, labels = NULL) {
  tryCatch(
    {
      if (pair$strangers) {
        tv_fail(
          "os nomes são de pessoas diferentes (", tv_enumeration(paste0("“", in_folder(c(pair$reference, pair$prediction)), "”")), "). ",
          "Corrija o par na tabela ou, se é uma pessoa só, dê aos dois arquivos o código dela, como sub-01."
        )
      }
      maps <- lapply(c(reference = pair$reference, prediction = pair$prediction), tv_read_labels)
      tv_same_grid(unname(maps))
      own <- lapply(maps, `[[`, "labels")
      if (is.null(labels) && max(lengths(own)) > 1) return(list(labels = own))
      data <- lapply(maps, `[[`, "data")
      filled <- data$reference != 0 | data$prediction != 0
      if (any(filled)) {
        around <- tv_bounds(filled)
        data <- lapply(data, function(map) tv_crop(list(data = map, affine = diag(4)), around)$data)
      }
      affine <- maps$reference$affine
      measures <- if (is.null(labels)) {
        cbind(label = 0, compare(data$reference != 0, data$prediction != 0, affine))
      } else {
        do.call(rbind, lapply(labels, function(label) {
          cbind(label, compare(data$reference == label, data$prediction == label, affine, lesions = FALSE))
        }))
      }
      list(labels = own, measures = measures)
    },
    tv_failure = function(problem) list(problem = paste0(pair$name, ": ", conditionMessage(problem)))
  )
}

compare <- function(reference, prediction, affine, lesions = TRUE) {
  size <- c(sum(reference), sum(prediction))
  both <- sum(reference & prediction)
  found <- data.frame(
    dice = if (sum(size)) 2 * both / sum(size) else NA_real_, iou = if (sum(size)) both / (sum(size) - both) else NA_real_,
    hd95 = NA_real_, assd = NA_real_,
    erro_volume = if (size[1]) 100 * (size[2] / size[1] - 1) else NA_real_,
    sensibilidade_lesao = NA_real_, falsos_positivos = NA_real_
  )
  if (all(size > 0)) {
    distances <- tv_surface_distances(reference, prediction, affine)
    found$hd95 <- max(vapply(distances, stats::quantile, 0, 0.95))
    found$assd <- mean(unlist(distances))
  }
  if (lesions) {
    drawn <- tv_components(reference)
    marked <- tv_components(prediction)
    if (size[1]) found$sensibilidade_lesao <- length(setdiff(drawn[prediction], 0)) / max(drawn)
    found$falsos_positivos <- max(marked) - length(setdiff(marked[reference], 0))
  }
  found
}

# Of a label map, each exam counts with the mean of its labels.
over_structures <- function(structures) {
  stats::aggregate(structures[names(MEASURES)], structures["case"], function(values) {
    if (all(is.na(values))) NA_real_ else mean(values, na.rm = TRUE)
  })
}

report <- function(summary, names, measures, several) {
  dice <- measures$dice
  apart <- sum(!is.na(dice) & is.na(measures$hd95))
  worst <- which.min(dice)
  c(
    paste0(
      "O Dice mediano é ", tv_typical(summary$dice), ". O pior é o de “", names[worst], "”: ", tv_number(dice[worst]), "."
    ),
    if (anyNA(dice)) {
      paste0("Não entram nessa conta os pares em que as duas máscaras estão vazias: ", sum(is.na(dice)), " de ", length(dice), ".")
    },
    if (!is.null(summary$hd95)) {
      paste0(
        "Em 95% da superfície, as máscaras distam tipicamente até ", tv_typical(summary$hd95, "mm"),
        if (apart) paste0(", sem contar os exames em que só uma das duas marca algo (", apart, ")"), "."
      )
    },
    if (!is.null(summary$sensibilidade_lesao)) {
      paste0(
        "O modelo acha em média ", tv_number(100 * summary$sensibilidade_lesao$media), "% das lesões de um exame e marca ",
        tv_number(summary$falsos_positivos$media), " falsas."
      )
    },
    if (several) "Os números são a média dos rótulos de cada exame; a tabela por rótulo diz onde o modelo erra."
  )
}

tv_run(analysis())
