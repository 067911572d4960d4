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

# The second scans alone get the same rows as beside the first ones.
folder <- tempfile()
dir.create(folder)
files <- file.path(folder, sprintf("sub-P1%d_ses-0%d_T1w.nii", rep(1:6, each = 2), 1:2))
invisible(file.create(files))
data <- data.frame(participante = rep(sprintf("P1%d", 1:6), each = 2), momento = c("pós", "pré"))
second <- files[c(FALSE, TRUE)]
found <- tv_rows_of_files(second, data, tv_row_owners(data, tv_people_in_names(second)))
stopifnot(identical(unlist(found$rows[found$group]), c(1L, 3L, 5L, 7L, 9L, 11L)))
