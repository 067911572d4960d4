# Columns of a table as the numbers of a linear model.

# A matrix with a row for each row of the table. A number stays as it is; a category has a column of 0 and 1 for each of
# its levels but the reference, named "sexo: M contra F". What is missing stays NA.
tv_design <- function(data, columns) {
  parts <- lapply(columns, function(name) {
    values <- data[[name]]
    if (is.numeric(values)) return(matrix(values, dimnames = list(NULL, name)))
    values <- trimws(values)
    levels <- sort(unique(values))
    if (length(levels) > 30) {
      tv_fail(
        "“", name, "” tem ", length(levels), " valores diferentes e não parece uma lista de categorias. Escolha outra ",
        "coluna."
      )
    }
    reference <- tv_reference_level(levels)
    others <- setdiff(levels, reference)
    matrix(
      outer(values, others, "==") + 0, length(values),
      dimnames = list(NULL, sprintf("%s: %s contra %s", rep(name, length(others)), others, reference))
    )
  })
  do.call(cbind, c(list(matrix(0, nrow(data), 0)), parts))
}
