# An EEG recording.
rest <- record_rest()
write_edf(path("repouso.edf"), rest$signals, rest$rate, rest$events)
write_tsv(rest$events, "repouso_events.tsv")
