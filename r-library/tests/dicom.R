source("support/convert.R")
source("support/python.R")

# dcm2niix is the judge.
folder <- tempfile("dicom-")
dir.create(folder)
judged <- strsplit(ask_python("dicom.py", folder), " ")
stopifnot(length(judged) == 10)
image_in <- function(name) list.files(file.path(folder, name), full.names = TRUE)[1]

for (line in judged) {
  expected <- as.numeric(line[-1])
  result <- convert("converter-dicom", image_in(line[1]))
  volume <- tv_read_nifti(file.path(result$folder, result$files$principal))
  turned <- tv_to_ras(volume)
  found <- c(dim(turned$data), checksum(turned$data), turned$affine)
  expect_numbers(line[1], found, expected[seq_along(found)], absolute = 1e-3)

  gradients <- if (!is.null(result$files$bvec)) {
    table <- tv_read_gradients(volume)
    c(table$b, t(table$directions %*% t(tv_axes(volume$affine))))
  }
  # Of a mosaic, nibabel finds the b value and its direction in a matrix.
  expect_numbers(line[1], gradients, expected[-seq_along(found)], 0.01, 1e-3)
}

# What is known of the acquisition is told, and nobody's name.
oblique <- convert("converter-dicom", image_in("oblique"))
stopifnot(
  oblique$meta$seriesDescription == "cabeça", oblique$meta$repetitionTime == 2500, oblique$meta$nImagens == 8,
  !grepl("Souza|2024", paste(readLines(file.path(oblique$folder, "conversao.json")), collapse = "")),
  setequal(tv_read_json(file.path(oblique$folder, "origem.json")), list.files(file.path(folder, "oblique"), full.names = TRUE))
)

# The volume is called after whose folder it came from.
own <- file.path(folder, "P 05", "serie")
dir.create(own, recursive = TRUE)
invisible(file.copy(list.files(file.path(folder, "oblique"), full.names = TRUE), own))
stopifnot(
  oblique$files$principal == "cabeça.nii.gz",
  convert("converter-dicom", list.files(own, full.names = TRUE)[1])$files$principal == "P05_cabeça.nii.gz"
)

sum_of <- function(name) {
  result <- convert("converter-dicom", image_in(name))
  volume <- tv_read_nifti(file.path(result$folder, result$files$principal))
  c(checksum(volume$data), volume$affine, if (!is.null(result$files$bvec)) tv_read_gradients(volume)$b)
}
expect_numbers("older-mosaic", sum_of("older-mosaic"), sum_of("mosaic"))
expect_numbers("camera", sum_of("camera"), sum_of("oblique"))
for (name in list.files(folder, "^encoded")) expect_numbers(name, sum_of(name), sum_of("oblique"))

# Images that don't say where they lie lend the volume no sides. Its last row stands on top, as programs show it then.
volume_of <- function(name) {
  result <- convert("converter-dicom", image_in(name))
  tv_read_nifti(file.path(result$folder, result$files$principal))
}
nowhere <- volume_of("nowhere")
stopifnot(
  c(nowhere$header$qform, nowhere$header$sform) == 0, nowhere$spacing == c(1.5, 2.5, 2),
  identical(nowhere$data[, rev(seq_len(nowhere$dim[2])), ], volume_of("oblique")$data)
)

# Of a slice measured again the later image counts, here brighter by ten.
again <- volume_of("thin")$data - volume_of("axial")$data - 1024
stopifnot(apply(again, 3, range) == rep(10 * (1:8 == 4), each = 2))

# Each volume holds images of its own moment, which are brighter by ten than those of another.
for (name in list.files(folder, "^told")) {
  result <- convert("converter-dicom", image_in(name))
  data <- tv_read_nifti(file.path(result$folder, result$files$principal))$data
  steps <- apply(data, 4, function(volume) range(volume - data[, , , 1]))
  # Of these, nothing tells which volume came first.
  if (name %in% c("told-gradient", "told-inversion", "told-map")) steps <- sort(steps - min(steps))
  expect_numbers(name, steps, rep(10 * (seq_len(dim(data)[4]) - 1), each = 2))
  notes <- paste(result$notes, collapse = " ")
  if (name == "told-kind") {
    stopifnot(
      grepl("magnitude (1), fase (2), parte real (3), parte imaginária (4)", notes, fixed = TRUE),
      identical(unlist(result$meta$imageType), c("ORIGINAL", "PRIMARY", "FFE"))
    )
  } else if (name == "told-map") {
    stopifnot(grepl("FA (", notes, fixed = TRUE), grepl("ADC (", notes, fixed = TRUE))
  } else {
    stopifnot(!grepl("tipos|eco", notes), startsWith(name, "told-cut") == (dim(data)[4] == 2 && grepl("foi interrompido", notes)))
  }
  if (name == "told-echo") stopifnot(result$meta$echoTime == 30)
  # What differs between volumes is told of each, and of no one for all.
  if (name == "told-inversion") stopifnot(grepl("tempos de inversão.*700 ms \\([1-3]\\)", notes), is.null(result$meta$inversionTime))
  if (name == "told-run") stopifnot(grepl("4 (1), 5 (2), 6 (3)", notes, fixed = TRUE), is.null(result$meta$seriesNumber))
  if (name == "told-pace") {
    stopifnot(
      grepl("500 ms (1), 2500 ms (2), 500 ms (3)", notes, fixed = TRUE), is.null(result$meta$repetitionTime),
      is.null(tv_read_nifti(file.path(result$folder, result$files$principal))$tr)
    )
  }
}

stopifnot(length(convert("converter-dicom", image_in("gated"))$notes) == 0)

faults <- c(
  twins = "nem o tempo, nem o valor b", times = "nem o tempo, nem o valor b", moments = "em 1 de 8 cortes faltam outros momentos",
  missing = "Falta 1 corte.*depois do corte 5", incomplete = "8 cortes, 1 tem menos",
  first = "8 cortes, 1 tem menos", second = "8 cortes, 1 tem menos", echo = "8 cortes, 1 tem menos", weighted = "8 cortes, 5 têm menos",
  numbers = "nem a numeração", between = "séries diferentes.*Series Number",
  names = "séries diferentes.*Series Description", angles = "séries diferentes.*Flip Angle",
  inversions = "séries diferentes.*Inversion Time", paces = "séries diferentes.*Repetition Time",
  uneven = "distâncias diferentes", sizes = "tamanhos diferentes", directions = "direções diferentes", colours = "cores", compression = "4.100"
)
for (name in names(faults)) {
  expect_unreadable(faults[[name]], "converter-dicom", image_in(paste0("faulty-", name)))
}
