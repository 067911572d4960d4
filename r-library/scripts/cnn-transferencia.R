source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

# The published weights have the first digits of their SHA-256 in their name.
PUBLISHED <- c(name = "resnet18-f37072fd.pth", digest = "f37072fd")

analysis <- function() {
  weights <- weights_file()
  people <- tv_diagnosed_files(tv_param("coluna_rotulo"))
  fold <- tv_diagnosis_folds(people$class)
  size <- tv_param("tamanho")
  files <- tempfile(c("cortes-", "vistos-"))
  on.exit(unlink(files))
  counts <- integer(length(people$files))
  tv_write_file(files[1], function(put) {
    for (i in seq_along(people$files)) {
      tv_progress(20 * (i - 1) / length(people$files), "Lendo os volumes")
      slices <- tv_learning_slices(tv_read_volume(people$files[i]), size, count = tv_param("n_cortes"))
      counts[i] <<- slices$dim[3]
      put(as.vector(slices$data), 4)
    }
  })

  blocks <- if (tv_param("ajuste_fino")) tv_param("camadas_descongeladas") else 0
  seen <- tv_python("transfer.look", list(pictures = files[1], size = size, known = weights, blocks = blocks, out = files[2]), c(20, 40))
  network <- file.path(tv_out_dir(), "resnet18.pt")
  found <- tv_python("transfer.learn", list(
    pictures = files[1], size = size, seen = files[2], shape = seen$shape, known = weights, blocks = blocks,
    person = rep(as.integer(people$person), counts) - 1, labels = people$class - 1, fold = fold, classes = people$names,
    compare = tv_param("comparar"), epochs = tv_param("epocas"), batch = tv_param("lote"), rate = tv_param("taxa_aprendizado"),
    seed = tv_param("seed"), out = network
  ), c(40, 95))
  found <- lapply(found, function(rows) do.call(rbind, rows))
  report(found, people, fold, weights, seen$digest)
  tv_save_file("Rede treinada", network, "Com todos os participantes. O cartão “Explicabilidade” mostra para onde ela olha.")
  tv_save_learning_record(c("particionar", "treinar@dobra_de_treino", "avaliar"))
}

weights_file <- function() {
  folder <- file.path(Sys.getenv("TV_MODELOS_DIR"), "resnet18-imagenet")
  files <- list.files(folder, "\\.(pth|pt|safetensors)$", ignore.case = TRUE)
  if (length(files) > 1) files <- intersect(files, PUBLISHED[["name"]])
  if (length(files) != 1) {
    tv_fail(
      "Esta análise precisa dos pesos da ResNet-18, que o aplicativo não baixa. Ponha só o arquivo ", PUBLISHED[["name"]],
      " na pasta “", folder, "” e execute de novo."
    )
  }
  file.path(folder, files)
}
