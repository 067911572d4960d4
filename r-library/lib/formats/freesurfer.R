# FreeSurfer's surface files: geometry, curvature and the like, annotations and labels.

# Reads any of them as a surface (see surfaces.R); the first bytes tell which one it is. A label lists only
# its own vertices, so that it needs the number of vertices of the whole surface.
tv_read_freesurfer <- function(path, vertices = NULL) {
  start <- readBin(path, "raw", 15)
  size <- file.size(path)
  con <- file(path, "rb")
  on.exit(close(con))
  # Every kind begins with three bytes, but the annotation and the texts.
  magic <- if (size < 15) 0 else int24(start[1:3])
  count <- if (size < 15) 0 else readBin(start, "integer", 1, 4, endian = "big")
  surface <- if (magic == TRIANGLES) {
    read_triangles(con)
  } else if (magic == CURVATURE && identical(as.integer(start[12:15]), c(0L, 0L, 0L, 1L))) {
    read_curvature(con)
  } else if (magic %in% QUADRANGLES) {
    read_quadrangles(con)
  } else if (size == 6 + 2 * magic) {
    read_old_curvature(con)
  } else if (count > 0 && size >= 4 + 8 * count) {
    read_annotation(con)
  } else {
    read_text(path, vertices)
  }

  # "lh.aparc.annot" is the map "aparc" of the left side.
  what <- sub("^[lr]h\\.", "", basename(path))
  surface$format <- "freesurfer"
  surface$hemisphere <- tv_hemisphere_of(path)
  surface$structure <- if (is.null(surface$vertices)) "" else what
  if (length(surface$maps)) surface$maps[[1]]$name <- sub("\\.(annot|label|asc|txt)$", "", what)
  surface
}

TRIANGLES <- 0xFFFFFE
CURVATURE <- 0xFFFFFF
QUADRANGLES <- c(0xFFFFFD, 0xFFFFFF)

int24 <- function(bytes) {
  bytes <- matrix(as.integer(bytes), 3)
  bytes[1, ] * 65536L + bytes[2, ] * 256L + bytes[3, ]
}

rows_of <- function(numbers, columns = 3) matrix(numbers, ncol = columns, byrow = TRUE)

read_triangles <- function(con) {
  while (tv_read_numbers(con, "raw") != 0x0a) NULL
  # The comment usually ends with an empty line.
  start <- tv_read_numbers(con, "raw", 4)
  if (start[1] == 0x0a) start <- c(start[-1], tv_read_numbers(con, "raw"))
  vertices <- tv_read_numbers(start, "int32")
  faces <- tv_read_numbers(con, "int32")
  list(
    vertices = rows_of(tv_read_numbers(con, "float32", 3 * vertices)),
    faces = rows_of(tv_read_numbers(con, "int32", 3 * faces)) + 1L
  )
}

# Early files have four corners a face, and the oldest ones hundredths of a millimetre.
read_quadrangles <- function(con) {
  start <- int24(tv_read_numbers(con, "raw", 9))
  vertices <- if (start[1] == QUADRANGLES[1]) {
    tv_read_numbers(con, "float32", 3 * start[2])
  } else {
    tv_read_numbers(con, "int16", 3 * start[2]) / 100
  }
  corners <- matrix(int24(tv_read_numbers(con, "raw", 12 * start[3])), 4) + 1L
  # The diagonal alternates, so that no direction stands out.
  even <- (corners[1, ] - 1L) %% 2L == 0L
  cut <- function(when_even, when_odd) ifelse(even, corners[when_even, ], corners[when_odd, ])
  faces <- rbind(corners[1, ], corners[2, ], cut(4, 3), cut(3, 1), cut(4, 3), cut(2, 4))
  list(vertices = rows_of(vertices), faces = rows_of(faces))
}

read_curvature <- function(con) {
  count <- tv_read_numbers(tv_read_numbers(con, "raw", 15)[4:7], "int32")
  list(maps = list(list(values = tv_read_numbers(con, "float32", count))))
}

read_old_curvature <- function(con) {
  count <- int24(tv_read_numbers(con, "raw", 6))[1]
  list(maps = list(list(values = tv_read_numbers(con, "int16", count) / 100)))
}

# Each vertex carries its region's colour; the regions stand in a table behind.
read_annotation <- function(con) {
  whole <- function(count = 1) tv_read_numbers(con, "int32", count)
  text <- function() {
    bytes <- tv_read_numbers(con, "raw", whole())
    rawToChar(bytes[cumsum(bytes == 0) == 0])
  }
  count <- whole()
  pairs <- matrix(whole(2 * count), 2)
  # It lists every vertex, in any order.
  if (!isTRUE(all(pairs[1, ] >= 0 & pairs[1, ] < count))) tv_damaged(basename(summary(con)$description))
  colors <- integer(count)
  colors[pairs[1, ] + 1L] <- pairs[2, ]
  if (length(readBin(con, "integer", 1, 4, endian = "big")) == 0) {
    tv_fail(
      "“", basename(summary(con)$description), "” não traz a tabela de nomes e cores das regiões. ",
      "Gere a anotação de novo com a tabela."
    )
  }
  version <- whole()
  if (version < 0) whole()
  text()
  entries <- if (version < 0) whole() else version
  # Each takes 21 bytes or more.
  if (!isTRUE(entries * 21 <= file.size(summary(con)$description))) tv_damaged(basename(summary(con)$description))
  table <- do.call(rbind, lapply(seq_len(entries), function(i) {
    value <- if (version < 0) whole() else i - 1L
    name <- text()
    rgb <- whole(4)
    data.frame(value = value, name = name, red = rgb[1], green = rgb[2], blue = rgb[3])
  }))
  values <- table$value[match(colors, table$red + table$green * 256L + table$blue * 65536L)]
  list(maps = list(region_map(values, table, scale = 255)))
}

# Vertices of no region get a value and a name of their own, for the legend.
region_map <- function(values, labels, scale = 1) {
  labels[c("red", "green", "blue")] <- labels[c("red", "green", "blue")] / scale
  if (anyNA(values)) {
    values[is.na(values)] <- -1
    none <- data.frame(value = -1, name = "fora das regiões", red = 0.72, green = 0.72, blue = 0.75)
    labels <- rbind(labels, none)
  }
  list(values = values, labels = labels)
}

# Geometry, labels and maps as text. Geometry begins with two counts, a label with one, a map with none. Other
# programs write a map as its values alone.
read_text <- function(path, vertices) {
  name <- basename(path)
  start <- tv_read_lines(path, 3, warn = FALSE)
  commented <- grepl("^#", start, useBytes = TRUE)
  numbers <- tryCatch(
    scan(path, quiet = TRUE, comment.char = "#", na.strings = c("NA", "nan")),
    error = function(e) tv_fail(
      "“", name, "” não é um arquivo de superfície que eu conheça, ou está danificado. ",
      "Leio superfícies GIFTI e do FreeSurfer."
    )
  )
  cut <- function() tv_damaged(name)
  columns <- lengths(strsplit(trimws(start[!commented]), "\\s+"))
  if (all(columns == 1)) return(list(maps = list(list(values = numbers))))
  commented <- commented[1]
  counts <- if (commented) columns[1] else 0
  if (counts == 2) {
    vertices <- numbers[1]
    if (length(numbers) < 2 + 4 * sum(numbers[1:2])) cut()
    rows <- rows_of(numbers[2 + seq_len(4 * sum(numbers[1:2]))], 4)
    corners <- seq_len(nrow(rows)) > vertices
    return(list(vertices = rows[!corners, 1:3, drop = FALSE], faces = rows[corners, 1:3, drop = FALSE] + 1))
  }
  if (length(numbers) < counts + 5 || (length(numbers) - counts) %% 5 != 0) cut()
  rows <- rows_of(numbers[counts + seq_len(length(numbers) - counts)], 5)
  if (!commented) return(list(maps = list(list(values = rows[order(rows[, 1]), 5]))))
  if (nrow(rows) < numbers[1]) cut()
  values <- rep(NA_real_, tv_vertices_of_part(rows[, 1] + 1, vertices, name))
  values[rows[, 1] + 1] <- 1
  color <- data.frame(value = 1, name = sub("\\.label$", "", name), red = 0.9, green = 0.3, blue = 0.2)
  list(maps = list(region_map(values, color)))
}
