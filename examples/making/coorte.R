# A cohort at rest.
# The front and the back of each brain have a slow course of their own. In patients, the right front leaves the left one.
set.seed(27)
count <- 50
size <- c(10, 12, 10)
affine <- rbind(cbind(diag(16, 3), -8 * (size - 1)), c(0, 0, 0, 1))
still <- scan_head(size, affine, diag(4), c(0, 0, 0, 190, 150, 130, 190, 150), 0)
brain <- which(still > 60)
place <- sweep(arrayInd(brain, size), 2, (size + 1) / 2)
quarter <- 1 + (place[, 1] > 0) + 2 * (place[, 2] > 0)
slow <- function() drop(scale(tv_band_pass(rnorm(count), 3, 0.015, 0.09)))
people <- data.frame(
  participant_id = sprintf("sub-%02d", 1:20), diagnostico = sample(rep(c("controle", "paciente"), 10)),
  idade = round(rnorm(20, 45, 8))
)
write_tsv(people, "coorte", "participants.tsv")
for (i in seq_len(nrow(people))) {
  front <- slow()
  back <- slow()
  loose <- min(1, max(0, rnorm(1, if (people$diagnostico[i] == "paciente") 0.65 else 0.35, 0.15)))
  courses <- cbind(back, back, front, sqrt(1 - loose^2) * front + loose * slow())
  series <- matrix(0L, prod(size), count)
  series[brain, ] <- as.integer(round(still[brain] + 1.2 * t(courses)[quarter, ] + rnorm(length(brain) * count, 0, 1)))
  tv_write_nifti(
    array(series, c(size, count)), path("coorte", paste0(people$participant_id[i], "_task-repouso_bold.nii.gz")),
    list(affine = affine, tr = 3, header = list(sform = 1, qform = 1)), type = "uint8"
  )
}
