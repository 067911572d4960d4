# What a regression explains an outcome by: columns of a table as a matrix.

# The predictors as a matrix: numbers as they are, categories as a column for each level but the reference. "of" tells
# the predictor of each column, and "label" how people read it.
tv_design <- function(data, predictors) {
  parts <- lapply(predictors, function(name) {
    values <- data[[name]]
    if (is.numeric(values)) return(matrix(values, dimnames = list(NULL, name)))
    values <- trimws(values)
    levels <- sort(unique(values))
    if (length(levels) > 20) {
      tv_fail(
        "“", name, "” tem ", length(levels), " categorias, demais para um preditor. Escolha outra coluna, ou use-a ",
        "como conjunto das observações."
      )
    }
    reference <- tv_reference_level(levels)
    others <- setdiff(levels, reference)
    matrix(
      as.numeric(outer(values, others, "==")), length(values),
      dimnames = list(NULL, sprintf("%s: %s contra %s", rep(name, length(others)), others, reference))
    )
  })
  x <- do.call(cbind, parts)
  of <- rep(predictors, vapply(parts, ncol, 0L))
  constant <- c(setdiff(predictors, of), of[apply(x, 2, function(column) all(column == column[1]))])
  if (length(constant)) {
    tv_fail("“", constant[1], "” tem um valor só nas linhas completas, e não explica nada. Tire-a dos preditores.")
  }
  if (nrow(x) <= ncol(x) + 1) {
    tv_fail(
      "O modelo tem ", ncol(x) + 1, " coeficientes, e só há ", nrow(x), " linhas completas. Escolha menos preditores ",
      "ou complete a tabela."
    )
  }
  found <- qr(cbind(1, scale(x)))
  if (found$rank <= ncol(x)) {
    same <- of[found$pivot[found$rank + 1] - 1]
    tv_fail("“", same, "” repete o que os outros preditores já dizem, e os efeitos não se separam. Tire um deles.")
  }
  list(x = x, of = of, label = colnames(x))
}
