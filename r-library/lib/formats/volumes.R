# Volumes from formats other than NIfTI, in the form that tv_read_nifti() gives.

tv_as_volume <- function(data, affine, path, tr = NULL) {
  sizes <- c(dim(data), 1, 1)
  space <- sizes[1:3]
  volumes <- length(data) / prod(space)
  dim(data) <- if (volumes > 1) c(space, volumes) else space
  structure(class = "tv_nifti", list(
    data = data, affine = affine, spacing = sqrt(colSums(affine[1:3, 1:3]^2)), dim = space, volumes = volumes,
    tr = tr, path = path, header = list(sform = 1, qform = 1)
  ))
}
