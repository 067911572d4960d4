#' id: classificacao-diagnostico
#' title: Classificação diagnóstica com validação cruzada
#' summary: Treina por aprendizado de máquina um classificador diagnóstico (regressão logística,
#'   lasso, random forest, SVM) e o avalia com validação cruzada estratificada, sem vazamento de dados:
#'   curva ROC, AUC, sensibilidade e especificidade.
#' description: Cada participante é classificado por um modelo que não o viu: padronização, balanceamento e escolha da regularização são refeitos só com os participantes de treino de cada dobra.
#' O resultado vale para pessoas como as da tabela. Para outros centros e aparelhos é preciso testar com dados de lá. Se uma pessoa ocupa mais de uma linha, junte-as antes: em dobras diferentes elas fariam o modelo parecer melhor do que é.
#' category: machine-learning
#' optionalPackages: glmnet, randomForest, e1071
#' inputs: table | 1 | 1 | Tabela CSV ou TSV com uma linha por participante
#' param: desfecho | Diagnóstico | column |  | required=true, help=Coluna com exatamente duas
#'   categorias. O resultado diz qual delas foi tomada como caso.
#' param: preditores | Preditores | columns |  | required=true, help=Colunas usadas para prever o
#'   diagnóstico. As numéricas entram como estão; as categóricas de até 10 níveis viram variáveis
#'   indicadoras.
#' param: modelo | Modelo | select | regressao_logistica | options=regressao_logistica:Regressão
#'   logística, lasso:Lasso (L1), ridge:Ridge (L2), elastic_net:Elastic net (L1 + L2), floresta_aleatoria:Floresta
#'   aleatória, svm:SVM (núcleo radial), help=Lasso, ridge e elastic net usam o pacote glmnet; a
#'   floresta, o randomForest; o SVM, o e1071. Sem o pacote o cartão usa a regressão logística e
#'   avisa.
#' param: balancear | Desbalanceamento entre as categorias | select | nenhum | options=nenhum:Não
#'   tratar, pesos:Pesos inversos à frequência, subamostragem:Subamostrar a categoria maior,
#'   help=Tratado só dentro da dobra de treino; a de teste mantém a proporção real. Os dois
#'   tratamentos aumentam a probabilidade dada à categoria mais rara.
#' param: limiar | Limiar de decisão | number | 0.5 | min=0.01, max=0.99, step=0.05,
#'   help=Probabilidade a partir da qual um participante é classificado como caso. Escolha-o antes
#'   de ver o resultado. A AUC não depende dele.
#' param: n_folds | Dobras | integer | 10 | min=2, max=20, help=Partes em que os participantes são
#'   divididos, cada uma com a mesma proporção de casos. Com amostras pequenas use 5. Fonte: Kohavi
#'   (1995).
#' param: n_repeticoes | Repetições | integer | 5 | min=1, max=100, help=A validação cruzada é
#'   refeita com novas divisões, e os resultados são a média delas. Assim eles dependem menos do
#'   sorteio.
#' param: padronizar | Padronizar os preditores | boolean | true | help=Centra e escala cada
#'   preditor com a média e o desvio-padrão dos participantes de treino de cada dobra.
#' param: seed | Semente | integer | 1 | min=0, help=Fixa os sorteios: a mesma tabela dá sempre o
#'   mesmo resultado.
#' tags: classificação, validação cruzada, ROC, AUC, diagnóstico, tabela
#' estimatedTime: de segundos a 1 minuto
#' references: Kohavi R. A study of cross-validation and bootstrap for accuracy estimation and model selection. Proc IJCAI. 1995;2:1137-1143.
#' references: DeLong ER, DeLong DM, Clarke-Pearson DL. Comparing the areas under two or more correlated receiver operating characteristic curves: a nonparametric approach. Biometrics. 1988;44(3):837-845.
#' references: Peduzzi P, Concato J, Kemper E, Holford TR, Feinstein AR. A simulation study of the number of events per variable in logistic regression analysis. J Clin Epidemiol. 1996;49(12):1373-1379.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  data <- tv_read_measures(tv_file())
  column <- tv_columns(data, "desfecho")
  chosen <- unique(tv_columns(data, "preditores"))
  if (column %in% chosen) {
    tv_fail("“", column, "” é o diagnóstico e não pode prever a si mesmo. Tire-o dos preditores.")
  }
  data <- tv_with_categories(tv_without_codes(data, c(column, chosen)), chosen)
  outcome <- tv_two_classes(data, column)
  predictors <- tv_design_matrix(data, chosen)
  complete <- !is.na(outcome$is) & stats::complete.cases(predictors)
  if (!all(complete)) {
    tv_warn(
      "Linhas que ficaram de fora por falta do diagnóstico ou de um preditor: ", sum(!complete),
      " de ", nrow(data), "."
    )
  }
  case <- outcome$is[complete]
  predictors <- predictors[complete, , drop = FALSE]
  person <- tv_people(data)[complete]
  tv_warn_repeated(data, complete, then = paste(
    ". As de cada pessoa ficam juntas, no treino ou no teste, e o resultado conta pessoas: a probabilidade de cada uma é a",
    "média das linhas dela."
  ))
  in_rarer <- function(of) min(table(factor(case[!duplicated(tv_counted_once(case, of))], c(FALSE, TRUE))))
  # Other codes may be people's, too, unless they predict or are too few, as boxes of animals are. Their rows stay together as well, but each
  # counts for itself.
  column_of_people <- tv_person_column(data)
  unnamed <- is.null(column_of_people) || tv_counts_rows(data[[column_of_people]])
  perhaps <- setdiff(if (unnamed) tv_perhaps_people(data), chosen)
  if (length(perhaps) && in_rarer(tv_people(data, perhaps)[complete]) < 5) perhaps <- NULL
  together <- if (length(perhaps)) tv_people(data, perhaps)[complete] else person
  if (length(perhaps)) {
    tv_warn(
      "As linhas com o mesmo código em “", perhaps, "” ficaram juntas, todas no treino ou todas no teste: se forem da mesma pessoa, ninguém é testado por ",
      "um modelo que já o viu."
    )
  } else if (is.null(column_of_people) && is.null(tv_visit_column(data))) {
    tv_warn("Cada linha contou como de outra pessoa, porque nenhuma coluna diz de quem ela é. Se alguém tem várias, o acerto sai inflado.")
  }
  # Whoever changes from one diagnosis to the other counts for both.
  unit <- tv_counted_once(case, person)
  rarer <- in_rarer(together)
  if (rarer < 5) {
    tv_fail(
      "São precisos pelo menos 5 participantes com todos os dados em cada categoria de “", column,
      "”, e a menor tem ", rarer, ". Complete a tabela ou use menos preditores."
    )
  }
  if (!outcome$sure) {
    tv_warn("Os rótulos de “", column, "” não dizem qual é o caso. Tomei “", outcome$yes, "” como caso.")
  }
  model <- available_model(tv_param("modelo"), rarer / ncol(predictors))

  folds <- min(tv_param("n_folds"), rarer)
  if (folds < tv_param("n_folds")) {
    tv_warn("Usei ", folds, " dobras, para que cada uma tenha participantes das duas categorias.")
  }
  tv_log(
    "Classificando ", max(unit), " participantes (", sum(case[!duplicated(unit)]), " casos) com ", ncol(predictors),
    " preditores."
  )
  probability <- tv_means_of(cross_validate(model, predictors, case, together, folds, tv_param("n_repeticoes")), unit)
  trained <- fit(model, predictors, case, together)
  first <- !duplicated(unit)
  case <- case[first]
  tv_warn_of_unlike_groups(list(
    class = case + 1, names = c(outcome$no, outcome$yes), column = column, data = data[complete, , drop = FALSE][first, , drop = FALSE]
  ))

  tv_show_classifier(
    probability, case, column, outcome, tv_param("limiar"), NAMES[[model]],
    "Com preditores que são puro ruído, o intervalo de 95% da AUC só contém 0,5 umas 80 vezes em 100.",
    length(unique(tv_people(data)))
  )
  tv_table("Classificação média por repetição", confusion(probability, case, column, outcome))
  weights <- weights_of(trained, model)
  if (!is.null(weights)) {
    tv_table("Peso dos preditores", weights, description = "Do modelo treinado com todos os participantes.")
  }
  tv_save_learning_record(c(
    "particionar", if (tv_param("balancear") != "nenhum") "balancear@dobra_de_treino",
    if (tv_param("padronizar")) "normalizar@dobra_de_treino", "treinar@dobra_de_treino", "avaliar"
  ))
}

NAMES <- c(
  regressao_logistica = "regressão logística", lasso = "lasso", ridge = "ridge", elastic_net = "elastic net",
  floresta_aleatoria = "floresta aleatória", svm = "SVM de núcleo radial"
)

available_model <- function(model, cases_per_predictor) {
  package <- c(
    lasso = "glmnet", ridge = "glmnet", elastic_net = "glmnet", floresta_aleatoria = "randomForest",
    svm = "e1071"
  )[model]
  if (!is.na(package) && !tv_has(package)) {
    tv_warn(
      "O pacote ", package, " não está instalado: no lugar de ", NAMES[[model]],
      " usei a regressão logística. ",
      "Instale-o em Configurações › Pacotes para usar o modelo escolhido."
    )
    model <- "regressao_logistica"
  }
  if (model == "regressao_logistica" && cases_per_predictor < 10) {
    tv_warn(
      "Há menos de 10 participantes da categoria menor por preditor, pouco para a regressão logística. Use ",
      "menos preditores ou um modelo regularizado, como o lasso."
    )
  }
  model
}

# The probability that each participant is a case, from models that did not see them: a column per repetition.
cross_validate <- function(model, predictors, case, person, k, repetitions) {
  vapply(seq_len(repetitions), function(repetition) {
    fold <- tv_people_folds(case, person, k, tv_param("seed") + repetition - 1)
    probability <- numeric(length(case))
    for (i in seq_len(k)) {
      tv_progress(95 * ((repetition - 1) * k + i - 1) / (k * repetitions), "Treinando e testando")
      test <- fold == i
      trained <- fit(model, predictors[!test, , drop = FALSE], case[!test], person[!test])
      probability[test] <- trained$predict(predictors[test, , drop = FALSE])
    }
    probability
  }, numeric(length(case)))
}

# Everything that learns from data happens here, and sees only the rows given.
fit <- function(model, predictors, case, person) {
  weights <- rep(1, length(case))
  balance <- tv_param("balancear")
  if (balance == "pesos") weights <- length(case) / 2 / ifelse(case, sum(case), sum(!case))
  if (balance == "subamostragem") {
    rarer <- min(sum(case), sum(!case))
    kept <- unlist(lapply(split(seq_along(case), case), function(rows) rows[sample.int(length(rows), rarer)]))
    predictors <- predictors[kept, , drop = FALSE]
    case <- case[kept]
    weights <- weights[kept]
    person <- person[kept]
  }
  prepared <- if (tv_param("padronizar")) tv_standard(predictors) else identity
  learn <- switch(
    model, regressao_logistica = logistic, floresta_aleatoria = forest, svm = machine, penalised(model)
  )
  learnt <- learn(prepared(predictors), case, weights, person)
  list(predict = function(new) learnt$predict(prepared(new)), weights = learnt$weights)
}

logistic <- function(predictors, case, weights, person) {
  # Categories that separate perfectly are reported by R at each fit; the card says it once.
  found <- suppressWarnings(
    stats::glm.fit(cbind(1, predictors), case, weights, family = stats::quasibinomial())
  )
  coefficients <- ifelse(is.na(found$coefficients), 0, found$coefficients)
  list(
    predict = function(new) stats::plogis(drop(cbind(1, new) %*% coefficients)),
    weights = stats::setNames(coefficients[-1], colnames(predictors))
  )
}

penalised <- function(model) {
  alpha <- c(lasso = 1, elastic_net = 0.5, ridge = 0)[[model]]
  function(predictors, case, weights, person) {
    # glmnet refuses a single column.
    wide <- function(predictors) if (ncol(predictors) == 1) cbind(predictors, 0) else predictors
    inner <- tv_people_folds(case, person, max(3, min(10, tv_count_people(case, person))), tv_param("seed"))
    found <- glmnet::cv.glmnet(
      wide(predictors), case + 0, weights, foldid = inner, family = "binomial", alpha = alpha,
      standardize = FALSE
    )
    list(
      predict = function(new) drop(stats::predict(found, wide(new), s = "lambda.min", type = "response")),
      weights = stats::setNames(
        stats::coef(found, s = "lambda.min")[1 + seq_len(ncol(predictors))], colnames(predictors)
      )
    )
  }
}

forest <- function(predictors, case, weights, person) {
  found <- randomForest::randomForest(
    predictors, factor(case, c(FALSE, TRUE)), classwt = tapply(weights, case, sum) / sum(weights)
  )
  list(
    predict = function(new) stats::predict(found, new, type = "prob")[, 2],
    weights = stats::setNames(as.vector(found$importance), colnames(predictors))
  )
}

machine <- function(predictors, case, weights, person) {
  found <- e1071::svm(
    predictors, factor(case, c(FALSE, TRUE)), scale = FALSE, probability = TRUE,
    class.weights = tapply(weights, case, mean)
  )
  list(
    predict = function(new) attr(stats::predict(found, new, probability = TRUE), "probabilities")[, "TRUE"]
  )
}

# How many of each diagnosis were classified as what, on average of the repetitions.
confusion <- function(probability, case, column, outcome) {
  positive <- probability >= tv_param("limiar")
  labels <- c(outcome$yes, outcome$no)
  table <- data.frame(
    labels, c(mean(colSums(positive & case)), mean(colSums(positive & !case))),
    c(mean(colSums(!positive & case)), mean(colSums(!positive & !case)))
  )
  stats::setNames(table, c(column, paste("Classificado como", labels)))
}

weights_of <- function(trained, model) {
  if (is.null(trained$weights)) return(NULL)
  table <- data.frame(names(trained$weights), unname(trained$weights))
  names(table) <- c("Preditor", if (model == "floresta_aleatoria") "Importância (Gini)" else "Coeficiente")
  # Predictors on one scale have coefficients on it too.
  step <- if (tv_param("padronizar")) "desvio-padrão" else "unidade"
  if (model != "floresta_aleatoria") table[[paste("Razão de chances por", step)]] <- exp(table$Coeficiente)
  table[order(-abs(table[[2]])), ]
}

tv_run(analysis())
