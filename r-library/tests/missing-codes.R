source("../lib/trevalion.R", encoding = "UTF-8")

without <- function(values, ...) tv_without_codes(data.frame(x = values, ...), "x")$x
set.seed(1)
some <- function(from, count = 60, ...) sample(from, count, replace = TRUE, ...)
age <- round(rnorm(60, 60, 12))
income <- round(rlnorm(60, 8, 0.8))

# Where codes stand apart they are missing, however they are written.
cases <- list(
  list(some(0:3), c(9, 9, 9)), list(some(1:2), 9), list(some(0:3, 12), c(8, 9, 9)), list(some(8:30), c(88, 95, 97, 98, -4, -4)), list(age, 999),
  list(age, c(-1, -1)), list(income, c(99999, 99999)), list(round(rlnorm(60, 3.25, 0.18), 1), 99.9), list(some(0:20), c(77, 88, 99)),
  list(some(4:10), c(-1, -3, -3)), list(rep(0:27, 4), rep(-1, 8)), list(some(0:1), c(-1, -1, -3, -3)), list(round(rnorm(60), 2), 99), list(some(1930:1990), 9999), list(c(0, 3, 5), -9), list(some(0:10), c(-9, 99)),
  list(rep(1:7, 13), rep(9, 6)), list(rep(41:57, 3), rep(99, 80)),
  list(rep(0:6, c(24, 26, 30, 31, 13, 5, 1)), rep(-1, 70)), list(some(70:125), c(555, 777, 777, 999)),
  list(rep(1:5, c(24, 36, 66, 45, 21)), rep(c(7, 9), 4)), list(some(0:8, 200), c(rep(-10, 8), -3, -3, -1)), list(round(rnorm(60, 37, 9), 1), rep(c(-1, -2), 15)),
  list(round(rnorm(60), 2), c(99.98, 99.99)), list(rep(c(0, 2, 5, 7, 9, 12, 15, 19, 21, 26, 37), 5), 99), list(c(1:20, rep(7:13, 8)), rep(-1, 3)),
  list(round(rlnorm(60, 1.2, 0.7) + 0.5, 1), c(-1, -1, -1))
)
for (case in cases) {
  found <- without(c(case[[1]], case[[2]]))
  if (!identical(found, replace(c(case[[1]], case[[2]]), length(case[[1]]) + seq_along(case[[2]]), NA))) {
    stop(toString(case[[2]]), ": left ", toString(setdiff(found, case[[1]])), " and took ", toString(setdiff(case[[1]], found)))
  }
}
stopifnot(any(grepl("2 em “x” (−9 e 99)", tv_warnings(), fixed = TRUE)))

# Values that only look so stay: ages, scales and percentiles up to 99, scores around zero, codes with a sign, outliers of skewed
# measures, what merely ends a row of neighbours.
natural <- list(
  function(n) pmin(99, round(rnorm(n, 83, 7))), function(n) some(0:99, n), function(n) some(1:9, n), function(n) some(c(-1, 1), n), function(n) some(-1:1, n),
  function(n) round(rnorm(n, 12, 6)), function(n) round(rnorm(n, 3, 2)), function(n) round(rnorm(n), 2), function(n) round(rlnorm(n, 6, 1)),
  function(n) rnbinom(n, 0.8, mu = 3), function(n) round(rnorm(n, 700, 110)), function(n) pmin(30, round(30 - rexp(n, 1 / 3)))
)
taken <- vapply(seq_len(2400), function(i) anyNA(without(natural[[i %% 12 + 1]](c(12, 40, 200)[i %% 3 + 1]))), NA)
if (mean(taken) > 0.005) stop(sum(taken), " of 2400 clean columns lost values")

# Nor do numbers go that have left out one place, as cars have 4, 6 or 8 cylinders, or of which a plan has as many as of the others.
stopifnot(
  !anyNA(without(rep(c(4, 5, 6, 8), c(81, 4, 79, 70)))), !anyNA(without(rep(c(1:6, 8), c(200, 44, 40, 16, 20, 8, 12)))),
  !anyNA(without(rep(c(-1, 0, 2, 4, 6, 8, 10, 12), 14))), !anyNA(without(c(21:76, 88, 88, 88))), !anyNA(without(c(65, 66, 69, 72, 72, 78, 78, 78, 79, 79, 95, 97)))
)
# Most may have the best mark, and visits that many come to may lie before the start.
months <- rep(c(-6, 0, 6, 12), 20)
stopifnot(
  !anyNA(without(rep(7:9, c(5, 12, 23)))), !anyNA(without(rep(5:7, c(2, 6, 32)))), !anyNA(without(some(c(-7, 0, 7, 14, 28, 84)))),
  which(is.na(tv_without_codes(data.frame(meses = c(months, 999, -9)), "meses", "meses")[[1]])) == 81:82
)

# Just below zero only company tells: codes in this column or another. People and sites keep theirs.
days <- c(some(0:7), -1, -1)
stopifnot(
  !anyNA(without(c(-926, -285, -278, round(seq(20, 1300, length.out = 17))))), !anyNA(without(days)), which(is.na(without(days, sleep = c(some(5:9), -1, -1)))) == 61:62,
  which(is.na(without(c(days, -8, -9)))) == 61:64, !anyNA(tv_without_codes(data.frame(centro = c(some(1:3), 9, 9)), "centro"))
)
# Nor do days and cigarettes go below it, unless they tell of a change.
stopifnot(
  which(is.na(tv_without_codes(data.frame(`dias de uso` = days, check.names = FALSE), "dias de uso")[[1]])) == 61:62,
  which(is.na(tv_without_codes(data.frame(cigarros = c(rep(c(0, 0, 0, 0, 1, 2, 3, 6, 10), 10), rep(-1, 7))), "cigarros")[[1]])) == 91:97,
  !anyNA(tv_without_codes(data.frame(mudanca_dias = days), "mudanca_dias")), !anyNA(tv_without_codes(data.frame(dias_ate_exame = days), "dias_ate_exame")),
  !anyNA(tv_without_codes(data.frame(study_day = days), "study_day")),
  which(is.na(tv_without_codes(data.frame(delta = c(some(1:17), -7, -5, -3, -3, -2, -999)), "delta")[[1]])) == 66
)
# Headings that let expect such numbers don't save those that stand far apart; a question that only begins like "diferença" is none.
missing_in <- function(name, values) which(is.na(tv_without_codes(stats::setNames(data.frame(values), name), name)[[1]])) - 60
stopifnot(
  missing_in("Temperatura axilar", c(round(rnorm(60, 36.8, 0.4), 1), -1, -9)) == 1:2, missing_in("Altura (m)", c(round(rnorm(60, 1.65, 0.1), 2), 9)) == 1,
  missing_in("Quantos filhos tem?", c(some(0:3), rep(9, 9))) == 1:9, missing_in("Dificuldade para relaxar", c(some(0:3), -9)) == 1,
  length(missing_in("Quantos filhos tem?", c(some(0:5), 8))) == 0
)
# Questions that most are spared have more codes than answers. Beside steps of thousands -8 is none.
stopifnot(
  missing_in("estadio", c(some(1:4), rep(c(-99, -88), c(53, 35)))) == 1:88, missing_in("abdome", c(some(70:120), rep(c(777, 999), 40))) == 1:80,
  missing_in("plaquetas", c(8000 * some(15:40), -8, -9)) == 1:2
)
# A measure may go on below 0 though another column has codes.
change <- c(rep(0:9, 6), -1, -1, -1, -2, -2, -3)
stopifnot(!anyNA(without(change, age = c(some(20:70, 62), rep(999, 4)))), !anyNA(without(rep(c(0:3, 7), c(13, 11, 10, 12, 11)))))
# Three -1 or 9 among short answers are codes where the next column has 99.
school <- c(some(4:17, 61), 99, 99)
stopifnot(
  identical(which(is.na(without(c(some(0:3), -1, -1, -1), school = school))), 61:63), !anyNA(without(c(some(0:3), -1, -1, -1))),
  identical(which(is.na(without(c(some(0:4, 62), 9), school = school))), 63L), !anyNA(without(c(some(-2:2), -1, 0, 1), school = school))
)
# Without any, they are kept and named.
stopifnot(!anyNA(without(c(rep(1:5, c(5, 28, 27, 18, 8)), 7, 7, 9, 9))), !anyNA(without(c(1:5, 2:4, 3, 3, 3, 4, 4, 9))))
for (told in c("3 em “x” (−1)", "4 em “x” (7 e 9)", "1 em “x” (9)")) {
  stopifnot(any(grepl(paste("Contaram como valores, mas talvez sejam códigos de dado ausente:", told), tv_warnings(), fixed = TRUE)))
}
# Beside the answers to a question they are codes.
stopifnot(which(is.na(tv_without_codes(data.frame(sono_3 = c(1:5, 2:4, 3, 3, 3, 4, 4, 9)), "sono_3")$sono_3)) == 14)
# The items of a questionnaire show together that 9 is an answer, or none; who writes 99 in one column writes 9 in another.
answers <- c(1:6, 1:6, 1:3, 9)
stopifnot(
  !anyNA(without(answers)), !anyNA(tv_without_codes(data.frame(q1 = answers, q2 = c(4:9, 4:9, 5:8)), "q1")$q1),
  which(is.na(tv_without_codes(data.frame(q1 = answers, q2 = rev(answers), q3 = answers, q4 = answers), "q1")$q1)) == 16,
  which(is.na(without(answers, age = c(21:34, 99, 99)))) == 16, !anyNA(without(c(46:90, 99), age = c(1:44, 999, 999)))
)
# Fields of a large study are called by numbers too, and are no questionnaire. Beside 998 a 97 is a value.
fields <- data.frame(`1160-0.0` = c(some(4:10), -1, -3), `1289-0.0` = c(some(0:9), -10, 3), check.names = FALSE)
pulse <- c(42:86, 97, 998, 998)
stopifnot(which(is.na(tv_without_codes(fields, "1160-0.0")[[1]])) == 61:62, which(is.na(without(pulse))) == 47:48)
stopifnot(identical(without(c("M", "F", "F", "9")), c("M", "F", "F", NA)), identical(without(c("998", "999", "x")), c("998", "999", "x")))
