# Real spherical harmonics of even order, which describe functions on the sphere that are the same in opposite
# directions. Coefficients stand in the order l = 0, 2, 4…, and within it m = −l … l.

# A row for each direction and a column for each harmonic up to order "lmax". Of the two usual conventions,
# "descoteaux07" is this library's; "tournier07" has sines and cosines the other way round.
tv_harmonics <- function(directions, lmax, convention = "descoteaux07") {
  directions <- matrix(directions, ncol = 3)
  height <- directions[, 3] / pmax(sqrt(rowSums(directions^2)), 1e-12)
  around <- atan2(directions[, 2], directions[, 1])
  across <- sqrt(pmax(0, 1 - height^2))
  result <- matrix(0, nrow(directions), tv_count_harmonics(lmax))
  # Associated Legendre functions, from one order m to the next and within it upwards in l.
  first <- rep(1, length(height))
  for (m in 0:lmax) {
    if (m > 0) first <- -(2 * m - 1) * across * first
    before <- 0
    legendre <- first
    for (l in m:lmax) {
      if (l > m) {
        following <- ((2 * l - 1) * height * legendre - (l + m - 1) * before) / (l - m)
        before <- legendre
        legendre <- following
      }
      if (l %% 2) next
      scaled <- sqrt((2 * l + 1) / (4 * pi) * exp(lfactorial(l - m) - lfactorial(l + m))) * legendre
      middle <- (l^2 + l) / 2 + 1
      if (m == 0) {
        result[, middle] <- scaled
      } else {
        swapped <- if (convention == "tournier07") -m else m
        result[, middle - swapped] <- sqrt(2) * scaled * cos(m * around)
        result[, middle + swapped] <- sqrt(2) * scaled * sin(m * around)
      }
    }
  }
  result
}

# How many harmonics there are up to an order.
tv_count_harmonics <- function(lmax) (lmax + 1) * (lmax + 2) / 2

# The order l of each harmonic.
tv_harmonic_orders <- function(lmax) rep(seq(0, lmax, 2), 2 * seq(0, lmax, 2) + 1)

# The largest even order whose harmonics so many directions can tell apart, at most "ceiling".
tv_largest_order <- function(directions, ceiling = 16) {
  orders <- seq(0, ceiling, 2)
  max(orders[tv_count_harmonics(orders) <= max(directions, 1)])
}
