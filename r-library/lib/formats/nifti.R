# NIfTI-1, NIfTI-2 and Analyze volumes, plain or gzip.
#
# A volume is a list: data (an array x, y, z and, in a series, time), affine (voxel indices from zero to world
# millimetres), spacing (voxel size in mm), dim, volumes (length of the series), tr (seconds), path and
# header.

# Whether files are NIfTI volumes, by their names.
tv_is_nifti <- function(paths) grepl("\\.nii(\\.gz)?$", paths, ignore.case = TRUE)

# Reads a volume. "volume" takes one volume of a series (from 1); data = FALSE reads the header alone.
tv_read_nifti <- function(path, volume = NULL, data = TRUE) {
  name <- basename(path)
  if (!file.exists(path)) {
    tv_fail("Não encontrei o volume “", name, "”. Confira se ele foi movido ou renomeado.")
  }
  files <- header_and_image(path)
  header <- read_header(files$header, name)

  rank <- header$dim[1]
  sizes <- pmax(1, header$dim[1 + seq_len(rank)])
  space <- c(sizes, 1, 1)[1:3]
  volumes <- prod(sizes[-(1:3)])
  result <- list(
    data = NULL, affine = header_affine(header), spacing = NULL, dim = space, volumes = volumes,
    tr = repetition_time(header), path = path, header = header
  )
  result$spacing <- tv_spacing(result$affine)
  if (!is.null(volume) && (volume < 1 || volume > volumes)) {
    tv_fail(
      "“", name, "” tem ", volumes, if (volumes == 1) " volume" else " volumes", "; não existe o de número ",
      volume, "."
    )
  }
  if (data) {
    count <- prod(space) * if (is.null(volume)) volumes else 1
    before <- if (is.null(volume)) 0 else volume - 1
    skip <- first_voxel(header, files, name) + before * prod(space) * tv_size_of(sample_type(header, name))
    result$data <- read_samples(files$image, header, skip, count, prod(space) * volumes - count, name)
    dim(result$data) <- if (is.null(volume) && volumes > 1) c(space, volumes) else space
  }
  class(result) <- "tv_nifti"
  result
}

# Hands the volumes of a series to "work" one after the other, as work(values, number), so that one at a time is in
# memory. "volume" is what tv_read_nifti() gave, with or without its data.
tv_each_volume <- function(volume, work) {
  header <- volume$header
  name <- basename(volume$path)
  type <- sample_type(header, name)
  files <- header_and_image(volume$path)
  image <- files$image
  con <- gzfile(image, "rb")
  on.exit(close(con))
  skip_bytes(con, first_voxel(header, files, name), name)
  for (i in seq_len(volume$volumes)) {
    work(scaled(tv_read_numbers(con, type, prod(volume$dim), header$endian, name), header), i)
  }
  if (is_packed(image)) tv_read_on(con, 0, name)
  invisible()
}

# One 3-D volume for cards that need one: of a series, the mean over time, or the one of this number (from 1).
tv_read_volume <- function(path, number = NULL) {
  if (!is.null(number)) return(tv_read_nifti(path, volume = if (tv_read_nifti(path, data = FALSE)$volumes > 1) number else 1))
  volume <- tv_read_nifti(path)
  if (volume$volumes > 1) {
    tv_warn(
      "“", basename(path), "” é uma série de ", volume$volumes,
      " volumes; a análise usa a média deles no tempo."
    )
    volume <- mean_volume(volume)
  }
  volume
}

# The same for PET, whose frames last from seconds to minutes: their mean over the time that they took.
tv_read_pet <- function(path) {
  volume <- tv_read_nifti(path)
  if (volume$volumes == 1) return(volume)
  durations <- tv_sidecar_numbers(tv_sidecar(path), "FrameDuration")
  known <- length(durations) %in% c(1, volume$volumes) && all(durations > 0)
  tv_warn(
    "“", basename(path), "” é uma série de ", volume$volumes, " quadros; a análise usa a média deles, ",
    if (known) "cada um com o peso do tempo que durou." else {
      "como se todos tivessem durado o mesmo. Se não duraram, ponha ao lado dela um arquivo JSON com FrameDuration, em segundos."
    }
  )
  mean_volume(volume, if (known) durations else 1)
}

mean_volume <- function(series, weights = 1) {
  weights <- rep_len(weights, series$volumes)
  series$data <- array(matrix(series$data, ncol = series$volumes) %*% (weights / sum(weights)), series$dim)
  series$volumes <- 1
  series
}

# The first volume of a series, for pictures: the others look alike.
tv_first <- function(volume) {
  if (length(dim(volume$data)) > 3) volume$data <- array(volume$data[seq_len(prod(volume$dim))], volume$dim)
  volume
}

# Writes an array as NIfTI on the grid of another volume ("like") or with an affine. Masks and labels become
# whole numbers, everything else 32-bit floats, unless "type" says otherwise: uint8, int16, uint16, int32, uint32,
# float32, float64. "scale" is a slope and an intercept that readers apply to what is written.
#
# What is too large for the memory comes in pieces: "data" is then a function that gives the next one, as numbers or
# as the file's own bytes, and "type" and "sizes" are told.
tv_write_nifti <- function(data, path, like = NULL, affine = like$affine, type = NULL, description = "",
                           scale = c(1, 0), sizes = dim(data)) {
  if (is.null(type)) type <- smallest_type(data)
  spacing <- tv_spacing(affine)
  code <- WRITTEN[[type]]
  tr <- if (length(sizes) > 3 && !is.null(like$tr)) like$tr else 0
  header <- header_bytes(sizes, code, affine, spacing, tr, like$header, description, scale)
  tv_write_file(path, function(put) {
    put(header)
    if (!is.function(data)) return(write_samples(data, code, put))
    left <- prod(sizes)
    while (left > 0) {
      piece <- data()
      write_samples(piece, code, put)
      left <- left - length(piece) / if (is.raw(piece)) code$size else 1
    }
  })
}

# In place of the volume that a written one is "like": nothing tells how the body lies in it. The matrix is then to hold
# the voxel sizes alone.
tv_unplaced <- list(header = list(qform = 0, sform = 0))

# Writes a volume as an output of the run. The viewer opens it over "over", by default the volume it is like. "note" is what
# its header says of it, and "unit" that of its values, which a JSON file beside it tells, as other cards read it.
tv_save_nifti <- function(title, data, file, like = NULL, affine = like$affine, type = NULL,
                          description = NULL, over = like$path, sizes = dim(data), note = note_on(title, sizes, like),
                          unit = NULL) {
  path <- tv_write_nifti(data, file.path(tv_out_dir(), file), like, affine, type, note, sizes = sizes)
  tv_save_file(title, path, description, over)
  if (is.null(unit)) return(invisible())
  beside <- sub("(\\.nii)?(\\.gz)?$", ".json", path)
  tv_write_file(beside, tv_to_json(list(Units = unit)))
  tv_save_file(paste0(title, ", unidade"), beside)
}

# A series made of another one keeps telling what was taken from that.
note_on <- function(title, sizes, like) {
  words <- c(like$header$description, "")[1]
  if (length(sizes) == 4 && isTRUE(sizes[4] == like$volumes) && tv_tells_cleaning(words)) words else title
}

# Stops unless the volumes lie on one grid: same size, and affines that differ by at most "tolerance".
tv_same_grid <- function(volumes, tolerance = 1e-3) {
  first <- volumes[[1]]
  for (other in volumes[-1]) {
    if (!identical(as.numeric(other$dim), as.numeric(first$dim))) {
      tv_fail(
        "“", basename(other$path), "” (", paste(other$dim, collapse = " × "), " voxels) e “",
        basename(first$path), "” (",
        paste(first$dim, collapse = " × "),
        ") têm grades diferentes. Leve um para a grade do outro com o cartão ",
        "“Reamostrar volume” e execute de novo."
      )
    }
    if (max(abs(other$affine - first$affine)) > tolerance) {
      tv_fail(
        "“", basename(other$path), "” e “", basename(first$path),
        "” têm o mesmo tamanho, mas ocupam lugares diferentes no espaço: ",
        "as matrizes diferem em até ", signif(max(abs(other$affine - first$affine)), 3),
        ". Alinhe-os com o cartão “Reamostrar volume” e execute de novo."
      )
    }
  }
  invisible(TRUE)
}

# A volume's values without NaN and infinities, which are told in a warning. Stops when nothing varies.
tv_finite <- function(volume) {
  values <- as.vector(volume$data)
  if (is.double(values) || anyNA(values)) {
    finite <- is.finite(values)
    if (!all(finite)) {
      tv_warn(
        "Em “", basename(volume$path), "”, ", sum(!finite),
        " voxels não têm um número (NaN ou infinito) e ficam fora das contas."
      )
      values <- values[finite]
    }
  }
  if (length(values) == 0 || min(values) == max(values)) {
    tv_fail(
      "Todos os voxels de “", basename(volume$path),
      "” têm o mesmo valor. Exporte ou baixe o arquivo de novo."
    )
  }
  values
}

# The same volume with its axes turned so that they run to the right, the front and the top, or the other way
# where "towards" is -1.
tv_to_ras <- function(volume, towards = c(1, 1, 1)) {
  directions <- sweep(volume$affine[1:3, 1:3], 2, volume$spacing, "/")
  axes <- nearest_axes(directions)
  flipped <- vapply(1:3, function(k) directions[k, axes[k]] * towards[k] < 0, NA)
  turn <- diag(4)[c(axes, 4), ]
  if (identical(axes, 1:3) && !any(flipped)) return(volume)
  data <- volume$data
  if (!is.null(data)) {
    data <- aperm(data, c(axes, if (length(dim(data)) > 3) 4))
    index <- lapply(1:3, function(k) if (flipped[k]) rev(seq_len(dim(data)[k])) else TRUE)
    data <- if (length(dim(data)) > 3) {
      data[index[[1]], index[[2]], index[[3]], , drop = FALSE]
    } else {
      data[index[[1]], index[[2]], index[[3]], drop = FALSE]
    }
  }
  volume$data <- data
  volume$dim <- volume$dim[axes]
  volume$spacing <- volume$spacing[axes]
  back <- diag(ifelse(flipped, -1, 1))
  back <- rbind(cbind(back, ifelse(flipped, volume$dim - 1, 0)), c(0, 0, 0, 1))
  volume$affine <- volume$affine %*% t(turn) %*% back
  volume
}

# Where each voxel axis leads: R L A P S I, as in the viewer.
tv_axis_letters <- function(volume) {
  letters <- matrix(c("L", "P", "I", "R", "A", "S"), 3)
  paste(vapply(1:3, function(axis) {
    direction <- volume$affine[1:3, axis]
    world <- which.max(abs(direction))
    letters[world, if (direction[world] > 0) 2 else 1]
  }, ""), collapse = "")
}

print.tv_nifti <- function(x, ...) {
  # A series may have lost some since it was read.
  volumes <- if (is.null(x$data)) x$volumes else prod(dim(x$data)[-(1:3)])
  cat(
    "Volume “", basename(x$path), "”: ", paste(x$dim, collapse = " × "), " voxels de ",
    paste(signif(x$spacing, 4), collapse = " × "), " mm",
    if (volumes > 1) paste0(", ", volumes, " volumes"), "\n",
    sep = ""
  )
  invisible(x)
}
registerS3method("print", "tv_nifti", print.tv_nifti, baseenv())

header_and_image <- function(path) {
  if (!grepl("\\.(hdr|img)(\\.gz)?$", path, ignore.case = TRUE)) return(list(header = path, image = path))
  base <- sub("\\.(hdr|img)(\\.gz)?$", "", path, ignore.case = TRUE)
  partner <- function(extension) {
    if (grepl(paste0("\\.", extension, "(\\.gz)?$"), path, ignore.case = TRUE)) return(path)
    candidates <- paste0(
      base, c(paste0(".", extension), paste0(".", extension, ".gz"), paste0(".", toupper(extension)))
    )
    found <- candidates[tv_is_filled(candidates)]
    if (length(found) == 0) {
      tv_fail(
        "Ao lado de “", basename(path), "” falta o arquivo .", extension,
        " de mesmo nome. Coloque os dois na mesma pasta."
      )
    }
    found[1]
  }
  list(header = partner("hdr"), image = partner("img"))
}

# Stops at the first of some files that is a scanner's image.
tv_refuse_dicom <- function(files) {
  for (file in files[which(file.size(files) > 0 & !dir.exists(files))]) {
    is_marked <- identical(readBin(file, "raw", 132)[129:132], charToRaw("DICM"))
    if (!is_marked && is.null(tv_read_dicom(file))) next
    tv_fail(
      "“", basename(file), "” é uma imagem DICOM, e esta análise lê volumes NIfTI. Abra a série no Visualizador, escolha “Converter com R” e ",
      "use o volume que resulta."
    )
  }
}

read_header <- function(path, name) {
  con <- gzfile(path, "rb")
  on.exit(close(con))
  bytes <- tryCatch(readBin(con, "raw", 540), error = function(e) raw(0), warning = function(e) raw(0))
  size <- function(endian) if (length(bytes) >= 348) readBin(bytes, "integer", 1, 4, endian = endian) else 0
  endian <- if (size("little") %in% c(348, 540)) "little" else if (size("big") %in% c(348, 540)) "big"
  if (is.null(endian)) {
    tv_refuse_dicom(path)
    tv_fail("“", name, "” não é um volume NIfTI ou está danificado. Copie o arquivo de novo da origem.")
  }

  second <- size(endian) == 540
  whole <- function(at, n = 1, bits = 16) {
    readBin(bytes[at + seq_len(n * bits / 8)], "integer", n, bits / 8, endian = endian)
  }
  long <- function(at, n = 1) tv_read_numbers(bytes[at + seq_len(8 * n)], "int64", n, endian, name)
  real <- function(at, n = 1) {
    width <- if (second) 8 else 4
    readBin(bytes[at + seq_len(n * width)], "numeric", n, width, endian = endian)
  }
  text <- function(at, n) {
    characters <- bytes[at + seq_len(n)]
    rawToChar(characters[cumsum(characters == 0) == 0])
  }
  header <- if (second) {
    list(
      version = 2, dim = long(16, 8), datatype = whole(12), pixdim = real(104, 8), offset = long(168),
      slope = real(176),
      inter = real(184), units = whole(500, 1, 32), description = text(240, 80), qform = whole(344, 1, 32),
      sform = whole(348, 1, 32), quaternion = real(352, 6), rows = real(400, 12), magic = text(4, 3)
    )
  } else {
    list(
      version = 1, dim = whole(40, 8), datatype = whole(70), pixdim = real(76, 8), offset = real(108),
      slope = real(112),
      inter = real(116), units = as.integer(bytes[124]), description = text(148, 80), qform = whole(252),
      sform = whole(254),
      quaternion = real(256, 6), rows = real(280, 12), magic = text(344, 3)
    )
  }
  header$endian <- endian
  # An Analyze header holds other fields where NIfTI keeps its scale and its place in space.
  if (header$magic == "") header[c("slope", "inter", "qform", "sform", "units")] <- 0
  if (second && whole(504, 1, 32) %in% 3000:3099) {
    tv_fail(
      "“", name, "” é um arquivo CIFTI: traz valores por vértice do córtex e por região, não um volume. ",
      "Separe-o em volume (NIfTI) e superfícies (GIFTI) e use um deles."
    )
  }
  # Maps of surfaces are longer than 16 bits can say; their length then stands in "glmin".
  if (!second && header$dim[2] == -1 && whole(144, 1, 32) > 0) header$dim[2] <- whole(144, 1, 32)
  rank <- header$dim[1]
  if (rank < 1 || rank > 7 || any(header$dim[1 + seq_len(rank)] < 0)) {
    tv_fail("O cabeçalho de “", name, "” está danificado. Copie o arquivo de novo da origem.")
  }
  single <- header$magic %in% c("n+1", "n+2")
  if (single && header$offset < c(348, 540)[header$version]) header$offset <- c(352, 544)[header$version]
  header
}

# From voxels to millimetres, whatever the file's own unit is.
header_affine <- function(header) {
  affine <- affine_in_units(header)
  unit <- switch(as.character(bitwAnd(as.integer(header$units), 7L)), "1" = 1000, "3" = 0.001, 1)
  affine[1:3, ] <- affine[1:3, ] * unit
  affine
}

affine_in_units <- function(header) {
  rows <- header$rows
  if (header$sform > 0 && any(is.finite(rows) & rows != 0)) {
    return(rbind(matrix(rows, 3, byrow = TRUE), c(0, 0, 0, 1)))
  }
  size <- header$pixdim[2:4]
  size[is.na(size) | size == 0] <- 1
  if (header$qform <= 0) return(diag(c(size, 1)))
  b <- header$quaternion[1]
  c <- header$quaternion[2]
  d <- header$quaternion[3]
  a <- 1 - (b^2 + c^2 + d^2)
  if (a < 1e-7) {
    length <- sqrt(b^2 + c^2 + d^2)
    b <- b / length
    c <- c / length
    d <- d / length
    a <- 0
  } else {
    a <- sqrt(a)
  }
  rotation <- matrix(c(
    a^2 + b^2 - c^2 - d^2, 2 * (b * c + a * d), 2 * (b * d - a * c),
    2 * (b * c - a * d), a^2 + c^2 - b^2 - d^2, 2 * (c * d + a * b),
    2 * (b * d + a * c), 2 * (c * d - a * b), a^2 + d^2 - b^2 - c^2
  ), 3)
  if (header$pixdim[1] < 0) size[3] <- -size[3]
  rbind(cbind(rotation %*% diag(size), header$quaternion[4:6]), c(0, 0, 0, 1))
}

repetition_time <- function(header) {
  time <- header$pixdim[5]
  if (header$dim[1] < 4 || !is.finite(time) || time <= 0) return(NULL)
  time / switch(as.character(bitwAnd(as.integer(header$units), 56L)), "16" = 1e3, "24" = 1e6, 1)
}

SAMPLES <- c(
  "2" = "uint8", "4" = "int16", "8" = "int32", "16" = "float32", "64" = "float64", "256" = "int8",
  "512" = "uint16", "768" = "uint32", "1024" = "int64", "1280" = "uint64"
)

WRITTEN <- list(
  uint8 = list(code = 2, size = 1, float = FALSE), int16 = list(code = 4, size = 2, float = FALSE),
  int32 = list(code = 8, size = 4, float = FALSE), uint16 = list(code = 512, size = 2, float = FALSE),
  uint32 = list(code = 768, size = 4, float = FALSE), float32 = list(code = 16, size = 4, float = TRUE),
  float64 = list(code = 64, size = 8, float = TRUE)
)

sample_type <- function(header, name) {
  type <- SAMPLES[as.character(header$datatype)]
  if (is.na(type)) {
    tv_fail(
      "“", name,
      "” guarda cores ou números complexos, que esta análise não lê. Converta-o para um volume de intensidades."
    )
  }
  type[[1]]
}

# "others" is how many samples may follow those that are read.
read_samples <- function(path, header, skip, count, others, name) {
  type <- sample_type(header, name)
  con <- gzfile(path, "rb")
  on.exit(close(con))
  skip_bytes(con, skip, name)
  data <- tv_read_numbers(con, type, count, header$endian, name)
  if (is_packed(path)) tv_read_on(con, others * tv_size_of(type), name)
  scaled(data, header)
}

# The byte at which the voxels begin. Some writers repeat the single file's offset in a pair, whose voxels begin at once.
first_voxel <- function(header, files, name) {
  if (files$header == files$image) return(header$offset)
  if (!isTRUE(header$offset > 0)) return(0)
  needed <- prod(pmax(1, header$dim[1 + seq_len(header$dim[1])])) * tv_size_of(sample_type(header, name))
  at_once <- if (is_packed(files$image)) {
    # A gzip file ends with how many bytes it holds, without those beyond 32 bits.
    con <- file(files$image, "rb")
    on.exit(close(con))
    seek(con, file.size(files$image) - 4)
    tv_read_numbers(con, "uint32", 1, "little", name) == needed %% 2^32
  } else {
    file.size(files$image) < header$offset + needed
  }
  if (at_once) 0 else header$offset
}

skip_bytes <- function(con, count, name) {
  while (count > 0) count <- count - length(tv_read_numbers(con, "raw", min(count, 5e7), name = name))
}

is_packed <- function(path) identical(readBin(path, "raw", 2), as.raw(c(0x1f, 0x8b)))

scaled <- function(data, header) {
  slope <- header$slope
  inter <- if (is.finite(header$inter)) header$inter else 0
  if (is.finite(slope) && slope != 0 && (slope != 1 || inter != 0)) data * slope + inter else data
}

write_samples <- function(data, code, put) {
  if (is.raw(data)) return(put(data))
  if (!code$float && !is.integer(data)) data <- as.integer(if (is.double(data)) round(data) else data)
  if (code$float && !is.double(data)) data <- as.double(data)
  # In pieces, since R hears that it shall stop only between them.
  for (from in seq(1, length(data), 4e6)) {
    put(data[from:min(length(data), from + 4e6 - 1)], code$size)
  }
}

# The header and the mark that no extension follows: NIfTI-1, and NIfTI-2 for axes that are too long for it.
header_bytes <- function(sizes, code, affine, spacing, tr, like, description, scale) {
  version <- if (max(sizes) > 32767) 2 else 1
  offset <- c(352, 544)[version]
  bytes <- raw(offset)
  # A field's place is given for both versions, and so are the bytes of each whole number.
  put <- function(at, field) bytes[at[version] + seq_along(field)] <<- field
  real <- function(at, ...) {
    put(at, writeBin(as.numeric(c(...)), raw(), size = 4 * version, endian = "little"))
  }
  whole <- function(at, width, ...) {
    width <- width[version]
    numbers <- if (width == 8) rbind(c(...), 0) else c(...)
    put(at, writeBin(as.integer(numbers), raw(), size = min(width, 4), endian = "little"))
  }
  orientation <- quaternion(affine, spacing)
  # Which space the world is: that of the other volume, else "aligned to something". Where the other doesn't say how the
  # body lies in it, neither does a volume on its grid, which readers make from the voxel sizes alone.
  world <- c(like$sform, like$qform)
  is_placed <- length(world) == 0 || any(world > 0) || any(affine != diag(c(spacing, 1)))
  world <- if (is_placed) c(world[world > 0], 2)[1] else 0

  whole(c(0, 0), c(4, 4), c(348, 540)[version])
  put(c(344, 4), c(charToRaw(c("n+1", "n+2")[version]), as.raw(if (version == 2) c(0, 13, 10, 26, 10) else 0)))
  whole(c(40, 16), c(2, 8), length(sizes), sizes, rep(1, 7 - length(sizes)))
  whole(c(70, 12), c(2, 2), code$code, code$size * 8)
  real(c(76, 104), orientation$qfac, spacing, tr)
  if (version == 1) real(108, offset) else whole(c(NA, 168), c(NA, 8), offset)
  real(c(112, 176), scale)
  whole(c(123, 500), c(1, 4), 2 + 8)
  put(c(148, 240), utils::head(charToRaw(ascii(description)), 80))
  whole(c(252, 344), c(2, 4), if (is.null(orientation$b)) 0 else world, world)
  real(c(256, 352), if (is.null(orientation$b)) c(0, 0, 0) else orientation$b, affine[1:3, 4])
  real(c(280, 400), t(affine[1:3, ]))
  bytes
}

smallest_type <- function(data) {
  if (is.logical(data)) return("uint8")
  if (is.double(data) && !all(is.finite(data) & data == trunc(data))) return("float32")
  # range() would copy the data.
  range <- c(min(data, na.rm = TRUE), max(data, na.rm = TRUE))
  if (max(abs(range)) >= 2^31) {
    "float32"
  } else if (range[1] >= 0 && range[2] <= 255) {
    "uint8"
  } else if (range[1] >= -32768 && range[2] <= 32767) {
    "int16"
  } else {
    "int32"
  }
}

# The rotation as NIfTI's quaternion, and the sign of the third axis. No quaternion when the axes are skewed.
quaternion <- function(affine, spacing) {
  rotation <- sweep(affine[1:3, 1:3], 2, spacing, "/")
  qfac <- if (det(rotation) < 0) -1 else 1
  rotation[, 3] <- rotation[, 3] * qfac
  if (max(abs(crossprod(rotation) - diag(3))) > 1e-4) return(list(qfac = qfac, b = NULL))
  trace <- sum(diag(rotation))
  four <- c(1 + trace, 1 + 2 * diag(rotation) - trace)
  largest <- which.max(four)
  r <- rotation
  parts <- switch(largest,
    c(four[1], r[3, 2] - r[2, 3], r[1, 3] - r[3, 1], r[2, 1] - r[1, 2]),
    c(r[3, 2] - r[2, 3], four[2], r[2, 1] + r[1, 2], r[1, 3] + r[3, 1]),
    c(r[1, 3] - r[3, 1], r[2, 1] + r[1, 2], four[3], r[3, 2] + r[2, 3]),
    c(r[2, 1] - r[1, 2], r[1, 3] + r[3, 1], r[3, 2] + r[2, 3], four[4])
  ) / (2 * sqrt(four[largest]))
  if (parts[1] < 0) parts <- -parts
  list(qfac = qfac, b = parts[2:4])
}

# The sides of a voxel in mm, whose product is its volume. A scanner that was tilted shifts its slices against each other: what
# counts then is how far apart they are, not the longer way from one voxel to that above it.
tv_spacing <- function(affine) {
  spacing <- sqrt(colSums(affine[1:3, 1:3]^2))
  upright <- abs(det(affine[1:3, 1:3])) / prod(spacing)
  if (upright < 0.9999) spacing[3] <- spacing[3] * upright
  spacing
}

# For each world axis the voxel axis that runs most nearly along it, each used once.
nearest_axes <- function(directions) {
  orders <- list(1:3, c(1L, 3L, 2L), c(2L, 1L, 3L), c(2L, 3L, 1L), c(3L, 1L, 2L), c(3L, 2L, 1L))
  fit <- vapply(orders, function(order) sum(abs(directions[cbind(1:3, order)])), 0)
  orders[[which.max(fit)]]
}

ascii <- function(text) {
  plain <- iconv(text, "UTF-8", "ASCII//TRANSLIT", sub = "")
  if (is.na(plain)) "" else plain
}
