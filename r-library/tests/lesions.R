source("../lib/trevalion.R", encoding = "UTF-8")

# A block of 27 voxels, one that touches it at a corner, and a pair; voxels of 2 mm³, the first axis to the left.
mask <- array(FALSE, c(10, 10, 10))
mask[6:8, 6:8, 6:8] <- mask[5, 5, 5] <- mask[2:3, 2, 2] <- TRUE
volume <- list(spacing = c(1, 1, 2), affine = rbind(c(-1, 0, 0, 5), c(0, 1, 0, 0), c(0, 0, 2, 0), c(0, 0, 0, 1)))
table_of <- function(...) unname(as.matrix(tv_lesions(mask, volume, ...)$table))
stopifnot(
  identical(table_of(4, 6), rbind(c(1, 54, 27, -1, 6, 12), c(2, 4, 2, 3.5, 1, 2))),
  table_of()[, 2] == c(56, 4), table_of(connectivity = 18)[, 2] == c(54, 4, 2),
  tv_lesions(mask, volume, 4, 6)$removed == 1, which(tv_lesions(mask, volume, 5, 6)$mask) == which(mask)[-c(1:3)],
  nrow(table_of(60)) == 0, !any(tv_lesions(mask & FALSE, volume)$mask)
)
