# What a recording holds that is no signal: pauses during which the recorder went on writing, and stretches that somebody
# marked as bad.

# Marks the pauses of a recording, in which all its channels of brain signal (without any, all but triggers) stand still at
# once. No head does that. All channels of the file are asked, whichever ones were chosen. The search needs the samples as
# they were recorded: a filter leaves waves in a pause.
tv_mark_pauses <- function(recording) {
  all <- if (is.null(recording$all)) recording$channels else recording$all
  brain <- tv_is_brain(all)
  asked <- all[if (any(brain)) brain else !tv_types_of(all) %in% c("TRIG", "ANNOT"), ]
  # The fastest knows best when a pause began.
  asked <- asked[order(-asked$rate), ]
  # In coarse numbers a slow heart stands still between two beats, and so do a few samples of anything slow.
  least <- max(if (any(brain)) 0.5 else 2, 10 / asked$rate[1], na.rm = TRUE)
  seconds <- recording$samples / recording$rate
  found <- data.frame(from = 0, to = seconds)
  # Most recordings are through with it after one channel.
  for (i in seq_len(nrow(asked))) {
    if (nrow(found) == 0) break
    found <- still_parts(recording$read, asked[i, ], found, least)
  }
  if (nrow(asked) == 0 || sum(found$to - found$from) >= seconds - 1) return(recording)
  # A card that prepared the recording has marked them already.
  found <- tv_cut_out(found, tv_pauses(recording))
  found <- found[found$to - found$from >= least - 1e-6, ]
  if (nrow(found) == 0) return(recording)
  marks <- data.frame(onset = found$from, duration = found$to - found$from, label = PAUSE)
  recording$events <- rbind(recording$events[c("onset", "duration", "label")], marks)
  recording
}

# The stretches of a recording that are marked as "BAD …", from and to in seconds: its pauses, and what people mark so.
tv_bad_stretches <- function(recording) marked_stretches(recording, "bad")

# Which samples of a recording lie outside them.
tv_good_samples <- function(recording) {
  good <- !logical(recording$samples)
  bad <- tv_bad_stretches(recording)
  for (i in seq_len(nrow(bad))) {
    ends <- round(pmin(pmax(c(bad$from[i], bad$to[i]) * recording$rate, 0), recording$samples))
    good[ends[1] + seq_len(ends[2] - ends[1])] <- FALSE
  }
  good
}

# Up to five minutes from the middle of the time outside them.
tv_middle_stretches <- function(recording) {
  good <- tv_cut_at_breaks(tv_cut_out(data.frame(from = 0, to = recording$samples / recording$rate), tv_bad_stretches(recording)), recording)
  length <- good$to - good$from
  before <- cumsum(length) - length
  first <- max(0, sum(length) / 2 - 150)
  last <- min(sum(length), first + 300)
  middle <- data.frame(from = good$from + pmax(0, first - before), to = good$from + pmin(length, last - before))
  middle[middle$to > middle$from, ]
}

# The pauses alone.
tv_pauses <- function(recording) marked_stretches(recording, PAUSE)

# Which times (s) lie within one.
tv_in_pause <- function(recording, times) {
  pauses <- tv_pauses(recording)
  findInterval(times, c(rbind(pauses$from, pauses$to))) %% 2 == 1
}

# In which of its samples one channel stands still for two seconds or more, as when its electrode falls off. One that does
# nothing else is the reference.
tv_stands_still <- function(values, rate) {
  steps <- diff(values)
  runs <- tv_true_runs(!is.na(steps) & steps == 0)
  long <- runs$last - runs$first + 2 >= 2 * rate
  still <- logical(length(values))
  for (i in which(long)) still[runs$first[i]:(runs$last[i] + 1)] <- TRUE
  if (all(still)) !still else still
}

# Says how much of a recording, or of the part between two seconds, its cards leave out, and why. Without "marked" only pauses
# are left out.
tv_warn_of_pauses <- function(recording, marked = TRUE, from = 0, to = recording$samples / recording$rate) {
  outside <- data.frame(from = c(-Inf, to), to = c(from, Inf))
  pauses <- tv_cut_out(tv_pauses(recording), outside)
  others <- tv_cut_out(tv_cut_out(tv_bad_stretches(recording), outside), pauses)
  length <- function(stretches) tv_duration(sum(stretches$to - stretches$from))
  if (nrow(pauses)) {
    tv_warn(
      "Todos os canais ficaram parados ao mesmo tempo por ", length(pauses), if (nrow(pauses) > 1) {
        paste0(" ao todo, em ", nrow(pauses), " pausas, a primeira")
      }, " a partir de ", tv_number(pauses$from[1], 5), " s. Esse tempo não conta."
    )
  }
  if (marked && nrow(others)) tv_warn("O registro traz ", length(others), " marcados como ruins (“BAD”), que não contam.")
}

# Stretches (from and to, with whatever else is known of each) without the parts that others cover.
tv_cut_out <- function(stretches, others) {
  for (i in seq_len(nrow(others))) {
    before <- after <- stretches
    before$to <- pmin(before$to, others$from[i])
    after$from <- pmax(after$from, others$to[i])
    stretches <- rbind(before, after)
    stretches <- stretches[stretches$to - stretches$from > 1e-9, ]
  }
  stretches <- stretches[order(stretches$from), ]
  rownames(stretches) <- NULL
  stretches
}

# Stops where a recording is cut into parts of which none is as long as "what" needs. "advice" says what else to do.
tv_check_length <- function(recording, seconds, what, advice = "Use o registro contínuo, de antes do corte em épocas.") {
  longest <- max(diff(sort(c(0, recording$breaks, recording$samples / recording$rate))))
  if (length(recording$breaks) == 0 || longest >= seconds - 0.5 / recording$rate) return(invisible())
  tv_fail(
    "O registro está cortado em partes de até ", tv_number(longest), " s, e ", what, " pede pelo menos ",
    tv_number(ceiling(10 * seconds) / 10), " s sem interrupção. ", advice
  )
}

# The same for a filter that tv_design_filter() made.
tv_check_filter <- function(recording, design) {
  tv_check_length(recording, tv_filter_length(design), "este filtro", paste0(
    "Filtre o registro contínuo, antes do corte em épocas. Se isso já foi feito, ",
    if (any(design$edges$sign < 0)) "ponha aqui o passa-alta em 0." else "desligue aqui o notch."
  ))
}

# Where something new begins in a recording, in samples from "first" on: at its pauses, and after them. Filters take them as
# "edges".
tv_pause_edges <- function(recording, first = 0) {
  pauses <- tv_pauses(recording)
  sort(unique(round(c(recording$breaks, pauses$from, pauses$to) * recording$rate))) - first + 1
}

# MNE-Python leaves out what has such a name, too.
PAUSE <- "BAD pausa"

# The stretches whose marks begin with a word, one for those that touch.
marked_stretches <- function(recording, word) {
  events <- recording$events
  own <- tv_is_remark(events$label) & startsWith(tolower(events$label), tolower(word)) & events$duration > 0
  from <- as.numeric(events$onset[own])
  order <- order(from)
  from <- from[order]
  to <- cummax((from + events$duration[own][order]))
  opens <- c(TRUE, from[-1] > to[-length(to)])[seq_along(from)]
  data.frame(from = from[opens], to = to[c(opens[-1], TRUE)[seq_along(from)]])
}

# Where a channel stands still for "least" seconds or more within stretches (from and to in seconds) of a recording.
still_parts <- function(read, channel, stretches, least) {
  rate <- channel$rate
  first <- ceiling(stretches$from * rate - 1e-6)
  end <- pmin(ceiling(stretches$to * rate - 1e-6), channel$samples)
  limit <- still_limit(read, channel$column, rate, channel$samples)
  parts <- do.call(rbind, lapply(seq_along(first), function(i) {
    # A slow channel says nothing of the time between its samples.
    if (end[i] - first[i] < 2) return(stretches[i, ])
    runs <- still_runs(read, channel$column, first[i], end[i], limit)
    data.frame(
      from = ifelse(runs$from == first[i], stretches$from[i], runs$from / rate),
      to = ifelse(runs$to == end[i], stretches$to[i], runs$to / rate)
    )
  }))
  parts[parts$to - parts$from >= least - 1e-6, ]
}

# How little a channel moves from sample to sample when it stands still: nothing, or what a filter has left there.
still_limit <- function(read, column, rate, samples) {
  second <- min(round(rate), samples)
  starts <- unique(round(seq(0, samples - second, length.out = 30)))
  steps <- unlist(lapply(starts, function(start) abs(diff(read(column, start, second)[, 1]))))
  max(0, 0.005 * stats::median(steps, na.rm = TRUE), na.rm = TRUE)
}

# Where a channel stands still or has no values between two samples.
still_runs <- function(read, column, from, to, limit) {
  parts <- lapply(seq(from, max(from, to - 2), by = 4e6), function(start) {
    steps <- abs(diff(read(column, start, min(to - start, 4e6 + 1))[, 1]))
    runs <- tv_true_runs(is.na(steps) | steps <= limit)
    data.frame(from = start + runs$first - 1, to = start + runs$last)
  })
  runs <- do.call(rbind, parts)
  goes_on <- runs$from[-1] == runs$to[-nrow(runs)]
  if (nrow(runs) > 1) runs <- data.frame(from = runs$from[c(TRUE, !goes_on)], to = runs$to[c(!goes_on, TRUE)])
  # A step lies between two samples.
  runs$to <- runs$to + 1
  runs
}
