# How thick the layers of a person's own head are under each electrode, from a volume that tells the tissue of each voxel.

# The layers along the rays from a "centre" through "places" (mm, a row each), in a volume of labels. "labels" are those of brain,
# fluid, skull and scalp; 0 for a fluid that isn't marked. What is thinner than "least" mm counts as so thick. Gives thickness (mm,
# columns liquor, cranio and escalpo), thin (which were thinner), scalp (how far the skin lies from the centre; NA where the ray
# meets none) and beyond (how far the electrode lies outside of it).
tv_head_layers <- function(volume, labels, centre, places, least = 1) {
  away <- sweep(places, 2, centre)
  far <- sqrt(rowSums(away^2))
  # The mean of rays to a few millimetres around evens out the edges of the voxels.
  found <- lapply(asplit(3 * rbind(0, diag(3), -diag(3)), 1), function(shift) {
    ray <- sweep(away, 2, shift, "+")
    edges_along(volume, labels, centre, ray / sqrt(rowSums(ray^2)), far + 10)
  })
  mean_of <- function(name) rowMeans(vapply(found, `[[`, far, name), na.rm = TRUE)
  scalp <- mean_of("scalp")
  thickness <- cbind(liquor = mean_of("fluid"), cranio = mean_of("skull"), escalpo = mean_of("skin"))
  thin <- !(thickness >= least)
  thickness[thin] <- least
  list(thickness = thickness, thin = thin, scalp = scalp, beyond = far - scalp)
}

# Where the tissues end along rays, a quarter of a millimetre at a time.
edges_along <- function(volume, labels, centre, rays, reach) {
  step <- 0.25
  distance <- seq(step / 2, max(reach), by = step)
  to_voxel <- solve(volume$affine)
  voxel <- lapply(1:3, function(axis) {
    at <- sum(to_voxel[axis, 1:3] * centre) + to_voxel[axis, 4]
    round(at + outer(distance, drop(rays %*% to_voxel[axis, 1:3]))) + 1
  })
  inside <- Reduce(`&`, Map(function(at, size) at >= 1 & at <= size, voxel, volume$dim)) & outer(distance, reach, "<=")
  tissue <- matrix(0, length(distance), nrow(rays))
  tissue[inside] <- volume$data[cbind(voxel[[1]][inside], voxel[[2]][inside], voxel[[3]][inside])]
  last <- function(label) apply(tissue == label, 2, function(is) max(0, distance[is] + step / 2))
  brain <- last(labels[1])
  skin <- last(labels[4])
  skull_ends <- last(labels[3])
  beyond_brain <- outer(distance, brain, ">")
  skull_begins <- apply(tissue == labels[3] & beyond_brain, 2, function(is) if (any(is)) distance[is][1] - step / 2 else NA)
  # Through a hole in the skull the scalp lies on the fluid.
  hole <- is.na(skull_begins)
  fluid_ends <- pmax(brain, if (labels[2] > 0) last(labels[2]) else 0)
  skull_begins[hole] <- skull_ends[hole] <- fluid_ends[hole]
  met <- skin > 0 & brain > 0
  only <- function(values) ifelse(met, values, NA)
  list(
    scalp = only(skin), skin = only(pmax(0, skin - skull_ends)), skull = only(skull_ends - skull_begins),
    fluid = if (labels[2] > 0) only(skull_begins - brain) else ifelse(met, 0, NA)
  )
}

# How far from a centre rays (unit vectors, a row each) leave the tissue of a label for good, in mm.
tv_tissue_edge <- function(volume, label, centre, rays) {
  distance <- seq(0.5, 200, by = 0.5)
  edge <- rep(1, nrow(rays))
  for (far in distance) edge[tv_labels_at(volume, sweep(far * rays, 2, centre, "+")) == label] <- far
  edge
}

# The places of a grid, "spacing" mm apart in the world, at least "margin" mm within the tissue of a label.
tv_tissue_grid <- function(volume, label, spacing, margin) {
  voxels <- which(volume$data == label, arr.ind = TRUE)
  corners <- as.matrix(expand.grid(range(voxels[, 1]), range(voxels[, 2]), range(voxels[, 3]))) - 1
  ends <- apply(cbind(corners, 1) %*% t(volume$affine), 2, range)
  steps <- lapply(1:3, function(axis) seq(ceiling(ends[1, axis] / spacing), floor(ends[2, axis] / spacing)) * spacing)
  grid <- as.matrix(expand.grid(x = steps[[1]], y = steps[[2]], z = steps[[3]]))
  for (shift in c(list(c(0, 0, 0)), if (margin > 0) asplit(margin * tv_icosphere(1)$points, 1))) {
    grid <- grid[tv_labels_at(volume, sweep(grid, 2, shift, "+")) == label, , drop = FALSE]
  }
  grid
}

# The label of the voxel in which each place of the world (a row each) lies; 0 outside of the volume.
tv_labels_at <- function(volume, places) {
  at <- round(tv_move_points(places, solve(volume$affine))) + 1
  inside <- rowSums(at >= 1 & at <= rep(volume$dim, each = nrow(at))) == 3
  found <- numeric(nrow(at))
  found[inside] <- volume$data[at[inside, , drop = FALSE]]
  found
}
