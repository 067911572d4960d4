# Where electrodes lie on the head, by their names or by the recording, and what follows from it: bipolar pairs,
# neighbours, interpolation and current density by spherical splines.

# Places as a recording's channels keep them: x, y and z in mm (right, front, up). They may come in metres, in centimetres
# or on a model head of radius 1, which the size of a head tells apart; what is not finite, or lies at the origin, is no
# place.
tv_positions <- function(x, y, z) {
  places <- cbind(x = x, y = y, z = z)
  far <- sqrt(rowSums(places^2))
  places[!is.finite(far) | far == 0, ] <- NA
  size <- stats::median(far[far > 0], na.rm = TRUE)
  if (is.finite(size)) places <- places * c(1000, HEAD, 1, 10, 1)[findInterval(size, c(0, 0.3, 2, 5, 15))]
  as.data.frame(places)
}

# The radius of the model head in mm.
HEAD <- 95

# An electrode's name in today's spelling, without its kind, reference and unit: "EEG FP1-REF" is Fp1, and T3 is T7. A
# pair such as Fp1-F7 is no electrode and stays as it is.
tv_electrode <- function(labels) {
  # Some recorders fill a name up with dots: "C3..".
  names <- sub("[.]+$", "", sub("\\s*\\[.*", "", trimws(tolower(labels))))
  names <- sub("^(eeg|seeg|ieeg|ecog|meg)[ _-]+", "", names)
  names <- gsub("['`\u2019]", "", sub("[-_ /](ref|le|re|av|avg|ar|car|[am][12]|a1\\+?a2|m1\\+?m2)$", "", names))
  # Sleep laboratories write C4A1 for C4 against the ear.
  names <- sub("^([a-z]+[0-9])[am][12]$", "\\1", names)
  old <- c(t3 = "t7", t4 = "t8", t5 = "p7", t6 = "p8")
  replaced <- names %in% names(old)
  names[replaced] <- old[names[replaced]]
  names <- toupper(names)
  names <- sub("^FP", "Fp", names)
  sub("Z$", "z", names)
}

# Where the electrodes of the 10-20 system and its 10-10 extension lie on the model head, found by geometry from
# their names: a matrix x, y, z in mm, with NA for other names.
tv_standard_positions <- function(labels) {
  names <- tv_electrode(labels)
  # BioSemi's large caps count their electrodes from A1 to H32, and their C3 lies elsewhere.
  if (any(grepl("^A([3-9]|[1-3][0-9])$", names))) names[grepl("^[A-H][0-9]+$", names)] <- NA
  found <- STANDARD()[match(names, rownames(STANDARD())), , drop = FALSE]
  rownames(found) <- labels
  found * HEAD
}

# The ring through Fpz, T7, Oz and T8 is the model's equator; a tenth of the way from nose to nape is 22.5° there,
# and a tenth of the ring 18°. Each row of electrodes lies on the circle through its ends and its middle.
STANDARD <- local({
  table <- NULL
  function() {
    if (is.null(table)) table <<- place_standard()
    table
  }
})

place_standard <- function() {
  # "down" is the angle from the vertex, "around" the angle from the nose to the right.
  at <- function(down, around) {
    down <- down * pi / 180
    around <- around * pi / 180
    cbind(sin(down) * sin(around), sin(down) * cos(around), cos(down))
  }
  named <- function(names, places) matrix(places, ncol = 3, dimnames = list(names, NULL))
  middle <- c("Nz", "Fpz", "AFz", "Fz", "FCz", "Cz", "CPz", "Pz", "POz", "Oz", "Iz")
  places <- named(middle, at(abs(seq(-5, 5)) * 22.5, rep(c(0, 180), c(5, 6))))
  rows <- c("Fp", "AF", "F", "FT", "T", "TP", "P", "PO", "O")
  ring <- seq_along(rows) * 18
  places <- rbind(
    places, named(paste0(rows, c(1, rep(7, 7), 1)), at(90, -ring)), named(paste0(rows, c(2, rep(8, 7), 2)), at(90, ring)),
    named(paste0(rows, 9), at(112.5, -ring)), named(paste0(rows, 10), at(112.5, ring))
  )
  inner <- c(AF = "AF", F = "F", FT = "FC", T = "C", TP = "CP", P = "P", PO = "PO")
  for (row in names(inner)) {
    ends <- places[paste0(row, c(7, 8)), ]
    between <- on_arc(ends[1, ], places[paste0(inner[[row]], "z"), ], ends[2, ], seq(1, 7) / 8)
    places <- rbind(places, named(paste0(inner[[row]], c(5, 3, 1, 0, 2, 4, 6)), between)[-4, ])
  }
  # The ear lobes and the mastoids lie below the ring.
  rbind(places, A1 = places["T9", ], A2 = places["T10", ], M1 = places["TP9", ], M2 = places["TP10", ])
}

# Places along the circle through three points of the sphere, at parts of the way from the first to the last.
on_arc <- function(first, middle, last, parts) {
  cross <- function(a, b) c(a[2] * b[3] - a[3] * b[2], a[3] * b[1] - a[1] * b[3], a[1] * b[2] - a[2] * b[1])
  normal <- cross(middle - first, last - first)
  normal <- normal / sqrt(sum(normal^2))
  centre <- normal * sum(normal * first)
  start <- first - centre
  aside <- cross(normal, start)
  angle <- function(point) atan2(sum((point - centre) * aside), sum((point - centre) * start)) %% (2 * pi)
  turn <- parts * angle(last)
  rep(centre, each = length(parts)) + outer(cos(turn), start) + outer(sin(turn), aside)
}

# Where a recording's channels lie on the head's sphere: list(places, a matrix of x, y, z in mm from the sphere's
# centre with a row for each channel; radius in mm; source: "arquivo", "nome" or NA when nothing tells). With
# standard = TRUE the names alone count.
tv_head <- function(channels, standard = FALSE) {
  own <- as.matrix(channels[c("x", "y", "z")])
  if (standard) own[] <- NA
  known <- !is.na(own[, 1])
  # A sphere through fewer places would be a guess.
  if (sum(known) < 5) own[] <- NA
  known <- !is.na(own[, 1])
  sphere <- if (any(known)) fit_sphere(own[known, , drop = FALSE]) else c(0, 0, 0, HEAD)
  places <- own - rep(sphere[1:3], each = nrow(own))
  by_name <- tv_standard_positions(channels$label) * sphere[4] / HEAD
  places[!known, ] <- by_name[!known, ]
  dimnames(places) <- list(channels$label, c("x", "y", "z"))
  source <- ifelse(known, "arquivo", ifelse(is.na(places[, 1]), NA, "nome"))
  list(places = places, radius = sphere[4], centre = sphere[1:3], source = unname(source))
}

# The centre and the radius of the sphere that fits points best, by linear least squares.
fit_sphere <- function(points) {
  found <- qr.solve(cbind(2 * points, 1), rowSums(points^2))
  c(found[1:3], sqrt(found[4] + sum(found[1:3]^2)))
}

# The pairs of electrodes that are neighbours, as tv_clusters() takes them: two are when no third one lies in the ball
# that has them at its ends. This needs no distance to be chosen and suits any number of electrodes. "places" count from
# the middle of the head, as tv_head() gives them.
tv_electrode_pairs <- function(places) {
  squared <- as.matrix(stats::dist(places))^2
  # On a measured head the ball between the ears may hold nobody: further than a quarter of the way around is not near.
  across <- tcrossprod(places / sqrt(rowSums(places^2))) < -0.01
  near <- squared > 0 & !across
  for (k in seq_len(nrow(squared))) {
    # The edge of the ball counts as inside, since opposite ends of the head have all others there.
    clear <- outer(squared[, k], squared[, k], "+") > 1.01 * squared
    clear[k, ] <- clear[, k] <- TRUE
    near <- near & clear
  }
  unname(which(near & upper.tri(near), arr.ind = TRUE))
}

# The weights with which the signals at some places give those at others, by spherical splines (Perrin 1989): a row
# for each place of "to" and a column for each of "from". "order" is the stiffness m.
tv_spline_weights <- function(from, to, order = 4) {
  count <- nrow(from)
  system <- rbind(cbind(spline_kernel(from, from, order) + diag(1e-5, count), 1), c(rep(1, count), 0))
  cbind(spline_kernel(to, from, order), 1) %*% solve(system)[, seq_len(count)]
}

# The weights that turn potentials into the current density at the same places, in the signal's unit per mm²: the
# Laplacian of the splines with its sign turned. It is the same for any reference.
tv_current_density <- function(places, radius, order = 4) {
  count <- nrow(places)
  system <- rbind(cbind(spline_kernel(places, places, order) + diag(1e-5, count), 1), c(rep(1, count), 0))
  spline_kernel(places, places, order - 1) %*% solve(system)[seq_len(count), seq_len(count)] / radius^2
}

# The sum of fifty Legendre polynomials of the cosine between places.
spline_kernel <- function(a, b, order) {
  unit <- function(places) places / sqrt(rowSums(places^2))
  cosine <- pmin(pmax(tcrossprod(unit(a), unit(b)), -1), 1)
  dim(cosine) <- c(nrow(a), nrow(b))
  before <- 1
  now <- cosine
  total <- 0
  for (n in 1:50) {
    total <- total + now * (2 * n + 1) / (n * (n + 1))^order
    following <- ((2 * n + 1) * cosine * now - n * before) / (n + 1)
    before <- now
    now <- following
  }
  total / (4 * pi)
}

# Pairs of channels written as "Fp1-F7, F7-T7", or without a text the eighteen of the classic longitudinal montage:
# a data frame of name, first and second, which are numbers among "labels", or NA when the recording lacks one.
tv_bipolar_pairs <- function(text, labels) {
  if (is.null(text)) text <- LONGITUDINAL
  pairs <- trimws(strsplit(text, "[,;]")[[1]])
  pairs <- pairs[nzchar(pairs)]
  ends <- lapply(pairs, function(pair) find_ends(pair, labels))
  data.frame(
    name = pairs, first = vapply(ends, `[`, 0L, 1), second = vapply(ends, `[`, 0L, 2), stringsAsFactors = FALSE
  )
}

LONGITUDINAL <- paste(
  "Fp1-F7, F7-T7, T7-P7, P7-O1, Fp1-F3, F3-C3, C3-P3, P3-O1, Fz-Cz, Cz-Pz, Fp2-F4, F4-C4, C4-P4, P4-O2,",
  "Fp2-F8, F8-T8, T8-P8, P8-O2"
)

# Names may hold hyphens themselves, so each hyphen is tried as the one between them.
find_ends <- function(pair, labels) {
  hyphens <- gregexpr("-", pair, fixed = TRUE)[[1]]
  if (hyphens[1] < 0) {
    tv_fail("“", pair, "” não é um par de canais. Escreva os pares como “Fp1-F7, F7-T7”.")
  }
  for (at in hyphens) {
    found <- tv_find_channels(c(substr(pair, 1, at - 1), substring(pair, at + 1)), labels)
    if (!anyNA(found)) return(found)
  }
  c(NA_integer_, NA_integer_)
}

# Which channels of a recording are differences between two electrodes, such as "EEG Fp1-F7". What most are measured against,
# as Cz in Fp1-Cz and C3-Cz, is their reference, and they are no pairs. So are the ears, but where A2-A3 or A'1-A'2 is there
# too, A1-A2 lie along one electrode in the brain. The signal viewer goes by the same rule.
tv_is_pair <- function(labels) {
  names <- gsub("['`\u2019]", "'", trimws(tolower(labels)))
  names <- spelled_out(sub("^'(.*)'$", "\\1", gsub("\\s*\\[.*|[.]+$", "", names)))
  is_pair <- grepl(TWO_ELECTRODES, names, perl = TRUE)
  part <- function(text) ifelse(is_pair, sub(TWO_ELECTRODES, text, names, perl = TRUE), NA)
  second <- part("\\3\\4")
  ears <- c("a1", "a2", "m1", "m2")
  along <- is_pair & part("\\1") == part("\\3")
  in_brain <- along & part("\\1") %in% part("\\1")[along & !(part("\\1\\2") %in% ears & second %in% ears)]
  common <- names(which(table(second) > length(labels) / 2))
  is_pair & (in_brain | !second %in% ears) & !(length(labels) > 1 & second %in% common)
}

# "LA1-2" as LA1-LA2 where LA2-3 or the like is there too. Else a number at the end tells channels of one name apart.
spelled_out <- function(names) {
  step <- "^(.*[a-z]'?)([0-9]+)\\s*[-\u2013:/_]\\s*([0-9]+)$"
  part <- function(text) ifelse(grepl(step, names), sub(step, text, names), NA)
  is_step <- (as.numeric(part("\\3")) == as.numeric(part("\\2")) + 1) %in% TRUE
  steps <- unique(data.frame(electrode = part("\\1"), from = part("\\2"))[is_step, ])
  goes_on <- is_step & part("\\1") %in% steps$electrode[duplicated(steps$electrode)]
  ifelse(goes_on, part("\\1\\2-\\1\\3"), sub("-[0-9]+$", "", names))
}

TWO_ELECTRODES <- local({
  kind <- "(?:(?:[si]?eeg|ecog|meg|pol)[ _-]+)?"
  electrode <- "([a-z]+)('?[0-9z]+h?'?)"
  paste0("^", kind, electrode, "\\s*[-\u2013:/_]\\s*", kind, electrode, "$")
})

# Whether most EEG channels are such pairs.
tv_is_bipolar <- function(labels) isTRUE(mean(tv_is_pair(labels[tv_channel_type(labels) == "EEG"])) > 0.5)

# The numbers of the channels in a text such as "T7, O2". A name that isn't there stops the run.
tv_listed_channels <- function(text, labels) {
  names <- trimws(strsplit(text, "[,;]")[[1]])
  names <- names[nzchar(names)]
  found <- tv_find_channels(names, labels)
  if (anyNA(found)) {
    tv_fail(
      "O registro não tem o canal “", names[is.na(found)][1], "”. Corrija o nome. Os canais são: ",
      tv_listed(labels), "."
    )
  }
  found
}

# The numbers of a recording's channels that a text names to be left out. Those of another rate are out already.
tv_unwanted_channels <- function(text, recording) {
  every <- recording$all$label
  which(recording$channels$label %in% every[tv_listed_channels(text, every)])
}

# The numbers of channels by their names, as people write them: T3 also finds "EEG T7-Ref". NA for what isn't there.
tv_find_channels <- function(names, labels) {
  names <- trimws(names)
  found <- match(tolower(names), tolower(labels))
  loose <- is.na(found)
  found[loose] <- match(tv_electrode(names[loose]), tv_electrode(labels))
  found
}
