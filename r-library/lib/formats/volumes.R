# Volumes from formats other than NIfTI, in the form that tv_read_nifti() gives. Where the file doesn't say how the body
# lies in it, the volume isn't "placed", and keeps of the matrix the voxel sizes alone.

tv_as_volume <- function(data, affine, path, tr = NULL, placed = TRUE) {
  if (!placed) affine <- diag(c(tv_spacing(affine), 1))
  sizes <- c(dim(data), 1, 1)
  space <- sizes[1:3]
  volumes <- length(data) / prod(space)
  dim(data) <- if (volumes > 1) c(space, volumes) else space
  structure(class = "tv_nifti", list(
    data = data, affine = affine, spacing = tv_spacing(affine), dim = space, volumes = volumes,
    tr = tr, path = path, header = if (placed) list(sform = 1, qform = 1) else tv_unplaced$header
  ))
}

# Reads MGH/MGZ, NRRD or MINC, whichever the file is; "format" of what it gives names it.
tv_read_foreign_volume <- function(path) {
  start <- readBin(path, "raw", 4)
  format <- if (identical(start, charToRaw("NRRD"))) {
    "NRRD"
  } else if (identical(start[1:3], charToRaw("CDF")) || tv_is_hdf5(path)) {
    "MINC"
  } else {
    "MGH/MGZ"
  }
  volume <- switch(format, NRRD = tv_read_nrrd(path), MINC = tv_read_minc(path), tv_read_mgh(path))
  volume$format <- format
  volume
}
