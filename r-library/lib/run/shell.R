# Starting programs through the system's shell, as pipe() does.

# A program and its arguments as one line for the shell, which reads nothing into them.
tv_shell_command <- function(words, windows = .Platform$OS.type == "windows") {
  line <- paste(shQuote(words, if (windows) "cmd" else "sh"), collapse = " ")
  # Windows takes away the first and the last quote of a line that begins with one. Elsewhere the program takes
  # the shell's place, so that what ends the one ends the other.
  if (windows) paste0("\"", line, "\"") else paste("exec", line)
}
