# A dynamic PET series of a tracer that binds, and its regions.
# The head moves after 40 minutes. Regions hold only voxels that lie wholly in one tissue.
set.seed(63)
durations <- rep(c(15, 60, 300, 600), c(4, 4, 5, 6))
moved <- cumsum(durations) > 2400
motion <- c(3, -2, 4, 0.04, -0.02, 0.05)
grid <- list(affine = coarse, dim = small)

# Air, scalp and fluid, white matter (the reference), cortex in front and behind, and the nuclei in the middle.
region_at <- function(place) {
  tissue <- tissue_at(place)
  cortex <- tissue == 4 & colSums(place^2) > 40^2
  region <- c(0, 1, 1, 1, 2, 2, 1, 2)[tissue + 1]
  region[cortex] <- ifelse(place[2, cortex] > 0, 3, 4)
  deep <- ((abs(place[1, ]) - 24) / 13)^2 + ((place[2, ] + 5) / 22)^2 + ((place[3, ] - 4) / 15)^2 < 1
  replace(region, deep, 5)
}
index <- rbind(t(as.matrix(expand.grid(lapply(small, function(n) seq_len(n) - 1)))), 1)
corners <- asplit(as.matrix(expand.grid(c(-1, 1), c(-1, 1), c(-1, 1))) / 4, 1)
parts_at <- function(to_head) lapply(corners, function(shift) region_at(to_head %*% coarse %*% (index + c(shift, 0))))
still <- parts_at(diag(4))
turned <- parts_at(solve(tv_motion_matrix(motion, tv_middle(grid))))

# What leaves the blood at the rate k2a is a bolus (Feng 1993), in steps of a second.
step <- 1 / 60
time <- seq(0, sum(durations)) * step
plasma <- 300 * ((8.5 * time - 0.43) * exp(-4.1 * time) + 0.22 * exp(-0.12 * time) + 0.21 * exp(-0.01 * time))
tissue <- function(k1, k2a) as.numeric(stats::filter(k1 * step * plasma, exp(-k2a * step), "recursive"))
bound <- function(r1, k2, bp) tissue(0.1 * r1, k2 / (1 + bp))
curves <- cbind(0, tissue(0.02, 0.05), bound(1, 0.15, 0), bound(1.3, 0.19, 0.5), bound(1.3, 0.19, 1), bound(1.2, 0.18, 3))
frame <- rep(seq_along(durations), durations)
means <- 100 * rowsum(curves[-1, ], frame) / durations

series <- vapply(seq_along(durations), function(i) {
  parts <- if (moved[i]) turned else still
  value <- Reduce(`+`, lapply(parts, function(part) means[i, part + 1])) / 8
  round(pmax(0, value + rnorm(length(value), 0, 4 * sqrt(value * 60 / durations[i]))))
}, numeric(ncol(index)))
tv_write_nifti(array(series, c(small, length(durations))), path("dinamica_pet.nii.gz"), affine = coarse, type = "int16",
  description = "PET, made up")
write_json(list(
  Units = "Bq/mL", TracerRadionuclide = "C11", InjectionStart = 0, ImageDecayCorrected = TRUE,
  FrameTimesStart = cumsum(durations) - durations, FrameDuration = durations
), "dinamica_pet.json")
sampled <- 1 + c(seq(0, 180, 10), seq(240, 600, 60), seq(900, 5400, 300))
write_tsv(data.frame(time = sampled - 1, plasma_radioactivity = round(100 * plasma[sampled], 1)), "dinamica_plasma.tsv")

pure <- Reduce(`&`, lapply(still[-1], `==`, still[[1]])) & still[[1]] > 1
tv_write_nifti(array(ifelse(pure, still[[1]] - 1, 0), small), path("dinamica_regioes.nii.gz"), affine = coarse, type = "uint8")
write_tsv(data.frame(
  index = 1:4, name = c("Substância branca", "Córtex anterior", "Córtex posterior", "Núcleos profundos")
), "dinamica_regioes.tsv")
