#' id: importar-derivados
#' title: Importar derivados de fMRIPrep, FreeSurfer, QSIPrep e ANTs
#' summary: Lê o que outro programa já processou, sem refazer nada: que programa e versão, em que
#'   espaços, com que transformações, os confundidores de cada série e a morfometria por região.
#' description: Confundidores e morfometria só são lidos de um participante de cada vez. Para um grupo inteiro, execute em lote.
#' category: preparacao
#' inputs: json, table, nifti | 1 | 1 | Um arquivo da pasta: dataset_description.json, uma tabela
#'   de confundidores ou um volume .mgz do FreeSurfer
#' param: participante | Participante | string |  | help=Como sub-01 ou 01. Vazio usa o do arquivo
#'   escolhido, se ele disser.
#' param: profundidade_max | Níveis de pastas | integer | 8 | min=1, max=20, help=Até onde procurar
#'   abaixo da raiz. Oito bastam para os derivados do BIDS e para as pastas do FreeSurfer.
#' param: max_arquivos | Máximo de arquivos | integer | 50000 | min=100, max=1000000, help=A busca
#'   para nesse número, e o resultado avisa que os totais são parciais.
#' param: gravar_manifesto | Salvar o registro | boolean | true | help=Grava em JSON o programa, os
#'   espaços, as transformações e o resumo das tabelas lidas.
#' tags: BIDS, derivados, FreeSurfer, fMRIPrep
#' estimatedTime: 1 minuto
#' references: Esteban O, et al. fMRIPrep: a robust preprocessing pipeline for functional MRI. Nature Methods, 2019.
#' references: Fischl B. FreeSurfer. NeuroImage, 2012.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  chosen <- gsub("\\", "/", normalizePath(tv_file(), mustWork = TRUE), fixed = TRUE)
  root <- root_of(chosen)
  files <- tv_bids_files(root, most = tv_param("max_arquivos"), depth = tv_param("profundidade_max"))
  partial <- attr(files, "cut") || attr(files, "deep")
  if (attr(files, "cut")) tv_warn("A busca parou em ", nrow(files), " arquivos: os totais são parciais.")
  if (attr(files, "deep")) tv_warn("Há pastas mais fundas do que a busca foi: os totais podem ser parciais.")
  participant <- participant_of(chosen, root)
  people <- people_in(files$path)
  own <- if (!is.null(participant)) {
    within <- function(folder) grepl(paste0("/", folder, "/"), paste0("/", files$path), fixed = TRUE)
    files$path[within(participant) | within(paste0("sub-", participant))]
  }
  if (!is.null(participant) && length(own) == 0) {
    there <- if (length(people)) paste0(" Há: ", tv_listed(people), ".")
    tv_fail("Não há nada de ", participant, " nestes derivados.", there)
  }

  tv_progress(82, "Lendo os registros")
  steps <- steps_of(root, files$path)
  spaces <- spaces_of(root, files$path)
  transforms <- transforms_of(root, if (is.null(own)) files$path else own)
  read_all <- function(pattern, read) do.call(rbind, lapply(grep(pattern, own, value = TRUE), read, root = root))
  confounds <- read_all("_desc-confounds_(timeseries|regressors)\\.tsv$|_confounds\\.tsv$", read_confounds)
  regions <- read_all("(^|/)stats/[^/]+\\.stats$", read_stats)

  tv_metric("Arquivos", nrow(files))
  tv_metric("Participantes", length(people))
  tv_metric("Transformações", NROW(transforms))
  tv_text("Resultado", c(
    if (nrow(steps)) {
      version <- ifelse(is.na(steps$Versão), "(versão não registrada)", steps$Versão)
      paste0("Processado por ", paste(steps$Programa, version, collapse = " e "), ".")
    } else {
      "A pasta não diz que programa a fez."
    },
    if (anyDuplicated(steps$Programa)) {
      "Há mais de uma versão do mesmo programa nesta pasta: confira de qual vem cada arquivo."
    },
    if (is.null(participant)) "Escolha um participante para ler também os confundidores e a morfometria.",
    if (grepl("\\.mg[hz]$", chosen, ignore.case = TRUE)) surface_offset(chosen)
  ))
  if (nrow(steps)) tv_table("Programas", steps)
  if (NROW(spaces)) tv_table("Espaços", spaces)
  if (NROW(transforms)) {
    tv_table("Transformações encontradas", transforms[c("Arquivo", "De", "Para", "Tipo", "Matriz")], paste(
      "As matrizes levam do mundo de “De” ao de “Para”, em mm, com direita, frente e cima positivas. Onde o nome não diz os dois, como",
      "nos arquivos do ANTs, levam do mundo da imagem movida ao da imagem fixa."
    ))
  }
  if (NROW(confounds)) tv_table("Confundidores", confounds)
  if (NROW(regions)) {
    tv_table("Morfometria por região", regions, rows = 200)
    draw(regions)
  }
  if (tv_param("gravar_manifesto")) {
    rows <- function(table) if (NROW(table)) unname(lapply(split(table, seq_len(nrow(table))), as.list)) else list()
    record <- list(
      raiz = root, participante = participant, parcial = partial, programas = rows(steps), espacos = rows(spaces),
      transformacoes = rows(transforms), confundidores = rows(confounds),
      morfometria = list(regioes = length(unique(regions$Região)), medidas = I(as.character(unique(regions$Medida))))
    )
    tv_write_file(file.path(tv_out_dir(), "importacao.json"), tv_to_json(record[lengths(record) > 0]))
    tv_save_file("Registro da importação", "importacao.json", over = NA)
  }
}

# The derivative's folder: the one with the dataset's sheet, or the one that holds FreeSurfer's people.
root_of <- function(chosen) {
  folder <- dirname(chosen)
  if (basename(folder) == "mri") return(dirname(dirname(folder)))
  above <- folder
  while (!file.exists(file.path(above, "dataset_description.json"))) {
    if (dirname(above) == above) {
      tv_fail(
        "Não sei onde começam os derivados de “", basename(chosen), "”: nenhuma pasta acima tem dataset_description.json. ",
        "Escolha esse arquivo, uma tabela de confundidores ou um volume da pasta mri do FreeSurfer."
      )
    }
    above <- dirname(above)
  }
  above
}

# The folders of people: "sub-" and a label, or any name in FreeSurfer's layout.
people_in <- function(paths) {
  of <- function(pattern) sub(pattern, "\\2", grep(pattern, paths, value = TRUE))
  found <- unique(c(of("^(.*/)?(sub-[A-Za-z0-9]+)/.*$"), of("^(.*/)?([^/]+)/(mri|surf|stats)/.*$")))
  found[!startsWith(found, "fsaverage")]
}

participant_of <- function(chosen, root) {
  given <- tv_param("participante")
  if (!is.null(given)) return(sub("^sub-", "", trimws(given)))
  if (basename(dirname(chosen)) == "mri") return(sub("^sub-", "", basename(dirname(dirname(chosen)))))
  inside <- sub(paste0(root, "/"), "", chosen, fixed = TRUE)
  if (grepl("(^|/)sub-[A-Za-z0-9]+[/_]", inside)) sub("^(.*/)?sub-([A-Za-z0-9]+)[/_].*$", "\\2", inside)
}

# The programs that made the folder, each with its version.
steps_of <- function(root, paths) {
  found <- list()
  add <- function(name, version, source) {
    known <- length(version) && nzchar(version)
    found[[length(found) + 1]] <<- data.frame(Programa = name, Versão = if (known) version else NA, Origem = source)
  }
  for (sheet in paths[basename(paths) == "dataset_description.json"]) {
    content <- tryCatch(tv_read_json(file.path(root, sheet)), error = function(e) NULL)
    made <- content$GeneratedBy
    # Older datasets name a single pipeline.
    if (is.null(made)) made <- list(content$PipelineDescription)
    for (each in made) {
      if (is.list(each) && !is.null(each$Name)) add(as.character(each$Name), as.character(each$Version), sheet)
    }
  }
  for (stamp in paths[grepl("(^|/)scripts/build-stamp\\.txt$", paths)]) {
    line <- tv_read_lines(file.path(root, stamp), 1, warn = FALSE)
    version <- regmatches(line, regexpr("[0-9]+\\.[0-9]+(\\.[0-9]+)?", line))
    add("FreeSurfer", version, stamp)
  }
  if (any(grepl("[0-9]GenericAffine\\.mat$", paths))) add("ANTs", "", "nomes dos arquivos")
  if (length(found) == 0) return(data.frame(Programa = character(0), Versão = character(0), Origem = character(0)))
  all <- do.call(rbind, found)
  all[!duplicated(all[c("Programa", "Versão")]), ]
}

# The spaces that names speak of, with what their files' sheets say of them.
spaces_of <- function(root, paths) {
  volumes <- grep("\\.(nii|nii\\.gz|gii)$", paths, value = TRUE)
  space <- ifelse(grepl("_space-[A-Za-z0-9]+", volumes), sub("^.*_space-([A-Za-z0-9]+).*$", "\\1", volumes), NA)
  if (all(is.na(space))) return(NULL)
  found <- split(volumes, space)
  data.frame(
    Espaço = names(found), Arquivos = lengths(found),
    Referência = vapply(found, function(files) {
      for (file in utils::head(files, 5)) {
        said <- tryCatch(tv_sidecar(file.path(root, file))$SpatialReference, error = function(e) NULL)
        if (length(said)) return(paste(unlist(said), collapse = ", "))
      }
      NA_character_
    }, ""),
    row.names = NULL
  )
}

transforms_of <- function(root, paths) {
  names <- "_xfm\\.|GenericAffine\\.mat$|[0-9](Inverse)?Warp\\.nii\\.gz$|(^|/)mri/transforms/[^/]+\\.(lta|xfm)$"
  files <- grep(names, paths, value = TRUE)
  files <- files[!grepl("\\.json$", files)]
  if (length(files) == 0) return(NULL)
  part <- function(key) {
    pattern <- paste0("^.*_", key, "-([A-Za-z0-9]+).*$")
    ifelse(grepl(pattern, files), sub(pattern, "\\1", files), NA)
  }
  matrices <- lapply(file.path(root, files), function(path) tryCatch(read_itk(path), error = function(e) NULL))
  data.frame(
    Arquivo = files, De = part("from"), Para = part("to"),
    Tipo = ifelse(grepl("Warp|\\.h5$", files), "deformação ou composta", "matriz"),
    Matriz = vapply(matrices, function(matrix) {
      if (is.null(matrix)) return("não lida")
      paste(apply(matrix[1:3, ], 1, function(row) paste(signif(row, 7), collapse = " ")), collapse = " | ")
    }, "")
  )
}

# ITK's transforms lead from the fixed image to the moving one, in a world where left and back are positive. Gives the matrix
# from the moving image's world to the fixed one's, with right and front positive; NULL for what holds no single matrix.
read_itk <- function(path) {
  if (grepl("\\.mat$", path)) {
    found <- read_mat(path)
    type <- names(found)[1]
    numbers <- found[[1]]
    centre <- found$fixed
  } else if (grepl("\\.txt$|\\.tfm$", path)) {
    lines <- tv_read_lines(path, warn = FALSE)
    type <- sub("^Transform:\\s*", "", grep("^Transform:", lines, value = TRUE))
    if (length(type) != 1) return(NULL)
    values <- function(name) {
      line <- grep(paste0("^", name, ":"), lines, value = TRUE)
      as.numeric(strsplit(trimws(sub("^[^:]*:", "", line)), "\\s+")[[1]])
    }
    numbers <- values("Parameters")
    centre <- values("FixedParameters")
  } else {
    return(NULL)
  }
  if (!grepl("^(Affine|MatrixOffset).*_3_3$", type) || length(numbers) != 12) return(NULL)
  turn <- matrix(numbers[1:9], 3, byrow = TRUE)
  itk <- diag(4)
  itk[1:3, 1:3] <- turn
  itk[1:3, 4] <- numbers[10:12] + centre[1:3] - turn %*% centre[1:3]
  flip <- diag(c(-1, -1, 1, 1))
  solve(flip %*% itk %*% flip)
}

# The variables of an old MATLAB file, which is how ANTs writes a matrix.
read_mat <- function(path) {
  file <- file(path, "rb")
  on.exit(close(file))
  found <- list()
  while (length(head <- readBin(file, "integer", 5, 4, endian = "little")) == 5) {
    if (head[1] %in% c(0, 10) == FALSE || any(head[2:5] < 0) || prod(head[2:3]) > 1000) stop("no old MATLAB file")
    name <- rawToChar(utils::head(readBin(file, "raw", head[5]), -1))
    found[[name]] <- readBin(file, "double", prod(head[2:3]), if (head[1] == 10) 4 else 8, endian = "little")
  }
  found
}

# How many volumes and columns a series' confounds have, and how much the head moved. What isn't known in the first volumes
# is left out, and no zero.
read_confounds <- function(file, root) {
  table <- tv_read_table(file.path(root, file))
  moved <- table[["framewise_displacement"]]
  if (is.null(moved)) moved <- table[["FramewiseDisplacement"]]
  moved <- suppressWarnings(as.numeric(moved))
  steady <- grep("^non_steady_state", names(table))
  data.frame(
    Arquivo = file, Volumes = nrow(table), Colunas = ncol(table),
    `Deslocamento médio (mm)` = if (any(is.finite(moved))) mean(moved, na.rm = TRUE) else NA,
    `Deslocamento máximo (mm)` = if (any(is.finite(moved))) max(moved, na.rm = TRUE) else NA,
    `Volumes iniciais instáveis` = if (length(steady)) sum(rowSums(table[steady] == 1, na.rm = TRUE) > 0) else NA,
    check.names = FALSE
  )
}

MEASURES <- c(
  Volume_mm3 = "Volume (mm³)", GrayVol = "Volume cortical (mm³)", SurfArea = "Área (mm²)", ThickAvg = "Espessura média (mm)"
)

# FreeSurfer's numbers for each region, a row for each.
read_stats <- function(file, root) {
  lines <- tv_read_lines(file.path(root, file), warn = FALSE)
  header <- strsplit(trimws(sub("^# ColHeaders", "", grep("^# ColHeaders", lines, value = TRUE))), "\\s+")
  rows <- strsplit(trimws(lines[!startsWith(lines, "#") & nzchar(trimws(lines))]), "\\s+")
  if (length(header) != 1 || length(rows) == 0) return(NULL)
  rows <- rows[lengths(rows) == length(header[[1]])]
  table <- stats::setNames(as.data.frame(do.call(rbind, rows), stringsAsFactors = FALSE), header[[1]])
  name <- sub("\\.stats$", "", basename(file))
  side <- c(lh = "esquerdo", rh = "direito")[sub("\\..*", "", name)]
  do.call(rbind, lapply(intersect(names(MEASURES), names(table)), function(column) {
    data.frame(
      Tabela = name, Hemisfério = unname(side), Região = table$StructName, Medida = MEASURES[[column]],
      Valor = as.numeric(table[[column]])
    )
  }))
}

# FreeSurfer's surfaces count from the middle of the volume, not as the scanner does.
surface_offset <- function(path) {
  volume <- tv_read_mgh(path)
  middle <- drop(volume$affine %*% c(dim(volume$data)[1:3] / 2, 1))[1:3]
  paste0(
    "As superfícies deste participante contam a partir do meio do volume. Para chegar às coordenadas do aparelho, some ",
    paste(tv_number(middle, 4), collapse = "; "), " mm a x, y e z."
  )
}

draw <- function(regions) {
  measure <- if ("Espessura média (mm)" %in% regions$Medida) "Espessura média (mm)" else regions$Medida[1]
  shown <- regions[regions$Medida == measure, ]
  labels <- paste0(shown$Região, ifelse(is.na(shown$Hemisfério), "", paste0(", ", shown$Hemisfério)))
  tv_plot_rows(paste0(sub(" \\(.*", "", measure), " por região"), shown$Valor, "as de maior valor", function(i) {
    tv_draw_intervals(labels[i], shown$Valor[i], xlab = measure)
  })
}

tv_run(analysis())
