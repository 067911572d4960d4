source("support/run.R")

# The example's group: patients answer less in the hand's area. The files come in another order than the table's rows.
people <- tv_read_table("../../examples/grupos/participants.tsv")
files <- file.path("../../examples/grupos", paste0(sort(people$participant_id), "_efeito.nii.gz"))
people <- people[order(people$participant_id), ]
volumes <- lapply(files, tv_read_nifti)
at <- function(peak) {
  voxel <- round(solve(volumes[[1]]$affine, c(unlist(peak[1:3]), 1))[1:3]) + 1
  vapply(volumes, function(volume) volume$data[voxel[1], voxel[2], voxel[3]], 0)
}

results <- run_card("glm-voxelwise", files, coluna_grupo = "grupo", covariaveis = "idade; sexo")
peak <- table_named(results, "Picos")[1, ]
stopifnot(sqrt(sum((unlist(peak[1:3]) - c(-34, -18, 44))^2)) < 10)
judge <- summary(lm(at(peak) ~ grupo + idade + sexo, people))$coefficients["grupopaciente", ]
expect_near(c(peak$Efeito, peak$t), judge[c(1, 3)], 1e-10)

# What was found lies there in the written mask too.
mask <- tv_read_nifti(Filter(function(output) output$title == "Máscara dos achados", results$artifacts)[[1]]$path)
centre <- mask$affine %*% c(colMeans(which(mask$data == 2, arr.ind = TRUE)) - 1, 1)
stopifnot(sqrt(sum((centre[1:3] - c(-34, -18, 44))^2)) < 10)

# A term with several coefficients: an F for all of them. The table is another one, named by its path.
people$lugar <- rep(c("a", "b", "c", "b"), 4)
table <- as_csv(people[16:1, ])
results <- run_card(
  "glm-voxelwise", files, arquivo_tabela = table, coluna_grupo = "lugar", covariaveis = "grupo", contraste = "lugar",
  correcao = "nenhuma"
)
peak <- table_named(results, "Picos")[1, ]
judge <- anova(lm(at(peak) ~ grupo, people), lm(at(peak) ~ grupo + lugar, people))
expect_near(c(peak$F, peak[["p sem correção"]]), c(judge$F[2], judge[["Pr(>F)"]][2]), 1e-9)

results <- run_card(
  "inferencia-espacial-permutacao", files, coluna_grupo = "grupo", metodo = "cluster", n_rearranjos = 60,
  simular_erro_tipo_i = TRUE, n_simulacoes = 20
)
peak <- table_named(results, "Picos")
stopifnot(nrow(peak) == 1, peak$Efeito < -1, sqrt(sum((unlist(peak[1:3]) - c(-34, -18, 44))^2)) < 10)
stopifnot(nrow(table_named(results, "Erro tipo I medido")) == 3)

# Pairs: what changes places stays with its participant, and a few pairs have few ways.
people$par <- rep(1:8, 2)
people$meses <- 12 * people$idade
table <- as_csv(people)
paired <- list(arquivo_tabela = table, coluna_grupo = "grupo", coluna_blocos = "par", metodo = "maxt")
results <- do.call(run_card, c(list("inferencia-espacial-permutacao", files), paired))
stopifnot(results$metrics[["Rearranjos"]] == 2^8)

card <- "inferencia-espacial-permutacao"
refuse <- function(pattern, ..., id = card, inputs = files) expect_refusal(pattern, id, inputs, ...)
few <- files[c(1:4, 9:12)]
refuse("menor p possível é 0,0625", arquivo_tabela = table, coluna_grupo = "grupo", coluna_blocos = "par", inputs = few)
women_then_men <- files[c(1, 3, 5, 7, 10, 12, 14, 16)]
refuse("nunca muda", coluna_grupo = "grupo", coluna_blocos = "sexo", inputs = women_then_men)
refuse("trocar os volumes de lugar não muda essa média", esquema = "permutacao")
refuse("nesta ordem: intercepto, grupopaciente, idade", coluna_grupo = "grupo", covariaveis = "idade", contraste = "1, -1")
refuse("não tem o coeficiente “grupocontrole”.*grupopaciente", coluna_grupo = "grupo", contraste = "grupocontrole")
refuse("escolhida duas vezes", coluna_grupo = "grupo", covariaveis = "grupo")
refuse("segue das outras", arquivo_tabela = table, coluna_grupo = "idade", covariaveis = "meses", id = "glm-voxelwise")
refuse("é uma série de 80 volumes", id = "glm-voxelwise", inputs = c(files[1:4], "tarefa_bold.nii.gz"))
refuse("grades diferentes", id = "glm-voxelwise", inputs = c(files[1:4], "cabeca-t1.nii.gz"))
