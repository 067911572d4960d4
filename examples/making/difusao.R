# A diffusion series.
# Fibre bundles in a ball of grey matter: which run through a place of the world (mm), and in which direction.
set.seed(24)
affine <- rbind(cbind(diag(c(-2.5, 2.5, 2.5)), c(32.5, -32.5, -22.5)), c(0, 0, 0, 1))
size <- c(27, 27, 19)
index <- rbind(t(as.matrix(expand.grid(lapply(size, function(n) seq_len(n) - 1)))), 1)
place <- t((affine %*% index)[1:3, ])
within <- which((place[, 1] / 31)^2 + (place[, 2] / 31)^2 + (place[, 3] / 22)^2 < 1)
place <- place[within, ]
x <- place[, 1]
y <- place[, 2]
z <- place[, 3]
straight <- function(through, along) {
  along <- along / sqrt(sum(along^2))
  away <- sweep(place, 2, through)
  away <- away - (away %*% along) %*% t(along)
  list(here = sqrt(rowSums(away^2)) < 5, along = matrix(along, length(x), 3, byrow = TRUE))
}
# The arc bends from side to side, the hook from the front upwards; the slanting one crosses the long one at 60°.
arc <- pmax(sqrt(x^2 + (y + 10)^2), 0.1)
hook <- pmax(sqrt((y - 2)^2 + (z + 14)^2), 0.1)
bundles <- list(
  straight(c(0, 0, 0), c(0, 1, 0)),
  straight(c(0, -14, 0), c(sin(pi / 3) * cos(0.9), cos(pi / 3), sin(pi / 3) * sin(0.9))),
  list(here = sqrt((arc - 20)^2 + z^2) < 5 & y > -10, along = cbind(-(y + 10), x, 0) / arc),
  list(here = sqrt((hook - 18)^2 + (x + 21)^2) < 5 & z > -14, along = cbind(0, -(z + 14), y - 2) / hook)
)
water <- ifelse((x - 12)^2 + (y + 18)^2 + (z + 8)^2 < 36, 1, ifelse(bundles[[1]]$here & y < -20, 0.3, 0))

b <- c(0, rep(1000, 16), 0, rep(2500, 45), 0)
gradients <- matrix(0, length(b), 3)
gradients[b == 1000, ] <- tv_even_directions(16)
gradients[b == 2500, ] <- tv_even_directions(45)
fibres <- Reduce(`+`, lapply(bundles, `[[`, "here"))
tissue <- (fibres == 0) * exp(-0.8e-3 * rep(b, each = length(x)))
for (bundle in bundles) {
  along <- tcrossprod(bundle$along, gradients)^2
  decay <- exp(-t(b * t(0.3e-3 + 1.4e-3 * along)))
  tissue <- tissue + bundle$here / pmax(fibres, 1) * decay
}
signal <- 300 * ((1 - water) * tissue + water * exp(-3e-3 * rep(b, each = length(x))))
noise <- function() rnorm(length(signal), 0, 8)
series <- matrix(0L, prod(size), length(b))
series[within, ] <- as.integer(round(sqrt((signal + noise())^2 + noise()^2)))
tv_write_nifti(
  array(series, c(size, length(b))), path("difusao.nii.gz"), affine = affine, type = "int16",
  description = "Diffusion, made up"
)
tv_write_gradients(b, gradients %*% tv_axes(affine), path("difusao"), affine)
