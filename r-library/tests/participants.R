source("support/run.R")

# What tv_participants() makes of files and a table: the rows, or the sentence with which it stops.
folder <- tempfile("estudo-")
pair <- function(table, files, ...) {
  files <- file.path(folder, files)
  for (file in files) dir.create(dirname(file), recursive = TRUE, showWarnings = FALSE)
  file.create(files)
  writeLines(table, file.path(folder, "participants.tsv"))
  tv_init(list(inputs = files, params = list()))
  tryCatch(tv_participants(...)$data$n, error = conditionMessage)
}
id <- function(..., column = "participant_id") c(paste0(column, "\tn"), paste(c(...), seq_along(c(...)), sep = "\t"))
visits <- c("participant_id\tsession_id\tn", "sub-1\tses-2\t1", "sub-1\tses-1\t2", "sub-2\tses-1\t3")
forms <- c(
  "record_id\tredcap_event_name\tsex\tdose\tn", "1\tses-1\tF\t\t", "1\tses-1\t\t5\t7", "1\tses-1\t\t10\t", "1\tses-2\t\t\t5",
  "2\tses-1\tM\t\t3"
)
files_of_forms <- c("sub-1_ses-1.nii", "sub-1_ses-2.nii", "sub-2_ses-1.nii")

cases <- list(
  list(id("sub-01", "sub-02", "sub-10"), c("sub-10_bold.nii", "sub-01_run-2_bold.nii"), expected = c(3, 1)),
  # Identifiers as Excel leaves them; a folder tells whose the file is.
  list(id(1, 2, 10), c("sub-010/func/rest.nii", "sub-002/func/rest.nii"), expected = c(3, 2)),
  list(id("P_01", "P_1b", "01"), c("con-p01/a.nii", "P-01_T1.nii", "x_01.nii"), expected = "con-p01|a\\.nii"),
  list(id("P_01", "01", "HC7"), c("T1 hc7.nii", "P-01_T1.nii", "x_01.nii"), expected = c(3, 1, 2)),
  list(id(2, 3), c("rest_2_3.nii"), expected = "um só identificador"),
  list(id("P02", "P10", "P11"), c("P02_P10_hyperscan.nii", "P11_P02_hyperscan.nii"), expected = "um só identificador"),
  # The number of a contrast is nobody's.
  list(id("sub-01", "sub-02"), paste0("sub-0", 2:1, "/ses-1/func/con_0001.nii"), expected = 2:1),
  list(id(1, 2), c("2/con_0001.nii", "1/con_0001.nii"), expected = 2:1),
  list(id("01", "1"), "sub-01.nii", expected = "“01” e “1” podem ser de sub-01"),
  # Somebody else's table: its order must not count.
  list(id("sub-01", "sub-02"), c("sub-03.nii", "sub-04.nii"), by_order = TRUE, expected = "sub-03"),
  list(id("a", "b"), c("um.nii", "dois.nii"), by_order = TRUE, expected = 1:2),
  # Files of one name have no order that anybody chose.
  list(id("a", "b"), c("x/jacobiano.nii", "y/jacobiano.nii"), by_order = TRUE, expected = "Mais de um arquivo se chama"),
  list(id("a", "b"), c("um.nii", "dois.nii"), expected = "Não achei"),
  list(id("a", "b", "c"), c("um.nii", "dois.nii"), by_order = TRUE, expected = "2 arquivos e 3 linhas"),
  # What stands in every name is nobody's code, though it is written as one.
  list(id("P01", "P02", "P03"), paste0("P0", 3:1, "/t1_p2_iso.nii"), expected = 3:1),
  # Numbers of people who have letters in front, beside numbers of visits.
  list(id(3, 1, 2), paste0("P0", c(1, 2, 3), "_v", c(2, 2, 1), "_FA.nii"), expected = c(2, 3, 1)),
  list(id("LMC-003", "LMC-001", "LMC-002"), paste0("smwc1LMC00", 1:3, ".nii"), expected = c(2, 3, 1)),
  list(
    c("caso\tmomento\tn", "2\tdepois\t1", "2\tantes\t2", "1\tdepois\t3", "1\tantes\t4", "3\tantes\t5"),
    c("P1_pre_T1.nii", "P1_pos_T1.nii", "P2_pre_T1.nii", "P2_pos_T1.nii", "P3_pre_T1.nii"), expected = c(4, 3, 2, 1, 5)
  ),
  # A visit right behind the code, but a single letter there is a twin.
  list(c("id\tvisita\tn", "P1\tpos\t1", "P1\tpre\t2", "P2\tpre\t3", "P2\tpos\t4"), c("P01pre.nii", "P01pos.nii", "P02pre.nii", "P02pos.nii"), expected = c(2, 1, 3, 4)),
  # Several visits of one person.
  list(visits, c("sub-1_ses-1.nii", "sub-1_ses-2.nii", "sub-2_ses-1.nii"), expected = c(2, 1, 3)),
  list(id("sub-1", "sub-2", "sub-1"), c("sub-1_a.nii", "sub-2.nii", "sub-1_b.nii"), expected = c(1, 2, 3)),
  list(id("sub-1", "sub-2", "sub-1"), c("sub-1_b.nii", "sub-2.nii"), expected = "“sub-1” tem em “n” valores diferentes para “sub-1_b.nii”: 1, 3 .linhas 1 e 3,"),
  # Files of one visit, which their names share; but T1 is a kind of image.
  list(c("id\tvisita\tn", "7\tpré\t1", "7\tpós\t2", "8\tpós\t3", "8\tpré\t4"), c("P07_pos_T1.nii", "P08_pos_T1.nii"), expected = 2:3),
  list(c("id\tvisita\tn", "7\tT1\t1", "7\tT2\t2", "8\tT2\t3", "8\tT1\t4"), c("P07_T1.nii", "P08_T1.nii"), expected = "“7” tem em “visita” valores diferentes"),
  # A visit's several rows, as forms that are filled in several times leave them, and one that stands there twice.
  list(forms, files_of_forms, shared = TRUE, needed = c("n", "sex"), expected = c(7, 5, 3)),
  list(forms, files_of_forms, shared = TRUE, needed = c("n", "dose"), expected = "“1” tem em “dose” valores diferentes para “sub-1_ses-1.nii”: 5, 10 .linhas 2 e 3,"),
  list(
    c("participant_id\tvisita\tfase\tn", "sub-1\tses-1\tses-2\t1", "sub-1\tses-2\tses-1\t2"), sprintf("sub-1_ses-%d.nii", 1:2),
    expected = "“participants.tsv”, as colunas “visita” e “fase” levam a sessões diferentes, como “ses-1” e “ses-2” na linha 1, sem contar a dos títulos. Dê o nome session_id"
  ),
  list(visits[c(1, 2:4, 4)], c("sub-1_ses-1.nii", "sub-2_ses-1.nii"), expected = 2:3),
  list(id("sub-1", "sub-2"), c("sub-1_run-1.nii", "sub-1_run-2.nii"), expected = "1 linha para 2 arquivos"),
  list(id("sub-1", "sub-2"), c("sub-1_run-1.nii", "sub-1_run-2.nii"), shared = TRUE, expected = c(1, 1)),
  list(id("k", "j", column = "codigo"), c("j.nii", "k.nii"), column = "codigo", expected = c(2, 1)),
  list(id("k"), "k.nii", column = "codigo", expected = "não tem a coluna “codigo”")
)
for (case in cases) {
  found <- do.call(pair, case[names(case) != "expected"])
  same <- if (is.character(case$expected)) grepl(case$expected, found[1]) else isTRUE(all.equal(found, case$expected))
  if (!isTRUE(same)) {
    stop(toString(case[[2]]), "\nexpected ", toString(case$expected), "\n   found ", toString(found), call. = FALSE)
  }
}

# What hardly changes in people may stand in one of their rows only.
invisible(pair(forms, files_of_forms, shared = TRUE, needed = "sex"))
stopifnot(tv_participants(shared = TRUE, needed = "sex")$data$sex == c("F", "F", "M"))

# Numbers that begin anew in each centre name people together with it.
centres <- c("centro\tnumero\tsexo\tn", paste(rep(1:2, each = 8), 1:8, rep(c("F", "M"), each = 8), 1:16 + 0.5, sep = "\t"))
files <- sprintf("ABC-%02d-%03d.nii", rep(1:2, each = 8), 1:8)
stopifnot(pair(centres, files) == 1:16 + 0.5, !anyDuplicated(tv_participants()$person))

# Where the names don't tell the groups as the table does, patient 1 and control 1 can't be told apart.
groups <- c("ID\tdiagnosis\tn", paste(1:8, rep(c("Control", "Depression"), each = 8), 1:16, sep = "\t"))
for (form in c("%s_%02d_T1.nii", "%s%02d.nii")) {
  said <- pair(groups, sprintf(form, rep(c("HC", "MDD"), each = 8), 1:8), by_order = TRUE)
  stopifnot(grepl("“ID” dá o mesmo número a pessoas diferentes, como 1 em “Control” e “Depression”", said))
}

# The figure after the person is a visit or a series, and no part of the code.
people <- sprintf("P%02d", 1:20)
stopifnot(pair(id(people, column = "ID"), sprintf("%s_%d.nii", people, c(1, 1, 3, 4))) == 1:20)
