#' id: multiplicidade
#' title: Corrigir uma lista de p-valores
#' summary: Faz a correção para comparações múltiplas de uma lista de p-valores de qualquer origem,
#'   também de análises feitas fora do aplicativo, por sete procedimentos lado a lado (como
#'   Bonferroni, Holm e FDR), com o erro que cada um controla e quantas descobertas sustenta.
#' description: A lista precisa ter todos os testes feitos, e não só os que deram certo: tirar os outros antes anula a correção.
#' Escolha o procedimento antes de ver esta tabela. Ficar com aquele que aponta mais descobertas também é uma comparação múltipla.
#' category: estatistica
#' inputs: table | 0 | 1 | Opcional: tabela CSV ou TSV com uma coluna de p-valores
#' param: fonte | Origem dos p-valores | select | coluna | options=coluna:Coluna da tabela, lista:Lista
#'   digitada, help=Uma coluna da tabela de entrada ou uma lista digitada.
#' param: coluna_p | Coluna dos p-valores | column |  | help=Coluna com valores entre 0 e 1;
#'   “<0,001” conta como 0,001. Linhas sem valor ou com valor fora dessa faixa são descartadas, e o
#'   resultado diz quantas foram.
#' param: coluna_rotulo | Coluna com o nome de cada teste | column |  | help=Opcional: região,
#'   desfecho ou contraste. Sem ela os testes são numerados na ordem da tabela.
#' param: lista_p | Lista de p-valores | string |  | help=Usada só quando a origem é a lista
#'   digitada. Separe os valores por vírgula, ponto e vírgula ou espaço; vírgula decimal e notação
#'   científica (1e-4) são aceitas.
#' param: alfa | Alfa | number | 0.05 | min=0.0001, max=0.5, step=0.01, help=Nível em que cada
#'   procedimento decide. O mesmo número diz coisas diferentes: a chance de haver algum falso
#'   positivo ou a proporção esperada deles entre as descobertas.
#' param: lambda_storey | Lambda de Storey | number | 0.5 | min=0.05, max=0.95, step=0.05,
#'   help=Corte a partir do qual os p-valores altos servem para estimar a fração de hipóteses nulas
#'   verdadeiras. Com poucos testes a estimativa é instável, e o resultado avisa. Fonte: Storey,
#'   Taylor & Siegmund (2004).
#' param: ordenar | Ordenar pelo p-valor | boolean | true | help=Desligue para manter a ordem da
#'   tabela quando ela tem significado, como regiões de um atlas ou momentos do protocolo.
#' tags: múltiplas comparações, FDR, Bonferroni, Holm, valor de p
#' estimatedTime: poucos segundos
#' references: Holm S. A simple sequentially rejective multiple test procedure. Scand J Stat. 1979;6(2):65-70.
#' references: Hochberg Y. A sharper Bonferroni procedure for multiple tests of significance. Biometrika. 1988;75(4):800-802.
#' references: Hommel G. A stagewise rejective multiple test procedure based on a modified Bonferroni test. Biometrika. 1988;75(2):383-386.
#' references: Benjamini Y, Hochberg Y. Controlling the false discovery rate: a practical and powerful approach to multiple testing. J R Stat Soc B. 1995;57(1):289-300.
#' references: Benjamini Y, Yekutieli D. The control of the false discovery rate in multiple testing under dependency. Ann Stat. 2001;29(4):1165-1188.
#' references: Storey JD, Taylor JE, Siegmund D. Strong control, conservative point estimation and simultaneous conservative consistency of false discovery rates: a unified approach. J R Stat Soc B. 2004;66(1):187-205.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tests <- if (tv_param("fonte") == "lista") typed_values() else column_values()
  alpha <- tv_param("alfa")
  lambda <- tv_param("lambda_storey")
  if (tv_param("ordenar")) tests <- tests[order(tests$p), ]
  tv_log("Corrigindo ", nrow(tests), " p-valores por sete procedimentos.")

  adjusted <- vapply(PROCEDURES$method, function(method) {
    if (method == "storey") storey(tests$p, lambda) else stats::p.adjust(tests$p, method)
  }, tests$p)
  adjusted <- matrix(adjusted, nrow(tests), dimnames = list(tests$test, PROCEDURES$name))
  found <- colSums(adjusted <= alpha)
  # The standard error of the estimated fraction of true null hypotheses, when all of them are.
  if (sqrt(lambda / (1 - lambda) / nrow(tests)) > 0.1) {
    tv_warn(
      "Com ", nrow(tests),
      " testes o procedimento de Storey é instável: ele estima dos p-valores altos a fração de ",
      "hipóteses nulas verdadeiras. Confie mais nos outros."
    )
  }

  tv_metric(
    "Descobertas com Holm", found[["Holm"]], description = "controla a chance de algum falso positivo"
  )
  tv_metric(
    "Descobertas com Benjamini-Hochberg", found[["Benjamini-Hochberg"]],
    description = "controla a proporção de falsos positivos"
  )
  tv_metric("Testes", nrow(tests))
  tv_text("Resultado", report(tests, found, alpha))
  tv_table("Procedimentos", data.frame(
    Procedimento = PROCEDURES$name, `Erro controlado` = PROCEDURES$error, `Vale quando` = PROCEDURES$holds,
    Descobertas = found, check.names = FALSE
  ))
  tv_table("P-valores ajustados", data.frame(
    Teste = tests$test, `p original` = tests$p, adjusted, check.names = FALSE
  ))
  tv_plot_rows(
    "Testes que resistem a cada correção", -tests$p, "os testes de menor p", width = 10,
    function(i) draw(tests$p[i], adjusted[i, , drop = FALSE], alpha)
  )
}

PROCEDURES <- data.frame(
  method = c("bonferroni", "holm", "hochberg", "hommel", "BH", "BY", "storey"),
  name = c("Bonferroni", "Holm", "Hochberg", "Hommel", "Benjamini-Hochberg", "Benjamini-Yekutieli", "Storey"),
  error = rep(c("algum falso positivo (FWER)", "proporção de falsos positivos (FDR)"), c(4, 3)),
  holds = c(
    "sempre", "sempre", rep("os testes são independentes ou se associam no mesmo sentido", 3), "sempre",
    "os testes são independentes"
  )
)

column_values <- function() {
  if (length(tv_files()) == 0) {
    tv_fail("Escolha a tabela com os p-valores, ou mude a origem para “Lista digitada”, e execute de novo.")
  }
  data <- tv_read_table(tv_file())
  column <- tv_columns(data, "coluna_p")
  if (!is.null(column) && !is.numeric(data[[column]])) data[[column]] <- published_values(data[[column]])
  tv_columns(data, "coluna_p", numeric = TRUE)
  if (is.null(column)) tv_fail("Escolha a coluna dos p-valores e execute de novo.")
  names <- tv_columns(data, "coluna_rotulo")
  label <- if (is.null(names)) seq_len(nrow(data)) else as.character(data[[names]])
  p <- data[[column]]
  valid <- !is.na(p) & p >= 0 & p <= 1
  if (!any(valid)) {
    tv_fail("A coluna “", column, "” não tem nenhum valor entre 0 e 1. Escolha a coluna dos p-valores.")
  }
  if (!all(valid)) {
    tv_warn(
      "Linhas descartadas por não terem um p-valor entre 0 e 1 em “", column, "”: ", sum(!valid), " de ",
      length(p), "."
    )
  }
  data.frame(test = ifelse(is.na(label), paste("linha", seq_along(p)), label), p = p)[valid, ]
}

# What published tables write before a p value.
BEFORE <- "[pP]?\\s*[<\u2264=]+\\s*(?=[0-9.])"

# "<0,001", "p = .03" and "0,04*" as numbers; as texts where others stand among them.
published_values <- function(texts) {
  numbers <- gsub("[*†‡\\s]+$", "", sub(paste0("^", BEFORE), "", texts, perl = TRUE), perl = TRUE)
  numbers <- sub(",", ".", numbers, fixed = TRUE)
  other <- !is.na(texts) & !grepl("^[0-9]*\\.?[0-9]+([eE]-?[0-9]+)?$", numbers)
  if (any(other)) return(ifelse(other, texts, numbers))
  tell_limits(sum(grepl("[<\u2264]", texts)))
  as.numeric(numbers)
}

tell_limits <- function(count) {
  if (count == 0) return(invisible())
  tv_warn_first(
    "P-valores dados só como limite, como “<0,001”, contaram como o próprio limite: ", count, ". Os ajustados deles são no máximo ",
    "os que aparecem."
  )
}

# With a decimal point anywhere commas only separate; else a comma between digits is the decimal mark.
typed_values <- function() {
  text <- tv_param("lista_p")
  if (is.null(text)) tv_fail("Digite os p-valores na lista e execute de novo.")
  tell_limits(lengths(regmatches(text, gregexpr("[<\u2264]", text))))
  text <- gsub(BEFORE, "", text, perl = TRUE)
  digits <- if (grepl(".", text, fixed = TRUE)) "\\d*\\.?\\d+" else "\\d+,\\d+|\\d+"
  number <- paste0("(?<![\\w.])(", digits, ")([eE][+-]?\\d+)?(?![\\w.])")
  found <- regmatches(text, gregexpr(number, text, perl = TRUE))[[1]]
  p <- as.numeric(sub(",", ".", found, fixed = TRUE))
  others <- regmatches(text, gregexpr(number, text, perl = TRUE), invert = TRUE)[[1]]
  others <- gsub("[,;\\s]+", "", others, perl = TRUE)
  wrong <- c(others[nzchar(others)], found[p > 1])
  if (length(wrong) || length(p) == 0) {
    tv_fail(
      "A lista tem “", c(wrong, text)[1],
      "”, que não é um p-valor entre 0 e 1. Escreva-a como em “0,01; 0,2; 1e-4” ",
      "e execute de novo."
    )
  }
  data.frame(test = seq_along(p), p = p)
}

# q values, with the estimate of the true null hypotheses that holds for few tests too: it is never 0.
storey <- function(p, lambda) {
  null <- min(1, (sum(p > lambda) + 1) / (length(p) * (1 - lambda)))
  ifelse(p > lambda, 1, null * stats::p.adjust(p, "BH"))
}

report <- function(tests, found, alpha) {
  percent <- tv_number(100 * alpha)
  c(
    paste0(
      "Testes com p até ", tv_number(alpha), " sem correção: ", sum(tests$p <= alpha), " de ", nrow(tests),
      ". Se nenhum efeito existisse, o acaso daria cerca de ", tv_number(alpha * nrow(tests), 2), "."
    ),
    paste0(
      "Descobertas por Holm: ", found[["Holm"]], ", com no máximo ", percent,
      "% de chance de haver algum falso positivo entre elas."
    ),
    paste0(
      "Descobertas por Benjamini-Hochberg: ", found[["Benjamini-Hochberg"]], ", das quais no máximo ", percent,
      "% devem ser falsas, em média."
    )
  )
}

draw <- function(p, adjusted, alpha) {
  values <- cbind(`p original` = p, adjusted)
  text <- ifelse(values < 0.001, "< 0,001", format(round(values, 3), nsmall = 3, decimal.mark = ","))
  kept <- values <= alpha
  colours <- ifelse(kept, tv_palette()[1], "#f1f4f8")
  colours[, 1] <- ifelse(kept[, 1], "#b7c2d0", "#f1f4f8")
  colnames(colours) <- sub("-", "-\n", colnames(values), fixed = TRUE)
  tv_draw_cells(colours, text, paste("Em cor: p até", tv_number(alpha)), strong = kept)
}

tv_run(analysis())
