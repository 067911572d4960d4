# What the cards share whose network sees a whole brain and gives it one number: whose the scans are, how they are prepared,
# and how groups of people differ in that number.

# Voxels along each side of what the networks see.
SIDE <- 96
# So many prepared scans are shown and saved.
MOST_SHOWN <- 10
# The first and last mm of the MNI152 template's field of view, to the right, the front and the top.
MNI152 <- rbind(c(-91.5, -126.5, -72.5), c(90.5, 91.5, 109.5))

# Whose the run's scans are: a row for each, with its "file", a "name" of its own and the "person", and with "age" and "group"
# as far as a table of the participants tells them. Without a table there is no age, which is said where one was asked for, and
# ends the run where ages are "needed".
tv_people_scanned <- function(needed = FALSE) {
  files <- tv_files()
  name <- sub("\\.(nii|hdr|img)(\\.gz)?$", "", tv_file_names(), ignore.case = TRUE)
  person <- tv_named_people(files)
  scans <- data.frame(file = files, name, person = ifelse(is.na(person), name, person), age = NA_real_, group = NA_character_)
  asked <- tv_param("coluna_idade")
  find <- function() tv_participants(files, tv_param("coluna_id"), shared = TRUE)
  found <- if (!needed && is.null(tv_param("arquivo_tabela")) && is.null(tv_param("coluna_grupo"))) {
    tryCatch(find(), tv_failure = function(problem) {
      if (!is.null(asked)) tv_warn("As idades reais não entraram. ", conditionMessage(problem))
      NULL
    })
  } else {
    find()
  }
  if (is.null(found)) return(scans)
  scans$person <- found$person
  if (!is.null(tv_param("coluna_grupo"))) scans$group <- trimws(found$data[[tv_columns(found$data, "coluna_grupo")]])
  if (!is.null(asked)) scans$age <- ages_in(found$data, asked, basename(found$path))
  scans
}

ages_in <- function(data, asked, table) {
  column <- c(match(asked, names(data)), tv_known_column(names(data), tv_column_key(c(asked, "idade", "age_years"))))
  column <- column[!is.na(column)][1]
  if (is.na(column)) {
    tv_warn("As idades reais não entraram: “", table, "” não tem a coluna “", asked, "”. Escolha a coluna da idade em anos.")
    return(NA_real_)
  }
  # Studies hide the oldest as "89+", and write numbers like 999 for what nobody knows.
  age <- suppressWarnings(as.numeric(data[[column]]))
  age[which(age < 0 | age > 120)] <- NA
  if (anyNA(age)) {
    tv_warn(
      tv_counted(sum(is.na(age)), "volume não tem", "volumes não têm"), " em “", names(data)[column], "” uma idade de 0 a 120 anos: ",
      "a idade real não entrou para ", if (sum(is.na(age)) == 1) "ele." else "eles."
    )
  }
  age
}

# Gives the scans, with the network's number for each ("score"), to "report", and then shows how they were prepared. A scan that
# can't be prepared is left out, with its reason.
tv_with_brain_scores <- function(scans, weights, report) {
  set.seed(tv_param("seed"))
  tv_progress(2, "Preparando os volumes")
  plan <- plan_of(scans)
  # What keeps the network from running is told before minutes of preparation.
  if (plan$way == "completo") tv_python("whole_brain.scores", list(weights = weights, brains = list()), c(2, 2))
  folder <- tempfile("encefalos-")
  dir.create(folder)
  # Each process holds some copies of a whole head.
  before <- options(mc.cores = min(getOption("mc.cores", 4), 4))
  on.exit({
    options(before)
    unlink(folder, recursive = TRUE)
  })
  parts <- lapply(seq_len(nrow(scans)), function(i) {
    list(file = scans$file[i], mask = plan$masks[i], to = file.path(folder, i))
  })
  grids <- tv_parallel(parts, prepare, plan[c("way", "kind", "skull", "template")], told = function(share) {
    tv_progress(2 + 63 * share, "Preparando os volumes")
  })
  for (warning in setdiff(unlist(lapply(grids, `[[`, "warnings")), tv_warnings())) tv_warn(warning)
  reasons <- lapply(grids, `[[`, "problem")
  failed <- lengths(reasons) > 0
  if (all(failed)) tv_fail(reasons[[1]])
  if (any(failed)) tv_warn("Ficaram de fora: ", paste0(scans$name[failed], " (", sub("\\.$", "", reasons[failed]), ")", collapse = "; "), ".")
  doubt_preparation(scans$name[!failed], grids[!failed])

  brains <- vapply(parts[!failed], `[[`, "", "to")
  answer <- tv_python("whole_brain.scores", list(weights = weights, brains = I(brains)), c(65, 85))
  scans <- scans[!failed, ]
  scans$score <- unlist(answer$scores)
  if (length(scans$score) != nrow(scans) || !all(is.finite(scans$score))) {
    tv_fail("O modelo não devolveu um número para cada volume. Remova-o na tela Modelos de IA e instale-o de novo.")
  }
  tv_progress(88, "Descrevendo o resultado")
  report(scans)
  tv_progress(95, "Mostrando os volumes preparados")
  show_prepared(scans, brains, grids[!failed])
}

# What the parameters ask for, checked before the work begins.
plan_of <- function(scans) {
  way <- tv_param("preparo")
  skull <- tv_param("remocao_cranio")
  plan <- list(way = way, kind = tv_param("registro"), skull = skull, masks = rep(NA_character_, nrow(scans)))
  if (skull == "mascara" && way != "nenhum") {
    plan$masks <- masks_of(scans)
  } else if (!is.null(tv_param("mascaras"))) {
    tv_warn("As máscaras não foram usadas. Para usá-las, escolha “As máscaras indicadas” em “Remoção do crânio” e um preparo que as aplique.")
  }
  if (way == "completo") {
    path <- tv_param("template")
    if (is.null(path)) path <- tv_template()
    if (is.null(path)) {
      tv_fail(
        "Falta o molde: o preparo completo leva cada volume ao espaço MNI152, e o aplicativo não traz um molde dele. Indique o ",
        "caminho de uma T1 do MNI152 em “Molde”."
      )
    }
    template <- tv_to_ras(tv_read_volume(path))
    if (!in_mni152(template)) {
      tv_warn("“", basename(path), "” não tem o campo de visão do MNI152, em que o modelo foi treinado. Confira se é o molde certo: o resultado pode não valer nada.")
    }
    if (tv_has_skull(template)) template$data[!tv_find_brain(template)] <- 0
    plan$template <- template
  }
  plan
}

# One mask for each scan: a single file, or those in a folder that belong to the same person and session.
masks_of <- function(scans) {
  path <- tv_param("mascaras")
  if (is.null(path)) tv_fail("Falta dizer onde estão as máscaras do encéfalo. Indique o arquivo ou a pasta em “Máscaras”.")
  if (!file.exists(path)) tv_fail("Não achei “", path, "”. Confira o caminho em “Máscaras”.")
  if (!dir.exists(path)) {
    if (nrow(scans) > 1) tv_fail("Há uma só máscara para ", nrow(scans), " volumes. Indique a pasta que tem uma para cada participante.")
    return(path)
  }
  masks <- list.files(path, "\\.nii(\\.gz)?$", recursive = TRUE, full.names = TRUE, ignore.case = TRUE)
  if (length(masks) == 0) tv_fail("A pasta “", basename(path), "” não tem nenhuma máscara em NIfTI.")
  whose <- tv_whose(masks, unique(scans$person))
  session <- tv_bids_entities(masks)$ses
  vapply(seq_len(nrow(scans)), function(i) {
    own <- which(whose == scans$person[i])
    if (length(own) > 1) own <- own[session[own] %in% tv_bids_entities(scans$file[i])$ses]
    if (length(own) != 1) {
      tv_fail(
        "Em “", basename(path), "” há ", if (length(own)) "mais de uma máscara" else "nenhuma máscara", " para “", scans$name[i],
        "”. Deixe uma para cada volume, com o identificador do participante no nome, como sub-01_mask.nii.gz."
      )
    }
    masks[own]
  }, "")
}

# Writes a scan as the network sees it into the file "to". Gives its grid, what was warned of, and what makes one doubt it; or the
# problem that kept it from being prepared.
prepare <- function(scan, plan) {
  before <- tv_warnings()
  grid <- tryCatch(
    {
      volume <- tv_read_volume(scan$file)
      tv_finite(volume)
      volume$data[!is.finite(volume$data)] <- 0
      volume <- stripped(volume, scan$mask, plan)
      if (plan$way == "completo") volume <- in_common_space(volume, plan)
      volume <- tv_to_ras(volume)
      if (plan$way == "nenhum" && any(volume$dim != SIDE)) {
        tv_fail(
          "“", basename(scan$file), "” tem ", paste(volume$dim, collapse = " × "), " voxels, e o modelo lê 96 × 96 × 96. Escolha outro preparo."
        )
      }
      brain <- tv_resample(volume, tv_grid(volume, size = SIDE))
      tv_write_file(scan$to, function(put) put(as.vector(tv_standard_scores(brain$data)), 4))
      brain["data"] <- list(NULL)
      c(brain, skull = tv_has_skull(volume), elsewhere = plan$way != "completo" && !in_mni152(volume))
    },
    tv_failure = function(problem) list(problem = conditionMessage(problem))
  )
  c(grid, list(warnings = setdiff(tv_warnings(), before)))
}

# The brain alone, and evenly bright where the whole preparation was asked for.
stripped <- function(volume, mask, plan) {
  brain <- if (!is.na(mask)) {
    mask <- tv_read_mask(mask)
    tv_same_grid(list(volume, mask))
    if (!any(mask$data & volume$data != 0)) tv_fail("A máscara “", basename(mask$path), "” não cobre nada de “", basename(volume$path), "”.")
    mask$data
  } else if (plan$way == "completo" && plan$skull == "automatica") {
    tv_find_brain(volume)
  } else {
    volume$data != 0
  }
  if (plan$way == "completo") {
    tissue <- brain & volume$data > 0
    if (sum(tissue) < 1000) tv_fail("Não encontrei um encéfalo em “", basename(volume$path), "”. Confira se é uma T1 da cabeça inteira.")
    volume$data <- volume$data / tv_bias_field(volume, tissue, brain = TRUE)$field
  }
  volume$data[!brain] <- 0
  volume
}

in_common_space <- function(volume, plan) {
  matrix <- tv_register(plan$template, volume, if (plan$kind == "rigido") "rigido" else "afim")$matrix
  if (plan$kind != "syn") return(tv_resample(volume, plan$template, matrix))
  bent <- tv_deform(plan$template, volume, matrix)
  tv_warp(volume, plan$template, bent$forward, after = solve(matrix))
}

# Templates of this space differ by some mm in what they show around the head.
in_mni152 <- function(volume) {
  ends <- volume$affine %*% cbind(c(rep(-0.5, 3), 1), c(volume$dim - 0.5, 1))
  all(abs(t(ends[1:3, ]) - MNI152) < 20)
}

doubt_preparation <- function(names, grids) {
  which <- function(sign) names[vapply(grids, `[[`, NA, sign)]
  skull <- which("skull")
  if (length(skull)) {
    tv_warn(
      "Com crânio e couro cabeludo, ao que parece: ", tv_listed(skull, 5), ". O modelo foi treinado sem eles, e o resultado pode não valer ",
      "nada. Extraia o encéfalo antes, ou escolha o preparo completo com a remoção automática do crânio."
    )
  }
  elsewhere <- which("elsewhere")
  if (length(elsewhere)) {
    tv_warn(
      "Sem o espaço e o campo de visão do MNI152, ao que parece: ", tv_listed(elsewhere, 5), ". O modelo foi treinado neles, e o resultado ",
      "pode não valer nada. Escolha o preparo completo, ou alinhe antes cada volume a um molde do MNI152 com “Registro afim entre volumes”."
    )
  }
}

show_prepared <- function(scans, brains, grids) {
  shown <- seq_len(min(nrow(scans), MOST_SHOWN))
  volumes <- lapply(shown, function(i) {
    brain <- grids[[i]]
    brain$data <- array(readBin(brains[i], "numeric", SIDE^3, 4, endian = "little"), brain$dim)
    if (tv_param("salvar_preparados")) {
      name <- tv_derived_name(paste0(scans$name[i], ".nii.gz"), "preparado")
      tv_save_nifti(paste("Volume preparado de", scans$name[i]), brain$data, name, brain, type = "float32", over = NA)
    }
    # Around the brain are zeros, in the middle of its values.
    brain$data[brain$data == 0] <- min(brain$data)
    brain
  })
  rows <- ceiling(length(shown) / 2)
  tv_plot("Como o modelo viu os volumes", height = if (length(shown) > 1) 0.6 + 1.4 * rows else 4, {
    if (length(shown) > 1) graphics::par(mfrow = c(rows, 2))
    for (i in shown) tv_draw_slices(volumes[[i]], n = if (length(shown) > 1) 4 else 8, name = scans$name[i])
  }, if (nrow(scans) > MOST_SHOWN) paste("Os primeiros", MOST_SHOWN, "de", nrow(scans)))
}

# How groups of people differ in a number that each scan has, compared with the group that is the control by its name. Several
# scans of a person count once, as their mean. With "same_age" the groups are compared as if all were of one age. Gives a function
# that draws the groups, for after what answers first; its attribute "told" says how ages were dealt with.
tv_compare_people <- function(values, scans, title, unit, same_age = FALSE) {
  if (is.null(tv_param("coluna_grupo"))) return(function() NULL)
  known <- is.finite(values) & !is.na(scans$group)
  person <- paste(scans$person, scans$group)[known]
  first <- !duplicated(person)
  in_groups <- function(numbers) {
    if (any(known)) tv_split_groups(stats::ave(numbers[known], person)[first], scans$group[known][first], tv_param("coluna_grupo"))
  }
  groups <- in_groups(values)
  single <- names(groups)[lengths(groups) == 1]
  groups <- groups[lengths(groups) > 1]
  if (length(groups) < 2) {
    tv_warn("Não comparei grupos: faltam duas categorias de “", tv_param("coluna_grupo"), "” com pelo menos duas pessoas medidas em cada uma.")
    return(function() NULL)
  }
  if (length(single)) tv_warn("Fora da comparação, por terem uma só pessoa medida: ", tv_listed(single), ".")
  reference <- tv_reference_level(names(groups))
  difference <- function(name) difference_of_means(groups[[name]], groups[[reference]])
  told <- NULL
  if (same_age) {
    adjusted <- at_one_age(groups, in_groups(scans$age)[names(groups)], reference)
    if (is.null(adjusted)) return(function() NULL)
    groups <- adjusted$groups
    difference <- adjusted$difference
    told <- adjusted$told
  }
  control <- groups[[reference]]
  numbers <- vapply(names(groups), function(name) {
    own <- groups[[name]]
    against <- if (name == reference) rep(NA_real_, 6) else c(
      difference(name), tv_auc(c(own, control), rep(c(TRUE, FALSE), c(length(own), length(control))))
    )
    c(length(own), stats::median(own), mean(own), stats::sd(own), against)
  }, numeric(10))
  apart <- if (unit == "%") "pontos percentuais" else unit
  if (length(groups) == 2) {
    other <- setdiff(names(groups), reference)
    interval <- function(rows) tv_interval(stats::setNames(numbers[rows, other], c("low", "high")))
    explain <- function(rows, ...) paste(c(paste0(...), interval(rows)), collapse = "; ")
    tv_metric(
      "Diferença entre os grupos", numbers[5, other], apart,
      explain(6:7, "Média de “", other, "” menos a de “", reference, "”", if (same_age) ", na mesma idade")
    )
    tv_metric("AUC entre os grupos", numbers[8, other], NULL, explain(9:10, "“", other, "” contra “", reference, "”: 0,5 é o acaso, 1 separa todos"))
  }
  structure(function() {
    tv_plot_groups(paste(title, "por grupo"), groups, paste0(title, " (", unit, ")"))
    table <- data.frame(names(groups), t(numbers), row.names = NULL)
    names(table) <- c(
      "Grupo", "Pessoas", paste0(c("Mediana", "Média", "Desvio-padrão"), " (", unit, ")"), paste0("Diferença para ", reference, " (", apart, ")"),
      "IC 95% de", "IC 95% até", "AUC", "IC 95% da AUC de", "IC 95% da AUC até"
    )
    tv_table(paste(title, "em cada grupo"), table, paste(c(told, paste0(
      "A AUC diz com que frequência uma pessoa do grupo tem um valor maior que uma de “", reference, "”: 0,5 é o acaso."
    )), collapse = " "))
  }, told = told)
}

# Networks call the young older and the old younger than they are, so that groups of unlike ages always differ. One model of the
# numbers by age and group tells both apart. Gives the groups as they would be at the mean age, and a function that gives how far a
# group lies from the reference, with its interval. NULL, which is said, where ages can't be told apart from groups.
at_one_age <- function(groups, ages, reference) {
  within <- range(ages[[reference]])
  apart <- vapply(ages, function(own) max(own) < within[1] || min(own) > within[2], NA)
  if (any(apart)) {
    tv_warn(
      "Sem comparação com “", reference, "”, por não terem nenhuma idade em comum: ", tv_listed(names(groups)[apart]),
      ". A diferença seria a da idade."
    )
  }
  groups <- groups[!apart]
  ages <- ages[!apart]
  count <- sum(lengths(groups))
  if (length(groups) < 2) return(NULL)
  if (count < 10) {
    tv_warn("Não comparei grupos: só ", count, " pessoas deles têm idade, e são precisas 10 para separar o grupo da idade.")
    return(NULL)
  }
  others <- setdiff(names(groups), reference)
  middle <- mean(unlist(ages))
  age <- unlist(ages, use.names = FALSE) - middle
  design <- cbind(1, age, outer(rep(names(groups), lengths(groups)), others, "==") + 0)
  fit <- stats::lm.fit(design, unlist(groups, use.names = FALSE))
  slope <- if (is.na(fit$coefficients[2])) 0 else fit$coefficients[[2]]
  freedom <- fit$df.residual
  spread <- sqrt(sum(fit$residuals^2) / freedom * diag(chol2inv(fit$qr$qr, fit$rank)))
  list(
    groups = Map(function(values, own) values - slope * (own - middle), groups, ages),
    difference = function(name) {
      at <- match(2 + match(name, others), fit$qr$pivot)
      fit$coefficients[[2 + match(name, others)]] + c(0, -1, 1) * stats::qt(0.975, freedom) * spread[at]
    },
    told = paste0(
      "Os grupos são comparados na mesma idade, de ", tv_number(middle), " anos: a diferença e o intervalo vêm de um modelo por idade e ",
      "grupo, porque a rede faz os jovens mais velhos e os velhos mais jovens do que são."
    )
  )
}

# Welch's interval.
difference_of_means <- function(a, b) {
  parts <- c(stats::var(a) / length(a), stats::var(b) / length(b))
  freedom <- sum(parts)^2 / sum(parts^2 / (c(length(a), length(b)) - 1))
  mean(a) - mean(b) + c(0, -1, 1) * (if (sum(parts) > 0) stats::qt(0.975, freedom) * sqrt(sum(parts)) else 0)
}

# How a number goes with age over the people scanned, which it does in any real cohort: says so when it doesn't.
tv_tell_age_trend <- function(values, scans, what) {
  known <- is.finite(values) & is.finite(scans$age)
  if (length(unique(scans$person[known])) < 10) return(invisible())
  found <- suppressWarnings(stats::cor.test(values[known], scans$age[known], method = "spearman", exact = FALSE))
  rho <- found$estimate[[1]]
  tv_metric("Correlação com a idade real", rho, description = "De Spearman: 1 acompanha a idade, 0 não tem relação com ela.")
  if (!isTRUE(rho > 0 && found$p.value < 0.05)) {
    tv_warn(
      what, " não aumenta com a idade nestas pessoas. Numa coorte de idades variadas isso costuma ser uma falha no preparo dos volumes: confira ",
      "as figuras antes de usar os números."
    )
  }
}
