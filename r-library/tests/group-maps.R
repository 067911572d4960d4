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
mask <- tv_read_nifti(file_named(results, "Máscara dos achados"))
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
stopifnot(nrow(table_named(results, "Erro tipo I medido")) == 4)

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

# Whole studies in a folder: a file for each number of "person", with the table's columns. Each of their 200 slices is a data
# set without any effect, of people who differ by "spread".
set.seed(8)
study <- function(person, spread = 1, ...) {
  folder <- tempfile("grupo-")
  dir.create(folder)
  size <- c(8, 8, 200)
  people <- lapply(unique(person), function(one) array(rnorm(prod(size)), size))
  visit <- ave(person, person, FUN = seq_along)
  files <- file.path(folder, sprintf("sub-%02d_ses-%d_con.nii", person, visit))
  spread <- rep_len(spread, length(files))
  for (i in seq_along(files)) {
    map <- spread[i] * (people[[match(person[i], unique(person))]] + 0.3 * array(rnorm(prod(size)), size))
    tv_write_nifti(map, files[i], affine = diag(4), type = "float32")
  }
  table <- data.frame(participant_id = sprintf("sub-%02d", person), session_id = paste0("ses-", visit), ...)
  list(files = files, arquivo_tabela = as_csv(table))
}
# In how many of the 200 the t test and the rearrangements find something, and whether the groups' spreads were warned of.
find <- function(study, ...) {
  tv_init(list(inputs = study$files, params = list(arquivo_tabela = study$arquivo_tabela, ...)))
  utils::capture.output(type = "output", {
    group <- tv_group(blocked = TRUE)
    contrast <- tv_contrast(group)
    maps <- tv_read_maps(group$files, row = group$row)
    uneven <- tv_check_spreads(group, contrast, maps$data)
  })
  one_sample <- ncol(group$design) == 1
  ways <- tv_rearrangements(group$design, 100, 1, if (one_sample) "sinal" else "permutacao", group$blocks)
  slices <- split(seq_along(maps$inside), arrayInd(maps$inside, maps$volume$dim)[, 3])
  found <- vapply(slices, function(slice) {
    fit <- tv_fit_places(maps$data[, slice], group$design, contrast$weights)
    maxima <- apply(abs(tv_rearranged_t(fit, ways, seq_len(ncol(ways$order)))), 2, max)
    c(min(2 * pt(-abs(fit$t), fit$df)) * length(slice) <= 0.05, tv_corrected_p(maxima[1], maxima) <= 0.05)
  }, c(NA, NA))
  list(rows = nrow(group$design), found = rowSums(found), uneven = uneven)
}
thrice <- rep(1:12, each = 3)
visits <- study(
  thrice, grupo = c("HC", "AD")[thrice %% 2 + 1], sitio = c("a", "b")[(thrice > 6) + 1], fase = c("x", "y", "z"),
  visita = 1:3
)
unequal <- rep(c("paciente", "controle"), c(12, 30))
cases <- list(
  list(visits, rows = 12), list(visits, coluna_grupo = "grupo", rows = 12),
  list(visits, coluna_grupo = "grupo", coluna_blocos = "sitio", rows = 12),
  list(visits, coluna_grupo = "fase", coluna_blocos = "participant_id", rows = 36),
  list(study(1:42, grupo = unequal), coluna_grupo = "grupo", rows = 42)
)
for (case in cases) {
  result <- do.call(find, case[names(case) != "rows"])
  # 5 % of 200, and three standard errors.
  stopifnot(result$rows == case$rows, result$found <= 19, !result$uneven)
}
spread <- study(1:42, ifelse(unequal == "paciente", 1.5, 1), grupo = unequal, codigo = rep(1:0, c(12, 30)))
stopifnot(find(spread, coluna_grupo = "codigo")$uneven)
for (id in c("glm-voxelwise", card)) {
  results <- run_card(
    id, spread$files, arquivo_tabela = spread$arquivo_tabela, coluna_grupo = "grupo", metodo = "maxt", n_rearranjos = 20
  )
  stopifnot(
    !any(grepl("no máximo 5%", text_named(results))),
    grepl("paciente” \\(12\\) varia 1,5", text_named(results, "Avisos"))
  )
}

# A map that was stored in another unit is named, and stays in. Others may differ by half.
named <- function(sizes) {
  tv_init(list())
  some <- study(1:12, sizes)
  tv_read_maps(some$files)
  grep("outra escala.*sub-05_.*10 vezes maiores", tv_warnings())
}
stopifnot(length(named(replace(rep(1, 12), 5, 10))) == 1, length(named(seq(1, 1.6, length.out = 12))) == 0)

# Several tests together find something by chance as seldom as one alone.
maxima <- matrix(rnorm(4000), 1000)
p <- apply(maxima, 2, function(values) tv_corrected_p(values, values))
joint <- mean(apply(p, 1, min) <= tv_joint_level(maxima, 0.05))
stopifnot(joint <= 0.05, joint > 0.045, tv_joint_level(maxima[, 1, drop = FALSE], 0.05) == 0.05)

# The mean map of a person, and the control as the reference of the groups.
results <- run_card("glm-voxelwise", visits$files, arquivo_tabela = visits$arquivo_tabela, coluna_grupo = "grupo")
effect <- tv_read_nifti(file_named(results, "Mapa do efeito"))$data
judge <- vapply(visits$files, function(file) tv_read_nifti(file)$data[3, 4, 5], 0)
stopifnot(abs(effect[3, 4, 5] - mean(judge[thrice %% 2 == 1]) + mean(judge[thrice %% 2 == 0])) < 1e-6)
stopifnot(any(grepl("AD menos HC", text_named(results))), any(grepl("sub-12", text_named(results, "Avisos"))))
within <- function(pattern, ...) refuse(pattern, inputs = visits$files, arquivo_tabela = visits$arquivo_tabela, ...)
for (column in c("fase", "visita")) within("Inferência espacial.*“participant_id” em “Blocos", coluna_grupo = column)
within("Tire essa coluna", coluna_grupo = "grupo", covariaveis = "fase")

# Names that leave open whose the volumes are.
warned <- function(names) {
  copies <- file.path(tempdir(), names)
  stopifnot(file.copy(visits$files[seq_along(names)], copies, overwrite = TRUE))
  results <- run_card("glm-voxelwise", copies)
  any(vapply(results$artifacts, function(output) grepl("começam com “P01”", paste0("", output$content))[1], NA))
}
stopifnot(warned(paste0("P0", rep(1:3, each = 2), "_visita", 1:2, ".nii")), !warned(sprintf("con_0001_P%02d.nii", 1:6)))

# Single zeros are values, and a masked lesion is none.
inside <- replace(array(0, c(20, 20, 12)), as.matrix(expand.grid(4:17, 4:17, 3:10)), 1)
lesion <- as.matrix(expand.grid(6:9, 6:9, 4:7))
masked <- vapply(1:20, function(i) {
  map <- round(inside * rnorm(length(inside), sd = 20))
  if (i == 7) map[lesion] <- 0
  tv_write_nifti(map, tempfile(fileext = ".nii"), affine = diag(4), type = "float32")
}, "")
found <- replace(inside * 0, tv_read_maps(masked)$inside, 1)
stopifnot(found[inside == 0] == 0, found[lesion] == 0, sum(found) > 0.99 * sum(replace(inside, lesion, 0)))
