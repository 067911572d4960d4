source("../lib/trevalion.R", encoding = "UTF-8")

# Only the first row of each person holds the code, or only patients have one. "below" counts the rows that are of the person above,
# "unsure" those that may be.
set.seed(4)
found <- function(code, ...) unlist(tv_with_merged(code, data.frame(code, ...)[-1])[c("below", "unsure")], use.names = FALSE)
first <- function(rows) replace(rep(as.character(sample(1000:9999, 20)), each = rows), -seq(1, 20 * rows, rows), NA)
of <- function(rows, values) rep(sample(values, 20, TRUE), each = rows)
days <- format(as.Date("2021-01-01") + rep(sample(300, 20), each = 3) + c(0, 30, 90), "%d/%m/%Y")
sex <- function(rows) sample(c("F", "M"), rows, TRUE)
merged <- list(
  list(first(2), visita = 1:2), list(first(2), grupo = c("pré", "pós")), list(first(3), mes = c(0, 6, 12)), list(first(2), mes = c(0, 3)), list(first(3), consulta = days),
  list(first(3), sexo = of(3, c("F", "M")), peso = rnorm(60)), list(first(3), exame = c("hb", "creatinina", "sodio"), valor = rnorm(60)),
  # A slip of the typist.
  list(first(3), mes = replace(rep(c(0, 6, 12), 20), 30, 2)),
  # The first person missed the first visit.
  list(first(3)[-2], visita = rep(c("basal", "6 meses", "12 meses"), 20)[-1]),
  # Each gets both treatments, in any order.
  list(first(2), periodo = 1:2, tratamento = c(rbind(t <- of(1, c("a", "b")), ifelse(t == "a", "b", "a"))))
)
for (case in merged) {
  if (!identical(do.call(found, case), c(sum(is.na(case[[1]])), 0))) stop("not merged: ", toString(names(case)[-1]))
}

patients <- first(2)
some <- sample(patients)
some[1] <- "1"
own <- list(
  # One block, at the end or between others, is never merged.
  list(c(1:20, rep(NA, 20)), visita = 1:2), list(c(1:9, rep(NA, 20), 10:20), sexo = c("F", "M")),
  # Controls beside their patients, alike in sex and age, and better in all they are asked.
  list(patients, grupo = c("caso", "controle"), sexo = of(2, c("F", "M")), idade = of(2, 40:70), moca = c(20, 28)),
  list(first(3), grupo = c("Paciente", "Controle", "Controle"), sexo = of(3, c("F", "M")), moca = sample(20:30, 60, TRUE)),
  list(some, sexo = sex(40)), list(replace(as.character(1:60), c(7, 19, 20, 44), NA), idade = sample(20:80, 60, TRUE)),
  # Sorted by group, neighbours are alike.
  list(replace(as.character(1:60), c(7, 19, 20, 34, 44, 51), NA), grupo = rep(c("a", "b"), each = 30))
)
for (case in own) if (any(do.call(found, case) > 0)) stop("merged: ", toString(names(case)[-1]))

# Nothing tells.
unsure <- list(list(patients, peso = rnorm(40)), list(patients, tem_dor = c("sim", "não"), idade = of(2, 40:70)))
for (case in unsure) stopifnot(do.call(found, case) == c(0, 20))
table <- data.frame(registro = c(7, NA, NA, 3, NA, 5), peso = c(61, 72, 58, 66, 80, 59))
stopifnot(identical(tv_with_people(table, "registro")$registro, table$registro), grepl("^3 linhas sem código em “registro” contaram cada uma como uma pessoa", tv_warnings()))

# What hardly changes in people was merged with their codes, but not what was measured once.
table <- data.frame(registro = first(2), visita = 1:2, grupo = replace(of(2, c("a", "b")), c(FALSE, TRUE), NA), qi = c(100, NA))
filled <- tv_with_people(table, "registro")
stopifnot(!anyNA(filled$registro), filled$grupo == rep(table$grupo[c(TRUE, FALSE)], each = 2), is.na(filled$qi) == c(FALSE, TRUE))

# Where controls have a mark for the record's number, each is somebody.
for (mark in c("-", "s/n", "99999")) {
  path <- tempfile(fileext = ".csv")
  utils::write.csv(data.frame(registro = c(231:242, rep(mark, 12)), grupo = rep(c("caso", "controle"), each = 12), peso = rnorm(24)), path, row.names = FALSE)
  stopifnot(tv_people(tv_read_measures(path)) == 1:24)
}
