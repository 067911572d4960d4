source("support/run.R")
head <- normalizePath("../../examples/cabeca-camadas.nii.gz")
example <- normalizePath("../../examples/fonte/sinal.json")
measure <- function(files = c(head, example), ...) run_card("cabeca-individual-lsmac", files, ...)
place_of <- function(results) tv_listed_numbers(gsub(",", ";", gsub("\u2212", "-", results$metrics$`Pico da fonte (mm)`)))
apart <- function(a, b) sqrt(sum((a - b)^2))

# Labels of concentric spheres give back their thicknesses, and nearly the gain of the plain model, wherever the head lies.
centre <- c(4, -12, 20)
radii <- c(70, 73, 79, 86)
size <- c(181, 181, 181)
affine <- rbind(cbind(diag(3), centre - 90), c(0, 0, 0, 1))
away <- sqrt(outer(outer((0:180 - 90)^2, (0:180 - 90)^2, "+"), (0:180 - 90)^2, "+"))
ball <- tv_as_volume(array(c(1, 2, 3, 4, 0)[findInterval(away, radii) + 1], size), affine, "esferas.nii.gz")
names <- tv_read_signal(example, data = FALSE)$channels$label
electrodes <- sweep(86 / 95 * tv_standard_positions(names), 2, centre, "+")
layers <- tv_head_layers(ball, 1:4, centre, electrodes)
stopifnot(
  max(abs(sweep(layers$thickness, 2, c(3, 6, 7)))) < 1, max(abs(colMeans(layers$thickness) - c(3, 6, 7))) < 0.2,
  max(abs(layers$beyond)) < 0.8, !any(layers$thin)
)
conductivities <- c(0.33, 1.79, 0.0042, 0.33)
grid <- tv_ball_grid(centre, 65, 15)
gain_of <- function(radii, centres = centre) tv_sphere_gain(tv_sphere_model(electrodes, centres, radii, conductivities), grid)
plain <- gain_of(radii)
each <- gain_of(matrix(radii, 32, 4, byrow = TRUE), matrix(centre, 32, 3, byrow = TRUE))
measured <- gain_of(86 - cbind(rowSums(layers$thickness), rowSums(layers$thickness[, 2:3]), layers$thickness[, 3], 0))
stopifnot(max(abs(each - plain)) < 1e-9 * max(abs(plain)), stats::cor(as.vector(measured), as.vector(plain)) > 0.99)

# A hole in the skull takes the least thickness, and so does a fluid that no label marks.
holed <- ball
top <- electrodes["Cz", ] - centre + 91
holed$data[top[1] + -8:8, top[2] + -8:8, 150:181][holed$data[top[1] + -8:8, top[2] + -8:8, 150:181] == 3] <- 4
holed <- tv_head_layers(holed, c(1, 0, 3, 4), centre, electrodes, 1.5)
stopifnot(which(holed$thin[, "cranio"]) == match("Cz", names), holed$thickness["Cz", "cranio"] == 1.5, holed$thin[, "liquor"])

# The example's dipole, and what the bench reads.
found <- measure(janela_inicio = 0.82, janela_fim = 1, base_fim = 0.78)
about <- tv_read_json(file.path(tv_out_dir(), "superficie-fonte", "serie-fonte.json"))
mesh <- tv_read_mesh(file.path(tv_out_dir(), "superficie-fonte", "malha.json"))
stopifnot(
  apart(place_of(found), c(-35, -15, 45)) < 15, abs(about$instante_pico - 0.9) < 0.01, nrow(mesh$vertices) == about$n_pos,
  # The brain of this head, not a sphere.
  max(abs(apply(abs(mesh$vertices), 2, max) - c(61, 79, 69))) < 3, !about$molde, abs(found$metrics$`Espessura do crânio (mm)` - 6) < 0.5
)
map <- tv_read_nifti(file_named(found, "Mapa da fonte em volume"))
labels <- tv_read_nifti(head)
stopifnot(identical(map$dim, labels$dim), all(map$data[labels$data != 1] == 0))

# The positive control: little noise, little error. It needs places, not a recording, and knows the nose from an electrode.
table <- tempfile(fileext = ".tsv")
places <- tv_read_signal(example, data = FALSE)$channels
marked <- rbind(
  data.frame(nome = "Nasion", x = 0, y = 88, z = -28, papel = "nasio"),
  data.frame(nome = places$label, places[c("x", "y", "z")], papel = "eletrodo")
)
utils::write.table(marked, table, sep = "\t", row.names = FALSE, quote = FALSE)
control <- function(...) measure(head, modo = "simulacao", posicoes_eletrodos = table, espacamento_mm = 10, gravar_superficie = FALSE, ...)
clear <- control(simulacao_posicao = "30, 20, 40", simulacao_snr = 1000)
stopifnot(
  apart(place_of(clear), c(30, 20, 40)) < 1, clear$metrics$`Erro de localização (mm)` < 1,
  nrow(table_named(clear, "Camadas sob cada eletrodo")) == 32
)
stopifnot(control(simulacao_posicao = "30, 20, 40", simulacao_snr = 1)$metrics$`Erro de localização (mm)` > 5)

# Two regions whose 10 Hz rhythms swell together, each with a phase of its own, and two that go their own ways.
set.seed(3)
rate <- 100
time <- seq_len(60 * rate) / rate
swell <- function() 1 + 0.9 * drop(scale(tv_apply_filter(tv_design_filter(rate, high = 0.5), rnorm(length(time))))) / 2
shared <- swell()
waves <- vapply(list(shared, shared, swell(), swell()), function(size) {
  size * sin(2 * pi * 10 * time + cumsum(rnorm(length(time), 0, 0.15)))
}, time)
sources <- rbind(c(-35, 35, 35), c(35, -40, 35), c(-35, -40, 35), c(35, 35, 35))
sphere <- tv_head(places)
model <- tv_sphere_model(as.matrix(places[c("x", "y", "z")]), sphere$centre, sphere$radius * c(0.87, 0.92, 1), c(0.33, 0.0042, 0.33))
gain <- tv_sphere_gain(model, sources)
data <- 30 * waves %*% t(gain[, 1:4] + gain[, 9:12]) + rnorm(length(time) * 32, 0, 0.3)
colnames(data) <- places$label
rhythms <- as_recording(data, rate)
world <- (cbind(arrayInd(seq_along(labels$data), labels$dim) - 1, 1) %*% t(labels$affine))[, 1:3]
quarters <- array(ifelse(labels$data == 1, 1 + (world[, 1] > 0) + 2 * (world[, 2] > 0), 0), labels$dim)
atlas <- tv_write_nifti(quarters, tempfile(fileext = ".nii.gz"), labels)
linked <- measure(c(head, rhythms, atlas), conectividade = TRUE, posicoes_eletrodos = table, espacamento_mm = 12, gravar_superficie = FALSE)
pairs <- table_named(linked, "Pares de regiões")
stopifnot(setequal(unlist(pairs[1, 1:2]), c("2", "3")), pairs$`Correlação`[1] > 0.6, abs(pairs$`Correlação`[-1]) < 0.4)

# The mixing gives what the published steps give one by one.
kernel <- matrix(rnorm(60 * 8), 60)
white <- matrix(rnorm(400 * 8), 400) %*% (diag(8) + 0.3)
region <- rep(1:4, each = 5)
own <- vapply(1:4, function(number) {
  parts <- svd(white %*% t(kernel[rep(region, 3) == number, ]), 1, 0)
  parts$u[, 1] * parts$d[1]
}, numeric(400))
size <- rep(1, 4)
for (i in 1:500) {
  parts <- svd(own %*% diag(size))
  straight <- parts$u %*% t(parts$v)
  size <- colSums(own * straight)
}
mixed <- white %*% tv_region_mixing(white, kernel, region)
stopifnot(max(abs(abs(mixed) - abs(straight %*% diag(size)))) < 1e-4 * max(abs(mixed)))

refuses <- function(pattern, files, ...) expect_refusal(pattern, "cabeca-individual-lsmac", files, ...)
refuses("volume não tem o rótulo 9, do crânio", c(head, example), rotulo_cranio = 9)
refuses("Falta o registro", head)
refuses("Os eletrodos não ficam sobre esta cabeça", c(head, example), posicoes_eletrodos = local({
  moved <- tempfile(fileext = ".tsv")
  utils::write.table(transform(places[c("label", "x", "y", "z")], z = z + 60), moved, sep = "\t", row.names = FALSE, quote = FALSE)
  moved
}))
refuses("precisa de um atlas", c(head, example), conectividade = TRUE)
