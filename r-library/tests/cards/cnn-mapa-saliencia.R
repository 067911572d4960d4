source("support/run.R")
install_model("resnet18-imagenet", "cards/cnn-transferencia.py", "resnet18-f37072fd.pth")
python <- warm_python("saliency")
folder <- tempfile("mapas-")
dir.create(folder)

# Heads with a bright ball in every second one, and where it lies.
set.seed(1)
size <- c(28, 28, 12)
affine <- rbind(c(6, 0, 0, -81), c(0, 6, 0, -81), c(0, 0, 10, -55), c(0, 0, 0, 1))
place <- affine %*% t(cbind(arrayInd(seq_len(prod(size)), size) - 1, 1))
from <- function(middle) sqrt(colSums((place[1:3, ] - middle)^2))
balls <- matrix(runif(3 * 16, -5, 5) + c(25, 20, 0), 3)
write <- function(data, i, ending) {
  tv_write_nifti(array(data, size), file.path(folder, sprintf("sub-%02d_%s.nii.gz", i, ending)), affine = affine)
}
pairs <- lapply(1:16, function(i) {
  ball <- from(balls[, i]) < 17 & i %% 2 == 0
  head <- 100 * (from(0) < 70) + 80 * ball
  c(write(runif(1, 0.5, 5) * (head + rnorm(length(head), 0, 4)), i, "T1w"), write(ball, i, "lesao"))
})
volumes <- vapply(pairs, `[`, "", 1)
people <- data.frame(participant_id = sprintf("sub-%02d", 1:16), exame = volumes, grupo = rep(c("paciente", "controle"), 8))

# How far the peak of Grad-CAM lies from the ball of a head, in mm along the axis where that is most, and which part of the
# gradient's map is stronger than the ball's centre.
missed <- function(results, i) {
  map <- tv_read_nifti(file_named(results, "Mapa de Grad-CAM"))$data
  max(abs((affine %*% c(arrayInd(which.max(map), size) - 1, 1))[1:3] - balls[, i]))
}
above <- function(results, i) {
  map <- tv_read_nifti(file_named(results, "Mapa de Saliência por gradiente"))$data
  mean(map > map[t(round(solve(affine, c(balls[, i], 1))[1:3]) + 1)])
}
explain <- function(i, ...) run_card("cnn-mapa-saliencia", volumes[i], ...)

# Without a model: the table names the volumes, or people whose files lie beside this one. "controle" comes first.
for (table in list(people[-1], people[-2])) {
  results <- explain(4, arquivo_tabela = as_csv(table), coluna_rotulo = "grupo")
  told <- text_named(results)
  stopifnot(
    results$metrics$`Probabilidade de controle` > 0.5, grepl("^Ilustração", told), grepl("8 × 8 células de 21 mm", told),
    missed(results, 4) < 21, above(results, 4) < 0.05
  )
}

# The models that the other cards write.
kept <- function(results) {
  path <- tempfile("modelo-", folder, ".pt")
  file.copy(file_named(results, "Rede treinada"), path)
  path
}
unet <- kept(run_card("cnn-segmentacao-unet", unlist(pairs), tamanho = 32, epocas = 10, lote = 4, taxa_aprendizado = 0.003))
results <- explain(6, arquivo_modelo = paste0('"', unet, '"'))
stopifnot(
  missed(results, 6) < 17, above(results, 6) < 0.05,
  !grepl("Ilustração", text_named(results)), !any(grepl("não marcou", tv_warnings()))
)
# Slices in which it marked nothing have no say.
map <- tv_read_nifti(file_named(results, "Mapa de Saliência por gradiente"))$data
stopifnot(max(map[abs(place[3, ] - balls[3, 6]) > 25]) < 0.02)
invisible(explain(7, arquivo_modelo = unet))
stopifnot(any(grepl("não marcou", tv_warnings())))
expect_refusal("só conhece 1 \\(lesão\\)", "cnn-mapa-saliencia", volumes[6], arquivo_modelo = unet, classe_alvo = 2)

resnet <- kept(run_card(
  "cnn-transferencia", volumes, arquivo_tabela = as_csv(people[-2]), coluna_rotulo = "grupo", tamanho = 64, n_cortes = 3, n_folds = 2,
  epocas = 5, comparar = FALSE
))
results <- explain(6, arquivo_modelo = resnet, classe_alvo = 2, metodo = "saliencia")
stopifnot(!is.null(results$metrics$`Probabilidade de paciente`), is.null(results$metrics$`Ponto mais forte, Grad-CAM (mm)`))

file.create(other <- file.path(folder, "modelo.rds"))
expect_refusal("torch do R", "cnn-mapa-saliencia", volumes[6], arquivo_modelo = other)
expect_refusal("Não encontrei o modelo", "cnn-mapa-saliencia", volumes[6], arquivo_modelo = "/nada.pt")
expect_refusal("Não achei outros volumes", "cnn-mapa-saliencia", "cabeca-t1.nii.gz", arquivo_tabela = as_csv(people[-2]))
