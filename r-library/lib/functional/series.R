# Functional series: a matrix with a row for each volume and a column for each voxel of a mask.

# Reads a series. The mask holds the voxels whose mean is brighter than a part ("threshold") of the robust range,
# from the 2nd to the 98th percentile; "grow" adds so many voxels around it, and what it surrounds. In a series without
# its means, as cleaned ones are, the mask holds all voxels that change, and "mean" tells how much. Gives
#
#   volume   the series without its data
#   mean     its mean over time, an array
#   inside   the places (from 1, along the array) of the mask's voxels
#   data     their values, a row for each volume
#   centred  whether the means were taken from it before
tv_read_series <- function(path = tv_file(), threshold = 0.1, grow = 0, least = 10, told = function(share) NULL) {
  volume <- tv_read_nifti(path, data = FALSE)
  name <- basename(path)
  if (volume$volumes < least) {
    tv_fail(
      "“", name, "” tem ", volume$volumes, if (volume$volumes == 1) " volume" else " volumes",
      ", e esta análise precisa de uma série 4D com pelo menos ", least, ". Escolha a série funcional inteira."
    )
  }
  # Twice through the file, since the mask is known only after the first time: so air never fills the memory.
  total <- size <- 0
  tv_each_volume(volume, function(values, i) {
    total <<- total + values
    size <<- size + abs(values)
    told(0.5 * i / volume$volumes)
  })
  centred <- sum(abs(total), na.rm = TRUE) < 0.5 * sum(size, na.rm = TRUE)
  mean <- array((if (centred) size else total) / volume$volumes, volume$dim)
  known <- is.finite(mean)
  if (!all(known)) {
    tv_warn(
      "Em “", name, "”, ", sum(!known), " voxels têm em algum volume um valor que não é um número e ficam fora das contas."
    )
  }
  mask <- if (centred) known & mean > 0 else tv_bright(mean, threshold)
  if (!any(mask)) tv_fail("Todos os voxels de “", name, "” têm a mesma média. Exporte ou baixe o arquivo de novo.")
  if (grow > 0) mask <- tv_fill_holes(tv_dilate(mask, grow))
  inside <- which(mask & known)
  data <- matrix(0, volume$volumes, length(inside))
  tv_each_volume(volume, function(values, i) {
    data[i, ] <<- values[inside]
    told(0.5 + 0.5 * i / volume$volumes)
  })
  list(volume = volume, mean = replace(mean, !known, 0), inside = inside, data = data, centred = centred)
}

# The voxels of an array that are brighter than a part of its robust range.
tv_bright <- function(data, threshold) {
  range <- stats::quantile(data[is.finite(data)], c(0.02, 0.98), names = FALSE)
  is.finite(data) & data > range[1] + threshold * diff(range)
}

# The series with only some of its voxels ("which", as TRUE and FALSE).
tv_series_part <- function(series, which) {
  series$inside <- series$inside[which]
  series$data <- series$data[, which, drop = FALSE]
  series
}

# Values of the mask's voxels as an array x, y, z, with 0 elsewhere.
tv_series_map <- function(series, values) replace(array(0, series$volume$dim), series$inside, values)

# Writes a series as an output of the run, on its own grid. Behind the "note" its header says when volumes are missing or were
# interpolated ("bridged"), now or before.
tv_save_series <- function(title, series, file, description = NULL, note = title, bridged = FALSE) {
  series$volume["tr"] <- list(in_seconds(series$volume$tr))
  if (nrow(series$data) < series$volume$volumes || tv_lacks_volumes(series$volume)) note <- paste0(note, LACKING)
  if (bridged || tv_has_bridged(series$volume)) note <- paste0(note, BRIDGED)
  i <- 0
  following <- function() {
    i <<- i + 1
    tv_series_map(series, series$data[i, ])
  }
  tv_save_nifti(
    title, following, file, series$volume, type = "float32", description = description,
    sizes = c(series$volume$dim, nrow(series$data)), note = note
  )
}

# Whether volumes were removed from a series, as its header says: what is left doesn't follow at even times.
tv_lacks_volumes <- function(volume) grepl(LACKING, c(volume$header$description, "")[1], fixed = TRUE)

# Whether censored volumes were interpolated in a series, as its header says: they look like data and aren't.
tv_has_bridged <- function(volume) grepl(BRIDGED, c(volume$header$description, "")[1], fixed = TRUE)

LACKING <- "; faltam volumes"
BRIDGED <- "; interpolados"

# Says first where interpolated volumes count as data, since no "table" with a row for each tells which they are.
tv_warn_of_bridged <- function(volumes, table = NULL) {
  bridged <- Filter(tv_has_bridged, volumes)
  if (length(bridged) == 0 || "Censurado" %in% names(table)) return(invisible())
  tv_warn_first(
    if (length(volumes) == 1) paste0("“", basename(volumes[[1]]$path), "” tem") else paste(length(bridged), "de", length(volumes), "séries têm"),
    " volumes que o preparo interpolou por causa do movimento, e eles contaram como dados, porque nada disse quais são: ",
    "o resultado pode depender de quanto a pessoa se moveu."
  )
}

# Whether a header's words tell what was taken from a series, so that they have to stay with it.
tv_tells_cleaning <- function(words) grepl(paste0("restam \\d+ de \\d+ graus|", LACKING, "|", BRIDGED), words)

# The band to which a series can be filtered: none where volumes are missing, which is said first.
tv_possible_band <- function(volume, band) {
  if (is.null(band) || !tv_lacks_volumes(volume)) return(band)
  tv_warn_first(
    "De “", basename(volume$path), "” foram retirados volumes, e um filtro de frequências precisa de todos: a série foi medida sem ",
    "filtro. Para filtrá-la, prepare-a de novo sem retirar os volumes censurados."
  )
  NULL
}

# The time between volumes in seconds: the parameter "tr", or the header's when that is 0. NULL when neither says it.
tv_repetition_time <- function(volume) {
  given <- tv_param("tr")
  if (isTRUE(given > 0)) return(given)
  tr <- in_seconds(volume$tr)
  if (!identical(tr, volume$tr)) {
    tv_warn("O cabeçalho diz um TR de ", volume$tr, " s, que só pode estar em milissegundos: conta como ", tv_number(tr), " s.")
  }
  tr
}

# Some headers give milliseconds without a unit. Frames of PET do last minutes, volumes of functional MRI never do.
in_seconds <- function(tr) if (isTRUE(tr > 60)) tr / 1000 else tr

# What lies between two frequencies (Hz) in each column of a matrix with a row for each volume; low = 0 keeps the mean.
# It leaves out whole cosines, so it is a projection: data and nuisance columns that both went through it can be
# given to tv_project_out() as if all had been done at once. tv_band_size() tells what is left to spend.
tv_band_pass <- function(data, tr, low, high) {
  data <- as.matrix(data)
  count <- nrow(data)
  kept <- in_band(count, tr, low, high)
  # The signal and its mirror image have no step at their ends, and only cosines.
  response <- c(kept, FALSE, rev(kept[-1]))
  by_columns(data, function(some) {
    spectrum <- stats::mvfft(rbind(some, some[count:1, , drop = FALSE])) * response
    Re(stats::mvfft(spectrum, inverse = TRUE))[seq_len(count), , drop = FALSE] / (2 * count)
  })
}

# How many degrees of freedom so many volumes keep in a band.
tv_band_size <- function(count, tr, low, high) sum(in_band(count, tr, low, high))

# Which cosines of a series, from the constant one on, lie in a band.
in_band <- function(count, tr, low, high) {
  limit <- 1 / (2 * tr)
  if (high >= limit || low >= high) {
    tv_fail(
      "A banda de ", tv_number(low), " a ", tv_number(high), " Hz não cabe nesta série: com um volume a cada ",
      tv_number(tr), " s, ela precisa terminar abaixo de ", tv_number(limit), " Hz e começar antes do fim. ",
      "Corrija os limites e execute de novo."
    )
  }
  frequency <- (seq_len(count) - 1) / (2 * count * tr)
  frequency >= low & frequency <= high
}

# What columns such as motion and drift don't explain of the data, by least squares over the rows "used". Gives the
# data and "spent", how many of the columns are independent.
tv_project_out <- function(data, columns, used = TRUE) {
  columns <- as.matrix(columns)
  # Lengths of very different size would pass for dependence.
  columns <- sweep(columns, 2, pmax(sqrt(colSums(columns^2)), 1e-300), "/")
  parts <- qr(columns[used, , drop = FALSE])
  chosen <- parts$pivot[seq_len(parts$rank)]
  if (parts$rank > 0) {
    data <- by_columns(as.matrix(data), function(some) {
      fit <- qr.coef(parts, some[used, , drop = FALSE])[chosen, , drop = FALSE]
      some - columns[, chosen, drop = FALSE] %*% fit
    })
  }
  list(data = data, spent = parts$rank)
}

# The series as they would be if sampled later by a part of the time between volumes ("by", also negative): each
# frequency is turned by its own angle.
tv_shift_in_time <- function(data, by) {
  count <- nrow(data)
  frequency <- c(0:count, -((count - 1):1)) / (2 * count)
  turn <- exp(2i * pi * frequency * by)
  turn[count + 1] <- cos(pi * by)
  by_columns(data, function(some) {
    spectrum <- stats::mvfft(rbind(some, some[count:1, , drop = FALSE])) * turn
    Re(stats::mvfft(spectrum, inverse = TRUE))[seq_len(count), , drop = FALSE] / (2 * count)
  })
}

# The series with its censored volumes on the straight line between the nearest kept ones; at the ends, like the nearest.
tv_bridge <- function(data, censored) {
  kept <- which(!censored)
  for (i in which(censored)) {
    before <- max(kept[kept < i], -Inf)
    after <- min(kept[kept > i], Inf)
    data[i, ] <- if (is.infinite(before)) {
      data[after, ]
    } else if (is.infinite(after)) {
      data[before, ]
    } else {
      ((after - i) * data[before, ] + (i - before) * data[after, ]) / (after - before)
    }
  }
  data
}

# How much the signal changes from each volume to the next (DVARS): the root mean square over the voxels, in % of their
# mean signal. The first volume has none. "voxels" says which columns count, as TRUE and FALSE.
tv_dvars <- function(data, voxels = rep(TRUE, ncol(data))) {
  count <- nrow(data)
  squares <- total <- 0
  for (some in tv_column_blocks(data)) {
    part <- data[, some[voxels[some]], drop = FALSE]
    squares <- squares + rowSums((part[-1, , drop = FALSE] - part[-count, , drop = FALSE])^2)
    total <- total + sum(part)
  }
  c(NA, 100 * sqrt(squares / sum(voxels)) / (total / count / sum(voxels)))
}

# The DVARS of the same noise without any jump, from each voxel's quartiles, which jumps don't reach, and the likeness of
# its neighbouring volumes (Nichols 2013).
tv_expected_dvars <- function(data) {
  count <- nrow(data)
  total <- 0
  for (some in tv_column_blocks(data)) {
    part <- data[, some, drop = FALSE]
    ordered <- matrix(part[order(col(part), part)], count)
    spread <- (ordered[ceiling(0.75 * count), ] - ordered[ceiling(0.25 * count), ]) / 1.349
    part <- sweep(part, 2, colMeans(part))
    alike <- colSums(part[-1, , drop = FALSE] * part[-count, , drop = FALSE]) / pmax(colSums(part^2), 1e-300)
    total <- total + sum(2 * (1 - alike) * spread^2)
  }
  100 * sqrt(total / ncol(data)) / mean(data)
}

# The numbers of a matrix's columns in blocks of some ten megabytes: what is computed block by block needs little memory.
tv_column_blocks <- function(data) {
  by <- max(1, 1e6 %/% nrow(data))
  lapply(seq(1, ncol(data), by), function(from) from:min(ncol(data), from + by - 1))
}

by_columns <- function(data, work) {
  for (some in tv_column_blocks(data)) data[, some] <- work(data[, some, drop = FALSE])
  data
}
