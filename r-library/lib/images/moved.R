# What belongs to a volume goes along when the volume is brought elsewhere.

# Writes a moved volume as tv_save_nifti() does, with what was known of it as "before": the words in which a series' header tells
# what was taken from it, a PET's unit and times, and the gradient table of a diffusion series. "turn" leads from the world
# before to the new one; NULL for a deformation, which no table can follow.
tv_save_moved <- function(title, data, file, like, before, turn = diag(4), ...) {
  # Some cards move a series' mean.
  series <- length(dim(data)) > 3
  words <- c(before$header$description, "")[1]
  tv_save_nifti(title, data, file, like, ..., note = if (series && tv_tells_cleaning(words)) words else title)
  name <- sub("\\.nii(\\.gz)?$", "", file)
  save_unit(before, series, name)
  if (series) save_gradients(before, like$affine, turn, name)
}

save_unit <- function(before, series, name) {
  known <- tryCatch(tv_sidecar(before$path), tv_failure = function(problem) NULL)
  if (is.null(known$Units) && is.null(known$FrameTimesStart)) return(invisible())
  # What tells of the old grid is true no longer, nor what tells of frames that have become one.
  frames <- !series && length(unlist(known$FrameTimesStart)) > 1
  known <- known[!grepl(paste0("^Slice|Spacing|EncodingDirection", if (frames) "|^Frame"), names(known))]
  path <- file.path(tv_out_dir(), paste0(name, ".json"))
  tv_write_file(path, tv_to_json(known))
  tv_save_file("Unidade e tempos do volume", path)
}

# The table that lies beside a series runs along its voxel axes, so it turns with them.
save_gradients <- function(before, affine, turn, name) {
  beside <- sub("\\.(nii|hdr|img)(\\.gz)?$", "", before$path, ignore.case = TRUE)
  if (!any(file.exists(paste0(beside, c(".bvec", ".BVEC"))))) return(invisible())
  # A stretch by 1.4 turns slanting fibres by up to 10 degrees more than the head.
  stretch <- if (is.null(turn)) c(Inf, 0, 1) else svd(turn[1:3, 1:3])$d
  if (stretch[1] > 1.4 * stretch[3]) {
    tv_warn(
      "A tabela de gradientes ao lado da série já não serve: o volume não foi só girado, e as fibras viraram de outro modo em cada lugar. ",
      "Ajuste os modelos de difusão antes, e transforme os mapas."
    )
    return(invisible())
  }
  table <- tryCatch(tv_read_gradients(before), tv_failure = function(problem) {
    tv_warn("A tabela de gradientes ao lado da série não foi levada junto. ", conditionMessage(problem))
    NULL
  })
  if (is.null(table)) return(invisible())
  path <- file.path(tv_out_dir(), name)
  tv_write_gradients(table$b, table$directions %*% t(tv_rotation(turn) %*% tv_axes(before$affine)) %*% tv_axes(affine), path, affine)
  tv_save_file("Valores de b (.bval)", paste0(path, ".bval"))
  tv_save_file("Direções dos gradientes (.bvec)", paste0(path, ".bvec"))
}
