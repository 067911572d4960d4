# A CT after three electrodes were implanted: contacts 3.5 mm apart, a bolt where the first one enters, and a clip.
size <- c(160, 196, 176)
affine <- rbind(cbind(diag(3), -(size - 1) / 2), c(0, 0, 0, 1))
hu <- c(-1000, 40, 1200, 10, 38, 30, 8, 45)
ct <- scan_head(size, affine, diag(4), hu + 1000, 0) - 1000L
line <- function(tip, towards, count, step) {
  t(tip + outer(towards / sqrt(sum(towards^2)), step * (seq_len(count) - 1)))
}
contacts <- rbind(
  line(c(12, -20, -10), c(1, 0, 0.1), 10, 3.5), line(c(-14, 10, 5), c(-1, 0.15, 0.1), 8, 3.5),
  line(c(18, 38, 2), c(0.8, 0.3, 0.5), 6, 3.5)
)
# What spreads into a spot of metal, as the scanner blurs it.
add_metal <- function(ct, places, amount, blur) {
  for (row in seq_len(nrow(places))) {
    middle <- places[row, ] - affine[1:3, 4] + 1
    spans <- lapply(1:3, function(axis) seq(max(1, ceiling(middle[axis] - 5)), min(size[axis], floor(middle[axis] + 5))))
    near <- as.matrix(expand.grid(spans))
    spot <- amount * exp(-colSums((t(near) - middle)^2) / (2 * blur^2))
    ct[near] <- ct[near] + as.integer(round(spot))
  }
  ct
}
ct <- add_metal(ct, contacts, 6000, 0.8)
ct <- add_metal(ct, line(c(-42, -48, 30), c(0.2, 1, 0), 8, 1), 2500, 0.8)
bolt <- as.matrix(expand.grid(x = seq(62, 76), y = -20 + (-3:3), z = -5 + (-3:3)))
bolt <- bolt[(bolt[, 2] + 20)^2 + (bolt[, 3] + 5)^2 <= 10, ]
ct <- add_metal(ct, bolt, 1500, 0.8)
tv_write_nifti(array(pmin(ct, 3071L), size), path("implante_ct.nii.gz"), affine = affine, type = "int16")
write_tsv(data.frame(x = contacts[, 1], y = contacts[, 2], z = contacts[, 3]), "implante_contatos.tsv")
