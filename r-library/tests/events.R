source("../lib/trevalion.R", encoding = "UTF-8")

# Marks come back as they were saved, in the order of time.
marks <- data.frame(
  onset = c(36000.123456, 1.5), duration = c(0.07, 0), label = c("espícula, C3", "batimento"), canal = c("C3", NA)
)
tv_save_events("Marcações de teste", marks, "/dados/registro.edf")
saved <- tv_read_events(file.path(tv_out_dir(), "marcacoes_events.tsv"), also = "canal")
stopifnot(
  all.equal(saved$onset, c(1.5, 36000.123456), tolerance = 1e-12), identical(saved$duration, c(0, 0.07)),
  identical(saved$label, c("batimento", "espícula, C3")), identical(saved$value, c(NA, "C3"))
)

# Which column names the events. The signal viewer answers alike.
label <- function(...) names(Filter(function(column) identical(column, tv_event_column(data.frame(...), "label")), list(...)))
two <- c("a", "b", "a", "b")
same <- rep("x", 4)
# Sixteen trials, of which some lack the response.
answered <- 1:16 %% 5 > 0
events <- unlist(lapply(answered, function(has) c("fixation", "stimulus", if (has) "response")))
trials <- function(each) rep(each, 2 + answered)
faces <- trials(rep(c("face", "house", "house", "face"), 4))
stopifnot(
  label(condition = c("x", "x", "y", "y"), event = two) == "event", label(condition = faces, event = events) == "event", label(condition = replace(faces, events == "fixation", NA), event = events) == "event",
  # The part of the experiment, the word shown and a block's cue tell something else, and two long blocks tell too little.
  label(condition = rep(c("0-back", "2-back"), 4, each = 8), event = rep(rep(c("cue", "target", "other"), c(1, 2, 5)), 8)) == "condition",
  label(condition = faces, stage = rep(c("practice", "test"), c(12, length(faces) - 12))) == "condition",
  label(condition = faces, label = trials(rep(c("red", "green", "blue", "red"), each = 4))) == "condition",
  label(condition = trials(rep(c("face", "house"), each = 8)), label = trials(rep(c("red", "green"), 8))) == "condition",
  label(condition = two, event = 1:4) == "condition", label(event = same, condition = two) == "condition",
  # The event's code or picture tells no more than the condition, and where a fixation has no condition, the stimulus has.
  label(condition = two, event = c(8, 9, 8, 9)) == "condition", label(condition = rep(two, 2), label = rep(1:4, 2)) == "condition",
  label(condition = c(NA, "x", NA, "y"), event = two) == "condition", label(condition = same, event = 1:4) == "condition",
  label(condition = same, value = c(1, 2, 1, 2)) == "value", label(type = same, value = c(8.1, 7.9, 8.3, 8)) == "type",
  label(trial_type = same, condition = two) == "trial_type"
)

# A mark that was found twice counts once, by the nearer of the two; what lies too far away is not the same.
compared <- tv_compare_events(c(9.98, 1, 10.01, 30), c(10, 1.04, 20, 31), 0.05)
stopifnot(
  identical(unname(compared$pairs[order(compared$pairs[, 1]), ]), cbind(c(2L, 3L), c(2L, 1L))),
  identical(compared$missed, 3:4), identical(compared$extra, c(1L, 4L)),
  compared$sensitivity == 0.5, compared$precision == 0.5
)
none <- tv_compare_events(numeric(), c(1, 2), 1)
stopifnot(nrow(none$pairs) == 0, identical(none$missed, 1:2), none$sensitivity == 0, is.nan(none$precision))

# Epochs that overlap mark the events of their neighbours. Conditions count at time 0, unless an answer fell there by chance.
markers <- tempfile(fileext = ".vmrk")
epochs <- lapply(0:29, function(i) {
  sprintf("%s,%d,1,0", c("New Segment,", "Stimulus,S  1", "Time 0,", "Response,R  1", "Stimulus,S  1"), 200 * i + c(1, 51, 51, if (i == 7) 51 else 90, 151))
})
writeLines(c("[Marker Infos]", paste0("Mk", 1:150, "=", unlist(epochs))), markers)
counted <- tv_read_markers(markers, 100)
stopifnot(
  all.equal(counted$onset[counted$label == "Stimulus/S  1"], 0.5 + 2 * 0:29), sum(counted$label == "Response/R  1") == 30,
  sum(counted$label == "Time 0") == 30
)
# A card that takes the conditions that it finds takes what epochs were cut around, unless somebody asks for the answers.
cut <- list(events = counted, breaks = 2 * 1:29, samples = 6000, rate = 100)
stopifnot(
  identical(setdiff(counted$label, tv_only_conditions(cut)$events$label), "Response/R  1"),
  grepl("outras marcas: Response/R  1", tv_first_words()), nrow(tv_only_conditions(cut, "R 1")$events) == nrow(counted)
)
# An answer that stands in two of them is one, where it has room.
delays <- 110 + 7 * (0:29 %% 4)
twice <- lapply(0:29, function(i) {
  sprintf("%s,%d,1,0", rep(c("Time 0,", "Stimulus,S  1", "Response,R  1"), c(1, 2, 2)), 200 * i + 51 + c(0, 0, 100, delays[i + 1], c(-40, delays)[i + 1] - 100 * (i > 0)))
})
twice[[1]] <- twice[[1]][-5]
writeLines(c("[Marker Infos]", paste0("Mk", 1:149, "=", unlist(twice))), markers)
answers <- tv_read_markers(markers, 100)
stopifnot(all.equal(answers$onset[answers$label == "Response/R  1"], c(2 * 1:29 + (delays[-30] - 50) / 100, 58.5 + delays[30] / 100)))
# Where epochs were cut at even distances, one of these falls on time 0 by chance.
writeLines(c("[Marker Infos]", sprintf("Mk%d=%s,%d,1,0", 1:60, rep(c("Time 0,", "Stimulus,S  1"), each = 30), c(200 * 0:29 + 1, 190 * 0:29 + 191))), markers)
stopifnot(sum(tv_read_markers(markers, 100)$label == "Stimulus/S  1") == 30)

# Beside "good", "bad" is an answer; what is marked as bad stays a mark, and so do pauses and the joints of epochs.
stopifnot(
  tv_is_remark(c("good", "bad", "BAD mexeu", "bad_muscle", "edge", "boundary", "Época 2")) == c(FALSE, FALSE, rep(TRUE, 5)),
  tv_is_remark(c("bad", "som")) == c(TRUE, FALSE),
  # Epochs of BrainVision mark their event twice, unless it has no name; joined recordings mark where the next one begins.
  tv_is_remark(c("New Segment", "Time 0", "S 1")) == c(TRUE, TRUE, FALSE), !tv_is_remark(c("New Segment", "Time 0"))[2],
  tv_marked_pauses(data.frame(onset = c(0, 5, 5), label = c("New Segment", "BAD boundary", "EDGE boundary"))) == 5
)
