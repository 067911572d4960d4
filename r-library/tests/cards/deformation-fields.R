source("support/run.R")
source("support/python.R")

apply_field <- function(files, ...) run_card("aplicar-campo-deformacao", files, arquivo_campo = direct, ...)

# A scan that lies turned and smaller, a reference, and a field on the reference's grid that bends it by some mm.
set.seed(6)
turn <- qr.Q(qr(matrix(c(9, 1, -1, -2, 8, 1, 1, -1, 9), 3)))
turn <- turn %*% diag(sign(diag(turn)))
grid <- function(size, spacing, turn = diag(3)) {
  axes <- turn %*% diag(spacing)
  list(
    dim = size, spacing = spacing,
    affine = rbind(cbind(axes, c(4, -6, 9) - axes %*% ((size - 1) / 2)), c(0, 0, 0, 1))
  )
}
reference <- grid(c(34, 30, 28), c(3, 3.5, 4))
scan <- grid(c(40, 36, 30), c(2, 2.5, 3), turn)
matrix <- rbind(cbind(solve(turn) * 1.25, c(3, -2, 1)), c(0, 0, 0, 1))
noise <- replace(reference, "data", list(array(rnorm(3 * prod(reference$dim)), c(reference$dim, 3))))
field <- tv_smooth(noise, 30)
field$data <- field$data * 7 / max(abs(field$data))
inverse <- tv_invert_field(field)

folder <- tempfile("campo deformação ")
dir.create(folder)
write <- function(data, name, grid) tv_write_nifti(data, file.path(folder, name), affine = grid$affine)
direct <- write(field$data, "campo-direto.nii.gz", reference)
back <- write(inverse$data, "campo-inverso.nii.gz", reference)
record <- file.path(folder, "campo-deformacao.json")
rows <- lapply(1:4, function(row) matrix[row, ])
writeLines(tv_to_json(list(
  tipo = "deformacao", campo_direto = basename(direct), campo_inverso = basename(back), matriz_4x4 = rows
)), record)
affine <- file.path(folder, "transformacao-afim.json")
writeLines(tv_to_json(list(matriz_4x4 = lapply(1:4, function(row) solve(matrix)[row, ]))), affine)

image <- write(array(rnorm(prod(scan$dim)), scan$dim), "exame.nii.gz", scan)
atlas <- write(array(rep(1:7, each = 4080), reference$dim), "atlas.nii.gz", reference)

# scipy reads the same places, there and back.
cases <- list(
  list(image, atlas, direct, "para_referencia", "trilinear"),
  list(atlas, image, back, "para_movel", "vizinho")
)
for (case in cases) {
  results <- run_card(
    "aplicar-campo-deformacao", unlist(case[1:2]), arquivo_campo = case[[3]], ficha_campo = record, sentido = case[[4]]
  )
  judged <- ask_python(
    "cards/deformation-fields.py", case[[1]], case[[2]], case[[3]], record, case[[4]], case[[5]],
    file_named(results, "Volume transformado")
  )
  judged <- as.numeric(strsplit(judged, " ")[[1]])
  stopifnot(judged[1] < 1e-4, judged[2] > 0.3, judged[2] < 1)
}

# Modulation keeps the amount of tissue, which the affine part changes too: here it doubles all volumes. The other
# form of the affine part, inverted, says the same.
places <- t(as.matrix(expand.grid(lapply(scan$dim, seq_len)))) - (scan$dim + 1) / 2
blob <- exp(-colSums((places * scan$spacing / 12)^2))
density <- write(array(blob, scan$dim), "densidade.nii.gz", scan)
modulated <- apply_field(density, arquivo_afim = affine, inverter_afim = TRUE, modular = TRUE, salvar_jacobiano = TRUE)
amount <- function(path) sum(tv_read_nifti(path)$data) * prod(tv_read_nifti(path, data = FALSE)$spacing)
expect_near(amount(file_named(modulated, "Volume transformado")), amount(density), 0.01)
expect_near(tv_read_nifti(file_named(modulated, "Determinante jacobiano"))$data, tv_jacobian(field), 1e-4)

# The field and its inverse together move nothing.
composed <- apply_field(image, ficha_campo = record, compor_com = back)
stopifnot(composed$metrics[["Deslocamento médio que resta depois de compor (mm)"]] < 0.05)

# Labels with NaN around them, which a scale in the header brings back with small errors, stay labels.
labels <- array(rep(c(NaN, 1, 2.00001), each = prod(reference$dim) / 3), reference$dim)
moved <- tv_read_nifti(file_named(
  apply_field(write(labels, "rotulos.nii.gz", reference), ficha_campo = record), "Volume transformado"
))$data
stopifnot(sort(unique(as.vector(moved))) == 0:2)
# A map of diffusivities in mm²/s is none of them.
stopifnot(!tv_is_labelled(replace(reference, "data", list(array(8e-4, reference$dim)))))

refuse <- function(pattern, files, ...) {
  expect_refusal(pattern, "aplicar-campo-deformacao", files, ...)
}
refuse("escolha também o exame", atlas, arquivo_campo = back, ficha_campo = record, sentido = "para_movel")
refuse("leva no outro sentido", image, arquivo_campo = back, ficha_campo = record)
refuse("caminho da ficha", image, arquivo_campo = direct)
refuse("não é um campo de deformação", image, arquivo_campo = image, ficha_campo = record)
refuse("criaria rótulos", atlas, arquivo_campo = direct, ficha_campo = record, interpolacao = "trilinear")
refuse("densidade de um tecido", atlas, arquivo_campo = direct, ficha_campo = record, modular = TRUE)
expect_refusal("só a parte afim dele", "aplicar-transformacao", image, arquivo_transformacao = record)
