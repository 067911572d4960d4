# Evoked responses of eight people, as a batch stacks them.
set.seed(36)
rows <- expand.grid(
  tempo = seq(0.1, 0.6, by = 0.05), canal = channels, condicao = c("alvo", "padrao"), participante = sprintf("sub-%02d", 1:8),
  stringsAsFactors = FALSE
)
height <- c(alvo = 8, padrao = 3)[rows$condicao] + rnorm(8)[match(rows$participante, unique(rows$participante))]
noise <- replicate(16, as.vector(t(shared %*% matrix(rnorm(19 * 11), 19))))
rows$valor <- round(height * near("Pz")[rows$canal] * exp(-0.5 * ((rows$tempo - 0.35) / 0.06)^2) + as.vector(noise), 2)
utils::write.csv(
  data.frame(participante = rows$participante, sessao = NA, execucao = "e1", rows[c("condicao", "canal", "tempo", "valor")]),
  path("respostas.csv"), quote = FALSE, row.names = FALSE, na = ""
)
