#' id: eeg-higiene
#' title: Higiene de M/EEG: filtragem declarada, rerreferenciamento e reposição de canal
#' summary: Faz o pré-processamento de M/EEG: filtra o registro (passa-banda e notch) com um filtro
#'   inteiramente declarado e medido, interpola os canais marcados como ruins e muda a referência,
#'   nesta ordem, e grava o sinal preparado.
#' description: O cartão não julga canais: junte ao registro a tabela do cartão “Qualidade do sinal de EEG”, ou escreva os nomes. Um canal ruim dentro da referência média espalharia o seu ruído por todos, e por isso a reposição vem antes dela.
#' Só canais de sinal cerebral são repostos e mudam de referência. Os de olhos, coração e músculo passam pelo mesmo filtro; marcadores e os demais ficam como estão.
#' category: preparacao
#' inputs: eeg, json, table | 1 | 2 | Registro contínuo (EDF, BDF, BrainVision .vhdr, sinal.json ou
#'   tabela com um canal por coluna) e, se houver, a tabela por canal do cartão de qualidade do
#'   sinal
#' param: preparo | Preparo | select | personalizado | options=personalizado:Personalizado: valem
#'   os campos abaixo, espectro_repouso:Espectro em repouso: 0,5 a 45 Hz, erp_tardio:Potencial
#'   evocado com componentes tardios: passa-alta de 0,1 Hz, ica_iclabel:ICA com rotulagem
#'   automática: 1 a 100 Hz e referência média, help=Um preparo pronto substitui os cortes e, para
#'   a ICA, também a referência escolhidos abaixo, e fica escrito no resultado.
#' param: passa_alta_hz | Passa-alta (Hz) | number | 0.5 | min=0, step=0.1, help=Borda da banda que passa:
#'   tira derivas mais lentas que isto. 0 não aplica. Use 0,1 Hz para componentes tardios do
#'   potencial evocado e 1 Hz para ICA.
#' param: passa_baixa_hz | Passa-baixa (Hz) | number | 45 | min=0, step=1, help=Borda da banda que passa:
#'   tira o que é mais rápido. 0 não aplica. Precisa ficar abaixo da metade da taxa de amostragem.
#' param: notch_hz | Notch da rede elétrica | select | nenhum | options=nenhum:Nenhum, 50:50 Hz,
#'   60:60 Hz, help=Tira o zumbido da rede, não a sua causa: um eletrodo mal apoiado continua mal
#'   apoiado. Só é preciso quando o passa-baixa deixa passar essa frequência.
#' param: notch_harmonicos | Múltiplos da rede rejeitados | integer | 1 | min=1, max=20,
#'   help=Contando a própria frequência da rede; só os que ficam abaixo da metade da taxa de
#'   amostragem.
#' param: notch_largura_hz | Largura do notch (Hz) | number | 2 | min=0.1, max=20, step=0.1,
#'   help=Entre os dois lados em que a rejeição é de 3 dB.
#' param: interpolar | Canais a repor | select | marcados | options=marcados:Os marcados pelo
#'   cartão de qualidade, lista:Só os da lista abaixo, marcados_e_lista:Os marcados e os da lista, nenhum:Nenhum,
#'   help=Um canal reposto é calculado a partir dos outros por splines esféricas: completa o mapa,
#'   mas não traz informação nova. Sem a tabela de qualidade, o cartão avisa e não repõe os
#'   marcados.
#' param: canais_ruins | Lista de canais ruins | string |  | help=Separados por vírgula, como “T7,
#'   O2”: repostos por decisão sua, diga o que disser a tabela de qualidade.
#' param: classes_marcadas | Marcas que contam como canal ruim | select | graves |
#'   options=graves:Só as graves, graves_e_atencao:As graves e as de atenção, help=Graves são os
#'   canais parados, saturados, muito fora da faixa de amplitude ou sem correlação com os outros.
#' param: referencia | Referência | select | auto | options=auto:A média, a partir de 12 eletrodos;
#'   com menos, a do registro, manter:Manter a do registro, media:Média dos canais, mastoides:Mastoides
#'   ligadas, vertice:Vértice, bipolar:Pares bipolares, laplaciano_hjorth:Laplaciano de Hjorth, dos
#'   vizinhos mais próximos, laplaciano_esferico:Densidade de corrente por splines esféricas,
#'   help=A nova referência dos canais de sinal cerebral. A média de poucos eletrodos tira de cada
#'   um parte do seu próprio sinal, como as ondas lentas do sono. Os dois laplacianos estimam a
#'   densidade de corrente na superfície e não dependem da referência.
#' param: canais_referencia | Canais da referência | string |  | help=Para mastoides e vértice,
#'   separados por vírgula. Vazio procura M1 e M2 (ou A1 e A2) para as mastoides e Cz para o
#'   vértice.
#' param: base_da_referencia | Canais que entram na média | select | bons | options=bons:Só os
#'   íntegros, sem os marcados nem os repostos, todos:Todos, para reproduzir trabalhos mais
#'   antigos, help=Um canal ruim dentro da média espalha o seu ruído por todos os outros.
#' param: pares_bipolares | Pares bipolares | string |  | help=Como “Fp1-F7, F7-T7”: vírgula entre
#'   os pares, hífen dentro deles. Vazio usa a montagem longitudinal clássica, de 18 derivações.
#' param: hjorth_vizinhos | Vizinhos do laplaciano de Hjorth | integer | 4 | min=1, max=12, help=De
#'   quantos eletrodos próximos a média é subtraída de cada canal; 4 é o clássico no sistema 10-20.
#' param: montagem | Posição dos eletrodos | select | arquivo | options=arquivo:A do arquivo; o
#'   sistema 10-20 preenche o que falta, padrao_1020:Sempre a do sistema 10-20, help=Para repor
#'   canais e para os laplacianos. O resultado diz, canal por canal, se a posição veio do arquivo
#'   ou foi suposta pelo nome.
#' param: tipo_filtro | Tipo de filtro | select | fir | options=fir:FIR com janela, butterworth:Butterworth, nenhum:Não
#'   filtrar, help=O FIR tem fase exatamente linear. O Butterworth é recursivo; aplicado nos dois
#'   sentidos, não desloca nada, e a resposta fica ao quadrado.
#' param: fase | Fase | select | zero | options=zero:Zero, causal:Causal, help=Zero não desloca
#'   nada no tempo. O causal só usa o passado e atrasa o sinal; o atraso fica escrito no resultado.
#' param: janela_fir | Janela do FIR | select | hamming | options=hamming:Hamming, hann:Hann, blackman:Blackman,
#'   help=A de Blackman atenua mais e precisa de um filtro cerca de metade mais longo.
#' param: largura_transicao_hz | Largura da transição do FIR (Hz) | number | 0 | min=0, step=0.1,
#'   help=Distância entre a borda que passa e a que já não passa. 0 usa a regra automática: um
#'   quarto do corte, no mínimo 2 Hz, sem passar de 0 Hz nem da metade da taxa de amostragem.
#' param: ordem_butterworth | Ordem do Butterworth | integer | 4 | min=1, max=10, help=Polos do
#'   passa-alta e, à parte, do passa-baixa.
#' param: ordem_spline | Rigidez da spline esférica | integer | 4 | min=2, max=8, help=Ordem m da
#'   série de Legendre; 4 é o valor usual, e valores maiores dão superfícies mais rígidas.
#' param: salvar_sinal | Gravar o sinal preparado | boolean | true | help=Como sinal.json, que os
#'   outros cartões de M/EEG leem, e também em CSV quando o tamanho permite.
#' param: duracao_maxima_s | Duração processada (s) | number | 0 | min=0, help=Desde o começo do
#'   registro; 0 processa tudo.
#' param: taxa_amostragem | Taxa de amostragem (Hz) | number | 0 | min=0, help=0 usa a do próprio
#'   registro. Necessária para uma tabela sem coluna do tempo.
#' param: coluna_tempo | Coluna do tempo | column |  | help=Só para tabelas, em segundos. Fica fora
#'   da análise e serve para conferir a taxa de amostragem.
#' tags: eeg, meg, ieeg, sinais, filtro, referência, interpolação, preparo
#' estimatedTime: poucos segundos
#' tempoLimiteMin: 120
#' references: Perrin F, Pernier J, Bertrand O, Echallier JF. Spherical splines for scalp potential and current density mapping. Electroencephalogr Clin Neurophysiol. 1989;72(2):184-187.
#' references: Hjorth B. An on-line transformation of EEG scalp potentials into orthogonal source derivations. Electroencephalogr Clin Neurophysiol. 1975;39(5):526-530.
#' references: Widmann A, Schröger E, Maess B. Digital filter design for electrophysiological data: a practical approach. J Neurosci Methods. 2015;250:34-46.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  inputs <- sort_inputs(tv_files())
  recording <- tv_chosen_signal(inputs$recording, used = tv_is_electrode)
  recording <- tv_first_seconds(recording, tv_param("duracao_maxima_s"))
  plan <- plan_of(recording$rate)
  if (!is.null(plan$design)) tv_check_filter(recording, plan$design)
  channels <- recording$channels
  kind <- tv_types_of(channels)
  electrode <- kind %in% c("EEG", "SEEG", "ECOG")
  single <- electrode
  single[electrode] <- !tv_is_pair(channels$label[electrode])
  # Some programs declare every channel of a night as EEG. The name of an electrode has a number or ends in z.
  named <- single & grepl("[0-9]|z\\b", channels$label, ignore.case = TRUE)
  plan$reference <- reference_for(plan$reference, sum(named), channels$label[electrode & !single])
  bad <- bad_channels(inputs$quality, recording, electrode)
  head <- tv_head(channels, tv_param("montagem") == "padrao_1020")
  head$places[!single, ] <- NA

  # In this order: a bad channel must not reach the reference, nor a drift the splines.
  filtered <- filter_channels(recording, plan$design, tv_is_electrode(channels))
  repaired <- repair(channels, electrode, bad, head)
  left <- bad & !channels$label %in% repaired$replaced
  referenced <- reference(plan$reference, channels, single, bad & single, left & single, head)
  prepared <- mix(recording, filtered, referenced$weights %*% repaired$weights, referenced$channels)

  tv_progress(65, "Conferindo o resultado")
  measured <- !is.na(match(prepared$channels$label, referenced$changed)) | tv_types_of(prepared$channels) == "EEG"
  rank <- if (any(measured)) rank_of(prepared, measured) else NA
  before <- recording$preprocessamento
  prepared$preprocessamento <- list(
    canaisRepostos = unique(c(before$canaisRepostos, repaired$replaced)), postoNumericoDepois = rank,
    referencia = if (plan$reference == "manter") before$referencia else list(tipo = plan$reference),
    filtro = plan$record
  )

  tv_metric("Canais repostos", length(repaired$replaced), description = if (length(repaired$replaced)) tv_listed(repaired$replaced))
  tv_metric("Referência", REFERENCES[[plan$reference]])
  if (!is.na(rank)) {
    tv_metric(
      "Posto do sinal", rank, description = paste0("de ", sum(measured), " canais: peça no máximo tantos componentes à ICA")
    )
  }
  tv_text("Resultado", report(plan, recording, repaired, referenced, rank))
  if (!is.null(plan$design)) tv_text("Ficha do filtro", plan$sheet)

  if (!is.null(plan$design)) draw_response(plan)
  draw_change(recording, prepared, electrode)
  tv_table("Canais", data.frame(
    Canal = channels$label, Tipo = kind, Filtrado = ifelse(filtered$which, "sim", "não"),
    Estado = ifelse(channels$label %in% repaired$replaced, "reposto", ifelse(bad, "ruim, não reposto", "íntegro")),
    `Posição` = ifelse(electrode, c(arquivo = "do arquivo", nome = "suposta pelo nome")[head$source], NA),
    `x (mm)` = round(head$places[, 1], 1), `y (mm)` = round(head$places[, 2], 1), `z (mm)` = round(head$places[, 3], 1),
    `Na referência` = ifelse(channels$label %in% referenced$base, "sim", "não"), check.names = FALSE
  ), "As posições contam do centro da esfera que melhor acompanha os eletrodos: direita, frente, alto.")
  if (!is.null(plan$design)) write_design(plan)
  if (tv_param("salvar_sinal")) tv_save_signal("Sinal preparado", prepared)
}

REFERENCES <- c(
  manter = "a do registro", media = "média dos canais", mastoides = "mastoides ligadas", vertice = "vértice",
  bipolar = "pares bipolares", laplaciano_hjorth = "laplaciano de Hjorth",
  laplaciano_esferico = "densidade de corrente"
)

# The quality table may come first or second.
sort_inputs <- function(paths) {
  if (length(paths) < 2) return(list(recording = tv_file()))
  tables <- lapply(paths, function(path) {
    if (tolower(tools::file_ext(path)) %in% c("csv", "tsv", "txt")) tv_read_table(path)
  })
  quality <- vapply(tables, function(table) all(c("canal", "classe") %in% names(table)), NA)
  if (sum(quality) != 1) {
    tv_fail(
      "Um dos dois arquivos precisa ser a tabela “Qualidade por canal”, com as colunas “canal” e “classe”, e o outro o ",
      "registro. Troque os arquivos e execute de novo."
    )
  }
  list(recording = paths[!quality], quality = tables[[which(quality)]])
}

# What the parameters and the preset ask for: the design of the filter with its sheet, and the reference.
plan_of <- function(rate) {
  preset <- tv_param("preparo")
  low <- tv_param("passa_alta_hz")
  high <- tv_param("passa_baixa_hz")
  reference <- tv_param("referencia")
  if (preset == "espectro_repouso") low <- 0.5
  if (preset == "espectro_repouso") high <- 45
  if (preset == "erp_tardio") low <- 0.1
  if (preset == "ica_iclabel") {
    low <- 1
    high <- 100
    reference <- "media"
  }
  if (preset != "personalizado" && high >= rate / 2) {
    tv_warn(
      "O preparo pede um passa-baixa de ", tv_number(high), " Hz, mas com ", tv_number(rate, 6), " amostras por segundo o ",
      "registro só alcança ", tv_number(rate / 2, 6), " Hz. Ele não foi aplicado."
    )
    high <- 0
  }
  plan <- list(reference = reference, preset = preset, rate = rate)
  type <- tv_param("tipo_filtro")
  hum <- tv_param("notch_hz")
  if (type == "nenhum") {
    if (hum != "nenhum") tv_warn("Sem filtragem, o notch da rede também não foi aplicado.")
    return(plan)
  }
  notch <- if (hum != "nenhum") as.numeric(hum) * seq_len(tv_param("notch_harmonicos"))
  notch <- notch[notch < rate / 2]
  if (length(notch) == 0) notch <- NULL
  low <- if (low > 0) low
  high <- if (high > 0) high
  if (is.null(c(low, high, notch))) return(plan)
  width <- tv_param("largura_transicao_hz")
  plan$design <- tv_design_filter(
    rate, low, high, notch, type, tv_param("janela_fir"), if (width > 0) width, tv_param("ordem_butterworth"),
    tv_param("notch_largura_hz"), tv_param("fase") == "causal"
  )
  plan$response <- tv_filter_response(plan$design)
  plan$record <- list(
    tipo = type, fase = tv_param("fase"), passaAltaHz = low, passaBaixaHz = high, notchHz = if (length(notch)) I(notch)
  )
  plan$record <- Filter(Negate(is.null), plan$record)
  plan$short <- tv_enumeration(c(
    if (!is.null(low)) paste0("passa-alta de ", tv_number(low), " Hz"),
    if (!is.null(high)) paste0("passa-baixa de ", tv_number(high), " Hz"),
    if (!is.null(notch)) paste0("notch em ", tv_enumeration(tv_number(notch, 4)), " Hz")
  ))
  plan$sheet <- describe_filter(plan, low, high, notch, type)
  plan
}

describe_filter <- function(plan, low, high, notch, type) {
  design <- plan$design
  response <- plan$response
  gain <- function(frequency) stats::approx(response$frequency, response$gain, frequency)$y
  decibels <- function(frequency) paste0(tv_number(round(gain(frequency), 2)), " dB em ", tv_number(frequency, 4), " Hz")
  reaches <- function(level, from, to) {
    inside <- response$frequency >= from & response$frequency <= to
    near <- which.min(abs(response$gain[inside] - level))
    tv_number(response$frequency[inside][near], 3)
  }
  edges <- design$edges
  stops <- edges$frequency + edges$sign * edges$width / 2
  window <- c(hamming = "Hamming", hann = "Hann", blackman = "Blackman")[[tv_param("janela_fir")]]
  middle <- if (is.null(c(low, high))) 1 else sqrt(max(low, 0.1) * min(high, plan$rate / 2))
  c(
    if (type == "fir" && nrow(edges)) {
      paste0(
        "FIR com janela de ", window, ", ", length(design$kernel), " coeficientes (",
        tv_number(length(design$kernel) / plan$rate), " s) a ", tv_number(plan$rate, 6), " Hz."
      )
    } else if (nrow(edges)) {
      paste0(
        "Butterworth de ordem ", tv_param("ordem_butterworth"), " em cada borda, em seções de segunda ordem",
        if (!design$causal) ", aplicado nos dois sentidos: a resposta medida é a efetiva, ao quadrado", "."
      )
    },
    if (!is.null(low)) {
      paste0(
        "Passa-alta: ", decibels(low), if (type == "fir") paste0(" e já não passa em ", tv_number(stops[edges$sign < 0]), " Hz"),
        "; −6 dB em ", reaches(-6.02, 0, max(low * 1.5, 0.1)), " Hz."
      )
    },
    if (!is.null(high)) {
      paste0(
        "Passa-baixa: ", decibels(high), if (type == "fir") paste0(" e já não passa em ", tv_number(stops[edges$sign > 0], 4), " Hz"),
        "; −6 dB em ", reaches(-6.02, high * 0.7, plan$rate / 2), " Hz."
      )
    },
    if (length(notch)) {
      paste0(
        "Notch em ", tv_enumeration(tv_number(notch, 4)), " Hz, com ", tv_number(tv_param("notch_largura_hz")),
        " Hz de largura a −3 dB. Ele tira o zumbido, não a sua causa."
      )
    },
    if (design$causal) {
      paste0(
        "Fase causal: o sinal sai atrasado; em ", tv_number(middle), " Hz, ",
        tv_number(1000 * stats::approx(response$frequency, response$delay, middle)$y, 4), " ms."
      )
    } else {
      "Fase zero: nada se desloca no tempo."
    }
  )
}

# The reference that so many electrodes can have, beside channels that are pairs of them, from which theirs has gone.
reference_for <- function(asked, electrodes, pairs) {
  if (asked == "manter") return(asked)
  as_they_are <- paste0("Já são diferenças entre dois eletrodos, e ficaram como são: ", tv_listed(pairs, 5), ". ")
  if (length(pairs) && electrodes < 2) {
    tv_warn_first(as_they_are, "Neles não há referência a mudar.")
    return("manter")
  }
  few <- electrodes < ENOUGH_ELECTRODES
  count <- tv_counted(electrodes, "eletrodo", "eletrodos")
  if (asked == "auto" && few) {
    if (electrodes > 0) {
      tv_warn_first(
        "Ficou a referência do registro, que tem ", count, if (length(pairs)) " fora dos pares", ": com menos de ", ENOUGH_ELECTRODES, ", a média tiraria de cada um ",
        "parte do seu próprio sinal."
      )
    }
    return("manter")
  }
  if (length(pairs)) tv_warn_first(as_they_are, "A nova referência vale só para os outros canais.")
  if (asked == "media" && few) {
    tv_warn_first(
      "A referência é a média de só ", count, ": ela tira de cada um parte do seu próprio sinal, que aparece invertida nos outros.",
      # That preset always takes the mean.
      if (tv_param("preparo") != "ica_iclabel") {
        " Para medir amplitudes, como as das ondas lentas do sono, escolha “Manter a do registro”."
      }
    )
  }
  if (asked == "auto") "media" else asked
}

ENOUGH_ELECTRODES <- 12

# Which channels are bad, by the table and by the list.
bad_channels <- function(quality, recording, electrode) {
  channels <- recording$channels
  bad <- rep(FALSE, nrow(channels))
  wanted <- tv_param("interpolar")
  list <- tv_param("canais_ruins")
  if (wanted %in% c("marcados", "marcados_e_lista") && is.null(quality)) {
    tv_warn(
      "Nenhum canal marcado foi reposto, porque a tabela do cartão de qualidade não veio junto. Escolha-a como segundo ",
      "arquivo, ou escreva os canais na lista."
    )
  }
  # Flagged channels stay out of the reference, also when nobody wants them replaced.
  if (!is.null(quality)) {
    classes <- if (tv_param("classes_marcadas") == "graves") "grave" else c("grave", "atencao")
    flagged <- as.character(quality$canal[quality$classe %in% classes])
    found <- match(flagged, channels$label)
    if (anyNA(match(quality$canal, channels$label))) {
      tv_fail("A tabela de qualidade é de outro registro: os canais não são os mesmos. Escolha a tabela deste registro.")
    }
    bad[found] <- TRUE
  }
  if (wanted %in% c("lista", "marcados_e_lista") && !is.null(list)) bad[tv_unwanted_channels(list, recording)] <- TRUE
  if (wanted == "lista" && is.null(list)) tv_warn("A lista de canais ruins está vazia, e nenhum canal foi reposto.")
  if (wanted %in% c("marcados", "nenhum") && !is.null(list)) {
    tv_warn("A lista de canais ruins não foi usada, porque “Canais a repor” não a inclui.")
  }
  bad & electrode
}

# Filters the channels into a file, some at a time, and gives a read() of all of them.
filter_channels <- function(recording, design, filtered) {
  if (is.null(design)) return(list(read = recording$read, columns = recording$channels$column, which = filtered & FALSE))
  samples <- recording$samples
  edges <- tv_pause_edges(recording)
  if (samples < 3 * length(design$kernel)) {
    tv_warn("O registro é curto para este filtro: o começo e o fim pesam no resultado.")
  }
  path <- tempfile("filtrado-")
  count <- nrow(recording$channels)
  gaps <- numeric(count)
  tv_write_file(path, function(put) {
    for (some in tv_channel_groups(count, samples)) {
      tv_progress(60 * (some[1] - 1) / count, "Filtrando")
      data <- recording$read(recording$channels$column[some], 0, samples)
      own <- filtered[some]
      missing <- !is.finite(data) & rep(own, each = samples)
      for (i in which(colSums(missing) > 0)) {
        gaps[some[i]] <<- sum(missing[, i])
        data[, i] <- tv_fill_gaps(data[, i])
      }
      if (any(own)) data[, own] <- tv_apply_filter(design, data[, own, drop = FALSE], edges)
      put(as.vector(data), 8)
    }
  })
  if (any(gaps > 0)) {
    labels <- recording$channels$label
    mostly <- gaps > samples / 10
    tv_warn(
      "Faltavam ", sum(gaps), " valores em ", tv_listed(labels[gaps > 0]), "; foram ligados em linha reta antes de filtrar.",
      if (any(mostly)) paste0(" Onde falta boa parte do registro, reponha o canal ou deixe-o de fora: ", tv_listed(labels[mostly]), ".")
    )
  }
  piece <- data.frame(path = path, at = 0, type = "float64", samples = samples, stride = 8 * samples)
  list(read = tv_read_pieces(piece, rep(1, count), "little"), columns = seq_len(count), which = filtered)
}

# How each channel is made of the others once the bad ones are replaced.
repair <- function(channels, electrode, bad, head) {
  weights <- diag(nrow(channels))
  known <- !is.na(head$places[, 1])
  if (tv_param("interpolar") == "nenhum") bad[] <- FALSE
  replaced <- which(bad & known)
  if (any(bad & !known)) {
    tv_warn(
      "Não sei onde ficam ", tv_enumeration(channels$label[bad & !known]), ", e por isso não foram repostos: o arquivo não ",
      "traz a posição, e o nome não é do sistema 10-20."
    )
  }
  if (length(replaced)) {
    good <- which(electrode & known & !bad)
    if (length(good) < 4) {
      tv_fail("Só ", length(good), " canais íntegros têm posição conhecida, e repor os outros a partir deles seria invenção. Em “Canais a repor”, escolha “Nenhum”.")
    }
    weights[replaced, ] <- 0
    weights[replaced, good] <- tv_spline_weights(
      head$places[good, , drop = FALSE], head$places[replaced, , drop = FALSE], tv_param("ordem_spline")
    )
  }
  list(weights = weights, replaced = channels$label[replaced])
}

# The channels of the new reference, how they are made of the old ones, and which the reference is made of.
reference <- function(kind, channels, electrode, bad, left, head) {
  weights <- diag(nrow(channels))
  changed <- which(electrode)
  base <- integer(0)
  if (kind != "manter" && length(changed) < 2) {
    tv_fail("O registro não tem dois canais de EEG para mudar a referência. Escolha “Manter a do registro”.")
  }
  if (kind == "media") {
    base <- if (tv_param("base_da_referencia") == "todos") changed else setdiff(changed, which(bad))
    if (length(base) < 2) tv_fail("Sobram menos de dois canais íntegros para a referência média.")
  }
  if (kind %in% c("mastoides", "vertice")) {
    base <- reference_electrodes(kind, channels)
    if (any(bad[base])) {
      tv_warn("A referência usa um canal marcado como ruim: ", tv_enumeration(channels$label[base[bad[base]]]), ".")
    }
  }
  if (length(base)) weights[changed, base] <- weights[changed, base] - 1 / length(base)
  if (kind == "bipolar") return(bipolar(channels, electrode))
  if (startsWith(kind, "laplaciano")) {
    known <- which(electrode & !is.na(head$places[, 1]) & !left)
    if (length(known) < 5) tv_fail("O laplaciano precisa de pelo menos cinco canais bons com posição conhecida.")
    lost <- setdiff(changed, known)
    if (length(lost)) tv_warn("Ficaram de fora, por serem ruins ou sem posição conhecida: ", tv_enumeration(channels$label[lost]), ".")
    places <- head$places[known, ]
    if (kind == "laplaciano_hjorth") {
      distances <- as.matrix(stats::dist(places))
      for (i in seq_along(known)) {
        near <- order(distances[i, ])[-1]
        near <- near[seq_len(min(tv_param("hjorth_vizinhos"), length(near)))]
        weights[known[i], known[near]] <- -1 / length(near)
      }
    } else {
      # From a square millimetre to a square centimetre.
      weights[known, known] <- 100 * tv_current_density(places, head$radius, tv_param("ordem_spline"))
      channels$unit[known] <- paste0(channels$unit[known], "/cm²")
    }
    kept <- setdiff(seq_len(nrow(channels)), lost)
    weights <- weights[kept, , drop = FALSE]
    channels <- channels[kept, ]
    changed <- known
  }
  list(weights = weights, channels = channels, base = head_names(head)[base], changed = head_names(head)[changed])
}

head_names <- function(head) rownames(head$places)

reference_electrodes <- function(kind, channels) {
  chosen <- tv_param("canais_referencia")
  if (!is.null(chosen)) return(tv_listed_channels(chosen, channels$label))
  options <- if (kind == "vertice") list("Cz") else list(c("M1", "M2"), c("A1", "A2"))
  for (names in options) {
    found <- tv_find_channels(names, channels$label)
    if (!anyNA(found)) return(found)
  }
  tv_fail(
    "O registro não tem ", if (kind == "vertice") "o canal Cz" else "os canais M1 e M2, nem A1 e A2",
    ". Escreva os canais da referência, ou escolha outra referência."
  )
}

bipolar <- function(channels, electrode) {
  pairs <- tv_bipolar_pairs(tv_param("pares_bipolares"), channels$label)
  missing <- is.na(pairs$first)
  if (all(missing)) tv_fail("O registro não tem os eletrodos de nenhum dos pares bipolares. Escreva os pares que quer.")
  if (any(missing)) tv_warn("Ficaram de fora, porque falta um eletrodo: ", tv_enumeration(pairs$name[missing]), ".")
  pairs <- pairs[!missing, ]
  others <- which(!electrode)
  weights <- matrix(0, nrow(pairs) + length(others), nrow(channels))
  rows <- seq_len(nrow(pairs))
  weights[cbind(rows, pairs$first)] <- 1
  weights[cbind(rows, pairs$second)] <- -1
  weights[cbind(nrow(pairs) + seq_along(others), others)] <- 1
  made <- channels[c(pairs$first, others), ]
  made$label[rows] <- pairs$name
  # A pair lies at no single place.
  made[rows, c("x", "y", "z")] <- NA
  list(weights = weights, channels = made, base = character(0), changed = pairs$name)
}

# A recording whose channels are sums of the filtered ones.
mix <- function(recording, filtered, weights, channels) {
  channels$column <- seq_len(nrow(channels))
  channels$type <- tv_types_of(channels)
  recording$channels <- channels
  recording$units <- stats::setNames(channels$unit, channels$label)
  recording$types <- stats::setNames(channels$type, channels$label)
  recording$data <- NULL
  recording$read <- function(columns, from, count) {
    data <- matrix(0, count, length(columns))
    used <- which(colSums(weights[columns, , drop = FALSE] != 0) > 0)
    own <- t(weights[columns, used, drop = FALSE])
    for (start in seq(0, max(0, count - 1), by = 5e4)) {
      rows <- min(5e4, count - start)
      data[start + seq_len(rows), ] <- filtered$read(filtered$columns[used], from + start, rows) %*% own
    }
    data
  }
  recording
}

# How many independent signals the channels hold.
rank_of <- function(recording, which) {
  columns <- recording$channels$column[which]
  sums <- 0
  for (start in seq(0, recording$samples - 1, by = 5e4)) {
    part <- recording$read(columns, start, min(5e4, recording$samples - start))
    sums <- sums + crossprod(part)
  }
  tv_independent_signals(sums)
}

report <- function(plan, recording, repaired, referenced, rank) {
  presets <- c(
    espectro_repouso = "espectro em repouso", erp_tardio = "potencial evocado com componentes tardios",
    ica_iclabel = "ICA com rotulagem automática"
  )
  c(
    paste0(
      tv_counted(nrow(recording$channels), "canal", "canais"), ", ", tv_number(recording$samples / recording$rate, 6), " s a ",
      tv_number(recording$rate, 6), " Hz", if (plan$preset != "personalizado") paste0("; preparo “", presets[plan$preset], "”"),
      ". O que foi feito, nesta ordem:"
    ),
    paste0("1. ", if (is.null(plan$design)) "Sem filtro." else paste0("Filtro: ", plan$short, " (veja a ficha).")),
    paste0("2. ", if (length(repaired$replaced)) {
      paste0("Canais repostos por splines esféricas: ", tv_enumeration(repaired$replaced), ".")
    } else {
      "Nenhum canal reposto."
    }),
    paste0(
      "3. Referência: ", REFERENCES[[plan$reference]],
      if (length(referenced$base)) paste0(", de ", paste(referenced$base, collapse = ", ")), "."
    ),
    if (!is.null(plan$design) && length(tv_pause_edges(recording))) {
      "O filtro não passa por cima das pausas: cada parte do registro foi filtrada por si."
    }
  )
}

draw_response <- function(plan) {
  response <- plan$response
  design <- plan$design
  bottom <- -80
  limit <- plan$rate / 2
  first <- max(min(design$slowest, 1) / 10, response$frequency[2])
  shown <- response$frequency >= first
  tv_plot("Resposta medida do filtro", {
    ends <- log10(c(first, limit))
    marks <- c(0.01, 0.02, 0.05, 0.1, 0.2, 0.5, 1, 2, 5, 10, 20, 50, 100, 200, 500, 1000, 2000, 5000)
    marks <- marks[marks >= first & marks <= limit]
    tv_frame(ends, c(bottom, 5), "Frequência (Hz)", "Ganho (dB)", log10(marks), tv_number(marks))
    graphics::lines(log10(response$frequency[shown]), pmax(response$gain[shown], bottom), lwd = 2, col = tv_palette(1))
    graphics::abline(h = -6, lty = 2, col = graphics::par("col.axis"))
    graphics::text(ends[1], -6, "−6 dB", adj = c(0, 1.3), cex = 0.8, col = graphics::par("col.axis"))
  }, "Medida com um impulso, com todas as passagens do filtro.")
}

# The spectrum of the brain's channels before and after, over up to five minutes.
draw_change <- function(recording, prepared, electrode) {
  own <- tv_types_of(prepared$channels) %in% c("EEG", "SEEG", "ECOG")
  stretches <- tv_middle_stretches(recording)
  if (!any(electrode) || max(0, stretches$to - stretches$from) < 4) return(invisible())
  tv_progress(75, "Comparando os espectros")
  spectrum <- function(recording, which) {
    recording$channels <- recording$channels[which, ]
    found <- tv_recording_spectrum(recording, stretches, progress = c(75, 80))
    list(frequency = found$frequency, power = apply(found$power, 1, stats::median, na.rm = TRUE))
  }
  before <- spectrum(recording, electrode)
  after <- spectrum(prepared, own)
  shown <- before$frequency > 0
  decibels <- function(power) 10 * log10(pmax(power[shown], 1e-12 * max(power)))
  curves <- cbind(decibels(before$power), decibels(after$power))
  tv_plot("Espectro antes e depois", {
    bottom <- max(min(curves), max(curves) - 90)
    tv_frame(range(before$frequency[shown]), c(bottom, max(curves) + 3), "Frequência (Hz)", "Potência (dB)")
    graphics::matlines(before$frequency[shown], pmax(curves, bottom), lty = 1, lwd = 1.8, col = tv_palette(5)[c(2, 1)])
    graphics::legend("topright", c("Antes", "Depois"), col = tv_palette(5)[c(2, 1)], lwd = 2, bty = "n")
  }, "Mediana dos canais de EEG, na unidade do sinal ao quadrado por Hz.")
}

# Enough to build the filter again elsewhere.
write_design <- function(plan) {
  design <- plan$design
  response <- plan$response
  tv_table("Resposta do filtro", data.frame(
    `Frequência (Hz)` = response$frequency, `Ganho (dB)` = response$gain,
    `Atraso (ms)` = if (design$causal) 1000 * response$delay else 0, check.names = FALSE
  ))
  if (!is.null(design$kernel)) {
    tv_table("Coeficientes do filtro FIR", data.frame(Coeficiente = design$kernel))
  }
  if (nrow(design$sections)) {
    tv_table("Seções do filtro recursivo", as.data.frame(design$sections), paste(
      "De segunda ordem, com a0 = 1, na ordem em que são aplicadas",
      if (design$causal) "." else "e nos dois sentidos."
    ))
  }
}

tv_run(analysis())
