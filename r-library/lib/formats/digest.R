# Digests of many short texts at once, which base R lacks.
#
# R has no unsigned 32-bit numbers, so each word is kept as two halves: a vector holds the upper halves of all texts'
# words, then the lower ones.

# SHA-256 of each text's bytes in UTF-8, as hexadecimal digits.
tv_sha256 <- function(texts) digits_of(digest(bytes_of(texts), START))

# HMAC-SHA-256 of each text under one key, as hexadecimal digits.
tv_hmac <- function(key, texts) {
  key <- bytes_of(key)
  if (key$sizes > 64) key <- as_bytes(digest(key, START))
  key <- c(key$bytes, integer(64 - key$sizes))
  under <- function(pad, message) {
    digest(message, compress(START, words_of(matrix(bitwXor(key, pad)))), before = 64)
  }
  digits_of(under(0x5cL, as_bytes(under(0x36L, bytes_of(texts)))))
}

bytes_of <- function(texts) {
  texts <- enc2utf8(texts)
  list(bytes = as.integer(charToRaw(paste(texts, collapse = ""))), sizes = nchar(texts, "bytes"))
}

# The eight words of each digest, from a state that has taken in "before" bytes.
digest <- function(message, state, before = 0) {
  sizes <- message$sizes
  each <- seq_along(sizes)
  blocks <- (sizes + 8) %/% 64 + 1
  padded <- matrix(0L, 64 * max(blocks, 0), length(sizes))
  padded[cbind(sequence(sizes), rep(each, sizes))] <- message$bytes
  padded[cbind(sizes + 1, each)] <- 128L
  for (i in 0:3) padded[cbind(64 * blocks - i, each)] <- as.integer(8 * (before + sizes) %/% 256^i %% 256)
  state <- lapply(state, rep, each = length(sizes))
  for (block in seq_len(max(blocks, 0))) {
    open <- blocks >= block
    halves <- c(open, open)
    words <- words_of(padded[64 * (block - 1) + 1:64, open, drop = FALSE])
    after <- compress(lapply(state, `[`, halves), words)
    for (i in 1:8) state[[i]][halves] <- after[[i]]
  }
  state
}

words_of <- function(block) {
  halves <- 256L * block[c(TRUE, FALSE), , drop = FALSE] + block[c(FALSE, TRUE), , drop = FALSE]
  lapply(1:16, function(i) c(halves[2 * i - 1, ], halves[2 * i, ]))
}

compress <- function(state, words) {
  count <- length(state[[1]]) / 2
  upper <- seq_len(count)
  lower <- count + upper
  swapped <- c(lower, upper)
  wrap <- function(sum) {
    sum[upper] <- sum[upper] + sum[lower] %/% 65536L
    bitwAnd(sum, 65535L)
  }
  # A half times 2^(16 - n) holds what stays of it when the word turns right by n, and what goes over to the other half.
  meet <- function(parts) bitwXor(parts %/% 65536L, bitwAnd(parts, 65535L)[swapped])
  for (i in 17:64) {
    x <- words[[i - 15]]
    y <- words[[i - 2]]
    shifted <- c(x[upper] * 8192L, x[lower] %/% 8L * 65536L)
    first <- meet(bitwXor(bitwXor(x * 512L, x[swapped] * 16384L), shifted))
    shifted <- c(y[upper] * 64L, y[lower] %/% 1024L * 65536L)
    second <- meet(bitwXor(bitwXor(y[swapped] * 32768L, y[swapped] * 8192L), shifted))
    words[[i]] <- wrap(words[[i - 16]] + first + words[[i - 7]] + second)
  }
  a <- state[[1]]
  b <- state[[2]]
  c <- state[[3]]
  d <- state[[4]]
  e <- state[[5]]
  f <- state[[6]]
  g <- state[[7]]
  h <- state[[8]]
  for (i in 1:64) {
    turned <- meet(bitwXor(bitwXor(e * 1024L, e * 32L), e[swapped] * 128L))
    chosen <- bitwXor(g, bitwAnd(e, bitwXor(f, g)))
    sum <- h + turned + chosen + rep(CONSTANTS[[i]], each = count) + words[[i]]
    turned <- meet(bitwXor(bitwXor(a * 16384L, a * 8L), a[swapped] * 1024L))
    most <- bitwXor(bitwAnd(a, bitwXor(b, c)), bitwAnd(b, c))
    h <- g
    g <- f
    f <- e
    e <- wrap(d + sum)
    d <- c
    c <- b
    b <- a
    a <- wrap(sum + turned + most)
  }
  Map(function(before, after) wrap(before + after), state, list(a, b, c, d, e, f, g, h))
}

as_bytes <- function(state) {
  count <- length(state[[1]]) / 2
  halves <- do.call(rbind, lapply(state, matrix, 2, count, byrow = TRUE))
  list(bytes = as.integer(rbind(c(halves) %/% 256L, c(halves) %% 256L)), sizes = rep(32L, count))
}

digits_of <- function(state) {
  count <- length(state[[1]]) / 2
  words <- lapply(state, function(halves) sprintf("%04x%04x", halves[seq_len(count)], halves[count + seq_len(count)]))
  do.call(paste0, words)
}

# The first 32 bits behind the point of the primes' roots.
fractions <- function(roots) lapply(floor(roots %% 1 * 2^32), function(x) as.integer(c(x %/% 65536, x %% 65536)))
PRIMES <- Filter(function(n) all(n %% seq_len(sqrt(n))[-1] != 0), 2:311)
START <- fractions(sqrt(PRIMES[1:8]))
CONSTANTS <- fractions(PRIMES^(1 / 3))
