# A filled form of the Fazekas scale: two raters, 30 exams, and the slips that spreadsheets and people make.
set.seed(66)
form <- expand.grid(item = c("periventricular", "profunda"), avaliador = c("R1", "R2"), unidade = sprintf("sub-%02d", 1:30))
burden <- rep(rnorm(30, 1.3, 0.9), each = 4)
form$valor <- as.character(pmin(3, pmax(0, round(burden + rnorm(nrow(form), 0, 0.4)))))
form$valor[c(14, 57)] <- ""
form$valor[33] <- "01/fev"
form$valor[80] <- "4"
utils::write.csv(form[c("unidade", "avaliador", "item", "valor")], path("escores.csv"), row.names = FALSE, quote = FALSE)
