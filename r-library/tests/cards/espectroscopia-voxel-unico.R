source("support/run.R")
source("support/python.R")

folder <- tempfile("spectra-")
dir.create(folder)
ask_python("cards/espectroscopia-voxel-unico.py", folder)
spectrum <- function(name) file.path(folder, name)
fit <- function(files, ...) run_card("espectroscopia-voxel-unico", files, ...)
table_of <- function(results) table_named(results, "Metabólitos")
declared <- list(f0_mhz = 123.25, largura_hz = 1600)

peaks <- as_csv(data.frame(
  metabolito = c("NAA", "tCr", "tCr", "tCho", "Nada"), ppm = c(2.008, 3.027, 3.913, 3.21, 2.6), amplitude = c(3, 3, 2, 9, 3), largura_hz = 1
))
cases <- list(
  list(spectrum("drifting.txt")), list(spectrum("standard.dcm")), list(spectrum("siemens.dcm")), list(spectrum("with-spectrum.txt")),
  c(list(spectrum("single.txt"), alargamento_gaussiano = TRUE), declared),
  list(c(spectrum("standard.dcm"), spectrum("basis.csv")), base_origem = "fid"),
  c(list(c(spectrum("single.txt"), peaks), base_origem = "tabela"), declared)
)
for (case in cases) {
  table <- table_of(do.call(fit, case))
  error <- abs(table$Razão[1:3] - c(1.5, 1, 0.25))
  stopifnot(
    error <= 3 * table$`Limite da razão`[1:3], error < 0.02, table$Marcado[1:3] == "não", length(tv_warnings()) == 0
  )
}
# What isn't there stays in the table, flagged.
stopifnot(table$Metabólito[4] == "Nada", table$Marcado[4] == "sim", abs(table$Razão[4]) < 0.02)
drifts <- table_named(fit(spectrum("drifting.txt")), "Transientes")
expect_near(drifts$`Frequência (Hz)`[-1], -0.8 * 1:15, 0.01)

# The scatter of many draws of noise is what each of them tells.
card <- functions_of("espectroscopia-voxel-unico")
tv_init(list(
  inputs = spectrum("clean.txt"), params = list(sentido_eixo = "direto"), script = "../scripts/espectroscopia-voxel-unico.R"
))
exam <- card$read_exam()
basis <- card$read_basis(exam)
bands <- list(water = card$band("agua"), fit = card$band("ajuste"))
set.seed(1)
draws <- vapply(1:200, function(i) {
  noise <- complex(real = stats::rnorm(1024), imaginary = stats::rnorm(1024))
  found <- card$quantify(exam$signals[, 1] + noise, exam, basis, bands)
  table <- card$compare(found$fits$direto, basis$names, 2)
  c(table$Razão[-2], table$`Limite da razão`[-2])
}, numeric(4))
bound <- rowMeans(draws[3:4, ])
expect_near(apply(draws[1:2, ], 1, stats::sd), bound, 0.15)
stopifnot(abs(rowMeans(draws[1:2, ]) - c(1.5, 0.25)) < 0.25 * bound)

# A spectrum among images is none of them.
stopifnot(length(tv_read_dicom_images(spectrum("standard.dcm"))$images) == 0)

refused <- function(pattern, files, ...) expect_refusal(pattern, "espectroscopia-voxel-unico", files, ...)
refused("não traz a largura espectral \\(Hz\\) e a frequência do transmissor", spectrum("single.txt"))
refused("não é um espectro em DICOM", "formatos/corte.dcm")
refused("não é um sinal em texto", "1,2,3\n4,5,6\n")
refused("Ela tem: NAA, tCr, tCho", spectrum("drifting.txt"), metabolito_referencia = "Cr")
refused("pouco para esta base", spectrum("drifting.txt"), ajuste_ppm_min = 30, ajuste_ppm_max = 40)
refused("Falta a base", spectrum("drifting.txt"), base_origem = "fid")
refused("não tem “largura_hz”", c(spectrum("drifting.txt"), "metabolito,ppm,amplitude\nNAA,2,3\n"), base_origem = "tabela")
