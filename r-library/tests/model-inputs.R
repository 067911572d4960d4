source("../lib/trevalion.R", encoding = "UTF-8")

# A ball stays one, and as large as it was, however the scanner was tilted that shifted its slices against each other.
tilted <- diag(4)
tilted[2:3, 3] <- 2.5 * c(sin(0.4), cos(0.4))
size <- c(80, 110, 40)
world <- t(tv_move_points(arrayInd(seq_len(prod(size)), size) - 1, tilted))
ball <- array(colSums((world - rowMeans(world))^2) < 30^2, size)
volume <- tv_read_volume(tv_write_nifti(ball, tempfile("bola-", fileext = ".nii"), affine = tilted))
head <- tv_model_channels(list(volume), 2.5, identity)
seen <- which(head$data[, , , 1] > 0.5, arr.ind = TRUE)
sizes <- c(tv_lesions(ball, volume)$table$`Volume (mm³)`, nrow(seen)) / (4 / 3 * pi * 30^3)
stopifnot(abs(c(sizes, apply(seen, 2, stats::sd) / (30 / sqrt(5))) - 1) < 0.01)

# Its middle too, whatever the margin.
stopifnot(abs(tv_move_points(t(colMeans(seen) - 1), head$affine) - rowMeans(world)) < 0.1)
