# The interactive session: runs the code that the application sends, one request a line, in an environment that lasts.
# What the code prints goes straight to the output; marked lines between it answer the requests.
#
# All of it is one call, because code that asks for input gets the rest of this file. Nothing of it lies where the
# person's code could remove or replace it.

local(envir = new.env(parent = baseenv()), {
  folder <- Sys.getenv("TV_LIB_DIR")
  # In the person's profile, this may say how their own files are written.
  given <- options(encoding = "native.enc")
  for (module in c("base64.R", "json.R")) {
    eval(parse(file.path(folder, "formats", module), encoding = "UTF-8", keep.source = FALSE))
  }
  options(given)

  answer <- function(id, code = NULL) {
    began <- proc.time()[["elapsed"]]
    plots$request <- plots$request + 1
    problem <- if (!is.null(code)) problem_of(code)
    restore()
    close_plots()
    cat("\n") # the code may have left its last line open
    objects <- suppressWarnings(described(globalenv()))
    reply("OBJECTS", objects)
    reply("RESULT", list(
      id = id, ok = is.null(problem), interrupted = identical(problem, INTERRUPTED),
      error = tv_to_base64(charToRaw(enc2utf8(c(problem, "")[1]))),
      plots = I(files_of_plots()), ms = 1000 * (proc.time()[["elapsed"]] - began), memoryBytes = memory(sum(objects$sizeBytes))
    ))
  }

  # Runs the code and says what ended it early, or NULL. A late interrupt would end R itself.
  problem_of <- function(code) {
    absorb_interrupt()
    problem <- withRestarts(
      tryCatch(
        {
          allowInterrupts(run(code))
          NULL
        },
        error = sentence_of,
        interrupt = function(stopped) INTERRUPTED
      ),
      abort = function() INTERRUPTED
    )
    absorb_interrupt()
    problem
  }

  INTERRUPTED <- "Interrompido."

  run <- function(code) {
    for (expression in parse(text = code, keep.source = TRUE, encoding = "UTF-8")) {
      withCallingHandlers(
        # A list that has held a new object makes R copy it at its first change.
        if (is_assignment(expression)) eval(expression, globalenv()) else show(withVisible(eval(expression, globalenv()))),
        warning = tell_warning, message = tell_message
      )
    }
  }

  is_assignment <- function(expression) {
    is.call(expression) && as.character(expression[[1]])[1] %in% c("<-", "=", "<<-")
  }

  # A warning or an error of the code itself, not of a function in it, would name what runs the code here.
  is_of_code <- function(condition) identical(conditionCall(condition), quote(eval(expression, globalenv())))

  # R writes these to the error stream, which would lose their place among the lines of the output, and keeps warnings
  # until its end.
  tell_warning <- function(warning) {
    if (!getOption("warn") %in% 0:1) return()
    call <- conditionCall(warning)
    place <- if (!is.null(call) && !is_of_code(warning)) paste(" in", deparse(call, nlines = 1)[1])
    tell(paste0("Warning", place, ": ", conditionMessage(warning), "\n"))
    invokeRestart("muffleWarning")
  }

  tell_message <- function(message) {
    tell(conditionMessage(message))
    invokeRestart("muffleMessage")
  }

  tell <- function(text) {
    if (sink.number() > 0 || sink.number("message") != 2) return(cat(text, file = stderr()))
    cat("\n")
    reply("MESSAGE", text)
  }

  # As at R's own prompt, where methods that a person has defined count.
  show <- function(result) {
    if (!result$visible) return()
    place <- new.env(parent = globalenv())
    place$value <- result$value
    eval(quote(base::print(value)), place)
  }

  sentence_of <- function(error) {
    call <- conditionCall(error)
    if (is.null(call) || is_of_code(error) || identical(call[[1]], quote(parse))) return(conditionMessage(error))
    trimws(as.character(error), "right")
  }

  absorb_interrupt <- function() tryCatch(allowInterrupts(Sys.sleep(0)), interrupt = function(late) NULL)

  # What would keep the answer from arriving, or would end R after the code that it was meant for.
  restore <- function() {
    open <- sink.number()
    while (sink.number()) sink()
    if (open) {
      cat("O sink() que ficou aberto foi fechado: cada comando começa escrevendo aqui no console.\n")
    }
    if (sink.number("message") != 2) sink(type = "message")
    setTimeLimit()
    # Paths with accents would no longer be found.
    if (Sys.getlocale("LC_CTYPE") != characters) Sys.setlocale("LC_CTYPE", characters)
  }
  characters <- Sys.getlocale("LC_CTYPE")

  reply <- function(marker, value) cat("[[TVS:", marker, "]]", tv_to_json(value), "\n", sep = "")

  # Each plot becomes a file of its own, closed before the answer.
  plots <- new.env()
  plots$folder <- Sys.getenv("TVS_PLOT_DIR")
  plots$request <- 0
  plots$devices <- 0

  open_plot <- function(...) {
    plots$devices <- plots$devices + 1
    name <- sprintf("%05d-%03d-%%03d.png", plots$request, plots$devices)
    grDevices::png(
      file.path(plots$folder, name), 7, 5, units = "in", res = 180, pointsize = 14, bg = "white",
      type = if (capabilities("cairo")) "cairo" else getOption("bitmapType")
    )
  }

  close_plots <- function() {
    for (device in grDevices::dev.list()) {
      path <- attr(.Devices[[device]], "filepath")
      if (!is.null(path) && dirname(path) == plots$folder) grDevices::dev.off(device)
    }
  }

  files_of_plots <- function() {
    list.files(plots$folder, sprintf("^%05d-.*png$", plots$request), full.names = TRUE)
  }

  described <- function(place) {
    # Objects may compute their value, or answer for their size, with code that fails.
    told <- function(tell, otherwise) {
      vapply(names, function(name) tryCatch(tell(place[[name]]), error = function(e) otherwise), otherwise)
    }
    names <- ls(place)
    data.frame(
      name = names,
      className = told(function(value) class(value)[1], ""),
      summary = told(summary_of, ""),
      sizeBytes = mapply(size_of, names, told(kind_of, ""))
    )
  }

  # Counting millions of texts takes half a second. What took long is counted again once its kind or length has changed.
  size_of <- function(name, kind) {
    known <- sizes[[name]]
    if (!is.null(known) && known$kind == kind && known$seconds > 0.01) return(known$bytes)
    began <- proc.time()[["elapsed"]]
    bytes <- tryCatch(as.numeric(utils::object.size(get(name, globalenv()))), error = function(e) 0)
    sizes[[name]] <- list(kind = kind, bytes = bytes, seconds = proc.time()[["elapsed"]] - began)
    bytes
  }
  kind_of <- function(value) paste(c(class(value), length(value), dim(value)), collapse = " ")
  sizes <- new.env()
  sizes$.all <- 0

  # In no language: its size, and what its parts are called.
  summary_of <- function(value) {
    # What pg_ler() gives: a volume, a recording.
    if (inherits(value, c("tv_nifti", "pg_sinal"))) return(times(dim(value$data)))
    size <- times(if (is.null(dim(value))) length(value) else dim(value))
    if (is.function(value)) return(paste0("(", paste(names(formals(value)), collapse = ", "), ")"))
    if (is.atomic(value) && length(value) == 1) return(substr(format(value), 1, 60))
    parts <- if (is.list(value)) names(value)
    if (length(parts)) paste0(size, ": ", substr(paste(utils::head(parts, 20), collapse = ", "), 1, 120)) else size
  }

  times <- function(sizes) paste(sizes, collapse = " \u00d7 ")

  # Only a full collection, which takes longer, finds that a large object is gone.
  memory <- function(held) {
    used <- gc(full = held < sizes$.all - 1e7)
    sizes$.all <- held
    sum(used[, 1] * c(56, 8))
  }

  # Whoever else reads the standard input, like a program that the code starts, finds it empty instead of waiting in it
  # for ever.
  requests <- file("stdin", "r", encoding = "native.enc")
  if (.Platform$OS.type == "unix") {
    parallel:::closeFD(0L)
    nothing <- file("/dev/null", "rb") # takes the place that has become free
  }
  setwd("~")
  no_other_editor <- function(...) stop("Aqui não há outro editor: mude o código no do Playground.", call. = FALSE)
  options(device = open_plot, editor = no_other_editor)

  # R's windows for data would neither scroll nor close here, nor hear that the command is to stop.
  instead <- function(name, replacement) {
    for (place in list(asNamespace("utils"), as.environment("package:utils"))) {
      unlockBinding(name, place)
      assign(name, replacement, place)
      lockBinding(name, place)
    }
  }
  instead("View", function(x, title) {
    stop("Aqui não há janela de dados. Digite head(x, 20), summary(x) ou o nome do objeto para vê-lo no console.", call. = FALSE)
  })
  edit <- utils::edit
  no_editor <- function(...) {
    stop("Aqui não há planilha para editar dados. Mude-os por comando, como em dados$idade[3] <- 42.", call. = FALSE)
  }
  instead("edit", function(name = NULL, ...) if (is.function(name) || is.null(name)) edit(name, ...) else no_editor())
  for (name in c("data.entry", "dataentry", "de")) instead(name, no_editor)
  for (name in c("vi", "emacs", "pico", "xemacs", "xedit")) instead(name, no_other_editor)

  suspendInterrupts({
    reply("READY", list(rVersion = paste(R.version$major, R.version$minor, sep = ".")))
    repeat {
      line <- readLines(requests, 1)
      if (length(line) == 0) break
      request <- tv_from_json(line)
      if (request$kind == "shutdown") break
      code <- request$code
      if (!is.null(code)) {
        code <- rawToChar(tv_from_base64(charToRaw(code)))
        Encoding(code) <- "UTF-8"
      }
      answer(request$id, code)
    }
  })
  quit("no", runLast = FALSE)
})
