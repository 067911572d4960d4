# What R reads first in a run, in the place of the person's own profile, which it reads then. Whatever the script does, the
# packages that it has loaded are written down when R ends.

invisible(reg.finalizer(baseenv(), onexit = TRUE, local({
  log <- file.path(getwd(), "packages.log")
  function(...) {
    versions <- vapply(loadedNamespaces(), getNamespaceVersion, "")
    # Those of R itself bear its version.
    versions <- versions[versions != as.character(getRversion())]
    cat(sprintf("%s\t%s\n", names(versions), versions), file = log, sep = "")
  }
})))

local({
  own <- Sys.getenv("TV_PROFILE", NA)
  # Programs that the run starts find the person's profile again.
  if (is.na(own)) Sys.unsetenv("R_PROFILE_USER") else Sys.setenv(R_PROFILE_USER = own)
  Sys.unsetenv("TV_PROFILE")
  if (is.na(own)) own <- "~/.Rprofile"
  if (nzchar(own) && file.exists(own)) sys.source(own, globalenv())
  invisible()
})
