# A reference for a measure that changes with age.
# Three scanners; the patients lie 1.5 standard deviations below the healthy people of their age.
set.seed(28)
count <- 280
patient <- seq_len(count) > 240
age <- round(runif(count, 20, 85), 1)
site <- sample(c("A", "B", "C"), count, TRUE)
sex <- sample(c("F", "M"), count, TRUE)
expected <- 4.2 - 0.0003 * pmax(0, age - 40)^2 + 0.3 * (sex == "M") + c(A = 0, B = 0.1, C = -0.15)[site]
spread <- 0.25 + 0.002 * (age - 20)
reference <- data.frame(
  participant_id = sprintf("sub-%03d", sample(count)), grupo = ifelse(patient, "Paciente", "Controle"),
  sexo = sex, `idade (anos)` = age, scanner = site,
  `hipocampo (mL)` = round(expected + spread * (rnorm(count) - 1.5 * patient), 2), check.names = FALSE
)
write_tsv(reference[order(reference$participant_id), ], "referencia.tsv")
