# Images as networks that were trained elsewhere know them, and the way back to the images' own grid.

# The volumes of one exam, in the order of their files: on one grid, and 0 where a file holds no number.
tv_read_exam <- function(files) {
  volumes <- lapply(files, function(path) {
    volume <- tv_read_volume(path)
    tv_finite(volume)
    if (!all(is.finite(volume$data))) volume$data[!is.finite(volume$data)] <- 0
    volume
  })
  tv_same_grid(volumes)
  volumes
}

# The grid on which a network sees a volume: voxels of 1 mm whose axes run to the right, the front and the top, or the other way
# where "towards" is -1. The middles of coarser voxels lie on it, so that what is found in them comes back as it is.
tv_model_grid <- function(volume, towards = c(1, 1, 1)) {
  grid <- upright(tv_to_ras(replace(volume, "data", list(NULL)), towards))
  coarse <- grid$spacing > 0.999
  length <- (grid$dim - coarse) * grid$spacing
  size <- pmax(1, ceiling(length - 0.01) + coarse)
  first <- ifelse(coarse, 0, (grid$dim - 1 - (size - 1) / grid$spacing) / 2)
  grid$affine <- cbind(grid$affine[, 1:3] %*% diag(1 / grid$spacing), grid$affine %*% c(first, 1))
  grid$dim <- size
  grid$spacing <- c(1, 1, 1)
  grid
}

# The same grid, or one around it where a tilted scanner has shifted the slices against each other: no network knows such heads.
upright <- function(grid) {
  axes <- tv_axes(grid$affine)
  corners <- as.matrix(expand.grid(lapply(grid$dim - 1, function(last) c(0, last))))
  ends <- apply(tv_move_points(corners, grid$affine) %*% axes, 2, range)
  grid$affine <- rbind(cbind(axes %*% diag(grid$spacing), axes %*% ends[1, ]), c(0, 0, 0, 1))
  grid$dim <- ceiling(diff(ends)[1, ] / grid$spacing - 0.01) + 1
  grid
}

# Volumes of one exam as a network's channels, on the grid of tv_model_grid(), cropped to the head with "margin" mm around it.
# "scaled" brings each channel to the network's scale, and "filled" says where it shows the head. Gives a volume whose data have
# the channels last.
tv_model_channels <- function(volumes, margin, scaled, towards = c(1, 1, 1), filled = function(data) data != 0) {
  grid <- tv_model_grid(volumes[[1]], towards)
  channels <- lapply(volumes, function(volume) {
    if (!all(is.finite(volume$data))) volume$data[!is.finite(volume$data)] <- 0
    tv_resample(volume, grid)$data
  })
  tissue <- Reduce(`|`, lapply(channels, filled))
  if (!any(tissue)) tv_fail("As imagens estão vazias: todos os voxels valem 0.")
  bounds <- tv_bounds(tissue, ceiling(margin))
  heads <- lapply(channels, function(data) tv_crop(replace(grid, "data", list(scaled(data))), bounds))
  grid <- heads[[1]]
  grid$data <- array(unlist(lapply(heads, `[[`, "data"), use.names = FALSE), c(grid$dim, length(heads)))
  grid
}

# A network's outputs (TorchScript, see windows.py) on the grid of the volume "like", an array of probabilities for each of "names".
tv_model_probabilities <- function(names, model, channels, like, window, overlap, memory, multiple = 8, varied = FALSE) {
  files <- tempfile(c("canais-", "probabilidades-"))
  on.exit(unlink(files))
  size <- dim(channels$data)
  tv_write_file(files[1], function(put) put(as.vector(channels$data), 4))
  told <- tv_python("windows.probabilities", list(
    model = model, volume = files[1], channels = size[4], size = size[1:3], window = window, overlap = overlap, multiple = multiple,
    memory = memory, varied = varied, out = files[2]
  ), c(20, 75))
  if (told$outputs != length(names)) {
    tv_fail("O modelo devolveu ", told$outputs, " mapas, e não ", length(names), ". Remova-o na tela Modelos de IA e instale-o de novo.")
  }
  each <- prod(size[1:3])
  found <- readBin(files[2], "numeric", each * length(names), 4, endian = "little")
  stats::setNames(lapply(seq_along(names), function(i) {
    channels$data <- array(found[(i - 1) * each + seq_len(each)], size[1:3])
    tv_resample(channels, like)$data
  }), names)
}

# Where an image shows a head. Around it there is nothing, or the noise of the scanner.
tv_model_head <- function(data) {
  lowest <- min(data)
  if (mean(data == lowest) > 0.1) return(data > lowest)
  ends <- stats::quantile(data, c(0.02, 0.98), names = FALSE)
  parts <- tv_components(data > ends[1] + 0.1 * diff(ends), 6)
  voxels <- tabulate(parts, max(parts))
  parts > 0L & parts <= sum(voxels > voxels[1] / 100)
}

# Each voxel by the mean and spread of what isn't background.
tv_standard_scores <- function(data) {
  inside <- data != 0
  values <- data[inside]
  if (length(values) < 2 || stats::sd(values) == 0) tv_fail("Uma das imagens está vazia ou tem um só valor: confira se nenhuma é uma máscara.")
  data[inside] <- (values - mean(values)) / stats::sd(values)
  data
}

# Whether a volume seems to hold skull and scalp: no brain is that large.
tv_has_skull <- function(volume) sum(volume$data > 0) * prod(volume$spacing) >= 2.3e6

# Warns of those volumes of an exam.
tv_warn_of_skull <- function(volumes) {
  found <- Filter(tv_has_skull, volumes)
  if (!length(found)) return(invisible())
  tv_warn(
    paste0("“", basename(vapply(found, `[[`, "", "path")), "”", collapse = ", "), if (length(found) == 1) " parece" else " parecem",
    " ter crânio e couro cabeludo, e o modelo foi treinado sem eles. Extraia o encéfalo antes: o resultado pode não valer nada."
  )
}
