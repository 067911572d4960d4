# AI models that a run uses. The application finds the calls below in the script's text and fetches the
# weights before the run begins, so the model's id stands in the call as a plain text:
# tv_modelo("wmh-synthseg").

# What a model's folder says of its weights. A download writes it last: without it, files are missing.
MODEL_RECORDS <- c("procedencia.json", "provenance.json")

# The folder with the model's weights.
tv_modelo <- function(id) {
  folder <- tv_input("models")[[id]]
  if (is.null(folder) && nzchar(Sys.getenv("TV_MODELOS_DIR"))) {
    stored <- file.path(Sys.getenv("TV_MODELOS_DIR"), id)
    if (any(file.exists(file.path(stored, MODEL_RECORDS)))) folder <- require_frozen(id, stored)
  }
  if (is.null(folder)) {
    reason <- tv_input("models_errors")[[id]]
    tv_fail(
      "O modelo “", id, "” não está neste computador",
      if (is.null(reason)) "; a tela Modelos de IA diz se ele pode ser baixado." else paste0(": ", reason)
    )
  }
  tv_note_model(id)
  folder
}

# The folder of a model of which the application learns only now, once its weights are those that the run's project froze.
require_frozen <- function(id, folder) {
  for (file in if (!isTRUE(proven[[id]])) tv_input("models_frozen")[[id]]) {
    path <- file.path(folder, file$arquivo)
    if (file.exists(path) && tv_python("digest.sha256", list(path = path)) == file$sha256) next
    tv_fail(
      "O peso do modelo “", id, "” mudou desde que o projeto “", file$projeto, "” o congelou (", file$arquivo, "). Ponha o ",
      "arquivo de volta, ou descongele o modelo em Configurações › Rigor."
    )
  }
  proven[[id]] <- TRUE
  folder
}

proven <- new.env()

# One file of the model. Without a name, the only one that is no record of its origin or terms.
tv_modelo_arquivo <- function(id, file = NULL) {
  folder <- tv_modelo(id)
  if (is.null(file)) file <- setdiff(list.files(folder), c(MODEL_RECORDS, "LICENCA.txt"))
  path <- file.path(folder, file)
  if (length(path) != 1 || !file.exists(path)) {
    tv_fail(
      "O modelo “", id,
      "” está incompleto neste computador. Remova-o na tela Modelos de IA, instale-o de novo e execute."
    )
  }
  path
}

# Where the weights came from, as the application recorded it; NULL without a record.
tv_modelo_procedencia <- function(id) {
  records <- file.path(tv_modelo(id), MODEL_RECORDS)
  records <- records[file.exists(records)]
  if (length(records)) tv_read_json(records[1])
}

# Which weights ran, as a sentence for the result. "path" is the file that tv_modelo_arquivo() gave.
tv_weights_told <- function(id, path) {
  recorded <- Filter(function(file) identical(file$arquivo, basename(path)), tv_modelo_procedencia(id)$arquivos)
  digest <- if (length(recorded)) recorded[[1]]$sha256
  # Who put the files there by hand may have recorded none.
  if (is.null(digest)) digest <- tv_python("digest.sha256", list(path = path))
  paste0("Pesos do modelo: ", basename(path), ", SHA-256 ", digest, ".")
}

# The digest of the weights with which a model made these files, as the records in the folders of their runs tell it. NULL
# when one of the files has none, or when they differ.
tv_weights_behind <- function(id, files) {
  digests <- unique(lapply(unique(dirname(files)), weights_near, id))
  if (length(digests) == 1 && length(digests[[1]])) digests[[1]][1]
}

# The digests of all files of the model, as the record of the run says whose outputs lie in a folder.
weights_near <- function(folder, id) {
  for (level in 1:3) {
    for (path in list.files(folder, "^ficha-modelo(-.+)?\\.json$", full.names = TRUE)) {
      record <- tryCatch(tv_read_json(path), error = function(e) NULL)
      if (identical(record$modelId, id)) {
        digests <- vapply(record$pesos, function(file) as.character(file$sha256Local), "")
        return(digests[nzchar(digests)])
      }
    }
    folder <- dirname(folder)
  }
  character(0)
}
