source("../lib/trevalion.R", encoding = "UTF-8")

read <- function(lines, ending = ".csv") {
  path <- tempfile("tabela-", fileext = ending)
  writeBin(charToRaw(enc2utf8(paste0(lines, "\n", collapse = ""))), path)
  tv_read_measures(path)
}

# Nineteen numbers and a cell that is none: what the column becomes there, and whether it is named.
cases <- list(
  list("ND", NA, ""), list("#N/D", NA, ""), list("#¡VALOR!", NA, ""), list("-", NA, ""), list("s/d", NA, ""), list("não informado", NA, ""), list("keine Angabe", NA, ""), list("<1", NA, "“<1”"),
  list("> 90", NA, "“> 90”"), list("hemolisada", NA, "“hemolisada”"), list("não", NA, "“não”"), list("No", NA, "“No”"), list("1 h 30", NA, "“1 h 30”"), list("2,5,1", NA, "“2,5,1”"), list("11 anos", 11, ""), list("11,5 kg/m²", 11.5, ""),
  list("R$ 1.200,50", 1200.5, ""), list("31/mm³", 31, ""), list("31 €", 31, ""),
  list("1 234,5", 1234.5, ""), list("31*", 31, ""), list("31 \u2191", 31, ""),
  list("\u22125", -5, ""), list("\u20135", -5, ""), list("007", "007", ""), list("07 anos", 7, ""), list("2 anos e meio", NA, "“2 anos e meio”"),
  list("25 e meio", NA, "“25 e meio”"), list("25 ou mais", NA, "“25 ou mais”"),
  list("22/jan", NA, "“22/jan”"), list("10/lug", NA, "“10/lug”"), list("31 x10³/µL", 31, ""), list("31 mL/min/1,73m²", 31, ""),
  list("31\u00a0mmHg", 31, ""), list("$ 1,200.50", 1200.5, ""), list("31/60", NA, "“31/60”"), list("6 meses", NA, "“6 meses”")
)
for (case in cases) {
  data <- read(c("id;x", paste0(1:19, ";", 21:39), paste0("20;", case[[1]])))
  tv_without_codes(data, "x")
  told <- sub(".*não serem números: 1 em “x” \\((.*)\\).*", "\\1", grep("não serem", tv_warnings(), value = TRUE))
  if (!identical(data$x[20], if (is.na(case[[2]])) NA_real_ else case[[2]]) || nzchar(case[[3]]) && !case[[3]] %in% told || !nzchar(case[[3]]) && any(grepl(case[[1]], told, fixed = TRUE))) {
    stop(case[[1]], " became ", data$x[20], ", and it told ", toString(told))
  }
}

# Limits are no other texts than numbers, however many they are and however they are written.
data <- read(c("id;x;y", paste0(1:30, ";", c(21:40, rep(c("indetectável", "<LD"), 5)), ";", c(rep(c("Inferior a 0,5", "90+"), 5), 21:40))))
stopifnot(identical(data$x[1:20], 21:40 + 0), identical(data$y[11:30], 21:40 + 0), is.na(c(data$x[21:30], data$y[1:10])))

# Other units than the usual one are no such numbers. Where every cell has one, the column is one of numbers too, unless it holds but
# a few classes. Codes of people, results and names of groups stay texts.
data <- read(c(
  "paciente,peso,dose,resultado,grupo,sexo", paste0(c(101:119, "120b"), ",", c(51:69, 700), c(rep(" kg", 19), " g"), ",", c(10, 20), " mg,", c("+", "-"), ",", c("ND", "DM"), ",", c(rep(c("F", "M"), 9), "prefere não dizer", "9 - Ignorado"))
))
stopifnot(
  identical(data$peso, c(51:69 + 0, NA)), data$paciente[20] == "120b", data$dose[1] == "10 mg", data$resultado[2] == "-", data$grupo[1] == "ND",
  identical(which(is.na(data$sexo)), 19:20)
)

# However people say that nothing is known, it names no group, unless the others are what it denies. What wasn't done, given or found does.
nothing <- c("ñ informado", "Prefiro não responder", "Prefiero no decirlo", "No sé", "Data not available", "s/ informação", "not recorded", "Don't know/not sure", "[not stated]", "<NA>", "no consta", "dado ausente", "(vazio)", "Ign/Branco")
groups <- c("sem doença", "não branco", "não diabético", "não sabe ler", "no medication", "realizado", "não realizado", "resposta parcial", "sem resposta", "não avaliado", "Unclassified", "not done", "vazio")
data <- read(c("id;grupo", paste0(101:(100 + 2 * length(groups) + length(nothing)), ";", c(groups, groups, nothing))))
if (!identical(is.na(data$grupo), rep(c(FALSE, TRUE), c(2 * length(groups), length(nothing))))) stop("groups are ", toString(unique(data$grupo)))

# Among numbers "ND" is a gap however many have it, and the heading's unit holds. "I" is unknown beside M and F, as "U" is beside Y and N, not beside II.
data <- read(c("id;x;altura (cm);sexo;grau;smoker", paste0(101:120, ";", c(rep("ND", 8), 21:32), ";", c("1,72 m", 151:169), ";", c("I", rep(c("F", "M", "M"), 7))[1:20], ";", c("I", rep(c("II", "III"), 10))[1:20], ";", c("U", rep(c("Y", "N"), 10))[1:20])))
stopifnot(identical(which(is.na(data$smoker)), 1L), sum(data$x, na.rm = TRUE) == sum(21:32), is.na(data[[3]][1]), data[[3]][2] == 151, identical(which(is.na(data$sexo)), 1L), data$grau[1] == "I")

# What has a unit is no such number either where the others are far from it, or are years. Laboratories mark what is high and low.
cases <- list(
  list("altura", 151:170, "1,72 m", NA), list("kcal", 1801:1820, "1.791,5 kcal", 1791.5), list("idade", 1:20, "18 meses", NA), list("idade_meses", 1:20, "18 meses", 18),
  list("sono (h)", 1:20, "7 horas", 7), list("temperatura", 21:40, "36,9 ºC", 36.9), list("peso", 51:70, "7O", NA), list("sódio", 131:150, c("129 L", "151 (H)"), c(129, 151)),
  list("idade", paste(21:40, "anos"), c("41a", "42 a", "43"), 41:43), list("idade", paste(5:24, "meses"), "7 m", 7), list("espessura", paste(21:40, "mm"), "0,2 m", NA), list("diurese", paste(1400:1419, "mL"), "1,2 L", NA),
  list("peso", 51:70, c("57 kg", "58 quilos"), 57:58), list("peso (kg)", 51:70, c("57 kg", "58 lb"), c(57, NA)), list("tela por dia", rep(1:5, 4), "30 min", NA),
  list("meem", paste0(11:30, "/30"), "24/30", 24), list("renda", paste0("R$ ", 1:20, ".500"), c("R$ 3.097,00", "R$ 980", "2.310"), c(3097, 980, 2310))
)
for (case in cases) {
  found <- read(c(paste0("grupo;", case[[1]]), paste0("a;", c(case[[2]], case[[3]]))))[[2]]
  if (!identical(found[-(1:20)], as.numeric(case[[4]]))) stop(case[[3]], " became ", toString(found[-(1:20)]))
}

# "DK" and "ND" are a country and a state among their like.
country <- rep(c("BR", "PT", "DK", "NL", "FR", "ND", "ES"), c(6, 6, 2, 6, 6, 2, 6))
stopifnot(identical(read(c("id;pais", paste0(1:34, ";", country)))$pais, country))
nordic <- rep(c("SE", "NO", "DK"), c(9, 9, 2))
stopifnot(identical(read(c("id;pais", paste0(1:20, ";", nordic)))$pais, nordic))

# A letter behind small whole numbers is part of a label, unless most have the same or the heading names a time. So are lists. Those who
# don't respond are a group where many don't.
cases <- list(
  list("bosniak", c("2F", 1:4), "2F"), list("birads", c("4B", "4A", 2:5), "4B"), list("drc", c("3a", "3b", 2, 4), "3a"), list("figo", c("1B2", "1B1", 2), "1B2"),
  list("parcela", c("10N", 10, 12, "12N"), "10N"), list("frequência", c("1k", "2k", 500), "1k"), list("série", c(9, 8, "1º EM", "2º EM"), "9"),
  list("sono", c("7h", "8h", 6), 7), list("sono", paste0(5:9, "h"), 5), list("dipirona", c("2 g", 0:4), 2), list("pcr", c("5.1 H", 2:4), 5.1), list("doencas", c("1,2", 1:3, "1,2,3"), "1,2"),
  list("adesao", c("não respondeu", "boa", "ruim"), "não respondeu"), list("adesao", c("não respondeu", rep(c("boa", "ruim"), 4)), NA_character_),
  list("contato", c("sem resposta", rep("respondeu", 8)), "sem resposta"), list("convite", c("recusou", rep("aceitou", 8)), "recusou"), list("vacina", c("refused", rep("vaccinated", 8)), "refused"),
  list("cognição", c("declínio", rep(c("estável", "melhora"), 4)), "declínio"),
  list("exame", c("não disponível", "disponível"), "não disponível"), list("nota", c("1,5", 1:5, "2,5", "3,5"), 1.5), list("idade", c("6 m", 1:17), NA_real_),
  list("genótipo", c("-/-", "+/-", "+/+"), "-/-"),
  list("alergias", c("No conocidas", "látex", "AINE"), "No conocidas"), list("alergias", c("No conocidas", rep(c("látex", "AINE"), 4)), NA_character_),
  list("exame", c("s/p", "alterado"), "s/p"), list("vancomicina", c("I", rep("S", 8)), "I"), list("sexo", c("I", rep(c("M", "F"), 4)), NA_character_),
  list("diálise", c("recusou", rep(c("sim", "não", "planejada"), 4)), "recusou"), list("therapy", c("Declined", rep(c("CBT", "Drug"), 4)), "Declined"),
  list("raça", c("recusou responder", rep(c("branca", "parda"), 4)), NA_character_), list("peso", c("recusou", 51:67), NA_real_),
  list("fuma", c("desconhecido", "sim", "não"), NA_character_), list("peso", c("s/p", "s/p", 51:67), NA_real_),
  list("etiologia", c("Unknown", rep(c("Known", "Suspected"), 4)), "Unknown"), list("gestação", c("40s6d", paste0(30:39, "s", 0:6, "d")), "40s6d"),
  list("força", c("4+", 0:5, 5, 5, 5), "4+"), list("sintomas", c("1,2,4", 1:3, 1:3, 1:3, "1,2"), "1,2,4"), list("registro antigo", c("51.480.576", "05.650.635", "39.112.904"), "51.480.576")
)
for (case in cases) {
  found <- read(c(paste0("id\t", case[[1]]), paste0(101:118, "\t", rep_len(case[[2]], 18))))[[2]]
  if (!identical(found[1], case[[3]])) stop(case[[2]][1], " became ", found[1])
}

# Nothing tells whether 2.937 beside these is nearly 3000, or 12,399 between tabs more than 12.
invisible(tv_without_codes(read(c("bnp;x", paste0(c(24:40, "2.937"), ";1"))), "bnp"))
invisible(tv_without_codes(read(c("passos\tx", paste0(c("12,399", "8,214"), "\t1"))), "passos"))
invisible(tv_without_codes(read(c("lh_thickness\tx", "2.341\t1", "2.417\t1"), ".tsv"), "lh_thickness"))
stopifnot(!any(grepl("lh_thickness", tv_warnings())), any(grepl("milhares: “2.937” em “bnp”", tv_warnings(), fixed = TRUE)), any(grepl("milhares: “12,399” em “passos”", tv_warnings(), fixed = TRUE)))
