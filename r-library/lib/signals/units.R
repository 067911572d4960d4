# Which unit an electric signal has, when a file may say it, leave it out or be wrong.

# What one unit of a signal is in microvolts: 1000 for "mV"; NA for what is no voltage.
tv_microvolts <- function(units) {
  plain <- sub("^mill?i", "m", sub("^(µ|\u03bc|micro)", "u", tolower(trimws(units))))
  # EDF has room for eight letters: "Millivol".
  unname(c(nv = 1e-3, uv = 1, mv = 1e3, v = 1e6)[sub("ol(ts?)?$", "", plain)])
}

# The unit of channels by what the person chose ("v", "mv" or "uv"), else by what the file declares for them (a channel
# without a unit is like the first that has one), else by how large they are: the scalp gives between half a microvolt and
# half a millivolt, so that one unit alone makes sense. "typical" is that size in the file's numbers, for each channel, and
# only looked at when needed. Gives name (NA when no unit makes sense), factors, which make microvolts of each channel, and
# source: how it was decided, to end a sentence.
tv_voltage_unit <- function(declared, typical, choice) {
  factors <- tv_microvolts(declared)
  if (choice != "auto") {
    name <- UNITS[[choice]]
    source <- "escolhida por você"
  } else if (!all(is.na(factors))) {
    known <- !is.na(factors)
    return(list(
      name = tv_enumeration(unique(declared[known])), factors = ifelse(known, factors, factors[known][1]),
      source = "declarada no arquivo"
    ))
  } else {
    name <- c(NA, UNITS, NA)[[1 + findInterval(max(0, typical, na.rm = TRUE), c(5e-7, 5e-4, 0.5, 500))]]
    source <- "decidida pela amplitude, porque o arquivo não declara uma"
  }
  list(name = name, factors = rep(tv_microvolts(name), length(declared)), source = source)
}

# A recording, opened without its samples, that gives its voltages in µV, whatever unit its file has: so tables of several recordings
# can be put together. The amplitude decides for channels of the brain that declare no unit. Whatever is no voltage stays as it is.
tv_in_microvolts <- function(recording) {
  channels <- recording$channels
  electric <- which(
    !is.na(tv_microvolts(channels$unit)) | !nzchar(channels$unit) & tv_types_of(channels) %in% c("EEG", "SEEG", "ECOG")
  )
  if (length(electric) == 0) return(recording)
  found <- tv_voltage_unit(channels$unit[electric], tv_active_amplitude(recording, electric), "auto")
  if (is.na(found$name)) return(recording)
  if (!any(nzchar(channels$unit[electric])) && any(found$factors != 1)) {
    tv_warn("O arquivo não declara a unidade dos canais. Pela amplitude ela é ", found$name, ", e os valores foram passados a µV.")
  }
  recording$channels$unit[electric] <- "µV"
  # Channels of a table bear their unit: "Cz [mV]".
  recording$channels$label[electric] <- sub("\\[[^]]*\\]$", "[µV]", channels$label[electric])
  recording$units <- stats::setNames(recording$channels$unit, recording$channels$label)
  own <- recording$read
  recording$read <- function(columns, ...) {
    factors <- found$factors[match(columns, channels$column[electric])]
    sweep(own(columns, ...), 2, ifelse(is.na(factors), 1, factors), "*")
  }
  recording
}

UNITS <- c(v = "V", mv = "mV", uv = "µV")

# How large channels of a recording are while something goes on: the standard deviation of an active second, out of up to
# 60 from the sample "first" (from 0) on. Most of a recording may be suppressed.
tv_active_amplitude <- function(recording, channels, first = 0, samples = recording$samples) {
  second <- round(recording$rate)
  starts <- first + unique(round(seq(0, max(0, samples - second), length.out = 60)))
  spreads <- vapply(starts, function(start) {
    apply(recording$read(recording$channels$column[channels], start, min(second, samples)), 2, stats::sd)
  }, numeric(length(channels)))
  apply(matrix(spreads, length(channels)), 1, stats::quantile, 0.9, na.rm = TRUE, names = FALSE)
}
