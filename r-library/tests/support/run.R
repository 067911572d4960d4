# Runs cards within a test, many in one R session.

source("../lib/trevalion.R", encoding = "UTF-8")
grDevices::png(tempfile(), type = "cairo")

# What a card gives on files of examples/, or on a table written here: list(metrics, artifacts). Tables hold
# all their rows in "data". Parameters left out take the card's defaults.
run_card <- function(id, files, ...) {
  script <- file.path("..", "scripts", paste0(id, ".R"))
  paths <- vapply(
    files, function(file) if (grepl("\n", file)) written(file) else existing(file), "", USE.NAMES = FALSE
  )
  tv_init(list(inputs = paths, params = list(...), script = script))
  # The library is here already: the card's first line would load a second one.
  code <- parse(script, encoding = "UTF-8", keep.source = FALSE)[-1]
  utils::capture.output(eval(code, new.env(parent = globalenv())), type = "output")
  tv_results()
}

# The functions of a card itself, without running it.
functions_of <- function(id) {
  functions <- new.env(parent = globalenv())
  code <- parse(file.path("..", "scripts", paste0(id, ".R")), encoding = "UTF-8", keep.source = FALSE)
  eval(code[-c(1, length(code))], functions)
  functions
}

# Stops unless the card ends with a sentence that matches.
expect_refusal <- function(pattern, id, files, ...) {
  sentence <- tryCatch(
    {
      run_card(id, files, ...)
      "the card did not fail"
    },
    error = conditionMessage
  )
  if (!grepl(pattern, sentence)) {
    stop("expected ", dQuote(pattern, FALSE), "\n   found ", dQuote(sentence, FALSE), call. = FALSE)
  }
}

# Makes a model of our own known under the id by which cards ask for it, or several. A Python program beside the tests writes
# their weights.
install_model <- function(id, program, weights) {
  store <- tempfile("modelos-")
  folders <- file.path(store, id)
  for (folder in folders) dir.create(folder, recursive = TRUE)
  stopifnot(system2("/usr/bin/python3", shQuote(c(program, file.path(folders, weights), normalizePath("../lib/python")))) == 0)
  for (folder in folders) writeLines("{}", file.path(folder, "provenance.json"))
  Sys.setenv(TV_MODELOS_DIR = store, TV_PYTHON = "/usr/bin/python3")
}

# Loads a program of lib/python/ once for all that a test runs; it ends with the pipe that this gives.
warm_python <- function(program) {
  folder <- tempfile("python-")
  dir.create(folder)
  Sys.setenv(TV_PYTHON = normalizePath("support/warm_python"), WARM_PYTHON = folder)
  failed <- file.path(folder, "failed")
  python <- pipe(paste("/usr/bin/python3 support/warm_python", program, "|| touch", shQuote(failed)), "w")
  while (!file.exists(file.path(folder, "door"))) {
    if (file.exists(failed)) stop("Python could not load ", dQuote(program, FALSE), ", as it says above", call. = FALSE)
    Sys.sleep(0.05)
  }
  python
}

expect_near <- function(found, expected, tolerance = 1e-6) {
  found <- unlist(found)
  same <- length(found) == length(expected) && isTRUE(all(
    abs(found - expected) <= tolerance * pmax(abs(expected), 1e-300)
  ))
  if (!same) {
    stop(
      "expected ", paste(signif(expected, 9), collapse = " "), "\n   found ",
      paste(signif(found, 9), collapse = " "), call. = FALSE
    )
  }
}

table_named <- function(results, title) {
  Filter(function(artifact) artifact$title == title, results$artifacts)[[1]]$data
}

# Where a card saved a file.
file_named <- function(results, title) {
  Filter(function(artifact) artifact$title == title, results$artifacts)[[1]]$path
}

# What a card says in a text.
text_named <- function(results, title = "Resultado") {
  Filter(function(artifact) artifact$title == title, results$artifacts)[[1]]$content
}

existing <- function(file) if (file.exists(file)) file else file.path("../../examples", file)

# "tabela-1234" would pass for a person's code.
csv_path <- function() tempfile("file", fileext = ".csv")

written <- function(text) {
  path <- csv_path()
  writeLines(text, path, sep = "", useBytes = TRUE)
  path
}

# The table of a case that R and the application share: "|" stands between its lines.
table_of_case <- function(text) tv_read_table(written(gsub("|", "\n", text, fixed = TRUE)))

as_csv <- function(table) {
  path <- csv_path()
  utils::write.csv(table, path, row.names = FALSE, na = "")
  path
}

# A converted recording of made-up channels in µV, a column each. What it went through may follow.
as_recording <- function(data, rate, events = data.frame(onset = 0, duration = 0, label = "")[0, ], ...) {
  folder <- tempfile("registro-")
  dir.create(folder)
  every <- function(text) stats::setNames(rep(text, ncol(data)), colnames(data))
  tv_write_signal(list(
    data = data, rate = rate, start = 0, events = events, units = every("µV"), types = every("EEG"),
    channels = data.frame(label = colnames(data), x = NA_real_, y = NA_real_, z = NA_real_), ...
  ), folder)
}
