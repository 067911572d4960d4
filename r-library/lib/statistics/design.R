# Columns of a table as the numbers of a linear model.

# The table with the codes of sites, devices and groups among these columns as texts, so that they count as categories. Says of
# others with 3 to 10 whole numbers that they count as numbers.
tv_with_categories <- function(data, columns) {
  few <- character(0)
  for (name in intersect(columns, tv_numeric_cols(data))) {
    values <- data[[name]]
    count <- length(unique(values[!is.na(values)]))
    # Two values say the same as categories.
    if (count < 3 || count > nrow(data) / 2 || any(values != trunc(values), na.rm = TRUE)) next
    if (tv_names_site(name) || tv_names_group(name)) {
      data[[name]] <- tv_as_text(values)
    } else if (count <= 10) {
      few <- c(few, name)
    }
  }
  if (length(few)) {
    tv_warn_first(
      tv_enumeration(paste0("“", few, "”")), if (length(few) > 1) " contam como números" else " conta como número",
      ", e não como categorias. Se os valores são códigos, escreva-os como texto (“A”, “B”)."
    )
  }
  data
}

# Whether each column is called as those that tell of groups are, which may be conditions that everybody gets in turn.
tv_names_group <- function(names) tv_names_any(names, c("group", "condition"))

# Whether each column is called as those of these kinds in data/group-columns.tsv.
tv_names_any <- function(names, kinds) tv_called(names, CALLED$pattern[CALLED$kind %in% kinds])

CALLED <- utils::read.delim(file.path(Sys.getenv("TV_LIB_DIR"), "data", "group-columns.tsv"), quote = "")

# A matrix with a row for each row of the table. A number stays as it is, or is the step between the only two, named "sexo: 3 contra
# 1"; a category has a column of 0 and 1 for each of its levels but the reference, named "sexo: M contra F". What is missing stays
# NA. Where several tables are compared, "whole" is the one that tells the steps and references of all.
tv_design <- function(data, columns, whole = data) {
  parts <- lapply(columns, function(name) {
    values <- data[[name]]
    if (is.numeric(values)) {
      two <- sort(unique(whole[[name]]))
      # From 1 to 2 a unit is the step.
      if (length(two) != 2 || diff(two) == 1) return(matrix(values, dimnames = list(NULL, name)))
      step <- sprintf("%s: %s contra %s", name, tv_number(two[2], 6), tv_number(two[1], 6))
      return(matrix((values - two[1]) / diff(two), dimnames = list(NULL, step)))
    }
    values <- tv_labels(values)
    levels <- sort(unique(values))
    if (length(levels) > 30) {
      tv_fail(
        "“", name, "” tem ", length(levels), " valores diferentes e não parece uma lista de categorias. Escolha outra ",
        "coluna."
      )
    }
    reference <- tv_reference_level(levels, tabulate(match(tv_labels(whole[[name]]), levels), length(levels)))
    others <- setdiff(levels, reference)
    matrix(
      outer(values, others, "==") + 0, length(values),
      dimnames = list(NULL, sprintf("%s: %s contra %s", rep(name, length(others)), others, reference))
    )
  })
  do.call(cbind, c(list(matrix(0, nrow(data), 0)), parts))
}

# The matrix "x" of predictors that a model can bear: each varies, none repeats the others, and the rows suffice. "of"
# tells the predictor of each column, and "label" how people read it.
tv_predictors <- function(data, predictors) {
  parts <- lapply(predictors, function(name) tv_design(data, name))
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

# For each column the unit whose ratio can be read. Diffusivities in mm²/s differ by less than a thousandth: the ratio for a whole unit more
# would have no end, and is told for the power of ten below their standard deviation.
tv_telling_units <- function(x) {
  unit <- 10^floor(log10(apply(x, 2, stats::sd, na.rm = TRUE)))
  ifelse(unit < 0.001, unit, 1)
}

tv_with_unit <- function(labels, unit) ifelse(unit == 1, labels, paste0(labels, " (por ", tv_number(unit), ")"))
