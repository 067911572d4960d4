# Maps of a group.
# What a task changes in each participant's signal (%): a response of the left hand's area that patients have only a third
# of, and one of the visual area that falls with age.
set.seed(27)
patient <- rep(0:1, each = 8)
group <- data.frame(
  participant_id = sprintf("sub-%02d", 1:16), grupo = c("controle", "paciente")[patient + 1],
  idade = round(runif(16, 22, 68)), sexo = rep(c("F", "M"), 8)
)
index <- rbind(t(as.matrix(expand.grid(lapply(small, function(n) seq_len(n) - 1)))), 1)
place <- (coarse %*% index)[1:3, ]
brain <- tissue_at(place) >= TISSUES[["grey"]]
around <- function(centre) exp(-colSums((place - centre)^2) / 2 / 9^2)
for (i in seq_len(nrow(group))) {
  noise <- c(tv_smooth_voxels(array(rnorm(prod(small)), small), c(1, 1, 1)))
  response <- (3 - 2 * patient[i]) * around(c(-34, -18, 44)) +
    (2 - 0.04 * (group$idade[i] - 45)) * around(c(0, -66, 4))
  # 0 is for what lies outside the brain.
  steps <- round((0.4 * noise / sd(noise) + response) / 0.05)
  steps[steps == 0] <- 1
  tv_write_nifti(
    array(brain * steps, small), path("grupos", paste0(group$participant_id[i], "_efeito.nii.gz")), affine = coarse,
    type = "int16", scale = c(0.05, 0)
  )
}
write_tsv(group[sample(16), ], "grupos/participants.tsv")
