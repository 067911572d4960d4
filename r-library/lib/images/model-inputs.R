# Images as networks that were trained elsewhere know them, and the way back to the images' own grid.

# Volumes of one exam as a network's channels: voxels of 1 mm, some of which lie just where the images' are, that count to the right, the front and the top, cropped to the
# head with "margin" mm around it. "scaled" brings each channel to the network's scale; "filled" tells where it shows the head.
# Gives a volume whose data have the channels last.
tv_model_channels <- function(volumes, margin, scaled, filled = function(data) data != 0) {
  image <- tv_to_ras(volumes[[1]])
  grid <- tv_grid(image, 1)
  first <- (solve(image$affine, grid$affine[, 4]) * c(image$spacing, 1))[1:3]
  grid$affine[1:3, 4] <- grid$affine[1:3, 4] + grid$affine[1:3, 1:3] %*% (round(first) - first)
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
tv_model_probabilities <- function(model, channels, like, window, overlap, memory, multiple = 8, progress = c(20, 75)) {
  files <- tempfile(c("canais-", "probabilidades-"))
  on.exit(unlink(files))
  size <- dim(channels$data)
  tv_write_file(files[1], function(put) put(as.vector(channels$data), 4))
  told <- tv_python("windows.probabilities", list(
    model = model, volume = files[1], channels = size[4], size = size[1:3], window = window, overlap = overlap, multiple = multiple,
    memory = memory, out = files[2]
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
# function of lib/python/ applies it; its own decision counts, or a "threshold" above 0 for the probability. Parts smaller
# than "smallest" mm³ are left out, which "omitted" tells. Gives "mask", "count" of its parts, "probability", and "labels":
# the lesions as "label", and around them the likeliest of what else the network knows.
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
  labels <- returned("integer", 1, "vizinho")
  decided <- returned("integer", 1, "vizinho") > 0
  probability <- returned("numeric", 4, "trilinear")
  parts <- tv_components(if (threshold > 0) probability >= threshold else decided)
  # The largest come first.
  count <- sum(tabulate(parts, max(parts)) * prod(like$spacing) >= smallest)
  mask <- parts > 0 & parts <= count
  labels[mask] <- as.integer(label)
  if (!any(labels > 0)) {
    tv_fail("O modelo não encontrou um encéfalo em “", basename(like$path), "”. Confira se é um volume da cabeça.")
  }
  small <- max(parts) - count
  omitted <- if (small > 0) {
    paste0(small, if (small == 1) " parte menor" else " partes menores", " que ", tv_number(smallest), " mm³", if (small == 1) " ficou fora." else " ficaram fora.")
  }
  list(mask = mask, count = count, probability = probability, labels = labels, omitted = omitted)
}

# Saves what tv_model_lesions() found, under names by which the segmentation screen knows it, and draws the lesions. "what"
# names the other labels in a title.
tv_show_lesions <- function(found, volume, model, what) {
  if (tv_param("salvar_mascara")) {
    stem <- sub("\\.nii(\\.gz)?$", "", basename(volume$path), ignore.case = TRUE)
    name <- function(ending) paste0(stem, "-", model, "-", ending, ".nii.gz")
    tv_save_nifti("Lesões, máscara", found$mask, name("lesoes"), volume)
    tv_save_nifti(paste(what, "e lesões"), found$labels, name("segmentacao"), volume)
    tv_save_nifti("Lesões, probabilidade", found$probability, name("probabilidade"), volume, type = "float32")
  }
  if (found$count > 0) {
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
