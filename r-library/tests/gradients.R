source("support/run.R")

volume <- tv_read_nifti(existing("difusao.nii.gz"))
right <- tv_read_gradients(volume)
vectors <- as.matrix(utils::read.table(existing("difusao.bvec")))
write_vectors <- function(vectors) {
  path <- tempfile(fileext = ".bvec")
  utils::write.table(vectors, path, row.names = FALSE, col.names = FALSE)
  path
}
values <- function(b = right$b) {
  path <- tempfile(fileext = ".bval")
  writeLines(paste(b, collapse = " "), path)
  path
}
check <- function(files, ...) {
  results <- run_card("tabela-gradientes-difusao", files, ...)
  stem <- sub("\\.nii.*", "", basename(utils::tail(files, 1)))
  written <- file.path(tv_out_dir(), paste0(stem, c(".bval", ".bvec")))
  c(results, list(written = written, vectors = as.matrix(utils::read.table(written[2]))))
}
same_lines <- function(found, expected) all(abs(colSums(found * expected))[right$b > 0] > 1 - 1e-6)

# Swapped and flipped axes are found and put right; a right table stays. The same cases through MRtrix's
# dwigradcheck (two minutes each) give the same order and signs.
cases <- list(
  list(vectors, "como no arquivo"), list(vectors * c(-1, 1, 1), "−x, y, z"),
  list(vectors[c(2, 1, 3), ], "y, x, z"),
  list(vectors[c(3, 1, 2), ] * c(1, 1, -1), "y, −z, x")
)
for (case in cases) {
  found <- check("difusao.nii.gz", arquivo_bval = values(), arquivo_bvec = write_vectors(case[[1]]))
  stopifnot(found$metrics$`Eixos certos da tabela` == case[[2]], same_lines(found$vectors, vectors))
}
kept <- check(
  "difusao.nii.gz", arquivo_bval = values(), arquivo_bvec = write_vectors(cases[[2]][[1]]), corrigir_eixos = FALSE
)
stopifnot(same_lines(kept$vectors, cases[[2]][[1]]))

# A line for each volume, and one b value with shorter gradients.
short <- sqrt(right$b / 2500)
columns <- check(
  "difusao.nii.gz", arquivo_bval = values(ifelse(right$b > 0, 2500, 0)),
  arquivo_bvec = write_vectors(t(vectors) * short)
)
stopifnot(same_lines(columns$vectors, vectors))
expect_near(unlist(utils::read.table(columns$written[1])) + 1, right$b + 1, 1e-4)

# A volume that was turned onto a grid of the other handedness: there the long bundle runs where the turn took
# it.
turn <- diag(4)
turn[1:3, 1:3] <- svd(matrix(c(1, 0.4, -0.3, -0.5, 1, 0.2, 0.2, -0.3, 1), 3))$u
turn[1:3, 1:3] <- turn[1:3, 1:3] * sign(det(turn[1:3, 1:3]))
transform <- tempfile(fileext = ".json")
writeLines(tv_to_json(list(matriz_4x4 = lapply(1:4, function(row) turn[row, ]))), transform)
grid <- list(
  affine = rbind(cbind(diag(2.5, 3), -35), c(0, 0, 0, 1)), spacing = rep(2.5, 3), dim = rep(29, 3),
  header = volume$header
)
moved <- tv_resample(volume, grid, turn, "vizinho")
path <- tv_write_nifti(moved$data, tempfile("movido-", fileext = ".nii"), moved)
found <- check(c("difusao.nii.gz", path), arquivo_transformacao = transform)
table <- tv_read_gradients(tv_read_nifti(path, data = FALSE), found$written[1], found$written[2])
long <- turn %*% rbind(0, seq(-6, 4, 2), 0, 1)
voxels <- t(round(solve(grid$affine, long))[1:3, ] + 1)
signals <- t(apply(voxels, 1, function(voxel) moved$data[voxel[1], voxel[2], voxel[3], ]))
direction <- tv_tensor_measures(tv_fit_tensor(signals, table$b, table$directions)$tensor)$direction
stopifnot(abs(tcrossprod(direction, tv_axes(grid$affine)) %*% turn[1:3, 2]) > cos(5 * pi / 180))

refused <- function(pattern, ...) expect_refusal(pattern, "dwi-metricas-dti", "difusao.nii.gz", ...)
refused("64 volumes, o arquivo .bval tem 63 valores", arquivo_bval = values(right$b[-1]))
refused("três linhas", arquivo_bvec = write_vectors(vectors[1:2, ]))
refused("volume 2, 3.*média", arquivo_bvec = write_vectors(replace(vectors, 4:9, 0)))
refused("Nenhum volume tem b até 50", arquivo_bval = values(right$b + 60))
refused("quase todas num plano", arquivo_bvec = write_vectors(vectors * c(1, 1, 0)))
refused("texto onde devia ter números", arquivo_bval = existing("clinica.tsv"))
expect_refusal("um volume só", "dwi-metricas-dti", "cabeca-t1.nii.gz")
expect_refusal(
  "falta “.*\\.bval”", "dwi-metricas-dti", tv_write_nifti(volume$data, tempfile(fileext = ".nii"), volume)
)
expect_refusal(
  "pelo menos 15 direções", "dwi-fodf-csd", "difusao.nii.gz",
  arquivo_bvec = write_vectors(vectors[, rep(2:10, length.out = 64)])
)

# Without tracts a right table stays, though orders that lead along the volume's longest axis give longer lines.
size <- c(40, 24, 10)
b <- rep(c(0, 1000), c(2, 30))
gradients <- rbind(0, 0, tv_even_directions(30))
set.seed(4)
clean <- array(rep(exp(-b / 1000 * (0.6 + 0.4 * gradients[, 3]^2)), each = prod(size)), c(size, length(b)))
noise <- function() rnorm(length(clean), 0, 1 / 20)
path <- tv_write_nifti(1000 * sqrt((clean + noise())^2 + noise()^2), tempfile(fileext = ".nii"), affine = diag(4))
tv_write_gradients(b, gradients, sub(".nii", "", path, fixed = TRUE), diag(4))
results <- run_card("tabela-gradientes-difusao", path)
stopifnot(
  results$metrics$`Eixos certos da tabela` == "não se pode decidir",
  utils::tail(table_named(results, "Achados")$Situação, 1) == "não decidido"
)
