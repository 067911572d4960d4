#' id: harmonizar-combat
#' title: Harmonização entre sítios (ComBat, CovBat, longComBat)
#' summary: Tira das medidas o deslocamento de média e de dispersão que cada sítio impõe, preserva
#'   as covariáveis declaradas e se recusa a rodar quando o sítio prevê o efeito de interesse.
#' description: Por dobra, cada linha é corrigida por um ajuste que não a viu nem conhece o valor dela no efeito de interesse; só essa tabela serve para treinar e testar um modelo preditivo, com as mesmas dobras. A tabela ajustada inteira serve para comparar grupos, e leva a marca de vazamento no nome, na tabela e no registro.
#' Linhas sem sítio, efeito ou covariável continuam na tabela, com as medidas em branco.
#' category: estatistica
#' inputs: table, json | 1 | 2 | A tabela, com uma linha por observação, e, se houver, o registro
#'   JSON do diagnóstico de lote
#' param: col_efeito | Efeito de interesse | column |  | required=true, help=O que a pesquisa quer medir:
#'   grupo, condição, idade ou escore. Sem ele não dá para conferir se o sítio o prevê. Entra
#'   também entre o que é preservado.
#' param: col_sitio | Coluna do sítio | column |  | help=Sítio, aparelho, protocolo ou lote. Vazia,
#'   o cartão reconhece site, sitio, centro, center, scanner, tomografo, manufacturer, lote ou
#'   batch.
#' param: covariaveis | Covariáveis a preservar | columns |  | help=Idade, sexo, escolaridade,
#'   volume intracraniano. Uma covariável desigual entre os sítios que fique de fora é removida
#'   junto com o lote.
#' param: medidas | Medidas a harmonizar | columns |  | help=Vazia, entram todas as colunas
#'   numéricas que não são o sítio, o efeito, o participante, o tempo, uma covariável ou um código.
#' param: metodo | Método | select | combat | options=combat:ComBat (média e dispersão), covbat:CovBat
#'   (também a covariância), longcombat:longComBat (longitudinal), help=O ComBat corrige a média e
#'   a dispersão de cada medida. O CovBat corrige também a variância dos escores dos primeiros
#'   componentes principais, e com ela as correlações entre medidas. O longComBat é para várias
#'   visitas da mesma pessoa.
#' param: escopo_ajuste | Onde o ajuste é feito | select | dobra | options=dobra:Dentro de cada
#'   dobra, tabela_inteira:Tabela inteira (com vazamento), help=Por dobra, as linhas de treino
#'   ajustam e as demais são transformadas: é o único modo que serve a um modelo preditivo. Com a
#'   tabela inteira, o resultado leva a marca de vazamento.
#' param: col_participante | Participante | column |  | help=Quem foi examinado. Obrigatório no
#'   longComBat; nos outros métodos mantém as linhas de cada pessoa na mesma dobra.
#' param: col_tempo | Tempo | column |  | help=Idade na visita, meses desde o início ou número da
#'   visita. Só o longComBat a usa, como efeito fixo do modelo misto.
#' param: dobras | Número de dobras | integer | 5 | min=2, max=20, help=As dobras repartem os
#'   sítios por igual, e cada pessoa fica inteira em uma delas.
#' param: col_dobra | Coluna com as dobras | column |  | help=Opcional: uma partição que já existe,
#'   para repetir exatamente a de um cartão de aprendizado. O número de dobras é então ignorado.
#' param: eb | Bayes empírico | boolean | true | help=Aproxima o deslocamento e a dispersão de cada
#'   sítio do que ele faz às outras medidas. Precisa de pelo menos duas medidas; com uma, o cartão
#'   o desliga e avisa.
#' param: variancia_pc | Variância dos componentes | number | 0.95 | min=0.5, max=1, step=0.01,
#'   help=Só no CovBat: a fração da variância residual que define quantos componentes principais
#'   têm os escores harmonizados.
#' param: limiar_aviso | Confundimento que pede aviso | number | 0.1 | min=0, max=0.9, step=0.01,
#'   help=Entre esta fração e a de bloqueio a correção roda, e o relatório diz que os efeitos do
#'   sítio e de interesse são difíceis de separar.
#' param: limiar_bloqueio | Confundimento que impede harmonizar | number | 0.5 | min=0.05, max=0.9,
#'   step=0.01, help=Fração do efeito de interesse já explicada pelo sítio a partir da qual o
#'   cartão se recusa a rodar. É uma convenção, a mesma do diagnóstico de lote.
#' param: min_por_sitio | Mínimo de observações por sítio | integer | 10 | min=3, max=1000,
#'   help=Conta as linhas que ajustam; por dobra, as de treino de cada uma. Abaixo dele o cartão se
#'   recusa a rodar e diz qual é o sítio.
#' param: max_graficos | Medidas no painel | integer | 6 | min=1, max=24, help=Quantas medidas
#'   aparecem no painel de antes e depois, a começar pelas de maior efeito do sítio. As tabelas
#'   trazem todas.
#' param: semente | Semente | integer | 1 | min=0, max=999999999, help=Fixa as dobras e não entra
#'   em nenhuma outra conta.
#' tags: sítio, scanner, lote, multicêntrico, harmonização, ComBat, CovBat, longComBat, tabela
#' estimatedTime: poucos segundos
#' references: Johnson WE, Li C, Rabinovic A. Adjusting batch effects in microarray expression data using empirical Bayes methods. Biostatistics. 2007;8(1):118-127.
#' references: Chen AA, Beer JC, Tustison NJ, Cook PA, Shinohara RT, Shou H. Mitigating site effects in covariance for machine learning in neuroimaging data. Hum Brain Mapp. 2022;43(4):1179-1195.
#' references: Beer JC, Tustison NJ, Cook PA, Davatzikos C, Sheline YI, Shinohara RT, Linn KA. Longitudinal ComBat: a method for harmonizing longitudinal multi-scanner imaging data. Neuroimage. 2020;220:117129.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  files <- input_files()
  data <- tv_read_measures(files$table)
  if ("harmonizacao" %in% names(data)) {
    tv_fail("Esta tabela já saiu de uma harmonização. Escolha a original, para não corrigir duas vezes.")
  }
  method <- tv_param("metodo")
  by_fold <- tv_param("escopo_ajuste") == "dobra"
  time <- tv_columns(data, "col_tempo")
  fold_column <- tv_columns(data, "col_dobra")
  study <- tv_site_study(
    data, if (method == "longcombat") time, if (by_fold) fold_column,
    if (method != "longcombat") {
      paste0(
        ", e o ", NAMES[[method]], " trata cada linha como uma pessoa. Para várias visitas, o longComBat é o método adequado."
      )
    }
  )
  study$measures <- study$measures[, setdiff(colnames(study$measures), c(time, fold_column)), drop = FALSE]
  confounding <- check_confounding(study)
  if (!is.null(files$record)) check_record(files, study)
  study <- ready_for(method, study)

  folds <- if (by_fold) folds_of(study, if (!is.null(fold_column)) data[[fold_column]][study$rows])
  trainings <- list(rep(TRUE, length(study$site)))
  if (by_fold) trainings <- lapply(sort(unique(folds)), function(fold) folds != fold)
  check_sites(study, trainings, by_fold)
  study$measures <- steady_measures(study, trainings, method)
  shrink <- tv_param("eb") && ncol(study$measures) > 1
  if (tv_param("eb") && !shrink) {
    tv_warn("Com uma medida só não há de onde aprender, e o Bayes empírico ficou desligado.")
  }
  tv_log(
    "Harmonizando ", ncol(study$measures), " medidas de ", length(study$rows), " linhas e ", nlevels(study$site),
    " sítios."
  )

  preserved <- cbind(study$covariates, study$wanted)
  after <- study$measures
  shifts <- 0
  for (i in seq_along(trainings)) {
    tv_progress(80 * (i - 1) / length(trainings), "Ajustando")
    training <- trainings[[i]]
    fit <- tv_fit_site_effects(
      study$measures[training, , drop = FALSE], study$site[training], preserved[training, , drop = FALSE], method,
      shrink, study$person[training], tv_param("variancia_pc")
    )
    # Whoever is to be predicted must not bring the answer along.
    rows <- if (by_fold) !training else training
    told <- if (by_fold) cbind(study$covariates, NA * study$wanted) else preserved
    after[rows, ] <- tv_remove_site_effects(
      fit, study$measures[rows, , drop = FALSE], study$site[rows], told[rows, , drop = FALSE], study$person[rows]
    )
    shifts <- shifts + rbind(t(t(fit$shift) * fit$scale), sqrt(fit$spread)) / length(trainings)
  }

  tv_progress(80, "Comparando antes e depois")
  tests <- tv_site_tests(study$measures, study$site, preserved)
  left <- tv_site_tests(after, study$site, preserved)
  tell(study, confounding, tests, left, after, shifts, by_fold, shrink)
  # Columns that aren't harmonised stay as they are written.
  write_results(tv_read_table(files$table)[as.integer(rownames(data)), ], study, confounding, after, folds, length(trainings), shrink)
}

input_files <- function() {
  files <- tv_files()
  record <- grepl("\\.json$", files, ignore.case = TRUE)
  if (sum(!record) != 1 || sum(record) > 1) {
    tv_fail("Escolha uma tabela e, se houver, o registro JSON do diagnóstico de lote dela.")
  }
  list(table = files[!record], record = if (any(record)) files[record])
}

check_confounding <- function(study) {
  limits <- tv_site_limits()
  found <- tv_confounding(study$site, study$effect)
  effect <- study$columns$effect
  if (found$share >= limits$block) {
    tv_fail(
      "O sítio já explica ", percent(found$share), " de “", effect, "” (", found$name, "), e o limite é ",
      percent(limits$block), ": os efeitos dos dois não se separam com segurança. Use dados em que os sítios tenham todos os ",
      "valores de “", effect, "”."
    )
  }
  if (effect %in% tv_told_by_site(study$site, cbind(study$covariates, study$wanted))) {
    tv_fail(
      "O sítio e as covariáveis determinam “", effect, "”, e o efeito dela não se separa do deles. Use menos ",
      "covariáveis."
    )
  }
  found$partial <- found$share >= limits$warn
  if (found$partial) {
    tv_warn(
      "O sítio explica ", percent(found$share), " de “", effect, "” (", found$name, "): os efeitos dos dois são difíceis de separar, e o ",
      "de “", effect, "” fica menos preciso."
    )
  }
  found
}

# The record must speak of this very table; what it says of other columns tells nothing here.
check_record <- function(files, study) {
  record <- tv_read_json(files$record)
  if (!identical(record[["registro"]], "diagnostico-de-lote")) {
    tv_fail(
      "“", basename(files$record), "” não é um registro do diagnóstico de lote. Tire-o dos arquivos ou escolha outro."
    )
  }
  if (!identical(record$tabela$md5, tv_table_mark(files$table)$md5)) {
    tv_fail(
      "O registro “", basename(files$record), "” é de outra tabela, ou “", basename(files$table),
      "” mudou depois dele. Refaça o diagnóstico com esta tabela, ou execute sem o registro."
    )
  }
  same <- identical(record$col_sitio, study$columns$site) && identical(record$col_efeito, study$columns$effect)
  if (!same) {
    tv_warn("O diagnóstico foi feito com outra coluna de sítio ou de efeito, e não diz nada sobre esta harmonização.")
  } else if (record$harmonizacao == "não indicada") {
    tv_warn("O diagnóstico não indicou harmonizar esta tabela: não se mostrou que alguma medida mudasse com o sítio.")
  } else if (record$harmonizacao == "recusada") {
    tv_warn(
      "O diagnóstico recusou esta tabela com o limite de ", percent(record$confundimento$bloqueio), "; aqui ele foi ",
      "afrouxado para ", percent(tv_param("limiar_bloqueio")), "."
    )
  }
}

# What each method asks of the rows.
ready_for <- function(method, study) {
  if (method == "covbat") {
    if (ncol(study$measures) < 2) {
      tv_fail("O CovBat corrige a relação entre medidas e precisa de pelo menos duas. Use o ComBat.")
    }
    whole <- stats::complete.cases(study$measures)
    if (!all(whole)) {
      tv_warn(
        "O CovBat precisa de todas as medidas de cada linha: ", sum(!whole), " linhas ficaram de fora por falta de ",
        "alguma."
      )
      study <- only(study, whole)
    }
  }
  if (method == "longcombat") {
    if (is.null(study$person)) tv_fail("O longComBat precisa da coluna do participante. Escolha-a ou use o ComBat.")
    if (!anyDuplicated(study$person)) {
      tv_fail("O longComBat é para várias visitas da mesma pessoa, e aqui cada uma tem uma linha só. Use o ComBat.")
    }
    study$wanted <- cbind(study$wanted, changes_of(study))
  }
  study
}

# What the effect of interest does to people's changes over time: the groups' difference at each time, around its average, so that
# a row whose group is hidden changes as everybody does.
changes_of <- function(study) {
  time <- study$covariates[, sub(" = .*", "", colnames(study$covariates)) %in% tv_param("col_tempo"), drop = FALSE]
  around <- function(values) t(t(values) - colMeans(values))
  do.call(cbind, lapply(seq_len(ncol(time)), function(i) around(study$wanted) * around(time)[, i]))
}

only <- function(study, kept) {
  for (part in c("measures", "covariates", "wanted")) study[[part]] <- study[[part]][kept, , drop = FALSE]
  for (part in c("rows", "site", "effect", "person")) study[[part]] <- study[[part]][kept]
  study
}

folds_of <- function(study, given) {
  people <- if (is.null(study$person)) seq_along(study$rows) else study$person
  if (is.null(given)) return(tv_folds(study$site, tv_param("dobras"), tv_param("semente"), people))
  count <- length(unique(given))
  if (count < 2) tv_fail("A coluna com as dobras tem um valor só. Escolha uma com pelo menos duas dobras.")
  if (count > 50) {
    tv_fail(
      "A coluna com as dobras tem ", count, " valores diferentes e não parece uma partição. Escolha outra ou deixe-a ",
      "vazia."
    )
  }
  if (any(tapply(as.character(given), people, function(own) length(unique(own))) > 1)) {
    tv_warn("Há participantes em mais de uma dobra: os dados deles vazam do treino para o teste. Corrija a partição.")
  }
  given
}

check_sites <- function(study, trainings, by_fold) {
  least <- tv_param("min_por_sitio")
  fewest <- do.call(pmin, lapply(trainings, function(training) tabulate(study$site[training], nlevels(study$site))))
  if (any(fewest < least)) {
    tv_fail(
      "Sítios com menos de ", least, " observações para o ajuste", if (by_fold) " em alguma dobra", ": ",
      tv_enumeration(paste0(levels(study$site), " (", fewest, ")")[fewest < least]),
      ". Deixe-os fora da tabela", if (by_fold) ", use mais dobras", " ou diminua o mínimo."
    )
  }
  for (training in trainings) {
    design <- study$covariates[training, , drop = FALSE]
    unseen <- colnames(design)[apply(design, 2, function(values) all(values == values[1]))]
    if (length(unseen)) {
      tv_warn(
        "Raro demais para todas as dobras: “", unseen[1], "”. Onde faltou no treino, contou como a categoria de ",
        "referência."
      )
    }
  }
}

# The measures that vary at every site of every training, since a site's dispersion must be known to be changed.
steady_measures <- function(study, trainings, method) {
  steady <- rep(TRUE, ncol(study$measures))
  for (training in trainings) {
    values <- study$measures[training, , drop = FALSE]
    steady <- steady & apply(varies_within(values, study$site[training]), 2, all)
    if (method == "longcombat") steady <- steady & apply(varies_within(values, study$person[training]), 2, any)
  }
  if (!any(steady)) {
    tv_fail("Nenhuma medida varia dentro de cada sítio, e assim não há dispersão a comparar. Confira as colunas.")
  }
  if (!all(steady)) {
    left_out <- colnames(study$measures)[!steady]
    tv_warn(
      "Medidas que não variam em algum sítio", if (method == "longcombat") " ou entre as visitas",
      ", ou quase faltam nele, ficaram fora da tabela harmonizada: ",
      tv_enumeration(utils::head(left_out, 8)), if (length(left_out) > 8) paste(" e mais", length(left_out) - 8), "."
    )
  }
  study$measures[, steady, drop = FALSE]
}

# For each group and measure, whether its values differ from one another.
varies_within <- function(values, group) {
  group <- match(group, unique(group))
  known <- 0 + !is.na(values)
  values[is.na(values)] <- 0
  n <- rowsum(known, group, reorder = FALSE)
  means <- rowsum(values, group, reorder = FALSE) / pmax(n, 1)
  apart <- abs(values - means[group, , drop = FALSE]) * known
  n > 1 & rowsum(apart, group, reorder = FALSE) > 1e-9 * n * (abs(means) + 1e-300)
}

tell <- function(study, confounding, tests, left, after, shifts, by_fold, shrink) {
  order <- order(-tests$eta, tests$p)
  names <- colnames(study$measures)
  median <- function(tests) stats::median(tests$eta, na.rm = TRUE)
  tv_metric(
    "Eta² parcial mediano do sítio, depois", median(left), description = paste("antes:", tv_number(median(tests)))
  )
  tv_metric("Efeito de interesse explicado pelo sítio", 100 * confounding$share, "%", confounding$name)
  tv_metric("Medidas harmonizadas", length(names))
  rows <- sum(rowSums(!is.na(after)) > 0)
  tv_metric("Linhas harmonizadas", rows, description = tv_out_of(rows, study$total))
  tv_text("Resultado", report(study, confounding, median(tests), median(left), by_fold))
  tv_text("Para a seção de métodos", methods(study, confounding, by_fold, shrink))

  tv_plot_rows("Efeito do sítio antes e depois", tests$eta[order], "as medidas de maior efeito", function(shown) {
    before <- tests$eta[order][shown]
    after <- left$eta[order][shown]
    tv_draw_change(names[order][shown], before, after, "Eta² parcial do sítio", c(0, max(before, after, 0.01, na.rm = TRUE)))
  }, description = "Círculo vazio: antes. Círculo cheio: depois.")
  tv_plot_sites(
    "Medidas por sítio antes e depois", study$measures[, order, drop = FALSE], study$site, after[, order, drop = FALSE],
    tv_param("max_graficos")
  )
  tv_table("Efeito do sítio", data.frame(
    Medida = names, `Eta² parcial antes` = tests$eta, `Eta² parcial depois` = left$eta, `p antes` = tests$p,
    `p depois` = left$p, `Razão entre desvios-padrão antes` = tests$spread,
    `Razão entre desvios-padrão depois` = left$spread, check.names = FALSE
  )[order, ], paste(tv_site_model(study), "Depois do ajuste, um p alto é o esperado e não prova nada."))
  sites <- nlevels(study$site)
  tv_table("O que saiu de cada sítio", data.frame(
    Medida = rep(names[order], each = sites), Sítio = levels(study$site),
    `Deslocamento (unidade da medida)` = as.vector(shifts[seq_len(sites), order]),
    `Dispersão (1 = a de todos)` = as.vector(shifts[-seq_len(sites), order]), check.names = FALSE
  ), paste0(tv_site_model(study), if (by_fold) " Média dos ajustes das dobras."))
  tv_table("Sítios", tv_site_summary(study, tv_param("min_por_sitio")))
}

NAMES <- c(combat = "ComBat", covbat = "CovBat", longcombat = "longComBat")

report <- function(study, confounding, before, after, by_fold) {
  effect <- study$columns$effect
  c(
    study$note,
    paste0(
      "O ", NAMES[[tv_param("metodo")]], " harmonizou ", ncol(study$measures), " medidas: o efeito mediano do sítio ",
      "(eta² parcial) foi de ", tv_number(round(before, 3)), " para ",
      if (after < 0.001) "menos de 0,001" else tv_number(round(after, 3)), "."
    ),
    if (confounding$partial) {
      paste0(
        "O sítio explica ", percent(confounding$share), " de “", effect, "”: os efeitos dos dois são difíceis de separar."
      )
    },
    if (by_fold) {
      paste0(
        "Cada linha foi transformada por um ajuste que não a viu, e só pelas covariáveis: o valor dela em “", effect,
        "” não entrou. As dobras estão na coluna “dobra_harmonizacao”, para quem treina um modelo em um script próprio: os cartões de ",
        "aprendizado formam as deles."
      )
    } else {
      paste0(
        "O ajuste viu a tabela inteira, com “", effect, "”. O resultado serve para comparar grupos e está marcado com ",
        "vazamento: não treine nem teste com ele um modelo que preveja “", effect, "”."
      )
    },
    # Tried on noise: with a fifth of the effect told by the site, 10 % of such tests fall below 5 %, and 6 % with it.
    paste0(
      "Ao testar “", effect, "” na tabela harmonizada, mantenha o sítio como covariável",
      # That card compares two groups, with a row for each person.
      if (tv_param("metodo") != "longcombat" && length(unique(study$effect)) == 2) {
        ", como permite o cartão “Análise multiverso (curva de especificação)”"
      },
      ". Sem ele, os valores de p saem pequenos demais quando os sítios diferem em “", effect, "”."
    )
  )
}

methods <- function(study, confounding, by_fold, shrink) {
  method <- tv_param("metodo")
  source <- c(combat = "Johnson et al., 2007", covbat = "Chen et al., 2022", longcombat = "Beer et al., 2020")[[method]]
  paste0(
    "As medidas de ", nlevels(study$site), " sítios (", tv_site_rows(study), " observações de cada medida) foram harmonizadas com ",
    NAMES[[method]], " (", source, ")", if (!shrink) " sem Bayes empírico", ", preservando ",
    tv_enumeration(c(study$columns$covariates, study$columns$effect)), ". ",
    if (by_fold) "O ajuste foi feito em cada dobra, só com as linhas de treino." else "O ajuste usou todas as linhas.",
    " O sítio explicava ", percent(confounding$share), " de ", study$columns$effect, " (", confounding$name, ")."
  )
}

# The person's own table, with harmonised values in place of the measures. Rows that could not enter have none.
write_results <- function(data, study, confounding, after, folds, fits, shrink) {
  leaked <- is.null(folds)
  numeric <- colnames(study$measures)
  asked <- if (is.null(tv_param("medidas"))) numeric else tv_param("medidas")
  data[setdiff(asked, numeric)] <- NULL
  data[numeric] <- NA_real_
  data[study$rows, numeric] <- as.data.frame(after)
  data$harmonizacao <- if (leaked) "tabela inteira, com vazamento" else "por dobra"
  if (!leaked) data$dobra_harmonizacao <- replace(rep(NA, nrow(data)), study$rows, paste("dobra", folds))
  name <- if (leaked) "tabela-harmonizada-com-vazamento" else "tabela-harmonizada-por-dobra"
  # A wide table would weigh down the results; the file has all of it.
  tv_table(
    if (leaked) "Tabela harmonizada (com vazamento)" else "Tabela harmonizada por dobra", data,
    tv_site_model(study), paste0(name, ".csv"), rows = min(500, max(5, 50000 %/% ncol(data)))
  )

  record <- list(
    registro = "harmonizar-combat", vazamento = leaked, tabela = tv_table_mark(input_files()$table),
    metodo = tv_param("metodo"), escopo_ajuste = tv_param("escopo_ajuste"), bayes_empirico = shrink, ajustes = fits,
    semente = if (!leaked && is.null(tv_param("col_dobra"))) tv_param("semente"),
    variancia_pc = if (tv_param("metodo") == "covbat") tv_param("variancia_pc"),
    col_sitio = study$columns$site, col_efeito = study$columns$effect,
    covariaveis = I(as.character(study$columns$covariates)),
    medidas = I(numeric), linhas_usadas = length(study$rows),
    confundimento = list(
      definicao = confounding$name, fracao = confounding$share, aviso = tv_param("limiar_aviso"),
      bloqueio = tv_param("limiar_bloqueio")
    )
  )
  path <- file.path(tv_out_dir(), paste0(name, ".json"))
  tv_write_file(path, tv_to_json(Filter(Negate(is.null), record)))
  tv_save_file("Registro da harmonização", path)
}

percent <- function(share) paste0(tv_number(100 * share, 2), "%")

tv_run(analysis())
