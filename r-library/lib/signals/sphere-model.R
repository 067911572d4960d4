# What scalp electrodes pick up of a dipole in the brain, when the head is made of concentric spheres.
#
# The potential on layered spheres is a slow series. Three dipoles in an even sphere, each on the same ray as the real one,
# give nearly the same (Berg and Scherg 1994), and for these there is a closed formula. A model is a list with a row for each
# electrode, since each may have spheres of its own: electrodes (x, y, z in mm from the centre of its spheres), centres
# (where that lies), reach (how far from it the brain goes, in mm), and of the three dipoles depth and strength, as shares of
# the real one's. "conductivity" is the brain's (S/m), "residual" the largest error of a fit.

# The model of electrodes at "places" (mm, a row each) whose spheres have their centre in "centres", and the radii "layers"
# (mm, from the brain outwards). Both may have one row for all. An electrode counts as lying on its outermost sphere.
tv_sphere_model <- function(places, centres, layers, conductivities, terms = 200) {
  count <- nrow(places)
  for_all <- function(values) {
    values <- if (is.matrix(values)) values else t(values)
    unname(values[rep(seq_len(nrow(values)), length.out = count), , drop = FALSE])
  }
  centres <- for_all(centres)
  layers <- for_all(layers)
  radius <- layers[, ncol(layers)]
  electrodes <- unname(places) - centres
  shares <- signif(layers / radius, 12)
  kind <- match(do.call(paste, as.data.frame(shares)), unique(do.call(paste, as.data.frame(shares))))
  fits <- list()
  for (i in seq_len(max(kind))) {
    start <- if (i > 1) fits[[i - 1]]$depth
    fits[[i]] <- equivalent_dipoles(shares[match(i, kind), ], conductivities, terms, start)
  }
  each <- function(name) do.call(rbind, lapply(fits, `[[`, name))[kind, , drop = FALSE]
  list(
    electrodes = electrodes * radius / sqrt(rowSums(electrodes^2)), centres = centres, reach = layers[, 1],
    depth = each("depth"), strength = each("strength"), conductivity = conductivities[1], residual = max(each("residual"))
  )
}

# The gain of a model: the potential in µV that a dipole of 1 nAm gives at each electrode (a row). There is a column for each
# of the "places" (mm) with the dipole along x, then as many along y and along z. What lies outside of an electrode's own
# spheres counts as on the brain's surface.
tv_sphere_gain <- function(model, places) {
  electrodes <- model$electrodes
  centres <- model$centres
  radius <- sqrt(rowSums(electrodes^2))
  from_centre <- outer(rowSums(centres^2), rowSums(places^2), "+") - 2 * tcrossprod(centres, places)
  drawn_in <- pmin(1, model$reach / sqrt(pmax(from_centre, 1e-12)))
  dim(drawn_in) <- dim(from_centre)
  from_centre <- from_centre * drawn_in^2
  along <- (tcrossprod(electrodes, places) - rowSums(electrodes * centres)) * drawn_in
  to_electrode <- 0
  to_dipole <- 0
  for (i in seq_len(ncol(model$depth))) {
    depth <- model$depth[, i]
    distance <- sqrt(radius^2 + depth^2 * from_centre - 2 * depth * along)
    bound <- model$strength[, i] / (radius * (radius + distance) - depth * along)
    pull <- 2 * model$strength[, i] / distance^3 + bound / distance
    to_electrode <- to_electrode + pull + bound / radius
    to_dipole <- to_dipole + depth * pull
  }
  to_dipole <- to_dipole * drawn_in
  gain <- lapply(1:3, function(axis) {
    to_electrode * electrodes[, axis] + to_dipole * centres[, axis] - to_dipole * rep(places[, axis], each = nrow(electrodes))
  })
  do.call(cbind, gain) * 1e3 / (4 * pi * model$conductivity)
}

# The places of a regular grid, "spacing" mm apart, with one on the "centre" and none further from it than "reach".
tv_ball_grid <- function(centre, reach, spacing) {
  steps <- seq(-floor(reach / spacing), floor(reach / spacing)) * spacing
  grid <- as.matrix(expand.grid(x = steps, y = steps, z = steps))
  grid <- grid[rowSums(grid^2) <= reach^2 + 1e-9, , drop = FALSE]
  sweep(grid, 2, centre, "+")
}

# Depth and strength of the three dipoles for layers whose radii are shares of the outermost. "residual" is the share of the
# potential's energy that they miss for a dipole on the brain's surface.
equivalent_dipoles <- function(layers, conductivities, terms, start = NULL) {
  # An even sphere needs only the dipole itself.
  if (length(unique(conductivities)) == 1) return(list(depth = c(1, 0, 0), strength = c(1, 0, 0), residual = 0))
  order <- seq_len(terms)
  wanted <- layer_factors(layers, conductivities, terms)
  # What each term of the series adds to the energy on the scalp.
  weight <- (2 * order + 1) / sqrt(order) * layers[1]^(order - 1)
  fit <- function(depth) {
    design <- weight * outer(order - 1, depth, function(power, share) share^power)
    strength <- qr.coef(qr(design, tol = 1e-14), weight * wanted)
    strength[is.na(strength)] <- 0
    list(strength = strength, missed = sum((weight * wanted - design %*% strength)^2) / sum((weight * wanted)^2))
  }
  # Depths between 0 and 1, without an edge at which the search could stop.
  inside <- function(free) 1 / (1 + exp(-free))
  start <- if (is.null(start)) c(0.3, 0.65, 0.95) else pmin(pmax(start, 0.01), 0.99)
  free <- log(start / (1 - start))
  for (i in 1:4) {
    found <- stats::optim(free, function(free) log(fit(inside(free))$missed + 1e-30), control = list(maxit = 800, reltol = 1e-10))
    if (max(abs(found$par - free)) < 1e-4) break
    free <- found$par
  }
  depth <- inside(found$par)
  best <- fit(depth)
  list(depth = depth, strength = best$strength, residual = best$missed)
}

# How much weaker or stronger each term of the series is on layered spheres than on an even one with the brain's
# conductivity. From the scalp, where no current leaves, inwards: "grows" is the part of the potential that grows with the
# distance from the centre, "fades" the one that fades.
layer_factors <- function(layers, conductivities, terms) {
  n <- seq_len(terms)
  grows <- rep(1, terms)
  fades <- n / (n + 1)
  surface <- grows + fades
  for (i in rev(seq_len(length(layers) - 1))) {
    ratio <- layers[i] / layers[i + 1]
    grows <- grows * ratio^n
    fades <- fades / ratio^(n + 1)
    potential <- grows + fades
    current <- (n * grows - (n + 1) * fades) * conductivities[i + 1] / conductivities[i]
    grows <- ((n + 1) * potential + current) / (2 * n + 1)
    fades <- (n * potential - current) / (2 * n + 1)
  }
  surface * n / ((2 * n + 1) * fades * layers[1]^(n + 1))
}
