#' id: inventario-bids
#' title: Inventário de dataset BIDS
#' summary: Percorre as pastas de um conjunto de dados BIDS e resume participantes, sessões,
#'   tarefas, modalidades e espaço em disco.
#' description: Uma primeira olhada em um conjunto de dados recebido ou baixado: quem tem quais exames, quantos registros há de cada tipo e quanto espaço ocupam. O conteúdo das imagens e dos registros não é aberto.
#' Arquivos com o mesmo nome e extensões diferentes, como a imagem e seu .json, contam como um registro.
#' category: descritiva
#' inputs: table, json | 1 | 1 | O participants.tsv ou o dataset_description.json da raiz do
#'   conjunto de dados
#' param: incluir_derivados | Incluir os derivados | boolean | false | help=Inclui a pasta
#'   derivatives. Sem isso ficam de fora derivatives, sourcedata e code, e o inventário descreve só
#'   os dados brutos.
#' param: max_arquivos | Máximo de arquivos | integer | 100000 | min=1, max=1000000, help=Proteção
#'   contra pastas enormes: ao chegar a este número a leitura para, e o resultado avisa que está
#'   incompleto.
#' param: profundidade_max | Níveis de pastas | integer | 6 | min=1, max=20, help=Quantos níveis de
#'   subpastas são lidos a partir da raiz. Seis bastam para a organização usual do BIDS:
#'   participante, sessão e modalidade.
#' tags: BIDS, dataset, participantes, organização
#' estimatedTime: poucos segundos

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  root <- dirname(tv_file())
  folders <- list.dirs(root, full.names = FALSE, recursive = FALSE)
  description <- file.path(root, "dataset_description.json")
  if (!file.exists(description) && !any(grepl(PARTICIPANT, folders))) {
    tv_fail(
      "“", basename(root), "” não é um dataset BIDS: não tem dataset_description.json nem pastas “sub-…”. ",
      "Escolha o participants.tsv ou o dataset_description.json da raiz do dataset."
    )
  }
  derivatives <- tv_param("incluir_derivados")
  files <- tv_bids_files(
    root, c("sourcedata", "code", if (!derivatives) "derivatives"), tv_param("max_arquivos"),
    tv_param("profundidade_max")
  )
  warn_about_gaps(files)
  files <- describe(files)
  if (all(is.na(files$sub))) {
    tv_fail(
      "“", basename(root), "” não tem arquivos de participantes (“sub-01/…”). Confira se o dataset foi ",
      "baixado por inteiro."
    )
  }
  people <- files[!is.na(files$sub), ]

  participants <- by_participant(people)
  kinds <- by_kind(people, derivatives)
  tasks <- sort(unique(people$task))
  tv_metric("Participantes", nrow(participants))
  tv_metric("Sessões", sum(participants$Sessões), description = "Somadas entre os participantes")
  tv_metric("Tarefas", length(tasks), description = if (length(tasks)) paste(tasks, collapse = ", "))
  modalities <- sort(unique(people$modality))
  tv_metric("Modalidades", length(modalities), description = paste(modalities, collapse = ", "))
  tv_metric("Arquivos", nrow(files))
  tv_metric("Tamanho", megabytes(files$size), "MB")
  tv_text("Resultado", c(title_of(description), sentence(participants, kinds)))

  tv_progress(90, "Desenhando")
  if (nrow(kinds)) {
    tv_plot_rows(
      "Participantes com cada tipo de dado", kinds$Participantes, "o que mais participantes têm",
      function(i) draw_kinds(kinds[i, ], nrow(participants))
    )
    tv_table("Por tipo de dado", kinds)
  }
  tv_table("Por participante", participants)
  if (any(!is.na(people$ses))) tv_table("Por sessão", by_session(people))
}

PARTICIPANT <- "^sub-[A-Za-z0-9]+$"

warn_about_gaps <- function(files) {
  if (attr(files, "cut")) {
    tv_warn(
      "O inventário está incompleto: a leitura parou em ", nrow(files), " arquivos. Aumente “Máximo de ",
      "arquivos” para ler o resto."
    )
  }
  if (attr(files, "deep")) {
    tv_warn("As pastas mais fundas ficaram de fora. Aumente “Níveis de pastas” para lê-las.")
  }
  if (!all(files$present)) {
    tv_warn(
      sum(!files$present), " arquivos são só ligações: o conteúdo deles ainda não foi baixado e não entra ",
      "no tamanho."
    )
  }
}

# What each file is. The folder says whose it is, and files of a folder that is itself a recording (CTF's .ds)
# belong to that.
describe <- function(files) {
  inside <- grepl("\\.(ds|zarr)/", files$path)
  unit <- sub("(\\.(ds|zarr))/.*", "\\1", files$path)
  files <- cbind(files, tv_bids_entities(unit))
  part <- function(pattern) {
    ifelse(grepl(pattern, files$path), sub(pattern, "\\2", files$path), NA)
  }
  files$sub <- part("^(.*/)?sub-([A-Za-z0-9]+)/.*$")
  own_session <- part("^(.*/)?ses-([A-Za-z0-9]+)/.*$")
  files$ses <- ifelse(is.na(own_session), files$ses, own_session)
  derived <- startsWith(files$path, "derivatives/")
  files$source <- ifelse(derived, sub("^(derivatives/[^/]+)/.*", "\\1", files$path), "dados brutos")
  files$record <- sub("\\.[^/]*$", "", unit)
  # Tables and .json files accompany the data; only in "beh" they are the data.
  beside <- grepl("\\.(json|tsv|tsv\\.gz|bval|bvec|txt|md|html)$", files$path)
  files$data <- inside | !beside | files$suffix %in% "beh"
  files
}

by_participant <- function(files) {
  of <- split(seq_len(nrow(files)), files$sub)
  each <- function(f, kind) vapply(of, f, kind, USE.NAMES = FALSE)
  listed <- function(values) function(rows) paste(sort(unique(values[rows])), collapse = ", ")
  table <- data.frame(
    Participante = paste0("sub-", names(of)),
    Sessões = each(function(rows) max(1, length(unique(stats::na.omit(files$ses[rows])))), 0),
    Modalidades = each(listed(files$modality), ""), Tarefas = each(listed(files$task), ""),
    Arquivos = lengths(of, use.names = FALSE), Tamanho = each(function(rows) megabytes(files$size[rows]), 0)
  )
  names(table)[6] <- "Tamanho (MB)"
  table
}

by_session <- function(files) {
  files <- files[!is.na(files$ses), ]
  of <- split(seq_len(nrow(files)), files$ses)
  table <- data.frame(
    Sessão = paste0("ses-", names(of)),
    Participantes = vapply(of, function(rows) length(unique(files$sub[rows])), 0L), Arquivos = lengths(of),
    Tamanho = vapply(of, function(rows) megabytes(files$size[rows]), 0)
  )
  names(table)[4] <- "Tamanho (MB)"
  table
}

# A row for each modality, suffix and task that has data.
by_kind <- function(files, derivatives) {
  files <- files[!is.na(files$suffix), ]
  key <- paste(files$source, files$modality, files$suffix, files$task, sep = "\r")
  of <- split(seq_len(nrow(files)), key)
  of <- of[vapply(of, function(rows) any(files$data[rows]), NA)]
  first <- vapply(of, `[`, 0L, 1)
  blank <- function(text) ifelse(is.na(text), "", text)
  data <- lapply(of, function(rows) rows[files$data[rows]])
  table <- data.frame(
    Origem = files$source[first], Modalidade = blank(files$modality[first]), Tipo = files$suffix[first],
    Tarefa = blank(files$task[first]),
    Participantes = vapply(data, function(rows) length(unique(files$sub[rows])), 0L),
    Registros = vapply(data, function(rows) length(unique(files$record[rows])), 0L),
    Tamanho = vapply(of, function(rows) megabytes(files$size[rows]), 0)
  )
  names(table)[7] <- "Tamanho (MB)"
  if (derivatives) table else table[-1]
}

title_of <- function(path) {
  if (!file.exists(path)) {
    tv_warn("Falta o dataset_description.json, que todo dataset BIDS precisa ter na raiz.")
    return(NULL)
  }
  description <- tryCatch(tv_read_json(path), error = function(e) NULL)
  if (is.null(description$Name)) return(NULL)
  version <- description$BIDSVersion
  paste0(description$Name, if (!is.null(version)) paste0(" (BIDS ", version, ")"))
}

sentence <- function(participants, kinds) {
  incomplete <- kinds[kinds$Participantes < nrow(participants), ]
  c(
    paste0("Participantes: ", nrow(participants), "; registros: ", sum(kinds$Registros), "."),
    if (nrow(incomplete)) {
      c("Nem todos têm:", paste0("• ", names_of(incomplete), ": ", incomplete$Participantes, " têm"))
    }
  )
}

# "bold repouso", and before it the program that derived it.
names_of <- function(kinds) {
  source <- if (is.null(kinds$Origem)) "" else sub("^dados brutos|derivatives/", "", kinds$Origem)
  trimws(paste(source, kinds$Tipo, kinds$Tarefa))
}

draw_kinds <- function(kinds, total) {
  kinds <- kinds[order(-kinds$Participantes), ]
  rows <- rev(seq_len(nrow(kinds)))
  tv_frame_rows(names_of(kinds), c(0, total), paste("Participantes, de", total))
  missing <- grDevices::adjustcolor(graphics::par("fg"), 0.08)
  graphics::rect(0, rows - 0.35, total, rows + 0.35, col = missing, border = NA)
  graphics::rect(0, rows - 0.35, kinds$Participantes, rows + 0.35, col = tv_palette(1), border = NA)
  graphics::text(total, rows, paste0(" ", kinds$Participantes), adj = 0, cex = 0.85, xpd = NA)
}

megabytes <- function(bytes) signif(sum(bytes) / 1e6, 4)

tv_run(analysis())
