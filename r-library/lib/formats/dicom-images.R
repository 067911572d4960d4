# The images of a DICOM series: where each lies in space, how it was weighted and how its pixels are stored.

# Reads the headers of files; with "series", of those that belong to it. A second copy of an image is left out.
# Gives
#
#   images   a data frame with a row for each image: file (its place in "files"), frame (its place there), the columns of
#            NUMBERS, type (what the file calls such images) and seriesDescription. Directions are those of DICOM, towards
#            left, back and top.
#   files    for each file a list of path, syntax (how its pixels are stored), endian and pixels (where they begin)
#   used     how many files these images come from, copies included
tv_read_dicom_images <- function(paths, series = NULL, told = function(share) NULL) {
  files <- images <- types <- descriptions <- vector("list", length(paths))
  seen <- new.env()
  used <- 0
  for (i in seq_along(paths)) {
    if (i %% 100 == 0) told(i / length(paths))
    set <- tv_read_dicom(paths[i])
    if (is.null(set$pixels) || !is.null(series) && !identical(tv_dicom_value(set, "series"), series)) next
    used <- used + 1
    numbers <- numbers_of_images(set)
    type <- vapply(if (is.null(set$frames)) list(set) else set$frames, type_told, "")
    # Careless programs give all images one UID.
    uid <- tv_dicom_value(set, "uid")
    id <- paste(c(uid, numbers[1, ], type[1]), collapse = " ")
    if (length(uid) && !is.null(seen[[id]])) next
    if (length(uid)) seen[[id]] <- TRUE
    files[[i]] <- set[c("path", "syntax", "endian", "pixels")]
    images[[i]] <- cbind(file = i, numbers)
    types[[i]] <- rep_len(type, nrow(numbers))
    descriptions[[i]] <- rep_len(c(tv_dicom_value(set, "seriesDescription"), NA)[1], nrow(numbers))
  }
  images <- as.data.frame(do.call(rbind, images))
  images$type <- unlist(types)
  images$seriesDescription <- unlist(descriptions)
  for (setting in c("echoTime", "repetitionTime", "inversionTime", "flipAngle")) images[[setting]] <- tv_settle(images[[setting]])
  list(images = images, files = files, used = used)
}

# Numbers of which those that differ by rounding only have become one, the most frequent of them.
tv_settle <- function(numbers, share = 1e-3, absolute = 0) {
  known <- sort(unique(numbers))
  if (length(known) < 2) return(numbers)
  group <- cumsum(c(TRUE, diff(known) >= pmax(absolute, share * abs(known[-length(known)]))))
  at <- match(numbers, known)
  often <- order(-tabulate(at, length(known)))
  known[often[match(group, group[often])]][at]
}

# How many numbers there are of each. Behind them come acquired (the time of day), kind (a place in tv_dicom_kinds, or
# 0), b, x, y, z, turn (the weighting by diffusion and its direction) and slices, which is above 1 for a mosaic: that
# shows a whole volume.
NUMBERS <- c(
  rows = 1, columns = 1, position = 3, orientation = 6, spacing = 2, thickness = 1, gap = 1, slope = 1,
  intercept = 1, seriesNumber = 1, instance = 1, temporalPosition = 1, time = 1, dimension = 8, acquisition = 1, triggerTime = 1,
  frameReference = 1, echoTime = 1, repetitionTime = 1, inversionTime = 1, flipAngle = 1, samples = 1, bits = 1, stored = 1, high = 1,
  signed = 1
)
# Where files of many images keep what others have at another place.
INSTEAD <- c(
  echoTime = "effectiveEchoTime", inversionTime = "inversionTimes", acquisition = "frameAcquisition",
  triggerTime = "triggerDelay"
)
COLUMNS <- make.unique(rep(names(NUMBERS), NUMBERS), "")
POSITION <- paste0("position", c("", 1:2))
ORIENTATION <- paste0("orientation", c("", 1:5))

numbers_of_images <- function(set) {
  count <- max(1, tv_dicom_value(set, "frames"), na.rm = TRUE)
  if (!can_hold(set, count)) tv_damaged(basename(set$path))
  numbers <- if (is.null(set$frames)) {
    matrix(numbers_of(set), count, length(COLUMNS) + 7, byrow = TRUE)
  } else {
    do.call(rbind, lapply(set$frames, numbers_of))
  }
  colnames(numbers) <- c(COLUMNS, "acquired", "kind", "b", "x", "y", "z", "turn")
  # Older files of many images place the first and tell how far the others lie from it.
  offsets <- tv_dicom_value(set, "frameOffsets")
  if (is.null(offsets)) offsets <- (tv_dicom_value(set, "frameSlices") - 1) * numbers[1, "gap"]
  if (is.null(set$frames) && length(offsets) == nrow(numbers)) {
    numbers[, POSITION] <- numbers[, POSITION] + outer(offsets, tv_dicom_normal(numbers[1, ORIENTATION]))
  }
  cbind(frame = seq_len(nrow(numbers)), numbers, slices = slices_of(set))
}

# Whether so many images can be in the file, before anything is made ready for them.
can_hold <- function(set, count) {
  stored <- max(file.size(set$path), length(set$bytes)) - set$pixels
  told <- unlist(tv_dicom_values(set, c("rows", "columns", "bits")))
  size <- count * prod(told) / 8
  if (set$packed) count <= stored / 8 && size <= tv_most_unpacked(stored) else size <= stored + 1
}

numbers_of <- function(set) {
  found <- stats::setNames(tv_dicom_values(set, names(NUMBERS)), names(NUMBERS))
  for (name in names(INSTEAD)) {
    if (is.null(found[[name]])) found[name] <- list(tv_dicom_value(set, INSTEAD[[name]]))
  }
  numbers <- lapply(names(NUMBERS), function(name) {
    if (is.null(found[[name]])) rep(NA, NUMBERS[[name]]) else found[[name]][seq_len(NUMBERS[[name]])]
  })
  maker <- toupper(c(tv_dicom_value(set, "manufacturer"), "")[1])
  c(unlist(numbers), acquired_at(set), kind_of(set, maker), diffusion_of(set, maker))
}

# The time of day as a number like 235959.5.
acquired_at <- function(set) {
  own <- tv_dicom_values(set, c("frameAcquired", "acquisitionTime", "acquisitionDateTime"))
  if (is.null(own[[1]]) && length(own[[2]])) return(own[[2]][1])
  told <- c(own[[1]], own[[3]])
  # "20240102235959.5-0300"
  if (length(told)) suppressWarnings(as.numeric(substr(sub("[-+].*", "", told[1]), 9, 30))) else NA
}

# Kinds of images that one series may hold of the same place and moment, by what files call them.
tv_dicom_kinds <- c("magnitude", "fase", "parte real", "parte imaginária", "água", "gordura", "em fase", "fora de fase")
KINDS <- c(
  M = 1, MAGNITUDE = 1, P = 2, PHASE = 2, `PHASE MAP` = 2, R = 3, REAL = 3, I = 4, IMAGINARY = 4, W = 5, WATER = 5,
  F = 6, FAT = 6, IP = 7, IN_PHASE = 7, OP = 8, OPP_PHASE = 8, OUT_PHASE = 8
)

type_of_image <- function(set) {
  told <- tv_dicom_values(set, c("frameType", "imageType"))
  if (is.null(told[[1]])) told[[2]] else told[[1]]
}

type_told <- function(set) paste(type_of_image(set)[-(1:2)], collapse = " ")

kind_of <- function(set, maker) {
  kinds <- KINDS[c(type_of_image(set)[-(1:2)], tv_dicom_value(set, "component"))]
  if (startsWith(maker, "GE")) {
    kinds <- c(kinds, c(1, 2, 3, 4)[tv_dicom_private(set, "GEMS_PARM_01", "0043:2f", "uint16")[1] + 1])
  }
  # Water and fat are magnitudes, too.
  max(0, kinds, na.rm = TRUE)
}

slices_of <- function(set) {
  if (!"MOSAIC" %in% tv_dicom_value(set, "imageType")) return(1)
  count <- tv_dicom_private(set, "SIEMENS MR HEADER", "0019:0a", "uint16")
  if (is.null(count)) count <- as.numeric(tv_dicom_csa(set, "NumberOfImagesInMosaic"))
  c(count, NA)[1]
}

# The b value and the direction: 0 0 0 where there is none, NA where it cannot be known. From the standard elements,
# else the makers' own. Behind them a number that differs between directions, even those that cannot be known.
diffusion_of <- function(set, maker) {
  found <- NULL
  b <- tv_dicom_value(set, "b")
  direction <- tv_dicom_value(set, "direction")
  if (is.null(b) || is.null(direction)) {
    own <- Find(function(name) startsWith(maker, name), names(OF_MAKERS))
    if (length(own)) {
      found <- OF_MAKERS[[own]](set)
      if (is.null(b)) b <- found$b
      direction <- found$direction
    }
  }
  if (length(b) == 0) return(rep(NA, 5))
  turn <- if (length(found$along) == 3) sum(found$along * c(1, 10, 100)) else 0
  c(b[1], if (length(direction) == 3 && isTRUE(b[1] > 0)) direction else c(0, 0, 0), turn)
}

OF_MAKERS <- list(
  SIEMENS = function(set) {
    if (!any(set$tags %/% 65536 == 0x19)) {
      # Older scanners tell it in their own header only.
      return(list(
        b = as.numeric(tv_dicom_csa(set, "B_value")),
        direction = as.numeric(tv_dicom_csa(set, "DiffusionGradientDirection"))
      ))
    }
    list(
      b = tv_dicom_private(set, "SIEMENS MR HEADER", "0019:0c", "number"),
      direction = tv_dicom_private(set, "SIEMENS MR HEADER", "0019:0e", "float64")
    )
  },
  PHILIPS = function(set) {
    direction <- lapply(c("2005:b0", "2005:b1", "2005:b2"), function(tag) {
      tv_dicom_private(set, "Philips MR Imaging DD 001", tag, "float32")
    })
    list(b = tv_dicom_private(set, "Philips Imaging DD 001", "2001:03", "float32"), direction = unlist(direction))
  },
  GE = function(set) {
    along <- unlist(lapply(c("0019:bb", "0019:bc", "0019:bd"), function(tag) {
      tv_dicom_private(set, "GEMS_ACQU_01", tag, "number")
    }))
    # Some versions add a billion to the b value.
    list(
      b = tv_dicom_private(set, "GEMS_PARM_01", "0043:39", "number")[1] %% 1e9,
      direction = if (length(along) == 3) from_ge(set, along), along = along
    )
  }
)

# GE tells directions along the frequency, the phase and the slices. How these lie in the person is known for
# the usual axial acquisition only.
from_ge <- function(set, along) {
  orientation <- c(tv_dicom_value(set, "orientation"), rep(NA, 6))[1:6]
  normal <- tv_dicom_normal(orientation)
  usual <- identical(tv_dicom_value(set, "patientPosition"), "HFS") &&
    identical(tv_dicom_value(set, "phaseAxis"), "COL") && isTRUE(normal[3] > max(abs(normal[1:2])))
  if (usual) as.vector(cbind(matrix(-orientation, 3), normal) %*% along) else c(NA, NA, NA)
}

# The direction that stands upright on an image, from the directions of its rows and columns.
tv_dicom_normal <- function(orientation) {
  row <- orientation[1:3]
  column <- orientation[4:6]
  row[c(2, 3, 1)] * column[c(3, 1, 2)] - row[c(3, 1, 2)] * column[c(2, 3, 1)]
}
