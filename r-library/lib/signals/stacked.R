# The responses of many people in one table, as a batch stacks them: a row for each value.

# The columns that coluna_participante, coluna_condicao and the like name, under names of our own (person, condition,
# channel, time, value, frequency, and where asked for group and block), between janela_min and janela_max.
tv_stacked_responses <- function(table) {
  asked <- c(
    condition = "coluna_condicao", channel = "coluna_canal", time = "coluna_tempo", value = "coluna_valor",
    frequency = "coluna_frequencia", group = "coluna_grupo", block = "coluna_bloco"
  )
  numeric <- c("time", "value", "frequency")
  columns <- list(person = participant_column(table))
  for (name in names(asked)) columns[[name]] <- tv_columns(table, asked[[name]], name %in% numeric)
  data <- stats::setNames(table[unlist(columns)], names(columns))
  for (name in setdiff(names(data), numeric)) {
    data[[name]] <- switch(name, person = tv_one_spelling, group = tv_labels, as.character)(data[[name]])
  }
  data$channel <- one_name(data$channel, data$person)
  for (name in setdiff(names(data), "value")) {
    empty <- sum(is.na(data[[name]]))
    if (empty == 0) next
    tv_fail("A coluna “", columns[[name]], "” está vazia em ", empty, " de ", nrow(data), " linhas. Complete a tabela.")
  }
  if (is.null(data$frequency)) data$frequency <- 0
  refuse_other_units(table, data$person)
  # Times are decimals, which needn't be the same to the last digit.
  data$time <- round(data$time, 6)
  inside <- data$time >= max(-Inf, tv_param("janela_min")) & data$time <= min(Inf, tv_param("janela_max"))
  if (!any(inside)) {
    ends <- tv_number(range(data$time))
    tv_fail("A janela não tem nenhum instante da tabela, que vai de ", ends[1], " a ", ends[2], " s.")
  }
  data[inside, ]
}

# A centre that recorded in mV would pass for people without a response. Averages of earlier versions tell no unit.
refuse_other_units <- function(table, person) {
  column <- names(table)[tv_column_key(names(table)) %in% c("unidade", "unidad", "unit", "units")][1]
  if (is.na(column)) return(invisible())
  unit <- trimws(tv_as_text(table[[column]]))
  unit[is.na(unit)] <- ""
  # "uV", "μV" and "µV" are one.
  unit[tv_microvolts(unit) %in% 1] <- "µV"
  people <- tapply(person, unit, function(own) length(unique(own)))
  if (length(people) == 1) return(invisible())
  told <- tv_enumeration(paste0(ifelse(nzchar(names(people)), names(people), "sem unidade"), " (", tv_counted(people, "participante", "participantes"), ")"))
  if (sum(nzchar(names(people))) == 1) {
    tv_warn_first("Parte da tabela não diz a unidade: ", told, ". Se não é a mesma, refaça antes as médias dessas pessoas.")
  } else {
    tv_fail(
      "A tabela mistura unidades: ", told, ". Refaça as médias com o cartão “Potenciais e campos evocados (ERP/ERF)”, que grava as ",
      "tensões em µV, e empilhe-as de novo."
    )
  }
}

# Laboratories write FP1 or Fp1, and T3 or T7: each electrode takes its first name. Who has both has two channels.
one_name <- function(channels, people) {
  known <- unique(channels)
  electrode <- tv_electrode(known)
  both <- unique(data.frame(person = match(people, people), channel = match(channels, known)))
  both$electrode <- electrode[both$channel]
  twice <- both$electrode[duplicated(both[c("person", "electrode")])]
  ifelse(electrode %in% twice, known, known[match(electrode, electrode)])[match(channels, known)]
}

# Tables stacked by hand often name people otherwise than a batch does.
participant_column <- function(table) {
  asked <- tv_param("coluna_participante")
  filled <- names(table)[!vapply(table, function(column) all(is.na(column)), NA)]
  if (asked %in% filled) return(asked)
  known <- c("participante_id", "participant_id", "participant", "sujeito", "subject", "sub", "execucao")
  found <- stats::na.omit(filled[match(known, tolower(filled))])
  if (asked != "participante" || length(found) == 0) return(tv_columns(table, "coluna_participante"))
  tv_warn("A coluna “participante” falta ou está vazia; quem é quem foi lido de “", found[1], "”.")
  found[1]
}

# The values in the two conditions that tv_two_conditions() finds, or in one, as an array of times, channels,
# frequencies, people and conditions; "names" are those along each side. It must be full: a table that lost rows would
# pass as a result.
tv_response_plane <- function(table) {
  conditions <- unlist(tv_two_conditions(table$condition), use.names = FALSE)
  # As the table writes them.
  spelled <- function(one) table$condition[tv_same_label(table$condition, one)][1]
  conditions <- unique(vapply(conditions, spelled, "", USE.NAMES = FALSE))
  table <- table[table$condition %in% conditions, ]
  names <- list(
    time = sort(unique(table$time)), channel = unique(table$channel), frequency = sort(unique(table$frequency)),
    person = unique(table$person), condition = conditions
  )
  if (length(names$person) < 2) {
    tv_fail("A tabela só tem o participante “", names$person, "”. Empilhe as tabelas de todos.")
  }
  size <- lengths(names)
  place <- rep(1, nrow(table))
  for (i in seq_along(names)) {
    place <- place + (match(table[[names(names)[i]]], names[[i]]) - 1) * prod(size[seq_len(i - 1)])
  }
  # What came twice with the same value, as in a table that was pasted twice, says nothing new.
  again <- duplicated(place)
  if (any(again) && all((table$value[again] == table$value[match(place[again], place)]) %in% TRUE)) {
    tv_warn("A tabela tem linhas repetidas (", sum(again), "), que contaram uma só vez.")
    table <- table[!again, ]
    place <- place[!again]
  }
  twice <- anyDuplicated(place)
  if (twice) {
    tv_fail(
      "“", table$person[twice], "” tem mais de um valor para ", table$condition[twice], ", ", table$channel[twice], ", ",
      tv_number(table$time[twice]), " s. Deixe na tabela uma só sessão de cada participante; se ela tem frequências, ",
      "escolha a coluna delas."
    )
  }
  data <- array(NA_real_, size)
  data[place] <- table$value
  if (anyNA(data)) refuse_gaps(is.na(data), names)
  list(data = data, names = names)
}

refuse_gaps <- function(missing, names) {
  by_person <- apply(missing, 4, sum)
  worst <- which.max(by_person)
  own <- missing[, , , worst, , drop = FALSE]
  whole <- function(axis) names[[axis]][apply(own, axis, all)]
  what <- if (length(lost <- whole(5))) {
    paste("não tem a condição", tv_listed(lost, 10))
  } else if (length(lost <- whole(2))) {
    paste(if (length(lost) == 1) "não tem o canal" else "não tem os canais", tv_listed(lost, 10))
  } else if (length(lost <- whole(1))) {
    paste0("não tem ", length(lost), " dos ", length(names$time), " instantes, como ", tv_number(lost[1]), " s")
  } else {
    first <- arrayInd(which(own)[1], dim(own))
    paste0(
      "não tem ", by_person[worst], " dos ", length(own), " valores, o primeiro em ", names$condition[first[5]], ", ",
      names$channel[first[2]], ", ", tv_number(names$time[first[1]]), " s"
    )
  }
  others <- sum(by_person > 0) - 1
  tv_fail(
    "A tabela está incompleta: “", names$person[worst], "” ", what,
    if (others) paste0(", e também falta algo a mais ", others), ". Todos os participantes precisam das mesmas condições, ",
    "canais e instantes. Use os arquivos CSV inteiros, reponha antes os canais ruins e faça todas as médias com a mesma época."
  )
}
