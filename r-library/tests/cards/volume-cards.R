source("support/run.R")

# Values from nibabel, numpy and scikit-image on the example head.
inspection <- run_card("inspecao-nifti", "cabeca-t1.nii.gz", limiar_fundo = 0.1)
expect_near(inspection$metrics[["Volume acima do limiar (mL)"]], 2279.472)
expect_near(table_named(inspection, "Estatísticas")[1, c("Média", "Percentil 98")], c(43.0104610064, 171))

otsu <- run_card("histograma-segmentacao", "cabeca-t1.nii.gz", metodo = "otsu")
expect_near(otsu$metrics[["Volume: acima do limiar (mL)"]], 1912.536)
classes <- run_card("histograma-segmentacao", "cabeca-t1.nii.gz", metodo = "kmeans", k = 3)
stopifnot(identical(
  classes, run_card("histograma-segmentacao", "cabeca-t1.nii.gz", metodo = "kmeans", k = 3)
))

regions <- table_named(
  run_card("estatisticas-por-mascara", c("cabeca-t1.nii.gz", "cabeca-rotulos.nii.gz")),
  "Estatísticas por região"
)
stopifnot(regions$Região[2] == "Substância cinzenta")
expect_near(
  regions[2, c("Voxels", "Média", "Desvio-padrão", "Quartil 1", "Mediana", "Quartil 3")],
  c(59014, 104.180974, 8.43092286, 102, 105, 107)
)

# Voxels without a number are the region's, too.
atlas <- tv_read_nifti(existing("cabeca-rotulos.nii.gz"))
gaps <- tv_read_nifti(existing("cabeca-t1.nii.gz"))$data
gaps[which(atlas$data == 2)[1:5901]] <- NaN
gaps <- tv_write_nifti(gaps, tempfile(fileext = ".nii"), atlas)
regions <- table_named(run_card("estatisticas-por-mascara", c(gaps, atlas$path)), "Estatísticas por região")
expect_near(regions[2, c("Voxels", "Volume (mL)", "Com valor (%)")], c(59014, 472.112, 90), 1e-3)

# Every operation against a plain loop over the voxels, on small volumes.
set.seed(3)
affine <- diag(c(2, 2, 3, 1))
volumes <- lapply(1:4, function(i) array(sample(0:9, 60, TRUE) + (i > 2) * 0.5, c(3, 4, 5)))
files <- vapply(
  volumes, function(data) tv_write_nifti(data, tempfile(fileext = ".nii.gz"), affine = affine), ""
)
calculated <- function(operation, count = 4, ...) {
  results <- run_card("operacoes-entre-volumes", files[seq_len(count)], operacao = operation, ...)
  saved <- Filter(function(artifact) artifact$type == "file", results$artifacts)
  lapply(saved, function(artifact) tv_read_nifti(artifact$path)$data)
}
by_voxel <- function(f, count = 4) {
  array(apply(matrix(unlist(volumes[seq_len(count)]), ncol = count), 1, f), c(3, 4, 5))
}
safely <- function(a, b) if (b == 0) 0 else a / b
judges <- list(
  soma = sum, subtracao = function(x) x[1] - sum(x[-1]), multiplicacao = prod, media = mean,
  mediana = stats::median,
  desvio = stats::sd, minimo = min, maximo = max, divisao = function(x) Reduce(safely, x)
)
for (operation in names(judges)) expect_near(
  calculated(operation)[[1]] + 1, by_voxel(judges[[operation]]) + 1, 1e-5
)
for (n in 2:3) expect_near(calculated("mediana", n)[[1]], by_voxel(stats::median, n), 1e-5)
expect_near(
  calculated("dif_percentual", 2)[[1]] + 1, by_voxel(function(x) 100 * safely(x[2] - x[1], x[1]), 2) + 1, 1e-5
)
expect_near(
  calculated("zscore")[[2]] + 9, by_voxel(function(x) safely(x[2] - mean(x[-2]), stats::sd(x[-2]))) + 9, 1e-5
)
# A volume that was chosen three times doesn't differ from the others.
same <- run_card("operacoes-entre-volumes", rep(files[1], 3), operacao = "zscore")
stopifnot(length(same$metrics) == 3, unlist(same$metrics) == 0)
expect_near(calculated("aplicar_mascara", 2, limiar = 4)[[1]], by_voxel(function(x) x[1] * (x[2] > 4), 2))
expect_near(calculated("e_logico", limiar = 4)[[1]], by_voxel(function(x) all(x > 4)))
expect_near(calculated("ou_logico", limiar = 7)[[1]], by_voxel(function(x) any(x > 7)))
expect_near(calculated("nao_logico", limiar = 4)[[3]], volumes[[3]] <= 4)

# Holes, infinities and a single voxel are volumes too.
odd <- vapply(
  list(array(c(NaN, Inf, -Inf, 1:57), c(3, 4, 5)), array(NaN, c(1, 1, 1))),
  function(data) tv_write_nifti(data, tempfile(fileext = ".nii"), affine = affine), ""
)
for (file in odd) {
  turned <- run_card("reorientar-volume", file, orientacao = "lps")
  saved <- Filter(function(artifact) artifact$type == "file", turned$artifacts)[[1]]
  stopifnot(
    identical(sort(tv_read_nifti(saved$path)$data), sort(tv_read_nifti(file)$data)),
    # It takes the volume's place, and is no layer over it.
    saved$description == paste("@sobre:", saved$path)
  )
  run_card("reamostrar-volume", c(file, files[1]))
}
expect_refusal("vazia", "comparar-mascaras", c(odd[[2]], odd[[2]]))

shifted <- tv_write_nifti(
  volumes[[1]], tempfile(fileext = ".nii"), affine = affine + c(rep(0, 12), 1, 0, 0, 0)
)
expect_refusal(
  "grades diferentes.*Reamostrar volume", "operacoes-entre-volumes", c("cabeca-t1.nii.gz", "cabeca-t2.nii.gz")
)
expect_refusal("lugares diferentes no espaço", "operacoes-entre-volumes", c(files[1], shifted))
expect_refusal("exatamente 2", "operacoes-entre-volumes", files, operacao = "aplicar_mascara")
expect_refusal("Confira a ordem dos arquivos", "estatisticas-por-mascara", c(files[1], files[3]))
expect_refusal("não é um volume NIfTI", "inspecao-nifti", "clinica.tsv")
expect_refusal(
  "mesmo lado", "histograma-segmentacao", "cabeca-t1.nii.gz", metodo = "manual", limiar_manual = 500
)
expect_refusal(
  "mesmo valor", "inspecao-nifti",
  tv_write_nifti(array(0L, c(3, 3, 3)), tempfile(fileext = ".nii"), affine = affine)
)

# A PET keeps its unit, and a functional series what its header tells of it.
pet <- run_card("reamostrar-volume", "captacao_pet.nii.gz", tamanho_voxel = "6")
cleaned <- tv_write_nifti(array(rnorm(640), c(4, 4, 4, 10)), tempfile(fileext = ".nii"), affine = affine, description = "Serie preparada; faltam volumes")
moved <- run_card("aplicar-transformacao", cleaned, translacao = "1, 0, 0", fonte = "parametros")
halved <- run_card("operacoes-entre-volumes", c(cleaned, cleaned), operacao = "media")
stopifnot(
  tv_sidecar(file_named(pet, "Volume reamostrado"))$Units == "Bq/mL",
  tv_lacks_volumes(tv_read_nifti(file_named(moved, "Volume transformado"), data = FALSE)),
  tv_lacks_volumes(tv_read_nifti(file_named(halved, "Resultado"), data = FALSE))
)
