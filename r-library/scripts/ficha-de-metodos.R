#' id: ficha-de-metodos
#' title: Ficha de métodos (COBIDAS) em três idiomas
#' summary: Escreve a ficha de métodos em português, inglês e espanhol só com o que as execuções registraram:
#'   cada item traz o valor e de onde ele vem, e o que ninguém registrou fica marcado como
#'   pendente.
#' description: Servem os arquivos da pasta de uma execução (entradas.json, ambiente.json), os de um pacote de proveniência aberto (execucao.json, parametros.json, manifesto.json) e as fichas .json que acompanham as imagens no padrão BIDS.
#' category: relatorio
#' inputs: json, table | 1 | * | Os arquivos .json registrados e, se houver, uma planilha com o que
#'   você declara
#' param: modalidade | Modalidade | select | mri-estrutural | options=mri-estrutural:Ressonância
#'   estrutural, mri-funcional:Ressonância funcional, difusao:Difusão, meeg:EEG ou MEG, pet:PET,
#'   help=Decide que itens a ficha pede.
#' param: titulo_do_estudo | Título do estudo | string |  | help=Vai no alto das três fichas. Vazio
#'   deixa a ficha sem título.
#' param: coluna_campo | Coluna da chave na planilha | column |  | help=As chaves são as que a
#'   tabela da ficha mostra, como participantes.numero.
#' param: coluna_valor | Coluna do texto na planilha | column |  | help=O que se publica para cada
#'   item. Sai marcado como declaração.
#' param: formatos_vetoriais | Figura em formato vetorial | select | nenhum |
#'   options=nenhum:Nenhum, pdf:PDF, svg:SVG, pdf-svg:PDF e SVG, help=Além da figura do relatório,
#'   em PNG.
#' tags: métodos, COBIDAS, publicação
#' estimatedTime: alguns segundos
#' references: Nichols TE, et al. Best practices in data analysis and sharing in neuroimaging using MRI. Nature Neuroscience, 2017.
#' references: Pernet C, et al. Issues and recommendations from the OHBM COBIDAS MEEG committee for reproducible EEG and MEG research. Nature Neuroscience, 2020.
#' references: Knudsen GM, et al. Guidelines for the content and format of PET brain data in publications and archives: a consensus paper. Journal of Cerebral Blood Flow and Metabolism, 2020.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tables <- grepl("\\.(csv|tsv|txt)$", tv_files(), ignore.case = TRUE)
  if (sum(tables) > 1) tv_fail("Escolha uma só planilha de declarações.")
  if (all(tables)) tv_warn("Sem nenhum arquivo registrado, a ficha só tem o que você declara.")
  items <- items_of(tv_param("modalidade"))
  found <- do.call(rbind, c(
    list(data.frame(key = character(0), value = character(0), origin = character(0), declared = logical(0))),
    Map(function(path, name) recorded(path, name, items), tv_files()[!tables], tv_file_names()[!tables]),
    if (any(tables)) list(declared(tv_files()[tables], items))
  ))
  # What several files say alike is said once.
  found <- found[!duplicated(found[c("key", "value", "declared")]), ]
  items$state <- ifelse(
    items$chave %in% found$key[!found$declared], "registrado", ifelse(items$chave %in% found$key, "declarado", "pendente")
  )

  count <- function(state) sum(items$state == state)
  tv_metric("Itens registrados", count("registrado"))
  tv_metric("Itens declarados", count("declarado"))
  tv_metric("Itens pendentes", count("pendente"))
  differing <- unique(found$key[!found$declared & duplicated(found[c("key", "declared")])])
  if (length(differing)) {
    tv_warn(
      "Os arquivos não dizem o mesmo em: ", tv_listed(items$pt[match(differing, items$chave)]),
      ". A ficha traz todos os valores."
    )
  }
  tv_text("Resultado", c(
    paste0(
      "Dos ", nrow(items), " itens, ", count("registrado"), " estão registrados, ", count("declarado"),
      " foram declarados por você e ", count("pendente"), " estão pendentes."
    ),
    "Um item pendente não foi registrado por ninguém. Declare-o numa planilha com a chave e o texto, e execute de novo."
  ))
  for (language in names(WORDS)) {
    file <- paste0("ficha-de-metodos.", language, ".md")
    tv_write_file(file.path(tv_out_dir(), file), sheet(items, found, language))
    tv_save_file(paste0("Ficha de métodos (", WORDS[[language]]$name, ")"), file, over = NA)
  }
  tv_plot("Itens por seção", draw(items), height = 4)
  save_vectors(items)
  tv_table("Itens da ficha", table_of(items, found))
}

# What the sheets say besides the items.
WORDS <- list(
  pt = list(
    name = "português", title = "Ficha de métodos", recorded = "registrado em", declared = "declarado pelos autores",
    pending = "pendente: não registrado", unpacked = "do conteúdo descompactado", participantes = "Participantes", desenho = "Desenho", aquisicao = "Aquisição",
    analise = "Análise", estatistica = "Estatística", partilha = "Partilha"
  ),
  en = list(
    name = "inglês", title = "Methods sheet", recorded = "recorded in", declared = "declared by the authors",
    pending = "pending: not recorded", unpacked = "of the uncompressed content", participantes = "Participants", desenho = "Design", aquisicao = "Acquisition",
    analise = "Analysis", estatistica = "Statistics", partilha = "Sharing"
  ),
  es = list(
    name = "espanhol", title = "Ficha de métodos", recorded = "registrado en", declared = "declarado por los autores",
    pending = "pendiente: no registrado", unpacked = "del contenido descomprimido", participantes = "Participantes", desenho = "Diseño", aquisicao = "Adquisición",
    analise = "Análisis", estatistica = "Estadística", partilha = "Disponibilidad"
  )
)

items_of <- function(modality) {
  path <- file.path(Sys.getenv("TV_LIB_DIR"), "data", "methods-items.tsv")
  lines <- tv_read_lines(path, encoding = "UTF-8")
  items <- utils::read.delim(text = lines, quote = "", colClasses = "character", na.strings = NULL)
  items[vapply(strsplit(items$modalidade, " "), function(all) any(all %in% c("todas", modality)), NA), ]
}

# What a file says of the items, a row for each.
recorded <- function(path, name, items) {
  content <- tryCatch(tv_read_json(path), error = function(e) NULL)
  if (!is.list(content) || is.null(names(content))) {
    tv_warn("“", name, "” não é um registro que eu conheça e ficou de fora.")
    return(NULL)
  }
  values <- if (!is.null(content$pacotesR)) {
    packages <- unlist(content$pacotesR)
    # Older records only know what was installed.
    if (!is.null(content$inUse)) packages <- c(packages[names(packages) %in% unlist(content$inUse)], base = content$r$versao)
    list(
      `@app` = content$app, `@r` = content$r$versao, `@python` = content$python$versao, `@sistema` = content$plataforma,
      `@pacotes` = paste(names(packages), packages, collapse = ", ")
    )
  } else if (!is.null(content$arquivos) && !is.null(content$jobId)) {
    files <- vapply(content$arquivos, function(each) {
      of <- if (grepl("gz$", each$arquivo, ignore.case = TRUE)) paste0(WORDS$pt$unpacked, " ")
      paste0(basename(each$arquivo), " (SHA-256 ", of, each$sha256, ")")
    }, "")
    list(`@entradas` = paste(files, collapse = "; "))
  } else if (!is.null(content$scriptId)) {
    params <- vapply(content$params, as_text, "")
    params <- params[params != ""]
    list(
      `@cartao` = paste(c(content$scriptTitle, content$scriptId), collapse = ", "), `@data` = content$startedAt,
      `@parametros` = paste(sprintf("%s = %s", names(params), params), collapse = "; ")
    )
  } else if (!is.null(content$appVersao)) {
    models <- vapply(content$modelos, function(each) {
      paste0(each$id, if (!is.null(each$sha256)) paste0(" (SHA-256 ", each$sha256, ")"))
    }, "")
    list(`@app` = content$appVersao, `@modelos` = paste(models, collapse = "; "))
  } else if (!is.null(content$sourceFormat)) {
    as_bids(content$meta)
  } else {
    content
  }
  rows <- lapply(seq_len(nrow(items)), function(i) {
    fields <- strsplit(items$campo[i], " ")[[1]]
    said <- vapply(fields, function(field) as_text(values[[field]]), "")
    said <- said[said != ""]
    if (length(said) == 0) return(NULL)
    # Several fields of one item, such as filters, say which is which.
    if (length(said) > 1) said <- paste0(names(said), ": ", said)
    unit <- items$unidade[i]
    value <- paste0(paste(said, collapse = "; "), if (unit != "") paste0(" ", unit))
    data.frame(key = items$chave[i], value = value, origin = name, declared = FALSE)
  })
  rows <- do.call(rbind, rows)
  if (is.null(rows)) tv_warn("“", name, "” não traz nenhum item desta ficha.")
  rows
}

# What a conversion recorded, as BIDS names it and in seconds.
as_bids <- function(meta) {
  names(meta) <- sub("^(.)", "\\U\\1", names(meta), perl = TRUE)
  times <- intersect(names(meta), c("RepetitionTime", "EchoTime", "InversionTime", "TotalReadoutTime", "SliceTiming"))
  meta[times] <- lapply(meta[times], function(ms) unlist(ms) / 1000)
  meta
}

# A recorded value as it stands; "" for what says nothing.
as_text <- function(value) {
  if (length(value) == 0) return("")
  if (is.list(value) && !is.null(names(value))) {
    return(paste(names(value), vapply(value, as_text, ""), collapse = ", "))
  }
  text <- vapply(value, function(each) {
    if (is.numeric(each)) format(each, digits = 15) else paste(unlist(each), collapse = " ")
  }, "")
  text <- paste(text, collapse = ", ")
  if (tolower(trimws(text)) %in% c("n/a", "na", "null")) "" else trimws(text)
}

declared <- function(path, items) {
  table <- tv_read_table(path)
  key <- tv_columns(table, "coluna_campo")
  value <- tv_columns(table, "coluna_valor")
  if (is.null(key) || is.null(value)) tv_fail("Escolha as colunas da planilha: a da chave e a do texto de cada item.")
  keys <- trimws(as.character(table[[key]]))
  texts <- trimws(as.character(table[[value]]))
  told <- !is.na(keys) & !is.na(texts) & texts != ""
  unknown <- setdiff(keys[told], items$chave)
  if (length(unknown)) {
    tv_warn("Estas chaves da planilha não são desta ficha: ", tv_listed(unknown), ". As chaves certas estão na tabela.")
  }
  told <- told & keys %in% items$chave
  data.frame(key = keys[told], value = texts[told], origin = rep("", sum(told)), declared = rep(TRUE, sum(told)))
}

# The methods sheet as Markdown.
sheet <- function(items, found, language) {
  words <- WORDS[[language]]
  study <- tv_param("titulo_do_estudo")
  lines <- if (is.null(study)) paste("#", words$title) else c(paste("#", study), "", words$title)
  for (section in unique(items$secao)) {
    lines <- c(lines, "", paste("##", words[[section]]), "")
    for (i in which(items$secao == section)) {
      said <- found[found$key == items$chave[i], ]
      text <- if (nrow(said) == 0) {
        paste0("*", words$pending, "*")
      } else {
        origin <- ifelse(said$declared, words$declared, paste(words$recorded, said$origin))
        value <- gsub(WORDS$pt$unpacked, words$unpacked, said$value, fixed = TRUE)
        paste0(value, " (", origin, ")", collapse = "; ")
      }
      lines <- c(lines, paste0("- **", items[[language]][i], ":** ", gsub("[\r\n]+", " ", text)))
    }
  }
  lines
}

table_of <- function(items, found) {
  joined <- function(column, key) paste(unique(found[[column]][found$key == key]), collapse = "; ")
  data.frame(
    Chave = items$chave, Item = items$pt, Situação = items$state,
    Valor = vapply(items$chave, function(key) joined("value", key), ""),
    Origem = vapply(items$chave, function(key) joined("origin", key), ""), row.names = NULL
  )
}

draw <- function(items) {
  sections <- unique(items$secao)
  states <- c("registrado", "declarado", "pendente")
  counts <- table(factor(items$state, states), factor(items$secao, rev(sections)))
  colours <- c(tv_palette(2), "grey85")
  tv_legend(states, colours)
  graphics::par(mar = replace(graphics::par("mar"), 2, 7))
  graphics::barplot(
    counts, horiz = TRUE, col = colours, border = "white", las = 1, names.arg = unlist(WORDS$pt[rev(sections)]),
    xlab = "Itens"
  )
}

save_vectors <- function(items) {
  for (format in setdiff(strsplit(tv_param("formatos_vetoriais"), "-")[[1]], "nenhum")) {
    file <- paste0("itens-por-secao.", format)
    path <- file.path(tv_out_dir(), file)
    failure <- tryCatch(
      {
        if (format == "pdf") grDevices::cairo_pdf(path, 8, 4) else grDevices::svg(path, 8, 4)
        tryCatch({
          tv_theme()
          draw(items)
        }, finally = grDevices::dev.off())
        NULL
      },
      error = conditionMessage, warning = conditionMessage
    )
    if (is.null(failure) && file.exists(path)) {
      if (!is_whole(path, format)) {
        unlink(path)
        tv_not_written(path)
      }
      tv_save_file(paste("Itens por seção,", toupper(format)), file, over = NA)
    } else {
      unlink(path)
      tv_warn("Este R não consegue fazer a figura em ", toupper(format), ": ", failure)
    }
  }
}

# On a full disk R draws on as if nothing were, and the picture lacks its end.
is_whole <- function(path, format) {
  end <- utils::tail(readBin(path, "raw", file.size(path)), 16)
  length(grepRaw(c(pdf = "%%EOF", svg = "</svg>")[[format]], end, fixed = TRUE)) > 0
}

tv_run(analysis())
