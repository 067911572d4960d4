# Directions in space that stand for themselves and their opposites: evenly spread sets, and the peaks of
# functions on the sphere.

# So many unit vectors, as far from each other and from each other's opposites as a simple repulsion brings
# them.
tv_even_directions <- function(count, rounds = 100) {
  height <- (seq_len(count) - 0.5) / count
  around <- (seq_len(count) - 1) * pi * (3 - sqrt(5))
  points <- cbind(sqrt(1 - height^2) * cos(around), sqrt(1 - height^2) * sin(around), height)
  if (count < 2) return(points)
  # About half the way to the next neighbour.
  reach <- sqrt(2 * pi / count) / 2
  for (round in seq_len(rounds)) {
    cosine <- tcrossprod(points)
    towards <- 2 - 2 * abs(cosine)
    diag(towards) <- Inf
    push <- 1 / towards^1.5
    force <- points * rowSums(push) - (push * sign(cosine)) %*% points
    force <- force - points * rowSums(force * points)
    step <- reach * (1 - round / (rounds + 1)) / max(sqrt(rowSums(force^2)))
    points <- points + step * force
    points <- points / sqrt(rowSums(points^2))
  }
  points
}

# The peaks of many functions, each a row of harmonic coefficients: up to "most" directions in which the
# function is larger than all around, reaches "threshold" of its largest value, and is "apart" degrees from
# larger peaks. They are sought among "points" directions and then refined between them. Gives directions
# (function, coordinate, peak), heights (function, peak) and count.
tv_peaks <- function(coefficients, threshold = 0.5, apart = 25, most = 3, points = 321, refined = TRUE) {
  coefficients <- matrix(coefficients, ncol = NCOL(coefficients))
  grid <- peak_grid(ncol(coefficients), points)
  if (!refined) grid$step <- 0
  found <- list(
    directions = array(0, c(nrow(coefficients), 3, most)), heights = matrix(0, nrow(coefficients), most),
    count = integer(nrow(coefficients))
  )
  # So many at a time that the values on the sphere stay small.
  for (first in seq(1, nrow(coefficients), by = 5000)) {
    rows <- first:min(first + 4999, nrow(coefficients))
    part <- peaks_of(coefficients[rows, , drop = FALSE], grid, threshold, apart, most)
    found$directions[rows, , ] <- part$directions
    found$heights[rows, ] <- part$heights
    found$count[rows] <- part$count
  }
  found
}

peaks_of <- function(coefficients, grid, threshold, apart, most) {
  values <- tcrossprod(coefficients, grid$harmonics)
  largest <- values[cbind(seq_len(nrow(values)), max.col(values, "first"))]
  high <- which(values > 0 & values >= threshold * largest, arr.ind = TRUE)
  here <- values[high]
  around <- matrix(values[cbind(high[, 1], as.vector(grid$neighbours[high[, 2], ]))], nrow(high), 6)
  # Of equal neighbours the first one is the peak.
  later <- grid$neighbours[high[, 2], , drop = FALSE] > high[, 2]
  top <- rowSums(around > here | (around == here & !later)) == 0
  function_of <- high[top, 1]
  point <- high[top, 2]
  refined <- refine(cbind(here, around)[top, , drop = FALSE], grid, point)

  directions <- array(0, c(nrow(values), 3, most))
  heights <- matrix(0, nrow(values), most)
  count <- integer(nrow(values))
  # From the highest down, all functions at once: each round accepts one peak of each.
  order <- order(function_of, -refined$heights)
  for (k in seq_len(most)) {
    first <- order[!duplicated(function_of[order])]
    if (length(first) == 0) break
    owner <- function_of[first]
    if (k > 1) {
      enough <- refined$heights[first] >= threshold * heights[owner, 1]
      first <- first[enough]
      owner <- owner[enough]
    }
    directions[cbind(rep(owner, 3), rep(1:3, each = length(owner)), k)] <- refined$directions[first, ]
    heights[cbind(owner, k)] <- refined$heights[first]
    count[owner] <- k
    accepted <- matrix(0, nrow(values), 3)
    accepted[owner, ] <- refined$directions[first, ]
    main <- accepted[function_of[order], , drop = FALSE]
    cosine <- abs(rowSums(refined$directions[order, , drop = FALSE] * main))
    order <- order[cosine < cos(apart * pi / 180) & count[function_of[order]] == k]
  }
  list(directions = directions, heights = heights, count = count)
}

# Moves each peak from its point of the grid to the top of the parabola through it and its neighbours.
refine <- function(values, grid, point) {
  fit <- matrix(0, length(point), 6)
  for (k in 1:7) fit <- fit + values[, k] * grid$parabola[point, , k]
  # Heights are fit 1 + 2 x + 3 y + 4 x² + 5 xy + 6 y².
  determinant <- 4 * fit[, 4] * fit[, 6] - fit[, 5]^2
  x <- (fit[, 5] * fit[, 3] - 2 * fit[, 6] * fit[, 2]) / determinant
  y <- (fit[, 5] * fit[, 2] - 2 * fit[, 4] * fit[, 3]) / determinant
  astray <- !is.finite(x + y) | determinant <= 0 | x^2 + y^2 > grid$step^2
  x[astray] <- 0
  y[astray] <- 0
  directions <- grid$points[point, , drop = FALSE] + x * grid$across[point, , 1] + y * grid$across[point, , 2]
  list(
    directions = directions / sqrt(rowSums(directions^2)),
    heights = pmax(values[, 1], fit[, 1] + (fit[, 2] * x + fit[, 3] * y) / 2)
  )
}

# Even directions with the harmonics there and the six nearest of the others or their opposites.
peak_grid <- function(coefficients, count) {
  lmax <- (sqrt(1 + 8 * coefficients) - 3) / 2
  name <- paste(lmax, count)
  if (!is.null(kept$grids[[name]])) return(kept$grids[[name]])
  points <- tv_even_directions(count)
  neighbours <- t(apply(-abs(tcrossprod(points)), 1, order)[2:7, ])

  across <- array(0, c(count, 3, 2))
  parabola <- array(0, c(count, 6, 7))
  for (i in seq_len(count)) {
    plane <- svd(points[i, ], nu = 3)$u[, 2:3]
    beside <- points[neighbours[i, ], ]
    # Projected from the middle of the ball onto the plane that touches it here.
    beside <- rbind(0, (beside / as.vector(beside %*% points[i, ])) %*% plane)
    x <- beside[, 1]
    y <- beside[, 2]
    parts <- svd(cbind(1, x, y, x^2, x * y, y^2))
    across[i, , ] <- plane
    parabola[i, , ] <- parts$v %*% (t(parts$u) / ifelse(parts$d > 1e-9, parts$d, Inf))
  }
  grid <- list(
    points = points, neighbours = neighbours, harmonics = tv_harmonics(points, lmax), across = across,
    parabola = parabola, step = 1.07 * sqrt(2 * pi / count)
  )
  kept$grids[[name]] <- grid
  grid
}

kept <- new.env()
