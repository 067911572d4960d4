#' id: diagnostico-de-lote
#' title: Diagnóstico do efeito de lote entre sítios
#' summary: Mede quanto o sítio ou o aparelho desloca cada medida (efeito de sítio ou de scanner),
#'   testa se ele já prevê o efeito de interesse e responde se vale a pena harmonizar, também
#'   quando a resposta é não.
#' description: Cada medida é comparada entre os sítios depois de descontar as covariáveis e o efeito de interesse: no nível (teste F e eta² parcial) e na dispersão (Brown-Forsythe). A harmonização é indicada quando algum desses testes passa pela correção e o sítio não está confundido com o efeito de interesse. Se há sítios bem menores que outros, sorteios das linhas entre eles também precisam mostrar que um p tão baixo é raro.
#' O registro em JSON pode acompanhar a tabela no cartão de harmonização, que confere se os dois são do mesmo estudo.
#' category: estatistica
#' inputs: table | 1 | 1 | Tabela CSV ou TSV com uma linha por observação, a coluna do sítio e as
#'   colunas das medidas
#' param: col_sitio | Coluna do sítio | column |  | help=Sítio, aparelho, protocolo de aquisição ou lote:
#'   define os grupos comparados. Vazia, o cartão reconhece site, sitio, centro, center, scanner,
#'   tomografo, manufacturer, lote ou batch.
#' param: col_efeito | Efeito de interesse | column |  | help=O que a pesquisa quer medir: grupo,
#'   condição, idade ou escore. O cartão testa se o sítio já o prevê. Sem esta coluna o teste não é
#'   feito e fica registrado como ponto em aberto.
#' param: covariaveis | Covariáveis | columns |  | help=Idade, sexo, escolaridade, volume
#'   intracraniano. Entram antes do sítio, e o efeito de lote é o que resta depois delas.
#' param: medidas | Medidas | columns |  | help=Vazia, entram todas as colunas numéricas que não
#'   são o sítio, o efeito, o participante, uma covariável ou um código.
#' param: col_participante | Participante | column |  | help=Identificador de quem foi examinado.
#'   Serve para contar pessoas além de linhas e para avisar quando há medidas repetidas, que os
#'   testes tratam como independentes.
#' param: correcao | Correção dos valores de p | select | bh | options=bh:Benjamini-Hochberg (FDR), bonferroni:Bonferroni, holm:Holm, nenhuma:Nenhuma,
#'   help=Cada medida tem dois testes, o do nível e o da dispersão, e a correção conta todos.
#'   Benjamini-Hochberg controla a proporção de falsos positivos; Holm e Bonferroni, a chance de
#'   qualquer um.
#' param: alfa | Nível de significância | number | 0.05 | min=0.001, max=0.2, step=0.001,
#'   help=Serve só para contar as medidas abaixo dele depois da correção. Não muda nenhum número
#'   calculado.
#' param: limiar_aviso | Confundimento que pede aviso | number | 0.1 | min=0, max=0.9, step=0.01,
#'   help=Fração do efeito de interesse explicada pelo sítio. A partir dela o desenho conta como
#'   parcialmente confundido: a harmonização roda e declara que os dois efeitos são difíceis de
#'   separar. É uma convenção, comum aos dois cartões.
#' param: limiar_bloqueio | Confundimento que impede harmonizar | number | 0.5 | min=0.05, max=0.9,
#'   step=0.01, help=A partir desta fração o cartão de harmonização recusa a tabela. Com 0,5,
#'   separar o efeito do sítio já dobra a variância da estimativa. É uma convenção, e o valor usado
#'   fica no relatório.
#' param: min_por_sitio | Mínimo de observações por sítio | integer | 10 | min=2, max=1000,
#'   help=Sítios com menos observações são contados e assinalados.
#' param: max_graficos | Medidas no painel | integer | 6 | min=1, max=24, help=Quantas medidas
#'   aparecem no painel de distribuição por sítio, a começar pelas de maior eta² parcial. A tabela
#'   traz todas.
#' tags: sítio, scanner, lote, multicêntrico, harmonização, ComBat, confundimento, tabela
#' estimatedTime: poucos segundos
#' references: Johnson WE, Li C, Rabinovic A. Adjusting batch effects in microarray expression data using empirical Bayes methods. Biostatistics. 2007;8(1):118-127.
#' references: Bergsma W. A bias-correction for Cramér's V and Tschuprow's T. J Korean Stat Soc. 2013;42(3):323-328.
#' references: Brown MB, Forsythe AB. Robust tests for the equality of variances. J Am Stat Assoc. 1974;69(346):364-367.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  study <- tv_site_study(tv_read_measures(tv_file()), repeated = paste(
    ", e os testes tratam as linhas da mesma pessoa como independentes: os valores de p saem pequenos demais, e a harmonização",
    "parece necessária mais vezes do que é. Deixe uma linha por pessoa e execute de novo."
  ))
  confounding <- confounding_of(study)
  tv_log(
    "Comparando ", ncol(study$measures), " medidas de ", length(study$rows), " linhas entre ", nlevels(study$site),
    " sítios."
  )
  warn_of_design(study)

  # Where the site says nearly all of the effect, a model with both would leave nothing of either.
  preserved <- cbind(study$covariates, if (!confounding$blocked) study$wanted)
  tests <- tv_site_tests(study$measures, study$site, preserved)
  if (anyNA(tests$p)) {
    tv_warn(
      "Medidas sem teste, porque faltam valores demais nelas: ", sum(is.na(tests$p)), ". Elas não contam na resposta."
    )
  }
  method <- c(bh = "BH", bonferroni = "bonferroni", holm = "holm", nenhuma = "none")[[tv_param("correcao")]]
  corrected <- matrix(stats::p.adjust(c(tests$p, tests$p_spread), method), ncol = 2)
  order <- order(-tests$eta, tests$p)
  below <- corrected < tv_param("alfa")
  found <- list(
    measures = ncol(study$measures), level = sum(below[, 1], na.rm = TRUE), spread = sum(below[, 2], na.rm = TRUE),
    any = sum(rowSums(below, na.rm = TRUE) > 0), eta = stats::median(tests$eta, na.rm = TRUE),
    compared = !all(is.na(tests$p_spread)), tests = sum(!is.na(corrected))
  )
  uneven <- max(tabulate(study$site)) > 2 * min(tabulate(study$site))
  if (found$any && uneven && !confounding$blocked && method != "none") {
    found$chance <- chance_of_finding(study, preserved, method)
    if (found$chance > tv_param("alfa")) found[c("any", "doubtful")] <- c(0, found$any)
  }
  answer <- if (confounding$blocked) "recusada" else if (found$any) "indicada" else "não indicada"

  rows <- tv_site_rows(study)
  tv_metric("Harmonização", answer, description = if (rows != study$total) paste(rows, "de", study$total, "linhas"))
  tv_metric(
    "Medidas que mudam com o sítio", found$any,
    description = paste0(
      "de ", found$measures, "; ", parts_of(found), if (!is.null(found$doubtful)) ", mas sorteios dão p tão baixos"
    )
  )
  tv_metric("Eta² parcial mediano do sítio", found$eta)
  if (!is.null(confounding$share)) {
    tv_metric("Efeito de interesse explicado pelo sítio", 100 * confounding$share, "%", confounding$name)
  }
  tv_text("Resultado", report(study, confounding, found, answer))
  tv_text("Para a seção de métodos", methods(study, confounding, found))

  effects <- tests[order, ]
  names <- colnames(study$measures)[order]
  tv_plot_rows("Efeito do sítio em cada medida", effects$eta, "as medidas de maior efeito", function(shown) {
    part <- effects[shown, ]
    limits <- vapply(shown, function(i) interval_of(effects[i, ]), c(low = 0, high = 0))
    tv_draw_intervals(names[shown], part$eta, limits["low", ], limits["high", ], "Eta² parcial do sítio (IC 95%)", 0)
  })
  tv_plot_sites(
    "Distribuição por sítio", study$measures[, order, drop = FALSE], study$site, most = tv_param("max_graficos")
  )
  table <- data.frame(
    Medida = names, Linhas = colSums(!is.na(study$measures))[order], `Eta² parcial` = effects$eta, F = effects$f,
    `Graus de liberdade` = effects$df, `Graus de liberdade do erro` = effects$df_error, p = effects$p,
    `p corrigido` = corrected[order, 1], `Razão entre desvios-padrão` = effects$spread,
    `p da dispersão` = effects$p_spread, `p da dispersão corrigido` = corrected[order, 2], check.names = FALSE
  )
  if (method == "none") table <- table[!grepl("corrigido", names(table))]
  tv_table("Efeito do sítio", table, paste(
    tv_site_model(study, !confounding$blocked),
    "A razão é a do sítio de maior desvio-padrão para o de menor, depois das covariáveis, entre os que têm pelo menos",
    tv_least_for_spread, "linhas."
  ))
  tv_table("Sítios", tv_site_summary(study, tv_param("min_por_sitio")))
  write_record(study, confounding, found, answer)
}

# In small sites beside large ones a few extreme values seem to be the site's doing, and of many measures some have such values. So a
# finding has to be stronger than what chance gives: the share of drawings of the rows among the sites that bring a p as low.
chance_of_finding <- function(study, preserved, method) {
  tv_log("Sorteando as linhas entre os sítios, para ver se o acaso dá valores de p tão baixos.")
  strongest <- function(site) {
    tests <- tv_site_tests(study$measures, site, preserved)
    -min(stats::p.adjust(c(tests$p, tests$p_spread), method), na.rm = TRUE)
  }
  tv_permutation_test(strongest, study$site, sample, shuffles(), seed = 1)$p
}

# Enough to tell a share as small as the level, and no more: with gaps, a hundred drawings of many measures take half a minute.
shuffles <- function() max(100, round(1 / tv_param("alfa"))) - 1

# How much of the effect the site tells, and what follows from it.
confounding_of <- function(study) {
  limits <- tv_site_limits()
  if (is.null(study$effect)) return(list(state = "não avaliado", blocked = FALSE))
  found <- tv_confounding(study$site, study$effect)
  found$state <- c("livre", "parcial", "bloqueado")[1 + (found$share >= limits$warn) + (found$share >= limits$block)]
  found$blocked <- found$state == "bloqueado"
  found
}

warn_of_design <- function(study) {
  n <- tabulate(study$site)
  small <- n < tv_param("min_por_sitio")
  if (any(small)) {
    tv_warn(
      "Sítios com menos de ", tv_param("min_por_sitio"), " observações: ",
      tv_enumeration(paste0(levels(study$site), " (", n, ")")[small]), "."
    )
  }
}

interval_of <- function(test) {
  if (is.na(test$f)) c(low = NA, high = NA) else tv_eta_squared(test$f, test$df, test$df_error)[c("low", "high")]
}

report <- function(study, confounding, found, answer) {
  percent <- function(share) paste0(tv_number(100 * share, 2), "%")
  effect <- study$columns$effect
  c(
    study$note,
    switch(answer,
      recusada = paste0(
        "Não harmonize esta tabela: o sítio já explica ", percent(confounding$share), " de “", effect,
        "”, e os efeitos dos dois não se separam com segurança."
      ),
      indicada = paste0(
        "Vale a pena harmonizar: ", found$any, " de ", found$measures, " medidas ", if (tv_param("correcao") == "nenhuma") {
          paste0("têm p abaixo de ", tv_number(tv_param("alfa")), " sem correção")
        } else {
          "mudam com o sítio"
        }, " (", parts_of(found), ")."
      ),
      if (!is.null(found$doubtful)) {
        paste0(
          "Não há indicação para harmonizar: ", found$doubtful, " de ", found$measures, " medidas têm p baixo (", parts_of(found), "), mas em ",
          percent(found$chance), " dos sorteios das linhas entre os sítios saiu um p tão baixo. Veja se isso vem de poucos valores extremos."
        )
      } else {
        "Não há indicação para harmonizar: não se mostrou que alguma medida mude com o sítio."
      }
    ),
    if (answer == "não indicada") {
      "Isso não quer dizer que os sítios são iguais: com poucas linhas, um efeito pode escapar."
    },
    if (answer == "indicada" && tv_param("correcao") == "nenhuma") {
      paste0(
        "Sem correção, o acaso sozinho faria uns ", tv_number(found$tests * tv_param("alfa")), " de ", found$tests,
        " testes ficarem abaixo de ", tv_number(tv_param("alfa")), "."
      )
    },
    switch(confounding$state,
      "não avaliado" = paste(
        "Ponto em aberto: sem a coluna do efeito de interesse, não se sabe se o sítio o prevê. Confira isso antes de",
        "harmonizar."
      ),
      parcial = paste0(
        "O desenho está parcialmente confundido: o sítio explica ", percent(confounding$share), " de “", effect, "” (",
        confounding$name, "). Os efeitos dos dois são difíceis de separar."
      ),
      livre = paste0(
        "O sítio explica ", percent(confounding$share), " de “", effect, "” (", confounding$name,
        "), abaixo do limiar de ", percent(tv_param("limiar_aviso")), "."
      ),
      bloqueado = paste0(
        "O limiar usado é de ", percent(tv_param("limiar_bloqueio")), " (", confounding$name, "). Só dados em que os ",
        "sítios tenham todos os valores de “", effect, "” separam os dois."
      )
    ),
    if (!found$compared) {
      paste0(
        "Só o nível foi comparado: para a dispersão são precisos dois sítios com pelo menos ", tv_least_for_spread, " linhas."
      )
    }
  )
}

parts_of <- function(found) paste0("no nível ", found$level, if (found$compared) paste0(", na dispersão ", found$spread))

methods <- function(study, confounding, found) {
  before <- c(study$columns$covariates, if (!confounding$blocked) study$columns$effect)
  correction <- c(
    bh = "com correção de Benjamini-Hochberg entre todos os testes", bonferroni = "com correção de Bonferroni entre todos os testes",
    holm = "com correção de Holm entre todos os testes", nenhuma = "sem correção dos valores de p"
  )[[tv_param("correcao")]]
  paste0(
    "O efeito de sítio (", nlevels(study$site), " sítios, ", tv_site_rows(study), " observações de cada medida) foi avaliado em cada ",
    "medida por um modelo linear", if (length(before)) paste0(" com ", tv_enumeration(before), " antes do sítio"),
    " (teste F, eta² parcial)", if (found$compared) " e, na dispersão, pelo teste de Brown-Forsythe sobre os resíduos", ", ", correction, ".",
    if (!is.null(found$chance)) {
      paste0(" O menor valor de p foi comparado com os de ", shuffles(), " sorteios das linhas entre os sítios (", tv_p(found$chance), ").")
    },
    if (!is.null(confounding$share)) {
      paste0(
        " O confundimento entre sítio e ", study$columns$effect, " foi medido por ", confounding$name, " = ",
        tv_number(confounding$share), "."
      )
    }
  )
}

write_record <- function(study, confounding, found, answer) {
  record <- list(
    registro = "diagnostico-de-lote", tabela = tv_table_mark(tv_file()), col_sitio = study$columns$site,
    col_efeito = study$columns$effect, covariaveis = I(as.character(study$columns$covariates)),
    medidas = I(colnames(study$measures)), linhas_usadas = length(study$rows),
    confundimento = c(
      confounding[c("state", "name", "share")],
      list(aviso = tv_param("limiar_aviso"), bloqueio = tv_param("limiar_bloqueio"))
    ),
    medidas_que_mudam = found$any, alfa = tv_param("alfa"), correcao = tv_param("correcao"), harmonizacao = answer,
    pontos_em_aberto = I(if (is.null(study$effect)) "confundimento não avaliado" else character(0))
  )
  names(record$confundimento)[1:3] <- c("situacao", "definicao", "fracao")
  path <- file.path(tv_out_dir(), "diagnostico-de-lote.json")
  tv_write_file(path, tv_to_json(Filter(Negate(is.null), record)))
  tv_save_file("Registro do diagnóstico", path, "Escolha-o junto com a tabela no cartão de harmonização.")
}

tv_run(analysis())
