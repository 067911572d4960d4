source("support/run.R")
folder <- tempfile("unet-")
dir.create(folder)
python <- warm_python("segmentation")

# Heads of several scanners with a ball in each, as bright as nothing else inside the skull. The eighth and the tenth have
# none, the second lies on turned axes, and the third lacks numbers at its edge. Names put the mask first in every other pair.
set.seed(1)
size <- c(32, 30, 12)
affine <- rbind(c(5, 0, 0, -77.5), c(0, 5, 0, -72.5), c(0, 0, 10, -55), c(0, 0, 0, 1))
turned <- affine[, c(2, 3, 1, 4)]
files <- unlist(lapply(1:12, function(i) {
  grid <- if (i == 2) list(size[c(2, 3, 1)], turned) else list(size, affine)
  place <- (cbind(arrayInd(seq_len(prod(size)), grid[[1]]) - 1, 1) %*% t(grid[[2]]))[, 1:3]
  from <- function(middle) sqrt(colSums((t(place) - middle)^2))
  lesion <- from(runif(3, -25, 25)) < runif(1, 14, 22) & !i %in% c(8, 10)
  head <- 100 * (from(0) < 70) + 80 * lesion
  head <- runif(1, 0.5, 5) * (head + rnorm(length(head), 0, 5))
  if (i == 3) head[1:9] <- NaN
  write <- function(data, ending) {
    tv_write_nifti(array(data, grid[[1]]), file.path(folder, sprintf("sub-%02d_%s.nii.gz", i, ending)), affine = grid[[2]])
  }
  c(write(head, "T1w"), write(lesion, if (i %% 2) "lesion" else "Zlesion"))
}))
# Saved by a program with axes of its own.
mirrored <- tv_to_ras(tv_read_volume(files[10]), c(-1, 1, 1))
tv_write_nifti(mirrored$data, files[10], affine = mirrored$affine)
files <- sort(files)
train <- function(files, ...) run_card("cnn-segmentacao-unet", files, tamanho = 32, lote = 4, taxa_aprendizado = 0.003, ...)

results <- train(files, epocas = 12, fracao_validacao = 0.3)
pairs <- table_named(results, "Pares")
exams <- table_named(results, "Medidas por exame")
stopifnot(
  results$metrics$Dice > 0.9, grepl("T1w", pairs$Volume), grepl("lesion", pairs$Máscara), pairs$`Cortes com lesão`[c(8, 10)] == 0,
  nrow(exams) == 4, sum(exams$`Lesão (mL)` == 0) == 1, is.na(exams$Dice) == (exams$`Lesão (mL)` == 0),
  results$metrics$`Marcado em exames sem lesão (mL)` < 5
)
# The same seed gives the same network, and somebody's two exams stay together.
visits <- sub("sub-02", "sub-01_ses-2", files)
invisible(file.copy(files, visits))
again <- function() train(visits, epocas = 2, fracao_validacao = 0.5)
first <- again()
pairs <- table_named(first, "Pares")
stopifnot(identical(first$metrics, again()$metrics), rowSums(table(pairs$Participante, pairs$Uso) > 0) == 1)

# Visits of people whom no "sub-" names, as hospitals call their files.
steps <- functions_of("cnn-segmentacao-unet")
cases <- list(
  list(c("PAC01_v1_FLAIR", "PAC01_v2_FLAIR", "PAC02_v1_FLAIR"), c(1, 1, 2)),
  list(c("PAC01_20210314", "PAC01_2022-03-14", "PAC02_14.03.2021"), c(1, 1, 2)),
  list(c("Ana/2021/t1", "Ana/baseline/t1", "Ivo/2021/t1"), c(1, 1, 2)),
  list(c("Zé visita 1", "Zé 6 meses", "Zélia visita 1"), c(1, 1, 2)),
  # Volunteers, men and women.
  list(c("controles/V01_FLAIR", "controles/V02_FLAIR", "pacientes/P01_FLAIR"), 1:3),
  list(c("M01", "M02", "F01"), 1:3)
)
for (case in cases) {
  found <- steps$people_in_names(paste0("/estudo/", case[[1]], ".nii.gz"), case[[1]])
  if (!all(match(found, unique(found)) == case[[2]])) stop(toString(case[[1]]), ": ", toString(found))
}
unnamed <- file.path(folder, sub("sub-0?(\\d+)_", "PAC\\1_v1_", basename(files)))
unnamed <- sub("PAC(2|4|6)_v1", "PAC1_v\\1", unnamed)
invisible(file.copy(files, unnamed))
found <- train(unnamed, epocas = 1)
pairs <- table_named(found, "Pares")
stopifnot(
  length(unique(pairs$Participante)) == 9, rowSums(table(pairs$Participante, pairs$Uso) > 0) == 1,
  !grepl("participante", text_named(found)), !is.null(found$metrics[["Exames fora do treino"]])
)

# What the network marked, measured voxel by voxel.
mask <- list(data = rep(c(TRUE, FALSE), c(30, 70)), spacing = c(10, 10, 10))
expect_near(steps$compare(mask, seq_len(100) %in% 11:50), c(40 / 70, 20 / 50, 20 / 30, 20 / 40, 30, 40, 20))

# One bad epoch at the end is no turn.
told <- function(losses) paste0("", steps$told_by_losses(losses))
stopifnot(
  grepl("mais épocas", told(c(30:2, 4))), grepl("mais épocas", told(1)), grepl("depois da época 12:", told(c(12:1, 2:19))),
  told(c(30:16, rep(15, 15))) == ""
)

# Pairs from a folder for each person, and all volumes and then all masks, from two folders.
paired <- function(...) {
  paths <- file.path(tempfile("pares-", folder), c(...))
  for (path in paths) {
    dir.create(dirname(path), FALSE, TRUE)
    tv_write_nifti(array(if (grepl("mask", path)) rep(0:1, each = 32) else rnorm(64), c(4, 4, 4)), path, affine = diag(4))
  }
  vapply(steps$pairs_of(paths, c(...)), function(pair) toString(pair$names), "")
}
stopifnot(
  paired("a/1.nii", "a/2.nii", "mask/1.nii", "mask/2.nii") == c("a/1.nii, mask/1.nii", "a/2.nii, mask/2.nii"),
  paired("sub-1_ses-1.nii", "sub-1_ses-2.nii", "d/sub-1_mask1.nii", "d/sub-1_mask2.nii")[2] == "sub-1_ses-2.nii, d/sub-1_mask2.nii",
  paired("Ana/mask.nii", "Ana/t1.nii", "Ivo/mask.nii", "Ivo/t1.nii")[2] == "Ivo/mask.nii, Ivo/t1.nii",
  paired("1.nii", "1mask.nii", "2.nii", "2mask.nii")[2] == "2.nii, 2mask.nii"
)
# Scans without noise hold few values too, and a healthy one as many as a mask.
mask_of <- function(...) {
  volumes <- lapply(list(...), function(values) list(data = rep(values, each = 9), dim = c(9, length(values), 1)))
  steps$which_is_mask(volumes, c("a", "b"))
}
stopifnot(
  mask_of(c(0, 100, 130), c(0, 0, 1)) == 2, mask_of(c(0, 0, 0), c(0, 100, 0)) == 1, mask_of(c(0, 1, 2), 1:200 / 7) == 1
)

refused <- function(pattern, files) expect_refusal(pattern, "cnn-segmentacao-unet", files)
refused("um ficou sem par", files[1:5])
refused("nenhum dos dois é uma máscara", grep("T1w", files, value = TRUE)[1:4])
refused("os dois são máscaras", grep("lesion", files, value = TRUE)[1:4])
refused("mas são de sub-03 e de sub-01", files[c(1, 6, 3, 4)])
refused("pelo menos dois participantes com lesão marcada.*há 1", files[c(1:2, 15:16)])
refused("voxels", c(files[1:2], tv_write_nifti(array(1:0, c(4, 4, 4)), file.path(folder, "small.nii"), affine = diag(4)), files[3]))
