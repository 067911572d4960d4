#' id: centiloid-centaur
#' title: Escalas padronizadas de PET: Centiloid e CenTauR
#' summary: Converte o SUVR já calculado para a escala Centiloid (amiloide) ou CenTauR (tau), por
#'   uma reta cuja fonte você declara, e compara a conversão com um conjunto público de calibração,
#'   quando houver.
#' description: Unidade = a × SUVR + b ou, com âncoras, 100 × (SUVR − âncora 0) / (âncora 100 − âncora 0). É a mesma reta, e o registro a mostra nas duas formas.
#' O cartão não traz nenhum coeficiente: eles dependem do traçador, das regiões e do preparo, e vêm da publicação que você cita.
#' São escalas de pesquisa. O cartão não sugere nenhum ponto de corte, e nenhum valor diz o estado de uma pessoa.
#' category: imagem
#' inputs: table | 1 | 1 | Uma tabela com uma linha por participante e sessão e uma coluna com o
#'   SUVR
#' param: col_suvr | Coluna do SUVR | column |  | required=true, help=A única que entra no cálculo.
#' param: col_id | Coluna do participante e sessão | column |  | help=Passa para o resultado, para
#'   juntá-lo a outras tabelas. Não entra no cálculo.
#' param: escala | Escala | select | centiloid | options=centiloid:Centiloid (traçadores de
#'   amiloide), centaur:CenTauR (traçadores de tau), help=Só dá o nome à unidade; a conta é a mesma
#'   reta.
#' param: forma | Forma da equação | select | ancoras | options=ancoras:Duas âncoras: o SUVR que
#'   vale 0 e o que vale 100, linear:Coeficientes a e b, help=Como a fonte a publicou.
#' param: ancora_0 | SUVR que vale 0 | number |  | help=Média do grupo que a escala define como 0.
#'   Não tem valor padrão.
#' param: ancora_100 | SUVR que vale 100 | number |  | help=Média do grupo que a escala define como
#'   100. Não tem valor padrão.
#' param: coef_a | Inclinação a | number |  | help=De unidade = a × SUVR + b, como a fonte a
#'   publicou. Não tem valor padrão.
#' param: coef_b | Intercepto b | number |  | help=Em geral negativo. Não tem valor padrão.
#' param: fonte_equacao | Fonte da equação | string |  | required=true, help=Autor, ano e DOI dos
#'   coeficientes ou das âncoras. Vai por inteiro para o registro.
#' param: tracador | Traçador | string |  | help=Fica no registro, ao lado da equação.
#' param: regiao_referencia | Região de referência do SUVR | string |  | required=true, help=Por
#'   exemplo, cerebelo inteiro. Precisa ser a da equação.
#' param: voi_alvo | Região-alvo | select | outra | options=padrao:A padrão da escala, no espaço do
#'   participante, equivalente:Própria, já comparada com a padrão nestes dados, outra:Outra, ou não
#'   se sabe, help=De onde vem a região em que o SUVR foi medido. Com “outra”, o resultado é uma
#'   unidade local e não leva o nome da escala.
#' param: descricao_voi | Como a região-alvo foi definida | string |  | help=Atlas, rótulos, versão
#'   e como ela chegou ao espaço do participante.
#' param: pipeline | Preparo que deu o SUVR | string |  | required=true, help=Cartões usados,
#'   registro, suavização, correção de volume parcial. Outro preparo pede outra equação.
#' param: col_referencia_publicada | Coluna do valor publicado | column |  | help=O valor na escala
#'   que um conjunto público de calibração traz para cada caso. Onde está preenchida, o cartão
#'   compara.
#' param: criterio_estudo | Critério do seu estudo | string |  | help=O que você decidiu aceitar
#'   como concordância. Fica no registro com a data, ao lado dos números; o cartão não julga por
#'   ele.
#' tags: pet, amiloide, tau, centiloid, centaur, suvr
#' estimatedTime: alguns segundos
#' references: Klunk WE, Koeppe RA, Price JC, et al. The Centiloid Project: standardizing quantitative amyloid plaque estimation by PET. Alzheimer's & Dementia. 2015;11(1):1-15.
#' references: Villemagne VL, Leuzy A, Sanabria Bohorquez S, et al. CenTauR: Toward a universal scale and masks for standardizing tau imaging studies. Alzheimer's & Dementia: Diagnosis, Assessment & Disease Monitoring. 2023;15(3):e12454.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  data <- tv_read_measures(tv_file())
  data <- tv_without_codes(data, c(tv_columns(data, "col_suvr"), tv_columns(data, "col_referencia_publicada")))
  scale <- read_scale()
  suvr <- data[[tv_columns(data, "col_suvr", numeric = TRUE)]]
  known <- which(!is.na(suvr))
  if (length(known) == 0) tv_fail("A coluna “", tv_param("col_suvr"), "” não tem nenhum valor.")
  if (min(suvr[known]) <= 0) {
    tv_fail(
      "A coluna “", tv_param("col_suvr"), "” tem o valor ", tv_number(min(suvr[known])), ", e um SUVR é maior que 0. ",
      "Confira a coluna."
    )
  }
  # Without what the computer's rounding adds, equal values differ by 0.
  converted <- signif(scale$a * suvr + scale$b, 12)
  published <- tv_columns(data, "col_referencia_publicada", numeric = TRUE)
  comparison <- if (!is.null(published)) compare(converted, data[[published]], published)

  report(converted[known], length(suvr), scale, comparison)
  if (!is.null(comparison)) {
    tv_plot("Valor convertido e valor publicado", draw_comparison(comparison, scale$unit), width = 6, height = 6)
  }
  tv_plot(paste("Distribuição em", scale$unit), {
    tv_draw_histogram(converted[known], scale$unit, bars = 30, marks = c("0" = 0, "100" = 100), ylab = "Participantes e sessões")
  }, description = "0 e 100 são as âncoras da equação, não pontos de corte.")
  tv_table("Valores convertidos", result_table(data, converted, scale, published))
  if (!is.null(comparison)) tv_table("Comparação com os valores publicados", comparison$table)
  tv_table("Registro da conversão", record(scale))
}

# The line as slope and intercept and as anchors, and the unit to which it leads.
read_scale <- function() {
  anchors <- tv_param("forma") == "ancoras"
  names <- if (anchors) c("ancora_0", "ancora_100") else c("coef_a", "coef_b")
  given <- lapply(names, tv_param)
  if (any(lengths(given) == 0)) {
    tv_fail(
      "A equação não está completa: preencha ",
      if (anchors) "“SUVR que vale 0” e “SUVR que vale 100”" else "“Inclinação a” e “Intercepto b”",
      " com os números da fonte que você cita."
    )
  }
  first <- given[[1]]
  second <- given[[2]]
  if (anchors && first == second) tv_fail("Os SUVR que valem 0 e 100 são iguais, e assim não há reta. Confira os números na fonte.")
  if (!anchors && first == 0) tv_fail("A inclinação a é 0, e assim todos teriam o mesmo valor. Confira o número na fonte.")
  a <- if (anchors) 100 / (second - first) else first
  b <- if (anchors) -a * first else second
  if (a < 0) {
    tv_warn("Com esta equação, quem tem mais captação fica com o valor menor. Confira se os números não estão trocados.")
  }
  # A region of one's own gives numbers that look like the scale's and can't be compared with them.
  local <- tv_param("voi_alvo") == "outra"
  unit <- if (local) "Unidade local" else c(centiloid = "Centiloid", centaur = "CenTauR")[[tv_param("escala")]]
  list(a = a, b = b, zero = -b / a, hundred = (100 - b) / a, unit = unit, local = local)
}

compare <- function(converted, published, column) {
  both <- which(!is.na(converted) & !is.na(published))
  if (length(both) == 0) {
    tv_warn("Nenhuma linha tem SUVR e um valor em “", column, "”: não houve comparação.")
    return(NULL)
  }
  x <- published[both]
  y <- converted[both]
  away <- y - x
  # A line needs values that differ.
  line <- if (length(x) > 2 && stats::sd(x) > 0) stats::lm.fit(cbind(1, x), y)$coefficients else c(NA, NA)
  largest <- away[which.max(abs(away))]
  table <- data.frame(
    Casos = length(x), `Viés (convertido − publicado)` = mean(away), `Maior diferença` = largest, `Inclinação da reta` = line[[2]],
    `Intercepto da reta` = line[[1]], `R²` = if (is.na(line[[2]])) NA else stats::cor(x, y)^2, check.names = FALSE
  )
  list(x = x, y = y, line = line, table = table)
}

report <- function(values, rows, scale, comparison) {
  tv_metric("Mediana", stats::median(values), scale$unit)
  tv_metric("Menor valor", min(values), scale$unit)
  tv_metric("Maior valor", max(values), scale$unit)
  found <- comparison$table
  if (!is.null(found)) {
    tv_metric("Viés frente ao publicado", found[[2]], scale$unit)
    tv_metric("Maior diferença do publicado", found[[3]], scale$unit)
    tv_metric("Inclinação da reta frente ao publicado", found[[4]])
    tv_metric("R² frente ao publicado", found[[6]])
  }
  tv_metric("Linhas convertidas", length(values), description = tv_out_of(length(values), rows))
  tv_text("Resultado", c(
    paste0(
      tv_counted(length(values), "linha convertida", "linhas convertidas"), " por ", equation(scale), " (fonte: ",
      tv_param("fonte_equacao"), "). Os valores vão de ", tv_number(min(values)), " a ", tv_number(max(values)), ", com mediana ",
      tv_number(stats::median(values)), ".", if (length(values) < rows) paste0(" Sem SUVR: ", rows - length(values), ".")
    ),
    if (scale$local) LOCAL,
    if (!is.null(found)) tell_agreement(found),
    "É uma escala de pesquisa: nenhum valor, por si, diz o estado de uma pessoa."
  ))
}

tell_agreement <- function(found) {
  bias <- found[[2]]
  paste0(
    "Frente aos valores publicados de ", tv_counted(found$Casos, "caso", "casos"), ", a conversão dá em média ",
    tv_number(abs(bias)), if (bias < 0) " a menos" else " a mais", ", e a maior diferença é de ", tv_number(found[[3]]), ".",
    if (!is.na(found[[4]])) {
      paste0(
        " A reta dos pontos é convertido = ", tv_number(found[[4]]), " × publicado ", signed(found[[5]], 3), ", com R² de ",
        tv_number(found[[6]], 4), ". O R² só diz que os pontos estão numa reta; para que os valores concordem, ela precisa ter ",
        "inclinação 1 e intercepto 0."
      )
    }
  )
}

LOCAL <- paste(
  "A região-alvo não é a padrão nem foi comparada com ela: o resultado é uma unidade local, que não se compara com a de outros",
  "estudos."
)

signed <- function(number, digits = 6) paste(if (number < 0) "\u2212" else "+", tv_number(abs(number), digits))

equation <- function(scale) paste0(scale$unit, " = ", tv_number(scale$a, 6), " × SUVR ", signed(scale$b))

draw_comparison <- function(comparison, unit) {
  ends <- range(comparison$x, comparison$y)
  tv_legend(c("Igualdade", "Reta dos pontos"), c("grey50", tv_palette(2)[2]), lty = 2:1)
  tv_frame(ends, ends, "Valor publicado", paste0("Valor convertido (", unit, ")"))
  graphics::abline(0, 1, lty = 2, col = "grey50")
  if (!anyNA(comparison$line)) graphics::lines(ends, comparison$line[[1]] + comparison$line[[2]] * ends, col = tv_palette(2)[2])
  graphics::points(comparison$x, comparison$y, pch = 16, col = grDevices::adjustcolor(tv_palette(1), 0.6))
}

result_table <- function(data, converted, scale, published) {
  id <- tv_columns(data, "col_id")
  again <- if (!is.null(id)) unique(data[[id]][duplicated(data[[id]]) & !is.na(data[[id]])])
  if (length(again)) tv_warn("“", id, "” tem valores repetidos, e assim não serve para juntar tabelas: ", tv_listed(again, 5), ".")
  results <- list(converted)
  names(results) <- scale$unit
  if (!is.null(published)) {
    results$Publicado <- data[[published]]
    results$Diferença <- converted - data[[published]]
  }
  table <- c(data[unique(c(id, tv_param("col_suvr")))], results)
  names(table) <- make.unique(names(table), " ")
  as.data.frame(table, optional = TRUE)
}

record <- function(scale) {
  told <- function(name) if (is.null(tv_param(name))) "não declarado" else tv_param(name)
  ends <- tv_number(c(scale$zero, scale$hundred), 6)
  criterion <- tv_param("criterio_estudo")
  rows <- c(
    Unidade = scale$unit, Equação = equation(scale),
    "A mesma, com âncoras" = paste0(scale$unit, " = 100 × (SUVR − ", ends[1], ") / (", ends[2], " − ", ends[1], ")"),
    "Fonte da equação" = tv_param("fonte_equacao"), Traçador = told("tracador"),
    "Região de referência" = tv_param("regiao_referencia"), "Região-alvo" = REGIONS[[tv_param("voi_alvo")]],
    "Definição da região-alvo" = told("descricao_voi"), "Preparo do SUVR" = tv_param("pipeline"),
    Comparabilidade = if (scale$local) LOCAL, "Critério do estudo" = criterion,
    "Data do critério" = if (!is.null(criterion)) paste(format(Sys.Date(), "%d/%m/%Y"), "(decisão de quem analisa)")
  )
  data.frame(Item = names(rows), Valor = unname(rows))
}

REGIONS <- c(
  padrao = "a padrão da escala, no espaço do participante", equivalente = "própria, comparada com a padrão neste conjunto de dados",
  outra = "outra, ou não declarada"
)

tv_run(analysis())
