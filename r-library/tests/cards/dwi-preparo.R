source("support/run.R")
# Further processes, because one alone would have its linear algebra in many threads that wait for each other.
options(mc.cores = 2)
set.seed(12)
root_mean_square <- function(x) sqrt(mean(x^2))
mrtrix <- function(program, data) {
  files <- tempfile(c("before-", "after-"), fileext = ".nii")
  tv_write_nifti(data, files[1], affine = diag(c(2, 2, 2, 1)))
  if (system2(program, c(shQuote(files), "-quiet", "-nthreads", "1")) != 0) stop(program, " failed")
  tv_read_nifti(files[2])$data
}

# Bent fibres with noise of 1/30: its size is found, and no more of it remains than MRtrix leaves (nor than dipy's
# mppca does, which takes minutes).
size <- c(16, 16, 10)
voxel <- arrayInd(seq_len(prod(size)), size)
directions <- rbind(0, tv_even_directions(60))
bend <- atan2(voxel[, 2], voxel[, 1])
along <- tcrossprod(cbind(-sin(bend), cos(bend), 0), directions)^2
clean <- array(1000 * exp(-rep(c(0, rep(1, 60)), each = nrow(voxel)) * (0.3 + 1.4 * along)), c(size, 61))
noise <- function() rnorm(length(clean), 0, 1000 / 30)
noisy <- sqrt((clean + noise())^2 + noise()^2)
found <- tv_denoise(noisy)
stopifnot(abs(stats::median(found$sigma) * 30 / 1000 - 1) < 0.03)
stopifnot(root_mean_square(found$data - clean) < root_mean_square(mrtrix("dwidenoise", noisy) - clean))
# Windows with fewer voxels than volumes, and a step beyond their side, still cover everything.
coarse <- tv_denoise(noisy, radius = 1, step = 9)$data
stopifnot(root_mean_square(coarse - clean) < 0.6 * root_mean_square(noisy - clean))

# A disc scanned with an eighth of its detail: the ripples beside its edge.
fine <- 512
x <- (col(diag(fine)) - 1) / fine - 0.5
y <- (row(diag(fine)) - 1) / fine - 0.5
disc <- 600 * (x^2 + y^2 < 0.1)
low <- c(1:32, fine - 31:0)
scanned <- Mod(stats::fft(stats::fft(disc)[low, low], inverse = TRUE)) / fine^2
places <- seq(1, fine, 8)
truth <- disc[places, places]
even <- Reduce(`&`, lapply(c(-8, 8), function(away) {
  moved <- (places + away - 1) %% fine + 1
  disc[moved, places] == truth & disc[places, moved] == truth
}))
ripples <- function(picture) root_mean_square((picture - truth)[even])
volume <- array(scanned, c(64, 64, 2))
without <- tv_remove_ringing(volume)
judge <- ripples(mrtrix("mrdegibbs", volume)[, , 1])
stopifnot(ripples(without[, , 1]) < 0.75 * ripples(scanned), ripples(without[, , 1]) < 1.05 * judge)
stopifnot(all.equal(tv_remove_ringing(aperm(volume, c(3, 1, 2)), slice = 1), aperm(without, c(3, 1, 2))))

# One volume moved and one slice lost a third of its signal, on a grid whose first axis leads upwards.
series <- tv_read_nifti(existing("difusao.nii.gz"))
turn <- diag(4)
turn[1:2, 1:2] <- c(cos(0.035), sin(0.035), -sin(0.035), cos(0.035))
turn[1:3, 4] <- c(1, -0.5, 0.5)
one <- replace(series, c("data", "volumes"), list(series$data[, , , 30], 1))
series$data[, , , 30] <- tv_resample(one, one, turn)$data
series$data[, , 10, 40] <- series$data[, , 10, 40] * 0.67
table <- tv_read_gradients(series)
affine <- series$affine %*% diag(4)[, c(3, 1, 2, 4)]
path <- tv_write_nifti(aperm(series$data, c(3, 1, 2, 4)), tempfile(fileext = ".nii"), affine = affine)
tv_write_gradients(table$b, table$directions[, c(3, 1, 2)], sub(".nii", "", path, fixed = TRUE), affine)
results <- run_card("dwi-preparo", path, eixo_fatia = "x", gibbs = FALSE)
stopifnot(length(tv_warnings()) == 0)
volumes <- table_named(results, "Volumes")
stopifnot(volumes$Atípico[40] == "sim", which.max(volumes$`Desde o anterior (mm)`) %in% 30:31)
stopifnot(abs(unlist(volumes[30, c("x (mm)", "y (mm)", "z (mm)", "Giro z (°)")]) - c(1, -0.5, 0.5, 2)) < 0.3)
stopifnot(volumes$`Desde o anterior (mm)`[-(30:31)] < 0.2)
lost <- table_named(results, "Perda de sinal por fatia")
stopifnot(lost$Volume[1] == 40, lost$Fatia[1] == 10, lost$Volume %in% c(30, 40))
# The next card finds the table beside the prepared series.
prepared <- file.path(tv_out_dir(), tv_derived_name(path, "preparo"))
stopifnot(run_card("dwi-metricas-dti", prepared)$metrics$`Voxels ajustados` > 5000)

# Noise can't be told from signal any more once somebody has smoothed the series.
smooth <- tv_read_nifti(path)
smooth <- tv_write_nifti(tv_smooth_voxels(smooth$data, c(0.7, 0.7, 0.7)), tempfile(fileext = ".nii"), smooth)
tables <- paste0(sub("nii$", "", path), c("bval", "bvec"))
run_card("dwi-preparo", smooth, arquivo_bval = tables[1], arquivo_bvec = tables[2], gibbs = FALSE)
stopifnot(grepl("já interpolada", tv_warnings()))

# A single slice, and a simulated series without any noise.
dims <- c(24, 24, 1)
along <- rep(seq_len(24) > 12, 24)
b <- rep(c(0, 1000), c(2, 30))
gradients <- rbind(0, 0, tv_even_directions(30))
signals <- rbind(exp(-b * 0.8e-3), exp(-b / 1000 * (0.3 + 1.4 * gradients[, 1]^2)))[1 + along, ]
path <- tv_write_nifti(array(1000 * signals, c(dims, length(b))), tempfile(fileext = ".nii"), affine = diag(4))
tv_write_gradients(b, gradients, sub(".nii", "", path, fixed = TRUE), diag(4))
results <- run_card("dwi-preparo", path)
stopifnot(any(grepl("quase não tem ruído", tv_warnings())), results$metrics[["Maior movimento entre volumes (mm)"]] < 0.01)
