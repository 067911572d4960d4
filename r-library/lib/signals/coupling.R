# How channels of a recording go together in one frequency band.
#
# The measures take waves: a list of complex matrices with a row for each epoch and a column for each channel, one matrix
# for each frequency of the band (tv_epoch_waves). For envelopes it is a single matrix with a row for each moment of the
# band's analytic signal (tv_analytic_waves). What a channel has with itself counts as 0.

# The Fourier coefficients of a recording's epochs, at the frequencies from "low" up to, but not including, "high" Hz.
# Epochs last "window" seconds, follow one another without overlap and never cross from one stretch (see tv_stretches) to
# another; each loses its mean and drift and is faded by a Hann window. An epoch with missing values has NA. "flat" tells
# which channels never move.
tv_epoch_waves <- function(recording, stretches, window, low, high, told = function(share) NULL) {
  rate <- recording$rate
  size <- round(window * rate)
  frequency <- seq(0, size %/% 2) * rate / size
  frequency <- frequency[tv_in_band(frequency, low, high) & frequency > 0]
  # Only a few frequencies are needed: a product with their waves gives them faster than a whole transform.
  time <- seq_len(size) - 1
  turn <- outer(time, 2 * pi * frequency / rate)
  basis <- (0.5 - 0.5 * cos(2 * pi * time / size)) * cbind(cos(turn), -sin(turn))
  drift <- qr.Q(qr(cbind(1, time)))
  basis <- basis - drift %*% crossprod(drift, basis)

  places <- epoch_places(recording, stretches, size)
  channels <- nrow(recording$channels)
  lowest <- rep(Inf, channels)
  highest <- -lowest
  pieces <- tv_read_segments(recording, places$first, places$epochs, size, size, function(data) {
    lowest <<- pmin(lowest, apply(data, 2, min, Inf, na.rm = TRUE))
    highest <<- pmax(highest, apply(data, 2, max, -Inf, na.rm = TRUE))
    count <- nrow(data) / size
    found <- crossprod(basis, matrix(data, size))
    lapply(seq_along(frequency), function(k) {
      matrix(complex(real = found[k, ], imaginary = found[length(frequency) + k, ]), count)
    })
  }, told)
  waves <- lapply(seq_along(frequency), function(k) named_waves(do.call(rbind, lapply(pieces, `[[`, k)), recording))
  list(waves = waves, frequency = frequency, epochs = sum(places$epochs), flat = !(highest > lowest))
}

# The analytic signal of a band (Hilbert), whose modulus is the envelope, for the same epochs one after the other. The band
# is moved down to 0 Hz, which changes neither envelopes nor phase differences, and then needs few samples.
tv_analytic_waves <- function(recording, stretches, window, low, high, told = function(share) NULL) {
  rate <- recording$rate
  size <- round(window * rate)
  design <- tv_design_filter(rate, low, high)
  tv_check_length(recording, tv_filter_length(design), "o filtro desta banda")
  reach <- range(design$edges$frequency + design$edges$sign * design$edges$width / 2)
  # How many samples of an epoch are left: envelopes need twice as many as the signal. Small prime factors make the
  # transforms fast.
  kept <- min(size, stats::nextn(ceiling(2 * diff(reach) * size / rate)))
  places <- epoch_places(recording, stretches, size)
  columns <- recording$channels$column
  flat <- !logical(length(columns))
  waves <- lapply(seq_len(nrow(places)), function(i) {
    epochs <- places$epochs[i]
    padded <- stats::nextn(epochs)
    vapply(seq_along(columns), function(k) {
      told((i - 1 + k / length(columns)) / nrow(places))
      signal <- recording$read(columns[k], places$first[i], epochs * size)
      if (!all(is.finite(signal))) {
        tv_fail(
          "Faltam valores no canal ", recording$channels$label[k], ". Deixe-o de fora ou passe antes o registro pelo cartão de ",
          "higiene, que liga as falhas."
        )
      }
      flat[k] <<- flat[k] && diff(range(signal)) == 0
      spectrum <- stats::fft(c(tv_apply_filter(design, signal), numeric((padded - epochs) * size)))
      inside <- floor(reach[1] * size / rate * padded) + seq_len(padded * kept)
      moved <- ifelse(inside <= padded * size / 2, spectrum[inside], 0)
      stats::fft(moved, inverse = TRUE)[seq_len(epochs * kept)]
    }, complex(epochs * kept))
  })
  list(
    waves = list(named_waves(do.call(rbind, waves), recording)), epochs = sum(places$epochs), flat = flat
  )
}

# A measure of all pairs of channels as a symmetric matrix, the mean over the band's frequencies:
#   coerencia    squared coherence               icoh     imaginary part of coherency, without its sign
#   plv          phase-locking value             pli      phase-lag index
#   wpli         weighted phase-lag index        wpli_dc  its square without bias, which noise makes negative
# and from analytic signals:
#   correlacao   correlation of the envelopes
#   envelope_ortho   the same of log envelopes once each channel has lost what is in phase with the other
#                    (Hipp 2012), the mean of both directions
tv_coupling <- function(waves, measure) {
  found <- Reduce(`+`, lapply(waves, function(x) couple(in_own_units(x), measure))) / length(waves)
  diag(found) <- 0
  dimnames(found) <- list(colnames(waves[[1]]), colnames(waves[[1]]))
  found
}

# How much of each pair's squared coherence ("total") is left without what is in phase or in opposition ("lagged"). Both
# are free of the bias that few epochs bring: where there is nothing, they are 0 on average.
tv_lagged_coherence <- function(waves) {
  parts <- lapply(waves, function(x) {
    x <- in_own_units(x)
    found <- coherency(x)
    real <- Re(x)^2
    imaginary <- Im(x)^2
    # The square of a mean over the epochs also holds the square of each epoch, which is never negative.
    own <- crossprod(real + imaginary) / nrow(x)^2
    across <- crossprod(imaginary, real)
    own_lagged <- (across + t(across) - 2 * crossprod(Re(x) * Im(x))) / nrow(x)^2
    list(
      total = share(found$real^2 + found$imaginary^2 - own, 1 - own, ROUNDING),
      lagged = share(found$imaginary^2 - own_lagged, 1 - own, ROUNDING)
    )
  })
  mean_of <- function(part) Reduce(`+`, lapply(parts, `[[`, part)) / length(parts)
  list(total = mean_of("total"), lagged = mean_of("lagged"))
}

# What a measure finds where there is no relation: each channel moves along by a time of its own, so that no two channels
# meet at the same moment (where there are fewer epochs than channels, pairs that do are left out). Gives for each of n such
# surrogates the mean and the highest value of all pairs. The same waves always give the same answer.
tv_chance_coupling <- function(waves, measure, epochs, n, told = function(share) NULL) {
  # Some seconds for each part; little work stays in this process.
  work <- as.numeric(n) * length(waves) * length(waves[[1]]) * ncol(waves[[1]])
  parts <- split(seq_len(n), seq_len(n) %% min(n, ceiling(work / 1e9)))
  found <- tv_parallel(unname(parts), chance_of, waves, measure, epochs, told = told)
  as.data.frame(do.call(rbind, found))
}

chance_of <- function(seeds, waves, measure, epochs) {
  rows <- nrow(waves[[1]])
  size <- rows / epochs
  t(vapply(seeds, function(seed) {
    set.seed(seed)
    slot <- sample(rep_len(sample(epochs), ncol(waves[[1]])))
    # Moving whole epochs along gives each pair only as many surrogates as there are epochs, and the true order would often
    # be the highest of so few. So epochs are shuffled first; envelopes, whose slow waves that would break, move by parts of
    # an epoch too.
    order <- if (size == 1) sample(rows) else seq_len(rows)
    move <- slot * size + floor(stats::runif(length(slot), 0, size / 2))
    from <- order[outer(seq_len(rows), move, "+") %% rows + 1]
    from <- from + rep((seq_along(move) - 1) * rows, each = rows)
    found <- tv_coupling(lapply(waves, function(x) matrix(x[from], rows)), measure)
    apart <- found[upper.tri(found) & outer(slot, slot, "!=")]
    c(mean = mean(apart), highest = max(apart, -Inf))
  }, c(mean = 0, highest = 0)))
}

# Whole epochs of each stretch that has some.
epoch_places <- function(recording, stretches, size) {
  first <- round(stretches$from * recording$rate)
  epochs <- (round(stretches$to * recording$rate) - first) %/% size
  if (sum(epochs) < 2) {
    tv_fail(
      "São precisas pelo menos duas épocas, e o trecho contínuo mais longo tem ",
      tv_number(max(stretches$to - stretches$from)), " s. Escolha épocas mais curtas ou um trecho mais longo."
    )
  }
  data.frame(first, epochs)[epochs > 0, ]
}

named_waves <- function(waves, recording) {
  colnames(waves) <- recording$channels$label
  waves
}

# Each channel with a mean power of 1, so that volts and teslas can be compared with the same small numbers.
in_own_units <- function(x) x / rep(sqrt(colMeans(Re(x)^2 + Im(x)^2)), each = nrow(x))

# What is smaller than this beside a power of 1 is rounding: recordings often hold numbers of single precision.
ROUNDING <- 1e-6

coherency <- function(x) {
  across <- crossprod(Im(x), Re(x))
  list(real = (crossprod(Re(x)) + crossprod(Im(x))) / nrow(x), imaginary = (across - t(across)) / nrow(x))
}

# A measure of all pairs at one frequency.
couple <- function(x, measure) {
  switch(measure,
    coerencia = length_of(coherency(x))^2,
    icoh = abs(coherency(x)$imaginary),
    plv = length_of(coherency(x / pmax(Mod(x), ROUNDING))),
    pli = by_imaginary(x, function(parts) abs(colMeans((parts > ROUNDING) - (parts < -ROUNDING)))),
    wpli = by_imaginary(x, function(parts) share(abs(colMeans(parts)), colMeans(abs(parts)), ROUNDING)),
    wpli_dc = by_imaginary(x, function(parts) {
      own <- colMeans(parts^2) / nrow(parts)
      share(colMeans(parts)^2 - own, colMeans(abs(parts))^2 - own, ROUNDING^2)
    }),
    # Much faster than cor().
    correlacao = stats::cov2cor(crossprod(Mod(x) - rep(colMeans(Mod(x)), each = nrow(x)))),
    envelope_ortho = orthogonal_envelopes(x)
  )
}

# A part of a whole, or 0 where the whole is next to nothing.
share <- function(part, whole, least) ifelse(whole > least, part / whole, 0)

length_of <- function(coherency) sqrt(coherency$real^2 + coherency$imaginary^2)

# The imaginary cross-spectra come to "measure" as a matrix of epochs and channels, for one channel at a time.
by_imaginary <- function(x, measure) {
  real <- Re(x)
  imaginary <- Im(x)
  found <- matrix(0, ncol(x), ncol(x))
  for (one in seq_len(ncol(x) - 1)) {
    others <- (one + 1):ncol(x)
    parts <- imaginary[, one] * real[, others, drop = FALSE] - real[, one] * imaginary[, others, drop = FALSE]
    found[one, others] <- measure(parts)
  }
  found + t(found)
}

# Logarithms of envelopes end here, beside a mean power of 1: else one moment near zero would outweigh all others.
FAINT <- 1e-3

# A thousand moments at a time: what is worked on then stays in the processor's own memory, five times as fast as all at once.
orthogonal_envelopes <- function(x) {
  count <- ncol(x)
  size <- pmax(Mod(x), ROUNDING)
  level <- log(size)
  level <- level - rep(colMeans(level), each = nrow(x))
  sums <- squares <- products <- matrix(0, count, count)
  for (rows in split(seq_len(nrow(x)), (seq_len(nrow(x)) - 1) %/% 1000)) {
    real <- Re(x[rows, , drop = FALSE])
    imaginary <- Im(x[rows, , drop = FALSE])
    for (one in seq_len(count)) {
      apart <- imaginary * (real[, one] / size[rows, one]) - real * (imaginary[, one] / size[rows, one])
      apart <- log(abs(apart) + FAINT)
      sums[, one] <- sums[, one] + colSums(apart)
      squares[, one] <- squares[, one] + colSums(apart^2)
      products[, one] <- products[, one] + crossprod(apart, level[rows, one])
    }
  }
  spread <- sqrt(pmax(squares - sums^2 / nrow(x), 0) * rep(colSums(level^2), each = count))
  found <- ifelse(spread > FAINT * nrow(x), products / spread, 0)
  (found + t(found)) / 2
}
