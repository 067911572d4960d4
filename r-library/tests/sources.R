# The gain of layered spheres and the inverse methods, against MNE.
source("support/python.R")
source("support/run.R")
set.seed(62)
folder <- tempfile("fontes-")
dir.create(folder)
put <- function(values, name) utils::write.table(values, file.path(folder, name), row.names = FALSE, col.names = FALSE)
get <- function(name) unname(as.matrix(utils::read.table(file.path(folder, name))))
ask <- function(shares, conductivities, lambda2 = "none") {
  invisible(ask_python("sources.py", folder, paste(shares, collapse = ","), paste(conductivities, collapse = ","), lambda2))
}

electrodes <- matrix(rnorm(64 * 3), 64)
electrodes[, 3] <- abs(electrodes[, 3])
electrodes <- 95 * electrodes / sqrt(rowSums(electrodes^2))
put(electrodes, "electrodes")
four <- list(shares = c(0.9, 0.92, 0.97, 1), conductivities = c(0.33, 1.79, 0.0042, 0.33))
three <- list(shares = c(0.87, 0.92, 1), conductivities = c(0.33, 0.0042, 0.33))
places <- tv_ball_grid(c(0, 0, 0), 0.87 * 95 - 4, 16)
# MNE has no gain for the centre itself.
places <- places[rowSums(places^2) > 0, ]
put(places, "places")
gain_of <- function(kind) tv_sphere_gain(tv_sphere_model(electrodes, c(0, 0, 0), 95 * kind$shares, kind$conductivities), places)
alike <- function(mine, judge) stopifnot(stats::cor(as.vector(mine), as.vector(judge)) > 0.9999)

gain <- gain_of(four)
ask(four$shares, four$conductivities)
alike(gain, get("gain"))
stopifnot(abs(sqrt(sum(gain^2) / sum(get("gain")^2)) - 1) < 1e-3)
# Turned and moved together, electrodes and sources give the same; a sphere of one material needs no fit.
turn <- qr.Q(qr(matrix(rnorm(9), 3)))
moved <- function(points) sweep(points %*% t(turn), 2, c(5, -20, 40), "+")
other <- tv_sphere_gain(tv_sphere_model(moved(electrodes), c(5, -20, 40), 95 * four$shares, four$conductivities), moved(places))
own <- function(gain, row, moment) drop(gain[, row + c(0, 1, 2) * nrow(places)] %*% moment)
stopifnot(max(abs(own(other, 7, turn %*% 1:3) - own(gain, 7, 1:3))) < 1e-9 * max(abs(gain)))

# Each electrode may have layers of its own, however they differ from the one before.
thickness <- cbind(runif(64, 1, 4), runif(64, 3, 9), runif(64, 4, 8))
layers <- 95 - cbind(rowSums(thickness), rowSums(thickness[, 2:3]), thickness[, 3], 0)
stopifnot(tv_sphere_model(electrodes, c(0, 0, 0), layers, four$conductivities, 100)$residual < 1e-4)

# A dipole in coloured noise, by all methods.
gain <- gain_of(three)
at <- which.min(rowSums(sweep(places, 2, c(-32, 16, 48))^2))
moment <- c(3, 20, 10)
mix <- diag(64) + matrix(rnorm(64^2), 64) / 8
noise_of <- function(samples) matrix(rnorm(64 * samples), samples) %*% mix / 8
data <- outer(exp(-0.5 * ((1:100 - 51) / 10)^2), own(gain, at, moment)) + noise_of(100)
noise <- noise_of(1000)
white <- tv_whitener(rbind(noise, data), noise, 0)
put(data, "data")
put(stats::cov(noise), "covariance")
ask(three$shares, three$conductivities, 1 / 9)
signals <- tcrossprod(data, white$whitener)
seen <- white$whitener %*% gain
problem <- tv_inverse_problem(seen)
for (method in c("mne", "dspm", "sloreta", "eloreta")) {
  mine <- tv_source_strength(tv_inverse_kernel(problem, 1 / 9, method), signals)
  judge <- get(method)
  stopifnot(which.max(mine) == which.max(judge))
  alike(mine, judge)
}
alike(tv_activity_index(seen, signals, 0), get("lcmv"))
model <- tv_sphere_model(electrodes, c(0, 0, 0), 95 * three$shares, three$conductivities)
gain_at <- function(places) white$whitener %*% tv_sphere_gain(model, places)
dipole <- tv_fit_dipoles(signals[51, ], places, seen, gain_at, c(0, 0, 0), 78.65)
judge <- get("dipole")
stopifnot(
  max(abs(dipole$places - judge[1:3])) < 0.3, max(abs(dipole$moments - judge[4:6])) < 0.3, abs(dipole$explained - judge[7]) < 1e-3,
  sqrt(sum((dipole$places - places[at, ])^2)) < 6
)

# Without noise sLORETA finds every single source in its own place, whatever the montage and the weights.
for (count in c(19, 32, 64)) {
  some <- seq_len(count)
  white <- tv_whitener(noise[, some], noise[, some])$whitener
  seen <- white %*% gain[some, ]
  kernel <- tv_inverse_kernel(tv_inverse_problem(seen, if (count == 32) 0.8 else 0), 0.1, "sloreta")
  sources <- sample(nrow(places), 30)
  fields <- t(vapply(sources, function(i) own(seen, i, rnorm(3)), numeric(count - 1)))
  stopifnot(apply(tv_source_strength(kernel, fields), 2, which.max) == sources)
}

# Two sources at once, and λ: the corner of a curve that has one, and the least error of prediction.
far <- which.min(rowSums(sweep(places, 2, c(48, -32, 16))^2))
both <- own(seen, at, moment) + own(seen, far, c(10, 0, 15))
seen_at <- function(places) white %*% tv_sphere_gain(model, places)
pair <- tv_fit_dipoles(both, places, seen, seen_at, c(0, 0, 0), 78.65, 2)
stopifnot(pair$explained > 0.999, max(abs(pair$places[order(pair$places[, 1]), ] - places[c(at, far), ])) < 2)
choice <- tv_choose_lambda(tv_inverse_problem(seen), tcrossprod(noise[1:50, ], white) + rep(1, 50) %*% t(both))
stopifnot(
  choice$found[["snr"]] == 1 / 9, choice$at$gcv[2] <= min(choice$curve$gcv) * (1 + 1e-9), choice$rule %in% c("curva_l", "gcv")
)

# A channel that was computed from others adds no direction, and few samples of noise still give a whitener.
noise[, 1] <- rowMeans(noise[, 2:5])
stopifnot(tv_whitener(noise, noise)$rank == 62, tv_whitener(noise, noise[1:20, ], 0)$share > 0.6, tv_whitener(noise, noise, 0)$share == 0)

# More electrodes don't lead astray: a strong source in its own place, with a baseline of 100 samples that say the same twice.
caps <- matrix(rnorm(192 * 3), 192)
caps <- 95 * caps / sqrt(rowSums(caps^2))
gain <- tv_sphere_gain(tv_sphere_model(caps, c(0, 0, 0), 95 * three$shares, three$conductivities), places)
noise <- stats::filter(matrix(rnorm(192 * 162), 162), c(1, 1))[1:160, ]
field <- own(gain, at, moment)
data <- noise[101:160, ] + outer(exp(-0.5 * ((1:60 - 30) / 8)^2), 10 * field / stats::sd(field))
white <- tv_whitener(noise, noise[1:100, ])
problem <- tv_inverse_problem(white$whitener %*% gain)
signals <- tcrossprod(data, white$whitener)
map <- tv_source_strength(tv_inverse_kernel(problem, tv_choose_lambda(problem, signals, "gcv")$chosen, "sloreta"), signals)
stopifnot(arrayInd(which.max(map), dim(map))[1] == at)
