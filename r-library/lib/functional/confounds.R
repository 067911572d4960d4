# What moves the signal of functional MRI without being brain activity: the head's motion, fluid and white matter, drifts.

# The motion of each volume from a table with a row for each, as a matrix: the six numbers of realignment.R where the
# table has them, else all its numeric columns. Diagnostics such as the displacement are no motion.
tv_motion_columns <- function(table) {
  names <- intersect(tv_motion_names(), names(table))
  if (length(names) < 6) {
    names <- tv_numeric_cols(table)
    names <- names[!tolower(names) %in% c("framewise_displacement", "fd", "dvars", "censurado", "volume")]
  }
  motion <- as.matrix(table[names])
  if (length(names) == 0 || anyNA(motion)) {
    tv_fail(
      "A tabela por volume precisa ter os parâmetros de movimento em colunas, com um número em cada linha. Use a tabela do ",
      "cartão “Preparo da série funcional” ou a do programa que realinhou a série."
    )
  }
  motion
}

# Which volumes a table marks as censored, as TRUE and FALSE; none without the column "Censurado".
tv_censored <- function(table) {
  column <- table[["Censurado"]]
  if (is.null(column)) return(logical(nrow(table)))
  if (!all(column %in% 0:1)) {
    tv_fail("A coluna “Censurado” da tabela por volume precisa ter 0 ou 1 em cada linha. Corrija-a e execute de novo.")
  }
  column == 1
}

# Motion with what it leaves behind (Friston 1996): up to 12 columns the values of the volume before follow, up to 24 the
# squares of both. Before the first volume the head lay as in it.
tv_expand_motion <- function(motion, columns = 24) {
  if (columns >= 12) {
    before <- motion[c(1, seq_len(nrow(motion) - 1)), , drop = FALSE]
    colnames(before) <- paste0(colnames(motion), "_antes")
    motion <- cbind(motion, before)
  }
  if (columns >= 24) {
    squares <- motion^2
    colnames(squares) <- paste0(colnames(motion), "_quadrado")
    motion <- cbind(motion, squares)
  }
  motion
}

# A constant and powers of the time up to a degree, a row for each volume.
tv_trend <- function(count, degree) {
  if (degree == 0) return(matrix(1, count, 1, dimnames = list(NULL, "constante")))
  trend <- cbind(1, stats::poly(seq_len(count), degree))
  colnames(trend) <- c("constante", paste0("tendencia_", seq_len(degree)))
  trend
}

# The courses that voxels share most (principal components), once "trend" is taken out and each voxel has the same
# spread. Gives "courses", a column for each, and "explained", the share of the variance of each.
tv_shared_courses <- function(data, count, trend = tv_trend(nrow(data), 0)) {
  data <- tv_project_out(data, trend)$data
  size <- sqrt(colSums(data^2))
  data <- data[, size > 1e-9 * max(size), drop = FALSE]
  parts <- eigen(tcrossprod(sweep(data, 2, sqrt(colSums(data^2)), "/")), symmetric = TRUE)
  chosen <- seq_len(min(count, ncol(data), nrow(data) - ncol(trend)))
  list(
    courses = parts$vectors[, chosen, drop = FALSE],
    explained = parts$values[chosen] / sum(pmax(parts$values, 0))
  )
}

# Takes confounds out of signals (matrices with a row for each volume). Censored volumes are first put on the straight
# line between their neighbours, and have no part in the fit. With a "band" (two frequencies in Hz), signals and confounds
# go through the same filter, else the confounds would fill the band again. Gives
#
#   data      what remains, a row for each volume
#   before    the same before the confounds were taken out
#   spent     how many degrees of freedom went: c(censura, filtro, confundidores)
#   left      how many remain
tv_without_confounds <- function(data, confounds, censored = logical(nrow(data)), tr = NULL, band = NULL) {
  count <- nrow(data)
  filtered <- 0
  data <- tv_bridge(data, censored)
  # So must the confounds be: a fit that never saw a jerk would answer it with nonsense.
  confounds <- tv_bridge(confounds, censored)
  if (!is.null(band)) {
    data <- tv_band_pass(data, tr, band[1], band[2])
    size <- sqrt(colSums(confounds^2))
    confounds <- tv_band_pass(confounds, tr, band[1], band[2])
    # What the filter took away whole, such as the constant, leaves only rounding errors.
    confounds <- confounds[, sqrt(colSums(confounds^2)) > 1e-9 * size, drop = FALSE]
    filtered <- count - tv_band_size(count, tr, band[1], band[2])
  }
  rest <- tv_project_out(data, confounds, !censored)
  spent <- c(censura = sum(censored), filtro = filtered, confundidores = rest$spent)
  left <- count - sum(spent)
  if (left < 10) {
    tv_fail(
      "Sobrariam só ", max(left, 0), " graus de liberdade: de ", count, " volumes, a censura gasta ", spent[1],
      ", o filtro ", spent[2], " e os confundidores ", spent[3], ". Use menos confundidores, uma banda mais larga ou uma ",
      "série mais longa."
    )
  }
  list(data = rest$data, before = data, spent = spent, left = left)
}
