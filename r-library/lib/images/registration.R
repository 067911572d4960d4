# How one volume lies over another, whatever their contrasts: in the place where the intensity of one tells
# most about the other's (normalised mutual information, Studholme et al. 1999), searched from coarse to fine.

# Gives the transform from the moving volume's world to the reference's ("matrix"), how much the volumes tell
# of each other there and where their headers put them ("similarity" and "before"; 1 is nothing, 2
# everything), how far the tissue moved on average ("moved", mm), and the share of the smaller volume that
# lies within the other ("overlap"). Kinds: rigido, afim. The same volumes give the same numbers. "told" hears
# how far the work is, from 0 to 1.
#
# An affine transform would blow a brain up to the size of a head with its skull. There the head's own brain is aligned, and then
# what both show within the other's.
tv_register <- function(reference, moving, kind = "rigido", told = function(share) NULL) {
  whole <- if (kind == "afim") tv_whole_head(list(reference, moving)) else 0
  if (whole == 0) return(register(list(reference, moving), kind, told))
  volumes <- list(reference, moving)
  head <- volumes[[whole]]
  volumes[[whole]]$data[!tv_find_brain(head)] <- min(head$data, na.rm = TRUE)
  found <- register(volumes, kind, told)
  alone <- volumes[[3 - whole]]
  tv_warn_first(
    "“", basename(head$path), "” mostra a cabeça com o crânio, e “", basename(alone$path), "” só o encéfalo. O alinhamento usou ",
    "só o encéfalo que achou na primeira. Confira o mosaico, ou extraia antes o encéfalo e use-o aqui."
  )
  towards <- if (whole == 1) found$matrix else solve(found$matrix)
  towards <- align_within(alone, head, towards)
  found$matrix <- if (whole == 1) towards else solve(towards)
  found
}

# Improves an affine transform that leads from a brain's world to that of a head, by what both show in and just around the brain.
align_within <- function(brain, head, world) {
  before <- options(matprod = "internal")
  on.exit(options(before))
  volumes <- list(with_tissue(brain), with_tissue(head))
  inside <- tv_dilate(tv_fill_holes(brain$data > tv_otsu(brain$data[is.finite(brain$data)]) & is.finite(brain$data)), 2)
  motions <- motions(volumes[[1]]$size / 2, "afim")
  pair_of <- function(mm, count) {
    pair <- prepare_pair(lapply(volumes, in_voxels_of, mm), count)
    at <- pair$places %*% t(solve(brain$affine, shift_by(pair$centre)))
    kept <- tv_between(inside + 0, at[, 1], at[, 2], at[, 3], "vizinho") > 0
    pair$places <- pair$places[kept, ]
    pair$bars <- pair$bars[kept]
    pair
  }
  # A brain is nearly as high as wide: rolled to the other side its outline fits as well, and only what is within tells.
  middle <- volumes[[1]]$middle
  starts <- c(list(world), lapply(turns(pi / 8), function(turn) world %*% shift_by(middle) %*% turn %*% shift_by(-middle)))
  mm <- volumes[[1]]$size / 48
  pair <- pair_of(mm, 4e4)
  found <- lapply(starts, function(start) climb(pair, place_of(pair, start), motions, mm))
  similarity <- vapply(found, `[[`, 0, "similarity")
  worlds <- lapply(found, function(each) world_of(pair, each$place))
  world <- worlds[[which.max(similarity)]]
  away <- vapply(worlds, function(other) {
    mean(sqrt(rowSums((pair$places %*% t((other - world) %*% shift_by(pair$centre)))[, 1:3]^2)))
  }, 0)
  # Elsewhere volumes that fit lose 3 % or more.
  if (any(away > 5 & similarity - 1 > 0.98 * (max(similarity) - 1))) {
    tv_warn_first(
      "“", basename(brain$path), "” e “", basename(head$path), "” podem estar mal alinhados: com o encéfalo girado de outro modo eles ",
      "combinam quase tão bem. Só use o resultado se no mosaico os sulcos e os ventrículos de um continuam nos do outro."
    )
  }
  for (mm in volumes[[1]]$size / c(48, 96)) {
    pair <- pair_of(mm, 2e5)
    world <- world_of(pair, climb(pair, place_of(pair, world), motions, mm)$place)
  }
  world
}

register <- function(volumes, kind, told) {
  reference <- volumes[[1]]
  moving <- volumes[[2]]
  # The matrices are long and thin: the threads of a fast BLAS would cost more than they bring.
  before <- options(matprod = "internal")
  on.exit(options(before))
  volumes <- list(with_tissue(reference), with_tissue(moving))
  # Places are chosen within the smaller one, so that most of them lie in both.
  turned <- volumes[[2]]$extent < volumes[[1]]$extent
  if (turned) volumes <- rev(volumes)
  size <- volumes[[1]]$size
  told(0.1)

  # Voxels of some 2, 4 and 8 mm for a human head, and as many places as their noise asks for.
  steps <- size / c(96, 48, 24)
  fine <- lapply(volumes, in_voxels_of, steps[1])
  middle <- lapply(fine, in_voxels_of, steps[2])
  coarse <- lapply(middle, in_voxels_of, steps[3])
  told(0.3)

  rigid <- motions(size / 2, "rigido")
  wanted <- motions(size / 2, kind)
  first <- prepare_pair(coarse, 1e4)
  second <- prepare_pair(middle, 6e4)
  starts <- best_of(first, lapply(first_guesses(volumes), place_of, pair = first))
  found <- lapply(seq_along(starts), function(i) {
    place <- climb(first, climb(first, starts[[i]], rigid, steps[3])$place, wanted, steps[3])$place
    told(0.3 + 0.3 * i / length(starts))
    climb(second, place_of(second, world_of(first, place)), wanted, steps[2])
  })
  found <- found[[which.max(vapply(found, `[[`, 0, "similarity"))]]
  world <- world_of(second, found$place)

  pair <- prepare_pair(fine, 6e5)
  found <- climb(pair, place_of(pair, world), wanted, steps[1])
  world <- world_of(pair, found$place)
  told(1)
  judge(found, reference, moving)
  away <- pair$places %*% t((world - diag(4)) %*% shift_by(pair$centre))
  list(
    matrix = if (turned) world else solve(world),
    similarity = found$similarity,
    before = compare(pair, place_of(pair, diag(4)))$similarity,
    moved = mean(sqrt(rowSums(away[, 1:3]^2))),
    overlap = found$overlap
  )
}

# Stops when the volumes have nothing in common; says when the result deserves a second look. Pure noise
# reaches a similarity of 1.001, a T1 and a T2 of one head 1.1 or more.
judge <- function(found, reference, moving) {
  names <- paste0("“", basename(moving$path), "” e “", basename(reference$path), "”")
  if (found$similarity < 1.005) {
    tv_fail(
      "Nenhuma posição faz ", names, " concordarem: não parecem mostrar a mesma região. Confira se são os ",
      "arquivos certos e se não estão vazios ou tomados por ruído."
    )
  }
  if (found$similarity < 1.03 || found$overlap < 0.3) {
    tv_warn(
      "O alinhamento entre ", names, " é incerto: ", if (found$overlap < 0.3) {
        "os volumes têm pouca região em comum."
      } else {
        "as intensidades de um dizem pouco sobre as do outro."
      }, " Confira o mosaico antes de usar o resultado."
    )
  }
}

# --- Volumes ---

# The volume with where its tissue lies: box (first and last voxel along each axis, from zero), middle
# (world), size and extent (mm, mm³).
with_tissue <- function(volume) {
  data <- volume$data
  if (any(volume$dim < 4)) {
    tv_fail(
      "“", basename(volume$path),
      "” tem menos de 4 cortes numa das direções, pouco para um registro. Escolha um volume com mais cortes."
    )
  }
  if (is.double(data) && !all(is.finite(range(data)))) {
    volume$data[!is.finite(data)] <- min(data[is.finite(data)], Inf)
    data <- volume$data
  }
  some <- lapply(volume$dim, function(n) unique(round(seq(1, n, length.out = min(n, 64)))))
  sample <- data[some[[1]], some[[2]], some[[3]]]
  if (!isTRUE(min(sample) < max(sample))) {
    tv_fail(
      "Todos os voxels de “", basename(volume$path), "” têm o mesmo valor: não há o que alinhar. ",
      "Exporte ou baixe o arquivo de novo."
    )
  }
  tissue <- sample > tv_otsu(as.vector(sample))
  volume$box <- vapply(1:3, function(axis) range(some[[axis]][apply(tissue, axis, any)]) - 1, c(0, 0))
  volume$middle <- drop(volume$affine %*% c(vapply(1:3, function(axis) {
    weighted.mean(some[[axis]] - 1, apply(tissue, axis, sum))
  }, 0), 1))[1:3]
  sides <- (volume$box[2, ] - volume$box[1, ] + 1) * volume$spacing
  volume$size <- max(sides)
  volume$extent <- prod(sides)
  volume
}

in_voxels_of <- function(volume, mm) {
  # A thin volume keeps at least four slices.
  factor <- pmax(1, pmin(round(mm / volume$spacing), volume$dim %/% 4))
  coarse <- tv_coarser(volume, factor)
  coarse$box <- t(t(volume$box) / factor)
  coarse
}

# --- Comparing ---

BARS <- 32
FINE <- 8 * BARS

# How much of a value counts for each bar: neighbouring bars share it, so that a small move changes the
# histogram a little.
SHARES <- local({
  shares <- exp(-0.5 * (outer((seq_len(FINE) - 0.5) / FINE * BARS, seq_len(BARS) - 0.5, "-") / 0.7)^2)
  shares / rowSums(shares)
})

# Places spread evenly through the first volume's tissue and its surroundings ("places", mm from their
# centre), the bar of its intensity at each, and the second volume in parts of bars.
prepare_pair <- function(volumes, count) {
  fixed <- volumes[[1]]
  low <- pmax(0, fixed$box[1, ] - 2)
  high <- pmin(fixed$dim - 1.001, fixed$box[2, ] + 2)
  # Multiples of these fractions fill a box evenly and never line up with its voxels (the R3 sequence).
  voxels <- t(low + (outer(1.2207440846057596^-(1:3), seq_len(count)) %% 1) * (high - low))
  places <- cbind(voxels, 1) %*% t(fixed$affine)
  centre <- colMeans(places)[1:3]
  moving <- in_parts(volumes[[2]]$data, volumes[[2]]$data, FINE)
  dim(moving) <- volumes[[2]]$dim
  list(
    places = places %*% t(shift_by(-centre)), centre = centre,
    bars = as.integer(in_parts(intensities_at(fixed$data, voxels)$value, fixed$data, BARS)) + 1L,
    moving = moving, affine = volumes[[2]]$affine
  )
}

# Intensities from 0 to just below "parts"; the few extreme ones share the ends.
in_parts <- function(values, data, parts) {
  some <- data[seq(1, length(data), length.out = min(length(data), 1e5))]
  limits <- stats::quantile(some, c(0.001, 0.999), names = FALSE)
  if (limits[1] == limits[2]) limits <- range(data)
  pmin.int(pmax.int((values - limits[1]) / diff(limits), 0), 1) * (parts - 0.001)
}

# Between the eight voxels around each place: the intensity and how it changes along each voxel axis.
intensities_at <- function(data, voxels) {
  across <- dim(data)[1]
  layer <- across * dim(data)[2]
  corner <- as.integer(voxels)
  part <- voxels - corner
  count <- nrow(voxels)
  x <- part[seq_len(count)]
  y <- part[count + seq_len(count)]
  z <- part[2 * count + seq_len(count)]
  at <- corner[seq_len(count)] + across * corner[count + seq_len(count)] +
    layer * corner[2 * count + seq_len(count)] + 1L
  side <- function(at) {
    near <- data[at]
    far <- data[at + across]
    rise_near <- data[at + 1L] - near
    rise_far <- data[at + (across + 1L)] - far
    near <- near + x * rise_near
    rise <- far + x * rise_far - near
    list(value = near + y * rise, x = rise_near + y * (rise_far - rise_near), y = rise)
  }
  low <- side(at)
  high <- side(at + layer)
  rise <- high$value - low$value
  list(
    value = low$value + z * rise,
    slope = cbind(low$x + z * (high$x - low$x), low$y + z * (high$y - low$y), rise)
  )
}

# The similarity when "place" leads from the pair's places to the voxels of the second volume, the share of
# places that find a voxel there, and how the similarity rises with each number of the matrix.
compare <- function(pair, place) {
  voxels <- tcrossprod(pair$places, place[1:3, ])
  last <- dim(pair$moving) - 1
  inside <- which(
    voxels[, 1] >= 0 & voxels[, 1] < last[1] & voxels[, 2] >= 0 & voxels[, 2] < last[2] & voxels[, 3] >= 0 &
      voxels[, 3] < last[3]
  )
  count <- length(inside)
  overlap <- count / nrow(voxels)
  if (overlap < 0.02) return(list(similarity = 1, overlap = overlap, rise = matrix(0, 3, 4)))
  found <- intensities_at(pair$moving, voxels[inside, ])

  cell <- pair$bars[inside] + BARS * as.integer(found$value)
  together <- matrix(tabulate(cell, BARS * FINE), BARS) %*% SHARES / count + 1e-12
  one <- rowSums(together)
  other <- colSums(together)
  entropy <- -sum(together * log(together))
  apart <- -sum(one * log(one)) - sum(other * log(other))
  # What a little more in each cell of the histogram adds to the similarity, and so what a voxel adds when its
  # intensity grows by one part.
  gain <- (apart * (1 + log(together)) - entropy * outer(1 + log(one), 1 + log(other), `+`)) / entropy^2
  gain <- tcrossprod(gain, SHARES)
  gain <- cbind(gain[, -1] - gain[, -FINE], 0)[cell] / count
  list(
    similarity = apart / entropy, overlap = overlap,
    rise = crossprod(found$slope * gain, pair$places[inside, ])
  )
}

# --- Searching ---

# Where the headers put the volumes, where their tissue's middles meet, and there turned by 30° each way.
first_guesses <- function(volumes) {
  from <- shift_by(-volumes[[1]]$middle)
  to <- shift_by(volumes[[2]]$middle)
  c(list(diag(4), to %*% from), lapply(turns(pi / 6), function(turn) to %*% turn %*% from))
}

# Turns by an angle each way about each axis.
turns <- function(angle) {
  lapply(list(2:3, 3:2, c(1, 3), c(3, 1), 1:2, 2:1), function(axes) {
    replace(diag(4), as.matrix(expand.grid(axes, axes)), c(cos(angle), sin(angle), -sin(angle), cos(angle)))
  })
}

# The two guesses that turn nothing, and the best three others. Where little overlaps, similarity is chance.
best_of <- function(pair, places) {
  found <- lapply(places, function(place) compare(pair, place))
  overlap <- vapply(found, `[[`, 0, "overlap")
  similarity <- vapply(found, `[[`, 0, "similarity")
  places[order(seq_along(places) > 2, overlap < max(overlap) / 2, -similarity)[1:5]]
}

# The motions that a place may make, each as a matrix of 12 numbers (a column per motion) that moves what lies
# "radius" mm from the centre by 1 mm.
motions <- function(radius, kind) {
  if (kind == "afim") return(diag(c(rep(1 / radius, 9), 1, 1, 1)))
  turns <- matrix(0, 9, 3)
  turns[cbind(c(6, 8, 7, 3, 2, 4), c(1, 1, 2, 2, 3, 3))] <- c(1, -1, 1, -1, 1, -1) / radius
  rbind(cbind(turns, matrix(0, 9, 3)), cbind(matrix(0, 3, 3), diag(3)))
}

# Climbs to the nearest place of greatest similarity, by a quasi-Newton method (BFGS). It begins with the
# curvature that the second volume's edges suggest, which saves most of the steps. "mm" is the voxel size.
climb <- function(pair, place, motions, mm) {
  rigid <- ncol(motions) == 6
  moved <- function(step) {
    motion <- matrix(motions %*% step, 3)
    turn <- diag(3) + motion[, 1:3]
    if (rigid) turn <- with(svd(turn), tcrossprod(u, v))
    place %*% rbind(cbind(turn, motion[, 4]), c(0, 0, 0, 1))
  }
  look <- function(place) {
    found <- compare(pair, place)
    found$place <- place
    found$slope <- drop(crossprod(motions, as.vector(crossprod(place[1:3, 1:3], found$rise))))
    found
  }
  now <- look(place)
  inverse <- solve(edges(pair, place, motions))
  scaled <- FALSE
  for (round in 1:50) {
    step <- drop(inverse %*% now$slope)
    far <- sqrt(sum(step^2))
    if (far == 0) break
    step <- step * if (scaled) min(1, 4 * mm / far) else mm / 2 / far
    repeat {
      new <- look(moved(step))
      if (new$similarity > now$similarity || sqrt(sum(step^2)) < mm / 400) break
      step <- step / 3
    }
    if (new$similarity <= now$similarity) break
    bend <- now$slope - new$slope
    along <- sum(step * bend)
    if (along > 0) {
      if (!scaled) inverse <- inverse * along / sum(bend * (inverse %*% bend))
      scaled <- TRUE
      turned <- drop(inverse %*% bend)
      inverse <- inverse + (1 + sum(bend * turned) / along) * outer(step, step) / along -
        (outer(turned, step) + outer(step, turned)) / along
    }
    gain <- new$similarity - now$similarity
    place <- new$place
    now <- new
    if (gain < 1e-6 || sqrt(sum(step^2)) < mm / 200) break
  }
  now
}

# How strongly each motion, and each two together, change the intensities.
edges <- function(pair, place, motions) {
  some <- pair$places[seq(1, nrow(pair$places), length.out = 1e4), ]
  voxels <- tcrossprod(some, place[1:3, ])
  voxels <- pmax(pmin(voxels, rep(dim(pair$moving) - 1.001, each = nrow(voxels))), 0)
  slope <- intensities_at(pair$moving, voxels)$slope %*% place[1:3, 1:3]
  change <- cbind(slope * some[, 1], slope * some[, 2], slope * some[, 3], slope) %*% motions
  strength <- crossprod(change)
  strength + diag(1e-3 * mean(diag(strength)) + 1e-9, ncol(strength))
}

# Between the two forms of a place: from world to world, and from the pair's places to voxels.
place_of <- function(pair, world) solve(pair$affine, world %*% shift_by(pair$centre))
world_of <- function(pair, place) pair$affine %*% place %*% shift_by(-pair$centre)

shift_by <- function(mm) replace(diag(4), cbind(1:3, 4), mm)
