#' id: fisiologia-periferica
#' title: Fisiologia periférica: batimentos e variabilidade, respiração, EMG e atividade
#'   eletrodérmica
#' summary: Encontra os batimentos no ECG e mede a variabilidade da frequência cardíaca (VFC, HRV),
#'   a respiração, a atividade muscular e as respostas eletrodérmicas (condutância da pele).
#'   Entrega as marcas para você conferir sobre o traçado e regressores para a fMRI.
#' description: O cartão mede o que o registro tem: sem um canal de respiração, por exemplo, fica só o resto.
#' Um único batimento falso ou perdido muda muito a variabilidade. Por isso vale conferir as marcas: abra-as sobre o traçado, corrija a tabela em uma planilha e execute de novo com ela como segundo arquivo. O resultado mostra então quanto a revisão mudou cada índice.
#' category: sinais
#' inputs: eeg, json, table | 1 | 2 | Registro fisiológico (EDF, BDF, BrainVision .vhdr, sinal.json
#'   ou tabela com um canal por coluna) e, se houver, a tabela de marcações que esta análise
#'   gravou…
#' param: canal_ecg | Canal do ECG | string |  | help=Vazio procura um canal que o registro ou o
#'   nome indique como ECG. Um canal errado não dá erro, e sim intervalos que não são de batimento nenhum:
#'   confira o gráfico do traçado.
#' param: canal_resp | Canal da respiração | string |  | help=Cinta, pneumotacógrafo ou termistor,
#'   em qualquer unidade. Vazio procura pelo nome: resp, thor, abdo, breath, pneumo, rip ou belt.
#' param: canal_eda | Canal da atividade eletrodérmica | string |  | help=A condutância da pele.
#'   Vazio procura pelo nome: EDA, GSR, SCL ou SCR.
#' param: canais_emg | Canais de EMG | string |  | help=Um ou mais, separados por vírgula. Vazio
#'   usa todos os que o registro ou o nome indique como EMG.
#' param: tolerancia_rr | Tolerância do intervalo (%) | number | 20 | min=1, max=100, step=1,
#'   help=Um intervalo que se afasta mais do que isto da mediana dos cinco à sua volta é marcado
#'   como suspeito, para você conferir.
#' param: tratamento_rr | Intervalos suspeitos | select | marcar | options=marcar:Só marcar: todos
#'   entram nos índices, excluir:Excluir dos índices, com as diferenças que os envolvem,
#'   help=Extrassístoles e erros de detecção aumentam muito a variabilidade. Excluir ajuda quando
#'   são poucos; melhor é conferir as marcas e dar a tabela revisada.
#' param: vfc_frequencia | Variabilidade em frequência | boolean | true | help=Periodograma de
#'   Lomb-Scargle dos próprios intervalos, sem reamostrar, nas bandas VLF (0,003 a 0,04 Hz), LF
#'   (0,04 a 0,15 Hz) e HF (0,15 a 0,40 Hz). Fonte: Task Force (1996).
#' param: duracao_minima_freq | Duração mínima para a frequência (s) | number | 120 | min=120,
#'   step=30, help=Um registro mais curto não é medido em frequência, e o resultado diz isso. Dois
#'   minutos são o mínimo deste cartão; o recomendado para registros curtos são cinco. Fonte: Task
#'   Force (1996).
#' param: banda_ecg_min | Início da banda do ECG (Hz) | number | 5 | min=0.5, max=100, step=0.5,
#'   help=A detecção procura as ondas íngremes do batimento nesta banda; os instantes são lidos no
#'   traçado sem filtro. Fonte: Pan & Tompkins (1985).
#' param: banda_ecg_max | Fim da banda do ECG (Hz) | number | 15 | min=1, max=500, step=0.5,
#'   help=Precisa ficar abaixo da metade da taxa de amostragem. Fonte: Pan & Tompkins (1985).
#' param: janela_integracao_ms | Janela de integração (ms) | number | 150 | min=50, max=400,
#'   step=10, help=A energia do batimento é somada nesta janela, que deve ter a largura do complexo
#'   QRS mais largo. Fonte: Pan & Tompkins (1985).
#' param: refratario_ms | Período refratário (ms) | number | 200 | min=100, max=1000, step=10,
#'   help=Nenhum batimento é aceito antes disto depois do anterior. Fonte: Pan & Tompkins (1985).
#' param: unidade_ecg | Unidade do ECG | select | auto | options=auto:A do arquivo; se faltar, pela
#'   amplitude, mv:Milivolt, uv:Microvolt, v:Volt, help=Muda só o eixo do gráfico e a tabela dos canais:
#'   a detecção não depende da escala.
#' param: resp_intervalo_minimo_s | Ciclo respiratório mais curto (s) | number | 1.5 | min=0.3,
#'   max=10, step=0.1, help=Nenhum ciclo é aceito antes disto depois do anterior; 1,5 s são 40
#'   ciclos por minuto. Diminua para crianças pequenas.
#' param: resp_janela_deriva_s | Janela da deriva da respiração (s) | number | 8 | min=2, max=120,
#'   step=1, help=A média móvel desta largura é subtraída antes de procurar os ciclos. Aumente para
#'   quem respira muito devagar.
#' param: limiar_scr | Menor resposta eletrodérmica (µS) | number | 0.01 | min=0.001, max=5,
#'   step=0.001, help=Aumentos menores da condutância não contam. 0,05 µS é o critério mais
#'   conservador. Fonte: Boucsein (2012).
#' param: eda_janela_tonica_s | Janela do nível tônico (s) | number | 10 | min=2, max=300, step=1,
#'   help=A média móvel desta largura é o nível tônico da condutância; o resto é a parte fásica, em
#'   que se procuram as respostas.
#' param: unidade_eda | Unidade da condutância | select | auto | options=auto:A do arquivo; se
#'   faltar, pelo nível, ms:Milisiemens, us:Microsiemens, ns:Nanosiemens, help=Muda o resultado,
#'   porque o limiar das respostas é em microsiemens. Um registro em ohm precisa ser convertido
#'   antes.
#' param: emg_banda_min | Início da banda do EMG (Hz) | number | 20 | min=1, max=500, step=1,
#'   help=Abaixo de 20 Hz domina o movimento dos cabos e dos eletrodos. Fonte: Hermens (2000).
#' param: emg_banda_max | Fim da banda do EMG (Hz) | number | 450 | min=2, max=2000, step=10,
#'   help=É diminuído quando a taxa de amostragem não o alcança, e o resultado diz isso.
#' param: emg_janela_ms | Janela do envelope do EMG (ms) | number | 50 | min=5, max=2000, step=5,
#'   help=O envelope é a raiz da média dos quadrados nesta janela; 50 ms é o usual em contrações
#'   isométricas.
#' param: emg_limiar | Limiar de ativação do EMG | number | 0 | min=0, step=1, help=Na unidade do
#'   canal. Os trechos do envelope acima dele viram marcas. 0 mede só o envelope.
#' param: tr | TR da série funcional (s) | number | 0 | min=0, max=60, step=0.001, help=Para os
#'   regressores da fMRI, uma linha por volume. 0: não há série funcional, e nenhum regressor é
#'   gravado.
#' param: sincronismo | Início da série funcional | select | evento | options=evento:No primeiro
#'   evento de gatilho, inicio:No começo do registro, manual:No atraso informado abaixo, help=Como
#'   o primeiro volume é encontrado no registro.
#' param: rotulo_gatilho | Rótulo do gatilho | string |  | help=O nome do evento que marca os
#'   volumes. Vazio aceita os usuais: trigger, tr, scan, volume, fmri e gatilho.
#' param: atraso_s | Atraso do primeiro volume (s) | number | 0 | step=0.1, help=Segundos entre o
#'   começo do registro e o primeiro volume. É positivo quando o registro começou antes. Só vale
#'   para o sincronismo manual.
#' param: n_volumes | Número de volumes | integer | 0 | min=0, max=100000, help=0 conta quantos
#'   cabem no registro depois do primeiro.
#' param: instante | Instante do volume | number | 0.5 | min=0, max=1, step=0.05, help=Que parte do
#'   TR passou quando o volume conta como adquirido: 0 o começo, 0,5 o meio. Use o mesmo valor do
#'   GLM da tarefa.
#' param: retroicor_ordem | Ordem do RETROICOR | integer | 2 | min=1, max=5, help=Harmônicos da
#'   fase do coração e da fase da respiração. A ordem 2 dá oito colunas: seno e cosseno, duas
#'   ordens, duas fases. Fonte: Glover (2000).
#' param: salvar_marcacoes | Gravar as marcações | boolean | true | help=Uma tabela de eventos BIDS
#'   com cada batimento, ciclo respiratório e resposta eletrodérmica. O visualizador a mostra sobre
#'   o traçado, e ela volta corrigida como segundo arquivo.
#' param: salvar_regressores | Gravar os regressores | boolean | true | help=Uma tabela com uma
#'   linha por volume. Para o GLM da tarefa, junte as colunas dela às de movimento em uma tabela só
#'   e use lá todas as colunas numéricas. Precisa do TR.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number | 0 | min=0, help=Só para tabelas sem
#'   coluna do tempo; 0 usa a taxa do próprio registro.
#' tags: sinais, ECG, VFC, respiração, EDA, EMG, RETROICOR, fisiologia
#' estimatedTime: poucos segundos
#' tempoLimiteMin: 120
#' references: Pan J, Tompkins WJ. A real-time QRS detection algorithm. IEEE Trans Biomed Eng. 1985;32(3):230-236.
#' references: Task Force of the European Society of Cardiology and the North American Society of Pacing and Electrophysiology. Heart rate variability: standards of measurement, physiological interpretation, and clinical use. Circulation. 1996;93(5):1043-1065.
#' references: Lomb NR. Least-squares frequency analysis of unequally spaced data. Astrophys Space Sci. 1976;39(2):447-462.
#' references: Birn RM, Diamond JB, Smith MA, Bandettini PA. Separating respiratory-variation-related fluctuations from neuronal-activity-related fluctuations in fMRI. NeuroImage. 2006;31(4):1536-1548.
#' references: Glover GH, Li TQ, Ress D. Image-based method for retrospective correction of physiological motion effects in fMRI: RETROICOR. Magn Reson Med. 2000;44(1):162-167.
#' references: Boucsein W, Fowles DC, Grimnes S, et al. Publication recommendations for electrodermal measurements. Psychophysiology. 2012;49(8):1017-1034.
#' references: Hermens HJ, Freriks B, Disselhorst-Klug C, Rau G. Development of recommendations for SEMG sensors and sensor placement procedures. J Electromyogr Kinesiol. 2000;10(5):361-374.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  inputs <- sort_inputs(tv_files())
  recording <- open_body(inputs$recording)
  reviewed <- read_review(inputs$reviewed, recording)
  parts <- Filter(Negate(is.null), list(
    heart = measure_heart(recording, reviewed), breathing = measure_breathing(recording, reviewed),
    skin = measure_skin(recording, reviewed), muscles = measure_muscles(recording, reviewed)
  ))
  if (length(parts) == 0) {
    tv_fail(
      "Não há o que medir: nenhum canal de ECG, respiração, atividade eletrodérmica ou EMG serviu. Escreva o nome do canal. ",
      "Os canais são: ", tv_listed(recording$channels$label), "."
    )
  }
  collect <- function(name) do.call(rbind, lapply(unname(parts), `[[`, name))
  marks <- collect("marks")
  save_marks <- tv_param("salvar_marcacoes") && length(marks$onset) > 0
  volumes <- if (tv_param("salvar_regressores")) volume_times(recording, parts)

  tv_progress(80, "Escrevendo os resultados")
  for (part in parts) for (name in part$first) tv_metric(name, part$indices[[name]])
  tv_text("Resultado", c(
    unlist(lapply(parts, `[[`, "says"), use.names = FALSE), volumes$says, if (save_marks) HOW_TO_REVIEW
  ))
  indices <- unlist(lapply(unname(parts), `[[`, "indices"))
  tv_table("Índices", data.frame(`Índice` = names(indices), Valor = indices, check.names = FALSE, row.names = NULL))
  if (!is.null(reviewed)) show_review(parts, reviewed)
  for (part in parts) part$draw()
  for (part in parts) if (!is.null(part$table)) tv_table(part$title, part$table, part$about)
  tv_table("Canais", collect("channels"))
  if (save_marks) {
    tv_save_events(
      "Marcações", marks, recording$path, "Confira-as sobre o traçado e devolva a tabela corrigida como segundo arquivo."
    )
  }
  if (!is.null(volumes$times)) save_regressors(parts, volumes$times)
}

BEAT <- "batimento"
SUSPECT <- "batimento suspeito"
BREATH <- "ciclo respiratório"
RESPONSE <- "resposta eletrodérmica"
ACTIVATION <- "ativação de"

HOW_TO_REVIEW <- c(
  "",
  paste0(
    "Para conferir, abra “Marcações” sobre o traçado. O visualizador mostra as marcas, mas não as muda: corrija a tabela em uma ",
    "planilha. Apague as linhas falsas, acrescente as que faltam (onset em segundos, trial_type como nas outras) e execute esta ",
    "análise de novo, com o registro e a tabela. Uma extrassístole é um batimento: deixe a linha dela e, para que não pese nos ",
    "índices, exclua os intervalos suspeitos."
  )
)

# --- What comes in ---

# The recording and the table of reviewed marks, in any order.
sort_inputs <- function(paths) {
  marks <- vapply(paths, function(path) {
    if (!tolower(tools::file_ext(path)) %in% c("csv", "tsv", "txt")) return(FALSE)
    all(c("onset", "trial_type") %in% header_of(path))
  }, NA)
  if (all(marks)) tv_fail("Só veio a tabela de marcações. Escolha também o registro a que ela pertence.")
  if (length(paths) > 1 && !any(marks)) {
    tv_fail(
      "O segundo arquivo precisa ser a tabela de marcações que esta análise grava, com as colunas “onset” e “trial_type”. ",
      "Troque-o ou tire-o."
    )
  }
  list(recording = paths[!marks][1], reviewed = if (any(marks)) paths[marks][1])
}

# The names of a table's columns, without reading all of a long recording.
header_of <- function(path) {
  start <- file.path(tempfile("tabela-"), basename(path))
  dir.create(dirname(start))
  writeBin(readBin(path, "raw", 65536), start)
  tolower(names(tv_read_table(start)))
}

open_body <- function(path) {
  rate <- tv_param("taxa_amostragem")
  recording <- tv_open_signal(path, rate = if (rate > 0) rate)
  if (recording$native && rate > 0) tv_warn("A taxa de amostragem informada não foi usada: o registro traz a sua.")
  recording$seconds <- max(recording$channels$samples / recording$channels$rate)
  if (recording$seconds < 2) {
    tv_fail(
      "O registro dura só ", tv_number(recording$seconds), " s, e nisso não cabe nada que se possa medir. Confira se ele está inteiro e, ",
      "em uma tabela, se a taxa de amostragem está certa."
    )
  }
  # Skin and breath alone may well stand still for a while.
  electrode <- tv_is_electrode(recording$channels) | is_heart(recording)
  if (!any(electrode)) return(recording)
  # A column that counts the samples goes on in a pause.
  recording$all <- recording$channels[electrode | is_breath(recording) | is_skin(recording), ]
  fastest <- which.max(recording$channels$rate)
  recording$rate <- recording$channels$rate[fastest]
  recording$samples <- recording$channels$samples[fastest]
  recording <- tv_mark_pauses(recording)
  tv_warn_of_pauses(recording, marked = FALSE)
  recording
}

read_review <- function(path, recording) {
  if (is.null(path)) return(NULL)
  marks <- tv_read_events(path)
  marks$label[!nzchar(marks$label)] <- "sem rótulo"
  if (any(marks$onset < 0 | marks$onset > recording$seconds)) {
    tv_fail(
      "A tabela de marcações tem instantes fora do registro, que dura ", tv_number(recording$seconds, 6), " s. Confira se ela ",
      "é deste registro e se os números continuam em segundos."
    )
  }
  marks
}

# The reviewed marks with one of some labels; NULL when there are none, and then what was detected holds.
marks_of <- function(reviewed, labels) {
  own <- Reduce(`|`, lapply(labels, function(label) tv_same_label(reviewed$label, label)), FALSE)
  if (any(own)) reviewed[own, ]
}

# The channel that a parameter names, else the first that "fits", opened without its samples. NULL when there is none. Its
# "breaks" are all pauses: nothing is measured across one, whether the recorder went on writing or not.
open_channel <- function(recording, parameter, fits) {
  labels <- recording$channels$label
  named <- tv_param(parameter)
  found <- if (is.null(named)) which(fits) else tv_listed_channels(named, labels)
  if (length(found) == 0) return(NULL)
  if (length(found) > 1) {
    tv_warn(
      "Entre ", tv_enumeration(labels[found]), ", a análise usou ", labels[found[1]], ". Para usar outro, escreva só o nome dele ",
      "no parâmetro do canal."
    )
  }
  channel <- tv_read_signal(recording, labels[found[1]], data = FALSE)
  channel$breaks <- c(channel$breaks, unlist(tv_pauses(channel), use.names = FALSE))
  channel
}

is_heart <- function(recording) tv_types_of(recording$channels) %in% "ECG" | named_like(recording, "cardiac")

is_breath <- function(recording) named_like(recording, "resp|thor|abdo|breath|pneumo|\\brip|belt")

is_skin <- function(recording) named_like(recording, "\\b(eda|gsr|scl|scr)")

named_like <- function(recording, pattern) grepl(pattern, recording$channels$label, ignore.case = TRUE, perl = TRUE)

# Units by what headers write, each with its factor and the highest level that it usually shows.
VOLTAGES <- data.frame(
  key = c("v", "mv", "uv"), name = c("V", "mV", "µV"), header = c("^v", "^m(illi)?v", "^(u|µ|μ|micro)v"),
  factor = c(1000, 1, 0.001), highest = c(0.02, 20, Inf)
)
CONDUCTANCES <- data.frame(
  key = c("s", "ms", "us", "ns"), name = c("S", "mS", "µS", "nS"),
  header = c("^s", "^m(illi)?s", "^(u|µ|μ|micro)(s|mho)", "^n(ano)?s"), factor = c(1e6, 1000, 1, 0.001),
  highest = c(1.5e-4, 0.15, 150, Inf)
)

# The unit of a channel as a row of one of these tables, with "source": what told it.
unit_of <- function(channel, parameter, units, level) {
  chosen <- match(tv_param(parameter), units$key)
  if (!is.na(chosen)) return(cbind(units[chosen, ], source = "informada"))
  written <- which(vapply(units$header, grepl, NA, tolower(channel$units[[1]])))
  if (length(written)) return(cbind(units[written[1], ], source = "do arquivo"))
  cbind(units[which(level <= units$highest)[1], ], source = "suposta pela amplitude")
}

describe_channel_used <- function(channel, use, unit, source) {
  data.frame(
    Canal = channel$channels$label, Uso = use, `Taxa (Hz)` = channel$rate, Unidade = unit, `Origem da unidade` = source,
    check.names = FALSE
  )
}

# --- Heart ---

measure_heart <- function(recording, reviewed) {
  channel <- open_channel(recording, "canal_ecg", is_heart(recording))
  if (is.null(channel)) return(NULL)
  found <- tv_find_beats(
    channel, c(tv_param("banda_ecg_min"), tv_param("banda_ecg_max")), tv_param("janela_integracao_ms") / 1000,
    tv_param("refratario_ms") / 1000, function(share) tv_progress(40 * share, "Procurando os batimentos")
  )
  # As they are written for the review, so that an unchanged table changes nothing.
  found$time <- round(found$time, 4)
  given <- marks_of(reviewed, c(BEAT, SUSPECT))
  beats <- if (is.null(given)) found$time else given$onset
  label <- channel$channels$label
  if (length(beats) < 5) {
    tv_warn("O canal ", label, " tem menos de cinco batimentos reconhecíveis. Confira se ele é mesmo o ECG.")
    return(NULL)
  }
  seconds <- seconds_with_beats(beats, channel$breaks, recording$seconds)
  now <- heart_indices(beats, channel$breaks, seconds)
  suspect <- now$intervals$suspect
  if (mean(suspect) > 0.2 || now$indices[[1]] < 25 || now$indices[[1]] > 250) {
    tv_warn(
      "Os intervalos de ", label, " não parecem os de um coração em ritmo regular. Confira no gráfico do traçado se o canal é o ",
      "ECG e se as marcas caem nos batimentos."
    )
  }
  unit <- unit_of(channel, "unidade_ecg", VOLTAGES, stats::median(abs(found$height)))
  at <- beats %in% now$intervals$time[suspect]
  list(
    first = intersect(c("Frequência cardíaca (bpm)", "RMSSD (ms)", "SDNN (ms)"), names(now$indices)),
    indices = now$indices,
    before = if (!is.null(given) && nrow(found) >= 5) heart_indices(found$time, channel$breaks, seconds)$indices,
    compared = if (!is.null(given)) list(Batimentos = list(found = found$time, given = beats, within = 0.1)),
    marks = data.frame(onset = beats, duration = 0, label = ifelse(at, SUSPECT, BEAT)),
    channels = describe_channel_used(channel, "ECG", unit$name, unit$source),
    says = say_heart(label, beats, now, seconds, round(recording$seconds) - seconds), beats = beats,
    draw = function() {
      draw_beats(channel, beats, at, unit$factor)
      draw_intervals(now$intervals)
      if (!is.null(now$spectrum)) draw_spectrum(now$spectrum)
    },
    title = "Intervalos entre batimentos, em tabela",
    table = data.frame(
      `Batimento (s)` = now$intervals$time, `Intervalo até ele (ms)` = now$intervals$interval,
      Suspeito = ifelse(suspect, "sim", "não"), check.names = FALSE
    )
  )
}

# For how long a recording shows a heart. Before the first beat and after the last one a little may be missing.
seconds_with_beats <- function(beats, breaks, seconds) {
  intervals <- tv_beat_intervals(beats, breaks = breaks)$interval / 1000
  ends <- c(min(beats), seconds - max(beats))
  ends[ends > 2 * stats::median(intervals)] <- 0
  # Five minutes are often a few samples short.
  round(sum(intervals, ends))
}

# The intervals, the spectrum where beats were seen for long enough, and the indices that they give.
heart_indices <- function(beats, breaks, seconds) {
  intervals <- tv_beat_intervals(beats, tv_param("tolerancia_rr"), breaks)
  used <- if (tv_param("tratamento_rr") == "excluir") intervals[!intervals$suspect, ] else intervals
  if (nrow(used) < 3) tv_fail("Sobram menos de três intervalos para medir. Aumente a tolerância do intervalo ou confira o canal do ECG.")
  time <- tv_heart_variability(used)
  indices <- c(
    `Frequência cardíaca (bpm)` = time$rate, `RMSSD (ms)` = time$rmssd, `SDNN (ms)` = time$sdnn, `pNN50 (%)` = time$pnn50,
    `Intervalo médio (ms)` = time$mean
  )
  if (!tv_param("vfc_frequencia") || seconds < tv_param("duracao_minima_freq")) return(list(intervals = intervals, indices = indices))
  spectrum <- tv_interval_spectrum(used)
  bands <- tv_heart_bands(spectrum)
  power <- stats::setNames(bands$power, paste(bands$name, "(ms²)"))
  # Five minutes hold one wave of the slowest band.
  if (seconds < 300) power <- power[-1]
  list(
    intervals = intervals, spectrum = spectrum, indices = c(indices, power, `LF/HF` = bands$power[2] / bands$power[3])
  )
}

say_heart <- function(label, beats, now, seconds, lost) {
  index <- function(name, digits = 3) tv_number(now$indices[[name]], digits)
  suspects <- sum(now$intervals$suspect)
  c(
    paste0(
      "Coração (", label, "): ", length(beats), " batimentos, ", index("Frequência cardíaca (bpm)"), " por minuto. RMSSD de ",
      index("RMSSD (ms)"), " ms e SDNN de ", index("SDNN (ms)"), " ms."
    ),
    if (suspects > 0) {
      paste0(
        "• Intervalos suspeitos: ", suspects, " de ", nrow(now$intervals),
        if (tv_param("tratamento_rr") == "excluir") {
          ", que ficaram fora dos índices."
        } else {
          ", que entraram nos índices. Poucos bastam para aumentar muito a variabilidade: confira-os ou exclua-os."
        }
      )
    },
    if (lost > 0) {
      paste0("• Trechos sem batimentos reconhecíveis, ", tv_number(lost), " s ao todo, ficaram fora dos índices.")
    },
    if (!is.null(now$spectrum)) {
      paste0(
        "• Em frequência: LF ", index("LF (ms²)"), " ms², HF ", index("HF (ms²)"), " ms²",
        if (seconds >= 300) paste0(", VLF ", index("VLF (ms²)"), " ms²."),
        if (seconds < 300) ". A banda VLF não foi medida: ela pede cinco minutos com batimentos."
      )
    } else if (tv_param("vfc_frequencia")) {
      paste0(
        "• A variabilidade em frequência não foi medida: há ", tv_number(seconds, 4), " s com batimentos, e o mínimo é de ",
        tv_number(tv_param("duracao_minima_freq"), 4), " s."
      )
    }
  )
}

# Ten seconds of the trace, around the first suspect beat if there is one, or from the middle, but not from a pause.
draw_beats <- function(channel, beats, suspect, factor) {
  end <- channel$samples / channel$rate
  breaks <- sort(channel$breaks)
  whole <- beats[findInterval(beats - 5, breaks) == findInterval(beats + 5, breaks)]
  if (length(whole) == 0) whole <- beats
  centre <- if (any(suspect)) beats[suspect][1] else whole[which.min(abs(whole - end / 2))]
  from <- max(0, min(centre - 5, end - 10))
  piece <- tv_read_signal(channel, from = from, to = from + 10)
  time <- piece$start + (seq_len(nrow(piece$data)) - 1) / piece$rate
  values <- factor * piece$data[, 1]
  here <- beats >= min(time) & beats <= max(time)
  tv_plot("Batimentos no traçado", height = 4, {
    tv_frame(range(time), range(values, finite = TRUE) + c(0, 0.12) * diff(range(values, finite = TRUE)), "Tempo (s)", "ECG (mV)")
    graphics::lines(time, values, col = tv_palette(4)[4], lwd = 1.2)
    at <- beats[here]
    marks <- 1 + suspect[here]
    graphics::points(at, stats::approx(time, values, at)$y, pch = c(1, 17)[marks], col = tv_palette()[c(1, 5)][marks], cex = 1.3, lwd = 2)
    graphics::legend(
      "top", c("Batimento", "Depois de um intervalo suspeito"), pch = c(1, 17), col = tv_palette()[c(1, 5)], horiz = TRUE,
      bty = "n", cex = 0.85, xpd = NA, inset = -0.05
    )
  }, "Dez segundos do registro, sem filtro.")
}

draw_intervals <- function(intervals) {
  tv_plot("Intervalos entre batimentos", height = 4, {
    time <- time_axis(intervals$time)
    tv_frame(range(time$at), range(intervals$interval), time$label, "Intervalo (ms)")
    follows <- abs(diff(intervals$time) - intervals$interval[-1] / 1000) < 1e-6
    draw_unbroken(time$at, intervals$interval, follows, lwd = 1.2)
    graphics::points(
      time$at[intervals$suspect], intervals$interval[intervals$suspect], pch = 17, col = tv_palette(5)[5], cex = 1.1
    )
  }, "Triângulos: intervalos suspeitos.")
}

# A line that breaks off where a value doesn't follow the one before.
draw_unbroken <- function(at, values, follows, ...) {
  for (some in split(seq_along(at), cumsum(c(FALSE, !follows)))) graphics::lines(at[some], values[some], col = tv_palette(1), ...)
}

draw_spectrum <- function(spectrum) {
  bands <- tv_heart_bands(spectrum)
  tv_plot("Espectro dos intervalos", height = 4, {
    top <- max(spectrum$power)
    tv_frame(c(0, 0.4), c(0, 1.1 * top), "Frequência (Hz)", "Potência (ms²/Hz)")
    graphics::abline(v = bands$high[1:2], lty = 2, col = graphics::par("col.axis"), lwd = 1)
    graphics::lines(spectrum$frequency, spectrum$power, col = tv_palette(1), lwd = 1.8)
    graphics::text((bands$low + bands$high) / 2, 1.08 * top, bands$name, col = graphics::par("col.axis"), cex = 0.85)
  })
}

time_axis <- function(seconds) {
  unit <- if (max(seconds) > 600) 60 else 1
  list(at = seconds / unit, unit = unit, label = if (unit == 60) "Tempo (min)" else "Tempo (s)")
}

# --- Breathing ---

measure_breathing <- function(recording, reviewed) {
  channel <- open_channel(recording, "canal_resp", is_breath(recording))
  if (is.null(channel)) return(NULL)
  tv_progress(45, "Medindo a respiração")
  label <- channel$channels$label
  breathing <- tv_read_breathing(channel, tv_param("resp_janela_deriva_s"))
  found <- round(tv_find_breaths(breathing, tv_param("resp_intervalo_minimo_s")), 4)
  given <- marks_of(reviewed, BREATH)
  tops <- if (is.null(given)) found else given$onset
  if (length(tops) < 3) {
    tv_warn(
      "O canal ", label, " tem menos de três ciclos respiratórios reconhecíveis e ficou de fora. Confira se ele é mesmo a ",
      "respiração."
    )
    return(NULL)
  }
  breaths_of <- function(tops) tv_breath_volumes(breathing, tops, channel$breaks)
  indices_of <- function(breaths) {
    c(
      `Frequência respiratória (ciclos/min)` = 60 / mean(breaths$period),
      `Variação do volume por tempo (%)` = 100 * stats::sd(breaths$volume) / mean(breaths$volume)
    )
  }
  breaths <- breaths_of(tops)
  indices <- indices_of(breaths)
  unit <- channel$units[[1]]
  list(
    first = names(indices)[1], indices = indices, before = if (!is.null(given) && length(found) > 2) indices_of(breaths_of(found)),
    compared = if (!is.null(given)) list(`Ciclos respiratórios` = list(found = found, given = tops, within = 0.75)),
    marks = data.frame(onset = tops, duration = 0, label = BREATH),
    channels = describe_channel_used(channel, "Respiração", unit, if (nzchar(unit)) "do arquivo" else ""),
    says = paste0(
      "Respiração (", label, "): ", length(tops), " ciclos, ", tv_number(indices[[1]]), " por minuto. O volume por tempo varia ",
      tv_number(indices[[2]], 2), "% em torno da média."
    ),
    breathing = breathing, breaths = breaths,
    draw = function() {
      tv_plot("Respiração", height = 5, {
        time <- time_axis(breaths$time)
        follows <- abs(diff(breaths$time) - breaths$period[-nrow(breaths)]) < 1e-6
        graphics::par(mfrow = c(2, 1), mar = replace(graphics::par("mar"), 1, 3.4), mgp = c(2.2, 0.6, 0))
        for (part in list(list(60 / breaths$period, "Ciclos/min"), list(breaths$volume, "Volume/tempo"))) {
          tv_frame(range(time$at), range(0, part[[1]]), time$label, part[[2]])
          draw_unbroken(time$at, part[[1]], follows, type = "o", pch = 16, cex = 0.6)
        }
      }, "O volume por tempo está em desvios-padrão do canal por segundo, pois a cinta não tem escala.")
    },
    title = "Ciclos respiratórios",
    table = data.frame(
      `Pico da inspiração (s)` = breaths$time, `Duração (s)` = breaths$period, `Volume por tempo (DP/s)` = breaths$volume,
      check.names = FALSE
    ),
    about = "DP: desvio-padrão do canal, pois a cinta não tem escala."
  )
}

# --- Skin ---

measure_skin <- function(recording, reviewed) {
  channel <- open_channel(recording, "canal_eda", is_skin(recording))
  if (is.null(channel)) return(NULL)
  tv_progress(55, "Medindo a atividade eletrodérmica")
  label <- channel$channels$label
  if (tv_param("unidade_eda") == "auto" && grepl("ohm|\u03a9|\u2126", channel$units[[1]], ignore.case = TRUE)) {
    sentence <- paste0(
      label, " está em ", channel$units[[1]], ", que é resistência. Converta-o antes em condutância (1 dividido pela resistência)"
    )
    if (!is.null(tv_param("canal_eda"))) tv_fail(sentence, " e execute de novo.")
    tv_warn(sentence, "; a atividade eletrodérmica ficou de fora.")
    return(NULL)
  }
  window <- tv_param("eda_janela_tonica_s")
  conductance <- tv_read_conductance(channel, window)
  present <- conductance$present
  level <- stats::median(conductance$values[present])
  unit <- unit_of(channel, "unidade_eda", CONDUCTANCES, level)
  assumed <- unit$source == "suposta pela amplitude"
  if (assumed && level <= 0) {
    tv_warn(
      "Não sei em que unidade está ", label, ": o arquivo não diz, e o nível não é o de uma condutância. A atividade ",
      "eletrodérmica ficou de fora. Escolha a unidade e execute de novo."
    )
    return(NULL)
  }
  if (assumed) {
    tv_warn(
      "O arquivo não dá a unidade de ", label, " em siemens. Pelo nível, a análise supôs ", unit$name, ". Se não for, escolha a ",
      "unidade: ela muda o número de respostas."
    )
  }
  conductance$values <- unit$factor * conductance$values
  conductance$tonic <- unit$factor * conductance$tonic
  found <- tv_skin_responses(conductance, tv_param("limiar_scr"))
  # Where the recorder paused the level jumps.
  for (pause in channel$breaks) found <- found[pause < found$onset | pause > found$onset + found$duration, ]
  found <- found[!tv_in_pause(channel, found$onset), ]
  given <- marks_of(reviewed, RESPONSE)
  responses <- if (is.null(given)) found else tv_measure_responses(conductance, given$onset, given$duration)
  indices_of <- function(responses) {
    c(
      `Respostas eletrodérmicas (por min)` = 60 * nrow(responses) / (recording$seconds * mean(present)),
      `Amplitude média das respostas (µS)` = if (nrow(responses)) mean(responses$amplitude) else NA,
      `Nível tônico (µS)` = mean(conductance$tonic[present])
    )
  }
  indices <- indices_of(responses)
  list(
    first = names(indices)[1], indices = indices, before = if (!is.null(given)) indices_of(found),
    compared = if (!is.null(given)) list(`Respostas eletrodérmicas` = list(found = found$onset, given = given$onset, within = 0.5)),
    marks = data.frame(onset = responses$onset, duration = responses$duration, label = rep(RESPONSE, nrow(responses))),
    channels = describe_channel_used(channel, "Atividade eletrodérmica", unit$name, unit$source),
    says = paste0(
      "Pele (", label, "): ", tv_counted(nrow(responses), "resposta", "respostas"), " de pelo menos ",
      tv_number(tv_param("limiar_scr")), " µS, ", tv_number(indices[[1]], 2), " por minuto; nível tônico de ", tv_number(indices[[3]]),
      " µS."
    ),
    draw = function() draw_skin(conductance, responses),
    title = "Respostas eletrodérmicas", table = if (nrow(responses)) data.frame(
      `Início (s)` = responses$onset, `Subida (s)` = responses$duration, `Amplitude (µS)` = responses$amplitude, check.names = FALSE
    ),
    about = "A amplitude vai do início da subida ao pico."
  )
}

draw_skin <- function(conductance, responses) {
  tv_plot("Condutância da pele", height = 4, {
    some <- unique(round(seq(1, length(conductance$values), length.out = 4000)))
    time <- time_axis((some - 1) / conductance$rate)
    # Above the highest peak there is room for the legend.
    limits <- range(conductance$values)
    curve <- function(values) replace(values, !conductance$present, NA)[some]
    tv_frame(range(time$at), limits + c(0, 0.12) * diff(limits), time$label, "Condutância (µS)")
    graphics::lines(time$at, curve(conductance$values), col = tv_palette(1), lwd = 1.6)
    graphics::lines(time$at, curve(conductance$tonic), col = tv_palette(2)[2], lwd = 1.6, lty = 2)
    peaks <- pmin(length(conductance$values), round((responses$onset + responses$duration) * conductance$rate) + 1)
    graphics::points((peaks - 1) / conductance$rate / time$unit, conductance$values[peaks], pch = 16, col = tv_palette(5)[5])
    graphics::legend(
      "top", c("Condutância", "Nível tônico", "Pico de resposta"), col = tv_palette()[c(1, 2, 5)], lty = c(1, 2, NA),
      pch = c(NA, NA, 16), horiz = TRUE, bty = "n", cex = 0.85, xpd = NA, inset = -0.07
    )
  })
}

# --- Muscles ---

measure_muscles <- function(recording, reviewed) {
  labels <- recording$channels$label
  named <- tv_param("canais_emg")
  chosen <- if (is.null(named)) which(tv_types_of(recording$channels) %in% "EMG") else unique(tv_listed_channels(named, labels))
  if (length(chosen) == 0) return(NULL)
  window <- tv_param("emg_janela_ms") / 1000
  threshold <- tv_param("emg_limiar")
  found <- lapply(seq_along(chosen), function(i) {
    channel <- tv_read_signal(recording, labels[chosen[i]], data = FALSE)
    band <- muscle_band(channel)
    if (is.null(band)) return(NULL)
    envelope <- tv_muscle_envelope(channel, band, window, function(share) {
      tv_progress(60 + 20 * (i - 1 + share) / length(chosen), "Medindo os músculos")
    })
    if (max(envelope$values) == 0) {
      tv_warn(labels[chosen[i]], " está sem sinal e ficou de fora.")
      return(NULL)
    }
    detected <- if (threshold > 0) tv_activations(envelope, threshold, window)
    given <- if (threshold > 0) marks_of(reviewed, paste(ACTIVATION, labels[chosen[i]]))
    active <- if (is.null(given)) detected else given[c("onset", "duration")]
    list(channel = channel, envelope = envelope, band = band, detected = detected, given = given, active = active)
  })
  found <- Filter(Negate(is.null), found)
  if (length(found) == 0) return(NULL)
  names(found) <- vapply(found, function(one) one$channel$channels$label, "")
  indices_of <- function(which) {
    unlist(lapply(names(found), function(name) {
      active <- found[[name]][[which]]
      if (is.null(active)) return(NULL)
      stats::setNames(c(nrow(active), sum(active$duration)), paste(c("Ativações de", "Tempo ativo (s) de"), name))
    }))
  }
  reviewed_ones <- Filter(function(one) !is.null(one$given), found)
  each <- function(measure) vapply(found, measure, 0, USE.NAMES = FALSE)
  unit <- vapply(found, function(one) one$channel$units[[1]], "", USE.NAMES = FALSE)
  table <- data.frame(
    Canal = names(found), `Envelope médio` = each(function(one) {
      times <- (seq_along(one$envelope$values) - 1) / one$envelope$rate
      mean(one$envelope$values[!tv_in_pause(one$channel, times)])
    }),
    `Envelope máximo` = each(function(one) max(one$envelope$values)), Unidade = unit,
    `Banda (Hz)` = vapply(found, function(one) paste(tv_number(one$band, 4), collapse = " a "), ""), check.names = FALSE, row.names = NULL
  )
  if (threshold > 0) {
    table$`Ativações` <- each(function(one) nrow(one$active))
    table$`Tempo ativo (s)` <- each(function(one) sum(one$active$duration))
  }
  indices <- indices_of("active")
  list(
    first = utils::head(grep("^Ativações", names(indices), value = TRUE), 3), indices = indices,
    before = if (length(reviewed_ones)) indices_of("detected"),
    compared = lapply(stats::setNames(reviewed_ones, paste0("Ativações de ", names(reviewed_ones), recycle0 = TRUE)), function(one) {
      list(found = one$detected$onset, given = one$given$onset, within = 0.25)
    }),
    marks = do.call(rbind, lapply(names(found), function(name) {
      active <- found[[name]]$active
      if (!is.null(active)) cbind(round(active, 4), label = rep(paste(ACTIVATION, name), nrow(active)))
    })),
    channels = do.call(rbind, lapply(found, function(one) {
      describe_channel_used(one$channel, "EMG", one$channel$units[[1]], if (nzchar(one$channel$units[[1]])) "do arquivo" else "")
    })),
    says = c(
      paste0("Músculos: envelope de ", tv_enumeration(names(found)), " na tabela “Envelope do EMG por canal”."),
      if (threshold == 0) "• Para contar ativações, informe um limiar: o gráfico do envelope ajuda a escolhê-lo."
    ),
    draw = function() draw_envelopes(found, threshold, table),
    title = "Envelope do EMG por canal", table = table, about = "Raiz da média dos quadrados, na unidade do canal."
  )
}

muscle_band <- function(channel) {
  label <- channel$channels$label
  low <- tv_param("emg_banda_min")
  high <- tv_param("emg_banda_max")
  reach <- 0.45 * channel$rate
  if (low >= reach) {
    tv_warn(
      label, " ficou de fora: com ", tv_number(channel$rate, 6), " amostras por segundo não se mede EMG a partir de ",
      tv_number(low), " Hz."
    )
    return(NULL)
  }
  if (high > reach) {
    tv_warn(
      "Com ", tv_number(channel$rate, 6), " amostras por segundo, ", label, " foi medido só até ", tv_number(reach, 4),
      " Hz, e não até ", tv_number(high, 4), " Hz."
    )
  }
  c(low, min(high, reach))
}

# A row for each channel, filled up to its own highest value.
draw_envelopes <- function(found, threshold, table) {
  tv_plot_rows("Envelope do EMG", table$`Envelope máximo`, "os canais de maior envelope", row = 0.9, function(shown) {
    end <- max(vapply(found, function(one) length(one$envelope$values) / one$envelope$rate, 0))
    time <- time_axis(c(0, end))
    tv_frame_rows(names(found)[shown], time$at, time$label)
    for (i in seq_along(shown)) {
      envelope <- found[[shown[i]]]$envelope
      bottom <- length(shown) + 0.6 - i
      # The highest of each part, so that short bursts stay.
      part <- ceiling(seq_along(envelope$values) / length(envelope$values) * min(2000, length(envelope$values)))
      highest <- vapply(split(envelope$values, part), max, 0)
      scale <- 0.8 / max(highest, threshold)
      at <- seq(0, time$at[2], length.out = length(highest))
      graphics::polygon(c(at, rev(range(at))), bottom + c(highest * scale, 0, 0), col = tv_palette(1), border = NA)
      if (threshold > 0) graphics::segments(0, bottom + threshold * scale, time$at[2], lty = 2, col = tv_palette(5)[5])
    }
  }, description = paste0(
    "Cada linha vai de zero ao maior valor do canal, que está na tabela.", if (threshold > 0) " Tracejado: o limiar."
  ))
}

# --- What the review changed ---

show_review <- function(parts, reviewed) {
  compared <- do.call(c, lapply(unname(parts), `[[`, "compared"))
  if (length(compared) == 0) {
    tv_warn(
      "Nenhuma linha da tabela revisada tem um rótulo que esta análise conheça, como “", BEAT, "”. Valem as marcas detectadas."
    )
    return(invisible())
  }
  said <- vapply(names(compared), function(kind) {
    one <- compared[[kind]]
    pairs <- tv_compare_events(one$given, one$found, one$within)
    if (length(one$found) > 10 && pairs$sensitivity < 0.5) {
      tv_warn(kind, ": menos da metade dos detectados está na tabela revisada. Confira se ela é deste registro.")
    }
    moved <- sum(abs(one$given[pairs$pairs[, 1]] - one$found[pairs$pairs[, 2]]) > 0.001)
    paste0(
      "• ", kind, ": de ", length(one$found), " detectados, a revisão tirou ", length(pairs$missed), ", acrescentou ",
      length(pairs$extra), " e deslocou ", moved, "."
    )
  }, "")
  known <- unique(unlist(lapply(parts, function(part) part$marks$label)))
  lost <- !Reduce(`|`, lapply(c(known, BEAT, SUSPECT), function(label) tv_same_label(reviewed$label, label)))
  if (any(lost)) {
    tv_warn(
      "Linhas da tabela revisada que não foram usadas, por terem outro rótulo: ", sum(lost), " (",
      tv_enumeration(utils::head(unique(reviewed$label[lost]), 5)), ")."
    )
  }
  table <- do.call(rbind, lapply(unname(parts), function(part) {
    same <- intersect(names(part$before), names(part$indices))
    data.frame(
      `Índice` = same, Detectado = part$before[same], Revisado = part$indices[same],
      `Diferença` = part$indices[same] - part$before[same], check.names = FALSE, row.names = NULL
    )
  }))
  tv_text("Revisão", c(
    "As marcas da tabela revisada valem no lugar das detectadas.", said,
    "O que isso mudou em cada índice está em “Efeito da revisão”. O que a tabela não traz continua como foi detectado."
  ))
  tv_table("Efeito da revisão", table)
}

# --- Regressors for functional MRI ---

# When each volume was acquired, in seconds of the recording, or why that isn't known.
volume_times <- function(recording, parts) {
  tr <- tv_param("tr")
  if (tr == 0) return(list(says = "Regressores para a fMRI não foram gravados, porque o TR não foi informado."))
  without <- function(...) {
    tv_warn("Os regressores para a fMRI não foram gravados: ", ...)
    NULL
  }
  if (is.null(parts$heart) && is.null(parts$breathing)) return(without("eles pedem o ECG ou a respiração."))
  start <- switch(tv_param("sincronismo"), inicio = 0, manual = tv_param("atraso_s"), evento = first_trigger(recording$events))
  if (is.na(start)) {
    events <- unique(recording$events$label)
    return(without(
      "não se sabe qual evento é o gatilho. Escreva o rótulo dele, ou escolha outro início da série funcional. ",
      if (length(events)) c("Os eventos são: ", tv_listed(events), ".") else "O registro não tem eventos."
    ))
  }
  if (any(recording$breaks > start)) {
    return(without("o registro foi interrompido durante a série, e depois disso os tempos não batem com os dos volumes."))
  }
  count <- tv_param("n_volumes")
  if (count == 0) count <- floor((recording$seconds - start) / tr + 1e-6)
  if (count < 1) return(without("nenhum volume cabe no registro depois do início da série. Confira o início e o TR."))
  list(
    times = start + (seq_len(count) - 1 + tv_param("instante")) * tr,
    says = paste0(
      "Regressores para a fMRI: ", tv_counted(count, "volume", "volumes"), " de ", tv_number(tr, 4),
      " s, o primeiro aos ", tv_number(start, 5), " s do registro."
    )
  )
}

first_trigger <- function(events) {
  label <- tv_param("rotulo_gatilho")
  own <- if (is.null(label)) {
    grepl("(^|[^a-z])(trigger|tr|scan|volume|fmri|gatilho)([^a-z]|$)", tolower(events$label))
  } else {
    tv_same_label(events$label, label)
  }
  if (any(own)) min(events$onset[own]) else NA
}

save_regressors <- function(parts, times) {
  order <- tv_param("retroicor_ordem")
  heart <- parts$heart
  breathing <- parts$breathing
  inhaled <- if (!is.null(breathing)) tv_breath_phase(breathing$breathing, times)
  columns <- cbind(
    if (!is.null(heart)) tv_retroicor(tv_heart_phase(heart$beats, times), order, "cardiaco"),
    if (!is.null(breathing)) tv_retroicor(inhaled, order, "respiratorio"),
    if (!is.null(breathing)) {
      cbind(rvt = ifelse(is.na(inhaled), NA, stats::approx(breathing$breaths$time, breathing$breaths$volume, times, rule = 2)$y))
    }
  )
  missing <- sum(!stats::complete.cases(columns))
  if (missing) {
    tv_warn(
      "Para ", tv_counted(missing, "volume", "volumes"), " falta a fisiologia, porque o registro não vai até ali, ficou parado ou ",
      "perdeu os batimentos: essas linhas têm “n/a”. Retire esses volumes da análise ou confira o início da série."
    )
  }
  tv_save_tsv(
    "Regressores fisiológicos", round(columns, 6), "regressores_fisiologicos.tsv",
    paste(
      "Uma linha por volume: RETROICOR (cosseno e seno de cada fase) e volume respiratório por tempo (rvt). Para o GLM da tarefa,",
      "junte estas colunas às de movimento em uma tabela só e use lá todas as colunas numéricas."
    ),
    over = NA
  )
}

tv_run(analysis())
