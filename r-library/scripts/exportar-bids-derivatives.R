#' id: exportar-bids-derivatives
#' title: Exportar derivados em BIDS-Derivatives
#' summary: Copia máscaras, mapas de rótulos e volumes registrados para uma pasta no padrão
#'   BIDS-Derivatives, com a ficha de cada arquivo e a do conjunto, e confere byte a byte que nada
#'   mudou.
#' description: Ou todos os arquivos são exportados, ou nenhum. Um arquivo que já existe na pasta de destino nunca é substituído.
#' category: preparacao
#' inputs: nifti | 1 | * | Os volumes derivados a publicar (máscara, rótulos, volume registrado)
#' param: nome_do_conjunto | Nome do conjunto | string |  | required=true, help=Vai para o campo
#'   Name de dataset_description.json.
#' param: datatipo | Pasta da modalidade | select | anat | options=anat:anat, beh:beh, dwi:dwi, eeg:eeg, fmap:fmap, func:func, ieeg:ieeg, meg:meg, micr:micr, motion:motion, mrs:mrs, nirs:nirs, perf:perf, pet:pet,
#'   help=Fica entre a pasta do participante e o arquivo.
#' param: sufixo | Sufixo | select | do-arquivo | options=do-arquivo:O do nome do arquivo, bold:bold, dseg:dseg
#'   (rótulos), dwi:dwi, flair:FLAIR, mask:mask (máscara), probseg:probseg (probabilidade por
#'   tecido), stat:stat (mapa estatístico), t1w:T1w, t2w:T2w, help=O último bloco do nome, que diz
#'   o que o arquivo é.
#' param: rotulo_desc | Rótulo desc- | string |  | help=Distingue este derivado dos outros do mesmo
#'   participante. Sem ele, dois derivados teriam o mesmo nome, e o cartão recusa.
#' param: participante | Participante (sub-) | string |  | help=Vazio lê o participante do nome de
#'   cada arquivo.
#' param: sessao | Sessão (ses-) | string |  | help=Vazio lê a sessão do nome de cada arquivo. Sem
#'   sessão, o arquivo vai direto para a pasta da modalidade.
#' param: espaco | Espaço (space-) | string |  | help=Como MNI152NLin2009cAsym. Preenchido, pede
#'   também a referência espacial.
#' param: referencia_espacial | Referência espacial | string |  | help=O endereço ou o nome exato
#'   do molde a que o espaço se refere. Vai como está para o campo SpatialReference.
#' param: raiz_bruta | Pasta do conjunto original | string |  | help=A raiz BIDS dos dados brutos.
#'   Com ela, as fontes são escritas em relação ao conjunto, e não como caminhos deste computador.
#'   O cartão nunca grava dentro dela.
#' param: apelido_do_bruto | Apelido do conjunto original | string | raw | help=Como as fontes
#'   citam o conjunto original; só letras e números.
#' param: padrao_de_origem | Arquivo de origem | string |  | help=O caminho do arquivo de que cada
#'   derivado veio, a partir da raiz dos dados brutos, com {sub} e {ses} no lugar dos rótulos, como
#'   sub-{sub}/anat/sub-{sub}_T1w.nii.gz.
#' param: descricao_do_arquivo | Descrição de cada arquivo | string |  | help=Uma frase para o
#'   campo Description. Vazio não escreve o campo.
#' param: licenca | Licença | string |  | help=Como CC0 ou CC-BY-4.0. Fica registrada no conjunto.
#' param: doi | DOI do depósito | string |  | help=Preencha só depois de depositar o conjunto.
#' param: pasta_de_saida | Pasta de destino | string |  | help=Vazio grava em “bids-derivatives”,
#'   na pasta de resultados da execução.
#' tags: BIDS, derivados, publicação
#' estimatedTime: alguns segundos
#' references: Gorgolewski KJ, et al. The brain imaging data structure, a format for organizing and describing outputs of neuroimaging experiments. Scientific Data, 2016.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  files <- tv_files()
  unpacked <- !tv_is_nifti(files)
  if (any(unpacked)) {
    tv_fail("“", basename(files[unpacked][1]), "” não é NIfTI (.nii ou .nii.gz), o formato do BIDS para volumes.")
  }
  shut <- files[file.access(files, 4) != 0]
  if (length(shut)) tv_fail("Sem permissão para ler “", basename(shut[1]), "”. Confira as permissões do arquivo.")
  if (!is.null(tv_param("espaco")) && is.null(tv_param("referencia_espacial"))) {
    tv_fail("Com o espaço preenchido, o BIDS pede a referência espacial: o endereço ou o nome do molde.")
  }
  raw <- raw_root()
  target <- target_folder(raw)
  plan <- do.call(rbind, lapply(files, place_of))
  refuse_collisions(plan, target)
  plan$source <- vapply(seq_len(nrow(plan)), function(i) source_of(plan[i, ], raw), "")
  description <- description_of(target, raw)

  tv_progress(10, "Copiando")
  write_all(plan, target, description, raw)
  tv_progress(95, "Pronto")

  tv_metric("Arquivos exportados", nrow(plan))
  tv_metric("Participantes", length(unique(plan$sub)))
  tv_text("Resultado", c(
    paste0(
      "Conjunto em ", target, ", com ", tv_counted(nrow(plan), "derivado", "derivados"),
      ". Cada cópia é igual ao original, byte a byte."
    ),
    if (all(plan$source == "")) {
      "Sem arquivo de origem: as fichas não têm o campo Sources. Informe a pasta do conjunto original e o arquivo de origem."
    }
  ))
  tv_table("Arquivos exportados", data.frame(
    Original = basename(plan$file), `No conjunto` = plan$path, Fonte = ifelse(plan$source == "", NA, plan$source),
    `Tamanho (MB)` = file.size(plan$file) / 1e6, check.names = FALSE
  ))
  if (startsWith(target, tv_out_dir())) {
    tv_save_file("Ficha do conjunto", file.path(target, "dataset_description.json"), over = NA)
  }
}

# A path as it is once links are followed, also where its last folders don't exist yet.
resolved <- function(path) {
  path <- path.expand(gsub("^\"|\"$", "", path))
  missing <- character(0)
  while (!file.exists(path) && dirname(path) != path) {
    missing <- c(basename(path), missing)
    path <- dirname(path)
  }
  paste(c(sub("/$", "", normalizePath(path, "/")), missing), collapse = "/")
}

raw_root <- function() {
  root <- tv_param("raiz_bruta")
  if (is.null(root)) return(NULL)
  if (!file.exists(file.path(path.expand(root), "dataset_description.json"))) {
    tv_fail("“", root, "” não é a raiz de um conjunto BIDS: não tem dataset_description.json.")
  }
  resolved(root)
}

target_folder <- function(raw) {
  chosen <- tv_param("pasta_de_saida")
  target <- resolved(if (is.null(chosen)) file.path(tv_out_dir(), "bids-derivatives") else chosen)
  if (!is.null(raw) && startsWith(paste0(target, "/"), paste0(raw, "/"))) {
    tv_fail("A pasta de destino fica dentro do conjunto original, que nunca é alterado. Escolha outra.")
  }
  if (is.null(raw) && !is.null(chosen) && is_in_raw_data(target)) {
    tv_fail(
      "A pasta de destino fica dentro de um conjunto de dados brutos, que nunca é alterado. Escolha uma fora dele, ou na pasta ",
      "“derivatives” dele."
    )
  }
  if (file.exists(target) && !dir.exists(target)) tv_fail("“", target, "” é um arquivo, não uma pasta.")
  target
}

# Whether a folder is a dataset that isn't one of derivatives, or lies in it elsewhere than in its "derivatives".
is_in_raw_data <- function(folder) {
  inner <- ""
  repeat {
    sheet <- file.path(folder, "dataset_description.json")
    known <- file.exists(sheet)
    derived <- known && identical(tv_read_json(sheet)$DatasetType, "derivative")
    if (derived) return(FALSE)
    if ((known || grepl("^sub-[A-Za-z0-9]+$", inner)) && inner != "derivatives") return(TRUE)
    if (dirname(folder) == folder) return(FALSE)
    inner <- basename(folder)
    folder <- dirname(folder)
  }
}

# A label may only hold letters and digits.
label <- function(text, what) {
  if (is.null(text)) return(NULL)
  text <- sub("^(sub|ses|desc|space)-", "", text)
  plain <- gsub("[^A-Za-z0-9]", "", chartr("ÁÀÂÃÉÊÍÓÔÕÚÜÇáàâãéêíóôõúüç", "AAAAEEIOOOUUCaaaaeeiooouuc", text))
  if (plain == "") tv_fail("O rótulo ", what, " “", text, "” não tem nenhuma letra nem número.")
  if (plain != text) {
    tv_warn("O rótulo ", what, " virou “", plain, "”: o BIDS só admite letras sem acento e números.")
  }
  plain
}

SUFFIXES <- c(t1w = "T1w", t2w = "T2w", flair = "FLAIR")

# Where a file goes: its folder and name in the dataset.
place_of <- function(file) {
  parts <- as.list(tv_bids_parts(file))
  given <- list(
    sub = label(tv_param("participante"), "do participante"), ses = label(tv_param("sessao"), "da sessão"),
    space = label(tv_param("espaco"), "do espaço"), desc = label(tv_param("rotulo_desc"), "desc-")
  )
  parts <- utils::modifyList(parts, given[lengths(given) > 0])
  chosen <- tv_param("sufixo")
  if (chosen != "do-arquivo") parts$suffix <- if (chosen %in% names(SUFFIXES)) SUFFIXES[[chosen]] else chosen
  if (is.null(parts$sub)) {
    tv_fail("O nome “", basename(file), "” não diz o participante, como em sub-01_mask.nii.gz. Preencha “Participante”.")
  }
  if (is.null(parts$suffix)) {
    tv_fail("O nome “", basename(file), "” não termina num sufixo do BIDS, como mask. Escolha o sufixo.")
  }
  session <- if (!is.null(parts$ses)) paste0("ses-", parts$ses)
  stem <- paste(c(paste0("sub-", parts$sub), session, tv_param("datatipo"), tv_bids_name(parts)), collapse = "/")
  ending <- if (grepl("gz$", file, ignore.case = TRUE)) ".nii.gz" else ".nii"
  data.frame(
    file = file, sub = parts$sub, ses = if (is.null(parts$ses)) "" else parts$ses, stem = stem, path = paste0(stem, ending)
  )
}

refuse_collisions <- function(plan, target) {
  twice <- plan$stem[duplicated(tolower(plan$stem))]
  if (length(twice)) {
    same <- basename(plan$file[tolower(plan$stem) == tolower(twice[1])])
    tv_fail(
      "“", same[1], "” e “", same[2], "” teriam o mesmo nome no conjunto, ", basename(twice[1]), ". Exporte-os um a um, ",
      "cada um com seu rótulo desc-."
    )
  }
  there <- file.exists(file.path(target, plan$path)) | file.exists(file.path(target, paste0(plan$stem, ".json")))
  if (any(there)) {
    tv_fail("“", plan$path[there][1], "” já existe no conjunto, e nada é substituído. Dê outro rótulo desc- ou outra pasta.")
  }
}

# What a file was made from, as BIDS cites it; "" when that isn't known.
source_of <- function(row, raw) {
  pattern <- tv_param("padrao_de_origem")
  if (is.null(pattern)) return("")
  if (grepl("{ses}", pattern, fixed = TRUE) && row$ses == "") {
    tv_fail("O arquivo de origem pede a sessão, e “", basename(row$file), "” não tem nenhuma.")
  }
  path <- gsub("{ses}", row$ses, gsub("{sub}", row$sub, pattern, fixed = TRUE), fixed = TRUE)
  full <- if (is.null(raw)) path.expand(path) else file.path(raw, path)
  if (!file.exists(full)) tv_fail("Não encontrei o arquivo de origem de “", basename(row$file), "”: ", full)
  if (is.null(raw)) return(normalizePath(full, "/"))
  if (!startsWith(normalizePath(full, "/"), paste0(raw, "/")) && grepl("..", path, fixed = TRUE)) {
    tv_fail("O arquivo de origem fica fora do conjunto original: ", path)
  }
  paste0("bids:", alias(), ":", path)
}

alias <- function() label(tv_param("apelido_do_bruto"), "do conjunto original")

# The text of the dataset's sheet. One that is there already has to be of the same dataset, and stays but for a link that it
# lacks: NULL when nothing changes.
description_of <- function(target, raw) {
  there <- file.path(target, "dataset_description.json")
  name <- tv_param("nome_do_conjunto")
  if (file.exists(there)) {
    known <- tv_read_json(there)
    if (!identical(known$Name, name) || !identical(known$DatasetType, "derivative")) {
      tv_fail(
        "A pasta de destino já tem outro conjunto, “", known$Name, "”. Escolha outra pasta, ou dê o mesmo nome para ",
        "acrescentar a ele."
      )
    }
    return(if (!is.null(raw)) with_link(there, known$DatasetLinks, alias(), link_to(raw)))
  }
  if (length(list.files(target))) tv_fail("A pasta de destino não está vazia e não é um conjunto BIDS. Escolha outra.")
  description <- list(
    Name = name, BIDSVersion = "1.10.0", DatasetType = "derivative", GeneratedBy = list(list(Name = "Trevalion Lumacrest")),
    License = tv_param("licenca"), DatasetDOI = tv_param("doi"),
    DatasetLinks = if (!is.null(raw)) stats::setNames(list(link_to(raw)), alias())
  )
  tv_to_json(description[lengths(description) > 0])
}

link_to <- function(folder) paste0("file://", utils::URLencode(folder))

with_link <- function(sheet, links, alias, link) {
  known <- links[[alias]]
  if (!is.null(known)) {
    if (identical(sub("/$", "", utils::URLdecode(known)), utils::URLdecode(link))) return(NULL)
    tv_fail(
      "No conjunto de destino o apelido “", alias, "” já é de outro conjunto original, ", known, ". Dê outro apelido a este, ou ",
      "escolha outra pasta de destino."
    )
  }
  # The rest of the sheet stays as whoever wrote it has it.
  text <- paste(tv_read_lines(sheet, encoding = "UTF-8", warn = FALSE), collapse = "\n")
  entry <- gsub("^\\{|\\}$", "", tv_to_json(stats::setNames(list(link), alias)))
  put <- function(pattern, ...) {
    at <- regexpr(pattern, text)
    if (at > 0) regmatches(text, at) <<- paste0(...)
    at > 0
  }
  put('"DatasetLinks"\\s*:\\s*(\\{\\s*\\}|null)', '"DatasetLinks": {', entry, "}") ||
    put('"DatasetLinks"\\s*:\\s*\\{', '"DatasetLinks": {', entry, ", ") || put("\\{", '{"DatasetLinks": {', entry, "}, ")
  text
}

# Everything is made beside the target first, so that a failure leaves it as it was.
write_all <- function(plan, target, description, raw) {
  parent <- dirname(target)
  dir.create(parent, recursive = TRUE, showWarnings = FALSE)
  # An existing folder may be a disk of its own, or the only place where one may write.
  place <- if (dir.exists(target)) target else parent
  made <- tempfile(".exportando-", place)
  on.exit(unlink(made, recursive = TRUE))
  if (!dir.create(made, showWarnings = FALSE)) tv_fail("Não posso gravar em “", place, "”. Escolha outra pasta de destino.")
  for (i in seq_len(nrow(plan))) {
    copy <- file.path(made, plan$path[i])
    dir.create(dirname(copy), recursive = TRUE, showWarnings = FALSE)
    if (!file.copy(plan$file[i], copy, copy.mode = FALSE) || !same_bytes(plan$file[i], copy)) {
      tv_fail(
        "A cópia de “", basename(plan$file[i]), "” não ficou igual ao original. Confira o espaço no disco; nada foi ",
        "exportado."
      )
    }
    sheet <- list(
      Sources = if (plan$source[i] != "") I(plan$source[i]),
      SpatialReference = if (!is.null(tv_param("espaco"))) tv_param("referencia_espacial"),
      Description = tv_param("descricao_do_arquivo")
    )
    sheet <- sheet[lengths(sheet) > 0]
    tv_write_file(file.path(made, paste0(plan$stem[i], ".json")), if (length(sheet)) tv_to_json(sheet) else "{}")
    tv_progress(10 + 80 * i / nrow(plan), "Copiando")
  }
  if (!is.null(description)) tv_write_file(file.path(made, "dataset_description.json"), description)
  if (!dir.exists(target) && file.rename(made, target)) return(invisible())

  # The sheet comes last: it may replace one.
  files <- list.files(made, recursive = TRUE)
  files <- c(setdiff(files, "dataset_description.json"), intersect(files, "dataset_description.json"))
  moved <- character(0)
  for (file in files) {
    to <- file.path(target, file)
    dir.create(dirname(to), recursive = TRUE, showWarnings = FALSE)
    if (file != "dataset_description.json" && file.exists(to) || !suppressWarnings(file.rename(file.path(made, file), to))) {
      unlink(file.path(target, moved))
      tv_fail("Não consegui gravar “", file, "” no conjunto. Nada foi exportado.")
    }
    moved <- c(moved, file)
  }
}

same_bytes <- function(a, b) {
  if (file.size(a) != file.size(b)) return(FALSE)
  files <- list(file(a, "rb"), file(b, "rb"))
  on.exit(for (each in files) close(each))
  repeat {
    blocks <- lapply(files, readBin, "raw", 1e7)
    if (!identical(blocks[[1]], blocks[[2]])) return(FALSE)
    if (length(blocks[[1]]) == 0) return(TRUE)
  }
}

tv_run(analysis())
