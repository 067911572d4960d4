source("support/run.R")

corrected <- function(...) {
  results <- run_card("correcao-campo-vies", ...)
  files <- Filter(function(artifact) artifact$type == "file", results$artifacts)
  volumes <- lapply(files, function(file) tv_read_nifti(file$path)$data)
  c(stats::setNames(volumes, c("volume", "field")), metrics = list(unlist(results$metrics)))
}
saved <- function(data) tv_write_nifti(data, tempfile(fileext = ".nii.gz"), head, type = "float32")

# The example head under a known field of 0.7 to 1.4.
head <- tv_read_nifti(existing("cabeca-t1.nii.gz"))
brain <- tv_read_nifti(existing("cabeca-rotulos.nii.gz"))$data >= 2
place <- expand.grid(lapply(head$dim, function(n) seq(-1, 1, length.out = n)))
slow <- with(place, sin(1.3 * Var1 + 0.4) + 0.8 * cos(1.7 * Var2 - 0.5) + 0.6 * sin(1.5 * Var3) * Var1)
true <- array(0.7 * 2^((slow - min(slow)) / diff(range(slow))), head$dim)
uneven <- saved(head$data * true)

agreement <- function(field, mask) stats::cor(log(field[mask]), log(true[mask]))
whole <- corrected(uneven)
tissue <- head$data * true > tv_otsu(as.vector(head$data * true))
stopifnot(agreement(whole$field, tissue) > 0.95)

within <- corrected(c(uneven, saved(brain + 0)), mascara = "arquivo")
stopifnot(
  stats::sd(log(within$field / true)[brain]) < 0.005, abs(mean(within$field[brain]) - 1) < 1e-6,
  # Smooth from voxel to voxel, though it was found on a coarser copy.
  max(abs(diff(log(within$field[, 52, 46]), differences = 2))[20:68]) < 1e-3,
  all(abs(within$volume * within$field - head$data * true) < 1e-3)
)

# An even head stays as it is, whatever its unit.
stopifnot(corrected("cabeca-t1.nii.gz")$metrics[["Variação do campo (%)"]] < 2)
tiny <- corrected(saved(head$data * 1e-6), niveis = 2)
stopifnot(tiny$metrics[["Variação do campo (%)"]] < 2, all(is.finite(tiny$volume)))

# A single slice has a field too.
slice <- tv_crop(head, rbind(c(1, 1, 46), c(head$dim[1:2], 46)))
slice <- tv_write_nifti(slice$data * true[, , 46, drop = FALSE], tempfile(fileext = ".nii"), slice, type = "float32")
field <- corrected(slice)$field[, , 1]
stopifnot(stats::cor(log(field[brain[, , 46]]), log(true[, , 46][brain[, , 46]])) > 0.9)

expect_refusal("Falta a máscara", "correcao-campo-vies", "cabeca-t1.nii.gz", mascara = "arquivo")
expect_refusal(
  "grades diferentes", "correcao-campo-vies", c("cabeca-t2.nii.gz", "cabeca-rotulos.nii.gz"),
  mascara = "arquivo"
)
expect_refusal("acima de zero", "correcao-campo-vies", saved(-head$data - 1))
