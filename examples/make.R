# Makes the example data, all invented, with answers that are known beforehand (README.md tells them):
#
#   Rscript examples/make.R
#
# The same R gives the same data again.

folder <- dirname(sub("^--file=", "", grep("^--file=", commandArgs(), value = TRUE)))
Sys.setenv(TV_LIB_DIR = file.path(folder, "../r-library/lib"))
source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")
path <- function(...) {
  full <- file.path(folder, ...)
  dir.create(dirname(full), recursive = TRUE, showWarnings = FALSE)
  full
}
write_tsv <- function(data, ...) {
  utils::write.table(
    data, path(...), sep = "\t", quote = FALSE, row.names = FALSE, na = "n/a", fileEncoding = "UTF-8"
  )
}
write_json <- function(value, ...) writeLines(tv_to_json(value), path(...))

# --- A clinic's table ---
set.seed(20)
each <- 40
diagnosis <- rep(c("Controle", "CCL", "Alzheimer"), each = each)
stage <- rep(0:2, each = each)
n <- length(stage)
age <- round(rnorm(n, 70, 6))
school <- pmax(2, round(rnorm(n, 11, 4)))
ability <- rnorm(n, 28 - 4 * stage, 3)
hippocampus <- round(rnorm(n, 3.6 - 0.4 * stage - 0.02 * (age - 70), 0.3), 2)
clinic <- data.frame(
  participant_id = sprintf("sub-%03d", seq_len(n)),
  diagnostico = diagnosis,
  sexo = sample(c("F", "M"), n, TRUE),
  `idade (anos)` = age,
  `escolaridade (anos)` = school,
  `memoria (pontos)` = round(ability + rnorm(n, 0, 1), 1),
  `memoria_reteste (pontos)` = round(ability + rnorm(n, 0, 1), 1),
  `hipocampo (mL)` = hippocampus,
  `depressao (pontos)` = rpois(n, 5),
  converteu = as.integer(runif(n) < c(0.05, 0.3, 0.6)[stage + 1]),
  check.names = FALSE
)
clinic <- clinic[sample(n), ]
clinic[c(7, 61), "memoria (pontos)"] <- NA
clinic[33, "memoria_reteste (pontos)"] <- NA
write_tsv(clinic, "clinica.tsv")

# --- A study of three scanners ---
# "Norte" measures volumes 12 % larger, "Sul" spreads everything 1.8 times as wide. Cortex differs in nothing else.
set.seed(33)
place <- rep(c("Centro", "Norte", "Sul"), each = 36)
patient <- unlist(lapply(c(14, 18, 22), function(patients) rep(0:1, c(36 - patients, patients))))
years <- round(rnorm(108, 68, 7))
regions <- c(
  "hipocampo (mL)" = 3.6, "amigdala (mL)" = 1.7, "talamo (mL)" = 7.2, "putamen (mL)" = 4.8, "caudado (mL)" = 3.5,
  "entorrinal (mm)" = 3.3, "frontal (mm)" = 2.6, "parietal (mm)" = 2.4
)
volumes <- grepl("mL", names(regions))
true <- outer(rep(1, 108), regions) * (1 - outer(patient, ifelse(grepl("hipo|ento", names(regions)), 0.12, 0.02))) *
  (1 - 0.004 * (years - 68))
error <- matrix(rnorm(108 * 8, 0, 0.07), 108) * outer(rep(1, 108), regions)
measured <- true * ifelse(outer(place == "Norte", volumes, "&"), 1.12, 1) + error * ifelse(place == "Sul", 1.8, 1)
centres <- data.frame(
  participant_id = sprintf("sub-%03d", 1:108), sitio = place,
  diagnostico = c("Controle", "Alzheimer")[patient + 1], sexo = sample(c("F", "M"), 108, TRUE),
  `idade (anos)` = years, round(measured, 3), check.names = FALSE
)
names(centres)[6:13] <- names(regions)
write_tsv(centres[sample(108), ], "multicentrico.tsv")

# --- A table with gaps ---
# Who does badly on the telephone doesn't come to the visit.
set.seed(27)
n <- 200
age <- round(rnorm(n, 70, 6))
school <- pmax(2, round(rnorm(n, 11, 4)))
activity <- round(pmax(0, 4 - 0.1 * (age - 70) + rnorm(n, 0, 2)), 1)
memory <- 25 + 0.5 * (activity - 4) - 0.2 * (age - 70) + 0.3 * (school - 11) + rnorm(n, 0, 3)
telephone <- round(memory + rnorm(n, 0, 2), 1)
gaps <- data.frame(
  participant_id = sprintf("sub-%03d", seq_len(n)), `idade (anos)` = age, `escolaridade (anos)` = school,
  `atividade (h/semana)` = replace(activity, runif(n) < 0.12, NA),
  `memoria por telefone (pontos)` = telephone,
  `memoria (pontos)` = replace(round(memory, 1), runif(n) < plogis(-1.5 - 0.5 * (telephone - 25)), NA),
  check.names = FALSE
)
write_tsv(gaps, "ausentes.tsv")

# --- A table as Excel saves it in Brazil ---
# Windows-1252, divided by semicolons, with decimal commas and points between thousands.
set.seed(24)
kin <- rep(c("avó", "avô"), each = 30)
income <- round(exp(rnorm(60, log(2500), 0.4)), 2)
burden <- round(rnorm(60, ifelse(kin == "avó", 45, 30), 6), 1)
carers <- data.frame(
  código = sprintf("%03d", 1:60), parentesco = kin,
  `renda (R$)` = formatC(income, 2, format = "f", big.mark = ".", decimal.mark = ","),
  `sobrecarga (pontos)` = format(burden, decimal.mark = ",", trim = TRUE, drop0trailing = TRUE),
  check.names = FALSE
)
lines <- c(paste(names(carers), collapse = ";"), do.call(paste, c(unname(carers[sample(60), ]), sep = ";")))
writeBin(
  charToRaw(iconv(paste0("sep=;\r\n", paste0(lines, "\r\n", collapse = "")), "UTF-8", "CP1252")),
  path("cuidadores.csv")
)

# --- People seen again and again ---
set.seed(33)
n <- 60
group <- rep(c("Controle", "CCL"), each = n / 2)
start <- rnorm(n, ifelse(group == "Controle", 3.6, 3.3), 0.3)
slope <- rnorm(n, ifelse(group == "Controle", -0.03, -0.12), 0.03)
visits <- expand.grid(years = 0:3, person = seq_len(n))
visits <- with(visits, data.frame(
  participant_id = sprintf("sub-%02d", person), grupo = group[person], visita = paste0("T", years),
  `tempo (meses)` = 12 * years,
  `hipocampo (mL)` = round(start[person] + slope[person] * years + rnorm(4 * n, 0, 0.05), 3), check.names = FALSE
))
# Nobody misses the first visit.
write_tsv(visits[visits$visita == "T0" | runif(4 * n) > 0.1, ], "visitas.tsv")

# --- A treatment that was not given by chance ---
set.seed(34)
n <- 240
centre <- sample(12, n, TRUE)
age <- round(rnorm(n, 70, 7))
severity <- round(pmin(10, pmax(0, rnorm(n, 5, 2))), 1)
treated <- runif(n) < plogis(-0.06 * (age - 70) - 0.35 * (severity - 5))
risk <- 0.04 * (age - 70) + 0.2 * (severity - 5)
conversion <- rexp(n, 0.03 * exp(risk - 0.7 * treated))
seen <- runif(n, 12, 48)
years <- pmin(conversion, seen) / 12
write_tsv(data.frame(
  participant_id = sprintf("sub-%03d", seq_len(n)), centro = sprintf("C%02d", centre), `idade (anos)` = age,
  `gravidade (pontos)` = severity, tratamento = ifelse(treated, "sim", "não"),
  melhora = ifelse(runif(n) < plogis(-0.8 * risk + 1.1 * treated - 0.5 + rnorm(12, 0, 0.7)[centre]), "sim", "não"),
  quedas = rnbinom(n, size = 1.5, mu = years * 0.8 * exp(risk - 0.5 * treated)),
  `seguimento (meses)` = round(pmin(conversion, seen), 1), converteu = as.integer(conversion <= seen),
  check.names = FALSE
), "tratamento.tsv")

# --- A head ---
# Tissue at places of the world (a matrix with a column per place, in mm; right, front and top count up).
TISSUES <- c(air = 0, scalp = 1, skull = 2, csf = 3, grey = 4, white = 5, ventricle = 6, lesion = 7)
tissue_at <- function(place) {
  x <- place[1, ]
  y <- place[2, ]
  z <- place[3, ]
  inside <- function(centre, radii) {
    ((x - centre[1]) / radii[1])^2 + ((y - centre[2]) / radii[2])^2 + ((z - centre[3]) / radii[3])^2 < 1
  }
  around <- atan2(y, x)
  folds <- 1 + 0.035 * sin(11 * around) * sin(0.16 * z) + 0.02 * sin(0.21 * y + 1)
  tissue <- integer(length(x))
  tissue[inside(c(0, 0, 0), c(76, 94, 84))] <- 1L
  tissue[inside(c(0, 0, 0), c(70, 88, 78))] <- 2L
  tissue[inside(c(0, 0, 0), c(64, 82, 72))] <- 3L
  tissue[inside(c(0, 0, 0), c(61, 79, 69))] <- 4L
  tissue[(x / 54)^2 + (y / 71)^2 + (z / 61)^2 < folds^2 & abs(x) > 1.5] <- 5L
  for (side in c(-1, 1)) {
    tissue[inside(c(13 * side, -5, 2), c(8, 15, 9))] <- 4L
    tissue[inside(c(10 * side, 2, 17), c(5, 26 + 3 * side, 8))] <- 6L
  }
  tissue[inside(c(-32, 22, 22), c(7, 7, 7))] <- 7L
  tissue
}

# A scan: each voxel is the mean of eight places within it, plus noise.
scan_head <- function(size, affine, to_head, intensities, noise) {
  index <- rbind(t(as.matrix(expand.grid(lapply(size, function(n) seq_len(n) - 1)))), 1)
  total <- 0
  for (shift in asplit(as.matrix(expand.grid(c(-1, 1), c(-1, 1), c(-1, 1))) / 4, 1)) {
    place <- to_head %*% affine %*% (index + c(shift, 0))
    total <- total + intensities[tissue_at(place) + 1]
  }
  values <- total / 8 + rnorm(ncol(index), 0, noise)
  array(as.integer(pmax(0, round(values))), size)
}

set.seed(21)
size <- c(88, 104, 92)
affine <- rbind(cbind(diag(c(-2, 2, 2)), c(87, -103, -91)), c(0, 0, 0, 1))
t1 <- scan_head(size, affine, diag(4), c(0, 170, 15, 35, 105, 150, 35, 85), 3)
tv_write_nifti(t1, path("cabeca-t1.nii.gz"), affine = affine, type = "int16", description = "T1, made up")

index <- rbind(t(as.matrix(expand.grid(lapply(size, function(n) seq_len(n) - 1)))), 1)
labels <- c(0, 0, 0, 1, 2, 3, 4, 5)[tissue_at(affine %*% index) + 1]
tv_write_nifti(
  array(as.integer(labels), size), path("cabeca-rotulos.nii.gz"), affine = affine,
  description = "Labels, made up"
)
write_tsv(data.frame(
  index = 1:5, name = c("Liquor", "Substância cinzenta", "Substância branca", "Ventrículos", "Lesão")
), "cabeca-rotulos.tsv")

# The second scan: other voxels, other contrast, and the head turned and shifted in between.
turn <- function(axis, degrees) {
  angle <- degrees * pi / 180
  others <- setdiff(1:3, axis)
  m <- diag(4)
  m[others, others] <- c(cos(angle), sin(angle), -sin(angle), cos(angle))
  m
}
to_t1 <- turn(1, 5) %*% turn(2, -4) %*% turn(3, 8)
to_t1[1:3, 4] <- c(4, -6, 3)
size <- c(64, 72, 48)
affine <- rbind(cbind(diag(c(3, 3, 4)), c(-94.5, -106.5, -94)), c(0, 0, 0, 1))
t2 <- scan_head(size, affine, to_t1, c(0, 90, 10, 200, 115, 80, 200, 170), 3)
tv_write_nifti(t2, path("cabeca-t2.nii.gz"), affine = affine, type = "int16", description = "T2, made up")
write_json(list(
  tipo = "rigida", movel = "cabeca-t2.nii.gz", referencia = "cabeca-t1.nii.gz",
  matriz_4x4 = lapply(1:4, function(row) to_t1[row, ])
), "cabeca-t2-para-t1.json")

# --- An EEG recording ---
# EDF+ with one second a record; the last signal carries the events. The signals are rows of a matrix, or a list when
# their rates differ.
write_edf <- function(file, signals, rate, events, patient = "X X X X", unit = "uV", limit = 400) {
  if (is.matrix(signals)) signals <- stats::setNames(split(signals, row(signals)), rownames(signals))
  rate <- rep_len(rate, length(signals))
  limit <- rep_len(limit, length(signals))
  seconds <- length(signals[[1]]) / rate[1]
  digital <- Map(function(signal, limit) as.integer(round(signal / limit * 32767)), signals, limit)
  field <- function(values, width) formatC(as.character(values), width = -width)
  notes <- vapply(seq_len(seconds) - 1, function(second) {
    here <- events[floor(events$onset) == second, ]
    paste0(
      "+", second, "\x14\x14\x01",
      paste0(
        "+", here$onset, "\x15", here$duration, "\x14", here$trial_type, "\x14\x01", recycle0 = TRUE,
        collapse = ""
      )
    )
  }, "")
  note_size <- 60
  count <- length(signals) + 1
  kind <- ifelse(grepl("EOG|ECG|EMG|EDA|Resp", names(signals)), "", "EEG ")
  labels <- c(paste0(kind, names(signals)), "EDF Annotations")
  each <- function(signal, note, width) field(c(rep_len(signal, count - 1), note), width)
  header <- c(
    field("0", 8), field(patient, 80), field("Startdate 02-JAN-2024 X X X", 80), "02.01.24", "10.00.00",
    field(256 * (count + 1), 8), field("EDF+C", 44), field(seconds, 8), field(1, 8), field(count, 4),
    field(labels, 16), each(ifelse(names(signals) == "Resp", "belt", "AgAgCl electrode"), "", 80), each(unit, "", 8),
    each(-limit, -1, 8), each(limit, 1, 8),
    each(-32767, -32768, 8), each(32767, 32767, 8), each("", "", 80), each(rate, note_size, 8),
    each("", "", 32)
  )
  out <- file(file, "wb")
  on.exit(close(out))
  writeBin(charToRaw(paste(header, collapse = "")), out)
  for (second in seq_len(seconds)) {
    samples <- Map(function(signal, rate) signal[(second - 1) * rate + seq_len(rate)], digital, rate)
    writeBin(unlist(samples, use.names = FALSE), out, size = 2, endian = "little")
    note <- charToRaw(notes[second])
    note[note == 1] <- as.raw(0)
    writeBin(c(note, raw(2 * note_size - length(note))), out)
  }
}

set.seed(22)
rate <- 200
channels <- c(
  "Fp1", "Fp2", "F7", "F3", "Fz", "F4", "F8", "T3", "C3", "Cz", "C4", "T4", "T5", "P3", "Pz", "P4", "T6",
  "O1", "O2"
)
# Rest with eyes closed, open, closed: the 10 Hz rhythm at the back of the head comes and goes.
blocks <- data.frame(
  onset = c(0, 20, 40), duration = 20, trial_type = c("olhos_fechados", "olhos_abertos", "olhos_fechados")
)
time <- seq_len(60 * rate) / rate
closed <- time <= 20 | time > 40
back <- c(
  O1 = 1, O2 = 1, P3 = 0.6, Pz = 0.7, P4 = 0.6, T5 = 0.4, T6 = 0.4, C3 = 0.2, Cz = 0.2, C4 = 0.2
)[channels]
back[is.na(back)] <- 0.05
recording <- t(vapply(seq_along(channels), function(i) {
  drift <- as.numeric(stats::filter(rnorm(length(time), 0, 1.2), 0.97, "recursive"))
  rhythm <- 20 * back[i] * ifelse(closed, 1, 0.2) * sin(2 * pi * 10 * time)
  drift + rhythm + rnorm(length(time), 0, 2) + 3 * sin(2 * pi * 60 * time)
}, time))
rownames(recording) <- channels
write_edf(path("repouso.edf"), recording, rate, blocks)
write_tsv(blocks, "repouso_events.tsv")

# --- A small BIDS dataset ---
set.seed(23)
people <- data.frame(
  participant_id = sprintf("sub-%02d", 1:4), age = c(24, 31, 58, 66), sex = c("F", "M", "F", "M"),
  group = c("controle", "controle", "paciente", "paciente")
)
write_tsv(people, "bids/participants.tsv")
write_json(list(
  Name = "Dados inventados para conhecer o aplicativo", BIDSVersion = "1.8.0", DatasetType = "raw",
  License = "CC0",
  Authors = I("Trevalion Lumacrest")
), "bids/dataset_description.json")
writeLines(
  "Dados inventados: quatro cabeças de poucos voxels, uma tarefa e dois registros de EEG.",
  path("bids/README")
)
write_json(list(TaskName = "repouso", RepetitionTime = 2), "bids/task-repouso_bold.json")
small <- c(32, 40, 32)
coarse <- rbind(cbind(diag(c(5, 5, 5.5)), c(-77.5, -97.5, -85.25)), c(0, 0, 0, 1))
for (i in seq_len(nrow(people))) {
  id <- people$participant_id[i]
  growth <- diag(c(rep(1 / (1 - 0.01 * i), 3), 1))
  head <- scan_head(small, coarse, growth, c(0, 170, 15, 35, 105, 150, 35, 85), 3)
  # Each scanner has its own scale.
  t1 <- head * c(1, 1.5, 0.8, 2)[i]
  tv_write_nifti(t1, path("bids", id, "anat", paste0(id, "_T1w.nii.gz")), affine = coarse, type = "int16")
  if (i <= 2) {
    series <- array(rep(head, 12) + round(rnorm(12 * length(head), 0, 2)), c(small, 12))
    bold <- list(tr = 2, header = list(sform = 1, qform = 1))
    tv_write_nifti(
      pmax(series, 0), path("bids", id, "func", paste0(id, "_task-repouso_bold.nii.gz")), bold, coarse,
      "int16"
    )
  } else {
    write_edf(
      path("bids", id, "eeg", paste0(id, "_task-repouso_eeg.edf")),
      recording[c("Cz", "O1", "O2"), seq_len(30 * rate)], rate, blocks[1:2, ]
    )
    write_tsv(blocks[1:2, ], "bids", id, "eeg", paste0(id, "_task-repouso_events.tsv"))
    write_json(
      list(TaskName = "repouso", SamplingFrequency = rate, EEGReference = "Cz", PowerLineFrequency = 60, SoftwareFilters = "n/a"),
      "bids", id, "eeg", paste0(id, "_task-repouso_eeg.json")
    )
  }
}

# --- An EEG with stimuli, blinks and a dead electrode ---
set.seed(35)
time <- seq_len(90 * rate) / rate
stimuli <- data.frame(onset = round(seq(1.5, 88, by = 0.9) + runif(97, 0, 0.1), 2), duration = 0)
stimuli$trial_type <- ifelse(seq_len(97) %% 4 == 3, "alvo", "padrao")
bumps <- function(at, width, height = 1) {
  rowSums(vapply(seq_along(at), function(i) height * exp(-0.5 * ((time - at[i]) / width)^2), time))
}
blinks <- 160 * bumps(cumsum(c(2.2, runif(21, 3, 4.9))), 0.06)
# The eyes look to one side and back.
looks <- 60 * rowSums(vapply(seq(5.3, 85, by = 8), function(from) (time > from & time < from + 1.1) + 0, time))
evoked <- -6 * bumps(stimuli$onset + 0.1, 0.02)
target <- stimuli$trial_type == "alvo"
late <- 12 * bumps(stimuli$onset[target] + 0.38, 0.06) + 3 * bumps(stimuli$onset[!target] + 0.38, 0.06)
places <- tv_standard_positions(channels) / 95
near <- function(electrode) exp(-rowSums(sweep(places, 2, places[electrode, ])^2) / 0.8)
upwards <- near("Fp1") + near("Fp2")
upwards <- 0.6 * upwards / max(upwards)
sideways <- 0.4 * (near("F8") - near("F7"))
# Neighbours share their background.
shared <- exp(-as.matrix(dist(places))^2 / 0.5)
background <- t(vapply(channels, function(name) {
  as.numeric(stats::filter(rnorm(length(time)), 0.95, "recursive"))
}, time))
evoked_eeg <- 2.2 * (shared / sqrt(rowSums(shared^2))) %*% background + outer(near("Cz"), evoked) +
  outer(near("Pz"), late) + outer(upwards, blinks) + outer(sideways, looks) +
  matrix(rnorm(length(background), 0, 0.7), nrow(background))
rownames(evoked_eeg) <- channels
evoked_eeg["T5", ] <- 0
eyes <- rbind(VEOG = blinks, HEOG = looks) + rnorm(2 * length(time), 0, 1.5)
write_edf(path("estimulos.edf"), rbind(evoked_eeg, eyes), rate, stimuli)
write_tsv(stimuli, "estimulos_events.tsv")

# --- Evoked responses of eight people, as a batch stacks them ---
local({
  set.seed(36)
  rows <- expand.grid(
    tempo = seq(0.1, 0.6, by = 0.05), canal = channels, condicao = c("alvo", "padrao"), participante = sprintf("sub-%02d", 1:8),
    stringsAsFactors = FALSE
  )
  height <- c(alvo = 8, padrao = 3)[rows$condicao] + rnorm(8)[match(rows$participante, unique(rows$participante))]
  noise <- replicate(16, as.vector(t(shared %*% matrix(rnorm(19 * 11), 19))))
  rows$valor <- round(height * near("Pz")[rows$canal] * exp(-0.5 * ((rows$tempo - 0.35) / 0.06)^2) + as.vector(noise), 2)
  utils::write.csv(
    data.frame(participante = rows$participante, sessao = NA, execucao = "e1", rows[c("condicao", "canal", "tempo", "valor")]),
    path("respostas.csv"), quote = FALSE, row.names = FALSE, na = ""
  )
})

# --- An EEG of a hand that moves ---
local({
  set.seed(36)
  time <- seq_len(90 * rate) / rate
  moves <- data.frame(onset = round(seq(2, 86, by = 2.9) + runif(29, 0, 0.3), 2), duration = 0, trial_type = "mao")
  # A rhythm whose frequency wanders a little, so that nothing but a reset ties its phase to the movements.
  turning <- function(frequency) {
    cumsum(2 * pi * (frequency + stats::filter(rnorm(length(time), 0, 0.1), 0.99, "recursive")) / rate)
  }
  since <- time - c(-10, moves$onset)[findInterval(time, moves$onset) + 1]
  moving <- plogis((since - 0.25) / 0.03) * plogis((1.2 - since) / 0.05)
  hand <- cos(turning(10))
  slow <- turning(6)
  reset <- ifelse(since < 0.8, 12 * sin(2 * pi * 6 * since) * exp(-0.5 * ((since - 0.25) / 0.1)^2), 0)
  background <- t(replicate(3, as.numeric(stats::filter(rnorm(length(time), 0, 1.5), 0.93, "recursive"))))
  signals <- background + rbind(
    C3 = 12 * (1 - 0.6 * moving) * hand, C4 = 12 * (1 - 0.2 * moving) * hand,
    Fz = 8 * cos(slow) + reset + 2 * (1 + cos(slow)) * cos(turning(50))
  )
  write_edf(path("mao.edf"), signals, rate, moves)
  write_tsv(moves, "mao_events.tsv")
})

# --- A body at rest ---
# The heart beats faster while the chest fills; two beats come too early. Sweat glands answer six times, and a muscle
# contracts three times.
set.seed(32)
seconds <- 180
clock <- function(rate) (seq_len(seconds * rate) - 1) / rate
breath <- function(time) 2 * pi * (0.25 * time + 0.4 * sin(2 * pi * time / 60))
beats <- 0.5
while (max(beats) < seconds - 1.2) {
  last <- max(beats)
  beats <- c(beats, last + 0.86 - 0.04 * sin(breath(last)) + 0.03 * sin(2 * pi * 0.1 * last) + rnorm(1, 0, 0.008))
}
early <- c(71, 150)
beats[early] <- beats[early] - 0.33
beats <- round(beats, 4)
time <- clock(200)
wave <- function(at, width, height) {
  rowSums(vapply(at, function(at) height * exp(-0.5 * ((time - at) / width)^2), time))
}
regular <- beats[-early]
ecg <- wave(regular - 0.16, 0.02, 0.12) + wave(regular, 0.011, 1.1) + wave(regular + 0.036, 0.01, -0.2) +
  wave(regular + 0.28, 0.045, 0.28) + wave(beats[early], 0.028, 1.5) + wave(beats[early] + 0.3, 0.06, -0.5) +
  0.3 * sin(breath(time)) + 0.4 * sin(2 * pi * time / 37) + rnorm(length(time), 0, 0.02)
tension <- rowSums(vapply(c(30, 80, 130), function(from) (time > from & time < from + 5) + 0, time))
emg <- rnorm(length(time)) * (5 + 75 * tension)
belt <- sin(breath(clock(20))) * (1 + 0.2 * sin(2 * pi * clock(20) / 45)) + rnorm(seconds * 20, 0, 0.03)
sweat <- 5 + 0.4 * sin(2 * pi * clock(10) / 200) + rnorm(seconds * 10, 0, 0.001)
for (i in 1:6) {
  since <- pmax(0, clock(10) - 27 * i)
  sweat <- sweat + 0.1 * i * (exp(-since / 4) - exp(-since / 0.8)) / 0.535
}
write_edf(
  path("fisiologia.edf"), list(ECG = ecg, Resp = belt, EDA = sweat, `EMG antebraco` = emg), c(200, 20, 10, 200),
  data.frame(onset = 4, duration = 0, trial_type = "gatilho"), unit = c("mV", "a.u.", "uS", "uV"), limit = c(5, 3, 20, 1000)
)
write_tsv(data.frame(onset = beats, duration = 0, trial_type = "batimento"), "fisiologia_batimentos.tsv")

# --- Rhythms over a background that falls with frequency ---
# Noise whose power density (µV²/Hz) is a function of the frequency.
noise_of <- function(count, rate, density) {
  frequency <- (seq_len(count) - 1) * rate / count
  frequency <- pmin(frequency, rate - frequency)
  waves <- stats::fft(rnorm(count)) * sqrt(density(frequency) * rate / 2)
  Re(stats::fft(waves, inverse = TRUE)) / count
}

set.seed(31)
rate <- 100
# Height of the peak at 10 Hz, in decimal logarithms of power; the muscle at T4 covers everything.
heights <- c(Fz = 0.3, Cz = 0.5, Pz = 0.8, Oz = 1.1, T4 = NA)
rhythms <- t(vapply(heights, function(height) {
  noise_of(120 * rate, rate, function(frequency) {
    if (is.na(height)) return(2 + 0 * frequency)
    10^(1.5 - 1.4 * log10(pmax(frequency, 0.5)) + height * exp(-(frequency - 10)^2 / 2 / 1.2^2))
  })
}, numeric(120 * rate)))
write_edf(path("ritmos.edf"), rhythms, rate, data.frame(onset = 0, duration = 120, trial_type = "olhos_fechados"))

# --- An EEG that falls silent ---
# Activity, then bursts of 3 s with 7 s of silence between them, then activity again; at the end C4 comes off.
set.seed(32)
rate <- 64
time <- (seq_len(10 * 60 * rate) - 1) / rate
active <- time < 180 | time >= 420 | (time - 180) %% 10 < 3
silent <- t(vapply(c("C3", "C4"), function(channel) {
  activity <- noise_of(length(time), rate, function(frequency) 10 / (1 + (frequency / 5)^2) * (frequency > 0.5))
  ifelse(active, activity, 0) + rnorm(length(time), 0, 0.5)
}, time))
silent["C4", time >= 540] <- 0
phases <- data.frame(onset = c(0, 180, 420), duration = c(180, 240, 180), trial_type = c("ativo", "surto-supressao", "ativo"))
write_edf(path("supressao.edf"), silent, rate, phases)

# --- A short sleep ---
# Spikes and ripples at T3, slow waves with spindles at Cz. Ripples need a fast recorder.
local({
  set.seed(32)
  rate <- 600
  time <- seq_len(120 * rate) / rate
  rise <- function(at, width) exp(-0.5 * ((time - at) / width)^2)
  slow_noise <- function() 6 * as.numeric(stats::filter(rnorm(length(time)), 0.98, "recursive")) / 5
  asleep <- time > 30
  spikes <- seq(6, 114, by = 9) + 0.4
  ripples <- c(spikes[spikes > 30][1:4], seq(35, 115, by = 10))
  temporal <- slow_noise()
  for (at in spikes) temporal <- temporal - 90 * rise(at, 0.012) + 35 * rise(at + 0.13, 0.05)
  for (at in ripples) temporal <- temporal + 9 * rise(at, 0.02) * sin(2 * pi * 140 * time)
  # The spindles are strongest 45 degrees before the slow wave's peak.
  turn <- cumsum(2 * pi * (0.8 + 0.08 * sin(2 * pi * time / 17)) / rate)
  vertex <- slow_noise() + asleep * (55 * cos(turn) + 7 * (1 + cos(turn + pi / 4)) * sin(2 * pi * 13.5 * time))
  sleep <- rbind(T3 = temporal, Cz = vertex) + rnorm(2 * length(time), 0, 0.8)
  night <- data.frame(onset = seq(0, 90, by = 30), duration = 30, trial_type = paste("Sleep stage", c("W", "N2", "N3", "N3")))
  write_edf(path("sono.edf"), sleep, rate, night)
})

# --- An EEG with a rhythm that two electrodes share and one that travels ---
set.seed(36)
local({
  rate <- 100
  time <- seq_len(60 * rate) / rate
  alpha <- function() drop(scale(tv_filter(rnorm(length(time)), rate, 9, 11)))
  shared <- alpha()
  travelling <- alpha()
  # 3 samples are 30 ms, nearly a third of a cycle.
  later <- c(travelling[1:3], travelling[seq_len(length(time) - 3)])
  linked <- t(vapply(c("F3", "F4", "C3", "C4", "P3", "P4", "O1", "O2"), function(name) {
    as.numeric(stats::filter(rnorm(length(time), 0, 1.5), 0.95, "recursive")) + rnorm(length(time), 0, 2)
  }, time))
  linked[c("O1", "O2"), ] <- linked[c("O1", "O2"), ] + outer(c(12, 10), shared)
  linked[c("F3", "P3"), ] <- linked[c("F3", "P3"), ] + 8 * rbind(travelling, later)
  write_edf(path("ligacoes.edf"), linked, rate, data.frame(onset = 0, duration = 60, trial_type = "repouso"))
})

# --- A diffusion series ---
# Fibre bundles in a ball of grey matter: which run through a place of the world (mm), and in which direction.
set.seed(24)
affine <- rbind(cbind(diag(c(-2.5, 2.5, 2.5)), c(32.5, -32.5, -22.5)), c(0, 0, 0, 1))
size <- c(27, 27, 19)
index <- rbind(t(as.matrix(expand.grid(lapply(size, function(n) seq_len(n) - 1)))), 1)
place <- t((affine %*% index)[1:3, ])
within <- which((place[, 1] / 31)^2 + (place[, 2] / 31)^2 + (place[, 3] / 22)^2 < 1)
place <- place[within, ]
x <- place[, 1]
y <- place[, 2]
z <- place[, 3]
straight <- function(through, along) {
  along <- along / sqrt(sum(along^2))
  away <- sweep(place, 2, through)
  away <- away - (away %*% along) %*% t(along)
  list(here = sqrt(rowSums(away^2)) < 5, along = matrix(along, length(x), 3, byrow = TRUE))
}
# The arc bends from side to side, the hook from the front upwards; the slanting one crosses the long one at 60°.
arc <- pmax(sqrt(x^2 + (y + 10)^2), 0.1)
hook <- pmax(sqrt((y - 2)^2 + (z + 14)^2), 0.1)
bundles <- list(
  straight(c(0, 0, 0), c(0, 1, 0)),
  straight(c(0, -14, 0), c(sin(pi / 3) * cos(0.9), cos(pi / 3), sin(pi / 3) * sin(0.9))),
  list(here = sqrt((arc - 20)^2 + z^2) < 5 & y > -10, along = cbind(-(y + 10), x, 0) / arc),
  list(here = sqrt((hook - 18)^2 + (x + 21)^2) < 5 & z > -14, along = cbind(0, -(z + 14), y - 2) / hook)
)
water <- ifelse((x - 12)^2 + (y + 18)^2 + (z + 8)^2 < 36, 1, ifelse(bundles[[1]]$here & y < -20, 0.3, 0))

b <- c(0, rep(1000, 16), 0, rep(2500, 45), 0)
gradients <- matrix(0, length(b), 3)
gradients[b == 1000, ] <- tv_even_directions(16)
gradients[b == 2500, ] <- tv_even_directions(45)
fibres <- Reduce(`+`, lapply(bundles, `[[`, "here"))
tissue <- (fibres == 0) * exp(-0.8e-3 * rep(b, each = length(x)))
for (bundle in bundles) {
  along <- tcrossprod(bundle$along, gradients)^2
  decay <- exp(-t(b * t(0.3e-3 + 1.4e-3 * along)))
  tissue <- tissue + bundle$here / pmax(fibres, 1) * decay
}
signal <- 300 * ((1 - water) * tissue + water * exp(-3e-3 * rep(b, each = length(x))))
noise <- function() rnorm(length(signal), 0, 8)
series <- matrix(0L, prod(size), length(b))
series[within, ] <- as.integer(round(sqrt((signal + noise())^2 + noise()^2)))
tv_write_nifti(
  array(series, c(size, length(b))), path("difusao.nii.gz"), affine = affine, type = "int16",
  description = "Diffusion, made up"
)
tv_write_gradients(b, gradients %*% tv_axes(affine), path("difusao"), affine)

# --- The same head in the formats of others ---
# Numbers as bytes: "little" for most, "big" for FreeSurfer.
bytes <- function(values, size, endian = "little") writeBin(values, raw(), size = size, endian = endian)

write_mgz <- function(data, affine, file) {
  axes <- affine[1:3, 1:3]
  spacing <- sqrt(colSums(axes^2))
  centre <- (affine %*% c(dim(data) / 2, 1))[1:3]
  out <- gzfile(file, "wb")
  on.exit(close(out))
  writeBin(c(
    bytes(c(1L, dim(data), 1L, 4L, 0L), 4, "big"), bytes(1L, 2, "big"),
    bytes(c(spacing, axes %*% diag(1 / spacing), centre), 4, "big"), raw(284 - 90),
    bytes(as.vector(data), 2, "big")
  ), out)
}

# One grey picture, its rows from the top.
write_tiff <- function(picture, file) {
  tags <- c(
    `256` = nrow(picture), `257` = ncol(picture), `258` = 8, `259` = 1, `262` = 1, `273` = 8 + 2 + 9 * 12 + 4,
    `277` = 1, `278` = ncol(picture), `279` = length(picture)
  )
  entries <- Map(
    function(tag, value) c(bytes(c(as.integer(tag), 4L), 2), bytes(c(1L, as.integer(value)), 4)),
    names(tags), tags
  )
  writeBin(c(
    charToRaw("II"), bytes(42L, 2), bytes(8L, 4), bytes(length(tags), 2), unlist(entries), raw(4),
    as.raw(picture)
  ), file)
}

write_dicom <- function(picture, file, spacing, position) {
  element <- function(group, number, type, value) {
    value <- if (is.character(value)) charToRaw(value) else value
    if (length(value) %% 2) value <- c(value, if (type == "UI") raw(1) else charToRaw(" "))
    size <- if (type %in% c("OB", "OW")) c(raw(2), bytes(length(value), 4)) else bytes(length(value), 2)
    c(bytes(c(group, number), 2), charToRaw(type), size, value)
  }
  number <- function(value) bytes(as.integer(value), 2)
  numbers <- function(...) paste(c(...), collapse = "\\")
  MR <- "1.2.840.10008.5.1.4.1.1.4"
  id <- function(last) paste0("2.25.20240102.", last)
  meta <- c(
    element(2L, 1L, "OB", as.raw(0:1)), element(2L, 2L, "UI", MR), element(2L, 3L, "UI", id(3)),
    element(2L, 16L, "UI", "1.2.840.10008.1.2.1"), element(2L, 18L, "UI", id(0))
  )
  writeBin(c(
    raw(128), charToRaw("DICM"), element(2L, 0L, "UL", bytes(length(meta), 4)), meta,
    element(8L, 0x16L, "UI", MR), element(8L, 0x18L, "UI", id(3)), element(8L, 0x20L, "DA", "20240102"),
    element(8L, 0x60L, "CS", "MR"), element(8L, 0x103eL, "LO", "T1, made up"),
    element(16L, 16L, "PN", "Inventada^Pessoa"), element(16L, 32L, "LO", "sub-00"),
    element(24L, 0x50L, "DS", numbers(spacing[3])),
    element(32L, 13L, "UI", id(1)), element(32L, 14L, "UI", id(2)), element(32L, 19L, "IS", "1"),
    element(32L, 50L, "DS", numbers(position)), element(32L, 55L, "DS", numbers(1, 0, 0, 0, 1, 0)),
    element(40L, 2L, "US", number(1)), element(40L, 4L, "CS", "MONOCHROME2"),
    element(40L, 16L, "US", number(ncol(picture))), element(40L, 17L, "US", number(nrow(picture))),
    element(40L, 48L, "DS", numbers(spacing[2:1])), element(40L, 0x100L, "US", number(16)),
    element(40L, 0x101L, "US", number(16)), element(40L, 0x102L, "US", number(15)),
    element(40L, 0x103L, "US", number(0)), element(0x7fe0L, 16L, "OW", number(picture))
  ), file)
}

# An egg of rings of points, closed at both ends, as a triangle surface of FreeSurfer.
write_surface <- function(centre, radii, file, rings = 24L, around = 32L) {
  down <- rep(seq(0, pi, length.out = rings), each = around)
  turn <- rep(seq_len(around) * 2 * pi / around, rings)
  points <- centre + radii * rbind(sin(down) * cos(turn), sin(down) * sin(turn), cos(down))
  here <- seq_len((rings - 1L) * around) - 1L
  beside <- here - here %% around + (here + 1L) %% around
  triangles <- cbind(rbind(here, here + around, beside), rbind(beside, here + around, beside + around))
  writeBin(c(
    as.raw(c(255, 255, 254)), charToRaw("made up\n\n"), bytes(c(ncol(points), ncol(triangles)), 4, "big"),
    bytes(as.vector(points), 4, "big"), bytes(as.vector(triangles), 4, "big")
  ), file)
}

# Arches from one side to the other, as the fibres of the corpus callosum.
write_fibres <- function(count, file) {
  along <- seq(0, pi, length.out = 40)
  points <- lapply(seq_len(count), function(i) {
    rbind(40 * cos(along), -30 + 60 * i / count + 0 * along, 5 + (25 + 6 * sin(i)) * sin(along), deparse.level = 0)
  })
  head <- function(start) {
    paste0("mrtrix tracks\ndatatype: Float32LE\ncount: ", count, "\nfile: . ", start, "\nEND\n")
  }
  start <- nchar(head(10)) # two digits, like itself
  triplets <- do.call(cbind, lapply(points, cbind, NaN))
  writeBin(c(charToRaw(head(start)), bytes(c(triplets, rep(Inf, 3)), 4)), file)
}

set.seed(25)
head <- scan_head(small, coarse, diag(4), c(0, 170, 15, 35, 105, 150, 35, 85), 3)
write_mgz(head, coarse, path("formatos/cabeca.mgz"))
# Seen from below, as radiologists do, with the front on top.
t1 <- tv_read_nifti(path("cabeca-t1.nii.gz"))$data
slice <- t1[, rev(seq_len(dim(t1)[2])), 58]
write_tiff(slice, path("formatos/corte.tif"))
tv_write_png(array(slice, c(1, dim(slice))), path("formatos/corte.png"))
write_dicom(slice, path("formatos/corte.dcm"), c(2, 2, 2), c(-87, -103, 23))
write_surface(c(-32, 0, 0), c(28, 70, 60), path("formatos/lh.white"))
write_fibres(60, path("formatos/corpo-caloso.tck"))
writeLines(c(
  "# Uma cabeça, vários formatos", "",
  "Todos os arquivos desta pasta são *inventados*:", "",
  "- `cabeca.mgz` e `lh.white` como o FreeSurfer os grava",
  "- `corte.png`, `corte.tif` e `corte.dcm`, o mesmo corte axial",
  "- `corpo-caloso.tck`, 60 fibras de um lado ao outro"
), path("formatos/LEIA-ME.md"))

# --- A functional series ---
# A head that moves while its left hand area and its visual area answer to blocks, with a drift and AR(1) noise.
set.seed(26)
count <- 80
time <- (seq_len(count) - 0.5) * 3
blocks <- data.frame(onset = 10 + 40 * 0:5, duration = 20, trial_type = rep(c("mao", "visual"), 3))
response <- function(condition) {
  fine <- seq(0, 300, 0.1)
  stimulus <- rowSums(outer(fine, blocks$onset[blocks$trial_type == condition], function(t, on) t >= on & t < on + 20))
  answer <- dgamma(fine[fine <= 32], 6) - dgamma(fine[fine <= 32], 16) / 6
  course <- stats::convolve(stimulus, rev(answer / sum(answer)), type = "open")
  stats::approx(fine, course[seq_along(fine)], time)$y
}
wander <- function(size) {
  path <- stats::filter(cumsum(rnorm(count + 10)), rep(0.1, 10))[5 + seq_len(count)]
  size * (path - path[40]) / max(abs(path - path[40]))
}
motion <- cbind(
  trans_x = wander(0.4), trans_y = wander(0.5), trans_z = wander(0.9), rot_x = wander(0.015), rot_y = wander(0.006),
  rot_z = wander(0.008)
)
# Twice the head jerks, and the second time it comes back.
motion[55:count, "trans_z"] <- motion[55:count, "trans_z"] + 0.8
motion[68:69, "rot_x"] <- motion[68:69, "rot_x"] + 0.02
motion <- round(motion, 5)
bold <- list(affine = coarse, dim = small, tr = 3, header = list(sform = 1, qform = 1))
# Echo-planar images are blurred: nothing in them is finer than their voxels.
affine <- rbind(cbind(diag(c(-2, 2, 2)), c(87, -103, -91)), c(0, 0, 0, 1))
still <- scan_head(c(88, 104, 92), affine, diag(4), c(0, 50, 10, 220, 150, 125, 220, 180), 0)
still <- tv_smooth(tv_as_volume(still, affine, "still"), 7)
index <- rbind(t(as.matrix(expand.grid(lapply(small, function(n) seq_len(n) - 1)))), 1)
areas <- list(mao = c(-34, -18, 44), visual = c(0, -66, 4))
courses <- lapply(names(areas), response)
noise <- 0
series <- vapply(seq_len(count), function(i) {
  to_head <- solve(tv_motion_matrix(motion[i, ], tv_middle(bold)))
  place <- (to_head %*% coarse %*% index)[1:3, ]
  head <- tv_values_at(still, t(place), fill = 0)
  active <- Map(function(centre, course) 0.03 * course[i] * exp(-colSums((place - centre)^2) / 2 / 9^2), areas, courses)
  noise <<- 0.4 * noise + rnorm(length(head), 0, 1.1)
  drift <- 1 + 0.01 * i / count
  as.integer(round((head > 3) * pmin(255, pmax(0, head * drift * (1 + Reduce(`+`, active)) + noise))))
}, integer(prod(small)))
# One slice loses a part of its signal in one volume.
series <- array(series, c(small, count))
series[, , 17, 25] <- as.integer(0.8 * series[, , 17, 25])
tv_write_nifti(
  series, path("tarefa_bold.nii.gz"), bold, type = "uint8", description = "BOLD, made up"
)
write_tsv(blocks, "tarefa_events.tsv")
write_tsv(data.frame(motion), "tarefa_movimento.tsv")

# How much of each voxel is fluid and white matter, in %.
labels <- tv_read_nifti(path("cabeca-rotulos.nii.gz"))
for (tissue in list(list("liquor", c(1, 4)), list("branca", 3))) {
  part <- replace(labels, "data", list(array(labels$data %in% tissue[[2]], labels$dim) + 0))
  tv_write_nifti(
    round(100 * tv_resample(part, bold, method = "media")$data), path(paste0("tarefa_", tissue[[1]], ".nii.gz")), bold,
    type = "uint8", scale = c(0.01, 0)
  )
}

# --- Two raters ---
# Both measure each exam, and judge by eye how grave it is.
set.seed(27)
exams <- expand.grid(avaliador = c("Ana", "Bruno"), sessao = 1:2, person = 1:40)
load <- 12 + rnorm(40, 0, 4)[exams$person] + rep(rnorm(80, 0, 1), each = 2)
second <- exams$avaliador == "Bruno"
seen <- load + rnorm(160, 0, 1.5)
raters <- data.frame(
  participant_id = sprintf("sub-%02d", exams$person), exams[c("sessao", "avaliador")],
  `lesao (mL)` = round(pmax(0, load + 0.5 * second + rnorm(160, 0, 0.6)), 2),
  gravidade = as.character(cut(seen, c(-Inf, 8, 12, 16, Inf), c("ausente", "leve", "moderada", "grave"))),
  check.names = FALSE
)
write_tsv(raters, "avaliadores.tsv")

# --- A reference for a measure that changes with age ---
# Three scanners; the patients lie 1.5 standard deviations below the healthy people of their age.
set.seed(28)
count <- 280
patient <- seq_len(count) > 240
age <- round(runif(count, 20, 85), 1)
site <- sample(c("A", "B", "C"), count, TRUE)
sex <- sample(c("F", "M"), count, TRUE)
expected <- 4.2 - 0.0003 * pmax(0, age - 40)^2 + 0.3 * (sex == "M") + c(A = 0, B = 0.1, C = -0.15)[site]
spread <- 0.25 + 0.002 * (age - 20)
reference <- data.frame(
  participant_id = sprintf("sub-%03d", sample(count)), grupo = ifelse(patient, "Paciente", "Controle"),
  sexo = sex, `idade (anos)` = age, scanner = site,
  `hipocampo (mL)` = round(expected + spread * (rnorm(count) - 1.5 * patient), 2), check.names = FALSE
)
write_tsv(reference[order(reference$participant_id), ], "referencia.tsv")

# --- Patterns of two conditions ---
# One volume for each block of six runs. At the back of the brain each condition has a pattern that returns in every run;
# elsewhere patterns return only within their run.
set.seed(28)
size <- c(20, 24, 21)
affine <- rbind(cbind(diag(8, 3), -4 * (size - 1)), c(0, 0, 0, 1))
head <- scan_head(size, affine, diag(4), c(0, 0, 0, 190, 150, 130, 190, 150), 0)
brain <- which(head > 60)
place <- t(affine %*% rbind(t(arrayInd(brain, size) - 1), 1))[, 1:3]
area <- colSums((t(place) - c(0, -58, 4))^2) < 22^2
shown <- data.frame(run = rep(1:6, each = 6), trial_type = c("casa", "rosto"))
lasting <- matrix(rnorm(2 * length(brain), 0, 2.5), ncol = 2) * area
patterns <- matrix(0L, prod(size), nrow(shown))
for (run in 1:6) {
  passing <- matrix(rnorm(2 * length(brain), 0, 1), ncol = 2)
  for (i in which(shown$run == run)) {
    condition <- 1 + (shown$trial_type[i] == "rosto")
    expected <- head[brain] + lasting[, condition] + passing[, condition]
    patterns[brain, i] <- as.integer(round(expected + rnorm(length(brain), 0, 3)))
  }
}
tv_write_nifti(array(patterns, c(size, nrow(shown))), path("padroes.nii.gz"), affine = affine, type = "uint8")
write_tsv(shown, "padroes.tsv")

# --- Maps of a group ---
# What a task changes in each participant's signal (%): a response of the left hand's area that patients have only a third
# of, and one of the visual area that falls with age.
set.seed(27)
patient <- rep(0:1, each = 8)
group <- data.frame(
  participant_id = sprintf("sub-%02d", 1:16), grupo = c("controle", "paciente")[patient + 1],
  idade = round(runif(16, 22, 68)), sexo = rep(c("F", "M"), 8)
)
index <- rbind(t(as.matrix(expand.grid(lapply(small, function(n) seq_len(n) - 1)))), 1)
place <- (coarse %*% index)[1:3, ]
brain <- tissue_at(place) >= TISSUES[["grey"]]
around <- function(centre) exp(-colSums((place - centre)^2) / 2 / 9^2)
for (i in seq_len(nrow(group))) {
  noise <- c(tv_smooth_voxels(array(rnorm(prod(small)), small), c(1, 1, 1)))
  response <- (3 - 2 * patient[i]) * around(c(-34, -18, 44)) +
    (2 - 0.04 * (group$idade[i] - 45)) * around(c(0, -66, 4))
  # 0 is for what lies outside the brain.
  steps <- round((0.4 * noise / sd(noise) + response) / 0.05)
  steps[steps == 0] <- 1
  tv_write_nifti(
    array(brain * steps, small), path("grupos", paste0(group$participant_id[i], "_efeito.nii.gz")), affine = coarse,
    type = "int16", scale = c(0.05, 0)
  )
}
write_tsv(group[sample(16), ], "grupos/participants.tsv")

# --- A cohort at rest ---
# The front and the back of each brain have a slow course of their own. In patients, the right front leaves the left one.
set.seed(27)
count <- 50
size <- c(10, 12, 10)
affine <- rbind(cbind(diag(16, 3), -8 * (size - 1)), c(0, 0, 0, 1))
still <- scan_head(size, affine, diag(4), c(0, 0, 0, 190, 150, 130, 190, 150), 0)
brain <- which(still > 60)
place <- sweep(arrayInd(brain, size), 2, (size + 1) / 2)
quarter <- 1 + (place[, 1] > 0) + 2 * (place[, 2] > 0)
slow <- function() drop(scale(tv_band_pass(rnorm(count), 3, 0.015, 0.09)))
people <- data.frame(
  participant_id = sprintf("sub-%02d", 1:20), diagnostico = sample(rep(c("controle", "paciente"), 10)),
  idade = round(rnorm(20, 45, 8))
)
write_tsv(people, "coorte", "participants.tsv")
for (i in seq_len(nrow(people))) {
  front <- slow()
  back <- slow()
  loose <- min(1, max(0, rnorm(1, if (people$diagnostico[i] == "paciente") 0.65 else 0.35, 0.15)))
  courses <- cbind(back, back, front, sqrt(1 - loose^2) * front + loose * slow())
  series <- matrix(0L, prod(size), count)
  series[brain, ] <- as.integer(round(still[brain] + 1.2 * t(courses)[quarter, ] + rnorm(length(brain) * count, 0, 1)))
  tv_write_nifti(
    array(series, c(size, count)), path("coorte", paste0(people$participant_id[i], "_task-repouso_bold.nii.gz")),
    list(affine = affine, tr = 3, header = list(sform = 1, qform = 1)), type = "uint8"
  )
}

# --- Light through the head ---
# fNIRS over both motor areas while one hand or the other moves: the opposite side gets more blood. The pulse, breathing and
# slow waves of the vessels lie over it, and the cap moves twice on the left.
set.seed(32)
rate <- 5
onsets <- 12 + cumsum(c(0, 21, 23, 20, 22, 24, 21, 23, 22, 20, 24, 21))
moves <- data.frame(onset = onsets, duration = 8, label = rep(c("mao_direita", "mao_esquerda"), 6)[sample(12)])
time <- seq_len(275 * rate) / rate
answer <- function(hand) {
  slow <- function(t) stats::pgamma(pmax(t, 0), 6, 1)
  rowSums(vapply(onsets[moves$label == hand], function(onset) slow(time - onset) - slow(time - onset - 8), time))
}
answers <- sapply(c(left = "mao_direita", right = "mao_esquerda"), answer)
pairs <- data.frame(
  name = c("S1_D1", "S1_D2", "S2_D2", "S3_D3", "S3_D4", "S4_D4"), side = rep(c("left", "right"), each = 3),
  size = c(1.2, 0.6, 0.3, 1, 0.5, 0.3)
)
vessels <- 0.25 * sin(2 * pi * 1.1 * time) + 0.2 * sin(2 * pi * 0.27 * time) + 0.15 * sin(2 * pi * 0.104 * time + 1)
jerk <- 0.4 * exp(-abs(time - 95) / 0.4) + 0.15 * (time > 181)
light <- lapply(seq_len(nrow(pairs)), function(i) {
  response <- pairs$size[i] * answers[, pairs$side[i]]
  own <- as.numeric(stats::filter(rnorm(length(time), 0, 0.03), 0.95, "recursive"))
  blood <- cbind(response + vessels + own, -0.35 * response + 0.1 * vessels + 0.3 * own) / 1e6
  colours <- c(760, 850)
  density <- log(10) * blood %*% t(tv_extinction(colours) * 3 * tv_light_path(colours, 25))
  if (pairs$side[i] == "left") density <- density + jerk
  found <- exp(-density) * rep(runif(2, 0.4, 1.6), each = length(time)) * (1 + rnorm(2 * length(time), 0, 5e-4))
  colnames(found) <- paste0(pairs$name[i], " ", colours, "nm")
  found
})
light <- do.call(cbind, light)
every <- function(text) stats::setNames(rep(text, ncol(light)), colnames(light))
tv_write_signal(list(
  data = light, rate = rate, start = 0, units = every("u.a."), types = every("NIRS_OD"), events = moves,
  channels = data.frame(label = colnames(light), x = NA_real_, y = NA_real_, z = NA_real_)
), dirname(path("luz", "sinal.json")))

# --- Four maps that take turns ---
# A 10 Hz rhythm whose map changes every 60 to 200 ms: up to the right front, up to the left front, to the front, and from the
# middle outwards.
set.seed(31)
rate <- 100
places <- tv_standard_positions(channels) / 95
maps <- cbind(places[, 1] + 0.5 * places[, 2], 0.5 * places[, 2] - places[, 1], places[, 2], places[, 3])
maps <- scale(maps) / sqrt(nrow(maps) - 1)
lengths <- sample(6:20, 400, TRUE)
state <- 1 + cumsum(c(0, sample(1:3, 399, TRUE))) %% 4
state <- rep(state, lengths)[seq_len(40 * rate)]
swing <- 60 * sin(2 * pi * cumsum(rnorm(length(state), 10, 2)) / rate)
recording <- maps[, state] * rep(swing, each = nrow(maps)) + rnorm(length(channels) * length(state), 0, 2.5)
rownames(recording) <- channels
write_edf(path("microestados.edf"), recording, rate, data.frame(onset = 0, duration = 0, trial_type = "")[0, ])
