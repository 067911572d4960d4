# People who are numbered anew in each group, so that "controles/01.nii" and "pacientes/01.nii" are two.

# The owners of a table's rows, as tv_row_owners() gives them, with a person for each number of each group: where files of one number
# lie in folders that are called as the table's groups are. "antes/01.nii" and "depois/01.nii" stay one person's.
tv_owners_in_groups <- function(owners, files, data) {
  folders <- files
  for (level in 1:3) {
    folders <- dirname(folders)
    folder <- basename(folders)
    pairs <- which(!duplicated(data.frame(owners$file, folder)) & !is.na(owners$file))
    again <- pairs[duplicated(owners$file[pairs])][1]
    if (is.na(again) || are_visits(unique(folder))) next
    called <- names(data)[tv_called(names(data), PEOPLES_GROUPS)]
    column <- Find(function(name) all(without_ending(folder) %in% without_ending(data[[name]])), called)
    if (!is.null(column)) {
      traits <- tv_traits(data[setdiff(names(data), column)])
      if (tv_proven(tv_kept_within(traits, owners$row)$chance)) return(owners)
      group <- ifelse(is.na(owners$row), NA, without_ending(data[[column]]))
      if (anyDuplicated(unique(data.frame(owners$row, group)[!is.na(group), ])[[1]])) return(parted_by(owners, folder, data[[column]]))
    }
    if (!is.null(column) || any(tv_called(folder, CONTROLS))) {
      same <- c(match(owners$file[again], owners$file), again)
      tv_fail(
        tv_enumeration(paste0("“", folder[same], "/", sub("^.*[/\\\\]", "", substring(files[same], nchar(folders[same]) + 2)), "”")),
        " podem ser de duas pessoas, e a tabela não diz que linha é de qual. Dê a cada arquivo um nome que seja só de uma pessoa, como ",
        "sub-C01 e sub-P01, e escreva-o também na tabela."
      )
    }
  }
  owners
}

# Treatments aren't here: people get one after the other.
PEOPLES_GROUPS <- c("grupos?", "groups?", "grupo_.*", "diagnostico", "diagnosis", "dx", "coorte", "cohort", "cohorte")
CONTROLS <- c("controles?", "controls?", "saudaveis", "saludables", "sanos", "healthy", "hc")

are_visits <- function(folders) tv_names_moments(folders) || !any(nzchar(trimws(tv_without_numbered_visits(folders))))

# "Controles" and "controle", "sana" and "sanos" are one.
without_ending <- function(words) sub("(?<=..)[aeo]?s?$", "", tv_column_key(tv_as_text(words)), perl = TRUE)

parted_by <- function(owners, folder, group) {
  of_files <- paste(owners$file, without_ending(folder))
  of_rows <- ifelse(is.na(owners$row), NA, paste(owners$row, without_ending(group)))
  owners$file <- ifelse(of_files %in% of_rows & !is.na(owners$file), match(of_files, of_files), NA)
  owners$row <- match(of_rows, of_files, incomparables = NA)
  owners$name <- ifelse(is.na(owners$name), NA, paste0(owners$name, " (", tv_labels(group), ")"))
  owners
}
