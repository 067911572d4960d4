source("../lib/trevalion.R", encoding = "UTF-8")
source("support/python.R")

# scipy does everything again: on a sponge with a hollow block in it, and on a few scattered voxels.
set.seed(1)
folder <- tempfile("mascaras-")
dir.create(folder)
save <- function(data, name) {
  tv_write_nifti(data, file.path(folder, paste0(name, ".nii")), affine = diag(4), type = "float64")
}
size <- c(23, 19, 17)
mask <- array(runif(prod(size)) < 0.28, size)
mask[10:16, 8:14, 7:13] <- TRUE
mask[12:14, 10:12, 9:11] <- FALSE
few <- array(runif(prod(size)) < 0.004, size)
save(mask, "mask")
save(few, "few")
for (connectivity in c(6, 18, 26)) {
  save(tv_components(mask, connectivity), paste0("components-", connectivity))
}
save(tv_fill_holes(mask), "fill")
save(array(seq_along(mask) %in% tv_surface(mask), size), "surface")
save(tv_distance(few, c(1, 1.3, 2.5)), "distance")
for (radius in c(1, 2.5, 7)) {
  grown <- tv_dilate(few, radius)
  save(grown, paste0("dilate-", radius))
  save(tv_erode(grown, radius), paste0("erode-", radius))
  save(tv_close(few, radius), paste0("close-", radius))
}
differences <- ask_python("masks.py", folder)
if (!identical(differences, "compared")) stop("differs from scipy: ", paste(differences, collapse = ", "))

# Nothing in the mask, or nothing but the mask.
none <- array(FALSE, c(4, 3, 2))
stopifnot(
  !any(tv_components(none), tv_dilate(none, 2), tv_erode(none, 2), tv_close(none, 2), tv_fill_holes(none)),
  tv_distance(none) == Inf, tv_components(!none) == 1, tv_erode(!none, 2), tv_distance(!none) == 0
)

# A thin cortex in 300 regions is no image, though most neighbours differ; nor is a mask.
at <- sweep(arrayInd(seq_len(40^3), c(40, 40, 40)), 2, 20.5)
seeds <- at[sample(which(abs(sqrt(rowSums(at^2)) - 17) < 0.5), 300), ]
cortex <- array(ifelse(abs(sqrt(rowSums(at^2)) - 17) < 0.7, max.col(tcrossprod(at, seeds)), 0), c(40, 40, 40))
image <- tv_read_nifti("../../examples/cabeca-t1.nii.gz")$data
stopifnot(tv_are_regions(cortex), tv_are_regions(none), !tv_are_regions(image))
