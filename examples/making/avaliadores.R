# Two raters.
# Both measure each exam, and judge by eye how grave it is.
set.seed(27)
exams <- expand.grid(avaliador = c("Ana", "Bruno"), sessao = 1:2, person = 1:40)
load <- 12 + rnorm(40, 0, 4)[exams$person] + rep(rnorm(80, 0, 1), each = 2)
second <- exams$avaliador == "Bruno"
seen <- load + rnorm(160, 0, 1.5)
raters <- data.frame(
  participant_id = sprintf("sub-%02d", exams$person), exams[c("sessao", "avaliador")],
  `lesao (mL)` = round(pmax(0, load + 0.5 * second + rnorm(160, 0, 0.6)), 2),
  gravidade = as.character(cut(seen, c(-Inf, 8, 12, 16, Inf), c("ausente", "leve", "moderada", "grave"))),
  check.names = FALSE
)
write_tsv(raters, "avaliadores.tsv")
