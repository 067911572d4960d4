#' id: cnn-segmentacao-unet
#' title: Segmentação de lesão por U-Net 2D
#' summary: Treina uma rede com as suas máscaras para marcar lesões em cortes axiais, e mede em
#'   participantes que ela não viu quanto ela acerta: Dice, IoU, sensibilidade e valor preditivo
#'   positivo.
#' description: Escolha para cada exame o volume e a máscara da lesão, na mesma grade. A ordem dentro do par não importa. Quando volumes e máscaras estão em duas pastas, escolha todos de uma e depois todos da outra: os nomes dizem quem é par de quem. A tabela dos pares mostra o que foi entendido. Tudo o que não é 0 na máscara conta como lesão; uma máscara vazia é um exame sem lesão.
#' Todos os exames de uma pessoa ficam do mesmo lado, treino ou teste. O cartão reconhece a pessoa por nomes como sub-01, no arquivo ou na pasta. Sem eles, exames cujos nomes só diferem na visita ou na data, como PAC01_v1 e PAC01_v2, contam como de uma pessoa, e os outros como de uma cada.
#' As medidas são feitas na grade original da máscara. Quem não tem lesão não tem Dice: ali o cartão mede quanto a rede marca sem razão.
#' A rede fica num arquivo .pt. O cartão “Explicabilidade” mostra para onde ela olha.
#' category: aprendizado-profundo
#' pythonPackages: torch, numpy
#' inputs: nifti | 4 | * | Pares de volume e máscara da lesão, um depois do outro
#' param: fracao_validacao | Participantes fora do treino | number | 0.25 | min=0.05, max=0.8,
#'   step=0.05, help=Parte dos participantes que só mede a rede. A divisão é por participante,
#'   nunca por corte.
#' param: fracao_sem_lesao | Cortes sem lesão no treino | number | 0.25 | min=0, max=0.9,
#'   step=0.05, help=Parte dos cortes de treino que não tem lesão. Com 0 a rede marca demais; com
#'   valores altos ela tende a não marcar nada.
#' param: tamanho | Lado do corte (pixels) | integer | 128 | min=32, max=512, help=Cada corte vira
#'   um quadrado deste lado, arredondado para um múltiplo de 4. Com o dobro, o treino leva quatro
#'   vezes mais.
#' param: epocas | Épocas | integer | 30 | min=1, max=1000, help=Quantas vezes a rede passa pelos
#'   cortes de treino. A curva do erro mostra se mais épocas ajudariam ou se ela já decora.
#' param: lote | Cortes por passo | integer | 8 | min=1, max=256, help=Quantos cortes a rede vê
#'   antes de cada ajuste. Menos cortes usam menos memória.
#' param: taxa_aprendizado | Taxa de aprendizado | number | 0.001 | min=0.000001, max=0.1, help=O
#'   passo do otimizador Adam, que diminui no último terço das épocas. Use 0,0003 se o erro oscila
#'   sem cair, e 0,003 se ele cai devagar demais.
#' param: seed | Semente | integer | 1 | min=0, help=Fixa a divisão dos participantes, o início da
#'   rede e a ordem dos cortes: os mesmos pares dão sempre o mesmo resultado.
#' tags: segmentação, lesão, U-Net, rede neural, Dice
#' estimatedTime: de minutos a horas
#' tempoLimiteMin: 720
#' references: Ronneberger O, Fischer P, Brox T. U-Net: convolutional networks for biomedical image segmentation. MICCAI. 2015;9351:234-241.
#' references: Wu Y, He K. Group normalization. ECCV. 2018;11217:3-19.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_require_python("torch", "numpy")
  pairs <- pairs_of(tv_files(), tv_file_names())
  for (pair in pairs) tv_warn_of_companions(pair$files)
  size <- 4 * round(tv_param("tamanho") / 4)
  side <- tv_learning_side(tv_files())
  folder <- tempfile("cortes-")
  dir.create(folder)
  on.exit(unlink(folder, recursive = TRUE))
  exams <- lapply(seq_along(pairs), function(i) {
    tv_progress(15 * (i - 1) / length(pairs), "Lendo os pares")
    read_pair(pairs[[i]], size, side, file.path(folder, i))
  })
  person <- people_of(exams)
  tell_people(person)
  set.seed(tv_param("seed"))
  tested <- held_out(person, vapply(exams, function(exam) any(exam$marked), NA))
  learned <- choose_slices(exams, !tested)
  watched <- choose_slices(exams, tested)

  network <- file.path(tv_out_dir(), "unet.pt")
  told <- tv_python("segmentation.learn", list(
    exams = Map(function(exam, learned, watched, tested) {
      c(exam[c("pictures", "marks")], list(found = if (tested) exam$found, learned = I(learned - 1), watched = I(watched - 1)))
    }, exams, learned, watched, tested),
    size = size, side = side, epochs = tv_param("epocas"), batch = tv_param("lote"), rate = tv_param("taxa_aprendizado"),
    seed = tv_param("seed"), out = network
  ), c(15, 85))

  measured <- do.call(rbind, lapply(which(tested), function(i) {
    tv_progress(85 + 10 * mean(which(tested) < i), "Medindo")
    data.frame(exam = i, person = person[i], compare(tv_read_mask(exams[[i]]$mask), answer_of(exams[[i]])))
  }))
  names <- vapply(exams, `[[`, "", "name")
  report(measured, names, lengths(learned), person[!tested], vapply(told$losses, `[`, 0, 2), any(attr(person, "guessed")))
  tv_plot("Erro ao longo do treino", tv_draw_losses(list(told$losses), "Erro"))
  typical <- order(measured$dice)[ceiling(sum(!is.na(measured$dice)) / 2)]
  draw_exam(exams[[measured$exam[typical]]], measured$dice[typical])
  tv_table("Medidas por exame", data.frame(
    Exame = names[measured$exam], Participante = measured$person, Dice = measured$dice, IoU = measured$iou,
    `Sensibilidade (%)` = 100 * measured$sensitivity, `Valor preditivo positivo (%)` = 100 * measured$precision,
    `Lesão (mL)` = measured$lesion, `Marcado pela rede (mL)` = measured$marked, `Marcado sem razão (mL)` = measured$wrong,
    check.names = FALSE
  ))
  tv_table("Pares", data.frame(
    Volume = names, Máscara = vapply(exams, `[[`, "", "mask_name"), Participante = person,
    Uso = ifelse(tested, "medir", "treinar"), `Cortes com lesão` = vapply(exams, function(exam) sum(exam$marked), 0),
    check.names = FALSE
  ))
  tv_save_file("Rede treinada", network, "A que foi medida. O cartão “Explicabilidade” mostra para onde ela olha.")
  tv_save_learning_record(c("particionar", "treinar@dobra_de_treino", "avaliar"))
}

# --- The pairs ---

# Files as pairs, each with the names under which people know them.
pairs_of <- function(files, names) {
  if (length(files) %% 2) {
    tv_fail("São ", length(files), " arquivos, e um ficou sem par. Escolha para cada exame o volume e a máscara, um depois do outro.")
  }
  pairs <- matrix(seq_along(files), ncol = 2, byrow = TRUE)
  # From two folders come all volumes and then all masks, whose names tell that they belong together.
  halves <- matrix(seq_along(files), ncol = 2)
  person <- tv_named_people(files)
  same <- function(values) values[halves[, 1]] == values[halves[, 2]]
  if (all(same(basename(files)) | (same(person) %in% TRUE))) {
    scans <- vapply(files[1:2], function(file) count_labels(tv_read_volume(file)) == Inf, NA)
    if (scans[1] == scans[2]) pairs <- halves
  }
  lapply(seq_len(nrow(pairs)), function(i) list(files = files[pairs[i, ]], names = names[pairs[i, ]]))
}

# A pair's slices as the network sees them, in files that begin with "path", and what is needed to come back from them.
read_pair <- function(pair, size, side, path) {
  # Some programs save a mask on other axes than its volume's.
  volumes <- lapply(pair$files, function(file) tv_to_ras(tv_read_volume(file)))
  mask <- which_is_mask(volumes, pair$names)
  tv_same_grid(volumes)
  squares <- tv_learning_slices(volumes[[3 - mask]], size, side)
  marks <- volumes[[mask]]
  marks$data <- (!is.na(marks$data) & round(marks$data) != 0) + 0
  # Which share of each pixel the mask covers.
  marks <- tv_resample(marks, squares, method = "media")$data
  exam <- list(
    volume = pair$files[3 - mask], mask = pair$files[mask], name = pair$names[3 - mask], mask_name = pair$names[mask],
    pictures = paste0(path, "-volume"), marks = paste0(path, "-mascara"), found = paste0(path, "-rede"),
    filled = colSums(squares$data > 0.1 | marks > 0, dims = 2) > 0, marked = colSums(marks, dims = 2) > 0,
    squares = replace(squares, "data", list(NULL))
  )
  tv_write_file(exam$pictures, function(put) put(as.vector(squares$data), 4))
  tv_write_file(exam$marks, function(put) put(as.vector(marks), 4))
  exam
}

# How many labels a mask holds; infinitely many are a scan. No scan is empty, but one without noise may look like a few labels.
count_labels <- function(volume) {
  filled <- volume$data[which(volume$data != 0)]
  if (length(filled) == 0) return(0)
  if (all(filled == filled[1])) return(1)
  count <- if (tv_is_labelled(volume)) length(unique(filled)) else Inf
  if (count <= 20) count else Inf
}

# Dialogs sort files by name, so either may come first.
which_is_mask <- function(volumes, names) {
  values <- vapply(volumes, count_labels, 0)
  both <- paste0("“", names[1], "” e “", names[2], "”")
  if (all(values == Inf)) {
    tv_fail(
      "No par ", both, " nenhum dos dois é uma máscara, que tem números inteiros e 0 fora da lesão. Escolha para cada exame o ",
      "volume e a máscara, um depois do outro."
    )
  }
  if (values[1] == values[2]) {
    tv_fail("No par ", both, " os dois são máscaras. Escolha para cada exame o volume e a máscara, um depois do outro.")
  }
  which.min(values)
}

# Whose each exam is, and, in the attribute "guessed", which of them no "sub-" names.
people_of <- function(exams) {
  names <- vapply(exams, `[[`, "", "name")
  person <- tv_named_people(vapply(exams, `[[`, "", "volume"))
  other <- tv_named_people(vapply(exams, `[[`, "", "mask"))
  apart <- which(person != other)
  if (length(apart)) {
    tv_fail(
      "“", names[apart[1]], "” e “", exams[[apart[1]]]$mask_name, "” formam um par, mas são de ", person[apart[1]], " e de ",
      other[apart[1]], ". Confira a ordem dos arquivos."
    )
  }
  person <- ifelse(is.na(person), other, person)
  guessed <- is.na(person)
  person[guessed] <- people_in_names(vapply(exams, `[[`, "", "volume"), names)[guessed]
  key <- paste(guessed, tv_person_keys(person))
  structure(person[match(key, key)], guessed = guessed)
}

# People as files without "sub-" name them: what the part of the path nearest to the file has besides visits, dates and what all
# have in common. Where nothing is left, each file is somebody's own and has its name.
people_in_names <- function(files, names) {
  parts <- lapply(strsplit(sub("\\.(nii|hdr|img)(\\.gz)?$", "", files, ignore.case = TRUE), "[/\\\\]+"), rev)
  person <- rep(NA_character_, length(files))
  for (level in seq_len(min(lengths(parts)))) {
    left <- gsub(VISIT, " ", vapply(parts, `[`, "", level), ignore.case = TRUE, perl = TRUE)
    words <- strsplit(trimws(gsub("[^\\p{L}\\p{N}]+", " ", left, perl = TRUE)), " ", fixed = TRUE)
    own <- vapply(words, function(some) paste(setdiff(some, Reduce(intersect, words)), collapse = " "), "")
    person <- ifelse(is.na(person) & nzchar(own), own, person)
  }
  ifelse(is.na(person), names, person)
}

# Dates, moments, and words for groups: none of them is a person.
VISIT <- paste0("(?<![\\p{L}\\p{N}])(?:", paste(collapse = "|", c(
  "(?:19|20)\\d\\d(?:[-_.]?[01]\\d(?:[-_.]?[0-3]\\d(?:[-_t]?\\d{6})?)?)?", "[0-3]?\\d[-_.]?[01]?\\d[-_.]?(?:19|20)\\d\\d",
  "\\d{1,2}[-_ ]?(?:m|mes|meses|months?|anos?|a\u00f1os?|years?|semanas?|weeks?|dias?|d\u00edas?|days?)",
  "baseline|basal|bl|inicial|final|pre|pr\u00e9|pos|p\u00f3s|post|antes|depois|despu\u00e9s|before|after|follow[-_ ]?up|retorno",
  "(?:controle|control|paciente|patient|caso|case)s?"
)), ")(?![\\p{L}\\p{N}])|(?<!\\p{L})(?:", paste(collapse = "|", c(
  "ses|sess\u00e3o|sessao|session|sesi\u00f3n|sesion|visita?|v|tp?|time(?:point)?|tempo|tiempo|exame?n?|scan|fu|follow[-_ ]?up|seguimento",
  "seguimiento|retorno|m|mes|m\u00eas|month|ano|a\u00f1o|year|y|semana|week|w|dia|d\u00eda|day|d"
)), ")[-_ ]?\\d{1,3}(?![\\p{L}\\p{N}])")

# Whoever isn't surely another person can't be called unseen.
tell_people <- function(person) {
  guessed <- attr(person, "guessed")
  if (!any(guessed)) return(invisible())
  several <- unique(person[guessed][duplicated(person[guessed])])
  alone <- !all(person[guessed] %in% several)
  tv_warn_first(
    "Nem todos os nomes dizem a pessoa como em sub-01. ",
    if (length(several)) {
      paste0("Exames cujos nomes só diferem na visita ou na data contaram como de uma pessoa (", tv_listed(several, 5), "). ")
    },
    if (alone) paste0("Cada um dos ", if (length(several)) "outros" else "exames sem esse nome", " contou como de uma pessoa própria. "),
    "Confira na tabela “Pares”: quem está dos dois lados infla as medidas."
  )
}

# Which exams only measure the network: all those of some participants, with lesions and without them.
held_out <- function(person, marked) {
  ill <- unique(person[marked])
  if (length(ill) < 2) {
    tv_fail(
      "São precisos pelo menos dois participantes com lesão marcada, um para treinar a rede e outro para medi-la, e há ",
      length(ill), ". Escolha mais pares."
    )
  }
  # Of each kind at least one, as long as another is left to learn from.
  drawn <- function(people) {
    count <- min(length(people) - 1, max(1, round(tv_param("fracao_validacao") * length(people))))
    people[sample.int(length(people), count)]
  }
  healthy <- setdiff(person, ill)
  person %in% c(drawn(ill), if (length(healthy)) drawn(healthy))
}

# The slices with a lesion of some exams, and as many without one as the card's share asks for: numbers for each exam.
choose_slices <- function(exams, some) {
  all <- do.call(rbind, lapply(which(some), function(i) {
    data.frame(exam = i, slice = which(exams[[i]]$filled), marked = exams[[i]]$marked[exams[[i]]$filled])
  }))
  free <- which(!all$marked)
  share <- tv_param("fracao_sem_lesao")
  free <- free[sample.int(length(free), min(length(free), round(sum(all$marked) * share / (1 - share))))]
  chosen <- all[sort(c(which(all$marked), free)), ]
  unname(split(chosen$slice, factor(chosen$exam, seq_along(exams))))
}

# --- What the network does ---

# Its mask of an exam, on the exam's own grid.
answer_of <- function(exam) {
  squares <- exam$squares
  squares$data <- array(readBin(exam$found, "numeric", prod(squares$dim), 4, endian = "little"), squares$dim)
  tv_resample(squares, tv_read_nifti(exam$mask, data = FALSE))$data > 0.5
}

# Volumes are in mL. Where there is no lesion, only what was marked can be told.
compare <- function(mask, answer) {
  size <- prod(mask$spacing) / 1000
  lesion <- sum(mask$data)
  marked <- sum(answer)
  both <- sum(answer & mask$data)
  share <- function(part, of) if (lesion > 0 && of > 0) part / of else NA_real_
  data.frame(
    dice = share(2 * both, lesion + marked), iou = share(both, lesion + marked - both), sensitivity = share(both, lesion),
    precision = share(both, marked), lesion = lesion * size, marked = marked * size, wrong = (marked - both) * size
  )
}

# "losses" are those of each epoch outside of training. Where people were "guessed", exams are spoken of.
report <- function(measured, names, slices, trained, losses, guessed) {
  counted <- function(people) {
    if (guessed) tv_counted(length(people), "exame", "exames") else tv_counted(length(unique(people)), "participante", "participantes")
  }
  # Several exams of one person count as one.
  people <- stats::aggregate(
    measured[c("dice", "iou", "sensitivity", "precision")], measured["person"],
    function(values) if (all(is.na(values))) NA_real_ else mean(values, na.rm = TRUE)
  )
  found <- lapply(people[-1], tv_over_cases)
  ill <- sum(!is.na(people$dice))
  interval <- function(measure, factor = 1) {
    if (!is.null(measure$ic95)) tv_interval(list(low = factor * measure$ic95[1], high = factor * measure$ic95[2]))
  }
  tv_metric("Dice", found$dice$media, description = interval(found$dice))
  tv_metric("IoU", found$iou$media, description = interval(found$iou))
  tv_metric("Sensibilidade", 100 * found$sensitivity$media, "%", interval(found$sensitivity, 100))
  if (!is.null(found$precision)) {
    tv_metric("Valor preditivo positivo", 100 * found$precision$media, "%", interval(found$precision, 100))
  }
  healthy <- measured[is.na(measured$dice), ]
  if (nrow(healthy)) tv_metric("Marcado em exames sem lesão", mean(healthy$wrong), "mL", "Média por exame.")
  if (guessed) tv_metric("Exames fora do treino", nrow(measured)) else tv_metric("Participantes fora do treino", nrow(people))
  with_lesion <- counted(measured$person[!is.na(measured$dice)])
  if (ill < 5) {
    tv_warn(
      "Só ", with_lesion, " com lesão ", if (ill == 1) "mede" else "medem", " a rede: outra divisão pode dar um resultado bem ",
      "diferente. Escolha mais pares, ou deixe mais participantes fora do treino."
    )
  }
  worst <- which.min(measured$dice)
  tv_text("Resultado", c(
    paste0(
      "Em ", with_lesion, " com lesão que a rede não viu, o Dice entre a marca dela e a sua máscara ",
      "é em média ", tv_number(found$dice$media), " (1: iguais; 0: nada em comum). O pior exame é “", names[measured$exam[worst]],
      "”, com ", tv_number(measured$dice[worst]), "."
    ),
    paste0(
      "Ela achou ", tv_number(100 * found$sensitivity$media), "% do volume das lesões",
      if (!is.null(found$precision)) paste0(", e ", tv_number(100 * found$precision$media), "% do que marcou é lesão"), "."
    ),
    if (nrow(healthy)) {
      paste0(
        "Em ", tv_counted(nrow(healthy), "exame", "exames"), " sem lesão, marcou sem razão ", tv_number(mean(healthy$wrong)),
        " mL em média."
      )
    },
    told_by_losses(losses),
    paste0(
      "A rede treinou com ", sum(slices), " cortes de ", counted(trained), ". ", if (ill >= 5) "Os intervalos contam o acaso de quem foi medido, e não o do treino. ", "Outra semente dá outra rede."
    )
  ))
}

# Whether more epochs would help, or fewer. Single ones go up and down: the medians of five parts tell where the loss goes.
told_by_losses <- function(losses) {
  part <- ceiling(5 * seq_along(losses) / length(losses))
  course <- tapply(losses, part, stats::median)
  last <- length(course)
  if (course[last] < 0.95 * c(Inf, course)[last]) return("O erro fora do treino ainda caía no fim: mais épocas podem ajudar.")
  if (course[last] > 1.1 * min(course)) {
    best <- max(which(part == names(which.min(course))))
    paste0("O erro fora do treino voltou a subir depois da época ", best, ": a rede já decora, e menos épocas bastam.")
  }
}

draw_exam <- function(exam, dice) {
  mask <- tv_read_mask(exam$mask)
  answer <- answer_of(exam)
  overlay <- array(0, mask$dim)
  overlay[mask$data & answer] <- 1
  overlay[answer & !mask$data] <- 2
  overlay[mask$data & !answer] <- 3
  overlay <- tv_to_ras(replace(mask, "data", list(overlay)))$data
  filled <- which(colSums(overlay > 0, dims = 2) > 0)
  places <- filled[unique(round(seq(1, length(filled), length.out = 12)))]
  tv_plot("Um exame fora do treino", height = 6, tv_draw_slices(
    tv_to_ras(tv_read_volume(exam$volume)), overlay = overlay, places = places, colours = tv_palette(3),
    legend = c("Lesão achada", "Marcado sem razão", "Lesão perdida")
  ), description = paste0("“", exam$name, "”, de Dice mediano: ", tv_number(dice), "."))
}

tv_run(analysis())
