# Columns that tell of people as such, and not of what was measured in them.

# What each heading alone tells: "idade", "sexo", "escolaridade", "nascimento", "peso" or "altura"; NA for all others. "age_years" and
# "idade no exame" are ages, "brain_age" and "idade de início" aren't.
tv_demographic <- function(names) {
  key <- tv_column_key(gsub("(\\p{Ll})(\\p{Lu})", "\\1_\\2", names, perl = TRUE))
  found <- rep(NA_character_, length(key))
  for (kind in names(CALLED)) {
    only <- paste0("^(pt)?((", BESIDE, ")_)*(", CALLED[[kind]], ")(_(", BESIDE, ")|_?[tv]?[0-9]+)*$")
    found[is.na(found) & grepl(only, key)] <- kind
  }
  # Beside it may stand its codes, as in "Sexo (M=1, F=2)".
  found[is.na(found) & grepl("(^|_)(sexo?|gender|genero)(_(?!horm)|$)", key, perl = TRUE)] <- "sexo"
  found
}

CALLED <- c(
  idade = "idade|edad|ages?|etari[ao]",
  sexo = "sexo?|gender|genero|(fe)?male|masculino|femin(in)?o",
  escolaridade = paste0(
    "escolaridade?|schooling|edu|educ[a-z]*|instrucao|instruccion|",
    "(anos|years|yrs|tempo|tiempo)(_(de|of))?_(estudos?|estudios?|escola|escuela|school|educ[a-z]*)"
  ),
  nascimento = "(data_(de_)?|ano_(de_)?)?(nascimento|nasc)|(fecha_(de_)?|ano_(de_)?)?nacimiento|(date_of_|year_of_)?birth(_?(date|day|year))?|dob|yob",
  peso = "peso(_corporal)?|(body_)?weight", altura = "altura|estatura|talla|height"
)

# Units, steps, the moment, which may also be a number, and whose it is, which some registers write before the word, as in "PTEDUCAT".
BESIDE <- paste0(
  "nivel|level|grau|grado|faixa|rango|range|grupo|group|cronologica|chronological|demo|la|test|assessment|enroll?ment|",
  "anos|a|years?|yrs?|y|meses|months?|m|kg|cm|in|em|en|de|do|da|del|of|at|no|na|atual|actual|current|baseline|basal|bl|inicial|final|",
  "scan|mri|rm|interview|entrevista|exame|examen|exam|visit|visita|coleta|avaliacao|inclusao|entry|",
  "paciente|patient|participante|participant|subject|sujeito|ptid|pt"
)
