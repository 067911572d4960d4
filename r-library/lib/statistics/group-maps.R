# Maps of a group: a volume of each participant, and the linear model that is fitted at every voxel.

# The volumes, the rows of the participants' table that belong to them, and the model that the parameters coluna_grupo,
# covariaveis and (with "blocked") coluna_blocos ask for. Volumes whose row lacks one of these values stay out, with a
# warning. Shows which row each volume got. Who has several volumes counts once, with their mean. Gives
#
#   files   the volumes
#   said    how many they are, in words, with the people that they are of
#   row     the row of the model that each of them belongs to
#   data    the values of these rows in the table, and "blocks", a text for each row or NULL
#
# and what design_of() says of the model.
tv_group <- function(blocked = FALSE) {
  files <- tv_files()
  asked <- c(
    tv_param("coluna_grupo"), names_in(tv_param("covariaveis")), if (blocked) tv_param("coluna_blocos")
  )
  # Whoever only asks about the mean needs no table.
  found <- if (length(asked)) {
    tv_participants(files, shared = TRUE, by_order = TRUE, needed = asked)
  } else {
    list(data = data.frame(row.names = seq_along(files)), person = tv_named_people(files))
  }
  group <- tv_columns(found$data, "coluna_grupo")
  covariates <- tv_columns(found$data, "covariaveis", chosen = names_in(tv_param("covariaveis")))
  block <- if (blocked) tv_columns(found$data, "coluna_blocos")
  if (anyDuplicated(asked)) {
    tv_fail("A coluna “", asked[duplicated(asked)][1], "” foi escolhida duas vezes. Deixe-a em um só lugar do modelo.")
  }
  found$data <- tv_with_categories(tv_without_codes(found$data, c(group, covariates)), c(group, covariates))
  used <- found$data[c(group, covariates, block)]
  complete <- rowSums(is.na(used)) == 0
  if (!all(complete)) {
    tv_warn(
      sum(!complete), " de ", length(files), " volumes ficaram de fora porque a linha deles não tem todos estes valores: ",
      paste(names(used), collapse = ", "), "."
    )
  }
  used <- used[complete, , drop = FALSE]
  files <- files[complete]
  person <- found$person[complete]
  people <- count_people(used, files, person, group, block, found$column)
  averaged <- nrow(people$data) < length(files)
  warn_of_like_names(basename(files[is.na(person)]))
  if (length(asked) || averaged) {
    tv_table(
      if (length(asked)) "Volumes e suas linhas na tabela" else "Volumes de cada pessoa",
      data.frame(Arquivo = basename(files), Participante = person, used, check.names = FALSE),
      if (length(asked)) {
        paste0("Lidas de ", basename(found$path), ". Confira: uma linha trocada dá mapas convincentes e falsos.")
      }
    )
  }
  said <- paste0(length(files), " volumes", if (averaged) {
    paste0(" de ", nrow(people$data), " pessoas, cada uma com a média dos seus")
  } else if (anyNA(person)) {
    ", cada um contado como de outra pessoa, pois os nomes não dizem de quem são"
  })
  c(
    list(files = files, said = said, blocks = if (!is.null(block)) as.character(people$data[[block]])), people,
    design_of(people$data, group, covariates, block)
  )
}

# Volumes of one person aren't independent: they become one row of the model, unless each block is one person, whose volumes
# are then compared with each other. Gives the rows ("data") and the number of each volume's ("row").
count_people <- function(used, files, person, group, block, column) {
  # A volume that nobody is known for counts as a person.
  row <- ifelse(is.na(person) | !nzchar(person), files, person)
  row <- match(row, unique(row))
  several <- unique(person[row %in% row[duplicated(row)]])
  if (length(several) == 0 || one_to_one(row, used[[paste0(block, "")]])) return(list(data = used, row = seq_along(files)))
  data <- used[!duplicated(row), , drop = FALSE]
  varies <- function(name) nrow(unique(data.frame(row, used[[name]]))) > nrow(data)
  for (name in Filter(varies, names(used))) {
    if (is.numeric(used[[name]]) && !name %in% block) {
      data[[name]] <- as.vector(rowsum(used[[name]], row)) / tabulate(row)
      # What is the same on average, such as the number of the visit, only tells the volumes of a person apart.
      if (diff(range(data[[name]])) > 1e-9 * max(abs(data[[name]]))) next
    }
    changing <- person[duplicated(row) & !duplicated(data.frame(row, used[[name]]))][1]
    tv_fail(
      "“", name, "” muda entre os volumes de uma mesma pessoa, como “", changing, "”, e a média deles não serve. ",
      if (is.null(group) || varies(group)) {
        paste0(
          "Para comparar os volumes de cada pessoa entre si, use o cartão “Inferência espacial por permutação” com a ",
          "coluna “", column, "” em “Blocos de permutabilidade”."
        )
      } else {
        "Tire essa coluna do modelo ou inclua um só volume de cada pessoa."
      }
    )
  }
  tv_warn(
    if (length(several) == 1) "Uma pessoa tem" else paste(length(several), "pessoas têm"), " mais de um volume e ",
    if (length(several) == 1) "entrou" else "entraram", " com a média deles, para contar uma só vez: ",
    paste(utils::head(several, 20), collapse = ", "), if (length(several) > 20) "…", "."
  )
  list(data = data, row = row)
}

# Names such as P01_visit1 and P01_visit2 may be one person's, but they may also begin with a site or a group.
warn_of_like_names <- function(names) {
  first <- sub("([0-9])[^[:alnum:]].*", "\\1", names)
  if (!anyDuplicated(first) || length(unique(first)) == 1) return()
  one <- first[duplicated(first)][1]
  tv_warn(
    "Vários nomes começam com “", one, "”, mas não dizem de quem são os volumes, e cada um contou como de outra pessoa. Se ",
    "são da mesma, aparecem efeitos que não existem: comece os nomes com o identificador dela, como em sub-01_…"
  )
}

one_to_one <- function(a, b) {
  pairs <- length(unique(paste(a, b)))
  length(b) > 0 && pairs == length(unique(a)) && pairs == length(unique(b))
}

names_in <- function(text) {
  names <- trimws(strsplit(paste0(text, ""), "[,;]")[[1]])
  if (any(nzchar(names))) names[nzchar(names)]
}

# The model's columns by the names of their coefficients, as R forms them ("grupoPaciente"): the matrix "design", and for
# each column its "term" and "meaning". All but the groups' columns are centred, so that the intercept is a mean of people as
# they are, not of newborns. Columns of blocks have the term NA: nobody asks about them.
design_of <- function(data, group, covariates, block) {
  count <- nrow(data)
  if (!is.null(block) && !is.null(group)) {
    inside <- match(data[[block]], unique(data[[block]]))
    if (all(tapply(match(data[[group]], unique(data[[group]])), inside, function(x) length(unique(x)) == 1))) {
      tv_fail(
        "Os rearranjos ficam dentro de cada bloco de “", block, "”, e ali “", group, "” nunca muda: não há o que ",
        "embaralhar. Para comparar pessoas, escolha um bloco que reúna várias delas, como o sítio ou o par; quem tem ",
        "vários volumes entra com a média deles."
      )
    }
    blocks <- scale(outer(inside, seq_len(max(inside))[-1], `==`) + 0, scale = FALSE)
  } else {
    blocks <- matrix(0, count, 0)
  }
  parts <- lapply(c(group, covariates), function(name) columns_of(data[[name]], name))
  for (i in seq_along(parts)) {
    if (i > length(group) || is.numeric(data[[group]])) parts[[i]]$values <- scale(parts[[i]]$values, scale = FALSE)
  }
  design <- do.call(cbind, c(list(rep(1, count), blocks), lapply(parts, `[[`, "values")))
  terms <- c("intercepto", rep(NA, ncol(blocks)), rep(c(group, covariates), vapply(parts, function(x) ncol(x$values), 0)))
  names <- c("intercepto", rep("", ncol(blocks)), unlist(lapply(parts, function(x) colnames(x$values))))
  dimnames(design) <- list(NULL, names)
  if (count - ncol(design) < 3) {
    tv_fail(
      "São ", count, " mapas para ", ncol(design), " coeficientes, e sobra pouco para medir o erro. Inclua mais ",
      "participantes ou tire covariáveis."
    )
  }
  parts_of <- qr(sweep(design, 2, sqrt(colSums(design^2)), "/"))
  if (parts_of$rank < ncol(design)) {
    tv_fail(
      "O modelo não separa “", names[parts_of$pivot[parts_of$rank + 1]], "” do resto: essa coluna segue das outras. ",
      "Tire uma das colunas que dizem a mesma coisa."
    )
  }
  list(
    design = design, terms = terms,
    meaning = c(paste("média de", c(if (length(group)) parts[[1]]$first, "todos")[1]), rep("", ncol(blocks)), unlist(lapply(parts, `[[`, "meaning")))
  )
}

# A column of the table as columns of a model: numbers as they are, texts against the control or the first of them.
columns_of <- function(values, name) {
  if (length(unique(values)) == 1) tv_fail("A coluna “", name, "” tem o mesmo valor em todas as linhas usadas.")
  if (is.numeric(values)) {
    return(list(values = matrix(values, dimnames = list(NULL, name)), meaning = paste0("mudança por unidade de ", name)))
  }
  values <- tv_labels(values)
  levels <- sort(unique(values), method = "radix")
  if (length(levels) > length(values) / 2) {
    tv_fail(
      "A coluna “", name, "” tem ", length(levels), " textos diferentes em ", length(values),
      " linhas e não parece separar grupos. Escolha outra ou corrija os números que viraram texto."
    )
  }
  reference <- tv_reference_level(levels)
  others <- setdiff(levels, reference)
  columns <- outer(values, others, `==`) + 0
  colnames(columns) <- paste0(name, others)
  list(values = columns, meaning = paste(others, "menos", reference), first = reference)
}

# What the parameter "contraste" asks of the model: "weights", a number for each column of the design, with its "name" and
# "meaning". Empty is the first coefficient but the intercept. The name of a column with several coefficients asks about all
# of them at once, where "several" allows it: "weights" then has a row for each.
tv_contrast <- function(group, several = FALSE) {
  asked <- tv_param("contraste")
  names <- colnames(group$design)
  free <- which(!is.na(group$terms))
  listed <- paste(names[free], collapse = ", ")
  single <- function(i) {
    list(weights = replace(numeric(length(names)), i, 1), name = names[i], meaning = group$meaning[i])
  }
  if (is.null(asked)) return(single(utils::head(c(free[-1], 1), 1)))
  for (same in list(names, tolower(names))) {
    found <- match(if (identical(same, names)) asked else tolower(asked), same)
    if (!is.na(found)) return(single(found))
  }
  found <- which(tolower(group$terms) == tolower(asked))
  if (length(found) == 1) return(single(found))
  if (length(found) > 1 && several) {
    return(list(
      weights = diag(length(names))[found, ], name = asked,
      meaning = paste("qualquer diferença entre os grupos de", asked)
    ))
  }
  if (!grepl("^[-+\u2212.,;0-9eE[:space:]]+$", asked)) {
    tv_fail("O modelo não tem o coeficiente “", asked, "”. Escolha um destes para o contraste: ", listed, ".")
  }
  weights <- tryCatch(tv_param_numbers("contraste", length(free)), error = function(e) {
    tv_fail("O contraste precisa de um número para cada coeficiente, nesta ordem: ", listed, ".")
  })
  if (all(weights == 0)) tv_fail("O contraste só tem zeros e não compara nada. Os coeficientes são: ", listed, ".")
  used <- weights != 0
  list(
    weights = replace(numeric(length(names)), free, weights), name = paste(weights, collapse = ", "),
    meaning = paste(tv_number(weights[used]), "×", names[free][used], collapse = " + ")
  )
}

# Reads the volumes, all on one grid. Voxels count where every volume has a value and, for images without negative values,
# the mean is brighter than the background. Gives volume (the grid), mean (an array), inside (the places of these voxels)
# and data, with a row for each number in "row": the mean of the files that have it.
tv_read_maps <- function(files, told = function(share) NULL, row = seq_along(files)) {
  grid <- tv_read_nifti(files[1], data = FALSE)
  total <- present <- 0
  negative <- FALSE
  # Twice, since the mask is known only after the first time: so air never fills the memory.
  for (i in seq_along(files)) {
    volume <- tv_read_nifti(files[i])
    if (volume$volumes > 1) {
      tv_fail(
        "“", basename(files[i]), "” é uma série de ", volume$volumes, " volumes, e aqui cada participante entra com um ",
        "mapa só, como o do efeito da tarefa. Gere esse mapa antes."
      )
    }
    tv_same_grid(list(grid, volume))
    known <- has_value(volume)
    present <- present + known
    total <- total + replace(volume$data, !known, 0)
    negative <- negative || any(volume$data[known] < 0)
    told(0.5 * i / length(files))
  }
  mean <- array(total / pmax(present, 1), grid$dim)
  usual <- present > length(files) / 2
  if (!negative && any(usual)) usual <- usual & tv_bright(mean, 0.1)
  inside <- which(usual & present == length(files))
  if (length(inside) == 0) {
    tv_fail("Não há nenhum voxel com valor em todos os volumes. Confira se todos estão no mesmo espaço e na mesma grade.")
  }
  data <- matrix(0, max(row), length(inside))
  volumes <- tabulate(row)
  lost <- numeric(length(files))
  usual <- which(usual)
  lost_to_all <- 1 - length(inside) / length(usual)
  size <- numeric(length(files))
  for (i in seq_along(files)) {
    volume <- tv_read_nifti(files[i])
    data[row[i], ] <- data[row[i], ] + volume$data[inside] / volumes[row[i]]
    if (lost_to_all > 0.05) lost[i] <- mean(!has_value(volume)[usual])
    size[i] <- stats::median(abs(volume$data[inside]))
    told(0.5 + 0.5 * i / length(files))
  }
  if (lost_to_all > 0.05) {
    tv_warn(
      tv_number(100 * lost_to_all, 2), "% dos voxels que a maioria dos volumes tem ficaram de fora, porque em algum volume ",
      "eles não têm valor. O que mais perde é “", basename(files[which.max(lost)]), "”, sem ",
      tv_number(100 * max(lost), 2), "% deles. Confira esse volume."
    )
  }
  name_other_scales(files, size)
  varies <- logical(length(inside))
  for (i in seq_len(nrow(data))) varies <- varies | data[i, ] != data[1, ]
  if (!any(varies)) tv_fail("Os volumes são todos iguais. Confira se escolheu um de cada participante.")
  list(volume = grid, mean = mean, inside = inside[varies], data = data[, varies, drop = FALSE], negative = negative)
}

# Names the maps whose values are much larger or smaller than the others', as when one was stored in another unit: a single one
# hides the strongest effect. "size" is the usual value of each.
name_other_scales <- function(files, size) {
  size <- log(pmax(size, 1e-300))
  away <- size - stats::median(size)
  odd <- which(abs(away) > max(log(2.5), 5 * stats::mad(size)))
  if (length(odd) == 0) return(invisible())
  times <- ifelse(away[odd] > 0, paste(tv_number(exp(away[odd]), 2), "vezes maiores"), paste(tv_number(exp(-away[odd]), 2), "vezes menores"))
  tv_warn_first(
    "Valores muito diferentes dos outros volumes, como os gravados em outra escala: ",
    tv_listed(paste0("“", basename(files[odd]), "” (", times, ")"), 5), ". ", if (length(odd) == 1) "Ele ficou" else "Eles ficaram",
    " na análise, e um só assim pode esconder um efeito. Confira e, se for erro, corrija a escala ou execute sem ",
    if (length(odd) == 1) "ele." else "eles."
  )
}

# Where a volume has a value. Single zeros among other values are values too; those that fill a block of 2 × 2 × 2 voxels,
# such as the air or a masked lesion, are none. What lies beyond the volume's edges counts as air.
has_value <- function(volume) {
  known <- is.finite(volume$data)
  empty <- !known | volume$data == 0
  if (!any(empty)) return(known)
  size <- dim(empty)
  wide <- size + 2
  middle <- lapply(size, function(n) seq_len(n) + 1)
  # Bytes are quicker than logical values.
  blocks <- array(as.raw(1), wide)
  blocks[middle[[1]], middle[[2]], middle[[3]]] <- as.raw(empty)
  steps <- c(1, wide[1], wide[1] * wide[2])
  for (step in steps) blocks <- blocks[seq_len(length(blocks) - step)] & blocks[(step + 1):length(blocks)]
  # Each block gives its mark back to all its voxels.
  for (step in steps) blocks <- c(blocks, raw(step)) | c(raw(step), blocks)
  dim(blocks) <- wide
  known & blocks[middle[[1]], middle[[2]], middle[[3]], drop = FALSE] == 0
}

# Values of the voxels as a volume, with "fill" elsewhere.
tv_map_volume <- function(maps, values, fill = 0) {
  volume <- maps$volume
  volume$data <- replace(array(fill, volume$dim), maps$inside, values)
  volume
}

# Writes values of the voxels as a volume of the run, which opens over the first participant's.
tv_save_map <- function(title, maps, values, file, description = NULL) {
  data <- tv_map_volume(maps, values)$data
  tv_save_nifti(title, data, file, maps$volume, type = "float32", description = description)
}

# The same of p, which is 1 elsewhere and would cover what lies below it.
tv_save_p_map <- function(title, maps, p, file) {
  data <- tv_map_volume(maps, p, 1)$data
  tv_save_nifti(title, data, file, maps$volume, type = "float32", description = "1 fora do cérebro.", over = NULL)
}

# Where something was found, as labels for the viewer and for cards that take a mask.
tv_save_found <- function(title, maps, found, statistic, file, legend = SIGNS) {
  data <- tv_map_volume(maps, found * ifelse(statistic > 0, 1, 2))$data
  tv_save_nifti(title, data, file, maps$volume, description = paste0(seq_along(legend), ": ", legend, collapse = "; "))
}

SIGNS <- c("efeito positivo", "efeito negativo")

# The clusters of the voxels that were found ("found", TRUE and FALSE), the strongest first: where their peak lies, and what
# the columns of "values" say there.
tv_map_peaks <- function(maps, found, statistic, pairs, values) {
  clusters <- tv_clusters(replace(statistic, !found, 0), 0, pairs)
  peak <- order(-abs(statistic))
  peak <- peak[clusters$label[peak] > 0]
  peak <- peak[!duplicated(clusters$label[peak])]
  places <- arrayInd(maps$inside[peak], maps$volume$dim) - 1
  world <- round(cbind(places, rep(1, length(peak))) %*% t(maps$volume$affine)[, 1:3], 1)
  extent <- clusters$extent[clusters$label[peak]]
  data.frame(
    `x (mm)` = world[, 1], `y (mm)` = world[, 2], `z (mm)` = world[, 3], values[peak, , drop = FALSE],
    Voxels = extent, `Volume (mL)` = extent * abs(det(maps$volume$affine[1:3, 1:3])) / 1000, check.names = FALSE
  )
}

# The voxels that were found, in one colour for each sign, over the mean of the volumes. Means of effects show no anatomy:
# there the brain is plain.
tv_draw_found <- function(maps, found, statistic, n, legend = SIGNS) {
  background <- tv_map_volume(maps, 0.4)
  if (!maps$negative) background$data <- maps$mean
  side <- tv_map_volume(maps, found * ifelse(statistic > 0, 1, 2))
  shown <- which(apply(tv_to_ras(side)$data > 0, 3, any))
  shown <- shown[unique(round(seq(1, length(shown), length.out = min(n, length(shown)))))]
  tv_draw_slices(
    background, overlay = side$data, colours = c("#2fb4e8", "#f59e3d"), legend = legend,
    places = shown, window = if (maps$negative) c(0, 1), opacity = if (maps$negative) 1 else 0.7
  )
}

# Warns when the question can't have another answer: whether a mean of images without negative values is 0.
tv_check_question <- function(maps, contrast) {
  if (!maps$negative && identical(contrast$name, "intercepto")) {
    tv_warn(
      "Os volumes não têm valores negativos, e a média deles difere de zero em toda parte: isso não diz nada. Escolha um ",
      "grupo ou preditor, ou use mapas de diferença."
    )
  }
}

# How much each row of the model varies around it, against the average of them.
tv_row_spreads <- function(fit, design) {
  # What a row could vary, since the model follows it.
  free <- 1 - rowSums(qr.Q(qr(design))^2)
  rest <- fit$rest - fit$effect %o% as.vector(crossprod(fit$rest, fit$effect))
  sqrt(rowMeans(rest^2) / pmax(free, 1e-6))
}

# Warns when the smaller of the groups that are compared varies more: then effects are found that aren't there, also by
# rearranging. Gives whether it does.
tv_check_spreads <- function(group, contrast, data) {
  weights <- rbind(contrast$weights)
  term <- unique(group$terms[colSums(weights != 0) > 0])
  term <- term[!is.na(term) & term != "intercepto"]
  if (length(term) != 1) return(FALSE)
  of <- group$data[[term]]
  # Two numbers are codes of groups too.
  if (is.numeric(of) && length(unique(of)) > 2) return(FALSE)
  of <- as.character(of)
  some <- unique(round(seq(1, ncol(data), length.out = 20000)))
  growth <- 0
  for (i in seq_len(nrow(weights))) {
    fit <- tv_fit_places(data[, some, drop = FALSE], group$design, weights[i, ])
    variance <- tv_row_spreads(fit, group$design)^2
    by_group <- tapply(variance, of, mean)
    # The estimate's true variance against the one that a common spread would give.
    growth <- max(growth, sum(fit$effect^2 * by_group[of]) / mean(variance))
  }
  if (growth < 1.1) return(FALSE)
  most <- names(which.max(by_group))
  tv_warn(
    "O grupo “", most, "” (", sum(of == most), ") varia ", tv_number(sqrt(max(by_group) / mean(variance[of != most])), 2),
    " vezes o que variam os outros (", sum(of != most), "). Entre grupos de tamanhos tão diferentes, isso faz aparecer ",
    "efeitos que não existem, mais vezes do que o nível pedido. Confira os volumes desse grupo ou compare grupos do mesmo ",
    "tamanho."
  )
  TRUE
}
