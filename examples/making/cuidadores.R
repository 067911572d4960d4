# A table as Excel saves it in Brazil.
# Windows-1252, divided by semicolons, with decimal commas and points between thousands.
set.seed(24)
kin <- rep(c("avó", "avô"), each = 30)
income <- round(exp(rnorm(60, log(2500), 0.4)), 2)
burden <- round(rnorm(60, ifelse(kin == "avó", 45, 30), 6), 1)
carers <- data.frame(
  código = sprintf("%03d", 1:60), parentesco = kin,
  `renda (R$)` = formatC(income, 2, format = "f", big.mark = ".", decimal.mark = ","),
  `sobrecarga (pontos)` = format(burden, decimal.mark = ",", trim = TRUE, drop0trailing = TRUE),
  check.names = FALSE
)
lines <- c(paste(names(carers), collapse = ";"), do.call(paste, c(unname(carers[sample(60), ]), sep = ";")))
writeBin(
  charToRaw(iconv(paste0("sep=;\r\n", paste0(lines, "\r\n", collapse = "")), "UTF-8", "CP1252")),
  path("cuidadores.csv")
)
