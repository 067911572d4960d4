# What hardly changes in a person tells whose rows belong together: sex, birth, and a group other than "pré" and "pós".

# Such columns of a table, known by their names, each as numbers from 1 on.
tv_traits <- function(data) {
  keys <- tv_column_key(names(data))
  group <- vapply(seq_along(data), function(i) tv_names_group(names(data)[i]) && !tv_names_moments(unique(stats::na.omit(data[[i]]))), NA)
  traits <- lapply(data[grepl("(^|_)(sex[oe]?|genero)(_|$)|gender|nasc|nacim|naiss|birth|dob", keys) | group], function(values) {
    match(tolower(values), unique(tolower(values[!is.na(values)])))
  })
  Filter(function(trait) max(trait, 0, na.rm = TRUE) > 1, traits)
}

# How well the rows of one key agree in each trait, a row for each. Of the values that several rows have, "kept" is the share within which (nearly)
# all rows are the same, from 0 for what chance gives to 1 for all; "chance" is how probable so many were if rows fell together by
# chance; "differs" says that these are no single people, and "changes" that they have a value after the other, as in treatments that
# everybody gets in turn.
tv_kept_within <- function(traits, key) {
  found <- lapply(names(traits), function(name) {
    known <- which(!is.na(traits[[name]]) & !is.na(key))
    trait <- traits[[name]][known]
    # A diagnosis may change with the years; two of three twins have one sex.
    least <- if (tv_names_group(name)) 0.5 else 0.8
    first <- match(key[known], key[known])
    later <- which(first != seq_along(first))
    if (length(later) == 0) return(NULL)
    of_each <- rowsum(cbind(trait[later] == trait[first[later]], 1), first[later])
    several <- nrow(of_each)
    same <- sum(of_each[, 1] >= 0.9 * of_each[, 2])
    alike <- sum((tabulate(trait) / length(trait))^2)
    kept <- if (alike < 1) (same / several - alike) / (1 - alike) else 1
    data.frame(
      kept = kept, chance = stats::pbinom(same - 1, several, alike, lower.tail = FALSE),
      differs = kept < least && stats::pbinom(same, several, 0.95) < 0.05, changes = stats::pbinom(same, several, alike) < 0.01,
      row.names = name
    )
  })
  found <- do.call(rbind, found)
  if (is.null(found)) data.frame(kept = 0, chance = 0, differs = NA, changes = NA)[0, ] else found
}
