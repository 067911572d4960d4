source("../lib/trevalion.R", encoding = "UTF-8")

read <- function(lines) {
  path <- tempfile("tabela-", fileext = ".csv")
  writeBin(charToRaw(enc2utf8(paste0(lines, "\n", collapse = ""))), path)
  tv_read_measures(path)
}

# Lines of units and explanations are no rows, nor are totals; a person's first measure that is missing is one.
people <- paste0(c("a1", "b2", "c3", "d4", "e5", "f6", "g7", "h8"), ";", c("caso", "controle"), ";", 11:18, ",5")
data <- read(c("Código;Grupo;Hemoglobina", ";;(g/dL)", people, "Total;;120", ";;120"))
stopifnot(identical(data$Hemoglobina, 11:18 + 0.5), rownames(data) == 2:9, any(grepl("1 linha de total (10 da tabela)", tv_warnings(), fixed = TRUE)), any(grepl("1 linha de total (11 da tabela)", tv_warnings(), fixed = TRUE)))
stopifnot(nrow(read(c("Código;Grupo;Hemoglobina", "z9;caso;hemolisada", people))) == 9)

# What stands below the people are no people, but somebody without most measures is one.
below <- c("Média;;14,5", "DP;;2,4", ";;", "Fonte: laboratório", "* valores revistos")
data <- read(c("Código;Grupo;Hemoglobina", people, below))
stopifnot(nrow(data) == 8, any(grepl("2 linhas de totais (9 e 10 da tabela)", tv_warnings(), fixed = TRUE)))
for (parting in c(";;", "Média;40;14,5")) {
  stopifnot(nrow(read(c("Código;Idade;Hemoglobina", sub("caso|controle", "40", people), parting, "DP;8;2,4", "N;8;8,0"))) == 8)
}
# So it is where people have names and somebody's measure is "ND", and whoever comes last has a code unlike the others.
names <- paste0(c("Ana Sá", "Ivo Paz", "Eva Reis", "Gil Luz", "Lia Cruz", "Davi Melo"), ";", 31:36, ";", c(11:15, "ND"))
stopifnot(nrow(read(c("Nome;Idade;Hemoglobina", names, "Média;33,5;13", "DP;1,9;1,6"))) == 6)
stopifnot(nrow(read(c("Nome;Idade;Hemoglobina", names, ";;", "Obs.: dados preliminares;;", "Total;;78"))) == 6)
stopifnot(nrow(read(c("Nome;Idade;Hemoglobina;Sexo", paste0(rep(names, 2), ";F"), "Média dos casos;33,5;13;", "DP dos casos;1,9;1,6;"))) == 12)
stopifnot(nrow(read(c("Código;Idade;Hemoglobina", paste0(c("7d5a", "45cc", "5f0a", "3b97", "2e48", "a1e3"), ";", 31:36, ";", c(11:15, ""))))) == 6)
for (case in list(list("i9;;", 9), list(";Total;116", 8), list("i9;total;12", 9), list("Código;Grupo;Hemoglobina", 8))) {
  if (nrow(read(c("Código;Grupo;Hemoglobina", people, case[[1]]))) != case[[2]]) stop(case[[1]], " counts otherwise")
}
# Sums and nameless means below the people are nobody, but somebody may be like the mean.
people <- paste0(c("a1", "b2", "c3", "d4", "e5", "f6"), ";", c("caso", "controle"), ";", c(20, 30, 41), ";", 1:6)
for (case in list(list(";;30,33;3,5", 6), list("Grand Total;;182;21", 6), list("Grand Total;caso;182;21", 6), list("Média caso;caso;30,3;3,5", 6), list("g7;;30;", 7), list(";;30;4", 7))) {
  if (nrow(read(c("Código;Grupo;Idade;Dor", people, case[[1]]))) != case[[2]]) stop(case[[1]], " counts otherwise")
}
# Whoever alone has a "média" risk, or is the second with both of two rare findings, is somebody.
stopifnot(nrow(read(c("Código;Risco;Erros;Quedas", "a1;média;0;", paste0(c("b2", "c3", "d4", "e5", "f6"), ";baixo;", c(0, 1, 0), ";0"), "g7;baixo;1;1"))) == 7)
# Operations in the surgeon's words are no totals, even where something is missing; those of a group are.
operations <- c("Total hip replacement", "Hip fracture, left", "Mean arterial line", "Total gastrectomy", "Spinal fusion", "Total knee, right", "Média lobectomia", "Arthroscopy")
stopifnot(
  nrow(read(c("cirurgia;lado;minutos", paste0(operations, ";", c("hip", "left"), ";", c(1:7, ""))))) == 8,
  nrow(read(c("Código;Grupo;Idade", paste0("p", 1:8, ";", c("caso", "controle"), ";", 31:38), "Total controle;controle;", "p9;caso;40"))) == 9,
  nrow(read(c("Nome;Idade;Peso", paste0(c("Ana", "Ivo", "Eva", "Gil", "Lia", "Davi"), ";", 31:36, ";", 61:66), "Média geral ± DP;33,5;63,5", "Rui;41;70"))) == 7
)
