source("../lib/trevalion.R", encoding = "UTF-8")

# The heading, its two values, which of them is the event, and whether that is settled.
cases <- list(
  c("vivo", "sim", "não", "não", FALSE), c("sobreviveu", "1", "0", "0", FALSE), c("óbito", "1", "2", "1", FALSE),
  c("óbito", "sim", "não", "sim", TRUE), c("status", "1", "2", "2", FALSE), c("status", "0", "1", "1", TRUE),
  c("vital_status", "0", "1", "1", FALSE), c("censurado", "sim", "não", "não", FALSE), c("nao_censurado", "0", "1", "1", TRUE),
  c("censurado", "0", "1", "0", FALSE), c("censura", "0", "1", "1", FALSE), c("überlebt", "0", "1", "0", FALSE), c("vivant", "non", "oui", "non", FALSE),
  c("livre_de_recidiva", "sim", "não", "não", FALSE), c("event-free", "1", "0", "0", FALSE), c("livre de doença", "sim", "não", "não", FALSE), c("vivente", "1", "0", "0", FALSE),
  c("livre de crises", "sim", "não", "não", FALSE), c("seizure-free", "0", "1", "0", FALSE), c("en vie", "non", "oui", "non", FALSE),
  c("sem crises", "sim", "não", "não", FALSE), c("rezidivfrei", "ja", "nein", "nein", FALSE), c("discharge", "Home", "Expired", "Expired", TRUE),
  c("OS_STATUS", "1:DECEASED", "0:LIVING", "1:DECEASED", TRUE), c("óbito", "1 - Sim", "2 - Não", "1 - Sim", TRUE),
  c("Status (1 = óbito, 2 = vivo)", "1", "2", "1", TRUE), c("Status (vivo=1, morto=0)", "0", "1", "0", TRUE), c("desfecho", "Óbito por AVC", "Transferido", "Óbito por AVC", TRUE),
  c("desfecho", "Vivo sem doença", "Alta", "Alta", TRUE), c("desfecho", "alta", "transferência", "transferência", FALSE),
  c("vivo/morto", "M", "V", "M", TRUE), c("status vital", "F", "V", "F", TRUE), c("fratura", "F", "V", "V", FALSE),
  c("status (A=alta, O=óbito)", "A", "O", "O", TRUE), c("motivo de alta", "Éxitus", "Mejoría", "Éxitus", TRUE), c("CNSR", "0", "1", "1", FALSE),
  c("ainda internado", "sim", "não", "não", FALSE), c("abandono de tratamento", "abandonou", "em tratamento", "abandonou", FALSE), c("status do CCL", "estável", "converteu", "converteu", TRUE)
)
for (case in cases) {
  found <- tv_event_level(stats::setNames(list(case[2:3]), case[1]), case[1])
  if (!identical(c(found$event, found$sure), case[4:5])) stop(toString(case), ": found ", toString(unlist(found)))
}

# Of more values one has to say that the time ended.
of_three <- function(...) tv_event_level(list(status = c(...)), "status")$event
stopifnot(of_three("Óbito", "Perda", "Vivo") == "Óbito", is.null(of_three("óbito", "recidiva", "vivo")), is.null(of_three(0, 1, 2)))

# A mark or a date for those who had the event, and nothing for the others; but nothing beside "vivo" is anybody's guess.
marked <- function(name, ...) tv_marked_events(stats::setNames(list(c(...), 1:4), c(name, "t")), name, "t")[[name]]
stopifnot(
  identical(marked("óbito", "X", NA, NA, "X"), c("X", "censurado", "censurado", "X")),
  identical(marked("dt_obito", "12/03/2020", NA, "30/11/2021", NA), c("data", "censurado", "data", "censurado")),
  anyNA(marked("status", "vivo", NA, "vivo", NA)), anyNA(marked("óbito", 0, NA, 0, 0)), anyNA(marked("vivo", "X", NA, "X", "X")),
  anyNA(marked("óbito", "sim", NA, "não", "não"))
)
# A dash says no more than an empty cell, and "?" that nobody knows.
dashed <- tv_marked_events(list(óbito = c("sim", NA, NA, "sim"), t = 1:4), "óbito", "t", c("sim", "-", "?", "sim"))$óbito
stopifnot(identical(dashed, c("sim", "censurado", NA, "sim")))

# Without a time those who are empty in the file had no event, where most are.
marks <- c("X", rep(NA, 5))
answers <- function(...) tv_marked_events(list(recidiva = marks), "recidiva", ...)$recidiva
stopifnot(
  identical(answers(), c("X", rep("não", 5))), identical(answers(written = c("X", "Não informado", rep(NA, 4))), c("X", NA, rep("não", 4))),
  anyNA(tv_marked_events(list(recidiva = c("Sim", "Sim", NA)), "recidiva")$recidiva),
  !anyNA(tv_marked_events(list(recidiva = c("Sim", "Sim", NA)), "recidiva", written = c("Sim", "Sim", "-"))$recidiva),
  !anyNA(tv_marked_events(list(recidiva = c("X", "X", NA)), "recidiva")$recidiva)
)
