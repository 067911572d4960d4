source("support/run.R")
source("support/python.R")

set.seed(7)
folder <- tempfile("conectividade-")
dir.create(folder)
save <- function(data, name) {
  utils::write.table(format(data, digits = 16), file.path(folder, paste0(name, ".txt")), quote = FALSE,
    row.names = FALSE, col.names = FALSE
  )
}
for (rows in list(list("many", 200), list("few", 15))) {
  data <- matrix(rnorm(rows[[2]] * 20), rows[[2]]) %*% matrix(rnorm(400), 20)
  save(data, rows[[1]])
  shrunk <- tv_shrunk_covariance(data)
  save(rbind(shrunk$covariance, shrunk$shrinkage), paste0(rows[[1]], "-covariance"))
}
for (graph in list(list("joined", 0.2), list("apart", 0.04))) {
  edges <- matrix(runif(900) < graph[[2]], 30)
  edges <- (edges | t(edges)) & !diag(30)
  save(edges + 0, graph[[1]])
  network <- tv_network(edges)
  save(t(unlist(network[c("density", "clustering", "efficiency", "path", "parts")])), paste0(graph[[1]], "-measures"))
  save(as.matrix(network$nodes), paste0(graph[[1]], "-nodes"))
}
differences <- ask_python("connectivity.py", folder)
if (!identical(differences, "compared")) stop("differs: ", paste(differences, collapse = "\n"))

# With rows enough and little noise, the partial correlation is that of what a regression on all others leaves.
data <- matrix(rnorm(4e5), ncol = 4) %*% (diag(4) + 0.3)
rest <- stats::residuals(stats::lm(data[, 1:2] ~ data[, 3:4]))
stopifnot(abs(tv_connectivity(data, "parcial")[1, 2] - stats::cor(rest)[1, 2]) < 0.005)

# Eight regions: 1 and 2 share a slow course; 3 and 4 a fast one; the head's motion runs through all.
count <- 200
time <- seq_len(count) * 2
wave <- function(hertz) sin(2 * pi * hertz * time + runif(1, 0, 6))
slow <- wave(0.03) + wave(0.06)
fast <- wave(0.2)
motion <- cumsum(rnorm(count))
jump <- replace(numeric(count), c(50, 51), 300)
shares <- cbind(slow, slow, fast, fast, 0, 0, 0, 0) + matrix(rnorm(count * 8, 0, 0.3), count)
size <- c(16, 16, 16)
corner <- arrayInd(seq_len(prod(size)), size) > 8
atlas <- array(as.integer(1 + corner %*% c(1, 2, 4)), size)
series <- 1000 + 5 * t(shares)[atlas, ] + rep(motion + jump, each = prod(size)) + rnorm(prod(size) * count, 0, 2)
air <- arrayInd(seq_len(prod(size)), size)
air <- rowSums(air == 1 | air == 16) > 0
series[air, ] <- 0
affine <- rbind(cbind(diag(4, 3), -30), c(0, 0, 0, 1))
paths <- file.path(folder, c("rest.nii", "atlas.nii"))
tv_write_nifti(array(series, c(size, count)), paths[1], list(affine = affine, tr = 2), type = "float32")
# The atlas is finer, and covers the same place.
fine <- tv_resample(tv_as_volume(atlas, affine, "atlas"), tv_grid(tv_as_volume(atlas, affine, "atlas"), 2), method = "vizinho")
tv_write_nifti(fine$data, paths[2], fine, type = "uint8")
writeLines(c("index\tname", "1\tFrontal", "2\tParietal"), file.path(folder, "atlas.tsv"))
table <- file.path(folder, "movimento.tsv")
utils::write.table(
  data.frame(volume = seq_len(count), x = motion, fd = 1, Censurado = as.integer(jump > 0)), table, sep = "\t", row.names = FALSE
)
matrix_of <- function(...) {
  as.matrix(table_named(run_card("fmri-conectividade-funcional", ...), "Valores da matriz de conectividade")[-1])
}
plain <- matrix_of(paths)
clean <- matrix_of(rev(paths), arquivo_movimento = table)
others <- clean[upper.tri(clean)][-1]
stopifnot(colnames(clean)[1:2] == c("Frontal", "Parietal"), plain[5, 6] > 0.5, clean[1, 2] > 0.9, abs(others) < 0.5)
partial <- matrix_of(paths, arquivo_movimento = paste0("\"", table, "\""), tipo = "parcial")
stopifnot(partial[1, 2] > 0.5, abs(partial[upper.tri(partial)][-1]) < 0.2)

# Without an atlas: as many regions as asked for, none of them on both sides of the middle.
results <- run_card("fmri-conectividade-funcional", "tarefa_bold.nii.gz", n_parcelas = 50)
map <- tv_read_nifti(file_named(results, "Mapa das regiões"))$data
sides <- intersect(map[1:16, , ], map[17:32, , ])
stopifnot(sort(unique(c(map))) == 0:50, sides == 0, min(tabulate(map)) > 20)

expect_refusal("Hz não cabe", "fmri-conectividade-funcional", "tarefa_bold.nii.gz", banda_max = 0.2)
expect_refusal("uma linha por volume", "fmri-conectividade-funcional", "tarefa_bold.nii.gz", arquivo_movimento = table)
expect_refusal("não é um atlas", "fmri-conectividade-funcional", c("tarefa_bold.nii.gz", "tarefa_liquor.nii.gz"))
expect_refusal("uma série funcional", "fmri-conectividade-funcional", "cabeca-t1.nii.gz")
