# A DICOM series as NIfTI, with its gradients when it was weighted by diffusion.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

# The application gives all images ("arquivos"), or one whose series lies in the same folder.
series_of <- function(path, options) {
  told <- function(share) tv_progress(30 * share, "Lendo os cabeçalhos")
  given <- unlist(options$arquivos)
  if (length(given)) return(tv_read_dicom_images(given, told = told))
  own <- tv_read_dicom(path)
  series <- if (is.null(options$series_uid)) tv_dicom_value(own, "series") else options$series_uid
  if (is.null(own) || length(series) == 0) return(tv_read_dicom_images(path))
  beside <- list.files(dirname(path), full.names = TRUE)
  beside <- beside[tv_is_filled(beside) & !dir.exists(beside)]
  shut <- !vapply(beside, tv_can_open, NA)
  if (any(shut)) {
    tv_warn(
      "Ficaram de fora, por não poderem ser abertos com a sua conta: ", tv_counted(sum(shut), "arquivo", "arquivos"),
      " da pasta. Confira se não falta nenhuma imagem."
    )
  }
  tv_read_dicom_images(beside[!shut], series, told)
}

# Gives the next image at each call: the bytes as they are, or numbers when images differ in their scale or storage.
reader_of <- function(found, order, scales) {
  pixels <- tv_dicom_pixels(found$images, found$files, function(share) {
    tv_progress(30 + 30 * share, "Descomprimindo as imagens")
  })
  type <- tv_dicom_type(found$images)
  one <- nrow(unique(scales)) == 1
  done <- 0
  function() {
    done <<- done + 1
    if (done %% 50 == 0) tv_progress(60 + 40 * done / length(order), "Gravando como NIfTI")
    row <- order[done]
    values <- pixels(row)
    if (one) return(values)
    if (is.raw(values)) {
      values <- tv_read_numbers(values, type, length(values) / tv_size_of(type), "little", "")
    }
    values * scales[row, 1] + scales[row, 2]
  }
}

# Images are called IM0001 and the like: only the folder's code and the series tell whose volume it is, and which.
name_of <- function(path, acquisition) {
  series <- gsub("[^[:alnum:]]", "", c(acquisition$seriesDescription, acquisition$protocolName))
  series <- series[nzchar(series)]
  if (length(series) == 0) return(tv_converted_name(path, "nii.gz"))
  person <- tv_folder_codes(path)
  paste0(if (!is.na(person)) paste0(person, "_"), series[1], ".nii.gz")
}

# The same with each image's last row first, where programs that know no sides show it on top.
upside_down <- function(reader, rows, slices) {
  function() {
    values <- reader()
    dim(values) <- c(length(values) / rows / slices, rows, slices)
    c(values[, rev(seq_len(rows)), ])
  }
}

# b values and directions of the volumes as the files beside them, when there are any.
write_gradients <- function(volumes, place, name, kind) {
  b <- ifelse(is.na(volumes$b), 0, volumes$b)
  if (all(b == 0) && !"DIFFUSION" %in% kind) return(NULL)
  directions <- as.matrix(volumes[c("x", "y", "z")])
  directions[b == 0, ] <- 0
  if (anyNA(directions) || !place$placed) {
    tv_warn(
      "As direções da difusão não foram convertidas: nesta orientação não se sabe como o aparelho as conta. Peça os ",
      "arquivos .bval e .bvec a quem fez a aquisição."
    )
    return(NULL)
  }
  if (any(b > 0 & rowSums(abs(directions)) == 0)) {
    tv_warn("Alguns volumes com difusão não têm direção, como médias e mapas calculados no aparelho.")
  }
  # From left, back and top to the world's right, front and top, then to the voxel axes.
  directions <- directions %*% diag(c(-1, -1, 1)) %*% tv_axes(place$affine)
  tv_write_gradients(b, directions, file.path(tv_out_dir(), name), place$affine)
  list(bval = paste0(name, ".bval"), bvec = paste0(name, ".bvec"))
}

# Of an image's type, what holds for images of every kind.
type_of_all <- function(found, type) {
  for (row in which(!duplicated(found$images[c("kind", "type")]))) {
    set <- tv_read_dicom(found$files[[found$images$file[row]]]$path)
    own <- tv_dicom_values(if (is.null(set$frames)) set else set$frames[[found$images$frame[row]]], TYPES)
    type <- intersect(type, Find(length, own))
  }
  if (length(type)) I(type)
}

TYPES <- c("frameType", "imageType")

tv_reader("conversor de DICOM", function(path, options) {
  found <- series_of(path, options)
  images <- found$images
  if (nrow(images) == 0) {
    tv_fail("“", basename(path), "” não é uma imagem DICOM, ou está danificado. Escolha outro arquivo da série.")
  }
  first <- tv_read_dicom(found$files[[images$file[1]]]$path)
  grey <- startsWith(c(tv_dicom_value(first, "photometric"), "MONOCHROME")[1], "MONOCHROME")
  if (!grey || any(images$samples > 1, na.rm = TRUE)) {
    tv_fail(
      "A série tem imagens em cores, que não formam um volume de intensidades. Abra-a no visualizador como DICOM."
    )
  }
  if (anyNA(images$slices)) {
    tv_fail(
      "As imagens são mosaicos de cortes, e falta no cabeçalho quantos são, talvez por uma anonimização. Use os ",
      "arquivos originais."
    )
  }
  place <- tv_place_dicom(images, as.numeric(tv_dicom_csa(first, "SliceNormalVector")))
  volumes <- images[place$order[1, ], ]
  acquisition <- tv_dicom_acquisition(if (is.null(first$frames)) first else first$frames[[1]], place$dim)
  echoes <- unique(images$echoTime)
  acquisition$echoTime <- if (length(echoes) == 1 && !is.na(echoes)) echoes
  file <- name_of(path, acquisition)
  acquisition[place$own] <- NULL
  if (nrow(unique(images[c("kind", "type")])) > 1) acquisition$imageType <- type_of_all(found, acquisition$imageType)

  scales <- cbind(ifelse(is.na(images$slope), 1, images$slope), ifelse(is.na(images$intercept), 0, images$intercept))
  one <- nrow(unique(scales)) == 1
  images_in_turn <- reader_of(found, place$order, scales)
  tv_write_nifti(
    if (place$placed) images_in_turn else upside_down(images_in_turn, place$dim[2], images$slices[1]),
    file.path(tv_out_dir(), file),
    like = c(
      list(tr = if (length(acquisition$repetitionTime)) acquisition$repetitionTime / 1000),
      if (!place$placed) tv_unplaced
    ),
    affine = place$affine, type = if (one) tv_dicom_type(images) else "float32",
    scale = if (one) scales[1, ] else c(1, 0), sizes = c(place$dim, if (nrow(volumes) > 1) nrow(volumes))
  )
  list(
    kind = "nifti", file = file, format = "DICOM", meta = c(acquisition, nImagens = found$used, volumes = nrow(volumes)),
    files = write_gradients(volumes, place, sub("\\.nii\\.gz$", "", file), tv_dicom_value(first, "imageType")),
    sources = vapply(found$files[unique(images$file)], `[[`, "", "path")
  )
})
