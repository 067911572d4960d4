# Finds the brain in a head: a balloon grows from the middle until the tissue turns dark (Smith's method of
# 2002). Lengths are in mm.

# The brain as a mask on the volume's grid. "threshold" says how dark its border is, from the background (0) to
# the tissue within (1): higher values make the brain smaller.
tv_find_brain <- function(volume, threshold = 0.5) {
  if (!all(is.finite(volume$data))) volume$data[!is.finite(volume$data)] <- 0
  # A balloon needs no fine voxels, and their means have less noise.
  head <- tv_to_ras(tv_coarser(volume, pmax(1, round(1.5 / volume$spacing))))
  found <- find_head(head)
  ball <- tv_icosphere(3)
  points <- sweep(ball$points * found$radius / 2, 2, found$centre, "+")
  # First a stiff skin, which does not slip out through the eyes' nerves or where the skull looks thin. A
  # threshold far from the middle would let it burst or collapse, so here it counts for a quarter.
  points <- inflate(head, found, ball, points, 0.5 + (threshold - 0.5) / 4, 300, c(20, 50))
  finer <- divide(ball, points)
  points <- inflate(head, found, finer, finer$points, threshold, 40, c(5, 15))

  place <- solve(volume$affine, head$affine) %*% rbind(t(points) / head$spacing, 1)
  solid(t(place[1:3, ]), finer$faces, volume$dim)
}

# Which of two volumes shows the whole head where the other shows the brain alone: 1 or 2, else 0.
tv_whole_head <- function(volumes) {
  # In CT the skull is bright, and whether it is there can't be told by a dark layer.
  if (any(vapply(volumes, function(volume) isTRUE(min(volume$data, na.rm = TRUE) < -500), NA))) return(0)
  # What is nearly empty shows neither.
  shown <- vapply(volumes, function(volume) tryCatch(skull_shown(volume), tv_failure = function(problem) NA_real_), 0)
  if (isTRUE(max(shown) > 0.6 && min(shown) < 0.2)) which.max(shown) else 0
}

# How far a volume shows a skull, from 0 to 1: in how many directions upwards a dark layer lies between the outermost tissue
# and what is within.
skull_shown <- function(volume) {
  if (!all(is.finite(volume$data))) volume$data[!is.finite(volume$data)] <- 0
  head <- tv_to_ras(tv_coarser(volume, pmax(1, round(1.5 / volume$spacing))))
  found <- find_head(head)
  towards <- tv_icosphere(2)$points
  towards <- towards[towards[, 3] > 0, ]
  steps <- seq(2.5 * found$radius, 0, by = -found$unit)
  along <- vapply(steps, function(away) {
    at <- round(sweep(sweep(away * towards, 2, found$centre, "+"), 2, head$spacing, "/")) + 1
    inside <- rowSums(at < 1 | at > rep(head$dim, each = nrow(at))) == 0
    values <- rep(found$low, nrow(at))
    values[inside] <- head$data[at[inside, , drop = FALSE]]
    values - found$low
  }, numeric(nrow(towards)))
  mean(apply(along, 1, function(values) {
    first <- which(values > 2 * (found$cut - found$low))[1]
    if (is.na(first) || first + 40 > length(values)) return(NA)
    values <- values[first + 0:40]
    dark <- which.min(values[1:25])
    dark > 1 && values[dark] < 0.4 * min(max(values[1:dark]), max(values[dark:41]))
  }), na.rm = TRUE)
}

# The intensities, and where the brain is about. Lengths that follow are for a head of 90 mm radius: "unit"
# turns them into this one's.
find_head <- function(head) {
  limits <- stats::quantile(head$data, c(0.02, 0.98), names = FALSE)
  low <- limits[1]
  high <- limits[2]
  if (high <= low) {
    tv_fail(
      "“", basename(head$path), "” está quase todo vazio e não mostra uma cabeça. Escolha o volume anatômico."
    )
  }
  cut <- low + 0.1 * (high - low)
  tissue <- which(head$data > cut)
  place <- (arrayInd(tissue, head$dim) - 1) * rep(head$spacing, each = length(tissue))
  # What lies further below the crown is neck and would pull the centre down.
  top <- stats::quantile(place[, 3], 0.999, names = FALSE)
  upper <- place[, 3] > top - 150
  place <- place[upper, ]
  weight <- pmin(head$data[tissue[upper]], high) - low
  centre <- colSums(place * weight) / sum(weight)
  radius <- (3 / (4 * pi) * nrow(place) * prod(head$spacing))^(1 / 3)
  near <- rowSums(sweep(place, 2, centre)^2) < radius^2
  list(
    low = low, cut = cut, centre = centre, radius = radius, unit = radius / 90,
    middle = stats::median(head$data[tissue[upper]][near])
  )
}

# Moves every point of the surface, round after round: towards the middle of its neighbours, and outwards
# while the tissue beneath it stays bright. Bends tighter than the first of "radii" are smoothed away, bends
# wider than the second stay.
inflate <- function(head, found, mesh, points, threshold, rounds, radii) {
  size <- head$dim
  step <- c(1, cumprod(size))[1:3]
  bends <- 1 / (radii * found$unit)
  for (round in seq_len(rounds)) {
    normal <- normals(mesh, points)
    edge <- mean(sqrt(rowSums((points[mesh$edges[, 1], ] - points[mesh$edges[, 2], ])^2)))
    away <- sum_of(points, mesh$neighbours) / mesh$count - points
    out <- rowSums(away * normal)

    lowest <- rep(found$middle, nrow(points))
    highest <- rep(found$cut, nrow(points))
    for (depth in 0:20) {
      at <- 1
      for (axis in 1:3) {
        voxel <- round((points[, axis] - depth * found$unit * normal[, axis]) / head$spacing[axis])
        at <- at + pmin(pmax(voxel, 0), size[axis] - 1) * step[axis]
      }
      value <- head$data[at]
      lowest <- pmin(lowest, value)
      if (depth <= 10) highest <- pmax(highest, value)
    }
    lowest <- pmax(lowest, found$low)
    highest <- pmin(highest, found$middle)
    border <- found$low + threshold * (highest - found$low)
    push <- 0.1 * edge * (lowest - border) / (highest - found$low)

    smooth <- (1 + tanh(6 * (2 * abs(out) / edge^2 - mean(bends)) / (bends[1] - bends[2]))) / 2
    points <- points + (away - out * normal) / 2 + (smooth * out + push) * normal
  }
  points
}

# A ball of triangles: an icosahedron, divided "times" times, with its points at distance 1. Gives points, faces
# and, for each point, its neighbours and their count; a neighbour past the last point is none.
tv_icosphere <- function(times) {
  golden <- (1 + sqrt(5)) / 2
  points <- rbind(
    c(-1, golden, 0), c(1, golden, 0), c(-1, -golden, 0), c(1, -golden, 0),
    c(0, -1, golden), c(0, 1, golden), c(0, -1, -golden), c(0, 1, -golden),
    c(golden, 0, -1), c(golden, 0, 1), c(-golden, 0, -1), c(-golden, 0, 1)
  )
  faces <- matrix(c(
    1, 12, 6, 1, 6, 2, 1, 2, 8, 1, 8, 11, 1, 11, 12, 2, 6, 10, 6, 12, 5, 12, 11, 3, 11, 8, 7, 8, 2, 9,
    4, 10, 5, 4, 5, 3, 4, 3, 7, 4, 7, 9, 4, 9, 10, 5, 10, 6, 3, 5, 12, 7, 3, 11, 9, 7, 8, 10, 9, 2
  ), ncol = 3, byrow = TRUE)
  ball <- mesh_of(faces, points)
  for (i in seq_len(times)) ball <- divide(ball, ball$points)
  ball$points <- ball$points / sqrt(rowSums(ball$points^2))
  ball
}

# Each triangle as four, with new points in the middle of the edges.
divide <- function(mesh, points) {
  edges <- mesh$edges[mesh$edges[, 1] < mesh$edges[, 2], ]
  count <- nrow(points)
  middle <- function(a, b) {
    count + match(pmin(a, b) * count + pmax(a, b), edges[, 1] * count + edges[, 2])
  }
  a <- mesh$faces[, 1]
  b <- mesh$faces[, 2]
  c <- mesh$faces[, 3]
  ab <- middle(a, b)
  bc <- middle(b, c)
  ca <- middle(c, a)
  faces <- rbind(cbind(a, ab, ca), cbind(b, bc, ab), cbind(c, ca, bc), cbind(ab, bc, ca))
  mesh_of(unname(faces), rbind(points, (points[edges[, 1], ] + points[edges[, 2], ]) / 2))
}

# The triangles with what lies around each point: up to six neighbours and triangles.
mesh_of <- function(faces, points) {
  edges <- rbind(faces[, 1:2], faces[, 2:3], faces[, c(3, 1)])
  order <- order(edges[, 1])
  count <- tabulate(edges[, 1], nrow(points))
  cell <- cbind(edges[order, 1], sequence(count))
  neighbours <- matrix(nrow(points) + 1, nrow(points), 6)
  neighbours[cell] <- edges[order, 2]
  around <- matrix(nrow(faces) + 1, nrow(points), 6)
  around[cell] <- rep(seq_len(nrow(faces)), 3)[order]
  list(faces = faces, points = points, edges = edges, neighbours = neighbours, around = around, count = count)
}

# The rows named in each row of "which", added up; a row past the end counts nothing.
sum_of <- function(rows, which) {
  rows <- rbind(rows, 0)
  total <- 0
  for (k in seq_len(ncol(which))) total <- total + rows[which[, k], ]
  total
}

normals <- function(mesh, points) {
  a <- points[mesh$faces[, 1], ]
  b <- points[mesh$faces[, 2], ] - a
  c <- points[mesh$faces[, 3], ] - a
  cross <- b[, c(2, 3, 1)] * c[, c(3, 1, 2)] - b[, c(3, 1, 2)] * c[, c(2, 3, 1)]
  normal <- sum_of(cross, mesh$around)
  normal / pmax(sqrt(rowSums(normal^2)), 1e-9)
}

# The voxels whose centre a closed surface surrounds, in a volume of "size"; points are in voxels from 0.
solid <- function(points, faces, size) {
  # No voxel's centre lies exactly on an edge between triangles.
  points <- points + rep(c(0, 1.234e-5, 2.345e-5), each = nrow(points))
  a <- points[faces[, 1], ]
  b <- points[faces[, 2], ]
  c <- points[faces[, 3], ]
  # Rows of voxels along x that may pass through each triangle.
  from <- pmax(ceiling(pmin(a, b, c)), 0)
  to <- pmin(floor(pmax(a, b, c)), rep(size - 1, each = nrow(a)))
  across <- pmax(to - from + 1, 0)
  rows <- across[, 2] * across[, 3]
  face <- rep(seq_along(rows), rows)
  k <- sequence(rows) - 1
  y <- from[face, 2] + k %% across[face, 2]
  z <- from[face, 3] + k %/% across[face, 2]

  # Where within the triangle the row passes, and there its x.
  area <- (b[, 2] - a[, 2]) * (c[, 3] - a[, 3]) - (c[, 2] - a[, 2]) * (b[, 3] - a[, 3])
  to_b <- ((y - a[face, 2]) * (c - a)[face, 3] - (c - a)[face, 2] * (z - a[face, 3])) / area[face]
  to_c <- ((b - a)[face, 2] * (z - a[face, 3]) - (y - a[face, 2]) * (b - a)[face, 3]) / area[face]
  hit <- which(to_b >= 0 & to_c >= 0 & to_b + to_c <= 1)
  face <- face[hit]
  x <- a[face, 1] + to_b[hit] * (b - a)[face, 1] + to_c[hit] * (c - a)[face, 1]

  # Going along x, one side of the surface opens the solid and the other closes it.
  at <- pmin(pmax(ceiling(x), 0), size[1]) + size[1] * (y[hit] + size[2] * z[hit]) + 1
  opens <- area[face] < 0
  voxels <- prod(size)
  array(cumsum(tabulate(at[opens], voxels) - tabulate(at[!opens], voxels)) != 0, size)
}

# Leaves a brain that was found in a head: its size, the volume without the rest, the mask, and its outline on as many slices as
# the parameter n_cortes says. "advice" tells what to do when it looks too small ("low") or too large ("high"); "maker" is the
# word by which the mask's name tells what drew it.
tv_save_brain <- function(volume, mask, advice, maker = "encefalo") {
  millilitres <- sum(mask) * prod(volume$spacing) / 1000
  tv_metric("Volume do encéfalo", millilitres, "mL", "Com os ventrículos e o liquor dos sulcos.")
  if (millilitres < 700 || millilitres > 2200) {
    tv_warn(
      "O encéfalo encontrado tem ", tv_number(millilitres), " mL, fora do usual em adultos. Confira o contorno e, se preciso, ",
      advice[[if (millilitres < 700) "low" else "high"]], "."
    )
  }

  tv_progress(60, "Gravando")
  brain <- volume$data
  brain[!mask] <- 0L
  tv_save_nifti("Encéfalo", brain, tv_derived_name(volume$path, "encefalo"), volume, over = NA)
  tv_save_nifti("Máscara do encéfalo", mask, tv_mask_name(volume$path, maker), volume)

  tv_progress(80, "Desenhando")
  tv_plot("Contorno do encéfalo em cortes axiais", height = 6, {
    tv_draw_slices(volume, n = tv_param("n_cortes"), overlay = mask + 0L, outline = TRUE, colours = tv_palette(2)[2])
  })
}
