# Filters for signals.

# Signals, a column each, with only what lies between "low" and "high" Hz and without the hum at each "notch".
# Nothing moves in time: the filter is a symmetric windowed sinc, applied once. Its edges fall over a quarter
# of their frequency, at least 2 Hz, and a notch over 1 Hz.
tv_filter <- function(data, rate, low = NULL, high = NULL, notch = NULL) {
  data <- as.matrix(data)
  limit <- rate / 2
  wrong <- Filter(function(frequency) frequency >= limit, c(low, high, notch))
  if (length(wrong)) {
    tv_fail(
      "O filtro não alcança ", tv_number(wrong[1]), " Hz: com ", tv_number(rate, 6), " amostras por ",
      "segundo, o limite é ", tv_number(limit, 6), " Hz. Escolha uma frequência menor."
    )
  }
  if (!is.null(low) && !is.null(high) && low >= high) {
    tv_fail(
      "O filtro precisa começar abaixo de onde termina, e veio de ", tv_number(low), " a ", tv_number(high),
      " Hz. Troque as duas frequências."
    )
  }
  # Every edge is a low-pass that adds or takes away all below it.
  edges <- data.frame(frequency = numeric(0), width = numeric(0), sign = numeric(0))
  edge <- function(frequency, width, sign) edges[nrow(edges) + 1, ] <<- list(frequency, width, sign)
  if (!is.null(high)) {
    width <- min(max(0.25 * high, 2), limit - high)
    edge(high + width / 2, width, 1)
  }
  if (!is.null(low)) {
    width <- min(max(0.25 * low, 2), low)
    edge(low - width / 2, width, -1)
  }
  for (frequency in notch) {
    reach <- frequency / 400 + 0.5
    edge(frequency - reach, 1, 1)
    edge(frequency + reach, 1, -1)
  }
  if (nrow(edges) == 0) return(data)
  half <- half_length(min(edges$width), rate)
  kernel <- numeric(2 * half + 1)
  if (is.null(high)) kernel[half + 1] <- 1
  for (i in seq_len(nrow(edges))) {
    part <- low_pass(edges$frequency[i], half_length(edges$width[i], rate), rate)
    place <- half + 1 + seq_along(part) - (length(part) + 1) / 2
    kernel[place] <- kernel[place] + edges$sign[i] * part
  }
  if (nrow(data) <= 2 * half) {
    tv_warn(
      "O sinal é mais curto que o filtro, de ", tv_number(2 * half / rate), " s: as bordas pesam ",
      "no resultado."
    )
  }
  convolve(data, kernel, half)
}

half_length <- function(width, rate) max(1, round(3.3 * rate / width) %/% 2)

# A sinc under a Hamming window, with gain one at 0 Hz.
low_pass <- function(frequency, half, rate) {
  time <- -half:half
  cut <- 2 * frequency / rate
  sinc <- ifelse(time == 0, cut, sin(pi * cut * time) / (pi * time))
  kernel <- sinc * (0.54 + 0.46 * cos(pi * time / half))
  kernel / sum(kernel)
}

# Beyond its ends a signal goes on as its own reflection through the end point, so that no step rings there.
convolve <- function(data, kernel, half) {
  samples <- nrow(data)
  margin <- min(half, samples - 1)
  size <- stats::nextn(samples + 2 * margin + 2 * half)
  response <- stats::fft(c(kernel, numeric(size - length(kernel))))
  inside <- half + margin + seq_len(samples)
  for (k in seq_len(ncol(data))) {
    signal <- data[, k]
    before <- 2 * signal[1] - signal[1 + rev(seq_len(margin))]
    after <- 2 * signal[samples] - signal[samples - seq_len(margin)]
    padded <- c(before, signal, after, numeric(size - samples - 2 * margin))
    data[, k] <- Re(stats::fft(stats::fft(padded) * response, inverse = TRUE))[inside] / size
  }
  data
}
