# Filters for signals.

# Signals, a column each, with only what lies between "low" and "high" Hz and without the hum at each "notch".
# Nothing moves in time: the filter is a symmetric windowed sinc, applied once. Its edges fall over a quarter
# of their frequency, at least 2 Hz, and a notch over 1 Hz. At the rows "edges" something new begins (see
# tv_pause_edges()), and the filter doesn't reach across.
tv_filter <- function(data, rate, low = NULL, high = NULL, notch = NULL, edges = NULL) {
  data <- as.matrix(data)
  check_band(rate, low, high, notch)
  if (is.null(c(low, high, notch))) return(data)
  kernel <- fir_kernel(fir_edges(rate, low, high), rate, open = is.null(high))
  if (length(notch)) {
    reach <- notch / 400 + 0.5
    stop <- data.frame(frequency = c(notch - reach, notch + reach), width = 1, sign = rep(c(1, -1), each = length(notch)))
    # One after the other: a notch above the band would bring back with the opposite sign what is gone already.
    kernel <- stats::convolve(kernel, rev(fir_kernel(stop, rate, open = TRUE)), type = "open")
  }
  starts <- starts_of_parts(data, edges)
  if (max(diff(c(starts, nrow(data) + 1))) < length(kernel)) {
    tv_warn(
      "O sinal é mais curto que o filtro, de ", tv_number(length(kernel) / rate), " s: as bordas pesam ",
      "no resultado."
    )
  }
  by_parts(data, starts, function(part) convolve(part, kernel))
}

# A filter as a card declares it, for tv_apply_filter(). Of "low" and "high" (Hz) one may be NULL. "type" is "fir", a
# windowed sinc ("window": hamming, hann or blackman; "width" Hz from pass to stop, NULL for the usual rule), or
# "butterworth", of "order" poles on each side. Every "notch" (Hz) has a zero there and is "notch_width" Hz wide at
# -3 dB. Nothing moves in time unless it is "causal". The design tells kernel, sections (a row b0, b1, b2, a1, a2 for
# each) and edges.
tv_design_filter <- function(rate, low = NULL, high = NULL, notch = NULL, type = "fir", window = "hamming",
                             width = NULL, order = 4, notch_width = 2, causal = FALSE) {
  check_band(rate, low, high, notch)
  edges <- fir_edges(rate, low, high, width)
  sections <- matrix(0, 0, 5)
  if (type == "butterworth") {
    sections <- rbind(
      if (!is.null(low)) butterworth(low, rate, order, TRUE), if (!is.null(high)) butterworth(high, rate, order, FALSE)
    )
  }
  for (frequency in notch) sections <- rbind(sections, notch_section(frequency, notch_width, rate, causal))
  colnames(sections) <- c("b0", "b1", "b2", "a1", "a2")
  # A pole on or outside the circle would let the signal grow without end.
  unstable <- abs(sections[, "a2"]) >= 1 | abs(sections[, "a1"]) >= 1 + sections[, "a2"]
  if (any(unstable)) {
    tv_fail(
      "O filtro recursivo fica instável: a frequência de corte é baixa demais para ", tv_number(rate, 6),
      " amostras por segundo. Escolha o filtro FIR ou um corte mais alto."
    )
  }
  list(
    rate = rate, causal = causal, sections = sections, edges = edges, slowest = min(low, high, notch_width, 1),
    kernel = if (type == "fir" && nrow(edges)) fir_kernel(edges, rate, window, is.null(high))
  )
}

# Signals, a column each, through a filter that tv_design_filter() made. "edges" are those of tv_filter().
tv_apply_filter <- function(design, data, edges = NULL) {
  data <- as.matrix(data)
  by_parts(data, starts_of_parts(data, edges), function(part) filter_part(design, part))
}

filter_part <- function(design, data) {
  if (!is.null(design$kernel)) data <- convolve(data, design$kernel, design$causal)
  if (nrow(design$sections) == 0) return(data)
  samples <- nrow(data)
  # The filter settles on the signal's own reflection before it begins.
  margin <- if (design$causal) 0 else min(samples - 1, ceiling(3 * design$rate / design$slowest))
  for (k in seq_len(ncol(data))) {
    signal <- data[, k]
    if (margin > 0) signal <- with_reflections(signal, margin)
    signal <- run_sections(signal, design$sections)
    if (!design$causal) signal <- rev(run_sections(rev(signal), design$sections))
    data[, k] <- signal[margin + seq_len(samples)]
  }
  data
}

# How many seconds of signal a filter needs: its kernel's length, and how long recursive sections ring on to a hundredth.
tv_filter_length <- function(design) {
  rings <- vapply(seq_len(nrow(design$sections)), function(i) {
    radius <- max(Mod(polyroot(c(design$sections[i, c("a2", "a1")], 1))))
    log(0.01) / log(min(max(radius, 1e-6), 1 - 1e-9))
  }, 0)
  max(length(design$kernel), rings, 0) / design$rate
}

# What a filter does in the end, measured with an impulse: a data frame of frequency (Hz), gain (dB) and delay (s).
tv_filter_response <- function(design) {
  rate <- design$rate
  half <- max(ceiling(20 * rate / design$slowest), length(design$kernel), 10 * rate)
  size <- stats::nextn(2 * half)
  impulse <- replace(numeric(size), size %/% 2, 1)
  answer <- drop(tv_apply_filter(design, impulse))
  kept <- seq_len(size %/% 2 + 1)
  spectrum <- stats::fft(answer)[kept]
  centre <- stats::fft(answer * (seq_len(size) - size %/% 2))[kept]
  data.frame(
    frequency = (kept - 1) * rate / size, gain = 20 * log10(pmax(Mod(spectrum), 1e-10)),
    delay = ifelse(Mod(spectrum) > 1e-3, Re(centre / spectrum) / rate, NA)
  )
}

starts_of_parts <- function(data, edges) c(1, edges[edges > 1 & edges <= nrow(data)])

by_parts <- function(data, starts, filter) {
  if (length(starts) == 1) return(filter(data))
  ends <- c(starts[-1] - 1, nrow(data))
  for (i in seq_along(starts)) {
    rows <- starts[i]:ends[i]
    data[rows, ] <- filter(data[rows, , drop = FALSE])
  }
  data
}

check_band <- function(rate, low, high, notch) {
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
}

# The edges of a band: every one is a low-pass that adds or takes away all below it.
fir_edges <- function(rate, low = NULL, high = NULL, width = NULL) {
  edges <- data.frame(frequency = numeric(0), width = numeric(0), sign = numeric(0))
  usual <- function(frequency) if (is.null(width)) max(0.25 * frequency, 2) else width
  if (!is.null(high)) {
    reach <- min(usual(high), rate / 2 - high)
    edges[1, ] <- list(high + reach / 2, reach, 1)
  }
  if (!is.null(low)) {
    reach <- min(usual(low), low)
    edges[nrow(edges) + 1, ] <- list(low - reach / 2, reach, -1)
  }
  edges
}

# All edges in one symmetric kernel; an open one lets all higher frequencies through.
fir_kernel <- function(edges, rate, window = "hamming", open = FALSE) {
  half <- if (nrow(edges)) half_length(min(edges$width), rate, window) else 0
  kernel <- numeric(2 * half + 1)
  if (open) kernel[half + 1] <- 1
  for (i in seq_len(nrow(edges))) {
    part <- low_pass(edges$frequency[i], half_length(edges$width[i], rate, window), rate, window)
    place <- half + 1 + seq_along(part) - (length(part) + 1) / 2
    kernel[place] <- kernel[place] + edges$sign[i] * part
  }
  kernel
}

# How long a window has to be for a transition, and its shape as a sum of cosines.
WINDOWS <- list(
  hamming = list(length = 3.3, shape = c(0.54, 0.46)), hann = list(length = 3.1, shape = c(0.5, 0.5)),
  blackman = list(length = 5, shape = c(0.42, 0.5, 0.08))
)

half_length <- function(width, rate, window) max(1, round(WINDOWS[[window]]$length * rate / width) %/% 2)

# A sinc under a window, with gain one at 0 Hz.
low_pass <- function(frequency, half, rate, window) {
  time <- -half:half
  cut <- 2 * frequency / rate
  sinc <- ifelse(time == 0, cut, sin(pi * cut * time) / (pi * time))
  shape <- WINDOWS[[window]]$shape
  kernel <- sinc * drop(cos(outer(pi * time / half, seq_along(shape) - 1)) %*% shape)
  kernel / sum(kernel)
}

# Second-order sections by the bilinear transform; an odd order has a section of the first.
butterworth <- function(frequency, rate, order, high) {
  k <- tan(pi * frequency / rate)
  sections <- lapply(seq_len(order %/% 2), function(pair) {
    damping <- 2 * sin(pi * (2 * pair - 1) / (2 * order))
    norm <- 1 + damping * k + k^2
    c((if (high) c(1, -2, 1) else k^2 * c(1, 2, 1)), 2 * (k^2 - 1), 1 - damping * k + k^2) / norm
  })
  single <- if (order %% 2) c((if (high) c(1, -1, 0) else k * c(1, 1, 0)), k - 1, 0) / (1 + k)
  do.call(rbind, c(sections, list(single)))
}

# Two passes square the response, so that each may take only half of the 3 dB at the notch's edges.
notch_section <- function(frequency, width, rate, causal) {
  gain <- if (causal) 2^-0.5 else 2^-0.25
  norm <- 1 / (1 + sqrt(1 - gain^2) / gain * tan(pi * width / rate))
  turn <- -2 * cos(2 * pi * frequency / rate)
  c(norm, norm * turn, norm, norm * turn, 2 * norm - 1)
}

# Before its first sample the signal is taken to have stood there for ever.
run_sections <- function(signal, sections) {
  samples <- length(signal)
  for (i in seq_len(nrow(sections))) {
    b <- sections[i, 1:3]
    a <- sections[i, 4:5]
    first <- signal[1]
    before <- c(first, signal[-samples])
    forward <- b[1] * signal + b[2] * before + b[3] * c(first, before[-samples])
    steady <- first * sum(b) / (1 + sum(a))
    signal <- as.numeric(stats::filter(forward, -a, "recursive", init = rep(steady, 2)))
  }
  signal
}

# Beyond its ends a signal goes on as its own reflection through the end point, so that no step rings there. A causal
# filter knows only what was before: there the signal stood at its first value.
convolve <- function(data, kernel, causal = FALSE) {
  half <- (length(kernel) - 1) / 2
  samples <- nrow(data)
  margin <- if (causal) 2 * half else min(half, samples - 1)
  size <- stats::nextn(samples + 2 * margin + 2 * half)
  response <- stats::fft(c(kernel, numeric(size - length(kernel))))
  inside <- (if (causal) 0 else half) + margin + seq_len(samples)
  padded <- function(signal) {
    signal <- if (causal) c(rep(signal[1], margin), signal) else with_reflections(signal, margin)
    c(signal, numeric(size - length(signal)))
  }
  # A second signal travels as the imaginary part of the first, which halves the work.
  for (k in seq(1, ncol(data), by = 2)) {
    pair <- k < ncol(data)
    signals <- if (pair) complex(real = padded(data[, k]), imaginary = padded(data[, k + 1])) else padded(data[, k])
    found <- stats::fft(stats::fft(signals) * response, inverse = TRUE)[inside] / size
    data[, k] <- Re(found)
    if (pair) data[, k + 1] <- Im(found)
  }
  data
}

with_reflections <- function(signal, margin) {
  samples <- length(signal)
  before <- 2 * signal[1] - signal[1 + rev(seq_len(margin))]
  after <- 2 * signal[samples] - signal[samples - seq_len(margin)]
  c(before, signal, after)
}
