# The bias field: how an antenna's reach makes the same tissue brighter on one side of the head than on the other. It is
# found in the manner of N3 and N4 (Sled et al. 1998, Tustison et al. 2010).

# The field on the volume's grid, with mean 1 in the mask, and what each level did. "brain" says that the mask holds the
# brain alone. Control points lie "spacing" mm apart at first, and half as far at each further level of at most "rounds"
# rounds; "shrink" makes a smaller copy to work on.
#
# The logarithms of the intensities are those of a sharper histogram plus the field's. Each round finds what the sharper
# histogram expects in each voxel, and fits the difference by a smooth surface.
tv_bias_field <- function(volume, mask, brain = FALSE, spacing = 200, levels = 4, rounds = 50, shrink = 4,
                          told = function(share) NULL) {
  copy <- reduced(volume, mask, brain, shrink)
  corrected <- copy$values
  surfaces <- list()
  done <- NULL
  # Within a brain the small steps lead nearer to the field; in a whole head they would follow the anatomy.
  enough <- if (brain) STILL / 5 else STILL
  for (level in seq_len(levels)) {
    step <- spacing / 2^(level - 1)
    weights <- Map(spline_weights, copy$places, volume$dim, volume$spacing, step)
    if (prod(vapply(weights, ncol, 0)) > MOST_POINTS) {
      if (level == 1) {
        tv_fail(
          "Pontos de controle a cada ", tv_number(step), " mm são demais para este volume: o campo seguiria a ",
          "anatomia. Escolha um espaçamento maior."
        )
      }
      tv_warn(
        "O campo parou no nível ", level - 1, ": com pontos de controle a cada ", tv_number(step),
        " mm ele seguiria a anatomia. Use menos níveis ou um espaçamento maior."
      )
      break
    }
    fit <- surface_through(weights, copy$inside)
    points <- 0
    for (round in seq_len(rounds)) {
      added <- fit(corrected - expected_of(corrected))
      change <- along_axes(added, weights)[copy$inside]
      points <- points + added
      corrected <- corrected - change
      moved <- stats::sd(exp(change)) / mean(exp(change))
      if (moved < enough) break
    }
    surfaces[[level]] <- list(points = points, step = step)
    done <- rbind(done, data.frame(step, round, moved, still = moved < STILL))
    told(level / levels)
  }
  field <- evaluate(surfaces, volume)
  # Outside the mask nothing holds the surfaces.
  known <- range(field[mask])
  field <- array(exp(pmin(pmax(field, known[1]), known[2])), volume$dim)
  list(field = field / mean(field[mask]), levels = done)
}

# The sum of the surfaces on the volume's own grid: an enlarged copy of them would have steps. All join in the
# product along the last axis, the only large one.
evaluate <- function(surfaces, volume) {
  everywhere <- lapply(volume$dim, function(n) seq_len(n) - 1)
  weights <- lapply(surfaces, function(one) {
    Map(spline_weights, everywhere, volume$dim, volume$spacing, one$step)
  })
  planes <- Map(function(one, w) {
    points <- dim(one$points)[3]
    matrix(along_axes(one$points, list(w[[1]], w[[2]], diag(points))), ncol = points)
  }, surfaces, weights)
  tcrossprod(do.call(cbind, planes), do.call(cbind, lapply(weights, `[[`, 3)))
}

# A field with more points than this would follow the anatomy, and take minutes.
MOST_POINTS <- 4000
STILL <- 0.001

# A smaller copy of the tissue: the logarithms of its values, where they lie ("inside") and where the copy's
# voxels have their middles, in voxels of the volume from zero.
reduced <- function(volume, mask, brain, shrink) {
  # At most 4 mm, and not too few along any axis.
  factor <- pmax(1, pmin(shrink, floor(4 / volume$spacing), volume$dim %/% 8))
  if (brain) {
    # Picked voxels stay pure tissue, where means would blend neighbours. In a head with its skull and skin the means do
    # better.
    places <- Map(function(n, by) seq((by - 1) %/% 2, n - 1, by), volume$dim, factor)
    pick <- function(data) data[places[[1]] + 1, places[[2]] + 1, places[[3]] + 1, drop = FALSE]
    inside <- pick(mask)
    return(list(values = log(pick(volume$data)[inside]), inside = inside, places = places))
  }
  coarser <- function(data) tv_coarser(replace(volume, "data", list(data)), factor)$data
  share <- coarser(mask + 0)
  # Only tissue counts for the mean of a voxel at its border.
  tissue <- coarser(replace(volume$data, !mask, 0)) / share
  inside <- share >= 0.5
  if (sum(inside) < 100) {
    tv_fail(
      "A máscara do tecido é fina ou esburacada demais para estimar um campo. Escolha outra, ou uma redução ",
      "menor."
    )
  }
  middles <- function(n, by, last) pmin((seq_len(n) - 1) * by + (by - 1) / 2, last - 1)
  list(
    values = log(tissue[inside]), inside = inside, places = Map(middles, dim(share), factor, volume$dim)
  )
}

# What each value would be without a field: its mean under the histogram that, blurred by a Gaussian, gives
# the one found (Sled et al. 1998).
expected_of <- function(values, bars = 200, width = 0.15, noise = 0.01) {
  low <- min(values)
  step <- max(diff(range(values)), 1e-6) / (bars - 1)
  # Each value counts for the two bars between which it lies.
  bar <- pmin(floor((values - low) / step), bars - 2) + 1
  part <- (values - low) / step - (bar - 1)
  counts <- numeric(bars)
  shares <- rowsum(c(1 - part, part), c(bar, bar + 1))
  counts[as.integer(rownames(shares))] <- shares

  # Room on both sides, since the transform joins the ends.
  size <- 512
  room <- (size - bars) %/% 2
  found <- replace(numeric(size), room + seq_len(bars), counts)
  away <- pmin(seq_len(size) - 1, size + 1 - seq_len(size)) * step
  blur <- exp(-away^2 * 4 * log(2) / width^2)
  blur <- stats::fft(blur / sum(blur))
  back <- function(spectrum) Re(stats::fft(spectrum, inverse = TRUE)) / size
  sharp <- pmax(0, back(stats::fft(found) * Conj(blur) / (Mod(blur)^2 + noise)))
  intensity <- low + (seq_len(size) - 1 - room) * step
  weight <- back(stats::fft(sharp) * blur)
  mean <- ifelse(weight > 1e-9 * max(weight), back(stats::fft(sharp * intensity) * blur) / weight, intensity)
  mean <- mean[room + seq_len(bars)]
  mean[bar] + part * (mean[bar + 1] - mean[bar])
}

# How much each control point of a cubic B-spline counts at each place along an axis of n voxels.
spline_weights <- function(places, n, spacing, step) {
  length <- max(n - 1, 1)
  spans <- max(1, ceiling(length * spacing / step - 1e-9))
  at <- places / length * spans
  first <- pmin(floor(at), spans - 1)
  t <- at - first
  four <- cbind((1 - t)^3, 3 * t^3 - 6 * t^2 + 4, -3 * t^3 + 3 * t^2 + 3 * t + 1, t^3) / 6
  weights <- matrix(0, length(places), spans + 3)
  weights[cbind(rep(seq_along(places), 4), rep(first, 4) + rep(1:4, each = length(places)))] <- four
  weights
}

# An array with a matrix applied along each axis.
along_axes <- function(data, matrices) {
  for (matrix in matrices) {
    size <- dim(data)
    dim(data) <- c(size[1], size[2] * size[3])
    data <- matrix %*% data
    dim(data) <- c(nrow(matrix), size[-1])
    data <- aperm(data, c(2, 3, 1))
  }
  data
}

# A function that gives the control points whose surface lies nearest to values inside the mask. Bending has
# its price: without it the fine levels take up the folds of the cortex.
surface_through <- function(weights, inside, price = 30) {
  count <- vapply(weights, ncol, 0L)
  # Two points meet only when they are near: the products of their weights, added up over the mask.
  near <- lapply(count, function(n) which(abs(outer(seq_len(n), seq_len(n), `-`)) <= 3, arr.ind = TRUE))
  products <- Map(function(w, pair) t(w[, pair[, 1], drop = FALSE] * w[, pair[, 2], drop = FALSE]), weights, near)
  sums <- along_axes(inside + 0, products)
  place <- function(side) {
    one <- Map(function(pair, by) (pair[, side] - 1) * by, near, cumprod(c(1, count))[1:3])
    as.vector(outer(outer(one[[1]], one[[2]], `+`), one[[3]], `+`)) + 1
  }
  system <- matrix(0, prod(count), prod(count))
  system[cbind(place(1), place(2))] <- sums
  for (axis in 1:3) {
    parts <- lapply(count, diag)
    parts[[axis]] <- crossprod(diff(parts[[axis]], differences = 2))
    system <- system + price * sum(inside) / prod(count) *
      kronecker(parts[[3]], kronecker(parts[[2]], parts[[1]]))
  }
  diag(system) <- diag(system) + 1e-6 * mean(diag(system))
  triangle <- chol(system)
  down <- lapply(weights, t)
  function(values) {
    sums <- as.vector(along_axes(replace(inside + 0, inside, values), down))
    array(backsolve(triangle, backsolve(triangle, sums, transpose = TRUE)), count)
  }
}
