source("support/run.R")
source("support/python.R")
options(mc.cores = 1)

directions <- tv_even_directions(32)
b <- rep(c(0, 1000, 2000), c(2, 32, 32))
gradients <- rbind(0, 0, directions, directions)
file <- tempfile()
utils::write.table(cbind(b, gradients), file, row.names = FALSE, col.names = FALSE)

# dipy's own signals, and what it finds in them.
judged <- utils::read.table(text = ask_python("diffusion-models.py", file))
split <- lapply(split(judged[, -1], judged[, 1]), as.matrix)
kurtosis <- split$kurtosis
for (weighted in c(TRUE, FALSE)) {
  found <- tv_kurtosis_measures(tv_fit_kurtosis(kurtosis[, -(1:3)], b, gradients, weighted), 2000)
  stopifnot(abs(cbind(found$mk, found$ak, found$rk) - kurtosis[, 1:3]) < 0.01, found$problem == 0)
}
water <- split$water
found <- tv_fit_free_water(water[, -(1:3)], b, gradients)
stopifnot(abs(found$fraction - water[, 1]) < 0.01, abs(tv_tensor_measures(found$tensor)$fa - water[, 2]) < 0.01)

# Noise that hides the little tissue beside much water doesn't turn the water into tissue.
set.seed(2)
slow <- b * 0.5
share <- rep(c(0.9, 1), each = 200)
clean <- outer(1 - share, exp(-slow / 1000 * (0.3 + 1.4 * gradients[, 1]^2))) + outer(share, exp(-slow * 3e-3))
noise <- function() rnorm(length(clean), 0, 1 / 25)
found <- tv_fit_free_water(sqrt((clean + noise())^2 + noise()^2), slow, gradients)
stopifnot(abs(tapply(found$fraction, share, mean) - c(0.9, 1)) < 0.05)

# Fibres that run across all axes of the world, slow tissue and fluid, side by side and mixed.
fibre <- c(2, 1, -1.5) / sqrt(7.25)
size <- c(14, 10, 6)
voxel <- arrayInd(seq_len(prod(size)), size)
parts <- cbind(voxel[, 1] <= 5, voxel[, 1] > 5 & voxel[, 1] <= 9, voxel[, 1] > 9) + 0
mixed <- voxel[, 3] == 6
parts[mixed, ] <- rep(c(0.6, 0, 0.4), each = sum(mixed))
alone <- 1000 * rbind(
  exp(-b / 1000 * (0.3 + 1.4 * as.vector(gradients %*% fibre)^2)), exp(-b * 0.8e-3), exp(-b * 3e-3)
)
series <- array(parts %*% alone, c(size, length(b)))
# The world's x axis as it is and turned round, and a grid turned by 90°.
for (axes in list(diag(3), diag(c(-1, 1, 1)), matrix(c(0, 1, 0, -1, 0, 0, 0, 0, 1), 3))) {
  affine <- rbind(cbind(2 * axes, 0), c(0, 0, 0, 1))
  path <- tv_write_nifti(series, tempfile(fileext = ".nii"), affine = affine)
  tv_write_gradients(b, gradients %*% axes, sub(".nii", "", path, fixed = TRUE), affine)
  results <- run_card("dwi-modelos-avancados", path)
  map <- function(title) {
    path <- file_named(results, title)
    matrix(tv_read_nifti(path)$data, prod(size))
  }
  shares <- vapply(c("fibras", "tecido lento", "líquido"), function(tissue) {
    map(paste("Fração de sinal:", tissue))[, 1]
  }, numeric(prod(size)))
  stopifnot(abs(shares - parts) < 0.06, abs(map("Fração de água livre")[, 1] - parts[, 3]) < 0.01)
  tensor <- tv_tensor_measures(map("Tensor sem a água livre (mm²/s)"))
  peaks <- tv_peaks(map("fODF multi-tecido, coeficientes descoteaux07")[mixed, ])$directions[, , 1]
  for (found in list(tensor$direction[mixed, ], peaks)) {
    stopifnot(abs(tcrossprod(found, axes) %*% fibre) > cos(2 * pi / 180))
  }
}

# A low shell of few directions leaves the fine detail to the other one: where fibres cross, both are seen.
few <- c(1:2, seq(3, 34, 4), 35:66)
across <- c(1, -2, 0) / sqrt(5)
crossing <- (alone[1, ] + 1000 * exp(-b / 1000 * (0.3 + 1.4 * as.vector(gradients %*% across)^2))) / 2
crossed <- voxel[, 1] == 1
some <- matrix(series, prod(size))
some[crossed, ] <- rep(crossing, each = sum(crossed))
path <- tv_write_nifti(array(some[, few], c(size, length(few))), tempfile(fileext = ".nii"), affine = affine)
tv_write_gradients(b[few], gradients[few, ] %*% axes, sub(".nii", "", path, fixed = TRUE), affine)
results <- run_card("dwi-modelos-avancados", path, rodar_dki = FALSE, rodar_agua_livre = FALSE)
peaks <- tv_peaks(map("fODF multi-tecido, coeficientes descoteaux07")[crossed, ])
stopifnot(peaks$count == 2)
for (k in 1:2) {
  found <- abs(tcrossprod(peaks$directions[, , k], axes) %*% cbind(fibre, across))
  stopifnot(pmax(found[, 1], found[, 2]) > cos(8 * pi / 180))
}

# With one shell only the guess can run, and only when it is asked for.
one <- b < 1500
path <- tv_write_nifti(series[, , , one], tempfile(fileext = ".nii"), affine = affine)
tv_write_gradients(b[one], gradients[one, ] %*% axes, sub(".nii", "", path, fixed = TRUE), affine)
refused <- function(pattern, ...) expect_refusal(pattern, "dwi-modelos-avancados", path, ...)
refused("multi-tecido: precisa de duas cascas.*Curtose.*duas cascas.*Água livre: com uma só casca")
refused("exige a difusividade média", agua_casca_unica = TRUE)
results <- run_card("dwi-modelos-avancados", path, agua_casca_unica = TRUE, md_tecido_prior = 0.75)
stopifnot(table_named(results, "Modelos")$Rodou == c("não", "não", "sim"))
fraction <- map("Fração de água livre")
stopifnot(abs(tapply(fraction, parts[, 3], mean) - c(0, 0.4, 1)) < 0.1)
