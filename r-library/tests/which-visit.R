source("../lib/trevalion.R", encoding = "UTF-8")

# Which visit each session is. The application's cohorts are tried with the same cases: the column and its visits in the order of the
# rows, with "|" between them, the sessions of each of six people, and the visits that these are. "doubt" is for those that are told.
cases <- utils::read.delim("which-visit.tsv", colClasses = "character", quote = "", encoding = "UTF-8")
wrong <- lapply(seq_len(nrow(cases)), function(i) {
  case <- cases[i, ]
  visits <- strsplit(case$visits, "|", fixed = TRUE)[[1]]
  sessions <- strsplit(case$sessions, " ")[[1]]
  data <- data.frame(participante = rep(sprintf("P1%d", 1:6), each = length(visits)), visits)
  names(data)[2] <- case$column
  if (all(grepl("^[0-9]+$", visits))) data[[2]] <- as.numeric(visits)
  files <- sprintf("/sub-P1%d_ses-%s_T1w.nii", rep(1:6, each = length(sessions)), sessions)
  found <- tv_rows_of_files(files, data, tv_row_owners(data, tv_people_in_names(files)))
  rows <- matrix(vapply(found$rows[found$group], function(rows) if (length(rows) == 1) rows else NA_integer_, 0L), ncol = 6)
  visit <- ifelse(is.na(rows[, 6]), "-", tv_as_text(data[[2]][rows[, 6]]))
  found <- c(paste(visit, collapse = "|"), if (is.null(found$visits$doubt)) "" else "yes")
  if (!identical(found, c(case$found, case$doubt))) paste0(case$what, ": expected ", case$found, " ", case$doubt, ", found ", toString(found))
})
if (length(unlist(wrong))) stop(paste(c("", unlist(wrong)), collapse = "\n"))

rows_of <- function(files, data) {
  found <- tv_rows_of_files(files, data, tv_row_owners(data, tv_people_in_names(files)))
  unlist(found$rows[found$group])
}

# The second scans alone get the same rows as beside the first ones.
folder <- tempfile()
dir.create(folder)
files <- file.path(folder, sprintf("sub-P1%d_ses-0%d_T1w.nii", rep(1:6, each = 2), 1:2))
invisible(file.create(files))
data <- data.frame(participante = rep(sprintf("P1%d", 1:6), each = 2), momento = c("pós", "pré"))
stopifnot(rows_of(files[c(FALSE, TRUE)], data) == c(1, 3, 5, 7, 9, 11))

# Dates are the nearest sessions of the same person, also where a visit or a scan is missing or a row stands twice.
data <- data.frame(id = rep(sprintf("P1%d", 1:4), each = 3), data = c("05/01/2021", "02/07/2021", "10/01/2022"))
data <- data[c(12, 12:6, 4:1), ]
files <- sprintf("/sub-P1%d_ses-%s_T1w.nii", c(1, 1, 1, 2, 3, 3, 4), c("20210105", "20210709", "20220111", "20210112", "20210708", "20220110", "20210710"))
stopifnot(rownames(data)[rows_of(files, data)] == c(1, 2, 3, 4, 8, 9, 11))

# Where hardly anybody came back, the others' only row is of all their scans.
data <- data.frame(id = sprintf("P%d", c(11, 11:20)), visita = c("V2", rep("V1", 10)))
files <- sprintf("/sub-P%d_ses-0%d_T1w.nii", rep(11:20, each = 2), 1:2)
stopifnot(rows_of(files, data) == c(2, 1, rep(3:11, each = 2)))
