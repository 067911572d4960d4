#' id: eeg-aprender-diagnostico
#' title: Aprender o diagnóstico a partir do EEG
#' summary: Uma rede pré-treinada resume cada registro em números, um classificador aprende com
#'   eles os diagnósticos, e um teste de permutação diz se o achado se sustenta.
#' description: Cada participante é classificado por um modelo que não o viu: todos os registros de uma pessoa ficam na mesma dobra, e o teste de permutação refaz o treino com os diagnósticos embaralhados.
#' Grave e prepare todos do mesmo modo. A rede neural percebe o amplificador, o filtro e os 50 ou 60 Hz da tomada antes da doença; se eles mudam com o diagnóstico, é isso que o classificador aprende.
#' O resultado vale para pessoas como as do estudo, e não é um exame.
#' category: machine-learning
#' optionalPackages: randomForest
#' pythonPackages: torch, numpy
#' models: cbramod-eeg, eegdino-eeg, labram-eeg, biot-eeg, eegpt-eeg
#' inputs: table, eeg | 1 | 1 | O participants.tsv na raiz do conjunto de dados, ou um registro
#'   dele. Os outros registros são procurados nas pastas
#' param: grupo | Coluna do diagnóstico | column |  | required=true, help=Duas ou mais categorias.
#'   Com mais de duas, cada uma é aprendida contra as outras. Quem não tem valor fica de fora.
#' param: sujeito | Coluna do participante | column | participant_id | help=O valor dela é o nome
#'   da pasta do participante, com ou sem “sub-”.
#' param: extrator | Rede que lê o EEG | select | cbramod | options=cbramod:CBraMod (19 eletrodos), eegdino:EEG-DINO
#'   (19 eletrodos), labram:LaBraM (19 eletrodos), biot:BIOT (18 derivações, com A1 e A2), eegpt:EEGPT
#'   (62 eletrodos), help=Todas rodam no processador e nenhuma dá um diagnóstico. O modelo
#'   escolhido precisa estar instalado em Modelos de IA. A EEGPT é de longe a mais lenta.
#' param: filtro | Texto no nome do arquivo | string |  | help=Como task-repouso: só entram
#'   registros com ele no nome. Vazio usa todos os registros de EEG de cada participante.
#' param: unidade | O que é uma linha | select | sujeito | options=sujeito:Um participante: a média
#'   dos seus registros, registro:Um registro, help=Com um registro por linha, os de uma pessoa
#'   continuam na mesma dobra.
#' param: max_minutos | Minutos de cada registro | number | 10 | min=0, help=Contados do início,
#'   iguais para todos. 0 usa o registro inteiro.
#' param: max_janelas | Janelas por registro | integer | 20 | min=1, max=1000, help=Trechos que a
#'   rede lê, espalhados por esses minutos; o registro vale pela média deles. Uma janela dura de 4
#'   a 30 s, conforme a rede.
#' param: classificador | Classificador | select | ridge | options=ridge:Ridge (L2), lasso:Lasso
#'   (L1), elastic_net:Elastic net (L1 + L2), floresta_aleatoria:Floresta aleatória, help=O ridge é
#'   o recomendado: há muito mais números do que participantes, e encolher todos os pesos é mais
#'   estável. Lasso e elastic net ficam com poucos números. A floresta usa o pacote randomForest;
#'   sem ele o cartão usa o ridge e avisa.
#' param: reducao | Redução dos números | select | nenhuma | options=nenhuma:Nenhuma, pca:PCA com
#'   95% da variância, help=A análise de componentes principais (PCA) é ajustada só aos
#'   participantes de treino de cada dobra.
#' param: n_dobras | Dobras | integer | 5 | min=2, max=20, help=Partes em que os participantes são
#'   divididos, cada uma com a mesma proporção de cada diagnóstico.
#' param: n_permutacoes | Permutações | integer | 200 | min=0, max=20000, help=Quantas vezes os
#'   diagnósticos são embaralhados e todo o treino é refeito. 200 distinguem um p de até 0,005;
#'   menos de 100 são pouco para publicar. 0 desliga o teste.
#' param: seed | Semente | integer | 1 | min=0, help=A mesma pasta com os mesmos parâmetros dá
#'   sempre o mesmo resultado.
#' tags: eeg, diagnóstico, IA
#' estimatedTime: de minutos a horas
#' tempoLimiteMin: 720
#' references: Wang J, et al. CBraMod: a criss-cross brain foundation model for EEG decoding. ICLR, 2025.
#' references: Jiang WB, Zhao LM, Lu BL. Large brain model for learning generic representations with tremendous EEG data in BCI. ICLR, 2024.
#' references: Yang C, Westover MB, Sun J. BIOT: biosignal transformer for cross-data learning in the wild. NeurIPS, 2023.
#' references: Wang G, et al. EEGPT: pretrained transformer for universal and reliable representation of EEG signals. NeurIPS, 2024.
#' references: Ojala M, Garriga GC. Permutation tests for studying classifier performance. J Mach Learn Res. 2010;11:1833-1863.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

# What each network reads: which electrodes or derivations (in the order of the recordings it learned from), at how many
# samples a second, how many seconds at a time, and how many µV count as 1 for it (NA: each channel is its own measure).
# "unsure" marks a scale that no publication states for the weights.
TEN_TWENTY <- c(
  "Fp1", "Fp2", "F3", "F4", "C3", "C4", "P3", "P4", "O1", "O2", "F7", "F8", "T3", "T4", "T5", "T6", "Fz", "Cz", "Pz"
)
DERIVATIONS <- c(
  "Fp1-F7", "F7-T7", "T7-P7", "P7-O1", "Fp2-F8", "F8-T8", "T8-P8", "P8-O2", "Fp1-F3", "F3-C3", "C3-P3", "P3-O1", "Fp2-F4",
  "F4-C4", "C4-P4", "P4-O2", "C3-A2", "C4-A1"
)
SIXTY_TWO <- strsplit(paste(
  "Fp1 Fpz Fp2 AF7 AF3 AF4 AF8 F7 F5 F3 F1 Fz F2 F4 F6 F8 FT7 FC5 FC3 FC1 FCz FC2 FC4 FC6 FT8 T7 C5 C3 C1 Cz C2 C4 C6 T8",
  "TP7 CP5 CP3 CP1 CPz CP2 CP4 CP6 TP8 P7 P5 P3 P1 Pz P2 P4 P6 P8 PO7 PO5 PO3 POz PO4 PO6 PO8 O1 Oz O2"
), " ")[[1]]
NETWORKS <- list(
  cbramod = list(name = "CBraMod", electrodes = TEN_TWENTY, rate = 200, seconds = 30, scale = 100),
  eegdino = list(name = "EEG-DINO", electrodes = TEN_TWENTY, rate = 200, seconds = 5, scale = 100),
  labram = list(name = "LaBraM", electrodes = TEN_TWENTY, rate = 200, seconds = 15, scale = 100),
  biot = list(name = "BIOT", electrodes = DERIVATIONS, rate = 200, seconds = 5, scale = NA),
  eegpt = list(name = "EEGPT", electrodes = SIXTY_TWO, rate = 250, seconds = 4, scale = 1000, unsure = TRUE, average = TRUE)
)

analysis <- function() {
  network <- NETWORKS[[tv_param("extrator")]]
  # A model that is named in full is fetched before the run, and this would ask for all five.
  model <- paste0(tv_param("extrator"), "-eeg")
  weights <- tv_modelo_arquivo(model, "model.safetensors")
  tv_require_python("torch", "numpy")
  people <- participants()
  found <- recordings_of(people)
  # Before the network works for an hour.
  diagnoses_of(people, found$person)

  read <- read_by_network(found$path, network, model)
  found <- cbind(found, read$told)
  left <- which(nzchar(found$problem))
  if (length(left) == nrow(found)) tv_fail("Nenhum registro pôde ser usado. ", found$problem[1])
  if (length(left)) {
    tv_warn(
      tv_counted(length(left), "registro ficou", "registros ficaram"), " de fora. O primeiro foi “",
      substring(found$path[left[1]], nchar(people$root) + 2), "”: ", found$problem[left[1]]
    )
  }
  used <- found[!nzchar(found$problem), ]
  if (any(used$paused > 0)) {
    most <- which.max(used$paused)
    tv_warn(
      "Registros em que todos os canais ficaram parados ao mesmo tempo, ou com trechos marcados como ruins (“BAD”): ", sum(used$paused > 0),
      " de ", nrow(used), ". São ", tv_duration(sum(used$paused)), " ao todo, que não contam. O que mais perdeu foi “",
      substring(used$path[most], nchar(people$root) + 2), "”, com ", tv_duration(used$paused[most]), "."
    )
  }
  learn(people, found, used, read$features, network, tv_weights_told(model, weights))
}

# --- Who and which recordings ---

# The table of the participants: its folder (root) with the recordings (files), a row for each who has a diagnosis, with their
# identifier (id), the column of the diagnosis, and the identifiers of everybody.
participants <- function() {
  path <- tv_file()
  if (!tolower(tools::file_ext(path)) %in% c("tsv", "csv", "txt")) {
    path <- tryCatch(tv_participants_path(path), tv_failure = function(e) {
      tv_fail("Não achei um participants.tsv nas pastas acima de “", basename(path), "”. Escolha a tabela dos participantes como entrada.")
    })
  }
  data <- tv_read_measures(path)
  column <- tv_columns(data, "grupo")
  files <- recordings_in(dirname(path))
  id <- tv_row_names(data, files$path, tv_param("sujeito"))
  group <- tv_labels(data[[column]])
  told <- !is.na(group) & nzchar(group)
  if (!all(told)) tv_warn("Linhas que ficaram de fora por não terem valor em “", column, "”: ", sum(!told), " de ", length(told), ".")
  kept <- which(told & !is.na(id))
  twice <- kept[group[kept] != group[kept][match(id[kept], id[kept])]]
  if (length(twice)) tv_fail("“", id[twice[1]], "” tem mais de um diagnóstico em “", basename(path), "”. Corrija a tabela.")
  kept <- kept[!duplicated(id[kept])]
  list(
    root = dirname(path), files = files, column = column, data = data[kept, , drop = FALSE], id = id[kept],
    everybody = unique(id[!is.na(id)])
  )
}

recordings_in <- function(root) {
  files <- tv_bids_files(root, without = c("derivatives", "sourcedata", "code", "stimuli"), share = 5)
  files <- files[grepl("(\\.(edf|bdf|vhdr|set|fif)|(^|/)sinal\\.json)$", files$path, ignore.case = TRUE), ]
  files[tv_bids_entities(files$path)$modality %in% c("eeg", NA), ]
}

# The participants' EEG recordings: a data frame of path and person, the number of the participant.
recordings_of <- function(people) {
  files <- people$files
  filter <- tv_param("filtro")
  if (!is.null(filter)) {
    # A converted recording has its name from the folder.
    name <- basename(sub("/sinal\\.json$", "", files$path))
    files <- files[grepl(tolower(filter), tolower(name), fixed = TRUE), ]
  }
  absent <- sum(!files$present)
  if (absent) {
    tell <- if (absent == nrow(files)) tv_fail else tv_warn
    tell("Registros cujo conteúdo ainda não foi baixado: ", absent, " de ", nrow(files), ". Baixe-os para que entrem na análise.")
  }
  paths <- files$path[files$present]
  person <- match(tv_whose(paths, people$everybody), people$id)
  known <- !is.na(person)
  if (!any(known)) {
    tv_fail(
      "Não achei registros de EEG dos participantes em “", basename(people$root), "”",
      if (!is.null(filter)) paste0(" com “", filter, "” no nome"), ". Cada um precisa de uma pasta com o seu identificador, como sub-01."
    )
  }
  without <- setdiff(seq_along(people$id), person)
  if (length(without)) {
    tv_warn(
      "Participantes sem registro de EEG: ", length(without), " de ", length(people$id), " (",
      tv_listed(people$id[without], 5), ")."
    )
  }
  found <- data.frame(path = file.path(people$root, paths), person = person)[known, ]
  found[order(found$person, found$path), ]
}

diagnoses_of <- function(people, person) tv_diagnoses(people$data[sort(unique(person)), , drop = FALSE], people$column)

# --- From signal to features ---

# The features of each recording that can be used, a row for each, and what is told of all: a data frame of problem, rate,
# minutes, windows, amplitude, paused and hum.
read_by_network <- function(paths, network, model) {
  told <- data.frame(
    problem = rep("", length(paths)), rate = NA_real_, minutes = NA_real_, windows = 0, amplitude = NA_real_, paused = 0, hum = ""
  )
  waiting <- data.frame(file = character(0), rate = numeric(0))
  answer <- tempfile("caracteristicas-")
  on.exit(unlink(c(waiting$file, answer)))
  features <- list()
  done <- 0
  for (i in seq_along(paths)) {
    tv_progress(5 + 70 * done / length(paths), paste("Lendo o registro", i, "de", length(paths)))
    read <- tryCatch(windows_of(paths[i], network), tv_failure = conditionMessage)
    if (is.character(read)) {
      told$problem[i] <- read
    } else {
      told[i, -1] <- list(read$rate, read$minutes, length(read$windows), read$amplitude, read$paused, read$hum)
      waiting[nrow(waiting) + 1, ] <- list(tempfile("sinal-"), read$rate)
      tv_write_file(utils::tail(waiting$file, 1), function(put) for (window in read$windows) put(as.vector(window), 4))
    }
    # Python takes seconds to start, and the signals of all would fill the disk.
    if (nrow(waiting) == 0 || (i < length(paths) && sum(file.size(waiting$file)) < 5e8)) next
    tv_python("eeg_features.features", list(
      network = tv_param("extrator"), folder = tv_modelo(model), installed = tv_modelo_procedencia(model)$arquivos,
      electrodes = network$electrodes, recordings = waiting, rate = network$rate, seconds = network$seconds, scale = network$scale,
      out = answer
    ), 5 + 70 * c(done, i) / length(paths))
    numbers <- readBin(answer, "numeric", file.size(answer) / 8, endian = "little")
    features[[length(features) + 1]] <- matrix(numbers, nrow(waiting), byrow = TRUE)
    unlink(waiting$file)
    waiting <- waiting[0, ]
    done <- i
  }
  list(features = do.call(rbind, features), told = told)
}

# The windows of a recording that the network reads, in µV (a column for each of its channels), the rate, the minutes over
# which they are spread, the amplitude, which is the standard deviation of a usual channel, the seconds of its pauses, and the hum.
windows_of <- function(path, network) {
  recording <- tv_open_signal(path)
  ends <- ends_of(network$electrodes, recording$channels$label)
  lost <- network$electrodes[is.na(ends$first)]
  if (length(lost) && tv_is_bipolar(recording$channels$label)) {
    tv_fail("O registro está em montagem bipolar, e é preciso cada eletrodo sozinho. Exporte-o com uma referência comum.")
  }
  if (length(lost)) tv_fail("Faltam canais que a rede ", network$name, " lê: ", tv_listed(lost), ".")
  used <- unique(unlist(ends))
  recording$all <- recording$channels
  recording$channels <- recording$channels[used, ]
  rate <- recording$rate <- recording$channels$rate[1]
  if (any(abs(recording$channels$rate - rate) > 1e-6 * rate)) tv_fail("Os canais têm taxas de amostragem diferentes.")
  recording$samples <- recording$channels$samples[1]
  recording <- tv_mark_pauses(tv_first_seconds(recording, 60 * tv_param("max_minutos")))
  samples <- recording$samples
  size <- round(network$seconds * rate)
  if (samples < size) {
    tv_fail("O trecho tem ", tv_number(samples / rate), " s, e a rede ", network$name, " lê janelas de ", network$seconds, " s.")
  }
  unit <- tv_voltage_unit(recording$channels$unit, tv_active_amplitude(recording, seq_along(used)), "auto")
  if (is.na(unit$name)) tv_fail("O arquivo não diz a unidade dos canais, e a amplitude não é a de um EEG.")

  starts <- starts_of_windows(round(tv_stretches(recording) * rate), size)
  if (length(starts) == 0) {
    tv_fail("Entre as pausas e os trechos marcados como ruins não cabe nenhuma janela de ", network$seconds, " s, que a rede ", network$name, " lê.")
  }
  windows <- lapply(starts, function(start) {
    data <- sweep(recording$read(recording$channels$column, start, size), 2, unit$factors, "*")
    first <- data[, match(ends$first, used)]
    if (is.null(ends$second)) first else first - data[, match(ends$second, used)]
  })
  # Where an electrode is silent, the rest says nothing of the person.
  spread <- vapply(windows, function(data) apply(data, 2, stats::sd), numeric(length(ends$first)))
  silent <- !(spread > 1e-9 * abs(vapply(windows, function(data) data[1, ], spread[, 1]))) %in% TRUE
  dim(silent) <- dim(spread)
  whole <- colSums(silent) == 0
  if (!any(whole)) tv_fail("Canais sem sinal: ", tv_listed(network$electrodes[rowSums(silent) > 0]), ".")
  amplitude <- stats::median(spread[, whole])
  if (amplitude < 0.5 || amplitude > 5000) {
    tv_fail("A amplitude é de ", tv_number(amplitude), " µV, que não é a de um EEG. Corrija a unidade que o arquivo declara.")
  }
  windows <- windows[whole]
  if (isTRUE(network$average)) windows <- lapply(windows, function(data) data - rowMeans(data))
  present <- sum(tv_good_samples(recording))
  list(
    windows = windows, rate = rate, minutes = present / rate / 60, amplitude = amplitude, paused = (samples - present) / rate,
    hum = hum_of(windows, rate)
  )
}

# Which hum of the mains stands out in a usual channel: "50 Hz", "60 Hz" or, as behind a filter, "nenhuma".
hum_of <- function(windows, rate) {
  spectra <- lapply(windows, tv_spectrum, rate)
  power <- function(frequency) mean(vapply(spectra, function(spectrum) stats::median(tv_band_power(spectrum, frequency - 0.5, frequency + 0.5)), 0))
  above <- vapply(c(50, 60), function(hum) power(hum) / max(power(hum - 2), power(hum + 2), 1e-9), 0)
  if (max(above) < 1.5) "nenhuma" else c("50 Hz", "60 Hz")[which.max(above)]
}

# Where windows of so many samples begin: spread evenly over stretches (from and to, in samples), without crossing their ends.
starts_of_windows <- function(stretches, size) {
  room <- stretches$to - stretches$from
  fitting <- room %/% size
  chosen <- round(seq(1, sum(fitting), length.out = min(tv_param("max_janelas"), sum(fitting))))
  number <- tabulate(rep(seq_along(fitting), fitting)[chosen], length(fitting))
  unlist(lapply(seq_along(number), function(i) floor(stretches$from[i] + seq(0, room[i] - size, length.out = number[i]))))
}

# The numbers of the channels that the network reads, or of the two that each of its derivations lies between.
ends_of <- function(electrodes, labels) {
  if (!any(grepl("-", electrodes))) return(list(first = tv_find_channels(electrodes, labels)))
  as.list(tv_bipolar_pairs(paste(electrodes, collapse = ","), labels)[c("first", "second")])
}

# --- Learning ---

learn <- function(people, found, used, features, network, provenance) {
  person <- used$person
  row <- substring(used$path, nchar(people$root) + 2)
  if (tv_param("unidade") == "sujeito") {
    # A person's recordings count once, as their mean.
    row <- people$data[[tv_param("sujeito")]][person]
    features <- rowsum(features, person) / as.vector(table(person))
    person <- sort(unique(person))
  }
  groups <- diagnoses_of(people, person)
  class <- groups$class[match(person, sort(unique(person)))]
  rows <- list(person = factor(row, unique(row)), class = class, names = groups$names)
  fold <- tv_diagnosis_folds(class, tv_param("n_dobras"), person)
  method <- list(
    model = tv_available_learner(tv_param("classificador")), keep = 0, classes = length(groups$names),
    pca = tv_param("reducao") == "pca", seed = tv_param("seed")
  )
  unlike <- warn_of_devices(people, used, groups, network)
  slow <- used$rate < network$rate * 0.999
  if (any(slow)) {
    tv_warn(
      "Registros gravados a menos de ", network$rate, " Hz: ", sum(slow), " de ", length(slow), ". Faltam neles as frequências mais ",
      "altas que a rede ", network$name, " conhece."
    )
  }

  tv_progress(76, "Treinando e testando")
  scores <- matrix(tv_cross_validate(matrix(class), features, fold, method), length(class))
  measured <- tv_measure_predictions(scores, rows, person)
  observed <- measured$accuracy
  shuffled <- tv_shuffled_accuracies(
    class, features, fold, method, tv_param("n_permutacoes"), tv_param("seed"),
    told = function(share) tv_progress(77 + 18 * share, "Embaralhando os diagnósticos"), person = person
  )
  p <- tv_shuffled_p(observed, shuffled)
  if (!is.null(p)) tv_metric("p do teste de permutação", p)
  tv_metric("Participantes", length(unique(person)))
  tv_metric("Registros", nrow(used))
  tv_text("Resultado", c(
    tv_told_predictions(
      measured, rows, method$model, shuffled, paste0("o que a rede ", network$name, " tira destes registros não separa os diagnósticos"),
      unlike
    ),
    paste0(
      network$name, ": ", ncol(features), " números por registro, de janelas de ", network$seconds, " s a ", network$rate,
      " Hz, sem a média e a deriva de cada canal", if (isTRUE(network$average)) " e com a referência média destes canais", ". ",
      if (is.na(network$scale)) "Cada canal é dividido pelo percentil 95 dos seus valores absolutos." else paste0(
        "Para a rede, 1 são ", network$scale, " µV", if (isTRUE(network$unsure)) ", escala que falta confirmar para estes pesos", "."
      )
    ),
    paste0("Canais, na ordem dada à rede: ", tv_listed(network$electrodes), "."),
    provenance
  ))

  tv_progress(96, "Desenhando")
  tv_draw_predictions(scores, rows, observed, shuffled)
  tv_list_predictions(scores, rows, fold, "Escore", "Registros")
  tv_table("Registros encontrados", data.frame(
    Registro = substring(found$path, nchar(people$root) + 2), `Taxa (Hz)` = found$rate, `Trecho (min)` = found$minutes,
    Janelas = found$windows, `Amplitude (µV)` = found$amplitude, `Ficou de fora` = found$problem, check.names = FALSE
  ))
  colnames(features) <- seq_len(ncol(features))
  tv_table("Números da rede", data.frame(
    Participante = levels(rows$person), Diagnóstico = rows$names[class], features, check.names = FALSE, row.names = NULL
  ), rows = 5)
  tv_save_learning_record(c(
    "particionar", "normalizar@dobra_de_treino", if (method$pca) "reduzir_dimensao@dobra_de_treino", "treinar@dobra_de_treino", "avaliar"
  ))
}

# What a network sees of the amplifier. Gives whether something told the groups' recordings apart.
warn_of_devices <- function(people, used, groups, network) {
  person <- sort(unique(used$person))
  groups$data <- people$data[person, , drop = FALSE]
  groups$column <- people$column
  # A clock may give 512.0013 Hz.
  first <- used[match(person, used$person), ]
  kinds <- list(`taxa de amostragem` = paste(tv_number(first$rate), "Hz"), `interferência da tomada` = first$hum)
  amplitude <- list(
    values = as.vector(tapply(used$amplitude, used$person, mean)), what = "no tamanho do sinal", unit = "µV",
    why = "Um amplificador com outro ganho ou outro filtro faria o mesmo, e o acerto pode vir dele."
  )
  # Where each channel is its own measure, the network doesn't see how large it is.
  tv_warn_of_unlike_groups(groups, kinds, if (!is.na(network$scale)) list(amplitude))
}

tv_run(analysis())
