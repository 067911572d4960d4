source("support/run.R")

# Weights of our own run through the very same code.
install_model("sleepfm-stager", "sleep.py", "model.safetensors")
python <- warm_python("sleep")

# Eleven minutes and a rest. Most channels of a night are no EEG, and C4 was recorded against a far electrode.
set.seed(2)
rate <- 200
seconds <- 60 * 11 + 17
rhythm <- rep(c(1, 10, 4, 14, 2, 25), each = 30 * rate, length.out = seconds * rate)
wave <- 30 * sin(2 * pi * cumsum(rhythm) / rate)
data <- cbind(`EEG C4-Ref` = wave + rnorm(length(wave), sd = 5), `EEG M1-Ref` = rnorm(length(wave), sd = 5), Airflow = 0)
recording <- as_recording(data, rate)
results <- run_card("sono-estagiamento", recording)
marks <- tv_read_table(file_named(results, "Estágios do sono"))
stopifnot(nrow(marks) == 22, marks$onset == 30 * (0:21), marks$duration == 30, length(unique(marks$trial_type)) > 2)
stopifnot(grepl("EEG C4-Ref − EEG M1-Ref", text_named(results)))
# Other cards read them.
read <- tv_sleep_stages(tv_read_events(file_named(results, "Estágios do sono")))
stopifnot(tv_stage_at(read, marks$onset + 15) == marks$trial_type)

# The same networks in torch's own layers.
signal <- tempfile()
writeLines(format(data[, 1] - data[, 2], digits = 9), signal)
model <- tv_modelo_arquivo("sleepfm-stager", "model.safetensors")
found <- system2("/usr/bin/python3", shQuote(c("sleep.py", model, normalizePath("../lib/python"), signal, rate)), stdout = TRUE)
expected <- as.matrix(utils::read.table(text = found))
stopifnot(marks$trial_type == tv_stage_names()[max.col(expected)], abs(marks$probabilidade - apply(expected, 1, max)) < 1e-3)

# What the numbers say of these stages.
stage <- marks$trial_type
table <- table_named(results, "Estágios")
stopifnot(
  table$`Duração (min)` == vapply(tv_stage_names(), function(name) sum(stage == name) / 2, 0),
  results$metrics$`Tempo de sono (min)` == sum(stage != "W") / 2, results$metrics$`Trecho analisado (min)` == 11
)

# The recorder stands still for two epochs, which have no stage: the network reads the others as if these were not there. Of a
# short pause only its seconds don't count.
still <- c(60 * rate + seq_len(60 * rate), 300 * rate + seq_len(4 * rate))
paused <- data
paused[still, ] <- 0
results <- run_card("sono-estagiamento", as_recording(paused, rate))
marks <- tv_read_table(file_named(results, "Estágios do sono"))
table <- table_named(results, "Estágios")
alone <- run_card("sono-estagiamento", as_recording(data[-still[seq_len(60 * rate)], ], rate))
alone <- tv_read_table(file_named(alone, "Estágios do sono"))
stopifnot(
  marks$onset == 30 * c(0:1, 4:21), abs(marks$probabilidade - alone$probabilidade)[marks$onset != 300] < 0.05,
  identical(table$`Latência (min)`, marks$onset[match(tv_stage_names(), marks$trial_type)] / 60),
  grepl("Outros 64 s", text_named(results))
)
expect_near(c(results$metrics$`Trecho analisado (min)`, sum(table$`Duração (min)`)), rep(10 - 4 / 60, 2))

# An electrode that falls off has no stages either, while others go on.
fallen <- run_card("sono-estagiamento", as_recording(replace(data, 60 * rate + seq_len(60 * rate), 0), rate))
stopifnot(tv_read_table(file_named(fallen, "Estágios do sono"))$onset == 30 * c(0:1, 4:21), any(grepl("ficou parado por 60 s", tv_warnings())))

refused <- function(pattern, data, ...) expect_refusal(pattern, "sono-estagiamento", as_recording(data, rate), ...)
refused("pelo menos 30 s", data[1:5000, ])
refused("está plana", data, canal_a = "Airflow")
refused("Nenhum canal foi reconhecido", data[, 3, drop = FALSE])
# Weights of another network are named.
stopifnot(file.copy(tv_modelo_arquivo("sleepfm-stager", "base.safetensors"), model, overwrite = TRUE))
refused("Falta “staging_head.positional_encoding.pe”", data)
