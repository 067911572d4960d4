# A study of three scanners.
# "Norte" measures volumes 12 % larger, "Sul" spreads everything 1.8 times as wide. Cortex differs in nothing else.
set.seed(33)
place <- rep(c("Centro", "Norte", "Sul"), each = 36)
patient <- unlist(lapply(c(14, 18, 22), function(patients) rep(0:1, c(36 - patients, patients))))
years <- round(rnorm(108, 68, 7))
regions <- c(
  "hipocampo (mL)" = 3.6, "amigdala (mL)" = 1.7, "talamo (mL)" = 7.2, "putamen (mL)" = 4.8, "caudado (mL)" = 3.5,
  "entorrinal (mm)" = 3.3, "frontal (mm)" = 2.6, "parietal (mm)" = 2.4
)
volumes <- grepl("mL", names(regions))
true <- outer(rep(1, 108), regions) * (1 - outer(patient, ifelse(grepl("hipo|ento", names(regions)), 0.12, 0.02))) *
  (1 - 0.004 * (years - 68))
error <- matrix(rnorm(108 * 8, 0, 0.07), 108) * outer(rep(1, 108), regions)
measured <- true * ifelse(outer(place == "Norte", volumes, "&"), 1.12, 1) + error * ifelse(place == "Sul", 1.8, 1)
centres <- data.frame(
  participant_id = sprintf("sub-%03d", 1:108), sitio = place,
  diagnostico = c("Controle", "Alzheimer")[patient + 1], sexo = sample(c("F", "M"), 108, TRUE),
  `idade (anos)` = years, round(measured, 3), check.names = FALSE
)
names(centres)[6:13] <- names(regions)
write_tsv(centres[sample(108), ], "multicentrico.tsv")
