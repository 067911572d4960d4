# A functional series.
# A head that moves while its left hand area and its visual area answer to blocks, with a drift and AR(1) noise.
set.seed(26)
count <- 80
time <- (seq_len(count) - 0.5) * 3
blocks <- data.frame(onset = 10 + 40 * 0:5, duration = 20, trial_type = rep(c("mao", "visual"), 3))
response <- function(condition) {
  fine <- seq(0, 300, 0.1)
  stimulus <- rowSums(outer(fine, blocks$onset[blocks$trial_type == condition], function(t, on) t >= on & t < on + 20))
  answer <- dgamma(fine[fine <= 32], 6) - dgamma(fine[fine <= 32], 16) / 6
  course <- stats::convolve(stimulus, rev(answer / sum(answer)), type = "open")
  stats::approx(fine, course[seq_along(fine)], time)$y
}
wander <- function(size) {
  path <- stats::filter(cumsum(rnorm(count + 10)), rep(0.1, 10))[5 + seq_len(count)]
  size * (path - path[40]) / max(abs(path - path[40]))
}
motion <- cbind(
  trans_x = wander(0.4), trans_y = wander(0.5), trans_z = wander(0.9), rot_x = wander(0.015), rot_y = wander(0.006),
  rot_z = wander(0.008)
)
# Twice the head jerks, and the second time it comes back.
motion[55:count, "trans_z"] <- motion[55:count, "trans_z"] + 0.8
motion[68:69, "rot_x"] <- motion[68:69, "rot_x"] + 0.02
motion <- round(motion, 5)
bold <- list(affine = coarse, dim = small, tr = 3, header = list(sform = 1, qform = 1))
# Echo-planar images are blurred: nothing in them is finer than their voxels.
affine <- rbind(cbind(diag(c(-2, 2, 2)), c(87, -103, -91)), c(0, 0, 0, 1))
still <- scan_head(c(88, 104, 92), affine, diag(4), c(0, 50, 10, 220, 150, 125, 220, 180), 0)
still <- tv_smooth(tv_as_volume(still, affine, "still"), 7)
index <- rbind(t(as.matrix(expand.grid(lapply(small, function(n) seq_len(n) - 1)))), 1)
areas <- list(mao = c(-34, -18, 44), visual = c(0, -66, 4))
courses <- lapply(names(areas), response)
noise <- 0
series <- vapply(seq_len(count), function(i) {
  to_head <- solve(tv_motion_matrix(motion[i, ], tv_middle(bold)))
  place <- (to_head %*% coarse %*% index)[1:3, ]
  head <- tv_values_at(still, t(place), fill = 0)
  active <- Map(function(centre, course) 0.03 * course[i] * exp(-colSums((place - centre)^2) / 2 / 9^2), areas, courses)
  noise <<- 0.4 * noise + rnorm(length(head), 0, 1.1)
  drift <- 1 + 0.01 * i / count
  as.integer(round((head > 3) * pmin(255, pmax(0, head * drift * (1 + Reduce(`+`, active)) + noise))))
}, integer(prod(small)))
# One slice loses a part of its signal in one volume.
series <- array(series, c(small, count))
series[, , 17, 25] <- as.integer(0.8 * series[, , 17, 25])
tv_write_nifti(
  series, path("tarefa_bold.nii.gz"), bold, type = "uint8", description = "BOLD, made up"
)
write_tsv(blocks, "tarefa_events.tsv")
write_tsv(data.frame(motion), "tarefa_movimento.tsv")

# How much of each voxel is fluid and white matter, in %.
labels <- tv_read_nifti(path("cabeca-rotulos.nii.gz"))
for (tissue in list(list("liquor", c(1, 4)), list("branca", 3))) {
  part <- replace(labels, "data", list(array(labels$data %in% tissue[[2]], labels$dim) + 0))
  tv_write_nifti(
    round(100 * tv_resample(part, bold, method = "media")$data), path(paste0("tarefa_", tissue[[1]], ".nii.gz")), bold,
    type = "uint8", scale = c(0.01, 0)
  )
}
