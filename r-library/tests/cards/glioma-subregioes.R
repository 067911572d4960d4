source("support/run.R")

# A network of our own that names what is bright in T1c the core, in T1 the enhancement and in FLAIR the whole tumour.
install_model("brats-glioma", "glioma.py", "model.ts")

# Axes that run to the back, to the left and down.
size <- c(60, 50, 40)
affine <- rbind(c(0, -1, 0, 25), c(-1, 0, 0, 30), c(0, 0, -1, 20), c(0, 0, 0, 1))
place <- (cbind(arrayInd(seq_len(prod(size)), size) - 1, 1) %*% t(affine))[, 1:3]
ball <- function(middle, radius) array(sqrt(colSums((t(place) - middle)^2)) < radius, size)
head <- ball(c(0, 0, 0), 19)
parts <- list(t1c = ball(c(6, 4, -3), 5), t1 = ball(c(6, 4, -3), 2.5), t2 = ball(c(-6, 4, -3), 3), flair = ball(c(6, 4, -3), 9))
folder <- tempfile("glioma-")
dir.create(folder)
files <- vapply(names(parts), function(name) {
  tv_write_nifti(array(100 * head + 300 * parts[[name]], size), file.path(folder, paste0("sub-1_", name, ".nii.gz")), affine = affine)
}, "")
expected <- array(0, size)
expected[parts$flair] <- 2
expected[parts$t1c] <- 1
expected[parts$t1] <- 4
for (window in c("modelo", "128")) {
  results <- run_card("glioma-subregioes", files[c(3, 1, 4, 2)], tamanho_janela = window)
  saved <- file_named(results, "Rótulos do glioma")
  stopifnot(grepl("-glioma-rotulos.nii.gz", saved), identical(tv_read_nifti(saved)$data + 0, expected))
}
refused <- function(pattern, files) expect_refusal(pattern, "glioma-subregioes", files)
refused("Falta a sequência T2", files[-3])
other <- tv_write_nifti(array(1, c(10, 10, 10)), file.path(folder, "x_t2.nii.gz"), affine = diag(4))
refused("voxels", c(files[-3], other))
