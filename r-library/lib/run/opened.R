# Which files a run opens: the application records them with the results. The run's workers and its programs in Python write
# into the same log. Its lines end in a NUL, since a path may hold everything else.
#
# The functions are short and without loops: longer ones R would compile first, for which a small analysis would wait.

# What R and its packages read by name passes one of these functions of R's own; here is the argument that names it.
READING <- c(
  file = "description", gzfile = "description", bzfile = "description", xzfile = "description", unz = "description",
  file.copy = "from", file.append = "file2"
)
# What a run has written itself is nothing that it was given.
WRITING <- c(file.copy = "to", file.rename = "to")

opened <- new.env()

# Begins to write into that log. The library does so when it is loaded.
tv_follow_files <- function(log) {
  opened$log <- log
  opened$write_to <- file
  opened$own <- own_places()
  close(file(log, "ab"))
  opened$known <- new.env()
  Map(tell_when_called, names(READING), READING, "r")
  Map(tell_when_called, names(WRITING), WRITING, "w")
}

# Programs and their own data, and what lasts no longer than the run.
own_places <- function() {
  places <- c(R.home(), .libPaths(), tempdir(), Sys.getenv("TV_LIB_DIR"))
  paste0(unique(c(places, normalizePath(places, "/", mustWork = FALSE))), "/")
}

# Changes a function of R's so that it first tells which files it was given.
tell_when_called <- function(name, argument, mode) {
  changed <- get(name, baseenv())
  if ("open" %in% names(formals(changed))) mode <- quote(open)
  body(changed) <- call("{", as.call(list(note, as.name(argument), mode)), body(changed))
  unlockBinding(name, baseenv())
  assign(name, changed, baseenv())
  lockBinding(name, baseenv())
}

note <- function(paths, mode) if (is.character(paths)) lapply(paths[nzchar(paths, NA) %in% TRUE], note_one, mode)

note_one <- function(path, mode) {
  path <- absolute(path.expand(sub("^file://", "", path)))
  if (is.null(opened$known[[path]])) note_new(path, grepl("^[wa]", mode))
}

absolute <- function(path) if (grepl("^([/\\\\]|[A-Za-z]:)", path)) path else file.path(getwd(), path)

note_new <- function(path, is_written) {
  if (!is_written && (!file.exists(path) || dir.exists(path))) return()
  opened$known[[path]] <- TRUE
  if (!is_written && !any(startsWith(path, opened$own))) tell("opened", path)
}

# The same for an AI model.
tv_note_model <- function(id) if (!is.null(opened$log)) tell("model", id)

# The same for the packages of a worker, which is ended before it could write them down as a run does. "known" are those that
# it has told of; gives them with the new ones.
tv_note_packages <- function(known = NULL) {
  loaded <- loadedNamespaces()
  new <- if (!is.null(opened$log)) setdiff(loaded, known)
  versions <- vapply(new, getNamespaceVersion, "")
  # Those of R itself bear its version.
  lapply(paste(new, versions, sep = "\t")[versions != as.character(getRversion())], tell, kind = "package")
  loaded
}

tell <- function(kind, what) {
  out <- opened$write_to(opened$log, "ab", raw = TRUE)
  on.exit(close(out))
  line <- paste(kind, sprintf("%.0f", 1000 * unclass(Sys.time())), what, sep = "\t")
  writeBin(c(charToRaw(enc2utf8(line)), as.raw(0)), out)
}
