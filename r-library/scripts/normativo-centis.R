#' id: normativo-centis
#' title: Centis individuais contra a referência local do projeto
#' summary: Ajusta um modelo normativo, com curvas de referência por idade, sexo e sítio nos
#'   controles do próprio projeto e devolve, para cada participante, o centil com seu intervalo de
#'   incerteza, o desvio ajustado (w) e o desvio bruto (escore z).
#' description: O centil diz quantos por cento dos controles da mesma idade, do mesmo sexo e do mesmo sítio teriam um valor menor. O w é a distância até o valor esperado para essa pessoa, em desvios-padrão esperados para ela; o z, a distância até a média de todos os controles, no desvio-padrão de todos.
#' A referência é local: vale para quem se parece com os controles deste projeto, medidos da mesma forma. Com menos de 120 controles o cartão não a chama de normativa.
#' Quem tem idade fora da referência, ou é de um sexo ou sítio sem controles, fica sem centil. Um centil conta como cauda extrapolada quando menos de 3 controles são esperados além dele: aí ele vem da forma da curva, e não de pessoas medidas.
#' category: estatistica
#' inputs: table | 1 | 1 | Tabela CSV ou TSV com uma linha por participante e visita
#' param: col_medida | Medida | column |  | required=true, help=A medida contínua que se compara
#'   com a referência: volume, espessura cortical, idade cerebral estimada, potência de banda ou
#'   escore. Uma coluna por execução.
#' param: col_idade | Idade (anos) | column |  | required=true, help=A idade em anos na data do
#'   exame.
#' param: col_referencia | Coluna que diz quem é referência | column |  | help=Opcional: o rótulo
#'   de cada participante, como o diagnóstico ou o grupo. Vazia, a tabela inteira vira a
#'   referência, e o cartão avisa.
#' param: valor_referencia | Rótulos da referência | string |  | help=Os valores dessa coluna que
#'   formam a referência, separados por vírgula, como em “Controle, saudável”. Maiúsculas e espaços
#'   em volta não importam.
#' param: col_sexo | Sexo | column |  | help=Opcional. Desloca a média e, se a dispersão pedir,
#'   também a dispersão. Um sexo sem controles na referência fica sem centil.
#' param: col_sitio | Sítio | column |  | help=Opcional: sítio, aparelho ou protocolo. Desloca a
#'   média. Um sítio sem controles na referência fica sem centil.
#' param: col_id | Identificador do participante | column |  | help=Opcional. Com várias linhas por
#'   participante, são sorteados e deixados de fora participantes inteiros, e não linhas.
#' param: centis | Centis das curvas | string | 5, 25, 50, 75, 95 | help=Como em “5, 50, 95” ou,
#'   com vírgula decimal, “2,5; 50; 97,5”. O primeiro e o último também servem para contar quem
#'   está abaixo e acima. Um centil que a amostra não sustenta é marcado como cauda extrapolada.
#' param: transformacao | Transformação da medida | select | nenhuma | options=nenhuma:Nenhuma, log:Logaritmo
#'   (cauda longa à direita), raiz_cubica:Raiz cúbica (volumes e contagens), box_cox:Box-Cox
#'   (expoente estimado na referência), help=Para medidas que não seguem a normal em volta da
#'   curva. O logaritmo e Box-Cox pedem valores positivos em toda a referência. Fonte: Box & Cox
#'   (1964).
#' param: flexibilidade_idade | Flexibilidade da curva de idade | integer | 3 | min=0, max=10,
#'   help=Com 0 a média não muda com a idade; com 1 é uma reta; a partir de 2, uma spline cúbica
#'   natural com esses graus de liberdade. O cartão reduz o valor quando há menos de 10 controles
#'   por parâmetro, e escreve o que usou.
#' param: dispersao | Dispersão | select | idade | options=constante:Igual em todas as idades, idade:Muda
#'   com a idade, idade_e_sexo:Muda com a idade e o sexo, help=Como o desvio-padrão em volta da
#'   curva muda. Com poucos controles a constante é a mais estável.
#' param: centil_referencia | Centil de quem é da referência | select | deixa_um_de_fora |
#'   options=deixa_um_de_fora:Deixar um de fora (recomendado), dentro_da_amostra:Dentro da amostra
#'   (rápido, otimista), help=Deixar um de fora reajusta a curva sem a própria pessoa, como se ela
#'   fosse nova. Acima de 500 controles o cartão passa, pelo tempo, para o cálculo dentro da
#'   amostra, e avisa.
#' param: janela_densidade | Janela de idade (anos) | number | 5 | min=0.1, max=50, help=Quantos
#'   anos para cada lado contam como idade próxima. Com menos de 10 controles nessa janela o
#'   participante é marcado.
#' param: corrigir_vies_idade_cerebral | A medida é uma idade cerebral estimada | boolean | false |
#'   help=Modela a diferença entre a idade estimada e a idade real, corrigida pela tendência com a
#'   idade. A correção é ajustada só na referência e aplicada a todos. A medida precisa estar na
#'   unidade da coluna de idade.
#' param: motor | Motor | select | auto | options=auto:Automático, nativo:Média e dispersão em R
#'   básico, gamlss:Pacote gamlss, help=Nesta versão o automático usa o R básico. O gamlss ainda
#'   não está disponível, e o cartão não o troca por outro sem dizer.
#' param: reamostras | Reamostras | integer | 1000 | min=200, max=20000, step=100, help=Sorteios de
#'   participantes inteiros da referência, cada um com todo o ajuste refeito, de que sai o
#'   intervalo de 95% de cada centil.
#' param: semente | Semente | integer | 1 | min=0, max=1000000000, help=Fixa os sorteios. Fica
#'   registrada na tabela do modelo.
#' tags: centis, curva de referência, normativo, idade, desvio, tabela
#' estimatedTime: poucos segundos
#' references: Rigby RA, Stasinopoulos DM. Generalized additive models for location, scale and shape. J R Stat Soc C. 2005;54(3):507-554.
#' references: Box GEP, Cox DR. An analysis of transformations. J R Stat Soc B. 1964;26(2):211-252.
#' references: Smyth GK. Generalized linear models with varying dispersion. J R Stat Soc B. 1989;51(1):47-60.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  if (tv_param("motor") == "gamlss") {
    tv_fail("Esta versão ainda não tem o motor gamlss. Escolha o motor automático e execute de novo.")
  }
  centiles <- asked_centiles()
  people <- read_people(tv_read_measures(tv_file()))
  model <- build_model(people)
  tv_log("Ajustando as curvas em ", told_reference(model), ".")
  model$fit <- tv_fit_reference(model$reference)
  if (!model$fit$converged) {
    tv_warn("O ajuste da dispersão não chegou ao fim. Escolha a dispersão constante ou menos flexibilidade.")
  }
  found <- place(people, model)
  # Centiles nearer to 0 or 100 than this have fewer than 3 controls beyond them.
  tail <- 300 / model$controls
  found$note <- notes(found, tail)
  # Every output says what the reference is.
  local <- paste0(
    if (model$controls >= 120) "Referência normativa local: " else "Referência local, não normativa: ",
    told_reference(model)
  )

  own <- found$centile[people$control]
  check <- data.frame(
    Centil = centiles, `Controles abaixo (%)` = vapply(centiles, function(c) 100 * mean(own < c, na.rm = TRUE), 0),
    check.names = FALSE
  )
  tell_misfit(people, model, check)
  tell_people(people, found, centiles, model, local)
  tv_plot(
    "Curvas de referência", draw_curves(people, model, centiles, tail),
    paste0(local, if (!is.null(people$site)) "; curvas e pontos na média dos sítios"),
    width = if (length(model$sexes) > 1) 11 else 8, height = 5.5
  )
  tv_table("Centis por participante", people_table(people, found), local)
  tv_table("Valores de referência por idade", curve_table(model, centiles, tail), local)
  tv_table(
    "Conferência dos centis", check,
    paste0(local, "; as duas colunas ficam próximas quando as curvas descrevem bem os controles")
  )
  tv_table("Modelo", model_table(people, model, found), local)
  tv_text("Para a seção de métodos", methods_text(people, model, found))
}

# Where no column tells who is a control, everybody counts as one.
told_reference <- function(model) {
  paste(model$controls, if (is.null(tv_param("col_referencia"))) "pessoas deste projeto, contadas todas como controles" else "controles deste projeto")
}

asked_centiles <- function() {
  centiles <- tv_listed_numbers(tv_param("centis"))
  if (length(centiles) == 0 || anyNA(centiles) || any(centiles <= 0 | centiles >= 100)) {
    tv_fail("Os centis precisam ser números entre 0 e 100, como em “5, 50, 95” ou “2,5; 50; 97,5”.")
  }
  sort(unique(centiles))
}

# --- The people ---

# For each participant and visit the value, age, sex and site (when chosen), person and label, and whether it is a
# control.
read_people <- function(data) {
  measure <- tv_columns(data, "col_medida", numeric = TRUE)
  age <- tv_columns(data, "col_idade", numeric = TRUE)
  sex <- tv_columns(data, "col_sexo")
  site <- tv_columns(data, "col_sitio")
  id <- tv_columns(data, "col_id")
  data <- tv_without_codes(data, c(measure, age, sex, site))
  if (is.null(id)) id <- returning_people(data)
  complete <- stats::complete.cases(data[c(measure, age, sex, site)])
  if (!all(complete)) {
    tv_warn("Linhas que ficaram de fora por falta de algum dado: ", sum(!complete), " de ", nrow(data), ".")
  }
  control <- controls_in(data)
  person <- if (is.null(id)) seq_len(nrow(data)) else tv_people(data, id)
  controls <- length(unique(person[control]))
  called <- if (!is.null(id)) tv_people_names(data, id)[complete]
  control <- control[complete]
  person <- person[complete]
  data <- data[complete, ]
  names <- paste("linha", rownames(data))
  if (!is.null(id)) names <- ifelse(is.na(called), names, called)
  people <- list(
    measure = measure, value = data[[measure]], age = data[[age]], control = control, left = sum(!complete),
    # However a person is written, the first spelling counts.
    person = names[match(person, person)], named = !is.null(id), controls = controls, table = data,
    sex = if (!is.null(sex)) categories(data, sex, 4), site = if (!is.null(site)) categories(data, site, 100),
    label = if (!is.null(tv_param("col_referencia"))) data[[tv_param("col_referencia")]]
  )
  if (!any(control)) {
    tv_fail("Nenhum controle tem todos os dados escolhidos. Complete a tabela ou escolha outras colunas.")
  }
  if (tv_param("corrigir_vies_idade_cerebral")) people <- correct_brain_age(people)
  people
}

# The column that names the people, where nobody chose it and they have several rows.
returning_people <- function(data) {
  column <- tv_person_column(data)
  tv_warn_repeated(data, column = column, then = paste0(
    ". Cada pessoa contou uma vez, com todas as suas linhas. Se outra coluna diz quem é quem, escolha-a em “Identificador do ",
    "participante”."
  ))
  if (anyDuplicated(tv_people(data, column))) column
}

controls_in <- function(data) {
  column <- tv_columns(data, "col_referencia")
  if (is.null(column)) {
    told <- names(data)[tv_names_group(names(data)) & vapply(data, function(values) length(unique(values)) > 1, NA)]
    # Where the table tells of groups, some are hardly controls.
    (if (length(told)) tv_warn_first else tv_warn)(
      "Sem a coluna que diz quem é referência, todas as pessoas da tabela contaram como controles, também as que têm doença.",
      if (length(told)) paste0(" Se “", told[1], "” diz quem é controle, escolha essa coluna e execute de novo.")
    )
    return(rep(TRUE, nrow(data)))
  }
  label <- trimws(data[[column]])
  there <- paste(utils::head(sort(unique(label)), 10), collapse = ", ")
  asked <- tv_param("valor_referencia")
  if (is.null(asked)) {
    tv_fail(
      "Escreva em “Rótulos da referência” quais valores de “", column, "” são os controles. A tabela tem: ", there, "."
    )
  }
  control <- tolower(label) %in% tolower(trimws(strsplit(asked, ",", fixed = TRUE)[[1]]))
  if (!any(control)) {
    tv_fail("Ninguém em “", column, "” tem o rótulo “", asked, "”. Escolha entre: ", there, ".")
  }
  control
}

categories <- function(data, column, most) {
  label <- tv_labels(data[[column]])
  if (length(unique(label)) > most) {
    tv_fail(
      "A coluna “", column, "” tem ", length(unique(label)), " valores diferentes. Escolha uma com poucas categorias."
    )
  }
  label
}

# Estimated ages are too high in the young and too low in the old. The line that tells it comes from the controls.
correct_brain_age <- function(people) {
  if (tv_param("transformacao") != "nenhuma") {
    tv_fail("A diferença entre idade estimada e real tem valores negativos. Escolha “Nenhuma” como transformação.")
  }
  people$value <- people$value - people$age
  line <- stats::lm.fit(cbind(1, people$age)[people$control, , drop = FALSE], people$value[people$control])$coefficients
  line[is.na(line)] <- 0
  people$value <- people$value - drop(cbind(1, people$age) %*% line)
  people$measure <- paste("Diferença corrigida entre", people$measure, "e a idade (anos)")
  people$correction <- line
  people
}

# --- The model ---

# The terms of everybody, the reference and how flexible its curves are. A single control of a sex or site cannot tell
# how that group differs, and so does not count.
build_model <- function(people) {
  used <- people$control & !few_like(people$sex, people$person, people$control) &
    !few_like(people$site, people$person, people$control)
  controls <- length(unique(people$person[used]))
  if (controls < 10) {
    tv_fail(
      "A referência tem só ", controls, " controles, e são precisos pelo menos 10. Confira quais rótulos a formam."
    )
  }
  value <- people$value[used]
  if (stats::sd(value) < 1e-12 * max(abs(value))) {
    tv_fail("“", people$measure, "” não varia entre os controles. Confira a coluna da medida.")
  }
  if (controls < 30) {
    tv_warn(
      "Com ", controls, " controles os centis são imprecisos, e os intervalos por reamostragem saem estreitos demais."
    )
  }
  transform <- tv_param("transformacao")
  if (transform %in% c("log", "box_cox") && min(value) <= 0) {
    tv_fail(
      "Esta transformação pede valores positivos, e a referência tem ", tv_number(min(value)), " em “", people$measure,
      "”. Escolha outra transformação ou corrija a tabela."
    )
  }
  if (tv_param("dispersao") == "idade_e_sexo" && is.null(people$sex)) {
    tv_fail("Escolha a coluna do sexo, ou outra dispersão, e execute de novo.")
  }

  model <- list(
    used = used, controls = controls, ages = range(people$age[used]), sexes = sort(unique(people$sex[used])),
    sites = sort(unique(people$site[used]))
  )
  model$site_shares <- if (length(model$sites)) colMeans(levels_of(people$site[used], model$sites)) else numeric(0)
  model <- choose_flexibility(model, people$age[used])
  location <- location_terms(model, people$age, people$sex, people$site)
  dispersion <- dispersion_terms(model, people$age, people$sex)
  if (qr(location[used, , drop = FALSE])$rank < ncol(location)) {
    tv_fail(
      "Na referência, sexo, sítio e idade andam juntos, como quando um sítio só tem homens, e não dá para separar o ",
      "que vem de cada um. Deixe uma das colunas de fora e execute de novo."
    )
  }
  rest <- stats::lm.fit(location[used, , drop = FALSE], value)$residuals
  if (stats::sd(rest) < 1e-9 * stats::sd(value)) {
    tv_fail("“", people$measure, "” segue exatamente a idade e os grupos, como uma coluna calculada. Confira a medida.")
  }
  model$location <- location
  model$dispersion <- dispersion
  model$reference <- list(
    values = value, location = location[used, , drop = FALSE], dispersion = dispersion[used, , drop = FALSE],
    transform = transform
  )
  model
}

# For each row whether fewer than two controls share its sex or site.
few_like <- function(level, person, control) {
  if (is.null(level)) return(FALSE)
  counts <- table(unique(data.frame(level, person)[control, ])$level)
  !level %in% names(counts)[counts >= 2]
}

# As flexible as asked, as far as there are 10 controls for each parameter: first for the mean, then for the dispersion.
choose_flexibility <- function(model, age) {
  asked <- tv_param("flexibilidade_idade")
  # The correction of brain age is a line over age, and the refits must contain it.
  if (tv_param("corrigir_vies_idade_cerebral")) asked <- max(1, asked)
  room <- model$controls %/% 10
  groups <- 1 + max(0, length(model$sexes) - 1) + max(0, length(model$sites) - 1)
  model$mean_df <- max(0, min(asked, room - groups, length(unique(age)) - 1))
  of_sex <- if (tv_param("dispersao") == "idade_e_sexo") length(model$sexes) - 1 else 0
  left <- room - groups - model$mean_df - 1 - of_sex
  model$spread_df <- if (tv_param("dispersao") == "constante") 0 else max(1, min(model$mean_df, left))
  if (length(unique(age)) == 1) model$spread_df <- 0
  parameters <- groups + model$mean_df + 1 + model$spread_df + of_sex
  if (model$controls < 3 * parameters) {
    tv_fail(
      "A referência tem ", model$controls, " controles para um modelo de ", parameters, " parâmetros. Deixe de fora a ",
      "coluna do sítio ou a do sexo, ou escolha a dispersão constante."
    )
  }
  if (model$mean_df < asked) {
    tv_warn(
      "A flexibilidade da curva de idade baixou de ", asked, " para ", model$mean_df, ", porque a referência tem ",
      model$controls, " controles e ", length(unique(age)), " idades diferentes."
    )
  }
  model$mean_knots <- knots_of(age, model$mean_df)
  model$spread_knots <- knots_of(age, model$spread_df)
  model
}

knots_of <- function(age, df) {
  knots <- unique(stats::quantile(age, seq_len(max(0, df - 1)) / df, names = FALSE))
  knots[knots > min(age) & knots < max(age)]
}

age_terms <- function(age, df, knots, ages) {
  if (df == 0) return(matrix(0, length(age), 0))
  unclass(splines::ns(age, knots = knots, Boundary.knots = ages))[, , drop = FALSE]
}

# A column for each level but the first.
levels_of <- function(label, levels) outer(label, levels[-1], "==") + 0

# Without "site" for the mean of the sites.
location_terms <- function(model, age, sex, site = NULL) {
  terms <- cbind(1, age_terms(age, model$mean_df, model$mean_knots, model$ages))
  if (length(model$sexes)) terms <- cbind(terms, levels_of(sex, model$sexes))
  if (!is.null(site)) return(cbind(terms, levels_of(site, model$sites)))
  cbind(terms, matrix(model$site_shares, length(age), length(model$site_shares), byrow = TRUE))
}

dispersion_terms <- function(model, age, sex) {
  terms <- cbind(1, age_terms(age, model$spread_df, model$spread_knots, model$ages))
  if (tv_param("dispersao") == "idade_e_sexo") cbind(terms, levels_of(sex, model$sexes)) else terms
}

# --- The place of each person ---

# For each row the centile with its interval, w, z, the expected value, how many controls are near in age, and why there
# is no centile.
place <- function(people, model) {
  used <- model$used
  controls <- unique(people$person[used])
  leave_out <- tv_param("centil_referencia") == "deixa_um_de_fora"
  if (leave_out && length(controls) > 500) {
    tv_warn("Com mais de 500 controles os centis deles foram calculados dentro da amostra, e saem um pouco otimistas.")
    leave_out <- FALSE
  }
  value <- people$value
  compare <- function(rows, fit, control) {
    ages <- range(people$age[control])
    location <- model$location[rows, , drop = FALSE]
    dispersion <- model$dispersion[rows, , drop = FALSE]
    w <- tv_reference_w(fit, value[rows], location, dispersion)
    without <- function(level) rep_len(few_like(level, people$person, control), length(value))[rows]
    why <- ifelse(is.na(w), "valor que a transformação não aceita", "")
    why[without(people$site)] <- "sítio sem controles"
    why[without(people$sex)] <- "sexo sem controles"
    why[people$age[rows] < ages[1] | people$age[rows] > ages[2]] <- "idade fora da referência"
    data.frame(
      w = w, z = (value[rows] - mean(value[control])) / stats::sd(value[control]),
      expected = tv_reference_value(fit, 0, location, dispersion), why = why
    )
  }
  found <- compare(seq_along(value), model$fit, used)
  if (leave_out) {
    for (i in seq_along(controls)) {
      if (i %% 25 == 0) tv_progress(30 * i / length(controls), "Deixando um controle de fora por vez")
      rows <- which(people$person == controls[i])
      others <- used & people$person != controls[i]
      fit <- tv_fit_reference(model$reference, others[used] + 0, model$fit)
      # Without this person the curves may not be told apart: then there is nothing to compare with.
      if (is.null(fit)) found$why[rows] <- "sem controles comparáveis" else found[rows, ] <- compare(rows, fit, others)
    }
  }
  found$near <- vapply(seq_along(value), function(i) {
    near <- used & abs(people$age - people$age[i]) <= tv_param("janela_densidade")
    length(setdiff(people$person[near], people$person[i]))
  }, 0)
  found$left_out <- leave_out & people$person %in% controls
  without <- nzchar(found$why)
  limits <- resampled_limits(people$person, value, model, found$left_out)
  found[without, c("w", "expected")] <- NA
  limits[without, ] <- NA
  found$centile <- 100 * stats::pnorm(found$w)
  cbind(found, low = 100 * stats::pnorm(limits[, 1]), high = 100 * stats::pnorm(limits[, 2]))
}

# Between which limits w lies when the reference consists of other people of the same kind. Who is compared with a
# reference without themselves is so here too: only the resamples count in which they were not drawn.
resampled_limits <- function(person, value, model, left_out) {
  n <- tv_param("reamostras")
  members <- match(person[model$used], unique(person[model$used]))
  count <- max(members)
  set.seed(tv_param("semente"))
  drawn <- matrix(FALSE, count, n)
  fits <- vector("list", n)
  tries <- 0
  for (i in seq_len(n)) {
    if (i %% 50 == 0) tv_progress(30 + 60 * i / n, "Refazendo as curvas com outros controles")
    # People among whom a site is missing cannot stand for the reference.
    while (is.null(fits[[i]])) {
      tries <- tries + 1
      if (tries > 50 * n) {
        tv_fail("Há sítios com controles de menos para calcular a incerteza. Deixe a coluna do sítio de fora.")
      }
      times <- tabulate(sample.int(count, replace = TRUE), count)
      fits[i] <- list(tv_fit_reference(model$reference, times[members], model$fit))
    }
    drawn[, i] <- times > 0
  }
  own <- match(person, unique(person[model$used]))
  limits <- matrix(NA_real_, length(person), 2)
  # As many people at once as fit into a hundred megabytes.
  for (rows in split(seq_along(person), seq_along(person) %/% (1e7 / n))) {
    w <- vapply(fits, function(fit) {
      tv_reference_w(fit, value[rows], model$location[rows, , drop = FALSE], model$dispersion[rows, , drop = FALSE])
    }, rows + 0)
    w <- matrix(w, length(rows))
    itself <- which(left_out[rows])
    w[itself, ][drawn[own[rows[itself]], ]] <- NA
    limits[rows, ] <- t(apply(w, 1, stats::quantile, c(0.025, 0.975), na.rm = TRUE, names = FALSE))
  }
  limits
}

notes <- function(found, tail) {
  near <- ifelse(found$near < 10, paste("só", found$near, "controles de idade próxima"), "")
  extreme <- !is.na(found$centile) & pmin(found$centile, 100 - found$centile) < tail
  parts <- cbind(found$why, near, ifelse(extreme, "cauda extrapolada", ""))
  apply(parts, 1, function(row) paste(row[nzchar(row)], collapse = "; "))
}

# --- Whether the curves can be relied on ---

# Says so when the controls don't lie about the curves as they should, and names the transformation that helps most, or else the
# one row that is the cause.
tell_misfit <- function(people, model, check) {
  reference <- model$reference
  names <- c(log = "Logaritmo", raiz_cubica = "Raiz cúbica", box_cox = "Box-Cox")
  if (min(reference$values) <= 0) names <- names["raiz_cubica"]
  # The difference from the age has values below 0.
  if (!is.null(people$correction)) names <- character(0)
  others <- setdiff(names(names), reference$transform)
  fits <- c(list(model$fit), lapply(others, function(name) tv_fit_reference(replace(reference, "transform", name))))
  misfit <- vapply(fits, misfit_of, 0, reference)
  best <- which.min(misfit)
  if (tell_deciding_control(people, model, replace(reference, "transform", c(reference$transform, others)[best]), fits[[best]])) {
    return(invisible())
  }

  expected <- check$Centil / 100
  below <- check$`Controles abaixo (%)` / 100
  count <- round(below * model$controls)
  p <- pmin(
    stats::pbinom(count, model$controls, expected), stats::pbinom(count - 1, model$controls, expected, lower.tail = FALSE)
  )
  lowest <- min(vapply(each_sex(model), function(sex) min(curves(model, model$ages, sex, check$Centil[1])), 0), na.rm = TRUE)
  impossible <- lowest < 0 && min(reference$values) >= 0
  if (min(p) * length(p) > 0.02 && !impossible) return(invisible())
  worst <- if (impossible && p[1] < 0.05) 1 else which.min(p)
  tv_warn_first(
    "As curvas não descrevem bem “", people$measure, "”, e os centis enganam: abaixo do centil ", tv_number(check$Centil[worst]),
    " estão ", tv_number(100 * below[worst], 2), "% dos controles",
    if (impossible) paste0(", e o centil ", tv_number(check$Centil[1]), " chega a ser negativo"), ". ",
    if (best > 1) {
      paste0("Execute de novo com a transformação “", names[[others[best - 1]]], "”.")
    } else {
      "Nenhuma transformação deste cartão os descreve melhor."
    }
  )
}

# How far the controls' distances from what is expected are from a normal distribution.
misfit_of <- function(fit, reference) {
  if (is.null(fit)) return(Inf)
  w <- sort(tv_reference_w(fit, reference$values, reference$location, reference$dispersion))
  max(abs(stats::pnorm(w) - (seq_along(w) - 0.5) / length(w)))
}

# One mistyped control widens the curves for everybody of that age. Gives whether there is one.
tell_deciding_control <- function(people, model, reference, fit) {
  row <- which.max(abs(tv_reference_w(fit, reference$values, reference$location, reference$dispersion)))
  without <- tv_fit_reference(reference, replace(rep(1, length(reference$values)), row, 0))
  if (is.null(without)) return(FALSE)
  location <- reference$location[row, , drop = FALSE]
  dispersion <- reference$dispersion[row, , drop = FALSE]
  if (!isTRUE(abs(tv_reference_w(without, reference$values[row], location, dispersion)) > 6)) return(FALSE)
  # As the person sees them, in the transformation that was chosen.
  reference <- model$reference
  without <- tv_fit_reference(reference, replace(rep(1, length(reference$values)), row, 0))
  high <- tv_number(vapply(list(model$fit, without), tv_reference_value, 0, stats::qnorm(0.95), location, dispersion))
  columns <- c(tv_param("col_idade"), tv_param("col_medida"))
  tv_tell_deciding_row(people$table, which(model$used)[row], columns, paste0(
    "o centil 95 dos controles dessa idade seria de ", high[2], ", e não de ", high[1]
  ))
  TRUE
}

# --- What people see ---

tell_people <- function(people, found, centiles, model, local) {
  # Who is asked about: those who are no controls, or everybody.
  asked <- if (all(people$control)) people$control else !people$control
  placed <- asked & !is.na(found$centile)
  below <- centiles[1]
  above <- centiles[length(centiles)]
  if (sum(asked) == 1 && any(placed)) {
    interval <- c(tv_interval(found[placed, ]), local)
    tv_metric("Centil", found$centile[placed], description = paste(interval, collapse = "; "))
    tv_metric("Desvio ajustado (w)", found$w[placed], description = local)
  } else {
    who <- paste0("de ", sum(placed), " medidas", if (!all(people$control)) " de quem não é controle", "; ", local)
    tv_metric(paste("Abaixo do centil", tv_number(below)), sum(found$centile[placed] < below), description = who)
    tv_metric(paste("Acima do centil", tv_number(above)), sum(found$centile[placed] > above), description = who)
  }
  tv_metric(
    "Controles na referência", model$controls,
    description = paste(c(tv_out_of(model$controls, people$controls), local), collapse = "; ")
  )

  far <- which(placed & (found$centile < below | found$centile > above))
  far <- far[order(-abs(found$w[far]))]
  if (sum(asked) == 1) far <- which(placed)
  shown <- utils::head(far, 10)
  people_placed <- length(unique(people$person[placed]))
  span <- paste(tv_number(model$ages), collapse = " a ")
  tv_text("Resultado", c(
    paste0(local, ", de ", span, " anos. Ela vale para pessoas como essas, medidas da mesma forma."),
    if (sum(placed) > 1) {
      paste0(
        sum(found$centile[placed] < below), " de ", sum(placed), " medidas", if (people_placed < sum(placed)) {
          paste0(" (de ", people_placed, " pessoas)")
        }, " estão abaixo do centil ", tv_number(below), " e ",
        sum(found$centile[placed] > above), " acima do centil ", tv_number(above), "; entre controles se esperariam ",
        tv_number(sum(placed) * below / 100, 2), " e ", tv_number(sum(placed) * (100 - above) / 100, 2), "."
      )
    },
    if (length(shown)) {
      c(if (sum(asked) > 1) "Os mais distantes do esperado:", paste0(
        "• ", people$person[shown], ": ", vapply(shown, function(i) in_words(found[i, ]), ""), "; w = ",
        tv_number(found$w[shown]),
        ifelse(nzchar(found$note[shown]), paste0(" (", found$note[shown], ")"), "")
      ))
    },
    if (any(asked & !placed)) paste0("Sem centil: ", sum(asked & !placed), ". A tabela diz por quê."),
    "Um centil baixo ou alto não é um diagnóstico."
  ))
}

in_words <- function(found) {
  if (found$centile < 0.1) return("centil abaixo de 0,1")
  if (found$centile > 99.9) return("centil acima de 99,9")
  interval <- tv_interval(found)
  paste0("centil ", tv_number(found$centile, 2), if (!is.null(interval)) paste0(" (", interval, ")"))
}

methods_text <- function(people, model, found) {
  spread <- c(constante = "constante", idade = "dependente da idade", idade_e_sexo = "dependente da idade e do sexo")
  transform <- c(
    nenhuma = "", log = ", após o logaritmo", raiz_cubica = ", após a raiz cúbica",
    box_cox = paste0(", após a transformação de Box-Cox (expoente ", tv_number(model$fit$exponent), ")")
  )
  paste0(
    "Os centis de “", people$measure, "” vêm de curvas ajustadas em ", told_reference(model), ": ",
    "média por ", tv_enumeration(c(
      if (model$mean_df > 1) paste0("idade (spline cúbica natural, ", model$mean_df, " graus de liberdade)"),
      if (model$mean_df == 1) "idade (reta)", if (length(model$sexes) > 1) "sexo", if (length(model$sites) > 1) "sítio",
      if (model$mean_df == 0 && length(model$sexes) < 2 && length(model$sites) < 2) "todos os controles"
    )),
    " e desvio-padrão ", spread[[tv_param("dispersao")]], ", por máxima verossimilhança restrita",
    transform[[model$fit$transform]], ". ",
    if (any(found$left_out)) "O centil de cada controle vem de curvas ajustadas sem ele. ",
    "Os intervalos de 95% vêm de ", tv_param("reamostras"), " reamostras de controles inteiros (semente ",
    tv_param("semente"), ")."
  )
}

people_table <- function(people, found) {
  table <- data.frame(Participante = people$person)
  if (!is.null(people$label)) table$Grupo <- people$label
  table$`Idade (anos)` <- people$age
  table[[people$measure]] <- people$value
  table$`Valor esperado` <- found$expected
  table$Centil <- found$centile
  table$`IC 95% de` <- found$low
  table$`IC 95% até` <- found$high
  table$`w (desvio ajustado)` <- found$w
  table$`z (desvio bruto)` <- found$z
  table$`Controles de idade próxima` <- found$near
  table$Observação <- found$note
  table[order(people$control, found$centile), ]
}

# The curves at the ages "age", a column for each centile.
curves <- function(model, age, sex, centiles) {
  sex <- if (!is.null(sex)) rep(sex, length(age))
  location <- location_terms(model, age, sex)
  dispersion <- dispersion_terms(model, age, sex)
  w <- stats::qnorm(centiles / 100)
  matrix(vapply(w, function(w) tv_reference_value(model$fit, w, location, dispersion), age + 0), length(age))
}

each_sex <- function(model) if (length(model$sexes)) as.list(model$sexes) else list(NULL)

curve_table <- function(model, centiles, tail) {
  age <- pretty(model$ages, 30)
  age <- unique(c(model$ages[1], age[age > model$ages[1] & age < model$ages[2]], model$ages[2]))
  extrapolated <- ifelse(pmin(centiles, 100 - centiles) < tail, " (cauda extrapolada)", "")
  do.call(rbind, lapply(each_sex(model), function(sex) {
    values <- data.frame(curves(model, age, sex, centiles))
    names(values) <- paste0("Centil ", tv_number(centiles), extrapolated)
    data.frame(c(if (!is.null(sex)) list(Sexo = sex), list(`Idade (anos)` = age), values), check.names = FALSE)
  }))
}

draw_curves <- function(people, model, centiles, tail) {
  age <- seq(model$ages[1], model$ages[2], length.out = 100)
  panels <- each_sex(model)
  lines <- lapply(panels, function(sex) curves(model, age, sex, centiles))
  # Each point keeps its centile when it moves to the mean of the sites.
  w <- tv_reference_w(model$fit, people$value, model$location, model$dispersion)
  at_mean <- tv_reference_value(model$fit, w, location_terms(model, people$age, people$sex), model$dispersion)
  seen <- is.finite(at_mean)
  if (length(panels) > 1) graphics::par(mfrow = c(1, length(panels)), cex = 0.9)
  for (i in seq_along(panels)) {
    here <- if (is.null(panels[[i]])) seen else seen & people$sex == panels[[i]]
    heights <- range(at_mean[seen], unlist(lines), finite = TRUE)
    tv_frame(range(people$age[seen]), heights, "Idade (anos)", people$measure)
    control <- here & people$control
    other <- which(here & !people$control)
    pale <- grDevices::adjustcolor(tv_palette()[1], 0.45)
    graphics::points(people$age[control], at_mean[control], cex = 0.6, col = pale)
    graphics::points(people$age[other], at_mean[other], pch = 17, cex = 0.8, col = tv_palette()[2])
    if (people$named) {
      far <- other[abs(w[other]) > max(abs(stats::qnorm(centiles / 100)))]
      far <- utils::head(far[order(-abs(w[far]))], 10)
      tv_name_points(people$age[far], at_mean[far], people$person[far], above = w[far] > 0)
    }
    extrapolated <- pmin(centiles, 100 - centiles) < tail
    graphics::matlines(
      age, lines[[i]], col = tv_palette()[4], lty = ifelse(extrapolated, 2, 1), lwd = ifelse(centiles == 50, 2.5, 1)
    )
    graphics::text(
      model$ages[2], lines[[i]][length(age), ], tv_number(centiles), pos = 4, offset = 0.3, cex = 0.7, xpd = NA
    )
    small <- 0.9 * graphics::par("cex")
    if (!is.null(panels[[i]])) graphics::mtext(paste(tv_param("col_sexo"), "=", panels[[i]]), 3, 0, cex = small)
  }
  if (!all(people$control)) {
    note <- "Círculos: controles; triângulos: os outros"
    graphics::mtext(note, 3, 0.4, outer = TRUE, adj = 0.98, cex = 0.8 * graphics::par("cex"))
  }
}

model_table <- function(people, model, found) {
  transforms <- c(nenhuma = "nenhuma", log = "logaritmo", raiz_cubica = "raiz cúbica", box_cox = "Box-Cox")
  rows <- c(
    Medida = people$measure, Motor = "média e dispersão em R básico", `Controles usados` = model$controls,
    `Linhas que ficaram de fora` = people$left, `Linhas sem centil` = sum(is.na(found$centile)),
    Transformação = transforms[[model$fit$transform]],
    `Expoente de Box-Cox` = if (model$fit$transform == "box_cox") tv_number(model$fit$exponent),
    `Flexibilidade da média` = model$mean_df, `Flexibilidade da dispersão` = model$spread_df,
    `Correção da idade cerebral` = if (!is.null(people$correction)) {
      paste0(tv_number(people$correction[1]), " + ", tv_number(people$correction[2]), " × idade")
    },
    `Centil dos controles` = if (any(found$left_out)) "deixando um de fora" else "dentro da amostra",
    Reamostras = tv_param("reamostras"), Semente = tv_param("semente")
  )
  data.frame(Item = names(rows), Valor = unname(rows))
}

tv_run(analysis())
