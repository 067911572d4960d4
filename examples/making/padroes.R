# Patterns of two conditions.
# One volume for each block of six runs. At the back of the brain each condition has a pattern that returns in every run;
# elsewhere patterns return only within their run.
set.seed(28)
size <- c(20, 24, 21)
affine <- rbind(cbind(diag(8, 3), -4 * (size - 1)), c(0, 0, 0, 1))
head <- scan_head(size, affine, diag(4), c(0, 0, 0, 190, 150, 130, 190, 150), 0)
brain <- which(head > 60)
place <- t(affine %*% rbind(t(arrayInd(brain, size) - 1), 1))[, 1:3]
area <- colSums((t(place) - c(0, -58, 4))^2) < 22^2
shown <- data.frame(run = rep(1:6, each = 6), trial_type = c("casa", "rosto"))
lasting <- matrix(rnorm(2 * length(brain), 0, 2.5), ncol = 2) * area
patterns <- matrix(0L, prod(size), nrow(shown))
for (run in 1:6) {
  passing <- matrix(rnorm(2 * length(brain), 0, 1), ncol = 2)
  for (i in which(shown$run == run)) {
    condition <- 1 + (shown$trial_type[i] == "rosto")
    expected <- head[brain] + lasting[, condition] + passing[, condition]
    patterns[brain, i] <- as.integer(round(expected + rnorm(length(brain), 0, 3)))
  }
}
tv_write_nifti(array(patterns, c(size, nrow(shown))), path("padroes.nii.gz"), affine = affine, type = "uint8")
write_tsv(shown, "padroes.tsv")
