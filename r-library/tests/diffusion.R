source("support/run.R")
options(mc.cores = 1)

# The middle slices of the example, with its crossings, and its table in the world.
example <- tv_read_nifti(existing("difusao.nii.gz"))
table <- tv_read_gradients(example)
world <- tcrossprod(table$directions, tv_axes(example$affine))
example <- tv_crop(example, rbind(c(1, 1, 7), c(27, 27, 13)))

# The same on another grid: its voxel axes in another order, some backwards. Nothing moves in the world.
on_grid <- function(order, backwards) {
  data <- aperm(example$data, c(order, 4))
  affine <- example$affine %*% diag(4)[, c(order, 4)]
  for (axis in backwards) {
    last <- dim(data)[axis] - 1
    index <- rep(list(TRUE), 4)
    index[[axis]] <- last:0 + 1
    data <- do.call(`[`, c(list(data), index))
    affine[, 4] <- affine[, 4] + affine[, axis] * last
    affine[, axis] <- -affine[, axis]
  }
  path <- tempfile(fileext = ".nii")
  tv_write_nifti(data, path, affine = affine)
  tv_write_gradients(table$b, world %*% tv_axes(affine), sub(".nii", "", path, fixed = TRUE), affine)
  path
}
grids <- c(on_grid(1:3, NULL), on_grid(1:3, 1), on_grid(c(3, 1, 2), c(2, 3)))
positive <- vapply(grids, function(path) det(tv_read_nifti(path, data = FALSE)$affine) > 0, NA)
stopifnot(any(positive), any(!positive))

beside <- function(path, extensions) paste0(sub("\\.nii$", "", path), extensions)
mrtrix <- function(program, ...) {
  if (system2(program, c(shQuote(c(...)), "-quiet", "-nthreads", "1")) != 0) stop(program, " failed")
}
degrees <- function(a, b) acos(pmin(1, abs(rowSums(a * b)))) * 180 / pi

for (path in grids) {
  # MRtrix fits the same tensors, and their directions in the world are the same.
  fa <- tv_read_nifti(file_named(run_card("dwi-metricas-dti", path), "FA"))
  judge <- tempfile(c("tensor-", "fa-", "direction-"), fileext = ".nii")
  files <- beside(path, c(".bvec", ".bval"))
  mrtrix("dwi2tensor", path, judge[1], "-fslgrad", files, "-ols", "-iter", "0")
  mrtrix("tensor2metric", judge[1], "-fa", judge[2], "-vector", judge[3], "-modulate", "none")
  volume <- tv_read_nifti(path)
  signals <- matrix(volume$data, ncol = volume$volumes)
  # Signals of zero have no logarithm, and MRtrix raises them to another floor.
  inside <- which(fa$data > 0.3 & rowSums(signals <= 0) == 0)
  stopifnot(length(inside) > 300, abs(fa$data - tv_read_nifti(judge[2])$data)[inside] < 1e-4)
  read <- tv_read_gradients(volume)
  found <- tv_tensor_measures(tv_fit_tensor(signals[inside, ], read$b, read$directions)$tensor)$direction
  axes <- tv_axes(volume$affine)
  expected <- matrix(tv_read_nifti(judge[3])$data, ncol = 3)[inside, ]
  stopifnot(degrees(tcrossprod(found, axes), expected) < 0.1)

  # The long bundle crosses the arc at 90° and the slanting one at 60°.
  results <- run_card("dwi-fodf-csd", path)
  fodf <- tv_read_nifti(file_named(results, "fODF, coeficientes descoteaux07"), data = FALSE)
  stopifnot(grepl("descoteaux07", fodf$header$description), fodf$volumes == 45)
  peaks <- tv_read_nifti(file_named(results, "Direções dos picos, ao longo dos eixos dos voxels"))$data
  count <- tv_read_nifti(file_named(results, "Número de orientações (NuFO)"))$data
  slanting <- c(sin(pi / 3) * cos(0.9), cos(pi / 3), sin(pi / 3) * sin(0.9))
  for (crossing in list(list(c(0, 10, 0), c(1, 0, 0)), list(c(0, -15, 0), slanting))) {
    voxel <- t(round(solve(volume$affine, c(crossing[[1]], 1)))[1:3] + 1)
    both <- axes %*% matrix(peaks[voxel[1], voxel[2], voxel[3], 1:6], 3)
    both <- t(both) / sqrt(colSums(both^2))
    apart <- function(fibre) min(degrees(both, rbind(fibre, fibre)))
    stopifnot(count[voxel] == 2, apart(c(0, 1, 0)) < 8, apart(crossing[[2]]) < 8)
  }
}

# The table comes along where the axes are put in another order.
turned <- tv_read_nifti(file_named(run_card("reorientar-volume", grids[3], orientacao = "lps"), "Volume reorientado"), data = FALSE)
stopifnot(
  tv_axis_letters(turned) == "LPS",
  abs(tcrossprod(tv_read_gradients(turned)$directions, tv_axes(turned$affine)) - world) < 1e-5
)

# And it turns with the head: by 90 degrees about the axis through the crown.
moved <- run_card("aplicar-transformacao", grids[3], fonte = "matriz", matriz = "0 -1 0 0  1 0 0 0  0 0 1 0", interpolacao = "vizinho")
moved <- tv_read_nifti(file_named(moved, "Volume transformado"), data = FALSE)
stopifnot(abs(tcrossprod(tv_read_gradients(moved)$directions, tv_axes(moved$affine)) - cbind(-world[, 2], world[, c(1, 3)])) < 1e-5)

# Two empty volumes, one of them without diffusion, count in no fit, and a second run of another gain is named.
changed <- function(change) {
  path <- tempfile(fileext = ".nii")
  tv_write_nifti(change(example$data), path, example, type = "float32")
  tv_write_gradients(table$b, table$directions, sub(".nii", "", path, fixed = TRUE), example$affine)
  path
}
fa <- function(path) tv_read_nifti(file_named(run_card("dwi-metricas-dti", path), "FA"))$data
whole <- fa(changed(identity))
stopifnot(!grepl("vazio|nível", tv_warnings()))
for (nothing in c(0, NaN)) {
  found <- fa(changed(function(data) {
    data[, , , c(1, 31)] <- nothing
    data
  }))
  stopifnot(grepl("nenhum ajuste: 1 e 31", tv_warnings()[1]), stats::median(abs(found - whole)[whole > 0.4]) < 0.01)
}
fa(changed(function(data) {
  data[, , , 41:64] <- 0.7 * data[, , , 41:64]
  data
}))
stopifnot(grepl("volume 1: 64 \\(\u221230%\\)", tv_warnings()[1]))
# Without one of its own b0, the b value that both share tells, also where most fibres lead the same way; a drift is none.
fa(changed(function(data) {
  data[, , , 41:63] <- 0.7 * data[, , , 41:63]
  data * rep(exp(-table$b / 2000 * table$directions[, 1]^2), each = length(data) / 64)
}))
stopifnot(grepl("A partir do volume 41, .* têm 30% menos sinal", tv_first_words()))
fa(changed(function(data) data * rep(seq(1, 1.03, length.out = 64), each = length(data) / 64)))
stopifnot(length(tv_first_words()) == 0)

# Where programs write 0 outside the brain there are no peaks.
stopifnot(tv_peaks(matrix(0, 3, 45))$count == 0)

# Grey matter beside single fibres and beside three that cross at right angles, where the tensor sees no direction.
set.seed(3)
size <- c(20, 20, 6)
voxel <- arrayInd(seq_len(prod(size)), size)
gradients <- rbind(0, 0, tv_even_directions(60))
axes <- diag(3)
for (b_value in c(1000, 3000)) {
  b <- rep(c(0, b_value), c(2, 60))
  fibres <- t(exp(-b / 1000 * (0.3 + 1.4 * tcrossprod(gradients, axes)^2)))
  clean <- matrix(exp(-b * 0.8e-3), nrow(voxel), length(b), byrow = TRUE)
  for (k in 1:3) clean[voxel[, 1] == k, ] <- rep(fibres[k, ], each = sum(voxel[, 1] == k))
  crossed <- voxel[, 1] == 5 & b_value == 3000
  clean[crossed, ] <- rep(colMeans(fibres), each = sum(crossed))
  noise <- function() rnorm(length(clean), 0, 1 / 25)
  series <- array(1000 * sqrt((clean + noise())^2 + noise()^2), c(size, length(b)))
  path <- tv_write_nifti(series, tempfile(fileext = ".nii"), affine = diag(c(2, 2, 2, 1)))
  tv_write_gradients(b, gradients, sub(".nii", "", path, fixed = TRUE), diag(4))
  count <- tv_read_nifti(file_named(run_card("dwi-fodf-csd", path), "Número de orientações (NuFO)"))$data
  stopifnot(mean(count[voxel[, 1] <= 3] == 1) > 0.95, mean(count[voxel[, 1] > 5] > 0) < 0.03)
  if (any(crossed)) stopifnot(mean(count[crossed] == 3) > 0.9)
}

# Crossings with 64 directions, b = 3000 and noise of 1/30, at all angles to the grid.
set.seed(8)
directions <- tv_even_directions(64)
response <- function(fibre) exp(-3 * (0.3 + 1.4 * tcrossprod(fibre, directions)^2))
design <- tv_fibre_design(directions, tv_single_response(response(t(c(0, 0, 1))), t(c(0, 0, 1)), directions, 8))
unit <- function(rows) rows / sqrt(rowSums(rows^2))
one <- unit(matrix(rnorm(900), 300))
across <- matrix(rnorm(900), 300)
across <- unit(across - one * rowSums(one * across))
for (angle in c(60, 90) * pi / 180) {
  two <- cos(angle) * one + sin(angle) * across
  clean <- (response(one) + response(two)) / 2
  noise <- function() rnorm(length(clean), 0, 1 / 30)
  peaks <- tv_peaks(tv_deconvolve(sqrt((clean + noise())^2 + noise()^2), design))
  nearest <- function(fibre) {
    pmin(degrees(peaks$directions[, , 1], fibre), degrees(peaks$directions[, , 2], fibre))
  }
  stopifnot(mean(peaks$count == 2) > 0.98, median(c(nearest(one), nearest(two))) < 3)
}
