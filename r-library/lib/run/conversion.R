# How a reader of leitores/ runs: the application starts it for a file of a foreign format, and finds the
# result through "conversao.json".

# Runs a reader. "convert" gets the file's path and the application's options. It writes the result into
# tv_out_dir() and gives a list of kind ("nifti", "signal", "surface", "raster" or "table"), file (the
# principal one), format (the source's, for the person) and, when there is more to say, files and meta; and where the
# data came from several files, their paths as "sources". What tv_warn() told on the way stays with the result as its
# notes.
tv_reader <- function(reader, convert) {
  tv_run({
    path <- tv_input("arquivo")
    converted <- tryCatch(convert(path, tv_input("opcoes")), error = function(e) explain(e, path))
    manifest <- list(
      kind = converted$kind,
      files = c(list(principal = basename(converted$file)), converted$files),
      sourceFormat = converted$format,
      reader = reader,
      notes = I(as.character(tv_warnings())),
      meta = converted$meta
    )
    if (length(converted$sources)) {
      # In the place of the one file that the application knows of.
      tv_write_file(file.path(tv_out_dir(), "origem.json"), tv_to_json(I(converted$sources)))
    }
    tv_write_file(file.path(tv_out_dir(), "conversao.json"), tv_to_json(manifest))
  })
}

# The name of a result: the source's with its person's code, and another extension.
tv_converted_name <- function(path, extension) {
  paste0(sub("\\.[^.]*$", "", sub("\\.gz$", "", tv_name_with_person(path))), ".", extension)
}

# What R itself stumbles over in a foreign file is most often damage.
explain <- function(problem, path) {
  message <- strsplit(conditionMessage(problem), "\n")[[1]][1]
  if (inherits(problem, "tv_failure") || grepl("cannot allocate", message)) stop(problem)
  cat("Onde parou: ", deparse(conditionCall(problem), nlines = 1)[1], "\n", sep = "", file = stderr())
  tv_fail(
    "“", basename(path), "” está danificado ou usa uma variante do formato que este leitor não conhece (",
    message, "). Abra-o no programa que o gravou e exporte-o de novo."
  )
}
