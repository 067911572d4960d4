# Microstates: the few maps of the head between which the EEG switches, found by modified k-means (Pascual-Marqui 1995). A
# map and its opposite count as the same.

# The global field power of maps (a row for each, with zero sum): their standard deviation over the channels.
tv_field_power <- function(maps) sqrt(rowMeans(maps^2))

# Sorts maps (a row for each, with zero sum) into "count" classes: list(maps, a column of length 1 for each class;
# explained, the share of the variance; criterion, Pascual-Marqui's for comparing numbers of classes, the lower the better).
# "freedom" is how many dimensions the maps have: one less than the channels, or fewer after an interpolation.
tv_microstates <- function(maps, count, restarts, seed, freedom = ncol(maps) - 1) {
  set.seed(seed)
  total <- sum(maps^2)
  # Each start needs only some of a long recording's maps; the best one goes on with all.
  some <- maps[unique(round(seq(1, nrow(maps), length.out = min(nrow(maps), 5000)))), , drop = FALSE]
  best <- list(explained = -1)
  for (start in seq_len(restarts)) {
    found <- settle(some, unit_columns(t(some[sample(nrow(some), count), , drop = FALSE])))
    if (found$explained > best$explained) best <- found
  }
  best <- settle(maps, best$maps)
  noise <- (total - best$explained) / (nrow(maps) * freedom)
  list(
    maps = best$maps, explained = best$explained / total, criterion = noise * (freedom / (freedom - count))^2
  )
}

# How much so many classes explain of maps that didn't serve to find them, as a share of the variance: of these maps, and of
# noise as strong as they, in which each channel goes its own way. The classes of either half are tried on the other.
tv_classes_beyond_noise <- function(maps, count, seed, freedom) {
  held_out <- function(maps) {
    first <- seq_len(nrow(maps)) <= nrow(maps) / 2
    mean(vapply(list(first, !first), function(own) {
      classes <- tv_microstates(maps[own, , drop = FALSE], count, 5, seed, freedom)$maps
      other <- maps[!own, , drop = FALSE]
      sum(apply((other %*% classes)^2, 1, max)) / sum(other^2)
    }, 0))
  }
  found <- held_out(maps)
  set.seed(seed)
  noise <- matrix(stats::rnorm(5000 * ncol(maps)), 5000) * rep(sqrt(colMeans(maps^2)), each = 5000)
  c(found = found, noise = held_out(noise - rowMeans(noise)))
}

# Which class each map belongs to (label), and how much of it the class explains (fit: a column for each class, squared).
tv_assign_microstates <- function(maps, classes) {
  fit <- (maps %*% classes)^2
  list(label = max.col(fit, "first"), fit = fit)
}

# The labels of one stretch without segments shorter than "least" samples: each goes to that neighbour which explains it
# better, the shortest first. The first and the last segment stay, since nobody knows how long they are.
tv_without_short <- function(label, fit, least) {
  repeat {
    runs <- rle(label)
    count <- length(runs$lengths)
    if (count < 3) return(label)
    inner <- seq(2, count - 1)
    # Of neighbours only the shorter one goes. Fractions spread over a row of equals let many of them go at once.
    length <- replace(runs$lengths + (seq_len(count) * 0.618) %% 1, c(1, count), Inf)
    going <- inner[runs$lengths[inner] < least & length[inner] < length[inner - 1] & length[inner] < length[inner + 1]]
    if (length(going) == 0) return(label)
    rows <- which(rep(seq_len(count) %in% going, runs$lengths))
    sums <- rowsum(fit[rows, , drop = FALSE], rep(going, runs$lengths[going]), reorder = FALSE)
    before <- runs$values[going - 1]
    after <- runs$values[going + 1]
    each <- seq_along(going)
    runs$values[going] <- ifelse(sums[cbind(each, before)] >= sums[cbind(each, after)], before, after)
    label <- inverse.rle(runs)
  }
}

# The segments of one stretch: a data frame of class, length (samples), and whether it was seen to begin and to end.
tv_microstate_segments <- function(label) {
  runs <- rle(label)
  count <- length(runs$lengths)
  data.frame(class = runs$values, length = runs$lengths, begins = seq_len(count) > 1, ends = seq_len(count) < count)
}

# Sorts maps into classes and moves the classes, in turn, until that explains no more.
settle <- function(maps, classes) {
  total <- sum(maps^2)
  before <- -1
  repeat {
    projections <- maps %*% classes
    label <- max.col(projections^2, "first")
    explained <- sum(projections[cbind(seq_along(label), label)]^2)
    if (explained - before <= 1e-6 * total) return(list(maps = classes, explained = explained))
    before <- explained
    classes <- towards_members(maps, classes, projections, label)
  }
}

# A class is what its members share best up to their sign, their first eigenvector; their mean would be near zero. This is a
# step towards it: many such steps are faster than the eigenvectors themselves.
towards_members <- function(maps, classes, projections, label) {
  own <- label == rep(seq_len(ncol(classes)), each = length(label))
  moved <- crossprod(maps, projections * own)
  kept <- colSums(moved^2) == 0
  moved[, kept] <- classes[, kept]
  unit_columns(moved)
}

unit_columns <- function(columns) columns / rep(sqrt(colSums(columns^2)), each = nrow(columns))
