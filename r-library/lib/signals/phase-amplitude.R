# Coupling between rhythms: whether the amplitude of a fast one follows the phase of a slow one, by the modulation index
# (Tort 2010): how far the mean amplitude over 18 parts of the slow cycle is from being even, from 0 to 1.

# The coupling of phases and amplitudes, matrices with a row for each sample and a column for each trial: index, and
# profile, the mean amplitude in each part of the cycle, which begins half a turn before the slow rhythm's peak.
#
# "shifts", a row for each surrogate and a column for each trial, are samples by which the amplitudes are turned within
# their trial: "surrogates" tells the index that each row gives.
tv_modulation_index <- function(phase, amplitude, shifts = NULL) {
  samples <- nrow(phase)
  part <- pmin(floor((phase + pi) / (2 * pi) * PARTS) + 1, PARTS)
  counts <- tabulate(part, PARTS)
  profile <- vapply(seq_len(PARTS), function(i) sum(amplitude[part == i]), 0) / pmax(counts, 1)
  if (is.null(shifts)) return(list(index = unevenness(t(profile)), profile = profile))

  # All turns of a trial at once, as a product of transforms; each surrogate then takes its own. A second part of the cycle
  # travels as the imaginary part of the first.
  waves <- stats::mvfft(amplitude)
  # Not a matrix: with two trials its rows would be taken for pairs of row and column.
  taken <- as.vector(shifts) %% samples + 1 + rep((seq_len(ncol(phase)) - 1) * samples, each = nrow(shifts))
  sums <- vapply(seq_len(PARTS / 2), function(i) {
    pair <- Conj(stats::mvfft((part == i) - 1i * (part == i + PARTS / 2)))
    turned <- stats::mvfft(pair * waves, inverse = TRUE) / samples
    rowSums(matrix(turned[taken], nrow(shifts)))
  }, complex(nrow(shifts)))
  sums <- matrix(c(Re(sums), Im(sums)), nrow(shifts))
  surrogates <- unevenness(sums / rep(pmax(counts, 1), each = nrow(shifts)))
  list(index = unevenness(t(profile)), profile = profile, surrogates = surrogates)
}

# The coupling between two bands (from and to, in Hz) of signals that have a column for each trial, in the rows "shown"; the
# filters use what lies around these. NULL when they leave less than two turns of the slow rhythm.
tv_band_coupling <- function(signals, rate, shown, slow, fast, shifts = NULL) {
  slow_wave <- tv_analytic_signal(signals, rate, tv_band_kernel(rate, slow[1], slow[2]))
  fast_wave <- tv_analytic_signal(signals, rate, tv_band_kernel(rate, fast[1], fast[2]))
  rows <- shown[!is.na(slow_wave[shown, 1]) & !is.na(fast_wave[shown, 1])]
  if (length(rows) < 2 * rate / slow[1]) return(NULL)
  # A length that transforms quickly.
  while (stats::nextn(length(rows)) > length(rows)) rows <- rows[-1]
  tv_modulation_index(Arg(slow_wave[rows, , drop = FALSE]), Mod(fast_wave[rows, , drop = FALSE]), shifts)
}

PARTS <- 18

# How far each row's shares are from all being the same.
unevenness <- function(profiles) {
  shares <- pmax(profiles, 1e-300) / rowSums(profiles)
  1 + rowSums(shares * log(shares)) / log(ncol(profiles))
}
