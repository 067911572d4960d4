source("../lib/trevalion.R", encoding = "UTF-8")

# The texts of a plot of 8 by 5 inches that begin on its page, and the place of each in points.
texts_of <- function(drawing) {
  path <- tempfile(fileext = ".pdf")
  on.exit(unlink(path))
  grDevices::pdf(path, 8, 5, pointsize = 15, encoding = "WinAnsi", compress = FALSE, useKerning = FALSE)
  before <- tv_theme()
  drawing
  grDevices::dev.off()
  line <- grep("Tm \\(.*\\) Tj", readLines(path, warn = FALSE, encoding = "latin1"), value = TRUE, useBytes = TRUE)
  place <- do.call(rbind, strsplit(sub("^.*Tf ([-0-9. ]+) Tm.*$", "\\1", line, useBytes = TRUE), " "))
  found <- data.frame(
    text = sub("^.*Tm \\((.*)\\) Tj.*$", "\\1", line, useBytes = TRUE), x = as.numeric(place[, 5]), y = as.numeric(place[, 6])
  )
  found[found$x >= 0 & found$x <= 576 & found$y >= 0 & found$y <= 360, ]
}

# Ordinary names of groups stand whole in the legend, above the plot and not on one another.
groups <- c(
  "Mild cognitive impairment", "Alzheimer's disease", "Frontotemporal dementia, behavioural variant", "Healthy controls"
)
curves <- lapply(seq_along(groups), function(i) tv_survival_curve(c(1, 3, 4, 9) * i, c(TRUE, FALSE, TRUE, TRUE)))
texts <- texts_of(tv_draw_survival(stats::setNames(curves, groups), "Months"))
legend <- texts[match(groups, texts$text), ]
top <- texts$y[texts$text == "1"]
stopifnot(!anyNA(legend$x), legend$y > max(top), length(unique(legend$y)) == 2)

# Names of rows that are too long keep what tells them apart.
names <- paste("clinical diagnosis by consensus:", groups, "against people from the same neighbourhood")
rows <- texts_of(tv_draw_intervals(names, 1:4, xlab = "Ratio"))$text
stopifnot(vapply(sub(" .*", "", groups), function(word) sum(grepl(word, rows, fixed = TRUE, useBytes = TRUE)) == 1, NA))
