# Volumes moved in space. A transform is a 4 × 4 matrix that leads from the moving volume's world to the
# reference's, both in mm.

# A volume brought onto the grid of another ("like") in one interpolation. Methods: trilinear; vizinho, the
# nearest voxel, for masks and labels; media, for a much coarser grid, where trilinear leaves most voxels out:
# these first become means. What lies outside the volume's field of view becomes "fill". Each volume of a
# series is brought over. "told" hears how far the work is, from 0 to 1.
tv_resample <- function(volume, like, transform = diag(4), method = "trilinear", fill = 0,
                        told = function(share) NULL) {
  count <- prod(volume$dim)
  volumes <- length(volume$data) / count
  parts <- lapply(seq_len(volumes), function(i) {
    one <- volume
    if (volumes > 1) one$data <- array(volume$data[(i - 1) * count + seq_len(count)], volume$dim)
    # From the voxels of the new grid to those of the volume, both counted from zero.
    lead <- solve(transform %*% one$affine, like$affine)
    if (method == "media") {
      one <- tv_coarser(one, pmax(1, floor(apply(abs(lead[1:3, 1:3]), 1, max) + 0.01)))
      lead <- solve(transform %*% one$affine, like$affine)
    }
    resample(one$data, lead, like$dim, method, fill, function(share) told((i - 1 + share) / volumes))
  })
  volume[c("affine", "spacing", "dim", "header")] <- like[c("affine", "spacing", "dim", "header")]
  volume$data <- if (volumes > 1) array(unlist(parts), c(like$dim, volumes)) else parts[[1]]
  volume
}

# How much of a grid a volume covers, from 0 to 1.
tv_coverage <- function(volume, like, transform = diag(4)) {
  places <- t(as.matrix(expand.grid(lapply(like$dim, function(n) seq(0, n - 1, length.out = min(n, 24))))))
  voxels <- (solve(transform %*% volume$affine, like$affine) %*% rbind(places, 1))[1:3, , drop = FALSE]
  mean(colSums(voxels >= -0.5 & voxels <= volume$dim - 0.5) == 3)
}

# A grid over a volume's whole field of view, with other voxels: of "spacing" mm, or "size" of them.
tv_grid <- function(volume, spacing = NULL, size = NULL) {
  view <- volume$dim * volume$spacing
  size <- if (is.null(size)) pmax(1, ceiling(view / spacing - 0.01)) else rep_len(size, 3)
  spacing <- if (is.null(spacing)) view / size else rep_len(spacing, 3)
  turn <- volume$affine[1:3, 1:3] %*% diag(spacing / volume$spacing)
  middle <- volume$affine %*% c((volume$dim - 1) / 2, 1)
  volume$affine <- rbind(cbind(turn, middle[1:3] - turn %*% ((size - 1) / 2)), c(0, 0, 0, 1))
  volume$dim <- size
  volume$spacing <- spacing
  volume["data"] <- list(NULL)
  volume
}

# Whether a volume holds labels or a mask rather than intensities: whole numbers that neighbours mostly share. Those
# stored with a scale come back with small errors, which tv_whole_labels() takes away. What rounds to 0 is no label.
tv_is_labelled <- function(volume) {
  data <- volume$data
  if (is.logical(data)) return(TRUE)
  count <- prod(volume$dim) - 1
  marked <- seq(1, count, length.out = min(count, 1e6))
  marked <- marked[which(data[marked] != 0)]
  if (length(marked) == 0) return(FALSE)
  values <- data[marked]
  whole <- round(values)
  all(whole != 0 & abs(values - whole) <= 1e-3) && mean(whole == round(data[marked + 1]), na.rm = TRUE) > 0.5
}

tv_whole_labels <- function(volume) {
  if (is.double(volume$data)) volume$data <- round(volume$data)
  volume
}

# Reads the matrix of a transform's JSON file ("matriz_4x4"), as the registration cards write it. The record of a
# deformation field holds one too, its affine part: who uses the field with it asks for "part".
tv_read_transform <- function(path, part = FALSE) {
  # Some systems copy a path with quotes around it.
  path <- gsub("^\"|\"$", "", path)
  name <- basename(path)
  if (!file.exists(path)) {
    tv_fail("Não encontrei a transformação “", name, "”. Confira o caminho: ", path)
  }
  content <- tryCatch(tv_read_json(path), error = function(e) NULL)
  rows <- if (is.list(content)) content$matriz_4x4
  numbers <- suppressWarnings(as.numeric(unlist(rows)))
  if (length(rows) != 4 || length(numbers) != 16) {
    tv_fail(
      "“", name, "” não é uma transformação: falta o campo “matriz_4x4”, com quatro linhas de quatro ",
      "números. Escolha o arquivo .json gravado por um cartão de registro."
    )
  }
  if (identical(content$tipo, "deformacao") && !part) {
    tv_fail(
      "“", name, "” é a ficha de um campo de deformação, e só a parte afim dele seria aplicada. Use o cartão ",
      "“Aplicar campo de deformação a um volume”."
    )
  }
  tv_check_transform(matrix(numbers, 4, byrow = TRUE), paste0("A matriz de “", name, "”"))
}

# Which end of a transform a volume is, by the names in the transform's file: "movel", from which it leads, or "referencia". NA where
# the names don't tell.
tv_end_of <- function(path, volume) {
  content <- tv_read_json(gsub("^\"|\"$", "", path))
  plain <- function(name) tolower(sub("(\\.nii)?(\\.gz)?$", "", basename(paste(name, collapse = ""))))
  ends <- c(movel = plain(content$movel), referencia = plain(content$referencia))
  own <- names(ends)[ends %in% vapply(c(volume, tv_name_with_person(volume), tv_name_without_visit(volume)), plain, "")]
  if (length(own) == 1) own else NA_character_
}

# Stops unless a matrix can move a volume and be undone. "name" begins the sentence.
tv_check_transform <- function(matrix, name = "A matriz") {
  if (!all(is.finite(matrix)) || max(abs(matrix[4, ] - c(0, 0, 0, 1))) > 1e-6) {
    tv_fail(name, " tem valores inválidos: a última linha precisa ser 0 0 0 1. Refaça o registro.")
  }
  if (abs(det(matrix[1:3, 1:3])) < 1e-6) {
    tv_fail(name, " achata o volume num plano e não pode ser aplicada. Confira os números.")
  }
  matrix
}

# Writes a transform as an output of the run, with the names of the volumes that it belongs to.
tv_save_transform <- function(title, matrix, file, reference, moving) {
  path <- file.path(tv_out_dir(), file)
  rigid <- max(abs(crossprod(matrix[1:3, 1:3]) - diag(3))) < 1e-6
  tv_write_file(path, tv_to_json(list(
    tipo = if (rigid) "rigida" else "afim",
    movel = tv_name_with_person(moving$path),
    referencia = tv_name_with_person(reference$path),
    sentido = "do mundo do volume móvel para o mundo da referência, em mm (RAS)",
    matriz_4x4 = lapply(1:4, function(row) matrix[row, ])
  )))
  tv_save_file(title, path)
}

# What a transform does, in the parts that give it back: scale, then rotation, then translation (all about the
# world's origin), and what remains as shear.
tv_transform_parts <- function(matrix) {
  # The upper triangle of this factorisation stretches and shears, the rest turns.
  parts <- qr(matrix[1:3, 1:3])
  signs <- diag(sign(diag(qr.R(parts))))
  turn <- qr.Q(parts) %*% signs
  stretch <- signs %*% qr.R(parts)
  if (det(turn) < 0) {
    turn[, 1] <- -turn[, 1]
    stretch[1, ] <- -stretch[1, ]
  }
  list(
    translation = matrix[1:3, 4],
    rotation = c(
      atan2(-turn[2, 3], turn[3, 3]), asin(max(-1, min(1, turn[1, 3]))), atan2(-turn[1, 2], turn[1, 1])
    ) * 180 / pi,
    scale = diag(stretch),
    shear = (stretch / diag(stretch))[cbind(c(1, 1, 2), c(2, 3, 3))]
  )
}

# The same volume in larger voxels: blocks of "factor" voxels along each axis become their mean.
tv_coarser <- function(volume, factor) {
  factor <- rep_len(as.integer(factor), 3)
  if (all(factor == 1)) return(volume)
  volume$data <- tv_mix(volume$data, 0, "media", function(data, fill) block_means(data, factor))
  volume$dim <- dim(volume$data)
  volume$spacing <- volume$spacing * factor
  volume$affine <- volume$affine %*% rbind(cbind(diag(factor), (factor - 1) / 2), c(0, 0, 0, 1))
  volume
}

block_means <- function(data, factor) {
  size <- dim(data)
  if (any(size %% factor != 0)) {
    # An incomplete last block is filled with the last voxel.
    index <- Map(function(n, by) pmin(seq_len(ceiling(n / by) * by), n), size, factor)
    data <- data[index[[1]], index[[2]], index[[3]], drop = FALSE]
  }
  # Three times: join along the first axis, and make the next one the first.
  for (by in factor) {
    size <- dim(data) / c(by, 1, 1)
    if (by > 1) {
      dim(data) <- c(by, prod(size))
      data <- colMeans(data)
      dim(data) <- size
    }
    data <- aperm(data, c(2, 3, 1))
  }
  data
}

resample <- function(data, lead, size, method, fill, told) {
  if (method == "vizinho" && is.integer(data) && fill == trunc(fill)) fill <- as.integer(fill)
  aligned <- reordered(data, lead, size, fill)
  if (!is.null(aligned)) return(aligned)
  tv_mix(data, fill, method, function(data, fill) interpolated(data, lead, size, method, fill, told))
}

interpolated <- function(data, lead, size, method, fill, told) {
  from <- dim(data)
  result <- rep(fill, prod(size))

  # Many rows at a time, but no more than the processor's cache holds.
  rows <- seq_len(max(1, min(size[2], 2e4 %/% size[1])))
  rows <- max(rows[size[2] %% rows == 0])
  column <- rep(seq_len(size[1]) - 1, rows)
  row <- rep(seq_len(rows) - 1, each = size[1])
  start <- lapply(1:3, function(axis) lead[axis, 1] * column + lead[axis, 2] * row + lead[axis, 4])
  within <- function(x, y, z) {
    x >= -0.5 & x <= from[1] - 0.5 & y >= -0.5 & y <= from[2] - 0.5 & z >= -0.5 & z <= from[3] - 0.5
  }
  everything <- seq_len(size[1] * rows)
  corners <- c(1, size[1], length(everything) + c(1 - size[1], 0))
  for (slice in seq_len(size[3]) - 1) {
    for (first in seq(0, size[2] - 1, by = rows)) {
      shift <- lead[, 2] * first + lead[, 3] * slice
      x <- start[[1]] + shift[1]
      y <- start[[2]] + shift[2]
      z <- start[[3]] + shift[3]
      inside <- everything
      if (!all(within(x[corners], y[corners], z[corners]))) {
        inside <- which(within(x, y, z))
        if (length(inside) == 0) next
        x <- x[inside]
        y <- y[inside]
        z <- z[inside]
      }
      result[(slice * size[2] + first) * size[1] + inside] <- tv_between(data, x, y, z, method)
    }
    told((slice + 1) / size[3])
  }
  dim(result) <- size
  result
}

# What resample() gives where the new grid holds the volume's own voxels, in another order at most; NULL elsewhere.
reordered <- function(data, lead, size, fill) {
  steps <- round(lead[1:3, ])
  turn <- abs(steps[, 1:3])
  if (any(c(rowSums(turn), colSums(turn)) != 1) || any(abs(lead[1:3, ] - steps) %*% c(size, 1) > 1e-3)) return(NULL)
  # For each new axis, the volume's.
  axes <- max.col(t(turn))
  places <- lapply(1:3, function(k) steps[axes[k], k] * (seq_len(size[k]) - 1) + steps[axes[k], 4] + 1)
  inside <- lapply(1:3, function(k) which(places[[k]] >= 1 & places[[k]] <= dim(data)[axes[k]]))
  taken <- Map(`[`, places, inside)[order(axes)]
  result <- array(fill, size)
  result[inside[[1]], inside[[2]], inside[[3]]] <- aperm(data[taken[[1]], taken[[2]], taken[[3]], drop = FALSE], axes)
  result
}
