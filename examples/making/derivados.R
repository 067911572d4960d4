# What two programs left of one person, in the layout of BIDS derivatives.
write <- function(text, ...) writeLines(text, path("derivados", ...))
write_json(list(
  Name = "fMRIPrep", BIDSVersion = "1.4.0", DatasetType = "derivative",
  GeneratedBy = list(list(Name = "fMRIPrep", Version = "23.1.4"))
), "derivados", "dataset_description.json")
set.seed(65)
moved <- round(abs(rnorm(40, 0.12, 0.06)), 4)
write_tsv(data.frame(
  csf = round(rnorm(40, 500, 4), 3), framewise_displacement = c(NA, moved[-1]), trans_x = round(cumsum(rnorm(40, 0, 0.02)), 4),
  non_steady_state_outlier00 = c(1, rep(0, 39))
), "derivados", "sub-01", "func", "sub-01_task-repouso_desc-confounds_timeseries.tsv")
# Five degrees about the axis from back to front, then a shift.
turn <- c(cos(pi / 36), 0, sin(pi / 36), 0, 1, 0, -sin(pi / 36), 0, cos(pi / 36))
write(c(
  "#Insight Transform File V1.0", "#Transform 0", "Transform: AffineTransform_double_3_3",
  paste("Parameters:", paste(signif(c(turn, 3, -4, 5), 12), collapse = " ")), "FixedParameters: 0 0 0"
), "sub-01", "func", "sub-01_task-repouso_from-scanner_to-T1w_mode-image_xfm.txt")
stats <- c("sourcedata", "freesurfer", "sub-01")
write("freesurfer-linux-centos7_x86_64-7.3.2-20220804-6354275", stats[1], stats[2], stats[3], "scripts", "build-stamp.txt")
write(c(
  "# Title Segmentation Statistics", "# Measure EstimatedTotalIntraCranialVol, eTIV, Estimated Total Intracranial Volume, 1512345.5, mm^3",
  "# ColHeaders  Index SegId NVoxels Volume_mm3 StructName normMean normStdDev normMin normMax normRange",
  "  1  17  4012  4021.3  Left-Hippocampus  62.1  8.2  20  95  75", "  2  53  4190  4188.9  Right-Hippocampus  61.7  8.0  18  96  78"
), stats[1], stats[2], stats[3], "stats", "aseg.stats")
for (side in c("lh", "rh")) {
  write(c(
    paste("# hemi", side), "# ColHeaders StructName NumVert SurfArea GrayVol ThickAvg ThickStd MeanCurv GausCurv FoldInd CurvInd",
    paste("precuneus 5120 3440", if (side == "lh") "9210 2.412" else "9105 2.387", "0.51 0.12 0.03 60 6.1")
  ), stats[1], stats[2], stats[3], "stats", paste0(side, ".aparc.stats"))
}
