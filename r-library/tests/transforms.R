source("support/run.R")
source("support/python.R")

turned <- function(degrees, shift, scale = 1) {
  angle <- degrees * pi / 180
  turn <- function(axes, angle) {
    matrix <- diag(4)
    matrix[axes, axes] <- c(cos(angle), sin(angle), -sin(angle), cos(angle))
    matrix
  }
  whole <- turn(2:3, angle[1]) %*% turn(c(3, 1), angle[2]) %*% turn(1:2, angle[3])
  whole[1:3, ] <- cbind(whole[1:3, 1:3] * scale, shift)
  whole
}
typed <- function(matrix) paste(t(matrix[1:3, ]), collapse = ", ")
saved <- function(results) {
  Filter(function(artifact) artifact$type == "file", results$artifacts)[[1]]$path
}

# scipy and nibabel transform the same volumes: a series of oblique slices, and labels, onto an oblique grid.
set.seed(4)
series <- tv_write_nifti(
  array(rnorm(20 * 18 * 9 * 3), c(20, 18, 9, 3)), tempfile("serie-", fileext = ".nii.gz"), list(tr = 2.5),
  affine = turned(c(10, 5, -9), c(14, -20, 5)) %*% diag(c(-2, 2, 4, 1))
)
labels <- tv_write_nifti(
  array(rep(1:6, each = 540), c(20, 18, 9)), tempfile("rotulos-", fileext = ".nii"),
  affine = turned(c(2, 5, 9), c(-30, -20, 5)) %*% diag(c(2, 2, 4, 1))
)
grid <- tv_write_nifti(
  array(0, c(21, 16, 13)), tempfile("grade-", fileext = ".nii"),
  affine = turned(c(-8, 3, 12), c(-26, -20, 4)) %*% diag(c(2.3, 2.1, 3, 1))
)
transform <- turned(c(4, -7, 11), c(2, 1, -3), 1.1)
for (case in list(c(series, "trilinear", -5), c(labels, "vizinho", 0))) {
  result <- run_card(
    "aplicar-transformacao", c(case[1], grid), fonte = "matriz", matriz = typed(transform),
    interpolacao = case[2], preencher = case[3]
  )
  differences <- ask_python(
    "transforms.py", case[1], grid, case[2:3], saved(result), format(t(transform[1:3, ]), digits = 17)
  )
  differences <- as.numeric(strsplit(differences, " ")[[1]])
  stopifnot(differences[1:2] < 2e-5, differences[3] > 0.4, differences[3] < 0.95)
  stopifnot(identical(tv_read_nifti(saved(result))$tr, tv_read_nifti(case[1])$tr))
}

# The ways to give one transform agree, with its inversions and compositions.
one <- turned(c(5, 4, 8), c(4, -6, 3))
two <- turned(c(-3, 2, 1), c(1, 2, 3))
write_transform <- function(matrix) {
  path <- tempfile(fileext = ".json")
  writeLines(tv_to_json(list(matriz_4x4 = lapply(1:4, function(row) matrix[row, ]))), path)
  path
}
first <- write_transform(one)
second <- write_transform(two)
applied <- function(...) {
  results <- run_card("aplicar-transformacao", "cabeca-t2.nii.gz", salvar = FALSE, ...)
  as.matrix(table_named(results, "Matriz aplicada"))
}
expect_near(applied(arquivo_transformacao = "../../examples/cabeca-t2-para-t1.json") + 9, one[1:3, ] + 9)
cases <- list(
  list(one, fonte = "parametros", rotacao = "5 4 8", translacao = "4; -6; 3", centro_rotacao = "origem"),
  list(two %*% one, arquivo_transformacao = first, compor_com = second),
  list(two %*% solve(one), arquivo_transformacao = first, compor_com = second, inverter = "primeira"),
  list(solve(two) %*% one, arquivo_transformacao = first, compor_com = second, inverter = "segunda"),
  list(solve(two %*% one), arquivo_transformacao = first, compor_com = second, inverter = "total")
)
for (case in cases) expect_near(do.call(applied, case[-1]) + 9, case[[1]][1:3, ] + 9)
# Growing about the volume's centre leaves the centre where it is.
volume <- tv_read_nifti("../../examples/cabeca-t2.nii.gz", data = FALSE)
centre <- volume$affine %*% c((volume$dim - 1) / 2, 1)
expect_near(applied(fonte = "parametros", escala = "1,5") %*% centre + 99, centre[1:3] + 99)

# Another resolution keeps the field of view, and means keep the mean.
t1 <- tv_read_nifti("../../examples/cabeca-t1.nii.gz")
halved <- run_card("reamostrar-volume", t1$path, matriz = "44x52x46", interpolacao = "media")
coarse <- tv_read_nifti(saved(halved))
expect_near(coarse$data[20, 30, 25], mean(t1$data[39:40, 59:60, 49:50]))
expect_near(coarse$affine %*% c(-0.5, -0.5, -0.5, 1), t1$affine %*% c(-0.5, -0.5, -0.5, 1))
fine <- tv_read_nifti(saved(run_card("reamostrar-volume", "cabeca-rotulos.nii.gz", tamanho_voxel = "1")))
stopifnot(identical(fine$dim, c(176, 208, 184)), identical(sort(unique(c(fine$data))), 0:5))
expect_near(table(fine$data), 8 * table(tv_read_nifti("../../examples/cabeca-rotulos.nii.gz")$data))

# A brain beside which there is nothing, not even zeros, keeps its size and its level.
ball <- array(rowSums(sweep(arrayInd(1:8e3, c(20, 20, 20)), 2, 10.5)^2) < 64, c(20, 20, 20))
brain <- tv_as_volume(ifelse(ball, 100, NaN), diag(c(2, 2, 2, 1)), "brain")
still <- replace(tv_grid(brain, 1.7), "data", list(array(0, c(tv_grid(brain, 1.7)$dim, 3))))
for (found in list(
  tv_resample(brain, tv_grid(brain, 1.7)), tv_resample(brain, tv_grid(brain, 5), method = "media"),
  tv_warp(brain, still, still)
)) {
  inside <- is.finite(found$data) & found$data != 0
  stopifnot(abs(found$data[inside] - 100) < 1e-9, abs(sum(inside) * prod(found$spacing) / (8 * sum(ball)) - 1) < 0.04)
}

# Reorienting moves no voxel in space.
lps <- tv_read_nifti(saved(run_card("reorientar-volume", "cabeca-t1.nii.gz", orientacao = "lps")))
stopifnot(tv_axis_letters(lps) == "LPS", identical(tv_to_ras(lps)$data, tv_to_ras(t1)$data))
expect_near(tv_to_ras(lps)$affine, tv_to_ras(t1)$affine)

names <- list( # volume, on the grid of, name
  c("sub-01_ce-gd_T1w.nii.gz", "sub-01_T1w.nii.gz", "sub-01_ce-gd_desc-x_T1w.nii.gz"),
  c("sub-01_space-T1w_desc-y_T2w.nii", "tpl-MNI6_res-1_T1w.nii.gz", "sub-01_space-MNI6_desc-x_T2w.nii.gz"),
  c("Exame 7.nii", "ref.nii", "Exame 7-x.nii.gz"),
  c("estudo/P05/visita2/T1.nii", "ref.nii", "P05_visita2_T1-x.nii.gz"),
  c("estudo/P05/P05_T1.nii", "ref.nii", "P05_T1-x.nii.gz"),
  c("sub-01/anat/T1.nii", "ref.nii", "sub-01_desc-x_T1.nii.gz")
)
for (case in names) stopifnot(tv_derived_name(case[1], "x", case[2]) == case[3])
stopifnot(tv_proposal_name("exames/Exame 7.HDR", "em", "lesoes") == "Exame 7-em-lesoes.nii.gz")

apply <- function(pattern, ...) expect_refusal(pattern, "aplicar-transformacao", "cabeca-t2.nii.gz", ...)
apply("Escreva o caminho")
apply("Não encontrei a transformação", arquivo_transformacao = "/tmp/nada.json")
expect_refusal(
  "é a referência da transformação", "aplicar-transformacao", "cabeca-t1.nii.gz", arquivo_transformacao = "../../examples/cabeca-t2-para-t1.json"
)
# Earlier ones name volumes without their visit.
earlier <- tempfile(fileext = ".json")
writeLines('{"movel": "P05_CT.nii.gz", "referencia": "P05_T1.nii"}', earlier)
stopifnot(tv_end_of(earlier, "convertidos/a1/P05_V01_CT.nii.gz") == "movel", tv_end_of(earlier, "P05/V01/T1.nii") == "referencia")
apply("não é uma transformação", arquivo_transformacao = "../../examples/bids/dataset_description.json")
apply("precisa de 12 números", fonte = "matriz", matriz = "1 0 0 0")
apply("achata", fonte = "parametros", escala = "0")
apply("para fora da grade", fonte = "parametros", translacao = "0, 0, 900")
apply("Não há segunda", arquivo_transformacao = first, inverter = "segunda")
expect_refusal("demais para a memória", "reamostrar-volume", "cabeca-t1.nii.gz", tamanho_voxel = "0,05")
away <- turned(c(0, 0, 0), c(900, 0, 0))
far <- tv_write_nifti(array(1:27, c(3, 3, 3)), tempfile(fileext = ".nii"), affine = away)
expect_refusal("não ocupam o mesmo lugar", "reamostrar-volume", c("cabeca-t1.nii.gz", far))
