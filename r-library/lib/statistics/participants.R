# Whose each file is: the table of the participants, and its row for each file.

# Pairs files with the rows of the participants' table: the one that the parameter "arquivo_tabela" names, else the
# participants.tsv in the first file's folder or up to three above it. Gives
#
#   path     the table's
#   column   the one that names the participants
#   data     a row for each file, in the order of the files; "column" holds the person alone, even where the table's holds the visit, too
#   person   each file's participant, as the table writes them
#   visit    the column that tells their visits, or NULL
#   by_order whether the names told nothing, so that the first file got the first row, and so on
#
# The people and their sessions are sought in the files' names, then in their folders, and whose-row.R and which-visit.R tell which
# columns speak of them. "column" is the one that somebody chose for the people; "participant_id" is no choice. With "shared", all
# files of a person may belong to one row. "by_order" allows what its name says, and warns. A file without a row stops the run. Several rows
# of a visit, such as forms that were filled in several times, count as one where they hold one value in each of the columns "needed".
tv_participants <- function(files = tv_files(), column = NULL, shared = FALSE, by_order = FALSE, needed = names(data)) {
  path <- tv_participants_path(files)
  data <- tv_read_measures(path)
  if (nrow(data) == 0) tv_fail("A tabela “", basename(path), "” não tem nenhum participante.")
  owners <- tv_row_owners(data, tv_people_in_names(files), column <- chosen_column(data, column), basename(path))
  if (is.null(owners) && by_order && all(is.na(tv_named_people(files)))) return(paired_in_order(files, data, path, column))
  tv_stop_at_controls(files, owners$file)
  stop_at_lost(files, owners, path, column)
  found <- rows_of(files, with_traits(data, owners$row), owners, shared, path, setdiff(needed, owners$column))
  rows <- found$rows
  if (owners$below) {
    tv_warn(
      owners$below, " linhas de “", basename(path), "” sem nada em “", owners$column, "” contaram como da pessoa da linha acima, como ",
      "ficam as células mescladas."
    )
  }
  if (!is.null(owners$doubted)) {
    tv_warn(
      "Em “", basename(path), "”, “", owners$doubted, "” não identifica ninguém dos arquivos, e a coluna “", owners$column, "” disse de ",
      "quem é cada linha. Confira",
      if (tv_counts_rows(data[[owners$column]])) ": ela pode só numerar as linhas ou os exames." else " se é a certa."
    )
  }
  person <- owners$name[rows]
  own <- structure(found$data[rows, , drop = FALSE], unread = attr(data, "unread"))
  own[[owners$column]] <- person
  list(path = path, column = owners$column, data = own, person = person, visit = found$visit, by_order = FALSE)
}

# "participant_id" is what cards have where nobody chose.
chosen_column <- function(data, column) if (!identical(column, "participant_id")) tv_columns(data, chosen = column)

# Whom each row of a table names, as the table writes them, where it is about the people of some files. NA for nobody.
tv_row_names <- function(data, files, column = NULL) {
  column <- chosen_column(data, column)
  owners <- tv_row_owners(data, tv_people_in_names(files), column)
  if (!is.null(owners)) return(owners$name)
  column <- c(column, tv_person_column(data))[1]
  if (is.na(column)) rep(NA_character_, nrow(data)) else tv_named_rows(data, column)$name
}

paired_in_order <- function(files, data, path, column) {
  same <- basename(files)[duplicated(basename(files))]
  if (length(same)) {
    tv_fail(
      "Mais de um arquivo se chama “", same[1], "”, e nem as pastas dizem de quem é cada um: pela ordem, os valores de uma pessoa iriam ",
      "para outra. Ponha no começo de cada nome o identificador que está em “", basename(path), "”, como em sub-01_", same[1], "."
    )
  }
  if (length(files) != nrow(data)) {
    tv_fail(
      "Os nomes dos arquivos não trazem identificadores que estejam na tabela, e a ordem não ajuda: são ", length(files),
      " arquivos e ", nrow(data), " linhas em “", basename(path), "”. Ponha o identificador no nome de cada arquivo, como em ",
      "sub-01_T1w.nii.gz."
    )
  }
  tv_warn_first(
    "Os nomes dos arquivos não trazem identificadores que estejam na tabela: o primeiro arquivo ficou com a primeira linha de “",
    basename(path), "”, e assim por diante. Confira se a ordem é a mesma."
  )
  column <- c(column, tv_person_column(data))[1]
  # The column that stands first may be the centre.
  person <- if (is.null(column)) rep(NA_character_, nrow(data)) else tv_people_names(data, column)
  list(path = path, column = c(column, names(data))[1], data = data, person = person, by_order = TRUE)
}

stop_at_lost <- function(files, owners, path, column) {
  lost <- if (is.null(owners)) seq_along(files) else which(is.na(owners$file))
  if (length(lost) == 0) return(invisible())
  doubtful <- utils::head(owners$alike, 1)
  tv_fail(
    "Não achei em “", basename(path), "” a linha de ", some_names(tv_file_names(files)[lost]), ". ",
    if (is.null(owners)) {
      paste0(
        if (is.null(column)) "Nenhuma coluna" else paste0("A coluna “", column, "” não"),
        " tem, para cada um, um só identificador que esteja no nome dele ou na pasta do participante, como sub-01. "
      )
    } else {
      paste0("As pessoas estão na coluna “", owners$column, "”. ")
    },
    if (length(doubtful)) paste0(some_names(doubtful[[1]]), " podem ser de ", names(doubtful), ", e não dá para saber qual é. "),
    "Complete a tabela ou deixe esses arquivos de fora."
  )
}

# The first column that sorts the people of tv_participants() into 2 to 6 categories, taken for their diagnosis.
tv_first_categories <- function(people) {
  # Files that tell no session leave the table's column of them unused.
  columns <- setdiff(names(people$data), c(people$column, people$visit, "session_id"))
  fits <- vapply(people$data[columns], function(values) !is.numeric(values) && length(unique(stats::na.omit(values))) %in% 2:6, NA)
  columns <- columns[fits]
  if (length(columns) == 0) {
    tv_fail(
      "Nenhuma coluna de “", basename(people$path), "” divide os participantes em 2 a 6 categorias. Escreva nos parâmetros o nome ",
      "da coluna do diagnóstico."
    )
  }
  if (length(columns) > 1) {
    tv_warn(
      "Tomei “", columns[1], "” como diagnóstico, a primeira coluna com categorias. Se é outra, escreva o nome dela nos ",
      "parâmetros: ", tv_listed(columns[-1]), "."
    )
  }
  columns[1]
}

# The table of the participants: the one that the parameter "arquivo_tabela" names, or the nearest above the first file.
tv_participants_path <- function(files) {
  given <- tv_param("arquivo_tabela")
  # Some systems copy a path with quotes around it.
  if (!is.null(given)) return(gsub("^\"|\"$", "", given))
  folders <- Reduce(function(folder, i) dirname(folder), 1:3, dirname(normalizePath(files[1])), accumulate = TRUE)
  path <- file.path(unlist(folders), "participants.tsv")
  path <- path[tv_is_filled(path)]
  if (length(path)) return(path[1])
  tv_fail(
    "Não achei um participants.tsv na pasta de “", basename(files[1]), "” nem nas três acima dela. Escreva nos parâmetros ",
    "o caminho da tabela dos participantes."
  )
}

# The rows that may be each file's, by the columns that tell of people and visits. "owners" is what tv_row_owners() gives. Gives
# "visits", as tv_row_visits() does, for each file the number of its "group", and for each group its "rows".
tv_rows_of_files <- function(files, data, owners, table = "tabela") {
  session <- tv_sessions_in_names(files, owners$file)
  others <- tv_sessions_beside(files)
  are_alike <- all(is.na(session))
  if (are_alike) session[] <- shared_moment(files)
  visits <- tv_row_visits(data, owners, session, if (all(session %in% others)) others, table)
  if (are_alike && !any(visits$row %in% 1)) visits <- NULL
  if (are_alike && !is.null(visits)) {
    tv_warn(
      "Todos os arquivos têm “", session[1], "” no nome e ficaram com as linhas dessa visita (coluna “", visits$column, "” de “", table,
      "”). Se são de outra, deixe na tabela só as linhas dela."
    )
  }
  visit <- if (!is.null(visits)) match(session, visits$sessions)
  group <- paste(owners$file, visit)
  of_group <- lapply(which(!duplicated(group)), function(i) {
    of_person <- which(owners$row == owners$file[i])
    if (is.null(visit) || is.na(visit[i])) of_person else of_person[visits$row[of_person] %in% c(0, visit[i])]
  })
  list(visits = visits, group = match(group, unique(group)), rows = of_group)
}

# The word before, during or after something that all names have, as files of one visit do: "pos" in "P01_pos_FA.nii". NA for none.
shared_moment <- function(files) {
  words <- Reduce(intersect, strsplit(tolower(basename(files)), "[^\\p{L}\\p{N}]+", perl = TRUE))
  c(words[!is.na(tv_read_moments(words)$phase)], NA)[1]
}

# The row of each file, and the column of visits. Where none tells a person's visits, as many files have as many rows in the same
# order, with a warning.
rows_of <- function(files, data, owners, shared, path, needed) {
  found <- tv_rows_of_files(files, data, owners, basename(path))
  rows <- integer(length(files))
  by_order <- FALSE
  for (i in seq_along(found$rows)) {
    group <- which(found$group == i)
    own <- found$rows[[i]]
    if (length(own) == 0) {
      tv_fail(
        "“", basename(path), "” não tem a linha da visita de ", some_names(tv_file_names(files)[group]), " (coluna “", found$visits$column,
        "”). Complete a tabela ou deixe esses arquivos de fora. Se a linha está lá, inclua uma coluna session_id que dê às visitas os ",
        "nomes das sessões."
      )
    }
    # A visit's several rows are one where they hold one value in each column.
    if (length(own) > 1 && (shared || length(own) != length(group))) {
      values <- lapply(data[own, intersect(needed, names(data)), drop = FALSE], function(cells) unique(cells[!is.na(cells)]))
      apart <- names(values)[lengths(values) > 1]
      if (length(apart) && length(own) > length(group)) stop_at_values(data[own, ], apart[1], owners$name[own[1]], tv_file_names(files)[group], path)
      if (length(apart) == 0) {
        own <- own[1]
        for (name in names(values)[lengths(values) == 1]) data[[name]][own] <- values[[name]]
      }
    }
    if (shared && length(own) == 1) own <- rep(own, length(group))
    if (length(own) != length(group)) {
      tv_fail(
        "Em “", basename(path), "” há ", length(own), if (length(own) == 1) " linha" else " linhas", " para ",
        length(group), if (length(group) == 1) " arquivo" else " arquivos", " de um participante: ",
        some_names(tv_file_names(files)[group]), ". Deixe uma linha para cada arquivo, com a sessão na coluna session_id."
      )
    }
    by_order <- by_order || length(unique(own)) > 1
    rows[group] <- own
  }
  if (by_order) {
    tv_warn_first(
      "Nenhuma coluna de “", basename(path), "” diz de que visita é cada linha, e a ordem decidiu: o primeiro arquivo de cada pessoa ",
      "ficou com a primeira linha dela. Se a ordem é outra, os valores estão trocados: inclua uma coluna session_id com as visitas ",
      "como nos nomes dos arquivos."
    )
  }
  if (!is.null(found$visits$doubt)) {
    tv_warn(
      "As visitas da coluna “", found$visits$column, "” e as sessões dos arquivos não têm todas os mesmos nomes, e ficaram assim: ",
      found$visits$doubt,
      ". Se não é isso, inclua na tabela uma coluna session_id com as sessões como nos nomes dos arquivos."
    )
  }
  list(rows = rows, data = data, visit = found$visits$column)
}

# What hardly changes in people, such as their sex, may stand in one of their rows only.
with_traits <- function(data, person) {
  for (name in names(tv_traits(data))) {
    told <- unique(data.frame(person, value = data[[name]])[!is.na(person) & !is.na(data[[name]]), ])
    told <- told[!told$person %in% told$person[duplicated(told$person)], ]
    gap <- which(is.na(data[[name]]))
    data[[name]][gap] <- told$value[match(person[gap], told$person)]
  }
  data
}

stop_at_values <- function(rows, column, person, files, path) {
  rows <- rows[!is.na(rows[[column]]), ]
  tv_fail(
    "Em “", basename(path), "”, “", person, "” tem em “", column, "” valores diferentes para ", some_names(files), ": ",
    tv_listed(unique(tv_as_text(rows[[column]])), 5), " (linhas ", tv_enumeration(rownames(rows)), ", sem contar a dos títulos). Deixe na tabela ",
    "só a linha que vale para cada arquivo, como a da visita em que ele foi feito."
  )
}

some_names <- function(names) {
  shown <- paste0("“", utils::head(names, 3), "”")
  if (length(names) > 3) paste0(paste(shown, collapse = ", "), " e mais ", length(names) - 3) else tv_enumeration(shown)
}
