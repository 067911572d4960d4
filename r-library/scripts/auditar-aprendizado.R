#' id: auditar-aprendizado
#' title: Arnês de integridade do aprendizado
#' summary: Examina se um resultado de aprendizado de máquina é real antes que outros perguntem:
#'   procura vazamento de dados, vê se o modelo reconhece o sítio, valida com um sítio inteiro de
#'   fora, mede a calibração e escreve a ficha TRIPOD+AI.
#' description: O cartão lê a ordem em que os dados foram preparados e diz em que passo quem testa o modelo já o ensinou. Procura também na tabela marcas desses passos: preditores com média 0 em todos os participantes, valores preenchidos com a média, linhas repetidas, um preditor que já contém o desfecho.
#' Depois treina o classificador em dobras por participante e refaz tudo com os grupos embaralhados, com o sítio no lugar do desfecho e com um sítio inteiro de fora. Com dois grupos mede se as probabilidades são confiáveis e monta conjuntos que erram no máximo tanto quanto você aceita.
#' A ficha TRIPOD+AI traz o que foi medido e deixa em aberto o que só os autores sabem.
#' category: machine-learning
#' optionalPackages: e1071
#' inputs: table, json | 1 | 2 | Tabela CSV ou TSV com uma linha por observação e, se houver, o
#'   registro-aprendizado.json da execução
#' param: desfecho | Desfecho | column |  | required=true, help=O grupo de cada linha. Com dois
#'   grupos há também curva de calibração e conjuntos conformes; com mais, só a discriminação e a
#'   auditoria.
#' param: preditores | Preditores | columns |  | help=As características que o modelo usa. Vazio,
#'   entram todas as colunas numéricas que não sejam o desfecho, o participante, o sítio nem um
#'   identificador.
#' param: sujeito | Participante | column |  | help=De quem é cada linha. Vazio, vale a coluna cujo
#'   nome ou valores indicam pessoas, como participant_id ou “ID do paciente”; sem nenhuma, cada
#'   linha conta como uma pessoa.
#' param: sitio | Sítio | column |  | help=Centro, aparelho, protocolo ou lote de aquisição. Com
#'   ele o cartão vê se os preditores reconhecem o sítio e valida com um sítio inteiro de fora; sem
#'   ele, os dois ficam em aberto na ficha.
#' param: modelo | Classificador | select | ridge | options=ridge:Ridge (L2), lasso:Lasso (L1), elastic_net:Elastic
#'   net (L1 + L2), svm_linear:SVM linear, help=O mesmo para o desempenho, para o sítio e para os
#'   grupos embaralhados. O ridge é o recomendado. O SVM usa o pacote e1071; sem ele o cartão usa o
#'   ridge e avisa.
#' param: n_folds | Dobras | integer | 5 | min=2, max=20, help=Partes em que os participantes são
#'   divididos. Todas as linhas de uma pessoa ficam na mesma.
#' param: n_embaralhamentos | Embaralhamentos | integer | 200 | min=0, max=5000, help=Quantas vezes
#'   os grupos são embaralhados entre os participantes e toda a validação é refeita. Menos de 20
#'   dão uma média instável; 0 desliga o controle, e o resultado registra isso.
#' param: ordem | Ordem das operações | string |  | help=Os passos do preparo, separados por
#'   vírgula, cada um com @ e o escopo se houver, como particionar, normalizar@dobra_de_treino.
#'   Operações: selecionar_atributos, normalizar, imputar, balancear, harmonizar, reduzir_dimensao,
#'   particionar, treinar, avaliar. Escopos: tabela_inteira, dobra_de_treino. Deixe vazio quando a
#'   ordem vem no registro JSON.
#' param: recalibracao | Recalibração | select | nenhuma | options=nenhuma:Nenhuma, platt:Logística
#'   (Platt), isotonica:Isotônica, ambas:Ambas, help=Corrige as probabilidades com metade dos
#'   participantes e verifica na outra metade. Só com dois grupos.
#' param: alfa_conforme | Erro aceito nos conjuntos conformes | number | 0.1 | min=0.01, max=0.5,
#'   step=0.01, help=0,1 pede que o conjunto de grupos possíveis de uma pessoa contenha o
#'   verdadeiro 90% das vezes. Com poucos participantes o nível pode não ser alcançável, e o cartão
#'   diz isso.
#' param: idiomas_relatorio | Idiomas da ficha | select | todos | options=pt:Português, en:Inglês, es:Espanhol, todos:Os
#'   três, help=Um arquivo Markdown por idioma, com os mesmos campos e os mesmos pontos em aberto.
#' param: seed | Semente | integer | 1 | min=0, help=A mesma tabela dá sempre as mesmas dobras, os
#'   mesmos embaralhamentos e a mesma metade de calibração.
#' tags: vazamento, validação cruzada, sítio, calibração, predição conforme, TRIPOD+AI, tabela
#' estimatedTime: de segundos a alguns minutos
#' tempoLimiteMin: 240
#' references: Kapoor S, Narayanan A. Leakage and the reproducibility crisis in machine-learning-based science. Patterns. 2023;4(9):100804.
#' references: Collins GS, Moons KGM, Dhiman P, et al. TRIPOD+AI statement: updated guidance for reporting clinical prediction models that use regression or machine learning methods. BMJ. 2024;385:e078378.
#' references: Van Calster B, McLernon DJ, van Smeden M, Wynants L, Steyerberg EW. Calibration: the Achilles heel of predictive analytics. BMC Medicine. 2019;17:230.
#' references: Angelopoulos AN, Bates S. Conformal prediction: a gentle introduction. Foundations and Trends in Machine Learning. 2023;16(4):494-591.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  records <- grepl("\\.json$", tv_files(), ignore.case = TRUE)
  if (sum(!records) != 1) tv_fail("Escolha uma tabela e, se houver, um registro-aprendizado.json.")
  steps <- declared_steps(tv_files()[records])
  study <- read_study(tv_files()[!records])
  method <- list(model = tv_available_learner(tv_param("modelo")), keep = 0, classes = length(study$names))

  tv_progress(5, "Treinando e testando")
  main <- learn(study, method)
  tv_progress(15, "Embaralhando os grupos")
  chance <- against_chance(study, main, method)
  tv_progress(45, "Procurando o sítio")
  site <- tells_site(study, method)
  tv_progress(75, "Deixando cada sítio de fora")
  outside <- leave_sites_out(study, main, method)
  tv_progress(85, "Medindo a calibração")
  trust <- if (method$classes == 2) calibrate(study, main, method)

  audit <- list(
    steps = steps, study = study, model = method$model, main = main, chance = chance, site = site, outside = outside,
    trust = trust,
    exams = rbind(judge_order(steps), judge_marks(study, steps), chance$verdict, site$verdict, outside$verdict)
  )
  show_numbers(audit)
  tv_text("Resultado", report(audit))
  tv_progress(90, "Desenhando")
  show_areas(audit)
  show_tables(audit)
  write_sheets(audit)
}

# --- What came in ---

declared_steps <- function(records) {
  order <- tv_param("ordem")
  if (length(records)) {
    if (!is.null(order)) tv_warn("A ordem veio no registro, e a que está nos parâmetros não foi usada.")
    return(tv_read_learning_record(records))
  }
  if (!is.null(order)) tv_learning_steps(order)
}

# The complete rows of the table: features (a matrix), class (1, 2…, by "names"), person and site. "all" holds the same of
# every row that has an outcome.
read_study <- function(path) {
  data <- tv_read_measures(path)
  columns <- list(outcome = tv_columns(data, "desfecho"), site = tv_columns(data, "sitio"), person = tv_columns(data, "sujeito"))
  if (is.null(columns$person)) {
    columns$person <- if (!any(tv_person_column(data) %in% unlist(columns))) tv_person_column(data)
    if (is.null(columns$person)) {
      tv_warn_first(
        "Nenhuma coluna diz de quem é cada linha, e cada uma contou como de outra pessoa. Se alguém tem várias linhas, o modelo treinou com ",
        "quem o testa, e o acerto sai inflado: escolha a coluna em “Participante”."
      )
    }
  }
  parts <- unlist(columns)
  if (anyDuplicated(parts)) {
    tv_fail("A coluna “", parts[duplicated(parts)][1], "” foi escolhida para dois papéis. Deixe-a em um só.")
  }
  data <- tv_without_codes(data, setdiff(c(columns$outcome, tv_columns(data, "preditores")), c(columns$person, columns$site)))
  text <- function(column) {
    if (is.null(column)) return(NULL)
    values <- tv_labels(data[[column]])
    replace(values, values %in% "", NA)
  }
  label <- text(columns$outcome)
  person <- if (is.null(columns$person)) as.character(seq_len(nrow(data))) else one_spelling(data, columns$person)
  site <- text(columns$site)

  told <- !is.na(label) & !is.na(person)
  features <- features_of(data[told, , drop = FALSE], parts)
  rows <- which(told)[stats::complete.cases(features)]
  if (length(rows) < nrow(data)) {
    lacking <- colSums(is.na(features))
    tv_warn(
      nrow(data) - length(rows), " de ", nrow(data), " linhas ficaram de fora por falta de algum valor.",
      if (any(lacking > 0)) paste0(" O preditor que mais falta é “", names(which.max(lacking)), "”.")
    )
  }
  if (length(rows) == 0) tv_fail("Nenhuma linha tem todos os valores. Complete a tabela ou escolha menos preditores.")
  once <- rows[!duplicated(paste(person, label)[rows])]
  groups <- tv_diagnoses(data[once, , drop = FALSE], columns$outcome)
  class <- match(label, groups$names)
  list(
    columns = columns, other_site = if (is.null(columns$site)) setdiff(tv_site_column(data), unlist(columns))[1], names = groups$names, features = features[stats::complete.cases(features), , drop = FALSE],
    class = class[rows], person = person[rows], site = site[rows], path = path, size = dim(data),
    # The card that harmonises says so in the table.
    harmonised_whole = any(grepl("com vazamento", data[["harmonizacao"]])),
    all = list(features = features, class = class[told], person = person[told], site = site[told])
  )
}

# Each person as the first of their rows writes them; NA where nobody is named.
one_spelling <- function(data, column) {
  text <- trimws(tv_as_text(data[[column]]))
  person <- tv_people_names(data, column)
  other <- which(text != person & !startsWith(person, text))
  if (length(other)) {
    tv_warn(
      "Em “", column, "”, “", person[other[1]], "” e “", text[other[1]], "” contaram como a mesma pessoa",
      if (length(unique(person[other])) > 1) paste0(", e assim ", length(unique(person[other])), " pessoas escritas de mais de um modo"),
      ". Se são pessoas diferentes, dê a cada uma um identificador que não difira só em maiúsculas, sinais ou zeros à esquerda."
    )
  }
  person
}

features_of <- function(data, parts) {
  chosen <- unique(tv_columns(data, "preditores"))
  if (any(chosen %in% parts)) {
    tv_fail("“", intersect(chosen, parts)[1], "” não pode ser preditor e ter outro papel ao mesmo tempo. Tire-a dos preditores.")
  }
  if (is.null(chosen)) {
    chosen <- setdiff(tv_numeric_cols(data), parts)
    other <- tv_identifying(chosen) | vapply(data[chosen], tv_counts_rows, NA)
    if (any(other)) {
      tv_warn(
        "Não entraram como preditores, por parecerem identificar a linha ou o grupo: ", tv_listed(chosen[other]),
        ". Se forem medidas, escolha os preditores."
      )
    }
    chosen <- chosen[!other]
    if (length(chosen) == 0) tv_fail("A tabela não tem colunas numéricas que sirvam de preditor. Escolha os preditores.")
  }
  varies <- vapply(data[chosen], function(values) length(unique(values[!is.na(values)])) > 1, NA)
  if (any(!varies)) tv_warn("Preditores que não variam ficaram de fora: ", tv_listed(chosen[!varies]), ".")
  if (!any(varies)) tv_fail("Nenhum dos preditores varia, e assim nada se aprende. Escolha outras colunas.")
  tv_design_matrix(data, chosen[varies])
}

# --- The exams: each has a key of the sheet's table, a state ("passou", "acusou", "em aberto") and what was seen ---

verdict <- function(exam, state, ...) data.frame(exam, state, seen = paste0(...))

# What a model shows on people whom it hasn't seen. Where no column tells whose the rows are it may have seen them, and that stays open.
verdict_on_unseen <- function(study, exam, state, ...) {
  if (!is.null(study$columns$person)) return(verdict(exam, state, ...))
  verdict(exam, "em aberto", ..., " Isso só vale se cada linha for de outra pessoa.")
}

judge_order <- function(steps) {
  if (is.null(steps)) {
    return(verdict(
      "ordem", "em aberto", "A ordem das operações não foi declarada. Escreva-a nos parâmetros ou escolha o registro da execução."
    ))
  }
  judged <- tv_judge_steps(steps)
  for (state in c("vazou", "em aberto")) {
    some <- judged[judged$state == state, ]
    if (nrow(some)) {
      reason <- sub("^(.)", "\\L\\1", some$reason, perl = TRUE)
      return(verdict(
        "ordem", if (state == "vazou") "acusou" else state,
        paste0(sentence_case(in_words("operacao", some$operation)), ": ", reason, collapse = " ")
      ))
    }
  }
  verdict("ordem", "passou", "Nenhum passo declarado usou quem testa o modelo.")
}

judge_marks <- function(study, steps) {
  all <- study$all
  marks <- tv_table_marks(all$features, all$class, all$person, all$site)
  # Who declared the steps has said whether predictors were selected.
  if (!is.null(steps)) marks <- marks[marks$sure, ]
  if (study$harmonised_whole) {
    marks[nrow(marks) + 1, ] <- list(
      TRUE, "A coluna “harmonizacao” diz que os sítios foram harmonizados com todos os participantes, também os de teste."
    )
  }
  if (nrow(marks) == 0) return(verdict("marcas", "passou", "A tabela não traz marcas de preparo com todos os participantes."))
  verdict("marcas", if (any(marks$sure)) "acusou" else "em aberto", paste(marks$text, collapse = " "))
}

# A label learnt in folds: the fold and the scores of each row, whom the rows count for, and the area under the ROC curve.
learn <- function(study, method) {
  fold <- tv_diagnosis_folds(study$class, person = study$person)
  unit <- tv_counted_once(study$class, study$person)
  scores <- tv_cross_validate(matrix(study$class), study$features, fold, method)
  first <- which(!duplicated(unit))
  means <- tv_means_of(matrix(scores, length(unit)), unit)
  predicted <- max.col(means, "first")
  class <- study$class[first]
  area <- c(estimate = tv_mean_area(means, class), low = NA, high = NA)
  if (method$classes == 2) area <- tv_auc(means[, 2] - means[, 1], class == 2)
  list(
    fold = fold, unit = unit, first = first, scores = means, predicted = predicted, area = area,
    accuracy = tv_balanced_accuracy(matrix(predicted), matrix(class))
  )
}

against_chance <- function(study, main, method) {
  count <- tv_param("n_embaralhamentos")
  if (count == 0) {
    return(list(verdict = verdict(
      "acaso", "em aberto", "O controle com os grupos embaralhados está desligado: nada mostra que o resultado passa do acaso."
    )))
  }
  if (count < 20) tv_warn("Com menos de 20 embaralhamentos a média deles é instável, e nenhum resultado se distingue do acaso.")
  labels <- tv_shuffle_people(study$class, study$person, main$fold, count, tv_param("seed"))
  areas <- tv_many_labellings(
    labels, method, tv_held_out_areas, study$features, main$fold, method, study$person, told = function(share) {
      tv_progress(15 + 30 * share)
    }
  )
  p <- tv_shuffled_p(main$area[["estimate"]], areas)
  said <- paste0(
    "Com os grupos embaralhados a AUC é em média ", tv_number(mean(areas)), ", e chega à do modelo em ",
    sum(areas >= main$area[["estimate"]] - 1e-9), " de ", count, " vezes (", tv_p(p), ")."
  )
  list(areas = areas, p = p, verdict = if (p < 0.05) {
    verdict_on_unseen(study, "acaso", "passou", said)
  } else if (count < 20) {
    verdict("acaso", "em aberto", said)
  } else {
    verdict("acaso", "acusou", said, " O resultado não se distingue do acaso.")
  })
}

LEAST_OF_SITE <- 5
SITE_SHUFFLES <- 200
# The share of the outcome that the site explains, from which on nobody can tell their effects apart.
CONFOUNDED <- 0.5

tells_site <- function(study, method) {
  open <- function(...) list(verdict = verdict("sitio", "em aberto", ...))
  if (is.null(study$site)) {
    return(open("Sem a coluna do sítio não se sabe se os preditores reconhecem o aparelho.", unchosen_site(study)))
  }
  people <- tv_count_people(study$site, study$person)
  sites <- names(people)[people >= LEAST_OF_SITE]
  if (length(sites) < 2) {
    return(open("São precisos dois sítios com ", LEAST_OF_SITE, " participantes cada para ver se os preditores os reconhecem."))
  }
  rows <- which(study$site %in% sites)
  class <- match(study$site[rows], sites)
  person <- study$person[rows]
  outcome <- study$class[rows]
  features <- study$features[rows, , drop = FALSE]
  method$classes <- length(sites)
  folds <- min(tv_param("n_folds"), people[sites])
  fold <- tv_people_folds(class, person, folds, tv_param("seed"))
  area <- tv_held_out_areas(matrix(class), features, fold, method, person)
  # Sites are shuffled among people of one outcome: where it differs between sites, recognising it is no fault.
  labels <- tv_shuffle_people(class, person, paste(fold, outcome), SITE_SHUFFLES, tv_param("seed"))
  areas <- tv_many_labellings(labels, method, tv_held_out_areas, features, fold, method, person, told = function(share) {
    tv_progress(45 + 30 * share)
  })
  p <- tv_shuffled_p(area, areas)
  numbers <- paste0("AUC de ", tv_number(area), ", e ", tv_number(mean(areas)), " com os sítios embaralhados; ", tv_p(p))
  told <- !any(areas >= area)
  linked <- tv_confounding(study$site[rows], study$names[outcome])$share
  seen <- if (linked >= CONFOUNDED) {
    verdict(
      "sitio", "acusou", "O sítio já diz o grupo de quase todos: o acerto pode vir inteiro do aparelho, e esta tabela não ",
      "separa um do outro. Inclua participantes de todos os grupos em cada sítio."
    )
  } else if (told) {
    verdict_on_unseen(
      study, "sitio", "acusou", "Os preditores reconhecem o sítio de quem o modelo não viu (", numbers, "). O que mais muda com ele é “",
      colnames(features)[which.max(tv_share_between(tv_standard(features)(features), class))], "”. ",
      if (linked >= 0.05) "Como os grupos se dividem de outro modo em cada sítio, parte do acerto pode vir do aparelho. ",
      "Harmonize só com os participantes de treino."
    )
  } else if (p < 0.05) {
    verdict("sitio", "em aberto", "Talvez os preditores reconheçam o sítio (", numbers, "). Com mais participantes se saberia.")
  } else {
    verdict(
      "sitio", "em aberto", "Não se mostrou que os preditores reconheçam o sítio (", numbers, "). Num estudo deste tamanho só se destacaria ",
      "uma AUC de ", tv_number(stats::quantile(areas, 0.95, names = FALSE)), " ou mais."
    )
  }
  list(area = area, areas = areas, verdict = seen)
}

# A column that seems to hold the sites, where nobody chose one.
unchosen_site <- function(study) {
  if (!is.null(study$other_site)) paste0(" “", study$other_site, "” parece ser essa coluna: escolha-a em “Sítio”.")
}

# Each site is told by a model that was trained in the others.
leave_sites_out <- function(study, main, method) {
  open <- function(..., sites = NULL) list(sites = sites, verdict = verdict("fora", "em aberto", ...))
  if (is.null(study$site)) return(open("Sem a coluna do sítio não se pode deixar um de fora.", unchosen_site(study)))
  # Who was seen in several sites would train the model and test it.
  several <- names(which(tapply(study$site, study$person, function(all) length(unique(all)) > 1)))
  rows <- which(!is.na(study$site) & !study$person %in% several)
  if (length(several)) {
    tv_warn("Participantes vistos em mais de um sítio não entraram na validação com um sítio de fora: ", length(several), ".")
  }
  if (length(rows) == 0) {
    return(open("Todos os participantes foram vistos em mais de um sítio, e assim nenhum pode ficar de fora."))
  }
  class <- study$class[rows]
  names <- sort(unique(study$site[rows]))
  if (length(names) < 2) return(open("Há um sítio só, e ele não pode ficar de fora."))
  site <- match(study$site[rows], names)
  unit <- match(main$unit[rows], unique(main$unit[rows]))
  first <- !duplicated(unit)
  reasons <- vapply(seq_along(names), function(i) {
    inside <- unique(class[site == i])
    elsewhere <- unique(class[site != i])
    if (length(inside) < 2) return(paste("só tem", study$names[inside]))
    if (length(elsewhere) < method$classes) return(paste("nos outros falta", tv_enumeration(study$names[-elsewhere])))
    ""
  }, "")
  measured <- which(reasons == "")
  sites <- data.frame(
    Sítio = names, Participantes = tabulate(site[first], length(names)), AUC = rep(NA_real_, length(names)),
    `Por que não foi medido` = reasons, check.names = FALSE
  )
  if (length(measured) == 0) {
    return(open("Nenhum sítio pode ficar de fora: cada um precisa ter mais de um grupo, e os outros, todos.", sites = sites))
  }
  scores <- tv_cross_validate(matrix(class), study$features[rows, , drop = FALSE], site, method, measured)
  people <- list(
    class = class[first], site = site[first], outside = tv_means_of(matrix(scores, length(rows)), unit),
    inside = main$scores[unique(main$unit[rows]), ]
  )
  area <- function(scores, rows) tv_mean_area(people[[scores]][rows, , drop = FALSE], people$class[rows])
  areas <- function(scores, drawn) vapply(measured, function(i) area(scores, drawn[people$site[drawn] == i]), 0)
  compared <- function(drawn) {
    size <- tabulate(people$site[drawn], length(names))[measured]
    within <- function(scores) stats::weighted.mean(areas(scores, drawn), size, na.rm = TRUE)
    outside <- within("outside")
    all <- area("inside", drawn[people$site[drawn] %in% measured])
    # What a model gains by telling one site from another is no merit.
    c(outside = outside, all = all, fall = all - outside, by_site = all - within("inside"))
  }
  everybody <- seq_along(people$class)
  sites$AUC[measured] <- areas("outside", everybody)
  # Plain limits: those of tv_bootstrap() leave out each person in turn, which takes a minute for thousands.
  set.seed(tv_param("seed"))
  drawn <- vapply(1:500, function(i) compared(sample(everybody, replace = TRUE)), numeric(4))
  limits <- apply(drawn, 1, stats::quantile, c(0.025, 0.975), na.rm = TRUE)
  if (all(reasons == "")) sites[["Por que não foi medido"]] <- NULL
  found <- cbind(estimate = compared(everybody), low = limits[1, ], high = limits[2, ])
  said <- paste0(
    "Em sítios que não treinaram o modelo a AUC é em média ", tv_number(found["outside", "estimate"]), "; com todos os sítios ",
    "no treino é ", tv_number(found["all", "estimate"])
  )
  # A model that is no better than chance has nothing to lose.
  able <- isTRUE(found["all", "low"] > 0.5)
  seen <- if (able && isTRUE(found["fall", "low"] > 0.05)) {
    verdict_on_unseen(
      study, "fora", "acusou", said, if (found["by_site", "estimate"] > found["fall", "estimate"] / 2) {
        ": boa parte do acerto vem de reconhecer o sítio, e não o grupo."
      } else {
        ": o modelo perde acerto onde não foi treinado."
      }
    )
  } else {
    # From which area on the fall would have been told.
    stands_out <- found["all", "estimate"] - 0.05 - (found["fall", "estimate"] - found["fall", "low"])
    verdict(
      "fora", "em aberto", "Não se mostrou que o modelo perca acerto onde não foi treinado. ", said, if (able) {
        paste0(". Num estudo deste tamanho só se destacaria uma AUC de ", tv_number(max(0, stands_out)), " ou menos.")
      } else {
        ", o que não se distingue do acaso: não há acerto que ele pudesse perder."
      }
    )
  }
  list(sites = sites, area = found["outside", ], verdict = seen)
}

# --- Probabilities, of two groups ---

calibrate <- function(study, main, method) {
  class <- study$class[main$first]
  case <- class == 2
  fold <- main$fold[main$first]
  least <- min(vapply(unique(main$fold), function(k) {
    train <- main$fold != k
    min(tv_count_people(factor(study$class[train], 1:2), study$person[train]))
  }, 0))
  if (least < 3) {
    tv_warn("Com tão poucos participantes em um grupo a calibração não foi medida.")
    return(NULL)
  }
  score <- (main$scores[, 2] - main$scores[, 1]) / 2
  probability <- numeric(length(case))
  # The curve is learnt in the training fold, from scores of people whom an inner model didn't see.
  for (k in unique(fold)) {
    train <- main$fold != k
    own <- study$class[train]
    inner <- tv_people_folds(own, study$person[train], min(5, least), tv_param("seed"))
    scores <- tv_cross_validate(matrix(own), study$features[train, , drop = FALSE], inner, method)
    unit <- match(main$unit[train], unique(main$unit[train]))
    curve <- tv_platt(tv_means_of((scores[, 1, 2] - scores[, 1, 1]) / 2, unit)[, 1], own[!duplicated(unit)] == 2)
    probability[fold == k] <- curve(score[fold == k])
  }
  probability <- pmin(pmax(probability, 1e-9), 1 - 1e-9)
  # With the seed of the folds, some would lie in one half.
  half <- tv_people_folds(class, study$person[main$first], 2, tv_param("seed") + 1) == 1
  curve <- tv_calibration_curve(probability, case, max(2, min(10, length(case) %/% 10)))
  c(
    list(
      probability = probability, case = case, half = half, curve = curve, brier = mean((probability - case)^2),
      recalibrated = recalibrate(probability, case, half)
    ),
    tv_calibration(probability, case), conformal(probability, case, half)
  )
}

# Curves learnt in one half of the participants, and what they change in the other.
recalibrate <- function(probability, case, half) {
  asked <- tv_param("recalibracao")
  ways <- list(platt = function(p, case) {
    curve <- tv_platt(stats::qlogis(p), case)
    function(p) curve(stats::qlogis(p))
  }, isotonica = tv_isotonic)
  if (asked != "ambas") ways <- ways[names(ways) == asked]
  groups <- max(2, min(10, sum(!half) %/% 10))
  error <- function(p) tv_calibration_error(tv_calibration_curve(p, case[!half], groups))
  do.call(rbind, lapply(names(ways), function(way) {
    before <- probability[!half]
    after <- ways[[way]](probability[half], case[half])(before)
    data.frame(
      way, brier_before = mean((before - case[!half])^2), brier_after = mean((after - case[!half])^2),
      error_before = error(before), error_after = error(after)
    )
  }))
}

# Which groups are possible for each person, by what the other half of the participants tells.
conformal <- function(probability, case, half) {
  alpha <- tv_param("alfa_conforme")
  missed <- ifelse(case, 1 - probability, probability)
  of_first <- tv_conformal_limit(missed[!half], alpha)
  of_second <- tv_conformal_limit(missed[half], alpha)
  if (is.null(of_first) || is.null(of_second)) {
    fewest <- min(sum(half), sum(!half))
    tv_warn(
      "Os conjuntos conformes não foram feitos: com ", fewest, " participantes na calibração o menor erro alcançável é ",
      tv_number(1 / (fewest + 1), 2), ", e você pediu ", tv_number(alpha), "."
    )
    return(NULL)
  }
  limit <- ifelse(half, of_first, of_second)
  list(possible = cbind(probability <= limit, 1 - probability <= limit), coverage = mean(missed <= limit))
}

# --- What is shown ---

show_numbers <- function(audit) {
  exams <- audit$exams
  main <- audit$main
  trust <- audit$trust
  accused <- exams$exam[exams$state == "acusou"]
  tv_metric(
    "Exames que acusaram problema", length(accused),
    description = paste0(
      if (length(accused)) paste0(sentence_case(tv_enumeration(in_words("exame", accused))), ". "),
      "Em aberto: ", sum(exams$state == "em aberto"), " de ", nrow(exams), "."
    )
  )
  tv_metric("AUC", main$area[["estimate"]], description = tv_unseen_interval(main$area))
  by_chance <- tv_number(100 / length(audit$study$names))
  tv_metric("Acurácia balanceada", 100 * main$accuracy, "%", paste0("O acaso dá ", by_chance, "%."))
  if (!is.null(audit$chance$p)) tv_metric("p com os grupos embaralhados", audit$chance$p)
  if (!is.null(audit$site$area)) tv_metric("AUC ao reconhecer o sítio", audit$site$area, description = "Idealmente a do acaso.")
  if (!is.null(audit$outside$area)) {
    tv_metric("AUC com um sítio de fora", audit$outside$area[["estimate"]], description = tv_unseen_interval(audit$outside$area))
  }
  if (!is.null(trust)) {
    if (!anyNA(trust$slope)) {
      tv_metric("Inclinação da calibração", trust$slope[["estimate"]], description = tv_interval(trust$slope))
    }
    if (!is.null(trust$coverage)) {
      tv_metric(
        "Cobertura dos conjuntos conformes", 100 * trust$coverage, "%",
        paste0("Pedida: ", tv_number(100 * (1 - tv_param("alfa_conforme"))), "%.")
      )
    }
  }
  tv_metric(
    "Participantes", length(unique(audit$study$person)),
    description = if (is.null(audit$study$columns$person)) "linhas: a tabela não diz de que pessoa é cada uma"
  )
}

report <- function(audit) {
  exams <- audit$exams
  accused <- exams[exams$state == "acusou", ]
  open <- exams[exams$state == "em aberto", ]
  case <- audit$study$names[2]
  slope <- audit$trust$slope
  c(
    paste0(
      if (nrow(accused)) {
        paste0("A auditoria acusou problema em ", tv_enumeration(in_words("exame", accused$exam)))
      } else {
        "A auditoria não acusou problema no que examinou"
      },
      if (is.null(audit$steps)) {
        paste0(
          if (nrow(accused)) "; e, como" else ", mas, como", " a ordem das operações não foi declarada, ela não sabe se os preditores ",
          "foram escolhidos com os dados de todos, o que infla o acerto e passa nos exames"
        )
      },
      "."
    ),
    accused$seen,
    paste0(
      "Entre ", if (is.null(audit$study$columns$person)) "linhas" else "participantes", " que não viu, o modelo (", in_words("modelo", audit$model), ") tem AUC de ",
      tv_number(audit$main$area[["estimate"]]), " e acurácia balanceada de ", tv_number(100 * audit$main$accuracy, 2), "%."
    ),
    if (isTRUE(slope[["low"]] > 1)) {
      paste0("As probabilidades de “", case, "” são tímidas: os extremos são mais certos do que elas dizem.")
    } else if (isTRUE(slope[["high"]] < 1)) {
      paste0("As probabilidades de “", case, "” são exageradas: os extremos são menos certos do que elas dizem.")
    },
    if (nrow(open)) paste("Em aberto:", paste(open$seen, collapse = " "))
  )
}

show_areas <- function(audit) {
  row <- function(name, area) data.frame(name, t(area))
  shuffled <- function(areas) {
    c(estimate = mean(areas), stats::setNames(stats::quantile(areas, c(0.025, 0.975), names = FALSE), c("low", "high")))
  }
  site <- audit$site
  rows <- rbind(
    row("Modelo", audit$main$area),
    if (!is.null(audit$outside$area)) row("Um sítio de fora", audit$outside$area),
    if (!is.null(audit$chance$areas)) row("Grupos embaralhados", shuffled(audit$chance$areas)),
    if (!is.null(site$area)) row("Reconhecer o sítio", c(estimate = site$area, low = NA, high = NA)),
    if (!is.null(site$area)) row("Sítios embaralhados", shuffled(site$areas))
  )
  tv_plot(
    "AUC em cada exame", tv_draw_intervals(rows$name, rows$estimate, rows$low, rows$high, "AUC", 0.5),
    "O tracejado é o acaso. Dos embaralhados, a linha contém 95%; dos outros, é o intervalo de confiança.",
    height = 1.5 + 0.5 * nrow(rows)
  )
}

show_tables <- function(audit) {
  exams <- audit$exams
  study <- audit$study
  main <- audit$main
  trust <- audit$trust
  tv_table("Auditoria", data.frame(
    Exame = sentence_case(in_words("exame", exams$exam)), Situação = exams$state, `O que se viu` = exams$seen, check.names = FALSE
  ))
  if (!is.null(audit$steps)) {
    judged <- tv_judge_steps(audit$steps)
    tv_table("Ordem das operações", data.frame(
      Operação = judged$operation, Escopo = ifelse(is.na(judged$scope), "", judged$scope), Situação = judged$state,
      Motivo = judged$reason
    ))
  }
  named <- !is.null(study$columns$person)
  # Nobody knows how many people the rows are of where no column tells it.
  counting <- function(table) stats::setNames(table, if (named) names(table) else sub("^Participante", "Linha", names(table)))
  if (!is.null(audit$outside$sites)) tv_table("Um sítio de fora", counting(audit$outside$sites))
  first <- main$first
  people <- data.frame(
    Participante = study$person[first], Desfecho = study$names[study$class[first]], Previsto = study$names[main$predicted],
    Dobra = main$fold[first]
  )
  if (max(main$unit) < length(main$unit)) people$Linhas <- tabulate(main$unit)
  people[paste("Escore de", study$names)] <- main$scores
  if (!is.null(trust)) {
    case <- study$names[2]
    tv_plot("Curva de calibração", draw_calibration(trust$curve, case), width = 6, height = 6)
    curve <- trust$curve
    tv_table("Calibração por faixa", counting(data.frame(
      Participantes = curve$n, `Probabilidade média` = curve$predicted, `Proporção observada` = curve$observed,
      `IC 95% de` = curve$low, `IC 95% até` = curve$high, check.names = FALSE
    )))
    people[[paste("Probabilidade de", case)]] <- trust$probability
    people$Metade <- ifelse(trust$half, "calibração", "verificação")
    if (!is.null(trust$possible)) {
      sets <- apply(trust$possible, 1, function(possible) paste(study$names[possible], collapse = " ou "))
      people[["Conjunto conforme"]] <- ifelse(sets == "", "nenhum", sets)
    }
    again <- trust$recalibrated
    if (!is.null(again)) {
      tv_table("Recalibração", data.frame(
        Recalibração = c(platt = "Logística (Platt)", isotonica = "Isotônica")[again$way], `Brier antes` = again$brier_before,
        `Brier depois` = again$brier_after, `Erro de calibração antes` = again$error_before,
        `Erro de calibração depois` = again$error_after, check.names = FALSE
      ), "Ajustada em metade dos participantes e medida na outra.")
    }
  }
  tv_table(
    "Previsão por participante", counting(people), if (named) {
      "Escores de um modelo que não viu o participante; quem tem várias linhas tem a média delas."
    } else {
      "Escores de um modelo que não viu a linha."
    }
  )
}

draw_calibration <- function(curve, case) {
  tv_frame(c(0, 1), c(0, 1), paste("Probabilidade de", case), "Proporção observada")
  graphics::segments(0, 0, 1, 1, col = "grey60", lty = 2)
  graphics::segments(curve$predicted, curve$low, curve$predicted, curve$high, col = tv_palette(1), lwd = 2)
  graphics::lines(curve$predicted, curve$observed, col = tv_palette(1))
  graphics::points(curve$predicted, curve$observed, pch = 16, col = tv_palette(1), cex = 1.3)
}

# --- The sheet ---

TEXTS <- utils::read.delim(
  text = tv_read_lines(file.path(Sys.getenv("TV_LIB_DIR"), "data", "tripod-ai.tsv"), encoding = "UTF-8"), quote = "",
  row.names = "chave"
)

sentence_case <- function(text) sub("^(.)", "\\U\\1", text, perl = TRUE)

in_words <- function(family, keys, language = "pt") TEXTS[paste0(family, ".", keys), language]

write_sheets <- function(audit) {
  languages <- c(pt = "português", en = "inglês", es = "espanhol")
  asked <- tv_param("idiomas_relatorio")
  # What authors have to add only where the audit couldn't tell it.
  told <- c(
    metodos.particao = !is.null(audit$study$columns$person), metodos.preparo_dos_dados = !is.null(audit$steps), resultados.curva_de_calibracao = !is.null(audit$trust),
    resultados.controle_negativo.embaralhado = !is.null(audit$chance$p),
    resultados.controle_negativo.sitio = !is.null(audit$site$area), resultados.um_sitio_de_fora = !is.null(audit$outside$area)
  )
  open <- setdiff(sub("^falta\\.", "", grep("^falta\\.", rownames(TEXTS), value = TRUE)), names(told)[told])
  for (language in if (asked == "todos") names(languages) else asked) {
    file <- paste0("ficha-tripod-ai.", language, ".md")
    tv_write_file(file.path(tv_out_dir(), file), sheet(language, facts(language, audit), open))
    tv_save_file(paste0("Ficha TRIPOD+AI (", languages[[language]], ")"), file, over = NA)
  }
}

sheet <- function(language, known, open) {
  words <- stats::setNames(TEXTS[[language]], rownames(TEXTS))
  lines <- paste("#", words[["titulo"]])
  for (key in grep("^(secao|item)\\.", names(words), value = TRUE)) {
    if (startsWith(key, "secao.")) {
      lines <- c(lines, "", paste("##", words[[key]]), "")
      next
    }
    item <- sub("^item\\.", "", key)
    of_item <- function(keys) keys[keys == item | startsWith(keys, paste0(item, "."))]
    said <- known[of_item(names(known))]
    missing <- words[sprintf("falta.%s", of_item(open))]
    state <- if (length(missing) == 0) "preenchido" else if (length(said)) "parcial" else "pendente"
    lines <- c(lines, paste(c(
      paste0("- **", words[[key]], "** (", words[[paste0("estado.", state)]], ")."), said,
      if (length(missing)) c(paste0("*", words[["completar"]], "*"), missing)
    ), collapse = " "))
  }
  c(lines, "", words[["rodape"]])
}

# The sentences on what the audit knows, by their keys.
facts <- function(language, audit) {
  study <- audit$study
  main <- audit$main
  trust <- audit$trust
  number <- function(value, digits = 3) {
    text <- tv_number(value, digits)
    if (language == "en") chartr(",", ".", text) else text
  }
  listed <- function(names, most = 20) gsub("[\r\n]+", " ", tv_listed(names, most))
  words <- function(family, keys) in_words(family, keys, language)
  found <- character(0)
  # Nobody knows how many people the rows are of where no column tells it.
  by_row <- if (is.null(study$columns$person)) ".linhas"
  say <- function(key, ..., text = key) {
    values <- vapply(list(...), function(value) if (is.numeric(value)) number(value) else as.character(value), "")
    text <- TEXTS[paste0("texto.", text), language]
    places <- gregexpr("\\{[a-z_]+\\}", text)
    regmatches(text, places) <- lapply(regmatches(text, places), function(names) values[gsub("[{}]", "", names)])
    found[[key]] <<- text
  }
  people <- length(unique(study$person))
  by_group <- tv_count_people(study$class, study$person)

  say("introducao.objetivo", desfecho = study$columns$outcome)
  say("metodos.fonte_de_dados", arquivo = basename(study$path), linhas = study$size[1], colunas = study$size[2])
  if (!is.null(study$site)) say("metodos.fonte_de_dados.sitios", lista = listed(sort(unique(study$site))))
  say("metodos.participantes", n = people, linhas = length(study$person), text = paste0("metodos.participantes", by_row))
  if (!is.null(audit$steps)) {
    scope <- ifelse(is.na(audit$steps$scope), "", paste0(" (", words("escopo", audit$steps$scope), ")"))
    say("metodos.preparo_dos_dados", lista = paste0(words("operacao", audit$steps$operation), scope, collapse = ", "))
  }
  say("metodos.desfecho", coluna = study$columns$outcome, lista = listed(study$names))
  say("metodos.preditores", n = ncol(study$features), lista = listed(colnames(study$features)))
  say("metodos.dados_faltantes", n = study$size[1] - length(study$person), total = study$size[1])
  say("metodos.particao", dobras = max(main$fold), text = paste0("metodos.particao", by_row))
  say("metodos.metodos_analiticos", modelo = words("modelo", audit$model))
  say("metodos.desbalanceamento")
  say(paste0("metodos.saida_do_modelo.", if (is.null(trust)) "varios" else "dois"), grupo = study$names[2])
  made <- c(
    if (length(study$names) == 2) "auc" else "auc_media", "balanceada", if (!is.null(trust$slope) && !anyNA(trust$slope)) "inclinacao",
    if (!is.null(trust$brier)) "brier", if (!is.null(trust$coverage)) "conformes"
  )
  say("metodos.medidas_de_desempenho", lista = sentence_case(paste(words("medida", made), collapse = "; ")))
  if (is.null(trust$recalibrated)) say("metodos.recalibracao.nenhuma")
  for (i in seq_len(NROW(trust$recalibrated))) {
    way <- trust$recalibrated[i, ]
    say(paste0("metodos.recalibracao.", way$way), antes = way$brier_before, depois = way$brier_after)
  }
  say(
    "resultados.participantes", lista = paste0(study$names, " (", by_group, ")", collapse = ", "),
    text = paste0("resultados.participantes", by_row)
  )
  say("resultados.discriminacao", auc = main$area[["estimate"]], balanceada = 100 * main$accuracy)
  if (!anyNA(main$area)) say("resultados.discriminacao.intervalo", de = main$area[["low"]], ate = main$area[["high"]])
  if (!is.null(trust)) {
    apart <- is.na(trust$slope[["estimate"]])
    say(
      paste0("resultados.curva_de_calibracao", if (apart) ".separados"), inclinacao = trust$slope[["estimate"]],
      intercepto = trust$intercept, brier = trust$brier
    )
  }
  if (!is.null(trust$coverage)) {
    say(
      "resultados.curva_de_calibracao.conjuntos", cobertura = 100 * trust$coverage, pedida = 100 * (1 - tv_param("alfa_conforme"))
    )
  }
  if (!is.null(audit$chance$p)) {
    p <- tv_p(audit$chance$p)
    say(
      "resultados.controle_negativo.embaralhado", n = length(audit$chance$areas), auc = mean(audit$chance$areas),
      p = if (language == "en") chartr(",", ".", p) else p
    )
  }
  if (!is.null(audit$site$area)) say("resultados.controle_negativo.sitio", auc = audit$site$area, acaso = mean(audit$site$areas))
  if (!is.null(audit$outside$area)) {
    say("resultados.um_sitio_de_fora", auc = audit$outside$area[["estimate"]], n = sum(!is.na(audit$outside$sites$AUC)))
  }
  in_state <- function(state) listed(words("exame", audit$exams$exam[audit$exams$state == state]))
  said <- if (any(audit$exams$state == "acusou")) "acusou" else "passou"
  say(paste0("discussao.limitacoes.", said), lista = in_state("acusou"))
  if (any(audit$exams$state == "em aberto")) say("discussao.limitacoes.aberto", lista = in_state("em aberto"))
  say("ciencia_aberta.codigo", r = as.character(getRversion()), semente = as.character(tv_param("seed")))
  found
}

tv_run(analysis())
