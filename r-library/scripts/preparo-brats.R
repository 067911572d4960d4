#' id: preparo-brats
#' title: Preparo de exames para modelos de tumor (BraTS)
#' summary: Alinha as sequências de um exame, leva todas a voxels de 1 mm, no espaço de um molde se
#'   houver, e retira o crânio, como os modelos treinados com dados do BraTS esperam.
#' description: A referência é a T1 com contraste ou, sem ela, a primeira presente entre T1, T2 e FLAIR. As outras são registradas a ela só com rotação e translação, e ela ao molde, também assim. Cada sequência é interpolada uma única vez.
#' Os nomes dos arquivos gravados dizem a sequência e o espaço, para que os cartões dos modelos os reconheçam.
#' category: preparacao
#' inputs: nifti | 1 | 4 | As sequências de um exame: T1 com contraste, T1, T2 e FLAIR, as que
#'   houver
#' param: arquivo_molde | Molde | string |  | help=Caminho de um volume do molde, como o T1 do
#'   SRI24, que alguns modelos exigem. O aplicativo não traz esse molde: baixe-o dos autores. Vazio
#'   deixa o exame no próprio espaço.
#' param: espaco | Nome do espaço do molde | string | SRI24 | help=Vai para o nome dos arquivos,
#'   onde os modelos o procuram. Só vale com um molde.
#' param: retirar_cranio | Retirar o crânio | boolean | true | help=Deixa só o encéfalo, encontrado
#'   na sequência de referência. Desligue se os volumes já vieram sem o crânio.
#' param: mapa_t1c | Arquivo da sequência T1 com contraste | select | auto | options=auto:Pelo nome
#'   do arquivo, 1:Primeiro arquivo, 2:Segundo arquivo, 3:Terceiro arquivo, 4:Quarto arquivo, nenhum:Não
#'   há, help=Automático procura t1c, t1ce, t1gd, ce-gad ou pos-contraste no nome do arquivo.
#' param: mapa_t1 | Arquivo da sequência T1 | select | auto | options=auto:Pelo nome do arquivo,
#'   1:Primeiro arquivo, 2:Segundo arquivo, 3:Terceiro arquivo, 4:Quarto arquivo, nenhum:Não há,
#'   help=Automático procura t1 no nome do arquivo.
#' param: mapa_t2 | Arquivo da sequência T2 | select | auto | options=auto:Pelo nome do arquivo,
#'   1:Primeiro arquivo, 2:Segundo arquivo, 3:Terceiro arquivo, 4:Quarto arquivo, nenhum:Não há,
#'   help=Automático procura t2 no nome do arquivo.
#' param: mapa_flair | Arquivo da sequência FLAIR | select | auto | options=auto:Pelo nome do
#'   arquivo, 1:Primeiro arquivo, 2:Segundo arquivo, 3:Terceiro arquivo, 4:Quarto arquivo, nenhum:Não
#'   há, help=Automático procura flair no nome do arquivo.
#' param: n_cortes | Número de cortes | integer | 6 | min=1, max=60, help=Quantos cortes axiais
#'   mostra a figura de cada sequência.
#' tags: registro, encéfalo, tumor, volume
#' estimatedTime: 1 a 2 minutos

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  files <- tv_sequences()
  reference <- tv_read_volume(files[1])
  target <- find_target(reference)
  if (!is.null(target$mask)) {
    tv_metric("Volume do encéfalo", sum(target$mask) / 1000, "mL", "Com os ventrículos e o liquor dos sulcos.")
    name <- sub("_[^_]+$", "_mask.nii.gz", prepared_name(files[1], names(files)[1]))
    tv_save_nifti("Máscara do encéfalo", target$mask, name, target$grid, over = NULL)
  }

  missing <- setdiff(c("t1c", "t1", "t2", "flair"), names(files))
  if (length(missing)) {
    tv_warn(
      "O exame não tem: ", paste(tv_sequence_label(missing), collapse = ", "),
      ". Confira se o modelo que você vai usar aceita exames incompletos."
    )
  }

  first <- NULL
  rows <- list()
  for (i in seq_along(files)) {
    label <- tv_sequence_label(names(files)[i])
    reached <- function(part) tv_progress(20 + 80 * (i - 1 + part) / length(files), paste("Preparando", label))
    reached(0)
    volume <- if (i == 1) reference else tv_read_volume(files[i])
    found <- if (i == 1) {
      list(matrix = diag(4), moved = 0, similarity = NA)
    } else {
      tv_register(reference, volume, told = function(share) reached(0.6 * share))
    }
    result <- tv_resample(volume, target$grid, target$transform %*% found$matrix)
    if (!is.null(target$mask)) result$data[!target$mask] <- 0
    reached(0.8)
    tv_save_nifti(
      paste("Sequência", label), result$data, prepared_name(files[i], names(files)[i]), target$grid,
      type = "float32", over = NA
    )
    if (i == 1) {
      first <- result
      tv_plot(paste(label, "em cortes"), tv_draw_slices(result, n = tv_param("n_cortes")))
    } else {
      title <- paste(tv_sequence_label(names(files)[1]), "e", label, "em xadrez")
      tv_plot(title, tv_draw_checkerboard(first, result, n = tv_param("n_cortes")))
    }
    rows[[i]] <- data.frame(label, basename(files[i]), found$moved, found$similarity)
  }
  tv_text("Resultado", c(
    paste0("Sequências preparadas: ", paste(tv_sequence_label(names(files)), collapse = ", "), "."),
    if (is.null(tv_param("arquivo_molde"))) {
      paste0(
        "Elas ficaram no espaço do próprio exame, o de “", basename(files[1]), "”, com voxels de 1 mm. Modelos que pedem ",
        "o espaço de um molde, como o SRI24, precisam que ele seja escolhido nos parâmetros."
      )
    } else {
      paste0("Elas estão no espaço do molde, ", tv_param("espaco"), ", com voxels de 1 mm.")
    }
  ))
  table <- do.call(rbind, rows)
  names(table) <- c("Sequência", "Arquivo", "Deslocamento médio (mm)", "Informação mútua normalizada")
  tv_table("Sequências", table, "A primeira é a referência, a que as outras foram alinhadas.")
}

# Where everything goes: the grid of 1 mm, the way there from the reference, and the brain on that grid.
find_target <- function(reference) {
  tv_progress(5, "Procurando o encéfalo")
  brain <- if (tv_param("retirar_cranio")) tv_find_brain(reference)
  path <- tv_param("arquivo_molde")
  transform <- diag(4)
  if (is.null(path)) {
    grid <- tv_to_ras(replace(reference, "data", list(NULL)))
  } else {
    tv_progress(10, "Alinhando a referência ao molde")
    grid <- tv_read_volume(path)
    # Some templates come without the skull, and all with the brain.
    alone <- reference
    if (!is.null(brain)) alone$data[!brain] <- 0L
    transform <- tv_register(grid, alone)$matrix
  }
  if (any(abs(grid$spacing - 1) > 0.01)) grid <- tv_grid(grid, spacing = 1)
  mask <- if (!is.null(brain)) {
    tv_resample(replace(reference, "data", list(brain + 0)), grid, transform)$data >= 0.5
  }
  list(grid = grid, transform = transform, mask = mask)
}

# The sequence and the space stand in the name as BIDS wants them, for the cards of the models to find.
prepared_name <- function(path, sequence) {
  stem <- sub("_[A-Za-z0-9]+$", "", sub("\\.(nii|hdr|img)(\\.gz)?$", "", tv_name_with_person(path), ignore.case = TRUE))
  parts <- grep("^(ce|space|desc)-", strsplit(stem, "_")[[1]], value = TRUE, invert = TRUE)
  paste0(paste(c(
    parts, if (sequence == "t1c") "ce-gad",
    if (!is.null(tv_param("arquivo_molde"))) paste0("space-", gsub("[^A-Za-z0-9]", "", tv_param("espaco"))),
    "desc-brats", c(t1c = "T1w", t1 = "T1w", t2 = "T2w", flair = "FLAIR")[[sequence]]
  ), collapse = "_"), ".nii.gz")
}

tv_run(analysis())
