# Tables of several sites: the columns that the cards on site effects ask for, and how they show sites.

# What the parameters col_sitio, col_efeito, col_participante, covariaveis and medidas choose in a table. "also" names
# further columns of the model and "beside" columns with another part to play. The answer holds the columns' names
# (columns), the rows that miss none of them (rows) of all (total), and for those: site (a factor), effect, person,
# measures (a matrix), covariates and wanted (numeric matrices, the latter of the effect of interest). "note" is a
# sentence on measures that nobody chose. "repeated" is what tv_warn_repeated() has to say where people have several rows.
tv_site_study <- function(data, also = NULL, beside = NULL, repeated = NULL) {
  site <- tv_columns(data, "col_sitio")
  if (is.null(site)) site <- recognised_site(data)
  effect <- tv_columns(data, "col_efeito")
  person <- tv_columns(data, "col_participante")
  identifier <- c(person, tv_person_column(data))[1]
  data <- tv_with_people(data, identifier)
  covariates <- setdiff(unique(tv_columns(data, "covariaveis")), effect)
  parts <- c(site, effect, person, covariates, also, beside)
  if (anyDuplicated(parts)) {
    tv_fail(
      "A coluna “", parts[duplicated(parts)][1], "” foi escolhida para dois papéis. Deixe-a em um só e execute de ",
      "novo."
    )
  }

  chosen <- unique(tv_columns(data, "medidas", numeric = TRUE))
  candidates <- c(if (is.null(chosen)) tv_numeric_cols(data) else chosen, of_people(data))
  data <- tv_without_codes(data, setdiff(c(candidates, parts), c(identifier, also, beside)))
  data <- tv_with_categories(data, c(covariates, effect))
  data[[site]] <- tv_labels(data[[site]], whole = TRUE)
  complete <- stats::complete.cases(data[parts])
  if (!any(complete)) {
    tv_fail(
      "Nenhuma linha tem valor em ", tv_enumeration(paste0("“", parts, "”")), ". Complete a tabela ou escolha outras ",
      "colunas."
    )
  }
  if (!all(complete)) {
    tv_warn(
      sum(!complete), " de ", nrow(data), " linhas ficaram de fora por falta de ",
      tv_enumeration(paste0("“", parts[vapply(data[parts], anyNA, NA)], "”")), "."
    )
  }
  total <- nrow(data)
  rows <- which(complete)
  data <- data[rows, , drop = FALSE]
  places <- tv_split_groups(seq_along(rows), data[[site]], site)
  if (length(places) < 2) {
    tv_fail(
      "“", site, "” tem um sítio só, e para comparar são precisos dois. Escolha outra coluna ou junte as tabelas dos ",
      "sítios."
    )
  }
  if (length(places) > length(rows) / 2) {
    tv_fail(
      "“", site, "” tem ", length(places), " valores em ", length(rows), " linhas e não parece separar sítios. ",
      "Escolha a coluna do sítio, do aparelho ou do lote."
    )
  }
  single <- Filter(function(name) length(unique(data[[name]])) == 1, c(effect, covariates, also))
  if (length(single)) {
    tv_fail("“", single[1], "” tem um valor só nas linhas completas, e não há o que descontar ou comparar. Tire-a ou escolha outra coluna.")
  }
  measures <- measures_of(data, parts)
  if (!is.null(repeated)) tv_warn_repeated(data, column = identifier, then = repeated)
  study <- list(
    columns = list(site = site, effect = effect, person = person, covariates = c(covariates, also)), rows = rows,
    total = total,
    site = factor(rep(names(places), lengths(places))[order(unlist(places))], names(places)),
    effect = if (!is.null(effect)) data[[effect]], person = people_of(data, identifier, !is.null(person)),
    measures = measures, note = if (is.null(tv_param("medidas"))) note_of(measures, setdiff(tv_numeric_cols(data), parts)),
    covariates = design_of(data, c(covariates, also)), wanted = design_of(data, effect)
  )
  check_design(study)
  warn_of_unlike_people(data, study, !duplicated(tv_people(data, identifier)))
  study
}

# A number for the person of each row, where somebody chose their column or has several rows.
people_of <- function(data, column, chosen) {
  person <- tv_people(data, column)
  if (chosen || anyDuplicated(person)) person
}

# How many rows the measures have: "108", or "56 a 61" where they differ.
tv_site_rows <- function(study) paste(unique(range(colSums(!is.na(study$measures)))), collapse = " a ")

# What stands beside a table of results: the model, and how many rows are in it.
tv_site_model <- function(study, with_effect = TRUE) {
  terms <- c(study$columns$covariates, if (with_effect) study$columns$effect, study$columns$site)
  paste0(
    "Modelo de cada medida: ", paste(terms, collapse = " + "), ". Linhas usadas em cada uma: ", tv_site_rows(study), " de ", study$total, "."
  )
}

# The columns of a numeric matrix that the site and the columns before them determine, by the names they have in the
# table: nobody can tell their effect from the site's.
tv_told_by_site <- function(site, preserved) {
  found <- qr(cbind(stats::model.matrix(~site), preserved))
  told <- setdiff(found$pivot[-seq_len(found$rank)] - nlevels(site), 0)
  unique(sub(" = .*", "", colnames(preserved)[told]))
}

# From which share of the effect of interest, explained by the site, on people are warned (warn) and harmonisation is
# refused (block).
tv_site_limits <- function() {
  limits <- list(warn = tv_param("limiar_aviso"), block = tv_param("limiar_bloqueio"))
  if (limits$warn > limits$block) {
    tv_fail("O confundimento que pede aviso precisa ser menor que o que impede harmonizar. Corrija os dois limiares.")
  }
  limits
}

# By what a record knows the table that it speaks of.
tv_table_mark <- function(path) list(arquivo = basename(path), md5 = unname(tools::md5sum(path)))

# Who stands at each site: rows, participants, the effect of interest, and whether there are enough.
tv_site_summary <- function(study, least) {
  by_site <- function(values, f) vapply(split(values, study$site), f, 0)
  n <- tabulate(study$site)
  found <- data.frame(Sítio = levels(study$site), Linhas = n, check.names = FALSE)
  if (!is.null(study$person)) {
    found$Participantes <- by_site(study$person, function(people) length(unique(people[!is.na(people)])))
  }
  effect <- study$effect
  name <- study$columns$effect
  if (is.numeric(effect) && length(unique(effect)) > 2) {
    found[[paste0(name, ": média")]] <- by_site(effect, mean)
    found[[paste0(name, ": desvio-padrão")]] <- by_site(effect, stats::sd)
  } else if (!is.null(effect)) {
    for (level in utils::head(sort(unique(effect)), 10)) {
      found[[paste(name, "=", level)]] <- by_site(effect == level, sum)
    }
  }
  found[[paste("Menos de", least, "linhas")]] <- ifelse(n < least, "sim", "não")
  found
}

# How measures lie at each site, a panel for each: quartiles as a box, the median as a line, and what holds the middle
# 90 %. "after" draws the measures as they have become, dark, below the pale boxes of what they were.
tv_plot_sites <- function(title, measures, site, after = NULL, most = 6) {
  sites <- nlevels(site)
  row <- if (is.null(after)) 0.3 else 0.42
  fit <- 2 * max(1, floor(13 / (1 + row * sites)))
  shown <- seq_len(min(most, fit, ncol(measures)))
  lines <- ceiling(length(shown) / 2)
  height <- min(30, 0.5 + lines * (1 + row * sites))
  description <- paste(
    "A caixa vai do primeiro ao terceiro quartil, com a mediana; o traço contém 90% dos valores.",
    if (!is.null(after)) "Caixa clara: antes. Caixa escura: depois.",
    if (length(shown) < min(most, ncol(measures))) paste("Com tantos sítios couberam", length(shown), "medidas.")
  )
  tv_plot(title, description = trimws(description), width = if (length(shown) > 1) 9 else 6, height = height, {
    graphics::par(mfrow = c(lines, min(2, length(shown))), cex = 1)
    for (i in shown) draw_sites(measures[, i], site, if (!is.null(after)) after[, i], colnames(measures)[i])
    graphics::par(mfrow = c(1, 1))
  })
}

draw_sites <- function(values, site, after, name) {
  graphics::par(mar = c(3.6, 4.6, 0.6, 1), mgp = c(2.1, 0.5, 0))
  graphics::plot.new()
  labels <- vapply(levels(site), function(label) tv_fit_text(label, 1.3)$text, "")
  graphics::par(new = TRUE)
  tv_frame_rows(labels, range(values, after, na.rm = TRUE), name)
  box <- function(values, middle, half, fill, line) {
    for (i in seq_len(nlevels(site))) {
      own <- values[as.integer(site) == i]
      if (all(is.na(own))) next
      at <- nlevels(site) + 1 - i + middle
      places <- stats::quantile(own, c(0.05, 0.25, 0.5, 0.75, 0.95), na.rm = TRUE, names = FALSE)
      graphics::segments(places[1], at, places[5], at, col = INK)
      graphics::rect(places[2], at - half, places[4], at + half, col = fill, border = INK, lwd = 1)
      graphics::segments(places[3], at - half, places[3], at + half, col = line, lwd = 3, lend = 1)
    }
  }
  if (is.null(after)) {
    box(values, 0, 0.25, PALE, INK)
  } else {
    box(values, 0.2, 0.15, PALE, INK)
    box(after, -0.2, 0.15, tv_palette(1), "white")
  }
}

PALE <- "#cfe3ee"
INK <- "#16202e"

# The column that tells where or with which device each row was measured, by its name; NULL when none does.
tv_site_column <- function(data) {
  found <- c(which(tv_names_any(names(data), "centre")), which(tv_names_site(names(data))))
  if (length(found)) names(data)[found[1]]
}

# Whether each column is called like one that tells a site or a device: "Centro", "site_id" or "Código do scanner".
tv_names_site <- function(names) tv_names_any(names, c("centre", "device"))

recognised_site <- function(data) {
  found <- tv_site_column(data)
  if (is.null(found)) {
    tv_fail(
      "Não reconheci a coluna do sítio. Escolha em “Coluna do sítio” a que diz o centro, o aparelho ou o lote de cada ",
      "linha."
    )
  }
  found
}

# The chosen measures; without a choice every numeric column that is no part of the design, names nobody and isn't just an age, a
# schooling, a birth, a weight or a height.
measures_of <- function(data, parts) {
  chosen <- unique(tv_columns(data, "medidas", numeric = TRUE))
  twice <- intersect(chosen, parts)
  if (length(twice)) {
    tv_fail("“", twice[1], "” não pode ser medida e parte do modelo ao mesmo tempo. Tire-a das medidas.")
  }
  if (is.null(chosen)) {
    chosen <- tv_measures(data, parts)
    chosen <- chosen[!are_about_people(chosen)]
    two <- vapply(data[chosen], function(values) length(unique(values[!is.na(values)])) == 2, NA)
    if (any(two)) tv_log("Não entraram por terem só dois valores: ", few(chosen[two]), ".")
    chosen <- chosen[!two]
  }
  measures <- as.matrix(data[chosen])
  vary <- apply(measures, 2, function(values) isTRUE(stats::sd(values, na.rm = TRUE) > 0))
  if (ncol(measures) == 0 || !any(vary)) {
    tv_fail(
      if (ncol(measures)) "Nenhuma das medidas varia" else "A tabela não tem colunas numéricas que sirvam de medida",
      ". Escolha em “Medidas” as colunas a examinar."
    )
  }
  if (!all(vary)) tv_warn("Medidas que não variam ficaram de fora: ", few(colnames(measures)[!vary]), ".")
  measures[, vary, drop = FALSE]
}

are_about_people <- function(names) tv_demographic(names) %in% c("idade", "escolaridade", "nascimento", "peso", "altura")

# Volumes and scores go with age, and would then seem to go with the site. "first" is each person's first row.
warn_of_unlike_people <- function(data, study, first) {
  # A site that shares no label with another one may only have words of its own: "F" and "Feminino".
  comparable <- function(values) {
    shared <- if (!is.numeric(values)) crossprod(table(values, study$site) > 0)
    is.null(shared) || all(rowSums(shared) > diag(shared))
  }
  about <- setdiff(of_people(data), c(unlist(study$columns), colnames(study$measures)))
  people <- design_of(data, Filter(function(name) comparable(data[[name]]), about))[first, , drop = FALSE]
  if (ncol(people) == 0) return(invisible())
  p <- tv_site_tests(people, study$site[first], cbind(study$covariates, study$wanted)[first, , drop = FALSE])$p
  differ <- unique(sub(" = .*", "", colnames(people)[which(stats::p.adjust(p) < 0.05)]))
  if (length(differ)) {
    tv_warn_first(
      "Os sítios diferem em ", few(differ), ", e o que vem disso conta como efeito do sítio. Acrescente isso às covariáveis e execute de novo."
    )
  }
}

of_people <- function(data) names(data)[tv_demographic(names(data)) %in% c("idade", "sexo", "escolaridade")]

# What has few different values is least likely to be a scanner's measure.
note_of <- function(measures, columns) {
  names <- colnames(measures)[order(apply(measures, 2, function(values) length(unique(values))))]
  aside <- columns[are_about_people(columns)]
  paste0(
    "Nenhuma medida foi escolhida, e contaram como medidas: ", few(names, 20), ". Se alguma não é medida do aparelho, como um teste, ",
    "escolha as medidas e execute de novo.",
    if (length(aside) == 1) paste0(" Não é medida e ficou como está: “", aside, "”."),
    if (length(aside) > 1) paste0(" Não são medidas e ficaram como estão: ", few(aside), ".")
  )
}

# Numbers as they are; an indicator for each category but the first.
design_of <- function(data, columns) {
  parts <- lapply(columns, function(name) {
    values <- data[[name]]
    levels <- sort(unique(values))
    if (is.numeric(values)) return(matrix(values, dimnames = list(NULL, name)))
    matrix(outer(values, levels[-1], "==") + 0, length(values), dimnames = list(NULL, sprintf("%s = %s", name, levels[-1])))
  })
  do.call(cbind, c(list(matrix(0, nrow(data), 0)), parts))
}

check_design <- function(study) {
  asked <- nlevels(study$site) + ncol(study$covariates) + ncol(study$wanted)
  if (length(study$rows) <= asked + 1) {
    tv_fail(
      "O modelo pede ", asked, " parâmetros, e só ", length(study$rows), " linhas estão completas. Use menos ",
      "covariáveis ou categorias, ou complete a tabela."
    )
  }
  told <- tv_told_by_site(study$site, study$covariates)
  if (length(told)) {
    tv_fail(
      "A covariável “", told[1], "” não varia além do que o sítio ou outra covariável já diz, e o efeito dela não se ",
      "separa do deles. Tire-a das covariáveis."
    )
  }
}

few <- function(names, most = 8) {
  tv_enumeration(c(paste0("“", utils::head(names, most), "”"), if (length(names) > most) paste("mais", length(names) - most)))
}
