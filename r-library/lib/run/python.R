# What only a Python package can do: a card asks, checks and explains, and a program of lib/python/ does the work.
#
# From the module "trevalion" a program takes tv_progress(), tv_warn() and tv_fail(), which do what they do here.

# Calls a function of lib/python/ in the application's Python, as "program.function", and gives what it returns.
# Arguments by name and answer are what JSON can hold (see tv_to_json); large data goes through files. The function's
# progress from 0 to 100 is shown as the part of the run's that "progress" gives, and what it prints goes to the
# console.
tv_python <- function(name, arguments = list(), progress = c(0, 100)) {
  python <- Sys.getenv("TV_PYTHON")
  if (!nzchar(Sys.which(python))) {
    tv_fail("Esta análise precisa do Python, e nenhum foi encontrado. Veja Configurações › Python e execute de novo.")
  }
  folder <- tempfile("python-")
  dir.create(folder)
  asked <- file.path(folder, "request.json")
  answered <- file.path(folder, "answer.json")
  tv_write_file(asked, tv_to_json(arguments))
  start <- file.path(Sys.getenv("TV_LIB_DIR"), "python", "trevalion.py")
  # What networks let go of at each step they take again at the next. Kept meanwhile, where the system heeds this (glibc), it
  # makes their training twice as fast.
  Sys.setenv(MALLOC_ARENA_MAX = 1, MALLOC_MMAP_THRESHOLD_ = 2^25, MALLOC_TRIM_THRESHOLD_ = 2^40)
  # -B: nothing is written beside the programs, which may lie in a folder that belongs to the system.
  lines <- pipe(tv_shell_command(c(python, "-B", "-X", "utf8", start, name, asked, answered)), "r", encoding = "native.enc")
  # Closing waits for the program: it is over, or has been interrupted together with this run.
  on.exit({
    close(lines)
    unlink(folder, recursive = TRUE)
  })
  while (length(line <- readLines(lines, 1, warn = FALSE, encoding = "UTF-8"))) {
    told <- if (startsWith(line, "[[TV]]")) tv_from_json(substring(line, 7))
    if (is.null(told) && nzchar(line)) cat(line, "\n", sep = "")
    if (!is.null(told$warning)) tv_warn(told$warning)
    if (!is.null(told$progress)) tv_progress(progress[1] + diff(progress) * told$progress / 100, told$message)
  }

  if (!file.exists(answered)) stop("o Python terminou antes da hora, talvez por falta de memória")
  outcome <- tv_read_json(answered)
  if (!is.null(outcome$sentence)) tv_fail(outcome$sentence)
  if (!is.null(outcome$missing)) {
    package <- if (outcome$missing %in% names(PACKAGES)) PACKAGES[[outcome$missing]] else outcome$missing
    tv_fail(
      "Esta análise precisa do pacote ", package, " do Python, que não está instalado. Instale em Configurações › ",
      "Pacotes e execute de novo."
    )
  }
  if (!is.null(outcome$problem)) stop(outcome$problem)
  outcome$answer
}

# Stops when one of these packages is missing, so that nobody learns it after the long reading of what Python is to work on.
tv_require_python <- function(...) invisible(tv_python("trevalion.require", list(packages = I(c(...)))))

# Packages whose modules have another name.
PACKAGES <- c(sklearn = "scikit-learn", skimage = "scikit-image", ants = "antspyx")
