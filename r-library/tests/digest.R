source("support/run.R")
source("support/python.R")

# Around the sizes at which another block begins; a key that is itself digested, and letters of several bytes.
texts <- c(strrep("a", c(0, 1, 55, 56, 63, 64, 119, 120, 200)), "José 脳", "1.2.840.113619.2.55.3")
keys <- c("k", strrep("chave ", 20), "ção")
judged <- strsplit(ask_python("digest.py", keys, texts), " ")
stopifnot(identical(tv_sha256(texts), judged[[1]]))
for (i in seq_along(keys)) stopifnot(identical(tv_hmac(keys[i], texts), judged[[i + 1]]))
stopifnot(length(tv_sha256(character(0))) == 0, length(tv_hmac("k", character(0))) == 0)
