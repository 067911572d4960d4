# Columns that tell of people as such, and not of what was measured in them.

# What each heading alone tells: "idade", "sexo" or "escolaridade"; NA for all others. "age_years",
# "AgeAtScan" and "idade no exame" are ages, "brain_age" and "idade de início" aren't.
tv_demographic <- function(names) {
  key <- tv_column_key(gsub("([a-z])([A-Z])", "\\1_\\2", names))
  found <- rep(NA_character_, length(key))
  for (kind in names(CALLED)) {
    only <- paste0("^((", BESIDE, ")_)*(", CALLED[[kind]], ")(_(", BESIDE, "))*$")
    found[is.na(found) & grepl(only, key)] <- kind
  }
  # Beside it may stand its codes, as in "Sexo (M=1, F=2)".
  found[is.na(found) & grepl("(^|_)(sexo?|(pt)?gender|genero)(_|$)", key)] <- "sexo"
  found
}

CALLED <- c(
  idade = "idade|edad|(pt)?ages?|etari[ao]",
  escolaridade = paste0(
    "escolaridad|escolaridade|schooling|educ?|educacao|educacion|education|educational|educativo|(pt)?educat|instrucao|instruccion|",
    "(anos|years|yrs|tempo|tiempo)(_(de|of))?_(estudos?|estudios?|escola|escuela|school|educ?[a-z]*)"
  )
)

# Units, the moment, whose it is, and in which steps.
BESIDE <- paste0(
  "anos|a|years?|yrs?|y|meses|months?|m|kg|cm|in|em|en|la|de|do|da|del|of|at|no|na|atual|actual|current|baseline|basal|bl|inicial|",
  "scan|mri|rm|exame|examen|exam|test|visit|visita|coleta|avaliacao|assessment|inclusao|entry|enroll?ment|cronologica|chronological|",
  "paciente|patient|participante|participant|subject|sujeito|ptid|pt|demo|grupo|group|faixa|range|rango|nivel|level|grau|grado"
)
