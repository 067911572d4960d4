# How the images of a DICOM series make up a volume, or a series of volumes.

# Takes what tv_read_dicom_images() gives, and where the slices of a mosaic lead ("towards") when the file tells it.
# Gives
#
#   order    the images' rows: a row for each slice (one for all slices of a mosaic), a column for each volume
#   dim      columns, rows and slices
#   affine   voxel indices from zero to world millimetres, as in tv_read_nifti()
#
# Stops when images are missing or don't belong together.
tv_place_dicom <- function(images, towards = NULL) {
  check_alike(images)
  first <- images[1, ]
  axes <- matrix(unlist(first[ORIENTATION]), 3)
  positions <- as.matrix(images[POSITION])
  placed <- !anyNA(axes) && !anyNA(positions)
  if (!placed) {
    tv_warn(
      "As imagens não dizem onde ficam no corpo. O volume segue a ordem delas, e a posição dele não tem sentido."
    )
    axes <- cbind(c(1, 0, 0), c(0, 1, 0))
  }
  normal <- tv_dicom_normal(axes)
  distance <- c(first$gap, first$thickness, 1)
  distance <- distance[!is.na(distance) & distance > 0][1]
  spacing <- unlist(first[c("spacing1", "spacing")]) # between columns, then between rows
  spacing[is.na(spacing) | spacing <= 0] <- 1
  in_time <- order(images$echoTime, images$time, images$instance, images$file, images$frame)

  if (first$slices > 1) {
    order <- matrix(in_time, 1)
    tiles <- ceiling(sqrt(first$slices))
    size <- c(first$columns, first$rows) / tiles
    # The position told is that of one image as large as the mosaic, around the same centre.
    origin <- positions[in_time[1], ] + axes %*% (spacing * size * (tiles - 1) / 2)
    step <- normal * distance * if (length(towards) == 3 && sum(normal * towards) < 0) -1 else 1
    dim <- c(size, first$slices)
  } else {
    if (!placed) positions <- outer(seq_along(in_time)[order(in_time)], distance * normal)
    order <- stack_up(positions %*% normal, in_time, distance)
    slices <- nrow(order)
    origin <- positions[order[1, 1], ]
    step <- if (slices > 1) (positions[order[slices, 1], ] - origin) / (slices - 1) else normal * distance
    check_steps(positions[order[, 1], , drop = FALSE], origin, step, normal)
    check_volumes(images, order)
    if (sum(step * normal) < 0.999 * sqrt(sum(step^2))) {
      tv_warn(
        "Os cortes estão deslocados uns dos outros, como em uma tomografia com o aparelho inclinado. A matriz do ",
        "volume guarda isso, mas nem todo programa a segue: reamostre o volume antes de usá-lo em outros."
      )
    }
    dim <- c(first$columns, first$rows, slices)
  }
  affine <- rbind(cbind(axes %*% diag(spacing), step, origin), c(0, 0, 0, 1))
  list(order = order, dim = dim, affine = unname(diag(c(-1, -1, 1, 1)) %*% affine))
}

POSITION <- paste0("position", c("", 1:2))
ORIENTATION <- paste0("orientation", c("", 1:5))

# Images at one place belong to different volumes, one after the other.
stack_up <- function(along, in_time, distance) {
  upwards <- order(along)
  level <- integer(length(along))
  level[upwards] <- cumsum(c(TRUE, diff(along[upwards]) > 0.01 * distance))
  counts <- tabulate(level)
  if (min(counts) < max(counts)) {
    tv_fail(
      "Faltam imagens na série: de ", length(counts), " cortes, ", sum(counts < max(counts)),
      " têm menos que as ", max(counts), " imagens dos outros. Copie a série inteira da origem; se a aquisição foi ",
      "interrompida, retire as imagens do último volume."
    )
  }
  t(matrix(in_time[order(level[in_time])], max(counts)))
}

check_alike <- function(images) {
  differ <- function(columns, tolerance) {
    values <- as.matrix(images[columns])
    any(abs(sweep(values, 2, values[1, ])) > tolerance, na.rm = TRUE)
  }
  sizes <- unique(paste(images$columns, "×", images$rows))
  if (length(sizes) > 1 || differ(c("spacing", "spacing1"), 1e-3) || differ(c("slices", "bits", "signed"), 0)) {
    tv_fail(
      "A série junta imagens de tamanhos diferentes (", paste(utils::head(sizes, 4), collapse = ", "),
      " pixels), que não formam um volume. Separe-as em pastas e converta uma de cada vez."
    )
  }
  if (differ(ORIENTATION, 1e-3)) {
    tv_fail(
      "A série tem cortes em direções diferentes, como um localizador, e eles não formam um volume. Escolha ",
      "outra série, ou separe as imagens de cada direção em uma pasta."
    )
  }
}

check_steps <- function(positions, origin, step, normal) {
  count <- nrow(positions)
  expected <- outer(seq_len(count) - 1, step) + rep(origin, each = count)
  if (max(abs(positions - expected)) <= 0.1 * sqrt(sum(step^2))) return(invisible())
  gaps <- diff(as.vector(positions %*% normal))
  usual <- stats::median(gaps)
  missing <- gaps / usual - 1
  if (any(missing > 0.5) && all(abs(missing - round(missing)) < 0.1)) {
    lost <- round(sum(missing))
    tv_fail(
      if (lost == 1) "Falta 1 corte" else paste("Faltam", lost, "cortes"), " na série, depois do corte ",
      which(missing > 0.5)[1], " de ", count, ". Copie a série inteira da origem e converta de novo."
    )
  }
  tv_fail(
    "Os cortes da série têm distâncias diferentes entre si (de ", tv_number(min(gaps)), " a ",
    tv_number(max(gaps)), " mm) e não formam um volume regular. Peça a série reconstruída com cortes a distâncias ",
    "iguais."
  )
}

check_volumes <- function(images, order) {
  if (ncol(order) == 1) return(invisible())
  for (column in c("echoTime", "b", "x", "y", "z")) {
    values <- matrix(images[[column]][order], nrow(order))
    if (any(abs(sweep(values, 2, values[1, ])) > 1e-3 * max(1, abs(values[1, ]), na.rm = TRUE), na.rm = TRUE)) {
      tv_fail(
        "Não dá para saber a que volume cada imagem da série pertence: a numeração mistura ecos ou direções de ",
        "difusão. Exporte a série de novo do aparelho."
      )
    }
  }
  if (length(unique(images$echoTime)) > 1) {
    tv_warn("A série tem vários tempos de eco; as imagens de cada um vêm em volumes seguidos.")
  }
}
