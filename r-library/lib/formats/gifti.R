# GIFTI: surfaces, maps and regions in XML, the numbers as text, in base 64, or in a file beside it.

# Reads a file as a surface (see surfaces.R). Maps that list only some vertices need the number of all.
tv_read_gifti <- function(path, vertices = NULL) {
  bytes <- readBin(path, "raw", file.size(path))
  starts <- grepRaw("<DataArray", bytes, fixed = TRUE, all = TRUE)
  ends <- grepRaw("</DataArray>", bytes, fixed = TRUE, all = TRUE)
  if (length(starts) == 0 || length(starts) != length(ends)) cut_short(path)
  head <- text_of(bytes[seq_len(starts[1] - 1)])
  # R takes eight bytes for most numbers.
  most <- tv_most_unpacked(length(bytes)) / 8
  arrays <- Map(function(start, end) {
    array <- read_array(bytes[start:end], path, most)
    most <<- most - length(array$data)
    array
  }, starts, ends)
  intents <- vapply(arrays, `[[`, "", "intent")

  points <- arrays[intents == "POINTSET"]
  triangles <- arrays[intents == "TRIANGLE"]
  if (length(points) > 1) {
    tv_warn("“", basename(path), "” tem ", length(points), " superfícies; a primeira é a mostrada.")
  }
  maps <- arrays[!intents %in% c("POINTSET", "TRIANGLE", "NODE_INDEX")]
  maps <- unlist(lapply(maps, maps_of, labels = labels_of(head)), recursive = FALSE)
  nodes <- arrays[intents == "NODE_INDEX"]
  if (length(nodes)) {
    nodes <- nodes[[1]]$data[, 1] + 1
    maps <- lapply(maps, spread, nodes, tv_vertices_of_part(nodes, vertices, basename(path)))
  }

  facts <- c(if (length(points)) points[[1]]$facts, facts_of(head))
  place <- facts[["AnatomicalStructurePrimary"]]
  side <- c(CortexLeft = "esquerdo", CortexRight = "direito", CortexLeftAndRight = "ambos")
  list(
    vertices = if (length(points)) points[[1]]$data,
    faces = if (length(triangles)) triangles[[1]]$data + 1,
    maps = maps,
    hemisphere = if (isTRUE(place %in% names(side))) side[[place]] else tv_hemisphere_of(path),
    structure = trimws(paste(c(place, facts[["AnatomicalStructureSecondary"]]), collapse = " ")),
    format = "gifti"
  )
}

cut_short <- function(path) {
  tv_fail("“", basename(path), "” está truncado ou não é GIFTI. Copie ou baixe o arquivo de novo.")
}

# One <DataArray>: what it is for, what is known of it, and its numbers, a column for each second dimension. More than "most" can't
# be in it.
read_array <- function(bytes, path, most) {
  open <- c(grepRaw("<Data>", bytes, fixed = TRUE), length(bytes))[1]
  head <- text_of(bytes[seq_len(open)])
  attributes <- attributes_of(sub("(?s)>.*", "", head, perl = TRUE))
  type <- tolower(sub("NIFTI_TYPE_", "", attributes$DataType))
  # The format knows up to six dimensions.
  dimensions <- min(6, as.numeric(attributes$Dimensionality))
  dims <- as.numeric(unlist(attributes[paste0("Dim", seq_len(dimensions) - 1)]))
  count <- prod(dims)
  if (isTRUE(count > most)) tv_damaged(basename(path))
  endian <- if (grepl("big", attributes$Endian, ignore.case = TRUE)) "big" else "little"
  content <- bytes[seq(open + 6, length.out = max(0, grepRaw("</Data>", bytes, fixed = TRUE) - open - 6))]
  # "GZipBase64Binary", and in early files "GIFTI_ENCODING_B64GZ"
  encoding <- attributes$Encoding
  is <- function(pattern) grepl(pattern, encoding, ignore.case = TRUE)
  numbers <- if (is("ascii")) {
    read_ascii(content)
  } else if (is("ext")) {
    read_beside(path, attributes, type, count, endian)
  } else {
    stored <- tv_from_base64(content)
    if (is("gz")) stored <- tv_inflate(stored, count * tv_size_of(type))
    tv_read_numbers(stored, type, count, endian, basename(path))
  }
  if (length(numbers) != count) cut_short(path)
  columns <- max(1, count / dims[1])
  list(
    intent = sub("NIFTI_INTENT_", "", attributes$Intent),
    facts = facts_of(head),
    data = matrix(numbers, ncol = columns, byrow = attributes$ArrayIndexingOrder != "ColumnMajorOrder")
  )
}

read_ascii <- function(content) {
  con <- rawConnection(content)
  on.exit(close(con))
  tryCatch(scan(con, quiet = TRUE), error = function(e) NULL)
}

read_beside <- function(path, attributes, type, count, endian) {
  beside <- file.path(dirname(path), basename(attributes$ExternalFileName))
  if (!tv_is_filled(beside)) {
    tv_fail(
      "Os números de “", basename(path), "” ficam em “", basename(beside),
      "”, que não está na mesma pasta. Coloque os dois arquivos juntos."
    )
  }
  con <- file(beside, "rb")
  on.exit(close(con))
  tv_read_numbers(con, "raw", as.numeric(attributes$ExternalFileOffset))
  tv_read_numbers(con, type, count, endian)
}

# An array's columns as maps, named by the file or by what they hold.
maps_of <- function(array, labels) {
  name <- c(array$facts[["Name"]], "")[1]
  if (name == "") name <- tolower(array$intent)
  regions <- array$intent == "LABEL" && !is.null(labels)
  lapply(seq_len(ncol(array$data)), function(column) {
    map <- list(name = name, values = array$data[, column])
    if (regions) map$labels <- labels
    map
  })
}

# Values of some vertices on all of them.
spread <- function(map, nodes, vertices) {
  values <- rep(NaN, vertices)
  values[nodes] <- map$values
  map$values <- values
  map
}

text_of <- function(bytes) {
  text <- rawToChar(bytes[bytes != 0])
  Encoding(text) <- "UTF-8"
  text
}

all_of <- function(pattern, text) regmatches(text, gregexpr(pattern, text, perl = TRUE))[[1]]

attributes_of <- function(tag) {
  pairs <- all_of("\\w+\\s*=\\s*(\"[^\"]*\"|'[^']*')", tag)
  stats::setNames(as.list(gsub("^[^=]*=\\s*.|.$", "", pairs)), sub("\\s*=.*", "", pairs))
}

# The name and value pairs of a <MetaData>.
facts_of <- function(text) {
  pairs <- all_of("(?s)<Name>.*?</Value>", text)
  names <- content_of(sub("(?s)</Name>.*", "", pairs, perl = TRUE))
  stats::setNames(as.list(content_of(sub("(?s).*<Value>", "<Value>", pairs, perl = TRUE))), names)
}

# What stands between an element's tags, out of its CDATA or with its entities resolved.
content_of <- function(element) {
  text <- gsub("^<[^>]*>\\s*|\\s*</\\w+>$", "", element)
  quoted <- startsWith(text, "<![CDATA[")
  text[quoted] <- sub("\\]\\]>$", "", substring(text[quoted], 10))
  entities <- c("&lt;" = "<", "&gt;" = ">", "&quot;" = "\"", "&apos;" = "'", "&amp;" = "&")
  for (code in names(entities)) text[!quoted] <- gsub(code, entities[[code]], text[!quoted], fixed = TRUE)
  text
}

# The regions' names and colours; files without colours get some.
labels_of <- function(text) {
  elements <- all_of("(?s)<Label\\s.*?</Label>", text)
  if (length(elements) == 0) return(NULL)
  attributes <- lapply(sub("(?s)>.*", "", elements, perl = TRUE), attributes_of)
  number <- function(name, fallback = NA) {
    vapply(attributes, function(each) as.numeric(c(each[[name]], fallback)[1]), 0)
  }
  colors <- grDevices::col2rgb(grDevices::hcl.colors(length(elements), "Dark 3")) / 255
  labels <- data.frame(
    value = ifelse(is.na(number("Key")), number("Index"), number("Key")),
    name = content_of(elements), red = number("Red"), green = number("Green"), blue = number("Blue")
  )
  for (color in c("red", "green", "blue")) {
    missing <- is.na(labels[[color]])
    labels[[color]][missing] <- colors[color, missing]
  }
  labels
}
