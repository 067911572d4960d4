source("support/run.R")
source("support/python.R")
source("support/pictures.R")
install_model("wmh-synthseg", "white_matter.py", "model.safetensors")
python <- warm_python("white_matter")
card <- function(file, margin = 50, ...) run_card("lesoes-substancia-branca", file, margem_recorte = margin, ...)

found <- vapply(pictures(), function(picture) {
  labels <- tv_read_nifti(file_named(card(picture$path), "Estruturas e lesões"))
  mean(labels$data == ifelse(picture$lesion, 77, 24))
}, 0)
stopifnot(found >= c(1, 1, 0.995))

# Two lesions in a series' second volume, of which the small one counts as what is around it.
balls <- array(0, c(32, 32, 32, 2))
balls[5:20, 5:20, 5:20, 2] <- 1
balls[25:26, 25:26, 25:26, 2] <- 1
series <- tv_write_nifti(balls, tempfile("serie-", fileext = ".nii.gz"), affine = diag(4))
results <- card(series, 0, volume_4d = 2, volume_minimo_lesao = 9, limiar_wmh = 0.5)
expect_near(results$metrics, c(16^3 / 1000, 1))
stopifnot(
  grepl("menores que 9 mm³ descartadas: 1", text_named(results)),
  tv_read_nifti(file_named(results, "Estruturas e lesões"))$data[25, 25, 25] == 24
)

steps <- functions_of("lesoes-substancia-branca")
head <- tv_read_volume(slab_of("cabeca-t2.nii.gz"))
expect_prepared(steps$prepared(head, tv_finite(head)), head$path, "white")
