# Files that are numbered anew in each folder, and the table's rows that they get.
source("support/run.R")

folder <- tempfile("grupos-")
ages_of <- function(files, table, ...) {
  dir.create(folder, showWarnings = FALSE)
  utils::write.table(table, file.path(folder, "participants.tsv"), sep = "\t", row.names = FALSE, quote = FALSE)
  for (file in file.path(folder, files)) {
    dir.create(dirname(file), recursive = TRUE, showWarnings = FALSE)
    file.create(file)
  }
  found <- tv_participants(file.path(folder, files), ...)
  list(people = length(unique(found$person)), ages = found$data$idade)
}
both <- function(...) paste0(rep(c(...), each = 3), "/0", 1:3, ".nii")
table <- function(column, ...) stats::setNames(data.frame(rep(1:3, 2), rep(c(...), each = 3), 31:36), c("id", column, "idade"))

# The table's groups are two people's, visits and treatments one person's.
for (case in list(
  list(both("controles", "pacientes"), table("grupo", "Paciente", "Controle"), 6),
  list(paste0(c("HC/1", "HC/2", "HC/3", "AD/1", "AD/2", "AD/3"), "/T1.nii"), table("dx", "AD", "HC"), 6),
  list(paste0(rep(c("HC", "AD"), each = 3), "/sujeito0", 1:3, "_T1.nii"), table("dx", "AD", "HC"), 6),
  list(both("antes", "depois"), table("momento", "depois", "antes"), 3),
  list(both("placebo", "droga"), table("tratamento", "droga", "placebo"), 3)
)) {
  found <- ages_of(case[[1]], case[[2]])
  stopifnot(found$people == case[[3]], found$ages == c(34:36, 31:33))
}
once <- data.frame(id = 1:3, idade = 31:33)
stopifnot(ages_of(both("cinzenta", "branca"), once, shared = TRUE)$ages == c(31:33, 31:33))

# Else nobody knows.
numbered <- data.frame(id = 1:6, grupo = rep(c("controles", "pacientes"), each = 3), idade = 31:36)
for (table in list(once, numbered)) {
  said <- tryCatch(ages_of(both("controles", "pacientes"), table, shared = TRUE), error = conditionMessage)
  stopifnot(grepl("^“controles/01.nii” e “pacientes/01.nii” podem ser de duas pessoas.*como sub-C01", said))
}
