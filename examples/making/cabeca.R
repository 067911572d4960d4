# A head.
set.seed(21)
size <- c(88, 104, 92)
affine <- rbind(cbind(diag(c(-2, 2, 2)), c(87, -103, -91)), c(0, 0, 0, 1))
t1 <- scan_head(size, affine, diag(4), c(0, 170, 15, 35, 105, 150, 35, 85), 3)
tv_write_nifti(t1, path("cabeca-t1.nii.gz"), affine = affine, type = "int16", description = "T1, made up")

index <- rbind(t(as.matrix(expand.grid(lapply(size, function(n) seq_len(n) - 1)))), 1)
labels <- c(0, 0, 0, 1, 2, 3, 4, 5)[tissue_at(affine %*% index) + 1]
tv_write_nifti(
  array(as.integer(labels), size), path("cabeca-rotulos.nii.gz"), affine = affine,
  description = "Labels, made up"
)
write_tsv(data.frame(
  index = 1:5, name = c("Liquor", "Substância cinzenta", "Substância branca", "Ventrículos", "Lesão")
), "cabeca-rotulos.tsv")

# The second scan: other voxels, other contrast, and the head turned and shifted in between.
turn <- function(axis, degrees) {
  angle <- degrees * pi / 180
  others <- setdiff(1:3, axis)
  m <- diag(4)
  m[others, others] <- c(cos(angle), sin(angle), -sin(angle), cos(angle))
  m
}
to_t1 <- turn(1, 5) %*% turn(2, -4) %*% turn(3, 8)
to_t1[1:3, 4] <- c(4, -6, 3)
size <- c(64, 72, 48)
affine <- rbind(cbind(diag(c(3, 3, 4)), c(-94.5, -106.5, -94)), c(0, 0, 0, 1))
t2 <- scan_head(size, affine, to_t1, c(0, 90, 10, 200, 115, 80, 200, 170), 3)
tv_write_nifti(t2, path("cabeca-t2.nii.gz"), affine = affine, type = "int16", description = "T2, made up")
write_json(list(
  tipo = "rigida", movel = "cabeca-t2.nii.gz", referencia = "cabeca-t1.nii.gz",
  matriz_4x4 = lapply(1:4, function(row) to_t1[row, ])
), "cabeca-t2-para-t1.json")
