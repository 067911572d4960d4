source("../lib/trevalion.R", encoding = "UTF-8")

# Which of two labels is the case, and whether they tell so themselves.
cases <- list(
  c("Caso", "Controle", TRUE), c("morto", "vivo", TRUE), c("Morto(a)", "Vivo(a)", TRUE),
  c("Óbito", "Censurado", TRUE), c("dead", "alive", TRUE),
  c("Fallecido", "Vivo", TRUE), c("Fumante", "Não fumante", TRUE), c("Recidiva", "Sem recidiva", TRUE),
  c("Alzheimer", "Healthy control", TRUE), c("Enfermos", "Sanos", TRUE), c("Eventos", "Censurados", TRUE),
  c("Tratado", "Placebo", TRUE), c("Alzheimer", "Controle", TRUE), c("1", "0", TRUE), c("2", "1", FALSE),
  c("B", "A", FALSE), c("vivo", "censurado", FALSE)
)
for (case in cases) {
  found <- tv_two_classes(list(x = case[1:2]), "x")
  if (!identical(c(found$yes, found$no, found$sure), case)) stop(toString(case), ": found ", toString(unlist(found[-1])))
}

stopifnot(
  tv_reference_level(c("Não fluente", "Saudável", "Semântica")) == "Saudável",
  tv_reference_level(c("Ex-fumante", "Fumante", "Não fumante")) == "Não fumante"
)
