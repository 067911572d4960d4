# A head: what it is made of, and scans of it.

# Tissue at places of the world (a matrix with a column per place, in mm; right, front and top count up).
TISSUES <- c(air = 0, scalp = 1, skull = 2, csf = 3, grey = 4, white = 5, ventricle = 6, lesion = 7)
tissue_at <- function(place) {
  x <- place[1, ]
  y <- place[2, ]
  z <- place[3, ]
  inside <- function(centre, radii) {
    ((x - centre[1]) / radii[1])^2 + ((y - centre[2]) / radii[2])^2 + ((z - centre[3]) / radii[3])^2 < 1
  }
  around <- atan2(y, x)
  folds <- 1 + 0.035 * sin(11 * around) * sin(0.16 * z) + 0.02 * sin(0.21 * y + 1)
  tissue <- integer(length(x))
  tissue[inside(c(0, 0, 0), c(76, 94, 84))] <- 1L
  tissue[inside(c(0, 0, 0), c(70, 88, 78))] <- 2L
  tissue[inside(c(0, 0, 0), c(64, 82, 72))] <- 3L
  tissue[inside(c(0, 0, 0), c(61, 79, 69))] <- 4L
  tissue[(x / 54)^2 + (y / 71)^2 + (z / 61)^2 < folds^2 & abs(x) > 1.5] <- 5L
  for (side in c(-1, 1)) {
    tissue[inside(c(13 * side, -5, 2), c(8, 15, 9))] <- 4L
    tissue[inside(c(10 * side, 2, 17), c(5, 26 + 3 * side, 8))] <- 6L
  }
  tissue[inside(c(-32, 22, 22), c(7, 7, 7))] <- 7L
  tissue
}

# A scan: each voxel is the mean of eight places within it, plus noise.
scan_head <- function(size, affine, to_head, intensities, noise) {
  index <- rbind(t(as.matrix(expand.grid(lapply(size, function(n) seq_len(n) - 1)))), 1)
  total <- 0
  for (shift in asplit(as.matrix(expand.grid(c(-1, 1), c(-1, 1), c(-1, 1))) / 4, 1)) {
    place <- to_head %*% affine %*% (index + c(shift, 0))
    total <- total + intensities[tissue_at(place) + 1]
  }
  values <- total / 8 + rnorm(ncol(index), 0, noise)
  array(as.integer(pmax(0, round(values))), size)
}

# Five millimetres are enough where many volumes are wanted.
small <- c(32, 40, 32)
coarse <- rbind(cbind(diag(c(5, 5, 5.5)), c(-77.5, -97.5, -85.25)), c(0, 0, 0, 1))
