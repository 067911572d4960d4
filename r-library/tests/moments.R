source("../lib/trevalion.R", encoding = "UTF-8")

# Labels in their order, after where it comes from.
cases <- list(
  c("data", "03/06/2023", "05/12/2023", "10/01/2024"), c("data", "12/25/2023", "01/02/2024"),
  c("data", "2023-12-01", "2024-03-15"), c("data", "dez/23", "jan/24", "mar/24"), c("data", "Mar 5, 2024", "Apr 2, 2024"),
  c("data", "2 de fevereiro de 2024", "15 de janeiro de 2025"), c("data", "11/2023", "03/2024"),
  c("duração", "Basal", "3 meses", "1 ano", "18 meses"), c("duração", "Baseline", "2 days", "6 weeks", "1 year"),
  c("duração", "-2 semanas", "Basal", "2 semanas"), c("duração", "1 mês antes", "1 dia depois"),
  c("duração", "2a semana", "6 meses"), c("duração", "bl", "m06", "m12"), c("duração", "M0", "M6", "M12"), c("duração", "Mês 3", "Ano 1"), c("duração", "1 año", "1 año y 6 meses", "2 años"),
  c("número", "T0", "T2", "T10"), c("número", "Baseline", "visita 2", "Visita 10"),
  c("significado", "Pré", "Pós"), c("significado", "antes", "durante", "depois"), c("duração", "Triagem", "Basal", "3 meses"), c("número", "T1 pré", "T2 pós"),
  c("significado", "Triagem", "Basal", "Pós-tratamento", "Seguimento"), c("significado", "PRE1", "PRE2", "POST1", "POST2"),
  c("significado", "sessão 1 pré", "sessão 1 pós", "sessão 2 pré", "sessão 2 pós"), c("significado", "pretest", "posttest"), c("significado", "teste", "reteste"),
  c("significado", "Pré", "Pós", "Follow-up 3 meses", "Follow-up 1 ano"), c("duração", "Pré", "Pós 7 dias", "Pós 1 mês"),
  c("duração", "3 meses pré-op", "3 meses pós-op"), c("duração", "Dia 1 pré", "Dia 1 pós", "Dia 8 pré", "Dia 8 pós")
)
for (case in cases) {
  found <- tv_ordered_moments(rev(case[-1]))
  found <- c(attr(found, "by"), levels(found))
  if (!identical(found, case)) stop("found ", toString(found), "\nexpected ", toString(case))
}

# One moment in several spellings.
found <- tv_ordered_moments(c("Basal", "basal", "12 meses", "12 m", "1 ano", "6 meses", "6 meses após 2 doses", "6 meses após 3 doses"))
stopifnot(levels(found) == c("Basal", "6 meses", "6 meses após 2 doses", "6 meses após 3 doses", "12 meses"))

# What says nothing of its order keeps the table's.
for (case in list(c("sol", "lua"), c("posição", "presente"), c("40/40/2020", "1/1/2020"))) {
  found <- tv_ordered_moments(case)
  stopifnot(levels(found) == case, attr(found, "by") == "tabela")
}
