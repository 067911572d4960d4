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

# Splits blobs into contacts. A contact is at most "longest" mm long; a longer blob holds several, unless it is thicker than a
# contact or as wide as a plate. "spacings" are the distances (mm) that contacts may have here, the likeliest first. Gives the
# contacts' "places", from which blob each comes ("blob"), whether that one was "split", whether the metal runs on there as evenly
# as a wire's ("even"), and the metal that holds none ("other"), with the reason.
tv_split_contacts <- function(blobs, voxel, longest, spacings) {
  lengths <- vapply(blobs, function(blob) length_of(blob, voxel), 0)
  single <- lengths <= longest
  size <- if (any(single)) stats::median(lengths[single]) else 0.7 * spacings[1]
  volume <- if (any(single)) stats::median(vapply(blobs[single], `[[`, 0, "volume")) else NA
  found <- list(places = matrix(0, 0, 3), blob = integer(0), split = logical(0), even = logical(0), other = list())
  add <- function(centres, i, even = FALSE) {
    found$places <<- rbind(found$places, centres)
    found$blob <<- c(found$blob, rep(i, nrow(centres)))
    found$split <<- c(found$split, rep(!single[i], nrow(centres)))
    found$even <<- c(found$even, rep_len(even, nrow(centres)))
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
      if (!wide) {
        likely <- Filter(function(spacing) suits(spacing, part, length, size), spacings)
        tries <- lapply(if (length(likely)) likely else spacings[1], function(spacing) along_the_piece(part, length, spacing, longest))
        swollen <- lapply(tries, function(centres) swelling_at(part, centres))
        # Another distance than the likeliest has to show it.
        best <- which.max(vapply(swollen, min, 0) + 0.1 * (seq_along(tries) == 1))
        centres <- tries[[best]]
        swollen <- swollen[[best]]
        # A wire is thicker here and there, but not at even distances.
        add(centres, i, min(swollen) < max(0.05, 0.4 * max(swollen)))
        next
      }
      count <- if (is.finite(volume)) part$volume / volume else length / spacings[1]
      centres <- spread_centres(part, max(1, round(count)))
      if (is_plate(centres)) {
        found$other <- c(found$other, list(c(part, reason = "largo como uma placa")))
      } else {
        add(centres, i)
      }
    }
  }
  found
}

# The distances from one contact to the next, as electrodes tell them whose contacts stand alone, that of most contacts first, and
# then metal that ran together, by its swellings. Empty when there is too little of both. "suit" tells whether the metal that ran
# together looks as one of them makes it.
tv_contact_spacings <- function(blobs, voxel, longest, tolerance) {
  lengths <- vapply(blobs, function(blob) length_of(blob, voxel), 0)
  single <- lengths <= longest
  thin <- vapply(blobs, function(blob) length_of(blob, voxel, axis = 2) <= longest, NA)
  long <- which(!single & thin)
  spacings <- numeric(0)
  if (sum(single) > 3) {
    places <- t(vapply(blobs[single], centre_of, numeric(3)))
    lines <- tv_find_shafts(places, NULL, tolerance, 3)
    spacings <- vapply(lines, function(rows) tv_shaft_fit(places[rows, ])$spacing, 0)
    # Where some ran together, the others may be two spacings apart.
    alike <- abs(outer(spacings, spacings, "/") - 1) < 0.1
    spacings <- spacings[order(-drop(alike %*% lengths(lines)))]
  }
  swollen <- unlist(lapply(blobs[long[lengths[long] > 2.5 * longest]], swelling_distance, longest))
  pairs <- unlist(lapply(blobs[long[lengths[long] < 2 * longest]], function(blob) {
    halves <- spread_evenly(blob, 2)
    if (min(swelling_at(blob, halves)) > 0.1) stats::dist(halves)
  }))
  spacings <- c(spacings, swollen, if (length(pairs)) stats::median(pairs))
  if (length(spacings) == 0 && sum(single) > 3) spacings <- stats::median(nearest(places))
  if (length(spacings) == 0) return(list(spacings = numeric(0), suit = FALSE))
  size <- if (any(single)) stats::median(lengths[single]) else 0.7 * spacings[1]
  suit <- vapply(long, function(i) any(vapply(spacings, suits, NA, blobs[[i]], lengths[i], size)), NA)
  # A clip may look otherwise, but not a fifth of the metal.
  contacts <- lengths[long] / spacings[1]
  list(spacings = spacings, suit = sum(contacts[!suit]) <= 0.2 * (sum(single) + sum(contacts)))
}

# Whether contacts of this "size" at this distance may have run together into a piece of metal. Far ones don't; a long piece swells
# at each of them, and a short one is as long as they make it.
suits <- function(spacing, part, length, size) {
  if (spacing > 2 * size) return(FALSE)
  if (length > 3 * spacing + size) return(swelling_every(part, spacing) > 0.05)
  last <- length - spacing * 1:3
  any(last > 0.7 * size & last < max(1.6 * size, spacing))
}

# How much a long piece of metal swells at each of these distances, as a share of it all.
swelling_every <- function(part, spacings) {
  along <- fit_line(part$places)$along
  weight <- part$weight * (1 + cos(2 * pi * along / diff(range(along))))
  vapply(spacings, function(spacing) Mod(sum(weight * exp(2i * pi * along / spacing))), 0) / sum(weight)
}

# The distance at which it swells most; nothing where it runs on evenly.
swelling_distance <- function(part, longest) {
  tried <- seq(0.5 * longest, 1.5 * longest, by = 0.05)
  found <- swelling_every(part, tried)
  best <- which.max(found)
  if (found[best] > 0.08 && best > 1 && best < length(tried)) tried[best]
}

# The contacts of a piece that ran together. Its ends tell their number to one more or less, its swellings the rest.
along_the_piece <- function(part, length, spacing, longest) {
  count <- max(if (length > longest) 2 else 1, round(length / spacing))
  if (count < 4) return(spread_evenly(part, count))
  tries <- lapply(count + c(0, -1, 1), spread_evenly, part = part)
  tries[[which.max(vapply(tries, function(centres) mean(swelling_at(part, centres)), 0))]]
}

spread_evenly <- function(part, count) {
  line <- fit_line(part$places)
  ends <- range(line$along)
  along <- ends[1] + (seq_len(count) - 0.5) / count * diff(ends)
  spread_centres(part, count, t(colMeans(part$places) + outer(line$axis, along)))
}

# How much a piece of metal swells at each of its contacts, from 0, where it runs on as evenly as a wire; 1 for a lone one.
swelling_at <- function(part, centres) {
  if (nrow(centres) < 2) return(1)
  line <- fit_line(centres)
  along <- drop(sweep(part$places, 2, colMeans(centres)) %*% line$axis)
  pitch <- diff(range(line$along)) / (nrow(centres) - 1)
  vapply(line$along, function(middle) {
    away <- (along - middle) / pitch
    near <- abs(away) < 1
    weight <- part$weight[near] * (1 + cos(pi * away[near]))
    sum(weight * cos(2 * pi * away[near])) / sum(weight)
  }, 0)
}

# Groups contacts that follow one another on a line into electrodes, those with most contacts first. None lies farther than
# "tolerance" from its electrode's line. Each line has a spacing of its own, told by three contacts that are evenly spaced; one
# at the known "spacing" (NULL for none) may be less even. Gives the rows of "places" for each electrode, in their order along it.
tv_find_shafts <- function(places, spacing, tolerance, least) {
  least <- max(2, least)
  if (nrow(places) < least) return(list())
  apart <- as.matrix(stats::dist(places))
  seeds <- even_triplets(places, apart)
  if (!is.null(spacing)) {
    pairs <- which(upper.tri(apart) & is_step(apart / spacing), arr.ind = TRUE)
    seeds <- c(lapply(seq_len(nrow(pairs)), function(i) list(rows = unname(pairs[i, ]), spacing = spacing, is_step = is_step)), seeds)
  }
  free <- rep(TRUE, nrow(places))
  lines <- lapply(seeds, follow, places, apart, tolerance, free)
  shafts <- list()
  repeat {
    # A line that lost a contact to a better one is followed anew.
    for (i in which(!vapply(lines, function(line) all(free[line$rows]), NA))) {
      lines[[i]] <- if (all(free[seeds[[i]]$rows])) {
        follow(seeds[[i]], places, apart, tolerance, free)
      } else {
        list(rows = integer(0), bend = 0)
      }
    }
    counts <- vapply(lines, function(line) length(line$rows), 0L)
    if (!length(counts) || max(counts) < least) return(shafts)
    best <- order(-counts, vapply(lines, `[[`, 0, "bend"))[1]
    shafts <- c(shafts, list(lines[[best]]$rows))
    free[lines[[best]]$rows] <- FALSE
  }
}

# Three contacts of which one lies in the middle of the others, up to FARTHEST mm from each: what lines may begin with.
even_triplets <- function(places, apart) {
  found <- lapply(seq_len(nrow(places)), function(middle) {
    near <- which(apart[, middle] > 2 & apart[, middle] < FARTHEST)
    if (length(near) < 2) return(NULL)
    away <- sweep(places[near, , drop = FALSE], 2, places[middle, ])
    # Where each one's mirror image would lie.
    missed <- sqrt(pmax(outer(rowSums(away^2), rowSums(away^2), "+") + 2 * tcrossprod(away), 0))
    pairs <- which(upper.tri(missed) & missed < 0.2 * apart[near, middle], arr.ind = TRUE)
    lapply(seq_len(nrow(pairs)), function(i) {
      ends <- near[pairs[i, ]]
      list(rows = c(ends[1], middle, ends[2]), spacing = apart[ends[1], ends[2]] / 2, is_step = is_even_step)
    })
  })
  unlist(found, recursive = FALSE)
}

FARTHEST <- 13

# Cuts lines that are two electrodes from both sides whose tips meet: from its deepest place on, such a line rises towards the
# skull on both sides. "depth" is how far each place lies below the head's surface (mm).
tv_cut_at_midline <- function(shafts, places, depth, least) {
  unlist(lapply(shafts, function(rows) {
    deep <- depth[rows]
    steps <- tv_shaft_fit(places[rows, ])$number
    cuts <- seq_len(max(0, length(rows) - 2 * least + 1)) + least - 1
    if (length(cuts) == 0 || anyNA(deep)) return(list(rows))
    gaps <- cuts[diff(steps)[cuts] > 1]
    rise <- max(deep) - max(deep[c(1, length(rows))])
    if (rise < if (length(gaps)) 15 else 25) return(list(rows))
    if (length(gaps)) cuts <- gaps
    cut <- cuts[which.max(deep[cuts] + deep[cuts + 1])]
    list(rows[seq_len(cut)], rows[-seq_len(cut)])
  }), recursive = FALSE)
}

# How far places lie below the head's surface, in mm; NA in an image without air.
tv_depth_in_head <- function(ct, places, limit) {
  # Voxels of some 3 mm are enough.
  every <- pmax(1, round(3 / ct$spacing))
  rows <- Map(function(n, by) seq(1, n, by = by), ct$dim, every)
  air <- ct$data[rows[[1]], rows[[2]], rows[[3]], drop = FALSE]
  air <- is.na(air) | air <= limit
  if (!any(air)) return(rep(NA_real_, nrow(places)))
  # The largest piece: not what the ears and the nose hold.
  depth <- tv_distance(tv_components(air, 6) == 1L, ct$spacing * every)
  at <- round(tv_move_points(places, solve(ct$affine)) / rep(every, each = nrow(places))) + 1
  depth[pmin(pmax(at, 1), rep(dim(depth), each = nrow(places)))]
}

# Which places lie outside of the skull: there is bone on the way to the head's centre, and none on the way out. Looked at beside
# the way, for on it lie the electrode's own metal and the hole through which it came.
tv_outside_skull <- function(ct, places, centre) {
  out <- sweep(places, 2, centre)
  out <- out / pmax(sqrt(rowSums(out^2)), 1e-9)
  aside <- t(apply(out, 1, function(axis) qr.Q(qr(cbind(axis, diag(3))))[, 2:3]))
  bone <- function(mm, angle) {
    beside <- 7 * (cos(angle) * aside[, 1:3, drop = FALSE] + sin(angle) * aside[, 4:6, drop = FALSE])
    at <- round(tv_move_points(places + out * mm + beside, solve(ct$affine))) + 1
    inside <- rowSums(at < 1 | at > rep(ct$dim, each = nrow(at))) == 0
    replace(rep(FALSE, nrow(at)), inside, ct$data[at[inside, , drop = FALSE]] > 300)
  }
  on_the_way <- function(steps) {
    seen <- lapply(seq(0, 5) * pi / 3, function(angle) Reduce(`+`, lapply(steps, bone, angle)) >= 2)
    Reduce(`+`, seen) > 3
  }
  (on_the_way(-(3:25)) & !on_the_way(3:25)) %in% TRUE
}

# How contacts lie on their electrode, given in its order: its "spacing", their "number" (one that left no trace takes a number,
# too), how far they are "off" the line, the "step" from the one before, and the "shift" along the line from where even spacing
# would have them.
tv_shaft_fit <- function(places) {
  line <- fit_line(places)
  step <- sqrt(rowSums(diff(places)^2))
  spacing <- stats::median(step)
  number <- cumsum(c(1, pmax(1, round(step / spacing))))
  shift <- if (length(number) > 2) unname(stats::residuals(stats::lm(line$along ~ number))) else rep(NA_real_, length(number))
  list(spacing = spacing, number = number, off = line$off, step = c(NA, step), shift = shift)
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

# "count" centres, each in the middle of the voxels that are nearest to it; where they begin may be told.
spread_centres <- function(blob, count, centres = NULL) {
  places <- blob$places
  if (count == 1) return(rbind(centre_of(blob)))
  count <- min(count, nrow(places))
  if (is.null(centres)) {
    # As far from one another as can be.
    chosen <- which.max(rowSums(sweep(places, 2, centre_of(blob))^2))
    reach <- rep(Inf, nrow(places))
    while (length(chosen) < count) {
      reach <- pmin(reach, rowSums(sweep(places, 2, places[chosen[length(chosen)], ])^2))
      chosen <- c(chosen, which.max(reach))
    }
    centres <- places[chosen, , drop = FALSE]
  }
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
is_even_step <- function(steps) abs(steps - 1) < 0.2 | abs(steps - 2) < 0.2

fit_line <- function(places) {
  centred <- scale(places, scale = FALSE)
  axis <- eigen(crossprod(centred), symmetric = TRUE)$vectors[, 1]
  # Towards growing x, y or z, whichever the line follows most.
  axis <- axis * sign(axis[which.max(abs(axis))])
  along <- drop(centred %*% axis)
  list(axis = axis, along = along, off = sqrt(pmax(0, rowSums(centred^2) - along^2)))
}

# Follows a line of contacts from the first of them to both sides, always to the one that lies straightest ahead.
follow <- function(seed, places, apart, tolerance, free) {
  rows <- seed$rows
  for (side in 1:2) {
    rows <- rev(rows)
    repeat {
      last <- rows[length(rows)]
      before <- rows[max(1, length(rows) - 3)]
      ahead <- (places[last, ] - places[before, ]) / apart[last, before]
      steps <- apart[, last] / seed$spacing
      near <- which(free & seed$is_step(steps))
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
