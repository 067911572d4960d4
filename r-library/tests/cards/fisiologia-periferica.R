source("support/python.R")
source("support/run.R")
judge <- function(...) as.numeric(strsplit(ask_python("cards/fisiologia-periferica.py", ...), " ")[[1]])
near <- function(found, expected, tolerance) stopifnot(length(found) == length(expected), max(abs(found - expected)) <= tolerance)

# Five minutes of ECG at 250 Hz with known beats, of which two come early and wide, on a drift twice as high as they are.
set.seed(1)
place <- seq_len(420)
steps <- 0.85 + 0.04 * sin(2 * pi * 0.21 * place) + 0.03 * sin(2 * pi * 0.08 * place) + rnorm(420, 0, 0.01)
steps[c(60, 200)] <- steps[c(60, 200)] - 0.3
steps[c(61, 201)] <- steps[c(61, 201)] + 0.3
truth <- cumsum(steps)
truth <- truth[truth < 299]
early <- c(60, 200)
time <- (seq_len(300 * 250) - 1) / 250
waves <- function(at, width, height) rowSums(vapply(at, function(at) height * exp(-0.5 * ((time - at) / width)^2), time))
ecg <- waves(truth[-early] - 0.16, 0.02, 0.12) + waves(truth[-early], 0.01, 1.1) + waves(truth[-early] + 0.28, 0.045, 0.3) +
  waves(truth[early], 0.025, 1.5) + 2 * sin(2 * pi * 0.05 * time) + 0.3 * sin(2 * pi * 0.3 * time) + rnorm(length(time), 0, 0.03)
path <- as_csv(data.frame(ECG = ecg))
open <- function(path, rate = 250) tv_read_signal(path, rate = rate, data = FALSE)
beats <- tv_find_beats(open(path))
near(beats$time, truth, 1 / 250)
rmssd <- function(beats) tv_heart_variability(tv_beat_intervals(beats))$rmssd
near(rmssd(beats$time), sqrt(mean(diff(1000 * diff(truth))^2)), 0.5)
# MNE passes over the wide beats and those just before them.
others <- judge("beats", path, "250")
pairs <- tv_compare_events(beats$time, others, 0.1)
stopifnot(length(pairs$missed) == 0, length(others) > 0.97 * length(truth))
near(beats$time[pairs$pairs[, 1]], others[pairs$pairs[, 2]], 1 / 250 + 1e-9)

# The electrodes the other way round, a burst of movement, half a minute without contact, a faint beat, a huge one whose T wave
# is as steep as other beats, and a jump where the recorder paused.
worse <- -ecg + waves(truth[30], 0.01, 0.65) - waves(truth[50], 0.01, 3) - waves(truth[50] + 0.3, 0.02, 1.3) + 5 * (time > 249.7)
worse[time > 100 & time < 103] <- rnorm(sum(time > 100 & time < 103), 0, 10)
worse[time > 200 & time < 230] <- rnorm(sum(time > 200 & time < 230), 0, 0.005)
paused <- open(as_csv(data.frame(ECG = worse)))
paused$breaks <- 249.7
found <- tv_find_beats(paused)
clean <- function(at) at[!(at > 99 & at < 104 | at > 199.5 & at < 230.5)]
near(clean(found$time), clean(truth), 1.5 / 250)
stopifnot(
  !any(found$time > 200.5 & found$time < 229.5), stats::median(found$height) < -0.8,
  # Nobody's heart stands still while the electrode is off.
  max(tv_beat_intervals(found$time)$interval) < 2000
)

intervals <- tv_beat_intervals(truth)
stopifnot(identical(which(intervals$suspect), c(59L, 60L, 199L, 200L)))
frequency <- 2:110 / diff(range(intervals$time))
columns <- list(time = intervals$time, interval = intervals$interval, frequency = frequency)
longest <- max(lengths(columns))
expect_near(
  tv_lomb_scargle(intervals$time, intervals$interval - mean(intervals$interval), frequency),
  judge("spectrum", as_csv(as.data.frame(lapply(columns, `length<-`, longest)))), 1e-6
)
# The bands share out the variance: a wave of amplitude a has a²/2.
even <- data.frame(time = seq(0, 400, by = 0.8))
even$interval <- 800 + 40 * sin(2 * pi * 0.1 * even$time) + 20 * sin(2 * pi * 0.25 * even$time)
near(tv_heart_bands(tv_interval_spectrum(even))$power, c(0, 800, 200), 8)
near(tv_heart_bands(tv_interval_spectrum(even[even$time < 100 | even$time > 300, ]))$power, c(0, 800, 200), 8)

# A sine as breathing: its phase and volume are known, and so is where the heart is between two beats.
chest <- tv_read_breathing(open(as_csv(data.frame(belt = 7 + 3 * sin(2 * pi * 0.25 * time)))), 60)
at <- c(100.3, 101.7, 102.9)
share <- 0.5 + asin(sin(2 * pi * 0.25 * at)) / pi
near(tv_breath_phase(chest, at), pi * share * sign(cos(2 * pi * 0.25 * at)), 0.06)
tops <- tv_find_breaths(chest)
near(tops, 1 + 4 * 0:74, 0.05)
# A breath that the recording cuts has no top of its own.
late <- list(values = chest$values[-(1:30)], rate = chest$rate)
near(tv_find_breaths(late), 5 + 4 * 0:73 - 30 / chest$rate, 0.05)
near(mean(tv_breath_volumes(chest, tops)$volume), 2 * sqrt(2) / 4, 0.01)
near(tv_heart_phase(c(1, 2, 4), c(0.5, 1.25, 3, 5)), c(pi, pi / 2, pi, pi), 1e-12)
stopifnot(is.na(tv_heart_phase(c(1:4, 20:23), 10)))

# The skin's level may rise as much as a response does, but not as fast.
skin <- data.frame(GSR = 4 + 0.2 * sin(2 * pi * time / 40) + 0.5 * (time > 150) * exp(-(time - 150) / 4))
level <- tv_read_conductance(open(as_csv(skin)), 10)
near(tv_skin_responses(level, 0.01)$onset, 150, 0.5)
# A person marks only where it begins.
near(tv_measure_responses(level, 149.5, 0)$amplitude, 0.5, 0.1)

# A steady rise is its own mean up to its ends, and a peak that goes itself drives no other out.
near(tv_moving_mean(1:9, 5), 1:9, 1e-12)
stopifnot(tv_keep_apart(1:3, c(4, 5, 6), 1.5) == c(1, 3))

# The example, whose answers are written beside it.
results <- run_card("fisiologia-periferica", "fisiologia.edf", tr = 2, emg_limiar = 30, emg_janela_ms = 250)
folder <- tv_out_dir()
marks <- tv_read_events(file.path(folder, "marcacoes_events.tsv"))
known <- tv_read_events("../../examples/fisiologia_batimentos.tsv")$onset
near(marks$onset[startsWith(marks$label, "batimento")], known, 1 / 200)
responses <- table_named(results, "Respostas eletrodérmicas")
near(responses[[1]], 27 * 1:6, 0.4)
near(responses[[3]], 0.1 * 1:6, 0.025)
contractions <- marks[marks$label == "ativação de EMG antebraco", ]
near(contractions$onset, c(30, 80, 130), 0.15)
near(contractions$duration, c(5, 5, 5), 0.3)
regressors <- tv_read_table(file.path(folder, "regressores_fisiologicos.tsv"))
stopifnot(nrow(regressors) == 88, ncol(regressors) == 9, !anyNA(regressors))
# The first volume is acquired 4 s after the start, and counts at its middle.
phase <- 2 * pi * stats::approx(known, seq_along(known), 5)$y
near(unlist(regressors[1, 1:4]), c(cos(phase), sin(phase), cos(2 * phase), sin(2 * phase)), 0.05)

warned <- function(pattern) stopifnot(any(grepl(pattern, tv_warnings())))

# The table comes back: as it was, it changes nothing; without the two early beats, what they changed is told.
again <- function(marks) {
  path <- file.path(tempdir(), "revisada.csv")
  write.table(
    data.frame(onset = marks$onset, duration = marks$duration, trial_type = marks$label), path, sep = ";", dec = ",", row.names = FALSE
  )
  run_card("fisiologia-periferica", c(path, "../../examples/fisiologia.edf"), emg_limiar = 30, emg_janela_ms = 250)
}
same <- table_named(again(marks), "Efeito da revisão")
stopifnot(nrow(same) > 10, all(abs(same$`Diferença`) < 1e-6))
early <- known[c(71, 150)]
kept <- marks[!vapply(marks$onset, function(onset) any(abs(onset - early) < 0.01), NA), ]
reviewed <- again(rbind(kept, data.frame(onset = 10, duration = 0, label = NA)))
warned("não foram usadas, por terem outro rótulo: 1 .sem rótulo")
effect <- table_named(reviewed, "Efeito da revisão")
stopifnot(
  grepl("Batimentos: de 209 detectados, a revisão tirou 2, acrescentou 0 e deslocou 0", text_named(reviewed, "Revisão")),
  abs(effect$Revisado[2] - rmssd(setdiff(known, early))) < 0.5, effect$Detectado[2] == results$metrics$`RMSSD (ms)`
)

# An electrode that falls off after two minutes, in a table as Brazilian spreadsheets save it: its noise has no beats.
fallen <- ecg
fallen[time > 130] <- stats::filter(rnorm(sum(time > 130), 0, 0.05), 0.8, "recursive")
latin <- tempfile(fileext = ".csv")
writeLines(iconv(c("ECG;Respiração", gsub(".", ",", paste(fallen, sin(time), sep = ";"), fixed = TRUE)), "UTF-8", "CP1252"), latin, useBytes = TRUE)
lost <- run_card("fisiologia-periferica", latin, taxa_amostragem = 250, duracao_minima_freq = 150)
marks <- tv_read_events(file.path(tv_out_dir(), "marcacoes_events.tsv"))
stopifnot(
  sum(marks$label != "ciclo respiratório" & marks$onset > 135) < 5,
  grepl("há 1[23][0-9] s com batimentos, e o mínimo é de 150 s", text_named(lost))
)

# The recorder stands still for most of the time: what is measured is that of the rest.
body <- data.frame(ECG = ecg, `GSR [uS]` = skin$GSR, belt = 7 + 3 * sin(2 * pi * 0.25 * time), check.names = FALSE)
body[time >= 40 & time < 140 | time >= 180 & time < 280, ] <- 0
body$Sample <- seq_along(time) %% 256
paused <- run_card("fisiologia-periferica", as_csv(body), taxa_amostragem = 250)
warned("por 3,33 min ao todo, em 2 pausas")
beating <- truth[truth < 40 | truth >= 140 & truth < 180 | truth >= 280]
indices <- table_named(paused, "Índices")
indices <- stats::setNames(indices$Valor, indices$`Índice`)
near(indices["Frequência cardíaca (bpm)"], 60 / mean(diff(beating)[diff(beating) < 2]), 0.5)
near(indices["Frequência respiratória (ciclos/min)"], 15, 0.1)
near(indices["Respostas eletrodérmicas (por min)"], 0.6, 0.01)
near(indices["Nível tônico (µS)"], mean(skin$GSR[body$ECG != 0]), 0.05)

expect_refusal("nenhum canal de ECG", "fisiologia-periferica", "repouso.edf")
expect_refusal("o limite é 100 Hz", "fisiologia-periferica", "fisiologia.edf", banda_ecg_max = 120)
expect_refusal("Escolha também o registro", "fisiologia-periferica", "fisiologia_batimentos.tsv")
expect_refusal("precisa ser a tabela de marcações", "fisiologia-periferica", c("fisiologia.edf", "clinica.tsv"))
expect_refusal("fora do registro", "fisiologia-periferica", c("fisiologia.edf", "onset,trial_type\n500,batimento\n"))
ohms <- paste0("ECG [mV],GSR [kOhm]\n", paste(ecg[1:30000], 200, sep = ",", collapse = "\n"), "\n")
expect_refusal("é resistência", "fisiologia-periferica", ohms, taxa_amostragem = 250, canal_eda = "GSR")
short <- run_card("fisiologia-periferica", ohms, taxa_amostragem = 250, tr = 2, duracao_minima_freq = 150)
warned("é resistência")
warned("qual evento é o gatilho")
stopifnot(!any(vapply(short$artifacts, function(artifact) artifact$title == "Espectro dos intervalos", NA)))
