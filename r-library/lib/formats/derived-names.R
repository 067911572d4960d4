# How a volume made from another is called. A BIDS name keeps its parts, since the sequence and the space of a
# volume are recognised by them: sub-01_T1w.nii.gz becomes sub-01_desc-alinhado_T1w.nii.gz, cabeca.nii becomes
# cabeca-alinhado.nii.gz. What lies in a person's folder takes its code along: P05/T1.nii becomes P05_T1-alinhado.nii.gz.

# "word" says what was done. "like" is the volume on whose grid the new one lies: its space passes over.
tv_derived_name <- function(path, word, like = path) {
  stem <- stem_of(path)
  terms <- strsplit(stem, "_")[[1]]
  last <- terms[length(terms)]
  bids <- length(terms) > 1 && !grepl("-", last) && grepl("^[A-Za-z]+-.", terms[1])
  space <- space_of(like)
  if (!bids && is.null(space)) return(paste0(stem, "-", word, ".nii.gz"))
  parts <- if (bids) terms[-length(terms)] else terms
  parts <- c(
    grep("^(space|desc)-", parts, value = TRUE, invert = TRUE), if (!is.null(space)) paste0("space-", space),
    paste0("desc-", word), if (bids) last
  )
  paste0(paste(parts, collapse = "_"), ".nii.gz")
}

# The name of a volume's mask: sub-01_desc-encefalo_mask.nii.gz, so that it doesn't pass for a T1, or
# cabeca-encefalo-mascara.nii.gz.
tv_mask_name <- function(path, word) {
  name <- tv_derived_name(path, word)
  suffix <- "_[^_-]+\\.nii\\.gz$"
  if (grepl(suffix, name)) {
    sub(suffix, "_mask.nii.gz", name)
  } else {
    sub("\\.nii\\.gz$", "-mascara.nii.gz", name)
  }
}

# The name of what a model proposes for a volume, by which the segmentation screen knows it: cabeca-glioma-rotulos.nii.gz.
tv_proposal_name <- function(path, model, what) {
  paste0(stem_of(path), "-", model, "-", what, ".nii.gz")
}

# The name of a table that other cards ask for beside its scan or recording, so that everybody sees whose it is:
# P05_rest-qualidade.csv. NULL where nobody knows the recording's name.
tv_companion_name <- function(path, word) {
  if (!is.null(path)) paste0(tools::file_path_sans_ext(tv_name_with_person(path), TRUE), "-", word, ".csv")
}

stem_of <- function(path) sub("\\.(nii|hdr|img)(\\.gz)?$", "", tv_name_with_person(path), ignore.case = TRUE)

# The template space that a name declares, also a template's own name.
space_of <- function(path) {
  found <- regmatches(basename(path), regexec("(^|_)(space|tpl)-([A-Za-z0-9]+)", basename(path)))[[1]]
  if (length(found)) found[4]
}
