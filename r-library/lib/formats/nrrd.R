# NRRD volumes: a text header, and the numbers behind it or in files of their own.

tv_read_nrrd <- function(path) {
  name <- basename(path)
  start <- readBin(path, "raw", 2^20)
  end <- c(grepRaw("\n\r?\n", start), length(start))[1]
  text <- rawToChar(start[seq_len(end)])
  if (!validUTF8(text)) Encoding(text) <- "latin1"
  lines <- strsplit(text, "\r?\n")[[1]]
  fields <- fields_of(lines)
  type <- type_of(fields$type)
  sizes <- numbers_in(fields$sizes)
  if (!startsWith(lines[1], "NRRD") || is.null(type) || length(sizes) == 0) {
    tv_fail("O cabeçalho de “", name, "” está danificado ou traz um tipo de número que não é lido.")
  }
  files <- data_files(fields$datafile, lines, path)
  offset <- if (is.null(fields$datafile)) end + 1 + (start[end + 1] == 0x0d) else 0
  values <- lapply(files, read_stored, offset, fields, type, prod(sizes) / length(files))

  place <- place_of(fields, length(sizes), name)
  data <- array(unlist(values), sizes)
  # Space first, then colours, time or whatever else there is.
  order <- c(place$axes, setdiff(seq_along(sizes), place$axes))
  if (is.unsorted(order)) data <- aperm(data, order)
  flat <- seq_along(place$axes)
  dim(data) <- c(dim(data)[flat], rep(1, 3 - length(flat)), dim(data)[-flat])
  if (any(grepl("^DWMRI_gradient", lines))) {
    tv_warn("As direções de difusão ficam só no cabeçalho de “", name, "”; o NIfTI não as traz.")
  }
  tv_as_volume(data, place$affine, path, placed = place$placed)
}

# "space directions: …" and "datafile: …", whatever the blanks in a field's name.
fields_of <- function(lines) {
  lines <- grep("^[^#:]+:( |$)", lines, value = TRUE)
  stats::setNames(as.list(trimws(sub("^[^:]+:", "", lines))), gsub(" ", "", tolower(sub(":.*", "", lines))))
}

numbers_in <- function(text) {
  if (is.null(text)) return(NULL)
  suppressWarnings(as.numeric(strsplit(trimws(gsub("[(),]", " ", text)), " +")[[1]]))
}

# The many names of each type, as in "unsigned short int" or "uint16_t".
type_of <- function(name) {
  name <- gsub("signed | int$|_t$", "", tolower(c(name, "")[1]))
  name <- sub("^unsigned |^un(?=(char|short|int|long))", "u", tolower(name), perl = TRUE)
  names <- list(
    int8 = c("char", "int8"), uint8 = c("uchar", "uint8"), int16 = c("short", "int16"),
    uint16 = c("ushort", "uint16"), int32 = c("int", "int32"), uint32 = c("uint", "uint32"),
    int64 = c("longlong", "long long", "int64"), uint64 = c("ulonglong", "ulong long", "uint64"),
    float32 = "float", float64 = "double"
  )
  found <- names(names)[vapply(names, function(known) name %in% known, NA)]
  if (length(found)) found
}

# Where the numbers are: in the file itself, in another, in a list of files or in a numbered series.
data_files <- function(declared, lines, path) {
  if (is.null(declared)) return(path)
  words <- strsplit(declared, " +")[[1]]
  files <- if (words[1] == "LIST") {
    trimws(lines[-seq_len(grep("^data ?file:", lines, ignore.case = TRUE)[1])])
  } else if (grepl("%", declared) && length(words) >= 4) {
    numbers <- suppressWarnings(as.integer(words[2:4]))
    # A folder holds no more than there are in it, whatever a damaged header says.
    held <- length(list.files(file.path(dirname(path), dirname(words[1])))) + length(list.files(dirname(path)))
    if (!isTRUE(abs((numbers[2] - numbers[1]) / numbers[3]) < held)) tv_damaged(basename(path))
    sprintf(words[1], seq(numbers[1], numbers[2], numbers[3]))
  } else {
    declared
  }
  files <- files[nzchar(files)]
  # Files that were moved together still find each other.
  given <- file.path(dirname(path), files)
  files <- ifelse(tv_is_filled(given), given, file.path(dirname(path), basename(files)))
  missing <- files[!tv_is_filled(files)]
  if (length(missing) || length(files) == 0) {
    tv_fail(
      "Os voxels de “", basename(path), "” ficam em “", basename(c(missing, "?")[1]),
      "”, que não está na mesma pasta. Coloque os arquivos juntos."
    )
  }
  files
}

read_stored <- function(file, offset, fields, type, count) {
  encoding <- tolower(c(fields$encoding, "raw")[1])
  name <- basename(file)
  if (encoding == "hex") tv_fail("“", name, "” guarda os voxels em hexadecimal. Exporte-o como “raw”.")
  if (offset > 0 && grepl("^(gz|bz)", encoding)) {
    # Behind the header stands a compressed file of its own.
    inner <- tempfile()
    on.exit(unlink(inner))
    tv_write_file(inner, readBin(file, "raw", file.size(file))[-seq_len(offset)])
    file <- inner
    offset <- 0
  }
  con <- gzfile(file, "rb")
  on.exit(close(con), add = TRUE, after = FALSE)
  lines <- c(numbers_in(fields$lineskip), 0)[1]
  bytes <- c(numbers_in(fields$byteskip), 0)[1]
  if (bytes < 0) bytes <- max(0, file.size(file) - offset - count * tv_size_of(type))
  readBin(con, "raw", offset)
  if (lines > 0) readLines(con, min(lines, 1100 * file.size(file)), warn = FALSE)
  tv_read_numbers(con, "raw", bytes, name = name)
  if (encoding %in% c("ascii", "text", "txt")) {
    # R makes room for as many as it is asked for. Each takes two bytes.
    values <- if (count <= 1100 * file.size(file)) scan(con, quiet = TRUE, nmax = count)
    if (length(values) == count) return(values)
    tv_damaged(name)
  }
  values <- tv_read_numbers(con, type, count, c(fields$endian, "little")[1], name)
  tv_read_on(con, name = name)
  values
}

# Which axes lie in space, and the matrix from their indices to millimetres towards right, front and top. The volume is
# "placed" when the file itself says both which way its axes lead and where the body's sides are.
place_of <- function(fields, rank, name) {
  directions <- strsplit(gsub(" *, *", ",", c(fields$spacedirections, "")[1]), " +")[[1]]
  spacings <- numbers_in(fields$spacings)
  directed <- length(directions) == rank
  if (directed) {
    axes <- which(directions != "none")
    vectors <- vapply(directions[axes], function(text) c(numbers_in(text), 0)[1:3], c(0, 0, 0))
    origin <- c(numbers_in(fields$spaceorigin), 0, 0, 0)[1:3]
  } else {
    kinds <- strsplit(tolower(c(fields$kinds, "")[1]), " +")[[1]]
    axes <- which(if (length(kinds) == rank) kinds %in% c("domain", "space") else seq_len(rank) <= 3)
    if (length(axes) == 0) axes <- seq_len(min(rank, 3))
    steps <- if (length(spacings) == rank) spacings[axes] else rep(1, length(axes))
    steps[is.na(steps)] <- 1
    vectors <- diag(3)[, seq_along(axes), drop = FALSE] %*% diag(steps, length(steps))
    origin <- c(0, 0, 0)
  }
  axes <- utils::head(axes, 3)
  vectors <- vectors[, seq_along(axes), drop = FALSE]
  while (ncol(vectors) < 3) vectors <- cbind(vectors, across(vectors))

  space <- tolower(c(fields$space, "")[1])
  placed <- directed && grepl("^(right-anterior|ras|left-anterior|las|left-posterior|lps)", space)
  if (!placed) tv_warn("“", name, "” não diz como o corpo fica no volume: os lados dele não são conhecidos.")
  towards <- if (grepl("^(left-posterior|lps)", space)) {
    c(-1, -1, 1)
  } else if (grepl("^(left-anterior|las)", space)) {
    c(-1, 1, 1)
  } else {
    c(1, 1, 1)
  }
  if (grepl("um|µm|micro", c(fields$spaceunits, "")[1])) towards <- towards / 1000
  list(axes = axes, placed = placed, affine = unname(rbind(cbind(vectors, origin) * towards, c(0, 0, 0, 1))))
}

# A direction of length one across those that a flat picture has.
across <- function(vectors) {
  free <- diag(3) - vectors %*% solve(crossprod(vectors), t(vectors))
  free <- free[, which.max(colSums(free^2))]
  free / sqrt(sum(free^2))
}
