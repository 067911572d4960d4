source("support/run.R")

results <- run_card("importar-derivados", "derivados/dataset_description.json", participante = "sub-01")
programs <- table_named(results, "Programas")
stopifnot(paste(programs$Programa, programs$Versão) == c("fMRIPrep 23.1.4", "FreeSurfer 7.3.2"))
read_matrix <- function(results) {
  text <- table_named(results, "Transformações encontradas")$Matriz[1]
  matrix(as.numeric(strsplit(gsub("|", "", text, fixed = TRUE), "\\s+")[[1]]), 3, byrow = TRUE)
}
# A place of the fixed image, taken to the moving one as ITK does, comes back.
place <- c(20, -30, 40)
turn <- matrix(c(cos(pi / 36), 0, sin(pi / 36), 0, 1, 0, -sin(pi / 36), 0, cos(pi / 36)), 3, byrow = TRUE)
moving <- (turn %*% (place * c(-1, -1, 1)) + c(3, -4, 5)) * c(-1, -1, 1)
expect_near(read_matrix(results) %*% c(moving, 1), place, 1e-5)
confounds <- table_named(results, "Confundidores")
series <- "derivados/sub-01/func/sub-01_task-repouso_desc-confounds_timeseries.tsv"
moved <- tv_read_table(existing(series))$framewise_displacement
stopifnot(is.na(moved[1]))
expect_near(confounds[c("Volumes", "Deslocamento médio (mm)", "Volumes iniciais instáveis")], c(40, mean(moved[-1]), 1))
regions <- table_named(results, "Morfometria por região")
stopifnot(regions$Valor[regions$Região == "Left-Hippocampus"] == 4021.3, sum(regions$Medida == "Espessura média (mm)") == 2)

# A FreeSurfer folder alone, whose people have names of any kind, and the matrix that ANTs writes.
root <- tempfile("sujeitos-")
for (each in c("mri", "stats")) dir.create(file.path(root, "ana_b", each), recursive = TRUE)
volumes <- c("# ColHeaders StructName Volume_mm3", "Left-Hippocampus 4010.2")
writeLines(volumes, file.path(root, "ana_b", "stats", "aseg.stats"))
volume <- file.path(root, "ana_b", "mri", "T1.mgz")
invisible(file.copy(existing("formatos/cabeca.mgz"), volume))
file <- file(file.path(root, "ana_b", "x0GenericAffine.mat"), "wb")
for (each in list(list("AffineTransform_double_3_3", c(diag(3), 1, 2, 3)), list("fixed", c(9, 9, 9)))) {
  writeBin(c(0L, length(each[[2]]), 1L, 0L, nchar(each[[1]]) + 1L), file, endian = "little")
  writeBin(each[[1]], file)
  writeBin(each[[2]], file, endian = "little")
}
close(file)
results <- run_card("importar-derivados", volume)
expect_near(read_matrix(results), cbind(diag(3), c(1, 2, -3)))
stopifnot(
  grepl("ANTs (versão não registrada)", text_named(results)[1], fixed = TRUE),
  any(grepl("coordenadas do aparelho", text_named(results))), results$metrics$Participantes == 1,
  table_named(results, "Morfometria por região")$Valor == 4010.2
)

expect_refusal("Não há nada de 99", "importar-derivados", "derivados/dataset_description.json", participante = "99")
expect_refusal("onde começam os derivados", "importar-derivados", "clinica.tsv")
