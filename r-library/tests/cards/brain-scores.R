source("support/python.R")
source("support/run.R")
install_model("brainiac-brainage", "whole_brain.py", "brainage.safetensors")
weights <- file.path(Sys.getenv("TV_MODELOS_DIR"), "brainiac-brainage", "brainage.safetensors")
folder <- tempfile("coorte-")
dir.create(folder)
at <- function(...) file.path(folder, ...)

# Torch takes longer to load than to do its work here. The library's processes would too.
python <- warm_python("whole_brain")
options(mc.cores = 1)
warned <- function(pattern) any(grepl(pattern, tv_warnings()))
age_of <- function(files, ...) run_card("idade-cerebral-brainiac", files, ...)
each <- function(results) table_named(results, "Idade cerebral de cada volume")

# Brains in the template's field of view, each larger and darker on one side than the last.
size <- c(30, 36, 34)
spacing <- c(182, 218, 182) / size
affine <- rbind(cbind(diag(spacing), c(-90.5, -126.5, -72.5) + spacing / 2), c(0, 0, 0, 1))
place <- (cbind(arrayInd(seq_len(prod(size)), size) - 1, 1) %*% t(affine))[, 1:3]
brain_of <- function(i) {
  inside <- colSums((t(place) - c(0, -18, 8))^2 / (c(60, 78, 58) + i)^2) < 1
  array(inside * (100 + place[, 1] * sin(i) / 3 + place[, 2] * cos(2 * i) / 3), size)
}
people <- sprintf("sub-%02d", 1:12)
files <- vapply(1:12, function(i) tv_write_nifti(brain_of(i), at(paste0(people[i], "_T1w.nii.gz")), affine = affine, type = "float32"), "")

# The first one as another machine stores it: its axes run down, to the left and to the back.
turned <- affine %*% rbind(c(0, -1, 0, size[1] - 1), c(0, 0, -1, size[2] - 1), c(-1, 0, 0, size[3] - 1), c(0, 0, 0, 1))
stored <- aperm(brain_of(1), c(3, 1, 2))[size[3]:1, size[1]:1, size[2]:1]
other <- tv_write_nifti(stored, at("virado.nii.gz"), affine = turned, type = "float32")
found <- each(age_of(c(other, files)))
stopifnot(warned("Não achei um participants.tsv"), !warned("MNI152|crânio"))
expect_near(found$`Nota do modelo`, as.numeric(ask_python("cards/brain-scores.py", weights, other, files)), 1e-4)
expect_near(found$`Nota do modelo`[1], found$`Nota do modelo`[2], 1e-5)
score <- found$`Nota do modelo`[-1]

# Scores above 120 are months.
stopifnot(max(score) > 120, any(score < 120), all(grepl("^meses, porque", found$`Nota lida como`)))
expect_near(found$`Idade cerebral (anos)`[-1], score / 12)
young <- each(age_of(files[which.min(score)]))
stopifnot(grepl("^anos, porque", young$`Nota lida como`))
expect_near(young$`Idade cerebral (anos)`, min(score))

# What is told of a person comes from the others: here a second scan of the last one must not help.
age <- round(40 + 0.5 * (score - 100) + 6 * sin(1:12), 1)
utils::write.table(
  data.frame(participant_id = people, idade = replace(age, 3, 999), grupo = rep(c("controle", "paciente"), 6)), at("participants.tsv"),
  sep = "\t", quote = FALSE, row.names = FALSE
)
again <- at("sub-12_run-2_T1w.nii.gz")
file.copy(files[12], again)
results <- age_of(c(files, again), calibrar_na_coorte = TRUE, corrigir_vies = TRUE, coluna_grupo = "grupo")
found <- each(results)
all <- data.frame(person = c(1:12, 12), score = score[c(1:12, 12)], age = replace(age, 3, NA)[c(1:12, 12)])
expected <- t(vapply(1:13, function(i) {
  others <- stats::na.omit(all[all$person != all$person[i], ])
  to_age <- stats::lm(age ~ score, others)
  others$gap <- stats::fitted(to_age) - others$age
  brain <- stats::predict(to_age, all[i, ])
  c(brain, brain - all$age[i] - stats::predict(stats::lm(gap ~ age, others), all[i, ]))
}, c(0, 0)))
expect_near(found$`Idade cerebral (anos)`, expected[, 1])
expect_near(found$`Diferença de idade corrigida (anos)`[-3], expected[-3, 2], 1e-5)
# Groups are compared at the same age, whatever was corrected.
groups <- table_named(results, "Diferença de idade corrigida em cada grupo")
of_people <- data.frame(gap = expected[, 1] - all$age, age = all$age, group = c("controle", "paciente")[2 - all$person %% 2])[c(1:2, 4:12), ]
model <- stats::lm(gap ~ age + group, of_people)
expect_near(unlist(groups[2, 6:8]), c(stats::coef(model)[[3]], stats::confint(model)[3, ]), 1e-5)
stopifnot(grepl("mesma idade, de", text_named(results)))
stopifnot(warned("1 volume não tem em “idade” uma idade"), !warned("parecem estar"), groups$Pessoas == c(5, 6))
# Groups that share no age can't be compared, nor few people.
young <- at("jovens.tsv")
for (grupo in list(ifelse(rank(age) > 6, "b", "a"), rep(c("a", "b"), 6))) {
  ages <- data.frame(participant_id = people, idade = if (grupo[2] == "b") replace(age, 1:3, 999) else age, grupo)
  utils::write.table(ages, young, sep = "\t", quote = FALSE, row.names = FALSE)
  results <- age_of(files, coluna_grupo = "grupo", arquivo_tabela = young)
  stopifnot(!any(grepl("entre os grupos", names(results$metrics))), warned("nenhuma idade em comum|só 9 pessoas"))
}
# One high score makes all of them months, which the people's ages contradict.
invisible(age_of(files[order(-score)[1:2]], coluna_idade = "anos", coluna_grupo = "grupo"))
stopifnot(!warned("não tem a coluna"), warned("Não comparei grupos"), warned("parecem estar em anos"))

refused <- function(pattern, files, ...) expect_refusal(pattern, "idade-cerebral-brainiac", files, ...)
refused("pelo menos 10 pessoas com idade na tabela, e há 9", files[1:10], corrigir_vies = TRUE)

# What the network saw can be saved, and given to it again. A volume that can't be prepared leaves the others alone.
empty <- tv_write_nifti(array(0, size), at("sub-11_run-2_T1w.nii.gz"), affine = affine)
results <- age_of(c(files[1], empty), salvar_preparados = TRUE)
stopifnot(warned("Ficaram de fora: sub-11_run-2_T1w .*mesmo valor"), nrow(each(results)) == 1)
seen <- file_named(results, "Volume preparado de sub-01_T1w")
expect_near(each(age_of(seen, preparo = "nenhum"))$`Nota do modelo`, score[1], 1e-5)
refused("lê 96 × 96 × 96", files[1], preparo = "nenhum")
refused("mesmo valor", empty)

# Masks are found by the participant. With them a head is the brain within it.
dir.create(at("mascaras"))
heads <- vapply(1:2, function(i) {
  tv_write_nifti((brain_of(i) > 0) + 0, at("mascaras", paste0(people[i], "_mask.nii.gz")), affine = affine)
  tv_write_nifti(pmax(brain_of(i), 30), at(paste0(people[i], "_cabeca.nii.gz")), affine = affine, type = "float32")
}, "")
by_mask <- each(age_of(heads, remocao_cranio = "mascara", mascaras = at("mascaras")))
expect_near(by_mask$`Nota do modelo`, score[1:2], 1e-5)
stopifnot(length(age_of(heads[1])) > 0)
stopifnot(warned("Com crânio e couro cabeludo, ao que parece: sub-01_cabeca"))
refused("nenhuma máscara para “sub-03_T1w”", files[3], remocao_cranio = "mascara", mascaras = at("mascaras"))

# A whole head, moved and unevenly bright, arrives where the template is.
refused("Falta o molde", "cabeca-t1.nii.gz", preparo = "completo")
template <- existing("cabeca-t1.nii.gz")
head <- tv_read_nifti(template)
inside <- tv_read_nifti(existing("cabeca-rotulos.nii.gz"))$data >= 2
head$data <- head$data * (0.7 + 0.6 * slice.index(head$data, 1) / head$dim[1])
moved <- rbind(c(cos(0.1), -sin(0.1), 0, 12), c(sin(0.1), cos(0.1), 0, -9), c(0, 0, 1, 15), c(0, 0, 0, 1)) %*% head$affine
raw <- tv_write_nifti(head$data, at("bruta.nii.gz"), affine = moved, type = "float32")
results <- age_of(raw, preparo = "completo", template = template, salvar_preparados = TRUE)
seen <- tv_read_nifti(file_named(results, "Volume preparado de bruta"))
there <- tv_resample(replace(head, "data", list(inside * tv_read_nifti(template)$data)), seen)$data
stopifnot(warned("“cabeca-t1.nii.gz” não tem o campo de visão do MNI152"), !warned("Escolha o preparo"))
stopifnot(stats::cor(as.vector(seen$data != 0), as.vector(there > 0)) > 0.9, stats::cor(seen$data[there > 0], there[there > 0]) > 0.9)

# The same network tells another card a probability.
install_model("brainiac-mci", "whole_brain.py", "mci.safetensors")
Sys.setenv(TV_PYTHON = normalizePath("support/warm_python"))
results <- run_card("comprometimento-cognitivo-brainiac", files, coluna_grupo = "grupo", coluna_idade = "idade")
expect_near(table_named(results, "Probabilidade de cada volume")$`Probabilidade dada pelo modelo (%)`, 100 / (1 + exp((110 - score) / 20)))
