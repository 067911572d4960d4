source("support/run.R")

# Weights of our own, for which everything above half the highest value is brain, run through the very same code.
install_model("synthstrip", "strip.py", "model.safetensors")

# An oblique volume with voxels of its own: the mask comes back to its grid, on the right side.
size <- c(50, 44, 60)
angle <- 0.2
affine <- rbind(cbind(
  matrix(c(0, 3 * cos(angle), 3 * sin(angle), -3.5, 0, 0, 0, -2.5 * sin(angle), 2.5 * cos(angle)), 3), c(70, -50, -60)
), c(0, 0, 0, 1))
world <- (cbind(arrayInd(seq_len(prod(size)), size) - 1, 1) %*% t(affine))[, 1:3]
middle <- colMeans(world) + c(12, -8, 5)
far <- sqrt(colSums((t(world) - middle)^2))
head <- array(ifelse(far < 40, 900, ifelse(far < 60, 200, ifelse(far < 70, 5, NaN))), size)
path <- tv_write_nifti(head, tempfile("cabeca-", fileext = ".nii.gz"), affine = affine)
results <- run_card("extrair-encefalo-synthstrip", path)
mask <- tv_read_nifti(file_named(results, "Máscara do encéfalo"))
brain <- array(far < 40, size)
stopifnot(
  identical(mask$dim[1:3], size + 0), 2 * sum(mask$data > 0 & brain) / (sum(mask$data > 0) + sum(brain)) > 0.97,
  grepl("synthstrip-mascara.nii.gz", file_named(results, "Máscara do encéfalo")), grepl("model.safetensors", text_named(results, "Modelo")[1])
)
expect_refusal("incompleto neste computador", "extrair-encefalo-synthstrip", path, variante = "bebe")
