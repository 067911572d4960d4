# Whether the groups that a model tells apart were also recorded differently: it sees the scanner, the amplifier and who moved
# before it sees the disease.

# Says first what differs between the diagnoses beside the disease, and gives whether anything does. "people" has their class (a
# number), the names of the classes, the column that tells it and "data", a row of their table for each. Columns that tell a site
# or a device count by themselves. "kinds" holds what else comes in kinds, such as the sampling rate, a text for each person by
# its name. "amounts" holds what has a size, the plainest first, since only the first that differs is told; each as a list:
#
#   values   a number for each person, NA where it isn't known
#   what     how the sentence calls it, as "no tamanho do sinal"
#   unit     that of the values
#   why      a sentence on what follows from it
tv_warn_of_unlike_groups <- function(people, kinds = list(), amounts = list()) {
  class <- factor(people$names[people$class], people$names)
  sites <- setdiff(names(people$data)[tell_site(names(people$data))], people$column)
  kinds <- c(lapply(people$data[sites], tv_labels), kinds)
  # Often the site tells the device, too.
  partition <- vapply(kinds, function(values) paste(match(values, unique(values)), collapse = " "), "")
  unlike <- FALSE
  for (same in split(as.character(names(kinds)), factor(partition, unique(partition)))) {
    values <- kinds[[same[1]]]
    counts <- table(values, class)
    # A site that everybody shares tells nothing, nor one of each person's own.
    if (nrow(counts) < 2 || nrow(counts) == sum(counts) || tv_confounding(values, class)$share < 0.05) next
    unlike <- TRUE
    shares <- t(t(counts) / as.vector(table(class)))
    most <- which.max(apply(shares, 1, function(share) diff(range(share))))
    tv_warn_first(
      "Os grupos foram medidos de modos diferentes (", paste(same, collapse = ", "), "): “", rownames(counts)[most], "” vale para ",
      tv_enumeration(paste(counts[most, ], "de", table(class), "em", levels(class))),
      ". Um modelo percebe o aparelho antes da doença, e o acerto pode vir dele: compare pessoas medidas do mesmo modo."
    )
  }
  differ <- Filter(function(amount) {
    known <- is.finite(amount$values)
    if (min(table(class[known])) < 2) return(FALSE)
    # Several measures have as many chances to differ by chance.
    isTRUE(stats::kruskal.test(amount$values[known], class[known])$p.value < 0.05 / length(amounts))
  }, amounts)
  for (amount in utils::head(differ, 1)) {
    middle <- tv_number(tapply(amount$values, class, stats::median, na.rm = TRUE))
    unit <- if (startsWith(amount$unit, "%")) amount$unit else paste0(" ", amount$unit)
    tv_warn_first(
      "Os grupos já diferem ", amount$what, ": a mediana é de ", tv_enumeration(paste0(middle, unit, " em ", levels(class))), ". ",
      amount$why
    )
  }
  unlike || length(differ) > 0
}

# Whether columns tell a site or a device, also by its purpose or kind: "scan_site", "Centro de coleta", "modelo do aparelho".
tell_site <- function(names) {
  purpose <- "acquisition|aquisicao|coleta|exame|imaging|mri|origem|recruitment|recrutamento|rm|scan|study|estudo"
  kind <- "model|modelo|type|tipo"
  added <- paste0("(^|_)((de|do|da|of)_)?(", purpose, "|", kind, ")(?=_|$)")
  tv_names_site(names) | tv_names_site(gsub(added, "", tv_column_key(names), perl = TRUE))
}

# The same for volumes, whose voxels tell of the scanner too. "people" comes from tv_diagnosed_files().
tv_warn_of_scanners <- function(people, amounts = list()) {
  first <- people$files[match(levels(people$person), people$person)]
  sizes <- vapply(first, function(file) {
    volume <- tv_read_nifti(file, data = FALSE)
    # Along the body's axes, however they are stored.
    sizes <- volume$spacing[max.col(abs(tv_axes(volume$affine)), "first")]
    paste(paste(tv_number(round(sizes, 2)), collapse = " × "), "mm")
  }, "")
  tv_warn_of_unlike_groups(people, list(`tamanho do voxel` = unname(sizes)), amounts)
}
