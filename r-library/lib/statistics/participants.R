# Whose each file is: the table of the participants, and its row for each file.

# Pairs files with the rows of the participants' table: the one that the parameter "arquivo_tabela" names, else the
# participants.tsv in the first file's folder or up to three above it. Gives
#
#   path     the table's
#   column   the one that names the participants
#   data     a row for each file, in the order of the files
#   person   the identifier of each file's participant
#   by_order whether the names told nothing, so that the first file got the first row, and so on
#
# The identifiers of "column" (participant_id or the first column when NULL) are sought in the files' names, then in
# their folders. A person with several rows has as many files, in the same order, or files and rows that name their
# sessions. With "shared", all files of a person may belong to one row. "by_order" allows what its name says, and warns.
# A file without a row stops the run.
tv_participants <- function(files = tv_files(), column = NULL, shared = FALSE, by_order = FALSE) {
  path <- tv_participants_path(files)
  data <- tv_read_table(path)
  if (nrow(data) == 0) tv_fail("A tabela “", basename(path), "” não tem nenhum participante.")
  if (is.null(column)) column <- c(intersect("participant_id", names(data)), names(data))[1]
  if (!column %in% names(data)) {
    tv_fail(
      "A tabela “", basename(path), "” não tem a coluna “", column, "”. Escolha a que identifica os participantes entre: ",
      paste(utils::head(names(data), 20), collapse = ", "), "."
    )
  }
  identifier <- trimws(as.character(data[[column]]))
  known <- words_of_people(identifier)

  found <- find_people(files, unique(known[!is.na(identifier) & nzchar(known)]))
  if (by_order && all(is.na(found$person)) && !any(found$named)) {
    if (length(files) != nrow(data)) {
      tv_fail(
        "Os nomes dos arquivos não trazem os identificadores da coluna “", column, "”, e a ordem não ajuda: são ",
        length(files), " arquivos e ", nrow(data), " linhas em “", basename(path), "”. Ponha o identificador no nome de ",
        "cada arquivo, como em sub-01_T1w.nii.gz."
      )
    }
    tv_warn(
      "Os nomes dos arquivos não trazem os identificadores da coluna “", column, "”: o primeiro arquivo ficou com a ",
      "primeira linha de “", basename(path), "”, e assim por diante. Confira se a ordem é a mesma."
    )
    return(list(path = path, column = column, data = data, person = identifier, by_order = TRUE))
  }
  lost <- basename(files)[is.na(found$person)]
  if (length(lost)) {
    tv_fail(
      "Não achei em “", basename(path), "” a linha de ", some_names(lost), ". A coluna “", column, "” precisa ter o ",
      "identificador que está no nome do arquivo ou na pasta do participante, como sub-01. Complete a tabela ou deixe ",
      "esses arquivos de fora."
    )
  }
  rows <- rows_of(files, found$person, known, sessions_of(data), shared, path)
  list(path = path, column = column, data = data[rows, , drop = FALSE], person = identifier[rows], by_order = FALSE)
}

# The first column that sorts the people of tv_participants() into 2 to 6 categories, taken for their diagnosis.
tv_first_categories <- function(people) {
  columns <- setdiff(names(people$data), c(people$column, SESSION_COLUMNS))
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

# Whose each file is, where its name or else the nearest folder's says it in the manner of "sub-01". NA: none does.
tv_named_people <- function(files) {
  person <- rep(NA_character_, length(files))
  for (level in 1:6) {
    person <- ifelse(is.na(person), tv_bids_entities(files)$sub, person)
    files <- dirname(files)
  }
  ifelse(is.na(person), NA, paste0("sub-", person))
}

# Which of some people each file belongs to, by its name or else its folders'; NA where they tell of none.
tv_whose <- function(files, people) {
  known <- words_of_people(people)
  people[match(find_people(files, known)$person, known)]
}

# Identifiers as words, without "sub-". Two people's must not be the same ones: one would get the other's files.
words_of_people <- function(identifier) {
  known <- sub("^sub (.)", "\\1", words_of(identifier))
  alike <- tapply(identifier, known, function(some) length(unique(some)) > 1)
  if (any(alike)) {
    some <- unique(identifier[known %in% names(alike)[alike][1]])
    tv_fail(
      "“", some[1], "” e “", some[2], "” são parecidos demais para achar os arquivos de cada um. Dê a cada participante um ",
      "identificador próprio."
    )
  }
  known
}

# The table of the participants: the one that the parameter "arquivo_tabela" names, or the nearest above the first file.
tv_participants_path <- function(files) {
  given <- tv_param("arquivo_tabela")
  # Some systems copy a path with quotes around it.
  if (!is.null(given)) return(gsub("^\"|\"$", "", given))
  folders <- Reduce(function(folder, i) dirname(folder), 1:3, dirname(normalizePath(files[1])), accumulate = TRUE)
  path <- file.path(unlist(folders), "participants.tsv")
  path <- path[file.exists(path)]
  if (length(path)) return(path[1])
  tv_fail(
    "Não achei um participants.tsv na pasta de “", basename(files[1]), "” nem nas três acima dela. Escreva nos parâmetros ",
    "o caminho da tabela dos participantes."
  )
}

# A text as words, so that "P_007" is found in "p-7-T1": without case, marks between words and zeros in front.
words_of <- function(text) {
  words <- gsub("[^[:alnum:]]+", " ", tolower(text))
  trimws(gsub("\\b0+(?=[0-9]+\\b)", "", words, perl = TRUE))
}

# Which of the known people each file belongs to (NA: none), and whether it names one in the manner of "sub-01".
find_people <- function(files, known) {
  own <- tv_named_people(files)
  named <- !is.na(own)
  person <- ifelse(named, known[match(words_of(sub("^sub-", "", own)), known)], NA)
  parts <- lapply(strsplit(files, "[/\\\\]+"), function(part) utils::head(rev(part), 4))
  for (level in 1:4) {
    name <- vapply(parts, function(part) part[level], "")
    # What all files have in common, such as "con_0001.nii", tells nobody apart.
    if (length(unique(name)) == 1 && (level > 1 || length(files) > 1)) next
    for (i in which(is.na(person) & !named & !is.na(name))) person[i] <- person_in(name[i], known, files[i])
  }
  list(person = person, named = named)
}

person_in <- function(name, known, file) {
  # The 2 of "run-2" is nobody's.
  name <- gsub("(?<![[:alnum:]])(ses|task|acq|run|echo|dir|rec|space|res|desc)-[[:alnum:]]+", " ", name, perl = TRUE)
  within <- function(part, text) grepl(paste0(" ", part, " "), paste0(" ", text, " "), fixed = TRUE)
  found <- known[vapply(known, within, NA, words_of(name))]
  # "A 1" holds "1" too.
  found <- found[vapply(found, function(one) sum(within(one, found)) == 1, NA)]
  if (length(found) > 1) {
    tv_fail(
      "“", basename(file), "” pode ser de mais de um participante da tabela: ", some_names(found),
      ". Dê ao arquivo um nome com um só identificador, como sub-01_bold.nii.gz."
    )
  }
  if (length(found)) found else NA_character_
}

SESSION_COLUMNS <- c("session_id", "session", "ses", "sessao", "sess\u00e3o")

# The session of each row, where the table has a column for it.
sessions_of <- function(data) {
  column <- intersect(SESSION_COLUMNS, names(data))
  if (length(column)) sub("^ses (.)", "\\1", words_of(data[[column[1]]]))
}

rows_of <- function(files, person, known, sessions, shared, path) {
  session <- words_of(tv_bids_entities(files)$ses)
  told <- !is.null(sessions) & !is.na(session)
  rows <- integer(length(files))
  for (group in split(seq_along(files), paste(person, ifelse(told, session, "")))) {
    of_person <- which(known == person[group[1]])
    if (told[group[1]]) of_person <- of_person[sessions[of_person] %in% session[group[1]]]
    if (shared && length(of_person) == 1) of_person <- rep(of_person, length(group))
    if (length(of_person) != length(group)) {
      tv_fail(
        "Em “", basename(path), "” há ", length(of_person), if (length(of_person) == 1) " linha" else " linhas", " para ",
        length(group), if (length(group) == 1) " arquivo" else " arquivos", " de um participante: ",
        some_names(basename(files[group])), ". Deixe uma linha para cada arquivo, com a sessão na coluna session_id."
      )
    }
    rows[group] <- of_person
  }
  rows
}

some_names <- function(names) {
  shown <- paste0("“", utils::head(names, 3), "”")
  if (length(names) > 3) paste0(paste(shown, collapse = ", "), " e mais ", length(names) - 3) else tv_enumeration(shown)
}
