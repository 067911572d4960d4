# Lesions of six people: as somebody drew them, and as a made-up model marks them.
set.seed(57)
size <- c(24, 24, 16)
places <- as.matrix(expand.grid(lapply(size, seq_len)))
ball <- function(centre, radius) array(colSums((t(places) - centre)^2) <= radius^2, size)
affine <- rbind(cbind(diag(c(-2, 2, 3)), c(23, -23, -23)), c(0, 0, 0, 1))
write_mask <- function(mask, name) {
  tv_write_nifti(mask + 0L, path("lesoes", name), affine = affine, type = "uint8", description = "Lesions, made up")
}
names <- sprintf("sub-%02d", 1:6)
for (i in seq_along(names)) {
  drawn <- ball(c(8, 8, 8), 2 + i / 3) | ball(c(17, 16, 8), 3)
  # The model moves every lesion by a voxel, finds no small one in the last, and marks another where there is none.
  marked <- ball(c(9, 8, 8), 2 + i / 3) | (i < 6 & ball(c(17, 15, 8), 3)) | (i %% 2 == 0 & ball(c(6, 19, 5), 1.5))
  write_mask(drawn, paste0(names[i], "_manual.nii.gz"))
  write_mask(marked, paste0(names[i], "_modelo.nii.gz"))
}
utils::write.csv(data.frame(
  exame = names, referencia = paste0(names, "_manual.nii.gz"), predicao = paste0(names, "_modelo.nii.gz")
), path("lesoes", "pares.csv"), row.names = FALSE, quote = FALSE)
