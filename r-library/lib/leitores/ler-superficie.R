# Cortical surfaces and their maps: GIFTI and FreeSurfer.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

# A map alone has no shape: it is shown on a surface of its own folder, the smoothest one.
with_shape <- function(map, path) {
  side <- tv_hemisphere_of(path)
  folders <- c(dirname(path), file.path(dirname(path), "..", "surf"))
  surfaces <- "^[lr]h\\.(inflated|pial|white|smoothwm|orig)$|\\.surf\\.gii$"
  found <- list.files(folders, surfaces, full.names = TRUE)
  found <- found[tv_hemisphere_of(found) == side]
  shapes <- c("inflated", "pial", "midthickness", "white", "smoothwm", "")
  rank <- vapply(found, function(file) which(vapply(shapes, grepl, NA, basename(file)))[1], 0L)
  for (file in found[order(rank)]) {
    surface <- tryCatch(tv_read_surface(file), tv_failure = function(e) NULL)
    if (is.null(surface$vertices)) next
    # A label lists only its own vertices.
    map <- tv_read_surface(path, nrow(surface$vertices))
    if (length(map$maps[[1]]$values) != nrow(surface$vertices)) next
    surface$shape <- basename(file)
    surface$maps <- c(map$maps, surface$maps)
    return(surface)
  }
  tv_fail(
    "“", basename(path), "” traz só valores por vértice, e na pasta dele não há a superfície ",
    "correspondente. Abra primeiro a superfície e acrescente este arquivo como mapa."
  )
}

tv_reader("leitor de superfícies", function(path, options) {
  surface <- tv_read_surface(path, options$vertices_esperados)
  # The application asks for a map to lay over a surface that it shows already.
  if (is.null(surface$vertices) && is.null(options$vertices_esperados)) surface <- with_shape(surface, path)
  if (length(surface$maps) > 64) {
    tv_warn("“", basename(path), "” tem ", length(surface$maps), " mapas; os primeiros 64 são os mostrados.")
    surface$maps <- surface$maps[1:64]
  }
  base <- basename(path)
  files <- paste0(base, if (length(surface$maps) > 1) sprintf("-%02d", seq_along(surface$maps)), ".f32")
  if (length(surface$maps) == 0) files <- NULL
  list(
    kind = "surface", file = tv_write_mesh(surface, files = files),
    format = if (surface$format == "gifti") "GIFTI" else "FreeSurfer",
    meta = if (!is.null(surface$shape)) list(mapa = base, superficie = surface$shape)
  )
})
