source("support/python.R")
source("support/run.R")
stopifnot(as.numeric(ask_python("cards/extrair-encefalo-synthstrip.py")) < 1e-5)

# Weights of our own, for which everything above half the highest value is brain, run through the very same code.
install_model("synthstrip", "strip.py", "model.safetensors")

# A tilted head whose axes run down, to the left and to the back, with the brain away from its middle.
size <- c(75, 81, 77)
angle <- 0.2
turned <- matrix(c(0, sin(angle), -cos(angle), -1, 0, 0, 0, -cos(angle), -sin(angle)), 3)
affine <- rbind(cbind(2 * turned, c(70, 60, 75)), c(0, 0, 0, 1))
world <- t((cbind(arrayInd(seq_len(prod(size)), size) - 1, 1) %*% t(affine))[, 1:3])
middle <- rowMeans(world)
away <- c(12, -8, 5)
far <- sqrt(colSums((world - middle)^2))
brain <- array(sqrt(colSums((world - middle - away)^2)) < 40, size)
head <- array(ifelse(brain, 900, ifelse(far < 62, 200, ifelse(far < 70, 5, NaN))), size)
path <- tv_write_nifti(head, tempfile("cabeça ", fileext = ".nii.gz"), affine = affine)

ask_network <- tv_python
tv_python <- function(name, arguments, ...) {
  seen <<- array(readBin(arguments$volume, "numeric", prod(arguments$size), 4, endian = "little"), arguments$size)
  ask_network(name, arguments, ...)
}
results <- run_card("extrair-encefalo-synthstrip", path)
mask <- tv_read_nifti(file_named(results, "Máscara do encéfalo"))
# Voxels of 2 mm come back as they were.
stopifnot(
  identical(mask$data > 0, brain), grepl("synthstrip-mascara.nii.gz", mask$path), grepl("model.safetensors", text_named(results, "Modelo")[1])
)
# The network sees the left, the bottom and the front as ends of its axes.
centre <- function(part) colMeans(which(part, arr.ind = TRUE))
stopifnot(dim(seen) == 192, range(seen) == c(0, 1))
expect_near(centre(seen == 1) - centre(seen > 0.1), drop(away %*% turned[, c(2, 1, 3)] * c(1, 1, -1)), 0.3)
# Borders that the network doesn't know: 5 mm out from that of 1 mm, 4 mm in from that of -1 mm.
for (border in c(6, -5)) {
  mask <- tv_read_nifti(file_named(run_card("extrair-encefalo-synthstrip", path, borda_mm = border), "Máscara do encéfalo"))
  radius <- (sum(mask$data > 0) * 8 * 3 / 4 / pi)^(1 / 3)
  expect_near(radius, if (border > 0) 45 else 36, 0.5)
}
expect_refusal("incompleto neste computador", "extrair-encefalo-synthstrip", path, variante = "bebe")
