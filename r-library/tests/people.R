source("../lib/trevalion.R", encoding = "UTF-8")

# Spellings of one person, and identifiers that only look alike.
key <- tv_person_keys(c("sub-001", "SUB_1", "1", "P_007", "p7", "1-12", "11-2", "1-1-2", "José", "jose", " ", NA, "100000"))
stopifnot(key[1:2] == "1", key[3] == "1", key[4] == key[5], !anyDuplicated(key[6:8]), key[9] == key[10], is.na(key[11:12]))
stopifnot(tv_person_keys(1e5) == key[13])

# The person and the visit that an identifier holds, unless sex or group tell several people apart.
number <- sprintf("%02d", 1:12)
twice <- rep(number, each = 2)
cases <- list(
  list(paste0("sub-A", twice, "_ses-", c("pre", "post"), "_run-1_T1w"), people = 12, visit = c("pre", "post")),
  list(paste0("P", twice, c("a", "b")), people = 12, visit = c("a", "b")),
  list(paste0("P", twice, c("a", "b")), grupo = c("pré", "pós"), people = 12, visit = c("a", "b")),
  list(paste0("P", twice, c("a", "b")), grupo = c("caso", "controle"), people = 24, visit = NA_character_),
  list(paste0("P", twice, c("", "_2")), people = 12, visit = c(NA, "2")),
  list(paste0(twice, c("_2023-05-12", "_2024-01-30")), people = 12, visit = c("2023-05-12", "2024-01-30")),
  list(paste0("P", twice, "_", 1:2), people = 12, visit = c("1", "2")),
  list(paste0("P", twice, "_MR_d", 1001:1024), people = 12, visit = paste0("d", 1001:1024)),
  list(paste0("Q", twice, rep(c("", "G"), each = 2), c("_antes", "_depois")), people = 12, visit = c("antes", "depois")),
  list(paste0("P", twice, c("_pré-op", "_pós-op")), people = 12, visit = c("pré-op", "pós-op")),
  list(paste0(rep(LETTERS[1:12], each = 2), "BC_", 2019:2020), people = 12, visit = c("2019", "2020")),
  list(paste(rep(c("Ana Sá", "Ivo Paz", "Eva Reis", "Ana Paz"), each = 2), c("antes", "depois")), people = 4, visit = c("antes", "depois")),
  # People numbered anew each year, sites with people, and groups with a number each.
  list(paste0(1:12, "/", rep(20:21, each = 12)), people = 24, visit = NA_character_),
  list(paste0(1:12, "-", rep(2020:2021, each = 12)), people = 24, visit = NA_character_),
  list(paste0(1:3, "-", rep(1:8, each = 3)), people = 24, visit = NA_character_),
  list(sprintf("%02d-%04d", rep(1:2, each = 12), 1:24), people = 24, visit = NA_character_),
  list(paste(rep(c("Ana", "Rita", "Maria José", "João Pedro"), each = 6), c("da Silva", "dos Santos", "de Souza", "Lima", "Costa", "Rocha")), people = 24, visit = NA_character_),
  list(paste0(c("C", "P"), "-", twice), people = 24, visit = NA_character_)
)
for (case in cases) {
  found <- tv_named_rows(data.frame(code = case[[1]], grupo = if (is.null(case$grupo)) NA else case$grupo), "code")
  if (length(unique(found$person)) != case$people || !identical(unique(found$visit), case$visit)) stop(toString(head(case[[1]])))
}

# The column that names people, among others that may look so.
cases <- list(
  list(data.frame(id = 1:6, paciente = c(1, 1, 2, 2, 3, 3)), "paciente"),
  list(data.frame(paciente = c("sim", "sim", "sim", "não", "não", "não"), x = 1:6), NULL),
  list(data.frame(`idade do paciente` = c(40, 40, 52, 52, 61, 61), check.names = FALSE), NULL),
  list(data.frame(codigo = paste0("sub-", 1:6), x = 1:6), "codigo"),
  list(data.frame(PatientID = c(1, 1, 2, 2, 3, 3), dor = c(7, 9, 4, 6, 8, 5)), "PatientID"),
  list(data.frame(ID = c(1, 1, 2), Participant_ID = c("a", "b", "c")), "Participant_ID")
)
for (case in cases) {
  found <- tv_person_column(case[[1]])
  if (!identical(found, case[[2]])) stop(toString(names(case[[1]])), ": found ", toString(found))
}

# Two people may share a name or initials, which count beside a code of each row only where most come back.
named <- data.frame(n = 1:40, iniciais = c("ABC", "ABC", "MGP", "MGP", paste0(LETTERS[1:18], "X", rep(letters[1:2], each = 18))), peso = 61:100)
stopifnot(
  tv_people(named) == 1:40, tv_people(transform(named, idade = c(40, 40, 51:88))) == 1:40, is.null(tv_warn_repeated(named)), identical(tv_person_column(named[-1]), "iniciais"),
  identical(tv_person_column(data.frame(n = 1:40, nome = rep(named$iniciais[5:24], 2))), "nome"),
  identical(tv_person_column(data.frame(nome = rep(named$iniciais[1:20], each = 2), codigo = rep(1:20, each = 2))), "codigo"),
  identical(tv_person_column(data.frame(nome = rep(named$iniciais[1:20], each = 2), visita = 1:2, study_id = rep(1:20, each = 2))), "study_id")
)

# Of who comes back the heading alone may tell, also where a code is missing or a row stands elsewhere. But measures and kinds are called
# so, too, animals may count from 1 in each group, and a case's controls and a donor's kidneys are other people's.
for (heading in c("pt", "pp", "PpNr", "StudentID", "Matrícula do aluno", "código del niño", "animal.no", "idFuncionario", "Nombre y apellidos", "Study subject ID", "PatientenNr", "Patienten-ID", "RGHC")) {
  found <- tv_person_column(stats::setNames(data.frame(c(NA, rep(1:9, each = 3), 4), 1:29 %% 4), c(heading, "dor")))
  if (!identical(found, heading)) stop(heading, " names nobody")
}
# So they do where each comes now and then, each time later.
visits <- rep(1:12, rep(c(2, 4, 3), 4))
stopifnot(identical(tv_person_column(data.frame(gestante = visits, data = format(as.Date("2021-01-01") + 7 * seq_along(visits), "%d/%m/%Y"))), "gestante"))
stopifnot(
  is.null(tv_person_column(data.frame(PT = c(11:15, 12:14, 13, 13, 14, 16)))), is.null(tv_person_column(data.frame(animal = rep(c("rato", "gato", "cão"), each = 4)))),
  is.null(tv_person_column(data.frame(animal = rep(1:3, each = 9)))), identical(tv_person_column(data.frame(record_id = 101:112, grupo = rep(c("salina", "dose"), each = 12))), "record_id"),
  is.null(tv_person_column(data.frame(atleta = rep(c("corrida", "remo", "boxe", "tênis", "judô", "vela", "surfe", "polo"), each = 4)))),
  is.null(tv_person_column(data.frame(rato = 1:12, grupo = rep(c("salina", "dose 1", "dose 2"), each = 12)))),
  # Whether each group numbers its own, the result asks.
  grepl("36 linhas são de 12 pessoas.*ou de 36 se cada “grupo”", tv_warn_repeated(data.frame(id = 1:12, grupo = rep(c("salina", "dose 1", "dose 2"), each = 12)))),
  is.null(tv_person_column(data.frame(caso = rep(1:12, each = 3), grupo = c("caso", "controle", "controle")))),
  is.null(tv_person_column(data.frame(donor_id = rep(1:12, each = 2), lado = c("D", "E")))),
  is.null(tv_person_column(data.frame(donor_id = rep(1:12, each = 3), idade = c(70, 47, 24, 52, 60, 31)))),
  is.null(tv_person_column(data.frame(hospital_no = rep(1:12, each = 4), internacoes = 31:42))),
  # A hospital's number may be as long as a patient's, whose age doesn't go up and down.
  identical(tv_person_column(data.frame(hospital_no = rep(2001:2012, each = 5), record_id = sample(1000:9999, 60), idade = c(70, 47, 24, 52, 60, 31))), "record_id"),
  identical(tv_person_column(data.frame(`Hospital number` = rep(2001:2012, each = 2), visit = 1:2, check.names = FALSE)), "Hospital number")
)

# Below any other name, codes whose rows have one sex, birth and age, or no visit twice, name nobody, and a line asks. It doesn't of families, ages,
# scanners and scores.
set.seed(2)
of <- rep(1:40, each = 3)
person <- function(values) values[of]
back <- data.frame(
  linha = 1:120, xyz = person(sample(100:999, 40)), visita = 1:3, sexo = person(sample(c("F", "M"), 40, TRUE)),
  grupo = person(sample(c("a", "b"), 40, TRUE)), idade = person(sample(20:80, 40)), escore = round(person(rnorm(40, 50, 9)) + rnorm(120))
)
tidy <- data.frame(
  aparelho = sample(35:60, 120, TRUE), familia = person(101:140), classe = person(sample(c("A", "B"), 40, TRUE)), sexo = sample(c("F", "M"), 120, TRUE),
  idade = sample(20:80, 120, TRUE), total = round(rnorm(120, 50, 9))
)
tidy$parte <- round(tidy$total / 2)
stopifnot(
  is.null(tv_person_column(back)), grepl("Os códigos de “xyz” voltam.*cada linha contou como uma pessoa.*“participant_id”", tv_warn_repeated(back)),
  identical(tv_perhaps_people(back[sample(120), c("escore", "grupo", "visita", "xyz")]), "xyz"), identical(tv_perhaps_people(back[c("escore", "xyz", "idade")]), "xyz"),
  identical(tv_person_column(stats::setNames(back, sub("xyz", "Nº historia", names(back)))), "Nº historia"),
  is.null(tv_person_column(tidy)), is.null(tv_person_column(tidy[names(tidy) != "sexo"])), is.null(tv_warn_repeated(tidy)),
  # Letters alone may be people's, too, and the order of people is none of them.
  identical(tv_perhaps_people(transform(back, ordem_de_sorteio = xyz, xyz = paste0(LETTERS[xyz %/% 100], letters[xyz %/% 10 %% 10 + 1], letters[xyz %% 10 + 1]))[c("ordem_de_sorteio", "xyz", "visita", "sexo", "idade")]), "xyz"),
  # Years of a place are as alike.
  is.null(tv_perhaps_people(data.frame("município" = back$xyz, back[c("visita", "idade", "escore")]))),
  # Plates that were filled one after the other stand in the order of the days, as somebody's visits do beside other people's.
  is.null(tv_perhaps_people(data.frame(placa = of, data = format(as.Date("2024-01-01") + 2 * 1:120), escore = back$escore))),
  identical(tv_perhaps_people(data.frame(xyz = of, data = format(as.Date("2024-01-01") + 70 * back$visita + of), escore = back$escore)), "xyz"),
  # A diagnosis may change in people of one sex, but not where nothing else says whose the rows are.
  identical(tv_person_column(data.frame(id = rep(1:40, each = 3), sexo = back$sexo, grupo = rep(c("a", "a", "a", "b", "a", "b"), 20))), "id"),
  # Nor where each person's measure stands in one row.
  is.null(tv_warn_repeated(back[-1], back$visita == 1)),
  # Somebody who came three times may have one row.
  is.null(tv_warn_repeated(data.frame(visitas = back$visita, back[4:7]))),
  # Without the codes nobody knows who is who.
  grepl("mais de uma visita \\(coluna “visita”\\).*cada linha contou como uma pessoa.*“participant_id”", tv_warn_repeated(
    data.frame(visita = back$visita, back[4:7])
  ))
)

# Small studies before and after show who comes back, but how long somebody has been ill is no visit.
before <- data.frame("n\u00ba" = rep(1:12, each = 2), Tempo = c("Pr\u00e9", "P\u00f3s"), EVA = sample(10, 24, TRUE), check.names = FALSE)
ill <- data.frame(idade = 31:48, tempo = c("6 meses", "1 ano"))
stopifnot(identical(tv_person_column(before), "n\u00ba"), is.null(tv_visit_column(ill)), is.null(tv_warn_repeated(ill)))

# Who was matched is as alike as one person's rows, but has a number of their own.
pairs <- data.frame(set = 201:240, sex = sample(c("F", "M"), 40, TRUE), age = sample(40:80, 40, TRUE))
matched <- data.frame(participant_id = 1:80, pairs[rep(1:40, each = 2), ], case = 0:1)
stopifnot(identical(tv_person_column(matched), "participant_id"))

# In a trial two patients may have the same cholesterol, once in each arm.
trial <- data.frame(registro = 1:20, tratamento = c("droga", "placebo"), colesterol = c(195, 195, 160:177))
stopifnot(identical(tv_person_column(trial), "registro"), is.null(tv_warn_repeated(trial)), is.null(tv_warn_repeated(trial[-1])))

# Nobody is a cage, whose animals get one treatment, nor a team that has an identifier.
cage <- rep(1:16, each = 4)
mice <- data.frame(mouse = 1:64, xyz = 300 + cage, sex = c("F", "M")[cage %% 2 + 1], group = c("a", "b", "b", "a")[cage %% 4 + 1], weight = rnorm(64), latency = rnorm(64))
marked <- cbind(stats::setNames(mice, sub("xyz", "cage", names(mice))), ear = c("left", "right", "both", "none"))
stopifnot(tv_people(mice) == 1:64, tv_people(marked) == 1:64, is.null(tv_person_column(data.frame(team_id = cage, role = 1:4, score = mice$weight))))

# In a laboratory's list each day's examinations are as alike as somebody's visits, too, but they are of the people that it names.
visit <- rep(1:60, each = 3)
list <- data.frame(codigo = 1000 + visit %/% 3, dias = sample(400, 60)[visit], pedido = sample(1e5, 60)[visit], exame = c("hb", "sodio", "ureia"), valor = c(13, 140, 30) + rnorm(180))
stopifnot(identical(tv_person_column(list), "codigo"), is.null(tv_person_column(list[c("dias", "exame", "valor")])))

# Places that each count from 1: their number alone names nobody.
places <- transform(back, xyz = NULL, id = (of - 1) %% 20 + 1, polo = ifelse(of > 20, "Sul", "Norte"))
stopifnot(
  tv_people(places) == of, tv_people(stats::setNames(places, sub("^id$", "n", names(places)))) == of, is.null(tv_warn_repeated(places[places$visita == 1, ])),
  grepl("^120 linhas são de 40 pessoas \\(colunas “polo” e “id” juntas", tv_warn_repeated(places))
)
# There ages tell, too, but whoever is seen at each place has one.
young <- places[c("id", "polo", "idade", "escore")]
stopifnot(tv_people(young) == of, tv_people(transform(young, idade = back$idade[3 * id])) == young$id, tv_people(transform(young, idade = sample(idade)), "id") == young$id)
# Trials that everybody does are no places.
trials <- data.frame(subject_nr = rep(1:15, each = 12), trial = 1:12, condition = rep(c("a", "b"), 90)[sample(180)], rt = rnorm(180, 600, 80))
stopifnot(tv_people(trials) == trials$subject_nr)

# At centres they are other people also where nothing tells, unless these have one sex or age everywhere, or come once at each visit.
centres <- data.frame(centro = rep(c("Recife", "Natal", "Belém"), each = 14), id = 1:14, x = rnorm(42))
stopifnot(
  tv_people(centres) == 1:42, grepl("começam de novo em cada “centro”", tv_warn_repeated(centres)), tv_people(transform(centres, idade = sample(20:60, 14))) == centres$id,
  tv_people(transform(centres, visita = rep(1:3, each = 14))) == centres$id, tv_people(stats::setNames(centres, c("scanner", "id", "x"))) == centres$id
)

# Rows that name nobody are each a person's own, and somebody may have been to two centres.
visits <- data.frame(participant_id = c("21", "021", "34", NA, NA), centro = c(1, 2, 1, 1, 1))
stopifnot(
  tv_people(visits) == c(1, 1, 2, 3, 4), is.null(tv_warn_repeated(visits, 2:5)), grepl("^5 linhas são de 4 pessoas \\(coluna “participant_id”\\), e", tv_warn_repeated(visits))
)

# Codes for missing data are left out, values that only look so stay.
cases <- list(
  list(c(20, 35, 999, NA, -99), c(20, 35, NA, NA, NA)), list(c(-20, -9, 10, 30), c(-20, -9, 10, 30)),
  list(c(0, 3, 5, -9, -9), c(0, 3, 5, NA, NA)), list(c(850, 999, 1200), c(850, 999, 1200)),
  list(c("M", "F", "-9"), c("M", "F", NA)), list(c("998", "999", "x"), c("998", "999", "x"))
)
for (case in cases) {
  found <- tv_without_codes(data.frame(x = case[[1]]), "x")$x
  if (!identical(found, case[[2]])) stop(toString(case[[1]]), ": found ", toString(found))
}
stopifnot(any(grepl("2 em “x” (-99 e 999)", tv_warnings(), fixed = TRUE)))

# Codes of sites and groups are categories; others count as numbers, and the result says so.
coded <- data.frame(`Centro de coleta` = rep(1:3, 4), centro = rep(1:3, 4), escolaridade = rep(0:2, 4), x = rnorm(12), check.names = FALSE)
found <- tv_with_categories(coded, names(coded))
stopifnot(is.character(found$centro), is.numeric(found$escolaridade), grepl("“escolaridade”", tail(tv_warnings(), 1)))

# Ages are often mistyped: who comes once at each visit is one person all the same.
aged <- data.frame(Registro = rep(1001:1040, each = 3), Retorno = 1:3, Idade = sample(20:80, 120, TRUE))
stopifnot(identical(tv_person_column(aged), "Registro"), identical(tv_person_column(data.frame(study_id = paste0("sub-", rep(1:9, 2)), iniciais = "ABC")), "study_id"))
