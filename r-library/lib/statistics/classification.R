# Which of two classes is the case, how well a score tells them apart, and classifiers that learn it from features.

# As plain_word() gives them.
YES <- c(
  "1", "true", "verdadeiro", "sim", "s", "yes", "y", "si", "oui", "ja", "positivo", "positive", "presente", "present", "caso",
  "casos", "case", "cases", "doente", "doentes", "enfermo", "enferma", "enfermos", "evento", "eventos", "event",
  "events", "obito", "obitos", "morte", "morto", "morta", "mortos", "morreu", "falecido", "falecida",
  "falecidos", "faleceu", "dead", "death", "deaths", "died", "deceased", "muerte", "muerto", "muerta", "muertos",
  "murio", "fallecido", "fallecida", "fallecidos", "fallecio", "tratado", "tratada", "tratados", "tratamento",
  "treated", "treatment", "tratamiento", "intervencao", "intervention", "intervencion"
)
CONTROL <- c(
  "controle", "controles", "control", "controls", "saudavel", "saudaveis", "healthy", "sadio", "sadia",
  "sadios", "sano", "sana", "sanos", "placebo"
)
NO <- c(
  "0", "false", "falso", "nao", "n", "no", "non", "nein", "negativo", "negative", "ausente", "absent", CONTROL, "normal",
  "normais", "normales", "hc", "cn", "vivo", "viva", "vivos", "alive", "living", "sobreviveu", "sobrevivente",
  "sobreviventes", "survived", "survivor", "survivors", "sobrevivio", "sobreviviente", "censurado", "censurada",
  "censurados", "censura", "censored", "untreated", "sem", "sin"
)
# These name the controls, too, unless one of the others stands beside them.
SHORT <- c(
  "ctrl", "ctrls", "ctl", "ctls", "ctr", "cont", "contr", "con", "nc", "cu", "td", "hv", "none", "nenhum", "nenhuma", "ninguno",
  "ninguna"
)
USUAL <- c(
  "normal", "normais", "voluntario", "voluntaria", "voluntarios", "volunteer", "volunteers", "unimpaired", "tipico", "typical",
  "neurotipico", "neurotypical", "padrao", "standard", "estandar", "usual", "convencional",
  "habitual", "referencia", "reference", "comparador", "comparator"
)

# In small letters without accents and marks: "Morto(a)" and "morto/a" are "morto".
plain_word <- function(levels) gsub("_", " ", tv_column_key(sub("[(/]a\\)?$", "", tolower(levels))), fixed = TRUE)

# What stands behind "não" or the like, else NA.
denied <- function(words) {
  pattern <- "^((nao|no|not|non|sem|sin|without) |non(?=[a-z]{4}))"
  ifelse(grepl(pattern, words, perl = TRUE), sub(pattern, "", words, perl = TRUE), NA)
}

# "Não sobrevivente" denies what is no event.
says_yes <- function(levels) {
  words <- plain_word(levels)
  words %in% YES | denied(words) %in% NO
}

# The levels that tell themselves that they are the controls, or have no event: those that do so most plainly. "Não fumante"
# does beside "Fumante", and so do "Controle saudável", "Grupo controle" and "Cognitivamente normal".
saying_no <- function(levels) {
  words <- plain_word(levels)
  control <- paste(CONTROL, collapse = "|")
  usual <- paste(USUAL, collapse = "|")
  plainness <- ifelse(
    words %in% NO, 1,
    ifelse(
      !is.na(denied(words)) | grepl(paste0("^(", control, ") | (", control, ")$"), words), 2,
      ifelse(words %in% SHORT | grepl(paste0("(^| )(", usual, ")( |$)"), words), 3, 4)
    )
  )
  plainness[says_yes(levels)] <- 4
  levels[plainness < 4 & plainness == min(plainness, 4)]
}

# A column of two labels as TRUE and FALSE: list(is, yes, no, sure). Labels that tell by themselves ("sim",
# "0", "controle") are recognised; of two others the second in order counts as yes, and "sure" is FALSE. A
# column with one label only has an empty yes or no.
tv_two_classes <- function(data, column) {
  label <- tv_labels(data[[column]])
  levels <- sort(unique(label))
  if (length(levels) == 0) tv_fail("A coluna “", column, "” não tem nenhum valor.")
  yes <- levels[says_yes(levels)]
  no <- saying_no(levels)
  # Tables of survival write 1 for censored and 2 for dead.
  if (length(levels) == 2 && !"0" %in% levels) yes <- setdiff(yes, "1")
  sure <- length(yes) == 1 || length(no) == 1
  if (length(levels) > 2 || (length(levels) == 1 && !sure)) {
    tv_fail(
      "A coluna “", column, "” precisa ter duas categorias e tem ", length(levels), ": ",
      paste(utils::head(levels, 6), collapse = ", "), if (length(levels) > 6) "…",
      ". Filtre a tabela ou escolha outra coluna."
    )
  }
  if (length(yes) != 1) yes <- if (length(no) == 1) setdiff(levels, no) else levels[2]
  list(is = ifelse(is.na(label), NA, label %in% yes), yes = yes, no = setdiff(levels, yes), sure = sure)
}

# The category that others are compared with: one that says itself that it is the control, else the first. Where "rows" tells how many
# each of three or more has, the most frequent takes the place of one that has less than half as many and isn't surely the control.
tv_reference_level <- function(levels, rows = rep(1, length(levels))) {
  first <- c(saying_no(levels), levels)[1]
  is_rare <- length(levels) > 2 && 2 * rows[match(first, levels)] < max(rows)
  if (is_rare && !is_surely_control(first, levels)) levels[which.max(rows)] else first
}

# "Não fumante" is so beside "Fumante atual", and "Sem tratamento" beside anything, but "Não binário" isn't beside "Mulher".
is_surely_control <- function(level, levels) {
  denies <- denied(plain_word(level))
  others <- paste0(" ", plain_word(setdiff(levels, level)), " ")
  level %in% saying_no(levels) && (is.na(denies) || denies %in% YES || any(grepl(paste0(" ", denies, " "), others, fixed = TRUE)))
}

# The area under the ROC curve: how often a case scores higher than one of the others. DeLong's interval.
tv_auc <- function(score, case, level = 0.95) {
  (1 + tv_rank_biserial(score[case], score[!case], level)) / 2
}

# The ROC curve as a data frame: a row for each threshold, from none called a case to all.
tv_roc <- function(score, case) {
  order <- order(score, decreasing = TRUE)
  last <- c(which(diff(score[order]) != 0), length(score))
  data.frame(
    threshold = c(Inf, score[order][last]),
    sensitivity = c(0, cumsum(case[order])[last] / sum(case)),
    specificity = c(1, 1 - cumsum(!case[order])[last] / sum(!case))
  )
}

# --- Learning a diagnosis from features, a participant in each row ---

# A numeric matrix: an indicator for each level of a categorical predictor but the first.
tv_design_matrix <- function(data, chosen) {
  parts <- lapply(chosen, function(name) {
    values <- if (is.numeric(data[[name]])) data[[name]] else tv_labels(data[[name]])
    levels <- sort(unique(values[!is.na(values)]))
    if (length(levels) < 2) {
      tv_warn("“", name, "” não varia e ficou de fora.")
      return(NULL)
    }
    if (is.numeric(values)) return(matrix(values, dimnames = list(NULL, name)))
    if (length(levels) > 10) {
      tv_warn("“", name, "” ficou de fora: tem ", length(levels), " categorias, e o limite é 10.")
      return(NULL)
    }
    indicators <- outer(values, levels[-1], "==") + 0
    colnames(indicators) <- paste(name, "=", levels[-1])
    indicators
  })
  predictors <- do.call(cbind, parts)
  if (is.null(predictors)) {
    tv_fail("Nenhum dos preditores serve: escolha colunas numéricas, ou categóricas de 2 a 10 níveis.")
  }
  predictors
}

# Whose each file is and what the participants' table says that they have: list(files, those with a diagnosis; person, a
# factor; class, a number for each of its levels; names, those of the classes; column; data, the table's first row of each
# person). "column" is the diagnosis's; without one it is the first that sorts the participants into 2 to 6 categories. "id" is
# the column that identifies them.
tv_diagnosed_files <- function(column, id = NULL, files = tv_files()) {
  people <- tv_participants(files, id, shared = TRUE)
  column <- if (is.null(column)) tv_first_categories(people) else tv_columns(people$data, chosen = column)
  told <- !is.na(people$data[[column]])
  if (!all(told)) {
    tv_warn("Arquivos que ficaram de fora por não terem diagnóstico em “", column, "”: ", sum(!told), " de ", length(told), ".")
  }
  person <- factor(people$person[told], unique(people$person[told]))
  first <- match(levels(person), person)
  label <- tv_labels(people$data[[column]][told])
  changed <- person[label != label[first][person]]
  if (length(changed)) {
    tv_fail(
      "“", changed[1], "” tem mais de um diagnóstico na tabela. Escolha só os arquivos de uma visita de cada participante."
    )
  }
  data <- people$data[told, , drop = FALSE][first, , drop = FALSE]
  groups <- tv_diagnoses(data, column)
  list(files = files[told], person = person, class = groups$class, names = groups$names, column = column, data = data)
}

# The diagnosis of each participant as a number, and the names. Of two, the patients come second.
tv_diagnoses <- function(data, column) {
  label <- tv_labels(data[[column]])
  names <- sort(unique(label))
  if (length(names) == 2) {
    two <- tv_two_classes(data, column)
    names <- c(two$no, two$yes)
  }
  class <- match(label, names)
  size <- tabulate(class, length(names))
  if (length(names) < 2 || min(size) < 5) {
    tv_fail(
      "São precisos pelo menos dois diagnósticos com 5 participantes cada, e “", column, "” tem ",
      tv_enumeration(utils::head(paste0(names, " (", size, ")"), 10)), ". Escolha mais participantes, ou outra coluna."
    )
  }
  list(class = class, names = names)
}

# A fold for each participant: as many as were asked for and the rarest class allows. "person" tells whose each row is, where
# somebody has several.
tv_diagnosis_folds <- function(class, asked = tv_param("n_folds"), person = seq_along(class)) {
  folds <- min(asked, tv_count_people(class, person))
  if (folds < asked) {
    tv_warn("Usei ", folds, " dobras, para que cada uma tenha participantes de todos os diagnósticos.")
  }
  tv_people_folds(class, person, folds, tv_param("seed"))
}

# The classifier chosen, or the ridge when its package is missing.
tv_available_learner <- function(model) {
  package <- c(svm_linear = "e1071", floresta_aleatoria = "randomForest")[model]
  if (is.na(package) || tv_has(package)) return(model)
  tv_warn(
    "O pacote ", package, " não está instalado, e usei o ridge. Instale-o em Configurações › Pacotes para usar o outro modelo."
  )
  "ridge"
}

# The scores of participants whom the model did not see: an array participant × labelling × class. "labels" holds a
# labelling in each column, such as the diagnoses and shuffles of them. "method" tells the classifier (model), how many
# features it keeps (0: all), the number of classes, and whether the features are first reduced to their principal
# components (pca). A forest also needs a seed. Folds other than "tested" only train.
tv_cross_validate <- function(labels, features, fold, method, tested = unique(fold)) {
  scores <- array(0, c(dim(labels), method$classes))
  for (k in tested) {
    test <- fold == k
    standard <- tv_standard(features[!test, , drop = FALSE])(features)
    if (isTRUE(method$pca)) standard <- standard %*% principal_components(standard[!test, , drop = FALSE], 0.95)
    train <- standard[!test, , drop = FALSE]
    new <- standard[test, , drop = FALSE]
    scores[test, , ] <- if (method$model == "ridge" && method$keep == 0) {
      ridge_scores(train, new, labels[!test, , drop = FALSE], method$classes)
    } else {
      against <- function(class) {
        vapply(seq_len(ncol(labels)), function(i) {
          one_against_rest(train, new, labels[!test, i], class, method)
        }, numeric(sum(test)))
      }
      # Of two, one against the rest says all.
      if (method$classes == 2) c(-(second <- against(2)), second) else unlist(lapply(seq_len(method$classes), against))
    }
  }
  scores
}

# The directions that hold this share of the variance of standardised examples, a column for each.
principal_components <- function(examples, share) {
  parts <- svd(examples, nu = 0)
  held <- cumsum(parts$d^2)
  parts$v[, seq_len(1 + sum(held < (share - 1e-9) * sum(parts$d^2))), drop = FALSE]
}

# Measured from the mean of the training labels, so that a rarer diagnosis has the same chance. The penalty equals the
# features' variances together: their number, while each has the variance 1.
ridge_scores <- function(train, test, labels, classes) {
  targets <- do.call(cbind, lapply(seq_len(classes), function(class) ifelse(labels == class, 1, -1)))
  penalty <- max(1, sum(train^2) / (nrow(train) - 1))
  sweep(tv_ridge_predict(tv_ridge(train, test), targets, penalty), 2, colMeans(targets))
}

one_against_rest <- function(train, test, labels, class, method) {
  if (method$keep > 0) {
    kept <- utils::head(order(tv_share_between(train, labels), decreasing = TRUE), method$keep)
    train <- train[, kept, drop = FALSE]
    test <- test[, kept, drop = FALSE]
  }
  is <- labels == class
  if (method$model == "ridge") return(ridge_scores(train, test, matrix(ifelse(is, 1, 2)), 1))
  weight <- ifelse(is, 0.5 / mean(is), 0.5 / mean(!is))
  if (method$model == "svm_linear") {
    fit <- e1071::svm(
      train, factor(is), kernel = "linear", scale = FALSE, class.weights = c(`TRUE` = weight[is][1], `FALSE` = weight[!is][1])
    )
    value <- attr(stats::predict(fit, test, decision.values = TRUE), "decision.values")
    return(if (colnames(value) == "TRUE/FALSE") value[, 1] else -value[, 1])
  }
  if (method$model == "floresta_aleatoria") {
    # Trees that see as many of each class, and are the same in every process.
    set.seed(method$seed)
    fit <- randomForest::randomForest(train, factor(is, c(FALSE, TRUE)), strata = is, sampsize = rep(min(sum(is), sum(!is)), 2))
    return(stats::predict(fit, test, type = "prob")[, "TRUE"] - 0.5)
  }
  # Inner folds of so few participants often choose a penalty that lets nothing enter. This is a fifth of the least such one.
  tv_elastic_net(train, is, weight, if (method$model == "lasso") 1 else 0.5, 0.2)(test)
}

# How much of each standardised feature's variance lies between the diagnoses.
tv_share_between <- function(features, labels) {
  size <- table(labels)
  colSums(rowsum(features, labels)^2 / as.vector(size)) / length(labels)
}

# The same accuracy for shuffled diagnoses, each with the whole training. They change places within the folds, which
# therefore keep their share of each diagnosis. "person" tells whose each row is, where somebody has several: these share a
# diagnosis, also a shuffled one.
tv_shuffled_accuracies <- function(class, features, fold, method, count, seed, told, person = seq_along(class)) {
  if (count < 200) {
    tv_warn(
      if (count == 0) "O teste de permutação está desligado: nada diz se o acerto passa do acaso." else
        "Menos de 200 permutações dão um p grosseiro.", " Use 1000 para o resultado final."
    )
  }
  if (count == 0) return(numeric(0))
  shuffled <- tv_shuffle_people(class, person, fold, count, seed)
  tv_many_labellings(shuffled, method, tv_cross_validated_accuracy, features, fold, method, told = told)
}

# What "work" gives for each of many labellings, which are the columns of "labels". It gets some of them at a time as its first
# argument, then what follows here.
tv_many_labellings <- function(labels, method, work, ..., told) {
  quick <- method$model == "ridge" && method$keep == 0
  shares <- split(seq_len(ncol(labels)), (seq_len(ncol(labels)) - 1) %/% if (quick) 500 else 10)
  parts <- lapply(shares, function(some) labels[, some, drop = FALSE])
  unlist((if (quick) in_this_process else tv_parallel)(parts, work, ..., told = told), use.names = FALSE)
}

in_this_process <- function(parts, work, ..., told) lapply(parts, work, ...)

tv_cross_validated_accuracy <- function(labels, features, fold, method) {
  tv_balanced_accuracy(predicted_classes(tv_cross_validate(labels, features, fold, method)), labels)
}

# The mean of the classes' shares of right answers (TRUE in "right"), with the interval that those of the shares give
# together (Newcombe 1998). Whoever has several rows counts as one person.
accuracy_interval <- function(right, class, person = seq_along(class)) {
  shares <- tapply(right, class, mean)
  people <- tapply(person, class, function(some) length(unique(some)))
  reach <- sqrt(colSums((tv_share_limits(as.vector(shares), as.vector(people)) - as.vector(shares))^2)) / length(shares)
  c(estimate = mean(shares), low = mean(shares) - reach[[1]], high = mean(shares) + reach[[2]])
}

# tv_interval() for what models reached with people whom they hadn't seen.
tv_unseen_interval <- function(estimate) {
  interval <- tv_interval(estimate)
  if (!is.null(interval)) paste0(interval, ", sem contar o acaso do treino")
}

# The class with the highest score, participant × labelling.
predicted_classes <- function(scores) {
  matrix(max.col(matrix(scores, ncol = dim(scores)[3]), "first"), nrow(scores))
}

# The metrics of scores (participant × class) that models gave to people whom they hadn't seen, as tv_diagnosed_files() knows
# them. Gives the accuracy, and the class that each participant was given. "person" tells whose each row is, where somebody
# has several.
tv_measure_predictions <- function(scores, people, person = seq_along(people$class)) {
  predicted <- max.col(scores, "first")
  accuracy <- accuracy_interval(predicted == people$class, people$class, person)
  chance <- paste0("O acaso dá ", tv_number(100 / length(people$names)), "%. ")
  tv_metric("Acurácia balanceada", 100 * accuracy[["estimate"]], "%", paste0(chance, tv_unseen_interval(100 * accuracy)))
  if (length(people$names) == 2) {
    # Several rows of a person are no independent cases.
    auc <- tv_auc(tapply(scores[, 2] - scores[, 1], person, mean), people$class[match(sort(unique(person)), person)] == 2)
    tv_metric("AUC", auc[["estimate"]], NULL, tv_unseen_interval(auc))
  }
  list(accuracy = accuracy[["estimate"]], predicted = predicted)
}

# The accuracy among those of shuffled diagnoses, and the scores of each of two classes.
tv_draw_predictions <- function(scores, people, observed, shuffled) {
  if (length(shuffled)) {
    tv_plot(
      "Acerto com os diagnósticos embaralhados",
      tv_draw_histogram(100 * shuffled, "Acurácia balanceada (%)", 15, c(observada = 100 * observed), "Permutações")
    )
  }
  if (length(people$names) == 2) {
    tv_plot_groups(
      "Escore dado a quem o modelo não viu", split((scores[, 2] - scores[, 1]) / 2, factor(people$names[people$class], people$names)),
      paste("Escore de", people$names[2]), 0
    )
  }
}

# Tables of what was predicted. "score" and "files" are what people call them.
tv_list_predictions <- function(scores, people, fold, score, files) {
  predicted <- max.col(scores, "first")
  tv_table("Previsão por participante", data.frame(
    Participante = levels(people$person), Diagnóstico = people$names[people$class], Previsto = people$names[predicted], Dobra = fold,
    stats::setNames(data.frame(tabulate(people$person), scores), c(files, paste(score, "de", people$names))), check.names = FALSE
  ))
  tv_table("Diagnósticos previstos", data.frame(
    Diagnóstico = people$names, unclass(table(people$class, factor(people$names[predicted], people$names))), check.names = FALSE,
    row.names = NULL
  ))
}

# How often shuffled diagnoses do as well; nothing without them.
tv_shuffled_p <- function(observed, shuffled) {
  if (length(shuffled)) (1 + sum(shuffled >= observed - 1e-9)) / (1 + length(shuffled))
}

# The sentences on what tv_measure_predictions() found for a classifier, and on what shuffled diagnoses say of it. "nothing"
# ends the one for a finding that chance explains. "unlike" tells whether the groups differ in more than the diagnosis, as
# tv_warn_of_unlike_groups() found.
tv_told_predictions <- function(found, people, model, shuffled, nothing, unlike = FALSE) {
  right <- tapply(found$predicted == people$class, people$class, mean)
  name <- c(
    ridge = "ridge", lasso = "lasso", elastic_net = "elastic net", svm_linear = "SVM linear", floresta_aleatoria = "floresta aleatória"
  )[[model]]
  paste0(
    "Entre participantes que não viu, o modelo (", name, ") acertou ",
    tv_enumeration(paste0(tv_number(100 * right, 2), "% de ", people$names)), ": acurácia balanceada de ",
    tv_number(100 * found$accuracy, 2), "%, quando o acaso dá ", tv_number(100 / length(people$names)), "%. ",
    told_by_shuffles(found$accuracy, shuffled, nothing, unlike)
  )
}

told_by_shuffles <- function(observed, shuffled, nothing, unlike) {
  if (!length(shuffled)) return("Sem o teste de permutação não se sabe se isso passa do acaso.")
  p <- tv_shuffled_p(observed, shuffled)
  paste0(
    "Com os diagnósticos embaralhados, ", sum(shuffled >= observed - 1e-9), " de ", length(shuffled),
    " treinos acertaram tanto (", tv_p(p), "). ",
    if (p >= 0.05) {
      paste0("O achado não se distingue do acaso: ", nothing, ".")
    } else if (unlike) {
      "O acerto passa do acaso, mas pode vir do que os grupos têm de diferente além do diagnóstico: leia os avisos acima."
    } else {
      "O achado se sustenta neste grupo; falta confirmá-lo em outro."
    }
  )
}
