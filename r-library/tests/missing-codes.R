source("../lib/trevalion.R", encoding = "UTF-8")

without <- function(values) tv_without_codes(data.frame(x = values), "x")$x
set.seed(1)
some <- function(from, count = 60, ...) sample(from, count, replace = TRUE, ...)
age <- round(rnorm(60, 60, 12))
income <- round(rlnorm(60, 8, 0.8))

# What people measured, then what stands there for a missing value and is left out, then what is doubtful and only named.
cases <- list(
  # Out of reach of all others.
  list(some(0:3), c(9, 9, 9)), list(some(1:2), c(7, rep(9, 40))), list(some(0:3, 12), c(8, 9, 9)), list(rep(1:5, 12), c(9, 9)),
  list(some(8:30), c(88, 88, 95, 97, 98)), list(age, 999), list(income, c(99999, 99999)), list(some(0:20), c(77, 88, 99, 99)),
  list(some(1930:1990), 9999), list(some(1930:1990), c(999, 999)), list(round(rnorm(60), 2), c(99.98, 99.99, 99.99)), list(some(70:125), c(555, 777, 777, 999)),
  list(some(1:4), rep(c(-99, -88), c(53, 35))), list(8000 * some(15:40), c(-99, -99)), list(age, c(-9, -9)), list(4:9, c(-1, -3, -3)),
  list(some(150:190), c(99, 99, 99), c(0, 0)), list(c(some(1:17), -7, -5, -3, -3, -2), -999),
  list(some(13:54), c(-1, -1, -8, -9, -9)), list(age, c(-1, -1)), list(income, c(-9, -9)), list(some(0:4), c(101, 101)), list(some(0:5), c(-8, -8)),
  # Only one row has it.
  list(some(0:10), 99), list(income, -9), list(some(0:4), NULL, 9), list(some(60:90), NULL, c(-1, -2)),
  # Not quite out of reach, or written as no code is.
  list(rep(1:7, 8), NULL, c(9, 9)), list(rep(0:5, c(20, 14, 9, 6, 4, 2)), NULL, c(-1, -1)), list(rep(0:10, 6), NULL, c(-1, -3, -3)),
  list(rep(1:3, c(2, 2, 1)), NULL, rep(9, 35)), list(round(rlnorm(60, 1), 2), NULL, c(-1, -1)), list(some(145:185) / 100, NULL, c(165, 172, 172, 180)), list(round(rnorm(60, 120, 12), 1), NULL, c(0, 0, 0, 0)),
  list(c(some(45:85), 88), NULL, 0), list(age, NULL, 490), list(some(175:190), NULL, 17), list(age, NULL, -43), list(round(rnorm(60, 1.68, 0.08), 2), c(9.99, 9.99), c(0, 0)),
  # Values: neighbours, also below 0; scales around 0; nothing for most; outliers; a few cylinders; dilutions; oxygen; minutes after a dose.
  list(some(1:9)), list(c(some(0:8), 9)), list(rep(7:9, c(5, 12, 23))), list(rep(c(100, 90, 80, -100, -90, -80), c(40, 10, 8, 5, 3, 2))),
  list(c(rep(1:15, 4), -2, -3)), list(rep(-2:1, 15)), list(rep(-1:1, 20)), list(c(some(-5:9), -4.5)), list(c(some(-25:-2), 9)),
  list(c(rep(0, 40), some(60:90, 30))), list(rep(c(0, 1, 7), 20)), list(rep(c(0, 10, 100), 20)), list(rep(c(-7, 0, 7, 14, 28), 12)),
  list(rep(10 * 2^(0:7), c(3, 6, 12, 20, 20, 14, 8, 3))), list(rep(c(21, 25, 30, 35, 40, 50, 60, 100), c(9, 9, 9, 9, 9, 9, 9, 3))),
  list(rep(c(0, 15, 30, 45, 60, 90, 120, 180, 240, 360, 480, 1440), 12)), list(rep(c(4, 6, 8), c(11, 7, 14))),
  list(rep(c(90, 91, 95:99), c(1, 1, 3, 5, 6, 7, 7))), list(c(0, 0, rep(3:6, 5))), list(c(88, 88, rep(93:99, 2))), list(c(850, 999, 1200)), list(rep(0, 9)), list(c(NA, 999, 999))
)
for (i in seq_along(cases)) {
  codes <- unlist(cases[[i]][2])
  doubtful <- unlist(cases[[i]][3])
  name <- paste0("column", LETTERS[i %/% 26 + 1], LETTERS[i %% 26 + 1])
  values <- unlist(cases[[i]])
  left <- tv_without_codes(stats::setNames(data.frame(values), name), name)[[1]]
  line <- grep(paste0("talvez.*“", name, "”"), tv_warnings(), value = TRUE)
  told <- as.numeric(unlist(strsplit(gsub("\u2212", "-", sub(".*” [(](.*)[)].*", "\\1", line)), ", | e ")))
  if (!setequal(values[is.na(left) & !is.na(values)], codes) || !setequal(told, doubtful)) {
    stop("case ", i, ", ", toString(c(codes, doubtful)), ": left out ", toString(unique(values[is.na(left)])), ", and named ", toString(told))
  }
}
stopifnot(any(grepl("ausentes, por parecerem códigos: 5 em “column..” [(]88, 95, 97 e 98[)]", tv_warnings())))

# Ordinary measures lose nothing, and hardly any is doubtful.
natural <- list(
  function(n) pmin(99, round(rnorm(n, 83, 7))), function(n) some(0:99, n), function(n) some(1:9, n), function(n) some(c(-1, 1), n), function(n) some(-5:4, n, prob = c(1, 3, 4, 8, 12, 24, 8, 2, 1, 1)),
  function(n) round(rnorm(n, 12, 6)), function(n) round(rnorm(n, 3, 2)), function(n) round(rnorm(n), 2), function(n) round(rlnorm(n, 6, 1)),
  function(n) rnbinom(n, 0.8, mu = 3), function(n) round(rnorm(n, 700, 110)), function(n) pmin(30, round(30 - rexp(n, 1 / 3))), function(n) some(0:10, n, prob = 0.6^(0:10))
)
columns <- lapply(seq_len(3900), function(i) natural[[i %% 13 + 1]](c(20, 60, 200)[i %% 3 + 1]))
before <- length(tv_warnings())
lost <- vapply(columns, function(values) anyNA(without(values)), NA)
lines <- length(tv_warnings()) - before
if (sum(lost) > 2 || lines > 100) stop("of 3900 clean columns ", sum(lost), " lost values, and ", lines, " were doubtful")

# Planned visits that many come to are none, nor are people and sites. Texts have codes, too.
stopifnot(
  which(is.na(tv_without_codes(data.frame(meses = c(rep(c(0, 1, 9), c(20, 18, 15)), 999)), "meses", "meses")[[1]])) == 54,
  !anyNA(tv_without_codes(data.frame(centro = c(some(1:3), 9, 9)), "centro")),
  identical(without(c("M", "F", "F", "9")), c("M", "F", "F", NA)), identical(without(c("998", "999", "x")), c("998", "999", "x")),
  !anyNA(without(c("6a", "6b", "5a", "7")))
)
