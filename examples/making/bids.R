# A small BIDS dataset.
rest <- record_rest()
set.seed(23)
people <- data.frame(
  participant_id = sprintf("sub-%02d", 1:4), age = c(24, 31, 58, 66), sex = c("F", "M", "F", "M"),
  group = c("controle", "controle", "paciente", "paciente")
)
write_tsv(people, "bids/participants.tsv")
write_json(list(
  Name = "Dados inventados para conhecer o aplicativo", BIDSVersion = "1.8.0", DatasetType = "raw",
  License = "CC0",
  Authors = I("Trevalion Lumacrest")
), "bids/dataset_description.json")
writeLines(
  "Dados inventados: quatro cabeças de poucos voxels, uma tarefa e dois registros de EEG.",
  path("bids/README")
)
write_json(list(TaskName = "repouso", RepetitionTime = 2), "bids/task-repouso_bold.json")
for (i in seq_len(nrow(people))) {
  id <- people$participant_id[i]
  growth <- diag(c(rep(1 / (1 - 0.01 * i), 3), 1))
  head <- scan_head(small, coarse, growth, c(0, 170, 15, 35, 105, 150, 35, 85), 3)
  # Each scanner has its own scale.
  t1 <- head * c(1, 1.5, 0.8, 2)[i]
  tv_write_nifti(t1, path("bids", id, "anat", paste0(id, "_T1w.nii.gz")), affine = coarse, type = "int16")
  if (i <= 2) {
    series <- array(rep(head, 12) + round(rnorm(12 * length(head), 0, 2)), c(small, 12))
    bold <- list(tr = 2, header = list(sform = 1, qform = 1))
    tv_write_nifti(
      pmax(series, 0), path("bids", id, "func", paste0(id, "_task-repouso_bold.nii.gz")), bold, coarse,
      "int16"
    )
  } else {
    write_edf(
      path("bids", id, "eeg", paste0(id, "_task-repouso_eeg.edf")),
      rest$signals[c("Cz", "O1", "O2"), seq_len(30 * rest$rate)], rest$rate, rest$events[1:2, ]
    )
    write_tsv(rest$events[1:2, ], "bids", id, "eeg", paste0(id, "_task-repouso_events.tsv"))
    write_json(
      list(TaskName = "repouso", SamplingFrequency = rest$rate, EEGReference = "Cz", PowerLineFrequency = 60, SoftwareFilters = "n/a"),
      "bids", id, "eeg", paste0(id, "_task-repouso_eeg.json")
    )
  }
}
