# Base64, in which files and lines of text carry bytes.

# The bytes that base64 text stands for; "text" is that text's own bytes. Line ends and blanks in it don't count.
tv_from_base64 <- function(text) {
  values <- VALUES[as.integer(text) + 1]
  values <- values[!is.na(values)]
  full <- (length(values) * 3) %/% 4
  length(values) <- 4 * ceiling(length(values) / 4)
  values[is.na(values)] <- 0L
  four <- matrix(values, 4)
  three <- rbind(
    four[1, ] * 4L + four[2, ] %/% 16L, four[2, ] %% 16L * 16L + four[3, ] %/% 4L,
    four[3, ] %% 4L * 64L + four[4, ]
  )
  as.raw(three)[seq_len(full)]
}

# Bytes as one line of base64.
tv_to_base64 <- function(bytes) {
  missing <- -length(bytes) %% 3
  three <- matrix(c(as.integer(bytes), integer(missing)), 3)
  four <- rbind(
    three[1, ] %/% 4L, three[1, ] %% 4L * 16L + three[2, ] %/% 16L, three[2, ] %% 16L * 4L + three[3, ] %/% 64L,
    three[3, ] %% 64L
  )
  characters <- DIGITS[four + 1]
  characters[length(characters) + 1 - seq_len(missing)] <- utf8ToInt("=")
  rawToChar(as.raw(characters))
}

DIGITS <- utf8ToInt("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/")
VALUES <- match(0:255, DIGITS) - 1L
