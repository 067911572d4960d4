# Arterial spin labelling.
# PCASL with six pairs, read slice by slice from the feet up: grey matter has a flow of 60 mL/100 g/min and white matter 20.
# The scan for M0 has a TR of 4 s, in which tissue with a T1 of 1.33 s recovers to 95 %.
set.seed(61)
index <- rbind(t(as.matrix(expand.grid(lapply(small, function(n) seq_len(n) - 1)))), 1)
tissue <- tissue_at(coarse %*% index) + 1
# In the order of TISSUES.
water <- c(0, 300, 40, 2000, 1700, 1400, 2000, 1700)[tissue]
flow <- c(0, 0, 0, 0, 60, 20, 0, 20)[tissue]

duration <- 1.8
delay <- 1.8
slice_times <- 0.035 * (seq_len(small[3]) - 1)
blood <- 1.65
arrived <- exp(-(delay + slice_times[index[3, ] + 1]) / blood)
difference <- flow / 6000 / 0.9 * 2 * 0.85 * blood * water * (1 - exp(-duration / blood)) * arrived
volumes <- rep(c("control", "label"), 6)
series <- vapply(volumes, function(kind) {
  round((water > 0) * (water - (kind == "label") * difference + rnorm(length(water), 0, 2)))
}, numeric(length(water)))
image <- function(data, ...) tv_write_nifti(data, path(...), affine = coarse, type = "int16", description = "ASL, made up")
image(array(pmax(0, series), c(small, length(volumes))), "perfusao_asl.nii.gz")
image(array(round(water * (1 - exp(-4 / 1.33))), small), "perfusao_m0scan.nii.gz")
write_tsv(data.frame(volume_type = volumes), "perfusao_aslcontext.tsv")
write_json(list(
  ArterialSpinLabelingType = "PCASL", MagneticFieldStrength = 3, MRAcquisitionType = "2D", LabelingDuration = duration,
  PostLabelingDelay = delay, BackgroundSuppression = FALSE, M0Type = "Separate", RepetitionTimePreparation = 5,
  SliceTiming = slice_times
), "perfusao_asl.json")
write_json(list(RepetitionTimePreparation = 4), "perfusao_m0scan.json")
