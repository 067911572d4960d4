source("../lib/trevalion.R", encoding = "UTF-8")
Sys.setenv(PYTHONPATH = normalizePath("support"))

# No letter of a path is read by the shell.
folder <- file.path(tempfile(), "a b & 'c' $HOME (ã)")
dir.create(folder, recursive = TRUE)
python <- file.path(folder, "python3")
invisible(file.symlink("/usr/bin/python3", python))
Sys.setenv(TV_PYTHON = python, TMPDIR = folder)
windows <- environment(tv_python)$shell_command(c("C:\\Program Files\\python.exe", "x.py"), windows = TRUE)
stopifnot(windows == "\"\"C:\\Program Files\\python.exe\" \"x.py\"\"")

ask <- function(do, ...) tv_python("python_trial", list(do = do), ...)
tv_init(list())
printed <- utils::capture.output(found <- ask("answer", progress = c(20, 40)))
stopifnot(
  found$request$do == "answer", identical(found$numbers, c(1.5, NA)), "a própria linha" %in% printed,
  tv_warnings() == "só metade", identical(environment(tv_run)$job$told, list(progress = 30, message = "No meio"))
)

cases <- c(
  refuse = "^Escolha outro arquivo\\.$", import = "pacote sklearn_that_nobody_has do Python, que não", fail = "IndexError",
  memory = "cannot allocate", die = "terminou antes da hora"
)
sentence_of <- function(...) {
  utils::capture.output(sentence <- tryCatch(ask(...), error = conditionMessage))
  sentence
}
for (do in names(cases)) stopifnot(grepl(cases[[do]], sentence_of(do)))

# Who stops R alone stops the program too.
mark <- file.path(folder, "mark")
script <- file.path(folder, "run.R")
writeLines(c(
  "source(file.path(Sys.getenv('TV_LIB_DIR'), 'trevalion.R'), encoding = 'UTF-8')",
  "writeLines(as.character(Sys.getpid()), paste0(commandArgs(TRUE), '-r'))",
  "tv_python('python_trial', list(do = 'wait', mark = commandArgs(TRUE)))"
), script)
system2("Rscript", shQuote(c(script, mark)), stdout = FALSE, stderr = FALSE, wait = FALSE)
number_in <- function(path) {
  while (!file.exists(path) || length(number <- scan(path, quiet = TRUE)) == 0) Sys.sleep(0.05)
  number
}
runs <- function(process) tools::pskill(process, 0)
program <- number_in(mark)
stopifnot(runs(program))
tools::pskill(number_in(paste0(mark, "-r")), tools::SIGINT)
while (runs(program)) Sys.sleep(0.05)

Sys.setenv(TV_PYTHON = "")
stopifnot(grepl("precisa do Python, e nenhum", sentence_of("answer")))
