# Volumes of other formats as NIfTI: MGH/MGZ, NRRD and MINC.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

tv_reader("conversor de volumes", function(path, options) {
  tv_progress(10, paste("Lendo", basename(path)))
  volume <- tv_read_foreign_volume(path)
  # The application asks for a map to lay over a surface that it shows already.
  if (!is.null(options$vertices_esperados)) {
    map <- tv_volume_as_maps(volume)
    return(list(kind = "surface", file = tv_write_mesh(map), format = volume$format))
  }
  tv_progress(50, "Gravando como NIfTI")
  file <- file.path(tv_out_dir(), tv_converted_name(path, "nii.gz"))
  tv_write_nifti(volume$data, file, volume)
  list(kind = "nifti", file = file, format = volume$format)
})
