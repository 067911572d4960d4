# What a Python program beside the tests prints, a line each. Its arguments may hold blanks.
ask_python <- function(program, ...) {
  system2("/usr/bin/python3", shQuote(c(program, ...)), stdout = TRUE)
}
