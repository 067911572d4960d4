source("../lib/trevalion.R", encoding = "UTF-8")

a <- c(5.1, 4.9, 6.2, 5.8, 6.0, 5.5)
b <- c(4.1, 5.0, 4.4, 4.9, 3.9, 4.6, 5.2)
near <- function(found, ...) stopifnot(all(abs(found - c(...)) < 1e-6))

# Values from scipy 1.10: noncentral t and F distributions inverted with brentq.
near(tv_hedges_g(a, b), 1.8736671826, 0.5719401279, 3.1224270417)
near(tv_hedges_g(a, b, equal = FALSE), 1.8736671826, 0.5549695343, 3.1375841099)
found <- stats::oneway.test(c(a, b, b + 1) ~ rep(1:3, c(6, 7, 7)), var.equal = TRUE)
near(tv_eta_squared(found$statistic[[1]], 2, 17), 0.5263490591, 0.1204263471, 0.6890468687)

# Counted pair by pair.
pairs <- outer(a, b, "-")
near(tv_rank_biserial(a, b)[["estimate"]], mean(sign(pairs)))
