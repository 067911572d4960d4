source("support/python.R")
Sys.setenv(TV_LIB_DIR = normalizePath("../lib"))

# Each answer counts by how far its window's middle is, before it becomes a probability.
said <- grep("TV", ask_python("windows.py"), invert = TRUE, value = TRUE)
near <- stats::dnorm(c(0.5, 1.5, 2.5), sd = 6 / 8)
shared <- (3 * near - rev(near)) / (near + rev(near))
stopifnot(abs(as.numeric(strsplit(said[nzchar(said)], " ")[[1]]) - c(3, 3, 3, shared, -1, -1, -1)) < 1e-3)
