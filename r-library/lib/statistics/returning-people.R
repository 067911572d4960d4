# What a card that takes one row a person says where people have several.

# For a card that takes one row a person: where somebody has several of the used rows (numbers, or TRUE and FALSE), the result
# begins with how many people they are of, and with "then": what follows from it and what to do. Gives the sentence, or NULL.
tv_warn_repeated <- function(data, used = seq_len(nrow(data)), column = tv_person_column(data), then = NULL) {
  named <- if (!is.null(column)) tv_uncompiled(tv_named_rows(data, column))
  person <- tv_people(data, column, named)
  everybody <- length(unique(person))
  person <- person[used]
  people <- length(unique(person))
  if (people == length(person)) return(if (everybody == nrow(data)) warn_of_strangers(data[used, , drop = FALSE], column, named))
  codes <- data[[column]]
  data <- data[used, , drop = FALSE]
  # Each group may number its own people.
  group <- if (is.null(named$place)) c(named$doubt, named$alike)[1]
  most <- if (!is.null(group)) length(unique(paste(person, tv_labels(data[[group]]))))
  again <- !is.null(group) && most > people
  repeated$told <- paste0("linhas, de ", if (again) paste(people, "a "), tv_counted(max(people, most), "pessoa", "pessoas"))
  if (people < everybody) repeated$told <- paste(repeated$told, "das", everybody, "da tabela")
  tv_warn_first(
    nrow(data), " linhas são de ", tv_counted(people, "pessoa", "pessoas"), " (", told_column(named, column, codes), ")",
    if (again) paste0(", ou de ", most, " se cada “", group, "” numera as suas"), c(then, ONE_ROW)[1],
    if (again) " Se são pessoas diferentes, dê a cada uma um identificador próprio."
  )
}

# How a column of these codes tells whose the rows are.
told_column <- function(named, column, codes) {
  if (!is.null(named$place)) return(paste0("colunas “", named$place, "” e “", column, "” juntas, porque cada “", named$place, "” numera as suas"))
  if (all(is.na(named$visit))) return(paste0("coluna “", column, "”"))
  # Twins are written like visits.
  again <- named$person[anyDuplicated(named$person, incomparables = NA)]
  alike <- paste0("“", utils::head(codes[named$person %in% again], 2), "”", collapse = " e ")
  paste0("coluna “", column, "”, cujos códigos parecem trazer a pessoa e a visita: ", alike, " seriam a mesma pessoa")
}

# Where people come back and no column tells who is who, or may do so.
warn_of_strangers <- function(data, column, named) {
  if (!is.null(named$doubt)) {
    return(tv_warn_first(
      "Em “", column, "”, os números começam de novo em cada “", named$doubt, "”, e cada linha contou como uma pessoa. Se são as mesmas pessoas, ",
      "inclua uma coluna “visita” que diga a vez de cada linha e execute de novo."
    ))
  }
  if (!is.null(column) && tv_called_as_people(data[column]) > 1 && !tv_counts_rows(data[[column]])) return(invisible())
  visit <- tv_visit_column(data)
  refused <- if (is.null(column)) names(data)[tv_called_as_people(data) == 3 & vapply(data, anyDuplicated, 0L) > 0]
  perhaps <- if (length(refused) == 0) tv_perhaps_people(data)
  why <- if (length(refused)) {
    paste0("Em “", refused[1], "” há linhas iguais que diferem em sexo, nascimento ou idade, e essa coluna não diz quem é quem")
  } else if (!is.null(perhaps)) {
    paste0("Os códigos de “", perhaps, "” voltam como os de pessoas, mas o nome da coluna não diz se são")
  } else if (!is.null(visit)) {
    paste0("As pessoas parecem voltar em mais de uma visita (coluna “", visit, "”), e nenhuma coluna diz de que pessoa é cada linha")
  }
  if (is.null(why)) return(invisible())
  repeated$told <- "linhas: a tabela não diz de que pessoa é cada uma"
  what <- if (is.null(perhaps)) "Ponha um código próprio de cada pessoa em uma coluna chamada" else "Se são pessoas, mude o nome dessa coluna para"
  tv_warn_first(
    why, ": cada linha contou como uma pessoa própria, e os intervalos podem sair estreitos demais. ", what, " “participant_id” e execute de novo."
  )
}

repeated <- new.env()

# The metric "Participantes" of such a card, after tv_warn_repeated(): where rows aren't people it says so.
tv_tell_participants <- function(used, all) {
  told <- c(repeated$told, tv_out_of(used, all))
  tv_metric("Participantes", used, description = if (length(told)) paste(told, collapse = "; "))
}

ONE_ROW <- paste(
  ", e esta análise conta cada linha como uma pessoa: os intervalos saem estreitos demais, e o acaso passa por achado bem mais",
  "vezes do que ela promete.",
  "Deixe uma linha por pessoa, como a da primeira visita ou a média delas, ou use o cartão “Modelo para medidas repetidas”."
)
