# Where electrodes lie, and what is computed from it, against MNE; filters and epochs against MNE and scipy.
source("support/electrodes.R")
judge <- ask()
places <- function(recording) as.vector(t(recording$channels[c("x", "y", "z")]))
raw <- tv_read_signal(at("cap_raw.fif"))
close_to(places(raw), judge$fif, 1e-3)
close_to(places(tv_read_signal(at("cap.set"))), judge$set, 1e-3)
simple <- tv_read_signal(at("cap.vhdr"))
close_to(places(simple)[1:6], judge$vhdr, 1e-9)
stopifnot(is.na(simple$channels$x[3]))
# Decimal commas part a place into other numbers.
writeLines(sub("^Ch2=1,45,0", "Ch2=1,0,45,0,0,0", tv_read_lines(at("cap.vhdr"))), at("parted.vhdr"), useBytes = TRUE)
stopifnot(is.na(tv_read_signal(at("parted.vhdr"))$channels$x) == c(FALSE, TRUE, TRUE))

# Names alone give the places of a cap made by nearly the same rule: its ring lies 2° lower.
names <- raw$channels$label
close_to(t(tv_standard_positions(names)) / 95, judge$easycap, 0.06)
stopifnot(
  identical(tv_electrode(c("EEG FP1-REF", "t3", "CZ [µV]", "FCz'", "C4-A1", "C3A2")), c("Fp1", "T7", "Cz", "FCz", "C4", "C3")),
  # What lies between two electrodes has no place of its own, and a sensor with another number is another sensor.
  is.na(tv_standard_positions(c("EOG", "Fp1-F7"))), is.na(tv_find_channels("MEG 0112", c("MEG 0111", "MEG 0113"))),
  # A1 and C3 of a BioSemi cap aren't those of the 10-20 system.
  is.na(tv_standard_positions(c("A1", "A3", "B7", "C3")))
)
# The signal viewer is held to the same table.
pairs <- utils::read.delim("electrode-pairs.tsv", quote = "", encoding = "UTF-8")
for (i in seq_len(nrow(pairs))) {
  labels <- strsplit(pairs$labels[i], "|", fixed = TRUE)[[1]]
  count <- c(all = 0, none = length(labels), `all but the last` = 1)[[pairs$pairs[i]]]
  stopifnot(tv_is_pair(labels) == (seq_along(labels) <= length(labels) - count))
}
# What is to be left out may be out already, for its rate.
every <- data.frame(label = c("T7", "C3", "Cz"))
stopifnot(tv_unwanted_channels("C3, Cz", list(all = every, channels = every[-2, , drop = FALSE])) == 2)

# Positions may come in metres, centimetres, millimetres or on a model head.
for (size in c(0.095, 9.5, 95, 1)) close_to(as.matrix(tv_positions(0, size, 0)), c(0, 95, 0), 1e-9)

few <- c("Fp1", "Fp2", "F7", "F3", "Fz", "F4", "F8", "T7", "C3", "Cz", "C4", "T8", "P7", "P3", "Pz", "P4", "P8", "O1", "O2")
pairs <- tv_electrode_pairs(tv_standard_positions(few))
beside <- function(name) few[setdiff(pairs[rowSums(pairs == match(name, few)) > 0, ], match(name, few))]
stopifnot(setequal(beside("Cz"), c("Fz", "C3", "C4", "Pz")), setequal(beside("T7"), c("F7", "C3", "P7")))

# A recording keeps places and history when an analysis writes it.
raw$preprocessamento <- list(canaisRepostos = I("Oz"), postoNumericoDepois = 28, referencia = list(tipo = "media"))
written <- tv_read_signal(tv_write_signal(raw, folder))
close_to(places(written), judge$fif, 1e-3)
stopifnot(
  all.equal(written$data, raw$data, tolerance = 1e-6), written$preprocessamento$canaisRepostos == "Oz",
  written$preprocessamento$referencia$tipo == "media"
)

part <- tv_read_signal(tv_write_signal(tv_read_signal(at("cap_raw.fif"), "Cz", from = 4, to = 8), tempdir()))
stopifnot(all.equal(part$events$onset, c(1.003, 3.5), tolerance = 1e-3))

head <- tv_head(raw$channels)
ears <- match(c("T7", "T8"), names)
stopifnot(!any(apply(tv_electrode_pairs(head$places), 1, setequal, ears)))
judge <- ask(head$centre, head$radius)
bad <- match(c("C3", "Oz"), names)
weights <- tv_spline_weights(head$places[-bad, ], head$places[bad, ])
close_to(tcrossprod(raw$data[, -bad], weights)[seq(1, 4000, 500), ], judge$mended, 1e-6)
# Volts a square metre.
density <- tv_current_density(head$places, head$radius) %*% raw$data[101, ]
close_to(density, judge$density, 1e-9 * max(abs(judge$density)))
# A missing place is taken from the name, on the recording's own sphere.
holes <- raw$channels
holes$x[14] <- NA
stopifnot(tv_head(holes)$source[13:15] == c("arquivo", "nome", "arquivo"))
stopifnot(sqrt(sum((tv_head(holes)$places["Cz", ] - head$places["Cz", ])^2)) < 20)

epochs <- tv_baseline(tv_epochs(raw, c("a", "b")), -0.2, 0)
stopifnot(length(epochs$onset) == judge$count, epochs$lost == 2)
close_to(aperm(tv_average(epochs)[seq(1, 201, 50), , ], c(2, 1, 3)), judge$averages, 1e-6)
epochs$data[, 2, 1] <- 7
epochs$data[9, 3, 1] <- NA
stopifnot(identical(unname(tv_epoch_heights(epochs)[1:3, 1]), c(max(abs(epochs$data[, 1, 1])), 0, Inf)))

uneven <- (0:3999)^2 %% 101 + 50
for (window in c("hamming", "hann", "blackman")) {
  design <- tv_design_filter(200, high = 10, width = 2.5, window = window)
  close_to(design$kernel[seq(1, length(design$kernel), 30)], judge[[window]], 1e-12)
}
for (order in 4:3) {
  design <- function(causal) tv_design_filter(200, 0.5, 30, type = "butterworth", order = order, causal = causal)
  close_to(tv_apply_filter(design(FALSE), uneven)[seq(1501, 2500, 100)], judge[[paste0("butterworth", order)]], 1e-5)
  close_to(tv_apply_filter(design(TRUE), uneven)[seq(1, 4000, 400)], judge[[paste0("causal", order)]], 1e-8)
}
# What is printed of a filter is what it does: two passes halve the amplitude at the edge, a notch keeps its width.
response <- tv_filter_response(tv_design_filter(200, 1, 40, type = "butterworth"))
gain <- function(response, frequency) stats::approx(response$frequency, response$gain, frequency)$y
close_to(gain(response, c(1, 10, 40)), c(-6.02, 0, -6.02), 0.05)
notch <- tv_filter_response(tv_design_filter(200, notch = 50, notch_width = 2))
close_to(gain(notch, c(49, 51)), c(-3.01, -3.01), 0.1)
stopifnot(gain(notch, 50) < -60)
late <- tv_design_filter(200, high = 30, causal = TRUE)
delay <- tv_filter_response(late)
close_to(stats::approx(delay$frequency, delay$delay, 10)$y, (length(late$kernel) - 1) / 400, 1e-6)
