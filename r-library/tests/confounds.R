source("support/run.R")
source("support/python.R")

set.seed(6)
count <- 120
folder <- tempfile("confundidores-")
dir.create(folder)
save <- function(data, name) {
  utils::write.table(format(data, digits = 16), file.path(folder, paste0(name, ".txt")), quote = FALSE,
    row.names = FALSE, col.names = FALSE
  )
}
data <- 500 + matrix(rnorm(count * 4), count) %*% matrix(rnorm(4 * 30, 0, 3), 4) + rnorm(count * 30)
motion <- apply(matrix(rnorm(count * 6, 0, 0.1), count), 2, cumsum)
colnames(motion) <- tv_motion_names()
columns <- cbind(tv_trend(count, 1), tv_expand_motion(motion, 24))
censored <- (seq_len(count) - 1) %% 11 == 5
save(data, "data")
save(columns, "columns")
shared <- tv_shared_courses(data, 4)
save(shared$courses, "components")
save(shared$explained, "explained")
band <- tv_without_confounds(data, columns, tr = 2, band = c(0.01, 0.1))
save(band$data, "band")
rest <- tv_without_confounds(data, columns, censored)
save(rest$data, "censored")
# What is left at a censored volume lies between its neighbours, however the head jerked there.
stopifnot(abs(tv_bridge(rest$data, censored) - rest$data) < 1e-9)
save(t(c(band$left, rest$left)), "left")
differences <- ask_python("confounds.py", folder)
if (!identical(differences, "compared")) stop("differs from NumPy: ", paste(differences, collapse = ", "))

# The motion, what it was one volume before, and the squares of both.
expanded <- tv_expand_motion(motion)
stopifnot(expanded[-1, 7:12] == motion[-count, ], expanded[, 13:24] == expanded[, 1:12]^2)

# Volumes far from the series' level, with and without its mean signal: what comes from the brain is not among them.
count <- 150
noise <- matrix(rnorm(count * 300, 0, 10), count) + seq(-8, 8, length.out = count)
blocks <- tv_response_columns(data.frame(onset = seq(10, 280, 45), duration = 15, weight = 1), seq_len(count) * 2, "dupla_gama", 0.1)
levels <- list(
  list(0, 0), list(0.1, 1), list(c(0.35, 0.08, 0.02), 1:3), list(-0.5, 150), list(0.03, 70), list(rep(0.1, 4), 70:73),
  # A task that the whole brain answers with 3 %, and an area with 10 %.
  list(0.03 * blocks, seq_len(count)), list(0.1 * outer(drop(blocks), 1:300 <= 100), seq_len(count))
)
for (i in seq_along(levels)) {
  change <- matrix(0, count, 300)
  change[levels[[i]][[2]], ] <- levels[[i]][[1]]
  series <- (1000 + noise) * (1 + change)
  odd <- if (i %in% c(1, 7, 8)) integer(0) else levels[[i]][[2]]
  for (data in list(series, sweep(series, 2, colMeans(series)))) stopifnot(identical(which(tv_odd_volumes(data)), as.integer(odd)))
}

# The card, with the jerks censored: nothing of the confounds is left in the volumes that count.
movement <- tv_read_table(existing("tarefa_movimento.tsv"))
jerks <- c(54:57, 67:72)
movement$Censurado <- as.integer(seq_len(80) %in% jerks)
movement$framewise_displacement <- c(NA, rep(0.1, 79))
table <- tempfile(fileext = ".tsv")
utils::write.table(movement, table, sep = "\t", row.names = FALSE, na = "n/a")
masks <- c("tarefa_liquor.nii.gz", "tarefa_branca.nii.gz")
clean <- function(masks, ...) {
  run_card("fmri-confundidores", c(masks[1], "tarefa_bold.nii.gz", table, masks[-1]), limiar_prob = 0.5, erosao = 0, ...)
}
saved <- function(results) {
  tv_read_nifti(file_named(results, "Série sem confundidores"))
}
results <- clean(masks, filtrar = FALSE, receita = "24p_acompcor_global", remover_censurados = TRUE)
series <- saved(results)
used <- as.matrix(table_named(results, "Confundidores por volume"))
stopifnot(
  series$volumes == 70, used[, "volume"] == setdiff(1:80, jerks), tv_lacks_volumes(series), ncol(used) == 1 + 2 + 24 + 10 + 1 + 1,
  results$metrics[["Graus de liberdade restantes"]] == 70 - 37
)
voxels <- matrix(series$data, ncol = 70)
voxels <- voxels[rowSums(abs(voxels)) > 0, ]
stopifnot(nrow(voxels) > 10000, abs(stats::cor(t(voxels[1:2000, ]), used[, 4:38])) < 1e-3)

# The motion as SPM and FSL write it, without names: no volume is taken for them.
numbers <- as.matrix(movement[tv_motion_names()])
for (extension in c(".txt", ".par")) {
  bare <- tempfile(fileext = extension)
  order <- if (extension == ".par") c(4:6, 1:3) else 1:6
  writeLines(apply(formatC(numbers[, order], format = "e"), 1, paste, collapse = "  "), bare)
  results <- run_card("fmri-confundidores", c("tarefa_bold.nii.gz", bare), receita = "6p", filtrar = FALSE, salvar = FALSE)
  found <- as.matrix(table_named(results, "Confundidores por volume")[tv_motion_names()])
  stopifnot(dim(found) == c(80, 6), abs(found - numbers) < 1e-3)
}

# The connectivity card finds the brain in what is left, though it has no brightness any more.
network <- run_card("fmri-conectividade-funcional", series$path, n_parcelas = 30)
map <- tv_read_nifti(file_named(network, "Mapa das regiões"))
stopifnot(sum(map$data > 0) == nrow(voxels))

# What the cleaning spent stays spent.
results <- clean(masks, receita = "6p")
left <- results$metrics[["Graus de liberdade restantes"]]
network <- run_card("fmri-conectividade-funcional", file_named(results, "Série sem confundidores"), n_parcelas = 30)
stopifnot(network$metrics[["Graus de liberdade"]] == left)

# Masks are told apart by their names or by their places, also when they lie on a finer grid.
head <- tv_read_nifti(existing("cabeca-rotulos.nii.gz"))
fine <- file.path(tempdir(), c("um.nii.gz", "dois.nii.gz"))
for (i in 1:2) tv_write_nifti((head$data == c(4, 3)[i]) + 0L, fine[i], head, type = "uint8")
voxels_of <- function(results) unlist(results$metrics[c("Voxels de liquor", "Voxels de substância branca")])
few <- voxels_of(clean(fine, filtrar = FALSE, receita = "acompcor", papel_mascaras = "segundo_lcr"))
swapped <- voxels_of(clean(fine, filtrar = FALSE, receita = "acompcor", papel_mascaras = "segundo_sb"))
stopifnot(few[1] < 100, few[2] > 5000, swapped == rev(few))

expect_refusal("não dizem qual máscara", "fmri-confundidores", c("tarefa_bold.nii.gz", table, fine))
expect_refusal("duas máscaras", "fmri-confundidores", c("tarefa_bold.nii.gz", table))
expect_refusal("precisa da tabela", "fmri-confundidores", c("tarefa_bold.nii.gz", masks))
expect_refusal("Sobrariam só", "fmri-confundidores", c("tarefa_bold.nii.gz", table, masks), limiar_prob = 0.5, erosao = 0)
expect_refusal("restam 0 voxels", "fmri-confundidores", c("tarefa_bold.nii.gz", table, masks))
expect_refusal("Hz não cabe", "fmri-confundidores", c("tarefa_bold.nii.gz", table), receita = "6p", banda_max = 0.2)
