source("support/run.R")

written_volume <- function(labels, spacing) {
  tv_write_nifti(labels, tempfile("rotulos-", fileext = ".nii.gz"), affine = diag(c(spacing, 1)))
}
measured <- function(files, ...) {
  results <- run_card("espessura-cortical", files, convencao = "tecidos", ...)
  map <- Filter(function(artifact) artifact$title == "Mapa de espessura (mm)", results$artifacts)[[1]]
  list(map = tv_read_nifti(map$path)$data, results = results)
}

# A slab of N layers is N voxels thick, along each axis and whatever the voxel.
for (layers in c(1, 4)) {
  slab <- array(rep(c(3, 2, 0), c(3, layers, 3)), c(6 + layers, 12, 12))
  for (axes in list(1:3, c(2, 1, 3), c(3, 2, 1))) {
    labels <- aperm(slab, axes)
    spacing <- c(1.5, 1, 0.8)
    across <- spacing[which(axes == 1)]
    file <- written_volume(labels, spacing)
    map <- measured(file, espessura_maxima = 20)$map
    raw <- measured(file, espessura_maxima = 20, corrigir_passo = FALSE)$map
    stopifnot(
      abs(map[labels == 2] - layers * across) < 1e-3, abs(raw[labels == 2] - (layers + 1) * across) < 1e-3
    )
  }
}

# The ceiling is that of the thickness, not of the way with its step more.
slab <- array(rep(c(3, 2, 0), c(3, 5, 3)), c(11, 12, 12))
near_ceiling <- measured(written_volume(slab, c(1, 1, 1)), espessura_maxima = 5.5)
stopifnot(
  abs(near_ceiling$map[slab == 2] - 5) < 1e-3, near_ceiling$results$metrics$`Voxels no teto (%)` == 0
)

# Between two spheres it is the difference of their radii. Its upper half is a region of its own, and so is a
# small piece, which is withheld.
for (case in list(c(1, 1, 1, 22, 25), c(1, 1, 2, 22, 26))) {
  spacing <- case[1:3]
  places <- lapply(spacing, function(mm) seq(-30, 30, by = mm))
  away <- sqrt(outer(outer(places[[1]]^2, places[[2]]^2, `+`), places[[3]]^2, `+`))
  labels <- ifelse(away < case[4], 3, ifelse(away < case[5], 2, 0))
  parcels <- (labels == 2) * (1 + (slice.index(labels, 3) > dim(labels)[3] / 2))
  parcels[which(parcels == 1)[1:50]] <- 7
  found <- measured(c(written_volume(labels, spacing), written_volume(parcels, spacing)))
  off <- abs(found$map[labels == 2] - (case[5] - case[4]))
  stopifnot(mean(off <= max(spacing) / 2) >= 0.95)
  regions <- table_named(found$results, "Espessura por região")
  stopifnot(
    regions$Rótulo == 1:2, abs(regions$`Espessura média (mm)` - (case[5] - case[4])) < 0.25,
    table_named(found$results, "Regiões retidas")[c("Rótulo", "Medido")] == c(7, 50)
  )
}

# Two banks that touch seem one, and a ribbon cut by the end of the image goes on outside: both are withheld.
fold <- array(rep(c(3, 2, 3), c(4, 6, 4)), c(14, 14, 14))
fold[, , 14] <- 0
withheld <- table_named(measured(written_volume(fold, c(1, 1, 1)))$results, "Regiões retidas")
stopifnot(grepl("teto", withheld$Critério[1]), grepl("borda", withheld$Critério[2]), withheld$Medido > 10)

refuse <- function(pattern, ...) expect_refusal(pattern, "espessura-cortical", ...)
refuse("não traz o motor DiReCT", "cabeca-rotulos.nii.gz", motor = "direct")
refuse("só tem os rótulos 1, 2, 3, 4, 5", "cabeca-rotulos.nii.gz", convencao = "estruturas")
refuse(
  "nenhum rótulo da faixa", "cabeca-rotulos.nii.gz", convencao = "manual", rotulos_faixa = "9",
  rotulos_interior = "3"
)
refuse("Digite os rótulos da faixa", "cabeca-rotulos.nii.gz", convencao = "manual")
refuse("Não entendi", "cabeca-rotulos.nii.gz", convencao = "manual", rotulos_faixa = "2 a 3")
refuse("não um mapa de rótulos", "cabeca-t1.nii.gz", convencao = "tecidos")
refuse(
  "GB, acima do limite", "cabeca-rotulos.nii.gz", convencao = "manual", rotulos_faixa = "2",
  rotulos_interior = "3-5",
  limite_memoria_gb = "0,01"
)
