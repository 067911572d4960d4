#' id: escore-visual
#' title: Escores visuais por avaliador: formulário, conferência e empilhamento
#' summary: Emite o formulário em branco de uma escala visual publicada (Fazekas, MTA, ARWMC,
#'   STRIVE), confere item por item o formulário preenchido e monta as tabelas que o cartão de
#'   concordância lê.
#' description: O cartão registra o que os avaliadores marcaram e não interpreta nenhuma marcação: não há pontos de corte por idade nem diagnóstico.
#' Comece com “Emitir o formulário” e a lista de exames. Depois de preenchido, o mesmo arquivo volta em “Conferir”.
#' category: qualidade
#' inputs: table | 1 | 1 | A lista de exames a avaliar ou o formulário preenchido (CSV ou TSV)
#' param: acao | O que fazer | select | formulario | options=formulario:Emitir o formulário em
#'   branco, conferir:Conferir um formulário preenchido, help=Emitir dá um formulário em branco com
#'   uma linha por exame, avaliador e item. Conferir aponta cada valor que a escala não admite, com
#'   a linha e a coluna.
#' param: escala | Escala | select | fazekas | options=fazekas:Fazekas: hiperintensidades (0 a 3), arwmc:ARWMC:
#'   substância branca em dez regiões (0 a 3), mta:MTA: atrofia temporal medial (0 a 4 por lado), strive:STRIVE:
#'   doença de pequenos vasos (presença e contagem), personalizada:Itens definidos por você,
#'   help=Define os itens e os valores admitidos. Trocá-la depois de preencher o formulário
#'   invalida a conferência, porque os códigos dos itens são outros.
#' param: itens_personalizados | Itens próprios | string |  | help=Separados por ponto e vírgula,
#'   cada um como código:nome:valores, com os valores entre vírgulas, como mov:Movimento:0,1,2; les:Lesões:contagem.
#'   A palavra contagem no lugar dos valores admite qualquer número inteiro.
#' param: col_unidade | Coluna do que se avalia | column |  | required=true, help=Participante,
#'   exame ou imagem: uma linha do formulário e, depois, a unidade da concordância.
#' param: col_sessao | Coluna da sessão | column |  | help=Opcional. Com ela, cada sessão de um
#'   participante é avaliada por si.
#' param: avaliadores | Avaliadores | string |  | help=Só para emitir: códigos separados por
#'   vírgula. Use códigos, não nomes, porque o formulário circula.
#' param: formato | Formato do formulário preenchido | select | longo | options=longo:Uma linha por
#'   exame, avaliador e item, largo:Uma linha por exame e avaliador, help=O longo é o que este
#'   cartão emite. No largo, os nomes das colunas precisam ser os códigos dos itens.
#' param: col_avaliador | Coluna do avaliador | column |  | help=Só para conferir. Sem ela, duas
#'   leituras do mesmo exame não se distinguem.
#' param: col_item | Coluna do item | column |  | help=Só para conferir o formato longo.
#' param: col_valor | Coluna do valor marcado | column |  | help=Só para conferir o formato longo.
#' param: criterio_estudo | Critério do seu estudo | string |  | help=O que faz um formulário
#'   utilizável para você. Fica registrado, com a data, ao lado dos números; o cartão não julga por
#'   ele.
#' tags: escala, avaliadores, leitura
#' estimatedTime: alguns segundos
#' references: Fazekas F, et al. MR signal abnormalities at 1.5 T in Alzheimer's dementia and normal aging. American Journal of Roentgenology, 1987.
#' references: Scheltens P, et al. Atrophy of medial temporal lobes on MRI in “probable” Alzheimer's disease and normal ageing. Journal of Neurology, Neurosurgery and Psychiatry, 1992.
#' references: Wahlund LO, et al. A new rating scale for age-related white matter changes applicable to MRI and CT. Stroke, 2001.
#' references: Wardlaw JM, et al. Neuroimaging standards for research into small vessel disease and its contribution to ageing and neurodegeneration. Lancet Neurology, 2013.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  items <- items_of_scale()
  table <- tv_read_measures(tv_file())
  unit <- tv_columns(table, "col_unidade")
  session <- tv_columns(table, "col_sessao")
  table[c(unit, session)] <- lapply(table[c(unit, session)], tv_one_spelling)
  if (tv_param("acao") == "formulario") issue(table, unit, session, items) else check(table, unit, session, items)
  told <- tv_param("criterio_estudo")
  if (!is.null(told)) {
    today <- format(Sys.Date(), "%d/%m/%Y")
    tv_text("Critério do estudo", paste0(told, " (declarado em ", today, "; o cartão não julga por ele)"))
  }
}

# A scale's items: a row for each, with its code, its name and the values that it admits, separated by blanks; "n" admits any
# whole number from 0 on.
scale_of <- function(values, ...) {
  names <- c(...)
  data.frame(code = names(names), name = unname(names), values = values)
}

SCALES <- list(
  fazekas = scale_of(
    "0 1 2 3", periventricular = "Hiperintensidade periventricular", profunda = "Hiperintensidade profunda"
  ),
  mta = scale_of(
    "0 1 2 3 4", mta_direito = "Atrofia temporal medial à direita", mta_esquerdo = "Atrofia temporal medial à esquerda"
  ),
  arwmc = scale_of(
    "0 1 2 3", frontal_direito = "Frontal à direita", frontal_esquerdo = "Frontal à esquerda",
    parieto_occipital_direito = "Parieto-occipital à direita", parieto_occipital_esquerdo = "Parieto-occipital à esquerda",
    temporal_direito = "Temporal à direita", temporal_esquerdo = "Temporal à esquerda",
    nucleos_direito = "Núcleos da base à direita", nucleos_esquerdo = "Núcleos da base à esquerda",
    infratentorial_direito = "Infratentorial à direita", infratentorial_esquerdo = "Infratentorial à esquerda"
  ),
  strive = scale_of(
    c("0 1", "n", "0 1", "n", "0 1", "0 1", "0 1", "n", "0 1"),
    infarto_recente = "Infarto subcortical pequeno recente (presença)",
    infartos_recentes = "Infartos subcorticais pequenos recentes (contagem)",
    lacuna = "Lacuna (presença)", lacunas = "Lacunas (contagem)",
    hiperintensidade = "Hiperintensidade da substância branca (presença)",
    espacos_perivasculares = "Espaços perivasculares visíveis (presença)", micro_hemorragia = "Micro-hemorragia (presença)",
    micro_hemorragias = "Micro-hemorragias (contagem)", atrofia = "Atrofia cerebral (presença)"
  )
)

# What a scale itself derives from its items.
DERIVED <- list(
  fazekas = list(code = "total", name = "Fazekas total (0 a 6)", of = sum),
  mta = list(code = "media", name = "MTA, média dos lados", of = mean),
  arwmc = list(code = "total", name = "ARWMC total (0 a 30)", of = sum)
)

items_of_scale <- function() {
  scale <- tv_param("escala")
  if (scale != "personalizada") return(SCALES[[scale]])
  parts <- trimws(strsplit(paste(tv_param("itens_personalizados"), collapse = ""), ";")[[1]])
  parts <- parts[parts != ""]
  if (length(parts) == 0) tv_fail("Preencha “Itens próprios”, como mov:Movimento:0,1,2.")
  items <- do.call(rbind, lapply(parts, function(part) {
    fields <- trimws(strsplit(part, ":")[[1]])
    values <- if (length(fields) == 3) trimws(strsplit(fields[3], ",")[[1]])
    if (length(fields) != 3 || any(fields == "") || any(grepl("\\s", values))) {
      tv_fail("Não entendi o item “", part, "”. Escreva código:nome:valores, como mov:Movimento:0,1,2.")
    }
    counted <- identical(tolower(values), "contagem")
    data.frame(code = fields[1], name = fields[2], values = if (counted) "n" else paste(values, collapse = " "))
  }))
  twice <- items$code[duplicated(tv_column_key(items$code))]
  if (length(twice)) tv_fail("O código “", twice[1], "” aparece em dois itens. Cada item precisa de um código só seu.")
  items
}

# Written so that no spreadsheet takes it for a date.
admitted <- function(values) ifelse(values == "n", "número inteiro, 0 ou mais", gsub(" ", " | ", values, fixed = TRUE))

issue <- function(table, unit, session, items) {
  raters <- trimws(strsplit(paste(tv_param("avaliadores"), collapse = ""), "[,;]")[[1]])
  raters <- raters[raters != ""]
  if (length(raters) == 0) tv_fail("Diga os códigos dos avaliadores, separados por vírgula, como R1, R2.")
  twice <- raters[duplicated(toupper(raters))]
  if (length(twice)) tv_fail("O avaliador “", twice[1], "” aparece duas vezes. Dê um código só a cada um.")
  exams <- table[c(unit, session)]
  missing <- rowSums(is.na(exams)) > 0
  if (any(missing)) tv_warn(tv_counted(sum(missing), "linha ficou", "linhas ficaram"), " de fora por não dizer o exame.")
  exams <- unique(exams[!missing, , drop = FALSE])
  if (nrow(exams) == 0) tv_fail("A tabela não tem nenhum exame na coluna “", unit, "”.")
  # One rater after the other, so that each gets their rows in one piece.
  rows <- expand.grid(item = seq_len(nrow(items)), exam = seq_len(nrow(exams)), rater = seq_along(raters))
  form <- data.frame(unidade = exams[[1]][rows$exam])
  if (!is.null(session)) form$sessao <- exams[[2]][rows$exam]
  form <- cbind(form, data.frame(
    avaliador = raters[rows$rater], item = items$code[rows$item], descricao = items$name[rows$item],
    valores_admitidos = admitted(items$values)[rows$item], valor = ""
  ))
  tv_metric("Linhas a preencher", nrow(form))
  tv_metric("Exames", nrow(exams))
  tv_metric("Avaliadores", length(raters))
  tv_text("Resultado", c(
    paste0(
      tv_counted(nrow(exams), "exame", "exames"), " × ", tv_counted(length(raters), "avaliador", "avaliadores"), " × ",
      tv_counted(nrow(items), "item", "itens"), "."
    ),
    paste(
      "Preencha só a coluna “valor”. Depois, abra o arquivo preenchido neste cartão e escolha “Conferir um formulário",
      "preenchido”."
    )
  ))
  tv_table("Formulário em branco", form, file = "formulario.csv")
}

check <- function(table, unit, session, items) {
  rater <- tv_columns(table, "col_avaliador")
  if (is.null(rater)) tv_fail("Escolha a coluna do avaliador: sem ela, duas leituras do mesmo exame não se distinguem.")
  cells <- if (tv_param("formato") == "longo") long_cells(table, items) else wide_cells(table, items)
  cells$unidade <- table[[unit]][cells$row]
  cells$sessao <- if (is.null(session)) NA_character_ else table[[session]][cells$row]
  # One person may write "r1" here and "R1" there.
  raters <- as.character(table[[rater]])
  raters <- raters[match(toupper(raters), toupper(raters))]
  cells$avaliador <- raters[cells$row]
  cells$found <- trimws(ifelse(is.na(cells$found), "", cells$found))
  # Spreadsheets leave empty rows behind.
  cells <- cells[!is.na(cells$unidade) | !is.na(cells$avaliador) | cells$found != "", ]
  number <- match(tv_column_key(cells$code), tv_column_key(items$code))
  plain <- sub("^([0-9]+)[.,]0+$", "\\1", cells$found)
  reason <- why_not(plain, number, items)
  reason[is.na(cells$unidade) | is.na(cells$avaliador)] <- "a linha não diz o exame ou o avaliador"
  if (!is.null(session)) reason[is.na(cells$sessao)] <- "a linha não diz a sessão"
  key <- paste(cells$unidade, cells$sessao, toupper(cells$avaliador), number, sep = "\r")
  again <- is.na(reason) & (duplicated(key) | duplicated(key, fromLast = TRUE))
  reason[again] <- "o mesmo avaliador tem duas linhas para este exame e item"

  gap <- is.na(reason) & plain == ""
  accepted <- is.na(reason) & !gap
  refused <- data.frame(
    Linha = cells$row, Coluna = cells$column, Exame = cells$unidade, Avaliador = cells$avaliador, Item = cells$code,
    Encontrado = cells$found, Motivo = reason
  )
  ratings <- cells[accepted, c("unidade", "sessao", "avaliador")]
  ratings$item <- items$code[number[accepted]]
  ratings$valor <- plain[accepted]
  if (is.null(session)) ratings$sessao <- NULL
  scores <- derive(ratings, items)

  tv_metric("Valores aceitos", sum(accepted))
  tv_metric("Valores recusados", sum(!is.na(reason)))
  tv_metric("Lacunas", sum(gap))
  tv_text("Resultado", c(
    paste0(
      tv_counted(sum(accepted), "valor aceito", "valores aceitos"), ", ",
      tv_counted(sum(!is.na(reason)), "recusado", "recusados"), " e ",
      tv_counted(sum(gap), "lacuna", "lacunas"), ". Uma célula vazia é uma lacuna, não um zero."
    ),
    if (!is.null(scores)) paste0(
      "“", DERIVED[[tv_param("escala")]]$name, "” só existe onde o avaliador marcou todos os itens: em ",
      tv_counted(nrow(scores), "leitura", "leituras"), "."
    ),
    "Cada tabela de avaliações serve, como está, ao cartão de concordância entre avaliadores."
  ))
  if (any(!is.na(reason))) {
    tv_warn("Há valores recusados. A tabela “Valores recusados” diz a linha, a coluna e o motivo de cada um.")
    tv_table("Valores recusados", refused[!is.na(reason), ], "A linha 1 é a primeira abaixo dos nomes das colunas.")
  }
  if (any(gap)) tv_table("Lacunas", refused[gap, c("Linha", "Coluna", "Exame", "Avaliador", "Item")])
  if (!any(accepted)) return(tv_warn("Nenhum valor foi aceito: não há o que empilhar."))
  draw(ratings, items)
  tv_table("Valores por item e avaliador", counts(ratings, items))
  save_each(ratings, items, scores)
}

long_cells <- function(table, items) {
  item <- tv_columns(table, "col_item")
  value <- tv_columns(table, "col_valor")
  if (is.null(item) || is.null(value)) tv_fail("No formato longo, escolha a coluna do item e a do valor marcado.")
  table <- without_gaps(table, value)
  cells <- data.frame(
    row = seq_len(nrow(table)), column = value, code = as.character(table[[item]]), found = as.character(table[[value]])
  )
  if (!any(tv_column_key(cells$code) %in% tv_column_key(items$code))) other_scale(unique(cells$code), items)
  cells
}

wide_cells <- function(table, items) {
  place <- match(tv_column_key(items$code), tv_column_key(names(table)))
  if (all(is.na(place))) other_scale(names(table), items)
  if (anyNA(place)) tv_warn("O formulário não tem as colunas ", tv_listed(items$code[is.na(place)]), ": são lacunas.")
  table <- without_gaps(table, names(table)[place[!is.na(place)]])
  do.call(rbind, lapply(which(!is.na(place)), function(i) {
    column <- names(table)[place[i]]
    data.frame(row = seq_len(nrow(table)), column = column, code = items$code[i], found = as.character(table[[column]]))
  }))
}

# Codes for missing data are gaps, but "01/fev" among numbers is a mistake of the form.
without_gaps <- function(table, columns) {
  mistakes <- attr(table, "unread")
  table <- tv_without_codes(structure(table, unread = NULL), columns)
  for (name in intersect(columns, names(mistakes))) table[names(mistakes[[name]]), name] <- mistakes[[name]]
  table
}

other_scale <- function(found, items) {
  tv_fail(
    "Nenhum item do formulário é desta escala. Ele tem ", tv_listed(found, 8), ", e a escala tem ", tv_listed(items$code, 8),
    ". Confira a escala escolhida."
  )
}

# Why a value can't be accepted; NA where it can.
why_not <- function(found, number, items) {
  values <- items$values[number]
  counted <- !is.na(values) & values == "n"
  fits <- mapply(function(value, all) value %in% strsplit(all, " ")[[1]], toupper(found), toupper(values), USE.NAMES = FALSE)
  fits[counted] <- grepl("^[0-9]+$", found[counted])
  # "2.5" is a number.
  dated <- grepl("^[0-9]{1,4}[-/][0-9]{1,2}([-/][0-9]{1,4})?$|^[0-9]{1,4}[.][0-9]{1,2}[.][0-9]{1,4}$", found) |
    grepl("[0-9][-/ ][[:alpha:]]{3}|[[:alpha:]]{3}[-/ ][0-9]", found)
  reason <- rep(NA_character_, length(found))
  wrong <- found != "" & !fits
  reason[wrong] <- paste0("a escala só admite ", admitted(values[wrong]))
  reason[wrong & dated] <- "parece uma data: uma planilha trocou o valor"
  reason[is.na(number)] <- "este item não é da escala"
  reason
}

# The scale's own score of each reading that has all items; NULL when the scale has none.
derive <- function(ratings, items) {
  score <- DERIVED[[tv_param("escala")]]
  if (is.null(score) || nrow(ratings) == 0) return(NULL)
  reading <- setdiff(names(ratings), c("item", "valor"))
  key <- do.call(paste, c(ratings[reading], sep = "\r"))
  values <- split(as.numeric(ratings$valor), factor(key, unique(key)))
  whole <- lengths(values) == nrow(items)
  cbind(ratings[!duplicated(key), reading][whole, , drop = FALSE], valor = vapply(values[whole], score$of, 0))
}

counts <- function(ratings, items) {
  table <- as.data.frame(
    table(Item = ratings$item, Avaliador = ratings$avaliador, Valor = ratings$valor),
    responseName = "Leituras", stringsAsFactors = FALSE
  )
  table <- table[table$Leituras > 0, ]
  value <- suppressWarnings(as.numeric(table$Valor))
  table <- table[order(match(table$Item, items$code), table$Avaliador, value, table$Valor), ]
  table$Item <- items$name[match(table$Item, items$code)]
  table
}

# What each rater marked, a bar for each item and rater.
draw <- function(ratings, items) {
  lines <- expand.grid(
    rater = sort(unique(ratings$avaliador)), item = which(items$code %in% ratings$item), stringsAsFactors = FALSE
  )
  labels <- paste0(substr(items$name[lines$item], 1, 45), " · ", lines$rater)
  values <- unique(ratings$valor)
  values <- values[order(suppressWarnings(as.numeric(values)), values)]
  colours <- grDevices::hcl.colors(length(values) + 1, "Blues 3", rev = TRUE)[-1]
  shares <- vapply(seq_len(nrow(lines)), function(i) {
    marked <- ratings$valor[ratings$item == items$code[lines$item[i]] & ratings$avaliador == lines$rater[i]]
    100 * tabulate(match(marked, values), length(values)) / length(marked)
  }, numeric(length(values)))
  shares <- matrix(shares, length(values))
  tv_plot_rows("O que cada avaliador marcou", rep(1, nrow(lines)), "os primeiros itens", function(shown) {
    shown <- rev(shown)
    if (length(values) <= 12) tv_legend(values, colours)
    graphics::par(mai = replace(graphics::par("mai"), 2, min(4, max(graphics::strwidth(labels, "inches", cex = 0.8)) + 0.2)))
    graphics::barplot(
      shares[, shown, drop = FALSE], horiz = TRUE, col = colours, border = "white", names.arg = labels[shown], las = 1,
      cex.names = 0.8, xlab = "Leituras (%)"
    )
  })
}

# A table for each item and one for the scale's own score, as the agreement card reads them.
save_each <- function(ratings, items, scores) {
  for (code in intersect(items$code, ratings$item)) {
    one <- ratings[ratings$item == code, setdiff(names(ratings), "item")]
    file <- paste0("avaliacoes-", tv_column_key(code), ".tsv")
    tv_save_tsv(paste0("Avaliações: ", items$name[items$code == code]), one, file, over = NA)
  }
  if (!is.null(scores) && nrow(scores)) {
    score <- DERIVED[[tv_param("escala")]]
    tv_save_tsv(paste0("Avaliações: ", score$name), scores, paste0("avaliacoes-", score$code, ".tsv"), over = NA)
  }
}

tv_run(analysis())
