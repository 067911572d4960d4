# People seen again and again.
set.seed(33)
n <- 60
group <- rep(c("Controle", "CCL"), each = n / 2)
start <- rnorm(n, ifelse(group == "Controle", 3.6, 3.3), 0.3)
slope <- rnorm(n, ifelse(group == "Controle", -0.03, -0.12), 0.03)
visits <- expand.grid(years = 0:3, person = seq_len(n))
visits <- with(visits, data.frame(
  participant_id = sprintf("sub-%02d", person), grupo = group[person], visita = paste0("T", years),
  `tempo (meses)` = 12 * years,
  `hipocampo (mL)` = round(start[person] + slope[person] * years + rnorm(4 * n, 0, 0.05), 3), check.names = FALSE
))
# Nobody misses the first visit.
write_tsv(visits[visits$visita == "T0" | runif(4 * n) > 0.1, ], "visitas.tsv")
