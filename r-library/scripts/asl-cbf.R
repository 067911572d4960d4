#' id: asl-cbf
#' title: Perfusão ASL: mapa de fluxo sanguíneo cerebral (compartimento único)
#' summary: Mede o fluxo sanguíneo cerebral (CBF) por marcação de spins arteriais (ASL), em mL/100
#'   g/min, com a calibração pelo M0 e a fórmula de compartimento único do consenso de 2015. Quando
#'   o tipo de rotulagem ou um tempo não pode ser lido com segurança, não calcula e diz o que
#'   falta.
#' description: Os tempos vêm do arquivo JSON ao lado da série, com os campos do BIDS, e a ordem dos volumes, de _aslcontext.tsv. O que faltar ali pode ser declarado nos parâmetros. A tabela “Registro do cálculo” traz cada constante com sua origem.
#' Com PCASL e CASL, o fluxo é 6000·λ·ΔM·e^(PLD/T1b) / (2·α·T1b·M0·(1 − e^(−τ/T1b))); com PASL (QUIPSS II), 6000·λ·ΔM·e^(TI/T1b) / (2·α·TI1·M0). Em leituras 2-D, cada corte tem seu próprio tempo. Onde o M0 é só ruído, como no ar, o mapa traz 0.
#' A fórmula supõe que todo o sangue marcado já chegou ao tecido. Com chegada lenta, como em idosos e em estenoses, o fluxo sai baixo demais.
#' category: imagem
#' inputs: nifti | 1 | 3 | A série ASL 4D e, se houver, o volume M0 e uma máscara do encéfalo,
#'   nesta ordem
#' param: ordem_volumes | Ordem dos volumes | select | aslcontext | options=aslcontext:Ler de
#'   _aslcontext.tsv, controle_rotulo:Alternada, controle primeiro, rotulo_controle:Alternada,
#'   rótulo primeiro, deltam:A série já vem subtraída (ΔM), help=Decide o sinal da subtração: com a
#'   ordem trocada, o fluxo sai negativo.
#' param: tipo_rotulagem | Tipo de rotulagem | select | sidecar | options=sidecar:Ler do sidecar, casl:CASL
#'   (contínua), pasl:PASL (pulsada, QUIPSS II), pcasl:PCASL (pseudocontínua), help=Se você
#'   declarar um tipo, o registro diz que ele não foi lido. Um tipo que contradiz o sidecar é
#'   recusado.
#' param: arquivo_sidecar | Sidecar da série | string |  | help=Caminho do arquivo JSON da série. Vazio:
#'   procura o de mesmo nome ao lado dela.
#' param: pld_s | Tempo pós-rotulagem (s) | number | 0 | min=0, max=10, help=Em PASL, o tempo de
#'   inversão (TI). Com 0, lê PostLabelingDelay. Séries com vários tempos são recusadas.
#' param: duracao_rotulo_s | Duração da rotulagem (s) | number | 0 | min=0, max=10, help=Vale para
#'   CASL e PCASL. Com 0, lê LabelingDuration.
#' param: ti1_s | Tempo de corte do bolus (s) | number | 0 | min=0, max=10, help=TI1 de QUIPSS II,
#'   só para PASL. Com 0, lê BolusCutOffDelayTime. Sem corte declarado não há cálculo.
#' param: eficiencia | Eficiência da rotulagem | number | 0 | min=0, max=1, help=Com 0, lê
#'   LabelingEfficiency; se faltar, usa o valor do consenso: 0,85 para PCASL e 0,98 para PASL. Para
#'   CASL é preciso dar um valor. Fonte: Alsop et al. (2015).
#' param: escala_deltam | Fator já aplicado ao ΔM | number | 0 | min=0, help=Só para séries que vêm
#'   subtraídas: o fator pelo qual o aparelho multiplicou a diferença. O ΔM é dividido por ele. Com
#'   0 o fator não foi declarado, e não há cálculo; se não houve nenhum, escreva 1.
#' param: m0_origem | Origem do M0 | select | sidecar | options=sidecar:Seguir M0Type do sidecar, arquivo:Segundo
#'   arquivo escolhido, serie:Volume m0scan dentro da série, media_controle:Média dos volumes de
#'   controle, valor:Valor digitado, help=O M0 leva o sinal à escala do fluxo. A média dos
#'   controles é uma aproximação, e só serve sem supressão do fundo.
#' param: arquivo_m0 | Volume M0 | string |  | help=Caminho do volume M0, na grade da série. Vazio:
#'   o segundo arquivo escolhido.
#' param: m0_valor | Valor do M0 | number | 0 | min=0, help=Maior que 0. Vale com “Valor digitado”,
#'   e quando o sidecar diz que o M0 foi estimado mas não traz o número.
#' param: t1_tecido_s | T1 do tecido (s) | number | 1.33 | min=0.1, max=5, help=Só entra quando o
#'   M0 vem de um arquivo com TR abaixo de 5 s, em que o sinal não se recuperou por inteiro: o M0 é
#'   dividido por 1 − exp(−TR/T1). O valor inicial é o da substância cinzenta a 3 T. Fonte:
#'   Wansapura et al. (1999).
#' param: t1_sangue_s | T1 do sangue arterial (s) | number | 1.65 | min=0.1, max=5, help=1,65 s
#'   vale a 3 T. Se o sidecar disser outro campo, será preciso dar o valor dele. Fonte: Alsop et
#'   al. (2015).
#' param: lambda | Coeficiente de partição (mL/g) | number | 0.9 | min=0.1, max=2, step=0.01,
#'   help=Quanto da água fica no tecido e quanto no sangue, em média entre as substâncias cinzenta
#'   e branca. Fonte: Alsop et al. (2015).
#' param: arquivo_mascara | Máscara do encéfalo | string |  | help=Caminho da máscara, na grade da
#'   série. Vazio: o terceiro arquivo escolhido; sem ele, um limiar no M0. Ela delimita as
#'   estatísticas e os gráficos, e não entra na fórmula.
#' param: limiar_mascara | Limiar da máscara | number | 0.2 | min=0, max=1, step=0.01, help=Fração
#'   do percentil 98 do M0 acima da qual um voxel entra na máscara. Só vale sem máscara própria.
#' param: descartar_pares_atipicos | Descartar pares atípicos | boolean | false | help=Deixa fora
#'   da média os pares cujo ΔM médio se afasta demais dos outros, em geral por movimento. A tabela
#'   dos pares continua a mostrar todos.
#' param: limiar_mad | Limite dos pares atípicos (MAD) | number | 4.5 | min=1, max=100, step=0.1,
#'   help=Um par é atípico a partir de tantos desvios absolutos medianos da mediana. 4,5 equivalem
#'   a 3 desvios-padrão quando os pares seguem a curva normal.
#' tags: asl, perfusão, fluxo sanguíneo cerebral, CBF
#' estimatedTime: alguns segundos
#' references: Alsop DC, Detre JA, Golay X, et al. Recommended implementation of arterial spin-labeled perfusion MRI for clinical applications: a consensus of the ISMRM perfusion study group and the European consortium for ASL in dementia. Magnetic Resonance in Medicine. 2015;73(1):102-116.
#' references: Wong EC, Buxton RB, Frank LR. Quantitative imaging of perfusion using a single subtraction (QUIPSS and QUIPSS II). Magnetic Resonance in Medicine. 1998;39(5):702-708.
#' references: Wansapura JP, Holland SK, Dunn RS, Ball WS. NMR relaxation times in the human brain at 3.0 tesla. Journal of Magnetic Resonance Imaging. 1999;9(4):531-538.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  tv_progress(5, "Lendo")
  series <- tv_read_nifti(tv_file(), data = FALSE)
  sidecar <- tv_sidecar(tv_file(), tv_param_path("arquivo_sidecar"))
  kinds <- kinds_of_volumes(series)
  origin <- origin_of_m0(sidecar, kinds)
  constants <- read_constants(sidecar, kinds, origin)
  delays <- slice_delays(series, sidecar)
  series <- tv_read_nifti(tv_file())
  data <- matrix(series$data, ncol = series$volumes)
  series["data"] <- list(NULL)

  tv_progress(40, "Calculando")
  m0 <- read_m0(origin, series, data, kinds, sidecar)
  control <- if (any(kinds == "control")) rowMeans(data[, kinds == "control", drop = FALSE])
  pairs <- subtract(data, kinds)
  known <- known_voxels(pairs$difference, m0$values)
  mask <- known & read_mask(series, if (length(m0$values) > 1 || is.null(control)) m0$values else control)
  if (!any(mask)) tv_fail("Nenhum voxel da máscara tem sinal e M0. Confira se os arquivos são do mesmo exame.")
  table <- judge_pairs(pairs, mask)
  signal <- mean_of(pairs, table$Usado == "sim")
  value <- function(name) constants[[name]]$value
  travelled <- exp((value("delay") + delays$seconds) / value("blood"))
  bolus <- if (value("type") == "PASL") value("cut") else {
    value("blood") * (1 - exp(-value("duration") / value("blood")))
  }
  factor <- 6000 * value("lambda") * travelled / (2 * value("efficiency") * bolus * m0$values)
  flow <- array(ifelse(known, signal * factor, 0), series$dim)
  odd <- table$Atípico == "sim"
  if (any(odd & table$Usado == "sim")) warn_of_odd(table, mean(flow[mask]), mean((mean_of(pairs, !odd) * factor)[mask]))

  report(flow[mask], table, series)
  tv_progress(70, "Desenhando")
  ground <- replace(series, "data", list(array(if (is.null(control)) signal else control, series$dim)))
  tv_plot("Mapa do fluxo em cortes axiais", height = 6, {
    tv_draw_amounts(ground, ifelse(mask, flow, NA), unit = "mL/100 g/min")
  })
  tv_plot("Distribuição do fluxo", {
    tv_draw_histogram(
      flow[mask], "Fluxo (mL/100 g/min)", ylab = "Voxels da máscara", marks = c(Mediana = stats::median(flow[mask]))
    )
  })
  if (nrow(table) > 1) tv_plot("Diferença média de cada par", draw_pairs(table), NULL, 8, 4)
  tv_table("Pares", table)
  tv_table("Registro do cálculo", record(constants, m0, delays, sidecar, table))
  save <- function(title, data, word) {
    tv_save_nifti(title, data, tv_derived_name(series$path, word), series, type = "float32")
  }
  # The scalp has little signal: its noise would outshine the brain in the viewer.
  save("Mapa do fluxo na máscara (mL/100 g/min)", flow * mask, "cbf")
  save("Mapa do fluxo em todo o volume (mL/100 g/min)", flow, "cbfinteiro")
}

# What each volume of the series is: control, label, m0scan, deltam or noRF.
kinds_of_volumes <- function(series) {
  path <- sub("(_asl)?\\.(nii|hdr|img)(\\.gz)?$", "_aslcontext.tsv", series$path, ignore.case = TRUE)
  told <- if (tv_is_filled(path)) read_context(path, series$volumes)
  order <- tv_param("ordem_volumes")
  if (order == "aslcontext") return(told)

  kinds <- if (is.null(told)) rep("", series$volumes) else told
  acquired <- which(!kinds %in% c("m0scan", "noRF"))
  if (order != "deltam" && length(acquired) %% 2) {
    tv_fail(
      "A série tem ", tv_counted(length(acquired), "volume", "volumes"), ", e controle e rótulo formam pares. Pode haver um M0 entre ",
      "eles: diga o que cada volume é em “", basename(path), "”, na coluna volume_type."
    )
  }
  kinds[acquired] <- switch(order,
    deltam = "deltam", controle_rotulo = c("control", "label"), rotulo_controle = c("label", "control")
  )
  if (!is.null(told) && any(kinds != told)) {
    tv_warn("A ordem declarada contradiz “", basename(path), "”. Valeu a declarada.")
  }
  kinds
}

read_context <- function(path, volumes) {
  name <- basename(path)
  kinds <- tv_read_table(path)$volume_type
  known <- c("control", "label", "m0scan", "deltam", "noRF")
  if (is.null(kinds)) tv_fail("“", name, "” não tem a coluna volume_type. Corrija o arquivo e execute de novo.")
  if (length(kinds) != volumes) {
    tv_fail("“", name, "” descreve ", length(kinds), " volumes, e a série tem ", volumes, ". Corrija o arquivo.")
  }
  place <- match(tolower(kinds), tolower(known))
  if (any(tolower(kinds) %in% "cbf")) tv_fail("Segundo “", name, "”, a série já traz o fluxo calculado. Escolha a série original.")
  if (anyNA(place)) {
    tv_fail(
      "“", name, "” chama um volume de “", kinds[is.na(place)][1], "”. Escreva um destes: ", tv_enumeration(known), "."
    )
  }
  kinds <- known[place]
  if ("deltam" %in% kinds && any(c("control", "label") %in% kinds)) {
    tv_fail("“", name, "” mistura volumes subtraídos (deltam) com controle e rótulo. Separe-os em duas séries.")
  }
  kinds
}

# Where M0 comes from, as the parameter names it; NULL when nothing says so.
origin_of_m0 <- function(sidecar, kinds) {
  told <- sidecar$M0Type
  origin <- tv_param("m0_origem")
  if (origin == "sidecar") {
    if (is.null(told)) return(NULL)
    if (identical(told, "Absent")) {
      tv_fail(
        "Segundo o sidecar, esta série não tem M0 (M0Type: Absent). Em “Origem do M0”, escolha um arquivo, um valor ou, se o ",
        "fundo não foi suprimido, a média dos controles."
      )
    }
    origin <- c(Separate = "arquivo", Included = "serie", Estimate = "valor")[told]
    if (is.na(origin)) tv_fail("O sidecar diz M0Type “", told, "”, que o BIDS não conhece. Escolha a “Origem do M0”.")
  }
  within <- identical(told, "Included") || origin == "serie"
  if (within && !is.null(kinds) && !"m0scan" %in% kinds) {
    tv_fail(
      "O M0 está dentro da série, e nada diz em que volume. Marque-o como m0scan no arquivo _aslcontext.tsv ao lado dela."
    )
  }
  if (origin == "media_controle") {
    if (!is.null(kinds) && !"control" %in% kinds) tv_fail("A série não tem volumes de controle. Escolha outra “Origem do M0”.")
    # "$" would also take BackgroundSuppressionNumberPulses.
    if (isTRUE(sidecar[["BackgroundSuppression"]])) {
      tv_fail(
        "O fundo foi suprimido nesta série (BackgroundSuppression), e a média dos controles não serve de M0: o fluxo sairia ",
        "alto demais. Dê um volume M0."
      )
    }
    if (is.null(sidecar[["BackgroundSuppression"]])) {
      tv_warn("Nada diz se o fundo foi suprimido. Se foi, a média dos controles não serve de M0, e o fluxo está alto demais.")
    }
  }
  unname(origin)
}

# The numbers of the formula, by name, each with what it is, its unit and where it came from. Stops with a list of all
# that is missing.
read_constants <- function(sidecar, kinds, origin) {
  type <- labelling_type(sidecar)
  used <- kinds %in% c("control", "label", "deltam")
  pulsed <- identical(type$value, "PASL")
  constants <- list(
    type = type,
    delay = constant(
      if (pulsed) "Tempo de inversão (TI)" else "Tempo pós-rotulagem (PLD)", "s", "pld_s", sidecar, "PostLabelingDelay", used
    ),
    duration = if (!pulsed) constant("Duração da rotulagem (τ)", "s", "duracao_rotulo_s", sidecar, "LabelingDuration", used),
    cut = if (pulsed) cut_off(sidecar),
    efficiency = constant("Eficiência da rotulagem (α)", "", "eficiencia", sidecar, "LabelingEfficiency", used),
    blood = list(label = "T1 do sangue arterial (T1b)", unit = "s", value = tv_param("t1_sangue_s"), source = "parâmetro"),
    lambda = list(label = "Coeficiente de partição (λ)", unit = "mL/g", value = tv_param("lambda"), source = "parâmetro")
  )
  constants <- Filter(Negate(is.null), constants)
  consensus <- c(PCASL = 0.85, PASL = 0.98)
  if (is.null(constants$efficiency$value) && isTRUE(type$value %in% names(consensus))) {
    constants$efficiency[c("value", "source")] <- list(consensus[[type$value]], "consenso de 2015")
  }

  missing <- Filter(function(one) is.null(one$value), constants)
  # Without the type nobody can say whether the efficiency is needed.
  if (is.null(type$value)) missing$efficiency <- NULL
  missing <- vapply(missing, function(one) paste0(one$label, " [", one$field, "]"), "")
  if (is.null(kinds)) missing <- c("o que cada volume é [_aslcontext.tsv]", missing)
  if (is.null(origin)) missing <- c(missing, "Origem do M0 [M0Type]")
  if (length(missing)) {
    tv_fail(
      if (is.null(sidecar)) "A série não tem um arquivo JSON ao lado. ", "Para calcular o fluxo falta saber: ",
      paste(missing, collapse = "; "), ". Declare nos parâmetros ou complete os arquivos ao lado da série."
    )
  }
  check_field_strength(sidecar)
  if ("deltam" %in% kinds && tv_param("escala_deltam") == 0) {
    tv_fail(
      "A série vem subtraída, e falta saber por quanto o aparelho multiplicou a diferença. Preencha “Fator já aplicado ao ΔM”; ",
      "se não houve fator, escreva 1."
    )
  }
  constants
}

labelling_type <- function(sidecar) {
  type <- list(label = "Tipo de rotulagem", unit = "", field = "ArterialSpinLabelingType")
  read <- toupper(sidecar[[type$field]])
  if (length(read) && !read %in% c("CASL", "PCASL", "PASL")) {
    tv_fail("O sidecar diz o tipo de rotulagem “", read, "”. Este cartão conhece CASL, PCASL e PASL.")
  }
  declared <- toupper(tv_param("tipo_rotulagem"))
  if (declared == "SIDECAR") return(c(type, if (length(read)) list(value = read, source = paste0("sidecar, ", type$field))))
  if (length(read) && read != declared) {
    tv_fail("Você declarou ", declared, ", e o sidecar diz ", read, ". Confira o protocolo e corrija um dos dois.")
  }
  c(type, list(value = declared, source = "declarado, não lido"))
}

# A number from its parameter, where 0 is for none, or from the sidecar, which may hold one for each volume.
constant <- function(label, unit, parameter, sidecar, field, used) {
  found <- list(label = label, unit = unit, field = field)
  read <- tv_sidecar_numbers(sidecar, field)
  if (length(read) == length(used) && any(used)) read <- read[used]
  read <- if (length(read)) unique(round(read, 6))
  if (length(read) > 1) {
    tv_fail(
      "A série tem vários valores de ", field, " (", paste(tv_listed(tv_number(read), 6)), "), e esta fórmula vale para um só. ",
      "Separe os volumes de cada valor em uma série."
    )
  }
  if (unit == "s" && any(read > 10)) {
    tv_fail("O sidecar diz ", field, " = ", tv_number(read), ", e o BIDS conta em segundos. Corrija o arquivo.")
  }
  given <- tv_param(parameter)
  if (given > 0) return(c(found, list(value = given, source = "declarado, não lido")))
  c(found, if (length(read) && read > 0) list(value = read, source = paste0("sidecar, ", field)))
}

cut_off <- function(sidecar) {
  if (isFALSE(sidecar$BolusCutOffFlag)) {
    tv_fail("O sidecar diz que o bolus não foi cortado (BolusCutOffFlag). Sem o corte, um só tempo de inversão não dá o fluxo.")
  }
  # Q2TIPS cuts more than once, and the first time counts.
  sidecar$BolusCutOffDelayTime <- tv_sidecar_numbers(sidecar, "BolusCutOffDelayTime")[1]
  constant("Tempo de corte do bolus (TI1)", "s", "ti1_s", sidecar, "BolusCutOffDelayTime", TRUE)
}

check_field_strength <- function(sidecar) {
  field <- tv_sidecar_numbers(sidecar, "MagneticFieldStrength")
  # Some scanners of 3 T say 2.89.
  if (length(field) && abs(field[1] - 3) > 0.2 && tv_param("t1_sangue_s") == 1.65) {
    tv_fail(
      "O exame foi feito a ", tv_number(field[1]), " T, e 1,65 s é o T1 do sangue a 3 T. Preencha “T1 do sangue arterial” com o ",
      "valor desse campo."
    )
  }
}

# How much later than the first one each slice was read, for each voxel.
slice_delays <- function(series, sidecar) {
  kind <- sidecar$MRAcquisitionType
  times <- tv_sidecar_numbers(sidecar, "SliceTiming")
  if (identical(kind, "3D")) return(list(seconds = 0, told = "leitura 3-D: todos os cortes no mesmo tempo"))
  if (is.null(times)) {
    tv_warn(
      if (identical(kind, "2D")) "A leitura foi 2-D, e o sidecar não traz" else "Nada diz se a leitura foi 3-D, e não há",
      " os tempos dos cortes (SliceTiming). O cálculo usa o mesmo tempo em todos: se foram lidos um depois do outro, o fluxo dos ",
      "últimos está baixo demais."
    )
    return(list(seconds = 0, told = "sem tempos dos cortes: o mesmo em todos"))
  }
  direction <- if (is.null(sidecar$SliceEncodingDirection)) "k" else sidecar$SliceEncodingDirection
  axis <- match(substr(direction, 1, 1), c("i", "j", "k"))
  if (is.na(axis) || length(times) != series$dim[axis]) {
    tv_fail(
      "O sidecar traz os tempos de ", length(times), " cortes (SliceTiming), e a série tem ", series$dim[if (is.na(axis)) 3 else axis],
      ". Corrija o arquivo."
    )
  }
  if (grepl("-$", direction)) times <- rev(times)
  times <- times - min(times)
  list(
    seconds = times[slice.index(array(0, series$dim), axis)],
    told = paste0("até ", tv_number(max(times)), " s depois do primeiro corte (sidecar, SliceTiming)")
  )
}

# M0 as a number for each voxel, or one for all.
read_m0 <- function(origin, series, data, kinds, sidecar) {
  if (origin == "valor") return(typed_m0(sidecar))
  if (origin == "arquivo") return(m0_from_file(series))
  chosen <- kinds == if (origin == "serie") "m0scan" else "control"
  time <- tv_sidecar_numbers(sidecar, "RepetitionTimePreparation")
  if (length(time) == length(kinds)) time <- time[chosen]
  if (length(time) && min(time) < 5) {
    tv_warn(
      "O M0 vem da própria série, com TR de ", tv_number(min(time)), " s. Abaixo de 5 s o sinal não se recupera por inteiro, e o ",
      "fluxo sai um pouco alto. Um M0 em arquivo próprio é corrigido."
    )
  }
  list(
    values = rowMeans(data[, chosen, drop = FALSE]),
    source = if (origin == "serie") "volumes m0scan da série" else "média dos controles (aproximação)"
  )
}

typed_m0 <- function(sidecar) {
  value <- if (tv_param("m0_origem") == "sidecar") tv_sidecar_numbers(sidecar, "M0Estimate")
  source <- if (is.null(value)) "declarado, não lido" else "sidecar, M0Estimate"
  if (is.null(value)) value <- tv_param("m0_valor")
  if (is.null(value) || value[1] <= 0) tv_fail("Preencha “Valor do M0” com um número maior que 0.")
  list(values = value[1], source = source)
}

m0_from_file <- function(series) {
  path <- tv_param_path("arquivo_m0")
  if (is.null(path) && length(tv_files()) < 2) {
    tv_fail("Falta o volume M0. Escolha-o como segundo arquivo, depois da série.")
  }
  m0 <- tv_read_volume(if (is.null(path)) tv_file(2) else path)
  tv_same_grid(list(series, m0))
  sidecar <- tv_sidecar(m0$path)
  time <- tv_sidecar_numbers(sidecar, "RepetitionTimePreparation")
  if (is.null(time)) time <- tv_sidecar_numbers(sidecar, "RepetitionTime")
  if (is.null(time)) {
    tv_fail(
      "Falta o TR do M0, que diz se o sinal teve tempo de se recuperar. Ponha ao lado de “", basename(m0$path), "” um arquivo ",
      "JSON de mesmo nome com o TR em segundos, como {\"RepetitionTimePreparation\": 6}."
    )
  }
  time <- min(time)
  recovered <- if (time < 5) 1 - exp(-time / tv_param("t1_tecido_s")) else 1
  list(values = as.vector(m0$data) / recovered, source = paste0(
    basename(m0$path), ", TR ", tv_number(time), " s: ",
    if (time < 5) paste("dividido por", tv_number(recovered, 4)) else "sem correção"
  ))
}

# Where a flow can be told. In air the signal and M0 are noise, and their ratio is anything.
known_voxels <- function(difference, m0) {
  positive <- is.finite(m0) & m0 > 0
  if (!any(positive)) tv_fail("O M0 não tem nenhum valor acima de 0. Confira se é o arquivo certo.")
  least <- if (length(m0) > 1) tv_background_limit(m0[positive]) else 0
  positive & m0 > least & is.finite(rowSums(difference))
}

# Which voxels statistics and plots are about: a mask that was given, else what is bright.
read_mask <- function(series, brightness) {
  path <- tv_param_path("arquivo_mascara")
  if (is.null(path) && length(tv_files()) > 2) path <- tv_file(3)
  if (!is.null(path)) {
    mask <- tv_read_mask(path)
    tv_same_grid(list(series, mask))
    return(as.vector(mask$data))
  }
  if (length(brightness) == 1) {
    tv_warn("Sem máscara e sem uma imagem do encéfalo, as estatísticas incluem o fundo. Dê uma máscara.")
    return(rep(TRUE, prod(series$dim)))
  }
  known <- is.finite(brightness)
  known & brightness > tv_param("limiar_mascara") * tv_describe(brightness[known], 0.98)[["q98"]]
}

# Control minus label for each pair, in the order in which both came.
subtract <- function(data, kinds) {
  if ("deltam" %in% kinds) {
    volume <- which(kinds == "deltam")
    return(list(difference = data[, volume, drop = FALSE] / tv_param("escala_deltam"), volumes = data.frame(Volume = volume)))
  }
  control <- which(kinds == "control")
  label <- which(kinds == "label")
  count <- min(length(control), length(label))
  if (count == 0) tv_fail("A série não tem volumes de controle e de rótulo. Confira _aslcontext.tsv.")
  if (length(control) != length(label)) {
    tv_warn(
      "A série tem ", length(control), " volumes de controle e ", length(label), " de rótulo. Os últimos, sem par, ficaram de fora."
    )
  }
  pair <- seq_len(count)
  list(
    difference = data[, control[pair], drop = FALSE] - data[, label[pair], drop = FALSE],
    volumes = data.frame(Controle = control[pair], Rótulo = label[pair])
  )
}

judge_pairs <- function(pairs, mask) {
  mean <- colMeans(pairs$difference[mask, , drop = FALSE], na.rm = TRUE)
  middle <- stats::median(mean)
  away <- abs(mean - middle)
  spread <- stats::median(away)
  # Pairs that are alike but for rounding have no spread to speak of.
  odd <- away > tv_param("limiar_mad") * spread & away > 1e-6 * abs(middle)
  dropped <- tv_param("descartar_pares_atipicos") & odd
  data.frame(
    Par = seq_along(mean), pairs$volumes, `ΔM médio` = mean, `Distância (MAD)` = if (spread > 0) away / spread else NA,
    Atípico = ifelse(odd, "sim", "não"), Usado = ifelse(dropped, "não", "sim"), check.names = FALSE
  )
}

mean_of <- function(pairs, chosen) rowMeans(pairs$difference[, chosen, drop = FALSE])

warn_of_odd <- function(table, flow, without) {
  odd <- table$Par[table$Atípico == "sim"]
  one <- length(odd) == 1
  # What hardly changes the flow isn't the first thing to know.
  warn <- if (abs(without / flow - 1) > 0.05) tv_warn_first else tv_warn
  warn(
    if (one) "Um par atípico" else paste(length(odd), "pares atípicos"), " de ", nrow(table), if (one) " continua" else " continuam",
    " na média (", tv_listed(odd), "). Sem ", if (one) "ele" else "eles", ", o fluxo médio seria de ", tv_number(without),
    ", e não de ", tv_number(flow), " mL/100 g/min. “Descartar pares atípicos” ", if (one) "o" else "os", " deixa de fora."
  )
}

report <- function(flow, table, series) {
  mean <- mean(flow)
  used <- sum(table$Usado == "sim")
  tv_metric("Fluxo médio na máscara", mean, "mL/100 g/min")
  tv_metric("Fluxo mediano na máscara", stats::median(flow), "mL/100 g/min")
  tv_metric("Desvio-padrão entre voxels", stats::sd(flow), "mL/100 g/min")
  tv_metric("Voxels com fluxo negativo", 100 * mean(flow < 0), "%")
  tv_metric("Volume da máscara", length(flow) * prod(series$spacing) / 1000, "mL")
  tv_metric("Pares usados", used)
  swapped <- "O fluxo médio é negativo: controle e rótulo estão provavelmente trocados. Confira a “Ordem dos volumes”."
  if (mean < 0) tv_warn(swapped)
  tv_text("Resultado", paste0(
    if (mean < 0) paste0(swapped, " "),
    "O fluxo médio na máscara é de ", tv_number(mean), " mL/100 g/min (mediana ", tv_number(stats::median(flow)), "), da média de ",
    tv_counted(used, "par", "pares"), if (used < nrow(table)) paste0("; ", nrow(table) - used, " ficaram de fora por serem atípicos"),
    ". A substância branca tem muito menos fluxo que a cinzenta: se está na máscara, baixa a média."
  ))
}

draw_pairs <- function(table) {
  graphics::par(mar = c(4.4, 4.6, 0.6, 1.2))
  tv_frame(c(1, nrow(table)), range(table$`ΔM médio`, 0, na.rm = TRUE), "Par", "ΔM médio")
  used <- table$Usado == "sim"
  graphics::lines(table$Par, table$`ΔM médio`, col = tv_palette(1))
  graphics::points(table$Par, table$`ΔM médio`, pch = ifelse(used, 16, 4), col = tv_palette(2)[ifelse(used, 1, 2)])
}

record <- function(constants, m0, delays, sidecar, table) {
  rows <- lapply(constants, function(one) {
    value <- if (is.character(one$value)) one$value else tv_number(one$value, 6)
    data.frame(Grandeza = one$label, Valor = value, Unidade = one$unit, Origem = one$source)
  })
  pulsed <- constants$type$value == "PASL"
  suppressed <- sidecar[["BackgroundSuppression"]]
  more <- data.frame(
    Grandeza = c("M0", "Tempo dos cortes", "Supressão do fundo", "Pares descartados", "Fórmula"),
    Valor = c(
      if (length(m0$values) == 1) tv_number(m0$values, 6) else "um por voxel", delays$told,
      if (is.null(suppressed)) "não se sabe" else if (isTRUE(suppressed)) "sim" else "não",
      paste(sum(table$Usado == "não"), "de", nrow(table)),
      if (pulsed) "6000·λ·ΔM·e^(TI/T1b) / (2·α·TI1·M0)" else "6000·λ·ΔM·e^(PLD/T1b) / (2·α·T1b·M0·(1 − e^(−τ/T1b)))"
    ),
    Unidade = c("unidades do aparelho", "", "", "", "mL/100 g/min"),
    Origem = c(
      m0$source, "", if (!isFALSE(suppressed)) "ponto em aberto: os pulsos de supressão baixam a eficiência, e isso não foi corrigido" else "sidecar",
      "", "Alsop et al. (2015)"
    )
  )
  do.call(rbind, c(unname(rows), list(more)))
}

tv_run(analysis())
