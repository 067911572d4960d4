source("support/run.R")
source("support/python.R")

# The example head bent by a known smooth field of up to 8 mm, with noise of its own, in voxels of 3 mm.
set.seed(1)
head <- tv_read_nifti("../../examples/cabeca-t1.nii.gz")
grid <- tv_grid(head, 3)
template <- tv_resample(head, grid, method = "media")
atlas <- tv_resample(tv_read_nifti("../../examples/cabeca-rotulos.nii.gz"), grid, method = "vizinho")
bend <- tv_smooth(replace(grid, "data", list(array(rnorm(3 * prod(grid$dim)), c(grid$dim, 3)))), 45)
size <- sqrt(rowSums(matrix(bend$data, ncol = 3)^2))
bend$data <- bend$data * 8 / max(size[atlas$data > 0])
scan <- tv_warp(template, grid, bend)
scan$data <- scan$data + rnorm(length(scan$data), 0, 3)
labels <- tv_warp(atlas, grid, bend, method = "vizinho")

folder <- tempfile("espaço comum ")
dir.create(folder)
write <- function(volume, name) tv_write_nifti(volume$data, file.path(folder, name), volume)
paths <- c(write(scan, "exame.nii.gz"), write(template, "molde.nii.gz"))
judged <- ask_python(
  "common-space.py", paths[1], paths[2], write(bend, "campo.nii.gz"), write(labels, "rotulos.nii.gz"),
  write(atlas, "atlas.nii.gz")
)
judged <- as.numeric(strsplit(judged, " ")[[1]])

results <- run_card("registro-espaco-comum", paths)
files <- Filter(function(artifact) artifact$type == "file", results$artifacts)
saved <- stats::setNames(vapply(files, `[[`, "", "path"), vapply(files, `[[`, "", "title"))
stopifnot(results$metrics[["Voxels dobrados (%)"]] == 0)

# Where the template is read for each of the scan's voxels, by the convention that the record tells.
matrix_found <- tv_read_transform(saved[["Ficha do campo de deformação"]], part = TRUE)
inverse <- tv_read_field(saved[["Campo inverso"]])
voxels <- arrayInd(which(labels$data > 0), grid$dim) - 1
through <- function(matrix, places) t(matrix[1:3, ] %*% rbind(t(places), 1))
places <- through(grid$affine, voxels)
moved <- through(matrix_found, places)
found <- moved + tv_values_at(inverse, moved)
true <- places + tv_values_at(bend, places)
error <- mean(sqrt(rowSums((found - true)^2)))
if (error > 1.2 * judged[1]) stop(error, " mm away, the judge ", judged[1])

brought <- run_card(
  "aplicar-campo-deformacao", c(file.path(folder, "atlas.nii.gz"), paths[1]), arquivo_campo = saved[["Campo inverso"]],
  ficha_campo = saved[["Ficha do campo de deformação"]], sentido = "para_movel"
)
grey <- tv_read_nifti(Filter(function(artifact) artifact$type == "file", brought$artifacts)[[1]]$path)$data == 2
overlap <- 2 * sum(grey & labels$data == 2) / (sum(grey) + sum(labels$data == 2))
if (overlap < judged[2] - 0.02) stop("grey matter overlaps by ", overlap, ", the judge's by ", judged[2])

# A scan that ends within the head: nothing pulls at its end.
brain <- which(apply(atlas$data > 1, 3, any))
seen <- seq_len(max(brain) - 3)
cut <- tv_crop(template, rbind(c(1, 1, 1), c(grid$dim[1:2], length(seen))))
cut$data <- cut$data + rnorm(length(cut$data), 0, 3)
found <- tv_deform(template, cut, diag(4))
pulled <- sqrt(rowSums(matrix(found$forward$data[, , seen, ], ncol = 3)^2))[atlas$data[, , seen] > 1]
stopifnot(max(pulled) < 1, found$agreement > found$before - 0.002)

# Where the template is bright and the scan dark, as between a T1 and a T2, both would be bent for nothing. The card
# warns of it.
coarse <- tv_resample(template, tv_grid(head, 6), method = "media")
dark <- replace(coarse, "data", list(ifelse(coarse$data < 25, coarse$data, 200 - coarse$data)))
stopifnot(tv_deform(coarse, dark, diag(4))$opposite > 0.1, tv_deform(coarse, coarse, diag(4))$opposite < 0.01)

Sys.setenv(HOME = folder, TV_TEMPLATE_MNI = "")
expect_refusal("Falta o molde", "registro-espaco-comum", paths[1])
