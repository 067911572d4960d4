# Which column of a table names its people. What the columns hold decides, because each source calls them otherwise.

# The column that names people, or NULL. Where people come back, the rows of one value are as alike as only one person's are. What
# columns are called decides between several such, and where nothing repeats. A table that tv_with_people() gave keeps its answer, also
# where rows were left out.
tv_person_column <- function(data) {
  known <- attr(data, "person")
  if (!is.null(known) && all(known[[1]] %in% names(data))) return(known[[1]])
  called <- tv_called_as_people(data)
  # Most tables need no look at what else they hold.
  delayedAssign("clues", clues_in(data))
  likeness_of <- function(places) {
    vapply(stats::setNames(places, names(data)[places]), function(i) {
      paste(likeness_within(data, names(data)[i], called[i], clues), called[i])
    }, "")
  }
  likeness <- likeness_of(which(called == 3))
  if (!any(likeness %in% SUREST_FIRST[1:2])) {
    # A few people may each have an age of their own, and the months of a year, a day's examinations, a cage's animals, a case and its
    # controls, a country's years or an item's languages are as alike as somebody's visits.
    tells_else <- names(data) %in% names(clues$traits) | tv_names_site(names(data)) | grepl(TELLS_ELSE, tv_column_key(names(data)))
    holds_codes <- vapply(data, are_codes, NA, USE.NAMES = FALSE)
    # Nobody names people behind many other codes, unless the heading says so.
    others <- utils::head(which(called < 2 & !tells_else & holds_codes), 50)
    likeness <- c(likeness, likeness_of(sort(c(which(called == 2), others))))
    # Small numbers may name people together with their family or cage. To try each column as such places takes long: answers to
    # questionnaires are small numbers, too.
    if (!any(likeness %in% SUREST_FIRST) && nrow(data) <= 5000) {
      are_small <- vapply(data, function(values) all(values %in% 1:8), NA)
      likeness <- likeness_of(utils::head(which(!tells_else & are_small), 10))
    }
  }
  surest <- which.min(match(likeness, SUREST_FIRST))
  if (length(surest)) names(likeness)[surest]
}

TELLS_ELSE <- paste0(
  "(^|_)(idade|edad|age|(ano|year|mes|mese|month|semana|week|dia|day|hora|hour)s?|tempo|tiempo|time|beep|trial|",
  "gaiola|jaula|cage|ninhada|camada|litter|ninho|nido|nest|estrato|strat(um|a)|par|pair|item|questao|question|pergunta|pregunta|palavra|palabra|word|",
  "autor|author|municipio|cidade|ciudad|city|uf|estado|state|pais|country|regiao|region|roi|canal|channel|eletrodo|electrodo|electrode)(_|$)"
)

SUREST_FIRST <- c(
  "proven 3", "unique 3", "proven 2", "proven 1", "possible 3", "possible 2", "unique 2", "counted 3", "counted 2", "proven 0"
)

# How surely each column's name speaks of people: 3 like "paciente" or where the values are such as "sub-01", 2 like the codes of
# many registers in data/person-columns.txt, 1 where it is an identifier of anything.
tv_called_as_people <- function(data) {
  called <- ifelse(grepl("(^|_)id(_|$)", tv_column_key(names(data))), 1, 0)
  # A donor's two kidneys are other people's.
  least <- ifelse(called_by(names(data), DONOR), 3, 2)
  for (i in which(called_by(names(data), MAY_RETURN))) if (stand_together(data[[i]], least[i])) called[i] <- 2
  # Hospitals have numbers, too, and count from 1.
  called[tv_names_people(names(data)) & !(tv_names_site(names(data)) & vapply(data, function(values) 1 %in% values, NA))] <- 2
  are_subjects <- function(values) is.character(values) && isTRUE(mean(grepl("^sub-[a-z0-9]+(_|$)", setdiff(values, NA), TRUE)) >= 0.9)
  called[called_by(names(data), PEOPLE) | vapply(data, are_subjects, NA)] <- 3
  # Of two values a column called "paciente" tells who is one.
  for (i in which(called > 0)) if (nrow(data) > 4 && length(setdiff(data[[i]], NA)) == 2) called[i] <- 0
  called
}

# As tv_called(), and also "PatientID", "idpaciente" and "Matrícula do aluno".
called_by <- function(names, words) {
  words <- paste0("((registro|matricula|prontuario)_(d[aeo]l?_)?|id|cod)?(", paste(words, collapse = "|"), ")(id|nr)?")
  tv_called(gsub("(\\p{Ll})(\\p{Lu})", "\\1_\\2", names, perl = TRUE), words)
}

# Whether columns are called as those that name people are in many sources.
tv_names_people <- function(names) {
  tv_column_key(names) %in% tv_read_lines(file.path(Sys.getenv("TV_LIB_DIR"), "data", "person-columns.txt"))
}

PEOPLE <- c(
  "participante", "participant", "sujeito", "sujeto", "subject", "paciente", "patient", "voluntario", "volunteer", "individuo",
  "individual", "pessoa", "persona", "person", "prontuario", "nome"
)

# Who else may have several rows. So are also called measures and kinds, such as PT, PP and "animal".
DONOR <- c("doador", "donante", "donor")
MAY_RETURN <- c(
  DONOR, "pp", "ppn", "ppt", "[ps]_?id", "pt", "pac", "suj", "subj", "volunt", "proband", "usuari[oa]", "user", "cliente?",
  "alun[oa]", "alumn[oa]", "estudi?ante", "student", "pupil", "crianca", "nin[oa]", "child", "infant", "bebe", "baby", "lactente", "rn", "gestante", "idos[oa]",
  "funcionari[oa]", "emplead[oa]", "employee", "traba(lh|j)ador", "worker", "atleta", "athlete", "jogador", "jugador", "player", "residente?", "respondente?",
  "entrevistad[oa]", "encuestad[oa]", "examinee", "panell?ist", "taster", "provador[a]?", "member", "animal", "brinco", "ear_tag", "mouse", "camundongo", "rat[oa]?", "raton", "rabbit", "coelho", "conejo",
  "dog", "cao", "perro", "cow", "vaca", "sheep", "ovelha", "oveja", "horse", "cavalo", "caballo", "pig", "porco", "cerdo", "monkey", "macaco", "fish", "peixe", "bird"
)

# Whether most codes stand in so many rows, which follow each other: animals may count from 1 in each group. Kinds are fewer, or words.
stand_together <- function(values, least) {
  values <- values[!is.na(values)]
  usual <- stats::median(tabulate(match(values, unique(values))))
  usual >= least && length(unique(values)) >= min(8, usual) && follow_each_other(values) && all(grepl("[0-9]", values))
}

# Whether the rows of one value do, but for a few that stand elsewhere.
follow_each_other <- function(values) sum(values[-1] != values[-length(values)]) < 1.2 * length(unique(values))

# Codes and whole numbers, but no dates and moments, and no few categories.
are_codes <- function(values) {
  found <- unique(values[!is.na(values)])
  length(found) > 8 && (if (is.numeric(found)) all(found == trunc(found)) else !tv_names_moments(utils::head(found, 50)))
}

# Whether the rows of one value are one person's: "refused" where they can't be, "proven" where they surely are, as they are alike in more
# than one way, far beyond chance, else "possible": ages, scores, sites, families and teams are in one at most. Where no two rows have one
# value they are "unique", or only "counted".
likeness_within <- function(data, name, called, clues) {
  key <- tv_people(data, name)
  if (!anyDuplicated(key)) return(if (tv_counts_rows(data[[name]])) "counted" else "unique")
  clues <- lapply(clues, function(columns) columns[setdiff(names(columns), name)])
  kept <- tv_kept_within(clues$traits, key)
  # Where each group numbers its own people, the rows of one number don't follow each other.
  differs <- rownames(kept)[kept$differs & !(kept$in_turn & (follow_each_other(key) | kept$kept < -0.5))]
  # A column called "paciente" names people even where their group changes, and so does any whose rows agree in sex.
  may_change <- called == 3 || tv_proven(kept$chance[!kept$differs])
  if (length(differs) && !(may_change && all(tv_names_group(differs)))) return("refused")
  # Where a column tells the visits, codes that stand once at most of them name who is visited. A time tells as much of identifiers.
  visit <- c(clues$visit, if (called > 0) clues$time)
  if (length(visit) && !anyDuplicated(data.frame(visit, key)) && mean(tabulate(key)[unique(key)] > 1) > 0.5) return("proven")
  if (called < 3 && tv_ages_differ(data, key)) return("refused")
  # Where no name tells of sex or group, another column of a few categories may be the same in each person.
  if (nrow(kept) == 0) kept <- tv_kept_within(clues$categories, key)
  # Teams and cages are of one sex, treatment and age, which tell only one thing.
  chances <- c(min(1, kept$chance[kept$kept > 0.8]), tv_visits_apart(clues$categories, key))
  # So many columns are tried.
  least <- 1e-3 / ncol(data)
  # Measures take long to compare, and tell only one thing.
  if (sum(chances < least) == 1) chances <- c(chances, measures_alike(data, name, key, clues$traits))
  if (sum(chances < least) > 1) "proven" else "possible"
}

# What may tell whether rows are alike: sex, birth and group, and the first columns that hold a few categories, as numbers from 1 on.
clues_in <- function(data) {
  traits <- tv_traits(data)
  categories <- lapply(data[setdiff(names(data), names(traits))], function(values) match(values, unique(values[!is.na(values)])))
  categories <- Filter(function(values) max(values, 0, na.rm = TRUE) %in% 2:20, categories)
  list(
    traits = traits, visit = as.list(data[tv_visit_column(data)]), time = as.list(data[tv_visit_column(data, TIMES)]),
    categories = utils::head(categories, 40)
  )
}

TIMES <- c("tempo", "tiempo", "time", "dia", "day", "semana", "week", "mes", "month")

# How probable it were by chance that measures lie so close together: half of all pairs of rows lie closer than 0.293 of the ranks. Of
# many measures one of the closer tells, because others say more of a visit. Ranks within sex and group leave out what these explain.
# What goes with the code itself, as one score with another, tells nothing.
measures_alike <- function(data, name, key, traits) {
  # Of many people the first ones tell.
  rows <- which(key %in% utils::head(unique(key), 300))
  data <- data[rows, ]
  traits <- lapply(traits, `[`, rows)
  key <- match(key[rows], key[rows])
  code <- data[[name]]
  measures <- Filter(function(values) {
    is.numeric(values) && length(unique(values)) > 6 && (anyDuplicated(values) || any(values %% 1 > 0, na.rm = TRUE))
  }, as.list(data[names(data) != name]))
  measures <- utils::head(measures, 20)
  later <- which(key != seq_along(key))
  few <- Filter(function(trait) max(trait, 0, na.rm = TRUE) < 6, traits)
  group <- do.call(paste, c(list(rep("", length(key))), unname(few)))
  if (is.numeric(code)) measures <- Filter(function(values) abs(stats::cor(rank(values), rank(code))) < 0.5, measures)
  close <- vapply(measures, function(values) {
    rank <- stats::ave(values, group, FUN = function(own) rank(own, na.last = "keep") / sum(!is.na(own)))
    mean(abs(rank[later] - rank[key[later]]) < 0.293, na.rm = TRUE)
  }, 0)
  close <- sort(close)[max(1, 0.75 * sum(!is.na(close)))]
  if (isTRUE(close > 0.7)) stats::pbinom(close * length(later) - 1, length(later), 0.5, lower.tail = FALSE) else 1
}
