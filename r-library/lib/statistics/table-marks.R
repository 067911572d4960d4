# What a table shows of its own past: marks that preparing all participants at once leaves in the numbers, before anybody
# divided them into those who train a model and those who test it.

# The marks in a matrix of features, in which cells may be missing, with each row's class (1, 2…) and participant, and its
# site if known: a data frame of "sure" (FALSE where only the researcher can tell) and "text", in Portuguese.
tv_table_marks <- function(features, class, person, site = NULL) {
  fine <- apply(features, 2, is_fine)
  measures <- features[, fine, drop = FALSE]
  found <- if (any(fine)) list(scaled(measures), if (!is.null(site)) harmonised(measures, site), filled(measures))
  rows <- stats::complete.cases(features)
  features <- features[rows, , drop = FALSE]
  person <- person[rows]
  class <- class[rows]
  once <- !duplicated(paste(person, class))
  found <- c(found, list(
    if (sum(fine) > 1) repeated(features, person), telling(features[once, , drop = FALSE], class[once]),
    chosen(features[once, , drop = FALSE], class[once])
  ))
  do.call(rbind, c(list(data.frame(sure = logical(0), text = character(0))), found))
}

mark <- function(sure, ...) data.frame(sure, text = paste0(...))

# Measures with so many decimals that chance hardly makes two of them equal.
is_fine <- function(values) {
  values <- values[!is.na(values)]
  length(values) > 5 && length(unique(values)) > 0.7 * length(values)
}

# By chance one in a hundred features has a mean as near as this, in standard errors: it counts where most of them have.
CLOSE <- 0.0125

near <- function(features, at) {
  n <- colSums(!is.na(features))
  abs(colMeans(features, na.rm = TRUE) - at) <= CLOSE * spread_of(features) / sqrt(n)
}

spread_of <- function(features) apply(features, 2, stats::sd, na.rm = TRUE)

most <- function(marked) length(marked) >= 3 && mean(marked) > 0.5

prepared <- function(marked, how, done) {
  mark(
    TRUE, sum(marked), " de ", length(marked), " preditores contínuos ", how, ": foram ", done, " com todos os participantes, também ",
    "os de teste."
  )
}

scaled <- function(features) {
  centred <- near(features, 0)
  n <- colSums(!is.na(features))
  # Programs divide by n or by n - 1.
  from_one <- abs(spread_of(features) * cbind(1, sqrt((n - 1) / n)) - 1)
  standard <- centred & pmin(from_one[, 1], from_one[, 2]) <= CLOSE / sqrt(2 * n)
  if (sum(standard) > 1 || mean(standard) > 0.5) return(prepared(standard, "têm média 0 e desvio-padrão 1 na tabela inteira", "normalizados"))
  if (most(centred)) return(prepared(centred, "têm média 0 na tabela inteira", "normalizados"))
  bounded <- apply(features, 2, min, na.rm = TRUE) == 0 & apply(features, 2, max, na.rm = TRUE) == 1
  if (most(bounded)) prepared(bounded, "vão exatamente de 0 a 1 na tabela inteira", "normalizados")
}

harmonised <- function(features, site) {
  rows <- split(seq_along(site), site)
  rows <- rows[lengths(rows) > 4]
  if (length(rows) < 2) return(NULL)
  middle <- colMeans(features[unlist(rows), , drop = FALSE], na.rm = TRUE)
  same <- rep(TRUE, ncol(features))
  for (some in rows) same <- same & near(features[some, , drop = FALSE], middle) %in% TRUE
  if (most(same)) prepared(same, "têm a mesma média em todos os sítios", "harmonizados")
}

# A value that returns in a column of fine measures, and is the mean or the median of the others.
filled <- function(features) {
  by_column <- lapply(seq_len(ncol(features)), function(j) {
    values <- features[!is.na(features[, j]), j]
    different <- unique(values)
    counts <- tabulate(match(values, different))
    top <- which.max(counts)
    if (counts[top] < 3 || counts[top] <= 2 * max(0, counts[-top])) return(NULL)
    others <- values[values != different[top]]
    close <- CLOSE * stats::sd(others) / sqrt(length(others))
    kind <- c("a média", "a mediana")[abs(different[top] - c(mean(others), stats::median(others))) <= close]
    if (length(kind)) data.frame(name = colnames(features)[j], count = counts[top], kind = kind[1])
  })
  by_column <- do.call(rbind, by_column)
  if (is.null(by_column)) return(NULL)
  first <- by_column[which.max(by_column$count), ]
  mark(
    TRUE, "Em “", first$name, "”, ", first$count, " valores são iguais, e são ", first$kind, " dos outros",
    if (nrow(by_column) > 1) paste0(" (o mesmo em mais ", tv_counted(nrow(by_column) - 1, "preditor", "preditores"), ")"),
    ": o que faltava foi preenchido com todos os participantes, também os de teste."
  )
}

# Rows that are alike in every feature, under different people's names.
repeated <- function(features, person) {
  key <- do.call(paste, as.data.frame(features))
  copies <- person != person[match(key, key)]
  if (any(copies)) {
    mark(
      TRUE, tv_counted(sum(copies), "linha repete", "linhas repetem"), " todos os preditores de outro ",
      "participante, como quando se balanceiam os grupos antes da partição: o modelo é testado com quem já viu."
    )
  }
}

# A feature that tells a class from the others by itself, beyond what chance does among so many.
telling <- function(features, class) {
  ranks <- apply(features, 2, rank)
  best <- rep(0, ncol(features))
  for (one in unique(class)) {
    is <- class == one
    if (all(is) || 2 * ncol(features) / choose(length(is), sum(is)) > 0.001) next
    area <- (colSums(ranks[is, , drop = FALSE]) - sum(is) * (sum(is) + 1) / 2) / sum(is) / sum(!is)
    best <- pmax(best, area, 1 - area)
  }
  names <- colnames(features)[best > 0.99]
  if (length(names)) {
    mark(
      TRUE, "Sozinho, “", names[1], "” separa um grupo quase sem erro",
      if (length(names) > 1) paste0(" (e mais ", tv_counted(length(names) - 1, "preditor", "preditores"), ")"),
      ": confira se não repete nem já contém o desfecho."
    )
  }
}

# Features that were picked because they go with the outcome. Those of noise betray it: below the largest, their p are spread
# evenly, where real differences heap them near zero.
chosen <- function(features, class) {
  n <- length(class)
  count <- ncol(features)
  classes <- length(unique(class))
  if (count < 10 || n <= classes || classes < 2) return(NULL)
  share <- tv_share_between(tv_standard(features)(features), class) * n / (n - 1)
  p <- stats::pf(share / (classes - 1) / ((1 - share) / (n - classes)), classes - 1, n - classes, lower.tail = FALSE)
  evenly <- stats::pgamma(sum(log(max(p) / pmax(p, 1e-300))), count - 1)
  if (max(p)^count < 1e-6 && evenly > 0.01 && evenly < 0.99 && unrelated(features, class)) {
    return(mark(
      TRUE, "Os ", count, " preditores se associam ao desfecho como ruído que foi escolhido por isso: a seleção usou ",
      "todos os participantes, também os de teste."
    ))
  }
  if (max(p) < 0.05) {
    mark(
      FALSE, "Todos os ", count, " preditores se associam ao desfecho nesta tabela. Se foram escolhidos por isso, e ",
      "com ela, o acerto sai inflado."
    )
  }
}

# Measures that go together have similar p for another reason. Some tell enough of thousands.
unrelated <- function(features, class) {
  some <- features[, seq_len(min(ncol(features), 200)), drop = FALSE]
  means <- rowsum(some, class) / as.vector(table(class))
  related <- suppressWarnings(abs(stats::cor(some - means[as.character(class), ])))
  isTRUE(mean(related[upper.tri(related)], na.rm = TRUE) < 1 / sqrt(nrow(features)))
}
