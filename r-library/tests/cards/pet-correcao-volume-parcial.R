source("support/run.R")
source("support/python.R")

# What the scanner sees of regions with these activities, the first one being that of the background.
scan <- function(labels, fwhm, activity) {
  path <- tempfile("pet-", fileext = ".nii")
  join <- function(numbers) paste(numbers, collapse = ",")
  ask_python("cards/pet-correcao-volume-parcial.py", labels, path, join(fwhm), join(activity))
  path
}
correct <- function(...) run_card("pet-correcao-volume-parcial", ...)
regions_of <- function(results) table_named(results, "Captação por região")
map_of <- function(results) {
  tv_read_nifti(Filter(function(artifact) artifact$type == "file", results$artifacts)[[1]]$path)$data
}

activity <- c(0.5, 2, 12, 4, 1, 18)
head <- tv_read_nifti(existing("cabeca-rotulos.nii.gz"))
labels <- head$path
whole <- correct(c(scan(labels, c(6, 6, 6), activity), labels), fwhm_mm = 6, rotulo_cinzenta = 2, rotulo_referencia = 3)
table <- regions_of(whole)
expect_near(table$`Com GTM`, activity[c(2:6, 1)], 0.005)
expect_near(table$`Razão com GTM`, activity[c(2:6, 1)] / 4, 0.005)
expect_near(range(map_of(whole)[head$data == 2]), c(12, 12), 0.005)

# A field of view that ends within the head, stored from the side, with another width along each axis; in the air a fragment
# of three voxels, and a corner without values.
cut <- aperm(head$data[10:60, 20:104, 30:70], c(3, 1, 2))
cut[40, 1, 80:82] <- 6L
affine <- head$affine
affine[1:3, 4] <- (affine %*% c(9, 19, 29, 1))[1:3]
labels <- tv_write_nifti(cut, tempfile("cut-", fileext = ".nii"), affine = affine[, c(3, 1, 2, 4)])
pet <- scan(labels, c(5, 6, 8), c(activity, activity[1]))
holed <- tv_read_nifti(pet)
holed$data[1:15, 1:20, ] <- NaN
tv_write_nifti(holed$data, pet, holed, type = "float64")
cut_results <- correct(c(pet, labels), fwhm_mm = 5, fwhm_y_mm = 6, fwhm_z_mm = 8, rotulo_cinzenta = 2)
expect_near(regions_of(cut_results)$`Com GTM`, activity[c(2:6, 1)], 0.005)
grey <- map_of(cut_results)[cut == 2 & is.finite(holed$data)]
expect_near(range(grey, na.rm = TRUE), c(12, 12), 0.005)
# Whoever sees these numbers must know that they hold only if the head ends there.
stopifnot(
  mean(is.na(grey)) < 0.01, is.na(map_of(cut_results)[1, 1, 1]), grepl("chegam ao fim do campo de visão", tv_warnings()),
  any(grepl("^6 \\(", table_named(cut_results, "Registro do cálculo")$Valor))
)

# Three hundred regions that fill the field, and one that does.
cubes <- array(0L, c(40, 40, 12))
cubes[] <- (slice.index(cubes, 1) - 1) %/% 4 + 10 * ((slice.index(cubes, 2) - 1) %/% 4) + 100 * ((slice.index(cubes, 3) - 1) %/% 4) + 1
for (map in list(cubes, cubes^0)) {
  labels <- tv_write_nifti(map, tempfile("cubes-", fileext = ".nii"), affine = diag(c(2, 2, 2, 1)))
  true <- 1 + seq_len(max(map)) %% 7
  filled <- correct(c(scan(labels, c(4, 4, 4), c(0, true)), labels), fwhm_mm = 4, metodo = "gtm")
  expect_near(regions_of(filled)$`Com GTM`, true, 0.005)
}

refused <- function(pattern, files = c(pet, cut_labels), fwhm_mm = 5, ...) {
  expect_refusal(pattern, "pet-correcao-volume-parcial", files, fwhm_mm = fwhm_mm, ...)
}
cut_labels <- tv_write_nifti(cut, tempfile("cut-", fileext = ".nii"), affine = affine[, c(3, 1, 2, 4)])
refused("Falta a largura", fwhm_mm = 0)
refused("grades diferentes", c(pet, labels))
refused("não é um atlas", c(cut_labels, pet))
refused("não tem a região 9. Ela tem: 1, 2, 3, 4, 5", rotulo_referencia = 9)
refused("região 6 tem menos de 10 voxels", rotulo_cinzenta = 6)
refused("qual região é a substância cinzenta", metodo = "mg")
refused("número de condição .* acima do limite", fwhm_mm = 50)
