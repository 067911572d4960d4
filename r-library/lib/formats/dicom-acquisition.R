# How a DICOM series was acquired, for the text file beside a volume. Nothing here says whose images they are.

# Takes an image's elements, as tv_read_dicom() gives them, and the volume's size in voxels. Gives a list in which
# times are in ms, without what the file doesn't tell.
tv_dicom_acquisition <- function(set, dim) {
  own <- function(tag, type) tv_dicom_private(set, "SIEMENS MR HEADER", tag, type)
  number <- function(name) tv_dicom_value(set, name)[1]
  text <- function(name) {
    texts <- tv_dicom_value(set, name)
    if (length(texts)) paste(texts, collapse = "_")
  }
  first <- function(...) Find(function(value) length(value) && !is.na(value), list(...))
  kind <- tv_dicom_value(set, "imageType")
  shortcuts <- own("0051:11", "text")
  bandwidth <- own("0019:28", "float64")
  phase <- match(tv_dicom_value(set, "phaseAxis")[1], c("ROW", "COL"))
  spacing <- if (length(bandwidth) && bandwidth[1] > 0 && !is.na(phase)) 1000 / (bandwidth[1] * dim[phase])

  found <- list(
    manufacturer = text("manufacturer"),
    manufacturersModelName = text("manufacturersModelName"),
    softwareVersions = text("softwareVersions"),
    magneticFieldStrength = number("magneticFieldStrength"),
    receiveCoilName = text("receiveCoilName"),
    coilString = own("0051:0f", "text")[1],
    scanningSequence = text("scanningSequence"),
    sequenceVariant = text("sequenceVariant"),
    scanOptions = text("scanOptions"),
    sequenceName = first(text("sequenceName"), text("pulseSequenceName")),
    nonlinearGradientCorrection = if (any(c("DIS2D", "DIS3D") %in% kind)) TRUE else if ("ND" %in% kind) FALSE,
    MRAcquisitionType = text("MRAcquisitionType"),
    repetitionTime = number("repetitionTime"),
    echoTime = first(number("echoTime"), number("effectiveEchoTime")),
    inversionTime = first(number("inversionTime"), number("inversionTimes")),
    flipAngle = number("flipAngle"),
    phaseEncodingDirection = phase_direction(set, phase),
    parallelReductionFactorInPlane = first(
      number("parallelReductionFactorInPlane"), after_letter("p", shortcuts)
    ),
    parallelAcquisitionTechnique = text("parallelAcquisitionTechnique"),
    multibandAccelerationFactor = after_letter("s", shortcuts),
    echoTrainLength = number("echoTrainLength"),
    seriesDescription = text("seriesDescription"),
    protocolName = text("protocolName"),
    seriesNumber = number("seriesNumber"),
    imageType = if (length(kind)) I(kind),
    conversionSoftware = "Trevalion Lumacrest",
    sliceTiming = own("0019:29", "float64"),
    effectiveEchoSpacing = spacing,
    totalReadoutTime = if (!is.null(spacing)) spacing * (dim[phase] - 1),
    # Nanoseconds
    dwellTime = own("0019:18", "number")[1] / 1e6
  )
  # Scanners write 0 for an inversion that there was not.
  if (identical(found$inversionTime, 0)) found$inversionTime <- NULL
  Filter(function(value) length(value) && !all(is.na(value)), found)
}

# Along which voxel axis the phase was encoded, and which way; nothing when only one of both is known.
phase_direction <- function(set, axis) {
  positive <- tv_dicom_csa(set, "PhaseEncodingDirectionPositive")[1]
  if (is.na(axis) || !isTRUE(positive %in% c("0", "1"))) return(NULL)
  paste0(c("i", "j")[axis], if (positive == "0") "-")
}

# Siemens sums up an acceleration as "p2 s4".
after_letter <- function(letter, text) {
  found <- regmatches(text[1], regexec(paste0("(^| )", letter, "([0-9]+)"), text[1]))
  if (length(text) && length(found[[1]])) as.numeric(found[[1]][3])
}
