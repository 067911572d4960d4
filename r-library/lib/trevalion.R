# The support library of the analysis cards, the file readers and the interactive session.
#
#   source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")
#
# The .R files of the folders beside it are modules, but for leitores/, which holds programs. A module's functions that
# begin with "tv_" are for everybody; its other names stay its own, so that two modules may use the same short word.
# Base R only.

# Out of the script's reach, which may call its own function "get".
local(envir = new.env(parent = baseenv()), {
  folder <- Sys.getenv("TV_LIB_DIR")
  for (frame in sys.frames()) if (!is.null(frame$ofile)) folder <- dirname(frame$ofile)

  if ("trevalion" %in% search()) detach("trevalion", character.only = TRUE)

  # Above the library stand the search path's packages, never the objects of the script: a script that calls
  # its own variable or function "mean" does not change what the library does.
  library <- new.env(parent = parent.env(globalenv()))

  # Where the library lies, for the processes that a card starts.
  library$tv_library <- normalizePath(folder, "/")

  # A card needs few modules: each is evaluated when one of its functions is first asked for.
  offer <- function(module) {
    lines <- as_written(readLines(file.path(folder, module), warn = FALSE))
    delayedAssign("own", as_written(evaluated(lines)))
    lapply(sub(" <- .*", "", lines[startsWith(lines, "tv_")]), function(name) {
      if (exists(name, library, inherits = FALSE)) stop(name, " is defined twice, the second time in ", module)
      delayedAssign(name, get(name, own), assign.env = library)
    })
  }

  evaluated <- function(lines) {
    own <- new.env(parent = library)
    eval(parse(text = lines, encoding = "UTF-8", keep.source = FALSE), own)
    own
  }

  # In somebody's profile, this option may say how their own files are written, and a script may change the locale.
  as_written <- function(expr) {
    given <- options(encoding = "native.enc")
    letters <- Sys.getlocale("LC_CTYPE")
    Sys.setlocale("LC_CTYPE", own_letters)
    on.exit({
      options(given)
      Sys.setlocale("LC_CTYPE", letters)
    })
    expr
  }
  own_letters <- Sys.getlocale("LC_CTYPE")

  modules <- grep("^(?!leitores/).+/", list.files(folder, "\\.R$", recursive = TRUE), value = TRUE, perl = TRUE)
  for (module in modules) offer(module)

  attach(library, name = "trevalion", warn.conflicts = FALSE)
  if (nzchar(Sys.getenv("TV_OPENED"))) library$tv_follow_files(Sys.getenv("TV_OPENED"))
})
