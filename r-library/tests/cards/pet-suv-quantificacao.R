source("support/run.R")

# Regions with known SUVs after 185 MBq of F-18 were given to somebody of 62.5 kg, 55 minutes before: a gram of the body
# would hold 2960 Bq if the dose were spread evenly and didn't decay.
size <- c(6, 5, 4)
affine <- diag(c(4, 4, 4, 1))
suv <- array(rep(c(1, 2.5, 8, 0.4), each = 30), size)
regions <- array(rep(c(1L, 4L, 7L, 0L), each = 30), size)
evenly <- 2960 * 2^(-55 / 109.8)
pet <- function(data, sidecar = NULL) {
  path <- tempfile("pet-", fileext = ".nii.gz")
  if (!is.null(sidecar)) writeLines(tv_to_json(sidecar), sub("nii.gz", "json", path, fixed = TRUE))
  tv_write_nifti(data, path, affine = affine, type = "float64")
}
atlas <- tv_write_nifti(regions, tempfile("atlas-", fileext = ".nii"), affine = affine)
quantify <- function(files, ...) {
  given <- list(dose_mbq = 185, peso_kg = 62.5, minutos_pos_injecao = 55, meia_vida_min = 109.8, regiao_referencia = 1)
  do.call(run_card, c(list("pet-suv-quantificacao", files), utils::modifyList(given, list(...))))
}
maps_of <- function(results) grep("\\.nii", unlist(lapply(results$artifacts, `[[`, "path")), value = TRUE)
saved <- function(results) {
  lapply(maps_of(results), function(path) tv_read_nifti(path)$data)
}
warned <- function(pattern) any(grepl(pattern, tv_warnings()))

exam <- list(InjectionStart = -3300, ImageDecayCorrectionTime = 0)
for (unit in list(list("Bq/mL", 1), list("BQML", 1), list("kBq/mL", 1000))) {
  results <- quantify(c(pet(suv * evenly / unit[[2]], c(Units = unit[[1]], exam)), atlas))
  expect_near(saved(results)[[1]], suv)
  expect_near(saved(results)[[2]], suv)
  expect_near(table_named(results, "SUV e SUVR por região")[, c("SUVR", "SUV médio")], rep(c(1, 2.5, 8), 2))
  stopifnot(length(tv_warnings()) == 0)
}

# Frames count by how long they lasted, and equally only where nobody says it.
lengths <- c(60, 300, 600)
frames <- array(outer(as.vector(suv) * evenly, c(0.5, 0.8, 1.15)), c(size, 3))
middle <- function(sidecar) saved(quantify(c(pet(frames, c(Units = "Bq/mL", exam, sidecar)), atlas)))[[1]] / suv
expect_near(range(middle(list(FrameDuration = lengths))), rep(sum(c(0.5, 0.8, 1.15) * lengths) / 960, 2))
stopifnot(warned("com o peso do tempo"))
expect_near(range(middle(NULL)), rep(2.45 / 3, 2))
stopifnot(warned("durado o mesmo"))

# Corrected to the injection already, by what the sidecar says too; then the half-life doesn't matter.
exam$ImageDecayCorrectionTime <- -3300
corrected <- pet(suv * 2960, c(Units = "Bq/mL", exam))
expect_near(saved(quantify(corrected, minutos_pos_injecao = 0, meia_vida_min = "", regiao_referencia = 0))[[1]], suv)
stopifnot(length(tv_warnings()) == 0)
quantify(c(corrected, atlas))
stopifnot(warned("declarou 55 minutos.*indica 0"))

# Nothing says the unit, and places outside the field of view have no number.
holed <- replace(suv, c(1:3, 91:95), NaN)
unknown <- quantify(c(pet(holed * evenly), atlas))
stopifnot(warned("tomou por Bq/mL.*mediano do tecido ficou em 2,5;"))
expect_near(table_named(unknown, "SUV e SUVR por região")$SUVR, c(1, 2.5, 8))

already <- quantify(c(pet(suv), atlas), ja_e_suv = TRUE, dose_mbq = "", peso_kg = "", regiao_referencia = 4)
expect_near(saved(already)[[1]], suv / 2.5)
stopifnot(length(saved(already)) == 1)

refused <- function(pattern, files = c(corrected, atlas), ...) {
  sentence <- tryCatch(
    {
      quantify(files, ...)
      "the card did not fail"
    },
    error = conditionMessage
  )
  if (!grepl(pattern, sentence)) stop(sentence)
}
refused("a dose injetada, o peso, os minutos .*indica 0.* e a meia-vida", dose_mbq = "", peso_kg = 0, minutos_pos_injecao = "", meia_vida_min = "")
refused("unidade da imagem é “CNTS”", pet(suv, list(Units = "CNTS")))
refused("já está em SUV", pet(suv, list(Units = "g/mL")))
refused("não tem a região 2. Ele tem: 1, 4, 7", regiao_referencia = 2)
refused("precisa de um atlas", corrected)
refused("só tem valor em 33 %", c(pet(replace(suv, 11:30, 0), c(Units = "kBq/mL", exam)), atlas))
wider <- affine
wider[1, 4] <- -4 * 4
far <- tv_write_nifti(regions, tempfile("atlas-", fileext = ".nii"), affine = wider)
refused("só tem valor em 33 %", c(pet(suv, c(Units = "kBq/mL", exam)), far))

# What the maps hold is known to whoever reads them next.
maps <- maps_of(quantify(c(corrected, atlas)))
refused("já está em SUV", c(maps[1], atlas))
refused("é “SUVR”", c(maps[2], atlas))
refused("não é um atlas", c(atlas, pet(suv)))
