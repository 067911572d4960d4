# Events of a recording: files of them, and the stretches that they mark.

# Events from a file for a recording: a table with onset, duration and trial_type, BrainVision markers, or the
# annotations of an EDF+ file. A relative path starts at the recording's folder. "also" names one more column of the
# table, which becomes "value".
tv_read_events <- function(path, recording = NULL, also = NULL) {
  if (!file.exists(path)) path <- file.path(dirname(recording$path), path)
  name <- basename(path)
  if (!file.exists(path)) {
    tv_fail("Não encontrei o arquivo de eventos “", name, "”. Confira o caminho e execute de novo.")
  }
  extension <- tolower(tools::file_ext(path))
  if (extension == "vmrk") return(tv_read_markers(path, recording$rate))
  if (extension %in% c("edf", "bdf")) return(tv_read_edf_notes(path))
  table <- tv_read_table(path)
  onset <- tv_event_column(table, "onset")
  # A table may hold its header alone: nothing was found.
  if (!is.null(onset) && nrow(table) == 0) onset <- numeric(0)
  if (!is.numeric(onset)) {
    tv_fail(
      "“", name, "” não tem a coluna “onset” com o início de cada evento em segundos. Acrescente-a ou ",
      "escolha outro arquivo de eventos."
    )
  }
  duration <- tv_event_column(table, "duration")
  label <- tv_event_column(table, "label")
  events <- data.frame(
    onset = onset,
    duration = if (is.numeric(duration)) pmax(0, replace(duration, is.na(duration), 0)) else rep(0, length(onset)),
    label = if (is.null(label)) rep("", length(onset)) else ifelse(is.na(label), "", as.character(label))
  )
  if (!is.null(also)) {
    if (!also %in% names(table)) {
      tv_fail("“", name, "” não tem a coluna “", also, "”. Escolha uma destas: ", paste(names(table), collapse = ", "), ".")
    }
    events$value <- table[[also]]
  }
  events[order(events$onset, na.last = NA), ]
}

# The column of an event table that tells the onset, the duration or the label; NULL when there is none. "Trial type" and "trialtype" are
# "trial_type", and a column that is there and says nothing gives way to another. So does a condition that is the same in all rows, as a
# session's is, to a label that tells kinds apart, and a trial's to a surer label that tells what happens in it.
tv_event_column <- function(table, what) {
  heading <- gsub("_", "", tv_column_key(names(table)), fixed = TRUE)
  found <- unique(stats::na.omit(match(CALLED[[what]], heading)))
  telling <- Filter(function(i) !all(is.na(table[[i]])), found)
  condition <- telling[startsWith(heading[telling], "cond")][1]
  if (!is.na(condition) && heading[telling[1]] != "trialtype") {
    surer <- telling[seq_len(match(condition, telling) - 1)]
    others <- if (length(unique(table[[condition]])) == 1) telling else surer
    telling <- c(Filter(function(i) tells_more(table[[i]], table[[condition]]), others), condition)
  }
  if (length(found)) table[[c(telling, found)[1]]]
}

# Whether a label in each row, none of them a row's own, tells more than the condition. A trial's condition changes only where the next trial
# begins, always with the same kind of event, such as fixation. A trial has two to five events, and (nearly) every third has another condition
# than the one before: blocks don't.
tells_more <- function(label, condition) {
  kinds <- length(unique(label))
  if (anyNA(label) || kinds < 2 || kinds > length(label) / 2) return(FALSE)
  if (length(unique(condition)) == 1) return(TRUE)
  label <- label[!is.na(condition)]
  condition <- condition[!is.na(condition)]
  begins <- label[c(TRUE, condition[-1] != condition[-length(condition)])]
  trials <- sum(label == begins[1])
  events <- length(label) / trials
  all(begins == begins[1]) && events > 1.6 && events <= 5 && length(begins) >= 0.3 * trials
}

# The seconds at which a recorder had paused, where it tells so among the events: BrainVision's "New Segment", EEGLAB's
# "boundary". Where recordings were joined, MNE writes "EDGE boundary".
tv_marked_pauses <- function(events) events$onset[tv_is_pause(events$label) & events$onset > 0]

tv_is_pause <- function(labels) grepl("^(New Segment|(EDGE )?boundary)", labels)

# Marks that are no events: pauses, where epochs begin, and what was marked as bad or as the edge of a cut, as MNE does. Beside
# "good", "bad" is a condition. "Time 0" says around what epochs were cut: where that has a name, it is no other event.
tv_is_remark <- function(labels) {
  other_answer <- sub("^BAD", "GOOD", sub("^Bad", "Good", sub("^bad", "good", labels)))
  bad <- grepl("^bad([ _]|$)", labels, ignore.case = TRUE) & !other_answer %in% labels
  remark <- bad | tv_is_pause(labels) | grepl("^Época [0-9]+$", labels) | grepl("^edge([ _]|$)", labels, ignore.case = TRUE)
  remark | (labels == "Time 0" & !all(remark | labels == "Time 0"))
}

# The recording without the marks that are no conditions, for a card that takes those that it finds: what its epochs weren't cut
# around, and what stands there fewer than five times beside what stands there twenty times or more, such as "Recording starts".
# The person hears first which they are. "typed" are conditions that the person named.
tv_only_conditions <- function(recording, typed = NULL) {
  without <- function(recording, marks, why) {
    for (label in typed) marks <- marks[!tv_same_label(marks, label)]
    if (length(marks) == 0) return(recording)
    tv_warn_first("Não contaram como condição, ", why, ": ", tv_listed(marks, 10), ".")
    recording$events <- recording$events[!recording$events$label %in% marks, ]
    recording
  }
  recording <- without(recording, beside_epochs(recording), "porque as épocas do registro foram cortadas em torno de outras marcas")
  labels <- recording$events$label
  times <- table(labels[!tv_is_remark(labels)])
  if (max(times, 0) < 20) return(recording)
  without(recording, names(times)[times < 5], "por aparecerem menos de cinco vezes")
}

# The marks that epochs, twenty or more parts of one length, weren't cut around: those that don't always stand at the same moment
# of their epoch. There are none where nothing does so in most epochs.
beside_epochs <- function(recording) {
  rate <- recording$rate
  events <- recording$events[!tv_is_remark(recording$events$label), ]
  starts <- round(c(0, recording$breaks) * rate)
  if (length(starts) < 20 || any(abs(diff(c(starts, recording$samples)) - starts[2]) > 1)) return(character(0))
  at <- round(events$onset * rate)
  moment <- at - starts[findInterval(at, starts)]
  same <- stats::ave(moment, events$label, FUN = function(moment) diff(range(moment))) <= 1
  if (sum(same) > length(starts) / 2) unique(events$label[!same]) else character(0)
}

# Which marks of epochs count, where these overlap and each lists all that falls into it: of the conditions, which are what epochs
# were cut around, those at time 0, and of each other event the copy with the most room, of which a response asks for about twice as
# much after it as before. In samples of the file, "at" tells where marks stand, "zeros" where time 0 is and "size" how long epochs
# are. "original" is the number that each mark has in the whole recording, where the file keeps it.
tv_counts_in_epochs <- function(labels, at, zeros, size, original = NULL) {
  # After a change of rate, events lie between samples.
  epoch <- findInterval(at + 0.999, zeros - zeros[1])
  offset <- at - zeros[pmax(1, epoch)]
  at_zero <- (abs(offset) < 1) %in% TRUE & !tv_is_remark(labels)
  own <- epoch[at_zero]
  # What was cut at even distances has a mark there now and then.
  if (length(unique(own)) <= length(zeros) / 2) return(rep(TRUE, length(labels)))
  alone <- at_zero & !epoch %in% own[duplicated(own)]
  # Now and then an answer falls on the next event.
  often <- stats::ave(as.numeric(at_zero), labels) > 0.05
  counts <- at_zero | !labels %in% labels[at_zero & (alone | often)]
  others <- counts & !tv_is_remark(labels)
  if (all(at_zero[others])) return(counts)
  # Somebody may have given an event a second name.
  repeats <- function(which) duplicated(data.frame(labels, original)[which, ])
  # No event has two epochs of its own: such numbers come from several recordings.
  if (length(original) != length(labels) || all(is.na(original)) || any(repeats(at_zero & !is.na(original)))) {
    original <- where_it_was(labels, epoch, round(offset), -round(zeros[1]), size)
  }
  told <- which(others & !is.na(original))
  before <- offset[told] + zeros[1]
  told <- told[order(-pmin(2 * before, size - before))]
  counts[told[repeats(told)]] <- FALSE
  counts
}

# Where the marks of epochs stood in the whole recording, as far as they tell: an epoch follows another by the time at which its
# own event stands there, if all else that both would hold is the same. "first" is the first sample of an epoch, from time 0.
where_it_was <- function(labels, epoch, offset, first, size) {
  real <- which(!tv_is_remark(labels))
  marks <- split(real, factor(epoch[real], seq_len(max(epoch, na.rm = TRUE))))
  zero <- 0
  for (k in seq_along(marks)[-1]) {
    now <- marks[[k]]
    last <- marks[[k - 1]]
    later <- offset[last][offset[last] > 0 & labels[last] %in% labels[now][offset[now] == 0]]
    agrees <- vapply(later, function(later) {
      setequal(
        paste(labels[last], offset[last] - later)[offset[last] - later >= first],
        paste(labels[now], offset[now])[offset[now] + later < first + size]
      )
    }, NA)
    zero[k] <- zero[k - 1] + c(later[agrees], 2 * size)[1]
  }
  zero[epoch] + offset
}

# Says first whose events count, where they aren't the recording's own. Only who needs events hears of them.
tv_tell_events <- function(recording) {
  if (!is.null(recording$beside) && !recording$beside %in% tv_first_words()) tv_warn_first(recording$beside)
}

# The events that a trigger channel tells, for a recording without marks of its own: each change to a code that isn't the
# resting one, labelled with the code. "recording" is opened with all its channels; "channel" in the answer is the name of
# the one that was read. NULL when none tells any.
tv_trigger_events <- function(recording) {
  channels <- recording$channels
  own <- which(channels$type %in% "TRIG" | grepl(TRIGGER, trimws(channels$label), ignore.case = TRUE))
  # Of the many that MEG machines write, these hold the codes of all.
  own <- own[order(!grepl("^(sti ?(101|014)|uppt001)", channels$label[own], ignore.case = TRUE))]
  for (i in own) {
    codes <- as.vector(recording$read(channels$column[i], 0, channels$samples[i]))
    codes[is.na(codes)] <- 0
    if (any(codes != round(codes))) next
    # BioSemi keeps the amplifier's state in the bits above.
    runs <- rle(codes %% 65536)
    value <- runs$values
    resting <- value[which.max(ave(runs$lengths, value, FUN = sum))]
    before <- c(NA, value[-length(value)])
    # Where codes overlap, the lower one that remains is no event of its own.
    begins <- which(value != resting & (before == resting | value > before))
    # What changes all the time is a signal.
    if (length(begins) == 0 || length(begins) > length(codes) / 20) next
    at <- cumsum(c(0, runs$lengths))[begins]
    return(list(
      events = data.frame(onset = at / channels$rate[i], duration = 0, label = as.character(value[begins])),
      channel = channels$label[i]
    ))
  }
  NULL
}

TRIGGER <- "^(status|trig|stim|sti ?[0-9]|marker|marcador|gatilho|event|ttl)"

# The continuous stretches of a recording, from and to in seconds: all of it, or what the events with a label
# mark. Events that touch make one stretch; a pause of the recorder ends one, and what is marked as bad belongs to none.
tv_stretches <- function(recording, label = NULL) {
  end <- recording$samples / recording$rate
  stretches <- if (is.null(label)) data.frame(from = 0, to = end) else marked(recording, label, end)
  # Somebody may want to look at just that.
  if (is.null(label) || !any(tv_is_remark(recording$events$label) & tv_same_label(recording$events$label, label))) stretches <- tv_cut_out(stretches, tv_bad_stretches(recording))
  if (nrow(stretches) == 0) {
    tv_fail("Todo o trecho escolhido está marcado como ruim (“BAD”) ou parado. Escolha outro, ou confira as marcas no visualizador.")
  }
  tv_cut_at_breaks(stretches, recording)
}

# Stretches (from and to in seconds) as those parts of them in which the recorder didn't pause.
tv_cut_at_breaks <- function(stretches, recording) {
  if (nrow(stretches) == 0) return(stretches)
  cuts <- lapply(seq_len(nrow(stretches)), function(i) {
    inside <- recording$breaks[recording$breaks > stretches$from[i] & recording$breaks < stretches$to[i]]
    data.frame(from = c(stretches$from[i], inside), to = c(inside, stretches$to[i]))
  })
  do.call(rbind, cuts)
}

# All stretches of a recording or, when the parameter evento_rotulo names an event, the longest one that it marks: those
# far from each other may be different states.
tv_chosen_stretches <- function(recording) {
  label <- tv_param("evento_rotulo")
  stretches <- tv_stretches(recording, label)
  if (is.null(label)) stretches else stretches[which.max(stretches$to - stretches$from), ]
}

# Saves marks (onset and duration in seconds, label) as a table in the form of BIDS, which Results opens over the
# recording at the path "over" and tv_read_events() reads again. Further columns go with them.
tv_save_events <- function(title, events, over, description = NULL, file = "marcacoes_events.tsv") {
  table <- data.frame(onset = events$onset, duration = events$duration, trial_type = events$label)
  table <- cbind(table, events[setdiff(names(events), c("onset", "duration", "label"))])
  tv_save_tsv(title, table[order(table$onset), ], file, description, over)
}

# Compares marks with others of the same things, both as onsets in seconds. Two belong together when each is the
# other's nearest and they lie within "tolerance" seconds: "pairs" has their numbers. "missed" are the numbers of the
# others that no mark found, "extra" those of the marks without another; then the sensitivity and the precision.
tv_compare_events <- function(found, others, tolerance) {
  theirs <- nearest(found, others)
  mine <- nearest(others, found)
  which <- which(!is.na(theirs) & mine[theirs] == seq_along(found) & abs(found - others[theirs]) <= tolerance)
  pairs <- cbind(found = which, others = theirs[which])
  list(
    pairs = pairs, missed = setdiff(seq_along(others), pairs[, 2]), extra = setdiff(seq_along(found), which),
    sensitivity = length(which) / length(others), precision = length(which) / length(found)
  )
}

# What the columns are called, the surest name first, without accents, blanks and marks.
CALLED <- local({
  lines <- strsplit(tv_read_lines(file.path(Sys.getenv("TV_LIB_DIR"), "data", "event-columns.txt")), " ")
  stats::setNames(lapply(lines, `[`, -1), vapply(lines, `[`, "", 1))
})

# Which events have a label, as people write it: "S 1" finds "Stimulus/S  1".
tv_same_label <- function(labels, label) {
  plain <- function(text) gsub("\\s+", " ", trimws(tolower(text)))
  plain(labels) == plain(label) | plain(sub("^[^/]*/", "", labels)) == plain(label)
}

marked <- function(recording, label, end) {
  tv_tell_events(recording)
  events <- recording$events
  name <- basename(recording$path)
  if (nrow(events) == 0) {
    tv_fail("“", name, "” não tem eventos. Informe um arquivo de eventos ou deixe o rótulo do evento vazio.")
  }
  same <- tv_same_label(events$label, label)
  if (!any(same)) {
    found <- unique(events$label)
    tv_fail(
      "Não há evento “", label, "”. Corrija o rótulo ou deixe-o vazio. Os eventos são: ",
      tv_listed(found), "."
    )
  }
  events <- events[same, ]
  from <- pmax(0, events$onset)
  to <- pmin(end, events$onset + events$duration)
  if (all(events$duration == 0)) {
    tv_fail(
      "O evento “", label, "” marca instantes, sem duração. Escolha um evento que dure, ou informe um ",
      "arquivo de eventos com a coluna “duration”."
    )
  }
  inside <- order(from)
  inside <- inside[to[inside] > from[inside]]
  if (length(inside) == 0) {
    tv_fail("O evento “", label, "” fica fora do tempo gravado em “", name, "”. Confira os eventos.")
  }
  from <- from[inside]
  to <- cummax(to[inside])
  opens <- c(TRUE, from[-1] > utils::head(to, -1) + 0.5 / recording$rate)
  data.frame(from = from[opens], to = to[c(opens[-1], TRUE)])
}

# For each time the number of the nearest among others, the earlier one of two as near; NA when there are none.
nearest <- function(times, others) {
  if (length(others) == 0) return(rep(NA_integer_, length(times)))
  sorted <- order(others)
  middles <- (others[sorted][-1] + others[sorted][-length(others)]) / 2
  sorted[findInterval(times, middles, left.open = TRUE) + 1]
}
