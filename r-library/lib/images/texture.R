# Texture as the Image Biomarker Standardisation Initiative defines it (arXiv:1612.07003). Grey levels are an
# array x, y, z of whole numbers from 1, and 0 outside the region.

# How often two levels lie side by side: a symmetric matrix of counts. "shift" leads from a voxel to its
# neighbour.
tv_cooccurrences <- function(levels, shift, count = max(levels)) {
  room <- surrounded(levels, max(abs(shift)))
  near <- room$levels[room$at + sum(shift * room$step)]
  both <- near > 0
  pairs <- matrix(tabulate(room$levels[room$at[both]] + count * (near[both] - 1), count^2), count)
  pairs + t(pairs)
}

# How many runs of one level there are along a direction: a row for each level and length, with its count "n".
tv_runs <- function(levels, shift) {
  room <- surrounded(levels)
  step <- sum(shift * room$step)
  own <- room$levels[room$at]
  place <- room$at[room$levels[room$at - step] != own]
  level <- room$levels[place]
  length <- rep(1, length(place))
  going <- seq_along(place)
  repeat {
    place <- place + step
    on <- room$levels[place] == level[going]
    going <- going[on]
    if (length(going) == 0) break
    place <- place[on]
    length[going] <- length[going] + 1
  }
  counted(level, length)
}

# How many zones of one level there are, whose voxels touch by faces, edges or corners: as tv_runs(), with the
# number of voxels as length.
tv_zones <- function(levels) {
  at <- which(levels > 0)
  found <- lapply(split(at, levels[at]), function(places) {
    index <- arrayInd(places, dim(levels))
    low <- apply(index, 2, min) - 1L
    mask <- array(FALSE, apply(index, 2, max) - low)
    mask[index - rep(low, each = nrow(index))] <- TRUE
    tabulate(tv_components(mask, 26))
  })
  counted(rep(as.numeric(names(found)), lengths(found)), unlist(found, use.names = FALSE))
}

# How far each level is from the mean of its neighbours: a row for each level, with the number of voxels "n"
# that have a neighbour and the sum "s" of the differences.
tv_neighbour_differences <- function(levels) {
  room <- surrounded(levels)
  total <- count <- 0
  for (shift in c(DIRECTIONS, lapply(DIRECTIONS, `-`))) {
    near <- room$levels[room$at + sum(shift * room$step)]
    total <- total + near
    count <- count + (near > 0)
  }
  own <- room$levels[room$at]
  some <- count > 0
  away <- abs(own[some] - total[some] / count[some])
  level <- sort(unique(own[some]))
  data.frame(
    level, n = tabulate(match(own[some], level), length(level)),
    s = as.vector(rowsum(away, match(own[some], level)))
  )
}

# The texture features of a region in 3-D: a row for each with family, code, aggregation and value. Pairs and
# runs are taken along 13 directions: the features' mean ("3D, averaged") and those of all together ("3D,
# merged").
tv_texture_features <- function(levels) {
  count <- max(levels)
  room <- surrounded(levels)
  voxels <- length(room$at)
  pairs <- lapply(DIRECTIONS, function(shift) tv_cooccurrences(room, shift, count))
  runs <- lapply(DIRECTIONS, function(shift) tv_runs(room, shift))
  together <- do.call(rbind, runs)
  rbind(
    rows("glcm", "3D, averaged", mean_of(lapply(Filter(any, pairs), tv_cooccurrence_features))),
    rows("glcm", "3D, merged", tv_cooccurrence_features(Reduce(`+`, pairs))),
    rows("glrlm", "3D, averaged", mean_of(lapply(runs, length_features, voxels, RUN_CODES))),
    rows("glrlm", "3D, merged", length_features(together, voxels * length(runs), RUN_CODES)),
    rows("glszm", "3D", length_features(tv_zones(levels), voxels, ZONE_CODES)),
    rows("ngtdm", "3D", difference_features(tv_neighbour_differences(room)))
  )
}

# The 18 statistics of a region's intensities, as they are, by their codes.
tv_intensity_features <- function(values) {
  centre <- mean(values)
  moment <- function(power) mean((values - centre)^power)
  quantiles <- stats::quantile(values, c(0.1, 0.25, 0.5, 0.75, 0.9), names = FALSE)
  robust <- values[values >= quantiles[1] & values <= quantiles[5]]
  varies <- moment(2) > 0
  c(
    Q4LE = centre, ECT3 = moment(2), KE2A = if (varies) moment(3) / moment(2)^1.5 else 0,
    IPH6 = if (varies) moment(4) / moment(2)^2 - 3 else 0, Y12H = quantiles[3], `1GSF` = min(values),
    QG58 = quantiles[1], `8DWT` = quantiles[5], `84IY` = max(values), SALO = quantiles[4] - quantiles[2],
    `2OJQ` = diff(range(values)), `4FUA` = mean(abs(values - centre)),
    `1128` = mean(abs(robust - mean(robust))), N72L = mean(abs(values - quantiles[3])),
    `7TET` = sqrt(moment(2)) / centre, `9S40` = (quantiles[4] - quantiles[2]) / (quantiles[4] + quantiles[2]),
    N8CA = sum(values^2), `5ZWQ` = sqrt(mean(values^2))
  )
}

# The 25 features of a matrix of counts from tv_cooccurrences(), by their codes.
tv_cooccurrence_features <- function(counts) {
  p <- counts / sum(counts)
  size <- nrow(p)
  i <- row(p)
  j <- col(p)
  apart <- abs(i - j)
  differences <- as.vector(rowsum(as.vector(p), as.vector(apart)))
  sums <- as.vector(rowsum(as.vector(p), as.vector(i + j)))
  k <- seq_along(differences) - 1
  l <- seq_along(sums) + 1
  margin <- rowSums(p)
  mean <- sum(i * p)
  variance <- sum((i - mean)^2 * p)
  spread <- function(values, weights) sum((values - sum(values * weights))^2 * weights)
  # Of two levels that lay side by side by chance.
  chance <- outer(margin, margin)
  known <- p > 0
  by_chance <- -sum(p[known] * log2(chance[known]))
  c(
    GYBY = max(p), `60VM` = mean, UR99 = variance, TU9B = entropy(p), TF7R = sum(k * differences),
    D3YU = spread(k, differences), NTRS = entropy(differences), ZGXS = sum(l * sums), OEEB = spread(l, sums),
    P6QZ = entropy(sums), `8ZQL` = sum(p^2), ACUI = sum(apart^2 * p), `8S9J` = sum(apart * p),
    IB1Z = sum(p / (1 + apart)), NDRX = sum(p / (1 + apart / size)), WF0Z = sum(p / (1 + apart^2)),
    `1QCO` = sum(p / (1 + apart^2 / size^2)), E8JP = sum(p[apart > 0] / apart[apart > 0]^2),
    # A region of one level is like itself everywhere.
    NI2N = if (variance > 0) (sum(i * j * p) - mean^2) / variance else 1, QWB0 = sum(i * j * p),
    DG8W = sum((i + j - 2 * mean)^2 * p), `7NFM` = sum((i + j - 2 * mean)^3 * p),
    AE86 = sum((i + j - 2 * mean)^4 * p),
    R8DG = if (variance > 0) (entropy(p) - by_chance) / entropy(margin) else 0,
    JN9H = sqrt(max(0, 1 - exp(-2 * (entropy(chance) - entropy(p)))))
  )
}

# One of each two opposite directions to the 26 neighbours.
DIRECTIONS <- {
  all <- as.matrix(expand.grid(-1:1, -1:1, -1:1))
  lapply(15:27, function(i) unname(all[i, ]))
}

RUN_CODES <- c(
  "22OV", "W4KF", "V3SW", "G3QZ", "HTZT", "GD3A", "IVPO", "3KUM", "R5YN", "OVBL", "W92Y", "IC23", "9ZK5",
  "8CE5", "SXLW", "HJ9O"
)
ZONE_CODES <- c(
  "", "48P8", "XMSY", "5GN9", "5RAI", "HW1V", "YH51", "J17V", "JNSA", "Y1RO", "4JP3", "VB3A", "P30P", "BYLV",
  "3NSA", "GU8N"
)

# Of runs or zones: which levels and which lengths prevail, and how evenly.
length_features <- function(table, voxels, codes) {
  total <- sum(table$n)
  p <- table$n / total
  i <- table$level
  j <- table$length
  uneven <- function(by) sum(rowsum(table$n, by)^2) / total
  spread <- function(values) sum((values - sum(values * p))^2 * p)
  merged <- rowsum(p, i * 2^31 + j)
  stats::setNames(c(
    sum(p / j^2), sum(p * j^2), sum(p / i^2), sum(p * i^2), sum(p / (i * j)^2), sum(p * i^2 / j^2),
    sum(p * j^2 / i^2), sum(p * (i * j)^2), uneven(i), uneven(i) / total, uneven(j), uneven(j) / total,
    total / voxels, spread(i), spread(j), entropy(merged)
  ), codes)
}

difference_features <- function(table) {
  i <- table$level
  s <- table$s
  p <- table$n / sum(table$n)
  groups <- length(i)
  uneven <- sum(p * s)
  pair <- function(values) outer(values, values, `+`)
  apart <- abs(outer(i, i, `-`))
  busy <- sum(abs(outer(i * p, i * p, `-`)))
  c(
    # An even region has no difference to divide by; the standard sets 10^6 there.
    QCDE = if (uneven > 0) 1 / uneven else 1e6,
    `65HE` = if (groups > 1) {
      sum(outer(p, p) * apart^2) / (groups * (groups - 1)) * sum(s) / sum(table$n)
    } else {
      0
    },
    NQ30 = if (busy > 0) uneven / busy else 0,
    HDEZ = sum(apart * pair(p * s) / pair(p)) / sum(table$n),
    `1X9X` = if (sum(s) > 0) sum(pair(p) * apart^2) / sum(s) else 0
  )
}

# The part of the levels that holds the region, with so many empty voxels on all sides ("levels"); the region's
# places in it ("at") and what a step along each axis adds to a place ("step"). Made once, it serves for all
# directions.
surrounded <- function(levels, margin = 1) {
  if (is.list(levels)) return(levels)
  bounds <- tv_bounds(levels > 0)
  inner <- lapply(1:3, function(axis) bounds[1, axis]:bounds[2, axis])
  size <- lengths(inner) + 2 * margin
  wide <- array(0L, size)
  place <- lapply(inner, function(some) margin + seq_along(some))
  wide[place[[1]], place[[2]], place[[3]]] <- as.integer(levels[inner[[1]], inner[[2]], inner[[3]]])
  list(levels = wide, at = which(wide > 0L), step = c(1, cumprod(size))[1:3])
}

counted <- function(level, length) {
  key <- level * 2^31 + length
  first <- !duplicated(key)
  data.frame(
    level = level[first], length = length[first], n = tabulate(match(key, key[first]), sum(first))
  )
}

entropy <- function(p) {
  p <- p[p > 0]
  -sum(p * log2(p))
}

mean_of <- function(features) rowMeans(do.call(cbind, features))

rows <- function(family, aggregation, values) {
  data.frame(family, code = names(values), aggregation, value = unname(values), stringsAsFactors = FALSE)
}
