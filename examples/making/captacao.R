# Uptake of a PET tracer.
# The labels of the head, an hour after 200 MBq of F-18 were given to somebody of 70 kg.
set.seed(62)
labels <- tv_read_nifti(path("cabeca-rotulos.nii.gz"))
place <- list(affine = coarse, dim = small, header = labels$header)
# Of nothing, fluid, grey and white matter, ventricles and the lesion.
suv <- c(0, 1, 6, 2, 0.5, 9)[tv_resample(labels, place, method = "vizinho")$data + 1]
becquerels <- suv * 200e6 * 2^(-60 / 109.8) / 70e3
noisy <- pmax(0, round(becquerels * rnorm(length(suv), 1, 0.02)))
tv_write_nifti(array(noisy, small), path("captacao_pet.nii.gz"), affine = coarse, type = "int16", description = "PET, made up")
write_json(list(
  Units = "Bq/mL", TracerRadionuclide = "F18", InjectionStart = -3600, ImageDecayCorrected = TRUE, ImageDecayCorrectionTime = 0
), "captacao_pet.json")
