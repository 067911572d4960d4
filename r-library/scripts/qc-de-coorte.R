#' id: qc-de-coorte
#' title: Controle de qualidade de coorte
#' summary: Prepara a revisão às cegas: sorteia a ordem dos exames, troca os nomes por códigos e
#'   conta, em cada um, as medidas de qualidade atípicas.
#' description: Use antes de olhar os resultados do estudo, para que a decisão sobre quem fica de fora dependa só da qualidade. A fila aparece em Coortes, na aba “Revisão às cegas”.
#' A tabela é feita à mão a partir de execuções de “Qualidade da série funcional” ou de outra análise de qualidade: uma linha por exame, com as colunas participante e sessao e uma coluna para cada medida que os Resultados mostram. Entram na fila só as colunas numéricas cujo nome não sugere quem é a pessoa, o grupo, o sítio ou a data.
#' Uma medida é atípica quando se afasta da mediana da coorte mais do que o limite. O desvio típico vem da mediana dos desvios (MAD) ou, quando mais da metade dos exames tem o mesmo valor, da média deles.
#' A chave diz de quem é cada código. Deixe-a fechada até decidir todos os casos; depois, registre as exclusões na coorte. Cada execução sorteia outra ordem e outros códigos.
#' category: qualidade
#' inputs: table | 1 | 1 | Tabela CSV ou TSV com uma linha por participante e sessão e uma coluna
#'   para cada medida de qualidade
#' param: col_participante | Coluna do participante | column |  | help=Só a chave a mostra. Vazia,
#'   o cartão reconhece participante, participant_id, sujeito, subject, sub ou id. Para fazer a
#'   tabela à mão, copie as medidas dos Resultados de cada exame para uma linha, com o participante
#'   e a sessão.
#' param: col_sessao | Coluna da sessão | column |  | help=Só a chave a mostra. Vazia, o cartão
#'   reconhece sessao, session_id, ses, visita ou visit. Sem ela, cada participante tem uma só
#'   linha.
#' param: limite | Limite das medidas atípicas | number | 3.5 | min=1, max=20, step=0.1, help=A
#'   quantos desvios típicos da mediana uma medida passa a contar como atípica, para mais ou para
#'   menos. Fonte: Iglewicz & Hoaglin (1993).
#' tags: qualidade, coorte, revisão às cegas, exclusão, tabela
#' estimatedTime: poucos segundos
#' references: Iglewicz B, Hoaglin DC. How to detect and handle outliers. Milwaukee: ASQC Quality Press; 1993.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  data <- tv_read_measures(tv_file())
  if (nrow(data) == 0) tv_fail("A tabela não tem nenhum exame. Confira o arquivo e execute de novo.")
  scans <- scans_of(data)
  measures <- measures_of(data, attr(scans, "columns"))
  atypical <- Reduce(`+`, lapply(measures, is_atypical, tv_param("limite")))

  # Without a seed: whoever has opened one run's key would know the codes of the next.
  order <- sample(nrow(data))
  codes <- new_codes(nrow(data))
  queue <- data.frame(
    ordem = seq_along(order), codigo_cego = codes, metricas_atipicas = atypical[order], measures[order, , drop = FALSE],
    check.names = FALSE
  )
  key <- data.frame(codigo_cego = codes, scans[order, ])

  tv_metric("Exames com medidas atípicas", sum(atypical > 0))
  tv_metric("Exames", nrow(data))
  tv_text("Resultado", report(atypical, names(measures)))
  tv_table("Fila da revisão às cegas", queue, file = "fila-de-revisao.csv")
  tv_write_csv(key[order(key$codigo_cego), ], file.path(tv_out_dir(), "chave-da-fila.csv"))
  tv_save_file(
    "Chave da fila: abra só depois da revisão", "chave-da-fila.csv",
    "Diz de que participante e sessão é cada código."
  )
}

SESSION <- c("sessao", "session_id", "session", "ses", "visita", "visit")

# The participant and the session of each row, and in the attribute "columns" where they come from.
scans_of <- function(data) {
  participant <- tv_columns(data, "col_participante")
  if (is.null(participant)) participant <- tv_person_column(data)
  if (is.null(participant)) {
    tv_fail("Não reconheci a coluna do participante. Escolha-a em “Coluna do participante” e execute de novo.")
  }
  session <- tv_columns(data, "col_sessao")
  if (is.null(session)) session <- stats::na.omit(names(data)[tv_known_column(names(data), SESSION)])
  if (length(session) == 0) session <- tv_visit_column(data)
  scans <- data.frame(
    participante = tv_as_text(data[[participant]]),
    sessao = if (length(session)) tv_as_text(data[[session]]) else tv_named_rows(data, participant)$visit
  )
  nobody <- sum(is.na(scans$participante))
  if (nobody) {
    tv_fail(
      tv_counted(nobody, "linha não diz", "linhas não dizem"), " de quem é, na coluna “", participant,
      "”. Complete a tabela e execute de novo."
    )
  }
  twice <- which(duplicated(data.frame(tv_people(data, participant), tv_person_keys(scans$sessao))))[1]
  if (!is.na(twice)) {
    tv_fail(
      "Há mais de uma linha para “", paste(stats::na.omit(unlist(scans[twice, ])), collapse = ", "),
      "”, e a chave não diria qual é qual. Deixe uma linha por participante e sessão, ou escolha a coluna da sessão."
    )
  }
  structure(scans, columns = c(participant, session))
}

# The numeric columns that tell nothing of whose a row is.
measures_of <- function(data, identifiers) {
  others <- setdiff(names(data), identifiers)
  telling <- others[tv_identifying(others) | tv_column_key(others) %in% tv_queue_columns]
  # A batch names the run of each row: nobody takes that for a measure.
  left_out <- telling[tv_column_key(telling) != "execucao"]
  if (length(left_out)) {
    tv_warn(
      "Ficaram fora da fila, porque o nome sugere quem é a pessoa, o grupo, o sítio ou a data: ", quoted(left_out),
      ". Se alguma é só uma medida de qualidade, dê a ela outro nome na tabela e execute de novo."
    )
  }
  others <- setdiff(others, telling)
  measures <- intersect(others, tv_measures(data))
  texts <- Filter(function(name) !all(is.na(data[[name]])), setdiff(others, tv_numeric_cols(data)))
  if (length(texts)) tv_warn("Ficaram fora da fila, porque não têm só números: ", quoted(texts), ".")
  if (length(measures) == 0) {
    tv_fail("A tabela não tem nenhuma medida de qualidade: faltam colunas numéricas. Junte-as e execute de novo.")
  }
  tv_without_codes(data, measures)[tv_columns(data, numeric = TRUE, chosen = measures)]
}

quoted <- function(names) tv_listed(paste0("“", names, "”"))

# The median of the deviations, made comparable to a standard deviation, is 0 when more than half of the values are alike:
# then their mean has to do.
is_atypical <- function(values, limit) {
  away <- abs(values - stats::median(values, na.rm = TRUE))
  typical <- 1.4826 * stats::median(away, na.rm = TRUE)
  if (typical == 0) typical <- sqrt(pi / 2) * mean(away, na.rm = TRUE)
  !is.na(away) & away > limit * typical
}

# They begin with a letter, so that no program takes one for a number, and lack what looks alike: 0 and O, 1, I and L.
new_codes <- function(count) {
  letters <- setdiff(LETTERS, c("I", "L", "O"))
  codes <- character(0)
  while (length(codes) < count) {
    signs <- lapply(list(letters, 2:9, letters, 2:9, letters, letters), sample, count, replace = TRUE)
    codes <- unique(c(codes, do.call(paste0, signs)))
  }
  codes[seq_len(count)]
}

report <- function(atypical, measures) {
  some <- sum(atypical > 0)
  paste0(
    tv_counted(length(atypical), "exame está", "exames estão"), " na fila, em ordem sorteada e com códigos novos, com ",
    tv_counted(length(measures), "medida", "medidas"), ". ",
    if (some == 0) {
      "Nenhum tem medidas atípicas. "
    } else {
      paste0(
        some, if (some == 1) " tem" else " têm", " alguma medida a mais de ", tv_number(tv_param("limite")),
        " desvios típicos da mediana. "
      )
    },
    "Uma medida atípica pede um olhar, não uma exclusão. Decida caso a caso em Coortes, na aba “Revisão às cegas”, e só ",
    "depois abra a chave."
  )
}

tv_run(analysis())
