source("support/run.R")

# Whose row each scan gets, and which visit's. The application's cohorts are tried with the same cases: scans by person and session,
# tables with "|" between rows, and the rows that the scans get. Where the columns disagree the sentence names them.
cases <- utils::read.delim("whose-row.tsv", colClasses = "character", quote = "", encoding = "UTF-8")
rows_in <- function(scans, table) {
  scan <- strsplit(strsplit(scans, " ")[[1]], "/")
  files <- vapply(scan, function(part) paste0("/sub-", part[1], if (length(part) > 1) paste0("_ses-", part[2]), "_T1w.nii"), "")
  data <- table_of_case(table)
  owners <- tv_row_owners(data, tv_people_in_names(files))
  if (is.null(owners)) return("none")
  found <- tv_rows_of_files(files, data, owners)
  paste(vapply(found$rows[found$group], function(rows) if (length(rows) == 1) paste(rows) else "-", ""), collapse = " ")
}
wrong <- lapply(seq_len(nrow(cases)), function(i) {
  case <- cases[i, ]
  found <- tryCatch(rows_in(case$scans, case$table), tv_failure = conditionMessage)
  as_expected <- if (grepl("^[-0-9]|^none", case$rows)) found == case$rows else all(vapply(strsplit(case$rows, " ")[[1]], grepl, NA, found, fixed = TRUE))
  if (!as_expected) paste0(case$what, ": expected ", case$rows, ", found ", found)
})
if (length(unlist(wrong))) stop(paste(unlist(wrong), collapse = "\n"))

# A column that somebody chose counts even where its numbers are those of the rows.
chosen <- tv_row_owners(data.frame(prontuario = c(51, 34, 67), linha = 1:3), tv_people_in_names(sprintf("/sub-%d_T1w.nii", 3:1)), "linha")
stopifnot(chosen$row == 3:1)

# In folders of people and visits the visits' numbers are nobody, and a date is one moment, however it is written.
rows_for <- function(files, data) {
  found <- tv_rows_of_files(files, data, tv_row_owners(data, tv_people_in_names(files)))
  rows <- unlist(found$rows)[found$group]
  if (length(rows) != length(files)) stop("Some files have no row: ", toString(files))
  rows
}
people <- data.frame(paciente = c(3, 7, 9, 12), peso = c(61.5, 55.2, 54.1, 70.3))
files <- sprintf("/RM/paciente %02d/visita %d/T1.nii", rep(people$paciente, each = 3), 1:3)
stopifnot(rows_for(files, people) == rep(1:4, each = 3))
people <- data.frame(sujeito = 1:4, peso = c(61.5, 55.2, 54.1, 70.3))
stopifnot(rows_for(sprintf("/RM/P%02d/V%d/T1.nii", rep(1:4, each = 4), 1:4), people) == rep(1:4, each = 4))
exams <- data.frame(
  registro = c("HC1", "HC1", "HC2", "HC2", "HC3", "HC3"),
  data = c("04/11/2022", "10/03/2023", "13/11/2022", "02/03/2023", "07/03/2022", "21/11/2022")
)
days <- as.Date(exams$data, "%d/%m/%Y")
for (form in c("%Y-%m-%d", "%d-%m-%Y")) {
  stopifnot(rows_for(paste0("/RM/", exams$registro, "/", format(days, form), "/T1.nii"), exams) == 1:6)
}

# Beside a day neither the number of an image or a series nor an hour tells the visit. But a month does, also where a visit has no scan.
with_day <- paste0("/RM/", exams$registro, "_", format(days, "%Y%m%d"))
hours <- c("1708", "0930", "0915", "1120", "1641", "0807")
for (name in list(paste0("/I", c(17, 9, 10, 11, 8, 15), "/T1.nii"), paste0("_SER00", c(5, 2, 7, 3, 9, 4), ".nii"), paste0("_", hours, ".nii"), paste0(hours, "30.nii"))) {
  stopifnot(rows_for(paste0(with_day, name), exams) == 1:6)
}
months <- data.frame(registro = exams$registro, mes = c(0, 6))
stopifnot(rows_for(paste0(with_day, c("_m00_", "_m06_"), hours, ".nii")[-1], months) == 2:6)

# Codes of several words stand whole in a name, whatever else of them all names share, and whatever a program writes around them: a
# centre's number is nobody, nor is that of a visit.
codes <- list(
  "ADNI_%s_MR_S13408.nii" = c("002_S_0295", "002_S_0413", "011_S_0002"), "%s_mpr_n4.nii" = c("OAS1_0001_MR1", "OAS1_0002_MR1"),
  "mwp1%s.nii" = c("ABC-01-001", "ABC-01-002", "ABC-02-001"), "%s-01.nii" = c("01-01", "01-02", "02-01", "02-02"),
  "%s/anat/nii/serie_3/T1.nii" = c("P2023-001", "P2023-002", "P2024-001"), "%s_T1.nii" = c("01-001", "01-002", "02-001", "02-002")
)
for (name in names(codes)) {
  people <- data.frame(centro = substr(codes[[name]], 1, 3), id = codes[[name]])
  stopifnot(rows_for(rev(sprintf(paste0("/T1/", name), people$id)), people) == rev(seq_along(people$id)))
}

# Days tell more scans apart than people do, but they are nobody.
scans <- data.frame(PatientID = rep(c("V-0001", "V-0002", "V-0003"), each = 3), scan_date = as.character(as.Date("2021-11-01") + 40 * 1:9))
owners <- tv_row_owners(scans, tv_people_in_names(paste0("/T1/", scans$PatientID, "_", gsub("-", "", scans$scan_date), "/T1.nii")))
stopifnot(identical(owners$column, "PatientID"), identical(owners$name, scans$PatientID))

# The files may lack the project's letters.
people <- data.frame(id = c("ABC-01-001", "ABC-01-002", "ABC-02-001", "ABC-02-002"))
owners <- tv_row_owners(people, tv_people_in_names(sub("ABC-", "/T1/", people$id)))
stopifnot(identical(owners$row, 1:4), identical(owners$name, people$id))

# And the table the marks.
centres <- c("01-001", "01-002", "02-001", "02-002")
for (id in list(c("ABC01001", "ABC01002", "ABC02001", "ABC02002"), c("01001", "01002", "02001", "02002"), c(1001, 1002, 2001, 2002))) {
  people <- data.frame(id = id, ordem = c(2, 1, 1, 2))
  stopifnot(rows_for(sprintf("/T1/%s%s_T1.nii", if (grepl("ABC", id[1])) "ABC-" else "", centres), people) == 1:4)
}

# What all names say is nobody's code.
owners <- tv_row_owners(data.frame(id = c("P001", "P002", "P003")), tv_people_in_names(sprintf("/T1/P%03d_mprage_p2_iso.nii", c(1, 3, 5))))
stopifnot(identical(owners$row, c(1L, NA, 2L)))

# The files may lack a mark between letters.
people <- data.frame(id = c("ID-KF7K2M9Q", "ID-D3M4JTKV", "ID-X1F52ZXG"))
stopifnot(rows_for(paste0("/T1/", sub("-", "", people$id), "_T1.nii"), people) == 1:3)

# An image's own number finds its row, and another column says whose it is.
images <- data.frame(
  imagem = paste0("I", 1501:1512), sujeito = rep(c("002_S_0295", "002_S_0413", "011_S_0002", "011_S_0005"), each = 3),
  sexo = rep(c("F", "M"), each = 3), visita = 1:3
)
files <- sprintf("/T1/ADNI_%s_MR_%s.nii", images$sujeito, images$imagem)[12:1]
owners <- tv_row_owners(images, tv_people_in_names(files))
stopifnot(rows_for(files, images) == 12:1, owners$name == images$sujeito)
once <- images[c(1, 4, 5, 7, 10), ]
files <- sprintf("/T1/ADNI_%s_MR_%s.nii", once$sujeito, once$imagem)
stopifnot(rows_for(files, once) == 1:5, tv_row_owners(once, tv_people_in_names(files))$name == once$sujeito)

# Initials that two people share give way to the code that holds them.
people <- data.frame(iniciais = c("ABC", "ABC", paste0("XY", LETTERS[1:18])), ordem = 20:1)
people$id <- sprintf("%03d%s", 1:20, people$iniciais)
owners <- tv_row_owners(people, tv_people_in_names(paste0("/T1/", people$id, "_T1.nii")))
stopifnot(owners$row == 1:20, identical(owners$column, "id"))

# And codes behind the letters and the number that a program puts in front.
people <- data.frame(id = c("R01", "R02", "E01", "E02"))
stopifnot(rows_for(paste0("/VBM/smwc1", people$id, ".nii"), people) == 1:4)

# Numbers, too, though a tissue's stands right before them, and not the 1 that everybody's "T1" has.
people <- data.frame(id = c(3107, 3114, 3121, 3149), ordem = c(2, 4, 1, 3))
stopifnot(rows_for(paste0("/VBM/mwp1", people$id, "_T1.nii"), people) == 1:4)
stopifnot(rows_for(paste0("/VBM/smwp10", 1:4, "_T1.nii"), data.frame(id = 4:1)) == 4:1)
stopifnot(is.null(tv_row_owners(people["ordem"], tv_people_in_names(paste0("/VBM/x", people$id, "_T1.nii")))))

# A number may be the last word of longer and shorter names, or stand behind such visits. But beside codes that stand whole the scan's number is nobody.
stopifnot(rows_for(c("/T1/ana_07.nii", "/T1/bia_maria_08.nii", "/T1/eva_12.nii"), data.frame(paciente = c(12, 7, 8))) == c(2, 3, 1))
visits <- sprintf("/T1/%s_%03d.nii", c("12m", "basal"), rep(c(3, 8, 11), each = 2))
stopifnot(rows_for(visits, data.frame(paciente = c(11, 3, 8))) == rep(c(2, 3, 1), each = 2))
owners <- tv_row_owners(data.frame(id = c("P02", "P30", "P31")), tv_people_in_names(sprintf("/T1/P%d_%d.nii", rep(30:32, each = 2), 1:2)))
stopifnot(identical(is.na(owners$file), rep(c(FALSE, FALSE, TRUE), each = 2)))

# Nor is it where somebody has no row, though all files have such a number.
owners <- tv_row_owners(data.frame(paciente = 1:3), tv_people_in_names(sprintf("/T1/%02d_%d.nii", rep(1:4, each = 3), 1:3)))
stopifnot(identical(which(!is.na(owners$file)), c(1L, 5L, 9L)))

# Where other numbers fit and the people's own codes don't, both are named.
people <- data.frame(prontuario = c(51034, 34071, 67012), ordem = c(2, 3, 1))
stopifnot(identical(tv_row_owners(people, tv_people_in_names(sprintf("/T1/%02d.nii", 1:3)))$doubted, "prontuario"))
# "Caso" tells here who is one.
cases <- data.frame(id = 1:6, caso = c("sim", "não"))
stopifnot(is.null(tv_row_owners(cases, tv_people_in_names(sprintf("/T1/%02d.nii", 1:6)))$doubted))
