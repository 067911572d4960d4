# The unit of a recording's electric signals.

# What makes microvolts of each channel: factor, a number for each; unit, in which its values then are (MEG and the like
# keep their own); and what a card has to tell: which unit the file was taken to have ("original"), and who said so
# ("source"): "parametro" (the parameter "unidade"), "arquivo", or "amplitude" when the file names no unit and only the
# size of the signal is left.
tv_microvolts <- function(recording, choice = tv_param("unidade")) {
  factors <- c(V = 1e6, mV = 1e3, `µV` = 1, nV = 1e-3)
  known <- names(factors)
  declared <- gsub("^(u|μ)V", "µV", trimws(recording$channels$unit), ignore.case = TRUE)
  unit <- ifelse(tolower(declared) %in% tolower(known), known[match(tolower(declared), tolower(known))], declared)
  source <- "arquivo"
  if (choice != "auto") {
    unit[unit %in% c("", known)] <- c(v = "V", mv = "mV", uv = "µV")[[choice]]
    source <- "parametro"
  } else if (any(unit == "")) {
    unit[unit == ""] <- unit_by_size(recording, unit == "")
    source <- "amplitude"
  }
  electric <- unit %in% known
  list(
    factor = ifelse(electric, factors[unit], 1), unit = ifelse(electric, "µV", unit), source = source,
    original = paste(unique(unit), collapse = ", ")
  )
}

# Waves of the EEG are some 5 to 500 microvolts high.
unit_by_size <- function(recording, which) {
  seconds <- min(60, recording$samples / recording$rate)
  first <- floor((recording$samples - seconds * recording$rate) / 2)
  data <- recording$read(recording$channels$column[which], first, floor(seconds * recording$rate))
  spread <- apply(data, 2, stats::IQR, na.rm = TRUE)
  size <- stats::median(spread[is.finite(spread) & spread > 0])
  if (is.na(size) || size > 1) "µV" else if (size > 1e-3) "mV" else "V"
}
