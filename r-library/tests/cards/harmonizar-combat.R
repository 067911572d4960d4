source("support/run.R")
harmonise <- function(files, ...) run_card("harmonizar-combat", files, ...)
design <- list(col_efeito = "diagnostico", covariaveis = c("idade (anos)", "sexo"), col_participante = "participant_id")
centres <- function(...) do.call(harmonise, c(list("multicentrico.tsv", ...), design))
output <- function(found, title) Filter(function(artifact) startsWith(artifact$title, title), found$artifacts)[[1]]
result <- function(found) output(found, "Tabela harmonizada")
record <- function(found) tv_read_json(output(found, "Registro da harmonização")$path)

# The volumes of the scanner that measures too much come back to the others', and the disease stays.
original <- tv_read_table("../../examples/multicentrico.tsv")
found <- centres(escopo_ajuste = "tabela_inteira")
table <- result(found)$data
means <- tapply(table$`talamo (mL)`, table$sitio, mean)
loss <- tapply(table$`hipocampo (mL)`, table$diagnostico, mean)
stopifnot(
  diff(range(means)) < 0.15, diff(range(tapply(original$`talamo (mL)`, original$sitio, mean))) > 0.6,
  abs(loss[["Alzheimer"]] / loss[["Controle"]] - 0.88) < 0.04, identical(table$participant_id, original$participant_id)
)
# Having seen all rows, it says so wherever it goes.
stopifnot(
  grepl("com vazamento", result(found)$title), grepl("com vazamento", table$harmonizacao), record(found)$vazamento
)

# Within folds a row's own diagnosis moves nothing of that row, and its measures nothing of the rows of its fold.
folds <- rep_len(1:4, nrow(original))
written_table <- function(data) {
  paste(c(paste(names(data), collapse = "\t"), do.call(paste, c(unname(data), sep = "\t"))), collapse = "\n")
}
by_fold <- function(data) {
  found <- do.call(harmonise, c(written_table(cbind(data, parte = folds)), design, col_dobra = "parte"))
  stopifnot(!record(found)$vazamento)
  as.matrix(result(found)$data[names(original)[6:13]])
}
before <- by_fold(original)
other <- original
other$diagnostico[9] <- setdiff(c("Controle", "Alzheimer"), other$diagnostico[9])
moved <- abs(by_fold(other) - before) > 1e-12
stopifnot(!moved[9, ], moved[folds != folds[9], ])
other <- original
other[9, 6:13] <- other[9, 6:13] * 2
moved <- abs(by_fold(other) - before) > 1e-12
stopifnot(!moved[folds == folds[9] & seq_along(folds) != 9, ], moved[9, ])

# Each site is in every fold, and a person in one. Rows that lack something keep their place without measures.
visits <- rbind(original, original)
visits[6:13] <- visits[6:13] + sin(seq_len(nrow(visits)))
visits[5, "diagnostico"] <- NA
for (method in c("combat", "covbat", "longcombat")) {
  found <- do.call(harmonise, c(written_table(visits), design, metodo = method))
  table <- result(found)$data
  used <- !is.na(table$dobra_harmonizacao)
  stopifnot(
    tapply(table$dobra_harmonizacao[used], table$participant_id[used], function(own) length(unique(own))) == 1,
    table(table$sitio, table$dobra_harmonizacao) > 0, which(!used) == 5, is.na(table[5, 6:13]), !is.na(table[-5, 6:13]),
    found$metrics[[1]] < 0.05
  )
}

# The record of the diagnosis belongs to one table.
diagnosis <- do.call(run_card, c("diagnostico-de-lote", "multicentrico.tsv", design))
note <- output(diagnosis, "Registro do diagnóstico")$path
kept <- tempfile(fileext = ".json")
stopifnot(file.copy(note, kept))
found <- do.call(harmonise, c(list(c(kept, "multicentrico.tsv")), design))
stopifnot(length(tv_warnings()) == 0)

refuses <- function(pattern, files, ...) expect_refusal(pattern, "harmonizar-combat", files, ...)
needs <- function(pattern, ...) refuses(pattern, "multicentrico.tsv", col_efeito = "sexo", ...)
refuses("é de outra tabela", c(written_table(other), kept), col_efeito = "diagnostico")
refuses("já saiu de uma harmonização", written_table(table), col_efeito = "diagnostico")
refuses("sítio já explica.*e o limite é 50%", written_table(original[original$sitio != "Centro" &
  (original$sitio == "Sul") == (original$diagnostico == "Controle"), ]), col_efeito = "diagnostico")
needs("Centro \\(2[0-9]\\).*use mais dobras", min_por_sitio = 30)
needs("uma linha só. Use o ComBat", metodo = "longcombat", col_participante = "participant_id")
needs("precisa da coluna do participante", metodo = "longcombat")
needs("pelo menos duas. Use o ComBat", metodo = "covbat", medidas = "talamo (mL)")
