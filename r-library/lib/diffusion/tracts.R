# Streamlines: following fibres from voxel to voxel, and the files that hold the lines.
#
# Lines are kept as points (x, y, z in mm of the world, line after line) and counts (how many points each has).

# What streamlines follow, for tv_follow(). "rows" is an array on the grid that gives each voxel its row in the
# tables that come after it, and 0 where lines must not go:
#
#   peaks      directions along the voxel axes (row, coordinate, peak), 0 0 0 where there is none; the longer
#              one is, the more it counts beside its neighbours'
#   fa         fractional anisotropy
#   spread     for lines that draw their way: a list of directions, basis (a row for each of them), values (a
#              row for each voxel) and power; the chance of a direction is (basis · values) ^ power. Without it
#              they draw between the peaks, by their length
tv_fibre_field <- function(volume, rows, peaks, fa, spread = NULL, power = 1) {
  # Voxels around the grid, and a first row of zeros for them, save asking where the grid ends.
  around <- array(1L, volume$dim + 2)
  around[1 + seq_len(volume$dim[1]), 1 + seq_len(volume$dim[2]), 1 + seq_len(volume$dim[3])] <- rows + 1L
  lengths <- sqrt(apply(peaks^2, c(1, 3), sum))
  units <- lapply(seq_len(dim(peaks)[3]), function(k) {
    rbind(0, matrix(peaks[, , k], ncol = 3) / ifelse(lengths[, k] > 0, lengths[, k], 1))
  })
  if (!is.null(spread)) spread$values <- rbind(0, spread$values)
  list(
    rows = around, peaks = units, lengths = rbind(0, lengths), fa = c(0, fa), spread = spread, power = power,
    affine = volume$affine, stride = solve(volume$affine[1:3, 1:3], tv_axes(volume$affine))
  )
}

# Follows fibres from "seeds" (voxels counted from 0, a row for each) both ways, all at once. "peak" says along
# which peak of its voxel each one starts. Rules: step, shortest and longest (mm), angle (degrees from step to
# step), fa (the least), method ("euler" or "rk4") and drawn (whether each step draws its direction). Gives the
# lines and how many ends each reason of tv_line_ends() made.
tv_follow <- function(seeds, field, rules, peak = rep(1, nrow(seeds))) {
  count <- nrow(seeds)
  first <- if (rules$drawn) drawn_direction(field, seeds) else peak_at(field, row_at(field, round(seeds)), peak)
  # Each line has two ends, which go on alone.
  at <- rbind(seeds, seeds)
  towards <- rbind(first, -first)
  reason <- ifelse(rowSums(towards^2) == 0, 4L, why_not(field, at, rules))
  steps <- integer(2 * count)
  mate <- c(seq_len(count) + count, seq_len(count))
  most <- floor(rules$longest / rules$step)
  turn <- cos(rules$angle * pi / 180)
  ids <- list(which(reason[seq_len(count)] == 0))
  places <- list(seeds[ids[[1]], , drop = FALSE])
  round <- 0
  repeat {
    # The last step of a line that is nearly too long belongs to its first end.
    room <- most - steps - steps[mate]
    full <- reason == 0 & (room < 1 | (room < 2 & seq_along(steps) > count & reason[mate] == 0))
    reason[full] <- 5L
    going <- which(reason == 0)
    if (length(going) == 0) break
    round <- round + 1
    here <- at[going, , drop = FALSE]
    before <- towards[going, , drop = FALSE]
    direction <- if (rules$drawn) {
      drawn_direction(field, here, before, turn)
    } else if (rules$method == "rk4") {
      direction_ahead(field, here, before, rules$step)
    } else {
      near_direction(field, here, before)
    }
    there <- here + rules$step * tcrossprod(direction, field$stride)
    stop <- why_not(field, there, rules)
    stop[rowSums(direction * before) < turn] <- 3L
    stop[rowSums(direction^2) == 0] <- 4L
    reason[going] <- stop
    on <- stop == 0
    going <- going[on]
    at[going, ] <- there[on, ]
    towards[going, ] <- direction[on, ]
    steps[going] <- round
    ids[[round + 1]] <- going
    places[[round + 1]] <- there[on, , drop = FALSE]
  }

  # From the second end's last point over the seed to the first end's.
  round <- rep(seq_along(ids) - 1, lengths(ids))
  ids <- unlist(ids)
  line <- (ids - 1) %% count + 1
  total <- steps[seq_len(count)] + steps[count + seq_len(count)]
  long <- total > 0 & total * rules$step >= rules$shortest - 1e-9
  order <- order(line, ifelse(ids > count, -round, round))
  order <- order[long[line[order]]]
  points <- do.call(rbind, places)[order, , drop = FALSE]
  list(
    points = tcrossprod(cbind(points, rep(1, nrow(points))), field$affine[1:3, ]), counts = total[long] + 1,
    ends = tabulate(reason[rep(long, 2)], 5)
  )
}

# Why lines end, in the order of tv_follow().
tv_line_ends <- function() {
  c(
    "Saiu da máscara", "FA abaixo do mínimo", "Curva fechada demais", "Sem direção de fibra", "Comprimento máximo"
  )
}

why_not <- function(field, at, rules) {
  fa <- 0
  for (corner in corners(at)) fa <- fa + corner$weight * field$fa[row_at(field, corner$voxel)]
  ifelse(row_at(field, round(at)) == 1, 1L, ifelse(fa < rules$fa, 2L, 0L))
}

row_at <- function(field, voxel) {
  size <- dim(field$rows)
  # A step beyond the voxels around the grid is as far outside as they are.
  x <- pmin(pmax(voxel[, 1] + 1, 0), size[1] - 1)
  y <- pmin(pmax(voxel[, 2] + 1, 0), size[2] - 1)
  z <- pmin(pmax(voxel[, 3] + 1, 0), size[3] - 1)
  field$rows[1 + x + size[1] * (y + size[2] * z)]
}

# The eight voxels around each place, with how much each counts there.
corners <- function(at) {
  first <- floor(at)
  part <- at - first
  lapply(0:7, function(k) {
    far <- c(k %% 2, k %/% 2 %% 2, k %/% 4)
    weight <- 1
    for (axis in 1:3) weight <- weight * if (far[axis]) part[, axis] else 1 - part[, axis]
    list(voxel = first + rep(far, each = nrow(at)), weight = weight)
  })
}

unit <- function(rows) {
  length <- sqrt(rowSums(rows^2))
  rows / ifelse(length > 0, length, 1)
}

peak_at <- function(field, row, peak) {
  direction <- matrix(0, length(row), 3)
  for (k in seq_along(field$peaks)) direction[peak == k, ] <- field$peaks[[k]][row[peak == k], ]
  direction
}

# The direction between voxels: of each voxel around, the peak nearest to where the line comes from. A peak and
# its opposite are the same, so each is first turned to point onwards.
near_direction <- function(field, at, towards) {
  sum <- matrix(0, nrow(at), 3)
  for (corner in corners(at)) {
    row <- row_at(field, corner$voxel)
    nearest <- 0
    chosen <- matrix(0, nrow(at), 3)
    for (k in seq_along(field$peaks)) {
      direction <- field$peaks[[k]][row, , drop = FALSE]
      cosine <- rowSums(direction * towards)
      nearer <- which(abs(cosine) > nearest)
      chosen[nearer, ] <- direction[nearer, ] * (sign(cosine) * field$lengths[row, k])[nearer]
      nearest <- pmax(nearest, abs(cosine))
    }
    sum <- sum + corner$weight * chosen
  }
  unit(sum)
}

# Runge and Kutta's mean of the directions here, half a step ahead (twice) and a step ahead.
direction_ahead <- function(field, at, towards, step) {
  here <- near_direction(field, at, towards)
  look <- function(direction, part) {
    found <- near_direction(field, at + part * step * tcrossprod(direction, field$stride), direction)
    # Beyond the fibre's end its direction goes on.
    lost <- rowSums(found^2) == 0
    found[lost, ] <- direction[lost, ]
    found
  }
  half <- look(here, 0.5)
  again <- look(half, 0.5)
  unit(here + 2 * half + 2 * again + look(again, 1))
}

# Draws a direction for each place, at most as far from "towards" as the cosine "turn" says.
drawn_direction <- function(field, at, towards = NULL, turn = 0) {
  # Each of the voxels around is drawn as often as it would count in a mean, but those without a fibre know no way.
  row <- row_at(field, round(at))
  open <- seq_along(row)
  for (round in 1:5) {
    drawn <- row_at(field, floor(at[open, , drop = FALSE] + stats::runif(3 * length(open))))
    known <- field$lengths[drawn, 1] > 0
    row[open[known]] <- drawn[known]
    open <- open[!known]
  }
  spread <- field$spread
  if (is.null(spread)) {
    chance <- field$lengths[row, , drop = FALSE]^field$power
    chance[field$lengths[row, ] == 0] <- 0
    cosine <- vapply(field$peaks, function(peak) {
      if (is.null(towards)) rep(1, length(row)) else rowSums(peak[row, , drop = FALSE] * towards)
    }, numeric(length(row)))
    cosine <- matrix(cosine, length(row))
  } else {
    chance <- pmax(tcrossprod(spread$values[row, , drop = FALSE], spread$basis), 0)^(spread$power * field$power)
    chance[row == 1, ] <- 0
    cosine <- if (is.null(towards)) chance * 0 + 1 else tcrossprod(towards, spread$directions)
  }
  chance[abs(cosine) < turn] <- 0
  left <- stats::runif(length(row)) * rowSums(chance)
  none <- left == 0
  choice <- rep(1, length(row))
  for (k in seq_len(ncol(chance) - 1)) {
    left <- left - chance[, k]
    choice <- choice + (left > 0)
  }
  direction <- if (is.null(spread)) peak_at(field, row, choice) else spread$directions[choice, , drop = FALSE]
  direction <- direction * sign(cosine[cbind(seq_along(choice), choice)])
  direction[none, ] <- 0
  direction
}

# Writes lines as a .tck file. "parts" is a list of lines as tv_follow() gives them.
tv_write_tck <- function(parts, path) {
  count <- sum(lengths(lapply(parts, `[[`, "counts")))
  head <- paste0("mrtrix tracks\ndatatype: Float32LE\ncount: ", count, "\nfile: . ")
  tv_write_file(path, function(put) {
    # The head tells its own length, which has two digits.
    put(paste0(head, nchar(head) + 7, "\nEND"))
    for (part in parts) {
      # Each line ends with three NaN.
      place <- seq_len(nrow(part$points)) + rep(seq_along(part$counts) - 1, part$counts)
      values <- matrix(NaN, 3, nrow(part$points) + length(part$counts))
      values[, place] <- t(part$points)
      put(as.vector(values), 4)
    }
    put(rep(Inf, 3), 4)
  })
}

# Writes lines as a .trk file for the volume in which they lie.
tv_write_trk <- function(parts, path, volume) {
  order <- paste(tv_axis_letters(volume), collapse = "")
  to_voxels <- solve(volume$affine)[1:3, ]
  tv_write_file(path, function(put) {
    short <- function(...) put(as.integer(c(...)), 2)
    long <- function(...) put(as.integer(c(...)), 4)
    float <- function(...) put(as.numeric(c(...)), 4)
    put(c(charToRaw("TRACK"), raw(1)))
    short(volume$dim)
    float(volume$spacing, 0, 0, 0)
    # No numbers besides the points, and so no names of any.
    put(raw(2 + 200 + 2 + 200))
    float(t(volume$affine))
    put(c(raw(444), charToRaw(order), raw(1), charToRaw(order), raw(1)))
    float(tv_axes(volume$affine)[, 1:2] * c(-1, -1, 1))
    put(raw(8))
    long(sum(lengths(lapply(parts, `[[`, "counts"))), 2, 1000)

    for (part in parts) {
      # In mm from the corner of the first voxel.
      points <- (to_voxels %*% rbind(t(part$points), 1) + 0.5) * volume$spacing
      # Whole numbers with the same bits, since the points' numbers and their counts take turns.
      bits <- writeBin(as.vector(points), raw(), 4, "little")
      bits <- readBin(bits, "integer", length(points), 4, endian = "little")
      values <- integer(length(bits) + length(part$counts))
      heads <- cumsum(c(1, 3 * part$counts + 1))[seq_along(part$counts)]
      values[heads] <- as.integer(part$counts)
      values[-heads] <- bits
      put(values, 4)
    }
  })
}

# Some of the lines, evenly chosen, for pictures.
tv_some_lines <- function(parts, most) {
  count <- sum(lengths(lapply(parts, `[[`, "counts")))
  every <- max(1, ceiling(count / most))
  some <- lapply(parts, function(part) {
    kept <- seq_along(part$counts) %% every == 0 | every == 1
    list(points = part$points[rep(kept, part$counts), , drop = FALSE], counts = part$counts[kept])
  })
  list(points = do.call(rbind, lapply(some, `[[`, "points")), counts = unlist(lapply(some, `[[`, "counts")))
}
