source("support/run.R")

install_model("lst-ai", "lesions.py", "UNet3D_MS_final_mdlA.onnx")
Sys.setenv(PYTHONPATH = normalizePath("support/onnx"))
store <- file.path(Sys.getenv("TV_MODELOS_DIR"), "lst-ai")

# A brain with two lesions, bright in FLAIR and dark in T1, wherever a grid has its voxels.
brain_on <- function(size, affine) {
  folder <- tempfile("em-")
  dir.create(folder)
  place <- tv_move_points(arrayInd(seq_len(prod(size)), size) - 1, affine)
  ball <- function(x, y, z, radius) array(colSums((t(place) - c(x, y, z))^2) < radius^2, size)
  lesions <- ball(12, 5, -4, 5) | ball(-9, -8, 6, 3.5)
  brain <- ball(0, 0, 0, 24)
  write <- function(data, name) tv_write_nifti(data, file.path(folder, name), affine = affine)
  list(lesions = lesions, brain = brain, files = c(
    write(array(300 * brain - 200 * lesions, size), "sub-1_T1w.nii.gz"), write(array(100 * brain + 300 * lesions, size), "sub-1_FLAIR.nii.gz")
  ))
}
run <- function(case, ...) {
  results <- run_card("lesoes-esclerose-multipla", case$files, ...)
  read <- function(title) tv_read_nifti(file_named(results, title))$data
  list(results = results, mask = read("Lesões, máscara") > 0, probability = read("Lesões, probabilidade"))
}

# The atlas holds its voxels from right to left, from top to bottom and from back to front; the exam in another order.
atlas <- rbind(c(-1, 0, 0, 32), c(0, 0, 1, -30), c(0, -1, 0, 27), c(0, 0, 0, 1))
tv_write_nifti(array(1L, c(65, 56, 60)), file.path(store, "sub-mni152_space-mni_t1bet.nii.gz"), affine = atlas)
exam <- brain_on(c(65, 60, 56), rbind(c(1, 0, 0, -32), c(0, -1, 0, 29), c(0, 0, 1, -28), c(0, 0, 0, 1)))
found <- run(exam, extrator = "synthstrip", registro = "greedy")
stopifnot(
  identical(found$mask, exam$lesions), grepl("-em-lesoes.nii.gz", file_named(found$results, "Lesões, máscara")),
  abs(found$probability - ifelse(exam$lesions, 2, exam$brain) / 3) < 1e-5,
  found$results$metrics$`Volume das lesões` == sum(exam$lesions), nrow(table_named(found$results, "Lesões")) == 2
)

# Elsewhere the card refuses, or brings the brain to the middle; the networks in TorchScript come first where they are.
for (letter in c("A", "B", "C")) {
  network <- file.path(store, paste0("UNet3D_MS_final_mdl", letter))
  stopifnot(file.copy(paste0(network, ".onnx"), paste0(network, ".ts")))
}
Sys.unsetenv("PYTHONPATH")
turn <- 2 * matrix(c(0, -cos(0.2), -sin(0.2), -1, 0, 0, 0, -sin(0.2), cos(0.2)), 3)
coarse <- brain_on(c(40, 34, 36), rbind(cbind(turn, -turn %*% c(22, 17, 15)), c(0, 0, 0, 1)))
expect_refusal("com o molde “.*sub-mni152_space-mni_t1bet.nii.gz”", "lesoes-esclerose-multipla", coarse$files)
found <- run(coarse, grade = "seguir", tamanho_minimo_mm3 = 250)
lesions <- tv_components(coarse$lesions)
stopifnot(
  grepl("grade do atlas", tv_warnings()), identical(found$mask, lesions == 1L), nrow(table_named(found$results, "Lesões")) == 1,
  grepl("fora da máscara e da contagem: 1", text_named(found$results)), grepl("mdlC.ts", text_named(found$results, "Pesos"))
)

refused <- function(pattern, files = exam$files, ...) expect_refusal(pattern, "lesoes-esclerose-multipla", files, ...)
refused("Falta a sequência FLAIR", exam$files[1])
flat <- tv_write_nifti(exam$brain, tempfile("flair-", fileext = ".nii"), affine = tv_read_nifti(exam$files[1])$affine)
refused("valores do encéfalo são iguais", c(exam$files[1], flat))
unlink(paste0(network, ".ts"))
refused("não tem “UNet3D_MS_final_mdlC.ts”", motor = "torchscript")
