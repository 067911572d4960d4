#' id: pet-cinetica
#' title: PET dinâmico: realinhamento entre quadros, curva tempo-atividade e modelagem cinética
#' summary: Realinha os quadros de uma aquisição dinâmica, extrai a curva tempo-atividade de cada
#'   região da segmentação e ajusta os modelos de Logan, de Patlak ou de tecido de referência
#'   (SRTM). Sem os tempos dos quadros, não calcula.
#' description: Os tempos dos quadros vêm do arquivo JSON ao lado da série (FrameTimesStart e FrameDuration, em segundos) ou são declarados. Os resultados estão sempre em minutos, contados da injeção.
#' C é a curva da região, Cp a do plasma e Cr a da região de referência. Logan com plasma: ∫C/C = V·∫Cp/C + b. Logan com referência: ∫C/C = DVR·(∫Cr + Cr/k2')/C + b. Patlak: C/Cp = Ki·∫Cp/Cp + V0. SRTM: C = R1·Cr + (k2 − R1·k2a)·Cr ⊗ e^(−k2a·t), com k2a = k2/(1 + BP).
#' Os modelos supõem valores corrigidos pelo decaimento. A curva do plasma é usada como vem, sem correção de metabólitos nem de atraso.
#' category: imagem
#' inputs: nifti | 1 | 2 | A série PET 4D e, se houver, a segmentação com as regiões, na mesma
#'   grade
#' param: modelo | Modelo cinético | select | nenhum | options=nenhum:Nenhum, só as curvas, logan:Logan
#'   com plasma (volume de distribuição), logan_referencia:Logan com tecido de referência (DVR), patlak:Patlak
#'   com plasma (constante de influxo), srtm:Tecido de referência simplificado (SRTM), help=Logan e
#'   Patlak com plasma precisam da tabela do plasma; Logan com referência e SRTM, da região de
#'   referência.
#' param: rotulo_referencia | Região de referência | integer | 0 | min=0, help=Número, na
#'   segmentação, da região sem ligação específica: cerebelo, substância branca ou ponte, conforme
#'   o traçador. Com 0 não foi dada.
#' param: arquivo_entrada | Tabela do plasma | string |  | help=Caminho de uma tabela .tsv ou .csv
#'   com o tempo e a concentração no plasma, como a coleta arterial os deu. Ela é usada como vem:
#'   corrija antes metabólitos e atraso.
#' param: coluna_tempo | Coluna do tempo | string |  | help=Nome da coluna na tabela do plasma. Vazio:
#'   a primeira. O zero é o mesmo dos quadros.
#' param: coluna_concentracao | Coluna da concentração | string |  | help=Nome da coluna na tabela
#'   do plasma. Vazio: a segunda. A unidade precisa ser a do volume PET.
#' param: t_estrela_min | Início do ajuste, t* (min) | number | 0 | min=0, help=A partir de que
#'   minuto os pontos de Logan e Patlak formam uma reta; só esses entram no ajuste. Com 0 entram
#'   todos os quadros.
#' param: k2_referencia | k2' da referência (1/min) | number | 0 | min=0, max=10, help=Só para
#'   Logan com referência. Com 0 o termo Cr/k2' é omitido, o que puxa o DVR para baixo.
#' param: arquivo_tempos | Arquivo dos tempos | string |  | help=Caminho do JSON do BIDS ou de uma
#'   tabela com as colunas frame_times_start e frame_duration. Vazio: o JSON de mesmo nome ao lado
#'   da série.
#' param: duracoes | Duração dos quadros | string |  | help=Uma por quadro, separadas por vírgula;
#'   4x15 são quatro quadros de 15. Só vale quando nenhum arquivo traz os tempos.
#' param: tempos_inicio | Início dos quadros | string |  | help=Um por quadro, separados por
#'   vírgula, contados da injeção. Vazio: cada quadro começa onde o anterior termina, o primeiro em
#'   0.
#' param: unidade_tempo | Unidade dos tempos | select | s | options=s:Segundos, min:Minutos,
#'   help=Vale para as tabelas e para o que você digita. Um sidecar do BIDS está sempre em
#'   segundos.
#' param: realinhar | Realinhar os quadros | boolean | true | help=Leva cada quadro ao lugar do
#'   quadro de referência. Desligue quando outro programa já o fez; então nenhum movimento é
#'   medido.
#' param: quadro_referencia | Quadro de referência | integer | 0 | min=0, help=Os deslocamentos são
#'   medidos em relação a ele, e a segmentação precisa estar alinhada com ele. Com 0 é o de maior
#'   contagem total.
#' param: fracao_minima_contagem | Contagem mínima para realinhar | number | 0.05 | min=0, max=1,
#'   step=0.01, help=Quadros com menos que esta fração da contagem do quadro de referência ficam
#'   onde estão: há ruído demais para medir o movimento.
#' param: niveis | Níveis de resolução | integer | 2 | min=1, max=4, help=O realinhamento vai da
#'   resolução grossa à original. Cada nível a mais dobra o tamanho do voxel e alcança movimentos
#'   maiores.
#' param: amostragem | Voxels na comparação | integer | 20000 | min=1000, max=500000, help=Quantos
#'   voxels da cabeça entram na soma de quadrados. São sorteados uma vez por nível e ficam os
#'   mesmos para todos os quadros.
#' param: iteracoes | Iterações | integer | 20 | min=1, max=200, help=O máximo de passos por nível
#'   e quadro. A busca para antes quando um passo fica abaixo de um milésimo de milímetro.
#' param: seed | Semente | integer | 1 | min=0, help=Fixa o sorteio dos voxels: a mesma série dá o
#'   mesmo resultado em toda execução.
#' param: salvar_serie | Gravar a série realinhada | boolean | false | help=Grava a série 4D
#'   inteira, tão grande quanto a original, com os tempos dos quadros ao lado.
#' tags: pet, dinâmico, cinética, logan, patlak, srtm
#' estimatedTime: 1 minuto
#' references: Logan J, Fowler JS, Volkow ND, et al. Graphical analysis of reversible radioligand binding from time-activity measurements applied to [N-11C-methyl]-(-)-cocaine PET studies in human subjects. Journal of Cerebral Blood Flow and Metabolism. 1990;10(5):740-747.
#' references: Logan J, Fowler JS, Volkow ND, Wang GJ, Ding YS, Alexoff DL. Distribution volume ratios without blood sampling from graphical analysis of PET data. Journal of Cerebral Blood Flow and Metabolism. 1996;16(5):834-840.
#' references: Patlak CS, Blasberg RG, Fenstermacher JD. Graphical evaluation of blood-to-brain transfer constants from multiple-time uptake data. Journal of Cerebral Blood Flow and Metabolism. 1983;3(1):1-7.
#' references: Lammertsma AA, Hume SP. Simplified reference tissue model for PET receptor studies. NeuroImage. 1996;4(3):153-158.
#' references: Gunn RN, Lammertsma AA, Hume SP, Cunningham VJ. Parametric imaging of ligand-receptor binding in PET using a simplified reference region model. NeuroImage. 1997;6(4):279-287.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(2, "Lendo")
  model <- MODELS[[tv_param("modelo")]]
  volume <- tv_read_nifti(tv_file(), data = FALSE)
  frames <- read_frames(volume)
  segmentation <- if (length(tv_files()) > 1) read_segmentation(volume)
  check_needs(model, frames, segmentation)
  plasma <- if (!is.null(model$plasma)) read_plasma(frames)

  # A row for each voxel and a column for each frame.
  data <- tv_read_nifti(tv_file())$data
  dim(data) <- c(prod(volume$dim), volume$volumes)
  image <- function(i) array(replace(data[, i], !is.finite(data[, i]), 0), volume$dim)
  frames$count <- colMeans(data, na.rm = TRUE) * frames$duration
  reference <- reference_frame(frames)
  still <- image(reference)
  # All frames together: in one of them the noise may be brighter than a tenth of the head.
  body <- tv_bright(smoothed(array(replace(data, !is.finite(data), 0) %*% frames$duration, volume$dim), volume), 0.2)
  # A phantom may be the same everywhere.
  if (!any(body)) body <- still > 0
  if (is.null(segmentation)) segmentation <- list(map = body + 0, names = c("1" = "Todo o tecido"))

  tv_progress(10, "Medindo o movimento")
  # What some frame doesn't show leaves its region in all frames, or the region would change its place.
  seen <- is.finite(rowSums(data))
  whole <- all(seen)
  motion <- measure_motion(
    image, volume, frames, reference, body, array(seen, volume$dim),
    parts_of(flattened(still, body), segmentation$map, mean_curves(data, segmentation$map, seen))
  )
  kept <- if (tv_param("salvar_serie")) seq_len(nrow(data)) else which(segmentation$map > 0)
  places <- arrayInd(kept, volume$dim) - 1
  for (i in which(motion$moved)) {
    back <- function(values) tv_move_back(values, volume, motion$numbers[i, ], places)
    if (!whole) seen[kept] <- seen[kept] & back(array(is.finite(data[, i]) + 0, volume$dim))$values > 0.99
    moved <- back(image(i))
    data[kept, i] <- moved$values
    seen[kept] <- seen[kept] & moved$within
    tv_progress(50 + 25 * i / ncol(data), "Realinhando")
  }

  tv_progress(75, "Calculando")
  regions <- measure_regions(data, seen, segmentation, volume)
  fit <- if (!is.null(model)) fit_regions(model, frames, regions, plasma)
  report(model, frames, regions, fit, motion)
  tv_progress(85, "Desenhando")
  draw_results(model, frames, regions, fit)
  if (!is.null(fit) && length(tv_files()) > 1) save_map(model, fit, segmentation, replace(volume, "data", list(still)), frames$sidecar$Units)
  if (!is.null(motion$numbers)) tv_plot("Posição da cabeça em cada quadro", tv_draw_motion(motion$numbers, "Quadro"), height = 6)
  if (!is.null(fit)) tv_table("Parâmetros por região", fit$table, model$columns)
  courses <- data.frame(Quadro = seq_along(frames$start), `Meio (min)` = frames$middle, regions$curves, check.names = FALSE)
  tv_table(paste0("Curvas por região (", frames$unit, ")"), courses)
  tv_table("Quadros e movimento", motion$table)
  tv_table("Registro do cálculo", record(model, frames, regions, motion))
  if (tv_param("salvar_serie")) {
    tv_progress(90, "Gravando")
    save_series(data, volume, frames)
  }
}

LOGAN_NOISE <- "O ruído puxa o resultado de Logan para baixo, mais nas regiões pequenas e de maior captação."

# For each model what it gives and by which equation, and what the columns of its table are. "plasma" and "reference" say what
# it needs, "whole" that curves must begin at the injection, and "graph" that it is a line through points.
MODELS <- list(
  logan = list(
    name = "Logan com plasma", value = "V", unit = "mL/mL", equation = "∫C/C = V·∫Cp/C + b", plasma = TRUE, graph = TRUE,
    axes = c("∫Cp / C (min)", "∫C / C (min)"), whole = TRUE, noise = LOGAN_NOISE,
    columns = "V: volume de distribuição, quanto há no tecido para cada parte no plasma, em equilíbrio."
  ),
  logan_referencia = list(
    name = "Logan com referência", value = "DVR", equation = "∫C/C = DVR·(∫Cr + Cr/k2')/C + b", reference = TRUE, graph = TRUE,
    axes = c("(∫Cr + Cr/k2') / C (min)", "∫C / C (min)"), whole = TRUE, noise = LOGAN_NOISE,
    columns = "DVR: volume de distribuição da região dividido pelo da referência; DVR − 1 é o potencial de ligação."
  ),
  patlak = list(
    name = "Patlak", value = "Ki", unit = "mL/mL/min", equation = "C/Cp = Ki·∫Cp/Cp + V0", plasma = TRUE, graph = TRUE,
    axes = c("∫Cp / Cp (min)", "C / Cp"),
    columns = "Ki: constante de influxo, a rapidez com que o tecido retém o que há no plasma. Intercepto: V0."
  ),
  srtm = list(
    name = "SRTM", value = "BP", equation = "C = R1·Cr + (k2 − R1·k2a)·Cr ⊗ e^(−k2a·t), k2a = k2/(1 + BP)", reference = TRUE,
    whole = TRUE,
    columns = paste(
      "BP: potencial de ligação. R1: entrada do traçador em relação à da referência. k2: saída do tecido;",
      "k2a: a saída aparente, que a ligação retarda."
    )
  )
)

# --- What came in ---

# When each frame began and ended, in minutes from the injection, and what else stands beside the series.
read_frames <- function(volume) {
  count <- volume$volumes
  if (count < 2) {
    tv_fail(
      "“", basename(volume$path), "” tem um só quadro, e uma curva no tempo precisa de vários. Escolha a série 4D primeiro e a ",
      "segmentação depois; para uma imagem estática, use o cartão “Quantificação PET: SUV e SUVR”."
    )
  }
  path <- tv_param_path("arquivo_tempos")
  table <- if (!is.null(path) && !grepl("\\.json$", path, ignore.case = TRUE)) tv_read_table(path)
  sidecar <- tv_sidecar(volume$path, if (is.null(table)) path)
  times <- read_times(sidecar, table, path)
  start <- times$start / times$per_minute
  end <- start + times$duration / times$per_minute
  if (length(start) != count || length(end) != count) {
    tv_fail(
      "A série tem ", count, " quadros, e os tempos (", times$source, ") são de ", length(times$duration),
      ". Confira se são os desta série."
    )
  }
  # Files round to seconds.
  second <- 1 / 60 + 1e-9
  gap <- start[-1] - end[-count]
  if (anyNA(end) || any(end <= start) || any(diff(start) <= 0) || any(gap < -second)) {
    tv_fail(
      "Os tempos dos quadros (", times$source, ") não formam uma sequência: cada quadro precisa durar mais que 0 e começar depois ",
      "do fim do anterior. Corrija-os e execute de novo."
    )
  }
  end[-count] <- ifelse(abs(gap) <= second, start[-1], end[-count])
  check_length(end[count] - start[1], times)
  injection <- tv_sidecar_numbers(sidecar, "InjectionStart")
  # Who types the starts counts them from the injection.
  zero <- if (is.null(injection) || times$typed) 0 else injection[1] / 60
  list(
    start = start - zero, end = end - zero, duration = end - start, middle = (start + end) / 2 - zero, zero = zero,
    source = times$source, sidecar = sidecar, unit = if (is.null(sidecar$Units)) "unidade da imagem" else sidecar$Units[1]
  )
}

# Minutes taken for seconds, or seconds for minutes, give curves that look right and rates that are wrong by 60.
check_length <- function(minutes, times) {
  told <- paste0("Pelos tempos (", times$source, "), a série dura ")
  if (minutes > 24 * 60) tv_fail(told, tv_number(minutes / 60), " horas. Confira a “Unidade dos tempos”.")
  if (minutes < 3) tv_warn(told, "só ", tv_number(60 * minutes), " segundos. Confira a “Unidade dos tempos”.")
}

# Starts and durations as they were read or typed, how many of their unit make a minute, and where they came from.
read_times <- function(sidecar, table, path) {
  if (!is.null(table)) names(table) <- tolower(names(table))
  chosen <- if (tv_param("unidade_tempo") == "s") 60 else 1
  times <- if (!is.null(table)) {
    list(start = table$frame_times_start, duration = table$frame_duration, per_minute = chosen, source = basename(path))
  } else {
    list(
      start = tv_sidecar_numbers(sidecar, "FrameTimesStart"), duration = tv_sidecar_numbers(sidecar, "FrameDuration"),
      per_minute = 60, source = "sidecar, FrameTimesStart e FrameDuration"
    )
  }
  times$typed <- FALSE
  if (is.null(times$duration)) {
    start <- listed_times("tempos_inicio")
    times <- list(
      start = start, duration = listed_times("duracoes"), per_minute = chosen, source = "declarado, não lido",
      typed = !is.null(start)
    )
  }
  if (is.null(times$duration)) {
    tv_fail(
      "Faltam os tempos dos quadros. ",
      if (!is.null(path)) paste0("“", basename(path), "” não os traz") else if (is.null(sidecar)) {
        "A série não tem um arquivo JSON ao lado"
      } else {
        "O arquivo JSON ao lado da série não os traz"
      },
      ": preencha “Duração dos quadros”, como em 4x15, 4x60, ou dê um arquivo com FrameTimesStart e FrameDuration."
    )
  }
  if (!is.numeric(c(times$start, times$duration))) {
    tv_fail("Em “", times$source, "”, os tempos precisam ser números. Corrija o arquivo.")
  }
  if (is.null(times$start)) {
    times$start <- cumsum(times$duration) - times$duration
    times$source <- paste0(times$source, "; inícios supostos, um quadro logo depois do outro")
  }
  # BIDS counts in seconds, also when minutes were chosen for the plasma; unless the series would be over at once.
  whole <- sum(times$duration)
  if (times$per_minute > chosen && isTRUE(whole < 180)) {
    tv_warn(
      "Os tempos do sidecar foram lidos em minutos, como você escolheu: em segundos, como o BIDS os conta, a série duraria só ",
      tv_number(whole), " s."
    )
    times$per_minute <- 1
  }
  times
}

# Times such as "4x15, 4x60", where 4x15 stands for four of 15.
listed_times <- function(name) {
  text <- tv_param(name)
  if (is.null(text)) return(NULL)
  text <- gsub("[[:space:]]*[xX×*][[:space:]]*", "x", text)
  divided <- grepl(";|[0-9][[:space:]]+[0-9]", text)
  parts <- strsplit(text, if (divided) "[;[:space:]]+" else "[,[:space:]]+")[[1]]
  wrong <- parts[!grepl("^([1-9][0-9]{0,3}x)?-?[0-9]+([.,][0-9]+)?$", parts)]
  if (length(wrong)) {
    tv_fail("Nos tempos dos quadros, “", wrong[1], "” não é um número nem uma forma como 4x15. Corrija e execute de novo.")
  }
  times <- ifelse(grepl("x", parts), as.integer(sub("x.*", "", parts)), 1L)
  rep(as.numeric(sub(",", ".", sub(".*x", "", parts), fixed = TRUE)), times)
}

read_segmentation <- function(volume) {
  tv_same_grid(list(volume, tv_read_nifti(tv_file(2), data = FALSE)))
  segmentation <- tv_read_atlas(tv_file(2), volume)
  if (!any(segmentation$map > 0)) tv_fail("“", basename(tv_file(2)), "” não tem nenhuma região: todos os voxels são 0.")
  segmentation
}

# How much of the beginning may be missing, in minutes, before integrals from the injection are wrong.
LATEST_START <- 2

check_needs <- function(model, frames, segmentation) {
  if (is.null(model)) return()
  if (!is.null(model$plasma) && is.null(tv_param("arquivo_entrada"))) {
    tv_fail("O modelo ", model$name, " precisa da curva do plasma. Dê o caminho dela em “Tabela do plasma”.")
  }
  label <- tv_param("rotulo_referencia")
  if (!is.null(model$reference) && (label == 0 || is.null(segmentation))) {
    tv_fail(
      "O modelo ", model$name, " precisa de uma região de referência. ",
      if (is.null(segmentation)) "Escolha a segmentação como segundo arquivo, depois da série. ",
      "Dê o número da região em “Região de referência”."
    )
  }
  labels <- sort(unique(segmentation$map[segmentation$map > 0]))
  if (!is.null(model$reference) && !label %in% labels) {
    tv_fail("A segmentação não tem a região ", label, ". Ela tem: ", tv_listed(labels), ".")
  }
  if (!is.null(model$reference) && length(labels) < 2) {
    tv_fail("A segmentação só tem a região de referência. Este modelo compara outras com ela.")
  }
  if (isFALSE(frames$sidecar$ImageDecayCorrected)) {
    tv_fail(
      "O sidecar diz que o decaimento não foi corrigido (ImageDecayCorrected), e os modelos supõem que sim. Corrija a série antes."
    )
  }
  if (!is.null(model$whole) && frames$start[1] > LATEST_START) {
    tv_fail(
      "A série começa ", tv_number(frames$start[1]), " minutos depois da injeção, e o modelo ", model$name,
      " precisa da curva desde a injeção."
    )
  }
}

# For each frame the mean of the plasma's curve and of its integral from the injection on.
read_plasma <- function(frames) {
  path <- tv_param_path("arquivo_entrada")
  table <- tv_read_table(path)
  if (ncol(table) < 2) tv_fail("“", basename(path), "” precisa de duas colunas, o tempo e a concentração no plasma.")
  column <- function(parameter, place) {
    chosen <- tv_param(parameter)
    table[[tv_columns(table, parameter, numeric = TRUE, chosen = if (is.null(chosen)) names(table)[place] else chosen)]]
  }
  time <- column("coluna_tempo", 1) / (if (tv_param("unidade_tempo") == "s") 60 else 1) - frames$zero
  value <- column("coluna_concentracao", 2)
  known <- !is.na(time) & !is.na(value)
  # In order, and with the mean where two samples have one time.
  value <- tapply(value[known], time[known], mean)
  time <- sort(unique(time[known]))
  last <- max(frames$end)
  if (length(time) < 3) tv_fail("“", basename(path), "” tem menos de 3 amostras do plasma.")
  if (max(time) < last / 20 || max(time) > 20 * last) {
    tv_fail(
      "A curva do plasma vai até ", tv_number(max(time)), " minutos, e a série até ", tv_number(last),
      ". Confira a “Unidade dos tempos”."
    )
  }
  if (time[1] > LATEST_START) {
    tv_fail(
      "A curva do plasma começa ", tv_number(time[1]), " minutos depois da injeção, e sua integral conta desde a injeção. ",
      "Complete a tabela."
    )
  }
  if (time[1] > 0) {
    time <- c(0, time)
    value <- c(0, value)
  }
  # Between samples the curve is a line: its integral, and the integral's own, are exact on the samples and the frames' ends.
  at <- sort(unique(c(time, frames$start, frames$end)))
  curve <- stats::approx(time, value, at, yleft = 0, yright = value[length(value)])$y
  step <- diff(at)
  before <- curve[-length(curve)]
  total <- c(0, cumsum(step * (before + curve[-1]) / 2))
  twice <- c(0, cumsum(step * total[-length(total)] + step^2 * (2 * before + curve[-1]) / 6))
  mean_of <- function(integral) (integral[match(frames$end, at)] - integral[match(frames$start, at)]) / frames$duration
  late <- frames$middle > max(time)
  if (any(late)) {
    tv_warn(
      "A curva do plasma termina aos ", tv_number(max(time)), " minutos: ", tv_counted(sum(late), "quadro", "quadros"),
      " depois disso ficaram fora do ajuste."
    )
  }
  list(mean = replace(mean_of(total), late, NA), integral = replace(mean_of(twice), late, NA))
}

# Bq/mL beside kBq/mL gives results that are wrong by a thousand and look like any other.
compare_units <- function(frames, curves, plasma) {
  known <- !is.na(plasma$mean)
  total <- function(values) sum(values[known] * frames$duration[known])
  ratio <- total(rowMeans(curves)) / total(plasma$mean)
  if (ratio > 100 || ratio < 0.01) {
    tv_warn(
      "O tecido tem em média ", tv_number(ratio), " vezes a atividade do plasma. Confira se a tabela está na unidade da imagem (",
      frames$unit, "): ela entra no cálculo como vem."
    )
  }
}

# --- Motion ---

reference_frame <- function(frames) {
  if (!any(frames$count > 0, na.rm = TRUE)) tv_fail("A série não tem nenhum valor acima de 0. Confira se é a série PET.")
  empty <- which(!is.finite(frames$count))
  if (length(empty)) tv_fail("O quadro ", empty[1], " não tem nenhum valor. Exporte a série de novo.")
  chosen <- tv_param("quadro_referencia")
  if (chosen > length(frames$count)) {
    tv_fail("A série tem ", length(frames$count), " quadros; não existe o de número ", chosen, ", pedido como referência.")
  }
  if (chosen == 0) return(which.max(frames$count))
  if (frames$count[chosen] <= 0) tv_fail("O quadro ", chosen, ", pedido como referência, não tem contagem. Escolha outro.")
  chosen
}

# "numbers" has a row for each frame, with NA for those that stay where they are; "moved" tells which are to be brought back.
measure_motion <- function(image, volume, frames, reference, body, seen, parts) {
  count <- length(frames$start)
  share <- frames$count / frames$count[reference]
  table <- data.frame(
    Quadro = seq_len(count), `Início (min)` = frames$start, `Duração (min)` = frames$duration,
    `Contagem (% da referência)` = round(100 * share, 1), check.names = FALSE
  )
  if (!tv_param("realinhar")) return(list(table = table, moved = logical(count), reference = reference))
  used <- which(share >= tv_param("fracao_minima_contagem") | seq_len(count) == reference)
  enough <- used
  numbers <- matrix(NA_real_, count, 6, dimnames = list(NULL, tv_motion_names()))
  # The end of the field of view would stand still where the head moves.
  around <- tv_dilate(body, 2) & tv_erode(seen, 3)
  numbers[used, ] <- tv_follow_motion(
    function(i) flattened(image(used[i]), body), length(used), volume, around, match(reference, used), tv_param("niveis"),
    tv_param("amostragem"), tv_param("iteracoes"), tv_param("seed"),
    function(share) tv_progress(10 + 40 * share, "Medindo o movimento"), parts, doubt = 0.6
  )
  used <- which(!is.na(numbers[, 1]))
  away <- vapply(seq_len(count), function(i) if (i %in% used) tv_displacement(rbind(0, numbers[i, ]))$jenkinson[2] else NA_real_, 0)
  told <- round(cbind(numbers[, 1:3], numbers[, 4:6] * 180 / pi), 2)
  list(
    numbers = numbers, moved = seq_len(count) %in% setdiff(used, reference), reference = reference, away = round(away, 2),
    noisy = setdiff(enough, used),
    table = data.frame(
      table, Alinhado = ifelse(seq_len(count) == reference, "referência", ifelse(seq_len(count) %in% used, "sim", "não")),
      `Deslocamento (mm)` = round(away, 2), `x (mm)` = told[, 1], `y (mm)` = told[, 2], `z (mm)` = told[, 3],
      `Giro em x (graus)` = told[, 4], `Giro em y (graus)` = told[, 5], `Giro em z (graus)` = told[, 6],
      check.names = FALSE
    )
  )
}

# Two millimetres wider than the scanner's own blur: what is left is more the head and less the noise.
smoothed <- function(image, volume) tv_smooth_voxels(image, 8 / sqrt(8 * log(2)) / volume$spacing)

# As a tracer spreads, the head brightens here and fades there, which passes for motion. Cut off at the middle of its values,
# and measured by it, it is much the same in all frames.
flattened <- function(image, body) {
  middle <- stats::median(image[body])
  if (middle > 0) pmin(image / middle, 1) else image
}

# What may still differ between frames: how bright each region is, or up to eight groups with curves alike, and for the
# rest, how bright tissues are beside each other.
parts_of <- function(image, map, curves) {
  shape <- t(curves) / colMeans(curves)
  shape[!is.finite(shape)] <- 0
  group <- if (nrow(shape) > 8) stats::cutree(stats::hclust(stats::dist(shape)), 8) else seq_len(nrow(shape))
  place <- array(group[match(map, as.numeric(colnames(curves)))], dim(map))
  top <- max(image)
  c(lapply(unique(group), function(k) image * (place %in% k)), list(image^2 / top, image^3 / top^2))
}

# --- Curves and models ---

# "curves" has a row for each frame and a column for each region of "table".
measure_regions <- function(data, seen, segmentation, volume) {
  table <- tv_region_table(segmentation$map, volume, segmentation$names)
  size <- tabulate(match(segmentation$map[seen], table$Número), nrow(table))
  if (all(size == 0)) tv_fail("Nenhuma região tem valores em todos os quadros. Confira se a segmentação é desta série.")
  if (any(size == 0)) {
    tv_warn("Regiões sem valores em todos os quadros, que ficaram de fora: ", tv_listed(table$Região[size == 0]), ".")
  }
  curves <- mean_curves(data, segmentation$map, seen)
  table$`Voxels usados` <- size
  table <- table[size > 0, ]
  dimnames(curves) <- list(NULL, make.unique(table$Região, " "))
  reference <- match(tv_param("rotulo_referencia"), table$Número)
  list(table = table, curves = curves, reference = reference, name = colnames(curves)[reference])
}

# The mean of each region of a map, by its label, in each frame. A frame at a time: a copy of all would take as much memory
# again.
mean_curves <- function(data, map, seen) {
  inside <- which(map > 0 & seen)
  labels <- map[inside]
  size <- rowsum(rep(1, length(labels)), labels)
  curves <- matrix(0, ncol(data), length(size), dimnames = list(NULL, rownames(size)))
  for (i in seq_len(ncol(data))) curves[i, ] <- rowsum(data[inside, i], labels) / size
  curves
}

fit_regions <- function(model, frames, regions, plasma) {
  if (!is.null(model$reference) && is.na(regions$reference)) {
    tv_fail("A região de referência não tem valores em todos os quadros. Escolha outra.")
  }
  others <- setdiff(seq_len(ncol(regions$curves)), if (!is.null(model$reference)) regions$reference)
  curves <- regions$curves[, others, drop = FALSE]
  reference <- if (!is.null(model$reference)) regions$curves[, regions$reference]
  if (!is.null(plasma)) compare_units(frames, curves, plasma)
  fit <- if (is.null(model$graph)) fit_srtm(frames, curves, reference) else fit_graph(frames, curves, reference, plasma)
  title <- paste0(model$value, if (!is.null(model$unit)) paste0(" (", model$unit, ")"))
  names(fit$table)[1] <- title
  fit$table <- data.frame(
    regions$table[others, c("Região", "Número")], fit$table, Voxels = regions$table$`Voxels usados`[others], check.names = FALSE,
    row.names = NULL
  )
  if (all(is.na(fit$table[[3]]))) {
    tv_fail("O modelo ", model$name, " não se ajustou a nenhuma região. Confira os tempos e as regiões.")
  }
  c(fit, list(regions = others))
}

# The frames and the gaps between them, also that from the injection to the first frame, over which curves run as lines.
with_gaps <- function(frames, curves) {
  curves <- as.matrix(curves)
  from <- c(min(0, frames$start[1]), frames$end[-length(frames$end)])
  gap <- which(frames$start - from > 1e-6)
  before <- rbind(0, curves)[gap, , drop = FALSE]
  order <- order(c(frames$start, from[gap]))
  duration <- c(frames$duration, (frames$start - from)[gap])[order]
  list(
    edges = from[1] + c(0, cumsum(duration)), duration = duration, measured = order <= nrow(curves),
    values = rbind(curves, (before + curves[gap, , drop = FALSE]) / 2)[order, , drop = FALSE]
  )
}

# The integral of curves from the injection to the middle of each frame.
integral_of <- function(frames, curves) {
  all <- with_gaps(frames, curves)
  areas <- all$values * all$duration
  (apply(areas, 2, cumsum) - areas / 2)[all$measured, , drop = FALSE]
}

# Logan and Patlak: the slope of a line through points that a region's frames give.
fit_graph <- function(frames, curves, reference, plasma) {
  if (tv_param("modelo") == "patlak") {
    x <- matrix(plasma$integral / plasma$mean, nrow(curves), ncol(curves))
    y <- curves / plasma$mean
  } else {
    input <- plasma$integral
    if (!is.null(reference)) {
      rate <- tv_param("k2_referencia")
      input <- integral_of(frames, reference)[, 1] + if (rate > 0) reference / rate else 0
    }
    x <- input / curves
    y <- integral_of(frames, curves) / curves
  }
  used <- frames$middle >= tv_param("t_estrela_min") & is.finite(x) & is.finite(y) & curves > 0
  if (max(colSums(used)) < 3) {
    tv_fail(
      "A partir de ", tv_number(tv_param("t_estrela_min")), " minutos há menos de 3 quadros para o ajuste. ",
      "Diminua “Início do ajuste, t*”."
    )
  }
  lines <- t(vapply(seq_len(ncol(curves)), function(i) fit_line(x[used[, i], i], y[used[, i], i]), numeric(4)))
  list(
    x = x, y = y, used = used, lines = lines,
    table = data.frame(
      value = lines[, 1], `Erro-padrão` = lines[, 2], Intercepto = lines[, 3], `R²` = lines[, 4], Quadros = colSums(used),
      check.names = FALSE
    )
  )
}

# The slope, its standard error, the intercept and R².
fit_line <- function(x, y) {
  spread <- sum((x - mean(x))^2)
  if (length(x) < 3 || spread == 0) return(rep(NA_real_, 4))
  slope <- sum((x - mean(x)) * (y - mean(y))) / spread
  intercept <- mean(y) - slope * mean(x)
  left <- sum((y - intercept - slope * x)^2)
  c(slope, sqrt(left / (length(x) - 2) / spread), intercept, 1 - left / sum((y - mean(y))^2))
}

# The values of k2a that are tried (1/min); the best one is then refined.
RATES <- exp(seq(log(0.001), log(2), length.out = 200))

# For a given k2a the model is linear in R1 and k2 − R1·k2a (Gunn 1997). Longer frames weigh more.
fit_srtm <- function(frames, curves, reference) {
  convolved <- convolve_reference(frames, reference)
  weight <- sqrt(frames$duration)
  fit <- function(rate, curves) {
    design <- cbind(reference, convolved(rate))
    found <- stats::lm.fit(design * weight, curves * weight)
    list(left = colSums(as.matrix(found$residuals)^2), parts = as.matrix(found$coefficients), design = design)
  }
  left <- matrix(vapply(RATES, function(rate) fit(rate, curves)$left, numeric(ncol(curves))), ncol(curves))
  best <- max.col(-left, "first")
  fitted <- curves
  table <- t(vapply(seq_len(ncol(curves)), function(i) {
    around <- log(RATES[pmin(length(RATES), pmax(1, best[i] + c(-1, 1)))])
    rate <- exp(stats::optimize(function(rate) fit(exp(rate), curves[, i])$left, around, tol = 1e-6)$minimum)
    found <- fit(rate, curves[, i])
    fitted[, i] <<- found$design %*% found$parts
    k2 <- found$parts[2] + found$parts[1] * rate
    middle <- stats::weighted.mean(curves[, i], weight^2)
    c(k2 / rate - 1, found$parts[1], k2, rate, 1 - found$left / sum((weight * (curves[, i] - middle))^2))
  }, numeric(5)))
  # At an end of what was tried, the data don't tell the rate.
  table[best %in% c(1, length(RATES)), c(1, 3, 4)] <- NA
  list(
    fitted = fitted,
    table = data.frame(
      value = table[, 1], R1 = table[, 2], `k2 (1/min)` = table[, 3], `k2a (1/min)` = table[, 4], `R²` = table[, 5],
      check.names = FALSE
    )
  )
}

# A function of k2a that gives Cr ⊗ e^(−k2a·t) as the mean of each frame. The fine curve of the reference has in each frame
# the mean that was measured.
convolve_reference <- function(frames, reference) {
  all <- with_gaps(frames, reference)
  total <- c(0, cumsum(all$values * all$duration))
  step <- 1 / 60
  time <- seq(all$edges[1], max(all$edges) + step, step)
  fine <- stats::splinefun(all$edges, total, "monoH.FC")(time, deriv = 1)
  before <- c(0, fine[-length(fine)])
  steps <- (all$edges - all$edges[1]) / step
  last <- floor(steps) + 1
  part <- steps %% 1
  function(rate) {
    kept <- exp(-rate * step)
    # Within a step the curve is a line.
    new <- (1 - (1 - kept) / (rate * step)) / rate
    inflow <- new * fine + ((1 - kept) / rate - new) * before
    course <- as.vector(stats::filter(replace(inflow, 1, 0), kept, method = "recursive"))
    at_edges <- (1 - part) * course[last] + part * course[last + 1]
    # What flowed in and isn't there any more has left at this rate.
    ((diff(total) - diff(at_edges)) / (rate * all$duration))[all$measured]
  }
}

# --- What comes out ---

report <- function(model, frames, regions, fit, motion) {
  if (!is.null(fit)) {
    values <- fit$table[[3]]
    highest <- which.max(values)
    tv_metric(paste("Maior", model$value, "entre as regiões"), values[highest], model$unit, fit$table$Região[highest])
    lost <- is.na(values)
    if (any(lost)) tv_warn("O modelo ", model$name, " não se ajustou a estas regiões: ", tv_listed(fit$table$Região[lost]), ".")
  }
  if (!is.null(motion$away)) {
    if (any(motion$moved)) {
      tv_metric("Maior deslocamento da cabeça", max(motion$away, na.rm = TRUE), "mm", paste("no quadro", which.max(motion$away)))
    }
    tv_metric("Quadros não alinhados", sum(is.na(motion$away)))
  }
  tv_metric("Regiões", ncol(regions$curves))
  tv_metric("Duração da série", max(frames$end) - frames$start[1], "min")
  if (!is.null(model$graph) && tv_param("t_estrela_min") == 0) {
    tv_warn(
      "O início do ajuste (t*) não foi declarado, e entraram todos os quadros. Nos primeiros os pontos ainda não formam uma reta: ",
      "veja no gráfico desde quando a formam e preencha “Início do ajuste, t*”."
    )
  }
  tv_text("Resultado", c(tell_fit(model, regions, fit), tell_motion(motion)))
}

tell_fit <- function(model, regions, fit) {
  if (is.null(fit)) {
    count <- tv_counted(ncol(regions$curves), "região", "regiões")
    return(paste0("A tabela traz a curva de ", count, " em ", nrow(regions$curves), " quadros. Nenhum modelo foi ajustado."))
  }
  values <- fit$table[[3]]
  ends <- unique(c(which.min(values), which.max(values)))
  told <- paste0(tv_number(values[ends]), if (!is.null(model$unit)) paste0(" ", model$unit), " (", fit$table$Região[ends], ")")
  paste0(
    "Pelo modelo ", model$name, if (!is.null(model$reference)) paste0(", com ", regions$name, " como referência"), ", ",
    model$value, if (length(ends) == 1) " é de " else " vai de ", paste(told, collapse = " a "), ".",
    if (identical(model$name, "Logan com referência") && tv_param("k2_referencia") == 0) " Sem k2', ele sai um pouco baixo.",
    if (!is.null(model$noise)) paste0(" ", model$noise)
  )
}

tell_motion <- function(motion) {
  if (is.null(motion$away)) return("O movimento não foi medido.")
  few <- sum(is.na(motion$away)) - length(motion$noisy)
  paste0(
    if (any(motion$moved)) {
      paste0("Em relação ao quadro ", motion$reference, ", a cabeça se deslocou até ", tv_number(max(motion$away, na.rm = TRUE)), " mm.")
    } else {
      "O movimento da cabeça não pôde ser medido em nenhum quadro."
    },
    if (few) paste0(" Por contagem baixa demais, ", tv_counted(few, "quadro não foi alinhado", "quadros não foram alinhados"), "."),
    if (length(motion$noisy)) {
      paste0(" Ruidosos demais para medir neles o movimento, ficaram onde estavam os quadros ", tv_listed(motion$noisy, 40), ".")
    }
  )
}

# The regions that tell most have a colour each.
draw_results <- function(model, frames, regions, fit) {
  told <- if (is.null(fit)) colMeans(regions$curves) else fit$table[[3]]
  of <- if (is.null(fit)) seq_along(told) else fit$regions
  first <- utils::head(order(-told), 5)
  names <- colnames(regions$curves)[of[first]]
  colours <- tv_palette(length(first))
  by <- if (is.null(fit)) "captação" else model$value
  cut <- if (length(told) > 5) paste0("Mostra 5 de ", length(told), " regiões: as de maior ", by, ".")
  curves <- regions$curves[, of[first], drop = FALSE]
  reference <- if (!is.null(model$reference)) regions$curves[, regions$reference]
  frame <- function() {
    ends <- c(min(0, frames$start[1]), max(frames$end))
    tv_frame(ends, range(0, curves, reference), "Tempo desde a injeção (min)", paste0("Concentração (", frames$unit, ")"))
  }
  tv_plot("Curvas tempo-atividade", description = cut, {
    own <- if (!is.null(reference)) paste(regions$name, "(referência)")
    tv_legend(c(names, own), c(colours, if (!is.null(own)) "grey50"), lty = c(rep(1, length(names)), if (!is.null(own)) 2))
    frame()
    graphics::matlines(frames$middle, curves, lty = 1, lwd = 2, col = colours)
    if (!is.null(own)) graphics::lines(frames$middle, reference, lty = 2, lwd = 2, col = "grey50")
  })
  if (is.null(fit)) return(invisible())

  open <- if (!is.null(model$graph)) "Pontos vazados não entram no ajuste."
  tv_plot(paste("Ajuste do modelo", model$name), description = paste(c(cut, open, model$noise), collapse = " "), {
    tv_legend(names, colours, pch = 16)
    if (is.null(model$graph)) {
      frame()
      graphics::matpoints(frames$middle, curves, pch = 16, col = colours)
      graphics::matlines(frames$middle, fit$fitted[, first, drop = FALSE], lty = 1, lwd = 1.5, col = colours)
    } else {
      draw_lines(fit, first, colours, model$axes)
    }
  })
  if (length(told) > 1) {
    known <- replace(told, is.na(told), -Inf)
    tv_plot_rows(paste(model$value, "por região"), known, paste("os maiores", model$value), function(i) {
      tv_draw_intervals(fit$table$Região[i], told[i], pmin(0, told[i]), pmax(0, told[i]), names(fit$table)[3])
    })
  }
}

# Each region filled with its result, as slices and as a layer for the viewer. There it lies over the frame "volume": the series
# itself opens at its first frame, which is all noise. "unit" is the series' own, where it is known.
save_map <- function(model, fit, segmentation, volume, unit) {
  map <- array(fit$table[[3]][match(segmentation$map, fit$table$Número)], volume$dim)
  tv_plot(paste(model$value, "por região, no volume"), height = 6, tv_draw_amounts(volume, map, unit = model$unit))
  frame <- tv_derived_name(volume$path, "referencia")
  tv_save_nifti(
    paste("Mapa de", model$value), replace(map, is.na(map), 0), tv_derived_name(volume$path, tolower(model$value)), volume,
    type = "float32", over = file.path(tv_out_dir(), frame), unit = if (is.null(model$unit)) model$value else model$unit
  )
  tv_save_nifti("Quadro de referência", volume$data, frame, volume, type = "float32", over = NA, unit = unit)
}

draw_lines <- function(fit, shown, colours, axes) {
  x <- fit$x[, shown, drop = FALSE]
  y <- fit$y[, shown, drop = FALSE]
  used <- fit$used[, shown, drop = FALSE]
  # The first frames, with hardly any activity, may lie far outside.
  near <- is.finite(x) & is.finite(y) & x <= max(x[used]) & y <= 1.1 * max(y[used]) & y >= min(0, y[used])
  tv_frame(range(0, x[near]), range(0, y[near]), axes[1], axes[2])
  for (i in seq_along(shown)) {
    some <- near[, i]
    graphics::points(x[some, i], y[some, i], pch = ifelse(used[some, i], 16, 1), col = colours[i])
    ends <- range(x[used[, i], i])
    graphics::lines(ends, fit$lines[shown[i], 3] + fit$lines[shown[i], 1] * ends, col = colours[i])
  }
}

record <- function(model, frames, regions, motion) {
  row <- function(name, value, unit = "", source = "") {
    data.frame(Grandeza = name, Valor = if (is.numeric(value)) tv_number(value, 6) else value, Unidade = unit, Origem = source)
  }
  # A parameter for which 0 means that it wasn't given.
  given <- function(name, parameter, unit, without) {
    value <- tv_param(parameter)
    if (value > 0) row(name, value, unit, "parâmetro") else row(name, without, "", "não declarado")
  }
  corrected <- frames$sidecar$ImageDecayCorrected
  rbind(
    row("Quadros", length(frames$start), "", frames$source),
    row("Início da série", frames$start[1], "min desde a injeção", if (frames$zero != 0) "sidecar, InjectionStart" else ""),
    row("Fim da série", max(frames$end), "min desde a injeção"),
    row("Unidade da imagem", frames$unit, "", if (is.null(frames$sidecar$Units)) "nada a declara" else "sidecar, Units"),
    row(
      "Decaimento", if (isFALSE(corrected)) "não corrigido" else "corrigido", "",
      if (is.null(corrected)) "suposto: nada o declara" else "sidecar, ImageDecayCorrected"
    ),
    row("Movimento", if (is.null(motion$away)) "não medido" else paste("medido contra o quadro", motion$reference)),
    if (!is.null(model)) row("Modelo", model$name, "", model$equation),
    if (!is.null(model$graph)) given("Início do ajuste, t*", "t_estrela_min", "min", "todos os quadros"),
    if (!is.null(model$reference)) row("Região de referência", regions$name, "", "parâmetro"),
    if (identical(model$name, "Logan com referência")) {
      given("k2' da referência", "k2_referencia", "1/min", "termo omitido, o que puxa o DVR para baixo")
    },
    if (!is.null(model$plasma)) {
      row("Curva do plasma", basename(tv_param_path("arquivo_entrada")), "", "sem correção de metabólitos nem de atraso")
    }
  )
}

# The frames' times go along, without which no other analysis can use the series.
save_series <- function(data, volume, frames) {
  file <- tv_derived_name(volume$path, "alinhada")
  sizes <- c(volume$dim, volume$volumes)
  tv_save_nifti("Série realinhada", data, file, volume, type = "float32", over = NA, sizes = sizes)
  fields <- as.list(frames$sidecar)
  fields$FrameTimesStart <- 60 * (frames$start + frames$zero)
  fields$FrameDuration <- 60 * frames$duration
  sidecar <- sub("\\.nii(\\.gz)?$", ".json", file)
  tv_write_file(file.path(tv_out_dir(), sidecar), tv_to_json(fields))
  tv_save_file("Tempos da série realinhada", sidecar)
}

tv_run(analysis())
