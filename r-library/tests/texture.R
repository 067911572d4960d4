source("support/run.R")
source("support/python.R")

# Neighbours in a slice, as scikit-image counts them.
set.seed(9)
slice <- array(sample(0:6, 17 * 12, TRUE), c(17, 12, 1))
path <- tv_write_nifti(slice, tempfile(fileext = ".nii"), affine = diag(4))
shifts <- list(
  `1,0` = c(1, 0, 0), `1,45` = c(1, 1, 0), `1,90` = c(0, 1, 0), `1,135` = c(-1, 1, 0), `3,0` = c(3, 0, 0)
)
judge <- strsplit(ask_python("texture.py", path, 6, names(shifts)), " ")
stopifnot(lengths(judge) == 36, length(judge) == 5)
for (i in 1:5) stopifnot(as.vector(tv_cooccurrences(slice, shifts[[i]])) == as.numeric(judge[[i]]))

# Neighbours and runs in space, counted one by one: a run ends where the level changes or the region does.
levels <- array(sample(c(0, 1, 1, 2, 2, 4), 80, TRUE), c(5, 4, 4))
at <- function(place) if (all(place >= 1 & place <= dim(levels))) levels[rbind(place)] else 0
for (shift in list(c(1, 0, 0), c(0, 1, -1), c(-1, 1, 1), c(1, 1, 1))) {
  pairs <- matrix(0, 4, 4)
  runs <- matrix(0, 4, 5)
  for (i in which(levels > 0)) {
    place <- drop(arrayInd(i, dim(levels)))
    own <- at(place)
    beside <- at(place + shift)
    if (beside > 0) {
      pairs[own, beside] <- pairs[own, beside] + 1
      pairs[beside, own] <- pairs[beside, own] + 1
    }
    if (at(place - shift) == own) next
    length <- 1
    while (at(place + length * shift) == own) length <- length + 1
    runs[own, length] <- runs[own, length] + 1
  }
  found <- tv_runs(levels, shift)
  stopifnot(
    tv_cooccurrences(levels, shift) == pairs, nrow(found) == sum(runs > 0),
    runs[cbind(found$level, found$length)] == found$n
  )
}

# The card gives the standard's published values, for its phantom in a file too.
phantom <- read.csv("../lib/data/ibsi-phantom-voxels.csv")
volume <- array(0L, c(5, 4, 4))
volume[as.matrix(phantom[c("x", "y", "z")])] <- phantom$value
inside <- replace(volume, as.matrix(phantom[c("x", "y", "z")]), phantom$inside)
files <- vapply(list(volume, inside), function(data) {
  tv_write_nifti(data, tempfile(fileext = ".nii"), affine = diag(c(2, 2, 2, 1)))
}, "")
extracted <- function(...) {
  results <- run_card("atributos-radiomicos", files, ...)
  stopifnot(results$metrics[["Valores da IBSI reproduzidos"]] == 122)
  table_named(results, "Atributos radiômicos")
}
features <- extracted(discretizacao = "nenhuma")
judge <- read.csv("../lib/data/ibsi-phantom.csv")
stopifnot(signif(features$Valor[1:19], 3) == judge$value[1:19])
merged <- features$Valor[features$Agregação == "3D, direções reunidas"]
stopifnot(signif(merged, 3) == judge$value[judge$aggregation == "3D, merged"])

# Its levels 1, 3, 4 and 6 come out of each discretisation again: the maximum belongs to the last of six, and a
# fixed width counts from where it is told to.
same <- list(
  list(discretizacao = "fbn", n_niveis = 6), list(discretizacao = "fbs", largura_bin = 1, minimo_fbs = "1"),
  list(discretizacao = "nenhuma", reamostragem = "isotropica", voxel_alvo = 2)
)
texture <- grepl("^3D", features$Agregação)
for (case in same) expect_near(do.call(extracted, case)$Valor[texture] + 1, features$Valor[texture] + 1, 1e-9)
higher <- extracted(discretizacao = "fbs", largura_bin = 1, minimo_fbs = "0")
average <- which(features$`Código IBSI` == "60VM")[1:2]
expect_near(higher$Valor[average], features$Valor[average] + 1)

# Without the reference values it works all the same, and says so.
folder <- Sys.getenv("TV_LIB_DIR")
Sys.setenv(TV_LIB_DIR = tempdir())
alone <- run_card("atributos-radiomicos", files, discretizacao = "nenhuma")
Sys.setenv(TV_LIB_DIR = folder)
said <- text_named(alone)
stopifnot(grepl("não verificado aqui", said), identical(table_named(alone, "Atributos radiômicos"), features))

refuse <- function(pattern, files, ...) expect_refusal(pattern, "atributos-radiomicos", files, ...)
refuse("abaixo do início do primeiro nível", files, discretizacao = "fbs", minimo_fbs = "2")
refuse("demais para a textura", "cabeca-t1.nii.gz", discretizacao = "fbs", largura_bin = 0.01)
refuse("inteiros ou não", files, discretizacao = "nenhuma", reamostragem = "isotropica", voxel_alvo = 1.3)
# A region in a single slice has texture too.
flat <- tv_write_nifti(
  inside * (slice.index(inside, 3) == 2), tempfile(fileext = ".nii"), affine = diag(c(2, 2, 2, 1))
)
thin <- table_named(run_card("atributos-radiomicos", c(files[1], flat)), "Atributos radiômicos")$Valor
stopifnot(length(thin) == 147, is.finite(thin))

refuse("mesmo valor", files[c(2, 2)])
refuse("grades diferentes", c("cabeca-t2.nii.gz", "cabeca-rotulos.nii.gz"))
