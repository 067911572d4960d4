# How an AI model did on the person's own cases: what the cards share that measure it.

# With fewer cases there is no interval, and with fewer than ten the result only suggests something.
LEAST_FOR_INTERVAL <- 5
LEAST_TO_CONFIRM <- 10

# A measure that every case has, over the cases that have it: median, quartiles, mean and the mean's interval. NULL when
# none has it. "person" tells whose each case is, where somebody has several.
tv_over_cases <- function(values, person = seq_along(values)) {
  person <- person[is.finite(values)]
  values <- values[is.finite(values)]
  if (length(values) == 0) return(NULL)
  found <- tv_bootstrap_of_cases(function(cases, ...) c(mean = mean(cases[, 1])), cbind(values), person)
  c(
    list(mediana = stats::median(values), iqr = stats::quantile(values, c(0.25, 0.75), names = FALSE)),
    tv_over_sample(found["mean", ])
  )
}

# A figure that only the whole sample has (estimate, low and high) in the same form; NULL when it was not measured.
tv_over_sample <- function(found) {
  if (!is.finite(found[["estimate"]])) return(NULL)
  interval <- unname(found[c("low", "high")])
  list(media = found[["estimate"]], ic95 = if (all(is.finite(interval))) interval)
}

# tv_bootstrap() with as many resamples as these cards take, and without an interval for a few people.
tv_bootstrap_of_cases <- function(statistic, cases, person = seq_len(nrow(cases))) {
  if (length(unique(person)) < LEAST_FOR_INTERVAL) return(cbind(estimate = statistic(cases), low = NA, high = NA))
  tv_bootstrap(statistic, cases, 2000, 1, participant = if (anyDuplicated(person)) person)
}

# Leaves what the application keeps with the model: the measures by name (see tv_over_cases), the number of cases, and the
# weights that made the predictions, as far as their files tell. Says besides what may mislead, and the study's criterion.
tv_save_validation <- function(measures, cases, model, predictions) {
  path <- file.path(tv_out_dir(), "validacao-local.json")
  tv_write_file(path, tv_to_json(list(
    modelo = model, n = cases, pesoSha256 = tv_weights_behind(model, predictions),
    referencia = tv_param("origem_referencia"), criterio = tv_param("criterio_estudo"), metricas = measures
  )))
  tv_save_file("Resumo da validação", path, "O que fica na ficha do modelo.")
  if (cases < LEAST_TO_CONFIRM) {
    tv_warn(
      "Com menos de ", LEAST_TO_CONFIRM, " casos a validação é exploratória: outros casos podem dar outro resultado",
      if (cases < LEAST_FOR_INTERVAL) ", e não há intervalos de confiança", "."
    )
  }
  if (tv_param("origem_referencia") == "revisada") {
    tv_warn("As referências partiram da saída de um modelo. Por isso o resultado sai melhor do que seria com outras.")
  }
  criterion <- tv_param("criterio_estudo")
  if (!is.null(criterion)) tv_text("Critério do estudo", criterion, "Escrito antes de medir; o cartão não julga por ele.")
}

# "0,684 (metade dos casos entre 0,601 e 0,742)"
tv_typical <- function(measure, unit = NULL) {
  amount <- function(value) paste0(tv_number(value), if (!is.null(unit)) paste0(" ", unit))
  paste0(amount(measure$mediana), " (metade dos casos entre ", paste(amount(measure$iqr), collapse = " e "), ")")
}
