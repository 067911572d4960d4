# What a classifier of two diagnoses found out, as the cards show it.

# Leaves the results of a classifier that gave each participant a probability of being a case without having seen them: a
# column of "probability" for each repetition of the cross-validation. "outcome" names the diagnoses (yes, no) of the column;
# "model" is the classifier's name, "more" what the result says besides, and "all" how many people there were at first.
tv_show_classifier <- function(probability, case, column, outcome, threshold, model, more = NULL, all = length(case)) {
  measured <- performance(probability, case, threshold)
  auc <- measured["AUC", ]
  if (auc$estimate > 0.99) {
    tv_warn("A separação é quase perfeita. Confira se o que o modelo viu não traz já o diagnóstico, ou o aparelho em que cada grupo foi examinado.")
  }
  tv_metric("AUC", auc$estimate, description = tv_unseen_interval(auc))
  for (name in c("Acurácia balanceada", "Sensibilidade", "Especificidade")) {
    tv_metric(name, measured[name, "estimate"], description = tv_interval(measured[name, ]))
  }
  tv_metric("Participantes", length(case), description = tv_out_of(length(case), all))
  tv_text("Resultado", c(report(measured, case, column, outcome, threshold, model), more))
  tv_plot("Curva ROC", width = 6, height = 6, draw_roc(probability, case, auc))
  answer <- factor(case, c(FALSE, TRUE), paste(column, "=", c(outcome$no, outcome$yes)))
  tv_plot_groups(
    "Probabilidade dada a quem o modelo não viu", split(rowMeans(probability), answer), "Probabilidade de ser caso",
    threshold
  )
  tv_table("Desempenho", data.frame(
    Medida = rownames(measured), Estimativa = measured$estimate, `IC 95% de` = measured$low,
    `IC 95% até` = measured$high, check.names = FALSE
  ))
}

# Each measure is the mean of the repetitions. The intervals (DeLong's for the AUC, Wilson's for proportions)
# count the chance of who was tested and not that of who trained the model.
performance <- function(probability, case, threshold) {
  auc <- rowMeans(apply(probability, 2, tv_auc, case))
  positive <- probability >= threshold
  share <- function(right, of) {
    n <- if (is.matrix(of)) mean(colSums(of)) else sum(of)
    p <- mean(colSums(right & of)) / n
    c(p, unlist(tv_share_limits(p, n)))
  }
  sensitivity <- share(positive, case)
  specificity <- share(!positive, !case)
  rows <- rbind(
    AUC = auc,
    `Acurácia balanceada` = c((sensitivity[1] + specificity[1]) / 2, NA, NA),
    Sensibilidade = sensitivity,
    Especificidade = specificity,
    `Valor preditivo positivo` = share(case & positive, positive),
    `Valor preditivo negativo` = share(!case & !positive, !positive),
    `Escore de Brier` = c(mean((probability - case)^2), NA, NA)
  )
  stats::setNames(as.data.frame(rows), c("estimate", "low", "high"))
}

report <- function(measured, case, column, outcome, threshold, model) {
  auc <- measured["AUC", ]
  c(
    paste0(
      "Caso: ", column, " = ", outcome$yes, " (", sum(case), " de ", length(case),
      " participantes). Modelo: ", model, "."
    ),
    paste0(
      "AUC = ", tv_number(auc$estimate), if (is.finite(auc$low)) paste0(" (", tv_interval(auc), ")"),
      ": é a chance de um caso receber probabilidade maior do que quem não é caso; 0,5 é o acaso."
    ),
    "O intervalo da AUC conta o acaso de quem foi testado, e não o do treino: é estreito demais.",
    if (isTRUE(auc$low <= 0.5)) "O classificador não se distingue do acaso.",
    paste0(
      "Com o limiar de ", tv_number(threshold), " ele reconhece ", tv_number(100 * measured["Sensibilidade", "estimate"], 2),
      "% dos casos e acerta ", tv_number(100 * measured["Especificidade", "estimate"], 2), "% dos demais."
    )
  )
}

draw_roc <- function(probability, case, auc) {
  tv_frame(c(0, 1), c(0, 1), "1 − especificidade", "Sensibilidade")
  graphics::segments(0, 0, 1, 1, col = "grey60", lty = 2)
  curves <- apply(probability, 2, tv_roc, case)
  for (curve in curves) {
    graphics::lines(
      1 - curve$specificity, curve$sensitivity, col = grDevices::adjustcolor(tv_palette(1), 0.3), lwd = 1
    )
  }
  place <- seq(0, 1, 0.005)
  mean <- rowMeans(vapply(curves, function(curve) {
    stats::approx(1 - curve$specificity, curve$sensitivity, place, ties = max)$y
  }, place))
  graphics::lines(c(0, place), c(0, mean), col = tv_palette(1), lwd = 3)
  graphics::text(0.98, 0.08, paste0("AUC = ", tv_number(auc$estimate), "\n", tv_interval(auc)), adj = 1)
}
