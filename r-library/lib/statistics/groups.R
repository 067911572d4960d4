# A measure in groups: taking it from a table, and how large a difference between groups is.

# The chosen column's values by group, as a named list in the order of the group names. Rows without measure
# or group are left out with a warning; so are groups with fewer than "least" values.
tv_groups <- function(data, variable, group, least = 2) {
  measure <- data[[variable]]
  label <- tv_labels(data[[group]])
  complete <- !is.na(measure) & !is.na(label)
  if (!all(complete)) {
    tv_warn(
      sum(!complete), " de ", length(complete), " linhas ficaram de fora por não terem “", variable, "” ou “",
      group, "”."
    )
  }
  groups <- tv_split_groups(measure[complete], label[complete], group)
  if (length(groups) > 30) {
    tv_fail(
      "A coluna “", group, "” tem ", length(groups), " valores diferentes e não parece separar grupos. ",
      "Escolha uma coluna com poucas categorias, como o diagnóstico."
    )
  }
  small <- names(groups)[lengths(groups) < least]
  if (length(small)) {
    tv_warn(
      "Ficaram de fora os grupos com menos de ", least, " valores: ", paste(small, collapse = ", "), "."
    )
    groups <- groups[lengths(groups) >= least]
  }
  if (length(groups) < 2) {
    tv_fail(
      "Para comparar são precisos pelo menos dois grupos com ", least,
      if (least > 1) " valores" else " valor",
      " ou mais, e “", group, "” tem ", length(groups),
      ". Escolha outra coluna de grupo ou complete a tabela."
    )
  }
  groups
}

# The same for analyses that compare exactly two groups.
tv_two_groups <- function(data, variable, group, least = 2) {
  groups <- tv_groups(data, variable, group, least)
  if (length(groups) > 2) {
    tv_fail(
      "Esta análise compara dois grupos, e “", group, "” tem ", length(groups), ": ",
      paste(names(groups), collapse = ", "), ". Filtre a tabela, deixando só dois, e execute de novo."
    )
  }
  groups
}

# The values of each group, by the group's name. Where names are mere numbers, the column says what they are of:
# "sexo = 1" comes before "sexo = 2".
tv_split_groups <- function(values, label, column) {
  groups <- split(values, tv_labels(label))
  codes <- suppressWarnings(as.numeric(names(groups)))
  if (length(codes) == 0 || anyNA(codes)) return(groups)
  names(groups) <- paste(column, "=", names(groups))
  groups[order(codes)]
}

# The labels of groups as texts. Those that differ only in case, or in accents that were left out, are one, in the spelling that most rows
# have: "Controle" and "controle", "Sí" and "si". But "avô" and "avó" are two, and so are "n" and "N" where neither is rare, and genotypes such
# as "AA" and "Aa".
#
# A "whole" column tells this once, since the rows that are left of it later may not.
tv_labels <- function(values, whole = FALSE) {
  written <- tv_as_text(values)
  each <- unique(written)
  label <- trimws(gsub("\\h+", " ", each, perl = TRUE))[match(written, each)]
  found <- unique(label[!is.na(label)])
  if (!whole && any(vapply(told$apart, function(labels) all(found %in% labels), NA))) return(label)
  if (!are_genotypes(found)) {
    count <- tabulate(match(label, found), length(found))
    found <- found[order(-count)]
    label <- found[same_label(found, sort(count, decreasing = TRUE))][match(label, found)]
  }
  left <- unique(label)
  if (whole && anyDuplicated(tolower(left))) told$apart <- c(told$apart, list(left))
  label
}

# The labels of whole columns in which some differ only in case.
told <- new.env()

# For each label the first that is the same. The most frequent come first.
same_label <- function(found, count) {
  lower <- tolower(found)
  plain <- tv_without_accents(found)
  differ <- Filter(function(word) differ_in_accents(lower[plain == word]), unique(plain[duplicated(plain)]))
  key <- ifelse(plain %in% differ, lower, plain)
  first <- match(key, key)
  # "n" and "N" may be two labels, but not "x" and "X", which tick a box, nor "Sí" and "Si".
  may_be_two <- nchar(found) <= 2 & lower == lower[first] & lower != "x"
  # Beside another label the rare one is a slip, and where all have both, people write capitals at will.
  others <- length(unique(key)) > 1
  slip <- others & count <= count[first] / 3
  at_will <- others && all(key[nchar(found) <= 2] %in% key[duplicated(key)])
  ifelse(may_be_two & !slip & !at_will, seq_along(found), first)
}

# Whether spellings of a word have different accents on a letter, as "avô" and "avó" do, but not "Intervençao" and "Intervenção".
differ_in_accents <- function(words) {
  letters <- unique(unlist(strsplit(words, "")))
  anyDuplicated(tv_without_accents(letters[letters != tv_without_accents(letters)])) > 0
}

# Whether a column has labels such as "Aa", "A/a", "AaBb" and "CcDee", most of whose letters stand in pairs, one of them in both cases,
# "CDe/cde", or nothing but "AA" and "aa". "Lleno" and "IgG" are none. Before them a word such as "Genótipo" may stand.
are_genotypes <- function(labels) {
  labels <- sub("^\\p{L}{3,} +(?=\\S)", "", labels, perl = TRUE)
  letters <- gsub("\\P{L}", "", labels, perl = TRUE)
  single <- gsub("(\\p{L})(?i:\\1)", "", letters, perl = TRUE)
  paired <- grepl("(\\p{L})(?!\\1)(?i:\\1)", letters, perl = TRUE) & 3 * nchar(single) < nchar(letters)
  any(paired | grepl("^(\\p{L}+)/(?!\\1$)(?i:\\1)$", labels, perl = TRUE)) || all(grepl("^(\\p{L})\\1$", labels, perl = TRUE))
}

# The p of equal variances (Brown-Forsythe: analysis of variance of the distances from each group's median).
tv_equal_variances <- function(groups) {
  distances <- unlist(lapply(groups, function(values) abs(values - stats::median(values))))
  stats::oneway.test(distances ~ factor(rep(seq_along(groups), lengths(groups))), var.equal = TRUE)$p.value
}

# Hedges' g of a minus b (pooled standard deviation, corrected for small samples), with the interval from the noncentral t
# distribution: exact where the variances are equal, else that of Welch's test, so that both leave out zero in the same cases.
tv_hedges_g <- function(a, b, equal = TRUE, level = 0.95) {
  n <- c(length(a), length(b))
  variance <- c(stats::var(a), stats::var(b))
  df <- sum(n) - 2
  pooled <- sum((n - 1) * variance) / df
  correction <- exp(lgamma(df / 2) - lgamma((df - 1) / 2)) / sqrt(df / 2)
  squares <- (if (equal) pooled else variance) / n
  scale <- sqrt(sum(squares) / pooled)
  d <- (mean(a) - mean(b)) / sqrt(pooled)
  if (!equal) df <- sum(squares)^2 / sum(squares^2 / (n - 1))
  c(estimate = d, noncentral_t(d / scale, df, level) * scale) * correction
}

# Cohen's d of paired differences (mean over standard deviation), with its exact interval.
tv_cohen_dz <- function(differences, level = 0.95) {
  scale <- 1 / sqrt(length(differences))
  d <- mean(differences) / stats::sd(differences)
  c(estimate = d, noncentral_t(d / scale, length(differences) - 1, level) * scale)
}

# The rank-biserial correlation of a against b: how much more often a value of a lies above one of b than
# below. The interval comes from DeLong's variance, on Fisher's scale.
tv_rank_biserial <- function(a, b, level = 0.95) {
  ranks <- rank(c(a, b))
  above_a <- (ranks[seq_along(a)] - rank(a)) / length(b)
  above_b <- 1 - (ranks[-seq_along(a)] - rank(b)) / length(a)
  r <- 2 * mean(above_a) - 1
  if (abs(r) == 1) return(c(estimate = r, low = NA, high = NA))
  error <- 2 * sqrt(stats::var(above_a) / length(a) + stats::var(above_b) / length(b))
  reach <- stats::qnorm((1 + level) / 2) * error / (1 - r^2)
  c(estimate = r, low = tanh(atanh(r) - reach), high = tanh(atanh(r) + reach))
}

# Eta squared of a one-way analysis of variance, with the interval from the noncentral F distribution.
tv_eta_squared <- function(f, df1, df2, level = 0.95) {
  ncp <- vapply(c((1 + level) / 2, (1 - level) / 2), function(p) {
    beyond <- function(ncp) stats::pf(f, df1, df2, ncp) - p
    if (beyond(0) <= 0) return(0)
    stats::uniroot(beyond, c(0, 10 * (f + 1) * df1 + 100), extendInt = "downX", tol = 1e-8)$root
  }, 0)
  c(estimate = f * df1 / (f * df1 + df2), low = ncp[1], high = ncp[2]) / c(1, ncp + df1 + df2 + 1)
}

# A test as people copy it, in one row of a table: its name, statistic, degrees of freedom, p and the effect (estimate,
# low, high) with its interval, as far as the test has them.
tv_test_row <- function(test) {
  row <- data.frame(
    Teste = test$name, Estatística = test$symbol, Valor = test$statistic,
    `Graus de liberdade` = c(test$df, NA)[1], `Graus de liberdade do erro` = c(test$df, NA, NA)[2], p = test$p,
    `Medida do efeito` = test$effect_name, Efeito = test$effect[["estimate"]],
    `IC 95% de` = test$effect[["low"]], `IC 95% até` = test$effect[["high"]], check.names = FALSE
  )
  row[!is.na(unlist(row))]
}

noncentral_t <- function(t, df, level) {
  limit <- function(p) {
    beyond <- function(ncp) suppressWarnings(stats::pt(t, df, ncp)) - p
    stats::uniroot(beyond, t + c(-4, 4), extendInt = "downX", tol = 1e-8)$root
  }
  c(low = limit((1 + level) / 2), high = limit((1 - level) / 2))
}
