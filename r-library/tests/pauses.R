source("support/run.R")

# Eight electrodes that have nothing in common, and two pauses, in one of which each stands where it was.
set.seed(2)
rate <- 100
noise <- matrix(rnorm(8 * 60 * rate, 0, 10), ncol = 8, dimnames = list(NULL, c("Fz", "Cz", "Pz", "C3", "C4", "O1", "O2", "T7")))
noise[2001:2300, ] <- 0
noise[4001:4060, ] <- rep(noise[4000, ], each = 60)
# One that falls off by itself is no pause.
noise[5001:5300, 1] <- 0
events <- data.frame(onset = c(10, 19.5, 22.9, 24, 50), duration = c(0, 0, 0, 0, 1), label = c("a", "a", "a", "a", "BAD_muscle"))
marked <- function(path) tv_mark_pauses(tv_read_signal(path, data = FALSE))
path <- as_recording(noise, rate, events)
recording <- marked(path)
stopifnot(
  isTRUE(all.equal(tv_stretches(recording), data.frame(from = c(0, 23, 40.6, 51), to = c(20, 39.99, 50, 60)))),
  tv_epochs(recording, "a", -0.2, 0.8)$lost == 2
)
# Magnetic fields are small in their unit, and a trigger goes on in a pause.
small <- cbind(noise[, 1:3] * 1e-14, STATUS = seq_len(nrow(noise)) %% 7)
small <- tv_read_signal(as_csv(as.data.frame(small)), rate = rate, data = FALSE)
stopifnot(isTRUE(all.equal(tv_bad_stretches(tv_mark_pauses(small)), data.frame(from = c(20, 39.99), to = c(23, 40.6)))))

# A slow heart stands still between its beats, and the slowest channel doesn't tell when a pause begins.
heart <- replace(numeric(60 * rate), seq(80, 6000, by = 170), 1)
heart[2031:2560] <- 0
body <- list(
  rate = rate, samples = 6000, events = events[0, ],
  channels = data.frame(label = c("SpO2", "ECG"), type = c("MISC", "ECG"), rate = c(1, rate), samples = c(60, 6000), column = 1:2),
  read = function(column, from, count) matrix(if (column == 2) heart[from + seq_len(count)] else rep(97, count))
)
stopifnot(isTRUE(all.equal(tv_bad_stretches(tv_mark_pauses(body)), data.frame(from = 19.5, to = 26.29))))

# Filters don't carry anything into a pause, and who reads the prepared signal finds it again.
invisible(run_card("eeg-higiene", path, referencia = "manter", passa_alta_hz = 1))
prepared <- file.path(tv_out_dir(), "sinal.json")
signal <- tv_read_signal(prepared)
apart <- tv_apply_filter(tv_design_filter(rate, 1, 45), noise[2301:3999, ])
stopifnot(
  all(signal$data[2001:2300, ] == 0), max(abs(signal$data[2301:3999, ] - apart)) < 1e-4,
  isTRUE(all.equal(tv_bad_stretches(marked(prepared)), tv_bad_stretches(recording)))
)
for (file in c(path, prepared)) {
  linked <- run_card("eeg-conectividade", file)
  stopifnot(linked$metrics$`Densidade da rede (%)` == 0, any(grepl("parados ao mesmo tempo por 3,61 s ao todo", tv_warnings())))
}

# Epochs of -0.2 to 0.8 s end a sample early and stand one after the other: each is averaged by itself, with its condition, and
# what needs more than an epoch says so.
begins <- seq(0, 59)
cut <- rbind(
  data.frame(onset = begins, duration = 0, label = paste("Época", begins + 1)), data.frame(onset = begins[-1], duration = 0, label = "boundary"),
  data.frame(onset = begins + 0.2, duration = 0, label = "som")
)
level <- rep(rnorm(60, 0, 1000), each = rate)
path <- as_recording(noise * 0 + rep(level, 8) + rnorm(length(noise)), rate, cut)
mean <- run_card("meg-eeg-potenciais-evocados", path)
stopifnot(
  mean$metrics$`Épocas usadas` == 60, abs(mean$metrics$`Resposta mais forte na janela do pico (µV)`) < 1,
  diff(range(table_named(mean, "Respostas evocadas")$tempo)) < 0.995
)
for (case in list(
  list("até 1 s.*pelo menos 6,7 s.*passa-alta em 0", "eeg-higiene"), list("0,79 s depois.*Corte épocas", "eeg-tempo-frequencia", freq_max = 30),
  list("pelo menos 10 s", "eeg-micro-eventos"), list("pelo menos 7 s", "qualidade-eeg"), list("segmentos mais curtos", "eeg-espectro-bandas")
)) do.call(expect_refusal, c(case[1:2], path, case[-(1:2)]))
stopifnot(run_card("eeg-espectro-bandas", path, janela_seg = 1)$metrics$`Delta relativa (%)` < 20)
