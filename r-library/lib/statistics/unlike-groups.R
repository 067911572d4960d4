# Whether the groups that a model tells apart also differ in more than the diagnosis: it sees age and sex, the scanner, the amplifier and
# who moved before it sees the disease.

# Says first what differs between the diagnoses beside the disease, and gives whether anything does. "people" has their class (a
# number), the names of the classes, the column that tells it and "data", a row of their table for each. Columns that tell age, sex,
# schooling, a site or a device count by themselves. "kinds" holds what else comes in kinds, such as the sampling rate, a text for each
# person by its name. "amounts" holds what has a size, the plainest first, since only the first that differs is told; each as a list:
#
#   values   a number for each person, NA where it isn't known
#   what     how the sentence calls it, as "no tamanho do sinal"
#   unit     that of the values
#   why      a sentence on what follows from it
tv_warn_of_unlike_groups <- function(people, kinds = list(), amounts = list()) {
  class <- factor(people$names[people$class], people$names)
  told <- told_of_people(people, class)
  sites <- setdiff(names(people$data)[tell_site(names(people$data))], people$column)
  kinds <- c(lapply(people$data[sites], tv_labels), kinds)
  # Often the site tells the device, too.
  partition <- vapply(kinds, function(values) paste(match(values, unique(values)), collapse = " "), "")
  same <- split(as.character(names(kinds)), factor(partition, unique(partition)))
  # A site that everybody shares tells nothing, nor one of each person's own.
  kinds <- Filter(function(values) !length(unique(values)) %in% c(1, length(values)), kinds[vapply(same, `[`, "", 1)])

  # All comparisons together find something by chance in one of twenty studies whose groups are alike.
  limit <- 0.05 / max(1, length(told) + length(kinds) + length(amounts))
  differs <- function(one) {
    found <- if (is.list(one)) unlike_amounts(one$values, class) else unlike_kinds(one, class)
    found$p < limit && found$share >= 0.05
  }
  kinds <- kinds[vapply(kinds, differs, NA)]
  told <- told[vapply(told, differs, NA)]
  amounts <- amounts[vapply(amounts, differs, NA)]

  for (amount in utils::head(amounts, 1)) tell_amount(amount, class)
  for (name in names(kinds)) {
    tv_warn_first(
      "Os grupos foram medidos de modos diferentes (", paste(same[[match(name, vapply(same, `[`, "", 1))]], collapse = ", "), "): ",
      most_unlike(kinds[[name]], class), ". Um modelo percebe o aparelho antes da doença, e o acerto pode vir dele: compare pessoas ",
      "medidas do mesmo modo."
    )
  }
  for (name in rev(names(told))) {
    if (is.list(told[[name]])) {
      tell_amount(told[[name]], class)
    } else {
      tv_warn_first(
        "Os grupos diferem em “", name, "”: ", most_unlike(told[[name]], class),
        ". Isso sozinho pode explicar o acerto: compare grupos com a mesma proporção."
      )
    }
  }
  length(told) + length(kinds) + length(amounts) > 0
}

# Age, sex and schooling, each by its column's name: numbers as an amount, texts as a kind. What the classes themselves are made of, as
# "jovem" and "idoso" are of ages, is no other difference.
told_of_people <- function(people, class) {
  kind <- tv_demographic(names(people$data))
  columns <- names(people$data)[kind %in% c("idade", "sexo", "escolaridade") & !duplicated(kind)]
  columns <- columns[!kind[match(columns, names(people$data))] %in% made_of(people, class)]
  lapply(stats::setNames(nm = columns), function(name) {
    values <- people$data[[name]]
    if (!is.numeric(values) || length(unique(values)) < 4) return(tv_labels(values))
    list(
      values = values, what = paste0("em “", name, "”"), unit = "",
      why = "Isso sozinho pode explicar o acerto: compare grupos parecidos."
    )
  })
}

made_of <- function(people, class) {
  sex <- people$data[tv_demographic(names(people$data)) %in% "sexo"]
  is_sex <- vapply(sex, function(values) nrow(unique(data.frame(tv_labels(values), class))) == nlevels(class), NA)
  c(tv_demographic(people$column), if (differ_only_in(AGES, class)) "idade", if (any(is_sex) && differ_only_in(SEXES, class)) "sexo")
}

# Whether the names of classes are the same but for such words: "jovem saudável" and "idoso saudável".
differ_only_in <- function(words, class) {
  labels <- tv_without_accents(levels(class))
  rest <- gsub("[^a-z0-9]", "", gsub(paste0("(?<![a-z0-9])(", words, ")(?![a-z0-9])"), "", labels, perl = TRUE))
  all(rest != labels) && length(unique(rest)) == 1
}

# A single digit is a code, as of controls and patients.
AGES <- paste0(
  "((ate|acima|abaixo|menos|mais|under|over)( de)? )?",
  "[<>=\u2264\u2265 ]*[0-9]{2,}([-+ \u2013]|a|to|anos|years?|ou mais)*([0-9]{2,})?( ?(anos|years?))?|[yo]a|(mais|mas|muito|very|middle|meia)|",
  "(jove|young|idos|old|elder|velh|mayor|adult|adolesc|teen|crianc|child|nin[oa]|infan|senior|anci|aged?$|idade$)[a-z]*"
)
SEXES <- "[fmhw]|(fem|masc)[a-z]*|males?|m[ae]n|menin[oa]s?|varon(es)?|wom[ae]n|homens?|mulher(es)?|hombres?|mujer(es)?"

# The chance of so unlike groups where they are alike, and the share that they explain.
unlike_kinds <- function(values, class) {
  counts <- table(values, class)
  if (nrow(counts) < 2) return(list(p = 1, share = 0))
  # Of 40 sites the exact test would take hours.
  exact <- if (sum(counts) < 500 && nrow(counts) <= 20) tryCatch(stats::fisher.test(counts, workspace = 2e6)$p.value, error = function(problem) NULL)
  p <- if (is.null(exact)) suppressWarnings(stats::chisq.test(counts)$p.value) else exact
  list(p = p, share = tv_confounding(values, class)$share)
}

unlike_amounts <- function(values, class) {
  known <- is.finite(values)
  count <- sum(known)
  if (min(table(class[known])) < 2 || length(unique(values[known])) < 2) return(list(p = 1, share = 0))
  found <- stats::kruskal.test(values[known], class[known])
  list(p = found$p.value, share = (found$statistic - found$parameter) / (count - found$parameter - 1))
}

# How many of each group have the label in which they differ most.
most_unlike <- function(values, class) {
  counts <- table(values, class)
  shares <- t(t(counts) / as.vector(table(class)))
  most <- which.max(apply(shares, 1, function(share) diff(range(share))))
  paste0("“", rownames(counts)[most], "” vale para ", tv_enumeration(paste(counts[most, ], "de", table(class), "em", levels(class))))
}

tell_amount <- function(amount, class) {
  middle <- tv_number(tapply(amount$values, class, stats::median, na.rm = TRUE))
  unit <- if (!nzchar(amount$unit) || startsWith(amount$unit, "%")) amount$unit else paste0(" ", amount$unit)
  tv_warn_first(
    "Os grupos já diferem ", amount$what, ": a mediana é de ", tv_enumeration(paste0(middle, unit, " em ", levels(class))), ". ",
    amount$why
  )
}

# Whether columns tell a site or a device, also by its purpose or kind: "scan_site", "Centro de coleta", "modelo do aparelho".
tell_site <- function(names) {
  purpose <- paste0(
    "acq|acquisition|aquisicao|coleta|(data_)?collection|eeg|estudi?o|exame|imaging|meg|mri|origem|recording|recruitment|recrutamento|registro|rm|",
    "scan|study"
  )
  kind <- "brand|fabricante|manufacturer|marca|model|modelo|serial|tipo|type"
  added <- paste0("(^|_)((de|do|da|of)_)?(", purpose, "|", kind, ")(?=_|$)")
  keys <- tv_column_key(gsub("(\\p{Ll})(\\p{Lu})", "\\1_\\2", names, perl = TRUE))
  is_site <- function(keys) tv_names_site(keys) | tv_called(keys, PLACES)
  is_site(keys) | is_site(gsub(added, "", keys, perl = TRUE))
}

PLACES <- c(
  "institution", "instituicao", "institucion", "laboratorio", "lab", "local_d[eo]_(coleta|exame|aquisicao)", "manufacturers", "vendor", "sede",
  "escaner", "equipo", "amplificador", "amplifier", "(magnetic_)?field_strength", "campo_(magnetico|t)"
)

# The same for volumes, whose voxels tell of the scanner too. "people" comes from tv_diagnosed_files().
tv_warn_of_scanners <- function(people, amounts = list(), kinds = list()) {
  first <- people$files[match(levels(people$person), people$person)]
  sizes <- vapply(first, function(file) {
    volume <- tv_read_nifti(file, data = FALSE)
    # Along the body's axes, however they are stored.
    sizes <- volume$spacing[max.col(abs(tv_axes(volume$affine)), "first")]
    paste(paste(tv_number(round(sizes, 2)), collapse = " × "), "mm")
  }, "")
  tv_warn_of_unlike_groups(people, c(list(`tamanho do voxel` = unname(sizes)), kinds), amounts)
}
