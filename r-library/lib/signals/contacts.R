# Contacts of intracranial electrodes, as a CT taken after implanting them shows them: pieces of metal, evenly spaced on
# lines. Places are in mm of the CT's world, a row each.

# The metal of a CT: a list of blobs, each with its voxels (counted from 1), their places, their HU above the threshold
# ("weight") and its volume in mm³.
tv_metal_blobs <- function(ct, threshold) {
  metal <- !is.na(ct$data) & ct$data >= threshold
  if (!any(metal)) return(list())
  bounds <- tv_bounds(metal)
  spans <- lapply(1:3, function(axis) seq(bounds[1, axis], bounds[2, axis]))
  labels <- tv_components(metal[spans[[1]], spans[[2]], spans[[3]], drop = FALSE])
  inside <- which(labels > 0L)
  indices <- arrayInd(inside, dim(labels)) + rep(bounds[1, ] - 1, each = length(inside))
  places <- tv_move_points(indices - 1, ct$affine)
  weight <- ct$data[indices] - threshold + 1
  voxel <- prod(ct$spacing)
  all <- list(voxels = indices, places = places, weight = weight, volume = length(inside) * voxel)
  unname(lapply(split(seq_along(inside), labels[inside]), function(rows) piece(all, rows)))
}

# Splits blobs into contacts. A contact is at most "longest" mm long; a longer blob holds several, "spacing" mm apart, unless
# it is thicker than a contact or as wide as a plate. Gives the contacts' "places", from which blob each comes ("blob"), whether
# that one was "split", and the metal that holds none ("other"), with the reason.
tv_split_contacts <- function(blobs, voxel, longest, spacing) {
  lengths <- vapply(blobs, function(blob) length_of(blob, voxel), 0)
  single <- lengths <= longest
  size <- if (any(single)) stats::median(lengths[single]) else 0.7 * spacing
  volume <- if (any(single)) stats::median(vapply(blobs[single], `[[`, 0, "volume")) else NA
  found <- list(places = matrix(0, 0, 3), blob = integer(0), split = logical(0), other = list())
  add <- function(centres, i) {
    found$places <<- rbind(found$places, centres)
    found$blob <<- c(found$blob, rep(i, nrow(centres)))
    found$split <<- c(found$split, rep(!single[i], nrow(centres)))
  }
  for (i in seq_along(blobs)) {
    blob <- blobs[[i]]
    if (single[i]) {
      add(rbind(centre_of(blob)), i)
      next
    }
    thin <- without_thick_parts(blob, voxel, longest)
    if (length(thin$thick$weight)) found$other <- c(found$other, list(c(thin$thick, reason = "mais grosso que um contato")))
    for (part in thin$parts) {
      length <- length_of(part, voxel)
      wide <- length_of(part, voxel, axis = 2) > longest
      count <- if (wide && is.finite(volume)) part$volume / volume else (length - size) / spacing + 1
      centres <- spread_centres(part, max(1, round(count)))
      if (wide && is_plate(centres)) {
        found$other <- c(found$other, list(c(part, reason = "largo como uma placa")))
      } else {
        add(centres, i)
      }
    }
  }
  found
}

# The distance from one contact to the next, as the blobs that hold a single contact tell it; NA when there are too few.
tv_contact_spacing <- function(blobs, voxel, longest) {
  single <- vapply(blobs, function(blob) length_of(blob, voxel) <= longest, NA)
  if (sum(single) < 4) return(NA)
  places <- t(vapply(blobs[single], centre_of, numeric(3)))
  stats::median(nearest(places))
}

# Groups contacts that follow one another on a line into electrodes, those with most contacts first. None lies farther than
# "tolerance" from its electrode's line. Gives the rows of "places" for each electrode, in their order along it.
tv_find_shafts <- function(places, spacing, tolerance, least) {
  if (nrow(places) < max(2, least)) return(list())
  apart <- as.matrix(stats::dist(places))
  pairs <- which(upper.tri(apart) & is_step(apart / spacing), arr.ind = TRUE)
  free <- rep(TRUE, nrow(places))
  lines <- lapply(seq_len(nrow(pairs)), function(i) follow(pairs[i, ], places, apart, spacing, tolerance, free))
  shafts <- list()
  repeat {
    # A line that lost a contact to a better one is followed anew.
    for (i in which(!vapply(lines, function(line) all(free[line$rows]), NA))) {
      lines[[i]] <- if (all(free[pairs[i, ]])) {
        follow(pairs[i, ], places, apart, spacing, tolerance, free)
      } else {
        list(rows = integer(0), bend = 0)
      }
    }
    counts <- vapply(lines, function(line) length(line$rows), 0L)
    if (!length(counts) || max(counts) < max(2, least)) return(shafts)
    best <- order(-counts, vapply(lines, `[[`, 0, "bend"))[1]
    shafts <- c(shafts, list(lines[[best]]$rows))
    free[lines[[best]]$rows] <- FALSE
  }
}

# How contacts lie on their electrode, given in its order: "off" the line, "step" from the one before, and "shift" along the
# line from where even spacing would have them.
tv_shaft_fit <- function(places) {
  line <- fit_line(places)
  n <- nrow(places)
  list(
    off = line$off, step = c(NA, sqrt(rowSums(diff(places)^2))),
    shift = if (n > 2) unname(stats::residuals(stats::lm(line$along ~ seq_len(n)))) else rep(NA_real_, n)
  )
}

centre_of <- function(blob) colSums(blob$places * blob$weight) / sum(blob$weight)

# From end to end along one of the blob's own axes, voxels included.
length_of <- function(blob, voxel, axis = 1) {
  if (nrow(blob$places) == 1) return(min(voxel))
  centred <- scale(blob$places, scale = FALSE)
  along <- centred %*% eigen(crossprod(centred), symmetric = TRUE)$vectors[, axis]
  diff(range(along)) + min(voxel)
}

nearest <- function(places) {
  apart <- as.matrix(stats::dist(places))
  diag(apart) <- Inf
  apply(apart, 1, min)
}

# Some of a blob's voxels.
piece <- function(blob, rows) {
  list(
    voxels = blob$voxels[rows, , drop = FALSE], places = blob$places[rows, , drop = FALSE], weight = blob$weight[rows],
    volume = blob$volume * length(rows) / length(blob$weight)
  )
}

# Takes away what is thicker than a contact may be long, such as a bolt in the skull.
without_thick_parts <- function(blob, voxel, longest) {
  whole <- list(parts = list(blob), thick = piece(blob, integer(0)))
  if (blob$volume < pi / 6 * longest^3) return(whole)
  indices <- sweep(blob$voxels, 2, apply(blob$voxels, 2, min)) + 2
  mask <- array(FALSE, apply(indices, 2, max) + 1)
  mask[indices] <- TRUE
  core <- tv_distance(!mask, voxel) > longest / 2
  if (!any(core)) return(whole)
  thick <- tv_distance(core, voxel)[indices] <= longest / 2 + max(voxel)
  mask[indices[thick, , drop = FALSE]] <- FALSE
  labels <- tv_components(mask)[indices]
  parts <- lapply(seq_len(max(labels)), function(label) piece(blob, which(labels == label)))
  # Crumbs of its surface are no contacts.
  crumbs <- vapply(parts, function(part) length_of(part, voxel) < longest / 3, NA)
  list(parts = parts[!crumbs], thick = piece(blob, which(thick)))
}

# "count" centres, each in the middle of the voxels that are nearest to it.
spread_centres <- function(blob, count) {
  places <- blob$places
  if (count == 1) return(rbind(centre_of(blob)))
  count <- min(count, nrow(places))
  # They begin as far from one another as can be.
  chosen <- which.max(rowSums(sweep(places, 2, centre_of(blob))^2))
  reach <- rep(Inf, nrow(places))
  while (length(chosen) < count) {
    reach <- pmin(reach, rowSums(sweep(places, 2, places[chosen[length(chosen)], ])^2))
    chosen <- c(chosen, which.max(reach))
  }
  centres <- places[chosen, , drop = FALSE]
  for (turn in 1:100) {
    apart <- vapply(seq_len(count), function(i) rowSums(sweep(places, 2, centres[i, ])^2), numeric(nrow(places)))
    owner <- max.col(-apart, ties.method = "first")
    sums <- rowsum(cbind(places * blob$weight, blob$weight), owner)
    moved <- centres
    moved[as.integer(rownames(sums)), ] <- sums[, 1:3] / sums[, 4]
    if (max(abs(moved - centres)) < 1e-4) break
    centres <- moved
  }
  centres
}

# On a plate most centres have neighbours on three sides; on lines that cross only those at the crossing do.
is_plate <- function(centres) {
  if (nrow(centres) < 6) return(FALSE)
  apart <- as.matrix(stats::dist(centres))
  diag(apart) <- Inf
  mean(rowSums(apart < 1.35 * stats::median(apply(apart, 1, min))) >= 3) > 1 / 3
}

# Whether distances, in spacings, lead to the next contact, or over one that left no trace.
is_step <- function(steps) (steps > 0.65 & steps < 1.4) | (steps > 1.75 & steps < 2.3)

fit_line <- function(places) {
  centred <- scale(places, scale = FALSE)
  axis <- eigen(crossprod(centred), symmetric = TRUE)$vectors[, 1]
  # Towards growing x, y or z, whichever the line follows most.
  axis <- axis * sign(axis[which.max(abs(axis))])
  along <- drop(centred %*% axis)
  list(axis = axis, along = along, off = sqrt(pmax(0, rowSums(centred^2) - along^2)))
}

# Follows a line of contacts from two of them to both sides, always to the one that lies straightest ahead.
follow <- function(pair, places, apart, spacing, tolerance, free) {
  rows <- unname(pair)
  for (side in 1:2) {
    rows <- rev(rows)
    repeat {
      last <- rows[length(rows)]
      before <- rows[max(1, length(rows) - 3)]
      ahead <- (places[last, ] - places[before, ]) / apart[last, before]
      steps <- apart[, last] / spacing
      near <- which(free & is_step(steps))
      near <- setdiff(near, rows)
      away <- sweep(places[near, , drop = FALSE], 2, places[last, ])
      forwards <- drop(away %*% ahead)
      aside <- sqrt(pmax(0, rowSums(away^2) - forwards^2))
      fits <- forwards > 0.9 * apart[near, last]
      near <- near[fits][order(steps[near[fits]] > 1.5, aside[fits])]
      joins <- vapply(near, function(row) max(fit_line(places[c(rows, row), ])$off) <= tolerance, NA)
      if (!any(joins)) break
      rows <- c(rows, near[joins][1])
    }
  }
  list(rows = rows, bend = sqrt(mean(fit_line(places[rows, ])$off^2)))
}
