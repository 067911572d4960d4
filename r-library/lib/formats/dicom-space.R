# How the images of a DICOM series make up a volume, or a series of volumes.

# Takes what tv_read_dicom_images() gives, and where the slices of a mosaic lead ("towards") when the file tells it.
# Gives
#
#   order    the images' rows: a row for each slice (one for all slices of a mosaic), a column for each volume
#   dim      columns, rows and slices
#   affine   voxel indices from zero to world millimetres, as in tv_read_nifti()
#   placed   whether the images say where they lie in the body; else the matrix holds the voxel sizes alone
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
      "As imagens não dizem onde ficam no corpo. O volume segue a ordem delas, e os lados dele não são conhecidos."
    )
    axes <- cbind(c(1, 0, 0), c(0, 1, 0))
  }
  normal <- tv_dicom_normal(axes)
  distance <- c(first$gap, first$thickness, 1)
  distance <- distance[!is.na(distance) & distance > 0][1]
  spacing <- unlist(first[c("spacing1", "spacing")]) # between columns, then between rows
  spacing[is.na(spacing) | spacing <= 0] <- 1

  mosaic <- first$slices > 1
  if (!placed) {
    in_order <- order(images$kind, images$echoTime, images$time, images$instance, images$file, images$frame)
    positions <- outer(order(in_order), distance * normal)
  }
  order <- volumes_of(images, if (mosaic) numeric(nrow(images)) else positions %*% normal, distance)
  if (mosaic) {
    tiles <- ceiling(sqrt(first$slices))
    size <- c(first$columns, first$rows) / tiles
    # The position told is that of one image as large as the mosaic, around the same centre.
    origin <- positions[order[1], ] + axes %*% (spacing * size * (tiles - 1) / 2)
    step <- normal * distance * if (length(towards) == 3 && sum(normal * towards) < 0) -1 else 1
    dim <- c(size, first$slices)
  } else {
    slices <- nrow(order)
    origin <- positions[order[1, 1], ]
    step <- if (slices > 1) (positions[order[slices, 1], ] - origin) / (slices - 1) else normal * distance
    check_steps(positions[order[, 1], , drop = FALSE], origin, step, normal)
    if (sum(step * normal) < 0.999 * sqrt(sum(step^2))) {
      tv_warn(
        "Os cortes estão deslocados uns dos outros, como em uma tomografia com o aparelho inclinado. A matriz do ",
        "volume guarda isso, mas nem todo programa a segue: reamostre o volume antes de usá-lo em outros."
      )
    }
    dim <- c(first$columns, first$rows, slices)
  }
  tell_volumes(images, order)
  affine <- rbind(cbind(axes %*% diag(spacing), step, origin), c(0, 0, 0, 1))
  affine <- if (placed) unname(diag(c(-1, -1, 1, 1)) %*% affine) else diag(c(spacing, distance, 1))
  list(order = order, dim = dim, affine = affine, placed = placed)
}

POSITION <- paste0("position", c("", 1:2))
ORIENTATION <- paste0("orientation", c("", 1:5))

# What tells images at one place apart, the most trustworthy first. Numbers of images come last: several makers give
# them in an order that has nothing to do with time.
SETS <- c("kind", "echoTime")
MOMENTS <- c(
  "temporalPosition", "time", paste0("dimension", c("", 1:7)), "acquisition", "acquired", "triggerTime", "frameReference"
)
GRADIENTS <- c("b", "x", "y", "z", "turn")
# These count only where every place has the same: in some series they differ between the slices of one volume.
SETTINGS <- c("type", "inversionTime", "flipAngle")
WEIGHTING <- c(SETTINGS, GRADIENTS)

# The images' rows: a row for each place, from the lowest "along" the slices up, and a column for each volume.
volumes_of <- function(images, along, distance) {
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
  if (max(counts) == 1) {
    if (length(setdiff(images$kind, 0)) > 1) {
      tv_fail(
        "Faltam imagens na série: de alguns cortes há só ", tv_dicom_kinds[min(setdiff(images$kind, 0))],
        ", de outros só ", tv_dicom_kinds[max(images$kind)], ". Copie a série inteira da origem e converta de novo."
      )
    }
    return(matrix(upwards))
  }

  for (column in GRADIENTS) images[[column]] <- tv_settle(images[[column]], absolute = 1e-3)
  in_turn <- order(images$instance, images$file, images$frame)
  images[SETTINGS] <- lapply(images[SETTINGS], function(values) {
    values <- match(values, unique(values[in_turn]))
    if (length(unique(lapply(split(values, level), sort))) == 1) values else 0
  })
  images$acquired <- past_midnight(images$acquired)
  # A number that some images lack would shift the others.
  moments <- Filter(function(column) !anyNA(images[[column]]), c(MOMENTS, "instance"))
  stack <- function(columns) {
    in_order <- do.call("order", unname(images[c("level", columns, "frame")]))
    t(matrix(in_order, max(counts)))
  }
  images$level <- level
  twins <- function(moments) any_twins(images, t(order), c("level", SETS, moments, WEIGHTING))
  order <- stack(c(SETS, moments, WEIGHTING))
  by_moment <- alike_within(images, order)
  if (!by_moment) order <- stack(c(SETS, WEIGHTING, moments))
  by_number <- twins(setdiff(moments, "instance"))
  if (!alike_within(images, order) || twins(moments) || by_number && any_earlier(images, order)) {
    tv_fail(
      "Não dá para saber a que volume cada imagem da série pertence: nem o tempo, nem o valor b e a direção da ",
      "difusão, nem a numeração as distinguem. Se os arquivos foram anonimizados, converta os originais, que ainda ",
      "dizem o tempo; senão, separe as imagens de cada volume em uma pasta e converta uma de cada vez."
    )
  }
  if (by_moment) {
    check_moments(images$temporalPosition, order)
    check_moments(images$time, order)
    return(order)
  }
  in_time <- order(do.call("order", unname(images[c(SETS, moments)])))
  order[, order(colMeans(matrix(in_time[order], nrow(order)))), drop = FALSE]
}

# Times of day, of which those after midnight follow the others.
past_midnight <- function(times) {
  if (anyNA(times) || diff(range(times)) < 120000) return(times)
  times + 240000 * (times < 120000)
}

# Whether the images of each volume are of one kind, echo and weighting.
alike_within <- function(images, order) {
  all(vapply(c(SETS, WEIGHTING), function(column) {
    values <- matrix(images[[column]][order], nrow(order))
    all(values == rep(values[1, ], each = nrow(values)), na.rm = TRUE)
  }, NA))
}

# Whether images of different files follow one another that nothing tells apart.
any_twins <- function(images, order, columns) {
  values <- as.matrix(images[order, columns])
  values[is.na(values)] <- -1
  last <- nrow(values)
  any(rowSums(values[-1, ] != values[-last, ]) == 0 & diff(images$file[order]) != 0)
}

# Whether a time that only some images tell goes against their order.
any_earlier <- function(images, order) {
  set <- interaction(images[order[1, ], SETS], drop = TRUE)
  some <- Filter(function(column) anyNA(images[[column]]), MOMENTS)
  any(vapply(some, function(column) {
    times <- matrix(images[[column]][order], nrow(order))
    any(apply(times, 1, function(place) any(tapply(place, set, is.unsorted, na.rm = TRUE))))
  }, NA))
}

# Where volumes are numbered, two of them may each lack another slice.
check_moments <- function(moments, order) {
  if (anyNA(moments) || !anyDuplicated(moments)) return(invisible())
  values <- matrix(moments[order], nrow(order))
  mixed <- rowSums(values != rep(values[1, ], each = nrow(values))) > 0
  if (any(mixed)) {
    tv_fail(
      "Faltam imagens na série: em ", sum(mixed), " de ", length(mixed), " cortes faltam outros momentos que no ",
      "primeiro. Copie a série inteira da origem e converta de novo."
    )
  }
}

tell_volumes <- function(images, order) {
  if (length(unique(images$echoTime)) > 1) {
    tv_warn("A série tem vários tempos de eco; as imagens de cada um vêm em volumes seguidos.")
  }
  kinds <- rle(names_of(images, order))
  if (length(kinds$values) > 1) {
    last <- cumsum(kinds$lengths)
    first <- last - kinds$lengths + 1
    names <- kinds$values
    tv_warn(
      "A série junta imagens de tipos diferentes, em volumes seguidos: ",
      paste0(names, " (", ifelse(first == last, first, paste(first, "a", last)), ")", collapse = ", "),
      ". Separe-os antes de uma análise."
    )
  }
}

# What each volume shows: its kind, or what the file calls its images and not those of other volumes.
names_of <- function(images, order) {
  names <- c("outras imagens", tv_dicom_kinds)[images$kind[order[1, ]] + 1]
  types <- matrix(images$type[order], nrow(order))
  if (any(types != rep(types[1, ], each = nrow(types)))) return(names)
  words <- strsplit(types[1, ], " ")
  own <- vapply(words, function(each) paste(setdiff(each, Reduce(intersect, words)), collapse = " "), "")
  ifelse(images$kind[order[1, ]] == 0 & nzchar(own), own, names)
}

check_alike <- function(images) {
  differ <- function(columns, tolerance) {
    values <- as.matrix(images[columns])
    any(abs(sweep(values, 2, values[1, ])) > tolerance, na.rm = TRUE)
  }
  sizes <- unique(paste(images$columns, "×", images$rows))
  if (length(sizes) > 1 || differ(c("spacing", "spacing1"), 1e-3) || differ("slices", 0)) {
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
