#' id: fmri-tarefa-glm
#' title: fMRI de tarefa: modelo linear de primeiro nível
#' summary: Monta a matriz de desenho a partir dos eventos, ajusta o modelo linear geral (GLM) a
#'   uma ou mais corridas de um participante e entrega mapas de ativação (efeito, erro-padrão e t),
#'   sem limiar.
#' description: Use séries já preparadas pelo cartão “Preparo da série funcional” e junte a tabela por volume que ele grava. Uma série que já passou pela regressão de confundidores não deve recebê-los de novo.
#' Com várias corridas, cada uma tem seu modelo, e os efeitos são combinados com o peso de sua precisão. Os arquivos são reunidos pelas partes do nome (sub, ses, task, run) ou, quando elas faltam, pela ordem em que foram escolhidos.
#' Os mapas não têm limiar: servem para levar o efeito de cada participante à análise de grupo, e não para declarar voxels ativos.
#' category: estatistica
#' inputs: nifti, table, text | 2 | * | A série 4D preparada de cada corrida, o arquivo de eventos
#'   dela e, se houver, a tabela por volume com os confundidores
#' param: condicoes | Condições | string |  | help=Valores da coluna trial_type a modelar,
#'   separados por vírgula. Vazio usa todos menos o repouso, em ordem alfabética. As condições que
#'   ficam de fora aparecem no resultado.
#' param: contrastes | Contrastes | string |  | help=Um nome, o sinal de igual e uma soma de
#'   condições com pesos, como “mao_visual = mao - visual; media = 0,5*mao + 0,5*visual”. Separe
#'   vários por ponto e vírgula ou em linhas. Vazio compara cada condição com a linha de base. No
#'   modelo FIR, “mao#3” é o terceiro compartimento.
#' param: base | Forma da resposta | select | dupla_gama | options=dupla_gama:Dupla gama, dupla_gama_td:Dupla
#'   gama e derivada temporal, dupla_gama_td_dd:Dupla gama, derivadas temporal e da dispersão, fir:FIR,
#'   um coeficiente por compartimento, help=As derivadas deixam a resposta chegar um pouco antes ou
#'   depois, ou durar mais. Cada uma custa uma coluna por condição e tem peso zero nos contrastes.
#'   FIR não supõe forma alguma. Fonte: Friston et al. (1998).
#' param: duracao | Duração dos eventos | select | arquivo | options=arquivo:A do arquivo, impulso:Todos
#'   como impulsos, help=Com a do arquivo, o efeito é a altura que a resposta atinge num bloco
#'   longo. Eventos sem duração contam como impulsos de área 1. O modelo FIR ignora as durações.
#' param: modulador | Modulador | string |  | help=Nome de uma coluna numérica do arquivo de
#'   eventos, como o tempo de resposta. Ela é centrada em cada condição e entra como uma coluna a
#'   mais. Para ver o efeito dela, escreva um contraste com a condição, dois-pontos e o nome: “rt = mao:tempo”.
#' param: fir_janela | FIR: janela (s) | number | 24 | min=2, max=120, step=1, help=Quanto tempo
#'   depois do início do evento a resposta é estimada.
#' param: fir_compartimentos | FIR: compartimentos | integer | 8 | min=1, max=60, help=Em quantas
#'   partes a janela é dividida. Cada parte é uma coluna por condição e não deve ser mais curta do
#'   que o TR.
#' param: fir_pico | FIR: intervalo do pico (s) | string | 4, 8 | help=Dois números separados por
#'   vírgula. O efeito de uma condição é a média dos compartimentos cujo centro cai neste
#'   intervalo.
#' param: confundidores | Confundidores da tabela | select | movimento |
#'   options=movimento:Translações e rotações, todas:Todas as colunas numéricas, nenhum:Não usar a
#'   tabela, help=O número do volume e as medidas de diagnóstico, como o deslocamento e o DVARS,
#'   nunca entram.
#' param: picos_censura | Descontar os volumes censurados | boolean | true | help=Cada volume com 1
#'   na coluna Censurado ganha uma coluna própria e deixa de contar. Custa um grau de liberdade.
#' param: tendencia | Deriva lenta | select | cosseno | options=cosseno:Cossenos (passa-alta), polinomio:Polinômio
#'   no tempo, nenhuma:Só a constante, help=Como o modelo descreve as mudanças lentas do sinal que
#'   não vêm da tarefa.
#' param: corte_passa_alta | Período de corte do passa-alta (s) | number | 128 | min=10, max=10000,
#'   step=1, help=Mudanças mais lentas do que isto saem do sinal. Use pelo menos o dobro do
#'   intervalo entre duas vezes a mesma condição. Só vale para os cossenos.
#' param: grau_polinomio | Grau do polinômio | integer | 2 | min=1, max=10, help=1 tira uma reta, 2
#'   também uma curva. Só vale para a deriva em polinômio.
#' param: ruido | Ruído no tempo | select | ar1 | options=ar1:AR(1), estimado na máscara, ar1_fixo:AR(1),
#'   com o valor abaixo, ols:Independente, só para comparar, help=Volumes vizinhos se parecem. Sem
#'   levar isso em conta, o erro-padrão sai pequeno demais e o t, grande demais.
#' param: rho | Autocorrelação entre volumes vizinhos | number | 0.3 | min=0, max=0.95, step=0.01,
#'   help=Só vale para o AR(1) com valor fixo. Use o que uma execução com o valor estimado mostrou.
#' param: escala | Unidade do efeito | select | percentual | options=percentual:Mudança do sinal
#'   (%), bruto:A unidade da série, help=Em porcentagem, cada voxel é dividido por sua média no
#'   tempo, e participantes podem ser comparados. O t não muda.
#' param: tr | Tempo de repetição, TR (s) | number | 0 | min=0, max=60, step=0.001, help=O tempo
#'   entre dois volumes. 0 usa o do cabeçalho do arquivo.
#' param: instante | Instante do volume | number | 0.5 | min=0, max=1, step=0.05, help=Que parte do
#'   TR passou quando o volume conta como adquirido. Use 0,5 se o tempo de corte foi corrigido para
#'   o meio do TR, e 0 se foi para o início.
#' param: microtempo | Passos por TR | integer | 16 | min=1, max=200, help=Em quantos passos cada
#'   TR é dividido para construir a resposta esperada.
#' param: limiar_mascara | Limiar da máscara | number | 0.1 | min=0.02, max=0.9, step=0.01,
#'   help=Fração da faixa de intensidades da imagem média (do percentil 2 ao 98) acima da qual um
#'   voxel entra na conta. Nos outros os mapas são zero.
#' param: salvar_por_corrida | Gravar os mapas de cada corrida | boolean | false | help=Além dos
#'   mapas combinados, grava os de cada corrida.
#' tags: fmri, bold, tarefa, glm
#' estimatedTime: 1 minuto
#' tempoLimiteMin: 120
#' references: Friston KJ, Holmes AP, Worsley KJ, Poline JP, Frith CD, Frackowiak RSJ. Statistical parametric maps in functional imaging: a general linear approach. Human Brain Mapping. 1994;2(4):189-210.
#' references: Friston KJ, Fletcher P, Josephs O, Holmes A, Rugg MD, Turner R. Event-related fMRI: characterizing differential responses. NeuroImage. 1998;7(1):30-40.
#' references: Worsley KJ, Liao CH, Aston J, et al. A general statistical analysis for fMRI data. NeuroImage. 2002;15(1):1-15.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  runs <- chosen_runs()
  tv_same_grid(lapply(runs, function(run) tv_read_nifti(run$series_file, data = FALSE)))
  runs <- with_events(runs)
  if (tv_param("duracao") == "arquivo" && tv_param("base") != "fir") {
    for (file in unique(vapply(runs, `[[`, "", "events_file"))) check_durations(file)
  }
  conditions <- chosen_conditions(runs)
  terms <- terms_of(conditions$used)
  contrasts <- chosen_contrasts(terms, conditions$used)

  # One run at a time is in memory; of each only its maps are kept.
  for (i in seq_along(runs)) {
    told <- function(share) tv_progress(90 * (i - 1 + share) / length(runs), "Ajustando o modelo")
    runs[[i]] <- fit_run(runs[[i]], i, conditions$used, terms, contrasts, told)
  }
  check_answers(runs, contrasts)
  whole <- combined(runs, contrasts)
  peaks <- strongest(whole, contrasts)
  usual <- usual_events(contrasts, conditions$used, runs)
  peaks$change <- peaks$effect * usual$height
  peaks$told <- told_changes(peaks$change, usual$lasts, contrasts, conditions$used)

  tv_progress(90, "Desenhando")
  unit <- if (tv_param("escala") == "percentual") "%" else NULL
  for (k in seq_len(min(6, nrow(peaks)))) {
    if (is.na(peaks$change[k])) {
      tv_metric(paste0("Maior t, ", peaks$Contraste[k]), peaks$t[k])
    } else {
      what <- if (tv_param("base") == "fir") "Efeito onde o t é maior, " else "Mudança no pico de um evento, "
      tv_metric(paste0(what, peaks$Contraste[k]), peaks$change[k], unit, paste("t =", tv_number(peaks$t[k])))
    }
  }
  tv_metric("Graus de liberdade", whole$left)
  tv_metric("Autocorrelação do ruído", mean(vapply(runs, `[[`, 0, "rho")))
  tv_metric("Corridas", length(runs))
  tv_text("Resultado", verdict(runs, conditions, whole, peaks))

  for (k in seq_len(min(6, nrow(peaks)))) {
    map <- replace(whole$volume, "data", list(whole_map(whole, whole$effect[k, ] / whole$error[k, ])))
    tv_plot(paste0("Mapa t, ", peaks$Contraste[k]), tv_draw_two_sided(map, unit = "valores t, sem limiar"))
  }
  shown <- Filter(Negate(is.null), lapply(runs, `[[`, "shown"))[[1]]
  tv_plot("Sinal e modelo no voxel de maior t", draw_voxel(shown), paste0(
    "Corrida ", shown$run, ", contraste ", peaks$Contraste[1], ". O voxel foi escolhido por se ajustar bem: serve para ver se o ",
    "modelo acompanha os eventos, não como prova."
  ))
  tv_plot("Matriz de desenho", draw_design(runs[[1]]), height = 6, description = paste(
    "Uma coluna para cada regressor: azul acima da média dele, laranja abaixo.", if (length(runs) > 1) "Primeira corrida."
  ))

  tv_table("Contrastes", data.frame(
    Contraste = peaks$Contraste, Pesos = attr(contrasts, "sums"), Corridas = peaks$runs, `Maior t` = peaks$t,
    `x (mm)` = peaks$x, `y (mm)` = peaks$y, `z (mm)` = peaks$z, Efeito = peaks$effect, `Erro-padrão` = peaks$error,
    `Menor t` = peaks$least, check.names = FALSE
  ), if (is.null(unit)) "Efeitos na unidade da série." else "Efeitos em % do sinal médio do voxel.")
  tv_table("Condições por corrida", do.call(rbind, lapply(runs, `[[`, "conditions")), paste(
    "A altura é a da resposta esperada: vezes o efeito, dá a maior mudança do sinal. A inflação diz quantas vezes a",
    "variância do efeito cresce porque outras colunas se parecem com a condição."
  ))
  tv_table("Corridas", do.call(rbind, lapply(seq_along(runs), function(i) {
    run <- runs[[i]]
    data.frame(
      Corrida = i, Série = basename(run$series_file), Eventos = basename(run$events_file),
      `Tabela por volume` = if (is.null(run$table_file)) "" else basename(run$table_file), Volumes = nrow(run$design),
      `TR (s)` = run$tr, `Volumes censurados` = run$censored, `Graus de liberdade` = run$left,
      `Autocorrelação do ruído` = run$rho, check.names = FALSE
    )
  })))
  for (i in seq_along(runs)) {
    tv_table(paste0("Desenho", if (length(runs) > 1) paste0(", corrida ", i)), data.frame(
      `tempo (s)` = runs[[i]]$times, runs[[i]]$design, check.names = FALSE
    ), rows = 50)
  }

  tv_progress(95, "Gravando")
  save_maps(whole, contrasts, sub("_run-[A-Za-z0-9]+", "", tv_name_with_person(runs[[1]]$series_file)))
  if (tv_param("salvar_por_corrida") && length(runs) > 1) {
    for (i in seq_along(runs)) save_maps(runs[[i]], contrasts, runs[[i]]$series_file, i)
  }
}

# --- Which files, conditions and contrasts ---

# A list for each run: series_file, events_file, table_file, and the tables that tell the volumes' numbers (numbers_file) and which are
# censored (censored_file).
chosen_runs <- function() {
  files <- tv_files()
  is_volume <- grepl("\\.(nii|hdr|img)(\\.gz)?$", files, ignore.case = TRUE)
  series <- files[is_volume]
  tables <- files[!is_volume]
  has_onsets <- vapply(tables, function(path) "onset" %in% tolower(names(tv_read_table(path))), NA)
  if (length(series) == 0 || sum(has_onsets) == 0) {
    tv_fail(
      "Escolha a série funcional e o arquivo de eventos dela, uma tabela com as colunas onset, duration e trial_type. Falta ",
      if (length(series) == 0) "a série." else "o arquivo de eventos."
    )
  }
  people <- unique(stats::na.omit(tv_bids_entities(series)$sub))
  if (length(people) > 1) {
    tv_fail("As séries são de participantes diferentes (", tv_enumeration(people), "). Analise um de cada vez.")
  }
  tv_warn_of_companions(files)
  events <- paired(series, tables[has_onsets], c("arquivo de eventos", "arquivos de eventos"))
  # Also without confounds the table tells which volumes were removed from the series.
  volumes <- if (any(!has_onsets)) paired(series, tables[!has_onsets], c("tabela por volume", "tabelas por volume"))
  lapply(seq_along(series), function(i) {
    list(
      series_file = series[i], events_file = events[i], table_file = volumes[i], numbers_file = numbered(series[i], volumes[i]),
      censored_file = censored_in(series[i], volumes[i])
    )
  })
}

# The table that numbers a series' volumes: the one chosen or, where volumes were removed from the series, the preparation's beside
# it.
numbered <- function(series, chosen) {
  volume <- tv_read_nifti(series, data = FALSE)
  if (!tv_lacks_volumes(volume)) return(chosen)
  found <- table_telling("volume", volume, chosen, c(
    "foram retirados volumes, e só a tabela por volume do mesmo preparo diz quais. ", "sem ela os eventos cairiam em volumes errados."
  ))
  if (!identical(found, chosen)) tv_warn("De “", basename(series), "” foram retirados volumes. Quais, diz “", basename(found), "”, ao lado dela.")
  found
}

# The table that tells which volumes are censored: the one chosen or, where these were interpolated in the series, the preparation's
# beside it.
censored_in <- function(series, chosen) {
  volume <- tv_read_nifti(series, data = FALSE)
  if (!tv_has_bridged(volume)) return(chosen)
  if (!tv_param("picos_censura")) {
    tv_warn_first(
      "Em “", basename(series), "” o preparo interpolou os volumes censurados, e eles contaram como dados, porque a opção de descontá-los ",
      "está desligada: quem se moveu mais parece ativar menos."
    )
    return(chosen)
  }
  found <- table_telling("Censurado", volume, chosen, c(
    "os volumes censurados foram interpolados, e só a tabela por volume do mesmo preparo diz quais. ",
    "sem ela contariam como dados, e quem se moveu mais pareceria ativar menos."
  ))
  if (!identical(found, chosen)) {
    tv_warn(
      "Os volumes censurados de “", basename(series), "” vêm de “", basename(found), "”, ao lado dela.",
      if (is.null(chosen)) " O movimento não entrou no modelo."
    )
  }
  found
}

# The chosen table or the one beside a series, whichever has a column; without any the run ends, with what happened and why it matters.
table_telling <- function(column, volume, chosen, why) {
  if (!is.null(chosen) && column %in% names(tv_read_volume_table(chosen, volume$volumes))) return(chosen)
  beside <- tv_volume_table_beside(volume$path, volume$volumes, column)
  if (is.null(beside)) tv_fail("De “", basename(volume$path), "” ", why[1], "Escolha-a junto com a série: ", why[2])
  beside
}

# The tables in the order of the series to which they belong: by the parts of their names, such as "run-2"; else by words, and then by
# numbers, that give every run a table of its own; else as they were chosen. "what" calls one of them, and several.
paired <- function(series, tables, what) {
  if (length(tables) != length(series)) {
    tv_fail(
      "Cada corrida precisa de um arquivo seu: há ", length(series), if (length(series) == 1) " série e " else " séries e ",
      length(tables), " ", what[1 + (length(tables) > 1)], ". Escolha os que faltam ou tire os que sobram."
    )
  }
  # run-1 is run-01.
  parts <- lapply(list(series, tables), function(paths) do.call(cbind, lapply(tv_bids_entities(paths)[names(NAMED)], tv_person_keys)))
  told <- colSums(!is.na(parts[[1]])) > 0 & colSums(!is.na(parts[[2]])) > 0
  keys <- lapply(parts, function(of_files) apply(of_files[, told, drop = FALSE], 1, paste, collapse = " "))
  once <- lapply(keys, function(key) replace(key, key %in% key[duplicated(key)], NA))
  found <- match(once[[1]], once[[2]], incomparables = NA)
  left <- which(is.na(found))
  free <- setdiff(seq_along(tables), found)
  own <- order_by_words(series[left], tables[free])
  if (is.null(own) && length(left) > 1) {
    tv_warn(
      "Os nomes não dizem de que série é cada ", what[1], ", e a ordem em que foram escolhidos decidiu: ",
      tv_listed(paste0("“", basename(series[left]), "” com “", basename(tables[free]), "”")),
      ". Se não é assim, ponha nos nomes de ambos o número da corrida, como run-1."
    )
  }
  found[left] <- if (is.null(own)) free else free[own]
  for (i in seq_along(series)) {
    differ <- which(parts[[1]][i, ] != parts[[2]][found[i], ])[1]
    if (is.na(differ)) next
    tv_fail(
      "“", basename(series[i]), "” ficaria com “", basename(tables[found[i]]), "”, mas os nomes dizem ", NAMED[differ],
      " diferentes. Escolha o arquivo que pertence a essa série."
    )
  }
  tables[found]
}

# Which table is each series': "run1" is "run_01", and the first of "baseline" and "followup" is the first of "pré" and "pós". Of words that
# both have, those count that tell the files of each list apart: what all names of a list share is left out once, such as the 1 of
# "S01_run1". NULL where none do.
order_by_words <- function(series, tables) {
  for (pattern in c("[a-z]+[^a-z0-9/]*[0-9]+|[a-z]+", "[0-9]+")) {
    words <- lapply(list(series, tables), function(paths) {
      paths <- vapply(strsplit(paths, "[/\\\\]"), function(parts) paste(utils::tail(parts, 4), collapse = "/"), "")
      names <- tv_without_accents(sub("\\.[^0-9/]*$", "", paths))
      words <- lapply(regmatches(names, gregexpr(pattern, names)), function(own) gsub("[^a-z0-9]+0*|(?<![0-9])0+(?=[0-9])", "", own, perl = TRUE))
      phase <- vapply(words, function(own) c(stats::na.omit(tv_read_moments(own)$phase), NA)[1], 0)
      words <- Map(c, words, match(phase, sort(unique(phase))))
      lapply(words, function(own) own[!own %in% Reduce(intersect, words) | duplicated(own)])
    })
    telling <- intersect(unlist(words[[1]]), unlist(words[[2]]))
    # Run 2 of session 1 has the numbers of run 1 of session 2, but in another order.
    for (arranged in list(function(own) sort(unique(own)), identity)) {
      keys <- lapply(words, vapply, function(own) paste(arranged(own[own %in% telling]), collapse = " "), "")
      if (all(nzchar(keys[[1]])) && !anyDuplicated(keys[[1]]) && setequal(keys[[1]], keys[[2]])) return(match(keys[[1]], keys[[2]]))
    }
  }
}

# The parts of names by which files belong together.
NAMED <- c(sub = "participantes", ses = "sessões", task = "tarefas", run = "corridas")

# The runs with their events. Conditions that differ only in case are one, and an event that a file repeats counts once.
with_events <- function(runs) {
  for (i in seq_along(runs)) runs[[i]]$events <- tv_read_events(runs[[i]]$events_file, also = tv_param("modulador"))
  written <- unlist(lapply(runs, function(run) run$events$label))
  conditions <- tv_labels(written)
  lapply(runs, function(run) {
    run$events$label <- conditions[match(run$events$label, written)]
    # Of such rows, often only that of the answer has the modulator.
    run$events <- run$events[order(rowSums(is.na(run$events))), ]
    again <- duplicated(run$events[c("onset", "duration", "label")])
    if (any(again)) {
      tv_warn_first(
        "Em “", basename(run$events_file), "”, ", tv_counted(sum(again), "linha repete", "linhas repetem"),
        " o início, a duração e a condição de outra: cada evento conta uma vez."
      )
    }
    run$events <- run$events[!again, ]
    nameless <- run$events$label %in% c(NA, "")
    if (any(nameless) && !all(nameless)) {
      tv_warn_first(
        "Em “", basename(run$events_file), "”, ", tv_counted(sum(nameless), "evento não tem", "eventos não têm"), " condição (“NA” ou vazia) e ",
        if (sum(nameless) == 1) "ficou" else "ficaram", " fora do modelo."
      )
    }
    run
  })
}

check_durations <- function(path) {
  table <- tv_read_table(path)
  duration <- tv_event_column(table, "duration")
  missing <- if (is.numeric(duration)) sum(is.na(duration)) else nrow(table)
  if (missing) {
    tv_warn(
      "“", basename(path), "” não diz a duração de ", missing, " de ", nrow(table), " eventos, que contam como impulsos. Num ",
      "bloco o efeito sairia errado: complete a coluna duration."
    )
  }
}

# The conditions to model, and those left out.
chosen_conditions <- function(runs) {
  found <- unlist(lapply(runs, function(run) run$events$label))
  found <- sort(unique(found[!is.na(found)]))
  # Events without a column that tells them apart are all of one kind.
  if (identical(found, "")) {
    warn_of_one_kind(runs[[1]]$events_file)
    return(list(used = "evento", left = character(0)))
  }
  found <- found[nzchar(found)]
  asked <- tv_param("condicoes")
  if (is.null(asked)) {
    rest <- found[grepl(REST, tv_without_accents(found)) & !in_contrasts(found)]
    if (length(rest) == length(found)) rest <- character(0)
    return(list(used = setdiff(found, rest), left = character(0), rest = rest))
  }
  asked <- trimws(strsplit(asked, ",", fixed = TRUE)[[1]])
  asked <- unique(as_written(asked[nzchar(asked)], found))
  unknown <- setdiff(asked, found)
  if (length(unknown)) {
    tv_fail("Não há eventos da condição “", unknown[1], "”. As condições são: ", paste(utils::head(found, 20), collapse = ", "), ".")
  }
  list(used = asked, left = setdiff(found, asked))
}

# Rest belongs to the baseline with which all others are compared, unless a contrast names it or there is nothing else.
REST <- paste0(
  "^(rest|resting|repouso|reposo|descanso|baseline|linha de base|linea de base|fixation|fixacao|fijacion|fix|iti|isi)",
  "([ _-]*(block|bloco|bloque|cross|period|periodo))?[ _-]*[0-9]*$"
)

# Whether a sum of the contrasts names each condition: "iti" isn't in "positivo".
in_contrasts <- function(conditions) {
  sums <- gsub("[^=;\r\n]*=", "", tolower(c(tv_param("contrastes"), "")[1]))
  vapply(tolower(conditions), function(name) grepl(paste0("(?<!\\p{L})\\Q", name, "\\E(?![\\p{L}\\d])"), sums, perl = TRUE), NA)
}

# The first line asks for the condition's column where another one has texts that repeat: these may as well be the answers.
warn_of_one_kind <- function(path) {
  table <- tv_read_table(path)
  kinds <- vapply(table, function(values) if (is.character(values)) length(unique(stats::na.omit(values))) else 0L, 0L)
  telling <- names(table)[kinds > 1 & kinds <= nrow(table) / 2]
  if (length(telling)) {
    tv_warn_first(
      "Todos os eventos contaram como uma condição só. Se ", paste0("“", telling, "”", collapse = " ou "), " diz qual é a de cada um, ",
      "chame essa coluna de “trial_type” e execute de novo."
    )
  }
}

# Names in the spelling of those "found", where they differ only in case.
as_written <- function(names, found) {
  same <- match(tolower(names), tolower(found))
  ifelse(names %in% found | is.na(same), names, found[same])
}

# What can be named in a contrast: a matrix with a row for each column of the task and a column of weights for each term.
terms_of <- function(conditions) {
  kinds <- conditions
  if (!is.null(tv_param("modulador"))) kinds <- c(rbind(conditions, paste0(conditions, ":", tv_param("modulador"))))
  if (tv_param("base") != "fir") {
    derivatives <- c(dupla_gama = 0, dupla_gama_td = 1, dupla_gama_td_dd = 2)[[tv_param("base")]]
    added <- c("", " (derivada temporal)", " (derivada da dispersão)")[seq_len(1 + derivatives)]
    columns <- paste0(rep(kinds, each = length(added)), added)
    return(matrix(outer(columns, kinds, "==") + 0, length(columns), dimnames = list(columns, kinds)))
  }
  bins <- tv_param("fir_compartimentos")
  peak <- tv_param_numbers("fir_pico", 2)
  centre <- (seq_len(bins) - 0.5) * tv_param("fir_janela") / bins
  inside <- centre >= min(peak) & centre <= max(peak)
  if (!any(inside)) {
    tv_fail(
      "Nenhum compartimento tem o centro entre ", tv_number(min(peak)), " e ", tv_number(max(peak)),
      " s. Alargue o intervalo do pico ou use mais compartimentos."
    )
  }
  columns <- paste0(rep(kinds, each = bins), "#", seq_len(bins))
  means <- kronecker(diag(length(kinds)), inside / sum(inside))
  matrix(cbind(means, diag(length(columns))), length(columns), dimnames = list(columns, c(kinds, columns)))
}

# The questions, as a matrix with a row for each column of the task and a column for each question.
chosen_contrasts <- function(terms, conditions) {
  asked <- tv_param("contrastes")
  lines <- if (!is.null(asked)) trimws(strsplit(gsub("\u2212", "-", asked), "[;\r\n]+")[[1]])
  lines <- lines[nzchar(lines)]
  if (length(lines) == 0) return(structure(terms[, conditions, drop = FALSE], sums = conditions))
  parts <- regmatches(lines, regexec("^([^=]*[^=[:space:]])\\s*=\\s*(.+)$", lines))
  wrong <- which(lengths(parts) == 0)
  if (length(wrong)) {
    tv_fail("O contraste “", lines[wrong[1]], "” precisa de um nome, o sinal de igual e uma soma, como “diferenca = a - b”.")
  }
  names <- vapply(parts, `[[`, "", 2)
  if (anyDuplicated(names)) tv_fail("Dois contrastes se chamam “", names[duplicated(names)][1], "”. Dê a cada um nome próprio.")
  sums <- vapply(parts, `[[`, "", 3)
  weights <- vapply(seq_along(sums), function(i) read_sum(sums[i], names[i], colnames(terms), conditions), numeric(ncol(terms)))
  contrasts <- terms %*% matrix(weights, ncol(terms))
  colnames(contrasts) <- names
  empty <- colSums(abs(contrasts)) < 1e-12
  if (any(empty)) tv_fail("O contraste “", names[empty][1], "” soma zero em todas as condições e não pergunta nada. Corrija os pesos.")
  structure(contrasts, sums = sums)
}

# The weights in "0,5*a + 0,5*b - c". A condition's name may hold blanks, signs and digits, so the longest name that fits
# counts.
read_sum <- function(text, contrast, names, conditions) {
  weights <- stats::setNames(numeric(length(names)), names)
  longest <- names[order(-nchar(names))]
  name_at <- function(text) {
    ends <- grepl("^\\s*([-+]|$)", substring(text, nchar(longest) + 1))
    c(longest[startsWith(text, longest) & ends], longest[startsWith(tolower(text), tolower(longest)) & ends])[1]
  }
  rest <- text
  while (nzchar(rest)) {
    signs <- regmatches(rest, regexpr("^[-+[:space:]]*", rest))
    after <- substring(rest, nchar(signs) + 1)
    weight <- (-1)^nchar(gsub("[^-]", "", signs))
    name <- name_at(after)
    if (is.na(name)) {
      number <- regmatches(after, regexpr("^[0-9]*[.,]?[0-9]+\\s*[*]?\\s*", after))
      if (length(number)) {
        weight <- weight * as.numeric(sub(",", ".", gsub("[*[:space:]]", "", number), fixed = TRUE))
        after <- substring(after, nchar(number) + 1)
        name <- name_at(after)
      }
    }
    if (is.na(name)) {
      tv_fail(
        "No contraste “", contrast, "” não entendi “", trimws(after), "”. Some condições com pesos, como “0,5*a - b”. As ",
        "condições são: ", paste(utils::head(conditions, 20), collapse = ", "), "."
      )
    }
    weights[name] <- weights[name] + weight
    rest <- trimws(substring(after, nchar(name) + 1))
  }
  weights
}

# --- The model of a run ---

fit_run <- function(run, number, conditions, terms, contrasts, told) {
  series <- tv_read_series(run$series_file, tv_param("limiar_mascara"), told = function(share) told(0.4 * share))
  name <- basename(run$series_file)
  count <- nrow(series$data)
  run$volume <- series$volume
  run$inside <- series$inside
  run$tr <- tv_repetition_time(series$volume)
  if (is.null(run$tr)) {
    tv_fail("O cabeçalho de “", name, "” não diz o tempo entre volumes. Escreva-o no parâmetro TR e execute de novo.")
  }
  table <- if (!is.null(run$table_file)) tv_read_volume_table(run$table_file, count)
  if (series$centred) check_cleaned(name, table)
  places <- tv_volume_places(if (!is.null(run$numbers_file)) tv_read_volume_table(run$numbers_file, count), count)
  run$times <- (places - 1 + tv_param("instante")) * run$tr
  run$events <- events_within(run$events, conditions, max(places) * run$tr, name, run$events_file)

  task <- task_columns(run$events, conditions, run$times, run$tr)
  colnames(task) <- rownames(terms)
  marks <- if (!is.null(run$censored_file)) tv_read_volume_table(run$censored_file, count)
  censored <- seq_len(count) %in% which(marks[["Censurado"]] == 1)
  odd <- odd_beside(series$data, task)
  censored <- tv_censor_odd(censored, odd, name, tv_param("picos_censura"))
  mean <- (colSums(series$data) - colSums(series$data[odd, , drop = FALSE])) / sum(!odd)
  nuisance <- cbind(confounds_of(table), drift(places, run$tr), constante = rep(1, count))
  run$design <- cbind(task, nuisance, censored_columns(censored))
  directions <- qr(scale(run$design, center = FALSE, scale = pmax(sqrt(colSums(run$design^2)), 1e-300)))
  spent <- directions$rank
  # A volume with a column of its own no longer counts, also where that column is among the table's.
  run$censored <- sum(rowSums(qr.Q(directions)[, seq_len(spent), drop = FALSE]^2) > 1 - 1e-8)
  if (count - spent < 10) {
    tv_fail(
      "Em “", name, "” sobrariam só ", max(0, count - spent), " graus de liberdade: o modelo gasta ", spent, " de ", count,
      " volumes. Use menos confundidores ou uma base com menos colunas."
    )
  }
  run$conditions <- describe(run, number, conditions, task)

  weights <- rbind(contrasts, matrix(0, ncol(run$design) - nrow(contrasts), ncol(contrasts)))
  rho <- switch(tv_param("ruido"), ar1 = "ar1", ar1_fixo = tv_param("rho"), ols = 0)
  fit <- tv_fit_series(series$data, run$design, weights, places, rho, function(share) told(0.4 + 0.6 * share))
  scale <- if (tv_param("escala") == "percentual") 100 / mean else rep(1, length(mean))
  run$effect <- sweep(fit$effect, 2, scale, "*")
  run$error <- sweep(fit$error, 2, abs(scale), "*")
  run[c("left", "rho")] <- fit[c("left", "rho")]
  run$shown <- best_voxel(series$data, run, number, ncol(task), scale)
  run
}

# A series without its mean signal has been through the regression of confounds.
check_cleaned <- function(name, table) {
  if (tv_param("escala") == "percentual") {
    tv_fail("“", name, "” já não tem o sinal médio, e a mudança em porcentagem não pode ser calculada. Escolha a unidade da série.")
  }
  if (!is.null(table) && tv_param("confundidores") != "nenhum") {
    tv_warn(
      "“", name, "” já não tem o sinal médio, como depois da regressão de confundidores, e eles entraram de novo no modelo. Se é ",
      "o caso, escolha não usar a tabela."
    )
  }
}

# The events of the conditions that touch the series. Times in milliseconds or volumes would leave nearly all of them out.
events_within <- function(events, conditions, end, name, file) {
  if (identical(conditions, "evento")) events$label[events$label %in% ""] <- "evento"
  events <- events[events$label %in% conditions, ]
  outside <- events$onset < 0 | events$onset >= end
  if (any(outside)) {
    told <- table(events$label[outside])
    sentence <- paste0(
      "Em “", basename(file), "”, ", sum(outside), " de ", nrow(events), " eventos começam fora da série “", name, "”, que vai ",
      "de 0 a ", tv_number(end), " s: ", tv_enumeration(paste0(names(told), " (", told, ")")), "."
    )
    if (mean(outside) > 0.5) tv_fail(sentence, " A coluna onset precisa estar em segundos desde o primeiro volume. Corrija-a.")
    tv_warn(sentence)
  }
  # What began shortly before the first volume still answers in it.
  events[events$onset < end & events$onset + events$duration > -tv_response_length(), ]
}

task_columns <- function(events, conditions, times, tr) {
  columns <- function(events) {
    if (tv_param("base") == "fir") {
      tv_bin_columns(events, times, tv_param("fir_janela"), tv_param("fir_compartimentos"))
    } else {
      tv_response_columns(events, times, tv_param("base"), tr / tv_param("microtempo"))
    }
  }
  if (tv_param("duracao") == "impulso") events$duration <- rep(0, nrow(events))
  do.call(cbind, lapply(conditions, function(condition) {
    some <- events[events$label == condition, ]
    some$weight <- rep(1, nrow(some))
    cbind(columns(some), if (!is.null(tv_param("modulador"))) columns(modulated(some, condition)))
  }))
}

# Weighted by the modulator, centred so that the condition's own effect stays that of its mean event.
modulated <- function(events, condition) {
  value <- events$value
  if (!is.numeric(value) && !all(is.na(value))) {
    tv_fail("O modulador “", tv_param("modulador"), "” precisa ter só números, e em “", condition, "” há textos. Corrija os eventos.")
  }
  missing <- is.na(value)
  if (any(missing)) {
    tv_warn("Eventos de “", condition, "” sem valor em “", tv_param("modulador"), "”, que contam com a média: ", sum(missing), ".")
  }
  events$weight <- if (all(missing)) rep(0, nrow(events)) else ifelse(missing, 0, value - mean(value, na.rm = TRUE))
  events
}

confounds_of <- function(table) {
  if (is.null(table) || tv_param("confundidores") == "nenhum") return(NULL)
  names <- if (tv_param("confundidores") == "movimento") intersect(tv_motion_names(), names(table)) else tv_numeric_cols(table)
  names <- names[!tolower(names) %in% DIAGNOSTICS]
  if (length(names) == 0) {
    tv_fail(
      "A tabela por volume não tem as colunas de movimento ", tv_enumeration(tv_motion_names()), ". Se elas têm outros nomes, ",
      "use todas as colunas numéricas."
    )
  }
  columns <- as.matrix(table[names])
  # Derivatives have no value in the first volume.
  columns <- apply(columns, 2, function(values) replace(values, is.na(values), mean(values, na.rm = TRUE)))
  sweep(columns, 2, colMeans(columns))
}

DIAGNOSTICS <- c("volume", "fd", "framewise_displacement", "dvars", "std_dvars", "censurado", "constante")

drift <- function(places, tr) {
  switch(tv_param("tendencia"),
    cosseno = tv_slow_cosines(places, max(places), tr, tv_param("corte_passa_alta")),
    polinomio = {
      powers <- stats::poly(places, tv_param("grau_polinomio"))
      matrix(powers, length(places), dimnames = list(NULL, paste0("tendencia_", seq_len(ncol(powers)))))
    }
  )
}

# Which volumes lie far from the series' level once the answers to the task are taken out of it.
odd_beside <- function(data, task) {
  some <- data[, unique(round(seq(1, ncol(data), length.out = 5000))), drop = FALSE]
  tv_odd_volumes(tv_project_out(some, sweep(task, 2, colMeans(task)))$data)
}

# A column for each censored volume, which takes it out of the fit.
censored_columns <- function(censored) {
  marked <- which(censored)
  if (length(marked) == 0) return(NULL)
  spikes <- outer(seq_along(censored), marked, "==") + 0
  colnames(spikes) <- paste0("censura_", marked)
  spikes
}

# How many events each condition has, and how well it can be told from everything else in the model.
describe <- function(run, number, conditions, task) {
  first <- 1 + (seq_along(conditions) - 1) * ncol(task) / length(conditions)
  rows <- lapply(seq_along(conditions), function(i) {
    column <- task[, first[i]]
    about <- column - mean(column)
    others <- run$design[, -first[i], drop = FALSE]
    inflation <- if (any(about != 0)) sum(about^2) / max(sum(tv_project_out(column, others)$data^2), 1e-12 * sum(about^2)) else NA
    if (isTRUE(inflation > 5)) {
      alike <- suppressWarnings(abs(stats::cor(column, others)))
      tv_warn(
        "Na corrida ", number, ", a condição “", conditions[i], "” quase não se distingue de outras colunas do modelo, sobretudo ",
        "de “", colnames(others)[which.max(alike)], "”: seu efeito fica incerto."
      )
    }
    data.frame(
      Corrida = number, Condição = conditions[i], Eventos = sum(run$events$label == conditions[i]),
      `Altura da resposta esperada` = max(abs(column)), `Inflação da variância` = inflation, check.names = FALSE
    )
  })
  do.call(rbind, rows)
}

# The voxel that fits the first contrast best: its signal without confounds and drift, and what the task explains of it.
# NULL when this run doesn't answer that contrast.
best_voxel <- function(data, run, number, task, scale) {
  t <- run$effect[1, ] / run$error[1, ]
  if (!any(is.finite(t))) return(NULL)
  at <- which.max(replace(t, !is.finite(t), -Inf))
  fit <- stats::lm.fit(run$design, data[, at])
  model <- drop(run$design[, seq_len(task), drop = FALSE] %*% ifelse(is.na(fit$coefficients), 0, fit$coefficients)[seq_len(task)])
  # A censored volume would lie on the model by itself.
  censored <- rowSums(run$design[, startsWith(colnames(run$design), "censura_"), drop = FALSE]) > 0
  signal <- replace(model + fit$residuals, censored, NA)
  list(run = number, times = run$times, signal = scale[at] * signal, model = scale[at] * model, events = run$events)
}

# --- All runs ---

check_answers <- function(runs, contrasts) {
  for (k in seq_len(ncol(contrasts))) {
    answers <- vapply(runs, function(run) !is.na(run$effect[k, 1]), NA)
    if (any(answers)) {
      if (!all(answers)) {
        tv_warn("O contraste “", colnames(contrasts)[k], "” só pôde ser estimado em ", sum(answers), " de ", length(runs), " corridas.")
      }
      next
    }
    design <- runs[[1]]$design
    used <- rownames(contrasts)[contrasts[, k] != 0]
    empty <- used[colSums(abs(design[, used, drop = FALSE])) == 0]
    alike <- colnames(design)[!tv_answerable(design, diag(ncol(design)))]
    tv_fail(
      "O contraste “", colnames(contrasts)[k], "” não pode ser estimado: ",
      if (length(empty)) {
        paste0("nenhum evento dentro da série preenche ", tv_enumeration(utils::head(paste0("“", empty, "”"), 5)), ".")
      } else {
        paste0("os dados não separam ", tv_enumeration(utils::head(paste0("“", alike, "”"), 8)), ", que juntas dizem o mesmo.")
      },
      " Mude os contrastes, as condições ou a base."
    )
  }
}

# The mean of the runs' effects, each weighted by its precision, in the voxels that all of them have.
combined <- function(runs, contrasts) {
  inside <- Reduce(intersect, lapply(runs, `[[`, "inside"))
  if (length(inside) == 0) tv_fail("As corridas não têm nenhum voxel em comum. Realinhe-as sobre a mesma referência.")
  weight <- total <- matrix(0, ncol(contrasts), length(inside))
  for (run in runs) {
    some <- match(inside, run$inside)
    effect <- run$effect[, some, drop = FALSE]
    precision <- 1 / run$error[, some, drop = FALSE]^2
    known <- is.finite(precision) & is.finite(effect)
    weight <- weight + ifelse(known, precision, 0)
    total <- total + ifelse(known, precision * effect, 0)
  }
  answers <- vapply(runs, function(run) !is.na(run$effect[, 1]), logical(ncol(contrasts)))
  list(
    volume = runs[[1]]$volume, inside = inside, effect = total / weight, error = 1 / sqrt(weight),
    left = sum(vapply(runs, `[[`, 0, "left")), runs = rowSums(matrix(answers, ncol(contrasts)))
  )
}

# What a usual event of each contrast's conditions is: how long it "lasts" (s), and the "height" of the response to it alone where an effect
# of 1 is the plateau of a long block. NA where the conditions have events of unlike lengths, whose responses have no height in common.
usual_events <- function(contrasts, conditions, runs) {
  if (tv_param("base") == "fir") return(data.frame(lasts = 0, height = rep(1, ncol(contrasts))))
  events <- do.call(rbind, lapply(runs, function(run) run$events[c("label", "duration")]))
  if (tv_param("duracao") == "impulso") events$duration <- 0
  # Each condition has as many columns.
  condition <- rep(conditions, each = nrow(contrasts) / length(conditions))
  do.call(rbind, lapply(seq_len(ncol(contrasts)), function(k) {
    some <- events[events$label %in% condition[contrasts[, k] != 0], ]
    lasts <- tapply(some$duration, some$label, stats::median)
    height <- vapply(lasts, function(duration) {
      times <- seq(0, duration + tv_response_length(), 0.1)
      max(tv_response_columns(data.frame(onset = 0, duration = duration, weight = 1), times, "dupla_gama", 0.05))
    }, 0)
    data.frame(lasts = mean(lasts), height = if (max(height) <= 1.05 * min(height)) mean(height) else NA)
  }))
}

# Values of a fit's voxels as an array, with 0 elsewhere and where a voxel never changes.
whole_map <- function(fit, values) tv_series_map(fit, ifelse(is.finite(values), values, 0))

strongest <- function(whole, contrasts) {
  rows <- lapply(seq_len(ncol(contrasts)), function(k) {
    t <- whole$effect[k, ] / whole$error[k, ]
    at <- which.max(t)
    place <- whole$volume$affine %*% c(arrayInd(whole$inside[at], whole$volume$dim) - 1, 1)
    data.frame(
      Contraste = colnames(contrasts)[k], t = t[at], x = round(place[1]), y = round(place[2]), z = round(place[3]),
      effect = whole$effect[k, at], error = whole$error[k, at], least = min(t, na.rm = TRUE), runs = whole$runs[k]
    )
  })
  do.call(rbind, rows)
}

save_maps <- function(fit, contrasts, name, run = NULL) {
  plain <- gsub("[^A-Za-z0-9]", "", iconv(colnames(contrasts), "UTF-8", "ASCII//TRANSLIT", sub = ""))
  plain <- make.unique(ifelse(nzchar(plain), plain, paste0("contraste", seq_along(plain))), "x")
  for (k in which(!is.na(fit$effect[, 1]) | is.null(run))) {
    maps <- list(t = fit$effect[k, ] / fit$error[k, ], efeito = fit$effect[k, ], erro = fit$error[k, ])
    titles <- c(t = "Mapa de t", efeito = "Mapa do efeito", erro = "Mapa do erro-padrão")
    for (kind in names(maps)) {
      tv_save_nifti(
        paste0(titles[[kind]], ", ", colnames(contrasts)[k], if (!is.null(run)) paste0(", corrida ", run)),
        whole_map(fit, maps[[kind]]), tv_derived_name(name, paste0(kind, toupper(substr(plain[k], 1, 1)), substring(plain[k], 2))),
        fit$volume, type = "float32"
      )
    }
  }
}

# --- What is shown ---

# The end of the sentence on each contrast's strongest voxel. Only a condition alone changes the signal itself: a sum of several is
# nothing that an event does, and a modulator counts by its units. The parts of a FIR model are means and no peak.
told_changes <- function(change, lasts, contrasts, conditions) {
  size <- paste0(tv_number(change), if (tv_param("escala") == "percentual") "%")
  if (tv_param("base") == "fir") return(paste0(", com efeito de ", size, if (tv_param("escala") == "percentual") " do sinal", "."))
  sums <- attr(contrasts, "sums")
  modulator <- tv_param("modulador")
  by_unit <- apply(contrasts, 2, function(weights) {
    !is.null(modulator) && all(endsWith(rownames(contrasts)[weights != 0], paste0(":", modulator)))
  })
  ifelse(
    is.na(change), ". As condições têm eventos de durações diferentes, e não há uma mudança do sinal que valha para todas.",
    paste0(
      ", onde ", ifelse(sums %in% conditions, "o sinal muda ", paste0("“", sums, "” dá ")), size, " no pico de um evento",
      ifelse(lasts > 0, paste0(" de ", tv_number(lasts), " s"), ""),
      ifelse(by_unit, paste0(", por unidade de “", modulator, "”"), ""), "."
    )
  )
}

verdict <- function(runs, conditions, whole, peaks) {
  first <- runs[[1]]
  rho <- vapply(runs, `[[`, 0, "rho")
  censored <- vapply(runs, `[[`, 0, "censored")
  paste0(
    "O modelo foi ajustado a ", if (length(runs) == 1) "uma corrida" else paste(length(runs), "corridas"), " com ",
    tv_enumeration(vapply(runs, function(run) as.character(nrow(run$design) - run$censored), "")), " volumes",
    if (any(censored > 0)) paste0(" (além dos censurados: ", tv_enumeration(censored), ")"), ", TR de ", tv_number(first$tr), " s ",
    if (tv_param("tr") > 0) "informado" else "do cabeçalho", ", em ", length(whole$inside), " voxels. ",
    "Condições: ", tv_enumeration(conditions$used), ". ",
    if (length(conditions$left)) paste0("Ficaram fora do modelo: ", tv_enumeration(conditions$left), ". "),
    if (length(conditions$rest)) {
      paste0("A linha de base inclui ", tv_enumeration(paste0("“", conditions$rest, "”")), "; para um modelo com o repouso, escreva todas as condições em “Condições”. ")
    },
    if (is.null(first$table_file)) "Nenhuma tabela de confundidores foi usada. ",
    switch(tv_param("ruido"),
      ar1 = paste0("O ruído de volumes vizinhos tem correlação de ", tv_enumeration(tv_number(rho, 2)), ", e o modelo a desconta. "),
      ar1_fixo = paste0("A correlação entre volumes vizinhos foi fixada em ", tv_number(rho[1]), ". "),
      "O ruído foi tomado como independente: os valores t são otimistas e não servem para concluir nada. "
    ),
    "Restam ", whole$left, " graus de liberdade.\n\n",
    paste0(
      peaks$Contraste, ": o maior t é ", tv_number(peaks$t), ", em (", tv_number(peaks$x), ", ", tv_number(peaks$y), ", ",
      tv_number(peaks$z), ") mm", peaks$told, collapse = "\n"
    ),
    if (tv_param("base") != "fir") {
      paste0(
        "\n\nNos mapas e nas tabelas os efeitos têm outra escala: ",
        "a da altura que a resposta atinge num bloco longo, ou de um impulso de área 1. O t é o mesmo."
      )
    },
    "\n\nOs mapas não têm limiar. Entre milhares de voxels alguns têm t alto por acaso, e o efeito no melhor voxel sai ",
    "exagerado: leve os mapas de efeito de todos os participantes à análise de grupo para concluir algo."
  )
}

draw_voxel <- function(shown) {
  conditions <- unique(shown$events$label)
  colours <- tv_palette(2 + length(conditions))[-(1:2)]
  tv_legend(c("sinal", "modelo", conditions), c("grey65", tv_palette(1), colours), lty = 1)
  tv_frame(range(shown$times), range(shown$signal, shown$model, na.rm = TRUE), "Tempo (s)", if (tv_param("escala") == "percentual") "Sinal (%)" else "Sinal")
  low <- graphics::par("usr")[3]
  events <- shown$events
  graphics::segments(
    events$onset, low, events$onset + pmax(events$duration, 0.004 * diff(range(shown$times))), low, lwd = 8, lend = 1,
    col = colours[match(events$label, conditions)], xpd = NA
  )
  graphics::lines(shown$times, shown$signal, col = "grey65")
  graphics::lines(shown$times, shown$model, col = tv_palette(1), lwd = 2.5)
}

draw_design <- function(run) {
  columns <- run$design[, colnames(run$design) != "constante", drop = FALSE]
  columns <- sweep(columns, 2, colMeans(columns))
  columns <- sweep(columns, 2, pmax(apply(abs(columns), 2, max), 1e-12), "/")
  names <- colnames(columns)
  many <- length(names) > 40
  graphics::par(cex.axis = 0.7)
  graphics::plot.new()
  # As much room as the longest name takes; what would take half of the picture is cut in its middle.
  most <- 0.42 * graphics::par("din")[2]
  long <- which(graphics::strwidth(names, "inches", cex = 0.7) > most)
  names[long] <- vapply(names[long], function(name) tv_fit_text(name, 0.75 * most, cex = 0.7)$text, "")
  room <- max(graphics::strwidth(names, "inches", cex = 0.7)) + 0.3
  graphics::par(new = TRUE)
  if (!many) graphics::par(mai = replace(graphics::par("mai"), 1, room))
  graphics::plot.new()
  graphics::plot.window(c(0, ncol(columns)), c(nrow(columns) + 0.5, 0.5), xaxs = "i", yaxs = "i")
  graphics::rasterImage(tv_two_sided_colours(columns), 0, nrow(columns) + 0.5, ncol(columns), 0.5, interpolate = FALSE)
  graphics::axis(2, lwd = 0, lwd.ticks = 1)
  graphics::title(ylab = "Volume")
  if (many) graphics::title(xlab = "Regressores") else graphics::axis(1, seq_along(names) - 0.5, names, lwd = 0, las = 2)
}

tv_run(analysis())
