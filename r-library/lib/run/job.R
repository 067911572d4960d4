# A run: what came in, what the application hears while it goes on, and how it ends.
#
# A card wraps its work in tv_run(). Without a job (an interactive session, a test) the same functions print
# in plain text, draw into the open plot and stop with a plain R error.

# Runs a card's work. An error ends the run as failed, with a sentence instead of an R trace.
tv_run <- function(expr) {
  tv_init()
  # R compiles what it runs twice, which takes half a second: longer than it saves in a card that is soon done. A person's own may
  # go through all numbers one by one before it tells of any progress.
  if (is_of_library()) job$compiling <- compiler::enableJIT(0)
  calls <- NULL
  problem <- tryCatch(
    withCallingHandlers(
      {
        tv_check_parameters()
        tv_check_images()
        tv_warn_of_companions()
        force(expr)
        tv_finish()
        NULL
      },
      warning = function(w) {
        note_r_warning(conditionMessage(w))
        invokeRestart("muffleWarning")
      },
      error = function(e) calls <<- sys.calls()
    ),
    error = identity,
    interrupt = stopped
  )
  if (is.null(problem)) return(invisible())
  if (!inherits(problem, "tv_failure")) tell_where(calls, problem)
  end_as_failed(sentence_for(problem))
}

# Reads the job's input and starts its clock. A script calls it only when it does without tv_run(). A list
# with "inputs", "params" and "script" (the card's path) begins a run without a job, as tests do.
tv_init <- function(input = NULL) {
  if (is.null(input) && !is.null(job$input)) return(invisible(job$input))
  rm(list = ls(job), envir = job)
  job$started <- proc.time()[["elapsed"]]
  job$input <- as.list(input)
  job$followed <- FALSE
  if (is.null(input) && !interactive()) {
    job$input <- input_of_job()
    job$followed <- length(job$input) > 0
    if (job$followed) {
      options(warning.length = 8170L, error = end_after_error) # else R would cut a long message
    }
  }
  invisible(job$input)
}

# Writes results.json and ends the run's protocol. tv_run() calls it.
tv_finish <- function() {
  write_results("succeeded")
  if (in_job()) marker("DONE", list(status = "succeeded"))
}

# Stops the run with a sentence that says what to do. The pieces are pasted together.
tv_fail <- function(...) {
  sentence <- paste0(...)
  if (in_job() && !running()) end_as_failed(sentence)
  stop(structure(class = c("tv_failure", "error", "condition"), list(message = sentence, call = NULL)))
}

# Something the person should know about the result. Shown at once, and again among the results.
tv_warn <- function(...) {
  # Before the log, there may be no job yet to keep it in.
  text <- tv_log(..., level = "warn")
  job$warnings <- c(job$warnings, text)
}

# tv_warn() for what changes how the whole result is to be read: the text "Resultado", written later, begins with it. The
# newest stands first. Gives the sentence.
tv_warn_first <- function(...) {
  text <- paste0(...)
  tv_warn(text)
  job$first <- unique(c(text, job$first))
  invisible(text)
}

# What the text "Resultado" has to begin with.
tv_first_words <- function() job$first

# What the run has warned of so far.
tv_warnings <- function() unique(job$warnings)

# A line for whoever follows the run. Levels: info, warn, error.
tv_log <- function(..., level = "info") {
  text <- paste0(...)
  if (in_job()) marker("LOG", list(level = level, text = text)) else cat(text, "\n", sep = "")
  invisible(text)
}

# How far the work is, from 0 to 100, and what is being done.
tv_progress <- function(percent, message = NULL) {
  told <- list(progress = round(min(max(percent, 0), 100)), message = message)
  if (in_job() && !identical(told, job$told)) marker("PROGRESS", Filter(Negate(is.null), told))
  job$told <- told
  if (!is.null(job$compiling) && proc.time()[["elapsed"]] - job$started > 10) compiler::enableJIT(job$compiling)
  invisible(percent)
}

# The folder where this run's files go.
tv_out_dir <- function() {
  tv_init()
  folder <- job$input$output_dir
  if (is.null(folder)) folder <- job$input$saida_dir
  if (is.null(folder)) folder <- file.path(tempdir(), "trevalion")
  if (!dir.exists(folder)) dir.create(folder, recursive = TRUE)
  folder
}

# The job's input by field name (see .tv_input in the job's input.R), or all of it.
tv_input <- function(field = NULL) {
  input <- tv_init()
  if (is.null(field)) input else input[[field]]
}

# Whether the application follows this run.
tv_in_job <- function() in_job()

# What the run has given so far: metrics by title, and every output.
tv_results <- function() {
  metrics <- Filter(function(artifact) artifact$type == "metric", job$artifacts)
  list(
    metrics = stats::setNames(lapply(metrics, `[[`, "value"), vapply(metrics, `[[`, "", "title")),
    artifacts = as.list(job$artifacts)
  )
}

# Tells the application of one output and keeps it for results.json. For the modules that make outputs.
tv_announce <- function(artifact) {
  artifact$title <- unused_title(artifact)
  if (in_job()) marker("ARTIFACT", artifact)
  job$artifacts <- c(job$artifacts, list(artifact))
  invisible(artifact$path)
}

# A title names one output: the second "Linhas" of a run is "Linhas (2)".
unused_title <- function(artifact) {
  if (is.null(job$titles)) job$titles <- new.env()
  path <- if (is.null(artifact$path)) "" else artifact$path
  title <- artifact$title
  number <- 1
  repeat {
    key <- paste(artifact$type, title)
    owner <- job$titles[[key]]
    # A file may be told of twice.
    if (is.null(owner) || (nzchar(path) && owner == path)) break
    number <- number + 1
    title <- paste0(artifact$title, " (", number, ")")
  }
  job$titles[[key]] <- path
  title
}

job <- new.env()

# The path of the script that R runs, or "". R's front end writes the blanks of a path as "~+~".
tv_script <- function() {
  argument <- grep("^--file=", commandArgs(), value = TRUE)
  if (length(argument)) gsub("~+~", " ", sub("^--file=", "", argument[1]), fixed = TRUE) else ""
}

# Whether the run's script is a card of the library that nobody has changed.
is_of_library <- function() {
  card <- file.path(tv_library, "..", "scripts", paste0(job$input$script_id, ".R"))
  file.exists(card) && identical(tv_read_lines(tv_script()), tv_read_lines(card))
}

# A card's input stands in a file. Code typed by a person runs as a job too, with no more than a folder "out".
input_of_job <- function() {
  path <- Sys.getenv("TV_INPUT")
  if (nzchar(path) && file.exists(path)) {
    given <- new.env(parent = baseenv())
    eval(parse(text = tv_read_lines(path, warn = FALSE), encoding = "UTF-8", keep.source = FALSE), given)
    return(given$.tv_input)
  }
  script <- tv_script()
  out <- file.path(dirname(script), "out")
  if (basename(script) == "script.R" && dir.exists(out)) {
    list(output_dir = out)
  } else {
    list()
  }
}

in_job <- function() {
  tv_init()
  job$followed
}

running <- function() any(vapply(sys.calls(), function(call) identical(call[[1]], quote(tv_run)), NA))

# One write and a flush for each marker, so that it arrives whole and at once.
marker <- function(kind, payload) {
  cat("[[TV:", kind, "]]", tv_to_json(payload), "\n", sep = "")
  flush(stdout())
}

end_as_failed <- function(sentence) {
  if (!in_job() || isTRUE(job$ended)) stop(sentence, call. = FALSE)
  job$ended <- TRUE
  marker("LOG", list(level = "error", text = sentence))
  end(sentence)
}

# A script without tv_run() has failed, and R itself has just printed why.
end_after_error <- function() {
  job$ended <- TRUE
  end(trimws(geterrmessage()))
}

# A full disk may refuse the results too: what was told before has to do then.
end <- function(sentence) {
  try(write_results("failed", sentence), silent = TRUE)
  quit("no", status = 1, runLast = FALSE)
}

# By now whoever was writing or drawing has taken the unfinished file away; R on its own would leave it.
stopped <- function(interrupt) {
  if (in_job()) quit("no", status = 130, runLast = FALSE)
  invokeRestart("abort")
}

write_results <- function(status, error = NULL) {
  # Once, also when a full disk has refused the results and they are written again.
  if (length(job$warnings) && !isTRUE(job$warned)) {
    job$warned <- TRUE
    tv_text("Avisos", paste0("• ", unique(job$warnings), collapse = "\n"))
  }
  folder <- job$input$job_dir
  if (is.null(folder)) return(invisible())
  results <- c(
    list(
      status = status,
      job_id = job$input$job_id,
      script_id = job$input$script_id,
      duration_sec = round(proc.time()[["elapsed"]] - job$started, 3),
      r_version = paste(R.version$major, R.version$minor, sep = "."),
      error = error
    ),
    tv_results()
  )
  tv_write_file(file.path(folder, "results.json"), tv_to_json(results))
}

sentence_for <- function(problem) {
  message <- conditionMessage(problem)
  if (inherits(problem, "tv_failure")) return(message)
  if (grepl("cannot allocate|não é possível alocar", message)) {
    return(
      "Faltou memória para esta análise. Feche outros programas ou use arquivos menores e execute de novo."
    )
  }
  paste0(
    "A análise parou num ponto inesperado: ", sub("[.\\s]+$", "", message, perl = TRUE),
    ". Confira se os arquivos e os parâmetros são os que o cartão pede; o console mostra onde parou."
  )
}

# The functions on the way to an unforeseen error, for whoever mends the script.
tell_where <- function(calls, problem) {
  names <- vapply(calls, function(call) deparse(call[[1]], nlines = 1)[1], "")
  own <- !grepl(
    "tryCatch|withCallingHandlers|^tv_run$|doTry|^force$|^stop$|handleSimpleError|^h$|^\\(", names
  )
  if (!any(own)) return(invisible())
  place <- deparse(conditionCall(problem), nlines = 1)[1]
  cat(
    "Onde parou: ", paste(utils::tail(names[own], 6), collapse = " > "), "\n  em ", place, "\n", sep = "",
    file = stderr()
  )
}

note_r_warning <- function(text) {
  if (text %in% job$r_warnings) return(invisible())
  job$r_warnings <- c(job$r_warnings, text)
  cat("Aviso do R: ", text, "\n", sep = "", file = stderr())
}
