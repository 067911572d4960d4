# Cortical surfaces, and the form in which the application reads them.
#
# A surface is a list: vertices (a matrix with the columns x, y, z, in mm), faces (a matrix with three vertex
# numbers a row, from 1), maps, hemisphere ("esquerdo", "direito", "ambos" or ""), structure (free text) and
# format. Each map is a list: name, values (one a vertex) and, for regions, labels: a data frame with the
# columns value, name, red, green and blue (0 to 1). A file of maps alone has neither vertices nor faces.

# Writes "malha.json" and its blocks. Maps go into "overlay-0.f32" and so on, unless "files" names them.
tv_write_mesh <- function(surface, folder = tv_out_dir(), files = NULL) {
  count <- if (is.null(surface$vertices)) length(surface$maps[[1]]$values) else nrow(surface$vertices)
  block <- function(values, file) {
    tv_write_file(file.path(folder, file), function(put) put(as.vector(values), 4))
  }
  if (is.null(files)) files <- sprintf("overlay-%d.f32", seq_along(surface$maps) - 1)
  if (!is.null(surface$vertices)) {
    block(as.numeric(t(surface$vertices)), "vertices.f32")
    # Some files hold points only.
    faces <- if (is.null(surface$faces)) integer() else t(surface$faces)
    block(as.integer(faces) - 1L, "faces.u32")
  }
  overlays <- Map(function(map, file) {
    block(as.numeric(map$values), file)
    labels <- map$labels
    if (is.null(labels)) return(list(file = file, name = map$name, kind = "continuo"))
    colors <- lapply(seq_len(nrow(labels)), function(i) as.numeric(labels[i, c("red", "green", "blue")]))
    entries <- Map(
      function(value, name, color) list(value = value, name = name, color = color), labels$value, labels$name,
      colors
    )
    list(file = file, name = map$name, kind = "rotulos", labels = unname(entries))
  }, surface$maps, files)
  manifest <- list(
    format = surface$format, vertexCount = count, faceCount = NROW(surface$faces),
    hemisphere = surface$hemisphere,
    structure = surface$structure, overlays = unname(overlays),
    files = list(vertices = "vertices.f32", faces = "faces.u32")
  )
  tv_write_file(file.path(folder, "malha.json"), tv_to_json(manifest))
}

# Reads what tv_write_mesh() wrote, from its "malha.json".
tv_read_mesh <- function(path) {
  manifest <- tv_read_json(path)
  folder <- dirname(path)
  block <- function(file, type, count) {
    place <- file.path(folder, basename(file))
    if (!file.exists(place)) tv_damaged(basename(path))
    con <- file(place, "rb")
    on.exit(close(con))
    tv_read_numbers(con, type, count, "little")
  }
  vertices <- as.numeric(manifest$vertexCount)
  faces <- as.numeric(manifest$faceCount)
  has_shape <- faces > 0
  list(
    vertices = if (has_shape) {
      matrix(block(manifest$files$vertices, "float32", 3 * vertices), ncol = 3, byrow = TRUE, dimnames = list(NULL, c("x", "y", "z")))
    },
    faces = if (has_shape) matrix(block(manifest$files$faces, "uint32", 3 * faces), ncol = 3, byrow = TRUE) + 1,
    maps = lapply(manifest$overlays, function(overlay) {
      map <- list(name = overlay$name, values = block(overlay$file, "float32", vertices))
      if (length(overlay$labels)) {
        colours <- t(vapply(overlay$labels, function(label) as.numeric(label$color), numeric(3)))
        map$labels <- data.frame(
          value = vapply(overlay$labels, function(label) as.numeric(label$value), 0),
          name = vapply(overlay$labels, function(label) as.character(label$name), ""),
          red = colours[, 1], green = colours[, 2], blue = colours[, 3]
        )
      }
      map
    }),
    hemisphere = manifest$hemisphere, structure = manifest$structure, format = manifest$format, path = path
  )
}

# Reads a GIFTI or FreeSurfer file. Maps that list only some vertices need the number of all.
tv_read_surface <- function(path, vertices = NULL) {
  if (length(grepRaw("<GIFTI", readBin(path, "raw", 512), ignore.case = TRUE))) {
    return(tv_read_gifti(path, vertices))
  }
  if (grepl("\\.nii(\\.gz)?$", path)) return(tv_volume_as_maps(tv_read_nifti(path)))
  tv_read_freesurfer(path, vertices)
}

# The side of the brain that a file's name tells, as in "lh.pial", "sub-01_hemi-R_pial.surf.gii" or
# "sub-01.L.midthickness.surf.gii".
tv_hemisphere_of <- function(path) {
  is <- function(small, capital) {
    pattern <- sprintf("^%1$sh[._]|[._]%1$sh[._]|[._]%2$s[._]|hemi-%2$s", small, capital)
    grepl(pattern, basename(path))
  }
  ifelse(is("l", "L"), "esquerdo", ifelse(is("r", "R"), "direito", ""))
}

# A volume that holds a value for each vertex, as FreeSurfer also writes its maps.
tv_volume_as_maps <- function(volume) {
  if (all(volume$dim == 1)) {
    tv_fail(
      "“", basename(volume$path), "” é um arquivo CIFTI, que junta superfícies e volume. ",
      "Separe-o em um arquivo GIFTI para cada hemisfério e abra esse."
    )
  }
  values <- matrix(volume$data, prod(volume$dim))
  name <- sub("\\..*", "", sub("^[lr]h\\.", "", basename(volume$path)))
  list(
    maps = lapply(seq_len(ncol(values)), function(column) list(name = name, values = values[, column])),
    hemisphere = tv_hemisphere_of(volume$path), structure = "", format = "freesurfer"
  )
}

# How many values a map has that lists only some vertices, by number: as many as its surface, or up to the last one listed.
tv_vertices_of_part <- function(listed, vertices, name) {
  count <- max(listed, vertices)
  # No surface has so many, and one damaged number would take all memory.
  if (!isTRUE(min(listed) >= 1 && count <= 2^24)) tv_damaged(name)
  count
}
