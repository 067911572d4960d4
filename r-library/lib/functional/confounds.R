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

# Which volumes lie far from the series' own level, as TRUE and FALSE. Scanners often keep the first ones, which are brighter,
# and a single one of them makes all regions alike. "data" has a row for each volume and a column for each voxel or region;
# "which" are the columns that count.
tv_odd_volumes <- function(data, which = seq_len(ncol(data))) {
  some <- data[, which[unique(round(seq(1, length(which), length.out = 5000)))], drop = FALSE]
  # In % of each voxel's mean. Without means voxels only tell how much they usually change, which is about 1 %.
  centred <- abs(mean(some)) < 0.5 * mean(abs(some))
  usual <- if (centred) apply(some, 2, stats::mad) else abs(colMeans(some)) / 100
  some <- sweep(some[, usual > 0, drop = FALSE], 2, usual[usual > 0], "/")
  # What half of the voxels do: a slice or an area of its own is no matter, nor are slow drifts.
  away <- apply(some, 1, stats::median)
  away <- away - stats::runmed(away, min(31, length(away) - (length(away) + 1) %% 2), endrule = "constant")
  spread <- stats::mad(away)
  step <- diff(away)
  # The whole brain never answers a task so strongly,
  far <- abs(away) > max(5, 5 * spread)
  # nor for a single volume,
  before <- c(0, step)
  after <- c(-step, 0)
  apart <- ifelse(before * after > 0, pmin(abs(before), abs(after)), 0)
  alone <- apart > pmax(1, 5 * stats::mad(step), 0.7 * abs(away))
  # nor before the first event: from a bright beginning the signal comes down to its level.
  beginning <- away[1] > max(1, 5 * spread) & cumsum(away <= max(0.25, 3 * spread)) == 0
  far | alone | beginning
}

# Counts odd volumes like censored ones, and says so first: the volumes to leave out, as TRUE and FALSE; none where the person
# doesn't want that ("wanted"). "name" is the series'.
tv_censor_odd <- function(censored, odd, name, wanted = TRUE) {
  new <- odd & !censored
  one <- sum(new) == 1
  if (any(new)) {
    tv_warn_first(
      "Em “", name, "”, ", tv_volumes_named(new), " longe do nível de sinal da série e ",
      if (wanted) {
        if (one) "conta como censurado." else "contam como censurados."
      } else {
        paste(if (one) "pode" else "podem", "decidir o resultado: os volumes censurados não são descontados.")
      }
    )
  }
  (censored | odd) & wanted
}

# "o volume 1 está", "os volumes 1, 2 e 3 estão".
tv_volumes_named <- function(which) {
  at <- which(which)
  if (length(at) == 1) return(paste("o volume", at, "está"))
  paste("os volumes", tv_enumeration(c(utils::head(at, 10), if (length(at) > 10) paste("mais", length(at) - 10))), "estão")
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

# What a cleaned series' header says, so that who reads it knows what is left of it: "spent" and "left" as
# tv_without_confounds() gives them for "count" volumes, of which "kept" are in the file.
tv_cleaning_note <- function(rest, count, kept) {
  paste0("Confundidores tirados: restam ", rest$left, " de ", round((count - rest$spent[["filtro"]]) * kept / count), " graus de liberdade")
}

# How many degrees of freedom remain in a series that tv_read_series() read once "rest" was taken out of it, those counted that
# an earlier cleaning spent. NA when it was cleaned elsewhere.
tv_truly_left <- function(series, rest) {
  if (!series$centred) return(rest$left)
  told <- regmatches(series$volume$header$description, regexec("restam (\\d+) de (\\d+) graus", series$volume$header$description))[[1]]
  if (length(told) == 0) return(NA)
  band <- nrow(rest$data) - rest$spent[["filtro"]]
  min(rest$left, round(band * as.numeric(told[2]) / as.numeric(told[3])))
}
