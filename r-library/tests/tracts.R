source("support/run.R")
source("support/python.R")
options(mc.cores = 1)

# A quarter circle of 20 mm around the origin and a straight bundle along y, from 0 to 30 mm, on grids whose
# voxel faces lie at both bundles' ends.
b <- rep(c(0, 3000), c(2, 45))
gradients <- rbind(0, 0, tv_even_directions(45))
on_grid <- function(order, backwards) {
  low <- c(-13, -5, -5)
  size <- c(20, 19, 6)
  axes <- diag(ifelse(1:3 %in% backwards, -2, 2))
  origin <- ifelse(1:3 %in% backwards, low + 2 * (size - 1), low)
  affine <- rbind(cbind(axes[, order], origin), c(0, 0, 0, 1))
  size <- size[order]
  world <- t((affine %*% rbind(t(arrayInd(seq_len(prod(size)), size) - 1), 1))[1:3, ])
  x <- world[, 1]
  y <- world[, 2]
  radius <- sqrt(x^2 + y^2)
  arc <- abs(radius - 20) < 4 & x > 0 & y > 0 & abs(world[, 3]) < 4
  straight <- x > -12 & x < -4 & y > 0 & y < 30 & abs(world[, 3]) < 4
  along <- cbind(ifelse(arc, -y / radius, 0), ifelse(arc, x / radius, 1), 0)
  across <- tcrossprod(along, gradients)^2
  speed <- ifelse(rep(arc | straight, length(b)), 0.3e-3 + 1.4e-3 * across, 0.8e-3)
  decay <- exp(-rep(b, each = length(x)) * speed)
  stem <- tempfile()
  save <- function(values, name) {
    tv_write_nifti(array(values, c(size, length(values) / prod(size))), paste0(stem, name), affine = affine)
  }
  tv_write_gradients(b, gradients %*% tv_axes(affine), stem, affine)
  inner <- (arc & abs(radius - 20) < 2 | straight & abs(x + 8) < 2) & abs(world[, 3]) < 2 & y > 8 & y < 12
  list(
    series = save(1000 * decay, ".nii"), mask = save(arc | straight, "-mascara.nii"),
    seeds = save(inner, "-sementes.nii"), table = paste0(stem, c(".bvec", ".bval")),
    fodf = paste0(stem, "-fodf.nii")
  )
}

# MRtrix's own fODF, whose coefficients lie along the axes of the world.
fibre <- t(c(0, 0, 1))
response <- 1000 * exp(-b * (0.3e-3 + 1.4e-3 * gradients[, 3]^2))
single <- tv_single_response(t(response[-(1:2)]), fibre, gradients[-(1:2), ], 8)
shape <- tempfile()
writeLines(paste(single, collapse = " "), shape)
deconvolved <- function(grid) {
  system2("dwi2fod", shQuote(c(
    "csd", grid$series, shape, grid$fodf, "-fslgrad", grid$table, "-mask", grid$mask, "-lmax", "8", "-quiet",
    "-nthreads", "1"
  )))
  grid$fodf
}

# Both files hold the same lines, which run true and end where the bundles do.
follow <- function(grid, ...) {
  results <- run_card(
    "dwi-tractografia", grid$series, arquivo_mascara = grid$mask, arquivo_sementes = grid$seeds, fa_minima = 0.05,
    sementes_por_voxel = 3, ...
  )
  paths <- vapply(Filter(function(artifact) artifact$type == "file", results$artifacts), `[[`, "", "path")
  found <- utils::read.table(text = ask_python("tracts.py", paths))
  names(found) <- c("bundle", "lines", "astray", "ends", "files")
  stopifnot(found$lines > 10, found$files < 0.01)
  found
}
grids <- list(on_grid(1:3, NULL), on_grid(1:3, 1), on_grid(c(2, 1, 3), 1))
for (grid in grids) {
  world <- list(arquivo_fodf = deconvolved(grid), convencao_sh = "tournier07")
  for (found in list(follow(grid), do.call(follow, c(list(grid), world)))) {
    stopifnot(found$astray < 0.1, found$ends <= 0.5)
  }
}

# Lines that draw their way stay in their bundle, and the same seed draws the same ones.
drawn <- lapply(1:2, function(i) {
  do.call(follow, c(list(grid, modo = "probabilistico", seed = 7), world))
})
stopifnot(identical(drawn[[1]], drawn[[2]]), drawn[[1]]$astray > 0.1, drawn[[1]]$astray < 8)

refused <- function(pattern, ...) expect_refusal(pattern, "dwi-tractografia", grid$series, ...)
refused("Confira a convenção", arquivo_fodf = grid$fodf)
refused("uma fODF tem 6, 15", arquivo_fodf = grid$series)
refused("cada picos? ocupa três", arquivo_picos = grid$series)
refused("têm grades diferentes", arquivo_sementes = grids[[1]]$seeds)
refused("Nenhuma linha chegou a 90 mm", comp_min_mm = 90)

# A straight bundle of 7 cm in grey matter, with noise.
set.seed(5)
size <- c(36, 9, 9)
voxel <- arrayInd(seq_len(prod(size)), size)
bundle <- abs(voxel[, 2] - 5) <= 2 & abs(voxel[, 3] - 5) <= 2
b <- rep(c(0, 1000), c(4, 40))
gradients <- rbind(matrix(0, 4, 3), tv_even_directions(40))
series <- matrix(exp(-b * 0.8e-3), nrow(voxel), length(b), byrow = TRUE)
series[bundle, ] <- rep(exp(-b / 1000 * (0.3 + 1.4 * gradients[, 1]^2)), each = sum(bundle))
noise <- function() rnorm(length(series), 0, 1 / 25)
series <- 1000 * sqrt((series + noise())^2 + noise()^2)
affine <- diag(c(2, 2, 2, 1))
save <- function(data, type = "float32") {
  tv_write_nifti(array(data, c(size, length(data) / prod(size))), tempfile(fileext = ".nii"), affine = affine, type = type)
}
path <- save(series)
tv_write_gradients(b, gradients, sub(".nii", "", path, fixed = TRUE), affine)

# Of the lines that start at one end, drawn step by step, most arrive at the other.
seeds <- save(bundle & voxel[, 1] == 2, "uint8")
follow <- function(...) {
  run_card("dwi-tractografia", path, modo = "probabilistico", arquivo_sementes = seeds, sementes_por_voxel = 10, ...)$metrics
}
stopifnot(follow(comp_min_mm = 64)$Linhas > 0.9 * 250)
stopifnot(follow(comp_min_mm = 64, expoente_odf = 20)$Linhas > 0.7 * 250)
