source("support/run.R")

# Volumes with a known transform between them: the example head, cut anew from elsewhere.
head <- tv_read_nifti("../../examples/cabeca-t1.nii.gz")
move <- function(degrees, shift, stretch = diag(3)) {
  turn <- diag(3)
  for (axis in 1:3) {
    angle <- degrees[axis] * pi / 180
    others <- setdiff(1:3, axis)
    turn[, others] <- turn[, others] %*% matrix(c(cos(angle), sin(angle), -sin(angle), cos(angle)), 2)
  }
  rbind(cbind(turn %*% stretch, shift), c(0, 0, 0, 1))
}
# How far from their true places the points of the brain's surface come to lie at most, in mm.
error_of <- function(found, true) {
  sphere <- rbind(t(as.matrix(expand.grid(c(-35, 35), c(-45, 45), c(-40, 40)))), 1)
  max(sqrt(colSums(((found %*% solve(true) - diag(4)) %*% sphere)[1:3, ]^2)))
}

set.seed(8)
inverted <- function(x) ifelse(x < 25, x, 200 - x)
case <- function(name, degrees, shift, limit, stretch = diag(3), kind = "rigido", contrast = inverted,
                 noise = 3, size = c(90, 100, 60), from = c(0, 0, 0)) {
  c(as.list(environment()), list(true = move(degrees, shift, stretch)))
}
cases <- list(
  case("same contrast, far away", c(20, -25, 30), c(35, -20, 25), 0.2, contrast = identity),
  case("other contrast, noise", c(-8, 5, 12), c(5, 9, -7), 0.4, noise = 25),
  case("a slab of 36 mm", c(6, -4, 3), c(-6, 2, 4), 0.4, size = c(90, 100, 12)),
  case("half a head", c(-5, 9, 2), c(3, 6, 1), 0.3, from = c(0, 45, 0)),
  case(
    "another size", c(7, -6, 10), c(-4, 9, 6), 0.5, kind = "afim",
    stretch = matrix(c(1.08, 0.03, 0, 0, 0.93, 0.02, -0.04, 0, 1.05), 3)
  )
)
for (case in cases) {
  # An oblique grid around the place where the head lies now.
  spacing <- c(2.1, 2.1, 3)
  grid <- list(dim = case$size, spacing = spacing, header = head$header)
  grid$affine <- solve(case$true) %*% move(c(9, -12, 4), case$from) %*%
    rbind(cbind(diag(spacing), -spacing * (case$size - 1) / 2), c(0, 0, 0, 1))
  there <- replace(head, "affine", list(solve(case$true) %*% head$affine))
  moving <- tv_resample(there, grid)
  moving$data <- case$contrast(moving$data) + stats::rnorm(length(moving$data), 0, case$noise)
  found <- tv_register(head, moving, case$kind)
  error <- error_of(found$matrix, case$true)
  if (error > case$limit) stop(case$name, ": ", signif(error, 3), " mm away")
}

# A head with its skull and a brain alone, of another size and contrast: neither is blown up to the other's.
second <- tv_read_nifti("../../examples/cabeca-t2.nii.gz")
to_first <- tv_read_transform("../../examples/cabeca-t2-para-t1.json")
true <- move(c(4, -5, 7), c(6, -4, 3), diag(c(1.06, 0.95, 1.04)))
labels <- tv_read_nifti("../../examples/cabeca-rotulos.nii.gz")
second$affine <- solve(true) %*% to_first %*% second$affine
alone <- function(volume, labels) replace(volume, "data", list(volume$data * (labels >= 2)))
second_labels <- tv_resample(replace(labels, "affine", list(solve(true) %*% labels$affine)), second, method = "vizinho")$data
for (pair in list(list(alone(head, labels$data), second), list(head, alone(second, second_labels)))) {
  error <- error_of(tv_register(pair[[1]], pair[[2]], "afim")$matrix, true)
  if (error > 2.5) stop("skull and no skull: ", signif(error, 3), " mm away")
  stopifnot(grepl("mostra a cabeça com o crânio", tv_warnings()))
}

# A ball fits however it is turned, and the result says so first.
ball <- function(values, mm) {
  size <- round(210 / mm)
  away <- sqrt(rowSums((as.matrix(expand.grid(1:size, 1:size, 1:size)) - (size + 1) / 2)^2)) * mm
  data <- array(values[findInterval(away, c(65, 69, 77, 86)) + 1], rep(size, 3))
  data <- data + stats::rnorm(length(data), 0, 3) * (data > 0)
  affine <- rbind(cbind(diag(mm, 3), -mm * (size - 1) / 2), c(0, 0, 0, 1))
  tv_read_nifti(tv_write_nifti(data, tempfile(fileext = ".nii"), affine = affine))
}
tv_register(ball(c(110, 25, 10, 170, 0), 3), ball(c(90, 0, 0, 0, 0), 3.7), "afim")
stopifnot(any(grepl("podem estar mal alinhados", tv_warnings())))

# The card, and the transform that it leaves for others.
results <- run_card("registro-rigido", c("cabeca-t1.nii.gz", "cabeca-t2.nii.gz"))
paths <- vapply(Filter(function(artifact) artifact$type == "file", results$artifacts), `[[`, "", "path")
true <- tv_read_transform("../../examples/cabeca-t2-para-t1.json")
stopifnot(basename(paths) == c("transformacao-rigida.json", "cabeca-t2-alinhado.nii.gz"))
stopifnot(error_of(tv_read_transform(paths[1]), true) < 0.3)
aligned <- tv_read_nifti(paths[2])
tv_same_grid(list(head, aligned))
expected <- tv_resample(tv_read_nifti("../../examples/cabeca-t2.nii.gz"), head, true)$data
stopifnot(stats::cor(c(aligned$data), c(expected)) > 0.999)

written <- function(data) tv_write_nifti(data, tempfile(fileext = ".nii"), affine = diag(c(4, 4, 4, 1)))
noise <- written(array(stats::rnorm(40^3, 100, 10), c(40, 40, 40)))
expect_refusal("não parecem mostrar a mesma região", "registro-rigido", c("cabeca-t1.nii.gz", noise))
expect_refusal("mesmo valor", "registro-afim", c("cabeca-t1.nii.gz", written(array(7L, c(9, 9, 9)))))
expect_refusal("menos de 4 cortes", "registro-rigido", c(written(array(1:81, c(9, 9, 1))), noise))
