source("../lib/trevalion.R", encoding = "UTF-8")
source("support/python.R")

set.seed(4)
folder <- tempfile("series-")
dir.create(folder)
save <- function(data, name) {
  utils::write.table(format(data, digits = 16), file.path(folder, paste0(name, ".txt")), quote = FALSE,
    row.names = FALSE, col.names = FALSE
  )
}
data <- matrix(1000 + cumsum(rnorm(90 * 6)), 90)
drift <- seq_len(90)
# The third column follows from the others, and the last is a million times as long.
columns <- cbind(1, drift, 2 * drift - 5, 1e6 * rnorm(90))
save(data, "data")
save(columns, "columns")
for (count in c(90, 89)) save(tv_band_pass(data[seq_len(count), ], 2.5, 0.01, 0.1), paste0("band-", count))
found <- tv_project_out(data, columns, (drift - 1) %% 7 != 3)
stopifnot(found$spent == 3)
save(found$data, "rest")
save(tv_dvars(data)[-1], "dvars")

# A real series, read and written volume by volume.
real <- ask_python("-c", "import nibabel; print(nibabel.__path__[0] + '/tests/data/functional.nii')")
volume <- tv_read_nifti(real, data = FALSE)
whole <- tv_read_nifti(real)$data
tv_each_volume(volume, function(values, i) stopifnot(identical(values, c(whole[, , , i]))))
series <- list(volume = volume, inside = seq_len(prod(volume$dim)), data = t(matrix(whole, ncol = volume$volumes)))
tv_init(list(output_dir = folder))
tv_save_series("Série", series, "series.nii.gz")
differences <- ask_python("series.py", folder, real)
if (!identical(differences, "compared")) stop("differs from SciPy: ", paste(differences, collapse = ", "))

# Filtering twice changes nothing more, and the trace of the filter says what it keeps.
band <- tv_band_pass(data, 2.5, 0.01, 0.1)
spent <- 90 - sum(diag(tv_band_pass(diag(90), 2.5, 0.01, 0.1)))
stopifnot(abs(tv_band_pass(band, 2.5, 0.01, 0.1) - band) < 1e-9, abs(90 - spent - tv_band_size(90, 2.5, 0.01, 0.1)) < 1e-9)

# Noise that jumps nowhere changes as much as expected, whether or not its neighbours are alike.
for (rho in c(0, 0.5)) {
  noise <- 500 + unclass(stats::filter(matrix(rnorm(4e5), 200), rho, "recursive"))
  stopifnot(abs(mean(tv_dvars(noise)[-1]) / tv_expected_dvars(noise) - 1) < 0.03)
}
