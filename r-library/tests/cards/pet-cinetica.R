source("support/run.R")
source("support/python.R")

# What a scanner sees of six tissues (a column each), the first of which binds nothing.
plasma <- tempfile("plasma-", fileext = ".tsv")
seen <- vapply(strsplit(ask_python("cards/pet-cinetica.py", plasma), " "), as.numeric, numeric(35))
durations <- rep(c(10, 30, 60, 120, 300), c(6, 4, 5, 5, 15))
starts <- cumsum(durations) - durations
times <- list(FrameTimesStart = starts, FrameDuration = durations, Units = "Bq/mL")

# A series with so many voxels of each tissue, and its regions.
affine <- diag(c(4, 4, 4, 1))
series <- function(curves, sidecar = times, voxels = 4, size = c(2, voxels / 2, ncol(curves))) {
  path <- tempfile("pet-", fileext = ".nii")
  if (!is.null(sidecar)) writeLines(if (is.list(sidecar)) tv_to_json(sidecar) else sidecar, sub("nii$", "json", path))
  data <- array(t(curves[, rep(seq_len(ncol(curves)), each = voxels)]), c(size, nrow(curves)))
  tv_write_nifti(data, path, affine = affine, type = "float64")
}
regions_of <- function(numbers, voxels = 4, size = c(2, voxels / 2, length(numbers))) {
  tv_write_nifti(array(rep(numbers, each = voxels), size), tempfile("regioes-", fileext = ".nii"), affine = affine)
}
pet <- series(seen)
regions <- regions_of(1:6)
given <- list(rotulo_referencia = 1, arquivo_entrada = plasma, unidade_tempo = "min", realinhar = FALSE)
fit <- function(model, files = c(pet, regions), ...) {
  do.call(run_card, c(list("pet-cinetica", files, modelo = model), utils::modifyList(given, list(...))))
}
parameters <- function(results) table_named(results, "Parâmetros por região")
warned <- function(pattern) any(grepl(pattern, tv_warnings()))

table <- parameters(fit("srtm"))
stopifnot(table$Número == 2:6)
expect_near(table[1:2, c("R1", "k2 (1/min)", "BP")], c(1.2, 0.8, 0.18, 0.12, 2, 0.5), 0.001)
table <- parameters(fit("logan", t_estrela_min = 40))
expect_near(table[["V (mL/mL)"]][1:5], c(2 / 3, 2, 1, 3, 5), 0.03)
table <- parameters(fit("logan_referencia", t_estrela_min = 40, k2_referencia = 0.15))
expect_near(table$DVR[1:4], c(3, 1.5, 4.5, 7.5), 0.03)
stopifnot(length(tv_warnings()) == 0)
table <- parameters(fit("patlak", t_estrela_min = 40))
expect_near(table[["Ki (mL/mL/min)"]][6], 0.02, 0.02)
in_minutes <- series(seen, list(FrameTimesStart = starts / 60, FrameDuration = durations / 60))
expect_near(parameters(fit("patlak", c(in_minutes, regions), t_estrela_min = 40))[[3]], table[[3]])
stopifnot(warned("em minutos, como você escolheu"))

# The plasma as Excel saves it in Brazil, in seconds, with other columns, a row without a value and the last sample first; the
# frames' times typed.
samples <- tv_read_table(plasma)
brazilian <- data.frame(
  amostra = seq_len(nrow(samples)), Concentração = sub(".", ",", samples$plasma, fixed = TRUE),
  Tempo = sub(".", ",", format(60 * samples$tempo, trim = TRUE), fixed = TRUE)
)
empty <- data.frame(amostra = 0, Concentração = "", Tempo = "30,5")
brazilian <- rbind(brazilian[nrow(brazilian), ], empty, brazilian[-nrow(brazilian), ])
excel <- tempfile("plasma-", fileext = ".csv")
utils::write.table(brazilian, excel, sep = ";", quote = FALSE, row.names = FALSE, eol = "\r\n", fileEncoding = "CP1252")
typed <- parameters(fit(
  "patlak", c(series(seen, NULL), regions), t_estrela_min = 40, arquivo_entrada = excel, coluna_tempo = "Tempo",
  coluna_concentracao = "Concentração", unidade_tempo = "s", duracoes = "6x10, 4 x 30, 5x60,5x120, 15x300"
))
expect_near(typed[[3]], table[[3]], 1e-5)

# After a pause the lines over it do; places without a number leave their region; Python writes NaN.
pause <- -(24:25)
holed <- seen[pause, ]
sidecar <- sub("}$", ',"InjectedMass":NaN}', tv_to_json(list(FrameTimesStart = starts[pause], FrameDuration = durations[pause])))
path <- series(holed, sidecar)
broken <- tv_read_nifti(path)
broken$data[1, 1, , 5:9] <- NaN
broken$data[, , 6, 30] <- NaN
tv_write_nifti(broken$data, path, affine = affine, type = "float64")
table <- parameters(fit("srtm", c(path, regions)))
expect_near(table$BP[1:2], c(2, 0.5), 0.03)
stopifnot(table$Voxels == 3, table$Número == 2:5, warned("Regiões sem valores em todos os quadros.*: 6"))

# Three hundred regions of a voxel each, and none given.
many <- seen[, c(1, rep(2:3, 150))]
table <- parameters(fit("srtm", c(series(many, size = c(1, 1, 301), voxels = 1), regions_of(1:301, 1, c(1, 1, 301)))))
expect_near(table$BP, rep(c(2, 0.5), 150), 0.001)
curves <- table_named(fit("nenhum", series(seen, voxels = 2)), "Curvas por região (Bq/mL)")
stopifnot(ncol(curves) == 3, nrow(curves) == 35)

# A phantom stands still, however differently its parts brighten and fade.
box <- array(0, c(16, 16, 16))
box[3:14, 3:14, 3:14] <- rep(1:6, each = 2)
path <- series(seen)
tv_write_nifti(array(t(cbind(0, seen)[, box + 1]), c(dim(box), 35)), path, affine = affine, type = "float32")
results <- fit("srtm", c(path, tv_write_nifti(box, tempfile("caixa-", fileext = ".nii"), affine = affine)), realinhar = TRUE)
expect_near(parameters(results)[1:2, c("R1", "k2 (1/min)", "BP")], c(1.2, 0.8, 0.18, 0.12, 2, 0.5), 0.001)
stopifnot(table_named(results, "Quadros e movimento")[["Deslocamento (mm)"]][12:35] < 0.1)

# Noise moves nothing: frames that have too much of it stay where they are.
set.seed(4)
noisy <- array(t(cbind(0, seen)[, box + 1]), c(dim(box), 35)) + rnorm(16^3 * 35) * 100 / sqrt(rep(durations, each = 16^3))
tv_write_nifti(noisy, path, affine = affine, type = "float32")
results <- run_card("pet-cinetica", path)
away <- table_named(results, "Quadros e movimento")[["Deslocamento (mm)"]]
stopifnot(anyNA(away[16:35]), sum(!is.na(away)) > 5, away < 2 | is.na(away), grepl("Ruidosos demais.* quadros 1", text_named(results)))

# The example's head moves after 40 minutes, and its tracer spreads unevenly before and after.
example <- function(series, ...) {
  run_card("pet-cinetica", c(series, "dinamica_regioes.nii.gz"), modelo = "srtm", rotulo_referencia = 1, ...)
}
results <- example("dinamica_pet.nii.gz", salvar_serie = TRUE)
moves <- table_named(results, "Quadros e movimento")
stopifnot(moves$Alinhado == rep(c("não", "sim", "referência", "sim"), c(4, 9, 1, 5)))
expect_motion <- function(moves) {
  true <- c(3, -2, 4, c(0.04, -0.02, 0.05) * 180 / pi)
  error <- abs(as.matrix(moves[5:19, 7:12]) - outer(rep(0:1, c(10, 5)), true))
  stopifnot(error[, 1:3] < 0.5, error[, 4:6] < 1)
}
expect_motion(moves)
expect_near(parameters(results)$BP, c(0.5, 1, 3), 0.05)
# What it writes can be read again, times included.
aligned <- Filter(function(artifact) artifact$title == "Série realinhada", results$artifacts)[[1]]
expect_near(parameters(example(aligned$path, realinhar = FALSE))$BP, parameters(results)$BP, 1e-3)

# The end of the field of view runs through the head, and stands still.
whole <- tv_read_nifti(existing("dinamica_pet.nii.gz"))
whole$data[1:5, , , ] <- NaN
path <- tv_write_nifti(whole$data, tempfile("pet-", fileext = ".nii"), whole, type = "float32")
expect_motion(table_named(run_card("pet-cinetica", path, arquivo_tempos = existing("dinamica_pet.json")), "Quadros e movimento"))

fit("logan", c(series(seen * 1000), regions), t_estrela_min = 40)
stopifnot(warned("na unidade da imagem"))

refused <- function(pattern, model, files = c(pet, regions), ...) {
  do.call(expect_refusal, c(list(pattern, "pet-cinetica", files, modelo = model), utils::modifyList(given, list(...))))
}
with_sidecar <- function(...) c(series(seen, utils::modifyList(times, list(...))), regions)
refused("não tem um arquivo JSON ao lado.*4x15", "nenhum", series(seen, NULL))
refused("não os traz", "nenhum", series(seen, list(conversionSoftware = "Trevalion Lumacrest", repetitionTime = 3000)))
refused("tem 35 quadros.* são de 34", "nenhum", series(seen, NULL), duracoes = "34x60")
refused("“4x” não é um número", "nenhum", series(seen, NULL), duracoes = "4x, 60")
refused("não formam uma sequência", "nenhum", with_sidecar(FrameTimesStart = rev(starts)))
refused("tem um só quadro", "nenhum", regions)
refused("decaimento não foi corrigido", "srtm", with_sidecar(ImageDecayCorrected = FALSE))
refused("começa 60 minutos depois da injeção", "srtm", with_sidecar(InjectionStart = -3600))
refused("Confira a “Unidade dos tempos”", "logan", unidade_tempo = "s")
refused("precisa da curva do plasma", "patlak", arquivo_entrada = "")
refused("precisa de uma região de referência", "srtm", rotulo_referencia = 0)
refused("não tem a região 9. Ela tem: 1, 2", "srtm", rotulo_referencia = 9)
refused("menos de 3 quadros", "patlak", t_estrela_min = 85)
refused("dura 70 horas. Confira a “Unidade dos tempos”", "nenhum", series(seen, NULL), duracoes = "35x120")
refused("parece uma imagem, não um atlas", "nenhum", c("dinamica_pet.nii.gz", "captacao_pet.nii.gz"))
refused("grades diferentes", "srtm", c(pet, regions_of(1:5)))
