source("support/run.R")
source("support/python.R")

folder <- tempfile("tarefa-")
dir.create(folder)
save <- function(data, name) utils::write.csv(data, file.path(folder, paste0(name, ".csv")), row.names = FALSE)

# Blocks, impulses and weights at odd times, one of them before the first volume.
set.seed(5)
events <- data.frame(onset = c(-3.1, 12.3, 40, 61.7, 90.2), duration = c(2, 0, 15.5, 0.3, 0), weight = c(1, 1, 1, -0.5, 2))
times <- (0:59 + 0.5) * 2.2
save(events, "events")
save(cbind(times, tv_response_columns(events, times, "dupla_gama_td_dd", 2.2 / 16)), "regressors")

# The example, with the noise's memory known, a censored volume and a contrast over two conditions.
motion <- tv_read_table(existing("tarefa_movimento.tsv"))
motion$Censurado <- as.integer(seq_len(80) == 55)
motion$framewise_displacement <- tv_displacement(as.matrix(motion[1:6]))$power
table <- file.path(folder, "volumes.csv")
utils::write.csv(motion, table, row.names = FALSE)
files <- c("tarefa_bold.nii.gz", "tarefa_events.tsv", table)
results <- run_card("fmri-tarefa-glm", files, ruido = "ar1_fixo", rho = 0.4, contrastes = "mais = mao; menos = 0,5*mao - visual")
design <- table_named(results, "Desenho")
stopifnot(names(design)[c(2:4, 9, 14)] == c("mao", "visual", "trans_x", "rot_z", "censura_55"), ncol(design) == 14)
save(design[-1], "design")
for (kind in c("efeito", "erro")) {
  title <- c(efeito = "Mapa do efeito, menos", erro = "Mapa do erro-padrão, menos")[[kind]]
  file.copy(file_named(results, title), file.path(folder, paste0(kind, ".nii.gz")))
}
differences <- ask_python("cards/task-glm.py", folder, existing("tarefa_bold.nii.gz"))
if (!identical(differences, "compared")) stop("differs from NiPy or statsmodels: ", paste(differences, collapse = ", "))

# The areas of the example are where they were put, also without an assumed shape.
for (base in c("dupla_gama_td", "fir")) {
  found <- table_named(run_card("fmri-tarefa-glm", files, base = base, fir_pico = "6, 20"), "Contrastes")
  away <- as.matrix(found[c("x (mm)", "y (mm)", "z (mm)")]) - rbind(c(-34, -18, 44), c(0, -66, 4))
  stopifnot(found$Contraste == c("mao", "visual"), sqrt(rowSums(away^2)) < 12)
}

# Censored is also who has a column of its own among the confounds.
motion$motion_outlier00 <- as.integer(seq_len(80) == 12)
utils::write.csv(motion, table, row.names = FALSE)
told <- text_named(run_card("fmri-tarefa-glm", files, confundidores = "todas"))
stopifnot(grepl("com 78 volumes (além dos censurados: 2)", told, fixed = TRUE))

# Without confounds and drift only the constant is left beside the task. Events without a duration are told.
events_only <- file.path(folder, "sem-duracao.tsv")
writeLines(sub("^([^\t]+)\t[^\t]+\t", "\\1\tn/a\t", readLines(existing("tarefa_events.tsv"))), events_only)
writeLines(c(readLines(existing("tarefa_events.tsv"), 1), readLines(events_only)[-1]), events_only)
plain <- run_card("fmri-tarefa-glm", c(files[1], events_only), tendencia = "nenhuma")
stopifnot(
  names(table_named(plain, "Desenho")) == c("tempo (s)", "mao", "visual", "constante"),
  grepl("contam como impulsos", tv_warnings())
)

# The same run twice: the same effect with an error smaller by the root of two.
maps <- lapply(list(files[1:2], files[c(1, 1, 2, 2)]), function(files) {
  results <- run_card("fmri-tarefa-glm", files)
  lapply(c("Mapa do efeito, mao", "Mapa do erro-padrão, mao"), function(title) {
    tv_read_nifti(file_named(results, title))$data
  })
})
inside <- maps[[1]][[2]] > 0
ratio <- maps[[1]][[2]][inside] / maps[[2]][[2]][inside]
stopifnot(abs(ratio - sqrt(2)) < 1e-5, abs(maps[[1]][[1]] - maps[[2]][[1]]) < 1e-5)

# Noise with a memory of 0.4, in a series without every seventh volume: the memory is found, and a model with many columns
# finds an effect by chance in 5 % of the voxels.
places <- setdiff(1:140, seq(7, 140, 7))
noise <- unclass(stats::filter(matrix(rnorm(190 * 20000), 190), 0.4, "recursive"))[50 + places, ]
block <- tv_response_columns(data.frame(onset = c(20, 100, 180), duration = 20, weight = 1), places * 2, "dupla_gama", 0.1)
design <- cbind(block, tv_slow_cosines(places, 140, 2, 40), matrix(rnorm(120 * 10), 120), 1)
fit <- tv_fit_series(noise, design, diag(ncol(design))[, 1, drop = FALSE], places)
found <- mean(abs(fit$effect / fit$error) > qt(0.975, fit$left))
stopifnot(abs(fit$rho - 0.4) < 0.01, found > 0.045, found < 0.056)

# Names with signs and digits, and a modulator whose effect is known.
trials <- data.frame(onset = seq(5, 215, 14), trial_type = c("2", "2-back"), rt = c(1, 1, 2, 2, 3, 3, 1, 1))
shape <- tv_response_columns(data.frame(onset = trials$onset, duration = 0, weight = trials$rt), (0:79 + 0.5) * 3, "dupla_gama", 0.1)
small <- list(affine = diag(c(4, 4, 4, 1)), tr = 3)
series <- array(rep(rep(c(100, 900), each = 108), 80), c(6, 6, 6, 80)) + rep(7 * shape, each = 216) + rnorm(216 * 80, 0, 0.01)
path <- tv_write_nifti(series, tempfile(fileext = ".nii"), small, type = "float32")
text <- function(events) paste(c(paste(names(events), collapse = ","), do.call(paste, c(events, sep = ","))), collapse = "\n")
results <- run_card(
  "fmri-tarefa-glm", c(path, text(trials)), modulador = "rt", escala = "bruto", contrastes = "a = 2-back:rt; b = 2-back - 2*2\nc = 2:rt"
)
expect_near(table_named(results, "Contrastes")$Efeito[c(1, 3)], c(7, 7), 0.02)
expect_near(table_named(results, "Contrastes")$Efeito[2], -7 * mean(trials$rt), 0.02)
told <- strsplit(text_named(results), "\n")[[1]]
stopifnot(grepl("“2-back:rt” dá .* no pico de um evento, por unidade de “rt”", told[3]), grepl("“2-back - 2\\*2” dá .* um evento\\.$", told[4]))

# Volumes that were removed, as the table's numbers tell, leave the others at their times.
kept <- setdiff(1:80, c(3, 30:41))
path <- tv_write_nifti(series[, , , kept], tempfile(fileext = ".nii"), small, type = "float32")
gaps <- text(data.frame(volume = kept, Censurado = 0))
results <- run_card("fmri-tarefa-glm", c(path, text(trials), gaps), modulador = "rt", escala = "bruto", confundidores = "nenhum")
expect_near(table_named(results, "Contrastes")$Efeito, 7 * mean(trials$rt) * c(1, 1), 0.02)

# A series that says so needs that table: the one chosen, or the preparation's beside it.
lacking <- file.path(folder, "sub-01_desc-preparo_bold.nii")
tv_write_nifti(series[, , , kept], lacking, small, type = "float32", description = "Serie preparada; faltam volumes")
expect_refusal("só a tabela por volume do mesmo preparo", "fmri-tarefa-glm", c(lacking, text(trials)))
dir.create(file.path(folder, "preparo"))
beside <- file.path(folder, "preparo", basename(lacking))
invisible(file.rename(lacking, beside))
writeLines(gaps, file.path(folder, "preparo", "movimento.csv"))
again <- run_card("fmri-tarefa-glm", c(beside, text(trials)), modulador = "rt", escala = "bruto")
expect_near(table_named(again, "Contrastes")$Efeito, table_named(results, "Contrastes")$Efeito)

# In a series where censored volumes were interpolated that table tells which they are, but not that the head's motion is to enter.
dir.create(file.path(folder, "interpolado"))
bridged <- file.path(folder, "interpolado", basename(lacking))
still <- replace(series, rep(seq_len(80) %in% 30:41, each = 216), series[, , , 29])
tv_write_nifti(still, bridged, small, type = "float32", description = "Serie preparada; interpolados")
expect_refusal("interpolados, e só a tabela por volume do mesmo preparo diz quais", "fmri-tarefa-glm", c(bridged, text(trials)))
moved <- data.frame(volume = 1:80, tv_volume_table(matrix(rnorm(480), 80, dimnames = list(NULL, tv_motion_names())), 0, 0, 1:80 %in% 30:41)[-1])
utils::write.csv(moved, file.path(folder, "interpolado", "movimento.csv"), row.names = FALSE)
again <- run_card("fmri-tarefa-glm", c(bridged, text(trials)), modulador = "rt", escala = "bruto")
stopifnot(table_named(again, "Corridas")[["Volumes censurados"]] == 12, !"trans_x" %in% names(table_named(again, "Desenho")))
expect_near(table_named(again, "Contrastes")$Efeito, 7 * mean(trials$rt) * c(1, 1), 0.02)

# People's series may lie together, each with the table that is called like it.
together <- file.path(folder, "interpolado", c("P05_mao-preparo.nii", "P06_mao-preparo.nii"))
stopifnot(file.copy(bridged, together), is.null(tv_volume_table_beside(together[1], 80, "Censurado")))
stopifnot(file.copy(file.path(folder, "interpolado", "movimento.csv"), own <- sub("preparo.nii", "movimento.csv", together, fixed = TRUE)))
stopifnot(vapply(together, tv_volume_table_beside, "", 80, "Censurado") == own)

# A change of 1 % is told as such, however short the events are; conditions of unlike lengths have none in common.
brief <- data.frame(onset = seq(6, 216, 14), duration = 0.5, trial_type = c("a", "b"))
answer <- tv_response_columns(data.frame(brief[1:2], weight = 1), (0:79 + 0.5) * 3, "dupla_gama", 0.1)
single <- tv_response_columns(data.frame(onset = 0, duration = 0.5, weight = 1), seq(0, 30, 0.1), "dupla_gama", 0.1)
data <- array(1000 * (1 + 0.01 * rep(answer / max(single), each = 216)) + rnorm(216 * 80, 0, 0.1), c(6, 6, 6, 80))
data[1:3, , , ] <- data[1:3, , , ] / 100
path <- tv_write_nifti(data, tempfile(fileext = ".nii"), small, type = "float32")
told <- run_card("fmri-tarefa-glm", c(path, text(brief)))$metrics
expect_near(unlist(told[1:2]), c(1, 1), 0.02)
brief$duration[brief$trial_type == "b"] <- 12
# Within one condition the usual length counts; what comes after the last volume asks for nothing.
brief <- rbind(brief, data.frame(onset = c(13, 400), duration = c(20, 5), trial_type = c("a", "fim")))
unlike <- run_card("fmri-tarefa-glm", c(path, text(brief)), contrastes = "x = a - b; y = a")
stopifnot(
  names(unlike$metrics)[1] == "Maior t, x", grepl("durações diferentes", text_named(unlike)),
  grepl("no pico de um evento de 0,5 s.", text_named(unlike), fixed = TRUE)
)

# Events as other programs write them: the same as the example's, whose conditions are "mao" and "visual".
other <- tv_read_table(existing("tarefa_events.tsv"))
other <- data.frame(onset = other$onset, Duration = other$duration, trial_type = NA, Condition = other$trial_type)
other$Condition[1:2] <- toupper(other$Condition[1:2])
same <- run_card("fmri-tarefa-glm", c("tarefa_bold.nii.gz", text(rbind(other, other[3:4, ]))), contrastes = "x = MAO - visual")
stopifnot(length(tv_warnings()) == 1, grepl("^Em .* 2 linhas repetem", text_named(same)))
nameless <- run_card("fmri-tarefa-glm", c("tarefa_bold.nii.gz", text(rbind(other, replace(other[3:4, ], "Condition", NA)))))
stopifnot(grepl("2 eventos não têm condição", text_named(nameless)))
# A row for the stimulus and one for the answer to it, which alone tells the modulator.
answered <- rbind(transform(trials, rt = NA), trials)
again <- run_card("fmri-tarefa-glm", c(beside, text(answered)), modulador = "rt", escala = "bruto")
expect_near(table_named(again, "Contrastes")$Efeito, table_named(results, "Contrastes")$Efeito)
plain <- run_card("fmri-tarefa-glm", c("tarefa_bold.nii.gz", "tarefa_events.tsv"), contrastes = "x = mao - visual")
expect_near(same$metrics, unlist(plain$metrics))

# Rest is what all others are compared with, also where "interesse" holds its name, unless a contrast asks for it or there is nothing else.
blocks <- tv_read_table(existing("tarefa_events.tsv"))
names(blocks)[3] <- "Trial type"
rested <- rbind(blocks, data.frame(onset = blocks$onset + blocks$duration, duration = 5, `Trial type` = "Rest", check.names = FALSE))
modelled <- function(events, ...) names(table_named(run_card("fmri-tarefa-glm", c("tarefa_bold.nii.gz", text(events)), tendencia = "nenhuma", ...), "Desenho"))[-1]
stopifnot(
  modelled(rested, contrastes = "x = mao - visual") == c("mao", "visual", "constante"), grepl("A linha de base inclui “Rest”", text_named(tv_results())),
  modelled(rested, contrastes = "x = mao - rest") == c("mao", "Rest", "visual", "constante"),
  modelled(rested[rested[[3]] == "Rest", ]) == c("Rest", "constante")
)
# Another column may tell the condition as well as the answer.
names(blocks)[3] <- "resposta"
stopifnot(modelled(blocks) == c("evento", "constante"), grepl("^Todos os eventos contaram como uma condição só. Se “resposta” diz", text_named(tv_results())))

# A series whose confounds were taken out, and its mean with them.
cleaned <- tv_write_nifti(series - c(rowMeans(series, dims = 3)), tempfile(fileext = ".nii"), small, type = "float32")
expect_refusal("já não tem o sinal médio", "fmri-tarefa-glm", c(cleaned, text(trials)))

# Which events belong to which series: by their names, and by their order where these don't tell.
paired <- functions_of("fmri-tarefa-glm")$paired
of_run <- function(run, kind) paste0("sub-01_task-mao_run-", run, "_", kind)
cases <- list(
  list(of_run(c(1, 2, 10), "bold.nii"), of_run(c("10", "01", "02"), "events.tsv"), c(2, 3, 1)),
  list(c("b.nii", "a.nii"), c("d.tsv", "c.tsv"), 1:2),
  list(c("a.nii", of_run(2, "bold.nii")), of_run(2:3, "events.tsv"), 2:1),
  list(c(of_run(2, "bold.nii"), "a.nii"), c("c.tsv", of_run("02", "events.tsv")), 2:1),
  list(of_run(1:2, "bold.nii"), of_run(2:3, "events.tsv"), "corridas diferentes"),
  list("sub-01_bold.nii", "sub-02_events.tsv", "participantes diferentes"),
  list("sub-01_ses-1_bold.nii", "sub-1_ses-01_task-mao_events.tsv", 1),
  list(paste0("S01_run", 1:2, ".nii.gz"), c("S01_run2_log.tsv", "S01_run_01_log.tsv"), 2:1),
  list(paste0("S01_run", 3:1, ".nii.gz"), paste0("log_S01_r", 1:3, ".csv"), 3:1),
  list(c("manha.nii", "tarde.nii"), c("log tarde.csv", "log manhã.csv"), 2:1),
  list(paste0("S01_", c("antes", "depois"), ".nii"), paste0("log_", c("post", "pre"), ".csv"), 2:1),
  list(paste0("S01_", c("baseline", "followup"), ".nii"), paste0("log_", c("post", "pre"), ".csv"), 2:1),
  list(c("run1/bold.nii", "run2/bold.nii"), c("run2/log.tsv", "run1/log.tsv"), 2:1)
)
for (case in cases) {
  found <- tryCatch(match(paired(case[[1]], case[[2]], c("", "")), case[[2]]), tv_failure = conditionMessage)
  stopifnot(if (is.character(case[[3]])) grepl(case[[3]], found) else found == case[[3]])
}
stopifnot(sum(grepl("a ordem em que foram escolhidos decidiu: “b.nii” com “d.tsv”, “a.nii” com “c.tsv”", tv_warnings())) == 1)

# A header that gives the time between volumes in milliseconds, without their unit.
path <- tv_write_nifti(series, tempfile(fileext = ".nii"), replace(small, "tr", 3000), type = "float32")
results <- run_card("fmri-tarefa-glm", c(path, text(trials)), modulador = "rt", escala = "bruto")
stopifnot(table_named(results, "Corridas")[["TR (s)"]] == 3, any(grepl("milissegundos", tv_warnings())))

blocks <- "onset,duration,trial_type\n10,20,a\n90,20,a\n50,20,b\n130,20,b\n"
same <- paste0(blocks, "10,20,c\n90,20,c\n")
cases <- list(
  list("Falta o arquivo de eventos", "clinica.tsv"),
  list("2 séries e 1 arquivo de eventos", c(files[1], blocks)),
  list("fora da série", gsub("0,20", "0000,20", blocks)),
  list("juntas dizem o mesmo", same),
  list("não separam “a” e “c”", same, contrastes = "x = a - c"),
  list("Não há eventos da condição “d”", blocks, condicoes = "a, d"),
  list("não entendi “d”", blocks, contrastes = "x = a - 2*d"),
  list("sinal de igual", blocks, contrastes = "a - b"),
  list("não tem a coluna “rt”", blocks, modulador = "rt"),
  list("nenhum evento dentro da série preenche", "onset,trial_type\n0,a\n30,a\n", base = "fir", contrastes = "x = a#1", fir_compartimentos = 24),
  list("graus de liberdade", blocks, corte_passa_alta = 10, base = "fir", fir_compartimentos = 20),
  list("120 linhas", c(blocks, "clinica.tsv"))
)
for (case in cases) {
  do.call(expect_refusal, c(list(case[[1]], "fmri-tarefa-glm", c("tarefa_bold.nii.gz", case[[2]])), case[-(1:2)]))
}
