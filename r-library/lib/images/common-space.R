# How a scan is brought to a common space beyond what an affine transform can do: a field bends it until it
# agrees with the reference voxel by voxel.

# The template that a card uses when none was given to it: the one that ANTs keeps in the person's folder, else
# the one that TV_TEMPLATE_MNI names. NULL when there is none.
tv_template <- function() {
  places <- c(path.expand("~/.antspy/mni.nii.gz"), Sys.getenv("TV_TEMPLATE_MNI"))
  found <- places[nzchar(places) & file.exists(places)]
  if (length(found)) found[1]
}

# Finds the field between a reference and a scan that an affine transform ("matrix", from tv_register()) has
# brought near. Gives "forward", from each place of the reference to where the scan shows the same, and
# "inverse", which leads back, both on the reference's grid and in mm of its world; how much of the reference's
# local contrast the scan explains with the field and without it ("agreement" and "before", from 0 to 1); and how
# much of that it explains the wrong way round, bright where the reference is dark ("opposite", from 0 to 1). The
# same volumes give the same numbers. "told" hears how far the work is, from 0 to 1.
#
# At each voxel the scan's intensities are first fitted to the reference's in the surroundings, so that their
# correlation counts, not their scale. What then still differs tells, with the reference's edges, where to go
# (Lucas and Kanade 1981). Small, smooth steps, one through the other, don't fold (Vercauteren et al. 2009).
tv_deform <- function(reference, scan, matrix, told = function(share) NULL) {
  grid <- working_grid(reference)
  fixed <- in_range(tv_resample(reference, grid, method = "media"))
  moved <- in_range(tv_resample(scan, grid, matrix, "media", NA))
  whole <- tv_whole_head(list(reference, scan))
  if (whole > 0) {
    # Beside the brain that one of them shows alone there is nothing to compare.
    alone <- if (whole == 1) moved$data else fixed$data
    alone[!is.finite(alone)] <- 0
    moved$data[!tv_dilate(tv_fill_holes(alone > tv_otsu(alone)), 1)] <- NaN
  }
  scan <- moved
  fixed <- with_known(fixed)
  told(0.05)
  still <- replace(grid, "data", list(array(0, c(grid$dim, 3))))
  field <- still
  done <- 0
  for (level in seq_along(LEVELS)) {
    coarse <- tv_coarser(fixed, LEVELS[level])
    field <- bend(
      coarse, with_known(tv_coarser(scan, LEVELS[level])), tv_field_on(field, coarse), ROUNDS[level],
      function(share) told(0.05 + 0.75 * (done + share * WORK[level]))
    )
    done <- done + WORK[level]
  }
  inverse <- tv_invert_field(field)
  scan <- with_known(scan)
  told(0.9)
  before <- agreement(fixed, scan, still)
  result <- list(
    forward = tv_field_on(field, reference), inverse = tv_field_on(inverse, reference),
    agreement = agreement(fixed, scan, field)$share, before = before$share, opposite = before$opposite
  )
  told(1)
  result
}

# From coarse to fine: how many voxels of the working grid become one, the rounds there, and the share of the
# time that they take. Coarser voxels or more rounds with coarse ones led further from the known fields of the
# example head: they drift along its edges.
LEVELS <- c(3, 2, 1)
ROUNDS <- c(4, 15, 8)
WORK <- c(0.02, 0.18, 0.8)

# Standard deviations of Gaussians, in voxels: the surroundings in which intensities are compared, those in which
# one step is found, and what smooths the field after each.
SURROUNDINGS <- 3
STEP <- 1.5
FIELD <- 2

# Variance that counts as noise, for intensities from 0 to 1.
NOISE <- 1e-4

# Cubes of some 2 mm for a human head, over the reference's tissue and a little around it.
working_grid <- function(reference) {
  small <- tv_coarser(reference, pmax(1, round(4 / reference$spacing)))
  known <- is.finite(small$data)
  tissue <- known & small$data > tv_otsu(small$data[known])
  bounds <- tv_bounds(tissue, 4)
  part <- tv_crop(small, bounds)
  voxel <- min(reference$spacing)
  size <- max((tv_bounds(tissue)[2, ] - tv_bounds(tissue)[1, ] + 1) * small$spacing)
  tv_grid(part, voxel * max(1, round(size / 96 / voxel)))
}

# Intensities from 0 to 1 but for a few extreme ones.
in_range <- function(volume) {
  limits <- stats::quantile(volume$data[is.finite(volume$data)], c(0.01, 0.995), names = FALSE)
  volume$data <- (volume$data - limits[1]) / max(diff(limits), 1e-9)
  volume
}

# Which voxels have an intensity ("known"); the others become 0.
with_known <- function(volume) {
  volume$known <- is.finite(volume$data)
  volume$data[!volume$known] <- 0
  volume
}

# How two arrays go together in the surroundings of each voxel: their means, covariance and the second one's variance. Where
# only some voxels are "known" (an array, else NULL), only they count.
go_together <- function(fixed, seen, known, around) {
  mean <- if (is.null(known)) around else {
    share <- pmax(around(known), 1e-3)
    function(data) around(data * known) / share
  }
  found <- list(fixed = mean(fixed), seen = mean(seen))
  found$together <- mean(fixed * seen) - found$fixed * found$seen
  found$varies <- mean(seen^2) - found$seen^2 + NOISE
  found
}

bend <- function(fixed, scan, field, rounds, told) {
  size <- fixed$dim
  count <- prod(size)
  here <- list(
    rep(seq_len(size[1]) - 1, size[2] * size[3]), rep(rep(seq_len(size[2]) - 1, each = size[1]), size[3]),
    rep(seq_len(size[3]) - 1, each = size[1] * size[2])
  )
  read <- function(data, shift) {
    tv_between(data, here[[1]] + shift[, 1], here[[2]] + shift[, 2], here[[3]] + shift[, 3])
  }
  around <- function(data, width) tv_smooth_voxels(array(data, size), rep(width, 3))
  to_voxels <- t(solve(fixed$affine[1:3, 1:3]))
  shift <- matrix(field$data, count) %*% to_voxels
  edges <- tv_slopes(fixed$data)
  steer <- steering(edges, function(data) around(data, STEP))
  for (round in seq_len(rounds)) {
    seen <- array(read(scan$data, shift), size)
    known <- if (!all(scan$known)) array((read(scan$known, shift) > 1 - 1e-6) + 0, size)
    found <- go_together(fixed$data, seen, known, function(data) around(data, SURROUNDINGS))
    differs <- fixed$data - found$fixed - found$together / found$varies * (seen - found$seen)
    if (!is.null(known)) differs <- differs * known
    step <- steer(lapply(edges, function(edge) around(differs * edge, STEP)))
    step <- step * pmin(1, 1 / pmax(sqrt(rowSums(step^2)), 1e-9))
    shift <- step + read(array(shift, c(size, 3)), step)
    shift <- matrix(tv_smooth_voxels(array(shift, c(size, 3)), rep(FIELD, 3)), count)
    told(round / rounds)
  }
  field$data <- array(shift %*% solve(to_voxels), c(size, 3))
  field
}

# Solves at each voxel for the step that the edges around it ask for: three equations, whose matrix is the same
# in every round.
steering <- function(edges, around) {
  square <- function(a, b) around(edges[[a]] * edges[[b]])
  xx <- square(1, 1)
  yy <- square(2, 2)
  zz <- square(3, 3)
  xy <- square(1, 2)
  xz <- square(1, 3)
  yz <- square(2, 3)
  # Along an edge, and where there is none, nothing tells where to go: there the step is short.
  doubt <- 0.1 * (xx + yy + zz) + NOISE
  xx <- xx + doubt
  yy <- yy + doubt
  zz <- zz + doubt
  a <- yy * zz - yz^2
  b <- xz * yz - xy * zz
  c <- xy * yz - xz * yy
  d <- xx * zz - xz^2
  e <- xy * xz - xx * yz
  f <- xx * yy - xy^2
  whole <- xx * a + xy * b + xz * c
  function(push) {
    x <- push[[1]] / whole
    y <- push[[2]] / whole
    z <- push[[3]] / whole
    cbind(c(a * x + b * y + c * z), c(b * x + d * y + e * z), c(c * x + e * y + f * z))
  }
}

# The share of the reference's local variance that the scan explains through a field; and of all voxels that go
# together, the share that do so with the opposite sign.
agreement <- function(fixed, scan, field) {
  seen <- tv_warp(scan, fixed, field)$data
  # Where the scan doesn't reach there is nothing to explain.
  known <- (tv_warp(replace(scan, "data", list(scan$known + 0)), fixed, field)$data > 1 - 1e-6) + 0
  around <- function(data) tv_smooth_voxels(data, rep(SURROUNDINGS, 3))
  found <- go_together(fixed$data, seen, known, around)
  varies <- go_together(fixed$data, fixed$data, known, around)$varies * known
  together <- found$together * known
  explained <- together^2 / found$varies
  # Noise goes with nothing, and the scalp's strong contrast counts no more than the brain's.
  strength <- ifelse(varies > 10 * NOISE, explained / varies, 0)
  list(
    share = sum(explained) / sum(varies), opposite = sum(strength[together < 0]) / max(sum(strength), 1e-9)
  )
}
