# The three cards that measure a model on the person's own cases, beside scipy and scikit-learn.
source("support/run.R")
source("support/python.R")

folder <- tempfile("casos, com vírgula ")
dir.create(folder)
judged <- strsplit(ask_python("cards/validar-modelo.py", folder), " ")
judged <- stats::setNames(lapply(judged, function(line) as.numeric(line[-1])), vapply(judged, `[`, "", 1))

summary_of <- function(id, ...) {
  results <- run_card(id, ...)
  files <- Filter(function(artifact) basename(c(artifact$path, "")[1]) == "validacao-local.json", results$artifacts)
  c(tv_read_json(files[[1]]$path), list(results = results))
}

# Stops unless the judge's figures of this name are those of the summary; one number is the mean, four are all.
expect_judged <- function(name, summary) {
  ours <- judged[startsWith(names(judged), paste0(name, "."))]
  stopifnot(length(ours) > 0)
  for (full in names(ours)) {
    measure <- summary$metricas[[sub(".*\\.", "", full)]]
    found <- if (length(ours[[full]]) == 1) measure$media else c(measure$mediana, measure$iqr, measure$media)
    tryCatch(expect_near(found, ours[[full]], 1e-5), error = function(e) stop(full, ": ", conditionMessage(e), call. = FALSE))
  }
}

# --- Masks ---

at <- function(name) file.path(folder, paste0(name, ".nii.gz"))
pairs <- function(references, predictions) {
  as_csv(data.frame(exame = sprintf("%03d", seq_along(references)), referencia = references, predicao = predictions))
}
validate_masks <- function(references, predictions) {
  summary_of(
    "validar-modelo-segmentacao", pairs(references, predictions), modelo_id = "synthstroke", col_id = "exame",
    col_referencia = "referencia", col_predicao = "predicao"
  )
}
cases <- sprintf("%02d", 0:29)
manual <- at(paste0(cases, ", manual"))
model <- at(paste0(cases, ", modelo"))
all <- validate_masks(manual, model)
few <- validate_masks(manual[1:3], model[1:3])
expect_judged("masks30", all)
expect_judged("masks3", few)
interval <- all$metricas$dice$ic95
stopifnot(
  all$n == 29, few$n == 2, is.null(few$metricas$dice$ic95), is.null(all$pesoSha256),
  interval[1] < all$metricas$dice$media, interval[2] > all$metricas$dice$media
)

# What can't be compared is named and doesn't count.
cut <- at("cortada")
writeBin(readBin(model[4], "raw", 200), cut)
some <- validate_masks(manual[c(1, 4:6)], c(model[1], cut, at("outra-grade"), at("que-falta")))
reasons <- table_named(some$results, "Exames")[["Ficou de fora porque"]]
stopifnot(some$n == 1, some$metricas$taxa_falha$media == 0.75, nzchar(reasons) == c(FALSE, TRUE, TRUE, TRUE))
stopifnot(grepl("lugares diferentes", reasons[3]))

# Nobody's mask is measured by somebody else's, and what was paired by order is told first.
copied <- function(from, name) {
  file.copy(from, at(name))
  at(name)
}
people <- validate_masks(
  c(copied(manual[1], "P01_manual"), copied(manual[2], "P02_manual")), c(copied(model[1], "p1-wmh-lesoes"), copied(model[2], "P03-wmh-lesoes"))
)
stopifnot(people$n == 1, grepl("pessoas diferentes", table_named(people$results, "Exames")[["Ficou de fora porque"]][2]))
# Rows that were moved: "001/gt" beside "002/pred".
in_folders <- function(name, ids, from) {
  for (id in ids) dir.create(file.path(folder, id), recursive = TRUE, showWarnings = FALSE)
  mapply(copied, from, file.path(ids, name), USE.NAMES = FALSE)
}
for (case in list(
  list(c("001", "002", "003"), c("001", "003", "004")), list(c("controles/07", "pacientes/07", "pacientes/08"), c("controles/07", "pacientes/08", "controles/08")),
  list(c("011_S_0003", "002_S_0295", "002_S_0413"), c("011_S_0003", "002_S_0413", "002_S_0295")),
  list(c("002_S_0413", "002_S_0295", "011_S_0003", "011_S_0021"), c("002_S_0295_I41301", "002_S_0413_I41296", "011_S_0003_I41283", "011_S_0021_I41290"))
)) {
  moved <- validate_masks(in_folders("gt", case[[1]], manual[1]), in_folders("pred", case[[2]], model[1]))
  stopifnot(nzchar(table_named(moved$results, "Exames")[["Ficou de fora porque"]]) == !startsWith(case[[2]], case[[1]]))
}
visits <- validate_masks(in_folders("gt", c("antes/07", "depois/07"), manual[1]), in_folders("pred", c("depois/07", "antes/07"), model[1]))
stopifnot(visits$n == 2)
by_order <- run_card(
  "validar-modelo-segmentacao",
  as_csv(data.frame(referencia = manual[1:2], predicao = model[1:2], par_feito_por = c("ordem", "nome"))),
  modelo_id = "synthstroke", col_referencia = "referencia", col_predicao = "predicao"
)
stopifnot(startsWith(text_named(by_order, "Resultado"), "1 de 2 pares foram feitos pela ordem"))

regions <- validate_masks(at(paste0("regioes-", 0:2, "-manual")), at(paste0("regioes-", 0:2, "-modelo")))
expect_judged("regions", regions)
stopifnot(is.null(regions$metricas$sensibilidade_lesao))
expect_refusal(
  "^As máscaras do modelo têm 2 rótulos.*máscara de lesão que o modelo grava", "validar-modelo-segmentacao", pairs(at("lesao"), at("regioes-1-modelo")),
  modelo_id = "wmh-synthseg", col_referencia = "referencia", col_predicao = "predicao"
)
# What one program writes as 1, another writes as 255.
same <- validate_masks(at(c("lesao", "lesao-255")), at(c("lesao", "lesao")))
stopifnot(same$n == 2, same$metricas$dice$media == 1, any(grepl("(1 e 255)", tv_warnings(), fixed = TRUE)))

# Two empty masks say nothing of outlines; a false lesion on an empty reference counts as a miss.
blank <- file.path(folder, "vazia.nii.gz")
lesion <- tv_read_nifti(at("lesao"))
tv_write_nifti(lesion$data * 0L, blank, like = lesion)
sparse <- validate_masks(c(at("lesao"), blank, blank, blank), c(at("lesao"), blank, blank, at("lesao")))
stopifnot(sparse$n == 2, sparse$metricas$dice$mediana == 0.5, sparse$metricas$pares_vazios$media == 2)

# The weights are those of the runs that made the predictions, when these agree.
in_run <- function(run, file, digest) {
  out <- file.path(folder, run, "out")
  dir.create(out, recursive = TRUE)
  record <- list(modelId = "synthstroke", pesos = list(list(arquivo = "a", sha256Local = digest)))
  writeLines(tv_to_json(record), file.path(dirname(out), "ficha-modelo.json"))
  file.copy(file, out)
  file.path(out, basename(file))
}
made <- c(in_run("a", model[1], "abc"), in_run("b", model[4], "abc"), in_run("c", model[5], "def"))
stopifnot(
  validate_masks(manual[c(1, 4)], made[1:2])$pesoSha256 == "abc",
  is.null(validate_masks(manual[c(1, 4, 5)], made)$pesoSha256)
)

# --- Scores, in a table as Excel writes it in Brazil ---

scores <- readBin(file.path(folder, "escores.csv"), "raw", 1e5)
three <- file.path(folder, "tres.csv")
writeBin(scores[seq_len(grepRaw("\n", scores, all = TRUE)[4])], three)
for (table in list(c("30", file.path(folder, "escores.csv")), c("3", three))) {
  classes <- summary_of(
    "validar-modelo-escore", table[2], modelo = "brainiac-mci", coluna_referencia = "condição",
    coluna_predicao = "probabilidade"
  )
  numbers <- summary_of(
    "validar-modelo-escore", table[2], modelo = "brainiac-brainage", coluna_referencia = "idade",
    coluna_predicao = "idade prevista"
  )
  expect_judged(paste0("classes", table[1]), classes)
  expect_judged(paste0("numbers", table[1]), numbers)
  stopifnot(classes$n == as.numeric(table[1]), is.null(classes$metricas$auc$ic95) == (table[1] == "3"))
}
# Scores on a scale of their own have no calibration, and hits only at a declared threshold.
score <- function(...) {
  summary_of(
    "validar-modelo-escore", "clinica.tsv", modelo = "x", coluna_referencia = "converteu",
    coluna_predicao = "depressao (pontos)", ...
  )$metricas
}
stopifnot(
  is.null(score()$sensibilidade), is.null(score()$brier), score()$auc$media > 0, score(limiar = 5)$sensibilidade$media > 0
)
unmarked <- run_card(
  "validar-modelo-escore", "clinica.tsv", modelo = "x", coluna_referencia = "converteu", coluna_predicao = "depressao (pontos)", limiar = 99
)
stopifnot(grepl("acha 0% dos casos “1”, e não marca ninguém", text_named(unmarked)))

# --- Events ---

night <- summary_of(
  "validar-modelo-eventos", file.path(folder, c("noite-manual.tsv", "noite-modelo.tsv")), modelo = "sleepfm-stager"
)
expect_judged("night", night)
stopifnot(night$n == 1, is.null(night$metricas$sensibilidade))

# What the reference calls the stages doesn't change what is found, and a name that nobody knows isn't passed over.
manual <- tv_read_table(file.path(folder, "noite-manual.tsv"))
called <- function(...) {
  table <- manual
  table[[3]] <- c(...)[sub(".* ", "", manual[[3]])]
  c(as_csv(table[-2]), file.path(folder, "noite-modelo.tsv"))
}
renamed <- function(...) run_card("validar-modelo-eventos", called(...), modelo = "sleepfm-stager")
for (names in list(c("W", 1:3, "R"), c("Wake", "S1", "S2", "S4", "REM"))) {
  expect_near(renamed(stats::setNames(names, tv_stage_names()))$metrics$Kappa, night$metricas$kappa$media)
}
stopifnot(grepl("^Em “.*tempo tem marcas que não são um estágio conhecido: “Leve”", text_named(renamed(W = "W", N1 = "Leve", N2 = "N2", N3 = "N3", R = "R"))))
stopifnot(startsWith(text_named(renamed(W = "W", N1 = "", N2 = "N2", N3 = "N3", R = "R")), "A referência é"))
# What fills a part of the night may be the stage that the table lacks, also where both tables call it so.
for (case in list(
  list(called(W = "W", N1 = "Leve", N2 = "Leve", N3 = "Profundo", R = "R"), "o estágio N2, e há .*“Leve”, “Profundo”. A concordância do resto"),
  list(called(W = "Vaken", N1 = "N1", N2 = "N2", N3 = "N3", R = "R"), "o estágio W, e há .*“Vaken”. A concordância")
)) for (files in list(case[[1]], case[[1]][c(1, 1)])) expect_refusal(case[[2]], "validar-modelo-eventos", files, modelo = "sleepfm-stager")
changes <- "onset,stage\n0,Vaken\n600,Stadium 1\n900,REM\n1500,Vaken\n1800,REM\n2400,Stadium 2\n"
expect_refusal("o estágio W nem o N2, e há .*“Vaken”, “Stadium 1”", "validar-modelo-eventos", c(changes, changes), modelo = "sleepfm-stager")
# A nap may have no N2, and what happens during a stage is none. Neither is time that nobody could score, which is told, nor one row.
nap <- "onset,duration,stage\n0,300,W\n90,40,Apneia\n300,600,N1\n420,90,Apneia\n900,300,W\n"
moved <- "onset,duration,sleep_stage\n0,300,W\n300,600,N1\n900,120,Movement\n1020,180,W\n"
awake <- "onset,duration,stage\n0,1200,W\n"
for (case in list(list(nap, nap, 1), list(moved, nap, 1), list(nap, awake, 0), list(awake, awake, NaN))) {
  compared <- run_card("validar-modelo-eventos", c(case[[1]], case[[2]]), modelo = "sleepfm-stager")
  stopifnot(identical(compared$metrics$Kappa, case[[3]]), grepl("10% do tempo.*“Movement”", text_named(compared)) == (case[[1]] == moved))
}
expect_refusal("uma marca para cada momento \\(1, 2, -1", "validar-modelo-eventos", called(W = 0, N1 = 1, N2 = 2, N3 = 3, R = -1), modelo = "sleepfm-stager")
strange <- called(W = "Éveil", N1 = "Stade 1", N2 = "Stade 2", N3 = "Stade 3", R = "Rêve")
expect_refusal("uma marca para cada momento \\(", "validar-modelo-eventos", strange[c(1, 1)], modelo = "sleepfm-stager")
listed <- data.frame(onset = cumsum(1:30), stage = c(0, 1, 2, 3, 2, 5))
expect_refusal("uma marca para cada momento \\(0, 1", "validar-modelo-eventos", as_csv(listed)[c(1, 1)], modelo = "sleepfm-stager")
# A list of events may say in which stage each happened.
arousals <- data.frame(onset = 400 * 1:40, duration = 3 + 1:40 %% 7, stage = c("W", "N1", "N2", "N2", "R"))
found <- run_card("validar-modelo-eventos", c(as_csv(arousals), as_csv(arousals[-(1:10), ])), modelo = "x")
stopifnot(found$metrics$Sensibilidade == 0.75, grepl("^As duas tabelas dizem em que estágio", text_named(found)))
# Below a heading that nobody knows nothing names the stages. Heartbeats, breaths and the windows of a seizure follow each other, too.
names(manual)[3] <- "AASM"
rest <- data.frame(onset = c(0, 600, 1500), duration = c(600, 900, 900), AASM = c("W", "N1", "N2"))
epochs <- data.frame(onset = 30 * 0:79, duration = 30, AASM = c("W", "N1"))
arousals <- data.frame(onset = manual$onset[9 * 1:9] + 7, duration = 5, AASM = "Arousal")
for (files in list(
  c(as_csv(manual), file.path(folder, "noite-modelo.tsv")), c(as_csv(rbind(manual, arousals)), as_csv(manual)), c(as_csv(rest), as_csv(epochs))
)) {
  expect_refusal("uma marca para cada momento, e assim", "validar-modelo-eventos", files, modelo = "x")
}
# A model that also writes down when there is no seizure would find them all.
windows <- data.frame(onset = 10 * 0:49, duration = 10, event = rep(c("background", "seizure"), c(4, 1)))
expect_refusal("uma marca para cada momento \\(background, seizure", "validar-modelo-eventos", as_csv(windows)[c(1, 1)], modelo = "x")
for (windows in list(
  data.frame(onset = 1:99), data.frame(onset = 1:99, event = "R"), data.frame(onset = 3 * 1:99, duration = 3), data.frame(onset = cumsum(rep(3:5, 33)), duration = rep(c(4, 5, 3), 33)), data.frame(onset = 1:99, duration = 1, event = rep(c("crise focal", "crise", "crise"), 33))
)) {
  stopifnot(identical(run_card("validar-modelo-eventos", as_csv(windows)[c(1, 1)], modelo = "x")$metrics$F1, 1))
}

marks <- function(...) paste0("onset,duration\n", paste0(..., "\n", collapse = ""))
seizures <- marks(c("100,40", "900,60", "5000,30"))
events <- function(marked) {
  found <- summary_of("validar-modelo-eventos", c(seizures, marked), modelo = "seizure-transformer", duracao_h = 12)
  vapply(found$metricas, function(measure) c(measure$media, NA)[1], 0)[c("sensibilidade", "precisao", "f1", "falsos_positivos_dia")]
}
# One touches the end of a seizure without sharing time with it, two lie in the same one.
expect_near(events(marks(c("140,10", "890,20", "930,5", "5010,0", "7000,9"))), c(2 / 3, 3 / 5, 12 / 19, 4))
# Marks over half of the recording, partly twice, find everything.
long <- run_card("validar-modelo-eventos", c(seizures, marks(c("0,18000", "4000,17600"))), modelo = "seizure-transformer", duracao_h = 12)
stopifnot(long$metrics$F1 == 1, grepl("^As marcas do modelo cobrem 50% do registro, e 99,4% do tempo marcado fica fora", text_named(long)))
none <- events("onset,duration\n")
stopifnot(none[["sensibilidade"]] == 0, is.na(none[["precisao"]]), none[["falsos_positivos_dia"]] == 0)

# Beside the seizures a reference marks other things, which nobody looks for; an alarm over them is false.
kinds <- functions_of("validar-modelo-eventos")
labels <- c(
  "Crise focal", "crises", "Seizure 2", "fnsz", "Convulsão sem febre", "Olhos fechados", "pré-crise", "Fim da crise", "interictal", "sem crises", "Seizure end",
  "Crise não epiléptica", "nonepileptic seizure", "Anti-seizure drug"
)
stopifnot(kinds$names_seizure(labels) == (seq_along(labels) <= 5))
compared <- function(labels, model) {
  rows <- function(onset, label) data.frame(onset = onset, duration = 20, trial_type = label)
  run_card("validar-modelo-eventos", c(
    as_csv(rows(100 * seq_along(labels), labels)), as_csv(rows(c(105, 205, 305), model))
  ), modelo = "seizure-transformer", duracao_h = 1)
}
clinic <- c("Crise", "Crise", "Olhos fechados", "Hiperventilação", "Foto 10 Hz")
for (case in list(
  list(c("Crise", "Crise", "Fim da crise"), "crise", 1, 2 / 3, "^Contaram como eventos a achar: Crise. Não contaram: Fim"),
  list(clinic, "crise proposta", 1, 2 / 3, "^Contaram como eventos a achar: Crise. Não contaram: Olhos fechados, Hip"), list(clinic, "", 1, 2 / 3, "^Contaram"),
  list(c("V", "N", "V", "V"), "V", 2 / 3, 2 / 3, "^Contaram como eventos a achar: V. Não contaram: N"),
  list(c("Espículas", "Fuso", "Crise"), "espícula/C3", 1, 1 / 3, "achar: Espículas. Não contaram: Fuso, Crise"),
  list(c("T1", "T2", "T1", "T2"), "alarme", 3 / 4, 1, "^A referência tem marcas de 2 tipos"), list(rep("T1", 4), "alarme", 3 / 4, 1, "^A referência é “file.*O modelo achou 3 de 4")
)) {
  found <- compared(case[[1]], case[[2]])
  expect_near(found$metrics[c("Sensibilidade", "Precisão")], unlist(case[3:4]))
  stopifnot(grepl(case[[5]], text_named(found)))
}

# Where a seizure begins and where it ends are one event, in any language and order of words.
for (name in list(
  c("Início da crise", "Fim da crise"), c("Crise", "fim de crise"), c("Seizure onset", "seizure offset"), c("Sz start", "Sz end"),
  c("Inicio de la crisis", "Fin de la crisis"), c("Crise começa", "Crise termina"), c("EEG onset", "EEG offset"), c("Início EEG", "Fim EEG"),
  c("CriseON", "CriseOFF"), c("Crise", "Fim")
)) {
  ends <- data.frame(onset = c(100, 130, 400, 490, 700, 720, 900, 950), duration = 0, trial_type = name)
  ends <- rbind(c(0, 0, "Início do registro"), ends, c(1000, 0, "Fim do registro"))
  alarms <- data.frame(onset = c(110, 480, 705, 960), duration = 5, trial_type = "crise")
  found <- run_card("validar-modelo-eventos", c(as_csv(ends), as_csv(alarms)), modelo = "seizure-transformer", duracao_h = 1)
  expect_near(found$metrics[c("Sensibilidade", "Precisão")], c(3 / 4, 3 / 4))
}

# A table of seizures tells how long the recording is, and that there was none.
quiet <- summary_of("validar-modelo-eventos", c(
  "onset\tduration\teventType\trecordingDuration\n0\t7200\tbckg\t7200\n",
  "onset\tduration\teventType\trecordingDuration\n60\t30\tsz\t7200\n"
), modelo = "seizure-transformer")$metricas
stopifnot(quiet$falsos_positivos_dia$media == 12, is.null(quiet$sensibilidade), quiet$precisao$media == 0)
