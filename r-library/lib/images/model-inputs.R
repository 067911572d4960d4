# Images as networks that were trained elsewhere know them, and the way back to the images' own grid.

# The grid on which a network sees a volume: voxels of 1 mm whose axes run to the right, the front and the top, or the other way
# where "towards" is -1. The middles of coarser voxels lie on it, so that what is found in them comes back as it is.
tv_model_grid <- function(volume, towards = c(1, 1, 1)) {
  grid <- tv_to_ras(replace(volume, "data", list(NULL)), towards)
  coarse <- grid$spacing > 0.999
  length <- (grid$dim - coarse) * grid$spacing
  size <- pmax(1, ceiling(length - 0.01) + coarse)
  first <- ifelse(coarse, 0, (grid$dim - 1 - (size - 1) / grid$spacing) / 2)
  grid$affine <- cbind(grid$affine[, 1:3] %*% diag(1 / grid$spacing), grid$affine %*% c(first, 1))
  grid$dim <- size
  grid$spacing <- c(1, 1, 1)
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
  grid$data <- array(unlist(lapply(channels, scaled)), c(grid$dim, length(channels)))
  tv_crop(grid, tv_bounds(tissue, margin))
}

# A network's outputs (TorchScript, see windows.py) on the grid of the volume "like", a list of arrays of probabilities.
tv_model_probabilities <- function(model, channels, like, window, overlap, memory, multiple = 8, varied = FALSE, progress = c(20, 75)) {
  files <- tempfile(c("canais-", "probabilidades-"))
  on.exit(unlink(files))
  size <- dim(channels$data)
  tv_write_file(files[1], function(put) put(as.vector(channels$data), 4))
  told <- tv_python("windows.probabilities", list(
    model = model, volume = files[1], channels = size[4], size = size[1:3], window = window, overlap = overlap, multiple = multiple,
    memory = memory, varied = varied, out = files[2]
  ), progress)
  found <- readBin(files[2], "numeric", prod(size[1:3]) * told$outputs, 4, endian = "little")
  each <- prod(size[1:3])
  lapply(seq_len(told$outputs), function(i) {
    channels$data <- array(found[(i - 1) * each + seq_len(each)], size[1:3])
    channels$dim <- size[1:3]
    tv_resample(channels, like)$data
  })
}

# Where an image shows a head, without the air around it, which scanners fill with noise.
tv_model_head <- function(data) {
  ends <- stats::quantile(data, c(0.02, 0.98), names = FALSE)
  tv_components(data > ends[1] + 0.1 * diff(ends), 6) == 1L
}

# The lesions that a network finds in a prepared head, on the grid of the volume "like". "name" and "arguments" say which
# function of lib/python/ applies it; its own decision counts, or a "threshold" above 0 for the probability. Gives what
# tv_lesions() does, without the lesions smaller than "smallest" mm³, "probability", and "tissues": the lesions as "label", and
# around them the likeliest of what else the network knows.
tv_model_lesions <- function(name, arguments, head, like, label, threshold, smallest, progress = c(20, 75)) {
  files <- tempfile(c("cabeca-", "lesoes-"))
  on.exit(unlink(files))
  size <- dim(head$data)[1:3]
  tv_write_file(files[1], function(put) put(as.vector(head$data), 4))
  tv_python(name, c(arguments, list(volume = files[1], size = size, out = files[2])), progress)
  answer <- file(files[2], "rb")
  on.exit(close(answer), add = TRUE, after = FALSE)
  returned <- function(type, bytes, method) {
    head$data <- array(readBin(answer, type, prod(size), bytes, signed = bytes > 1, endian = "little"), size)
    head$dim <- size
    tv_resample(head, like, method = method)$data
  }
  tissues <- returned("integer", 1, "vizinho")
  likelier <- returned("numeric", 4, "trilinear")
  probability <- returned("numeric", 4, "trilinear")
  lesions <- tv_lesions(if (threshold > 0) probability >= threshold else likelier > 0, like, smallest)
  tissues[lesions$mask] <- as.integer(label)
  if (!any(tissues > 0)) {
    tv_fail("O modelo não encontrou um encéfalo em “", basename(like$path), "”. Confira se é um volume da cabeça.")
  }
  c(lesions, list(probability = probability, tissues = tissues))
}

# Saves what tv_model_lesions() found, under names by which the segmentation screen knows it, and draws the lesions. "what"
# names the other labels in a title.
tv_show_lesions <- function(found, volume, model, what) {
  if (tv_param("salvar_mascara")) {
    stem <- sub("\\.nii(\\.gz)?$", "", basename(volume$path), ignore.case = TRUE)
    name <- function(ending) paste0(stem, "-", model, "-", ending, ".nii.gz")
    tv_save_nifti("Lesões, máscara", found$mask, name("lesoes"), volume)
    tv_save_nifti(paste(what, "e lesões"), found$tissues, name("segmentacao"), volume)
    tv_save_nifti("Lesões, probabilidade", found$probability, name("probabilidade"), volume, type = "float32")
  }
  if (any(found$mask)) {
    tv_plot("Lesões em cortes axiais", height = 6, {
      tv_draw_slices(
        volume, n = tv_param("n_cortes"), overlay = found$mask + 0L, outline = TRUE, colours = tv_palette(2)[2], marked = TRUE
      )
    })
  }
}

# Warns when a volume seems to hold skull and scalp: no brain is that large.
tv_warn_of_skull <- function(volume) {
  if (sum(volume$data > 0) * prod(volume$spacing) < 2.3e6) return(invisible())
  tv_warn(
    "“", basename(volume$path), "” parece ter crânio e couro cabeludo, e o modelo foi treinado sem eles. Extraia o encéfalo antes: ",
    "o resultado pode não valer nada."
  )
}
