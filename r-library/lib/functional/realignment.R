# How a body moved during a series of volumes of one contrast, and how it is brought back: functional MRI, or the frames of
# PET. Where the contrast changes from volume to volume, as in diffusion, motion.R measures it.
#
# Six numbers tell where it lies in a volume, seen from the reference: trans_x, trans_y, trans_z (mm; to the right, the
# front and the top) and rot_x, rot_y, rot_z (radians, about the axes through the middle of the grid, x first).

tv_motion_names <- function() c("trans_x", "trans_y", "trans_z", "rot_x", "rot_y", "rot_z")

# The 4 × 4 matrix of six such numbers, from the reference's world to where the same tissue lies in the volume.
tv_motion_matrix <- function(numbers, centre) {
  turn <- diag(3)
  for (axis in 1:3) {
    angle <- numbers[[3 + axis]]
    others <- setdiff(1:3, axis)
    sine <- if (axis == 2) -sin(angle) else sin(angle)
    one <- diag(3)
    one[others, others] <- c(cos(angle), sine, -sine, cos(angle))
    turn <- one %*% turn
  }
  rbind(cbind(turn, centre + numbers[1:3] - turn %*% centre), c(0, 0, 0, 1))
}

# The middle of a grid, in the world.
tv_middle <- function(grid) drop(grid$affine %*% c((grid$dim - 1) / 2, 1))[1:3]

# Finds the motion by least squares (Gauss-Newton), from coarse to fine, on places that are drawn once for each level.
# "volume_at" gives the array of a volume's number, "count" is how many there are, "grid" any of them (its data aren't
# read), "mask" an array of the body's voxels and two more around it: cut closer, the edge of the mask would stand still
# where the body moves. "reference" is a number, or "media": then the volumes are first brought onto the middle one, and
# again onto the mean of what came out. A volume may be brighter or darker than the reference as a whole, and hold more
# or less of "parts", images on the reference's grid: so what brightens and fades, as a tracer spreads, doesn't pass for
# motion. Gives a matrix with a row for each volume, with NA where noise alone may well move the head by more than "doubt" mm.
tv_follow_motion <- function(volume_at, count, grid, mask, reference = (count + 1) %/% 2, levels = 2, places = 2e4,
                             rounds = 20, seed = 1, told = function(share) NULL, parts = list(), doubt = Inf) {
  # Many small products: the threads of a fast BLAS would cost more than they bring.
  before <- options(matprod = "internal")
  on.exit(options(before))
  set.seed(seed)
  passes <- if (identical(reference, "media")) 2 else 1
  first <- if (passes == 2) (count + 1) %/% 2 else reference
  follow <- function(target, pass) {
    prepared <- lapply(rev(seq_len(levels)) - 1, prepare_level, target, grid, mask, places, parts)
    found <- matrix(0, count, 6, dimnames = list(NULL, tv_motion_names()))
    # From the reference outwards: neighbours in time lie close to each other.
    done <- 0
    for (way in list(first:count, first:1)) {
      last <- diag(4)
      for (i in way) {
        if (i != first || pass == 2) {
          data <- volume_at(i)
          place <- settle(data, grid, prepared, last, rounds)
          known <- doubt == Inf || doubt_of(data, grid, prepared[[levels]], place) < doubt
          if (known) last <- place
        }
        found[i, ] <- if (i == first || known) motion_numbers(last, tv_middle(grid)) else NA
        done <- done + 1
        told((pass - 1 + done / (count + 1)) / passes)
      }
    }
    found
  }
  found <- follow(volume_at(first), 1)
  if (passes == 1) return(found)
  voxels <- arrayInd(seq_len(prod(grid$dim)), grid$dim) - 1
  total <- 0
  known <- which(!is.na(found[, 1]))
  for (i in known) total <- total + tv_move_back(volume_at(i), grid, found[i, ], voxels)$values
  follow(array(total / length(known), grid$dim), 2)
}

# The values that a volume has where the voxels "places" of the reference (a row each, from 0) moved to, and whether
# each lies within it. Between voxels goes a cubic curve (Keys 1981), which blurs less than a straight line.
tv_move_back <- function(data, grid, numbers, places) {
  lead <- solve(grid$affine, tv_motion_matrix(numbers, tv_middle(grid)) %*% grid$affine)
  voxels <- lapply(1:3, function(axis) {
    lead[axis, 1] * places[, 1] + lead[axis, 2] * places[, 2] + lead[axis, 3] * places[, 3] + lead[axis, 4]
  })
  size <- dim(data)
  within <- Reduce(`&`, Map(function(at, n) at >= -0.5 & at <= n - 0.5, voxels, size))
  list(values = cubic(data, voxels), within = within)
}

# How far the head moved between neighbouring volumes, in mm; 0 for the first. "power" adds up the six changes, with
# angles as arcs of 50 mm radius (Power 2012). "jenkinson" is the root mean square over a ball of 80 mm radius
# around the grid's middle (Jenkinson 1999).
tv_displacement <- function(motion) {
  motion <- as.matrix(motion)
  change <- abs(diff(motion))
  matrices <- lapply(seq_len(nrow(motion)), function(i) tv_motion_matrix(motion[i, ], c(0, 0, 0)))
  jenkinson <- mapply(function(before, after) {
    away <- after %*% undone(before) - diag(4)
    sqrt(80^2 / 5 * sum(away[1:3, 1:3]^2) + sum(away[1:3, 4]^2))
  }, matrices[-length(matrices)], matrices[-1])
  data.frame(
    power = c(0, rowSums(change[, 1:3, drop = FALSE]) + 50 * rowSums(change[, 4:6, drop = FALSE])),
    jenkinson = c(0, as.numeric(jenkinson))
  )
}

# The table by which the cards of functional MRI hand on what they know of each volume: its motion, how far it moved
# since the one before (mm), how much the signal changed, and whether it is censored (0 or 1). Its names are those of
# common preparation programs, whose tables therefore do as well.
tv_volume_table <- function(motion, displacement, dvars, censored) {
  data.frame(
    volume = seq_len(nrow(motion)), motion, framewise_displacement = displacement, dvars = dvars,
    Censurado = as.integer(censored)
  )
}

# Reads a table with a row for each volume, and stops when it belongs to another series.
tv_read_volume_table <- function(path, volumes) {
  table <- bare_numbers(path)
  if (is.null(table)) table <- tv_read_table(path)
  if (nrow(table) != volumes) {
    tv_fail(
      "“", basename(path), "” tem ", nrow(table), " linhas e a série tem ", volumes, " volumes: a tabela precisa de ",
      "uma linha por volume. Escolha a tabela desta série."
    )
  }
  table
}

# The table that the preparation left beside a series, as a path; NULL without one that has one of the "columns". One that names
# nobody belongs to the only volume in the folder.
tv_volume_table_beside <- function(path, volumes, columns = "volume") {
  files <- setdiff(list.files(dirname(path), full.names = TRUE), path)
  tables <- grep("\\.(csv|tsv)$", files, value = TRUE, ignore.case = TRUE)
  alone <- !any(grepl("\\.(nii|hdr)(\\.gz)?$", setdiff(basename(files), basename(path)), ignore.case = TRUE))
  keys <- function(paths) do.call(rbind, lapply(tv_bids_entities(paths)[c("sub", "ses", "task", "run")], tv_person_keys))
  if (length(tables)) same <- keys(tables) == as.vector(keys(path))
  # As the preparation calls both: P05_mao-preparo.nii.gz and P05_mao-movimento.csv.
  common <- sub("movimento\\.csv$", "", basename(tables))
  namesake <- !common %in% c("", basename(tables)) & startsWith(basename(path), common)
  for (i in seq_along(tables)) {
    if (any(!same[, i], na.rm = TRUE) || !alone && !namesake[i] && !isTRUE(same["sub", i])) next
    table <- tryCatch(tv_read_table(tables[i]), error = function(problem) NULL)
    if (NROW(table) == volumes && any(columns %in% names(table))) return(tables[i])
  }
  NULL
}

# The volumes' numbers from 1: those of the table, where a series from which volumes were removed has gaps.
tv_volume_places <- function(table, count) {
  told <- table[["volume"]]
  if (!is.numeric(told) || anyNA(told) || any(told != round(told)) || any(diff(told) < 1)) return(seq_len(count))
  if (told[1] == 0) told + 1 else told
}

# The same for a series that was read: where volumes were removed before, the table beside it tells when the one given doesn't, and
# NULL says that neither does.
tv_numbers_of_volumes <- function(volume, table) {
  if (!tv_lacks_volumes(volume) || "volume" %in% names(table)) return(tv_volume_places(table, volume$volumes))
  beside <- tv_volume_table_beside(volume$path, volume$volumes)
  if (!is.null(beside)) tv_volume_places(tv_read_volume_table(beside, volume$volumes), volume$volumes)
}

# What realignment programs write: numbers between blanks, without a line of names. NULL for any other file. FSL's .par
# files begin with the turns, SPM's with the shifts.
bare_numbers <- function(path) {
  if (!tv_is_filled(path)) return(NULL)
  lines <- trimws(tv_read_lines(path, warn = FALSE))
  cells <- strsplit(lines[nzchar(lines)], "[[:space:]]+")
  if (length(cells) == 0 || any(lengths(cells) != length(cells[[1]]))) return(NULL)
  numbers <- suppressWarnings(as.numeric(unlist(cells)))
  if (anyNA(numbers)) return(NULL)
  table <- as.data.frame(matrix(numbers, length(cells), byrow = TRUE))
  if (length(table) == 6) {
    names(table) <- tv_motion_names()[if (grepl("\\.par$", path, ignore.case = TRUE)) c(4:6, 1:3) else 1:6]
  }
  table
}

# The six numbers as lines over the volumes: shifts above, turns in degrees below. "name" is what the axis calls a volume.
tv_draw_motion <- function(motion, name = "Volume") {
  graphics::par(mfrow = c(2, 1))
  halves <- list(list("Translação (mm)", 1:3, 1), list("Rotação (graus)", 4:6, 180 / pi))
  for (half in halves) {
    values <- motion[, half[[2]]] * half[[3]]
    tv_frame(c(1, nrow(motion)), range(values, -0.1, 0.1, na.rm = TRUE), name, half[[1]])
    graphics::matlines(values, lty = 1, lwd = 1.5, col = tv_palette(3))
    graphics::legend("topleft", c("x", "y", "z"), col = tv_palette(3), lwd = 2, horiz = TRUE, bty = "n", cex = 0.8)
  }
}

# A measure of each volume as a line, with pale bars behind the marked volumes and a dashed line at the limit.
tv_draw_course <- function(values, ylab, marked, limit = NULL) {
  graphics::par(mar = c(4.4, 4.6, 0.6, 1.2))
  tv_frame(c(1, length(values)), range(values, 0, limit, na.rm = TRUE), "Volume", ylab)
  at <- which(marked)
  edges <- graphics::par("usr")
  if (length(at)) {
    graphics::rect(at - 0.5, edges[3], at + 0.5, edges[4], col = grDevices::adjustcolor(tv_palette(2)[2], 0.2), border = NA)
  }
  if (!is.null(limit)) graphics::abline(h = limit, lty = 2, col = tv_palette(5)[5])
  graphics::lines(values, col = tv_palette(1))
}

# --- Steps ---

# The reference in larger voxels, at places between them: there, interpolation blurs both volumes alike, wherever the
# head lies. "slopes" tells how intensities change with each of the six numbers, and with the brightness.
prepare_level <- function(halvings, target, grid, mask, places, parts) {
  grid$data <- target
  # A thin volume keeps at least four slices.
  factor <- pmax(1, pmin(2^halvings, grid$dim %/% 4))
  coarse <- smoothed(grid, factor)
  body <- which(tv_coarser(replace(grid, "data", list(mask + 0)), factor)$data > 0.5)
  if (length(body) > places) body <- body[sample.int(length(body), places)]
  voxels <- arrayInd(body, coarse$dim) - 1 + stats::runif(3 * length(body), -0.5, 0.5)
  world <- cbind(voxels, 1) %*% t(coarse$affine)
  at <- function(data) tv_between(data, voxels[, 1], voxels[, 2], voxels[, 3])
  values <- at(coarse$data)
  more <- lapply(parts, function(part) at(smoothed(replace(grid, "data", list(part)), factor)$data))
  slopes <- do.call(cbind, c(list(slopes_by_motion(coarse, voxels, world, tv_middle(grid)), values, 1), more))
  list(
    factor = factor, world = world, values = values, slopes = slopes, square = crossprod(slopes),
    to_voxels = solve(coarse$affine)
  )
}

# How a volume's values at some places change with each of the six numbers.
slopes_by_motion <- function(volume, voxels, world, middle) {
  at <- function(data) tv_between(data, voxels[, 1], voxels[, 2], voxels[, 3])
  rise <- vapply(tv_slopes(volume$data), at, numeric(nrow(voxels))) %*% solve(volume$affine[1:3, 1:3])
  arm <- sweep(world[, 1:3], 2, middle)
  cbind(rise, arm[, c(2, 3, 1)] * rise[, c(3, 1, 2)] - arm[, c(3, 1, 2)] * rise[, c(2, 3, 1)])
}

# In larger voxels, and smoothed by a Gaussian of two of them: with one, the noise turns a head of 4 mm voxels by up to
# 0.4 degrees, with two by 0.2.
smoothed <- function(volume, factor) {
  # Here the products are large, and a fast BLAS takes a seventh of the time.
  before <- options(matprod = "default")
  on.exit(options(before))
  volume <- tv_coarser(volume, factor)
  volume$data <- tv_smooth_voxels(volume$data, rep(2 / sqrt(8 * log(2)), 3))
  volume
}

# Moves the places until the volume has there what the reference has; begins at the matrix "place".
settle <- function(data, grid, prepared, place, rounds) {
  grid$data <- data
  middle <- tv_middle(grid)
  for (level in prepared) {
    volume <- smoothed(grid, level$factor)
    for (round in seq_len(rounds)) {
      seen <- seen_from(volume, level, place)
      inside <- seen$inside
      differ <- seen$values - level$values
      square <- level$square
      if (!all(inside)) {
        differ[!inside] <- 0
        square <- square - crossprod(level$slopes[!inside, , drop = FALSE])
      }
      # Nothing tells a motion along which nothing changes: it stays 0.
      step <- qr.coef(qr(square, tol = 1e-12), crossprod(level$slopes, differ))
      step[is.na(step)] <- 0
      place <- place %*% undone(tv_motion_matrix(step[1:6], middle))
      if (sqrt(sum(step[1:3]^2)) + 80 * sqrt(sum(step[4:6]^2)) < 1e-3) break
    }
  }
  place
}

# What a volume shows at the places of a level when the head lies at "place", and which of them lie within it.
seen_from <- function(volume, level, place) {
  voxels <- level$world %*% t((level$to_voxels %*% place)[1:3, ])
  last <- volume$dim - 0.5
  inside <- voxels[, 1] >= -0.5 & voxels[, 1] <= last[1] & voxels[, 2] >= -0.5 & voxels[, 2] <= last[2] &
    voxels[, 3] >= -0.5 & voxels[, 3] <= last[3]
  list(voxels = voxels, inside = inside, values = tv_between(volume$data, voxels[, 1], voxels[, 2], voxels[, 3]))
}

# By how many mm noise may have moved the head that settle() found at "place", as a root mean square over a ball of 80 mm. Noise
# reaches over neighbouring voxels, so that only large pieces of the head tell apart what each adds to the motion. And the
# slopes of a noisy reference are too steep: beside the volume's own only what both share counts.
doubt_of <- function(data, grid, level, place) {
  volume <- smoothed(replace(grid, "data", list(data)), level$factor)
  seen <- seen_from(volume, level, place)
  slopes <- level$slopes * seen$inside
  left <- qr.resid(qr(slopes), (seen$values - level$values) * seen$inside)
  motion <- qr.resid(qr(slopes[, -(1:6)]), slopes[, 1:6])
  own <- slopes_by_motion(volume, seen$voxels, level$world, tv_middle(grid)) * seen$inside
  pieces <- apply(level$world[, 1:3], 2, cut, 4, labels = FALSE) %*% c(1, 4, 16)
  shares <- tryCatch(rowsum(motion * left, pieces) %*% solve(crossprod(own, motion)), error = function(e) Inf)
  squares <- colSums(as.matrix(shares)^2)
  sqrt(sum(squares * c(1, 1, 1, rep(2 * 80^2 / 5, 3))))
}

undone <- function(rigid) {
  turn <- t(rigid[1:3, 1:3])
  rbind(cbind(turn, -turn %*% rigid[1:3, 4]), c(0, 0, 0, 1))
}

motion_numbers <- function(matrix, centre) {
  turn <- matrix[1:3, 1:3]
  c(
    matrix[1:3, 4] + turn %*% centre - centre,
    atan2(turn[3, 2], turn[3, 3]), -asin(max(-1, min(1, turn[3, 1]))), atan2(turn[2, 1], turn[1, 1])
  )
}

cubic <- function(data, voxels) {
  size <- dim(data)
  step <- cumprod(c(1, size))[1:3]
  sides <- Map(function(at, n, by) {
    at <- pmin.int(pmax.int(at, 0), n - 1)
    low <- floor(at)
    part <- at - low
    list(
      index = lapply(-1:2, function(k) as.integer(pmin.int(pmax.int(low + k, 0), n - 1) * by)),
      weight = list(
        ((-0.5 * part + 1) * part - 0.5) * part, (1.5 * part - 2.5) * part^2 + 1,
        ((-1.5 * part + 2) * part + 0.5) * part, (0.5 * part - 0.5) * part^2
      )
    )
  }, voxels, size, step)
  x <- sides[[1]]
  total <- 0
  for (k in 1:4) {
    for (j in 1:4) {
      row <- sides[[3]]$index[[k]] + sides[[2]]$index[[j]] + 1L
      line <- x$weight[[1]] * data[row + x$index[[1]]] + x$weight[[2]] * data[row + x$index[[2]]] +
        x$weight[[3]] * data[row + x$index[[3]]] + x$weight[[4]] * data[row + x$index[[4]]]
      total <- total + sides[[3]]$weight[[k]] * sides[[2]]$weight[[j]] * line
    }
  }
  total
}
