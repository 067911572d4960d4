# Regions of the brain and their courses in a functional series.

# Divides a mask (an array on a volume's grid) into "count" regions by a regular grid, as an array of labels. The grid has
# an edge on the middle plane, and becomes finer until it has so many regions with a fair share of the voxels; what lies
# in smaller ones goes to the nearest of them.
tv_parcels <- function(mask, volume, count) {
  inside <- which(mask)
  if (length(inside) < 4 * count) {
    tv_fail(
      "O encéfalo tem ", length(inside), " voxels nesta grade, pouco para ", count, " regiões. Peça menos regiões ou ",
      "dê um atlas."
    )
  }
  place <- sweep(arrayInd(inside, volume$dim) - 0.5, 2, volume$spacing, "*")
  place <- sweep(place, 2, apply(place, 2, function(at) mean(range(at))))
  side <- 2 * (length(inside) * prod(volume$spacing) / count)^(1 / 3)
  repeat {
    cell <- drop(floor(place / side) %*% c(1, 1e3, 1e6))
    cell <- match(cell, unique(cell))
    size <- tabulate(cell)
    if (sum(size >= max(2, length(inside) / count / 4)) >= count) break
    side <- 0.97 * side
  }
  kept <- sort(order(size, decreasing = TRUE)[seq_len(count)])
  region <- match(cell, kept)
  centres <- rowsum(place, cell)[kept, , drop = FALSE] / size[kept]
  lost <- which(is.na(region))
  if (length(lost)) {
    # What differs between distances from one place: the square of the place itself is the same for all.
    nearness <- sweep(2 * tcrossprod(place[lost, , drop = FALSE], centres), 2, rowSums(centres^2))
    region[lost] <- max.col(nearness, "first")
  }
  replace(array(0L, volume$dim), inside, region)
}

# Reads an atlas for a series: "map", its labels on the series' grid, and "names" for those that the table beside it
# names. "moved" tells whether it lay on another grid.
tv_read_atlas <- function(path, volume) {
  path <- gsub("^\"|\"$", "", path)
  atlas <- tv_read_nifti(path)
  # Labels stored with a scale come back with small errors.
  labels <- round(atlas$data)
  broken <- abs(atlas$data - labels) > 1e-3 | (labels == 0 & atlas$data != 0)
  if (atlas$volumes > 1 || any(broken, na.rm = TRUE)) {
    tv_fail("“", basename(path), "” não é um atlas: ele precisa ter um só volume, com o número da região em cada voxel.")
  }
  atlas$data <- labels
  if (!tv_are_regions(labels)) {
    tv_fail("“", basename(path), "” parece uma imagem, não um atlas. Confira se é o arquivo certo.")
  }
  moved <- !identical(atlas$dim, volume$dim) || max(abs(atlas$affine - volume$affine)) > 1e-3
  if (moved) atlas <- tv_resample(atlas, volume, method = "vizinho")
  list(map = replace(atlas$data, is.na(atlas$data), 0), names = tv_label_names(path), moved = moved)
}

# The regions of a map, in the order of their labels: how many voxels each has and where its middle lies in the world (mm),
# which also names it if "names" (by label) don't.
tv_region_table <- function(map, volume, names = character(0)) {
  inside <- which(map > 0)
  labels <- sort(unique(map[inside]))
  row <- match(map[inside], labels)
  size <- tabulate(row, length(labels))
  middle <- rowsum(arrayInd(inside, volume$dim) - 1, row) / size
  middle <- round((cbind(middle, 1) %*% t(volume$affine))[, 1:3, drop = FALSE])
  placed <- paste0(labels, " (", apply(middle, 1, function(at) paste(sub("-", "\u2212", at), collapse = ", ")), ")")
  known <- unname(names[as.character(labels)])
  data.frame(
    Região = ifelse(is.na(known), placed, known), Número = as.numeric(labels), Voxels = size,
    `x (mm)` = middle[, 1], `y (mm)` = middle[, 2], `z (mm)` = middle[, 3], check.names = FALSE, row.names = NULL
  )
}

# The mean signal of each region of a map within a series: a row for each volume, a column for each label.
tv_region_courses <- function(series, map) {
  labels <- map[series$inside]
  members <- split(which(labels > 0), labels[labels > 0])
  vapply(members, function(some) rowMeans(series$data[, some, drop = FALSE]), numeric(nrow(series$data)))
}

# The same from a series' file, read volume by volume, so that many series don't fill the memory. The labels are 1, 2… Behind the
# regions come single voxels, the places "also" in the volume.
tv_read_regions <- function(path, map, also = integer(0)) {
  volume <- tv_read_nifti(path, data = FALSE)
  inside <- which(map > 0)
  labels <- map[inside]
  size <- tabulate(labels)
  courses <- matrix(0, volume$volumes, length(size) + length(also))
  tv_each_volume(volume, function(values, i) {
    values[!is.finite(values)] <- 0
    courses[i, ] <<- c(rowsum(values[inside], labels) / size, values[also])
  })
  courses
}
