# What the card "qualidade-fmri" measured in two sessions of 24 people, as a batch puts it together.
set.seed(54)
scans <- expand.grid(sessao = c("ses-01", "ses-02"), participante = sprintf("sub-%02d", 1:24), stringsAsFactors = FALSE)
scans <- scans[-c(12, 31), ]
count <- nrow(scans)
moved <- exp(rnorm(count, log(0.14), 0.25))
steady <- rnorm(count, 62, 5)
volumes <- rep(240, count)
faulty <- numeric(count)
at <- function(person, session) which(scans$participante == person & scans$sessao == session)
moved[at("sub-07", "ses-02")] <- 0.71
steady[at("sub-15", "ses-01")] <- 24
faulty[at("sub-15", "ses-01")] <- 9
volumes[at("sub-19", "ses-01")] <- 151
marked <- pmax(0, round(volumes * (moved - 0.12) * 0.6))
measures <- data.frame(
  100 * marked / volumes, moved, moved * runif(count, 4, 6), steady, 70 / steady + moved / 2, faulty,
  runif(count, 0.5, 0.9) + moved / 2, volumes
)
names(measures) <- c(
  "Volumes marcados (%)", "Deslocamento médio entre volumes (mm)", "Maior deslocamento entre volumes (mm)",
  "Relação sinal-ruído no tempo, mediana", "Salto médio do sinal, DVARS (% do sinal)", "Cortes com falhas",
  "Variação do sinal global (%)", "Volumes"
)
tv_write_csv(
  data.frame(scans[2:1], execucao = sprintf("e%02d", seq_len(count)), signif(measures, 4), check.names = FALSE),
  path("qualidade.csv")
)
