source("support/run.R")

install_model("aurora", "aurora.py", "t1c-o.ts")
python <- warm_python("windows")

# Two metastases in one oedema, and what only looks like them: the first is bright before contrast too, the second in T2.
exam_on <- function(size, affine) {
  folder <- tempfile("aurora-")
  dir.create(folder)
  place <- tv_move_points(arrayInd(seq_len(prod(size)), size) - 1, affine)
  ball <- function(x, y, z, radius) array(colSums((t(place) - c(x, y, z))^2) < radius^2, size)
  metastases <- ball(11, 5, -4, 6) | ball(4, -8, 5, 3.5)
  tumour <- ball(7, -1, 0, 13)
  old <- ball(-12, 4, 6, 7)
  fluid <- ball(-10, -12, -9, 7)
  bright <- list(t1ce = metastases | old, T1 = old, T2 = fluid, FLAIR = tumour | fluid)
  labels <- array(0L, size)
  labels[tumour] <- 1L
  labels[metastases] <- 2L
  list(labels = labels, files = vapply(names(bright), function(name) {
    data <- array(100 * ball(0, 0, 0, 25) + 300 * bright[[name]], size)
    tv_write_nifti(data, file.path(folder, paste0("sub-1_", name, ".nii.gz")), affine = affine)
  }, ""))
}
turn <- matrix(c(0, -cos(0.2), -sin(0.2), -1, 0, 0, 0, -sin(0.2), cos(0.2)), 3)
grid <- function(axes, size, tolerance) {
  list(size = size, affine = rbind(cbind(axes, -axes %*% (size %/% 2)), c(0, 0, 0, 1)), tolerance = tolerance)
}
grids <- list(
  grid(diag(c(1, -1, -1)), c(60, 56, 58), 0), grid(2 * turn, c(30, 28, 27), 0), grid(turn %*% diag(c(0.8, 1.1, 3)), c(70, 52, 19), 0.005)
)
for (each in grids) {
  exam <- exam_on(each$size, each$affine)
  results <- run_card("metastases-aurora", exam$files)
  saved <- file_named(results, "Rótulos das metástases")
  wrong <- mean(tv_read_nifti(saved)$data != exam$labels)
  stopifnot(grepl("-aurora-rotulos.nii.gz", saved), wrong <= each$tolerance, nrow(table_named(results, "Metástases")) == 2)
}

# A network that finds metastases one voxel further along its axes shows what these are, and the mean with mirrored copies.
# The head is cut below and above, where the window is filled with what lies there, and has no numbers around it.
size <- c(44, 40, 25)
place <- arrayInd(seq_len(prod(size)), size)
set.seed(1)
data <- array(ifelse((place[, 1] - 22)^2 + (place[, 2] - 20)^2 < 200, 200 + 100 * runif(prod(size)), 0), size)
path <- tv_write_nifti(replace(data, data == 0, NaN), tempfile("T1 pos-contraste ", fileext = ".nii"), affine = diag(4), type = "float64")
limits <- stats::quantile(data, c(0.005, 0.995))
image <- array(pmin(1, (data - limits[1]) / diff(limits)), size)
shifted <- function(x, y, z) {
  index <- lapply(1:3, function(axis) pmin(size[axis], pmax(1, seq_len(size[axis]) + c(x, y, z)[axis])))
  image[index[[1]], index[[2]], index[[3]]]
}
# To the left and the back, and up.
expected <- list(`FALSE` = shifted(1, 1, -1), `TRUE` = (5 * shifted(1, 1, -1) + 4 * shifted(-1, 1, -1) + 4 * shifted(1, -1, -1)) / 13)
for (varied in c(FALSE, TRUE)) {
  results <- run_card("metastases-aurora", path, tta = varied, tamanho_janela = "128")
  found <- tv_read_nifti(file_named(results, "Metástases, probabilidade"))$data
  stopifnot(abs(found - stats::plogis(20 * expected[[as.character(varied)]] - 10)) < if (varied) 0.02 else 1e-4)
}
stopifnot(grepl("Sequências usadas: T1 com contraste\\.", text_named(results, "Modelo")))

refused <- function(pattern, files, ...) expect_refusal(pattern, "metastases-aurora", files, ...)
refused("Não há rede para T1 com contraste \\+ T2", exam$files[c("t1ce", "T2")])
refused("incompleto neste computador", exam$files["FLAIR"])
networks <- file.path(Sys.getenv("TV_MODELOS_DIR"), "aurora", c("t1-t1c-t2-fla.ts", "fla-o.ts"))
stopifnot(file.copy(networks[1], networks[2]))
refused("ela lê 4 imagens de uma vez, e não 1", exam$files["FLAIR"])
