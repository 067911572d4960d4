# Epochs: pieces of a recording around its events, and the averages that they give.
#
# Epochs are a list: data (an array of samples, channels and epochs), time (seconds from the event, a number for each
# sample), condition and onset (of each epoch), rate, units and lost (how many events lay too near an end, a pause or what is
# marked as bad).

# Cuts a recording, opened with or without its samples, around its events. "labels" are the conditions, as the events
# name them or with their first part left out ("S 1" finds "Stimulus/S  1"); without them all events count. "from" and
# "to" are seconds around the event.
tv_epochs <- function(recording, labels = NULL, from = -0.2, to = 0.8) {
  rate <- recording$rate
  events <- events_named(recording, labels)
  place <- seq(round(from * rate), round(to * rate))
  at <- round(events$onset * rate)
  first <- at + place[1]
  begins <- round(recording$start * rate)
  if (is.null(recording$data)) begins <- 0
  ends <- if (is.null(recording$data)) recording$samples else begins + nrow(recording$data)
  breaks <- round(recording$breaks * rate)
  bad <- tv_bad_stretches(recording)
  are_whole <- function(last) {
    whole <- first >= begins & last < ends
    if (length(breaks)) whole <- whole & findInterval(first, breaks) == findInterval(last, breaks)
    for (i in seq_len(nrow(bad))) whole <- whole & (last < round(bad$from[i] * rate) | first >= round(bad$to[i] * rate))
    whole
  }
  whole <- are_whole(at + place[length(place)])
  # Some programs cut epochs of -0.2 to 0.8 s that end just before the last moment.
  shorter <- if (length(breaks)) are_whole(at + place[length(place)] - 1)
  if (sum(shorter) > 2 * sum(whole)) {
    place <- place[-length(place)]
    whole <- shorter
  }
  if (!any(whole)) {
    room <- tv_room(recording, labels, -from, to)
    tv_fail(
      "A época pede ", tv_number(max(0, -from)), " s antes do evento e ", tv_number(max(0, to)), " s depois, e nenhum evento os tem sem ",
      "interrupção: há no máximo ", tv_number(room[1]), " e ", tv_number(room[2]), " s. Escolha uma época que caiba nisso ou confira os eventos."
    )
  }
  read <- function(from) {
    if (is.null(recording$data)) return(recording$read(recording$channels$column, from, length(place)))
    recording$data[from - begins + seq_along(place), , drop = FALSE]
  }
  data <- vapply(first[whole], read, matrix(0, length(place), nrow(recording$channels)))
  dim(data) <- c(length(place), nrow(recording$channels), sum(whole))
  dimnames(data) <- list(NULL, recording$channels$label, NULL)
  list(
    data = data, time = place / rate, condition = events$label[whole], onset = events$onset[whole], rate = rate,
    units = recording$units, lost = sum(!whole)
  )
}

# How many seconds of unbroken recording lie before and after the event (of those named by "labels") that comes nearest to having
# so many on both sides.
tv_room <- function(recording, labels, before, after) {
  at <- events_named(recording, labels)$onset
  ends <- sort(unique(c(0, recording$breaks, recording$samples / recording$rate)))
  part <- findInterval(at + 0.5 / recording$rate, ends, all.inside = TRUE)
  room <- cbind(at - ends[part], ends[part + 1] - at - 1 / recording$rate)
  round(pmax(0, room[which.min(pmax(before - room[, 1], after - room[, 2])), ]), 3)
}

# The epochs less each one's mean between two times, both included.
tv_baseline <- function(epochs, from = -Inf, to = 0) {
  inside <- epochs$time >= from - 1e-9 & epochs$time <= to + 1e-9
  if (!any(inside)) tv_fail("A linha de base fica fora da época. Escolha uma que comece antes do evento.")
  level <- colMeans(epochs$data[inside, , , drop = FALSE])
  epochs$data <- epochs$data - rep(level, each = length(epochs$time))
  epochs
}

# How far each channel goes from zero in each epoch: a row for each channel, a column for each epoch. 0 where it doesn't move
# at all, Inf where values are missing.
tv_epoch_heights <- function(epochs) {
  apply(epochs$data, c(2, 3), function(values) {
    if (anyNA(values)) return(Inf)
    ends <- range(values)
    if (ends[1] == ends[2]) 0 else max(abs(ends))
  })
}

# Only some of the epochs ("which", as numbers or as TRUE and FALSE).
tv_some_epochs <- function(epochs, which) {
  epochs$data <- epochs$data[, , which, drop = FALSE]
  epochs$condition <- epochs$condition[which]
  epochs$onset <- epochs$onset[which]
  epochs
}

# The mean over the epochs of each condition: an array of samples, channels and conditions.
tv_average <- function(epochs) {
  conditions <- unique(epochs$condition)
  means <- vapply(conditions, function(condition) {
    rowMeans(epochs$data[, , epochs$condition == condition, drop = FALSE], dims = 2)
  }, matrix(0, dim(epochs$data)[1], dim(epochs$data)[2]))
  dim(means) <- c(dim(epochs$data)[1:2], length(conditions))
  dimnames(means) <- list(NULL, dimnames(epochs$data)[[2]], conditions)
  means
}

# The epochs less the average of their condition: what isn't locked to the event.
tv_without_evoked <- function(epochs) {
  means <- tv_average(epochs)
  epochs$data <- epochs$data - means[, , match(epochs$condition, dimnames(means)[[3]]), drop = FALSE]
  epochs
}

# The events of some conditions, labelled as the person wrote them.
events_named <- function(recording, labels) {
  tv_tell_events(recording)
  events <- recording$events
  name <- basename(recording$path)
  # Nothing happened to the person where the recorder began anew.
  if (is.null(labels)) events <- events[!tv_is_remark(events$label), ]
  if (nrow(events) == 0) {
    tv_fail("“", name, "” não tem eventos. Informe um arquivo de eventos.")
  }
  if (is.null(labels)) return(events)
  found <- lapply(labels, function(label) which(tv_same_label(events$label, label)))
  missing <- lengths(found) == 0
  if (any(missing)) {
    known <- unique(events$label)
    tv_fail(
      "Não há evento “", labels[missing][1], "” em “", name, "”. Corrija o rótulo. Os eventos são: ",
      tv_listed(known), "."
    )
  }
  events <- events[unlist(found), ]
  events$label <- rep(labels, lengths(found))
  events[order(events$onset), ]
}
