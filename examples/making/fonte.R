# The average response of 32 electrodes to a single dipole, and the layers of the head on which they lie.
set.seed(62)
size <- c(88, 104, 92)
affine <- rbind(cbind(diag(c(-2, 2, 2)), c(87, -103, -91)), c(0, 0, 0, 1))
index <- rbind(t(as.matrix(expand.grid(lapply(size, function(n) seq_len(n) - 1)))), 1)
layers <- c(0, 4, 3, 2, 1, 1, 1, 1)[tissue_at(affine %*% index) + 1]
tv_write_nifti(array(as.integer(layers), size), path("cabeca-camadas.nii.gz"), affine = affine, description = "Layers, made up")
write_tsv(data.frame(index = 1:4, name = c("Cérebro", "Liquor", "Crânio", "Escalpo")), "cabeca-camadas.tsv")

names <- c(
  "Fp1", "Fp2", "F7", "F3", "Fz", "F4", "F8", "FC5", "FC1", "FC2", "FC6", "T7", "C3", "Cz", "C4", "T8", "CP5", "CP1", "CP2", "CP6",
  "P7", "P3", "Pz", "P4", "P8", "PO3", "PO4", "O1", "Oz", "O2", "AF3", "AF4"
)
towards <- tv_standard_positions(names)
electrodes <- towards / sqrt(rowSums(sweep(towards, 2, c(76, 94, 84), "/")^2))
colnames(electrodes) <- c("x", "y", "z")
head <- tv_head(data.frame(label = names, electrodes))
model <- tv_sphere_model(electrodes, head$centre, head$radius * c(0.87, 0.92, 1), c(0.33, 0.0042, 0.33))
rate <- 250
time <- seq(-0.8, 0.5, by = 1 / rate)
wave <- exp(-0.5 * ((time - 0.1) / 0.02)^2)
response <- outer(wave, drop(tv_sphere_gain(model, cbind(-35, -15, 45)) %*% c(6, 24, 18)))
response <- response + rnorm(length(response), 0, 0.25)
colnames(response) <- names
every <- function(text) stats::setNames(rep(text, length(names)), names)
tv_write_signal(list(
  data = response, rate = rate, start = 0, units = every("µV"), types = every("EEG"),
  events = data.frame(onset = 0.8, duration = 0, label = "toque"), channels = data.frame(label = names, electrodes)
), dirname(path("fonte", "sinal.json")))
