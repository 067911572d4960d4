source("support/run.R")

# Weights without any training, under the published name.
install_model("resnet18-imagenet", "cards/cnn-transferencia.py", "resnet18-f37072fd.pth")
weights <- file.path(Sys.getenv("TV_MODELOS_DIR"), "resnet18-imagenet", "resnet18-f37072fd.pth")
digest <- substr(system2("sha256sum", shQuote(weights), stdout = TRUE), 1, 64)

folder <- tempfile("transferencia-")
dir.create(folder)
python <- warm_python("transfer")

# Heads of many scanners, with a bright ball in those of one class; somebody has two.
set.seed(1)
size <- c(20, 20, 12)
place <- arrayInd(seq_len(prod(size)), size) - rep((size + 1) / 2, each = prod(size))
label <- rep(c("av\u00f3", "av\u00f4"), 6)
heads <- vapply(c(1:12, 1), function(i) {
  head <- 100 * (rowSums(place^2) < 64) + 90 * (label[i] == "av\u00f4" & colSums((t(place) - runif(3, -2, 2))^2) < 10)
  name <- tempfile(sprintf("sub-%02d_", i), folder, ".nii")
  tv_write_nifti(array(runif(1, 1, 9) * (head + rnorm(length(head), 0, 4)), size), name, affine = diag(c(9, 9, 12, 1)))
}, "")
# Written by a program that doesn't know Unicode.
lines <- c("participant_id;grupo", sprintf("sub-%02d;%s", 1:12, label))
writeLines(iconv(lines, "UTF-8", "latin1"), file.path(folder, "participants.csv"), useBytes = TRUE)
learn <- function(...) {
  run_card("cnn-transferencia", heads, arquivo_tabela = file.path(folder, "participants.csv"), tamanho = 32, n_folds = 3, ...)
}

results <- learn(epocas = 15, taxa_aprendizado = 0.001, n_cortes = 3)
people <- table_named(results, "Previsão por participante")
stopifnot(
  results$metrics$`Acurácia balanceada (%)` >= 90, people$Diagnóstico == label, people$Volumes == rep(2:1, c(1, 11)),
  abs(rowSums(people[startsWith(names(people), "Probabilidade")]) - 1) < 1e-5,
  grepl(paste0("SHA-256 ", digest, ", de origem"), text_named(results), fixed = TRUE), !grepl("ImageNet", text_named(results)),
  any(grepl("não é o arquivo publicado", tv_warnings()))
)
# The same seed gives the same networks, also where part of the known one learns.
again <- function() learn(epocas = 1, ajuste_fino = TRUE, comparar = FALSE, n_cortes = 1)
stopifnot(identical(again()$metrics, again()$metrics))

unlink(weights)
expect_refusal("Ponha só o arquivo resnet18-f37072fd.pth na pasta", "cnn-transferencia", heads)
