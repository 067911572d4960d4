#' id: imputacao-multipla
#' title: Imputação múltipla de dados ausentes
#' summary: Preenche várias vezes as células vazias de uma tabela por equações encadeadas (MICE),
#'   repete uma regressão linear ou logística em cada versão completa e junta os resultados pelas
#'   regras de Rubin, dizendo de que suposição tudo depende.
#' description: Quem tem uma célula vazia fica de fora de uma regressão comum. Quando falta mais em certas pessoas, o resultado sai torto. Aqui cada valor que falta é sorteado a partir do que se sabe da pessoa, várias vezes, e o resultado carrega a incerteza desses sorteios.
#' A análise supõe que os dados observados explicam por que outros faltam. Isso não se pode testar com os próprios dados. O deslocamento de sensibilidade mostra o que muda se a suposição não valer.
#' category: estatistica
#' inputs: table | 1 | 1 | Tabela CSV ou TSV com uma linha por participante e células vazias onde
#'   faltam dados
#' param: desfecho | Desfecho | column |  | required=true, help=O que o modelo final explica.
#'   Também pode ter células vazias, que são preenchidas como as outras.
#' param: preditores | Preditores | columns |  | required=true, help=As colunas que explicam o
#'   desfecho no modelo final. Escolha primeiro a que responde à sua pergunta: o resultado começa
#'   por ela.
#' param: modelo | Modelo final | select | linear | options=linear:Regressão linear (desfecho
#'   contínuo), logistico:Regressão logística (desfecho de duas categorias), help=É ajustado em
#'   cada versão completa da tabela, e os resultados são juntados.
#' param: auxiliares | Colunas auxiliares | columns |  | help=Não entram no modelo final, mas
#'   ajudam a prever o que falta: uma medida parecida com a que falta, ou o motivo de alguém ter
#'   saído do estudo.
#' param: m | Número de imputações | integer | 20 | min=2, max=500, help=Quantas versões completas
#'   da tabela são feitas. Use pelo menos tantas quantos por cento dos participantes têm algum dado
#'   ausente. O número usado aparece no resultado. Fonte: White, Royston & Wood (2011).
#' param: metodo | Método de imputação | select | auto | options=auto:Pelo tipo de cada coluna, pmm:Valores
#'   de pessoas parecidas (só valores que a coluna já tem), norm:Regressão bayesiana com ruído
#'   normal, help=Colunas de duas categorias são sempre imputadas por regressão logística. O método
#'   de cada coluna aparece no resultado.
#' param: doadores | Doadores | integer | 5 | min=1, max=50, help=Quando se usam valores de pessoas parecidas:
#'   entre quantas, as mais próximas, cada valor é sorteado. Fonte: Morris, White & Royston (2014).
#' param: iteracoes | Iterações | integer | 10 | min=1, max=200, help=Voltas pelas colunas antes de
#'   guardar cada versão completa. Dez costumam bastar; o gráfico de convergência mostra se
#'   bastaram. Fonte: van Buuren & Groothuis-Oudshoorn (2011).
#' param: delta | Deslocamento de sensibilidade (desvios-padrão) | number | 0 | min=-5, max=5,
#'   help=Somado a cada valor imputado do desfecho, em desvios-padrão observados dele. Com 0 a
#'   ausência se explica pelos dados observados. Com −0,5 quem falta estaria meio desvio-padrão
#'   pior do que se prevê: veja se a conclusão resiste.
#' param: semente | Semente | integer | 1 | min=0, max=1000000000, help=Fixa os sorteios e aparece
#'   no resultado. Outra semente muda um pouco os valores imputados e, com eles, todo o resultado.
#' tags: dados ausentes, imputação, Rubin, regressão, sensibilidade, tabela
#' estimatedTime: poucos segundos
#' references: van Buuren S, Groothuis-Oudshoorn K. mice: Multivariate imputation by chained equations in R. J Stat Softw. 2011;45(3):1-67.
#' references: White IR, Royston P, Wood AM. Multiple imputation using chained equations: issues and guidance for practice. Stat Med. 2011;30(4):377-399.
#' references: Barnard J, Rubin DB. Small-sample degrees of freedom with multiple imputation. Biometrika. 1999;86(4):948-955.
#' references: Morris TP, White IR, Royston P. Tuning multiple imputation by predictive mean matching and local residual draws. BMC Med Res Methodol. 2014;14:75.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  logistic <- tv_param("modelo") == "logistico"
  study <- read_study(tv_read_measures(tv_file()), logistic)
  told <- paste0(nrow(study$data), " participantes; com algum dado ausente: ", study$incomplete)
  tv_log("Preenchendo ", sum(is.na(study$data)), " células vazias, ", tv_param("m"), " vezes.")
  filled <- tv_impute(
    study$data, tv_param("m"), tv_param("iteracoes"), tv_param("semente"), study$method, tv_param("doadores"),
    study$shift, function(share) tv_progress(80 * share, "Preenchendo as células vazias")
  )
  pooled <- pool(filled$versions, study, logistic)
  tell_deciding_row(filled$versions[[1]], study, logistic)

  # Without the constant, and without categories of so few people that they have no estimate.
  effects <- pooled[-1, ][!is.na(pooled$estimate[-1]), ]
  first <- effects[1, ]
  shown <- if (logistic) exp(first[c("estimate", "low", "high")]) else first
  tv_metric(
    if (logistic) "Razão de chances" else "Coeficiente", shown$estimate,
    description = paste(c(first$term, tv_interval(shown)), collapse = "; ")
  )
  tv_metric("Valor de p", first$p, description = first$term)
  tv_metric("Imputações", if (study$incomplete) tv_param("m") else 0, description = paste("semente", tv_param("semente")))
  tv_tell_participants(nrow(study$data), study$all)
  tv_text("Resultado", report(effects, study, logistic))
  if (length(filled$trace)) {
    plot_convergence(filled$trace, study)
    plot_drawn(filled$versions, study)
  }
  tv_table("Modelo final", model_table(pooled, logistic), paste0(model_name(study, logistic), "; ", told))
  alone <- complete_cases(study, logistic)
  if (!is.null(alone)) {
    tv_table("Sem imputação", alone$table, paste0(
      "O mesmo modelo só com quem tem todos os dados dele: ", alone$used, " participantes; de fora: ",
      nrow(study$data) - alone$used
    ))
  }
  tv_table("Métodos por coluna", study$columns, told)
  tv_text("Para a seção de métodos", methods_text(study, logistic))
}

# --- Reading ---

# The columns that take part, the outcome first, without the rows that have none of them.
read_study <- function(data, logistic) {
  outcome <- tv_columns(data, "desfecho", numeric = !logistic)
  predictors <- unique(tv_columns(data, "preditores"))
  helpers <- unique(tv_columns(data, "auxiliares"))
  columns <- c(outcome, predictors, helpers)
  if (anyDuplicated(columns)) {
    tv_fail(
      "A coluna “", columns[duplicated(columns)][1], "” foi escolhida para dois papéis. Deixe-a em um só e execute de ",
      "novo."
    )
  }
  data <- tv_with_categories(tv_without_codes(data, columns), c(predictors, helpers))
  tv_warn_repeated(data, rowSums(!is.na(data[columns])) > 0)
  data <- data[columns]
  data[] <- lapply(data, function(values) if (is.character(values)) tv_labels(values) else values)
  empty <- rowSums(!is.na(data)) == 0
  if (any(empty)) tv_warn("Linhas que ficaram de fora por não terem nenhum dos dados: ", sum(empty), ".")
  data <- data[!empty, , drop = FALSE]
  classes <- if (logistic && any(!is.na(data[[outcome]]))) tv_two_classes(data, outcome)
  for (name in columns) check_column(data[[name]], name)

  gap <- colSums(is.na(data))
  incomplete <- sum(!stats::complete.cases(data))
  method <- if (tv_param("metodo") == "norm") "norm" else "pmm"
  categories <- vapply(data, function(values) if (is_category(values)) different(values) else 0L, 0L)
  check_size(data, gap, categories)
  shift <- tv_param("delta")
  if (shift != 0 && categories[[outcome]] > 0) {
    tv_fail(
      "O deslocamento de sensibilidade vale para desfechos contínuos, e “", outcome, "” tem duas categorias. Deixe-o ",
      "em 0 e execute de novo."
    )
  }
  if (shift != 0 && gap[[outcome]] == 0) {
    tv_warn("Nenhum valor de “", outcome, "” falta, e o deslocamento de sensibilidade não muda nada.")
  }
  warn_of_few(incomplete, nrow(data))
  names <- c(
    pmm = paste0("valores de pessoas parecidas (", tv_param("doadores"), " doadores)"),
    norm = "regressão bayesiana com ruído normal"
  )
  how <- ifelse(categories == 2, "regressão logística", "regressões logísticas em sequência")
  how[categories == 0] <- names[[method]]
  list(
    data = data, outcome = outcome, predictors = predictors, helpers = helpers, method = method, classes = classes,
    incomplete = incomplete, all = length(empty),
    shift = if (shift != 0 && gap[[outcome]] > 0) stats::setNames(shift * stats::sd(data[[outcome]], na.rm = TRUE), outcome),
    columns = data.frame(
      Coluna = columns, Papel = rep(c("desfecho", "preditor", "auxiliar"), c(1, length(predictors), length(helpers))),
      Ausentes = gap, `Ausentes (%)` = 100 * gap / nrow(data), Método = ifelse(gap > 0, how, "nada a imputar"),
      check.names = FALSE
    )
  )
}

different <- function(values) length(unique(stats::na.omit(values)))

is_category <- function(values) !is.numeric(values) || different(values) == 2

check_column <- function(values, name) {
  count <- different(values)
  if (count == 0) tv_fail("A coluna “", name, "” não tem nenhum valor. Escolha outra.")
  if (count == 1) {
    tv_fail("A coluna “", name, "” tem sempre o mesmo valor, e não diz nada sobre as outras. Escolha outra.")
  }
  if (!is.numeric(values) && count > 30) {
    tv_fail(
      "“", name, "” tem ", count, " valores diferentes e não parece uma lista de categorias. Escolha outra coluna."
    )
  }
}

# The model of a column with gaps learns from the people who have it.
check_size <- function(data, gap, categories) {
  terms <- ifelse(categories > 0, categories - 1, 1)
  needed <- sum(terms) - terms + 3
  short <- which(gap > 0 & nrow(data) - gap < needed)[1]
  if (!is.na(short)) {
    tv_fail(
      "Só ", nrow(data) - gap[short], " participantes têm “", names(data)[short], "”, e para prever o que falta nela ",
      "a partir das outras colunas são precisos pelo menos ", needed[short], ". Escolha menos colunas."
    )
  }
  if (nrow(data) < sum(terms) + 3) {
    tv_fail("Há ", nrow(data), " participantes para ", sum(terms), " coeficientes. Escolha menos colunas.")
  }
}

warn_of_few <- function(incomplete, all) {
  if (incomplete == 0) {
    tv_warn("Não falta nenhum dado nestas colunas: o resultado é o de uma regressão comum.")
    return(invisible())
  }
  percent <- 100 * incomplete / all
  if (tv_param("m") < percent) {
    tv_warn(
      tv_number(percent, 2), "% dos participantes têm algum dado ausente. Com menos de ", ceiling(percent),
      " imputações o resultado muda de uma semente para outra."
    )
  }
}

# --- The final model ---

# The coefficients and their variances in a table without gaps; NULL when there are too few people for them.
fit <- function(data, study, logistic) {
  x <- tv_design(data, study$predictors, study$data)
  if (nrow(x) <= ncol(x) + 1) return(NULL)
  y <- if (logistic) data[[study$outcome]] == study$classes$yes else data[[study$outcome]]
  spread <- apply(x, 2, stats::sd)
  design <- cbind(1, scale(x, FALSE, spread))
  found <- qr(design)
  if (any(spread == 0) || found$rank < ncol(design)) return(NULL)
  if (logistic) {
    # R warns of fitted values of 0 and 1; the size of the errors says so more surely.
    found <- suppressWarnings(stats::glm.fit(design, y, family = stats::binomial()))
    variance <- if (found$rank < ncol(design)) rep(Inf, ncol(design)) else diag(chol2inv(found$qr$qr, ncol(design)))
    estimate <- found$coefficients
  } else {
    variance <- diag(chol2inv(qr.R(found))) * sum(qr.resid(found, y)^2) / (nrow(x) - ncol(design))
    estimate <- qr.coef(found, y)
  }
  # As observed, for all versions alike.
  unit <- if (logistic) tv_telling_units(tv_design(study$data, study$predictors)) else rep(1, ncol(x))
  spread <- spread / unit
  list(
    terms = tv_with_unit(colnames(x), unit), estimate = estimate / c(1, spread), variance = variance / c(1, spread)^2,
    df = nrow(x) - ncol(design), endless = logistic & variance[-1] > 50^2
  )
}

pool <- function(versions, study, logistic) {
  fits <- lapply(versions, fit, study, logistic)
  if (any(vapply(fits, is.null, NA))) {
    tv_fail("Um dos preditores repete o que os outros já dizem, e os efeitos não se separam. Tire um deles.")
  }
  endless <- Reduce(`|`, lapply(fits, `[[`, "endless"))
  if (all(endless)) {
    tv_fail(
      "Os preditores separam por inteiro quem é “", study$classes$yes, "” de quem é “", study$classes$no,
      "”, e a razão de chances não tem fim. Tire um preditor ou junte categorias raras."
    )
  }
  if (any(endless)) {
    tv_warn(
      "Não há estimativa de razão de chances para: ", paste(fits[[1]]$terms[endless], collapse = "; "), ". Ali todos são “",
      study$classes$yes, "” ou todos são “", study$classes$no, "”, e a razão não teria fim. Junte categorias raras."
    )
  }
  part <- function(name) do.call(rbind, lapply(fits, `[[`, name))
  pooled <- cbind(term = c("Constante", fits[[1]]$terms), tv_pool(part("estimate"), part("variance"), fits[[1]]$df))
  without_endless(pooled, endless)
}

without_endless <- function(table, endless) {
  table[c(FALSE, endless), -1] <- NA
  table
}

tell_deciding_row <- function(data, study, logistic) {
  rownames(data) <- rownames(study$data)
  tv_tell_deciding_case(data, tv_design(data, study$predictors, study$data), study$outcome, function(rows) {
    found <- fit(data[rows, , drop = FALSE], study, logistic)
    list(coefficients = found$estimate[-1], variance = diag(found$variance[-1], length(found$terms)))
  }, if (logistic) "a razão de chances" else "o coeficiente", if (logistic) exp else identity, study$data)
}

# The same model on those who miss nothing of it.
complete_cases <- function(study, logistic) {
  complete <- stats::complete.cases(study$data[c(study$outcome, study$predictors)])
  if (all(complete)) return(NULL)
  found <- fit(study$data[complete, , drop = FALSE], study, logistic)
  if (is.null(found) || all(found$endless)) return(NULL)
  reach <- stats::qt(0.975, found$df) * sqrt(found$variance)
  pooled <- data.frame(
    term = c("Constante", found$terms), estimate = found$estimate, low = found$estimate - reach,
    high = found$estimate + reach, error = sqrt(found$variance)
  )
  list(table = model_table(without_endless(pooled, found$endless), logistic), used = sum(complete))
}

model_table <- function(pooled, logistic) {
  table <- data.frame(
    Termo = pooled$term, Coeficiente = pooled$estimate, `IC 95% de` = pooled$low, `IC 95% até` = pooled$high,
    `Erro-padrão` = pooled$error, check.names = FALSE
  )
  if (logistic) {
    ratio <- exp(pooled[c("estimate", "low", "high")])
    ratio[pooled$term == "Constante", ] <- NA
    names(ratio) <- c("Razão de chances", "Razão: IC 95% de", "Razão: IC 95% até")
    table <- cbind(table[1], ratio, table[-1])
  }
  if (is.null(pooled$df)) return(table)
  cbind(table, data.frame(
    t = pooled$t, `Graus de liberdade` = pooled$df, p = pooled$p, `Informação ausente (%)` = 100 * pooled$missing,
    `Variação entre sementes` = pooled$chance, check.names = FALSE
  ))
}

# --- What people see ---

model_name <- function(study, logistic) {
  if (!logistic) return(paste0("Regressão linear de “", study$outcome, "”"))
  classes <- paste0("“", study$classes$yes, "” contra “", study$classes$no, "”")
  paste0("Regressão logística de “", study$outcome, "”: chance de ", classes)
}

report <- function(effects, study, logistic) {
  percent <- function(share) paste0(tv_number(100 * share, 2), "%")
  sentences <- vapply(seq_len(nrow(effects)), function(i) {
    effect <- effects[i, ]
    category <- !effect$term %in% study$predictors
    shown <- if (logistic) exp(effect[c("estimate", "low", "high")]) else effect
    paste0(
      "• ", effect$term, if (!category) ", a cada unidade a mais", ": ",
      if (logistic) "chance multiplicada por " else if (shown$estimate >= 0) "+", tv_number(shown$estimate), " (",
      tv_interval(shown), "; ", tv_p(effect$p), ")"
    )
  }, "")
  c(
    paste0(model_name(study, logistic), if (!logistic) ", na unidade dela", ":"), sentences,
    if (study$incomplete > 0) {
      c(
        paste0(
          percent(study$incomplete / nrow(study$data)), " dos participantes têm algum dado ausente. Por isso falta ",
          "até ", percent(max(effects$missing)), " da informação sobre um efeito, e os intervalos contam com isso."
        ),
        if (is.null(study$shift)) {
          paste0(
            "Tudo isso supõe que a ausência se explica pelos dados observados, o que eles mesmos não podem mostrar.",
            if (!logistic && anyNA(study$data[[study$outcome]])) {
              " Repita com um deslocamento de sensibilidade para ver se a conclusão depende disso."
            }
          )
        } else {
          paste0(
            "Análise de sensibilidade: cada valor imputado de “", study$outcome, "” foi deslocado em ",
            tv_number(study$shift), " (", tv_number(tv_param("delta")), " desvio-padrão). Compare com o resultado sem ",
            "deslocamento."
          )
        }
      )
    }
  )
}

methods_text <- function(study, logistic) {
  if (study$incomplete == 0) {
    return(paste0(
      "Uma regressão ", if (logistic) "logística" else "linear", " de “", study$outcome, "” foi ajustada. Não faltava nenhum dado."
    ))
  }
  paste0(
    "Os dados ausentes foram preenchidos por equações encadeadas (", tv_param("m"), " imputações de ",
    tv_param("iteracoes"), " iterações, semente ", tv_param("semente"), "), a partir de ",
    tv_enumeration(paste0("“", names(study$data), "”")), ". A regressão ", if (logistic) "logística" else "linear",
    " de “", study$outcome, "” foi ajustada em cada versão completa, e os resultados foram juntados pelas regras de ",
    "Rubin, com os graus de liberdade de Barnard e Rubin. ",
    if (is.null(study$shift)) {
      "A análise supõe que a ausência se explica pelos dados observados (MAR)."
    } else {
      paste0(
        "Como análise de sensibilidade, os valores imputados de “", study$outcome, "” foram deslocados em ",
        tv_number(tv_param("delta")), " desvio-padrão."
      )
    }
  )
}

MOST_COLUMNS <- 8

# The columns with most gaps, in the table's order.
with_most_gaps <- function(names, study) {
  gap <- colSums(is.na(study$data[names]))
  names[sort(utils::head(order(-gap), MOST_COLUMNS))]
}

cut_note <- function(names) {
  if (length(names) > MOST_COLUMNS) paste("Mostra as", MOST_COLUMNS, "colunas em que mais falta.")
}

# A line for each version: the mean and the spread of what was drawn in each round.
plot_convergence <- function(trace, study) {
  panels <- unlist(lapply(with_most_gaps(names(trace), study), function(name) {
    values <- study$data[[name]]
    if (is_category(values)) {
      last <- utils::tail(sort(unique(values)), 1)
      return(list(list(name = paste0("Fração de “", last, "” em ", name), lines = trace[[name]]$mean)))
    }
    list(
      list(name = paste("Média de", name), lines = trace[[name]]$mean),
      list(name = paste("DP de", name), lines = trace[[name]]$spread)
    )
  }), recursive = FALSE)
  panels <- Filter(function(panel) any(is.finite(panel$lines)), panels)
  note <- paste(
    "Valores imputados, uma linha por versão. As iterações bastaram quando as linhas se misturam, sem subir nem descer",
    "juntas."
  )
  in_panels("Convergência", length(panels), paste(c(note, cut_note(names(trace))), collapse = " "), function(i) {
    lines <- panels[[i]]$lines
    rounds <- nrow(lines)
    tv_frame(c(1, max(2, rounds)), range(lines, finite = TRUE), "Iteração", panels[[i]]$name)
    colours <- grDevices::adjustcolor(tv_palette(ncol(lines)), 0.6)
    graphics::matlines(seq_len(rounds), lines, lty = 1, lwd = 1, col = colours)
    if (rounds == 1) graphics::points(rep(1, ncol(lines)), lines, pch = 16, col = colours)
  })
}

# What was observed beside what was drawn: of numbers the share of people up to each value, of categories that of each.
plot_drawn <- function(versions, study) {
  names <- names(study$data)[colSums(is.na(study$data)) > 0]
  shown <- with_most_gaps(names, study)
  note <- paste(
    "Linha grossa: observados; linhas finas: imputados, uma por versão, ou uma só onde faltam menos de 10 valores.",
    "Eles podem diferir quando falta mais em certas pessoas. Degraus altos dizem que há poucas pessoas parecidas de",
    "quem tirar valores: tente a regressão bayesiana."
  )
  in_panels("Observados e imputados", length(shown), paste(c(note, cut_note(names)), collapse = " "), function(i) {
    values <- study$data[[shown[i]]]
    gap <- is.na(values)
    drawn <- lapply(versions, function(version) version[[shown[i]]][gap])
    if (sum(gap) < 10) drawn <- list(unlist(drawn))
    groups <- c(list(values[!gap]), drawn)
    if (is_category(values)) {
      at <- sort(unique(values))
      shares <- lapply(groups, function(some) tabulate(match(some, at), length(at)) / length(some))
      tv_frame(c(0.7, length(at) + 0.3), c(0, 1), shown[i], "Fração", seq_along(at), at)
      at <- seq_along(at)
    } else {
      at <- seq(min(unlist(groups)), max(unlist(groups)), length.out = 200)
      shares <- lapply(groups, function(some) findInterval(at, sort(some)) / length(some))
      tv_frame(range(at), c(0, 1), shown[i], "Fração até cada valor")
    }
    for (share in shares[-1]) {
      graphics::lines(at, share, col = grDevices::adjustcolor(tv_palette()[2], 0.6), lwd = 1)
    }
    graphics::lines(at, shares[[1]], col = tv_palette()[1], lwd = 3.5)
  })
}

# A plot of panels, two beside each other; "drawing" draws the i-th.
in_panels <- function(title, count, description, drawing) {
  across <- min(2, count)
  tv_plot(title, {
    graphics::par(mfrow = c(ceiling(count / across), across), cex = 0.8)
    for (i in seq_len(count)) drawing(i)
  }, description, width = if (across == 1) 7 else 10, height = 0.6 + 2.8 * ceiling(count / across))
}

tv_run(analysis())
