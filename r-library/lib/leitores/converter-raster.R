# Scientific pictures in TIFF: a picture as PNG, a stack of grey ones as a volume with their numbers as they
# are.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

# The largest picture that the viewer takes, in bytes before it is packed.
LARGEST <- 75e6

slices_of <- function(page) setdiff(seq_len(page$samples), page$opacity)

# The viewer shows the last row of a volume on top.
write_stack <- function(pages, path) {
  tv_progress(10, "Lendo as páginas")
  slices <- lapply(pages, function(page) {
    aperm(page$read(), c(2, 3, 1))[, rev(seq_len(page$height)), slices_of(page), drop = FALSE]
  })
  count <- length(pages) * length(slices_of(pages[[1]]))
  volume <- array(unlist(slices), c(pages[[1]]$width, pages[[1]]$height, count))
  tv_warn(
    "As ", dim(volume)[3], " imagens do arquivo formam um volume, com os valores originais. As distâncias ",
    "contam em pixels."
  )
  tv_progress(50, "Gravando como NIfTI")
  tv_write_nifti(volume, file.path(tv_out_dir(), tv_converted_name(path, "nii.gz")), tv_unplaced, diag(4))
}

write_picture <- function(page, file, name) {
  step <- ceiling(sqrt(page$width * page$height * min(page$samples, 4) * max(1, page$bits / 8) / LARGEST))
  values <- page$read()
  opacity <- NULL
  if (step > 1) {
    values <- values[, seq(1, page$width, step), seq(1, page$height, step), drop = FALSE]
    tv_warn("“", name, "” tem ", page$width, " × ", page$height, " pixels; aparece com 1 de cada ", step, ".")
  }
  if (page$colour == "palette") {
    # All reds, then all greens, then all blues, each in 16 bits.
    colours <- matrix(page$palette %/% 256, 3, byrow = TRUE)
    values <- array(colours[, values + 1], c(3, dim(values)[-1]))
  } else if (page$colour == "cmyk") {
    values <- (255 - values[1:3, , , drop = FALSE]) * rep(255 - values[4, , ], each = 3) / 255
  } else if (page$colour == "rgb") {
    values <- values[seq_len(min(4, page$samples)), , , drop = FALSE]
  } else {
    if (length(page$opacity) && page$number == "whole" && page$bits %in% c(8, 16)) opacity <- values[page$opacity[1], , ]
    values <- values[1, , , drop = FALSE]
  }
  eight <- page$number == "whole" && page$bits <= 8
  if (page$colour == "palette" || eight) {
    if (page$bits < 8 && page$colour != "palette") values <- values * (255 / (2^page$bits - 1))
  } else {
    values <- spread_out(values, page, name)
  }
  if (page$colour == "white") values <- (if (eight) 255 else 65535) - values
  if (!is.null(opacity)) values <- array(rbind(c(values), c(opacity)), c(2, dim(values)[-1]))
  tv_write_png(values, file, if (eight) 8 else 16)
}

# Cameras leave many of the 16 bits unused, and the picture would look black. Numbers of other kinds have no
# black and white of their own.
spread_out <- function(values, page, name) {
  range <- range(values, 0, finite = TRUE)
  if (page$number == "whole" && page$bits == 16) {
    factor <- 2^floor(log2(65535 / max(range[2], 1)))
    if (factor > 1) tv_warn("Para a imagem não ficar escura, os valores foram multiplicados: × ", factor, ".")
    return(values * factor)
  }
  range <- range(values, finite = TRUE)
  tv_warn("Em “", name, "”, o preto vale ", tv_number(range[1]), " e o branco, ", tv_number(range[2]), ".")
  values <- (values - range[1]) / max(diff(range), 1e-300) * 65535
  values[!is.finite(values)] <- 0
  values
}

tv_reader("conversor de imagens", function(path, options) {
  pages <- tv_open_tiff(path)
  of <- function(field) unique(vapply(pages, function(page) as.character(page[[field]]), ""))
  grey <- all(of("colour") %in% c("white", "black"))
  alike <- length(of("width")) == 1 && length(of("height")) == 1 && length(of("samples")) == 1
  if (grey && alike && length(pages) * length(slices_of(pages[[1]])) > 1) {
    return(list(kind = "nifti", file = write_stack(pages, path), format = "TIFF"))
  }
  if (length(pages) > 1) {
    tv_warn("O arquivo tem ", length(pages), " imagens; as outras ficam na pasta da conversão.")
  }
  names <- tv_converted_name(path, c("png", sprintf("%03d.png", seq_along(pages)[-1])))
  for (i in seq_along(pages)) write_picture(pages[[i]], file.path(tv_out_dir(), names[i]), basename(path))
  others <- stats::setNames(as.list(names[-1]), sprintf("imagem-%03d", seq_along(names)[-1]))
  list(kind = "raster", file = names[1], files = others, format = "TIFF")
})
