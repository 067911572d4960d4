# The pixels of DICOM images as a NIfTI file holds them.

# How NIfTI keeps the pixels of a series: the type for tv_write_nifti(), which holds those of every image.
tv_dicom_type <- function(images) {
  layouts <- unique(images[LAYOUT])
  types <- unique(vapply(seq_len(nrow(layouts)), function(i) type_of(layouts[i, ]), ""))
  if (length(types) == 1) return(types)
  signed <- layouts$signed %in% 1
  bits <- ifelse(is.na(layouts$stored), layouts$bits, layouts$stored)
  # Beside signed numbers, others need a bit more.
  needed <- max(bits + (any(signed) & !signed))
  if (needed <= 16) return(if (any(signed) || needed < 16) "int16" else "uint16")
  if (needed < 32 + any(signed)) "int32" else "float64"
}

LAYOUT <- c("bits", "stored", "high", "signed")

type_of <- function(image) {
  wide <- is.na(image$stored) || image$stored == image$bits
  switch(as.character(image$bits),
    "8" = if (image$signed %in% 1) "int16" else "uint8",
    "16" = if (wide && !image$signed %in% 1) "uint16" else "int16",
    "32" = if (wide && !image$signed %in% 1) "uint32" else "int32",
    tv_fail(
      "As imagens têm ", image$bits, " bit(s) por pixel, e não 8, 16 ou 32: são um mapa ou outro tipo de objeto. ",
      "Escolha a série original."
    )
  )
}

# Gives a function that reads an image by its row in "images", a mosaic cut apart: the bytes for NIfTI, or numbers where
# images are stored differently. Both come from tv_read_dicom_images(). "told" hears how much is unpacked before, from 0
# to 1.
tv_dicom_pixels <- function(images, files, told = function(share) NULL) {
  files <- unpack_with_programs(files, images, told)
  layouts <- unique(images[LAYOUT])
  layout <- match(do.call(paste, images[LAYOUT]), do.call(paste, layouts))
  masks <- lapply(seq_len(nrow(layouts)), function(i) pixel_mask(layouts[i, ]))
  types <- vapply(seq_len(nrow(layouts)), function(i) type_of(layouts[i, ]), "")
  as_numbers <- any(types != tv_dicom_type(images))
  rows <- images$rows[1]
  columns <- images$columns[1]
  slices <- images$slices[1]
  tiles <- ceiling(sqrt(slices))
  file <- images$file
  frame <- images$frame
  current <- 0
  plain <- NULL
  function(row) {
    width <- layouts$bits[layout[row]] / 8
    mask <- masks[[layout[row]]]
    size <- rows * columns * width
    if (file[row] != current) {
      if (isTRUE(plain$temporary)) unlink(plain$path)
      current <<- file[row]
      plain <<- unpacked(files[[current]], rows * columns, width)
    }
    from <- plain$pixels + (frame[row] - 1) * size
    # R makes room for all bytes before it reads them.
    if (from + size > file.size(plain$path)) tv_damaged(basename(files[[current]]$path))
    con <- file(plain$path, "rb", raw = TRUE)
    on.exit(close(con))
    seek(con, from)
    bytes <- readBin(con, "raw", size)
    if (plain$endian == "big" && width > 1) bytes <- as.vector(matrix(bytes, width)[width:1, ])
    bytes <- if (is.raw(mask)) bytes & mask else if (is.function(mask)) mask(bytes) else bytes
    if (tiles > 1) {
      width <- length(bytes) / (rows * columns)
      dim(bytes) <- c(width * columns / tiles, tiles, rows / tiles, tiles)
      bytes <- aperm(bytes, c(1, 3, 2, 4))[seq_len(length(bytes) / tiles^2 * slices)]
    }
    if (!as_numbers) return(bytes)
    type <- types[layout[row]]
    tv_read_numbers(bytes, type, length(bytes) / tv_size_of(type), "little", "")
  }
}

# What takes away bits that don't belong to the pixels, where there may be some.
pixel_mask <- function(image) {
  signed <- image$signed %in% 1
  stored <- if (is.na(image$stored)) image$bits else image$stored
  shift <- if (is.na(image$high)) 0 else image$high + 1 - stored
  width <- image$bits / 8
  if (stored == image$bits && (width > 1 || !signed)) return(NULL)
  if (!signed && shift == 0) {
    return(packBits(rep(c(TRUE, FALSE), c(stored, image$bits - stored))))
  }
  function(bytes) {
    numbers <- readBin(bytes, "integer", length(bytes) / width, width, signed = width > 2, endian = "little")
    numbers <- bitwAnd(bitwShiftR(numbers, shift), 2^stored - 1)
    if (signed) numbers <- numbers - 2^stored * (numbers >= 2^(stored - 1))
    writeBin(as.integer(numbers), raw(), size = max(2, width), endian = "little")
  }
}

PLAIN <- c("", "1.2.840.10008.1.2", "1.2.840.10008.1.2.1", "1.2.840.10008.1.2.2")
DEFLATED <- "1.2.840.10008.1.2.1.99"
RUNS <- "1.2.840.10008.1.2.5"

# The file, or a temporary one with the same pixels that is not compressed. Each image has "count" pixels of "width"
# bytes.
unpacked <- function(file, count, width) {
  if (file$syntax %in% PLAIN) return(file)
  file$temporary <- TRUE
  source <- file$path
  file$path <- tempfile("dicom-")
  if (file$syntax == DEFLATED) {
    tv_write_file(file$path, tv_read_dicom(source)$bytes)
  } else {
    bytes <- readBin(source, "raw", file.size(source))
    frames <- fragments(bytes, file$pixels, basename(source))
    tv_write_file(file$path, function(put) for (frame in frames) put(unpack_rle(frame, count, width, basename(source))))
    file$pixels <- 0
  }
  file
}

# The parts of compressed pixels, without the table of their places.
fragments <- function(bytes, at, name) {
  number <- tv_numbers_in(bytes, name, "little")
  parts <- list()
  while (number(at, "uint32") == 0xe000fffe) {
    size <- number(at + 4, "uint32")
    if (at + 8 + size > length(bytes)) tv_damaged(name)
    parts <- c(parts, list(bytes[at + 8 + seq_len(size)]))
    at <- at + 8 + size
  }
  parts[-1]
}

# Each byte of the pixels has a stretch of its own, the highest first.
unpack_rle <- function(frame, count, width, name) {
  places <- tv_read_numbers(frame, "uint32", 16, "little", name)
  if (places[1] != width) tv_damaged(name)
  ends <- c(places[1 + seq_len(width)], length(frame))
  stretches <- lapply(rev(seq_len(width)), function(i) {
    if (ends[i] >= ends[i + 1]) tv_damaged(name)
    unpack_runs(frame[(ends[i] + 1):ends[i + 1]], count, name)
  })
  as.vector(do.call(rbind, stretches))
}

# A number before each run tells how many bytes follow, or how often the next one counts.
unpack_runs <- function(packed, size, name) {
  if (size > 128 * length(packed)) tv_damaged(name)
  codes <- as.integer(packed)
  from <- taken <- times <- integer(length(codes) %/% 2)
  at <- 1
  filled <- 0
  runs <- 0
  while (filled < size && at < length(codes)) {
    code <- codes[at]
    at <- at + 1
    if (code == 128) next
    runs <- runs + 1
    from[runs] <- at
    taken[runs] <- if (code < 128) code + 1 else 1
    times[runs] <- if (code < 128) 1 else 257 - code
    filled <- filled + taken[runs] * times[runs]
    at <- at + taken[runs]
  }
  if (filled < size || at > length(codes) + 1) tv_damaged(name)
  runs <- seq_len(runs)
  bytes <- rep(packed[sequence(taken[runs], from[runs])], rep(times[runs], taken[runs]))
  length(bytes) <- size
  bytes
}

# Other compressions need a program, which starts anew for each file: several do so at a time.
unpack_with_programs <- function(files, images, told) {
  foreign <- which(vapply(files, function(file) !is.null(file) && !file$syntax %in% c(PLAIN, DEFLATED, RUNS), NA))
  if (length(foreign) == 0) return(files)
  folder <- tempfile("dicom-")
  dir.create(folder)
  # What packed pixels say of their size may be another than the file's, and programs believe it.
  size <- images$rows * images$columns * images$samples * images$bits / 8
  tasks <- lapply(foreign, function(i) {
    c(files[[i]], target = file.path(folder, i), memory = 2^30 + 10 * sum(size[images$file == i], na.rm = TRUE))
  })
  shares <- split(tasks, (seq_along(tasks) - 1) %/% 30)
  answers <- tv_parallel(shares, function(share) lapply(share, unpack_with_program), told = told)
  files[foreign] <- unlist(answers, recursive = FALSE)
  files
}

unpack_with_program <- function(file) {
  source <- file$path
  target <- file$target
  syntax <- file$syntax
  programs <- list(
    c("gdcmconv", "--raw"),
    if (grepl("\\.4\\.[567]", syntax)) "dcmdjpeg",
    if (grepl("\\.4\\.8[01]$", syntax)) "dcmdjpls"
  )
  programs <- Filter(function(program) length(program) && nzchar(Sys.which(program[1])), programs)
  for (program in programs) {
    status <- run_within(file$memory, c(program, source, target))
    plain <- if (status == 0 && file.exists(target)) tv_read_dicom(target)
    if (!is.null(plain) && plain$syntax %in% PLAIN) return(plain[c("path", "syntax", "endian", "pixels")])
  }
  name <- basename(source)
  if (length(programs)) {
    tv_fail(
      "“", name, "” está comprimida de um modo (", syntax, ") que ", programs[[1]][1], " não conseguiu abrir. Copie ",
      "o arquivo de novo da origem, ou exporte a série sem compressão."
    )
  }
  tv_fail(
    "“", name, "” está comprimida (", syntax, "), e falta o programa que a abre. Instale o gdcmconv (no Debian e no ",
    "Ubuntu, o pacote libgdcm-tools) ou as ferramentas do dcmtk e converta de novo, ou exporte a série sem ",
    "compressão."
  )
}

# Runs a program that gets no more memory than that, in bytes, where the system can hold it back.
run_within <- function(most, command) {
  if (.Platform$OS.type != "unix") return(system2(command[1], shQuote(command[-1]), stdout = FALSE, stderr = FALSE))
  limited <- sprintf('ulimit -v %.0f 2>/dev/null; exec "$0" "$@"', most / 1024)
  system2("sh", shQuote(c("-c", limited, command)), stdout = FALSE, stderr = FALSE)
}
