source("support/run.R")

# The example head in voxels of 4 mm, at known places.
set.seed(3)
head <- tv_read_nifti("../../examples/cabeca-t1.nii.gz")
grid <- tv_grid(head, 4)
count <- 12
true <- rbind(0, cbind(matrix(runif(33, -3, 3), 11), matrix(runif(33, -0.06, 0.06), 11)))
volumes <- lapply(seq_len(count), function(i) {
  moved <- tv_resample(head, grid, tv_motion_matrix(true[i, ], tv_middle(grid)), "media")$data
  # As frames of PET, they also differ in brightness.
  moved * (1 + i / 20) + rnorm(length(moved), 0, 3)
})
mask <- tv_dilate(tv_bright(volumes[[1]], 0.1), 2)
error <- abs(tv_follow_motion(function(i) volumes[[i]], count, grid, mask, 1) - true)
stopifnot(error[, 1:3] < 0.05, error[, 4:6] * 180 / pi < 0.3)

# A turn of 0.01 about the front, and 0.3 mm to the right: the formulas by hand.
moved <- tv_displacement(rbind(0, c(0.3, 0, 0, 0, 0.01, 0), c(0.3, 0, 0, 0, 0.01, 0)))
expect_near(moved$power, c(0, 0.8, 0))
expect_near(moved$jenkinson[2], sqrt(80^2 / 5 * 4 * (1 - cos(0.01)) + 0.3^2))
stopifnot(moved$jenkinson[3] < 1e-9)

# The example: its table of motion, and the volumes where the head jerks.
known <- as.matrix(tv_read_table(existing("tarefa_movimento.tsv")))
results <- run_card("fmri-preparo", "tarefa_bold.nii.gz")
table <- table_named(results, "Movimento e censura por volume")
error <- abs(as.matrix(table[tv_motion_names()]) - known)
stopifnot(error[, 1:3] < 0.05, error[, 4:6] * 180 / pi < 0.3, which(table$Censurado == 1) == c(54:57, 67:72))
saved <- function(results) tv_read_nifti(file_named(results, "Série preparada"))
series <- saved(results)
original <- tv_read_nifti(existing("tarefa_bold.nii.gz"))
tv_same_grid(list(series, original))
stopifnot(series$volumes == 80, series$tr == 3, tv_has_bridged(series))
# After the jerk the head lies where it lay before it, and a censored volume on the line between its neighbours.
apart <- function(data) {
  inside <- which(data[, , , 40] > 30)
  sqrt(mean((data[, , , 80][inside] - data[, , , 10][inside])^2))
}
stopifnot(apart(series$data) < apart(original$data) / 3)
stopifnot(abs(series$data[, , , 55] - (0.6 * series$data[, , , 53] + 0.4 * series$data[, , , 58])) < 1e-3)

# The table of the quality card names the volume with a faulty slice too; what is removed leaves series and table.
quality <- run_card("qualidade-fmri", "tarefa_bold.nii.gz")
table <- table_named(quality, "Movimento e censura por volume")
faults <- table_named(quality, "Lista dos cortes com falhas")
stopifnot(which(table$Censurado == 1) == c(25, 26, 55, 68, 70), faults$Volume == 25, faults$Corte == 17)
expect_near(faults[["Diferença do sinal (%)"]], -20, 0.03)
path <- as_csv(table)
results <- run_card(
  "fmri-preparo", c("tarefa_bold.nii.gz", path), criterio_censura = "tabela", tratamento = "remover",
  vizinhos_antes = 0, vizinhos_depois = 0, niveis = 1
)
table <- table_named(results, "Movimento e censura por volume")
stopifnot(saved(results)$volumes == 75, table$volume == setdiff(1:80, c(25, 26, 55, 68, 70)))
# Who goes on from there without that table takes the volumes' numbers from it if it lies beside the series, else has none.
stopifnot(is.null(tv_numbers_of_volumes(saved(results), NULL)))
utils::write.csv(table, file.path(dirname(saved(results)$path), "tabela.csv"), row.names = FALSE)
stopifnot(tv_numbers_of_volumes(saved(results), NULL) == table$volume)

# A head that stands still while its signal swings, read slice by slice: afterwards all slices swing together.
small <- tv_coarser(replace(grid, "data", volumes[1]), 2)
still <- small$data
slices <- small$dim[3]
orders <- list(
  ascendente = seq_len(slices), descendente = slices:1,
  intercalada_impar = c(seq(1, slices, 2), seq(2, slices, 2)),
  intercalada_par = c(seq(2, slices, 2), seq(1, slices, 2))
)
swing <- function(time) 1 + 0.05 * sin(2 * pi * time / 20)
for (order in names(orders)) {
  at <- (match(seq_len(slices), orders[[order]]) - 1) / slices
  data <- vapply(1:60, function(i) c(still) * rep(swing(2 * (i - 1 + at)), each = prod(small$dim[1:2])), c(still))
  path <- tempfile(fileext = ".nii")
  tv_write_nifti(array(data, c(small$dim, 60)), path, list(affine = small$affine, tr = 2), type = "float32")
  results <- run_card("fmri-preparo", path, stc_ordem = order, criterio_censura = "nenhum", niveis = 1, amostragem = 2000)
  voxel <- round(small$dim / 2)
  found <- saved(results)$data[voxel[1], voxel[2], 5:(slices - 5), 10:50]
  expected <- outer(still[voxel[1], voxel[2], 5:(slices - 5)], swing(2 * (9:49 + 0.5)))
  stopifnot(abs(found / expected - 1) < 0.005)
}

expect_refusal("série 4D", "fmri-preparo", "cabeca-t1.nii.gz")
expect_refusal("Converter com R", "fmri-preparo", "formatos/corte.dcm")
expect_refusal("80 volumes", "fmri-preparo", c("tarefa_bold.nii.gz", "clinica.tsv"))
expect_refusal("Junte a tabela", "fmri-preparo", "tarefa_bold.nii.gz", criterio_censura = "tabela")
expect_refusal("A censura deixaria", "fmri-preparo", "tarefa_bold.nii.gz", limiar_fd_power = 0.05, niveis = 1, amostragem = 1000)
expect_refusal("mesma média", "qualidade-fmri", tv_write_nifti(
  array(7L, c(6, 6, 6, 12)), tempfile(fileext = ".nii"), affine = diag(4)
))
