# Clusters and threshold-free enhancement of a map of statistics, on any graph: the places of the map are numbered from 1,
# and "pairs" (two columns) lists those that touch, each pair once. Places above and below zero never belong together.

# The pairs of voxels of a mask that touch by their faces (6), also by their edges (18) or also by their corners (26).
# Voxels are numbered in the order of which(mask).
tv_neighbours <- function(mask, connectivity = 26) {
  size <- dim(mask)
  inside <- which(mask)
  number <- integer(length(mask))
  number[inside] <- seq_along(inside)
  place <- arrayInd(inside, size)
  shifts <- as.matrix(expand.grid(-1:1, -1:1, -1:1))
  # The last half leads to voxels that come later.
  shifts <- shifts[15:27, ]
  shifts <- shifts[rowSums(abs(shifts)) <= c("6" = 1, "18" = 2, "26" = 3)[[as.character(connectivity)]], , drop = FALSE]
  do.call(rbind, lapply(seq_len(nrow(shifts)), function(i) {
    shift <- shifts[i, ]
    within <- rep(TRUE, length(inside))
    for (axis in which(shift != 0)) within <- within & place[, axis] != if (shift[axis] > 0) size[axis] else 1
    from <- which(within)
    to <- number[inside[from] + sum(shift * c(1, cumprod(size)[1:2]))]
    cbind(from, to)[to > 0, , drop = FALSE]
  }))
}

# What hangs together beyond a threshold, on either side of zero: the cluster of each place ("label", 0 outside), and by
# cluster its "extent" in places and its "mass", the sum of the statistic without its sign.
tv_clusters <- function(values, threshold, pairs) {
  side <- (values > threshold) - (values < -threshold)
  high <- which(side != 0)
  label <- integer(length(values))
  if (length(high) == 0) return(list(label = label, extent = numeric(0), mass = numeric(0)))
  from <- side[pairs[, 1]]
  joined <- which(from != 0 & from == side[pairs[, 2]])
  label[high] <- seq_along(high)
  part <- tv_join(length(high), label[pairs[joined, 1]], label[pairs[joined, 2]])
  part <- match(part, unique(part))
  label[high] <- part
  list(label = label, extent = tabulate(part), mass = as.vector(rowsum(abs(values[high]), part)))
}

# Threshold-free cluster enhancement (Smith and Nichols 2009): each place gets the sum, over "steps" heights up to the
# map's highest, of extent^e · height^h · step, with the extent of its cluster at that height. The sign stays.
tv_enhance <- function(values, pairs, e = 0.5, h = 2, steps = 100) {
  top <- max(abs(values))
  if (top == 0) return(values)
  step <- top / steps
  # The highest step that each place reaches, with its sign.
  level <- as.integer(sign(values) * floor(abs(values) / step + 1e-9))
  from <- level[pairs[, 1]]
  to <- level[pairs[, 2]]
  joined <- which((from > 0L & to > 0L) | (from < 0L & to < 0L))
  level <- abs(level)
  reached <- pmin(abs(from[joined]), abs(to[joined]))
  order <- joined[order(reached, method = "radix")]
  from <- pairs[order, 1]
  to <- pairs[order, 2]
  last <- cumsum(tabulate(reached, steps))
  # What a cluster of extent 1 gathers from the lowest height up to each one.
  gathered <- c(0, cumsum((seq_len(steps) * step)^h * step))

  # From the highest level down, clusters only grow. A cluster is known by one of its places, its head, which keeps what
  # was gathered since the place was alone; it is brought up to date only when the cluster changes. What joins another
  # cluster remembers how much more or less than the new head it had by then ("ahead").
  count <- length(values)
  head <- above <- seq_len(count)
  extent <- rep(1, count)
  own <- ahead <- numeric(count)
  since <- level
  number <- integer(count)
  for (k in steps:1) {
    some <- seq_len(last[k] - if (k > 1) last[k - 1] else 0) + if (k > 1) last[k - 1] else 0
    if (length(some) == 0) next
    ends <- c(from[some], to[some])
    found <- head[ends]
    repeat {
      further <- head[found]
      if (identical(further, found)) break
      found <- further
    }
    head[ends] <- found
    a <- found[seq_along(some)]
    b <- found[length(some) + seq_along(some)]
    apart <- which(a != b)
    if (length(apart) == 0) next
    a <- a[apart]
    b <- b[apart]
    met <- unique(c(a, b))
    number[met] <- seq_along(met)
    part <- tv_join(length(met), number[a], number[b])
    own[met] <- own[met] + extent[met]^e * (gathered[since[met] + 1] - gathered[k + 1])
    since[met] <- k
    gone <- which(part != seq_along(met))
    kept <- unique(part)
    extent[met[kept]] <- rowsum(extent[met], part, reorder = FALSE)
    ahead[met[gone]] <- own[met[gone]] - own[met[part[gone]]]
    head[met[gone]] <- above[met[gone]] <- met[part[gone]]
  }
  repeat {
    further <- above[above]
    if (identical(further, above)) break
    ahead <- ahead + ahead[above]
    above <- further
  }
  sign(values) * (ahead + (own + extent^e * gathered[since + 1])[above])
}

# The highest values that a map of statistics reaches, for the distribution that corrects for all places: "maxt", and what
# "methods" names of "cluster" (extent and mass beyond "threshold") and "tfce".
tv_map_maxima <- function(values, methods, pairs, threshold, e, h, steps) {
  found <- c(maxt = max(abs(values)))
  if ("cluster" %in% methods) {
    clusters <- tv_clusters(values, threshold, pairs)
    found <- c(found, extent = max(0, clusters$extent), mass = max(0, clusters$mass))
  }
  if ("tfce" %in% methods) found <- c(found, tfce = max(abs(tv_enhance(values, pairs, e, h, steps))))
  found
}
