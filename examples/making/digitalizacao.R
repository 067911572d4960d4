# Electrodes digitised on the example head: on its skin, with errors of 0.5 mm, in the digitiser's own space.
set.seed(62)
skin <- c(76, 94, 84)
on_skin <- function(places) places / sqrt(colSums((t(places) / skin)^2))
labels <- c(
  "Fp1", "Fpz", "Fp2", "AF3", "AF4", "F7", "F3", "Fz", "F4", "F8", "FC5", "FC1", "FC2", "FC6", "T7", "C3", "Cz", "C4", "T8", "CP5",
  "CP1", "CP2", "CP6", "P7", "P3", "Pz", "P4", "P8", "PO3", "PO4", "O1", "Oz", "O2"
)
places <- rbind(c(0, 88.1, -28), c(-68.8, 0, -34), c(68.8, 0, -34), tv_standard_positions(labels))
places <- on_skin(places) + rbind(matrix(0, 3, 3), matrix(rnorm(3 * length(labels), 0, 0.5), ncol = 3))
turn <- function(angle, a, b) {
  matrix <- diag(3)
  matrix[c(a, b), c(a, b)] <- c(cos(angle), sin(angle), -sin(angle), cos(angle))
  matrix
}
digitised <- places %*% turn(0.4, 1, 2) %*% turn(-0.2, 2, 3) + rep(c(25, -140, 310), each = nrow(places))
lines <- sprintf("%s : %.2f %.2f %.2f", c("Nasion", "LPA", "RPA", labels), digitised[, 1], digitised[, 2], digitised[, 3])
writeLines(
  c("# ASA electrode file", "ReferenceLabel\tavg", "UnitPosition\tmm", paste0("NumberPositions=\t", length(lines)), "Positions", lines),
  path("digitalizacao.elc")
)
