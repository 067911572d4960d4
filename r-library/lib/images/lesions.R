# Lesions that a model proposes: the parts of a mask that don't touch each other.

# Gives the mask without the lesions smaller than "smallest" mm³; "table", a row for each that stays, the largest first;
# "labels", their numbers in it; and "removed", how many went. "volume" has the mask's grid.
tv_lesions <- function(mask, volume, smallest = 0, connectivity = 26) {
  labels <- tv_components(mask, connectivity)
  voxel <- prod(volume$spacing)
  voxels <- tabulate(labels, max(labels))
  # The sizes of voxels are stored with small errors.
  count <- sum(voxels * voxel >= smallest * (1 - 1e-6))
  removed <- length(voxels) - count
  labels[labels > count] <- 0L
  inside <- which(labels > 0L)
  voxels <- voxels[seq_len(count)]
  centre <- rowsum(arrayInd(inside, dim(labels)) - 1, labels[inside]) / voxels
  world <- tv_move_points(centre, volume$affine)
  list(
    mask = labels > 0L, labels = labels, removed = removed,
    table = data.frame(
      Lesão = seq_len(count), `Volume (mm³)` = voxels * voxel, Voxels = voxels, `Centro x (mm)` = world[, 1],
      `Centro y (mm)` = world[, 2], `Centro z (mm)` = world[, 3], check.names = FALSE, row.names = NULL
    )
  )
}
