source("support/run.R")

outputs <- function(results) {
  files <- Filter(function(artifact) artifact$type == "file", results$artifacts)
  stats::setNames(
    lapply(files, function(artifact) tv_read_nifti(artifact$path)), vapply(files, `[[`, "", "title")
  )
}
labels <- tv_read_nifti(existing("cabeca-rotulos.nii.gz"))
empty <- tv_write_nifti(array(0L, labels$dim), tempfile(fileext = ".nii.gz"), labels)

# Numbers from scipy and nibabel.
compared <- run_card("comparar-mascaras", c("cabeca-rotulos.nii.gz", "cabeca-rotulos.nii.gz"), rotulo_b = 3)
expect_near(
  compared$metrics[c("Dice", "IoU", "HD95 (mm)", "ASSD (mm)")],
  c(0.73011390983, 0.57494441075, 52.153619242, 16.016567125)
)
map <- outputs(compared)[[1]]$data
stopifnot(map == ifelse(labels$data == 3, 3, labels$data > 0))
missed <- run_card("comparar-mascaras", c("cabeca-rotulos.nii.gz", empty), papel = "revisao", rotulo_a = 5)
stopifnot(
  missed$metrics$Dice == 0, missed$metrics$`Voxels retirados na revisão` == 160,
  is.null(missed$metrics$`HD95 (mm)`)
)

pieces <- run_card("componentes-conexos", "cabeca-rotulos.nii.gz", rotulo_alvo = 2, conectividade = 6)
table <- table_named(pieces, "Componentes")
expect_near(table[["Volume (mm³)"]], c(463472, 4320, 4320))
expect_near(table[["Diâmetro (mm)"]][2:3], c(28.6356421265, 28.6356421265))
expect_near(table[2, c("Centro x (mm)", "Centro y (mm)", "Centro z (mm)")], c(13, -5, 2))
stopifnot(
  table[["Caixa (voxels)"]][1] == "14–73 × 13–90 × 12–79", table[["Toca a borda"]] == "não",
  identical(tabulate(outputs(pieces)[[1]]$data), c(57934L, 540L, 540L))
)
# Of a large component only the outermost voxels are compared, and that gives the same diameter.
halves <- table_named(
  run_card("componentes-conexos", "cabeca-rotulos.nii.gz", rotulo_alvo = 3, conectividade = 6), "Componentes"
)
expect_near(halves[["Diâmetro (mm)"]], c(143.150270695, 143.150270695))
large <- run_card("componentes-conexos", "cabeca-rotulos.nii.gz", rotulo_alvo = 4, tamanho_minimo_mm3 = 3649)
none <- run_card("componentes-conexos", empty)
stopifnot(large$metrics$`Número de componentes` == 1, none$metrics$`Número de componentes` == 0)

# The brain of the example head is known.
brain <- outputs(run_card("extrair-encefalo", "cabeca-t1.nii.gz"))
found <- brain$`Máscara do encéfalo`$data > 0
truth <- labels$data >= 2
stopifnot(
  2 * sum(found & truth) / (sum(found) + sum(truth)) > 0.985,
  identical(brain$Encéfalo$data > 0, found & tv_read_nifti(existing("cabeca-t1.nii.gz"))$data > 0)
)

# A strict threshold trims the brain and doesn't lose it.
trimmed <- mean(tv_find_brain(tv_read_nifti(existing("cabeca-t1.nii.gz")), 0.9)) / mean(truth)
stopifnot(trimmed > 0.7, trimmed < 0.95)

# A cropped series lies where it was.
bold <- tv_read_nifti(existing("bids/sub-01/func/sub-01_task-repouso_bold.nii.gz"))
cropped <- outputs(
  run_card("mascara-cerebral-e-recorte", bold$path, volume_4d = 3, margem_voxels = 1)
)$`Volume recortado`
shift <- round(solve(bold$affine, cropped$affine)[1:3, 4])
index <- Map(function(from, length) from + seq_len(length), shift, cropped$dim)
stopifnot(
  any(cropped$dim < bold$dim), cropped$tr == bold$tr,
  identical(cropped$data, bold$data[index[[1]], index[[2]], index[[3]], ])
)

# Two scans of the same name: the second gets the levels of the first, which stays as it was. Air stays empty.
set.seed(6)
scans <- vapply(c(3, 40), function(scale) {
  folder <- tempfile()
  dir.create(folder)
  data <- array(c(rep(0, 4000), 5 + scale * rgamma(4000, 6)), c(20, 20, 20))
  tv_write_nifti(data, file.path(folder, "T1.nii"), affine = diag(4))
}, "")
for (method in c("landmarks", "histograma")) {
  equal <- outputs(run_card(
    "equalizar-histograma", scans, metodo = method, referencia = 1, mascara = "valor",
    percentis = "2,5; 50; 97,5"
  ))
  levels <- lapply(equal, function(volume) quantile(volume$data[volume$data > 0], c(0.025, 0.5, 0.975)))
  expect_near(levels[[2]], levels[[1]], if (method == "landmarks") 1e-4 else 0.01)
  stopifnot(identical(equal[[1]]$data, tv_read_nifti(scans[1])$data), equal[[2]]$data[1:4000] == 0)
}

expect_refusal("não tem o rótulo 9.*confira", "comparar-mascaras", c(empty, labels$path), rotulo_a = 9)
expect_refusal("grades diferentes", "comparar-mascaras", c("cabeca-t1.nii.gz", "cabeca-t2.nii.gz"))
expect_refusal("parece uma imagem", "componentes-conexos", "cabeca-t1.nii.gz")
expect_refusal(
  "escolha um limiar menor", "mascara-cerebral-e-recorte", "cabeca-t1.nii.gz", metodo = "manual",
  limiar_manual = 900
)
expect_refusal("é uma tomografia.*SynthStrip", "extrair-encefalo", "implante_ct.nii.gz")
expect_refusal("quase todo vazio", "extrair-encefalo", tv_write_nifti(
  (labels$data == 5) + 0L, tempfile(fileext = ".nii"), labels
))
expect_refusal("dois ou mais números", "equalizar-histograma", scans, percentis = "a, b")
expect_refusal("máscara do tecido", "equalizar-histograma", scans, mascara = "valor", corte_valor = 1e5)
