source("support/run.R")
source("support/python.R")

mirrored <- function(file, ...) {
  results <- run_card("espelhar-hemisferios", file, ...)
  Filter(function(artifact) artifact$type == "file", results$artifacts)[[1]]$path
}
# What nibabel says: largest difference in value, share compared, whether it is the same volume stored anew.
judged <- function(...) as.numeric(strsplit(ask_python("cards/espelhar-hemisferios.py", ...), " ")[[1]])

# A volume that is stored from above, with broken numbers and left and right along its second axis.
set.seed(8)
affine <- rbind(c(0, -2, 0, 31.4), c(0, 0, 3, -20), c(-1.5, 0, 0, 9), c(0, 0, 0, 1))
volume <- tv_write_nifti(
  array(rnorm(11 * 30 * 8), c(11, 30, 8)), tempfile("volume-", fileext = ".nii.gz"), affine = affine,
  type = "float64"
)
centre <- 31.4 - 29
reflected <- mirrored(volume)
again <- mirrored(reflected)
stopifnot(
  judged(volume, reflected, centre) == c(0, 1, 0),
  identical(tv_read_nifti(again)$data, tv_read_nifti(volume)$data),
  identical(tv_read_nifti(again)$affine, tv_read_nifti(volume)$affine)
)
between <- judged(volume, mirrored(volume, plano = "informado", plano_mm = 1.3), 1.3)
stopifnot(between[1] < 1e-5, between[2] > 0.9, between[2] < 1)

# Stored the other way round nothing moves, however the volume lies.
tilted <- tv_write_nifti(
  tv_read_nifti(volume)$data, tempfile("inclinado-", fileext = ".nii"), type = "float64",
  affine = rbind(cbind(matrix(c(0.6, 0.8, 0, -0.8, 0.6, 0, 0, 0, 1), 3), 5), c(0, 0, 0, 1)) %*% affine
)
for (file in c(volume, tilted)) {
  stored <- judged(file, mirrored(file, modo = "reordenar"))
  stopifnot(stored[1] < 1e-5, stored[2:3] == 1)
}
expect_refusal("inclinado.*voxels \\(.* mm\\)", "espelhar-hemisferios", tilted)

# Between voxels, labels stay labels; a series is mirrored whole.
labels <- tv_read_nifti(mirrored("cabeca-rotulos.nii.gz", plano = "informado", plano_mm = 0.7))$data
stopifnot(labels %in% 0:5)
series <- existing("bids/sub-01/func/sub-01_task-repouso_bold.nii.gz")
back <- tv_read_nifti(mirrored(mirrored(series)))
stopifnot(identical(back$data, tv_read_nifti(series)$data), back$tr == 2)

# Without an orientation in the header the side is the person's to tell.
unknown <- tempfile(fileext = ".nii")
packed <- gzfile(existing("cabeca-rotulos.nii.gz"), "rb")
bytes <- readBin(packed, "raw", 2e6)
close(packed)
writeBin(replace(bytes, 253:256, as.raw(0)), unknown)
expect_refusal("não diz como está orientado", "espelhar-hemisferios", unknown)
expect_refusal("Sem orientação", "espelhar-hemisferios", unknown, eixo_lr = "1", plano = "x-zero")
stopifnot(identical(
  tv_read_nifti(mirrored(unknown, eixo_lr = "2"))$data[, 104:1, ], tv_read_nifti(unknown)$data
))
expect_refusal("é o eixo 2", "espelhar-hemisferios", volume, eixo_lr = "1")
expect_refusal("sairia todo", "espelhar-hemisferios", volume, plano = "informado", plano_mm = 400)
