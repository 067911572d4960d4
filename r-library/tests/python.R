source("../lib/trevalion.R", encoding = "UTF-8")
Sys.setenv(PYTHONPATH = normalizePath("support"))

# No letter of a path is read by the shell.
folder <- file.path(tempfile(), "a b & 'c' $HOME (ã)")
dir.create(folder, recursive = TRUE)
python <- file.path(folder, "python3")
invisible(file.symlink("/usr/bin/python3", python))
Sys.setenv(TV_PYTHON = python, TMPDIR = folder)
windows <- tv_shell_command(c("C:\\Program Files\\python.exe", "x.py"), windows = TRUE)
stopifnot(windows == "\"\"C:\\Program Files\\python.exe\" \"x.py\"\"")

ask <- function(do, ...) tv_python("python_trial.work", list(do = do), ...)
tv_init(list())
printed <- utils::capture.output(found <- ask("answer", progress = c(20, 40)))
stopifnot(
  found$asked == "answer", identical(found$numbers, c(1.5, NA)), "a própria linha" %in% printed,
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
missing <- tryCatch(tv_require_python("json", "nobody_has"), error = conditionMessage)
stopifnot(grepl("pacote nobody_has do Python, que não", missing))

# The application interrupts the run together with all that it has started.
mark <- file.path(folder, "mark")
script <- file.path(folder, "run.R")
writeLines(c(
  "source(file.path(Sys.getenv('TV_LIB_DIR'), 'trevalion.R'), encoding = 'UTF-8')",
  "tv_python('python_trial.work', list(do = 'wait', mark = commandArgs(TRUE)))"
), script)
system2("setsid", shQuote(c("Rscript", script, mark)), stdout = FALSE, stderr = FALSE, wait = FALSE)
while (!file.exists(mark) || length(processes <- scan(mark, quiet = TRUE)) < 2) Sys.sleep(0.05)
runs <- function(process) tools::pskill(process, 0)
stopifnot(runs(processes[1]))
system2("kill", c("-INT", -processes[2]))
while (runs(processes[1])) Sys.sleep(0.05)

Sys.setenv(TV_PYTHON = "")
stopifnot(grepl("precisa do Python, e nenhum", sentence_of("answer")))
