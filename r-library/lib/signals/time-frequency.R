# Planes of time and frequency: how strong each rhythm is around an event, and how alike its phase is from one trial to
# the next.
#
# Whatever the method, a kernel goes along the signals and gives a complex number for each moment: its size is the
# rhythm's strength, its angle the phase. A kernel is a list: waves (a column for each taper), centre (the row that stands
# at the moment itself) and reach (the seconds on each side that it needs).

# The kernels for some frequencies (Hz). "cycles" (one number, or one for each frequency) is how long they are.
#
# "morlet" is a wave under a Gaussian. "hilbert" is the analytic signal of a band as wide as "width" times the frequency.
# Both give a rhythm's amplitude in the signal's unit. "multitaper" is a window under several Slepian tapers that smooth
# over "smoothing" Hz on each side (0: a quarter of the frequency, at least 1 Hz); its squares are densities, unit² a Hz.
tv_frequency_kernels <- function(rate, frequencies, method = "morlet", cycles = 7, smoothing = 0, width = 0.5) {
  cycles <- rep(cycles, length.out = length(frequencies))
  lapply(seq_along(frequencies), function(i) {
    frequency <- frequencies[i]
    switch(method,
      morlet = morlet(rate, frequency, cycles[i]),
      hilbert = tv_band_kernel(rate, frequency * (1 - width / 2), frequency * (1 + width / 2)),
      multitaper = multitaper(rate, frequency, cycles[i], if (smoothing > 0) smoothing else max(1, frequency / 4))
    )
  })
}

# The kernel that gives the analytic signal of a band: the amplitude is halved at both edges (Hz).
tv_band_kernel <- function(rate, low, high) {
  half <- (high - low) / 2
  slope <- min(1.8 * half, max(4, low / 4))
  # A low-pass that is moved up to the middle of the band.
  shape <- tv_design_filter(rate, high = half - slope / 2, width = slope)$kernel
  centre <- (length(shape) + 1) / 2
  list(waves = wave_under(shape, rate, low + half), centre = centre, reach = (centre - 1) / rate)
}

# Signals, a column each, as a kernel sees them: complex numbers of the same size. Nearer to the ends than the kernel's
# reach they are NA.
tv_analytic_signal <- function(data, rate, kernel) {
  samples <- nrow(data)
  size <- stats::nextn(max(samples, nrow(kernel$waves)))
  found <- through(spectra_of(data, size), response_of(kernel, size), 1, seq_len(samples))
  found[near_ends(seq_len(samples), samples, kernel, rate), ] <- NA
  found
}

# What kernels find in epochs between two times (s), at steps of "step" seconds (0 keeps every sample). The epochs should
# reach further on both sides, by as much as the longest kernel: what it can't see whole is NA.
#
# Gives time, and arrays with a row for each time, a column for each kernel and a layer for each channel: total (the mean
# power of the trials), evoked (the power of each condition's average), induced (the power of the trials less the average
# of their condition) and consistency, that of the phases across trials: the square of their mean's length without the
# part that chance gives to few trials, so 0 on average where phases are random and 1 where they are the same. Of several
# tapers it takes the first. "spread", a row for each kernel and a column for each channel, is how much the trials' power
# between the two times of "baseline" differs (SD).
tv_time_frequency <- function(epochs, kernels, from, to, step = 0, baseline = c(from, 0)) {
  rate <- epochs$rate
  samples <- length(epochs$time)
  every <- max(1, round(step * rate))
  shown <- seq(which.min(abs(epochs$time - from)), which.min(abs(epochs$time - to)), by = every)
  # So that the moments to show are the first of each "every" samples.
  skipped <- (shown[1] - 1) %% every
  places <- (shown - 1 - skipped) / every + 1
  longest <- max(vapply(kernels, function(kernel) nrow(kernel$waves), 0L))
  size <- every * stats::nextn(ceiling(max(samples - skipped, longest) / every))
  responses <- lapply(kernels, response_of, size, every)
  rested <- between(epochs$time[shown], baseline)

  trials <- length(epochs$condition)
  own <- outer(epochs$condition, unique(epochs$condition), "==")
  share <- colMeans(own)
  to_means <- own / rep(colSums(own), each = trials)
  channels <- dimnames(epochs$data)[[2]]
  empty <- array(NA_real_, c(length(shown), length(kernels), length(channels)), list(NULL, NULL, channels))
  planes <- list(total = empty, evoked = empty, consistency = empty)
  spread <- matrix(NA_real_, length(kernels), length(channels), dimnames = list(NULL, channels))

  for (channel in seq_along(channels)) {
    signals <- matrix(epochs$data[, channel, ], samples)
    spectra <- spectra_of(signals[skipped + seq_len(samples - skipped), , drop = FALSE], size)
    for (k in seq_along(kernels)) {
      seen <- !near_ends(shown, samples, kernels[[k]], rate)
      if (!any(seen)) next
      total <- evoked <- at_rest <- 0
      tapers <- ncol(kernels[[k]]$waves)
      for (taper in seq_len(tapers)) {
        found <- through(spectra, responses[[k]], taper, places[seen])
        power <- Re(found)^2 + Im(found)^2
        total <- total + rowMeans(power) / tapers
        # What is done to the trials' average is done to the average of what the trials give: one transform serves both.
        evoked <- evoked + drop(Mod(found %*% to_means)^2 %*% share) / tapers
        at_rest <- at_rest + colMeans(power[rested[seen], , drop = FALSE]) / tapers
        if (taper == 1) {
          alike <- Mod(rowMeans(found / pmax(sqrt(power), 1e-300)))^2
          planes$consistency[seen, k, channel] <- (trials * alike - 1) / (trials - 1)
        }
      }
      planes$total[seen, k, channel] <- total
      planes$evoked[seen, k, channel] <- evoked
      spread[k, channel] <- stats::sd(at_rest)
    }
  }
  c(list(time = epochs$time[shown]), planes, list(induced = planes$total - planes$evoked, spread = spread))
}

# One of the powers that tv_time_frequency() found against the mean between the two times of "baseline": "db" (decibels),
# "percentual" (change in %), "z" (in units of the trials' spread at rest) or "nenhuma". The trials are averaged by then:
# dividing each by its own baseline would let the quietest ones decide.
#
# "total" and "induced" have their own baseline. Before an event nothing is evoked but noise, so "evoked" tells what the
# evoked response adds to the total power of the baseline.
tv_over_baseline <- function(planes, which, how, baseline) {
  each <- function(values) rep(values, each = length(planes$time))
  rest <- if (which == "evoked") planes$total else planes[[which]]
  level <- each(colMeans(rest[between(planes$time, baseline), , , drop = FALSE]))
  change <- if (which == "evoked") planes$evoked else planes[[which]] - level
  switch(how,
    nenhuma = planes[[which]], db = 10 * log10(1 + change / level), percentual = 100 * change / level, z = change / each(planes$spread)
  )
}

between <- function(time, ends) time >= ends[1] - 1e-9 & time <= ends[2] + 1e-9

# A Gaussian whose standard deviation is "cycles" / 2π of the wave's periods, seen to five of them.
morlet <- function(rate, frequency, cycles) {
  deviation <- cycles / (2 * pi * frequency)
  half <- floor(5 * deviation * rate)
  shape <- exp(-0.5 * (-half:half / (rate * deviation))^2)
  list(waves = wave_under(shape, rate, frequency), centre = half + 1, reach = 4 * deviation)
}

# A wave under a symmetric shape, blind to a constant, that gives a sine of this frequency its amplitude.
wave_under <- function(shape, rate, frequency) {
  half <- (length(shape) - 1) / 2
  turning <- exp(2i * pi * frequency * -half:half / rate)
  wave <- shape * (turning - sum(shape * turning) / sum(shape))
  matrix(2 * wave / Re(sum(wave * Conj(turning))))
}

multitaper <- function(rate, frequency, cycles, smoothing) {
  half <- max(2, round(cycles / frequency * rate / 2))
  # Of the window that was asked for: its rounding to samples must not take a taper.
  product <- cycles / frequency * smoothing
  count <- max(1, floor(2 * product - 1 + 1e-6))
  # The last point of a symmetric taper would be the first of the next period.
  tapers <- slepian(2 * half + 1, product, count)[seq_len(2 * half), , drop = FALSE]
  waves <- tapers * exp(2i * pi * frequency * (seq_len(2 * half) - 1 - half) / rate)
  waves <- waves - rep(colMeans(waves), each = nrow(waves))
  waves <- waves * rep(sqrt(2 / rate / colSums(Mod(waves)^2)), each = nrow(waves))
  list(waves = waves, centre = half + 1, reach = half / rate)
}

# The Slepian sequences of a time-bandwidth product, the most concentrated first: eigenvectors of a matrix that has only
# its diagonal and the places beside it (Slepian 1978). They are smooth, so that in long ones a few cosines describe them.
slepian <- function(size, product, count) {
  place <- seq_len(size) - 1
  diagonal <- ((size - 1) / 2 - place)^2 * cos(2 * pi * product / size)
  beside <- place[-1] * (size - place[-1]) / 2
  waves <- 50 + ceiling(6 * product)
  basis <- if (size < 4 * waves) {
    diag(size)
  } else {
    qr.Q(qr(cos(outer(acos(seq(-1, 1, length.out = size)), seq_len(waves) - 1)), LAPACK = TRUE))
  }
  changed <- diagonal * basis + rbind(beside * basis[-1, ], 0) + rbind(0, beside * basis[-size, ])
  basis %*% eigen(crossprod(basis, changed), symmetric = TRUE)$vectors[, seq_len(count), drop = FALSE]
}

# Without its mean a signal has no step where the zeros behind it begin.
spectra_of <- function(data, size) {
  data <- data - rep(colMeans(data), each = nrow(data))
  stats::mvfft(rbind(data, matrix(0, size - nrow(data), ncol(data))))
}

# What a kernel does to each frequency of a transform of "size", without those that it stops: a matrix of gains with a column
# for each taper, and blocks, the parts of the transform that fall on one another when only every n-th sample is kept:
# which rows of the gains, which bins they are and where they go.
response_of <- function(kernel, size, every = 1) {
  rows <- (seq_len(nrow(kernel$waves)) - kernel$centre) %% size + 1
  placed <- matrix(0i, size, ncol(kernel$waves))
  placed[rows, ] <- kernel$waves
  gain <- stats::mvfft(placed) / size
  strength <- apply(Mod(gain), 1, max)
  bins <- which(strength > 1e-6 * max(strength))
  shorter <- size / every
  blocks <- lapply(unname(split(seq_along(bins), (bins - 1) %/% shorter)), function(rows) {
    list(rows = rows, from = bins[rows], to = (bins[rows] - 1) %% shorter + 1)
  })
  list(gain = gain[bins, , drop = FALSE], blocks = blocks, size = shorter)
}

# The signals through one taper of a kernel. Frequencies that look the same at every n-th sample are added up before the way
# back, which is then n times shorter. "places" are the rows to keep.
through <- function(spectra, response, taper, places) {
  folded <- matrix(0i, response$size, ncol(spectra))
  for (block in response$blocks) {
    passed <- spectra[block$from, , drop = FALSE] * response$gain[block$rows, taper]
    folded[block$to, ] <- if (length(response$blocks) > 1) folded[block$to, ] + passed else passed
  }
  stats::mvfft(folded, inverse = TRUE)[places, , drop = FALSE]
}

near_ends <- function(rows, samples, kernel, rate) pmin(rows - 1, samples - rows) < kernel$reach * rate - 1e-6
