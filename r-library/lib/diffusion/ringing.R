# Gibbs ringing, the ripples beside sharp edges that a scan's limited detail leaves (Kellner 2016): each voxel is
# read again from a copy of its row that is shifted by less than a voxel, so that the ripples' zeros fall on the
# voxels around it.

# Takes the ripples out of a volume or series, in the plane across "slice", the axis along which the slices were
# acquired. "shifts" are tried to each side, up to half a voxel.
tv_remove_ringing <- function(data, slice = 3, shifts = 20, told = function(share) NULL) {
  size <- dim(data)
  plane <- setdiff(1:3, slice)
  order <- c(plane, setdiff(seq_along(size), plane))
  turned <- aperm(data, order)
  planes <- array(turned, c(size[plane], length(data) / prod(size[plane])))
  groups <- split(seq_len(dim(planes)[3]), (seq_len(dim(planes)[3]) - 1) %/% ceiling(2e6 / prod(size[plane])))
  parts <- lapply(unname(groups), function(some) planes[, , some, drop = FALSE])
  done <- tv_parallel(parts, without_ringing, shifts = shifts, told = told)
  aperm(array(unlist(done), size[order]), order(order))
}

without_ringing <- function(planes, shifts) {
  size <- dim(planes)
  along <- function(n) 1 + cos(2 * pi * (seq_len(n) - 1) / n)
  x <- matrix(along(size[1]), size[1], size[2])
  y <- matrix(along(size[2]), size[1], size[2], byrow = TRUE)
  # Ripples along one axis have fine detail there and little along the other: each axis takes its own.
  share <- ifelse(x + y > 1e-9, y / (x + y), 0.5)
  # So few planes at a time that they stay in the processor's cache.
  for (some in split(seq_len(size[3]), (seq_len(size[3]) - 1) %/% ceiling(1e4 / prod(size[1:2])))) {
    part <- planes[, , some, drop = FALSE]
    first <- part
    for (i in seq_along(some)) {
      first[, , i] <- Re(stats::fft(stats::fft(part[, , i]) * share, inverse = TRUE)) / prod(size[1:2])
    }
    second <- aperm(part - first, c(2, 1, 3))
    first <- array(shifted_rows(matrix(first, size[1]), shifts), dim(part))
    second <- aperm(array(shifted_rows(matrix(second, size[2]), shifts), dim(second)), c(2, 1, 3))
    planes[, , some] <- first + second
  }
  planes
}

# The columns of a matrix, each value read from the shifted copy that swings least to one side of it.
shifted_rows <- function(rows, shifts) {
  n <- nrow(rows)
  if (n < 8) return(rows)
  # Two columns travel through each transform, as its real and its imaginary part.
  odd <- ncol(rows) %% 2 == 1
  if (odd) rows <- cbind(rows, 0)
  half <- seq_len(ncol(rows) / 2)
  pairs <- complex(real = rows[, half], imaginary = rows[, -half])
  spectrum <- stats::mvfft(matrix(pairs, n)) / n
  frequency <- (seq_len(n) - 1 + n %/% 2) %% n - n %/% 2
  after <- c(seq_len(n)[-1], 1)
  third <- after[after]
  # Without a shift first, so that another has to be better.
  tried <- (order(abs(-shifts:shifts)) - shifts - 1) / (2 * shifts + 1)
  copies <- vector("list", length(tried))
  # Of the stretch of three steps that begins at each place: how little it swings, and in which copy.
  least <- Inf
  chosen <- array(1L, dim(rows))
  for (i in seq_along(tried)) {
    copy <- rows
    if (i > 1) {
      turn <- exp(2i * pi * frequency * tried[i] / n)
      # The highest frequency of an even length has no sine.
      turn[frequency == -n / 2] <- cos(pi * tried[i])
      pairs <- stats::mvfft(spectrum * turn, inverse = TRUE)
      copy <- c(Re(pairs), Im(pairs))
      dim(copy) <- dim(rows)
    }
    copies[[i]] <- copy
    steps <- abs(copy - copy[after, ])
    swing <- steps + steps[after, ] + steps[third, ]
    if (i == 1) {
      least <- swing
      next
    }
    better <- which(swing < least)
    least[better] <- swing[better]
    chosen[better] <- i
  }

  # Each voxel takes the better of the stretch that begins behind it and the one that ends before it.
  before <- (seq_len(n) - 5) %% n + 1
  copy <- ifelse(least[before, ] < least[after, ], chosen[before, ], chosen[after, ])
  shift <- tried[copy]
  # Back onto the voxels' own places.
  place <- seq_along(rows)
  row <- (place - 1) %% n
  beside <- place + ifelse(shift > 0, n * (row == 0) - 1, 1 - n * (row == n - 1))
  start <- (copy - 1) * length(rows)
  copies <- unlist(copies)
  best <- array((1 - abs(shift)) * copies[start + place] + abs(shift) * copies[start + beside], dim(rows))
  if (odd) best[, -ncol(best), drop = FALSE] else best
}
