# Diffusion kurtosis: how far water's spread is from that of free water, which cells hinder (Jensen 2005). The
# logarithm of the signal bends with b: ln S = ln S0 - b D(g) + b² MD² K(g) / 6.

# Fits tensor and kurtosis by least squares on the signals' logarithms, weighted by the squared signal that a
# first fit predicts, or plainly. Gives tensor as tv_fit_tensor() does, and bend: the fifteen numbers of MD² K, in
# (µm²/ms)².
tv_fit_kurtosis <- function(signals, b, directions, weighted = TRUE) {
  design <- kurtosis_design(b, directions)
  low <- signals <= 0
  if (any(low)) signals[low] <- min(signals[!low])
  values <- log(signals)
  fit <- tcrossprod(values, solve(crossprod(design), t(design)))
  if (weighted) {
    predicted <- tcrossprod(fit, design)
    # Only the weights' proportions matter.
    weights <- exp(2 * (predicted - predicted[cbind(seq_len(nrow(predicted)), max.col(predicted, "first"))]))
    fit <- tv_weighted_fits(values, weights, design)
  }
  list(tensor = fit[, 2:7, drop = FALSE] / 1000, bend = fit[, -(1:7), drop = FALSE])
}

# Whether shells and directions tell all 22 numbers of the fit apart.
tv_supports_kurtosis <- function(b, directions) qr(kurtosis_design(b, directions))$rank == 22

# The kurtosis that fits say, on average over all directions (mk), along the fibre (ak) and across it (rk), and
# "problem": 0, or 1 where a diffusivity is negative, 2 where the mean kurtosis lies below -3/7, the least that
# walls can make it, 3 where it is so large that the signal would rise again before "b", the largest used.
tv_kurtosis_measures <- function(fit, b) {
  measures <- tv_tensor_measures(fit$tensor)
  tensor <- fit$tensor * 1000
  sphere <- even_sphere()
  along <- function(directions) {
    spread <- pmax(tcrossprod(tensor, tv_tensor_terms(directions)), 0.01)
    tcrossprod(fit$bend, quartic_terms(directions)) / spread^2
  }
  mean <- numeric(nrow(tensor))
  for (i in seq_along(sphere$weight)) {
    mean <- mean + sphere$weight[i] * along(sphere$points[i, , drop = FALSE])[, 1]
  }

  # Each voxel has directions of its own here.
  own <- function(directions) {
    spread <- pmax(rowSums(tensor * tv_tensor_terms(directions)), 0.01)
    rowSums(fit$bend * quartic_terms(directions)) / spread^2
  }
  main <- measures$direction
  # Across the fibre, and across both.
  flat <- max.col(-abs(main), "first")
  side <- -main * main[cbind(seq_along(flat), flat)]
  side[cbind(seq_along(flat), flat)] <- side[cbind(seq_along(flat), flat)] + 1
  side <- side / sqrt(rowSums(side^2))
  other <- cbind(
    main[, 2] * side[, 3] - main[, 3] * side[, 2], main[, 3] * side[, 1] - main[, 1] * side[, 3],
    main[, 1] * side[, 2] - main[, 2] * side[, 1]
  )
  angles <- seq_len(12) * pi / 12
  across <- Reduce(`+`, lapply(angles, function(angle) own(cos(angle) * side + sin(angle) * other))) / 12
  problem <- ifelse(
    measures$implausible, 1, ifelse(mean < -3 / 7, 2, ifelse(mean * measures$md * b > 3, 3, 0))
  )
  list(mk = mean, ak = own(main), rk = across, problem = problem, md = measures$md, fa = measures$fa)
}

kurtosis_design <- function(b, directions) {
  # In ms/µm², since b² in s/mm² would drown the rest.
  b <- b / 1000
  cbind(1, -b * tv_tensor_terms(directions), b^2 / 6 * quartic_terms(directions))
}

# The fifteen products of four coordinates, each as often as it comes.
quartic_terms <- function(directions) {
  powers <- expand.grid(x = 0:4, y = 0:4, z = 0:4)
  powers <- powers[rowSums(powers) == 4, ]
  terms <- lapply(seq_len(15), function(i) {
    p <- as.numeric(powers[i, ])
    24 / prod(factorial(p)) * directions[, 1]^p[1] * directions[, 2]^p[2] * directions[, 3]^p[3]
  })
  do.call(cbind, terms)
}

# Points on half a sphere whose weighted mean is that of the whole, by Gauss and Legendre's rule.
even_sphere <- function(rings = 20) {
  k <- seq_len(rings - 1)
  beside <- k / sqrt(4 * k^2 - 1)
  matrix <- diag(0, rings)
  matrix[cbind(k, k + 1)] <- matrix[cbind(k + 1, k)] <- beside
  parts <- eigen(matrix, symmetric = TRUE)
  upper <- parts$values > 0
  height <- rep(parts$values[upper], each = rings)
  around <- rep(seq_len(rings) * 2 * pi / rings, sum(upper))
  across <- sqrt(1 - height^2)
  list(
    points = cbind(across * cos(around), across * sin(around), height),
    weight = rep(2 * parts$vectors[1, upper]^2 / rings, each = rings)
  )
}
