# The cards whose networks tell two diagnoses apart from volumes.
source("support/run.R")
python <- warm_python("convolution")
folder <- tempfile("redes-")
dir.create(folder)

# Heads in which cases have something bright, as scanners store them: with other axes, voxels, gains and fields of view. One
# person was seen twice, and one volume has voxels without a number.
set.seed(1)
people <- data.frame(id = sprintf("p%02d", 1:20), grupo = rep(c("avô", "avó"), 10))
scanners <- list(
  list(size = c(24, 24, 24), affine = rbind(c(8, 0, 0, -92), c(0, 8, 0, -92), c(0, 0, 8, -92), c(0, 0, 0, 1))),
  list(size = c(30, 40, 26), affine = rbind(c(0, -6, 0, 120), c(0, 0, 8, -96), c(-7, 0, 0, 100), c(0, 0, 0, 1)))
)
head_of <- function(i, visit = 1) {
  scanner <- scanners[[i %% 3 %% 2 + 1]]
  voxels <- arrayInd(seq_len(prod(scanner$size)), scanner$size) - 1
  place <- (scanner$affine %*% t(cbind(voxels, 1)))[1:3, ] - rnorm(3, sd = 4)
  data <- (colSums((place / c(66, 78, 72) / runif(3, 0.85, 1.1))^2) < 1) + rnorm(ncol(place), sd = 0.05)
  # Ventricles, of a size of their own too.
  data <- data - 0.7 * (colSums((place / c(14, 26, 12) / runif(1, 0.7, 1.3))^2) < 1)
  if (people$grupo[i] == "avó") data <- data + (colSums((place - c(25, 20, 5))^2) < 24^2)
  if (i == 3) data[1:50] <- NaN
  path <- file.path(folder, paste0(people$id[i], "_visita", visit, ".nii.gz"))
  tv_write_nifti(array(data * runif(1, 1, 500), scanner$size), path, affine = scanner$affine)
}
files <- c(vapply(1:20, head_of, ""), head_of(5, 2))
# As Excel saves it in Brazil.
table <- file.path(folder, "pessoas.csv")
lines <- c("id;grupo", do.call(paste, c(people, sep = ";")))
writeBin(iconv(paste0(paste(lines, collapse = "\r\n"), "\r\n"), "UTF-8", "windows-1252", toRaw = TRUE)[[1]], table)

cards <- list(
  `cnn-2d-classificacao` = list(tamanho = 24, n_fatias = 4, epocas = 12, plano = "coronal"),
  `cnn-3d-classificacao` = list(tamanho = 16, epocas = 15)
)
for (id in names(cards)) {
  learn <- function(files, ...) {
    do.call(run_card, c(list(id, files, arquivo_tabela = table, coluna_id = "id", n_folds = 4, taxa_aprendizado = 0.003), cards[[id]], ...))
  }
  results <- learn(files, coluna_desfecho = "grupo")
  told <- table_named(results, "Previsão por participante")
  stopifnot(
    results$metrics[["Acurácia balanceada"]] >= 0.9, results$metrics$Participantes == 20,
    told$Volumes == replace(rep(1, 20), 5, 2), table(told$Dobra, told$Diagnóstico) >= 2,
    identical(learn(files, coluna_desfecho = "grupo")$metrics, results$metrics)
  )
}
stopifnot(results$metrics[["Acerto acima do modelo nulo (pontos percentuais)"]] >= 40)

refuses <- function(pattern, ...) expect_refusal(pattern, "cnn-3d-classificacao", ..., arquivo_tabela = table, coluna_id = "id")
refuses("5 participantes cada", files[1:6], coluna_desfecho = "grupo")
refuses("5 participantes cada", files[c(1, seq(2, 20, 2))], coluna_desfecho = "grupo")
