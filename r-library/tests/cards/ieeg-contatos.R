source("support/run.R")

# Metal in tissue, as a scanner blurs it: places in mm of the world, x, y and z in a row each.
affine <- rbind(cbind(diag(c(-0.6, 0.6, 1)), c(45, -50, -40)), c(0, 0, 0, 1))
size <- c(150, 165, 80)
add_metal <- function(ct, places, amount, blur) {
  for (row in seq_len(nrow(places))) {
    middle <- drop(solve(affine) %*% c(places[row, ], 1))[1:3] + 1
    spans <- lapply(1:3, function(axis) seq(max(1, floor(middle[axis] - 7)), min(size[axis], ceiling(middle[axis] + 7))))
    near <- as.matrix(expand.grid(spans))
    apart <- (t(near) - middle) * c(0.6, 0.6, 1)
    ct[near] <- ct[near] + amount * exp(-colSums(apart^2) / (2 * blur^2))
  }
  ct
}
line <- function(tip, towards, count, step = 3.5) {
  t(tip + outer(towards / sqrt(sum(towards^2)), step * (seq_len(count) - 1)))
}
written_ct <- function(ct, ...) {
  values <- array(as.integer(round(pmin(ct, 3071))), size)
  tv_write_nifti(values, tempfile("tc-", fileext = ".nii.gz"), affine = affine, type = "int16", ...)
}
ball <- function(radius) {
  places <- arrayInd(seq_len(prod(size)), size) - 1
  places <- (cbind(places, 1) %*% t(affine))[, 1:3]
  array(ifelse(rowSums(places^2) < radius^2, 40, -1000), size)
}
saved_table <- function(results) {
  tv_read_table(file_named(results, "Contatos para revisar"))
}

# Six electrodes, deep end first; the second is blurred so much that its contacts touch, and the third bends. Besides them a
# clip, a plate and a bolt.
bent <- line(c(5, 20, -5), c(1, 0.5, 0), 9)
bent[, 3] <- bent[, 3] + 0.02 * (seq_len(9) - 5)^2
shafts <- list(
  line(c(6, -10, -12), c(1, 0.05, 0.1), 11), line(c(-5, -25, 0), c(-1, 0, 0.2), 10), bent,
  line(c(-6, 12, 5), c(-1, 0.4, 0.1), 9), line(c(8, -30, 10), c(1, 0.3, 0.4), 8), line(c(-4, 0, 18), c(-0.9, 0.1, 0.1), 12)
)
ct <- ball(48)
for (i in seq_along(shafts)) ct <- add_metal(ct, shafts[[i]], if (i == 2) 7000 else 6000, if (i == 2) 1.2 else 0.8)
ct <- add_metal(ct, line(c(0, 35, 20), c(0, 0.3, -1), 9, 1), 4000, 0.8)
plate <- as.matrix(expand.grid(seq(-30, -16), -40, seq(-20, -6)))
ct <- add_metal(ct, plate, 2500, 0.7)
bolt <- as.matrix(expand.grid(seq(30, 42), 32:38, -31:-25))
ct <- add_metal(ct, bolt[(bolt[, 2] - 35)^2 + (bolt[, 3] + 28)^2 <= 10, ], 2500, 0.8)
path <- written_ct(ct)

results <- run_card("ieeg-contatos", path)
table <- saved_table(results)
truth <- do.call(rbind, shafts[order(-vapply(shafts, nrow, 0L))])
places <- function(table) as.matrix(table[c("x_mm", "y_mm", "z_mm")])
# Contact 1 is the deepest, as it is in the truth.
stopifnot(
  table$nome == paste0(rep(LETTERS[1:6], c(12, 11, 10, 9, 9, 8)), sequence(c(12, 11, 10, 9, 9, 8))),
  table$revisar == "nao", nrow(table_named(results, "Metal isolado")) == 3,
  table_named(results, "Derivações bipolares")$Eletrodo == rep(LETTERS[1:6], c(11, 10, 9, 8, 8, 7))
)
same_place <- function(found, truth) {
  # The two electrodes of nine contacts may stand in either order.
  nearest <- apply(found, 1, function(place) which.min(colSums((t(truth) - place)^2)))
  stopifnot(!anyDuplicated(nearest), sqrt(rowSums((found - truth[nearest, ])^2)) < 0.5)
  nearest
}
nearest <- same_place(places(table), truth)
stopifnot(diff(nearest)[table$numero[-1] > 1] == 1)

# Every contact has a ball with its row's number on the map, on the CT's grid.
map <- tv_read_nifti(file_named(results, "Mapa dos contatos"))
at <- round((cbind(places(table), 1) %*% t(solve(map$affine)))[, 1:3]) + 1
stopifnot(map$data[at] == seq_len(nrow(table)), identical(map$dim[1:3], size + 0))

# Labels in a space of their own, with names as FreeSurfer writes them; pairs that are asked for.
moved <- diag(4)
moved[1:3, 4] <- c(4, -6, 2)
transform <- tempfile(fileext = ".json")
writeLines(tv_to_json(list(tipo = "rigida", matriz_4x4 = lapply(1:4, function(row) moved[row, ]))), transform)
labels <- array(rep(rep(c(17L, 53L), each = 75), length.out = prod(size)), size)
atlas <- tv_write_nifti(labels, tempfile("rotulos-", fileext = ".nii.gz"), affine = solve(moved) %*% affine)
colours <- tempfile(fileext = ".txt")
writeLines(c("# No. Label R G B A", "17  Left-Hippocampus  220 216 20 0", "53  Right-Hippocampus  220 216 20 0"), colours)
results <- run_card(
  "ieeg-contatos", c(path, atlas, colours), transformacao = transform, sentido_transformacao = "rotulos_para_tc", nomes_eletrodos = "LA, RB",
  pares_bipolares = "la1-LA2, LA1-LA3, LA1-RB1, LA1-X9, LA1"
)
table <- saved_table(results)
stopifnot(
  table$regiao == ifelse(table$x_mm > 0, "Left-Hippocampus", "Right-Hippocampus") | table$fracao_rotulo < 1,
  unique(table$eletrodo) == c("LA", "RB", "A", "B", "C", "D"),
  table_named(results, "Derivações bipolares")[["Situação"]] == rep(c("aceito", "recusado"), 2:3)
)

# The names in the transform tell which of the two is the CT; a direction that contradicts them is told.
regions <- function(matrix, ends, ...) {
  writeLines(tv_to_json(c(ends, list(matriz_4x4 = lapply(1:4, function(row) matrix[row, ])))), transform)
  results <- run_card("ieeg-contatos", c(path, atlas, colours), transformacao = transform, ...)
  list(found = saved_table(results)$regiao, told = tv_warnings()[1])
}
ct_moves <- list(movel = basename(path), referencia = "t1.nii.gz")
right <- regions(solve(moved), ct_moves)
stopifnot(
  right$found == table$regiao, identical(regions(moved, list(movel = "t1.nii.gz", referencia = basename(path)))$found, right$found),
  identical(regions(solve(moved), NULL)$found, right$found),
  grepl("a TC é o volume móvel", regions(solve(moved), ct_moves, sentido_transformacao = "rotulos_para_tc")$told)
)

# Two electrodes that cross: each goes straight on.
crossing <- list(line(c(-18, -6, 0), c(3, 1, 0), 12), line(c(-17, 7, 2.2), c(3, -1, 0), 12))
ct <- ball(48)
for (each in crossing) ct <- add_metal(ct, each, 6000, 0.8)
table <- saved_table(run_card("ieeg-contatos", written_ct(ct), espacamento_mm = 3.5))
stopifnot(table(table$eletrodo) == 12)

# A head with a skull. Two electrodes meet at the midline, the fifth contact of another left no trace, a fourth is spaced otherwise,
# and staples close the skin.
skull <- ball(48)
skull[ball(45) > 0 & ball(41) < 0] <- 1000
electrodes <- list(
  line(c(3.5, 5, 0), c(1, 0, 0), 10), line(c(-3.5, 5, 0), c(-1, 0, 0), 10), line(c(-5, -15, 8), c(-1, -0.2, 0.2), 9)[-5, ],
  line(c(4, -18, -10), c(1, 0, 0), 4, 9)
)
angles <- (0:5) * 7.5 / 49
staples <- cbind(49 * sin(angles), 49 * cos(angles) * sin(0.9), 49 * cos(angles) * cos(0.9))
ct <- skull
for (each in c(electrodes, list(staples))) ct <- add_metal(ct, each, 6000, 0.8)
results <- run_card("ieeg-contatos", written_ct(ct))
table <- saved_table(results)
stopifnot(
  table(table$eletrodo) == c(10, 10, 8, 4), table$numero[table$eletrodo == "C"] == c(1:4, 6:9), abs(table$x_mm[table$numero == 1]) < 6,
  !"C4-C6" %in% table_named(results, "Derivações bipolares")$Par, table_named(results, "Metal isolado")$Motivo == "fora do crânio",
  which(table$revisar == "sim") == 25
)
# Brighter metal runs together, and the distance that nothing tells is asked for.
ct <- skull
for (each in electrodes[1:3]) ct <- add_metal(ct, each, 9000, 1.2)
expect_refusal("poucos contatos isolados|metal de contatos vizinhos se juntou", "ieeg-contatos", written_ct(ct))
table <- saved_table(run_card("ieeg-contatos", written_ct(ct), espacamento_mm = 3.5))
stopifnot(table(table$eletrodo) == c(10, 10, 8))

expect_refusal("chega ao limiar", "ieeg-contatos", written_ct(ball(48)))
expect_refusal("ordem dos arquivos", "ieeg-contatos", c(colours, path))
expect_refusal("hífen", "ieeg-contatos", path, nomes_eletrodos = "A-1")
expect_refusal("parece uma imagem", "ieeg-contatos", c(path, "cabeca-t1.nii.gz"))
few <- written_ct(add_metal(ball(48), line(c(0, 0, 0), c(1, 0, 0), 3), 6000, 0.8))
expect_refusal("poucos contatos isolados", "ieeg-contatos", few)
expect_refusal("Nenhum grupo de contatos em linha", "ieeg-contatos", few, espacamento_mm = 3.5)
