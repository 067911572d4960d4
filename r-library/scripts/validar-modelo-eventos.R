#' id: validar-modelo-eventos
#' title: Validar um modelo de eventos
#' summary: Compara o que um modelo marcou num registro com o que uma pessoa marcou: eventos
#'   achados, perdidos e falsos ou, no sono, a concordância dos estágios.
#' description: As duas tabelas são do mesmo registro e têm as colunas “onset” e “duration”, em segundos. Um evento é achado quando alguma marca do modelo se sobrepõe a ele, e uma marca do modelo é falsa quando não se sobrepõe a nenhum evento. Se a referência traz também outras marcas, como olhos fechados, contam só as que dizem o que o modelo procura, ou crises. Um instante “Início da crise” e o “Fim da crise” que o segue são um evento só.
#' Quando as duas tabelas trazem estágios do sono, o resultado é o kappa de Cohen, comparado a cada 30 segundos onde as duas dizem um estágio.
#' Uma noite ou um registro é um caso só, por mais eventos que tenha. Por isso não há intervalos de confiança.
#' category: qualidade
#' inputs: table | 2 | 2 | A tabela de referência e, depois, a do modelo
#' param: modelo | Modelo | string |  | required=true, help=O identificador do modelo medido, como
#'   está na tela Modelos de IA. Com ele o cartão acha, na pasta da execução que fez as predições,
#'   com que pesos elas foram feitas.
#' param: duracao_h | Duração do registro (h) | number |  | min=0, help=Opcional. Com ela o
#'   resultado diz quantas marcas falsas o modelo faz por dia. Sem ela vale a coluna
#'   “recordingDuration” das tabelas, se houver.
#' param: origem_referencia | De onde vem a referência | select | manual | options=manual:Feita por
#'   uma pessoa, sem ver a saída do modelo, revisada:Saída de um modelo, corrigida por uma pessoa, externa:De
#'   um conjunto público ou de outro grupo, help=Fica registrado com o resultado. Uma referência
#'   que partiu da saída do modelo deixa o resultado melhor do que é.
#' param: criterio_estudo | Critério do seu estudo | string |  | help=Opcional: o que o seu estudo
#'   considera suficiente, escrito antes de medir. Fica ao lado dos números; o cartão não julga por
#'   ele.
#' tags: validação, eventos, sono, crises, EEG, inteligência artificial, tabela
#' estimatedTime: alguns segundos
#' references: Cohen J. A coefficient of agreement for nominal scales. Educ Psychol Meas. 1960;20(1):37-46.

source(file.path(Sys.getenv("TV_LIB_DIR"), "trevalion.R"), encoding = "UTF-8")

analysis <- function() {
  sides <- lapply(c(reference = 1, prediction = 2), function(n) {
    events <- tv_read_events(tv_file(n))
    # Tables of seizures say so when there is none.
    from_start_to_end(without_ends_of_recording(events[!tv_is_remark(events$label) & tolower(events$label) != "bckg", ]))
  })
  stages <- lapply(sides, tv_sleep_stages)
  # Heartbeats are called "R", too, and nothing else.
  is_night <- all(vapply(stages, nrow, 0L) > 0) && any(c(sides$reference$label, sides$prediction$label) != "R")
  if (is_night && length(unique(stages$reference$stage)) > 1 && all(vapply(sides, tells_stage_of_events, NA))) {
    tv_warn_first("As duas tabelas dizem em que estágio do sono cada evento foi: contaram todos. Se alguns não são eventos a achar, tire-os da tabela.")
    is_night <- FALSE
    sides <- lapply(sides, function(events) replace(events, "label", ""))
  }
  summary <- if (is_night) compare_stages(stages, sides) else compare_events(sides)
  # Night by night, not event by event: one recording is one case.
  tv_save_validation(summary, 1, tv_param("modelo"), tv_file(2))
}

# Whether the stages are those in which events happened: these leave most of the time free and don't last 10, 20 or 30 seconds, as epochs do.
tells_stage_of_events <- function(events) {
  covered(events) < 0.5 * (max(events$onset) - min(events$onset)) && any(events$duration %% 10 > 0.01)
}

# Only their order tells the two tables apart.
which_is_which <- function() {
  names <- tv_file_names()
  paste0("A referência é “", names[1], "”, e o modelo, “", names[2], "”. Se for o contrário, troque a ordem dos arquivos.")
}

NOT_MEASURED <- list(sensibilidade = NULL, precisao = NULL, f1 = NULL, falsos_positivos_dia = NULL, kappa = NULL)

# NOT_MEASURED with those that were.
summary_of <- function(...) {
  measured <- Filter(is.finite, list(...))
  utils::modifyList(NOT_MEASURED, lapply(measured, function(value) list(media = value)), keep.null = TRUE)
}

# --- Events ---

compare_events <- function(sides) {
  reference <- sides$reference
  prediction <- sides$prediction
  if (nrow(reference) + nrow(prediction) == 0) {
    tv_fail("Nenhuma das duas tabelas tem eventos, e assim não há o que medir. Confira os arquivos.")
  }
  reference <- events_to_find(reference, prediction)
  instants <- c(reference$duration, prediction$duration) == 0
  if (all(instants)) {
    tv_warn("Os eventos são instantes, sem duração: só os que começam no mesmo instante contam como achados.")
  }
  found <- meets(reference, prediction)
  right <- meets(prediction, reference)
  sensitivity <- mean(found)
  precision <- mean(right)
  f1 <- if (any(found)) 2 * sensitivity * precision / (sensitivity + precision) else 0
  hours <- hours_recorded()
  per_day <- sum(!right) / hours * 24

  if (nrow(reference)) tv_metric("Sensibilidade", sensitivity, description = "Eventos da referência que o modelo achou.")
  if (nrow(prediction)) tv_metric("Precisão", precision, description = "Marcas do modelo que são eventos da referência.")
  tv_metric("F1", f1)
  if (is.finite(per_day)) tv_metric("Marcas falsas por dia", per_day)
  events <- rbind(
    data.frame(De = rep("referência", nrow(reference)), reference, Resultado = ifelse(found, "achado", "perdido")),
    data.frame(De = rep("modelo", nrow(prediction)), prediction, Resultado = ifelse(right, "certa", "falsa"))
  )
  wrong <- events[events$Resultado %in% c("perdido", "falsa"), ]
  wrong <- wrong[order(-wrong$duration), ]
  marked <- tell_time_marked(reference, prediction, hours)
  tv_text("Resultado", c(
    which_is_which(),
    paste0(
      "O modelo achou ", sum(found), " de ", tv_counted(nrow(reference), "evento", "eventos"), " e fez ",
      tv_counted(sum(!right), "marca falsa", "marcas falsas"), "."
    ),
    if (nrow(wrong)) {
      paste0(
        "O erro mais longo: ", if (wrong$Resultado[1] == "falsa") "uma marca falsa" else "um evento perdido", " em ",
        clock(wrong$onset[1]), ", de ", tv_number(wrong$duration[1]), " s."
      )
    },
    marked
  ))
  tv_plot("Eventos ao longo do registro", draw_events(events, wrong), "Com o horário dos erros mais longos.", height = 3.4)
  tv_table("Eventos", stats::setNames(
    events[order(events$onset), ], c("De", "Início (s)", "Duração (s)", "Rótulo", "Resultado")
  ))
  summary_of(sensibilidade = sensitivity, precisao = precision, f1 = f1, falsos_positivos_dia = per_day)
}

# The beginning and the end of the recording are no events. "EEG onset" is a seizure's, but "Início do EEG" is so only where it stands
# several times.
without_ends_of_recording <- function(events) {
  marks <- read_ends(events$label)
  of_recording <- marks$of %in% RECORDING & (marks$begins | marks$ends) & marks$once & !grepl("onset|offset", events$label, ignore.case = TRUE)
  events[!(of_recording & events$duration == 0), ]
}

# An instant called "Início da crise", or only "Crise", and the "Fim da crise" that follows it are one event, and so are "Crise" and a
# mere "Fim" right after it, where that stands several times.
from_start_to_end <- function(events) {
  marks <- read_ends(events$label)
  if (!any(marks$ends)) return(events)
  instant <- events$duration == 0
  mere_end <- marks$ends & !nzchar(marks$of) & !marks$once
  row <- seq_along(instant)
  joined <- logical(length(row))
  for (i in which(instant & !marks$ends & (nzchar(marks$of) | marks$begins))) {
    following <- which(instant & (marks$of == marks$of[i] & row > i | mere_end & row == i + 1))[1]
    if (!marks$ends[following] %in% TRUE) next
    events$duration[i] <- events$onset[following] - events$onset[i]
    joined[following] <- TRUE
  }
  events[!joined, ]
}

# What each mark is "of", such as "crise", whether it says that this begins or ends, and whether no other mark says the same.
read_ends <- function(labels) {
  words <- words_of(labels)
  has <- function(names) vapply(words, function(own) any(names %in% own), NA)
  of <- vapply(words, function(own) paste(setdiff(own, c(BEGINS, ENDS, "da", "de", "del", "do", "la", "of", "the")), collapse = " "), "")
  ends <- has(ENDS)
  list(of = of, begins = has(BEGINS), ends = ends, once = stats::ave(seq_along(of), of, ends, FUN = length) == 1)
}

# In plain letters and without a plural's s, as words_of() gives them.
BEGINS <- c(
  "inicio", "inicia", "comeco", "comeca", "comienzo", "comienza", "empieza", "start", "started", "begin", "beginning", "began", "onset", "on"
)
ENDS <- c("fim", "final", "fin", "termino", "termina", "end", "ending", "ended", "offset", "off", "stop", "stopped")
RECORDING <- c("registro", "gravacao", "exame", "recording", "record", "exam", "grabacion", "eeg")

# Beside what a model looks for, a reference may hold other marks, such as closed eyes: only the kinds count that name what the
# model's events name, or seizures. Where neither tells, all do. The person hears first which they are.
events_to_find <- function(reference, prediction) {
  kinds <- unique(reference$label)
  seizure <- names_seizure(kinds)
  of_seizures <- names_seizure(prediction$label)
  # The word alone would also find what lies before or after a seizure.
  asked <- words_of(unique(prediction$label[!of_seizures]))
  named <- vapply(words_of(kinds), function(kind) {
    any(vapply(asked, function(model) length(kind) && length(model) && (all(kind %in% model) || all(model %in% kind)), NA))
  }, NA)
  named <- named | kinds %in% setdiff(prediction$label, "")
  if (any(of_seizures) || !any(named)) named <- named | seizure
  if (holds_stages(reference, prediction, any(named))) {
    tv_fail(
      "“", tv_file_names()[1], "” tem uma marca para cada momento", if (length(kinds) > 1) paste0(" (", tv_listed(kinds, 10), ")"), ", e assim o ",
      "modelo acharia tudo. Se são estágios do sono, chame a coluna deles de “trial_type” e os estágios de W, N1, N2, N3 e R nas duas tabelas; se ",
      "não, deixe nelas só os eventos a achar."
    )
  }
  if (length(kinds) < 2) return(reference)
  if (!any(named)) {
    tv_warn_first(
      "A referência tem marcas de ", length(kinds), " tipos, e nenhum diz o que o modelo marca: contaram todos (", tv_listed(kinds, 10),
      "). Se alguns não são eventos a achar, tire-os da tabela."
    )
    return(reference)
  }
  if (!all(named)) {
    tv_warn_first("Contaram como eventos a achar: ", tv_listed(kinds[named], 10), ". Não contaram: ", tv_listed(kinds[!named], 10), ".")
  }
  reference[reference$label %in% kinds[named], ]
}

# Whether the marks are stages: in both tables they leave no time free, and something tells the reference's apart. Where its labels do, and
# none "named" what the model marks, it alone tells. A few marks may lie side by side by chance, and the parts of a seizure always do.
holds_stages <- function(reference, prediction, named) {
  if (nrow(reference) + nrow(prediction) < 20 || all(names_seizure(reference$label))) return(FALSE)
  kinds <- what_tells_apart(reference, tv_file(1))
  alone <- !named && length(unique(reference$label)) > 1
  length(kinds) > 0 && leaves_no_time(reference, kinds) && (alone || leaves_no_time(prediction, what_tells_apart(prediction, tv_file(2))))
}

# The labels or, where these are all alike, the other columns of few kinds: nobody knows the heading of some stages.
what_tells_apart <- function(events, path) {
  if (length(unique(events$label)) > 1) return(list(events$label))
  table <- tv_read_table(path)
  times <- lapply(c("onset", "duration"), tv_event_column, table = table)
  Filter(function(values) length(unique(values)) %in% 2:10 && !any(vapply(times, identical, NA, values)), table)
}

# Whether marks cover the time between the first and the last. Without durations they lie equally far apart, or none is of the kind before it.
leaves_no_time <- function(events, kinds) {
  if (any(events$duration > 0)) return(covered(events) > 0.95 * (max(events$onset + events$duration) - min(events$onset)))
  changes <- function(values) length(unique(values)) %in% 3:7 && isTRUE(all(values[-1] != values[-length(values)]))
  length(unique(round(diff(events$onset), 2))) == 1 || any(vapply(kinds, changes, NA))
}

# The words of each label in plain letters and without a plural's s: "CriseON" has two.
words_of <- function(labels) {
  plain <- iconv(gsub("(?<=\\p{Ll})(?=\\p{Lu})", " ", labels, perl = TRUE), "UTF-8", "ASCII//TRANSLIT", sub = "")
  lapply(strsplit(tolower(plain), "[^a-z]+"), function(words) sub("s$", "", words[nchar(words) > 1]))
}

# Annotators also write codes that end in sz, such as fnsz. What lies before, between and after seizures is none, and neither is
# one that isn't epileptic.
names_seizure <- function(labels) {
  seizure <- "(crise|crisi|seizure|seiz|convul[a-z]*|ictal|[a-z]{0,2}sz)"
  none <- paste0("\\b(sem|sin|nao|no|non|pre|pos|post|inter|anti|fim|fin|final|end)( d[aeo]l?| of)* ", seizure, "\\b|", seizure, " (fim|fin|final|end|offset)\\b|\\b(nao|non?) ?epil|\\bps(ico|ycho)gen")
  text <- vapply(words_of(labels), paste, "", collapse = " ")
  grepl(paste0("\\b", seizure, "\\b"), text) & !grepl(none, text)
}

# One mark over a whole recording finds every event and is never false: only the time that it covers tells.
tell_time_marked <- function(reference, prediction, hours) {
  marked <- covered(prediction)
  if (marked == 0) return(NULL)
  end <- max(reference$onset + reference$duration, prediction$onset + prediction$duration)
  outside <- (covered(rbind(reference, prediction)) - covered(reference)) / marked
  told <- paste0(
    "As marcas do modelo cobrem ", tv_number(100 * marked / max(end, 3600 * hours, na.rm = TRUE)), "% do registro",
    if (is.na(hours)) " até o último evento", ", e ", tv_number(100 * outside), "% do tempo marcado fica fora dos eventos."
  )
  if (outside <= 0.5) return(told)
  tv_warn_first(told, " Sensibilidade, precisão e F1 contam as marcas, e não a duração delas.")
  NULL
}

# How many seconds lie in one of the events or in several.
covered <- function(events) {
  events <- events[order(events$onset), ]
  to <- events$onset + events$duration
  reached <- c(-Inf, cummax(to))[seq_along(to)]
  sum(pmax(0, to - pmax(events$onset, reached)))
}

# As the person says, or the tables do; NA when nobody knows.
hours_recorded <- function() {
  hours <- tv_param("duracao_h")
  if (isTRUE(hours > 0)) return(hours)
  seconds <- unlist(lapply(tv_files(), function(path) {
    table <- tv_read_table(path)
    told <- table[tolower(names(table)) == "recordingduration"]
    Filter(is.finite, unlist(Filter(is.numeric, told)))
  }))
  if (length(seconds) && max(seconds) > 0) max(seconds) / 3600 else NA
}

# Which events share some time with one of the others. An instant does so from the first to the last moment of an event.
meets <- function(events, others) {
  to <- events$onset + events$duration
  others_to <- others$onset + others$duration
  vapply(seq_len(nrow(events)), function(i) {
    shared <- pmin(to[i], others_to) - pmax(events$onset[i], others$onset)
    any(shared > 0 | (shared == 0 & (events$duration[i] == 0 | others$duration == 0)))
  }, NA)
}

# Seconds since the beginning as h:min:s.
clock <- function(seconds) {
  seconds <- round(seconds)
  sprintf("%d:%02d:%02d", seconds %/% 3600, seconds %/% 60 %% 60, seconds %% 60)
}

draw_events <- function(events, wrong) {
  colours <- c(achado = tv_palette()[1], perdido = tv_palette()[5], certa = tv_palette()[1], falsa = tv_palette()[2])
  tv_legend(c("Achado", "Perdido", "Marca falsa"), colours[c("achado", "perdido", "falsa")])
  end <- max(events$onset + events$duration)
  tv_frame_rows(c("Referência", "Modelo"), c(0, end) / 60, "Tempo (min)")
  row <- ifelse(events$De == "modelo", 1, 2)
  graphics::rect(
    events$onset / 60, row - 0.25, (events$onset + events$duration) / 60, row + 0.25,
    col = colours[events$Resultado], border = colours[events$Resultado]
  )
  named <- utils::head(wrong, 20)
  if (nrow(named)) {
    at <- ifelse(named$De == "modelo", 1, 2)
    tv_name_points((named$onset + named$duration / 2) / 60, at + ifelse(at == 2, 0.25, -0.25), clock(named$onset), at == 2)
  }
}

# --- Sleep stages ---

EPOCH_S <- 30

compare_stages <- function(stages, sides) {
  for (i in 1:2) expect_known_names(tv_file_names()[i], sides[[i]], stages[[i]])
  from <- max(vapply(stages, function(side) min(side$from), 0))
  to <- min(vapply(stages, function(side) max(side$to), 0))
  # In the middle of each epoch, so that rounded times don't matter.
  times <- if (to > from) seq(from + EPOCH_S / 2, to, EPOCH_S) else numeric(0)
  both <- lapply(stages, tv_stage_at, times)
  scored <- !is.na(both$reference) & !is.na(both$prediction)
  if (!any(scored)) {
    tv_fail("As duas tabelas não dizem estágios para o mesmo tempo. Confira se são do mesmo registro.")
  }
  for (i in 1:2) warn_of_unknown(tv_file_names()[i], sides[[i]], stages[[i]], times, both[[3 - i]])
  reference <- both$reference[scored]
  prediction <- both$prediction[scored]
  kappa <- tv_kappa(reference, prediction)
  names <- intersect(tv_stage_names(), c(reference, prediction))
  each <- data.frame(Estágio = names, t(vapply(names, function(name) {
    hits <- sum(reference == name & prediction == name)
    c(sum(reference == name), sum(prediction == name), hits / sum(reference == name), hits / sum(prediction == name))
  }, numeric(4))))
  names(each)[-1] <- c("Épocas na referência", "Épocas no modelo", "Sensibilidade", "Precisão")
  known <- each[is.finite(each$Sensibilidade), ]
  known <- known[order(known$Sensibilidade), ]

  tv_metric("Kappa", kappa, description = "0: como por acaso; 1: os mesmos estágios.")
  tv_metric("Épocas iguais (%)", 100 * mean(reference == prediction))
  tv_metric("Épocas comparadas", length(reference), description = paste("De", EPOCH_S, "segundos."))
  tv_text("Resultado", c(which_is_which(), paste0(
    "Modelo e referência dão o mesmo estágio a ", tv_number(100 * mean(reference == prediction)), "% das épocas; descontado o ",
    "acaso, a concordância é ", tv_number(kappa), " (kappa). O modelo erra mais em ", known$Estágio[1], ": acha ",
    tv_number(100 * known$Sensibilidade[1]), "% dele."
  )))
  tv_plot(
    "Quanto de cada estágio o modelo acha", tv_draw_intervals(known$Estágio, known$Sensibilidade, xlab = "Sensibilidade"),
    "O pior em cima.", height = 3.4
  )
  tv_table("Estágios", each)
  summary_of(kappa = kappa)
}

# Every night has wakefulness and N2: a table that lacks one of them calls it by a name that we don't know, if such names fill a part of it.
expect_known_names <- function(file, marks, stages) {
  lacking <- setdiff(c("W", "N2"), stages$stage)
  named <- tv_named_stages(marks$label)
  unknown <- is.na(named) & !tv_is_unscored(marks$label) & !marks$label %in% if (!tells_changes(marks, named)) labels_during(marks, stages)
  # Before the first stage and after the last one nobody scored.
  lasts <- c(diff(marks$onset), 0) * (marks$onset >= min(stages$from) & marks$onset < max(stages$to))
  if (length(lacking) == 0 || sum(lasts[unknown]) <= 0.05 * sum(lasts)) return(invisible())
  tv_fail(
    "Em “", file, "” não achei o estágio ", paste(lacking, collapse = " nem o "), ", e há marcas que não são um estágio conhecido: ",
    tv_listed(paste0("“", unique(marks$label[unknown]), "”"), 6), ". A concordância do resto não valeria para a noite. Chame os estágios W, N1, N2, N3 e ",
    "R e execute de novo."
  )
}

# What happens during a stage, such as an arousal, is no name for one.
labels_during <- function(marks, stages) marks$label[!is.na(tv_stage_at(stages, marks$onset + 0.01))]

# Whether unknown names, too, are stages in a list without durations: no stage follows itself, but some come back after such a name.
tells_changes <- function(marks, named) {
  repeats <- function(stage) any(stage[-1] == stage[-length(stage)], na.rm = TRUE)
  all(marks$duration == 0) && !repeats(named) && repeats(named[!is.na(named)])
}

# Tells of marks that name no known stage at the "times" at which the "other" table has one: where many are lost, the agreement on the rest
# says little. In a table that lacks a stage they may be that one, and count also where both tables call it so.
warn_of_unknown <- function(file, marks, stages, times, other) {
  last <- marks$label[pmax(1, findInterval(times, marks$onset))]
  unknown <- is.na(tv_stage_at(stages, times)) & !last %in% c(labels_during(marks, stages), "")
  counts <- !is.na(other) | unknown & !tv_is_unscored(last) & !all(tv_stage_names() %in% stages$stage)
  share <- mean(unknown[counts])
  if (share < 0.05) return(invisible())
  told <- paste0(
    "Em “", file, "”, ", tv_number(100 * share, 2), "% do tempo tem marcas que não são um estágio conhecido: ",
    tv_listed(paste0("“", names(sort(table(last[unknown & counts]), decreasing = TRUE)), "”"), 6)
  )
  if (share >= 0.25) tv_fail(told, ". A concordância do resto não valeria para a noite. Chame os estágios W, N1, N2, N3 e R e execute de novo.")
  tv_warn_first(told, ". Esse tempo ficou fora da comparação.")
}

tv_run(analysis())
