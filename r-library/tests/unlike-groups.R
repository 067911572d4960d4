source("support/run.R")

# Which of a study's differences beside the diagnosis are told.
diagnosis <- rep(c("controle", "paciente"), each = 12)
told <- function(site = "A", ...) {
  tv_init(list())
  people <- list(class = rep(1:2, each = 12), names = unique(diagnosis), column = "aparelho", data = data.frame(aparelho = diagnosis, ...))
  people$data$centro <- site
  found <- tv_warn_of_unlike_groups(people, amounts = list(list(values = moved, what = "no movimento", unit = "mm", why = "Compare iguais.")))
  stopifnot(found == (length(tv_first_words()) > 0))
  paste(tv_first_words(), collapse = "\n")
}
moved <- rep(1:12, 2) / 10
mostly <- replace(diagnosis, c(1, 24), c("paciente", "controle"))
stopifnot(
  told() == "", told(rep(c("A", "B"), 12)) == "", told(paste("centro", 1:24)) == "",
  grepl("(centro): “controle” vale para 11 de 12 em controle e 1 de 12 em paciente", told(mostly), fixed = TRUE),
  grepl("(Centro de coleta)", told(`Centro de coleta` = mostly, check.names = FALSE), fixed = TRUE),
  grepl("(scan_site)", told(scan_site = mostly), fixed = TRUE), grepl("(fabricante_do_aparelho, EEG_amplifier)", told(fabricante_do_aparelho = mostly, EEG_amplifier = mostly), fixed = TRUE),
  told(tumor_site = mostly) == "", told(Local = mostly) == "",
  grepl("(MagneticFieldStrength, Instituição)", told(MagneticFieldStrength = mostly, `Instituição` = mostly), fixed = TRUE),
  # Each centre has its own scanner.
  grepl("^[^(]*\\(scanner, centro\\): “CONTROLE” vale para 11 de 12[^(]*$", told(mostly, scanner = toupper(mostly)))
)
moved <- c(1:12, 2 * (7:18)) / 10
moved[3] <- NA
stopifnot(grepl("no movimento: a mediana é de 0,7 mm em controle e 2,5 mm em paciente. Compare iguais.", told(), fixed = TRUE))
moved <- rep(1:12, 2) / 10

# Age, sex and schooling tell more than most diseases do.
ages <- 30 + c(1:12, 21:32)
stopifnot(
  grepl("em “idade”: a mediana é de 36,5 em controle e 56,5 em paciente", told(idade = ages)), told(idade = rep(ages, 2)[7:30]) == "",
  grepl("“sexo”: “F” vale para 1 de 12 em controle e 11 de 12 em paciente", told(sexo = ifelse(mostly == "paciente", "F", "M"))),
  grepl("“anos_de_estudo”", told(anos_de_estudo = ages - 30)), told(brain_age = ages) == ""
)
# Diagnoses that are made of them are no other difference; codes and other words aren't made of anything.
for (one in list(c("jovem", "idoso"), c("Young adults", "Older adults"), c("controle 20-35", "controle 60+"), c("menos de 60 anos", "60 anos ou mais"))) {
  diagnosis <- rep(one, each = 12)
  stopifnot(told(idade = ages) == "", grepl("“sexo”", told(idade = ages, sexo = mostly)))
}
for (one in list(c("0", "1"), c("HC", "MCI"), c("adulto saudável", "adulto com TDAH"))) {
  diagnosis <- rep(one, each = 12)
  stopifnot(grepl("“idade”", told(idade = ages)), grepl("“sexo”", told(sexo = rep(c("F", "M"), each = 12))))
}

# What headings tell alone.
kinds <- c(
  Idade = "idade", `Age at scan (years)` = "idade", idade_anos = "idade", interview_age = "idade", brain_age = NA, `idade de início` = NA, age_group = "idade", Sexo = "sexo",
  `Data de nascimento` = "nascimento", birth_year = "nascimento", `Peso (kg)` = "peso", height_cm = "altura", years_of_education = "escolaridade",
  image = NA, estudo = NA, AgeAtVisit = "idade", PTEDUCAT = "escolaridade", PTGENDER = "sexo", `Peso corporal` = "peso", talla = "altura", ptau = NA, idade_t2 = "idade",
  peso_final = "peso", `faixa etária` = "idade", `Sexo (M=1, F=2)` = "sexo", `Nível educativo` = "escolaridade", female = "sexo",
  grupo = NA
)
stopifnot(identical(tv_demographic(names(kinds)), unname(kinds)))
