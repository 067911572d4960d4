# The support library of the analysis cards, the file readers and the interactive session.
#
#   source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")
#
# The .R files of the folders beside it are modules, but for leitores/, which holds programs. A module's functions that
# begin with "tv_" are for everybody; its other names stay its own, so that two modules may use the same short word.
# Base R only.

local({
  folder <- Sys.getenv("TV_LIB_DIR")
  for (frame in sys.frames()) if (!is.null(frame$ofile)) folder <- dirname(frame$ofile)

  if ("trevalion" %in% search()) detach("trevalion", character.only = TRUE)

  # Above the library stand the search path's packages, never the objects of the script: a script that calls
  # its own variable or function "mean" does not change what the library does.
  library <- new.env(parent = parent.env(globalenv()))
  # In somebody's profile, this may say how their own files are written.
  given <- options(encoding = "native.enc")
  modules <- grep("^(?!leitores/).+/", list.files(folder, "\\.R$", recursive = TRUE), value = TRUE, perl = TRUE)
  for (module in modules) {
    own <- new.env(parent = library)
    eval(parse(file.path(folder, module), encoding = "UTF-8", keep.source = FALSE), own)
    for (name in ls(own, pattern = "^tv_")) {
      if (exists(name, library, inherits = FALSE)) {
        stop(name, " is defined twice, the second time in ", module)
      }
      assign(name, get(name, own), library)
    }
  }

  options(given)

  attach(library, name = "trevalion", warn.conflicts = FALSE)
})
