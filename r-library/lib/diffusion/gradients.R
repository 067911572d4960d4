# The gradient table of a diffusion acquisition: for each volume its b value, in s/mm², and the direction of its
# gradient. It stands in two text files beside the volume, .bval and .bvec.
#
# In a .bvec file directions run along the image's axes, the first one mirrored when the affine's determinant is
# positive. Everywhere else directions run along the volume's own voxel axes: matrices with a row for each.

# Reads the table of a volume. Without paths, the files have the volume's name and stand beside it. Gives
#
#   b            the b values
#   directions   unit vectors along the voxel axes, 0 0 0 where the file has no direction
#   shell        0 for volumes with b up to "b0_max", then 1, 2… for values that lie within "tolerance"
#   shells       the middle b value of each shell
#   files        both paths
#   columns, scaled   whether the directions stood in columns and not in rows, and whether their lengths were part
#                of the b values
tv_read_gradients <- function(volume, bval = NULL, bvec = NULL, b0_max = 50, tolerance = 100) {
  files <- c(bval = gradient_file(volume$path, bval, "bval"), bvec = gradient_file(volume$path, bvec, "bvec"))
  b <- unlist(read_numbers(files[["bval"]]))
  rows <- read_numbers(files[["bvec"]])
  columns <- length(rows) != 3 && length(rows) > 0 && all(lengths(rows) == 3)
  if (!columns && (length(rows) != 3 || length(unique(lengths(rows))) != 1)) {
    tv_fail(
      "“", basename(files[["bvec"]]), "” precisa ter três linhas de mesmo tamanho, uma para cada eixo, e tem ",
      length(rows), if (length(rows) == 1) " linha" else " linhas", ". Copie o arquivo de novo da conversão."
    )
  }
  written <- if (columns) do.call(rbind, rows) else do.call(cbind, rows)
  counts <- c(volume$volumes, length(b), nrow(written))
  if (length(unique(counts)) > 1) {
    tv_fail(
      "A tabela de gradientes não é desta série: “", basename(volume$path), "” tem ", counts[1],
      " volumes, o arquivo .bval tem ", counts[2], " valores e o .bvec tem ", counts[3],
      " direções. Escolha os arquivos que vieram da mesma conversão."
    )
  }
  if (!all(is.finite(b)) || any(b < 0)) {
    tv_fail("“", basename(files[["bval"]]), "” tem valores que não são valores de b. Copie o arquivo de novo.")
  }

  written[!is.finite(written)] <- 0
  length <- sqrt(rowSums(written^2))
  weighted <- b > b0_max & length > 0
  # Some scanners keep one b value and shorten the gradient: b grows with its square.
  scaled <- any(abs(length[weighted]^2 - 1) > 0.02)
  if (scaled) b[weighted] <- b[weighted] * length[weighted]^2
  directions <- written / ifelse(length > 0, length, 1)
  if (det(volume$affine[1:3, 1:3]) > 0) directions[, 1] <- -directions[, 1]

  c(
    list(b = b, directions = directions, files = files, columns = columns, scaled = scaled),
    shells_of(b, b0_max, tolerance)
  )
}

# Writes a table as a .bval and a .bvec file for a volume with this affine. "name" has no extension.
tv_write_gradients <- function(b, directions, name, affine) {
  if (det(affine[1:3, 1:3]) > 0) directions[, 1] <- -directions[, 1]
  # Adding nothing takes the sign from a zero.
  vectors <- formatC(t(directions) + 0, digits = 8, format = "fg", flag = "#")
  tv_write_file(paste0(name, ".bval"), paste(signif(b, 6), collapse = " "))
  tv_write_file(paste0(name, ".bvec"), apply(vectors, 1, paste, collapse = " "))
}

# What leads directions from a volume's voxel axes to the world's. Skewed axes give the nearest upright ones.
tv_axes <- function(affine) tv_rotation(sweep(affine[1:3, 1:3], 2, sqrt(colSums(affine[1:3, 1:3]^2)), "/"))

# The rotation in a transform, without what stretches and shears.
tv_rotation <- function(transform) {
  parts <- svd(transform[1:3, 1:3])
  tcrossprod(parts$u, parts$v)
}

# How many directions differ; a direction and its opposite are the same.
tv_unique_directions <- function(directions) {
  directions <- directions[rowSums(directions^2) > 0, , drop = FALSE]
  if (nrow(directions) == 0) return(0)
  same <- abs(tcrossprod(directions)) > cos(pi / 180)
  sum(max.col(same, "first") == seq_len(nrow(directions)))
}

gradient_file <- function(volume, path, extension) {
  if (!is.null(path)) {
    # Some systems copy a path with quotes around it.
    path <- gsub("^\"|\"$", "", path)
    if (file.exists(path)) return(path)
    tv_fail("Não encontrei o arquivo .", extension, " “", basename(path), "”. Confira o caminho: ", path)
  }
  stem <- sub("\\.(nii|hdr|img)(\\.gz)?$", "", volume, ignore.case = TRUE)
  path <- paste0(stem, ".", c(extension, toupper(extension)))
  path <- path[tv_is_filled(path)]
  if (length(path)) return(path[1])
  tv_fail(
    "Ao lado de “", basename(volume), "” falta “", basename(stem), ".", extension, "”. Coloque os arquivos .bval ",
    "e .bvec na mesma pasta, com o nome do volume, ou escreva o caminho deles nos parâmetros."
  )
}

# The numbers of each line that holds some.
read_numbers <- function(path) {
  lines <- trimws(gsub("[,;[:space:]]+", " ", tv_read_lines(path, warn = FALSE)))
  lapply(strsplit(lines[nzchar(lines)], " "), function(words) {
    numbers <- suppressWarnings(as.numeric(words))
    if (any(is.na(numbers) & tolower(words) != "nan")) {
      tv_fail("“", basename(path), "” tem texto onde devia ter números. Escolha o arquivo certo.")
    }
    numbers
  })
}

# Neighbours in order belong to one shell while they lie close enough.
shells_of <- function(b, b0_max, tolerance) {
  weighted <- which(b > b0_max)
  order <- weighted[order(b[weighted])]
  shell <- integer(length(b))
  shell[order] <- cumsum(c(TRUE, diff(b[order]) > tolerance)[seq_along(order)])
  list(shell = shell, shells = as.vector(tapply(b[weighted], shell[weighted], stats::median)))
}
