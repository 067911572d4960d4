# How the images of a DICOM series make up a volume, or a series of volumes.

# Takes what tv_read_dicom_images() gives, and where the slices of a mosaic lead ("towards") when the file tells it.
# Gives
#
#   order    the images' rows: a row for each slice (one for all slices of a mosaic), a column for each volume
#   dim      columns, rows and slices
#   affine   voxel indices from zero to world millimetres, as in tv_read_nifti()
#   placed   whether the images say where they lie in the body; else the matrix holds the voxel sizes alone
#   own      what differs from volume to volume, of FIELDS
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
  own <- own_settings(images, order)
  tell_volumes(images, order, own)
  affine <- rbind(cbind(axes %*% diag(spacing), step, origin), c(0, 0, 0, 1))
  affine <- if (placed) unname(diag(c(-1, -1, 1, 1)) %*% affine) else diag(c(spacing, distance, 1))
  list(order = order, dim = dim, affine = affine, placed = placed, own = own)
}

POSITION <- paste0("position", c("", 1:2))
ORIENTATION <- paste0("orientation", c("", 1:5))

# What tells images at one place apart, the most trustworthy first. Numbers of images come last: several makers give
# them in an order that has nothing to do with time.
SETS <- c("kind", "echoTime")
MOMENTS <- c(
  "seriesNumber", "temporalPosition", "time", paste0("dimension", c("", 1:7)), "acquisition", "acquired", "triggerTime", "frameReference"
)
GRADIENTS <- c("b", "x", "y", "z", "turn")
# These count only where every place has the same: in some series they differ between the slices of one volume.
SETTINGS <- c("type", "inversionTime", "flipAngle")
WEIGHTING <- c(SETTINGS, GRADIENTS)

# How what differs within a series is told: by what people call it, its unit, and the field that sorts the files.
FIELDS <- list(
  seriesNumber = c("números de série", "", "Series Number (0020,0011)"),
  seriesDescription = c("nomes", "", "Series Description (0008,103E)"),
  repetitionTime = c("tempos de repetição", " ms", "Repetition Time (0018,0080)"),
  inversionTime = c("tempos de inversão", " ms", "Inversion Time (0018,0082)"),
  flipAngle = c("ângulos de excitação", "°", "Flip Angle (0018,1314)")
)

# The images' rows: a row for each place, from the lowest "along" the slices up, and a column for each volume.
volumes_of <- function(images, along, distance) {
  upwards <- order(along)
  images$level[upwards] <- cumsum(c(TRUE, diff(along[upwards]) > 0.01 * distance))
  for (column in GRADIENTS) images[[column]] <- tv_settle(images[[column]], absolute = 1e-3)
  images$acquired <- past_midnight(images$acquired)
  places <- along[upwards][!duplicated(images$level[upwards])]
  check_one_series(images[upwards, ], any(diff(places) < 0.9 * distance))
  moments <- telling_moments(images)
  whole <- whole_volumes(images, moments)
  images <- images[whole, ]
  order <- if (anyDuplicated(images$level)) in_volumes(images, moments) else in_one_volume(images)
  matrix(whole[order], nrow(order))
}

in_one_volume <- function(images) {
  kinds <- setdiff(images$kind, 0)
  if (length(kinds) > 1) {
    tv_fail(
      "Faltam imagens na série: de alguns cortes há só ", tv_dicom_kinds[min(kinds)], ", de outros só ",
      tv_dicom_kinds[max(kinds)], ". Copie a série inteira da origem e converta de novo."
    )
  }
  matrix(order(images$level))
}

in_volumes <- function(images, moments) {
  images <- with_even_settings(images)
  stack <- function(columns) {
    in_order <- do.call("order", unname(images[c("level", columns, "frame")]))
    matrix(in_order, max(images$level), byrow = TRUE)
  }
  twins <- function(moments) any_twins(images, t(order), c("level", SETS, moments, WEIGHTING))
  order <- stack(c(SETS, moments, WEIGHTING))
  by_moment <- alike_within(images, order)
  if (!by_moment) order <- stack(c(SETS, WEIGHTING, moments))
  by_number <- twins(setdiff(moments, "instance"))
  if (!alike_within(images, order) || twins(moments) || by_number && any_earlier(images, order)) {
    if (any(with_even_settings(images, "repetitionTime")$repetitionTime > 1)) stop_for_series(FIELDS$repetitionTime[3], "no lugar dos")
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

# Settings as numbers in the order of the images, those that differ between places as 0.
with_even_settings <- function(images, settings = SETTINGS) {
  in_time <- order(images$instance, images$file, images$frame)
  images[settings] <- lapply(images[settings], function(values) {
    values <- match(values, unique(values[in_time]))
    if (length(unique(lapply(split(values, images$level), sort))) == 1) values else 0
  })
  images
}

# Two series under one UID may lie between each other: along the slices, what tells them apart then goes to and fro. "crowded" says
# that slices lie nearer to each other than the files say.
check_one_series <- function(images, crowded) {
  if (length(unique(images$file)) == 1) return(invisible())
  to_and_fro <- function(values) {
    if (anyNA(values)) return(FALSE)
    values <- unique(data.frame(level = images$level, value = match(values, unique(values))))
    !anyDuplicated(values$level) && length(rle(values$value)$lengths) > length(unique(values$value))
  }
  fields <- list(
    `Series Number (0020,0011)` = images$seriesNumber, `Series Description (0008,103E)` = images$seriesDescription,
    `Echo Time (0018,0081)` = images$echoTime, `Diffusion b-value (0018,9087)` = images$b,
    # Where nothing else differs, both series count their images from 1.
    `Acquisition Time (0008,0032)` = stats::ave(seq_along(images$level), images$instance, FUN = seq_along)
  )
  telling <- names(Filter(to_and_fro, fields))
  if (length(telling)) stop_for_series(telling[1], "entre os")
  for (setting in c("repetitionTime", "inversionTime", "flipAngle")) {
    values <- images[[setting]]
    # Slices of one volume may differ a little, as where heart and breath set the pace.
    if (!to_and_fro(if (crowded) values else tv_settle(values, share = 0.5))) next
    field <- FIELDS[[setting]]
    if (crowded) stop_for_series(field[3], "entre os")
    tv_warn(
      "Os cortes do volume têm ", field[1], " diferentes (", tv_listed(told(sort(unique(values)), setting)), "). Se forem de ",
      "séries diferentes, separe os arquivos em pastas pelo campo ", field[3], " e converta uma de cada vez."
    )
  }
}

stop_for_series <- function(field, where) {
  tv_fail(
    "São séries diferentes com o mesmo identificador, e os cortes de uma ficam ", where, " da outra. Separe os arquivos em pastas ",
    "pelo campo ", field, " e converta uma de cada vez."
  )
}

# What tells when images were taken. A number that some of them lack would shift the others, and numbers that follow neither the
# volumes nor the slices were given at random.
telling_moments <- function(images) {
  alike <- do.call(paste, with_even_settings(images)[c(SETS, WEIGHTING)])
  Filter(function(column) {
    numbers <- images[[column]]
    if (anyNA(numbers)) return(FALSE)
    !column %in% c("acquisition", "instance") || all(mapply(in_some_order, split(numbers, alike), split(images$level, alike)))
  }, c(MOMENTS, "instance"))
}

in_some_order <- function(numbers, level) {
  one_after_another <- function(groups) {
    ends <- vapply(split(numbers, groups), range, c(0, 0))
    ends <- ends[, order(ends[1, ], ends[2, ]), drop = FALSE]
    all(ends[1, -1] >= ends[2, -ncol(ends)])
  }
  volume <- stats::ave(numbers, level, FUN = function(own) rank(own, ties.method = "first"))
  one_after_another(volume) || one_after_another(level)
}

# The rows of the images that make up whole volumes: where some places have more images than others, without those that are too
# many.
whole_volumes <- function(images, moments) {
  kept <- seq_len(nrow(images))
  places <- max(images$level)
  in_time <- do.call("order", unname(images[c(moments, "frame")]))
  moment <- do.call(paste, images[in_time, c(moments, "frame"), drop = FALSE])
  time <- match(moment, unique(moment))[order(in_time)]
  numbers <- if (skip_numbers(images)) images$instance
  # First within what the files call one volume, then among all volumes of a kind.
  for (columns in list(c(SETS, "temporalPosition", GRADIENTS), SETS)) {
    if (length(unique(tabulate(images$level[kept]))) == 1) break
    for (some in split(kept, do.call(paste, images[kept, columns]))) {
      least <- min(tabulate(images$level[some], places))
      if (least != 1 && !identical(columns, SETS)) next
      alike <- nrow(unique(images[some, GRADIENTS])) == 1
      kept <- setdiff(kept, some[too_many(images$level[some], time[some], places, numbers[some], alike)])
    }
  }
  kept
}

# Whether numbers are missing where images are.
skip_numbers <- function(images) {
  counts <- tabulate(images$level)
  skipped <- max(images$instance) - nrow(images)
  !anyDuplicated(images$instance) && isTRUE(skipped > 0 && skipped <= sum(max(counts) - counts))
}

# Which images are too many among those of one kind: all but the last of a slice that was measured again, or those of a last
# volume that was cut short. "numbers" are given where some are missing: the scanner left these out, or the images were lost. Only
# what is "alike" shows the same again, and where most places have more images the others rather lack some.
too_many <- function(level, time, places, numbers, alike) {
  counts <- tabulate(level, places)
  least <- min(counts)
  most <- max(counts)
  if (least == most) return(integer(0))
  in_turn <- order(level, time)
  volume <- sequence(counts)
  times <- matrix(NA_real_, places, most)
  times[cbind(level[in_turn], volume)] <- time[in_turn]
  more <- sum(counts > least)
  ended <- least > 0 && most == least + 1 && is_cut_short(times)
  if (ended && (is.null(numbers) || are_planned(numbers[in_turn], volume, places))) {
    tv_warn("O último volume foi interrompido e ficou de fora: tem ", more, " de ", places, " cortes.")
    return(in_turn[volume > least])
  }
  if (ended || !alike || least != 1 || 2 * more >= places || any(times[, -1] == times[, -most], na.rm = TRUE)) {
    tv_fail(
      "Faltam imagens na série: de ", places, " cortes, ", tv_counted(sum(counts < most), "tem", "têm"), " menos imagens que os outros, que têm ",
      most, ". Copie a série inteira da origem; se a aquisição foi interrompida, retire as imagens do último volume."
    )
  }
  tv_warn(tv_counted(more, "corte foi medido", "cortes foram medidos"), " mais de uma vez: conta a última imagem de cada lugar.")
  in_turn[volume < counts[level[in_turn]]]
}

# Whether the images were numbered before they were taken: volume after volume, or slice after slice.
are_planned <- function(numbers, volume, places) {
  block <- ceiling(numbers / places)
  all(block - min(block) + 1 == volume) || all((numbers - 1) %% max(volume) + 1 == volume)
}

# Whether the last of some volumes lacks places because it ended early. "times" has a row for each place and a column for each
# volume, and all pass the places in the same order.
is_cut_short <- function(times) {
  last <- ncol(times)
  steps <- times[, -1, drop = FALSE] - times[, -last, drop = FALSE]
  usual <- stats::median(steps, na.rm = TRUE)
  begun <- !is.na(times[, last])
  all(abs(steps - usual) < usual / 2, na.rm = TRUE) &&
    all(apply(times, 2, max, na.rm = TRUE)[-last] < apply(times, 2, min, na.rm = TRUE)[-1]) &&
    # Beside a single volume, slices that don't come first, or only one, were rather measured again.
    (last > 2 || sum(begun) > 1 && max(times[begun, 1]) <= min(times[!begun, 1]))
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
  any(rowSums(values[-1, , drop = FALSE] != values[-last, , drop = FALSE]) == 0 & diff(images$file[order]) != 0)
}

# Whether a time that only some images tell goes against their order.
any_earlier <- function(images, order) {
  set <- do.call(paste, images[order[1, ], SETS])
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

tell_volumes <- function(images, order, own) {
  volumes <- images[order[1, ], ]
  separately <- function(field) {
    if (length(unique(images$file)) == 1) {
      return("Para analisá-los em separado, peça a série com um arquivo por imagem: aqui todos estão no mesmo arquivo.")
    }
    paste0("Para analisá-los em separado, ponha os arquivos DICOM em pastas pelo campo ", field, " e converta uma de cada vez.")
  }
  echoes <- sort(unique(volumes$echoTime))
  if (length(echoes) > 1) {
    tv_warn(
      "A série tem vários tempos de eco (", tv_enumeration(tv_number(echoes)), " ms), em volumes seguidos. ",
      separately("Echo Time (0018,0081)")
    )
  }
  for (setting in own) {
    tv_warn(
      "A série tem vários ", FIELDS[[setting]][1], ", em volumes seguidos: ", in_turn(told(volumes[[setting]], setting)), ". ",
      separately(FIELDS[[setting]][3])
    )
  }
  kinds <- names_of(images, order)
  if (length(unique(kinds)) > 1) {
    tv_warn(
      "A série junta imagens de tipos diferentes, em volumes seguidos: ", in_turn(kinds), ". ",
      # Two kinds may share what the common field says.
      separately(if (nrow(unique(volumes[c("type", "kind")])) == length(unique(volumes$type))) {
        "Image Type (0008,0008)"
      } else {
        "Complex Image Component (0008,9208), ou Raw Data Type (0043,102F) em aparelhos da GE,"
      })
    )
  }
}

# Of what each volume has its own value.
own_settings <- function(images, order) {
  Filter(function(setting) {
    values <- matrix(images[[setting]][order], nrow(order))
    !anyNA(values) && length(unique(values[1, ])) > 1 && all(values == rep(values[1, ], each = nrow(values)))
  }, names(FIELDS))
}

told <- function(values, field) paste0(if (is.numeric(values)) tv_number(values, 5) else values, FIELDS[[field]][2])

# "magnitude (1), fase (2 a 5)" for the names of volumes.
in_turn <- function(names) {
  runs <- rle(names)
  last <- cumsum(runs$lengths)
  first <- last - runs$lengths + 1
  tv_listed(paste0(runs$values, " (", ifelse(first == last, first, paste(first, "a", last)), ")"), most = 12)
}

# What each volume shows: its kind, or what the file calls its images and not those of other volumes.
names_of <- function(images, order) {
  names <- c("outras imagens", tv_dicom_kinds)[images$kind[order[1, ]] + 1]
  types <- matrix(images$type[order], nrow(order))
  if (any(types != rep(types[1, ], each = nrow(types)))) return(names)
  words <- strsplit(types[1, ], " ")
  shared <- Reduce(intersect, words)
  own <- vapply(words, function(each) paste(setdiff(each, shared), collapse = " "), "")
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
  # Some programs round to 0.1 mm, which both ends and what lies between them may miss by half.
  rounded <- all(abs(10 * positions - round(10 * positions)) < 1e-6)
  if (max(abs(positions - expected)) <= max(0.1 * sqrt(sum(step^2)), 0.1001 * rounded)) return(invisible())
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
