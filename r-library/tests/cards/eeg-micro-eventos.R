source("support/run.R")
set.seed(32)
rate <- 600
seconds <- 840
time <- seq_len(seconds * rate) / rate

pink <- function() {
  count <- length(time)
  frequency <- pmin(seq_len(count) - 1, count - seq_len(count) + 1) * rate / count
  noise <- Re(stats::fft(stats::fft(rnorm(count)) * ifelse(frequency < 0.3, 0, 1 / sqrt(pmax(frequency, 0.3))), inverse = TRUE))
  10 * noise / sd(noise)
}
# How high the waves of a signal usually reach: half the way from the lowest to the highest of each second.
reach <- function(signal) stats::median(apply(matrix(signal, rate), 2, function(part) diff(range(part)))) / 2
# Adds a shape, a function of the seconds from its middle, at many moments.
add <- function(signal, moments, shape) {
  around <- seq(-0.3, 0.3, by = 1 / rate)
  for (moment in moments) {
    rows <- round(moment * rate) + seq_along(around) - (length(around) + 1) / 2
    signal[rows] <- signal[rows] + shape(around)
  }
  signal
}
found_in <- function(results, channel, kind) {
  events <- table_named(results, "Eventos")
  events[events$Canal == channel & events$Evento == kind, ]
}

# 200 spikes and 200 ripples three times as high as the background, in their own channels, and a channel without any. The
# spikes' channel has mains hum, and its last minute is unplugged in the middle of a spike, which counts for none.
moments <- seq(2, by = 3.9, length.out = 200) + runif(200, 0, 2)
spikes <- pink()
spikes <- add(spikes, c(moments, 780), function(t) -3 * reach(spikes) * exp(-0.5 * (t / 0.012)^2))
spikes <- spikes + 30 * sin(2 * pi * 50 * time)
spikes[time > 780] <- 3
moments_of_spikes <- moments[moments < 779]
ripples <- pink()
height <- 3 * reach(tv_filter(ripples, rate, 80, 250)[, 1])
ripples <- add(ripples, moments, function(t) height * exp(-0.5 * (t / 0.02)^2) * sin(2 * pi * 210 * t))
signals <- cbind(T7 = spikes, T8 = ripples, Cz = pink())
# Two minutes each, the last as the table has no duration for it.
stages <- "onset\ttrial_type\n0\tW\n120\tSleep stage 2\n240\tN2\n360\tSleep stage 4\n480\tSleep stage ?\n600\tREM\n720\tN1\n"
run <- function(signals, ...) run_card("eeg-micro-eventos", c(as_recording(signals, rate), stages), eventos = "espicula_hfo", ...)
results <- run(signals)
compare <- function(events, moments) tv_compare_events(events$`Início (s)` + events$`Duração (ms)` / 2000, moments, 0.05)
of_spikes <- compare(found_in(results, "T7", "espícula"), moments_of_spikes)
of_ripples <- compare(found_in(results, "T8", "ripple"), moments)
events <- table_named(results, "Eventos")
stopifnot(
  of_spikes$sensitivity > 0.9, length(of_spikes$extra) <= 1, of_ripples$sensitivity > 0.9, length(of_ripples$extra) == 0,
  sum(events$Canal == "Cz") <= 1, !any(found_in(results, "T7", "espícula")$`Início (s)` > 779), all(abs(found_in(results, "T8", "ripple")$`Frequência (Hz)` - 210) < 20)
)
# By default, noise without any spike gives about one mark an hour at most.
chance <- sub(".*o detector marcou ([0-9,]+) por hora.*", "\\1", gsub("\n", " ", text_named(results)))
stopifnot(as.numeric(sub(",", ".", chance)) <= 1)

# The envelope of noise is spread as Rayleigh found; its mode and median by the log-normal fit are 1.5 times its true median.
lone <- cbind(add(pink(), 100, function(t) -500 * exp(-0.5 * (t / 0.012)^2)))
highest <- function(background) max(tv_find_spikes(lone, rate, background = background)$ratio)
expect_near(highest("fundo") / highest("moda"), 1.5, 0.1)

# The gain changes amplitudes, never marks.
marks <- c("Início (s)", "Duração (ms)", "Evento", "Canal", "Contado")
double <- table_named(run(2 * signals), "Eventos")
stopifnot(identical(double[marks], events[marks]))
expect_near(double$Amplitude, 2 * events$Amplitude, 1e-5)
# Of two channels with the same marks, the one with the higher ones is the most active.
both <- run(cbind(T7 = spikes, C3 = 2 * spikes, Cz = signals[, "Cz"]))
stopifnot(startsWith(both$artifacts[[1]]$description, "C3;"), grepl("Por minuto: C3 .* e T7", text_named(both)))

# An amplifier's offset is no ripple where a recording begins and ends.
stopifnot(max(Mod(environment(tv_find_fast_oscillations)$analytic(matrix(300, 20000), 1000, 80, 250, 1))) < 1e-6)

# Rates count the minutes of each stage in which the channel had a signal.
rates <- table_named(results, "Taxa por canal e estágio")
minutes <- function(channel) with(rates[rates$Canal == channel, ], stats::setNames(`Minutos analisados`, `Estágio`))
expect_near(minutes("T7"), c(W = 2, N1 = 1, N2 = 4, N3 = 2, R = 2, `sem estágio` = 2), 1e-3)
expect_near(minutes("Cz")[["N1"]], 2)
here <- rates[rates$Canal == "T7" & rates$`Estágio` == "N2", ]
expect_near(here$`Espículas por minuto`, sum(moments >= 120 & moments < 360) / 4, 0.1)
# Fewer stages are fewer events, but the same ones.
asleep <- table_named(run(signals, estagios = "n2n3"), "Eventos")
expected <- events[events$`Estágio` %in% c("N2", "N3"), ]
stopifnot(nrow(asleep) == nrow(expected), identical(asleep$`Início (s)`, expected$`Início (s)`))

# A sharp edge rings in the ripple band, and a spindle is no spike.
edges <- add(pink(), seq(30, 800, by = 70), function(t) ifelse(t >= 0 & t < 0.04, 2000 * (1 - t / 0.04), 0))
rhythm <- add(pink(), seq(5, 800, by = 5), function(t) 80 * cos(2 * pi * 14 * t) * cos(pi * t / 0.6)^2)
signals <- cbind(C3 = edges, C4 = rhythm)
results <- run(signals, hfo_controle = "excluir", hfo_picos_min = 4)
ringing <- found_in(results, "C3", "ripple")
stopifnot(
  nrow(ringing) >= 10, all(ringing$`Coincide com espícula` == "sim"), all(ringing$Contado == "não"),
  nrow(found_in(results, "C4", "espícula")) <= 1
)

# A heart reaches one electrode, and another has spikes of its own. The same marks without an ECG only look suspicious.
beats <- cumsum(0.85 + 0.04 * sin(seq_len(900) / 3) + rnorm(900, 0, 0.02))
beats <- beats[beats < 835]
qrs <- function(height) function(t) height * (exp(-0.5 * (t / 0.01)^2) - 0.25 * exp(-0.5 * ((t - 0.03) / 0.012)^2))
signals <- cbind(FT9 = add(pink(), beats, qrs(90)), T7 = add(pink(), moments, qrs(-120)), ECG = add(pink() / 5, beats, qrs(900)))
results <- run(signals)
hearts <- found_in(results, "FT9", "espícula")
own <- found_in(results, "T7", "espícula")
stopifnot(
  nrow(hearts) > 500, mean(hearts$`Coincide com batimento` == "sim") > 0.98, identical(hearts$Contado == "não", hearts$`Coincide com batimento` == "sim"),
  nrow(own) > 150, all(own$Contado == "sim"), grepl("marcas em FT9[.]", text_named(results))
)
stopifnot(grepl("São suspeitas as espículas em FT9: vêm no ritmo", text_named(run(signals[, 1:2]))))

# Spindles that are strongest 45 degrees before the peak of the slow waves, a channel where they come at any time, and one
# where spikes with their slow waves look like spindles that keep to their place.
turn <- cumsum(2 * pi * (0.85 + 0.1 * sin(2 * pi * time / 23)) / rate)
spindles <- function(phase) 50 * cos(turn) + 6 * (1 + cos(phase)) * sin(2 * pi * 13.5 * time) + pink() / 3
spike_and_wave <- function(t) {
  -300 * exp(-0.5 * (t / 0.012)^2) + 150 * ifelse(t > 0.03 & t < 0.28, sin(pi * (t - 0.03) / 0.25), 0)
}
signals <- cbind(
  Cz = spindles(turn + pi / 4), Pz = spindles(2 * pi * 0.31 * time), T7 = add(pink(), moments, spike_and_wave)
)
night <- data.frame(onset = c(0, 120), duration = c(120, 720), label = c("Sleep stage W", "Sleep stage N3"))
results <- run_card("eeg-micro-eventos", as_recording(signals, rate, night), eventos = "acoplamento", inicio_min = 3)
coupling <- table_named(results, "Acoplamento por canal")
stopifnot(
  abs(coupling$`Fase do fuso (°)`[1] + 45) < 10, coupling$`Força`[1] > 0.7, coupling$p[1] < 1e-6, all(coupling$p[2:3] > 0.01),
  coupling$`Ondas lentas`[1:2] > 80, all(tv_read_events(file.path(tv_out_dir(), "ondas-lentas_events.tsv"))$onset > 179)
)

# Where the window around the troughs holds some phases more often than others, spindles that fall anywhere do so too.
around <- 2 * sin(seq(0, 2 * pi, length.out = 400))
anywhere <- data.frame(
  phase = sample(around, 500, TRUE), chance_cos = mean(cos(around)), chance_sin = mean(sin(around)),
  chance_cos2 = mean(cos(around)^2), chance_cross = mean(cos(around) * sin(around))
)
coupling <- tv_phase_coupling(anywhere)
stopifnot(coupling$p > 0.01, coupling$strength > 0.15)

# A night's stages may be an EDF+ file without any signal, whose records last no time.
hypnogram <- tempfile(fileext = ".edf")
field <- function(value, width) formatC(as.character(value), width = -width)
notes <- "+0\x14\x14\x01+0\x1560\x14Sleep stage W\x14\x01+60\x1590\x14Sleep stage 3\x14\x01"
writeBin(c(charToRaw(paste0(
  field(0, 8), field("X X X X", 80), field("Startdate X X X X", 80), "01.01.2422.00.00", field(512, 8), field("EDF+C", 44), field(1, 8),
  field(0, 8), field(1, 4), field("EDF Annotations", 16), field("", 80), field("", 8), field(-1, 8), field(1, 8),
  field(-32768, 8), field(32767, 8), field("", 80), field(60, 8), field("", 32)
)), replace(charToRaw(notes), charToRaw(notes) == 1, as.raw(0)), raw(120 - nchar(notes))), hypnogram)
staged <- tv_sleep_stages(tv_read_events(hypnogram))
stopifnot(identical(staged$stage, c("W", "N3")), staged$from == c(0, 60), staged$to == c(60, 150))
# Sleep laboratories of three languages name them; an experiment may have phases, too.
for (names in list(
  c("Sleep stage 0", "Sleep stage 1", "Sleep stage 2", "Sleep stage 4", "Sleep stage R"), c("SLEEP-S0", "SLEEP-S1", "SLEEP-S2", "SLEEP-S3", "SLEEP-REM"),
  c("Vigília", "Estágio 1", "Estágio 2", "Estágio 3", "Sono REM"), c("Despierto", "Fase N1", "Fase N2", "Estadio N3", "REM"),
  c("Wake", "Stage1", "Stage - N2", "N3", "Stage R"), c("W", "1", "2", "4", "R"), c("Awake", "NREM 1", "NREM2", "NREM stage 3", "REM")
)) stopifnot(tv_sleep_stages(data.frame(onset = 30 * 0:4, duration = 0, label = names))$stage == c("W", "N1", "N2", "N3", "R"))
stopifnot(nrow(tv_sleep_stages(data.frame(onset = 0:2, duration = 1, label = c("Fase 1", "Etapa 2", "3")))) == 0)

# A table that names no unit, in volts: a spike of 100 microvolts.
one <- add(pink() / 5, 30, function(t) -100 * exp(-0.5 * (t / 0.012)^2))[time <= 60] / 1e6
results <- run_card("eeg-micro-eventos", as_csv(data.frame(Cz = one)), eventos = "espicula", espicula_k = 6, taxa_amostragem = rate)
expect_near(table_named(results, "Eventos")$Amplitude, 100, 0.2)
stopifnot(grepl("Unidade do sinal: V, decidida pela amplitude", text_named(results)))

refuses <- function(pattern, ..., files = "repouso.edf") expect_refusal(pattern, "eeg-micro-eventos", files, ...)
refuses("pelo menos 556", eventos = "hfo")
refuses("estágios do sono", files = c("repouso.edf", "repouso_events.tsv"))
refuses("estágios do sono", files = c("sono.edf", "epoca,estagio\n1,N2\n2,N3\n"))
refuses("começaria depois", inicio_min = 5)
refuses("não tem os estágios escolhidos", files = "sono.edf", estagios = "rem")
refuses("nenhum dos dois", files = "sono.edf", estagios = "vigilia", eventos = "acoplamento")
