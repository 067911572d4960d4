# MATLAB files: version 5 to 7 here, version 7.3 through HDF5.

# A file's variables by name. A structure becomes a named list; one with several elements, a named list of
# lists, an entry for each element. "fields" names what is needed, at any depth: everything else is passed
# over, which matters in files with thousands of events.
tv_read_matlab <- function(path, fields = NULL) {
  if (tv_is_hdf5(path)) return(read_hdf5_variables(path, fields))
  con <- file(path, "rb")
  on.exit(close(con))
  header <- tv_read_numbers(con, "raw", 128)
  if (!startsWith(rawToChar(header[header != 0]), "MATLAB 5")) {
    tv_fail("“", basename(path), "” não é um arquivo do MATLAB 5 ou mais novo. Salve-o com a opção -v7.")
  }
  endian <- if (identical(rawToChar(header[127:128]), "IM")) "little" else "big"
  variables <- list()
  while (length(tag <- readBin(con, "integer", 2, 4, endian = endian)) == 2) {
    content <- tv_read_numbers(con, "raw", tag[2])
    if (tag[1] == COMPRESSED) {
      content <- tv_inflate(content)[-(1:8)]
      if (length(content) == 0) {
        tv_damaged(basename(path))
      }
    }
    source <- list2env(list(bytes = content, endian = endian, fields = fields))
    name <- text_of(values_of(source, element(source, element(source, 16)[["after"]])))
    if (is.null(fields) || name %in% fields) variables[[name]] <- read_array(source, 0)
  }
  variables
}

COMPRESSED <- 15
TYPES <- c(
  "1" = "int8", "2" = "uint8", "3" = "int16", "4" = "uint16", "5" = "int32", "6" = "uint32", "7" = "float32",
  "9" = "float64", "12" = "int64", "13" = "uint64", "16" = "uint8", "17" = "uint16", "18" = "uint32"
)

# Where an element's data are, and where the next element begins. Up to four bytes stand within the tag.
element <- function(source, at) {
  tag <- readBin(source$bytes[at + 1:8], "integer", 2, 4, endian = source$endian)
  small <- tag[1] %/% 65536L
  if (small > 0) {
    c(type = tag[1] %% 65536L, size = small, from = at + 4, after = at + 8)
  } else {
    c(type = tag[1], size = tag[2], from = at + 8, after = at + 8 + 8 * ceiling(tag[2] / 8))
  }
}

values_of <- function(source, element) {
  require_room(source, element[["from"]], element[["size"]])
  type <- TYPES[[as.character(element[["type"]])]]
  bytes <- source$bytes[element[["from"]] + seq_len(element[["size"]])]
  tv_read_numbers(bytes, type, element[["size"]] / tv_size_of(type), source$endian, "O arquivo")
}

# Stops where a damaged count speaks of more bytes than there are: R would make room for all of them.
require_room <- function(source, from, size) {
  if (!isTRUE(size >= 0 && from + size <= length(source$bytes))) tv_damaged("O arquivo")
}

text_of <- function(codes) if (length(codes)) intToUtf8(codes) else ""

# An array from the start of its content: flags, sizes, name, and then what its class has.
read_array <- function(source, at) {
  class <- as.integer(source$bytes[at + 8 + if (source$endian == "little") 1 else 4])
  sizes <- element(source, at + 16)
  at <- element(source, sizes[["after"]])[["after"]]
  require_room(source, sizes[["from"]], sizes[["size"]])
  sizes <- source$bytes[sizes[["from"]] + seq_len(sizes[["size"]])]
  sizes <- readBin(sizes, "integer", length(sizes) / 4, 4, endian = source$endian)
  if (class >= 6 && class <= 15) {
    values <- values_of(source, element(source, at))
    if (prod(sizes) != length(values)) tv_damaged("O arquivo")
    return(if (sum(sizes != 1) > 1) array(values, sizes) else values)
  }
  if (class == 1) return(lapply(parts_of(source, at, prod(sizes)), read_part, source = source))
  if (class == 2) return(read_structure(source, at, prod(sizes)))
  # An object is a structure behind the name of its class.
  if (class == 3) return(read_structure(source, element(source, at)[["after"]], prod(sizes)))
  if (class == 4) return(read_text(source, element(source, at), sizes))
  NULL
}

read_text <- function(source, content, sizes) {
  codes <- values_of(source, content)
  if (content[["type"]] == 16 && length(codes)) codes <- utf8ToInt(rawToChar(as.raw(codes)))
  if (sizes[1] > 1 && sizes[1] <= length(codes)) apply(matrix(codes, sizes[1]), 1, text_of) else text_of(codes)
}

read_structure <- function(source, at, count) {
  width <- element(source, at)
  names <- element(source, width[["after"]])
  codes <- values_of(source, names)
  width <- values_of(source, width)
  if (!isTRUE(width <= length(codes))) tv_damaged("O arquivo")
  codes <- matrix(codes, width)
  names_read <- apply(codes, 2, function(name) text_of(name[cumsum(name == 0) == 0]))
  parts <- matrix(parts_of(source, names[["after"]], count * length(names_read)), length(names_read))
  wanted <- which(is.null(source$fields) | names_read %in% source$fields)
  values <- lapply(wanted, function(field) lapply(parts[field, ], read_part, source = source))
  if (count == 1) values <- lapply(values, `[[`, 1)
  stats::setNames(values, names_read[wanted])
}

# Where each of the arrays begins that stand one behind the other.
parts_of <- function(source, at, count) {
  require_room(source, at, 8 * count)
  starts <- numeric(count)
  for (i in seq_len(count)) {
    starts[i] <- at
    at <- at + 8 + readBin(source$bytes[at + 5:8], "integer", 1, 4, endian = source$endian)
  }
  starts
}

read_part <- function(source, at) {
  if (all(source$bytes[at + 5:8] == 0)) NULL else read_array(source, at + 8)
}

# Version 7.3 keeps structures as groups, and what they hold several times as references.
read_hdf5_variables <- function(path, fields) {
  file <- tv_open_hdf5(path)
  on.exit(file$close_all())
  read_group(file, fields)
}

read_group <- function(group, fields) {
  names <- setdiff(names(group), "#refs#")
  if (!is.null(fields)) names <- intersect(names, fields)
  sapply(names, function(name) read_object(group[[name]], fields), simplify = FALSE)
}

read_object <- function(object, fields) {
  if (inherits(object, "H5Group")) return(read_group(object, fields))
  marks <- hdf5r::list.attributes(object)
  if ("MATLAB_empty" %in% marks) return(NULL)
  values <- tv_hdf5_values(object)
  if (inherits(values, "H5R_OBJECT")) return(lapply(values$dereference(), read_object, fields))
  class <- if ("MATLAB_class" %in% marks) hdf5r::h5attr(object, "MATLAB_class")
  if (identical(class, "char")) return(text_of(as.vector(values)))
  if (sum(dim(values) != 1) > 1) values else as.vector(values)
}
