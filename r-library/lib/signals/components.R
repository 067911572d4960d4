# Independent components of EEG: signals that mix in every electrode, each with its own map of the head.
#
# A solution is a list: labels (of its channels), whitener (by which each channel, in volts, is divided), means (of the
# channels, divided by it), principal (the principal components, one a row), variances (of these), unmixing (which makes
# components of the first principal ones), removed (the numbers of those that were taken out), and how they were found:
# samples and rounds.

# Takes signals apart, a column each, in volts and without drifts: FastICA (Hyvärinen 1999), all components at once, on the
# "count" strongest principal components. The components with most variance come first. "means" are those of the signals
# before they were filtered. "settled" is false when the rounds ended before the components stood still.
tv_find_components <- function(signals, count, seed, means = colMeans(signals), told = function(share) NULL) {
  samples <- nrow(signals)
  centred <- signals - rep(colMeans(signals), each = samples)
  size <- sqrt(mean(centred^2))
  parts <- eigen(crossprod(centred) / (samples * size^2), symmetric = TRUE)
  variances <- pmax(parts$values, 0)
  first <- seq_len(count)
  white <- centred %*% (parts$vectors[, first, drop = FALSE] / rep(size * sqrt(variances[first]), each = ncol(signals)))
  found <- separate(white, seed, told)

  # What each component adds to the channels.
  maps <- parts$vectors[, first, drop = FALSE] %*% (sqrt(variances[first]) * t(found$rotation))
  strongest <- order(-colSums(maps^2))
  signs <- sign(apply(maps, 2, function(map) map[which.max(abs(map))]))
  rotation <- (found$rotation * signs)[strongest, , drop = FALSE]
  list(
    labels = colnames(signals), whitener = rep(size, ncol(signals)), means = means / size, principal = t(parts$vectors),
    variances = variances, unmixing = rotation / rep(sqrt(variances[first]), each = count), removed = integer(0),
    samples = samples, rounds = found$rounds, settled = found$settled
  )
}

# The rotation after which white signals are as independent as can be.
separate <- function(white, seed, told, most = 200, tolerance = 1e-4) {
  count <- ncol(white)
  samples <- nrow(white)
  set.seed(seed)
  orthogonal <- function(matrix) {
    parts <- svd(matrix)
    parts$u %*% t(parts$v)
  }
  rotation <- orthogonal(matrix(stats::rnorm(count^2), count))
  for (round in seq_len(most)) {
    bent <- tanh(tcrossprod(white, rotation))
    following <- orthogonal(crossprod(bent, white) / samples - (1 - colMeans(bent^2)) * rotation)
    change <- max(abs(abs(rowSums(following * rotation)) - 1))
    rotation <- following
    if (change < tolerance) break
    told(round / most)
  }
  list(rotation = rotation, rounds = round, settled = change < tolerance)
}

# A solution in the unit of a recording, of whose channels one unit is so many "volts": "centre" of the channels,
# "unmixing" (a column for each component) and "maps" (a row for each component), so that
# (data - centre) %*% unmixing %*% maps is what the components carry.
tv_component_weights <- function(solution, volts) {
  first <- solution$principal[seq_len(nrow(solution$unmixing)), , drop = FALSE]
  scale <- solution$whitener / volts
  list(
    centre = solution$means * scale, unmixing = t(solution$unmixing %*% first) / scale,
    maps = t(t(first) %*% solve(solution$unmixing) * scale)
  )
}

# Writes a solution as a FIF file that MNE-Python reads.
tv_write_components <- function(solution, path) {
  big <- function(numbers) writeBin(numbers, raw(), endian = "big")
  whole <- function(numbers) big(as.integer(numbers))
  tag <- function(kind, type, content, following = 0) c(whole(c(kind, type, length(content), following)), content)
  text <- function(kind, ...) tag(kind, 10, charToRaw(iconv(paste0(...), "UTF-8", "latin1", "?")))
  number <- function(kind, numbers) tag(kind, 3, whole(numbers))
  vector <- function(kind, numbers) tag(kind, 5, big(as.numeric(numbers)))
  matrix <- function(kind, numbers) {
    tag(kind, MATRIX, c(big(as.numeric(t(numbers))), whole(c(ncol(numbers), nrow(numbers), 2))))
  }
  tv_write_file(path, c(
    tag(100, 31, whole(c(65537, 0, 0, 0, 0))), number(101, -1), number(106, -1), number(104, 374),
    text(3601, 'noise_cov:null;n_components:null;n_pca_components:null;max_pca_components:null;current_fit:"raw";allow_ref_meg:false'),
    text(3609, "n_samples_:", solution$samples, ';method:"fastica";n_iter_:', solution$rounds, ";fit_params:{}"),
    text(3502, paste(solution$labels, collapse = ":")),
    matrix(3603, cbind(solution$whitener)), matrix(3604, solution$principal), vector(3605, solution$variances),
    vector(3606, solution$means), matrix(3607, solution$unmixing), number(3608, solution$removed - 1), number(105, 374),
    tag(108, 0, raw(0), -1)
  ))
}

# Reads a solution that tv_write_components() or MNE-Python wrote for EEG.
tv_read_components <- function(path) {
  name <- basename(path)
  if (!file.exists(path)) tv_fail("Não encontrei a solução “", name, "”. Confira se ela foi movida ou apagada.")
  bytes <- readBin(path, "raw", file.size(path))
  numbers <- function(from, type, count, size) {
    readBin(bytes[from + seq_len(count * size)], type, count, size, endian = "big")
  }
  tags <- list()
  # Every FIF file begins with its id.
  at <- if (length(bytes) >= 4 && numbers(0, "integer", 1, 4) == 100) 0 else length(bytes)
  while (at + 16 <= length(bytes)) {
    head <- numbers(at, "integer", 4, 4)
    if (head[3] < 0 || at + 16 + head[3] > length(bytes)) tv_damaged(name)
    tags[[as.character(head[1])]] <- list(type = head[2], at = at + 16, size = head[3])
    at <- at + 16 + head[3]
  }
  if (!all(c("3502", "3603", "3604", "3605", "3606", "3607") %in% names(tags))) {
    tv_fail("“", name, "” não traz uma solução de componentes independentes. Escolha o arquivo que termina em “-ica.fif”.")
  }
  content <- function(kind) {
    tag <- tags[[as.character(kind)]]
    switch(as.character(tag$type),
      "3" = numbers(tag$at, "integer", tag$size / 4, 4), "5" = numbers(tag$at, "numeric", tag$size / 8, 8),
      "10" = iconv(rawToChar(bytes[tag$at + seq_len(tag$size)]), "latin1", "UTF-8"), {
        if (tag$type != MATRIX) tv_damaged(name)
        sides <- numbers(tag$at + tag$size - 12, "integer", 2, 4)
        matrix(numbers(tag$at, "numeric", prod(sides), 8), sides[2], byrow = TRUE)
      }
    )
  }
  labels <- strsplit(content(3502), ":", fixed = TRUE)[[1]]
  whitener <- as.vector(content(3603))
  if (length(whitener) != length(labels)) {
    tv_fail("A solução “", name, "” foi calculada com uma matriz de ruído, que esta análise não usa. Calcule-a de novo sem ela.")
  }
  list(
    labels = labels, whitener = whitener, means = content(3606), principal = content(3604), variances = content(3605),
    unmixing = content(3607), removed = if (!is.null(tags[["3608"]])) content(3608) + 1, samples = how(content(3609), "n_samples_"),
    rounds = how(content(3609), "n_iter_"), settled = TRUE
  )
}

how <- function(text, name) as.numeric(sub(paste0(".*", name, ":([0-9]+).*"), "\\1", text))

# Doubles in rows and columns.
MATRIX <- 0x40000005
