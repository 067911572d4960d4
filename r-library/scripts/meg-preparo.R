#' id: meg-preparo
#' title: Preparo de MEG: filtro de Maxwell (SSS e tSSS), canais ruins, movimento de cabeça e ruído
#'   de sala vazia
#' summary: Tira do registro de MEG o que vem de fora do capacete, marca os canais ruins, acompanha
#'   a cabeça e mede o ruído da sala, e prova com campos conhecidos que o filtro atenua o que deve.
#' description: O cálculo é do MNE-Python. O filtro precisa da posição e da orientação de cada bobina, e por isso parte do registro como o aparelho o gravou, e não do sinal convertido.
#' Os canais ruins são marcados antes do filtro, que espalharia o seu ruído por todos os outros. O resultado abre com a lista dos sistemas de aquisição e das etapas que foram testadas em cada um.
#' category: preparacao
#' pythonPackages: mne
#' inputs:  | 1 | 2 | Registro de MEG como foi gravado (.fif, pasta .ds, .sqd, .con ou c,rfDC) e,
#'   se houver, o da sala vazia, em segundo lugar
#' param: metodo | Método | select | sss | options=so_medir:Só medir: canais ruins e prova, sem
#'   gravar registro filtrado, sss:SSS: separação espacial, tsss:tSSS: separação espacial e
#'   temporal, help=O SSS separa pelo espaço o campo de dentro e o de fora do capacete. O tSSS tira
#'   também o que os dois têm em comum no tempo, como a interferência de um metal preso ao corpo.
#' param: janela_tsss_s | Janela do tSSS (s) | number | 10 | min=1, max=600, step=1, help=Trecho em
#'   que se procura a parte comum às duas bases. Janelas curtas tiram também sinal lento do
#'   cérebro. Fonte: Taulu & Simola (2006).
#' param: correlacao_tsss | Correlação do tSSS | number | 0.98 | min=0.5, max=1, step=0.01,
#'   help=Acima dela, o que as duas bases têm em comum é retirado. Um valor menor tira mais
#'   interferência e mais sinal do cérebro.
#' param: sistema | Sistema de aquisição | select | auto | options=auto:Reconhecer pelo arquivo, neuromag:Neuromag,
#'   Elekta ou MEGIN, ctf:CTF, kit:KIT ou Yokogawa, bti:4D ou BTi (Magnes), babysquid:BabySQUID, artemis:Artemis123, opm:Magnetômetros
#'   de bombeamento óptico (OPM), pontual:Arranjo simulado de magnetômetros pontuais, help=O
#'   automático reconhece o sistema pelo tipo de bobina que o aparelho gravou em cada canal. Uma
#'   escolha que não combina com o arquivo é recusada.
#' param: confirmo_nao_homologado | Confirmo que o sistema não foi testado aqui | boolean | false |
#'   help=Só os sistemas Neuromag foram. Nos outros o filtro é experimental e só roda com esta
#'   confirmação, que fica escrita nos resultados.
#' param: detectar_canais_ruins | Procurar canais ruins | boolean | true | help=Cada canal é
#'   reconstruído a partir dos outros e comparado com o que mediu.
#' param: canais_ruins | Canais ruins que você já conhece | string |  | help=Separados por vírgula,
#'   com os nomes do registro. Juntam-se aos que a busca encontrar.
#' param: limiar_ruidoso | Limite para canal ruidoso (desvios-padrão) | number | 7 | min=1, max=50,
#'   step=0.5, help=Quanto a diferença de um canal precisa passar da média dos outros para a janela
#'   contar como ruim.
#' param: duracao_bloco_s | Janela da busca de canais ruins (s) | number | 5 | min=1, max=60,
#'   step=1, help=Um canal precisa falhar em pelo menos cinco janelas para ser marcado; num
#'   registro mais curto, em todas.
#' param: quadro | Eixos da origem | select | cabeca | options=cabeca:Da cabeça, dispositivo:Do
#'   aparelho, help=Os da cabeça acompanham a pessoa e são precisos para compensar o movimento. Os
#'   do aparelho servem à sala vazia e a registros sem a posição da cabeça.
#' param: origem | Origem da expansão (mm) | string | auto | help=“auto” usa o centro dos pontos
#'   digitalizados da cabeça ou, nos eixos do aparelho, o centro deste. Ou escreva três números,
#'   como 0, 0, 40.
#' param: ordem_interna | Ordem do campo de dentro | integer | 8 | min=1, max=12, help=8 dá 80
#'   componentes, o maior posto que o registro filtrado pode ter. Precisa haver mais sensores bons
#'   do que componentes de dentro e de fora.
#' param: ordem_externa | Ordem do campo de fora | integer | 3 | min=1, max=6, help=3 dá 15
#'   componentes.
#' param: regularizacao | Regularização da base | select | in | options=in:Só o que se mede bem, nenhuma:Base
#'   inteira, help=Deixa de fora os componentes de dentro que estes sensores não medem acima do
#'   ruído.
#' param: arquivo_calibracao | Arquivo de calibração fina | string |  | help=Caminho do
#'   “sss_cal.dat” do aparelho e da época. Só existe para sistemas Neuromag. Vazio não usa.
#' param: arquivo_crosstalk | Arquivo de cross-talk | string |  | help=Caminho do “ct_sparse.fif”
#'   do aparelho. Só existe para sistemas Neuromag. Vazio não usa.
#' param: movimento | Movimento da cabeça | select | nenhum | options=nenhum:Não estimar nem
#'   compensar, estimar:Estimar pelas bobinas HPI e compensar, arquivo:Ler de um arquivo de
#'   posições e compensar, help=Estimar precisa das bobinas HPI ligadas o tempo todo; sem elas o
#'   cartão diz que não é possível.
#' param: arquivo_posicao | Arquivo de posições da cabeça | string |  | help=Caminho de um arquivo
#'   de dez colunas, como o MNE e o cartão gravam: tempo, rotação, translação, ajuste, erro e
#'   velocidade.
#' param: destino_cabeca | Posição de destino | select | inicial | options=inicial:A do início
#'   deste registro, nenhum:Sem reposicionar, help=As duas opções dão hoje o mesmo registro, porque
#'   os eixos próprios dele são os da posição inicial.
#' param: remover_hpi | Tirar o sinal das bobinas HPI | boolean | false | help=São picos estreitos
#'   de alta frequência, retirados antes do filtro de Maxwell.
#' param: covariancia_sala_vazia | Covariância do ruído da sala vazia | boolean | true | help=O
#'   segundo arquivo passa pelo mesmo filtro, e dele sai a covariância que a localização de fontes
#'   pede.
#' param: metodo_covariancia | Estimador da covariância | select | empirica | options=empirica:A
#'   das amostras, encolhida:Encolhida para um múltiplo da identidade, help=A encolhida é mais
#'   estável quando há poucas amostras para o número de sensores.
#' param: prova_operador | Prova do filtro | select | externa_e_interna |
#'   options=externa_e_interna:De fora, que deve sumir, e de dentro, que deve ficar, externa:Só de
#'   fora, nenhuma:Nenhuma, help=Campos conhecidos são somados a um trecho curto, e mede-se o que
#'   sobra deles. O registro gravado não muda.
#' param: ordem_da_prova | Ordem dos campos da prova | integer | 1 | min=1, max=12, help=1 é, por
#'   fora, o campo uniforme de uma interferência distante. Não pode passar da ordem da base
#'   correspondente.
#' param: amplitude_prova | Amplitude da prova | number | 1 | min=0.001, max=1000, step=0.1,
#'   help=Em múltiplos do valor eficaz do registro. A atenuação medida não depende dela.
#' param: duracao_maxima_s | Duração usada (s) | number | 0 | min=0, step=10, help=0 usa o registro
#'   inteiro; outro valor, só o começo.
#' param: salvar_sinal | Gravar o registro filtrado | boolean | true | help=Como FIF, para o MNE, e
#'   como sinal.json, que os outros cartões de M/EEG leem.
#' tags: meg, sinais, filtro, maxwell, sss, tsss, interferência, ruído
#' estimatedTime: alguns minutos
#' tempoLimiteMin: 240
#' references: Taulu S, Kajola M. Presentation of electromagnetic multichannel data: the signal space separation method. J Appl Phys. 2005;97(12):124905.
#' references: Taulu S, Simola J. Spatiotemporal signal space separation method for rejecting nearby interference in MEG measurements. Phys Med Biol. 2006;51(7):1759-1768.
#' references: Gramfort A, Luessi M, Larson E, et al. MEG and EEG data analysis with MNE-Python. Front Neurosci. 2013;7:267.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  files <- c(tv_file(), tv_files()[-1])
  # CTF's recording is a folder, and people choose a file of it.
  inner <- grepl("\\.(res4|meg4)$", files, ignore.case = TRUE)
  files[inner] <- dirname(files[inner])
  if (any(grepl("^(json|f32|csv|tsv|txt|edf|bdf|vhdr|set)$", tolower(tools::file_ext(files))))) {
    tv_fail(
      "O filtro de Maxwell precisa da posição e da orientação de cada bobina, que o sinal convertido e as tabelas não ",
      "trazem. Escolha o registro de MEG como o aparelho o gravou: .fif, pasta .ds, .sqd, .con ou c,rfDC."
    )
  }
  tv_progress(1, "Lendo o registro")
  described <- tv_python("maxwell.describe", list(files = I(files)), c(1, 5))
  raw <- described[[1]]
  system <- system_of(raw$coils)
  tv_table(
    "Sistemas de aquisição e etapas testadas", systems_matrix(system), paste(
      "“Simulado”: testado com registros simulados, com a geometria de um capacete de 306 canais. Nenhuma etapa foi",
      "testada aqui com registros de um aparelho."
    )
  )
  room <- empty_room_of(files, described)
  plan <- plan_for(raw, system)
  machine <- plan$operator[c("calibration", "cross_talk")]
  if (length(unlist(machine))) tv_python("maxwell.try_machine_files", c(file = files[1], Filter(length, machine)), c(5, 5))

  given <- tv_param("canais_ruins")
  bad <- unique(c(as.character(raw$bad), if (!is.null(given)) raw$channels[tv_listed_channels(given, raw$channels)]))
  check_sensors(raw, bad, plan)
  recording <- list(file = files[1], seconds = tv_param("duracao_maxima_s"), bad = I(bad))
  search <- if (tv_param("detectar_canais_ruins")) search_bad(recording, plan)
  if (!is.null(search)) bad <- union(bad, search$channels[search$bad])
  if (!is.null(search)) warn_of_some_windows(search, bad)
  recording$bad <- I(bad)
  check_sensors(raw, bad, plan)

  left <- probe(recording, plan)
  movement <- follow_head(recording, raw, plan)
  filtered <- if (plan$method != "so_medir") filter_recording(recording, plan, movement$file)
  noise <- if (!is.null(room)) measure_noise(recording, room, plan)

  if (!is.null(left)) {
    tv_metric(
      "Atenuação da interferência de fora", left$outside, "dB",
      paste0("De ", probed_field(), ". O que vem de perto se atenua menos.")
    )
  }
  if (!is.null(left$inside)) {
    tv_metric(
      "Campo de dentro que fica", round(100 * left$inside, 1), "%", "Perto de 100 o filtro conserva o que vem do cérebro."
    )
  }
  tv_metric("Canais ruins", length(bad))
  if (!is.null(filtered)) tv_metric("Posto do registro filtrado", filtered$rank)
  if (!is.null(noise)) tv_metric("Posto da covariância do ruído", noise$rank)
  if (!is.null(movement)) tv_metric("Maior deslocamento da cabeça", round(movement$most, 1), "mm")
  tv_text("Resultado", report(raw, plan, bad, search, left, movement, filtered, noise))
  if (!is.null(search)) show_search(search, raw$bad)
  if (!is.null(filtered)) draw_spectra(filtered)
  if (!is.null(movement)) show_movement(movement)
  if (!is.null(noise)) {
    rank <- paste0("Posto ", noise$rank, " para ", noise$sensors, " sensores: informe-o à localização de fontes.")
    tv_save_file("Covariância do ruído", noise$file, paste(c(rank, mark(plan)), collapse = " "))
  }
  if (!is.null(filtered) && tv_param("salvar_sinal")) save_filtered(filtered, bad, plan)
}

SYSTEMS <- c(
  neuromag = "Neuromag, Elekta ou MEGIN", ctf = "CTF", kit = "KIT ou Yokogawa", bti = "4D ou BTi (Magnes)",
  babysquid = "BabySQUID", artemis = "Artemis123", opm = "OPM", pontual = "Magnetômetros pontuais simulados"
)

# The system by the types of its coils, as FIF numbers them: a range for each. NA for others.
system_of <- function(coils) {
  starts <- c(0, 2, 3, 2000, 2001, 3000, 4000, 5000, 6000, 7000, 7500, 8000, 9000)
  names <- c(
    NA, "neuromag", NA, "pontual", NA, "neuromag", "bti", "ctf", "kit", "babysquid", "artemis", "opm", NA
  )
  if (length(coils) == 0) tv_fail("O registro não tem canais de MEG. Escolha o registro de MEG como foi gravado.")
  found <- unique(names[findInterval(coils, starts)])
  if (length(found) == 1) found else NA_character_
}

systems_matrix <- function(own) {
  tested <- function(steps, of = "não") ifelse(names(SYSTEMS) %in% steps, "simulado", of)
  only <- ifelse(names(SYSTEMS) == "neuromag", "simulado", "não existe")
  data.frame(
    Sistema = SYSTEMS, `Este registro` = ifelse(names(SYSTEMS) %in% own, "sim", ""),
    `Filtro de Maxwell` = tested(c("neuromag", "pontual")), `Prova do filtro` = tested(c("neuromag", "pontual")),
    `Canais ruins` = tested("neuromag"), `Calibração fina` = only, `Cross-talk` = only,
    `Movimento pelas bobinas HPI` = tested("neuromag", "não se faz aqui"),
    `Covariância da sala vazia` = tested("neuromag"), check.names = FALSE
  )
}

# What was asked, checked against the recording; "operator" holds the filter's settings as MNE names them.
plan_for <- function(raw, system) {
  chosen <- tv_param("sistema")
  if (is.na(system)) {
    tv_fail("As bobinas deste registro não são de um só sistema conhecido: tipos ", tv_enumeration(unique(raw$coils)), ".")
  }
  if (!chosen %in% c("auto", system)) {
    tv_fail(
      "Você escolheu o sistema ", SYSTEMS[[chosen]], ", e as bobinas do registro são de ", SYSTEMS[[system]],
      ". Escolha “Reconhecer pelo arquivo”."
    )
  }
  if (system != "neuromag" && !tv_param("confirmo_nao_homologado")) {
    tv_fail(
      "O filtro não foi testado aqui com o sistema deste registro, ", SYSTEMS[[system]], ", e nele é experimental. Para ",
      "continuar, marque “Confirmo que o sistema não foi testado aqui” e leia com cuidado a prova do filtro."
    )
  }
  if (raw$filtered) tv_fail("Este registro já passou pelo filtro de Maxwell. Escolha o registro como foi gravado.")

  seconds <- min(raw$seconds, if (tv_param("duracao_maxima_s") > 0) tv_param("duracao_maxima_s") else Inf)
  method <- tv_param("metodo")
  window <- if (method == "tsss") tv_param("janela_tsss_s")
  if (!is.null(window) && window > seconds) {
    tv_fail(
      "A janela do tSSS, de ", tv_number(window), " s, é maior do que o registro, de ", tv_number(seconds),
      " s. Diminua-a ou use o SSS."
    )
  }
  head <- tv_param("quadro") == "cabeca"
  if (head && !raw$has_head) {
    tv_fail("O registro não diz onde a cabeça estava no aparelho. Em “Eixos da origem”, escolha “Do aparelho”.")
  }
  if (!head && tv_param("movimento") != "nenhum") {
    tv_fail("Compensar o movimento precisa dos eixos da cabeça. Em “Eixos da origem”, escolha “Da cabeça”.")
  }
  orders <- c(tv_param("ordem_interna"), tv_param("ordem_externa"))
  probed <- c(tv_param("prova_operador") == "externa_e_interna", tv_param("prova_operador") != "nenhuma")
  if (any(probed & tv_param("ordem_da_prova") > orders)) {
    tv_fail("A ordem da prova não pode passar da do campo de dentro, ", orders[1], ", nem da do campo de fora, ", orders[2], ".")
  }
  list(
    system = system, method = method, remove_hpi = has_coils_to_remove(raw), seconds = seconds, window = window,
    correlation = tv_param("correlacao_tsss"),
    operator = list(
      origin = origin(raw, head), int_order = orders[1], ext_order = orders[2],
      regularize = if (tv_param("regularizacao") == "in") "in", coord_frame = if (head) "head" else "meg",
      calibration = machine_file("arquivo_calibracao", system), cross_talk = machine_file("arquivo_crosstalk", system),
      ignore_ref = system != "neuromag"
    )
  )
}

has_coils_to_remove <- function(raw) {
  if (!tv_param("remover_hpi")) return(FALSE)
  if (raw$hpi_coils == 0) tv_warn("O registro não diz em que frequências as bobinas HPI estavam: o sinal delas fica.")
  raw$hpi_coils > 0
}

# In metres.
origin <- function(raw, head) {
  if (!tolower(tv_param("origem")) %in% c("auto", "automática")) return(tv_param_numbers("origem", 3) / 1000)
  if (!head) return(c(0, 0, 0))
  if (length(raw$origin) == 3) return(round(raw$origin, 4))
  tv_fail(
    "O registro não traz pontos digitalizados da cabeça, e por isso não sei onde fica o seu centro. Em “Origem da ",
    "expansão”, escreva-o em milímetros: 0, 0, 40 serve para a maioria dos adultos."
  )
}

machine_file <- function(parameter, system) {
  path <- tv_param(parameter)
  if (is.null(path)) return(NULL)
  if (system != "neuromag") tv_fail("Calibração fina e cross-talk só existem para sistemas Neuromag. Deixe os arquivos vazios.")
  if (!file.exists(path)) tv_fail("Não encontrei o arquivo “", path, "”. Confira o caminho.")
  path
}

check_sensors <- function(raw, bad, plan) {
  good <- length(setdiff(raw$channels, bad))
  orders <- c(plan$operator$int_order, plan$operator$ext_order)
  columns <- sum(orders * (orders + 2))
  if (good > columns) return(invisible())
  possible <- floor(sqrt(max(1, good - orders[2] * (orders[2] + 2))) - 1)
  tv_fail(
    "Há ", good, " sensores bons, e o filtro pedido tem ", columns, " componentes: precisa haver mais sensores. ",
    if (possible > 0) paste0("Baixe a ordem do campo de dentro para ", possible, ".") else "São poucos para este filtro."
  )
}

# The second recording, when there is use for it.
empty_room_of <- function(files, described) {
  if (length(files) < 2 || !tv_param("covariancia_sala_vazia") || tv_param("metodo") == "so_medir") return(NULL)
  raw <- described[[1]]
  room <- described[[2]]
  name <- basename(files[2])
  own <- normalizePath(c(files[1], as.character(raw$files)), mustWork = FALSE)
  if (normalizePath(files[2]) %in% own) {
    tv_fail(
      "“", name, "” é parte do primeiro registro, que já é lido inteiro. Em segundo lugar vem a sala vazia; se não houver, ",
      "escolha só o primeiro arquivo."
    )
  }
  if (length(room$origin) == 3) {
    if (length(raw$origin) != 3) {
      tv_fail("Só o segundo arquivo tem uma cabeça digitalizada: parecem trocados. O da sala vazia vem em segundo lugar.")
    }
    tv_warn(
      "“", name, "” tem uma cabeça digitalizada. Se havia alguém no aparelho, não use a covariância: o sinal do cérebro ",
      "contaria como ruído."
    )
  }
  if (!all(raw$channels %in% room$channels)) {
    tv_fail("“", name, "” não tem os mesmos canais de MEG. Escolha a sala vazia gravada no mesmo aparelho.")
  }
  if (room$filtered) tv_fail("A sala vazia já passou pelo filtro de Maxwell. Escolha o registro dela como foi gravado.")
  files[2]
}

search_bad <- function(recording, plan) {
  tv_progress(5, "Procurando canais ruins")
  block <- tv_param("duracao_bloco_s")
  found <- tv_python("maxwell.bad_channels", list(
    recording = recording, operator = plan$operator, limit = tv_param("limiar_ruidoso"), seconds = block
  ), c(5, 35))
  if (found$windows == 0) {
    tv_warn("O registro é mais curto do que a janela da busca de canais ruins, que por isso não foi feita.")
    return(NULL)
  }
  if (found$windows < 5) {
    windows <- tv_counted(found$windows, "janela", "janelas")
    tv_warn("A busca de canais ruins só teve ", windows, ": marcou os que falharam em todas.")
  }
  found
}

# A jump lasts one window, and the filter takes it from one sensor to all.
warn_of_some_windows <- function(search, bad) {
  failed <- pmax(search$noisy, search$flat)
  own <- which(failed > 0 & !search$channels %in% bad)
  own <- own[order(-search$worst[own])]
  if (length(own) == 0) return(invisible())
  tv_warn_first(
    if (length(own) == 1) "Destoa" else "Destoam", " dos outros em poucas janelas, menos do que as cinco que fazem um canal ruim: ",
    tv_listed(paste0(search$channels[own], " (", failed[own], " de ", search$windows, ")"), 10), ". Veja-",
    if (length(own) == 1) "o" else "os", " no traçado antes de usar o registro filtrado: o filtro espalha um salto pelos outros canais. Se for ",
    "defeito, escreva o canal em “Canais ruins” e execute de novo."
  )
}

# What is left of known fields: the least attenuation of those from outside in decibels, and of those from inside the
# share that is farthest from all.
probe <- function(recording, plan) {
  kind <- tv_param("prova_operador")
  if (kind == "nenhuma") return(NULL)
  tv_progress(36, "Provando o filtro com campos conhecidos")
  found <- tv_python("maxwell.probe", list(
    recording = recording, operator = plan$operator, order = tv_param("ordem_da_prova"),
    amplitude = tv_param("amplitude_prova"), inside = kind == "externa_e_interna"
  ), c(36, 38))
  # Beyond that nobody could tell the difference.
  outside <- min(100, floor(-20 * log10(max(found$outside))))
  inside <- found$inside[which.max(abs(found$inside - 1))]
  if (outside < 40) {
    tv_warn(
      "O filtro só atenua em ", outside, " dB ", probed_field(), "; o esperado é mais de 40 dB. Não confie no registro ",
      "filtrado."
    )
  }
  if (any(abs(inside - 1) > 0.05)) {
    tv_warn(
      "De um campo que nasce dentro do capacete fica ", tv_number(100 * inside), "% depois do filtro: com estes sensores ele ",
      "não separa o que vem da cabeça do que vem de fora. Não use o registro filtrado."
    )
  }
  list(outside = outside, inside = inside)
}

# Nothing is proved of other fields from outside.
probed_field <- function() {
  order <- tv_param("ordem_da_prova")
  if (order == 1) "um campo uniforme (de fonte distante)" else paste("um campo de fora de ordem", order)
}

# Where the head was, from the coils or a file; nothing when nobody asked.
follow_head <- function(recording, raw, plan) {
  how <- tv_param("movimento")
  if (how == "nenhum") return(NULL)
  if (how == "arquivo") {
    file <- tv_param("arquivo_posicao")
    if (is.null(file) || !file.exists(file)) {
      tv_fail("Escreva em “Arquivo de posições da cabeça” o caminho de um arquivo que exista.")
    }
  } else {
    if (plan$system != "neuromag") {
      tv_fail("O movimento só é estimado em sistemas Neuromag. Use um arquivo de posições, ou não compense o movimento.")
    }
    without <- paste(
      "Neste registro as bobinas HPI não ficaram ligadas, e sem elas não há como saber onde a cabeça estava. Em “Movimento",
      "da cabeça”, escolha não compensar."
    )
    if (raw$hpi_coils < 3) tv_fail(without)
    file <- file.path(tv_out_dir(), "posicao-da-cabeca.pos")
    tv_progress(38, "Seguindo a cabeça")
    found <- tv_python("maxwell.head_position", list(recording = recording, to = file), c(38, 60))
    if (found$positions == 0) tv_fail(without)
    if (found$on < 0.99) {
      tv_warn("As bobinas HPI só ficaram ligadas em ", tv_number(100 * found$on), "% do tempo: no resto vale a última posição.")
    }
  }
  path <- tv_python("maxwell.movement", list(recording = recording, positions = file), c(60, 61))
  shift <- do.call(rbind, path$shift)
  if (!any(path$seconds > -1 & path$seconds < plan$seconds)) {
    tv_fail("As posições da cabeça são de outro registro: a primeira fica a ", tv_number(path$seconds[1]), " s do início deste.")
  }
  list(
    file = file, estimated = how == "estimar", most = max(sqrt(rowSums(shift^2))),
    table = data.frame(
      `Tempo (s)` = path$seconds, `Para a direita (mm)` = shift[, 1], `Para a frente (mm)` = shift[, 2],
      `Para cima (mm)` = shift[, 3], `Rotação (graus)` = path$turn, Ajuste = path$fit, check.names = FALSE
    )
  )
}

filter_recording <- function(recording, plan, positions) {
  file <- file.path(if (tv_param("salvar_sinal")) tv_out_dir() else tempdir(), filtered_name(recording$file, plan$method))
  tv_progress(61, "Filtrando o registro")
  found <- tv_python("maxwell.filter_recording", list(
    recording = recording, operator = plan$operator, to = file, window = plan$window, correlation = plan$correlation,
    positions = positions, remove_hpi = plan$remove_hpi, note = mark(plan)
  ), c(61, 85))
  c(found, file = file)
}

# sub-01_meg.fif becomes sub-01_proc-sss_meg.fif, and other names end as MNE wants them.
filtered_name <- function(path, method) {
  stem <- sub("\\.(fif|ds|sqd|con)$", "", basename(path), ignore.case = TRUE)
  if (endsWith(stem, "_meg")) return(sub("_meg$", paste0("_proc-", method, "_meg.fif"), stem))
  paste0(sub("_raw$", "", stem), "_", method, "_raw.fif")
}

measure_noise <- function(recording, room, plan) {
  tv_progress(85, "Medindo o ruído da sala vazia")
  file <- file.path(tv_out_dir(), "ruido-da-sala-vazia-cov.fif")
  found <- tv_python("maxwell.empty_room", list(
    recording = recording, room = room, operator = plan$operator, to = file.path(tempdir(), "sala_raw.fif"),
    noise_to = file, shrink = tv_param("metodo_covariancia") == "encolhida", window = plan$window,
    correlation = plan$correlation
  ), c(85, 95))
  c(found, file = file)
}

# What goes with every output of a system that was never tested here.
mark <- function(plan) {
  if (plan$system != "neuromag") paste0("Experimental: filtro não testado com ", SYSTEMS[[plan$system]], ".")
}

report <- function(raw, plan, bad, search, left, movement, filtered, noise) {
  c(
    mark(plan),
    paste0(
      SYSTEMS[[plan$system]], ": ", length(raw$channels), " sensores de MEG, ", tv_number(plan$seconds, 6), " s a ",
      tv_number(raw$rate, 6), " Hz."
    ),
    if (!is.null(left)) paste0(
      "Prova: ", probed_field(), " perde ", if (left$outside >= 100) "mais de ", left$outside, " dB",
      if (!is.null(left$inside)) paste0(", e de um que nasce dentro ficam ", tv_number(100 * left$inside), "%"),
      ". O campo de uma fonte próxima perde menos. A prova conta com as posições que o arquivo dá às bobinas; num aparelho mal calibrado sobra mais do campo de fora."
    ),
    paste0(
      if (length(bad)) {
        paste0("Canais ruins, marcados antes do filtro: ", tv_listed(bad), ".")
      } else {
        "Nenhum canal marcado como ruim."
      },
      if (length(bad) && !is.null(filtered)) " O filtro os refaz a partir dos outros.",
      if (is.null(search)) " Não houve busca."
    ),
    if (!is.null(movement)) paste0(
      "A cabeça saiu até ", tv_number(movement$most), " mm do lugar em que estava no início",
      if (!is.null(filtered)) "; o filtro compensa isso", "."
    ),
    if (is.null(filtered)) "Só medi: nenhum registro foi filtrado." else told_filter(plan, filtered),
    if (!is.null(noise)) {
      paste0(
        "A covariância do ruído vem de ", tv_number(noise$seconds), " s de sala vazia, passados pelo mesmo filtro, e tem posto ",
        noise$rank, "."
      )
    } else if (tv_param("covariancia_sala_vazia")) {
      why <- if (is.null(filtered)) "ela precisa de um registro filtrado" else "falta, em segundo lugar, o registro da sala vazia"
      paste0("Sem covariância do ruído: ", why, ".")
    }
  )
}

told_filter <- function(plan, filtered) {
  operator <- plan$operator
  temporal <- c(" com janelas de ", tv_number(plan$window), " s e correlação ", tv_number(plan$correlation))
  paste0(
    "Filtro: ", if (plan$method == "sss") "SSS" else paste(c("tSSS", temporal), collapse = ""), ", ordens ", operator$int_order,
    " e ", operator$ext_order, ", origem em ", paste(tv_number(1000 * operator$origin), collapse = "; "), " mm nos eixos ",
    if (operator$coord_frame == "head") "da cabeça" else "do aparelho",
    if (plan$system == "neuromag") paste0(
      ", ", if (is.null(operator$calibration)) "sem" else "com", " calibração fina e ",
      if (is.null(operator$cross_talk)) "sem" else "com", " cross-talk"
    ), ". O registro filtrado tem posto ", filtered$rank,
    " para ", filtered$sensors, " sensores: informe-o à ICA e à localização de fontes."
  )
}

show_search <- function(search, known) {
  failed <- pmax(search$noisy, search$flat)
  order <- order(-failed, -search$worst)
  tv_table("Busca de canais ruins", data.frame(
    Canal = search$channels, Ruim = ifelse(search$bad, "sim", ""), `Janelas ruidosas` = search$noisy,
    `Janelas sem sinal` = search$flat, `Maior desvio` = search$worst, check.names = FALSE
  )[order, ], paste0(
    "De ", search$windows, " janelas. O desvio é o da diferença entre o que o canal mediu e o que os outros dizem dele, ",
    "em desvios-padrão.", if (length(known)) paste0(" Já vinham marcados no arquivo: ", paste(known, collapse = ", "), ".")
  ))
}

draw_spectra <- function(filtered) {
  kinds <- list(mag = c("magnetômetros", "fT/√Hz"), grad = c("gradiômetros", "fT/cm/√Hz"))
  for (kind in intersect(names(kinds), names(filtered$before))) {
    frequency <- filtered$before$frequency
    shown <- frequency > 0
    curves <- log10(sqrt(cbind(filtered$before[[kind]], filtered$after[[kind]])))[shown, ]
    tv_plot(paste0("Espectro antes e depois, ", kinds[[kind]][1]), {
      marks <- c(0.5, 1, 2, 5, 10, 20, 50, 100, 200, 500, 1000, 2000)
      marks <- marks[marks <= max(frequency)]
      tens <- seq(floor(min(curves)), ceiling(max(curves)))
      graphics::par(yaxt = "n")
      tv_frame(
        log10(range(frequency[shown])), range(tens), "Frequência (Hz)", paste0("Amplitude (", kinds[[kind]][2], ")"),
        log10(marks), tv_number(marks)
      )
      graphics::axis(2, tens, tv_number(10^tens), lwd = 0, yaxt = "s")
      graphics::matlines(log10(frequency[shown]), curves, lty = 2:1, lwd = 1.8, col = tv_palette(5)[c(2, 1)])
      graphics::legend("topright", c("Antes", "Depois"), col = tv_palette(5)[c(2, 1)], lty = 2:1, lwd = 2, bty = "n")
    }, "Mediana dos canais bons.")
  }
}

show_movement <- function(movement) {
  path <- movement$table
  tv_plot("Movimento da cabeça", {
    shifts <- as.matrix(path[2:4])
    tv_frame(range(path[[1]]), range(shifts, -1, 1), "Tempo (s)", "Deslocamento (mm)")
    graphics::matlines(path[[1]], shifts, lty = 1:3, lwd = 1.8, col = tv_palette(3))
    graphics::legend("topleft", sub(" \\(mm\\)", "", names(path)[2:4]), col = tv_palette(3), lty = 1:3, lwd = 2, bty = "n")
  }, "Em relação à primeira posição, nos eixos do aparelho.")
  tv_table("Movimento da cabeça", path, "Ajuste: quanto do campo das bobinas a posição explica, de 0 a 1.")
  if (movement$estimated) {
    about <- "No formato do MNE; serve ao parâmetro “Arquivo de posições da cabeça”."
    tv_save_file("Posições da cabeça", movement$file, about)
  }
}

save_filtered <- function(filtered, bad, plan) {
  tv_save_file("Registro filtrado para o MNE", filtered$file, mark(plan))
  operator <- plan$operator
  recording <- tv_read_signal(filtered$file, data = FALSE)
  recording$preprocessamento <- list(
    canaisRepostos = bad, postoNumericoDepois = filtered$rank,
    filtroMaxwell = list(
      metodo = plan$method, sistema = plan$system, homologado = plan$system == "neuromag",
      ordemInterna = operator$int_order, ordemExterna = operator$ext_order, origemMm = 1000 * operator$origin,
      eixos = operator$coord_frame
    )
  )
  tv_save_signal("Registro filtrado", recording, mark(plan))
}

tv_run(analysis())
